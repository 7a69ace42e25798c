using Career;

/// <summary>The guided races of the tutorial: which one is next, and how the player gets into a race and out again.</summary>
public sealed partial class TutorialManager
{
    /// <summary>
    /// The IDs of steps that need special treatment if the game starts at them: the
    /// rewards of a race have to be fetched, or the player has to be marked as new.
    /// </summary>
    private const int WornTyresStepID = -386685694, FreshTyresStepID = 1524612093, FirstVisitStepID = 1824423999;

    /// <summary>Sets <see cref="sessionTutorialId"/> from the steps that the player has completed.</summary>
    public void SetupTutorialRaceData()
    {
        sessionTutorialId = tutorialsActive ? TUTORIAL_INTRO : int.MaxValue;
        if (!tutorialsActive) return;
        for (var row = GetTutorialData(mFirstTutorialID); row != null; row = GetTutorialData(row.nextTutorialId))
        {
            var step = GetTutorialByID(row.Id) as TutorialStep;
            if (step != null) sessionTutorialId = GetStageAfter(step) ?? sessionTutorialId;
            if (row.Id != mNextTutorial && row.nextTutorialId != mNextTutorial) continue;
            if (step?.ID is WornTyresStepID or FreshTyresStepID) PostRaceRewards.GetPostRaceStatsAndRewards();
            else if (step?.ID == FirstVisitStepID) Game.instance.userDataManager.SetNewUserFlag();
            break;
        }
    }

    private static int? GetStageAfter(TutorialStep step)
    {
        foreach (var (action, stage) in new[]
        {
            (OnCompleteAction.GoToRace1, RACE_1), (OnCompleteAction.GoToRace2, RACE_2), (OnCompleteAction.EnterSandboxState1, SANDBOX_STATE),
            (OnCompleteAction.ExitSandboxState1, SANDBOX_STATE_END),
        })
            if (step.optionalOnCompleteActions.Contains(action)) return stage;
        return null;
    }

    /// <summary>
    /// The index of the next guided race in the trial's calendar. While
    /// the player is on his way into a race, the index of that race.
    /// </summary>
    public int nextTrialRaceIndex => Game.instance.stateManager.isChangingState ? Game.instance.player.playerChampionshipData.raceIndex
        : Ahead().Any(row => GetTutorialByID(row.Id) is TutorialStep step && step.optionalOnCompleteActions.Contains(OnCompleteAction.GoToRace2)) ? 0 : 2;

    /// <summary>Starts the guided race that the championship's race index points to.</summary>
    public void LoadTutorialRace()
    {
        // A player whose connection broke before he had joined the trial joins it now.
        if (Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true) StartTrialRace();
        else Game.instance.player.playerChampionshipData.JoinChampionship(Game.instance.seriesManager.GetChampionship(ChampionshipData.TutorialChampionshipID), StartTrialRace);
    }

    private static void StartTrialRace()
    {
        var progress = Game.instance.player.playerChampionshipData;
        MultiplayerGame.LoadDataForCircuit(progress.GetCurrentRace(), progress.currentChampionship!.RaceLength, progress.currentChampionship.Ruleset);
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        progress.GoRacing();
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.TutorialLocalSimMatchmakingState);
    }

    /// <summary>Goes back to the step on the home page that starts the race, because the race couldn't take place.</summary>
    public void OnRaceCalledOff()
    {
        if (!tutorialFirstCoreLoop) return;
        var rows = Game.instance.titleDataManager.tutorialData;
        var entry = rows.Take(Math.Max(0, GetIndexOfTutorial(nextTutorialId))).LastOrDefault(row =>
            GetTutorialByID(row.Id) is TutorialStep step && step.optionalOnCompleteActions.Exists(action => action is OnCompleteAction.GoToRace2 or OnCompleteAction.GoToRace3));
        if (entry != null) SetNextTutorial(entry.Id);
    }

    /// <summary>Whether the race is paused, because the tutorial shows something.</summary>
    public bool isRacePaused => tutorialHolder?.GetCurrentScreen()?.IsAnythingOn() == true;

    /// <summary>Advances a guided race by one frame, unless it is paused. Paused time isn't made up for afterwards.</summary>
    public void UpdateTutorialSim(bool forceRegularUpdate)
    {
        if (!isRacePaused) Game.instance.localSimManager.UpdateTutorialSim(forceRegularUpdate);
    }

    /// <summary>Puts the player's own drivers into his cars after the scripted race.</summary>
    public void PostTutorialRaceChampiosnhipSetup() => Game.instance.player.team.SetupTutorialTeam(false);

    /// <param name="then">Called once the player's place on the ladder is known.</param>
    public void PromoteFromTutorialChampionship(Action? then = null) => Game.instance.player.playerChampionshipData.LeaveTutorialChampionship(then);
}
