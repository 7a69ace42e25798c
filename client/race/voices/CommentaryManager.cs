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
    private const float LeadHolds = 1.5f;

    private static readonly Dictionary<Source, string[]> commentaryEntries = new()
    {
        [Source.New1stPlaceDriver] = [Texts.CommentaryNewLeader],
        [Source.DriverLeavesPits] = [Texts.CommentaryNewTyres],
        [Source.DriverComesIn] = [Texts.CommentaryComesIn],
        [Source.Retirements] = [Texts.CommentaryRetires],
        [Source.Crashes] = [Texts.CommentaryCrash],
        [Source.DriverOutOfFuel] = [Texts.CommentaryOutOfFuel],
        [Source.Overtakes] = [Texts.CommentaryOvertakes],
        [Source.OvertakesSeveralCars] = [Texts.CommentaryOvertakesSeveral],
        [Source.TeamOrders] = [Texts.CommentaryTeamOrders],
        [Source.BlueFlags] = [Texts.CommentaryBlueFlag],
        [Source.DriverDropsPosition] = [Texts.CommentaryDropsPosition],
        [Source.DriverSetsPB] = [Texts.CommentaryPersonalBest],
        [Source.DriverExitingPitlane] = [Texts.CommentaryExitsPits],
        [Source.NewLap] = [Texts.CommentaryNewLap],
        [Source.SessionStarts] = [Texts.CommentaryStart],
        [Source.SessionEnds] = [Texts.CommentaryFinish],
    };

    public event NewCommentaryEntry? OnNewCommentaryEntry;

    // What was last seen of each car of the race …
    private Behaviour[] mVehicleBehaviours = [];
    private bool[] mVehicleOutOfFuel = [];

    // … and of each of the player's two.
    private readonly PathType[] mPlayersPathTypes = new PathType[playerDriverCount];
    private readonly float[] mPlayerDriverStandingsMessageCooldown = new float[playerDriverCount], mFastestLaps = new float[playerDriverCount];
    private readonly int[] mPlayerDriverStandings = new int[playerDriverCount];
    private readonly TyreSet.Compound[] mCompounds = new TyreSet.Compound[playerDriverCount];

    private SessionManager.Flag mCurrentFlag;
    private int mCurrentLap;
    private Driver? mFirstPlaceDriver;
    private float mLeadHeld, mResultHeld;
    private bool mHasExecutedCommentary;

    /// <summary>Each race is told from its beginning.</summary>
    public void OnSessionStart()
    {
        mVehicleBehaviours = new Behaviour[VehicleManager.GetMaxVehicleCount()];
        mVehicleOutOfFuel = new bool[mVehicleBehaviours.Length];
        Array.Clear(mPlayersPathTypes);
        Array.Clear(mPlayerDriverStandings);
        Array.Clear(mPlayerDriverStandingsMessageCooldown);
        Array.Fill(mFastestLaps, float.MaxValue);
        Array.Fill(mCompounds, TyreSet.Compound.Count);
        (mCurrentFlag, mCurrentLap, mFirstPlaceDriver, mLeadHeld) = (SessionManager.Flag.None, 0, null, 0);
    }

    public void OnUpdate()
    {
        mHasExecutedCommentary = false;
        var session = Game.instance.sessionManager;
        WatchFlag(session);
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
            if (vehicle.id < mVehicleBehaviours.Length) WatchCar(session, vehicle);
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
            if (!vehicle.vehicleData.isRetired) WatchOwnCar(vehicle, vehicle.carID);
        StringVariableParser.ClearReferences();
    }

    private void WatchFlag(SessionManager session)
    {
        if (session.flag != mCurrentFlag)
        {
            if (mCurrentFlag == SessionManager.Flag.None && session.flag == SessionManager.Flag.Green && session.lap <= 1) ExecuteCommentary(Source.SessionStarts);
            (mCurrentFlag, mResultHeld) = (session.flag, 0);
        }

        // The order follows the cars once a second: whoever led up to the line needn't have won.
        if (session.flag != SessionManager.Flag.Chequered || mResultHeld >= LeadHolds || (mResultHeld += Clock.Delta) < LeadHolds) return;
        Announce(Source.SessionEnds, session.GetLeader());
    }

    private void WatchCar(SessionManager session, RacingVehicle vehicle)
    {
        var data = vehicle.vehicleData;
        ref var behaviour = ref mVehicleBehaviours[vehicle.id];
        if (data.currentBehaviour != behaviour)
        {
            behaviour = data.currentBehaviour;
            if (behaviour == Behaviour.Retired) Announce(Source.Retirements, vehicle);
            else if (behaviour == Behaviour.BlueFlag && vehicle.driver.IsPlayersDriver()) Announce(Source.BlueFlags, vehicle);
        }
        var outOfFuel = session.isSessionActive && data.fuel.GetNormalisedFuelLevel() == 0;
        if (outOfFuel == mVehicleOutOfFuel[vehicle.id]) return;
        mVehicleOutOfFuel[vehicle.id] = outOfFuel;
        if (outOfFuel && session.GetLapsRemaining() > 1) Announce(Source.DriverOutOfFuel, vehicle);
    }

    /// <summary>Two who change places at every corner are one fight, not ten new leaders: a lead has to hold.</summary>
    private void WatchLeader(SessionManager session)
    {
        if (session.GetLeader() is not { } leader || leader.driver == mFirstPlaceDriver || session.flag == SessionManager.Flag.Chequered)
        {
            mLeadHeld = 0;
            return;
        }
        if (mFirstPlaceDriver != null)
        {
            if ((mLeadHeld += Clock.Delta) < LeadHolds) return;
            Announce(Source.New1stPlaceDriver, leader, session.standings.ElementAtOrDefault(1));
        }
        (mFirstPlaceDriver, mLeadHeld) = (leader.driver, 0);
    }

    private void WatchOwnCar(RacingVehicle vehicle, int car)
    {
        var data = vehicle.vehicleData;
        if (data.fastestLapTime != mFastestLaps[car])
        {
            mFastestLaps[car] = data.fastestLapTime;
            if (data.currentLap >= 2) Announce(Source.DriverSetsPB, vehicle);
        }

        var path = vehicle.pathController.currentPathType;
        if (data.tyreSet.mCompound != mCompounds[car])
        {
            mCompounds[car] = data.tyreSet.mCompound;
            if (path != PathType.Track) Announce(Source.DriverLeavesPits, vehicle);
        }
        if (path != mPlayersPathTypes[car])
        {
            mPlayersPathTypes[car] = path;
            if (path == PathType.PitlaneEntry) Announce(Source.DriverComesIn, vehicle);
            if (path == PathType.PitlaneExit) Announce(Source.DriverExitingPitlane, vehicle);
        }
        WatchPosition(vehicle, car);
    }

    /// <summary>A place that is won and lost again within seconds is not worth two lines.</summary>
    private void WatchPosition(RacingVehicle vehicle, int car)
    {
        if (mPlayerDriverStandings[car] == 0) mPlayerDriverStandings[car] = vehicle.mStandingsPosition;
        mPlayerDriverStandingsMessageCooldown[car] -= Clock.Delta;
        // Whoever is home keeps his place; what moves behind him is no pass.
        if (vehicle.mStandingsPosition == mPlayerDriverStandings[car] || mPlayerDriverStandingsMessageCooldown[car] >= 0 || vehicle.vehicleData.hasSeenChequeredFlag) return;
        mPlayerDriverStandingsMessageCooldown[car] = playerStandingsMessageInterval;
        var gained = mPlayerDriverStandings[car] - vehicle.mStandingsPosition;
        mPlayerDriverStandings[car] = vehicle.mStandingsPosition;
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
