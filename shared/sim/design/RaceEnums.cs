namespace VLTShared;

// The numbers of these enumerations are used in the files of balancing
// values, in orders and in messages, so they must not change.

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
    /// <summary>
    /// The tyre compounds. Don't compare their numbers to find
    /// the softer one, because they aren't in order of softness.
    /// </summary>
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

        /// <summary>
        /// The tread of all-weather tyres. Only the display uses this value: in the simulation, these tyres are slicks.
        /// </summary>
        AllWeather = 3,
    }
}

public partial class SessionStrategy
{
    /// <summary>A tyre by its index among the compounds that the circuit offers.</summary>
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
