using System.Numerics;
using SkiaSharp;
using TimeOfDay = VLTShared.LightingConditions.TimeOfDay;

/// <summary>
/// Runs a real race with all labels and buttons hidden, to take pictures of circuits, cars and light.
/// </summary>
public sealed class RacePhotographer : IDisposable
{
    private readonly DirectoryInfo _profileFolder = Directory.CreateTempSubdirectory("undercut");
    private readonly RunningGame _run;
    private readonly GameWindow _window;

    /// <summary>The camera for views that the game's own cameras don't have.</summary>
    private Camera? _freeCamera;

    /// <param name="light">The time of day; null for the usual one of the circuit.</param>
    public RacePhotographer(QuickRace race, int width, int height, TimeOfDay? light = null)
    {
        _run = new RunningGame(new()
            { Profile = _profileFolder.FullName, RandomSeed = 1, Width = width, Height = height });
        _window = GameWindow.Open(_run.World, "Undercut", hidden: true);
        FrameDrivenClock.Start();
        if (light is { } hour) CircuitBuilder.GetVenue((ECircuit)race.Circuit).Light.Time = hour;
        _run.StartRaceAtOnce(race);
        Run(() => RaceHudUtility.Race != null && UIManager.instance is
            { isChangingScreen: false, isScreenFadeActive: false, currentScreenName: nameof(UIScreenType.SessionHUD) });
        foreach (var canvas in UIManager.instance.currentScreen!.Node.GetAllBelow<Canvas>()) canvas.Enabled = false;
        UIManager.instance.background.SetBackground(UIBackground.Type.Race);
    }

    private static SessionCameraController Controller => App.instance.sessionCameraManager.cameraController;
    private static TrackGeometry Track => Game.instance.sessionManager.circuit!.road!;
    private static VisualVehicle FollowedCar => Controller.vehicle!.visualVehicle!;
    private static RaceEffects Effects => Game.instance.vehicleManager.GetVisualVehicleManager!.effects;

    /// <summary>
    /// Runs frames until a condition is true. Gives up only after very many frames,
    /// because frames can pass faster than other threads prepare what the race needs.
    /// </summary>
    private void Run(Func<bool> condition)
    {
        for (var tryCount = 0; !_run.World.RunUntil(condition, 900); tryCount++)
            if (tryCount > 200)
                throw new InvalidDataException("The race didn't get far enough.");
    }

    private void Run(float seconds)
    {
        for (var i = 0; i < seconds * 30; i++) _run.World.RunFrame();
    }

    /// <summary>
    /// Runs the race until a moment such as the start or a pit stop, and moves the camera to the best position for it.
    /// </summary>
    public void GoToMoment(string raceMomentName)
    {
        if (_freeCamera != null) _freeCamera.Enabled = false;
        Effects.Camera = Controller.GetCamera();
        Effects.Camera.Enabled = true;
        switch (raceMomentName)
        {
            case "grid":
                Run(1);
                break;
            case "stands":
                MoveCameraToGrandstand();
                break;
            case "start":
                Run(() => RaceHudUtility.Race!.Cars[0].Speed > 30);
                break;
            case "pits":
                foreach (var car in RaceHudUtility.Race!.GetPlayersCars())
                    car.DriverOrderReceiver!.Pit(TyreSet.Compound.Medium, true, null);
                Run(() => RaceHudUtility.Race!.GetPlayersCars().Any(car => car.IsBeingServiced));
                RaceHudUtility.Race!.GetPlayersCars().First(car => car.IsBeingServiced).FollowWithCamera();
                Run(1.5f);
                break;
            case "above":
                Controller.SetBehaviour(SessionCameraController.Behaviour.Static, false, 0);
                Run(1);
                break;
            case "tour":
                Controller.SetBehaviour(SessionCameraController.Behaviour.TrackTour, false, 0);
                Run(4);
                break;
            case "corner":
                MoveCameraToCorner();
                break;
            default:
                Controller.SetBehaviour(SessionCameraController.Behaviour.CarLock, false, 0);
                Run(() => RaceHudUtility.Race!.Cars[0].Speed > 30);
                Run(9);
                break;
        }
    }

    /// <summary>
    /// Puts the camera at the front of a grandstand, so that it looks over the crowd to the starting grid.
    /// </summary>
    private void MoveCameraToGrandstand()
    {
        var grid = Track.GetPositionAlongLap(-45, 0, 0);
        var grandstandCrowds = Game.instance.sessionManager.circuit!.Node.GetAllBelow<InstancedRenderer>()
            .First(renderer => renderer.Node.Name == "Crowd").Instances;
        // Chooses a grandstand behind the last cars, because from the
        // others the bridge over the finish line would hide the grid.
        var grandstand = grandstandCrowds.MinBy(one =>
            Vector3.Distance(one.Position, Track.GetPositionAlongLap(-95, -Track.Venue.Pits.Sign * 18, 0)));
        var one = grandstand.Transform(new(15, 5.6f, -1.4f));
        var other = grandstand.Transform(new(-15, 5.6f, -1.4f));
        var from = Vector3.Distance(one, grid) > Vector3.Distance(other, grid) ? one : other;
        PointCamera(from, grid);
        // Removes the camera's focus point, because everything between the camera and that point would be hidden.
        _freeCamera!.FocusPoint = null;
    }

    /// <summary>
    /// Puts the camera on the inside of the first sharp corner, so that it looks back at the approaching cars.
    /// </summary>
    private void MoveCameraToCorner()
    {
        var corner = Enumerable.Range(50, Track.Count - 50).FirstOrDefault(i => MathF.Abs(Track.Curvature[i]) > .009f)
            + 6;
        Run(() => RaceHudUtility.Race!.Standings[2].LapProgress * Track.Count is var position && position > corner
            && position < Track.Count * .8f);
        Track.Distance(new(FollowedCar.modelPosition.X, FollowedCar.modelPosition.Z), out var nearestPointIndex);
        var insideDirection = MathF.Sign(Track.Curvature[corner]);
        PointCamera(Track.At(corner + 4, insideDirection * 6.2f, 3.4f),
            Track.At(Math.Min(nearestPointIndex, corner - 9), insideDirection * -1.5f, .6f));
    }

    private void PointCamera(Vector3 from, Vector3 to)
    {
        _freeCamera ??= new Node("Photographer").Add<Camera>();
        (_freeCamera.Enabled, Controller.GetCamera().Enabled) = (true, false);
        _freeCamera.Node.Transform.Position = from;
        _freeCamera.Node.Transform.LookAt(to);
        _freeCamera.FocusPoint = Vector3.Lerp(from, to, .6f);
        _freeCamera.NearDistance = .3f;
        Effects.Camera = _freeCamera;
    }

    public void SaveScreenshot(string file)
    {
        for (var i = 0; i < 3; i++) _window.Step(1 / 30f);
        _window.SavePng(file);
    }

    public SKBitmap TakeScreenshot()
    {
        var file = Path.Combine(_profileFolder.FullName, "picture.png");
        SaveScreenshot(file);
        return SKBitmap.Decode(file);
    }

    public void Dispose()
    {
        _window.Dispose();
        _run.Dispose();
        _profileFolder.Delete(recursive: true);
    }
}
