/*
 * Counts the points of the last race into a progress bar, towards the next class or, in the top
 * tier, the next rank. OnActivate picks the panel and runs SetupChampionship or
 * ShowTopTierRankProgress, which store the starting points, the gain and the goal in shared
 * fields. CountUp is then given Show, which draws a points total from those fields, and
 * ShowPromotion, which reveals the result. The set-up has to come first, because both callbacks
 * rely on its values.
 */
using Career;

/// <summary>
/// Shows how many points the player still needs for the next class or, in the top tier, for the next rank.
/// </summary>
public class UIRaceRewardsChampionship : UIElement
{
    public enum Mode { Championship, EndGame }

    private const int MaxShownRacesToPromotion = 10;

    public Node promoted, careerObject, endGamePanel, turnOffAtMaxRank;
    public UISeries seriesWidget;
    public UIChampionship championshipWidget;
    public Label pointsLabel, promotionPointsLabel, endGamePoints, endGameThreshold;
    public ValueBar[] pointsSlider, endGameSlider;
    public UIRankBadge currentRankBadge, nextRankBadge;
    private ChampionshipClassBadge mNextClassBadge = null!;
    private Node mNextTierIcon = null!;
    private Label mPromotionCashBonus = null!, mRankPoints = null!;
    /// <summary>
    /// Both set-up methods fill these four, and Show reads them to place the bar. mPointsToAdd can
    /// be negative in the top tier, where a race may cost rank points.
    /// </summary>
    private int mPreviousPoints, mPointsToAdd, mPointsForPromotion, mPointsAtBarStart;
    private bool mIsPromoted;
    private Mode mMode;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        // These two widgets get their labels and class badge from the layout below, so that their
        // own Setup calls have something to fill.
        championshipWidget = ui.Node.Add<UIChampionship>();
        seriesWidget = ui.Node.Add<UISeries>();
        ui.Box(careerBox =>
        {
            careerBox.Heading(out championshipWidget.championshipName).At(24, 16, 440, 26).ShrinkToFit(16);
            careerBox.TextLine(out seriesWidget.seriesName).Right(24, 18, 200, 23);
            seriesWidget.seriesName.Horizontal = Align.End;
            careerBox.Box(progressRow =>
            {
                progressRow.Put("Class", out championshipWidget.classBackground).At(0, 0, 74, 52);
                progressRow.Put("Next", out mNextClassBadge).Right(0, 0, 74, 52);
                // The icon shares the right-hand end of the bar with the class badge, and
                // SetupChampionship shows one of the two.
                progressRow.Icon("trophy", 44).Right(16, 4, 44, 44).GetNode(out mNextTierIcon);
                progressRow.Bar(out var bar).AlongTop(16, 18, 88, 88);
                bar.ShowsGainInAmber = true;
                pointsSlider = [bar];
            }).Anchor(0, .5f, 1, .5f, 52, 4, 24, 24);
            careerBox.Row(points =>
            {
                points.Heading(out pointsLabel);
                points.TextLine(out promotionPointsLabel);
            }).BottomLeft(24, 18, 330, 26);
            careerBox.TextLine(out championshipWidget.promotionLabel).BottomRight(24, 18, 310, 23);
            championshipWidget.promotionLabel.Horizontal = Align.End;
        }).GetNode(out careerObject);
        ui.Box(topTierBox =>
        {
            topTierBox.Heading(Texts.RankOfTopTier).At(24, 16, 440, 26);
            topTierBox.Box(progressRow =>
            {
                progressRow.Add(out currentRankBadge).At(0, 0, 90, 84);
                progressRow.Add(out nextRankBadge).Right(0, 0, 90, 84).GetNode(out turnOffAtMaxRank);
                progressRow.Bar(out var bar).AlongTop(16, 24, 104, 104);
                bar.ShowsGainInAmber = true;
                endGameSlider = [bar];
            }).Anchor(0, .5f, 1, .5f, 84, 0, 24, 24);
            topTierBox.Row(points =>
            {
                points.Heading(out endGamePoints);
                points.TextLine(out endGameThreshold);
            }).BottomLeft(24, 14, 400, 26);
            topTierBox.Text(out mRankPoints, "", TextStyles.SlantedNameLarge, alignment: Align.End)
                .Right(24, 16, 200, 26);
        }).Hidden().GetNode(out endGamePanel);
        ui.Row(done =>
            {
                done.Icon("medal", 28, TextColour.Amber);
                done.Text(out _, Texts.PromotedTitle, TextStyles.NameLarge, TextColour.Amber);
                done.Heading(out mPromotionCashBonus);
            }, 12, Align.End).BottomRight(24, 14, 400, 34).With<Animator>(animator => animator.DefaultState = "Pop")
            .Hidden().GetNode(out promoted);
        // The animation can be added only now, because GetNode has just assigned promoted.
        promoted.Get<Animator>()!.Add("Pop", CommonNodeAnimations.Pop);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        // An earlier showing may have ended in a promotion, which swaps these two in the same
        // corner, so both go back to their starting state.
        promoted.SetActive(false);
        championshipWidget.promotionLabel.SetActive(true);
        // If no stored rewards exist, they are worked out from the standings instead.
        var rewards = PostRaceRewards.GetPostRaceRewards() ?? PostRaceRewardsScreen.CreateRewardsFromStandings();
        var isInTopTier = Game.instance.playerRank.IsInEndGame();
        // Hides the progress towards promotion in the tutorial's championship, where points don't lead to a promotion.
        careerObject.SetActive(!isInTopTier
            && Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() != true);
        endGamePanel.SetActive(isInTopTier);
        if (isInTopTier)
            ShowTopTierRankProgress(rewards);
        else
            SetupChampionship(rewards);
        // The callback receives the points added so far, so Show is handed the old total plus that
        // part.
        Run(PostRaceRewardsScreen.CountUp(mPointsToAdd, mMode == Mode.Championship,
            added => Show(mPreviousPoints + added), ShowPromotion));
    }

    /// <summary>If this race has brought a new class or rank, shows so instead of what is missing.</summary>
    private void ShowPromotion()
    {
        promoted.SetActive(mIsPromoted);
        championshipWidget.promotionLabel.SetActive(!mIsPromoted);
        if (mIsPromoted) AudioManager.instance.rewardingJingle.Play();
    }

    private void SetupChampionship(RewardsResult rewards)
    {
        var progress = Game.instance.player.playerChampionshipData;
        if (progress.currentChampionship is not { } championship) return;
        mMode = Mode.Championship;
        mPointsAtBarStart = 0;
        mPromotionCashBonus.SetActive(false);
        mPointsForPromotion = championship.PointsForPromotion;
        mPreviousPoints = progress.GetTotalChampionshipPoints(championship);
        mPointsToAdd = rewards.Pts;
        mIsPromoted = rewards.Promoted;
        championshipWidget.Setup(championship);
        seriesWidget.Setup(progress.currentSeries);
        // Class numbers fall as the player rises: from class 2 the badge shows class 1. Class 0
        // has no class above it, so the trophy icon takes the badge's place, and the badge's value
        // of -1 stays hidden.
        mNextClassBadge.SetActive(championship.Class > 0);
        mNextTierIcon.SetActive(championship.Class == 0);
        mNextClassBadge.Class = (int)championship.Class - 1;
        promotionPointsLabel.SetLocalisedText(Texts.OfPoints, mPointsForPromotion);
        // With a goal of 100, 60 points before and 12 won, 28 are missing, and (28 + 11) / 12
        // rounds up to 3 races. With 5 won and 60 missing, 60 is more than 50, so the points are
        // shown. A race that won nothing also takes the first branch while points are missing, so
        // the division below can't meet a zero.
        var missingPoints = mPointsForPromotion - mPreviousPoints - mPointsToAdd;
        // If promotion would take more than ten races like this one, shows the missing points
        // instead of the number of races, because so high a number would discourage the player.
        if (missingPoints > mPointsToAdd * MaxShownRacesToPromotion)
            championshipWidget.promotionLabel.SetLocalisedText(Texts.PointsToPromotion, missingPoints);
        else if (missingPoints > 0)
            championshipWidget.promotionLabel.Text = Localisation.Format(Texts.RacesLikeThis,
                ContractFormatter.FormatRaceCount((missingPoints + mPointsToAdd - 1) / mPointsToAdd));
        Show(mPreviousPoints);
    }

    private void ShowTopTierRankProgress(RewardsResult rewards)
    {
        var rank = Game.instance.playerRank;
        var current = rank.GetCurrentEndGameRank();
        var next = rank.GetNextEndGameRank();
        mMode = Mode.EndGame;
        // The bar starts at the current rank's threshold, not at zero, so it shows progress within
        // this rank.
        mPointsAtBarStart = current?.Threshold ?? 0;
        mPreviousPoints = rank.endGameRankPoints;
        // Passing this value, not reaching it, brings the promotion: with a threshold of 500 and
        // 490 points before, winning 10 is not enough and winning 11 is. Without a next rank, the
        // table's maximum serves as the goal.
        mPointsForPromotion = next?.Threshold ?? Game.instance.titleDataManager.balanceDataTable.maxRankPoints;
        // The rewards hold the new total of rank points, so the change is the difference: 480
        // after 500 gives -20. Without a total, the change is 0.
        mPointsToAdd = rewards.RankPoints is { } points ? points - mPreviousPoints : 0;
        // A rank begins one point above its threshold.
        mIsPromoted = mPreviousPoints <= mPointsForPromotion && mPreviousPoints + mPointsToAdd > mPointsForPromotion;
        // Shows how many rank points the player has won or lost, because
        // they differ from the championship points for the same place.
        mRankPoints.Text = $"{mPointsToAdd:+#,0;-#,0;0}";
        mRankPoints.Color = mPointsToAdd switch { < 0 => Theme.Bad, 0 => Theme.SoftTextColour, _ => Theme.Good };
        currentRankBadge.Setup(current);
        turnOffAtMaxRank.SetActive(next != null);
        nextRankBadge.Setup(next);
        if (current != null)
            foreach (var bar in endGameSlider)
                bar.Color = PlayerRankFormatter.GetRankGroupColour(current.Group);
        // The label names the points at which the next rank starts, while the bar and the
        // promotion test use its threshold.
        endGameThreshold.SetLocalisedText(Texts.OfPoints, next?.Start() ?? mPointsForPromotion);
        // Shows the bonus for a new rank. The bonus for a new class is shown on a page of its own.
        var progress = Game.instance.player.playerChampionshipData;
        // A bonus needs a championship ID in the rewards, the player's stored progress, the
        // championship being left and a match for the new one. If one is missing, the bonus is 0
        // and its label stays hidden.
        var bonus = rewards.ChampID is { } newChampionshipID
            && progress is { data: { } championshipProgress, currentChampionship: { } left }
            && Game.instance.seriesManager.GetChampionship(newChampionshipID) is { } championship
                ? PlayerRankRules.GetPromotionBonus(championshipProgress, left, championship)
                : 0;
        mPromotionCashBonus.SetActive(bonus > 0);
        mPromotionCashBonus.Text = GameUtility.Cash(bonus, true);
        Show(mPreviousPoints);
    }

    private void Show(int points)
    {
        if (mMode == Mode.Championship)
            pointsLabel.Text = GameUtility.FormatPoints(points);
        else
            endGamePoints.SetLocalisedText(Texts.RankPoints, points);
        // At least 1, so that equal start and goal don't divide by zero. From 200 to 300, with 240
        // points before and 255 now, the bar stands at .55, of which .15 is recent.
        var pointRange = Math.Max(1, mPointsForPromotion - mPointsAtBarStart);
        foreach (var bar in mMode == Mode.Championship ? pointsSlider : endGameSlider)
        {
            bar.Value = (points - mPointsAtBarStart) / (float)pointRange;
            // Value has to be set first, as it is read back here to keep the recent part from
            // being longer than the bar. A loss counts as no recent gain.
            bar.RecentChange = Math.Min(bar.Value, Math.Max(0, points - mPreviousPoints) / (float)pointRange);
        }
    }
}
