using Career;
using VLTShared;

namespace Backend;

/// <summary>A player's race in a tournament, stored until it is settled.</summary>
public sealed class TournamentRace { public int Tournament = -1, Day, Points; }

/// <summary>The tournaments: who can enter, their points and prizes, and their shop.</summary>
public sealed class TournamentFunctions(ServerCall call) : ITournamentFunctions
{
    public const string Board = "Masters";
    private const int RacesPerDay = 2, Places = 20;
    private const string FieldKey = "$tournamentField";

    /// <summary>
    /// A player's results in a tournament, by day. His record holds those of the latest
    /// tournament that he raced in; older ones are in the <see cref="PeriodStore"/>.
    /// </summary>
    public static Dictionary<string, List<TournamentRaceResult>> ResultsIn(PlayerRecord player, int tournament) =>
        Record(player) is var record && record.LastPlayedTournamentID == tournament ? record.RacesResults : Aside(player).GetValueOrDefault(tournament) ?? [];

    private const string RecordKey = "TournamentData";
    private static TournamentPlayerData Record(PlayerRecord player) => player.Get<TournamentPlayerData>(RecordKey);
    private static Dictionary<int, Dictionary<string, List<TournamentRaceResult>>> Aside(PlayerRecord player) =>
        PeriodStore.On<Dictionary<string, List<TournamentRaceResult>>>(player, RecordKey);

    public static TournamentRosterData Roster(GameServer server, int id) => server.TitleData.Authored<TournamentRosterData[]>("TournamentRoster")[id];

    // ---- racing ----

    /// <returns>Why the player can't race now; null when he can.</returns>
    public static string? Obstacle(ServerCall call)
    {
        var now = TournamentClock.At(call.Now);
        if (call.CareerProgress.Series < call.Number("TournamentUnlockTier")) return "You haven't unlocked the tournament yet.";
        if (!now.Active) return "The tournament hasn't begun.";
        var raced = ResultsIn(call.Player, now.ID).GetValueOrDefault($"{now.DayIndex}")?.Count ?? 0;
        if (RaceSettlement.Waiting(call)?.Tournament is { } race && (race.Tournament, race.Day) == (now.ID, now.DayIndex)) raced++;
        return raced >= RacesPerDay ? "You have already driven both of today's races." : null;
    }

    /// <summary>
    /// Adds the points of a race to the tournament's leaderboard as soon as the
    /// race is over, for the player and for the computer teams that he raced.
    /// </summary>
    public static TournamentRace Score(ServerCall call, RaceTicket ticket, RaceOutcome outcome, PlayfabPlayerResults.TeamResults[] results)
    {
        var day = TournamentClock.At(Calendar.FromMilliseconds(ticket.Started));
        var table = call.Content.Points((GameEnums.PointsDistribution)Roster(call.Server, day.RosterID).pointsDistribution)!;
        var race = new TournamentRace { Tournament = day.ID, Day = day.DayIndex, Points = table.PointsFor(outcome.D1Pos) + table.PointsFor(outcome.D2Pos) };
        call.Player.Statistics.Set(Board, call.Player.Statistics.Get(Board, day.ID) + race.Points, day.ID);

        var met = call.Player.Get<List<MetInTournament>>(FieldKey);
        // Races against computer teams are deleted once their tournament has paid its prizes.
        var paid = Paid(call);
        met.RemoveAll(entry => entry.Tournament < day.ID - 1 && paid.Contains(entry.Tournament));
        foreach (var team in results)
            if (ComputerTeams.TournamentTeamOf(team.ID) is >= 0 and var number)
                met.Add(new() { Tournament = day.ID, Day = day.DayIndex, Team = number, Points = table.PointsFor(team.D1Pos) + table.PointsFor(team.D2Pos) });
        return race;
    }

    /// <summary>
    /// Counts a race that the player has left as one of his two races that day, in last
    /// place. Otherwise he could leave a race that goes badly and start another one.
    /// </summary>
    public static void GiveUp(ServerCall call, RaceTicket ticket)
    {
        var day = TournamentClock.At(Calendar.FromMilliseconds(ticket.Started));
        Note(call, new() { Tournament = day.ID, Day = day.DayIndex }, Places);
    }

    /// <summary>Adds a race to the player's tournament results.</summary>
    public static void Note(ServerCall call, TournamentRace race, int position)
    {
        var record = Record(call.Player);
        if (record.LastPlayedTournamentID < race.Tournament)
        {
            record.RacesResults = PeriodStore.Change(call.Player, RecordKey, record.LastPlayedTournamentID, record.RacesResults, race.Tournament) ?? [];
            record.LastPlayedTournamentID = race.Tournament;
        }
        var days = ResultsIn(call.Player, race.Tournament);
        if (!days.TryGetValue($"{race.Day}", out var races)) days[$"{race.Day}"] = races = [];
        races.Add(new() { points = race.Points, position = position });
        if (record.LastPlayedTournamentID != race.Tournament) Aside(call.Player)[race.Tournament] = days;
        ShowRaces(call, race, races.Count);
    }

    /// <summary>Stores how often the player has raced today, for other players to see on the leaderboard.</summary>
    private static void ShowRaces(ServerCall call, TournamentRace race, int races)
    {
        var today = TournamentClock.At(call.Now);
        if ((race.Tournament, race.Day) != (today.ID, today.DayIndex)) return;
        foreach (var old in call.Player.Tags.FindAll(IsTag)) call.Player.Tag(old, false);
        call.Player.Tag(TagOf(call.Now, races), true);
    }

    public static bool IsTag(string tag) => tag.StartsWith("T_", StringComparison.Ordinal);

    /// <summary>The points that computer teams have scored in tournament races against this player.</summary>
    public static List<MetInTournament> Met(PlayerRecord player) => player.Get<List<MetInTournament>>(FieldKey);

    /// <summary>
    /// Chooses the computer teams for a tournament race: those whose points are
    /// closest to the player's. The better their place, the better their car.
    /// </summary>
    public static string[] Field(ServerCall[] players, ChampionshipData championship, int count, Dice random)
    {
        var call = players[0];
        var today = TournamentClock.At(call.Now);
        var (met, own) = (Met(call.Player), call.Player.Statistics.Get(Board, today.ID));
        var teams = Enumerable.Range(0, TournamentTeams.Count).Where(team => TournamentTeams.IsFree(team, today.ID, call.Now, met)
            && !Array.Exists(players, player => player.Player.Name == TournamentTeams.Name(team))).ToArray();
        random.Shuffle(teams);
        int[] field = [.. teams.OrderBy(team => Math.Abs(TournamentTeams.Points(team, today.ID, call.Now, met) - own)).Take(count).Order()];
        var cars = Enumerable.Range(1, ComputerTeams.Count).OrderByDescending(rival => ComputerTeams.StrengthRank(championship.ID, rival));
        return [.. field.Zip(cars, (team, rival) => ComputerTeams.TournamentId(championship.ID, rival, team))];
    }

    public static string TagOf(DateTime now, int races)
    {
        var today = TournamentClock.At(now);
        return $"T_{today.ID}_{today.DayIndex}_{races}";
    }

    // ---- prizes ----

    private static List<int> Paid(ServerCall call) => PaidBoards.Of(call, Board, Record(call.Player).LastCollectedTournamentID);
    private int Ended() => PaidBoards.Next(call, Board, Paid(call));

    public EndTournamentResults Tournament_GetResults()
    {
        var results = new EndTournamentResults();
        if (Ended() is var tournament && tournament < 0) return results;
        // The tournament's last races may still be running.
        var end = TournamentClock.Start(tournament + 1);
        if (call.Now < end.AddSeconds(call.Number("TournamentCrossoverAfterTime")))
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.Calculating;
            return results;
        }
        results.PlayerTournamentPosition = call.Server.Boards.Position(call.Session, Board, tournament, call.Player.Id,
            out results.TournamentPlayerCount);
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        return results;
    }

    public TournamentReward Tournament_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var results = Tournament_GetResults();
        if (results.RewardsToCollect != EndSeasonRewardsStatus.Available) return new();
        var (tournament, position) = (Ended(), results.PlayerTournamentPosition);
        var rewards = BoardPlaces.BracketOf(call.Content.Tournament.LeaderboardRewards, position, results.TournamentPlayerCount).rewards;

        for (var i = 0; i < rewards.types.Length; i++)
        {
            var (type, value) = (rewards.types[i], rewards.values[i]);
            if (type >= TournamentRewardType.C1) call.Materials.DevItems[type - TournamentRewardType.C1] += value;
            else call.GiveOrCompensate(new GlobalPlayerReward
            {
                rewardValue = value, rewardType = type switch
                {
                    TournamentRewardType.Cash => GlobalPlayerReward.RewardType.Money,
                    TournamentRewardType.PaddockTokens => GlobalPlayerReward.RewardType.PaddockTokens,
                    TournamentRewardType.TournamentTokens => GlobalPlayerReward.RewardType.TournamentTokens,
                    _ => GlobalPlayerReward.RewardType.InstantResearchTokens,
                },
            });
        }
        Paid(call).Add(tournament);
        Record(call.Player).LastCollectedTournamentID = tournament;
        // In "TournamentsBestPlacement", 0 means that there is no placement yet, so victories are only counted in "TournamentsWon".
        if (position == 0) call.Player.Statistics.Add("TournamentsWon", 1);
        else if (call.Player.Statistics["TournamentsBestPlacement"] is var best && (best == 0 || position < best))
            call.Player.Statistics.Set("TournamentsBestPlacement", position);
        return new()
        {
            Currencies = new()
            {
                MN = call.Player.Money, PT = call.Player.Tokens, TT = call.Player[CurrencyType.TournamentTokens],
                IR = call.Player[CurrencyType.InstantResearchTokens],
            },
            DevelopmentCurrency = call.Materials,
        };
    }

    // ---- tournament shop ----

    public static TournamentStoreEntry[] Stores(ServerCall call)
    {
        var title = call.Server.TitleData;
        var current = TitleData.TournamentStores(call.Now);
        return [title.Authored<TournamentStoreEntry[]>("TournamentLongStore")[current.longStoreID],
            title.Authored<TournamentStoreEntry[]>("TournamentShortStore")[current.shortStoreID]];
    }

    /// <summary>An item that one of the two tournament shops sells now. Its price comes from the server, never from the request.</summary>
    public static TournamentStoreEntryCosts Offer(ServerCall call, Predicate<TournamentStoreEntryCosts> wanted)
    {
        var shown = Stores(call).SelectMany(store => store.cosmeticIDs).ToHashSet();
        return Array.Find(call.Server.TitleData.Authored<TournamentStoreEntryCosts[]>("CosmeticCosts"),
            entry => wanted(entry) && shown.Contains(entry.id))
            ?? throw new RefusedException("This isn't in the tournament shop at the moment.");
    }
}
