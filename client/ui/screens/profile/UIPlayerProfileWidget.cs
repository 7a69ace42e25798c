/// <summary>Who leads a team: its badge and its name.</summary>
public class UIPlayerProfileWidget : UIElement
{
    public LogoSign teamLogo;
    public Label playerName;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 24;
        ui.Put("Logo", out teamLogo).At(0, 0, 24, 24);
        // The left margin of 32 leaves a gap of 8 beside the badge, which is 24 wide.
        ui.Small(out playerName).Fill(32).Shrinks(11);
        playerName.Plain = true;
    }

    /// <summary>
    /// Reads the player's team at this moment, so a later change needs another call.
    /// </summary>
    public void SetupPlayer() => Setup(Game.instance.player.team);

    public void Setup(Team inTeam)
    {
        teamLogo.Look = TeamSigns.LogoOf(inTeam);
        playerName.Text = inTeam.teamName;
    }
}
