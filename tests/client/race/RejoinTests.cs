/*
 * Plays one online race across two runs of the game: the first pays for it and is disposed of
 * while racing, and the second must get back into the race without paying or queueing again. The
 * service and the match server run inside the test and outlive both runs, which share one profile
 * folder.
 */
using System.Net;
using Backend;
using VLTShared;

namespace Tests;

/// <summary>A game that plays at a service of its own process, in real time, as players do.</summary>
public class RejoinTests
{
    [Fact]
    public void A_game_that_was_killed_in_a_race_is_back_in_it_after_its_start()
    {
        var folder = Directory.CreateTempSubdirectory("undercut-rejoin-").FullName;
        // Both servers log into this list, so a single line from either one fails the test at the
        // end.
        var notes = new List<string>();
        using var world = new Engine.World(new() { ContentFolder = ContentFolder.Root });
        using var server = new GameServer(new(Path.Combine(folder, "service")) { ClientVersion = VersionUtility.GetVersion(), Log = notes.Add });
        using var service = new BackendService(server, new ServiceOptions());
        using var matches = OwnMatchServer.StartHere(address => new(address, server.Matches, server.Clock)
        {
            Times = new() { Setup = 8, Grid = 2, Lights = 2 }, Log = notes.Add,
        });
        using (var game = Start())
        {
            Live(game, () => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
            var paid = false;
            MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
            global::Game.instance.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
            Live(game, () => paid);
            global::Game.instance.player.playerChampionshipData.GoRacing();
            global::Game.instance.raceQueueManager.GoToRace();
            Live(game, IsRacing);
        }
        using (var game = Start())
        {
            Live(game, IsRacing);
            Live(game, () => RaceRun.Session.standings.Exists(car => car.speed > 0));
            // A second match here would mean that the game had been given a new race instead of
            // its old one.
            Assert.Single(matches.Hub.Matches);
        }
        Assert.Empty(notes);

        GameRun Start() => new(new() { Profile = Path.Combine(folder, "game"), Backend = service.Address, Language = "English", HasWindow = true });
    }

    private static bool IsRacing() => global::Game.IsActive() && global::Game.instance.stateManager.IsInState(EGameState.MultiplayerRaceState);

    /// <summary>
    /// Runs 30 frames per second of real time until the condition holds, which is tested before the
    /// first frame too. After the frame with index 30, 1000 ms should have passed; if only 900
    /// have, it waits for 100. A game that lags behind runs on without waiting.
    /// </summary>
    private static void Live(GameRun game, Func<bool> holds)
    {
        using var pause = new ManualResetEventSlim();
        var watch = System.Diagnostics.Stopwatch.StartNew();
        for (var frames = 0; !holds(); frames++)
        {
            Assert.True(watch.Elapsed.TotalSeconds < 90, $"{UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? global::Game.instance.stateManager.currentState?.type : null)}");
            game.World.Frames(1);
            var ahead = frames * 1000 / 30 - (int)watch.ElapsedMilliseconds;
            if (ahead > 0) pause.Wait(ahead);
        }
    }
}
