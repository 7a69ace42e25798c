using Career;

/// <summary>The player's career statistics, and his rank in the top tier.</summary>
public sealed class PlayerRank
{
    public readonly record struct RankChange(int NewRank, int NewSubRank);

    public static readonly string[] RankBadgeBase =
    [
        "BadgeBase_Cooper", "BadgeBase_Bronze", "BadgeBase_Silver", "BadgeBase_Gold", "BadgeBase_platinum",
        "BadgeBase_Master"
    ];
    public static readonly string[] RankBadgeNumber = ["BadgeNum_3", "BadgeNum_2", "BadgeNum_1"];

    /// <summary>The career statistics by their names in the backend.</summary>
    private readonly Dictionary<string, int> mCareerStatisticsByName = [];
    private int mPreviousPoints;

    private int this[string statistic]
    {
        get => mCareerStatisticsByName.GetValueOrDefault(statistic);
        set
        {
            if (statistic == "Points" && value != points) mPreviousPoints = points;
            mCareerStatisticsByName[statistic] = value;
        }
    }

    public int numWeeklyRaces { get => this["WeeklyRaces"]; set => this["WeeklyRaces"] = value; }
    public int numTotalRaces { get => this["Races"]; set => this["Races"] = value; }

    /// <summary>How many tutorial races the player has driven.</summary>
    public int numTutorialRacesDriven => this["GuidedRaces"];
    public int numSessionRaces { get; set; }
    public int wins { get => this["Wins"]; set => this["Wins"] = value; }
    public int podiums { get => this["Podiums"]; set => this["Podiums"] = value; }
    public int polePositions { get => this["Pole Positions"]; set => this["Pole Positions"] = value; }
    public int points { get => this["Points"]; set => this["Points"] = value; }
    public int moneySpent { get => this["Money Spent"]; set => this["Money Spent"] = value; }
    public int pitstops { get => this["Pitstops"]; set => this["Pitstops"] = value; }
    public int partsBuilt { get => this["PartsBuilt"]; set => this["PartsBuilt"] = value; }
    public int totalPlacements { get => this["TotalPlacements"]; set => this["TotalPlacements"] = value; }
    public int eventPoints => this["EventPoints"];
    public int endGameRankPoints { get; private set; }
    public int currentEndGameRankIndex { get; private set; }
    public bool hasFinishedRace { get; set; }
    public bool mPlayerStatisticsReady { get; private set; }
    public bool isStatisticsReady => mPlayerStatisticsReady;

    public List<RankData>? endGameRankData => Game.instance.titleDataManager.endGameRankData;

    public void ParsePlayerStatistics(IEnumerable<Statistic> result)
    {
        // Start at 0, because the backend doesn't send the number of
        // weekly races until the player has raced in the new week.
        numWeeklyRaces = 0;
        foreach (var statistic in result) this[statistic.StatisticName] = statistic.Value;
        mPlayerStatisticsReady = true;
    }

    public void Count(IEnumerable<(string Statistic, int Amount)> race)
    {
        foreach (var (statisticName, amount) in race) this[statisticName] += amount;
    }

    public void ProcessPlayerTitleData() =>
        SetEndGameRankPoints(Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.RANK_POINTS));

    public void SetEndGameRankPoints(int newPoints)
    {
        endGameRankPoints = newPoints;
        CacheCurrentEndGameRank();
    }

    /// <summary>Finds the player's current rank: the highest one for which he has enough points.</summary>
    public void CacheCurrentEndGameRank()
    {
        if (endGameRankData is not { } ranks) return;
        if (endGameRankPoints < 1)
            currentEndGameRankIndex = 0;
        else if (PlayerRankRules.FindRankIndex(ranks, endGameRankPoints) is >= 0 and var index)
            currentEndGameRankIndex = index;
    }

    public RankData? GetEndGameRank(int index) => endGameRankData?.ElementAtOrDefault(index);
    public RankData? GetCurrentEndGameRank() => GetEndGameRank(currentEndGameRankIndex);
    public RankData? GetNextEndGameRank() => GetEndGameRank(currentEndGameRankIndex + 1);

    /// <summary>
    /// How many points the player needs for the next rank; null below the top tier and at the highest rank.
    /// </summary>
    public int? PointsToNextRank =>
        IsInEndGame() && GetNextEndGameRank() is { } next ? next.Start() - endGameRankPoints : null;

    /// <summary>How far the player has come from his rank to the next one, 0 to 1.</summary>
    public float ProgressToNextRank => GetCurrentEndGameRank() is { } own && GetNextEndGameRank() is { } next
        ? Math.Clamp((endGameRankPoints - own.Threshold) / (float)(next.Threshold - own.Threshold), 0, 1)
        : 1;

    public bool IsInEndGame() => Game.instance.player.playerChampionshipData.currentSeries?.EndGame ?? false;

    public bool HasUnlockedNewVehicle(int pointsRequired) =>
        mPreviousPoints != 0 && mPreviousPoints < pointsRequired && points >= pointsRequired;

    public void OnVehicleUnlocked() => mPreviousPoints = points;
    public void DebugVehicleUnlocked() => mPreviousPoints = 1;
    public void SetHasFinishedRace(bool flag) => hasFinishedRace = flag;
}
