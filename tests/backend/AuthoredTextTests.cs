/*
 * Checks that the texts written for seven languages are refused with a usable message if they are
 * incomplete, inconsistent, unused or unknown. Each test builds a small sheet in memory, so no
 * files are needed.
 */
using CareerTool;

namespace Tests;

public class AuthoredTextTests
{
    private const string Wear =
        "Wear,Wear {0}%,Usure {0} %,Usura {0}%,Verschleiß {0} %,Desgaste {0} %,Desgaste {0}%,Износ {0} %\n";

    /// <summary>
    /// The rows have a language too few, an empty text, a missing placeholder, a name used twice,
    /// and no mistake except that nothing uses the text.
    /// </summary>
    [Theory]
    [InlineData("Gearbox,Gearbox,Boîte,Cambio,Getriebe,Caja,Câmbio\n", "parts.csv, line 3: Gearbox")]
    [InlineData("Gearbox,Gearbox,Boîte,Cambio,,Caja,Câmbio,Коробка\n", "parts.csv, line 3: Gearbox")]
    [InlineData("Gearbox,{0} left,{0},{0},Getriebe,{0},{0},{0}\n", "parts.csv, line 3: Gearbox")]
    [InlineData(Wear, "parts.csv, line 3: Wear")]
    [InlineData("Gearbox,Gearbox,Boîte,Cambio,Getriebe,Caja,Câmbio,Коробка\n", "Gearbox in parts.csv")]
    public void An_error_says_which_text_of_which_sheet_is_wrong(string secondRow, string expectedPlace)
    {
        var texts = new AuthoredTexts();
        var error = Assert.Throws<InvalidDataException>(() =>
        {
            texts.AddSheet("parts.csv",
                $"Name,{string.Join(',', TextSheets.Languages)}\n{Wear}{secondRow}");
            // Uses Wear, so that only Gearbox can be reported as unused.
            texts.Get("Wear");
            texts.ThrowIfAnyIsUnused();
        });
        Assert.Contains(expectedPlace, error.Message);
    }

    [Theory]
    [InlineData("{Money}")]
    [InlineData("{0} left")]
    public void An_error_names_a_text_with_a_placeholder_for_which_there_is_no_value(string text)
    {
        var texts = new AuthoredTexts();
        // All languages get the same text, so the sheet itself is accepted and the error comes
        // only from Add, which gets no values.
        texts.AddSheet("parts.csv",
            $"Name,{string.Join(',', TextSheets.Languages)}\nGearbox{string.Concat(Enumerable.Repeat($",{text}", 7))}\n");
        var error = Assert.Throws<InvalidDataException>(() =>
            new TranslationSheetBuilder("Career", "", texts).Add("Gearbox"));
        Assert.Contains("Gearbox", error.Message);
    }

    [Fact]
    public void A_text_that_no_sheet_contains_is_an_error() =>
        Assert.Contains("Gearbox",
            Assert.Throws<InvalidDataException>(() => new AuthoredTexts().Get("Gearbox")).Message);
}
