namespace Career;

/// <summary>The name and description of a trait: an entry of "statsTraitsData.json" or "raceTraitsData.json".</summary>
public class TraitText
{
    public string ID = "";
    public string I = "", N = ""; // the icon, and the key of the name's text
    public int[]? C; // what an upgrade to this trait costs, as an amount of each material
    public int? UT; // the duration of an upgrade, in races
    public string D = "", CD = "", T = ""; // the keys of three texts: description, description on cards, tip
    public bool? NEG; // true for a trait that harms; otherwise null
    public bool ATS, ATW; // whether the trait affects tyre speed and tyre wear
    public int[]? CMPS; // the tyre compounds that the trait affects
}

public class TrackTraitText
{
    public string N = "", D = "", I = ""; // the keys of the name's and the description's text, and the icon
}

/// <summary>The bonuses and conditions of a stats trait, from the remote configuration ("StatsTraits").</summary>
public class StatsTraitBalanceData
{
    public int ID;
    /// <summary>The size of each bonus, by its name, such as 3 for "OV" (overtaking).</summary>
    public Dictionary<string, int> B = [];
    /// <summary>The engines with which the trait works; null for all.</summary>
    public int[]? EN;
    /// <summary>Whether the trait only works if both drivers have the same nationality.</summary>
    public bool SN;
    /// <summary>
    /// True for a trait that works only in the better car, false for one that works only in the other; null for both.
    /// </summary>
    public bool? BC;
    /// <summary>The duration of a temporary trait in minutes; null for permanent traits.</summary>
    public int? DUR;
}

/// <summary>The bonuses and conditions of a race trait in the simulation.</summary>
public class RaceTraitSharedLocal
{
    public int ID;
    public Dictionary<string, bool>? BonusesBools;
    public Dictionary<string, float>? BonusesVals;
    public Dictionary<string, bool>? ConditionsBools;
    public Dictionary<string, float>? ConditionsVals;
}

/// <summary>Converts trait IDs between numbers and the designers' notation: DS12 is 120012, MR3 is 310003.</summary>
public static class TraitIds
{
    public static int GetTraitIDFromDesignString(string text) =>
        text[0] switch { 'D' => 100000, 'E' => 200000, 'M' => 300000, _ => 0 }
        + text[1] switch { 'R' => 10000, 'S' => 20000, _ => 0 }
        + int.Parse(text.AsSpan(2));

    public static string GetDesignStringFromTraitID(int id) =>
        (id / 100000) switch { 1 => "D", 2 => "E", 3 => "M", _ => "" }
        + (id % 100000 / 10000) switch { 1 => "R", 2 => "S", _ => "" }
        + id % 10000;
}
