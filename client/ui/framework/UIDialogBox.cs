/// <summary>
/// A dialog, which blocks the page below it until it is closed. Each type has its own <c>Show</c> method,
/// which fills and opens it. Dialogs are reused, so <c>Show</c> has to replace everything from the last time.
/// </summary>
public abstract class UIDialogBox : UIElement
{
    [IntentionallyNull("Dialogs that only tell something have no button to go on.")]
    public Button? continueButton;

    /// <summary>
    /// The buttons that close the dialog. The back key presses the first one; if
    /// there is none, the key does nothing, so that no answer is given by accident.
    /// </summary>
    public Button[] backButtons = [];

    public bool hideScreenCanvases = true, disableSessionCamera = true;

    /// <summary>
    /// Whether the dialog switches off the cameras that draw the car and the room behind the
    /// page. No dialog does so, because the page below it would then have a black background.
    /// </summary>
    public bool hideCarRendererCameras;
    public bool showFinanceTopBar, hideTopBarBackground;

    /// <summary>
    /// Whether the amounts in the wallet are updated when the dialog opens. False if the dialog
    /// offers something to collect, to pay or to answer, because the wallet changes only after that.
    /// </summary>
    public bool updateFinanceTopBar = true;

    /// <summary>
    /// Whether the dialog closes when the game changes to another page. True
    /// for offers, prices and explanations that belong to the page below.
    /// </summary>
    public bool closesWithPage;
    public Node[] iPhoneXSpacerObjects = [];
    private Animator? mAnimator;

    protected override void OnCreate()
    {
        mAnimator = Node.GetFirstBelow<Animator>();
        continueButton?.Clicked.AddPermanent(() => OnContinueButton());
        foreach (var button in backButtons) button.Clicked.AddPermanent(() => OnBackButton());
        // Many dialogs open by themselves, perhaps just as the player is about to click something in their place.
        foreach (var button in Node.GetAllBelow<Button>()) button.AppearsByItself = true;
    }

    protected override void OnActivate()
    {
        mAnimator?.SetBool("closeDialogBox", false);
        // The dialog may show other entries than last time, so scroll its lists to the top.
        foreach (var list in Node.GetAllBelow<ScrollView>()) list.Offset = default;
        if (hasSound && Game.IsActive()) AudioManager.instance.screenTransition.Play();
        if (Game.IsActive()) Game.instance.tutorialManager?.HideAllTooltips();
    }

    /// <summary>Closes the dialog at the end of its exit animation, if it has one.</summary>
    protected override void OnFrame()
    {
        if (mAnimator is { State: "Exit", Done: true }) Hide();
    }

    public virtual void Hide()
    {
        if (!UIManager.InstanceExists || UIManager.instance.dialogBoxManager is not { } manager) return;
        manager.Hide(this);
        manager.topBar.Hide();
        // Shows the wallet again if another open dialog needs it.
        manager.openDialogs.LastOrDefault(static dialog => dialog.showFinanceTopBar)?.SetupNavigationBar();
        if (Game.IsActive())
            Game.instance.tutorialManager?.ProcessCommand(TutorialScreen.TutorialCommand.RefreshScreen);
    }

    /// <summary>Whether the dialog opens and closes with a sound, like a page.</summary>
    public virtual bool hasSound => true;

    public virtual void OnUnload() { }
    public virtual bool IsActive() => Node.IsSelfActive;
    public virtual bool ProcessesButtonInput() => true;

    /// <summary>
    /// Called when <see cref="continueButton"/> is pressed. Unless it is overridden, it
    /// closes the dialog, but not one without this button, such as the countdown to a race.
    /// </summary>
    public virtual void OnContinueButton()
    {
        if (continueButton != null) Hide();
    }

    /// <summary>Like <see cref="OnContinueButton"/>, for the <see cref="backButtons"/>.</summary>
    public virtual void OnBackButton()
    {
        if (backButtons.Length > 0) Hide();
    }

    public virtual void OnAddFundsButton() { }

    /// <summary>Opens the dialog: the last step of every dialog's own <c>Show</c>.</summary>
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

    /// <summary>The button that the back key presses; null if that key does nothing.</summary>
    protected virtual Button? backKeyButton => backButtons.FirstOrDefault();

    public virtual void OnAndroidBackButton()
    {
        if (backKeyButton is { Interactable: true } button && button.IsAlive() && button.Node.Active) OnBackButton();
    }

    public bool continueButtonActive { set => GameUtility.SetActive(continueButton, value); }
    public bool continueButtonInteractable { set => GameUtility.SetInteractable(continueButton, value); }
    public bool backButtonActive { set => GameUtility.SetActive(backButtons, value); }
    public bool backButtonInteractable { set => GameUtility.SetInteractable(backButtons, value); }
}

/// <summary>Closes a dialog at the end of an animation.</summary>
public class CloseAnimEventCatcher : Component
{
    public UIDialogBox? dialogBoxToClose;

    public void CloseDialogBox() => dialogBoxToClose?.OnBackButton();
}
