/*
 * Builds the asphalt, white lines, kerbs and finish line, and the line that stands for the track
 * when seen from high above. BuildRoad gives each chunk of the track its own road and line meshes,
 * then adds the kerbs side by side and ends with the finish line. AddRoadSurface and Line also
 * serve the pit lane. Offsets are in metres from the middle of the road, negative to the left, and
 * small differences in height keep the painted layers above the asphalt. BuildWalls is what calls
 * BuildTrackLineForAerialView.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    private static readonly SKColor White = new(240, 238, 232);

    private void BuildRoad()
    {
        var roadMaterial = new Material("Road") { Order = 10 };
        var kerbMaterial = new Material("Road") { Order = 10 };
        kerbMaterial.SetKeyword("FLAT_COLOR", true);
        var roadMarkingMaterial = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 1 };
        var tone = IsStreetBetweenWalls ? new SKColor(68, 69, 75) : new SKColor(73, 74, 79);
        // A piece picks its tone by (i / 29 * 7 + i / 47 * 5 + seed) % 3, so the tone can change
        // at multiples of 29 and 47. With seed 0, piece 60 gives 2 * 7 + 1 * 5 = 19 and tone 1.
        // The sum must not be negative, since % would then give a negative index.
        SKColor[] asphaltTones = [tone, Theme.Mix(tone, SKColors.Black, .055f), Theme.Mix(tone, SKColors.White, .03f)];
        var kerbColour = SKColor.Parse(_scenery.Kerbs);

        foreach (var (from, to) in GetChunksOfTrack())
        {
            var roadBuilder = new MeshBuilder();
            var whiteLineBuilder = new MeshBuilder();
            for (var i = from; i < to; i++)
            {
                var next = Track.Wrap(i + 1);
                // Give parts of the road different greys, as if they had been laid in different years.
                tone = asphaltTones[(i / 29 * 7 + i / 47 * 5 + _scenery.Seed) % asphaltTones.Length];
                var a = AddRoadPoint(i, -TrackGeometry.HalfRoadWidth);
                var d = AddRoadPoint(i, TrackGeometry.HalfRoadWidth);
                // The last piece takes its far edge from piece 0, which closes the lap, but passes
                // the unwrapped i + 1 so that its texture distance runs on instead of jumping back
                // to 0.
                var b = AddRoadPoint(next, -TrackGeometry.HalfRoadWidth, i + 1);
                var c = AddRoadPoint(next, TrackGeometry.HalfRoadWidth, i + 1);
                roadBuilder.AddQuad(a, b, c, d);
                Line(whiteLineBuilder, i, -7.12f, 0.11f);
                Line(whiteLineBuilder, i, 7.12f, 0.11f);
            }
            Add("Road", roadBuilder, roadMaterial);
            Add("Lines", whiteLineBuilder, roadMarkingMaterial);

            int AddRoadPoint(int index, float right, int? unwrappedIndex = null)
            {
                // Alpha carries the amount of rubber, which has to be between 0 and 1 to fit the
                // byte. The texture's x is the distance from Track.Racing.
                roadBuilder.Color = tone.WithAlpha((byte)(Track.RubberAmount[index] * 255));
                roadBuilder.AmbientLightFraction = Track.GetLightLevel(index);
                return roadBuilder.Point(Track.At(index, right),
                    new(right - Track.Racing[index], (unwrappedIndex ?? index) * Track.Spacing), Vector3.UnitY);
            }
        }

        for (var side = 0; side < 2; side++)
        {
            var sideSign = side == 0 ? -1 : 1;
            foreach (var (from, to) in FindStretches(i => Track.HasKerbOnSideAtPiece[side][i], 40))
            {
                var kerbBuilder = new MeshBuilder();
                for (var i = from; i < to; i++)
                for (var stripeIndex = 0; stripeIndex < 2; stripeIndex++)
                {
                    // As i * 2 is even, the stripe index decides: each piece starts in the kerb's
                    // colour and ends in white.
                    kerbBuilder.Color = ((i * 2 + stripeIndex) & 1) == 0 ? kerbColour : White;
                    kerbBuilder.AmbientLightFraction = Track.GetLightLevel(i);
                    var start = (i + stripeIndex * 0.5f) * Track.Spacing;
                    var end = (i + stripeIndex * 0.5f + 0.5f) * Track.Spacing;
                    // The kerb rises from 0.012 to 0.07 over 1.45 m, then drops to -0.14 within
                    // 0.15 m, so its outer edge ends below the ground.
                    AddRoadSurface(kerbBuilder, start, end, sideSign * 7.45f, 0.012f, sideSign * 8.9f, 0.07f);
                    AddRoadSurface(kerbBuilder, start, end, sideSign * 8.9f, 0.07f, sideSign * 9.05f, -0.14f);
                }
                Add("Kerbs", kerbBuilder, kerbMaterial);
            }
        }
        BuildFinishLine(roadMarkingMaterial);
    }

    /// <summary>
    /// Adds a piece of surface between two distances along the track.
    /// Left and right are in metres from the middle of the road.
    /// </summary>
    private void AddRoadSurface(MeshBuilder builder, float from, float to, float left, float leftHeight, float right,
        float rightHeight)
    {
        // Callers on the left pass mirrored offsets, such as -7.45 and -8.9. Swapping them
        // together with their heights keeps the quad's corner order, and so the side it faces, the
        // same.
        if (left > right) (left, leftHeight, right, rightHeight) = (right, rightHeight, left, leftHeight);
        var a = builder.Point(Track.GetPositionAlongLap(from, left, leftHeight), default, Vector3.UnitY);
        var b = builder.Point(Track.GetPositionAlongLap(to, left, leftHeight), default, Vector3.UnitY);
        var c = builder.Point(Track.GetPositionAlongLap(to, right, rightHeight), default, Vector3.UnitY);
        var d = builder.Point(Track.GetPositionAlongLap(from, right, rightHeight), default, Vector3.UnitY);
        builder.AddQuad(a, b, c, d);
    }

    /// <summary>Paints a white line along one piece of the track.</summary>
    private void Line(MeshBuilder builder, int index, float right, float halfWidth)
    {
        const float antialiasingMargin = 0.45f;
        // The light level goes into the colour, because the vertex field for ambient light holds
        // the line's half-width below.
        builder.Color = Theme.Mix(SKColors.Black, White, MathF.Sqrt(Track.GetLightLevel(index)));
        var first = builder.Count;
        foreach (var (pointIndex, sideOffset) in (ReadOnlySpan<(int, float)>)
            [
                (index, -halfWidth - antialiasingMargin), (index + 1, -halfWidth - antialiasingMargin),
                (index + 1, halfWidth + antialiasingMargin), (index, halfWidth + antialiasingMargin)
            ])
        {
            // The quad is 0.45 m wider than the line on each side, and the x coordinate holds the
            // distance from the line's middle. For a half-width of 0.11 it runs from -0.56 to
            // 0.56, which leaves room for a soft edge.
            var point = builder.Point(Track.At(pointIndex, right + sideOffset, 0.012f), new(sideOffset, 0),
                Vector3.UnitY);
            builder.Vertices[point] = builder.Vertices[point] with
            {
                AmbientLightFraction = halfWidth, PackedSurfaceAndGloss = 1000
            };
        }
        builder.AddQuad(first, first + 1, first + 2, first + 3);
    }

    /// <summary>Paints the finish line.</summary>
    private void BuildFinishLine(Material roadMarkingMaterial)
    {
        var markingBuilder = new MeshBuilder { Color = White };
        var ahead = Track.Ahead(0);
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var row = 0; row < 2; row++)
        for (var i = 0; i < 19; i++)
        {
            // Squares of 0.8 m centred from -7.2 to 7.2 touch each other and cover 7.6 m to either
            // side. Adding the row shifts the pattern by one square.
            markingBuilder.Color = (i + row) % 2 == 0 ? White : new SKColor(22, 24, 30);
            markingBuilder.Mark(Track.GetPositionAlongLap(row * 0.8f, -7.2f + i * 0.8f, 0.013f), right * 0.4f,
                ahead * 0.4f, 0.12f);
        }
        Add("Grid", markingBuilder, roadMarkingMaterial);
    }

    /// <summary>Draws the track like a line on a map, for cameras high above it.</summary>
    private void BuildTrackLineForAerialView()
    {
        var outline = new MeshBuilder();
        foreach (var (halfWidth, colour) in new[]
            { (11f, new SKColor(14, 18, 28, 215)), (6.5f, new SKColor(246, 242, 230)) })
        {
            outline.Color = colour;
            var first = outline.Count;
            // There is one pair of points more than there are pieces. The last pair lies on the
            // first, so the quads below close the lap without wrapping an index.
            for (var i = 0; i <= Track.Count; i++)
                foreach (var side in new[] { -halfWidth, halfWidth })
                {
                    var point = outline.Point(Track.At(i, side, halfWidth > 8 ? 0.3f : 0.5f), new(side, 0),
                        Vector3.UnitY);
                    outline.Vertices[point] = outline.Vertices[point] with
                    {
                        AmbientLightFraction = halfWidth, PackedSurfaceAndGloss = 1000
                    };
                }
            for (var i = 0; i < Track.Count; i++)
            {
                var a = first + i * 2;
                outline.AddQuad(a, a + 2, a + 3, a + 1);
            }
        }
        // Mark the start line with an amber bar across the track.
        outline.Color = Theme.Amber;
        // At 0.6 the bar lies above both strips, at 0.3 and 0.5. The vectors are half-extents, so
        // it is 34 m wide and 9 m long.
        outline.Mark(Track.At(0, 0, 0.6f), new Vector3(Track.Right[0].X, 0, Track.Right[0].Y) * 17,
            Track.Ahead(0) * 4.5f);
        var mapLineMaterial = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 8 };
        mapLineMaterial.SetKeyword("DRAWN", true);
        var outlineRenderer = Add("Outline", outline, mapLineMaterial);
        outlineRenderer.Node.Add<TrackMapLine>().Line = outlineRenderer;
    }
}
