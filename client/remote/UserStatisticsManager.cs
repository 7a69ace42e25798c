using Career;

/// <summary>The statistics of the player's career, as leaderboards use them. Only the backend changes them.</summary>
public sealed class UserStatisticsManager
{
    public const string XP = "XP",
        LAST_XP = "LastXP",
        RANK = "Rank",
        SUB_RANK = "SubRank",
        WINS = "Wins",
        PODIUMS = "Podiums",
        TOTAL_RACES = "Races",
        RIVAL_BEATEN = "RivalBeaten",
        RIVAL_LOST = "RivalLost",
        WEEKLY_RACES = "WeeklyRaces",
        NAME_REPORTS = "NameReports",
        POINTS = "Points",
        POLE_POSITIONS = "Pole Positions",
        MONEY_SPENT = "Money Spent",
        PITSTOPS = "Pitstops",
        PARTS_BUILT = "PartsBuilt",
        TUTORIAL_RACES = "GuidedRaces",
        TOTAL_PLACEMENTS = "TotalPlacements",
        EVENT_POINTS = "EventPoints";

    /// <summary>The rewards at the end of a season, and the rank for which they are paid.</summary>
    public class SeasonRewards : PlayerRewardResult
    {
        public int Rank;
    }

    public List<Statistic>? statistics { get; set; }

    public void LoadUserStatistics(List<Statistic> inResult) => LoadStatisticsData(inResult);
    public void LoadStatisticsData(List<Statistic> inResult) => statistics = inResult;

    public void ParseStatisticsData()
    {
        if (statistics != null) Game.instance.playerRank.ParsePlayerStatistics(statistics);
    }

    /// <summary>
    /// Loads the statistics from the backend again, because only the backend counts contracts and parts.
    /// </summary>
    public void RefreshPlayerStatistics(Action? then = null, Action<BackendError>? onFailed = null) =>
        PlayFabUtils.SendRequest(new GetStatisticsRequest([
            XP, LAST_XP, RANK, SUB_RANK, WINS, PODIUMS, TOTAL_RACES, RIVAL_BEATEN, RIVAL_LOST, WEEKLY_RACES,
            NAME_REPORTS,
            POINTS, POLE_POSITIONS, MONEY_SPENT, PITSTOPS, PARTS_BUILT, TOTAL_PLACEMENTS, EVENT_POINTS, TUTORIAL_RACES
        ]), reply =>
        {
            LoadStatisticsData(reply.Statistics);
            then?.Invoke();
        }, onFailed);
}
