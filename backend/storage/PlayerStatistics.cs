using Career;

namespace Backend;

/// <summary>
/// A player's career counters. Those of weekly boards begin anew with each version, so that last week's result can still
/// be read after the turn.
/// </summary>
public sealed class PlayerStatistics(Database database, string player, int week, int tournament)
{
    private static readonly HashSet<string> Weekly =
        ["WeeklyRaces", "PrizeMoney", "PrizeMoneyBronze", "PrizeMoneySilver", "PrizeMoneyGold", "PrizeMoneyPlatinum",
            "GMAOptionA", "GMAOptionB"];

    public int VersionOf(string name) => VersionOf(name, week, tournament);

    public static int VersionOf(string name, int week, int tournament) =>
        name == "Masters" ? tournament : Weekly.Contains(name) ? week : 0;

    public int this[string name] => Get(name, VersionOf(name));

    public int Get(string name, int version) => database.Query(
        "SELECT value FROM statistics WHERE player = $1 AND name = $2 AND version = $3", row => row.GetInt32(0), player,
            name, version).FirstOrDefault();

    public void Add(string name, int amount) => Set(name, (int)Math.Clamp((long)this[name] + amount, int.MinValue, int.MaxValue));

    public void Set(string name, int value) =>
        database.Execute("INSERT OR REPLACE INTO statistics VALUES ($1, $2, $3, $4)", player, name, VersionOf(name), value);

    public List<Statistic> Current() => [.. database
        .Query("SELECT name, version, value FROM statistics WHERE player = $1", row => new Statistic
        {
            StatisticName = row.GetString(0), Version = row.GetInt32(1), Value = row.GetInt32(2),
        }, player)
        .Where(statistic => statistic.Version == VersionOf(statistic.StatisticName))];
}
