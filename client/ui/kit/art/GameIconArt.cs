using SkiaSharp;

/// <summary>
/// Draws the game's icon: the first letter of its name, cut in two as on the title page, in front of the evening sky.
/// </summary>
public static class GameIconArt
{
    // SVG path data in a square of 32 by 32.
    private const string CutLetter =
        "M6.7 4H13.7L10.6 16.4 3.4 17ZM21.7 4H28.7L25.9 15.1 18.8 15.7ZM4 18.9L11.1 18.3C10.6 20.5 11.8 22 14.2 22 16.6 22 18.7 20.5 19.3 17.7L26.4 17.1 26.2 18C24.6 24.5 18.7 29 12.4 29 6.2 29 2.6 25 4 18.9Z";

    /// <summary>Draws the icon in each size that desktops show.</summary>
    public static SKBitmap[] DrawAllSizes() => Array.ConvertAll([16, 24, 32, 48, 64, 128, 256], static size =>
    {
        using var surface = SKSurface.Create(new SKImageInfo(size, size));
        var canvas = surface.Canvas;
        canvas.Scale(size / 32f);
        canvas.Fill(new SKRect(0, 0, 32, 32),
            SKShader.CreateLinearGradient(new(0, 0), new(0, 32), Theme.SkyColours, Theme.SkyColourPositions,
                SKShaderTileMode.Clamp), 6);
        using var letter = SKPath.ParseSvgPathData(CutLetter);
        canvas.Fill(letter, Theme.Bone);
        var icon = new SKBitmap(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        surface.ReadPixels(icon.Info, icon.GetPixels(), icon.RowBytes, 0, 0);
        return icon;
    });

    /// <summary>
    /// Saves the icon of the Windows program. After changes, run <c>./studio shot icon client/undercut.ico</c>.
    /// </summary>
    public static void SaveIco(string file)
    {
        var images = Array.ConvertAll(DrawAllSizes(),
            icon => (icon.Width, Png: icon.Encode(SKEncodedImageFormat.Png, 100).ToArray()));
        using var writer = new BinaryWriter(File.Create(file));
        writer.Write([0, 0, 1, 0, (byte)images.Length, 0]);
        var offset = 6 + 16 * images.Length;
        foreach (var (size, png) in images)
        {
            // Width and height, where 0 stands for 256; no palette; one plane with 32 bits for each pixel.
            writer.Write([(byte)size, (byte)size, 0, 0, 1, 0, 32, 0]);
            writer.Write(png.Length);
            writer.Write(offset);
            offset += png.Length;
        }
        foreach (var (_, png) in images) writer.Write(png);
    }
}
