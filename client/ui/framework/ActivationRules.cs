/// <summary>Shows an object, or lets its control react, only in some states of the game.</summary>
public class ActivateForGameState : UIWidget
{
    public enum Type { EnableObject, SetInteractable }

    public Type type = Type.SetInteractable;
    public EGameState[] availableStates = [];

    /// <summary>
    /// Checks at every change of screen or game state whether to show the object.
    /// A hidden object isn't updated, so it couldn't check this in each frame.
    /// </summary>
    public new virtual void OnStart()
    {
        if (type != Type.EnableObject) return;
        UIManager.OnScreenChange += UpdateState;
        GameStateManager.OnStateChange += UpdateState;
    }

    public override void OnUnload()
    {
        if (type != Type.EnableObject) return;
        UIManager.OnScreenChange -= UpdateState;
        GameStateManager.OnStateChange -= UpdateState;
    }

    protected override void OnActivate()
    {
        if (type == Type.SetInteractable) UpdateState();
    }

    public void UpdateState()
    {
        if (this.IsAlive() && Game.IsActive())
            Apply(this, type == Type.EnableObject, availableStates.Any(Game.instance.stateManager.IsInState));
    }

    internal static void Apply(Component rule, bool shouldHideObject, bool isRuleMet)
    {
        if (shouldHideObject)
        {
            GameUtility.SetActive(rule.Node, isRuleMet);
            return;
        }
        GameUtility.SetInteractable(rule.Get<Toggle>(), isRuleMet);
        GameUtility.SetInteractable(rule.Get<Button>(), isRuleMet);
    }
}

/// <summary>Shows an object, or lets its control react, only while a certain screen is shown.</summary>
public class ActivateForScreen : UIWidget
{
    public enum Type { EnableObject, SetInteractable }

    public string screenName = "";

    /// <summary>The mode of the team screen in which the object is shown: 0 for the team, 1 for the cars.</summary>
    public int myTeamScreenMode;
    public Type type = Type.SetInteractable;

    public new virtual void OnStart()
    {
        if (type != Type.EnableObject) return;
        UIManager.OnScreenChange += UpdateState;
        UIManager.OnScreenRefresh += UpdateState;
    }

    public override void OnUnload()
    {
        if (type != Type.EnableObject) return;
        UIManager.OnScreenChange -= UpdateState;
        UIManager.OnScreenRefresh -= UpdateState;
    }

    protected override void OnActivate()
    {
        if (type == Type.SetInteractable) UpdateState();
    }

    public void UpdateState()
    {
        if (!this.IsAlive() || !Game.IsActive()) return;
        var screen = UIManager.instance.currentScreen;
        ActivateForGameState.Apply(this, type == Type.EnableObject, UIManager.instance.currentScreenName == screenName
            && (screen is not IScreenWithTabs team || team.TabIndex == myTeamScreenMode));
    }
}

/// <summary>A screen with several modes, which buttons can choose by number.</summary>
public interface IScreenWithTabs
{
    int TabIndex { get; set; }
}

/// <summary>
/// Names the race sessions in which an object should be active. Has no effect: the object is the same in all sessions.
/// </summary>
public class ActivateForSession : UIWidget
{
    public enum Type { EnableObject, SetInteractable }

    public enum AvailableSession { Practice, Qualifying, Race, EventEnded }

    public Type type = Type.SetInteractable;
    public AvailableSession[] availableSessions = [];

    public new virtual void OnStart() { }
    public void UpdateState() { }
}

/// <summary>Shows the objects for the player's kind of car, and hides those for other kinds.</summary>
public class ActivateForVehicleType : Component
{
    public Node[] wgp = [], endurance = [], formulaE = [], gt = [], concept = [], stock = [], wgp80s = [];

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;

        // IDs 7, 10 and 11 are later electric cars, which belong to the electric group, too.
        var vehicle = Game.instance.userDataManager.GetPlayerVehicleID() is var id and not (7 or 10 or 11) ? id : 2;
        Node[][] objectsByVehicleType = [wgp, endurance, formulaE, gt, concept, stock, wgp80s];
        for (var i = 0; i < objectsByVehicleType.Length; i++)
            GameUtility.SetActive(objectsByVehicleType[i], i == vehicle);
    }
}

/// <summary>Shows its object only in one game mode, or only outside electric events.</summary>
public class UIEnableForGameMode : Component
{
    public bool checkForGameMode, checkForEventType;
    public GameModes gameMode;
    public int eventType;
    private GameModes mCurrentGameMode;

    protected override void OnActivate()
    {
        mCurrentGameMode = GameModes.NotSet;
        ProcessObjects();
    }

    protected override void OnFrame()
    {
        if (mCurrentGameMode == GameModes.NotSet) ProcessObjects();
    }

    public void ProcessObjects()
    {
        if (!Game.IsActive()) return;
        if (Game.instance.tutorialManager is { tutorialsActive: true, sessionTutorialId: 0 })
        {
            GameUtility.SetActive(Node, eventType == 0);
            return;
        }
        mCurrentGameMode = MultiplayerClient.instance.data.mGameMode;
        if (mCurrentGameMode == GameModes.NotSet) return;
        if (checkForGameMode)
        {
            GameUtility.SetActive(Node, mCurrentGameMode == gameMode);
            if (!Node.IsSelfActive) return;
        }
        if (checkForEventType && mCurrentGameMode != GameModes.Event) GameUtility.SetActive(Node, eventType == 0);
    }
}

/// <summary>A button that leads to a screen by its name.</summary>
public class UIOpenScreenButton : Component
{
    public string goToScreen = "";
    public int myTeamScreenMode;
    public UIManager.ScreenTransition screenTransition;
    public float transitionDuration;
    public bool preventSameScreenChange;
    private Button? mButton;

    protected override void OnCreate() => mButton = Get<Button>();
    protected override void OnActivate() => GameUtility.AddOnClickListener(mButton, OnButtonClicked);
    protected override void OnDeactivate() => GameUtility.RemoveAllOnClickListeners(mButton);

    public void OnButtonClicked()
    {
        var manager = UIManager.instance;
        if (goToScreen.Length == 0 || manager.isChangingScreen) return;
        var type = Enum.Parse<UIScreenType>(goToScreen);
        var screen = manager.GetScreen(type);
        var isCurrentScreen = screen != null && screen == manager.currentScreen;
        if (screen is IScreenWithTabs team)
        {
            if (preventSameScreenChange && isCurrentScreen && team.TabIndex == myTeamScreenMode) return;
            team.TabIndex = myTeamScreenMode;
            if (isCurrentScreen) screen.Refresh();
        }
        else if (preventSameScreenChange && isCurrentScreen) return;
        manager.ChangeScreenFull(type, screenTransition, transitionDuration, inDeferredCheck: false);
    }
}
