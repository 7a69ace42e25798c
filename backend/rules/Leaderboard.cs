using Career;

namespace Backend;

/// <summary>
/// A leaderboard of one week, tournament or event, as a player sees it. Entries are ordered by score. With the same
/// score, players come before computer teams, share place and prize, and are listed by ID.
/// </summary>
public sealed class Leaderboard(GameServer server, IDatabaseSession session, string name, int version, string player)
{
    private const int TopEntryCount = 100;
    private static readonly TimeSpan TopEntriesLifetime = TimeSpan.FromSeconds(5);

    private LeaderboardPlayerCounter PlayerCounter => server.Leaderboards.PlayerCounter;

    /// <summary>The computer teams, the best first.</summary>
    private LeaderboardEntry[] ComputerTeams =>
        field ??= server.Leaderboards.ComputerTeams.GetEntries(session, name, version, player);

    /// <summary>The number of players and computer teams.</summary>
    public int Count => ComputerTeams.Length + PlayerCounter.CountAll(session, name, version);

    /// <summary>The player's place, counted from 0; behind all others if he hasn't scored.</summary>
    public int GetPosition(out int count)
    {
        count = Count;
        var value = GetValue(player);
        return value > 0 ? FindPlace(new() { PlayerId = player, StatValue = value }) : count;
    }

    public int GetValue(string id) => PrepareValueQuery(id)().FirstOrDefault();

    private Func<List<int>> PrepareValueQuery(string id) => session.QueryDeferred(
        "SELECT value FROM statistics WHERE player = $1 AND name = $2 AND version = $3", row => row.GetInt32(0), id,
        name, version);

    private int FindPlace(LeaderboardEntry entry, bool shouldFindExactPlace = false)
    {
        if (LeaderboardComputerTeams.IsComputerTeam(entry.PlayerId))
            return Array.IndexOf(ComputerTeams, entry) + PlayerCounter.CountAhead(session, name, version,
                Math.Max(0, entry.StatValue - 1), shouldIgnoreCache: shouldFindExactPlace);
        return ComputerTeams.Count(team => team.StatValue > entry.StatValue)
            + PlayerCounter.CountAhead(session, name, version, entry.StatValue,
                shouldFindExactPlace ? entry.PlayerId : null, shouldFindExactPlace);
    }

    // ---- rows ----

    public List<LeaderboardEntry> GetRows(int start, int count)
    {
        // Skip the players who are above the requested rows even if all computer teams are ahead of them.
        var first = Math.Max(0, start - ComputerTeams.Length);
        var players = GetHumanPlayerEntries(first, start + count - first);
        if (players.Count == 0 && first > 0) return [];

        var rows = new List<LeaderboardEntry>();
        var playerIndex = 0;
        var teamIndex = first == 0 ? 0 : ComputerTeams.Count(team => team.StatValue > players[0].StatValue);
        var shared = 0;
        while (first + playerIndex + teamIndex < start + count
            && (playerIndex < players.Count || teamIndex < ComputerTeams.Length))
        {
            var place = first + playerIndex + teamIndex;
            var isPlayer = teamIndex == ComputerTeams.Length || (playerIndex < players.Count
                && players[playerIndex].StatValue >= ComputerTeams[teamIndex].StatValue);
            if (!isPlayer || playerIndex == 0 || players[playerIndex].StatValue < players[playerIndex - 1].StatValue)
                shared = place;
            var next = isPlayer ? players[playerIndex++] : ComputerTeams[teamIndex++];
            if (place >= start) rows.Add(CreateRow(next, shared));
        }
        return rows;
    }

    /// <summary>The row of a player or computer team, and those around it.</summary>
    public List<LeaderboardEntry> GetRowsAround(string id, int count)
    {
        var entry = Array.Find(ComputerTeams, team => team.PlayerId == id) ?? new()
            { PlayerId = id, StatValue = GetValue(id) };
        // A player who hasn't scored yet is placed behind all who have.
        if (entry.StatValue <= 0 && !LeaderboardComputerTeams.IsComputerTeam(id))
            return AddPlayerDetails([new() { PlayerId = id, Position = Count }]);
        var place = FindPlace(entry, shouldFindExactPlace: count > 1);
        return count == 1
            ? AddPlayerDetails([CreateRow(entry, place)])
            : GetRows(GetFirstRowAround(place, count, Count), count);
    }

    private static int GetFirstRowAround(int place, int count, int rowCount) =>
        Math.Clamp(place - count / 2, 0, Math.Max(0, rowCount - count));

    /// <summary>
    /// The players at these places. The top of a long leaderboard is cached
    /// for some seconds, because everybody looks at it and it hardly changes.
    /// </summary>
    private List<LeaderboardEntry> GetHumanPlayerEntries(int first, int count)
    {
        if (first > 0 || count > TopEntryCount || PlayerCounter.CountAll(session, name, version)
            < LeaderboardPlayerCounter.SmallestCachedCount)
            return AddPlayerDetails(Read(first, count));
        var cache = server.Leaderboards.TopEntries;
        if (!cache.TryGetValue((name, version), out var head)
            || Environment.TickCount64 - head.Made > TopEntriesLifetime.TotalMilliseconds)
        {
            if (cache.Count > 20) cache.Clear();
            cache[(name, version)] = head = (Environment.TickCount64, AddPlayerDetails(Read(0, TopEntryCount)));
        }
        return head.Players[..Math.Min(count, head.Players.Count)];

        List<LeaderboardEntry> Read(int from, int length) => session.Query(
            "SELECT player, value FROM statistics WHERE name = $1 AND version = $2 AND value > 0 ORDER BY value DESC, player LIMIT $3 OFFSET $4",
            row => new LeaderboardEntry { PlayerId = row.GetString(0), StatValue = row.GetInt32(1) }, name, version,
            length, from);
    }

    /// <summary>
    /// Adds the names, profile pictures and cosmetics of the players in these rows.
    /// Call it only for rows that are shown, because it looks up each player.
    /// </summary>
    private List<LeaderboardEntry> AddPlayerDetails(List<LeaderboardEntry> rows)
    {
        var playerQueries = rows.Where(row => !LeaderboardComputerTeams.IsComputerTeam(row.PlayerId)).Select(row => (
            Row: row,
            Person: session.QueryDeferred(
                "SELECT p.name, p.avatar, p.tags, looks.value FROM players p LEFT JOIN data looks ON looks.player = p.id AND looks.key = 'CosmeticSelection' WHERE p.id = $1",
                dataRow => (Name: dataRow.GetString(0), Avatar: dataRow.GetString(1), Tags: dataRow.GetString(2),
                    Looks: dataRow.IsDBNull(3) ? null : dataRow.GetString(3)), row.PlayerId))).ToArray();
        foreach (var (row, person) in playerQueries)
            if (person() is [var details])
            {
                var tags = VLTShared.Json.Read<List<string>>(details.Tags);
                row.DisplayName = details.Name;
                row.AvatarUrl = details.Avatar;
                row.SanitiseName = tags.Contains(PlayerProfile.HiddenNameTag);
                row.Membership = VipTagSerializer.Read(tags, server.Clock.UtcNow);
                row.Tags = tags.FindAll(Tournaments.IsRaceCountAccountTag);
                if (details.Looks != null)
                    row.Cosmetics = VLTShared.Json.Read<Dictionary<string, string>>(details.Looks);
            }
        return rows;
    }

    /// <summary>
    /// Copies an entry and adds its place on the leaderboard. Requests of different players share the
    /// entry, but its place can differ, because not all players see the same computer teams.
    /// </summary>
    private static LeaderboardEntry CreateRow(LeaderboardEntry who, int place) => new()
    {
        PlayerId = who.PlayerId,
        DisplayName = who.DisplayName,
        AvatarUrl = who.AvatarUrl,
        StatValue = who.StatValue,
        Tags = who.Tags,
        Position = place,
        Membership = who.Membership,
        SanitiseName = who.SanitiseName,
        Cosmetics = LeaderboardComputerTeams.IsComputerTeam(who.PlayerId)
            ? TeamProfiles.ChooseComputerTeamCosmetics(who.PlayerId)
            : who.Cosmetics,
    };

    // ---- friends ----

    /// <returns>
    /// The player's place among his friends, counted from 0; -1
    /// unless he and at least one friend are on the leaderboard.
    /// </returns>
    public int FindPlaceAmongFriends()
    {
        var rows = GetFriendEntries();
        return rows.Count > 1 && rows.Find(row => row.PlayerId == player) is { } ownEntry ? ownEntry.Position : -1;
    }

    public List<LeaderboardEntry> GetFriendRows(int start, int count) =>
        AddPlayerDetails([.. GetFriendEntries().Skip(start).Take(count)]);

    /// <summary>The row of the player or a friend, and those of friends around it.</summary>
    public List<LeaderboardEntry> GetFriendRowsAround(string id, int count)
    {
        var rows = GetFriendEntries();
        var index = rows.FindIndex(row => row.PlayerId == id);
        return AddPlayerDetails(index < 0
            ? [new() { PlayerId = id, Position = rows.Count }]
            : rows.Slice(GetFirstRowAround(index, count, rows.Count), Math.Min(count, rows.Count)));
    }

    private List<LeaderboardEntry> GetFriendEntries()
    {
        var friends = PlayerRecord.Find(session, player, server.Clock.UtcNow) is { } own
            ? MatchBackend.GetFriends(own)
            : [];
        var scores = friends.Select(knownFriend => knownFriend.Id).Append(player).Distinct()
            .Select(id => (Id: id, Score: PrepareValueQuery(id))).ToArray();
        List<LeaderboardEntry> rows =
        [
            .. scores
                .Select(friend => new LeaderboardEntry
                    { PlayerId = friend.Id, StatValue = friend.Score().FirstOrDefault() })
                .Where(row => row.StatValue > 0)
                .OrderByDescending(row => row.StatValue).ThenBy(row => row.PlayerId, StringComparer.Ordinal)
        ];
        // Friends with the same score share the place, and its prize.
        return rows.ConvertAll(row => CreateRow(row, rows.FindIndex(other => other.StatValue == row.StatValue)));
    }
}
