/*
 * Pins the exact strings that GameUtility writes for numbers, money, times, percentages, dates and
 * labels. Methods that append to a StringBuilder run through the Text helper, which returns their
 * output as a string; the others return a value or fill a label that is compared afterwards. The
 * results depend on the current language and the inherited Clock, so a test that needs another
 * language or moment sets it before calling GameUtility.
 */
using System.Text;

namespace Tests;

public class NumberTextTests : GameTestContext
{
    private static string Text(Action<StringBuilder> writeText)
    {
        var text = new StringBuilder();
        writeText(text);
        return text.ToString();
    }

    /// <summary>
    /// The second number is the least count of digits, filled with zeros before grouping: 5 with 4
    /// digits becomes 0005, then 0,005. With 0 digits a zero leaves no text. long.MinValue has no
    /// positive counterpart, so a plain negation would overflow.
    /// </summary>
    [Theory]
    [InlineData(0, 1, "0")]
    [InlineData(0, 0, "")]
    [InlineData(-5, 0, "-5")]
    [InlineData(5, 4, "0,005")]
    [InlineData(999, 1, "999")]
    [InlineData(1234567, 1, "1,234,567")]
    [InlineData(int.MinValue, 1, "-2,147,483,648")]
    [InlineData(long.MinValue, 1, "-9,223,372,036,854,775,808")]
    public void Digits_are_grouped_in_thousands(long value, int digits, string expected) =>
        Assert.Equal(expected, Text(text => GameUtility.Append(text, value, digits)));

    [Theory]
    [InlineData(DeviceLanguage.English, "16,014,000", "1.5M", "4.0 s")]
    [InlineData(DeviceLanguage.German, "16.014.000", "1,5M", "4,0 s")]
    [InlineData(DeviceLanguage.Russian, "16\u00A0014\u00A0000", "1,5M", "4,0 с")]
    public void Numbers_are_formatted_as_usual_in_the_current_language(DeviceLanguage language, string whole,
        string money, string seconds)
    {
        // Must come first, as the calls below read the language from static state. The N0 line
        // takes its separators from the current culture, so the switch has to reach that too.
        Localisation.SetCurrentLanguage(language, load: true);
        Assert.Equal(whole, Text(text => GameUtility.Append(text, 16_014_000)));
        Assert.Equal(whole, $"{16_014_000:N0}");
        Assert.Equal(money, Text(text => GameUtility.AppendMoney(text, 1500)));
        Assert.Equal(seconds, GameUtility.FormatSeconds(4));

        // Lap times have the same format in all languages.
        Assert.Equal("1:23.456", GameUtility.GetLapTimeText(83.456f));
    }

    /// <summary>
    /// Rounding comes before subtraction, so the difference agrees with the two times on the
    /// screen. In the third row 5.6499996 has to count as 5.7, which gives 5.7 - 5.3 = 0.4; as 5.6
    /// it would give 0.3.
    /// </summary>
    [Theory]
    [InlineData(5.44f, 6.34f, -.9f)]
    [InlineData(5.25f, 5.65f, -.4f)]
    [InlineData(5.6499996f, 5.3f, .4f)]
    public void A_time_difference_is_computed_from_the_rounded_times_that_are_shown(float newTime, float oldTime,
        float expectedDifference) =>
        Assert.Equal(expectedDifference, GameUtility.GetDisplayedDifference(newTime, oldTime));

    [Theory]
    [InlineData(0, "0")]
    [InlineData(1, "1K")]
    [InlineData(999, "999K")]
    [InlineData(1000, "1M")]
    [InlineData(-1500, "-1.5M")]
    [InlineData(1234567, "1.235B")]
    [InlineData(int.MaxValue, "2.147T")]
    public void Money_is_stored_in_thousands_and_shown_abbreviated(int value, string expected) =>
        Assert.Equal(expected, Text(text => GameUtility.AppendMoney(text, value)));

    /// <summary>
    /// The unit is chosen before rounding, which is why 999999 becomes 1000K and not 1M.
    /// </summary>
    [Theory]
    [InlineData(999, "999")]
    [InlineData(1005, "1.01K")]
    [InlineData(-2500, "-2.5K")]
    [InlineData(999999, "1000K")]
    [InlineData(1234567, "1.23M")]
    public void Long_numbers_are_shortened(int value, string expected) =>
        Assert.Equal(expected, Text(text => GameUtility.AppendAbbreviation(text, value)));

    /// <summary>
    /// The last number is padded to three digits in the rows with milliseconds and to two in the
    /// others. The first may outgrow its place, as 12 does in 0.000.
    /// </summary>
    [Theory]
    [InlineData("00.000", 7, 45, true, "07.045")]
    [InlineData("0:00", 3, 9, false, "3:09")]
    [InlineData("+0,00", 1, 5, false, "+1,05")]
    [InlineData("0.000", 12, 5, true, "12.005")]
    [InlineData("", 1, 2, true, "")]
    public void Numbers_replace_the_digits_of_a_template(string template, int first, int last, bool milliseconds,
        string expected) =>
        Assert.Equal(expected, Text(text => GameUtility.Format(text, template, first, last, milliseconds)));

    [Theory]
    [InlineData(0.1234f, 1, false, false, "12.3%")]
    [InlineData(0.1234f, 2, false, true, "12.30%")]
    [InlineData(-0.05f, 0, true, false, "-5%")]
    [InlineData(0, 0, true, false, "+0%")]
    public void Fractions_are_shown_as_percentages(float share, float places, bool shouldShowPlusSign, bool force,
        string expected) =>
        Assert.Equal(expected, GameUtility.FormatForPercentage(share, places, shouldShowPlusSign, force));

    /// <summary>
    /// Digits are cut off, not rounded: rounding 59.9996 would show 60.000 without a minute.
    /// </summary>
    [Theory]
    [InlineData(59.9996f, false, "59.999")]
    [InlineData(60, false, "1:00.000")]
    [InlineData(83.456f, false, "1:23.456")]
    [InlineData(83.456f, true, "1:23.4")]
    [InlineData(7.25f, false, "7.250")]
    [InlineData(0, false, "0.0")]
    public void Lap_times_drop_leading_zeros(float seconds, bool running, string expected)
    {
        Assert.Equal(expected, GameUtility.GetLapTimeText(seconds, running));
        Assert.Equal("P1 " + expected, Text(text => GameUtility.GetLapTimeText(text.Append("P1 "), seconds, running)));
    }

    /// <summary>
    /// A gap under a millisecond counts as zero and gets a plus, so -0.000001 doesn't show as
    /// -0.000. -.06 keeps its minus although the one decimal left of it is 0.
    /// </summary>
    [Theory]
    [InlineData(0.3456f, false, "+0.345")]
    [InlineData(-1.2f, false, "-1.200")]
    [InlineData(-0.000001f, false, "+0.000")]
    [InlineData(12.5f, true, "+12.5")]
    [InlineData(-.06f, true, "-0.0")]
    public void Time_gaps_have_a_sign(float seconds, bool isShortened, string expected) =>
        Assert.Equal(expected, GameUtility.GetGapTimeText(seconds, isShortened));

    [Theory]
    [InlineData(125, "2:05")]
    [InlineData(3725, "1:2:05")]
    public void The_session_clock_shows_hours_only_when_there_are_any(float seconds, string expected) =>
        Assert.Equal(expected, GameUtility.GetSessionTimeText(seconds));

    [Theory]
    [InlineData(24 * 3600, "1d 0h")]
    [InlineData(59, "59s")]
    [InlineData(-30, "0s")]
    [InlineData(3 * 3600 + 20 * 60, "3h 20m")]
    public void Countdowns_show_their_two_largest_units(int seconds, string expected) =>
        Assert.Equal(expected, GameUtility.FormatTimeSpan(TimeSpan.FromSeconds(seconds)));

    /// <summary>
    /// The unit is chosen first and the count rounded afterwards, so 6.6 days become 7 days, not 1
    /// week. A half goes to the even number: 60 hours are 2.5 days and show as 2.
    /// </summary>
    [Theory]
    [InlineData(0.75, "Under an hour")]
    [InlineData(1.4, "1 hour")]
    [InlineData(60, "2 days")]
    [InlineData(6.6 * 24, "7 days")]
    [InlineData(7 * 24, "1 week")]
    [InlineData(18 * 24, "3 weeks")]
    public void Long_waiting_times_are_rounded(double hours, string expected) =>
        Assert.Equal(expected, GameUtility.FormatTimeSpanWeeks(TimeSpan.FromHours(hours)));

    [Fact]
    public void Finishing_places_and_dates_are_written_in_the_current_language()
    {
        var label = CreateLabel();
        GameUtility.FormatForPositionOrAbove(3, label);
        Assert.Equal("3rd or above", label.Text);
        GameUtility.FormatForPositionOrAbove(0, label);
        Assert.Equal("-", label.Text);
        GameUtility.FormatForBestOnGrid(10, label);
        Assert.Equal("Last on the grid", label.Text);
        GameUtility.SetOptionalLocalisedDateTimeText(Clock.UtcNow, label);
        Assert.Equal("05 Mar 2026,  14:07", label.Text);
        GameUtility.SetOptionalLocalisedLongDateText(Clock.UtcNow, label);
        Assert.Equal("5th Mar 2026", label.Text);
        Assert.Equal("101", GameUtility.OrdinalString(101));
        Assert.Equal("KRD_Shared_10000143", GameUtility.OrdinalLocalisationID(100));
    }

    /// <summary>
    /// 8 March 2026 is a Sunday, so the first row ends the same day and Monday the 9th runs to the
    /// 15th. In the third row the end passed half a second ago, yet the result must not jump a week
    /// ahead.
    /// </summary>
    [Theory]
    [InlineData("2026-03-08T10:00:00Z", "2026-03-08T23:59:59")]
    [InlineData("2026-03-09T10:00:00Z", "2026-03-15T23:59:59")]
    [InlineData("2026-03-08T23:59:59.5Z", "2026-03-08T23:59:59")]
    public void A_season_ends_with_the_week(string now, string end)
    {
        Clock.Hold(DateTimeOffset.Parse(now));
        Assert.Equal(DateTime.Parse(end), GameUtility.GetNextSeasonTime());
    }

    [Fact]
    public void Labels_can_show_icons_signs_and_numbers()
    {
        var label = CreateLabel();
        GameUtility.SetOptionalTextIntValueWithSign(label, 0, signOnZero: true);
        Assert.Equal("+0", label.Text);
        GameUtility.SetOptionalTextIntValueWithSign(label, 2, UIConstants.CASH_ICON,
            mode: GameUtility.NumberMode.Money);
        Assert.Equal("<sprite name=\"CashIcon\"> +2K", label.Text);
        GameUtility.SetOptionalTextIntValue(label, 1000000, GameUtility.NumberMode.PlayerStat);
        Assert.Equal("1M", label.Text);
        GameUtility.SetOptionalTextReward(label, money: 2, tokens: 5);
        Assert.Equal("<sprite name=\"PassIcon\"> +5  <sprite name=\"CashIcon\"> +2K", label.Text);
        // Amounts of zero are left out of the reward. The pack's name becomes part of the sprite
        // name: Gold gives PackGoldIcon.
        GameUtility.SetOptionalTextReward(label, 0, 0, "Gold", 3);
        Assert.Equal("<sprite name=\"PackGoldIcon\"> 3", label.Text);
        GameUtility.SetOptionalTextFraction(label, "Cars ", 3, 1200);
        Assert.Equal("Cars 3/1,200", label.Text);
        GameUtility.SetOptionalTextIntValueTimes(label, 3, xFirst: false);
        Assert.Equal("3x", label.Text);
    }
}
