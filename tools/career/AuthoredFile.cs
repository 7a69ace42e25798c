using System.Globalization;

namespace CareerTool;

/// <summary>
/// Reads the files in <c>authored</c>, which people write by hand. If something
/// in a row is wrong, the error names the file, the line and the mistake.
/// </summary>
public static class AuthoredFile
{
    /// <summary>Calls <paramref name="readLine"/> for each line that is neither empty nor a comment.</summary>
    public static void ReadLines(string path, Action<string> readLine)
    {
        var file = Path.GetFileName(path);
        var lines = ReadText(path).Split('\n');
        for (var i = 0; i < lines.Length; i++)
        {
            var line = lines[i].TrimEnd();
            if (line.TrimStart() is not ([] or ['#', ..])) ReadRow(file, i + 1, () => readLine(line));
        }
    }

    /// <summary>
    /// Calls <paramref name="readRow"/> for each row of a table. A row has a text in each of the columns.
    /// </summary>
    public static void ReadTable(string file, string csvText, string[] columns, Action<List<string>> readRow)
    {
        var reader = new CsvReader(csvText);
        if (!reader.Header.SequenceEqual(columns))
            throw new InvalidDataException(
                $"{file}: the columns must be {string.Join(", ", columns)}, with commas between them.");
        while (reader.ReadRecord() is { } row)
            ReadRow(file, reader.Line, () =>
            {
                if (reader.HasMisplacedQuote)
                    throw new InvalidDataException($"{row[0]} {CsvReader.MisplacedQuoteFault}");
                if (row.Count != columns.Length || row.Exists(string.IsNullOrWhiteSpace))
                    throw new InvalidDataException(
                        $"{row[0]} must have one text in each column: {string.Join(", ", columns)}. A text that contains a comma needs quotes around it.");
                readRow(row);
            });
    }

    public static string ReadText(string path)
    {
        var text = File.ReadAllText(path);
        var file = Path.GetFileName(path);
        if (string.IsNullOrWhiteSpace(text)) throw new InvalidDataException($"{file} is empty.");
        if (TextSheets.HasLostLetters(text))
            throw new InvalidDataException(
                $"{file}: letters were lost. Take the file from before, and open and save it as UTF-8.");
        return text;
    }

    public static int ReadNumber(string text) =>
        int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out var number)
            ? number
            : throw new InvalidDataException($"\"{text}\" isn't a whole number.");

    /// <summary>The position of a name in the list of all names that are allowed in its place.</summary>
    public static int FindName(string name, params string[] allowedNames) =>
        Array.IndexOf(allowedNames, name) is >= 0 and var index
            ? index
            : throw new InvalidDataException(
                $"\"{name}\" can't be used here, only {string.Join(", ", allowedNames)}.");

    private static void ReadRow(string file, int line, Action read)
    {
        try
        {
            read();
        }
        catch (InvalidDataException error)
        {
            throw new InvalidDataException($"{file}, line {line}: {error.Message}", error);
        }
    }
}
