/*
 * Fills a pressable card with last week's winner of a leaderboard, and hides it if there is none.
 * Setup looks up the winner and shows the profile, the prize and the car. The player's own car
 * comes from local data; another winner's car is requested from the backend, stored by player ID
 * and shown when the reply arrives. Pressing the card opens the details of the winner's team.
 */
using Career;

/// <summary>Shows who won a leaderboard last season, with his car and his prize.</summary>
public class LeaderboardLastSeasonWinner : UIElement
{
    public CarViewImage carRender;
    public UIPlayerProfileCard profileWidget;
    public Label cashAmount, leaderboardTitle;
    public Button button;
    /// <summary>
    /// Besides Setup, the click handler and late backend replies read this, so it must match the
    /// winner on display.
    /// </summary>
    private LeaderboardTableEntry? _winnerRow;

    /// <summary>The cars of other players who have won, by player ID; null until the backend has answered.</summary>
    private readonly Dictionary<string, LiveryPropertiesEntry?> _carLiveriesByPlayerID = [];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out button, _ => { }).Fill().GetNode(out var press);
        button.EnterKeyRole = EnterKeyRole.Ignored;
        // From here on, everything is added inside the clickable box, so that the whole card
        // reacts as one button.
        ui = new(press);
        ui.Put<PanelGradientBackground>("Sky", out var sky).Fill();
        sky.Kind = PanelGradientKind.Reward;
        sky.CornerRadius = Theme.PanelCornerRadius;
        sky.FadeHeight = 90;
        sky.SunX = .62f;
        ui.TextLine(Texts.LastWeeksWinner, TextColour.Bone).At(20, 14, 200, 23);
        ui.Small(out leaderboardTitle).Right(20, 36, 200, 18);
        leaderboardTitle.Horizontal = Align.End;
        ui.Value(out cashAmount).Right(20, 14, 160, 23);
        ui.Add(out carRender).Fill(56, 16, 56, 80);
        carRender.presetAngle = SideCamera.Angles.RivalB;
        ui.Add(out UIPlayerProfileStrip card).AlongBottom(UIPlayerProfileStrip.Height, 12, 12, 12);
        profileWidget = card;
        // Added once during layout. It reads the winner at the time of the press, so Setup can
        // change the winner without adding another handler.
        button.Clicked.AddPermanent(() =>
        {
            if (_winnerRow is { } row)
                LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, false, row.Card.ProfilePictureUrl);
        });
    }

    /// <summary>Shows the last season's winner of this leaderboard.</summary>
    public void Setup(LeaderboardType board)
    {
        _winnerRow = Game.instance.leaderboards.GetLastWeeksWinner(board);
        Node.SetActive(_winnerRow != null);
        leaderboardTitle.SetLocalisedText(Leaderboards.GetName(board));
        if (_winnerRow is not { } winner) return;
        profileWidget.Setup(winner.Card);
        cashAmount.Text = GameUtility.Cash(winner.Value);
        // Must come before the lookup below: it makes sure that the dictionary has an entry for
        // this ID, without which the indexer would throw.
        if (!winner.IsOwnTeam) RequestCar(winner.PlayerId);
        carRender.Setup(winner.IsOwnTeam
            ? CarRenderManager.instance.GetLivery(Game.instance.userDataManager.playerLiveryId)
            : _carLiveriesByPlayerID[winner.PlayerId]);
    }

    /// <summary>Requests each winner's car once. If the request fails, the panel just shows no car.</summary>
    private void RequestCar(string id)
    {
        // An ID that is already present, with or without a car, sends no second request.
        if (!_carLiveriesByPlayerID.TryAdd(id, null)) return;
        BackendClient.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = id }), info =>
        {
            _carLiveriesByPlayerID[id] = CarRenderManager.instance.GetLivery(info.LiveryID)
                ?? CarRenderManager.instance.GetLivery(LiveryPropertiesEntry.DefaultLiveryID);
            // Setup may have chosen another winner while the request was running. The car is then
            // only stored for later.
            if (_winnerRow?.PlayerId == id) carRender.Setup(_carLiveriesByPlayerID[id]);
        }, onError: static _ => { });
    }
}
