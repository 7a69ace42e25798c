/*
 * Shows a race control message as a row with a coloured icon box, 52 wide, and two texts beside
 * it. Layout builds the controls. Setup stores the colour and stripes that PaintIconBackground
 * reads, sets the texts through ShowTexts and then repaints the box.
 */
using SkiaSharp;

/// <summary>
/// A message from race control: a flag icon on a coloured background, a heading, and a short explanation.
/// </summary>
public sealed class RaceControlMessage : UIElement
{
    public Label title, text;
    public Icon icon;
    public ValueBar timeLeftBar;
    private SKColor _iconBackgroundColour;
    private bool _isStriped;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        ui.Put<Graphic>("Colour", out var field).AlongLeft(52);
        field.Painter = PaintIconBackground;
        ui.Box(iconBox => iconBox.Icon(out icon, "flag", 22).Centre(22, 22)).AlongLeft(52);
        icon.Color = Theme.TextOnYellow;
        ui.Name(out title).Fill(64, 0, 12);
        ui.Small(out text).Fill(64, 0, 12);
        ui.Bar(out timeLeftBar, 3).AlongBottom(3, 0, 52);
        timeLeftBar.SetActive(false);
    }

    /// <summary>Puts the texts on one line, or on two if the box is high enough.</summary>
    private void LayoutTexts()
    {
        var title = this.title.Node.Rect;
        var text = this.text.Node.Rect;
        var left = 64f;
        if (this.text.Text.Length == 0)
        {
            title.Fill(left, 0, 12);
            return;
        }
        // Two lines need 48 units: the heading takes 8 to 30, the explanation 30 to 48. In a lower
        // box the explanation follows the heading, so after a heading 100 wide it starts at 64 +
        // 100 + 12 = 176.
        if (Node.Rect.Height < 50)
        {
            title.Fill(left, 0, 12);
            text.Fill(left + this.title.PreferredWidth + 12, 0, 12);
            return;
        }
        title.PlaceAlongTop(22, 8, left, 12);
        text.PlaceAlongTop(18, 30, left, 12);
    }

    private void PaintIconBackground(SKCanvas canvas, SKRect rect)
    {
        canvas.Save();
        using (var shape = new SKRoundRect())
        {
            // The radii go clockwise from the top left, so only the two left corners are round.
            shape.SetRectRadii(rect, [new(4, 4), default, default, new(4, 4)]);
            canvas.ClipRoundRect(shape, antialias: true);
        }
        canvas.Fill(rect, _iconBackgroundColour);
        if (_isStriped)
        {
            // The stripes lean left by a quarter of the height, so the loop runs 20 past the right
            // edge. In a box of 52 by 56, the stripe at x = 52 starts at 62 on top but reaches in
            // to 48 at the bottom.
            for (var x = -20f; x < rect.Width + 20; x += 24)
            {
                using var stripe = ShapeUtility.Polygon((x + 10, 0, 0), (x + 20, 0, 0),
                    (x + 20 - rect.Height * .25f, rect.Height, 0), (x + 10 - rect.Height * .25f, rect.Height, 0));
                canvas.Fill(stripe, Theme.TextOnYellow);
            }
            canvas.Fill(ShapeUtility.At(rect.MidX - 14, rect.MidY - 14, 28, 28), _iconBackgroundColour, 2);
        }
        canvas.Restore();
    }

    /// <summary>Changes the texts, but not the icon and the colour.</summary>
    public void ShowTexts(string heading, string explanation)
    {
        title.SetLocalisedText(heading);
        text.SetLocalisedText(explanation);
        LayoutTexts();
    }

    /// <param name="isStriped">Whether the box has stripes, as for safety cars.</param>
    public void Setup(SKColor colour, string iconName, string heading, string explanation, bool isStriped = false)
    {
        _iconBackgroundColour = colour;
        _isStriped = isStriped;
        icon.Name = iconName;
        ShowTexts(heading, explanation);
        // The painter reads the fields only when it runs, so the repaint has to follow the
        // assignments above.
        Node.GetFirstBelow<Graphic>()?.Repaint();
    }
}
