using System.Numerics;
using SkiaSharp;

/// <summary>One car as it is seen: a model in its team's livery, or an icon when it would be too small.</summary>
public sealed class VisualVehicle : Component
{
    public enum IconMode { Visible, FadingOut, Hidden }

    private const float iconFadeInterval = 0.75f, height = 0.1f;
    private const int liveryTextureSize = 640;

    /// <summary>
    /// How far behind the middle of the car sparks begin, in metres, indexed by the vehicle ID of the livery.
    /// </summary>
    private static readonly float[] sparksLocalPositions =
        [2.5f, 2.3f, 2.4f, 2.1f, 2.4f, 2.2f, 2.2f, 2.4f, 2.3f, 2.4f, 2.4f, 2.4f];

    /// <summary>The safety car has the body of a GT car.</summary>
    private const string SafetyCarBody = "GT";
    private static readonly CarPaint SafetyCarPaint = new("Halo", new SKColor(236, 238, 242), new SKColor(242, 150, 30),
        new SKColor(30, 32, 40), 0, "SAFETY");

    private CarModel? mCarModel;
    private LiveryTextureCache mLiveries = null!;
    private SessionCameraController.CarScalingParameters mCarScaling = new() { minScale = 1, maxScale = 1.5f };
    private float mCurrentScale = float.MinValue, mSecondsSinceFadeStart;
    private bool mShowCarModel;
    private int mVehicleID;
    private Compound? mCompound;

    public Vehicle vehicle { get; private set; } = null!;
    public IconMode iconMode => !mShowCarModel ? IconMode.Visible
        : mSecondsSinceFadeStart < iconFadeInterval ? IconMode.FadingOut
        : IconMode.Hidden;
    public float iconAlpha => iconMode switch
    {
        IconMode.Visible => 1, IconMode.FadingOut => 1 - mSecondsSinceFadeStart / iconFadeInterval, _ => 0
    };
    public float shownSpeed => motionSmoother.speed;

    /// <summary>Icons of a higher layer are drawn over those of lower ones.</summary>
    public int iconLayer { get; set; } = 1;
    public bool hasHeadlamps => mCarModel != null && RaceEffects.HasHeadlamps(mCarModel.Body);
    public bool IsCarVisible() => mShowCarModel;
    public bool IsRendered() => true;
    public bool IsModelVisible => mShowCarModel && mCarModel != null && Node.Active;
    public Vector3 sparksHolder =>
        modelPosition with { Y = 0 } - Node.Transform.Forward * sparksLocalPositions[mVehicleID];

    public Transform modelTransform => (mCarModel?.Node ?? Node).Transform;
    public Vector3 modelPosition => modelTransform.Position;

    public readonly CarMotionSmoother motionSmoother = new();

    /// <summary>Metres from the start line on the track; null in the pits.</summary>
    public float? distanceAlongTrack => motionSmoother.distanceAlongTrack;

    private static SessionCameraController? Controller =>
        App.IsActive() ? App.instance.sessionCameraManager?.cameraController : null;
    private RacingVehicle? Racing => vehicle as RacingVehicle;

    /// <param name="liveries">The livery textures of all cars in this race.</param>
    public void OnStart(Vehicle inVehicle, LiveryTextureCache liveries)
    {
        vehicle = inVehicle;
        mLiveries = liveries;
        SetupCarVisual();
        OnCameraSettingsLoaded();
        ShowCarModel(ShowCarSettings.GetMode() != ShowCarSettings.ShowCarMode.Icons, true);
    }

    private void SetupCarVisual()
    {
        var livery = Racing == null ? null : GetLivery(Racing.driver);
        mVehicleID = livery?.VehicleID is >= 0 and var id && id < sparksLocalPositions.Length ? id : 0;
        // A team without a livery drives in grey.
        mCarModel = new CarModel(Node,
            Racing == null ? SafetyCarBody : CarRenderManager.instance.GetCarBodyType(livery));
        mCarModel.Node.Transform.LocalPosition = new(0, -height, 0);
        if (World.Current.HasWindow) CarMeshes.PrepareWheels(mCarModel.Body);
        ReloadCarLivery();
    }

    public void ReloadCarLivery()
    {
        if (mCarModel == null || !World.Current.HasWindow) return;
        var paint = Racing == null ? SafetyCarPaint : GetPaint(Racing.id, Racing.driver);
        mCarModel.SetLivery(mLiveries.Get(paint, mCarModel.Body, liveryTextureSize), paint.SurfaceFinish);
    }

    private static Career.LiveryPropertiesEntry? GetLivery(Driver inDriver) => Game.instance.teamManager
        .GetTeamByID(inDriver.GetSimTeamData()!.teamID)?.GetLiveryData();

    /// <summary>
    /// The player's cars look as in his garage, with the same numbers and sponsors. Other cars get higher numbers.
    /// </summary>
    private static CarPaint GetPaint(int inID, Driver inDriver)
    {
        var isPlayersCar = inDriver.IsPlayersDriver();
        return CarRenderManager.instance.GetPaint(GetLivery(inDriver),
            inID % 2 + 1 + (isPlayersCar ? 0 : (inID / 2 + 1) * 9),
            isPlayersCar ? CarRenderManager.SignedSponsorName : CircuitTexturePainter.Sponsor(inID / 2 * 3 + 1));
    }

    /// <summary>
    /// Starts to build a car's meshes and livery in parallel on
    /// other processor cores, so that the cars are ready sooner.
    /// </summary>
    public static void PreloadCarModel(int inID, Driver inDriver, LiveryTextureCache inLiveries)
    {
        var manager = CarRenderManager.instance;
        var livery = GetLivery(inDriver);
        manager.AreCarMeshesReady(livery);
        inLiveries.IsTextureReady(GetPaint(inID, inDriver), manager.GetCarBodyType(livery), liveryTextureSize);
    }

    public static void PreloadSafetyCarModel(LiveryTextureCache inLiveries)
    {
        CarRenderManager.instance.AreCarMeshesReady(SafetyCarBody);
        inLiveries.IsTextureReady(SafetyCarPaint, SafetyCarBody, liveryTextureSize);
    }

    public void OnCameraSettingsLoaded()
    {
        if (Controller is { } controller) mCarScaling = controller.GetCarScalingParameters();
    }

    public void OnUpdate()
    {
        var scale = Controller is { type: SessionCameraController.Behaviour.Static, isTransitioning: false }
            ? mCarScaling.maxScale
            : mCarScaling.minScale;
        if (MathF.Abs(scale - mCurrentScale) > 1e-4f)
        {
            mCurrentScale = scale;
            Node.Transform.LocalScale = new(scale);
        }

        if (mCarModel != null)
        {
            mCarModel.RollWheels(motionSmoother.distanceSinceLastFrame,
                motionSmoother.headingChangeSinceLastFrame * 180 / MathF.PI);
            mCarModel.Light(distanceAlongTrack is { } knownDistance
                && Game.instance.sessionManager.circuit?.road is { } road
                    ? road.GetLightLevel((int)(knownDistance / road.Spacing))
                    : 1);
            mHeightOnJacks += ((mIsOnJacks ? jackHeight : 0) - mHeightOnJacks) * 0.5f;
            mCarModel.Node.Transform.LocalPosition = new(0, mHeightOnJacks - height, 0);
        }
        if (Racing != null && Racing.vehicleData.tyreSet?.mCompound is { } compound && compound != mCompound)
        {
            mCompound = compound;
            mCarModel?.SetTyres(compound);
        }

        ShowModelOrIcon();
        mSecondsSinceFadeStart += Clock.Delta;
        GameUtility.SetActive(mCarModel?.Node, mShowCarModel && (Racing != null || isPositionKnown));
    }

    /// <summary>Whether the car's position is known. The safety car's position isn't known before the start.</summary>
    private bool isPositionKnown => vehicle.position != default;

    /// <summary>Metres that the jacks lift a car.</summary>
    private const float jackHeight = 0.17f;
    private float mHeightOnJacks;
    private bool mIsOnJacks;

    /// <summary>Shows the car on its jacks, and without wheels while they are changed.</summary>
    public void ShowPitWork(bool isOnJacks, bool areWheelsOff)
    {
        mIsOnJacks = isOnJacks;
        mCarModel?.SetWheelsHidden(areWheelsOff);
    }

    /// <summary>
    /// Shows the car as a model near the camera and as an icon far away,
    /// unless the player has chosen to see only models or only icons.
    /// </summary>
    private void ShowModelOrIcon()
    {
        switch (ShowCarSettings.GetMode())
        {
            case ShowCarSettings.ShowCarMode.Models:
                ShowCarModel(true, false);
                break;
            case ShowCarSettings.ShowCarMode.Icons:
                ShowCarModel(false, false);
                break;
            default:
                UpdateCarAutoVisibility();
                break;
        }
    }

    private void UpdateCarAutoVisibility()
    {
        if (Controller is not { } controller) return;
        var carLockBehaviour =
            (CarLockCameraBehaviour)controller.GetBehaviour(SessionCameraController.Behaviour.CarLock);
        // While the camera moves up or down, use its current distance, not the one at the end of the movement.
        if (controller.isTransitioning
            && controller.type is (SessionCameraController.Behaviour.CarLock
                or SessionCameraController.Behaviour.Static))
            ShowCarModel(
                !carLockBehaviour.IsTooFarToSeeCars(Vector3.Distance(controller.Node.Transform.Position,
                    controller.targetPosition)), false);
        else if (controller.type == SessionCameraController.Behaviour.CarLock)
            ShowCarModel(!carLockBehaviour.useIcons, false);
        else if (controller.type is SessionCameraController.Behaviour.Helicopter
            or SessionCameraController.Behaviour.Static or SessionCameraController.Behaviour.Qualify)
            ShowCarModel(false, false);
    }

    public void ShowCarModel(bool inCarEnabled, bool noIconFade)
    {
        if (inCarEnabled == mShowCarModel) return;
        mShowCarModel = inCarEnabled;
        mSecondsSinceFadeStart = noIconFade ? iconFadeInterval : 0;
        GameUtility.SetActive(mCarModel?.Node, inCarEnabled);
    }
}
