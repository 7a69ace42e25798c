/// <summary>One row of a sheet as it was written.</summary>
public sealed record LocalisationEntry(string id, string text);

/// <summary>Reads sheets in one language. Faulty rows are reported and skipped.</summary>
public static class LocalisationReader
{
    /// <param name="fromBundles">Reads the sheet of that name in the bundle "localisation" instead of a packaged one.</param>
    public static void LoadFromFile(
        string path, Dictionary<string, LocalisationEntry> entries, bool fromBundles, string? languageColumn = null)
    {
        var text = fromBundles ? Content.Asset<string>(path[(path.LastIndexOf('/') + 1)..], "localisation") : Content.Resource<string>(path);
        foreach (var row in Rows(path, text, languageColumn, "ID"))
        {
            if (!entries.TryAdd(row[0], new(row[0], row[1])))
                Debug.LogError($"LOCALISATION: Duplicate string ID ({row[0]}) found in {path}");
        }
    }

    public static void LoadGenderTable(string path, Dictionary<string, SpecialStringsGenderTable.Data> table)
    {
        foreach (var row in Rows(path, Content.Resource<string>(path), null, "Key", "Special String"))
        {
            if (!table.TryAdd(row[0], new(row[0], row[1], row[2])))
                Debug.LogError($"LOCALISATION: Duplicate gender entry ({row[0]}) found in {path}");
        }
    }

    /// <summary>Key, text of the language and the other columns of every row that has a key.</summary>
    private static IEnumerable<string[]> Rows(string path, string? text, string? languageColumn, string key, params string[] others)
    {
        if (text == null) yield break;
        var reader = new SheetReader(text);
        string[] names = [key, languageColumn ?? Localisation.GetCurrentLanguageColumnName(), .. others];
        var columns = Array.ConvertAll(names, reader.Column);

        while (reader.ReadRecord() is { } fields)
        {
            if (fields.Count > reader.Header.Count)
                Debug.LogWarning($"Field with more entries than there are columns - some data will be ignored! Check your data! {Place()}");
            if (fields.Count < reader.Header.Count)
            {
                Debug.LogWarning($"Field with fewer entries than there are columns - data is missing and can't be read. This row is being skipped. Check your data! {Place()}");
                continue;
            }
            if (columns[1] < 0) Debug.LogWarning($"Missing field, line {reader.Line} in file \"{path}\"");

            string[] row = [.. columns.Select(column => column < 0 ? "" : fields[column])];
            if (row[0].Length > 0) yield return row;

            string Place() => $"File: {path}, line: {reader.Line}, columns: {reader.Header.Count}, values in row: {fields.Count}";
        }
    }
}
