/// <summary>What special rules show of themselves. The decisions fall in the race itself.</summary>
public sealed class RaceDirector
{
    public readonly EliminationModeDirector eliminationModeDirector = new();
    public readonly TeamModeDirector teamModeDirector = new();
    public readonly SparksDirector sparksDirector = new();

    public bool requiresGameModeSetupData { get; private set; }
    public bool requiresGameModeRegularData { get; private set; }

    public void Start()
    {
        eliminationModeDirector.Start();
        teamModeDirector.Start();
        requiresGameModeRegularData = eliminationModeDirector.Active;
        requiresGameModeSetupData = eliminationModeDirector.Active || teamModeDirector.Active;
    }

    public void StartSession() => sparksDirector.Start();
    public void UnloadResources() => sparksDirector.UnloadResources();
    public void OnUpdate() => sparksDirector.OnUpdate();

    internal static bool IsActive(RuleType rule) => Game.instance.sessionManager.raceRules.IsRuleActive(rule);
}

/// <summary>Races in which the last of each lap has to stop.</summary>
public sealed class EliminationModeDirector
{
    /// <summary>By lap: the last place that is safe, -1 where nobody goes.</summary>
    private IReadOnlyList<short>? mEliminationLapThreshold;
    private readonly List<RacingVehicle> mEliminatedVehicles = [];

    public bool Active { get; private set; }

    public void Start()
    {
        Active = RaceDirector.IsActive(RuleType.Elimination);
        mEliminationLapThreshold = null;
        mEliminatedVehicles.Clear();
    }

    /// <summary>As the race in hand tells it.</summary>
    public void SetThresholds(IReadOnlyList<short>? thresholds) => mEliminationLapThreshold = thresholds;

    public void TryEliminateDriver(RacingVehicle inVehicle)
    {
        if (!Active || IsEliminated(inVehicle)) return;
        mEliminatedVehicles.Add(inVehicle);
        Game.instance.sessionManager.OnDriverEliminated?.Invoke(inVehicle.driver);
    }

    public bool IsEliminated(RacingVehicle inVehicle) => Active && mEliminatedVehicles.Contains(inVehicle);

    public bool IsInEliminationDanger(RacingVehicle inVehicle) => GetLastSafePlace(Game.instance.sessionManager.lap - 1) is { } safe && inVehicle.mStandingsPosition > safe;

    /// <param name="lap">From 0.</param>
    /// <returns>None where everybody goes on.</returns>
    public int? GetLastSafePlace(int lap) =>
        Active && mEliminationLapThreshold is { } safe && (uint)lap < (uint)safe.Count && safe[lap] != -1 ? safe[lap] : null;
}

/// <summary>Races in which two groups of teams drive against each other.</summary>
public sealed class TeamModeDirector
{
    public bool Active { get; private set; }

    public void Start() => Active = RaceDirector.IsActive(RuleType.TeamMode_2Teams);
}
