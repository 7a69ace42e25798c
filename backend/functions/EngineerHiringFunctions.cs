using Career;

namespace Backend;

/// <summary>The server functions for race engineers: applicants and contracts.</summary>
public sealed class EngineerHiringFunctions(ServerFunctionCall call) : IEngineerHiringFunctions
{
    /// <param name="name">
    /// The name of the applicant whom the player has chosen; another
    /// one may be in the slot by now. Null to find any applicant.
    /// </param>
    /// <returns>
    /// The applicant in this slot; null if it is empty or holds another applicant than the given one.
    /// </returns>
    private Engineer? FindApplicant(int slot, string? name = null)
    {
        var headquarters = call.Headquarters;
        // Add empty slots if a factory project has provided more of them since these applicants came.
        if (headquarters.Applicants.Length < call.Content.Engineers.GetApplicantSlotCount(call.HeadquartersBonuses))
            Array.Resize(ref headquarters.Applicants,
                call.Content.Engineers.GetApplicantSlotCount(call.HeadquartersBonuses));
        if (slot < 0 || slot >= headquarters.Applicants.Length)
            throw new RefusedException("There is no such applicant.");
        return headquarters.Applicants[slot] is { } applicant && (name == null || applicant.profileData.Name == name)
            ? applicant
            : null;
    }

    public HeadquartersResponse Engineer_HireEngineer(RequestHireEngineer request)
    {
        if (FindApplicant(request.ApplicantSlot, request.Applicant) is not { } applicant)
            return FactoryRules.CreateReply(call);
        FactoryRules.CheckFactoryUnlocked(call);
        call.Player.Pay(CurrencyType.Money, applicant.signOnFee);
        call.Headquarters.Engineer = applicant;
        applicant.contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount();
        call.Headquarters.Applicants[request.ApplicantSlot] = null;
        FactoryRules.RecalculateHeadquartersBonuses(call);
        return FactoryRules.CreateReply(call);
    }

    public HeadquartersResponse Engineer_RejectEngineer(RequestRejectEngineer request)
    {
        if (FindApplicant(request.ApplicantSlot, request.Applicant) != null)
            call.Headquarters.Applicants[request.ApplicantSlot] = null;
        return FactoryRules.CreateReply(call, money: false);
    }

    public HeadquartersResponse Engineer_FillApplicantSlot(RequestFillApplicantSlot request)
    {
        if (FindApplicant(request.ApplicantSlot) != null) return FactoryRules.CreateReply(call);
        call.Player.Pay(CurrencyType.Money, call.Content.Engineers.applicantFillCost);
        call.Headquarters.Applicants[request.ApplicantSlot] = EngineerApplicants.CreateApplicant(call,
            EngineerApplicants.CorrectProfile(RequestReader.Read<EngineerCreationData>(request.EngineerCreationData)));
        return FactoryRules.CreateReply(call);
    }

    public HeadquartersResponse Engineer_RenewEngineer()
    {
        var engineer = call.Headquarters.Engineer ?? throw new RefusedException("You have no race engineer.");
        if (engineer.contractRaces < 2)
        {
            call.Player.Pay(CurrencyType.Money, engineer.signOnFee);
            engineer.contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount();
            FactoryRules.RecalculateHeadquartersBonuses(call);
        }
        return FactoryRules.CreateReply(call);
    }
}
