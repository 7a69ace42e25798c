/// <summary>Why the team missed its target: where its cars lost the time that they lacked, by the rules that they raced by.</summary>
public sealed class RaceReview(SessionManager session)
{
    public enum Reason { NoStop, LateStop, EarlyStop, NeedlessStop, WetTrack, DryTrack, Fuel, Caution, Car, Driver, Grid, Breakdown }

    /// <param name="Seconds">What it has cost; 0 for a car that broke down.</param>
    /// <param name="Stop">What a stop would have cost.</param>
    public readonly record struct Finding(Reason Reason, Driver Driver, int Seconds, int Stop, bool IsElectric = false);

    /// <summary>In seconds, by what can be seen of a car.</summary>
    private struct Losses
    {
        public float Way, WornOut, WornBeforeStop, WornAsTold, TooWet, TooDry, Fuel, HeldBack;
        public int Place, NeedlessStops;
        public bool IsNeedless, IsCalled, HasIgnoredCall;

        /// <summary>The last lap, counted from 1, on which a stop could be asked for: the pit wall wasn't for staying out all the way.</summary>
        public int ReasonableOn;

        /// <summary>What the pit wall would fit at the next stop, and whether the car drives on what it wanted.</summary>
        public Tread Told;
        public bool? IsAsTold;
    }

    /// <summary>A reason makes up this share of what was missing, and is worth so many seconds; less is chance.</summary>
    private const float Clear = 1 / 3f, WorthTelling = 2;

    /// <summary>So many races it takes to build a better car, or a better driver.</summary>
    private const int TimeToMend = 8;

    /// <summary>Whoever comes in with less comes for the crew, not for tyres.</summary>
    private const float NeedsRepair = .25f;

    /// <summary>Seconds between two places of the grid after a lap; more means a stop.</summary>
    private const float MostBetweenPlaces = .7f;

    private readonly Losses[] mLosses = new Losses[VehicleManager.GetMaxVehicleCount()];
    private readonly Dictionary<Reason, int> mToldAt = [];
    private int mReviews;

    public void OnSessionStart() => Array.Clear(mLosses);

    // ---- In the race ----

    public void OnUpdate()
    {
        if (!session.isSessionActive || session.hasSessionEnded) return;
        var (race, cars) = (session.view, session.view.Cars);
        var water = TreadCosts.On(race.TrackWater);
        // By number: whoever asks for the cars meanwhile fills this list anew.
        for (var i = 0; i < cars.Count; i++)
            if (cars[i] is { IsOut: false, HasFinished: false } car) Watch(race, car, ref mLosses[car.Number], water);
    }

    private static void Watch(IRaceView race, ICarView car, ref Losses lost, TreadCosts water)
    {
        lost.Place = car.Position;
        var tread = TyreSet.GetTread(car.Tyres);
        if (car.IsInPitLane)
        {
            lost.IsAsTold = car.IsPlayers && tread == lost.Told;
            if (lost.IsNeedless) lost.NeedlessStops++;
            // Whoever came as soon as he was called has done nothing wrong.
            lost.WornOut -= lost.WornAsTold;
            (lost.IsNeedless, lost.IsCalled, lost.HasIgnoredCall, lost.WornAsTold, lost.WornBeforeStop) = (false, false, false, 0, lost.WornOut);
        }
        else if (car.IsPlayers && race.Rules.IsRuleActive(RuleType.Pitting))
        {
            lost.IsAsTold ??= tread == TyreSet.GetTread(FirstTyres.Recommend(car.CarOfTeam));
            // At the way in the wall already thinks of the next lap.
            if (car.Orders!.HasPassedPits) lost.HasIgnoredCall = lost.IsCalled;
            else
            {
                var advice = race.PitWall.Advise(car);
                (lost.IsCalled, lost.Told) = (advice.IsDue, TyreSet.GetTread(advice.Tyres));
                if (!advice.CanWait || race.Flag != RaceFlag.Green || car.CarCondition <= NeedsRepair || race.Rules.IsRuleActive(RuleType.Refuelling)) lost.ReasonableOn = car.Lap + 1;
            }
            lost.IsNeedless = car.IsGoingToPit && lost.ReasonableOn != car.Lap + 1;
        }

        var way = car.Lap + car.LapProgress;
        var laps = way - lost.Way;
        lost.Way = way;
        // At the line the lap and the way round it change one after the other.
        if (laps is <= 0 or > .5f || race.IsHeldBack) return;
        var design = DesignData.instance.carPerformance;
        var worn = car.TyreCondition <= 0 ? laps * PitForecast.WornOutLap(car) : 0;
        lost.WornOut += worn;
        if (car.IsPlayers && !lost.HasIgnoredCall) lost.WornAsTold += worn;
        if (lost.IsAsTold != true || lost.HasIgnoredCall) (water.Best > tread ? ref lost.TooWet : ref lost.TooDry) += laps * water.LossOf(tread);
        var engine = laps * (1 - (design.fuel.engineModes.GetEngineModeData(car.EngineMode)?.performance ?? 1)) * design.fuel.maxEngineModeTimeCost;
        (car.IsFuelLocked ? ref lost.Fuel : ref lost.HeldBack) += engine;
        if (car.FuelLaps <= 0) lost.Fuel += laps * design.fuel.outOfFuelTimeCost;
        lost.HeldBack += laps * (1 - PaceOf(design.drivingStyle, car.DrivingStyle)) * design.drivingStyle.maxDrivingStyleTimeCost;
    }

    private static float PaceOf(DrivingStyleDesignData styles, DrivingStyle style) => style switch
    {
        DrivingStyle.SuperAttack => styles.superAttackPerformance,
        DrivingStyle.Attack => styles.attackPerformance,
        DrivingStyle.Conserve => styles.conservePerformance,
        DrivingStyle.SuperConserve => styles.superConservePerformance,
        _ => styles.neutralPerformance,
    };

    // ---- Afterwards ----

    /// <summary>The one thing without which a car would have come nearest to the target. None where it was reached, or nothing stands out.</summary>
    public Finding? Find()
    {
        var race = session.view;
        var places = race.Standings.ToList();
        var target = race.SponsorTarget > 0 ? race.SponsorTarget : PostRace.WorthCelebrating;
        if (places.Count <= target || places.Take(target).Any(car => car is { IsPlayers: true, IsOut: false })) return null;

        var own = places.FindAll(car => car.IsPlayers);
        if (own.Find(car => Broke(car) && (mLosses[car.Number].Place <= target || own.TrueForAll(Broke))) is { } broken) return new(Reason.Breakdown, VehicleOf(broken).driver, 0, 0);

        var (best, missing) = (default(Finding?), float.MaxValue);
        foreach (var car in own)
        {
            if (car.IsOut) continue;
            var gap = car.GapToLeader - places[target - 1].GapToLeader;
            var (reason, seconds) = Explain(race, car, places.GetRange(0, target)).MaxBy(cause => cause.Seconds);
            if (seconds < WorthTelling || seconds < gap * Clear || gap - seconds > missing) continue;
            (best, missing) = (new(reason, VehicleOf(car).driver, (int)MathF.Round(seconds), (int)MathF.Round(StopCost(race, car)), race.IsElectric), gap - seconds);
        }
        return best;

        static bool Broke(ICarView car) => car.Behaviour == Behaviour.Retired;
    }

    /// <summary>The same for the player: what takes longer to mend than until the next race is not said again for some races. Newcomers' races have their own lessons.</summary>
    public Finding? Tell()
    {
        mReviews++;
        if (Game.instance.localSimManager.isTrial || Find() is not { } found) return null;
        if (found.Reason is Reason.Car or Reason.Driver or Reason.Grid && mToldAt.TryGetValue(found.Reason, out var last) && mReviews - last < TimeToMend) return null;
        mToldAt[found.Reason] = mReviews;
        return found;
    }

    /// <summary>Seconds that a stop for tyres costs.</summary>
    private static float StopCost(IRaceView race, ICarView car) => race.PitLane.UsualCost + PitLaneView.WorkOn(car);

    private static global::RacingVehicle VehicleOf(ICarView car) => Game.instance.vehicleManager.GetVehicle(car.Number)!;

    /// <summary>What a car has lost to those who reached the target, each thing against the middle one of them.</summary>
    private IEnumerable<(Reason Reason, float Seconds)> Explain(IRaceView race, ICarView car, List<ICarView> ahead)
    {
        var lost = mLosses[car.Number];
        var (stop, moreStops) = (StopCost(race, car), car.Stops - Middle(other => other.Stops));
        var wornOut = lost.WornOut - Middle(other => mLosses[other.Number].WornOut);
        // Staying out is right as long as it costs less than the stop that it saves.
        if (moreStops >= 0 || wornOut - stop > WorthTelling) yield return (car.Stops == 0 ? Reason.NoStop : lost.WornBeforeStop > lost.WornOut / 2 ? Reason.LateStop : Reason.EarlyStop, wornOut);
        yield return (Reason.NeedlessStop, Math.Min(lost.NeedlessStops, moreStops) * stop);
        yield return (lost.TooWet > lost.TooDry ? Reason.WetTrack : Reason.DryTrack, lost.TooWet + lost.TooDry - Middle(other => mLosses[other.Number].TooWet + mLosses[other.Number].TooDry));
        // What a thirsty engine had won before counts against what it costs.
        var caution = lost.HeldBack - Middle(other => mLosses[other.Number].HeldBack);
        yield return (Reason.Fuel, lost.Fuel - Middle(other => mLosses[other.Number].Fuel) + Math.Min(0, caution));
        yield return (Reason.Caution, caution);

        // In a quick race the car is borrowed, and what others race with is known only where the race runs on this machine.
        if (!PostRace.HasStakes || session.raceOrders == null) yield break;
        var (design, own) = (DesignData.instance.carPerformance.driverPerformance, Truth(car));
        var slower = own.performance.estimatedBestLapTime - Middle(other => Truth(other).performance.estimatedBestLapTime);
        var weaker = SkillCost(own) - Middle(other => SkillCost(Truth(other)));

        // Who starts further back has a slower car, a driver who qualifies worse, or harder tyres: by their qualifying power.
        var byCar = Math.Max(0, Middle(other => Performance(Truth(other))) - Performance(own)) * 100;
        var byDriver = Math.Max(0, Middle(other => Truth(other).driver.stats.qualifying) - own.driver.stats.qualifying) * DriverRange;
        var byTyres = PowerMissedByTyres(car);
        var grid = Math.Max(0, StartOf(car) - Middle(other => StartOf(other))) * LostPerPlace(car) / Math.Max(1, byCar + byDriver + byTyres);
        // Nobody is sent to build what only opens in the next tier.
        if (Workshop.HasFasterParts(car.CarOfTeam)) yield return (Reason.Car, slower * car.Lap + byCar * grid);
        yield return (Reason.Driver, weaker * car.Lap + byDriver * grid);
        yield return (Reason.Grid, byTyres * grid);

        float Middle(Func<ICarView, float> of) => ahead.Select(of).Order().ElementAt(ahead.Count / 2);

        // On a lap, to the best driver there could be.
        float SkillCost(SimRacingVehicle vehicle) =>
            (1 - vehicle.driver.stats.overall) * design.maxOverallStatTimeCost + (1 - vehicle.driver.stats.race) * design.maxRaceStatTimeCost;
    }

    private static SimRacingVehicle Truth(ICarView car) => Game.instance.localSimManager.localSimulation.raceManager.vehicleManager.GetVehicle(car.Number)!;

    private static float Performance(SimRacingVehicle vehicle) =>
        vehicle.driver.GetTeam() is var team && vehicle.carID == 0 ? team.car1Stats.PERF01 : team.car2Stats.PERF01;

    private static float DriverRange => DesignData.instance.driverStatsData.maxStat - DesignData.instance.driverStatsData.minStat;

    private int StartOf(ICarView car) => session.eventResultsManager.GetQualifyingPosition(VehicleOf(car));

    /// <summary>What one place further back on the grid has cost this car, in seconds.</summary>
    private float LostPerPlace(ICarView car) =>
        car.Laps is [var first, ..] && StartOf(car) is > 1 and var start ? Math.Min(first.GapToLeader / (start - 1), MostBetweenPlaces) : 0;

    private float PowerMissedByTyres(ICarView car) => (TyreOption)session.eventResultsManager.GetTyreOptionChoice(car.CarOfTeam) is (TyreOption.Second or TyreOption.Third) and var option
        ? BoostOf(TyreOption.First) - BoostOf(option) : 0;

    private int BoostOf(TyreOption tyres) => session.GetTyreQualifyingBoost(TyreSet.GetTyreCompound(tyres));
}
