/*
 * Celebrates a completed championship class with a row of medals, the next class or tier, the
 * bonus and the new unlocks. OnEnter disables the continue button, fills the page from the
 * player's championship progress and then plays the Reveal timeline. Its events reach the listener
 * component, which looks up the current screen and has it first reveal the new medal and later
 * enable the button. The reveal uses the medal index and count that were stored while the table
 * was filled, so filling must come before playing. Each medal entry keeps its own colour and
 * animator for that moment.
 */
using Career;
using Place = Career.ChampionshipData.ChampionshipClass;

/// <summary>
/// Shows the medal for a class that the player has completed, what
/// he has won with it, and whether the next tier is unlocked.
/// </summary>
public class ChampionshipPromotionScreen : UIScreen
{
    /// <summary>
    /// The two fractions are points on the celebration's length: the medal appears after 2.4 × 0.5
    /// = 1.2 seconds, and the button is enabled after 2.4 × 0.85 = 2.04 seconds.
    /// </summary>
    private const float CelebrationSeconds = 2.4f, MedalAppearsAtFraction = .5f, ContinueEnabledAtFraction = .85f;

    public UIChampionship championship;
    public UISeries tier;
    public Label numMedalsCollected, unlocksString, newChampionshipLabel, lockedNextTier, unlockedNextTier;
    public MedalEntry[] medals;
    public Node unlocksPanel;
    public Node[] lockedObject, unlockedObject;
    public Button viewUnlocksButton, onButton;
    private Animator mCelebrationAnimator = null!;
    private ResultBackground mBackground = null!;
    /// <summary>
    /// mMedalIndex is a position in medals, not a class value. With LowestClass 3 and current class
    /// 1 it is 2, because the entries run from the lowest class upwards.
    /// </summary>
    private int mMedalIndex, mNumberCompleted, mNumberOfMedals;
    private readonly GameReviewPrompt mReviewManager = new();
    /// <summary>
    /// Set in OnStart and read by both OnEnter and OnExit, so that showing the player's car and
    /// disabling its rendering stay paired.
    /// </summary>
    private bool mIsCarIn3D;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    /// <summary>
    /// The tier in which the player has just completed a class. After the last class of a tier, this
    /// is the previous tier, because the player has already been promoted to the next one.
    /// </summary>
    private static int CelebratedSeriesID => ChampionshipProgress.currentSeriesID
        - (ChampionshipProgress.wasPromoted && !ChampionshipProgress.HasJoined() ? 1 : 0);

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.AddMainResultNumber(out newChampionshipLabel);
        mBackground = page.Ui.Node.GetFirstBelow<ResultBackground>()!;
        // Both elements must exist before the rows below are built, because those rows store their
        // labels in fields of championship and tier. This class doesn't write most of these labels
        // itself; it leaves that to the Setup methods of the two elements.
        championship = page.Ui.Node.Add<UIChampionship>();
        tier = page.Ui.Node.Add<UISeries>();
        page.Ui.Text(out _, Texts.PromotedTitle, TextStyles.HugeName).BottomLeft(24, 184, 520, 84).ShrinkToFit(56);
        page.Ui.Heading(out championship.championshipName).BottomLeft(24, 152, 520, 26);
        // Assigned in the row's callback and read in the later callback that fills unlockedObject.
        // It needs a starting value, since the compiler doesn't count an assignment made inside
        // another lambda.
        Node completedLabel = null!;
        page.Ui.Row(done =>
        {
            done.Text(out _, Texts.Completed, TextStyles.NameSmall, TextColour.Good).GetNode(out completedLabel);
            done.TextLine(out tier.seriesName, "", TextColour.Bone);
        }).BottomLeft(24, 124, 520, 23);

        page.LayoutEarningsList(earningsList =>
        {
            earningsList.Row(head =>
            {
                head.Heading(out tier.seriesDescription).Grow();
                head.Name(out numMedalsCollected, "", TextColour.Soft);
            }).Height(40);
            earningsList.Space(16);
            earningsList.Row(row =>
            {
                row.Box(whole =>
                {
                    whole.Put("Trophy", out tier.trophy).Fill(0, 0, 0, 76);
                    whole.Text(out tier.seriesNumber, "", TextStyles.Title, alignment: Align.Centre)
                        .AlongBottom(42, 20);
                }).Width(150).On(Surface.SunkenArea);
                // Four entries are the most that the table can show. SetupMedalTable hides those
                // that a tier doesn't need, so a tier with three classes leaves the last one
                // inactive.
                medals = row.AddMany<MedalEntry>(4);
                foreach (var medal in medals) new PlacedElement(medal.Node).Grow();
            }, 16, hasFullHeightChildren: true).Grow();
        });
        // Lists first what the player has won, and last what is still locked.
        page.LayoutChampionshipProgressPanel(progress => progress.Column(rewards =>
        {
            rewards.Row(row =>
            {
                row.Icon("check", 30, TextColour.Good);
                row.Heading(out unlockedNextTier).Grow();
            }, 16).Height(56).GetNode(out var unlockedRow);
            rewards.Row(row =>
            {
                row.Icon("cash", 30, TextColour.Soft);
                row.Heading(Texts.PromotionBonus).Grow();
                row.Heading(out championship.promotionBonus);
            }, 16).Height(56);
            rewards.Row(row =>
            {
                row.Icon("gift", 30, TextColour.Soft);
                row.Column(texts =>
                {
                    texts.Heading(Texts.NewCards);
                    texts.TextLine(out unlocksString);
                }, 0).Grow();
                row.Button(out viewUnlocksButton, Texts.ViewNewCards);
            }, 16).Height(72).GetNode(out unlocksPanel);
            rewards.Row(row =>
            {
                row.Icon("lock", 30, TextColour.Faint);
                row.Name(out lockedNextTier, "", TextColour.Soft).Grow();
            }, 16).Height(56).GetNode(out var ahead);
            // SetupTiers switches these two groups in opposite directions, so one is visible while
            // the other is hidden. The "completed" label near the title belongs to the unlocked
            // group, and therefore appears together with the row for the unlocked tier.
            lockedObject = [ahead];
            unlockedObject = [unlockedRow, completedLabel];
        }, 0).Fill(24, 12, 24, 12));
        page.MainButton(out onButton, Texts.Continue);
        var events = new Node("Celebration", page.Ui.Node).Add<ChampionshipPromotionScreenAnimationEventListener>();
        mCelebrationAnimator = events.Node.Add<Animator>();
        // The motion itself draws nothing. It merely gives the timeline its length, on which the
        // two events below are placed.
        mCelebrationAnimator.Add("Reveal", new Motion(CelebrationSeconds, static (_, _) => { }));
        // The second event is also requested for an interrupted timeline, because OnEnter has
        // disabled the button and this event is what enables it again.
        mCelebrationAnimator.At("Reveal", MedalAppearsAtFraction, events.OnShowMedal)
            .At("Reveal", ContinueEnabledAtFraction, events.OnEnableContinue, isCalledWhenInterrupted: true);
    });

    public override void OnStart()
    {
        base.OnStart();
        viewUnlocksButton.Clicked.Add(OnViewUnlockedButton);
        onButton.Clicked.Add(() => OnContinueButton());

        // If this machine shows cars in 3D, the player's car is behind the page instead of the drawn sky.
        mIsCarIn3D = CarShowcase.IsLive;
        if (!mIsCarIn3D) return;
        backgroundType = UIBackground.Type.Scene;
        mBackground.Enabled = false; // hides the drawn sky, but not its confetti
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Must come before the timeline is played, whose later event makes the button usable
        // again.
        onButton.Interactable = false;
        mBackground.Team = UICharacterPortraitBody.GetPlayersLogo();
        if (mIsCarIn3D) CarRenderManager.instance.ShowPlayersCar();
        championship.Setup(ChampionshipProgress.currentChampionship);
        SetupMedalTable();
        mCelebrationAnimator.Play("Reveal");
        Run(mReviewManager.RequestReview());
    }

    public override void OnExit()
    {
        if (mIsCarIn3D) CarRenderManager.instance.Disable();
        base.OnExit();
    }

    public void SetupMedalTable()
    {
        // Without a series or a current championship, the method leaves the medals, the count and
        // the tier texts as they are.
        if (Game.instance.seriesManager.GetSeriesData(CelebratedSeriesID) is not { } series
            || ChampionshipProgress.currentChampionship is not { } current)
            return;
        tier.Setup(series);
        // Classes are numbered from LowestClass down to 0, hence the added one: LowestClass 3
        // gives 4 medals.
        mNumberOfMedals = (int)series.LowestClass + 1;
        mNumberCompleted = 0;
        for (var i = 0; i < medals.Length; i++)
        {
            var place = series.LowestClass - i;
            medals[i].SetActive(place >= 0);
            if (place < 0) continue;
            if (place == current.Class) mMedalIndex = i;
            // After a promotion the current class is left out here, so that its medal is still
            // dark when ShowMedal reveals it. With LowestClass 3, current class 1 and wasPromoted
            // set, places 3 and 2 are earned, place 1 waits for the reveal and place 0 stays dark,
            // so the count starts at 2 of 4. Without a promotion, place 1 counts as earned at
            // once.
            var isMedalEarned = place >= current.Class + (ChampionshipProgress.wasPromoted ? 1 : 0);
            if (isMedalEarned) mNumberCompleted++;
            medals[i].Setup(place, isMedalEarned);
        }
        ShowMedalCount();
        SetupTiers(CelebratedSeriesID, !ChampionshipProgress.HasJoined());
        SetupUnlocks(series, current.Class);
        // Shows what comes next. A lower class value is a better class, so class 2 leads to the
        // letter of class 1. After class A there is no better class in the tier, and the number of
        // the next tier is shown instead: series ID 1 gives 3.
        newChampionshipLabel.Text = current.Class > Place.A
            ? ChampionshipTexts.GetClassLetter(current.Class - 1)
            : $"{CelebratedSeriesID + 2}";
    }

    private void ShowMedalCount() =>
        numMedalsCollected.SetLocalisedText(Texts.MedalsWon, mNumberCompleted, mNumberOfMedals);

    /// <summary>
    /// Tier numbers in texts start at 1 while series IDs start at 0, so the tier after series_id is
    /// series_id + 2. The caller derives series_promotion from HasJoined alone, not from
    /// wasPromoted.
    /// </summary>
    public void SetupTiers(int series_id, bool series_promotion)
    {
        GameUtility.SetActive(lockedObject, !series_promotion);
        GameUtility.SetActive(unlockedObject, series_promotion);
        (series_promotion ? unlockedNextTier : lockedNextTier).SetLocalisedText(
            series_promotion ? Texts.TierUnlocked : Texts.TierLocked, series_id + 2);
    }

    private void SetupUnlocks(SeriesData series, Place championship_class)
    {
        unlocksString.Text = ChampionshipTexts.Unlocks(series.GetNumberOfDriversUnlockedAtClass(championship_class),
            series.GetNumberOfStrategiesUnlockedAtClass(championship_class));
        // An empty text means that there is nothing to list, so the whole row disappears,
        // including its button for viewing the cards.
        unlocksPanel.SetActive(unlocksString.Text.Length > 0);
    }

    /// <summary>
    /// Called by the timeline, and relies on the index and counts from SetupMedalTable. The minimum
    /// keeps the count within the tier's total: 2 of 4 becomes 3 of 4, but 4 of 4 stays as it is.
    /// </summary>
    public void ShowMedal()
    {
        medals[mMedalIndex].ShowMedal();
        mNumberCompleted = Math.Min(mNumberCompleted + 1, mNumberOfMedals);
        ShowMedalCount();
    }

    public void EnableContinueButton() => onButton.Interactable = true;

    public void OnViewUnlockedButton()
    {
        // Uses the celebrated series rather than the current one, so that the dialog matches the
        // tier and class from which SetupUnlocks made its text.
        if (ChampionshipProgress.currentChampionship is { } current)
            UIManager.instance.dialogBoxManager.GetDialog<UnlocksDialogBox>()
                ?.Show(CelebratedSeriesID, (int)current.Class, false);
    }

    /// <summary>
    /// If the player may be asked for a review, the first press asks him, and the next one leaves the page.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (!mReviewManager.TryToAskForReview()) UIManager.instance.ChangeScreen(UIScreenType.SeriesSelectScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>Called by the celebration's animation when the medal appears, and when the player can continue.</summary>
public class ChampionshipPromotionScreenAnimationEventListener : Component
{
    /// <summary>
    /// Looked up anew for each event. If another screen is current by then, the cast gives null and
    /// the event does nothing.
    /// </summary>
    private static ChampionshipPromotionScreen? PromotionScreen =>
        UIManager.instance.currentScreen as ChampionshipPromotionScreen;

    public void OnShowMedal() => PromotionScreen?.ShowMedal();
    public void OnEnableContinue() => PromotionScreen?.EnableContinueButton();
}

/// <summary>The medal of one class; dark until it is won.</summary>
public class MedalEntry : UIElement
{
    /// <summary>
    /// Each name serves both as the animation's name and as the trigger that starts it, so the two
    /// uses must stay the same.
    /// </summary>
    private const string NewMedal = "New", HasMedal = "Added";

    public Animator animator;
    public ChampionshipClassBadge classBackground;
    public Icon classMedal;
    private SkiaSharp.SKColor mMedalColour;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Box(frame => frame.Icon(out classMedal, "medal", 112).Fill()).Fill(0, 20, 0, 76).GetNode(out var medal);
        // The animator sits on the medal's box, not on the whole entry, so the class badge below
        // keeps its size while the medal grows from 0.4 to 1.
        animator = medal.Add<Animator>();
        animator.Add(NewMedal,
            Motion.FromFrames(12, Ease.OutBack, (node, t) => node.Rect.Scale = new(.4f + .6f * t, .4f + .6f * t)));
        animator.Add(HasMedal, Motion.FromFrames(1, Ease.Linear, (node, _) => node.Rect.Scale = new(1, 1)));
        ui.Box(footer => footer.Put("Class", out classBackground).Centre(58, 42)).AlongBottom(42, 20);
    }

    public void Setup(Place championship_class, bool is_on)
    {
        classBackground.Class = (int)championship_class;
        // Stored even when the medal is dark, because ShowMedal needs the colour later without
        // being told the class again.
        mMedalColour = MedalPalette.Colour(championship_class);
        classMedal.Color = is_on ? mMedalColour : Theme.NeutralBackgroundColour;
        if (is_on) animator.SetTrigger(HasMedal);
    }

    protected override void OnDeactivate()
    {
        // Clears both triggers, so that one still pending doesn't start an animation when the
        // entry becomes active again.
        animator.ResetTrigger(NewMedal);
        animator.ResetTrigger(HasMedal);
    }

    public void ShowMedal()
    {
        classMedal.Color = mMedalColour;
        animator.SetTrigger(NewMedal);
    }
}
