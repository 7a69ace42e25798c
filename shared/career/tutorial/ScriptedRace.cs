namespace Career;

/// <summary>
/// A race that always ends the same: every newcomer's first one. It was driven once by the simulation and cut into
/// stages; between them somebody explains what there is to see.
/// </summary>
public sealed class ScriptedRace
{
    public int Circuit, Layout, Laps;

    /// <summary>How many seconds of the race pass in a second on screen.</summary>
    public float Pace = 1;
    public List<ScriptedStage> Stages = [];
}

public sealed class ScriptedStage
{
    /// <summary>For people who read the file.</summary>
    public string Name = "";

    /// <summary>The car that the camera follows.</summary>
    public int Follow;

    /// <summary>One for each car, by its number.</summary>
    public List<ScriptedWay> Cars = [];
}

/// <summary>Where a car drives: points in metres, and how many metres a second it is shown to drive there.</summary>
public sealed class ScriptedWay
{
    public float[] X = [], Z = [], Speed = [];

    /// <summary>In the order of their points.</summary>
    public List<ScriptedMark> Marks = [];
}

/// <summary>What changes when a car reaches a point of its way. What isn't set goes on as it was.</summary>
public sealed class ScriptedMark
{
    public int Point;

    /// <summary>Fuel in laps, tyres and car in percent; they run evenly from one mark to the next.</summary>
    public float? Fuel, FuelDelta, Tyres, Condition;
    public int? Compound, EngineMode, DrivingStyle;

    /// <summary>The kind of road that begins here, numbered as in the simulation.</summary>
    public int? Path;

    /// <summary>Laps that the car has done.</summary>
    public int? Lap;

    /// <summary>Seconds for which the car stands.</summary>
    public float? Pause;

    /// <summary>What the crew does meanwhile.</summary>
    public ScriptedStop? Stop;
    public ScriptedStandings? Standings;
}

public sealed class ScriptedStop { public float Duration; public int Compound; }

public sealed class ScriptedStandings
{
    /// <summary>The place of every car, by its number; counted from 1.</summary>
    public int[] Places = [];

    public int Lap;

    /// <summary>How much of the race is over, 0 to 1.</summary>
    public float Time;
}
