/// <summary>Stores the window's position and size, so that the game opens where it was closed.</summary>
public static class WindowMemory
{
    public static GameWindow.WindowPlacement? Read()
    {
        int[] numbers = [.. Preferences.GetText(PreferenceKeys.Window).Split(' ').Select(word => int.TryParse(word, out var number) ? number : -1)];
        return numbers is [var x, var y, > 0 and var width, > 0 and var height, >= 0 and var how] ? new(x, y, width, height, (how & 1) != 0, (how & 2) != 0) : null;
    }

    public static void Keep(GameWindow.WindowPlacement? place)
    {
        if (place == null) return;
        Preferences.SetText(PreferenceKeys.Window, $"{place.X} {place.Y} {place.Width} {place.Height} {(place.FillsScreen ? 1 : 0) + (place.IsMaximised ? 2 : 0)}");
        Preferences.Save();
    }
}
