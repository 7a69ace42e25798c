using System.Numerics;
using Career;

/// <summary>
/// What makes a car a moment: it comes out of the dark, it turns, and another livery runs over it as a band of light. One
/// may start while another still runs; a page that closes ends them all.
/// </summary>
public sealed partial class FrontendCarDisplay
{
    // The band starts before the nose and ends behind the tail, in metres before the middle.
    private const float bandFrom = 4.2f, bandTo = -4.6f, bandTime = 0.95f, bandStrength = 0.85f;
    private const float darkness = 0.035f, darkTime = 0.7f, lightTime = 0.9f;

    private float mBand = 1, mReveal = float.MaxValue;
    private Texture? mLastPicture;
    private LiveryPropertiesEntry? mNext;
    private float mTurnSeconds;
    private Action? mHalfway;
    private bool mIsTurning;

    // Low at the front wheel it begins; it ends where the scene's camera goes round the car.
    private const float rideTime = 2.4f;
    private static readonly Vector3 RailStart = new(-2.5f, .42f, 4.1f), RailTurn = new(2, 146, 0);
    private FrontendRailCamera mRail = null!;
    private float mRide;

    /// <summary>For the moment in which somebody sees his car for the first time.</summary>
    public Camera revealCamera = null!;

    private void LayRail()
    {
        var node = new Node("RevealCamera", Node, active: false);
        var usual = sceneCamera.Get<Camera>()!;
        revealCamera = node.Add<Camera>();
        (revealCamera.FieldOfView, revealCamera.Atmosphere, revealCamera.Order, revealCamera.SmoothEdges) = (usual.FieldOfView, usual.Atmosphere, usual.Order, usual.SmoothEdges);
        mRail = node.Add<FrontendRailCamera>();
    }

    private void RideIn()
    {
        mRide = 0;
        (mRail.start, mRail.startRotation) = (RailStart, RailTurn);
        sceneCamera.Get<Camera>()!.Enabled = false;
        mRail.Node.SetActive(true);
        Ride();
    }

    /// <summary>Its end moves with the camera that takes over, so that nobody sees the change.</summary>
    private void Ride()
    {
        var goal = sceneCamera.Node.Transform;
        (mRail.end, mRail.endRotation) = (goal.Position, goal.LocalEulerAngles);
        var t = Math.Min(1, mRide / rideTime);
        mRail.progress = t * t * (3 - 2 * t);
        revealCamera.Focus = sceneCamera.targetOffset;
        if (t >= 1) EndRide();
    }

    private void EndRide()
    {
        mRail.Node.SetActive(false);
        sceneCamera.Get<Camera>()!.Enabled = true;
    }

    /// <summary>The room is dark, a band of light finds the car, then all lamps come on while it turns towards the camera.</summary>
    public void RevealFromDark()
    {
        mReveal = 0;
        RunLight();
        (mSelectedScreenCamera ?? sceneCamera).TurnBy(-70, darkTime + lightTime + 0.5f);
    }

    /// <summary>A band of light runs over the car, from nose to tail.</summary>
    public void RunLight() => (mBand, mLastPicture) = (0, null);

    /// <summary>
    /// Another livery for the car that is shown: a band of light runs over it and leaves the new paint behind. Another car
    /// comes out of the dark. Both wait until the paint is dry: other cores put it on.
    /// </summary>
    public void ChangeLivery(LiveryPropertiesEntry livery)
    {
        mNext = livery == customizedCar.livery ? null : livery;
        ChangeWhenPainted();
    }

    /// <summary>The same with one full turn: the other car takes its place halfway, where nobody sees it come.</summary>
    public void TurnTo(LiveryPropertiesEntry livery, float seconds, Action halfway)
    {
        (mNext, mTurnSeconds, mHalfway) = (livery, seconds, halfway);
        ChangeWhenPainted();
    }

    private void ChangeWhenPainted()
    {
        if (mNext is not { } livery || mIsSceneShown && !customizedCar.IsReady(livery)) return;
        if (mHalfway is { } change)
        {
            var orbit = mSelectedScreenCamera ?? sceneCamera;
            // The turn before this one ends first.
            if (!mIsTurning && orbit.turned < 1) return;
            if (!mIsTurning) orbit.TurnBy(360, mTurnSeconds);
            mIsTurning = orbit.turned < .5f;
            if (mIsTurning) return;
            (mNext, mHalfway) = (null, null);
            customizedCar.SetLivery(livery, true);
            change();
            return;
        }
        mNext = null;
        var (body, picture) = (customizedCar.body, customizedCar.picture);
        customizedCar.SetLivery(livery, true);
        if (body == null || !mIsSceneShown) return;
        if (customizedCar.body != body) RevealFromDark();
        else (mBand, mLastPicture) = (0, picture);
    }

    private void EndMoments()
    {
        (mBand, mReveal, mLastPicture, mNext, mHalfway, mIsTurning) = (1, float.MaxValue, null, null, null, false);
        EndRide();
        ShowBand();
    }

    private void UpdateMoments()
    {
        ChangeWhenPainted();
        if (mReveal < darkTime + lightTime) mReveal += Clock.SmoothDelta;
        if (mRail.Node.ActiveSelf)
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

    /// <summary>How much of the room's light is on.</summary>
    private float RoomLight()
    {
        var on = Math.Clamp((mReveal - darkTime) / lightTime, 0, 1);
        return float.Lerp(darkness, 1, on * on * (3 - 2 * on));
    }
}
