/// <summary>
/// Creates and lays out the elements below one node. Each method returns a <see cref="Placed"/>, which says where the element
/// goes: inside a row or column with <c>Wide</c>, <c>Tall</c> and <c>Grow</c>, otherwise with <c>At</c> and the like.
/// </summary>
public sealed partial class Ui(Node node)
{
    public Node Node { get; } = node;

    /// <summary>Adds a new node with one component.</summary>
    public Placed Put<T>(string name, out T component) where T : Component, new()
    {
        var child = new Node(name, Node);
        component = child.Add<T>();
        return new(child);
    }

    // ---- Boxes ----

    /// <summary>An area in which each element has a position of its own, instead of being in a row or column.</summary>
    public Placed Box(Action<Ui>? content = null, string name = "Box")
    {
        var child = new Node(name, Node);
        if (Node.Get<LayoutGroup>() == null) child.Rect.Fill();
        content?.Invoke(new Ui(child));
        return new(child);
    }

    /// <summary>
    /// Lays out elements side by side. Each keeps its own height and is centred vertically, unless <paramref name="stretch"/> is set.
    /// </summary>
    public Placed Row(Action<Ui> content, float gap = Theme.Gap, Align along = Align.Start, bool stretch = false, string name = "Row")
    {
        var placed = Put<HorizontalGroup>(name, out var group);
        group.Spacing = gap;
        group.Along = along;
        group.Stretch = stretch;
        group.Across = Align.Centre;
        content(new Ui(placed.Node));
        return placed;
    }

    /// <summary>Lays out elements below each other, each as wide as the column.</summary>
    public Placed Column(Action<Ui> content, float gap = Theme.Gap, Align along = Align.Start, string name = "Column")
    {
        var placed = Put<VerticalGroup>(name, out var group);
        group.Spacing = gap;
        group.Along = along;
        group.Stretch = true;
        content(new Ui(placed.Node));
        return placed;
    }

    public Placed Grid(Action<Ui> content, float cellWidth, float cellHeight, int columns = 0, float gap = Theme.Space, bool stretch = false)
    {
        var placed = Put<GridGroup>("Grid", out var group);
        (group.CellWidth, group.CellHeight, group.Columns, group.Spacing, group.StretchCells) = (cellWidth, cellHeight, columns, gap, stretch);
        content(new Ui(placed.Node));
        return placed;
    }

    /// <summary>A column that scrolls, with its bar at the right edge.</summary>
    public Placed Scroll(out ScrollView view, Action<Ui> content, float gap = Theme.Gap)
    {
        var placed = ScrollArea(out view);
        var column = view.Content.Add<VerticalGroup>();
        column.Spacing = gap;
        column.FitHeight = true;
        content(new Ui(view.Content));
        return placed;
    }

    /// <summary>A row that scrolls sideways.</summary>
    public Placed ScrollRow(out ScrollView view, Action<Ui> content, float gap = Theme.Gap)
    {
        var placed = Put("Scroll", out view);
        view.Horizontal = true;
        view.Vertical = false;

        // Leave room for selected cards, which are a few units higher than the others and mustn't be cut off.
        placed.Node.Add<Clip>().Reach = new(8, 12, 8, 12);
        var row = view.Content.Add<HorizontalGroup>();
        row.Spacing = gap;
        row.FitWidth = true;
        content(new Ui(view.Content));
        return placed;
    }

    /// <summary>An empty area that scrolls, for lists that make their own rows.</summary>
    public Placed ScrollArea(out ScrollView view)
    {
        var placed = Put("Scroll", out view);

        // Leave room for the outline of the row that has the keyboard focus, because it reaches beyond the row.
        placed.Node.Add<Clip>().Reach = new(6, 6, 6, 0);

        // The scrollbar is beside the view, so that it isn't cut off and doesn't take width from the rows.
        var handle = new Node("Scrollbar", placed.Node.Parent, active: false);
        new Placed(handle).IgnoreLayout().With<Follow>(follow => follow.Beside = placed.Node);
        view.Bar = handle.Add<Scrollbar>();
        handle.Add<ScrollbarFace>();
        handle.SetActive(true);
        return placed;
    }

    /// <summary>An empty space inside a row or column. If the size is 0, it takes up all the room that is left.</summary>
    public Placed Space(float size = 0)
    {
        var placed = new Placed(new Node("Space", Node));
        if (size == 0) return placed.Wide(0).Tall(0).Grow();
        return Node.Get<HorizontalGroup>() != null ? placed.Wide(size).Tall(0) : placed.Tall(size).Wide(0);
    }

    /// <summary>A thin line between two elements of a row or column.</summary>
    public Placed Line() => Node.Get<HorizontalGroup>() != null
        ? Put<LineGraphic>("Line", out _).Wide(1).Tall(24) : Put<LineGraphic>("Line", out _).Tall(1);

    // ---- Widgets with a layout of their own ----

    /// <summary>A widget, row or card that lays itself out.</summary>
    public Placed Add<T>(out T element) where T : Component, new()
    {
        element = Make<T>(Node);
        return new(element.Node);
    }

    public Placed Add<T>() where T : Component, new() => Add<T>(out _);

    /// <summary>Adds several widgets of the same type, and returns them in order.</summary>
    public T[] Many<T>(int count) where T : Component, new() => [.. Enumerable.Range(0, count).Select(_ => Make<T>(Node))];

    /// <summary>Shows one item in each widget, and hides the widgets that are left over.</summary>
    public static void Fill<T, TThing>(IReadOnlyList<T> widgets, IReadOnlyList<TThing> things, Action<T, TThing> show) where T : Component
    {
        for (var i = 0; i < widgets.Count; i++)
        {
            widgets[i].SetActive(i < things.Count);
            if (i < things.Count) show(widgets[i], things[i]);
        }
    }

    /// <summary>
    /// Shows one item in each widget, and hides the widgets that are left
    /// over. If there are too few widgets, more are added beside them.
    /// </summary>
    public static void Fill<T, TThing>(ref T[] widgets, IReadOnlyList<TThing> things, Action<T, TThing> show) where T : Component, new()
    {
        if (things.Count > widgets.Length) widgets = [.. widgets, .. new Ui(widgets[0].Node.Parent!).Many<T>(things.Count - widgets.Length)];
        Fill(widgets, things, show);
    }

    /// <summary>Makes one element for each value of an enumeration. The array is indexed by the value.</summary>
    public T[] PerValue<TEnum, T>(Func<TEnum, T> make) where TEnum : struct, Enum =>
        [.. Enum.GetValues<TEnum>().Where(v => Convert.ToInt32(v) >= 0 && v.ToString() is not ("Count" or "NotSet")).Select(make)];

    /// <summary>A template for a row or card, from which a list makes as many as it needs.</summary>
    public Template<T> Template<T>() where T : Component, new() => new(Make<T>);

    /// <summary>Creates a component and its layout. The node is inactive meanwhile, so that all fields are set before any callback runs.</summary>
    public static T Make<T>(Node parent) where T : Component, new()
    {
        var child = new Node(typeof(T).Name, parent, active: false);
        var component = child.Add<T>();
        if (component is UIElement element) element.LayOut(new Ui(child));
        child.SetActive(true);
        return component;
    }
}

/// <summary>An element that was just added, with methods that set its position and size, and give access to its parts.</summary>
public readonly struct Placed(Node node)
{
    public Node Node { get; } = node;

    // The size in a row, column or grid.

    public Placed Wide(float width) { Node.Rect.Width = width; return this; }
    public Placed Tall(float height) { Node.Rect.Height = height; return this; }
    public Placed Size(float width, float height) => Wide(width).Tall(height);

    /// <summary>
    /// Lets the element take up a share of the room that is left in its row or column. If there is too little room, it shrinks first.
    /// </summary>
    public Placed Grow(float share = 1)
    {
        var element = Node.GetOrAdd<LayoutElement>();
        if (Node.Parent?.Get<HorizontalGroup>() != null) element.FlexibleWidth = share;
        else element.FlexibleHeight = share;
        return this;
    }

    /// <summary>Makes the element as wide as the others in its row, whatever its content.</summary>
    public Placed Shares()
    {
        var element = Node.GetOrAdd<LayoutElement>();
        (element.PreferredWidth, element.FlexibleWidth) = (0, 1);
        return this;
    }

    public Placed AtLeast(float width = 0, float height = 0)
    {
        var element = Node.GetOrAdd<LayoutElement>();
        (element.MinWidth, element.MinHeight) = (width, height);
        return this;
    }

    /// <summary>Gives the element a position of its own although it is in a row or column, which then ignores it.</summary>
    public Placed IgnoreLayout() { Node.GetOrAdd<LayoutElement>().IgnoreLayout = true; return this; }

    // A position of its own, measured from the edges of the parent.

    public Placed At(float x, float y, float width, float height) { Node.Rect.TopLeft(x, y, width, height); return this; }
    public Placed Right(float right, float y, float width, float height) { Node.Rect.TopRight(right, y, width, height); return this; }
    public Placed BottomLeft(float x, float bottom, float width, float height) { Node.Rect.BottomLeft(x, bottom, width, height); return this; }
    public Placed BottomRight(float right, float bottom, float width, float height) { Node.Rect.BottomRight(right, bottom, width, height); return this; }
    public Placed Centre(float width, float height, float x = 0, float y = 0) { Node.Rect.Centre(width, height, x, y); return this; }
    public Placed Fill(float left = 0, float top = 0, float right = 0, float bottom = 0) { Node.Rect.Fill(left, top, right, bottom); return this; }
    public Placed AlongTop(float height, float y = 0, float left = 0, float right = 0) { Node.Rect.AlongTop(height, y, left, right); return this; }
    public Placed AlongBottom(float height, float bottom = 0, float left = 0, float right = 0) { Node.Rect.AlongBottom(height, bottom, left, right); return this; }
    public Placed AlongLeft(float width, float x = 0, float top = 0, float bottom = 0) { Node.Rect.AlongLeft(width, x, top, bottom); return this; }
    public Placed AlongRight(float width, float right = 0, float top = 0, float bottom = 0) { Node.Rect.AlongRight(width, right, top, bottom); return this; }

    /// <summary>
    /// Places the element between these shares of its parent, from 0 to 1, with y pointing up. If <paramref name="bottom"/> and
    /// <paramref name="top"/> are equal, it gets a <paramref name="height"/> round that line, and is moved up by <paramref name="up"/>.
    /// </summary>
    public Placed Share(float left, float bottom, float right, float top, float height = 0, float up = 0, float padLeft = 0, float padRight = 0)
    {
        var rect = Node.Rect;
        (rect.AnchorMin, rect.AnchorMax, rect.Pivot) = (new(left, bottom), new(right, top), new(.5f, .5f));
        rect.Position = new((padLeft - padRight) / 2, up);
        rect.SizeDelta = new(-padLeft - padRight, height);
        return this;
    }

    // The background and the space inside the element.

    public Placed On(Surface surface) { Node.Add<SurfaceGraphic>().Kind = surface; return this; }

    /// <summary>Sets the padding between the element's edges and its content.</summary>
    public Placed Pad(float all) => Pad(all, all, all, all);
    public Placed Pad(float left, float top, float right, float bottom)
    {
        var group = Node.Get<LayoutGroup>() ?? throw new InvalidOperationException("Only rows, columns and grids have padding.");
        (group.PaddingLeft, group.PaddingTop, group.PaddingRight, group.PaddingBottom) = (left, top, right, bottom);
        return this;
    }

    /// <summary>Makes the element as large as its content.</summary>
    public Placed Fit(bool width = false, bool height = true)
    {
        var group = Node.Get<LayoutGroup>()!;
        (group.FitWidth, group.FitHeight) = (width, height);
        return this;
    }

    public Placed Clipped(float radius = 0) { Node.GetOrAdd<Clip>().Radius = radius; return this; }
    public Placed Hidden() { Node.SetActive(false); return this; }

    // Access to the element and its parts.

    public Placed As(out Node node) { node = Node; return this; }
    public Placed Named(string name) { Node.Name = name; return this; }

    /// <summary>The text on a button, tab or plate.</summary>
    public Placed Label(out Label label) => Part(out label);
    public Placed Icon(out Icon icon) => Part(out icon);
    public Button Button() => Node.FirstBelow<Button>()!;

    /// <summary>Finds a component on this element or below it, by type and, if there are several, by its node's name.</summary>
    public Placed Part<T>([System.Diagnostics.CodeAnalysis.NotNull] out T? part, string? name = null) where T : class
    {
        part = (name == null ? Node : Node.Find(name))?.FirstBelow<T>()
            ?? throw new InvalidOperationException($"{Node.Path} has no {typeof(T).Name} {name}.");
        return this;
    }

    public Placed With<T>(out T component) where T : Component, new() { component = Node.GetOrAdd<T>(); return this; }
    public Placed With<T>(Action<T>? set = null) where T : Component, new()
    {
        var component = Node.GetOrAdd<T>();
        set?.Invoke(component);
        return this;
    }
}

public static class PaleExtensions
{
    /// <summary>
    /// Makes a locked element and everything on it paler. Each graphic gets the alpha itself, because fading them together as a
    /// group takes longer to draw.
    /// </summary>
    public static void Pale(this Node node, float alpha)
    {
        foreach (var graphic in node.Below<Graphic>()) graphic.Color = graphic.Color.Alpha(alpha);
    }
}

/// <summary>A component that lays itself out when it is made: screens, dialogs, widgets, rows and cards.</summary>
public abstract class UIElement : Component
{
    protected virtual void Layout(Ui ui) { }

    internal void LayOut(Ui ui) => Layout(ui);
}

/// <summary>Marks a field that a widget's layout leaves empty on purpose, and gives the reason.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotBuiltAttribute(string reason) : Attribute
{
    public string Why { get; } = reason;
}

/// <summary>Keeps a scrollbar beside the view that it belongs to, or below one that scrolls sideways.</summary>
internal sealed class Follow : Component
{
    public Node Beside { get; set; } = null!;

    protected override void OnLateFrame()
    {
        var bounds = Beside.Rect.PlaceInParent;
        if (Node.Get<Scrollbar>()!.Axis == Axis.Vertical) Node.Rect.TopLeft(bounds.Right + 4, bounds.Top, 12, bounds.Height);
        else Node.Rect.TopLeft(bounds.Left, bounds.Bottom + 4, bounds.Width, 12);
    }
}
