/*
 * Measures and places child nodes in rows, columns and grids. A changed setting marks the canvases
 * and the chain of enclosing groups through Rect.MarkLayoutGroupsChanged. FitToContent then writes
 * content sizes into a group's own Rect, and ArrangeChildren hands areas to the children through
 * SetAreaFromLayoutGroup. FitToContent has to come first, because ArrangeChildren clears the flag
 * that both of them test. Measuring is recursive: GetWidth and GetHeight ask a child's own group
 * for its preferred size. Widths are settled before heights, since a height may depend on the
 * width.
 */
using System.Numerics;

namespace Engine;

/// <summary>The size that a node asks its layout group for. Negative sizes mean "as large as the content".</summary>
public sealed class LayoutElement : Component
{
    /// <summary>
    /// The defaults restrict nothing: -1 asks for the content's size and an infinite maximum never
    /// caps a width. A minimum of 0 also keeps the child out of the shrinking that DistributeSpace
    /// applies when no child is flexible.
    /// </summary>
    private float _width = -1,
        _height = -1,
        _minWidth,
        _minHeight,
        _maxWidth = float.PositiveInfinity,
        _flexibleWidth,
        _flexibleHeight;
    private bool _shouldIgnoreLayout;

    public float PreferredWidth { get => _width; set => Set(ref _width, value); }
    public float PreferredHeight { get => _height; set => Set(ref _height, value); }
    public float MinWidth { get => _minWidth; set => Set(ref _minWidth, value); }
    public float MinHeight { get => _minHeight; set => Set(ref _minHeight, value); }

    /// <summary>The width that the node doesn't exceed in a column, even if the column is wider.</summary>
    public float MaxWidth { get => _maxWidth; set => Set(ref _maxWidth, value); }

    /// <summary>
    /// The node's share of the space that is left over (or missing)
    /// in the group, relative to the shares of the other children.
    /// </summary>
    public float FlexibleWidth { get => _flexibleWidth; set => Set(ref _flexibleWidth, value); }
    /// <summary>
    /// Counts only in a column, as FlexibleWidth counts only in a row, because DistributeSpace
    /// reads the share along the group's main axis.
    /// </summary>
    public float FlexibleHeight { get => _flexibleHeight; set => Set(ref _flexibleHeight, value); }

    /// <summary>Whether the layout group ignores this node, so that its own anchors place it.</summary>
    public bool ShouldIgnoreLayout { get => _shouldIgnoreLayout; set => Set(ref _shouldIgnoreLayout, value); }

    /// <summary>
    /// Marks the groups from the parent upwards, because this element changes what they measure.
    /// The node's own group notices a new size by itself in ArrangeChildren. Without a node, the
    /// value is only stored.
    /// </summary>
    private void Set<T>(ref T field, T value) where T : IEquatable<T>
    {
        if (field.Equals(value)) return;
        field = value;
        if (Node == null) return;
        World.Current.Canvases.MarkLayoutChanged();
        Rect.MarkLayoutGroupsChanged(Node.Parent);
    }
}

/// <summary>A component with a preferred size, such as a label.</summary>
public interface IHasPreferredSize
{
    float PreferredWidth { get; }
    /// <summary>
    /// The layout passes the width that the component is going to get, so that the height can allow
    /// for wrapped lines.
    /// </summary>
    float GetPreferredHeight(float width);
}

public enum Align { Start, Centre, End }

/// <summary>
/// Places the children of its node. Inactive children and those that ignore the layout take no space.
/// </summary>
public abstract class LayoutGroup : Component
{
    /// <summary>
    /// NaN equals no size, so the comparison in ArrangeChildren can't match before the first
    /// arrangement.
    /// </summary>
    private Vector2 _lastSize = new(float.NaN);
    /// <summary>
    /// A working list of the children that take part, in the order of the node's children. Collect
    /// refills it before each measurement or arrangement, so it holds nothing worth keeping in
    /// between. Nested groups have lists of their own, so measuring a child doesn't disturb this
    /// one.
    /// </summary>
    private protected readonly List<Node> Items = [];

    internal bool NeedsArranging = true;

    public float PaddingLeft { get; set => Set(ref field, value); }
    public float PaddingTop { get; set => Set(ref field, value); }
    public float PaddingRight { get; set => Set(ref field, value); }
    public float PaddingBottom { get; set => Set(ref field, value); }

    /// <summary>Sets the padding on all four sides.</summary>
    public float Padding { set => PaddingLeft = PaddingTop = PaddingRight = PaddingBottom = value; }

    public float Spacing { get; set => Set(ref field, value); }

    /// <summary>How the children are aligned along the group if there is space left.</summary>
    public Align MainAxisAlignment { get; set => Set(ref field, value); }

    /// <summary>Whether the group is as wide as its content.</summary>
    public bool ShouldFitContentWidth { get; set => Set(ref field, value); }
    public bool ShouldFitContentHeight { get; set => Set(ref field, value); }

    /// <summary>
    /// Sets the flag even without a node, so that settings made before the group is attached still
    /// count. The comparer treats NaN as equal to NaN, so setting RowSpacing to NaN again changes
    /// nothing.
    /// </summary>
    private protected void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        NeedsArranging = true;
        if (Node == null) return;
        World.Current.Canvases.MarkLayoutChanged();
        Rect.MarkLayoutGroupsChanged(Node.Parent);
    }

    protected internal override void OnDeactivate()
    {
        // Only a disabled group gives its children back to their anchors. If the component is
        // still enabled, they keep their areas.
        if (Enabled) return;
        foreach (var child in Node.ChildList) child.Rect.LeaveGroup();
        // The children have lost their areas, so the group has to place them again once it is
        // enabled, even at an unchanged size.
        NeedsArranging = true;
    }

    internal void ArrangeChildren(Vector2 size)
    {
        if (!NeedsArranging && _lastSize == size) return;
        // Cleared before the work starts, so that a change flagged during the arrangement isn't
        // lost.
        NeedsArranging = false;
        _lastSize = size;
        Collect();
        Arrange(size);
    }

    /// <summary>
    /// Stores the content's size in the Rect, whose ComputeSize prefers it to the anchors. NaN for
    /// an axis leaves that axis to the anchors.
    /// </summary>
    internal void FitToContent(Rect rect, Vector2 parent)
    {
        if (!ShouldFitContentWidth && !ShouldFitContentHeight) return;
        if (!NeedsArranging && !float.IsNaN(ShouldFitContentWidth ? rect.ContentWidth : rect.ContentHeight)
            && _lastParentSize == parent)
            return;
        _lastParentSize = parent;
        var width = ShouldFitContentWidth ? GetPreferredWidth() : float.NaN;
        // Equals, unlike ==, finds two NaNs equal. With ==, an axis that isn't fitted would mark
        // the layout as changed on each pass.
        if (!rect.ContentWidth.Equals(width))
        {
            rect.ContentWidth = width;
            World.Current.Canvases.MarkLayoutChanged();
        }
        // Needs the new ContentWidth from above, because ComputeSize reads it to find the width at
        // which the content is measured.
        var height = ShouldFitContentHeight ? GetPreferredHeight(rect.ComputeSize(parent).X) : float.NaN;
        if (rect.ContentHeight.Equals(height)) return;
        rect.ContentHeight = height;
        World.Current.Canvases.MarkLayoutChanged();
    }

    /// <summary>
    /// Starts at zero, but the NaN test in FitToContent still forces the first measurement.
    /// </summary>
    private Vector2 _lastParentSize;

    private void Collect()
    {
        Items.Clear();
        foreach (var child in Node.ChildList)
        {
            if (!child.IsSelfActive) continue;
            // A child that ignores the layout may still hold an area from an earlier arrangement.
            // It has to drop that before its anchors apply again.
            if (child.Element is { ShouldIgnoreLayout: true, Enabled: true })
                child.Rect.LeaveGroup();
            else
                Items.Add(child);
        }
    }

    /// <summary>
    /// Collects again because an outer group may ask for this size before this group has arranged
    /// its children.
    /// </summary>
    internal float GetPreferredWidth()
    {
        Collect();
        return MeasureWidth() + PaddingLeft + PaddingRight;
    }

    /// <summary>
    /// Takes the outer width. With a width of 200 and a padding of 10 on all sides, the content is
    /// measured at 180, and 20 is added to its height.
    /// </summary>
    internal float GetPreferredHeight(float width)
    {
        Collect();
        return MeasureHeight(width - PaddingLeft - PaddingRight) + PaddingTop + PaddingBottom;
    }

    /// <summary>
    /// The measuring methods rely on Items being filled, and leave out the padding, which the
    /// callers add. Arrange, however, gets the outer size and subtracts the padding itself.
    /// </summary>
    private protected abstract float MeasureWidth();
    private protected abstract float MeasureHeight(float width);
    private protected abstract void Arrange(Vector2 size);

    // Uses the size that the node's layout element requests; without
    // one, a size that was set; otherwise the content's size.
    internal static float GetWidth(Node node)
    {
        if (node.Element is { Enabled: true } element)
        {
            if (element.PreferredWidth >= 0) return Math.Max(element.PreferredWidth, element.MinWidth);
            // The minimum also applies to the content's size: with content 50 wide and a MinWidth
            // of 80, the result is 80.
            if (!node.Rect.HasFixedWidth) return Math.Max(Content(node), element.MinWidth);
        }
        // Reads SizeBeyondAnchors, not Size, because Size returns the area that the group assigned
        // last time, and the layout would feed on its own result.
        return node.Rect.HasFixedWidth ? node.Rect.SizeBeyondAnchors.X : Content(node);

        // An enabled group takes precedence over components such as labels. Among those, the first
        // one in the list decides.
        static float Content(Node node)
        {
            if (node.Layout is { Enabled: true } group) return group.GetPreferredWidth();
            foreach (var component in node.ComponentList)
                if (component is IHasPreferredSize { } componentWithSize)
                    return componentWithSize.PreferredWidth;
            return 0;
        }
    }

    /// <summary>
    /// Works like GetWidth, but needs the child's final width, which it passes on to nested groups
    /// and labels.
    /// </summary>
    internal static float GetHeight(Node node, float width)
    {
        if (node.Element is { Enabled: true } element)
        {
            if (element.PreferredHeight >= 0) return Math.Max(element.PreferredHeight, element.MinHeight);
            if (!node.Rect.HasFixedHeight) return Math.Max(Content(node, width), element.MinHeight);
        }
        return node.Rect.HasFixedHeight ? node.Rect.SizeBeyondAnchors.Y : Content(node, width);

        static float Content(Node node, float width)
        {
            if (node.Layout is { Enabled: true } group) return group.GetPreferredHeight(width);
            foreach (var component in node.ComponentList)
                if (component is IHasPreferredSize { } componentWithSize)
                    return componentWithSize.GetPreferredHeight(width);
            return 0;
        }
    }
}

/// <summary>Places its children side by side, or one above the other.</summary>
public abstract class LinearGroup : LayoutGroup
{
    /// <summary>
    /// Sizes along the main axis, parallel to Items. Only the first Items.Count entries are valid,
    /// and the next measurement or arrangement may overwrite them.
    /// </summary>
    private protected float[] ChildSizes = new float[8];

    /// <summary>
    /// Whether children fill the group's height in a row, or its width in a column.
    /// Otherwise each keeps its own size and is aligned by <see cref="CrossAxisAlignment"/>.
    /// </summary>
    public bool ShouldStretchChildren { get; set => Set(ref field, value); } = true;

    public Align CrossAxisAlignment { get; set => Set(ref field, value); }

    /// <summary>
    /// Expects the children's own sizes in ChildSizes and adjusts them in place. Example: three
    /// children of 50 with a spacing of 10 in 290 leave 120. Weights of 1, 2 and 0 make that 40 per
    /// weight, so the sizes become 90, 130 and 50.
    /// </summary>
    private protected void DistributeSpace(float availableSpace, bool isHorizontal)
    {
        var left = availableSpace - Spacing * Math.Max(0, Items.Count - 1);
        for (var i = 0; i < Items.Count; i++) left -= ChildSizes[i];
        if (left == 0) return;

        // Give spare space to the flexible children. If there is too little space, shrink the flexible
        // children, or, if there are none, all children that have a minimum size.
        var totalWeight = GetTotalWeight(isShrinkingAllChildren: false);
        // Spare space without flexible children stays free for the alignment in Start. Only a
        // shortage falls back to the children with a minimum size; if there are none, the content
        // overflows.
        var isShrinkingAllChildren = totalWeight == 0 && left < 0;
        if (isShrinkingAllChildren) totalWeight = GetTotalWeight(isShrinkingAllChildren: true);
        for (var attempt = 0; attempt < 3 && MathF.Abs(left) > 0.01f && totalWeight > 0; attempt++)
        {
            var spacePerWeight = left / totalWeight;
            left = totalWeight = 0;
            for (var i = 0; i < Items.Count; i++)
            {
                var weight = GetWeight(Items[i], isShrinkingAllChildren);
                if (weight == 0) continue;
                var min = GetMinSize(Items[i]);
                var wantedSize = ChildSizes[i] + spacePerWeight * weight;
                ChildSizes[i] = Math.Max(wantedSize, min);
                left += wantedSize - ChildSizes[i];
                if (wantedSize > min) totalWeight += weight;
            }
        }

        float GetTotalWeight(bool isShrinkingAllChildren)
        {
            var sum = 0f;
            foreach (var item in Items) sum += GetWeight(item, isShrinkingAllChildren);
            return sum;
        }

        float GetWeight(Node node, bool isShrinkingAllChildren)
        {
            if (node.Element is not { Enabled: true } element) return 0;
            // The shares are equal, whatever the minimums are: two children of 80 with a minimum
            // of 20, in a space of 100, both shrink to 50.
            if (isShrinkingAllChildren) return GetMinSize(node) > 0 ? 1 : 0;
            return isHorizontal ? element.FlexibleWidth : element.FlexibleHeight;
        }

        float GetMinSize(Node node)
        {
            // Needn't test Enabled, because GetWeight returns 0 for a disabled element before it
            // gets here, and the loop skips such children.
            if (node.Element is not { } element) return 0;
            return isHorizontal ? element.MinWidth : element.MinHeight;
        }
    }

    /// <summary>
    /// Call it before filling ChildSizes, because a new array doesn't keep the old values. Doubling
    /// the length avoids a new array for each added child.
    /// </summary>
    private protected void EnsureSizesCapacity()
    {
        if (ChildSizes.Length < Items.Count) ChildSizes = new float[Items.Count * 2];
    }

    /// <summary>
    /// Call it after DistributeSpace, which may have used up the free space. The result excludes
    /// the padding. If the children overflow, it can be negative: centred content of 120 in 100
    /// starts at -10.
    /// </summary>
    private protected float Start(float availableSpace)
    {
        var usedSpace = Spacing * Math.Max(0, Items.Count - 1);
        for (var i = 0; i < Items.Count; i++) usedSpace += ChildSizes[i];
        return GetOffsetInFreeSpace(MainAxisAlignment, availableSpace - usedSpace);
    }

    internal static float GetOffsetInFreeSpace(Align align, float left) => align switch
    {
        Align.Centre => left / 2,
        Align.End => left,
        _ => 0,
    };
}

public sealed class HorizontalGroup : LinearGroup
{
    private protected override float MeasureWidth()
    {
        var width = Spacing * Math.Max(0, Items.Count - 1);
        foreach (var item in Items) width += GetWidth(item);
        return width;
    }

    /// <summary>
    /// Distributes the widths just as Arrange does, so that the heights are measured at the widths
    /// that the children will really get.
    /// </summary>
    private protected override float MeasureHeight(float width)
    {
        ComputeWidths(width);
        var height = 0f;
        for (var i = 0; i < Items.Count; i++) height = Math.Max(height, GetHeight(Items[i], ChildSizes[i]));
        return height;
    }

    private void ComputeWidths(float width)
    {
        EnsureSizesCapacity();
        for (var i = 0; i < Items.Count; i++) ChildSizes[i] = GetWidth(Items[i]);
        DistributeSpace(width, isHorizontal: true);
    }

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var height = size.Y - PaddingTop - PaddingBottom;
        ComputeWidths(width);
        var x = PaddingLeft + Start(width);
        for (var i = 0; i < Items.Count; i++)
        {
            // Unless stretched, a child keeps its own height at its final width, so ComputeWidths
            // has to run first.
            var own = ShouldStretchChildren ? height : GetHeight(Items[i], ChildSizes[i]);
            Items[i].Rect.SetAreaFromLayoutGroup(x, PaddingTop + GetOffsetInFreeSpace(CrossAxisAlignment, height - own),
                ChildSizes[i], own);
            x += ChildSizes[i] + Spacing;
        }
    }
}

public sealed class VerticalGroup : LinearGroup
{
    private protected override float MeasureWidth()
    {
        var width = 0f;
        foreach (var item in Items) width = Math.Max(width, GetWidth(item));
        return width;
    }

    private protected override float MeasureHeight(float width)
    {
        var height = Spacing * Math.Max(0, Items.Count - 1);
        foreach (var item in Items) height += GetHeight(item, GetWidthInColumn(item, width));
        return height;
    }

    /// <summary>
    /// Example for a column of 300 with a child that wants 200 and has a MaxWidth of 250: it gets
    /// 250 if stretched, otherwise 200.
    /// </summary>
    private float GetWidthInColumn(Node item, float columnWidth) =>
        Math.Min(ShouldStretchChildren ? columnWidth : Math.Min(columnWidth, GetWidth(item)),
            item.Element?.MaxWidth ?? columnWidth);

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var height = size.Y - PaddingTop - PaddingBottom;
        EnsureSizesCapacity();
        for (var i = 0; i < Items.Count; i++) ChildSizes[i] = GetHeight(Items[i], GetWidthInColumn(Items[i], width));
        DistributeSpace(height, isHorizontal: false);
        var y = PaddingTop + Start(height);
        for (var i = 0; i < Items.Count; i++)
        {
            // Computed again, because ChildSizes holds the heights here.
            var own = GetWidthInColumn(Items[i], width);
            Items[i].Rect.SetAreaFromLayoutGroup(PaddingLeft + GetOffsetInFreeSpace(CrossAxisAlignment, width - own), y,
                own, ChildSizes[i]);
            y += ChildSizes[i] + Spacing;
        }
    }
}

/// <summary>Places its children in a grid of cells with the same size, row by row.</summary>
public sealed class GridGroup : LayoutGroup
{
    public float CellWidth { get; set => Set(ref field, value); } = 100;
    public float CellHeight { get; set => Set(ref field, value); } = 100;

    /// <summary>The number of columns; 0 for as many as fit.</summary>
    public int ColumnCount { get; set => Set(ref field, value); }

    /// <summary>The distance between rows. If it isn't set, <see cref="LayoutGroup.Spacing"/> is used.</summary>
    public float RowSpacing { get; set => Set(ref field, value); } = float.NaN;

    /// <summary>Whether cells are widened to fill the row.</summary>
    public bool ShouldStretchCells { get; set => Set(ref field, value); }

    private float ActualRowSpacing => float.IsNaN(RowSpacing) ? Spacing : RowSpacing;

    /// <summary>
    /// A row of n cells has only n - 1 gaps, hence the added Spacing: cells of 100 with gaps of 10
    /// in a width of 320 give 330 / 110 = 3 columns. The 0.01 keeps a rounding error from losing
    /// the last column. The result is at least 1, so the callers can divide by it.
    /// </summary>
    private int GetColumnCount(float width) =>
        ColumnCount > 0 ? ColumnCount : Math.Max(1, (int)((width + Spacing + 0.01f) / (CellWidth + Spacing)));

    private protected override float MeasureWidth()
    {
        // Without a fixed number of columns, the grid asks for enough width to put all items in
        // one row.
        var columnCount = ColumnCount > 0 ? Math.Min(ColumnCount, Items.Count) : Items.Count;
        return columnCount * CellWidth + Math.Max(0, columnCount - 1) * Spacing;
    }

    private protected override float MeasureHeight(float width)
    {
        var columnCount = GetColumnCount(width);
        // Rounds up: 7 items in 3 columns need (7 + 2) / 3 = 3 rows. An empty grid has 0 rows and
        // so no height.
        var rows = (Items.Count + columnCount - 1) / columnCount;
        return rows * CellHeight + Math.Max(0, rows - 1) * ActualRowSpacing;
    }

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var columnCount = GetColumnCount(width);
        var cellWidth = ShouldStretchCells ? (width - (columnCount - 1) * Spacing) / columnCount : CellWidth;
        // The space beside a full row: 3 columns of 100 with gaps of 10 in 350 leave 350 - 330 +
        // 10 = 30. An incomplete last row uses the same start, so its cells stay in line with the
        // columns above.
        var left = width - Math.Min(columnCount, Items.Count) * (cellWidth + Spacing) + Spacing;
        var start = PaddingLeft + LinearGroup.GetOffsetInFreeSpace(MainAxisAlignment, left);
        // The remainder gives the column and the whole division the row: item 5 in 3 columns goes
        // to column 2, row 1, both counted from 0. The children's preferred sizes play no part.
        for (var i = 0; i < Items.Count; i++)
            Items[i].Rect.SetAreaFromLayoutGroup(start + i % columnCount * (cellWidth + Spacing),
                PaddingTop + i / columnCount * (CellHeight + ActualRowSpacing), cellWidth, CellHeight);
    }
}
