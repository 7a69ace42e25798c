namespace VLTShared;

/// <summary>The player of a team: a person or the computer.</summary>
public class Player(int teamIndex)
{
    public enum State
    {
        Connected,
        Disconnected,
        QuitGame,
    }

    public enum SlotStatus
    {
        SlotFull,
        SlotEmpty,
    }

    public const string invalidPlayerID = "";

    internal int mTeamIndex = teamIndex;

    public string playerID = invalidPlayerID, name = "";
    public State state;
    public SlotStatus slotStatus = SlotStatus.SlotEmpty;

    public int teamIndex => mTeamIndex;

    public bool isPlayerControlled => slotStatus == SlotStatus.SlotFull;

    public bool isAIControlled => slotStatus == SlotStatus.SlotEmpty;

    public void SetAsPlayer(string id, string name) => Set(id, name, SlotStatus.SlotFull);

    public void SetAsBot() => SetAsBot(invalidPlayerID, "");

    public void SetAsBot(string id, string name) => Set(id, name, SlotStatus.SlotEmpty);

    public Team GetTeam() => RaceManager.instance.gameData.teams[mTeamIndex];

    /// <summary>
    /// Whether the computer makes the decisions. It also does so for a player whose connection is lost.
    /// </summary>
    public bool LetAIDecisionMaking() => isAIControlled || state != State.Connected;

    private void Set(string id, string name, SlotStatus status)
    {
        playerID = id;
        this.name = name;
        state = State.Connected;
        slotStatus = status;
    }
}
