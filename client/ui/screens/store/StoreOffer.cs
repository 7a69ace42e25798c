using Career;
using SkiaSharp;

/// <summary>Something on the shelves as the page shows it: what it is, what is in it, and what pressing its button does.</summary>
public sealed class StoreOffer
{
    public string Title = "", Text = "";
    public string Icon = "cash", Verb = Texts.Buy;
    public SKColor Colour = Theme.Good;
    public int Amount = 1;
    public bool Crate, Owned;
    public LiveryPropertiesEntry? Car;
    public BundlePlace Place;

    /// <summary>Shown itself where it is the first thing in it.</summary>
    public (CosmeticType Type, string Id)? Cosmetic;
    public List<(string Icon, SKColor Colour, string Text)> Contents = [];

    /// <summary>None where the button only leads on.</summary>
    public Transaction? Price;
    public Action Press = () => { };
    public DateTime? Ends;
    public string? Saving;

    /// <summary>Lets the cars of the bundle be looked at first.</summary>
    public Action? Look;

    public static StoreOffer Of(StoreItem item)
    {
        var (bundle, cars) = (item.bundle ?? new(), CarRenderManager.instance);
        var (currency, price) = item.price;
        var offer = new StoreOffer
        {
            Title = Localisation.Localise(item.CVN_ID), Owned = StoreShelves.IsHad(item),
            Price = new Transaction
            {
                title = item.CVN_ID, transactionType = Transaction.Type.Debit, money = currency == CurrencyType.Money ? price : 0,
                tokens = currency == CurrencyType.Tokens ? price : 0, eventCurrency = currency == CurrencyType.EventCurrency ? price : 0,
            },
            Press = () => Buy(item), Place = PlaceOf(item),
            Saving = !item.isOnSale ? null : item.salePercentage == 100 ? Localisation.Localise(Texts.Free) : $"-{item.salePercentage}%",
        };

        foreach (var vehicle in bundle.Ve ?? [])
            if (cars.GetVehicle(vehicle) is { } car) offer.Contents.Add(("garage", Theme.Hex("6CB6FF"), Localisation.Localise(car.nameCVNID)));
        foreach (var livery in bundle.Li ?? [])
        {
            if (cars.GetLivery(livery) is not { } look) continue;
            offer.Car ??= look;
            offer.Contents.Add(("paint", Theme.Hex("7FE0D2"), Localisation.Localise(look.NameCVNID)));
        }
        if (bundle.PT is > 0 and var tokens) offer.Take(RewardFaces.Currency(CurrencyType.Tokens, tokens));
        if (bundle.MN is > 0 and var money) offer.Take(RewardFaces.Currency(CurrencyType.Money, money));
        if (bundle.IR is > 0 and var research) offer.Take(RewardFaces.Currency(CurrencyType.InstantResearchTokens, research));
        int?[] materials = [bundle.C1, bundle.C2, bundle.C3, bundle.R1, bundle.R2, bundle.R3, bundle.L1, bundle.L2, bundle.L3];
        for (var kind = 0; kind < materials.Length; kind++)
            if (materials[kind] is > 0 and var count)
            {
                offer.Take(RewardFaces.Material(kind, count));
                offer.Crate = true;
            }
        foreach (var badge in bundle.Lo ?? []) offer.Contents.Add(("star", Theme.Hex("6CB6FF"), Localisation.Localise(Texts.TeamBadgeOffer)));
        if (bundle.Lo is [var first, ..]) (offer.Icon, offer.Cosmetic) = ("", (CosmeticType.logo, first));

        var all = materials.Sum() ?? 0;
        offer.Text = offer.Car != null ? Localisation.Localise(bundle.Ve?.Count > 0 ? Texts.CarWithLivery : Texts.ThreeLiveries)
            : all > 0 ? Say(Texts.MaterialsCount, all) : bundle.Lo?.Count > 0 ? Localisation.Localise(Texts.TeamBadgeOffer)
            : string.Join("  ", offer.Contents.Select(content => content.Text));
        return offer;
    }

    private static BundlePlace PlaceOf(StoreItem item) => item.itemId switch
    {
        "pitstopbundle" => BundlePlace.Garage, "polepositionbundle" => BundlePlace.Grid, "victorybundle" => BundlePlace.Podium,
        "pushtowinbundle" => BundlePlace.Tunnel, "elitechampionbundle" => BundlePlace.Laurels, "topspeedbundle" => BundlePlace.Straight,
        "flyinglapbundle" => BundlePlace.Corner, "blackwingsbundle" => BundlePlace.Storm,
        _ => item.section switch
        {
            GameEnums.StoreSections.FormulaE => BundlePlace.CityAtNight, GameEnums.StoreSections.Starter2 => BundlePlace.NightStint,
            GameEnums.StoreSections.ClassicCar => BundlePlace.Seaside, GameEnums.StoreSections.SixtiesCar => BundlePlace.Meadow,
            // A row of packs is told apart by what lies in them, not by where they stand.
            GameEnums.StoreSections.Money or GameEnums.StoreSections.Tokens or GameEnums.StoreSections.InstantResearch => BundlePlace.None,
            _ when item.bundle is { } bundle && (bundle.C1 ?? bundle.R1 ?? bundle.L1) > 0 => BundlePlace.Storeroom,
            _ => item.bundle?.PT > 0 ? BundlePlace.Vault : item.bundle?.MN > 0 ? BundlePlace.Paddock : BundlePlace.None,
        },
    };

    /// <summary>The first thing in it is on its picture.</summary>
    private void Take(RewardFace face)
    {
        if (Contents.TrueForAll(content => content.Icon == "paint")) (Icon, Colour, Amount) = (face.Sign, face.Colour, face.Amount);
        Contents.Add((face.Sign, face.Colour, face.Value));
    }

    public void ShowCosmetic(CosmeticDetailsItem item)
    {
        item.SetActive(Cosmetic != null && Car == null);
        if (Cosmetic is var (type, id) && Car == null) item.Setup(id, type);
    }

    public static string Say(string text, int number)
    {
        StringVariableParser.intValue1 = number;
        return Localisation.Localise(text);
    }

    /// <summary>"Yours" stands there once the backend has said so.</summary>
    public static void Buy(StoreItem item)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Game.instance.storeManager.PurchaseItem(item, payout =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()?.Show(payout, item.CVN_ID);
        }, TalkingToPlayfabDialogBox.HideModal);
    }
}
