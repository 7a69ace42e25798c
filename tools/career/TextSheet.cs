using System.Text;
using System.Text.RegularExpressions;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Collects the texts of cards and tables in all languages, and gives each a key. Careers and published content store these
/// keys, so a text keeps its key for good: <paramref name="written"/>, the sheet as it was last saved, has the keys so far.
/// </summary>
public sealed partial class TextSheet(string sheet, string written)
{
    private static readonly string[] Languages = ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    private readonly Dictionary<string, string> _keys = [];
    private readonly Dictionary<string, string> _names = [];
    private readonly List<string[]> _rows = [];

    /// <summary>Adds a name that is the same in all languages, and returns its key.</summary>
    public string Name(string text) => Add(text, text, text, text, text, text, text);

    /// <summary>
    /// Returns a temporary key, which <see cref="Finish"/> replaces with the final one. Only
    /// after all texts have been added can it find out which earlier text each of them replaces.
    /// </summary>
    public string Add(string english, string french, string italian, string german, string spanish, string brasilian, string russian)
    {
        if (_keys.TryGetValue(english, out var known)) return known;
        var key = $"KRD_{sheet}_{_rows.Count:00000000}";
        _rows.Add([key, .. new[] { english, french, italian, german, spanish, brasilian, russian }.Select(text => text.Replace('\'', '’'))]);
        return _keys[english] = key;
    }

    /// <summary>Adds a text that the game's code also uses, as <c>Texts.NAME</c>.</summary>
    public void AddNamed(string name, string languages) => _names[Add(languages)] = name;

    /// <summary>
    /// Adds a text in all seven languages, separated by bars. The values replace
    /// its placeholders, with numbers written as usual in each language.
    /// </summary>
    public string Add(string languages, params object[] values)
    {
        var texts = languages.Split('|');
        if (texts.Length != Languages.Length) throw new InvalidDataException($"{texts.Length} languages in \"{languages}\".");
        for (var i = 0; i < texts.Length; i++) texts[i] = string.Format(WrittenNumbers.Of(Languages[i]), texts[i].Trim(), values);
        return Add(texts[0], texts[1], texts[2], texts[3], texts[4], texts[5], texts[6]);
    }

    /// <summary>The key of a named text in another sheet.</summary>
    public static string KeyOf(string name) =>
        Directory.EnumerateFiles(ContentFolder.Path("texts")).SelectMany(File.ReadLines).Select(static line => line.Split(',', 3)).First(row => row.Length > 2 && row[1] == name)[0];

    /// <summary>Returns the files with the final keys in place of the temporary ones, and the sheet itself.</summary>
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
    /// The final key for each temporary one. A text keeps its old key as long as its English, its name or most
    /// of its translations are the same. A new text gets a random number. The next free number may have belonged
    /// to a deleted text, or may be given to a different text in another developer's copy of the project.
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
