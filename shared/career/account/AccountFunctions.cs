namespace Career;

/// <summary>Server functions for the start of the game, the account and its settings.</summary>
public interface IAccountFunctions
{
    LoginResponse Player_LoggedIn(SetLanguageRequest request);
    void Validate_TitleDataPart1();
    void Validate_TitleDataPart2();
    ValidateCardsResult Validate_PlayerCards();
    void Validate_RemoveDuplicates(RemoveDuplicatesRequest request);
    void Version_UpdateUserVersionData(RequestUserVersionDataUpdate request);
    void Version_UpdateUserVersionDataAndCheckForReward(RequestUserVersionDataUpdate request);
    void Version_SetSoftUpdateRewardData();
    void Language_SetPlayerLanguage(SetLanguageRequest request);
    void NewUser_SetNewUserFlag(RequestUpdateNewUserFlag request);
    void ResetProgress();
    PlayerRewardResult Player_CompleteNameChangePurchase();
    void Player_ReportName(RequestReportPlayerName request);
    object GDPR_ExportAccount();
    void GDPR_DeleteAccount();
    void GDPR_RemoveDeletionRequest();
    void FB_UpdateDisplayFacebookPic(RequestUpdateDisplayFBPic request);
    void Analytics_Log(RequestLogAnalytics request);
}

public class SetLanguageRequest : RequestBase
{
    public string language = "";
}

public class RemoveDuplicatesRequest : RequestBase
{
    public List<string> duplicates = [];
}

public class RequestUserVersionDataUpdate : RequestBase
{
    public UserVersionData userVersionData = new();
}

public class RequestUpdateNewUserFlag : RequestBase
{
    public bool NewUser;
}

public class RequestReportPlayerName : RequestBase
{
    public string ReportedPlayfabID = "";
}

public class RequestUpdateDisplayFBPic : RequestBase
{
    public bool Display;
}

public class RequestLogAnalytics : RequestBase
{
    public string source = "";
    public List<AnalyticsLog> logs = [];
}

public class AnalyticsLog
{
    public string category = "", json = "";
}

/// <summary>What the game needs to show or ask right after the login.</summary>
public class LoginResponse
{
    public int Races;
    public bool HasDilemma, HasRaceFees;

    /// <summary>
    /// The entry fee for the race that the player was waiting for
    /// or driving when the game was closed; null if there was none.
    /// </summary>
    public PaidFee? Fee;

    /// <summary>Whether the player closed his game during a tournament race, so that he lost the race.</summary>
    public bool HasLostRace;
    public int State;
    public bool HasImprovedParts;

    /// <summary>
    /// The rewards of the last race if the player hasn't seen them
    /// yet, otherwise null. They have already been credited to him.
    /// </summary>
    public PostRaceProcessingResult? UnreadResult;
    public List<StoreDeal> StoreDeals = [];
}

public class ValidateCardsResult : PlayerRewardResult
{
    public bool HasBeenUpdated;
    public SponsorPlayerData? SponsorData;
}
