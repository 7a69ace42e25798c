using System.Data.Common;
using Career;

namespace Backend;

/// <summary>The database stores times in milliseconds since 1970.</summary>
public static class StoredTime
{
    /// <summary>Converts a statement's value to what the database stores.</summary>
    public static object ToStoredValue(object? value) => value switch
    {
        null => DBNull.Value,
        DateTime time => DayAndWeekCalculator.ToMilliseconds(time),
        _ => value,
    };

    public static DateTime GetTime(this DbDataReader row, int column) =>
        DayAndWeekCalculator.FromMilliseconds(row.GetInt64(column));

    /// <returns>Null if the column is empty.</returns>
    public static DateTime? FindTime(this DbDataReader row, int column) =>
        row.IsDBNull(column) ? null : row.GetTime(column);
}
