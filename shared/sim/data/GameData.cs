/*
 * Keeps the state of the current race: circuit, event details, rules, teams, rivals and the
 * options of a race with friends. Start has to run first, because it stores the database and the
 * raw option bytes that LoadChampionship needs. LoadChampionship then creates the teams, takes
 * over the IDs of the race and, if friends race each other, decodes those bytes. The queries about
 * these options go through LobbyRaceOptions, which is null in other modes.
 */
namespace VLTShared;

public enum GameModes
{
    NotSet = 0,
    Championship = 1,
    Exhibition = 2,
    PlayWithFriends = 3,
    Event = 4,
    WMC = 5,
    Tournament = 6,
}

public enum SessionEnums
{
    RosterRotation = 0,
    DailyRace = 1,
}

/// <summary>The game mode, teams and rules of the current race.</summary>
public class GameData
{
    /// <summary>
    /// Must stay equal to GameModes.PlayWithFriends. It is a short, like the mode ID that it is
    /// compared with.
    /// </summary>
    public const short gameModeID_PlayWithFriends = 3;

    public readonly GameDataStatistics statistics = new();
    public readonly DesignDataManager designDataManager = new();
    public RaceRules.RuleType[] ruleData = [];

    private Circuit mCircuit = new();
    private Championship mChampionship = new();
    /// <summary>
    /// The database clears and refills this same list for each race, so a reference taken from
    /// teams also sees the new teams.
    /// </summary>
    private readonly List<Team> mTeams = [];
    private RaceEventDetails mRaceEventDetails = new();
    private readonly Dictionary<string, string> mRivalsMapping = [];
    private byte[] mMatchOptionsRaw = [];
    private PWFLobbyOptions? mPWFLobbyOptions;
    private GameDatabase mGameDatabase = null!;
    /// <summary>
    /// The initial value -1 applies to mEventID alone; the other three start at 0.
    /// </summary>
    private short mGameModeID, mTier, mChampionshipID, mEventID = -1;

    public Circuit circuit => mCircuit;
    public Championship championship => mChampionship;
    public List<Team> teams => mTeams;
    public int teamsCount => mTeams.Count;
    public RaceEventDetails raceEventDetails => mRaceEventDetails;
    public PWFLobbyOptions? lobbyOptions => mPWFLobbyOptions;
    public short gameModeID => mGameModeID;
    public short tier => mTier;
    public short championshipID => mChampionshipID;
    public short eventID => mEventID;

    public void Start(MSG_Wrapper_SetupDesignDataConfig inSimulationSetupConfig, GameDatabase inGameDatabase)
    {
        mGameDatabase = inGameDatabase;
        // Kept as bytes for now, because the game mode, which decides whether they are read, only
        // arrives with LoadChampionship.
        mMatchOptionsRaw = inSimulationSetupConfig.matchOptions;
        mCircuit = mGameDatabase.LoadCircuit(inSimulationSetupConfig.circuit, inSimulationSetupConfig.layout);
        statistics.Start(this);

        // Needs the circuit loaded above.
        mRaceEventDetails = new RaceEventDetails { circuit = mCircuit };
        mRaceEventDetails.CalculateEventDate(1, 2018);
        mRaceEventDetails.SetWetWeather(inSimulationSetupConfig);

        DesignData.instance.LoadBalanceData(inSimulationSetupConfig);
        ruleData = Json.Read<RaceRules.RuleType[]>(inSimulationSetupConfig.rulesetJSON);
    }

    public void LoadChampionship(
        MSG_Wrapper_SetupTeamsConfig setupTeamsConfig, PlayFabTeamStats.TeamsSetupConfig teamSetupConfig)
    {
        LoadRivals(setupTeamsConfig.playerData);
        mChampionship = mGameDatabase.LoadChampionship(setupTeamsConfig, teamSetupConfig, mTeams);
        mTier = setupTeamsConfig.tier;
        mGameModeID = setupTeamsConfig.gameModeID;
        Debug.Log($"Game Mode is {mGameModeID}");
        mChampionshipID = setupTeamsConfig.championshipID;
        mEventID = setupTeamsConfig.eventID;

        // Has to follow the assignment of mGameModeID, which IsPlayWithFriendsRace reads.
        if (IsPlayWithFriendsRace()) DeserializeLobbySettings();
    }

    public Team? GetTeamByPlayFabId(string inTeamPlayfabID) => mTeams.Find(team => team.playfabID == inTeamPlayfabID);

    /// <summary>
    /// An empty result means either that the team is unknown or that no rival was found for it.
    /// </summary>
    public string GetRivalPlayfabID(string inTeamPlayfabID) => mRivalsMapping.GetValueOrDefault(inTeamPlayfabID, "");

    public bool IsPlayWithFriendsRace() => mGameModeID == gameModeID_PlayWithFriends;

    public bool GetPWFFriendsOnlyFlag() => LobbyRaceOptions is { friendsOnly: true };

    public bool IsPWFPerformanceSliderEnabled() => LobbyRaceOptions is { performanceEnabled: true };

    /// <summary>
    /// True only if options exist and switch the safety car off. Without options it is false, so
    /// other modes count as having it enabled.
    /// </summary>
    public bool IsPWFVirtualSafteyCarDisabled() => LobbyRaceOptions is { virtualSafetyCarEnabled: false };

    public float GetPWFAbsolutePerformanceValue() => LobbyRaceOptions?.performanceNormalized ?? 0;

    /// <summary>
    /// Stretches the normalized setting to the range from 0 to performanceMaxRange: 0.5 gives 3
    /// with a maximum of 6. Without lobby options the result is 0.
    /// </summary>
    public float GetPWFLerpPerformanceValue() => SimMathf.Lerp(
        0f, PWFLobbyOptions.performanceMaxRange, LobbyRaceOptions?.performanceNormalized ?? 0);

    /// <summary>
    /// Checks the mode on each read, because mPWFLobbyOptions isn't cleared between races: options
    /// left from a race with friends have no effect in a later race of another mode.
    /// </summary>
    private PWFLobbyOptions? LobbyRaceOptions => IsPlayWithFriendsRace() ? mPWFLobbyOptions : null;

    /// <summary>
    /// Finds each player's rival by team index: a player with rivalTeamIndex 4 is mapped to the ID
    /// of the first player whose playerTeamIndex is 4. Null entries are skipped, and a missing
    /// rival is logged and stored as "". Player IDs must be unique, as Add throws on a duplicate.
    /// </summary>
    private void LoadRivals(RSPPlayerData[] players)
    {
        mRivalsMapping.Clear();
        foreach (var player in players)
        {
            if (player == null) continue;
            var rival = Array.Find(players, other => other != null && other.playerTeamIndex == player.rivalTeamIndex);
            if (rival == null) Debug.Log($"Couldn't get Rival Playfab ID for Team Index - {player.rivalTeamIndex}");
            mRivalsMapping.Add(player.playerPlayfabID, rival?.playerPlayfabID ?? "");
        }
    }

    private void DeserializeLobbySettings()
    {
        try
        {
            // A null result becomes an InvalidDataException, so that missing options take the same
            // path as data that ends too early: both fall back to the defaults below. Other
            // exceptions pass through to the caller.
            mPWFLobbyOptions = Serializer.Deserialize(new PWFLobbyOptions(), mMatchOptionsRaw)
                ?? throw new InvalidDataException("The race brought no lobby options.");
            Debug.Log(
                $"[GameData] LoadChampionship -> Loaded PlayWithFriends Lobby Options - FriendsOnly - {mPWFLobbyOptions.friendsOnly} - Performance - {mPWFLobbyOptions.performanceNormalized} - VSC - {mPWFLobbyOptions.virtualSafetyCarEnabled}");
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException)
        {
            Debug.Log(
                "[GameData] LoadChampionship -> Failed Loading PlayWithFriends Lobby Options - Setting up Default Values");
            mPWFLobbyOptions = new PWFLobbyOptions();
        }
    }
}

/// <summary>
/// The IDs of the teams in one race, in ascending order. Despite its name, the class knows nothing of other races.
/// </summary>
public class Championship
{
    private readonly List<int> mTeamIDs = [];

    public int teamCount => mTeamIDs.Count;

    public List<int> teamIDs => mTeamIDs;

    /// <summary>
    /// Appends the IDs in the order of the configuration, without sorting or clearing, so call it
    /// once per object. A null configuration adds nothing.
    /// </summary>
    public void SetupInitialTeamsFromConfig(PlayFabTeamStats.TeamsSetupConfig? inTeamConfig)
    {
        if (inTeamConfig != null) mTeamIDs.AddRange(inTeamConfig.players.Select(player => (int)player.ID));
    }

    public void CreateChampionship()
    {
    }
}
