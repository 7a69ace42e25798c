/// <summary>
/// The pit wall speaks to the player's two cars. Each thing is said once a race to each of them, and of wear once for each set.
/// </summary>
public sealed class RadioMessagesManager
{
    public enum Category { Tyres, Fuel, Condition, Generic }

    public enum Source
    {
        WrongTyresWets, WrongTyresNeedWets, WrongTyresInters, WrongTyresNeedInters, WrongTyresNeedIntersFromWets, PostPitStopQueuedCars,
        TeamOrdersLetTeammateThrough, TeamOrdersTeammateOvertaken, TeamOrdersTellDriverToRetire, WeatherChangeToRainy, WeatherChangeRainStops,
        CarConditionLow, TyreWearProblemsLow, TyreWearProblemsVeryLow, TyreWearProblemsZero, LowOnFuel, HighOnFuel, FuelLowChangingMode,
        Crash, OvertookRival, OvertakenByRival, RaceEndP1, RaceEndPodium, RaceEndBeatRival, SafetyCarDilemma, VSCDilemma,
    }

    public delegate void NewRadioMessage(int carID, Category category, Source source, string text);

    /// <summary>The lesson during which the radio keeps quiet.</summary>
    public const uint tutorialStepId = 0xE8F3A502;
    private const int StepsAhead = 10;
    private const int playerDriverCount = 2;
    private const float WearMessageInterval = 5;

    /// <summary>
    /// Seconds in which a call is answered before the other car gets its own: one crew serves both, and whether the second stop still pays is
    /// only known then.
    /// </summary>
    private const float AnswerTakes = 4;

    /// <summary>Metres a second.</summary>
    private const float Standing = .5f;

    /// <summary>The part of a lap in which a car is called in at its end.</summary>
    private const float CallFrom = .3f, CallUntil = .8f;

    /// <summary>Who needs new tyres less lets his team-mate, who may be a little behind, be called first.</summary>
    private const float CallSecondFrom = .45f;

    /// <summary>Places follow the cars once a second, and nobody should be told of a podium that he missed by a nose.</summary>
    private const float ResultHolds = 1.5f;

    private static readonly Dictionary<Source, string[]> entries = new()
    {
        [Source.WrongTyresWets] = Keys(40), [Source.WrongTyresNeedWets] = Keys(41), [Source.WrongTyresInters] = Keys(47, 45),
        [Source.WrongTyresNeedInters] = Keys(49), [Source.WrongTyresNeedIntersFromWets] = Keys(636), [Source.PostPitStopQueuedCars] = Keys(161),
        [Source.TeamOrdersLetTeammateThrough] = Keys(196), [Source.TeamOrdersTeammateOvertaken] = Keys(214),
        [Source.TeamOrdersTellDriverToRetire] = Keys(222), [Source.WeatherChangeToRainy] = Keys(224, 225, 226, 227),
        [Source.WeatherChangeRainStops] = Keys(229, 230, 231), [Source.CarConditionLow] = Keys(314, 317),
        [Source.TyreWearProblemsLow] = Keys(330, 331, 332, 333, 334, 335, 336, 337),
        [Source.TyreWearProblemsVeryLow] = Keys(338, 339, 340, 341, 341), [Source.TyreWearProblemsZero] = Keys(343, 344, 345, 346, 347),
        [Source.LowOnFuel] = Keys(380, 381, 382, 383, 384), [Source.HighOnFuel] = Keys(385, 386, 387, 388, 389),
        [Source.FuelLowChangingMode] = Keys(624, 625, 626, 627, 628), [Source.Crash] = Keys(400, 401, 402, 403, 404),
        [Source.OvertookRival] = Keys(440, 442), [Source.OvertakenByRival] = Keys(443), [Source.RaceEndP1] = Keys(458),
        [Source.RaceEndPodium] = Keys(460), [Source.RaceEndBeatRival] = Keys(463, 465), [Source.SafetyCarDilemma] = Keys(604, 605, 606),
        [Source.VSCDilemma] = Keys(609, 610, 611),
    };

    private static readonly Source[] AboutWear = [Source.TyreWearProblemsLow, Source.TyreWearProblemsVeryLow, Source.TyreWearProblemsZero];

    public event NewRadioMessage? OnNewRadioMessage;

    private readonly bool[] mMessageSentDriver1 = new bool[entries.Count], mMessageSentDriver2 = new bool[entries.Count];
    private readonly int[] mStandingsPositionCache = new int[playerDriverCount];
    private readonly double[] mNextWearMessage = new double[playerDriverCount];
    private readonly int[] mCalledIn = new int[playerDriverCount], mCalledOnLap = new int[playerDriverCount], mStops = new int[playerDriverCount], mAdvised = new int[playerDriverCount];
    private (int Car, double Until) mAsked;
    private readonly float[] mSinceFlag = new float[playerDriverCount];
    private readonly bool[] mHasQueued = new bool[playerDriverCount], mIsCalmed = new bool[playerDriverCount];
    private readonly Dictionary<Source, string> mLastWords = [];
    private bool? mRains;
    private SessionManager.Flag mFlagCache;
    private float mBlockMessagesTimer;
    private bool mBlockMessages;

    private static string[] Keys(params int[] numbers) => Array.ConvertAll(numbers, number => $"KRD_RaceEvent_{10000000 + number}");

    public void OnSessionStart()
    {
        Array.Clear(mMessageSentDriver1);
        Array.Clear(mMessageSentDriver2);
        Array.Clear(mStandingsPositionCache);
        Array.Clear(mNextWearMessage);
        Array.Clear(mCalledIn);
        Array.Clear(mCalledOnLap);
        Array.Clear(mStops);
        Array.Clear(mAdvised);
        Array.Clear(mIsCalmed);
        Array.Clear(mSinceFlag);
        Array.Clear(mHasQueued);
        (mRains, mFlagCache, mBlockMessages, mBlockMessagesTimer, mAsked) = (null, SessionManager.Flag.None, false, 0, default);
    }

    /// <summary>Whoever comes back into a race needn't hear all that he missed.</summary>
    public void OnReconnect()
    {
        (mBlockMessages, mBlockMessagesTimer) = (true, 2);
        OnUpdate();
    }

    public void OnUpdate()
    {
        if (mBlockMessagesTimer > 0 && (mBlockMessagesTimer -= Clock.Delta) <= 0) mBlockMessages = false;
        var session = Game.instance.sessionManager;
        if (session.eventDetails == null) return;
        var change = WatchRain(session.view);
        if (Game.instance.tutorialManager is { isRunningSessionTutorial: false } lessons && !lessons.IsInTutorialQueue(unchecked((int)tutorialStepId), StepsAhead))
        {
            var swapped = false;
            foreach (var vehicle in Game.instance.vehicleManager.GetPlayerVehicles()) Watch(session, vehicle, change, ref swapped);
            WatchFlag(session);
        }
        StringVariableParser.ClearReferences();
    }

    /// <summary>By the sky alone: the water on the track comes later than the rain, and stays longer.</summary>
    /// <returns>None while it stays as it is.</returns>
    private Source? WatchRain(IRaceView race)
    {
        var (rains, before) = (race.GetRainAt(race.Progress) != RainType.None, mRains);
        mRains = rains;
        if (before == null || before == rains) return null;
        return rains ? Source.WeatherChangeToRainy : Source.WeatherChangeRainStops;
    }

    private void Watch(SessionManager session, RacingVehicle vehicle, Source? weatherChange, ref bool swapped)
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
            if (weatherChange is { } change) ExecuteMessage(change, car);
            WatchQueue(vehicle);

            // Whoever is in the pits, or called in, gets other ones in a moment. Who starts on the wrong ones is told as soon as the first lap is over.
            if (session.lap > 1 && CanBeCalled(vehicle) && OwnView(session, car) is { } own) WatchTyres(session, own);
        }
        if (data.carConditionNormalized < 0.1f) ExecuteMessage(Source.CarConditionLow, car);
        // On finished tyres the car crawls, and what it saves that way helps nobody.
        if (data.fuel.GetTargetFuelLapDelta() > 0.5f && data.tyreSet.GetCondition() > 0) ExecuteMessage(Source.HighOnFuel, car);
        if (data.fuel.GetTargetFuelLapDelta() < -0.5f) ExecuteMessage(Source.LowOnFuel, car);
        if (data.hasSeenChequeredFlag && (mSinceFlag[car] += Clock.Delta) > ResultHolds)
        {
            if (vehicle.mStandingsPosition == 1) ExecuteMessage(Source.RaceEndP1, car);
            else if (vehicle.mStandingsPosition is 2 or 3) ExecuteMessage(Source.RaceEndPodium, car);
        }
        WatchTeamOrders(vehicle, ref swapped);
        if (data.fuel.isFuelLocked) ExecuteMessage(Source.FuelLowChangingMode, car);
    }

    /// <summary>Whoever stood behind his team-mate says so when he is back on the track, where the places are missing.</summary>
    private void WatchQueue(RacingVehicle vehicle)
    {
        ref var hasQueued = ref mHasQueued[vehicle.carID];
        if (vehicle.pathController.currentPathType == PathController.PathType.PitboxEntry)
            hasQueued |= vehicle.speed < Standing && Game.instance.vehicleManager.GetTeamMate(vehicle)?.vehicleData.isPitting == true;
        else if (hasQueued && !vehicle.pathController.IsOnPitlanePath())
        {
            hasQueued = false;
            ExecuteMessage(Source.PostPitStopQueuedCars, vehicle.carID);
        }
    }

    private void WatchTyres(SessionManager session, ICarView own)
    {
        var car = own.CarOfTeam;
        if (mStops[car] != own.Stops)
        {
            (mStops[car], mAdvised[car]) = (own.Stops, 0);
            foreach (var source in AboutWear) MessagesSent(car)[(int)source] = false;
        }

        // Whoever can still reach the flag by driving more calmly hears it once, but on the last lap the drivers are left alone.
        var advice = session.view.PitWall.Advise(own);
        if (!mIsCalmed[car] && !mBlockMessages && session.lap < session.lapCount && advice.EndsShort(session.view, own, own.DrivingStyle) && own.Orders!.DrivingStyles.Any(style => !advice.EndsShort(session.view, own, style)))
        {
            mIsCalmed[car] = true;
            OnNewRadioMessage?.Invoke(car, Category.Generic, Source.TyreWearProblemsLow, Localisation.Localise(Texts.RadioCalmDown));
        }

        // Behind the way in there is a whole lap left to think.
        if (own.Orders?.HasPassedPits != false) return;
        if (!advice.IsDue)
        {
            // Whoever was called in and has no reason to come any more needs another call when he has.
            if (mCalledOnLap[car] != session.lap) mCalledIn[car] = 0;
            return;
        }

        if (mAsked.Car != car && Clock.Time < mAsked.Until && OwnView(session, mAsked.Car) is { IsGoingToPit: false }) return;

        // How worn they are matters less than that they are the wrong ones. Once a lap is often enough to find the right ones.
        if (mAdvised[car] == session.lap) return;
        var needed = advice.Tyres;
        var change = TyreAdvice(TyreSet.GetTread(own.Tyres), TyreSet.GetTread(needed));
        if (change is { } wrong && !MessagesSent(car)[(int)wrong])
        {
            mAdvised[car] = session.lap;
            mAsked = (car, Clock.Time + AnswerTakes);
            ExecuteMessage(wrong, car, CallForChange(session.view, needed, car));
            return;
        }
        CallIn(session, own, change, needed);
        WatchTyreWear(session, own);
    }

    /// <summary>
    /// In short races a set lasts two or three laps: its last tenth begins when the way into the pits is almost passed. Each set is therefore
    /// called in once, while there is time to think about it.
    /// </summary>
    /// <param name="wrongTyres">Why they have to go although there is much left of them.</param>
    private void CallIn(SessionManager session, ICarView own, Source? wrongTyres, Compound needed)
    {
        var car = own.CarOfTeam;
        if (session.lap == session.lapCount || own.LapProgress is < CallFrom or > CallUntil || mBlockMessages || Clock.Time < mNextWearMessage[car]) return;
        if (own.LapProgress < CallSecondFrom && IsMateWorseOff(session, own)) return;

        // Tyres that hold for another lap don't have to go, it is the slow field that makes their stop cheap. The one that they need comes later.
        var lane = session.view.PitLane;
        var isChance = own.LapProgress + own.TyreLaps > 2 && lane.CostFor(own) < lane.UsualCost;
        if (isChance ? mCalledOnLap[car] == session.lap : mCalledIn[car] == own.Stops + 1) return;
        mCalledOnLap[car] = session.lap;
        mAsked = (car, Clock.Time + AnswerTakes);
        if (!isChance) mCalledIn[car] = own.Stops + 1;
        mNextWearMessage[car] = Clock.Time + WearMessageInterval;
        var reason = !isChance ? Source.TyreWearProblemsLow : session.flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma;
        var words = wrongTyres is { } wrong && !isChance
            ? CallForChange(session.view, needed, car) ?? Localisation.Localise(ChooseWords(wrong))
            : isChance ? Localisation.Localise(ChooseWords(reason)) : CallWords(car);
        OnNewRadioMessage?.Invoke(car, Category.Tyres, Source.TyreWearProblemsLow, words);
    }

    private static string CallWords(int car) => Localisation.Localise(car == 0 ? Texts.RadioCallIn : Texts.RadioCallInOther);

    /// <summary>
    /// Where the change is still to come nobody slips yet, or drives in the dry. The lap from which it counts is no reason to wait for it:
    /// the fitted tyres don't last until then.
    /// </summary>
    private static string? CallForChange(IRaceView race, Compound needed, int car) => PitAdvice.SayChange(race, needed) is { } change ? $"{CallWords(car)} {change}" : null;

    private bool IsMateWorseOff(SessionManager session, ICarView own) => OwnView(session, 1 - own.CarOfTeam) is { IsOut: false, IsGoingToPit: false, IsInPitLane: false } mate
        && mate.TyreLaps < own.TyreLaps && mCalledIn[mate.CarOfTeam] != mate.Stops + 1 && session.view.PitWall.Advise(mate).IsDue;

    private static bool CanBeCalled(RacingVehicle vehicle) => vehicle.vehicleData is { isRetired: false, isEliminated: false } data
        && !data.IsGoingToPit() && !vehicle.pathController.IsOnPitlanePath();

    private static ICarView? OwnView(SessionManager session, int car) => session.view.PlayersCars().FirstOrDefault(own => own.CarOfTeam == car);

    /// <summary>Whoever has been called in knows it, until there is nothing left of them. Where a stop doesn't pay any more, nobody asks for it.</summary>
    private void WatchTyreWear(SessionManager session, ICarView own)
    {
        var (left, car) = (own.TyreCondition, own.CarOfTeam);
        if (left > 0.1f || Clock.Time < mNextWearMessage[car] || left > 0 && mCalledIn[car] == own.Stops + 1) return;
        var source = left <= 0 ? Source.TyreWearProblemsZero : left <= 0.05f ? Source.TyreWearProblemsVeryLow : Source.TyreWearProblemsLow;
        (mCalledIn[car], mNextWearMessage[car]) = (own.Stops + 1, Clock.Time + WearMessageInterval);
        ExecuteMessage(source, car);
    }

    private static Source? TyreAdvice(Tread fitted, Tread needed) => (needed, fitted) switch
    {
        _ when needed == fitted => null,
        (Tread.HeavyTread, _) => Source.WrongTyresNeedWets,
        (Tread.LightTread, Tread.HeavyTread) => Source.WrongTyresNeedIntersFromWets,
        (Tread.LightTread, _) => Source.WrongTyresNeedInters,
        (_, Tread.LightTread) => Source.WrongTyresInters,
        (_, Tread.HeavyTread) => Source.WrongTyresWets,
        _ => null,
    };

    /// <summary>
    /// One of the two hears it: of those that reach the pits while it lasts, and need a stop before the end, the one whose tyres are older.
    /// Who has been called in this very moment needn't hear it twice.
    /// </summary>
    private void WatchFlag(SessionManager session)
    {
        var flag = session.flag;
        if (flag == mFlagCache) return;
        mFlagCache = flag;
        if (flag is not (SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar)) return;
        var (race, lane) = (session.view, session.view.PitLane);
        if (Game.instance.vehicleManager.GetPlayerVehicles().Where(CanBeCalled).Select(vehicle => OwnView(session, vehicle.carID)).OfType<ICarView>()
            .Where(own => lane.CostFor(own) < lane.UsualCost && own.Lap + own.LapProgress + own.TyreLaps < race.LapCount
                && Clock.Time + WearMessageInterval > mNextWearMessage[own.CarOfTeam])
            .MinBy(own => own.TyreCondition) is not { CarOfTeam: var car }) return;
        mCalledOnLap[car] = session.lap;
        mAsked = (car, Clock.Time + AnswerTakes);
        if (flag == SessionManager.Flag.SafetyCar) ExecuteMessage(Source.SafetyCarDilemma, car);
        if (flag == SessionManager.Flag.VirtualSafetyCar) ExecuteMessage(Source.VSCDilemma, car);
    }

    /// <summary>Two team-mates have changed places, and one of them was told to let the other by.</summary>
    private void WatchTeamOrders(RacingVehicle vehicle, ref bool swapped)
    {
        ref var cached = ref mStandingsPositionCache[vehicle.carID];
        if (cached == 0) cached = vehicle.mStandingsPosition;
        if (cached == vehicle.mStandingsPosition) return;

        if (Game.instance.vehicleManager.GetTeamMate(vehicle) is { } mate
            && mate.pathController.currentPathType == PathController.PathType.Track && vehicle.pathController.currentPathType == PathController.PathType.Track
            && Math.Abs(mate.mStandingsPosition - vehicle.mStandingsPosition) == 1)
        {
            var isAhead = vehicle.mStandingsPosition < mate.mStandingsPosition;
            swapped |= isAhead != cached < mStandingsPositionCache[mate.carID];
            var (letsBy, source) = isAhead ? (mate, Source.TeamOrdersTeammateOvertaken) : (vehicle, Source.TeamOrdersLetTeammateThrough);
            if (swapped && letsBy.vehicleData.teamOrders == (int)SessionStrategy.TeamOrders.AllowTeamMateThrough)
            {
                StringVariableParser.subject = mate.driver;
                ExecuteMessage(source, vehicle.carID);
            }
        }
        cached = vehicle.mStandingsPosition;
    }

    /// <summary>The same that the pit panel recommends.</summary>
    public static Tread GetRecommendedTyreTread(ICarView own) => TyreSet.GetTread(Game.instance.sessionManager.view.PitWall.Advise(own).Tyres);

    public static Category GetMessageCategory(Source source) => source switch
    {
        Source.WrongTyresWets or Source.WrongTyresNeedWets or Source.WrongTyresNeedInters or Source.WrongTyresNeedIntersFromWets => Category.Tyres,
        Source.TyreWearProblemsLow or Source.TyreWearProblemsVeryLow or Source.TyreWearProblemsZero => Category.Tyres,
        Source.CarConditionLow => Category.Condition,
        Source.LowOnFuel or Source.HighOnFuel or Source.FuelLowChangingMode => Category.Fuel,
        _ => Category.Generic,
    };

    private bool[] MessagesSent(int car) => car == 0 ? mMessageSentDriver1 : mMessageSentDriver2;

    /// <summary>On the first and the last lap the drivers are left alone; what would have been said then is never said.</summary>
    public void ExecuteMessage(Source source, int inCarID, string? words = null)
    {
        ref var sent = ref MessagesSent(inCarID)[(int)source];
        var wasSent = sent;
        sent = true;
        if (wasSent || mBlockMessages) return;
        var session = Game.instance.sessionManager;
        var isResult = source is Source.RaceEndP1 or Source.RaceEndPodium or Source.RaceEndBeatRival;
        if (!isResult && (session.lap < 2 || session.lap == session.lapCount)) return;
        OnNewRadioMessage?.Invoke(inCarID, GetMessageCategory(source), source, words ?? Localisation.Localise(ChooseWords(source)));
    }

    /// <summary>A call that comes behind the way into the pits.</summary>
    public void TellNextLap(int inCarID) =>
        OnNewRadioMessage?.Invoke(inCarID, Category.Generic, Source.PostPitStopQueuedCars, Localisation.Localise(Texts.RadioNextLap));

    /// <summary>Both cars often have the same news in the same moment; they should not tell it in the same words.</summary>
    private string ChooseWords(Source source)
    {
        var words = RaceTexts.Pick(entries[source]);
        if (mLastWords.TryGetValue(source, out var last) && words == last) words = Array.Find(entries[source], other => other != last) ?? words;
        return mLastWords[source] = words;
    }
}
