using SkiaSharp;

/// <summary>The race that the player takes part in.</summary>
public sealed class LiveRaceView(global::SessionManager session) : IReadOnlyRace
{
    private readonly Dictionary<global::RacingVehicle, ICarView> _viewsByCar = [];
    private readonly List<ICarView> _carsByNumber = [], _carsByPlace = [];

    private static global::VehicleManager Vehicles => Game.instance.vehicleManager;
    private global::SessionWeatherDetails Weather => session.eventDetails.weather;

    public string Circuit => session.eventDetails.circuit.Name;
    public SimVector3[] RacingLinePoints => session.circuit is { } circuit
        ? [.. circuit.GetTrackPath().data.gates.Select(gate => gate.position)]
        : [];
    public int LeaderLap => Math.Min(session.lap, LapCount);
    public int LapCount => session.lapCount;
    public float RaceProgress => session.mNormalizedSessionTime;
    public float? Time => session.endCondition == global::SessionManager.EndCondition.Time ? session.time : null;
    public bool IsQualifying => session.sessionType == SessionDetails.SessionType.Qualifying;
    public RaceFlag Flag => (RaceFlag)session.flag;
    public float SafetyCarPhaseProgress => session.flagDuration01;
    public RaceRules Rules => session.raceRules;
    public bool HasElectricCars =>
        session.eventDetails.IsSpecialRace(Career.ChampionshipRulesetData.SpecialTypes.FormulaE);
    public ICarView? FastestLapCar => session.GetVehicleWithFastestLap() is { } car ? GetCarView(car) : null;
    public float FastestLapTime => FastestLapCar == null ? 0 : session.fastestLapTime;
    public float TrackWater => Weather.GetNormalizedTrackWater();

    public float GetTrackWaterAtRaceProgress(float progress) =>
        Weather.GetNormalizedTrackWaterAtNormalizedTime(progress);

    public RainType GetRainAtRaceProgress(float progress) => Weather.GetRainAtNormalizedTime(progress);
    public CloudType GetCloudAtRaceProgress(float progress) => Weather.GetCloudAtNormalizedTime(progress);
    public int GetPoints(int position) => IsQuickRace ? 0 : session.GetPointsForPosition(position, GameMode, null);

    public int GetPrizeMoney(int position) =>
        IsQuickRace ? 0 : session.GetExhibitionPrizeMoneyForPosition(position, GameMode);

    public int SponsorTargetPlace => session.target.position;
    public int RivalTeamIndex => Game.instance.teamManager.GetRivalTeam()?.simTeamData?.teamID ?? -1;
    public System.Numerics.Vector3? AttackZonePosition =>
        session.circuit is { attackModeVisible: true } circuit ? circuit.attackModePosition : null;
    public System.Numerics.Vector3? SafetyCarPosition =>
        Vehicles.safetyVehicle is { speed: > 0, visualVehicle: { Node.Active: true } visualCar }
            ? visualCar.Node.Transform.Position
            : null;

    public int? GetLastPlaceSafeFromElimination(int lap) =>
        session.raceDirector.eliminationModeDirector.GetLastPlaceSafeFromElimination(lap);

    public PitLaneTimeLoss PitLane => session.circuit is { } circuit
        ? PitLaneTimeLoss.Create(this, circuit.simulatedCircuit)
        : default;
    public PitAdvisor PitAdvisor => field ??= new(this);

    private static GameModes GameMode => MultiplayerClient.instance.data.mGameMode;

    /// <summary>Whether this is a quick race, which brings neither points nor prizes.</summary>
    private static bool IsQuickRace => Game.instance.localSimManager.quickRace != null;

    public IReadOnlyList<ICarView> Cars => Fill(_carsByNumber, Vehicles.vehicles);

    /// <summary>
    /// All visible cars in the order of their current places. They are sorted here,
    /// because <c>SessionManager.standings</c> is updated only once a second.
    /// </summary>
    public IReadOnlyList<ICarView> Standings
    {
        get
        {
            Fill(_carsByPlace, System.Runtime.InteropServices.CollectionsMarshal.AsSpan(session.standings));
            _carsByPlace.RemoveAll(static car => car.IsHidden);
            _carsByPlace.Sort(static (a, b) => a.Position.CompareTo(b.Position));
            return _carsByPlace;
        }
    }

    private List<ICarView> Fill(List<ICarView> list, ReadOnlySpan<global::RacingVehicle> cars)
    {
        list.Clear();
        foreach (var car in cars) list.Add(GetCarView(car));
        return list;
    }

    /// <summary>The view of a car. It stays the same object for the whole race.</summary>
    private ICarView GetCarView(global::RacingVehicle car)
    {
        if (_viewsByCar.TryGetValue(car, out var existingView)) return existingView;
        if (_viewsByCar.Count >= Vehicles.vehicleCount) _viewsByCar.Clear();
        return _viewsByCar[car] = new Car(car);
    }

    private sealed class Car(global::RacingVehicle car) : ICarView, IDriverOrderReceiver
    {
        private MultiplayerVehicleData Data => car.vehicleData;

        public int Number => car.id;
        public int TeamCarIndex => car.carID;
        public int Team => car.car.mTeam.teamID;
        /// <summary>
        /// The team's name. Until the first championship, the player's team
        /// is called "Your team", because he hasn't been told its name yet.
        /// </summary>
        public string TeamName => IsPlayerCar
            && Game.instance.player.playerChampionshipData.currentChampionshipID
            == Career.ChampionshipData.TutorialChampionshipID
                ? Localisation.Localise(Texts.OwnTeam)
                : GameUtility.TeamName(car.car.mTeam.name);
        public SKColor TeamColour => car.car.mTeam.GetTeamColor().carColor;
        public string FirstName => car.driver.firstName;
        public string LastName => car.driver.lastName;
        public IPerson Driver => car.driver;
        public string NameInRace => car.driver.nameInRace;
        public string ThreeLetterName => car.driver.threeLetterLastName;
        public bool IsPlayerCar { get; } = car.driver.IsPlayersDriver();
        public bool IsHidden { get; } = TeamBadgesAndColours.IsBotExcludedFromRace(car);
        public int Position => car.standingsPosition;
        public int CompletedLaps => Data.currentLap;
        /// <summary>
        /// How much of its lap the car has driven, from 0 to 1. It stays 0 between the grid and the start line, because
        /// that stretch belongs to no lap.
        /// </summary>
        public float LapProgress => car.pathController.GetLapProgress01();
        public SimVector3 WorldPosition => car.position;
        public float Speed => car.speed;
        public float? GapToLeader => !Data.hasCrossedStartLine ? null
            : Position > 1 ? GetDisplayedGapSeconds(car.timer.gapToLeader)
            : 0;
        public float? GapToCarAhead => Data.hasCrossedStartLine && Position > 1
            ? GetDisplayedGapSeconds(car.timer.gapToAhead)
            : null;
        /// <summary>
        /// The gap to the car behind, in seconds; null if that car is out of
        /// the race, because its time is no longer updated.
        /// </summary>
        public float? GapToCarBehind => car.behind is
            { vehicleData: { isRetired: false, isEliminated: false, hasCrossedStartLine: true } }
            ? GetDisplayedGapSeconds(car.timer.gapToBehind)
            : null;

        /// <summary>
        /// The size of a gap in seconds, at least 0.1. Right after a car has been passed, the measured
        /// gap can still be 0 or on the wrong side, and 0 would look as if the cars were level.
        /// </summary>
        private static float GetDisplayedGapSeconds(float gap) => Math.Max(Math.Abs(gap), .1f);

        public int LapsBehindLeader => car.GetLapsBehindLeader();
        public float LastLapTime => Data.lastLapTime;
        public float FastestLapTime => Data.fastestLapTime == float.MaxValue ? 0 : Data.fastestLapTime;
        public int PitStopCount => Data.stops;
        public IReadOnlyList<LapView> Laps =>
        [
            .. car.timer.lapData.Select(lap => new LapView(lap.number, lap.time, lap.gapToLeader, lap.position))
        ];
        public Compound Tyres => Data.tyreSet.mCompound;
        public float TyreCondition => Data.tyreSet.GetCondition();
        public float TyreLapsLeft => IsPlayerCar
            ? TyreCondition / Math.Max(GetWearPerLap(DrivingStyle), .001f)
            : TyreCondition * Data.tyreSet.GetMaxDistanceBase() / LapLengthInMetres;
        public float CarCondition => Data.carConditionNormalized;
        public float FuelLapsLeft => Data.fuel.fuelLapCount;
        public float FuelLevel => Data.fuel.GetNormalisedFuelLevel();
        public float FuelDelta => Data.fuel.fuelLapDelta;
        public bool IsEngineModeLocked => Data.fuel.isFuelLocked;
        public EngineMode EngineMode => (EngineMode)Data.engineMode;
        public DrivingStyle DrivingStyle => (DrivingStyle)Data.drivingStyle;
        public bool IsLettingTeamMateBy => Data.teamOrders == (int)SessionStrategy.TeamOrders.AllowTeamMateThrough;
        public ERSController.Mode EnergyMode => Data.ERSMode;
        public float StoredEnergyFraction => Data.ERSCharge01;
        public AttackModeController.Mode AttackMode => Data.attackMode;
        public float AttackModeTimeLeftFraction => Data.attackModeCharge01;
        public FanBoostController.Mode FanBoostMode => Data.fanBoostMode;
        public AIBehaviourStateManager.Behaviour Behaviour => Data.currentBehaviour;
        public bool IsOutOfRace => IsHidden || Data.isRetired || Data.isEliminated;
        public bool HasFinished => Data.hasSeenChequeredFlag;
        public bool IsInEliminationDanger => !IsOutOfRace
            && Game.instance.sessionManager.raceDirector.eliminationModeDirector.IsInEliminationDanger(car);
        public bool IsGoingToPit => Data.IsGoingToPit();
        public bool IsInPitLane => Data.IsInPitlaneArea();
        /// <summary>
        /// Whether the crew is working on the car. This is judged by the car's speed
        /// and position, because a match server only reports the end of the work.
        /// </summary>
        public bool IsBeingServiced => car.speed < 1 && car.pathController.IsAtPitBox();
        public bool IsPenalised => Data.currentStrategyStatus == SessionStrategy.Status.PitThruPenalty;
        public IDriverOrderReceiver? DriverOrderReceiver => IsPlayerCar ? this : null;
        public PortraitLook Portrait => field.Head != 0 || !IsPlayerCar
            ? field
            : field = DriverCardFactory.CreateCardData(Game.instance.player.team.GetCar(car.carID).driver!).Portrait;
        public System.Numerics.Vector3? DrawnPosition =>
            car.visualVehicle is { Node.Active: true } visualCar ? visualCar.modelPosition : null;
        public bool IsFollowedByCamera => App.IsActive() && car.visualVehicle is { } visualCar
            && App.instance.sessionCameraManager?.target == visualCar.Node;

        public void FollowWithCamera()
        {
            // While the winner is being shown, don't follow any other car. Otherwise the camera would jump to that car
            // and back to the winner.
            if (Game.instance.sessionManager.view.GetWinnerToShow() is { } winner && winner != this) return;
            if (App.IsActive() && car.visualVehicle != null) App.instance.sessionCameraManager?.SetTarget(car, true);
        }

        // ---- Orders ----

        private MultiplayerTargetVehicleData PendingOrders => car.targetVehicleData;

        public IReadOnlyList<EngineMode> EngineModes { get; } =
        [
            .. Enum.GetValues<EngineMode>()
                .Where(mode => mode < EngineMode.Count && car.enabledEngineModes?[(int)mode] == true)
        ];

        /// <summary>
        /// How much of a lap the car will be ahead of its place on screen when an order that is given
        /// now reaches it. 0 for a race on this machine. An online race is shown a little late, and
        /// an order takes a moment to arrive. Without this, the player could still press a button
        /// although the match server would find his order too late, and nothing would tell him.
        /// </summary>
        private float LapShareUntilOrderArrives => Game.instance.sessionManager.localRace != null
            ? 0
            : car.speed * DesignData.instance.sessionData.timeScale
            * (float)(FrequentStateController.DisplayDelaySeconds + SecondsUntilOrderArrives)
            / car.pathController.lapLength;

        /// <summary>The time that an order usually takes to the match server.</summary>
        private const double SecondsUntilOrderArrives = .1;

        public bool CanCancelPitStop => IsGoingToPit && !IsInPitLane
            && Game.instance.sessionManager.circuit is { } circuit
            && SessionStrategy.HasTimeToCancelPit((car.pathController.GetPreviousGate()?.id ?? 0)
                + (int)MathF.Ceiling(LapShareUntilOrderArrives * circuit.GetTrackPath().data.gates.Count),
                circuit.pitlaneEntryTrackPathID);

        public float MaxLapProgressForPitCall =>
            Game.instance.sessionManager.circuit?.simulatedCircuit.maxLapProgressForPitCall ?? 1;

        public bool HasPassedPitEntry => !IsInPitLane && Game.instance.sessionManager.circuit is { } circuit
            && (IsGoingToPit
                ? LapProgress > 0
                && (car.pathController.GetPreviousGate()?.id ?? 0) >= circuit.pitlaneEntryTrackPathID
                : LapProgress + LapShareUntilOrderArrives >= MaxLapProgressForPitCall);

        /// <summary>The portrait of the lead engineer; without one, that of the driver.</summary>
        public PortraitLook Engineer
        {
            get
            {
                if (field.Head != 0) return field;
                var engineer = Game.instance.headquarters.engineerManager.engineer;
                return field = engineer == null
                    ? Portrait
                    : UICharacterPortraitBody.PlayersStaffColours.On(
                        PortraitLookCodec.Decode(engineer.profileData.PortraitData) with
                        {
                            Staff = true, HasHeadset = true, HasSponsorsOnShirt = true
                        });
            }
        }

        public Compound? OrderedTyres => PendingOrders.changeTyres ? PendingOrders.tyreCompound : null;
        public bool IsRepairOrdered => PendingOrders.fixCarCondition;
        public int MaxFuelLaps => Data.fuel.fuelTankLapCountCapacityInt;

        /// <summary>
        /// Seconds that the ordered pit stop will take. If the player restarted the game while the car was on its way
        /// to the pits, the game no longer knows what work was ordered, and uses the time of a stop for new tyres.
        /// </summary>
        public float PitTime => Data.totalPitTime > 0
            ? Data.totalPitTime
            : EstimatePitTime(shouldChangeTyres: true, shouldRepair: false);

        /// <summary>
        /// Estimates how many seconds a pit stop would take. In an online race, the estimate is based on the crew's
        /// usual time, because a match server only reports the time of a stop that has been ordered.
        /// </summary>
        public float EstimatePitTime(bool shouldChangeTyres, bool shouldRepair) =>
            Game.instance.sessionManager.localRace?.EstimatePitTime(car.id, shouldChangeTyres, shouldRepair)
            ?? PitStopTimeCost.EstimateCrewWorkSeconds(
                _usualCrewWorkSeconds ??= Game.instance.player.team.carsAndBonuses.GetPitTime(car.carID),
                shouldChangeTyres, shouldRepair, car.sessionTraits);

        private float? _usualCrewWorkSeconds;
        public (float Tyres, float Fuel, float Repair) PitStepSeconds => Data.totalPitTime > 0
            ? (Data.tyrePitTime, Data.fuelPitTime, Data.repairTimeImpact)
            : (PitTime, 0, 0);
        public float ConditionAfterRepair => Data.GetCarConditionRepairedNormalized();

        public IReadOnlyList<Compound> AvailableCompounds => field ??= TyreSet.AvailableCompounds;

        private static float LapLengthInMetres =>
            global::GameUtility.MilesToMeters(Game.instance.sessionManager.eventDetails.circuit.Length);

        public float GetTyreLifeInLaps(Compound compound) => RaceTyrePlanner.GetTyreLifeInLaps(car.carID, compound);

        public float GetTyreTimeLossPerLap(Compound compound, float condition) =>
            TyreSet.GetTimeCost(car.carID, compound, condition);

        private bool HasTraitBonus(RaceTraitShared.TraitBonus bonus) =>
            car.sessionTraits?.GetBonusEnabled(bonus) == true;

        public IReadOnlyList<DrivingStyle> DrivingStyles => field ??=
        [
            HasTraitBonus(RaceTraitShared.TraitBonus.SUPER_ATTACK) ? DrivingStyle.SuperAttack : DrivingStyle.Attack,
            DrivingStyle.Neutral,
            HasTraitBonus(RaceTraitShared.TraitBonus.SUPER_CONSERVE)
                ? DrivingStyle.SuperConserve
                : DrivingStyle.Conserve,
        ];

        public float GetWearPerLap(DrivingStyle style) =>
            MultiplayerVehicleData.GetTyreWearRate(style) / GetTyreLifeInLaps(Tyres);

        public float GetFuelPerLap(EngineMode mode) => Data.fuel.GetFuelBurnRate(mode);

        public IReadOnlyList<ERSController.Mode> EnergyModes => field ??= FindEnergyModes();
        /// <summary>
        /// Whether the car has the attack mode: all electric cars do, others only with a certain trait.
        /// </summary>
        public bool IsEquippedWithAttackMode =>
            IsEquippedWithFanBoost || HasTraitBonus(RaceTraitShared.TraitBonus.ATTACK_MODE);
        public bool IsEquippedWithFanBoost =>
            Game.instance.sessionManager.eventDetails.IsSpecialRace(
                Career.ChampionshipRulesetData.SpecialTypes.FormulaE);

        public int? WaypointCountToAttackZoneEnd
        {
            get
            {
                if (Game.instance.sessionManager is not { circuit: { } circuit } session
                    || circuit.GetTrackPath().data is not { mAttackModeData: [var zone, ..] } track)
                    return null;
                var gatesToZoneEnd = zone.endGateID - (car.pathController.GetPreviousGate()?.id ?? 0);
                if (gatesToZoneEnd > 1) return gatesToZoneEnd;
                // If the car is about to leave the attack-mode zone or has already left it, count the gates to the end
                // of the zone on the next lap.
                return CompletedLaps + 1 < session.lapCount - LapsBehindLeader
                    ? gatesToZoneEnd + track.gates.Count
                    : null;
            }
        }

        /// <summary>
        /// The car condition below which this engine mode wears the car out faster;
        /// 0 if a trait protects the car from this additional wear.
        /// </summary>
        public float GetMinSafeCarCondition(EngineMode mode) => HasTraitBonus(RaceTraitShared.TraitBonus.RED_ZONE)
            || (HasTraitBonus(RaceTraitShared.TraitBonus.RED_ZONE_UNDER_ERS) && Data.IsInActiveERSMode())
                ? 0
                : DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData(mode)?.redZone ?? 0;

        private global::Car Card => Game.instance.player.team.GetCar(car.driver.teamDriverID);

        public int DriverRating => Card.driver?.GetOverallStat() ?? 0;

        public IReadOnlyList<TraitWithSource> Traits => field ??= FindTraits();
        public bool IsTraitActive(BaseTrait trait) => Game.instance.traitManager.IsTraitActive(trait.traitID, car);

        private List<TraitWithSource> FindTraits()
        {
            List<TraitWithSource> traits = [];
            List<BaseTrait> driverOrEngineTraits = [];
            Card.driver?.GetAllTraits(driverOrEngineTraits);
            traits.AddRange(driverOrEngineTraits.Select(trait => new TraitWithSource(TraitSource.Driver, trait)));
            if (Card.strategy is { } strategy && Game.instance.traitManager.GetTrait(strategy.traitID) is
                { } strategyTrait)
                traits.Add(new(TraitSource.Strategy, strategyTrait));
            driverOrEngineTraits.Clear();
            Card.traits.GetEnabledEngineTraits(driverOrEngineTraits);
            traits.AddRange(driverOrEngineTraits.Select(trait => new TraitWithSource(TraitSource.Engine, trait)));
            return traits;
        }

        private List<ERSController.Mode> FindEnergyModes()
        {
            var full = HasTraitBonus(RaceTraitShared.TraitBonus.FULL_ERS);
            List<ERSController.Mode> energyModes = [];
            if (full || HasTraitBonus(RaceTraitShared.TraitBonus.HYBRID_MODE))
                energyModes.Add(ERSController.Mode.Hybrid);
            if (full || HasTraitBonus(RaceTraitShared.TraitBonus.POWER_MODE)) energyModes.Add(ERSController.Mode.Power);
            if (HasTraitBonus(RaceTraitShared.TraitBonus.BOOT_STRAP_POWER))
                energyModes.Add(ERSController.Mode.BootstrapPower);
            if (HasTraitBonus(RaceTraitShared.TraitBonus.EXPERIMENTAL_HYBRID))
                energyModes.Add(ERSController.Mode.ExperimentalHybrid);
            if (HasTraitBonus(RaceTraitShared.TraitBonus.DEFENCE_MODE)) energyModes.Add(ERSController.Mode.Defence);
            if (HasTraitBonus(RaceTraitShared.TraitBonus.PUSH_TO_PASS)) energyModes.Add(ERSController.Mode.PushToPass);

            // Put the default mode first. The car uses it as long as the player has ordered no other mode.
            if (energyModes.Count > 0)
                energyModes.Insert(0,
                    energyModes[0] == ERSController.Mode.PushToPass
                        ? ERSController.Mode.Off
                        : ERSController.Mode.Harvest);
            return energyModes;
        }

        public void Pit(Compound? tyres, bool shouldRepair, float? fuelLaps)
        {
            PendingOrders.UpdateToCurrentData();
            if (tyres is { } compound) PendingOrders.SetPitTyres(compound);
            PendingOrders.fixCarCondition = shouldRepair;
            PendingOrders.targetFuelLaps = fuelLaps ?? Data.fuel.GetFuelLapsRemaining();
            var isAlreadyComingIn = IsGoingToPit;
            PendingOrders.Order_PitVehicle();
            if (!isAlreadyComingIn)
                Game.instance.sessionManager.radioMessageManager.OnPitStopOrdered(car.carID, LapProgress,
                    isTooLateForThisLap: LapProgress >= MaxLapProgressForPitCall);
        }

        public void CancelPit()
        {
            PendingOrders.Order_CancelPit();
            Game.instance.sessionManager.radioMessageManager.OnPitStopCancelled(car.carID);
        }

        public void SetDrivingOrders(EngineMode engine, DrivingStyle style, bool shouldLetTeamMateBy)
        {
            if (IsEngineModeLocked && engine != EngineMode)
            {
                engine = EngineMode;
                Game.instance.sessionManager.radioMessageManager.ReportRefusedEngineMode(car.carID);
            }
            PendingOrders.engineMode = (int)engine;
            PendingOrders.drivingStyle = (int)style;
            PendingOrders.teamOrders = (int)(shouldLetTeamMateBy
                ? SessionStrategy.TeamOrders.AllowTeamMateThrough
                : SessionStrategy.TeamOrders.Race);
            PendingOrders.Order_SetStrategy();
        }

        public void SetEnergyMode(ERSController.Mode mode) => PendingOrders.Order_ChangeERSMode(mode);
        public void SetAttackMode(AttackModeController.Mode mode) => PendingOrders.Order_ChangeAttackMode(mode);
        public void SetFanBoost(FanBoostController.Mode mode) => PendingOrders.Order_ChangeFanBoostMode(mode);
    }
}
