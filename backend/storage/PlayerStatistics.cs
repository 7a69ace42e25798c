using Career;

namespace Backend;

/// <summary>
/// A player's statistics: counters for his career, and scores on leaderboards. Weekly
/// statistics start again from 0 each week, and those of the last week can still be read.
/// </summary>
public sealed class PlayerStatistics(IDatabaseSession session, string player, DateTime now)
{
    public const string ReportsAboutPlayerName = "NameReports",
        MoneySpent = "Money Spent",
        StrategyBanVotesForOptionA = "GMAOptionA",
        StrategyBanVotesForOptionB = "GMAOptionB",
        TutorialRaces = "GuidedRaces",
        StrategiesBannedByPlayer = "GMABans";

    private static readonly HashSet<string> Weekly =
    [
        "WeeklyRaces", "PrizeMoney", "PrizeMoneyBronze", "PrizeMoneySilver", "PrizeMoneyGold", "PrizeMoneyPlatinum",
        StrategyBanVotesForOptionA, StrategyBanVotesForOptionB
    ];

    public int GetVersion(string name) => GetVersion(name, now);

    public static int GetVersion(string name, DateTime now) => name == "Masters" ? TournamentSchedule.At(now).ID
        : !Weekly.Contains(name) ? 0
        : name is StrategyBanVotesForOptionA or StrategyBanVotesForOptionB ? DayAndWeekCalculator.WeekIndex(now)
        : DayAndWeekCalculator.GetLeaderboardWeekIndex(now);

    /// <summary>The weeks or tournaments in which the player has scored, the oldest first.</summary>
    public IEnumerable<int> GetLeaderboardPeriodsWithScore(string name) =>
        Values.Where(entry => entry.Key.Name == name && entry.Value > 0).Select(entry => entry.Key.Version).Order();

    public int this[string name] => Get(name, GetVersion(name));

    /// <summary>The number of races, without those of the tutorial.</summary>
    public int RacesAfterTutorial => this["Races"] - this[TutorialRaces];

    private Dictionary<(string Name, int Version), int>? _values;

    private Dictionary<(string Name, int Version), int> Values => _values ??= session
        .Query("SELECT name, version, value FROM statistics WHERE player = $1",
            row => (Key: (row.GetString(0), row.GetInt32(1)), Value: row.GetInt32(2)), player)
        .ToDictionary(row => row.Key, row => row.Value);

    public int Get(string name, int version) => Values.GetValueOrDefault((name, version));

    public void Add(string name, int amount) =>
        Set(name, (int)Math.Clamp((long)this[name] + amount, int.MinValue, int.MaxValue));

    public void Set(string name, int value) => Set(name, value, GetVersion(name));

    public void Set(string name, int value, int version)
    {
        if (Values.TryGetValue((name, version), out var previousValue) && previousValue == value) return;
        Values[(name, version)] = value;
        session.Execute(
            "INSERT INTO statistics VALUES ($1, $2, $3, $4) ON CONFLICT (player, name, version) DO UPDATE SET value = excluded.value",
            player, name, version, value);
    }

    /// <summary>
    /// Deletes the player's statistics when he starts a new career. Other players' reports of
    /// his name are kept, and so is his vote of this week, because it has already been counted.
    /// </summary>
    public void Clear()
    {
        session.Execute("DELETE FROM statistics WHERE player = $1 AND name NOT IN ($2, $3, $4)",
            player, ReportsAboutPlayerName, StrategyBanVotesForOptionA, StrategyBanVotesForOptionB);
        _values = null;
    }

    public List<Statistic> GetCurrentPeriodStatistics() =>
        All().FindAll(entry => entry.Version == GetVersion(entry.StatisticName));

    public List<Statistic> All() =>
    [
        .. Values.Select(entry => new Statistic
            { StatisticName = entry.Key.Name, Version = entry.Key.Version, Value = entry.Value })
    ];
}
