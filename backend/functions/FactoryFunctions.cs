/*
 * Handles the player's requests to upgrade, staff and rush the factory, run its projects and buy
 * materials. Building work has no timer of its own here: an end time is stored, and
 * FactoryRules.CompleteDueHeadquartersWork finishes what is due when a later request comes in.
 * Starting work therefore calls it first, while rushing shortens the end time and calls it
 * afterwards. The factory methods change call.Headquarters and answer through
 * FactoryRules.CreateReply, whereas the DevItems methods work on call.Materials.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the headquarters, its projects, and the materials for parts.</summary>
public sealed class FactoryFunctions(ServerFunctionCall call) : IFactoryFunctions
{
    /// <summary>Stores the name and looks of a new team's first engineer, which the game has made up.</summary>
    public HeadquartersResponse HQ_InitializeHQ(RequestInitializeHQ request)
    {
        // Only an engineer without a name is filled in, so a repeated request can't replace one
        // that has a name.
        if (call.Headquarters.Engineer is { IsUnnamed: true } engineer)
            engineer.profileData =
                EngineerApplicants.CorrectProfile(
                    RequestReader.Read<EngineerCreationData>(request.EngineerCreationData));
        return FactoryRules.CreateReply(call, money: false);
    }

    /// <summary>
    /// Starts building the next level. HQLevel itself isn't raised here; only the flag and the end
    /// time are set.
    /// </summary>
    public HeadquartersResponse HQ_UpgradeHQLevel()
    {
        // Must come first, or an upgrade whose time is up would still count as running and block
        // the next one.
        var newlyBuiltProject = FactoryRules.CompleteDueHeadquartersWork(call);
        var headquarters = call.Headquarters;
        // A repeated request during the work gets the current state and costs nothing.
        if (headquarters.IsUpgrading) return FactoryRules.CreateReply(call, newlyBuiltProject: newlyBuiltProject);
        var rows = call.Content.Headquarters.levelData;
        // Levels count from 1 and rows from 0, so rows[HQLevel] describes the next level. With 10
        // rows, level 10 is the last, and this check also keeps the index below within the array.
        if (headquarters.HQLevel >= rows.Length)
            throw new RefusedException("The factory has reached its highest level.");
        if (rows[headquarters.HQLevel].UnlocksAtTier > call.CareerProgress.Series)
            throw new RefusedException("This level unlocks in a later tier.");

        // Price and duration stand in the row of the current level, but the tier in that of the
        // next. From level 3 to 4, the tier comes from rows[3] and the cost from rows[2].
        var row = rows[headquarters.HQLevel - 1];
        call.Player.Pay(CurrencyType.Money, row.UpgradeCost);
        headquarters.IsUpgrading = true;
        headquarters.UpgradeTime = call.MinutesFromNow(row.UpgradeTime);
        return FactoryRules.CreateReply(call, newlyBuiltProject: newlyBuiltProject);
    }

    /// <summary>
    /// Shortens a running upgrade for tokens. If none is running or its time is already up, nothing
    /// is charged, and due work is simply completed.
    /// </summary>
    public HeadquartersResponse HQ_RushHQ(RequestRushProject request)
    {
        AdvertRules.RefuseAdvertAsPayment(request.WatchAd);
        var headquarters = call.Headquarters;
        if (headquarters.IsUpgrading && headquarters.UpgradeTime > call.NowMs)
        {
            // The price depends on the time that is left, so it must be worked out before the end
            // time is shortened.
            call.Player.Pay(CurrencyType.Tokens,
                BuildTimeReductionRules.GetHeadquartersRushPrice(call.Content, headquarters.UpgradeTime, call.NowMs));
            headquarters.UpgradeTime =
                BuildTimeReductionRules.GetShortenedEndTime(headquarters.UpgradeTime, call.NowMs);
        }
        // The argument is evaluated before CreateReply runs, so work that the shorter time has
        // made due is already complete in the reply.
        return FactoryRules.CreateReply(call, tokens: true,
            newlyBuiltProject: FactoryRules.CompleteDueHeadquartersWork(call));
    }

    /// <summary>
    /// Hires staffMultiplier levels of staff at once, up to the limit of the current factory level.
    /// </summary>
    public HeadquartersResponse HQ_UpgradeStaffLevel(RequestUpgradeStaff request)
    {
        FactoryRules.CheckFactoryUnlocked(call);
        var headquarters = call.Headquarters;
        // Added as long, because a huge multiplier would wrap an int to a negative number, which
        // would pass the check of the maximum.
        var target = (long)headquarters.StaffLevel + request.staffMultiplier;
        if (request.staffMultiplier < 1
            || target > call.Content.Headquarters.levelData[headquarters.HQLevel - 1].MaxStaffLevel)
            throw new RefusedException("The factory has no room for more staff.");
        // Each row holds the price of the step up from its level. At staff level 3 with a
        // multiplier of 2, this skips two rows and adds up the rows of levels 3 and 4.
        var cost = call.Content.Headquarters.staffData.Skip(headquarters.StaffLevel - 1).Take(request.staffMultiplier)
            .Sum(row => row.UpgradeCost);
        call.Player.Pay(CurrencyType.Money, call.HeadquartersBonuses.ModifyHireStaffCost(cost));
        headquarters.StaffLevel = (int)target;
        return FactoryRules.CreateReply(call);
    }

    /// <summary>
    /// Completes upgrades and projects that are due. If the game has sent new applicants for
    /// the engineer's job, they replace the previous ones, provided that it is time for new ones.
    /// </summary>
    public HeadquartersResponse HQ_CheckForHQUpdate(RequestCheckForHQUpdate request)
    {
        var newlyBuiltProject = FactoryRules.CompleteDueHeadquartersWork(call);
        var headquarters = call.Headquarters;
        // Applicants that arrive too early are ignored without an error, and the old ones stay.
        if (!string.IsNullOrEmpty(request.EngineerCreationData) && headquarters.ApplicantRefreshTime <= call.NowMs)
        {
            var engineerProfiles = RequestReader.Read<EngineerCreationData[]>(request.EngineerCreationData);
            // Profiles beyond the number of slots are dropped, and the others are corrected before
            // they become applicants.
            headquarters.Applicants =
            [
                .. engineerProfiles.Take(call.Content.Engineers.GetApplicantSlotCount(call.HeadquartersBonuses))
                    .Select(profile =>
                        EngineerApplicants.CreateApplicant(call, EngineerApplicants.CorrectProfile(profile)))
            ];
            // Each point of the bonus takes 10 minutes off the wait, so a bonus of 3 brings the
            // next applicants 30 minutes sooner.
            headquarters.ApplicantRefreshTime = call.MinutesFromNow(EngineerApplicants.ApplicantRefreshMinutes
                - 10 * call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Refresh_Engineers));
        }
        return FactoryRules.CreateReply(call, money: false, newlyBuiltProject: newlyBuiltProject);
    }

    // ---- projects ----

    public HeadquartersResponse Projects_StartProject(RequestStartProject request)
    {
        // Frees the single project slot if the running project is due, before the checks below
        // look at it.
        var newlyBuiltProject = FactoryRules.CompleteDueHeadquartersWork(call);
        var headquarters = call.Headquarters;
        // Asking again for a project that is running or finished isn't an error, and it isn't
        // charged twice.
        if (headquarters.ProjectInProgress?.ProjectID == request.ProjectID
            || headquarters.CompletedProjects.Contains(request.ProjectID))
            return FactoryRules.CreateReply(call, newlyBuiltProject: newlyBuiltProject);
        FactoryRules.CheckFactoryUnlocked(call);
        if (headquarters.ProjectInProgress != null) throw new RefusedException("One project at a time.");
        var project = call.Content.Projects.Projects.Find(entry => entry.id == request.ProjectID)
            ?? throw new RefusedException("There is no such project.");
        if (project.hqLvl > headquarters.HQLevel)
            throw new RefusedException("The factory's level is too low for this project.");
        // A negative parent means that no other project has to be finished first.
        if (project.parent >= 0 && !headquarters.CompletedProjects.Contains(project.parent))
            throw new RefusedException("Finish the project that leads to this one first.");
        // The number after bonuses is both checked against the free staff and stored with the
        // project.
        var staff = call.HeadquartersBonuses.GetProjectStaffCost(project.staff);
        if (staff > FactoryRules.GetUnassignedStaffCount(call))
            throw new RefusedException("You don't have enough free staff.");

        // Taken only after all the checks above, so a refused project costs nothing.
        call.Player.Pay(CurrencyType.Money, project.cost);
        headquarters.ProjectInProgress = new()
        {
            ProjectID = project.id, StaffAllocated = staff,
            EndTime = call.MinutesFromNow(project.buildTimeMins)
        };
        return FactoryRules.CreateReply(call, newlyBuiltProject: newlyBuiltProject);
    }

    /// <summary>
    /// Works like HQ_RushHQ, but on the end time of the running project.
    /// </summary>
    public HeadquartersResponse Projects_RushProject(RequestRushProject request)
    {
        AdvertRules.RefuseAdvertAsPayment(request.WatchAd);
        if (call.Headquarters.ProjectInProgress is { } project && project.EndTime > call.NowMs)
        {
            call.Player.Pay(CurrencyType.Tokens,
                BuildTimeReductionRules.GetProjectRushPrice(call.Content, project.EndTime, call.NowMs));
            project.EndTime = BuildTimeReductionRules.GetShortenedEndTime(project.EndTime, call.NowMs);
        }
        return FactoryRules.CreateReply(call, tokens: true,
            newlyBuiltProject: FactoryRules.CompleteDueHeadquartersWork(call));
    }

    // ---- materials ----

    public DevelopmentCurency DevItems_GiveInitialDevCurrency()
    {
        // Creates the starting stock only once; later calls return what the player has now.
        if (!call.Player.Has(PlayerDataKeys.DEVELOPMENT_CURRENCY))
            call.Player.Set(PlayerDataKeys.DEVELOPMENT_CURRENCY, NewAccount.CreateStartingMaterials());
        return call.Materials;
    }

    /// <summary>Sells the player one of today's materials. Each offer can be bought once a day.</summary>
    public PurchaseDevItemResults DevItems_PurchaseDevItem(RequestPurchaseDevItem request)
    {
        var championship = call.Content.Championship(call.CareerProgress.Championship)?.IDString ?? "";
        // A championship without offers gets an empty list, so any purchase is refused below.
        var offers = call.Server.TitleData.CreateMaterialOffers(call.Day).DevItems.GetValueOrDefault(championship)
            ?? [];
        var offered = false;
        // The offers are a flat list of pairs, material then amount. In [4, 10, 7, 5], 10 of
        // material 4 and 5 of material 7 are on offer, but 10 of material 7 are not.
        for (var i = 0; i + 1 < offers.Length; i += 2)
            offered |= offers[i] == request.DevItem && offers[i + 1] == request.Amount;
        if (!offered) throw new RefusedException("That isn't on offer today.");

        // The day is kept per material. A second request on the same day pays nothing, adds
        // nothing and returns the current stock.
        if (call.Materials.LastStorePruchase[request.DevItem] != call.Day)
        {
            // The percentage is the share to be paid, not the part taken off: a token cost of 3,
            // an amount of 5 and a value of 90 give 13.5.
            var price = call.Content.BalancingValues.DevelopmentItemBalance[request.DevItem].tokenCost * request.Amount
                * call.Number("MaterialPercentageDiscount") / 100;
            // Halves go to the even number, so 13.5 costs 14 tokens and 12.5 costs 12.
            call.Player.Pay(CurrencyType.Tokens, (int)MathF.Round(price, MidpointRounding.ToEven));
            call.Materials.DevItems[request.DevItem] += request.Amount;
            call.Materials.LastStorePruchase[request.DevItem] = call.Day;
        }
        return new() { DevCurrency = call.Materials, PT = call.Player.Tokens };
    }
}
