using System.ComponentModel;
using System.Reflection;

/// <summary>Small tools that many features share: random numbers, ranges, units, texts and assets.</summary>
public static partial class GameUtility
{
    /// <summary>A random whole number. The upper bound is excluded.</summary>
    public static int GetRandom(int inMin, int inMax) => RandomUtility.GetRandom(inMin, inMax);

    public static int GetRandomInc(int inMin, int inMax) => RandomUtility.GetRandomInc(inMin, inMax);

    /// <summary>Shuffles a list so that no entry stays where it was.</summary>
    public static void ShuffleList<T>(IList<T>? list)
    {
        for (var last = (list?.Count ?? 0) - 1; last > 0; last--)
        {
            var other = GetRandom(0, last);
            (list![other], list[last]) = (list[last], list[other]);
        }
    }

    public static float MilesToMeters(float miles) => miles * 1609.344f;

    public static T? GetAttribute<T>(Enum value) where T : Attribute =>
        value.GetType().GetField(value.ToString())?.GetCustomAttribute<T>();

    public static object? ConvertStringToObject(string text, Type type) =>
        TypeDescriptor.GetConverter(type).ConvertFromInvariantString(text);

    /// <summary>
    /// Splits a text into parts with about the same number of words. Parts for which no words are left are null.
    /// </summary>
    public static string?[] EvenlySplitString(string text, int inDivisions)
    {
        var words = text.Split(' ');
        var wordsPerPart = (words.Length + inDivisions - 1) / inDivisions;
        var parts = new string?[inDivisions];
        for (var i = 0; i < inDivisions && i * wordsPerPart < words.Length; i++)
            parts[i] = string.Join(' ', words.Skip(i * wordsPerPart).Take(wordsPerPart));
        return parts;
    }

    /// <summary>The name of a team, or a placeholder if it has none yet.</summary>
    public static string TeamName(string? name) =>
        string.IsNullOrWhiteSpace(name) ? Localisation.Localise(Texts.NamelessTeam) : name;

    /// <summary>
    /// Loads a text file from a bundle. Before the login this is
    /// the installed version, afterwards the latest downloaded one.
    /// </summary>
    public static string? LoadTextAsset(string filename, string bundle) =>
        (Services.Current.AssetBundles is { state: AssetBundleManager.State.Finished } bundleManager
            ? bundleManager.GetAsset<string>(filename, bundle)
            : null)
        ?? Content.Asset<string>(filename, bundle);
}
