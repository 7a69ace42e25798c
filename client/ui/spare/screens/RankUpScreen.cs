/*
 * Plays back a finished race's result as a timed sequence, then moves the player on.
 * RankUpScreen.OnEnter fills the widgets through Setup and starts at State.Intro; from then on
 * OnUpdate compares Clock.Time with mNextStateTime, and AdvanceState moves to the next state, runs
 * its effect and restarts the timer. The experience and points effects are coroutines that step an
 * AnimatedFloat once a frame. Setup has to run before those states, because it stores the starting
 * values and mBeatPreviousBest. The continue button leads to ContinueImpl, either directly or
 * after the posts about new traits have been closed.
 */
using Career;

/// <summary>One driver's result in a race: his place, and the experience that he has gained.</summary>
public class UIRankUpDriver : UIElement
{
    public UIDriver driverWidget;
    public Label driverPositionLabel, level, currentXP, targetXP, xpGainedLabel;
    public ValueBar xpSlider;
    public Node[] levelUpObjects;
    public Node traitsObject;
    public UITempTraitModifiedWidget[] traits;
    /// <summary>
    /// The experience now on show, rounded, and the amount needed for the next level. ShowXP
    /// overwrites mXP on each call, so DoXP starts from whatever the player last saw.
    /// </summary>
    private int mXP, mTargetXP;
    private readonly AnimatedFloat mXPLerp = new();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 130;
        driverWidget = ui.Node.Add<UIDriver>();
        ui.Put("Head", out driverWidget.head).AlongLeft(108, 0, 0, 38);
        ui.Row(row =>
        {
            row.Heading(out driverWidget.lastName).Grow();
            row.Text(out driverPositionLabel, "", TextStyles.Clock);
        }).AlongTop(40, 8, 124, 18);
        driverWidget.lastName.IsPlainText = true;
        ui.Row(row =>
        {
            row.Small(out level, "", TextColour.Bone).Grow();
            row.Text(out _, Texts.LevelUp, TextStyles.NameSmall, TextColour.Good).GetNode(out var ready);
            row.Text(out xpGainedLabel, "", TextStyles.NameSmall);
            row.Small(out currentXP, "", TextColour.Bone);
            row.Small(out targetXP, "", TextColour.Bone);
            levelUpObjects = [ready];
        }).AlongTop(20, 50, 124, 18);
        ui.Bar(out xpSlider, 7).AlongTop(7, 76, 124, 18);
        ui.Row(row => traits = row.AddMany<UITempTraitModifiedWidget>(4)).AlongBottom(32, 0, 124, 18)
            .GetNode(out traitsObject);
    }

    /// <summary>
    /// Fills the row with the state before the race's experience is added; DoXP later counts up
    /// from there. inCarID picks which of the two places is shown: 0 takes D1P, any other value
    /// D2P. If inRewards is null, the places come from the standings instead.
    /// </summary>
    public void Setup(DriverInventoryItem driver, RewardsResult? inRewards, int inCarID)
    {
        driverWidget?.Setup(driver);
        var rewards = inRewards ?? CreateRewardsFromStandings();
        driverPositionLabel.Text = GameUtility.OrdinalString(inCarID == 0 ? rewards.D1P : rewards.D2P);
        // A driver without an entry in the post-race data counts as having gained 0.
        var gainedXP = PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId)?.GainedXP
            ?? 0;
        if (driver.isAtMaxLevel)
            GameUtility.SetActive(levelUpObjects, false);
        else
        {
            (mXP, mTargetXP) = (Math.Max(0, driver.XP - gainedXP), driver.xpRequiredToLevelUp);
            // The stored level counts from zero, so level 0 is shown as 1.
            level.SetLocalisedText(Texts.Level, driver.level + 1);
            targetXP.Text = $"/ {mTargetXP:N0}";
            ShowXP(mXP);
        }
        // The traits stay hidden until DoTraits is called with something to show.
        traitsObject.SetActive(false);
        xpGainedLabel.SetLocalisedText(Texts.XpGained, gainedXP);
    }

    /// <summary>
    /// Creates a result from the places at the finish. It is used until the backend has sent the real rewards.
    /// </summary>
    private static RewardsResult CreateRewardsFromStandings()
    {
        // Place is the index in the standings plus one, so player cars at indexes 2 and 6 give [3,
        // 7]. ElementAtOrDefault below yields 0 if fewer than two of the player's drivers are
        // listed, rather than throwing.
        var places = Game.instance.sessionManager.standings.Select((car, i) => (car, Place: i + 1))
            .Where(entry => entry.car.driver.IsPlayersDriver()).Select(entry => entry.Place).ToArray();
        return new() { D2P = places.ElementAtOrDefault(0), D1P = places.ElementAtOrDefault(1) };
    }

    /// <summary>
    /// Draws one moment of the experience count. The label and the level-up check use the rounded
    /// number, while the bar uses the exact one and so moves smoothly between whole points.
    /// </summary>
    private void ShowXP(float xp)
    {
        mXP = (int)MathF.Round(xp);
        currentXP.Text = $"{mXP:N0}";
        // A target of zero or less gives a full bar and avoids a division by zero. Otherwise 300
        // of 1,200 gives 0.25, and anything beyond the target stays at 1.
        xpSlider.Value = mTargetXP <= 0 ? 1 : Math.Clamp(xp / mTargetXP, 0, 1);
        GameUtility.SetActive(levelUpObjects, mXP >= mTargetXP);
    }

    /// <summary>
    /// Counts from the experience on show up to XP, which is the new total and not the gain.
    /// SetValue has to come before Run, because the coroutine loops only while the animation's
    /// state is Animating.
    /// </summary>
    public void DoXP(int XP, float time)
    {
        mXPLerp.SetValue(mXP, XP, AnimatedFloat.Animation.Animate, 0, time, EasingUtility.Easing.Linear);
        Run(DoXPAnimations());
    }

    public IEnumerator<Wait> DoXPAnimations()
    {
        while (mXPLerp.state == AnimatedFloat.State.Animating)
        {
            ShowXP(mXPLerp.value);
            mXPLerp.Update();
            yield return Wait.NextFrame;
        }
        // The last Update in the loop ends the animation after that frame's value was drawn, so
        // the end value needs this extra call.
        ShowXP(mXPLerp.value);
    }

    /// <summary>
    /// Shows the added traits first and the removed ones after them, in one row of widgets. Neither
    /// array may be null, and traits beyond the number of widgets aren't shown.
    /// </summary>
    public void DoTraits(int[] added, int[] removed)
    {
        traitsObject.SetActive(added.Length + removed.Length > 0);
        for (var i = 0; i < traits.Length; i++)
        {
            // Negative while i is still within the added traits, then the index into removed. With
            // one added and two removed, the four widgets get -1, 0, 1 and 2: added[0],
            // removed[0], removed[1], and the last one is hidden because 2 is not below
            // removed.Length.
            var removedTraitIndex = i - added.Length;
            traits[i].SetActive(removedTraitIndex < removed.Length);
            if (removedTraitIndex < removed.Length)
                traits[i].Setup(removedTraitIndex < 0 ? added[i] : removed[removedTraitIndex], removedTraitIndex < 0);
        }
    }
}

/// <summary>
/// Shows a race's result in a few steps: money, experience, the
/// sponsor's target and points. They follow each other without a click.
/// </summary>
public class RankUpScreen : UIScreen
{
    /// <summary>
    /// The order matters: AdvanceState steps through it by increment, and Refresh compares states
    /// with &gt;=. Count is the resting state in which OnUpdate stops advancing.
    /// </summary>
    public enum State { Intro, PopIntroParticles, XP, SponsorObjective, ChampionshipPoints, Continue, Count }

    /// <summary>
    /// How long each state lasts, indexed by State and measured like Clock.Time. Count needs an
    /// entry too, since AdvanceState sets the timer after entering it. The first six add up to 10,
    /// the time from entering the screen to Count.
    /// </summary>
    public static readonly float[] StateTimes = [1, 3, 2, 1, 2, 1, 1];

    public UIRankUpDriver[] drivers;
    public Label driver1Pos,
        driver2Pos,
        positionLabel,
        previousBest,
        newPoints,
        championshipPoints,
        championshipTarget,
        championshipPointsRequired,
        sponsorDescription;
    public UICurrencyPopWidget raceCurrency;
    public Node beatenPreviousBest,
        notBeatenPreviousBest,
        beatRivalContainer,
        beatRivalObject,
        beatRivalNoSlotsObject,
        lostRivalObject,
        sponsorObject,
        sponsorComplete,
        sponsorFailed,
        noSponsor;
    public ValueBar[] championshipPointsSliders;
    /// <summary>
    /// Set in Setup. It decides whether the points are counted up, and whether the continue button
    /// unlocks at ChampionshipPoints or one state later.
    /// </summary>
    private bool mBeatPreviousBest;
    private State mCurrentState;
    private double mNextStateTime;
    private int mChampionshipPoints, mChampionshipTarget;
    private readonly AnimatedFloat championshipLerp = new();

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = PostRace.GetNavigationBarSettings();
        page.AddMainResultNumber(out positionLabel);
        // The index of a row is also the car index that Setup and DoDriverXP pass to
        // GetDriverInLastRace.
        page.LayoutDrivers(rows => drivers = rows.AddMany<UIRankUpDriver>(2));
        page.LayoutEarningsList(earningsList =>
        {
            earningsList.ValueRow(out driver1Pos, Texts.Car1);
            earningsList.ValueRow(out driver2Pos, Texts.Car2);
            earningsList.Add(out raceCurrency);
            earningsList.ValueRow(out newPoints, Texts.PointsToWin);
            earningsList.ValueRow(out previousBest, Texts.BestHere);
            earningsList.Icon("up", 18, TextColour.Good).GetNode(out beatenPreviousBest);
            earningsList.Icon("down", 18, TextColour.Faint).GetNode(out notBeatenPreviousBest);
            earningsList.Row(rivalRow =>
            {
                rivalRow.Icon("check", 18, TextColour.Good).GetNode(out beatRivalObject);
                rivalRow.Icon("gift", 18, TextColour.Good).GetNode(out beatRivalNoSlotsObject);
                rivalRow.Icon("close", 18, TextColour.Bad).GetNode(out lostRivalObject);
            }).GetNode(out beatRivalContainer);
            earningsList.Row(sponsorRow =>
            {
                sponsorRow.TextLine(out sponsorDescription, Texts.SponsorsTarget).Grow();
                sponsorRow.Icon("check", 18, TextColour.Good).GetNode(out sponsorComplete);
                sponsorRow.Icon("close", 18, TextColour.Bad).GetNode(out sponsorFailed);
            }).GetNode(out sponsorObject);
            // An empty spacer that ShowSponsorTargetResult turns on in place of the sponsor's row
            // when there is no target.
            earningsList.Space(1).GetNode(out noSponsor);
        });
        page.LayoutChampionshipProgressPanel(progress =>
        {
            progress.ValueRow(out championshipPoints, Texts.ChampionshipRaces).AlongTop(26, 16, 24, 24);
            progress.ValueRow(out championshipTarget, Texts.PointsToWin).AlongTop(26, 46, 24, 24);
            progress.ValueRow(out championshipPointsRequired, Texts.Promotion).AlongTop(26, 76, 24, 24);
            progress.Bar(out var bar, 16).AlongBottom(16, 20, 24, 24);
            championshipPointsSliders = [bar];
        });
    });

    public override void OnStart()
    {
        base.OnStart();
        ResetAllWidgets();
    }

    public override void OnEnter()
    {
        // The comparison with false matters: with no current state the expression is null, which
        // isn't equal to false, so the chat widget stays off as it does in the frontend.
        navBarSettings.showChatWidget = Game.instance.stateManager.currentState?.IsFrontend() == false;
        base.OnEnter();
        Setup();
        mCurrentState = State.Intro;
        SetStateTimer();
    }

    public override void Refresh()
    {
        base.Refresh();
        // Applies the same rule as StartState, so a refresh in the middle of the sequence can't
        // unlock the button early or lock it again. After a new best the player has to wait for
        // State.Continue, when the points have had their time to count up.
        continueButtonInteractable = mCurrentState >= (mBeatPreviousBest ? State.Continue : State.ChampionshipPoints);
    }

    public override void OnExit()
    {
        ResetAllWidgets();
        CarRenderManager.instance.Disable();
        base.OnExit();
    }

    /// <summary>
    /// Hides the rows that are switched on later. ShowSponsorTargetResult only turns on one of
    /// sponsorObject and noSponsor and doesn't hide the other, so without this reset a second visit
    /// could show both.
    /// </summary>
    public void ResetAllWidgets() => GameUtility.SetActive([beatRivalContainer, sponsorObject, noSponsor], false);

    /// <exception cref="InvalidOperationException">The backend hasn't sent the race's rewards yet.</exception>
    public void Setup()
    {
        var rewards = PostRaceRewards.GetPostRaceRewards();
        // The rows are filled before the null check below, so they can fall back on the standings
        // even when the rewards are missing and the method then throws. A car without a driver in
        // the last race is skipped.
        for (var i = 0; i < drivers.Length; i++)
            if (PostRaceRewards.GetDriverInLastRace(i) is { } driver)
                drivers[i].Setup(driver, rewards, i);
        if (rewards == null) throw new InvalidOperationException("Rewards are null in the rank up screen.");

        driver1Pos.Text = GameUtility.OrdinalString(rewards.D1P);
        driver2Pos.Text = GameUtility.OrdinalString(rewards.D2P);
        // Pos counts from zero, so 0 is shown as first place; D1P and D2P are shown as they are.
        positionLabel.Text = GameUtility.OrdinalString(rewards.Pos + 1);
        Game.instance.playerRank.SetHasFinishedRace(true);
        raceCurrency?.Setup(CurrencyType.Money, rewards.RewardsDelta.MN ?? 0);
        var best = ChampionshipProgress.GetBestResultForCurrentRace();
        // Equalling the old best doesn't count as beating it: 18 after a best of 18 shows the
        // "down" icon.
        mBeatPreviousBest = best < rewards.Pts;
        newPoints.Text = $"{rewards.Pts}";
        previousBest.Text = $"{best}";
        beatenPreviousBest.SetActive(mBeatPreviousBest);
        notBeatenPreviousBest.SetActive(!mBeatPreviousBest);
        var championship = ChampionshipProgress.currentChampionship ?? new();
        mChampionshipPoints = ChampionshipProgress.GetTotalChampionshipPoints(championship);
        mChampionshipTarget = championship.PointsForPromotion;
        ShowPoints(mChampionshipPoints);
        // Only prepared here. DoChampionshipPoints plays it if the best was beaten; otherwise the
        // total drawn by ShowPoints stays. Its duration of 2 matches the ChampionshipPoints entry
        // in StateTimes, so change both together.
        championshipLerp.SetValue(mChampionshipPoints, mChampionshipPoints + rewards.Pts,
            AnimatedFloat.Animation.Animate, 0, 2, EasingUtility.Easing.Linear);
        SetupBeatRival(rewards);
    }

    /// <summary>
    /// Draws one moment of the points count, with rounded labels and an exact bar. The third label
    /// is the distance to the target: 45 of 60 leaves 15. A target of zero or less fills the bar
    /// instead of dividing by it.
    /// </summary>
    private void ShowPoints(float points)
    {
        mChampionshipPoints = (int)MathF.Round(points);
        championshipPoints.Text = $"{mChampionshipPoints}";
        championshipTarget.Text = $"{mChampionshipTarget}";
        championshipPointsRequired.Text = $"{mChampionshipTarget - mChampionshipPoints}";
        foreach (var slider in championshipPointsSliders)
            slider.Value = mChampionshipTarget <= 0 ? 1 : Math.Clamp(points / mChampionshipTarget, 0, 1);
    }

    public void SetupBeatRival(RewardsResult rewards)
    {
        beatRivalContainer.SetActive(true);
        // The check and gift icons are switched together, and the cross is on only when they are
        // off.
        GameUtility.SetActive([beatRivalObject, beatRivalNoSlotsObject], rewards.R);
        lostRivalObject.SetActive(!rewards.R);
    }

    // ---- Showing the result step by step ----

    public void SetStateTimer() => mNextStateTime = Clock.Time + StateTimes[(int)mCurrentState];

    public override void OnUpdate()
    {
        base.OnUpdate();
        // At most one state is passed per frame, so a long frame delays the sequence but doesn't
        // skip an effect.
        if (mCurrentState != State.Count && Clock.Time >= mNextStateTime) AdvanceState();
    }

    /// <summary>
    /// The timer starts from the present time and not from the planned one, so each state gets its
    /// full duration even if the previous one ended late.
    /// </summary>
    public void AdvanceState()
    {
        mCurrentState++;
        StartState();
        SetStateTimer();
    }

    public void StartState()
    {
        switch (mCurrentState)
        {
            case State.PopIntroParticles:
                raceCurrency?.PopParticles(null);
                break;
            case State.XP:
                DoDriverXP();
                break;
            case State.SponsorObjective:
                ShowSponsorTargetResult();
                break;
            // Without a new best this guard fails and the next case takes over, which unlocks the
            // button at once since there are no points to count.
            case State.ChampionshipPoints when mBeatPreviousBest:
                DoChampionshipPoints();
                break;
            case State.ChampionshipPoints or State.Continue:
                continueButtonInteractable = true;
                break;
        }
    }

    private void ShowSponsorTargetResult()
    {
        var race = Game.instance.sessionManager;
        var target = race.target.position;
        // A lower place is better, so finishing 4th meets a target of 5.
        var isTargetMet = race.GetPositionOfHighestPlacedPlayerDriver() <= race.target.position;
        (target > 0 ? sponsorObject : noSponsor).SetActive(true);
        // The place is kept at 1 or above so that OrdinalString gets a valid number. With a target
        // of 0 the text sits in the sponsor's row, which isn't switched on.
        sponsorDescription.Text =
            $"{Localisation.Localise(Texts.SponsorsTarget)} {GameUtility.OrdinalString(Math.Max(1, target))}";
        sponsorComplete.SetActive(isTargetMet);
        sponsorFailed.SetActive(!isTargetMet);
    }

    public void DoDriverXP()
    {
        // Results are matched to cars by the driver's item ID and not by position in the list. The
        // count takes nine tenths of the XP state, 1.8 of 2, so it is due to finish before the
        // sponsor's step begins.
        var results = PostRaceRewards.GetPostRaceDriverData();
        for (var i = 0; i < drivers.Length; i++)
            if (results.Find(result => result.ID == PostRaceRewards.GetDriverInLastRace(i)?.itemId) is { } result)
                drivers[i].DoXP(result.XP, StateTimes[(int)State.XP] * .9f);
    }

    public void DoChampionshipPoints() => Run(DoChampionshipPointsAnimations());

    public IEnumerator<Wait> DoChampionshipPointsAnimations()
    {
        while (championshipLerp.state == AnimatedFloat.State.Animating)
        {
            ShowPoints(championshipLerp.value);
            championshipLerp.Update();
            yield return Wait.NextFrame;
        }
        // Draws the end value, which the loop leaves out because its last Update comes after
        // drawing.
        ShowPoints(championshipLerp.value);
    }

    // ---- Continuing to the next page ----

    public override NavigationButtonEvent OnContinueButton()
    {
        // If there are posts, the callback of the last one calls ContinueImpl. The event is
        // reported as handled in both cases because this screen changes the page itself.
        if (!ShowDriverTraits()) ContinueImpl();
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <returns>
    /// Whether there are posts about the drivers' new traits. The page continues when the last one is closed.
    /// </returns>
    public bool ShowDriverTraits()
    {
        var resultsWithNewTraits =
            PostRaceRewards.GetPostRaceDriverData().FindAll(result => result.AddedTraits.Length > 0);
        // Shared by all the callbacks and set to the full number before the first post is sent.
        // With two posts, closing one leaves 1 and nothing happens; closing the other reaches 0
        // and continues.
        var open = resultsWithNewTraits.Count;
        foreach (var result in resultsWithNewTraits)
            Game.instance.tweetManager.SendTweet(GetTweetKindForNewTraits(result.AddedTraits),
                Game.instance.inventoryManager.GetDriverCard(result.ID), () =>
                {
                    if (--open == 0) ContinueImpl();
                });
        // Uses the list's count and not open, which the callbacks change. If the posts were closed
        // before this line, open would be 0 and OnContinueButton would continue a second time.
        return resultsWithNewTraits.Count > 0;
    }

    /// <summary>
    /// Returns the kind of post that a driver writes about his new traits. If he
    /// is angry because he has the worse car, the post is always about his anger.
    /// </summary>
    public static SourceEnum.Source GetTweetKindForNewTraits(int[] added)
    {
        // One kind per trait, in the order of added, so without TraitWorseCar the first trait
        // decides. An empty array gives SourceEnum.Source.Count.
        var tweetKinds = Array.ConvertAll(added, TweetsAboutPlayerTeam.GetTweetTopicForTrait);
        if (tweetKinds.Contains(SourceEnum.Source.TraitWorseCar)) return SourceEnum.Source.TraitWorseCar;
        return tweetKinds is [var first, ..] ? first : SourceEnum.Source.Count;
    }

    public void ContinueImpl()
    {
        // Outside the frontend the session's own page follows and the rewards aren't processed
        // here. In the frontend, or with no current state, they are processed before the home
        // screen is opened.
        if (Game.instance.stateManager.currentState?.IsFrontend() == false)
        {
            UIManager.instance.ChangeScreenFull(UIScreenType.PostRaceSessionScreen, UIManager.ScreenTransition.Fade,
                .75f);
            return;
        }
        PostRaceRewards.ProcessRewards();
        UIManager.instance.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.Fade, .75f);
    }
}

/// <summary>A trait that a driver has gained or lost.</summary>
public class UITempTraitModifiedWidget : UIElement
{
    public Icon traitIcon;
    public Node addedObject, removedObject;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(40, 32);
        ui.Icon(out traitIcon, "", 26).At(0, 3, 26, 26);
        // Both arrows occupy the same corner, so Setup has to show exactly one of them.
        ui.Icon("up", 14, TextColour.Good).Right(0, 0, 14, 14).GetNode(out addedObject);
        ui.Icon("down", 14, TextColour.Bad).Right(0, 0, 14, 14).GetNode(out removedObject);
    }

    public void Setup(int trait, bool added)
    {
        addedObject.SetActive(added);
        removedObject.SetActive(!added);
        // For an unknown trait the icon keeps the name it had before.
        if (Game.instance.traitManager.GetTrait(trait) is { } traitData) traitIcon.Name = traitData.iconName;
    }
}
