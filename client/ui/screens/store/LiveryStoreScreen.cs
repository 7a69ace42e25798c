/*
 * Runs the shop page on a list of cards that is reused from day to day. Refresh fetches today's
 * liveries, fills the cards, keeps or chooses the selection and opens the preview. A press on a
 * card goes through OnSelect, which changes only the selection, the preview and the price.
 * mSelected holds the current card, and mInitiallySelectedLivery a livery asked for before the
 * page opens. OnUpdate calls Refresh when the daily time runs out, and OnExit closes the preview
 * and releases the car pictures.
 */
using Career;

/// <summary>
/// Sells the liveries of the day. The bottom of the page lists them, starting with
/// those for the player's own cars. Above the list, a car wears the selected livery.
/// </summary>
public class LiveryStoreScreen : UIScreen
{
    public List<LiveryStoreWidget> liveryWidgets;
    public ToggleGroup toggleGroup;
    public ScrollView scrollRect;
    public Label storeTimer, availabilityLabel;
    public LiveryPreview liveryPreview;
    public UIPrimaryPurchaseButton buyButton;
    public Button wearButton;

    private ComponentFactory<LiveryStoreWidget> mTemplate = null!;
    private LiveryStoreWidget? mSelected;
    private LiveryPropertiesEntry? mInitiallySelectedLivery;
    private DateTime mRefreshTime;

    public override bool shouldFadeInOnReturn => true;
    /// <summary>
    /// With nothing for sale there is nothing to wait for. Otherwise the preview must be ready for
    /// the livery asked for or, without one, for the first of the day.
    /// </summary>
    public override bool isPrepared => StoreItemAvailability.GetTodaysLiveries() is not [var first, ..]
        || LiveryPreview.IsReady(mInitiallySelectedLivery ?? first);

    /// <summary>Opens the page with this livery selected.</summary>
    public static void OpenWithLivery(LiveryPropertiesEntry livery) =>
        UIManager.instance.ChangeScreenFull<LiveryStoreScreen>(UIManager.ScreenTransition.Fade, .5f,
            inPreScreenChangeAction: () =>
                UIManager.instance.GetScreen<LiveryStoreScreen>()!.mInitiallySelectedLivery = livery);

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.LiveriesOfTheDay;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out liveryPreview).Fill();
        page.Ui.Row(countdownRow =>
        {
            countdownRow.Icon("clock", 18, TextColour.Soft);
            countdownRow.TextLine(Texts.NewOnesIn, TextColour.Soft);
            countdownRow.Name(out storeTimer);
        }, 8, Align.End).Right(24, 96, 400, 24);

        page.Ui.ScrollableRow(out scrollRect, _ => { }).AlongBottom(148, 16, 24, 276);
        toggleGroup = scrollRect.Content.Add<ToggleGroup>();
        mTemplate = ui.Template<LiveryStoreWidget>();
        liveryWidgets = [mTemplate.Create(scrollRect.Content)];
        page.Ui.Text(out availabilityLabel, "", TextStyles.Small, TextColour.Soft, Align.Centre)
            .BottomRight(24, 80, 236, 18).ShrinkToFit(11);
        page.Add(out buyButton).BottomRight(24, 16, 236, 56);
        // Has the same place as buyButton. ShowPrice shows this one only for an owned livery and
        // the other only for one not owned, so they don't overlap.
        page.Ui.MainButton(out wearButton, Texts.WearIt, "check").BottomRight(24, 16, 236, 56);
    });

    public override void OnStart()
    {
        base.OnStart();
        liveryPreview.Prepare(this);
        wearButton.Clicked.Add(() =>
        {
            if (mSelected is { } card) LiveryPreview.EquipLivery(card.livery, UIManager.instance.RefreshCurrentPage);
        });
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Without a card, the next Refresh starts from mInitiallySelectedLivery and opens the
        // preview afresh.
        mSelected = null;
    }

    public override void Refresh()
    {
        base.Refresh();
        mRefreshTime = TitleDataManager.GetNextDailyTickTime();
        var liveries = StoreItemAvailability.GetTodaysLiveries();
        var shownLivery = mSelected?.livery;
        // IndexOf gives -1 when the livery isn't sold today or none was asked for, and Max turns
        // that into the first card.
        var selectedIndex = Math.Max(0, liveries.IndexOf(shownLivery ?? mInitiallySelectedLivery!));
        while (liveryWidgets.Count < liveries.Count) liveryWidgets.Add(mTemplate.Create(scrollRect.Content));
        for (var i = 0; i < liveryWidgets.Count; i++)
        {
            liveryWidgets[i].SetActive(i < liveries.Count);
            if (i < liveries.Count) liveryWidgets[i].Setup(liveries[i], i == selectedIndex, OnSelect);
        }
        // LiveryStoreDealsWidget reads this day to decide whether to announce new liveries. It is
        // saved before the check for an empty list, so such a day counts as seen too.
        Preferences.SetInt(PreferenceKeys.LastSeenLiveryStoreDay, Game.instance.titleDataManager.GetDailyIndex());
        Preferences.Save();
        if (liveries.Count == 0) return;
        mSelected = liveryWidgets[selectedIndex];
        ShowPrice(liveries[selectedIndex]);
        // When the same livery stays selected, the preview and the scroll position are left alone.
        if (liveries[selectedIndex] == shownLivery) return;
        liveryPreview.Open(liveries[selectedIndex]);
        scrollRect.NormalizedX = 0;
    }

    private void OnSelect(LiveryStoreWidget card)
    {
        mSelected = card;
        liveryPreview.PreviewLivery(card.livery);
        ShowPrice(card.livery);
    }

    private void ShowPrice(LiveryPropertiesEntry livery)
    {
        var isCarOwned = InventoryManager.IsVehicleOwned(livery.VehicleID);
        var owned = InventoryManager.IsLiveryOwned(livery.ID);
        var queued = Game.instance.raceQueueManager.isInQueue;
        buyButton.SetActive(!owned);
        wearButton.SetActive(owned && isCarOwned && !LiveryPreview.IsInUse(livery));
        // Money stands for the ordinary purchase here, even if the price is in tokens: Buy only
        // treats TournamentTokens differently, and CreateTransaction picks the currency of the
        // price.
        buyButton.Setup(LiveryStoreWidget.CreateTransaction(livery),
            () => LiveryStoreWidget.Buy(livery, CurrencyType.Money, static () => { }), false);
        buyButton.SetInteractable(isCarOwned && !queued);
        // The player may have put the livery on another of his cars than the one that he races with.
        var onCar = livery.ID == GarageScreen.PlayerLiveryId ? Texts.OnYourCar : Texts.OnParkedCar;
        // The first match wins: a player in the queue who also lacks the car reads that he needs
        // the car.
        availabilityLabel.SetLocalisedText(owned && LiveryPreview.IsInUse(livery) ? onCar
            : owned ? Texts.OwnedAlready
            : !isCarOwned ? Texts.YouNeedTheCar
            : queued ? Texts.ShopClosedInQueue
            : "",
            new StringVariableParser
                { stringValue1 = CarRenderManager.instance.GetVehicle(livery.VehicleID)?.nameCVNID ?? "" });
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        var left = mRefreshTime - Services.Current.Clock.UtcNow;
        GameUtility.FormatTimeSpan(left, storeTimer);
        // Refresh moves mRefreshTime to the next daily tick, which keeps this from firing in every
        // frame.
        if (left <= TimeSpan.Zero) Refresh();
    }

    public override void OnExit()
    {
        base.OnExit();
        liveryPreview.Close();
        // Otherwise a later visit would start with this livery again instead of the first card.
        mInitiallySelectedLivery = null;
        foreach (var widget in liveryWidgets) widget.carRender.Release();
    }
}
