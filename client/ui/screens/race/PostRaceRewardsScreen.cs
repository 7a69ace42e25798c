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
        standingWidget.ShowPoints(mGameMode == (int)GameModes.Championship);
        if (mGameMode == (int)GameModes.Event) eventsWidget.Setup(rewards);
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.PostRace_Results);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanGoOn && !SendTraitTweets()) Continue();
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <summary>Shows a number grow to an amount. Nothing to add leaves everything as it stands.</summary>
    public static IEnumerator<Wait> CountUp(int amount, bool sound, Action<int> show, Action? atEnd = null)
    {
        const float pause = 1, duration = 2;
        if (amount == 0) yield break;
        for (var waited = 0f; waited < pause; waited += Clock.Delta) yield return Wait.Frame;
        if (sound) UIGame.Current.PlaySound("moneyGain");
        for (var time = 0f; time < duration;)
        {
            time += Clock.Delta;
            // What is lost is told at once.
            show(Math.Min((int)Math.Ceiling(Math.Min(1, time / duration) * (double)amount), amount));
            yield return Wait.Frame;
        }
        if (sound) UIGame.Current.StopSound("moneyGain");
        atEnd?.Invoke();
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
            Game.instance.tweetManager.SendTweet(source, driver, i == tweets.Count - 1 ? Continue : null, false,
                new TweetAccesssoryData(TweetAccesssoryData.TweetDecoration.PersonalityTrait) { traits = traits });
        }
        return tweets.Count > 0;
    }

    private void Continue()
    {
        continueButtonInteractable = false;
        // Newcomers are shown them once.
        var isKnown = Game.instance.tutorialManager is { tutorialFirstCoreLoop: true, sessionTutorialId: not TutorialManager.RACE_1 };
        PostRace.GoOn(!isKnown && PostRaceRewards.HasMaterialRewards() ? UIScreenType.PostRaceMaterialsScreen : null);
    }

    /// <summary>Before the backend has judged the race: the points that the places are worth.</summary>
    public static RewardsResult FromStandings()
    {
        var (place, standings) = (Game.instance.player.playerChampionshipData, Game.instance.sessionManager.standings);
        return new() { GM = (int)MultiplayerClient.instance.data.mGameMode, Pts = standings.Select((car, i) => car.driver.IsPlayersDriver() ? place.GetPointsForPosition(i + 1) : 0).Sum() };
    }
}
