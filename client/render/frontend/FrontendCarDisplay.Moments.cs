using System.Numerics;
using Career;

/// <summary>
/// The effects with which a car is shown: it comes out of the dark, it turns, or a band of light runs over
/// it and leaves another livery. One may start while another still runs; all end when the page closes.
/// </summary>
public sealed partial class FrontendCarDisplay
{
    // The band of light starts in front of the nose and ends behind the tail, in metres ahead of the car's middle.
    private const float bandFrom = 4.2f, bandTo = -4.6f, bandTime = 0.95f, bandStrength = 0.85f;
    private const float darkness = 0.035f, darkTime = 0.7f, lightTime = 0.9f;

    private float mBand = 1, mReveal = float.MaxValue;
    private Texture? mLastPicture;
    private LiveryPropertiesEntry? mNextLivery;
    private float mTurnSeconds;
    private Action? mOnHalfway;
    private bool mIsTurning;

    // The reveal camera starts low at the front wheel, and ends where the scene's camera circles the car.
    private const float rideTime = 2.4f;
    private static readonly Vector3 RailStart = new(-2.5f, .42f, 4.1f), RailTurn = new(2, 146, 0);
    private FrontendRailCamera mRailCamera = null!;
    private float mRide;

    /// <summary>The camera that is used when the player sees his car for the first time.</summary>
    public Camera revealCamera = null!;

    private void LayRail()
    {
        var node = new Node("RevealCamera", Node, active: false);
        var usual = sceneCamera.Get<Camera>()!;
        revealCamera = node.Add<Camera>();
        (revealCamera.FieldOfView, revealCamera.Atmosphere, revealCamera.Order, revealCamera.SmoothEdges) = (usual.FieldOfView, usual.Atmosphere, usual.Order, usual.SmoothEdges);
        mRailCamera = node.Add<FrontendRailCamera>();
    }

    private void RideIn()
    {
        mRide = 0;
        (mRailCamera.start, mRailCamera.startRotation) = (RailStart, RailTurn);
        sceneCamera.Get<Camera>()!.Enabled = false;
        mRailCamera.Node.SetActive(true);
        Ride();
    }

    /// <summary>Moves the reveal camera along its rail. The rail ends where the scene's camera is now, which then takes over unnoticed.</summary>
    private void Ride()
    {
        var goal = sceneCamera.Node.Transform;
        (mRailCamera.end, mRailCamera.endRotation) = (goal.Position, goal.LocalEulerAngles);
        var t = Math.Min(1, mRide / rideTime);
        mRailCamera.progress = t * t * (3 - 2 * t);
        revealCamera.Focus = sceneCamera.targetOffset;
        if (t >= 1) EndRide();
    }

    private void EndRide()
    {
        mRailCamera.Node.SetActive(false);
        sceneCamera.Get<Camera>()!.Enabled = true;
    }

    /// <summary>Reveals the car from the dark: a band of light runs over it, then all lamps come on while it turns towards the camera.</summary>
    public void RevealFromDark()
    {
        mReveal = 0;
        RunLight();
        (mSelectedScreenCamera ?? sceneCamera).TurnBy(-70, darkTime + lightTime + 0.5f);
    }

    /// <summary>Lets a band of light run over the car, from nose to tail.</summary>
    public void RunLight() => (mBand, mLastPicture) = (0, null);

    /// <summary>
    /// Changes the livery that is shown. On the same body, a band of light runs over the car and reveals the new
    /// paint; a different body comes out of the dark. Both wait until the livery has been painted in the background.
    /// </summary>
    public void ChangeLivery(LiveryPropertiesEntry livery)
    {
        mNextLivery = livery == customizedCar.livery ? null : livery;
        ChangeWhenPainted();
    }

    /// <summary>Changes the livery during one full turn: the other car takes its place halfway, when the turn is fastest.</summary>
    public void TurnTo(LiveryPropertiesEntry livery, float seconds, Action onHalfway)
    {
        (mNextLivery, mTurnSeconds, mOnHalfway) = (livery, seconds, onHalfway);
        ChangeWhenPainted();
    }

    private void ChangeWhenPainted()
    {
        if (mNextLivery is not { } livery || mIsSceneShown && !customizedCar.IsReady(livery)) return;
        if (mOnHalfway is { } change)
        {
            var orbit = mSelectedScreenCamera ?? sceneCamera;
            // Waits until the previous turn has ended.
            if (!mIsTurning && orbit.turned < 1) return;
            if (!mIsTurning) orbit.TurnBy(360, mTurnSeconds);
            mIsTurning = orbit.turned < .5f;
            if (mIsTurning) return;
            (mNextLivery, mOnHalfway) = (null, null);
            customizedCar.SetLivery(livery, true);
            change();
            return;
        }
        mNextLivery = null;
        var (body, picture) = (customizedCar.body, customizedCar.picture);
        customizedCar.SetLivery(livery, true);
        if (body == null || !mIsSceneShown) return;
        if (customizedCar.body != body) RevealFromDark();
        else (mBand, mLastPicture) = (0, picture);
    }

    private void EndMoments()
    {
        (mBand, mReveal, mLastPicture, mNextLivery, mOnHalfway, mIsTurning) = (1, float.MaxValue, null, null, null, false);
        EndRide();
        ShowBand();
    }

    private void UpdateMoments()
    {
        ChangeWhenPainted();
        if (mReveal < darkTime + lightTime) mReveal += Clock.SmoothDelta;
        if (mRailCamera.Node.ActiveSelf)
        {
            mRide += Clock.SmoothDelta;
            Ride();
        }
        if (mBand >= 1) return;
        mBand = Math.Min(1, mBand + Clock.SmoothDelta / bandTime);
        if (mBand >= 1) mLastPicture = null;
        ShowBand();
    }

    private void ShowBand() => customizedCar.Sweep(mLastPicture, float.Lerp(bandFrom, bandTo, mBand * mBand * (3 - 2 * mBand)), mBand < 1 ? bandStrength : 0);

    /// <summary>The brightness of the room, from almost 0 (dark) to 1 (fully lit).</summary>
    private float RoomLight()
    {
        var on = Math.Clamp((mReveal - darkTime) / lightTime, 0, 1);
        return float.Lerp(darkness, 1, on * on * (3 - 2 * on));
    }
}
