/*
 * Stateless helpers that work from the ServerFunctionCall they are given, reading its player, team
 * and headquarters.
 */
using Career;

namespace Backend;

/// <summary>What other areas need from the factory: whether it is open, its free staff, and its state.</summary>
public static class Factory
{
    /// <summary>
    /// A balance that isn't asked for is sent as null, not as 0.
    /// </summary>
    public static HeadquartersResponse CreateReply(ServerFunctionCall call, bool money = true, bool tokens = false,
        ProjectBuiltData? newlyBuiltProject = null) => new()
    {
        HQData = call.Headquarters, MN = money ? call.Player.Money : null, PT = tokens ? call.Player.Tokens : null,
        ProjectBuiltData = newlyBuiltProject,
    };

    /// <summary>
    /// A team driver whom the player has no record of stays in the list as null.
    /// </summary>
    public static int GetUnassignedStaffCount(ServerFunctionCall call) => StaffRules.GetUnassignedStaffCount(
        call.Content, call.Headquarters, call.Parts,
        [.. call.CurrentTeam.Drivers.Select(driver => call.Player.Driver(driver.ItemId)?.State)],
        call.Player.OwnEngine);

    public static void CheckFactoryUnlocked(ServerFunctionCall call)
    {
        // A series equal to StaffUnlockTier already passes. GameServer.ExecuteFunction turns the
        // exception into errorDetails in the reply.
        if (call.CareerProgress.Series < call.Number("StaffUnlockTier"))
            throw new RefusedException("You haven't unlocked the factory yet.");
    }
}
