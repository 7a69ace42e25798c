/// <summary>Shows the rules of the tournament's races, and the player's points and place.</summary>
public class UITournamentRules : UIElement
{
    public Label points, position, refuelling, safetyCar, qualifying, tyreCompounds;

    private static TournamentManager Tournament => Game.instance.tournamentManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Column(rows =>
        {
            rows.Body(Texts.TournamentRules);
            rows.Space(4);
            rows.ValueRow(out points, Texts.YourPoints, "tournament");
            rows.ValueRow(out position, Texts.Place, "podium");
            rows.ValueRow(out qualifying, Texts.Qualifying, "chequered");
            rows.ValueRow(out tyreCompounds, Texts.Tyres, "tyre");
            rows.ValueRow(out safetyCar, Texts.SafetyCar, "safetycar");
            rows.ValueRow(out refuelling, Texts.Fuel, "fuel");
        }, 6).Fill();
        // The column fills this node, so the height has to be set here. A further row needs a
        // larger value.
        ui.Node.Rect.Height = 232;
    }

    /// <summary>
    /// Points and place come first, so that they are up to date even if no rules are found for the
    /// tournament's ruleset. In that case the method returns early, and the four labels for
    /// qualifying, tyres, safety car and fuel keep the text that they had.
    /// </summary>
    public void Setup()
    {
        points.SetLocalisedText(Texts.PointsTotal, Tournament.PlayerPoints);
        position.Text = Tournament.PlayerPlaceText;
        if (Game.instance.titleDataManager.GetRules(Tournament.TournamentRuleset) is not { } rules) return;
        ChampionshipTexts.ShowRules(rules, refuelling, safetyCar, qualifying, tyreCompounds);
    }
}
