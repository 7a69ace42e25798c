using Career;

/// <summary>The ranks of the top tier, one column for each metal, and how far the player has come.</summary>
public class RankOverviewScreen : UIScreen
{
    /// <summary>The number of metals, and of ranks in each of them. Only the lowest metal has a single rank.</summary>
    private const int Metals = 6, StepsOfMetal = 3;
    private const float Gap = 16, MinWidth = 176;

    public RankBadge own;
    public Label rankName, points, pointsToNext;
    public Bar progress;
    public UIRankOverviewWidget[] badges;
    public ScrollView scrollRect;
    public Bar[] sliders;
    public float scrollRectTarget;
    private readonly Node[] _columns = new Node[Metals];
    private readonly UIRankPay[] _pay = new UIRankPay[Metals];

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.Ranks;
        navBarSettings = new() { showContinueButton = false };
        page.Standing(row =>
        {
            row.Put("Own", out own).Size(56, 60);
            row.Column(standing =>
            {
                standing.Row(line =>
                {
                    line.Heading(out rankName);
                    line.TextLine(out points).Grow();
                    line.Name(out pointsToNext);
                }, Gap).Tall(30);
                standing.Bar(out progress, 8);
            }, 8).Grow();
        });
        badges = new UIRankOverviewWidget[1 + (Metals - 1) * StepsOfMetal];
        page.Ui.ScrollRow(out scrollRect, row =>
        {
            for (var (metal, first) = (0, 0); metal < Metals; metal++)
            {
                var steps = metal == 0 ? 1 : StepsOfMetal;
                row.Column(column =>
                {
                    // The highest rank of a metal is at the top.
                    for (var step = steps - 1; step >= 0; step--) column.Add(out badges[first + step]).Grow();
                    column.Add(out _pay[metal]).Tall(UIRankPay.Height);
                }, Gap / 2, name: "Metal").As(out _columns[metal]);
                first += steps;
            }
        }, Gap).Fill(0, 176, 0, 24);
        sliders = [.. badges.Select(badge => badge.slider)];
        var group = scrollRect.Content.Get<HorizontalGroup>()!;
        (group.Stretch, group.PaddingLeft, group.PaddingRight) = (true, 24, 24);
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
            if (i < ranks.Count) badges[i].Setup(ranks[i], i + 1 < ranks.Count ? ranks[i + 1].Threshold : ranks[i].Threshold, rank.endGameRankPoints, i == rank.currentEndGameRankIndex);
        }
        ShowStanding(rank);
        // Each metal is a championship of its own. A player who is promoted to it gets the bonus of the previous one.
        var ladder = Game.instance.seriesManager.series.SelectMany(series => series.Championships).TakeLast(Metals + 1).Select(Game.instance.seriesManager.GetChampionship).ToArray();
        for (var metal = 0; metal < Metals; metal++) _pay[metal].Setup(ladder[metal + 1]!, RankRules.Bonus(Game.instance.player.playerChampionshipData.data!, ladder[metal]!, ladder[metal + 1]!));
        scrollRectTarget = ranks.Count < 2 ? 0 : rank.currentEndGameRankIndex / (ranks.Count - 1f);
    }

    private void ShowStanding(PlayerRank rank)
    {
        points.SetLocalisedText(Texts.RankPoints, rank.endGameRankPoints);
        if (rank.GetCurrentEndGameRank() is not { } now) return;
        Ranks.Show(own, now);
        rankName.Text = Ranks.Name(now);
        pointsToNext.SetActive(rank.GetNextEndGameRank() != null);
        progress.Value = rank.ProgressToNextRank;
        if (rank.PointsToNextRank is { } rise) pointsToNext.SetLocalisedText(Texts.PointsToPromotion, rise);
    }

    /// <summary>Makes the columns as wide as the window allows, so that all of them fit into a wide one.</summary>
    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        var width = Math.Max(MinWidth, (scrollRect.Node.Rect.Width - 2 * 24 - (Metals - 1) * Gap) / Metals);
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
    public Label rankName, threshold;
    public Bar slider;
    private SurfaceGraphic _ground = null!;

    protected override void Layout(Ui ui)
    {
        _ground = ui.Node.Add<SurfaceGraphic>();
        ui.Put("Badge", out badge).Fill(16, 10, 16, 64);
        ui.Text(out rankName, "", TextStyles.NameL, align: Align.Centre).AlongBottom(24, 36, 8, 8).ShrinkToFit(13);
        ui.Text(out threshold, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongBottom(18, 18, 8, 8);
        ui.Bar(out slider, 4).AlongBottom(4, 8, 20, 20);
    }

    public void Setup(RankData rank, int next, int points, bool current)
    {
        Ranks.Show(badge, rank);
        badge.Shines = current;
        rankName.Text = Ranks.Name(rank);
        threshold.SetLocalisedText(Texts.RankPoints, rank.Start());
        slider.Value = next <= rank.Threshold ? points > rank.Threshold ? 1 : 0 : (points - rank.Threshold) / (float)(next - rank.Threshold);
        slider.SetActive(current || points > rank.Threshold);
        Node.Pale(points > rank.Threshold || current ? 1 : .62f);
        _ground.Color = _ground.Color.Alpha(1);
    }
}

/// <summary>The prize for a win, the entry fee and the promotion bonus of one metal.</summary>
public class UIRankPay : UIElement
{
    public const float Height = 86;
    public Label firstPlaceReward, raceFee, promotionBonus;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Well;
        ui.Column(lines =>
        {
            Line(lines, out firstPlaceReward, Texts.FirstPlace);
            Line(lines, out raceFee, Texts.EntryFee);
            Line(lines, out promotionBonus, Texts.Promotion);
        }, 2).Fill(10, 7, 10, 7);

        static void Line(Ui lines, out Label value, string name)
        {
            lines.Box(line =>
            {
                line.Text(out _, name, TextStyles.Small, TextColour.Soft).Fill(0, 0, 76).ShrinkToFit(10);
                line.Text(out _, "", TextStyles.NameS, align: Align.End).AlongRight(74).ShrinkToFit(11).Named("Value");
            }).Tall(22).Part(out value, "Value");
        }
    }

    /// <param name="promotion">
    /// The bonus for promotion to this metal; 0 if the player has already received it, because it is only paid once.
    /// </param>
    public void Setup(ChampionshipData championship, int promotion) =>
        (firstPlaceReward.Text, raceFee.Text, promotionBonus.Text) = (GameUtility.Money(ChampionshipLooks.FirstPrize(championship)), GameUtility.Money(championship.RaceEntryFee),
            promotion > 0 ? GameUtility.Money(promotion) : Localisation.Localise(Texts.Yours));
}
