/*
 * Draws a tinted picture through a mask, using two nested canvas layers. SetPart stores both
 * sprites and the colour and asks for a repaint; Draw does nothing until both sprites are set.
 */
using SkiaSharp;

/// <summary>Draws a picture in one colour, and only where its mask is opaque.</summary>
public class MaskedImageColors : Graphic
{
    public Sprite? partTexture, partMask;
    public bool resizeWidget;

    public void SetPart(Sprite? picture, Sprite? mask, SKColor colour)
    {
        partTexture = picture;
        partMask = mask;
        Color = colour;
        Repaint();
    }

    /// <summary>
    /// Takes the picture's own size. Without a picture the size stays as it is.
    /// </summary>
    public void RefreshSize()
    {
        if (partTexture != null) Node.Rect.Size = new(partTexture.Width, partTexture.Height);
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (partTexture == null || partMask == null) return;
        // Keeps the picture apart from what is already on the canvas, which DstIn would otherwise
        // cut away too.
        canvas.SaveLayer();
        partTexture.Draw(canvas, rect, Color);
        using var mask = new SKPaint { BlendMode = SKBlendMode.DstIn };
        canvas.SaveLayer(mask);
        partMask.Draw(canvas, rect, SKColors.White);
        // Merges the mask into the picture's layer, keeping the picture by the mask's alpha. The
        // next Restore puts the result on the canvas.
        canvas.Restore();
        canvas.Restore();
    }
}
