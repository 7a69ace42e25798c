/// <summary>
/// Lets sparks fly from under cars: regularly from the car that
/// the camera follows, and now and then from others in view.
/// </summary>
public sealed class SparksDirector
{
    private const int maxSparkEffects = 2, minSparksUntilPlayer = 4, maxSparksUntilPlayer = 8;
    /// <summary>
    /// The chance applies to each attempt, not to each second. Attempts come about 1.5 seconds
    /// apart, so with cars in view sparks fly roughly every 1.5 / 0.075 = 20 seconds.
    /// </summary>
    private const float frequency01Chance = 0.075f, minCooldownSec = 1, maxCooldownSec = 2;

    private readonly List<RacingVehicle> mTargetVehicles = [];
    private readonly SparksEffectEntry[] mSparkEffects = new SparksEffectEntry[maxSparkEffects];
    private SessionManager? mSessionManager;
    private Node? mContainer;
    private float mCooldownTimer;
    /// <summary>
    /// Picks of other drivers' cars left before PickTargetVehicle prefers the followed car. It can
    /// drop below zero while that car is out of view, so the preference waits until the car can be
    /// seen.
    /// </summary>
    private int mNextPlayerSparkCount;

    public void Start()
    {
        mSessionManager = Game.instance.sessionManager;
        mNextPlayerSparkCount = RandomUtility.GetRandomInc(minSparksUntilPlayer, maxSparksUntilPlayer);
        mContainer?.Destroy();
        mContainer = new("Effects");
        for (var i = 0; i < mSparkEffects.Length; i++)
            mSparkEffects[i] = new Node("Sparks_VFX", mContainer).Add<SparksEffectEntry>();
    }

    public void OnUpdate()
    {
        if (mCooldownTimer > 0)
        {
            mCooldownTimer -= Clock.Delta;
            return;
        }
        // The session manager is null before Start and after UnloadResources, so the code below
        // doesn't run with empty effect slots or a destroyed container.
        if (mSessionManager is not { isSessionActive: true }) return;
        GetCameraVisibleVehicles();
        var free = mSparkEffects.Count(static effect => !effect.IsActive);
        if (RandomUtility.GetRandom01() <= frequency01Chance && free > 0 && mTargetVehicles.Count > 0)
        {
            var sparkShowerCount = Math.Min(free, mTargetVehicles.Count);
            if (sparkShowerCount > 1) sparkShowerCount = RandomUtility.GetRandomInc(1, sparkShowerCount);
            // TryActivate marks its entry as active at once, so the next pass finds another free
            // one. Both showers may still pick the same car.
            for (var i = 0; i < sparkShowerCount; i++)
                Array.Find(mSparkEffects, static effect => !effect.IsActive)?.TryActivate(PickTargetVehicle(), 1);
        }
        mCooldownTimer = minCooldownSec + (maxCooldownSec - minCooldownSec) * RandomUtility.GetRandom01();
    }

    private RacingVehicle PickTargetVehicle()
    {
        var target = mTargetVehicles[RandomUtility.GetRandom(0, mTargetVehicles.Count)];
        if (mNextPlayerSparkCount < 1
            && App.instance.sessionCameraManager.cameraController.vehicle is RacingVehicle followedVehicle
            && mTargetVehicles.Contains(followedVehicle))
            target = followedVehicle;
        // A pick of a player's car draws a new count, whether it came by chance or by preference.
        // From 4, picks of four other cars count down to 0, and the fifth pick takes the followed
        // car if it is in view.
        mNextPlayerSparkCount = target.driver.IsPlayersDriver()
            ? RandomUtility.GetRandomInc(minSparksUntilPlayer, maxSparksUntilPlayer)
            : mNextPlayerSparkCount - 1;
        return target;
    }

    /// <summary>Finds the cars that race on the track and are in the camera's view.</summary>
    private void GetCameraVisibleVehicles()
    {
        // Cleared before the camera check, so that without a running camera no car from an earlier
        // scan can spark.
        mTargetVehicles.Clear();
        if (!App.IsActive() || App.instance.sessionCameraManager.cameraController.GetCamera() is not
            { Running: true } camera)
            return;
        foreach (var vehicle in mSessionManager!.standings)
        {
            if (vehicle.visualVehicle is not { IsModelVisible: true } car || !vehicle.vehicleData.hasCrossedStartLine
                || vehicle.vehicleData.hasSeenChequeredFlag
                || vehicle.pathController.currentPathType != PathController.PathType.Track)
                continue;
            var viewportPosition = camera.ToViewport(car.Node.Transform.Position);
            // Z must be positive because a point behind the camera can also project into the range
            // from 0 to 1.
            if (viewportPosition is { X: >= 0 and <= 1, Y: >= 0 and <= 1, Z: > 0 }) mTargetVehicles.Add(vehicle);
        }
    }

    public void UnloadResources()
    {
        mSessionManager = null;
        mContainer?.Destroy();
        mContainer = null;
        mTargetVehicles.Clear();
        mCooldownTimer = 0;
    }
}
