/*
 * Checks the home screen together with the logic it relies on: which races are offered,
 * championship logos, friends' leaderboard, driver contracts, event requests and the strategy ban.
 * Some tests call that logic directly and compare its answer. Others open the screen or a single
 * widget through the helpers of InterfaceTest, change the state behind Game.instance and then look
 * at what is shown. Where a change has to be noticed, the test triggers the matching update itself
 * or lets the game run until a condition holds.
 */
using Career;
using Engine;
using Tests.Interface;
using GameModes = VLTShared.GameModes;

namespace Tests.CareerPages;

/// <summary>The home screen: which races can be entered there, and what it says about the team.</summary>
public class HomeScreenTests : InterfaceTest
{
    /// <summary>
    /// Passed to RaceAvailability as the first tier with a tournament. The rows below use tiers 0
    /// and 2 beneath it and tier 5 above it, but not tier 4 itself.
    /// </summary>
    private const int FirstTierWithTournament = 4;

    /// <summary>
    /// <c>open</c> lists the races that the home screen offers. "events+" and "tournament+" mean that the
    /// player can open these pages. Without the +, the home screen only shows that they exist.
    /// </summary>
    [Theory]
    [InlineData(0, false, GameModes.Championship, false, false, "career events")]
    [InlineData(2, false, GameModes.Championship, false, false, "career events+ friends")]
    [InlineData(5, true, GameModes.Exhibition, false, false, "")]
    [InlineData(5, true, GameModes.PlayWithFriends, false, false, "events friends")]
    [InlineData(5, false, GameModes.Championship, false, true, "career tournament+ friends")]
    [InlineData(5, true, GameModes.Exhibition, false, true, "")]
    [InlineData(5, true, GameModes.Tournament, false, true, "tournament+")]
    [InlineData(5, true, GameModes.WMC, false, true, "")]
    [InlineData(5, false, GameModes.Championship, true, false, "events friends")]
    public void Available_races_depend_on_the_players_tier_queue_and_lobby(int series, bool queued, GameModes mode,
        bool isInLobby, bool tournament, string open)
    {
        // The last argument is false in all rows, so the expected texts hold only for that case.
        var availableRaces =
            new RaceAvailability(mode, series, queued, isInLobby, FirstTierWithTournament, tournament, false);
        // The + only reaches the result if the matching ShouldShow property is true as well. A
        // page that could be opened but isn't shown leaves no trace in the text.
        var eventsName = availableRaces.CanOpenEventsPage ? "events+" : "events";
        var tournamentName = availableRaces.CanRaceInTournament ? "tournament+" : "tournament";
        // The order in this array is the order in which a row has to name the races. Races that
        // aren't offered become empty strings and are filtered out, so no double spaces arise.
        // Tier 2 outside the queue gives "career", "events+", "" and "friends", which are joined
        // to "career events+ friends". If nothing is offered, the result is "".
        var openRaceNames = string.Join(' ', new[]
        {
            availableRaces.CanRaceInCareer ? "career" : "",
            availableRaces.ShouldShowEventsPageButton ? eventsName : "",
            availableRaces.ShouldShowTournament ? tournamentName : "",
            availableRaces.CanRaceWithFriends ? "friends" : "",
        }.Where(race => race.Length > 0));
        Assert.Equal(open, openRaceNames);
    }

    /// <summary>
    /// Assert.All goes through all championships before it fails, so one run names every
    /// championship without a logo. An ID that GetChampionship doesn't know fails here, too.
    /// </summary>
    [Fact]
    public void Every_championship_has_a_logo() =>
        Assert.All(Game.instance.seriesManager.series.SelectMany(static tier => tier.Championships),
            static id => Assert.NotNull(Game.instance.seriesManager.GetChampionship(id)!.GetLogoSprite()));

    [Fact]
    public void A_driver_who_needs_retraining_cannot_race_with_friends()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var homeScreen = (HomeScreen)Manager.currentScreen!;
        var driver = Game.instance.player.team.driver1!;
        // The stat changes after the screen has opened, so the need for retraining has to be
        // noticed at the click.
        driver.state.Stats[0] = 200;
        homeScreen.RaceWithFriendsButton.Click();
        // Gives a change of screen the time to happen. Without it, the next assertion could pass
        // just because the change hadn't begun.
        RunSeconds(1);
        Assert.Same(homeScreen, Manager.currentScreen);
        Assert.Contains(Dialogs.openDialogs.Last().Node.GetAllBelow<Label>(shouldIncludeInactive: false),
            static label => label.Text == Localisation.Localise(Texts.RetrainNeeded));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Only_a_player_with_friends_sees_his_place_among_them(bool hasFriends)
    {
        OpenScreen(UIScreenType.HomeScreen);
        var leaderboardWidget = ((HomeScreen)Manager.currentScreen!).leaderboardController;
        var friends = Game.instance.facebookFriendsManager.Friends;
        // The friends that the game starts with would falsify both cases, so the list holds
        // exactly no friend or one.
        friends.Clear();
        if (hasFriends) friends.Add(new());
        var shownLeaderboards = new List<int>();
        // Each pass steps on first and then notes the kind, so the leaderboard shown at the start
        // only counts if the round returns to it. The case without friends is only convincing if
        // six steps cover the whole round.
        for (var leaderboardNumber = 0; leaderboardNumber < 6; leaderboardNumber++)
        {
            leaderboardWidget.SetNextContainer();
            shownLeaderboards.Add((int)leaderboardWidget.currentLeaderboardKind);
        }
        Assert.Equal(hasFriends,
            shownLeaderboards.Contains((int)UIHomeScreenLeaderboardController.ContainerType.FriendsLeaderboard));
    }

    [Fact]
    public void The_home_screen_shows_one_contract_option_for_a_driver_whose_contract_has_expired()
    {
        var car = AddToEmptyPage<UITravelArrangementsDriverWidget>();
        car.Setup(0);
        Assert.False(car.hasContractExpired);
        Game.instance.player.team.driver1!.SetRemainingContractRaceCount(0);
        // The widget is told to look at the contract again, as the test changes the driver behind
        // its back.
        car.UpdateDriverContractStatus();
        Assert.True(car.hasContractExpired);
        // Exactly one of the three nodes may be active. Which one it is doesn't matter here.
        Assert.Single([car.renewContract, car.renegotiateContract, car.wontSignContract], node => node.IsSelfActive);
    }

    /// <summary>
    /// The numbers get the prefix DS before they are looked up, so 22 becomes "DS22". The first row
    /// passes two traits and still expects a single subject. For trait 3 the expected answer is
    /// Count instead of a subject named after a trait.
    /// </summary>
    [Theory]
    [InlineData(new[] { 22, 20 }, SourceEnum.Source.TraitWorseCar)]
    [InlineData(new[] { 27 }, SourceEnum.Source.TraitOpentoOffers)]
    [InlineData(new[] { 3 }, SourceEnum.Source.Count)]
    public void A_post_about_a_drivers_new_traits_mentions_the_worst_one(int[] traitIdsWithoutPrefix,
        SourceEnum.Source expectedPostSubject) =>
        Assert.Equal(expectedPostSubject,
            RankUpScreen.GetTweetKindForNewTraits([
                .. traitIdsWithoutPrefix.Select(design => TraitManager.GetTraitIDFromDesignString($"DS{design}"))
            ]));

    [Fact]
    public void Events_are_requested_only_once_a_day()
    {
        var events = Game.instance.eventManager;
        events.TryUpdateData(true);
        Assert.True(RunUntil(() => events.GetEventData() != null));
        events.TryUpdateData(false);
        // Checked right after the call, without letting the game run, so that a request that had
        // just begun couldn't finish unnoticed.
        Assert.False(events.IsUpdating);
    }

    [Fact]
    public void The_leaderboard_of_an_event_is_requested_only_once_at_a_time()
    {
        var events = Game.instance.eventManager;
        events.TryUpdateData(true);
        Assert.True(RunUntil(() => events.GetEventData() != null));
        bool? first = null, second = null;
        events.TryRefreshLeaderboardsAsync(wasUpdated => first = wasUpdated, false);
        events.TryRefreshLeaderboardsAsync(wasUpdated => second = wasUpdated, false);
        // Assert.False also fails on null. It therefore proves that the second call was refused
        // and that its callback ran before the method returned.
        Assert.False(second);
        Assert.True(RunUntil(() => first == true));
        events.TryRefreshLeaderboardsAsync(wasUpdated => first = wasUpdated, false);
        // The variable was true until now, so the third call must have overwritten it at once. A
        // refresh is thus also refused directly after a successful one.
        Assert.False(first);
    }

    [Fact]
    public void The_weekly_strategy_ban_applies_in_all_series_except_the_lowest()
    {
        var banManager = Game.instance.gmaManager;
        var progress = Game.instance.player.playerChampionshipData.data!;
        Assert.Equal(GmaManager.BanType.Public, banManager.GetBannedStrategyType(banManager.PublicBannedStrat));
        Assert.DoesNotContain(banManager.GetAvailableUnbannedStrats(), card => card.ID == banManager.PublicBannedStrat);
        progress.Series = 0;
        // The ban is worked out anew because the series was changed directly in the data. Only the
        // series at the start and series 0 are tried here.
        banManager.CalculateCombinedBannedStrats();
        Assert.False(banManager.AreStratagiesBanned());
    }
}
