/*
 * Lets time run out under an open page or a loading manager, then checks what the player sees.
 * Tests shift the shared game clock past a deadline, and then call a manager's Update or let the
 * game run until the change has arrived. Several change the sample account as well as the game's
 * own data, because the backend decides by the former and the pages show the latter. FaultyBackend
 * delays or breaks replies where the moment before an answer matters, and is repaired afterwards.
 * At waits for a page to settle before a test reads it.
 */
using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>How open pages react when a day, a week, an offer or a piece of work ends.</summary>
public class OpenPageUpdateTests : InterfaceTest
{
    private static VLTShared.GameClock Time => Services.Current.Clock;

    [Fact]
    public void A_reward_of_an_ended_season_pass_cannot_be_claimed_from_the_next_one()
    {
        var seasonPassManager = Game.instance.seasonPassManager;
        // Earlier claims are removed, so that an empty list at the end proves that this claim was
        // not recorded.
        seasonPassManager.playerData!.freeClaims.Clear();
        OpenScreen(UIScreenType.SeasonPassScreen);
        ((SeasonPassScreen)Manager.currentScreen!).rewards[0].freeReward.button.Click();
        // The id is noted before the clock moves, while the dialog still belongs to the old pass.
        var (dialog, passId) = (Dialogs.GetDialog<SeasonPassClaimDialogBox>()!, seasonPassManager.mSeasonPassData!.data.id);
        Assert.True(dialog.IsActive());

        Time.ShiftTime(seasonPassManager.GetSeasonPassEndTimeSpan() + TimeSpan.FromSeconds(5));
        Assert.True(RunUntil(() => seasonPassManager.mSeasonPassData.data.id == passId + 1));
        // The dialog was opened for the old pass, but the manager already holds the next one. The
        // claim must end in the error text and leave the new pass without a claim.
        dialog.OnContinueButton();
        Assert.True(RunUntil(() => dialog.errorLabel.Text == Localisation.Localise(Texts.PassHasEnded)));
        Assert.Empty(seasonPassManager.playerData.freeClaims);
    }

    /// <summary>
    /// The game asks again for the season pass if the reply was sent just
    /// before the backend's daily reset, and still describes the old pass.
    /// </summary>
    [Fact]
    public void A_new_season_pass_is_loaded_on_its_first_day()
    {
        var seasonPassManager = Game.instance.seasonPassManager;
        var oldPassId = seasonPassManager.mSeasonPassData!.data.id;
        Time.ShiftTime(seasonPassManager.GetSeasonPassEndTimeSpan() + TimeSpan.FromMinutes(5));
        seasonPassManager.TryParseSeasonPassData();
        // A reply that still describes the old pass does not end the wait: the id has to become
        // exactly one higher.
        Assert.True(RunUntil(() =>
        {
            Game.instance.tournamentManager.Update();
            return seasonPassManager.mSeasonPassData.data.id == oldPassId + 1;
        }));
    }

    /// <summary>The tournament and the liveries that came with the login are out of date if the day ends while the game loads.</summary>
    [Fact]
    public void If_the_day_changes_during_the_start_the_new_tournament_and_liveries_are_used()
    {
        var (titles, tournament) = (Game.instance.titleDataManager, Game.instance.tournamentManager);
        // The clock now stands five seconds before the next tick, so the title data requested
        // below still belongs to the old day.
        Time.ShiftTime(tournament.TimeTillNextTick - TimeSpan.FromSeconds(5));
        var isLoaded = false;
        PlayFabUtils.SendRequest(new GetTitleDataRequest([TitleDataManager.TOURNAMENT_DATA, TitleDataManager.DAILY_REWARD_INDEX]), reply =>
        {
            titles.LoadTitleData(reply.Data);
            isLoaded = true;
        });
        Assert.True(RunUntil(() => isLoaded));
        // Ten seconds lead from five before the tick to five after it. The old data is parsed only
        // then, as happens when loading takes too long.
        Time.ShiftTime(TimeSpan.FromSeconds(10));
        titles.ParseTitleData();
        tournament.OnResourcesLoaded();
        tournament.Update();
        // The expected values come from the time and not from the loaded data. A day index taken
        // over from the old reply would therefore be noticed.
        var now = ServerTime.GetCurrentServerTime();
        Assert.Equal((Calendar.DayIndex(now), TournamentSchedule.At(now).GlobalIndex), (titles.GetDailyIndex(), tournament.GlobalDayIndex));
    }

    [Fact]
    public void The_tournament_shop_sells_nothing_while_its_new_offers_are_loading()
    {
        var tournament = Game.instance.tournamentManager;
        // Moves on day by day until the next change of offers is at most one day away. Each round
        // waits for the fetched data to bring another update time, because the loop's condition
        // would otherwise be judged by old data.
        while (tournament.GetServerTimeNextShortStoreUpdate() - Time.UtcNow > TimeSpan.FromDays(1))
        {
            Time.ShiftTime(TimeSpan.FromDays(1));
            var previousUpdateTime = tournament.GetServerTimeNextShortStoreUpdate();
            tournament.FetchTournamentData();
            Assert.True(RunUntil(() => tournament.GetServerTimeNextShortStoreUpdate() != previousUpdateTime));
        }
        OpenScreen(UIScreenType.MastersStoreScreen);
        var card = ((MastersStoreScreen)Manager.currentScreen!).shortStore.cosmetics[0];
        // The card must not be loading yet, or the check after the change would prove nothing.
        Assert.False(card.refreshingObject.Active);
        // Replies now take five seconds, which keeps the new offers on their way while the page is
        // checked.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, seconds: 5);
        // One second after the old offers end, the new ones have been asked for but cannot have
        // arrived.
        Time.ShiftTime(tournament.GetServerTimeNextShortStoreUpdate() - Time.UtcNow + TimeSpan.FromSeconds(1));
        tournament.Update();
        Manager.RefreshCurrentPage();
        Assert.True(card.refreshingObject.Active);
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_new_weekly_vote_does_not_start_with_last_weeks_results()
    {
        var banManager = Game.instance.gmaManager;
        // One hour is left of the current vote. The later shift of two hours then lands one hour
        // inside the next one.
        Time.ShiftTime(banManager.GetVoteTickCountdown(GmaManager.BanType.Public) - TimeSpan.FromHours(1));
        OpenScreen(UIScreenType.GMAOverviewScreen);
        var (shareLabels, evenShareText) = (((GMAOverviewScreen)Manager.currentScreen!).voteAmountText, Localisation.Format(Texts.Percent, 50));
        // The old vote has to show an uneven result first. If it showed 50 percent from the
        // beginning, the final check would pass without any reset.
        Assert.True(RunUntil(() => shareLabels[0].Text != evenShareText));

        Time.ShiftTime(TimeSpan.FromHours(2));
        Assert.True(RunUntil(() =>
        {
            banManager.Update();
            return shareLabels[0].Text == evenShareText;
        }));
    }

    [Fact]
    public void When_a_membership_ends_the_members_rewards_of_the_season_pass_are_locked()
    {
        OpenScreen(UIScreenType.StoreScreen);
        StoreScreenBundleItem.Buy(Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID)!);
        // The purchase is only complete when the token has arrived; a page opened earlier would
        // still show the rewards as locked.
        Assert.True(RunUntil(Game.instance.vipManager.HasVIPToken));
        OpenScreen(UIScreenType.SeasonPassScreen);
        var page = (SeasonPassScreen)Manager.currentScreen!;
        // The vip node is the lock: it is switched off for members and on for everyone else.
        Assert.False(page.vip.IsSwitchedOn);

        Time.ShiftTime(Game.instance.vipManager.GetVIPExpirationTime() - Time.UtcNow + TimeSpan.FromSeconds(1));
        // Neither Update nor a refresh is called here, so the open page has to notice the end of
        // the membership by itself.
        RunSeconds(2);
        Assert.True(page.vip.IsSwitchedOn);
    }

    [Theory]
    [InlineData(UIScreenType.DriverScreen)]
    [InlineData(UIScreenType.MyTeamScreen)]
    [InlineData(UIScreenType.DriverDetailsScreen)]
    public void When_a_drivers_temporary_trait_ends_the_open_page_updates_his_ratings(UIScreenType type)
    {
        var driver = Game.instance.player.team.driver1!;
        // Traits that the driver already has would spoil the comparison, so the page is first read
        // without any.
        driver.UpdateTemporaryTraits([]);
        Game.instance.player.team.RefreshTraits();
        OpenScreen(type);
        RunSeconds(1);
        var pageTextWithoutTrait = Seen();
        driver.UpdateTemporaryTraits([new() { ID = TraitManager.GetTraitIDFromDesignString("DS25"), ET = Calendar.ToMilliseconds(Time.UtcNow.AddMinutes(5)) / 1000 }]);
        Game.instance.player.team.RefreshTraits();
        // Going to another page and back makes the page show the trait from the start. Only its
        // end has to be noticed while the page stays open.
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(type);
        RunSeconds(1);
        Game.instance.inventoryManager.Update();
        // If the trait changed nothing on the page, the comparison at the end would pass for the
        // wrong reason.
        Assert.NotEqual(pageTextWithoutTrait, Seen());

        // The trait had five minutes left, so it is over after six. This time the page is not
        // opened again.
        Time.ShiftTime(TimeSpan.FromMinutes(6));
        Game.instance.inventoryManager.Update();
        RunSeconds(1);
        Assert.Equal(pageTextWithoutTrait, Seen());

        // The whole visible text is compared, so a label that changes for any other reason would
        // also make the test fail.
        string Seen() => string.Join(' ', Manager.currentScreen!.Node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.VisibleText));
    }

    [Theory]
    [InlineData(UIScreenType.EngineSelectionScreen)]
    [InlineData(UIScreenType.MyTeamScreen)]
    public void A_new_week_replaces_the_custom_engine_even_while_a_page_shows_it(UIScreenType type)
    {
        var engines = Game.instance.customEngineManager;
        Run.SampleAccount.ChangeAccount(account => (account.CareerProgress.Series, account.CareerProgress.Championship) = (6, 64));
        // The reset follows the change of the account, so that the engine is loaded for the new
        // series and championship.
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));
        OpenScreen(type);
        // One minute after the start of the next tournament, CurrentTournamentDay already gives
        // the new ID.
        Time.ShiftTime(TournamentSchedule.Start(CustomEngineManager.CurrentTournamentDay.ID + 1).AddMinutes(1) - Time.UtcNow);
        engines.Update();
        // The ID is read again in each round. The engine still held from last week does not match
        // it, so the wait ends only with the new one.
        Assert.True(RunUntil(() => engines.customEngine!.Data.TournamentID == CustomEngineManager.CurrentTournamentDay.ID));
    }

    /// <summary>
    /// The engine gets the researched upgrade only when the player has closed
    /// the message about it. Until then, nothing else can be researched.
    /// </summary>
    [Fact]
    public void The_message_about_finished_research_appears_again_if_a_race_has_closed_it()
    {
        var engines = Game.instance.customEngineManager;
        Run.SampleAccount.ChangeAccount(account => (account.CareerProgress.Series, account.CareerProgress.Championship) = (6, 64));
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));
        OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
        // The work ended a minute ago, so the next Update finds it finished and opens the message.
        engines.customEngine!.Data.Building = new() { EndTime = Calendar.ToMilliseconds(Time.UtcNow.AddMinutes(-1)) };
        engines.Update();
        Assert.True(Dialogs.GetDialog<CustomEngineUpgradeFinishedDialogBox>()!.IsActive());
        // Closes the message in the way a race does, without the player's confirmation. The
        // upgrade is therefore still waiting for him.
        Dialogs.HideAll(false);
        OpenScreen(UIScreenType.HomeScreen);
        // With the dialog gone and the work unconfirmed, this second Update has to put the message
        // into the queue.
        engines.Update();
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.CustomEngineUpgradeFinished));
    }

    /// <summary>
    /// If the player wins a car while he waits for a race, the game only announces it later.
    /// By then, he may have raced again, or have seen the car on another page.
    /// </summary>
    [Fact]
    public void The_announcement_of_a_won_car_names_the_right_one_even_some_races_later()
    {
        var (rank, queue) = (Game.instance.playerRank, Game.instance.popupNotificationQueue);
        // Only a car that is neither sold in the store nor owned yet can be won with points here.
        var wonCar = CarRenderManager.instance.vehicleData!.Find(car => !car.inStore && !InventoryManager.IsVehicleOwned(car.id))!;
        // Starting ten points below makes the next assignment cross the car's limit. With a limit
        // of 500, the points go from 490 to 520.
        rank.points = wonCar.racePoints - 10;
        rank.points = wonCar.racePoints + 20;
        MultiplayerClient.instance.data.SetGameMode(VLTShared.GameModes.Exhibition);
        Game.instance.raceQueueManager.Update();
        Game.instance.raceQueueManager.AddToQueue();
        // The announcement must be waiting in the queue by now. It is shown only after further
        // points have been won.
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.OnVehicleUnlocked));
        // Stands for a later race. Neither the present points nor the latest gain leads back to
        // the won car, so the announcement has to remember it.
        rank.points = wonCar.racePoints + 50;
        queue.ShowSpecificNotification(PopupNotificationQueue.NotificationType.OnVehicleUnlocked);
        Assert.Equal(Localisation.Localise(wonCar.nameCVNID), At<CarUnlockedScreen>().carNameLabel.Text);
    }

    [Fact]
    public void The_open_car_page_announces_a_new_part_as_soon_as_it_is_finished()
    {
        // The slot is emptied in the account and filled by hand in the game, so the part under
        // test is the only one expected there.
        Run.SampleAccount.ChangeAccount(account => account.Parts.Building[0] = null);
        Game.instance.partsManager.partsData.Building[0] = new() { Part = new() { partType = PartType.Brakes, level = 3 }, EndTime = Calendar.ToMilliseconds(Time.UtcNow.AddMinutes(5)) };
        MyTeamScreen.OpenAsCarScreen();
        Assert.True(RunUntil(() => Manager.currentScreen is MyTeamScreen && !Manager.isChangingScreen));
        // The label is taken once and read again later, which shows that the open page itself
        // changes.
        var label = ((MyTeamScreen)Manager.currentScreen!).carObject.partsButton.Label;
        Assert.Equal(Localisation.Localise(Texts.PartsOfCar), label.Text);
        Time.ShiftTime(TimeSpan.FromMinutes(6));
        // The part is a minute past its end. Update has to reach the open page, as nothing
        // refreshes it here.
        Game.instance.partsManager.Update();
        Assert.Equal(Localisation.Localise(Texts.NewPartTitle), label.Text);
    }

    [Fact]
    public void When_an_event_ends_its_prizes_dialog_closes_but_a_refund_message_stays_open()
    {
        Run.Open(nameof(EventsScreen));
        ((EventsScreen)Manager.currentScreen!).prizesButton.Click();
        // Leaving the queue brings up the refund message while the prizes are still open, so two
        // dialogs are active when the event ends.
        Game.instance.raceQueueManager.RemoveFromQueue(false);
        var (prizesDialog, refundDialog) = (Dialogs.GetDialog<EventPrizesDialogBox>()!, Dialogs.GetDialog<GenericConfirmationDialogBox>()!);
        Assert.True(prizesDialog.IsActive() && refundDialog.IsActive());
        // An empty schedule contains no event, so the one that the page shows is over.
        Game.instance.eventManager.SetSchedule(new());
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen && !Manager.isChangingScreen));
        // The prizes belong to the ended event and close with it. The refund concerns the player's
        // money, so he must still be able to read it.
        Assert.Equal((false, true), (prizesDialog.IsActive(), refundDialog.IsActive()));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_refund_message_that_was_closed_by_a_race_or_another_message_appears_again(bool hasRaceStarted)
    {
        Run.Open(nameof(LobbyScreen));
        Game.instance.raceQueueManager.RemoveFromQueue(false);
        // There are two ways to lose the message: a race closes the dialogs, or another message
        // takes over the same dialog box. In both cases the refund has to return through the
        // queue.
        if (hasRaceStarted) ((LobbyScreen)Manager.currentScreen!).OnRaceStart();
        else GenericConfirmationDialogBox.ShowMessage(Texts.NotPossibleNowTitle, Texts.NotPossibleNow, Texts.Ok);
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));

        // The message about the earlier race's refund is dropped, because it would take the player out of the
        // race that he enters now. He doesn't lose the money: paying for a race refunds the earlier fee.
        Game.instance.raceQueueManager.EnterRace(VLTShared.GameModes.Championship);
        Assert.False(Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));
    }

    [Fact]
    public void No_team_can_be_chosen_for_an_event_that_has_ended()
    {
        Run.Open(nameof(EventsSelectTeamScreen));
        Game.instance.eventManager.SetSchedule(new());
        // Nothing in the test asks for another page: the end of the event alone has to lead the
        // player home.
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
    }

    [Fact]
    public void A_daily_reward_that_was_seen_before_midnight_is_not_shown_again_after_midnight()
    {
        var dailyRewardManager = Game.instance.dailyLoginManager;
        OpenScreen(UIScreenType.HomeScreen);
        // Moving the last login back by one day makes a reward due now, whatever the account had
        // collected before.
        Run.SampleAccount.ChangeAccount(account => account.Player.Get<Backend.RewardFunctions.DailyLogin>("$dailyLogin").LastDay--);
        dailyRewardManager.TryCheckStatus(true);
        var row = Dialogs.GetDialog<DailyLoginDialogBox>()!;
        Assert.True(RunUntil(row.IsActive));
        // Midnight passes while the reward is still on the screen, and Update then sees a new day.
        Time.ShiftTime(TimeSpan.FromDays(1));
        dailyRewardManager.Update();
        RunSeconds(1);
        row.OnBackButton();
        // The two seconds give a wrongly repeated dialog time to appear before the check.
        RunSeconds(2);
        Assert.False(row.IsActive());
    }

    /// <summary>
    /// A page may be refreshed at any time, for example when the machine's clock is
    /// set, or when a request is refused. It must then show the same thing as before.
    /// </summary>
    [Fact]
    public void Refreshing_a_page_keeps_its_content_its_selection_and_typed_text()
    {
        Game.instance.playerRank.DebugVehicleUnlocked();
        Manager.ChangeScreen(UIScreenType.CarUnlockedScreen);
        var car = At<CarUnlockedScreen>();
        var name = car.carNameLabel.Text;
        Manager.RefreshCurrentPage();
        Assert.Equal(name, car.carNameLabel.Text);

        FitPartsScreen.OpenToSwapParts(PartType.Gearbox, 0);
        var fitScreen = At<FitPartsScreen>();
        name = fitScreen.partName.Text;
        Manager.RefreshCurrentPage();
        Assert.Equal(name, fitScreen.partName.Text);

        // The state is given only by the call that opens the page. A refresh has no such call, so
        // the page must keep its state rather than fall back to a default.
        DriverStrategyOptionsScreen.OpenWithOpeningState(DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection);
        var strategyScreen = At<DriverStrategyOptionsScreen>();
        Manager.RefreshCurrentPage();
        Assert.Equal(DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection, strategyScreen.GetCurrentState());

        StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
        var shop = At<StoreScreen>();
        // The position of the active tab is compared, as it came from the segment used for opening
        // and a refresh does not pass that on again.
        var tab = Array.FindIndex(shop.toggles, toggle => toggle.On);
        Manager.RefreshCurrentPage();
        Assert.Equal(tab, Array.FindIndex(shop.toggles, toggle => toggle.On));

        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(1);
        var list = At<ScoutingScreen>().osaList;
        list.scrollView.Offset = new(0, 700);
        // The list needs time after scrolling to fill its visible rows; the row to be focused is
        // chosen from these.
        RunSeconds(1);
        // Takes the row before the last visible one: if rows 8 to 14 are visible, it is row 13.
        Input.FocusedControl = list.VisibleRows[list.VisibleRows.Keys.Max() - 1].toggle;
        // The driver is remembered and not the row, because after a refresh the same control could
        // stand for someone else.
        var driver = list.VisibleRows.Values.First(row => row.toggle == Input.FocusedControl).Driver;
        Manager.RefreshCurrentPage();
        RunSeconds(1);
        Assert.Equal(700, list.scrollView.Offset.Y);
        Assert.Equal(driver, list.VisibleRows.Values.First(row => row.toggle == Input.FocusedControl).Driver);

        OpenScreen(UIScreenType.EditProfileScreen);
        var card = At<EditProfileScreen>();
        card.cosmeticToggle[^1].On = true;
        // The name is typed but not confirmed, so the input field is the only place from which the
        // refresh could lose it.
        card.teamNameDialogBox.nameInputField.Text = "Quite Another";
        Manager.RefreshCurrentPage();
        Assert.Equal("Quite Another", card.teamNameDialogBox.nameInputField.Text);
    }

    [Fact]
    public void The_livery_page_shows_new_prices_when_the_day_changes()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var prices = GetPrices();
        // Prices may happen to be equal on two days in a row, so up to five days are tried. The
        // loop stops at the first difference.
        for (var day = 0; day < 5 && GetPrices() == prices; day++)
        {
            Time.ShiftTime(TimeSpan.FromDays(1));
            Game.instance.tournamentManager.Update();
            RunSeconds(1);
        }
        Assert.NotEqual(prices, GetPrices());

        // All prices are joined into one text, so a change in a single entry is enough.
        string GetPrices() => string.Join('|', At<LiveryScreen>().variantEntries.Select(entry => entry.price.Text));
    }

    [Fact]
    public void The_next_sponsor_appears_only_when_the_payment_has_arrived()
    {
        // The account and the game's copy get the same state: the page offers the button because
        // of the copy, and the backend pays according to the account.
        Run.SampleAccount.ChangeAccount(account => SetReadyToCollect(account.Sponsor));
        SetReadyToCollect(Game.instance.userDataManager.sponsorData);
        OpenScreen(UIScreenType.SponsorsScreen);
        var sponsor = At<SponsorsScreen>().widgets[0];
        sponsor.collectBtn.Clicked.Raise();
        RunSeconds(1);
        // One second after the click the reply is still on its way, so the sponsor must not have
        // given way to the next one yet.
        Assert.True(sponsor.Node.IsSwitchedOn);
        Assert.True(RunUntil(() => !sponsor.Node.IsSwitchedOn));

        static void SetReadyToCollect(SponsorPlayerData sponsor) =>
            (sponsor.tier, sponsor.sponsorID, sponsor.state, sponsor.raceComplete, sponsor.endTime) = (0, 1, SponsorState.InProgress, true, Calendar.ToMilliseconds(Time.UtcNow.AddMinutes(-1)));
    }

    /// <summary>
    /// The countdown to a sponsor's payment uses whole seconds, so the button for collecting the money
    /// could appear a moment too early. The backend would then refuse the payment.
    /// </summary>
    [Fact]
    public void A_player_can_collect_a_sponsors_money_as_soon_as_the_button_appears()
    {
        // Rounds down to a whole second and adds 5.9. At 1,000,400 ms the end is 1,005,900 ms. A
        // countdown that drops fractions would reach zero at 1,005,000 ms, and the button would
        // appear 900 ms before the backend agrees to pay.
        var end = Calendar.ToMilliseconds(Time.UtcNow) / 1000 * 1000 + 5900;
        Run.SampleAccount.ChangeAccount(account => SetReadyToCollect(account.Sponsor));
        SetReadyToCollect(Game.instance.userDataManager.sponsorData);
        OpenScreen(UIScreenType.SponsorsScreen);
        var sponsor = At<SponsorsScreen>().widgets[0];
        Assert.False(sponsor.collectBtn.Node.IsSwitchedOn);
        Assert.True(RunUntil(() => sponsor.collectBtn.Node.IsSwitchedOn));
        // Clicks at the first moment the button is there. Any waiting here would hide a button
        // that comes too early.
        sponsor.collectBtn.Clicked.Raise();
        // The tier starts at 0 and rises to 1 only if the payment was accepted.
        Assert.True(RunUntil(() => Game.instance.userDataManager.sponsorData.tier == 1));

        // Both copies share one end that was calculated beforehand, so the game and the backend
        // cannot differ by a fraction of a second.
        void SetReadyToCollect(SponsorPlayerData sponsor) => (sponsor.tier, sponsor.sponsorID, sponsor.state, sponsor.raceComplete, sponsor.endTime) = (0, 1, SponsorState.InProgress, true, end);
    }

    [Fact]
    public void Choices_on_a_page_stay_until_the_player_leaves_it()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var liveryScreen = At<LiveryScreen>();
        // Remembers the livery in use and the order of the entries, since both must return after
        // the page has been left.
        var (usedLivery, row) = (LiveryScreen.previewedLivery, GetRowLiveries());
        liveryScreen.variantEntries.Find(entry => entry.Node.Active && entry.GetLivery() != usedLivery)!.toggle.On = true;
        var previewedLivery = LiveryScreen.previewedLivery;
        Manager.RefreshCurrentPage();
        Assert.Equal(previewedLivery, LiveryScreen.previewedLivery);
        // Unlike a refresh, leaving the page drops the choice, so the preview goes back to the
        // livery in use.
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(UIScreenType.LiveryScreen);
        Assert.Equal((usedLivery, row), (LiveryScreen.previewedLivery, GetRowLiveries()));

        var driver = Game.instance.player.team.driver1!;
        ContractNegotiationScreen.OpenWithDriver(driver);
        var negotiationScreen = At<ContractNegotiationScreen>();
        // The offer has to be there before the first index is read, because its arrival may still
        // set the terms.
        Assert.True(RunUntil(() => driver.dealPoint > 0));
        var initialCostIndex = negotiationScreen.costSelection.index;
        // Picks an index that surely differs from the first one: 0 becomes 1, and anything else
        // becomes 0.
        negotiationScreen.costSelection.SetToIndex(initialCostIndex == 0 ? 1 : 0);
        var chosenCostIndex = negotiationScreen.costSelection.index;
        Manager.RefreshCurrentPage();
        Assert.Equal(chosenCostIndex, negotiationScreen.costSelection.index);
        OpenScreen(UIScreenType.HomeScreen);
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.Equal(initialCostIndex, At<ContractNegotiationScreen>().costSelection.index);

        // An entry without a livery adds an empty piece, so its place in the row counts as well.
        string GetRowLiveries() => string.Join('|', liveryScreen.variantEntries.Select(entry => entry.GetLivery()?.ID));
    }

    [Fact]
    public void Chosen_contract_terms_survive_a_late_reply_and_a_lost_offer()
    {
        var driver = Game.instance.player.team.driver1!;
        // The three seconds leave time to choose terms before the driver's offer arrives.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 3);
        ContractNegotiationScreen.OpenWithDriver(driver);
        var negotiationScreen = At<ContractNegotiationScreen>();
        // Proves that the choice below is really made before the reply.
        Assert.Equal(0, driver.dealPoint);
        var chosenCostIndex = ChooseOtherTerms();
        Assert.True(RunUntil(() => driver.dealPoint > 0));
        Assert.Equal(chosenCostIndex, negotiationScreen.costSelection.index);

        // The offer now gets lost on its way. Once the dialog has closed, the page must still have
        // the player's terms, so that he can send them again.
        FaultyBackend.Break();
        negotiationScreen.OnContinueButton();
        Assert.True(RunUntil(() => !Dialogs.GetDialog<ContractNegotiationDialogBox>()!.IsActive()));
        Assert.Equal(chosenCostIndex, negotiationScreen.costSelection.index);
        FaultyBackend.Repair();

        // The page shows at once that the driver has lost patience.
        driver.state.Patience--;
        Manager.RefreshCurrentPage();
        Assert.Equal(1, negotiationScreen.patience.FilledCount);

        int ChooseOtherTerms()
        {
            // At the upper end of the range the value cannot be raised, so it is lowered instead.
            // Either way the index changes.
            var step = negotiationScreen.costSelection.selection;
            (step.incrementButton.Interactable ? step.incrementButton : step.decrementButton).Clicked.Raise();
            return negotiationScreen.costSelection.index;
        }
    }

    /// <summary>
    /// Waits until a page of type T is open, with no change or fade still running, and fails the
    /// test if that does not happen. Reading earlier could meet the previous page, or one that is
    /// not filled yet.
    /// </summary>
    private T At<T>() where T : UIScreen
    {
        Assert.True(RunUntil(() => Manager is { currentScreen: T, isChangingScreen: false, isScreenFadeActive: false }));
        return (T)Manager.currentScreen!;
    }
}
