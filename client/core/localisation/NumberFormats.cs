using System.Globalization;

/// <summary>The number format of each language: 12,480.5 in English is 12.480,5 in German.</summary>
public static class NumberFormats
{
    private static readonly NumberFormatInfo
        English = NumberFormatInfo.InvariantInfo,
        ThousandsSpaceFormat = CreateFormat("\u00A0"),
        ThousandsPointFormat = CreateFormat(".");

    /// <param name="language">The name of the language's column in the text sheets.</param>
    public static NumberFormatInfo ForLanguage(string language) => language switch
    {
        "English" => English,
        "French" or "Russian" => ThousandsSpaceFormat,
        _ => ThousandsPointFormat,
    };

    private static NumberFormatInfo CreateFormat(string thousandsSeparator) => NumberFormatInfo.ReadOnly(new()
    {
        NumberGroupSeparator = thousandsSeparator,
        PercentGroupSeparator = thousandsSeparator,
        CurrencyGroupSeparator = thousandsSeparator,
        NumberDecimalSeparator = ",",
        PercentDecimalSeparator = ",",
        CurrencyDecimalSeparator = ",",
    });
}
