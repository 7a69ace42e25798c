/*
 * Tests the text sheets in two ways. The real ones are read once into Sheets and searched for
 * missing keys, unknown placeholders, overlong translations and circuits without a gender. A small
 * made-up sheet is damaged on purpose to see what TextSheets.Read reports. Queries that yield one
 * message per fault end in AssertNoFaults, which shows them together.
 */
using System.Text.RegularExpressions;
using Engine;
using VLTShared;

namespace Tests;

/// <summary>Checks the text sheets in the content folder. Each fault is reported with its file and line.</summary>
public partial class TextSheetTests : GameTestContext
{
    private static readonly TextSheets Sheets = TextSheets.Read(ContentFolder.Path("texts"));

    [GeneratedRegex(@"KRD_[A-Za-z]+_\d{8}")]
    private static partial Regex Key();

    /// <summary>
    /// Runs the lazy query and joins its messages, so one failure lists them all instead of
    /// stopping at the first.
    /// </summary>
    private static void AssertNoFaults(IEnumerable<string> faults)
    {
        var faultText = string.Join('\n', faults);
        if (faultText.Length > 0) Assert.Fail(faultText);
    }

    [Fact]
    public void Every_text_key_in_code_and_content_has_a_text()
    {
        // Comes first, since a row that could not be read might otherwise show up as keys without
        // a text.
        Assert.Empty(Sheets.Faults);
        var knownKeys = Sheets.Rows.Select(row => row.Id).ToHashSet();
        var root = Path.GetDirectoryName(ContentFolder.Root)!;
        // The tests folder is not searched, so made-up keys such as those in the sample sheet
        // below need no text. Of the CSV files, only those ending in Cases.csv are read.
        var files = new[] { "client", "shared", "backend", "content" }
            .SelectMany(folder =>
                Directory.EnumerateFiles(Path.Combine(root, folder), "*", SearchOption.AllDirectories))
            .Where(file => Path.GetExtension(file) is ".cs" or ".json"
                || file.EndsWith("Cases.csv", StringComparison.Ordinal));

        AssertNoFaults(
            from file in files
            from line in File.ReadLines(file).Index()
            from Match key in Key().Matches(line.Item)
            where !knownKeys.Contains(key.Value)
            select $"{file}({line.Index + 1}): {key.Value} has no text");
    }

    /// <summary>
    /// Looks at the English text only, which is Translations[0]; a placeholder that differs in a
    /// translation is a fault of the sheet itself. An unknown name fails the test through the
    /// exception of its lookup.
    /// </summary>
    [Fact]
    public void Every_placeholder_in_a_text_is_known() => Assert.All(
        Sheets.Rows.SelectMany(row => TextMarkupParser.Prepare(row.Id, row.Translations[0]).text)
            .SelectMany(variant => variant.spStrings),
        placeholder => SpecialStringsDatabase.GetEntry(placeholder.spString));

    [Theory]
    [InlineData("Runde {Number}", "Runde {Nummer}",
        "(2): error TEXT3: KRD_Laps_20000001 in German must say \"{Number}\" like English, not \"{Nummer}\"")]
    [InlineData("Runde {Number}", "Runde", "in German must say \"{Number}\" like English, not \"\"")]
    [InlineData("Una pilota</gender>", "Una pilota",
        "(3): error TEXT3: KRD_Laps_20000002 in Italian must be written <gender")]
    [InlineData("</gender><", "</gender> o <", "in Italian must be written <gender")]
    [InlineData("1.,", "1,", "(4): error TEXT3: KRD_Laps_20000003 in German says only 1: a spreadsheet")]
    [InlineData("1er,", "\"1er,", "(4): error TEXT5: KRD_Laps_20000003 has a quote too many or too few")]
    [InlineData(",", ";", "(1): error TEXT1: The columns must be ID, Name, English")]
    [InlineData("’", "â€™", "(1): error TEXT4: Letters were lost")]
    [InlineData("é", "\uFFFD", "(1): error TEXT4: Letters were lost")]
    public void Damaged_text_sheets_are_reported_with_the_reason(string originalText, string damagedText,
        string expectedFault)
    {
        const string sheet = """
            ID,Name,English,French,Italian,German,Spanish,Brasilian,Russian
            KRD_Laps_20000001,Lap,Lap {Number},Tour {Number},Giro {Number},Runde {Number},Vuelta {Number},Volta {Number},Круг {Number}
            KRD_Laps_20000002,,It’s a driver,Un pilote arrivé,<gender^Subject=M>Un pilota</gender><gender^Subject=F>Una pilota</gender>,Fahrer,Piloto,Piloto,Пилот
            KRD_Laps_20000003,,1st,1er,1º,1.,1.º,1º,1-е
            """;
        var folder = Directory.CreateTempSubdirectory("undercut-");
        var file = Path.Combine(folder.FullName, "Laps.csv");
        File.WriteAllText(file, sheet);
        // Reading the undamaged sheet first proves that the fault comes from the replacement and
        // not from the sample.
        var whole = TextSheets.Read(folder.FullName);
        File.WriteAllText(file, sheet.Replace(originalText, damagedText));
        var damagedSheets = TextSheets.Read(folder.FullName);
        // Deleted before the assertions, so that a failed one leaves no folder behind.
        folder.Delete(recursive: true);

        Assert.Empty(whole.Faults);
        Assert.Contains(expectedFault, Assert.Single(damagedSheets.Faults));
    }

    /// <summary>
    /// A translation may be up to 1.6 times as wide as the English
    /// text, plus 56 pixels. The layouts leave room for that.
    /// </summary>
    [Fact]
    public void Translations_are_not_much_wider_than_the_English_texts()
    {
        var label = new TextStyle(20, 22, 700, 75);
        float Width(string text) => Fonts.MeasureWidth(Regex.Replace(text, "<[^>]*>", ""), label);

        // An English text of 100 pixels allows 100 * 1.6 + 56 = 216. Each variant of a
        // translation, such as one per gender, is measured on its own.
        AssertNoFaults(
            from row in Sheets.Rows
            let limit = Width(row.Translations[0]) * 1.6f + 56
            from language in Enumerable.Range(1, TextSheets.Languages.Length - 1)
            from variant in TextMarkupParser.Prepare(row.Id, row.Translations[language]).text
            let width = Width(variant.text)
            where width > limit
            select
                $"{row.Location}: {row.Id} in {TextSheets.Languages[language]} is {width:0} wide, {limit:0} fit: {variant.text}");
    }

    [Fact]
    public void Every_circuit_name_has_a_grammatical_gender_in_every_language()
    {
        foreach (var language in Localisation.supportedLanguages)
        {
            // The switch comes before the query, because genderTable answers for the loaded
            // language.
            Localisation.SetCurrentLanguage(language, load: true);
            AssertNoFaults(
                from circuit in Sheets.Rows
                where circuit.Id.StartsWith("KRD_Circuits_100001", StringComparison.Ordinal)
                    && Localisation.genderTable.GetGender(circuit.Id) is not ("M" or "F")
                select $"{circuit.Location}: {circuit.Name} has no gender in {language}");
        }
    }
}
