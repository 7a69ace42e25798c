using System.Text;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Collects the texts that cards and tables bring along, in all languages, and hands out their keys. Keys follow the order
/// of writing, so the sheet is always written together with the tables that name them.
/// </summary>
public sealed class TextSheet(string sheet)
{
    private static readonly string[] Languages = ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    private readonly Dictionary<string, string> _keys = [];
    private readonly Dictionary<string, string> _names = [];
    private readonly List<string[]> _rows = [];

    /// <summary>A name that is the same everywhere.</summary>
    public string Name(string text) => Add(text, text, text, text, text, text, text);

    public string Add(string english, string french, string italian, string german, string spanish, string brasilian, string russian)
    {
        if (_keys.TryGetValue(english, out var known)) return known;
        var key = $"KRD_{sheet}_{10000001 + _rows.Count}";
        _rows.Add([key, english, french, italian, german, spanish, brasilian, russian]);
        return _keys[english] = key;
    }

    /// <summary>A text that the game's code uses too, as <c>Texts.NAME</c>.</summary>
    public void AddNamed(string name, string languages) => _names[Add(languages)] = name;

    /// <summary>Seven texts separated by bars, each with the same figures put in as its readers write them.</summary>
    public string Add(string languages, params object[] values)
    {
        var texts = languages.Split('|');
        if (texts.Length != Languages.Length) throw new InvalidDataException($"{texts.Length} languages in \"{languages}\".");
        for (var i = 0; i < texts.Length; i++) texts[i] = string.Format(WrittenNumbers.Of(Languages[i]), texts[i].Trim(), values);
        return Add(texts[0], texts[1], texts[2], texts[3], texts[4], texts[5], texts[6]);
    }

    /// <summary>The key of a text that stands in another sheet under that name.</summary>
    public static string KeyOf(string name) =>
        Directory.EnumerateFiles(ContentFolder.Path("texts")).SelectMany(File.ReadLines).Select(static line => line.Split(',', 3)).First(row => row.Length > 2 && row[1] == name)[0];

    public string ToCsv()
    {
        var csv = new StringBuilder("ID,Name,").AppendLine(string.Join(',', Languages));
        foreach (var row in _rows)
        {
            csv.Append(row[0]).Append(',').Append(_names.GetValueOrDefault(row[0])).Append(',');
            csv.AppendLine(string.Join(',', row.Skip(1).Select(Quoted)));
        }
        return csv.ToString().ReplaceLineEndings("\n");
    }

    private static string Quoted(string text) => InQuotes(text.Replace('\'', '’'));

    private static string InQuotes(string text) =>
        text.AsSpan().IndexOfAny(",\"\n") < 0 ? text : $"\"{text.Replace("\"", "\"\"")}\"";
}
