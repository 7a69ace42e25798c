using Career;

/// <summary>Career points have made a car free.</summary>
public class CarUnlockedScreen : UIScreen
{
    public Button onContinue;
    public Label carNameLabel, carKind, pointsLabel;
    public CarStage stage;
    private VehicleData? mVehicle;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        navBarSettings = new() { showTitle = false, showContinueButton = false, showCalendarButton = false, showBackButton = false, showStoreButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<StageShade>("Shade", out _).Fill();
        page.Ui.Column(words =>
        {
            words.Name(Texts.CarIsFreeNow, Ink.Soft);
            words.Numeral(out carNameLabel).Shrinks(48);
            words.Heading(out carKind);
            words.Words(out pointsLabel, "", Ink.Bone);
        }, 0).Foot(32, 28, 700, 176);
        page.Main(out onContinue, Texts.ToTheGarage);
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
        mVehicle ??= JustReached() ?? Cars.GetVehicle(0);
        if (mVehicle is not { } vehicle || Cars.GetLivery(vehicle.defaultLiveryID) is not { } livery) return;
        carNameLabel.Say(vehicle.nameCVNID);
        carKind.Say(CarLooks.Kind(vehicle));
        pointsLabel.Say(Texts.CareerPointsReached, vehicle.racePoints);
        stage.Open(livery);
    }

    /// <summary>The first car that the points of the last race have made free.</summary>
    private static VehicleData? JustReached()
    {
        var found = Cars.vehicleData?.Find(car => !InventoryManager.IsVehicleOwned(car.id) && Game.instance.playerRank.HasUnlockedNewVehicle(car.racePoints));
        if (found != null) Game.instance.playerRank.OnVehicleUnlocked();
        return found;
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }

    public override void OnExit(UIScreen? inNextScreen) => mVehicle = null;
}
