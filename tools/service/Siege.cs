using System.Diagnostics;
using System.Net.Http.Headers;
using System.Net.Sockets;
using System.Text;
using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>
/// Everything that a hostile caller can send, at once and on this machine only, with honest players behind the same address who
/// mustn't notice.
/// </summary>
public static class Siege
{
    /// <param name="Refused">How often an honest player had to ask again.</param>
    /// <param name="Slowest">The honest players' waits for an answer, in milliseconds: the middle one, and one in a hundred.</param>
    public sealed record Report(int Attacks, int Races, int Refused, double Middle, double Slowest, List<string> Faults);

    private const int HonestPlayers = 5;

    private static readonly string[] Words =
    [
        "'; DROP TABLE players; --", "\" OR 1=1 --", "../../../../etc/passwd", "..\\..\\career.db", "$(reboot)", "\u202Eevil", "a\0b", "{{7*7}}", "%00", "<b>x</b>",
        new('x', 100_000), "null", "-1", "999999999999999999999",
    ];

    /// <param name="pause">Of each attacker after each attack, and of a player after a race; the longer, the more is left of the machine.</param>
    public static async Task<Report> Run(TimeSpan span, ulong seed, TimeSpan pause = default)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-siege-").FullName;
        var clock = new GameClock();
        var log = new List<string>();
        using var server = new GameServer(new(folder) { Clock = clock, Log = text => { lock (log) log.Add(text); } });
        using var service = new BackendService(server, 0);
        using var http = new HttpCaller(service.Address, isPatient: true);
        using var enemies = new HttpCaller(service.Address);
        var honest = Enumerable.Range(0, HonestPlayers).Select(number => new Caller(http, $"an-honest-player-{number}")).ToArray();
        foreach (var player in honest)
        {
            await player.LogIn();
            server.MakeRich(player.PlayerId);
        }
        var watch = Stopwatch.StartNew();
        var (attacks, waits, faults) = (0, new List<double>(), new List<string>());

        Func<Dice, Task>[] ways = [Flood, Forge, Replay, Impersonate, HalfRequest, MegabytesOfNothing, Garbage, Strangers];
        var sieges = ways.Select((way, i) => Task.Run(async () =>
        {
            var luck = new Dice("siege", seed, i);
            while (watch.Elapsed < span)
            {
                try
                {
                    await way(luck);
                }
                catch (Exception error) when (error is IOException or SocketException or HttpRequestException or TaskCanceledException)
                {
                    // Thrown out. It comes back.
                }
                Interlocked.Increment(ref attacks);
                await Task.Delay(pause);
            }
        })).ToList();

        await Task.WhenAll(honest.Select(player => Task.Run(async () =>
        {
            while (watch.Elapsed < span)
            {
                var before = await player.Ask(new GetInventoryRequest());
                clock.Move(TimeSpan.FromMinutes(3));
                var started = watch.Elapsed;
                var race = await player.Race(19, 20);
                lock (waits) waits.Add((watch.Elapsed - started).TotalMilliseconds / 4);
                var after = await player.Ask(new GetInventoryRequest());
                if (race.RewardsResult.Rewards!.MN != after.VirtualCurrency["MN"]) Fault($"The purse holds {after.VirtualCurrency["MN"]}, not {race.RewardsResult.Rewards.MN}.");
                if (before.Inventory.Count > after.Inventory.Count) Fault("Cards are gone.");
                // Nobody is more eager than that, and his address has that much for him whatever else it sends.
                await Task.Delay(pause + TimeSpan.FromMilliseconds(500));
            }
        })));
        await Task.WhenAll(sieges);
        if (!server.Storage.Answers()) faults.Add("The storage doesn't answer.");
        faults.AddRange(log.Where(line => line.Contains(" broke (") && !line.Contains("JsonException")).DistinctBy(line => line.Split('(')[0]));
        service.Dispose();
        server.Dispose();
        Directory.Delete(folder, recursive: true);
        waits.Sort();
        return new(attacks, waits.Count, honest.Sum(player => player.Repeats), waits[waits.Count / 2], waits[(int)(waits.Count * 0.99)], faults);

        async Task Flood(Dice luck)
        {
            var enemy = new Caller(enemies, "the-flood-" + luck.Next(5));
            await enemy.LogIn();
            var ticket = (await enemies.Ask(new LoginRequest("the-flood-" + luck.Next(5)), null)).Ticket;
            await Task.WhenAll(Enumerable.Range(0, 200).Select(_ => enemies.Ask(new GetInventoryRequest(), ticket)));
        }

        async Task Forge(Dice luck)
        {
            var ticket = (await enemies.Ask(new LoginRequest("the-forger"), null)).Ticket;
            var before = (await enemies.Ask(new GetInventoryRequest(), ticket)).Reply;
            foreach (var price in new[] { 0, 1, -1000, int.MinValue })
                await enemies.Ask(new PurchaseItemRequest("money_0_small", luck.Pick(["PT", "MN", "EC", "XX"]), price, luck.Pick([null!, "DailyDeals", "Default"])), ticket);
            await enemies.Ask(FunctionCall.Of(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(Caller.Result("x", 1, 2)) })).AsRequest(), ticket);
            var after = (await enemies.Ask(new GetInventoryRequest(), ticket)).Reply;
            if (before != null && after != null && after.VirtualCurrency["MN"] + after.VirtualCurrency["PT"] > before.VirtualCurrency["MN"] + before.VirtualCurrency["PT"])
                Fault("A forged request paid.");
        }

        async Task Replay(Dice luck)
        {
            var ticket = (await enemies.Ask(new LoginRequest("the-parrot"), null)).Ticket;
            var call = FunctionCall.Of(server => server.Retention_ClaimFreeReward()).AsRequest($"{luck.NextBits()}");
            var answers = await Task.WhenAll(Enumerable.Range(0, 20).Select(_ => enemies.Ask(call, ticket)));
            // Whoever comes too early may ask again, and get it then.
            if (answers.Select(answer => answer.Reply?.FunctionResult).OfType<string>().Distinct().Count(text => Json.Read<RetentionFreeClaimResponse>(text).claimed) > 1) Fault("A replayed call was paid twice.");
        }

        async Task Impersonate(Dice luck)
        {
            var ticket = (await enemies.Ask(new LoginRequest("the-impostor"), null)).Ticket;
            var data = (await enemies.Ask(new GetReadOnlyDataRequest(null, honest[0].PlayerId), ticket)).Reply?.Data;
            if (data?.Keys.Except(["LiveryID", "EventLiveryID", "CosmeticSelection"]).Any() == true) Fault("A stranger reads what isn't his.");
            if ((await enemies.Ask(new GetPlayerProfileRequest(honest[0].PlayerId), ticket)).Reply?.ContactEmail != null) Fault("A stranger reads the address.");
            await enemies.Ask(FunctionCall.Of(server => server.ResetProgress()).AsRequest() with { ArgumentJson = Json.Write(new RequestBase { currentPlayerId = honest[0].PlayerId }) }, ticket);
            if ((await enemies.Ask(new GetInventoryRequest(), honest[0].PlayerId)).Reply != null) Fault("An id passes for a ticket.");
        }

        async Task HalfRequest(Dice luck)
        {
            using var socket = new TcpClient();
            await socket.ConnectAsync("127.0.0.1", new Uri(service.Address).Port);
            await socket.GetStream().WriteAsync(Encoding.ASCII.GetBytes(luck.Pick([
                "POST /LoginRequest HTTP/1.1\r\nHost: x\r\nContent-Type: application/json\r\nContent-Length: 500\r\n\r\n{", "POST /Log", "GET", "\0\0\0\0", ""])));
            // A quarter of them stays and says nothing more.
            await Task.Delay(luck.Chance(25) ? 2000 : 5);
        }

        async Task MegabytesOfNothing(Dice luck)
        {
            using var client = new HttpClient();
            using var nothing = new ByteArrayContent(new byte[luck.Pick([900_000, 5_000_000])]);
            nothing.Headers.ContentType = new MediaTypeHeaderValue("application/json");
            (await client.PostAsync(service.Address + "LoginRequest", nothing)).Dispose();
        }

        async Task Garbage(Dice luck)
        {
            var ticket = (await enemies.Ask(new LoginRequest("garbage-" + luck.Next(5)), null)).Ticket;
            var word = luck.Pick(Words);
            var name = (await enemies.Ask(new UpdateDisplayNameRequest(word), ticket)).Reply?.DisplayName;
            if (name != null && name.Any(char.IsControl)) Fault($"{name} is no name.");
            if ((await enemies.Ask(new GetContentAddressRequest(word), ticket)).Reply != null) Fault($"{word} is no content.");
            await enemies.Ask(new UpdateAvatarUrlRequest("https://x/" + word), ticket);
            await enemies.Ask(new GetLeaderboardRequest(word, int.MaxValue, int.MinValue, luck.Next(9) - 4), ticket);
            await enemies.Ask(new GetPlayerProfileRequest(word), ticket);
            await enemies.Ask(new GetTitleDataRequest([null!]), ticket);
            var function = luck.Pick([.. FunctionTable.All.Values]);
            var argument = luck.Pick(["null", "[]", "{", new('[', 5000), "{\"players\":[null,null]}", "{\"PlayFabIds\":null}",
                .. function.Request?.GetFields().Select(field => $"{{\"{field.Name}\":{luck.Pick(["null", "[null]", "1e99", Json.Write(word)])}}}") ?? []]);
            await enemies.Ask(new ExecuteFunctionRequest(function.Name, argument, word), ticket);
        }

        async Task Strangers(Dice luck) => await enemies.Ask(new LoginRequest($"stranger-{luck.NextBits()}"), null);

        void Fault(string what)
        {
            lock (faults)
                if (!faults.Contains(what)) faults.Add(what);
        }
    }
}
