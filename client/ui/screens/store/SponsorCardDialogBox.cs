using Career;

/// <summary>Shows a sponsor's advert. The player can close it at any time, but only gets a reward if he watches it to the end.</summary>
public class SponsorCardDialogBox : UIDialogBox
{
    public SponsorBoard board;
    public Label sponsor, time;
    public Button boardButton;

    private Action? mOnClick;
    private Action<bool>? mOnClosed;
    private double mEndsAt;

    protected override void Layout(Ui ui) => ui.WideDialog(760, 480, dialog =>
    {
        dialog.Panel.ClickableBox(out boardButton, card => card.Put("Board", out board).Fill()).AlongTop(328).IgnoreLayout();
        dialog.Panel.Text(out sponsor, "", TextStyles.Text, TextColour.Soft).AlongBottom(52, 24, 24, 260);
        dialog.Panel.Text(out time, "", TextStyles.LiveL, TextColour.Amber, Align.End).BottomRight(88, 24, 120, 52);
        sponsor.Wrap = true;
        dialog.Close(out var close);
        backButtons = [close];
        boardButton.Clicked.AddPermanent(() => mOnClick?.Invoke());
    });

    /// <param name="onClosed">Called when the dialog has closed, with true if the player has watched the advert to the end.</param>
    public void Show(AdvertCard card, Action onClick, Action<bool> onClosed)
    {
        (mOnClick, mOnClosed, mEndsAt) = (onClick, onClosed, Clock.RealTime + card.seconds);
        board.Sponsor = card.sponsor;
        sponsor.Text = Localisation.Format(Texts.SponsorCardInfo, TrackSigns.Sponsor(card.sponsor));
        ShowTime();
        Open();
    }

    private bool HasEnded => Clock.RealTime >= mEndsAt;

    private void ShowTime() => time.Text = HasEnded ? "" : $"{(int)Math.Ceiling(mEndsAt - Clock.RealTime)}";

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mOnClosed == null) return;
        ShowTime();
        if (HasEnded) OnBackButton();
    }

    public override void OnBackButton() => Hide();

    /// <summary>Calls the callback however the dialog is closed, even by a restart of the game.</summary>
    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        var (watched, closed) = (HasEnded, mOnClosed);
        (mOnClick, mOnClosed) = (null, null);
        closed?.Invoke(watched);
    }
}
