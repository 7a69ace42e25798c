/// <summary>Stores the window's position and size, so that the game opens where it was closed.</summary>
public static class StoredWindowPlacement
{
    public static GameWindow.WindowPlacement? Read()
    {
        // A part that isn't a whole number becomes -1, which the pattern below rejects as a width,
        // height or flags value.
        int[] placementNumbers =
        [
            .. Preferences.GetText(PreferenceKeys.WindowPlacement).Split(' ')
                .Select(text => int.TryParse(text, out var number) ? number : -1)
        ];
        // Exactly five numbers are needed, otherwise the result is null. Negative positions are
        // accepted. "100 50 1280 720 2" gives a maximised window.
        return placementNumbers is [var x, var y, > 0 and var width, > 0 and var height, >= 0 and var stateFlags]
            ? new(x, y, width, height, (stateFlags & 1) != 0, (stateFlags & 2) != 0)
            : null;
    }

    public static void Save(GameWindow.WindowPlacement? place)
    {
        if (place == null) return;
        // Read expects this order. The last number adds 1 for full screen and 2 for maximised.
        Preferences.SetText(PreferenceKeys.WindowPlacement,
            $"{place.X} {place.Y} {place.Width} {place.Height} {(place.FillsScreen ? 1 : 0) + (place.IsMaximised ? 2 : 0)}");
        Preferences.Save();
    }
}
