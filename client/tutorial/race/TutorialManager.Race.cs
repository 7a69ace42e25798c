using Career;

/// <summary>
/// This part of the manager runs the tutorial's races. It finds out which
/// race is next, starts it, and pauses it while a step of the tutorial is shown.
/// </summary>
public sealed partial class TutorialManager
{
    /// <summary>
    /// If the player closes the game at one of these steps, the next start of the game has more to do: at the two steps
    /// about tyres, it fetches the rewards of the last race; at the first visit, it marks the player as a new one.
    /// </summary>
    private const int WornTyresStepID = -386685694, FreshTyresStepID = 1524612093, NewAccountStepID = 1824423999;

    /// <summary>Sets <see cref="sessionTutorialId"/> from the steps that the player has completed.</summary>
    public void SetupTutorialRaceData()
    {
        sessionTutorialId = tutorialsActive ? TUTORIAL_INTRO : int.MaxValue;
        if (!tutorialsActive) return;
        for (var row = GetTutorialData(mFirstTutorialID); row != null; row = GetTutorialData(row.nextTutorialId))
        {
            var step = GetTutorialByID(row.Id) as TutorialStep;
            if (step != null) sessionTutorialId = GetTutorialStageAfterStep(step) ?? sessionTutorialId;
            if (row.Id != mNextTutorial && row.nextTutorialId != mNextTutorial) continue;
            if (step?.ID is WornTyresStepID or FreshTyresStepID)
                PostRaceRewards.GetPostRaceStatsAndRewards();
            else if (step?.ID == NewAccountStepID) Game.instance.userDataManager.SetNewUserFlag();
            break;
        }
    }

    private static int? GetTutorialStageAfterStep(TutorialStep step)
    {
        foreach (var (action, stage) in new[]
            {
                (OnCompleteAction.GoToRace1, RACE_1),
                (OnCompleteAction.GoToRace2, RACE_2),
                (OnCompleteAction.EnterSandboxState1, SANDBOX_STATE),
                (OnCompleteAction.ExitSandboxState1, SANDBOX_STATE_END),
            })
            if (step.optionalOnCompleteActions.Contains(action))
                return stage;
        return null;
    }

    /// <summary>
    /// The index of the next race in the calendar of the tutorial championship.
    /// A race that is just being loaded still counts as the next one.
    /// </summary>
    public int nextTutorialRaceIndex
    {
        get
        {
            if (Game.instance.stateManager.isChangingState)
                return Game.instance.player.playerChampionshipData.raceIndex;
            var isSecondRaceAhead = Ahead().Any(row => GetTutorialByID(row.Id) is TutorialStep step
                && step.optionalOnCompleteActions.Contains(OnCompleteAction.GoToRace2));
            return isSecondRaceAhead ? 0 : 2;
        }
    }

    /// <summary>Starts the next race of the tutorial championship.</summary>
    public void LoadTutorialRace()
    {
        // Joins the tutorial championship first, if the connection broke before the player had joined it.
        if (Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true)
            StartTutorialRace();
        else
            Game.instance.player.playerChampionshipData.JoinChampionship(
                Game.instance.seriesManager.GetChampionship(ChampionshipData.TutorialChampionshipID),
                StartTutorialRace);
    }

    private static void StartTutorialRace()
    {
        var progress = Game.instance.player.playerChampionshipData;
        MultiplayerGame.LoadDataForCircuit(progress.GetCurrentRace(), progress.currentChampionship!.RaceLength,
            progress.currentChampionship.Ruleset);
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        progress.GoRacing();
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.TutorialLocalSimMatchmakingState);
    }

    /// <summary>
    /// Call when a tutorial race couldn't take place. Goes back to the step on the home page that starts the race.
    /// </summary>
    public void OnTutorialRaceCancelled()
    {
        if (!tutorialFirstCoreLoop) return;
        var rows = Game.instance.titleDataManager.tutorialData;
        var entry = rows.Take(Math.Max(0, GetIndexOfTutorial(nextTutorialId))).LastOrDefault(row =>
            GetTutorialByID(row.Id) is TutorialStep step && step.optionalOnCompleteActions.Exists(action =>
                action is OnCompleteAction.GoToRace2 or OnCompleteAction.GoToRace3));
        if (entry != null) SetNextTutorial(entry.Id);
    }

    /// <summary>Whether the race is paused, because the tutorial shows something.</summary>
    public bool isRacePaused => tutorialHolder?.GetCurrentScreen()?.IsAnythingOn() == true;

    /// <summary>Advances a tutorial race by one frame, unless it is paused.</summary>
    public void UpdateTutorialSim(bool forceRegularUpdate)
    {
        if (!isRacePaused) Game.instance.localSimManager.UpdateTutorialSim(forceRegularUpdate);
    }

    /// <summary>Puts the player's own drivers into his cars after the scripted race.</summary>
    public void PostTutorialRaceChampiosnhipSetup() => Game.instance.player.team.SetupTutorialTeam(false);

    /// <param name="then">Called when the player has left the tutorial championship.</param>
    public void PromoteFromTutorialChampionship(Action? then = null) =>
        Game.instance.player.playerChampionshipData.LeaveTutorialChampionship(then);
}
