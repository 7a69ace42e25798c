using System.Numerics;

namespace Engine;

/// <summary>The size that a node asks its layout group for. Negative sizes mean "as large as the content".</summary>
public sealed class LayoutElement : Component
{
    private float _width = -1, _height = -1, _minWidth, _minHeight, _flexibleWidth, _flexibleHeight;
    private bool _ignore;

    public float PreferredWidth { get => _width; set => Set(ref _width, value); }
    public float PreferredHeight { get => _height; set => Set(ref _height, value); }
    public float MinWidth { get => _minWidth; set => Set(ref _minWidth, value); }
    public float MinHeight { get => _minHeight; set => Set(ref _minHeight, value); }

    /// <summary>The node's share of the space that is left over (or missing) in the group, relative to the shares of the other children.</summary>
    public float FlexibleWidth { get => _flexibleWidth; set => Set(ref _flexibleWidth, value); }
    public float FlexibleHeight { get => _flexibleHeight; set => Set(ref _flexibleHeight, value); }

    /// <summary>Whether the layout group ignores this node, so that its own anchors place it.</summary>
    public bool IgnoreLayout { get => _ignore; set => Set(ref _ignore, value); }

    private void Set<T>(ref T field, T value) where T : IEquatable<T>
    {
        if (field.Equals(value)) return;
        field = value;
        if (Node == null) return;
        World.Current.Canvases.Touch();
        Rect.LayoutChanged(Node.Parent);
    }
}

/// <summary>A component with a preferred size, such as a label.</summary>
public interface IMeasured
{
    float PreferredWidth { get; }
    float PreferredHeight(float width);
}

public enum Align { Start, Centre, End }

/// <summary>Places the children of its node. Inactive children and those that ignore the layout take no space.</summary>
public abstract class LayoutGroup : Component
{
    private Vector2 _lastSize = new(float.NaN);
    private protected readonly List<Node> Items = [];

    internal bool Dirty = true;

    public float PaddingLeft { get; set => Set(ref field, value); }
    public float PaddingTop { get; set => Set(ref field, value); }
    public float PaddingRight { get; set => Set(ref field, value); }
    public float PaddingBottom { get; set => Set(ref field, value); }

    /// <summary>Sets the padding on all four sides.</summary>
    public float Padding { set => PaddingLeft = PaddingTop = PaddingRight = PaddingBottom = value; }

    public float Spacing { get; set => Set(ref field, value); }

    /// <summary>How the children are aligned along the group if there is space left.</summary>
    public Align Along { get; set => Set(ref field, value); }

    /// <summary>Whether the group is as wide as its content.</summary>
    public bool FitWidth { get; set => Set(ref field, value); }
    public bool FitHeight { get; set => Set(ref field, value); }

    private protected void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        Dirty = true;
        if (Node == null) return;
        World.Current.Canvases.Touch();
        Rect.LayoutChanged(Node.Parent);
    }

    protected internal override void OnDeactivate()
    {
        if (Enabled) return;
        foreach (var child in Node.ChildList) child.Rect.LeaveGroup();
        Dirty = true;
    }

    internal void ArrangeIn(Vector2 size)
    {
        if (!Dirty && _lastSize == size) return;
        Dirty = false;
        _lastSize = size;
        Collect();
        Arrange(size);
    }

    internal void Fit(Rect rect, Vector2 parent)
    {
        if (!FitWidth && !FitHeight) return;
        if (!Dirty && !float.IsNaN(FitWidth ? rect.FitWidth : rect.FitHeight) && _fitIn == parent) return;
        _fitIn = parent;
        var width = FitWidth ? PreferredWidth() : float.NaN;
        if (!rect.FitWidth.Equals(width))
        {
            rect.FitWidth = width;
            World.Current.Canvases.Touch();
        }
        var height = FitHeight ? PreferredHeight(rect.SizeIn(parent).X) : float.NaN;
        if (rect.FitHeight.Equals(height)) return;
        rect.FitHeight = height;
        World.Current.Canvases.Touch();
    }

    private Vector2 _fitIn;

    private void Collect()
    {
        Items.Clear();
        foreach (var child in Node.ChildList)
        {
            if (!child.ActiveSelf) continue;
            if (child.Element is { IgnoreLayout: true, Enabled: true }) child.Rect.LeaveGroup();
            else Items.Add(child);
        }
    }

    internal float PreferredWidth()
    {
        Collect();
        return MeasureWidth() + PaddingLeft + PaddingRight;
    }

    internal float PreferredHeight(float width)
    {
        Collect();
        return MeasureHeight(width - PaddingLeft - PaddingRight) + PaddingTop + PaddingBottom;
    }

    private protected abstract float MeasureWidth();
    private protected abstract float MeasureHeight(float width);
    private protected abstract void Arrange(Vector2 size);

    // The size requested by a layout element comes first, then a size that was set, then that of the content.
    internal static float WidthOf(Node node)
    {
        if (node.Element is { Enabled: true } element)
        {
            if (element.PreferredWidth >= 0) return Math.Max(element.PreferredWidth, element.MinWidth);
            if (!node.Rect.HasWidth) return Math.Max(Content(node), element.MinWidth);
        }
        return node.Rect.HasWidth ? node.Rect.SizeDelta.X : Content(node);

        static float Content(Node node)
        {
            if (node.Layout is { Enabled: true } group) return group.PreferredWidth();
            foreach (var component in node.ComponentList)
                if (component is IMeasured { } measured) return measured.PreferredWidth;
            return 0;
        }
    }

    internal static float HeightOf(Node node, float width)
    {
        if (node.Element is { Enabled: true } element)
        {
            if (element.PreferredHeight >= 0) return Math.Max(element.PreferredHeight, element.MinHeight);
            if (!node.Rect.HasHeight) return Math.Max(Content(node, width), element.MinHeight);
        }
        return node.Rect.HasHeight ? node.Rect.SizeDelta.Y : Content(node, width);

        static float Content(Node node, float width)
        {
            if (node.Layout is { Enabled: true } group) return group.PreferredHeight(width);
            foreach (var component in node.ComponentList)
                if (component is IMeasured { } measured) return measured.PreferredHeight(width);
            return 0;
        }
    }
}

/// <summary>Places its children side by side, or one above the other.</summary>
public abstract class LineGroup : LayoutGroup
{
    private protected float[] Sizes = new float[8];

    /// <summary>
    /// Whether children fill the group's height in a row, or its width in a column.
    /// Otherwise each keeps its own size and is aligned by <see cref="Across"/>.
    /// </summary>
    public bool Stretch { get; set => Set(ref field, value); } = true;

    public Align Across { get; set => Set(ref field, value); }

    private protected void Share(float space, bool horizontal)
    {
        var left = space - Spacing * Math.Max(0, Items.Count - 1);
        for (var i = 0; i < Items.Count; i++) left -= Sizes[i];
        if (left == 0) return;

        // Missing space is taken from the flexible children; if there are none, from all that have a minimum size.
        var weights = Weights(giving: false);
        var giving = weights == 0 && left < 0;
        if (giving) weights = Weights(giving: true);
        for (var round = 0; round < 3 && MathF.Abs(left) > 0.01f && weights > 0; round++)
        {
            var given = left / weights;
            left = weights = 0;
            for (var i = 0; i < Items.Count; i++)
            {
                var weight = Weight(Items[i], giving);
                if (weight == 0) continue;
                var min = Least(Items[i]);
                var wanted = Sizes[i] + given * weight;
                Sizes[i] = Math.Max(wanted, min);
                left += wanted - Sizes[i];
                if (wanted > min) weights += weight;
            }
        }

        float Weights(bool giving)
        {
            var sum = 0f;
            foreach (var item in Items) sum += Weight(item, giving);
            return sum;
        }

        float Weight(Node node, bool giving) => node.Element is not { Enabled: true } element ? 0
            : giving ? Least(node) > 0 ? 1 : 0
            : horizontal ? element.FlexibleWidth : element.FlexibleHeight;

        float Least(Node node) => node.Element is not { } element ? 0 : horizontal ? element.MinWidth : element.MinHeight;
    }

    private protected void Room()
    {
        if (Sizes.Length < Items.Count) Sizes = new float[Items.Count * 2];
    }

    private protected float Start(float space)
    {
        var used = Spacing * Math.Max(0, Items.Count - 1);
        for (var i = 0; i < Items.Count; i++) used += Sizes[i];
        return Offset(Along, space - used);
    }

    private protected static float Offset(Align align, float left) => align switch
    {
        Align.Centre => left / 2,
        Align.End => left,
        _ => 0,
    };
}

public sealed class HorizontalGroup : LineGroup
{
    private protected override float MeasureWidth()
    {
        var width = Spacing * Math.Max(0, Items.Count - 1);
        foreach (var item in Items) width += WidthOf(item);
        return width;
    }

    private protected override float MeasureHeight(float width)
    {
        Divide(width);
        var height = 0f;
        for (var i = 0; i < Items.Count; i++) height = Math.Max(height, HeightOf(Items[i], Sizes[i]));
        return height;
    }

    private void Divide(float width)
    {
        Room();
        for (var i = 0; i < Items.Count; i++) Sizes[i] = WidthOf(Items[i]);
        Share(width, horizontal: true);
    }

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var height = size.Y - PaddingTop - PaddingBottom;
        Divide(width);
        var x = PaddingLeft + Start(width);
        for (var i = 0; i < Items.Count; i++)
        {
            var own = Stretch ? height : HeightOf(Items[i], Sizes[i]);
            Items[i].Rect.PlaceByGroup(x, PaddingTop + Offset(Across, height - own), Sizes[i], own);
            x += Sizes[i] + Spacing;
        }
    }
}

public sealed class VerticalGroup : LineGroup
{
    private protected override float MeasureWidth()
    {
        var width = 0f;
        foreach (var item in Items) width = Math.Max(width, WidthOf(item));
        return width;
    }

    private protected override float MeasureHeight(float width)
    {
        var height = Spacing * Math.Max(0, Items.Count - 1);
        foreach (var item in Items) height += HeightOf(item, Stretch ? width : Math.Min(width, WidthOf(item)));
        return height;
    }

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var height = size.Y - PaddingTop - PaddingBottom;
        Room();
        for (var i = 0; i < Items.Count; i++)
            Sizes[i] = HeightOf(Items[i], Stretch ? width : Math.Min(width, WidthOf(Items[i])));
        Share(height, horizontal: false);
        var y = PaddingTop + Start(height);
        for (var i = 0; i < Items.Count; i++)
        {
            var own = Stretch ? width : Math.Min(width, WidthOf(Items[i]));
            Items[i].Rect.PlaceByGroup(PaddingLeft + Offset(Across, width - own), y, own, Sizes[i]);
            y += Sizes[i] + Spacing;
        }
    }
}

/// <summary>Places its children in a grid of cells with the same size, row by row.</summary>
public sealed class GridGroup : LayoutGroup
{
    public float CellWidth { get; set => Set(ref field, value); } = 100;
    public float CellHeight { get; set => Set(ref field, value); } = 100;

    /// <summary>The number of columns; 0 for as many as fit.</summary>
    public int Columns { get; set => Set(ref field, value); }

    /// <summary>The distance between rows. If it isn't set, <see cref="Spacing"/> is used.</summary>
    public float RowSpacing { get; set => Set(ref field, value); } = float.NaN;

    /// <summary>Whether cells are widened to fill the row.</summary>
    public bool StretchCells { get; set => Set(ref field, value); }

    private float BetweenRows => float.IsNaN(RowSpacing) ? Spacing : RowSpacing;

    private int ColumnsIn(float width) =>
        Columns > 0 ? Columns : Math.Max(1, (int)((width + Spacing + 0.01f) / (CellWidth + Spacing)));

    private protected override float MeasureWidth()
    {
        var columns = Columns > 0 ? Math.Min(Columns, Items.Count) : Items.Count;
        return columns * CellWidth + Math.Max(0, columns - 1) * Spacing;
    }

    private protected override float MeasureHeight(float width)
    {
        var columns = ColumnsIn(width);
        var rows = (Items.Count + columns - 1) / columns;
        return rows * CellHeight + Math.Max(0, rows - 1) * BetweenRows;
    }

    private protected override void Arrange(Vector2 size)
    {
        var width = size.X - PaddingLeft - PaddingRight;
        var columns = ColumnsIn(width);
        var cell = StretchCells ? (width - (columns - 1) * Spacing) / columns : CellWidth;
        var left = width - Math.Min(columns, Items.Count) * (cell + Spacing) + Spacing;
        var start = PaddingLeft + (Along == Align.Centre ? left / 2 : Along == Align.End ? left : 0);
        for (var i = 0; i < Items.Count; i++)
            Items[i].Rect.PlaceByGroup(start + i % columns * (cell + Spacing),
                PaddingTop + i / columns * (CellHeight + BetweenRows), cell, CellHeight);
    }
}
