/// <summary>A page of the game. Once it has been loaded, it stays hidden until the player opens it.</summary>
public abstract class UIScreen : UIElement
{
    public enum NavigationButtonEvent { LetGameStateHandle, HandledByScreen }

    /// <summary>The title in the top bar. The log uses it as the screen's name, too.</summary>
    public string screenName = "";

    /// <summary>
    /// The person whose gender decides the form of <see cref="screenName"/>; null if the page isn't about a person.
    /// </summary>
    public virtual IPerson? personInScreenTitle => null;

    /// <summary>What the navigation bars show on this page.</summary>
    public NavigationBarSettings navBarSettings = new();
    public UIBackground.Type backgroundType = UIBackground.Type.BackgroundVideo;

    /// <summary>
    /// The evening sky behind this page, as seen from one of several viewpoints. Set by the page's layout.
    /// </summary>
    public SkyArt.EveningSky eveningSky = SkyArt.EveningSky.Default;

    public bool ipadBackgroundActive = true;
    public bool showLoadingOnEnter;
    public ScrollView[] scrollsToReset = [];
    public Node[] otherRootContainers = [];
    public bool dontAddToBackStack;

    /// <summary>The tutorial's markers on this page, collected when they are needed.</summary>
    public readonly List<TutorialMaskTarget> TutorialMasks = [];

    protected bool mIgnoreGameStateForToggleGroup;
    private readonly List<TutorialTransform> mTutorialTransforms = [];
    private Canvas[] mCanvases = [];
    private UIWidget[] mWidgets = [];
    private TutorialRingFencer[] mTutorialRingFencers = [];
    private UIScreenType mScreenType = UIScreenType.None;

    public UIScreenType screenType => mScreenType;
    public IReadOnlyList<Canvas> canvases => mCanvases;
    public bool hasFocus { get; set; }
    public bool canUseEscapeButton { get; set; }
    public bool showCoreNavigation { get; set; } = true;
    public bool canEnterPreferencesScreen { get; set; } = true;
    public bool canUseScreenHotkeys { get; set; } = true;
    public bool hideGXDropdownButtons { get; set; }
    public bool ignoreGameStateForToggleGroup => mIgnoreGameStateForToggleGroup;

    /// <summary>Whether the page fades in slowly when the player comes back to it. True for pages with a car.</summary>
    public virtual bool shouldFadeInOnReturn => false;

    /// <summary>Whether the page shows its own countdown to the next race, so that the top bar needs none.</summary>
    public virtual bool hasNextRaceCountdown => false;

    /// <summary>
    /// Whether the page can be shown. False while other threads are still
    /// preparing its content; until then, the previous page stays open.
    /// </summary>
    public virtual bool isPrepared => true;

    // ---- Life cycle ----

    public virtual void OnStart()
    {
        mCanvases = Get<Canvas>() is { } canvas ? [canvas] : [];
        GameUtility.SetActive(otherRootContainers, false);
        mTutorialRingFencers = [.. Node.GetAllBelow<TutorialRingFencer>()];
        foreach (var rule in Node.GetAllBelow<ActivateForGameState>()) rule.OnStart();
        foreach (var rule in Node.GetAllBelow<ActivateForSession>()) rule.OnStart();
        foreach (var list in Node.GetAllBelow<UIGridList>()) list.OnStart();
        foreach (var tutorialTransform in mTutorialTransforms) tutorialTransform.OnStart();
        mWidgets = [.. Node.GetAllBelow<UIWidget>()];
        foreach (var widget in mWidgets) widget.OnStart();
    }

    /// <summary>
    /// Called when the player opens the page: plays sounds, makes the
    /// first selection and the like. <see cref="Refresh"/> is called next.
    /// </summary>
    public virtual void OnEnter()
    {
        Node.SetActive(true);
        GameUtility.SetActive(otherRootContainers, true);
        PlayScreenTransition();
        foreach (var canvas in mCanvases) canvas.Enabled = true;
        foreach (var list in scrollsToReset) list.Offset = default;
        canUseEscapeButton = true;
        dontAddToBackStack = false;
        PurchasesDisabledDialogBox.ShowOrHide(navBarSettings.showPurchaseDisabledWarning
            && Game.instance.raceQueueManager.isInQueue);
        foreach (var widget in mWidgets) widget.OnScreenEnter();
    }

    /// <summary>
    /// Updates everything that the page shows. Called after <see cref="OnEnter"/> and whenever something
    /// may have changed, so it must not start anything, reset the player's choices or play a sound.
    /// </summary>
    public virtual void Refresh()
    {
        CurrentNavigationBars?.SetupNavigationBars(navBarSettings);
        UpdateContinueButtonLabel();
        UpdateTutorialLocks();
        foreach (var price in Node.GetAllBelow<UIPurchaseButton>(shouldIncludeInactive: false)) price.Refresh();
    }

    public virtual void OnExit()
    {
        foreach (var widget in mWidgets) widget.OnScreenExit();
        if (backgroundType is UIBackground.Type.TrackTour or UIBackground.Type.Race
            or UIBackground.Type.TrackTopDownView)
            UIBackground.ShowCircuit(null);
        Node.SetActive(false);
        GameUtility.SetActive(otherRootContainers, false);
    }

    /// <summary>Called when the player goes on to another page.</summary>
    public virtual void OnExit(UIScreen? inNextScreen) { }

    /// <summary>Called before the back button opens this page again.</summary>
    public virtual void MarkEnterFromBackButton() { }

    /// <summary>
    /// Remembers what the page shows, so that the back button can restore it. For pages that can show different things.
    /// </summary>
    /// <returns>An action that makes the page show again what it shows now; null if it always shows the same.</returns>
    public virtual Action? CreateRestoreStateAction() => null;

    public virtual void OnUpdate()
    {
        foreach (var widget in mWidgets) widget.OnUpdate();
    }

    public virtual void OnLateUpdate()
    {
        foreach (var tutorialTransform in mTutorialTransforms) tutorialTransform.OnLateUpdate();
        foreach (var widget in mWidgets) widget.OnLateUpdate();
    }

    public virtual void OnUnload()
    {
        mCanvases = [];
        GameUtility.RemoveAllListeners(Node);
        foreach (var widget in mWidgets) widget.OnUnload();
    }

    /// <summary>Goes back to the previous page. Call when the thing that this page shows no longer exists.</summary>
    protected void ReturnToPreviousPage()
    {
        if (UIManager.instance is { isChangingScreen: false } ui && ui.currentScreen == this) ui.OnBackButton();
    }

    // ---- Buttons of the navigation bars ----

    public virtual NavigationButtonEvent OnContinueButton() => NavigationButtonEvent.LetGameStateHandle;
    public virtual NavigationButtonEvent OnCancelButton() => NavigationButtonEvent.LetGameStateHandle;
    public virtual NavigationButtonEvent OnBackButton() => NavigationButtonEvent.LetGameStateHandle;

    /// <summary>Called when the back key is pressed, before it closes the page.</summary>
    /// <returns>Whether the key has closed something on the page. The page itself then stays open.</returns>
    public virtual bool TryHandleBackKey() => false;

    public virtual void OpenConfirmDialogBox(Action inAction) { }
    public virtual void PlayScreenTransition() => AudioManager.instance.screenTransition.Play();

    protected static UINavigationBars? CurrentNavigationBars =>
        UIManager.InstanceExists ? UIManager.instance.navigationBars : null;

    public bool continueButtonActive { set => CurrentNavigationBars?.SetContinueActive(value); }
    public bool continueButtonInteractable { set => CurrentNavigationBars?.SetContinueInteractable(value); }
    public bool playerActionButtonInteractable
    {
        set => CurrentNavigationBars?.SetPlayerActionContinueInteractable(value);
    }
    public bool backButtonActive { set => CurrentNavigationBars?.SetBackActive(value); }
    public bool backButtonInteractable { set => CurrentNavigationBars?.SetBackInteractable(value); }
    public bool homeButtonActive { set => CurrentNavigationBars?.SetHomeActive(value); }
    public bool homeButtonInteractable { set => CurrentNavigationBars?.SetHomeInteractable(value); }
    public bool calendarButtonActive { set => CurrentNavigationBars?.SetCalendarActive(value); }
    public bool calendarButtonInteractable { set => CurrentNavigationBars?.SetCalendarInteractable(value); }

    public void UpdateContinueButtonLabel() => CurrentNavigationBars?.postRaceTopBar.UpdateContinueButtonState();
    public void ShowCancelButton(bool inShow) => CurrentNavigationBars?.postRaceTopBar.ShowCancelButton(inShow);

    public void SetContinueButtonLabelLocalise(string inLocalisationID) => CurrentNavigationBars
        ?.GetTopBar(navBarSettings.topBar)?.SetContinueButtonTextLocalise(inLocalisationID);

    public void SetContinueButtonLabelLocalise(Enum inEnum) => CurrentNavigationBars?.GetTopBar(navBarSettings.topBar)
        ?.SetContinueButtonTextLocalise(inEnum);

    public bool CanAddToBackStack() => !dontAddToBackStack;
    public void SetAddToBackStack(bool inAddToBackStack) => dontAddToBackStack = !inAddToBackStack;
    public void SetScreenType(UIScreenType inScreenType) => mScreenType = inScreenType;

    // ---- Tutorial ----

    public void UpdateTutorialLocks()
    {
        foreach (var buttonLock in mTutorialRingFencers) buttonLock.Setup();
    }

    public void RegisterTutorialTransform(TutorialTransform inTutorialTransform)
    {
        if (!mTutorialTransforms.Contains(inTutorialTransform)) mTutorialTransforms.Add(inTutorialTransform);
    }

    public void UnRegisterTutorialTransform(TutorialTransform inTutorialTransform) =>
        mTutorialTransforms.Remove(inTutorialTransform);

    public void SaveTutorialMasks()
    {
        TutorialMasks.Clear();
        Node.GetAllBelow(TutorialMasks);
    }
}
