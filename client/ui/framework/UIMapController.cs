/*
 * Scrolls a map until a chosen node lies at a centring target, at once or as an animation.
 * CenterOnNode only works out the normalised scroll position and stores it in two animated values,
 * and OnFrame applies them to the scroll view. Requests made in the first frames are held until
 * OnLateFrame marks the map as ready. While a move runs, OnFrame overrides the scroll view's own
 * motion, and on long moves it also scales the content. The finish action runs once the animation
 * has ended.
 */
using System.Numerics;

/// <summary>
/// A map that can be dragged, and that moves to a position on request. On long distances, it zooms out on the way.
/// </summary>
public class UIMapController : PointerTarget
{
    public float lerpToPositionDuration = 1, yOffsetWhenZoomedOut = .05f, yOffset = .05f, yOffsetStartNode = .05f;
    public float zoomDistance = 350, pinchModifier = .1f;
    public Vector3 initialZoom = Vector3.One, zoomWhenFocusingOffset = new(.2f), zoomOutValue = new(.5f);
    public ScrollView scrollRect = null!;
    public Node scrollTransform = null!, contentRect = null!, centeringTarget = null!;
    public CanvasGroup canvasGroup = null!;
    public bool allowUserInput;

    private readonly AnimatedFloat mXposition = new(), mYposition = new();
    private bool mSetPositionInstant, mUseZoom, mHasInput, mIsReady, mWasAnimating;
    private Vector3 mCurrentZoomLevel = Vector3.One;
    private Action? mOnFinishAction, mOnReadyAction;
    /// <summary>
    /// Five late frames only count down, and the sixth makes the map ready.
    /// </summary>
    private int mFramesToWait = 5;

    public bool isZoomedOut { get; protected set; }

    /// <summary>
    /// A move lasts until both axes have stopped.
    /// </summary>
    private bool IsAnimating => mXposition.state == AnimatedFloat.State.Animating
        || mYposition.state == AnimatedFloat.State.Animating;

    protected override void OnCreate()
    {
        mCurrentZoomLevel = initialZoom;
        scrollRect.Enabled = allowUserInput;
        // The map stays hidden until it has been moved to its first position.
        canvasGroup.Alpha = 0;
    }

    protected override void OnActivate() => mHasInput = false;

    protected override void OnPointerDown(PointerEvent pointer)
    {
        // Touch catching is switched off at once, and this flag makes OnFrame keep it off until
        // the pointer is released.
        mHasInput = true;
        canvasGroup.CatchesTouches = false;
    }

    protected override void OnPointerUp(PointerEvent pointer) => mHasInput = false;

    protected override void OnLateFrame()
    {
        if (mFramesToWait >= 1)
        {
            mFramesToWait--;
            return;
        }
        if (mIsReady) return;
        // Set before the held request runs, because CenterOnNode would otherwise store it again
        // instead of moving the map.
        mIsReady = true;
        (var ready, mOnReadyAction) = (mOnReadyAction, null);
        ready?.Invoke();
    }

    /// <summary>Moves the map so that one of its nodes is at <see cref="centeringTarget"/>.</summary>
    public void CenterOnNode(Node inNode, bool inAnimate, bool offsetForStartNode = false,
        Action? onFinishAction = null)
    {
        if (!mIsReady)
        {
            // Only the latest early request is kept. It replaces an earlier one together with that
            // one's finish action.
            mOnReadyAction = () => CenterOnNode(inNode, inAnimate, offsetForStartNode, onFinishAction);
            return;
        }
        mOnFinishAction = onFinishAction;
        // The sizes and positions read below depend on an up-to-date layout.
        contentRect.Rect.UpdateLayout();
        var view = scrollTransform.Rect.Size;
        // The distance the content can scroll on each axis, at least 1 so that the divisions below
        // work when the content is no larger than the view. Content 2000 wide in a view of 800
        // gives 1200.
        var range = Vector2.Max(contentRect.Rect.Size - view, Vector2.One);

        // Both positions are in the units of the map's content, with y pointing up.
        var target = contentRect.Rect.ToLocal(centeringTarget.Rect.Middle);
        var position = contentRect.Rect.ToLocal(inNode.Rect.Middle);
        var offset = new Vector2(target.X - position.X, position.Y - target.Y);
        // Measured in content units along the straight line: an offset of 300 by 200 is about 361
        // long, which exceeds the default of 350 and zooms.
        mUseZoom = offset.Length() > zoomDistance;
        // Being zoomed out takes precedence over the start node. The result is a share of the
        // scroll range, not a distance.
        var up = isZoomedOut ? yOffsetWhenZoomedOut : offsetForStartNode ? yOffsetStartNode : yOffset;
        var x = scrollRect.NormalizedX;
        var y = scrollRect.NormalizedY;
        // For a node 300 to the right of the target and a range of 1200, offset.X is -300, so x
        // goes from .2 to .45.
        var targetX = x - offset.X / range.X;
        var targetY = y - offset.Y / range.Y;
        if (inAnimate)
        {
            mXposition.SetValue(x, targetX, AnimatedFloat.Animation.Animate, 0, lerpToPositionDuration,
                EasingUtility.Easing.OutSin);
            mYposition.SetValue(y, targetY + up, AnimatedFloat.Animation.Animate, 0, lerpToPositionDuration,
                EasingUtility.Easing.OutSin);
            return;
        }
        if (y == targetY || x == targetX) return;
        mXposition.SetValueNoAnimation(targetX);
        mYposition.SetValueNoAnimation(targetY + up);
        // OnFrame applies the position and clears this flag.
        mSetPositionInstant = true;
    }

    protected override void OnFrame()
    {
        // The map ignores touches while it moves.
        canvasGroup.CatchesTouches = !mHasInput && !IsAnimating;
        mXposition.Update();
        mYposition.Update();
        // True in the one frame after a move ends. The exact end position and the normal scale are
        // set before the callback, and the action has already left its field, so the callback can
        // request another move with its own action.
        if (mWasAnimating && !IsAnimating)
        {
            (var onFinished, mOnFinishAction) = (mOnFinishAction, null);
            scrollRect.NormalizedPosition = new(mXposition.value, mYposition.value);
            contentRect.Rect.Scale = new(mCurrentZoomLevel.X, mCurrentZoomLevel.Y);
            onFinished?.Invoke();
        }
        mWasAnimating = IsAnimating;
        scrollRect.HasInertia = !IsAnimating;
        if (IsAnimating)
        {
            // Otherwise the scroll view's remaining speed would work against the animated
            // position.
            scrollRect.StopMovement();
            scrollRect.NormalizedPosition = new(mXposition.value, mYposition.value);
            if (mUseZoom && !isZoomedOut)
                UpdateZoomDuringMove(Math.Max(GetProgress(mXposition), GetProgress(mYposition)));
        }
        if (mSetPositionInstant) scrollRect.NormalizedPosition = new(mXposition.value, mYposition.value);
        mSetPositionInstant = false;
        if (mIsReady) canvasGroup.Alpha = Math.Min(1, canvasGroup.Alpha + Clock.CappedDelta * 4);

        // NaN would pass through Clamp and Max and end up in the scale, so it counts as no
        // progress.
        static float GetProgress(AnimatedFloat of) => float.IsNaN(of.value01) ? 0 : Math.Clamp(of.value01, 0, 1);
    }

    /// <summary>Zooms out on the first half of the way, and in again on the second.</summary>
    private void UpdateZoomDuringMove(float progress)
    {
        var back = progress < .5f
            ? EasingUtility.OutSin(0, 1, progress * 2)
            : 1 - EasingUtility.InSin(0, 1, (progress - .5f) * 2);
        // With the default values, the scale goes from 1 to .8 at the midpoint and back to 1.
        var zoom = mCurrentZoomLevel - zoomWhenFocusingOffset * Math.Clamp(back, 0, 1);
        contentRect.Rect.Scale = new(zoom.X, zoom.Y);
    }
}
