/*
 * Drives the running game through its career pages and dialogs and compares what they show with
 * the state behind them. Several tests edit the sample account in the backend, make the client ask
 * for it, for example with HeadquartersUpgrade.OnTimerExpired, and then wait with RunUntil until
 * the client's managers have followed. Others write straight into the managers reached through
 * Game.instance, or call a dialog's Show method. Where a page has to update while it is open, the
 * old text is stored first, the clock is shifted past an end time, and CheckRefreshTimers lets the
 * game notice it.
 */
using Backend;
using Career;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Pages show all entries that exist, and update them while they are open.</summary>
public class PageContentTests : InterfaceTest
{
    /// <summary>
    /// Looked up anew on each access, so a condition given to RunUntil as a lambda reads the
    /// current state on every check.
    /// </summary>
    private static Headquarters Factory => Game.instance.headquarters;

    /// <summary>
    /// The refusal is set on both sides, in the backend account and in the client's driver and
    /// cooldown list. Claiming the free reward is the only action after that, so both must be
    /// cleared by what follows from the claim.
    /// </summary>
    [Fact]
    public void A_player_who_has_run_out_of_money_can_negotiate_again_with_a_driver_who_had_refused_him()
    {
        var driver = Game.instance.player.team.driver1!;
        var userData = Game.instance.userDataManager;
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Player[CurrencyType.Money] = 0;
            account.Driver(driver.itemId).State.IsWillingToRenewContract = false;
            account.Driver(driver.itemId).State.ContractRaceCount = 0;
            account.DriverNegotiationCooldowns.Add(new() { DriverID = driver.itemId, RacesRemaining = 5 });
            // The spread builds a new list for the client, so entries that the backend later adds
            // or removes don't appear in the client's list by themselves.
            userData.UpdateDriverCooldownList([.. account.DriverNegotiationCooldowns]);
        });
        driver.state.IsWillingToRenewContract = false;
        // Proves that the cooldown is in force beforehand. Without this check the last assertion
        // would also pass if the cooldown had never reached the client.
        Assert.True(userData.IsDriverInCooldown(driver, out _));
        // The callback ignores its result, because the test waits for the driver's state to change
        // instead.
        Game.instance.retentionRewards.freeRewards.ClaimFreeReward(static _ => { });
        Assert.True(RunUntil(() => driver.state.IsWillingToRenewContract));
        Assert.False(userData.IsDriverInCooldown(driver, out _));
    }

    [Fact]
    public void The_dialog_about_a_championship_tier_shows_every_driver_and_strategy_that_it_unlocks()
    {
        // Of the tiers 0 to 6, takes the one that unlocks the most drivers, so that the dialog has
        // many cards to show. If several tiers tie, MaxBy returns the first of them.
        var tier = Enumerable.Range(0, 7)
            .MaxBy(id => Game.instance.seriesManager.GetSeriesData(id)!.GetAllDriversUnlocked().Count);
        var series = Game.instance.seriesManager.GetSeriesData(tier)!;
        var unlocks = Dialogs.GetDialog<UnlocksDialogBox>()!;
        unlocks.Show(tier, 0, true);
        RunSeconds(.2f);
        // Only active cards count, so cards that the dialog keeps but hides don't distort the
        // numbers. Comparing both counts as one pair shows both in the message if either is wrong.
        Assert.Equal((series.GetAllDriversUnlocked().Count, series.GetAllStrategiesUnlocked().Count),
            (unlocks.Node.GetAllBelow<DriverCard>(shouldIncludeInactive: false).Count,
                unlocks.Node.GetAllBelow<StrategyCard>(shouldIncludeInactive: false).Count));
    }

    /// <summary>
    /// The page is opened while the upgrade is still running and is not opened again afterwards.
    /// The node found at the start must therefore change its own state when the new level arrives.
    /// </summary>
    [Fact]
    public void A_finished_factory_upgrade_unlocks_the_next_projects_on_the_open_page()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Headquarters.IsUpgrading = true;
            account.Headquarters.UpgradeTime = account.NowMs + 5_000;
            account.Headquarters.ProjectInProgress = null;
        });
        // The account was only changed in the backend. This call makes the client ask for the
        // factory's state, and the next line waits until the reply has been applied.
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(() => Factory.isUpgrading));
        // Must be read before the clock is shifted, since the final check expects exactly one
        // level more.
        var level = Factory.hqLevel;
        OpenScreen(UIScreenType.HQProjectsScreen);
        var page = (HQProjectsScreen)Manager.currentScreen!;
        // A project in the column with the number of the current level is the nearest one that is
        // still locked. At level 3, for instance, a node in column 3 is locked and has to open at
        // level 4.
        var next = page.tree.nodes.First(node => node.Step.Column == level);
        Assert.Equal(ResearchState.Locked, next.Step.State);
        next.toggle.On = true;
        // The price is shown even before the project can be started.
        Assert.NotEqual("", page.projectSummary.costMoneyText.Text);
        Assert.False(page.projectSummary.buildProjectButton.Node.Active);

        // Ten seconds go well past the five that the upgrade still needs. Shifting the clock only
        // makes the upgrade due; the check of the refresh timers is what makes the game act on it.
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(10));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => Factory.hqLevel == level + 1 && next.Step.State != ResearchState.Locked));
    }

    /// <summary>
    /// Follows one project from its start to its end with the parts page open, then checks how
    /// often its completion is announced. The project occupies eight staff for 60 seconds, so the
    /// text for free staff has to change when it ends.
    /// </summary>
    [Fact]
    public void Staff_who_have_finished_a_project_are_shown_as_available_on_the_parts_page()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Headquarters.ProjectInProgress = new()
                { ProjectID = 10, StaffAllocated = 8, EndTime = account.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        // The method group is bound to the projects object that exists at this moment, whereas the
        // lambda further down reads Factory.projects again on each check.
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var free = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.freeStaff;
        var previousStaffText = free.Text;

        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(70));
        HeadquartersUpgrade.CheckRefreshTimers();
        // Waits for both conditions together, because the label may change some frames after the
        // project has ended.
        Assert.True(RunUntil(() => !Factory.projects.IsBuilding() && free.Text != previousStaffText));

        // If the player has already seen on the projects page that a project is finished, the game doesn't
        // announce it again on the home screen, even if it loads the factory's state again.
        Assert.True(IsAnnouncementQueued());
        OpenScreen(UIScreenType.HQProjectsScreen);
        // Confirms that the player really sees the finished project here, which is the condition
        // for dropping the announcement.
        Assert.True(((HQProjectsScreen)Manager.currentScreen!).projectSummary.completeObject.IsSelfActive);
        OpenScreen(UIScreenType.HQScreen);
        // Feeds the factory the data it already holds, which stands for loading the same state
        // again. The finished project is still part of it, so this is where a second announcement
        // would be queued.
        Factory.Setup(Factory.data!);
        Assert.False(IsAnnouncementQueued());

        static bool IsAnnouncementQueued() =>
            Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .ProjectFinished);
    }

    /// <summary>
    /// The dialog is opened on top of the team page, so one finished project must update two
    /// displays that are open at the same time.
    /// </summary>
    [Fact]
    public void Staff_who_have_finished_a_project_are_shown_as_available_on_the_team_page_and_in_the_staff_dialog()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Headquarters.ProjectInProgress = new()
                { ProjectID = 10, StaffAllocated = 8, EndTime = account.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.MyTeamScreen);
        var tile = ((MyTeamScreen)Manager.currentScreen!).staffTile.text;
        var staffDialog = Dialogs.GetDialog<StaffDialogBox>()!;
        staffDialog.Show(StaffDialogBox.State.Overview);
        // Both texts are stored while the eight staff are still busy. The test only requires that
        // they change, not what they change to.
        var previousStaffTexts = (tile.Text, staffDialog.availableStaff.Text);

        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(70));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => !Factory.projects.IsBuilding()));
        // The wait above ends as soon as the state has changed. The extra second gives the tile
        // and the dialog time to show it.
        RunSeconds(1);
        Assert.NotEqual(previousStaffTexts.Item1, tile.Text);
        Assert.NotEqual(previousStaffTexts.Item2, staffDialog.availableStaff.Text);
    }

    /// <summary>
    /// The first call happens at the normal time and the second at a time two hours earlier. A
    /// limit that compares the present with the time of the last request would see a negative span
    /// here and must not block the second request.
    /// </summary>
    [Fact]
    public void The_game_checks_for_finished_factory_work_even_after_the_clock_was_set_back()
    {
        HeadquartersUpgrade.OnTimerExpired();
        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(-2));
        // The first call may have logged the same request, so only lines added after this count
        // are searched.
        var previousLineCount = LogLines.Count;
        HeadquartersUpgrade.OnTimerExpired();
        Assert.Contains(LogLines.Skip(previousLineCount),
            static line => line.Text.Contains("HQ_CheckForHQUpdate", StringComparison.Ordinal));
    }

    /// <summary>
    /// The same check is made during and after the outage. Two hours are skipped to make it due; it
    /// must send nothing while the backend is unreachable, and must still be due once the
    /// connection is back, without more time passing.
    /// </summary>
    [Fact]
    public void After_an_outage_the_game_checks_for_finished_factory_work()
    {
        FaultyBackend.Break();
        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(2));
        HeadquartersUpgrade.CheckRefreshTimers();
        // Searches the whole log, so it also requires that no such request was made before the
        // outage.
        Assert.DoesNotContain(LogLines, IsFactoryRequest);
        FaultyBackend.Repair();
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.Contains(LogLines, IsFactoryRequest);

        static bool IsFactoryRequest(Engine.LogLine line) =>
            line.Text.Contains("HQ_CheckForHQUpdate", StringComparison.Ordinal);
    }

    [Fact]
    public void Drivers_are_sorted_by_the_ratings_that_are_shown()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        // Takes the weakest driver who can be hired and overwrites all his stats, so a list that
        // is still sorted by his former rating can end up in the wrong order.
        var trainedDriver = drivers.MinBy(driver => driver.GetOverallStat())!;
        Run.SampleAccount.EditAccountInBackend(account =>
            Array.Fill(account.Driver(trainedDriver.itemId).State.Stats, 12));
        // The stats were changed only in the backend, so the client has to load the inventory
        // again before the page is opened.
        ReloadInventoryFromBackend();
        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(.5f);
        var page = (ScoutingScreen)Manager.currentScreen!;
        // Takes the drivers in the order of the page's list and looks up the rating of each one's
        // card in the inventory.
        int[] shownRatings =
        [
            .. page.osaList.Data.Select(driver =>
                Game.instance.inventoryManager.GetDriverCard(driver.ID)!.GetOverallStat())
        ];
        // Compares the ratings with a sorted copy of themselves. Drivers with equal ratings may
        // therefore appear in either order.
        Assert.Equal(shownRatings.OrderDescending(), shownRatings);
    }

    [Fact]
    public void A_leaderboard_opens_with_its_leaders_and_the_players_own_row()
    {
        Run.SampleAccount.EditAccountInBackend(account => account.Player.Statistics.Set("PrizeMoneyBronze", 4_000));
        OpenScreen(UIScreenType.LeaderboardScreen);
        var board = ((LeaderboardScreen)Manager.currentScreen!).leaderboards;
        RunSeconds(1);
        // Looks for the leader among the visible rows, while the next check concerns the separate
        // row that the panel keeps for the player.
        Assert.Contains(board.entries.Node.GetAllBelow<LeaderboardEntry>(shouldIncludeInactive: false),
            row => row.teamPosition.Text == "1st");
        Assert.Equal(("Corvane", true), (board.player.teamName.Text, board.player.Node.Active));
    }

    /// <summary>
    /// The page is opened during the outage and the test does nothing afterwards except restore the
    /// connection. The update must therefore come from the game itself.
    /// </summary>
    [Fact]
    public void A_leaderboard_that_was_opened_during_an_outage_is_fetched_after_it()
    {
        RunSeconds(60);
        var leaderboards = Game.instance.leaderboards;
        var leaderboardUpdateCount = 0;
        leaderboards.LeaderboardsUpdated += () => leaderboardUpdateCount++;
        FaultyBackend.Break();
        OpenScreen(UIScreenType.LeaderboardScreen);
        RunSeconds(1);
        // Updates reported before or during the outage are counted here, so that only a later one
        // can fulfil the last condition.
        var previousUpdateCount = leaderboardUpdateCount;
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => leaderboardUpdateCount > previousUpdateCount));
    }

    /// <summary>
    /// Only the replies with leaderboards get lost. The connection stays open, so the game doesn't notice an outage.
    /// </summary>
    [Fact]
    public void A_leaderboard_is_requested_again_if_a_reply_gets_lost()
    {
        RunSeconds(60);
        // Remembers which requests have already lost a reply. Add returns true only the first
        // time, so a request loses its first reply and gets through when the same object is sent
        // again. A retry with a new, unequal object would lose its reply too.
        var requestsWithLostReply = new HashSet<object>();
        // Runs for each request that is sent and sets the fault anew. The type test comes first,
        // so other requests are never added to the set and get the setting without a fault.
        FaultyBackend.Current.RequestSent += request =>
            FaultyBackend.Break(request is GetLeaderboardRequest or GetLeaderboardAroundPlayerRequest
                && requestsWithLostReply.Add(request)
                    ? FaultyBackend.ConnectionFault.Silent
                    : FaultyBackend.ConnectionFault.None, seconds: .1f);
        // Each of the three calls reports success or failure once through Add. Three entries
        // without a false mean that every one of them recovered from its lost reply.
        var results = new List<bool>();
        Game.instance.eventManager.TryRefreshLeaderboardsAsync(results.Add, true);
        Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(results.Add);
        Game.instance.leaderboards.GetLeaderboardsAsync(results.Add, force: true);
        Assert.True(RunUntil(() => results.Count == 3));
        Assert.DoesNotContain(false, results);
        // Ends whatever fault the last request has set.
        FaultyBackend.Repair();
    }

    [Fact]
    public void The_standings_stay_on_screen_when_the_tournament_ends()
    {
        RunSeconds(60);
        var tournament = Game.instance.tournamentManager;
        var leaderboards = Game.instance.tournamentLeaderboards;
        var isLoaded = false;
        // Puts the tournament at the beginning of one of its race days, so that there are
        // standings to load.
        tournament.SetupTournamentData(
            Career.TournamentSchedule.At(Career.TournamentSchedule.GetRaceDayStart(tournament.TournamentID, 4)));
        // The flag is set whatever the result is, so it only says that the request has come to an
        // end.
        leaderboards.GetLeaderboardsAsync(_ => isLoaded = true);
        Assert.True(RunUntil(() => isLoaded));
        var last = leaderboards.ShownLeaderboard;
        tournament.SetupTournamentData(
            Career.TournamentSchedule.At(Career.TournamentSchedule.Start(tournament.TournamentID + 1)));
        Assert.False(tournament.TournamentActive);
        // Compares references, not contents: the end of the tournament may neither clear the table
        // nor replace it with an equal one.
        Assert.Same(last, leaderboards.ShownLeaderboard);
    }

    /// <summary>
    /// Both kinds of leaderboard are requested before the page opens, and every reply takes two
    /// seconds. The page thus opens while its data is still on the way and has to show a result
    /// that it may not have requested itself.
    /// </summary>
    [Theory]
    [InlineData(UIScreenType.LeaderboardScreen)]
    [InlineData(UIScreenType.MastersLeaderboardScreen)]
    public void A_leaderboard_that_another_page_has_already_requested_appears_when_it_arrives(UIScreenType screen)
    {
        RunSeconds(60);
        var leaderboards = Game.instance.leaderboards;
        var tournament = Game.instance.tournamentLeaderboards;
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            // Both statistics get the same value, so one condition fits both screens.
            account.Player.Statistics.Set("PrizeMoneyBronze", 20_000);
            account.Player.Statistics.Set("Masters", 20_000);
        });
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, seconds: 2);
        leaderboards.GetLeaderboardsAsync(static _ => { });
        tournament.GetLeaderboardsAsync(null);
        OpenScreen(screen);
        // Looks for a first row with the player's 20,000. As long as no panel is visible or its
        // list is empty, the pattern simply doesn't match and the wait goes on.
        Assert.True(RunUntil(() =>
            Manager.currentScreen!.Node.GetAllBelow<LeaderboardPanel>(shouldIncludeInactive: false).FirstOrDefault()
                ?.entries.Data is [{ Value: 20_000 }, ..]));
    }

    /// <summary>
    /// If the leaderboard is short, the player is in its last row. If
    /// it is long, he is only shown in a separate row below.
    /// </summary>
    [Theory]
    [InlineData(30, 30, 31)]
    [InlineData(50, 812, 50)]
    public void The_player_is_in_the_last_row_of_a_short_leaderboard_and_in_a_separate_row_below_a_long_one(int teams,
        int place, int listedTeamCount)
    {
        // The stored entry says 812 in both cases. With 30 teams the player is added as row 31 and
        // must be shown as 31st, whatever the entry says. With 50 teams the list stays at 50 rows,
        // and his separate row shows the stored position plus one, 813th.
        var board = new LeaderboardTables.Board
        {
            Rows =
            [
                .. Enumerable.Range(0, teams).Select(index => new Career.LeaderboardEntry
                    { PlayerId = $"team-{index}", Position = index, StatValue = 900 - index })
            ],
            PlayerEntry = new() { PlayerId = MultiplayerClient.instance.data.mPlayfabPlayerID, Position = 812 },
        };
        OpenScreen(UIScreenType.LeaderboardScreen);
        // The page fetches its own data when it opens. Replacing the table before that has ended
        // would let the reply overwrite the test's rows.
        Assert.True(RunUntil(() => !Game.instance.leaderboards.isRunning));
        Game.instance.leaderboards.tables[LeaderboardType.League] = board;
        // The table was swapped behind the page's back, so the page has to be told to read it
        // again.
        Manager.currentScreen!.Refresh();
        var panel = ((LeaderboardScreen)Manager.currentScreen!).leaderboards;
        Assert.Equal(listedTeamCount, panel.entries.Data.Count);
        Assert.Equal(GameUtility.OrdinalString(place + 1), panel.player.teamPosition.Text);
    }

    /// <summary>Team names from earlier versions may contain characters that the game's fonts don't have.</summary>
    [Fact]
    public void The_player_can_remove_characters_that_cannot_be_displayed_from_his_team_name()
    {
        // The name is set in the backend and in the client, because the dialog works with the
        // client's copy while the account has to agree with it.
        Run.SampleAccount.EditAccountInBackend(account => account.Player.Rename("Night 𓀀 Shift"));
        MultiplayerClient.instance.data.SetPlayerName("Night 𓀀 Shift");
        OpenScreen(UIScreenType.EditProfileScreen);
        var nameDialog = ((EditProfileScreen)Manager.currentScreen!).teamNameDialogBox;
        nameDialog.Show();
        // Nothing has been typed. What the dialog fills in by itself must already count as a valid
        // new name.
        Assert.True(nameDialog.purchaseButton.button.Interactable);
    }

    [Fact]
    public void The_first_change_of_the_team_name_is_free_and_the_next_one_costs_the_price_on_the_button()
    {
        var account = MultiplayerClient.instance.data;
        // The free change applies to a player who still has a generated name, so the test starts
        // with one that belongs to his own ID.
        var generatedName = Career.TeamNameGenerator.GetDefaultTeamNames(account.mPlayfabPlayerID).First();
        Run.SampleAccount.EditAccountInBackend(call => call.Player.Rename(generatedName));
        account.SetPlayerName(generatedName);
        OpenScreen(UIScreenType.EditProfileScreen);
        var nameDialog = ((EditProfileScreen)Manager.currentScreen!).teamNameDialogBox;
        nameDialog.Show();
        // The order matters: the first name replaces the generated one and is free, and the second
        // then replaces a chosen name and costs 20 tokens.
        foreach (var (name, price) in new[] { ("Night Shift", 0), ("Early Shift", 20) })
        {
            // Read again for each name, so that each purchase is measured by itself.
            var tokens = Game.instance.financeManager.tokens;
            nameDialog.nameInputField.Text = name;
            // The handler is called directly with the same text, so the test doesn't depend on the
            // input field raising an event when its text is set from code.
            nameDialog.OnNameChanged(name);
            Assert.Equal(price == 0 ? Localisation.Localise(Texts.Free) : $"{UIConstants.TOKEN_ICON} {price}",
                nameDialog.purchaseButton.currency.Text);
            nameDialog.purchaseButton.OnButton();
            ConfirmPayment();
            // The name changes only when the purchase has gone through, so the tokens are compared
            // after that.
            Assert.True(RunUntil(() => account.mPlayerName == name));
            Assert.Equal(tokens - price, Game.instance.financeManager.tokens);
            RunSeconds(1);
        }

        // A name that differs only in spaces at its ends doesn't count as a new name.
        nameDialog.OnNameChanged("Early Shift ");
        Assert.False(nameDialog.purchaseButton.button.Interactable);
    }

    [Fact]
    public void A_finished_season_pass_shows_its_last_level()
    {
        var seasonPassManager = Game.instance.seasonPassManager;
        seasonPassManager.playerData!.totalValue = 999;
        // Makes sure that 999 points really complete the pass, or the level shown would be that of
        // an unfinished one.
        Assert.True(seasonPassManager.IsComplete);
        OpenScreen(UIScreenType.SeasonPassScreen);
        // Levels are numbered from zero here. A pass with 30 levels must show 29 at its end.
        Assert.Equal(Localisation.Format(Texts.Level, seasonPassManager.mSeasonPassData!.data.levels - 1),
            ((SeasonPassScreen)Manager.currentScreen!).level.Text);
    }

    /// <summary>When a season pass comes again, it gives tokens in place of what the player already has.</summary>
    [Fact]
    public void A_season_pass_gives_exactly_the_tokens_that_it_shows_even_when_it_comes_again()
    {
        var seasonPassManager = Game.instance.seasonPassManager;
        Run.SampleAccount.EditAccountInBackend(account => account.Player.Grant("viptoken", "viptoken", account.Now));
        // The first round hands out the rewards and the second meets a player who already owns
        // them. Progress is set to 999 and the claims are cleared before each round, in the
        // backend and in the client, so that every level can be claimed again.
        for (var season = 0; season < 2; season++)
        {
            Run.SampleAccount.EditAccountInBackend(account =>
            {
                var progress = SeasonPasses.GetCurrentProgress(account);
                progress.totalValue = 999;
                progress.premiumClaims.Clear();
            });
            seasonPassManager.playerData!.premiumClaims.Clear();
            for (var level = 0; level < seasonPassManager.mSeasonPassData!.data.levels; level++)
            {
                // Read before the claim, because what the player owns afterwards can change the
                // reward that is shown.
                var shownReward = seasonPassManager.GetReward(level, SeasonPassClaimPath.Premium)!.reward;
                Payout? payout = null;
                seasonPassManager.ClaimRewards(level, SeasonPassClaimPath.Premium, (_, received) => payout = received);
                Assert.True(RunUntil(() => payout != null));
                // If 50 tokens are shown, exactly 50 must arrive. For any other kind of reward the
                // expected number is zero, so tokens that the page didn't mention also fail the
                // test.
                Assert.Equal(
                    shownReward.rewardType == GlobalPlayerReward.RewardType.PaddockTokens ? shownReward.rewardValue : 0,
                    payout!.Currencies[(int)CurrencyType.Tokens]);
            }
        }
    }

    [Fact]
    public void After_a_membership_reward_was_collected_the_shop_counts_down_to_the_next_one()
    {
        OpenScreen(UIScreenType.StoreScreen);
        StoreScreenBundleItem.Buy(Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID)!);
        Assert.True(RunUntil(() => Game.instance.vipManager.HasVIPToCollect()));
        Game.instance.vipManager.CollectVIP(null, null);
        Assert.True(RunUntil(() => !Game.instance.vipManager.HasVIPToCollect()));
        // The time left must lie between zero and one day. Single also requires that the shop has
        // exactly one such entry.
        Assert.InRange(StoreScreenVIP.All().Single().EndTime!.Value - Services.Current.Clock.UtcNow, TimeSpan.Zero,
            TimeSpan.FromDays(1));
    }

    /// <summary>
    /// A gain of 12 must pass through 12 different values, while a loss of 12 must show only its
    /// final value.
    /// </summary>
    [Theory]
    [InlineData(12, 12)]
    [InlineData(-12, 1)]
    public void Gained_points_are_counted_up_but_lost_points_are_shown_at_once(int points, int steps)
    {
        var shownPoints = new List<int>();
        // Steps through the enumerator by hand and runs one frame after each step, so the
        // animation advances without a page.
        for (var count = PostRaceRewardsScreen.CountUp(points, false, shownPoints.Add); count.MoveNext();)
            Run.World.RunFrames(1);
        Assert.Equal(points, shownPoints[^1]);
        // A value that is reported in several frames counts once.
        Assert.Equal(steps, shownPoints.Distinct().Count());
        // Sorting by absolute value must change nothing, so the number never moves back towards
        // zero.
        Assert.Equal(shownPoints.OrderBy(Math.Abs), shownPoints);
    }

    [Fact]
    public void Available_and_occupied_staff_add_up_to_all_staff()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Headquarters.ProjectInProgress = new()
                { ProjectID = 10, StaffAllocated = 2, EndTime = account.NowMs + 60_000 });
        HeadquartersUpgrade.OnTimerExpired();
        Assert.True(RunUntil(Factory.projects.IsBuilding));
        OpenScreen(UIScreenType.HQScreen);
        var staff = ((HQScreen)Manager.currentScreen!).staffWidget;
        // Excludes a page on which no staff are available, where the sum would hold with all of
        // them occupied.
        Assert.True(Number(staff.avalibleStaff) > 0);
        Assert.Equal(Number(staff.currentStaff), Number(staff.avalibleStaff) + Number(staff.occupiedStaff));

        // Reads the first run of digits and ignores the rest, so "12 / 20" gives 12. A label
        // without digits makes the parser throw, which fails the test.
        static int Number(Engine.Label label) => int.Parse(string.Concat(label.Text
            .SkipWhile(character => !char.IsAsciiDigit(character)).TakeWhile(char.IsAsciiDigit)));
    }

    [Fact]
    public void A_better_driver_is_shown_with_a_positive_rating_difference()
    {
        // Sorted upwards, so the last driver is the best and the first the weakest. The rating
        // without team bonuses is used here and in the expected text, since the two must match
        // exactly.
        var drivers = Game.instance.inventoryManager.Drivers
            .OrderBy(driver => driver.GetOverallRatingWithoutTeamBonuses()).ToList();
        var card = AddToEmptyPage<UIReplacementDriver>();
        card.Setup(drivers[^1], "");
        card.CompareWith(drivers[0]);
        Assert.Equal(
            $"+{drivers[^1].GetOverallRatingWithoutTeamBonuses() - drivers[0].GetOverallRatingWithoutTeamBonuses()}",
            card.ratingDifference.Text);
    }

    [Fact]
    public void The_end_of_the_week_shows_the_players_place_on_each_leaderboard()
    {
        var results = Game.instance.seasonRewardsManager.results;
        var week = Dialogs.GetDialog<SeasonRewardDialogBox>()!;
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        results.PlayerLeagueTier = nameof(LeaderboardTier.Silver);
        // The three places don't start at the same number. League and global places count from
        // one, so 4 and 36 are shown as 4th and 36th, but the place among friends counts from
        // zero, so 1 is shown as 2nd.
        results.PlayerLeaguePosition = 4;
        results.PlayerGlobalPosition = 36;
        results.PlayerFriendsPosition = 1;
        week.Show();
        Assert.Equal(["4th", "36th", "2nd"],
            new[] { week.leagueObject, week.globalObject, week.friendsObject }.Select(board =>
                board.positionLabel.Text));
    }

    [Fact]
    public void The_results_page_names_the_same_place_for_the_player_as_its_table()
    {
        Run.Open(nameof(UIScreenType.RaceWithFriendsResultsScreen));
        var page = (RaceWithFriendsResultsScreen)Manager.currentScreen!;
        // Single fails if the player's team is missing or listed twice.
        var own = page.teams.Single(team => team.teamName.Text == "Corvane");
        Assert.Equal(GameUtility.OrdinalString(int.Parse(own.position.Text)), page.playerPosition.Text);
    }

    [Fact]
    public void Even_the_shortest_stints_are_readable_in_the_tyre_history()
    {
        Run.Open(nameof(UIScreenType.PostRaceSessionScreen));
        var row = Manager.currentScreen!.Node.GetAllBelow<UITyreHistoryEntry>(shouldIncludeInactive: false)[0];
        // One row is filled with each history in turn. The last has only two stints after one with
        // five, so entries left over from before must be hidden.
        foreach (var laps in (int[][])[[5, 5, 1, 1], [3, 3, 3, 2, 1], [1, 1]])
        {
            // Each stint begins on the lap after the previous ones: 5, 5, 1, 1 start on laps 1, 6,
            // 11 and 12. The first stint has no tyre change before it.
            row.strategy.Setup([
                .. laps.Select((count, i) =>
                    new SessionStints.SessionStintData
                        { changedTyres = i > 0, lapCount = count, startingLap = 1 + laps.Take(i).Sum() })
            ], Theme.Bone);
            // Gives the layout a few frames, because the widths below are only known after it has
            // run.
            Run.World.RunFrames(5);
            var shownStints = row.Node.GetAllBelow<UITyreHistoryStrategyEntry>(shouldIncludeInactive: false);
            Assert.Equal(laps, shownStints.Select(stint => int.Parse(stint.laps.Text)));
            Assert.All(shownStints, stint => Assert.True(stint.laps.Node.Rect.Width > 0 && !stint.laps.IsTruncated));
        }
    }

    /// <summary>
    /// A championship without a payment list, or with an empty one, is expected to show a prize of
    /// zero.
    /// </summary>
    [Fact]
    public void The_first_prize_that_is_shown_equals_the_winners_prize_money() =>
        Assert.All(
            Game.instance.seriesManager.series.SelectMany(series => series.Championships)
                .Select(id => Game.instance.seriesManager.GetChampionship(id)!),
            championship =>
                Assert.Equal(Game.instance.seriesManager.GetPerRacePayments(championship)?.DefaultIfEmpty().Max() ?? 0,
                    ChampionshipTexts.GetRaceWinnerPrize(championship)));

    [Fact]
    public void After_a_race_the_pages_show_the_players_place_and_the_materials_for_the_next_level()
    {
        Run.Open($"{UIScreenType.PostRaceRewardsScreen}{SampleRaceResults.TournamentPageNameSuffix}");
        RunSeconds(3);
        // Days without a result have an empty place, so the last filled one belongs to the latest
        // race.
        var last = Manager.currentScreen!.Node.GetAllBelow<UIDayResult>(shouldIncludeInactive: false)
            .Last(race => race.positionLabel.Text.Length > 0);
        // The stored tournament place counts from zero, so 3 is shown as 4th.
        Assert.Equal(GameUtility.OrdinalString(PostRaceRewards.GetPostRaceRewards()!.TournamentPos + 1),
            last.positionLabel.Text);

        // Empties the player's own array in place before the page opens, so that materials are
        // still needed for the next level.
        Array.Clear(Game.instance.userDataManager.GetDevelopmentItems()!);
        Run.Open($"{UIScreenType.PostRaceMaterialsScreen}");
        var neededMaterials = Manager.currentScreen!.Node
            .GetAllBelow<UIDepartmentUpgradeMaterial>(shouldIncludeInactive: false)
            .Where(material => material.neededAmount.Node.Active && material.neededAmount.Text.Length > 0).ToList();
        // Assert.All passes on an empty list, so there must be something to check.
        Assert.NotEmpty(neededMaterials);
        // The cast keeps the fraction: 3 of 4 gives .75, where whole numbers would give 0. The
        // tolerance allows for rounding.
        Assert.All(neededMaterials,
            material => Assert.Equal(material.progress.Value,
                ParseNumber(material.ownedAmount) / (float)ParseNumber(material.neededAmount), .01f));
    }

    [Fact]
    public void The_dialogs_about_worn_parts_and_missing_staff_show_the_right_numbers()
    {
        var team = Game.instance.player.team;
        var part = Game.instance.partsManager.carParts.GetPart(0, PartType.Brakes)!;
        // The wear makes the current value differ from the maximum, so a dialog that shows the
        // wrong one of the two is noticed.
        part.performance = part.maxPerformance - 7;
        Dialogs.GetDialog<PartDecayDialogBox>()!.Show(part, 0, static () => { });
        Assert.Equal(part.maxPerformance, ParseNumber(Dialogs.GetDialog<PartDecayDialogBox>()!.maxPerformance));

        var staff = Dialogs.GetDialog<StaffWarningDialogBox>()!;
        // A driver for whom GetCar returns null has no car in the team. The 10 and the 20 are
        // different on purpose, since they show whether the two rows are swapped.
        staff.Show(Game.instance.inventoryManager.Drivers.First(driver => team.GetCar(driver) == null), 30, 5, 10, 20,
            static () => { });
        Assert.Contains("10", GetTexts(staff.driver1));
        Assert.Contains("20", GetTexts(staff.driver2));

        static string GetTexts(Engine.Component row) => string.Join(' ',
            row.Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false).Select(label => label.VisibleText));
    }

    /// <summary>
    /// The extra performance goes to one car at a time. On car 0 it keeps the promise to the first
    /// driver, on car 1 it breaks it, and exactly one of the two marks may be active.
    /// </summary>
    [Theory]
    [InlineData(0, true)]
    [InlineData(1, false)]
    public void A_driver_who_was_promised_the_better_car_sees_whether_he_has_it(int betterCar, bool isPromiseKept)
    {
        Game.instance.player.team.driver1!.state.Contract = new() { CarQuality = GameEnums.CarQuality.Best };
        Game.instance.partsManager.carParts.GetPart(betterCar, PartType.Brakes)!.performance += 20;
        OpenScreen(UIScreenType.CarDetailsScreen);
        var promiseWidget = ((CarDetailsScreen)Manager.currentScreen!).promisedBestCar;
        Assert.Equal((isPromiseKept, !isPromiseKept),
            (promiseWidget.hasBestCar.Active, promiseWidget.doesntHaveBestCar.Active));
        Assert.Empty(LegibilityChecker.FindUnreadableTexts(promiseWidget.Node));
    }

    /// <summary>
    /// Joins all digits of the visible text, so "1,250" gives 1250. It suits only labels with a
    /// single number, because "3/4" would become 34. A label without digits makes it throw.
    /// </summary>
    private static int ParseNumber(Engine.Label label) =>
        int.Parse(string.Concat(label.VisibleText.Where(char.IsAsciiDigit)));
}
