/*
 * Paints a recorded drive over the map of a circuit, with the road and the ideal line below it and
 * the texts on top, and takes the colour of each piece of the line from its speed.
 */
using SkiaSharp;
using VLTShared;

namespace SimTool;

/// <summary>
/// Each point is joined to the one before it in the list, so the points must be in driving order.
/// </summary>
public readonly record struct DrivenPoint(SimVector3 Place, float Speed, bool IsInPits);

public sealed partial class CircuitPicture
{
    private static readonly SKColor Slow = new(0xE5, 0x48, 0x4D), Fast = new(0x46, 0xE0, 0xC8);

    /// <summary>Draws the line that a car has driven, coloured by speed.</summary>
    public void DrawDriven(SKCanvas canvas, int width, int height, IReadOnlyList<DrivenPoint> line, string caption)
    {
        var map = new Map(Line(_track.centerLineSpline), SKRect.Create(80, 175, width - 160, height - 290));
        DrawRoad(canvas, map);
        DrawPits(canvas, map);
        DrawStartLine(canvas, map);
        using (var ideal = Stroke(TextColour.WithAlpha(0x60), Math.Max(0.8f * map.Scale, 0.8f)))
            canvas.DrawPath(map.Path(Line(_track.racingLineSpline), true), ideal);

        // Leaves out the pits, so that slow driving there doesn't shift the scale. An empty line
        // gives 0 instead of an exception.
        var slowest = line.Where(point => !point.IsInPits).Select(point => point.Speed).DefaultIfEmpty().Min();
        var fastest = line.Select(point => point.Speed).DefaultIfEmpty().Max();
        for (var i = 1; i < line.Count; i++)
        {
            // Speeds that differ by less than 1 are divided by 1, which avoids a division by zero
            // and strong colours for tiny differences.
            var share = (line[i].Speed - slowest) / Math.Max(fastest - slowest, 1);
            using var paint = Stroke(line[i].IsInPits ? Accent : Mix(Slow, Fast, share), Math.Max(1.4f * map.Scale, 1.6f));
            canvas.DrawLine(map.At(line[i - 1].Place), map.At(line[i].Place), paint);
        }

        DrawNumbers(canvas, map);
        DrawTitle(canvas, width, height, map);
        Text(canvas, caption, width - 60, 118, 20, Plain, FaintColour, SKTextAlign.Right);
    }

    /// <summary>
    /// A share of 0 gives the first colour and 1 the second; values outside are clamped, so no
    /// channel leaves the range of a byte.
    /// </summary>
    private static SKColor Mix(SKColor from, SKColor to, float share)
    {
        share = Math.Clamp(share, 0, 1);
        byte Blend(byte a, byte b) => (byte)(a + (b - a) * share);
        return new(Blend(from.Red, to.Red), Blend(from.Green, to.Green), Blend(from.Blue, to.Blue));
    }
}
