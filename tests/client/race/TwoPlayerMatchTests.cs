/*
 * Lets two games race each other for three laps and compares their standings and crews with each
 * other and with the match server's result. Before the race, the game with the server hires a
 * computer team's driver, or in an event both games select different teams. Play runs the script
 * on one thread per game, so the shared lists are filled under a lock and checked only after both
 * threads have ended. The game with the embedded server also moves the faulty network forward and
 * keeps a reference to the match, which the checks need later.
 */
using Backend;
using Career;
using MatchServer;
using VLTShared;

namespace Tests;

public class TwoPlayerMatchTests
{
    private static global::Game Game => global::Game.instance;

    [Theory]
    [InlineData(GameModes.Exhibition)]
    [InlineData(GameModes.Exhibition, true)]
    [InlineData(GameModes.Event)]
    public void Two_games_and_their_server_agree_on_the_finishing_order_and_on_the_driver_of_each_car(GameModes mode,
        bool hasBadConnection = false)
    {
        FaultyNetwork? network = null;
        Match? match = null;
        var tables = new List<(int[] Cars, string[] Crews)>();
        var warnings = new List<string>();
        // An event must be open when the games begin, so the start moves forward to one in which a
        // team can be selected. The other modes begin without delay.
        using (var games = new TwoGameInstances(mode == GameModes.Event
            ? RaceTestFixture.GetTimeUntilEvent(eventData => eventData.hasTeamSelect, RaceTestFixture.StartTime)
            : default))
            games.Play(() => Services.Current.ConfigureMatchServer = options =>
            {
                // Runs while the server is being configured, because the network needs the
                // server's address. Players are then given the network's address instead, so that
                // their traffic passes through it.
                if (hasBadConnection) network = new(options.Address);
                return options with { LapCount = 3, PublicHostName = network?.ListeningAddress.ToString() };
            }, player =>
            {
                var messageRouter = Services.Current.EmbeddedMatchServer?.MessageRouter;
                player.OnFrame = () =>
                {
                    // Only the first game has a router. The return keeps the second thread from
                    // stepping the network too, which would make it run at double speed.
                    if (messageRouter == null) return;
                    network?.Step(Engine.Clock.RealDelta);
                    // Keeps the first match that appears, so that its results can still be read
                    // after the games have closed.
                    match ??= messageRouter.Matches.FirstOrDefault();
                };
                var paid = false;
                // True from the start only for the second game outside events, which has nothing
                // to prepare. Otherwise a callback sets it.
                var ready = mode != GameModes.Event && messageRouter == null;
                if (mode == GameModes.Event)
                    Game.eventManager.SelectTeam(Game.eventManager.GetEventTeams()[messageRouter != null ? 1 : 2],
                        () => ready = true);
                // The player hires a driver of a computer team. In the other
                // player's game, too, that team must race without him.
                else if (messageRouter != null) HireDriverOfComputerTeam(() => ready = true);
                player.RunUntil(() => ready);
                MultiplayerClient.instance.data.SetGameMode(mode);
                Game.raceQueueManager.PayForRace(mode, () => paid = true);
                player.RunUntil(() => paid);
                Game.player.playerChampionshipData.GoRacing();
                Game.raceQueueManager.GoToRace();
                player.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
                player.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerPostRaceState));
                player.WaitForScreen("RacePodiumScreen");
                // Both threads can get here at the same time, and List does not allow simultaneous
                // writes. Which game comes first doesn't matter, as both entries must match the
                // server.
                lock (tables)
                {
                    tables.Add(([.. Game.sessionManager.standings.Select(car => car.id)],
                        [.. Game.sessionManager.eventResultsManager.driverResults.Select(DescribeCar)]));
                    warnings.AddRange(player.LoggedWarnings);
                }
            });
        network?.Dispose();

        Assert.Equal(2, match!.RaceSettingsAndTeams.Teams.Count(team => !team.isBot));
        // The index of a team gives its car ids: team 0 has cars 0 and 1, team 9 has 18 and 19.
        var places = match.Results!.Results.SelectMany((team, i) =>
            new[] { (Place: team.D1Pos, Car: 2 * i), (Place: team.D2Pos, Car: 2 * i + 1) });
        int[] finishingOrderOnServer = [.. places.OrderBy(car => car.Place).Select(car => car.Car)];
        Assert.Equal(finishingOrderOnServer, tables[0].Cars);
        Assert.Equal(finishingOrderOnServer, tables[1].Cars);
        Assert.Equal(tables[0].Crews, tables[1].Crews);
        // Both players' teams began with the same two drivers, and one team has replaced one of them. So
        // one driver races for both teams, except in an event, where each team has drivers of its own.
        Assert.Equal(mode == GameModes.Event ? 20 : 19,
            tables[0].Crews.Select(description => description.Split(',')[0]).Distinct().Count());
        // Without enough lost datagrams, the case would pass without having tested a bad
        // connection. Warnings are not checked here.
        if (hasBadConnection)
            Assert.True(network!.LostDatagramCount > 50);
        // Ignores warnings that the game froze, because they may only mean that the machine was busy.
        else
            Assert.DoesNotContain(warnings, text => !text.StartsWith("The game froze"));
    }

    /// <summary>
    /// The card's name must come first and contain no comma, because the test counts different
    /// drivers by the text before the first comma.
    /// </summary>
    private static string DescribeCar(RaceResultDriverEntry car) =>
        $"{car.driverCard!.name}, {car.driver.lastName}, {car.teamFrontend.teamName}, "
        + $"{car.teamFrontend.GetLiveryData()!.ID} on {car.teamFrontend.GetLiveryData()!.VehicleID}";

    private static void HireDriverOfComputerTeam(Action onDone)
    {
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account =>
            {
                // Searches the computer teams in order for a driver whom the account also knows.
                // First throws if there is none.
                var driverId = ComputerTeams.Ids(account.CareerProgress.Championship)
                    .SelectMany(id => RaceTeamBuilder.BuildTeam(account, id).Cars)
                    .First(car => account.Player.Driver(car.Driver.ID) != null).Driver.ID;
                account.Player.Driver(driverId)!.State.ContractRaceCount = 8;
                // Replaces the driver in the first seat, so this driver now races for two teams
                // and only 19 different names remain among 20 cars.
                account.CurrentTeam.Drivers[0].ItemId = driverId;
            });
        // The change was made directly in the backend, so the game has to load the deck again
        // before it can race with the new driver. Only then is onDone called.
        Game.userDataManager.RefreshPlayerDeck(false, _ =>
        {
            Game.player.team.driver1!.SetRemainingContractRaceCount(8);
            onDone();
        });
    }
}
