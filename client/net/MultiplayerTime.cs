/// <summary>
/// The match server's clock, in seconds since 1970. It runs on by itself, and every answer of the server sets it. On an uneven
/// line these answers differ by some hundredths: it catches up with them little by little, or all cars would leap at once.
/// </summary>
public sealed class MultiplayerTime
{
    private const double MostCaughtUp = 0.2, CatchUpPace = 0.05;

    /// <summary>In seconds: what is waited for on a good line, what is kept in hand for the next loss, and from when on it is a silence.</summary>
    private const double UsualWait = 0.4, InHand = 0.15, Silence = 1;

    /// <summary>Both for each second that passes.</summary>
    private const double ReservePace = 0.1, Forgets = 0.01;

    private double mBehind, mLongestWait;

    public static MultiplayerTime instance => MultiplayerClient.instance.time;

    public double time { get; private set; } = (Services.Current.Clock.UtcNow - DateTime.UnixEpoch).TotalSeconds;

    /// <summary>When the stages of the match begin.</summary>
    public MultiplayerTimeSync sync { get; } = new();

    /// <summary>
    /// So much later than on a good line a race is shown, in seconds: where news get lost, there are some from before and after the
    /// moment shown all the same. It changes little by little, or all cars would leap at once.
    /// </summary>
    public double reserve { get; private set; }

    /// <summary>News of the race have come.</summary>
    /// <param name="inWait">So old the last ones were by then, in seconds.</param>
    public void OnNews(double inWait)
    {
        if (inWait < Silence) mLongestWait = Math.Max(mLongestWait, inWait);
    }

    private void KeepReserve()
    {
        mLongestWait -= Clock.RealDelta * Forgets;
        var most = Clock.RealDelta * ReservePace;
        reserve += Math.Clamp(Math.Max(0, mLongestWait + InHand - UsualWait) - reserve, -most, most);
    }

    /// <summary>Whole frames, also the long ones while something loads.</summary>
    public void OnUpdate()
    {
        KeepReserve();
        var most = Clock.RealDelta * CatchUpPace;
        var caughtUp = Math.Clamp(mBehind, -most, most);
        mBehind -= caughtUp;
        time += Clock.RealDelta + caughtUp;
    }

    public void UpdateNetworkTime(double inMilliseconds) => (time, mBehind) = (inMilliseconds / 1000, 0);

    /// <summary>Small differences are caught up with, large ones at once.</summary>
    /// <param name="inDoubt">It may be so much more or less, in milliseconds. What lies within says nothing against this clock.</param>
    public void Follow(double inMilliseconds, double inDoubt = 0)
    {
        var behind = inMilliseconds / 1000 - time;
        behind -= Math.Clamp(behind, -inDoubt / 1000, inDoubt / 1000);
        if (Math.Abs(behind) > MostCaughtUp) UpdateNetworkTime(inMilliseconds);
        else mBehind = behind;
    }
}

public enum MultiplayerTimeSyncStage { SetupStart, SetupEnd, QualifyingEnd, GridLightsStart, RaceStart }

/// <summary>The match's timetable against the server's clock, the same for all its players.</summary>
public sealed class MultiplayerTimeSync
{
    /// <summary>Whoever comes later has no use for the pages of a stage any more.</summary>
    private const double minimumTimeForSetup = 5;

    private double mSetupStartTimeSynced, mSetupEndTimeSynced, mQualifyingEndTimeSynced, mGridLightsStartTimeSynced, mRaceStartTimeSynced;

    private static double Now => MultiplayerTime.instance.time;
    public double raceStart => mRaceStartTimeSynced;
    private double SetupDuration => Math.Max(1, mSetupEndTimeSynced - mSetupStartTimeSynced);

    public void SetupSyncedTime(MSG_Response_ResourceData inData) =>
        (mSetupStartTimeSynced, mSetupEndTimeSynced, mQualifyingEndTimeSynced, mGridLightsStartTimeSynced, mRaceStartTimeSynced) =
        (inData.setupStartTimeSynced / 1000.0, inData.setupEndTimeSynced / 1000.0, inData.qualifyingEndTimeSynced / 1000.0,
            inData.gridLightsStartTimeSynced / 1000.0, inData.raceStartTimeSynced / 1000.0);

    public void Reset() => SetupSyncedTime(new());

    public bool IsStageComplete(MultiplayerTimeSyncStage inStage) => inStage switch
    {
        MultiplayerTimeSyncStage.QualifyingEnd => Now >= mQualifyingEndTimeSynced,
        MultiplayerTimeSyncStage.GridLightsStart => Now >= mRaceStartTimeSynced,
        MultiplayerTimeSyncStage.RaceStart => false,
        _ => Now >= mSetupEndTimeSynced,
    };

    public bool HasStageStarted(MultiplayerTimeSyncStage inStage) => inStage switch
    {
        MultiplayerTimeSyncStage.QualifyingEnd => Now >= mQualifyingEndTimeSynced,
        MultiplayerTimeSyncStage.GridLightsStart => Now >= mGridLightsStartTimeSynced,
        MultiplayerTimeSyncStage.RaceStart => Now >= mRaceStartTimeSynced,
        _ => false,
    };

    public bool ShouldSkipStage(MultiplayerTimeSyncStage inStage) => inStage <= MultiplayerTimeSyncStage.SetupEnd
        ? Now >= mSetupEndTimeSynced - minimumTimeForSetup : IsStageComplete(inStage);

    /// <summary>How far the lights are: 0 at the first lamp, 1 at the start.</summary>
    public float GetGridLightsPositionNormalized() => mRaceStartTimeSynced <= mGridLightsStartTimeSynced ? 0
        : (float)Math.Clamp(1 - (mRaceStartTimeSynced - Now) / (mRaceStartTimeSynced - mGridLightsStartTimeSynced), 0, 1);

    public int GetSecondsLeftToSetupEnd() => (int)Math.Round(Math.Max(0, mSetupEndTimeSynced - Now));
    public float GetSecondsLeftToSetupEndAsPercentage() => (float)Math.Clamp((mSetupEndTimeSynced - Now) / SetupDuration, 0, 1);
}
