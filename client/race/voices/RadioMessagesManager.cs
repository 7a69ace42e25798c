/// <summary>
/// The team's radio messages to the player's two cars. Most messages are sent to each car only once per race.
/// </summary>
public sealed partial class RadioMessagesManager
{
    public enum Category { Tyres, Fuel, Condition, Generic }

    public enum Source
    {
        WrongTyresWets, WrongTyresNeedWets, WrongTyresInters, WrongTyresNeedInters, WrongTyresNeedIntersFromWets,
        PostPitStopQueuedCars, TeamOrdersLetTeammateThrough, TeamOrdersTeammateOvertaken, TeamOrdersTellDriverToRetire,
        WeatherChangeToRainy, WeatherChangeRainStops, CarConditionLow, TyreWearProblemsLow, TyreWearProblemsVeryLow,
        TyreWearProblemsZero, LowOnFuel, HighOnFuel, FuelLowChangingMode, Crash, OvertookRival, OvertakenByRival,
        RaceEndP1, RaceEndPodium, RaceEndBeatRival, SafetyCarDilemma, VSCDilemma, ChooseCalmerStyle, EngineModeRefused,
        PitCallTooLate, PitCallRefused, PitStopDelayed, PitCancellationTooLate,
    }

    public delegate void NewRadioMessage(int carID, Category category, Source source, string text);

    /// <summary>The ID of a tutorial step. No radio messages are sent during the ten steps before it.</summary>
    public const uint tutorialStepId = 0xE8F3A502;
    private const int TutorialStepsWithoutRadio = 10;

    /// <summary>A car that is slower than this, in metres per second, counts as standing.</summary>
    private const float MaxStandingSpeed = .5f;

    /// <summary>
    /// Seconds between the finish and the message about a driver's result. Places are only updated once
    /// a second, so an earlier message could congratulate a driver on a podium that he narrowly missed.
    /// </summary>
    private const float PodiumMessageDelaySeconds = 1.5f;

    /// <summary>By how many laps a car's position on screen may be wrong after an interruption.</summary>
    private const float MaxPositionErrorInLaps = .2f;

    private static readonly Dictionary<Source, string[]> entries = new()
    {
        [Source.WrongTyresWets] = Keys(40),
        [Source.WrongTyresNeedWets] = Keys(41),
        [Source.WrongTyresInters] = Keys(47, 45),
        [Source.WrongTyresNeedInters] = Keys(49),
        [Source.WrongTyresNeedIntersFromWets] = Keys(636),
        [Source.PostPitStopQueuedCars] = Keys(161),
        [Source.TeamOrdersLetTeammateThrough] = Keys(196),
        [Source.TeamOrdersTeammateOvertaken] = Keys(214),
        [Source.TeamOrdersTellDriverToRetire] = Keys(222),
        [Source.WeatherChangeToRainy] = Keys(224, 225, 226, 227),
        [Source.WeatherChangeRainStops] = Keys(229, 230, 231),
        [Source.CarConditionLow] = Keys(314, 317),
        [Source.TyreWearProblemsLow] = Keys(330, 331, 332, 333, 334, 335, 336, 337),
        [Source.TyreWearProblemsVeryLow] = Keys(338, 339, 340, 341, 341),
        [Source.TyreWearProblemsZero] = Keys(343, 344, 345, 346, 347),
        [Source.LowOnFuel] = Keys(380, 381, 382, 383, 384),
        [Source.HighOnFuel] = Keys(385, 386, 387, 388, 389),
        [Source.FuelLowChangingMode] = Keys(624, 625, 626, 627, 628),
        [Source.Crash] = Keys(400, 401, 402, 403, 404),
        [Source.OvertookRival] = Keys(440, 442),
        [Source.OvertakenByRival] = Keys(443),
        [Source.RaceEndP1] = Keys(458),
        [Source.RaceEndPodium] = Keys(460),
        [Source.RaceEndBeatRival] = Keys(463, 465),
        [Source.SafetyCarDilemma] = Keys(604, 605, 606),
        [Source.VSCDilemma] = Keys(609, 610, 611),
        [Source.ChooseCalmerStyle] = [Texts.RadioCalmDown],
        [Source.EngineModeRefused] = Keys(626),
        [Source.PitCallTooLate] = [Texts.RadioNextLap],
        [Source.PitCallRefused] = [Texts.RadioPitCallRefused],
        [Source.PitStopDelayed] = [Texts.RadioPitStopDelayed],
        [Source.PitCancellationTooLate] = [Texts.RadioPitCancelTooLate],
    };

    /// <summary>
    /// The messages for electric cars, which have a battery instead of a tank, and no crew to repair them.
    /// </summary>
    private static readonly Dictionary<Source, string[]> electricCarMessages = new()
    {
        [Source.LowOnFuel] = [Texts.RadioChargeLow],
        [Source.HighOnFuel] = [Texts.RadioChargeHigh],
        [Source.FuelLowChangingMode] = [Texts.RadioChargeLocked],
        [Source.EngineModeRefused] = [Texts.RadioChargeLocked],
        [Source.CarConditionLow] = [Texts.RadioCarWorn1],
    };

    public event NewRadioMessage? OnNewRadioMessage;

    /// <summary>What is remembered about one car, and which messages it has already received.</summary>
    private sealed class CarRadioState
    {
        public readonly bool[] Sent = new bool[entries.Count];
        public readonly PitStopCallHistory ReceivedPitCalls = new();
        public int Position;
        public float SecondsSinceChequeredFlag;
        public bool HasWaitedForPitCrew;

        /// <summary>
        /// How many laps the car was away from its pit stop when the player ordered it. Null if no
        /// stop is ordered, or once the player knows when the car comes in.
        /// </summary>
        public float? LapsToOrderedStop;

        /// <summary>Whether the player has cancelled a stop and doesn't know yet whether the car stays out.</summary>
        public bool HasCancelledStop;
    }

    private CarRadioState[] mCars = [new(), new()];
    private readonly Dictionary<Source, string> mLastTexts = [];
    private bool? mIsRaining;
    private SessionManager.Flag mFlagCache;
    private float mBlockMessagesTimer;

    /// <summary>Seconds counted by <see cref="OnUpdate"/>, to measure the time between messages.</summary>
    private double mTime;
    private bool mBlockMessages;

    private static string[] Keys(params int[] messageNumbers) =>
        Array.ConvertAll(messageNumbers, number => $"KRD_RaceEvent_{10000000 + number}");

    public void OnSessionStart()
    {
        mCars = [new(), new()];
        mIsRaining = null;
        mFlagCache = SessionManager.Flag.None;
        mBlockMessages = false;
        mBlockMessagesTimer = 0;
        _pendingPitStopDecision = default;
    }

    /// <summary>
    /// Call after a reconnection: drops the messages of the next two
    /// seconds, because they are about what the player has missed.
    /// </summary>
    public void OnReconnect()
    {
        mBlockMessages = true;
        mBlockMessagesTimer = 2;
        OnUpdate();
    }

    public void OnUpdate()
    {
        mTime += Clock.Delta;
        if (mBlockMessagesTimer > 0 && (mBlockMessagesTimer -= Clock.Delta) <= 0) mBlockMessages = false;
        var session = Game.instance.sessionManager;
        if (session.eventDetails == null) return;
        var change = FindRainMessage(session.view);
        if (Game.instance.tutorialManager is { isRunningSessionTutorial: false } tutorialManager
            && !tutorialManager.IsInTutorialQueue(unchecked((int)tutorialStepId), TutorialStepsWithoutRadio))
        {
            var haveTeamMatesSwappedPlaces = false;
            foreach (var vehicle in Game.instance.vehicleManager.GetPlayerVehicles())
                SendDueMessages(session, vehicle, change, ref haveTeamMatesSwappedPlaces);
            PointOutCheapPitStop(session);
        }
    }

    /// <summary>
    /// Finds the message for rain that has just begun or ended. Water on
    /// the track isn't considered, because it comes later and stays longer.
    /// </summary>
    /// <returns>The message; null if the rain has neither begun nor ended.</returns>
    private Source? FindRainMessage(IReadOnlyRace race)
    {
        var isRaining = race.GetRainAtRaceProgress(race.RaceProgress) != RainType.None;
        var wasRaining = mIsRaining;
        mIsRaining = isRaining;
        if (wasRaining == null || wasRaining == isRaining) return null;
        return isRaining ? Source.WeatherChangeToRainy : Source.WeatherChangeRainStops;
    }

    private void SendDueMessages(SessionManager session, RacingVehicle vehicle, Source? weatherMessage,
        ref bool haveTeamMatesSwappedPlaces)
    {
        var (car, data) = (vehicle.carID, vehicle.vehicleData);
        if (data.isRetired)
        {
            ExecuteMessage(Source.TeamOrdersTellDriverToRetire, car);
            return;
        }
        if (data.isEliminated) return;
        if (session.raceRules.IsRuleActive(RuleType.Pitting))
        {
            if (weatherMessage is { } change) ExecuteMessage(change, car);
            ReportWaitForPitCrew(vehicle);
            ReportDelayedPitOrder(session, vehicle);

            // Don't warn a car that is in the pits or on its way there, because
            // it gets new tyres anyway. Nobody is warned in the first lap.
            if (session.lap > 1 && CanBeCalledToPits(vehicle) && FindPlayerCar(session, car) is { } own)
                SendTyreMessages(session, own);
        }
        if (data.carConditionNormalized < 0.1f) ExecuteMessage(Source.CarConditionLow, car);
        if (data.fuel.GetTargetFuelLapDelta() > 0.5f) ExecuteMessage(Source.HighOnFuel, car);
        if (data.fuel.GetTargetFuelLapDelta() < -0.5f) ExecuteMessage(Source.LowOnFuel, car);
        if (data.hasSeenChequeredFlag
            && (mCars[car].SecondsSinceChequeredFlag += Clock.Delta) > PodiumMessageDelaySeconds)
        {
            if (vehicle.mStandingsPosition == 1)
                ExecuteMessage(Source.RaceEndP1, car);
            else if (vehicle.mStandingsPosition is 2 or 3) ExecuteMessage(Source.RaceEndPodium, car);
        }
        ReportTeamMatesSwappingPlaces(vehicle, ref haveTeamMatesSwappedPlaces);
        if (data.fuel.isFuelLocked) ExecuteMessage(Source.FuelLowChangingMode, car);
    }

    /// <summary>
    /// If a driver had to wait at the pit box because the crew was still busy with
    /// his team-mate's car, lets him complain about it once he is back on the track.
    /// </summary>
    private void ReportWaitForPitCrew(RacingVehicle vehicle)
    {
        ref var hasWaitedForPitCrew = ref mCars[vehicle.carID].HasWaitedForPitCrew;
        if (vehicle.pathController.currentPathType == PathController.PathType.PitboxEntry)
            hasWaitedForPitCrew |= vehicle.speed < MaxStandingSpeed
                && Game.instance.vehicleManager.GetTeamMate(vehicle)?.pathController.IsAtPitBox() == true;
        else if (hasWaitedForPitCrew && !vehicle.pathController.IsOnPitlanePath())
        {
            hasWaitedForPitCrew = false;
            ExecuteMessage(Source.PostPitStopQueuedCars, vehicle.carID);
        }
    }

    /// <summary>
    /// Reports that two team-mates have changed places after one of them was told to let the other by.
    /// </summary>
    private void ReportTeamMatesSwappingPlaces(RacingVehicle vehicle, ref bool haveTeamMatesSwappedPlaces)
    {
        ref var previousPlace = ref mCars[vehicle.carID].Position;
        if (previousPlace == 0) previousPlace = vehicle.mStandingsPosition;
        if (previousPlace == vehicle.mStandingsPosition) return;

        if (Game.instance.vehicleManager.GetTeamMate(vehicle) is { } teamMate
            && teamMate.pathController.currentPathType == PathController.PathType.Track
            && vehicle.pathController.currentPathType == PathController.PathType.Track
            && Math.Abs(teamMate.mStandingsPosition - vehicle.mStandingsPosition) == 1)
        {
            var isAhead = vehicle.mStandingsPosition < teamMate.mStandingsPosition;
            haveTeamMatesSwappedPlaces |= isAhead != previousPlace < mCars[teamMate.carID].Position;
            var (yieldingCar, source) = isAhead
                ? (teamMate, Source.TeamOrdersTeammateOvertaken)
                : (vehicle, Source.TeamOrdersLetTeammateThrough);
            if (haveTeamMatesSwappedPlaces && yieldingCar.vehicleData.teamOrders
                == (int)SessionStrategy.TeamOrders.AllowTeamMateThrough)
                ExecuteMessage(source, vehicle.carID, mentionedDriver: teamMate.driver);
        }
        previousPlace = vehicle.mStandingsPosition;
    }

    /// <summary>The tyre tread that the pit panel recommends for a car: slicks, intermediates or wets.</summary>
    public static Tread GetRecommendedTyreTread(ICarView own) =>
        TyreSet.GetTread(Game.instance.sessionManager.view.PitAdvisor.GetAdvice(own).Tyres);

    public static Category GetMessageCategory(Source source) => source switch
    {
        Source.WrongTyresWets or Source.WrongTyresNeedWets or Source.WrongTyresNeedInters
            or Source.WrongTyresNeedIntersFromWets => Category.Tyres,
        Source.TyreWearProblemsLow or Source.TyreWearProblemsVeryLow or Source.TyreWearProblemsZero => Category.Tyres,
        Source.CarConditionLow => Category.Condition,
        Source.LowOnFuel or Source.HighOnFuel or Source.FuelLowChangingMode or Source.EngineModeRefused
            => Category.Fuel,
        _ => Category.Generic,
    };

    /// <summary>Whether a message is a reason for a pit stop, such as worn tyres or a safety car.</summary>
    public static bool IsAboutPitStop(Source source) =>
        GetMessageCategory(source) == Category.Tyres
        || source is Source.WrongTyresInters or Source.SafetyCarDilemma or Source.VSCDilemma;

    /// <summary>
    /// Sends a message that the car hasn't heard yet. On the first and the last lap the drivers are
    /// left alone: only their results are sent then, and all other messages are dropped for good.
    /// </summary>
    public void ExecuteMessage(Source source, int inCarID, string? text = null, Driver? mentionedDriver = null)
    {
        ref var isSent = ref mCars[inCarID].Sent[(int)source];
        var wasAlreadySent = isSent;
        isSent = true;
        if (wasAlreadySent || mBlockMessages) return;
        var session = Game.instance.sessionManager;
        var isResultMessage = source is Source.RaceEndP1 or Source.RaceEndPodium or Source.RaceEndBeatRival;
        if (!isResultMessage && (session.lap < 2 || session.lap == session.lapCount)) return;
        ShowMessage(source, inCarID, text, mentionedDriver);
    }

    private void ShowMessage(Source source, int car, string? text = null, Driver? mentionedDriver = null) =>
        OnNewRadioMessage?.Invoke(car, GetMessageCategory(source), source,
            text ?? Localisation.Localise(ChooseText(source), mentionedDriver));

    /// <summary>
    /// Reports that a car can't follow a call to the pits, because the call reached the match server too late.
    /// </summary>
    public void ReportRefusedPitCall(int inCarID) => ShowMessage(Source.PitCallRefused, inCarID);

    /// <summary>
    /// Reports that a car can't change its engine mode, because it has to save fuel to reach the finish.
    /// </summary>
    public void ReportRefusedEngineMode(int inCarID) => ShowMessage(Source.EngineModeRefused, inCarID);

    /// <summary>
    /// Call when the player has called a car to the pits. In an online race, the car may pass the pit entry
    /// before the call arrives. <see cref="ReportDelayedPitOrder"/> reports that once it has happened.
    /// </summary>
    /// <param name="isTooLateForThisLap">Whether the car has already passed the pit entry on screen.</param>
    public void OnPitStopOrdered(int inCarID, float inLapProgress, bool isTooLateForThisLap)
    {
        mCars[inCarID].HasCancelledStop = false;
        mCars[inCarID].LapsToOrderedStop = isTooLateForThisLap ? null : 1 - inLapProgress;
        if (isTooLateForThisLap) ShowMessage(Source.PitCallTooLate, inCarID);
    }

    /// <summary>Call when the player has cancelled a car's pit stop.</summary>
    public void OnPitStopCancelled(int inCarID)
    {
        mCars[inCarID].LapsToOrderedStop = null;
        mCars[inCarID].HasCancelledStop = true;
    }

    /// <summary>
    /// Reports that a car can't follow the player's latest order about its pit stop,
    /// because the order was delayed on the connection until the car was at the pit entry.
    /// </summary>
    private void ReportDelayedPitOrder(SessionManager session, RacingVehicle vehicle)
    {
        var state = mCars[vehicle.carID];
        if ((state.LapsToOrderedStop == null && !state.HasCancelledStop)
            || !vehicle.vehicleData.isLatestPitOrderInUpdate
            || FindPlayerCar(session, vehicle.carID) is not { } own)
            return;
        if (state.HasCancelledStop)
        {
            state.HasCancelledStop = false;
            if (own.IsGoingToPit || own.IsInPitLane) ShowMessage(Source.PitCancellationTooLate, vehicle.carID);
        }
        else if (!own.IsGoingToPit || own.IsInPitLane)
            state.LapsToOrderedStop = null;
        // The car comes closer to its stop all the time, unless it has driven past the pit entry. Ignore small
        // increases, because the car's position on screen may have been corrected after an interruption.
        else if (new NextPitStop(session.view, own).DistanceInLaps > state.LapsToOrderedStop + MaxPositionErrorInLaps)
        {
            state.LapsToOrderedStop = null;
            ShowMessage(Source.PitStopDelayed, vehicle.carID);
        }
    }

    /// <summary>
    /// Picks one of a message's texts. Both cars often get the same message at once, so the last text isn't used again.
    /// </summary>
    private string ChooseText(Source source)
    {
        var textKeys = Game.instance.sessionManager.view.HasElectricCars
            && electricCarMessages.TryGetValue(source, out var electricCarTextKeys)
                ? electricCarTextKeys
                : entries[source];
        var text = RandomTextKeyPicker.PickRandomKey(textKeys);
        if (mLastTexts.TryGetValue(source, out var last) && text == last)
            text = Array.Find(textKeys[..^1], other => other != last) ?? text;
        return mLastTexts[source] = text;
    }
}
