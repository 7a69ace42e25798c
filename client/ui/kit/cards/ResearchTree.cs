using System.Numerics;
using Career;
using SkiaSharp;

public enum ResearchState { Done, Running, Open, Waiting, Locked }

/// <summary>One step of a tree: its column, its row, and the step that has to be done first (-1 for none).</summary>
public readonly record struct ResearchStep(
    int Id,
    int Column,
    int Row,
    int ParentId,
    string Icon,
    string Name,
    ResearchState State);

/// <summary>
/// A research tree with its steps in columns, and a line from each step to the one
/// that it needs. Used for the factory's projects and for the team's own engine.
/// </summary>
public sealed class ResearchTree : UIElement
{
    public const float Head = 44;

    public ResearchNode[] nodes = [];
    public ScrollView view;

    /// <summary>
    /// The colour of completed steps: the team's colour for factory projects, the engine's colour for engine research.
    /// </summary>
    public SKColor Colour { get; set; } = Theme.Bone;

    /// <summary>The background colour of each column header; empty if the headers have no background.</summary>
    public SKColor[] HeaderBackgroundColours { get; set; } = [];
    public float NodeSize { get; set; } = 60;
    public float MinColumnWidth { get; set; } = 84;

    /// <summary>
    /// The width of the panel that covers the right side of the tree. The columns
    /// don't become narrower. The player can scroll the covered columns into view.
    /// </summary>
    public float WidthCoveredByPanel
    {
        get;
        set
        {
            field = value;
            view.Node.Rect.Fill(0, 0, value);
        }
    }

    /// <summary>
    /// Called by <see cref="SelectStep"/> with the ID of the selected step; -1 if none is selected any more.
    /// </summary>
    public Action<int> OnSelected { get; set; } = _ => { };

    private readonly List<ResearchStep> _steps = [];
    private (string Text, bool Open)[] _columnHeaders = [];
    private Label[] _headerLabels = [];
    private int _rowCount;
    private ResearchTreeBackground _connectingLines = null!;
    private Label _columnSubheadingLabel = null!;
    private int _columnWithSubheading;
    private ToggleGroup _toggleGroup = null!;
    private SKSize _laidOutSize;
    private ResearchNode? _nodeToScrollTo;
    private int _selectedId = -1;

    public static ResearchState GetResearchState(Project.State state) => state switch
    {
        Project.State.Complete => ResearchState.Done,
        Project.State.InProgress => ResearchState.Running,
        Project.State.Idle => ResearchState.Open,
        Project.State.Locked or Project.State.LockedHQ => ResearchState.Locked,
        _ => ResearchState.Waiting,
    };

    protected override void Layout(UIBuilder ui)
    {
        ui.ScrollableArea(out view).Fill();
        view.Horizontal = true;
        view.Vertical = false;
        view.Bar!.Axis = Axis.Horizontal;
        var content = new UIBuilder(view.Content);
        content.Put("Lines", out _connectingLines).Fill();
        _connectingLines.Tree = this;
        content.Text(out _columnSubheadingLabel, "", TextStyles.SlantedNameSmall, TextColour.Soft, Align.Centre);
        _toggleGroup = view.Content.Add<ToggleGroup>();
    }

    /// <summary>Shows a note below a column's header, such as when the column will open.</summary>
    public void ShowColumnSubheading(int column, string text)
    {
        _columnWithSubheading = column;
        _columnSubheadingLabel.Text = text;
        _laidOutSize = default;
    }

    /// <param name="headers">The heading of each column, and whether the column is unlocked.</param>
    public void Setup(IEnumerable<ResearchStep> steps, (string Text, bool Open)[] headers)
    {
        _steps.Clear();
        _steps.AddRange(steps);
        _rowCount = _steps.Max(step => step.Row) + 1;
        var content = new UIBuilder(view.Content);
        if (nodes.Length != _steps.Count || _columnHeaders.Length != headers.Length)
        {
            foreach (var oldElement in nodes) oldElement.Node.Destroy();
            foreach (var oldElement in _headerLabels) oldElement.Node.Destroy();
            nodes = content.AddMany<ResearchNode>(_steps.Count);
            _headerLabels =
            [
                .. headers.Select(_ =>
                {
                    content.Text(out var label, "", TextStyles.NameMedium, alignment: Align.Centre);
                    return label;
                })
            ];
            foreach (var node in nodes)
            {
                node.toggle.Group = _toggleGroup;
                node.toggle.Changed.Add(on =>
                {
                    if (on) SelectStep(node.Step.Id);
                });
            }
        }
        _columnHeaders = headers;
        for (var i = 0; i < nodes.Length; i++) nodes[i].Setup(_steps[i], Colour);
        for (var i = 0; i < headers.Length; i++)
        {
            _headerLabels[i].Text = headers[i].Text;
            if (i < HeaderBackgroundColours.Length)
                _headerLabels[i].Color = Theme.GetTextColourOn(HeaderBackgroundColours[i]);
            else
                _headerLabels[i].Color = headers[i].Open ? Theme.Bone : Theme.FaintTextColour;
        }
        _laidOutSize = default;
        LayoutColumns();
    }

    public void SelectStep(int id)
    {
        // Allow all toggles to be off for a moment, because no step is selected after the player has closed a step's
        // card. Otherwise the toggle of that step would stay on, and the player couldn't open the card again.
        _toggleGroup.CanAllBeOff = true;
        foreach (var node in nodes) node.toggle.SetWithoutEvent(node.Step.Id == id);
        _toggleGroup.CanAllBeOff = false;
        OnSelected(id);
        _laidOutSize = default;
        // Scroll only to a step that has just been selected. After a
        // mere update, the tree stays where the player has scrolled to.
        if (id != _selectedId) _nodeToScrollTo = Array.Find(nodes, node => node.Step.Id == id);
        _selectedId = id;
    }

    /// <summary>
    /// Shows how far the running research step is: the time left, and the finished share, from 0 to 1.
    /// </summary>
    public void ShowProgress(string timeLeftText, float done)
    {
        foreach (var node in nodes)
            if (node.Step.State == ResearchState.Running)
                node.ShowProgress(timeLeftText, done);
    }

    protected override void OnLateFrame() => LayoutColumns();

    private float ColumnWidth => Math.Max(MinColumnWidth, Node.Rect.Width / Math.Max(1, _columnHeaders.Length));
    internal float GetColumnX(int column) => column * ColumnWidth;

    internal SKPoint GetStepCentre(in ResearchStep step) => new((step.Column + .5f) * ColumnWidth,
        Head + (step.Row + .5f) * (Node.Rect.Height - Head) / _rowCount - 12);

    internal IReadOnlyList<ResearchStep> Steps => _steps;
    internal IReadOnlyList<(string Text, bool Open)> ColumnHeaders => _columnHeaders;

    private void LayoutColumns()
    {
        var size = new SKSize(Node.Rect.Width, Node.Rect.Height);
        if (size == _laidOutSize || _columnHeaders.Length == 0) return;
        _laidOutSize = size;
        var scrollOffset = view.Offset;
        view.Content.Rect.PlaceTopLeft(0, 0, ColumnWidth * _columnHeaders.Length, size.Height);
        view.Offset = Vector2.Clamp(scrollOffset, default, view.Range);
        for (var i = 0; i < _headerLabels.Length; i++)
            _headerLabels[i].Node.Rect.PlaceTopLeft(GetColumnX(i), 10, ColumnWidth, 22);
        _columnSubheadingLabel.Node.Rect.PlaceTopLeft(GetColumnX(_columnWithSubheading), 31, ColumnWidth, 18);
        for (var i = 0; i < nodes.Length; i++)
        {
            var centre = GetStepCentre(_steps[i]);
            nodes[i].Node.Rect.PlaceTopLeft(centre.X - ColumnWidth / 2, centre.Y - NodeSize / 2, ColumnWidth,
                NodeSize + 38);
            nodes[i].toggle.Node.Rect.PlaceTopLeft((ColumnWidth - NodeSize) / 2, 0, NodeSize, NodeSize);
        }
        _connectingLines.Repaint();
        if (_nodeToScrollTo != null) view.Show(_nodeToScrollTo.Node, 0);
        _nodeToScrollTo = null;
    }
}

/// <summary>Draws the background of the columns, and the lines between the steps.</summary>
internal sealed class ResearchTreeBackground : Graphic
{
    public ResearchTree? Tree { get; set; }

    public ResearchTreeBackground() => CatchesTouches = false;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Tree is not { } tree) return;
        // All open columns share one panel. The locked ones are darker.
        var unlockedColumnCount = tree.ColumnHeaders.Count(static head => head.Open);
        var unlockedColumnsRightEdge = tree.GetColumnX(unlockedColumnCount);
        if (unlockedColumnCount < tree.ColumnHeaders.Count)
            canvas.Fill(rect, Theme.DarkestNavy.Alpha(.62f), Theme.PanelCornerRadius);
        if (unlockedColumnCount > 0)
            UIElementBackground.Paint(canvas, rect with { Right = unlockedColumnsRightEdge }, Surface.Panel);
        for (var i = 1; i < tree.ColumnHeaders.Count; i++)
            if (i != unlockedColumnCount)
                canvas.Fill(ShapeUtility.At(tree.GetColumnX(i), 12, 1, rect.Height - 24), Theme.LineColour);
        for (var i = 0; i < tree.HeaderBackgroundColours.Length; i++)
        {
            using var headerBackground =
                ShapeUtility.SlantedBox(ShapeUtility.At((tree.GetColumnX(i) + tree.GetColumnX(i + 1)) / 2 - 20, 8, 40,
                    24));
            canvas.Fill(headerBackground, tree.HeaderBackgroundColours[i]);
        }
        foreach (var step in tree.Steps)
        {
            var parent = tree.Steps.FirstOrDefault(other => other.Id == step.ParentId);
            if (step.ParentId < 0 || parent.Icon == null) continue;
            var from = tree.GetStepCentre(parent);
            var to = tree.GetStepCentre(step);
            var (colour, width) = step.State switch
            {
                ResearchState.Done => (tree.Colour, 5f),
                ResearchState.Running => (Theme.Bone, 3f),
                ResearchState.Open => (Theme.Bone.Alpha(.5f), 3f),
                _ => (Theme.Bone.Alpha(.16f), 2f),
            };
            using var builder = new SKPathBuilder();
            builder.MoveTo(from);
            if (from.Y != to.Y)
            {
                // If the two steps are in different rows, the line slants
                // up or down just before it reaches the second step.
                var bendX = to.X - tree.NodeSize / 2 - 6;
                builder.LineTo(bendX - 22, from.Y);
                builder.LineTo(bendX, to.Y);
            }
            builder.LineTo(to);
            using var linePath = builder.Detach();
            canvas.Stroke(linePath, colour, width);
        }
    }
}

/// <summary>One step of the tree: its icon on a tile, and its name if it can be started now.</summary>
public sealed class ResearchNode : UIElement
{
    public Toggle toggle;
    public Label nameText, timeRemainingText;
    private ResearchNodeGraphic _tileGraphic = null!;

    public ResearchStep Step { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Tile", out toggle).With(out _tileGraphic);
        ui.Text(out nameText, "", TextStyles.Small, alignment: Align.Centre).AlongBottom(34, 0, 2, 2);
        nameText.Wrap = true;
        nameText.MaxLines = 2;
        nameText.Vertical = Align.Start;
        nameText.Style = TextStyles.Small with { Size = 13, LineHeight = 15, Width = 75, Weight = 600 };
        ui.Text(out timeRemainingText, "", TextStyles.SlantedNameMedium, alignment: Align.Centre).AlongBottom(24, 10);
    }

    public void Setup(in ResearchStep step, SKColor colour)
    {
        Step = step;
        _tileGraphic.Step = step;
        _tileGraphic.Done = colour;
        _tileGraphic.Repaint();
        var isNameShown = step.State is ResearchState.Open;
        nameText.SetLocalisedText(step.Name);
        nameText.SetActive(isNameShown);
        timeRemainingText.SetActive(step.State == ResearchState.Running);
    }

    public void ShowProgress(string timeLeftText, float done)
    {
        timeRemainingText.Text = timeLeftText;
        _tileGraphic.Progress = done;
        _tileGraphic.Repaint();
    }
}

internal sealed class ResearchNodeGraphic : UIControlGraphic
{
    public ResearchStep Step { get; set; }
    public SKColor Done { get; set; }
    public float Progress { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        var isBright = Step.State is ResearchState.Open or ResearchState.Running;
        TransformWhilePressed(canvas, rect);
        if (Step.State != ResearchState.Locked) Shadow.RaisedControl.Draw(canvas, rect);
        var (topColour, bottomColour) = Step.State switch
        {
            ResearchState.Done => (Theme.Mix(Done, SKColors.White, .08f), Theme.Mix(Done, Theme.DarkestNavy, .22f)),
            ResearchState.Open or ResearchState.Running => (Theme.FromHex("4B5378"), Theme.FromHex("39405F")),
            ResearchState.Waiting => (Theme.DarkControlTopColour, Theme.DarkControlBottomColour),
            _ => (Theme.DarkerNavy, Theme.DarkerNavy),
        };
        canvas.Fill(rect, ShapeUtility.Down(rect, topColour, bottomColour), Theme.PanelCornerRadius);
        if (isBright)
            canvas.Outline(rect, Theme.Bone.Alpha(Step.State == ResearchState.Running ? .25f : .9f), 2,
                Theme.PanelCornerRadius);
        if (state.HoverAmount > 0)
            canvas.Fill(rect, Theme.Bone.Alpha(.08f * state.HoverAmount), Theme.PanelCornerRadius);
        if (Step.State == ResearchState.Running)
        {
            // The line round the tile shows the progress of the step.
            using var outline = new SKPathBuilder();
            outline.AddRoundRect(new SKRoundRect(rect.Inset(1.5f, 1.5f), Theme.PanelCornerRadius - 1));
            using var path = outline.Detach();
            using var pathMeasure = new SKPathMeasure(path);
            using var part = new SKPathBuilder();
            pathMeasure.GetSegment(0, pathMeasure.Length * Progress, part, true);
            using var progressLine = part.Detach();
            canvas.Stroke(progressLine, Theme.Bone, 3);
        }
        if (state.ToggleAnimationProgress > 0)
            canvas.Fill(rect.Inset(-3 * state.ToggleAnimationProgress, -3 * state.ToggleAnimationProgress),
                ShapeUtility.Down(rect, Theme.SelectedControlTopColour.Alpha(state.ToggleAnimationProgress),
                    Theme.SelectedControlBottomColour.Alpha(state.ToggleAnimationProgress)), Theme.PanelCornerRadius);
        var colour = state.ToggleAnimationProgress > .5f
            ? Theme.TextOnLight
            : Step.State switch
            {
                ResearchState.Done => Theme.GetTextColourOn(Done),
                ResearchState.Open or ResearchState.Running => Theme.Bone,
                ResearchState.Waiting => Theme.SoftTextColour.Alpha(.8f),
                _ => Theme.FaintTextColour.Alpha(.5f),
            };
        var size = rect.Width * .5f;
        IconArt.Draw(canvas, Step.Icon, ShapeUtility.At(rect.MidX - size / 2, rect.MidY - size / 2, size, size),
            colour);
    }
}
