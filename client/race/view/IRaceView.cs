using SkiaSharp;

/// <summary>
/// A race to look at, wherever it runs: on this machine, on a match server, or in a test. Everything is read when it is
/// asked for; nothing here changes the race but the orders of the player's cars.
/// </summary>
public interface IRaceView
{
    /// <summary>The text key of the circuit's name.</summary>
    string Circuit { get; }

    /// <summary>The racing line from above, beginning at the start.</summary>
    SimVector3[] TrackLine { get; }

    /// <summary>The leader's lap, from 1; 0 before the start.</summary>
    int Lap { get; }
    int LapCount { get; }

    /// <summary>0 at the start, 1 at the end.</summary>
    float Progress { get; }

    /// <summary>Seconds that it has gone on, where a time ends it; none where laps are counted.</summary>
    float? Time => null;

    /// <summary>Cars set times and spare neither fuel nor engine.</summary>
    bool IsQualifying => false;
    RaceFlag Flag { get; }

    /// <summary>Behind a safety car, real or virtual, all are equally slow, whatever they drive with.</summary>
    bool IsHeldBack => Flag is RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar or RaceFlag.SafetyCarEnding;

    /// <summary>How far a safety-car phase has come, 0 to 1.</summary>
    float FlagProgress { get; }
    RaceRules Rules { get; }

    /// <summary>Its cars run on a battery.</summary>
    bool IsElectric { get; }

    /// <summary>By number: car 2t and 2t + 1 belong to team t.</summary>
    IReadOnlyList<ICarView> Cars { get; }

    /// <summary>By place.</summary>
    IReadOnlyList<ICarView> Standings { get; }

    /// <summary>None before the first lap is done.</summary>
    ICarView? FastestLapCar { get; }
    float FastestLapTime { get; }

    float TrackWater { get; }
    float Rain { get; }

    /// <summary>Expected water on the track at a moment of the race, 0 to 1.</summary>
    float GetTrackWaterAt(float progress);
    RainType GetRainAt(float progress);
    CloudType GetCloudAt(float progress);

    /// <summary>What a place is worth at the flag.</summary>
    int GetPoints(int position);

    /// <summary>What a place pays in a race for money, in thousands.</summary>
    int GetPrize(int position);

    /// <summary>The place that the sponsor asks for; 0 where nobody does.</summary>
    int SponsorTarget { get; }

    /// <summary>The team that the player's has been matched with; -1 in races without one.</summary>
    int RivalTeam { get; }

    /// <summary>Where attack mode is armed, while any of the player's cars has it.</summary>
    System.Numerics.Vector3? AttackZone { get; }

    /// <summary>Whoever ends a lap, counted from 0, behind this place has to leave the race; none where everybody goes on.</summary>
    int? GetLastSafePlace(int lap) => null;

    PitLaneView PitLane { get; }

    /// <summary>Advises the player's cars.</summary>
    PitWall PitWall { get; }

    /// <summary>None while it stands in its garage.</summary>
    System.Numerics.Vector3? SafetyCarAt { get; }
}

/// <summary>A lap that a car has done.</summary>
/// <param name="Time">0 until it is told.</param>
public readonly record struct LapView(int Number, float Time, float GapToLeader, int Position);

public enum TraitSource { Driver, Strategy, Engine }

/// <summary>Something that helps or hinders one of the player's cars.</summary>
public sealed record TraitView(TraitSource Source, BaseTrait Trait);

/// <summary>A car in a race, as far as it can be seen from outside.</summary>
public interface ICarView
{
    int Number { get; }

    /// <summary>0 or 1 within the team.</summary>
    int CarOfTeam { get; }
    int Team { get; }
    string TeamName { get; }
    SKColor TeamColour { get; }
    string FirstName { get; }
    string LastName { get; }

    /// <summary>As sentences speak of whoever drives it.</summary>
    IPerson Driver { get; }

    /// <summary>The last name; where another team's driver has the same, his team is said too.</summary>
    string NameInRace => LastName;
    string ThreeLetters { get; }
    bool IsPlayers { get; }

    /// <summary>Nobody drives it and nobody sees it: friends race without computer teams.</summary>
    bool IsHidden => false;

    int Position { get; }

    /// <summary>Laps completed.</summary>
    int Lap { get; }

    /// <summary>0 to 1 round the lap.</summary>
    float LapProgress { get; }
    SimVector3 Place { get; }
    float Speed { get; }

    /// <summary>Seconds, not below 0; none before it has come over the line for the first time.</summary>
    float? GapToLeader { get; }

    /// <summary>None for the leader either.</summary>
    float? GapToAhead { get; }

    /// <summary>None for the last car either.</summary>
    float? GapToBehind { get; }
    int LapsBehindLeader { get; }

    /// <summary>0 before there is one.</summary>
    float LastLapTime { get; }
    float FastestLapTime { get; }
    int Stops { get; }
    IReadOnlyList<LapView> Laps { get; }

    Compound Tyres { get; }

    /// <summary>1 new, 0 worn out.</summary>
    float TyreCondition { get; }

    /// <summary>How far the set still goes, as well as that can be seen from outside.</summary>
    float TyreLaps { get; }
    float CarCondition { get; }
    float FuelLaps { get; }

    /// <summary>0 empty, 1 full.</summary>
    float FuelLevel { get; }

    /// <summary>Laps of fuel more, or less, than the rest of the race needs.</summary>
    float FuelDelta { get; }
    bool IsFuelLocked { get; }

    EngineMode EngineMode { get; }
    DrivingStyle DrivingStyle { get; }
    bool LetsTeamMateBy { get; }
    EnergyMode EnergyMode { get; }
    float EnergyCharge { get; }
    AttackModeController.Mode AttackMode { get; }
    float AttackModeCharge { get; }
    FanBoostController.Mode FanBoost { get; }

    Behaviour Behaviour { get; }
    bool IsOut { get; }
    bool HasFinished { get; }

    /// <summary>Would have to stop if the lap ended now, where the last ones do.</summary>
    bool IsInEliminationDanger { get; }
    bool IsGoingToPit { get; }
    bool IsInPitLane { get; }

    /// <summary>The stewards have sent it through the pit lane.</summary>
    bool IsPenalised { get; }

    /// <summary>The crew works on it.</summary>
    bool IsServed { get; }

    /// <summary>Takes the player's orders; none for the cars of others.</summary>
    ICarOrders? Orders { get; }

    PortraitLook Portrait { get; }

    /// <summary>The camera looks at it.</summary>
    bool IsFollowed { get; }
    void Follow();

    /// <summary>Where it stands in the picture; none without one.</summary>
    System.Numerics.Vector3? PictureAt { get; }
}

/// <summary>What the player can tell a car. The race may refuse; then nothing changes.</summary>
public interface ICarOrders
{
    /// <summary>Which engine modes the car has.</summary>
    IReadOnlyList<EngineMode> EngineModes { get; }

    /// <summary>Calls the car in. Without tyres, repair and fuel it only drives through.</summary>
    void Pit(Compound? tyres, bool repair, float? fuelLaps);

    /// <summary>From there on, as a share of the lap, a call comes too late for it.</summary>
    float LastPitCall { get; }

    /// <summary>The way in lies behind: a call counts for the next lap.</summary>
    bool HasPassedPits { get; }

    /// <summary>Who speaks to the car.</summary>
    PortraitLook Engineer { get; }

    /// <summary>Too late within the last gates before the pit lane.</summary>
    bool CanCancelPit { get; }
    void CancelPit();

    /// <summary>What the next stop brings; none when the tyres stay.</summary>
    Compound? OrderedTyres { get; }
    bool OrderedRepair { get; }

    /// <summary>Laps of fuel that the tank holds.</summary>
    int TankLaps { get; }

    /// <summary>Seconds that the ordered stop will take.</summary>
    float PitTime { get; }

    /// <summary>Seconds that a stop for this work would take.</summary>
    float ExpectPitTime(bool tyres, bool repair);

    /// <summary>Seconds of it for tyres, fuel and repair. They are worked on one after the other.</summary>
    (float Tyres, float Fuel, float Repair) PitSteps { get; }

    /// <summary>What the crew can fit, dry tyres first.</summary>
    IReadOnlyList<Compound> TyreOffer { get; }

    /// <summary>How many laps a new set lasts.</summary>
    float GetTyreLaps(Compound compound);

    /// <summary>Seconds a lap that a set costs of which so much is left, 0 to 1.</summary>
    float GetTyreTimeCost(Compound compound, float condition);

    /// <summary>The car's condition after the crew has mended it.</summary>
    float RepairedCondition { get; }

    IReadOnlyList<DrivingStyle> DrivingStyles { get; }

    /// <summary>Share of a new set that one lap in this style takes.</summary>
    float GetWearPerLap(DrivingStyle style);

    /// <summary>Laps' worth of fuel for one lap.</summary>
    float GetFuelPerLap(EngineMode mode);

    /// <summary>Empty for cars without a battery to play with.</summary>
    IReadOnlyList<EnergyMode> EnergyModes { get; }
    bool HasAttackMode { get; }

    /// <summary>Once in a race.</summary>
    bool HasFanBoost { get; }

    /// <summary>Gates between the car and the end of the zone where attack mode is armed; none when it comes past no other one.</summary>
    int? GatesToAttackZone { get; }

    /// <summary>Below this condition the car suffers in an engine mode.</summary>
    float GetRedZone(EngineMode mode);

    /// <summary>What the driver is worth, as on the card.</summary>
    int Rating { get; }
    IReadOnlyList<TraitView> Traits { get; }
    bool IsTraitActive(BaseTrait trait);

    void Drive(EngineMode engine, DrivingStyle style, bool letTeamMateBy);
    void SetEnergyMode(EnergyMode mode);
    void SetAttackMode(AttackModeController.Mode mode);
    void SetFanBoost(FanBoostController.Mode mode);
}
