using System.Text.RegularExpressions;

namespace CareerTool;

/// <summary>
/// The texts in <c>authored/texts</c>, by name. Each row of a sheet there is a text in all
/// languages. Two texts never have the same name, even if they are in different sheets.
/// </summary>
public sealed partial class AuthoredTexts
{
    private readonly Dictionary<string, string[]> _translationsByName = [];
    private readonly Dictionary<string, string> _sheetsOfUnusedTexts = [];

    public static AuthoredTexts Read(string folder)
    {
        var texts = new AuthoredTexts();
        foreach (var file in Directory.GetFiles(folder, "*.csv").Order(StringComparer.Ordinal))
            texts.AddSheet(Path.GetFileName(file), File.ReadAllText(file));
        return texts;
    }

    public void AddSheet(string sheetName, string csvText)
    {
        var reader = new CsvReader(csvText);
        string[] columns = ["Name", .. TranslationSheetBuilder.Languages];
        if (!reader.Header.SequenceEqual(columns))
            throw new InvalidDataException(
                $"{sheetName}: the columns must be {string.Join(", ", columns)}, with commas between them.");
        while (reader.ReadRecord() is [var name, .. var translations])
        {
            var place = $"{sheetName}, line {reader.Line}: {name}";
            if (translations.Count != TranslationSheetBuilder.Languages.Length
                || translations.Exists(string.IsNullOrWhiteSpace))
                throw new InvalidDataException(
                    $"{place} must have one text in each language. A text that contains a comma needs quotes around it.");
            if (translations.Select(GetPlaceholders).Distinct().Count() > 1)
                throw new InvalidDataException($"{place} must have the same placeholders in all languages.");
            if (!_translationsByName.TryAdd(name, [.. translations]))
                throw new InvalidDataException($"{place} is already the name of another text.");
            _sheetsOfUnusedTexts.Add(name, sheetName);
        }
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

    private static string GetPlaceholders(string text) =>
        string.Join(' ', PlaceholderPattern().Matches(text).Select(match => match.Value).Order());

    [GeneratedRegex(@"\{[^}]*\}?")]
    private static partial Regex PlaceholderPattern();
}
