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

/// <summary>A gold, silver or bronze medal for the first three places.</summary>
public sealed class Medal : Graphic
{
    public int Place { get; set => SetAndRepaint(ref field, value); } = -1;

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (Place is >= 0 and < 3)
            IconArt.Draw(canvas, "medal", rect, Place == 0 ? Theme.Gold : Place == 1 ? Theme.Silver : Theme.Bronze);
    }
}

/// <summary>A range of places on a leaderboard, and its prize.</summary>
/// <param name="LeagueChange">1 if the team moves up to the next league, -1 if it moves down, 0 if it stays.</param>
public sealed record PlaceRangePrize(
    string Name,
    long Money,
    bool IsPlayersPlaceRange,
    int LeagueChange,
    int Tokens = 0)
{
    /// <summary>
    /// The names of the prizes other than money and tokens, such as liveries and logos; empty if there are
    /// none. In events whose prizes depend on points, this text names every prize, even money and tokens.
    /// </summary>
    public string CosmeticsText { get; init; } = "";
}

/// <summary>The prizes for each range of places on a leaderboard, and the range that the player is in.</summary>
public class LeaderboardRewardsPanel : UIElement
{
    public LeaderboardRewardsPanelEntry[] entries;
    public Node promotionLine, demotionLine, seasonCountdownRow, hallOfFameInfo;
    public Label newSeasonStartsLabel;
    public LeaderboardTierPanel tierPanel;

    public static Func<LeaderboardType, IReadOnlyList<PlaceRangePrize>> GetPlaceRangePrizes
    {
        get => Services.GetPropertyOverrideOrDefault(field);
        set => Services.SetPropertyOverride(value);
    } = type => Game.instance.leaderboards.GetPrizeBrackets(type);
    public static Func<LeaderboardType, TimeSpan> GetTimeLeft
    {
        get => Services.GetPropertyOverrideOrDefault(field);
        set => Services.SetPropertyOverride(value);
    } = Leaderboards.GetTimeLeft;
    private LeaderboardType _type;

    /// <summary>The height that the panel's content needs.</summary>
    public float ContentHeight { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Column(column =>
        {
            column.Row(head =>
            {
                head.Add(out tierPanel).Height(30).Grow();
                tierPanel.label.Style = TextStyles.NameLarge;
                head.Row(row =>
                {
                    row.Icon("clock", 16, TextColour.Soft);
                    row.Name(out newSeasonStartsLabel);
                }).FitToContent(true, false).GetNode(out seasonCountdownRow);
            }).Height(30);
            column.Column(hallOfFameColumn =>
            {
                hallOfFameColumn.Body(Texts.HallOfFameInfo);
                hallOfFameColumn.Name(Texts.WeekPrizes);
            }, 12).GetNode(out hallOfFameInfo);
            column.Space(4);
            entries = column.AddMany<LeaderboardRewardsPanelEntry>(8);
            promotionLine = Line(column, Texts.MovesUp, TextColour.Good);
            demotionLine = Line(column, Texts.MovesDown, TextColour.Bad);
        }, 4).Pad(20, 14, 20, 10).Fill();
    }

    private static Node Line(UIBuilder column, string text, TextColour colour)
    {
        column.Row(row =>
        {
            row.Icon(colour == TextColour.Good ? "up" : "down", 12, colour);
            row.Small(text, colour).Grow();
        }, 6).Height(18).GetNode(out var line);
        return line;
    }

    public void Setup(LeaderboardType type)
    {
        _type = type;
        OnFrame();
        var brackets = GetPlaceRangePrizes(type);
        tierPanel.Setup(type, Game.instance.userDataManager.leaderboardLeague);
        UIBuilder.Fill(entries, brackets, (entry, bracket) => entry.Setup(bracket));
        var up = brackets.ToList().FindLastIndex(bracket => bracket.LeagueChange > 0);
        var down = brackets.ToList().FindIndex(bracket => bracket.LeagueChange < 0);
        promotionLine.SetActive(up >= 0);
        demotionLine.SetActive(down >= 0);
        demotionLine.MoveToFront();
        promotionLine.MoveToFront();
        if (down >= 0) demotionLine.MoveTo(demotionLine.Parent, entries[down].Node.Index);
        if (up >= 0) promotionLine.MoveTo(promotionLine.Parent, entries[up].Node.Index + 1);
        if (type == LeaderboardType.HallOfFame)
            ContentHeight = 154 + 33 * brackets.Count;
        else
        {
            var lineCount = (up >= 0 ? 1 : 0) + (down >= 0 ? 1 : 0);
            ContentHeight = Math.Min(378, 72 + 33 * Math.Min(brackets.Count, entries.Length) + 22 * lineCount);
        }
    }

    protected override void OnFrame() => GameUtility.FormatTimeSpan(GetTimeLeft(_type), newSeasonStartsLabel);
}

public class LeaderboardRewardsPanelEntry : UIElement
{
    public Label nameLabel, rewardLabel;
    public Toggle playerHasRewardObject;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 29;
        ui.SelectableItem(out playerHasRewardObject, SelectableItemGraphic.ControlKind.Option, row =>
        {
            row.Text(out nameLabel, "", TextStyles.NameSmall).At(10, 0, 120, 29);
            row.Text(out rewardLabel, "", TextStyles.NameSmall, alignment: Align.End).Right(10, 0, 230, 29)
                .ShrinkToFit(12);
        }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);
    }

    public void Setup(PlaceRangePrize bracket)
    {
        nameLabel.SetLocalisedText(bracket.Name);
        rewardLabel.Text = string.Join("  ", new[]
        {
            bracket.CosmeticsText,
            bracket.Money < 1 ? "" : GameUtility.Cash(bracket.Money, true),
            bracket.Tokens < 1 ? "" : $"{UIConstants.TOKEN_ICON} +{bracket.Tokens}",
        }.Where(static part => part.Length > 0));
        var colourOnLight = bracket.LeagueChange switch
        {
            > 0 => Theme.GreenTextOnLight, < 0 => Theme.RedTextOnLight, _ => Theme.TextOnLight
        };
        playerHasRewardObject.Node.Get<SelectableItemGraphic>()!.AddTintedGraphic(nameLabel, Theme.Bone, colourOnLight);
        playerHasRewardObject.SetWithoutEvent(bracket.IsPlayersPlaceRange);
        playerHasRewardObject.VisualState.FinishTransitions();
    }
}
