using System.Collections.Frozen;

namespace Engine;

/// <summary>One layer of a sound recipe: a source of sound, and the settings for it.</summary>
internal sealed class SoundLayer
{
    private readonly FrozenDictionary<string, string> _settings;
    private readonly int _soundVariantIndex;

    private SoundLayer(string source, FrozenDictionary<string, string> keys, int variant) =>
        (Source, _settings, _soundVariantIndex) = (source, keys, variant);

    public string Source { get; }

    public bool Has(string key) => _settings.ContainsKey(key);

    /// <summary>
    /// The text of a key. If the recipe gives several texts for it, separated
    /// by semicolons, each variant of the sound uses a different one.
    /// </summary>
    public string Text(string key, string fallback = "")
    {
        if (!_settings.TryGetValue(key, out var text)) return fallback;
        if (!text.Contains(';')) return text;
        var variants = text.Split(';');
        return variants[_soundVariantIndex % variants.Length];
    }

    public float Number(string key, float fallback) => Has(key) ? Curve.Number(Text(key)) : fallback;

    public Curve GetCurveOverDuration(string key, float fallback, float whole) =>
        Has(key) ? Curve.Parse(Text(key), whole) : fallback;

    /// <summary>Reads a key with two numbers, such as <c>rate/depth</c>.</summary>
    public (float First, float Second) Pair(string key)
    {
        if (!Has(key)) return default;
        var parts = Text(key).Split('/');
        return (Curve.Number(parts[0]), Curve.Number(parts[1]));
    }

    /// <summary>
    /// Parses a recipe. Its layers are joined by " + "; each has the name of its source, then keys with values.
    /// </summary>
    public static SoundLayer[] Parse(string recipe, int variant = 0) =>
    [
        .. recipe.Split(" + ").Select(text =>
        {
            var words = text.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            return new SoundLayer(words[0],
                words[1..].Select(word => word.Split('=', 2)).ToFrozenDictionary(pair => pair[0], pair => pair[1]),
                variant);
        })
    ];
}

/// <summary>A sound and its recipe: one line of <c>sounds.txt</c>.</summary>
public sealed record SoundRecipe(
    string Name,
    float Seconds,
    float Loudness,
    bool Loop,
    int VariantCount,
    bool IsPerCarClass,
    bool ShouldDuckOthers,
    string Text)
{
    public static IReadOnlyList<SoundRecipe> Read(string file)
    {
        var recipes = new List<SoundRecipe>();
        RecipeFile.ReadLines(file, line =>
        {
            var parts = line.Split(" | ");
            if (parts.Length != 3)
                throw new InvalidDataException("A sound has three parts, with \" | \" between them.");
            var settings = parts[1].Split(' ');
            var variantCountSetting = settings.FirstOrDefault(setting => setting.StartsWith("takes="));
            recipes.Add(new(parts[0], Curve.Number(settings[0]), Curve.Number(settings[1]), settings.Contains("loop"),
                variantCountSetting == null ? 1 : int.Parse(variantCountSetting[6..]), settings.Contains("classes"),
                settings.Contains("ducks"), parts[2]));
        });
        return recipes;
    }
}
