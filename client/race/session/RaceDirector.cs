/// <summary>
/// What the game shows of special rules: elimination races, in which the last cars drop out lap by lap, and races
/// between two groups of teams. The simulation decides who drops out. This class also shows the sparks under the cars.
/// </summary>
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

/// <summary>The rules of elimination races, in which the last cars of each lap drop out.</summary>
public sealed class EliminationModeDirector
{
    /// <summary>
    /// The last safe place of each lap, or -1 if nobody is
    /// eliminated. Worked out on first use, when all cars are known.
    /// </summary>
    private short[]? mEliminationLapThreshold;
    private readonly List<RacingVehicle> mEliminatedVehicles = [];

    public bool Active { get; private set; }

    public void Start()
    {
        Active = RaceDirector.IsActive(RuleType.Elimination);
        mEliminationLapThreshold = null;
        mEliminatedVehicles.Clear();
    }

    public void TryEliminateDriver(RacingVehicle inVehicle)
    {
        if (!Active || IsEliminated(inVehicle)) return;
        mEliminatedVehicles.Add(inVehicle);
        Game.instance.sessionManager.OnDriverEliminated?.Invoke(inVehicle.driver);
    }

    public bool IsEliminated(RacingVehicle inVehicle) => Active && mEliminatedVehicles.Contains(inVehicle);

    public bool IsInEliminationDanger(RacingVehicle inVehicle)
    {
        var session = Game.instance.sessionManager;
        // No car is eliminated on the last lap. While the leader drives his last lap, use the limit of the
        // second to last lap: cars that are still on that lap can be eliminated when they complete it.
        return GetLastPlaceSafeFromElimination(Math.Min(session.lap, session.lapCount - 1) - 1) is { } safePlaceCount
            && inVehicle.mStandingsPosition > safePlaceCount;
    }

    /// <param name="lap">Counted from 0.</param>
    /// <returns>Null if nobody is eliminated on this lap.</returns>
    public int? GetLastPlaceSafeFromElimination(int lap)
    {
        var session = Game.instance.sessionManager;
        if (!Active || lap < 0 || lap >= session.lapCount) return null;
        mEliminationLapThreshold ??=
            VLTShared.EliminationModeDirector.GetRemainingCarCountsByLap(session.standings.Count, session.lapCount);
        return mEliminationLapThreshold[lap] is not -1 and var safePlaceCount ? safePlaceCount : null;
    }
}

/// <summary>The rules of races in which two groups of teams drive against each other.</summary>
public sealed class TeamModeDirector
{
    public bool Active { get; private set; }

    public void Start() => Active = RaceDirector.IsActive(RuleType.TeamMode_2Teams);
}
