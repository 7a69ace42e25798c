using Career;

/// <summary>The ranks of the top tier in a row, and how far the player has come.</summary>
public class RankOverviewScreen : UIScreen
{
    public Label points;
    public UIRankOverviewWidget[] badges;
    public ScrollView scrollRect;
    public Bar[] sliders;
    public float scrollRectTarget;

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.Ranks;
        navBarSettings = new() { showContinueButton = false };
        page.Standing(row =>
        {
            row.Icon("crown", 32);
            row.Heading(out points).Grow();
        });
        page.Ui.ScrollRow(out scrollRect, row => badges = row.Many<UIRankOverviewWidget>(16), 16).Fill(0, 176, 0, 24);
        sliders = [.. badges.Select(badge => badge.slider)];
        var group = scrollRect.Content.Get<HorizontalGroup>()!;
        (group.Stretch, group.PaddingLeft, group.PaddingRight) = (true, 24, 24);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        var rank = Game.instance.playerRank;
        var ranks = rank.endGameRankData ?? [];
        for (var i = 0; i < badges.Length; i++)
        {
            badges[i].SetActive(i < ranks.Count);
            if (i < ranks.Count) badges[i].Setup(ranks[i], i + 1 < ranks.Count ? ranks[i + 1].Threshold : ranks[i].Threshold, rank.endGameRankPoints, i == rank.currentEndGameRankIndex);
        }
        points.Say(Texts.RankPoints, rank.endGameRankPoints);
        scrollRectTarget = ranks.Count < 2 ? 0 : rank.currentEndGameRankIndex / (ranks.Count - 1f);
        Run(MoveScroll());
    }

    private IEnumerator<Wait> MoveScroll()
    {
        yield return Wait.Frame;
        scrollRect.NormalizedPosition = new(Math.Clamp(scrollRectTarget, 0, 1), 1);
    }
}

/// <summary>One rank as a slot of the ladder: its badge, its name, and the points it takes.</summary>
public class UIRankOverviewWidget : UIElement
{
    public RankBadge badge;
    public Label rankName, threshold;
    public Bar slider;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Width = 220;
        ui.Put<GridSlotLook>("Slot", out _).Fill();
        ui.Put("Badge", out badge).Fill(16, 36, 16, 150);
        ui.Heading(out rankName).AlongFoot(26, 104, 22, 12);
        ui.Words(out threshold).AlongFoot(23, 76, 22, 12);
        ui.Bar(out slider, 8).AlongFoot(8, 36, 22, 16);
    }

    public void Setup(RankData rank, int next, int points, bool current)
    {
        Ranks.Show(badge, rank);
        badge.Shines = current;
        rankName.Text = Ranks.Name(rank);
        threshold.Say(Texts.RankPoints, rank.Threshold);
        slider.Value = next <= rank.Threshold ? points >= rank.Threshold ? 1 : 0 : (points - rank.Threshold) / (float)(next - rank.Threshold);
        Node.Pale(points >= rank.Threshold || current ? 1 : .62f);
    }
}
