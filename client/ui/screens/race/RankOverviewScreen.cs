using Career;

/// <summary>
/// The ranks of the top tier, with a column for each group (such as silver), and how far the player has come.
/// </summary>
public class RankOverviewScreen : UIScreen
{
    /// <summary>
    /// The number of rank groups (such as silver), and the number of ranks in
    /// each group. The lowest group is an exception: it has only one rank.
    /// </summary>
    private const int RankGroupCount = 6, RanksPerGroup = 3;
    private const float ColumnGap = 16, MinColumnWidth = 176;

    public RankBadge own;
    public Label rankName, points, pointsToNextRank;
    public ValueBar progress;
    public UIRankOverviewWidget[] badges;
    public ScrollView scrollRect;
    public ValueBar[] sliders;
    public float scrollRectTarget;
    private readonly Node[] _columns = new Node[RankGroupCount];
    private readonly UIRankPrizes[] _prizePanels = new UIRankPrizes[RankGroupCount];

    protected override void Layout(UIBuilder ui) => ui.LayoutStaggeredGridPage(page =>
    {
        screenName = Texts.Ranks;
        navBarSettings = new() { showContinueButton = false };
        page.LayoutProgressRow(row =>
        {
            row.Put("Own", out own).Size(56, 60);
            row.Column(standingColumn =>
            {
                standingColumn.Row(rankAndPointsRow =>
                {
                    rankAndPointsRow.Heading(out rankName);
                    rankAndPointsRow.TextLine(out points).Grow();
                    rankAndPointsRow.Name(out pointsToNextRank);
                }, ColumnGap).Height(30);
                standingColumn.Bar(out progress, 8);
            }, 8).Grow();
        });
        badges = new UIRankOverviewWidget[1 + (RankGroupCount - 1) * RanksPerGroup];
        page.Ui.ScrollableRow(out scrollRect, row =>
        {
            for (var (rankGroupIndex, first) = (0, 0); rankGroupIndex < RankGroupCount; rankGroupIndex++)
            {
                var steps = rankGroupIndex == 0 ? 1 : RanksPerGroup;
                row.Column(column =>
                {
                    // Puts the highest rank of each group at the top of its column.
                    for (var step = steps - 1; step >= 0; step--) column.Add(out badges[first + step]).Grow();
                    column.Add(out _prizePanels[rankGroupIndex]).Height(UIRankPrizes.Height);
                }, ColumnGap / 2, name: "Metal").GetNode(out _columns[rankGroupIndex]);
                first += steps;
            }
        }, ColumnGap).Fill(0, 176, 0, 24);
        sliders = [.. badges.Select(badge => badge.slider)];
        var group = scrollRect.Content.Get<HorizontalGroup>()!;
        group.ShouldStretchChildren = true;
        group.PaddingLeft = 24;
        group.PaddingRight = 24;
    });

    public override void OnEnter()
    {
        base.OnEnter();
        Run(MoveScroll());
    }

    public override void Refresh()
    {
        base.Refresh();
        var rank = Game.instance.playerRank;
        var ranks = rank.endGameRankData ?? [];
        for (var i = 0; i < badges.Length; i++)
        {
            badges[i].SetActive(i < ranks.Count);
            if (i < ranks.Count)
                badges[i].Setup(ranks[i], i + 1 < ranks.Count ? ranks[i + 1].Threshold : ranks[i].Threshold,
                    rank.endGameRankPoints, i == rank.currentEndGameRankIndex);
        }
        ShowStanding(rank);
        // Each group of ranks (such as silver) is a championship of its own. A player who is promoted
        // gets the bonus that belongs to the championship that he leaves, not to the new one.
        var championships = Game.instance.seriesManager.series.SelectMany(series => series.Championships)
            .TakeLast(RankGroupCount + 1).Select(Game.instance.seriesManager.GetChampionship).ToArray();
        for (var rankGroupIndex = 0; rankGroupIndex < RankGroupCount; rankGroupIndex++)
            _prizePanels[rankGroupIndex].Setup(championships[rankGroupIndex + 1]!, PlayerRankRules.GetPromotionBonus(
                Game.instance.player.playerChampionshipData.data!, championships[rankGroupIndex]!,
                championships[rankGroupIndex + 1]!));
        scrollRectTarget = ranks.Count < 2 ? 0 : rank.currentEndGameRankIndex / (ranks.Count - 1f);
    }

    private void ShowStanding(PlayerRank rank)
    {
        points.SetLocalisedText(Texts.RankPoints, rank.endGameRankPoints);
        if (rank.GetCurrentEndGameRank() is not { } now) return;
        PlayerRankFormatter.Show(own, now);
        rankName.Text = PlayerRankFormatter.Name(now);
        pointsToNextRank.SetActive(rank.GetNextEndGameRank() != null);
        progress.Value = rank.ProgressToNextRank;
        if (rank.PointsToNextRank is { } pointsLeft)
            pointsToNextRank.SetLocalisedText(Texts.PointsToPromotion, pointsLeft);
    }

    /// <summary>
    /// Makes all columns fit into the window. In a narrow window, they keep a minimum width, and the page scrolls.
    /// </summary>
    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        var width = Math.Max(MinColumnWidth,
            (scrollRect.Node.Rect.Width - 2 * 24 - (RankGroupCount - 1) * ColumnGap) / RankGroupCount);
        foreach (var column in _columns) column.Rect.Width = width;
    }

    private IEnumerator<Wait> MoveScroll()
    {
        yield return Wait.EndOfFrame;
        scrollRect.NormalizedPosition = new(Math.Clamp(scrollRectTarget, 0, 1), 1);
    }
}

/// <summary>One rank as a step of the ladder: its badge, its name, and the points that it requires.</summary>
public class UIRankOverviewWidget : UIElement
{
    public RankBadge badge;
    public Label rankName, requiredPoints;
    public ValueBar slider;
    private UIElementBackground _background = null!;

    protected override void Layout(UIBuilder ui)
    {
        _background = ui.Node.Add<UIElementBackground>();
        ui.Put("Badge", out badge).Fill(16, 10, 16, 64);
        ui.Text(out rankName, "", TextStyles.NameLarge, alignment: Align.Centre).AlongBottom(24, 36, 8, 8)
            .ShrinkToFit(13);
        ui.Text(out requiredPoints, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongBottom(18, 18, 8, 8);
        ui.Bar(out slider, 4).AlongBottom(4, 8, 20, 20);
    }

    public void Setup(RankData rank, int next, int points, bool current)
    {
        PlayerRankFormatter.Show(badge, rank);
        badge.IsShining = current;
        rankName.Text = PlayerRankFormatter.Name(rank);
        requiredPoints.SetLocalisedText(Texts.RankPoints, rank.Start());
        if (next > rank.Threshold)
            slider.Value = (points - rank.Threshold) / (float)(next - rank.Threshold);
        else
            slider.Value = points > rank.Threshold ? 1 : 0;
        slider.SetActive(current || points > rank.Threshold);
        Node.SetGraphicsAlpha(points > rank.Threshold || current ? 1 : .62f);
        _background.Color = _background.Color.Alpha(1);
    }
}

/// <summary>
/// The prize for a win, the entry fee and the promotion bonus in one group of ranks (such as silver).
/// </summary>
public class UIRankPrizes : UIElement
{
    public const float Height = 86;
    public Label firstPlaceReward, raceFee, promotionBonus;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Column(prizeList =>
        {
            Line(prizeList, out firstPlaceReward, Texts.FirstPlace);
            Line(prizeList, out raceFee, Texts.EntryFee);
            Line(prizeList, out promotionBonus, Texts.Promotion);
        }, 2).Fill(10, 7, 10, 7);

        static void Line(UIBuilder prizeList, out Label value, string name)
        {
            prizeList.Box(line =>
            {
                line.Text(out _, name, TextStyles.Small, TextColour.Soft).Fill(0, 0, 76).ShrinkToFit(10);
                line.Text(out _, "", TextStyles.NameSmall, alignment: Align.End).AlongRight(74).ShrinkToFit(11)
                    .Named("Value");
            }).Height(22).GetComponent(out value, "Value");
        }
    }

    /// <param name="bonus">
    /// The bonus for promotion to this group of ranks (such as silver);
    /// 0 if the player has already received it, because it is only paid once.
    /// </param>
    public void Setup(ChampionshipData championship, int bonus)
    {
        firstPlaceReward.Text = GameUtility.Money(ChampionshipTexts.GetRaceWinnerPrize(championship));
        raceFee.Text = GameUtility.Money(championship.RaceEntryFee);
        promotionBonus.Text = bonus > 0 ? GameUtility.Money(bonus) : Localisation.Localise(Texts.Yours);
    }
}
