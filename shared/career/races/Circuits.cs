namespace Career;

/// <summary>All circuits and their layouts: the asset "CircuitData".</summary>
public class CircuitDataAsset
{
    public List<CircuitEntry> Circuits = [];
    public List<PWFLayout> PWFLayoutsDictionary = [];
    public List<CircuitDataListAdapter> PWFCircuits = [];

    public CircuitEntry? Find(int circuit, int layout) =>
        Circuits.Find(c => c.CircuitEnum == circuit && c.Layout == layout);
}

/// <summary>A circuit layout, as used in race calendars. The client's Circuit class derives from it.</summary>
public class CircuitEntry
{
    public int ID;
    public string Name = "";
    public int Country = 211, CircuitEnum = (int)VLTShared.Circuit.ECircuit.Count, Layout;
    public float Length, LapTime;
    public int NumCorners;
    /// <summary>The compounds of the three tyres for dry tracks, the softest first.</summary>
    public int T1 = 10, T2 = 10, T3 = 10;
    public int Climate = 1, RainChance;
    public string Image = "", Outline = "", Scene = "", Trait = "", Bio = "", Tip = "";
    public bool PWFSelectable;
}

public class PWFLayout
{
    public int id;
    public List<int> layouts = [];
}

public class CircuitDataListAdapter
{
    public int circuit, layout;
    public bool selected, mysteryTrack;
    public int[] order = [];
}
