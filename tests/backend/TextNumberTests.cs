using CareerTool;

namespace Tests;

public class TextNumberTests
{
    private const string Sheet = "texts/Test.csv";

    private const string Brakes = "Brakes|Freins|Freni|Bremsen|Frenos|Freios|Тормоза", Gearbox = "Gearbox|Boîte|Cambio|Getriebe|Caja|Câmbio|Коробка",
        Engine = "Engine|Moteur|Motore|Motor|Motor|Motor|Мотор", Tyres = "Tyres|Pneus|Gomme|Reifen|Neumáticos|Pneus|Шины";

    /// <summary>Writes a new version of a text sheet. Returns the sheet, and the keys of its texts.</summary>
    private static (string Written, string[] Keys) Write(string older, params string[] texts)
    {
        var sheet = new TextSheet("Test", older);
        var files = sheet.Finish(new() { ["table"] = string.Join(' ', texts.Select(text => sheet.Add(text))) });
        return (files[Sheet], files["table"].Split(' '));
    }

    [Fact]
    public void A_text_has_its_number_for_good()
    {
        var (first, keys) = Write("", Brakes, Gearbox, Engine);
        Assert.Equal(3, keys.Distinct().Count());

        var (second, others) = Write(first, Tyres, Engine, Brakes);
        Assert.Equal([keys[2], keys[0]], others[1..]);
        Assert.DoesNotContain(others[0], keys);

        // The key of a removed text is never given to another text, not even two versions later. A reworded
        // text is recognised by its translations and keeps its key, but never gets a key that is still in use.
        var (third, last) = Write(second, Brakes, "Stoppers|Freins|Freni|Bremsen|Frenos|Freios|Тормоза", Engine.Replace("Engine", "Power unit"));
        Assert.Equal((others[2], others[1]), (last[0], last[2]));
        Assert.DoesNotContain(last[1], (string[])[.. keys, .. others]);
        Assert.Equal(third, Write(third, Engine.Replace("Engine", "Power unit"), "Stoppers|Freins|Freni|Bremsen|Frenos|Freios|Тормоза", Brakes).Written);
    }
}
