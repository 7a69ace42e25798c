using SkiaSharp;

/// <summary>The data that a strategy card shows.</summary>
/// <param name="PictureNumber">
/// The number of the picture: 0 undercut, 1 overcut, 2 defence, 3 attack, 4 rain, 5 tyres.
/// </param>
public sealed record StrategyCardData(string Name, string Text, string Hint, int Quality, int PictureNumber);

/// <summary>The card of a strategy: a picture of what it does, and a line about it.</summary>
public sealed class StrategyCard : UIElement
{
    public StrategyPicture picture;
    public Label title, text, hint;
    private Node _footer = null!, _textArea = null!;

    /// <summary>
    /// The height of the area with title and text, and the height of
    /// the hint below it. The picture fills the rest of the card.
    /// </summary>
    private const float TextsHeight = 117, FooterHeight = 57;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(236, 324);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out picture).Fill(0, 0, 0, TextsHeight + FooterHeight);
        ui.Box(textBox =>
        {
            textBox.Heading(out title).AlongTop(26, 12, 16, 12);
            textBox.Body(out text).AlongTop(46, 42, 16, 12);
            text.MaxLines = 2;
        }).AlongBottom(TextsHeight, FooterHeight).GetNode(out _textArea);
        ui.Box(footer =>
        {
            footer.Line().AlongTop(1, 0, 0, -4);
            footer.Row(row =>
            {
                row.Icon("info", 18, TextColour.Faint);
                row.TextLine(out hint).Grow();
            }).AlongBottom(26, 16);
        }).AlongBottom(FooterHeight, 0, 16, 12).GetNode(out _footer);
    }

    public void Setup(StrategyCardData strategy)
    {
        picture.PictureNumber = strategy.PictureNumber;
        picture.Quality = strategy.Quality;
        title.SetLocalisedText(strategy.Name);
        text.SetLocalisedText(strategy.Text);
        hint.SetLocalisedText(strategy.Hint);
        var footerHeight = strategy.Hint.Length > 0 ? FooterHeight : 0;
        _footer.SetActive(footerHeight > 0);
        _textArea.Rect.PlaceAlongBottom(TextsHeight, footerHeight);
        picture.Node.Rect.Fill(0, 0, 0, TextsHeight + footerHeight);
    }
}

/// <summary>
/// The picture of a strategy. Most strategies have an icon. The undercut and the overcut, which gain places by
/// the timing of the pit stop, have an arrow and a path from one lane to another, as a symbol for overtaking.
/// </summary>
public sealed class StrategyPicture : CachedGraphic
{
    public int PictureNumber { get; set => SetAndInvalidate(ref field, value); }
    public int Quality { get; set => SetAndInvalidate(ref field, value); } = 2;

    /// <summary>
    /// The name of an icon to show instead of the strategy's own picture; empty to show that picture.
    /// </summary>
    public string Sign { get; set => SetAndInvalidate(ref field, value); } = "";

    private static readonly string[] IconNames = ["", "", "defend", "attack", "rain", "tyre"];

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        using (var head = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCornerRadius))
            canvas.ClipRoundRect(head, antialias: true);
        var colours = Theme.GetRarityColours(Quality);
        canvas.Fill(box,
            ShapeUtility.Down(box, Theme.Mix(colours.Dark, colours.Medium, .2f),
                Theme.Mix(colours.Medium, colours.Light, .25f)));
        if (PictureNumber > 1 || Sign.Length > 0)
        {
            // A large icon has the rays of the sun behind it.
            if (box.Height > 160) SkyArt.DrawRays(canvas, box, new(box.MidX, box.MidY), colours.Light.Alpha(.16f), 19);
            canvas.DrawDisc(box.MidX, box.MidY, Math.Min(box.Width, box.Height) * .42f,
                Theme.Mix(colours.Medium, colours.Light, .3f).Alpha(.55f));
            var size = Math.Min(box.Width, box.Height) * .54f;
            IconArt.Draw(canvas, Sign.Length > 0 ? Sign : IconNames[Math.Min(PictureNumber, 5)],
                ShapeUtility.At(box.MidX - size / 2, box.MidY - size / 2, size, size), Theme.Bone);
            return;
        }
        canvas.Scale(box.Width / 268, box.Height / 142);
        using var carPathPaint = new SKPaint
            { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 13, Color = Theme.Bone.Alpha(.32f) };
        using (var dashEffect = SKPathEffect.CreateDash([20, 8], 0))
        {
            carPathPaint.PathEffect = dashEffect;
            canvas.DrawLine(20, 106, 252, 106, carPathPaint);
            carPathPaint.PathEffect = null;
        }
        using var manoeuvrePath = SKPath.ParseSvgPathData(PictureNumber == 0
            ? "M118 106C156 106 146 50 186 50H252"
            : "M20 50H96C136 50 126 106 166 106")!;
        canvas.DrawPath(manoeuvrePath, carPathPaint);
        using var arrow = ShapeUtility.Polygon((170, 40, 1), (208, 40, 1), (208, 26, 2), (243, 50, 2), (208, 74, 2),
            (208, 60, 1), (170, 60, 1));
        canvas.Fill(arrow, Theme.Amber);
        canvas.DrawDisc(118, 106, 12, Theme.Bone);
        canvas.DrawDisc(118, 106, 5, Theme.NeutralBackgroundColour);
    }
}
