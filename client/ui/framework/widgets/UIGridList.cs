/// <summary>
/// A pool of nodes made from one template. Nodes that aren't needed any more are returned to it and used again.
/// </summary>
public sealed class InstancePool
{
    private readonly ComponentFactory<UIElement> mTemplate;
    private readonly List<Node> mUnusedInstanceList = [], mUsedInstanceList = [];
    private readonly Node mUnusedInstancesContainer;
    /// <summary>
    /// True if the caller gave the container. Nodes then stay in it whether used or not, and are
    /// just switched on and off.
    /// </summary>
    private readonly bool mLocalPool;
    /// <summary>
    /// The initial count plus the instances that GetInstance had to add. Destroying or forgetting
    /// nodes doesn't lower it, unlike totalCount.
    /// </summary>
    private int mPoolSize;

    public InstancePool(ComponentFactory<UIElement> template, int initialInstanceCount, Node? container = null)
    {
        mTemplate = template;
        mPoolSize = initialInstanceCount;
        mLocalPool = container != null;
        mUnusedInstancesContainer = container ?? new Node("Pool");
        for (var i = 0; i < initialInstanceCount; i++)
        {
            var instance = CreateInstance();
            // Starts lists nested in the row by hand while the row is still inactive, so that
            // their own pools exist before the row is handed out and filled.
            foreach (var list in instance.GetAllBelow<UIGridList>()) list.OnStart();
        }
    }

    public Node instanceContainer => mUnusedInstancesContainer;
    public int totalCount => mUsedInstanceList.Count + mUnusedInstanceList.Count;
    public int size => mPoolSize;

    private Node CreateInstance()
    {
        var instance = mTemplate.Create(mUnusedInstancesContainer, active: false).Node;
        mUnusedInstanceList.Add(instance);
        return instance;
    }

    /// <summary>
    /// The template must have a T on its top node; the result isn't checked for null.
    /// </summary>
    public T GetInstance<T>() where T : class => GetInstance().Get<T>()!;

    /// <summary>Returns an unused instance from the pool. If there is none, creates one.</summary>
    public Node GetInstance()
    {
        if (mUnusedInstanceList.Count == 0)
        {
            CreateInstance();
            mPoolSize++;
        }
        // Takes the last node, so the one returned most recently is used first and no other
        // entries have to shift.
        var instance = mUnusedInstanceList[^1];
        mUnusedInstanceList.RemoveAt(mUnusedInstanceList.Count - 1);
        mUsedInstanceList.Add(instance);
        instance.SetActive(true);
        // A pool with its own container releases the node from it, and the caller has to place it.
        // UIGridList does so with MoveTo(grid).
        if (!mLocalPool) instance.MoveTo(null);
        return instance;
    }

    public void ReturnInstance(Node obj)
    {
        // Ignores nodes that don't come from this pool.
        if (!mUsedInstanceList.Remove(obj)) return;
        obj.SetActive(false);
        mUnusedInstanceList.Add(obj);
        if (!mLocalPool) obj.MoveTo(mUnusedInstancesContainer);
    }

    /// <summary>
    /// Destroys used nodes too, so callers must not keep any. The container goes with them, even if
    /// the caller gave it, as UIGridList does with its grid.
    /// </summary>
    public void Destroy()
    {
        foreach (var instance in mUnusedInstanceList.Concat(mUsedInstanceList)) instance.Destroy();
        mUnusedInstancesContainer.Destroy();
        ResetPool();
    }

    public void DestroyUnusedInstances()
    {
        foreach (var instance in mUnusedInstanceList) instance.Destroy();
        mUnusedInstanceList.Clear();
    }

    /// <summary>
    /// Forgets the nodes without destroying them. Whoever holds them is responsible for them from
    /// then on, and ReturnInstance ignores them.
    /// </summary>
    public void ResetPool()
    {
        mUnusedInstanceList.Clear();
        mUsedInstanceList.Clear();
    }
}

/// <summary>
/// A list whose rows are made from a template and reused. To fill it, hide all rows, then get the row of each index
/// and set it up. It never shrinks by itself. For hundreds of rows, use <see cref="UIListView{TItem, TRow}"/>.
/// </summary>
public class UIGridList : UIWidget
{
    public enum Animation { Animate, DontAnimate }

    public enum SortOrder { OldestToNewest, NewestToOldest }

    [IntentionallyNull("Given by the screen that uses the list.")]
    public ComponentFactory<UIElement>? itemTemplate;
    public Node grid;
    [IntentionallyNull("Only lists that scroll have one.")]
    public Scrollbar? scrollbar;
    public Animation shouldAnimate = Animation.DontAnimate;
    public float animationInterval = 1 / 30f;
    public bool useInstancePool;
    public int instancePoolSize;

    /// <summary>
    /// The rows in index order. An entry can be null or a node that was destroyed elsewhere, which
    /// is why the accessors check Exists.
    /// </summary>
    private readonly List<Node?> mItemList = [];
    private InstancePool? mInstancePool;
    private float mAnimateTimer;
    /// <summary>
    /// Requests that OnFrame handles later, so that many changes within one frame cause a single
    /// update. mAnimateFlag means that hidden rows are being revealed.
    /// </summary>
    private bool mUpdateFlag, mAnimateFlag, mUpdateScrollbar;

    protected override void Layout(UIBuilder ui) => grid = ui.Node;

    /// <summary>
    /// Creates the pool of rows. Called before the <c>OnStart</c> of other widgets, so that they can fill the list.
    /// </summary>
    public new virtual void OnStart()
    {
        scrollbar ??= Node.GetFirstBelow<Scrollbar>();
        CreateInstancePool();
    }

    /// <summary>
    /// Does nothing without a template or if there is a pool already, so it can be called again
    /// once the template is set.
    /// </summary>
    public void CreateInstancePool()
    {
        // Passing the grid makes the pool a local one: unused rows wait in the grid, inactive.
        if (useInstancePool && mInstancePool == null && itemTemplate != null)
            mInstancePool = new(itemTemplate, instancePoolSize, grid);
    }

    public override void OnUnload()
    {
        mInstancePool?.Destroy();
        mInstancePool = null;
    }

    public int itemCount => mItemList.Count;
    /// <summary>
    /// False until the pool has been created, even if useInstancePool is set. Rows are then made
    /// from the template and destroyed instead of reused.
    /// </summary>
    public bool useInstancePoolCheck => useInstancePool && mInstancePool != null;
    public List<Node?> GetItemObjectList() => mItemList;

    public T CreateListItem<T>() where T : class
    {
        // Without a pool the row is created inactive, and it is switched on below when it is
        // already in the list and in the grid.
        var item = useInstancePoolCheck ? mInstancePool!.GetInstance() : itemTemplate!.Create(grid, active: false).Node;
        mItemList.Add(item);
        item.MoveTo(grid);
        mUpdateFlag = true;
        item.SetActive(true);
        return item.Get<T>()!;
    }

    public Node? GetItem(int index) => mItemList[index];
    /// <summary>
    /// Returns null for a row that was destroyed elsewhere. An index outside the list throws.
    /// </summary>
    public T? GetItem<T>(int index) where T : class => mItemList[index] is { Exists: true } item ? item.Get<T>() : null;

    /// <summary>
    /// Shows the row with this index, and returns its component. If there are fewer rows, adds one at the end.
    /// </summary>
    public T? GetOrCreateItem<T>(int index) where T : class
    {
        // Adds one row however large the index is: with 3 rows, asking for index 7 returns the new
        // row 3. Ask for the indexes in ascending order, without gaps.
        if (index >= mItemList.Count) return CreateListItem<T>();
        // A destroyed row keeps its index and gives null; no replacement is made.
        if (mItemList[index] is not { Exists: true } item) return null;
        item.SetActive(true);
        return item.Get<T>();
    }

    /// <summary>
    /// Adds a node that the caller has made and placed; it isn't moved to the grid or switched on
    /// here.
    /// </summary>
    public void AddListItem(Node obj)
    {
        mItemList.Add(obj);
        mUpdateFlag = true;
    }

    public void SortList(SortOrder order)
    {
        if (order is not (SortOrder.OldestToNewest or SortOrder.NewestToOldest)) return;
        // Moves the nodes one after another, in list order or from the end: with 3 rows,
        // NewestToOldest handles 2, 1, 0. The list itself isn't reordered, so the indexes stay
        // valid.
        for (var i = 0; i < mItemList.Count; i++)
            mItemList[order == SortOrder.OldestToNewest ? i : ^(i + 1)]?.MoveToFront();
    }

    public void HideListItems() => GameUtility.SetActive(mItemList, false);
    public void ShowListItems() => GameUtility.SetActive(mItemList, true);

    /// <summary>
    /// The rows after it move down by one index, so when removing several by index, start from the
    /// highest.
    /// </summary>
    public void DestroyListItem(int index)
    {
        if (index >= mItemList.Count || mItemList[index] is not { } item) return;
        mItemList.RemoveAt(index);
        ReturnToPoolOrDestroy(item);
        mUpdateFlag = true;
    }

    public void DestroyListItem(Node? obj)
    {
        if (obj != null && mItemList.IndexOf(obj) is >= 0 and var index) DestroyListItem(index);
    }

    public void DestroyListItems()
    {
        foreach (var item in mItemList) ReturnToPoolOrDestroy(item);
        ClearListItems();
    }

    /// <summary>
    /// Forgets the rows but neither destroys them nor gives them back to the pool. Use
    /// DestroyListItems to do both.
    /// </summary>
    public void ClearListItems()
    {
        mItemList.Clear();
        mUpdateFlag = true;
    }

    private void ReturnToPoolOrDestroy(Node? item)
    {
        if (item == null) return;
        if (useInstancePoolCheck)
            mInstancePool!.ReturnInstance(item);
        else
            item.Destroy();
    }

    public void Refresh() => mUpdateFlag = true;
    public void ResetScrollbar() => mUpdateScrollbar = true;

    /// <summary>
    /// Drops the pool but leaves its nodes alone. After this, useInstancePoolCheck is false until
    /// CreateInstancePool makes a new pool.
    /// </summary>
    public void ResetInstancePool()
    {
        mInstancePool?.ResetPool();
        mInstancePool = null;
    }

    protected override void OnFrame()
    {
        // Any change to the rows restarts the reveal from the first row. With DontAnimate the
        // request stays pending, so switching to Animate later starts it.
        if (mUpdateFlag && shouldAnimate == Animation.Animate)
        {
            mUpdateFlag = false;
            mAnimateFlag = true;
            HideListItems();
        }
        if (mUpdateScrollbar)
        {
            mUpdateScrollbar = false;
            // The layout must be current before the scrollbar is set, because rows added in this
            // frame change the height of the content.
            Node.Rect.UpdateLayout();
            if (scrollbar != null) scrollbar.Value = 1;
        }
        if (!mAnimateFlag) return;
        mAnimateTimer += Clock.CappedDelta;
        // Shows the first row that is still hidden, at most one per frame and interval. With the
        // default of 1/30 second, 15 rows take about half a second.
        if (mAnimateTimer < animationInterval || mItemList.Find(item => item is { IsSelfActive: false }) is not
            { } next)
            return;
        next.SetActive(true);
        mAnimateTimer = 0;
    }

    /// <summary>
    /// Forgets the pool and leaves its nodes as they are, whereas OnUnload destroys them.
    /// </summary>
    protected override void OnRemove()
    {
        if (useInstancePoolCheck) ResetInstancePool();
    }
}

/// <summary>
/// A long list with only a few rows, which show other items while the player scrolls.
/// <see cref="firstActivatedIndex"/> is the index of the item that the first row shows.
/// </summary>
public class UILoadList : UIGridList
{
    public Action? OnScrollRect;
    public ScrollView scrollRect;
    /// <summary>
    /// Given to each row and used to size the spacers, so all rows must have this height. Set it
    /// before OnStart.
    /// </summary>
    public float elementHeight = 48;
    /// <summary>
    /// mRows holds the fixed set of row nodes. mActivatedItemList holds those that show an item,
    /// from top to bottom.
    /// </summary>
    private readonly List<Node> mRows = [], mActivatedItemList = [];
    /// <summary>
    /// Empty elements above and below the rows. They take up the height of the items that have no
    /// row, so that the content is as tall as the full list.
    /// </summary>
    private LayoutElement mTopElement = null!, mBotElement = null!;
    /// <summary>
    /// The index of -1 can't result from SetSize, so the first call reports a change and the rows
    /// get filled.
    /// </summary>
    private int mCurrentListSize = 1, mLastListSize, mCurrentActivatedIndex = -1, mLastActivatedIndex = -1;

    protected override void Layout(UIBuilder ui)
    {
        ui.ScrollableColumn(out scrollRect, _ => { }, 0).Fill();
        grid = scrollRect.Content;
    }

    /// <summary>
    /// Replaces the start of the base class: no pool is made, and the rows don't enter its list, so
    /// itemCount stays 0 unless items are added separately. The template must be set by now.
    /// </summary>
    public override void OnStart()
    {
        LayoutElement AddSpacer(string name)
        {
            var element = new Node(name, grid).Add<LayoutElement>();
            element.PreferredHeight = 0;
            return element;
        }

        // The order of creation matters: the spacer above, then the rows, then the spacer below.
        mTopElement = AddSpacer("Above");
        for (var i = 0; i < instancePoolSize; i++)
        {
            var row = itemTemplate!.Create(grid).Node;
            row.Rect.Height = elementHeight;
            mRows.Add(row);
        }
        mBotElement = AddSpacer("Below");
        scrollRect.Changed.Add(_ => OnScrollRect?.Invoke());
    }

    /// <summary>
    /// A new array for each call. Entry i must show the item firstActivatedIndex + i.
    /// </summary>
    public Node[] activatedItems => [.. mActivatedItemList];
    public int firstActivatedIndex => mCurrentActivatedIndex;

    /// <returns>Whether the rows now show other items than before.</returns>
    public bool SetSize(int listSize, bool force)
    {
        mLastListSize = mCurrentListSize;
        mCurrentListSize = listSize;
        mLastActivatedIndex = mCurrentActivatedIndex;
        // Centres the rows on the scroll position. With 100 items and 10 rows, halfway down gives
        // 50 - 5 = 45. At the top it gives -5 and at the bottom 95, which the clamp turns into 0
        // and 90.
        var index = (int)MathF.Round((1 - scrollRect.NormalizedY) * listSize - .5f * mRows.Count,
            MidpointRounding.ToEven);
        // The inner maximum is needed for lists shorter than the rows: Math.Clamp throws if its
        // upper limit is below the lower one.
        mCurrentActivatedIndex = Math.Clamp(index, 0, Math.Max(0, listSize - mRows.Count));
        // For index 45 of 100 items with 10 rows of 48, both spacers are 45 * 48 = 2160 high. With
        // the rows' 480 that makes 4800, the same at any scroll position.
        mTopElement.PreferredHeight = elementHeight * mCurrentActivatedIndex;
        mBotElement.PreferredHeight = elementHeight * Math.Max(listSize - mCurrentActivatedIndex - mRows.Count, 0);
        var shouldRefreshRows = force || mLastListSize != listSize || mLastActivatedIndex != mCurrentActivatedIndex;
        if (shouldRefreshRows)
        {
            mActivatedItemList.Clear();
            for (var i = 0; i < mRows.Count; i++)
            {
                // If there are fewer items than rows, the surplus rows are hidden and left out of
                // activatedItems.
                mRows[i].SetActive(i < listSize);
                if (i < listSize) mActivatedItemList.Add(mRows[i]);
            }
        }
        grid.Rect.UpdateLayout();
        return shouldRefreshRows;
    }

    public override void OnUnload()
    {
        OnScrollRect = null;
        base.OnUnload();
    }
}

/// <summary>Hides the children of a rectangle while it is off screen.</summary>
public sealed class UIRectCuller : Component
{
    public enum CullingModes { ZeroAlpha, Deactivate }

    public CullingModes cullMode;
    /// <summary>
    /// Taken off every side of the rectangle, so an element that reaches into the screen by less
    /// than this counts as hidden.
    /// </summary>
    public float errorMargin = .1f;
    public Action<Node, bool>? onCull;
    /// <summary>
    /// Which children were active when the element was last hidden, by their position. Used in
    /// Deactivate mode.
    /// </summary>
    private bool[] mDefaultActiveState = [];
    public bool previousVisibility { get; private set; } = true;

    protected override void OnFrame()
    {
        Span<System.Numerics.Vector2> corners = stackalloc System.Numerics.Vector2[4];
        Node.Rect.GetCorners(corners);
        var left = corners[0].X + errorMargin;
        var bottom = corners[0].Y + errorMargin;
        var right = corners[2].X - errorMargin;
        var top = corners[2].Y - errorMargin;
        // True if the reduced rectangle overlaps the screen on both axes, so an element that is
        // partly visible isn't culled.
        var visible = left <= World.Current.Width && bottom <= World.Current.Height && right >= 0 && top >= 0;
        // The rest runs just when visibility changes. It starts as true, so an element that begins
        // on screen causes no call of onCull.
        if (visible == previousVisibility) return;
        previousVisibility = visible;
        onCull?.Invoke(Node, visible);
        if (cullMode == CullingModes.ZeroAlpha)
        {
            // Showing sets the opacity to 1, whatever it was before hiding.
            foreach (var child in Node.Children) child.Rect.Opacity = visible ? 1 : 0;
            return;
        }
        // Must be saved before the loop switches the children off. A child added while hidden lies
        // beyond the end of the array and is shown: with [true, false] saved and a third child
        // added, the first and third become active.
        if (!visible) mDefaultActiveState = [.. Node.Children.Select(child => child.IsSelfActive)];
        for (var i = 0; i < Node.Children.Count; i++)
            Node.Children[i].SetActive(visible && (i >= mDefaultActiveState.Length || mDefaultActiveState[i]));
    }
}

/// <summary>
/// A long list that only has as many rows as can be seen. Each kind of
/// row has a subclass, whose <c>Show</c> method fills a row with an item.
/// </summary>
public abstract class UIListView<TItem, TRow> : UIWidget where TRow : UIElement, new()
{
    public ScrollView scrollView;
    /// <summary>
    /// Created by Layout, so Data, VisibleRows and SetItems can't be used before it.
    /// </summary>
    private RecyclingList<TItem, TRow> mList = null!;

    public IReadOnlyList<TItem> Data => mList.Items;

    /// <summary>The visible rows, by the index of their item.</summary>
    public IReadOnlyDictionary<int, TRow> VisibleRows => mList.Rows;

    /// <summary>
    /// Read once in Layout, like Spacing and ColumnCount, so later changes to what an override
    /// returns have no effect.
    /// </summary>
    protected virtual float RowHeight => 66;
    protected virtual float Spacing => Theme.Gap;
    protected virtual int ColumnCount => 1;

    protected abstract void Show(TRow row, TItem item, int index);

    protected override void Layout(UIBuilder ui)
    {
        ui.ScrollableArea(out scrollView).Fill();
        mList = new(scrollView, new(UIBuilder.Make<TRow>), RowHeight, Show, Spacing, ColumnCount);
    }

    /// <summary>Sets or updates the items. The list keeps its scroll position.</summary>
    public void SetItems(IEnumerable<TItem> items) => mList.SetItems(items);

    public void RefreshItems() => mList.RefreshItems();
    public void ScrollToTop() => scrollView.NormalizedY = 1;
    /// <summary>
    /// Returning to the screen starts the list at the top again. An override that doesn't call this
    /// one keeps the position.
    /// </summary>
    public override void OnScreenEnter() => ScrollToTop();

    /// <summary>
    /// An override must call this one, because nothing else in this class updates the list from
    /// frame to frame.
    /// </summary>
    protected override void OnLateFrame() => mList.Update();
}
