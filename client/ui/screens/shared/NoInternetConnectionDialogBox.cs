/// <summary>Shown while the game has no connection to the backend. Closes when the connection is back.</summary>
public class NoInternetConnectionDialogBox : UIDialogBox
{
    /// <summary>Whether the game has a connection to the backend.</summary>
    public static bool IsOnline => Services.Current.IsOnline;

    /// <summary>
    /// Quits the game. Only shown if another running copy of the game on this machine provides the backend. If that
    /// copy is closed, the connection only comes back when it is started again, and the player may not want to wait.
    /// </summary>
    public Button quitButton;
    private Label _reasonLabel = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("warning", TextColour.Amber);
        dialog.Title(Texts.NoConnectionTitle);
        dialog.Body(out _reasonLabel, Texts.ConnectionAwaited);
        dialog.Content.Put<LoadingSpinner>("Waiting", out _).Height(40);
        dialog.Buttons(buttons => buttons.Second(Texts.Quit).GetComponent(out quitButton));
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        quitButton.Clicked.Add(World.Current.Quit);
    }

    /// <summary>Opens this dialog if there is no connection, unless it is already open.</summary>
    public static void ShowIfOffline()
    {
        if (!IsOnline && UIManager.instance.dialogBoxManager?.GetDialog<NoInternetConnectionDialogBox>() is { } dialog
            && !dialog.IsActive())
            dialog.Show();
    }

    public void Show()
    {
        var isBackendInOtherProcess = Services.Current.Backend is BackendInOtherProcess;
        _reasonLabel.SetLocalisedText(isBackendInOtherProcess ? Texts.NeighbourGone : Texts.ConnectionAwaited);
        quitButton.Node.Parent!.SetActive(isBackendInOtherProcess);
        Open();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        // While a game is loading, this dialog stays open, but not if the player
        // has to log in first, nor while the game takes him back to his race.
        if (IsOnline && (!Game.IsActive() || Game.IsPlaying
            || App.instance.stateManager.currentState is ReconnectingGameAppState))
            Hide();
    }
}

public sealed partial class Services
{
    public bool IsOnline
    {
        get => field && Backend?.IsReachable != false;
        set;
    } = true;
}
