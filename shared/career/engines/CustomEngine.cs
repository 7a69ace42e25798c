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
    public int Perf, Rel, FE, MaxModes;
    public List<int> Modes = [];
    public List<int>? Modes1, Modes2;
    public List<int> Traits = [];
    public List<int?> TraitsActive = [];
    public CustomEngineUpgradeBuilding? Building;
    public List<CustomEngineUpgrade> Completed = [];
    public CustomEngineUpgrade? LastUpgrade;
}

public class CustomEngineUpgrade
{
    public int Col, Idx;
}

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

    public int ID, Perf, Rel, FE, MaxModes;
    public int[] Modes = [];
    public UpgradeSlot[][] Cols = [];
}

public class CustomEngineBonus
{
    public int ID;
    public int? Trait, Mode, Perf, Rel, FE, MN, PT;
    public int Staff, Time;
    public int[] DevItems = new int[9];
}
