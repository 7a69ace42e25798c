/// <summary>Manages the car models on screen: one for each car in the race, removed together with that car.</summary>
public sealed class VisualVehicleManager
{
    private readonly List<VisualVehicle> mVisualVehicles = [];
    private readonly Node mCarContainer = new("Cars");
    private readonly LiveryTextureCache mLiveries = new();
    private readonly CarMarkers mCarMarkers;
    private readonly RaceEffects mEffects;

    public VisualVehicleManager()
    {
        mCarMarkers = CarMarkers.Create(mCarContainer, mVisualVehicles);
        mEffects = new Node("CarEffects", mCarContainer).Add<RaceEffects>();
        UpdateWorldCamera();
    }

    public RaceEffects effects => mEffects;
    public bool isShowingCarMarkers => mCarMarkers.IsShowing;
    public Node GetCarContainer() => mCarContainer;

    /// <summary>
    /// Starts to build the models and liveries of all cars in a race. Call this as soon as the race's teams are known.
    /// </summary>
    public void Prepare(Championship inChampionship)
    {
        if (!World.Current.HasWindow) return;
        for (var team = 0; team < inChampionship.teams.Count; team++)
        for (var car = 0; car < SimulationTeamData.mainDriverCount; car++)
            if (inChampionship.teams[team].GetSimulationDriver(car) is { } driver)
                VisualVehicle.PreloadCarModel(2 * team + car, driver, mLiveries);
        VisualVehicle.PreloadSafetyCarModel(mLiveries);
    }

    public VisualVehicle CreateCar(string inName, Vehicle inVehicle)
    {
        var car = new Node(inName, mCarContainer).Add<VisualVehicle>();
        car.OnStart(inVehicle, mLiveries);
        if (TeamBadgesAndColours.IsBotExcludedFromRace(inVehicle))
        {
            car.Node.SetActive(false);
            return car;
        }
        mVisualVehicles.Add(car);
        SetPlayerDriversToTopLayer();
        return car;
    }

    /// <summary>
    /// Draws the icons of the rival's cars over all others, and the icons of the player's cars over those of the rival.
    /// </summary>
    private void SetPlayerDriversToTopLayer()
    {
        foreach (var car in mVisualVehicles)
            if (car.vehicle is RacingVehicle racing)
                car.iconLayer = racing.driver.IsPlayersDriver() ? 3
                    : Game.instance.teamManager.GetTeamByID(racing.car.mTeam.teamID) is { isRival: true } ? 2
                    : 1;
    }

    /// <summary>Creates a disc that stands for a car on the qualifying map.</summary>
    public QualifyingVehicle CreateQualifyingVehicle() =>
        new Node("QualifyingCar", mCarContainer).Add<QualifyingVehicle>();

    public void DestroyCar(VisualVehicle inCar)
    {
        mVisualVehicles.Remove(inCar);
        inCar.Node.Destroy();
        if (mVisualVehicles.Count == 0) ClearLiveriesAndEffects();
    }

    private void ClearLiveriesAndEffects()
    {
        mLiveries.Clear();
        mCarMarkers.ClearMarkers();
        mEffects.RemoveCarEffects();
    }

    /// <summary>Destroys all cars, and whatever else was put into their container.</summary>
    public void DestroyCars()
    {
        foreach (var child in mCarContainer.Children.ToArray())
            if (child != mCarMarkers.Node && child != mEffects.Node)
                child.Destroy();
        mVisualVehicles.Clear();
        ClearLiveriesAndEffects();
    }

    public void Destroy()
    {
        mVisualVehicles.Clear();
        mLiveries.Clear();
        mCarContainer.Destroy();
    }

    public void OnUpdate()
    {
        mEffects.Cars.Clear();
        if (Game.instance.sessionManager.circuit?.road is { } road) CarMotionSmoother.UpdateCars(mVisualVehicles, road);
        foreach (var car in mVisualVehicles)
        {
            car.OnUpdate();
            if (car.IsModelVisible)
                mEffects.Cars.Add((car.modelTransform, car.shownSpeed,
                    MathF.Abs(car.motionSmoother.offsetFromRoadMiddle), car.hasHeadlamps));
        }
    }

    public void UpdateWorldCamera() => mEffects.Camera =
        App.IsActive() ? App.instance.sessionCameraManager?.cameraController?.GetCamera() : null;

    public void ReloadVehicleLiveries()
    {
        foreach (var car in mVisualVehicles) car.ReloadCarLivery();
    }

    public void OnCameraSettingsLoaded()
    {
        foreach (var car in mVisualVehicles) car.OnCameraSettingsLoaded();
    }
}
