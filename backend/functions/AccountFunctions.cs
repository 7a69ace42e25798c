using Career;

namespace Backend;

/// <summary>The server functions for the start of the game, the account, privacy and settings.</summary>
public sealed class AccountFunctions(ServerFunctionCall call) : IAccountFunctions
{
    public LoginResponse Player_LoggedIn(SetLanguageRequest request)
    {
        Language_SetPlayerLanguage(request);
        // The note about a restored career is deleted only now, because
        // the answer to a login can get lost before the game has read it.
        call.Player.Remove(PrivateDataKeys.RestoredBackupAgeInHours);
        var dilemma = call.Dilemmas;
        return new()
        {
            Races = dilemma.Races, HasDilemma = dilemma.Open != null, HasRaceFees = RaceEntries.HasPaidFee(call),
            Fee = RaceEntries.FindPaidFee(call.Player),
            HasLostRace = call.Player.Has(PrivateDataKeys.InterruptedRace),
            State = (int)RaceResultProcessor.GetResultProcessingState(call.Player),
            HasImprovedParts = call.Player.Get(PrivateDataKeys.HasImprovedParts),
            UnreadResult = call.Player.Has(PrivateDataKeys.HasUnreadRaceResult)
                ? call.Player.Get(PrivateDataKeys.ProcessedRaceResult)
                : null,
            StoreDeals = call.Server.Shop.GetDeals(call),
        };
    }

    /// <summary>Corrects data that an older version of the game has stored.</summary>
    public void Validate_TitleDataPart1()
    {
        if (!call.Player.Has(PlayerDataKeys.PARTS)) new CarPartFunctions(call).Parts_AddBasicParts();
        if (call.Player.Get(PlayerDataKeys.RANK_POINTS) > call.Number("MaxRankPoints"))
            call.Player.Set(PlayerDataKeys.RANK_POINTS, call.Number("MaxRankPoints"));
    }

    public void Validate_TitleDataPart2() => Validate_TitleDataPart1();

    /// <summary>
    /// Gives the player the cards that he should have but lacks. Also tells the game
    /// whether an update has changed any cards. If so, the game checks the engines and
    /// strategies in the player's cars, and replaces those that the update has locked.
    /// </summary>
    public ValidateCardsResult Validate_PlayerCards()
    {
        var result = new ValidateCardsResult
        {
            HasBeenUpdated = call.Player.Get(PrivateDataKeys.CardCatalogueVersion) != call.Content.CardCatalogueVersion
        };
        // Store the cards' new version number only when no car has a locked card any more. If the game is
        // closed before it has replaced such a card, it is told about the update again at its next start.
        if (call.CurrentTeam.Strategies.Concat(call.CurrentTeam.Engines)
            .All(item => call.Content.Card(item.ItemId) is { } card
                && call.CareerProgress.IsItemUnlocked(call.Content, card)))
            call.Player.Set(PrivateDataKeys.CardCatalogueVersion, call.Content.CardCatalogueVersion);
        var neededCards = NewAccount.Drivers.Concat(NewAccount.Strategies).Append("EC0");
        result.Items.AddRange(neededCards.Select(call.GiveInventoryItem).OfType<ItemInstance>());
        result.Items.AddRange(call.GiveUnlockedCards());
        return result;
    }

    public void Validate_RemoveDuplicates(RemoveDuplicatesRequest request)
    {
        foreach (var id in request.duplicates)
            // Only surplus copies of a card are removed, never the last one.
            if (call.Player.Instance(id) is { } item
                && call.Player.Items.Count(other => other.ItemId == item.ItemId) > 1)
                call.Player.Revoke(item);
    }

    /// <summary>
    /// Stores which version of the game plays this career. Games call this only if their version may still be used.
    /// </summary>
    public void Version_UpdateUserVersionData(RequestUserVersionDataUpdate request)
    {
        call.Player.Set(PlayerDataKeys.USER_VERSION_DATA,
            new UserVersionData { userClientVersion = Shorten(request.userVersionData.userClientVersion, 20) });
        call.Player.Set(PrivateDataKeys.LastPlayedGameVersion, CareerVersions.GetServerGameVersion(call));
    }

    private const int TokenRewardForGameUpdate = 10;

    public void Version_UpdateUserVersionDataAndCheckForReward(RequestUserVersionDataUpdate request)
    {
        Version_UpdateUserVersionData(request);
        // The reward for an update is paid once for each version, and only if it is newer
        // than all before. The server's own version counts, because a game could claim any.
        if (call.Player.Get(PlayerDataKeys.SOFT_UPDATE_REWARD_DATE) > call.NowMs
            && CareerVersions.IsNewer(call.Server.DisplayedGameVersion, GetNewestPlayedVersion()))
        {
            call.Player.Earn(CurrencyType.Tokens, TokenRewardForGameUpdate);
            call.Player.Set(PrivateDataKeys.NewestPlayedGameVersion, call.Server.DisplayedGameVersion);
        }
        call.Player.Remove(PlayerDataKeys.SOFT_UPDATE_REWARD_DATE);
    }

    private string GetNewestPlayedVersion() =>
        call.Player.Get(PrivateDataKeys.NewestPlayedGameVersion, () => call.Server.DisplayedGameVersion);

    public void Version_SetSoftUpdateRewardData() =>
        call.Player.Set(PlayerDataKeys.SOFT_UPDATE_REWARD_DATE, call.FromNow(TimeSpan.FromDays(7)));

    public void Language_SetPlayerLanguage(SetLanguageRequest request) =>
        call.Player.Set(PrivateDataKeys.Language, Shorten(request.language, 40));

    public void NewUser_SetNewUserFlag(RequestUpdateNewUserFlag request) =>
        call.Player.Set(PlayerDataKeys.NEW_USER, request.NewUser);

    /// <summary>
    /// What is kept when the player starts a new career: data of the account, and data that
    /// concerns other players. The groups that he has founded are kept, too.
    /// </summary>
    private static readonly PlayerDataKey[] AccountData =
    [
        PrivateDataKeys.RecoveryHash, PrivateDataKeys.UnconfirmedRecoveryHashes, PrivateDataKeys.DeletionTime,
        PrivateDataKeys.Friends, PrivateDataKeys.Referrer, PrivateDataKeys.GroupMembership,
        PrivateDataKeys.GroupInvitations, PrivateDataKeys.NamesReportedByPlayer, PrivateDataKeys.NameChangeRecord,
        PlayerDataKeys.SHOW_PROFILE_TO_OTHERS, PlayerDataKeys.PREVIOUSLY_LINKED_FACEBOOK,
        PlayerDataKeys.SHOW_FACEBOOK_PICTURE, PlayerDataKeys.HIDE_TEAM_INFO,
    ];

    /// <summary>
    /// Starts a new career on the same account, from the tutorial on. Paid memberships
    /// are kept. A membership for life is lost, because it was won in the old career.
    /// </summary>
    public void ResetProgress()
    {
        foreach (var item in call.Player.Items
            .Where(item => !VipMembershipRules.IsMembership(item) || item.Expiration == null).ToArray())
            call.Player.Revoke(item);
        var name = call.Player.Name;
        call.Player.Clear(key => Array.Exists(AccountData, kept => kept.Name == key)
            || key.StartsWith(PrivateDataKeys.Group("").Name));
        NewAccount.Fill(call, shouldStartTutorial: true);
        // Delete the stored team name. A new name only costs tokens if it replaces a stored
        // one, so the name that the player chooses in the tutorial of his new career is free.
        call.Player.Get(PrivateDataKeys.NameChangeRecord).Name = "";
        if (call.Player.Name != name) NameChanges.DeleteReportsAboutName(call.Player);
    }

    /// <summary>
    /// Charges the player for his new name. The name itself has already been changed. Repeated calls charge nothing.
    /// </summary>
    public PlayerRewardResult Player_CompleteNameChangePurchase()
    {
        var paid = call.Player.Get(PrivateDataKeys.NameChangeRecord);
        if (paid.Name != "" && paid.Name != call.Player.Name)
        {
            if (!TeamNameGenerator.IsDefaultTeamName(paid.Name, call.Player.Id))
                call.Player.Pay(CurrencyType.Tokens, call.Number("NameChangeCost"));
            NameChanges.DeleteReportsAboutName(call.Player);
        }
        paid.Name = call.Player.Name;
        return new() { PT = call.Player.Tokens };
    }

    private const int ReportsUntilNameIsHidden = 3;

    public void Player_ReportName(RequestReportPlayerName request)
    {
        // Reports from players in the first series don't count, because
        // somebody could create accounts just to report a name.
        if (call.CareerProgress.Series == 0 || request.ReportedPlayfabID == call.Player.Id) return;
        call.Session.LockPlayerRecord(request.ReportedPlayfabID);
        if (PlayerRecord.Find(call.Session, request.ReportedPlayfabID, call.Now) is not { } other) return;
        // After each change of name, the player can be reported again, even if he goes back to a name that was hidden.
        var reportedNames = call.Player.Get(PrivateDataKeys.NamesReportedByPlayer);
        var change = other.Get(PrivateDataKeys.NameChangeRecord).Changes;
        var name = change == 0 ? other.Id : $"{other.Id} {change}";
        if (reportedNames.Contains(name)) return;
        reportedNames.Add(name);
        other.Statistics.Add(PlayerStatistics.ReportsAboutPlayerName, 1);
        other.Tag(PlayerProfile.HiddenNameTag,
            other.Statistics[PlayerStatistics.ReportsAboutPlayerName] >= ReportsUntilNameIsHidden);
        other.Save();
    }

    // ---- privacy ----

    private static readonly PlayerDataKey[] LoginSecretsAndCurrentRace =
    [
        PrivateDataKeys.RecoveryHash, PrivateDataKeys.UnconfirmedRecoveryHashes, PrivateDataKeys.LastClientId,
        PrivateDataKeys.RaceTicket, PrivateDataKeys.CurrentMatch, PrivateDataKeys.OpponentTeams,
    ];

    /// <summary>
    /// All data that is stored about the player, except his login secrets and the data of his current race.
    /// </summary>
    public object GDPR_ExportAccount() => new
    {
        profile = GameServer.CreateProfile(call.Player, own: true), balances = call.Player.GetBalances(),
        data = call.Player.GetData(key => !Array.Exists(LoginSecretsAndCurrentRace, secret => secret.Name == key)),
        items = call.Player.Items, statistics = call.Player.Statistics.All(),
        events = UsageEventCollector.GetEvents(call.Session, call.Player.Id),
        picture = ProfilePictureStore.Get(call.Session, call.Player.Id).Picture,
        unreadable = PlayerRecordRepair.GetDamagedRecordRows(call.Session, call.Player.Id),
    };

    public void GDPR_DeleteAccount() => AccountDeletion.ScheduleDeletion(call, DeletionDelay);

    public void GDPR_RemoveDeletionRequest()
    {
        call.Player.Tag(AccountDeletion.DeletionTag, false);
        call.Player.Remove(PrivateDataKeys.DeletionTime);
    }

    private static readonly TimeSpan DeletionDelay = TimeSpan.FromDays(30);

    // ---- settings ----

    public void FB_UpdateDisplayFacebookPic(RequestUpdateDisplayFBPic request) =>
        call.Player.Set(PlayerDataKeys.SHOW_FACEBOOK_PICTURE, request.Display);

    public void Analytics_Log(RequestLogAnalytics request) =>
        UsageEventCollector.Log(call, request.source, request.logs);

    private static string Shorten(string text, int length) => text.Length <= length ? text : text[..length];
}
