namespace Career;

/// <summary>Questions to the player, and his answers.</summary>
public interface IDilemmaFunctions
{
    DilemmaToRun Dilemmas_GetDilemma();
    DilemmaToRun? Dilemmas_GetTutorialDilemma();
    SelectOutcomeData Dilemmas_SelectOutcome(RequestDilemmaOutcome request);
    SelectOutcomeData Dilemmas_InterviewOutcome(RequestDilemmaOutcome request);
}

public class RequestDilemmaOutcome : RequestBase { public int outcome; public string? driverID; }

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
