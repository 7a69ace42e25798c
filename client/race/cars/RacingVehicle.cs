using System.Text;
using Career;

/// <summary>One of the twenty cars that race.</summary>
public sealed class RacingVehicle : Vehicle
{
    public readonly Driver driver;
    public readonly SimulationCar car;

    /// <summary>The car's index in its team: 0 or 1.</summary>
    public readonly int carID;

    /// <summary>
    /// The car in first place, and the cars one place ahead of and behind this one; null if there is no such car.
    /// </summary>
    public RacingVehicle? leader, ahead, behind;

    /// <summary>The traits that affect the car in this race; null for other teams' cars.</summary>
    public readonly SessionRaceTraits? sessionTraits;

    /// <summary>Which engine modes the car has, indexed by mode; null for other teams' cars.</summary>
    public readonly bool[]? enabledEngineModes;

    public int mStandingsPosition = -1;
    private int mLapsBehindLeader;
    private float mSecondsSinceLapsBehindChanged;

    public RacingVehicle(int inID, int inCarID, Driver inDriver, SimulationCar inCar,
        VisualVehicleManager? visualVehicleManager)
    {
        id = inID;
        carID = inCarID;
        driver = inDriver;
        car = inCar;
        name = "Vehicle";
        enabled = true;
        mVisualVehicleManager = visualVehicleManager;
        mVisualVehicle = visualVehicleManager?.CreateCar(name, this);
        vehicleData.Start(this);
        targetVehicleData.Start(this);
        pathController.Start(this);
        if (!inDriver.IsPlayersDriver()) return;

        sessionTraits = new();
        sessionTraits.Start(this);
        enabledEngineModes = new bool[(int)EngineMode.Count];
        foreach (var mode in Game.instance.player.team.GetCar(inCarID).ToRaceCar(0).EngineModes)
            if ((uint)mode < (uint)enabledEngineModes.Length)
                enabledEngineModes[mode] = true;
    }

    public FrequentStateController frequentStateController { get; } = new();
    public RegularStateController regularStateController { get; } = new();
    public int standingsPosition { get => mStandingsPosition; set => mStandingsPosition = value; }

    public override void AddNetworkState(NetworkStateEntry inState)
    {
        switch (inState.networkState)
        {
            case FrequentNetworkState:
                frequentStateController.ReceiveNetworkState(inState);
                break;
            case RegularNetworkState:
                regularStateController.ReceiveNetworkState(inState);
                break;
        }
    }

    /// <summary>
    /// Sets the car's position in the standings to the one in its newest
    /// update, even if the race on screen hasn't reached this update yet.
    /// </summary>
    public void ApplyLatestStandingsPlace()
    {
        if (frequentStateController.networkStates is [.., { networkState: FrequentNetworkState last }])
            mStandingsPosition = last.standingsPosition;
    }

    public override void OnSessionStart()
    {
        vehicleData.OnSessionStart();
        frequentStateController.ClearAccumulatedStates();
        regularStateController.ClearAccumulatedStates();
    }

    public override void Update()
    {
        timer.OnUpdate(this);
        UpdateLapsBehindLeader();
    }

    public override void SimulationUpdate()
    {
        vehicleData.SimulationUpdate();
        pathController.SimulationUpdate();
        frequentStateController.Update(this);
        regularStateController.Update(this);
        sessionTraits?.SimulationUpdate();
    }

    // ---- Laps behind the leader ----

    public int GetLapsBehindLeader() => mLapsBehindLeader;

    /// <summary>
    /// Counts the laps that the leader is ahead. A new number is only shown after it has stayed the same for a while.
    /// Otherwise it would flicker near the start line, because lap and distance are reported at different moments.
    /// </summary>
    private void UpdateLapsBehindLeader()
    {
        // In real time. This is longer than the interval at which laps are reported, which is one second.
        const float secondsBeforeShowingChange = 2;
        var leadAsRaceShare = leader == null
            ? 0
            : leader.pathController.GetRaceDistanceTraveled01() - pathController.GetRaceDistanceTraveled01();
        var laps = Math.Max(0, (int)(leadAsRaceShare * Game.instance.sessionManager.lapCount));
        if (laps == mLapsBehindLeader)
            mSecondsSinceLapsBehindChanged = 0;
        else if ((mSecondsSinceLapsBehindChanged += GameTimer.deltaTime) > secondsBeforeShowingChange)
            mLapsBehindLeader = laps;
    }

    // ---- What the team would get if the race ended now ----

    private IEnumerable<RacingVehicle> Team =>
        Game.instance.sessionManager.standings.Where(other => other.driver.GetSimTeamData() == driver.GetSimTeamData());

    private static GameModes GameMode => MultiplayerClient.instance.data.mGameMode;

    public int GetPredictedTeamPoints(EventChampionshipData? currentEvent) =>
        Team.Sum(car =>
            Game.instance.sessionManager.GetPointsForPosition(car.mStandingsPosition, GameMode, currentEvent));

    public int GetPredictedExhibitionPayment() =>
        Team.Sum(car =>
            Game.instance.sessionManager.GetExhibitionPrizeMoneyForPosition(car.mStandingsPosition, GameMode));

    public int GetHighestPlacedTeamDriver() => Team.FirstOrDefault()?.mStandingsPosition ?? int.MaxValue;

    public void BuildTeamDriverString(StringBuilder builder)
    {
        var first = true;
        foreach (var other in Team)
        {
            builder.Append(GameUtility.OrdinalString(other.mStandingsPosition));
            if (first) builder.Append(" / ");
            first = false;
        }
    }
}
