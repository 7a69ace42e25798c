namespace VLTShared;

// The numbers of these members stand in design data, orders and messages: they stay as they are.

public enum EngineMode
{
    SuperOvertake = 0,
    Overtake = 1,
    Medium = 2,
    Low = 3,
    SuperLow = 4,
    High = 5,
    Durable = 6,
    SuperDurable = 7,
    Overcharge = 8,
    EcoMode = 9,
    Charge = 10,
    SuperCharge = 11,
    DurableOvertake = 12,
    ERSDiverter = 13,
    ERSDiverterLow = 14,
    Count = 15,
}

public enum DrivingStyle
{
    Attack = 0,
    Neutral = 1,
    Conserve = 2,
    SuperAttack = 3,
    SuperConserve = 4,
    Count = 5,
}

public partial class TyreSet
{
    /// <summary>The numbers do not follow softness.</summary>
    public enum Compound
    {
        UltraSoft = 0,
        SuperSoft = 1,
        Soft = 2,
        Medium = 3,
        Hard = 4,
        Intermediate = 5,
        Wet = 6,
        HyperSoft = 7,
        SuperHard = 8,
        AllWeather = 9,
        Count = 10,
    }

    public enum Tread
    {
        Slick = 0,
        LightTread = 1,
        HeavyTread = 2,

        /// <summary>Only shown: on water it counts as a slick.</summary>
        AllWeather = 3,
    }
}

public partial class SessionStrategy
{
    /// <summary>A tyre by its place in the circuit's offer.</summary>
    public enum TyreOption
    {
        AutoPick = 0,
        First = 1,
        Second = 2,
        Third = 3,
        Intermediates = 10,
        Wets = 11,
    }
}
