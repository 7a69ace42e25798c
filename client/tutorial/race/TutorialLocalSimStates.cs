// The states of a tutorial race. The race runs on the player's computer, and pauses while the tutorial shows something.

public sealed class TutorialLocalSimMatchmakingState()
    : LocalSimMatchmakingState(EGameState.TutorialLocalSimMatchmakingState);

public sealed class TutorialLocalSimResourcesState()
    : LocalSimResourcesState(EGameState.TutorialLocalSimResourcesState);

public sealed class TutorialLocalSimSetupState() : LocalSimSetupState(EGameState.TutorialLocalSimSetupState)
{
    protected override int TyreChoiceSeconds =>
        Game.instance.tutorialManager.sessionTutorialId == TutorialManager.RACE_1
            ? Game.instance.titleDataManager.balanceDataTable.tutorialSimQualifyingTimeArdennes
            : Game.instance.titleDataManager.balanceDataTable.tutorialSimQualifyingTimeTondela;

    /// <summary>
    /// The time for choosing tyres doesn't run while the player looks at the circuit or reads a step of the tutorial.
    /// </summary>
    protected override bool IsTyreChoiceTimeRunning => base.IsTyreChoiceTimeRunning
        && !Game.instance.tutorialManager.IsAnyTutorialShowing
        && UI is { } ui && (ui.IsScreenOpen(UIScreenType.TyreSelectScreen)
            || ui.IsScreenOpen(UIScreenType.QualifyingScreen));
}

public sealed class TutorialLocalSimPostQualifyingState()
    : LocalSimPostQualifyingState(EGameState.TutorialLocalSimPostQualifyingState);

public sealed class TutorialLocalSimPreRaceState() : LocalSimPreRaceState(EGameState.TutorialLocalSimPreRaceState)
{
    protected override bool IsStartDelayed => Game.instance.tutorialManager.IsAnyTutorialShowing;
}

public sealed class TutorialLocalSimRaceState() : LocalSimRaceState(EGameState.TutorialLocalSimRaceState)
{
    public override bool CanSkipRemainingRace => false;
    public override bool IsPaused => base.IsPaused || Game.instance.tutorialManager.isRacePaused;
}

public sealed class TutorialLocalSimRaceEndState() : LocalSimRaceEndState(EGameState.TutorialLocalSimRaceEndState)
{
    protected override float SecondsToNextPage => 3;
    protected override void SendResults() => PostRaceRewards.SendTutorialSimRaceResults();
}

public sealed class TutorialLocalSimPostRaceState() : LocalSimPostRaceState(EGameState.TutorialLocalSimPostRaceState);
