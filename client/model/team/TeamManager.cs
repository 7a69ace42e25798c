/*
 * Keeps the teams of a race in an array of slots and tracks when they are ready. SetupTeams fills
 * the slots, then the opponents' data and the player's deck arrive through separate callbacks,
 * each of which ends in CheckAllTeamsLoaded; whichever completes the set turns isReady on. A
 * tutorial race takes its opponents from the configuration and waits for the deck alone.
 * Qualifying data, the rival and the lookups all work on the same slots, until ClearTeams empties
 * them for the next race.
 */
using Career;

/// <summary>The teams of the current race, by their index in the match.</summary>
public sealed class TeamManager
{
    public const int TEAM_COUNT = 10;

    /// <summary>
    /// A team's position is its record's playerTeamIndex, and slots without a team stay null, so
    /// readers must allow for gaps.
    /// </summary>
    private Team?[] mFrontendTeams = new Team?[TEAM_COUNT];
    /// <summary>
    /// Cached by GetRivalTeam; -1 means that no rival has been found yet.
    /// </summary>
    private int mRivalTeamIndex = -1;
    private bool mIsPlayerDeckLoaded;

    /// <summary>The index of the player's team in the last match.</summary>
    public static int PLAYER_TEAM_INDEX
    {
        get => Services.Current.PlayerTeamIndex;
        private set => Services.Current.PlayerTeamIndex = value;
    }

    /// <summary>
    /// Stays true once set, even if a team changes later; only ClearTeams resets it.
    /// </summary>
    public bool isReady { get; private set; }
    public IReadOnlyList<Team?> teams => mFrontendTeams;

    // ---- Setting up a race ----

    /// <exception cref="ArgumentException">There are no records.</exception>
    public void SetupTeams(RSPPlayerData[]? records)
    {
        if (records is not { Length: > 0 }) throw new ArgumentException("SetupTeams - Invalid Player Data");
        Game.instance.player.profileManager?.ReturnAllProfileImages();
        RandomNameAsset.ResetBotNameIndex();
        // The player's team comes first, so that PLAYER_TEAM_INDEX is already set while the others are created.
        foreach (var record in records.OrderBy(record =>
            record.playerPlayfabID != MultiplayerClient.instance.data.mPlayfabPlayerID))
        {
            // A record names its rival by team index, but teams are later looked up by ID, so the
            // index is translated while all records are at hand.
            var idOfTeamsRival = GetRivalIDFromArray(record.rivalTeamIndex, records);
            var teamSimulationData = Game.instance.championship.teams[record.playerTeamIndex];
            if (record.playerPlayfabID == MultiplayerClient.instance.data.mPlayfabPlayerID)
                AddPlayerTeam(record, idOfTeamsRival, teamSimulationData);
            else
                AddOpponentTeam(record, idOfTeamsRival, teamSimulationData);
        }
        // This must follow the loop, because the request collects its IDs from the filled slots.
        FetchAllOpponentData();
        RefreshPlayerDeck();
    }

    /// <summary>Sets up a tutorial race, whose opponents all come from the configuration.</summary>
    /// <exception cref="ArgumentOutOfRangeException">The configuration has fewer than nine opponents.</exception>
    public void SetupTeams(List<TutorialSimTeamData> tutorialTeams)
    {
        var player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var simulationTeams = Game.instance.championship.teams;
        // The player takes the first simulation team, and the loop below fills slots 1 to 9 with
        // opponents.
        AddPlayerTeam(new() { playerPlayfabID = player }, "", simulationTeams[0]);
        for (short i = 1; i < TEAM_COUNT; i++)
        {
            // The configuration lists opponents only, so slot 1 takes entry 0 and slot 9 takes
            // entry 8.
            var data = tutorialTeams[i - 1];
            // The slot number doubles as the ID, which gives each bot a different one, such as "3"
            // for slot 3.
            var record = new RSPPlayerData { playerTeamIndex = i, playerPlayfabID = $"{i}", isBot = true };
            var team = new OpponentTeam(record, data, player, simulationTeams[i])
                { Car1Perf = data.car1Perf, Car2Perf = data.car2Perf };
            team.SetupTeamFromPlayfab(data.team);
            team.SetupUserDataFromPlayfab(new()
                { PlayFabId = record.playerPlayfabID, DisplayName = data.teamName, AvatarUrl = data.avatar });
            mFrontendTeams[i] = team;
        }
        RefreshPlayerDeck();
    }

    private void RefreshPlayerDeck()
    {
        Game.instance.userDataManager.RefreshPlayerDeck(MultiplayerClient.instance.data.mGameMode == GameModes.Event,
            OnPlayerDeckRefreshed);
        Game.instance.sessionManager.SetSponsorObjective();
    }

    public Team AddPlayerTeam(RSPPlayerData record, string idOfTeamsRival, SimulationTeamData? teamSimulationData)
    {
        // Set before PrepareForSession, so that the index is already current while the team
        // prepares itself.
        PLAYER_TEAM_INDEX = record.playerTeamIndex;
        var team = Game.instance.player.team;
        team.PrepareForSession(record, idOfTeamsRival, teamSimulationData);
        return mFrontendTeams[record.playerTeamIndex] = team;
    }

    public Team AddOpponentTeam(RSPPlayerData record, string idOfTeamsRival, SimulationTeamData? teamSimulationData) =>
        mFrontendTeams[record.playerTeamIndex] = new OpponentTeam(record, idOfTeamsRival, teamSimulationData);

    private static string GetRivalIDFromArray(int index, RSPPlayerData[] records)
    {
        if (Array.Find(records, record => record?.playerTeamIndex == index) is { } rivalRecord)
            return rivalRecord.playerPlayfabID;
        Debug.Log($"Couldn't get Rival Playfab ID for Team Index - {index}");
        return "";
    }

    /// <summary>
    /// The pattern on isPlayersTeam also rejects null, so empty slots are left out along with the
    /// player's team.
    /// </summary>
    private void FetchAllOpponentData() => BackendClient.Send(server => server.RaceSetup_FetchAllOpponentData(new()
    {
        PlayFabIds =
            [.. mFrontendTeams.Where(team => team is { isPlayersTeam: false }).Select(team => team!.GetPlayfabID())],
        isEvent = MultiplayerClient.instance.data.mGameMode == GameModes.Event,
    }), OnFetchAllOpponentDataCallback);

    private void OnFetchAllOpponentDataCallback(List<OpponentData> opponents)
    {
        foreach (var data in opponents)
        {
            // Answers are matched by ID, not by position; one that belongs to no opponent is
            // skipped.
            if (GetTeamByPlayfabID(data.PlayFabId) is not OpponentTeam team) continue;
            team.SetupProfileInfo(data.ProfileInfo);
            team.Car1Perf = data.TeamData.Car1Perf;
            team.Car2Perf = data.TeamData.Car2Perf;
            team.SetupTeamFromPlayfab(data.TeamData.Team);
            team.SetupUserDataFromPlayfab(data.UserData);
            // The name is sanitised after the user data is applied and before the simulation data
            // is added again, so that the simulation doesn't keep the unsanitised name.
            if (data.Reported) team.SanitiseTeamName();
            team.mHideData = data.Hidden;
            // Set the team's name in the simulation again, because the real name is only known now.
            team.AddSimulationData(team.simTeamData);
        }
        // Colours depend on the names and liveries of all teams, so they wait until the whole
        // answer is applied. Readiness is checked last, when colours and rival are settled.
        AssignDistinctColours();
        SetPlayerRival();
        CheckAllTeamsLoaded();
    }

    /// <summary>
    /// Gives each opposing team that belongs to a player its own colours, so that the
    /// teams in the race can be told apart. If its usual colours are still free, it keeps
    /// them. Its cars are only repainted if another player's cars have the same livery.
    /// </summary>
    private void AssignDistinctColours()
    {
        OpponentTeam[] opponents = [.. mFrontendTeams.OfType<OpponentTeam>()];
        // The player and the racing bots keep their colours, so these count as taken from the
        // start. Teams without simulation data yield null, which OfType drops.
        List<TeamColor> usedColours =
        [
            TeamColours.instance.playerColour,
            .. opponents.Where(team => team.isBot && !TeamBadgesAndColours.IsBotExcludedFromRace(team))
                .Select(team => team.simTeamData?.GetTeamColor()).OfType<TeamColor>()
        ];
        foreach (var team in opponents.Where(team => !team.isBot))
        {
            var distinctTeamName = TeamBadgesAndColours.GetDistinctTeamName(team.GetPlayfabID(), team.teamName,
                mFrontendTeams.OfType<Team>().Select(other => (other.GetPlayfabID(), other.teamName)));
            // Bots don't count for repainting, but the player's team does: if it shares livery 7
            // with this team, the cars are painted. Two teams without livery data also compare as
            // equal.
            team.ApplyColours(distinctTeamName, TeamBadgesAndColours.ChooseColours(distinctTeamName, usedColours),
                shouldPaintCars: Array.Exists(mFrontendTeams, other => other != team
                    && other is not (null or OpponentTeam { isBot: true })
                    && other.GetLiveryData()?.ID == team.GetLiveryData()?.ID));
        }
    }

    private void OnPlayerDeckRefreshed(TeamSerialized? deck)
    {
        // The index may be left from an earlier match and lie outside a shorter array, in which
        // case nothing is updated.
        if (mFrontendTeams.ElementAtOrDefault(PLAYER_TEAM_INDEX) is { } team) team.AddSimulationData(team.simTeamData);
        mIsPlayerDeckLoaded = true;
        CheckAllTeamsLoaded();
    }

    /// <summary>
    /// Empty slots count as loaded; otherwise a race with fewer teams than slots would never become
    /// ready.
    /// </summary>
    public bool AllTeamsLoaded() => mIsPlayerDeckLoaded
        && Array.TrueForAll(mFrontendTeams, team => team is null or { isLoaded: true });

    public bool CheckAllTeamsLoaded()
    {
        if (!AllTeamsLoaded()) return false;
        isReady = true;
        return true;
    }

    // ---- Qualifying ----

    public void SetupQualifyingData(RSPPlayerQualifyingData[] records)
    {
        foreach (var record in records) GetTeamByPlayfabID(record.playerPlayfabID)?.SetupQualifyingData(record);
        Game.instance.sessionManager.eventResultsManager.CreateQualifyingResults();
    }

    public void SetupQualifyingDataByIndex(RSPPlayerQualifyingData[] records)
    {
        // Here the position is the slot: records[3] goes to slot 3. There must not be more records
        // than slots, though empty slots are skipped.
        for (var i = 0; i < records.Length; i++) mFrontendTeams[i]?.SetupQualifyingData(records[i]);
        Game.instance.sessionManager.eventResultsManager.CreateQualifyingResults();
    }

    // ---- The rival ----

    public void SetPlayerRival()
    {
        if (Game.instance.player.team.GetRivalID() is { Length: > 0 } id
            && GetTeamByPlayfabID(id) is OpponentTeam rival && !TeamBadgesAndColours.IsBotExcludedFromRace(rival))
            rival.SetRival();
        else
            Debug.Log("No Rival Team Found - PlayfabID Not Found");
    }

    public Team? GetRivalTeam()
    {
        // Only a hit is cached, so calls made before the rival is marked search again next time.
        // If slots 2 and 6 are both marked, 6 is returned.
        if (mRivalTeamIndex < 0)
            mRivalTeamIndex = Array.FindLastIndex(mFrontendTeams, team => team is { isRival: true });
        return mRivalTeamIndex < 0 ? null : mFrontendTeams[mRivalTeamIndex];
    }

    public OpponentTeam? GetRandomOpponent()
    {
        int index;
        // Draws again whenever the player's own slot comes up. The slot drawn may be empty, so
        // callers must expect null.
        do
            index = RandomUtility.GetRandom(0, mFrontendTeams.Length);
        while (index == PLAYER_TEAM_INDEX);
        return mFrontendTeams[index] as OpponentTeam;
    }

    // ---- Lookups ----

    public PlayerTeam? GetTeam() => mFrontendTeams.ElementAtOrDefault(PLAYER_TEAM_INDEX) as PlayerTeam;
    /// <summary>
    /// An index outside the array, including a negative one, gives null instead of an exception.
    /// </summary>
    public Team? GetTeamByIndex(int index) => mFrontendTeams.ElementAtOrDefault(index);
    public Team? GetTeamByPlayfabID(string id) => Array.Find(mFrontendTeams, team => team?.GetPlayfabID() == id);

    public Team? GetTeamByID(int simTeamID) =>
        Array.Find(mFrontendTeams, team => team?.simTeamData?.teamID == simTeamID);

    public Team? GetTeamFromSimData(SimulationTeamData? teamSimulationData) =>
        teamSimulationData == null ? null : GetTeamByID(teamSimulationData.teamID);

    /// <summary>
    /// FindIndex returns -1 for an unknown team, which becomes 0, so a result of 0 can mean either
    /// the first slot or no match. Use GetTeamByID to tell them apart.
    /// </summary>
    public int GetTeamIndex(int simTeamID) =>
        Math.Max(0, Array.FindIndex(mFrontendTeams, team => team?.simTeamData?.teamID == simTeamID));

    public void ClearTeams()
    {
        isReady = false;
        mIsPlayerDeckLoaded = false;
        mRivalTeamIndex = -1;
        foreach (var team in mFrontendTeams)
        {
            // The player's team object belongs to Game.instance.player and is used again in the
            // next race, so it only drops its race data, while opponents are created anew each
            // time.
            if (team is PlayerTeam own)
                own.ClearRaceData();
            else
                team?.OnDestroy();
        }
        // The size is fixed by the game state at this moment, and SetupTeams doesn't resize the
        // array.
        mFrontendTeams = new Team?[GetTeamCount()];
    }

    /// <summary>How many teams race; fewer in the scripted first race.</summary>
    public static int GetTeamCount() =>
        Game.IsActive() && Game.instance.stateManager?.IsInState(EGameState.TutorialSessionState) == true
            ? TutorialSessionState.sessionTeamCount
            : TEAM_COUNT;
}

public sealed partial class Services
{
    /// <summary>
    /// Kept outside TeamManager, so the index outlasts ClearTeams and can be read without a
    /// manager.
    /// </summary>
    internal int PlayerTeamIndex { get; set; }
}
