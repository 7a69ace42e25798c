using Career;

/// <summary>Shows a car that costs nothing any more, because the player has enough career points.</summary>
public class CarUnlockedScreen : UIScreen
{
    public Button onContinue;
    public Label carNameLabel, carKind, pointsLabel;
    public CarShowcase stage;
    private VehicleData? mVehicle;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        navBarSettings = new()
        {
            showTitle = false, showContinueButton = false, showCalendarButton = false, showBackButton = false,
            showStoreButton = false
        };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<CarImageDarkeningOverlay>("Shade", out _).Fill();
        page.Ui.Column(texts =>
        {
            texts.Name(Texts.CarIsFreeNow, TextColour.Soft);
            texts.LargeText(out carNameLabel).ShrinkToFit(48);
            texts.Heading(out carKind);
            texts.TextLine(out pointsLabel, "", TextColour.Bone);
        }, 0).BottomLeft(32, 28, 700, 176);
        page.MainButton(out onContinue, Texts.ToTheGarage);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        onContinue.Clicked.Add(OnContinue);
    }

    private void OnContinue() => GarageScreen.OpenWithModeAndSelection(GarageScreen.Mode.Frontend, mVehicle?.id ?? 0);

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mVehicle ??= Waiting ?? Cars.GetVehicle(0);
        Game.instance.playerRank.OnVehicleUnlocked();
        if (mVehicle is not { } vehicle || Cars.GetLivery(vehicle.defaultLiveryID) is not { } livery) return;
        carNameLabel.SetLocalisedText(vehicle.nameCVNID);
        carKind.SetLocalisedText(CarAppearanceLookup.GetCarKindText(vehicle));
        pointsLabel.SetLocalisedText(Texts.CareerPointsReached, vehicle.racePoints);
        stage.Open(livery);
    }

    /// <summary>
    /// A car that the player can collect for free, because he has enough career points. If there
    /// are several, the one that needs the most points; null if there is none.
    /// </summary>
    public static VehicleData? Waiting => Cars.vehicleData?.Where(car => !car.inStore
        && GarageScreen.IsShownInGarage(car) && !InventoryManager.IsVehicleOwned(car.id)
        && car.racePoints <= Game.instance.playerRank.points).MaxBy(car => car.racePoints);

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }

    public override void OnExit(UIScreen? inNextScreen) => mVehicle = null;
}
