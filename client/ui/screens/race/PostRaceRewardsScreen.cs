using Career;
using Source = Career.SourceEnum.Source;

/// <summary>
/// Shows the rewards of the race: the places, the prize money with all its parts, and the progress towards promotion.
/// </summary>
public class PostRaceRewardsScreen : UIScreen
{
    public UIRaceRewardsStandings standingWidget;
    public UIRaceRewardsPrizeMoney prizeMoneyWidget;
    public UIRaceRewardsChampionship championshipWidget;
    public UIRaceRewardsEvents eventsWidget;

    /// <summary>For each of <see cref="GameModes"/>, the part of the page that only this kind of race has.</summary>
    public Node[] gameModeContainer;
    public Node championshipPoints;
    private int mGameMode;

    private readonly record struct TraitTweetsToSend(
        Source source,
        DriverInventoryItem driver,
        List<TemporaryTrait> traits);

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        screenName = Texts.RaceResult;
        navBarSettings = PostRace.GetNavigationBarSettings();
        navBarSettings.showChatWidget = false;
        page.Add(out standingWidget).Fill();
        championshipPoints = standingWidget.pointsLabel.Node;
        page.Add(out prizeMoneyWidget).Right(24, 24, 696, 300);
        gameModeContainer =
        [
            .. Enumerable.Range(0, (int)GameModes.Tournament + 1).Select(mode =>
                page.Ui.Box(name: $"{(GameModes)mode}").Right(24, 340, 696, 228).Hidden().Node)
        ];
        In(GameModes.Championship).Add(out championshipWidget).Fill();
        In(GameModes.Event).Add(out eventsWidget).Fill();
        In(GameModes.Tournament).Add<UIRaceRewardsMastersTournament>().Fill();

        UIBuilder In(GameModes mode) => new(gameModeContainer[(int)mode]);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        if (rewards != null) mGameMode = rewards.GM;
        if (mGameMode == 0) mGameMode = (int)GameModes.Championship;
        // The tutorial's championship doesn't lead to promotion, so no progress is shown.
        var isTutorialChampionship =
            Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true
            && mGameMode == (int)GameModes.Championship;
        for (var i = 0; i < gameModeContainer.Length; i++)
            gameModeContainer[i].SetActive(i == mGameMode && !isTutorialChampionship);
        prizeMoneyWidget.Node.Rect.PlaceTopRight(24, 24, 696, prizeMoneyWidget.NeededHeight);
        foreach (var gameModePanel in gameModeContainer)
            gameModePanel.Rect.PlaceTopRight(24, 40 + prizeMoneyWidget.NeededHeight, 696, 228);
        standingWidget.ShowTeamWithOptionalPoints(mGameMode == (int)GameModes.Championship);
        if (mGameMode == (int)GameModes.Event) eventsWidget.Setup(rewards);
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.PostRace_Results);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanContinue && !TryShowSocialPostsAboutTraits()) Continue();
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <summary>
    /// Counts up from 0 to the amount, and shows each number on the way.
    /// If the amount is 0, does nothing, and doesn't call <paramref name="onEnd"/> either.
    /// </summary>
    public static IEnumerator<Wait> CountUp(int amount, bool hasSound, Action<int> show, Action? onEnd = null)
    {
        const float delay = 1, duration = 2;
        if (amount == 0) yield break;
        for (var secondsWaited = 0f; secondsWaited < delay; secondsWaited += Clock.Delta) yield return Wait.NextFrame;
        if (hasSound) AudioManager.instance.moneyGain.Play();
        for (var time = 0f; time < duration;)
        {
            time += Clock.Delta;
            // Doesn't count down to a negative amount, but shows it at once.
            show(Math.Min((int)Math.Ceiling(Math.Min(1, time / duration) * (double)amount), amount));
            yield return Wait.NextFrame;
        }
        if (hasSound) AudioManager.instance.moneyGain.Stop();
        onEnd?.Invoke();
    }

    /// <returns>
    /// Whether there are posts about the drivers' new traits. The page continues when the last one is closed.
    /// </returns>
    private bool TryShowSocialPostsAboutTraits()
    {
        var tweets = new List<TraitTweetsToSend>();
        foreach (var result in PostRaceRewards.GetPostRaceDriverData())
        {
            if (Game.instance.inventoryManager.GetDriverCard(result.ID) is not { } driver) continue;
            List<TemporaryTrait> traits =
            [
                .. result.AddedTraits.Select(id => result.Traits.Find(trait => trait.ID == id)).OfType<TemporaryTrait>()
            ];
            if (traits.Count == 0) continue;
            GameUtility.ShuffleList(traits);
            tweets.Add(new(TweetsAboutPlayerTeam.GetTweetTopicForTrait(traits[0].ID), driver, traits));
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
        // The tutorial shows the page with the materials after one race only.
        var shouldSkipMaterialsPage = Game.instance.tutorialManager is
            { tutorialFirstCoreLoop: true, sessionTutorialId: not TutorialManager.RACE_1 };
        PostRace.ShowNextPage(!shouldSkipMaterialsPage && PostRaceRewards.HasMaterialRewards()
            ? UIScreenType.PostRaceMaterialsScreen
            : null);
    }

    /// <summary>
    /// The points for the places of the player's cars, for use until the backend has sent the real rewards.
    /// </summary>
    public static RewardsResult CreateRewardsFromStandings()
    {
        var progress = Game.instance.player.playerChampionshipData;
        var standings = Game.instance.sessionManager.standings;
        return new()
        {
            GM = (int)MultiplayerClient.instance.data.mGameMode,
            Pts = standings.Select((car, i) => car.driver.IsPlayersDriver() ? progress.GetPointsForPosition(i + 1) : 0)
                .Sum()
        };
    }
}
