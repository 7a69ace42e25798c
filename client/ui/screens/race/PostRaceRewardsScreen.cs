using Career;
using Source = Career.SourceEnum.Source;

/// <summary>What the race has earned: the place, the money and what it is made of, and the way to promotion.</summary>
public class PostRaceRewardsScreen : UIScreen
{
    public UIRaceRewardsStandings standingWidget;
    public UIRaceRewardsPrizeMoney prizeMoneyWidget;
    public UIRaceRewardsChampionship championshipWidget;
    public UIRaceRewardsEvents eventsWidget;

    /// <summary>By the kind of race: what only that kind has.</summary>
    public Node[] gameModeContainer;
    public Node championshipPoints;
    private int mGameMode;

    private readonly record struct TraitTweetsToSend(Source source, DriverInventoryItem driver, List<TemporaryTrait> traits);

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        screenName = Texts.RaceResult;
        navBarSettings = PostRace.Bars();
        navBarSettings.showChatWidget = false;
        page.Add(out standingWidget).Fill();
        championshipPoints = standingWidget.pointsLabel.Node;
        page.Add(out prizeMoneyWidget).Right(24, 24, 696, 300);
        gameModeContainer = [.. Enumerable.Range(0, (int)GameModes.Tournament + 1).Select(mode =>
            page.Ui.Box(name: $"{(GameModes)mode}").Right(24, 340, 696, 228).Hidden().Node)];
        In(GameModes.Championship).Add(out championshipWidget).Fill();
        In(GameModes.Event).Add(out eventsWidget).Fill();
        In(GameModes.Tournament).Add<UIRaceRewardsMastersTournament>().Fill();

        Ui In(GameModes mode) => new(gameModeContainer[(int)mode]);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        if (rewards != null) mGameMode = rewards.GM;
        if (mGameMode == 0) mGameMode = (int)GameModes.Championship;
        // A trial leads nowhere on the ladder.
        var isTrial = Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true && mGameMode == (int)GameModes.Championship;
        for (var i = 0; i < gameModeContainer.Length; i++) gameModeContainer[i].SetActive(i == mGameMode && !isTrial);
        prizeMoneyWidget.Node.Rect.TopRight(24, 24, 696, prizeMoneyWidget.NeededHeight);
        foreach (var below in gameModeContainer) below.Rect.TopRight(24, 40 + prizeMoneyWidget.NeededHeight, 696, 228);
        standingWidget.BeginWithPoints(mGameMode == (int)GameModes.Championship && !isTrial);
        if (mGameMode == (int)GameModes.Event) eventsWidget.Setup(rewards);
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.PostRace_Results);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanGoOn && !SendTraitTweets()) Continue();
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <returns>Whether somebody has something to say; the page goes on when the last one is done.</returns>
    private bool SendTraitTweets()
    {
        var tweets = new List<TraitTweetsToSend>();
        foreach (var result in PostRaceRewards.GetPostRaceDriverData())
        {
            if (Game.instance.inventoryManager.GetDriverCard(result.ID) is not { } driver) continue;
            List<TemporaryTrait> traits = [.. result.AddedTraits.Select(id => result.Traits.Find(trait => trait.ID == id)).OfType<TemporaryTrait>()];
            if (traits.Count == 0) continue;
            GameUtility.ShuffleList(traits);
            tweets.Add(new(TeamNews.SourceOf(traits[0].ID), driver, traits));
        }
        for (var i = 0; i < tweets.Count; i++)
        {
            var (source, driver, traits) = tweets[i];
            StringVariableParser.subject = driver;
            Game.instance.tweetManager.SendTweet(source, driver, i == tweets.Count - 1 ? Continue : null, false,
                new TweetAccesssoryData(TweetAccesssoryData.TweetDecoration.PersonalityTrait) { traits = traits });
            StringVariableParser.subject = null;
        }
        return tweets.Count > 0;
    }

    private void Continue()
    {
        continueButtonInteractable = false;
        PostRace.GoOn(PostRaceRewards.HasMaterialRewards() ? UIScreenType.PostRaceMaterialsScreen : null);
    }

    public void OnOriginalPlayerDeck(object? inTeam) => TalkingToPlayfabDialogBox.HideModal();
}

/// <summary>The team's points in large figures, or its place where there are none, and what its drivers have learnt.</summary>
public class UIRaceRewardsStandings : UIElement
{
    public Label positionLabel, pointsLabel;
    public Label[] driverNameLabel, driverPositionLabel, driverXPLabel;
    public Node[] championshipObjects, XPObjects, MaxObjects, vipObjects;
    private Label mHead = null!, mLine = null!;
    private LogoSign mLogo = null!;
    private ResultSky mSky = null!;
    private HeadPicture[] mHeads = null!;
    private Bar[] mBars = null!;
    private int mTeamPoints;

    protected override void Layout(Ui ui)
    {
        ui.Put("Rays", out mSky).Fill();
        ui.Text(out positionLabel, "", Cut.Result).At(24, 56, 520, 248).With<GivesWay>();
        ui.Text(out pointsLabel, "", Cut.Result).At(24, 56, 520, 248).With<GivesWay>();
        ui.Row(row =>
        {
            row.Put("Logo", out mLogo).Size(52, 52);
            row.Column(words =>
            {
                words.Title(out mHead).Shrinks(24);
                words.Words(out mLine, "", Ink.Bone);
            }, 0).Grow();
        }, 16).Foot(36, 336, 484, 64);
        mHead.Plain = mLine.Plain = true;
        championshipObjects = [pointsLabel.Node];
        (driverNameLabel, driverPositionLabel, driverXPLabel) = (new Label[2], new Label[2], new Label[2]);
        (XPObjects, MaxObjects, vipObjects, mHeads, mBars) = (new Node[2], new Node[2], new Node[2], new HeadPicture[2], new Bar[2]);
        for (var i = 0; i < 2; i++) Driver(ui, i);
    }

    private void Driver(Ui ui, int index) => ui.Box(row =>
    {
        row.Put("Head", out mHeads[index]).AlongLeft(108);
        mHeads[index].Corner = Theme.PanelCorner;
        row.Heading(out driverNameLabel[index]).At(124, 16, 250, 26).Shrinks(16);
        driverNameLabel[index].Plain = true;
        row.Box(xp =>
        {
            xp.Text(out driverXPLabel[index], "", Cut.NameS).At(0, 0, 160, 18);
            xp.Bar(out mBars[index]).At(0, 24, 252, 7);
            mBars[index].JustGained = true;
        }).At(124, 46, 252, 32).As(out XPObjects[index]);
        row.Small(Texts.TopLevel).At(124, 46, 252, 18).As(out MaxObjects[index]);
        row.Icon("crown", 18, Ink.Amber).At(352, 45, 18, 18).As(out vipObjects[index]);
        row.Text(out driverPositionLabel[index], "", Cut.Clock, align: Align.End).Right(18, 26, 110, 40);
    }, "Driver").Foot(24, index == 0 ? 216 : 116, 496, 92).On(Surface.Panel);

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var game = Game.instance;
        var rewards = PostRaceRewards.GetPostRaceRewards() ?? RaceRewards.FromStandings();
        var mode = (GameModes)rewards.GM;
        mSky.Team = mLogo.Look = UICharacterPortraitBody.PlayersLogo();
        GameUtility.SetActive(vipObjects, UIGame.Current.HasVIP);
        positionLabel.Text = GameUtility.OrdinalString(rewards.Pos + 1);
        mSky.Celebrates = rewards.Pos < PostRace.WorthCelebrating;
        for (var i = 0; i < 2; i++) ShowDriver(i, i == 0 ? rewards.D1P : rewards.D2P, game.player.team.GetCar(i).driver);

        if (mode == GameModes.Championship) mTeamPoints = rewards.Pts;
        else if (mode == GameModes.Exhibition) mTeamPoints = 0;
        Run(RaceRewards.CountUp(mTeamPoints, true, points => pointsLabel.Text = $"{points:+#,0;-#,0;0}"));
    }

    /// <summary>The place was on the podium's page already, so it only stands here where the race brings no points.</summary>
    public void BeginWithPoints(bool points)
    {
        GameUtility.SetActive(championshipObjects, points);
        positionLabel.SetActive(!points);
        var team = Game.instance.player.teamName;
        mHead.Text = points ? Localisation.Localise(Texts.PointsWon) : team;
        mLine.SetActive(points);
        if (!points) return;
        StringVariableParser.ordinalNumberString = positionLabel.Text;
        mLine.Say(Texts.FinishedForTeam, 0, team);
    }

    private void ShowDriver(int car, int place, DriverInventoryItem? driver)
    {
        driverPositionLabel[car].Text = place == 0 ? "-" : GameUtility.OrdinalString(place);
        if (driver == null) return;
        driverNameLabel[car].Text = driver.name;
        mHeads[car].Show(Game.instance.player.team, driver);
        XPObjects[car].SetActive(!driver.isAtMaxLevel && !Game.instance.tutorialManager.tutorialFirstCoreLoop);
        MaxObjects[car].SetActive(driver.isAtMaxLevel);
        if (driver.isAtMaxLevel)
        {
            vipObjects[car].SetActive(false);
            return;
        }
        var gained = (PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId)?.XP ?? driver.XP) - driver.XP;
        driverXPLabel[car].Say(Texts.XpGained, gained);
        var needed = (float)Math.Max(1, driver.xpRequiredToLevelUp);
        Run(RaceRewards.CountUp(gained, false, xp => (mBars[car].Value, mBars[car].Change) = (Math.Min(1, (driver.XP + xp) / needed), Math.Min(xp / needed, 1))));
        (mBars[car].Value, mBars[car].Change) = (driver.XP / needed, 0);
    }
}

/// <summary>The money, and where it comes from. The lines add up to the total.</summary>
public class UIRaceRewardsPrizeMoney : UIElement
{
    public Label racePositionRewardLabel, payDriverLabel, bonusTargetLabel, bonusRewardLabel, eventPriceTotal, totalEarningsLabel;
    public Node bonusWidget, bonusAchievedTick, bonusNotHit, eventPrize;
    private const float HeadHeight = 88, LineHeight = 70;
    private Node mTraits = null!;

    /// <summary>What the lines take that have something to say.</summary>
    public float NeededHeight => HeadHeight + LineHeight * (1 + new[] { bonusWidget, mTraits, eventPrize }.Count(line => line.ActiveSelf));

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Column(ledger =>
        {
            ledger.Row(total =>
            {
                total.Heading(Texts.PrizeMoney).Grow();
                total.Clock(out totalEarningsLabel);
            }, 16).Tall(56);
            ledger.Line();
            ledger.Row(line =>
            {
                line.Words(Texts.PlacesInRace).Grow();
                line.Value(out racePositionRewardLabel);
            }).Grow();
            ledger.Row(line =>
            {
                line.Words(Texts.SponsorTarget);
                line.Name(out bonusTargetLabel);
                line.Icon("check", 20, Ink.Good).As(out bonusAchievedTick);
                line.Icon("close", 18, Ink.Faint).As(out bonusNotHit);
                line.Space();
                line.Value(out bonusRewardLabel);
            }).Grow().As(out bonusWidget);
            ledger.Row(line =>
            {
                line.Words(Texts.DriverTraits).Grow();
                line.Value(out payDriverLabel);
            }).Grow().As(out mTraits);
            ledger.Row(line =>
            {
                line.Words(Texts.EventPrize).Grow();
                line.Value(out eventPriceTotal);
            }).Grow().Hidden().As(out eventPrize);
        }, 0).Fill(24, 16, 24, 16);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        if (rewards == null)
        {
            racePositionRewardLabel.Text = bonusRewardLabel.Text = ChampionshipLooks.Money(0);
            GameUtility.FormatForPositionOrAbove(1, bonusTargetLabel);
            return;
        }
        var (target, series) = (Game.instance.sessionManager.target.position, Game.instance.player.playerChampionshipData.currentSeries);
        var hit = rewards.D1P <= target || rewards.D2P <= target;
        var sponsor = hit ? series?.SponsorBonus ?? 0 : 0;
        var places = 0;
        if (rewards.RewardsDelta.MN is { } money)
        {
            var team = Game.instance.player.team.raceTeam;
            var drivers = team.TraitBonus(0, "PRZMNY") + team.TraitBonus(1, "PRZMNY");
            places = money - drivers - sponsor;
            racePositionRewardLabel.Text = ChampionshipLooks.Money(places, true);
            payDriverLabel.Text = ChampionshipLooks.Money(drivers, true);
            mTraits.SetActive(drivers >= 1);
            bonusNotHit.SetActive(!hit);
            bonusAchievedTick.SetActive(hit);
            GameUtility.FormatForPositionOrAbove(target, bonusTargetLabel);
            bonusRewardLabel.Text = ChampionshipLooks.Money(sponsor, true);
        }

        // Long after the race nobody knows any more what the sponsor had asked for.
        bonusWidget.SetActive(target > 0 && !(Game.instance.tutorialManager is { tutorialsActive: true, sessionTutorialId: <= 2 }));
        eventPrize.SetActive(rewards.GM == (int)GameModes.Event && rewards.Rewards?.EC != null);
        GameUtility.SetOptionalTextIntValue(eventPriceTotal, rewards.Rewards?.EC ?? 0, UIConstants.EVENT_CURRENCY_ICON);
        if (rewards.GM == (int)GameModes.Tournament && rewards.Rewards?.TT != null) ShowTournament(rewards.RewardsDelta, places);
        else ShowTotal(rewards.RewardsDelta.MN ?? 0);
    }

    private void ShowTotal(int money)
    {
        totalEarningsLabel.Text = ChampionshipLooks.Money(0, true);
        Run(RaceRewards.CountUp(money, false, counted => totalEarningsLabel.Text = ChampionshipLooks.Money(counted, true)));
    }

    private void ShowTournament(RewardsDelta delta, int placeMoney)
    {
        var tokens = delta.TT ?? 0;
        racePositionRewardLabel.Text = $"{UIConstants.TOURNAMENT_TOKEN_ICON} +{tokens}" + (placeMoney <= 0 ? "" : $"     {racePositionRewardLabel.Text}");
        if (delta.MN is > 0 and var money) totalEarningsLabel.Text = $"{UIConstants.TOURNAMENT_TOKEN_ICON} +{tokens}     {ChampionshipLooks.Money(money, true)}";
        else GameUtility.SetOptionalTextIntValueWithSign(totalEarningsLabel, tokens, UIConstants.TOURNAMENT_TOKEN_ICON, true, GameUtility.NumberMode.Abbreviation);
    }
}

/// <summary>How far it is to the next class, or to the next rank of the top tier.</summary>
public class UIRaceRewardsChampionship : UIElement
{
    public enum Mode { Championship, EndGame }

    private const int MostRacesToGo = 10;

    public Node promoted, careerObject, endGamePanel, turnOffAtMaxRank;
    public UISeries seriesWidget;
    public UIChampionship championshipWidget;
    public Label pointsLabel, promotionPointsLabel, endGamePoints, endGameThreshold;
    public Bar[] pointsSlider, endGameSlider;
    public UIRankBadge currentRankBadge, nextRankBadge;
    private ClassBadge mNext = null!;
    private Node mNextTier = null!;
    private Label mRankBonus = null!, mRankPoints = null!;
    private int mPreviousPoints, mPointsToAdd, mPointsForPromotion, mFrom;
    private Mode mMode;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        championshipWidget = ui.Node.Add<UIChampionship>();
        seriesWidget = ui.Node.Add<UISeries>();
        ui.Box(career =>
        {
            career.Heading(out championshipWidget.championshipName).At(24, 16, 440, 26).Shrinks(16);
            career.Words(out seriesWidget.seriesName).Right(24, 18, 200, 23);
            seriesWidget.seriesName.Horizontal = Align.End;
            career.Box(way =>
            {
                way.Put("Class", out championshipWidget.classBackground).At(0, 0, 74, 52);
                way.Put("Next", out mNext).Right(0, 0, 74, 52);
                way.Icon("trophy", 44).Right(16, 4, 44, 44).As(out mNextTier);
                way.Bar(out var bar).Along(16, 18, 88, 88);
                (bar.JustGained, pointsSlider) = (true, [bar]);
            }).Share(0, .5f, 1, .5f, 52, 4, 24, 24);
            career.Row(points =>
            {
                points.Heading(out pointsLabel);
                points.Words(out promotionPointsLabel);
            }).Foot(24, 18, 330, 26);
            career.Words(out championshipWidget.promotionLabel).FootRight(24, 18, 310, 23);
            championshipWidget.promotionLabel.Horizontal = Align.End;
        }).As(out careerObject);
        ui.Box(top =>
        {
            top.Heading(Texts.RankOfTopTier).At(24, 16, 440, 26);
            top.Box(way =>
            {
                way.Add(out currentRankBadge).At(0, 0, 90, 84);
                way.Add(out nextRankBadge).Right(0, 0, 90, 84).As(out turnOffAtMaxRank);
                way.Bar(out var bar).Along(16, 24, 104, 104);
                (bar.JustGained, endGameSlider) = (true, [bar]);
            }).Share(0, .5f, 1, .5f, 84, 0, 24, 24);
            top.Row(points =>
            {
                points.Heading(out endGamePoints);
                points.Words(out endGameThreshold);
            }).Foot(24, 14, 400, 26);
            top.Text(out mRankPoints, "", Cut.LiveL, align: Align.End).Right(24, 16, 200, 26);
        }).Hidden().As(out endGamePanel);
        ui.Row(done =>
        {
            done.Icon("medal", 28, Ink.Amber);
            done.Text(out _, Texts.PromotedTitle, Cut.NameL, Ink.Amber);
            done.Heading(out mRankBonus);
        }, 12, Align.End).FootRight(24, 14, 400, 34).With<Animator>(pop => pop.DefaultState = "Pop").Hidden().As(out promoted);
        promoted.Get<Animator>()!.Add("Pop", Motions.Pop);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        promoted.SetActive(false);
        championshipWidget.promotionLabel.SetActive(true);
        var rewards = PostRaceRewards.GetPostRaceRewards() ?? RaceRewards.FromStandings();
        var ranked = Game.instance.playerRank.IsInEndGame();
        // Nobody is promoted out of the trial by points.
        careerObject.SetActive(!ranked && Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() != true);
        endGamePanel.SetActive(ranked);
        if (ranked) SetupEndGame(rewards);
        else SetupChampionship(rewards);
        Run(RaceRewards.CountUp(mPointsToAdd, mMode == Mode.Championship, added => Show(mPreviousPoints + added), ShowPromotion));
    }

    /// <summary>Only the race that has brought it there says so.</summary>
    private void ShowPromotion()
    {
        // A rank has to be passed, a class only reached.
        var needed = mPointsForPromotion + (mMode == Mode.EndGame ? 1 : 0);
        promoted.SetActive(mPreviousPoints < needed && mPreviousPoints + mPointsToAdd >= needed);
        championshipWidget.promotionLabel.SetActive(!promoted.ActiveSelf);
        if (promoted.ActiveSelf) AudioManager.instance.rewardingJingle.Play();
    }

    private void SetupChampionship(RewardsResult rewards)
    {
        var place = Game.instance.player.playerChampionshipData;
        if (place.currentChampionship is not { } championship) return;
        (mMode, mFrom) = (Mode.Championship, 0);
        mRankBonus.SetActive(false);
        (mPointsForPromotion, mPreviousPoints, mPointsToAdd) = (championship.PointsForPromotion, place.GetTotalChampionshipPoints(championship), rewards.Pts);
        championshipWidget.Setup(championship);
        seriesWidget.Setup(place.currentSeries);
        mNext.SetActive(championship.Class > 0);
        mNextTier.SetActive(championship.Class == 0);
        mNext.Class = (int)championship.Class - 1;
        promotionPointsLabel.Say(Texts.OfPoints, mPointsForPromotion);
        var missing = mPointsForPromotion - mPreviousPoints - mPointsToAdd;
        // After a bad race the number of races would only discourage.
        if (missing > mPointsToAdd * MostRacesToGo) championshipWidget.promotionLabel.Say(Texts.PointsToPromotion, missing);
        else if (missing > 0) championshipWidget.promotionLabel.Say(Texts.RacesLikeThis, 0, ContractLooks.Races((missing + mPointsToAdd - 1) / mPointsToAdd));
        Show(mPreviousPoints);
    }

    private void SetupEndGame(RewardsResult rewards)
    {
        var rank = Game.instance.playerRank;
        var (current, next) = (rank.GetCurrentEndGameRank(), rank.GetEndGameRank(rank.currentEndGameRankIndex + 1));
        (mMode, mFrom, mPreviousPoints) = (Mode.EndGame, current?.Threshold ?? 0, rank.endGameRankPoints);
        mPointsForPromotion = next?.Threshold ?? Game.instance.titleDataManager.balanceDataTable.maxRankPoints;
        mPointsToAdd = rewards.RankPoints is { } points ? points - mPreviousPoints : 0;
        // A place is worth other points here than in the race.
        mRankPoints.Text = $"{mPointsToAdd:+#,0;−#,0;0}";
        mRankPoints.Color = mPointsToAdd switch { < 0 => Theme.Bad, 0 => Theme.Bone2, _ => Theme.Good };
        currentRankBadge.Setup(current);
        turnOffAtMaxRank.SetActive(next != null);
        nextRankBadge.Setup(next);
        if (current != null) foreach (var bar in endGameSlider) bar.Color = Ranks.Metal(current.Group);
        endGameThreshold.Say(Texts.OfPoints, mPointsForPromotion);
        // A class has a page of its own that tells what it pays.
        var place = Game.instance.player.playerChampionshipData;
        var bonus = rewards.ChampID is { } reached && place is { data: { } ladder, currentChampionship: { } left }
            && Game.instance.seriesManager.GetChampionship(reached) is { } championship ? RankRules.Bonus(ladder, left, championship) : 0;
        mRankBonus.SetActive(bonus > 0);
        mRankBonus.Text = ChampionshipLooks.Money(bonus, true);
        Show(mPreviousPoints);
    }

    private void Show(int points)
    {
        (mMode == Mode.Championship ? pointsLabel : endGamePoints).Say(Texts.PointsTotal, points);
        var way = Math.Max(1, mPointsForPromotion - mFrom);
        foreach (var bar in mMode == Mode.Championship ? pointsSlider : endGameSlider)
        {
            bar.Value = (points - mFrom) / (float)way;
            bar.Change = Math.Min(bar.Value, Math.Max(0, points - mPreviousPoints) / (float)way);
        }
    }

    protected override void OnDeactivate() => UIGame.Current.StopSound("moneyGain");
}

/// <summary>The races of the day in a tournament.</summary>
public class UIRaceRewardsMastersTournament : UIElement
{
    public UIDayResult[] results;
    public Label total;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Heading(Texts.RacesOfToday).Along(26, 16, 24, 240);
        ui.Row(sum =>
        {
            sum.Words(Texts.YourPoints);
            sum.Text(out total, "", Cut.NameL);
        }, 10, Align.End).Right(24, 16, 320, 26);
        ui.Row(row =>
        {
            results = row.Many<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY);
            foreach (var day in results) new Placed(day.Node).Grow();
        }, 16, stretch: true).Fill(24, 58, 24, 24);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        var tournament = Game.instance.tournamentManager;
        // The last race of a tournament may end after its last day.
        var runs = rewards?.TournamentID == tournament.TournamentID;
        List<TournamentRaceResult> today = runs ? [.. tournament.GetResults(rewards!.TournamentDayIndex)] : [];
        if (rewards != null) today.Add(new() { points = rewards.TournamentPts, position = rewards.TournamentPos + 1 });
        total.Node.Parent!.SetActive(runs);
        if (runs) total.Text = $"{Enumerable.Range(0, tournament.TournamentLength).SelectMany(day => tournament.GetResults(day)).Sum(race => race.points ?? 0) + rewards!.TournamentPts}";
        for (var i = 0; i < results.Length; i++) results[i].SetResult(i, today.ElementAtOrDefault(i));
    }
}

/// <summary>The points of an event and what they lead to.</summary>
public class UIRaceRewardsEvents : UIElement
{
    public Label pointsAmount, nextPointsAmount;
    public Bar pointsSlider;
    public Icon logo;
    public Node ladderProgress;
    private Label _name = null!, _reached = null!;
    private Node _won = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Icon(out logo, "star", 44).At(24, 20, 44, 44);
        logo.Color = UIColors.instance.currencyColour[(int)CurrencyType.EventCurrency];
        ui.Heading(out _name).At(84, 29, 300, 26).Shrinks(16);
        ui.Row(won =>
        {
            won.Icon("medal", 28, Ink.Amber);
            won.Text(out _reached, "", Cut.NameL, Ink.Amber).Shrinks(16);
        }, 12, Align.End).FootRight(24, 14, 420, 34).With<Animator>(pop => pop.DefaultState = "Pop").Hidden().As(out _won);
        _won.Get<Animator>()!.Add("Pop", Motions.Pop);
        ui.Text(out pointsAmount, "", Cut.Clock, align: Align.End).Right(24, 22, 280, 40);
        ui.Box(progress =>
        {
            progress.Bar(out pointsSlider).Share(0, .5f, 1, .5f, 16, -12, 24, 24);
            pointsSlider.JustGained = true;
        }).As(out ladderProgress);
        ui.Words(out nextPointsAmount, "", Ink.Bone).AlongFoot(23, 20, 24, 24);
    }

    public void Setup(RewardsResult? results)
    {
        var (events, won) = (Game.instance.eventManager, results?.EventPts ?? 0);
        var total = results?.TotalPoints ?? 0;
        _name.Say(events.GetEventLocalData(results?.EventID ?? 0)?.eventName ?? Texts.Event);
        pointsAmount.Say(Texts.EventPointsWon, won);
        var steps = events.GetEventLadder(results?.EventID ?? 0)?.levels ?? [];
        var next = steps.Where(level => level.pointsRequired > total).MinBy(level => level.pointsRequired);
        var reached = string.Join("   ", steps.Where(level => level.pointsRequired > total - won && level.pointsRequired <= total).Select(level => EventPrizesDialogBox.Say(level.rewardType, level.value)));
        _reached.Text = reached.Length > 0 ? Localisation.Pair(Localisation.Localise(Texts.Yours), reached) : "";
        if (events.GetEventBrackets(results?.EventID ?? 0) is { } brackets) events.TryRefreshLeaderboardsAsync(_ => ShowPlace(brackets, total), true);
        _won.SetActive(false);
        if (_reached.Text.Length > 0) Run(ShowWon());
        ladderProgress.SetActive(next != null);
        StringVariableParser.intValue2 = next?.pointsRequired ?? 0;
        nextPointsAmount.Say(next == null ? Texts.PointsOfEvent : Texts.PointsToNextReward, total);
        if (next != null) (pointsSlider.Value, pointsSlider.Change) = (total / (float)next.pointsRequired, won / (float)next.pointsRequired);
        if (results?.Rewards?.EC is { } stars && events.GetPrize() is { } prize && EventManager.PriceOf(prize) is { } price) ShowStars(stars, won, price, prize.NameCVNID);
    }

    /// <summary>Where the place on the board is paid, that is what the points are for.</summary>
    private void ShowPlace(EventLeaderboardBracket[] brackets, int total)
    {
        var events = Game.instance.eventManager;
        if (!Node.Active || events.leaderboardPlayer is not { } own || own.StatValue != total || BoardPlaces.BracketOf(brackets, own.Position, events.leaderboardTeams) is not { } bracket) return;
        nextPointsAmount.Say(Texts.PointsOfEvent, total);
        var points = nextPointsAmount.Text;
        nextPointsAmount.Say(Texts.TournamentResult, own.Position + 1, EventManager.NameOf(bracket.bracketType));
        nextPointsAmount.Text = $"{nextPointsAmount.Text}   {points}";
    }

    private IEnumerator<Wait> ShowWon()
    {
        yield return Wait.Seconds(1);
        _won.SetActive(true);
        AudioManager.instance.rewardingJingle.Play();
    }

    /// <summary>Where points are stars, they lead to the livery in the event's shop.</summary>
    private void ShowStars(int stars, int won, int price, string livery)
    {
        ladderProgress.SetActive(true);
        pointsSlider.Value = Math.Min(1, stars / (float)price);
        pointsSlider.Change = Math.Min(pointsSlider.Value, won / (float)price);
        nextPointsAmount.Text = $"{UIConstants.EVENT_CURRENCY_ICON} {stars:N0} / {price:N0}   {Localisation.Localise(livery)}";
    }
}

/// <summary>What the lines of the page share.</summary>
internal static class RaceRewards
{
    private const float Pause = 1, Duration = 2;

    /// <summary>Before the backend has judged the race: the points that the places are worth.</summary>
    public static RewardsResult FromStandings()
    {
        var (place, standings) = (Game.instance.player.playerChampionshipData, Game.instance.sessionManager.standings);
        return new() { GM = (int)MultiplayerClient.instance.data.mGameMode, Pts = standings.Select((car, i) => car.driver.IsPlayersDriver() ? place.GetPointsForPosition(i + 1) : 0).Sum() };
    }

    /// <summary>Shows a number grow to an amount. Nothing to add leaves everything as it stands.</summary>
    public static IEnumerator<Wait> CountUp(int amount, bool sound, Action<int> show, Action? atEnd = null)
    {
        if (amount == 0) yield break;
        yield return Wait.Seconds(Pause);
        if (sound) UIGame.Current.PlaySound("moneyGain");
        for (var time = 0f; time < Duration;)
        {
            time += Clock.Delta;
            show(Math.Min((int)MathF.Ceiling(Math.Clamp(time / Duration, 0, 1) * amount), amount));
            yield return Wait.Frame;
        }
        if (sound) UIGame.Current.StopSound("moneyGain");
        atEnd?.Invoke();
    }
}
