/*
 * Finishes factory work and turns its results into team bonuses. No timer runs here: an upgrade or
 * project whose time is over takes effect when CompleteDueHeadquartersWork is next called. That
 * method records the project, has the bonuses recalculated and then gives the drivers any traits.
 * The state lives in the call's headquarters, whose bonus table is derived from the completed
 * projects and the engineer, so recalculate it after changing either.
 */
using Career;

namespace Backend;

/// <summary>
/// The factory, called headquarters in most names: its upgrades and projects, the bonuses that it gives, and its staff.
/// </summary>
public static class FactoryRules
{
    /// <summary>
    /// Amounts that aren't requested are null in the reply.
    /// </summary>
    public static HeadquartersResponse CreateReply(ServerFunctionCall call, bool money = true, bool tokens = false,
        ProjectBuiltData? newlyBuiltProject = null) => new()
    {
        HQData = call.Headquarters, MN = money ? call.Player.Money : null, PT = tokens ? call.Player.Tokens : null,
        ProjectBuiltData = newlyBuiltProject,
    };

    public static int GetUnassignedStaffCount(ServerFunctionCall call) => StaffRules.GetUnassignedStaffCount(
        call.Content, call.Headquarters, call.Parts,
        [.. call.CurrentTeam.Drivers.Select(driver => call.Player.Driver(driver.ItemId)?.State)],
        call.Player.OwnEngine);

    public static void CheckFactoryUnlocked(ServerFunctionCall call)
    {
        if (call.CareerProgress.Series < call.Number("StaffUnlockTier"))
            throw new RefusedException("You haven't unlocked the factory yet.");
    }

    /// <summary>Completes the headquarters' upgrade and the running project if they are due.</summary>
    /// <returns>The traits that a completed project has given the two drivers; null if there are none.</returns>
    public static ProjectBuiltData? CompleteDueHeadquartersWork(ServerFunctionCall call)
    {
        // The upgrade is handled before the early return below, so it completes even if no project
        // is due.
        var headquarters = call.Headquarters;
        if (headquarters.IsUpgrading && headquarters.UpgradeTime <= call.NowMs)
        {
            headquarters.HQLevel++;
            headquarters.IsUpgrading = false;
            headquarters.UpgradeTime = -1;
            headquarters.UpgradeAd = false;
        }
        if (headquarters.ProjectInProgress is not { } running || running.EndTime > call.NowMs) return null;

        headquarters.CompletedProjects = [.. headquarters.CompletedProjects, running.ProjectID];
        headquarters.LastProject = running.ProjectID;
        headquarters.ProjectInProgress = null;
        // Needs the project to be in CompletedProjects already, because the bonuses are summed
        // from that list.
        RecalculateHeadquartersBonuses(call);
        return GiveDriversTraitFromProject(call,
            call.Content.Projects.Projects.Find(project => project.id == running.ProjectID));
    }

    private static ProjectBuiltData? GiveDriversTraitFromProject(ServerFunctionCall call, Project? project)
    {
        // A project that is no longer in the content arrives as null, fails this pattern too and
        // gives no traits.
        if (project?.bonus is not ((int)FrontendBonuses.Type.Motivated_Trait or (int)FrontendBonuses.Type.Marketing_Tour
            or (int)FrontendBonuses.Type.Intense_Training or (int)FrontendBonuses.Type.Engineer_Feedback))
            return null;
        var traits = call.CurrentTeam.Drivers
            .Select(driver => TemporaryTraits.Give(call, driver.ItemId, project.bonusVal)).ToArray();
        // Relies on the team having two drivers; the traits are in the team's order.
        return new() { driver1_traits = traits[0], driver2_traits = traits[1] };
    }

    /// <summary>
    /// Recalculates the team's bonuses from its completed projects and its engineer, if he has a contract.
    /// </summary>
    public static void RecalculateHeadquartersBonuses(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        // Indexed by bonus type; a type that nothing contributes to stays null rather than 0.
        var bonuses = new int?[FrontendBonuses.BonusTypeCount];
        // Values of the same type add up: two projects worth 5 and 3 give 8. Projects missing from
        // the content or with a negative bonus type are skipped.
        foreach (var id in headquarters.CompletedProjects)
            if (call.Content.Projects.Projects.Find(project => project.id == id) is { bonus: >= 0 } project)
                bonuses[project.bonus] = (bonuses[project.bonus] ?? 0) + project.bonusVal;
        if (headquarters.Engineer is { contractRaces: > 0 } engineer
            && call.Content.Engineers.GetBonus(engineer.bonusID) is { value: > 0 } bonus)
            bonuses[bonus.bonus] = (bonuses[bonus.bonus] ?? 0) + bonus.value;
        // Replaces the whole table, so a bonus written into it directly is lost at the next
        // recalculation.
        headquarters.FrontendBonuses = [.. bonuses];
    }
}
