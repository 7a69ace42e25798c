/*
 * Moves the game's clock past the end of a day, a pass, a vote or a mood and checks what pages,
 * dialogs and managers make of it. Usually a test opens a page, notes what it shows, moves the
 * clock, and then calls a manager's Update or waits with RunUntil until the change has come.
 * Run.Account.Arrange changes the backend's account, while the managers hold the game's own copy,
 * so some tests set both. Other tests redraw or reopen a page and compare it with what the player
 * had chosen. At waits until a page has fully opened before a test touches it.
 */
using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>How open pages react when a day, a week, an offer or a piece of work ends.</summary>
public class PassingTimeTests : InterfaceTest
{
    /// <summary>
    /// Moving this clock ends timers without any real waiting. It is static, so the static local
    /// function Pays can read it too.
    /// </summary>
    private static VLTShared.GameClock Time => Services.Current.Clock;

    [Fact]
    public void A_level_of_a_season_pass_that_ends_pays_nothing_from_the_next_one()
    {
        var pass = Game.instance.seasonPassManager;
        // Starts without any claims, so that the empty list at the end proves that nothing was
        // paid.
        pass.playerData!.freeClaims.Clear();
        OpenScreen(UIScreenType.SeasonPassScreen);
        ((SeasonPassScreen)Manager.currentScreen!).rewards[0].freeReward.button.Click();
        // The id is kept from before the clock moves, since the manager's data will then describe
        // the next pass.
        var (dialog, shown) = (Dialogs.GetDialog<SeasonPassClaimDialogBox>()!, pass.mSeasonPassData!.data.id);
        Assert.True(dialog.IsActive());

        Time.Move(pass.GetSeasonPassEndTimeSpan() + TimeSpan.FromSeconds(5));
        // The dialog must still be about the old pass when its button is pressed, so the test
        // first waits until the new one has replaced it.
        Assert.True(RunUntil(() => pass.mSeasonPassData.data.id == shown + 1));
        dialog.OnContinueButton();
        Assert.True(RunUntil(() => dialog.errorLabel.Text == Localisation.Localise(Texts.PassHasEnded)));
        Assert.Empty(pass.playerData.freeClaims);
    }

    /// <summary>
    /// The game asks again for the season pass if the reply was sent just
    /// before the backend's daily reset, and still describes the old pass.
    /// </summary>
    [Fact]
    public void The_next_season_pass_comes_with_its_first_day()
    {
        var pass = Game.instance.seasonPassManager;
        var old = pass.mSeasonPassData!.data.id;
        // Five minutes past the end, while the game still holds the data of the old pass.
        Time.Move(pass.GetSeasonPassEndTimeSpan() + TimeSpan.FromMinutes(5));
        pass.TryParseSeasonPassData();
        Assert.True(RunUntil(() =>
        {
            // Updated on every check, so that the turn of the day can take effect while the test
            // waits for the next id.
            Game.instance.tournamentManager.Update();
            return pass.mSeasonPassData.data.id == old + 1;
        }));
    }

    /// <summary>The tournament and the liveries that came with the login are out of date if the day ends while the game loads.</summary>
    [Fact]
    public void A_day_that_turns_during_the_start_has_its_own_tournament_and_liveries()
    {
        var (titles, tournament) = (Game.instance.titleDataManager, Game.instance.tournamentManager);
        // Stops the clock five seconds before the day turns. The title data is fetched then, and
        // the ten seconds added later carry the game past the turn before the data is parsed.
        Time.Move(tournament.TimeTillNextTick - TimeSpan.FromSeconds(5));
        var isTold = false;
        PlayFabUtils.SendRequest(new GetTitleDataRequest([TitleDataManager.TOURNAMENT_DATA, TitleDataManager.DAILY_REWARD_INDEX]), reply =>
        {
            // Only loads the reply. Parsing waits until the day has turned, as it does when the
            // game loads slowly.
            titles.LoadTitleData(reply.Data);
            isTold = true;
        });
        Assert.True(RunUntil(() => isTold));
        Time.Move(TimeSpan.FromSeconds(10));
        titles.ParseTitleData();
        tournament.OnResourcesLoaded();
        tournament.Update();
        var now = ServerTime.GetCurrentServerTime();
        // Both indexes must belong to the present server time, not to the day on which the data
        // was sent.
        Assert.Equal((Calendar.DayIndex(now), TournamentClock.At(now).GlobalIndex), (titles.GetDailyIndex(), tournament.GlobalDayIndex));
    }

    [Fact]
    public void The_tournaments_shop_sells_nothing_of_yesterday_while_its_shelves_are_filled()
    {
        var tournament = Game.instance.tournamentManager;
        // Goes on day by day until the shop's next change is at most a day away. If it already is,
        // the loop is skipped.
        while (tournament.GetServerTimeNextShortStoreUpdate() - Time.UtcNow > TimeSpan.FromDays(1))
        {
            Time.Move(TimeSpan.FromDays(1));
            // Read after the clock has moved but before the fetch, so that a different time shows
            // that the reply has arrived.
            var before = tournament.GetServerTimeNextShortStoreUpdate();
            tournament.FetchTournamentData();
            Assert.True(RunUntil(() => tournament.GetServerTimeNextShortStoreUpdate() != before));
        }
        OpenScreen(UIScreenType.MastersStoreScreen);
        var card = ((MastersStoreScreen)Manager.currentScreen!).shortStore.cosmetics[0];
        // The card must not be refreshing beforehand, otherwise the last check would say nothing.
        Assert.False(card.refreshingObject.Active);
        // The new goods arrive late, which leaves a gap in which yesterday's could still be seen.
        FaultyBackend.Break(FaultyBackend.Trouble.Late, seconds: 5);
        Time.Move(tournament.GetServerTimeNextShortStoreUpdate() - Time.UtcNow + TimeSpan.FromSeconds(1));
        tournament.Update();
        Manager.RefreshCurrentPage();
        // Checked without waiting: the card has to show that it is refreshing as soon as the page
        // is redrawn.
        Assert.True(card.refreshingObject.Active);
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_new_weeks_vote_does_not_begin_with_the_shares_of_the_last_one()
    {
        var bans = Game.instance.gmaManager;
        // Leaves one hour of the present vote, so that moving on by two hours ends up one hour
        // into the next.
        Time.Move(bans.GetVoteTickCountdown(GmaManager.BanType.Public) - TimeSpan.FromHours(1));
        OpenScreen(UIScreenType.GMAOverviewScreen);
        var (shares, even) = (((GMAOverviewScreen)Manager.currentScreen!).voteAmountText, Localisation.Format(Texts.Percent, 50));
        // The shares must first differ from 50 percent, or the check after the change would pass
        // without any change.
        Assert.True(RunUntil(() => shares[0].Text != even));

        Time.Move(TimeSpan.FromHours(2));
        Assert.True(RunUntil(() =>
        {
            // The manager is updated on every check, so the new vote can begin while the page
            // stays open.
            bans.Update();
            return shares[0].Text == even;
        }));
    }

    [Fact]
    public void A_membership_that_ends_closes_its_side_of_the_season_pass()
    {
        OpenScreen(UIScreenType.StoreScreen);
        StoreScreenBundleItem.Buy(Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID)!);
        // The purchase needs a reply, and the season pass page should open only once the
        // membership counts.
        Assert.True(RunUntil(Game.instance.vipManager.HasVIPToken));
        OpenScreen(UIScreenType.SeasonPassScreen);
        var page = (SeasonPassScreen)Manager.currentScreen!;
        // This object is hidden during a membership and shown without one, so the expected value
        // turns to true below.
        Assert.False(page.vip.ActiveSelf);

        // Moves to one second after the expiry, however long the membership lasts.
        Time.Move(Game.instance.vipManager.GetVIPExpirationTime() - Time.UtcNow + TimeSpan.FromSeconds(1));
        RunSeconds(2);
        Assert.True(page.vip.ActiveSelf);
    }

    [Theory]
    [InlineData(UIScreenType.DriverScreen)]
    [InlineData(UIScreenType.MyTeamScreen)]
    [InlineData(UIScreenType.DriverDetailsScreen)]
    public void A_mood_that_runs_out_changes_the_ratings_on_the_open_page(UIScreenType type)
    {
        var driver = Game.instance.player.team.driver1!;
        // Removes any present mood first, so that the remembered text is the one without a mood.
        driver.UpdateTemporaryTraits([]);
        Game.instance.player.team.RefreshTraits();
        OpenScreen(type);
        RunSeconds(1);
        var usual = Seen();
        // The end is given in seconds, hence the division of the milliseconds by 1000.
        driver.UpdateTemporaryTraits([new() { ID = TraitManager.GetTraitIDFromDesignString("DS25"), ET = Calendar.Milliseconds(Time.UtcNow.AddMinutes(5)) / 1000 }]);
        Game.instance.player.team.RefreshTraits();
        // Leaves the page and returns to it, so that it is drawn with the mood. When the mood ends
        // later, the page stays open and must change by itself.
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(type);
        RunSeconds(1);
        Game.instance.inventoryManager.Update();
        // Proves that the mood is visible on this page at all; otherwise its end couldn't be
        // noticed.
        Assert.NotEqual(usual, Seen());

        Time.Move(TimeSpan.FromMinutes(6));
        Game.instance.inventoryManager.Update();
        RunSeconds(1);
        Assert.Equal(usual, Seen());

        // Joins the text of the visible labels, so the test needn't know where a page shows its
        // ratings.
        string Seen() => string.Join(' ', Manager.currentScreen!.Node.Below<Label>(alsoInactive: false).Select(label => label.VisibleText));
    }

    [Theory]
    [InlineData(UIScreenType.EngineSelectionScreen)]
    [InlineData(UIScreenType.MyTeamScreen)]
    public void A_new_week_brings_another_own_engine_wherever_somebody_looks_at_it(UIScreenType type)
    {
        var engines = Game.instance.customEngineManager;
        // The career is set in the backend before the engine is reset, because the engine that the
        // game then waits for comes from there.
        Run.Account.Arrange(call => (call.CareerProgress.Series, call.CareerProgress.Championship) = (6, 64));
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));
        OpenScreen(type);
        // One minute after the start of the next tournament, whose ID is one higher than today's.
        Time.Move(TournamentClock.Start(CustomEngineManager.Today.ID + 1).AddMinutes(1) - Time.UtcNow);
        engines.Update();
        // Today is read again on every check and already means the new tournament, so the old
        // engine can't satisfy this.
        Assert.True(RunUntil(() => engines.customEngine!.Data.TournamentID == CustomEngineManager.Today.ID));
    }

    /// <summary>
    /// The engine gets the researched upgrade only when the player has closed
    /// the message about it. Until then, nothing else can be researched.
    /// </summary>
    [Fact]
    public void A_finished_research_is_told_again_when_a_race_has_closed_its_news()
    {
        var engines = Game.instance.customEngineManager;
        Run.Account.Arrange(call => (call.CareerProgress.Series, call.CareerProgress.Championship) = (6, 64));
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));
        OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
        // An end one minute in the past means that the research is finished at the next Update.
        engines.customEngine!.Data.Building = new() { EndTime = Calendar.Milliseconds(Time.UtcNow.AddMinutes(-1)) };
        engines.Update();
        Assert.True(Dialogs.GetDialog<CustomEngineUpgradeFinishedDialogBox>()!.IsActive());
        // Closes the message without its button being pressed, so the upgrade hasn't been accepted
        // yet.
        Dialogs.HideAll(false);
        OpenScreen(UIScreenType.HomeScreen);
        engines.Update();
        // The second Update has to queue the message again, although it was already shown once.
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.CustomEngineUpgradeFinished));
    }

    /// <summary>
    /// A car that the player has won isn't announced while he waits for a race. By
    /// the time he is told, he may have raced again, or seen the car elsewhere.
    /// </summary>
    [Fact]
    public void A_car_that_was_won_some_races_ago_is_still_the_one_that_is_announced()
    {
        var (rank, queue) = (Game.instance.playerRank, Game.instance.popupNotificationQueue);
        // Needs a car that is won by points, not sold in the store, and not yet owned.
        var won = CarRenderManager.instance.vehicleData!.Find(car => !car.inStore && !InventoryManager.IsVehicleOwned(car.id))!;
        // Crosses the car's threshold in one step. If it needs 300 points, the rank goes from 290
        // to 320.
        rank.points = won.racePoints - 10;
        rank.points = won.racePoints + 20;
        MultiplayerClient.instance.data.SetGameMode(VLTShared.GameModes.Exhibition);
        Game.instance.raceQueueManager.Update();
        // Waiting for a race holds the announcement back, so it has to stay in the queue.
        Game.instance.raceQueueManager.AddToQueue();
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.OnVehicleUnlocked));
        // Another change of rank that crosses no threshold of this car, for example from 320 to
        // 350. The announcement must therefore remember its car instead of working it out from the
        // latest change.
        rank.points = won.racePoints + 50;
        queue.ShowSpecificNotification(PopupNotificationQueue.NotificationType.OnVehicleUnlocked);
        Assert.Equal(Localisation.Localise(won.nameCVNID), At<CarUnlockedScreen>().carNameLabel.Text);
    }

    [Fact]
    public void A_part_that_is_finished_is_offered_on_the_open_page_of_the_cars()
    {
        Run.Account.Arrange(call => call.Parts.Building[0] = null);
        // Only the game's own copy gets a part in production; the backend's slot was emptied
        // above. The part is ready in five minutes, so the page opens while it is unfinished.
        Game.instance.partsManager.partsData.Building[0] = new() { Part = new() { partType = PartType.Brakes, level = 3 }, EndTime = Calendar.Milliseconds(Time.UtcNow.AddMinutes(5)) };
        MyTeamScreen.OpenAsCarScreen();
        Assert.True(RunUntil(() => Manager.currentScreen is MyTeamScreen && !Manager.isChangingScreen));
        var label = ((MyTeamScreen)Manager.currentScreen!).carObject.partsButton.Label;
        Assert.Equal(Localisation.Localise(Texts.PartsOfCar), label.Text);
        Time.Move(TimeSpan.FromMinutes(6));
        Game.instance.partsManager.Update();
        // The page isn't reopened or refreshed by the test, so Update itself must lead to the new
        // label.
        Assert.Equal(Localisation.Localise(Texts.NewPartTitle), label.Text);
    }

    [Fact]
    public void An_event_that_ends_takes_its_prizes_along_but_no_notice_that_gives_back_a_fee()
    {
        Run.Open(nameof(EventsScreen));
        ((EventsScreen)Manager.currentScreen!).prizesButton.Click();
        // Leaving the queue opens the notice about the fee while the dialog with the prizes is
        // open.
        Game.instance.raceQueueManager.RemoveFromQueue(false);
        var (prizes, notice) = (Dialogs.GetDialog<EventPrizesDialogBox>()!, Dialogs.GetDialog<GenericConfirmationDialogBox>()!);
        Assert.True(prizes.IsActive() && notice.IsActive());
        // Handing over empty event data ends the event, which sends the player to the home screen.
        Game.instance.eventManager.Take(new());
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen && !Manager.isChangingScreen));
        // The prizes belong to the event and close with it. The notice concerns the player's money
        // and has to stay until he has read it.
        Assert.Equal((false, true), (prizes.IsActive(), notice.IsActive()));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_fee_of_which_somebody_reads_when_the_race_with_friends_starts_or_something_else_is_told_comes_back_after_it(bool isRace)
    {
        Run.Open(nameof(LobbyScreen));
        // Opens the message about the refund, which is then interrupted by the race or by another
        // message in the same dialog box.
        Game.instance.raceQueueManager.RemoveFromQueue(false);
        if (isRace) ((LobbyScreen)Manager.currentScreen!).OnRaceStart();
        else GenericConfirmationDialogBox.ShowMessage(Texts.NotPossibleNowTitle, Texts.NotPossibleNow, Texts.Ok);
        // The player may not have read the interrupted message, so it must wait in the queue.
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));

        // Paying for the next race has already refunded the last fee.
        Game.instance.raceQueueManager.Enter(VLTShared.GameModes.Championship);
        // Entering the next race makes the queued message obsolete, so it has to be gone.
        Assert.False(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));
    }

    [Fact]
    public void Nobody_chooses_a_team_of_an_event_that_is_over()
    {
        Run.Open(nameof(EventsSelectTeamScreen));
        // The event ends while the page for choosing a team is open, and the player must be taken
        // away from it.
        Game.instance.eventManager.Take(new());
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
    }

    [Fact]
    public void A_present_that_was_seen_in_the_night_is_not_shown_again_because_the_day_has_turned()
    {
        var presents = Game.instance.dailyLoginManager;
        OpenScreen(UIScreenType.HomeScreen);
        // Puts the last login one day back in the backend, so that a present is due today.
        Run.Account.Arrange(call => call.Player.Get<Backend.RewardFunctions.DailyLogin>("$dailyLogin").LastDay--);
        presents.TryCheckStatus(true);
        var row = Dialogs.GetDialog<DailyLoginDialogBox>()!;
        Assert.True(RunUntil(row.IsActive));
        // The day turns while the present is still on screen.
        Time.Move(TimeSpan.FromDays(1));
        // Gives the manager its chance to react to the new day before the player closes the
        // dialog.
        presents.Update();
        RunSeconds(1);
        row.OnBackButton();
        RunSeconds(2);
        // Two seconds after closing, the dialog must not have come back.
        Assert.False(row.IsActive());
    }

    /// <summary>
    /// A page may be refreshed at any time, for example when the machine's clock is
    /// set, or when a request is refused. It must then show the same thing as before.
    /// </summary>
    [Fact]
    public void A_page_that_is_drawn_anew_is_still_about_the_same()
    {
        // Simulates an unlocked car, so that the page has one to announce.
        Game.instance.playerRank.DebugVehicleUnlocked();
        Manager.ChangeScreen(UIScreenType.CarUnlockedScreen);
        var car = At<CarUnlockedScreen>();
        var name = car.carNameLabel.Text;
        Manager.RefreshCurrentPage();
        Assert.Equal(name, car.carNameLabel.Text);

        // The part and its slot are passed in when the page is opened, so a redraw has to remember
        // them.
        FitPartsScreen.OpenToSwap(PartType.Gearbox, 0);
        var bench = At<FitPartsScreen>();
        name = bench.partName.Text;
        Manager.RefreshCurrentPage();
        Assert.Equal(name, bench.partName.Text);

        DriverStrategyOptionsScreen.OpenWithOpeningState(DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection);
        var bans = At<DriverStrategyOptionsScreen>();
        Manager.RefreshCurrentPage();
        Assert.Equal(DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection, bans.GetCurrentState());

        StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
        var shop = At<StoreScreen>();
        // The tab is compared by its position among the toggles, which would reveal a fall back to
        // the first one.
        var tab = Array.FindIndex(shop.toggles, toggle => toggle.On);
        Manager.RefreshCurrentPage();
        Assert.Equal(tab, Array.FindIndex(shop.toggles, toggle => toggle.On));

        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(1);
        var list = At<ScoutingScreen>().osaList;
        list.scrollView.Offset = new(0, 700);
        RunSeconds(1);
        // Focuses the row whose key is one below the highest, which lies far from the place where
        // a redraw might start again.
        Input.Focus = list.Rows[list.Rows.Keys.Max() - 1].toggle;
        // The driver is remembered instead of the row, because a redraw may give the same row to
        // somebody else.
        var driver = list.Rows.Values.First(row => row.toggle == Input.Focus).Driver;
        Manager.RefreshCurrentPage();
        RunSeconds(1);
        Assert.Equal(700, list.scrollView.Offset.Y);
        Assert.Equal(driver, list.Rows.Values.First(row => row.toggle == Input.Focus).Driver);

        OpenScreen(UIScreenType.EditProfileScreen);
        var card = At<EditProfileScreen>();
        card.cosmeticToggle[^1].On = true;
        // Typed but not confirmed, so the text exists only in the input field and would be lost if
        // the page filled it in again.
        card.teamNameDialogBox.nameInputField.Text = "Quite Another";
        Manager.RefreshCurrentPage();
        Assert.Equal("Quite Another", card.teamNameDialogBox.nameInputField.Text);
    }

    [Fact]
    public void The_wardrobe_says_what_the_new_day_sells()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var prices = Prices();
        // Prices may happen to be the same on two days, so up to five days are tried, and the
        // first difference ends the loop.
        for (var day = 0; day < 5 && Prices() == prices; day++)
        {
            Time.Move(TimeSpan.FromDays(1));
            Game.instance.tournamentManager.Update();
            RunSeconds(1);
        }
        Assert.NotEqual(prices, Prices());

        // One text for the whole wardrobe, so that a change of any single price is noticed.
        string Prices() => string.Join('|', At<LiveryScreen>().variantEntries.Select(entry => entry.price.Text));
    }

    [Fact]
    public void The_next_sponsor_comes_once_the_money_has_arrived()
    {
        // The backend decides about the payment and the page shows the game's copy, so both get
        // the same finished contract.
        Run.Account.Arrange(call => Pays(call.Sponsor));
        Pays(Game.instance.userDataManager.sponsorData);
        OpenScreen(UIScreenType.SponsorsScreen);
        var sponsor = At<SponsorsScreen>().widgets[0];
        sponsor.collectBtn.Clicked.Raise();
        RunSeconds(1);
        // One second after the press, the sponsor must still be there; he may leave only when the
        // reply has come.
        Assert.True(sponsor.Node.ActiveSelf);
        Assert.True(RunUntil(() => !sponsor.Node.ActiveSelf));

        // The race is complete and the time ran out a minute ago, so the money can be collected at
        // once.
        static void Pays(SponsorPlayerData sponsor) =>
            (sponsor.tier, sponsor.sponsorID, sponsor.state, sponsor.raceComplete, sponsor.endTime) = (0, 1, SponsorState.InProgress, true, Calendar.Milliseconds(Time.UtcNow.AddMinutes(-1)));
    }

    /// <summary>
    /// Countdowns on pages use whole seconds. A player who presses the button as soon as it appears must still get
    /// his money.
    /// </summary>
    [Fact]
    public void Whoever_collects_in_the_very_moment_in_which_he_may_is_paid()
    {
        // Rounds down to a full second and adds 5.9 seconds: 12,345 becomes 12,000 and then
        // 17,900. A countdown in whole seconds can thus reach zero up to .9 seconds before the
        // real end.
        var end = Calendar.Milliseconds(Time.UtcNow) / 1000 * 1000 + 5900;
        Run.Account.Arrange(call => Pays(call.Sponsor));
        Pays(Game.instance.userDataManager.sponsorData);
        OpenScreen(UIScreenType.SponsorsScreen);
        var sponsor = At<SponsorsScreen>().widgets[0];
        // The button must be hidden at first, so that the wait below catches the moment in which
        // it appears.
        Assert.False(sponsor.collectBtn.Node.ActiveSelf);
        Assert.True(RunUntil(() => sponsor.collectBtn.Node.ActiveSelf));
        sponsor.collectBtn.Clicked.Raise();
        // The tier rises from 0 to 1 only if the early press was still paid.
        Assert.True(RunUntil(() => Game.instance.userDataManager.sponsorData.tier == 1));

        void Pays(SponsorPlayerData sponsor) => (sponsor.tier, sponsor.sponsorID, sponsor.state, sponsor.raceComplete, sponsor.endTime) = (0, 1, SponsorState.InProgress, true, end);
    }

    [Fact]
    public void What_was_chosen_on_a_page_stays_until_the_player_leaves_it()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var wardrobe = At<LiveryScreen>();
        // What is worn and the order of the entries are noted before anything is tried on, for the
        // comparison after leaving the page.
        var (worn, row) = (LiveryScreen.triedOn, Row());
        // Picks a visible entry other than the worn one, because choosing the same livery would
        // change nothing.
        wardrobe.variantEntries.Find(entry => entry.Node.Active && entry.GetLivery() != worn)!.toggle.On = true;
        var tried = LiveryScreen.triedOn;
        Manager.RefreshCurrentPage();
        Assert.Equal(tried, LiveryScreen.triedOn);
        // A redraw keeps the choice, but leaving the page drops it, so the worn livery and the
        // first order must be back.
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(UIScreenType.LiveryScreen);
        Assert.Equal((worn, row), (LiveryScreen.triedOn, Row()));

        var driver = Game.instance.player.team.driver1!;
        ContractNegotiationScreen.OpenWithDriver(driver);
        var talks = At<ContractNegotiationScreen>();
        // The deal points stay at zero until the driver's terms have arrived, and those could
        // still change the selection.
        Assert.True(RunUntil(() => driver.dealPoint > 0));
        var agreed = talks.costSelection.index;
        // Chooses an index that surely differs from the agreed one: 1 if that was 0, otherwise 0.
        talks.costSelection.SetToIndex(agreed == 0 ? 1 : 0);
        var composed = talks.costSelection.index;
        Manager.RefreshCurrentPage();
        Assert.Equal(composed, talks.costSelection.index);
        OpenScreen(UIScreenType.HomeScreen);
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.Equal(agreed, At<ContractNegotiationScreen>().costSelection.index);

        string Row() => string.Join('|', wardrobe.variantEntries.Select(entry => entry.GetLivery()?.ID));
    }

    [Fact]
    public void Terms_that_were_composed_outlast_a_late_answer_and_an_offer_that_got_lost()
    {
        var driver = Game.instance.player.team.driver1!;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 3);
        ContractNegotiationScreen.OpenWithDriver(driver);
        var talks = At<ContractNegotiationScreen>();
        // Confirms that the terms haven't arrived yet, so the player really composes his offer
        // before the answer.
        Assert.Equal(0, driver.dealPoint);
        var composed = Compose();
        Assert.True(RunUntil(() => driver.dealPoint > 0));
        // The late answer must not overwrite what the player has chosen in the meantime.
        Assert.Equal(composed, talks.costSelection.index);

        // From here on the offer gets lost. The negotiation dialog has to close, and the composed
        // terms must still be on the page.
        FaultyBackend.Break();
        talks.OnContinueButton();
        Assert.True(RunUntil(() => !Dialogs.GetDialog<ContractNegotiationDialogBox>()!.IsActive()));
        Assert.Equal(composed, talks.costSelection.index);
        FaultyBackend.Repair();

        // The page shows at once that the driver has lost patience.
        driver.state.Patience--;
        Manager.RefreshCurrentPage();
        // Read directly after the redraw, without waiting for a reply.
        Assert.Equal(1, talks.patience.Filled);

        // Moves the cost by one step and returns the new index. If it can't go up, it goes down,
        // so the choice differs from the start.
        int Compose()
        {
            var step = talks.costSelection.selection;
            (step.incrementButton.Interactable ? step.incrementButton : step.decrementButton).Clicked.Raise();
            return talks.costSelection.index;
        }
    }

    /// <summary>
    /// Waits until the page is of type T and both the change and the fade are over; the calling
    /// test fails if that doesn't happen in time. The pattern is also false for a null page, so the
    /// cast can't meet one.
    /// </summary>
    private T At<T>() where T : UIScreen
    {
        Assert.True(RunUntil(() => Manager is { currentScreen: T, isChangingScreen: false, isScreenFadeActive: false }));
        return (T)Manager.currentScreen!;
    }
}
