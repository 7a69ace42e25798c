/// <summary>How cars are shown in races.</summary>
public static class ShowCarSettings
{
    /// <summary>
    /// Preferences store a mode as its number here, so inserting or reordering members changes what
    /// a stored value means. Append new modes at the end.
    /// </summary>
    public enum ShowCarMode { Auto, Icons, Models }

    public static readonly IReadOnlyList<ShowCarMode> availableModes =
        [ShowCarMode.Auto, ShowCarMode.Icons, ShowCarMode.Models];

    public static ShowCarMode GetMode() => (ShowCarMode)Preferences.GetInt(PreferenceKeys.CarsAsIconsOrModels);
    public static void SetMode(ShowCarMode mode) => Preferences.SetInt(PreferenceKeys.CarsAsIconsOrModels, (int)mode);
}
