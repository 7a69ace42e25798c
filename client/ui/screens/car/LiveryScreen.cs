using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>
/// Shows one car, and all its liveries to choose from. Liveries that the player doesn't own say where they come from.
/// </summary>
public class LiveryScreen : UIScreen
{
    public enum Mode { SeriesSelect, Preview, Frontend }

    private const int CLASSIC_80s = 6, CLASSIC_70s = 8, SIXTIES_CAR = 9;

    public Label liveryAmountLabel, source;
    public Node applyObject, purchaseObject;
    public ScrollView selectionScrollRect;
    public List<LiveryVariantWidget> variantEntries;
    public Button applyButton, openShopButton;
    public LiveryStoreDealsWidget liveryStoreWidget;

    /// <summary>A bundle from the shop with this car, or with another one of its kind.</summary>
    public StoreScreenItem carBundle;
    public Node formulaEActive;
    public LiveryPreview liveryPreview;

    private ComponentFactory<LiveryVariantWidget> mTemplate = null!;
    private Label mAvailableInShopLabel = null!;
    private VehicleData? mSelectedVehicleData;
    private LiveryPropertiesEntry? mSelectedLivery;
    private Mode mMode = Mode.Frontend;
    private IReadOnlyList<int>? mPreviewLiveries;

    /// <summary>
    /// Whether liveries can only be looked at: in a preview, or because the player doesn't own the car yet.
    /// </summary>
    private bool isPreview => mMode == Mode.Preview
        || (mSelectedVehicleData is { } vehicle && !InventoryManager.IsVehicleOwned(vehicle.id));

    /// <summary>The text key that says where a livery comes from.</summary>
    public static string GetLiverySourceTextKey(LiveryPropertiesEntry livery) =>
        Cars.GetVehicle(livery.VehicleID)?.defaultLiveryID == livery.ID ? Texts.ComesWithCar
        : StoreItemAvailability.GetTodaysLiveries().Contains(livery) ? Texts.TodayInShop
        : StoreItemAvailability.FindBundleWithLivery(livery.ID) is { } bundle ? bundle.CVN_ID
        : livery.CostMoney > 0 || livery.PaddockTokens > 0 ? Texts.ShopOnOtherDays
        : livery.TournamentTokens > 0 ? Texts.TournamentShopSource
        : Texts.PassOrEventSource;

    private static CarRenderManager Cars => CarRenderManager.instance;

    public override bool shouldFadeInOnReturn => true;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Livery;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out liveryPreview).Fill();
        page.Ui.TextLine(out liveryAmountLabel).At(24, 204, 620, 24);
        page.Ui.Add(out liveryStoreWidget).Right(24, 88, 264, 60);
        page.Ui.Add(out carBundle).Right(24, 88, 224, 270).Hidden();
        page.Ui.Row(electricCarHintRow =>
        {
            electricCarHintRow.Icon("battery", 16, TextColour.Soft);
            electricCarHintRow.TextLine(Texts.ElectricCarInfo);
        }).At(24, 232, 620, 24).Hidden().GetNode(out formulaEActive);

        page.Ui.ScrollableRow(out selectionScrollRect, _ => { }).AlongBottom(148, 16, 24, 276);
        selectionScrollRect.Content.Add<ToggleGroup>();
        scrollsToReset = [selectionScrollRect];
        mTemplate = ui.Template<LiveryVariantWidget>();
        variantEntries = [mTemplate.Create(selectionScrollRect.Content)];
        page.Ui.MainButton(out applyButton, Texts.Continue).BottomRight(24, 16, 236, 56).GetNode(out applyObject);
        page.Ui.Box(locked =>
        {
            locked.Text(out mAvailableInShopLabel, Texts.YouGetItHere, TextStyles.Small, TextColour.Soft, Align.End)
                .AlongTop(18);
            locked.Button(out openShopButton, " ").GetLabel(out source).Fill(0, 22);
        }).BottomRight(24, 16, 236, 70).Hidden().GetNode(out purchaseObject);
    });

    public override void OnStart()
    {
        base.OnStart();
        liveryPreview.Prepare(this);
        applyButton.Clicked.Add(OnApplyButton);
        openShopButton.Clicked.Add(OnOpenShopButton);
    }

    public static void OpenWithVehicleData(VehicleData vehicle, Mode mode) =>
        OpenWithVehicleDataAndPreviewLiveries(vehicle, null, mode);

    /// <summary>The livery that the car shows on this page; null while another page is open.</summary>
    public static LiveryPropertiesEntry? previewedLivery =>
        (UIManager.instance.currentScreen as LiveryScreen)?.mSelectedLivery;

    /// <summary>Opens the page with a livery that the player has just got.</summary>
    public static void OpenWithLivery(LiveryPropertiesEntry livery)
    {
        if (Cars.GetVehicle(livery.VehicleID) is { } car)
            OpenWithVehicleDataAndPreviewLiveries(car, null, Mode.Frontend, livery);
    }

    /// <param name="preview">
    /// The IDs of the liveries to show, such as those in a bundle; null to show all liveries of the car.
    /// </param>
    public static void OpenWithVehicleDataAndPreviewLiveries(VehicleData vehicle, IReadOnlyList<int>? preview,
        Mode mode, LiveryPropertiesEntry? chosenLivery = null) => UIManager.instance.ChangeScreenFull<LiveryScreen>(
        UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () =>
        {
            var screen = UIManager.instance.GetScreen<LiveryScreen>()!;
            screen.mSelectedVehicleData = vehicle;
            screen.mMode = mode;
            screen.mPreviewLiveries = preview;
            screen.mSelectedLivery = chosenLivery;
        });

    /// <summary>
    /// Remembers which car the page shows, so that the player sees the same car when he comes
    /// back, even if he has opened this page from the shop for another car in the meantime.
    /// </summary>
    public override Action CreateRestoreStateAction()
    {
        // Even if the page only shows the liveries of a prize or a
        // bundle now, show all liveries when the player comes back.
        var subject = (mSelectedVehicleData, mMode);
        return () => (mSelectedVehicleData, mMode) = subject;
    }

    public override void OnEnter()
    {
        // A player who is joining a championship can only go back to the garage.
        var isJoiningChampionship = mMode == Mode.SeriesSelect;
        navBarSettings = new()
        {
            showContinueButton = false, showCalendarButton = false, showHomeButton = !isJoiningChampionship,
            showStoreButton = !isJoiningChampionship
        };
        base.OnEnter();
        mSelectedVehicleData ??= Cars.GetVehicle(Cars.GetLivery(GarageScreen.PlayerLiveryId)?.VehicleID ?? 0);
        if (mSelectedVehicleData is not { } vehicle) return;
        if (mSelectedLivery == null && GetLiveries(vehicle) is var liveries)
            mSelectedLivery = liveries.Find(LiveryPreview.IsInUse) ?? liveries[0];
        liveryPreview.Open(mSelectedLivery);
    }

    private List<LiveryPropertiesEntry> GetLiveries(VehicleData vehicle)
    {
        if (InventoryManager.IsVehicleOwned(vehicle.id))
            vehicle.SortLiveriesByOwnership();
        else
            vehicle.SortLiveriesByAlwaysShow();
        return vehicle.allVehicleLiveries.FindAll(livery =>
            mPreviewLiveries?.Contains(livery.ID) ?? ShouldListLivery(livery, vehicle));
    }

    public override void Refresh()
    {
        base.Refresh();
        liveryStoreWidget.Setup();
        if (mSelectedVehicleData is not { } vehicle || mSelectedLivery is not { } chosenLivery) return;
        var liveries = GetLiveries(vehicle);
        var place = variantEntries.FindIndex(entry => entry.GetLivery() == chosenLivery);
        while (variantEntries.Count < liveries.Count) variantEntries.Add(mTemplate.Create(selectionScrollRect.Content));
        for (var i = 0; i < variantEntries.Count; i++)
        {
            variantEntries[i].SetActive(i < liveries.Count);
            if (i < liveries.Count)
            {
                variantEntries[i].Setup(OnSelect, OnSelect);
                variantEntries[i].Populate(liveries[i], LiveryPreview.IsInUse(liveries[i]),
                    liveries[i] == chosenLivery);
            }
        }
        // Scroll to a livery that was just bought, because it has moved to those that the player owns.
        if (liveries.IndexOf(chosenLivery) is >= 0 and var now && now != place)
            selectionScrollRect.Show(variantEntries[now].Node);
        if (isPreview)
            liveryAmountLabel.SetLocalisedText(liveries.Count < 2 ? Texts.OneLiveryForCar : Texts.LiveriesForCar,
                liveries.Count);
        else
        {
            Cars.CountVehicleLiveries(vehicle, out var owned, out _, out var total, out _);
            liveryAmountLabel.SetLocalisedText(Texts.OwnedOfTotal, owned, total);
        }
        ShowShopOffers(vehicle);
        SelectLiveryForPreview(chosenLivery);
    }

    /// <summary>
    /// Shows what the shop offers for this car: a bundle for
    /// classic and electric cars, today's liveries for all others.
    /// </summary>
    private void ShowShopOffers(VehicleData vehicle)
    {
        var section = vehicle.id switch
        {
            CLASSIC_80s or CLASSIC_70s => Sections.ClassicCar,
            SIXTIES_CAR => Sections.SixtiesCar,
            SeriesData.FormulaE22 => Sections.FormulaE,
            _ => Sections.Count,
        };
        var bundle = Game.instance.tutorialManager.isRingFenceMode
            ? null
            : StoreItemAvailability.Available(section)
                .OrderByDescending(item => item.bundle?.Ve?.Contains(vehicle.id) == true).FirstOrDefault();
        carBundle.SetActive(bundle != null);
        if (bundle != null) carBundle.Setup(new StoreScreenBundleItem(bundle) { OnPreview = null });
        var isElectric = SeriesData.IsElectric(vehicle.id);
        liveryStoreWidget.SetActive(mMode == Mode.Frontend && !isPreview && bundle == null && !isElectric);
        formulaEActive.SetActive(isElectric && bundle == null);
    }

    /// <summary>
    /// Whether the page lists a livery. The remote configuration can hide those that the player doesn't own.
    /// </summary>
    private static bool ShouldListLivery(LiveryPropertiesEntry livery, VehicleData vehicle) =>
        InventoryManager.IsLiveryOwned(livery.ID)
        || (!livery.OnlyShowIfOwned && (livery.AlwaysShow || livery.ID == vehicle.defaultLiveryID
            || Game.instance.titleDataManager.liveryStore?.settings.showLockedItems != false));

    /// <summary>Opens the shop's page or dialog that sells the livery, if the livery is on sale now.</summary>
    private void OnOpenShopButton()
    {
        if (mSelectedLivery is not { } livery) return;
        if (StoreItemAvailability.GetTodaysLiveries().Contains(livery))
            UIManager.instance.ChangeScreen(UIScreenType.LiveryStoreScreen);
        else if (StoreItemAvailability.FindBundleWithLivery(livery.ID) is { } bundle)
            UIManager.instance.dialogBoxManager.GetDialog<StoreDialogBox>()?.Show(bundle);
    }

    private void OnSelect(BaseLiveryWidget widget)
    {
        if (widget.GetLivery() is not { } livery) return;
        liveryPreview.PreviewLivery(livery);
        SelectLiveryForPreview(livery);
    }

    private void SelectLiveryForPreview(LiveryPropertiesEntry livery)
    {
        mSelectedLivery = livery;
        var owned = InventoryManager.IsLiveryOwned(livery.ID);
        applyObject.SetActive(!isPreview);
        purchaseObject.SetActive(!owned);
        new PlacedElement(purchaseObject).BottomRight(24, applyObject.IsSelfActive ? 80 : 16, 236, 70);
        new PlacedElement(selectionScrollRect.Node).AlongBottom(148, 16, 24,
            applyObject.IsSelfActive || purchaseObject.IsSelfActive ? 276 : 0);
        source.SetLocalisedText(GetLiverySourceTextKey(livery));
        openShopButton.Interactable = navBarSettings.showStoreButton
            && (StoreItemAvailability.GetTodaysLiveries().Contains(livery)
                || (StoreItemAvailability.FindBundleWithLivery(livery.ID) is { } bundle
                    && StoreItemAvailability.IsAvailable(bundle)));
        mAvailableInShopLabel.SetActive(openShopButton.Interactable);
    }

    /// <summary>Puts the chosen livery on the car if the player owns the livery, and then leaves the page.</summary>
    private void OnApplyButton()
    {
        if (mSelectedLivery is not { } livery || LiveryPreview.IsInUse(livery)
            || !InventoryManager.IsLiveryOwned(livery.ID))
            UIManager.instance.OnBackButton();
        else
            LiveryPreview.EquipLivery(livery, () =>
            {
                if (UIManager.instance.currentScreen == this) UIManager.instance.OnBackButton();
            });
    }

    public override void OnExit()
    {
        base.OnExit();
        liveryPreview.Close();
        carBundle.carRender.Release();
        foreach (var entry in variantEntries) entry.carRender.Release();
    }

    public override void OnExit(UIScreen? inNextScreen)
    {
        mSelectedLivery = null;
        mPreviewLiveries = null;
    }
}
