namespace VLTShared;

/// <summary>The clock of a race: how many simulated seconds pass in a real one.</summary>
public class GameTimer
{
    /// <summary>The fixed step, 1/15 s.</summary>
    public const float baseSimulationDeltaTime = 0.06666667f;

    /// <summary>The longest frame that counts, in seconds.</summary>
    public const float maxDeltaTimeRecip = 0.06666667f;

    internal float mDeltaTime;

    /// <summary><see cref="deltaTime"/> of the running frame, for those who ask in every step.</summary>
    internal float mFrameDeltaTime;

    internal float mFrameSimulationDeltaTime;
    internal float mTimeScale;
    internal float mNormalTimeScale;
    internal float mTargetTimeScale;
    internal float mTimeWithNoSpeedScalling;
    internal bool mIsPaused;

    public static float deltaTime => Math.Min(SimTime.unscaledDeltaTime, maxDeltaTimeRecip);

    public static float simulationDeltaTime => baseSimulationDeltaTime;

    public static float frameSimulationDeltaTime
    {
        get => RaceManager.instance.time.mFrameSimulationDeltaTime;
        set => RaceManager.instance.time.mFrameSimulationDeltaTime = value;
    }

    public bool isPaused => mIsPaused;

    public void Start()
    {
        mNormalTimeScale = DesignData.instance.sessionData.timeScale;
        mTimeScale = mNormalTimeScale;
        mTargetTimeScale = mNormalTimeScale;
    }

    public void Destroy() { }

    /// <summary>Once per frame: lets the clock run up to its normal speed, but not before the field is under way.</summary>
    public void SimulationUpdate()
    {
        mDeltaTime = baseSimulationDeltaTime;
        mFrameSimulationDeltaTime += baseSimulationDeltaTime;

        var isHeld = IsSlowStartHeld();
        mTimeWithNoSpeedScalling -= baseSimulationDeltaTime;
        if (!isHeld && mTimeWithNoSpeedScalling <= 0f)
            mTimeScale = SimMathf.MoveTowards(mTimeScale, mNormalTimeScale, baseSimulationDeltaTime);
    }

    public float GetTimeScale() => mTimeScale;

    public float GetTargetTimeScale() => mNormalTimeScale;

    public void SlowDownSimSpeed(float speed) => mTimeScale = speed;

    public void SetMinTimeWithNoSpeedChange(float value) => mTimeWithNoSpeedScalling = value;

    public void DebugSetSpeed(MultiplayerDebug.Speed speed)
    {
        mIsPaused = speed == MultiplayerDebug.Speed.Paused;
        mTimeScale = speed switch
        {
            MultiplayerDebug.Speed.Slow => 0.5f * mNormalTimeScale,
            MultiplayerDebug.Speed.Normal => mNormalTimeScale,
            MultiplayerDebug.Speed.Fast => 2f * mNormalTimeScale,
            MultiplayerDebug.Speed.VeryFast => 3f * mNormalTimeScale,
            _ => mTimeScale,
        };
    }

    private static bool IsSlowStartHeld()
    {
        if (RaceManager.instance.sessionManager.GetLeader() is not { } leader || leader.timer.lap > 1) return false;
        return !leader.timer.hasCrossedStartLine
            || leader.pathController.GetDistanceAlongPath01(PathController.PathType.Track)
                < DesignData.instance.sessionData.slowUntilPercentageOfFirstLap;
    }
}
