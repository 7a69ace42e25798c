/*
 * Adapts a headless race to the interfaces that the race display reads, so that the display needs
 * no game scene. The view answers for the whole session, and its nested Car objects answer for one
 * vehicle each and pass the player's orders on to the simulation. Values are read from the
 * simulation on demand, so they follow the race as it advances. Reads and orders that depend on
 * the race's context enter it first, through ReadFromSimulatedRace or In. The cars are created
 * once and share the view's followed car.
 */
using SkiaSharp;

/// <summary>
/// Gives the race display the data of a simulated race, so that
/// tests and developers can use it without running the game.
/// </summary>
/// <param name="drivers">
/// Returns the driver of the car with this number. If null, the drivers have numbers instead of names.
/// </param>
public sealed class SimulatedRaceView(
    HeadlessRace race,
    Func<int, (string First, string Last, PortraitLook Portrait)>? drivers = null) : IReadOnlyRace
{
    /// <summary>
    /// Built at the first read and then kept, because the cars hold state of their own, such as the
    /// last pit order, and are compared by reference for the camera. Other members use car.id as
    /// the index, so the vehicles must be in the order of their IDs, starting at 0. Traits is set
    /// by then, since initialisers run before anyone can read the cars.
    /// </summary>
    private Car[] _cars => field ??=
    [
        .. race.Race.vehicleManager.vehicles.ToArray().Select(car =>
            new Car(this, race, car, drivers?.Invoke(car.id) ?? ("Driver", $"{car.id + 1}", default))
            {
                // Gives energy modes and attack mode only to each team's second
                // car, so that the display can be seen with and without them.
                EnergyModes = car.carID == 0 ? [] : [EnergyMode.Harvest, EnergyMode.Hybrid, EnergyMode.Power],
                IsEquippedWithAttackMode = car.carID == 1,
                Traits = Traits,
            })
    ];

    /// <summary>The traits that the player's drivers, strategies and engines give the car.</summary>
    public IReadOnlyList<TraitWithSource> Traits { get; init; } = [];
    /// <summary>
    /// Shared by all cars of this view, so following one car ends the following of another. Null
    /// until FollowWithCamera is first called.
    /// </summary>
    private Car? _followedCar;

    private SimSessionManager Session => race.Session;
    private SimSessionWeatherDetails Weather => Session.currentSessionWeather;

    /// <summary>
    /// The circuit's number is padded to two digits, so circuit 7 ends in 07.
    /// </summary>
    public string Circuit => $"KRD_Circuits_100001{(int)Session.eventDetails.circuit.circuit:00}";
    public SimVector3[] RacingLinePoints =>
        [.. race.Race.circuitScene.GetTrackPath().data.gates.Select(gate => gate.position)];
    /// <summary>
    /// Capped so that the display never shows a lap beyond the race distance, such as 13 of 12.
    /// </summary>
    public int LeaderLap => Math.Min(Session.lap, LapCount);
    public int LapCount => Session.lapCount;
    public float RaceProgress => ReadFromSimulatedRace(() => Session.GetNormalizedSessionTime());
    public RaceFlag Flag => Session.flag;
    public float SafetyCarPhaseProgress => Session.raceDirector.safetyCarDirector.stateDuration01;
    public RaceRules Rules => Session.raceRules;
    public bool HasElectricCars { get; set; }
    public IReadOnlyList<ICarView> Cars => _cars;
    /// <summary>
    /// Translates the session's order into the view's own car objects, so that the same car is the
    /// same object in Cars and Standings.
    /// </summary>
    public IReadOnlyList<ICarView> Standings => [.. Session.standings.Select(car => _cars[car.id])];
    public ICarView? FastestLapCar => Session.fastestLapVehicle is { } car ? _cars[car.id] : null;
    /// <summary>
    /// 0 means that no fastest lap has been set yet.
    /// </summary>
    public float FastestLapTime => Session.fastestLap?.time ?? 0;
    public float TrackWater => Weather.GetNormalizedTrackWater();

    public float GetTrackWaterAtRaceProgress(float progress) =>
        Weather.GetNormalizedTrackWaterAtNormalizedTime(progress);

    public RainType GetRainAtRaceProgress(float progress) => Weather.GetRainAtNormalizedTime(progress);
    public CloudType GetCloudAtRaceProgress(float progress) => Weather.GetCloudAtNormalizedTime(progress);

    /// <summary>
    /// Positions count from 1, so third place reads index 2 and gets 15 points. Positions outside 1
    /// to 10 get none.
    /// </summary>
    public int GetPoints(int position) =>
        position is >= 1 and <= 10 ? new[] { 25, 18, 15, 12, 10, 8, 6, 4, 2, 1 }[position - 1] : 0;

    public int GetPrizeMoney(int position) => 0;
    public int SponsorTargetPlace => 5;
    public int RivalTeamIndex => 1;
    public System.Numerics.Vector3? AttackZonePosition => null;
    public System.Numerics.Vector3? SafetyCarPosition => null;
    /// <summary>
    /// Worked out again at each read, unlike PitAdvisor, which is created once and kept.
    /// </summary>
    public PitLaneTimeLoss PitLane => ReadFromSimulatedRace(() => PitLaneTimeLoss.Create(this, race.Race.circuitScene));
    public PitAdvisor PitAdvisor => field ??= new(this);

    /// <summary>
    /// The list is indexed by lap, and -1 marks a lap without a threshold. With the list [-1, 18],
    /// lap 0 gives null and lap 1 gives 18. A missing list or a lap outside it also gives null.
    /// </summary>
    public int? GetLastPlaceSafeFromElimination(int lap) =>
        Session.raceDirector.eliminationModeDirector.eliminationLapThreshold is { } safePlaceCounts
        && lap >= 0 && lap < safePlaceCounts.Count && safePlaceCounts[lap] != -1
            ? safePlaceCounts[lap]
            : null;

    /// <summary>
    /// Enters the race's context for the length of the read and leaves it even if the read throws.
    /// The result must be complete when readValue returns: a lazy query would run only after the
    /// context has been left.
    /// </summary>
    private T ReadFromSimulatedRace<T>(Func<T> readValue)
    {
        using (race.Context.Enter()) return readValue();
    }

    /// <summary>
    /// Shows one vehicle to the display and takes orders for it. Most properties pass through the
    /// vehicle's current state, while the details of the last pit order are remembered here.
    /// </summary>
    private sealed class Car(
        SimulatedRaceView view,
        HeadlessRace race,
        SimRacingVehicle car,
        (string First, string Last, PortraitLook Portrait) driver)
        : ICarView, IDriverOrderReceiver
    {
        /// <summary>
        /// Set from the reply to a pit order, and 0 before the first one.
        /// </summary>
        private float _pitStopDuration;

        public int Number => car.id;
        public int TeamCarIndex => car.carID;
        /// <summary>
        /// Two consecutive car numbers form a team: cars 0 and 1 are team 0, car 5 is in team 2.
        /// </summary>
        public int Team => car.id / 2;
        /// <summary>
        /// The remainder starts again at the first built-in team if the race has more teams than
        /// there are built-in ones.
        /// </summary>
        public string TeamName => Career.BuiltInTeams.All[Team % Career.BuiltInTeams.All.Length].Name;
        public SKColor TeamColour =>
            SKColor.Parse(Career.BuiltInTeams.All[Team % Career.BuiltInTeams.All.Length].PrimaryColour);
        public string FirstName => driver.First;
        public string LastName => driver.Last;
        /// <summary>
        /// Created once per car, so that each read returns the same person.
        /// </summary>
        public IPerson Driver { get; } = new Person
            { mLastName = driver.Last, mGender = driver.Portrait.Female ? Person.Gender.Female : Person.Gender.Male };
        /// <summary>
        /// Numbers start at 0 but the label at 1, so car 0 is D01.
        /// </summary>
        public string ThreeLetterName => $"D{Number + 1:00}";
        public bool IsPlayerCar => Team == 0;
        public int Position => car.standingsPosition;
        public int CompletedLaps => car.timer.lap;
        public float LapProgress =>
            In(() => car.pathController.GetDistanceAlongPath01(SimPathController.PathType.Track));
        public SimVector3 WorldPosition => car.transform.position;
        public float Speed => car.speed;
        public float? GapToLeader => car.timer.hasCrossedStartLine ? car.timer.gapToLeader : null;
        /// <summary>
        /// The leader has no car ahead, so the gap is null in first place as well as before the
        /// start line is crossed.
        /// </summary>
        public float? GapToCarAhead => car.timer.hasCrossedStartLine && Position > 1 ? car.timer.gapToAhead : null;
        /// <summary>
        /// Asks whether the car behind has crossed the line, because the gap means nothing before
        /// that. The last car has none behind and gives null.
        /// </summary>
        public float? GapToCarBehind => car.behind?.timer.hasCrossedStartLine == true ? car.timer.gapToBehind : null;
        public int LapsBehindLeader => In(car.GetLapsBehindLeader);
        public float LastLapTime => car.timer.GetPreviousLapData()?.time ?? 0;
        public float FastestLapTime => car.timer.GetFastestLapTime();
        public int PitStopCount => car.timer.stops;
        public IReadOnlyList<LapView> Laps =>
            [.. car.timer.lapData.Select((lap, i) => new LapView(i + 1, lap.time, 0, Position))];
        public Compound Tyres => car.setup.tyreSet.GetCompound();
        public float TyreCondition => car.setup.tyreSet.GetCondition();
        /// <summary>
        /// Dividing the remaining distance by the length of the track gives laps: 12,000 over a lap
        /// of 4,000 is 3.
        /// </summary>
        public float TyreLapsLeft => In(() =>
            car.setup.tyreSet.GetTyreDistanceIncludingEstimatedWearRate()
            / race.Race.circuitScene.GetTrackPath().data.length);
        public float CarCondition => car.performance.carCondition.carConditionNormalized;
        public float FuelLapsLeft => car.performance.fuel.GetFuelLapsRemainingFloat();
        public float FuelLevel => car.performance.fuel.GetNormalisedFuelLevel();
        public float FuelDelta => In(() => car.performance.fuel.GetTargetFuelLapDelta(1));
        public bool IsEngineModeLocked => car.performance.fuel.isEngineModeLocked;
        public EngineMode EngineMode => car.performance.fuel.engineMode;
        public DrivingStyle DrivingStyle => car.performance.drivingStyleMode;
        public bool IsLettingTeamMateBy => car.strategy.teamOrders == TeamOrders.AllowTeamMateThrough;
        public EnergyMode EnergyMode => car.ERSController.mode;
        public float StoredEnergyFraction => car.ERSController.GetCharge01();
        public AttackModeController.Mode AttackMode => car.attackModeController.mode;
        public float AttackModeTimeLeftFraction => In(car.attackModeController.GetCharge01);
        public FanBoostController.Mode FanBoostMode => car.fanBoostController.mode;
        public Behaviour Behaviour => car.behaviourManager.currentBehaviourType;
        public bool IsOutOfRace => car.behaviourManager.isOutOfRace;
        public bool HasFinished => car.timer.hasSeenChequeredFlag;
        public bool IsInEliminationDanger => false;
        public bool IsGoingToPit => car.strategy.IsGoingToPit();
        public bool IsInPitLane => car.pathController.IsOnPitlanePath();
        public bool IsPenalised => car.strategy.status == SessionStrategy.Status.PitThruPenalty;
        public bool IsBeingServiced => car.setup.state == SessionSetup.State.ChangingSetup;
        /// <summary>
        /// Only the cars of team 0 accept orders. For all others this is null, so callers must
        /// check it before giving one.
        /// </summary>
        public IDriverOrderReceiver? DriverOrderReceiver => IsPlayerCar ? this : null;
        public PortraitLook Portrait => driver.Portrait;
        public System.Numerics.Vector3? DrawnPosition => null;
        public bool IsFollowedByCamera => view._followedCar == this;
        public void FollowWithCamera() => view._followedCar = this;

        // ---- Orders ----

        public IReadOnlyList<EngineMode> EngineModes =>
        [
            .. Enum.GetValues<EngineMode>().Where(mode =>
                mode < EngineMode.Count && car.performance.fuel.isEngineModeUnlocked[(int)mode])
        ];

        /// <summary>
        /// A stop can be cancelled only while it is ordered, before the car is on the pit lane
        /// path, and while its last gate leaves enough time before the pit entry. Before the first
        /// gate, 0 is used as the gate's ID.
        /// </summary>
        public bool CanCancelPitStop => IsGoingToPit && !IsInPitLane
            && SessionStrategy.HasTimeToCancelPit(car.pathController.GetPreviousGate()?.id ?? 0,
                race.Race.circuitScene.pitlaneEntryTrackPathID);

        public float MaxLapProgressForPitCall => race.Race.circuitScene.maxLapProgressForPitCall;

        /// <summary>
        /// Gate IDs rise along the lap, so an ID at or after that of the pit entry means that the
        /// entry is behind the car. The result is false again once the car is on the pit lane path
        /// or starts a new lap.
        /// </summary>
        public bool HasPassedPitEntry => In(() => !car.pathController.IsOnPitlanePath()
            && (car.pathController.GetPreviousGate()?.id ?? 0) >= race.Race.circuitScene.pitlaneEntryTrackPathID);

        public PortraitLook Engineer => driver.Portrait with { Staff = true, HasHeadset = true };
        /// <summary>
        /// The compound of the last Pit call, or null if that call kept the tyres or there was
        /// none.
        /// </summary>
        public Compound? OrderedTyres { get; private set; }
        public bool IsRepairOrdered { get; private set; }
        /// <summary>
        /// The cast drops the fraction, so a tank for 5.8 laps allows 5.
        /// </summary>
        public int MaxFuelLaps => (int)car.performance.fuel.fuelTankLapCountCapacity;
        public float PitTime => _pitStopDuration;

        public float EstimatePitTime(bool shouldChangeTyres, bool shouldRepair) =>
            In(() => car.setup.EstimateCrewWorkTime(shouldChangeTyres, shouldRepair));

        public (float Tyres, float Fuel, float Repair) PitStepSeconds { get; private set; }
        /// <summary>
        /// A repair adds half of the full condition, up to 1: .3 becomes .8, and .7 becomes 1.
        /// </summary>
        public float ConditionAfterRepair => Math.Min(1, CarCondition + .5f);
        public IReadOnlyList<DrivingStyle> DrivingStyles { get; } =
            [DrivingStyle.Attack, DrivingStyle.Neutral, DrivingStyle.Conserve];
        public IReadOnlyList<EnergyMode> EnergyModes { get; init; } = [];
        public bool IsEquippedWithAttackMode { get; init; }
        public bool IsEquippedWithFanBoost { get; init; }
        public int? WaypointCountToAttackZoneEnd => 0;
        public int DriverRating => 72;
        public IReadOnlyList<TraitWithSource> Traits { get; init; } = [];
        public bool IsTraitActive(BaseTrait trait) => trait.isPositiveTrait;

        /// <summary>
        /// A mode without design data has no red zone, so 0 is returned and any condition counts as
        /// enough.
        /// </summary>
        public float GetMinSafeCarCondition(EngineMode mode) => In(() =>
            DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData(mode)?.redZone ?? 0);

        /// <summary>
        /// Follows the enum's order: the compound with value 0 lasts 6 laps, the one with value 2
        /// lasts 12.
        /// </summary>
        public float GetTyreLifeInLaps(Compound compound) => 6 + 3 * (int)compound;
        public float GetTyreTimeLossPerLap(Compound compound, float condition) => .3f * (int)compound;

        /// <summary>
        /// The share of the tyre used up in a lap. With a life of 12 laps, attacking costs about
        /// .108 per lap, neutral driving .083 and conserving .058.
        /// </summary>
        public float GetWearPerLap(DrivingStyle style) =>
            (style == DrivingStyle.Attack ? 1.3f : style == DrivingStyle.Neutral ? 1 : .7f) / GetTyreLifeInLaps(Tyres);

        public float GetFuelPerLap(EngineMode mode) => In(() =>
            DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData(mode)?.fuelBurnRate ?? 1);

        /// <summary>
        /// The circuit offers three dry options, and the two wet-weather compounds are always
        /// added. The casts go by number, so the values of both enums must agree. The type argument
        /// is spelt out because a collection expression has no type of its own.
        /// </summary>
        public IReadOnlyList<Compound> AvailableCompounds => In<IReadOnlyList<Compound>>(() =>
        {
            var offer = DesignData.instance.trackLayoutDesignData.TrackData.trackTyreCompoundOptions;
            return
            [
                (Compound)offer.firstTyreOption, (Compound)offer.secondTyreOption, (Compound)offer.thirdTyreOption,
                Compound.Intermediate, Compound.Wet
            ];
        });

        /// <summary>
        /// Null tyres or null fuelLaps mean that this part of the stop is left out. The reply's
        /// durations are kept for PitTime and PitStepSeconds, which therefore describe the last
        /// order.
        /// </summary>
        public void Pit(Compound? tyres, bool shouldRepair, float? fuelLaps)
        {
            OrderedTyres = tyres;
            IsRepairOrdered = shouldRepair;
            // The order needs a tyre option even when the tyres stay on, so the current compound
            // is passed along with false. GetTyreOption enters the context again inside this call,
            // so entering it must be possible while it is already held.
            var reply = In(() => car.strategy.OrderPitStop(tyres != null, GetTyreOption(tyres ?? Tyres), shouldRepair,
                fuelLaps != null, fuelLaps ?? 0));
            _pitStopDuration = reply.TotalSeconds;
            PitStepSeconds = (reply.TyreChangeSeconds, reply.RefuelSeconds, reply.RepairSeconds);
        }

        public void CancelPit() => In(car.strategy.OrderPitCancellation);

        /// <summary>
        /// The lambda returns true only because In expects a function with a result; the value is
        /// discarded. The same holds for the three setters below.
        /// </summary>
        public void SetDrivingOrders(EngineMode engine, DrivingStyle style, bool shouldLetTeamMateBy) => In(() =>
        {
            car.strategy.SetDriverOrders(engine, style,
                shouldLetTeamMateBy ? TeamOrders.AllowTeamMateThrough : TeamOrders.Race);
            return true;
        });

        public void SetEnergyMode(EnergyMode mode) => In(() =>
        {
            car.ERSController.SetERSMode(mode);
            return true;
        });

        public void SetAttackMode(AttackModeController.Mode mode) => In(() =>
        {
            car.attackModeController.SetMode(mode);
            return true;
        });

        public void SetFanBoost(FanBoostController.Mode mode) => In(() =>
        {
            car.fanBoostController.SetMode(mode);
            return true;
        });

        /// <summary>
        /// Looks the compound up among those offered at the current circuit under the session's
        /// rules, as an order takes an option and not a compound.
        /// </summary>
        private TyreOption GetTyreOption(Compound compound) =>
            In(() => OfferedTyreCompounds.GetForCurrentCircuit(race.Session.raceRules.tyreCompoundsAvailable)
                .FindTyreOptionWithCompound(compound));

        /// <summary>
        /// Does for a car what ReadFromSimulatedRace does for the view, and also carries out
        /// orders, so that these change the race within its own context.
        /// </summary>
        private T In<T>(Func<T> readValue)
        {
            using (race.Context.Enter()) return readValue();
        }
    }
}
