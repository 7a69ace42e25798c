/// <summary>The prizes for each range of places on a leaderboard, and the range that the player is in.</summary>
public class LeaderboardRewardsPanel : UIElement
{
    /// <summary>The height of everything but the rows: the texts above them and the margins.</summary>
    private const float HeadHeight = 72, HallOfFameHeadHeight = 154;
    /// <summary>
    /// MaxHeight limits the ordinary boards only; the hall of fame's height is not capped. RowGap
    /// is the spacing of the column, so the height calculation adds it once for each row and line.
    /// </summary>
    private const float MaxHeight = 378, LineHeight = 18, RowGap = 4;
    /// <summary>
    /// Sets how many rows Layout builds in advance, and how many count towards ContentHeight.
    /// Brackets beyond it can only be reached by scrolling.
    /// </summary>
    private const int MaxVisibleRows = 8;

    /// <summary>
    /// Row i shows bracket i of the board. Setup hands the array to Fill by reference, so it may be
    /// another array afterwards; read it anew rather than keeping a copy.
    /// </summary>
    public LeaderboardRewardsPanelEntry[] entries;
    public Node promotionLine, demotionLine, seasonCountdownRow, hallOfFameInfo;
    public Label newSeasonStartsLabel;
    public LeaderboardTierPanel tierPanel;

    private ScrollView _rowsView = null!;
    /// <summary>
    /// The board of the last Setup. OnFrame reads it to choose whose time left is shown; until the
    /// first Setup it holds League, the enum's zero value.
    /// </summary>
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
            column.ScrollableColumn(out _rowsView, rows =>
            {
                entries = rows.AddMany<LeaderboardRewardsPanelEntry>(MaxVisibleRows);
                promotionLine = Line(rows, Texts.MovesUp, TextColour.Good);
                demotionLine = Line(rows, Texts.MovesDown, TextColour.Bad);
            }, RowGap).Grow();
        }, RowGap).Pad(20, 14, 20, 10).Fill();
    }

    /// <summary>
    /// The colour also picks the icon: Good gives the upward one, and anything else the downward
    /// one.
    /// </summary>
    private static Node Line(UIBuilder column, string text, TextColour colour)
    {
        column.Row(row =>
        {
            row.Icon(colour == TextColour.Good ? "up" : "down", 12, colour);
            row.Small(text, colour).Grow();
        }, 6).Height(LineHeight).GetNode(out var line);
        return line;
    }

    /// <summary>
    /// Shows a board's prizes and calculates ContentHeight, which the leaderboard page reads right
    /// afterwards to place the panel. It needs the controls that Layout creates.
    /// </summary>
    public void Setup(LeaderboardType type)
    {
        // Only a change of board scrolls back to the top, so setting up the same board again keeps
        // the player's place in the list. The comparison must come before _type is overwritten.
        if (_type != type) _rowsView.Offset = default;
        _type = type;
        // Updates the countdown at once for the new board instead of leaving the old board's time
        // until the next frame. This works only after _type is set.
        OnFrame();
        var brackets = Game.instance.leaderboards.GetPrizeBrackets(type);
        tierPanel.Setup(type, Game.instance.userDataManager.leaderboardLeague);
        UIBuilder.Fill(ref entries, brackets, (entry, bracket) => entry.Setup(bracket));
        // Expects the brackets from the best place to the worst. If the league changes are 1, 1,
        // 0, 0, -1, up is 1 and down is 4: the promotion line goes below entries[1] and the
        // demotion line above entries[4]. An index of -1 means that no bracket moves that way, and
        // the line is hidden.
        var up = brackets.ToList().FindLastIndex(bracket => bracket.LeagueChange > 0);
        var down = brackets.ToList().FindIndex(bracket => bracket.LeagueChange < 0);
        promotionLine.SetActive(up >= 0);
        demotionLine.SetActive(down >= 0);
        // The lines are siblings of the rows, so a line left among them by an earlier Setup would
        // count in the rows' indexes. Both are taken out of the way first, and each target index
        // is then read just before its move.
        demotionLine.MoveToFront();
        promotionLine.MoveToFront();
        if (down >= 0) demotionLine.MoveTo(demotionLine.Parent, entries[down].Node.Index);
        if (up >= 0) promotionLine.MoveTo(promotionLine.Parent, entries[up].Node.Index + 1);
        // Each row takes 29 + 4 = 33, so 5 brackets need 165, and 8 or more need 264.
        var rowsHeight = (LeaderboardRewardsPanelEntry.Height + RowGap) * Math.Min(brackets.Count, MaxVisibleRows);
        if (type == LeaderboardType.HallOfFame)
            ContentHeight = HallOfFameHeadHeight + rowsHeight;
        else
        {
            // Hidden lines take no room, so only the visible ones count. With 5 brackets and both
            // lines the height is 72 + 165 + 44 = 281; with 8 brackets it would be 380 and is cut
            // to 378.
            var lineCount = (up >= 0 ? 1 : 0) + (down >= 0 ? 1 : 0);
            ContentHeight = Math.Min(MaxHeight, HeadHeight + rowsHeight + (LineHeight + RowGap) * lineCount);
        }
    }

    protected override void OnFrame() =>
        GameUtility.FormatTimeSpan(Leaderboards.GetTimeLeft(_type), newSeasonStartsLabel);
}

public class LeaderboardRewardsPanelEntry : UIElement
{
    /// <summary>
    /// Used both for the row's own layout and for the panel's ContentHeight, so the two stay in
    /// step.
    /// </summary>
    public const float Height = 29;

    public Label nameLabel, rewardLabel;
    /// <summary>
    /// Marks the player's own range. It is a toggle for its looks only: the row's CanvasGroup lets
    /// touches through, and only Setup changes its state.
    /// </summary>
    public Toggle playerHasRewardObject;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = Height;
        ui.SelectableItem(out playerHasRewardObject, SelectableItemGraphic.ControlKind.Option, row =>
        {
            row.Text(out nameLabel, "", TextStyles.NameSmall).At(10, 0, 120, Height);
            row.Text(out rewardLabel, "", TextStyles.NameSmall, alignment: Align.End).Right(10, 0, 230, Height)
                .ShrinkToFit(12);
        }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);
    }

    public void Setup(PlaceRangePrize bracket)
    {
        nameLabel.SetLocalisedText(bracket.Name);
        // Leaves out empty parts before joining, so that no stray gaps appear. A bracket with
        // tokens alone shows just the token text, and one without any prize shows an empty label.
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
        // Gives the name one colour for each state of the row; the one for light ground is green
        // for promotion, red for demotion and neutral otherwise.
        playerHasRewardObject.Node.Get<SelectableItemGraphic>()!.AddTintedGraphic(nameLabel, Theme.Bone, colourOnLight);
        playerHasRewardObject.SetWithoutEvent(bracket.IsPlayersPlaceRange);
        // Rows are reused for other brackets and boards, so the highlight jumps to its final look
        // instead of fading while the list is refilled.
        playerHasRewardObject.VisualState.FinishTransitions();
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
