/// <summary>Where the teams stand in the week's event.</summary>
public class EventBoardDialogBox : UIDialogBox
{
    public LeaderboardPanel leaderboards;

    protected override void Layout(Ui ui) => ui.WideDialog(640, 600, dialog =>
    {
        dialog.Title(Texts.TournamentStandings);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Add(out leaderboards).Grow();
    });

    /// <summary>
    /// Fills the table from the standings at hand, so that the dialog opens without waiting, and
    /// again once newer ones arrive.
    /// </summary>
    public void Show()
    {
        leaderboards.Setup(LeaderboardType.Event);
        Open();
        Game.instance.eventManager.TryRefreshLeaderboardsAsync(fetched =>
        {
            // The reply can come after the player has closed the dialog, and then the table is
            // left alone.
            if (fetched && Node.Active) leaderboards.Setup(LeaderboardType.Event);
        }, false);
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}
