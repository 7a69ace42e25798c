namespace Career;

/// <summary>
/// The scripted first race of a new player, which always has the same result. It was recorded from
/// the simulation and divided into stages, between which the game explains what the player sees.
/// </summary>
public sealed class ScriptedRace
{
    public int Circuit, Layout, Laps;

    /// <summary>How many seconds of the race pass per second on screen.</summary>
    public float Pace = 1;
    public List<ScriptedRacePhase> Stages = [];
}

public sealed class ScriptedRacePhase
{
    /// <summary>The stage's name. Only for people who read the file.</summary>
    public string Name = "";

    /// <summary>The number of the car that the camera follows.</summary>
    public int Follow;

    /// <summary>The recorded path of each car, indexed by the car's number.</summary>
    public List<ScriptedCarPath> Cars = [];
}

/// <summary>
/// A car's recorded path: its points in metres, and the car's speed on screen at each point in metres per second.
/// </summary>
public sealed class ScriptedCarPath
{
    public float[] X = [], Z = [], Speed = [];

    /// <summary>
    /// The changes to the car's state along the path, sorted by <see cref="ScriptedCarStateChange.Point"/>.
    /// </summary>
    public List<ScriptedCarStateChange> Marks = [];
}

/// <summary>Changes to a car's state at a point of its path. A value that is null stays unchanged.</summary>
public sealed class ScriptedCarStateChange
{
    public int Point;

    /// <summary>
    /// <c>Fuel</c> is the fuel in the car, and <c>FuelDelta</c> the fuel that will be left at
    /// the end of the race, both in laps. <c>Tyres</c> and <c>Condition</c> are the condition of
    /// the tyres and of the car, in per cent. Between two changes, the values are interpolated.
    /// </summary>
    public float? Fuel, FuelDelta, Tyres, Condition;
    public int? Compound, EngineMode, DrivingStyle;

    /// <summary>
    /// The part of the circuit that begins here, such as track or pit lane:
    /// the number of a <see cref="VLTShared.PathController.PathType"/>.
    /// </summary>
    public int? Path;

    /// <summary>How many laps the car has completed.</summary>
    public int? Lap;

    /// <summary>For how many seconds the car stops at this point of its path.</summary>
    public float? Pause;

    /// <summary>The crew's work while the car stands at its pit box.</summary>
    public ScriptedPitStop? Stop;
    public ScriptedStandings? Standings;
}

public sealed class ScriptedPitStop
{
    public float Duration;
    public int Compound;
}

public sealed class ScriptedStandings
{
    /// <summary>The place of each car at this moment of the race, from 1. The index is the car's ID.</summary>
    public int[] Places = [];

    public int Lap;

    /// <summary>How much of the race is over, from 0 at the start to 1 at the end.</summary>
    public float Time;
}
