using Career;
using SkiaSharp;
using Entry = Career.LeaderboardEntry;

/// <summary>The weekly leaderboards, as last loaded from the backend: league, global, friends and hall of fame.</summary>
public sealed class Leaderboards
{
    public const int MAX_RESULTS = 50;
    public const string GLOBAL_LEADERBOARD = "PrizeMoney", HOF_LEADERBOARD = "HoFPoints";
    private const float FreshSeconds = 60;

    public LeaderboardTables tables { get; } = new();
    private double mLastUpdateTime = -1;
    private LeaderboardTier mAskedLeague;
    private int mAskedWeek;
    private readonly BoardRequests mRequests = new();

    private static MultiplayerData Player => MultiplayerClient.instance.data;
    private static LeaderboardTier League => Game.instance.userDataManager.leaderboardLeague;

    public bool isRunning => mRequests.isRunning;

    /// <summary>Raised when the leaderboards were updated, so that a page can show them even if it didn't request them.</summary>
    public event Action? Updated;

    /// <param name="onDone">Called once, with whether the leaderboards were loaded.</param>
    public void GetLeaderboardsAsync(Action<bool> onDone, bool force = false)
    {
        if (isRunning)
        {
            onDone(false);
            return;
        }
        if (!force && mLastUpdateTime >= 0 && Clock.RealTime - mLastUpdateTime < FreshSeconds && mAskedWeek == EndSeasonRewards.ThisWeek)
        {
            onDone(true);
            return;
        }
        (mAskedLeague, mAskedWeek) = (League, EndSeasonRewards.ThisWeek);
        mRequests.Begin(isComplete =>
        {
            if (isComplete) mLastUpdateTime = Clock.RealTime;
            if (isComplete && mAskedLeague != League)
            {
                GetLeaderboardsAsync(onDone, force: true);
                return;
            }
            onDone(isComplete);
            Updated?.Invoke();
        });
        Fetch(LeaderboardType.League, GLOBAL_LEADERBOARD + League);
        Fetch(LeaderboardType.Global, GLOBAL_LEADERBOARD);
        Fetch(LeaderboardType.Friends, GLOBAL_LEADERBOARD, friendsOnly: true);
        Fetch(LeaderboardType.HallOfFame, HOF_LEADERBOARD);
    }

    /// <summary>
    /// Loads the leaderboards again if the player's league isn't the one that was requested. The home
    /// screen requests them before his league is known, and the league may change with the week.
    /// </summary>
    public void FollowLeague()
    {
        if (!isRunning && mLastUpdateTime >= 0 && mAskedLeague != League) GetLeaderboardsAsync(static _ => { }, force: true);
    }

    private void Fetch(LeaderboardType type, string statistic, bool friendsOnly = false)
    {
        var board = new LeaderboardTables.Board();
        mRequests.Ask(new GetLeaderboardRequest(statistic, MaxResultsCount: MAX_RESULTS, FriendsOnly: friendsOnly), reply =>
        {
            board.Rows = FillLeaderboardTable(reply);
            tables[type] = board;
            if (type != LeaderboardType.HallOfFame && reply.Version > 0)
                mRequests.Ask(new GetLeaderboardRequest(statistic, MaxResultsCount: 2, Version: reply.Version - 1, FriendsOnly: friendsOnly), last =>
                {
                    // A player without friends is alone on the friends' leaderboard, so it has no last winner.
                    if (!friendsOnly || last.Leaderboard.Exists(static row => row.PlayerId != Player.mPlayfabPlayerID)) board.LastWinner = last.Leaderboard.FirstOrDefault();
                });
        });
        mRequests.Ask(new GetLeaderboardAroundPlayerRequest(statistic, FriendsOnly: friendsOnly), reply => board.Own = reply.Leaderboard.FirstOrDefault());
        mRequests.Ask(new GetLeaderboardAroundPlayerRequest(statistic, PlayerId: BoardConventions.CountId), reply => board.Count = reply.Leaderboard.FirstOrDefault()?.Position ?? 0);
    }

    /// <summary>The rows of a leaderboard, without players whose value is below 0.</summary>
    public static List<Entry> FillLeaderboardTable(LeaderboardReply reply) => reply.Leaderboard.FindAll(static row => row.StatValue >= 0);

    // ---- Rows ----

    public IReadOnlyList<LeaderboardTableEntry> GetRows(LeaderboardType type)
    {
        if (type == LeaderboardType.MastersFriends) return AmongFriends(TournamentLeaderboards.GetRows(Game.instance.tournamentLeaderboards.ShownFriends));
        if (type == LeaderboardType.Masters) return TournamentLeaderboards.GetRows(Game.instance.tournamentLeaderboards.Shown);
        if (type == LeaderboardType.Event) return Game.instance.eventManager.GetRows();
        var board = tables[type];
        var rows = board.Rows.Select(Row).ToList();
        if (board.Own is { } ownEntry) AddPlayer(rows, Row(ownEntry), type == LeaderboardType.HallOfFame);
        return type == LeaderboardType.Friends ? AmongFriends(rows) : rows;
    }

    /// <summary>A player without friends is alone on the friends' leaderboard, and gets no place there.</summary>
    private static IReadOnlyList<LeaderboardTableEntry> AmongFriends(IReadOnlyList<LeaderboardTableEntry> rows) => rows is [{ IsPlayer: true } alone] ? [alone with { Position = -1 }] : rows;

    /// <summary>
    /// Adds the player's row if it is missing: at the end of a short leaderboard,
    /// but apart from the others on a long one and in the hall of fame.
    /// </summary>
    internal static void AddPlayer(List<LeaderboardTableEntry> rows, LeaderboardTableEntry own, bool isFame = false)
    {
        var isLong = rows.Count >= MAX_RESULTS;
        if (!rows.Exists(static row => row.IsPlayer)) rows.Add(own with { IsPlayer = true, IsApart = isLong || isFame, Position = isLong ? own.Position : isFame ? -1 : rows.Count });
    }

    internal static LeaderboardTableEntry Row(Entry entry)
    {
        var mine = entry.PlayerId == Player.mPlayfabPlayerID;
        var name = mine ? Player.mPlayerName : entry.SanitiseName ? TeamNames.InPlaceOf(entry.PlayerId) : entry.DisplayName;
        var card = mine ? CosmeticLooks.PlayersCard() : CosmeticLooks.CardOf(entry.PlayerId, name, entry.Cosmetics) with { Picture = entry.AvatarUrl, Membership = entry.Membership };
        return new(entry.Position, name, card.Logo, entry.StatValue, mine) { PlayerId = entry.PlayerId, Card = card };
    }

    public (LeaderboardTableEntry Row, LiveryPropertiesEntry? Car)? GetLastWinner(LeaderboardType type)
    {
        if (tables[type].LastWinner is not { } winner) return null;
        var row = Row(winner);
        return (row, row.IsPlayer ? CarRenderManager.instance.GetLivery(Game.instance.userDataManager.playerLiveryId) : null);
    }

    /// <summary>The player's row on a leaderboard; null if he hasn't scored, or for the friends' leaderboard, if he has no friends.</summary>
    private Entry? GetPlaced(LeaderboardType type) =>
        tables[type] is { Own: { StatValue: > 0 } ownEntry } board && (type != LeaderboardType.Friends || board.Rows.Count > 1) ? ownEntry : null;

    /// <summary>The player's place on a leaderboard, counted from 0; null if he has none.</summary>
    public int? GetOwnPlace(LeaderboardType type) => GetPlaced(type)?.Position;

    // ---- Prizes ----

    public IReadOnlyList<BoardBracket> GetBrackets(LeaderboardType type)
    {
        if (type == LeaderboardType.Event) return Game.instance.eventManager.GetBoardBrackets();
        if (type is not (LeaderboardType.League or LeaderboardType.Global or LeaderboardType.Friends or LeaderboardType.HallOfFame)) return [];
        // On the global leaderboard, the first three win tokens, and the best few per cent of players win cosmetics.
        var brackets = type switch
        {
            LeaderboardType.League => LeaderboardRewardsTables.GetCurrentLeagueRewards(),
            LeaderboardType.Friends => LeaderboardRewardsTables.GetFriendsRewards(),
            LeaderboardType.HallOfFame => LeaderboardRewardsTables.GetGlobalRewards(),
            _ => [.. LeaderboardRewardsTables.GetGlobalPosRewards(), .. LeaderboardRewardsTables.GetGlobalRewards()],
        };

        // The hall of fame has no prizes of its own, so it shows those of the global leaderboard.
        if (type == LeaderboardType.HallOfFame) type = LeaderboardType.Global;
        var mine = GetPlaced(type) is { } ownEntry ? brackets.FirstOrDefault(entry =>
            entry.CheckPositionInRange(entry.localisation == LeaderboardLocalisationType.Ordinal ? ownEntry.Position : tables.GetCurrentLeaderboardPosition(type))) : null;
        return [.. brackets.Select(entry => new BoardBracket(NameOf(entry), entry.money, entry == mine,
            entry.action switch { LeaderboardRewardAction.Promote => 1, LeaderboardRewardAction.Demote => -1, _ => 0 }, entry.paddockTokens) { Looks = LooksOf(entry) })];
    }

    private static string LooksOf(LeaderboardRewardEntry entry) => string.Join(", ", new (int Count, string Kind)[]
    {
        (entry.liveries.Count, Texts.Livery), (entry.banners.Count, Texts.Banner), (entry.logos.Count, Texts.Logo),
        (entry.logoBackgrounds.Count, Texts.LogoBackground), (entry.mottos.Count, Texts.Motto),
    }.Where(static look => look.Count > 0).Select(static look => Localisation.Localise(look.Kind)));

    public static string NameOf(LeaderboardRewardEntry entry) => entry.localisation == LeaderboardLocalisationType.Ordinal ? GameUtility.OrdinalString(entry.positionAbs + 1)
        : entry.localisation == LeaderboardLocalisationType.Bottom ? Localisation.Format(Texts.BottomPercent, entry.positionPercEnd - entry.positionPercStart) : Localisation.Format(Texts.TopPercent, entry.positionPercEnd);

    /// <summary>A leaderboard's title: the name of the player's league, or which players it lists.</summary>
    public static string NameOf(LeaderboardType board) =>
        board switch { LeaderboardType.League => LookOf(League).Name, LeaderboardType.Friends => Texts.BoardFriends, _ => Texts.BoardGlobal };

    public static (string Name, SKColor Metal) LookOf(LeaderboardTier league) => league switch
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
        return Career.Calendar.BoardStart(Career.Calendar.BoardWeek(now) + 1) - now;
    }
}
