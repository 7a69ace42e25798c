/*
 * Draws maps of one circuit layout, either as a full page or as a small cell of a larger sheet.
 * The constructor builds the circuit and keeps the prepared scene and its track, which the drawing
 * methods only read. Each public drawing method first fits a MapProjection to the centre line and
 * then paints layer by layer, so the order of the calls decides what covers what. SavePng supplies
 * the canvas and writes the file. Sizes multiplied by the map's Scale are in metres, the others in
 * pixels.
 */
using System.Numerics;
using SkiaSharp;
using VLTShared;

namespace SimTool;

/// <summary>Draws a map of a circuit layout, with north at the top.</summary>
public sealed partial class CircuitDrawing
{
    private static readonly SKColor BackgroundColour = new(0x12, 0x12, 0x1c),
        TextColour = new(0xF3, 0xEF, 0xE6),
        SecondaryTextColour = new(0x8C, 0x8A, 0x96);
    private static readonly SKColor RoadColour = new(0x3B, 0x3D, 0x4A),
        RoadEdgeColour = new(0xD9, 0xD6, 0xCE),
        MapMarkingColour = new(0xFF, 0xB0, 0x2E);
    private static readonly SKColor PitLaneColour = new(0x4F, 0x8F, 0xD6);
    /// <summary>
    /// Indexed by the number of the corner's type, so the order must match that enum and the labels
    /// slow, medium, fast in DrawTitle.
    /// </summary>
    private static readonly SKColor[] CornerSpeedColours =
        [new(0xE5, 0x48, 0x4D), new(0xF2, 0xA3, 0x3A), new(0x3F, 0xB9, 0x7F)];

    private static readonly SKTypeface BoldTypeface = LoadTypeface("Roboto-Bold.ttf"),
        PlainTypeface = LoadTypeface("Roboto-Medium.ttf");

    private readonly Venue _venue;
    private readonly int _layoutIndex;
    private readonly CircuitScene _scene;
    private readonly PathData _track;

    public CircuitDrawing(Venue venue, int layout)
    {
        _venue = venue;
        _layoutIndex = layout;
        // The scene belongs to this one layout, so another layout of the same venue needs its own
        // CircuitDrawing.
        _scene = CircuitChecker.Prepare(CircuitBuilder.Build(venue), layout);
        _track = _scene.GetTrackPath().data;
    }

    /// <summary>
    /// Runs drawContent before it creates the file, so an exception while drawing leaves an
    /// existing file as it was. Otherwise File.Create overwrites it.
    /// </summary>
    public static void SavePng(string file, int width, int height, Action<SKCanvas> drawContent)
    {
        using var surface = SKSurface.Create(new SKImageInfo(width, height));
        surface.Canvas.Clear(BackgroundColour);
        drawContent(surface.Canvas);
        using var image = surface.Snapshot();
        using var data = image.Encode(SKEncodedImageFormat.Png, 100);
        using var stream = File.Create(file);
        data.SaveTo(stream);
    }

    /// <summary>
    /// Draws the circuit on a whole page, with everything that matters in a race, such as the pit lane and the grid.
    /// </summary>
    public void DrawFullPage(SKCanvas canvas, int width, int height)
    {
        // Leaves 80 pixels at each side, 175 at the top for the title and 115 at the bottom for
        // the facts. A page of 1800 x 1200 has 1640 x 910 left for the map. Only the centre line
        // is fitted, so pits and numbers may reach into the margins.
        var map = new MapProjection(Line(_track.centerLineSpline), SKRect.Create(80, 175, width - 160, height - 290));
        DrawRoad(canvas, map);
        DrawPits(canvas, map);
        DrawCorners(canvas, map);
        DrawSectorsAndAttackZones(canvas, map);
        using (var centerLinePaint = CreateLinePaint(TextColour.WithAlpha(0xD0), Math.Max(1.2f * map.Scale, 1.2f)))
            canvas.DrawPath(map.Path(Line(_track.racingLineSpline), true), centerLinePaint);
        // Draws the start line too, so there is no separate call for it here.
        DrawStartingGrid(canvas, map);
        DrawCornerNumbers(canvas, map);
        DrawTitle(canvas, width, height, map);
    }

    /// <summary>Draws a small map, for a page with many layouts.</summary>
    public void DrawThumbnail(SKCanvas canvas, SKRect area)
    {
        // Keeps the lowest 70 pixels of the cell free for two lines of text. A cell of 330 x 330
        // leaves 282 x 244 for the map.
        var map = new MapProjection(Line(_track.centerLineSpline),
            SKRect.Create(area.Left + 24, area.Top + 16, area.Width - 48, area.Height - 86));
        DrawRoad(canvas, map);
        DrawPits(canvas, map);
        DrawCorners(canvas, map);
        DrawStartLine(canvas, map);
        Text(canvas, $"{_venue.Circuit} {LayoutName}", area.Left + 24, area.Bottom - 34, 22, BoldTypeface, TextColour);
        Text(canvas, $"{_track.length / 1000:0.00} km, {_track.corners.Count} corners", area.Left + 24,
            area.Bottom - 12, 16, PlainTypeface, SecondaryTextColour);
    }

    private string LayoutName => Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)_layoutIndex);

    /// <summary>
    /// Strokes the same path three times, each narrower than the last, so that the shadow and the
    /// edges show at both sides. At a scale of 0.5 the edge stroke is 9.1 pixels wide and the road
    /// 6.1, which leaves 1.5 on each side. The minimum of 2 keeps the road visible on small maps.
    /// </summary>
    private void DrawRoad(SKCanvas canvas, MapProjection map)
    {
        using var path = map.Path(Line(_track.centerLineSpline), true);
        using var shadow = CreateLinePaint(SKColors.Black.WithAlpha(0x60), 26 * map.Scale + 4);
        using var edgePaint = CreateLinePaint(RoadEdgeColour, 15.2f * map.Scale + 1.5f);
        using var roadPaint = CreateLinePaint(RoadColour, Math.Max(15.2f * map.Scale - 1.5f, 2));
        canvas.DrawPath(path, shadow);
        canvas.DrawPath(path, edgePaint);
        canvas.DrawPath(path, roadPaint);
    }

    private void DrawCorners(SKCanvas canvas, MapProjection map)
    {
        foreach (var corner in _track.corners)
        {
            using var paint = CreateLinePaint(CornerSpeedColours[(int)corner.type],
                Math.Max(15.2f * map.Scale - 1.5f, 2.5f));
            // Round ends would reach half a stroke width beyond the bend and colour road that
            // isn't part of it.
            paint.StrokeCap = SKStrokeCap.Butt;
            canvas.DrawPath(map.Path(GetCenterLine(corner.startGateID + 1, FindEndOfBend(corner)), false), paint);
        }
    }

    /// <summary>
    /// Finds where the road is straight again after a corner. Returns the ID of this gate: gates are lines across the
    /// road that divide it into short sections. In the simulation, the corner ends earlier, where cars begin to
    /// accelerate, but the map should show the whole bend.
    /// </summary>
    private int FindEndOfBend(PathData.Corner corner)
    {
        // Walks on while the next gate still turns by more than 3 degrees, but stops before a gate
        // that belongs to another corner, so that the colours of two corners don't overlap.
        var gate = corner.endGateID;
        while (_track.GetGateAngleDegrees(gate + 1) > 3 && _track.gates[(gate + 1) % _track.gateCount].corner == null)
            gate++;
        // The walk may pass the start line: with 300 gates, gate 301 becomes 1. GetCenterLine
        // needs this, as it doesn't wrap its end gate.
        return gate % _track.gateCount;
    }

    private void DrawPits(SKCanvas canvas, MapProjection map)
    {
        using var pitLanePaint = CreateLinePaint(PitLaneColour, Math.Max(5 * map.Scale, 2));
        foreach (var path in new[] { _scene.pitlaneEntryPath, _scene.pitlanePath, _scene.pitlaneExitPath })
            canvas.DrawPath(map.Path(Line(path.data.centerLineSpline), false), pitLanePaint);

        using var pitBoxPathPaint = CreateLinePaint(PitLaneColour.WithAlpha(0x90), Math.Max(1.2f * map.Scale, 0.6f));
        using var buildingPaint = new SKPaint { Color = PitLaneColour, IsAntialias = true };
        foreach (var garage in _scene.teamPitGarages)
        {
            canvas.DrawPath(map.Path(Line(garage.pitboxEntryPath.data.centerLineSpline), false), pitBoxPathPaint);
            canvas.DrawPath(map.Path(Line(garage.pitboxExitPath.data.centerLineSpline), false), pitBoxPathPaint);
            // The garage is drawn at the third gate of its first exit path, so that path must
            // exist and have at least three gates. The rectangle is 18 metres long in the
            // direction of the gate's normal and 9 wide.
            var gate = garage.garageExitPath[0].data.gates[2];
            DrawRotatedRectangle(canvas, map, gate.position, gate.normal, 18, 9, buildingPaint);
        }
    }

    private void DrawSectorsAndAttackZones(SKCanvas canvas, MapProjection map)
    {
        using var tick = CreateLinePaint(SKColors.White.WithAlpha(0x38), 1);
        using var sector = CreateLinePaint(MapMarkingColour, 3);
        foreach (var gate in _track.gates)
        {
            // Checks the ID as well as the type, so that sector ends within corners are found.
            // With 301 gates, 302 / 3 gives 100, so the gates 100 and 200 get the longer line.
            var isSectorEnd = gate.gateType == PathData.GateType.Sector || IsSectorGate(gate.id);
            DrawLineAcrossRoad(canvas, map, gate, isSectorEnd ? 14 : 7, isSectorEnd ? sector : tick);
        }
        using var zone = CreateLinePaint(new(0xB0, 0x6C, 0xF0), Math.Max(3 * map.Scale, 2));
        foreach (var attackZone in _track.attackModeData)
        {
            // GetCenterLine counts offsets to the right, so a positive side moves the zone 6
            // metres to the left of the centre line.
            var side = attackZone.side > 0 ? -6 : 6;
            canvas.DrawPath(map.Path(GetCenterLine(attackZone.startGateID, attackZone.endGateID, side), false), zone);
        }
    }

    // Whether one of the circuit's three sectors ends at this gate, a line across the road. The type of the gate
    // doesn't always say so, because a gate in a corner is marked as part of the corner instead.
    private bool IsSectorGate(int id) => id == (_track.gateCount + 1) / 3 || id == 2 * ((_track.gateCount + 1) / 3);

    private void DrawStartingGrid(SKCanvas canvas, MapProjection map)
    {
        using var paint = new SKPaint { Color = SKColors.White, IsAntialias = true };
        // Places on the grid count from 1, so the last one is gridBoxCount itself.
        for (var place = 1; place <= CircuitScene.gridBoxCount; place++)
        {
            var gridBox = _scene.GetGridBox(place);
            DrawRotatedRectangle(canvas, map, gridBox.position, gridBox.forward, 7, 3, paint);
        }
        DrawStartLine(canvas, map);
    }

    /// <summary>
    /// Marks gate 0, where a lap begins, with a line that reaches 13 metres to each side of the
    /// centre and so stands out beyond the road.
    /// </summary>
    private void DrawStartLine(SKCanvas canvas, MapProjection map)
    {
        using var paint = CreateLinePaint(MapMarkingColour, Math.Max(4 * map.Scale, 3));
        DrawLineAcrossRoad(canvas, map, _track.gates[0], 13, paint);
    }

    private void DrawCornerNumbers(SKCanvas canvas, MapProjection map)
    {
        foreach (var corner in _track.corners)
        {
            // Takes the gate at three fifths of the corner. A corner that starts at gate 296 with
            // 10 gates gives 296 + 6 = 302, which wraps to 2 on a track of 300.
            var apex = _track.gates[(corner.startGateID + corner.gateCount * 3 / 5) % _track.gateCount];
            // The tangent points across the road to the right, so the number of a right-hand
            // corner goes to the left, which is the outside of the bend.
            var outwardSign = corner.direction == PathData.Corner.Direction.Right ? -1 : 1;
            // Dividing pixels by the scale turns them into metres. The number thus keeps 12 metres
            // plus 22 pixels from the centre line, whatever the size of the map.
            var place = map.At(apex.position + apex.unblendedTangent * (outwardSign * (12 + 22 / map.Scale)));
            Text(canvas, $"{corner.id + 1}", place.X, place.Y + 7, 19, BoldTypeface,
                CornerSpeedColours[(int)corner.type], SKTextAlign.Center);
        }
        // An arrow shows the direction in which cars drive.
        var ahead = _track.gates[Math.Min(6, _track.gateCount - 1)];
        // The negated sign of the pits chooses the side of the road, and the arrow is 46 pixels
        // long at every scale. Min picks the last gate on a track with fewer than seven.
        var from = ahead.position + ahead.unblendedTangent * (-_venue.Pits.Sign * (12 + 14 / map.Scale));
        SKPoint arrowTail = map.At(from), tip = map.At(from + ahead.unblendedNormal * (46 / map.Scale));
        using var arrow = CreateLinePaint(MapMarkingColour, 3);
        canvas.DrawLine(arrowTail, tip, arrow);
        // An angle of 2.6 radians is about 149 degrees, so both strokes run back from the tip, 31
        // degrees off the shaft.
        foreach (var arrowheadAngle in new[] { 2.6f, -2.6f })
        {
            var angle = MathF.Atan2(tip.Y - arrowTail.Y, tip.X - arrowTail.X) + arrowheadAngle;
            canvas.DrawLine(tip, new(tip.X + 13 * MathF.Cos(angle), tip.Y + 13 * MathF.Sin(angle)), arrow);
        }
    }

    private void DrawTitle(SKCanvas canvas, int width, int height, MapProjection map)
    {
        // Max throws on an empty list, so a track without straights shows 0 m.
        var straight = _track.straights.Count == 0 ? 0 : _track.straights.Max(trackStraight => trackStraight.length);
        var lap = _venue.Layouts[_layoutIndex].LapTimeSeconds;
        Text(canvas, $"{_venue.Circuit}  {LayoutName}", 60, 84, 54, BoldTypeface, TextColour);
        Text(canvas, _venue.Character, 62, 118, 20, PlainTypeface, SecondaryTextColour);

        // A lap time of 0 means that there is none to show. It becomes an empty text, which is
        // filtered out before the facts are joined, so no gap is left.
        string[] circuitFacts =
        [
            $"{_track.length / 1000:0.00} km", $"{_track.corners.Count} corners", $"longest straight {straight:0} m",
            lap > 0 ? $"lap {Format.Time(lap)}" : "", $"{_track.gateCount} gates",
        ];
        Text(canvas, string.Join("     ", circuitFacts.Where(fact => fact != "")), 62, height - 44, 24, PlainTypeface,
            TextColour);

        // Places the labels from right to left, as only the right edge is known. That is why the
        // loop counts down: the result still reads slow, medium, fast.
        float right = width - 60;
        for (var i = CornerSpeedColours.Length - 1; i >= 0; i--)
        {
            var label = new[] { "slow", "medium", "fast" }[i];
            // Must have the same typeface and size as the Text call below, or the measured widths
            // wouldn't fit the labels.
            using var font = new SKFont(PlainTypeface, 20);
            right -= font.MeasureText(label);
            Text(canvas, label, right, 78, 20, PlainTypeface, CornerSpeedColours[i]);
            right -= 24;
        }
        // the map's scale: a bar of 200 metres
        using var scaleBarPaint = CreateLinePaint(SecondaryTextColour, 2);
        // Uses the map's own scale, so the bar is true for this map only: at 0.4 pixels per metre
        // it is 80 pixels long.
        var length = 200 * map.Scale;
        canvas.DrawLine(width - 60 - length, height - 52, width - 60, height - 52, scaleBarPaint);
        Text(canvas, "200 m", width - 60 - length / 2, height - 62, 16, PlainTypeface, SecondaryTextColour,
            SKTextAlign.Center);
    }

    /// <summary>
    /// Reaches halfWidth metres to each side of the gate's position, so the line is twice as long
    /// as the number given.
    /// </summary>
    private static void DrawLineAcrossRoad(SKCanvas canvas, MapProjection map, PathData.Gate gate, float halfWidth,
        SKPaint paint) => canvas.DrawLine(
        map.At(gate.position - gate.unblendedTangent * halfWidth),
        map.At(gate.position + gate.unblendedTangent * halfWidth), paint);

    private static void DrawRotatedRectangle(
        SKCanvas canvas, MapProjection map, SimVector3 position, SimVector3 forward, float length, float width,
        SKPaint paint)
    {
        var center = map.At(position);
        // Save and Restore keep the move and the turn from affecting whatever is drawn next.
        canvas.Save();
        canvas.Translate(center.X, center.Y);
        // The sheet's y grows downwards while z grows upwards, hence the minus. A rectangle facing
        // north has forward (0, 0, 1) and is turned by -90 degrees, so its length runs up the
        // sheet.
        canvas.RotateRadians(MathF.Atan2(-forward.z, forward.x));
        canvas.DrawRect(
            SKRect.Create(-length / 2 * map.Scale, -width / 2 * map.Scale, length * map.Scale, width * map.Scale),
            paint);
        canvas.Restore();
    }

    private static IEnumerable<SimVector3> Line(PathSpline spline) =>
        spline.splinePositions.Select(sample => sample.position);

    /// <summary>
    /// Returns the samples from one gate up to, but not including, the first sample of another,
    /// shifted to the right by some metres. Only the start gate is wrapped, so the end must be a
    /// valid ID.
    /// </summary>
    private IEnumerable<SimVector3> GetCenterLine(int from, int to, float right = 0)
    {
        var samples = _track.centerLineSpline.splinePositions;
        int first = _track.gates[from % _track.gateCount].centerLineStart, last = _track.gates[to].centerLineStart;
        // Wraps at the end of the lap: with 1000 samples, first 990 and last 10 give 20 points.
        // Equal indexes give none, not a full lap.
        for (var i = first; i != last; i = (i + 1) % samples.Length)
            yield return samples[i].position + samples[i].right * right;
    }

    /// <summary>
    /// Returns a new paint that the caller has to dispose. The width is in pixels, so callers
    /// multiply metres by the scale first.
    /// </summary>
    private static SKPaint CreateLinePaint(SKColor color, float width) => new()
    {
        Color = color, StrokeWidth = width, IsStroke = true, IsAntialias = true,
        StrokeJoin = SKStrokeJoin.Round, StrokeCap = SKStrokeCap.Round,
    };

    /// <summary>
    /// The y is the baseline of the text, not its top, and x is the left edge, centre or right
    /// edge, depending on the alignment.
    /// </summary>
    private static void Text(
        SKCanvas canvas, string text, float x, float y, float size, SKTypeface typeface, SKColor color,
        SKTextAlign align = SKTextAlign.Left)
    {
        using var font = new SKFont(typeface, size) { Subpixel = true };
        using var paint = new SKPaint { Color = color, IsAntialias = true };
        canvas.DrawText(text, x, y, align, font, paint);
    }

    /// <summary>
    /// FromFile returns null if it can't load the font, and then the default typeface keeps the
    /// texts readable.
    /// </summary>
    private static SKTypeface LoadTypeface(string file) =>
        SKTypeface.FromFile(Path.Combine(AppContext.BaseDirectory, "fonts", file)) ?? SKTypeface.Default;

    /// <summary>Converts positions in metres to points on the sheet: x to the right, z up.</summary>
    private sealed class MapProjection
    {
        private readonly Vector2 _mapCenter;
        private readonly SKPoint _areaCenter;

        /// <summary>
        /// Finds the smallest rectangle around the points and centres it in the area. The extreme
        /// start values let the first point set both corners.
        /// </summary>
        public MapProjection(IEnumerable<SimVector3> points, SKRect area)
        {
            Vector2 min = new(float.MaxValue), max = new(float.MinValue);
            foreach (var point in points)
            {
                min = Vector2.Min(min, new(point.x, point.z));
                max = Vector2.Max(max, new(point.x, point.z));
            }
            _mapCenter = (min + max) / 2;
            _areaCenter = new(area.MidX, area.MidY);
            // The smaller ratio makes both directions fit without distortion: 2000 x 1000 metres
            // in 1640 x 910 pixels give 0.82 and 0.91, so 0.82 is used.
            Scale = Math.Min(area.Width / (max.X - min.X), area.Height / (max.Y - min.Y));
        }

        /// <summary>
        /// Pixels per metre.
        /// </summary>
        public float Scale { get; }

        /// <summary>
        /// Ignores the height of the position. At a scale of 0.5, a point 100 metres north of the
        /// map's centre lies 50 pixels above the centre of the area.
        /// </summary>
        public SKPoint At(SimVector3 position) =>
            new(_areaCenter.X + (position.x - _mapCenter.X) * Scale,
                _areaCenter.Y - (position.z - _mapCenter.Y) * Scale);

        /// <summary>
        /// A closed path joins the last point to the first, as a full lap needs. Pit lanes and
        /// parts of the track must stay open, or a straight line would cut across the map.
        /// </summary>
        public SKPath Path(IEnumerable<SimVector3> points, bool isClosed)
        {
            using var builder = new SKPathBuilder();
            builder.AddPoly([.. points.Select(At)], isClosed);
            return builder.Detach();
        }
    }
}
