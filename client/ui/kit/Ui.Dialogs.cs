public sealed partial class Ui
{
    /// <summary>Lays out a dialog with a message and one button.</summary>
    public void Notice(Action<DialogFrame> content) => Dialog(376, 0, content);

    /// <summary>Lays out a dialog with a question and two buttons.</summary>
    public void Question(Action<DialogFrame> content) => Dialog(376, 0, content);

    /// <summary>Lays out a dialog that shows a reward in front of sun rays.</summary>
    public void RewardCard(Action<DialogFrame> content) => Dialog(376, 576, frame =>
    {
        frame.Panel.Put<FieldGraphic>("Sky", out var sky).AlongTop(420).Node.MoveToBack();
        (sky.Kind, sky.Head, sky.Sinks) = (Field.Reward, true, 190);
        content(frame);
    });

    /// <summary>Lays out a dialog with a list.</summary>
    public void ListDialog(Action<DialogFrame> content) => Dialog(560, 560, content);

    /// <summary>Lays out a dialog with a few fields to fill in.</summary>
    public void FormDialog(Action<DialogFrame> content) => Dialog(560, 0, content);

    /// <summary>Lays out a wide dialog, for things that are compared side by side.</summary>
    public void WideDialog(float width, float height, Action<DialogFrame> content) => Dialog(width, height, content);

    private void Dialog(float width, float height, Action<DialogFrame> content)
    {
        Node.Rect.Fill();
        Put<Graphic>("Scrim", out var scrim).Fill(-2, -2, -2, -2);
        scrim.Painter = static (canvas, rect) => canvas.DrawColor(Theme.Scrim, SkiaSharp.SKBlendMode.SrcOver);
        var box = Box(name: "Dialog").Centre(width, height).On(Surface.Dialog);
        var animator = box.Node.Add<Animator>();
        animator.Add("Enter", Motions.EnterGrowing);
        animator.DefaultState = "Enter";
        var frame = new DialogFrame(new Ui(box.Node), width, height);
        content(frame);
    }

    /// <summary>Lays out a dialog that covers the whole screen and, after a moment, shows a loading spinner.</summary>
    public void Waiting()
    {
        Node.Rect.Fill();
        Put<Graphic>("Scrim", out var scrim).Fill();
        scrim.Painter = static (_, _) => { };
        Put<LoadingSpinner>("Waiting", out _).Centre(96, 40);
    }
}

/// <summary>The parts of a dialog, from top to bottom.</summary>
public sealed class DialogFrame
{
    private readonly Ui _column;
    private readonly bool _fits;
    private readonly float _width;
    private bool _isCentred, _hasAction;

    internal DialogFrame(Ui panel, float width, float height)
    {
        Panel = panel;
        _width = width;
        _fits = height == 0;
        var node = panel.Node;
        if (!_fits) node = panel.Box(name: "Content").Node;
        var column = node.Add<VerticalGroup>();
        column.Padding = Theme.Margin;
        column.Spacing = 12;
        column.FitHeight = _fits;
        _column = new Ui(node);
    }

    /// <summary>The whole dialog, for elements with a position of their own, such as pictures.</summary>
    public Ui Panel { get; }

    /// <summary>The column between the title and the buttons.</summary>
    public Ui Content => _column;

    /// <summary>A picture at the top, in front of an evening sky that fades into the box.</summary>
    public Placed Picture(Action<Ui> content, float height = 208)
    {
        var field = Panel.Box(content, "Picture").AlongTop(height).IgnoreLayout();
        field.Node.MoveToBack();
        new Ui(field.Node).Put<FieldGraphic>("Sky", out var sky).Fill().Node.MoveToBack();
        (sky.Kind, sky.Head, sky.Sinks) = (Field.Dusk, true, height / 2);
        return field;
    }

    /// <summary>An icon above the title.</summary>
    public Placed Sign(out Icon icon, string name, TextColour colour = TextColour.Bone)
    {
        Placed sign = default;
        _column.Row(row => sign = row.Icon(out _, name, 40, colour)).Tall(40);
        return sign.Icon(out icon);
    }
    public Placed Sign(string name, TextColour colour = TextColour.Bone) => Sign(out _, name, colour);

    public Placed Title(out Label label, string text = "", bool centred = false)
    {
        var title = _column.Title(out label, text);
        label.Wrap = true;
        label.MaxLines = 2;
        if (_isCentred = centred) label.Horizontal = Align.Centre;
        title.Node.Rect.Fill();
        return title;
    }
    public Placed Title(string text, bool centred = false) => Title(out _, text, centred);

    /// <summary>The text of the dialog. It is centred if the title above it is.</summary>
    public Placed Body(out Label label, string text = "")
    {
        var body = _column.Body(out label, text);
        if (_isCentred) label.Horizontal = Align.Centre;
        return body;
    }
    public Placed Body(string text) => Body(out _, text);

    /// <summary>Rows of a form or offer, with thin lines between them.</summary>
    public Placed Rows(Action<Ui> content) => _column.Column(content, 0);

    /// <summary>The close button in the corner. Only for dialogs that can be closed without an answer.</summary>
    public Placed Close(out Button button) => Panel.IconButton(out button, "close", 48, ButtonKind.Bare).Right(8, 8, 48, 48).IgnoreLayout();

    /// <summary>Adds the buttons, in one row at the bottom. Add the main one last, so that it is at the right.</summary>
    public void Buttons(Action<DialogButtons> inside)
    {
        _column.Space(4);
        PushDown();
        _column.Row(row => inside(new DialogButtons(row, (_width - Theme.Margin * 2 - Theme.Space) / 2)), Theme.Space, Align.End, name: "Buttons").Tall(48);
    }

    /// <summary>Adds a main button over the whole width.</summary>
    public Placed Action(out Button button, string text = "")
    {
        // Leave some space below the text. A dialog with a set height has space anyway, and a second button isn't right below the text.
        if (_fits && !_hasAction) _column.Space(4);
        _hasAction = true;
        PushDown();
        Placed main = default;
        _column.Box(footer => main = footer.Main(out _, text, "").Fill()).Tall(56);
        return main.Part(out button);
    }

    /// <summary>Moves the buttons to the bottom with an empty space above them, unless another element already takes up that room.</summary>
    private void PushDown()
    {
        if (!_fits && !_column.Node.Children.Any(child => child.Get<LayoutElement>() is { FlexibleHeight: > 0 })) _column.Space();
    }
}

/// <summary>
/// The buttons at the bottom of a dialog. Each takes up half the row;
/// if the text of the main one is longer, the other one gets narrower.
/// </summary>
public sealed class DialogButtons(Ui row, float half)
{
    public Placed Main(string text = "") => row.Main(out _, text, "").AtLeast(half).Tall(48);
    public Placed Second(string text = "") => row.Button(out _, text).AtLeast(112).Size(half, 48).Grow();
    public Placed Danger(string text = "") => row.Danger(out _, text).AtLeast(half).Tall(48);
}

/// <summary>Three slanted lamps that light up in turn, once the player has waited for a third of a second.</summary>
internal sealed class LoadingSpinner : Graphic
{
    public const float Pause = .35f;

    private float _time;

    protected override void OnActivate() => _time = 0;

    protected override void OnFrame()
    {
        _time += Clock.SmoothDelta;
        Repaint();
    }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        var shown = Math.Clamp((_time - Pause) * 5, 0, 1);
        if (shown <= 0) return;
        for (var i = 0; i < 3; i++)
        {
            using var lamp = Shapes.LeanBox(Shapes.At(8 + i * 30, 8, 20, 24));
            var light = Math.Clamp(1 - MathF.Abs((_time * 2.4f % 3.6f) - i - .4f), 0, 1);
            canvas.Fill(lamp, Theme.Mix(Theme.Dark4, Theme.Bone, light).Alpha(shown));
        }
    }
}
