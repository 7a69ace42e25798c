using System.Globalization;

/// <summary>The number format of each language: 12,480.5 in English is 12.480,5 in German.</summary>
public static class WrittenNumbers
{
    private static readonly NumberFormatInfo
        English = NumberFormatInfo.InvariantInfo, Spaces = Style("\u00A0"), Points = Style(".");

    /// <param name="language">The name of the language's column in the text sheets.</param>
    public static NumberFormatInfo Of(string language) => language switch
    {
        "English" => English,
        "French" or "Russian" => Spaces,
        _ => Points,
    };

    private static NumberFormatInfo Style(string thousandsSeparator) => NumberFormatInfo.ReadOnly(new()
    {
        NumberGroupSeparator = thousandsSeparator, PercentGroupSeparator = thousandsSeparator, CurrencyGroupSeparator = thousandsSeparator,
        NumberDecimalSeparator = ",", PercentDecimalSeparator = ",", CurrencyDecimalSeparator = ",",
    });
}
