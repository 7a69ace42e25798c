/*
 * Shows two token shops side by side and keeps their offers, countdowns and buy buttons up to
 * date. Refresh and the tournament manager's ticks call Setup on a shop, which reads its offers
 * and the time of their next change. Each shop then counts down by itself in OnFrame until a new
 * Setup brings new offers. Purchases and finance updates both lead to RefreshPurchaseItems, which
 * leaves the offers alone. The screen listens to the managers only between OnEnter and OnExit.
 */
using Career;

/// <summary>
/// The two shops that take only tournament tokens. One changes every week, the other one every two weeks.
/// </summary>
public class MastersStoreScreen : UIScreen
{
    public enum StoreType { Short, Long }

    public MastersStoreScreenStore shortStore, longStore;
    public Label nextTournamentCountdown;
    /// <summary>
    /// The row with the countdown to the next tournament. Refresh shows it only while no tournament
    /// is active.
    /// </summary>
    private Node mWaiting = null!;

    private static TournamentManager Tournament => Game.instance.tournamentManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutShopPage(page =>
    {
        screenName = Texts.TournamentShopSource;
        navBarSettings = new()
        {
            showBackground = false, showContinueButton = false, showCalendarButton = false, showMoney = false,
            showTokens = false, showTournamentToken = true, showTournamentStandings = true,
            showPurchaseDisabledWarning = true,
        };
        page.Ui.Row(storesRow =>
        {
            storesRow.Add(out shortStore).Grow();
            storesRow.Add(out longStore).Grow();
        }, 16, hasFullHeightChildren: true).Fill(24, 88, 24, 24);
        page.Ui.Row(countdown =>
        {
            countdown.TextLine(Texts.TournamentStartsIn);
            countdown.Icon("clock", 16, TextColour.Soft);
            countdown.Name(out nextTournamentCountdown);
        }, 8, Align.End).Right(256, 20, 420, 40).GetNode(out mWaiting);
    });

    /// <summary>
    /// Each subscription here needs its counterpart in OnExit. Without that, the managers would go
    /// on calling this screen after the player has left it, and a second visit would run each
    /// handler twice.
    /// </summary>
    public override void OnEnter()
    {
        base.OnEnter();
        Tournament.storeLongRefreshOnDailyTick += SetupLongStore;
        Tournament.storeShortRefreshOnDailyTick += SetupShortStore;
        Game.instance.financeManager.OnFinanceManagerUpdated += RefreshPurchaseItems;
    }

    public override void Refresh()
    {
        base.Refresh();
        SetupShortStore();
        SetupLongStore();
        mWaiting.SetActive(!Tournament.TournamentActive);
    }

    public override void OnExit()
    {
        base.OnExit();
        Tournament.storeLongRefreshOnDailyTick -= SetupLongStore;
        Tournament.storeShortRefreshOnDailyTick -= SetupShortStore;
        Game.instance.financeManager.OnFinanceManagerUpdated -= RefreshPurchaseItems;
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // Also pays out the prizes of the last tournament on this page, because the player may have come to spend them.
        if (UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false } ui
            && !ui.dialogBoxManager.IsDialogOpen())
            Game.instance.popupNotificationQueue.ShowSpecificNotification(PopupNotificationQueue.NotificationType
                .TournamentReward);
        // Written on every update, even while Refresh has hidden the row that holds this label.
        GameUtility.FormatTimeSpan(Tournament.GetTournamentStartCountdown(), nextTournamentCountdown);
    }

    /// <summary>
    /// Both shops get the same callback for purchases, so buying in one of them also updates the
    /// buttons in the other.
    /// </summary>
    public void SetupLongStore() => longStore.Setup(StoreType.Long, RefreshPurchaseItems);
    public void SetupShortStore() => shortStore.Setup(StoreType.Short, RefreshPurchaseItems);

    /// <summary>Updates all offers after a purchase, because the player may have too few tokens for them now.</summary>
    public void RefreshPurchaseItems()
    {
        longStore.RefreshInteractiveState();
        shortStore.RefreshInteractiveState();
    }
}

/// <summary>
/// One of the tournament's two shops: a livery, some smaller items, and the time until the offers change.
/// </summary>
public class MastersStoreScreenStore : UIElement
{
    /// <summary>
    /// Offer types as they appear in the store data. Setup tests for these two and treats an offer
    /// of any other type as a motto.
    /// </summary>
    private const string ICON = "PlayerLogo", COLOR = "Colour";
    private const int Cards = 3;

    public Label title, countdown;
    public LiveryStoreWidget liveryWidget;
    public CosmeticWidget[] cosmetics;
    private DateTime mNextOfferChangeTime;
    /// <summary>
    /// Set by OnFrame when the time runs out, so that the widgets are switched to their refreshing
    /// state once and not on every frame. Setup clears it for the next set of offers.
    /// </summary>
    private bool mAreOffersBeingReplaced;

    private static TournamentManager Tournament => Game.instance.tournamentManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Row(head =>
        {
            head.Heading(out title).Grow();
            head.Small(Texts.NewOnesIn);
            head.Icon("clock", 16, TextColour.Soft);
            head.Name(out countdown);
        }).AlongTop(40, 12, 24, 24);
        ui.Add(out liveryWidget).Fill(20, 60, 20, 248);
        ui.Row(row =>
        {
            cosmetics = row.AddMany<CosmeticWidget>(Cards);
            foreach (var card in cosmetics) new PlacedElement(card.Node).Grow();
        }, 12, hasFullHeightChildren: true).AlongBottom(216, 20, 20, 20);
    }

    public void Setup(MastersStoreScreen.StoreType type, Action onBought)
    {
        var isTwoWeekStore = type == MastersStoreScreen.StoreType.Long;
        var store = isTwoWeekStore ? Tournament.longStore : Tournament.shortStore;
        mNextOfferChangeTime = isTwoWeekStore
            ? Tournament.GetServerTimeNextLongStoreUpdate()
            : Tournament.GetServerTimeNextShortStoreUpdate();
        mAreOffersBeingReplaced = false;
        title.SetLocalisedText(isTwoWeekStore ? Texts.LongStore : Texts.ShortStore);
        // The store can be null. The livery is then hidden here, and the loop below hides all the
        // cards.
        var livery = store == null ? null : CarRenderManager.instance.GetLivery(store.liveryID);
        liveryWidget.SetActive(livery != null);
        if (livery != null) liveryWidget.SetupForTournamentShop(livery, onBought);
        for (var i = 0; i < cosmetics.Length; i++)
        {
            // Comparing with the length of a null store gives false, so the offer is null then
            // too. The same happens past the end of the list and for an id without an entry in
            // storeCosts: with two ids, card 2 fails the test 2 < 2 and is hidden.
            var offer = i < store?.cosmeticIDs.Length
                ? Tournament.storeCosts.FirstOrDefault(entry => entry.id == store.cosmeticIDs[i])
                : null;
            cosmetics[i].SetActive(offer != null);
            if (offer?.type == COLOR)
                cosmetics[i].SetupAsCustomEngineColor(offer.id, offer.cosmeticID, offer.cosmeticCost, onBought);
            else if (offer != null)
                cosmetics[i].Setup(offer.type == ICON ? CosmeticType.logo : CosmeticType.motto, offer.cosmeticID,
                    offer.cosmeticCost, onBought);
        }
        // Has to come last. It fills in the countdown at once, and if the change is already due,
        // it puts the widgets that were just set up into their refreshing state.
        OnFrame();
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive()) return;
        var left = mNextOfferChangeTime - Services.Current.Clock.UtcNow;
        // Shows zero rather than a negative time while the new offers are awaited.
        GameUtility.FormatTimeSpan(left < TimeSpan.Zero ? TimeSpan.Zero : left, countdown);
        if (left > TimeSpan.Zero || mAreOffersBeingReplaced) return;

        // Shows that the offers are being replaced. The new offers only arrive when the backend has begun a new day.
        mAreOffersBeingReplaced = true;
        liveryWidget.SetRefreshingState();
        foreach (var card in cosmetics) card.SetRefreshingState();
    }

    public void RefreshInteractiveState()
    {
        liveryWidget.RefreshInteractiveState();
        foreach (var card in cosmetics) card.RefreshInteractiveState();
    }
}
