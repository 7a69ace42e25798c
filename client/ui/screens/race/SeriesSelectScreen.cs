/*
 * Builds a scrollable row of seven tiers, and fills up to four class columns with up to three
 * championship cards each in the tier that the player is in. Data flows down in Refresh, from
 * screen to tier to column to card, and the column of the player's highest class comes back up as
 * the target to scroll to. Refresh relies on flags that OnEnter sets: whether the player only
 * looks, and whether the scroll is still due. If he may join, the target's cards first look
 * locked, and OnUpdate reveals them when the scroll ends. A card's button then opens a dialog or,
 * in the tutorial, joins directly.
 */
using Career;
using Place = Career.ChampionshipData.ChampionshipClass;

/// <summary>
/// Shows the whole career from left to right: every tier and, for the player's own one, a column for each class.
/// After a promotion, the next class is unlocked here, and the player has to join it; otherwise he can only look.
/// </summary>
public class SeriesSelectScreen : UIScreen
{
    public SeriesSelectScreenSeries[] series;
    public ScrollView scrollRect;
    /// <summary>
    /// The speed is how much of the scroll is done per unit of Clock.Delta, so at 1 the timer needs
    /// a total of 1. The offset is the distance kept between the left edge of the view and the
    /// target column, as far as the ends of the content allow.
    /// </summary>
    public float scrollSpeed = 1, offset = 420;
    public Animator screenIntroAnimator;

    /// <summary>Marks the column that the page scrolls to.</summary>
    public Node tracker;
    /// <summary>
    /// The second flag does two jobs: it keeps OnUpdate scrolling, and it tells Refresh that the
    /// cards haven't been revealed yet.
    /// </summary>
    private bool mViewMode, mIsScrollingToClass;
    /// <summary>
    /// Null as long as no tier has returned a column. OnUpdate then does nothing and leaves the
    /// scroll pending, so a later Refresh can still start it.
    /// </summary>
    private ChampionshipClassColumn? mTargetChampionshipColumn;
    private float mTimer;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;
    private static TutorialManager Tutorial => Game.instance.tutorialManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutStaggeredGridPage(page =>
    {
        screenName = Texts.CareerLadder;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        SeriesSelectScreenSeries[] seriesWidgets = [];
        page.Ui.ScrollableRow(out scrollRect, row => seriesWidgets = row.AddMany<SeriesSelectScreenSeries>(7), 16)
            .Fill(0, 88, 0, 24);
        var group = scrollRect.Content.Get<HorizontalGroup>()!;
        group.ShouldStretchChildren = true;
        group.PaddingLeft = 24;
        group.PaddingRight = 24;
        series = seriesWidgets;
        screenIntroAnimator = page.Ui.Node.Get<Animator>()!;
        tracker = new Node("Tracker", scrollRect.Content);
        // The tracker is a child of the scrolled row. Without this, the row would lay it out like
        // another tier and move it away from where OnUpdate puts it.
        tracker.Add<LayoutElement>().ShouldIgnoreLayout = true;
    });

    public override void OnEnter()
    {
        base.OnEnter();
        // Without a promotion of either kind there is nothing to join, so the player only looks.
        mViewMode = !ChampionshipProgress.wasPromoted && !ChampionshipProgress.wasTierPromoted;
        // In the tutorial, a player who hasn't joined anything has to choose a championship
        // although he wasn't promoted, so view mode is switched off again.
        if (mViewMode && Tutorial.isRingFenceMode && !ChampionshipProgress.HasJoined())
        {
            Tutorial.PostTutorialRaceChampiosnhipSetup();
            mViewMode = false;
        }
        // Restarts the scroll on each visit, together with the timer and the position at the far
        // left.
        mIsScrollingToClass = true;
        mTimer = 0;
        scrollRect.NormalizedPosition = new(0, 1);
        UIManager.instance.Run(UIManager.instance.ScreenFadeOut(1));
    }

    public override void Refresh()
    {
        base.Refresh();
        // Takes away both ways out while the player still has to join a championship.
        backButtonActive = homeButtonActive = mViewMode;
        // Cleared first, because the loop only writes a column when it finds one and would
        // otherwise leave that of the previous refresh.
        mTargetChampionshipColumn = null;
        var manager = Game.instance.seriesManager;
        for (var i = 0; i < series.Length; i++)
        {
            var data = manager.GetSeriesData(i);
            series[i].SetActive(data != null);
            // At most one tier returns a column, as each has its own index and only the one equal
            // to currentSeriesID does so. The others return null and must not overwrite the
            // target.
            if (data != null && series[i].Setup(data, i, mViewMode) is { } column) mTargetChampionshipColumn = column;
        }
        // Only while the scroll is pending. After the reveal, OnUpdate no longer calls
        // SetupUnlockedStates, so cards locked by a later refresh would stay locked. The tutorial
        // jumps to the column at once and skips this effect.
        if (!mViewMode && mIsScrollingToClass && !Tutorial.isRingFenceMode)
            mTargetChampionshipColumn?.PrepareForUnlock();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!mIsScrollingToClass || mTargetChampionshipColumn is not { } target) return;

        // Waits until the page has opened, and then scrolls to the
        // player's class. In the tutorial, jumps there at once.
        if (Tutorial.isRingFenceMode)
            mTimer = 1;
        else if (screenIntroAnimator.Time < .5f) return;
        // In the tutorial the timer is already 1 here, so progress is capped at 1 and the scroll
        // ends in this same call.
        mTimer += Clock.Delta * scrollSpeed;
        var progress = Math.Min(mTimer, 1);
        var contentRect = scrollRect.Content.Rect;
        var view = scrollRect.Node.Rect.Width;
        // A column's position is relative to its tier, and the tier's to the content, so the sum
        // is the position within the content. For example, the first column follows a panel of 252
        // and a gap of 16, so it is at 268; in a tier at 24 this makes 292.
        tracker.Rect.PlaceTopLeft(target.Node.Rect.AreaInParent.Left + target.Node.Parent!.Rect.AreaInParent.Left, 0, 1,
            1);
        // Negative for columns near the start, for example 292 - 420 = -128. The clamp below turns
        // this into 0, the far left.
        var x = tracker.Rect.AreaInParent.Left - offset;
        // The position is a share of the distance that can be scrolled. With x at 1200, content of
        // 3400 and a view of 1000, the end is 1200 / 2400 = .5, and halfway through the scroll it
        // is .25. Content that fits into the view has no such distance, and the check avoids
        // dividing by zero.
        scrollRect.NormalizedPosition =
            new(contentRect.Width <= view ? 0 : progress * Math.Clamp(x / (contentRect.Width - view), 0, 1), 1);
        if (mTimer < 1) return;
        // Comes after the last scroll step, so the player sees the reveal with the column already
        // in place. In view mode no card was prepared.
        if (!mViewMode) target.SetupUnlockedStates();
        mIsScrollingToClass = false;
    }
}

/// <summary>One tier. Only the player's own one shows its classes.</summary>
public class SeriesSelectScreenSeries : UIElement
{
    public Button viewAllRewardsButton;
    public UISeries series;
    public ChampionshipClassColumn[] championshipColumns;
    /// <summary>
    /// Shared by the columns and reused between calls, to avoid a new list each time. It is filled
    /// only during Setup, so a column must not keep a reference to it.
    /// </summary>
    private readonly List<ChampionshipData> mChampionships = [];
    private Label mUnlockedDriversAndStrategiesLabel = null!;
    /// <summary>
    /// Kept from Setup for the click on the rewards button, which comes later.
    /// </summary>
    private int mSeriesID;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 16;
        row.ShouldFitContentWidth = true;
        row.ShouldStretchChildren = true;
        ui.Box(tier =>
        {
            series = tier.Node.Add<UISeries>();
            // The trophy, labels and icons created here are stored in the fields of UISeries, so
            // that its Setup can fill them. They have to exist before the first Setup.
            tier.Put("Trophy", out series.trophy).Fill(0, 0, 0, 256);
            tier.Text(out series.seriesNumber, "", TextStyles.HugeName).At(20, 10, 120, 84);
            tier.Icon("lock", 22, TextColour.Soft).Right(20, 22, 22, 22).GetNode(out var padlock);
            tier.Icon("check", 26, TextColour.Good).Right(20, 20, 26, 26).GetNode(out var done);
            tier.Heading(out series.seriesDescription).AlongBottom(26, 212, 20, 12).ShrinkToFit(16);
            tier.Row(texts =>
            {
                texts.TextLine(out series.seriesName);
                texts.TextLine("·", TextColour.Faint);
                texts.TextLine(out series.numberOfClasses);
            }, 6).AlongBottom(23, 187, 20, 12);
            tier.TextLine(out mUnlockedDriversAndStrategiesLabel).AlongBottom(23, 148, 20, 12).ShrinkToFit(13);
            tier.Body(out series.otherUnlocksText).AlongBottom(46, 96, 20, 12);
            tier.Button(out viewAllRewardsButton, Texts.ViewNewCards).AlongBottom(48, 16, 16, 16);
            series.lockedObjects = [padlock];
            series.completedTurnOnObjects = [done];
        }).Width(252).On(Surface.Panel);
        // Setup starts with the lowest class and goes down by one per column, so four columns
        // reach class A only if LowestClass is at most 3.
        championshipColumns = new ChampionshipClassColumn[4];
        for (var i = 0; i < championshipColumns.Length; i++) ui.Add(out championshipColumns[i]);
        viewAllRewardsButton.Clicked.AddPermanent(OnViewAllRewardsButton);
    }

    /// <returns>The column of the player's highest class; null if this isn't his tier.</returns>
    public ChampionshipClassColumn? Setup(SeriesData series_data, int series_id, bool view_mode)
    {
        mSeriesID = series_id;
        series.Setup(series_data);
        mUnlockedDriversAndStrategiesLabel.Text = ChampionshipTexts.Unlocks(series_data.GetAllDriversUnlocked().Count,
            series_data.GetAllStrategiesUnlocked().Count);
        // An empty text means that the tier unlocks nothing, so there is nothing to view either.
        viewAllRewardsButton.SetActive(mUnlockedDriversAndStrategiesLabel.Text.Length > 0);
        var progress = Game.instance.player.playerChampionshipData;
        // Other tiers show only their panel. This returns before the columns get any data, so
        // their lines are switched off here as well.
        if (series_id != progress.currentSeriesID)
        {
            GameUtility.SetActive(championshipColumns, false);
            foreach (var column in championshipColumns) column.TurnOffLinks();
            return null;
        }

        ChampionshipClassColumn? best = null;
        // Loads the championships of the whole tier, not of one class, because each column also
        // counts those of the previous class for its connecting lines.
        Game.instance.seriesManager.GetChampionshipsInSeries(mChampionships, series_data.Championships);
        for (var i = 0; i < championshipColumns.Length; i++)
        {
            // Smaller numbers are higher classes, with A as 0. If the lowest class is 2, the
            // columns get 2, 1 and 0 from left to right, and the fourth would get -1 and is
            // hidden.
            var championshipClass = series_data.LowestClass - i;
            championshipColumns[i].SetActive(championshipClass >= 0);
            if (championshipClass < 0) continue;
            championshipColumns[i].Setup(mChampionships, championshipClass, series_id,
                progress.IsChampionshipLocked(series_id, championshipClass), view_mode);
            // If no visible column has the player's highest class, the result stays null and the
            // page doesn't scroll.
            if (championshipClass == progress.highestClass) best = championshipColumns[i];
        }
        // Allowed here because the columns have read the list to the end within their own Setup.
        mChampionships.Clear();
        return best;
    }

    /// <summary>
    /// Passes class A and true for the whole tier, whereas a column passes its own class and false.
    /// Without such a dialog, the click does nothing.
    /// </summary>
    private void OnViewAllRewardsButton() => UIManager.instance.dialogBoxManager.GetDialog<UnlocksDialogBox>()
        ?.Show(mSeriesID, (int)Place.A, true);
}

/// <summary>A column for one class of the player's tier, with its championships and what it unlocks.</summary>
public class ChampionshipClassColumn : UIElement
{
    public ChampionshipClassBadge classBackground;
    public Icon classMedal;
    public Node unlocksPanel, linksObject;

    /// <summary>
    /// Lines from the championships of the previous class to those of this class.
    /// For example, <c>_2to3</c> has the lines from two championships to three.
    /// </summary>
    public Node _1to1, _1to2, _1to3, _2to1, _2to2, _2to3, _3to1, _3to2, _3to3;
    public Label unlocksString;
    private Label mUnlockConditionLabel = null!;
    public Button viewUnlocksButton;
    public SeriesItemButton[] seriesItemButtons;
    /// <summary>
    /// Gives both the rows and the columns of the table of lines. It has to agree with the number
    /// of buttons made in Layout, or counts and lines no longer match.
    /// </summary>
    private const int MaxChampionshipsPerClass = 3;
    private Node[] mChampionshipConnectingLines = [];
    private int mSeriesID;
    /// <summary>
    /// Count stands for no class until Setup has run.
    /// </summary>
    private Place mChampionshipClass = Place.Count;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Width = 262;
        // The box is 16 wide and lies in the gap of 16 to the left of the column. Its distances of
        // 64 from the top and 96 from the bottom are those of the list of cards, so that the lines
        // end level with the cards.
        ui.Box(connectingLinesBox =>
        {
            mChampionshipConnectingLines =
            [
                .. Enumerable.Range(0, MaxChampionshipsPerClass * MaxChampionshipsPerClass).Select(index =>
                {
                    // All nine drawings lie on top of each other and start hidden. Setup turns on
                    // one at most.
                    connectingLinesBox.Put("Links", out ChampionshipLinkLines classLinks).Fill().Hidden();
                    // The index counts through the right side first. Index 5, for example, gives 5
                    // / 3 + 1 = 2 on the left and 5 % 3 + 1 = 3 on the right, which is _2to3.
                    // Setup uses the same formula to choose the drawing.
                    classLinks.LeftColumnChampionshipCount = index / MaxChampionshipsPerClass + 1;
                    classLinks.RightColumnChampionshipCount = index % MaxChampionshipsPerClass + 1;
                    return classLinks.Node;
                })
            ];
        }, "Links").AlongLeft(16, -16, 64, 96).GetNode(out linksObject);
        // These names follow the order of the index above, so a change to either needs the same
        // change in the other.
        _1to1 = mChampionshipConnectingLines[0];
        _1to2 = mChampionshipConnectingLines[1];
        _1to3 = mChampionshipConnectingLines[2];
        _2to1 = mChampionshipConnectingLines[3];
        _2to2 = mChampionshipConnectingLines[4];
        _2to3 = mChampionshipConnectingLines[5];
        _3to1 = mChampionshipConnectingLines[6];
        _3to2 = mChampionshipConnectingLines[7];
        _3to3 = mChampionshipConnectingLines[8];
        ui.Row(head =>
        {
            head.Put("Class", out classBackground).Size(64, 48);
            head.Icon(out classMedal, "medal", 30);
        }, 12).AlongTop(48);
        ui.Column(list =>
        {
            // The length of this array limits how many championships Setup shows. Further ones of
            // the same class are skipped.
            seriesItemButtons = list.AddMany<SeriesItemButton>(3);
            foreach (var item in seriesItemButtons) new PlacedElement(item.Node).Grow();
        }, 16).Fill(0, 64, 0, 96);
        ui.ClickableBox(out viewUnlocksButton, press =>
        {
            press.Icon("gift", 22, TextColour.Soft).At(16, 29, 22, 22);
            press.Name(out mUnlockConditionLabel).At(52, 16, 190, 22);
            press.Small(out unlocksString).At(52, 42, 200, 18);
        }, ButtonKind.Normal).AlongBottom(80).GetNode(out unlocksPanel);
        viewUnlocksButton.Clicked.AddPermanent(OnViewUnlocks);
    }

    /// <summary>
    /// Expects the championships of the whole tier and an ID that has series data. In the top tier
    /// the list must not be empty, as its first entry is used if the player hasn't joined one.
    /// </summary>
    public void Setup(List<ChampionshipData> championships, Place championship_class, int series_id, bool is_locked,
        bool view_mode)
    {
        mSeriesID = series_id;
        mChampionshipClass = championship_class;
        classBackground.Class = (int)championship_class;
        var progress = Game.instance.player.playerChampionshipData;
        classMedal.Color = MedalPalette.Colour(championship_class);

        var series = Game.instance.seriesManager.GetSeriesData(series_id)!;
        var unlocks = ChampionshipTexts.Unlocks(series.GetNumberOfDriversUnlockedAtClass(championship_class),
            series.GetNumberOfStrategiesUnlockedAtClass(championship_class));
        unlocksString.Text = unlocks;
        // Names the class of this column, because its rewards come after completing it. A locked
        // card names the class before its own instead.
        mUnlockConditionLabel.Text =
            Localisation.Format(Texts.OpensAfterClass, ChampionshipTexts.GetClassLetter(championship_class));
        // Also hides the rewards of classes that the player has already passed. If his highest
        // class is B (1), the panel of column C (2) is hidden because 1 < 2, while those of B and
        // A stay.
        unlocksPanel.SetActive(unlocks.Length > 0
            && !(progress.IsCurrentSeries(series_id) && progress.highestClass < championship_class));

        // Both counts come from the same pass through the list, and together they choose the
        // connecting lines at the end.
        var shownChampionshipCount = 0;
        var championshipsInPreviousClass = 0;
        // In the top tier, shows only the championship for the player's
        // rank or, if he hasn't joined one yet, the first championship.
        var onlyShownChampionship = series.EndGame
            ? championships.Find(championship =>
                progress.HasJoined() && progress.IsCurrentChampionship(championship.ID)) ?? championships[0]
            : null;
        foreach (var championship in championships.Where(championship =>
            onlyShownChampionship == null ? championship.showInSeriesSelect : championship == onlyShownChampionship))
        {
            // The previous class has the next higher number and stands one column to the left. For
            // column B (1), this counts the championships of class C (2). It has to come before
            // the check below, which skips them.
            if (championship.Class == championship_class + 1) championshipsInPreviousClass++;
            if (championship.Class != championship_class || shownChampionshipCount == seriesItemButtons.Length)
                continue;
            seriesItemButtons[shownChampionshipCount].SetActive(true);
            // The index moves on only here, after both calls have used the same button. It ends up
            // as the number of cards shown.
            seriesItemButtons[shownChampionshipCount++].Setup(championship, is_locked, view_mode);
        }
        for (var i = 0; i < seriesItemButtons.Length; i++)
        {
            // Shows the circuits only if the class has a single championship. Otherwise, there is no room for them.
            seriesItemButtons[i].circuitsPanel.SetActive(shownChampionshipCount == 1);
            // Buttons left over from an earlier Setup with more championships have to be hidden
            // again.
            if (i >= shownChampionshipCount) seriesItemButtons[i].SetActive(false);
        }
        // Lines need cards at both ends. The column of the lowest class has no previous class in
        // its tier, so it gets none.
        linksObject.SetActive(shownChampionshipCount > 0 && championshipsInPreviousClass > 0);
        // Turns on the one drawing whose two counts fit and turns off the rest. Two championships
        // before and three here give index 5. If a count is 0 or above three, no drawing fits.
        for (var i = 0; i < mChampionshipConnectingLines.Length; i++)
            mChampionshipConnectingLines[i].SetActive(i / MaxChampionshipsPerClass + 1 == championshipsInPreviousClass
                && i % MaxChampionshipsPerClass + 1 == shownChampionshipCount);
    }

    public void TurnOffLinks() => linksObject.SetActive(false);

    /// <summary>
    /// Reaches hidden buttons too. Each one decides by its own join button whether it takes part,
    /// and remembers this for SetupUnlockedStates.
    /// </summary>
    public void PrepareForUnlock() => Array.ForEach(seriesItemButtons, button => button.PrepareForUnlock());
    public void SetupUnlockedStates() => Array.ForEach(seriesItemButtons, button => button.PlayUnlockedAnimation());

    private void OnViewUnlocks() => UIManager.instance.dialogBoxManager.GetDialog<UnlocksDialogBox>()
        ?.Show(mSeriesID, (int)mChampionshipClass, false);
}

/// <summary>
/// Medals in their metals: gold for class A, silver for B, bronze for C, and black ones for all below.
/// </summary>
public static class MedalPalette
{
    /// <summary>
    /// Ordered by class number, with A at 0, B at 1 and C at 2, because Colour uses the class as
    /// the index.
    /// </summary>
    private static readonly SkiaSharp.SKColor[] MedalColours =
        [Theme.FromHex("F2C14E"), Theme.FromHex("AEB6C8"), Theme.FromHex("C9853F")];

    /// <summary>
    /// The colour of black medals. It isn't darker, because black
    /// medals would then look like medals that aren't won yet.
    /// </summary>
    private static readonly SkiaSharp.SKColor LowestMedalColour = Theme.FromHex("6E6673");

    /// <summary>
    /// The cast turns negative numbers into very large ones, so a single comparison sends values on
    /// both sides of 0 to 2 to the lowest colour instead of outside the array.
    /// </summary>
    public static SkiaSharp.SKColor Colour(Place place) =>
        (uint)place < 3 ? MedalColours[(int)place] : LowestMedalColour;
}

/// <summary>Draws lines from the championships of one class to those of the next class.</summary>
public sealed class ChampionshipLinkLines : Graphic
{
    /// <summary>
    /// Setting a count stores it and repaints, so the lines follow the counts without a further
    /// call.
    /// </summary>
    public int LeftColumnChampionshipCount { get; set => SetAndRepaint(ref field, value); }
    public int RightColumnChampionshipCount { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// The drawing is only decoration and shouldn't take touches from what lies around or below it.
    /// </summary>
    public ChampionshipLinkLines() => CatchesTouches = false;

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        using var linePaint = new SkiaSharp.SKPaint
            { Color = Theme.Bone.Alpha(.4f), StrokeWidth = 3, IsAntialias = true };
        // Joins each championship on the left with each on the right, so 2 and 3 give 6 lines. An
        // end is in the middle of its equal share of the height: at 300, three cards give 50, 150
        // and 250, and two give 75 and 225. With a count of 0 no line is drawn, so nothing is
        // divided by 0.
        for (var from = 0; from < LeftColumnChampionshipCount; from++)
        for (var to = 0; to < RightColumnChampionshipCount; to++)
            canvas.DrawLine(0, (from + .5f) * rect.Height / LeftColumnChampionshipCount,
                rect.Width, (to + .5f) * rect.Height / RightColumnChampionshipCount, linePaint);
    }
}

/// <summary>
/// One championship on the page that shows the whole career. It is drawn like a slot on a starting grid.
/// </summary>
public class SeriesItemButton : UIElement
{
    public Button joinButton;
    public Node openState, noCarState, lockedState, completeState, inProgressState;
    public Node[] joinObjects;
    public UIChampionship openChampionship, lockedChampionship;
    public Label noCarLabel;
    public CircuitOutlineGraphic[] circuits;
    public Node circuitsPanel;
    private Label mUnlockInfo = null!;
    private const int FirstTopTierChampionshipID = 64;
    /// <summary>
    /// Null before Setup and after the card was deactivated. A click on the join button is ignored
    /// then.
    /// </summary>
    private ChampionshipData? mChampionship;
    /// <summary>
    /// The first flag is the real state from Setup. The second is true only between
    /// PrepareForUnlock and PlayUnlockedAnimation, when a card that can be joined merely looks
    /// locked.
    /// </summary>
    private bool mIsLocked, mIsWaitingForUnlockAnimation;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<EmptyStartingGridSlot>("Slot", out _).Fill();
        // A single object serves as the open and the locked championship, so one Setup call fills
        // both.
        var card = openChampionship = lockedChampionship = ui.Node.Add<UIChampionship>();
        card.unlockedAnimator = ui.Node.Add<Animator>();
        // Fades the card in while it slides 24 to the left into its place. At t = .5, for example,
        // its opacity is .65 and it is still 12 to the right.
        card.unlockedAnimator.Add("SeriesItemReveal", Motion.FromFrames(14, Ease.OutCubic,
            (node, t) =>
            {
                node.Rect.Opacity = .3f + .7f * t;
                node.Rect.Shift = new(24 * (1 - t), 0);
            }));
        ui.ChampionshipLogo(out card.championshipLogo).Right(14, 16, 52, 52);
        ui.Heading(out card.championshipName).AlongTop(26, 18, 22, 72).ShrinkToFit(16);
        ui.TextLine(out card.carCategory).AlongTop(23, 46, 22, 72);
        ui.Column(open =>
        {
            open.Row(row =>
            {
                row.Small(Texts.FirstPlace).Grow();
                row.Text(out card.firstPlaceReward, "", TextStyles.NameSmall);
            }).Height(22);
            open.Row(row =>
            {
                row.Small(Texts.EntryFee).Grow();
                row.Text(out card.raceFee, "", TextStyles.NameSmall);
            }).Height(22);
            open.Row(row =>
            {
                row.Small(Texts.Calendar).Grow();
                row.Text(out card.numberOfRaces, "", TextStyles.NameSmall);
            }).Height(22);
        }, 2).AlongTop(72, 80, 22, 16).GetNode(out openState);
        ui.Grid(grid =>
        {
            // Room for six circuits. Setup hides those without a race, and leaves out races after
            // the sixth.
            circuits = new CircuitOutlineGraphic[6];
            for (var i = 0; i < circuits.Length; i++) grid.Put("Circuit", out circuits[i]);
        }, 64, 60, 3, 8, true).Fill(26, 172, 16, 84).GetNode(out circuitsPanel);
        ui.Column(progress =>
        {
            progress.Row(row =>
            {
                row.Text(out _, Texts.YouRaceHere, TextStyles.NameSmall, TextColour.Good).Grow();
                row.Small(out card.requiredPoints);
            }).Height(20);
            progress.Bar(out card.pointsSlider, 8);
        }, 6).AlongBottom(36, 18, 22, 16).GetNode(out inProgressState);
        // Shares its place with the row for locked championships. Setup can't show both: a
        // completed one needs results, which keep it open, and it is not in the class that the
        // player is racing in now.
        ui.Row(row =>
        {
            row.Icon("check", 18, TextColour.Good);
            row.Text(out _, Texts.Completed, TextStyles.NameSmall, TextColour.Good).Grow();
        }).AlongBottom(24, 20, 22, 16).GetNode(out completeState);
        ui.Row(row =>
        {
            row.Icon("lock", 16, TextColour.Faint);
            row.Text(out mUnlockInfo, "", TextStyles.NameSmall, TextColour.Soft).Grow();
        }).AlongBottom(24, 20, 22, 16).GetNode(out lockedState);
        // Starts 72 above the bottom, because the join button reaches up to 14 + 48 = 62 and both
        // can be visible at once.
        ui.Text(out noCarLabel, "", TextStyles.NameSmall, TextColour.Bad).AlongBottom(18, 72, 22, 16)
            .GetNode(out noCarState);
        ui.MainButton(out joinButton, Texts.Join).AlongBottom(48, 14, 20, 8).GetNode(out var joinButtonNode);
        joinObjects = [joinButtonNode];
        joinButton.Clicked.AddPermanent(OnJoinSeriesButton);
    }

    protected override void OnDeactivate() => mChampionship = null;

    public void Setup(ChampionshipData inChampionship, bool locked, bool view_mode)
    {
        mChampionship = inChampionship;
        openChampionship.Setup(inChampionship);
        var results = ChampionshipProgress.GetChampionshipResultsList(inChampionship);
        var current = ChampionshipProgress.currentChampionship;
        // Existing results keep a championship open, even if its class counts as locked.
        var open = results != null || !locked;
        // A smaller number is a higher class, so a player in B (1) has completed C (2). After a
        // promotion this is true for every card, which is why it is checked below only together
        // with results.
        var isCompleted = ChampionshipProgress.wasPromoted || (current != null && current.Class < inChampionship.Class);
        // After a promotion, the championship just won no longer counts as the current one, so its
        // card can show it as completed.
        var isCurrentChampionship = ChampionshipProgress.HasJoined()
            && ChampionshipProgress.IsCurrentChampionship(inChampionship.ID) && !ChampionshipProgress.wasPromoted;

        // A player who has joined a championship can't join another one of the same class.
        mIsLocked = !open
            || (current != null && ChampionshipProgress.HasJoined() && current.Class == inChampionship.Class
                && current.ID != inChampionship.ID && !ChampionshipProgress.wasPromoted);
        // Only a filter with exactly one vehicle can make a car count as missing. With no filter
        // or several vehicles, the card doesn't stop the player from joining.
        var carFilter = ChampionshipTexts.Filter(inChampionship);
        var isCarMissing = carFilter is { vehiclesIDs.Length: 1 }
            && !InventoryManager.IsVehicleOwned(carFilter.vehiclesIDs[0]);
        noCarState.SetActive(!mIsLocked && isCarMissing);
        if (isCarMissing)
            noCarLabel.Text = Localisation.Format(Texts.CarMissing,
                Localisation.GetTextOrKey(ChampionshipTexts.GetCarTypeLocID(inChampionship)));

        for (var i = 0; i < circuits.Length; i++)
        {
            // Gives null after the last race, which hides the remaining circuits.
            var race = inChampionship.Races.ElementAtOrDefault(i);
            circuits[i].SetActive(race != null);
            if (race != null)
                circuits[i].Outline =
                    CircuitDetailsLookup.GetOutline(
                        Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout));
            circuits[i].Locked = mIsLocked;
        }
        // Shows no progress in the first championship of the top tier,
        // because every player starts there and nobody can complete it.
        var shouldShowProgress = inChampionship.ID != FirstTopTierChampionshipID;
        completeState.SetActive(shouldShowProgress && results != null && isCompleted);
        inProgressState.SetActive(shouldShowProgress && isCurrentChampionship);
        // Joining is offered only for an open championship, outside view mode, that the player
        // neither races in nor has completed. PrepareForUnlock later reads this result from the
        // button.
        GameUtility.SetActive(joinObjects,
            !mIsLocked && !view_mode && !isCurrentChampionship && !(results != null && isCompleted));
        // Disables the button to join while the player waits for a race of his previous championship. Otherwise,
        // this race would be listed among the results of the new championship, although it brings no points there.
        joinButton.Interactable = !isCarMissing && Game.instance.raceQueueManager.queuedMode != GameModes.Championship;
        lockedState.SetActive(mIsLocked);
        // Says which class the player has to complete first. For the
        // lowest class of a tier, this is class A of the previous tier.
        var isLowestClass = ChampionshipProgress.currentSeries?.LowestClass == inChampionship.Class;
        // For example, if C is the lowest class of the tier, a card in B names C (1 + 1 = 2), and
        // a card in C names A.
        mUnlockInfo.Text = Localisation.Format(Texts.OpensAfterClass,
            ChampionshipTexts.GetClassLetter(isLowestClass ? Place.A : inChampionship.Class + 1));
        Node.SetGraphicsAlpha(mIsLocked ? .62f : 1);
    }

    /// <summary>Shows the championship as locked for a moment, so that the player sees it being unlocked.</summary>
    public void PrepareForUnlock()
    {
        // Must run after Setup, which has just decided whether the join button is shown. Cards
        // that can't be joined are left as they are.
        mIsWaitingForUnlockAnimation = joinObjects[0].IsSelfActive;
        if (!mIsWaitingForUnlockAnimation) return;
        GameUtility.SetActive(joinObjects, false);
        lockedState.SetActive(true);
        // Leaves out the text on how to unlock the championship, because the player has already done this.
        mUnlockInfo.Text = "";
        Node.SetGraphicsAlpha(.62f);
    }

    public void PlayUnlockedAnimation()
    {
        // Called for every card of the column, including those that weren't prepared. Without this
        // check, it would show a join button on locked or completed cards.
        if (!mIsWaitingForUnlockAnimation) return;
        mIsWaitingForUnlockAnimation = false;
        GameUtility.SetActive(joinObjects, true);
        lockedState.SetActive(false);
        Node.SetGraphicsAlpha(1);
        openChampionship.PlayRevealAnimation();
    }

    public void OnJoinSeriesButton()
    {
        // Checks the real lock from Setup, not how the card looks at the moment.
        if (mIsLocked || mChampionship is not { } championship) return;
        // The tutorial joins without asking, and OnJoined then opens the next page. Otherwise, the
        // player gets a dialog first, a different one if his current tier is the top one.
        if (Game.instance.tutorialManager.isRingFenceMode)
        {
            ChampionshipProgress.JoinChampionship(championship, OnJoined);
            return;
        }
        var dialogManager = UIManager.instance.dialogBoxManager;
        if (ChampionshipProgress.currentSeries is { EndGame: true })
            dialogManager.GetDialog<WelcomeToEndgameDialogBox>()?.Show(championship);
        else
            dialogManager.GetDialog<ConfirmChampionshipDialogBox>()?.Show(championship, true);
    }

    public static void OnJoined() => UIManager.instance.ChangeScreen(UIScreenType.LeagueIntroScreen);
}

/// <summary>
/// The pattern in HasJoined is also false if there is no data yet, so callers don't need a null
/// check of their own for it.
/// </summary>
internal static class PlayerChampionshipExtensions
{
    /// <summary>
    /// Whether the player has joined a championship of his current tier. Until then, he can't race in it.
    /// </summary>
    public static bool HasJoined(this PlayerChampionship progress) => progress.data is { HasJoinedSeries: true };
}
