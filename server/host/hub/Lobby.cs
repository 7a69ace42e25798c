using Career;
using VLTShared;

namespace MatchServer;

/// <summary>A player in a room.</summary>
internal sealed class LobbyMember(string player, EnterLobbyReply entryReply, double now)
{
    /// <summary>
    /// A game asks for the state of its room every five seconds. This is a little
    /// longer than three times that, so that two lost packets don't count yet.
    /// </summary>
    public const double DisconnectedAfterSeconds = 17;
    private const double MaxReturnFromRaceSeconds = 300;

    public string Player => player;
    public EnterLobbyReply EntryReply = entryReply;

    /// <summary>
    /// When the player's game last asked for the state of the room, in seconds by the server's clock.
    /// </summary>
    public double LastPingTime = now;

    /// <summary>Whether the player's game has ever asked for the state of the room.</summary>
    public bool HasSeenRoom;
    public bool IsReady;

    /// <summary>Whether the player took part in the room's last race and hasn't returned to the room yet.</summary>
    public bool IsAwayAtRace;
    public double RaceEnded = double.MinValue;

    /// <summary>
    /// The numbers of the player's chat lines that were already
    /// passed on. His game repeats each line until it is confirmed.
    /// </summary>
    public readonly HashSet<int> SentChatMessageIds = [];
    public readonly TokenBucket ChatLimit = new(1, 5);

    /// <param name="isRacingOrQueued">Whether the player is in a race or waits for one.</param>
    /// <param name="isGameOpen">
    /// Whether the server still hears the player's game. While he reads the result of a race,
    /// his game doesn't ask for the state of the room, but for the smileys of the match.
    /// </param>
    public GroupSlotStatus GetStatus(double time, bool isRacingOrQueued, bool isGameOpen)
    {
        if (isRacingOrQueued || (IsAwayAtRace && isGameOpen && time - RaceEnded < MaxReturnFromRaceSeconds))
            return GroupSlotStatus.PlayerReserved;
        return time - LastPingTime > DisconnectedAfterSeconds
            ? GroupSlotStatus.PlayerDisconnected
            : GroupSlotStatus.Player;
    }
}

/// <summary>A room of friends: its members, the settings of their next race, and their latest chat lines.</summary>
internal sealed class Lobby(long id, string code, PWFRaceDetails race)
{
    public const int MaxMembers = 10;
    private const int MaxChatLines = 8;
    private const long ChatLineLifetimeMs = 10_000;
    private const double MaxSecondsBetweenPings = 7;

    private readonly List<PWFChatEntry> _chatLines = [];
    private long _lastChatLineTime, _lastMessageTime;

    public long Id => id;
    public string Code => code;

    /// <summary>The members in the order of their slots; the first is the host.</summary>
    public readonly List<LobbyMember> Members = [];
    public readonly HashSet<string> BannedPlayers = [], KickedPlayers = [];
    public PWFRaceDetails Race = race;
    public PWFLobbyOptions Options = new() { friendsOnly = false, performanceNormalized = .25f };
    public GroupState State;

    /// <summary>
    /// When the room's race starts, in seconds by the server's clock. Set from the beginning
    /// of the countdown until the race is over, otherwise -1.
    /// </summary>
    public double Start = -1;
    public LobbyMember[] RaceParticipants = [];
    public Match? Match;

    /// <summary>
    /// When a member was last present, by the server's clock. An abandoned room is closed after a while.
    /// </summary>
    public double LastActivityTime;

    /// <summary>Whether changes of the room, and new chat lines, still have to be sent to the members.</summary>
    public bool HasChanges, HasNewChat;
    public double LastBroadcastTime;

    public LobbyMember? FindMember(string player) => Members.Find(member => member.Player == player);
    public bool IsHost(string player) => Members.Count > 0 && Members[0].Player == player;

    /// <summary>
    /// Call when a member's game asks for the state of the room. If no member could be heard for a while, the server's
    /// own connection was probably lost. Then this time doesn't count as silence of the other members. Otherwise they
    /// would seem to be disconnected, and the host could lose the room to the first member who is heard again.
    /// </summary>
    public void MarkAsPresent(LobbyMember member, double now)
    {
        var silence = now - LastActivityTime;
        if (silence > MaxSecondsBetweenPings)
            foreach (var other in Members)
                if (LastActivityTime - other.LastPingTime <= LobbyMember.DisconnectedAfterSeconds)
                    other.LastPingTime += silence;
        member.LastPingTime = LastActivityTime = now;
    }

    /// <summary>
    /// The time of a message about the room, in milliseconds by the server's clock. Each message gets a
    /// later one than the message before, so that games can tell which is newer, whatever order they arrive in.
    /// </summary>
    public long CreateMessageTime(long now) => _lastMessageTime = Math.Max(now, _lastMessageTime + 1);

    public void AddChatLine(string player, short chatOptionId, long now)
    {
        // A game only accepts chat lines that are later than the last update that
        // it has received. So each new line gets a later time than that update and
        // than the line before, even if all this happens in the same millisecond.
        _lastChatLineTime = Math.Max(now, _lastChatLineTime + 1);
        _chatLines.Add(new() { authorPlayfabID = player, chatOption = chatOptionId, serverTimeMS = _lastChatLineTime });
        if (_chatLines.Count > MaxChatLines) _chatLines.RemoveAt(0);
        HasNewChat = true;
    }

    /// <returns>The chat lines since the given time; null if there are none.</returns>
    public RSPChatSyncGroup? GetChatLines(long sinceTimeMs, long now)
    {
        _lastChatLineTime = Math.Max(now, _lastChatLineTime);
        List<PWFChatEntry> newLines =
        [
            .. _chatLines.Where(line => line.serverTimeMS > sinceTimeMs && now - line.serverTimeMS < ChatLineLifetimeMs)
        ];
        return newLines.Count == 0 ? null : new() { chatUpdates = newLines, lastChatUpdateTimeMS = _lastChatLineTime };
    }
}
