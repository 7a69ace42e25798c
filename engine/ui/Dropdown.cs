/*
 * Builds the list of rows anew each time the control is pressed, as child nodes with a button
 * each, and destroys it on closing. A click on a row closes the list and sets Value, which updates
 * the label and raises Changed. OnFrame closes the list when the player presses elsewhere.
 */
namespace Engine;

/// <summary>Lets the player choose one of a few texts from a list that opens below the control.</summary>
public sealed class Dropdown : Control
{
    private int _chosenIndex;
    private Node? _openList;

    public List<string> Options { get; } = [];
    public SubscribableEvent<int> Changed { get; } = new();

    /// <summary>The label that shows the chosen text.</summary>
    public Label? Label
    {
        get;
        set
        {
            field = value;
            Show();
        }
    }

    /// <summary>
    /// Called for each row of the open list, to set its colours and sizes. Receives the row's button and label.
    /// </summary>
    public Action<Button, Label>? StyleRow { get; set; }

    public float RowHeight { get; set; } = 40;
    public bool IsOpen => _openList.IsAlive();

    public int Value
    {
        get => _chosenIndex;
        set
        {
            // Fill Options first: with three options 7 becomes 2, but with none every value
            // becomes 0.
            value = Math.Clamp(value, 0, Math.Max(0, Options.Count - 1));
            if (_chosenIndex == value) return;
            _chosenIndex = value;
            Show();
            Changed.Raise(value);
        }
    }

    private void Show()
    {
        // The index can lie past the end if Options is empty or has been shortened; the label is
        // then blank.
        if (Label != null) Label.Text = _chosenIndex < Options.Count ? Options[_chosenIndex] : "";
    }

    protected internal override void OnActivate()
    {
        base.OnActivate();
        Show();
    }

    protected override void OnPress()
    {
        if (IsOpen)
            Close();
        else
            Open();
    }

    private void Open()
    {
        // Stays inactive until all rows are built and styled. Being below the control's node, it
        // counts as part of it in OnFrame.
        var list = _openList = new Node("Options", Node, active: false);
        list.Rect.PlaceAlongTop(Options.Count * RowHeight, Node.Rect.Height);
        var canvas = list.Add<Canvas>();
        canvas.HasOwnSortingOrder = true;
        canvas.SortingOrder = 45;
        for (var i = 0; i < Options.Count; i++)
        {
            // Each row needs its own copy, because the handlers would otherwise share i and see
            // its final value.
            var index = i;
            var row = new Node(Options[i], list);
            row.Rect.PlaceAlongTop(RowHeight, i * RowHeight);
            var button = row.Add<Button>();
            var text = new Node("Text", row).Add<Label>();
            text.Node.Rect.Fill(16, 0, 16);
            text.Text = Options[i];
            if (StyleRow == null)
                row.Add<Image>().Color = new SkiaSharp.SKColor(0xFF242940);
            else
                StyleRow(button, text);
            button.Clicked.AddPermanent(() =>
            {
                // Closes first, so that handlers of Changed find the dropdown closed.
                Close();
                Value = index;
            });
        }
        list.SetActive(true);
    }

    private void Close()
    {
        _openList?.Destroy();
        _openList = null;
    }

    protected internal override void OnFrame()
    {
        // A press on the control itself is left to OnPress, which would otherwise find the list
        // closed and open it again. A press on no node at all also closes it.
        if (IsOpen && Input.WasPointerPressed && Input.FindNodeAt(Input.PointerPosition)?.IsAtOrBelow(Node) != true)
            Close();
    }

    protected internal override void OnDeactivate()
    {
        base.OnDeactivate();
        Close();
    }
}
