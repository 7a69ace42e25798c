public sealed partial class UIBuilder
{
    /// <summary>Lays out a dialog with a message and one button.</summary>
    public void LayoutNoticeDialog(Action<DialogFrame> layoutContent) => LayoutDialog(376, 0, layoutContent);

    /// <summary>Lays out a dialog with a question and two buttons.</summary>
    public void LayoutQuestionDialog(Action<DialogFrame> layoutContent) => LayoutDialog(376, 0, layoutContent);

    /// <summary>Lays out a dialog that shows a reward in front of sun rays.</summary>
    public void LayoutRewardDialog(Action<DialogFrame> layoutContent) => LayoutDialog(376, 576, frame =>
    {
        frame.Panel.Put<PanelGradientBackground>("Sky", out var sky).AlongTop(420).Node.MoveToBack();
        sky.Kind = PanelGradientKind.Reward;
        sky.Head = true;
        sky.FadeHeight = 190;
        layoutContent(frame);
    });

    /// <summary>Lays out a dialog with a list.</summary>
    public void LayoutListDialog(Action<DialogFrame> layoutContent) => LayoutDialog(560, 560, layoutContent);

    /// <summary>Lays out a dialog with a few fields to fill in.</summary>
    public void LayoutFormDialog(Action<DialogFrame> layoutContent) => LayoutDialog(560, 0, layoutContent);

    /// <summary>Lays out a wide dialog, for things that are compared side by side.</summary>
    public void LayoutWideDialog(float width, float height, Action<DialogFrame> layoutContent) =>
        LayoutDialog(width, height, layoutContent);

    private void LayoutDialog(float width, float height, Action<DialogFrame> layoutContent)
    {
        Node.Rect.Fill();
        Put<Graphic>("Scrim", out var backdrop).Fill(-2, -2, -2, -2);
        backdrop.Painter = static (canvas, rect) =>
            canvas.DrawColor(Theme.DialogBackdropColour, SkiaSharp.SKBlendMode.SrcOver);
        var dialogBox = Box(name: "Dialog").Centre(width, height).On(Surface.Dialog);
        var animator = dialogBox.Node.Add<Animator>();
        animator.Add("Enter", CommonNodeAnimations.SlideInGrowing);
        animator.DefaultState = "Enter";
        var frame = new DialogFrame(new UIBuilder(dialogBox.Node), width, height);
        layoutContent(frame);
    }

    /// <summary>Lays out a dialog that covers the whole screen and, after a moment, shows a loading spinner.</summary>
    public void Waiting()
    {
        Node.Rect.Fill();
        Put<Graphic>("Scrim", out var backdrop).Fill();
        backdrop.Painter = static (_, _) => { };
        Put<LoadingSpinner>("Waiting", out _).Centre(96, 40);
    }
}

/// <summary>The parts of a dialog, from top to bottom.</summary>
public sealed class DialogFrame
{
    private readonly UIBuilder _contentColumn;
    private readonly bool _isFittedToContent;
    private readonly float _width;
    private bool _isTextCentred, _hasFullWidthButton;
    private Node? _title;

    internal DialogFrame(UIBuilder panel, float width, float height)
    {
        Panel = panel;
        _width = width;
        _isFittedToContent = height == 0;
        var node = panel.Node;
        if (!_isFittedToContent) node = panel.Box(name: "Content").Node;
        var column = node.Add<VerticalGroup>();
        column.Padding = Theme.Margin;
        column.Spacing = 12;
        column.ShouldFitContentHeight = _isFittedToContent;
        _contentColumn = new UIBuilder(node);
    }

    /// <summary>
    /// The area of the whole dialog. Use it for elements that aren't
    /// part of the column of texts, such as pictures behind them.
    /// </summary>
    public UIBuilder Panel { get; }

    /// <summary>The column between the title and the buttons.</summary>
    public UIBuilder Content => _contentColumn;

    /// <summary>A picture at the top, in front of an evening sky that fades into the box.</summary>
    public PlacedElement Picture(Action<UIBuilder> layoutContent, float height = 208)
    {
        var field = Panel.Box(layoutContent, "Picture").AlongTop(height).IgnoreLayout();
        field.Node.MoveToBack();
        new UIBuilder(field.Node).Put<PanelGradientBackground>("Sky", out var sky).Fill().Node.MoveToBack();
        sky.Kind = PanelGradientKind.Dusk;
        sky.Head = true;
        sky.FadeHeight = height / 2;
        return field;
    }

    /// <summary>An icon above the title.</summary>
    public PlacedElement Sign(out Icon icon, string name, TextColour colour = TextColour.Bone)
    {
        PlacedElement iconElement = default;
        _contentColumn.Row(row => iconElement = row.Icon(out _, name, 40, colour)).Height(40);
        return iconElement.GetIcon(out icon);
    }

    public PlacedElement Sign(string name, TextColour colour = TextColour.Bone) => Sign(out _, name, colour);

    public PlacedElement Title(out Label label, string text = "", bool isCentred = false)
    {
        var title = _contentColumn.Title(out label, text);
        label.Wrap = true;
        label.MaxLines = 2;
        if (_isTextCentred = isCentred) label.Horizontal = Align.Centre;
        title.Node.Rect.Fill();
        _title = title.Node;
        return title;
    }

    public PlacedElement Title(string text, bool isCentred = false) => Title(out _, text, isCentred);

    /// <summary>The text of the dialog. It is centred if the title above it is.</summary>
    public PlacedElement Body(out Label label, string text = "")
    {
        var body = _contentColumn.Body(out label, text);
        if (_isTextCentred) label.Horizontal = Align.Centre;
        return body;
    }

    public PlacedElement Body(string text) => Body(out _, text);

    /// <summary>A column for the rows of a form or offer, without gaps between them.</summary>
    public PlacedElement RowsWithoutGaps(Action<UIBuilder> layoutContent) => _contentColumn.Column(layoutContent, 0);

    /// <summary>The close button in the corner. Only for dialogs that can be closed without an answer.</summary>
    public PlacedElement Close(out Button button)
    {
        // Keeps a title that is beside the button clear of its cross.
        if (_title is { Index: 0 }) _title.GetOrAdd<LayoutElement>().MaxWidth = _width - Theme.Margin * 2 - 24;
        var cross = Panel.IconButton(out button, "close", 48, ButtonKind.Borderless);
        button.EnterKeyRole = EnterKeyRole.Ignored;
        return cross.Right(8, 8, 48, 48).IgnoreLayout();
    }

    /// <summary>
    /// Adds the buttons, in one row at the bottom. Add the main one last, so that it is at the right.
    /// </summary>
    public void Buttons(Action<DialogButtons> layoutButtons)
    {
        _contentColumn.Space(4);
        MoveButtonsToBottom();
        _contentColumn
            .Row(row => layoutButtons(new DialogButtons(row, (_width - Theme.Margin * 2 - Theme.WideGap) / 2)),
                Theme.WideGap, Align.End, name: "Buttons").Height(48);
    }

    /// <summary>Adds a main button that is as wide as the text of the dialog.</summary>
    public PlacedElement Action(out Button button, string text = "")
    {
        // Leaves some space between the text and the first button. In
        // a dialog with a fixed height, there is enough space anyway.
        if (_isFittedToContent && !_hasFullWidthButton) _contentColumn.Space(4);
        _hasFullWidthButton = true;
        MoveButtonsToBottom();
        PlacedElement mainButton = default;
        _contentColumn.Box(footer => mainButton = footer.MainButton(out _, text, "").Fill()).Height(56);
        return mainButton.GetComponent(out button);
    }

    /// <summary>
    /// Moves the buttons to the bottom with an empty space above
    /// them, unless another element already takes up that room.
    /// </summary>
    private void MoveButtonsToBottom()
    {
        if (!_isFittedToContent
            && !_contentColumn.Node.Children.Any(child => child.Get<LayoutElement>() is { FlexibleHeight: > 0 }))
            _contentColumn.Space();
    }
}

/// <summary>
/// The buttons at the bottom of a dialog. Each of two buttons takes up half of the row.
/// If the main button needs more room for its text, the second button gets narrower.
/// </summary>
public sealed class DialogButtons(UIBuilder row, float defaultButtonWidth)
{
    public PlacedElement MainButton(string text = "") =>
        row.MainButton(out _, text, "").MinSize(defaultButtonWidth).Height(48);

    public PlacedElement Second(string text = "") =>
        row.Button(out _, text).MinSize(112).Size(defaultButtonWidth, 48).Grow();

    public PlacedElement DangerButton(string text = "") =>
        row.DangerButton(out _, text).MinSize(defaultButtonWidth).Height(48);
}

/// <summary>Three slanted lamps that light up in turn, once the player has waited for a third of a second.</summary>
internal sealed class LoadingSpinner : Graphic
{
    public const float Pause = .35f;

    private float _waitedSeconds;

    protected override void OnActivate() => _waitedSeconds = 0;

    protected override void OnFrame()
    {
        _waitedSeconds += Clock.CappedDelta;
        Repaint();
    }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        var opacity = Math.Clamp((_waitedSeconds - Pause) * 5, 0, 1);
        if (opacity <= 0) return;
        for (var i = 0; i < 3; i++)
        {
            using var spinnerBar = ShapeUtility.SlantedBox(ShapeUtility.At(8 + i * 30, 8, 20, 24));
            var light = Math.Clamp(1 - MathF.Abs((_waitedSeconds * 2.4f % 3.6f) - i - .4f), 0, 1);
            canvas.Fill(spinnerBar, Theme.Mix(Theme.NeutralBackgroundColour, Theme.Bone, light).Alpha(opacity));
        }
    }
}
