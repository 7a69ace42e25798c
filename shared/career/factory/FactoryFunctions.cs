/*
 * Defines the calls for building up the headquarters, running its projects and obtaining
 * materials, with their requests and replies. Headquarters and project calls answer with the same
 * HeadquartersResponse, so a caller can handle them in one place, while the two calls for
 * materials return the materials themselves or a purchase result.
 */
namespace Career;

/// <summary>Server functions for headquarters, projects and materials.</summary>
public interface IFactoryFunctions
{
    HeadquartersResponse HQ_InitializeHQ(RequestInitializeHQ request);
    HeadquartersResponse HQ_UpgradeHQLevel();
    HeadquartersResponse HQ_RushHQ(RequestRushProject request);
    HeadquartersResponse HQ_UpgradeStaffLevel(RequestUpgradeStaff request);
    HeadquartersResponse HQ_CheckForHQUpdate(RequestCheckForHQUpdate request);
    HeadquartersResponse Projects_StartProject(RequestStartProject request);
    HeadquartersResponse Projects_RushProject(RequestRushProject request);
    DevelopmentCurency DevItems_GiveInitialDevCurrency();
    PurchaseDevItemResults DevItems_PurchaseDevItem(RequestPurchaseDevItem request);
}

public class RequestInitializeHQ : RequestBase
{
    public string EngineerCreationData = "";
}

/// <summary>
/// Both HQ_RushHQ and Projects_RushProject take this request, so a change to it affects both.
/// </summary>
public class RequestRushProject : RequestBase
{
    public bool WatchAd;
}

public class RequestUpgradeStaff : RequestBase
{
    public int staffMultiplier;
}

public class RequestCheckForHQUpdate : RequestBase
{
    public string EngineerCreationData = "";
}

public class RequestStartProject : RequestBase
{
    public int ProjectID;
}

public class RequestPurchaseDevItem : RequestBase
{
    public int DevItem, Amount;
}

public class ProjectBuiltData
{
    /// <summary>
    /// Each list may be null on its own, apart from the whole object being null in the reply.
    /// </summary>
    public List<TemporaryTrait>? driver1_traits, driver2_traits;
}

/// <summary>The reply to all headquarters functions.</summary>
public class HeadquartersResponse
{
    public HeadquartersData? HQData;
    /// <summary>The player's new balances of money and tokens.</summary>
    public int? MN, PT;
    public ProjectBuiltData? ProjectBuiltData;
}

public class PurchaseDevItemResults
{
    /// <summary>
    /// Unlike the nullable fields of HeadquartersResponse, both values here are present in each
    /// reply.
    /// </summary>
    public DevelopmentCurency DevCurrency = new();
    /// <summary>The player's new balance of tokens.</summary>
    public int PT;
}
