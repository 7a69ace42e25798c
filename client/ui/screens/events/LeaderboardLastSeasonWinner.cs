using Career;

/// <summary>Shows who won a leaderboard last season, with his car and his prize.</summary>
public class LeaderboardLastSeasonWinner : UIElement
{
    public CarViewImage carRender;
    public UIPlayerProfileCard profileWidget;
    public Label cashAmount, leaderboardTitle;
    public Button button;
    private LeaderboardTableEntry? _winnerRow;

    /// <summary>The cars of other players who have won, by player ID; null until the backend has answered.</summary>
    private readonly Dictionary<string, LiveryPropertiesEntry?> _carLiveriesByPlayerID = [];

    /// <summary>
    /// Finds the last season's winner of a leaderboard: his row and, if
    /// it is known, his car; null before the first season has ended.
    /// </summary>
    public static Func<LeaderboardType, (LeaderboardTableEntry Row, LiveryPropertiesEntry? Car)?> FindLastWinner
    {
        get => Services.GetPropertyOverrideOrDefault(field);
        set => Services.SetPropertyOverride(value);
    } = type => Game.instance.leaderboards.GetLastWeeksWinner(type);

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out button, _ => { }).Fill().GetNode(out var press);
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
        button.Clicked.AddPermanent(() =>
        {
            if (_winnerRow is { } row)
                LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, false, row.Card.ProfilePictureUrl);
        });
    }

    /// <summary>Shows the last season's winner of this leaderboard.</summary>
    public void Setup(LeaderboardType board)
    {
        var winner = FindLastWinner(board);
        Node.SetActive(winner != null);
        leaderboardTitle.SetLocalisedText(Leaderboards.GetName(board));
        _winnerRow = winner?.Row;
        if (winner is not { } last) return;
        profileWidget.Setup(last.Row.Card);
        cashAmount.Text = GameUtility.Cash(last.Row.Value);
        carRender.Setup(last.Car ?? _carLiveriesByPlayerID.GetValueOrDefault(last.Row.PlayerId));
    }

    /// <summary>Requests each winner's car once. If the request fails, the panel just shows no car.</summary>
    protected override void OnFrame()
    {
        if (_winnerRow is not { IsOwnTeam: false, PlayerId: { Length: > 0 } id }
            || !_carLiveriesByPlayerID.TryAdd(id, null))
            return;
        BackendClient.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = id }), info =>
        {
            _carLiveriesByPlayerID[id] = CarRenderManager.instance.GetLivery(info.LiveryID)
                ?? CarRenderManager.instance.GetLivery(LiveryPropertiesEntry.DefaultLiveryID);
            if (_winnerRow?.PlayerId == id) carRender.Setup(_carLiveriesByPlayerID[id]);
        }, onError: static _ => { });
    }
}
