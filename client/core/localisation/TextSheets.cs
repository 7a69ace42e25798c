/// <summary>
/// One row of a sheet: a text in all languages, and the name by which code uses it. Posts say in further columns who writes
/// them about what, and when.
/// </summary>
public sealed record TextRow(string Place, string Id, string Name, IReadOnlyList<string> Texts, IReadOnlyList<string> Post);

/// <summary>The authored sheets in <c>content/texts</c>, as the build and the checks read them.</summary>
public sealed class TextSheets
{
    /// <summary>The columns, in their order. "Brasilian" is how the files of that language are named everywhere.</summary>
    public static readonly string[] Languages = ["English", "French", "Italian", "German", "Spanish", "Brasilian", "Russian"];

    /// <summary>What the sheet of the posts has beside them.</summary>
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
        var reader = new SheetReader(File.ReadAllText(file));
        string[] expected = ["ID", "Name", .. Languages];
        if (reader.Header.SequenceEqual([.. expected, .. PostColumns])) expected = [.. expected, .. PostColumns];
        else if (!reader.Header.SequenceEqual(expected))
        {
            Faults.Add($"{file}(1): error TEXT1: The columns must be {string.Join(", ", expected)}.");
            return;
        }

        var sheet = Path.GetFileNameWithoutExtension(file);
        while (reader.ReadRecord() is { } fields)
        {
            var place = $"{file}({reader.Line})";
            if (fields.Count != expected.Length)
                Faults.Add($"{place}: error TEXT2: {fields[0]} has {fields.Count} fields, expected {expected.Length}. A text with a comma needs quotes.");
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

        for (var language = 0; language < Languages.Length; language++)
        {
            try
            {
                if (fields[language + 2].Trim().Length == 0) return $"has no text in {Languages[language]}.";
                SheetText.Prepare(id, fields[language + 2]);
            }
            catch (FormatException error)
            {
                return $"in {Languages[language]}: {error.Message}";
            }
        }
        return null;
    }

    private readonly HashSet<string> _ids = new(StringComparer.Ordinal);
    private readonly HashSet<string> _names = new(StringComparer.Ordinal);
}
