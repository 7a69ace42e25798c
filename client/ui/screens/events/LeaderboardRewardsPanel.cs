using Career;

/// <summary>The winner of the last season, with his car and his prize.</summary>
public class LeaderboardLastSeasonWinner : UIElement
{
    public CarViewImage carRender;
    public UIPlayerProfileCard profileWidget;
    public Label cashAmount, boardName;
    public Button button;
    private LeaderboardTableEntry? _row;

    /// <summary>The cars of other players who have won, by player ID; null until the backend has answered.</summary>
    private readonly Dictionary<string, LiveryPropertiesEntry?> _cars = [];

    /// <summary>
    /// Finds the last season's winner of a leaderboard: his row and, if it is known, his car; null before the first season has ended.
    /// </summary>
    public static Func<LeaderboardType, (LeaderboardTableEntry Row, LiveryPropertiesEntry? Car)?> Winner { get => Services.Source(field); set => Services.Replace(value); } = type => Game.instance.leaderboards.GetLastWinner(type);

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.ClickableBox(out button, _ => { }).Fill().As(out var press);
        ui = new(press);
        ui.Put<FieldGraphic>("Sky", out var sky).Fill();
        (sky.Kind, sky.Radius, sky.Sinks, sky.SunX) = (Field.Reward, Theme.PanelCorner, 90, .62f);
        ui.TextLine(Texts.LastWeeksWinner, TextColour.Bone).At(20, 14, 200, 23);
        ui.Small(out boardName).Right(20, 36, 200, 18);
        boardName.Horizontal = Align.End;
        ui.Value(out cashAmount).Right(20, 14, 160, 23);
        ui.Add(out carRender).Fill(56, 16, 56, 80);
        carRender.presetAngle = SideCamera.Angles.RivalB;
        ui.Add(out UIPlayerProfileStrip card).AlongBottom(UIPlayerProfileStrip.Height, 12, 12, 12);
        profileWidget = card;
        button.Clicked.AddPermanent(() =>
        {
            if (_row is { } row) LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, false, row.Card.Picture);
        });
    }

    /// <summary>Shows the last season's winner of this leaderboard.</summary>
    public void Setup(LeaderboardType board)
    {
        var winner = Winner(board);
        Node.SetActive(winner != null);
        boardName.SetLocalisedText(Leaderboards.NameOf(board));
        _row = winner?.Row;
        if (winner is not { } last) return;
        profileWidget.Setup(last.Row.Card);
        cashAmount.Text = GameUtility.Cash(last.Row.Value);
        carRender.Setup(last.Car ?? _cars.GetValueOrDefault(last.Row.PlayerId));
    }

    /// <summary>Requests each winner's car once. If the request fails, the panel just shows no car.</summary>
    protected override void OnFrame()
    {
        if (_row is not { IsPlayer: false, PlayerId: { Length: > 0 } id } || !_cars.TryAdd(id, null)) return;
        BackendCalls.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = id }), info =>
        {
            _cars[id] = CarRenderManager.instance.GetLivery(info.LiveryID) ?? CarRenderManager.instance.GetLivery(LiveryPropertiesEntry.DefaultLivery);
            if (_row?.PlayerId == id) carRender.Setup(_cars[id]);
        }, onError: static _ => { });
    }
}

/// <summary>A gold, silver or bronze medal for the first three places.</summary>
public sealed class Medal : Graphic
{
    public int Place { get; set { if (field != value) { field = value; Repaint(); } } } = -1;

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (Place is >= 0 and < 3) IconArt.Draw(canvas, "medal", rect, Place == 0 ? Theme.Gold : Place == 1 ? Theme.Silver : Theme.Bronze);
    }
}

/// <summary>A range of places on a leaderboard, and its prize.</summary>
/// <param name="Way">1 if the team moves up to the next league, -1 if it moves down, 0 if it stays.</param>
public sealed record BoardBracket(string Name, long Money, bool IsPlayers, int Way, int Tokens = 0)
{
    /// <summary>A text on the cosmetic prizes, such as liveries and logos.</summary>
    public string Looks { get; init; } = "";
}

/// <summary>The prizes for each range of places on a leaderboard, and the range that the player is in.</summary>
public class LeaderboardRewardsPanel : UIElement
{
    public LeaderboardRewardsPanelEntry[] entries;
    public Node promotionLine, demotionLine, mainInfo, hallInfo;
    public Label newSeasonStartsLabel;
    public LeaderboardTierPanel tierPanel;

    public static Func<LeaderboardType, IReadOnlyList<BoardBracket>> Brackets { get => Services.Source(field); set => Services.Replace(value); } = type => Game.instance.leaderboards.GetBrackets(type);
    public static Func<LeaderboardType, TimeSpan> TimeLeft { get => Services.Source(field); set => Services.Replace(value); } = Leaderboards.GetTimeLeft;
    private LeaderboardType _type;

    /// <summary>The height that the panel's content needs.</summary>
    public float Tall { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.Column(column =>
        {
            column.Row(head =>
            {
                head.Add(out tierPanel).Tall(30).Grow();
                tierPanel.label.Style = TextStyles.NameL;
                head.Row(row =>
                {
                    row.Icon("clock", 16, TextColour.Soft);
                    row.Name(out newSeasonStartsLabel);
                }).Fit(true, false).As(out mainInfo);
            }).Tall(30);
            column.Column(hall =>
            {
                hall.Body(Texts.HallOfFameInfo);
                hall.Name(Texts.WeekPrizes);
            }, 12).As(out hallInfo);
            column.Space(4);
            entries = column.Many<LeaderboardRewardsPanelEntry>(8);
            promotionLine = Line(column, Texts.MovesUp, TextColour.Good);
            demotionLine = Line(column, Texts.MovesDown, TextColour.Bad);
        }, 4).Pad(20, 14, 20, 10).Fill();
    }

    private static Node Line(Ui column, string text, TextColour colour)
    {
        column.Row(row =>
        {
            row.Icon(colour == TextColour.Good ? "up" : "down", 12, colour);
            row.Small(text, colour).Grow();
        }, 6).Tall(18).As(out var line);
        return line;
    }

    public void Setup(LeaderboardType type)
    {
        _type = type;
        OnFrame();
        var brackets = Brackets(type);
        tierPanel.Setup(type, Game.instance.userDataManager.leaderboardLeague);
        Ui.Fill(entries, brackets, (entry, bracket) => entry.Setup(bracket));
        var up = brackets.ToList().FindLastIndex(bracket => bracket.Way > 0);
        var down = brackets.ToList().FindIndex(bracket => bracket.Way < 0);
        promotionLine.SetActive(up >= 0);
        demotionLine.SetActive(down >= 0);
        demotionLine.MoveToFront();
        promotionLine.MoveToFront();
        if (down >= 0) demotionLine.MoveTo(demotionLine.Parent, entries[down].Node.Index);
        if (up >= 0) promotionLine.MoveTo(promotionLine.Parent, entries[up].Node.Index + 1);
        Tall = type == LeaderboardType.HallOfFame ? 154 + 33 * brackets.Count : Math.Min(378, 72 + 33 * Math.Min(brackets.Count, entries.Length) + 22 * ((up >= 0 ? 1 : 0) + (down >= 0 ? 1 : 0)));
    }

    protected override void OnFrame() => GameUtility.FormatTimeSpan(TimeLeft(_type), newSeasonStartsLabel);
}

public class LeaderboardRewardsPanelEntry : UIElement
{
    public Label nameLabel, rewardLabel;
    public Toggle playerHasRewardObject;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 29;
        ui.Choice(out playerHasRewardObject, ChoiceFace.Form.Option, row =>
        {
            row.Text(out nameLabel, "", TextStyles.NameS).At(10, 0, 120, 29);
            row.Text(out rewardLabel, "", TextStyles.NameS, align: Align.End).Right(10, 0, 230, 29).ShrinkToFit(12);
        }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);
    }

    public void Setup(BoardBracket bracket)
    {
        nameLabel.SetLocalisedText(bracket.Name);
        rewardLabel.Text = string.Join("  ", new[]
        {
            bracket.Looks, bracket.Money < 1 ? "" : GameUtility.Cash(bracket.Money, true), bracket.Tokens < 1 ? "" : $"{UIConstants.TOKEN_ICON} +{bracket.Tokens}",
        }.Where(static part => part.Length > 0));
        playerHasRewardObject.Node.Get<ChoiceFace>()!.AddTinted(nameLabel, Theme.Bone, bracket.Way > 0 ? Theme.GoodOnBone : bracket.Way < 0 ? Theme.BadOnBone : Theme.OnBone);
        playerHasRewardObject.SetQuietly(bracket.IsPlayers);
        playerHasRewardObject.VisualState.Finish();
    }
}
