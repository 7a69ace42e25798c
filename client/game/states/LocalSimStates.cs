/// <summary>
/// A phase of a race that is simulated on this machine. Fixed pauses
/// between the phases make the race feel like a real race weekend.
/// </summary>
public abstract class LocalSimState(
    EGameState inType,
    ScreenChange? firstScreen = null,
    EGameStateGroup inGroup = EGameStateGroup.Simulation)
    : GameState(inType, inGroup, firstScreen)
{
    /// <summary>
    /// Seconds since this state was entered. They are the sum of <see cref="Clock.Delta"/>, because with
    /// <see cref="Clock.CappedDelta"/>, every wait would take longer when frames are slow.
    /// </summary>
    protected float mStateTime;

    protected static LocalSimManager LocalSim => Game.instance.localSimManager;

    /// <summary>
    /// Enters a state of a race on this machine. In a tutorial race, enters the tutorial's version of that state.
    /// </summary>
    protected static void EnterState(EGameState next,
        GameStateManager.StateChangeType changeType = GameStateManager.StateChangeType.CheckForFadedScreenChange) =>
        Game.instance.stateManager.SetState(
            LocalSim.isTutorialRace
                ? next - EGameState.LocalSimMatchmakingState + EGameState.TutorialLocalSimMatchmakingState
                : next, changeType);

    /// <summary>Fixed pauses are divided by this number. It is only greater than 1 in a quick race.</summary>
    protected static float WaitingTimeDivisor => LocalSim.quickRace != null ? 4 : 1;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mStateTime = 0;
    }

    /// <summary>Returns true once, when the state has lasted for these seconds and the condition holds.</summary>
    protected bool ShouldLeaveStateAfter(float seconds, bool condition = true)
    {
        if (mStateTime <= seconds || !condition) return false;
        mStateTime = float.MinValue;
        return true;
    }

    /// <summary>
    /// If the race couldn't be set up, takes the player to the home screen, refunds his fee, and returns true.
    /// </summary>
    protected static bool CancelIfTeamsFailedToLoad()
    {
        if (LocalSim.preparationFailure is not { } reason) return false;
        Debug.LogWarning($"The race cannot start: {reason}");
        LocalSim.Reset();
        CancelRace();
        return true;
    }

    protected static void CancelRace()
    {
        Game.instance.tutorialManager.OnTutorialRaceCancelled();
        Game.instance.raceQueueManager.QueueRefundNotification(Texts.EarlierFeeReturned);
        MultiplayerManager.GoToFrontend();
    }
}

public class LocalSimMatchmakingState(EGameState inType = EGameState.LocalSimMatchmakingState)
    : LocalSimState(inType, new(UIScreenType.MatchmakingScreen, 1), EGameStateGroup.Frontend)
{
    private const float NormalSearchSeconds = 7;

    /// <summary>How many seconds the search for opponents is shown.</summary>
    public static float Seconds => NormalSearchSeconds / WaitingTimeDivisor;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.championship.PrepareSimTeams();
        LocalSim.CreateLocalSim();
        RaceLoader.instance.LoadRace(Game.instance.championship.GetCurrentEventDetails().circuit);
    }

    public override void Update()
    {
        base.Update();
        mStateTime += Clock.Delta;
        if (ShouldLeaveStateAfter(Seconds)) GoToLoadResources();
    }

    /// <summary>
    /// Cancels the search for opponents and stops its timer. Otherwise, the search could
    /// still end and start the race while the game returns to the home screen.
    /// </summary>
    public void Cancel()
    {
        mStateTime = float.MinValue;
        LocalSim.Reset();
        Game.instance.raceQueueManager.QueueRefundNotification(Texts.RaceFeeReturned);
        MultiplayerManager.GoToFrontend();
    }

    public static void GoToLoadResources()
    {
        if (LocalSim.isTutorialRace)
            MultiplayerGame.LoadTutorialLocalSimRace();
        else
            MultiplayerGame.LoadLocalSimRace();
    }
}

public class LocalSimResourcesState(EGameState inType = EGameState.LocalSimResourcesState) : LocalSimState(inType)
{
    private const float mTimeForNextState = 6;

    /// <summary>
    /// The minimum duration of this state in seconds. It lasts longer if the teams aren't prepared yet.
    /// </summary>
    private static float Seconds => mTimeForNextState / WaitingTimeDivisor;

    /// <summary>Seconds after which the race is called off if the backend hasn't sent the teams.</summary>
    private const float TeamDataTimeoutSeconds = 60;

    public override void OnEnter(bool fromSave)
    {
        if (Game.instance.stateManager.previousState == type) return;
        base.OnEnter(fromSave);
        LocalSim.PrepareTeams();
        // Use the circuit with which the race was set up, because the
        // daily reset may have changed the championship's circuits since.
        MultiplayerGame.instance.SetCircuitDetails(new RSPMatchDetails
        {
            name = (short)LocalSim.circuit, layout = (short)LocalSim.layout, raceLength = (short)LocalSim.raceLength,
            rulesetID = (short)LocalSim.rulesetID, weatherCurve = LocalSim.weatherCurve,
        });
    }

    public override void Update()
    {
        base.Update();
        if (CancelIfTeamsFailedToLoad()) return;
        mStateTime += Clock.Delta;
        if (mStateTime > 1 / WaitingTimeDivisor) Game.instance.sessionManager.circuit?.PrepareWeatherShaders();
        if (mStateTime > TeamDataTimeoutSeconds) Debug.LogWarning("The teams of the race did not arrive.");
        if (ShouldLeaveStateAfter(Seconds, LocalSim.areTeamsPrepared))
            EnterState(EGameState.LocalSimSetupState);
        else if (ShouldLeaveStateAfter(TeamDataTimeoutSeconds)) CancelRace();
    }
}

/// <summary>
/// The phase before a race in which the player sees the circuit, chooses tyres and waits for the end of qualifying.
/// </summary>
public class LocalSimSetupState(EGameState inType = EGameState.LocalSimSetupState)
    : LocalSimState(inType, new(UIScreenType.CircuitOverviewScreen)), IQualifyingGameState
{
    private const float MaxSecondsUntilQualifyingResults = 90;

    private bool mGeneratingQualificationData, mHasChosenTyres;

    /// <summary>How many seconds the player has to choose his first tyres.</summary>
    protected virtual int TyreChoiceSeconds => 30;

    /// <summary>
    /// Whether the time for choosing tyres is running. It stops while the dialog
    /// about a lost connection covers the page, because the player can't choose then.
    /// </summary>
    protected virtual bool IsTyreChoiceTimeRunning => NoInternetConnectionDialogBox.IsOnline;

    public float mTyreSelectTime { get; private set; } = 20;

    public QualifyingMapCars CarsOnMap { get; } = new();
    public float GetPercentTime() => Math.Clamp(Math.Max(mTyreSelectTime - mStateTime, 0) / mTyreSelectTime, 0, 1);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mGeneratingQualificationData = mHasChosenTyres = false;
        mTyreSelectTime = TyreChoiceSeconds;
        CarsOnMap.CreateQualifyingVisuals();
        LocalSim.FetchTeamRaceStats();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        CarsOnMap.DestroyQualifyingVisuals();
    }

    public override void Update()
    {
        base.Update();
        if (CancelIfTeamsFailedToLoad()) return;
        CarsOnMap.Update();
        if (IsTyreChoiceTimeRunning)
            mStateTime += Clock.Delta * (mHasChosenTyres && LocalSim.quickRace != null ? WaitingTimeDivisor : 1);
        var remaining = mTyreSelectTime - mStateTime;
        ShowSecondsLeft(remaining);
        if (UI is not { } ui || !(ui.IsScreenOpen(UIScreenType.TyreSelectScreen)
            || ui.IsScreenOpen(UIScreenType.QualifyingScreen)))
            return;

        if (remaining > 0)
        {
            ui.navigationBars.SetContinueInteractable(remaining >= 1);
            return;
        }
        if (!mGeneratingQualificationData)
        {
            SubmitTyreChoice();
            LocalSim.GenerateQualifyingData();
            mGeneratingQualificationData = true;
        }
        else if (LocalSim.dataReadyForSim)
            GoToNextState();
        else if (ShouldLeaveStateAfter(mTyreSelectTime + MaxSecondsUntilQualifyingResults)) CancelRace();
    }

    public override void OnContinueButton()
    {
        if (UI is not { } ui) return;
        if (ui.currentScreenName == nameof(UIScreenType.CircuitOverviewScreen))
        {
            ui.ChangeScreenFull(UIScreenType.TyreSelectScreen, UIManager.ScreenTransition.Fade, 1.5f);
            return;
        }
        if (ui.currentScreenName == nameof(UIScreenType.QualifyingScreen))
        {
            // End qualifying at once, because there are no other players to wait for.
            mStateTime = Math.Max(mStateTime, mTyreSelectTime);
            return;
        }
        var remaining = mTyreSelectTime - mStateTime;
        if (ui.currentScreenName != nameof(UIScreenType.TyreSelectScreen) || remaining < 1) return;
        SubmitTyreChoice();
        mHasChosenTyres = true;
        ui.ChangeScreenFull(UIScreenType.QualifyingScreen, UIManager.ScreenTransition.Fade,
            remaining <= 2 ? 0.5f : 1.5f);
        LocalSim.GenerateQualifyingData();
    }

    private static void SubmitTyreChoice() =>
        (UI?.GetScreen(UIScreenType.TyreSelectScreen) as ITyreChoiceScreen)?.SubmitTyreSelection();

    private void GoToNextState()
    {
        mStateTime = float.MinValue;
        MultiplayerGame.PrepareSession(() =>
        {
            LocalSim.FrequentUpdate();
            LocalSim.RegularUpdate();
        });
        EnterState(EGameState.LocalSimPostQualifyingState, GameStateManager.StateChangeType.ChangeInstantly);
    }
}

/// <summary>The screen on which the first tyres are chosen.</summary>
public interface ITyreChoiceScreen
{
    void SubmitTyreSelection();
}

/// <summary>The display that shows the start lights.</summary>
public interface IStartLightsDisplay
{
    /// <param name="from">
    /// Where to begin the sequence, from 0 at the first light to 1 at the start, for a player who arrives late.
    /// </param>
    void PlayStartLights(float from = 0);
}

/// <summary>Shows the grid for some seconds, then enters the next phase.</summary>
public abstract class LocalSimStartingGridState(EGameState inType, UIScreenType screen, float seconds, EGameState next)
    : MultiplayerSessionState(inType, new(screen))
{
    protected float mStateTime;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mStateTime = 0;
    }

    public override void Update()
    {
        base.Update();
        mStateTime += Clock.Delta;
        if (mStateTime <= seconds) return;
        mStateTime = float.MinValue;
        Game.instance.stateManager.SetState(next);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        Game.instance.sessionManager.SimulationUpdate();
        Game.instance.vehicleManager.SimulationUpdate();
    }
}

public class LocalSimPostQualifyingState(EGameState inType = EGameState.LocalSimPostQualifyingState)
    : LocalSimStartingGridState(inType, UIScreenType.GridScreen, GridDisplaySeconds, inType + 1)
{
    private const float FadeInSeconds = 2, GridDisplaySeconds = 7;

    /// <summary>
    /// Lets the player go on without waiting, because there are no other players. The
    /// starting grid is shown for another half a second, which the race needs to get ready.
    /// </summary>
    public override void OnContinueButton()
    {
        base.OnContinueButton();
        if (mStateTime >= 0) mStateTime = Math.Max(mStateTime, GridDisplaySeconds - .5f);
    }

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        UI?.ClearBackStack();
    }

    public override void Update()
    {
        base.Update();
        if (mStateTime > FadeInSeconds) Game.instance.sessionManager.circuit?.PrepareWeatherShaders();
    }
}

/// <summary>The phase in which the start lights are shown.</summary>
public class LocalSimPreRaceState(EGameState inType = EGameState.LocalSimPreRaceState)
    : LocalSimStartingGridState(inType, UIScreenType.SessionHUD, 6, inType + 1)
{
    private bool mLightsOut;

    /// <summary>Whether the start has to wait, because the tutorial is still explaining something.</summary>
    protected virtual bool IsStartDelayed => false;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mLightsOut = false;
        Game.instance.localSimManager.StartRaceTutorialSim();
    }

    public override void Update()
    {
        UpdateStandings();
        Game.instance.vehicleManager.Update();
        Game.instance.sessionManager.OnUpdate();
        if (IsStartDelayed) return;
        if (!mLightsOut)
        {
            Game.instance.sessionManager.circuit?.CalculateGridPositions();
            mLightsOut = true;
            (UI?.currentScreen as IStartLightsDisplay)?.PlayStartLights();
            AudioManager.instance.raceStart.Play();
        }
        base.Update();
    }
}

public class LocalSimRaceState(EGameState inType = EGameState.LocalSimRaceState)
    : MultiplayerSessionState(inType, new(UIScreenType.SessionHUD)), IRaceInProgressState
{
    public override void Update()
    {
        base.Update();
        if (IsPaused) return;
        Game.instance.localSimManager.UpdateTutorialSim(false);
        UpdateStandings();
        Game.instance.vehicleManager.Update();
        Game.instance.sessionManager.OnUpdate();
    }

    /// <summary>
    /// Whether the race is paused: while its menu is open, and while the dialog about
    /// a lost connection covers it. There are no other players who would have to wait.
    /// </summary>
    public virtual bool IsPaused => IsRaceCoveredByDialog;

    public static bool IsRaceCoveredByDialog => UI?.currentScreen is SessionHUD { isPaused: true }
        || !NoInternetConnectionDialogBox.IsOnline;

    /// <summary>
    /// Runs a simulation step of the race. It doesn't move the
    /// cars, because <see cref="Update"/> does that once a frame.
    /// </summary>
    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        if (!IsPaused) Game.instance.sessionManager.SimulationUpdate();
    }

    /// <summary>
    /// Whether the player can skip the rest of the race, because only other teams' cars are still on their last lap.
    /// </summary>
    public virtual bool CanSkipRemainingRace => Game.instance.sessionManager is
            { flag: SessionManager.Flag.Chequered, hasSessionEnded: false } session
        && session.view.GetPlayersCars().All(car => car.HasFinished || car.IsOutOfRace);

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        if (!CanSkipRemainingRace) return;
        const int maxFrames = 600 * 30;
        for (var frame = 0; frame < maxFrames && !Game.instance.sessionManager.hasSessionEnded; frame++)
            Game.instance.localSimManager.UpdateTutorialSim(false);
    }

    public void OnSessionEnd() => Game.instance.stateManager.SetState(type + 1);
}

/// <summary>Lets the cars roll on for a moment while the result is sent.</summary>
public class LocalSimRaceEndState(EGameState inType = EGameState.LocalSimRaceEndState) : MultiplayerSessionState(inType)
{
    private float mStateTime;

    /// <summary>
    /// Seconds before the next page opens. If the last car is one of the player's, the page waits a moment, because
    /// the race ends slightly before the player sees this car cross the finish line.
    /// </summary>
    protected virtual float SecondsToNextPage =>
        Game.instance.sessionManager.standings.FindLast(car => !car.vehicleData.isRetired)?.driver.IsPlayersDriver()
        == true
            ? 1.5f
            : 0;

    protected virtual void SendResults()
    {
        if (Game.instance.localSimManager.quickRace == null) PostRaceRewards.SendLocalSimRaceResults();
    }

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mStateTime = 0;
        SendResults();
    }

    public override void Update()
    {
        base.Update();
        Game.instance.tutorialManager.UpdateTutorialSim(false);
        Game.instance.vehicleManager.Update();
        mStateTime += Clock.Delta;
        if (mStateTime <= SecondsToNextPage) return;
        mStateTime = float.MinValue;
        Game.instance.stateManager.SetState(type + 1);
    }
}

public class LocalSimPostRaceState(EGameState inType = EGameState.LocalSimPostRaceState)
    : MultiplayerSessionState(inType, new(UIScreenType.RacePodiumScreen))
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.localSimManager.GenerateTyreHistory();
    }

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        if (Game.instance.localSimManager.quickRace == null) PostRaceRewards.ProcessRewards();
        MultiplayerManager.GoToFrontend();
    }
}
