using SkiaSharp;

/// <summary>Holds all loaded screens, the navigation bars, the dialogs, the background and the overlays.</summary>
public sealed partial class UIManager : Component
{
    public const float timeOutDurationSec = 10;

    public static event Action? OnScreenChange
    {
        add => instance.mOnScreenChange += value;
        remove => instance.mOnScreenChange -= value;
    }
    public static event Action? OnScreenRefresh
    {
        add => instance.mOnScreenRefresh += value;
        remove => instance.mOnScreenRefresh -= value;
    }

    public static UIManager instance => Services.Current.UIManager
        ?? throw new InvalidOperationException("No interface has been created yet.");
    public static bool InstanceExists => Services.HasCurrent && Services.Current.UIManager != null;

    public readonly List<TextHelpInfo> textHelpInfos = [];
    public UIDialogBoxManager dialogBoxManager = null!;
    public UINavigationBars navigationBars = null!;
    public UIBackground background = null!;
    public Graphic screenFade = null!;

    internal Action? mOnScreenChange, mOnScreenRefresh;
    private readonly List<UIScreen> mScreens = [];
    private UIScreenWipe[] mScreenWipes = [];
    private UITutorialScreenWipe? mTutorialWipe;
    private UIHQSceneManager? mFrontendHQ;
    private SKColor mFadeColour = Theme.DarkestNavy;

    /// <summary>
    /// Updates the pages before the rest of the interface, which can then show their changes in the same frame.
    /// </summary>
    public override int FrameCallbackOrder => -10;

    public UIBackground UIBackground => background;
    public IReadOnlyList<UIScreen> screens => mScreens;
    public bool isReady => dialogBoxManager is { isReady: true } && navigationBars is { isReady: true };

    /// <summary>Whether the current press of the pointer began on the interface.</summary>
    public bool isPointerOverUIObject => Input.IsPressOnInterface;

    /// <summary>Creates the manager, with the background behind the screens and the fades in front of them.</summary>
    public static UIManager Create()
    {
        UIScenes.RegisterScenes();
        var root = new Node("UIManager");
        var manager = new UIManager();
        Services.Current.UIManager = manager;

        var behind = UIScenes.CreateCanvas("Background", root, UIScenes.BackgroundLayer);
        manager.background = UIBuilder.Make<UIBackground>(behind);
        behind.SetActive(true);

        var fadeCanvas = UIScenes.CreateCanvas("Fade", root, UIScenes.FadeLayer);
        manager.screenFade = new Node("ScreenFade", fadeCanvas, active: false).Add<Graphic>();
        manager.screenFade.Node.Rect.Fill();
        manager.screenFade.Painter =
            (canvas, rect) => canvas.DrawColor(manager.mFadeColour, SkiaSharp.SKBlendMode.SrcOver);
        UIBuilder.Make<SlantWipe>(fadeCanvas).Node.SetActive(false);
        UIBuilder.Make<TunnelLampWipe>(fadeCanvas).Node.SetActive(false);
        UIBuilder.Make<UITutorialScreenWipe>(fadeCanvas).Node.SetActive(false);
        fadeCanvas.SetActive(true);

        root.Add(manager);
        return manager;
    }

    protected override void OnCreate()
    {
        mScreens.Clear();
        screenFade.SetActive(false);
        mScreenWipes = [.. Node.GetAllBelow<UIScreenWipe>()];
        mTutorialWipe = Node.GetFirstBelow<UITutorialScreenWipe>();
    }

    /// <summary>
    /// Whether the page belongs to a game that is being left. It isn't updated
    /// any more, and only stays visible until the next page covers it.
    /// </summary>
    private bool ShouldSkipPageUpdates => App.IsUnloadingGameBeforeLogin && mCurrentScreen is not TitleLoadingScreen;

    protected override void OnFrame()
    {
        if (ShouldSkipPageUpdates) return;
        mCurrentScreen?.OnUpdate();
        if (navigationBars is { isReady: true }) navigationBars.OnUpdate();
        if (dialogBoxManager is { isReady: true }) dialogBoxManager.OnUpdate();
        HandleBackKey();
    }

    protected override void OnLateFrame()
    {
        if (ShouldSkipPageUpdates) return;
        RefreshPageIfOutOfDate();
        mCurrentScreen?.OnLateUpdate();
        if (navigationBars is { isReady: true }) navigationBars.OnLateUpdate();
        if (dialogBoxManager is { isReady: true }) dialogBoxManager.OnLateUpdate();
        UnfreezeDisplayWhenPageReady();
    }

    /// <summary>
    /// Handles the back key. Each press closes one thing: the menu, the last
    /// dialog, an open part of the page, or the page itself, in this order.
    /// </summary>
    private void HandleBackKey()
    {
        if (!isReady || !Input.Back || IsBackKeyBlockedByTutorial) return;
        if (Game.IsActive() && !dialogBoxManager.IsDialogOpen() && Game.instance.tutorialManager.TryHandleBackKey())
        {
            Input.ConsumeBackKeyPress();
            return;
        }
        if (navigationBars.menu.Active)
            navigationBars.menu.Get<UINavigationPanel>()?.OnBackingButton();
        else if (dialogBoxManager.IsDialogOpen())
            dialogBoxManager.OnAndroidBackButton();
        else if (isChangingScreen || (mCurrentScreen?.TryHandleBackKey() != true && !TryGoBack())) return;
        Input.ConsumeBackKeyPress();
    }

    private static bool IsBackKeyBlockedByTutorial => Game.IsActive() && Game.instance.tutorialManager is
        { tutorialsActive: true, tutorialSandboxActive: false };

    private bool TryGoBack()
    {
        if (!navigationBars.IsBackActiveAndInteractable() || (Game.IsActive()
            && Game.instance.stateManager.mCurrentState?.ProcessBackButtonInput() == false))
            return false;
        navigationBars.OnBackButton();
        return true;
    }

    public void SetBackgroundColor(SKColor inColor)
    {
        mFadeColour = inColor;
        screenFade.Repaint();
    }

    /// <summary>
    /// Does nothing, because canvases always cover the whole screen. Kept for the code that calls it.
    /// </summary>
    public void SetupCanvasCamera(Canvas inCanvas) { }

    public static void RegisterTextHelpInfo(TextHelpInfo inInfo) => instance.textHelpInfos.Add(inInfo);
    public static void UnRegisterTextHelpInfo(TextHelpInfo inInfo) => instance.textHelpInfos.Remove(inInfo);

    public void StateChangeLog(string message) => Debug.Log($"Frame {Clock.FrameNumber}: {message}");

    /// <summary>Shows a dialog once none is open, or gives up after some time.</summary>
    public void TryShowDialogWhenReady(Action? inShowDialogAction, Action? inTimeOutAction,
        float inTimeoutSec = timeOutDurationSec)
    {
        Run(WaitToShowDialog());

        IEnumerator<Wait> WaitToShowDialog()
        {
            var start = Clock.Time;
            while (true)
            {
                if (Clock.Time - start >= inTimeoutSec)
                {
                    inTimeOutAction?.Invoke();
                    yield break;
                }
                if (dialogBoxManager is { isReady: true } && !dialogBoxManager.IsDialogOpen())
                {
                    inShowDialogAction?.Invoke();
                    yield break;
                }
                yield return Wait.NextFrame;
            }
        }
    }

    // ---- Headquarters ----

    public void LoadHQScene(Action? inOnComplete)
    {
        Run(LoadSceneOnce());

        IEnumerator<Wait> LoadSceneOnce()
        {
            yield return Wait.NextFrame;
            if (mFrontendHQ == null)
            {
                mFrontendHQ = new UIHQSceneManager();
                mFrontendHQ.LoadScene();
            }
            inOnComplete?.Invoke();
        }
    }

    public bool PrepareHQ() => mFrontendHQ?.Prepare() ?? true;
    public void EnableHQ(bool inResetCamera) => mFrontendHQ?.Show(inResetCamera);
    public void HideHQ() => mFrontendHQ?.Hide();
}

public sealed partial class Services
{
    public UIManager? UIManager { get; set; }
}
