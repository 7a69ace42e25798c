using System.Text;
using System.Text.RegularExpressions;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Collects the texts that cards and tables bring along, in all languages, and hands out their keys. Careers and published
/// content name them, so a text has its number for good: <paramref name="written"/>, the sheet as it was written last, knows it.
/// </summary>
public sealed partial class TextSheet(string sheet, string written)
{
    private static readonly string[] Languages = ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    private readonly Dictionary<string, string> _keys = [];
    private readonly Dictionary<string, string> _names = [];
    private readonly List<string[]> _rows = [];

    /// <summary>A name that is the same everywhere.</summary>
    public string Name(string text) => Add(text, text, text, text, text, text, text);

    /// <summary>Which text an older one has become is only known when all are there: until then a key stands in for it.</summary>
    public string Add(string english, string french, string italian, string german, string spanish, string brasilian, string russian)
    {
        if (_keys.TryGetValue(english, out var known)) return known;
        var key = $"KRD_{sheet}_{_rows.Count:00000000}";
        _rows.Add([key, .. new[] { english, french, italian, german, spanish, brasilian, russian }.Select(text => text.Replace('\'', '’'))]);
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

    /// <summary>The files that name texts of this sheet, and the sheet itself, with every text's own key.</summary>
    public Dictionary<string, string> Finish(Dictionary<string, string> files)
    {
        var keys = OwnKeys();
        var finished = files.ToDictionary(file => file.Key, file => StandIn().Replace(file.Value, key => keys.GetValueOrDefault(key.Value, key.Value)));
        var csv = new StringBuilder($"ID,Name,{string.Join(',', Languages)}\n");
        foreach (var row in _rows.OrderBy(row => keys[row[0]], StringComparer.Ordinal))
            csv.Append($"{keys[row[0]]},{_names.GetValueOrDefault(row[0])},{string.Join(',', row.Skip(1).Select(InQuotes))}\n");
        finished[$"texts/{sheet}.csv"] = csv.ToString();
        return finished;
    }

    [GeneratedRegex(@"KRD_[A-Za-z]+_0\d{7}")]
    private static partial Regex StandIn();

    /// <summary>
    /// A text keeps its key while its English stays, or else its name or most of its translations. Others get a number by lot, not
    /// the next one: that might have been another text's that is gone, or be given to another one in somebody else's copy.
    /// </summary>
    private Dictionary<string, string> OwnKeys()
    {
        var (older, keys) = (new List<List<string>>(), new Dictionary<string, string>());
        for (var reader = new SheetReader(written); reader.ReadRecord() is { } row;) older.Add(row);
        var taken = older.Select(row => row[0]).ToHashSet();

        Keep((row, old) => row[1] == old[2]);
        Keep((row, old) => old[1].Length > 0 && _names.GetValueOrDefault(row[0]) == old[1]);
        Keep((row, old) => row.Skip(2).Zip(old.Skip(3)).Count(text => text.First == text.Second) > Languages.Length / 2);
        foreach (var row in _rows.Where(row => !keys.ContainsKey(row[0])))
        {
            var lot = new Dice(sheet, row[1]);
            do keys[row[0]] = $"KRD_{sheet}_{20_000_000 + lot.Next(80_000_000)}";
            while (!taken.Add(keys[row[0]]));
        }
        return keys;

        void Keep(Func<string[], List<string>, bool> isSame)
        {
            foreach (var row in _rows.Where(row => !keys.ContainsKey(row[0])))
            {
                if (older.FindIndex(old => isSame(row, old)) is var at and >= 0)
                {
                    keys[row[0]] = older[at][0];
                    older.RemoveAt(at);
                }
            }
        }
    }

    private static string InQuotes(string text) =>
        text.AsSpan().IndexOfAny(",\"\n") < 0 ? text : $"\"{text.Replace("\"", "\"\"")}\"";
}
