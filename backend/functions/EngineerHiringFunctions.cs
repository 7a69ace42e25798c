using Career;

namespace Backend;

/// <summary>The server functions for race engineers: applicants and contracts.</summary>
public sealed class EngineerHiringFunctions(ServerFunctionCall call) : IEngineerHiringFunctions
{
    public const int ApplicantRefreshMinutes = 60;

    /// <summary>
    /// Corrects invalid values in an engineer's profile, which the player's game has sent. Also removes
    /// angle brackets from the engineer's name, so that the name can't contain formatting tags.
    /// </summary>
    public static EngineerCreationData CorrectProfile(EngineerCreationData profile)
    {
        profile.FirstName = RemoveMarkup(profile.FirstName);
        profile.LastName = RemoveMarkup(profile.LastName);
        profile.Age = Math.Clamp(profile.Age, 18, 90);
        if (profile.PortraitData.Length > 256) profile.PortraitData = [];
        if (profile.TweetHandle.Length > 60) profile.TweetHandle = "";
        return profile;

        static string RemoveMarkup(string name) => new([
            .. name
                .Where(letter => letter is not ('<' or '>') && !char.IsControl(letter)).Take(30)
        ]);
    }

    public static Engineer CreateApplicant(ServerFunctionCall call, EngineerCreationData profile)
    {
        var championship = call.Content.Championship(call.CareerProgress.Championship)
            ?? call.Content.Championship(call.Series.Championships[0])!;
        var ratingBonus = call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Engineer_Hire_Level);
        var rating = Math.Clamp(
            call.Random.NextBetween(championship.EngineerMin, championship.EngineerMax) + ratingBonus,
            Engineer.MinRating, 100);
        var stats = new int[3];
        for (var points = rating - Engineer.MinRating; points > 0; points--)
        {
            var stat = call.Random.Next(3);
            while (stats[stat] >= Engineer.MAX_STAT) stat = (stat + 1) % 3;
            stats[stat]++;
        }
        var bonus = call.Content.Engineers.bonuses[call.Random.PickWeightedIndex([
            .. call.Content.Engineers.bonuses
                .Select(entry => entry.weight ?? 1)
        ])];
        var averageRating = (championship.EngineerMin + championship.EngineerMax) / 2.0;
        var fee = 0.8 * call.Content.GetWinPrize(call.CareerProgress) * (1 + (rating - averageRating) / 20)
            * (1 + bonus.extraCost / 100.0);
        return new()
        {
            profileData = profile,
            ovr = rating,
            performance = stats[0],
            reliability = stats[1],
            pitstop = stats[2],
            bonusID = bonus.id,
            signOnFee = Rounding.Two(Math.Max(fee, 10)),
            contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount(),
        };
    }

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
            return FactoryFunctions.CreateReply(call);
        FactoryFunctions.CheckFactoryUnlocked(call);
        call.Player.Pay(CurrencyType.Money, applicant.signOnFee);
        call.Headquarters.Engineer = applicant;
        applicant.contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount();
        call.Headquarters.Applicants[request.ApplicantSlot] = null;
        CareerMaintenance.RecalculateHeadquartersBonuses(call);
        return FactoryFunctions.CreateReply(call);
    }

    public HeadquartersResponse Engineer_RejectEngineer(RequestRejectEngineer request)
    {
        if (FindApplicant(request.ApplicantSlot, request.Applicant) != null)
            call.Headquarters.Applicants[request.ApplicantSlot] = null;
        return FactoryFunctions.CreateReply(call, money: false);
    }

    public HeadquartersResponse Engineer_FillApplicantSlot(RequestFillApplicantSlot request)
    {
        if (FindApplicant(request.ApplicantSlot) != null) return FactoryFunctions.CreateReply(call);
        call.Player.Pay(CurrencyType.Money, call.Content.Engineers.applicantFillCost);
        call.Headquarters.Applicants[request.ApplicantSlot] = CreateApplicant(call,
            CorrectProfile(RequestReader.Read<EngineerCreationData>(request.EngineerCreationData)));
        return FactoryFunctions.CreateReply(call);
    }

    public HeadquartersResponse Engineer_RenewEngineer()
    {
        var engineer = call.Headquarters.Engineer ?? throw new RefusedException("You have no race engineer.");
        if (engineer.contractRaces < 2)
        {
            call.Player.Pay(CurrencyType.Money, engineer.signOnFee);
            engineer.contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount();
            CareerMaintenance.RecalculateHeadquartersBonuses(call);
        }
        return FactoryFunctions.CreateReply(call);
    }
}
