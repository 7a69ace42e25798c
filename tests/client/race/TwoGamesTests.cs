/*
 * Plays a three-lap exhibition race in two games and checks that both standings match the server's
 * result, once directly and once through a BadLine. Both games run the same script, but only the
 * one that owns the match server has a hub, so it alone steps the line and captures the match. The
 * locals outside the script are shared by both games and are checked after Play returns.
 */
using MatchServer;
using VLTShared;

namespace Tests;

public class TwoGamesTests
{
    private static global::Game Game => global::Game.instance;

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Two_games_and_their_server_agree_on_all_twenty_places(bool isBad)
    {
        BadLine? line = null;
        Match? match = null;
        var tables = new List<int[]>();
        var warnings = new List<string>();
        var atHome = 0;
        using (var games = new TwoGames())
            games.Play(() => Services.Current.ArrangeMatches = options =>
            {
                // The line needs the server's address, so it can only be made here. Its own
                // address then becomes PublicName, which stays null without a bad line.
                if (isBad) line = new(options.Address);
                return options with { Laps = 3, PublicName = line?.Address.ToString() };
            }, player =>
            {
                var hub = Services.Current.OwnMatchServer?.Hub;
                player.EachFrame = () =>
                {
                    if (hub == null) return;
                    line?.Step(Engine.Clock.RealDelta);
                    match ??= hub.Matches.FirstOrDefault();
                };
                Interlocked.Increment(ref atHome);
                // Neither game pays before both have arrived.
                player.Until(() => Volatile.Read(ref atHome) == 2);

                var paid = false;
                MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
                Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
                player.Until(() => paid);
                Game.player.playerChampionshipData.GoRacing();
                Game.raceQueueManager.GoToRace();
                player.Until(() => Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
                player.Until(() => Game.stateManager.IsInState(EGameState.MultiplayerPostRaceState));
                player.Screen("RacePodiumScreen");
                lock (tables)
                {
                    tables.Add([.. Game.sessionManager.standings.Select(car => car.id)]);
                    warnings.AddRange(player.Warnings);
                }
            });
        line?.Dispose();

        Assert.Equal(2, match!.Plan.Teams.Count(team => !team.isBot));
        // Team i has cars 2i and 2i + 1, so team 3 has cars 6 and 7. Sorting them by place gives
        // the ids in the order that the standings use.
        var places = match.Results!.Results.SelectMany((team, i) => new[] { (Place: team.D1Pos, Car: 2 * i), (Place: team.D2Pos, Car: 2 * i + 1) });
        int[] truth = [.. places.OrderBy(car => car.Place).Select(car => car.Car)];
        Assert.Equal(truth, tables[0]);
        Assert.Equal(truth, tables[1]);
        if (isBad) Assert.True(line!.Lost > 50);
        // A busy machine is nobody's fault.
        else Assert.DoesNotContain(warnings, text => !text.StartsWith("The game stood still"));
    }
}
