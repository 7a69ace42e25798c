/*
 * Turns numbers and dates into text in the player's language. Ordinals from 1 to 100 have
 * localisation keys, and other numbers fall back to digits, except 0, which is treated as 1. Dates
 * are assembled in a StringBuilder from the day, the localised short month and the year, and the
 * language decides whether a long date's day is an ordinal. The private Append methods take the
 * builder first, so the label methods of this class can pass them directly to SetText. The
 * season's end is worked out on the server's calendar and only then converted to the device's
 * clock.
 */
using System.Globalization;
using System.Text;

/// <summary>Ordinals, positions and dates in the player's language.</summary>
public static partial class GameUtility
{
    /// <summary>
    /// Sunday is 0, the same numbering as System.DayOfWeek.
    /// </summary>
    public enum Day
    {
        [LocalisationID(Texts.Sunday)] Sunday,
        [LocalisationID(Texts.Monday)] Monday,
        [LocalisationID(Texts.Tuesday)] Tuesday,
        [LocalisationID(Texts.Wednesday)] Wednesday,
        [LocalisationID(Texts.Thursday)] Thursday,
        [LocalisationID(Texts.Friday)] Friday,
        [LocalisationID(Texts.Saturday)] Saturday,
    }

    /// <summary>
    /// January is 0, whereas DateTime.Month starts at 1.
    /// </summary>
    public enum Month
    {
        [LocalisationID(Texts.January)] January,
        [LocalisationID(Texts.February)] February,
        [LocalisationID(Texts.March)] March,
        [LocalisationID(Texts.April)] April,
        [LocalisationID(Texts.May)] May,
        [LocalisationID(Texts.June)] June,
        [LocalisationID(Texts.July)] July,
        [LocalisationID(Texts.August)] August,
        [LocalisationID(Texts.September)] September,
        [LocalisationID(Texts.October)] October,
        [LocalisationID(Texts.November)] November,
        [LocalisationID(Texts.December)] December,
    }

    /// <summary>
    /// GetLocalisedMonthShort casts a number from 0 to 11 to this type, so the order must stay that
    /// of the calendar.
    /// </summary>
    public enum MonthShort
    {
        [LocalisationID(Texts.Jan)] Jan,
        [LocalisationID(Texts.Feb)] Feb,
        [LocalisationID(Texts.Mar)] Mar,
        [LocalisationID(Texts.Apr)] Apr,
        /// <summary>
        /// Has a key of its own, because Texts.May already belongs to the full month name.
        /// </summary>
        [LocalisationID(Texts.MayShort)] May,
        [LocalisationID(Texts.Jun)] Jun,
        [LocalisationID(Texts.Jul)] Jul,
        [LocalisationID(Texts.Aug)] Aug,
        [LocalisationID(Texts.Sep)] Sep,
        [LocalisationID(Texts.Oct)] Oct,
        [LocalisationID(Texts.Nov)] Nov,
        [LocalisationID(Texts.Dec)] Dec,
    }

    private const int MaxOrdinalWithText = 100;
    /// <summary>
    /// Built once, so that looking up an ordinal formats no string. Index 0 holds the key for 1,
    /// which ends in 10000044, and index 99 the key for 100, which ends in 10000143.
    /// </summary>
    private static readonly string[] OrdinalTextKeys =
        [.. Enumerable.Range(1, MaxOrdinalWithText).Select(number => $"KRD_Shared_{10000043 + number}")];

    /// <summary>
    /// Returns a key to be localised, not the finished text. Outside 0 to 100 it returns the digits
    /// instead.
    /// </summary>
    public static string OrdinalLocalisationID(int inNumber)
    {
        if (inNumber is >= 1 and <= MaxOrdinalWithText) return OrdinalTextKeys[inNumber - 1];
        // Zero yields the key for 1 and a warning. Callers that want another text for 0 must test
        // for it first, as OrdinalStringSetRichText does with "-".
        if (inNumber == 0)
        {
            Debug.LogWarning("Tried to ordinize 0 - possibly unset value. Defaulting to 1st.");
            return OrdinalTextKeys[0];
        }
        Debug.LogWarning(
            $"Tried to ordinalize the number {inNumber} when current values only go to {MaxOrdinalWithText}");
        return inNumber.ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>
    /// An ordinal number such as "3rd". Numbers for which there is no such text are returned as digits.
    /// </summary>
    public static string OrdinalString(int inNumber) =>
        inNumber is >= 0 and <= MaxOrdinalWithText
            ? Localisation.Localise(OrdinalLocalisationID(inNumber))
            : inNumber.ToString(CultureInfo.InvariantCulture);

    /// <summary>
    /// Checks the range itself, so that numbers without a key are appended as digits and cause no
    /// warning.
    /// </summary>
    public static void OrdinalString(int inNumber, StringBuilder builder)
    {
        if (inNumber is >= 0 and <= MaxOrdinalWithText)
            Localisation.Localise(builder, OrdinalLocalisationID(inNumber));
        else
            builder.Append(inNumber);
    }

    /// <summary>A target such as "3rd or above".</summary>
    public static string FormatForPositionOrAbove(int inPosition) => inPosition < 2
        ? OrdinalString(inPosition)
        : Localisation.Localise(Texts.PositionOrAbove,
            new StringVariableParser { ordinalNumberString = OrdinalString(inPosition) });

    /// <summary>
    /// Changes the month from 1-based to 0-based: March is 3 in DateTime and 2 in MonthShort.
    /// </summary>
    public static string GetLocalisedMonthShort(DateTime date) => GetLocalisedMonthShort(date.Month - 1);

    /// <summary>
    /// The result is a localisation key, which AppendMonthAndYear passes to Localise. The cast
    /// checks nothing, so the number must be from 0 to 11.
    /// </summary>
    public static string GetLocalisedMonthShort(int month_num) =>
        Localisation.GetEnumLocalisationID((MonthShort)month_num);

    /// <summary>
    /// When the current season ends, in UTC by the device's clock, which may differ
    /// from the server's clock. Seasons end every Sunday at 23:59:59 server time.
    /// </summary>
    public static DateTime GetNextSeasonTime()
    {
        // The last second of today by the server's clock. The loop then moves it on to Sunday:
        // from Wednesday 6 March 2024 it reaches 10 March at 23:59:59, while on a Sunday it stays
        // on the same day.
        var end = ServerTime.GetCurrentServerTime().Date.AddDays(1).AddSeconds(-1);
        while (end.DayOfWeek != DayOfWeek.Sunday) end = end.AddDays(1);
        // SpecifyKind only marks the value as UTC and doesn't shift the time.
        return ServerTime.GetCorrectedLocalTimeOffset(DateTime.SpecifyKind(end, DateTimeKind.Utc));
    }

    /// <summary>
    /// The day has at least two digits here, unlike in a long date. The current culture may replace
    /// the colon in the time with its own separator.
    /// </summary>
    private static void AppendDateTime(StringBuilder builder, DateTime date)
    {
        Append(builder, date.Day, 2);
        builder.Append(' ');
        AppendMonthAndYear(builder, date);
        builder.Append(",  ").Append(CultureInfo.CurrentCulture, $"{date:HH:mm}");
    }

    /// <summary>A date such as "5th Mar 2024".</summary>
    public static string FormatLongDate(DateTime date)
    {
        var text = new StringBuilder();
        AppendLongDate(text, date);
        return text.ToString();
    }

    private static void AppendLongDate(StringBuilder builder, DateTime date)
    {
        // The 5th becomes "5th" in English but a plain 5 in French, where only day 1 takes the
        // ordinal.
        if (IsDayWrittenAsOrdinal(date.Day))
            OrdinalString(date.Day, builder);
        else
            Append(builder, date.Day);
        builder.Append(' ');
        AppendMonthAndYear(builder, date);
    }

    /// <summary>
    /// Whether the player's language writes this day of the month as an
    /// ordinal: 5th March and 5. März, but 5 mars, although 1er mars.
    /// </summary>
    private static bool IsDayWrittenAsOrdinal(int day) => Localisation.GetCurrentLanguageColumnName() switch
    {
        "English" or "German" => true,
        "French" or "Italian" or "Brasilian" => day == 1,
        _ => false,
    };

    private static void AppendMonthAndYear(StringBuilder builder, DateTime date)
    {
        Localisation.Localise(builder, GetLocalisedMonthShort(date));
        builder.Append(' ').Append(date.Year);
    }
}
