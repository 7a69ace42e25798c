using System.Numerics;

/// <summary>Scrolls smoothly to one of the elements in a scroll view, which can still be dragged freely.</summary>
public class UIStagedScroll : Component
{
    public static float mAnimTime = .8f;

    public ScrollView scrollRect = null!;
    private float mDefaultElatsticity, mTimer = float.MaxValue;
    private Vector2 mTargetPosition, mInitialPosition;

    /// <summary>Whether the view scrolls to the right instead of down.</summary>
    protected virtual bool IsHorizontal => false;

    public bool IsAnimating => mTimer < mAnimTime;

    protected override void OnCreate()
    {
        scrollRect ??= Get<ScrollView>() ?? Node.GetFirstBelow<ScrollView>()!;
        mDefaultElatsticity = scrollRect.SpringBackSeconds;
    }

    public virtual void SetScrollRect(ScrollView scroll)
    {
        scrollRect = scroll;
        mDefaultElatsticity = scroll.SpringBackSeconds;
    }

    public virtual void Reset()
    {
        // Ends a movement that was still going on when the page was left. Otherwise it would continue now.
        mTimer = float.MaxValue;
        scrollRect.SpringBackSeconds = mDefaultElatsticity;
        scrollRect.NormalizedPosition = IsHorizontal ? new(0, scrollRect.NormalizedY) : new(scrollRect.NormalizedX, 1);
        scrollRect.StopMovement();
    }

    public virtual void SetTarget(Node target)
    {
        mTargetPosition = ComputeTargetOffset(target);
        mInitialPosition = scrollRect.Offset;
        mTimer = 0;
        scrollRect.SpringBackSeconds = 0;
        scrollRect.StopMovement();
    }

    /// <summary>
    /// Returns the scroll offset at which the target is at the start of the view, limited by the end of the content.
    /// </summary>
    private Vector2 ComputeTargetOffset(Node target)
    {
        scrollRect.Node.Rect.UpdateLayout();
        var offset = Vector2.Zero;
        for (var node = target; node != null && node != scrollRect.Content; node = node.Parent)
            offset += new Vector2(node.Rect.AreaInParent.Left, node.Rect.AreaInParent.Top);
        offset = Vector2.Clamp(offset, Vector2.Zero, scrollRect.Range);
        var now = scrollRect.Offset;
        return IsHorizontal ? new(offset.X, now.Y) : new(now.X, offset.Y);
    }

    public float GetTargetPosition(Node target) =>
        IsHorizontal ? ComputeTargetOffset(target).X : ComputeTargetOffset(target).Y;

    public float GetTargetYPosition(Node target) => GetTargetPosition(target);

    public bool WillScrollDownToTarget(Node target) =>
        GetTargetPosition(target) - (IsHorizontal ? scrollRect.Offset.X : scrollRect.Offset.Y) > 1;

    protected override void OnFrame()
    {
        if (!IsAnimating) return;
        mTimer += Clock.RealDelta;
        var progress = Ease.InOutCubic(mAnimTime <= 0 ? 1 : Math.Clamp(mTimer / mAnimTime, 0, 1));
        var now = scrollRect.Offset;
        var to = Vector2.Lerp(mInitialPosition, mTargetPosition, progress);
        scrollRect.Offset = IsHorizontal ? new(to.X, now.Y) : new(now.X, to.Y);
        if (!IsAnimating) scrollRect.SpringBackSeconds = mDefaultElatsticity;
    }
}

public class UIStagedScrollHorizontal : UIStagedScroll
{
    protected override bool IsHorizontal => true;

    public float GetTargetXPosition(Node target) => GetTargetPosition(target);
}

/// <summary>
/// Snaps to the element that the player has dragged into view, and reports the index of that element.
/// </summary>
public class UISnappingStagedScroll : UIStagedScroll
{
    public delegate void OnSetTargetEvent(int index);

    public Node[] objects = [];
    public float mScreenTopMultiplier = .2f;
    private int mCurrentIndex;
    private OnSetTargetEvent? mOnSetTargetEvent;
    private bool mWasDragging;

    public override void Reset()
    {
        base.Reset();
        mCurrentIndex = 0;
    }

    public void SetTarget(int index)
    {
        mCurrentIndex = index;
        SetTarget(objects[index]);
        mOnSetTargetEvent?.Invoke(index);
    }

    public void OnButton(int index) => SetTarget(index);
    public void SetCallback(OnSetTargetEvent callback) => mOnSetTargetEvent = callback;
    public void ClearCallback() => mOnSetTargetEvent = null;

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mWasDragging && !scrollRect.IsDragging) OnEndDrag();
        mWasDragging = scrollRect.IsDragging;
    }

    public void OnEndDrag()
    {
        float height = World.Current.Height;
        var screenEdgeMargin = mScreenTopMultiplier * height;
        bool IsInMiddleOfScreen(float y) => y > screenEdgeMargin && y < height - screenEdgeMargin;
        var candidate = -1;
        for (var i = 0; i < objects.Length; i++)
        {
            if (i == mCurrentIndex) continue;
            var (bottom, top) = GetBottomAndTopEdges(objects[i]);
            if (IsInMiddleOfScreen(top) || IsInMiddleOfScreen(bottom)) candidate = i;
        }
        if (candidate >= 0)
        {
            SetTarget(candidate);
            return;
        }
        var (currentBottom, currentTop) = GetBottomAndTopEdges(objects[mCurrentIndex]);
        if (currentBottom > 1 || currentTop < height) SetTarget(objects[mCurrentIndex]);
    }

    private static (float Foot, float Top) GetBottomAndTopEdges(Node node)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        node.Rect.GetCorners(corners);
        return (corners[0].Y, corners[1].Y);
    }
}

/// <summary>
/// A scroll view with section tabs. Tabs that scroll out of the view are shown in a bar above or below it.
/// </summary>
public class UIStagedScrollCascading : UIStagedScroll
{
    public Node topBarTabsParent = null!, bottomBarTabsParent = null!;
    private CanvasGroup[] mShuntedTabs = [], mTopTabs = [], mBottomTabs = [];

    /// <summary>
    /// Sets the section tabs. Also creates copies of them in the bars above and
    /// below the view. A copy is shown while its tab is scrolled out of the view.
    /// </summary>
    /// <param name="copy">Creates a copy of the tab with the given index, as a child of the given bar.</param>
    public void ShuntData(CanvasGroup[] tabs, Func<int, Node, CanvasGroup> copy)
    {
        mShuntedTabs = tabs;
        mTopTabs = [.. tabs.Select((_, i) => copy(i, topBarTabsParent))];
        mBottomTabs = [.. tabs.Select((_, i) => copy(i, bottomBarTabsParent))];
    }

    protected override void OnLateFrame()
    {
        if (mShuntedTabs.Length == 0)
        {
            Log.WarningOnce("Cascading scroll has no tab data! Did you forget to call ShuntData() on awake?");
            return;
        }
        for (var i = 0; i < mShuntedTabs.Length; i++)
        {
            var y = mShuntedTabs[i].Node.Rect.ScreenPosition.Y;
            var isAboveView = y > mTopTabs[i].Node.Rect.ScreenPosition.Y;
            var isBelowView = y < mBottomTabs[i].Node.Rect.ScreenPosition.Y;
            Set(mShuntedTabs[i], !isAboveView && !isBelowView);
            Set(mTopTabs[i], isAboveView);
            Set(mBottomTabs[i], isBelowView);
        }

        static void Set(CanvasGroup group, bool on)
        {
            group.Alpha = on ? 1 : 0;
            group.Interactable = group.CatchesTouches = on;
        }
    }
}
