using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// A friend of a player: somebody who was in the same room as he when they raced each
/// other. <c>Raced</c> is the time of their last such race, in milliseconds.
/// </summary>
public sealed class Friend
{
    public string Id = "";
    public long Raced;
}

/// <summary>
/// The backend's side of the rooms in which friends meet, and of
/// the races that start there. These races cost and pay nothing.
/// </summary>
public sealed partial class MatchBackend
{
    private const int MaxFriends = 200;

    // ---- Rooms ----

    public IReadOnlyList<CircuitEntry> LobbyCircuits => _circuits.ForFriends;

    public EnterLobbyReply? EnterLobby(string player, string code) => server.RunAs(player, call =>
    {
        // Races with friends unlock in the same tier as events.
        // A player whose paid race is still running on another server can't enter: a race from
        // this room would replace it, and he would lose both its result and his entry fee.
        if (call.CareerProgress.Series < EventSchedule.FirstSeriesWithEvents || !RemoveFromStoppedMatch(call))
            return null;
        call.Player.Set(PlayerDataKeys.groupFlag,
            new PlayerReconnectGroupData { groupCode = code, gameVersion = server.GameVersion });
        return new EnterLobbyReply(call.CareerProgress.Series, call.Player.Membership == VIPStatus.GoldVIP,
            call.Random.NextUInt64());
    });

    public void LeaveLobby(string player, string code) => server.RunAs(player, call =>
    {
        if (GetRoomCode(call.Player) == code) call.Player.Remove(PlayerDataKeys.groupFlag);
    });

    /// <summary>
    /// Removes the player from a room that was opened before an update. Its server is
    /// gone, and the updated game doesn't look for it, so nothing else would remove him.
    /// </summary>
    public void RemoveFromOldRoom(ServerFunctionCall call)
    {
        if (call.Player.Has(PlayerDataKeys.groupFlag)
            && call.Player.Get(PlayerDataKeys.groupFlag).gameVersion != server.GameVersion)
            call.Player.Remove(PlayerDataKeys.groupFlag);
    }

    /// <summary>The code of the room that the player is in; empty when he is in none.</summary>
    public static string GetRoomCode(PlayerRecord player) => player.Has(PlayerDataKeys.groupFlag)
        ? player.Get(PlayerDataKeys.groupFlag).groupCode
        : "";

    // ---- Races ----

    private static (PaidFee Fee, RaceEntryTicket Ticket) EnterFriendsRace(ServerFunctionCall call, MatchSetup plan)
    {
        call.Player.Set(PlayerDataKeys.ChampionshipRaceDataKey,
            new LastEnteredRace
            {
                Championship = (short)call.CareerProgress.Championship, GameMode = (short)GameModes.PlayWithFriends
            });
        return (new() { Mode = GameModes.PlayWithFriends },
            new()
            {
                Mode = GameModes.PlayWithFriends, Championship = call.CareerProgress.Championship,
                Series = call.CareerProgress.Series,
                Seed = plan.Seed, Started = call.NowMs
            });
    }

    /// <summary>
    /// Puts the computer teams last on the grid in races with the option "friends only". Computer
    /// teams don't drive in these races and aren't shown, but they still need grid positions.
    /// </summary>
    private static void PlaceComputerTeamsLast(List<PlayfabQualifyingPlayerResult> qualifyingResults)
    {
        var place = (short)0;
        foreach (var car in qualifyingResults.OrderBy(car => ComputerTeams.TryParseTeamID(car.playfabID, out _, out _))
            .ThenBy(car => car.gridPos).ToArray())
            car.gridPos = ++place;
    }

    /// <summary>Makes players who race from the same room friends of each other.</summary>
    private static void RecordAsFriends(ServerFunctionCall[] players)
    {
        foreach (var player in players)
        {
            var friends = player.Player.Get(PrivateDataKeys.Friends);
            foreach (var other in players.Where(other => other != player))
            {
                friends.RemoveAll(knownFriend => knownFriend.Id == other.Player.Id);
                friends.Insert(0, new() { Id = other.Player.Id, Raced = player.NowMs });
            }
            if (friends.Count > MaxFriends) friends.RemoveRange(MaxFriends, friends.Count - MaxFriends);
            player.Player.Save();
        }
    }

    public static List<Friend> GetFriends(PlayerRecord player) => player.Get(PrivateDataKeys.Friends);
}
