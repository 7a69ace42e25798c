using Career;
using VLTShared;

namespace Backend;

/// <summary>Somebody the player has raced in a room of friends.</summary>
public sealed class KnownFriend { public string Id = ""; public long Raced; }

/// <summary>The match servers' rooms, in which friends meet, and the races that start there. Those cost and pay nothing.</summary>
public sealed partial class MatchBackend
{
    public const string GroupKey = "GroupData", FriendsKey = "$friends";
    private const string RoomsKey = "GroupsServerData";
    private const int MaxFriends = 200;

    /// <summary>The letters with which the codes of a server's rooms end. No two servers have the same.</summary>
    private string LettersFor(string key, List<(string Key, KnownServer Server)> servers)
    {
        if (servers.Find(known => known.Key == key).Server is { Letters.Length: RoomCodes.OfServer } own) return own.Letters;
        var random = server.Luck();
        while (true)
        {
            var letters = string.Concat(Enumerable.Range(0, RoomCodes.OfServer).Select(_ => RoomCodes.Alphabet[random.Next(RoomCodes.Alphabet.Length)]));
            if (!servers.Exists(known => known.Server.Letters == letters)) return letters;
        }
    }

    /// <summary>Adds the addresses of the servers that hold rooms. Games find the right one by the end of a room's code.</summary>
    private Dictionary<string, string> NameRooms(ISession session, Dictionary<string, string> data)
    {
        var key = server.TitleData.StoredKey(RoomsKey);
        if (!data.ContainsKey(key)) return data;
        var open = AliveServers(session).Where(AcceptsThisVersion).Select(report => report.Instance).ToHashSet();
        return new(data)
        {
            [key] = Json.Write(new PWFCodeResolverData
            {
                data = [.. Servers(session).Where(known => open.Contains(known.Server.Report.Instance)).Select(known => new PWFCodeResolverDataEntry
                {
                    code = known.Server.Letters, ipv4Address = known.Server.Report.Address, certificate = known.Server.Report.Certificate,
                })],
            }),
        };
    }

    // ---- Rooms ----

    public IReadOnlyList<CircuitEntry> LobbyCircuits => field ??= [.. _circuits.Value.Circuits.Where(circuit => circuit.PWFSelectable)];

    public LobbyPass? EnterLobby(string player, string code) => server.RunAs(player, call =>
    {
        // A player whose paid race still runs on another server stays out: a race from
        // this room would take its place, and neither result nor fee would come back.
        if (call.CareerProgress.Series < EventClock.FirstSeries || !Forget(call)) return null;
        call.Player.Set(GroupKey, new PlayerReconnectGroupData { groupCode = code, gameVersion = server.GameVersion });
        return new LobbyPass(call.CareerProgress.Series, call.Player.Membership == VIPStatus.GoldVIP, call.Random.NextBits());
    });

    public void LeaveLobby(string player, string code) => server.RunAs(player, call =>
    {
        if (RoomOf(call.Player) == code) call.Player.Remove(GroupKey);
    });

    /// <summary>
    /// Takes the player out of a room from before an update. Its server is gone, and
    /// after an update the game doesn't look for it, so nothing else would clear it.
    /// </summary>
    public void ForgetRoom(ServerCall call)
    {
        if (call.Player.Has(GroupKey) && call.Player.Get<PlayerReconnectGroupData>(GroupKey).gameVersion != server.GameVersion) call.Player.Remove(GroupKey);
    }

    /// <summary>The code of the room that the player is in; empty when he is in none.</summary>
    public static string RoomOf(PlayerRecord player) => player.Has(GroupKey) ? player.Get<PlayerReconnectGroupData>(GroupKey).groupCode : "";

    // ---- Races ----

    private static (PaidFee Fee, RaceTicket Ticket) EnterAmongFriends(ServerCall call, MatchPlan plan)
    {
        call.Player.Set("ChampionshipRaceData", new ChampionshipRaceData { Championship = (short)call.CareerProgress.Championship, GameMode = (short)GameModes.PlayWithFriends });
        return (new() { Mode = GameModes.PlayWithFriends },
            new() { Mode = GameModes.PlayWithFriends, Championship = call.CareerProgress.Championship, Series = call.CareerProgress.Series, Seed = plan.Seed, Started = call.NowMs });
    }

    private List<int> RainOver(CircuitEntry circuit) => _climates.Value.ClimateData[circuit.Climate] is { canRain: true, allowableCurves.Count: > 0 } climate
        ? climate.allowableCurves : _climates.Value.ClimateData.First(other => other is { canRain: true, allowableCurves.Count: > 0 }).allowableCurves;

    /// <summary>
    /// Puts the computer teams last on the grid: in races of friends only,
    /// they neither drive nor are shown, but still have their places.
    /// </summary>
    private static void PutComputersLast(List<PlayfabQualifyingPlayerResult> cars)
    {
        var place = (short)0;
        foreach (var car in cars.OrderBy(car => ComputerTeams.TryParse(car.playfabID, out _, out _)).ThenBy(car => car.gridPos).ToArray()) car.gridPos = ++place;
    }

    /// <summary>Makes players who race from the same room friends of each other.</summary>
    private static void MakeFriends(ServerCall[] players)
    {
        foreach (var call in players)
        {
            var friends = call.Player.Get<List<KnownFriend>>(FriendsKey);
            foreach (var other in players.Where(other => other != call))
            {
                friends.RemoveAll(known => known.Id == other.Player.Id);
                friends.Insert(0, new() { Id = other.Player.Id, Raced = call.NowMs });
            }
            if (friends.Count > MaxFriends) friends.RemoveRange(MaxFriends, friends.Count - MaxFriends);
            call.Player.Save();
        }
    }

    public static List<KnownFriend> FriendsOf(PlayerRecord player) => player.Get<List<KnownFriend>>(FriendsKey);
}
