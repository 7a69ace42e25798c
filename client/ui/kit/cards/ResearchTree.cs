using System.Numerics;
using Career;
using SkiaSharp;

public enum ResearchState { Done, Running, Open, Waiting, Locked }

/// <summary>One step of a tree: its column, its row, and the step that has to be done first (-1 for none).</summary>
public readonly record struct ResearchStep(int Id, int Column, int Row, int Parent, string Icon, string Name, ResearchState State);

/// <summary>
/// A research tree with its steps in columns, and a line from each step to the one
/// that it needs. Used for the factory's projects and for the team's own engine.
/// </summary>
public sealed class ResearchTree : UIElement
{
    public const float Head = 44;

    public ResearchNode[] nodes = [];
    public ScrollView view;

    /// <summary>The colour of completed steps, which depends on whose tree it is.</summary>
    public SKColor Colour { get; set; } = Theme.Bone;

    /// <summary>The colours of the plates behind the column headers; empty if there are no plates.</summary>
    public SKColor[] Plates { get; set; } = [];
    public float NodeSize { get; set; } = 60;
    public float LeastPitch { get; set; } = 84;

    /// <summary>
    /// The width at the right that another panel covers. The columns keep their positions, and the covered ones can be scrolled
    /// into view.
    /// </summary>
    public float Covered
    {
        get;
        set
        {
            field = value;
            view.Node.Rect.Fill(0, 0, value);
        }
    }

    /// <summary>Called by <see cref="Select"/> with the ID of the selected step; -1 if none is selected any more.</summary>
    public Action<int> Selected { get; set; } = _ => { };

    private readonly List<ResearchStep> _steps = [];
    private (string Text, bool Open)[] _heads = [];
    private Label[] _headTexts = [];
    private int _rows;
    private ResearchLines _lines = null!;
    private Label _note = null!;
    private int _noteColumn;
    private ToggleGroup _group = null!;
    private SKSize _laidOut;
    private ResearchNode? _chosen;
    private int _selected = -1;

    public static ResearchState Look(Project.State state) => state switch
    {
        Project.State.Complete => ResearchState.Done,
        Project.State.InProgress => ResearchState.Running,
        Project.State.Idle => ResearchState.Open,
        Project.State.Locked or Project.State.LockedHQ => ResearchState.Locked,
        _ => ResearchState.Waiting,
    };

    protected override void Layout(Ui ui)
    {
        ui.ScrollArea(out view).Fill();
        (view.Horizontal, view.Vertical, view.Bar!.Axis) = (true, false, Axis.Horizontal);
        var content = new Ui(view.Content);
        content.Put("Lines", out _lines).Fill();
        _lines.Tree = this;
        content.Text(out _note, "", TextStyles.LiveS, TextColour.Soft, Align.Centre);
        _group = view.Content.Add<ToggleGroup>();
    }

    /// <summary>Shows a note below a column's header, such as when the column will open.</summary>
    public void ShowNote(int column, string text)
    {
        (_noteColumn, _note.Text) = (column, text);
        _laidOut = default;
    }

    /// <param name="heads">The heading of each column, and whether the column is open.</param>
    public void Setup(IEnumerable<ResearchStep> steps, (string Text, bool Open)[] heads)
    {
        _steps.Clear();
        _steps.AddRange(steps);
        _rows = _steps.Max(step => step.Row) + 1;
        var content = new Ui(view.Content);
        if (nodes.Length != _steps.Count || _heads.Length != heads.Length)
        {
            foreach (var old in nodes) old.Node.Destroy();
            foreach (var old in _headTexts) old.Node.Destroy();
            nodes = content.Many<ResearchNode>(_steps.Count);
            _headTexts = [.. heads.Select(_ =>
            {
                content.Text(out var label, "", TextStyles.NameM, align: Align.Centre);
                return label;
            })];
            foreach (var node in nodes)
            {
                node.toggle.Group = _group;
                node.toggle.Changed.Add(on =>
                {
                    if (on) Select(node.Step.Id);
                });
            }
        }
        _heads = heads;
        for (var i = 0; i < nodes.Length; i++) nodes[i].Setup(_steps[i], Colour);
        for (var i = 0; i < heads.Length; i++) (_headTexts[i].Text, _headTexts[i].Color) = (heads[i].Text, i < Plates.Length ? Theme.TextOn(Plates[i]) : heads[i].Open ? Theme.Bone : Theme.Bone3);
        _laidOut = default;
        Place();
    }

    public void Select(int id)
    {
        // The player can't switch the last toggle off by pressing it. But after a step's card has been closed, none may be on, so
        // that the same step can be opened again.
        _group.AllowOff = true;
        foreach (var node in nodes) node.toggle.SetQuietly(node.Step.Id == id);
        _group.AllowOff = false;
        Selected(id);
        _laidOut = default;
        // Scroll only to a step that has just been selected. After a mere update, the tree stays where the player has scrolled to.
        if (id != _selected) _chosen = Array.Find(nodes, node => node.Step.Id == id);
        _selected = id;
    }

    /// <summary>Shows the progress of the current step, from 0 to 1.</summary>
    public void ShowProgress(string timeLeft, float done)
    {
        foreach (var node in nodes)
            if (node.Step.State == ResearchState.Running) node.ShowProgress(timeLeft, done);
    }

    protected override void OnLateFrame() => Place();

    private float Pitch => Math.Max(LeastPitch, Node.Rect.Width / Math.Max(1, _heads.Length));
    internal float ColumnLeft(int column) => column * Pitch;
    internal SKPoint Middle(in ResearchStep step) => new((step.Column + .5f) * Pitch, Head + (step.Row + .5f) * (Node.Rect.Height - Head) / _rows - 12);
    internal IReadOnlyList<ResearchStep> Steps => _steps;
    internal IReadOnlyList<(string Text, bool Open)> Heads => _heads;

    private void Place()
    {
        var size = new SKSize(Node.Rect.Width, Node.Rect.Height);
        if (size == _laidOut || _heads.Length == 0) return;
        _laidOut = size;
        var at = view.Offset;
        view.Content.Rect.TopLeft(0, 0, Pitch * _heads.Length, size.Height);
        view.Offset = Vector2.Clamp(at, default, view.Range);
        for (var i = 0; i < _headTexts.Length; i++) _headTexts[i].Node.Rect.TopLeft(ColumnLeft(i), 10, Pitch, 22);
        _note.Node.Rect.TopLeft(ColumnLeft(_noteColumn), 31, Pitch, 18);
        for (var i = 0; i < nodes.Length; i++)
        {
            var middle = Middle(_steps[i]);
            nodes[i].Node.Rect.TopLeft(middle.X - Pitch / 2, middle.Y - NodeSize / 2, Pitch, NodeSize + 38);
            nodes[i].toggle.Node.Rect.TopLeft((Pitch - NodeSize) / 2, 0, NodeSize, NodeSize);
        }
        _lines.Repaint();
        if (_chosen != null) view.Show(_chosen.Node, 0);
        _chosen = null;
    }
}

/// <summary>Draws the background of the columns, and the lines between the steps.</summary>
internal sealed class ResearchLines : Graphic
{
    public ResearchTree? Tree { get; set; }

    public ResearchLines() => CatchesTouches = false;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Tree is not { } tree) return;
        // All open columns share one panel. The locked ones are darker.
        var open = tree.Heads.Count(static head => head.Open);
        var edge = tree.ColumnLeft(open);
        if (open < tree.Heads.Count) canvas.Fill(rect, Theme.Dark0.Alpha(.62f), Theme.PanelCorner);
        if (open > 0) SurfaceGraphic.Paint(canvas, rect with { Right = edge }, Surface.Panel);
        for (var i = 1; i < tree.Heads.Count; i++)
            if (i != open) canvas.Fill(Shapes.At(tree.ColumnLeft(i), 12, 1, rect.Height - 24), Theme.Line);
        for (var i = 0; i < tree.Plates.Length; i++)
        {
            using var plate = Shapes.LeanBox(Shapes.At((tree.ColumnLeft(i) + tree.ColumnLeft(i + 1)) / 2 - 20, 8, 40, 24));
            canvas.Fill(plate, tree.Plates[i]);
        }
        foreach (var step in tree.Steps)
        {
            var parent = tree.Steps.FirstOrDefault(other => other.Id == step.Parent);
            if (step.Parent < 0 || parent.Icon == null) continue;
            var (from, to) = (tree.Middle(parent), tree.Middle(step));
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
                // The line slants forward to the next row, like a main button.
                var bend = to.X - tree.NodeSize / 2 - 6;
                builder.LineTo(bend - 22, from.Y);
                builder.LineTo(bend, to.Y);
            }
            builder.LineTo(to);
            using var line = builder.Detach();
            canvas.Stroke(line, colour, width);
        }
    }
}

/// <summary>One step of the tree: its icon on a tile, and its name if it can be started now.</summary>
public sealed class ResearchNode : UIElement
{
    public Toggle toggle;
    public Label nameText, timeRemainingText;
    private ResearchFace _face = null!;

    public ResearchStep Step { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Put("Tile", out toggle).With(out _face);
        ui.Text(out nameText, "", TextStyles.Small, align: Align.Centre).AlongBottom(34, 0, 2, 2);
        (nameText.Wrap, nameText.MaxLines, nameText.Vertical) = (true, 2, Align.Start);
        nameText.Style = TextStyles.Small with { Size = 13, LineHeight = 15, Width = 75, Weight = 600 };
        ui.Text(out timeRemainingText, "", TextStyles.LiveM, align: Align.Centre).AlongBottom(24, 10);
    }

    public void Setup(in ResearchStep step, SKColor colour)
    {
        Step = step;
        (_face.Step, _face.Done) = (step, colour);
        _face.Repaint();
        var named = step.State is ResearchState.Open;
        nameText.SetLocalisedText(step.Name);
        nameText.SetActive(named);
        timeRemainingText.SetActive(step.State == ResearchState.Running);
    }

    public void ShowProgress(string timeLeft, float done)
    {
        timeRemainingText.Text = timeLeft;
        _face.Progress = done;
        _face.Repaint();
    }
}

internal sealed class ResearchFace : ControlFace
{
    public ResearchStep Step { get; set; }
    public SKColor Done { get; set; }
    public float Progress { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        var bright = Step.State is ResearchState.Open or ResearchState.Running;
        Sink(canvas, rect);
        if (Step.State != ResearchState.Locked) Shadow.Raised.Draw(canvas, rect);
        var (top, bottom) = Step.State switch
        {
            ResearchState.Done => (Theme.Mix(Done, SKColors.White, .08f), Theme.Mix(Done, Theme.Dark0, .22f)),
            ResearchState.Open or ResearchState.Running => (Theme.Hex("4B5378"), Theme.Hex("39405F")),
            ResearchState.Waiting => (Theme.Dark3Top, Theme.Dark3Bottom),
            _ => (Theme.Dark1, Theme.Dark1),
        };
        canvas.Fill(rect, Shapes.Down(rect, top, bottom), Theme.PanelCorner);
        if (bright) canvas.Outline(rect, Theme.Bone.Alpha(Step.State == ResearchState.Running ? .25f : .9f), 2, Theme.PanelCorner);
        if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.08f * state.Hover), Theme.PanelCorner);
        if (Step.State == ResearchState.Running)
        {
            // The line round the tile shows the progress of the step.
            using var edge = new SKPathBuilder();
            edge.AddRoundRect(new SKRoundRect(rect.Inset(1.5f, 1.5f), Theme.PanelCorner - 1));
            using var path = edge.Detach();
            using var measure = new SKPathMeasure(path);
            using var part = new SKPathBuilder();
            measure.GetSegment(0, measure.Length * Progress, part, true);
            using var line = part.Detach();
            canvas.Stroke(line, Theme.Bone, 3);
        }
        if (state.On > 0) canvas.Fill(rect.Inset(-3 * state.On, -3 * state.On), Shapes.Down(rect, Theme.ChosenTop.Alpha(state.On), Theme.ChosenFoot.Alpha(state.On)), Theme.PanelCorner);
        var colour = state.On > .5f ? Theme.OnBone : Step.State switch
        {
            ResearchState.Done => Theme.TextOn(Done),
            ResearchState.Open or ResearchState.Running => Theme.Bone,
            ResearchState.Waiting => Theme.Bone2.Alpha(.8f),
            _ => Theme.Bone3.Alpha(.5f),
        };
        var size = rect.Width * .5f;
        IconArt.Draw(canvas, Step.Icon, Shapes.At(rect.MidX - size / 2, rect.MidY - size / 2, size, size), colour);
    }
}
