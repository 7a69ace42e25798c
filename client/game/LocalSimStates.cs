/*
 * Takes a race computed on this machine from matchmaking to the podium, one state per phase. The
 * order is matchmaking, resources, set-up, post-qualifying, pre-race, race, race end and
 * post-race, then home. Most states count seconds in a timer of their own and ask the state
 * manager for the next one; the race waits for OnSessionEnd and the podium for the continue
 * button. They share the game's localSimManager, which prepares teams and data, and the session
 * and vehicle managers, which set-up fills before the cars are first stepped. If teams or data
 * fail to come, the early states queue a refund and go home.
 */
using Engine;

/// <summary>A race that this machine computes, one phase after the other. Fixed waits give it the pace of a real weekend.</summary>
public abstract class LocalSimState : GameState
{
    /// <summary>Unscaled and uncapped, so that no wait drags on while frames are slow.</summary>
    protected float mStateTime;

    protected static Game Run => Game.instance;
    /// <summary>
    /// Looked up on each use instead of being stored, so a state never holds on to the manager of a
    /// game that has been replaced.
    /// </summary>
    protected static LocalSimManager Host => Run.localSimManager;

    /// <summary>A quick race keeps nobody waiting for the sake of it.</summary>
    protected static float Pace => Host.quickRace == null ? 1 : 4;

    /// <summary>
    /// The reset matters for a state that is entered again: IsOver leaves the timer at
    /// float.MinValue, from where no wait would ever end. Overrides have to call this.
    /// </summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mStateTime = 0;
    }

    /// <summary>True once, when the wait is over and the condition holds.</summary>
    protected bool IsOver(float seconds, bool condition = true)
    {
        // While the condition is false the timer runs on, so a late condition passes on the first
        // frame that it holds.
        if (mStateTime <= seconds || !condition) return false;
        // Locks the timer. At about -3.4e38 the addition of a frame's time is lost in rounding, so
        // each IsOver call of this state returns false until OnEnter sets zero again. This is what
        // keeps a transition from being requested twice.
        mStateTime = float.MinValue;
        return true;
    }

    /// <summary>When there will be no race the player hears why, gets the fee back and is at home again.</summary>
    protected static bool GiveUpWithoutTeams()
    {
        // Callers must leave their Update when this returns true, because the way home has already
        // been requested. The reason is copied and logged before Reset clears the host for the
        // next race.
        if (Host.preparationFailure is not { } reason) return false;
        Debug.LogWarning($"The race cannot start: {reason}");
        Host.Reset();
        Run.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund, true);
        MultiplayerManager.GoToFrontend();
        return true;
    }
}

public sealed class LocalSimMatchmakingState : LocalSimState
{
    /// <summary>
    /// In seconds at normal pace. A quick race counts four times as fast and is through after 1.75
    /// seconds.
    /// </summary>
    private const float Wait = 7;

    public override EGameState type => EGameState.LocalSimMatchmakingState;
    public override EGameStateGroup group => EGameStateGroup.Frontend;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.MatchmakingScreen, UIManager.ScreenTransition.Fade, 1);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Run.championship.PrepareSimTeams();
        Host.CreateLocalSim();
    }

    public override void Update()
    {
        base.Update();
        mStateTime += Clock.Delta * Pace;
        if (IsOver(Wait)) GoToLoadResources();
    }

    /// <summary>
    /// Has no guard of its own, so each call loads a race. Update gets here once per entry, thanks
    /// to IsOver.
    /// </summary>
    public static void GoToLoadResources() => MultiplayerGame.LoadLocalSimRace();
}

public sealed class LocalSimResourcesState : LocalSimState
{
    /// <summary>
    /// The least time spent here, even if the teams are ready at once: 6 seconds, or 1.5 in a quick
    /// race.
    /// </summary>
    private const float mTimeForNextState = 6;

    /// <summary>The backend has had its chance by then.</summary>
    private const float GivesUpAfter = 60;

    public override EGameState type => EGameState.LocalSimResourcesState;
    public override EGameStateGroup group => EGameStateGroup.Simulation;

    public override void OnEnter(bool fromSave)
    {
        // Entering this state from itself keeps the timer and the teams already asked for; a full
        // entry would request them again and start the wait anew.
        if (Run.stateManager.previousState == EGameState.LocalSimResourcesState) return;
        base.OnEnter(fromSave);
        Host.PrepareTeams();
        Host.GetCircuit(out var circuit, out var layout, out var length, out var ruleset);
        // The details hold these values as short, and the casts do not check the range, so ids and
        // lap counts have to stay within 32767.
        MultiplayerGame.instance.SetCircuitDetails(new RSPMatchDetails
        {
            name = (short)circuit, layout = (short)layout, raceLength = (short)length, rulesetID = (short)ruleset, weatherCurve = Host.weatherCurve,
        });
    }

    public override void Update()
    {
        base.Update();
        if (GiveUpWithoutTeams()) return;
        mStateTime += Clock.Delta * Pace;
        // Logged once: past this limit one of the branches below always fires in the same frame
        // and locks the timer.
        if (mStateTime > GivesUpAfter) Debug.LogWarning("The teams of the race did not arrive.");
        // Polls from 6 to 60 counted seconds for the teams. In a quick race that is from 1.5 to 15
        // real seconds, as the limit is scaled by Pace, too.
        if (IsOver(mTimeForNextState, Host.areTeamsPrepared)) Run.stateManager.SetState(EGameState.LocalSimSetupState);
        else if (IsOver(GivesUpAfter))
        {
            Run.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund, true);
            MultiplayerManager.GoToFrontend();
        }
    }
}

/// <summary>Circuit, tyres and qualifying.</summary>
public sealed class LocalSimSetupState : LocalSimState
{
    /// <summary>
    /// Counted from the end of the tyre time, not from entry: with 30 seconds for tyres the state
    /// gives up at 120.
    /// </summary>
    private const float GivesUpAfter = 90;

    private QualifyingVehicleData[] mQualifyingData = [];
    private QualifyingVehicle[] mVehicles = [];
    /// <summary>
    /// The first is set when Update starts the qualifying run after time is up, the second when the
    /// player confirms tyres early. An early choice does not set the first.
    /// </summary>
    private bool mGeneratingQualificationData, mHasChosenTyres;

    /// <summary>
    /// OnEnter replaces the 20 with 30, so the initial value shows only before the state is
    /// entered.
    /// </summary>
    public float mTyreSelectTime { get; private set; } = 20;

    public override EGameState type => EGameState.LocalSimSetupState;
    public override EGameStateGroup group => EGameStateGroup.Simulation;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.CircuitOverviewScreen, UIManager.ScreenTransition.Fade, 1.5f);

    public QualifyingVehicleData[] GetQualifyingData() => mQualifyingData;
    public QualifyingVehicle[] GetVehicles() => mVehicles;
    /// <summary>
    /// A share from 0 to 1, not a percentage: after 12 of 30 seconds it is 18 / 30 = 0.6. Once the
    /// timer is locked at float.MinValue the clamp holds it at 1.
    /// </summary>
    public float GetPercentTime() => Math.Clamp(Math.Max(mTyreSelectTime - mStateTime, 0) / mTyreSelectTime, 0, 1);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mGeneratingQualificationData = mHasChosenTyres = false;
        mTyreSelectTime = 30;
        CreateQualifyingVisuals();
        Host.FetchTeamRaceStats();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        DestroyQualifyingVisuals();
    }

    private void DestroyQualifyingVisuals()
    {
        // The nodes belong to this state and are destroyed on exit. The empty array afterwards
        // makes Update and a second call harmless.
        foreach (var vehicle in mVehicles) vehicle.Node.Destroy();
        mVehicles = [];
    }

    /// <summary>Twenty discs lap the map while the grid is found: the same ones for the same match.</summary>
    private void CreateQualifyingVisuals()
    {
        // Without a circuit there are no discs, but the rest of the state works on an empty array.
        if (Run.sessionManager.circuit is not { } circuit) return;
        // Sets the layout that the circuit already has. The call is made for its effect, ahead of
        // GetTrackPath, which supplies the racing line.
        circuit.SetTrackLayout(circuit.trackLayout);
        var line = circuit.GetTrackPath().data.racingLineSpline;
        // All vehicles draw from this one generator, seeded by the match, so the order of the
        // Setup calls is part of the result.
        var random = new SeededRandom(Run.sessionManager.GetMatchUniqueID());
        mQualifyingData = Run.sessionManager.eventResultsManager.CreateQualifyingVehicleData();
        mVehicles = [.. mQualifyingData.Select((data, i) =>
        {
            var vehicle = Run.vehicleManager.GetVisualVehicleManager.CreateQualifyingVehicle();
            vehicle.Setup(data, line, random, i);
            // Stays hidden until ShowQualifyingCars is called.
            vehicle.Hide();
            return vehicle;
        })];
    }

    private sealed class SeededRandom(int seed) : Random(seed);

    public void ShowQualifyingCars() => Array.ForEach(mVehicles, vehicle => vehicle.Show());
    public void HideQualifyingCars() => Array.ForEach(mVehicles, vehicle => vehicle.Hide());

    public override void Update()
    {
        base.Update();
        if (GiveUpWithoutTeams()) return;
        for (var i = 0; i < mVehicles.Length; i++) mVehicles[i].OnUpdate(i + 1);
        // Before the player has confirmed, time runs at normal speed even in a quick race, so
        // nobody loses time to choose. Confirmed after 10 of 30 seconds, the other 20 pass in 5.
        mStateTime += Clock.Delta * (mHasChosenTyres ? Pace : 1);
        // The timer has already advanced, so time spent on the circuit overview counts against the
        // tyre time. Nothing is submitted, though, until one of these two screens is open, and
        // without an interface the state goes no further.
        if (UI is not { } ui || !(ui.IsScreenOpen(UIScreenType.TyreSelectScreen) || ui.IsScreenOpen(UIScreenType.QualifyingScreen))) return;

        var remaining = mTyreSelectTime - mStateTime;
        if (remaining > 0)
        {
            ui.navigationBars.preRaceTopBar.SetTimerValue(remaining);
            // Locks the button for the last second, by the same limit that OnContinueButton
            // checks.
            ui.navigationBars.SetContinueInteractable(remaining >= 1);
            return;
        }
        // Time is up. The first frame submits the tyres and starts the run, later frames poll for
        // the data. After an early choice both calls are made a second time here, so they have to
        // bear repetition.
        if (!mGeneratingQualificationData)
        {
            SubmitTyres();
            Host.GenerateQualifyingData();
            mGeneratingQualificationData = true;
        }
        else if (Host.dataReadyForSim) GoToNextState();
        else if (IsOver(mTyreSelectTime + GivesUpAfter))
        {
            Run.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund, true);
            MultiplayerManager.GoToFrontend();
        }
    }

    public override void OnContinueButton()
    {
        if (UI is not { } ui) return;
        // Screens are compared by name, so the enum members must be spelled like the screens.
        if (ui.currentScreenName == nameof(UIScreenType.CircuitOverviewScreen))
        {
            ui.ChangeScreenFull(UIScreenType.TyreSelectScreen, UIManager.ScreenTransition.Fade, 1.5f);
            return;
        }
        var remaining = mTyreSelectTime - mStateTime;
        // In the last second the choice is left to Update, which is about to submit it anyway.
        if (ui.currentScreenName != nameof(UIScreenType.TyreSelectScreen) || remaining < 1) return;
        // The tyres go in before GenerateQualifyingData, which is started early so that it can use
        // the remaining time.
        SubmitTyres();
        mHasChosenTyres = true;
        // With 1.8 seconds left, say, a fade of 1.5 would take up nearly all of them, so it is cut
        // to 0.5.
        ui.ChangeScreenFull(UIScreenType.QualifyingScreen, UIManager.ScreenTransition.Fade, remaining <= 2 ? 0.5f : 1.5f);
        Host.GenerateQualifyingData();
    }

    /// <summary>
    /// Does nothing when there is no interface or the screen offers no tyre choice.
    /// </summary>
    private static void SubmitTyres() => (UI?.GetScreen(UIScreenType.TyreSelectScreen) as ITyreChoice)?.SubmitTyreSelection();

    /// <summary>
    /// Builds the session step by step: track paths before the vehicles, vehicles before the
    /// standings, and all of it before StartSession. Keep the order when adding a step.
    /// </summary>
    private void GoToNextState()
    {
        // Locks the timer, so that Update sees time remaining and cannot build the session a
        // second time.
        mStateTime = float.MinValue;
        var (session, vehicles) = (Run.sessionManager, Run.vehicleManager);
        session.PrepareForSession();
        session.PrepareTrackPaths();
        vehicles.CreateVehiclesForSession(session.championship);
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        if (App.IsActive()) App.instance.sessionCameraManager?.SetDefaultTarget();
        session.StartSession();
        vehicles.OnSessionStart();
        // One round of host updates and one simulation step are run by hand, so that the next
        // state does not open on cars that have never been moved. The change is instant for the
        // same reason.
        Host.FrequentUpdate();
        Host.RegularUpdate();
        session.SimulationUpdate();
        vehicles.SimulationUpdate();
        Run.stateManager.SetState(EGameState.LocalSimPostQualifyingState, GameStateManager.StateChangeType.ChangeInstantly);
    }
}

/// <summary>The screen on which the first tyres are chosen.</summary>
public interface ITyreChoice
{
    void SubmitTyreSelection();
}

/// <summary>The display that shows the start lights.</summary>
public interface IGridLights
{
    void PlayGridLights();
}

/// <summary>
/// Shows the grid while the simulation already steps. It has its own timer, as it does not derive
/// from LocalSimState, and no Pace: the 7 seconds are the same in a quick race.
/// </summary>
public sealed class LocalSimPostQualifyingState : MultiplayerSessionState
{
    private float mStateTime;

    public override EGameState type => EGameState.LocalSimPostQualifyingState;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.GridScreen, UIManager.ScreenTransition.Fade, 1.5f);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        // Keeps the back key from leading to the set-up screens, whose state is gone.
        UI?.ClearBackStack();
        mStateTime = 0;
    }

    public override void Update()
    {
        base.Update();
        mStateTime += Clock.Delta;
        if (mStateTime <= 7) return;
        // Locks the timer, as IsOver does, so the change is requested once even if it takes some
        // frames.
        mStateTime = float.MinValue;
        Game.instance.stateManager.SetState(EGameState.LocalSimPreRaceState);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        Game.instance.sessionManager.SimulationUpdate();
        Game.instance.vehicleManager.SimulationUpdate();
    }

    public override void UpdateStandings() => RefreshStandings();
}

/// <summary>The lights.</summary>
public sealed class LocalSimPreRaceState : MultiplayerSessionState
{
    private bool mLightsOut;
    private float mStateTime;

    public override EGameState type => EGameState.LocalSimPreRaceState;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.SessionHUD, UIManager.ScreenTransition.Fade, 1.5f);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        (mLightsOut, mStateTime) = (false, 0);
        Game.instance.localSimManager.StartRaceTutorialSim();
    }

    public override void Update()
    {
        base.Update();
        UpdateStandings();
        Game.instance.vehicleManager.Update();
        Game.instance.sessionManager.OnUpdate();
        // Done on the first Update instead of in OnEnter. There is one attempt: if the current
        // screen has no lights they are left out, and the sound plays all the same.
        if (!mLightsOut)
        {
            Game.instance.sessionManager.circuit?.CalculateGridPositions();
            mLightsOut = true;
            (UI?.currentScreen as IGridLights)?.PlayGridLights();
            AudioManager.instance.raceStart.Play();
        }
        mStateTime += Clock.Delta;
        // Six seconds for the lights, not shortened in a quick race.
        if (mStateTime <= 6) return;
        mStateTime = float.MinValue;
        Game.instance.stateManager.SetState(EGameState.LocalSimRaceState);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        Game.instance.sessionManager.SimulationUpdate();
        Game.instance.vehicleManager.SimulationUpdate();
    }

    public override void UpdateStandings() => RefreshStandings();
}

public sealed class LocalSimRaceState : MultiplayerSessionState, IRaceState
{
    public override EGameState type => EGameState.LocalSimRaceState;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave)
    {
        // The base answers with no screen at all, and that stands when the HUD is already open
        // from the pre-race state, so it is not faded in again.
        base.GetFirstScreenForState(out screenType, out screenTransition, out transitionDuration, fromSave);
        if (UI?.currentScreenName != nameof(UIScreenType.SessionHUD))
            (screenType, screenTransition, transitionDuration) = (UIScreenType.SessionHUD, UIManager.ScreenTransition.Fade, 1.5f);
    }

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        AudioManager.instance.music.FadeOut(1.5f);
        AudioManager.instance.PlayCarsAmbience();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        AudioManager.instance.StopCarsAmbience();
        AudioManager.instance.PlayNextMusicTrack();
    }

    public override void Update()
    {
        base.Update();
        // Comes after base.Update, so the back key still works in a paused race while standings,
        // vehicles and session stand still.
        if (IsPaused) return;
        Game.instance.localSimManager.UpdateTutorialSim(false);
        UpdateStandings();
        Game.instance.vehicleManager.Update();
        Game.instance.sessionManager.OnUpdate();
    }

    /// <summary>Nobody waits for a race on this machine, so it stands still behind its menu.</summary>
    private bool IsPaused => UI?.currentScreen is SessionHUD { isPaused: true };

    /// <summary>The cars are moved by the simulation itself, once a frame.</summary>
    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        if (!IsPaused) Game.instance.sessionManager.SimulationUpdate();
    }

    public override void UpdateStandings() => RefreshStandings();

    /// <summary>
    /// The only way out of this state that is coded here: the end is reported from outside, not
    /// timed.
    /// </summary>
    public void OnSessionEnd() => Game.instance.stateManager.SetState(EGameState.LocalSimRaceEndState);
}

public sealed class LocalSimRaceEndState : MultiplayerSessionState
{
    public override EGameState type => EGameState.LocalSimRaceEndState;

    /// <summary>
    /// Passes straight on to the podium. A quick race sends no results, just as it gets no rewards
    /// there.
    /// </summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (Game.instance.localSimManager.quickRace == null) PostRaceRewards.SendLocalSimRaceResults();
        Game.instance.stateManager.SetState(EGameState.LocalSimPostRaceState);
    }
}

public sealed class LocalSimPostRaceState : MultiplayerSessionState
{
    public override EGameState type => EGameState.LocalSimPostRaceState;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.RacePodiumScreen, UIManager.ScreenTransition.Fade, 1.5f);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.localSimManager.GenerateTyreHistory();
    }

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        // Has to come before the way home, because OnExit resets the race data.
        if (Game.instance.localSimManager.quickRace == null) PostRaceRewards.ProcessRewards();
        MultiplayerManager.GoToFrontend();
    }

    /// <summary>
    /// Clears race data and session however the state is left, not just by the continue button.
    /// </summary>
    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        Game.instance.raceDataManager.Reset();
        Game.instance.sessionManager.OnReturnToFrontEnd();
    }
}
