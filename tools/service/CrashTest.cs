/*
 * Tests that careers survive kills, with one service on a career file or three on a shared
 * Postgres. Six players work from concurrent tasks while the main loop kills and restarts a
 * process. In each deed, a player reads his balances, makes one random call, works out what he
 * must have now and reads again; a difference becomes a fault. The tasks and the loop share the
 * flag over, the counter deeds and the list faults.
 */
using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>
/// Kills a service again and again while players buy, race and upgrade. The cost and the effect of
/// each call are known beforehand, so the test notices at once if anything is lost or happens twice.
/// </summary>
public static class CrashTest
{
    private const int Players = 6, Series = 1;

    public sealed record Report(int Deeds, int Repeats, List<string> Faults);

    /// <param name="postgres">The database server that three services share, and that is killed in turn with them; null to keep careers in a file.</param>
    public static async Task<Report> Run(int kills, ulong seed, PrivatePostgres? postgres)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-kills-").FullName;
        // Runs to its end, and so closes its own server, before the first service process opens
        // the same careers.
        Enrich(folder, postgres, out var devices);
        var hosts = Enumerable.Range(0, postgres == null ? 1 : 3).Select(_ => new ServiceProcess(folder, postgres?.Address, hurry: true)).ToArray();
        var ways = Array.ConvertAll(hosts, host => new ServiceClient(host.Address));
        var (over, faults, deeds) = (false, new List<string>(), 0);
        var content = new CareerContent();
        var players = devices.Select(device => new PlayerClient(device, ways)).ToList();
        var work = players.Select((player, i) => Task.Run(async () =>
        {
            await player.LogIn();
            var witness = new PlayerChecker(player, content, new Dice("deeds", seed, i));
            while (!Volatile.Read(ref over))
            {
                if (await witness.Act() is { } fault)
                    lock (faults) faults.Add(fault);
                // Also counts a deed that showed a fault. The kill loop waits for this number to
                // rise.
                Interlocked.Increment(ref deeds);
            }
        })).ToList();

        var random = new Dice("kills", seed);
        // With 10 deeds done and a draw of 3, done is 13, so the kill waits for the 14th. If a
        // player's task has failed, awaiting it throws here; otherwise the count might stand still
        // and the loop never end.
        for (var kill = 0; kill < kills; kill++)
        {
            // Waits until some calls have succeeded since the last kill, and then kills at a random moment.
            for (var done = Volatile.Read(ref deeds) + random.Next(8); Volatile.Read(ref deeds) <= done; await Task.Delay(1))
                if (work.Find(task => task.IsFaulted) is { } broken) await broken;
            await Task.Delay(random.Next(40));
            // With a database, kills 0, 2 and 4 hit a service and 1, 3 and 5 the database. With a
            // career file, each kill hits the one service.
            if (postgres != null && kill % 2 == 1)
            {
                postgres.Kill();
                postgres.Start();
            }
            else
            {
                var host = random.Pick(hosts);
                host.Kill();
                host.Restart();
            }
        }
        // Each player first finishes the deed he is in, and that needs running services. So they
        // are disposed of only after all tasks have ended.
        Volatile.Write(ref over, true);
        await Task.WhenAll(work);
        foreach (var way in ways) way.Dispose();
        foreach (var host in hosts) host.Dispose();
        Directory.Delete(folder, recursive: true);
        return new(deeds, players.Sum(player => player.Repeats), faults);
    }

    private static void Enrich(string folder, PrivatePostgres? postgres, out string[] devices)
    {
        // The Guid makes the names new in each run, so a database that already holds players can't
        // hand back an old career.
        devices = [.. Enumerable.Range(0, Players).Select(i => $"player-{i}-{Guid.NewGuid():N}")];
        using var server = new GameServer(new(folder) { Storage = postgres == null ? null : () => new PostgresStorage(postgres.Address) });
        foreach (var device in devices)
        {
            string? ticket = null;
            var player = ((LoginReply)server.Handle(new LoginRequest(device), ref ticket).Reply!).PlayerId;
            server.RunAs(player, call => NewAccount.Season(call, Series));
            server.MakeRich(player);
        }
    }

    /// <summary>Makes a player's calls, and compares his money and items with what he must have afterwards.</summary>
    private sealed class PlayerChecker(PlayerClient player, CareerContent content, Dice random)
    {
        /// <summary>
        /// A pack that costs tokens and gives money, so that one purchase moves both balances.
        /// First throws if the store has no such pack.
        /// </summary>
        private readonly ShopItem _pack = Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", "Default.json"))
            .First(item => item.Details.B?.MN > 0 && item.Prices.ContainsKey("PT") && item.Details.IsAvailableForRank(Series));

        /// <summary>
        /// Being a record, it compares by value, so a single == in Act checks all five numbers.
        /// </summary>
        private sealed record Balances(int Money, int Tokens, int Experience, int Staff, int Races);

        private async Task<(Balances Purse, DriverCardState Driver)> ReadBalances()
        {
            var inventory = await player.Ask(new GetInventoryRequest());
            var headquarters = Json.Read<HeadquartersData>((await player.Ask(new GetReadOnlyDataRequest(["Headquarters"]))).Data["Headquarters"]);
            var races = (await player.Ask(new GetStatisticsRequest(["Races"]))).Statistics.FirstOrDefault()?.Value ?? 0;
            var driver = DriverCardState.Read(inventory.Inventory.Find(item => item.ItemId == NewAccount.Drivers[0])!.CustomData);
            return (new(inventory.VirtualCurrency["MN"], inventory.VirtualCurrency["PT"], driver.XP, headquarters.StaffLevel, races), driver);
        }

        /// <returns>A description of the fault; null if there is none.</returns>
        public async Task<string?> Act()
        {
            var (before, driver) = await ReadBalances();
            // A drawn 2 or 3 turns into a purchase once the staff or the driver is at the limit.
            // The fault text still gives the drawn number.
            var deed = random.Next(4);
            var expected = deed switch
            {
                0 => await Buy(before),
                1 => await Race(before),
                2 when before.Staff < content.Headquarters.levelData[0].MaxStaffLevel => await HireStaff(before),
                3 when DriverRules.CanLearnMore(content, NewAccount.Drivers[0], driver) => await Train(before, driver),
                _ => await Buy(before),
            };
            var after = (await ReadBalances()).Purse;
            return after == expected ? null : $"deed {deed}: {before} became {after}, not {expected}";
        }

        private async Task<Balances> Buy(Balances balances)
        {
            await player.Ask(new PurchaseItemRequest(_pack.ItemId, "PT", _pack.Prices["PT"], CallId: Guid.NewGuid().ToString("N")));
            return balances with { Money = balances.Money + _pack.Details.B!.MN!.Value, Tokens = balances.Tokens - _pack.Prices["PT"] };
        }

        private async Task<Balances> Race(Balances balances)
        {
            var championship = content.Championship(content.Series(Series)!.Championships[0])!;
            var settled = await player.Race(19, 20);
            var rewards = settled.RewardsResult;
            // The prizes and the experience come from the reply, so this checks that the stored
            // career agrees with the reply, not that the prizes are right. A fee of 100, a prize
            // of 250 and a promotion bonus of 50 must raise the money by 200.
            return balances with
            {
                Money = balances.Money - championship.RaceEntryFee + rewards.RewardsDelta.MN!.Value + (rewards.Promoted ? championship.PromotionBonus : 0),
                Tokens = balances.Tokens + (rewards.Promoted ? championship.PromotionBonusTokens : 0),
                Experience = settled.DriverResults.Find(driver => driver.ID == NewAccount.Drivers[0])!.XP,
                Races = balances.Races + 1,
            };
        }

        private async Task<Balances> HireStaff(Balances balances)
        {
            await player.Call(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }));
            // Costs are listed from level 1, so going from level 1 to 2 costs staffData[0]. Act
            // calls this only while Staff is below the maximum.
            return balances with { Money = balances.Money - content.Headquarters.staffData[balances.Staff - 1].UpgradeCost, Staff = balances.Staff + 1 };
        }

        /// <summary>
        /// The gain is computed from the driver as he was before the call, so the state that Act
        /// read first has to be passed in.
        /// </summary>
        private async Task<Balances> Train(Balances balances, DriverCardState driver)
        {
            await player.Call(server => server.Driver_PurchaseXP(new()));
            return balances with
            {
                Tokens = balances.Tokens - content.Numbers["DriverXPPurchaseTokensCost"],
                Experience = balances.Experience + DriverRules.GetExperienceBoost(content, NewAccount.Drivers[0], driver),
            };
        }
    }
}
