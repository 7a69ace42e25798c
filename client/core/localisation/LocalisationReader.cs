/// <summary>One row of a text sheet: the ID and the text, which still has to be parsed.</summary>
public sealed record LocalisationEntry(string id, string text);

/// <summary>Reads the texts of one language from a sheet. Invalid rows are reported and skipped.</summary>
public static class LocalisationReader
{
    /// <param name="shouldReadFromBundles">
    /// Whether to read the sheet from the bundle "localisation" instead of the installed resources.
    /// </param>
    public static void LoadFromFile(
        string path, Dictionary<string, LocalisationEntry> entries, bool shouldReadFromBundles,
        string? languageColumn = null)
    {
        var text = shouldReadFromBundles
            ? Content.Asset<string>(path[(path.LastIndexOf('/') + 1)..], "localisation")
            : Content.LoadResource<string>(path);
        foreach (var row in ReadRows(path, text, languageColumn, "ID"))
        {
            if (!entries.TryAdd(row[0], new(row[0], row[1])))
                Debug.LogError($"LOCALISATION: Duplicate string ID ({row[0]}) found in {path}");
        }
    }

    public static void LoadGenderTable(string path, Dictionary<string, SpecialStringsGenderTable.Data> table)
    {
        foreach (var row in ReadRows(path, Content.LoadResource<string>(path), null, "Key", "Special String"))
        {
            if (!table.TryAdd(row[0], new(row[0], row[1], row[2])))
                Debug.LogError($"LOCALISATION: Duplicate gender entry ({row[0]}) found in {path}");
        }
    }

    /// <summary>
    /// Returns the key, the text in this language and the other requested columns of every row that has a key.
    /// </summary>
    private static IEnumerable<string[]> ReadRows(string path, string? text, string? languageColumn, string key,
        params string[] otherColumns)
    {
        if (text == null) yield break;
        var reader = new CsvReader(text);
        string[] columnNames = [key, languageColumn ?? Localisation.GetCurrentLanguageColumnName(), .. otherColumns];
        var columnIndexes = Array.ConvertAll(columnNames, reader.FindColumn);

        while (reader.ReadRecord() is { } fields)
        {
            if (fields.Count > reader.Header.Count)
                Debug.LogWarning(
                    $"Field with more entries than there are columns - some data will be ignored! Check your data! {DescribeLocation()}");
            if (fields.Count < reader.Header.Count)
            {
                Debug.LogWarning(
                    $"Field with fewer entries than there are columns - data is missing and can't be read. This row is being skipped. Check your data! {DescribeLocation()}");
                continue;
            }
            if (columnIndexes[1] < 0) Debug.LogWarning($"Missing field, line {reader.Line} in file \"{path}\"");

            string[] row = [.. columnIndexes.Select(column => column < 0 ? "" : fields[column])];
            if (row[0].Length > 0) yield return row;

            string DescribeLocation() =>
                $"File: {path}, line: {reader.Line}, columns: {reader.Header.Count}, values in row: {fields.Count}";
        }
    }
}
