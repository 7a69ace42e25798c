/*
 * Wraps a Unix time in seconds in an object that can be shifted, compared and converted to a UTC
 * date. The current time comes from the clock in SimContext, so new stamps follow whatever clock
 * is set there. Comparison and equality both use the raw seconds, and null sorts before a stamp.
 */
namespace VLTShared;

/// <summary>A moment in seconds since 1970.</summary>
public sealed class MultiplayerTimeStamp : IComparable<MultiplayerTimeStamp>, IEquatable<MultiplayerTimeStamp>
{
    private double mUnixTime;

    /// <summary>Creates a time stamp for the current time.</summary>
    public MultiplayerTimeStamp() => SetToCurrentTime();

    public MultiplayerTimeStamp(double inUnixTime) => mUnixTime = inUnixTime;

    public double unixTime => mUnixTime;

    public void SetUnixTime(double inUnixTime) => mUnixTime = inUnixTime;
    public void AddUnixTime(double inSeconds) => mUnixTime += inSeconds;
    public void SetToCurrentTime() => mUnixTime = GetUnixTime();
    public DateTime GetDateTime() => GetDateFromUnixTime(mUnixTime);

    public static double GetUnixTime() => GetUnixTimeFromDate(SimContext.CurrentClock.GetUtcNow().UtcDateTime);

    public static DateTime GetDateFromUnixTime(double inUnixTime) => DateTime.UnixEpoch.AddSeconds(inUnixTime);

    /// <summary>
    /// ToUniversalTime treats a date of unspecified kind as local time, so UTC values must be
    /// passed with their kind set to UTC. Dates before 1970 give negative seconds.
    /// </summary>
    public static double GetUnixTimeFromDate(DateTime inDate) =>
        (inDate.ToUniversalTime() - DateTime.UnixEpoch).TotalSeconds;

    public static int Compare(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b)
    {
        if (a is null) return b is null ? 0 : -1;
        return b is null ? 1 : a.mUnixTime.CompareTo(b.mUnixTime);
    }

    public int CompareTo(MultiplayerTimeStamp? other) => Compare(this, other);
    public static bool operator <(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) => Compare(a, b) < 0;
    public static bool operator <=(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) => Compare(a, b) <= 0;
    public static bool operator >(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) => Compare(a, b) > 0;
    public static bool operator >=(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) => Compare(a, b) >= 0;

    /// <summary>
    /// Null is tested with "is", because "a == null" would call this operator again without end.
    /// </summary>
    public static bool operator ==(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) =>
        a is null ? b is null : a.Equals(b);

    public static bool operator !=(MultiplayerTimeStamp? a, MultiplayerTimeStamp? b) => !(a == b);

    public bool Equals(MultiplayerTimeStamp? other) => other is not null && mUnixTime == other.mUnixTime;
    public override bool Equals(object? other) => other is MultiplayerTimeStamp stamp && Equals(stamp);
    /// <summary>
    /// The hash follows the changeable value, so a stamp mustn't be altered while it is a key in a
    /// dictionary or set.
    /// </summary>
    public override int GetHashCode() => mUnixTime.GetHashCode();
}
