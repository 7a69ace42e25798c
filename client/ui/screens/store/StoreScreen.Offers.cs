/*
 * Turns catalogue items, daily liveries and free rewards into the StoreOffer objects that the shop
 * page shows. Refresh asks for a whole tab, which calls GetOffers here for each segment of that
 * tab and copies the results into a list. Most sequences are lazy, so cooldowns and ownership are
 * read while that list is filled, and a change becomes visible only with the next Refresh. The
 * shared state is _itemIdsForSale: GetItemsForSale adds to it, and OnExit(UIScreen?) empties it.
 */
using Sections = Career.GameEnums.StoreSections;

/// <summary>
/// This part of the shop creates the offers. They are grouped into segments, such as money or liveries, and each tab
/// of the shop shows one or more segments.
/// </summary>
public partial class StoreScreen
{
    /// <summary>
    /// The IDs of all items that were on sale since the player opened the
    /// shop. An item that he has bought stays on the page until he leaves.
    /// </summary>
    private readonly HashSet<string> _itemIdsForSale = [];

    /// <summary>
    /// A segment without a case, such as Count, yields no offers. TakeLast(1) keeps just the last
    /// item of a section when several are for sale. The order of the results matters: Refresh
    /// searches the list in order for the large offer and hands the rest to the cards in the same
    /// order.
    /// </summary>
    private IEnumerable<StoreOffer> GetOffers(StoreSegment segment) => segment switch
    {
        StoreSegment.Deals => GetBundleOffers(Sections.HomeScreen),
        StoreSegment.PromotionDeals => GetItemsForSale(Sections.PromotionDeals)
            .Select(item => new StoreScreenPromotionDeal(item)),
        StoreSegment.StarterPacks => GetItemsForSale(Sections.Starter1).Select(Once)
            .Concat(GetBundleOffers(Sections.Starter2)),
        StoreSegment.ConvertBundles => GetBundleOffers(Sections.ConvertBundles),
        StoreSegment.DailyBundles => GetBundleOffers(Sections.DailyBundles),
        StoreSegment.LiveryBundles => GetBundleOffers(Sections.LiveryBundles),
        StoreSegment.ClassicCar => GetBundleOffers(Sections.ClassicCar).TakeLast(1),
        StoreSegment.SixtiesCar => GetBundleOffers(Sections.SixtiesCar).TakeLast(1).Concat(GetElectricCarOffers()),
        StoreSegment.SpecialEffect => GetBundleOffers(Sections.SpecialEffect).TakeLast(1),
        StoreSegment.LiveryStore => LiveryStore(),
        StoreSegment.Materials => StoreScreenDevItem.All(),
        StoreSegment.DriverXP => StoreScreenDriverXP.All(),
        StoreSegment.InstantResearch => GetCurrencyPackOffers(Sections.InstantResearch),
        StoreSegment.Money => GetCurrencyPackOffers(Sections.Money),
        StoreSegment.Tokens => GetCurrencyPackOffers(Sections.Tokens),
        StoreSegment.Vip => StoreScreenVIP.All(),
        StoreSegment.FreeMoney => GetAdRewardOffers().Concat(GetFreeRewardOffers()),
        _ => [],
    };

    private static StoreOffer Once(StoreItem item)
    {
        var offer = new StoreScreenBundleItem(item);
        // The constructor has already filled Text with a description of the contents, so the note
        // is appended to it.
        offer.Text += $"   {Localisation.Localise(Texts.OnceForBeginners)}";
        return offer;
    }

    private IEnumerable<StoreItem> GetItemsForSale(Sections section)
    {
        // Runs at the call itself, before the lazy filter below is enumerated, so the filter
        // already knows the items that are available now. The set only grows during a visit.
        _itemIdsForSale.UnionWith(StoreItemAvailability.Available(section).Select(static item => item.itemId));
        // An item passes if it is available now, or if it was available earlier in this visit and
        // has since been bought, as long as it is still offered. An item that stops being
        // available without being bought disappears at the next Refresh.
        return Game.instance.storeManager.GetStoreItems(section).Where(item => StoreItemAvailability.IsAvailable(item)
            || (_itemIdsForSale.Contains(item.itemId) && StoreItemAvailability.IsOwnedOrBought(item)
                && StoreItemAvailability.IsOffered(item)));
    }

    private IEnumerable<StoreOffer> GetBundleOffers(Sections section) =>
        GetItemsForSale(section).Select(item => new StoreScreenBundleItem(item));

    private static IEnumerable<StoreOffer> LiveryStore()
    {
        var today = StoreItemAvailability.GetTodaysLiveries();
        // Without this exit, today[0] below would throw on a day without liveries.
        if (today.Count == 0) yield break;
        yield return new()
        {
            Title = Localisation.Localise(Texts.LiveriesOfTheDay),
            Text = Localisation.Format(Texts.LiveriesUntilTomorrow, today.Count),
            ButtonText = Texts.HaveALook,
            Car = today.Find(livery => !InventoryManager.IsLiveryOwned(livery.ID)) ?? today[0],
            EndTime = TitleDataManager.GetNextDailyTickTime(),
            Contents =
            [
                .. today.Select(livery => ("paint", Theme.FromHex("7FE0D2"), Localisation.Localise(livery.NameCVNID)))
            ],
            OnPress = () =>
                UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade,
                    .5f),
        };
    }

    /// <summary>
    /// Returns an offer that opens the liveries of the electric car, or the garage
    /// if the player doesn't have this car: only the garage sells the car itself.
    /// </summary>
    private static IEnumerable<StoreOffer> GetElectricCarOffers()
    {
        var carRenderManager = CarRenderManager.instance;
        // If the render manager doesn't know the vehicle, the segment simply has no card for it.
        if (carRenderManager.GetVehicle(Career.SeriesData.FormulaE22) is not { } car) yield break;
        yield return new()
        {
            Title = Localisation.Localise(car.nameCVNID),
            Text = Localisation.Localise(Texts.CarKindElectric),
            ButtonText = Texts.HaveALook,
            Car = carRenderManager.GetLivery(car.defaultLiveryID),
            Background = ShopBundleScenery.CityAtNight,
            OnPress = () =>
            {
                // Ownership is checked at the press and not when the offer is created, so the
                // button leads to the right page even if the player got the car in the meantime.
                if (InventoryManager.IsVehicleOwned(car.id))
                    LiveryScreen.OpenWithVehicleData(car, LiveryScreen.Mode.Preview);
                else
                    GarageScreen.OpenWithModeAndSelection(GarageScreen.Mode.Frontend, car.id);
            },
        };
    }

    /// <summary>
    /// Filters by IsAvailable alone and doesn't use _itemIdsForSale, so a pack that is no longer
    /// available isn't kept on the page. The constructor of the bundle item supplies the title,
    /// text, price and mark, and the steps below rearrange them for comparing amounts.
    /// </summary>
    private static IEnumerable<StoreOffer> GetCurrencyPackOffers(Sections section) =>
        Game.instance.storeManager.GetStoreItems(section).Where(StoreItemAvailability.IsAvailable)
            .Select((item, size) =>
            {
                var offer = new StoreScreenBundleItem(item);
                // Must come before Title and Text are overwritten, because the purchase should
                // carry the catalogue name and the contents, not the amount shown on the card.
                offer.Price!.itemName = Localisation.Pair(offer.Title, offer.Text);
                // The index counts the packs left after the filter, from 0, so the first available
                // pack gets 1, the second 2 and so on.
                offer.Amount = size + 1;
                // Saves the catalogue title as the second line before the branches below put the
                // amount into Title.
                offer.Text = offer.Title;
                // Is 0 when the player is in no championship, which also prevents the division
                // below.
                var raceFee = Game.instance.player.playerChampionshipData.currentChampionship?.RaceEntryFee ?? 0;
                // The first currency found decides the title: a pack with both money and tokens is
                // shown as money.
                if (item.bundle?.MN is > 0 and var money)
                {
                    offer.Title = GameUtility.Cash(money, isGain: true);
                    // With a fee of 20,000, a pack of 60,000 pays for 3 races and gets the mark,
                    // while one of 20,000 pays for 1 and gets none. A discount text set by the
                    // constructor takes precedence, because ??= fills only an empty mark.
                    if (raceFee > 0 && money / raceFee > 1)
                        offer.Mark ??= Localisation.Format(Texts.PaysForRaces, money / raceFee);
                }
                else if (item.bundle?.PT is > 0 and var tokens)
                    offer.Title = $"{UIConstants.TOKEN_ICON} +{tokens:N0}";
                else if (item.bundle?.IR is > 0 and var steps)
                {
                    // Title still holds the catalogue name here, so the name stays behind the
                    // amount. The next statement then replaces the copy in Text with the number of
                    // steps.
                    offer.Title = $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} +{steps:N0}  {offer.Title}";
                    offer.Text = Localisation.Format(steps == 1 ? Texts.ResearchStep : Texts.ResearchSteps, steps);
                }
                return offer;
            });

    /// <summary>The free reward, with the time until the next one.</summary>
    private static IEnumerable<StoreOffer> GetFreeRewardOffers()
    {
        var free = Game.instance.retentionRewards.freeRewards;
        // Made into a list because it is counted, indexed and enumerated below.
        var rewards = FreeRewardsManager.GetRewards().Select(RewardLooks.GetLook).ToList();
        if (rewards.Count == 0) yield break;
        // The card stays during the cooldown, but it is closed, has no text and shows the time of
        // the next collection instead.
        yield return new()
        {
            Title = Localisation.Localise(Texts.FreeRewardTitle),
            Text = free.IsInCooldown() ? "" : UIHomeScreenCashButton.GetRewardText(),
            Icon = rewards[0].Sign,
            Colour = rewards[0].Colour,
            Contents = [.. rewards.Select(reward => (reward.Sign, reward.Colour, reward.Value))],
            ButtonText = Texts.Collect,
            CanBeCollected = !free.IsInCooldown(),
            Closed = free.IsInCooldown(),
            EndTime = free.IsInCooldown() ? free.GetNextCollectTime() : null,
            OnPress = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show(),
        };
    }

    /// <summary>The next reward for watching an advert, or the time until there are new ones.</summary>
    private static IEnumerable<StoreOffer> GetAdRewardOffers()
    {
        var cards = Game.instance.retentionRewards.adRewards;
        var next = cards.TryGetNextAdvertRewardDataEntry()?.rewards.FirstOrDefault();
        // No reward and no reset under way means there is nothing to wait for, so no card appears.
        // If a reset is running, the card is shown with a clock and the time of the reset.
        if (next == null && !cards.IsResetting()) yield break;
        var rewardLook = next == null ? null : RewardLooks.GetLook(next);
        // Closed depends on CanWatchAdvert and not on next, so a card can show its reward and
        // still be closed.
        yield return new()
        {
            Title = Localisation.Localise(Texts.SponsorsCards),
            Text = next == null ? Localisation.Localise(Texts.FreeRewardLater) : UIHomeScreenCashButton.Amount(next),
            Icon = rewardLook?.Sign ?? "clock",
            Colour = rewardLook?.Colour ?? Theme.Bone,
            Contents = rewardLook == null ? [] : [(rewardLook.Sign, rewardLook.Colour, rewardLook.Value)],
            ButtonText = Texts.HaveALook,
            EndTime = next == null ? cards.GetNextRewardResetTime() : null,
            Closed = !cards.CanWatchAdvert(),
            OnPress = RetentionRewardsDialogBox.WatchNextAdvert,
        };
    }
}
