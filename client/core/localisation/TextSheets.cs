using System.Text.RegularExpressions;

/// <summary>
/// One row of a text sheet: a text in all languages, and the name that code uses for it. Rows
/// for social media posts have further columns: the event, the author, and the condition.
/// </summary>
public sealed record TextRow(
    string Location,
    string Id,
    string Name,
    IReadOnlyList<string> Translations,
    IReadOnlyList<string> SocialPostTriggerAndAuthor);

/// <summary>Reads the text sheets in <c>content/texts</c>, for the build and its checks.</summary>
public sealed partial class TextSheets
{
    /// <summary>
    /// The language columns, in their order. "Brasilian" is
    /// misspelt, but all files of that language are named like this.
    /// </summary>
    public static readonly string[] Languages =
        ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    /// <summary>The additional columns in the sheet of social media posts.</summary>
    public static readonly string[] SocialPostColumns = ["Source", "Who", "When"];

    public List<TextRow> Rows { get; } = [];

    /// <summary>The errors in the sheets, each with file and line, like a compiler's messages.</summary>
    public List<string> Faults { get; } = [];

    public static TextSheets Read(string folder)
    {
        var sheets = new TextSheets();
        foreach (var file in Directory.GetFiles(folder, "*.csv").Order(StringComparer.Ordinal)) sheets.ReadFile(file);
        return sheets;
    }

    /// <summary>The next free ID for a new row. IDs of new rows start at 20000001.</summary>
    public string GetNextFreeId(string sheetName)
    {
        var start = $"KRD_{sheetName}_";
        var last = Rows.Where(row => row.Id.StartsWith(start, StringComparison.Ordinal))
            .Select(row => int.Parse(row.Id[start.Length..])).Append(20_000_000).Max();
        return start + (last + 1);
    }

    /// <summary>Whether a sheet was opened or saved in the wrong encoding, so that some letters are lost.</summary>
    public static bool HasLostLetters(string text) =>
        // The second pattern is what a spreadsheet turns ’ into if it opens the sheet in the wrong encoding.
        text.Contains('\uFFFD') || text.Contains("â€");

    private void ReadFile(string file)
    {
        var text = File.ReadAllText(file);
        if (HasLostLetters(text))
        {
            Faults.Add(
                $"{file}(1): error TEXT4: Letters were lost. Take the sheet from before, and open and save it as UTF-8.");
            return;
        }
        var reader = new CsvReader(text);
        string[] expectedColumns = ["ID", "Name", .. Languages];
        if (reader.Header.SequenceEqual([.. expectedColumns, .. SocialPostColumns]))
            expectedColumns = [.. expectedColumns, .. SocialPostColumns];
        else if (!reader.Header.SequenceEqual(expectedColumns))
        {
            Faults.Add(
                $"{file}(1): error TEXT1: The columns must be {string.Join(", ", expectedColumns)}, with commas between them: save the sheet as CSV in UTF-8 with commas.");
            return;
        }

        var sheetName = Path.GetFileNameWithoutExtension(file);
        while (reader.ReadRecord() is { } fields)
        {
            var place = $"{file}({reader.Line})";
            if (reader.HasMisplacedQuote)
            {
                Faults.Add($"{place}: error TEXT5: {fields[0]} {CsvReader.MisplacedQuoteFault}");
                return;
            }
            if (fields.Count != expectedColumns.Length)
                Faults.Add(
                    $"{place}: error TEXT2: {fields[0]} has {fields.Count} fields, expected {expectedColumns.Length}. A text with a comma needs quotes around it, and those within it are doubled.");
            else if (FindRowFault(sheetName, fields) is { } fault)
                Faults.Add($"{place}: error TEXT3: {fields[0]} {fault}");
            else
                Rows.Add(new(place, fields[0], fields[1], fields[2..(2 + Languages.Length)],
                    fields[(2 + Languages.Length)..]));
        }
    }

    private string? FindRowFault(string sheetName, List<string> fields)
    {
        var (id, name) = (fields[0], fields[1]);
        if (!id.StartsWith($"KRD_{sheetName}_", StringComparison.Ordinal) || id.Length != sheetName.Length + 13
            || !id[^8..].All(char.IsAsciiDigit))
            return $"must be KRD_{sheetName}_ and eight digits.";
        if (!_textIdsReadSoFar.Add(id)) return "stands twice.";
        if (name.Length > 0 && !_textNamesReadSoFar.Add(name)) return $"has the name {name} of another text.";
        if (name.Any(character => !char.IsAsciiLetterOrDigit(character))
            || (name.Length > 0 && !char.IsAsciiLetterUpper(name[0])))
            return $"has a name that code cannot use: {name}";

        return FindTranslationFault(fields[2..(2 + Languages.Length)]);
    }

    /// <summary>What is wrong with a text in one of its languages; null if nothing is.</summary>
    public static string? FindTranslationFault(IReadOnlyList<string> translations)
    {
        for (var language = 0; language < Languages.Length; language++)
            if (FindTextFault(translations[language], translations[0]) is { } fault)
                return $"in {Languages[language]} {fault}";
        return null;
    }

    private static string? FindTextFault(string text, string englishText)
    {
        if (text.Trim().Length == 0) return "has no text.";
        if (!ValidTextMarkupRegex().IsMatch(text))
            return
                "must be written <gender^Subject=M>…</gender><gender^Subject=F>…</gender> with nothing beside it, or else without < and >.";
        if (text.All(char.IsAsciiDigit) && !englishText.All(char.IsAsciiDigit))
            return
                $"says only {text}: a spreadsheet took it for a number. Take the sheet from before, and open it with all columns as text.";
        var expectedPlaceholders = GetPlaceholders(englishText).First();
        return GetPlaceholders(text).FirstOrDefault(placeholders => placeholders != expectedPlaceholders) is
            { } wrongPlaceholders
            ? $"must say \"{expectedPlaceholders}\" like English, not \"{wrongPlaceholders}\": what stands in braces is never translated."
            : null;
    }

    /// <summary>
    /// The placeholders of each gender variant. They are sorted so that they
    /// can be compared between languages, which use them in different orders.
    /// </summary>
    private static IEnumerable<string> GetPlaceholders(string text) => text
        .Split(TextMarkupParser.GenderEndTag, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)
        .Select(variant => string.Join(' ',
            PlaceholderRegex().Matches(variant).Select(match => match.Value).Order(StringComparer.Ordinal)));

    [GeneratedRegex(@"\{[^{}]*\}")]
    private static partial Regex PlaceholderRegex();

    /// <summary>
    /// Matches a valid text. It either contains no tags, or consists only of variants for different genders,
    /// each between tags. Nothing may stand between two variants, because the game wouldn't show it.
    /// </summary>
    [GeneratedRegex(@"^([^<>]*|(<gender\^(Subject|Word)=[MFN]>\s*[^<>\s][^<>]*</gender>\s*)+)$")]
    private static partial Regex ValidTextMarkupRegex();

    private readonly HashSet<string> _textIdsReadSoFar = new(StringComparer.Ordinal);
    private readonly HashSet<string> _textNamesReadSoFar = new(StringComparer.Ordinal);
}
