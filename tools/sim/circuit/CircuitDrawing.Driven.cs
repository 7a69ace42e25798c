/*
 * Adds the map of a driven line to CircuitDrawing. The road, pits and start line come first, then
 * the ideal line, then the driven line in short coloured pieces, and the texts last, so that each
 * layer stays visible on top of the one before.
 */
using SkiaSharp;
using VLTShared;

namespace SimTool;

/// <summary>
/// One recorded point of a drive. The order in the list is the order of driving, because neighbours
/// are joined by a line.
/// </summary>
public readonly record struct DrivenPosition(SimVector3 Position, float Speed, bool IsInPits);

public sealed partial class CircuitDrawing
{
    private static readonly SKColor Slow = new(0xE5, 0x48, 0x4D), Fast = new(0x46, 0xE0, 0xC8);

    /// <summary>Draws the line that a car has driven, coloured by speed.</summary>
    public void DrawDrivenLine(SKCanvas canvas, int width, int height, IReadOnlyList<DrivenPosition> drivenLine,
        string caption)
    {
        var map = new MapProjection(Line(_track.centerLineSpline), SKRect.Create(80, 175, width - 160, height - 290));
        DrawRoad(canvas, map);
        DrawPits(canvas, map);
        DrawStartLine(canvas, map);
        using (var idealLinePaint = CreateLinePaint(TextColour.WithAlpha(0x60), Math.Max(0.8f * map.Scale, 0.8f)))
            canvas.DrawPath(map.Path(Line(_track.racingLineSpline), true), idealLinePaint);

        // Points in the pits don't count here, as their low speed would push the colours on the
        // track towards the fast end. DefaultIfEmpty gives 0 for an empty list, where Min would
        // throw.
        var lowestSpeed = drivenLine.Where(point => !point.IsInPits).Select(point => point.Speed).DefaultIfEmpty()
            .Min();
        var highestSpeed = drivenLine.Select(point => point.Speed).DefaultIfEmpty().Max();
        for (var i = 1; i < drivenLine.Count; i++)
        {
            // The divisor is at least 1, so a constant speed doesn't divide by zero. With speeds
            // from 20 to 80, a speed of 50 gives 0.5. Each piece takes the colour of its end
            // point.
            var share = (drivenLine[i].Speed - lowestSpeed) / Math.Max(highestSpeed - lowestSpeed, 1);
            using var paint =
                CreateLinePaint(drivenLine[i].IsInPits ? MapMarkingColour : BlendColours(Slow, Fast, share),
                    Math.Max(1.4f * map.Scale, 1.6f));
            canvas.DrawLine(map.At(drivenLine[i - 1].Position), map.At(drivenLine[i].Position), paint);
        }

        DrawCornerNumbers(canvas, map);
        DrawTitle(canvas, width, height, map);
        Text(canvas, caption, width - 60, 118, 20, PlainTypeface, SecondaryTextColour, SKTextAlign.Right);
    }

    /// <summary>
    /// Blends each channel on its own. Halfway from Slow to Fast, red is 229 + (70 - 229) * 0.5 =
    /// 149.5, cut to 149. The clamp keeps the results within a byte.
    /// </summary>
    private static SKColor BlendColours(SKColor from, SKColor to, float share)
    {
        share = Math.Clamp(share, 0, 1);
        byte BlendChannel(byte a, byte b) => (byte)(a + (b - a) * share);
        return new(BlendChannel(from.Red, to.Red), BlendChannel(from.Green, to.Green),
            BlendChannel(from.Blue, to.Blue));
    }
}
