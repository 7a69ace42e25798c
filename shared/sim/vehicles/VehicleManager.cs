namespace VLTShared;

/// <summary>Holds the cars of one race, finds them, and updates them in a fixed order.</summary>
public class VehicleManager
{
    public enum Visuals { Create, DontCreate }

    public const int maxVehicleCount = 20;

    internal RacingVehicle[] mVehicles = [];
    internal int mVehicleCount;
    internal SafetyVehicle? mSafetyVehicle;
    internal RacingVehicle?[] mPlayerVehicles = [];
    internal CarTrackPositions carTrackPositions { get; private set; } = new();

    public int vehicleCount => mVehicleCount;
    public SafetyVehicle? safetyVehicle => mSafetyVehicle;

    /// <summary>The race cars of the session, indexed by their IDs.</summary>
    public ReadOnlySpan<RacingVehicle> vehicles => mVehicles.AsSpan(0, mVehicleCount);

    public void Start() { }

    public void Destroy() => RemoveVehicles();

    public void RemoveVehicles()
    {
        mPlayerVehicles = [];
        foreach (var vehicle in vehicles) vehicle.Destroy();
        mVehicles = [];
        mVehicleCount = 0;
        mSafetyVehicle?.Destroy();
        mSafetyVehicle = null;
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

    public void PrepareForSession()
    {
        foreach (var vehicle in vehicles) vehicle.PrepareForSession();
        mSafetyVehicle?.PrepareForSession();
    }

    public void OnSessionStart()
    {
        foreach (var vehicle in vehicles)
        {
            vehicle.resultData = null;
            vehicle.mPerformance.OnSessionStart();
        }
    }

    public void OnLightsOut()
    {
        // Updates the bonuses before the cars start, because the start already uses them.
        // Some depend on the team-mate, so both cars of a team have to exist first.
        foreach (var vehicle in vehicles) vehicle.raceTraits.UpdateActiveBonuses();
        foreach (var vehicle in vehicles)
        {
            vehicle.mPathStateManager.gridState.OnLightsOut();
            vehicle.mAnalytics?.OnSessionStart();
        }
        RaceManager.instance.sessionManager.analytics?.GenerateResults();
    }

    public void CreateVehiclesForSession(Championship championship)
    {
        mPlayerVehicles = new RacingVehicle?[Team.mainDriverCount];
        mVehicles = new RacingVehicle[maxVehicleCount];
        mVehicleCount = 0;
        carTrackPositions = new();

        var race = RaceManager.instance;
        var raceDirector = race.sessionManager.raceDirector;
        raceDirector.Reset();
        raceDirector.CalculateDriverStats(championship);

        var teams = race.gameData.teams;
        for (var i = 0; i < teams.Count; i++)
        {
            CreateVehicleForDriver(2 * i, 0, teams[i].GetDriver(0)!);
            CreateVehicleForDriver(2 * i + 1, 1, teams[i].GetDriver(1)!);
        }

        if (race.gameData.IsPlayWithFriendsRace())
        {
            foreach (var vehicle in vehicles) vehicle.mPerformance.FlattenCarStatsForPlayWithFriendsMode();
            foreach (var vehicle in vehicles) raceDirector.RegisterCarPerformanceStats(vehicle.mPerformance.carStats);
        }

        if (!race.sessionManager.eventDetails.currentSession.isSessionSimulated) mSafetyVehicle = new SafetyVehicle();
    }

    public RacingVehicle CreateRacingVehicle(int id, int carID, Driver driver) =>
        new(id, carID, driver, new Car(driver.GetTeam()!, carID));

    public RacingVehicle CreateVehicleForDriver(int id, int carID, Driver driver)
    {
        // A car's ID has to be its index, because other code finds cars by it.
        if (id != mVehicleCount)
            throw new ArgumentException($"Car {id} would stand in place {mVehicleCount}.", nameof(id));

        var vehicle = CreateRacingVehicle(id, carID, driver);
        mVehicles[mVehicleCount++] = vehicle;
        return vehicle;
    }

    public RacingVehicle CreateVehicleForDriver(int id, int carID, Driver driver, ref int gridPosition)
    {
        var vehicle = CreateVehicleForDriver(id, carID, driver);
        gridPosition++;
        return vehicle;
    }

    public RacingVehicle? GetVehicle(int index) => index >= 0 && index < mVehicleCount ? mVehicles[index] : null;

    public RacingVehicle? GetVehicle(Driver driver) => GetVehicle(driver, mVehicles);

    public RacingVehicle? GetVehicle(Car car) => GetVehicle(car, mVehicles);

    public static RacingVehicle? GetVehicle(Driver driver, RacingVehicle?[] vehicles)
    {
        foreach (var vehicle in vehicles)
            if (vehicle != null && vehicle.driver == driver)
                return vehicle;
        return null;
    }

    public static RacingVehicle? GetVehicle(Car car, RacingVehicle?[] vehicles)
    {
        foreach (var vehicle in vehicles)
            if (vehicle != null && vehicle.car == car)
                return vehicle;
        return null;
    }

    public RacingVehicle? GetVehicleTeamMate(RacingVehicle vehicle)
    {
        var team = vehicle.driver.GetTeam();
        foreach (var other in vehicles)
            if (other.driver != vehicle.driver && other.driver.GetTeam() == team)
                return other;
        return null;
    }

    public RacingVehicle? TryGetVehicleByTeam(Team team, int carIndex)
    {
        foreach (var vehicle in vehicles)
            if (vehicle.driver.GetTeam() == team && vehicle.carID == carIndex)
                return vehicle;
        return null;
    }

    public RacingVehicle[] GetVehiclesByTeam(Team team)
    {
        var teamVehicles = new List<RacingVehicle>(Team.mainDriverCount);
        foreach (var vehicle in vehicles)
            if (vehicle.driver.GetTeam() == team)
                teamVehicles.Add(vehicle);
        return [.. teamVehicles];
    }

    public RacingVehicle?[] GetPlayerVehicles() => mPlayerVehicles;

    /// <summary>
    /// Updates how many laps each car is behind the leader. Call once per frame, before its simulation steps.
    /// </summary>
    public void Update()
    {
        foreach (var vehicle in vehicles)
            if (vehicle.enabled)
                vehicle.Update();
        mSafetyVehicle?.Update();
    }

    /// <summary>
    /// Runs one simulation step. Cars move one after the other, so each sees the new positions of those before it.
    /// </summary>
    public void SimulationUpdate()
    {
        foreach (var vehicle in vehicles)
            if (vehicle.enabled && !vehicle.mIsInvisibleBot)
                vehicle.SimulationUpdate();
        mSafetyVehicle?.SimulationUpdate();

        foreach (var vehicle in vehicles)
            if (vehicle.enabled && !vehicle.mIsInvisibleBot)
                vehicle.PostSimulationUpdate();
        mSafetyVehicle?.PostSimulationUpdate();
    }

    /// <summary>
    /// Calculates where each car is shown in this frame, between its last
    /// two positions. Call once per frame, after its simulation steps.
    /// </summary>
    public void PostUpdate()
    {
        foreach (var vehicle in vehicles)
            if (vehicle.enabled)
                vehicle.PostUpdate();
        mSafetyVehicle?.PostUpdate();
    }
}
