/*
 * Hiring, rejecting and filling each address an applicant slot by number, and all four calls
 * answer with a HeadquartersResponse.
 */
namespace Career;

/// <summary>Server functions for race engineers: applicants and hiring.</summary>
public interface IEngineerHiringFunctions
{
    HeadquartersResponse Engineer_HireEngineer(RequestHireEngineer request);
    HeadquartersResponse Engineer_RejectEngineer(RequestRejectEngineer request);
    HeadquartersResponse Engineer_FillApplicantSlot(RequestFillApplicantSlot request);
    /// <summary>
    /// Without an argument, ServerRequestBuilder creates a plain RequestBase, whose constructor
    /// still fills in version, player and race.
    /// </summary>
    HeadquartersResponse Engineer_RenewEngineer();
}

public class RequestHireEngineer : RequestBase
{
    public int ApplicantSlot;
    public string? Applicant;
}

public class RequestRejectEngineer : RequestBase
{
    public int ApplicantSlot;
    public string? Applicant;
}

public class RequestFillApplicantSlot : RequestBase
{
    public int ApplicantSlot;
    public string EngineerCreationData = "";
}
