using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>The pages of the shop: what they offer, and what happens when prices or goods change meanwhile.</summary>
public class ShopPageTests : InterfaceTest
{
    private static StoreManager Store => Game.instance.storeManager;

    private (int Money, int Tokens) Stored()
    {
        var held = (0, 0);
        Run.Account.Arrange(call => held = (call.Player.Money, call.Player.Tokens));
        return held;
    }

    [Fact]
    public void A_price_that_changed_while_the_question_stood_open_is_shown_and_asked_again()
    {
        OpenScreen(UIScreenType.StoreScreen);
        Assert.True(RunUntil(() => StoreShelves.Available(GameEnums.StoreSections.Money).Any(each => each.price.Currency == CurrencyType.Tokens)));
        var now = StoreShelves.Available(GameEnums.StoreSections.Money).First(each => each.price.Currency == CurrencyType.Tokens);
        var before = new global::StoreItem(new() { ItemId = now.itemId, VirtualCurrencyPrices = new() { ["PT"] = 1 }, CustomData = "{}" }, now.storeID);
        var had = Stored();

        Payout? bought = null;
        Store.PurchaseItem(before, payout => bought = payout);
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        Assert.Equal(had, Stored());
        Assert.Contains($"{now.price.Amount:N0}", Dialogs.openDialogs[^1].continueButton!.Label.Text);

        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => bought != null));
        Assert.Equal((had.Money + now.bundle!.MN!.Value, had.Tokens - now.price.Amount), Stored());
        Assert.Equal(Stored(), (Game.instance.financeManager.money, Game.instance.financeManager.tokens));
    }

    /// <summary>The shop's offers change while the player is asked to confirm a purchase.</summary>
    [Fact]
    public void What_was_confirmed_is_bought_or_nothing()
    {
        OpenScreen(UIScreenType.LiveryStoreScreen);
        var page = (LiveryStoreScreen)Manager.currentScreen!;
        var wanted = page.liveryWidgets[0].livery;
        Assert.Equal(LiveryStoreWidget.State.Available, page.liveryWidgets[0].state);
        Run.Account.Arrange(call => (call.Player[CurrencyType.Money], call.Player[CurrencyType.Tokens]) = (wanted.CostMoney, wanted.PaddockTokens));
        Game.instance.financeManager.SetMoney(wanted.CostMoney, false);
        Game.instance.financeManager.SetTokens(wanted.PaddockTokens, false);
        var had = Stored();
        page.buyButton.OnButton();
        var question = Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single());

        Services.Current.Clock.Move(TimeSpan.FromDays(1));
        Assert.True(RunUntil(() => page.liveryWidgets[0].livery != wanted));
        question.OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        Assert.Equal(had, Stored());
        Assert.False(InventoryManager.IsLiveryOwned(page.liveryWidgets[0].livery.ID));
    }

    [Fact]
    public void Another_livery_can_be_bought_while_one_is_being_put_on()
    {
        OpenScreen(UIScreenType.LiveryStoreScreen);
        var page = (LiveryStoreScreen)Manager.currentScreen!;
        var (own, other) = (page.liveryWidgets[0], page.liveryWidgets[1]);
        Game.instance.userDataManager.vehicleOwnership.liveries.Add(own.livery.ID);
        Run.Account.Arrange(call => call.Garage.liveries.Add(own.livery.ID));
        page.Refresh();
        page.wearButton.Clicked.Raise();
        other.toggle.On = true;
        RunSeconds(1);
        Assert.True(page.buyButton.Node.ActiveSelf);
    }

    [Fact]
    public void The_wardrobe_is_itself_again_after_liveries_that_could_only_be_looked_at()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var page = (LiveryScreen)Manager.currentScreen!;
        OpenScreen(UIScreenType.StoreScreen);
        var livery = StoreShelves.LiveriesOfDay()[^1];
        // The player has won this livery already, but doesn't use it.
        Payout.Apply(new GlobalPlayerResult { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = livery.ID });
        LiveryScreen.OpenWithVehicleDataAndPreviewLiveries(CarRenderManager.instance.GetVehicle(livery.VehicleID)!, [livery.ID], LiveryScreen.Mode.Preview);
        Assert.True(RunUntil(() => Manager.currentScreen == page));
        RunSeconds(1);
        Assert.False(page.applyObject.Active);
        Assert.Equal(Localisation.Localise(Texts.OwnedAlready), page.variantEntries[0].source.Text);
        foreach (var back in new UIScreen[] { Manager.GetScreen<StoreScreen>()!, page })
        {
            Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen == back));
            RunSeconds(1);
        }
        Assert.True(page.applyObject.Active);
    }

    /// <summary>
    /// The livery that the player has tried on stays selected after he
    /// has bought a pack, even if another livery comes first in the pack.
    /// </summary>
    [Fact]
    public void Liveries_that_are_bought_from_the_wardrobe_can_be_worn_there_at_once()
    {
        OpenScreen(UIScreenType.LiveryScreen);
        var page = (LiveryScreen)Manager.currentScreen!;
        var entry = page.variantEntries.Find(each => each.Node.Active && StoreShelves.BundleWith(each.GetLivery()!.ID) is { } bundle && StoreShelves.IsAvailable(bundle)
            && bundle.bundle!.Li![0] != each.GetLivery()!.ID)!;
        var livery = entry.GetLivery()!;
        entry.toggle.On = true;
        page.sourceButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is StoreDialogBox));
        Dialogs.GetDialog<StoreDialogBox>()!.bundleItem.purchaseButton.button.Clicked.Raise();
        Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs[^1]).OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is PurchaseCompleteDialogBox));
        RunSeconds(1);
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.useButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        RunSeconds(.1f);
        Assert.Equal(livery, page.variantEntries.Find(each => each.toggle.On)!.GetLivery());
        Assert.True(page.applyObject.Active);
        Assert.False(page.purchaseObject.Active);

        // If the player gets another livery on this page, the page previews it, whichever one he uses.
        var other = page.variantEntries.Find(each => each.Node.Active && !InventoryManager.IsLiveryOwned(each.GetLivery()!.ID))!.GetLivery()!;
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(Payout.Apply(new GlobalPlayerResult { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = other.ID }));
        RunSeconds(1);
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.useButton.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        RunSeconds(.1f);
        Assert.Equal(other, page.variantEntries.Find(each => each.toggle.On)!.GetLivery());
    }

    [Fact]
    public void Home_counts_the_offers_each_day_until_somebody_looks_at_them()
    {
        Assert.True(RunUntil(() => Store.dailyDeals.GetNewDealsCount() > 0));
        OpenScreen(UIScreenType.StoreScreen);
        Assert.Equal(0, Store.dailyDeals.GetNewDealsCount());
        OpenScreen(UIScreenType.HomeScreen);
        Services.Current.Clock.Move(TimeSpan.FromDays(1));
        Store.OnUpdate();
        Assert.True(RunUntil(() => Store.dailyDeals.GetNewDealsCount() > 0));
    }

    [Fact]
    public void An_offer_comes_by_itself_after_each_start()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var (offers, dialog) = (Game.instance.upsellManager, Dialogs.GetDialog<OpenAppBundleDialogBox>()!);
        for (var start = 0; start < 2; start++)
        {
            offers.Start();
            Assert.True(RunUntil(dialog.IsActive));
            dialog.OnBackButton();
        }
    }

    [Fact]
    public void A_deal_that_has_ended_is_gone_though_nobody_answers()
    {
        OpenScreen(UIScreenType.StoreScreen);
        Assert.True(RunUntil(() => StoreShelves.Available(GameEnums.StoreSections.HomeScreen).Any()));
        FaultyBackend.Break();
        Services.Current.Clock.Move(TimeSpan.FromDays(1));
        RunSeconds(1);
        Assert.Empty(StoreShelves.Available(GameEnums.StoreSections.HomeScreen));
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_bundle_names_the_driver_and_the_looks_in_it()
    {
        var driver = Game.instance.player.team.driver1!;
        var offer = new StoreScreenBundleItem(new(new() { ItemId = "someday", CustomData = $$$"""{"B":{"I":[{"I":"{{{driver.itemId}}}"}],"Mo":["74"],"MN":5}}""" }, ""));
        Assert.Equal(["+5K", driver.name, RewardFaces.Name(CosmeticType.motto, "74")], offer.Contents.Select(static thing => thing.Text));
        Assert.NotEqual("", RewardFaces.Name(CosmeticType.motto, "74"));
    }

    [Fact]
    public void A_question_about_another_purchase_takes_the_place_of_the_first()
    {
        OpenScreen(UIScreenType.StoreScreen);
        var (question, paid) = (Dialogs.GetDialog<FinanceDialogBox>()!, new List<string>());
        foreach (var (what, price) in new[] { ("A part", 95), ("Petty cash", 12) })
            question.Show(new() { title = what, tokens = price }, () => paid.Add(what));
        Assert.Equal(("Petty cash", $"{UIConstants.TOKEN_ICON} {Game.instance.financeManager.tokens - 12:N0}"), (question.transactionEntry.title.Text, question.leftAfterwards.tokens.Text));
        question.OnContinueButton();
        Assert.True(RunUntil(() => paid.Count > 0));
        Assert.Equal(["Petty cash"], paid);
    }

    [Fact]
    public void Nobody_is_offered_a_membership_that_is_worse_than_his_own()
    {
        Run.Account.Arrange(call => call.Player[CurrencyType.Tokens] = 900);
        OpenScreen(UIScreenType.StoreScreen);
        var page = Dialogs.GetDialog<VIPDialogBox>()!;
        Assert.Equal((true, true), Sold());
        foreach (var (id, sold) in new[] { ("viptoken_silver", (true, true)), ("viptoken", (false, true)) })
        {
            Payout? bought = null;
            Store.PurchaseItem(Store.GetStoreItem(id)!, payout => bought = payout);
            Assert.True(RunUntil(() => bought != null));
            Assert.Equal(sold, Sold());
        }
        Game.instance.inventoryManager.AddInventoryItems([new() { ItemId = "viptoken_infinite", ItemClass = "ZC" }]);
        Assert.Equal((false, false), Sold());
        Assert.False(page.gold.daysLeft.Node.Active);

        (bool Silver, bool Gold) Sold()
        {
            VIPDialogBox.ShowOffers();
            return (page.silver.purchaseButton.Node.ActiveSelf, page.gold.purchaseButton.Node.ActiveSelf);
        }
    }

    [Fact]
    public void A_livery_bundle_is_the_players_for_good_and_a_promotion_deal_says_what_it_brings()
    {
        Assert.True(RunUntil(() => StoreShelves.Available(GameEnums.StoreSections.LiveryBundles).Any(item => item.storeID == ShopRules.DealsStore)));
        var bundle = StoreShelves.Available(GameEnums.StoreSections.LiveryBundles).First(item => item.storeID == ShopRules.DealsStore);
        Payout? bought = null;
        Store.PurchaseItem(bundle, payout => bought = payout);
        Assert.True(RunUntil(() => bought != null));
        var card = Put<StoreScreenItem>();
        card.Setup(new StoreScreenBundleItem(bundle));
        Assert.Equal(Localisation.Localise(Texts.Yours), card.ownedText.Text);

        var deal = new StoreScreenPromotionDeal(Store.GetStoreItem("promotion_3")!);
        Assert.Equal("2.6M", GameUtility.Money(2600));
        Assert.Contains("2.6M", deal.Text);
        Assert.Contains("2.6M", deal.Price!.itemName);
    }

    [Fact]
    public void A_promotion_deal_that_comes_by_itself_goes_when_its_time_is_over()
    {
        Game.instance.userDataManager.SetRankDealEndTime(ServerTime.GetCurrentServerTimeUTCMS() + 3_600_000, false);
        var offer = Dialogs.GetDialog<OpenAppBundleDialogBox>()!;
        offer.Show(Store.GetStoreItem("promotion_3")!);
        Assert.True(offer.bundleItem.timerObject.Active);
        Services.Current.Clock.Move(TimeSpan.FromHours(1));
        Assert.True(RunUntil(() => !offer.IsActive()));
    }

    [Fact]
    public void What_was_bought_for_today_says_when_the_next_one_comes()
    {
        var card = Put<StoreScreenItem>();
        card.Setup(new() { Owned = true, Ends = TitleDataManager.GetNextDailyTickTime() });
        Assert.True(card.timerObject.Active);
        // A button to put the item on takes the place of the timer.
        card.Setup(new() { Owned = true, Ends = TitleDataManager.GetNextDailyTickTime(), Use = static () => { } });
        Assert.False(card.timerObject.Active);
    }

    [Theory]
    [InlineData("""{"OS":true,"Per":30,"XV":2,"B":{"PT":5}}""", "30", "x2")]
    [InlineData("""{"B":{"PT":5}}""")]
    public void A_pack_beside_the_wallet_says_what_speaks_for_it_as_in_the_shop(string details, params string[] marks)
    {
        var pack = Put<StoreScreenCurrencyItem>();
        pack.Setup(new global::StoreItem(new() { ItemId = "pack", VirtualCurrencyPrices = new() { ["MN"] = 1 }, CustomData = details }, ShopRules.DefaultStore), 0, static () => { });
        Assert.Equal(marks.Length > 0, pack.markObject.Active);
        Assert.All(marks, mark => Assert.Contains(mark, pack.mark.Text));
    }

    [Fact]
    public void The_published_shop_shows_only_what_is_for_sale_and_every_block_once()
    {
        Assert.False(StoreManager.ShowAllItems());
        Assert.Equal(Enumerable.Range(0, (int)StoreScreen.StoreSegment.Count), Game.instance.titleDataManager.balanceDataTable.StoreSegments.Order());
    }
}
