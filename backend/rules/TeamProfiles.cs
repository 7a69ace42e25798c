/*
 * Answers what one player may see of another team, in three views: appearance, profile and
 * statistics. Each public lookup first asks whether the ID belongs to a computer team. Real
 * players are read from their records, while a computer team's values are worked out from its ID
 * on request. For those, each topic has its own Dice, seeded with a label and the ID, so the
 * livery and cosmetics in the appearance agree with those in the statistics. Tournament points are
 * the exception: they also depend on the time and on the player who asks.
 */
using Career;

namespace Backend;

/// <summary>What players see of other teams, even of computer teams: names, cosmetics and statistics.</summary>
public static class TeamProfiles
{
    /// <summary>
    /// The data that every player may see of another one: the liveries of his cars, the logo, banner
    /// and motto of his team, and the engine that it has built, unless the team hides its cards.
    /// </summary>
    public static Dictionary<string, string> GetAppearance(GameServer server, IDatabaseSession session, string id)
    {
        // A computer team gets no engine and no event livery entry, and this branch must come
        // before the player lookup.
        if (LeaderboardComputerTeams.IsComputerTeam(id))
            return new()
            {
                ["LiveryID"] = $"{ChooseComputerTeamLivery(server.Content, id)}",
                ["CosmeticSelection"] = VLTShared.Json.Write(ChooseComputerTeamCosmetics(id))
            };
        var player = server.FindPlayer(session, id);
        // Only these three keys pass the filter; other public data stays out of the reply.
        // ToDictionary builds a new dictionary, so the engine added below doesn't end up in the
        // player's own data.
        var data = player.GetPublicData()
            .Where(entry => entry.Key is "LiveryID" or "EventLiveryID" or "CosmeticSelection")
            .ToDictionary();
        if (player.OwnEngine is { } engine && !player.Get(PlayerDataKeys.HIDE_TEAM_INFO))
        {
            // If others have reported the player's own name, they don't see the name that he gave his engine either.
            if (player.Tags.Contains(PlayerProfile.HiddenNameTag)) engine.Name = CustomBuiltEngines.DefaultName;
            data[PlayerDataKeys.CUSTOM_ENGINE.Name] = VLTShared.Json.Write(engine);
        }
        return data;
    }

    /// <summary>The livery of a computer team: one that players can buy in the shop, too.</summary>
    private static int ChooseComputerTeamLivery(GameContent content, string id) => new Dice("paint", id)
        .Pick(content.Vehicles.liveryData.FindAll(livery => livery.InStore)).ID;

    public static Dictionary<string, string> ChooseComputerTeamCosmetics(string id)
    {
        // The values are drawn in the order written, so a draw inserted before the others would
        // change the look of existing computer teams.
        var random = new Dice("dress", id);
        return new()
        {
            ["logo"] = $"{random.NextBetween(1, 48)}", ["logobackground"] = $"{random.NextBetween(0, 15)}",
            ["banner"] = $"{random.NextBetween(1, 60)}", ["motto"] = $"{random.NextBetween(1, 22)}"
        };
    }

    public static PlayerProfile GetProfile(GameServer server, IDatabaseSession session, string id)
    {
        if (!LeaderboardComputerTeams.IsComputerTeam(id))
            return GameServer.CreateProfile(server.FindPlayer(session, id), own: false);
        // The name comes from ComputerTeams if it knows the ID, otherwise from the group and
        // number parsed out of the ID. If the ID can't be parsed either, it is shown as it is.
        return new()
        {
            PlayerId = id,
            DisplayName = ComputerTeams.GetTeamName(id) ?? (LeaderboardComputerTeams.ParseId(id) is var (group, team)
                ? TeamNameGenerator.Name(group, team)
                : id),
        };
    }

    /// <summary>
    /// Reads a player's current tournament, so the points list is empty if he has no results in it.
    /// Days without a result are absent, and a race without points counts as 0: races with 25 and
    /// null give 25.
    /// </summary>
    public static LeaderboardPlayerInfo GetStatistics(ServerFunctionCall call, string id)
    {
        if (LeaderboardComputerTeams.IsComputerTeam(id)) return CreateComputerTeamStatistics(call, id);
        var player = id == call.Player.Id ? call.Player : call.FindPlayer(id);
        // Both drivers are read by index below, so the team must have two driver entries.
        var deck = player.CurrentTeam;
        return new()
        {
            PlayfabID = id, Wins = player.Statistics["Wins"], Races = player.Statistics["Races"],
            Podiums = player.Statistics["Podiums"],
            TotalPlacements = player.Statistics["TotalPlacements"],
            TournamentsWon = player.Statistics["TournamentsWon"],
            TournamentsBestPlacement = player.Statistics["TournamentsBestPlacement"],
            Tier = player.CareerProgress.Series,
            LiveryID = player.Get(PlayerDataKeys.PLAYER_LIVERY_ID, () => LiveryPropertiesEntry.DefaultLiveryID),
            Cosmetics = player.Cosmetics,
            Driver1 = deck.Drivers[0].ItemId, Driver2 = deck.Drivers[1].ItemId,
            TournamentPts =
            [
                .. Tournaments.GetResults(player, TournamentSchedule.At(call.Now).ID)
                    .Select(day => new LeaderboardPlayerInfo.TournamentDay
                    {
                        Day = int.Parse(day.Key), Val = day.Value.Sum(race => race.points ?? 0),
                    })
            ],
            VIPStatus = player.Membership,
        };
    }

    private static LeaderboardPlayerInfo CreateComputerTeamStatistics(ServerFunctionCall call, string id)
    {
        var random = new Dice("life", id);
        // An ID that can't be parsed becomes an empty group with team 0, which keeps the tuple
        // usable below.
        var (group, team) = LeaderboardComputerTeams.ParseId(id) ?? ("", 0);
        // From here on, -1 means that this isn't a tournament team. Valid numbers run from 0 to
        // 119, so 120 gives -1 and an empty points list.
        var tournament = group == ComputerTeams.TournamentTeamGroupID && team is >= 0 and < TournamentTeams.Count
            ? team
            : -1;
        // Wins and podiums are fractions of this number, which keeps them plausible together: 100
        // races give at most 12 wins and at least 16 podiums.
        var races = random.NextBetween(80, 900);
        var drivers = call.Content.Cards.Drivers;
        // The initialisers share one Dice and run from top to bottom, so moving one changes the
        // values after it. The daily points take the asking player's own races against this team
        // into account, so two players can see different points for it.
        return new()
        {
            PlayfabID = id, Races = races, Wins = races / random.NextBetween(8, 20),
            Podiums = races / random.NextBetween(3, 6),
            TotalPlacements = races * random.NextBetween(4, 9),
            // Only the ten best computer teams of a tournament show victories in earlier tournaments.
            TournamentsWon = tournament is >= 0 and < 10 ? random.NextBetween(1, 5) : 0,
            TournamentPts = tournament < 0
                ? []
                :
                [
                    .. Enumerable.Range(0, TournamentSchedule.RaceDayCount).Select(day =>
                        new LeaderboardPlayerInfo.TournamentDay
                        {
                            Day = day,
                            Val = TournamentTeams.GetPointsOfDay(tournament, TournamentSchedule.At(call.Now).ID,
                                day, call.Now, Tournaments.GetOpponentResults(call.Player)),
                        })
                ],
            Tier = random.NextBetween(tournament < 0
                ? LeaderboardComputerTeams.GetMinTier(group, team)
                : call.Number("TournamentUnlockTier"), 6),
            LiveryID = ChooseComputerTeamLivery(call.Content, id), Cosmetics = ChooseComputerTeamCosmetics(id),
            Driver1 = random.Pick(drivers).ID, Driver2 = random.Pick(drivers).ID,
        };
    }
}
