using System.Numerics;
using SkiaSharp;

/// <summary>
/// One step of the way through the first races: somebody says in a few words what to do and points at it. All else rests in
/// the dark meanwhile.
/// </summary>
public class UITutorialStep : UIElement
{
    private const float Width = 520, Height = 152, Speaker = 150, Person = 208, Away = 24, Edge = 16;

    public Label headerText, bodyText, personName, personJob;
    public UICharacterPortrait talmarImage;
    public Button gotItButton;
    public TutorialHighlight highlightMask;
    private Node _panel = null!;
    private Graphic _arrow = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Fill();
        ui.Put("Highlight", out highlightMask).Fill();
        ui.Box(panel =>
        {
            panel.Put<SurfaceLook>("Surface", out var surface).Fill();
            surface.Kind = Surface.Dialog;
            panel.Put<FieldLook>("Sky", out var sky).AlongLeft(Speaker);
            (sky.Kind, sky.Radius, sky.SunY) = (Field.Dusk, Theme.PanelCorner, .5f);

            // Heads reach over the panel's edge, shoulders end at the sides of the sky.
            panel.Box(frame => frame.Add(out talmarImage).Foot((Speaker - Person) / 2, 0, Person, Person)).Clipped(Theme.PanelCorner).Part(out Clip? clip);
            clip.Node.Rect.AlongLeft(Speaker);
            clip.Reach = new(0, Person - Height + 8, 0, 0);
            talmarImage.body.picture.Crop = Crop.Bust;
            panel.Column(words =>
            {
                words.Row(who =>
                {
                    who.Text(out personName, "", Cut.NameS);
                    who.Small(out personJob);
                }).Tall(18);
                words.Space(2);
                words.Heading(out headerText);
                words.Text(out bodyText, "", Cut.Text).Grow();
                (bodyText.Wrap, bodyText.Vertical) = (true, Align.Start);
            }, 4).Fill(Speaker + 20, 16, 20, 12);
            panel.Main(out gotItButton, "Got it", "").FootRight(12, 12, 132, 48).Hidden();
        }, "Panel").As(out _panel);
        ui.Put("Arrow", out _arrow);
        _arrow.CatchesTouches = false;
        _arrow.Painter = static (canvas, rect) =>
        {
            using var arrow = Shapes.Polygon((0, 0, 1), (rect.Width, 0, 1), (rect.MidX, rect.Height, 1));
            canvas.Fill(arrow, Theme.Amber);
        };
        personName.Plain = true;
    }

    /// <summary>Stands over what it points at, or below it where there is no room.</summary>
    public void Show(Node target, string header, string body)
    {
        headerText.Say(header);
        bodyText.Say(body);
        highlightMask.Target = target;
        var (place, canvas) = (highlightMask.Place(), Node.Rect.Size);
        var above = place.Top - Away - Height > 90;
        var left = Math.Clamp(place.MidX - Width * .62f, Edge, canvas.X - Width - Edge);
        _panel.Rect.TopLeft(left, above ? place.Top - Away - Height : place.Bottom + Away, Width, Height);
        _arrow.Node.Rect.TopLeft(place.MidX - 16, above ? place.Top - Away : place.Bottom, 32, Away - 5);
        _arrow.Node.Rect.Scale = new(1, above ? 1 : -1);
        SetActive(true);
    }
}

/// <summary>Darkens everything but one control, and frames that in a light that breathes.</summary>
public sealed class TutorialHighlight : Graphic
{
    private const float Around = 6;
    private float _time;

    public Node? Target { get; set; }

    public SKRect Place()
    {
        if (Target == null) return default;
        Span<Vector2> corners = stackalloc Vector2[4];
        Target.Rect.GetCorners(corners);
        var (from, to) = (Node.Rect.ToLocal(corners[1]), Node.Rect.ToLocal(corners[3]));
        return new(from.X - Around, from.Y - Around, to.X + Around, to.Y + Around);
    }

    protected override void OnFrame()
    {
        _time += Clock.RealDelta;
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var place = Place();
        canvas.Save();
        using (var hole = new SKRoundRect(place, Theme.PanelCorner)) canvas.ClipRoundRect(hole, SKClipOperation.Difference, true);
        canvas.Fill(rect, Theme.Ink0.Alpha(.56f));
        var breath = .5f + .5f * MathF.Cos(_time * MathF.Tau);
        using (var glow = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 10, Color = Theme.Amber.Alpha(.2f + .25f * breath) })
            canvas.DrawRoundRect(place, Theme.PanelCorner, Theme.PanelCorner, glow);
        canvas.Restore();
        canvas.Outline(place, Theme.Amber, 3, Theme.PanelCorner);
    }
}
