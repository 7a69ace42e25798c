using PathType = PathController.PathType;

/// <summary>
/// Writes the commentary on the race, one line at a time. In each frame it compares the race with the previous frame.
/// </summary>
public sealed class CommentaryManager
{
    public enum Source
    {
        New1stPlaceDriver, DriverLeavesPits, DriverComesIn, Retirements, Crashes, DriverOutOfFuel, Overtakes,
        OvertakesSeveralCars, TeamOrders, BlueFlags, DriverDropsPosition, DriverSetsPB, DriverExitingPitlane, NewLap,
        SessionStarts, SessionEnds,
    }

    public delegate void NewCommentaryEntry(string text, Source source);

    private const float playerStandingsMessageInterval = 3;
    private const int playerDriverCount = 2;
    private const float WinnerAnnouncementDelaySeconds = 1.5f;

    /// <summary>
    /// How many seconds a line of commentary stays on screen before most other lines can replace it.
    /// After this time, a line that had to wait is only shown if it is still true.
    /// </summary>
    private const float MinDisplaySeconds = 1.5f;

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

    // The last known state of each car in the race
    private Behaviour[] mVehicleBehaviours = [];
    private bool[] mVehicleOutOfFuel = [];

    // The last known state of each of the player's two cars
    private readonly PathType[] mPlayersPathTypes = new PathType[playerDriverCount];
    private readonly float[] mPlayerDriverStandingsMessageCooldown = new float[playerDriverCount],
        mFastestLaps = new float[playerDriverCount];
    private readonly int[] mPlayerDriverStandings = new int[playerDriverCount];
    private readonly RacingVehicle?[] mCarsAhead = new RacingVehicle?[playerDriverCount];

    /// <summary>
    /// The place of each of the player's cars in the previous frame, and whether its last change of place was a gain.
    /// </summary>
    private readonly (int Place, bool Gains)[] mPlaceTrends = new (int, bool)[playerDriverCount];
    private readonly TyreSet.Compound[] mCompounds = new TyreSet.Compound[playerDriverCount];

    private SessionManager.Flag mCurrentFlag;
    private int mCurrentLap;
    private Driver? mFirstPlaceDriver;
    private float mSecondsSinceFinish;
    private bool mHasExecutedCommentary;
    private float mCommentDisplaySecondsLeft;

    /// <summary>Clears everything that was remembered about the last race.</summary>
    public void OnSessionStart()
    {
        mVehicleBehaviours = new Behaviour[VehicleManager.GetMaxVehicleCount()];
        mVehicleOutOfFuel = new bool[mVehicleBehaviours.Length];
        Array.Clear(mPlayersPathTypes);
        Array.Clear(mPlayerDriverStandings);
        Array.Clear(mCarsAhead);
        Array.Clear(mPlayerDriverStandingsMessageCooldown);
        Array.Fill(mFastestLaps, float.MaxValue);
        Array.Fill(mCompounds, TyreSet.Compound.Count);
        mCurrentFlag = SessionManager.Flag.None;
        mCurrentLap = 0;
        mFirstPlaceDriver = null;
        mCommentDisplaySecondsLeft = 0;
    }

    public void OnUpdate()
    {
        mHasExecutedCommentary = false;
        mCommentDisplaySecondsLeft -= Clock.Delta;
        // Say nothing before the start lights go out, although the
        // flag is already green while the cars are on the grid.
        if (mCurrentFlag == SessionManager.Flag.None
            && Game.instance.stateManager.currentState is not (IRaceInProgressState or TutorialSessionState))
            return;
        var session = Game.instance.sessionManager;
        AnnounceStartAndWinner(session);
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
            if (vehicle.id < mVehicleBehaviours.Length)
                AnnounceCarEvents(session, vehicle);
        AnnounceNewLeader(session);
        if (session.lap != mCurrentLap && mCommentDisplaySecondsLeft <= 0)
        {
            mCurrentLap = session.lap;
            // Announce each new lap until the race is over. Leave out
            // the first lap, because the start has just been announced.
            if (session.lap > 1 && session.flag != SessionManager.Flag.Chequered)
                ExecuteCommentary(Source.NewLap, new() { intValue1 = session.lap, intValue2 = session.lapCount });
        }
        foreach (var vehicle in Game.instance.vehicleManager.GetPlayerVehicles())
            if (!vehicle.vehicleData.isRetired)
                AnnouncePlayerCarEvents(vehicle, vehicle.carID);
    }

    private void AnnounceStartAndWinner(SessionManager session)
    {
        if (session.flag != mCurrentFlag)
        {
            if (mCurrentFlag == SessionManager.Flag.None && session.flag == SessionManager.Flag.Green
                && session.lap <= 1)
                ExecuteCommentary(Source.SessionStarts);
            mCurrentFlag = session.flag;
            mSecondsSinceFinish = 0;
        }

        // The standings are updated only once a second, so wait until they show which car has really won.
        if (session.flag != SessionManager.Flag.Chequered || mSecondsSinceFinish >= WinnerAnnouncementDelaySeconds
            || (mSecondsSinceFinish += Clock.Delta) < WinnerAnnouncementDelaySeconds)
            return;
        Announce(Source.SessionEnds, session.GetLeader());
    }

    private void AnnounceCarEvents(SessionManager session, RacingVehicle vehicle)
    {
        var data = vehicle.vehicleData;
        ref var behaviour = ref mVehicleBehaviours[vehicle.id];
        if (data.currentBehaviour != behaviour)
        {
            behaviour = data.currentBehaviour;
            if (behaviour == Behaviour.Retired)
                Announce(Source.Retirements, vehicle);
            else if (behaviour == Behaviour.BlueFlag && vehicle.driver.IsPlayersDriver())
                Announce(Source.BlueFlags, vehicle);
        }
        var isOutOfFuel = session.isSessionActive && data.fuel.GetNormalisedFuelLevel() == 0;
        if (isOutOfFuel == mVehicleOutOfFuel[vehicle.id]) return;
        mVehicleOutOfFuel[vehicle.id] = isOutOfFuel;
        if (isOutOfFuel && session.GetLapsRemaining() > 1) Announce(Source.DriverOutOfFuel, vehicle);
    }

    private void AnnounceNewLeader(SessionManager session)
    {
        // Don't announce a new leader after the finish. The standings still
        // change for a moment, but only the winner is announced then.
        if (mCommentDisplaySecondsLeft > 0 || FindCarInPlace(1) is not { } leader || leader.driver == mFirstPlaceDriver
            || session.flag == SessionManager.Flag.Chequered)
            return;
        if (mFirstPlaceDriver != null)
        {
            // Name the car in second place as well. If it has retired, name the third car
            // instead, because a retired car keeps its place until it is overtaken. In online
            // races, a place may be empty for a moment: then try again in the next frame.
            if (FindCarInPlace(FindCarInPlace(2) is { vehicleData.isRetired: true } ? 3 : 2) is not { } second) return;
            Announce(Source.New1stPlaceDriver, leader, second);

            // This line of commentary also tells the player which car is second. If one of his cars is
            // first or second, store its place as announced, so that the same change isn't announced again.
            foreach (var vehicle in Game.instance.vehicleManager.GetPlayerVehicles())
                if (vehicle.mStandingsPosition <= 2)
                    RememberPlace(vehicle);
        }
        mFirstPlaceDriver = leader.driver;
    }

    private void AnnouncePlayerCarEvents(RacingVehicle vehicle, int car)
    {
        var data = vehicle.vehicleData;
        if (data.fastestLapTime != mFastestLaps[car] && mCommentDisplaySecondsLeft <= 0)
        {
            mFastestLaps[car] = data.fastestLapTime;
            if (data.currentLap >= 2 && Game.instance.sessionManager.fastestLapTime > 0)
                Announce(Source.DriverSetsPB, vehicle);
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
        AnnouncePlaceChangeIfNeeded(vehicle, car);
    }

    /// <summary>
    /// Announces that a driver has gained or lost places since his place was last
    /// announced. A place that is gained and lost again within seconds isn't mentioned.
    /// A loss isn't announced while he is gaining places again, and vice versa.
    /// </summary>
    private void AnnouncePlaceChangeIfNeeded(RacingVehicle vehicle, int car)
    {
        mPlayerDriverStandingsMessageCooldown[car] -= Clock.Delta;
        var place = vehicle.mStandingsPosition;
        var announcedPlace = mPlayerDriverStandings[car];
        if (place != mPlaceTrends[car].Place) mPlaceTrends[car] = (place, place < mPlaceTrends[car].Place);

        // Don't announce places while a car is in the pits, because they change with the stops of other cars.
        if (announcedPlace == 0 || vehicle.vehicleData.IsInPitlaneArea())
            RememberPlace(vehicle);

        // Announce nothing after the car's finish, because its place no longer changes by overtaking.
        // Leave out changes of the leader, because AnnounceNewLeader announces them.
        else if (mCommentDisplaySecondsLeft <= 0 && place != announcedPlace
            && place < announcedPlace == mPlaceTrends[car].Gains
            && mPlayerDriverStandingsMessageCooldown[car] < 0 && !vehicle.vehicleData.hasSeenChequeredFlag
            && place != 1 && (announcedPlace, place) != (1, 2))
        {
            if (!HasLostPlaceToTeamMate(vehicle, car)) AnnouncePlaceChange(vehicle, car, announcedPlace - place);
            RememberPlace(vehicle);
            mPlayerDriverStandingsMessageCooldown[car] = playerStandingsMessageInterval;
        }
    }

    /// <summary>
    /// Announces places gained or lost. If a car loses several places at once,
    /// nothing is said: the reason has been announced already, or is obvious.
    /// </summary>
    private void AnnouncePlaceChange(RacingVehicle vehicle, int car, int gainedPlaces)
    {
        if (gainedPlaces == -1) Announce(Source.DriverDropsPosition, vehicle);
        if (gainedPlaces < 0) return;

        // Name the overtaken car only if it has swapped places with this car on the track.
        // Don't name it if it has retired or is in the pits, because then it wasn't really overtaken.
        var carBehind = FindCarInPlace(vehicle.mStandingsPosition + 1);
        if (gainedPlaces == 1 && carBehind != null && carBehind == mCarsAhead[car]
            && carBehind.vehicleData is { isRetired: false, isEliminated: false } other && !other.IsInPitlaneArea())
            Announce(Source.Overtakes, vehicle, carBehind);
        else
            Announce(Source.OvertakesSeveralCars, vehicle);
    }

    /// <summary>
    /// Whether the car has only swapped places with its team-mate. That is announced once, for the team-mate.
    /// </summary>
    private bool HasLostPlaceToTeamMate(RacingVehicle vehicle, int car) =>
        vehicle.mStandingsPosition == mPlayerDriverStandings[car] + 1 && FindCarInPlace(vehicle.mStandingsPosition - 1)
        == Game.instance.vehicleManager.GetTeamMate(vehicle);

    private void RememberPlace(RacingVehicle vehicle)
    {
        mPlayerDriverStandings[vehicle.carID] = vehicle.mStandingsPosition;
        mCarsAhead[vehicle.carID] = FindCarInPlace(vehicle.mStandingsPosition - 1);
    }

    /// <summary>
    /// Finds a car by its own place, because the list of standings is updated later and may still have the old order.
    /// </summary>
    private static RacingVehicle? FindCarInPlace(int place)
    {
        foreach (var other in Game.instance.vehicleManager.vehicles)
            if (other.mStandingsPosition == place)
                return other;
        return null;
    }

    private void Announce(Source source, RacingVehicle? subject, RacingVehicle? other = null)
    {
        if (subject != null) ExecuteCommentary(source, new() { subject = subject.driver, subject2 = other?.driver });
    }

    /// <summary>
    /// Shows a line of commentary, unless another line has already been shown in
    /// this frame. So in each frame, the most important event has to be announced first.
    /// </summary>
    public void ExecuteCommentary(Source source, StringVariableParser? values = null)
    {
        if (mHasExecutedCommentary) return;
        mHasExecutedCommentary = true;
        mCommentDisplaySecondsLeft = MinDisplaySeconds;
        var isBatteryEmpty = source == Source.DriverOutOfFuel && Game.instance.sessionManager.view.HasElectricCars;
        OnNewCommentaryEntry?.Invoke(Localisation.Localise(isBatteryEmpty
            ? Texts.CommentaryOutOfCharge
            : RandomTextKeyPicker.PickRandomKey(commentaryEntries[source]), values), source);
    }
}

internal static class RandomTextKeyPicker
{
    /// <summary>
    /// Picks one of the text keys at random. The last key in the list is never picked, unless it is the only one.
    /// </summary>
    public static string PickRandomKey(string[] keys) =>
        keys.Length == 1 ? keys[0] : keys[RandomUtility.GetRandom(0, keys.Length - 1)];
}
