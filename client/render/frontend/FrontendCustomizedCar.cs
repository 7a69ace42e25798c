using System.Numerics;
using Career;

/// <summary>
/// A car that can wear any livery. The model of each car body is built when it is first needed, and then kept.
/// </summary>
public sealed class FrontendCustomizedCar : Component
{
    public const int LargeTextureSize = 2048, PodiumTextureSize = 1024;

    private readonly Dictionary<string, CarModel> mModelsByBody = [];
    private CarModel? mSelected;

    public LiveryPropertiesEntry? livery { get; private set; }
    public CarPaint? paint { get; private set; }
    public (Vector3 Centre, Vector3 Size) carBounds =>
        mSelected?.BodyRenderer.DetailLevels is [var mostDetailedLevel, ..]
            ? (mostDetailedLevel.Mesh.Centre, mostDetailedLevel.Mesh.Max - mostDetailedLevel.Mesh.Min)
            : default;
    /// <summary>The class of the car body that is shown.</summary>
    public string? body => mSelected?.Body;
    public Texture? picture => mSelected?.LiveryTexture;

    public void ShowLightSweepTransition(Texture? previousTexture, float lightOffsetFromCarCentre, float brightness) =>
        mSelected?.ShowLightSweepTransition(previousTexture, lightOffsetFromCarCentre, brightness);

    public Vector3 GetWheelPosition(int index) => mSelected?.GetWheelPosition(index) ?? default;

    /// <summary>Shows or hides the driver, who only sits in the car in still pictures.</summary>
    public void ToggleDriver(bool on) => mSelected?.ToggleDriver(on);

    /// <summary>
    /// Whether the car can show this livery at once. If not, the livery is painted next, before all others.
    /// </summary>
    public bool IsReady(LiveryPropertiesEntry inLivery) =>
        CarRenderManager.instance.IsReady(inLivery, LargeTextureSize, inSponsor: CarRenderManager.SignedSponsorName,
            inIsUrgent: true);

    public void SetLivery(LiveryPropertiesEntry inLivery, bool inForce, bool isOnPodium = false,
        int textureSize = LargeTextureSize, int number = 1)
    {
        var manager = CarRenderManager.instance;
        if (inLivery == livery && paint?.Number == number && !inForce && picture is { IsDisposed: false }) return;
        livery = inLivery;
        var body = manager.GetCarBodyType(inLivery);
        if (!mModelsByBody.TryGetValue(body, out var carModel))
        {
            mModelsByBody[body] = carModel = new CarModel(Node, body);
            carModel.RollWheels(0, 0);
            carModel.ToggleDriver(false);
        }
        foreach (var other in mModelsByBody.Values) other.Node.SetActive(other == carModel);
        mSelected = carModel;
        // A car that a page shows live, not in a still picture, is the
        // player's or could become his. So it carries his sponsor.
        paint = manager.GetPaint(inLivery, number, inForce && !isOnPodium ? CarRenderManager.SignedSponsorName : null);
        if (!World.Current.HasWindow) return;
        carModel.Node.Transform.LocalPosition = isOnPodium ? GetPodiumOffset(carModel) : default;
        carModel.SetLivery(manager.GetLiveryTexture(paint, body, textureSize), paint.SurfaceFinish);
        carModel.SetRimColour(paint.Tertiary);
    }

    /// <summary>Moves a car on the podium so that all noses are in line, however long the cars are.</summary>
    private static Vector3 GetPodiumOffset(CarModel carModel) =>
        new(0, 0, 2.9f - carModel.BodyRenderer.DetailLevels![0].Mesh.Max.Z);

    /// <summary>Builds the meshes of all cars in the background, before one of them is needed.</summary>
    public static void PreloadVehicles()
    {
        var manager = CarRenderManager.instance;
        foreach (var vehicle in manager.vehicleData ?? [])
            manager.AreCarMeshesReady(manager.GetLivery(vehicle.defaultLiveryID));
    }
}
