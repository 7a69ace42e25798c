using System.Globalization;
using System.Text;

/// <summary>Texts of numbers. Money is counted in thousands throughout the game.</summary>
public static partial class GameUtility
{
    public enum NumberMode
    {
        None = 0,
        Money = 1,
        Abbreviation = 2,
        /// <summary>Shows all digits up to 999,999, and abbreviates higher numbers.</summary>
        PlayerStat = 3,
    }

    private const string CashIcon = UIConstants.CASH_ICON;

    public static void Append(StringBuilder builder, int value, int min_digits = 1) =>
        Append(builder, (long)value, min_digits);

    public static void Append(StringBuilder builder, long value, int min_digits = 1)
    {
        if (value < 0) builder.Append('-');
        AppendDigits(builder, Magnitude(value), min_digits, Localisation.NumberGroupSeparator);
    }

    /// <summary>Writes the first digits after a decimal point: 45 milliseconds with three digits are "045".</summary>
    public static void AppendAsFractional(StringBuilder builder, int value, int num_digits, bool isMilliseconds)
    {
        var start = builder.Length;
        AppendDigits(builder, Magnitude(value), isMilliseconds ? Math.Max(num_digits, 3) : num_digits, separator: '\0');
        builder.Length = Math.Min(builder.Length, start + num_digits);
    }

    /// <summary>
    /// Writes two numbers into a template such as "00.000": the first
    /// one replaces the first group of zeros, the second one the last.
    /// </summary>
    public static void Format(StringBuilder builder, string format, int firstPlaceholderValue,
        int secondPlaceholderValue, bool isMilliseconds) =>
        Format(builder, format, firstPlaceholderValue, firstPlaceholderValue, secondPlaceholderValue, isMilliseconds);

    public static void Format(StringBuilder builder, string format, int firstPlaceholderValue,
        int secondPlaceholderValue, int thirdPlaceholderValue, bool isMilliseconds)
    {
        int digitCount = 0, filledPlaceholderCount = 0;
        var isFraction = false;

        foreach (var character in format)
        {
            if (character == '0')
            {
                digitCount++;
                continue;
            }
            if (digitCount > 0)
                AppendGroup(filledPlaceholderCount++ == 0 ? firstPlaceholderValue : secondPlaceholderValue);
            builder.Append(character);
            isFraction = character is '.' or ',';
        }
        if (digitCount > 0) AppendGroup(thirdPlaceholderValue);

        void AppendGroup(int value)
        {
            if (isFraction)
                AppendAsFractional(builder, value, digitCount, isMilliseconds);
            else
                Append(builder, value, digitCount);
            digitCount = 0;
        }
    }

    public static void AppendMoney(StringBuilder builder, int value) => AppendMoney(builder, (long)value);

    public static void AppendMoney(StringBuilder builder, long value) =>
        AppendAbbreviation(builder, value * UIConstants.MONEY_MULTIPLIER);

    /// <summary>Writes an amount of money without an icon: "12.48M", or "+270K" if it was won.</summary>
    public static string Money(long thousands, bool isGain = false)
    {
        var text = new StringBuilder(isGain && thousands >= 0 ? "+" : "");
        AppendMoney(text, thousands);
        return text.ToString();
    }

    /// <summary>Writes an amount of money with the icon of the currency.</summary>
    public static string Cash(long thousands, bool isGain = false) => $"{CashIcon} {Money(thousands, isGain)}";

    /// <summary>Writes a number of points: "1 point" or "25 points".</summary>
    public static string FormatPoints(int points) =>
        Localisation.Format(points == 1 ? Texts.OnePoint : Texts.PointsTotal, points);

    public static void AppendAbbreviation(StringBuilder builder, int value) => AppendAbbreviation(builder, (long)value);

    /// <summary>Writes an abbreviated number: 1500 becomes "1.5K". Halves are rounded away from zero.</summary>
    public static void AppendAbbreviation(StringBuilder builder, long value)
    {
        var magnitude = Magnitude(value);
        if (magnitude <= 999)
        {
            Append(builder, value, 1);
            return;
        }

        var pattern = magnitude switch
        {
            <= 999_999 => "0,.##K",
            <= 999_999_999 => "0,,.##M",
            <= 999_999_999_999 => "0,,,.###B",
            _ => "0,,,,.###T",
        };
        Span<char> text = stackalloc char[40];
        value.TryFormat(text, out var length, pattern, CultureInfo.CurrentCulture);
        builder.Append(text[..length]);
    }

    public static void GetCurrencyString(StringBuilder builder, int inValue) =>
        GetCurrencyString(builder, (long)inValue);

    public static void GetCurrencyString(StringBuilder builder, long inValue)
    {
        builder.Append(CashIcon).Append(' ');
        AppendMoney(builder, inValue);
    }

    public static void GetCurrencyStringWithSign(StringBuilder builder, int inValue) =>
        GetCurrencyStringWithSign(builder, (long)inValue);

    public static void GetCurrencyStringWithSign(StringBuilder builder, long inValue)
    {
        builder.Append(CashIcon).Append(' ');
        if (inValue >= 0) builder.Append('+');
        AppendMoney(builder, inValue);
    }

    public static void AppendNumber(StringBuilder builder, long value, NumberMode mode, int min_digits = 1)
    {
        if (mode == NumberMode.Money)
            AppendMoney(builder, value);
        else if (mode == NumberMode.Abbreviation || (mode == NumberMode.PlayerStat && value > 999_999))
            AppendAbbreviation(builder, value);
        else
            Append(builder, value, min_digits);
    }

    private static void AppendSign(StringBuilder builder, long value, bool hasPlusOnZero)
    {
        if (value > 0 || (value == 0 && hasPlusOnZero)) builder.Append('+');
    }

    private static ulong Magnitude(long value) => value < 0 ? (ulong)-(value + 1) + 1 : (ulong)value;

    /// <summary>
    /// Writes the digits of a number, with separators between thousands, also
    /// among leading zeros. If <c>min_digits</c> is 0, nothing is written for 0.
    /// </summary>
    private static void AppendDigits(StringBuilder builder, ulong magnitude, int min_digits, char separator)
    {
        var count = 0;
        for (var remainingDigits = magnitude; remainingDigits > 0; remainingDigits /= 10) count++;

        for (var position = Math.Max(count, min_digits) - 1; position >= 0; position--)
        {
            builder.Append(position < count ? (char)('0' + magnitude / PowersOfTen[position] % 10) : '0');
            if (separator != '\0' && position > 0 && position % 3 == 0) builder.Append(separator);
        }
    }

    private static readonly ulong[] PowersOfTen =
        [.. Enumerable.Range(0, 20).Select(power => (ulong)System.Numerics.BigInteger.Pow(10, power))];
}
