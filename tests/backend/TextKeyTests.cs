using CareerTool;

namespace Tests;

public class TextKeyTests
{
    private const string Sheet = "texts/Test.csv";

    private const string Brakes = "Brakes|Freins|Freni|Bremsen|Frenos|Freios|Тормоза",
        Gearbox = "Gearbox|Boîte|Cambio|Getriebe|Caja|Câmbio|Коробка",
        Engine = "Engine|Moteur|Motore|Motor|Motor|Motor|Мотор",
        Tyres = "Tyres|Pneus|Gomme|Reifen|Neumáticos|Pneus|Шины";

    /// <summary>Writes a new version of a text sheet. Returns the sheet, and the keys of its texts.</summary>
    private static (string Written, string[] Keys) WriteTextSheet(string previousSheet, params string[] texts)
    {
        var sheet = new TranslationSheetBuilder("Test", previousSheet, new());
        var files = sheet.ReplaceTemporaryTextKeys(new()
            { ["table"] = string.Join(' ', texts.Select(text => sheet.AddTranslations(text.Split('|')))) });
        return (files[Sheet], files["table"].Split(' '));
    }

    [Fact]
    public void A_text_never_changes_its_key()
    {
        var (firstSheet, firstSheetKeys) = WriteTextSheet("", Brakes, Gearbox, Engine);
        Assert.Equal(3, firstSheetKeys.Distinct().Count());

        var (secondSheet, secondSheetKeys) = WriteTextSheet(firstSheet, Tyres, Engine, Brakes);
        Assert.Equal([firstSheetKeys[2], firstSheetKeys[0]], secondSheetKeys[1..]);
        Assert.DoesNotContain(secondSheetKeys[0], firstSheetKeys);

        // The key of a removed text is never used again, not even two versions later. A
        // reworded text keeps its key, because it is recognised by its translations. But if
        // the sheet still contains the old wording as well, the new wording gets a new key.
        var (thirdSheet, thirdSheetKeys) = WriteTextSheet(secondSheet, Brakes,
            "Stoppers|Freins|Freni|Bremsen|Frenos|Freios|Тормоза", Engine.Replace("Engine", "Power unit"));
        Assert.Equal((secondSheetKeys[2], secondSheetKeys[1]), (thirdSheetKeys[0], thirdSheetKeys[2]));
        Assert.DoesNotContain(thirdSheetKeys[1], (string[])[.. firstSheetKeys, .. secondSheetKeys]);
        Assert.Equal(thirdSheet,
            WriteTextSheet(thirdSheet, Engine.Replace("Engine", "Power unit"),
                "Stoppers|Freins|Freni|Bremsen|Frenos|Freios|Тормоза", Brakes).Written);
    }

    /// <summary>Texts with the same English wording share a row, so one of the two would never be shown.</summary>
    [Fact]
    public void An_English_text_cannot_have_two_translations() =>
        Assert.Throws<InvalidDataException>(() => WriteTextSheet("", Brakes, Brakes.Replace("Bremsen", "Bremse")));
}
