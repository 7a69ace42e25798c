/// <summary>
/// Creates and lays out the elements below one node. Each method returns a
/// <see cref="PlacedElement"/>, which says where the element goes: inside a row or column
/// with <c>Width</c>, <c>Height</c> and <c>Grow</c>, otherwise with <c>At</c> and the like.
/// </summary>
public sealed partial class UIBuilder(Node node)
{
    public Node Node { get; } = node;

    /// <summary>Adds a new node with one component.</summary>
    public PlacedElement Put<T>(string name, out T component) where T : Component, new()
    {
        var child = new Node(name, Node);
        component = child.Add<T>();
        return new(child);
    }

    // ---- Boxes ----

    /// <summary>An area in which each element has a position of its own, instead of being in a row or column.</summary>
    public PlacedElement Box(Action<UIBuilder>? layoutContent = null, string name = "Box")
    {
        var child = new Node(name, Node);
        if (Node.Get<LayoutGroup>() == null) child.Rect.Fill();
        layoutContent?.Invoke(new UIBuilder(child));
        return new(child);
    }

    /// <summary>
    /// Lays out elements side by side. Each keeps its own height and is centred
    /// vertically, unless <paramref name="hasFullHeightChildren"/> is set.
    /// </summary>
    public PlacedElement Row(Action<UIBuilder> layoutContent, float gap = Theme.Gap, Align alignment = Align.Start,
        bool hasFullHeightChildren = false, string name = "Row")
    {
        var element = Put<HorizontalGroup>(name, out var group);
        group.Spacing = gap;
        group.MainAxisAlignment = alignment;
        group.ShouldStretchChildren = hasFullHeightChildren;
        group.CrossAxisAlignment = Align.Centre;
        layoutContent(new UIBuilder(element.Node));
        return element;
    }

    /// <summary>Lays out elements below each other, each as wide as the column.</summary>
    public PlacedElement Column(Action<UIBuilder> layoutContent, float gap = Theme.Gap, Align alignment = Align.Start,
        string name = "Column")
    {
        var element = Put<VerticalGroup>(name, out var group);
        group.Spacing = gap;
        group.MainAxisAlignment = alignment;
        group.ShouldStretchChildren = true;
        layoutContent(new UIBuilder(element.Node));
        return element;
    }

    public PlacedElement Grid(Action<UIBuilder> layoutContent, float cellWidth, float cellHeight, int columns = 0,
        float gap = Theme.WideGap, bool shouldStretchCells = false)
    {
        var element = Put<GridGroup>("Grid", out var group);
        group.CellWidth = cellWidth;
        group.CellHeight = cellHeight;
        group.ColumnCount = columns;
        group.Spacing = gap;
        group.ShouldStretchCells = shouldStretchCells;
        layoutContent(new UIBuilder(element.Node));
        return element;
    }

    /// <summary>A column that scrolls, with its bar at the right edge.</summary>
    public PlacedElement ScrollableColumn(out ScrollView view, Action<UIBuilder> layoutContent, float gap = Theme.Gap)
    {
        var element = ScrollableArea(out view);
        var column = view.Content.Add<VerticalGroup>();
        column.Spacing = gap;
        column.ShouldFitContentHeight = true;
        layoutContent(new UIBuilder(view.Content));
        return element;
    }

    /// <summary>A row that scrolls sideways.</summary>
    public PlacedElement ScrollableRow(out ScrollView view, Action<UIBuilder> layoutContent, float gap = Theme.Gap)
    {
        var element = Put("Scroll", out view);
        view.Horizontal = true;
        view.Vertical = false;

        // Leave room for selected cards, which are a few units higher than the others and mustn't be cut off.
        element.Node.Add<ClippingArea>().OuterMargins = new(8, 12, 8, 12);
        var row = view.Content.Add<HorizontalGroup>();
        row.Spacing = gap;
        row.ShouldFitContentWidth = true;
        layoutContent(new UIBuilder(view.Content));
        return element;
    }

    /// <summary>An empty area that scrolls, for lists that make their own rows.</summary>
    public PlacedElement ScrollableArea(out ScrollView view)
    {
        var element = Put("Scroll", out view);

        // Leave room for the outline of the row that has the keyboard focus, because it reaches beyond the row.
        element.Node.Add<ClippingArea>().OuterMargins = new(6, 6, 6, 0);

        // The scrollbar is beside the view, so that it isn't cut off and doesn't take width from the rows.
        var scrollbarNode = new Node("Scrollbar", element.Node.Parent, active: false);
        new PlacedElement(scrollbarNode).IgnoreLayout()
            .With<ScrollbarPositioner>(positioner => positioner.Beside = element.Node);
        view.Bar = scrollbarNode.Add<Scrollbar>();
        scrollbarNode.Add<ScrollbarGraphic>();
        scrollbarNode.SetActive(true);
        return element;
    }

    /// <summary>
    /// An empty space inside a row or column. If the size is 0, it takes up all the room that is left.
    /// </summary>
    public PlacedElement Space(float size = 0)
    {
        var element = new PlacedElement(new Node("Space", Node));
        if (size == 0) return element.Width(0).Height(0).Grow();
        return Node.Get<HorizontalGroup>() != null ? element.Width(size).Height(0) : element.Height(size).Width(0);
    }

    /// <summary>A thin line between two elements of a row or column.</summary>
    public PlacedElement Line() => Node.Get<HorizontalGroup>() != null
        ? Put<LineGraphic>("Line", out _).Width(1).Height(24)
        : Put<LineGraphic>("Line", out _).Height(1);

    // ---- Widgets with a layout of their own ----

    /// <summary>Adds a widget, row or card that creates its own content.</summary>
    public PlacedElement Add<T>(out T element) where T : Component, new()
    {
        element = Make<T>(Node);
        return new(element.Node);
    }

    public PlacedElement Add<T>() where T : Component, new() => Add<T>(out _);

    /// <summary>Adds several widgets of the same type, and returns them in order.</summary>
    public T[] AddMany<T>(int count) where T : Component, new() =>
        [.. Enumerable.Range(0, count).Select(_ => Make<T>(Node))];

    /// <summary>Shows one item in each widget, and hides the widgets that are left over.</summary>
    public static void Fill<T, TThing>(IReadOnlyList<T> widgets, IReadOnlyList<TThing> items, Action<T, TThing> show)
        where T : Component
    {
        for (var i = 0; i < widgets.Count; i++)
        {
            widgets[i].SetActive(i < items.Count);
            if (i < items.Count) show(widgets[i], items[i]);
        }
    }

    /// <summary>
    /// Shows one item in each widget, and hides the widgets that are left
    /// over. If there are too few widgets, more are added beside them.
    /// </summary>
    public static void Fill<T, TThing>(ref T[] widgets, IReadOnlyList<TThing> items, Action<T, TThing> show)
        where T : Component, new()
    {
        if (items.Count > widgets.Length)
            widgets = [.. widgets, .. new UIBuilder(widgets[0].Node.Parent!).AddMany<T>(items.Count - widgets.Length)];
        Fill(widgets, items, show);
    }

    /// <summary>Makes one element for each value of an enumeration. The array is indexed by the value.</summary>
    public T[] CreatePerEnumValue<TEnum, T>(Func<TEnum, T> create) where TEnum : struct, Enum =>
    [
        .. Enum.GetValues<TEnum>().Where(v => Convert.ToInt32(v) >= 0 && v.ToString() is not ("Count" or "NotSet"))
            .Select(create)
    ];

    /// <summary>
    /// Creates a template for the rows or cards of a list. The list
    /// uses it to create one row or card for each of its items.
    /// </summary>
    public ComponentFactory<T> Template<T>() where T : Component, new() => new(Make<T>);

    /// <summary>
    /// Creates a component and its layout. The node is inactive
    /// meanwhile, so that all fields are set before any callback runs.
    /// </summary>
    public static T Make<T>(Node parent) where T : Component, new()
    {
        var child = new Node(typeof(T).Name, parent, active: false);
        var component = child.Add<T>();
        if (component is UIElement element) element.RunLayout(new UIBuilder(child));
        child.SetActive(true);
        return component;
    }
}

/// <summary>
/// An element that was just added, with methods that set its position and size, and give access to its parts.
/// </summary>
public readonly struct PlacedElement(Node node)
{
    public Node Node { get; } = node;

    // The size in a row, column or grid.

    public PlacedElement Width(float width)
    {
        Node.Rect.Width = width;
        return this;
    }

    public PlacedElement Height(float height)
    {
        Node.Rect.Height = height;
        return this;
    }

    public PlacedElement Size(float width, float height) => Width(width).Height(height);

    /// <summary>
    /// Lets the element take up a share of the room that is left in its
    /// row or column. If there is too little room, it shrinks first.
    /// </summary>
    public PlacedElement Grow(float share = 1)
    {
        var element = Node.GetOrAdd<LayoutElement>();
        if (Node.Parent?.Get<HorizontalGroup>() != null)
            element.FlexibleWidth = share;
        else
            element.FlexibleHeight = share;
        return this;
    }

    /// <summary>Makes the element as wide as the others in its row, whatever its content.</summary>
    public PlacedElement ShareRowWidthEqually()
    {
        var element = Node.GetOrAdd<LayoutElement>();
        element.PreferredWidth = 0;
        element.FlexibleWidth = 1;
        return this;
    }

    public PlacedElement MinSize(float width = 0, float height = 0)
    {
        var element = Node.GetOrAdd<LayoutElement>();
        element.MinWidth = width;
        element.MinHeight = height;
        return this;
    }

    /// <summary>
    /// Gives the element a position of its own although it is in a row or column, which then ignores it.
    /// </summary>
    public PlacedElement IgnoreLayout()
    {
        Node.GetOrAdd<LayoutElement>().ShouldIgnoreLayout = true;
        return this;
    }

    // These methods give the element a position of its own, measured from the edges of its parent.

    public PlacedElement At(float x, float y, float width, float height)
    {
        Node.Rect.PlaceTopLeft(x, y, width, height);
        return this;
    }

    public PlacedElement Right(float rightMargin, float y, float width, float height)
    {
        Node.Rect.PlaceTopRight(rightMargin, y, width, height);
        return this;
    }

    public PlacedElement BottomLeft(float x, float bottomMargin, float width, float height)
    {
        Node.Rect.PlaceBottomLeft(x, bottomMargin, width, height);
        return this;
    }

    public PlacedElement BottomRight(float rightMargin, float bottomMargin, float width, float height)
    {
        Node.Rect.PlaceBottomRight(rightMargin, bottomMargin, width, height);
        return this;
    }

    public PlacedElement Centre(float width, float height, float x = 0, float y = 0)
    {
        Node.Rect.PlaceInCentre(width, height, x, y);
        return this;
    }

    public PlacedElement Fill(float left = 0, float top = 0, float right = 0, float bottom = 0)
    {
        Node.Rect.Fill(left, top, right, bottom);
        return this;
    }

    public PlacedElement AlongTop(float height, float y = 0, float left = 0, float right = 0)
    {
        Node.Rect.PlaceAlongTop(height, y, left, right);
        return this;
    }

    public PlacedElement AlongBottom(float height, float bottom = 0, float left = 0, float right = 0)
    {
        Node.Rect.PlaceAlongBottom(height, bottom, left, right);
        return this;
    }

    public PlacedElement AlongLeft(float width, float x = 0, float top = 0, float bottom = 0)
    {
        Node.Rect.PlaceAlongLeft(width, x, top, bottom);
        return this;
    }

    public PlacedElement AlongRight(float width, float right = 0, float top = 0, float bottom = 0)
    {
        Node.Rect.PlaceAlongRight(width, right, top, bottom);
        return this;
    }

    /// <summary>
    /// Sets the element's edges relative to its parent: 0 is the parent's left or bottom edge, 1
    /// its right or top edge. To give the element a fixed <paramref name="height"/>, set
    /// <paramref name="normalizedBottom"/> and <paramref name="normalizedTop"/> to the same value,
    /// which is then the middle of the element. <paramref name="up"/> moves the element up.
    /// </summary>
    public PlacedElement Anchor(float normalizedLeft, float normalizedBottom, float normalizedRight,
        float normalizedTop, float height = 0, float up = 0, float paddingLeft = 0, float paddingRight = 0)
    {
        var rect = Node.Rect;
        rect.AnchorMin = new(normalizedLeft, normalizedBottom);
        rect.AnchorMax = new(normalizedRight, normalizedTop);
        rect.Pivot = new(.5f, .5f);
        rect.Position = new((paddingLeft - paddingRight) / 2, up);
        rect.SizeBeyondAnchors = new(-paddingLeft - paddingRight, height);
        return this;
    }

    // These methods set the element's background, its padding, and whether it fits its content.

    public PlacedElement On(Surface backgroundStyle)
    {
        Node.Add<UIElementBackground>().Kind = backgroundStyle;
        return this;
    }

    /// <summary>Sets the padding between the element's edges and its content.</summary>
    public PlacedElement Pad(float padding) => Pad(padding, padding, padding, padding);

    public PlacedElement Pad(float left, float top, float right, float bottom)
    {
        var group = Node.Get<LayoutGroup>()
            ?? throw new InvalidOperationException("Only rows, columns and grids have padding.");
        group.PaddingLeft = left;
        group.PaddingTop = top;
        group.PaddingRight = right;
        group.PaddingBottom = bottom;
        return this;
    }

    /// <summary>Makes the element as high as its content; with <paramref name="width"/>, also as wide.</summary>
    public PlacedElement FitToContent(bool width = false, bool height = true)
    {
        var group = Node.Get<LayoutGroup>()!;
        group.ShouldFitContentWidth = width;
        group.ShouldFitContentHeight = height;
        return this;
    }

    public PlacedElement Clipped(float radius = 0)
    {
        Node.GetOrAdd<ClippingArea>().CornerRadius = radius;
        return this;
    }

    public PlacedElement Hidden()
    {
        Node.SetActive(false);
        return this;
    }

    // Access to the element and its parts.

    public PlacedElement GetNode(out Node node)
    {
        node = Node;
        return this;
    }

    public PlacedElement Named(string name)
    {
        Node.Name = name;
        return this;
    }

    /// <summary>The text on a button, tab or plate.</summary>
    public PlacedElement GetLabel(out Label label) => GetComponent(out label);

    public PlacedElement GetIcon(out Icon icon) => GetComponent(out icon);
    public Button GetFirstButton() => Node.GetFirstBelow<Button>()!;

    /// <summary>
    /// Finds a component on this element or below it, by type and, if there are several, by its node's name.
    /// </summary>
    public PlacedElement GetComponent<T>([System.Diagnostics.CodeAnalysis.NotNull] out T? part, string? name = null)
        where T : class
    {
        part = (name == null ? Node : Node.Find(name))?.GetFirstBelow<T>()
            ?? throw new InvalidOperationException($"{Node.Path} has no {typeof(T).Name} {name}.");
        return this;
    }

    public PlacedElement With<T>(out T component) where T : Component, new()
    {
        component = Node.GetOrAdd<T>();
        return this;
    }

    public PlacedElement With<T>(Action<T>? set = null) where T : Component, new()
    {
        var component = Node.GetOrAdd<T>();
        set?.Invoke(component);
        return this;
    }
}

public static class NodeAlphaExtensions
{
    /// <summary>
    /// Makes a locked element and everything on it paler. Each graphic gets the
    /// alpha itself, because fading them together as a group takes longer to draw.
    /// </summary>
    public static void SetGraphicsAlpha(this Node node, float alpha)
    {
        foreach (var graphic in node.GetAllBelow<Graphic>()) graphic.Color = graphic.Color.Alpha(alpha);
    }
}

/// <summary>A component that lays itself out when it is made: screens, dialogs, widgets, rows and cards.</summary>
public abstract class UIElement : Component
{
    protected virtual void Layout(UIBuilder ui) { }

    internal void RunLayout(UIBuilder ui) => Layout(ui);
}

/// <summary>Marks a field that a widget's layout leaves empty on purpose, and gives the reason.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class IntentionallyNullAttribute(string reason) : Attribute
{
    public string Reason { get; } = reason;
}

/// <summary>Keeps a scrollbar beside the view that it belongs to, or below one that scrolls sideways.</summary>
internal sealed class ScrollbarPositioner : Component
{
    public Node Beside { get; set; } = null!;

    protected override void OnLateFrame()
    {
        var bounds = Beside.Rect.AreaInParent;
        if (Node.Get<Scrollbar>()!.Axis == Axis.Vertical)
            Node.Rect.PlaceTopLeft(bounds.Right + 4, bounds.Top, 12, bounds.Height);
        else
            Node.Rect.PlaceTopLeft(bounds.Left, bounds.Bottom + 4, bounds.Width, 12);
    }
}
