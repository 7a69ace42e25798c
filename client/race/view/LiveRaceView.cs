using SkiaSharp;

/// <summary>The race that the player takes part in.</summary>
public sealed class LiveRaceView(global::SessionManager session) : IRaceView
{
    private readonly Dictionary<global::RacingVehicle, ICarView> _cars = [];
    private readonly List<ICarView> _byNumber = [], _byPlace = [];

    private static global::VehicleManager Vehicles => Game.instance.vehicleManager;
    private global::SessionWeatherDetails Weather => session.eventDetails.weather;

    public string Circuit => session.eventDetails.circuit.Name;
    public SimVector3[] TrackLine => session.circuit is { } circuit ? [.. circuit.GetTrackPath().data.gates.Select(gate => gate.position)] : [];
    public int Lap => Math.Min(session.lap, LapCount);
    public int LapCount => session.lapCount;
    public float Progress => session.mNormalizedSessionTime;
    public float? Time => session.endCondition == global::SessionManager.EndCondition.Time ? session.time : null;
    public bool IsQualifying => session.sessionType == SessionDetails.SessionType.Qualifying;
    public RaceFlag Flag => (RaceFlag)session.flag;
    public float FlagProgress => session.flagDuration01;
    public RaceRules Rules => session.raceRules;
    public bool IsElectric => session.eventDetails.IsSpecialRace(Career.ChampionshipRulesetData.SpecialTypes.FormulaE);
    public ICarView? FastestLapCar => session.GetVehicleWithFastestLap() is { } car ? ViewOf(car) : null;
    public float FastestLapTime => FastestLapCar == null ? 0 : session.fastestLapTime;
    public float TrackWater => Weather.GetNormalizedTrackWater();
    public float GetTrackWaterAt(float progress) => Weather.GetNormalizedTrackWaterAtNormalizedTime(progress);
    public RainType GetRainAt(float progress) => Weather.GetRainAtNormalizedTime(progress);
    public CloudType GetCloudAt(float progress) => Weather.GetCloudAtNormalizedTime(progress);
    public int GetPoints(int position) => IsQuickRace ? 0 : session.GetPointsForPosition(position, GameMode, null);
    public int GetPrize(int position) => IsQuickRace ? 0 : session.GetExhibitionPrizeMoneyForPosition(position, GameMode);
    public int SponsorTarget => IsQuickRace ? 0 : session.target.position;
    public int RivalTeam => Game.instance.teamManager.GetRivalTeam()?.simTeamData?.teamID ?? -1;
    public System.Numerics.Vector3? AttackZone => session.circuit is { attackModeVisible: true } circuit ? circuit.attackModePosition : null;
    public System.Numerics.Vector3? SafetyCarAt => Vehicles.safetyVehicle is { speed: > 0, visualVehicle: { Node.Active: true } figure } ? figure.Node.Transform.Position : null;

    public int? GetLastSafePlace(int lap) => session.raceDirector.eliminationModeDirector.GetLastSafePlace(lap);

    public PitLaneView PitLane => session.circuit is { } circuit ? PitLaneView.Of(this, circuit.geometry) : default;
    public PitWall PitWall => field ??= new(this);

    private static GameModes GameMode => MultiplayerClient.instance.data.mGameMode;

    /// <summary>Whether this is a quick race, which brings neither points nor prizes.</summary>
    private static bool IsQuickRace => Game.instance.localSimManager.quickRace != null;

    public IReadOnlyList<ICarView> Cars => Fill(_byNumber, Vehicles.vehicles);

    /// <summary>All cars by their current place, because <c>SessionManager.standings</c> is updated only once a second.</summary>
    public IReadOnlyList<ICarView> Standings
    {
        get
        {
            Fill(_byPlace, System.Runtime.InteropServices.CollectionsMarshal.AsSpan(session.standings));
            _byPlace.RemoveAll(static car => car.IsHidden);
            _byPlace.Sort(static (a, b) => a.Position.CompareTo(b.Position));
            return _byPlace;
        }
    }

    private List<ICarView> Fill(List<ICarView> list, ReadOnlySpan<global::RacingVehicle> cars)
    {
        list.Clear();
        foreach (var car in cars) list.Add(ViewOf(car));
        return list;
    }

    /// <summary>The view of a car. It stays the same object for the whole race.</summary>
    private ICarView ViewOf(global::RacingVehicle car)
    {
        if (_cars.TryGetValue(car, out var known)) return known;
        if (_cars.Count >= Vehicles.vehicleCount) _cars.Clear();
        return _cars[car] = new Car(car);
    }

    private sealed class Car(global::RacingVehicle car) : ICarView, ICarOrders
    {
        private MultiplayerVehicleData Data => car.vehicleData;

        public int Number => car.id;
        public int TeamCarIndex => car.carID;
        public int Team => car.car.mTeam.teamID;
        /// <summary>Before the first championship the player hasn't been told the name of his team.</summary>
        public string TeamName => IsPlayers && Game.instance.player.playerChampionshipData.currentChampionshipID == Career.ChampionshipData.TutorialChampionship ? Localisation.Localise(Texts.OwnTeam)
            : GameUtility.TeamName(car.car.mTeam.name);
        public SKColor TeamColour => car.car.mTeam.GetTeamColor().carColor;
        public string FirstName => car.driver.firstName;
        public string LastName => car.driver.lastName;
        public IPerson Driver => car.driver;
        public string NameInRace => car.driver.nameInRace;
        public string ThreeLetters => car.driver.threeLetterLastName;
        public bool IsPlayers { get; } = car.driver.IsPlayersDriver();
        public bool IsHidden { get; } = TeamAppearance.IsHidden(car);
        public int Position => car.standingsPosition;
        public int Lap => Data.currentLap;
        /// <summary>0 between the grid and the start line: that stretch belongs to no lap.</summary>
        public float LapProgress => car.pathController.GetLapProgress01();
        public SimVector3 WorldPosition => car.position;
        public float Speed => car.speed;
        public float? GapToLeader => Data.hasCrossedStartLine ? Position > 1 ? Apart(car.timer.gapToLeader) : 0 : null;
        public float? GapToAhead => Data.hasCrossedStartLine && Position > 1 ? Apart(car.timer.gapToAhead) : null;
        /// <summary>Null if the car behind is out of the race: its time stands still.</summary>
        public float? GapToBehind => car.behind is { vehicleData: { isRetired: false, isEliminated: false, hasCrossedStartLine: true } } ? Apart(car.timer.gapToBehind) : null;

        /// <summary>
        /// The size of a gap in seconds, at least 0.1: until the gap is measured again, a car that was just passed would seem to be level.
        /// </summary>
        private static float Apart(float gap) => Math.Max(Math.Abs(gap), .1f);

        public int LapsBehindLeader => car.GetLapsBehindLeader();
        public float LastLapTime => Data.lastLapTime;
        public float FastestLapTime => Data.fastestLapTime == float.MaxValue ? 0 : Data.fastestLapTime;
        public int Stops => Data.stops;
        public IReadOnlyList<LapView> Laps => [.. car.timer.lapData.Select(lap => new LapView(lap.number, lap.time, lap.gapToLeader, lap.position))];
        public Compound Tyres => Data.tyreSet.mCompound;
        public float TyreCondition => Data.tyreSet.GetCondition();
        public float TyreLaps => IsPlayers ? TyreCondition / Math.Max(GetWearPerLap(DrivingStyle), .001f) : TyreCondition * Data.tyreSet.GetMaxDistanceBase() / LapLength;
        public float CarCondition => Data.carConditionNormalized;
        public float FuelLaps => Data.fuel.fuelLapCount;
        public float FuelLevel => Data.fuel.GetNormalisedFuelLevel();
        public float FuelDelta => Data.fuel.fuelLapDelta;
        public bool IsFuelLocked => Data.fuel.isFuelLocked;
        public EngineMode EngineMode => (EngineMode)Data.engineMode;
        public DrivingStyle DrivingStyle => (DrivingStyle)Data.drivingStyle;
        public bool LetsTeamMateBy => Data.teamOrders == (int)SessionStrategy.TeamOrders.AllowTeamMateThrough;
        public ERSController.Mode EnergyMode => Data.ERSMode;
        public float EnergyCharge => Data.ERSCharge01;
        public AttackModeController.Mode AttackMode => Data.attackMode;
        public float AttackModeCharge => Data.attackModeCharge01;
        public FanBoostController.Mode FanBoost => Data.fanBoostMode;
        public AIBehaviourStateManager.Behaviour Behaviour => Data.currentBehaviour;
        public bool IsOut => IsHidden || Data.isRetired || Data.isEliminated;
        public bool HasFinished => Data.hasSeenChequeredFlag;
        public bool IsInEliminationDanger => !IsOut && Game.instance.sessionManager.raceDirector.eliminationModeDirector.IsInEliminationDanger(car);
        public bool IsGoingToPit => Data.IsGoingToPit();
        public bool IsInPitLane => Data.IsInPitlaneArea();
        /// <summary>Judged by speed and position, because a match server only reports when the car drives off again.</summary>
        public bool IsBeingServiced => car.speed < 1 && car.pathController.IsAtBox();
        public bool IsPenalised => Data.currentStrategyStatus == SessionStrategy.Status.PitThruPenalty;
        public ICarOrders? Orders => IsPlayers ? this : null;
        public PortraitLook Portrait => field.Head != 0 || !IsPlayers ? field
            : field = DriverFaces.Of(Game.instance.player.team.GetCar(car.carID).driver!).Portrait;
        public System.Numerics.Vector3? PictureAt => car.visualVehicle is { Node.Active: true } figure ? figure.shownAt : null;
        public bool IsFollowed => App.IsActive() && car.visualVehicle is { } figure && App.instance.sessionCameraManager?.target == figure.Node;

        public void Follow()
        {
            // While the winner is shown, following another car would make the camera jump there and back.
            if (Game.instance.sessionManager.view.WinnerToSee() is { } winner && winner != this) return;
            if (App.IsActive() && car.visualVehicle != null) App.instance.sessionCameraManager?.SetTarget(car, true);
        }

        // ---- Orders ----

        private MultiplayerTargetVehicleData Plan => car.targetVehicleData;

        public IReadOnlyList<EngineMode> EngineModes { get; } =
            [.. Enum.GetValues<EngineMode>().Where(mode => mode < EngineMode.Count && car.enabledEngineModes?[(int)mode] == true)];

        public bool CanCancelPit => IsGoingToPit && !IsInPitLane && Game.instance.sessionManager.circuit is { } circuit
            && SessionStrategy.IsTimeToCancelPit(car.pathController.GetPreviousGate()?.id ?? 0, circuit.pitlaneEntryTrackPathID);

        public float LastPitCall => Game.instance.sessionManager.circuit?.geometry.lastPitCall01 ?? 1;

        public bool HasPassedPits => !IsInPitLane && Game.instance.sessionManager.circuit is { } circuit
            && (IsGoingToPit ? (car.pathController.GetPreviousGate()?.id ?? 0) >= circuit.pitlaneEntryTrackPathID : LapProgress >= LastPitCall);

        /// <summary>The portrait of the lead engineer; without one, that of the driver.</summary>
        public PortraitLook Engineer => field.Head != 0 ? field
            : field = Game.instance.headquarters.engineerManager.engineer is { } engineer && UICharacterPortraitBody.PlayersColours() is { } colours
            ? colours.On(PortraitCode.Read(engineer.profileData.PortraitData) with { Staff = true, Headset = true, Sponsors = true }) : Portrait;

        public Compound? OrderedTyres => Plan.changeTyres ? Plan.tyreCompound : null;
        public bool OrderedRepair => Plan.fixCarCondition;
        public int TankLaps => Data.fuel.fuelTankLapCountCapacityInt;

        /// <summary>
        /// If the player restarted his game while the car was on its way to the pits, the
        /// game no longer knows the ordered stop. It then assumes a stop for new tyres.
        /// </summary>
        public float PitTime => Data.totalPitTime > 0 ? Data.totalPitTime : ExpectPitTime(tyres: true, repair: false);

        /// <summary>A match server reports the time only for an ordered stop. Before that, the crew's usual time is used.</summary>
        public float ExpectPitTime(bool tyres, bool repair) => Game.instance.sessionManager.raceOrders?.ExpectPitTime(car.id, tyres, repair)
            ?? StopCost.Expect(_crewTime ??= Game.instance.player.team.raceTeam.GetPitTime(car.carID), tyres, repair, car.sessionTraits);

        private float? _crewTime;
        public (float Tyres, float Fuel, float Repair) PitSteps => (Data.tyrePitTime, Data.fuelPitTime, Data.repairTimeImpact);
        public float RepairedCondition => Data.GetCarConditionRepairedNormalized();

        public IReadOnlyList<Compound> TyreOffer => field ??= TyreSet.Offer;

        private static float LapLength => global::GameUtility.MilesToMeters(Game.instance.sessionManager.eventDetails.circuit.Length);

        public float GetTyreLaps(Compound compound) => FirstTyres.LapsOf(car.carID, compound);

        public float GetTyreTimeCost(Compound compound, float condition) => TyreSet.GetTimeCost(car.carID, compound, condition);

        private bool Has(RaceTraitShared.TraitBonus bonus) => car.sessionTraits?.GetBonusEnabled(bonus) == true;

        public IReadOnlyList<DrivingStyle> DrivingStyles => field ??=
        [
            Has(RaceTraitShared.TraitBonus.SUPER_ATTACK) ? DrivingStyle.SuperAttack : DrivingStyle.Attack, DrivingStyle.Neutral,
            Has(RaceTraitShared.TraitBonus.SUPER_CONSERVE) ? DrivingStyle.SuperConserve : DrivingStyle.Conserve,
        ];

        public float GetWearPerLap(DrivingStyle style) => MultiplayerVehicleData.GetTyreWearRate(style) / GetTyreLaps(Tyres);

        public float GetFuelPerLap(EngineMode mode) => Data.fuel.GetFuelBurnRate(mode);

        public IReadOnlyList<ERSController.Mode> EnergyModes => field ??= FindEnergyModes();
        /// <summary>All electric cars have both boosts.</summary>
        public bool HasAttackMode => HasFanBoost || Has(RaceTraitShared.TraitBonus.ATTACK_MODE);
        public bool HasFanBoost => Game.instance.sessionManager.eventDetails.IsSpecialRace(Career.ChampionshipRulesetData.SpecialTypes.FormulaE);

        public int? GatesToAttackZone
        {
            get
            {
                if (Game.instance.sessionManager is not { circuit: { } circuit } session || circuit.GetTrackPath().data is not { mAttackModeData: [var zone, ..] } track) return null;
                var way = zone.endGateID - (car.pathController.GetPreviousGate()?.id ?? 0);
                // The car's next gate has to lie within the zone.
                return way > 1 ? way : Lap + 1 < session.lapCount - LapsBehindLeader ? way + track.gates.Count : null;
            }
        }

        /// <summary>Some traits let the engine run as if the car were undamaged.</summary>
        public float GetRedZone(EngineMode mode) => Has(RaceTraitShared.TraitBonus.RED_ZONE) || Has(RaceTraitShared.TraitBonus.RED_ZONE_UNDER_ERS) && Data.IsInActiveERSMode()
            ? 0 : DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData(mode)?.redZone ?? 0;

        private global::Car Card => Game.instance.player.team.GetCar(car.driver.teamDriverID);

        public int Rating => Card.driver?.GetOverallStat() ?? 0;

        public IReadOnlyList<TraitView> Traits => field ??= FindTraits();
        public bool IsTraitActive(BaseTrait trait) => Game.instance.traitManager.IsTraitActive(trait.traitID, car);

        private List<TraitView> FindTraits()
        {
            List<TraitView> traits = [];
            List<BaseTrait> found = [];
            Card.driver?.GetAllTraits(found);
            traits.AddRange(found.Select(trait => new TraitView(TraitSource.Driver, trait)));
            if (Card.strategy is { } strategy && Game.instance.traitManager.GetTrait(strategy.traitID) is { } plan) traits.Add(new(TraitSource.Strategy, plan));
            found.Clear();
            Card.traits.GetEnabledEngineTraits(found);
            traits.AddRange(found.Select(trait => new TraitView(TraitSource.Engine, trait)));
            return traits;
        }

        private List<ERSController.Mode> FindEnergyModes()
        {
            var full = Has(RaceTraitShared.TraitBonus.FULL_ERS);
            List<ERSController.Mode> modes = [];
            if (full || Has(RaceTraitShared.TraitBonus.HYBRID_MODE)) modes.Add(ERSController.Mode.Hybrid);
            if (full || Has(RaceTraitShared.TraitBonus.POWER_MODE)) modes.Add(ERSController.Mode.Power);
            if (Has(RaceTraitShared.TraitBonus.BOOT_STRAP_POWER)) modes.Add(ERSController.Mode.BootstrapPower);
            if (Has(RaceTraitShared.TraitBonus.EXPERIMENTAL_HYBRID)) modes.Add(ERSController.Mode.ExperimentalHybrid);
            if (Has(RaceTraitShared.TraitBonus.DEFENCE_MODE)) modes.Add(ERSController.Mode.Defence);
            if (Has(RaceTraitShared.TraitBonus.PUSH_TO_PASS)) modes.Add(ERSController.Mode.PushToPass);

            // The first mode decides what the car does while no mode is ordered.
            if (modes.Count > 0) modes.Insert(0, modes[0] == ERSController.Mode.PushToPass ? ERSController.Mode.Off : ERSController.Mode.Harvest);
            return modes;
        }

        public void Pit(Compound? tyres, bool repair, float? fuelLaps)
        {
            Plan.UpdateToCurrentData();
            if (tyres is { } compound) Plan.SetPitTyres(compound);
            Plan.fixCarCondition = repair;
            Plan.targetFuelLaps = fuelLaps ?? Data.fuel.GetFuelLapsRemaining();
            var isTooLate = HasPassedPits;
            Plan.Order_PitVehicle();
            if (isTooLate) Game.instance.sessionManager.radioMessageManager.TellNextLap(car.carID);
        }

        public void CancelPit() => Plan.Order_CancelPit();

        public void Drive(EngineMode engine, DrivingStyle style, bool letTeamMateBy)
        {
            (Plan.engineMode, Plan.drivingStyle, Plan.teamOrders) = ((int)engine, (int)style,
                (int)(letTeamMateBy ? SessionStrategy.TeamOrders.AllowTeamMateThrough : SessionStrategy.TeamOrders.Race));
            Plan.Order_SetStrategy();
        }

        public void SetEnergyMode(ERSController.Mode mode) => Plan.Order_ChangeERSMode(mode);
        public void SetAttackMode(AttackModeController.Mode mode) => Plan.Order_ChangeAttackMode(mode);
        public void SetFanBoost(FanBoostController.Mode mode) => Plan.Order_ChangeFanBoostMode(mode);
    }
}
