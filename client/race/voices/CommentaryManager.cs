using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;
using PathType = PathController.PathType;

/// <summary>Tells the race in single lines: once a frame it compares the race with what it last saw, and says what is new.</summary>
public sealed class CommentaryManager
{
    public enum Source
    {
        New1stPlaceDriver, DriverLeavesPits, DriverComesIn, Retirements, Crashes, DriverOutOfFuel, Overtakes, OvertakesSeveralCars,
        TeamOrders, BlueFlags, DriverDropsPosition, DriverSetsPB, DriverExitingPitlane, NewLap, SessionStarts, SessionEnds,
    }

    public delegate void NewCommentaryEntry(string text, Source source);

    private const float playerStandingsMessageInterval = 3;
    private const int playerDriverCount = 2;

    private static readonly Dictionary<Source, string[]> commentaryEntries = new()
    {
        [Source.New1stPlaceDriver] = ["KRD_RaceEvent_10000556"],
        [Source.DriverLeavesPits] = ["KRD_RaceEvent_10000560"],
        [Source.DriverComesIn] = ["KRD_RaceEvent_10000563"],
        [Source.Retirements] = ["KRD_RaceEvent_10000566"],
        [Source.Crashes] = ["KRD_RaceEvent_10000569"],
        [Source.DriverOutOfFuel] = ["KRD_RaceEvent_10000570"],
        [Source.Overtakes] = ["KRD_RaceEvent_10000572"],
        [Source.OvertakesSeveralCars] = ["KRD_RaceEvent_10000575"],
        [Source.TeamOrders] = ["KRD_RaceEvent_10000577"],
        [Source.BlueFlags] = ["KRD_RaceEvent_10000578"],
        [Source.DriverDropsPosition] = ["KRD_RaceEvent_10000579"],
        [Source.DriverSetsPB] = ["KRD_RaceEvent_10000581"],
        [Source.DriverExitingPitlane] = ["KRD_RaceEvent_10000587"],
        [Source.NewLap] = ["KRD_RaceEvent_10000589"],
        [Source.SessionStarts] = ["KRD_RaceEvent_10000592"],
        [Source.SessionEnds] = ["KRD_RaceEvent_10000595"],
    };

    /// <summary>What was last seen of a car.</summary>
    private struct SeenCar { public Behaviour Behaviour; public bool OutOfFuel; }

    /// <summary>What was last seen of one of the player's cars.</summary>
    private struct SeenOwnCar
    {
        public PathType Path;
        public float MessageCooldown, FastestLap;
        public int Position;
        public TyreSet.Compound Compound;
    }

    public event NewCommentaryEntry? OnNewCommentaryEntry;

    private SeenCar[] mCars = [];
    private readonly SeenOwnCar[] mOwnCars = new SeenOwnCar[playerDriverCount];
    private SessionManager.Flag mCurrentFlag;
    private int mCurrentLap;
    private Driver? mFirstPlaceDriver;
    private bool mHasExecutedCommentary;

    /// <summary>Each race is told from its beginning.</summary>
    public void OnSessionStart()
    {
        mCars = new SeenCar[VehicleManager.GetMaxVehicleCount()];
        Array.Fill(mOwnCars, new() { FastestLap = float.MaxValue, Compound = TyreSet.Compound.Count });
        (mCurrentFlag, mCurrentLap, mFirstPlaceDriver) = (SessionManager.Flag.None, 0, null);
    }

    public void OnUpdate()
    {
        mHasExecutedCommentary = false;
        var session = Game.instance.sessionManager;
        WatchFlag(session);
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
            if (vehicle.id < mCars.Length) WatchCar(session, vehicle, ref mCars[vehicle.id]);
        WatchLeader(session);
        if (session.lap != mCurrentLap)
        {
            mCurrentLap = session.lap;
            // The lap after the last one is no news.
            if (session.flag != SessionManager.Flag.Chequered)
            {
                (StringVariableParser.intValue1, StringVariableParser.intValue2) = (session.lap, session.lapCount);
                ExecuteCommentary(Source.NewLap);
            }
        }
        foreach (var vehicle in Game.instance.vehicleManager.GetPlayerVehicles())
            if (!vehicle.vehicleData.isRetired) WatchOwnCar(vehicle, ref mOwnCars[vehicle.carID]);
        StringVariableParser.ClearReferences();
    }

    private void WatchFlag(SessionManager session)
    {
        if (session.flag == mCurrentFlag) return;
        if (mCurrentFlag == SessionManager.Flag.None && session.flag == SessionManager.Flag.Green) ExecuteCommentary(Source.SessionStarts);
        if (session.flag == SessionManager.Flag.Chequered) Announce(Source.SessionEnds, session.GetLeader());
        mCurrentFlag = session.flag;
    }

    private void WatchCar(SessionManager session, RacingVehicle vehicle, ref SeenCar seen)
    {
        var data = vehicle.vehicleData;
        if (data.currentBehaviour != seen.Behaviour)
        {
            seen.Behaviour = data.currentBehaviour;
            if (seen.Behaviour == Behaviour.Retired) Announce(Source.Retirements, vehicle);
            else if (seen.Behaviour == Behaviour.BlueFlag && vehicle.driver.IsPlayersDriver()) Announce(Source.BlueFlags, vehicle);
        }
        var outOfFuel = session.isSessionActive && data.fuel.GetNormalisedFuelLevel() == 0;
        if (outOfFuel == seen.OutOfFuel) return;
        seen.OutOfFuel = outOfFuel;
        if (outOfFuel && session.GetLapsRemaining() > 1) Announce(Source.DriverOutOfFuel, vehicle);
    }

    private void WatchLeader(SessionManager session)
    {
        if (session.GetLeader() is not { } leader || leader.driver == mFirstPlaceDriver) return;
        if (mFirstPlaceDriver != null) Announce(Source.New1stPlaceDriver, leader, session.standings.ElementAtOrDefault(1));
        mFirstPlaceDriver = leader.driver;
    }

    private void WatchOwnCar(RacingVehicle vehicle, ref SeenOwnCar seen)
    {
        var data = vehicle.vehicleData;
        if (data.fastestLapTime != seen.FastestLap)
        {
            seen.FastestLap = data.fastestLapTime;
            if (data.currentLap >= 2) Announce(Source.DriverSetsPB, vehicle);
        }

        var path = vehicle.pathController.currentPathType;
        if (data.tyreSet.mCompound != seen.Compound)
        {
            seen.Compound = data.tyreSet.mCompound;
            if (path != PathType.Track) Announce(Source.DriverLeavesPits, vehicle);
        }
        if (path != seen.Path)
        {
            seen.Path = path;
            if (path == PathType.PitlaneEntry) Announce(Source.DriverComesIn, vehicle);
            if (path == PathType.PitlaneExit) Announce(Source.DriverExitingPitlane, vehicle);
        }
        WatchPosition(vehicle, ref seen);
    }

    /// <summary>A place that is won and lost again within seconds is not worth two lines.</summary>
    private void WatchPosition(RacingVehicle vehicle, ref SeenOwnCar seen)
    {
        if (seen.Position == 0) seen.Position = vehicle.mStandingsPosition;
        seen.MessageCooldown -= Clock.Delta;
        // Whoever is home keeps his place; what moves behind him is no pass.
        if (vehicle.mStandingsPosition == seen.Position || seen.MessageCooldown >= 0 || vehicle.vehicleData.hasSeenChequeredFlag) return;
        seen.MessageCooldown = playerStandingsMessageInterval;
        var gained = seen.Position - vehicle.mStandingsPosition;
        seen.Position = vehicle.mStandingsPosition;
        if (gained == 1 && FindCarBehind(vehicle) is { } passed) Announce(Source.Overtakes, vehicle, passed);
        else if (gained == -1) Announce(Source.DriverDropsPosition, vehicle);
        else if (gained >= 2) Announce(Source.OvertakesSeveralCars, vehicle);
    }

    /// <summary>By its place: the order of the board is refreshed later and would still name who was behind before.</summary>
    private static RacingVehicle? FindCarBehind(RacingVehicle vehicle)
    {
        foreach (var other in Game.instance.vehicleManager.vehicles)
            if (other.mStandingsPosition == vehicle.mStandingsPosition + 1) return other;
        return null;
    }

    private void Announce(Source source, RacingVehicle? subject, RacingVehicle? other = null)
    {
        if (subject == null) return;
        (StringVariableParser.subject, StringVariableParser.subject2) = (subject.driver, other?.driver);
        ExecuteCommentary(source);
    }

    /// <summary>One line a frame: the first is the most important.</summary>
    public void ExecuteCommentary(Source source)
    {
        if (mHasExecutedCommentary) return;
        mHasExecutedCommentary = true;
        OnNewCommentaryEntry?.Invoke(Localisation.Localise(RaceTexts.Pick(commentaryEntries[source])), source);
    }
}

internal static class RaceTexts
{
    /// <summary>The last of several texts never comes up; it stands for whoever reads them all.</summary>
    public static string Pick(string[] keys) => keys.Length == 1 ? keys[0] : keys[RandomUtility.GetRandom(0, keys.Length - 1)];
}
