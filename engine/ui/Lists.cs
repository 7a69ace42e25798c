using System.Numerics;

namespace Engine;

/// <summary>Builds rows, cards or labels of one kind. Each copy is made by running the same function again.</summary>
public sealed class ComponentFactory<T>(Func<Node, T> build) where T : Component
{
    /// <summary>
    /// Creates a copy below a parent with <c>build</c>, which has to add exactly one node and return its component.
    /// </summary>
    public T Create(Node parent, bool active = true)
    {
        // Build the copy below an inactive node, so that its fields are set before its callbacks run.
        var inactiveParent = World.Current.InactiveParentForNewNodes;
        var copy = build(inactiveParent);
        copy.Node.SetActive(false);
        copy.Node.MoveTo(parent);
        if (active) copy.Node.SetActive(true);
        return copy;
    }
}

/// <summary>
/// A scrolling list that only creates as many rows as are in view. A row is filled
/// when it comes into view, and keeps its position until it is out of view again.
/// </summary>
public sealed class RecyclingList<TItem, TRow> where TRow : Component
{
    private readonly ScrollView _scrollView;
    private readonly ComponentFactory<TRow> _template;
    private readonly Action<TRow, TItem, int> _fillRow;
    private readonly List<TItem> _items = [];
    private readonly Dictionary<int, TRow> _rows = [];
    private readonly Stack<TRow> _unusedRows = new();
    private readonly List<int> _indexesOutOfView = [];
    private int _firstIndexInView = -1, _lastIndexInView = -2;
    private float _listWidthAtLastFill;

    public RecyclingList(ScrollView view, ComponentFactory<TRow> template, float rowHeight,
        Action<TRow, TItem, int> show, float spacing = 8, int columnCount = 1)
    {
        _scrollView = view;
        _template = template;
        _fillRow = show;
        RowHeight = rowHeight;
        Spacing = spacing;
        ColumnCount = columnCount;
        view.Changed.AddPermanent(_ => Update());
    }

    public float RowHeight { get; }
    public float Spacing { get; }
    public int ColumnCount { get; }
    public IReadOnlyList<TItem> Items => _items;

    /// <summary>The existing rows, by the index of their item.</summary>
    public IReadOnlyDictionary<int, TRow> Rows => _rows;

    /// <summary>Replaces the items. Rows in view are kept and show the new items at their index.</summary>
    public void SetItems(IEnumerable<TItem> items)
    {
        _items.Clear();
        _items.AddRange(items);
        _scrollView.StopMovement();
        OnItemsChanged(0);
    }

    public void AddItemsAt(int index, IEnumerable<TItem> items)
    {
        _items.InsertRange(Math.Clamp(index, 0, _items.Count), items);
        OnItemsChanged(index);
    }

    public void RemoveItemsFrom(int index, int count)
    {
        index = Math.Clamp(index, 0, _items.Count);
        _items.RemoveRange(index, Math.Clamp(count, 0, _items.Count - index));
        OnItemsChanged(index);
    }

    /// <summary>Fills the rows in view again, after their items have changed.</summary>
    public void RefreshItems()
    {
        foreach (var (index, row) in _rows) _fillRow(row, _items[index], index);
    }

    public void ScrollTo(int index, bool shouldAlignToTop = false)
    {
        var top = index / ColumnCount * (RowHeight + Spacing);
        var height = _scrollView.Node.Rect.Height;
        var scrollOffset = _scrollView.Offset.Y;
        if (shouldAlignToTop || top < scrollOffset)
            scrollOffset = top;
        else if (top + RowHeight > scrollOffset + height) scrollOffset = top + RowHeight - height;
        _scrollView.StopMovement();
        _scrollView.Offset = new(0, Math.Clamp(scrollOffset, 0, _scrollView.Range.Y));
        Update();
    }

    private void OnItemsChanged(int from)
    {
        var rowCount = (_items.Count + ColumnCount - 1) / ColumnCount;
        _scrollView.Content.Rect.Height = Math.Max(0, rowCount * (RowHeight + Spacing) - Spacing);
        _scrollView.Offset = Vector2.Clamp(_scrollView.Offset, default, _scrollView.Range);
        _firstIndexInView = -1;
        _lastIndexInView = -2;
        Fill(from);
    }

    /// <summary>
    /// Creates and removes rows to match the view. Runs automatically when
    /// the list is scrolled; call it after the view's size has changed.
    /// </summary>
    public void Update() => Fill(int.MaxValue);

    /// <param name="firstChangedIndex">
    /// The index of the first changed item. Existing rows from this index on are filled again.
    /// </param>
    private void Fill(int firstChangedIndex)
    {
        var step = RowHeight + Spacing;
        var top = _scrollView.Offset.Y;
        var height = _scrollView.Node.Rect.Height;
        var width = _scrollView.Node.Rect.Width;
        var first = Math.Max(0, (int)(top / step)) * ColumnCount;
        var last = Math.Min(_items.Count - 1, ((int)MathF.Ceiling((top + height) / step) + 1) * ColumnCount - 1);
        if (first == _firstIndexInView && last == _lastIndexInView && width == _listWidthAtLastFill) return;
        _firstIndexInView = first;
        _lastIndexInView = last;
        _listWidthAtLastFill = width;

        _indexesOutOfView.Clear();
        foreach (var index in _rows.Keys)
            if (index < first || index > last)
                _indexesOutOfView.Add(index);
        foreach (var index in _indexesOutOfView) Free(index);
        var cellWidth = (width - (ColumnCount - 1) * Spacing) / ColumnCount;
        for (var i = first; i <= last; i++)
        {
            var isNew = !_rows.TryGetValue(i, out var row);
            if (isNew)
                _rows[i] = row = _unusedRows.TryPop(out var free)
                    ? free
                    : _template.Create(_scrollView.Content, active: false);
            row!.Node.Rect.PlaceTopLeft(i % ColumnCount * (cellWidth + Spacing), i / ColumnCount * step, cellWidth,
                RowHeight);
            if (!isNew && i < firstChangedIndex) continue;
            row.Node.SetActive(true);
            _fillRow(row, _items[i], i);
        }

        // Sort the rows' nodes by their items, because the Tab key follows
        // the order of the nodes, and reused rows may be anywhere.
        for (var i = first; i <= last; i++) _rows[i].Node.MoveToFront();
    }

    private void Free(int index)
    {
        var row = _rows[index];
        _rows.Remove(index);
        row.Node.SetActive(false);
        _unusedRows.Push(row);
    }
}
