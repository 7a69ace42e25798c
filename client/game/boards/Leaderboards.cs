using Career;
using SkiaSharp;
using Entry = Career.LeaderboardEntry;

/// <summary>
/// The weekly leaderboards, as last loaded from the backend: league, global, friends and hall of fame.
/// </summary>
public sealed class Leaderboards
{
    public const int MAX_RESULTS = 50;
    public const string GLOBAL_LEADERBOARD = "PrizeMoney", HOF_LEADERBOARD = "HoFPoints";
    private const float RefreshIntervalSeconds = 60;

    public LeaderboardTables tables { get; } = new();
    private double mLastUpdateTime = -1;
    private LeaderboardTier mRequestedLeague;
    private int mRequestedWeek;
    private readonly LeaderboardRequests mRequests = new();

    private static MultiplayerData Player => MultiplayerClient.instance.data;
    private static LeaderboardTier League => Game.instance.userDataManager.leaderboardLeague;

    public bool isRunning => mRequests.isRunning;

    /// <summary>
    /// Raised when the leaderboards were updated, so that a page can show them even if it didn't request them.
    /// </summary>
    public event Action? LeaderboardsUpdated;

    /// <param name="onDone">Called once, with whether the leaderboards were loaded.</param>
    public void GetLeaderboardsAsync(Action<bool> onDone, bool force = false)
    {
        if (isRunning)
        {
            onDone(false);
            return;
        }
        if (!force && mLastUpdateTime >= 0 && Clock.RealTime - mLastUpdateTime < RefreshIntervalSeconds
            && mRequestedWeek == EndSeasonRewards.CurrentWeek)
        {
            onDone(true);
            return;
        }
        (mRequestedLeague, mRequestedWeek) = (League, EndSeasonRewards.CurrentWeek);
        mRequests.StartBatch(isComplete =>
        {
            if (isComplete) mLastUpdateTime = Clock.RealTime;
            if (isComplete && mRequestedLeague != League)
            {
                GetLeaderboardsAsync(onDone, force: true);
                return;
            }
            onDone(isComplete);
            LeaderboardsUpdated?.Invoke();
        });
        FetchLeaderboard(LeaderboardType.League, GLOBAL_LEADERBOARD + League);
        FetchLeaderboard(LeaderboardType.Global, GLOBAL_LEADERBOARD);
        FetchLeaderboard(LeaderboardType.Friends, GLOBAL_LEADERBOARD, friendsOnly: true);
        FetchLeaderboard(LeaderboardType.HallOfFame, HOF_LEADERBOARD);
    }

    /// <summary>
    /// Loads the leaderboards again if they were requested for another league than the
    /// player's. This happens when the home screen requested them before his league
    /// was known, or when he has moved to another league at the start of a week.
    /// </summary>
    public void ReloadIfLeagueChanged()
    {
        if (!isRunning && mLastUpdateTime >= 0 && mRequestedLeague != League)
            GetLeaderboardsAsync(static _ => { }, force: true);
    }

    private void FetchLeaderboard(LeaderboardType type, string statisticName, bool friendsOnly = false)
    {
        var board = new LeaderboardTables.Board();
        mRequests.SendWithRetry(
            new GetLeaderboardRequest(statisticName, MaxResultsCount: MAX_RESULTS, FriendsOnly: friendsOnly), reply =>
            {
                board.Rows = FillLeaderboardTable(reply);
                tables[type] = board;
                if (type != LeaderboardType.HallOfFame && reply.Version > 0)
                    mRequests.SendWithRetry(
                        new GetLeaderboardRequest(statisticName, MaxResultsCount: 2, Version: reply.Version - 1,
                            FriendsOnly: friendsOnly), last =>
                        {
                            // If the player has no friends, don't show last week's winner on the
                            // friends' leaderboard, because it would always be himself.
                            if (!friendsOnly
                                || last.Leaderboard.Exists(static row => row.PlayerId != Player.mPlayfabPlayerID))
                                board.LastWeeksWinner = last.Leaderboard.FirstOrDefault();
                        });
            });
        mRequests.SendWithRetry(new GetLeaderboardAroundPlayerRequest(statisticName, FriendsOnly: friendsOnly),
            reply => board.PlayerEntry = reply.Leaderboard.FirstOrDefault());
        mRequests.SendWithRetry(
            new GetLeaderboardAroundPlayerRequest(statisticName,
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID),
            reply => board.Count = reply.Leaderboard.FirstOrDefault()?.Position ?? 0);
    }

    /// <summary>The rows of a leaderboard, without players whose value is below 0.</summary>
    public static List<Entry> FillLeaderboardTable(LeaderboardReply reply) =>
        reply.Leaderboard.FindAll(static row => row.StatValue >= 0);

    // ---- Rows ----

    public IReadOnlyList<LeaderboardTableEntry> GetRows(LeaderboardType type)
    {
        if (type == LeaderboardType.MastersFriends)
            return RemovePlaceIfPlayerIsAlone(
                TournamentLeaderboards.GetRows(Game.instance.tournamentLeaderboards.ShownFriendsLeaderboard));
        if (type == LeaderboardType.Masters)
            return TournamentLeaderboards.GetRows(Game.instance.tournamentLeaderboards.ShownLeaderboard);
        if (type == LeaderboardType.Event) return Game.instance.eventManager.GetLeaderboardRows();
        var board = tables[type];
        var rows = board.Rows.Select(CreateRow).ToList();
        if (board.PlayerEntry is { } ownEntry) AddPlayer(rows, CreateRow(ownEntry), type == LeaderboardType.HallOfFame);
        return type == LeaderboardType.Friends ? RemovePlaceIfPlayerIsAlone(rows) : rows;
    }

    /// <summary>
    /// Removes the player's place from the friends' leaderboard if he has no friends, because he is the only one on it.
    /// </summary>
    private static IReadOnlyList<LeaderboardTableEntry> RemovePlaceIfPlayerIsAlone(
        IReadOnlyList<LeaderboardTableEntry> rows) =>
        rows is [{ IsOwnTeam: true } onlyRow] ? [onlyRow with { Position = -1 }] : rows;

    /// <summary>
    /// Adds the player's row if it is missing. On a short leaderboard it becomes the last row.
    /// On a long one and in the hall of fame it is shown separately below the list.
    /// </summary>
    internal static void AddPlayer(List<LeaderboardTableEntry> rows, LeaderboardTableEntry own,
        bool isHallOfFame = false)
    {
        var hasMaxRowCount = rows.Count >= MAX_RESULTS;
        if (rows.Exists(static row => row.IsOwnTeam)) return;
        var position = own.Position;
        if (!hasMaxRowCount) position = isHallOfFame ? -1 : rows.Count;
        rows.Add(own with
        {
            IsOwnTeam = true, IsShownBelowList = hasMaxRowCount || isHallOfFame, Position = position
        });
    }

    internal static LeaderboardTableEntry CreateRow(Entry entry)
    {
        var isPlayer = entry.PlayerId == Player.mPlayfabPlayerID;
        var name = isPlayer ? Player.mPlayerName
            : entry.SanitiseName ? FallbackTeamNameGenerator.GetReplacementName(entry.PlayerId)
            : entry.DisplayName;
        var card = isPlayer
            ? CosmeticLooks.GetPlayersTeamProfileCard()
            : CosmeticLooks.GetTeamProfileCard(entry.PlayerId, name, entry.Cosmetics) with
            {
                ProfilePictureUrl = entry.AvatarUrl, Membership = entry.Membership
            };
        return new(entry.Position, name, card.Logo, entry.StatValue, isPlayer)
            { PlayerId = entry.PlayerId, Card = card };
    }

    /// <summary>The row of last week's winner; null before the first week has ended.</summary>
    public LeaderboardTableEntry? GetLastWeeksWinner(LeaderboardType type) =>
        tables[type].LastWeeksWinner is { } winner ? CreateRow(winner) : null;

    /// <summary>
    /// The player's row on a leaderboard; null if he hasn't scored,
    /// or for the friends' leaderboard, if he has no friends.
    /// </summary>
    private Entry? GetPlayerEntry(LeaderboardType type) =>
        tables[type] is { PlayerEntry: { StatValue: > 0 } ownEntry } board
        && (type != LeaderboardType.Friends || board.Rows.Count > 1)
            ? ownEntry
            : null;

    /// <summary>The player's place on a leaderboard, counted from 0; null if he has none.</summary>
    public int? GetPlayerPlace(LeaderboardType type) => GetPlayerEntry(type)?.Position;

    // ---- Prizes ----

    public IReadOnlyList<PlaceRangePrize> GetPrizeBrackets(LeaderboardType type)
    {
        if (type == LeaderboardType.Event) return Game.instance.eventManager.GetPrizeBrackets();
        if (type is not (LeaderboardType.League or LeaderboardType.Global or LeaderboardType.Friends
            or LeaderboardType.HallOfFame))
            return [];
        // The global leaderboard has two kinds of prizes: tokens for the first
        // three places, and cosmetics for the better half of all players.
        var brackets = type switch
        {
            LeaderboardType.League => LeaderboardRewardsTables.GetCurrentLeagueRewards(),
            LeaderboardType.Friends => LeaderboardRewardsTables.GetFriendsRewards(),
            LeaderboardType.HallOfFame => LeaderboardRewardsTables.GetGlobalRewards(),
            _ => [.. LeaderboardRewardsTables.GetGlobalPosRewards(), .. LeaderboardRewardsTables.GetGlobalRewards()],
        };

        // The hall of fame has no prizes of its own, so it shows those of the global leaderboard.
        if (type == LeaderboardType.HallOfFame) type = LeaderboardType.Global;
        LeaderboardRewardEntry? playerPrize = null;
        if (GetPlayerEntry(type) is { } ownEntry)
            playerPrize = brackets.FirstOrDefault(entry =>
                entry.CheckPositionInRange(entry.localisation == LeaderboardLocalisationType.Ordinal
                    ? ownEntry.Position
                    : tables.GetCurrentLeaderboardPosition(type)));
        return
        [
            .. brackets.Select(entry => new PlaceRangePrize(GetName(entry), entry.money, entry == playerPrize,
                entry.action switch
                {
                    LeaderboardRewardAction.Promote => 1, LeaderboardRewardAction.Demote => -1, _ => 0
                },
                entry.paddockTokens) { CosmeticsText = ListCosmeticTypes(entry) })
        ];
    }

    private static string ListCosmeticTypes(LeaderboardRewardEntry entry) => string.Join(", ",
        new (int Count, string Kind)[]
        {
            (entry.liveries.Count, Texts.Livery), (entry.banners.Count, Texts.Banner), (entry.logos.Count, Texts.Logo),
            (entry.logoBackgrounds.Count, Texts.LogoBackground), (entry.mottos.Count, Texts.Motto),
        }.Where(static cosmetic => cosmetic.Count > 0).Select(static cosmetic => Localisation.Localise(cosmetic.Kind)));

    public static string GetName(LeaderboardRewardEntry entry) => entry.localisation switch
    {
        LeaderboardLocalisationType.Ordinal => GameUtility.OrdinalString(entry.positionAbs + 1),
        LeaderboardLocalisationType.Bottom =>
            Localisation.Format(Texts.BottomPercent, entry.positionPercEnd - entry.positionPercStart),
        _ => Localisation.Format(Texts.TopPercent, entry.positionPercEnd),
    };

    /// <summary>A leaderboard's title: the name of the player's league, or which players it lists.</summary>
    public static string GetName(LeaderboardType board) =>
        board switch
        {
            LeaderboardType.League => GetLeagueNameAndColour(League).Name,
            LeaderboardType.Friends => Texts.BoardFriends, _ => Texts.BoardGlobal
        };

    public static (string Name, SKColor Metal) GetLeagueNameAndColour(LeaderboardTier league) => league switch
    {
        LeaderboardTier.Silver => (Texts.LeagueSilver, Theme.Silver),
        LeaderboardTier.Gold => (Texts.LeagueGold, Theme.Gold),
        LeaderboardTier.Platinum => (Texts.LeaguePlatinum, Theme.Platinum),
        _ => (Texts.LeagueBronze, Theme.Bronze),
    };

    /// <summary>The time until a leaderboard is reset, or until its event ends.</summary>
    public static TimeSpan GetTimeLeft(LeaderboardType type)
    {
        if (type == LeaderboardType.Event) return Game.instance.eventManager.GetEventEndTimeSpan();
        var now = ServerTime.GetCurrentServerTime();
        return Career.DayAndWeekCalculator.GetLeaderboardWeekStart(
            Career.DayAndWeekCalculator.GetLeaderboardWeekIndex(now) + 1) - now;
    }
}
