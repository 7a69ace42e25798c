/*
 * Each server function here changes the player's headquarters record in place and ends in Reply,
 * which sends that record back with the balances the caller asks for. Functions that depend on
 * timed work call Housekeeping.FinishWork, either before they check the state or, when rushing,
 * after they have moved the end time. Checks that can refuse a request come before the payment in
 * upgrades, hiring and projects, and the payment comes before the change it buys. Engineers pass
 * through Profile, which limits what the player's device sent, and Applicant, which rolls their
 * values on the server.
 */
using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

/// <summary>Levels, staff, projects and race engineers.</summary>
public static class HeadquartersFunctions
{
    public const int ApplicantMinutes = 60, ContractRaces = 8;

    /// <summary>
    /// A balance that isn't requested stays null in the reply. Callers ask for tokens only after an
    /// action that can spend them.
    /// </summary>
    private static HeadquartersResponse Reply(ServerCall call, bool money = true, bool tokens = false,
        ProjectBuiltData? built = null) => new()
    {
        HQData = call.Headquarters, MN = money ? call.Player.Money : null, PT = tokens ? call.Player.Tokens : null,
        ProjectBuiltData = built,
    };

    /// <summary>
    /// A driver without stored data contributes a null state, and the custom engine is looked up
    /// only if the player has one. StartProject compares the result with the staff a project needs.
    /// </summary>
    public static int FreeStaff(ServerCall call) => StaffRules.GetFree(call.Content, call.Headquarters, call.Parts,
        call.Deck.Drivers.Select(driver => call.Player.Driver(driver.ItemId)?.State), call.Player.Has("CustomEngine")
            ? call.Player.Get<CustomEngine>("CustomEngine") : null);

    [ServerFunction("HQ_InitializeHQ")]
    public static HeadquartersResponse Initialize(ServerCall call, RequestInitializeHQ request)
    {
        // An existing headquarters is kept, so a repeated call neither resets progress nor reads
        // the engineer data again.
        if (!call.Player.Has("Headquarters"))
            call.Player.Set("Headquarters", NewAccount.FirstHeadquarters(call,
                Profile(Wish.Read<EngineerCreationData>(request.EngineerCreationData))));
        return Reply(call, money: false);
    }

    [ServerFunction("HQ_UpgradeHQLevel")]
    public static HeadquartersResponse UpgradeLevel(ServerCall call)
    {
        // Work that is due has to be finished first, because the checks below read the level and
        // the IsUpgrading flag.
        var built = Housekeeping.FinishWork(call);
        var headquarters = call.Headquarters;
        // A second request during an upgrade gets a normal reply and costs nothing.
        if (headquarters.IsUpgrading) return Reply(call, built: built);
        var rows = call.Content.Headquarters.levelData;
        // Levels count from 1 and rows from 0, so rows[HQLevel] describes the next level. At level
        // 3, rows[3] is level 4, and its tier decides whether the upgrade is open.
        if (headquarters.HQLevel >= rows.Length) throw new Refusal("The headquarters can't grow any more.");
        if (rows[headquarters.HQLevel].UnlocksAtTier > call.Place.Series)
            throw new Refusal("That level opens in a later series.");

        // Price and duration come from the row of the current level: going from 3 to 4 uses
        // rows[2]. The level itself isn't raised here, only the flag and the end time are set.
        var row = rows[headquarters.HQLevel - 1];
        call.Player.Pay(CurrencyType.Money, row.UpgradeCost);
        (headquarters.IsUpgrading, headquarters.UpgradeTime) = (true, call.InMinutes(row.UpgradeTime));
        return Reply(call, built: built);
    }

    [ServerFunction("HQ_RushHQ")]
    public static HeadquartersResponse Rush(ServerCall call, RequestRushProject request)
    {
        Adverts.Refuse(request.WatchAd);
        var headquarters = call.Headquarters;
        // If the time has already run out, no tokens are charged and the call only finishes the
        // work.
        if (headquarters.IsUpgrading && headquarters.UpgradeTime > call.NowMs)
        {
            // The price depends on the old end time, so it must be paid before that is
            // overwritten.
            call.Player.Pay(CurrencyType.Tokens, RushRules.GetHeadquartersPrice(call.Content, headquarters.UpgradeTime, call.NowMs));
            headquarters.UpgradeTime = RushRules.GetNewEnd(headquarters.UpgradeTime, call.NowMs);
        }
        // FinishWork is evaluated before the body of Reply runs, so the reply already shows what
        // it changed.
        return Reply(call, tokens: true, built: Housekeeping.FinishWork(call));
    }

    [ServerFunction("HQ_UpgradeStaffLevel")]
    public static HeadquartersResponse UpgradeStaff(ServerCall call, RequestUpgradeStaff request)
    {
        var headquarters = call.Headquarters;
        // The sum is a long because a huge multiplier would overflow an int, turn negative and
        // pass the limit below.
        var target = (long)headquarters.StaffLevel + request.staffMultiplier;
        if (request.staffMultiplier < 1 || target > call.Content.Headquarters.levelData[headquarters.HQLevel - 1].MaxStaffLevel)
            throw new Refusal("The headquarters has no room for more people.");
        // Each row holds the price of the step up from its level. From level 3 with a multiplier
        // of 2, the rows with index 2 and 3 are added up, for the steps to 4 and 5.
        var cost = call.Content.Headquarters.staffData.Skip(headquarters.StaffLevel - 1).Take(request.staffMultiplier)
            .Sum(row => row.UpgradeCost);
        call.Player.Pay(CurrencyType.Money, call.Bonuses.ModifyHireStaffCost(cost));
        headquarters.StaffLevel = (int)target;
        return Reply(call);
    }

    /// <summary>Finishes what is due, and takes in new applicants when the game brings some and their time has come.</summary>
    [ServerFunction("HQ_CheckForHQUpdate")]
    public static HeadquartersResponse Check(ServerCall call, RequestCheckForHQUpdate request)
    {
        var built = Housekeeping.FinishWork(call);
        var headquarters = call.Headquarters;
        // Profiles that arrive before the refresh time are ignored without an error.
        if (!string.IsNullOrEmpty(request.EngineerCreationData) && headquarters.ApplicantRefreshTime <= call.NowMs)
        {
            var profiles = Wish.Read<EngineerCreationData[]>(request.EngineerCreationData);
            var slots = call.Content.Engineers.applicantCount + call.Bonuses.GetEngineerSlotsBonus();
            // The whole list is replaced, including slots emptied by hiring or rejecting. If the
            // game sends fewer profiles than there are slots, the list is shorter, and Slot
            // refuses the missing numbers.
            headquarters.Applicants = [.. profiles.Take(slots).Select(profile => Applicant(call, Profile(profile)))];
            // Each bonus point saves ten minutes: with a bonus of 2, the next refresh is 40
            // minutes away.
            headquarters.ApplicantRefreshTime = call.InMinutes(ApplicantMinutes - 10 * call.Bonuses.GetBonus(FrontendBonuses.Type.Refresh_Engineers));
        }
        return Reply(call, money: false, built: built);
    }

    // ---- engineers ----

    /// <summary>People are invented on the player's device, but others may read their names.</summary>
    private static EngineerCreationData Profile(EngineerCreationData profile)
    {
        profile.FirstName = Plain(profile.FirstName);
        profile.LastName = Plain(profile.LastName);
        profile.Age = Math.Clamp(profile.Age, 18, 90);
        // Oversized portrait data is dropped whole, since a shortened piece wouldn't be the same
        // portrait.
        if (profile.PortraitData.Length > 256) profile.PortraitData = [];
        if (profile.TweetHandle.Length > 60) profile.TweetHandle = "";
        return profile;

        // Filtering comes before the cut, so removed characters don't count towards the 30.
        static string Plain(string name) => new([.. name
            .Where(letter => letter is not ('<' or '>') && !char.IsControl(letter)).Take(30)]);
    }

    private static Engineer Applicant(ServerCall call, EngineerCreationData profile)
    {
        var championship = call.Content.Championship(call.Place.Championship)
            ?? call.Content.Championship(call.Series.Championships[0])!;
        var better = call.Bonuses.GetBonus(FrontendBonuses.Type.Engineer_Hire_Level);
        // The hiring bonus is added before clamping, so it can't lift a rating above 100.
        var rating = Math.Clamp(call.Random.Between(championship.EngineerMin, championship.EngineerMax) + better, 40, 100);
        var stats = new int[3];
        // Every rating point above 40 goes to a random stat, so a rating of 70 spreads 30 points.
        // A full stat passes its point on to the next. Up to 60 points must fit into three stats,
        // so with a MAX_STAT below 20 the inner loop might never end.
        for (var points = rating - 40; points > 0; points--)
        {
            var stat = call.Random.Next(3);
            while (stats[stat] >= Engineer.MAX_STAT) stat = (stat + 1) % 3;
            stats[stat]++;
        }
        var bonus = call.Content.Engineers.bonuses[call.Random.Weighted([.. call.Content.Engineers.bonuses
            .Select(entry => entry.weight ?? 1)])];
        var middle = (championship.EngineerMin + championship.EngineerMax) / 2.0;
        // With a range of 50 to 70, the middle is 60, and a rating of 70 gives a factor of 1.5. An
        // extraCost of 20 makes that 1.8, so the fee is 1.44 times WinAt. Ratings far below the
        // middle could reach zero or less, hence the minimum of 10 below.
        var fee = 0.8 * call.Content.WinAt(call.Place) * (1 + (rating - middle) / 20) * (1 + bonus.extraCost / 100.0);
        return new()
        {
            profileData = profile, ovr = rating, performance = stats[0], reliability = stats[1], pitstop = stats[2],
            bonusID = bonus.id,
            signOnFee = Rounding.Two(Math.Max(fee, 10)), contractRaces = Length(call),
        };
    }

    private static int Length(ServerCall call) => ContractRaces + call.Bonuses.GetEngineerContractBonus();

    /// <summary>
    /// Null means a valid slot that is empty, while a number outside the list is refused. Callers
    /// rely on this difference to recognise repeated requests.
    /// </summary>
    private static Engineer? Slot(ServerCall call, int slot) => slot >= 0 && slot < call.Headquarters.Applicants.Length
        ? call.Headquarters.Applicants[slot]
        : throw new Refusal("There is no such applicant.");

    [ServerFunction("Engineer_HireEngineer")]
    public static HeadquartersResponse Hire(ServerCall call, RequestHireEngineer request)
    {
        if (Slot(call, request.ApplicantSlot) is not { } applicant) return Reply(call);
        call.Player.Pay(CurrencyType.Money, applicant.signOnFee);
        call.Headquarters.Engineer = applicant;
        // The length is worked out again because contract bonuses may have changed since the
        // applicant appeared.
        applicant.contractRaces = Length(call);
        call.Headquarters.Applicants[request.ApplicantSlot] = null;
        // This has to follow the swap, so that the bonuses are worked out with the new engineer.
        Housekeeping.RefreshBonuses(call);
        return Reply(call);
    }

    [ServerFunction("Engineer_RejectEngineer")]
    public static HeadquartersResponse Reject(ServerCall call, RequestRejectEngineer request)
    {
        // Called only for its range check; rejecting an empty slot changes nothing.
        _ = Slot(call, request.ApplicantSlot);
        call.Headquarters.Applicants[request.ApplicantSlot] = null;
        return Reply(call, money: false);
    }

    [ServerFunction("Engineer_FillApplicantSlot")]
    public static HeadquartersResponse FillSlot(ServerCall call, RequestFillApplicantSlot request)
    {
        if (Slot(call, request.ApplicantSlot) != null) return Reply(call);
        call.Player.Pay(CurrencyType.Money, call.Content.Engineers.applicantFillCost);
        call.Headquarters.Applicants[request.ApplicantSlot] = Applicant(call,
            Profile(Wish.Read<EngineerCreationData>(request.EngineerCreationData)));
        return Reply(call);
    }

    [ServerFunction("Engineer_RenewEngineer")]
    public static HeadquartersResponse Renew(ServerCall call)
    {
        var engineer = call.Headquarters.Engineer ?? throw new Refusal("There is no race engineer.");
        // Renewal is possible only with one race left or none, and it sets the full length instead
        // of adding to the rest.
        if (engineer.contractRaces < 2)
        {
            call.Player.Pay(CurrencyType.Money, engineer.signOnFee);
            engineer.contractRaces = Length(call);
            Housekeeping.RefreshBonuses(call);
        }
        return Reply(call);
    }

    // ---- projects ----

    [ServerFunction("Projects_StartProject")]
    public static HeadquartersResponse StartProject(ServerCall call, RequestStartProject request)
    {
        var built = Housekeeping.FinishWork(call);
        var headquarters = call.Headquarters;
        // Repeating a request for a running or completed project is answered without a second
        // payment.
        if (headquarters.ProjectInProgress?.ProjectID == request.ProjectID
            || headquarters.CompletedProjects.Contains(request.ProjectID)) return Reply(call, built: built);
        if (headquarters.ProjectInProgress != null) throw new Refusal("One project at a time.");
        var project = call.Content.Projects.Projects.Find(entry => entry.id == request.ProjectID)
            ?? throw new Refusal("There is no such project.");
        if (project.hqLvl > headquarters.HQLevel) throw new Refusal("The headquarters is too small for that.");
        // A negative parent means that no other project has to come first.
        if (project.parent >= 0 && !headquarters.CompletedProjects.Contains(project.parent))
            throw new Refusal("Another project has to come first.");
        // The number after bonuses is both checked against the free staff and stored with the
        // project.
        var staff = call.Bonuses.GetProjectStaffCost(project.staff);
        if (staff > FreeStaff(call)) throw new Refusal("There aren't enough people free.");

        call.Player.Pay(CurrencyType.Money, project.cost);
        headquarters.ProjectInProgress = new() { ProjectID = project.id, StaffAllocated = staff,
            EndTime = call.InMinutes(project.buildTimeMins) };
        return Reply(call, built: built);
    }

    [ServerFunction("Projects_RushProject")]
    public static HeadquartersResponse RushProject(ServerCall call, RequestRushProject request)
    {
        Adverts.Refuse(request.WatchAd);
        // Without a running project, or once its time is up, nothing is charged.
        if (call.Headquarters.ProjectInProgress is { } project && project.EndTime > call.NowMs)
        {
            call.Player.Pay(CurrencyType.Tokens, RushRules.GetProjectPrice(call.Content, project.EndTime, call.NowMs));
            project.EndTime = RushRules.GetNewEnd(project.EndTime, call.NowMs);
        }
        return Reply(call, tokens: true, built: Housekeeping.FinishWork(call));
    }
}
