using Career;

/// <summary>
/// Shows a sponsor's advert. The player can close it at any time, but only gets a reward if he watches it to the end.
/// </summary>
public class AdvertDialogBox : UIDialogBox
{
    public AdvertisingBoard board;
    public Label sponsorText, time;
    public Button advertisingBoardButton;

    private Action? mOnClick;
    private Action<bool>? mReportWatchedToEnd;
    private double mEndTime;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(760, 480, dialog =>
    {
        dialog.Panel.ClickableBox(out advertisingBoardButton, card => card.Put("Board", out board).Fill()).AlongTop(328)
            .IgnoreLayout();
        dialog.Panel.Text(out sponsorText, "", TextStyles.Text, TextColour.Soft).AlongBottom(52, 24, 24, 260);
        dialog.Panel.Text(out time, "", TextStyles.SlantedNameLarge, TextColour.Amber, Align.End)
            .BottomRight(88, 24, 120, 52);
        sponsorText.Wrap = true;
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        advertisingBoardButton.Clicked.AddPermanent(() => mOnClick?.Invoke());
    });

    /// <param name="onClosed">
    /// Called when the dialog has closed, with true if the player has watched the advert to the end.
    /// </param>
    public void Show(SponsorAdvert card, Action onClick, Action<bool> onClosed)
    {
        mOnClick = onClick;
        mReportWatchedToEnd = onClosed;
        mEndTime = Clock.RealTime + card.seconds;
        board.SponsorIndex = card.sponsor;
        sponsorText.Text = Localisation.Format(Texts.SponsorCardInfo, CircuitTexturePainter.Sponsor(card.sponsor));
        ShowTimeLeft();
        Open();
    }

    private bool HasAdvertEnded => Clock.RealTime >= mEndTime;

    private void ShowTimeLeft() => time.Text = HasAdvertEnded ? "" : $"{(int)Math.Ceiling(mEndTime - Clock.RealTime)}";

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mReportWatchedToEnd == null) return;
        ShowTimeLeft();
        if (HasAdvertEnded) OnBackButton();
    }

    /// <summary>Calls the callback however the dialog is closed, even by a restart of the game.</summary>
    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        var hasWatched = HasAdvertEnded;
        var onClosed = mReportWatchedToEnd;
        mOnClick = null;
        mReportWatchedToEnd = null;
        onClosed?.Invoke(hasWatched);
    }
}
