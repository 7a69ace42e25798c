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
