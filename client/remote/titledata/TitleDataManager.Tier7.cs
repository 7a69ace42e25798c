using Career;

// This file loads the races of the top series, whose championships change their circuits every day.
public sealed partial class TitleDataManager
{
    private static readonly TimeSpan RetryDelayAfterError = TimeSpan.FromMinutes(5);

    private List<ChampionshipData.Tier7ChampionshipData?>? mT7Races;

    /// <summary>
    /// When the circuits of the top series change next, on the device's clock;
    /// <see cref="DateTime.MinValue"/> while no change affects the player.
    /// </summary>
    private DateTime mNextT7RefreshTime;

    public bool updatingT7Data { get; private set; }

    /// <summary>Whether the races have been loaded, but not yet the championships that they belong to.</summary>
    private bool mHasRacesWithoutChampionship;

    public void Update()
    {
        if (mHasRacesWithoutChampionship) AssignTier7RacesToChampionships();
        TryUpdateT7Data(false);
    }

    /// <summary>
    /// Fetches the races again when they are due to change. If no date is known, those from the login stay valid.
    /// </summary>
    public void TryUpdateT7Data(bool inForce)
    {
        if (!Game.IsActive() || updatingT7Data) return;
        if (!inForce && (mNextT7RefreshTime == DateTime.MinValue || Services.Current.Clock.UtcNow < mNextT7RefreshTime))
            return;
        updatingT7Data = true;
        PlayFabUtils.SendRequest(new GetTitleDataRequest([T7_RACES]), OnUpdateT7Data, OnUpdateT7DataError);
    }

    public void OnUpdateT7Data(ConfigOrPlayerDataReply inResult)
    {
        LoadTitleData(inResult.Data);
        TryParseTier7Data();
        updatingT7Data = false;
        if (Game.IsActive()) Game.instance.raceQueueManager.OnCircuitsChanged();
    }

    public void OnUpdateT7DataError(BackendError inError)
    {
        Debug.Log(inError.Message);
        mNextT7RefreshTime = Services.Current.Clock.UtcNow + RetryDelayAfterError;
        updatingT7Data = false;
    }

    public void TryParseTier7Data()
    {
        mT7Races = GetDataOrDefault<List<ChampionshipData.Tier7ChampionshipData?>>(T7_RACES, null!);
        if (mT7Races == null) return;
        AssignTier7RacesToChampionships();
    }

    private void AssignTier7RacesToChampionships()
    {
        mHasRacesWithoutChampionship = mCareerBalancingTables == null;
        if (mHasRacesWithoutChampionship || !Game.IsActive()) return;
        foreach (var entry in mT7Races ?? [])
        {
            if (entry == null || Game.instance.seriesManager?.GetChampionship(entry.championshipID) is not
                { } championship)
                continue;
            championship.Races.Clear();
            championship.Races.AddRange(entry.races);
        }
        CalculateT7NextRefreshTime();
    }

    public void CalculateT7NextRefreshTime() =>
        mNextT7RefreshTime = GetNextTier7RefreshDateTime(GetNextDailyTickTime());

    public DateTime GetNextTier7RefreshDateTime(DateTime inNextDailyTickTime) =>
        Game.IsActive() && Game.instance.player?.playerChampionshipData is
            { currentSeries.EndGame: true, currentChampionship: { } current }
        && TryGetT7ChampionshipData(current.ID) is { } races
            ? inNextDailyTickTime.AddDays(races.daysRemaining - 1)
            : DateTime.MinValue;

    /// <returns><see cref="TimeSpan.MinValue"/> if no change is due.</returns>
    public TimeSpan GetNextTier7RefreshTimeSpan() => DateTimeUtility.GetTimeUntil(mNextT7RefreshTime);

    public ChampionshipData.Tier7ChampionshipData? TryGetT7ChampionshipData(int inChampionshipID) =>
        mT7Races?.Find(entry => entry?.championshipID == inChampionshipID);
}
