using Career;

/// <summary>
/// One car's wardrobe: it stands on the dark stage and tries on whatever is chosen. What isn't the player's yet says where it
/// comes from.
/// </summary>
public class LiveryScreen : UIScreen
{
    public enum Mode { SeriesSelect, Preview, Frontend }

    public Label liveryAmountLabel, source;
    public Node applyObject, purchaseObject;
    public ScrollView selectionScrollRect;
    public List<LiveryVariantWidget> variantEntries;
    public Button applyButton, sourceButton;
    public LiveryStoreDealsWidget liveryStoreWidget;
    public DressingRoom room;

    private Template<LiveryVariantWidget> mTemplate = null!;
    private Label mHere = null!;
    private VehicleData? mSelectedVehicleData;
    private LiveryPropertiesEntry? mSelectedLivery;
    private Mode mMode = Mode.Frontend;
    private IReadOnlyList<int>? mPreviewLiveries;

    /// <summary>In a few words, where a livery comes from.</summary>
    public static string SourceOf(LiveryPropertiesEntry livery) =>
        StoreShelves.LiveriesOfDay().Contains(livery) ? Texts.TodayInShop
        : StoreShelves.BundleWith(livery.ID) is { } bundle ? bundle.CVN_ID
        : livery.CostMoney > 0 || livery.PaddockTokens > 0 ? Texts.ShopOnOtherDays
        : livery.TournamentTokens > 0 ? Texts.TournamentShopSource : Texts.SeasonPassSource;

    private static CarRenderManager Cars => CarRenderManager.instance;

    public override bool fadesInOnReturn => true;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Livery;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out room).Fill();
        page.Ui.Words(out liveryAmountLabel).At(24, 204, 620, 24);
        page.Ui.Add(out liveryStoreWidget).Right(24, 88, 264, 60);

        page.Ui.ScrollRow(out selectionScrollRect, _ => { }).AlongFoot(148, 16, 24, 276);
        selectionScrollRect.Content.Add<ToggleGroup>();
        mTemplate = ui.Template<LiveryVariantWidget>();
        variantEntries = [mTemplate.Make(selectionScrollRect.Content)];
        page.Ui.Main(out applyButton, Texts.WearIt, "check").FootRight(24, 16, 236, 56).As(out applyObject);
        page.Ui.Box(locked =>
        {
            locked.Text(out mHere, Texts.YouGetItHere, Cut.Small, Ink.Soft, Align.End).Along(18);
            locked.Button(out sourceButton, " ").Label(out source).Fill(0, 22);
        }).FootRight(24, 16, 236, 70).Hidden().As(out purchaseObject);
    });

    public override void OnStart()
    {
        base.OnStart();
        room.Prepare(this);
        applyButton.Clicked.Add(OnApply);
        sourceButton.Clicked.Add(OnSource);
    }

    public static void OpenWithVehicleData(VehicleData vehicle, Mode mode) => OpenWithVehicleDataAndPreviewLiveries(vehicle, null, mode);

    /// <summary>The car tries on what the player has just got for it.</summary>
    public static void OpenAt(LiveryPropertiesEntry livery)
    {
        if (Cars.GetVehicle(livery.VehicleID) is { } car) OpenWithVehicleDataAndPreviewLiveries(car, null, Mode.Frontend, livery);
    }

    /// <param name="preview">Only these, where a prize or a bundle is looked at.</param>
    public static void OpenWithVehicleDataAndPreviewLiveries(VehicleData vehicle, IReadOnlyList<int>? preview, Mode mode, LiveryPropertiesEntry? chosen = null) => UIManager.instance.ChangeScreenFull<LiveryScreen>(UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () =>
        {
            var screen = UIManager.instance.GetScreen<LiveryScreen>()!;
            (screen.mSelectedVehicleData, screen.mMode, screen.mPreviewLiveries, screen.mSelectedLivery) = (vehicle, mode, preview, chosen);
        });

    public override void OnEnter()
    {
        // On the way into a championship there is only the way back to the garage.
        var joining = mMode == Mode.SeriesSelect;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showHomeButton = !joining, showStoreButton = !joining };
        base.OnEnter();
        mSelectedVehicleData ??= Cars.GetVehicle(Cars.GetLivery(GarageScreen.PlayerLivery)?.VehicleID ?? 0);
        liveryStoreWidget.SetActive(mMode == Mode.Frontend);
        liveryStoreWidget.Setup();
        if (mSelectedVehicleData is not { } vehicle) return;
        if (InventoryManager.IsVehicleOwned(vehicle.id)) vehicle.SortLiveriesByOwnership();
        else
        {
            mMode = Mode.Preview;
            vehicle.SortLiveriesByAlwaysShow();
        }
        Refresh();
        room.Open(mSelectedLivery!);
    }

    public override void OnFocus() => Refresh();

    public void Refresh()
    {
        if (mSelectedVehicleData is not { } vehicle) return;
        var liveries = vehicle.allVehicleLiveries.FindAll(livery => mPreviewLiveries?.Contains(livery.ID) ?? IsListed(livery, vehicle));
        var worn = liveries.Find(livery => livery.ID == Game.instance.userDataManager.liverySelections.GetLiveryIDForVehicle(vehicle.id)) ?? liveries[0];
        var chosen = mSelectedLivery ?? worn;
        while (variantEntries.Count < liveries.Count) variantEntries.Add(mTemplate.Make(selectionScrollRect.Content));
        for (var i = 0; i < variantEntries.Count; i++)
        {
            variantEntries[i].SetActive(i < liveries.Count);
            if (i < liveries.Count)
            {
                variantEntries[i].Setup(OnSelect, OnSelect);
                variantEntries[i].Populate(liveries[i], liveries[i] == worn, liveries[i] == chosen);
            }
        }
        if (mMode == Mode.Preview) liveryAmountLabel.Say(liveries.Count < 2 ? Texts.OneLiveryForCar : Texts.LiveriesForCar, liveries.Count);
        else
        {
            Cars.CountVehicleLiveries(vehicle, out var owned, out _, out var total, out _);
            StringVariableParser.intValue2 = total;
            liveryAmountLabel.Say(Texts.OwnedOfTotal, owned);
        }
        Choose(chosen);
    }

    /// <summary>The remote configuration may keep back what the player can't wear yet.</summary>
    private static bool IsListed(LiveryPropertiesEntry livery, VehicleData vehicle) => InventoryManager.IsLiveryOwned(livery.ID)
        || !livery.OnlyShowIfOwned && (livery.AlwaysShow || livery.ID == vehicle.defaultLiveryID || Game.instance.titleDataManager.liveryStore?.settings.showLockedItems != false);

    /// <summary>Leads to where the livery is sold, when that is now.</summary>
    private void OnSource()
    {
        if (mSelectedLivery is not { } livery) return;
        if (StoreShelves.LiveriesOfDay().Contains(livery)) UIManager.instance.ChangeScreen(UIScreenType.LiveryStoreScreen);
        else if (StoreShelves.BundleWith(livery.ID) is { } bundle) UIManager.instance.dialogBoxManager.GetDialog<StoreDialogBox>()?.Show(bundle);
    }

    private void OnSelect(BaseLiveryWidget widget)
    {
        if (widget.GetLivery() is not { } livery) return;
        room.TryOn(livery);
        Choose(livery);
    }

    private void Choose(LiveryPropertiesEntry livery)
    {
        mSelectedLivery = livery;
        var owned = InventoryManager.IsLiveryOwned(livery.ID);
        applyObject.SetActive(owned && mMode != Mode.Preview && !DressingRoom.IsWorn(livery));
        purchaseObject.SetActive(!owned);
        new Placed(selectionScrollRect.Node).AlongFoot(148, 16, 24, applyObject.ActiveSelf || purchaseObject.ActiveSelf ? 276 : 0);
        source.Say(SourceOf(livery));
        sourceButton.Interactable = navBarSettings.showStoreButton && (StoreShelves.LiveriesOfDay().Contains(livery) || StoreShelves.BundleWith(livery.ID) is { } bundle && StoreShelves.IsAvailable(bundle));
        mHere.SetActive(sourceButton.Interactable);
    }

    private void OnApply()
    {
        if (mSelectedLivery is { } livery) DressingRoom.Wear(livery, Refresh);
    }

    public override void OnExit()
    {
        base.OnExit();
        mSelectedLivery = null;
        room.Close();
        foreach (var entry in variantEntries) entry.carRender.Release();
    }
}
