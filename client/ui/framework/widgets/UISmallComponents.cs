/*
 * Holds small interface components that work independently of each other and share no state of
 * their own. The framework drives them through hooks: most decide what to show when they begin or
 * appear, the countdown refreshes itself in OnFrame, and the graphics paint in Draw. Time and
 * random numbers come from Services.Current, while pages and membership come from UIGame.Current.
 * What is decided on appearing is not checked again while the object stays visible.
 */
using SkiaSharp;

/// <summary>Keeps a label at the time that is left until a moment.</summary>
public class UITextCountdown : Component
{
    public enum TextUpdateRate { Seconds, Minutes }

    public Label? text;
    public DateTime targetTime;
    public TextUpdateRate updateRate;
    public bool isFinished;
    /// <summary>
    /// The Clock.Time after which the next refresh is due, not the time left.
    /// </summary>
    private double mTimer;

    public void Set(DateTime target, TextUpdateRate rate)
    {
        (isFinished, targetTime, updateRate) = (false, target, rate);
        // Writes at once, because the next refresh may be up to a minute away.
        Write();
    }

    protected override void OnFrame()
    {
        if (Clock.Time <= mTimer) return;
        Write();
        mTimer = Clock.Time + (updateRate == TextUpdateRate.Minutes ? 60 : 1);
        // Checked only on a refresh, so isFinished can follow the target time by up to a second,
        // or a minute with Minutes.
        if (Services.Current.Clock.UtcNow >= targetTime) isFinished = true;
    }

    private void Write()
    {
        text ??= Get<Label>();
        // A moment that has passed gives zero, never a negative time.
        var left = targetTime - Services.Current.Clock.UtcNow;
        GameUtility.FormatTimeSpan(left < TimeSpan.Zero ? TimeSpan.Zero : left, text);
    }
}

/// <summary>Links in a text: the first opens the terms of service, the second the privacy policy.</summary>
public class UITextURLOpener : PointerTarget
{
    protected override void OnPointerClick(PointerEvent pointer)
    {
        if (Get<Label>()?.LinkAt(pointer.Position) is not { } link) return;
        // A link is known by its position or its name; other links do nothing.
        if (link is "0" or "terms") UIGame.Current.OpenPage(InfoPage.Terms);
        else if (link is "1" or "privacy") UIGame.Current.OpenPage(InfoPage.Privacy);
    }
}

/// <summary>Stays only on the platforms it names.</summary>
public class UIPlatformEnable : Component
{
    public string[] activeForPlatforms = [];
    /// <summary>
    /// An empty list switches the object off.
    /// </summary>
    protected override void OnBegin() => Node.SetActive(activeForPlatforms.Contains("Desktop"));
}

/// <summary>Badges of mobile platforms: none of them here.</summary>
public class UIPlatformIcon : Component
{
    public Node? gameCenterIcon, googlePlayIcon, amazonIcon;

    protected override void OnBegin()
    {
        foreach (var icon in new[] { gameCenterIcon, googlePlayIcon, amazonIcon }) GameUtility.SetActive(icon, false);
    }
}

/// <summary>
/// Always picks the layout in other; no device is examined.
/// </summary>
public class ActiveForIphoneX : Component
{
    public Node[] iphoneX = [], other = [];

    protected override void OnActivate()
    {
        GameUtility.SetActive(iphoneX, false);
        GameUtility.SetActive(other, true);
    }
}

/// <summary>Shown to members only, as of the moment it appears.</summary>
public class UIVIPObject : Component
{
    public Node[] showWithVIP = [];

    protected override void OnActivate()
    {
        // Until the game data is complete, the objects keep the state they have.
        if (UIGame.Current.IsComplete) GameUtility.SetActive(showWithVIP, UIGame.Current.HasVIP);
    }
}

/// <summary>Developers' things never stay visible.</summary>
public class DebugButtonDisable : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}

public class FPSCounter : Component
{
    public void OnStart() => Node.SetActive(false);
}

/// <summary>Shows one of its pictures, another each time.</summary>
public class UIRandomImage : Component
{
    public Node[] availableImages = [];

    protected override void OnActivate()
    {
        // Each draw is independent, so the same picture can come up twice running.
        if (availableImages.Length > 0) GameUtility.SetActive(availableImages, true, Services.Current.Random.Next(availableImages.Length));
    }
}

/// <summary>Triangles in units of the rectangle, mirrored left to right.</summary>
public class UIMesh : Graphic
{
    /// <summary>
    /// Colours needs one entry per vertex, and Triangles holds three vertex indices for each
    /// triangle.
    /// </summary>
    public sealed record Mesh(SKPoint[] Vertices, SKColor[] Colours, ushort[] Triangles);

    public Mesh? mesh;

    public void SetMesh(Mesh? to)
    {
        // Assigning the field directly would not ask for a repaint.
        mesh = to;
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (mesh == null) return;
        // In a 100 by 50 rectangle at the origin, Place puts vertex (0.5, 0.5) at (0, 0), the top
        // left corner.
        using var vertices = SKVertices.CreateCopy(SKVertexMode.Triangles, [.. mesh.Vertices.Select(v => Place(v, rect))], null, mesh.Colours, mesh.Triangles);
        using var paint = new SKPaint { IsAntialias = true };
        // Dst keeps the vertex colours and ignores the paint's own colour.
        canvas.DrawVertices(vertices, SKBlendMode.Dst, paint);
    }

    /// <summary>From the middle, y up.</summary>
    public static SKPoint Place(SKPoint vertex, SKRect rect) => new(rect.MidX - vertex.X * rect.Width, rect.MidY - vertex.Y * rect.Height);
}

/// <summary>A line from here to somewhere else.</summary>
public class UILineAnchored : Graphic
{
    public Node? targetAnchor;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (!targetAnchor.IsAlive()) return;
        var to = Node.Rect.ToLocal(targetAnchor.Rect.ScreenPosition);
        // The rectangle's height sets the thickness, with at least 1 so that a flat one still
        // draws.
        using var paint = new SKPaint { Color = Color, IsAntialias = true, StrokeWidth = Math.Max(1, rect.Height), Style = SKPaintStyle.Stroke };
        canvas.DrawLine(rect.MidX, rect.MidY, to.X, to.Y, paint);
    }

    /// <summary>
    /// Goes up one level only, and returns the node itself if it has no parent.
    /// </summary>
    public static Node GetTopParent(Node node) => node.Parent ?? node;
}

/// <summary>A coloured area whose sign stays readable: dark on light, light on dark.</summary>
public class UIImageWithText : Image
{
    public Graphic? textToChange;
    public SKColor textDarkColour = Theme.OnBone, textLightColour = Theme.Bone;

    /// <summary>
    /// Set the colour through this property: assigning Color directly leaves the text as it was.
    /// </summary>
    public SKColor color
    {
        get => Color;
        set
        {
            Color = value;
            if (textToChange != null) textToChange.Color = value.IsLight() ? textDarkColour : textLightColour;
            else Debug.LogWarning("No Text Component Assigned on UIBackgroundWithTextDynamicColour");
        }
    }
}

/// <summary>Another tip each time it is seen or tapped.</summary>
public class CalendarTutorialTip : UIElement
{
    public sealed record Tip(string name, string text, string icon);

    public Tip[] tips = [];
    public Label tip;
    public Button tipButton;
    public Icon icon;
    private int m_SelectedTip;

    /// <summary>
    /// Fills tipButton, tip and icon, so it must run before OnActivate uses them.
    /// </summary>
    protected override void Layout(Ui ui) => ui.Press(out tipButton, press => press.Row(row =>
    {
        row.Icon(out icon, "info", 24, Ink.Amber);
        row.Body(out tip).Grow();
    }, 16).Fill(16, 8, 16, 8)).Fill();

    protected override void OnActivate()
    {
        tipButton.Clicked.Add(RefreshTip);
        // With no tips this passes 0, and Show returns before using it.
        Show(Services.Current.Random.Next(Math.Max(1, tips.Length)));
    }

    protected override void OnDeactivate() => tipButton.Clicked.Remove(RefreshTip);

    public void RefreshTip()
    {
        // Never repeats the current tip: with 4 tips and tip 2 shown, the sum is 3, 4 or 5, which
        // gives 3, 0 or 1. A single tip stays.
        if (tips.Length > 1) Show((m_SelectedTip + 1 + Services.Current.Random.Next(tips.Length - 1)) % tips.Length);
    }

    private void Show(int index)
    {
        if (tips.Length == 0) return;
        m_SelectedTip = index;
        tip.Say(tips[index].text);
        icon.Name = tips[index].icon;
    }
}
