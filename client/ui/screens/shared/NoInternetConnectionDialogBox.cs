/// <summary>Waits for the connection to come back, and goes when it does.</summary>
public class NoInternetConnectionDialogBox : UIDialogBox
{
    /// <summary>Whether the machine has a connection.</summary>
    public static bool IsOnline => Services.Current.IsOnline;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 90;
        dialog.Sign("warning", Ink.Amber);
        dialog.Title(Texts.NoConnectionTitle);
        dialog.Body(Texts.ConnectionAwaited);
        dialog.Content.Put<WaitingLook>("Waiting", out _).Tall(40);
    });

    public void Show() => Open();

    protected override void OnFrame()
    {
        base.OnFrame();
        if (IsOnline && UIGame.Current is { IsActive: true, IsPlaying: true }) Hide();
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
