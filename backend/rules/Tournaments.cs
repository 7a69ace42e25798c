using Career;
using VLTShared;

namespace Backend;

/// <summary>A player's race in a tournament, stored until it is settled.</summary>
public sealed class TournamentRaceScore
{
    public int Tournament = -1, Day, Points;
}

/// <summary>The tournaments: who can enter, their results and points, and what their shops sell.</summary>
public static class Tournaments
{
    public const string LeaderboardName = "Masters";
    private const int RacesPerDay = 2, LastPlace = 20;

    /// <summary>
    /// A player's results in a tournament, by day. His record holds those of the latest
    /// tournament that he raced in; older ones are in the <see cref="SeasonPassAndTournamentArchive"/>.
    /// </summary>
    public static Dictionary<string, List<TournamentRaceResult>> GetResults(PlayerRecord player, int tournament) =>
        GetTournamentProgress(player) is var record && record.LastPlayedTournamentID == tournament
            ? record.RacesResults
            : GetPastResultsByTournamentAndDay(player).GetValueOrDefault(tournament) ?? [];

    public static TournamentPlayerData GetTournamentProgress(PlayerRecord player) =>
        player.Get(PlayerDataKeys.TOURNAMENT_DATA);

    private static Dictionary<int, Dictionary<string, List<TournamentRaceResult>>> GetPastResultsByTournamentAndDay(
        PlayerRecord player) =>
        player.Get(PrivateDataKeys.Archive<Dictionary<string, List<TournamentRaceResult>>>(
            PlayerDataKeys.TOURNAMENT_DATA));

    public static TournamentRosterData GetRoster(GameServer server, int id) =>
        server.TitleData.GetData<TournamentRosterData[]>("TournamentRoster")[id];

    // ---- racing ----

    /// <returns>Why the player can't race now; null when he can.</returns>
    public static string? FindEntryObstacle(ServerFunctionCall call)
    {
        var now = TournamentSchedule.At(call.Now);
        if (call.CareerProgress.Series < call.Number("TournamentUnlockTier"))
            return "You haven't unlocked the tournament yet.";
        if (!now.Active) return "The tournament hasn't begun.";
        var raceCount = GetResults(call.Player, now.ID).GetValueOrDefault($"{now.DayIndex}")?.Count ?? 0;
        if (RaceOutcomes.FindUnsettled(call)?.Tournament is { } race
            && (race.Tournament, race.Day) == (now.ID, now.DayIndex))
            raceCount++;
        return raceCount >= RacesPerDay ? "You have already driven both of today's races." : null;
    }

    /// <summary>
    /// Adds the points of a race to the tournament's leaderboard as soon as the
    /// race is over, for the player and for the computer teams that he raced.
    /// </summary>
    public static TournamentRaceScore ScoreRace(ServerFunctionCall call, RaceEntryTicket ticket, RaceOutcome outcome,
        PlayfabPlayerResults.TeamResults[] results)
    {
        var day = TournamentSchedule.At(ticket.StartTime);
        var table = call.Content.Points(
            (GameEnums.PointsDistribution)GetRoster(call.Server, day.RosterID).pointsDistribution)!;
        var race = new TournamentRaceScore
        {
            Tournament = day.ID, Day = day.DayIndex,
            Points = table.GetPoints(outcome.D1Pos) + table.GetPoints(outcome.D2Pos)
        };
        call.Player.Statistics.Set(LeaderboardName, call.Player.Statistics.Get(LeaderboardName, day.ID) + race.Points,
            day.ID);

        var opponentResults = call.Player.Get(PrivateDataKeys.TournamentOpponentResults);
        // Races against computer teams are deleted once their tournament has paid its prizes.
        var paid = GetTournamentsWithPaidPrize(call);
        opponentResults.RemoveAll(entry => entry.Tournament < day.ID - 1 && paid.Contains(entry.Tournament));
        foreach (var team in results)
            if (ComputerTeams.GetTournamentTeamNumber(team.ID) is >= 0 and var number)
                opponentResults.Add(new()
                {
                    Tournament = day.ID, Day = day.DayIndex, Team = number,
                    Points = table.GetPoints(team.D1Pos) + table.GetPoints(team.D2Pos)
                });
        return race;
    }

    /// <summary>
    /// Counts a race that the player has left as one of his two races that day, in last
    /// place. Otherwise he could leave a race that goes badly and start another one.
    /// </summary>
    public static void RecordForfeitedRace(ServerFunctionCall call, RaceEntryTicket ticket)
    {
        var day = TournamentSchedule.At(ticket.StartTime);
        AddResult(call, new() { Tournament = day.ID, Day = day.DayIndex }, LastPlace);
    }

    /// <summary>Adds a race to the player's tournament results.</summary>
    public static void AddResult(ServerFunctionCall call, TournamentRaceScore race, int position)
    {
        var record = GetTournamentProgress(call.Player);
        if (record.LastPlayedTournamentID < race.Tournament)
        {
            record.RacesResults = SeasonPassAndTournamentArchive.SwapRecordsOnSeasonChange(call.Player,
                    PlayerDataKeys.TOURNAMENT_DATA, record.LastPlayedTournamentID, record.RacesResults, race.Tournament)
                ?? [];
            record.LastPlayedTournamentID = race.Tournament;
        }
        var days = GetResults(call.Player, race.Tournament);
        if (!days.TryGetValue($"{race.Day}", out var races)) days[$"{race.Day}"] = races = [];
        races.Add(new() { points = race.Points, position = position });
        if (record.LastPlayedTournamentID != race.Tournament)
            GetPastResultsByTournamentAndDay(call.Player)[race.Tournament] = days;
        StorePlayersDailyRaceCount(call, race, races.Count);
    }

    /// <summary>Stores how often the player has raced today, for other players to see on the leaderboard.</summary>
    private static void StorePlayersDailyRaceCount(ServerFunctionCall call, TournamentRaceScore race, int races)
    {
        var today = TournamentSchedule.At(call.Now);
        if ((race.Tournament, race.Day) != (today.ID, today.DayIndex)) return;
        foreach (var oldTag in call.Player.Tags.FindAll(IsRaceCountAccountTag)) call.Player.Tag(oldTag, false);
        call.Player.Tag(CreateRaceCountAccountTag(call.Now, races), true);
    }

    public static bool IsRaceCountAccountTag(string tag) => tag.StartsWith("T_", StringComparison.Ordinal);

    /// <summary>The points that computer teams have scored in tournament races against this player.</summary>
    public static List<TournamentOpponentResult> GetOpponentResults(PlayerRecord player) =>
        player.Get(PrivateDataKeys.TournamentOpponentResults);

    /// <summary>
    /// Chooses the computer teams for a tournament race: those whose points are
    /// closest to the player's. The better their place, the better their car.
    /// </summary>
    public static string[] ChooseComputerTeams(ServerFunctionCall[] players, ChampionshipData championship, int count,
        Dice random)
    {
        var firstPlayer = players[0];
        var today = TournamentSchedule.At(firstPlayer.Now);
        var opponentResults = GetOpponentResults(firstPlayer.Player);
        var own = firstPlayer.Player.Statistics.Get(LeaderboardName, today.ID);
        var teams = Enumerable.Range(0, TournamentTeams.Count).Where(team =>
            TournamentTeams.HasRaceLeftToday(team, today.ID, firstPlayer.Now, opponentResults)
            && !Array.Exists(players, player => player.Player.Name == TournamentTeams.GetName(team))).ToArray();
        random.Shuffle(teams);
        int[] field =
        [
            .. teams.OrderBy(team =>
                    Math.Abs(TournamentTeams.GetPoints(team, today.ID, firstPlayer.Now, opponentResults) - own))
                .Take(count)
                .Order()
        ];
        var teamNumbersByStrength = Enumerable.Range(1, ComputerTeams.Count)
            .OrderByDescending(teamNumber => ComputerTeams.GetWeakerTeamCount(championship.ID, teamNumber));
        return
        [
            .. field.Zip(teamNumbersByStrength,
                (team, teamNumber) => ComputerTeams.CreateTournamentTeamID(championship.ID, teamNumber, team))
        ];
    }

    public static string CreateRaceCountAccountTag(DateTime now, int races)
    {
        var today = TournamentSchedule.At(now);
        return $"T_{today.ID}_{today.DayIndex}_{races}";
    }

    public static List<int> GetTournamentsWithPaidPrize(ServerFunctionCall call) =>
        LeaderboardPrizePayments.GetAlreadyPaidPeriods(call, LeaderboardName,
            GetTournamentProgress(call.Player).LastCollectedTournamentID);

    // ---- tournament shop ----

    public static TournamentStoreEntry[] GetStockOfOpenShops(ServerFunctionCall call)
    {
        var title = call.Server.TitleData;
        var current = TitleData.GetTournamentStores(call.Now);
        return
        [
            title.GetData<TournamentStoreEntry[]>("TournamentLongStore")[current.longStoreID],
            title.GetData<TournamentStoreEntry[]>("TournamentShortStore")[current.shortStoreID]
        ];
    }

    /// <summary>
    /// An item that one of the two tournament shops sells now. Its price comes from the server, never from the request.
    /// </summary>
    public static TournamentStoreEntryCosts FindOfferInOpenShops(ServerFunctionCall call,
        Predicate<TournamentStoreEntryCosts> isWanted)
    {
        var offeredIds = GetStockOfOpenShops(call).SelectMany(store => store.cosmeticIDs).ToHashSet();
        return Array.Find(call.Server.TitleData.GetData<TournamentStoreEntryCosts[]>("CosmeticCosts"),
                entry => isWanted(entry) && offeredIds.Contains(entry.id))
            ?? throw new RefusedException("This isn't in the tournament shop at the moment.");
    }
}
