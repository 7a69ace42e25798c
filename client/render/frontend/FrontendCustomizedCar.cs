using System.Numerics;
using Career;

/// <summary>A car that can wear any livery. Bodies are made when first needed and kept.</summary>
public sealed class FrontendCustomizedCar : Component
{
    public const int LargeSheet = 2048, PodiumSheet = 1024;

    private readonly Dictionary<string, CarFigure> mBodies = [];
    private CarFigure? mSelected;

    public LiveryPropertiesEntry? livery { get; private set; }
    public CarPaint? paint { get; private set; }
    public (Vector3 Centre, Vector3 Size) carBounds => mSelected?.Shell.Levels is [var near, ..] ? (near.Mesh.Centre, near.Mesh.Max - near.Mesh.Min) : default;
    /// <summary>The class of the car body that is shown.</summary>
    public string? body => mSelected?.Body;
    public Texture? picture => mSelected?.Picture;
    public void Sweep(Texture? before, float at, float bright) => mSelected?.Sweep(before, at, bright);

    public Vector3 WheelPlace(int index) => mSelected?.WheelPlace(index) ?? default;

    /// <summary>Shows or hides the driver, who only sits in the car in still pictures.</summary>
    public void ToggleDriver(bool on) => mSelected?.ToggleDriver(on);

    /// <summary>Whether a livery can be shown live at once. If not, it is painted before all others.</summary>
    public bool IsReady(LiveryPropertiesEntry inLivery) => CarRenderManager.instance.IsReady(inLivery, LargeSheet, inSponsor: CarRenderManager.SignedSponsor, inFirst: true);

    public void SetLivery(LiveryPropertiesEntry inLivery, bool inForce, bool inUsePodiumOffset = false, int sheet = LargeSheet, int number = 1)
    {
        var manager = CarRenderManager.instance;
        if (inLivery == livery && paint?.Number == number && !inForce && picture is { IsDisposed: false }) return;
        livery = inLivery;
        var body = manager.GetBody(inLivery);
        if (!mBodies.TryGetValue(body, out var figure))
        {
            mBodies[body] = figure = new CarFigure(Node, body);
            figure.Roll(0, 0);
            figure.ToggleDriver(false);
        }
        foreach (var other in mBodies.Values) other.Node.SetActive(other == figure);
        mSelected = figure;
        // A car that is shown live is the player's, or could become his, so it carries his sponsor.
        paint = manager.GetPaint(inLivery, number, inForce && !inUsePodiumOffset ? CarRenderManager.SignedSponsor : null);
        if (!World.Current.HasWindow) return;
        figure.Node.Transform.LocalPosition = inUsePodiumOffset ? PodiumOffset(figure) : default;
        figure.Wear(manager.GetPicture(paint, body, sheet), paint.Finish);
        figure.SetTrim(paint.Tertiary);
    }

    /// <summary>Moves a car on the podium so that all noses are in line, however long the cars are.</summary>
    private static Vector3 PodiumOffset(CarFigure figure) => new(0, 0, 2.9f - figure.Shell.Levels![0].Mesh.Max.Z);

    /// <summary>Builds the meshes of all cars in the background, before one of them is needed.</summary>
    public static void PreloadVehicles()
    {
        var manager = CarRenderManager.instance;
        foreach (var vehicle in manager.vehicleData ?? []) manager.IsShaped(manager.GetLivery(vehicle.defaultLiveryID));
    }
}
