using System.Text.RegularExpressions;
using Engine;
using VLTShared;

namespace Tests;

/// <summary>Checks the authored texts. Each fault is named with the file and line to mend.</summary>
public partial class TextSheetTests : TestRun
{
    private static readonly TextSheets Sheets = TextSheets.Read(ContentFolder.Path("texts"));

    [GeneratedRegex(@"KRD_[A-Za-z]+_\d{8}")]
    private static partial Regex Key();

    private static void NoFaults(IEnumerable<string> faults)
    {
        var all = string.Join('\n', faults);
        if (all.Length > 0) Assert.Fail(all);
    }

    [Fact]
    public void Every_key_in_code_and_content_has_a_text()
    {
        Assert.Empty(Sheets.Faults);
        var known = Sheets.Rows.Select(row => row.Id).ToHashSet();
        var root = Path.GetDirectoryName(ContentFolder.Root)!;
        var files = new[] { "client", "shared", "backend", "content" }
            .SelectMany(folder => Directory.EnumerateFiles(Path.Combine(root, folder), "*", SearchOption.AllDirectories))
            .Where(file => Path.GetExtension(file) is ".cs" or ".json" || file.EndsWith("Cases.csv", StringComparison.Ordinal));

        NoFaults(
            from file in files
            from line in File.ReadLines(file).Index()
            from Match key in Key().Matches(line.Item)
            where !known.Contains(key.Value)
            select $"{file}({line.Index + 1}): {key.Value} has no text");
    }

    [Fact]
    public void Placeholders_are_known_and_the_same_in_all_languages() => NoFaults(
        from row in Sheets.Rows
        let english = Placeholders(row, 0).First()
        from language in Enumerable.Range(0, TextSheets.Languages.Length)
        from variant in Placeholders(row, language)
        where variant != english
        select $"{row.Place}: {row.Id} has \"{variant}\" in {TextSheets.Languages[language]}, \"{english}\" in English");

    private static IEnumerable<string> Placeholders(TextRow row, int language) =>
        SheetText.Prepare(row.Id, row.Texts[language]).text.Select(variant => string.Join(' ', variant.spStrings
            .Select(placeholder => SpecialStringsDatabase.GetEntry(placeholder.spString).criteriaString).Order(StringComparer.Ordinal)));

    /// <summary>A layout that fits English leaves room for more than half as much again, and a word.</summary>
    [Fact]
    public void Translations_fit_where_English_does()
    {
        var label = new TextStyle(20, 22, 700, 75);
        float Width(string text) => Fonts.Measure(Regex.Replace(text, "<[^>]*>", ""), label);

        NoFaults(
            from row in Sheets.Rows
            let limit = Width(row.Texts[0]) * 1.6f + 56
            from language in Enumerable.Range(1, TextSheets.Languages.Length - 1)
            from variant in SheetText.Prepare(row.Id, row.Texts[language]).text
            let width = Width(variant.text)
            where width > limit
            select $"{row.Place}: {row.Id} in {TextSheets.Languages[language]} is {width:0} wide, {limit:0} fit: {variant.text}");
    }

    [Fact]
    public void Every_circuit_has_a_gender_in_every_language()
    {
        foreach (var language in Localisation.supportedLanguages)
        {
            Localisation.SetCurrentLanguage(language, load: true);
            NoFaults(
                from circuit in Sheets.Rows
                where circuit.Id.StartsWith("KRD_Circuits_100001", StringComparison.Ordinal) && Localisation.genderTable.GetGender(circuit.Id) is not ("M" or "F")
                select $"{circuit.Place}: {circuit.Name} has no gender in {language}");
        }
    }
}
