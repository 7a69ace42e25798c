using Career;
using States = GarageVehicleWidget.States;

/// <summary>
/// The player's cars: a large picture of the chosen car in its livery, and a row with
/// all cars below it. Buttons lead to the pages on which parts and engines are improved.
/// </summary>
public class GarageScreen : UIScreen
{
    public enum Mode { SeriesSelect, Frontend }

    public List<GarageVehicleWidget> vehicleWidgets;
    public Node formulaEActive, panel;
    public Label playerRacePoints, carName, carKind, priceInfo;
    public ScrollView vehicleRect;
    public HorizontalGroup vehicleRectLayoutGroup;
    public CarShowcase stage;
    public Button useButton, partsButton, engineButton, liveryButton;
    public NotificationBadge partsBadge, engineBadge;
    public UIPrimaryPurchaseButton buyButton;
    public LiveryStoreDealsWidget liveryStoreWidget;
    public Toggle[] carToggles;
    public UICarStatsWidget carStats;

    private readonly CarViewTextureCache mCarImageCache = new();
    private ComponentFactory<GarageVehicleWidget> mTemplate = null!;
    private GarageVehicleWidget? mSelectedWidget;

    /// <summary>The livery of the chosen car; null if the player didn't own the car when he chose it.</summary>
    private LiveryPropertiesEntry? mChosenLivery;
    private Mode mMode = Mode.Frontend;
    private int? mPreselectVehicleID;

    private static CarRenderManager Cars => CarRenderManager.instance;
    private static UserDataManager UserData => Game.instance.userDataManager;
    internal static int PlayerLiveryId =>
        CarRenderManager.instance.GetPlayerLiveryData()?.ID ?? CarRenderManager.PLAYER_LIVERY_DEFAULT;

    public override bool shouldFadeInOnReturn => true;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Garage;
        page.Ui.Add(out stage).Fill();
        page.Ui.TextLine(out playerRacePoints, "", TextColour.Bone).At(24, 84, 600, 24);
        page.Ui.Row(buttonRow =>
        {
            buttonRow.Button(out partsButton, Texts.CarParts, "gearbox");
            buttonRow.Button(out engineButton, Texts.OrdersEngine, "engine");
        }, 8, name: "Ways").At(24, 120, 600, 48);
        new UIBuilder(partsButton.Node).Badge(out partsBadge).IgnoreLayout().Right(-8, -8, 20, 20);
        new UIBuilder(engineButton.Node).Badge(out engineBadge).IgnoreLayout().Right(-8, -8, 20, 20);
        page.Ui.Add(out liveryStoreWidget).At(24, 180, 264, 56);
        page.LayoutFactsPanel(factsPanel =>
        {
            factsPanel.Column(head =>
            {
                head.Title(out carName).ShrinkToFit(24);
                head.TextLine(out carKind);
            }, 2);
            factsPanel.Tabs(tabs =>
            {
                carToggles = new Toggle[Team.CAR_COUNT];
                tabs.Tab(out carToggles[0], Texts.Car1);
                tabs.Tab(out carToggles[1], Texts.Car2);
            }).Height(40);
            factsPanel.Add(out carStats);
            factsPanel.Line();
            factsPanel.Button(out liveryButton, Texts.ChangeLivery, "paint").Height(44);
            factsPanel.Row(row =>
            {
                row.Icon("battery", 16, TextColour.Soft);
                row.Small(Texts.ElectricCarInfo).Grow();
            }).Hidden().GetNode(out formulaEActive);
            factsPanel.Small(out priceInfo).Height(2 * TextStyles.Small.Step).Hidden();
            priceInfo.Wrap = true;
        }).GetNode(out panel);
        page.LayoutCardRow(out vehicleRect, _ => { }).GetNode(out _);
        vehicleRectLayoutGroup = vehicleRect.Content.Get<HorizontalGroup>()!;
        vehicleRect.Content.Add<ToggleGroup>();
        mTemplate = ui.Template<GarageVehicleWidget>();
        vehicleWidgets = [mTemplate.Create(vehicleRect.Content)];
        page.MainButton(out useButton, Texts.UseThisCar);
        page.Add(out buyButton).BottomRight(24, 16, 224, 56);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        useButton.Clicked.Add(OnUseCarButton);
        partsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen));
        engineButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineUpgradeScreen));
        for (var car = 0; car < carToggles.Length; car++)
        {
            var index = car;
            carToggles[car].Changed.Add(on =>
            {
                if (on) ShowStats(index);
            });
        }
        liveryButton.Clicked.Add(() =>
        {
            if (mSelectedWidget is not { } widget) return;
            LiveryScreen.OpenWithVehicleData(widget.GetVehicleData(),
                mMode == Mode.SeriesSelect ? LiveryScreen.Mode.SeriesSelect : LiveryScreen.Mode.Frontend);
        });
    }

    public static void OpenWithMode(Mode mode) => Open(garage => garage.SetMode(mode));

    public static void OpenWithModeAndSelection(Mode mode, int vehicle) => Open(garage =>
    {
        garage.SetMode(mode);
        garage.Preselect(vehicle);
    });

    private static void Open(Action<GarageScreen> prepareScreen) => UIManager.instance.ChangeScreenFull<GarageScreen>(
        UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () => prepareScreen(UIManager.instance.GetScreen<GarageScreen>()!));

    public void SetMode(Mode mode)
    {
        mMode = mode;
        mPreselectVehicleID = null;
    }

    public void Preselect(int vehicle) => mPreselectVehicleID = vehicle;

    public override void OnEnter()
    {
        var series = mMode == Mode.SeriesSelect;
        navBarSettings = new()
        {
            showContinueButton = series, showBackButton = !series, showHomeButton = !series, showStoreButton = !series
        };
        base.OnEnter();
        panel.SetActive(true);
        Cars.SortVehiclesByOwnership();
        stage.ShowCarWithFactoryBackdrop(Cars.GetLivery(PlayerLiveryId));
        stage.ShowLogoOnGarageSigns(Game.instance.player.playerChampionshipData.currentChampionship?.GetLogoSprite());
        Run(SelectDefaultCar());
    }

    public override void Refresh()
    {
        base.Refresh();
        var series = mMode == Mode.SeriesSelect;
        partsButton.SetActive(!series);
        engineButton.SetActive(!series);
        liveryStoreWidget.SetActive(!series);
        liveryStoreWidget.Setup();
        playerRacePoints.SetLocalisedText(Texts.CareerPointsReached, Game.instance.playerRank.points);
        partsBadge.Waiting = CarPartInfo.CanImproveParts();
        engineBadge.Waiting = CarPartInfo.CanUpgradeEngine();
        engineButton.Interactable = CarPartInfo.AreEngineUpgradesUnlocked;
        if (!engineButton.Interactable)
            engineButton.Label.SetLocalisedText(Texts.EngineOpensInTier, CarPartInfo.EngineUpgradesUnlockTier + 1);
        else
            engineButton.Label.SetLocalisedText(Texts.OrdersEngine);

        ShowStats(carToggles[1].On ? 1 : 0);
        var chosenVehicle = mSelectedWidget?.GetVehicleData();
        ShowVehicles();
        if (chosenVehicle == null) return;
        // Find the chosen car again, because the row may show other cars now.
        foreach (var widget in vehicleWidgets)
        {
            if (!widget.Node.IsSelfActive) continue;
            widget.ShowCarImage();
            if (widget.GetVehicleData() != chosenVehicle) continue;
            widget.toggle.SetWithoutEvent(true);
            // mChosenLivery is null if the player couldn't race with this car when he clicked it. He may have
            // bought the car since, so act as if he had clicked it again. If the car is his now, he races with it.
            if (mChosenLivery == null)
                OnSelected(widget);
            else
                Show(mSelectedWidget = widget);
        }
    }

    private void ShowStats(int car)
    {
        carStats.Setup(car);
        carStats.Node.Rect.Height = 40 * carStats.Node.Children.Count(child => child.IsSelfActive);
    }

    /// <summary>Whether the garage shows a car. Hidden cars are only shown if the player owns them.</summary>
    public static bool IsShownInGarage(VehicleData vehicle) => !vehicle.exclude && !vehicle.removed
        && (!vehicle.hidden || InventoryManager.IsVehicleOwned(vehicle.id));

    private void ShowVehicles()
    {
        var shownCarCount = 0;
        foreach (var vehicle in Cars.vehicleData ?? [])
        {
            if (!IsShownInGarage(vehicle)) continue;
            if (shownCarCount == vehicleWidgets.Count) vehicleWidgets.Add(mTemplate.Create(vehicleRect.Content));
            var widget = vehicleWidgets[shownCarCount++];
            widget.SetActive(true);
            widget.toggle.Group ??= vehicleRect.Content.Get<ToggleGroup>();
            widget.onSelected = OnSelected;
            widget.carRender.cache = mCarImageCache;
            widget.Setup(vehicle, mMode);
        }
        for (var i = shownCarCount; i < vehicleWidgets.Count; i++) vehicleWidgets[i].SetActive(false);
    }

    private IEnumerator<Wait> SelectDefaultCar()
    {
        yield return Wait.EndOfFrame;
        var first = vehicleWidgets.Find(widget =>
                widget.Node.IsSelfActive && widget.livery?.ID == PlayerLiveryId
                && widget.State != States.LockedByChampionship)
            // If the championship doesn't allow the car with which the player raced, choose another one.
            ?? vehicleWidgets.Find(widget => widget.Node.IsSelfActive && widget.State == States.Open)
            ?? vehicleWidgets[0];
        // Scroll to the car for which the page was opened, but don't
        // select it: the car with which the player races stays selected.
        var widgetToScrollTo =
            vehicleWidgets.Find(widget => widget.Node.IsSelfActive && widget.GetVehicleData().id == mPreselectVehicleID)
            ?? first;
        mPreselectVehicleID = null;
        // If the toggle is on already, switching it on raises no event, so select the car directly.
        if (first.toggle.On)
            first.OnSelect(true);
        else
            first.toggle.On = true;
        vehicleRect.Show(widgetToScrollTo.Node, (vehicleRect.Node.Rect.Width - widgetToScrollTo.Node.Rect.Width) / 2);

        // Load one picture per frame, so that the page opens without a delay.
        foreach (var widget in vehicleWidgets.Where(widget => widget.Node.IsSelfActive).ToList())
        {
            yield return Wait.NextFrame;
            widget.ShowCarImage();
        }
    }

    private void OnSelected(GarageVehicleWidget widget)
    {
        mSelectedWidget = widget;
        mChosenLivery = widget.State == States.Open ? widget.livery : null;
        Show(widget);
        // Scroll to the car again, because the row may have become shorter to make room for a button.
        vehicleRect.Show(widget.Node);
    }

    private void Show(GarageVehicleWidget widget)
    {
        var vehicle = widget.GetVehicleData();
        carName.SetLocalisedText(vehicle.nameCVNID);
        carKind.SetLocalisedText(CarAppearanceLookup.GetCarKindText(vehicle));
        formulaEActive.SetActive(vehicle.id == SeriesData.FormulaE);
        stage.Show(widget.livery);
        UpdateActionButtons(widget);
    }

    /// <summary>Sets up the buttons to use or buy this car, and says why the player can't use it.</summary>
    private void UpdateActionButtons(GarageVehicleWidget widget)
    {
        var vehicle = widget.GetVehicleData();
        var state = widget.State;
        // While the player joins a championship, hides this button for
        // cars that he owns, because he chooses those with "Continue".
        var isJoiningChampionship = mMode == Mode.SeriesSelect;
        // Beginners can't buy anything until they have finished their first races.
        var isInFirstTutorialLessons = Game.instance.tutorialManager.tutorialFirstCoreLoop;
        useButton.SetActive(state != States.Buy && widget.livery?.ID != PlayerLiveryId
            && !(isJoiningChampionship && state == States.Open));
        useButton.Label.SetLocalisedText(state switch
        {
            States.Open => Texts.UseThisCar,
            States.Collect => Texts.CollectCar,
            States.AvailableInStore => Texts.SoldInShop,
            _ => Texts.NotAllowedHere,
        });
        // While the player joins a championship, the button can't take
        // him to the shop. It can only open a dialog with an offer.
        useButton.Interactable = state is States.Open or States.Collect
            || (state == States.AvailableInStore && !isInFirstTutorialLessons
                && (!isJoiningChampionship || widget.BundleOffer != null));
        // Disable "Continue" if the player can't use the car that the page shows, because he would race with
        // another one. But let him continue if he can't use any car at all.
        if (isJoiningChampionship)
            continueButtonInteractable = state == States.Open
                || !vehicleWidgets.Exists(other => other.Node.IsSelfActive && other.State == States.Open);

        buyButton.SetActive(state == States.Buy);
        priceInfo.SetActive(state == States.Buy);
        if (state == States.Buy)
        {
            var isInQueue = Game.instance.raceQueueManager.isInQueue;
            buyButton.Setup(new() { title = Texts.BuyCar, itemName = vehicle.nameCVNID, tokens = widget.Cost },
                widget.OnCanBuy, true);
            buyButton.SetInteractable(!isInFirstTutorialLessons && !isInQueue);
            if (isInQueue)
                priceInfo.SetLocalisedText(Texts.ShopClosedInQueue);
            else
                priceInfo.SetLocalisedText(Texts.FreeAtCareerPoints, vehicle.racePoints,
                    Game.instance.playerRank.points);
        }

        foreach (var button in new[] { useButton.Node.Parent!, buyButton.Node })
            button.Rect.PlaceBottomRight(24, isJoiningChampionship ? 88 : 16, button.Rect.Width, 56);
        // Leave room for the button beside the row. Its text is long in some
        // languages. Without a button, let the row reach the edge of the page.
        const float usualButtonSpace = 260, spaceAroundButtonText = 116;
        var buttonSpace = 0f;
        if (useButton.Node.IsSelfActive)
            buttonSpace = Math.Max(usualButtonSpace, useButton.Label.PreferredWidth + spaceAroundButtonText);
        else if (isJoiningChampionship || buyButton.Node.IsSelfActive) buttonSpace = usualButtonSpace;
        new PlacedElement(vehicleRect.Node).AlongBottom(120, 24, 24, buttonSpace);
    }

    private void OnUseCarButton()
    {
        if (mSelectedWidget is not { } widget) return;
        if (widget.State == States.Collect)
            widget.OnCanBuy();
        else if (widget.State == States.AvailableInStore)
            widget.OnGotoStore();
        else
            UIManager.instance.OnBackButton();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (mMode != Mode.SeriesSelect) return NavigationButtonEvent.HandledByScreen;
        SaveLivery();
        UIManager.instance.ChangeScreen(UIScreenType.LeagueIntroScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    public override NavigationButtonEvent OnBackButton()
    {
        panel.SetActive(false);
        return base.OnBackButton();
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
        foreach (var widget in vehicleWidgets)
        {
            widget.onSelected = null;
            widget.carRender.Release();
        }
    }

    public override void OnExit(UIScreen? inNextScreen)
    {
        mCarImageCache.Clear();
        SaveLivery();
        mSelectedWidget = null;
        mChosenLivery = null;
    }

    /// <summary>
    /// Saves the chosen livery if the player owns it. From then on, he races with this livery and its car.
    /// </summary>
    private void SaveLivery()
    {
        if (mChosenLivery is not { } livery || livery.ID == PlayerLiveryId
            || !InventoryManager.IsLiveryOwned(livery.ID))
            return;
        UserData.SetLiveryID(livery.ID);
        Cars.SetLiverySelection(livery.ID, null);
        Cars.EquipLivery(livery.ID, null);
    }
}

/// <summary>
/// One car in the garage's row of cars: its picture, its name and, if the player can't drive it, the reason.
/// </summary>
public class GarageVehicleWidget : UIElement
{
    public enum States { Open, LockedByChampionship, Buy, AvailableInStore, Collect }

    public Toggle toggle;
    public Label vehicleNameLbl, statusText, liveryCountLbl;
    public CarViewImage carRender;
    public Node lockedObject, liveryCountRow;
    public Action<GarageVehicleWidget>? onSelected;

    private VehicleData mVehicleData = new();
    private GarageScreen.Mode mMode;

    public LiveryPropertiesEntry? livery { get; private set; }
    public States State { get; private set; }

    /// <summary>The car's price in tokens. The more career points the player has, the lower it is, down to 0.</summary>
    public int Cost { get; private set; }

    private static CarRenderManager Cars => CarRenderManager.instance;
    public VehicleData GetVehicleData() => mVehicleData;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(182, 120);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Picture, card =>
        {
            card.Add(out carRender).Fill(6, 8, 6, 36);
            card.Put("Greyscale", out mGreyscale).Fill().Clipped(Theme.PanelCornerRadius);
            card.Name(out vehicleNameLbl).AlongBottom(22, 11, 12, 8);
            card.Row(row =>
            {
                row.Icon(out mLockOrGiftIcon, "lock", 14);
                row.Small(out statusText, "", TextColour.Bone).Grow();
            }, 8).AlongTop(18, 10, 12, 8).GetNode(out lockedObject);
            card.Row(row =>
            {
                row.Icon("paint", 14, TextColour.Soft);
                row.Small(out liveryCountLbl);
            }, 6, Align.End).Right(12, 10, 80, 18).GetNode(out liveryCountRow);
        }).Fill();
        toggle.Changed.AddPermanent(OnSelect);
    }

    public void Setup(VehicleData inVehicleData, GarageScreen.Mode inMode)
    {
        mVehicleData = inVehicleData;
        mMode = inMode;
        if (LiveryPreview.GetCurrentLivery(inVehicleData) is not { } currentLivery) return;
        livery = currentLivery;
        vehicleNameLbl.SetLocalisedText(inVehicleData.nameCVNID);
        SetState(GetCurrentState());
    }

    private States GetCurrentState()
    {
        if (Game.instance.player.playerChampionshipData.currentChampionship is { } championship
            && !Cars.GetAvailableVehiclesForChampionship(championship).Contains(mVehicleData.id))
            return States.LockedByChampionship;
        if (InventoryManager.IsVehicleOwned(mVehicleData.id)) return States.Open;
        if (mVehicleData.inStore) return States.AvailableInStore;
        Cost = VehiclePricing.Price(mVehicleData, Game.instance.playerRank.points);
        return Cost < 1 ? States.Collect : States.Buy;
    }

    private Icon mLockOrGiftIcon = null!;
    private GreyscaleElement mGreyscale = null!;

    /// <summary>
    /// Shows on the card whether the player can use the car. A car that he can collect for free doesn't look locked.
    /// </summary>
    public void SetState(States inState)
    {
        State = inState;
        var open = inState is States.Open or States.Collect;
        lockedObject.SetActive(inState != States.Open);
        mLockOrGiftIcon.Name = inState == States.Collect ? "gift" : "lock";
        statusText.Text = inState switch
        {
            States.Buy => $"{UIConstants.TOKEN_ICON} {Cost}",
            States.Collect => Localisation.Localise(Texts.Free),
            States.AvailableInStore => Localisation.Localise(Texts.Store),
            _ => "",
        };
        Cars.CountVehicleLiveries(mVehicleData, out var owned, out _, out var total, out _);
        liveryCountRow.SetActive(inState is States.Open or States.LockedByChampionship);
        liveryCountLbl.Text = $"{owned}/{total}";
        carRender.Color = SkiaSharp.SKColors.White.Alpha(open ? 1 : .6f);
        mGreyscale.value = open ? 0 : .9f;
        vehicleNameLbl.Color = open ? Theme.Bone : Theme.SoftTextColour;
    }

    public void ShowCarImage() => carRender.Setup(livery);

    public void OnSelect(bool enable)
    {
        if (enable && livery != null) onSelected?.Invoke(this);
    }

    /// <summary>The shop's bundle with this car; null if it isn't on sale.</summary>
    public StoreItem? BundleOffer =>
        StoreItemAvailability.FindBundleWithVehicle(mVehicleData.id) is { } bundle
        && StoreItemAvailability.IsAvailable(bundle)
            ? bundle
            : null;

    /// <summary>Opens the shop's bundle with this car. If there is none, opens the shop at the classic cars.</summary>
    public void OnGotoStore()
    {
        if (BundleOffer is { } bundle)
            UIManager.instance.dialogBoxManager.GetDialog<StoreDialogBox>()?.Show(bundle);
        else
            StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.ClassicCar);
    }

    /// <summary>Buys the car, or collects it if career points have made it free. The backend sets the price.</summary>
    public void OnCanBuy()
    {
        BackendClient.Send(server => server.Liveries_PurchaseVehicle(new() { vehicleID = mVehicleData.id }), result =>
        {
            Payout.Apply(result);
            Payout.GrantVehicle(result.VehicleId);
            UIManager.instance.RefreshCurrentPage();
        }, UIManager.instance.RefreshCurrentPage, blocksInput: true);
    }
}
