namespace Career;

public class Dilemma
{
    public enum Sender { Engineer, Media, Fan, BestDriver, WorstDriver }

    public int ID;
    public Sender sender;
    public string subject = "", text = "";
    public List<DilemmaOption> options = [];
    public List<DilemmaCriteria> criteria = [];
}

public class DilemmaOption { public string ID = ""; public int tweet; public DilemmaOutcome outcome = new(); }

public class DilemmaOutcome
{
    public int? MN, PT;
    public List<int>? Materials;
    public int? EngineerPerf, EngineerRel, EngineerPit, EngineerTrait, TempTrait, BothTempTrait, XPBoth;
}

public class DilemmaCriteria { public string criteria = ""; public int comparison, iValue; }

/// <summary>A dilemma and the item id of the driver it is about, empty when about nobody.</summary>
public class DilemmaToRun { public Dilemma Dilemma = new(); public string Subject = ""; }

public class SelectOutcomeData
{
    public int? Races;
    public bool? HasDilemma;
    public int? MN, PT;
    public HeadquartersData? HQ;
    public DevelopmentCurency? DC;
    /// <summary>By the driver card's instance id.</summary>
    public Dictionary<string, List<TemporaryTrait>>? Traits;
    /// <summary>By the driver card's item id.</summary>
    public Dictionary<string, int>? DriverXP;
}
