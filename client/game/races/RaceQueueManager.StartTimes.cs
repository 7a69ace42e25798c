using Career;

// This file knows when and where the next race of each game mode starts, and from when on the player can enter it.
public sealed partial class RaceQueueManager
{
    public event Action? OnNextRaceUpdated,
        OnNextExhibitionUpdated,
        OnNextEventRaceUpdated,
        OnNextMastersTournamentUpdated;

    private bool mHasEventData = true;
    private DateTime mNextChampionshipTime, mNextExhibitionTime, mNextEventRaceTime, mNextMastersTournamentTime;
    private int mScheduledRaceIndex;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    // ---- The next starts ----

    public DateTime tournamentNextRaceTime => mNextMastersTournamentTime;

    public TimeSpan GetCalendarCountdownSeconds() => mNextChampionshipTime - Now;
    public TimeSpan GetExhibitionCountdownSeconds() => mNextExhibitionTime - Now;
    public TimeSpan GetRaceEventCountdownSeconds() => mNextEventRaceTime - Now;
    public TimeSpan GetMastersTournamentCountdownSeconds() => mNextMastersTournamentTime - Now;

    /// <summary>The time until the next race of this game mode starts.</summary>
    public TimeSpan GetTimeToNextStart(GameModes mode) => (GetNextStart(mode) ?? mNextExhibitionTime) - Now;

    /// <summary>When the next race of this game mode starts; null if its races don't start at fixed times.</summary>
    private DateTime? GetNextStart(GameModes mode) => mode switch
    {
        GameModes.Championship => mNextChampionshipTime,
        GameModes.Exhibition => mNextExhibitionTime,
        GameModes.Event => mNextEventRaceTime,
        GameModes.Tournament => mNextMastersTournamentTime,
        GameModes.PlayWithFriends or GameModes.WMC or GameModes.NotSet => null,
    };

    private static DateTime CalculateNextStart(int raceIntervalSeconds, out int slot)
    {
        (var start, slot) =
            DayAndWeekCalculator.GetNextTimeSlot(ServerTime.GetCurrentServerTime(), Math.Max(1, raceIntervalSeconds));
        return ServerTime.GetCorrectedLocalTimeOffset(start);
    }

    private void UpdateChampionshipData()
    {
        if (Game.instance.player?.playerChampionshipData?.currentChampionship is not { Races.Count: > 0 } championship)
            return;
        mNextChampionshipTime = CalculateNextStart(championship.WaitTime, out var slot);
        mScheduledRaceIndex = slot % championship.Races.Count;
    }

    private void UpdateSeriesData()
    {
        if (Game.instance.player?.playerChampionshipData?.currentSeries is { } series)
            mNextExhibitionTime = CalculateNextStart(series.WaitTime, out _);
    }

    /// <summary>Whether there is an event with races now, not one that is only announced or already over.</summary>
    private static bool HasEventRaces => Game.instance.eventManager.IsEventRunning()
        && Game.instance.eventManager.GetEventChampionshipData() is { raceCount: > 0 };

    private void UpdateEventData()
    {
        mHasEventData = HasEventRaces;
        if (!mHasEventData) return;
        var data = Game.instance.eventManager.GetEventChampionshipData()!;
        mNextEventRaceTime = CalculateNextStart(data.waitTime, out var slot);
        nextEventRaceIndex = slot % data.raceCount;
    }

    private void UpdateMastersTournamentData()
    {
        var balance = Game.instance.titleDataManager.balanceDataTable;
        var raceIntervalSeconds = Math.Max(1, balance.tournamentWaitTime);
        mNextMastersTournamentTime = CalculateNextStart(raceIntervalSeconds, out _);

        // Skip start times close to the daily reset, because no tournament race may last beyond it.
        var tick = TitleDataManager.GetNextDailyTickTime();
        var earliestRaceStartToday = tick.AddDays(-1).AddSeconds(balance.tournamentCrossoverAfterTime);
        if (Now <= earliestRaceStartToday)
            while (mNextMastersTournamentTime <= earliestRaceStartToday)
                mNextMastersTournamentTime = mNextMastersTournamentTime.AddSeconds(raceIntervalSeconds);
        else
            while (mNextMastersTournamentTime >= tick.AddSeconds(-balance.tournamentCrossoverBeforeTime)
                && mNextMastersTournamentTime < tick.AddSeconds(balance.tournamentCrossoverAfterTime))
                mNextMastersTournamentTime = mNextMastersTournamentTime.AddSeconds(raceIntervalSeconds);
    }

    // ---- The next races ----

    /// <summary>
    /// The index of the championship's next race. In an online series, the races start one
    /// after the other at fixed times. In any other series, the next race is the first that
    /// the player hasn't driven yet; after the last race, the first one follows again.
    /// </summary>
    public int nextRaceIndex => isInOfflineSeries && Game.instance.player.playerChampionshipData is
        { currentChampionship.Races.Count: > 0 and var count } progress
        ? progress.firstUndrivenRaceIndex ?? (progress.lastDrivenRaceIndex + 1) % count
        : mScheduledRaceIndex;
    public bool isInOfflineSeries => Game.instance.player?.playerChampionshipData is
        { currentSeriesOnlineEnabled: false };
    public int nextEventRaceIndex { get; private set; }

    /// <summary>
    /// The circuit of the next race of this kind; null for an exhibition race, whose circuit is chosen when it begins.
    /// </summary>
    public Circuit? GetNextCircuit(GameModes mode) => mode switch
    {
        GameModes.Championship => Game.instance.player.playerChampionshipData.GetCurrentRace()
            ?? GetCircuitOfNextEnterableRace(),
        GameModes.Event => Game.instance.eventManager.GetCircuit(),
        GameModes.Tournament => Game.instance.tournamentManager.GetCircuit(Game.instance.tournamentManager.DayIndex),
        _ => null,
    };

    /// <summary>
    /// Tells open pages that the next race may be on another circuit. Call
    /// when the championship's circuits have changed.
    /// </summary>
    public void OnCircuitsChanged() => OnNextRaceUpdated?.Invoke();

    // ---- Races that the player can enter ----

    /// <summary>
    /// How many championship races start before the next one that the player may enter. The races of the
    /// championship start one after the other at fixed times, even those that he hasn't unlocked yet.
    /// </summary>
    public int numLockedRacesAhead
    {
        get
        {
            if (Game.instance.player.playerChampionshipData is not
                    { currentChampionship: { Races.Count: > 0 } championship } progress
                || championship.IsTutorialChampionship())
                return 0;
            return Enumerable.Range(0, championship.Races.Count)
                .FirstOrDefault(starts =>
                    !progress.IsRaceLockedInCurrentChampionship((nextRaceIndex + starts) % championship.Races.Count));
        }
    }

    /// <summary>The circuit of the next championship race that the player may enter.</summary>
    public Circuit? GetCircuitOfNextEnterableRace()
    {
        if (Game.instance.player.playerChampionshipData?.currentChampionship is not { Races.Count: > 0 } championship)
            return null;
        var next = championship.IsTutorialChampionship()
            ? Game.instance.tutorialManager.nextTutorialRaceIndex
            : nextRaceIndex + numLockedRacesAhead;
        var race = championship.Races[next % championship.Races.Count];
        return Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout);
    }

    /// <summary>The time until the next championship race that the player may enter.</summary>
    public TimeSpan GetTimeToNextEnterableRace() => GetCalendarCountdownSeconds()
        + TimeSpan.FromSeconds((double)numLockedRacesAhead
            * (Game.instance.player.playerChampionshipData?.currentChampionship?.WaitTime ?? 0));

    /// <summary>
    /// Seconds until a race of this kind can be entered: 0 if one can be entered now, null if
    /// there are no more today. Races can't be entered in the last seconds before their start.
    /// </summary>
    public int? GetSecondsUntilEntryOpens(GameModes mode)
    {
        var left = GetTimeToNextStart(mode);
        var day = Game.instance.tournamentManager.TimeTillNextTick;
        switch (mode)
        {
            case GameModes.Championship when numLockedRacesAhead > 0
                || Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true:
                return 0;
            // In the top tier, a race that starts after the daily reset can't be entered yet: the
            // circuits change at the reset, so it wouldn't be the race that the player sees.
            case GameModes.Championship when Game.instance.playerRank.IsInEndGame()
                && Game.instance.titleDataManager.GetNextTier7RefreshTimeSpan() is { Ticks: > 0 } change
                && change < left + TimeSpan.FromSeconds(1):
                return ToWholeSeconds(change);
            case GameModes.Event when !Game.instance.eventManager.HasRaceLeftToday():
                return Game.instance.eventManager.IsRunningTomorrow ? ToWholeSeconds(day) : null;
            case GameModes.Tournament when !Game.instance.tournamentManager.HasRaceLeftToday:
                return null;
        }
        return left.TotalSeconds > Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds
            ? 0
            : ToWholeSeconds(left);

        // Returns at least 1, because 0 would mean that a race can be entered. Just after
        // a start, the time left may be 0 until the next start has been calculated.
        static int ToWholeSeconds(TimeSpan time) => (int)Math.Ceiling(Math.Max(1, time.TotalSeconds));
    }
}
