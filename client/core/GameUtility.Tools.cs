using System.ComponentModel;
using System.Globalization;
using System.Numerics;
using System.Reflection;
using System.Text.RegularExpressions;

/// <summary>Chance, ranges, units, texts and assets: small tools that many features share.</summary>
public static partial class GameUtility
{
    private const int MaxPersonRatingDelta = 3, MinRating = 40, MaxRating = 99;

    /// <summary>The upper bound is excluded.</summary>
    public static int GetRandom(int inMin, int inMax) => RandomUtility.GetRandom(inMin, inMax);
    public static int GetRandomInc(int inMin, int inMax) => RandomUtility.GetRandomInc(inMin, inMax);
    public static float GetRandom01() => RandomUtility.GetRandom01();

    /// <summary>A person's rating near a guide value.</summary>
    public static int GenerateRating(int inGuideRating) => Math.Clamp(
        GetRandomInc(inGuideRating - MaxPersonRatingDelta, inGuideRating + MaxPersonRatingDelta), MinRating, MaxRating);

    /// <summary>No entry keeps its place.</summary>
    public static void ShuffleList<T>(IList<T>? list)
    {
        for (var last = (list?.Count ?? 0) - 1; last > 0; last--)
        {
            var other = GetRandom(0, last);
            (list![other], list[last]) = (list[last], list[other]);
        }
    }

    /// <summary>Beyond one end stands the other.</summary>
    public static int Wrap(int inValue, int inMin, int inMax) =>
        inValue < inMin ? inMax : inValue > inMax ? inMin : inValue;

    public static float ConvertValueToNewRange(float value, float old_min, float old_max, float new_min, float new_max)
    {
        if (old_max - old_min == 0) return new_min;
        return new_min + (new_max - new_min) * (Math.Clamp(value, old_min, old_max) - old_min) / (old_max - old_min);
    }

    /// <summary>The height at x of the line through a point with slope m.</summary>
    public static float GetY(float x, Vector2 point, float m) => m * x + (point.Y - point.X * m);
    public static float GetX(float y, Vector2 point, float m) => (y - (point.Y - point.X * m)) / m;

    /// <summary>The height at x of the line through two points; not a number for an upright one.</summary>
    public static float GetY(float x, Vector2 point1, Vector2 point2) =>
        point1.X == point2.X ? float.NaN : GetY(x, point1, (point2.Y - point1.Y) / (point2.X - point1.X));

    /// <summary>From 0 (very poor) to 1 (perfect).</summary>
    public static Opinion GetOpinion(float inOpinion01) => inOpinion01 switch
    {
        < 0.2f => Opinion.VeryPoor,
        < 0.4f => Opinion.Poor,
        < 0.6f => Opinion.OK,
        < 0.8f => Opinion.Good,
        < 1 => Opinion.Great,
        _ => Opinion.Perfect,
    };

    public static float MetersToMiles(float metres) => metres * 0.0006213712f;
    public static float MilesToMeters(float miles) => miles * 1609.344f;
    public static float MilesPerHourToMetersPerSecond(float speed) => speed * 0.44704f;
    public static float MetersPerSecondToMilesPerHour(float speed) => speed * 2.2369363f;
    public static float MetersPerSecondToKilometersPerHour(float speed) => speed * 3600 / 1000;
    public static double ConvertBytesToMegabytes(long bytes) => bytes / 1024f / 1024f;

    /// <summary>A member by its name or number; the zero value for anything else.</summary>
    public static T GetEnumFromValue<T>(string inValue) where T : struct, Enum
    {
        if (Enum.TryParse<T>(inValue, out var value)) return value;
        Debug.LogError($"Could not parse {inValue}.");
        return default;
    }

    public static T? GetAttribute<T>(Enum value) where T : Attribute =>
        value.GetType().GetField(value.ToString())?.GetCustomAttribute<T>();

    public static object? ConvertStringToObject(string text, Type type) =>
        TypeDescriptor.GetConverter(type).ConvertFromInvariantString(text);

    /// <summary>Empties a field of callbacks.</summary>
    public static void NullAnAction<T>(ref T? callback) where T : Delegate => callback = null;

    public static string ChangeFirstCharToUpperCase(string text) =>
        text.Length == 0 ? text : char.ToUpper(text[0], CultureInfo.CurrentCulture) + text[1..];

    /// <summary>The text without its tags.</summary>
    public static string StripLinksFromString(string text)
    {
        for (var open = text.LastIndexOf('<'); open >= 0; open = open == 0 ? -1 : text.LastIndexOf('<', open - 1))
        {
            var close = text.IndexOf('>', open);
            if (close >= 0) text = text.Remove(open, close + 1 - open);
        }
        return text;
    }

    public static string GetTranslation(string inKey) => inKey;
    public static string GetTranslation(string inKey, string inVariable, string inVariableData) => inKey.Replace(inVariable, inVariableData);

    public static string GetTranslation(
        string inKey, string inVariable, string inVariableData, string inVariable2, string inVariableData2) =>
        inKey.Replace(inVariable, inVariableData).Replace(inVariable2, inVariableData2);

    public static bool IsValidEmail(string? text) => !string.IsNullOrEmpty(text) && EmailShape.IsMatch(text);

    private static readonly Regex EmailShape = new(
        """
        ^(?:"(?:\\["\r\\]|[^"\\\r])+"|(?:[-a-z0-9!#$%&'*+/=?^_`{|}~]+(?:\.[-a-z0-9!#$%&'*+/=?^_`{|}~]+)*)?)@[a-z0-9](?:[-a-z0-9_.]*[a-z0-9])\.[a-z](?:[a-z.]*[a-z])\z
        """, RegexOptions.IgnoreCase | RegexOptions.CultureInvariant | RegexOptions.NonBacktracking);

    /// <summary>Parts of about as many words each; parts after the last word are none.</summary>
    public static string?[] EvenlySplitString(string text, int inDivisions)
    {
        var words = text.Split(' ');
        var wordsPerPart = (words.Length + inDivisions - 1) / inDivisions;
        var parts = new string?[inDivisions];
        for (var i = 0; i < inDivisions && i * wordsPerPart < words.Length; i++)
            parts[i] = string.Join(' ', words.Skip(i * wordsPerPart).Take(wordsPerPart));
        return parts;
    }

    /// <summary>Spreads a sentence over several fields.</summary>
    public static void SplitLocalistionString(string text, IReadOnlyList<Label?> fields)
    {
        var parts = EvenlySplitString(text, fields.Count);
        for (var i = 0; i < parts.Length; i++) SetOptionalText(fields[i], parts[i]);
    }

    public static void SplitLocalistionString(string text, IReadOnlyList<IReadOnlyList<Label?>> fields)
    {
        var parts = EvenlySplitString(text, fields.Count);
        for (var i = 0; i < parts.Length; i++) SetOptionalText(fields[i], parts[i]);
    }

    /// <summary>As it was published last; before the login, as it was installed.</summary>
    public static string? LoadTextAsset(string filename, string bundle) =>
        (Services.Current.AssetBundles is { state: AssetBundleManager.State.Finished } bundles ? bundles.GetAsset<string>(filename, bundle) : null)
        ?? Content.Asset<string>(filename, bundle);

    public static T? LoadJsonAsset<T>(string filename, string bundle) where T : class =>
        LoadTextAsset(filename, bundle) is { } text ? JsonHelper.FromJson<T>(text) : null;

    public static void GetSubList<T>(IReadOnlyList<List<T>?>? lists, int inIndex, out List<T>? list) =>
        list = inIndex >= 0 && inIndex < lists?.Count ? lists[inIndex] : null;

    public static T? FindInParents<T>(Node? node) where T : class => node.IsAlive() ? node.GetAbove<T>() : null;
    public static T GetOrAddComponent<T>(Node node) where T : Engine.Component, new() => node.GetOrAdd<T>();
    public static Material CloneMaterial(Material material) => material.Copy();
    public static bool HasParameterOfType(Animator animator, string name) => animator.HasParameter(name);
    public static bool HasStateWithName(Animator animator, string name) => animator.HasState(name);
}
