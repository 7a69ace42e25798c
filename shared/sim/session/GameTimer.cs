namespace VLTShared;

/// <summary>The speed of a race: how many simulated seconds pass in a real one.</summary>
public class GameTimer
{
    /// <summary>The length of a simulation step: 1/15 s.</summary>
    public const float baseSimulationDeltaTime = 0.06666667f;

    /// <summary>The longest frame time in seconds. Longer frames count as this long.</summary>
    public const float maxDeltaTimeRecip = 0.06666667f;

    internal float mDeltaTime;

    /// <summary>The current frame's <see cref="deltaTime"/>, cached because every step reads it.</summary>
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

    /// <summary>
    /// Call once per frame. If the race was slowed down for its start, returns it gradually
    /// to normal speed once the leader has driven the first part of the first lap.
    /// </summary>
    public void SimulationUpdate()
    {
        mDeltaTime = baseSimulationDeltaTime;
        mFrameSimulationDeltaTime += baseSimulationDeltaTime;

        var isSlowedDownForStart = IsSlowedDownForStart();
        mTimeWithNoSpeedScalling -= baseSimulationDeltaTime;
        if (!isSlowedDownForStart && mTimeWithNoSpeedScalling <= 0f)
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

    private static bool IsSlowedDownForStart()
    {
        if (RaceManager.instance.sessionManager.GetLeader() is not { } leader || leader.timer.lap > 1) return false;
        return !leader.timer.hasCrossedStartLine
            || leader.pathController.GetDistanceAlongPath01(PathController.PathType.Track)
            < DesignData.instance.sessionData.slowUntilPercentageOfFirstLap;
    }
}
