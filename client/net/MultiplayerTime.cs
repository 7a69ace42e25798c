/// <summary>
/// The match server's clock, in seconds since 1970. It runs by itself, and every reply from
/// the server corrects it. On an unstable connection the corrections differ by some hundredths
/// of a second, so small ones are applied gradually; otherwise all cars would jump.
/// </summary>
public sealed class MultiplayerTime
{
    private const double MaxCaughtUp = 0.2, CatchUpPace = 0.05;

    /// <summary>
    /// In seconds: the gap between updates that the usual delay covers, the margin added
    /// to the longest gap, and the length from which a gap counts as a lost connection.
    /// </summary>
    private const double UsualWait = 0.4, InHand = 0.15, Silence = 1;

    /// <summary>How fast the extra delay changes, and how fast the longest known gap is shortened again, in seconds per second.</summary>
    private const double ReservePace = 0.1, Forgets = 0.01;

    private double mBehind, mLongestWait;

    public static MultiplayerTime instance => MultiplayerClient.instance.time;

    public double time { get; private set; } = (Services.Current.Clock.UtcNow - DateTime.UnixEpoch).TotalSeconds;

    /// <summary>The times at which the stages of the match begin.</summary>
    public MultiplayerTimeSync sync { get; } = new();

    /// <summary>
    /// How many seconds later the race is shown than on a good connection. If updates get lost, there are then still
    /// some from before and after the moment that is shown. Changes gradually, because all cars would jump otherwise.
    /// </summary>
    public double reserve { get; private set; }

    /// <summary>Call when an update of the race has arrived.</summary>
    /// <param name="inWait">How old the previous update was by then, in seconds.</param>
    public void OnNews(double inWait)
    {
        if (inWait < Silence) mLongestWait = Math.Max(mLongestWait, inWait);
    }

    private void KeepReserve()
    {
        mLongestWait -= Clock.RealDelta * Forgets;
        var max = Clock.RealDelta * ReservePace;
        reserve += Math.Clamp(Math.Max(0, mLongestWait + InHand - UsualWait) - reserve, -max, max);
    }

    /// <summary>Advances the clock by the whole frame, even by a long one while something loads.</summary>
    public void OnUpdate()
    {
        KeepReserve();
        var max = Clock.RealDelta * CatchUpPace;
        var caughtUp = Math.Clamp(mBehind, -max, max);
        mBehind -= caughtUp;
        time += Clock.RealDelta + caughtUp;
    }

    public void UpdateNetworkTime(double inMilliseconds) => (time, mBehind) = (inMilliseconds / 1000, 0);

    /// <summary>Follows the server's time: small differences are made up little by little, large ones at once.</summary>
    /// <param name="inDoubt">By how much that time may be wrong, in milliseconds. A difference within that is ignored.</param>
    public void Follow(double inMilliseconds, double inDoubt = 0)
    {
        var behind = inMilliseconds / 1000 - time;
        behind -= Math.Clamp(behind, -inDoubt / 1000, inDoubt / 1000);
        if (Math.Abs(behind) > MaxCaughtUp) UpdateNetworkTime(inMilliseconds);
        else mBehind = behind;
    }
}

public enum MultiplayerTimeSyncStage { SetupStart, SetupEnd, QualifyingEnd, GridLightsStart, RaceStart }

/// <summary>The match's timetable by the server's clock, the same for all its players.</summary>
public sealed class MultiplayerTimeSync
{
    /// <summary>The pages of the setup are skipped if fewer seconds than this are left.</summary>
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

    /// <summary>The progress of the start lights, from 0 at the first light to 1 at the start.</summary>
    public float GetGridLightsPositionNormalized() => mRaceStartTimeSynced <= mGridLightsStartTimeSynced ? 0
        : (float)Math.Clamp(1 - (mRaceStartTimeSynced - Now) / (mRaceStartTimeSynced - mGridLightsStartTimeSynced), 0, 1);

    public int GetSecondsLeftToSetupEnd() => (int)Math.Round(Math.Max(0, mSetupEndTimeSynced - Now));
    public float GetSecondsLeftToSetupEndAsPercentage() => (float)Math.Clamp((mSetupEndTimeSynced - Now) / SetupDuration, 0, 1);
}
