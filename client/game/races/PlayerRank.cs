using Career;

/// <summary>The player's career in numbers, and the rank in the end game.</summary>
public sealed class PlayerRank
{
    public readonly record struct RankChange(int NewRank, int NewSubRank);

    public static readonly string[] RankBadgeBase =
        ["BadgeBase_Cooper", "BadgeBase_Bronze", "BadgeBase_Silver", "BadgeBase_Gold", "BadgeBase_platinum", "BadgeBase_Master"];
    public static readonly string[] RankBadgeNumber = ["BadgeNum_3", "BadgeNum_2", "BadgeNum_1"];

    private int mPoints, mPreviousPoints;

    public int numWeeklyRaces { get; set; }
    public int numTotalRaces { get; set; }

    /// <summary>Of the total, those of the first steps.</summary>
    public int numGuidedRaces { get; set; }
    public int numSessionRaces { get; set; }
    public int wins { get; set; }
    public int podiums { get; set; }
    public int polePositions { get; set; }
    public int moneySpent { get; set; }
    public int pitstops { get; set; }
    public int partsBuilt { get; set; }
    public int totalPlacements { get; set; }
    public int eventPoints { get; set; }
    public int endGameRankPoints { get; private set; }
    public int currentEndGameRankIndex { get; private set; }
    public bool hasFinishedRace { get; set; }
    public bool mPlayerStatisticsReady { get; private set; }
    public bool isStatisticsReady => mPlayerStatisticsReady;

    public int points
    {
        get => mPoints;
        set { if (value != mPoints) (mPreviousPoints, mPoints) = (mPoints, value); }
    }

    public List<RankData>? endGameRankData => Game.instance.titleDataManager.endGameRankData;

    public void ParsePlayerStatistics(IEnumerable<Statistic> result)
    {
        foreach (var (name, value) in result.Select(statistic => (statistic.StatisticName, statistic.Value)))
            switch (name)
            {
                case "WeeklyRaces": numWeeklyRaces = value; break;
                case "Pitstops": pitstops = value; break;
                case "Races": numTotalRaces = value; break;
                case "GuidedRaces": numGuidedRaces = value; break;
                case "TotalPlacements": totalPlacements = value; break;
                case "Pole Positions": polePositions = value; break;
                case "Wins": wins = value; break;
                case "Points": points = value; break;
                case "Podiums": podiums = value; break;
                case "PartsBuilt": partsBuilt = value; break;
                case "Money Spent": moneySpent = value; break;
                case "EventPoints": eventPoints = value; break;
            }
        mPlayerStatisticsReady = true;
    }

    public void ProcessPlayerTitleData() => SetEndGameRankPoints(Game.instance.userDataManager.GetDataOrDefault("RankPoints", 0));

    public void SetEndGameRankPoints(int inPoints)
    {
        endGameRankPoints = inPoints;
        CacheCurrentEndGameRank();
    }

    /// <summary>The highest rank whose threshold the points exceed.</summary>
    public void CacheCurrentEndGameRank()
    {
        if (endGameRankData is not { } ranks) return;
        if (endGameRankPoints < 1) currentEndGameRankIndex = 0;
        else if (ranks.FindLastIndex(rank => rank.Threshold < endGameRankPoints) is >= 0 and var index) currentEndGameRankIndex = index;
    }

    public RankData? GetEndGameRank(int index) => endGameRankData?.ElementAtOrDefault(index);
    public RankData? GetCurrentEndGameRank() => GetEndGameRank(currentEndGameRankIndex);
    public RankData? GetNextEndGameRank() => GetEndGameRank(currentEndGameRankIndex + 1);

    /// <summary>A threshold has to be passed, so whoever stands on it still lacks a point. None below the top tier and at its highest rank.</summary>
    public int? PointsToNextRank => IsInEndGame() && GetNextEndGameRank() is { } next ? Math.Max(1, next.Threshold - endGameRankPoints) : null;

    /// <summary>How far the player has come from his rank to the next one, 0 to 1.</summary>
    public float ProgressToNextRank => GetCurrentEndGameRank() is { } own && GetNextEndGameRank() is { } next
        ? Math.Clamp((endGameRankPoints - own.Threshold) / (float)(next.Threshold - own.Threshold), 0, 1) : 1;

    public bool IsInEndGame() => Game.instance.player.playerChampionshipData.currentSeries?.EndGame ?? false;

    public bool HasUnlockedNewVehicle(int pointsRequired) => mPreviousPoints != 0 && mPreviousPoints < pointsRequired && mPoints >= pointsRequired;
    public void OnVehicleUnlocked() => mPreviousPoints = mPoints;
    public void DebugVehicleUnlocked() => mPreviousPoints = 1;
    public void SetHasFinishedRace(bool flag) => hasFinishedRace = flag;
}
