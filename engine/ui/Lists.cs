using System.Numerics;

namespace Engine;

/// <summary>Builds rows, cards or labels of one kind. Each copy is made by running the same function again.</summary>
public sealed class Template<T>(Func<Node, T> build) where T : Component
{
    /// <summary>Creates a copy below a parent. The function has to add exactly one node and return its component.</summary>
    public T Make(Node parent, bool active = true)
    {
        // Build the copy below an inactive node, so that its fields are set before its callbacks run.
        var shelf = World.Current.Shelf;
        var made = build(shelf);
        made.Node.SetActive(false);
        made.Node.MoveTo(parent);
        if (active) made.Node.SetActive(true);
        return made;
    }
}

/// <summary>
/// A scrolling list that only creates as many rows as are in view. A row is filled
/// when it comes into view, and keeps its position until it is out of view again.
/// </summary>
public sealed class RecyclingList<TItem, TRow> where TRow : Component
{
    private readonly ScrollView _view;
    private readonly Template<TRow> _template;
    private readonly Action<TRow, TItem, int> _show;
    private readonly List<TItem> _items = [];
    private readonly Dictionary<int, TRow> _rows = [];
    private readonly Stack<TRow> _free = new();
    private readonly List<int> _gone = [];
    private int _first = -1, _last = -2;
    private float _width;

    public RecyclingList(ScrollView view, Template<TRow> template, float rowHeight, Action<TRow, TItem, int> show,
        float spacing = 8, int columns = 1)
    {
        _view = view;
        _template = template;
        _show = show;
        RowHeight = rowHeight;
        Spacing = spacing;
        Columns = columns;
        view.Changed.AddPermanent(_ => Update());
    }

    public float RowHeight { get; }
    public float Spacing { get; }
    public int Columns { get; }
    public IReadOnlyList<TItem> Items => _items;

    /// <summary>The existing rows, by the index of their item.</summary>
    public IReadOnlyDictionary<int, TRow> Rows => _rows;

    /// <summary>Replaces the items. Rows in view are kept and show the new items at their index.</summary>
    public void SetItems(IEnumerable<TItem> items)
    {
        _items.Clear();
        _items.AddRange(items);
        _view.StopMovement();
        Changed(0);
    }

    public void AddItemsAt(int index, IEnumerable<TItem> items)
    {
        _items.InsertRange(Math.Clamp(index, 0, _items.Count), items);
        Changed(index);
    }

    public void RemoveItemsFrom(int index, int count)
    {
        index = Math.Clamp(index, 0, _items.Count);
        _items.RemoveRange(index, Math.Clamp(count, 0, _items.Count - index));
        Changed(index);
    }

    /// <summary>Fills the rows in view again, after their items have changed.</summary>
    public void RefreshItems()
    {
        foreach (var (index, row) in _rows) _show(row, _items[index], index);
    }

    public void ScrollTo(int index, bool toTop = false)
    {
        var top = index / Columns * (RowHeight + Spacing);
        var height = _view.Node.Rect.Height;
        var at = _view.Offset.Y;
        if (toTop || top < at) at = top;
        else if (top + RowHeight > at + height) at = top + RowHeight - height;
        _view.StopMovement();
        _view.Offset = new(0, Math.Clamp(at, 0, _view.Range.Y));
        Update();
    }

    private void Changed(int from)
    {
        var lines = (_items.Count + Columns - 1) / Columns;
        _view.Content.Rect.Height = Math.Max(0, lines * (RowHeight + Spacing) - Spacing);
        _view.Offset = Vector2.Clamp(_view.Offset, default, _view.Range);
        (_first, _last) = (-1, -2);
        Fill(from);
    }

    /// <summary>
    /// Creates and removes rows to match the view. Runs automatically when
    /// the list is scrolled; call it after the view's size has changed.
    /// </summary>
    public void Update() => Fill(int.MaxValue);

    /// <param name="changed">The index of the first changed item: from there on, existing rows are filled again, too.</param>
    private void Fill(int changed)
    {
        var step = RowHeight + Spacing;
        var top = _view.Offset.Y;
        var height = _view.Node.Rect.Height;
        var width = _view.Node.Rect.Width;
        var first = Math.Max(0, (int)(top / step)) * Columns;
        var last = Math.Min(_items.Count - 1, ((int)MathF.Ceiling((top + height) / step) + 1) * Columns - 1);
        if (first == _first && last == _last && width == _width) return;
        _first = first;
        _last = last;
        _width = width;

        _gone.Clear();
        foreach (var index in _rows.Keys)
            if (index < first || index > last) _gone.Add(index);
        foreach (var index in _gone) Free(index);
        var cell = (width - (Columns - 1) * Spacing) / Columns;
        for (var i = first; i <= last; i++)
        {
            var isNew = !_rows.TryGetValue(i, out var row);
            if (isNew) _rows[i] = row = _free.TryPop(out var free) ? free : _template.Make(_view.Content, active: false);
            row!.Node.Rect.TopLeft(i % Columns * (cell + Spacing), i / Columns * step, cell, RowHeight);
            if (!isNew && i < changed) continue;
            row.Node.SetActive(true);
            _show(row, _items[i], i);
        }

        // Sort the rows' nodes by their items, because the Tab key follows the order of the nodes, and reused rows may be anywhere.
        for (var i = first; i <= last; i++) _rows[i].Node.MoveToFront();
    }

    private void Free(int index)
    {
        var row = _rows[index];
        _rows.Remove(index);
        row.Node.SetActive(false);
        _free.Push(row);
    }
}
