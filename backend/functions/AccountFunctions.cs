using Career;

namespace Backend;

/// <summary>The server functions for the start of the game, the account, privacy and settings.</summary>
public sealed class AccountFunctions(ServerCall call) : IAccountFunctions
{
    public LoginResponse Player_LoggedIn(SetLanguageRequest request)
    {
        Language_SetPlayerLanguage(request);
        // The note about a restored career is deleted only now, because the answer to a login can get lost before the game has read it.
        call.Player.Remove(PlayerRepair.NoteKey);
        var dilemma = call.Dilemmas;
        return new()
        {
            Races = dilemma.Races, HasDilemma = dilemma.Open != null, HasRaceFees = RaceEntryFunctions.HasPaid(call),
            Fee = RaceEntryFunctions.FeeOf(call.Player),
            HasLostRace = call.Player.Has(MatchBackend.LostKey),
            State = (int)RaceSettlement.StateOf(call.Player),
            HasImprovedParts = call.Player.GetFlag(PartsFunctions.ImprovedKey),
            UnreadResult = call.Player.Has(RaceSettlement.UnreadKey) ? call.Player.Get<PostRaceProcessingResult>(RaceSettlement.SettledKey) : null,
            StoreDeals = call.Server.Shop.Deals(call),
        };
    }

    /// <summary>Corrects data that an older version of the game has stored.</summary>
    public void Validate_TitleDataPart1()
    {
        if (!call.Player.Has("Parts")) new PartsFunctions(call).Parts_AddBasicParts();
        if (call.Player.GetNumber("RankPoints") > call.Number("MaxRankPoints"))
            call.Player.Set("RankPoints", call.Number("MaxRankPoints"));
    }

    public void Validate_TitleDataPart2() => Validate_TitleDataPart1();

    private const string CardsVersion = "$cardsVersion";

    /// <summary>
    /// Gives the player the cards that he should have but lacks, and tells the game whether an update
    /// has changed any cards. The game then removes cards from the cars that may no longer be used.
    /// </summary>
    public ValidateCardsResult Validate_PlayerCards()
    {
        var result = new ValidateCardsResult { HasBeenUpdated = call.Player.GetNumber(CardsVersion) != call.Content.CardsVersion };
        // The new version of the cards is stored only once no car has a card that may no
        // longer be used. If the game is closed before it has removed them, it is told again.
        if (call.Deck.Strategies.Concat(call.Deck.Engines).All(item => call.Content.Card(item.ItemId) is { } card && call.CareerProgress.IsUnlocked(call.Content, card)))
            call.Player.Set(CardsVersion, call.Content.CardsVersion);
        var needed = NewAccount.Drivers.Concat(NewAccount.Strategies).Append("EC0");
        result.Items.AddRange(needed.Select(call.GiveCard).OfType<ItemInstance>());
        result.Items.AddRange(call.GiveOpenCards());
        return result;
    }

    public void Validate_RemoveDuplicates(RemoveDuplicatesRequest request)
    {
        foreach (var id in request.duplicates)
            // Only surplus copies of a card are removed, never the last one.
            if (call.Player.Instance(id) is { } item && call.Player.Items.Count(other => other.ItemId == item.ItemId) > 1)
                call.Player.Revoke(item);
    }

    private const string PlayedVersion = "$playedVersion";

    /// <summary>Stores which version of the game plays this career. Games call this as soon as they may play.</summary>
    public void Version_UpdateUserVersionData(RequestUserVersionDataUpdate request)
    {
        call.Player.Set("UserVersionData", new UserVersionData { userClientVersion = Short(request.userVersionData.userClientVersion, 20) });
        call.Player.Set(PlayedVersion, OwnVersion(call));
    }

    private static string OwnVersion(ServerCall call) => TitleData.ShortVersion(call.Server.ClientVersion);

    public static bool IsOfNewerVersion(ServerCall call) => IsNewer(call.Player.Get(PlayedVersion, () => OwnVersion(call)), OwnVersion(call));

    public static bool IsOfNewerVersion(ISession session, string player, string than) =>
        session.Query("SELECT value FROM data WHERE player = $1 AND key = $2", row => row.GetString(0), player, PlayedVersion) is [var played] && IsNewer(played.Trim('"'), than);

    private const int UpdateReward = 10;
    private const string NewestVersion = "$newestVersion";

    public void Version_UpdateUserVersionDataAndCheckForReward(RequestUserVersionDataUpdate request)
    {
        Version_UpdateUserVersionData(request);
        // The reward for an update is paid once for each version, and only if it is newer
        // than all before. The server's own version counts, because a game could claim any.
        if (call.Player.GetTime("SoftUpdateRewardDate") > call.NowMs && IsNewer(call.Server.ClientVersion, Newest()))
        {
            call.Player.Earn(CurrencyType.Tokens, UpdateReward);
            call.Player.Set(NewestVersion, call.Server.ClientVersion);
        }
        call.Player.Remove("SoftUpdateRewardDate");
    }

    /// <summary>Stores the current version for a new player, so that he isn't rewarded for an update.</summary>
    public static void NoteVersion(ServerCall call)
    {
        if (!call.Player.Has(NewestVersion)) call.Player.Set(NewestVersion, call.Server.ClientVersion);
    }

    private string Newest() => call.Player.Get(NewestVersion, () => call.Server.ClientVersion);

    private static bool IsNewer(string version, string than) =>
        Version.TryParse(version, out var one) && Version.TryParse(than, out var other) && one > other;

    public void Version_SetSoftUpdateRewardData() =>
        call.Player.Set("SoftUpdateRewardDate", call.In(TimeSpan.FromDays(7)));

    public void Language_SetPlayerLanguage(SetLanguageRequest request) =>
        call.Player.Set("$language", Short(request.language, 40));

    public void NewUser_SetNewUserFlag(RequestUpdateNewUserFlag request) =>
        call.Player.Set("NewUserFlag", request.NewUser);

    private const string ReportedKey = "$reported";
    public const string PaidNameKey = "$paidName";

    /// <summary>
    /// Whether the data under a key is kept when the player starts a new
    /// career: data of the account, and data that concerns other players.
    /// </summary>
    private static bool IsOfTheAccount(string key) => key is GameServer.RecoveryKeyHash or DeletionTime or MatchBackend.FriendsKey or FriendFunctions.ReferrerKey or ReportedKey or PaidNameKey
        or Pictures.LinkedKey or "FBLinked" or "ShowFacebookPicture" or "HideTeamInfo" || GroupFunctions.IsOfGroups(key);

    /// <summary>
    /// Starts a new career on the same account, from the tutorial on. Paid memberships
    /// are kept. A membership for life is lost, because it was won in the old career.
    /// </summary>
    public void ResetProgress()
    {
        foreach (var item in call.Player.Items.Where(item => !MembershipRules.IsMembership(item) || item.Expiration == null).ToArray())
            call.Player.Revoke(item);
        var name = call.Player.Name;
        call.Player.Clear(IsOfTheAccount);
        NewAccount.Fill(call, newcomer: true);
        // The tutorial asks for a new team name, which is free.
        call.Player.Get<PaidName>(PaidNameKey).Name = "";
        if (call.Player.Name != name) ForgetComplaints();
    }

    /// <summary>
    /// Deletes other players' reports of the player's name, because they were about the old one. They can report the new name, too.
    /// </summary>
    private void ForgetComplaints()
    {
        call.Player.Get<PaidName>(PaidNameKey).Changes++;
        call.Player.Statistics.Set(PlayerStatistics.NameReports, 0);
        call.Player.Tag("SANITISE_NAME", false);
    }

    /// <summary>Charges the player for his new name. The name itself has already been changed. Repeated calls charge nothing.</summary>
    public PlayerRewardResult Player_CompleteNameChangePurchase()
    {
        var paid = call.Player.Get<PaidName>(PaidNameKey);
        if (paid.Name != "" && !BoardTeams.IsFounded(paid.Name, call.Player.Id) && paid.Name != call.Player.Name) call.Player.Pay(CurrencyType.Tokens, call.Number("NameChangeCost"));
        if (paid.Name != call.Player.Name) ForgetComplaints();
        paid.Name = call.Player.Name;
        return new() { PT = call.Player.Tokens };
    }

    /// <summary>
    /// Gives a player his old name back if he closed the game before he had paid for the new one, unless somebody else has taken it.
    /// </summary>
    public static void TakeBackUnpaidName(ServerCall call)
    {
        if (!call.Player.Has(PaidNameKey)) return;
        var paid = call.Player.Get<PaidName>(PaidNameKey);
        if (paid.Name == "" || paid.Name == call.Player.Name) return;
        if (Names.IsFree(call.Session, paid.Name, call.Player.Id)) call.Player.Rename(paid.Name);
        else paid.Name = call.Player.Name;
    }

    public sealed class PaidName { public string Name = ""; public int Changes; }

    private const int ReportsUntilHidden = 3;

    public void Player_ReportName(RequestReportPlayerName request)
    {
        // Reports from players in the first series don't count, because somebody could create accounts just to report a name.
        if (call.CareerProgress.Series == 0 || request.ReportedPlayfabID == call.Player.Id) return;
        call.Session.Lock(request.ReportedPlayfabID);
        if (PlayerRecord.Find(call.Session, request.ReportedPlayfabID, call.Now) is not { } other) return;
        // After each change of name, the player can be reported again, even if he goes back to a name that was hidden.
        var (reported, change) = (call.Player.Get<List<string>>(ReportedKey), other.Get<PaidName>(PaidNameKey).Changes);
        var name = change == 0 ? other.Id : $"{other.Id} {change}";
        if (reported.Contains(name)) return;
        reported.Add(name);
        other.Statistics.Add(PlayerStatistics.NameReports, 1);
        other.Tag("SANITISE_NAME", other.Statistics[PlayerStatistics.NameReports] >= ReportsUntilHidden);
        other.Save();
    }

    // ---- privacy ----

    /// <summary>All data that is stored about the player, except the secrets that open his career and the data of his current race.</summary>
    public object GDPR_ExportAccount() => new
    {
        profile = GameServer.Profile(call.Player, own: true), balances = call.Player.Balances(),
        data = call.Player.DataWhere(key => key is not (GameServer.RecoveryKeyHash or GameServer.RunKey or RaceEntryFunctions.TicketKey or MatchBackend.MatchKey or MatchBackend.TeamsKey)),
        items = call.Player.Items, statistics = call.Player.Statistics.All(),
        events = EventCollector.All(call.Session, call.Player.Id), picture = Pictures.Get(call.Session, call.Player.Id).Picture,
        unreadable = PlayerRepair.SetAside(call.Session, call.Player.Id),
    };

    public void GDPR_DeleteAccount() => DeleteIn(TimeToReconsider);

    public void DeleteIn(TimeSpan time)
    {
        call.Player.Tag(DeletionTag, true);
        if (!call.Player.Has(DeletionTime)) call.Player.Set(DeletionTime, call.In(time));
    }

    public void GDPR_RemoveDeletionRequest()
    {
        call.Player.Tag(DeletionTag, false);
        call.Player.Remove(DeletionTime);
    }

    public const string DeletionTag = "GDPR_DELETE";
    private const string DeletionTime = "$deletion";
    private static readonly TimeSpan TimeToReconsider = TimeSpan.FromDays(30);

    /// <summary>Whether the account is due for deletion: the time in which the player could still keep it is over.</summary>
    public static bool IsGone(PlayerRecord player, DateTime now) =>
        player.GetTime(DeletionTime) is > 0 and var due && due <= Calendar.Milliseconds(now);

    public static List<string> TheGone(ISession session, DateTime now) =>
    [
        .. session.Query($"SELECT player, value FROM data WHERE key = '{DeletionTime}'", row => (Player: row.GetString(0), Due: row.GetString(1)))
            .Where(entry => long.TryParse(entry.Due, out var due) && due > 0 && due <= Calendar.Milliseconds(now)).Select(entry => entry.Player).Order(StringComparer.Ordinal),
    ];

    // ---- settings ----

    public void FB_UpdateDisplayFacebookPic(RequestUpdateDisplayFBPic request) =>
        call.Player.Set("ShowFacebookPicture", request.Display);

    public void Analytics_Log(RequestLogAnalytics request) => EventCollector.Log(call, request.source, request.logs);

    private static string Short(string text, int length) => text.Length <= length ? text : text[..length];
}
