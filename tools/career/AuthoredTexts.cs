namespace CareerTool;

/// <summary>
/// The texts in <c>authored/texts</c>, by name. Each row of a sheet there is a text in all
/// languages. Two texts never have the same name, even if they are in different sheets.
/// </summary>
public sealed class AuthoredTexts
{
    private readonly Dictionary<string, string[]> _translationsByName = [];
    private readonly Dictionary<string, string> _sheetsOfUnusedTexts = [];

    public static AuthoredTexts Read(string folder)
    {
        var texts = new AuthoredTexts();
        foreach (var file in Directory.GetFiles(folder, "*.csv").Order(StringComparer.Ordinal))
            texts.AddSheet(Path.GetFileName(file), AuthoredFile.ReadText(file));
        return texts;
    }

    public void AddSheet(string sheetName, string csvText)
    {
        AuthoredFile.ReadTable(sheetName, csvText, ["Name", .. TextSheets.Languages], row =>
        {
            var name = row[0];
            string[] translations = [.. row.Skip(1)];
            if (TextSheets.FindTranslationFault(translations) is { } fault)
                throw new InvalidDataException($"{name} {fault}");
            if (!_translationsByName.TryAdd(name, translations))
                throw new InvalidDataException($"{name} is already the name of another text.");
            _sheetsOfUnusedTexts.Add(name, sheetName);
        });
    }

    /// <summary>The text with this name in all languages.</summary>
    public string[] Get(string name)
    {
        _sheetsOfUnusedTexts.Remove(name);
        return _translationsByName.GetValueOrDefault(name)
            ?? throw new InvalidDataException($"No sheet in tools/career/authored/texts has a text named {name}.");
    }

    /// <summary>Call this after all texts that the game needs have been read.</summary>
    public void ThrowIfAnyIsUnused()
    {
        if (_sheetsOfUnusedTexts.Count > 0)
            throw new InvalidDataException(
                $"These texts are never used: {string.Join(", ", _sheetsOfUnusedTexts.Select(text => $"{text.Key} in {text.Value}"))}");
    }
}
