/*
 * Plays through purchases, previews and offers by pressing the buttons of real screens and
 * dialogs, or by calling the store manager directly. Two states matter throughout: the account in
 * the backend, changed with EditAccountInBackend, and the client's copy in Game.instance. Tests
 * set both alike when a page must work normally, and make them differ when the backend has to
 * refuse something. Offers depend on the date, so tests move the clock and then wait with RunUntil
 * until the client has caught up.
 */
using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>The pages of the shop: what they offer, and what happens when prices or goods change meanwhile.</summary>
public class ShopPageTests : InterfaceTest
{
    private static StoreManager Store => Game.instance.storeManager;

    /// <summary>
    /// Reads the balance that the backend holds, not the one in the client's wallet. The callback
    /// only copies values out, and the method relies on it having run before EditAccountInBackend
    /// returns; otherwise the result would be (0, 0).
    /// </summary>
    private (int Money, int Tokens) GetStoredBalance()
    {
        var balance = (0, 0);
        Run.SampleAccount.EditAccountInBackend(account => balance = (account.Player.Money, account.Player.Tokens));
        return balance;
    }

    [Fact]
    public void A_price_that_changes_before_the_purchase_must_be_confirmed_again()
    {
        OpenScreen(UIScreenType.StoreScreen);
        // The offers may arrive some time after the screen has opened, so the test waits for one
        // that costs tokens.
        Assert.True(RunUntil(() =>
            StoreItemAvailability.Available(GameEnums.StoreSections.Money)
                .Any(item => item.price.Currency == CurrencyType.Tokens)));
        var now = StoreItemAvailability.Available(GameEnums.StoreSections.Money)
            .First(item => item.price.Currency == CurrencyType.Tokens);
        // Has the ID and store of the item on sale but a price of 1, like a copy that the client
        // loaded before the price changed.
        var outdatedItem =
            new global::StoreItem(
                new() { ItemId = now.itemId, VirtualCurrencyPrices = new() { ["PT"] = 1 }, CustomData = "{}" },
                now.storeID);
        var previousBalance = GetStoredBalance();

        Payout? purchaseResult = null;
        Store.PurchaseItem(outdatedItem, payout => purchaseResult = payout);
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        // Until the player agrees to the new price, the backend must not have taken anything.
        Assert.Equal(previousBalance, GetStoredBalance());
        // The button has to name the current price, formatted with group separators, and not the
        // outdated 1.
        Assert.Contains($"{now.price.Amount:N0}", Dialogs.openDialogs[^1].continueButton!.Label.Text);

        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => purchaseResult != null));
        // The tokens drop by the current price, and the money grows by the amount in the bundle. A
        // purchase at the outdated price would take only 1 token.
        Assert.Equal((previousBalance.Money + now.bundle!.MN!.Value, previousBalance.Tokens - now.price.Amount),
            GetStoredBalance());
        // The client must arrive at the same balance as the backend without loading the account
        // again here.
        Assert.Equal(GetStoredBalance(), (Game.instance.financeManager.money, Game.instance.financeManager.tokens));
    }

    /// <summary>On a slow connection, another request is still open when the backend refuses the payment.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_refused_payment_is_back_in_the_wallet_when_the_message_opens(bool isShopItem)
    {
        OpenScreen(UIScreenType.StoreScreen);
        Assert.True(RunUntil(() => StoreItemAvailability.Available(GameEnums.StoreSections.Money).Any()));
        var item = StoreItemAvailability.Available(GameEnums.StoreSections.Money)
            .First(item => item.price.Currency == CurrencyType.Tokens);
        // The client believes it has 890 tokens while the backend has none. The payment therefore
        // gets past the client and is refused only by the backend.
        Game.instance.financeManager.SetTokens(890, true);
        Run.SampleAccount.EditAccountInBackend(account => account.Player[CurrencyType.Tokens] = 0);
        var wallet = DisplayedBalance.OfCurrency(CurrencyType.Tokens);
        var isPaying = false;
        Dialogs.GetDialog<FinanceDialogBox>()!.Show(new() { title = Texts.Buy, tokens = 6 }, () =>
        {
            isPaying = true;
            // The fault covers only the inventory request, since the backend is repaired before
            // the purchase is sent. That request stays open while the purchase gets its answer at
            // normal speed.
            FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 60);
            PlayFabUtils.SendRequest(new GetInventoryRequest(), _ => { });
            FaultyBackend.Repair();
            // Both ways of paying must return the tokens: the shop's own purchase, which the empty
            // account can't pay for, and a direct call to the server with a vehicle ID of -1.
            if (isShopItem)
                Store.PurchaseItem(item);
            else
                BackendClient.Send(server => server.Liveries_PurchaseVehicle(new() { vehicleID = -1 }), _ => { });
        });
        Dialogs.OnContinueButton();
        Assert.True(RunUntil(() => isPaying));
        // The wallet shows the price as paid at once, before the backend has answered: 890 - 6 =
        // 884.
        Assert.Equal(884, wallet.ShownAmount);
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        // Proves that the slow request is still unanswered, so the refund didn't have to wait for
        // it.
        Assert.True(Services.Current.BackendCallTracker.Open > 0);
        Assert.Equal(890, wallet.ShownAmount);
    }

    /// <summary>The shop's offers change while the player is asked to confirm a purchase.</summary>
    [Fact]
    public void If_the_offers_change_before_a_purchase_is_confirmed_nothing_else_is_bought()
    {
        OpenScreen(UIScreenType.LiveryStoreScreen);
        var page = (LiveryStoreScreen)Manager.currentScreen!;
        // Kept to recognise when the first card has changed to a different offer.
        var wantedLivery = page.liveryWidgets[0].livery;
        Assert.Equal(LiveryStoreWidget.State.Available, page.liveryWidgets[0].state);
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            // Backend and client both get exactly the price of this livery, so the purchase the
            // player has in mind is affordable on both sides.
            account.Player[CurrencyType.Money] = wantedLivery.CostMoney;
            account.Player[CurrencyType.Tokens] = wantedLivery.PaddockTokens;
        });
        Game.instance.financeManager.SetMoney(wantedLivery.CostMoney, false);
        Game.instance.financeManager.SetTokens(wantedLivery.PaddockTokens, false);
        var previousBalance = GetStoredBalance();
        page.buyButton.OnButton();
        // Single also checks that no other dialog is open. The reference is kept because the same
        // dialog is confirmed after the offers have changed.
        var financeDialog = Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single());

        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(1));
        // The question must still be open when the card behind it gets another livery. Without
        // this wait the confirmation could go through for the original offer.
        Assert.True(RunUntil(() => page.liveryWidgets[0].livery != wantedLivery));
        financeDialog.OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        Assert.Equal(previousBalance, GetStoredBalance());
        // The first card now holds the new offer. If the purchase looked up the card instead of
        // the livery that was confirmed, the player would own this one.
        Assert.False(InventoryManager.IsLiveryOwned(page.liveryWidgets[0].livery.ID));
    }

    [Fact]
    public void Another_livery_can_be_bought_while_one_is_being_applied()
    {
        OpenScreen(UIScreenType.LiveryStoreScreen);
        var page = (LiveryStoreScreen)Manager.currentScreen!;
        var own = page.liveryWidgets[0];
        var other = page.liveryWidgets[1];
        // The livery is added to the client and to the backend, because the page reads the first
        // and the backend has to accept the request to wear it. Refresh then makes the page show
        // the new owner.
        Game.instance.userDataManager.vehicleOwnership.liveries.Add(own.livery.ID);
        Run.SampleAccount.EditAccountInBackend(account => account.Garage.liveries.Add(own.livery.ID));
        page.Refresh();
        page.wearButton.Clicked.Raise();
        // Selected right after the wear button was pressed, without a wait, so that the first
        // livery can still be in the process of being applied.
        other.toggle.On = true;
        RunSeconds(1);
        Assert.True(page.buyButton.Node.IsSelfActive);
    }

    /// <summary>The shop also offers liveries for cars that the player owns but doesn't race with.</summary>
    [Fact]
    public void The_livery_page_says_which_car_wears_a_livery()
    {
        OpenScreen(UIScreenType.LiveryStoreScreen);
        var page = (LiveryStoreScreen)Manager.currentScreen!;
        var racedCar = CarRenderManager.instance.GetPlayerLiveryData()!.VehicleID;
        // A livery for the raced car would not show the difference, because the page words its
        // label differently for that car. First throws if today's offers contain no livery for
        // another car.
        var livery = page.liveryWidgets.Select(card => card.livery).First(livery => livery.VehicleID != racedCar);
        Game.instance.userDataManager.vehicleOwnership.liveries.Add(livery.ID);
        // The car has to be owned as well as the livery, in the client and in the backend, or the
        // livery could not be worn.
        Game.instance.userDataManager.vehicleOwnership.vehicles.Add(livery.VehicleID);
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Garage.liveries.Add(livery.ID);
            account.Garage.vehicles.Add(livery.VehicleID);
        });
        page.Refresh();
        page.liveryWidgets.First(card => card.livery == livery).toggle.On = true;
        Assert.True(RunUntil(() => page.wearButton.Node.IsSelfActive));
        page.wearButton.Clicked.Raise();
        // The wear button disappears once the livery is on the car. Only then is the label
        // expected to name that car.
        Assert.True(RunUntil(() => !page.wearButton.Node.IsSelfActive));
        Assert.Equal($"On your {page.liveryPreview.carName.Text} in the garage", page.availabilityLabel.Text);

        // Now the livery's car becomes the one that the player races with. The same livery must
        // then be described as being on "your car", with no mention of the garage.
        Game.instance.userDataManager.SetLiveryID(livery.ID);
        CarRenderManager.instance.EquipLivery(livery.ID, null);
        page.Refresh();
        Assert.Equal("On your car", page.availabilityLabel.Text);
    }

    [Fact]
    public void The_livery_page_works_normally_again_after_a_preview()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var page = (LiveryScreen)Manager.currentScreen!;
        OpenScreen(UIScreenType.StoreScreen);
        var livery = StoreItemAvailability.GetTodaysLiveries()[^1];
        // The player has won this livery already, but doesn't use it.
        Payout.Apply(new GlobalPlayerResult
            { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = livery.ID });
        // Opens the livery page for this single livery in preview mode. It is the same screen
        // object as before, as the next check shows, so anything the preview changes on it has to
        // be undone later.
        LiveryScreen.OpenWithVehicleDataAndPreviewLiveries(CarRenderManager.instance.GetVehicle(livery.VehicleID)!,
            [livery.ID], LiveryScreen.Mode.Preview);
        Assert.True(RunUntil(() => Manager.currentScreen == page));
        RunSeconds(1);
        // The player owns the livery, yet a preview must not let him apply it.
        Assert.False(page.applyObject.Active);
        Assert.Equal(Localisation.Localise(Texts.OwnedAlready), page.variantEntries[0].source.Text);
        // The screens are listed in the order in which the back button reaches them: from the
        // preview to the shop, then to the livery page as it was first opened.
        foreach (var back in new UIScreen[] { Manager.GetScreen<StoreScreen>()!, page })
        {
            Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen == back));
            RunSeconds(1);
        }
        // This is the same object that was hidden during the preview, now visible again.
        Assert.True(page.applyObject.Active);
    }

    /// <summary>
    /// The livery that the player has tried on stays selected after he
    /// has bought a pack, even if another livery comes first in the pack.
    /// </summary>
    [Fact]
    public void A_livery_bought_from_the_livery_page_can_be_used_there_at_once()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var page = (LiveryScreen)Manager.currentScreen!;
        // Looks for a visible livery that is sold in an available pack but is not the first one in
        // it. With the first one, the test could not tell a kept selection from a page that simply
        // selects the start of the pack.
        var entry = page.variantEntries.Find(widget => widget.Node.Active
            && StoreItemAvailability.FindBundleWithLivery(widget.GetLivery()!.ID) is { } bundle
            && StoreItemAvailability.IsAvailable(bundle)
            && bundle.bundle!.Li![0] != widget.GetLivery()!.ID)!;
        var livery = entry.GetLivery()!;
        entry.toggle.On = true;
        // The purchase passes through a chain of dialogs: the shop's offer, the question about the
        // price, and the announcement of the goods. Each one must be open before its button can be
        // pressed.
        page.openShopButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is StoreDialogBox));
        Dialogs.GetDialog<StoreDialogBox>()!.bundleItem.purchaseButton.button.Clicked.Raise();
        Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs[^1]).OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is PurchaseCompleteDialogBox));
        RunSeconds(1);
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.useButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        // The page may need a few more frames after the last dialog has closed before its
        // selection is up to date.
        RunSeconds(.1f);
        Assert.Equal(livery, page.variantEntries.Find(widget => widget.toggle.On)!.GetLivery());
        Assert.True(page.applyObject.Active);
        // The page must offer to apply the livery and no longer to buy it.
        Assert.False(page.purchaseObject.Active);

        // The player wins another livery while this page is open. If he presses
        // "Use" in the dialog that announces the livery, the page selects it.
        var other = page.variantEntries.Find(widget =>
            widget.Node.Active && !InventoryManager.IsLiveryOwned(widget.GetLivery()!.ID))!.GetLivery()!;
        // Payout.Apply makes the player own the livery without any purchase, as a prize would, and
        // the dialog announces the result.
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(Payout.Apply(new GlobalPlayerResult
            { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = other.ID }));
        RunSeconds(1);
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.useButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        RunSeconds(.1f);
        Assert.Equal(other, page.variantEntries.Find(widget => widget.toggle.On)!.GetLivery());
    }

    [Fact]
    public void The_home_screen_counts_new_offers_each_day_until_the_player_opens_the_shop()
    {
        Assert.True(RunUntil(() => Store.dailyDeals.GetNewDealsCount() > 0));
        OpenScreen(UIScreenType.StoreScreen);
        // Opening the shop is what marks the offers as seen. Nothing else happens between the two
        // checks.
        Assert.Equal(0, Store.dailyDeals.GetNewDealsCount());
        // Leaves the shop before the day changes, so that the new offers arrive while the player
        // isn't looking at them.
        OpenScreen(UIScreenType.HomeScreen);
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(1));
        // Called by hand so that the store notices the new date at once.
        Store.OnUpdate();
        Assert.True(RunUntil(() => Store.dailyDeals.GetNewDealsCount() > 0));
    }

    [Fact]
    public void An_offer_opens_by_itself_after_each_start()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var offerManager = Game.instance.upsellManager;
        var dialog = Dialogs.GetDialog<OpenAppBundleDialogBox>()!;
        // The second round shows that closing the offer once does not keep it away at the next
        // start.
        for (var start = 0; start < 2; start++)
        {
            offerManager.Start();
            Assert.True(RunUntil(dialog.IsActive));
            dialog.OnBackButton();
        }
    }

    /// <summary>
    /// The tutorial ends when a new team reaches the second series, after about as many races as lie between two offers.
    /// </summary>
    [Fact]
    public void Races_during_the_tutorial_do_not_bring_the_next_offer_closer()
    {
        const int tutorialStepID = 49;
        const PopupNotificationQueue.NotificationType offer = PopupNotificationQueue.NotificationType.PostRaceBundle;
        OpenScreen(UIScreenType.StoreScreen);
        var notifications = Game.instance.popupNotificationQueue;
        var interval = Game.instance.titleDataManager.balanceDataTable.upsellRacesInterval;
        // From here on a tutorial step is pending, so the races that follow must not count.
        // SetNextTutorial(null) ends that state.
        Game.instance.tutorialManager.SetNextTutorial(tutorialStepID);
        FinishRaces(interval);
        Game.instance.tutorialManager.SetNextTutorial(null);
        // With an interval of 5, for example, 5 races pass during the tutorial and 4 after it
        // without an offer, and the next race brings one. If the first 5 counted, the offer would
        // already be in the queue at the check below.
        FinishRaces(interval - 1);
        Assert.False(notifications.IsNotificationInQueue(offer));
        FinishRaces(1);
        Assert.True(notifications.IsNotificationInQueue(offer));
        notifications.RemoveNotification(offer);

        static void FinishRaces(int count)
        {
            // Only reports the end of a race to the offer manager. No race is driven.
            for (var race = 0; race < count; race++) Game.instance.upsellManager.OnPostRace();
        }
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(1, false)]
    [InlineData(2, true)]
    public void The_dialogs_of_both_currencies_only_mention_sponsors_once_there_are_any(int series, bool hasSponsors)
    {
        Game.instance.player.playerChampionshipData.data!.Series = series;
        var money = Dialogs.GetDialog<MoneyDialogBox>()!;
        money.Show(MoneyDialogBox.Mode.Overview, 0);
        var tokens = Dialogs.GetDialog<TokensDialogBox>()!;
        tokens.Show();
        // Comparing both dialogs in one tuple shows at a glance which of them is wrong. The search
        // is case-sensitive, so a sentence that starts with "Sponsors" would not be found.
        Assert.Equal((hasSponsors, hasSponsors),
            (money.balanceLabel.Text.Contains("sponsors"), tokens.balanceLabel.Text.Contains("sponsors")));
    }

    /// <summary>A team that reaches the second series still has its last lesson ahead, and much else to read.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_offer_for_a_promotion_only_opens_by_itself_after_the_tutorial(bool isTutorialOver)
    {
        const PopupNotificationQueue.NotificationType offer = PopupNotificationQueue.NotificationType.RankUpBundle;
        OpenScreen(UIScreenType.HomeScreen);
        // The time is in milliseconds, so the deal ends one hour from now.
        Game.instance.userDataManager.SetRankDealEndTime(ServerTime.GetCurrentServerTimeUTCMS() + 3_600_000, false);
        // The deal has to be available first. Otherwise the dialog could stay closed for that
        // reason, and the case with the tutorial would prove nothing.
        Assert.True(RunUntil(RankUpBundleDialogBox.IsBundleAvailable));
        Game.instance.tutorialManager.SetNextTutorial(isTutorialOver
            ? null
            : HomeScreen.tutorialStepFirstSandboxFinished);
        Game.instance.popupNotificationQueue.AddNotificationToQueue(offer);
        // The notification is shown directly instead of waiting for its turn, so the dialog can be
        // checked right away.
        Game.instance.popupNotificationQueue.ShowSpecificNotification(offer);
        Assert.Equal(isTutorialOver, Dialogs.GetDialog<RankUpBundleDialogBox>()!.IsActive());
        // The tutorial holds back only the dialog. The deal itself can be found in the shop in
        // both cases.
        Assert.NotEmpty(StoreItemAvailability.Available(GameEnums.StoreSections.PromotionDeals));
    }

    [Fact]
    public void A_promotion_brings_the_deal_of_the_day_for_the_new_series()
    {
        var progress = Game.instance.player.playerChampionshipData;
        // On this day of the week, each series has its own deal.
        while (DayAndWeekCalculator.DayIndex(Services.Current.Clock.UtcNow) % 7 != 0)
            Services.Current.Clock.ShiftTime(TimeSpan.FromDays(1));
        Store.OnUpdate();
        Assert.True(RunUntil(IsDealOfSeriesAvailable));

        // The series goes up in the backend first, then in the client through a forced promotion,
        // so that both agree on which deal belongs to the player.
        Run.SampleAccount.EditAccountInBackend(account => account.CareerProgress.Series++);
        progress.currentChampionship!.Class = ChampionshipData.ChampionshipClass.A;
        progress.SetPostRacePromotions(true, forcePromotion: true);
        Assert.True(RunUntil(IsDealOfSeriesAvailable));

        // Reads the current series at each call. The same check therefore looks for the old
        // series' deal before the promotion and for the new one's after it.
        bool IsDealOfSeriesAvailable() => StoreItemAvailability.Available(GameEnums.StoreSections.HomeScreen)
            .Any(item => item.itemId == $"daily_0_{progress.currentSeriesID}");
    }

    [Fact]
    public void An_expired_deal_disappears_even_if_the_backend_does_not_reply()
    {
        OpenScreen(UIScreenType.StoreScreen);
        // There must be a deal to begin with, or the final check for an empty list would pass
        // without anything having expired.
        Assert.True(RunUntil(() => StoreItemAvailability.Available(GameEnums.StoreSections.HomeScreen).Any()));
        // Broken before the clock moves, so the client has to remove the deal on its own, by its
        // end time.
        FaultyBackend.Break();
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(1));
        RunSeconds(1);
        Assert.Empty(StoreItemAvailability.Available(GameEnums.StoreSections.HomeScreen));
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_bundle_lists_its_driver_and_its_cosmetics()
    {
        var driver = Game.instance.player.team.driver1!;
        // Three dollar signs mean that only triple braces insert a value, so the JSON can keep its
        // own single braces. The ID of a driver in the player's team is used because the list has
        // to show that driver's name.
        var offer = new StoreScreenBundleItem(new(
            new()
            {
                ItemId = "someday", CustomData = $$$"""{"B":{"I":[{"I":"{{{driver.itemId}}}"}],"Mo":["74"],"MN":5}}"""
            }, ""));
        // The money comes first, although it stands last in the JSON, and an amount of 5 appears
        // as "+5K".
        Assert.Equal(["+5K", driver.name, RewardLooks.Name(CosmeticType.motto, "74")],
            offer.Contents.Select(static content => content.Text));
        // The check above compares the name with itself, so it would also pass if the motto had no
        // name at all.
        Assert.NotEqual("", RewardLooks.Name(CosmeticType.motto, "74"));
    }

    [Fact]
    public void The_question_about_a_second_purchase_replaces_the_question_about_the_first()
    {
        OpenScreen(UIScreenType.StoreScreen);
        var financeDialog = Dialogs.GetDialog<FinanceDialogBox>()!;
        var paid = new List<string>();
        // The second question is asked while the first is still unanswered. Each callback notes
        // its own title, so the list tells which of them ran.
        foreach (var (itemTitle, price) in new[] { ("A part", 95), ("Petty cash", 12) })
            financeDialog.Show(new() { title = itemTitle, tokens = price }, () => paid.Add(itemTitle));
        // Both the title and the remaining balance must belong to the second question: 12 tokens
        // are subtracted, not 95 and not 107.
        Assert.Equal(("Petty cash", $"{UIConstants.TOKEN_ICON} {Game.instance.financeManager.tokens - 12:N0}"),
            (financeDialog.transactionEntry.title.Text, financeDialog.remainingBalanceEntry.tokens.Text));
        financeDialog.OnContinueButton();
        Assert.True(RunUntil(() => paid.Count > 0));
        Assert.Equal(["Petty cash"], paid);
    }

    [Fact]
    public void No_membership_worse_than_the_players_own_is_offered()
    {
        Run.SampleAccount.EditAccountInBackend(account => account.Player[CurrencyType.Tokens] = 900);
        OpenScreen(UIScreenType.StoreScreen);
        var membershipDialog = Dialogs.GetDialog<VIPDialogBox>()!;
        Assert.Equal((true, true), GetOfferedMemberships());
        // The purchases build on each other. After silver, both memberships can still be bought,
        // so a player may buy his own again. After "viptoken", silver is no longer offered but
        // gold is.
        foreach (var (id, areSilverAndGoldOffered) in new[]
            { ("viptoken_silver", (true, true)), ("viptoken", (false, true)) })
        {
            Payout? purchaseResult = null;
            Store.PurchaseItem(Store.GetStoreItem(id)!, payout => purchaseResult = payout);
            Assert.True(RunUntil(() => purchaseResult != null));
            Assert.Equal(areSilverAndGoldOffered, GetOfferedMemberships());
        }
        // Added to the client's inventory only, without a purchase. Nothing is better than this
        // membership, so neither of the two may be offered, and no remaining days are shown.
        Game.instance.inventoryManager.AddInventoryItems([new() { ItemId = "viptoken_infinite", ItemClass = "ZC" }]);
        Assert.Equal((false, false), GetOfferedMemberships());
        Assert.False(membershipDialog.gold.daysLeft.Node.Active);

        (bool Silver, bool Gold) GetOfferedMemberships()
        {
            // The dialog is opened anew for each check, so that its buttons reflect the membership
            // the player has at that moment.
            VIPDialogBox.ShowOffers();
            return (membershipDialog.silver.purchaseButton.Node.IsSelfActive,
                membershipDialog.gold.purchaseButton.Node.IsSelfActive);
        }
    }

    [Fact]
    public void The_shop_marks_owned_bundles_and_shows_the_contents_of_deals()
    {
        Assert.True(RunUntil(() =>
            StoreItemAvailability.Available(GameEnums.StoreSections.LiveryBundles)
                .Any(item => item.storeID == ShopRules.DealsStoreId)));
        var bundle = StoreItemAvailability.Available(GameEnums.StoreSections.LiveryBundles)
            .First(item => item.storeID == ShopRules.DealsStoreId);
        Payout? purchaseResult = null;
        // Bought through the store rather than added by hand, so the card has to recognise a
        // bundle that was really delivered.
        Store.PurchaseItem(bundle, payout => purchaseResult = payout);
        Assert.True(RunUntil(() => purchaseResult != null));
        var card = AddToEmptyPage<StoreScreenItem>();
        card.Setup(new StoreScreenBundleItem(bundle));
        Assert.Equal(Localisation.Localise(Texts.Yours), card.ownedText.Text);

        var deal = new StoreScreenPromotionDeal(Store.GetStoreItem("promotion_3")!);
        // Amounts are kept in thousands, so 2600 reads as 2.6 million. Checking the format first
        // makes it clear that a failure in the next lines lies with the deal and not with the
        // formatting.
        Assert.Equal("2.6M", GameUtility.Money(2600));
        Assert.Contains("2.6M", deal.Text);
        Assert.Contains("2.6M", deal.Price!.itemName);
    }

    [Fact]
    public void The_dialog_with_the_deal_for_reaching_a_new_series_closes_when_the_deal_expires()
    {
        Game.instance.userDataManager.SetRankDealEndTime(ServerTime.GetCurrentServerTimeUTCMS() + 3_600_000, false);
        var offer = Dialogs.GetDialog<OpenAppBundleDialogBox>()!;
        offer.Show(Store.GetStoreItem("promotion_3")!);
        // While the deal is running, its remaining time has to be visible.
        Assert.True(offer.bundleItem.timerObject.Active);
        // Moves the clock by the full hour that the deal had left. Nobody closes the dialog, so it
        // has to do that itself.
        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(1));
        Assert.True(RunUntil(() => !offer.IsActive()));
    }

    [Fact]
    public void After_a_daily_item_was_bought_its_card_shows_the_time_until_the_next_one()
    {
        var card = AddToEmptyPage<StoreScreenItem>();
        card.Setup(new() { Owned = true, EndTime = TitleDataManager.GetNextDailyTickTime() });
        Assert.True(card.timerObject.Active);
        // If the player can use the item, its card shows a button for that, and no timer.
        card.Setup(new()
        {
            Owned = true, EndTime = TitleDataManager.GetNextDailyTickTime(), OpenPageToUseOwnedItem = static () => { }
        });
        // The same card is set up a second time, so this also checks that the timer from the first
        // setup is switched off again.
        Assert.False(card.timerObject.Active);
    }

    /// <summary>
    /// The first pack has 30 in "Per" and 2 in "XV", which must appear as "30" and "x2". The second
    /// has neither and passes no labels, so expectedLabels is an empty array.
    /// </summary>
    [Theory]
    [InlineData("""{"OS":true,"Per":30,"XV":2,"B":{"PT":5}}""", "30", "x2")]
    [InlineData("""{"B":{"PT":5}}""")]
    public void A_currency_pack_shows_the_same_advantages_in_the_wallet_as_in_the_shop(string details,
        params string[] expectedLabels)
    {
        var pack = AddToEmptyPage<StoreScreenCurrencyItem>();
        pack.Setup(
            new global::StoreItem(
                new() { ItemId = "pack", VirtualCurrencyPrices = new() { ["MN"] = 1 }, CustomData = details },
                ShopRules.DefaultStoreId), 0, static () => { });
        // Without expected labels the badge has to be hidden. The check of the labels then passes
        // for an empty list, so this line alone decides that case.
        Assert.Equal(expectedLabels.Length > 0, pack.discountBadge.Active);
        Assert.All(expectedLabels, label => Assert.Contains(label, pack.discountLabel.Text));
    }

    [Fact]
    public void The_published_shop_shows_only_items_for_sale_and_every_section_once()
    {
        Assert.False(StoreManager.ShowAllItems());
        // The expected values run from 0 to Count - 1. Sorting makes the chosen display order
        // irrelevant, but a missing or repeated section still fails: with a Count of 3, the order
        // 2, 0, 1 passes and 0, 1, 1 does not.
        Assert.Equal(Enumerable.Range(0, (int)StoreScreen.StoreSegment.Count),
            Game.instance.titleDataManager.balanceDataTable.StoreSegmentsInDisplayOrder.Order());
    }
}
