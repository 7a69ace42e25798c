/*
 * Collects what a local race needs before it can start and hands it to the simulation.
 * PrepareTeams chooses a team source and the opponents, and OnQualifyingPowersFetched sets the
 * teams up. After that, FetchTeamRaceStats requests the performance data and
 * GenerateQualifyingData the grid. Their callbacks may come in either order: each stores its
 * result and calls PushRaceStatsToSim, which acts once both are there. Errors end up in
 * preparationFailure through Fail, and Reset clears the shared state for the next race.
 */
using Career;
using RaceTeam = Team;

// The teams of a race on this machine, their performance data and the starting grid.
public sealed partial class LocalSimManager
{
    private const int OpponentTeamCount = 9;

    private IRaceTeamSource _teamSource = new BackendRaceTeamSource();
    /// <summary>
    /// Null until OnQualifyingPowersFetched has run. FetchTeamRaceStats builds its request from
    /// this list, and SetupPlayerData takes the skill levels from it.
    /// </summary>
    private List<PrepareTeamData>? teamsSetupList;
    private MSG_Wrapper_SetupTeamsConfig? teamRaceStats;
    private RSPPlayerQualifyingData[]? _startingGrid;

    /// <summary>Whether the ten teams have been chosen and set up.</summary>
    public bool areTeamsPrepared { get; private set; }

    /// <summary>Whether the teams' performance data has arrived.</summary>
    public bool areTeamsStatsReady { get; private set; }

    /// <summary>Whether the simulation has received the teams, their performance data and the grid.</summary>
    public bool dataReadyForSim { get; private set; }

    /// <summary>
    /// The error that keeps the race from starting, after which
    /// the game returns to the home screen; null if there is none.
    /// </summary>
    public string? preparationFailure { get; private set; }

    private static string PlayerID => MultiplayerClient.instance.data.mPlayfabPlayerID;
    private static TeamManager Teams => Game.instance.teamManager;

    public void Reset()
    {
        // The flags and the stored data have to be cleared together: if dataReadyForSim stayed
        // true, PushRaceStatsToSim would return early and the next race would get no data.
        areTeamsStatsReady = areTeamsPrepared = dataReadyForSim = false;
        teamsSetupList = null;
        teamRaceStats = null;
        _startingGrid = null;
        preparationFailure = null;
    }

    /// <summary>
    /// Also serves as the error callback of the fetches. It only records the reason and doesn't
    /// stop the caller, which has to return by itself.
    /// </summary>
    private void Fail(string reason)
    {
        Debug.LogWarning($"[LocalSimManager] {reason}");
        preparationFailure = reason;
    }

    // ---- The opponents ----

    public void PrepareTeams()
    {
        // Reset comes first because it clears preparationFailure, which the check below may set.
        Reset();
        _teamSource = quickRace?.CreateTeamSource()
            ?? (isTutorialRace ? new TutorialRaceTeamSource() : new BackendRaceTeamSource());
        if (_teamSource.GetOpponentTeamIDs() is not { Count: >= OpponentTeamCount } opponentIDs)
        {
            Fail("PrepareTeams -> Invalid Bots Data");
            return;
        }
        // Shuffle a copy, so that the list that the source returned keeps its order.
        List<string> ids = [.. opponentIDs];
        if (!_teamSource.ShouldSkipOpponentShuffle) RandomUtility.Shuffle(ids, Services.Current.RaceRandom);
        // The player comes first, followed by nine opponents, which makes ten teams. IDs beyond
        // the ninth are dropped after the shuffle, so with a longer list the shuffle also decides
        // who takes part.
        FetchTeamData([PlayerID, .. ids.Take(OpponentTeamCount)]);
    }

    public void FetchTeamData(List<string> allTeams) =>
        _teamSource.FetchTeamsForQualifying(allTeams, OnQualifyingPowersFetched, Fail);

    private void OnQualifyingPowersFetched(List<PrepareTeamData> teams)
    {
        teamsSetupList = teams;
        // Outside the career, no sponsor pays.
        var sponsorTargetPlace = quickRace != null
            ? 0
            : SponsorTargetRules.GetTargetPlace(teams, PlayerID,
                Game.instance.player.playerChampionshipData.currentChampionship?.SponsorObjectiveOffset ?? 0);
        _teamSource.SetupTeams([
            .. teams.Select((team, i) => new RSPPlayerData
            {
                playerPlayfabID = team.PlayFabId,
                sponsorObjective = (short)sponsorTargetPlace,
                isBot = team.PlayFabId != PlayerID,
                playerTeamIndex = (short)i,
            })
        ]);
        foreach (var team in teams)
            Teams.GetTeamByPlayfabID(team.PlayFabId)?.SetQualifyingStrengths(team.Car1QPower, team.Car2QPower);
        areTeamsPrepared = true;
    }

    // ---- Performance data ----

    public void FetchTeamRaceStats()
    {
        // Call this only once areTeamsPrepared is true, because teamsSetupList is null before. The
        // flag stays false until the new answer arrives.
        areTeamsStatsReady = false;
        _teamSource.FetchTeamStatsForSimulation(
        [
            .. teamsSetupList!.Select(team => new SimStatsPlayerEntry
                { id = team.PlayFabId, isBot = team.PlayFabId != PlayerID })
        ], OnSimStatsRetrieved, Fail);
    }

    private void OnSimStatsRetrieved(string teamsJson)
    {
        teamRaceStats = new() { playersJsonData = teamsJson };
        areTeamsStatsReady = true;
        PushRaceStatsToSim();
    }

    // ---- The grid ----

    /// <summary>
    /// Requests the starting grid. Call when the player has chosen his tyres, because the grid depends on them. Further
    /// calls do no harm.
    /// </summary>
    public void GenerateQualifyingData()
    {
        var results = Game.instance.sessionManager.eventResultsManager;
        var progress = Game.instance.player.playerChampionshipData;
        _teamSource.FetchGrid(new PlayfabQualifyingRequest
        {
            players =
            [
                .. Teams.teams.OfType<RaceTeam>().Select(team => new PlayfabQualifyingPlayerData
                {
                    playfabID = team.GetPlayfabID(),
                    tyreA = (short)(team.isPlayersTeam ? results.playerCar1OptionIndex : 0),
                    tyreB = (short)(team.isPlayersTeam ? results.playerCar2OptionIndex : 0),
                })
            ],
            wetness = Game.instance.sessionManager.eventDetails.weather.GetInitialWetness(),
            tread = TyrePerformanceUtility.GetTreadWithLeastTimeCost(),
            championshipID = (short)progress.currentChampionshipID,
            tierID = (short)progress.currentSeriesID,
            gameMode = (short)MultiplayerClient.instance.data.mGameMode,
        }, OnResultsReceived, Fail);
    }

    private void OnResultsReceived(List<PlayfabQualifyingPlayerResult> carQualifyingResults)
    {
        var teams = Teams.teams.Count(team => team != null);
        var places = carQualifyingResults.Select(car => (int)car.gridPos).Order();
        // Each place must occur exactly once. With ten teams the sorted places have to be 1 to 20,
        // so a missing, duplicate or extra place rejects the whole grid and _startingGrid stays as
        // it was.
        if (!places.SequenceEqual(Enumerable.Range(1, 2 * teams)))
        {
            Fail("OnResultsReceived -> Invalid Results");
            return;
        }

        var results = Game.instance.sessionManager.eventResultsManager;
        var records = new List<RSPPlayerQualifyingData>();
        foreach (var car in carQualifyingResults)
        {
            // The results have one entry per car, but the records one per team. The first car of a
            // team creates the record, numbered by order of appearance from 0, and the other car
            // completes it.
            var record = records.Find(existingRecord => existingRecord.playerPlayfabID == car.playfabID);
            if (record == null)
                records.Add(record = new() { playerPlayfabID = car.playfabID, playerTeamIndex = (short)records.Count });
            // carID counts from 1 here, while the tyre choice is looked up from 0: the player's
            // car 1 reads choice 0. Opponents' cars get 0.
            var tyre = (short)(car.playfabID == PlayerID ? results.GetTyreOptionChoice(car.carID - 1) : 0);
            if (car.carID == 1)
            {
                record.car1QualifyingPosition = car.gridPos;
                record.car1QualifyingPower = car.QPower;
                record.car1SelectionTyre = tyre;
            }
            if (car.carID == 2)
            {
                record.car2QualifyingPosition = car.gridPos;
                record.car2QualifyingPower = car.QPower;
                record.car2SelectionTyre = tyre;
            }
        }
        _startingGrid = [.. records];
        PushRaceStatsToSim();
    }

    /// <summary>Passes the teams' performance data and the grid to the simulation, once both have arrived.</summary>
    private void PushRaceStatsToSim()
    {
        // Both callbacks call this method. The first to arrive returns here because the other's
        // data is still null, and dataReadyForSim keeps later answers from configuring the
        // simulation again.
        if (teamRaceStats == null || _startingGrid == null || dataReadyForSim) return;
        // The order matters: SetupPlayerData reads each team's qualifying data, which comes from
        // the grid passed on here, and the simulation needs the config that SetupPlayerData has
        // completed.
        Teams.SetupQualifyingData(_startingGrid);
        SetupPlayerData(teamRaceStats);
        mLocalSimulation.SetupSimulationConfig(teamRaceStats, RunQualifying);
        dataReadyForSim = true;
    }

    private void RunQualifying(MSG_Wrapper_SetupTeamsConfig inTeamsConfig) =>
        mLocalSimulation.qualifyingManager.GenerateQualifyingResults(inTeamsConfig.qualifyingResults);

    private void SetupPlayerData(MSG_Wrapper_SetupTeamsConfig config)
    {
        // The arrays below are all built from this one list, so that index i means the same team
        // in the skill levels, the qualifying results and the player data.
        RaceTeam[] teams = [.. Teams.teams.OfType<RaceTeam>()];
        var progress = Game.instance.player.playerChampionshipData;
        config.championshipID = (short)progress.currentChampionshipID;
        config.tier = (short)progress.currentSeriesID;
        config.gameModeID = (short)MultiplayerClient.instance.data.mGameMode;
        // A team without an entry gets skill level 0; if an ID occurs twice, the last entry
        // counts.
        config.playersSkillLevel = Array.ConvertAll(teams, team =>
            teamsSetupList?.FindLast(entry => entry.PlayFabId == team.GetPlayfabID())?.SkillLevel ?? (short)0);
        config.qualifyingResults = Array.ConvertAll(teams, team => team.GetQualifyingData()!);
        config.playerData = Array.ConvertAll(teams, team => team.GetPlayerData()!);
        for (var i = 0; i < teams.Length; i++)
        {
            var record = config.playerData[i];
            var grid = config.qualifyingResults[i];
            // The index is the team's place in the list above, from 0. Only the player's team
            // takes its tyres from the grid record; both options are 0 for the others.
            record.playerTeamIndex = (short)i;
            (record.car1TyreOption, record.car2TyreOption) =
                teams[i].isPlayersTeam ? (grid.car1SelectionTyre, grid.car2SelectionTyre) : default;
        }
    }

    // ---- After the race ----

    /// <summary>Records which tyres each car used, from the grid and from every stop.</summary>
    public void GenerateTyreHistory() =>
        Game.instance.raceDataManager.OnTyreHistory(MSG_Update_RaceHistory.FromRace(mLocalSimulation.raceManager));
}
