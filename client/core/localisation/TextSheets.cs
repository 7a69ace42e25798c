using System.Text.RegularExpressions;

/// <summary>
/// One row of a sheet: a text in all languages, and the name by which code uses it. Rows of posts
/// have further columns: the event that they are about, who writes them, and under which condition.
/// </summary>
public sealed record TextRow(string Place, string Id, string Name, IReadOnlyList<string> Texts, IReadOnlyList<string> Post);

/// <summary>The authored sheets in <c>content/texts</c>, as the build and the checks read them.</summary>
public sealed partial class TextSheets
{
    /// <summary>The columns, in their order. "Brasilian" is how the files of that language are named everywhere.</summary>
    public static readonly string[] Languages = ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    /// <summary>The further columns in the sheet of the posts.</summary>
    public static readonly string[] PostColumns = ["Source", "Who", "When"];

    public List<TextRow> Rows { get; } = [];

    /// <summary>What keeps the sheets from being used, each with file and line, as compilers write it.</summary>
    public List<string> Faults { get; } = [];

    public static TextSheets Read(string folder)
    {
        var sheets = new TextSheets();
        foreach (var file in Directory.GetFiles(folder, "*.csv").Order(StringComparer.Ordinal)) sheets.ReadFile(file);
        return sheets;
    }

    /// <summary>An ID for a new row. They count from 20000001.</summary>
    public string NextFreeId(string sheet)
    {
        var start = $"KRD_{sheet}_";
        var last = Rows.Where(row => row.Id.StartsWith(start, StringComparison.Ordinal))
            .Select(row => int.Parse(row.Id[start.Length..])).Append(20_000_000).Max();
        return start + (last + 1);
    }

    private void ReadFile(string file)
    {
        var text = File.ReadAllText(file);
        // The second one is what a spreadsheet makes of ’ when it opens the sheet in the wrong encoding.
        if (text.Contains('\uFFFD') || text.Contains("â€"))
        {
            Faults.Add($"{file}(1): error TEXT4: Letters were lost. Take the sheet from before, and open and save it as UTF-8.");
            return;
        }
        var reader = new SheetReader(text);
        string[] expected = ["ID", "Name", .. Languages];
        if (reader.Header.SequenceEqual([.. expected, .. PostColumns])) expected = [.. expected, .. PostColumns];
        else if (!reader.Header.SequenceEqual(expected))
        {
            Faults.Add($"{file}(1): error TEXT1: The columns must be {string.Join(", ", expected)}, with commas between them: save the sheet as CSV in UTF-8 with commas.");
            return;
        }

        var sheet = Path.GetFileNameWithoutExtension(file);
        while (reader.ReadRecord() is { } fields)
        {
            var place = $"{file}({reader.Line})";
            if (fields.Count != expected.Length)
                Faults.Add($"{place}: error TEXT2: {fields[0]} has {fields.Count} fields, expected {expected.Length}. A text with a comma needs quotes around it, and those within it are doubled.");
            else if (Check(sheet, fields) is { } fault)
                Faults.Add($"{place}: error TEXT3: {fields[0]} {fault}");
            else
                Rows.Add(new(place, fields[0], fields[1], fields[2..(2 + Languages.Length)], fields[(2 + Languages.Length)..]));
        }
    }

    private string? Check(string sheet, List<string> fields)
    {
        var (id, name) = (fields[0], fields[1]);
        if (!id.StartsWith($"KRD_{sheet}_", StringComparison.Ordinal) || id.Length != sheet.Length + 13 || !id[^8..].All(char.IsAsciiDigit))
            return $"must be KRD_{sheet}_ and eight digits.";
        if (!_ids.Add(id)) return "stands twice.";
        if (name.Length > 0 && !_names.Add(name)) return $"has the name {name} of another text.";
        if (name.Any(character => !char.IsAsciiLetterOrDigit(character)) || (name.Length > 0 && !char.IsAsciiLetterUpper(name[0])))
            return $"has a name that code cannot use: {name}";

        var texts = fields[2..(2 + Languages.Length)];
        for (var language = 0; language < Languages.Length; language++)
            if (CheckText(texts[language], texts[0]) is { } fault) return $"in {Languages[language]} {fault}";
        return null;
    }

    private static string? CheckText(string text, string english)
    {
        if (text.Trim().Length == 0) return "has no text.";
        if (!Writing().IsMatch(text)) return "must be written <gender^Subject=M>…</gender><gender^Subject=F>…</gender> with nothing beside it, or else without < and >.";
        if (text.All(char.IsAsciiDigit) && !english.All(char.IsAsciiDigit)) return $"says only {text}: a spreadsheet took it for a number. Take the sheet from before, and open it with all columns as text.";
        var expected = Placeholders(english).First();
        return Placeholders(text).FirstOrDefault(found => found != expected) is { } wrong
            ? $"must say \"{expected}\" like English, not \"{wrong}\": what stands in braces is never translated." : null;
    }

    /// <summary>The placeholders of each variant, sorted, because languages have them in different orders.</summary>
    private static IEnumerable<string> Placeholders(string text) => text.Split(SheetText.GenderEnd, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)
        .Select(variant => string.Join(' ', Placeholder().Matches(variant).Select(found => found.Value).Order(StringComparer.Ordinal)));

    [GeneratedRegex(@"\{[^{}]*\}")]
    private static partial Regex Placeholder();

    /// <summary>Plain words, or nothing but variants: the game would leave out whatever stands beside them.</summary>
    [GeneratedRegex(@"^([^<>]*|(<gender\^(Subject|Word)=[MFN]>\s*[^<>\s][^<>]*</gender>\s*)+)$")]
    private static partial Regex Writing();

    private readonly HashSet<string> _ids = new(StringComparer.Ordinal);
    private readonly HashSet<string> _names = new(StringComparer.Ordinal);
}
