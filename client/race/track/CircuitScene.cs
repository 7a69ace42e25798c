/// <summary>
/// A circuit in the game's world. Its paths are those of the simulation, so a car has the same position in both.
/// </summary>
public sealed partial class CircuitScene : Component
{
    private readonly Dictionary<SimulationTeamData, TeamPitGarage> mTeamPitGaragesByTeam = [];
    private SimCircuitScene mSimulatedCircuit = new();

    /// <summary>
    /// How many degrees the track has to turn between two gates (points along the
    /// lap) to be shown as a corner. The simulation's own limit is lower.
    /// </summary>
    private const float MinCornerAngleDegrees = 7;
    private bool[] mCorners = [];

    /// <summary>
    /// The circuit as a member of <see cref="ECircuit"/>. All layouts of a venue have the same number.
    /// </summary>
    public int circuitNumber { get; private set; }

    /// <summary>The layout that is raced, with its pit lane and garages.</summary>
    public SimCircuitScene simulatedCircuit => mSimulatedCircuit;

    public int trackLayout { get; private set; } = -1;
    public PathDataComponent pitlanePath => mSimulatedCircuit.pitlanePath;
    public PathDataComponent pitlaneEntryPath => mSimulatedCircuit.pitlaneEntryPath;
    public PathDataComponent pitlaneExitPath => mSimulatedCircuit.pitlaneExitPath;

    /// <summary>The index of the track's gate (point along the lap) at which the pit lane branches off.</summary>
    public int pitlaneEntryTrackPathID => mSimulatedCircuit.pitlaneEntryTrackPathID;
    /// <summary>
    /// The index of the track's gate (point along the lap) at which the pit lane joins the track again.
    /// </summary>
    public int pitlaneExitTrackPathID => mSimulatedCircuit.pitlaneExitTrackPathID;
    public int safetyCarEndGateID => mSimulatedCircuit.safetyCarEndGateID;
    public int teamPitGarageCount => mSimulatedCircuit.teamPitGarages.Length;

    /// <exception cref="InvalidDataException">The circuit can't be raced on.</exception>
    public void Open(int inCircuit, int inLayout)
    {
        circuitNumber = inCircuit;
        SetTrackLayout(inLayout, false);
    }

    public PathDataComponent GetTrackPath() => mSimulatedCircuit.GetTrackPath();

    /// <param name="gate">The index of the gate, which is one of the points along the lap.</param>
    public bool IsCorner(int gate) => mCorners[gate];

    public PathDataComponent GetTrackPath(int inLayout)
    {
        if (inLayout != trackLayout) SetTrackLayout(inLayout, false);
        return GetTrackPath();
    }

    /// <summary>
    /// Switches to a layout of the circuit; to the first one if the circuit doesn't have this layout.
    /// </summary>
    public void SetTrackLayout(int inLayout, bool inShouldIgnoreInvalidLayout = false)
    {
        if (inLayout < 0 || inLayout >= CircuitBuilder.GetVenue((ECircuit)circuitNumber).Layouts.Length) inLayout = 0;
        if (inLayout == trackLayout) return;
        var newGeometry = new SimCircuitScene();
        SimulationLoader.LoadCircuit(newGeometry, new()
        {
            circuit = (short)circuitNumber, layout = (short)inLayout,
            simulationDesignData = new() { trackData = LocalRedisCache.GetCircuit(circuitNumber) },
        });
        if (newGeometry.loadFailure is { } reason) throw new InvalidDataException(reason);
        newGeometry.SetTrackLayout((SimCircuit.TrackLayout)inLayout, false);
        mSimulatedCircuit = newGeometry;
        trackLayout = inLayout;
        mCorners = newGeometry.GetTrackPath().data.FindGatesInCorners(MinCornerAngleDegrees);
        OnLayoutChanged();
    }

    // ---- Garages ----

    public void ClearPitGarageTeamAssignment() => mTeamPitGaragesByTeam.Clear();

    /// <summary>Gives a team its pit garage. If there are more teams than garages, the last teams share one.</summary>
    public void AssignTeamToPitGarage(int inIndex, SimulationTeamData inTeam) =>
        mTeamPitGaragesByTeam[inTeam] = mSimulatedCircuit.teamPitGarages[Math.Min(inIndex, teamPitGarageCount - 1)];

    public TeamPitGarage? GetTeamPitGarage(SimulationTeamData inTeam)
    {
        if (mTeamPitGaragesByTeam.TryGetValue(inTeam, out var garage)) return garage;
        Debug.LogError($"Failed to find TeamPitGarage for team {inTeam.name}");
        return null;
    }

    public TeamPitGarage GetGarageForSafetyCar() => mSimulatedCircuit.GetGarageForSafetyCar();

    // ---- Crash lanes ----

    public int ValidCrashLanesCount() => mSimulatedCircuit.ValidCrashLanesCount();
    public bool HasCrashLanes() => mSimulatedCircuit.HasCrashLanes();

    public PathDataComponent?
        GetRandomCrashLane(out int outChosenLaneIndex, Vehicle? inVehicle, int inForcedLaneIndex) =>
        mSimulatedCircuit.GetRandomCrashLane(out outChosenLaneIndex, null!, inForcedLaneIndex);

    // ---- What is drawn ----

    public void SimulationUpdate() => UpdateFinishCelebration();

    /// <summary>
    /// Paints a grid box on the road under each car on the starting grid. Also starts the sequence
    /// of the start lights, and shows the teams' names over their garages.
    /// </summary>
    public void CalculateGridPositions() => PlaceGridBoxes();

    /// <summary>
    /// Prepares the shaders for a change of weather. That takes a moment, so call it while nothing moves on screen.
    /// </summary>
    public void PrepareWeatherShaders() => PrecompileWeatherShaders();

    /// <summary>Puts arrows on the road where cars arm their attack mode.</summary>
    public void CalculateChevrons() => PlaceChevrons();

    partial void OnLayoutChanged();
    partial void PlaceGridBoxes();
    partial void PrecompileWeatherShaders();
    partial void UpdateFinishCelebration();
    partial void PlaceChevrons();
}

/// <summary>Tells the engine how each circuit's scene is built.</summary>
public static class CircuitSceneRegistration
{
    /// <summary>
    /// Registers a scene for each circuit in the list of circuits. Call this after the list was loaded.
    /// </summary>
    public static void Register()
    {
        foreach (var circuit in Game.instance.circuitManager.circuits)
        {
            var (number, layout) = (circuit.CircuitEnum, circuit.Layout);
            if (SceneLoader.IsRegistered(circuit.Scene)) continue;
            SceneLoader.Register(circuit.Scene, _ =>
            {
                var place = new Node("Circuit", null, active: false).Add<CircuitScene>();
                place.Open(number, layout);
            });
        }
    }
}
