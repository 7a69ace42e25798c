/*
 * Drives one race from its setup to a few seconds past its end. The state only moves forward: the
 * setup calls ask TrySetState first and do nothing if their stage was already reached.
 * UpdateSimulation turns frames of any length into fixed steps through RunFrame, which moves the
 * vehicles, refreshes the standings, updates the session and calls OnEndRace once the session has
 * ended. BuildRaceResults then collects the outcome from raceManager.
 */
using System.Text;

namespace VLTShared;

/// <summary>
/// TrySetState and RunFrame compare these values by size, so their order must match the order of
/// the stages.
/// </summary>
public enum SimulationState { None, BootUp, DesignData, SetupData, Race, EndRace }

/// <summary>
/// Runs one race on the caller's thread: any race, not only those of the tutorial. Call <see cref="Create"/>,
/// <see cref="SetupDesignData"/>, <see cref="SetupSimulationConfig"/> and <see cref="StartRace"/>, then
/// <see cref="UpdateSimulation"/> with the real time that has passed. The race is stored in the thread's
/// current <see cref="SimContext"/>.
/// </summary>
public class TutorialSimulation
{
    public readonly QualifyingManager qualifyingManager = new();
    public readonly RaceManager raceManager = new();

    internal readonly StringBuilder mBuilder = new();
    internal SimulationState mState;
    /// <summary>
    /// Scaled time that is not simulated yet. After the loop in RunFrame, less than one step is
    /// left in it.
    /// </summary>
    internal float mAccumulator;
    internal bool mIsSimulationActive;
    /// <summary>
    /// Stays true after the race has ended, unlike mIsSimulationActive.
    /// </summary>
    internal bool mHasSessionStarted;
    internal int timeStepCount;

    public static TutorialSimulation? instance => SimContext.Current.tutorialSimulation;
    public static bool IsSessionRunning => instance is { mIsSimulationActive: true };
    public static bool hasSessionStarted => instance is { mHasSessionStarted: true };

    public SimulationState state => mState;

    public void Create(Debug.LogMessageHandler logMessageHandler)
    {
        if (!TrySetState(SimulationState.BootUp)) return;

        // Set before raceManager.Start, so that code which runs in there can already find this
        // simulation through instance.
        SimContext.Current.tutorialSimulation = this;
        mIsSimulationActive = false;
        mHasSessionStarted = false;
        Debug.RegisterDebugLogHandler(logMessageHandler);
        Debug.Log("Starting Simulation Library");
        raceManager.Start(raceManager, qualifyingManager);
    }

    public void SetupDesignData(MSG_Wrapper_SetupDesignDataConfig simulationSetupConfig)
    {
        if (TrySetState(SimulationState.DesignData))
            raceManager.SetupDesignData(simulationSetupConfig, CreateGameDatabase());
    }

    /// <summary>
    /// Creates the database from which the race gets its teams. The match server
    /// overrides this method, because its teams belong to connected players.
    /// </summary>
    protected virtual GameDatabase CreateGameDatabase() => new();

    public void SetupSimulationConfig(MSG_Wrapper_SetupTeamsConfig teamsConfig, RunQualifyingFunc runQualifying)
    {
        if (!TrySetState(SimulationState.SetupData)) return;

        LogTeams(teamsConfig);
        raceManager.SetupSimulationConfig(teamsConfig, runQualifying);
    }

    public void StartRace()
    {
        if (!TrySetState(SimulationState.Race)) return;

        raceManager.StartRace();
        // Set only after raceManager.StartRace has returned, because UpdateSimulation runs frames
        // as soon as this is true.
        mIsSimulationActive = true;
        mHasSessionStarted = true;
    }

    /// <summary>
    /// How many seconds the cars keep moving after the end of the race. Players see the race a few seconds
    /// late. If the cars stopped at once, players would see the last one stand still on the finish line.
    /// </summary>
    private const float SimulatedSecondsAfterRaceEnd = 5;
    private float mSecondsSinceRaceEnd;

    /// <summary>Runs one frame, with as many whole simulation steps as fit into the time that has passed.</summary>
    public virtual void UpdateSimulation(float timeDelta)
    {
        if (mState == SimulationState.EndRace) mSecondsSinceRaceEnd += timeDelta;
        // After the end, frames go on until 5 s have built up. The current frame's time is added
        // first: with frames of 1 s, four still run and the fifth returns.
        if (!mIsSimulationActive
            && (mState != SimulationState.EndRace || mSecondsSinceRaceEnd >= SimulatedSecondsAfterRaceEnd))
            return;

        try
        {
            RunFrame(timeDelta);
        }
        catch (Exception error)
        {
            // Logs the error and passes it on, so that the caller learns of the failed frame too.
            Debug.LogError(error);
            throw;
        }
    }

    /// <summary>
    /// RunFrame calls this in the middle of its loop, and the remaining steps of the frame still
    /// run afterwards. An override must leave the race in a state that allows this.
    /// </summary>
    public virtual void OnEndRace()
    {
        if (TrySetState(SimulationState.EndRace)) mIsSimulationActive = false;
    }

    public void Destroy() { }

    /// <summary>
    /// Needs a race session that already has a result. The teams appear in the same order as in
    /// gameData.
    /// </summary>
    public PlayfabPlayerResults BuildRaceResults()
    {
        var gameData = raceManager.gameData;
        var session =
            raceManager.sessionManager.eventDetails.results.GetLatestSessionResult(SessionDetails.SessionType.Race)!;
        var teams = new PlayfabPlayerResults.TeamResults[gameData.teams.Count];
        for (var i = 0; i < teams.Length; i++) teams[i] = BuildTeamResult(gameData.teams[i], session);

        return new PlayfabPlayerResults
        {
            GM = gameData.gameModeID,
            Ch = gameData.championshipID,
            T = gameData.tier,
            E = gameData.eventID,
            Results = teams,
        };
    }

    private PlayfabPlayerResults.TeamResults BuildTeamResult(Team team, RaceEventResults.SessionResultData session)
    {
        raceManager.sessionManager.eventDetails.results.GetTeamResults(team, session, out var first, out var second);
        var stops = 0;
        foreach (var car in raceManager.vehicleManager.GetVehiclesByTeam(team)) stops += car.timer.stops;

        // The two conditional values point to one of the team's drivers: 1 for the first, 2 for
        // the second, 0 for neither. If both qualify, the first one counts.
        return new PlayfabPlayerResults.TeamResults
        {
            ID = team.playfabID,
            D1Pos = first.position,
            D2Pos = second.position,
            Q1 = (short)first.gridPosition,
            Q2 = (short)second.gridPosition,
            R = raceManager.gameData.GetRivalPlayfabID(team.playfabID),
            SP = team.teamSimData.playerData.sponsorObjective,
            FL = (short)(first.sessionFastestLap ? 1 : second.sessionFastestLap ? 2 : 0),
            P = (short)(first.gridPosition == 1 ? 1 : second.gridPosition == 1 ? 2 : 0),
            C = false,
            PS = (short)team.player.state,
            B = team.isBot,
            S = team.skillLevel,
            Pits = (short)stops,
        };
    }

    private void RunFrame(float timeDelta)
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        var time = raceManager.time;
        SimTime.unscaledDeltaTime = timeDelta;
        SimTime.deltaTime = timeDelta;
        time.mFrameSimulationDeltaTime = 0f;
        time.mFrameDeltaTime = GameTimer.deltaTime;
        mAccumulator += time.mFrameDeltaTime * time.mTimeScale;
        if (time.mIsPaused) return;

        raceManager.vehicleManager.Update();
        // With a step of 0.02 s and 0.05 s saved up, two steps would run and 0.01 s would wait for
        // the next frame, which makes the interpolator 0.5. The standings come after the vehicles,
        // so they sort by the positions of the same step.
        while (mAccumulator >= step)
        {
            mAccumulator -= step;
            timeStepCount++;
            raceManager.vehicleManager.SimulationUpdate();
            StandingsUpdater.SimulationUpdate();
            raceManager.sessionManager.SimulationUpdate();
            // OnEndRace moves the state past Race, so the steps that are simulated after the end
            // don't call it again.
            if (raceManager.sessionManager.hasSessionEnded && mState <= SimulationState.Race) OnEndRace();
        }

        time.SimulationUpdate();
        raceManager.interpolator = SimMathf.Clamp01(mAccumulator / step);
        raceManager.vehicleManager.PostUpdate();
    }

    /// <summary>
    /// Refuses the current state and earlier ones, so a repeated call only leaves a log line.
    /// Skipping ahead is accepted: after BootUp, Race would be taken but a second BootUp refused.
    /// </summary>
    private bool TrySetState(SimulationState state)
    {
        if (mState >= state)
        {
            Debug.Log($"Trying to set match state from {mState} to {state}");
            return false;
        }

        mState = state;
        Debug.Log($"{(int)state} -> New State - {state}");
        return true;
    }

    private static void LogTeams(MSG_Wrapper_SetupTeamsConfig teamsConfig)
    {
        // Avoids turning the whole config into text when messages of this level are not logged.
        if (!Debug.IsLogged(DebugLogLevel.Log)) return;
        // A config that can't be written as JSON costs only the log entry, and the setup goes on.
        try
        {
            var text = Json.Write(teamsConfig).Replace("\\", "");
            Debug.Log("-> JSON DATA for Simulation Config <- ");
            Debug.Log(text);
        }
        catch (Exception error)
        {
            Debug.Log("-> JSON DATA for Simulation Config Failed to Parse <- ");
            Debug.LogError(error);
        }
    }
}
