using Career;

/// <summary>A car has come to the team, or can be fetched now.</summary>
public class CarUnlockedScreen : UIScreen
{
    public Button onContinue;
    public Label carNameLabel, carKind, pointsLabel, heading;
    public CarStage stage;
    private VehicleData? mVehicle;
    private bool mFromGarage;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        navBarSettings = new() { showTitle = false, showContinueButton = false, showCalendarButton = false, showBackButton = false, showStoreButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<StageShade>("Shade", out _).Fill();
        page.Ui.Column(words =>
        {
            words.Name(out heading, "", Ink.Soft);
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

    /// <summary>For a car that has just been bought or won.</summary>
    public static void OpenWithVehicle(int vehicle)
    {
        var fromGarage = UIManager.instance.currentScreen is GarageScreen;
        UIManager.instance.ChangeScreenFull<CarUnlockedScreen>(UIManager.ScreenTransition.Fade, .5f, inPreScreenChangeAction: () =>
        {
            var screen = UIManager.instance.GetScreen<CarUnlockedScreen>()!;
            (screen.mVehicle, screen.mFromGarage) = (Cars.GetVehicle(vehicle), fromGarage);
        });
    }

    /// <summary>Whoever comes from the garage goes back there, and doesn't find it twice on his way.</summary>
    private void OnContinue()
    {
        var vehicle = mVehicle?.id ?? 0;
        if (!mFromGarage)
        {
            GarageScreen.OpenWithModeAndSelection(GarageScreen.Mode.Frontend, vehicle);
            return;
        }
        UIManager.instance.GetScreen<GarageScreen>()?.Preselect(vehicle);
        UIManager.instance.OnBackButton();
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mVehicle ??= JustReached() ?? Cars.GetVehicle(0);
        if (mVehicle is not { } vehicle || Cars.GetLivery(vehicle.defaultLiveryID) is not { } livery) return;
        var mine = InventoryManager.IsVehicleOwned(vehicle.id);
        heading.Say(mine ? Texts.NewInYourGarage : Texts.CarIsFreeNow);
        carNameLabel.Say(vehicle.nameCVNID);
        carKind.Say(CarLooks.Kind(vehicle));
        pointsLabel.Say(mine ? Texts.OnlyForLooks : Texts.CareerPointsReached, vehicle.racePoints);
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

    public override void OnExit(UIScreen? inNextScreen) => (mVehicle, mFromGarage) = (null, false);
}
