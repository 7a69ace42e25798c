using Sections = Career.GameEnums.StoreSections;

/// <summary>What the shop offers in each of its segments.</summary>
public partial class StoreScreen
{
    /// <summary>
    /// The IDs of all items that were on sale since the player opened the
    /// shop. An item that he has bought stays on the page until he leaves.
    /// </summary>
    private readonly HashSet<string> mOnSale = [];

    private IEnumerable<StoreOffer> OffersOf(StoreSegment segment) => segment switch
    {
        StoreSegment.Deals => Bundles(Sections.HomeScreen),
        StoreSegment.PromotionDeals => OnSale(Sections.PromotionDeals).Select(item => new StoreScreenPromotionDeal(item)),
        StoreSegment.StarterPacks => OnSale(Sections.Starter1).Select(Once).Concat(Bundles(Sections.Starter2)),
        StoreSegment.ConvertBundles => Bundles(Sections.ConvertBundles),
        StoreSegment.DailyBundles => Bundles(Sections.DailyBundles),
        StoreSegment.LiveryBundles => Bundles(Sections.LiveryBundles),
        StoreSegment.ClassicCar => Bundles(Sections.ClassicCar).TakeLast(1),
        StoreSegment.SixtiesCar => Bundles(Sections.SixtiesCar).TakeLast(1).Concat(ElectricCar()),
        StoreSegment.SpecialEffect => Bundles(Sections.SpecialEffect).TakeLast(1),
        StoreSegment.LiveryStore => LiveryStore(),
        StoreSegment.Materials => StoreScreenDevItem.All(),
        StoreSegment.DriverXP => StoreScreenDriverXP.All(),
        StoreSegment.InstantResearch => Packs(Sections.InstantResearch),
        StoreSegment.Money => Packs(Sections.Money),
        StoreSegment.Tokens => Packs(Sections.Tokens),
        StoreSegment.Vip => StoreScreenVIP.All(),
        StoreSegment.FreeMoney => AdReward().Concat(FreeReward()),
        _ => [],
    };

    private static StoreOffer Once(StoreItem item)
    {
        var offer = new StoreScreenBundleItem(item);
        offer.Text += $"   {Localisation.Localise(Texts.OnceForBeginners)}";
        return offer;
    }

    private IEnumerable<StoreItem> OnSale(Sections section)
    {
        mOnSale.UnionWith(StoreShelves.Available(section).Select(static item => item.itemId));
        return Game.instance.storeManager.GetStoreItems(section).Where(item => StoreShelves.IsAvailable(item) || mOnSale.Contains(item.itemId) && StoreShelves.IsHad(item) && StoreShelves.IsOffered(item));
    }

    private IEnumerable<StoreOffer> Bundles(Sections section) => OnSale(section).Select(item => new StoreScreenBundleItem(item));

    private static IEnumerable<StoreOffer> LiveryStore()
    {
        var today = StoreShelves.LiveriesOfDay();
        if (today.Count == 0) yield break;
        yield return new()
        {
            Title = Localisation.Localise(Texts.LiveriesOfTheDay), Text = Localisation.Format(Texts.LiveriesUntilTomorrow, today.Count), Verb = Texts.HaveALook,
            Car = today.Find(livery => !InventoryManager.IsLiveryOwned(livery.ID)) ?? today[0], Ends = TitleDataManager.GetNextDailyTickTime(),
            Contents = [.. today.Select(livery => ("paint", Theme.Hex("7FE0D2"), Localisation.Localise(livery.NameCVNID)))],
            Press = () => UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f),
        };
    }

    /// <summary>The shop doesn't sell the electric car, but the player can look at its liveries.</summary>
    private static IEnumerable<StoreOffer> ElectricCar()
    {
        var cars = CarRenderManager.instance;
        if (cars.GetVehicle(Career.SeriesData.FormulaE22) is not { } car) yield break;
        yield return new()
        {
            Title = Localisation.Localise(car.nameCVNID), Text = Localisation.Localise(Texts.CarKindElectric), Verb = Texts.HaveALook,
            Car = cars.GetLivery(car.defaultLiveryID), Place = BundlePlace.CityAtNight, Press = () => LiveryScreen.OpenWithVehicleData(car, LiveryScreen.Mode.Preview),
        };
    }

    private static IEnumerable<StoreOffer> Packs(Sections section) => Game.instance.storeManager.GetStoreItems(section).Where(StoreShelves.IsAvailable).Select((item, size) =>
    {
        var offer = new StoreScreenBundleItem(item);
        offer.Price!.itemName = Localisation.Pair(offer.Title, offer.Text);
        (offer.Amount, offer.Text) = (size + 1, offer.Title);
        var fee = Game.instance.player.playerChampionshipData.currentChampionship?.RaceEntryFee ?? 0;
        if (item.bundle?.MN is > 0 and var money)
        {
            offer.Title = GameUtility.Cash(money, won: true);
            if (fee > 0 && money / fee > 1) offer.Mark ??= Localisation.Format(Texts.PaysForRaces, money / fee);
        }
        else if (item.bundle?.PT is > 0 and var tokens) offer.Title = $"{UIConstants.TOKEN_ICON} +{tokens:N0}";
        else if (item.bundle?.IR is > 0 and var steps)
            (offer.Title, offer.Text) = ($"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} +{steps:N0}  {offer.Title}", Localisation.Format(steps == 1 ? Texts.ResearchStep : Texts.ResearchSteps, steps));
        return offer;
    });

    /// <summary>The free reward, with the time until the next one.</summary>
    private static IEnumerable<StoreOffer> FreeReward()
    {
        var (free, rewards) = (Game.instance.retentionRewards.freeRewards, FreeRewardsManager.GetRewards().Select(RewardFaces.Of).ToList());
        if (rewards.Count == 0) yield break;
        yield return new()
        {
            Title = Localisation.Localise(Texts.FreeRewardTitle), Text = free.IsInCooldown() ? "" : UIHomeScreenCashButton.Amounts(),
            Icon = rewards[0].Sign, Colour = rewards[0].Colour, Contents = [.. rewards.Select(face => (face.Sign, face.Colour, face.Value))],
            Verb = Texts.Collect, Waits = !free.IsInCooldown(), Closed = free.IsInCooldown(), Ends = free.IsInCooldown() ? free.GetCollectTime() : null,
            Press = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show(),
        };
    }

    /// <summary>The next reward for watching an advert, or the time until there are new ones.</summary>
    private static IEnumerable<StoreOffer> AdReward()
    {
        var cards = Game.instance.retentionRewards.adRewards;
        var next = cards.TryGetNextAdvertRewardDataEntry()?.rewards.FirstOrDefault();
        if (next == null && !cards.IsResetting()) yield break;
        var face = next == null ? null : RewardFaces.Of(next);
        yield return new()
        {
            Title = Localisation.Localise(Texts.SponsorsCards), Text = next == null ? Localisation.Localise(Texts.FreeRewardLater) : UIHomeScreenCashButton.Amount(next),
            Icon = face?.Sign ?? "clock", Colour = face?.Colour ?? Theme.Bone, Contents = face == null ? [] : [(face.Sign, face.Colour, face.Value)],
            Verb = Texts.HaveALook, Ends = next == null ? cards.GetResetTime() : null, Closed = !cards.CanWatchAdvert(), Press = RetentionRewardsDialogBox.Watch,
        };
    }
}
