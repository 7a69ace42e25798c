/*
 * Wraps text in terminal escape sequences. The public methods only choose a code, and Colour
 * applies it or returns the text unchanged.
 */
using VLTShared;

namespace SimTool;

/// <summary>Colours text in a terminal. Output to a file or a pipe stays plain.</summary>
public static class TerminalColours
{
    /// <summary>
    /// Evaluated once per process, so later changes to the variable or a redirection have no
    /// effect.
    /// </summary>
    private static readonly bool CanShowColours =
        !Console.IsOutputRedirected && Environment.GetEnvironmentVariable("NO_COLOR") == null;

    public static string FormatBold(string text) => Colour(text, "1");

    public static string FormatFaint(string text) => Colour(text, "2");

    public static string Good(string text) => Colour(text, "32");

    public static string Bad(string text) => Colour(text, "31");

    public static string FormatHeading(string text) => Colour(text, "33");

    public static string Best(string text) => Colour(text, "35");

    public static string Tyre(TyreSet.Compound compound, string text) => Colour(text, compound switch
    {
        TyreSet.Compound.Medium => "33",
        TyreSet.Compound.Hard or TyreSet.Compound.SuperHard => "37;1",
        TyreSet.Compound.Intermediate => "32",
        TyreSet.Compound.Wet => "34;1",
        TyreSet.Compound.AllWeather => "36",
        _ => "31",
    });

    /// <summary>
    /// The closing code resets all attributes, so coloured text nested in other coloured text ends
    /// the outer colour too. Pad text before colouring it, since the codes count towards its
    /// length.
    /// </summary>
    private static string Colour(string text, string code) => CanShowColours ? $"\e[{code}m{text}\e[0m" : text;
}
