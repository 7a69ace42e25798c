/// <summary>
/// The match server's clock, in seconds since 1970. It runs by itself, and every reply from
/// the server corrects it. On an unstable connection the corrections differ by some hundredths
/// of a second, so small ones are applied gradually; otherwise all cars would jump.
/// </summary>
public sealed class MultiplayerTime
{
    private const double MaxGradualClockCorrectionSeconds = 0.2, MaxClockCorrectionPerSecond = 0.05;

    /// <summary>
    /// On a bad connection, the race is shown with an additional delay, so that the cars keep
    /// moving until the next update arrives. It depends on the longest recent gap, which is
    /// the time from when an update was sent until the next one arrived. The delay is this
    /// gap plus <c>DisplayDelayMarginSeconds</c>, minus <c>UsualUpdateGapSeconds</c>. Gaps of
    /// <c>LostConnectionSeconds</c> or more don't count, because the connection was lost.
    /// </summary>
    private const double UsualUpdateGapSeconds = 0.4, DisplayDelayMarginSeconds = 0.15, LostConnectionSeconds = 1;

    /// <summary>
    /// On a bad connection, the race is shown with an additional delay. <c>MaxDisplayDelayChangePerSecond</c>:
    /// by how many seconds this delay changes per second at most. <c>DisplayDelayDecreasePerSecond</c>: by how
    /// many seconds it becomes shorter per second when the updates arrive regularly again.
    /// </summary>
    private const double MaxDisplayDelayChangePerSecond = 0.1, DisplayDelayDecreasePerSecond = 0.01;

    private double mSecondsBehindServer, mLongestUpdateGapSeconds;

    public static MultiplayerTime instance => MultiplayerClient.instance.time;

    public double time { get; private set; } = (Services.Current.Clock.UtcNow - DateTime.UnixEpoch).TotalSeconds;

    /// <summary>The times at which the stages of the match begin.</summary>
    public MultiplayerTimeSync sync { get; } = new();

    /// <summary>
    /// The additional delay, in seconds, with which the race is shown on a bad connection. It gives late
    /// updates time to arrive. The delay changes gradually, because all cars would jump otherwise.
    /// </summary>
    public double extraDisplayDelaySeconds { get; private set; }

    /// <summary>Call when an update of the race has arrived.</summary>
    /// <param name="inSecondsSincePreviousUpdate">How many seconds have passed since the previous update.</param>
    public void OnRaceUpdate(double inSecondsSincePreviousUpdate)
    {
        if (inSecondsSincePreviousUpdate < LostConnectionSeconds)
            mLongestUpdateGapSeconds = Math.Max(mLongestUpdateGapSeconds, inSecondsSincePreviousUpdate);
    }

    private void AdjustRaceDisplayDelay()
    {
        mLongestUpdateGapSeconds -= Clock.RealDelta * DisplayDelayDecreasePerSecond;
        var max = Clock.RealDelta * MaxDisplayDelayChangePerSecond;
        extraDisplayDelaySeconds +=
            Math.Clamp(
                Math.Max(0, mLongestUpdateGapSeconds + DisplayDelayMarginSeconds - UsualUpdateGapSeconds)
                - extraDisplayDelaySeconds, -max, max);
    }

    /// <summary>
    /// Advances the clock by the real length of the frame, even if the frame was long because something was loading.
    /// </summary>
    public void OnUpdate()
    {
        AdjustRaceDisplayDelay();
        var max = Clock.RealDelta * MaxClockCorrectionPerSecond;
        var correctionSeconds = Math.Clamp(mSecondsBehindServer, -max, max);
        mSecondsBehindServer -= correctionSeconds;
        time += Clock.RealDelta + correctionSeconds;
    }

    public void UpdateNetworkTime(double inServerTimeMS)
    {
        time = inServerTimeMS / 1000;
        mSecondsBehindServer = 0;
    }

    /// <summary>
    /// Sets the clock by the server's time. Small differences are corrected gradually, large ones at once.
    /// </summary>
    /// <param name="inUncertaintyMS">
    /// By how many milliseconds the received time may be wrong. Only
    /// the part of a difference that exceeds this is corrected.
    /// </param>
    public void Synchronise(double inServerTimeMS, double inUncertaintyMS = 0)
    {
        var behind = inServerTimeMS / 1000 - time;
        behind -= Math.Clamp(behind, -inUncertaintyMS / 1000, inUncertaintyMS / 1000);
        if (Math.Abs(behind) > MaxGradualClockCorrectionSeconds)
            UpdateNetworkTime((time + behind) * 1000);
        else
            mSecondsBehindServer = behind;
    }
}

public enum MultiplayerTimeSyncStage { SetupStart, SetupEnd, QualifyingEnd, GridLightsStart, RaceStart }

/// <summary>The match's timetable by the server's clock, the same for all its players.</summary>
public sealed class MultiplayerTimeSync
{
    /// <summary>If fewer seconds than this are left to prepare the cars, the pages for that are skipped.</summary>
    private const double minimumTimeForSetup = 5;

    private double mSetupStartTimeSynced,
        mSetupEndTimeSynced,
        mQualifyingEndTimeSynced,
        mGridLightsStartTimeSynced,
        mRaceStartTimeSynced;

    private static double Now => MultiplayerTime.instance.time;
    public double raceStart => mRaceStartTimeSynced;

    /// <summary>Whether the player's match has reached the start of its race, even if he has no connection to it.</summary>
    public bool hasRaceStarted => mRaceStartTimeSynced > 0 && Now >= mRaceStartTimeSynced;
    private double CarSetupStageSeconds => Math.Max(1, mSetupEndTimeSynced - mSetupStartTimeSynced);

    public void SetupSyncedTime(MSG_Response_ResourceData inData)
    {
        mSetupStartTimeSynced = inData.setupStartTimeSynced / 1000.0;
        mSetupEndTimeSynced = inData.setupEndTimeSynced / 1000.0;
        mQualifyingEndTimeSynced = inData.qualifyingEndTimeSynced / 1000.0;
        mGridLightsStartTimeSynced = inData.gridLightsStartTimeSynced / 1000.0;
        mRaceStartTimeSynced = inData.raceStartTimeSynced / 1000.0;
    }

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
        ? Now >= mSetupEndTimeSynced - minimumTimeForSetup
        : IsStageComplete(inStage);

    /// <summary>The progress of the start lights, from 0 at the first light to 1 at the start.</summary>
    public float GetGridLightsPositionNormalized() => mRaceStartTimeSynced <= mGridLightsStartTimeSynced
        ? 0
        : (float)Math.Clamp(1 - (mRaceStartTimeSynced - Now) / (mRaceStartTimeSynced - mGridLightsStartTimeSynced), 0,
            1);

    public int GetSecondsLeftToSetupEnd() => (int)Math.Round(Math.Max(0, mSetupEndTimeSynced - Now));

    public float GetSecondsLeftToSetupEndAsPercentage() =>
        (float)Math.Clamp((mSetupEndTimeSynced - Now) / CarSetupStageSeconds, 0, 1);
}
