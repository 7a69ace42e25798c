/// <summary>The client's clock: the frame time by which everything moves, and the speed of races.</summary>
public sealed class GameTimer
{
    public enum Speed { Slow, Medium, Fast, Realtime }

    private const float MaxFrameSeconds = 1 / 15f;

    private float mDeltaTime, mFrameSimulationDeltaTime;
    private Speed mSpeed = Speed.Medium;
    private float[] mSpeedMultipliers = [];

    public static float maxDeltaTimeRecip => MaxFrameSeconds;

    /// <summary>
    /// The length of one simulation step of a race in seconds. The state machine sets it every frame.
    /// </summary>
    public static float baseSimulationDeltaTime
    {
        get => Services.Current.RaceSimulationStepSeconds ?? 1 / 15f;
        set => Services.Current.RaceSimulationStepSeconds = value;
    }

    public static float deltaTime => Clock.CappedDelta;
    public static float simulationDeltaTime => baseSimulationDeltaTime;

    public static float frameSimulationDeltaTime
    {
        get => Game.IsActive() ? Game.instance.time.mFrameSimulationDeltaTime : 0;
        set
        {
            if (Game.IsActive()) Game.instance.time.mFrameSimulationDeltaTime = value;
        }
    }

    public Speed speed => mSpeed;

    public void Start()
    {
        SetupSpeedMultipliers();
        SetSpeed(Speed.Slow);
    }

    public void SetupSpeedMultipliers() => mSpeedMultipliers = [3, 6, 8];

    public void SetSpeed(Speed inSpeed)
    {
        mSpeed = inSpeed;
        if (App.IsActive()) App.instance.sessionCameraManager?.cameraController?.OnRaceSpeedChanged(inSpeed);
    }

    public float GetSimulationTimeScale() => GetSimulationTimeScale(mSpeed);
    public float GetSimulationTimeScale(Speed inSpeed) => mSpeedMultipliers[(int)inSpeed];

    public void SimulationUpdate()
    {
        mDeltaTime = baseSimulationDeltaTime;
        mFrameSimulationDeltaTime += mDeltaTime;
    }
}
