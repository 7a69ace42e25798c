/// <summary>
/// The team's advice on when its cars should change tyres, for buttons, displays and
/// radio. Most of them ask in every frame, so the advice is only worked out again when the
/// car has moved on or its situation has changed, and only replaced if it really differs.
/// </summary>
public sealed class PitAdvisor(IReadOnlyRace race)
{
    private const int AdviceUpdatesPerLap = 60;

    private readonly record struct CarSnapshot(
        ICarView Car,
        int DrivenDistanceBucket,
        Compound Tyres,
        DrivingStyle Style,
        RaceFlag Flag,
        bool HasPassedPitEntry,
        bool WouldWaitForCrew);

    private readonly (CarSnapshot Moment, PitAdvice Advice)[] _cachedAdvice = new (CarSnapshot, PitAdvice)[2];

    /// <param name="car">One of the player's cars.</param>
    public PitAdvice GetAdvice(ICarView car)
    {
        var now = new CarSnapshot(car, (int)((car.CompletedLaps + car.LapProgress) * AdviceUpdatesPerLap), car.Tyres,
            car.DrivingStyle, race.Flag, car.DriverOrderReceiver!.HasPassedPitEntry,
            PitForecast.GetSecondsWaitingForCrew(race, car) > 0);
        ref var cachedAdvice = ref _cachedAdvice[car.TeamCarIndex];
        if (cachedAdvice.Moment == now) return cachedAdvice.Advice;
        var previousAdvice = cachedAdvice.Moment.Car == car ? cachedAdvice.Advice : null;
        var advice = PitAdvice.Create(race, car, previousAdvice);
        cachedAdvice = (now, previousAdvice?.IsEquivalentTo(advice) == true ? previousAdvice : advice);
        return cachedAdvice.Advice;
    }
}

/// <summary>
/// Advice about the tyres of one of the player's cars: whether and when to change them, and for which ones.
/// </summary>
/// <param name="GainedSeconds">
/// Seconds gained by stopping at the next chance instead of later or never; negative if the stop can wait.
/// </param>
/// <param name="NextStopLap">The lap at whose end the car can stop next.</param>
/// <param name="PlanAfterStop">The tyre plan for the time after that stop.</param>
/// <param name="AlternativeLaterStop">
/// If the car doesn't stop then: the lap at whose end it stops
/// instead, and for which tyres; null if it doesn't stop again.
/// </param>
/// <param name="EliminationCostSeconds">
/// Seconds that were subtracted from <paramref name="GainedSeconds"/>
/// because the car could be eliminated after the stop.
/// </param>
public sealed record PitAdvice(
    float GainedSeconds,
    int NextStopLap,
    TyrePlan PlanAfterStop,
    (int Lap, Compound Tyres)? AlternativeLaterStop,
    float EliminationCostSeconds = 0)
{
    /// <summary>A driver who would lose more than this many seconds by stopping now is told to wait.</summary>
    private const float NoticeableLossSeconds = 2;

    /// <summary>Whether the car loses more time by driving on than by making a pit stop at the next chance.</summary>
    public bool IsStopDue => GainedSeconds > TyrePlan.MinSecondsGainedByStop;

    public bool ShouldPostponeStop => GainedSeconds < -NoticeableLossSeconds;

    /// <summary>Whether to stop now, although the car could be eliminated after that.</summary>
    public bool ShouldRiskElimination => IsStopDue && EliminationCostSeconds > 0;

    /// <summary>
    /// The number of seconds by which new advice must differ to replace the old one. Distance, wear and gaps are
    /// reported at different moments, so without this limit the advice would change back and forth.
    /// </summary>
    private const float NegligibleLossSeconds = .5f;

    /// <summary>Whether this advice can stay, because the new advice hardly differs from it.</summary>
    public bool IsEquivalentTo(PitAdvice newAdvice) => NextStopLap == newAdvice.NextStopLap
        && MathF.Abs(GainedSeconds - newAdvice.GainedSeconds) < NegligibleLossSeconds
        && newAdvice.PlanAfterStop.GetSecondsLostIfStartingOn(Tyres) < NegligibleLossSeconds;

    /// <summary>The tyres to fit if the car stops at the next chance.</summary>
    public Compound Tyres => PlanAfterStop.First;

    public bool NeedsOtherTread(ICarView car) => IsStopDue && TyreSet.GetTread(Tyres) != TyreSet.GetTread(car.Tyres);

    /// <summary>
    /// A driver is only warned that his tyres won't last to the finish if fewer than
    /// <see cref="MaxRaceLapsLeftForTyreWarning"/> laps are left, and if the tyres
    /// fail more than <see cref="MinTyreShortfallLaps"/> laps before the finish.
    /// </summary>
    private const float MaxRaceLapsLeftForTyreWarning = 2, MinTyreShortfallLaps = .05f;

    /// <summary>
    /// Whether the car won't stop again, although its tyres don't last to the finish in this driving style.
    /// </summary>
    public bool AreTyresTooWornToFinish(IReadOnlyRace race, ICarView car, DrivingStyle style)
    {
        var raceLapsLeft = race.LapCount - car.LapsBehindLeader - car.CompletedLaps - car.LapProgress;
        return AlternativeLaterStop == null && !IsStopDue && !car.IsGoingToPit
            && raceLapsLeft < MaxRaceLapsLeftForTyreWarning
            && car.TyreCondition / car.DriverOrderReceiver!.GetWearPerLap(style) < raceLapsLeft - MinTyreShortfallLaps;
    }

    /// <summary>The advice not to stop yet, as a sentence for the player.</summary>
    public string GetPostponeStopText()
    {
        if (AlternativeLaterStop is not { } laterPitStop) return Localisation.Localise(Texts.RadioStayToFlag);
        return Localisation.Format(Texts.RadioStayOut, laterPitStop.Lap, TyreSet.GetNameKey(laterPitStop.Tyres));
    }

    /// <summary>
    /// A sentence that tells the player on which lap the track will be wet or dry enough for the
    /// recommended tyres. If that is long after the stop, but they stay on to the finish, it says this
    /// instead: a late lap would sound like a reason to wait. Null if the tyres already suit the track,
    /// or if the leader is on his last lap.
    /// </summary>
    public string? DescribeWhenTyresSuitTrack(IReadOnlyRace race)
    {
        var tread = TyreSet.GetTread(Tyres);
        var bestCurrentTread = WrongTreadTimeLosses.On(race.TrackWater).Best;
        if (tread == bestCurrentTread || race.LeaderLap >= race.LapCount) return null;
        var firstSuitableLap = Enumerable.Range(race.LeaderLap + 1, race.LapCount - race.LeaderLap).MinBy(lap =>
            TyrePlan.SumTimeLossOverLaps(
                    raceLap => WrongTreadTimeLosses.On(race.GetTrackWaterAtRaceProgress(raceLap / race.LapCount)),
                    lap - 1, lap)
                .GetLossToBestTread(tread));
        var getsWetter = tread > bestCurrentTread;
        if (firstSuitableLap > NextStopLap + 1 && PlanAfterStop.IsFirstTyreSetForAllLaps)
            return Localisation.Format(getsWetter ? Texts.RadioGetsWetterToFlag : Texts.RadioGetsDrierToFlag,
                TyreSet.GetNameKey(Tyres));
        return Localisation.Format(getsWetter ? Texts.RadioGetsWetter : Texts.RadioGetsDrier, firstSuitableLap,
            TyreSet.GetNameKey(Tyres));
    }

    /// <summary>
    /// Seconds that a stop has to gain in addition if the car would be eliminated on the same lap, which no stop is
    /// worth, or on the next one. In test races, cars that followed this advice survived longer and won more points.
    /// </summary>
    private const float ImmediateEliminationCostSeconds = 100, LikelyEliminationCostSeconds = 10;

    /// <param name="previousAdvice">The car's last advice; null if it had none.</param>
    public static PitAdvice Create(IReadOnlyRace race, ICarView car, PitAdvice? previousAdvice)
    {
        var orders = car.DriverOrderReceiver!;
        var pitLaneTimeLoss = race.PitLane;
        var nextStop = new NextPitStop(race, car);
        // Assumes no more wear than in the neutral style: a driver who attacks can change to that
        // style, which costs some tenths of a second per lap, while a stop costs about ten seconds.
        var wearPerLap = Math.Min(orders.GetWearPerLap(car.DrivingStyle), orders.GetWearPerLap(DrivingStyle.Neutral));
        var crewWorkSeconds = orders.EstimatePitTime(shouldChangeTyres: true, shouldRepair: false);
        var plan = new TyrePlan(orders.AvailableCompounds, orders.GetTyreLifeInLaps, orders.GetTyreTimeLossPerLap,
            Math.Max(1, nextStop.LapsAfterStop), nextStop.GetTrackWaterAfter, pitLaneTimeLoss, crewWorkSeconds);
        // Never recommend a stop at the end of the last lap, after which there is nothing left to gain.
        if (nextStop.LapsAfterStop <= 0) return new(float.MinValue, nextStop.StopLap, plan, null);
        var tyreLifeInLaps = 1 / wearPerLap;
        var tyreLapsLeftAtNextStop = car.TyreCondition / wearPerLap - nextStop.DistanceInLaps;
        var stayOutResult = plan.ComputeStintWithFittedTyres(car.Tyres, tyreLifeInLaps, tyreLapsLeftAtNextStop);
        // Demand a higher gain for two kinds of stops. Before the last lap: in test races, three in four such
        // stops with a small gain lost time and a place. And on tyres that are hardly older than a lap:
        // players wouldn't trust a team that calls a car back right after its stop.
        var extraSecondsToGain =
            nextStop.LapsAfterStop == 1 || (car.PitStopCount > 0 && tyreLifeInLaps - tyreLapsLeftAtNextStop < 1.5f)
                ? TyrePlan.EarlyStopCostSeconds
                : 0;
        var eliminationCostSeconds = GetEliminationCostSeconds(race, car, nextStop.StopLap, crewWorkSeconds,
            previousAdvice?.EliminationCostSeconds ?? 0);
        var gainedSeconds = stayOutResult.Seconds - extraSecondsToGain - eliminationCostSeconds
            - pitLaneTimeLoss.GetPitLaneLossSeconds(car) - crewWorkSeconds
            - PitForecast.GetSecondsWaitingForCrew(race, car) - plan.GetSecondsToFinishFrom(0);
        return new(gainedSeconds, nextStop.StopLap, plan,
            stayOutResult.Laps < nextStop.LapsAfterStop
                ? (nextStop.StopLap + stayOutResult.Laps, plan.GetBestCompoundFrom(stayOutResult.Laps))
                : null, eliminationCostSeconds);
    }

    private static float GetEliminationCostSeconds(IReadOnlyRace race, ICarView car, int stopLap, float crewWorkSeconds,
        float previousCostSeconds)
    {
        // The pit boxes are before the finish line, so the car already loses places on the lap at whose end it stops.
        var lastSafePlaceOnStopLap = race.GetLastPlaceSafeFromElimination(stopLap - 1);
        var lastSafePlaceOnNextLap = race.GetLastPlaceSafeFromElimination(stopLap);
        if (lastSafePlaceOnStopLap == null && lastSafePlaceOnNextLap == null) return 0;
        var position = PitForecast.Create(race, car, crewWorkSeconds).Position;
        return IsInDanger(lastSafePlaceOnStopLap, ImmediateEliminationCostSeconds) ? ImmediateEliminationCostSeconds
            : IsInDanger(lastSafePlaceOnNextLap, LikelyEliminationCostSeconds) ? LikelyEliminationCostSeconds
            : 0;

        // The forecast place often changes by one and back. So that the advice doesn't
        // change with it, a danger is only over when there is a place to spare.
        bool IsInDanger(int? lastSafePlace, float costSeconds) =>
            position > lastSafePlace - (previousCostSeconds >= costSeconds ? 1 : 0);
    }
}
