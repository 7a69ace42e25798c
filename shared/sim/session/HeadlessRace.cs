namespace VLTShared;

/// <summary>
/// A whole race without a window, computed as fast as the machine can. For tests, and for tools that balance the game.
/// </summary>
public sealed class HeadlessRace
{
    /// <summary>
    /// The time limit per lap, in seconds. It is far above the slowest lap, so a race that exceeds it will never end.
    /// </summary>
    private const float kMaxLapSeconds = 600f;

    private readonly TutorialSimulation _simulation;

    public HeadlessRace(RaceDefinition setup, TeamGeneratorOptions field, int seed)
        : this(RaceBalancingValues.CreateSimulationConfig(setup), new TeamGenerator(seed).Create(field), seed)
    {
    }

    /// <exception cref="InvalidDataException">The circuit, the teams or the grid are invalid.</exception>
    public HeadlessRace(MSG_Wrapper_SetupDesignDataConfig design, MSG_Wrapper_SetupTeamsConfig teams, int seed)
    {
        Context = new SimContext(seed);
        using (Context.Enter())
        {
            Debug.minimumLevel = DebugLogLevel.Warning;
            _simulation = new TutorialSimulation();
            _simulation.Create((level, text) => LoggedProblems.Add($"{level}: {text}"));
            _simulation.SetupDesignData(design);
            _simulation.SetupSimulationConfig(teams,
                t => _simulation.qualifyingManager.GenerateQualifyingResults(t.qualifyingResults));
            _simulation.StartRace();
        }
    }

    public SimContext Context { get; }

    public RaceManager Race => _simulation.raceManager;

    public SessionManager Session => _simulation.raceManager.sessionManager;

    public bool HasEnded => _simulation.state == SimulationState.EndRace;

    /// <summary>The warnings and errors that the simulation has logged.</summary>
    public List<string> LoggedProblems { get; } = [];

    /// <summary>The simulated time since the start, in seconds.</summary>
    public float Seconds { get; private set; }

    /// <summary>The number of simulation steps since the start.</summary>
    public int StepCount => _simulation.timeStepCount;

    /// <summary>
    /// Lets one car drive alone: all others stay on the grid as invisible bots, and no safety car comes out.
    /// </summary>
    public void LetOnlyThisCarDrive(RacingVehicle vehicle)
    {
        foreach (var other in Race.vehicleManager.vehicles) other.mIsInvisibleBot = other != vehicle;
        Session.raceDirector.safetyCarDirector.SetState(SafetyCarDirector.State.InActive);
    }

    /// <summary>From now on, every frame is a single simulation step. For tools that examine each step.</summary>
    public void UseOneStepPerFrame()
    {
        Race.time.SlowDownSimSpeed(1f);
        Race.time.SetMinTimeWithNoSpeedChange(float.MaxValue);
    }

    /// <summary>Runs one frame, which is three or four simulation steps.</summary>
    public void RunFrame()
    {
        using (Context.Enter())
        {
            Seconds += GameTimer.baseSimulationDeltaTime * Race.time.GetTimeScale();
            _simulation.UpdateSimulation(GameTimer.baseSimulationDeltaTime);
        }
    }

    /// <exception cref="TimeoutException">
    /// The race doesn't end, for example because a car is stuck on the track.
    /// </exception>
    public void RunToEnd(Action? onFrameEnd = null)
    {
        var limit = kMaxLapSeconds * (Session.lapCount + 1);
        while (!HasEnded)
        {
            RunFrame();
            onFrameEnd?.Invoke();
            if (Seconds > limit)
                throw new TimeoutException($"The race has not ended after {Seconds:0} simulated seconds.");
        }
    }

    public PlayfabPlayerResults BuildResults()
    {
        using (Context.Enter()) return _simulation.BuildRaceResults();
    }
}
