// A newcomer's guided races run like any other on this machine. What he is told in them holds them up.

public sealed class TutorialLocalSimMatchmakingState() : LocalSimMatchmakingState(EGameState.TutorialLocalSimMatchmakingState);

public sealed class TutorialLocalSimResourcesState() : LocalSimResourcesState(EGameState.TutorialLocalSimResourcesState);

public sealed class TutorialLocalSimSetupState() : LocalSimSetupState(EGameState.TutorialLocalSimSetupState)
{
    protected override int TyreTime => Run.tutorialManager.sessionTutorialId == TutorialManager.RACE_1
        ? Run.titleDataManager.balanceDataTable.tutorialSimQualifyingTimeArdennes : Run.titleDataManager.balanceDataTable.tutorialSimQualifyingTimeTondela;

    /// <summary>Nobody who looks at the circuit, or reads, loses time for his tyres.</summary>
    protected override bool IsCounting => base.IsCounting && !Run.tutorialManager.IsAnyTutorialShowing
        && UI is { } ui && (ui.IsScreenOpen(UIScreenType.TyreSelectScreen) || ui.IsScreenOpen(UIScreenType.QualifyingScreen));
}

public sealed class TutorialLocalSimPostQualifyingState() : LocalSimPostQualifyingState(EGameState.TutorialLocalSimPostQualifyingState);

public sealed class TutorialLocalSimPreRaceState() : LocalSimPreRaceState(EGameState.TutorialLocalSimPreRaceState)
{
    protected override bool IsHeld => Game.instance.tutorialManager.IsAnyTutorialShowing;
}

public sealed class TutorialLocalSimRaceState() : LocalSimRaceState(EGameState.TutorialLocalSimRaceState)
{
    public override bool CanSkipRest => false;
    public override bool IsPaused => base.IsPaused || Game.instance.tutorialManager.isRacePaused;
}

/// <summary>The cars roll on while the result goes up.</summary>
public sealed class TutorialLocalSimRaceEndState() : MultiplayerSessionState(EGameState.TutorialLocalSimRaceEndState)
{
    private const float Wait = 3;
    private float mStateTime;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mStateTime = 0;
        PostRaceRewards.SendTutorialSimRaceResults();
    }

    public override void Update()
    {
        base.Update();
        Game.instance.vehicleManager.Update();
        mStateTime += Clock.Delta;
        if (mStateTime <= Wait) return;
        mStateTime = float.MinValue;
        Game.instance.stateManager.SetState(EGameState.TutorialLocalSimPostRaceState);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        Game.instance.tutorialManager.UpdateTutorialSim(false);
    }
}

public sealed class TutorialLocalSimPostRaceState() : LocalSimPostRaceState(EGameState.TutorialLocalSimPostRaceState);
