using System.Text;
using Career;

/// <summary>One of the twenty cars that race.</summary>
public sealed class RacingVehicle : Vehicle
{
    public readonly Driver driver;
    public readonly SimulationCar car;

    /// <summary>0 or 1 within the team.</summary>
    public readonly int carID;

    /// <summary>By the standings; none where there is nobody.</summary>
    public RacingVehicle? leader, ahead, behind;

    /// <summary>Only of the player's cars.</summary>
    public readonly SessionRaceTraits? sessionTraits;

    /// <summary>Which engine modes the car offers, by mode. Only of the player's cars.</summary>
    public readonly bool[]? enabledEngineModes;

    public int mStandingsPosition = -1;
    private int mLapsBehindLeader;
    private float mOtherLapsFor;

    public RacingVehicle(int inID, int inCarID, Driver inDriver, SimulationCar inCar, VisualVehicleManager? visuals)
    {
        (id, carID, driver, car, name, enabled) = (inID, inCarID, inDriver, inCar, "Vehicle", true);
        mVisualVehicleManager = visuals;
        mVisualVehicle = visuals?.CreateCar(name, this);
        vehicleData.Start(this);
        targetVehicleData.Start(this);
        pathController.Start(this);
        if (!inDriver.IsPlayersDriver()) return;

        sessionTraits = new();
        sessionTraits.Start(this);
        enabledEngineModes = new bool[(int)EngineMode.Count];
        foreach (var mode in Game.instance.player.team.GetCar(inCarID).ToRaceCar(0).EngineModes)
            if ((uint)mode < (uint)enabledEngineModes.Length) enabledEngineModes[mode] = true;
    }

    public FrequentStateController frequentStateController { get; } = new();
    public RegularStateController regularStateController { get; } = new();
    public int standingsPosition { get => mStandingsPosition; set => mStandingsPosition = value; }

    public override void AddNetworkState(NetworkStateEntry inState)
    {
        switch (inState.networkState)
        {
            case FrequentNetworkState: frequentStateController.ReceiveNetworkState(inState); break;
            case RegularNetworkState: regularStateController.ReceiveNetworkState(inState); break;
        }
    }

    /// <summary>After a silence the news of a car's place may still wait to be shown, and the race ends before.</summary>
    public void TakeLastPlace()
    {
        if (frequentStateController.networkStates is [.., { networkState: FrequentNetworkState last }]) mStandingsPosition = last.standingsPosition;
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
        CountLapsBehindLeader();
    }

    public override void SimulationUpdate()
    {
        vehicleData.SimulationUpdate();
        pathController.SimulationUpdate();
        frequentStateController.Update(this);
        regularStateController.Update(this);
        sessionTraits?.SimulationUpdate();
    }

    // ---- Against the leader ----

    public int GetLapsBehindLeader() => mLapsBehindLeader;

    /// <summary>
    /// Lap and way round it aren't told in the same moment, at the line or after a silence, and a car beside the leader would be lapped
    /// and not, from frame to frame. So another number has to hold for a while before it counts.
    /// </summary>
    private void CountLapsBehindLeader()
    {
        const float holds = 2;    // of the clock, not of the race, which is three times as fast: laps are told once a second
        var lead = leader == null ? 0 : leader.pathController.GetRaceDistanceTraveled01() - pathController.GetRaceDistanceTraveled01();
        var laps = Math.Max(0, (int)(lead * Game.instance.sessionManager.lapCount));
        if (laps == mLapsBehindLeader) mOtherLapsFor = 0;
        else if ((mOtherLapsFor += GameTimer.deltaTime) > holds) mLapsBehindLeader = laps;
    }

    // ---- The team's race, should it end like this ----

    private IEnumerable<RacingVehicle> Team =>
        Game.instance.sessionManager.standings.Where(other => other.driver.GetSimTeamData() == driver.GetSimTeamData());

    private static GameModes GameMode => MultiplayerClient.instance.data.mGameMode;

    public int GetPredictedTeamPoints(EventChampionshipData? currentEvent) =>
        Team.Sum(car => Game.instance.sessionManager.GetPointsForPosition(car.mStandingsPosition, GameMode, currentEvent));

    public int GetPredictedExhibitionPayment() =>
        Team.Sum(car => Game.instance.sessionManager.GetExhibitionPrizeMoneyForPosition(car.mStandingsPosition, GameMode));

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
