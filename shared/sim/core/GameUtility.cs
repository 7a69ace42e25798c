/*
 * Converts units and value ranges, splits times, edits strings and lends out StringBuilders for
 * reuse. Random numbers come from SimRandomUtility, for the shuffling as well. Builders are
 * borrowed from GlobalStringBuilderPool and given back after use: GetBuilderSafe hands out a
 * wrapper whose Dispose returns it under a lock, while GetBuilder and ReturnBuilder take no lock,
 * so their callers must not overlap.
 */
using System.Reflection;
using System.Text;

namespace VLTShared;

/// <summary>Helper functions for units, ranges, random choices and strings.</summary>
public static class GameUtility
{
    public enum AssertMode
    {
        LogError,
        ThrowException,
    }

    public enum Month
    {
        /// <summary>
        /// January is 0, so subtract 1 from DateTime.Month before a cast: March, 3, becomes 2.
        /// MonthShort has the same order, which allows casts between the two.
        /// </summary>
        January, February, March, April, May, June, July, August, September, October, November, December,
    }

    public enum MonthShort
    {
        Jan, Feb, Mar, Apr, May, Jun, Jul, Aug, Sep, Oct, Nov, Dec,
    }

    public enum Day
    {
        /// <summary>
        /// Sunday is 0, as in System.DayOfWeek, so values can be cast from one to the other.
        /// </summary>
        Sunday, Monday, Tuesday, Wednesday, Thursday, Friday, Saturday,
    }

    public class AssertException : Exception
    {
        public AssertException()
        {
        }

        public AssertException(string message) : base(message)
        {
        }

        public AssertException(string message, Exception inner) : base(message, inner)
        {
        }
    }

    public class StringBuilderPool
    {
        private readonly Stack<StringBuilder> builders = [];
        private readonly Stack<StringBuilderWrapper> wrappers = [];

        public StringBuilder GetBuilder() =>
            builders.TryPop(out var builder) ? builder : new StringBuilder(StringBuilderCapacity);

        /// <summary>
        /// The builder belongs to the pool from here on. The caller must not use it again, as the
        /// next GetBuilder may hand it out.
        /// </summary>
        public void ReturnBuilder(StringBuilder builder) => builders.Push(builder.Clear());

        public StringBuilderWrapper GetBuilderSafe()
        {
            lock (wrappers)
            {
                if (wrappers.TryPop(out var wrapper)) return wrapper;
                sbp_counter++;
            }
            return new StringBuilderWrapper();
        }

        public void ReturnBuilderWrapper(StringBuilderWrapper wrapper)
        {
            // Clear while the caller still owns the wrapper, because after the push another thread
            // may take it. Return it only once per loan, or it lies on the stack twice and two
            // callers share one builder.
            wrapper.stringBuilder.Clear();
            lock (wrappers) wrappers.Push(wrapper);
        }
    }

    /// <summary>A pooled StringBuilder, which returns to the pool when it is disposed of.</summary>
    public class StringBuilderWrapper : IDisposable
    {
        private readonly StringBuilder mStringBuilder = new(StringBuilderCapacity);

        public StringBuilder stringBuilder => mStringBuilder;

        public void Dispose()
        {
            GlobalStringBuilderPool.ReturnBuilderWrapper(this);
            GC.SuppressFinalize(this);
        }
    }

    private const int StringBuilderCapacity = 640;

    public const float defaultSliderIncrements = 1000;

    public static AssertMode assertMode = AssertMode.LogError;
    /// <summary>
    /// There is one text and one position for all users of this reader, so finish with a text
    /// before the next SetData.
    /// </summary>
    public static readonly StringReader stringReader = new();
    public static readonly StringBuilderPool GlobalStringBuilderPool = new();
    public static int sbp_counter;
    /// <summary>
    /// Takes the thread on which the static fields are initialised, so the main thread must be the
    /// first to use this class.
    /// </summary>
    public static readonly int mMainThreadId = Environment.CurrentManagedThreadId;

    public static bool IsInMainThread => Environment.CurrentManagedThreadId == mMainThreadId;

    public static StringBuilder GetBuilder() => GlobalStringBuilderPool.GetBuilder();

    public static void ReturnBuilder(StringBuilder builder) => GlobalStringBuilderPool.ReturnBuilder(builder);

    public static StringBuilderWrapper GetBuilderSafe() => GlobalStringBuilderPool.GetBuilderSafe();

    public static void ReturnBuilderWrapper(StringBuilderWrapper wrapper) =>
        GlobalStringBuilderPool.ReturnBuilderWrapper(wrapper);

    public static float MetersToMiles(float x) => x * 0.0006213712f;
    public static float MilesToMeters(float x) => x * 1609.344f;
    public static float MilesPerHourToMetersPerSecond(float x) => x * 0.44704f;
    public static float MetersPerSecondToMilesPerHour(float x) => x * 2.2369363f;
    public static float MetersPerSecondToKilometersPerHour(float x) => x * 3600 / 1000;
    public static float MinutesToSeconds(float x) => x * 60;
    public static float SecondsToMinutes(float x) => x / 60;
    public static float SecondsToHours(float x) => x / 60 / 60;
    public static float HoursToSeconds(float x) => x * 60 * 60;
    public static float ConvertBytesToMegabytes(long n) => n / 1024f / 1024f;

    public static void HoursMinutesSeconds(float s, out int hours, out int minutes, out int seconds,
        out int milliseconds)
    {
        // Each step takes off the whole units and leaves the rest: 3725.5 gives 1 hour and leaves
        // 125.5, then 2 minutes and leaves 5.5, then 5 seconds and 500 milliseconds. The casts cut
        // off, they don't round.
        hours = (int)(s / 3600);
        s -= hours * 3600;
        minutes = (int)(s / 60);
        s -= minutes * 60;
        seconds = (int)s;
        milliseconds = (int)((s - seconds) * 1000);
    }

    public static void HoursMinutesSeconds(float s, out int hours, out int minutes, out int seconds) =>
        HoursMinutesSeconds(s, out hours, out minutes, out seconds, out _);

    public static void HoursMinutesSeconds(float s, out int hours, out int minutes) =>
        HoursMinutesSeconds(s, out hours, out minutes, out _, out _);

    public static void HoursMinutesSeconds(float s, out int hours) =>
        HoursMinutesSeconds(s, out hours, out _, out _, out _);

    public static void MinutesSeconds(float s, out int minutes, out int seconds) =>
        HoursMinutesSeconds(s, out _, out minutes, out seconds, out _);

    public static void Seconds(float s, out int seconds) => HoursMinutesSeconds(s, out _, out _, out seconds, out _);

    public static int Wrap(int value, int min, int max) => SimMathf.Wrap(value, min, max);

    /// <summary>
    /// The integer division drops the remainder, so adding half first rounds to the nearest, for n
    /// from 0 up: 1,499 gives 1,000 and 1,500 gives 2,000.
    /// </summary>
    public static int RoundToNearestThousand(int n) => (n + 500) / 1000 * 1000;

    public static int RoundToNearestHundredThousand(int n) => (n + 50000) / 100000 * 100000;

    public static float GetRandom01() => SimRandomUtility.GetRandom01();

    public static int GetRandom(int min, int max) => SimRandomUtility.GetRandom(min, max);

    public static int GetRandomInc(int min, int max) => GetRandom(min, max + 1);

    public static float ConvertValueToNewRange(float v, float oldMin, float oldMax, float newMin, float newMax)
    {
        var oldRange = oldMax - oldMin;
        // An old range of no width would cause a division by zero, so it gives newMin. Otherwise v
        // is clamped first: 25 in a range from 10 to 20 counts as 20 and gives newMax.
        return oldRange == 0
            ? newMin
            : (newMax - newMin) * (SimMathf.Clamp(v, oldMin, oldMax) - oldMin) / oldRange + newMin;
    }

    /// <summary>
    /// The missing coordinate of a point on a line, given the slope m of the line and another point on it.
    /// </summary>
    public static float GetY(float x, float pointX, float pointY, float m) => x * m + (pointY - pointX * m);

    /// <summary>The x coordinate at y, on the line with slope m through a given point.</summary>
    public static float GetX(float y, float pointX, float pointY, float m) => (y - (pointY - pointX * m)) / m;

    /// <summary>The y coordinate at x, on the line through two points; NaN if the line is vertical.</summary>
    public static float GetY(float x, float x1, float y1, float x2, float y2) =>
        x2 - x1 == 0 ? float.NaN : GetY(x, x1, y1, (y2 - y1) / (x2 - x1));

    public static string StripLinksFromString(string text)
    {
        // Works from the end, so that a removal doesn't move the part still to be searched.
        // "a<b>c</b>" becomes "a<b>c", then "ac". The check for end > 0 avoids a search from index
        // -1 after a tag at the very start.
        for (var end = text.LastIndexOf('>'); end >= 0; end = end > 0 ? text.LastIndexOf('>', end - 1) : -1)
        {
            var start = text.LastIndexOf('<', end);
            if (start < 0) break;
            text = text.Remove(start, end - start + 1);
            end = start;
        }
        return text;
    }

    public static string ChangeFirstCharToUpperCase(string text) => char.ToUpper(text[0]) + text[1..];

    public static void NullAnAction(ref Action? callback) => callback = null;

    public static void NullAnAction<T>(ref Action<T>? callback) => callback = null;

    public static void NullAnAction<T1, T2>(ref Action<T1, T2>? callback) => callback = null;

    public static void NullAnAction<T1, T2, T3>(ref Action<T1, T2, T3>? callback) => callback = null;

    /// <summary>
    /// An undefined number has no name, so ToString gives its digits, no field is found and the
    /// result is null.
    /// </summary>
    public static T? GetAttribute<T>(Enum value) where T : Attribute =>
        value.GetType().GetField(value.ToString())?.GetCustomAttributes<T>().FirstOrDefault();

    /// <summary>Shuffles a list so that every element changes its position.</summary>
    public static void ShuffleList<T>(IList<T>? list)
    {
        for (var i = (list?.Count ?? 0) - 1; i > 0; i--)
        {
            // GetRandom leaves out its upper limit, so other is below i and no element is swapped
            // with itself. With GetRandomInc, some could stay in place. Null and lists of fewer
            // than two elements never get here.
            var other = GetRandom(0, i);
            (list![i], list[other]) = (list[other], list[i]);
        }
    }

    public static byte[] ReadBytes(Stream stream) => Utility.ReadBytes(stream);

    public static int GetAge(DateTime dateOfBirth) => 0;

    /// <summary>The shares of computer teams that make no, some and many mistakes.</summary>
    public static (float first, float second, float third) GetBotDestribution(int tier) => tier switch
    {
        0 => (0.5f, 0.25f, 0.25f),
        1 => (0.5f, 0.3f, 0.2f),
        2 => (0.6f, 0.2f, 0.2f),
        3 => (0.65f, 0.2f, 0.15f),
        4 => (0.7f, 0.2f, 0.1f),
        5 => (0.75f, 0.15f, 0.1f),
        6 => (0.8f, 0.15f, 0.05f),
        7 => (0.85f, 0.1f, 0.05f),
        8 => (0.9f, 0.05f, 0.05f),
        _ => (0.94f, 0.05f, 0.01f),
    };
}
