/// <summary>
/// A panel that wants an answer first. Each kind has its own <c>Show</c> with its arguments, which fills it and hands it
/// to the manager; nothing of its last use may show through.
/// </summary>
public abstract class UIDialogBox : UIElement
{
    [NotBuilt("Dialogs that only tell something have no button to go on.")] public Button? continueButton;

    /// <summary>The first one is what the back key presses. Where there is none, that key does nothing: no answer is given by chance.</summary>
    public Button[] backButtons = [];

    public bool hideScreenCanvases = true, disableSessionCamera = true;

    /// <summary>The car in the studio stays in sight: without it the page behind would be black.</summary>
    public bool hideCarRendererCameras;
    public bool showFinanceTopBar, hideTopBarBackground;

    /// <summary>False where something is to be collected, paid or answered: until then no wallet shows it.</summary>
    public bool updateFinanceTopBar = true;

    /// <summary>Sells something, asks a price or tells more of the page below: where the game goes on to another one meanwhile, it stays behind.</summary>
    public bool goesWithPage;
    public Node[] iPhoneXSpacerObjects = [];
    private Animator? mAnimator;

    protected override void OnCreate()
    {
        mAnimator = Node.FirstBelow<Animator>();
        continueButton?.Clicked.Wire(() => OnContinueButton());
        foreach (var button in backButtons) button.Clicked.Wire(() => OnBackButton());
    }

    protected override void OnActivate()
    {
        mAnimator?.SetBool("closeDialogBox", false);
        // What was read last time may have been another list.
        foreach (var list in Node.Below<ScrollView>()) list.Offset = default;
        if (isHeard && UIGame.Current.IsActive) UIGame.Current.PlaySound("screenTransition");
        if (Game.IsActive()) Game.instance.tutorialManager?.HideAllTooltips();
    }

    /// <summary>A dialog that leaves by its own animation closes like any other.</summary>
    protected override void OnFrame()
    {
        if (mAnimator is { State: "Exit", Done: true }) Hide();
    }

    public virtual void Hide()
    {
        if (!UIManager.InstanceExists || UIManager.instance.dialogBoxManager is not { } manager) return;
        manager.Hide(this);
        manager.topBar.Hide();
        // The wallet belongs to whatever stands open below, too.
        manager.openDialogs.LastOrDefault(static dialog => dialog.showFinanceTopBar)?.SetupNavigationBar();
        if (Game.IsActive()) Game.instance.tutorialManager?.ProcessCommand(TutorialScreen.TutorialCommand.RefreshScreen);
    }

    /// <summary>It comes and goes with a sound, like a page.</summary>
    public virtual bool isHeard => true;

    public virtual void OnUnload() { }
    public virtual bool IsActive() => Node.ActiveSelf;
    public virtual bool ProcessesButtonInput() => true;
    public virtual void OnContinueButton() { }
    public virtual void OnBackButton() { }
    public virtual void OnAddFundsButton() { }

    /// <summary>Fills nothing: the last step of every dialog's own <c>Show</c>.</summary>
    protected void Open()
    {
        Node.SetActive(true);
        UIManager.instance.dialogBoxManager.Show(this);
        SetupNavigationBar();
    }

    private void SetupNavigationBar()
    {
        if (showFinanceTopBar) UIManager.instance.dialogBoxManager.topBar.Show(hideTopBarBackground);
    }

    /// <summary>What the back key stands for. Without one it does nothing.</summary>
    protected virtual Button? wayBack => backButtons.FirstOrDefault();

    public virtual void OnAndroidBackButton()
    {
        if (wayBack is { Interactable: true } button && button.IsAlive() && button.Node.Active) OnBackButton();
    }

    public bool continueButtonActive { set => GameUtility.SetActive(continueButton, value); }
    public bool continueButtonInteractable { set => GameUtility.SetInteractable(continueButton, value); }
    public bool backButtonActive { set => GameUtility.SetActive(backButtons, value); }
    public bool backButtonInteractable { set => GameUtility.SetInteractable(backButtons, value); }
}

/// <summary>For animations that end by closing a dialog.</summary>
public class CloseAnimEventCatcher : Component
{
    public UIDialogBox? dialogBoxToClose;

    public void CloseDialogBox() => dialogBoxToClose?.OnBackButton();
}
