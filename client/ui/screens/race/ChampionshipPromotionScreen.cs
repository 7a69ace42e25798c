using Career;
using Place = Career.ChampionshipData.ChampionshipClass;

/// <summary>Shows the medal for a class that the player has completed, what he has won with it, and whether the next tier is unlocked.</summary>
public class ChampionshipPromotionScreen : UIScreen
{
    private const float Celebration = 2.4f, MedalAfter = .5f, ContinueAfter = .85f;

    public UIChampionship championship;
    public UISeries tier;
    public Label numMedalsCollected, unlocksString, newPlace, lockedNextTier, unlockedNextTier;
    public MedalEntry[] medals;
    public Node unlocksPanel;
    public Node[] lockedObject, unlockedObject;
    public Button viewUnlocksButton, onButton;
    private Animator mCelebration = null!;
    private ResultSky mSky = null!;
    private int mMedalIndex, mNumberCompleted, mNumberOfMedals;
    private readonly ReviewManager mReviewManager = new();
    private bool mStudio;

    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;

    /// <summary>The tier that is celebrated. After its last class, the player's current tier is already the next one.</summary>
    private static int ShownSeries => CareerProgress.currentSeriesID - (CareerProgress.wasPromoted && !CareerProgress.HasJoined() ? 1 : 0);

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Numeral(out newPlace);
        mSky = page.Ui.Node.FirstBelow<ResultSky>()!;
        championship = page.Ui.Node.Add<UIChampionship>();
        tier = page.Ui.Node.Add<UISeries>();
        page.Ui.Text(out _, Texts.PromotedTitle, TextStyles.Board).BottomLeft(24, 184, 520, 84).ShrinkToFit(56);
        page.Ui.Heading(out championship.championshipName).BottomLeft(24, 152, 520, 26);
        Node completed = null!;
        page.Ui.Row(done =>
        {
            done.Text(out _, Texts.Completed, TextStyles.NameS, TextColour.Good).As(out completed);
            done.TextLine(out tier.seriesName, "", TextColour.Bone);
        }).BottomLeft(24, 124, 520, 23);

        page.Ledger(ledger =>
        {
            ledger.Row(head =>
            {
                head.Heading(out tier.seriesDescription).Grow();
                head.Name(out numMedalsCollected, "", TextColour.Soft);
            }).Tall(40);
            ledger.Space(16);
            ledger.Row(row =>
            {
                row.Box(whole =>
                {
                    whole.Put("Trophy", out tier.trophy).Fill(0, 0, 0, 76);
                    whole.Text(out tier.seriesNumber, "", TextStyles.Title, align: Align.Centre).AlongBottom(42, 20);
                }).Wide(150).On(Surface.Well);
                medals = row.Many<MedalEntry>(4);
                foreach (var medal in medals) new Placed(medal.Node).Grow();
            }, 16, stretch: true).Grow();
        });
        // Lists first what the player has won, and last what is still locked.
        page.Progress(progress => progress.Column(won =>
        {
            won.Row(row =>
            {
                row.Icon("check", 30, TextColour.Good);
                row.Heading(out unlockedNextTier).Grow();
            }, 16).Tall(56).As(out var opened);
            won.Row(row =>
            {
                row.Icon("cash", 30, TextColour.Soft);
                row.Heading(Texts.PromotionBonus).Grow();
                row.Heading(out championship.promotionBonus);
            }, 16).Tall(56);
            won.Row(row =>
            {
                row.Icon("gift", 30, TextColour.Soft);
                row.Column(words =>
                {
                    words.Heading(Texts.NewCards);
                    words.TextLine(out unlocksString);
                }, 0).Grow();
                row.Button(out viewUnlocksButton, Texts.ViewNewCards);
            }, 16).Tall(72).As(out unlocksPanel);
            won.Row(row =>
            {
                row.Icon("lock", 30, TextColour.Faint);
                row.Name(out lockedNextTier, "", TextColour.Soft).Grow();
            }, 16).Tall(56).As(out var ahead);
            (lockedObject, unlockedObject) = ([ahead], [opened, completed]);
        }, 0).Fill(24, 12, 24, 12));
        page.Main(out onButton, Texts.Continue);
        var events = new Node("Celebration", page.Ui.Node).Add<ChampionshipPromotionScreenAnimationEventListener>();
        mCelebration = events.Node.Add<Animator>();
        mCelebration.Add("Reveal", new Motion(Celebration, static (_, _) => { }));
        mCelebration.At("Reveal", MedalAfter, events.OnShowMedal).At("Reveal", ContinueAfter, events.OnEnableContinue, always: true);
    });

    public override void OnStart()
    {
        base.OnStart();
        viewUnlocksButton.Clicked.Add(OnViewUnlockedButton);
        onButton.Clicked.Add(() => OnContinueButton());

        // If this machine shows cars in 3D, the player's car is behind the page instead of the drawn sky.
        mStudio = CarStage.IsLive;
        if (!mStudio) return;
        backgroundType = UIBackground.Type.Scene;
        mSky.Enabled = false;    // its confetti keeps falling
    }

    public override void OnEnter()
    {
        base.OnEnter();
        onButton.Interactable = false;
        mSky.Team = UICharacterPortraitBody.PlayersLogo();
        if (mStudio) CarRenderManager.instance.ShowPlayersCar();
        championship.Setup(CareerProgress.currentChampionship);
        SetupMedalTable();
        mCelebration.Play("Reveal");
        Run(mReviewManager.RequestReview());
    }

    public override void OnExit()
    {
        if (mStudio) CarRenderManager.instance.Disable();
        base.OnExit();
    }

    public void SetupMedalTable()
    {
        if (Game.instance.seriesManager.GetSeriesData(ShownSeries) is not { } series || CareerProgress.currentChampionship is not { } current) return;
        tier.Setup(series);
        mNumberOfMedals = (int)series.LowestClass + 1;
        mNumberCompleted = 0;
        for (var i = 0; i < medals.Length; i++)
        {
            var place = series.LowestClass - i;
            medals[i].SetActive(place >= 0);
            if (place < 0) continue;
            if (place == current.Class) mMedalIndex = i;
            var earned = place >= current.Class + (CareerProgress.wasPromoted ? 1 : 0);
            if (earned) mNumberCompleted++;
            medals[i].Setup(place, earned);
        }
        ShowCount();
        SetupTiers(ShownSeries, !CareerProgress.HasJoined());
        SetupUnlocks(series, current.Class);
        newPlace.Text = current.Class > Place.A ? ChampionshipLooks.Letter(current.Class - 1) : $"{ShownSeries + 2}";
    }

    private void ShowCount() => numMedalsCollected.SetLocalisedText(Texts.MedalsWon, mNumberCompleted, mNumberOfMedals);

    public void SetupTiers(int series_id, bool series_promotion)
    {
        GameUtility.SetActive(lockedObject, !series_promotion);
        GameUtility.SetActive(unlockedObject, series_promotion);
        (series_promotion ? unlockedNextTier : lockedNextTier).SetLocalisedText(series_promotion ? Texts.TierUnlocked : Texts.TierLocked, series_id + 2);
    }

    private void SetupUnlocks(SeriesData series, Place championship_class)
    {
        unlocksString.Text = ChampionshipLooks.Unlocks(series.GetNumberOfDriversUnlockedAtClass(championship_class), series.GetNumberOfStrategiesUnlockedAtClass(championship_class));
        unlocksPanel.SetActive(unlocksString.Text.Length > 0);
    }

    public void ShowMedal()
    {
        medals[mMedalIndex].ShowMedal();
        mNumberCompleted = Math.Min(mNumberCompleted + 1, mNumberOfMedals);
        ShowCount();
    }

    public void EnableContinueButton() => onButton.Interactable = true;

    public void OnViewUnlockedButton()
    {
        if (CareerProgress.currentChampionship is { } current) UIManager.instance.dialogBoxManager.GetDialog<UnlocksDialogBox>()?.Show(ShownSeries, (int)current.Class, false);
    }

    /// <summary>If the player may be asked for a review, the first press asks him, and the next one leaves the page.</summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (!mReviewManager.TryToAsk()) UIManager.instance.ChangeScreen(UIScreenType.SeriesSelectScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>Called by the celebration's animation when the medal appears, and when the player can continue.</summary>
public class ChampionshipPromotionScreenAnimationEventListener : Component
{
    private static ChampionshipPromotionScreen? Screen => UIManager.instance.currentScreen as ChampionshipPromotionScreen;

    public void OnShowMedal() => Screen?.ShowMedal();
    public void OnEnableContinue() => Screen?.EnableContinueButton();
}

/// <summary>The medal of one class; dark until it is won.</summary>
public class MedalEntry : UIElement
{
    private const string NewMedal = "New", HasMedal = "Added";

    public Animator animator;
    public ClassBadge classBackground;
    public Icon classMedal;
    private SkiaSharp.SKColor _metal;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Well;
        ui.Box(frame => frame.Icon(out classMedal, "medal", 112).Fill()).Fill(0, 20, 0, 76).As(out var medal);
        animator = medal.Add<Animator>();
        animator.Add(NewMedal, Motion.Frames(12, Ease.OutBack, (node, t) => node.Rect.Scale = new(.4f + .6f * t, .4f + .6f * t)));
        animator.Add(HasMedal, Motion.Frames(1, Ease.Linear, (node, _) => node.Rect.Scale = new(1, 1)));
        ui.Box(footer => footer.Put("Class", out classBackground).Centre(58, 42)).AlongBottom(42, 20);
    }

    public void Setup(Place championship_class, bool is_on)
    {
        classBackground.Class = (int)championship_class;
        _metal = Medals.Colour(championship_class);
        classMedal.Color = is_on ? _metal : Theme.Dark4;
        if (is_on) animator.SetTrigger(HasMedal);
    }

    protected override void OnDeactivate()
    {
        animator.ResetTrigger(NewMedal);
        animator.ResetTrigger(HasMedal);
    }

    public void ShowMedal()
    {
        classMedal.Color = _metal;
        animator.SetTrigger(NewMedal);
    }
}
