using Career;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Pages show all entries that exist, and update them while they are open.</summary>
public class PageContentTests : InterfaceTest
{
    private static Headquarters Factory => Game.instance.headquarters;

    [Fact]
    public void Offended_drivers_talk_again_to_whom_the_free_reward_has_rescued()
    {
        var (driver, user) = (Game.instance.player.team.driver1!, Game.instance.userDataManager);
        Run.Account.Arrange(call =>
        {
            call.Player[CurrencyType.Money] = 0;
            (call.Driver(driver.itemId).State.Renew, call.Driver(driver.itemId).State.ContractRaceCount) = (false, 0);
            call.Cooldowns.Add(new() { DriverID = driver.itemId, RacesRemaining = 5 });
            user.UpdateDriverCooldownList([.. call.Cooldowns]);
        });
        driver.state.Renew = false;
        Assert.True(user.IsDriverInCooldown(driver, out _));
        Game.instance.retentionRewards.freeRewards.ClaimFreeReward(static _ => { });
        Assert.True(RunUntil(() => driver.state.Renew));
        Assert.False(user.IsDriverInCooldown(driver, out _));
    }

    [Fact]
    public void A_tier_shows_every_card_that_it_unlocks()
    {
        var tier = Enumerable.Range(0, 7).MaxBy(id => Game.instance.seriesManager.GetSeriesData(id)!.GetAllDriversUnlocked().Count);
        var (series, unlocks) = (Game.instance.seriesManager.GetSeriesData(tier)!, Dialogs.GetDialog<UnlocksDialogBox>()!);
        unlocks.Show(tier, 0, true);
        RunSeconds(.2f);
        Assert.Equal((series.GetAllDriversUnlocked().Count, series.GetAllStrategiesUnlocked().Count),
            (unlocks.Node.Below<DriverCard>(alsoInactive: false).Count, unlocks.Node.Below<StrategyCard>(alsoInactive: false).Count));
    }

    [Fact]
    public void A_factory_that_grows_opens_its_next_projects_while_somebody_looks_at_them()
    {
        Run.Account.Arrange(call => (call.Headquarters.IsUpgrading, call.Headquarters.UpgradeTime, call.Headquarters.ProjectInProgress) = (true, call.NowMs + 5_000, null));
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(() => Factory.isUpgrading));
        var level = Factory.hqLevel;
        OpenScreen(UIScreenType.HQProjectsScreen);
        var page = (HQProjectsScreen)Manager.currentScreen!;
        var next = page.tree.nodes.First(node => node.Step.Column == level);
        Assert.Equal(ResearchState.Locked, next.Step.State);
        next.toggle.On = true;
        // The price is shown even before the project can be started.
        Assert.NotEqual("", page.projectSummary.costMoneyText.Text);
        Assert.False(page.projectSummary.buildProjectButton.Node.Active);

        Services.Current.Clock.Move(TimeSpan.FromSeconds(10));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => Factory.hqLevel == level + 1 && next.Step.State != ResearchState.Locked));
    }

    [Fact]
    public void Who_has_finished_a_project_is_free_on_the_page_of_parts_too()
    {
        Run.Account.Arrange(call => call.Headquarters.ProjectInProgress = new() { ProjectID = 10, StaffAllocated = 8, EndTime = call.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var free = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.freeStaff;
        var before = free.Text;

        Services.Current.Clock.Move(TimeSpan.FromSeconds(70));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => !Factory.projects.IsBuilding() && free.Text != before));

        // A player who has seen on the projects' page that this one is finished
        // isn't told again at home, even if the factory's state is loaded again.
        Assert.True(IsToBeTold());
        OpenScreen(UIScreenType.HQProjectsScreen);
        Assert.True(((HQProjectsScreen)Manager.currentScreen!).projectSummary.completeObject.ActiveSelf);
        OpenScreen(UIScreenType.HQScreen);
        Factory.Setup(Factory.data!);
        Assert.False(IsToBeTold());

        static bool IsToBeTold() => Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.ProjectFinished);
    }

    [Fact]
    public void Who_has_finished_a_project_is_free_on_the_page_of_the_team_and_in_the_list_over_it()
    {
        Run.Account.Arrange(call => call.Headquarters.ProjectInProgress = new() { ProjectID = 10, StaffAllocated = 8, EndTime = call.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.MyTeamScreen);
        var (tile, people) = (((MyTeamScreen)Manager.currentScreen!).staffTile.text, Dialogs.GetDialog<StaffDialogBox>()!);
        people.Show(StaffDialogBox.State.Overview);
        var before = (tile.Text, people.availableStaff.Text);

        Services.Current.Clock.Move(TimeSpan.FromSeconds(70));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => !Factory.projects.IsBuilding()));
        RunSeconds(1);
        Assert.NotEqual(before.Item1, tile.Text);
        Assert.NotEqual(before.Item2, people.availableStaff.Text);
    }

    [Fact]
    public void What_the_factory_finishes_is_asked_for_though_the_clock_was_set_back_since_the_last_time()
    {
        HeadquartersUpgrade.OnTimerExpired();
        Services.Current.Clock.Move(TimeSpan.FromHours(-2));
        var asked = Lines.Count;
        HeadquartersUpgrade.OnTimerExpired();
        Assert.Contains(Lines.Skip(asked), static line => line.Text.Contains("HQ_CheckForHQUpdate", StringComparison.Ordinal));
    }

    [Fact]
    public void What_ends_in_an_outage_is_asked_for_once_it_is_over()
    {
        FaultyBackend.Break();
        Services.Current.Clock.Move(TimeSpan.FromHours(2));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.DoesNotContain(Lines, Asks);
        FaultyBackend.Repair();
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.Contains(Lines, Asks);

        static bool Asks(Engine.LogLine line) => line.Text.Contains("HQ_CheckForHQUpdate", StringComparison.Ordinal);
    }

    [Fact]
    public void Drivers_stand_in_the_order_of_the_ratings_that_they_show()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        var trained = drivers.MinBy(driver => driver.GetOverallStat())!;
        Run.Account.Arrange(call => Array.Fill(call.Driver(trained.itemId).State.Stats, 12));
        ReloadCards();
        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(.5f);
        var page = (ScoutingScreen)Manager.currentScreen!;
        int[] shown = [.. page.osaList.Data.Select(driver => Game.instance.inventoryManager.GetDriverCard(driver.ID)!.GetOverallStat())];
        Assert.Equal(shown.OrderDescending(), shown);
    }

    [Fact]
    public void A_board_opens_with_its_leaders_and_the_players_own_row()
    {
        LeaderboardPanel.Rows = _ => [.. Enumerable.Range(0, 60).Select(place => new LeaderboardTableEntry(place, $"Team {place}", default, 600 - place, place == 40))];
        OpenScreen(UIScreenType.LeaderboardScreen);
        var board = ((LeaderboardScreen)Manager.currentScreen!).leaderboards;
        RunSeconds(1);
        Assert.Contains(board.entries.Node.Below<LeaderboardEntry>(alsoInactive: false), row => row.teamName.Text == "Team 0");
        Assert.Equal(("Team 40", true), (board.player.teamName.Text, board.player.Node.Active));
    }

    [Fact]
    public void A_board_that_was_opened_in_an_outage_is_fetched_after_it()
    {
        RunSeconds(60);
        var (boards, fetched) = (Game.instance.leaderboards, 0);
        boards.Updated += () => fetched++;
        FaultyBackend.Break();
        OpenScreen(UIScreenType.LeaderboardScreen);
        RunSeconds(1);
        var before = fetched;
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => fetched > before));
    }

    /// <summary>
    /// Only the replies with leaderboards get lost. The connection stays open, so the game doesn't notice an outage.
    /// </summary>
    [Fact]
    public void An_answer_that_gets_lost_leaves_no_board_empty()
    {
        RunSeconds(60);
        var lost = new HashSet<object>();
        FaultyBackend.Current.Asked += request => FaultyBackend.Break(request is GetLeaderboardRequest or GetLeaderboardAroundPlayerRequest && lost.Add(request) ? FaultyBackend.Trouble.Silent : FaultyBackend.Trouble.None, seconds: .1f);
        var there = new List<bool>();
        Game.instance.eventManager.TryRefreshLeaderboardsAsync(there.Add, true);
        Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(there.Add);
        Game.instance.leaderboards.GetLeaderboardsAsync(there.Add, force: true);
        Assert.True(RunUntil(() => there.Count == 3));
        Assert.DoesNotContain(false, there);
        FaultyBackend.Repair();
    }

    [Fact]
    public void Standings_stay_as_they_are_when_the_tournament_ends()
    {
        RunSeconds(60);
        var (tournament, boards, there) = (Game.instance.tournamentManager, Game.instance.tournamentLeaderboards, false);
        tournament.SetupTournamentData(Career.TournamentClock.At(Career.TournamentClock.RaceDay(tournament.TournamentID, 4)));
        boards.GetLeaderboardsAsync(_ => there = true);
        Assert.True(RunUntil(() => there));
        var last = boards.Shown;
        tournament.SetupTournamentData(Career.TournamentClock.At(Career.TournamentClock.Start(tournament.TournamentID + 1)));
        Assert.False(tournament.TournamentActive);
        Assert.Same(last, boards.Shown);
    }

    [Theory]
    [InlineData(UIScreenType.LeaderboardScreen)]
    [InlineData(UIScreenType.MastersLeaderboardScreen)]
    public void A_board_for_which_another_page_is_still_asking_stands_there_when_it_comes(UIScreenType screen)
    {
        RunSeconds(60);
        var (boards, tournament) = (Game.instance.leaderboards, Game.instance.tournamentLeaderboards);
        FaultyBackend.Break(FaultyBackend.Trouble.Late, seconds: 2);
        boards.GetLeaderboardsAsync(static _ => { });
        tournament.GetLeaderboardsAsync(null);
        LeaderboardPanel.Rows = _ => boards.isRunning || tournament.isRunning ? [] : [new(0, "Corvane", default, 600)];
        OpenScreen(screen);
        Assert.True(RunUntil(() => Manager.currentScreen!.Node.Below<LeaderboardPanel>(alsoInactive: false).FirstOrDefault()?.entries.Data.Count == 1));
    }

    /// <summary>On a short board, the player is the last row. On a long one, he is only shown below it.</summary>
    [Theory]
    [InlineData(30, 30, 31)]
    [InlineData(50, 812, 50)]
    public void Whoever_is_not_among_the_best_is_listed_once_at_most(int teams, int place, int listed)
    {
        var board = new LeaderboardTables.Board
        {
            Rows = [.. Enumerable.Range(0, teams).Select(at => new Career.LeaderboardEntry { PlayerId = $"team-{at}", Position = at, StatValue = 900 - at })],
            Own = new() { PlayerId = MultiplayerClient.instance.data.mPlayfabPlayerID, Position = 812 },
        };
        LeaderboardPanel.Rows = _ => TournamentLeaderboards.GetRows(board);
        OpenScreen(UIScreenType.LeaderboardScreen);
        var panel = ((LeaderboardScreen)Manager.currentScreen!).leaderboards;
        Assert.Equal(listed, panel.entries.Data.Count);
        Assert.Equal(GameUtility.OrdinalString(place + 1), panel.player.teamPosition.Text);
    }

    /// <summary>Team names from earlier versions may contain characters that the game's fonts don't have.</summary>
    [Fact]
    public void An_older_name_can_be_changed_to_what_is_seen_of_it()
    {
        Run.Account.Arrange(call => call.Player.Rename("Night 𓀀 Shift"));
        MultiplayerClient.instance.data.SetPlayerName("Night 𓀀 Shift");
        OpenScreen(UIScreenType.EditProfileScreen);
        var page = ((EditProfileScreen)Manager.currentScreen!).teamNameDialogBox;
        page.Show();
        Assert.True(page.purchaseButton.button.Interactable);
    }

    [Fact]
    public void The_first_name_of_ones_own_is_free_and_the_next_one_costs_what_its_button_says()
    {
        var account = MultiplayerClient.instance.data;
        var founded = Career.BoardTeams.Founded(account.mPlayfabPlayerID).First();
        Run.Account.Arrange(call => call.Player.Rename(founded));
        account.SetPlayerName(founded);
        OpenScreen(UIScreenType.EditProfileScreen);
        var page = ((EditProfileScreen)Manager.currentScreen!).teamNameDialogBox;
        page.Show();
        foreach (var (name, price) in new[] { ("Night Shift", 0), ("Early Shift", 20) })
        {
            var tokens = Game.instance.financeManager.tokens;
            page.nameInputField.Text = name;
            page.OnNameChanged(name);
            Assert.Equal(price == 0 ? Localisation.Localise(Texts.Free) : $"{UIConstants.TOKEN_ICON} {price}", page.purchaseButton.currency.Text);
            page.purchaseButton.OnButton();
            ConfirmPrice();
            Assert.True(RunUntil(() => account.mPlayerName == name));
            Assert.Equal(tokens - price, Game.instance.financeManager.tokens);
            RunSeconds(1);
        }

        // A name that differs only in spaces at its ends doesn't count as a new name.
        page.OnNameChanged("Early Shift ");
        Assert.False(page.purchaseButton.button.Interactable);
    }

    [Fact]
    public void A_finished_season_pass_stands_at_the_end_of_its_road()
    {
        var pass = Game.instance.seasonPassManager;
        pass.playerData!.totalValue = 999;
        Assert.True(pass.IsComplete);
        OpenScreen(UIScreenType.SeasonPassScreen);
        Assert.Equal(Localisation.Format(Texts.Level, pass.mSeasonPassData!.data.levels - 1), ((SeasonPassScreen)Manager.currentScreen!).level.Text);
    }

    [Fact]
    public void A_members_clock_runs_to_his_next_pay()
    {
        OpenScreen(UIScreenType.StoreScreen);
        StoreScreenBundleItem.Buy(Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID)!);
        Assert.True(RunUntil(() => Game.instance.vipManager.HasVIPToCollect()));
        Game.instance.vipManager.CollectVIP(null, null);
        Assert.True(RunUntil(() => !Game.instance.vipManager.HasVIPToCollect()));
        Assert.InRange(StoreScreenVIP.All().Single().Ends!.Value - Services.Current.Clock.UtcNow, TimeSpan.Zero, TimeSpan.FromDays(1));
    }

    [Theory]
    [InlineData(12, 12)]
    [InlineData(-12, 1)]
    public void Points_that_are_won_are_counted_and_those_that_are_lost_told_at_once(int points, int steps)
    {
        var seen = new List<int>();
        for (var count = PostRaceRewardsScreen.CountUp(points, false, seen.Add); count.MoveNext();) Run.World.RunFrames(1);
        Assert.Equal(points, seen[^1]);
        Assert.Equal(steps, seen.Distinct().Count());
        Assert.Equal(seen.OrderBy(Math.Abs), seen);
    }

    [Fact]
    public void Whoever_is_free_and_whoever_is_at_work_are_all_people_that_there_are()
    {
        Run.Account.Arrange(call => call.Headquarters.ProjectInProgress = new() { ProjectID = 10, StaffAllocated = 2, EndTime = call.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.HQScreen);
        var people = ((HQScreen)Manager.currentScreen!).staffWidget;
        Assert.True(Number(people.avalibleStaff) > 0);
        Assert.Equal(Number(people.currentStaff), Number(people.avalibleStaff) + Number(people.occupiedStaff));

        static int Number(Engine.Label label) => int.Parse(string.Concat(label.Text.SkipWhile(letter => !char.IsAsciiDigit(letter)).TakeWhile(char.IsAsciiDigit)));
    }

    [Fact]
    public void Of_two_drivers_the_better_one_is_shown_to_be_better()
    {
        var drivers = Game.instance.inventoryManager.Drivers.OrderBy(driver => driver.GetOwnOverall()).ToList();
        var card = Put<UIReplaceDriver>();
        card.Setup(drivers[^1], "");
        card.CompareWith(drivers[0]);
        Assert.Equal($"+{drivers[^1].GetOwnOverall() - drivers[0].GetOwnOverall()}", card.gain.Text);
    }

    [Fact]
    public void The_end_of_a_week_tells_the_place_on_each_board()
    {
        var (results, week) = (Game.instance.endSeasonRewards.results, Dialogs.GetDialog<SeasonRewardDialogBox>()!);
        (results.RewardsToCollect, results.PlayerLeagueTier) = (EndSeasonRewardsStatus.Available, nameof(LeaderboardTier.Silver));
        (results.PlayerLeaguePosition, results.PlayerGlobalPosition, results.PlayerFriendsPosition) = (4, 36, 1);
        week.Show();
        Assert.Equal(["4th", "36th", "2nd"], new[] { week.leagueObject, week.globalObject, week.friendsObject }.Select(board => board.positionLabel.Text));
    }

    [Fact]
    public void The_place_among_friends_is_that_of_the_own_row()
    {
        Run.Open(nameof(UIScreenType.RaceWithFriendsResultsScreen));
        var page = (RaceWithFriendsResultsScreen)Manager.currentScreen!;
        var own = page.teams[RaceWithFriendsResultsScreen.Result().Teams.ToList().FindIndex(team => team.Mine)];
        Assert.Equal(GameUtility.OrdinalString(int.Parse(own.position.Text)), page.playerPosition.Text);
    }

    [Fact]
    public void Every_set_of_tyres_can_be_read_in_the_results_however_short_it_lasted()
    {
        Run.Open(nameof(UIScreenType.PostRaceSessionScreen));
        var row = Manager.currentScreen!.Node.Below<UITyreHistoryEntry>(alsoInactive: false)[0];
        foreach (var laps in (int[][])[[5, 5, 1, 1], [3, 3, 3, 2, 1], [1, 1]])
        {
            row.strategy.Setup([.. laps.Select((count, i) => new SessionStints.SessionStintData { changedTyres = i > 0, lapCount = count, startingLap = 1 + laps.Take(i).Sum() })], Theme.Bone);
            Run.World.RunFrames(5);
            var shown = row.Node.Below<UITyreHistoryStrategyEntry>(alsoInactive: false);
            Assert.Equal(laps, shown.Select(stint => int.Parse(stint.laps.Text)));
            Assert.All(shown, stint => Assert.True(stint.laps.Node.Rect.Width > 0 && !stint.laps.Truncated));
        }
    }

    [Fact]
    public void The_first_prize_is_what_the_winner_gets() =>
        Assert.All(Game.instance.seriesManager.series.SelectMany(series => series.Championships).Select(id => Game.instance.seriesManager.GetChampionship(id)!),
            championship => Assert.Equal(Game.instance.seriesManager.GetPerRacePayments(championship)?.DefaultIfEmpty().Max() ?? 0, ChampionshipLooks.FirstPrize(championship)));

    [Fact]
    public void Pages_after_a_race_tell_its_place_and_what_the_next_level_takes()
    {
        Run.Open($"{UIScreenType.PostRaceRewardsScreen}{SampleFinish.Tournament}");
        RunSeconds(3);
        var last = Manager.currentScreen!.Node.Below<UIDayResult>(alsoInactive: false).Last(race => race.positionLabel.Text.Length > 0);
        Assert.Equal(GameUtility.OrdinalString(PostRaceRewards.GetPostRaceRewards()!.TournamentPos + 1), last.positionLabel.Text);

        Array.Clear(Game.instance.userDataManager.GetDevelopmentItems()!);
        Run.Open($"{UIScreenType.PostRaceMaterialsScreen}");
        var needs = Manager.currentScreen!.Node.Below<UIMaterialNeed>(alsoInactive: false).Where(need => need.needed.Node.Active && need.needed.Text.Length > 0).ToList();
        Assert.NotEmpty(needs);
        Assert.All(needs, need => Assert.Equal(need.progress.Value, Figure(need.held) / (float)Figure(need.needed), .01f));
    }

    [Fact]
    public void A_worn_part_tells_how_good_it_can_be_and_a_short_factory_who_has_how_many_people()
    {
        var (team, part) = (Game.instance.player.team, Game.instance.partsManager.carParts.GetPart(0, PartType.Brakes)!);
        part.performance = part.maxPerformance - 7;
        Dialogs.GetDialog<PartDecayDialogBox>()!.Show(part, 0, static () => { });
        Assert.Equal(part.maxPerformance, Figure(Dialogs.GetDialog<PartDecayDialogBox>()!.maxPerformance));

        var staff = Dialogs.GetDialog<StaffWarningDialogBox>()!;
        staff.Show(Game.instance.inventoryManager.Drivers.First(driver => team.GetCar(driver) == null), 30, 5, 10, 20, static () => { });
        Assert.Contains("10", Words(staff.driver1));
        Assert.Contains("20", Words(staff.driver2));

        static string Words(Engine.Component row) => string.Join(' ', row.Node.Below<Engine.Label>(alsoInactive: false).Select(label => label.VisibleText));
    }

    [Theory]
    [InlineData(0, true)]
    [InlineData(1, false)]
    public void Whoever_was_promised_the_better_car_reads_whether_he_has_it(int better, bool isKept)
    {
        Game.instance.player.team.driver1!.state.Contract = new() { CarQuality = GameEnums.CarQuality.Best };
        Game.instance.partsManager.carParts.GetPart(better, PartType.Brakes)!.performance += 20;
        OpenScreen(UIScreenType.CarDetailsScreen);
        var promise = ((CarDetailsScreen)Manager.currentScreen!).promisedBestCar;
        Assert.Equal((isKept, !isKept), (promise.hasBestCar.Active, promise.doesntHaveBestCar.Active));
        Assert.Empty(Legibility.FindLostTexts(promise.Node));
    }

    private static int Figure(Engine.Label label) => int.Parse(string.Concat(label.VisibleText.Where(char.IsAsciiDigit)));
}
