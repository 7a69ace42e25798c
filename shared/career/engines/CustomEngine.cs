namespace Career;

/// <summary>The custom engine that a player in the top series develops along a research tree.</summary>
public class CustomEngine
{
    public string Name = "";
    public int Mark, Colour1, Colour2;
    public List<int> Colours = [];
    public CustomEngineData Data = new();
}

public class CustomEngineData
{
    public int TournamentID, EngineID;
    public bool Seen;
    /// <summary>Performance, reliability, fuel efficiency, and the number of mode slots.</summary>
    public int Perf, Rel, FE, MaxModes;
    public List<int> Modes = [];
    public List<int>? Modes1, Modes2;
    public List<int> Traits = [];
    public List<int?> TraitsActive = [];
    public CustomEngineUpgradeBuilding? Building;
    public List<CustomEngineUpgrade> Completed = [];
    public CustomEngineUpgrade? LastUpgrade;
}

/// <summary>A completed step of the research tree, by its column and its place in the column, both from 0.</summary>
public class CustomEngineUpgrade
{
    public int Col, Idx;
}

/// <summary>The research step in progress, by its column and its place in the column, both from 0.</summary>
public class CustomEngineUpgradeBuilding
{
    public int Col, Idx, Staff;
    public long EndTime;
}

public class CustomEngineTechTree
{
    public class UpgradeSlot
    {
        public int ID, SlotId;
    }

    /// <summary>
    /// The tree's ID, then the new engine's performance, reliability, fuel efficiency and number of mode slots.
    /// </summary>
    public int ID, Perf, Rel, FE, MaxModes;
    public int[] Modes = [];
    public UpgradeSlot[][] Cols = [];
}

/// <summary>
/// What a research step adds to the engine: a trait, a mode, performance, reliability or fuel efficiency (FE). It costs
/// money (MN), tokens (PT) and materials, and keeps staff busy for some minutes.
/// </summary>
public class CustomEngineBonus
{
    public int ID;
    public int? Trait, Mode, Perf, Rel, FE, MN, PT;
    public int Staff, Time;
    public int[] DevItems = new int[9];
}
