/// <summary>
/// The shop: five tabs, each with one large offer and smaller cards beside it. Everything is paid with what
/// the player has won in races. The page is updated when a new day begins or something has been bought.
/// </summary>
public partial class StoreScreen : UIScreen
{
    public enum StoreSection { SpecialOffers, Cars, Development, Cash, Tokens, Count }

    public enum StoreSegment
    {
        FreeMoney, Deals, LiveryStore, ClassicCar, SixtiesCar, DriverXP, StarterPacks, Tokens, Materials, Money,
        SpecialEffect, InstantResearch, Vip, PromotionDeals, ConvertBundles, DailyBundles, LiveryBundles, Count,
    }

    private const int OfferCardsCreatedInAdvance = 12;

    public Toggle[] toggles;
    public StoreScreenMainOffer lead;
    public StoreScreenItem[] cards;
    public StoreScreenSectionInstantResearch instantResearchSection;
    public ScrollView scrollRect;
    public Label shopStatusLabel;

    /// <summary>Marks the tab with the free reward while the player can collect it.</summary>
    public NotificationBadge freeRewardBadge;

    /// <summary>
    /// The card with the player's membership. The animation of his daily payment starts at this card.
    /// </summary>
    public Node MembershipCard =>
        Array.Find(cards, static card => card.Node.Active && card.offer is StoreScreenVIP)?.Node ?? lead.Node;

    private StoreSegment mOpeningTab = StoreSegment.Count;
    private StoreSection mCurrentSection = StoreSection.SpecialOffers;
    private bool mResetOpeningTab = true, mIsOutOfDate, mShouldShowMemberships;

    private List<StoreOffer> mOffers = [];

    /// <summary>
    /// The title of the large offer. Remembered, so that the same offer stays large when the page is updated.
    /// </summary>
    private string mMainOfferTitle = "";

    protected override void Layout(UIBuilder ui) => ui.LayoutShopPage(page =>
    {
        screenName = Texts.Store;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        toggles = new Toggle[(int)StoreSection.Count];
        string[] tabNames = [Texts.Offers, Texts.Cars, Texts.Development, Texts.Money, Texts.Tokens];
        for (var i = 0; i < toggles.Length; i++) page.Tab(out toggles[i], tabNames[i]);
        new UIBuilder(toggles[(int)GetStoreSection(StoreSegment.FreeMoney)].Node).Badge(out freeRewardBadge)
            .IgnoreLayout().Right(-4, -4, 16, 16);
        page.Ui.Text(out shopStatusLabel, Texts.PaidWithWinnings, TextStyles.Small, TextColour.Soft, Align.End)
            .Right(24, 96, 400, 20).ShrinkToFit(11);
        page.LayoutMainOffer(panel => panel.Add(out lead).Fill());
        page.LayoutCards(out scrollRect, row =>
        {
            row.Add(out instantResearchSection);
            cards = row.AddMany<StoreScreenItem>(OfferCardsCreatedInAdvance);
        });
    });

    public static StoreSection GetStoreSection(StoreSegment segment) => segment switch
    {
        StoreSegment.FreeMoney or StoreSegment.Money => StoreSection.Cash,
        StoreSegment.Tokens => StoreSection.Tokens,
        StoreSegment.LiveryStore or StoreSegment.ClassicCar or StoreSegment.SixtiesCar or StoreSegment.SpecialEffect =>
            StoreSection.Cars,
        StoreSegment.DriverXP or StoreSegment.Materials or StoreSegment.InstantResearch => StoreSection.Development,
        _ => StoreSection.SpecialOffers,
    };

    public static void OpenWithSegment(StoreSegment segment) => UIManager.instance.ChangeScreenFull<StoreScreen>(
        UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () => UIManager.instance.GetScreen<StoreScreen>()!.SetOpeningTab(segment));

    /// <summary>Opens a segment of the shop from any page. If the shop is already open, only the tab changes.</summary>
    public static void OpenSegment(StoreSegment segment)
    {
        if (UIManager.instance.currentScreen is StoreScreen shop)
            shop.ChangeSegment(segment);
        else
            OpenWithSegment(segment);
    }

    /// <summary>Opens the shop together with the dialog that offers memberships.</summary>
    public static void OpenWithMemberships() => UIManager.instance.ChangeScreenFull<StoreScreen>(
        UIManager.ScreenTransition.Fade, .5f, inPreScreenChangeAction: () =>
        {
            var shop = UIManager.instance.GetScreen<StoreScreen>()!;
            shop.SetOpeningTab(StoreSegment.Vip);
            shop.mShouldShowMemberships = true;
        });

    public void SetOpeningTab(StoreSegment segment)
    {
        mOpeningTab = segment;
        mCurrentSection = GetStoreSection(segment);
        mResetOpeningTab = false;
    }

    public void ChangeSegment(StoreSegment segment)
    {
        mOpeningTab = segment;
        OpenSection(GetStoreSection(segment));
        Refresh();
    }

    /// <summary>Keeps the tab open that the player last used, because he comes back with the back button.</summary>
    public override void MarkEnterFromBackButton() => mResetOpeningTab = false;

    public override void OnStart()
    {
        base.OnStart();
        for (var i = 0; i < toggles.Length; i++)
        {
            var section = (StoreSection)i;
            toggles[i].Changed.Add(on =>
            {
                if (!on) return;
                OpenSection(section);
                Refresh();
            });
        }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        Game.instance.storeManager.ItemsChanged += MarkOutOfDate;
        if (mResetOpeningTab)
            mCurrentSection = GetStoreSection(mOpeningTab =
                (StoreSegment)Game.instance.titleDataManager.balanceDataTable.GetFirstStoreSegment());
        mResetOpeningTab = false;
        OpenSection(mCurrentSection);
        if (mShouldShowMemberships) VIPDialogBox.ShowOffers();
        mShouldShowMemberships = false;
    }

    public override void OnExit()
    {
        base.OnExit();
        if (Game.IsActive()) Game.instance.storeManager.ItemsChanged -= MarkOutOfDate;
        lead.carRender.Release();
        foreach (var card in cards) card.carRender.Release();
    }

    public override void OnExit(UIScreen? inNextScreen)
    {
        mResetOpeningTab = true;
        _itemIdsForSale.Clear();
    }

    private void MarkOutOfDate() => mIsOutOfDate = true;

    public override void OnUpdate()
    {
        base.OnUpdate();
        // Replaces the offers if a new day has begun while the player is in the shop.
        Game.instance.storeManager.OnUpdate();
        if (mIsOutOfDate || (Clock.FrameNumber % 30 == 0
            && mOffers.Exists(static offer => offer.IsOver || offer.IsSaleOver)))
            Refresh();
    }

    private void OpenSection(StoreSection section)
    {
        mCurrentSection = section;
        mMainOfferTitle = "";
        foreach (var toggle in toggles) toggle.SetWithoutEvent(toggle == toggles[(int)section]);
        scrollRect.NormalizedX = 0;
    }

    public override void Refresh()
    {
        base.Refresh();
        mIsOutOfDate = false;
        Game.instance.storeManager.dailyDeals.MarkDealsSeen();
        freeRewardBadge.Waiting = UIHomeScreenCashButton.HasFreeReward;
        var offers = GetOffers(mCurrentSection);
        mOffers = [.. offers];
        var first = offers.Find(offer => offer.Title == mMainOfferTitle)
            ?? offers.Find(offer => !offer.Owned && offer.Car != null)
            ?? offers.FindLast(offer => !offer.Owned && !offer.Closed) ?? offers.FirstOrDefault();
        lead.SetActive(first != null);
        mMainOfferTitle = first?.Title ?? "";
        if (first != null)
        {
            offers.Remove(first);
            lead.Setup(first);
        }
        UIBuilder.Fill(ref cards, offers, (card, offer) => card.Setup(offer));
        instantResearchSection.Setup(mCurrentSection == StoreSection.Development
            && StoreItemAvailability.Available(Career.GameEnums.StoreSections.InstantResearch).Any());
        shopStatusLabel.SetLocalisedText(Game.instance.raceQueueManager.isInQueue ? Texts.ShopClosedInQueue
            : Game.instance.storeManager.isOutOfDate ? Texts.ShopOutOfDate
            : mCurrentSection == StoreSection.Development && Game.instance.playerRank.IsInEndGame() ? ResearchTokensText
            : Texts.PaidWithWinnings);
    }

    /// <summary>
    /// Says how many research tokens the player has. Each token finishes one research step of his own engine at once.
    /// </summary>
    public static string ResearchTokensText =>
        Localisation.Pair(Localisation.Localise(Texts.InstantResearch),
            $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} {EngineLooks.ResearchTokensText}");

    /// <summary>Returns the offers of a tab, segment by segment.</summary>
    private List<StoreOffer> GetOffers(StoreSection section) =>
    [
        .. Game.instance.titleDataManager.balanceDataTable.StoreSegmentsInDisplayOrder
            .Select(segment => (StoreSegment)segment)
            .Where(segment => GetStoreSection(segment) == section)
            .SelectMany(GetOffers),
    ];
}
