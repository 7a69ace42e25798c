/// <summary>
/// Returns the key itself as the text, or an empty string for null.
/// </summary>
public static class Localisation { public static string Localise(string? key) => key ?? ""; }
