using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>What stands in each block of the shop.</summary>
public partial class StoreScreen
{
    private static Game Now => Game.instance;

    private static IEnumerable<StoreOffer> OffersOf(StoreSegment segment) => segment switch
    {
        StoreSegment.Deals => Deals(Sections.HomeScreen),
        StoreSegment.PromotionDeals => Items(Sections.PromotionDeals).Select(offer => With(offer, Texts.OnlyInNewSeries, Now.userDataManager.localRankDealEndTime)),
        StoreSegment.StarterPacks => Items(Sections.Starter1).Select(offer => With(offer, Texts.OnceForBeginners)).Concat(Items(Sections.Starter2)),
        StoreSegment.ConvertBundles => Deals(Sections.ConvertBundles),
        StoreSegment.DailyBundles => Deals(Sections.DailyBundles),
        StoreSegment.LiveryBundles => Deals(Sections.LiveryBundles),
        StoreSegment.ClassicCar => Cars(Sections.ClassicCar).Concat(Cars(Sections.FormulaE)),
        StoreSegment.SixtiesCar => Cars(Sections.SixtiesCar),
        StoreSegment.LiveryStore => LiveryStore(),
        StoreSegment.Materials => Materials(),
        StoreSegment.DriverXP => Enumerable.Range(0, 2).Select(Experience).OfType<StoreOffer>(),
        StoreSegment.InstantResearch => Packs(Sections.InstantResearch),
        StoreSegment.Money => Packs(Sections.Money),
        StoreSegment.Tokens => Packs(Sections.Tokens),
        StoreSegment.Vip => Membership(),
        StoreSegment.FreeMoney => FreeReward().Concat(AdReward()),
        _ => [],
    };

    private static StoreOffer With(StoreOffer offer, string text, DateTime? ends = null)
    {
        (offer.Text, offer.Ends) = (Localisation.Localise(text), ends ?? offer.Ends);
        return offer;
    }

    private static IEnumerable<StoreOffer> Items(Sections section) => StoreShelves.Available(section).Select(StoreOffer.Of);

    /// <summary>A deal that was had stays in sight until the next one comes.</summary>
    private static IEnumerable<StoreOffer> Deals(Sections section) =>
        Now.storeManager.GetStoreItems(section).Where(item => StoreShelves.IsOffered(item) && (StoreShelves.IsHad(item) || StoreShelves.IsAvailable(item))).Select(item =>
        {
            var offer = StoreOffer.Of(item);
            if (Now.storeManager.dailyDeals.IsItemPartOfDealActive(item)) offer.Ends = Now.storeManager.dailyDeals.GetDealEndTime(item);
            if (item.section == Sections.LiveryBundles) offer.Look = () => LookAt(item);
            return offer;
        });

    private static IEnumerable<StoreOffer> Cars(Sections section) =>
        Now.storeManager.GetStoreItems(section).Where(item => StoreShelves.IsHad(item) || StoreShelves.IsAvailable(item)).Select(item =>
        {
            var offer = StoreOffer.Of(item);
            offer.Look = () => LookAt(item);
            return offer;
        });

    /// <summary>What isn't bought yet can be tried on.</summary>
    private static void LookAt(StoreItem item)
    {
        if (item.bundle?.Li is { Count: > 0 } liveries && CarRenderManager.instance.GetLivery(liveries[0]) is { } first
            && CarRenderManager.instance.GetVehicle(first.VehicleID) is { } vehicle) LiveryScreen.OpenWithVehicleData(vehicle, LiveryScreen.Mode.Preview, liveries);
    }

    private static IEnumerable<StoreOffer> LiveryStore()
    {
        var today = StoreShelves.LiveriesOfDay();
        if (today.Count == 0) yield break;
        yield return new()
        {
            Title = Localisation.Localise(Texts.LiveriesOfTheDay), Text = Localisation.Localise(Texts.LiveriesUntilTomorrow), Verb = Texts.HaveALook,
            Car = today.Find(livery => !InventoryManager.IsLiveryOwned(livery.ID)) ?? today[0], Ends = TitleDataManager.GetNextDailyTickTime(),
            Contents = [.. today.Select(livery => ("paint", Theme.Hex("7FE0D2"), Localisation.Localise(livery.NameCVNID)))],
            Press = () => UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f),
        };
    }

    private static IEnumerable<StoreOffer> Packs(Sections section) => StoreShelves.Available(section).Select((item, size) =>
    {
        var offer = StoreOffer.Of(item);
        (offer.Amount, offer.Text) = (size + 1, offer.Title);
        var fee = Now.player.playerChampionshipData.currentChampionship?.RaceEntryFee ?? 0;
        if (item.bundle?.MN is > 0 and var money)
        {
            offer.Title = $"{money * (long)UIConstants.MONEY_MULTIPLIER:N0}";
            if (fee > 0 && money / fee > 1) offer.Text = StoreOffer.Say(Texts.PaysForRaces, money / fee);
        }
        else if (item.bundle?.PT is > 0 and var tokens) offer.Title = $"{tokens:N0}";
        else if (item.bundle?.IR is > 0 and var steps) offer.Text = StoreOffer.Say(steps == 1 ? Texts.ResearchStep : Texts.ResearchSteps, steps);
        return offer;
    });

    private static IEnumerable<StoreOffer> Materials()
    {
        var pairs = Now.titleDataManager.GetDevItemStore() ?? [];
        for (var i = 0; i + 1 < pairs.Length; i += 2)
        {
            var (kind, amount) = (pairs[i], pairs[i + 1]);
            var (face, discount) = (RewardFaces.Material(kind, amount), Now.titleDataManager.balanceDataTable.materialPercentageDiscount);
            yield return new()
            {
                Title = $"{amount} {Localisation.Localise(Now.titleDataManager.GetDevelopmentItemName(kind))}", Text = Localisation.Localise(Texts.MaterialsOfTheDay),
                Icon = face.Sign, Colour = face.Colour, Crate = true, Owned = Now.userDataManager.HasPurchasedDevItem(kind), Ends = TitleDataManager.GetNextDailyTickTime(),
                Contents = [(face.Sign, face.Colour, $"{amount}")], Saving = $"-{100 - discount * 100:0}%",
                Price = new()
                {
                    title = Texts.Materials, transactionType = Transaction.Type.Debit,
                    tokens = (int)MathF.Round(Now.titleDataManager.GetDevelopmentItemTokenCost(kind) * amount * discount),
                },
                Press = () => DevelopmentItems.PurchaseDevItem(kind, amount, payout =>
                    UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()?.Show(payout)),
            };
        }
    }

    /// <summary>A driver who can learn nothing more isn't taught.</summary>
    private static StoreOffer? Experience(int car)
    {
        if (Now.player.team.GetCar(car).driver is not { isAtMaxLevel: false } driver) return null;
        var boost = Now.titleDataManager.GetXPBoost(driver.GetOverallStat());
        return new()
        {
            Title = driver.name, Text = StoreOffer.Say(Texts.DriverExperience, boost), Icon = "helmet", Colour = Theme.Hex("D08A4A"), Crate = true,
            Contents = [("star", Theme.Gold, StoreOffer.Say(Texts.DriverExperience, boost))],
            Price = new() { title = Texts.BuyXp, tokens = Now.titleDataManager.balanceDataTable.purchaseXPTokensCost, transactionType = Transaction.Type.Debit },
            Press = () => DriverXP.PurchaseDriverXP(car, Now.storeManager.Announce),
        };
    }

    /// <summary>What costs nothing, with the time until it can be had again.</summary>
    private static IEnumerable<StoreOffer> FreeReward()
    {
        var (free, rewards) = (Now.retentionRewards.freeRewards, FreeRewardsManager.GetRewards().Select(RewardFaces.Of).ToList());
        if (rewards.Count == 0) yield break;
        yield return new()
        {
            Title = Localisation.Localise(Texts.FreeRewardTitle), Text = Localisation.Localise(free.IsInCooldown() ? Texts.FreeRewardLater : Texts.FreeRewardText),
            Icon = rewards[0].Sign, Colour = rewards[0].Colour, Contents = [.. rewards.Select(face => (face.Sign, face.Colour, face.Value))],
            Verb = free.CanClaim() ? Texts.Collect : Texts.HaveALook, Ends = free.IsInCooldown() ? free.GetCollectTime() : null,
            Press = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show(),
        };
    }

    /// <summary>The next of the rewards for looking at sponsors' cards, or the time until they begin again.</summary>
    private static IEnumerable<StoreOffer> AdReward()
    {
        var cards = Now.retentionRewards.adRewards;
        var next = AdvertRewardsManager.TryGetAdvertRewardDataEntry(cards.GetNextAdIndex())?.rewards.FirstOrDefault();
        if (next == null && !cards.IsResetting()) yield break;
        var face = next == null ? null : RewardFaces.Of(next);
        yield return new()
        {
            Title = Localisation.Localise(Texts.SponsorsCards), Text = Localisation.Localise(next == null ? Texts.FreeRewardLater : Texts.SponsorsCardsText),
            Icon = face?.Sign ?? "clock", Colour = face?.Colour ?? Theme.Bone, Contents = face == null ? [] : [(face.Sign, face.Colour, face.Value)],
            Verb = Texts.HaveALook, Ends = next == null ? cards.GetResetTime() : null,
            Press = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show(),
        };
    }

    private static IEnumerable<StoreOffer> Membership()
    {
        if (!StoreShelves.Available(Sections.Subscrption).Any() && !Now.vipManager.HasVIPToken()) yield break;
        var (member, waits) = (Now.vipManager.HasVIPToken(), Now.vipManager.HasVIPToCollect());
        yield return new()
        {
            Title = Localisation.Localise(member ? Texts.Membership : Texts.Memberships), Icon = "crown", Colour = Theme.Gold,
            Text = Localisation.Localise(!member ? Texts.DaysOfPay : waits ? Texts.TodaysPayWaits : Texts.NextPayTomorrow),
            Verb = waits ? Texts.Collect : Texts.HaveALook, Ends = member ? Now.vipManager.GetVIPExpirationTime() : null,
            Press = () =>
            {
                if (waits) Now.vipManager.CollectVIP(null, Now.storeManager.Announce);
                else VIPDialogBox.ShowOffers();
            },
        };
    }
}
