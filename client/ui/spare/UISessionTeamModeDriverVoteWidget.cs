/// <summary>
/// A panel for a vote among the drivers of a team race. Shows the candidates and the time left, and can be hidden.
/// The game doesn't hold such votes.
/// </summary>
public class UISessionTeamModeDriverVoteWidget : UIElement
{
    public UISessionDriverVoteEntry[] entries = [];
    public ValueBar timeBar;
    public Label timeLabel;
    public Button hideButton, showButton;
    private Node _votePanel = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(vote =>
        {
            vote.Name(Texts.Drivers).AlongTop(24, 8, 16, 56);
            vote.Small(out timeLabel).Right(56, 8, 60, 24);
            vote.IconButton(out hideButton, "close").Right(8, 4, 32, 32);
            vote.Row(row => entries = row.AddMany<UISessionDriverVoteEntry>(2), 8, hasFullHeightChildren: true)
                .Fill(12, 42, 12, 12);
            vote.Bar(out timeBar, 3).AlongBottom(3, 0, 8, 8);
        }).On(Surface.Panel).Fill().GetNode(out _votePanel);
        ui.IconButton(out showButton, "info").At(0, 0, 40, 40).Hidden();
        hideButton.Clicked.Add(() => SetPanelHidden(true));
        showButton.Clicked.Add(() => SetPanelHidden(false));
    }

    private void SetPanelHidden(bool isHidden)
    {
        _votePanel.SetActive(!isHidden);
        showButton.SetActive(isHidden);
    }
}

/// <summary>A driver who can be voted for.</summary>
public class UISessionDriverVoteEntry : UIElement
{
    protected override void Layout(UIBuilder ui)
    {
        new PlacedElement(Node).Grow().Height(48);
        Node.Add<UIElementBackground>().Kind = Surface.Row;
    }
}
