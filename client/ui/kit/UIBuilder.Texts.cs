public sealed partial class UIBuilder
{
    /// <summary>
    /// Adds one line in any text style. <paramref name="text"/> is a text key, or a text that is shown as it is.
    /// </summary>
    public PlacedElement Text(out Label label, string text, TextStyle style, TextColour colour = TextColour.Bone,
        Align alignment = Align.Start)
    {
        var element = Put("Text", out label);
        label.Style = style;
        label.Color = colour.Colour();
        label.Horizontal = alignment;
        if (text.Length > 0) label.SetLocalisedText(text);
        element.Node.Rect.Height = style.LineHeight;
        return element;
    }

    /// <summary>The title of a page or dialog.</summary>
    public PlacedElement Title(out Label label, string text = "") => Text(out label, text, TextStyles.Title);

    public PlacedElement Title(string text) => Title(out _, text);

    /// <summary>The heading of a panel, or the name on a card.</summary>
    public PlacedElement Heading(out Label label, string text = "") => Text(out label, text, TextStyles.NameLarge);

    public PlacedElement Heading(string text) => Heading(out _, text);

    /// <summary>A name or number in a row.</summary>
    public PlacedElement Name(out Label label, string text = "", TextColour colour = TextColour.Bone) =>
        Text(out label, text, TextStyles.NameMedium, colour);

    public PlacedElement Name(string text, TextColour colour = TextColour.Bone) => Name(out _, text, colour);

    /// <summary>A number at the end of its row.</summary>
    public PlacedElement Value(out Label label, string text = "", TextColour colour = TextColour.Bone) =>
        Text(out label, text, TextStyles.NameMedium, colour, Align.End);

    /// <summary>One line of running text, such as the label of a value.</summary>
    public PlacedElement TextLine(out Label label, string text = "", TextColour colour = TextColour.Soft) =>
        Text(out label, text, TextStyles.Text, colour);

    public PlacedElement TextLine(string text, TextColour colour = TextColour.Soft) => TextLine(out _, text, colour);

    /// <summary>A text of several lines, which wraps.</summary>
    public PlacedElement Body(out Label label, string text = "", TextColour colour = TextColour.Soft)
    {
        var element = TextLine(out label, text, colour);
        label.Wrap = true;
        label.Vertical = Align.Start;
        Free(element);
        return element;
    }

    public PlacedElement Body(string text, TextColour colour = TextColour.Soft) => Body(out _, text, colour);

    /// <summary>Small text, for captions and the second line of a row.</summary>
    public PlacedElement Small(out Label label, string text = "", TextColour colour = TextColour.Soft) =>
        Text(out label, text, TextStyles.Small, colour);

    public PlacedElement Small(string text, TextColour colour = TextColour.Soft) => Small(out _, text, colour);

    /// <summary>A large number or name. Use at most two on a screen.</summary>
    public PlacedElement LargeText(out Label label) => Text(out label, "", TextStyles.HugeName);

    /// <summary>A countdown, such as the time until a race.</summary>
    public PlacedElement Countdown(out Label label, string text = "") => Text(out label, text, TextStyles.Clock);

    /// <summary>
    /// Removes the fixed height of one line from a text, so that a column makes the text as high as all its lines.
    /// </summary>
    private static void Free(PlacedElement element) => element.Node.Rect.Fill();

    public PlacedElement Icon(out Icon icon, string name = "", float size = 20, TextColour colour = TextColour.Bone)
    {
        var element = Put("Icon", out icon);
        icon.Name = name;
        icon.Size = size;
        icon.Color = colour.Colour();
        return element.Size(size, size);
    }

    public PlacedElement Icon(string name, float size = 20, TextColour colour = TextColour.Bone) =>
        Icon(out _, name, size, colour);

    /// <summary>Darkens the bottom of a portrait, so that a name can be read in front of light clothes.</summary>
    public void DarkenPortraitBottom()
    {
        Put<Graphic>("Shade", out var shade).AlongBottom(104);
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.DarkerNavy.Alpha(0), Theme.DarkerNavy.Alpha(.78f)));
    }

    /// <summary>Adds a country's flag. Its height is 0.7 times its width.</summary>
    public PlacedElement Flag(out Flag flag, float width = 30) => Add(out flag).Size(width, width * .7f);
}

/// <summary>Makes the letters of a text smaller if it is too long for its label, down to a smallest size.</summary>
public sealed class FontSizeFitter : Component
{
    private Label _label = null!;
    private TextStyle _originalStyle;
    private string _fittedText = "";
    private float _fittedWidth;

    public float MinFontSize { get; set; } = 16;

    /// <summary>
    /// Whether to hide a text that doesn't fit even with the smallest
    /// letters, because part of a sentence would say nothing.
    /// </summary>
    public bool ShouldHideIfTooLong { get; set; }

    /// <summary>
    /// Whether the label keeps its width when its letters get smaller. Set this for a label that is as wide as its
    /// text. Otherwise the label would get narrower with its text, and the letters would shrink again and again.
    /// </summary>
    public bool ShouldKeepLabelWidth { get; set; }

    protected override void OnCreate()
    {
        _label = Get<Label>()!;
        _originalStyle = _label.Style;
    }

    protected override void OnActivate() => _fittedText = "";

    protected override void OnLateFrame()
    {
        if (_fittedText == _label.Text && _fittedWidth == _label.Node.Rect.Width) return;
        _label.Style = _originalStyle;
        if (ShouldKeepLabelWidth) Get<LayoutElement>()!.PreferredWidth = _label.PreferredWidth;
        // Lay out the label before checking if a new text fits. Otherwise the label would
        // still be as wide as its previous text, and the new one would seem too long.
        if ((ShouldKeepLabelWidth || _fittedText != _label.Text) && _label.IsTruncated) _label.Node.Rect.UpdateLayout();
        _fittedText = _label.Text;
        _fittedWidth = _label.Node.Rect.Width;
        for (var size = _originalStyle.Size; (_label.IsTruncated || _label.HasSplitWord) && size > MinFontSize;)
        {
            size -= size > 20 ? 4 : 2;
            // Reduces the distance between the lines together with the
            // size of the letters, so that more lines fit into the label.
            _label.Style = _originalStyle with
            {
                Size = size,
                LineHeight = _label.Wrap
                    ? MathF.Ceiling(_originalStyle.LineHeight * size / _originalStyle.Size)
                    : _originalStyle.LineHeight
            };
        }
        if (!ShouldHideIfTooLong || !_label.IsTruncated) return;
        // Lay out the label again before checking if the text fits,
        // because in a dialog that has just opened, it has no width yet.
        _label.Node.Rect.UpdateLayout();
        _label.SetActive(!_label.IsTruncated);
    }
}

public static class LabelExtensions
{
    extension(Control control)
    {
        /// <summary>The label of a button or tab.</summary>
        public Label Label => control.Node.GetFirstBelow<Label>()!;
    }

    /// <summary>
    /// Makes the letters smaller if the text is too long for its label, such as a name or title of any length.
    /// </summary>
    public static PlacedElement ShrinkToFit(this PlacedElement element, float minFontSize) =>
        element.With<FontSizeFitter>(text => text.MinFontSize = minFontSize);

    /// <summary>
    /// Shows a difference with its sign, in green if it is a gain and in red if it is a loss; empty if it is 0.
    /// </summary>
    public static void ShowGain(this Label label, int gain, string unit = "")
    {
        label.Text = gain == 0 ? "" : $"{gain:+0;-0}{unit}";
        label.Color = gain < 0 ? Theme.Bad : Theme.Good;
    }

    /// <summary>
    /// Shows a time difference in seconds with its sign: in red if it is a delay, in green if time was gained.
    /// </summary>
    public static void ShowTimeDifference(this Label label, float seconds)
    {
        label.Text = $"{seconds:+0.0;-0.0;#}";
        label.Color = seconds > 0 ? Theme.Bad : Theme.Good;
    }

    /// <summary>Shows the text for a key in the player's language. A text that isn't a key is shown as it is.</summary>
    public static void SetLocalisedText(this Label label, string key) =>
        label.Node.GetOrAdd<UILocaliseLabel>().SetTextFromID(key);

    /// <summary>
    /// Shows a word such as "High" in the grammatical form that goes with
    /// <paramref name="subject"/>, such as <see cref="Texts.ModePower"/>.
    /// </summary>
    public static void SetLocalisedText(this Label label, string key, string subject) =>
        label.Node.GetOrAdd<UILocaliseLabel>().SetTextFromID(key, new GenderedWord(subject));

    /// <summary>
    /// Shows a word such as "Lead engineer" or "Eliminated" in the grammatical
    /// form for <paramref name="person"/>; null gives the general form.
    /// </summary>
    public static void SetLocalisedText(this Label label, string key, IPerson? person) =>
        label.Node.GetOrAdd<UILocaliseLabel>().SetTextFromID(key, person);

    /// <summary>Shows a text with the values of <paramref name="values"/> filled in.</summary>
    public static void SetLocalisedText(this Label label, string key, StringVariableParser values) =>
        label.Node.GetOrAdd<UILocaliseLabel>().SetTextFromID(key, values);

    public static void SetLocalisedText(this Label label, string key, int number, string insertedText = "") =>
        label.SetLocalisedText(key, new StringVariableParser { intValue1 = number, stringValue1 = insertedText });

    public static void SetLocalisedText(this Label label, string key, int number, int second) =>
        label.SetLocalisedText(key, new StringVariableParser { intValue1 = number, intValue2 = second });
}
