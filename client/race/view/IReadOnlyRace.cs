using SkiaSharp;

/// <summary>
/// A race as displays read it, wherever it runs: on this machine, on a match server, or in a test. All values
/// are up to date whenever they are read. Displays can only change the race by giving orders to the player's cars.
/// </summary>
public interface IReadOnlyRace
{
    /// <summary>The text key of the circuit's name.</summary>
    string Circuit { get; }

    /// <summary>The racing line from above, beginning at the start.</summary>
    SimVector3[] RacingLinePoints { get; }

    /// <summary>The leader's lap, from 1; 0 before the start.</summary>
    int LeaderLap { get; }
    int LapCount { get; }

    /// <summary>How much of the race is over, from 0 to 1.</summary>
    float RaceProgress { get; }

    /// <summary>Seconds since the start if the session ends by time; null if laps are counted.</summary>
    float? Time => null;

    /// <summary>Whether this is qualifying, in which cars save neither fuel nor engine.</summary>
    bool IsQualifying => false;
    RaceFlag Flag { get; }

    /// <summary>
    /// Whether a safety car, real or virtual, is out. All cars are
    /// then equally slow, whatever their tyres and engine modes.
    /// </summary>
    bool IsUnderSafetyCar => Flag is RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar or RaceFlag.SafetyCarEnding;

    /// <summary>How much of the safety-car phase is over, from 0 to 1.</summary>
    float SafetyCarPhaseProgress { get; }
    RaceRules Rules { get; }

    /// <summary>Whether the cars are electric.</summary>
    bool HasElectricCars { get; }

    /// <summary>
    /// All cars by number, even those out of the race: 2t and 2t + 1 are the cars of team t.
    /// </summary>
    IReadOnlyList<ICarView> Cars { get; }

    /// <summary>All cars in the order of the standings.</summary>
    IReadOnlyList<ICarView> Standings { get; }

    /// <summary>The car that has driven the fastest lap; null before any car has completed a lap.</summary>
    ICarView? FastestLapCar { get; }
    float FastestLapTime { get; }

    float TrackWater { get; }

    /// <summary>How much water is expected on the track at a moment of the race, from 0 to 1.</summary>
    /// <param name="progress">The moment, from 0 (start) to 1 (finish).</param>
    float GetTrackWaterAtRaceProgress(float progress);

    RainType GetRainAtRaceProgress(float progress);
    CloudType GetCloudAtRaceProgress(float progress);

    /// <summary>The points for a finishing position in this kind of race.</summary>
    int GetPoints(int position);

    /// <summary>The prize money for a finishing position, in thousands; 0 where nothing is paid.</summary>
    int GetPrizeMoney(int position);

    /// <summary>The finishing position that the sponsor asks for; 0 without a sponsor.</summary>
    int SponsorTargetPlace { get; }

    /// <summary>The index of the player's rival team; -1 in races without a rival.</summary>
    int RivalTeamIndex { get; }

    /// <summary>
    /// The position of the zone where cars arm their attack mode; null if none of the player's cars has it.
    /// </summary>
    System.Numerics.Vector3? AttackZonePosition { get; }

    /// <summary>
    /// The last place that is safe from elimination at the end of a lap, counted from 0; null if nobody is eliminated.
    /// </summary>
    int? GetLastPlaceSafeFromElimination(int lap) => null;

    PitLaneTimeLoss PitLane { get; }

    /// <summary>The team's advice on when its cars should stop, and for which tyres.</summary>
    PitAdvisor PitAdvisor { get; }

    /// <summary>Null while the safety car is in its garage.</summary>
    System.Numerics.Vector3? SafetyCarPosition { get; }
}

/// <summary>A lap that a car has completed.</summary>
/// <param name="Time">0 until it is reported.</param>
public readonly record struct LapView(int Number, float Time, float GapToLeader, int Position);

public enum TraitSource { Driver, Strategy, Engine }

/// <summary>A trait that helps or hinders one of the player's cars, and where it comes from.</summary>
public sealed record TraitWithSource(TraitSource Source, BaseTrait Trait);

/// <summary>A car in a race, as displays read it.</summary>
public interface ICarView
{
    int Number { get; }

    /// <summary>The car's index in its team: 0 or 1.</summary>
    int TeamCarIndex { get; }
    int Team { get; }
    string TeamName { get; }
    SKColor TeamColour { get; }
    string FirstName { get; }
    string LastName { get; }

    /// <summary>The driver, for texts that mention him.</summary>
    IPerson Driver { get; }

    /// <summary>The last name; if a driver of another team shares it, his team is named as well.</summary>
    string NameInRace => LastName;
    string ThreeLetterName { get; }
    bool IsPlayerCar { get; }

    /// <summary>
    /// Whether the car is neither driven nor shown, like those of computer teams when friends race without them.
    /// </summary>
    bool IsHidden => false;

    int Position { get; }

    /// <summary>Laps completed.</summary>
    int CompletedLaps { get; }

    /// <summary>How far round the lap the car is, from 0 to 1.</summary>
    float LapProgress { get; }
    SimVector3 WorldPosition { get; }
    float Speed { get; }

    /// <summary>Seconds, never negative; null until the car has crossed the start line.</summary>
    float? GapToLeader { get; }

    /// <summary>In seconds; null for the leader, and before the car has crossed the start line.</summary>
    float? GapToCarAhead { get; }

    /// <summary>
    /// In seconds; null for the last car, and if the car behind is out of the race or hasn't crossed the start line.
    /// </summary>
    float? GapToCarBehind { get; }
    int LapsBehindLeader { get; }

    /// <summary>In seconds; 0 before the first lap is completed.</summary>
    float LastLapTime { get; }
    float FastestLapTime { get; }
    int PitStopCount { get; }
    IReadOnlyList<LapView> Laps { get; }

    Compound Tyres { get; }

    /// <summary>From 0 (worn out) to 1 (new).</summary>
    float TyreCondition { get; }

    /// <summary>How many more laps the tyres last; an estimate for other teams' cars.</summary>
    float TyreLapsLeft { get; }
    float CarCondition { get; }
    float FuelLapsLeft { get; }

    /// <summary>From 0 (empty) to 1 (full).</summary>
    float FuelLevel { get; }

    /// <summary>The fuel that will be left at the end of the race, in laps; negative if it won't last.</summary>
    float FuelDelta { get; }
    bool IsEngineModeLocked { get; }

    EngineMode EngineMode { get; }
    DrivingStyle DrivingStyle { get; }
    bool IsLettingTeamMateBy { get; }
    EnergyMode EnergyMode { get; }
    float StoredEnergyFraction { get; }
    AttackModeController.Mode AttackMode { get; }
    float AttackModeTimeLeftFraction { get; }
    FanBoostController.Mode FanBoostMode { get; }

    Behaviour Behaviour { get; }
    bool IsOutOfRace { get; }
    bool HasFinished { get; }

    /// <summary>Whether the car would be eliminated if the lap ended now.</summary>
    bool IsInEliminationDanger { get; }
    bool IsGoingToPit { get; }
    bool IsInPitLane { get; }

    /// <summary>Whether the car has to drive through the pit lane as a penalty.</summary>
    bool IsPenalised { get; }

    /// <summary>Whether the crew is working on the car.</summary>
    bool IsBeingServiced { get; }

    /// <summary>Takes the player's orders; null for other teams' cars.</summary>
    IDriverOrderReceiver? DriverOrderReceiver { get; }

    PortraitLook Portrait { get; }

    /// <summary>Whether the camera follows the car.</summary>
    bool IsFollowedByCamera { get; }
    void FollowWithCamera();

    /// <summary>The position at which the car is drawn; null if the car isn't drawn.</summary>
    System.Numerics.Vector3? DrawnPosition { get; }
}

/// <summary>The orders that the player can give to a car. The race may refuse one; then nothing changes.</summary>
public interface IDriverOrderReceiver
{
    /// <summary>Which engine modes the car has.</summary>
    IReadOnlyList<EngineMode> EngineModes { get; }

    /// <summary>
    /// Calls the car to the pits. Without new tyres, repair and fuel it only drives through the pit lane.
    /// </summary>
    void Pit(Compound? tyres, bool shouldRepair, float? fuelLaps);

    /// <summary>
    /// The point of the lap, from 0 to 1, after which a call to the pits comes too late for this lap.
    /// </summary>
    float MaxLapProgressForPitCall { get; }

    /// <summary>
    /// Whether the car has passed the pit entry. If it is called to the pits now, it comes in on the next lap.
    /// </summary>
    bool HasPassedPitEntry { get; }

    /// <summary>The portrait of the engineer who talks to the driver on the radio.</summary>
    PortraitLook Engineer { get; }

    /// <summary>Whether the stop can still be cancelled. Shortly before the pit lane it can't.</summary>
    bool CanCancelPitStop { get; }
    void CancelPit();

    /// <summary>The tyres ordered for the next stop; null if the car keeps its own.</summary>
    Compound? OrderedTyres { get; }
    bool IsRepairOrdered { get; }

    /// <summary>Laps of fuel that the tank holds.</summary>
    int MaxFuelLaps { get; }

    /// <summary>Seconds that the ordered stop will take.</summary>
    float PitTime { get; }

    /// <summary>Seconds that a pit stop for new tyres, a repair or both would take.</summary>
    float EstimatePitTime(bool shouldChangeTyres, bool shouldRepair);

    /// <summary>
    /// How many seconds the ordered stop takes for tyres, fuel and repairs, which are done one after the other.
    /// </summary>
    (float Tyres, float Fuel, float Repair) PitStepSeconds { get; }

    /// <summary>The compounds that the crew can fit, dry ones first.</summary>
    IReadOnlyList<Compound> AvailableCompounds { get; }

    /// <summary>How many laps a new set of this compound lasts.</summary>
    float GetTyreLifeInLaps(Compound compound);

    /// <summary>
    /// Seconds per lap that a car loses on a set of tyres in this condition, which is from 0 (worn out) to 1 (new).
    /// </summary>
    float GetTyreTimeLossPerLap(Compound compound, float condition);

    /// <summary>The condition that the car would have after a repair in the pits.</summary>
    float ConditionAfterRepair { get; }

    IReadOnlyList<DrivingStyle> DrivingStyles { get; }

    /// <summary>The wear that one lap in this driving style causes, as a share of a new set of tyres.</summary>
    float GetWearPerLap(DrivingStyle style);

    /// <summary>How many laps' worth of fuel one lap in this mode burns.</summary>
    float GetFuelPerLap(EngineMode mode);

    /// <summary>Empty for cars without energy recovery.</summary>
    IReadOnlyList<EnergyMode> EnergyModes { get; }
    bool IsEquippedWithAttackMode { get; }

    /// <summary>Whether the car has a fan boost, which can be used once per race.</summary>
    bool IsEquippedWithFanBoost { get; }

    /// <summary>
    /// How many gates (points along the lap) come before the end of the next attack-mode zone; null if no zone follows.
    /// </summary>
    int? WaypointCountToAttackZoneEnd { get; }

    /// <summary>The car condition below which this engine mode wears the car out faster.</summary>
    float GetMinSafeCarCondition(EngineMode mode);

    /// <summary>The driver's overall rating, as on the card.</summary>
    int DriverRating { get; }
    IReadOnlyList<TraitWithSource> Traits { get; }
    bool IsTraitActive(BaseTrait trait);

    void SetDrivingOrders(EngineMode engine, DrivingStyle style, bool shouldLetTeamMateBy);
    void SetEnergyMode(EnergyMode mode);
    void SetAttackMode(AttackModeController.Mode mode);
    void SetFanBoost(FanBoostController.Mode mode);
}
