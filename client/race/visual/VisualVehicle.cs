using System.Numerics;
using SkiaSharp;

/// <summary>One car as it is seen: a model in its team's livery, or an icon when it would be too small.</summary>
public sealed class VisualVehicle : Component
{
    public enum IconMode { Visible, FadingOut, Hidden }

    private const float iconFadeInterval = 0.75f, height = 0.1f;
    private const int sheet = 640;

    /// <summary>How far behind the middle of the car sparks begin, in metres, indexed by the livery's vehicle.</summary>
    private static readonly float[] sparksLocalPositions = [2.5f, 2.3f, 2.4f, 2.1f, 2.4f, 2.2f, 2.2f, 2.4f, 2.3f, 2.4f, 2.4f, 2.4f];

    /// <summary>The safety car is a touring car.</summary>
    private const string SafetyBody = "GT";
    private static readonly CarPaint SafetyPaint = new("Halo", new SKColor(236, 238, 242), new SKColor(242, 150, 30), new SKColor(30, 32, 40), 0, "SAFETY");

    private CarFigure? mFigure;
    private LiveryPictures mLiveries = null!;
    private SessionCameraController.CarScalingParameters mCarScaling = new() { minScale = 1, maxScale = 1.5f };
    private float mCurrentScale = float.MinValue, mFade;
    private bool mShowCarModel;
    private int mVehicleID;
    private Compound? mCompound;

    public Vehicle vehicle { get; private set; } = null!;
    public IconMode iconMode => !mShowCarModel ? IconMode.Visible : mFade < iconFadeInterval ? IconMode.FadingOut : IconMode.Hidden;
    public float iconAlpha => iconMode switch { IconMode.Visible => 1, IconMode.FadingOut => 1 - mFade / iconFadeInterval, _ => 0 };
    public float shownSpeed => steering.speed;

    /// <summary>Icons of a higher layer are drawn over those of lower ones.</summary>
    public int layer { get; set; } = 1;
    public bool hasHeadlamps => mFigure != null && RaceEffects.HasHeadlamps(mFigure.Body);
    public bool IsCarVisible() => mShowCarModel;
    public bool IsRendered() => true;
    public bool IsSeen => mShowCarModel && mFigure != null && Node.Active;
    public Vector3 sparksHolder => shownAt with { Y = 0 } - Node.Transform.Forward * sparksLocalPositions[mVehicleID];

    public Transform shown => (mFigure?.Node ?? Node).Transform;
    public Vector3 shownAt => shown.Position;

    public readonly Steering steering = new();

    /// <summary>Metres from the start line on the track; null in the pits.</summary>
    public float? along => steering.along;

    private static SessionCameraController? Controller => App.IsActive() ? App.instance.sessionCameraManager?.cameraController : null;
    private RacingVehicle? Racing => vehicle as RacingVehicle;

    /// <param name="liveries">The livery textures of all cars in this race.</param>
    public void OnStart(Vehicle inVehicle, LiveryPictures liveries)
    {
        (vehicle, mLiveries) = (inVehicle, liveries);
        SetupCarVisual();
        OnCameraSettingsLoaded();
        ShowCarModel(ShowCarSettings.GetMode() != ShowCarSettings.ShowCarMode.Icons, true);
    }

    private void SetupCarVisual()
    {
        var livery = Racing == null ? null : GetLivery(Racing.driver);
        mVehicleID = livery?.VehicleID is >= 0 and var id && id < sparksLocalPositions.Length ? id : 0;
        // A team without a livery drives in grey.
        mFigure = new CarFigure(Node, Racing == null ? SafetyBody : CarRenderManager.instance.GetBody(livery));
        mFigure.Node.Transform.LocalPosition = new(0, -height, 0);
        if (World.Current.HasWindow) CarShapes.PrepareTyres(mFigure.Body);
        ReloadCarLivery();
    }

    public void ReloadCarLivery()
    {
        if (mFigure == null || !World.Current.HasWindow) return;
        var paint = Racing == null ? SafetyPaint : GetPaint(Racing.id, Racing.driver);
        mFigure.Wear(mLiveries.Get(paint, mFigure.Body, sheet), paint.Finish);
    }

    private static Career.LiveryPropertiesEntry? GetLivery(Driver inDriver) => Game.instance.teamManager.GetTeamByID(inDriver.GetSimTeamData()!.teamID)?.GetLiveryData();

    /// <summary>The player's cars look as in his garage, with the same numbers and sponsors. Other cars get higher numbers.</summary>
    private static CarPaint GetPaint(int inID, Driver inDriver)
    {
        var isOwn = inDriver.IsPlayersDriver();
        return CarRenderManager.instance.GetPaint(GetLivery(inDriver), inID % 2 + 1 + (isOwn ? 0 : (inID / 2 + 1) * 9), isOwn ? CarRenderManager.SignedSponsor : TrackSigns.Sponsor(inID / 2 * 3 + 1));
    }

    /// <summary>Starts to build a car's meshes and livery on other cores, so that the grid needn't wait for each car in turn.</summary>
    public static void Prepare(int inID, Driver inDriver, LiveryPictures inLiveries)
    {
        var (manager, livery) = (CarRenderManager.instance, GetLivery(inDriver));
        manager.IsShaped(livery);
        inLiveries.IsPainted(GetPaint(inID, inDriver), manager.GetBody(livery), sheet);
    }

    public static void PrepareSafetyCar(LiveryPictures inLiveries)
    {
        CarRenderManager.instance.IsShaped(SafetyBody);
        inLiveries.IsPainted(SafetyPaint, SafetyBody, sheet);
    }

    public void OnCameraSettingsLoaded()
    {
        if (Controller is { } controller) mCarScaling = controller.GetCarScalingParameters();
    }

    public void OnUpdate()
    {
        var scale = Controller is { type: SessionCameraController.Behaviour.Static, isTransitioning: false } ? mCarScaling.maxScale : mCarScaling.minScale;
        if (MathF.Abs(scale - mCurrentScale) > 1e-4f)
        {
            mCurrentScale = scale;
            Node.Transform.LocalScale = new(scale);
        }

        if (mFigure != null)
        {
            mFigure.Roll(steering.rolled, steering.turned * 180 / MathF.PI);
            mFigure.Light(along is { } here && Game.instance.sessionManager.circuit?.road is { } road ? road.Floodlight((int)(here / road.Spacing)) : 1);
            mLift += ((mIsServed ? jackHeight : 0) - mLift) * 0.5f;
            mFigure.Node.Transform.LocalPosition = new(0, mLift - height, 0);
        }
        if (Racing != null && Racing.vehicleData.tyreSet?.mCompound is { } compound && compound != mCompound)
        {
            mCompound = compound;
            mFigure?.SetTyres(compound);
        }

        UpdateMode();
        mFade += Clock.Delta;
        GameUtility.SetActive(mFigure?.Node, mShowCarModel && (Racing != null || isPlaced));
    }

    /// <summary>Whether the car's position is known. That of the safety car isn't before the start.</summary>
    private bool isPlaced => vehicle.position != default;

    /// <summary>Metres that the jacks lift a car.</summary>
    private const float jackHeight = 0.17f;
    private float mLift;
    private bool mIsServed;

    /// <summary>Shows the car on its jacks, and without wheels while they are changed.</summary>
    public void Serve(bool onJacks, bool withoutWheels)
    {
        mIsServed = onJacks;
        mFigure?.TakeWheelsOff(withoutWheels);
    }

    /// <summary>Shows models near by and icons far away, unless the player wants only one of them.</summary>
    private void UpdateMode()
    {
        switch (ShowCarSettings.GetMode())
        {
            case ShowCarSettings.ShowCarMode.Models: ShowCarModel(true, false); break;
            case ShowCarSettings.ShowCarMode.Icons: ShowCarModel(false, false); break;
            default: UpdateCarAutoVisibility(); break;
        }
    }

    private void UpdateCarAutoVisibility()
    {
        if (Controller is not { } controller) return;
        var near = (CarLockCameraBehaviour)controller.GetBehaviour(SessionCameraController.Behaviour.CarLock);
        // While the camera moves up or down, use its current distance, not the one at the end of the movement.
        if (controller.isTransitioning && controller.type is (SessionCameraController.Behaviour.CarLock or SessionCameraController.Behaviour.Static))
            ShowCarModel(!near.UsesIcons(Vector3.Distance(controller.Node.Transform.Position, controller.targetPosition)), false);
        else if (controller.type == SessionCameraController.Behaviour.CarLock) ShowCarModel(!near.useIcons, false);
        else if (controller.type is SessionCameraController.Behaviour.Helicopter or SessionCameraController.Behaviour.Static or SessionCameraController.Behaviour.Qualify)
            ShowCarModel(false, false);
    }

    public void ShowCarModel(bool inCarEnabled, bool noIconFade)
    {
        if (inCarEnabled == mShowCarModel) return;
        (mShowCarModel, mFade) = (inCarEnabled, noIconFade ? iconFadeInterval : 0);
        GameUtility.SetActive(mFigure?.Node, inCarEnabled);
    }
}
