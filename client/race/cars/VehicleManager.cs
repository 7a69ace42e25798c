/// <summary>The cars of the current race. They have the same indexes as in the simulation.</summary>
public sealed class VehicleManager
{
    public enum Visuals { Create, DontCreate }

    /// <summary>
    /// Filled from the front. Slots from mVehicleCount on are null, so searches over the whole
    /// array test for null, while vehicles spans just the filled part.
    /// </summary>
    private RacingVehicle?[] mVehicles = [];
    private int mVehicleCount;
    private VisualVehicleManager? mVisualVehicleManager;
    private SafetyVehicle? mSafetyVehicle;
    private RacingVehicle?[]? mPlayerVehicles;

    public int vehicleCount => mVehicleCount;
    public SafetyVehicle? safetyVehicle => mSafetyVehicle;
    public VisualVehicleManager GetVisualVehicleManager => mVisualVehicleManager!;

    /// <summary>All racing cars, in the order of their numbers.</summary>
    public ReadOnlySpan<RacingVehicle> vehicles => mVehicles.AsSpan(0, mVehicleCount)!;

    public void Start() => mVisualVehicleManager = new();

    public void Destroy()
    {
        // The cars go first, because Vehicle.Destroy hands each model back to the visual manager,
        // which therefore has to exist until then.
        RemoveVehicles();
        mVisualVehicleManager?.Destroy();
        mVisualVehicleManager = null;
    }

    public void RemoveVehicles()
    {
        mPlayerVehicles = null;
        // This has to run before mVehicleCount becomes 0, since vehicles would be empty afterwards
        // and no car would be destroyed.
        foreach (var vehicle in vehicles) vehicle.Destroy();
        mVehicles = [];
        mVehicleCount = 0;
        mSafetyVehicle?.Destroy();
        mSafetyVehicle = null;
    }

    /// <summary>Creates two cars for each team, in the order of the teams, and the safety car.</summary>
    public void CreateVehiclesForSession(Championship inChampionship, Visuals inVisuals = Visuals.Create)
    {
        // Besides destroying the old cars, this sets mVehicleCount back to 0, the index at which
        // CreateVehicleForDriver starts to append.
        RemoveVehicles();
        mPlayerVehicles = new RacingVehicle?[SimulationTeamData.mainDriverCount];
        mVehicles = new RacingVehicle?[GetMaxVehicleCount()];
        // IDs must equal array indexes: car 1 of team 3 gets 2 * 3 + 1 = 7 and is the eighth car
        // appended, so it lands in slot 7. This relies on mainDriverCount being 2 and on the
        // championship having no more teams than GetMaxVehicleCount() allows for.
        for (var team = 0; team < inChampionship.teams.Count; team++)
        for (var car = 0; car < SimulationTeamData.mainDriverCount; car++)
            CreateVehicleForDriver(2 * team + car, car, inChampionship.teams[team].GetSimulationDriver(car)!,
                inVisuals);
        mSafetyVehicle = new(inVisuals == Visuals.Create ? mVisualVehicleManager : null);
    }

    private void CreateVehicleForDriver(int inID, int inCarID, Driver inDriver, Visuals inVisuals)
    {
        var vehicle = new RacingVehicle(inID, inCarID, inDriver, new(inDriver.GetSimTeamData()!),
            inVisuals == Visuals.Create ? mVisualVehicleManager : null);
        // IndexOf finds the first free place, or gives -1 when there is none; a further car of the
        // player would then be created but not listed here.
        if (inDriver.IsPlayersDriver() && Array.IndexOf(mPlayerVehicles!, null) is >= 0 and var place)
            mPlayerVehicles![place] = vehicle;
        mVehicles[mVehicleCount++] = vehicle;
    }

    public void OnSessionStart()
    {
        foreach (var vehicle in vehicles) vehicle.OnSessionStart();
    }

    public void PrepareForSession() { }

    public void Update()
    {
        foreach (var vehicle in vehicles)
            if (vehicle.enabled)
                vehicle.Update();
        mSafetyVehicle?.Update();
        mVisualVehicleManager?.OnUpdate();
    }

    public void SimulationUpdate()
    {
        MultiplayerGame.instance.resyncSceneFade.Step();
        foreach (var vehicle in vehicles)
            if (vehicle.enabled)
                vehicle.SimulationUpdate();
        mSafetyVehicle?.SimulationUpdate();
        // LocalRaceRunner copies gapToLeader from the simulation after this call, so in a local
        // race the gaps are worked out from values copied earlier.
        UpdateGaps();
    }

    /// <summary>
    /// Calculates each car's gaps to the cars right ahead and behind
    /// from the gaps to the leader. Gaps are stored as negative numbers.
    /// </summary>
    private static void UpdateGaps()
    {
        var standings = Game.instance.sessionManager.standings;
        if (standings.Count == 0) return;
        standings[0].timer.gapToLeader = standings[0].timer.gapToAhead = 0;
        for (var i = 1; i < standings.Count; i++)
        {
            var ahead = standings[i - 1].timer;
            var own = standings[i].timer;
            // If gapToLeader is 1.5 for the second car and 4.0 for the third, the third's
            // gapToAhead and the second's gapToBehind both become 1.5 - 4.0 = -2.5.
            own.gapToAhead = ahead.gapToBehind = ahead.gapToLeader - own.gapToLeader;
        }
    }

    public void HideVehicles()
    {
        foreach (var vehicle in vehicles) vehicle.Hide();
        mSafetyVehicle?.Hide();
    }

    public void UnHideVehicles()
    {
        foreach (var vehicle in vehicles) vehicle.UnHide();
    }

    public void ReloadVehicleLiveries() => mVisualVehicleManager?.ReloadVehicleLiveries();

    /// <summary>
    /// Sets which cars are drawn over others: the leading cars over those behind
    /// them, the player's cars over all of these, and the safety car on top.
    /// </summary>
    public void OrderVehiclesIcons()
    {
        var next = 0;
        var standings = Game.instance.sessionManager.standings;
        // Going from last place to first gives the leader the highest index of these cars. With 20
        // cars, two of them the player's and all with models, the others take 0 to 17, the
        // player's 18 and 19, and the safety car 20.
        for (var i = standings.Count - 1; i >= 0; i--)
            if (!standings[i].driver.IsPlayersDriver())
                BringToFront(standings[i]);
        foreach (var vehicle in GetPlayerVehicles()) BringToFront(vehicle);
        BringToFront(mSafetyVehicle);

        void BringToFront(Vehicle? vehicle)
        {
            if (vehicle?.visualVehicle?.Node is { Parent: { } parent } node) node.MoveTo(parent, next++);
        }
    }

    // ---- Lookups ----

    public RacingVehicle? GetVehicle(int inIndex) => (uint)inIndex < (uint)mVehicleCount ? mVehicles[inIndex] : null;

    public RacingVehicle? GetVehicle(Driver? inDriver) =>
        Array.Find(mVehicles, vehicle => vehicle != null && vehicle.driver == inDriver);

    public RacingVehicle? GetVehicle(SimulationCar? inCar) =>
        Array.Find(mVehicles, vehicle => vehicle != null && vehicle.car == inCar);

    public static int GetMaxVehicleCount() => 2 * TeamManager.GetTeamCount();
    public IEnumerable<RacingVehicle> GetPlayerVehicles() => mPlayerVehicles?.OfType<RacingVehicle>() ?? [];

    public RacingVehicle? GetHighestPlacedPlayerVehicle()
    {
        // The pattern needs an array of exactly two places, so the result is null while no cars
        // exist. The lower position wins: with 5 and 3, the second car is returned. If the second
        // place is empty, the first is returned.
        if (mPlayerVehicles is not [var first, var second]) return null;
        return second != null && second.mStandingsPosition < first?.mStandingsPosition ? second : first;
    }

    public RacingVehicle? GetTeamMate(RacingVehicle inVehicle) => Array.Find(mVehicles,
        other => other != null && other.driver != inVehicle.driver && other.car.mTeam == inVehicle.car.mTeam);

    /// <summary>
    /// The array is indexed by carID and is never null itself; a place stays null if there is no
    /// rival team or no such car.
    /// </summary>
    public RacingVehicle?[] GetRivalVehicles()
    {
        var rivalVehicles = new RacingVehicle?[SimulationTeamData.mainDriverCount];
        if (Game.instance.teamManager.GetRivalTeam()?.simTeamData is not { } rivalTeam) return rivalVehicles;
        foreach (var vehicle in vehicles)
            if (vehicle.car.mTeam == rivalTeam)
                rivalVehicles[vehicle.carID] = vehicle;
        return rivalVehicles;
    }
}
