/// <summary>The player's identity and session for online races, and his current game mode.</summary>
public sealed class MultiplayerData
{
    private const long None = -1;

    /// <summary>The name that the player has chosen for his team; empty until then.</summary>
    private string _chosenTeamName = "";

    /// <summary>The name of the player's team, or the default one in the current language.</summary>
    public string mPlayerName =>
        _chosenTeamName.Length > 0 ? _chosenTeamName : Localisation.Localise(Texts.DefaultTeamName);

    public string mPlayfabPlayerID { get; private set; } = "";
    public string mPlayfabSesionID { get; private set; } = "";

    /// <summary>The ID of the player's session at the match server; -1 if he isn't logged in there.</summary>
    public long mSessionID { get; private set; } = None;
    public long mLoginQueueSessionTicket { get; private set; } = None;
    public (string Id, string Type) mPlayerEntityKey { get; private set; } = ("", "");
    public GameModes mGameMode { get; private set; } = GameModes.Championship;

    /// <summary>The first updates of the match's race, as they were received.</summary>
    public byte[] mRegularUpdateData { get; private set; } = [];
    public byte[] mFrequentUpdateData { get; private set; } = [];

    /// <summary>When <see cref="mFrequentUpdateData"/> arrived, in seconds by the match server's clock.</summary>
    public double mCarPositionsArrivalTime { get; private set; }
    public bool mIsReconnectingToRace { get; private set; }

    public bool isSessionValid => mSessionID != None;
    public bool isLoginQueueSessionTicketValid => mLoginQueueSessionTicket != None;

    public void SetPlayerName(string? inPlayerName) => _chosenTeamName = inPlayerName ?? "";

    public void SetPlayfabPlayerID(string id) => mPlayfabPlayerID = id;
    public void SetPlayfabSessionID(string ticket) => mPlayfabSesionID = ticket;
    public void SetSessionID(long id) => mSessionID = id;
    public void SetLoginQueueSessionTicket(long ticket) => mLoginQueueSessionTicket = ticket;
    public void SetPlayerEntityKey(string id, string type) => mPlayerEntityKey = (id, type);

    public void SetFrequentData(byte[] inBytes) =>
        (mFrequentUpdateData, mCarPositionsArrivalTime) = (inBytes, MultiplayerTime.instance.time);

    public void SetRegularData(byte[] inBytes) => mRegularUpdateData = inBytes;
    public void SetIsReconnectingToRace(bool value) => mIsReconnectingToRace = value;

    public void SetGameMode(GameModes inGameMode)
    {
        mGameMode = inGameMode;
        Debug.Log($"Set Game Mode to {inGameMode}");
    }
}
