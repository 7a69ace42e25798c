using Career;
using VLTShared;

namespace MatchServer;

/// <summary>A player in a room.</summary>
internal sealed class LobbyMember(string player, LobbyPass pass, double now)
{
    public const double SilentAfter = 15;
    private const double ReturnsWithin = 90;

    public string Player => player;
    public LobbyPass Pass = pass;

    /// <summary>When the player's game last asked for the state of the room, in seconds by the server's clock.</summary>
    public double Heard = now;
    public bool IsReady;

    /// <summary>Whether the player took part in the room's last race and hasn't returned to the room yet.</summary>
    public bool IsOut;
    public double RaceEnded = double.MinValue;

    /// <summary>The numbers of the player's chat lines that were already passed on. His game repeats each line until it is confirmed.</summary>
    public readonly HashSet<int> Said = [];
    public readonly TokenBucket Talk = new(1, 5);

    /// <param name="isBusy">Whether the player is in a race or waits for one.</param>
    public GroupSlotStatus GetStatus(double time, bool isBusy) =>
        isBusy || IsOut && time - RaceEnded < ReturnsWithin ? GroupSlotStatus.PlayerReserved
        : time - Heard > SilentAfter ? GroupSlotStatus.PlayerDisconnected : GroupSlotStatus.Player;
}

/// <summary>A room of friends: its members, the settings of their next race, and their latest chat lines.</summary>
internal sealed class Lobby(long id, string code, PWFRaceDetails race)
{
    public const int Places = 10;
    private const int LinesKept = 8;
    private const long LinesLast = 10_000;

    private readonly List<PWFChatEntry> _lines = [];
    private long _chatTime;

    public long Id => id;
    public string Code => code;

    /// <summary>The members in the order of their slots; the first is the host.</summary>
    public readonly List<LobbyMember> Members = [];
    public readonly HashSet<string> Banned = [], Kicked = [];
    public PWFRaceDetails Race = race;
    public PWFLobbyOptions Options = new() { friendsOnly = false, performanceNormalized = .25f };
    public GroupState State;

    /// <summary>
    /// When the race starts, by the server's clock, and who takes part. Set
    /// from the countdown until the race is over, otherwise -1 and empty.
    /// </summary>
    public double Start = -1;
    public LobbyMember[] Starters = [];
    public Match? Match;

    /// <summary>When a member was last present, by the server's clock. An abandoned room is closed after a while.</summary>
    public double Alive;

    /// <summary>Whether changes of the room, and new chat lines, still have to be sent to the members.</summary>
    public bool HasChanges, HasNewChat;
    public double Told;

    public LobbyMember? Find(string player) => Members.Find(member => member.Player == player);
    public bool IsHost(string player) => Members.Count > 0 && Members[0].Player == player;

    public void Say(string player, short line, long now)
    {
        // A game recognises the lines that it already has by their
        // times, so each new line gets a later time than the one before.
        _chatTime = Math.Max(now, _chatTime + 1);
        _lines.Add(new() { authorPlayfabID = player, chatOption = line, serverTimeMS = _chatTime });
        if (_lines.Count > LinesKept) _lines.RemoveAt(0);
        HasNewChat = true;
    }

    /// <returns>The chat lines since the given time; null if there are none.</returns>
    public RSPChatSyncGroup? GetLines(long since, long now)
    {
        _chatTime = Math.Max(now, _chatTime);
        List<PWFChatEntry> lines = [.. _lines.Where(line => line.serverTimeMS > since && now - line.serverTimeMS < LinesLast)];
        return lines.Count == 0 ? null : new() { chatUpdates = lines, lastChatUpdateTimeMS = _chatTime };
    }
}
