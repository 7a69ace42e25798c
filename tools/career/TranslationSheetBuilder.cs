using System.Text;
using System.Text.RegularExpressions;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Collects the texts of cards and tables in all languages, and gives each a key. A text
/// must always keep its key, because careers and published content store it. So the keys
/// are taken over from <paramref name="savedCsvText"/>, the sheet as it was last saved.
/// </summary>
public sealed partial class TranslationSheetBuilder(string sheetName, string savedCsvText, AuthoredTexts authoredTexts)
{
    private readonly Dictionary<string, string[]> _rowsByEnglishText = [];
    private readonly Dictionary<string, string> _constantNamesByTextKey = [];
    private readonly List<string[]> _textRows = [];

    /// <summary>Adds a name that is the same in all languages, and returns its key.</summary>
    public string Name(string text) => AddTranslations([.. TextSheets.Languages.Select(_ => text)]);

    /// <summary>
    /// Adds the text that has this name in <c>authored/texts</c>, and returns its key. The values replace
    /// the placeholders in the text. Numbers are written as usual in each language.
    /// </summary>
    public string Add(string name, params object[] values) => AddTranslations(
    [
        .. authoredTexts.Get(name).Zip(TextSheets.Languages,
            (text, language) => FillPlaceholders(name, language, text, values))
    ]);

    private static string FillPlaceholders(string name, string language, string text, object[] values)
    {
        try
        {
            return string.Format(NumberFormats.ForLanguage(language), text, values);
        }
        catch (FormatException)
        {
            var placeholders = string.Join(", ", values.Select((_, i) => $"{{{i}}}"));
            throw new InvalidDataException(
                $"{name} in tools/career/authored/texts, {language}: \"{text}\" can't contain braces{(values.Length > 0 ? $" other than {placeholders}" : "")}.");
        }
    }

    /// <summary>Adds a text that the game's code also uses, as <c>Texts.NAME</c>.</summary>
    public void AddConstant(string name) => _constantNamesByTextKey[Add(name)] = name;

    /// <summary>
    /// Adds a text in all languages and returns a temporary key for it. <see cref="ReplaceTemporaryTextKeys"/>
    /// later replaces this key with the final one: whether a text replaces an earlier one,
    /// and so takes over its key, is only known once all texts have been added.
    /// </summary>
    public string AddTranslations(string[] translations)
    {
        if (translations.Length != TextSheets.Languages.Length)
            throw new InvalidDataException(
                $"\"{string.Join('|', translations)}\" must have {TextSheets.Languages.Length} languages, not {translations.Length}.");
        string[] texts = [.. translations.Select(text => text.Trim().Replace('\'', '’'))];
        if (TextSheets.FindTranslationFault(texts) is { } fault)
            throw new InvalidDataException($"\"{texts[0]}\" {fault}");
        if (_rowsByEnglishText.TryGetValue(texts[0], out var existingRow))
        {
            if (!existingRow.Skip(1).SequenceEqual(texts))
                throw new InvalidDataException(
                    $"\"{texts[0]}\" occurs twice in tools/career/authored, with different translations.");
            return existingRow[0];
        }
        string[] row = [$"KRD_{sheetName}_{_textRows.Count:00000000}", .. texts];
        _textRows.Add(row);
        _rowsByEnglishText.Add(texts[0], row);
        return row[0];
    }

    /// <summary>Finds the key of a text by the text's name. Searches all text sheets that are already stored.</summary>
    public static string FindTextKeyByConstantName(string name) =>
        Directory.EnumerateFiles(ContentFolder.Path("texts"))
            .SelectMany(File.ReadLines).Select(static line => line.Split(',', 3))
            .FirstOrDefault(row => row.Length > 2 && row[1] == name)?[0]
        ?? throw new InvalidDataException($"No sheet in content/texts has a text named {name}.");

    /// <summary>
    /// Returns the given files with the final text keys in place of the
    /// temporary ones from <c>Add</c>, and the text sheet as another file.
    /// </summary>
    public Dictionary<string, string> ReplaceTemporaryTextKeys(Dictionary<string, string> fileTextsByPath)
    {
        var keys = MapTemporaryToPermanentKeys();
        var finished = fileTextsByPath.ToDictionary(file => file.Key,
            file => TemporaryTextKeyPattern().Replace(file.Value, key => keys.GetValueOrDefault(key.Value, key.Value)));
        var csvText = new StringBuilder($"ID,Name,{string.Join(',', TextSheets.Languages)}\n");
        foreach (var row in _textRows.OrderBy(row => keys[row[0]], StringComparer.Ordinal))
            csvText.Append(
                $"{keys[row[0]]},{_constantNamesByTextKey.GetValueOrDefault(row[0])},{string.Join(',', row.Skip(1).Select(QuoteIfNeeded))}\n");
        finished[$"texts/{sheetName}.csv"] = csvText.ToString();
        return finished;
    }

    [GeneratedRegex(@"KRD_[A-Za-z]+_0\d{7}")]
    private static partial Regex TemporaryTextKeyPattern();

    /// <summary>
    /// The final key for each temporary one. A text keeps its old key as long as its English text, its name or
    /// most of its translations are unchanged. A new text gets a random number, not the next free one: that may
    /// have belonged to a deleted text, or another developer may give it to a different text at the same time.
    /// </summary>
    private Dictionary<string, string> MapTemporaryToPermanentKeys()
    {
        var savedRows = new List<List<string>>();
        var keys = new Dictionary<string, string>();
        for (var reader = new CsvReader(savedCsvText); reader.ReadRecord() is { } row;)
        {
            if (row.Count != TextSheets.Languages.Length + 2)
                throw new InvalidDataException(
                    $"{sheetName}.csv, line {reader.Line}: this isn't a row with an ID, a name and {TextSheets.Languages.Length} texts. Take the sheet from before: the keys of all texts are taken from it.");
            savedRows.Add(row);
        }
        var usedKeys = savedRows.Select(row => row[0]).ToHashSet();

        KeepKeys((row, savedRow) => row[1] == savedRow[2]);
        KeepKeys((row, savedRow) =>
            savedRow[1].Length > 0 && _constantNamesByTextKey.GetValueOrDefault(row[0]) == savedRow[1]);
        KeepKeys((row, savedRow) => row.Skip(2).Zip(savedRow.Skip(3)).Count(text => text.First == text.Second)
            > TextSheets.Languages.Length / 2);
        foreach (var row in _textRows.Where(row => !keys.ContainsKey(row[0])))
        {
            var random = new Dice(sheetName, row[1]);
            do
                keys[row[0]] = $"KRD_{sheetName}_{20_000_000 + random.Next(80_000_000)}";
            while (!usedKeys.Add(keys[row[0]]));
        }
        return keys;

        void KeepKeys(Func<string[], List<string>, bool> isMatchingSavedRow)
        {
            foreach (var row in _textRows.Where(row => !keys.ContainsKey(row[0])))
            {
                if (savedRows.FindIndex(savedRow => isMatchingSavedRow(row, savedRow)) is var index and >= 0)
                {
                    keys[row[0]] = savedRows[index][0];
                    savedRows.RemoveAt(index);
                }
            }
        }
    }

    private static string QuoteIfNeeded(string text) =>
        text.AsSpan().IndexOfAny(",\"\n") < 0 ? text : $"\"{text.Replace("\"", "\"\"")}\"";
}
