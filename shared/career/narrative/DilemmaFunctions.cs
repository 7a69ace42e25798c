namespace Career;

/// <summary>Server functions for dilemmas: questions to the player whose answers have effects.</summary>
public interface IDilemmaFunctions
{
    DilemmaToRun Dilemmas_GetDilemma();
    DilemmaToRun? Dilemmas_GetTutorialDilemma();
    SelectOutcomeData Dilemmas_SelectOutcome(RequestDilemmaOutcome request);
    SelectOutcomeData Dilemmas_InterviewOutcome(RequestDilemmaOutcome request);
}

public class RequestDilemmaOutcome : RequestBase
{
    public int outcome;
    public string? driverID;
}

/// <summary>A dilemma, and the item ID of the driver whom it concerns; empty if it concerns none.</summary>
public class DilemmaToRun
{
    public Dilemma Dilemma = new();
    public string Subject = "";
}

public class SelectOutcomeData
{
    public int? Races;
    public bool? HasDilemma;
    /// <summary>The player's new balances of money and tokens.</summary>
    public int? MN, PT;
    /// <summary>The headquarters.</summary>
    public HeadquartersData? HQ;
    /// <summary>The player's materials.</summary>
    public DevelopmentCurency? DC;
    /// <summary>The drivers' new temporary traits, by the instance ID of the driver card.</summary>
    public Dictionary<string, List<TemporaryTrait>>? Traits;
    /// <summary>The drivers' total experience after the answer, by the item ID of the driver card.</summary>
    public Dictionary<string, int>? DriverXP;
}
