using System.Collections.Frozen;

namespace Engine;

/// <summary>One layer of a sound recipe: a source of sound, and the settings for it.</summary>
internal sealed class Layer
{
    private readonly FrozenDictionary<string, string> _keys;
    private readonly int _take;

    private Layer(string source, FrozenDictionary<string, string> keys, int take) => (Source, _keys, _take) = (source, keys, take);

    public string Source { get; }

    public bool Has(string key) => _keys.ContainsKey(key);

    /// <summary>The text of a key. If it has several values, separated by semicolons, each variant of the sound uses another one.</summary>
    public string Text(string key, string fallback = "")
    {
        if (!_keys.TryGetValue(key, out var text)) return fallback;
        if (!text.Contains(';')) return text;
        var takes = text.Split(';');
        return takes[_take % takes.Length];
    }

    public float Number(string key, float fallback) => Has(key) ? Curve.Number(Text(key)) : fallback;
    public Curve Glide(string key, float fallback, float whole) => Has(key) ? Curve.Parse(Text(key), whole) : fallback;

    /// <summary>Reads a key with two numbers, such as <c>rate/depth</c>.</summary>
    public (float First, float Second) Pair(string key)
    {
        if (!Has(key)) return default;
        var parts = Text(key).Split('/');
        return (Curve.Number(parts[0]), Curve.Number(parts[1]));
    }

    /// <summary>Parses a recipe. Its layers are joined by " + "; each has the name of its source, then keys with values.</summary>
    public static Layer[] Parse(string recipe, int take = 0) => [.. recipe.Split(" + ").Select(text =>
    {
        var words = text.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        return new Layer(words[0], words[1..].Select(word => word.Split('=', 2)).ToFrozenDictionary(pair => pair[0], pair => pair[1]), take);
    })];
}

/// <summary>A sound and its recipe: one line of <c>sounds.txt</c>.</summary>
public sealed record SoundRecipe(string Name, float Seconds, float Loudness, bool Loop, int Takes, bool PerClass, bool Ducks, string Text)
{
    public static IReadOnlyList<SoundRecipe> Read(string file)
    {
        var recipes = new List<SoundRecipe>();
        foreach (var line in File.ReadLines(file))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var parts = line.Split(" | ");
            if (parts.Length != 3) throw new InvalidDataException($"{file}: not a sound: {line}");
            var facts = parts[1].Split(' ');
            var takes = facts.FirstOrDefault(fact => fact.StartsWith("takes="));
            recipes.Add(new(parts[0], Curve.Number(facts[0]), Curve.Number(facts[1]), facts.Contains("loop"),
                takes == null ? 1 : int.Parse(takes[6..]), facts.Contains("classes"), facts.Contains("ducks"), parts[2]));
        }
        return recipes;
    }
}
