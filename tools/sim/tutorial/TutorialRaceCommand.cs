/*
 * Plays the first two tutorial races with four kinds of player and prints one table row for each
 * combination. Run turns the remote percentages into tyre limits and starts RunRace once per seed,
 * in parallel. RunRace builds the teams, qualifies them, and simulates a race during which a
 * callback orders the player's pit stops. The player's team has to stay first in the list of
 * teams, because its cars and its result are later fetched by position.
 */
using Career;
using VLTShared;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace SimTool;

public sealed class TutorialRaceCommand : ISimCommand
{
    /// <summary>
    /// Opponents get the numbers from 1 upwards as their ids, so this id can't clash with theirs.
    /// Comparing with it decides who is a bot and who gets the start tyres of the strategy.
    /// </summary>
    private const string PlayerTeamId = "own";

    /// <summary>
    /// How a kind of player uses pit stops: he calls in his first and his second car when their tyres
    /// have worn down to these conditions, from 0 to 1. If a condition is negative, he never calls in that car.
    /// </summary>
    private sealed record PitStopStrategy(
        string Name,
        float FirstCarMinTyreCondition,
        float SecondCarMinTyreCondition,
        TyreOption Start = TyreOption.First);

    public string Name => "tutorial";
    public string Summary => "Simulates the first races of the tutorial and prints how new players do in them.";
    public string Usage => """
        --seeds N      races of each kind (60)
        Targets: players who follow the prompts are on the podium in nine of ten races, and players who react late aren't last.
        """;

    public int Run(Arguments arguments)
    {
        var raceCountPerStrategy = arguments.Number("seeds", 60);
        arguments.RejectUnreadArguments();

        var content = new GameContent();
        var teams = Json.ReadFile<List<TutorialSimTeamData>>(ContentFolder.Path("titledata", "TutorialSimTeams.json"));
        // The remote values are percentages, while tyre conditions run from 0 to 1, so 35 becomes
        // 0.35.
        var warning = content.RemoteConfigInts["TutorialD1TyresWarningPercentage"] / 100f;
        var wornTyreCondition = content.RemoteConfigInts["TutorialTyresDilemmaPercentage"] / 100f;
        PitStopStrategy[] pitStopStrategies =
        [
            new("follows the prompts", warning, content.RemoteConfigInts["TutorialD2TyresDilemmaPercentage"] / 100f),
            new("starts on hard tyres", wornTyreCondition, wornTyreCondition, TyreOption.Second),
            new("late", 0, 0),
            new("never stops", -1, -1),
        ];
        Console.WriteLine("                              won  podium  last  better car  other car  grid");
        for (var race = 1; race <= 2; race++)
            foreach (var pitStopStrategy in pitStopStrategies)
            {
                var results = new PlayfabPlayerResults.TeamResults[raceCountPerStrategy];
                // Race 1 takes the first OpponentTeamCount teams of the file and race 2 the next
                // ones, so the file needs at least twice that many. Each seed writes only its own
                // array element, so no lock is needed.
                Parallel.For(0, raceCountPerStrategy,
                    new() { MaxDegreeOfParallelism = Math.Max(1, Environment.ProcessorCount / 2) },
                    seed => results[seed] = RunRace(content,
                        teams.GetRange((race - 1) * TutorialRaceSetup.OpponentTeamCount,
                            TutorialRaceSetup.OpponentTeamCount), race, pitStopStrategy, seed));
                // A team's result is split into its better and its worse car. With places 2 and 7,
                // the race counts as a podium, and 7 goes into the average of the other car. The
                // column "last" counts races in which even the better car came 19th or lower. The
                // grid is read from seed 0 only.
                int[] best =
                        [.. results.Select(result => Math.Min(result.D1Pos, result.D2Pos))],
                    other = [.. results.Select(result => Math.Max(result.D1Pos, result.D2Pos))];
                Console.WriteLine(
                    $"race {race}, {pitStopStrategy.Name,-21} {best.Count(place => place == 1),4}  {best.Count(place => place <= 3),6}  {best.Count(place => place >= 19),4}  {best.Average(),10:0.0}  {other.Average(),9:0.0}  {results[0].Q1} {results[0].Q2}");
            }
        return 0;
    }

    private static PlayfabPlayerResults.TeamResults RunRace(GameContent content, List<TutorialSimTeamData> opponents,
        int race, PitStopStrategy pitStopStrategy, int seed)
    {
        var wornTyreCondition = content.RemoteConfigInts["TutorialTyresDilemmaPercentage"] / 100f;
        var championship = content.Championship(ChampionshipData.TutorialChampionshipID)!;
        // The position in this list becomes playerTeamIndex below, in the player data and in the
        // qualifying data alike, so the order mustn't change once the configuration is being
        // built.
        List<(string Id, TeamRaceStats Stats)> teams =
        [
            (PlayerTeamId,
                TutorialRaceSetup.GetPlayerTeamPerformance(content, CreateNewTeam(content),
                    content.RemoteConfigInts["TutorialSimPlayerPerformance"]))
        ];
        teams.AddRange(opponents.Select((team, i) =>
            ($"{i + 1}", TutorialRaceSetup.GetOpponentTeamPerformance(content, team))));
        // The seed isn't used here but only for the race itself, so the seeds of one strategy
        // differ in how the race goes and not in what is passed to qualifying.
        var grid = TutorialRaceSetup.Qualify(teams, (_, _) => 0);
        var config = new MSG_Wrapper_SetupTeamsConfig
        {
            playersJsonData = Json.Write(teams.Select(team => new PlayFabTeamStats.JsonEntry
                { id = team.Id, B = team.Id != PlayerTeamId, RaceDeck = Json.Write(team.Stats) })),
            playersSkillLevel = new short[teams.Count],
            playerData =
            [
                .. teams.Select((team, i) => new RSPPlayerData
                {
                    playerPlayfabID = team.Id,
                    isBot = team.Id != PlayerTeamId,
                    playerTeamIndex = (short)i,
                    rivalTeamIndex = 1,
                    car1TyreOption = GetStartTyres(team.Id),
                    car2TyreOption = GetStartTyres(team.Id),
                })
            ],
            qualifyingResults =
            [
                .. teams.Select((team, i) => new RSPPlayerQualifyingData
                {
                    playerPlayfabID = team.Id, playerTeamIndex = (short)i, car1SelectionTyre = 1, car2SelectionTyre = 1,
                    car1QualifyingPosition = Car(team.Id, 1).gridPos, car2QualifyingPosition = Car(team.Id, 2).gridPos,
                })
            ],
            gameModeID = (short)GameModes.Championship, championshipID = (short)championship.ID,
        };
        // Only every second entry of the championship is used: race 1 is entry 0 and race 2 is
        // entry 2.
        var circuitAndLayout = championship.Races[2 * (race - 1)];
        var setup = new RaceDefinition((Circuit.ECircuit)circuitAndLayout.circuit, circuitAndLayout.layout,
            (RaceSessionLength)championship.RaceLength)
        {
            RuleSet = "TwoCompounds"
        };
        var headlessRace = new HeadlessRace(RaceBalancingValues.CreateSimulationConfig(setup), config, seed);
        // The game asks early for the second car only once, and only in the first race.
        var secondCarMinTyreCondition = race == 1
            ? pitStopStrategy.SecondCarMinTyreCondition
            : Math.Min(pitStopStrategy.SecondCarMinTyreCondition, wornTyreCondition);
        // The callback stands in for the player. It captures the limit of the second car, so a
        // change made in one call still holds in the next.
        headlessRace.RunToEnd(() =>
        {
            // Stays entered until the callback returns, so the checks and the order below all run
            // within the context of this race.
            using var _ = headlessRace.Context.Enter();
            // The first two vehicles are the player's. A stop is ordered only while more than one
            // lap separates the car from the lap count: with 10 laps, lap 8 still allows it and
            // lap 9 doesn't. The status check leaves a car alone if something is already under way
            // for it.
            foreach (var car in headlessRace.Race.vehicleManager.vehicles[..2])
                if (headlessRace.Session.lapCount - car.timer.lap > 1
                    && car.strategy.status == SessionStrategy.Status.NoActionRequired
                    && car.setup.tyreSet.GetCondition()
                    <= (car.carID == 0
                        ? pitStopStrategy.FirstCarMinTyreCondition
                        : secondCarMinTyreCondition))
                {
                    car.strategy.OrderPitStop(true, GetRecommendedTyres(car), false, false, 0);
                    // Once the second car has stopped early, it next stops only at the ordinary
                    // limit. With limits of 0.6 and 0.4, the first order comes at 0.6 and later
                    // ones at 0.4.
                    if (car.carID == 1)
                        secondCarMinTyreCondition = Math.Min(secondCarMinTyreCondition, wornTyreCondition);
                }
        });
        return headlessRace.BuildResults().Results[0];

        short GetStartTyres(string id) => (short)(id == PlayerTeamId ? pitStopStrategy.Start : TyreOption.AutoPick);

        // Qualifying numbers a team's cars 1 and 2, whereas the vehicles in the race have the
        // carIDs 0 and 1. Each car must be in the grid, since the callers read its position
        // without a check for null.
        PlayfabQualifyingPlayerResult Car(string id, int car) =>
            grid.Find(entry => entry.playfabID == id && entry.carID == car)!;
    }

    /// <summary>
    /// The tyres that the game recommends at a pit stop: the softer ones if
    /// they last until the end of the race, or else the harder ones.
    /// </summary>
    private static TyreOption GetRecommendedTyres(RacingVehicle car)
    {
        // The distance is counted in points of the track path, not in metres, and GetMaxDistance
        // is compared in the same unit. With 5 laps left on a path of 1000 points, the tyres must
        // last 5000. Progress within the current lap is ignored.
        var left = (car.race.sessionManager.lapCount - car.timer.lap)
            * car.race.circuitScene.GetTrackPath().data.length;
        return car.strategy.GetNewTyre(TyreOption.First).GetMaxDistance() >= left
            ? TyreOption.First
            : TyreOption.Second;
    }

    /// <summary>The team of a new player: two drivers, one engine, and the first parts.</summary>
    private static RaceTeam CreateNewTeam(GameContent content)
    {
        var parts = PartsRules.CreateBasicParts(content);
        var engineer = new Engineer { pitstop = 2 };
        // A fixed time instead of the clock, so that the team doesn't depend on when the command
        // is run.
        var now = new DateTime(2026, 3, 4, 10, 0, 0, DateTimeKind.Utc);
        // Drivers and strategies are paired by index, so the new account must list at least two of
        // each. Both cars share the same parts and the same engineer.
        var cars = Backend.NewAccount.Drivers.Take(2).Select((driver, i) => RaceCarBuilder.Car(i,
            new(content, driver, new()), content.Strategy(Backend.NewAccount.Strategies[i])!,
            content.Engine("EC0")!, new(), parts, content.Engineers.GetPitStopTime(engineer, new()), now)).ToArray();
        return new(content, cars[0], cars[1]);
    }
}
