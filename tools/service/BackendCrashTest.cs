/*
 * Checks that balances stay exact while services, and optionally their database server, are killed
 * and restarted. Run first creates the players directly in storage, then starts the services and
 * one task per player. In each task a PlayerActionTester reads the balances, does one random
 * action, works out what the balances should be and compares them with a new reading. Meanwhile
 * the main loop kills processes, paced by the shared count of finished actions. A shared flag ends
 * the player tasks, and only then are the clients and services disposed.
 */
using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>
/// Kills a service again and again while players buy, race and upgrade. The test knows what each
/// call costs and gains, so it notices if a purchase or a race is lost or counted twice.
/// </summary>
public static class BackendCrashTest
{
    /// <summary>
    /// Series is used both to start the accounts and to choose the money pack and the championship,
    /// so the three always fit together.
    /// </summary>
    private const int PlayerCount = 6, Series = 1;

    /// <summary>
    /// Faults has one description for each action after which the balances were wrong, and is empty
    /// if all of them agreed.
    /// </summary>
    public sealed record Report(int ActionCount, int RepeatedCallCount, List<string> Faults);

    /// <param name="postgres">
    /// The database server that three services share. The test alternately kills one of the services and this
    /// server. Null to test a single service that keeps careers in a file.
    /// </param>
    public static async Task<Report> Run(int killCount, ulong seed, PrivatePostgres? postgres)
    {
        var careerFolder = Directory.CreateTempSubdirectory("undercut-kills-").FullName;
        // Has to come before the services start: it opens the same storage with a server of its
        // own, which it disposes before it returns.
        CreateRichPlayers(careerFolder, postgres, out var deviceIds);
        var services = Enumerable.Range(0, postgres == null ? 1 : 3)
            .Select(_ => new BackendServiceProcess(careerFolder, postgres?.ConnectionString, isClockAccelerated: true))
            .ToArray();
        // The addresses are read only once, so a restarted service must come back at the address
        // it had before.
        var clients = Array.ConvertAll(services, host => new BackendServiceClient(host.Address));
        var isTestOver = false;
        var faults = new List<string>();
        var actionCount = 0;
        var content = new GameContent();
        var players = deviceIds.Select(deviceId => new HeadlessPlayer(deviceId, clients)).ToList();
        // Each player has one task that does one thing at a time. The comparison of balances
        // relies on this, because a second action running alongside would change them unnoticed.
        // The player's index goes into the dice, so the players draw separate sequences.
        var playerTasks = players.Select((player, i) => Task.Run(async () =>
        {
            await player.LogIn();
            var checker = new PlayerActionTester(player, content, new Dice("deeds", seed, i));
            while (!Volatile.Read(ref isTestOver))
            {
                // The tasks run in parallel and List isn't thread-safe, hence the lock.
                if (await checker.CheckBalancesAfterRandomAction() is { } fault)
                    lock (faults)
                        faults.Add(fault);
                Interlocked.Increment(ref actionCount);
            }
        })).ToList();

        var random = new Dice("kills", seed);
        // With 100 actions done and a 3 drawn, the wait ends at 104, so even a 0 lets one action
        // finish between kills. Awaiting a failed player task rethrows its exception. Without
        // that, the loop would wait forever once no player was left to raise the count.
        for (var killIndex = 0; killIndex < killCount; killIndex++)
        {
            // Waits until some calls have succeeded since the last kill, and then a random time, before it kills again.
            for (var done = Volatile.Read(ref actionCount) + random.Next(8);
                Volatile.Read(ref actionCount) <= done;
                await Task.Delay(1))
                if (playerTasks.Find(task => task.IsFaulted) is { } failedTask)
                    await failedTask;
            await Task.Delay(random.Next(40));
            // Odd rounds hit the database and even ones a service. Five kills with a database are
            // three of services and two of the server. Without a database, each round kills the
            // single service.
            if (postgres != null && killIndex % 2 == 1)
            {
                postgres.Kill();
                postgres.Start();
            }
            else
            {
                var host = random.Pick(services);
                host.Kill();
                host.Restart();
            }
        }
        // The flag must be set before the wait, or the tasks would never end. Each player still
        // completes and checks the action under way, so the services have to stay up until then.
        Volatile.Write(ref isTestOver, true);
        await Task.WhenAll(playerTasks);
        foreach (var client in clients) client.Dispose();
        foreach (var host in services) host.Dispose();
        Directory.Delete(careerFolder, recursive: true);
        return new(actionCount, players.Sum(player => player.RepeatedCallCount), faults);
    }

    private static void CreateRichPlayers(string careerFolder, PrivatePostgres? postgres, out string[] deviceIds)
    {
        // The GUID keeps the IDs of different runs apart if they use the same database server.
        deviceIds = [.. Enumerable.Range(0, PlayerCount).Select(i => $"player-{i}-{Guid.NewGuid():N}")];
        using var server = new GameServer(new(careerFolder)
            { OpenStorage = postgres == null ? null : () => new PostgresStorage(postgres.ConnectionString) });
        foreach (var deviceId in deviceIds)
        {
            string? ticket = null;
            // The login comes first because it returns the player ID that the next two calls need.
            var player = ((LoginReply)server.HandleRequest(new LoginRequest(deviceId), ref ticket).Reply!).PlayerId;
            server.RunAs(player, call => NewAccount.StartInSeries(call, Series));
            server.MakeRich(player);
        }
    }

    /// <summary>
    /// Lets a player buy, race, hire staff and train his driver, and checks
    /// after each of these actions that his money and other values are right.
    /// </summary>
    private sealed class PlayerActionTester(HeadlessPlayer player, GameContent content, Dice random)
    {
        /// <summary>
        /// Takes the first item that gives money, has a token price and is available at this rank.
        /// A missing amount fails the comparison with 0, so Buy can read the amount without a null
        /// check. First throws if no item fits.
        /// </summary>
        private readonly ShopItem _moneyPack = Json
            .ReadFile<List<ShopItem>>(ContentFolder.Path("store", "Default.json"))
            .First(item => item.Details.B?.MN > 0 && item.Prices.ContainsKey("PT")
                && item.Details.IsAvailableForRank(Series));

        /// <summary>
        /// Records compare by value, so a single == checks all five numbers.
        /// </summary>
        private sealed record Balances(int Money, int Tokens, int Experience, int Staff, int Races);

        /// <summary>
        /// The values come from three separate requests. They fit together only because this player
        /// does nothing else in the meantime.
        /// </summary>
        private async Task<(Balances Purse, CareerDriver Driver)> ReadBalancesAndDriverCard()
        {
            var inventory = await player.SendRequest(new GetInventoryRequest());
            var headquarters = Json.Read<HeadquartersData>(
                (await player.SendRequest(new GetReadOnlyDataRequest(["Headquarters"]))).Data["Headquarters"]);
            // A player without a statistic for races counts as having driven none.
            var races = (await player.SendRequest(new GetStatisticsRequest(["Races"]))).Statistics.FirstOrDefault()
                ?.Value ?? 0;
            var driver = new CareerDriver(content, NewAccount.Drivers[0],
                DriverCardState.Read(inventory.Inventory.Find(item => item.ItemId == NewAccount.Drivers[0])!
                    .CustomData));
            return (
                new(inventory.VirtualCurrency["MN"], inventory.VirtualCurrency["PT"], driver.State.XP,
                    headquarters.StaffLevel, races), driver);
        }

        /// <returns>A description of the fault; null if there is none.</returns>
        public async Task<string?> CheckBalancesAfterRandomAction()
        {
            // Starts from a new reading rather than the last expected values, so one lost or
            // doubled action is reported once and not again after each later action.
            var (previousBalances, driver) = await ReadBalancesAndDriverCard();
            // If staff is at its maximum or experience is no longer useful, a drawn 2 or 3 becomes
            // a purchase. The fault text still shows the drawn number, so "deed 2" can mean a
            // purchase.
            var actionNumber = random.Next(4);
            var expectedBalances = actionNumber switch
            {
                0 => await Buy(previousBalances),
                1 => await Race(previousBalances),
                2 when previousBalances.Staff < content.Headquarters.levelData[0].MaxStaffLevel => await HireStaff(
                    previousBalances),
                3 when driver.IsMoreExperienceUseful => await TrainDriver(previousBalances, driver),
                _ => await Buy(previousBalances),
            };
            var currentBalances = (await ReadBalancesAndDriverCard()).Purse;
            return currentBalances == expectedBalances
                ? null
                : $"deed {actionNumber}: {previousBalances} became {currentBalances}, not {expectedBalances}";
        }

        private async Task<Balances> Buy(Balances balances)
        {
            // Each purchase gets a new CallId, which tells it apart from a repetition of an
            // earlier one.
            await player.SendRequest(new PurchaseItemRequest(_moneyPack.ItemId, "PT", _moneyPack.Prices["PT"],
                CallId: Guid.NewGuid().ToString("N")));
            return balances with
            {
                Money = balances.Money + _moneyPack.Details.B!.MN!.Value,
                Tokens = balances.Tokens - _moneyPack.Prices["PT"]
            };
        }

        private async Task<Balances> Race(Balances balances)
        {
            // The entry fee and promotion bonuses are taken from the content, but the reward and
            // the driver's experience from the reply. The test thus checks that what was reported
            // is what was stored. The experience in the reply is a total, so it replaces the old
            // value instead of being added.
            var championship = content.Championship(content.Series(Series)!.Championships[0])!;
            var result = await player.Race(19, 20);
            var rewards = result.RewardsResult;
            return balances with
            {
                Money = balances.Money - championship.RaceEntryFee + rewards.RewardsDelta.MN!.Value
                + (rewards.Promoted ? championship.PromotionBonus : 0),
                Tokens = balances.Tokens + (rewards.Promoted ? championship.PromotionBonusTokens : 0),
                Experience = result.DriverResults.Find(driver => driver.ID == NewAccount.Drivers[0])!.XP,
                Races = balances.Races + 1,
            };
        }

        private async Task<Balances> HireStaff(Balances balances)
        {
            // Staff levels start at 1 and the cost list at index 0, so going from level 3 to 4
            // costs what index 2 says. The caller has already ruled out the highest level.
            await player.Call(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }));
            return balances with
            {
                Money = balances.Money - content.Headquarters.staffData[balances.Staff - 1].UpgradeCost,
                Staff = balances.Staff + 1
            };
        }

        private async Task<Balances> TrainDriver(Balances balances, CareerDriver driver)
        {
            // The expected gain comes from the driver card as it was read before the purchase.
            await player.Call(server => server.Driver_PurchaseXP(new()));
            return balances with
            {
                Tokens = balances.Tokens - content.RemoteConfigInts["DriverXPPurchaseTokensCost"],
                Experience = balances.Experience + driver.ExperienceBoost,
            };
        }
    }
}
