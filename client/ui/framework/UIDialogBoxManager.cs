/// <summary>
/// Creates each dialog when it is first needed, keeps it, and tracks which ones
/// are open. Hides the page behind the dialogs if one of them asks for that.
/// </summary>
public sealed class UIDialogBoxManager : UIElement
{
    public UIDialogBoxTopBar topBar;
    public UIDialogBoxTutorialHolder tutorialHolder;

    private readonly List<UIDialogBox> mDialogBoxes = [], mOpenDialogBoxes = [];
    private readonly List<UIWidget> mWidgets = [];
    private bool mIsReady;

    public Canvas canvas { get; private set; } = null!;
    public IReadOnlyList<TutorialMaskTarget> tutorialMasks => tutorialHolder.TutorialMasks;
    public bool isReady => mIsReady;
    public IReadOnlyList<UIDialogBox> openDialogs => mOpenDialogBoxes;

    protected override void Layout(UIBuilder ui)
    {
        tutorialHolder = ui.Node.Add<UIDialogBoxTutorialHolder>();
        ui.Add(out topBar);
        topBar.Node.Add<Canvas>().SortingOrder = UIScenes.DialogLayer + 1;
        topBar.Get<Canvas>()!.HasOwnSortingOrder = true;
    }

    public void OnStart()
    {
        canvas = Get<Canvas>()!;
        mIsReady = true;
        HideAll(false);
        tutorialHolder.SaveTutorialMasks();
        mWidgets.Clear();
        Node.GetAllBelow(mWidgets);
        foreach (var widget in mWidgets) widget.OnStart();
    }

    public void OnUpdate()
    {
        for (var i = 0; i < mWidgets.Count; i++) mWidgets[i].OnUpdate();
    }

    public void OnLateUpdate()
    {
        for (var i = 0; i < mWidgets.Count; i++) mWidgets[i].OnLateUpdate();
    }

    public void OnUnload()
    {
        mIsReady = false;
        GameUtility.RemoveAllListeners(Node);
        foreach (var widget in mWidgets) widget.OnUnload();
        foreach (var dialog in mDialogBoxes) dialog.OnUnload();
        tutorialHolder.ResetTutorialMasks();
        mDialogBoxes.Clear();
        mOpenDialogBoxes.Clear();
    }

    // ---- Finding and creating dialogs ----

    public T? GetDialog<T>() where T : UIDialogBox => (T?)(TryGetCachedDialog<T>() ?? TryLoadDialogBox<T>());

    public UIDialogBox? GetDialog(Type type) =>
        mDialogBoxes.Find(dialog => dialog.GetType() == type) ?? TryLoadDialogBox(type);

    public T? TryGetCachedDialog<T>() where T : UIDialogBox
    {
        if (!mIsReady) return null;
        foreach (var dialog in mDialogBoxes)
            if (dialog is T cachedDialog)
                return cachedDialog;
        return null;
    }

    public T? TryLoadDialogBox<T>() where T : UIDialogBox => (T?)TryLoadDialogBox(typeof(T));

    internal UIDialogBox? TryLoadDialogBox(Type type)
    {
        if (!mIsReady || type.IsAbstract) return null;
        var node = new Node(type.Name, Node, active: false);
        node.Rect.Fill();
        var dialog = (UIDialogBox)Activator.CreateInstance(type)!;
        node.Add(dialog);
        dialog.RunLayout(new UIBuilder(node));
        tutorialHolder.SaveTutorialMasks();
        foreach (var list in node.GetAllBelow<UIGridList>()) list.OnStart();
        foreach (var widget in node.GetAllBelow<UIWidget>())
        {
            widget.OnStart();
            mWidgets.Add(widget);
        }
        mDialogBoxes.Add(dialog);
        return dialog;
    }

    // ---- Opening and closing dialogs ----

    public void Show(UIDialogBox dialog)
    {
        if (!mIsReady) return;
        if (mDialogBoxes.Contains(dialog))
        {
            dialog.Node.SetActive(true);
            // The dialog that is opened last is in front, whichever was created first.
            dialog.Node.MoveToFront();
        }

        // Each dialog is in the list only once. If it is shown again, it moves to the top.
        mOpenDialogBoxes.Remove(dialog);
        if (dialog.ProcessesButtonInput()) mOpenDialogBoxes.Add(dialog);
        ShowOrHidePageBehindDialogs();
        if (dialog.hasSound) AudioManager.instance.screenTransition.Play();
    }

    public void Hide(UIDialogBox dialog)
    {
        if (!mIsReady) return;
        mOpenDialogBoxes.Remove(dialog);
        dialog.Node.SetActive(false);
        ShowOrHidePageBehindDialogs();
        if (dialog is not TalkingToPlayfabDialogBox)
        {
            World.Current.FreezeDisplay();
            UIManager.instance.OnScreenRegainingFocus();
        }
        if (dialog.hasSound && !AudioManager.instance.screenTransition.isPlaying)
            AudioManager.instance.screenTransition.Play();
    }

    /// <param name="enableScreenCanvases">
    /// Whether to show the page again. False if the caller opens another page at once.
    /// </param>
    public void HideAll(bool enableScreenCanvases)
    {
        if (!mIsReady) return;
        foreach (var dialog in mDialogBoxes) dialog.Node.SetActive(false);
        mOpenDialogBoxes.Clear();
        if (enableScreenCanvases) ShowOrHidePageBehindDialogs();
        UIManager.instance.OnScreenRegainingFocus();
        topBar.Hide();
    }

    /// <summary>
    /// Closes all dialogs. Call before the game goes to another page, because they belong to this one.
    /// </summary>
    public void CloseAll()
    {
        foreach (var dialog in mOpenDialogBoxes.ToArray()) dialog.Hide();
    }

    public void CloseDialogsOfPage()
    {
        foreach (var dialog in mOpenDialogBoxes.FindAll(dialog => dialog.closesWithPage)) dialog.Hide();
    }

    private void ShowOrHidePageBehindDialogs()
    {
        var open = mOpenDialogBoxes;
        var screen = !open.Exists(d => d.hideScreenCanvases);
        foreach (var pageCanvas in UIManager.instance.currentScreen?.canvases ?? []) pageCanvas.Enabled = screen;
        if (UIManager.instance.navigationBars is { } bars) bars.UpdateForDialog(!screen, open.Exists(ShouldHideBars));
        // Switch off the cameras whose picture a dialog covers.
        if (App.IsActive() && App.instance.sessionCameraManager?.cameraController?.GetCamera() is { } raceCamera)
            raceCamera.Enabled = !open.Exists(d => d.disableSessionCamera);
        if (CarRenderManager.instance is { isEnabled: true, carDisplay: { } carDisplay })
            carDisplay.ToggleAllCameras(!open.Exists(d => d.hideCarRendererCameras));
    }

    private const float NavigationBarHeight = 64;

    /// <summary>
    /// Whether a dialog hides the navigation bars, because it has
    /// its own wallet, or is so tall that it would overlap the bars.
    /// </summary>
    private bool ShouldHideBars(UIDialogBox dialog) =>
        dialog.showFinanceTopBar || (dialog.Node.Find("Dialog") is { } dialogPanel
            && dialogPanel.Rect.Height > canvas.Size.Y - 2 * NavigationBarHeight);

    public bool IsDialogOpen() => mDialogBoxes.Exists(dialog => dialog.IsActive());

    // ---- Buttons, which act on the dialog that was opened last ----

    private UIDialogBox? Top => mOpenDialogBoxes.Count > 0 ? mOpenDialogBoxes[^1] : null;

    public void OnContinueButton() => Top?.OnContinueButton();
    public void OnBackButton() => Top?.OnBackButton();
    public void OnAddFundsButton() => Top?.OnAddFundsButton();
    public void OnAndroidBackButton() => Top?.OnAndroidBackButton();
}

/// <summary>Collects those parts of the dialogs that the tutorial can highlight while it darkens the rest.</summary>
public sealed class UIDialogBoxTutorialHolder : Component
{
    public readonly List<TutorialMaskTarget> TutorialMasks = [];

    public void SaveTutorialMasks()
    {
        ResetTutorialMasks();
        Node.GetAllBelow(TutorialMasks);
    }

    public void ResetTutorialMasks() => TutorialMasks.Clear();
}
