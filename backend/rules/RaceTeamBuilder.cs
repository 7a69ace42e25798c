using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Builds the teams of a race, with the stats that they race with: players' teams and computer teams.
/// </summary>
public static class RaceTeamBuilder
{
    /// <summary>
    /// Builds a player's team for a race from his drivers, strategies, engines, parts and headquarters.
    /// </summary>
    /// <param name="eventTeam">The team that an event lends the player; null if he races with his own.</param>
    /// <param name="drivers">The drivers who drove the race; null to take those who are in the cars now.</param>
    public static RaceTeam BuildPlayerTeam(ServerFunctionCall call, PlayerRecord player,
        TeamSerialized? eventTeam = null, string[]? drivers = null)
    {
        var gameContent = call.Content;
        var deck = eventTeam ?? player.CurrentTeam;
        var parts = player.Get(PlayerDataKeys.PARTS, () => PartsRules.CreateBasicParts(gameContent));
        var headquarters = player.Headquarters;
        var bonuses = new FrontendBonuses(headquarters);
        var pitTime = gameContent.Engineers.GetPitStopTime(headquarters.Engineer, bonuses);
        var publishedTraitsByDriver =
            call.Server.TitleData.FindPublishedConfig<Dictionary<string, List<RealWorldTemporaryTrait>>>(
                "RealWorldTraits");
        return new(gameContent, Car(0), Car(1), bonuses);

        RaceCar Car(int index)
        {
            var driver = drivers?[index] ?? deck.Drivers[index].ItemId;
            var engine = deck.Engines[index].ItemId;
            var car = RaceCarBuilder.Car(index,
                new(gameContent, driver, (eventTeam == null ? player.Driver(driver)?.State : null) ?? new()),
                gameContent.Strategy(deck.Strategies[index].ItemId)!, gameContent.Engine(engine)!,
                player.Engine(engine)?.State ?? new(), parts, pitTime, call.Now,
                publishedTraitsByDriver?.GetValueOrDefault(driver));
            if (car.Engine.IsCustom && player.OwnEngine is { } own)
                RaceCarBuilder.UseCustomEngine(car, index, own.Data);
            return car;
        }
    }

    /// <param name="unavailableDrivers">
    /// The drivers of the other players in the race: no computer team gets them, because nobody drives for two teams.
    /// </param>
    public static RaceTeam BuildTeam(ServerFunctionCall call, string id, params IEnumerable<string> unavailableDrivers)
    {
        if (id == call.Player.Id) return BuildPlayerTeam(call, call.Player);
        if (ComputerTeams.TryParseTeamID(id, out var championship, out var teamNumber)
            && call.Content.Championship(championship) is { } data)
        {
            var series = call.Content.Ladder.Series.Find(s => s.Championships.Contains(championship))?.ID ?? 0;
            var computerTeams = new ComputerTeams(call.Content, call.GetBannedStrategies(series));
            return computerTeams.Build(data, series, teamNumber, call.Week,
                ComputerTeams.GetTournamentTeamNumber(id) is >= 0 and var team
                    ? TournamentTeams.GetStrengthReduction(team)
                    : GetComputerTeamStrengthReduction(call, championship),
                [.. call.CurrentTeam.Drivers.Select(driver => driver.ItemId), .. unavailableDrivers]);
        }
        return BuildPlayerTeam(call, call.FindPlayer(id));
    }

    /// <summary>The data of a team that all players in its race see.</summary>
    /// <param name="player">Null for a computer team.</param>
    /// <param name="eventTeam">The team that an event lends the player; null if he races with his own.</param>
    /// <param name="eventData">The event that the race belongs to, if any.</param>
    public static OpponentData CreateOpponentData(GameContent content, string id, RaceTeam team, SeriesData series,
        PlayerRecord? player, TeamSerialized? eventTeam = null, EventChampionshipData? eventData = null)
    {
        var opponentData = new OpponentData
        {
            PlayFabId = id,
            TeamData = new()
            {
                Team = eventTeam ?? player?.CurrentTeam ?? new ComputerTeams(content).SerialiseTeam(team),
                Car1Perf = team.GetPerformance(0),
                Car2Perf = team.GetPerformance(1),
                QualifyingPower = new()
                    { Q1 = team.GetQualifyingPower(0, series.ID), Q2 = team.GetQualifyingPower(1, series.ID) },
            },
            UserData = new() { PlayFabId = id, DisplayName = player?.Name ?? ComputerTeams.GetTeamName(id)! },
            ProfileInfo = new() { PlayFabId = id },
        };
        if (player == null)
        {
            if (ComputerTeams.TryParseTeamID(id, out var championship, out var teamNumber)
                && content.Championship(championship) is { } data)
                opponentData.ProfileInfo.LiveryID =
                    new ComputerTeams(content).Livery(series, data, teamNumber, eventData);
            return opponentData;
        }
        opponentData.UserData.AvatarUrl = player.AvatarUrl;
        opponentData.UserData.VIPStatus = player.Membership;
        opponentData.ProfileInfo.LiveryID = player.Get(
            eventTeam == null ? PlayerDataKeys.PLAYER_LIVERY_ID : PlayerDataKeys.PLAYER_EVENT_LIVERY_ID,
            () => LiveryPropertiesEntry.DefaultLiveryID);
        opponentData.ProfileInfo.ProfileSelectionData = player.Cosmetics;
        opponentData.Reported = player.Tags.Contains(PlayerProfile.HiddenNameTag);
        opponentData.Hidden = player.Get(PlayerDataKeys.HIDE_TEAM_INFO);
        return opponentData;
    }

    /// <summary>
    /// The percentage of computer teams' cars that start with a defect, and the range of their remaining reliability.
    /// </summary>
    private const int DefectChancePercent = 3, MinDefectiveCarReliability = 5, MaxDefectiveCarReliability = 45;

    /// <summary>
    /// A team's stats in the form that the simulation reads. Cars in good condition never
    /// fail, so a few cars of computer teams start with a defect, and retire sooner or later.
    /// </summary>
    /// <param name="race">The race's seed.</param>
    public static PlayFabTeamStats.JsonEntry CreateRaceDeck(string id, RaceTeam team, int series, ulong race)
    {
        var isComputerTeam = ComputerTeams.TryParseTeamID(id, out _, out _);
        var stats = team.GetCarAndDriverRatings(series);
        var random = new Dice("trouble", race, id);
        foreach (var car in new[] { stats.Car1Stats!, stats.Car2Stats! })
            if (isComputerTeam && random.Chance(DefectChancePercent))
                car.REL = random.NextBetween(MinDefectiveCarReliability, MaxDefectiveCarReliability);
        return new() { id = id, B = isComputerTeam, RaceDeck = Json.Write(stats) };
    }

    /// <summary>
    /// How much weaker the computer teams are for a player who has raced in the same championship
    /// for a long time. At 0, they are as strong as usual. At 1, the best team is only as good
    /// as an average one usually is. Players aren't told.
    /// </summary>
    private static double GetComputerTeamStrengthReduction(ServerFunctionCall call, int championship)
    {
        if (championship != call.CareerProgress.Championship || championship is < 0 or > 20) return 0;
        var races = call.Player.Get(PrivateDataKeys.DrivenChampionshipRaceCount);
        return Math.Clamp(0.06 * (races - 1.5 * (7 + 0.6 * championship)), 0, 1);
    }

    public static int GetComputerTeamSkillLevel(string id) =>
        ComputerTeams.TryParseTeamID(id, out var championship, out var teamNumber)
            ? ComputerTeams.SkillLevel(championship, teamNumber)
            : 0;
}
