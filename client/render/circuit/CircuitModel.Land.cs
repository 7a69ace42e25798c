/*
 * Shapes the land round the circuit, paints its ground, and adds the sea, the trees and distant
 * woods. CalculateLandGeometry samples GetLandHeight on a grid and calls PaintGround, which fills
 * the texture, plants the trees and paints their shade. BuildGround turns the result into scene
 * nodes. BuildTrees draws what PlantTrees left in _treesByKind, so it has to run after the
 * calculation. Positions on the ground are Vector2 values whose Y is the world's z, and in arrays
 * by side, 0 is left of the road and 1 is right.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    private Vector2 Centre => (Track.Low + Track.High) / 2;

    /// <summary>
    /// How many metres a position is outside the walls along the
    /// road; negative between the walls, 200 if the road is far away.
    /// </summary>
    private float GetDistanceOutsideWalls(Vector2 position)
    {
        // A position 30 m from the road, on a side where the wall stands at 12 m, gives 18. A
        // negative index means that no piece of track is near, so it must be caught before the
        // arrays are read.
        var distance = Track.Distance(position, out var nearestTrackPieceIndex);
        if (nearestTrackPieceIndex < 0) return 200;
        var side = Vector2.Dot(position - Track.RoadMiddle[nearestTrackPieceIndex], Track.Right[nearestTrackPieceIndex])
            < 0
                ? 0
                : 1;
        return distance - Track.WallDistance[side][nearestTrackPieceIndex];
    }

    /// <summary>How many metres a position is from the shore, out at sea; negative on land.</summary>
    private float GetDistanceOffshore(Vector2 position)
    {
        // Water is the direction of the sea in degrees, or null without a sea: 0 points along +z
        // and 90 along +x. The result of -1000 lies so far inland that a shore has no effect on
        // hills, trees or houses.
        if (_scenery.Water is not { } from) return -1000;
        var (x, z) = MathF.SinCos(from * MathF.PI / 180);
        var direction = new Vector2(x, z);
        var centreToEdgeDistance = 0f;
        // Finds how far the track's bounds reach towards the sea. The shore is measured from
        // there, so that the circuit stays on land whichever way the sea lies.
        foreach (var corner in (ReadOnlySpan<Vector2>)
            [Track.Low, Track.High, new(Track.Low.X, Track.High.Y), new(Track.High.X, Track.Low.Y)])
            centreToEdgeDistance = Math.Max(centreToEdgeDistance, Vector2.Dot(corner - Centre, direction));
        // The shore lies 20 m beyond the bounds. Noise bends it: a value of 1 brings the sea 15 m
        // closer, and 0 pushes it 15 m away.
        return Vector2.Dot(position - Centre, direction) - centreToEdgeDistance - 20
            + 30 * (GetNoise(position, 120) - 0.5f);
    }

    /// <summary>
    /// Counts the last 12 m of land as water too, which keeps trees and houses off the shore.
    /// </summary>
    private bool IsWater(Vector2 position) => GetDistanceOffshore(position) > -12;

    private float GetLandHeight(Vector2 position)
    {
        var offshoreDistance = GetDistanceOffshore(position);
        // The seabed falls by 0.12 m per metre and levels out at -9.12 m, 75 m from the shore.
        // Within 12 m of the walls the ground stays land even beyond the shoreline, so that the
        // sea can't cut into the circuit.
        if (offshoreDistance > 0 && GetDistanceOutsideWalls(position) > 12)
            return -Math.Min(offshoreDistance * 0.12f, 9) - 0.12f;
        var distanceToTrack = Track.EstimateDistanceToRoad(position);
        var isMountainous = _scenery.Kind == Scenery.Setting.Mountains;
        // Hills start 130 m from the road and reach their full share at 1000 m, or at 1500 m in
        // mountains. Over the last 400 m before the shore they sink to nothing, so that they meet
        // the seabed without a cliff.
        var hillHeightShare = Fade(130, isMountainous ? 1500 : 1000, distanceToTrack)
            * (1 - Fade(-400, 0, offshoreDistance));
        // With both noise values at 0.5 the factor is 0.25 + 0.45 + 0.15 = 0.85. In mountains with
        // Hills at 1 and a full share, that makes about 365 m.
        var hillFactor = 0.25f + 0.9f * GetNoise(position, 380) + 0.3f * GetNoise(position, 130);
        return -0.12f + hillHeightShare * _scenery.Hills * (isMountainous ? 430 : 135) * hillFactor
            + Fade(1500, 4500, distanceToTrack) * _scenery.Hills * 120 * GetNoise(position, 900);
    }

    /// <param name="GroundTexture">The texture that shows what covers the ground round the track.</param>
    /// <param name="GroundTextureCornerAndSize">
    /// The corner (x, y) and the size (z) of the area that the texture covers, in metres.
    /// </param>
    private readonly record struct LandGeometry(
        MeshBuilder[] MeshPieces,
        Texture GroundTexture,
        Vector3 GroundTextureCornerAndSize);

    /// <summary>
    /// Calculates the shape of the land, the texture of the ground, and where trees
    /// stand. This doesn't change the scene, so it can run in the background.
    /// </summary>
    private LandGeometry CalculateLandGeometry()
    {
        // Gives 93 by 93 points and 92 by 92 cells. On either side of the centre, 30 lines cover
        // the circuit and its surroundings, and 16 more reach for the horizon.
        const int cellsFromCentreToEdge = 46;
        var builder = new MeshBuilder();
        var centre = Centre;
        var hasSnow = _scenery.Kind == Scenery.Setting.Mountains;
        var width = (Track.High.X - Track.Low.X) / 2 + 200;
        var depth = (Track.High.Y - Track.Low.Y) / 2 + 200;
        for (var z = -cellsFromCentreToEdge; z <= cellsFromCentreToEdge; z++)
        for (var x = -cellsFromCentreToEdge; x <= cellsFromCentreToEdge; x++)
        {
            var position = centre + new Vector2(GetGridLineOffset(x, width), GetGridLineOffset(z, depth));
            var height = GetLandHeight(position);
            builder.Color = SKColors.White;
            // Between 130 and 210 m the alpha of the rock colour falls from 255 to 0. Above 250 m
            // the next test replaces the rock with snow, also with alpha 0. Lower land keeps
            // opaque white.
            if (hasSnow && height > 130)
                builder.Color = new SKColor(150, 148, 146).WithAlpha((byte)(255 * (1 - Fade(130, 210, height))));
            if (hasSnow && height > 250)
                builder.Color = new SKColor(236, 240, 248, 0);
            // Add fields in other colours between the woods.
            else if (_scenery.Kind is Scenery.Setting.Countryside)
                builder.Color =
                    new SKColor(156, 146, 80).WithAlpha((byte)(255 - 150 * Fade(0.5f, 0.72f, GetNoise(position, 210))
                        * Fade(4, 14, height)));
            // A point takes the colour set before it. Points are added row by row, so the one in
            // column x of row z has the index z * 93 + x, and the quads below rely on that order.
            builder.Point(new(position.X, height, position.Y));
        }
        for (var z = 0; z < cellsFromCentreToEdge * 2; z++)
        for (var x = 0; x < cellsFromCentreToEdge * 2; x++)
        {
            var a = z * (cellsFromCentreToEdge * 2 + 1) + x;
            builder.AddQuad(a, a + cellsFromCentreToEdge * 2 + 1, a + cellsFromCentreToEdge * 2 + 2, a + 1);
        }
        // Smoothing comes before the split, while neighbouring cells still share their points.
        // Smoothing the pieces separately would leave visible seams between them.
        builder.SmoothShading(180);
        // Split the land into pieces, so that the pieces behind the camera
        // aren't drawn, and distant ones are drawn without shadows.
        const int squareSize = 12, squaresPerRow = (cellsFromCentreToEdge * 2 + squareSize - 1) / squareSize;
        // A cell has two triangles, so triangleIndex / 2 is the cell. Triangle 2500 belongs to
        // cell 1250, in row 13 and column 54, and so to piece 13 / 12 * 8 + 54 / 12 = 12. Rounding
        // up gives 8 pieces per row, of which the last is only 8 cells wide.
        var meshPieces = builder.Split(triangleIndex =>
            triangleIndex / 2 / (cellsFromCentreToEdge * 2) / squareSize * squaresPerRow
            + triangleIndex / 2 % (cellsFromCentreToEdge * 2) / squareSize);
        var size = Math.Max(Track.High.X - Track.Low.X, Track.High.Y - Track.Low.Y) + 280;
        var corner = centre - new Vector2(size / 2);
        // PaintGround also plants the trees: it draws from _random, fills _treesByKind and sets
        // _groundTextureData. Nothing else may use these while the calculation runs in the
        // background.
        return new([.. meshPieces], PaintGround(corner, size), new(corner, size));

        // Space the lines of the land's mesh equally near the track. Further away, space
        // them wider and wider, so that a small number of lines reaches up to the horizon.
        static float GetGridLineOffset(int i, float halfCircuitSize)
        {
            const int gridLineCountNearTrack = 30;
            var steps = Math.Min(Math.Abs(i), gridLineCountNearTrack) * halfCircuitSize / gridLineCountNearTrack;
            var gridLineCountFarFromTrack = Math.Max(0, Math.Abs(i) - gridLineCountNearTrack);
            return MathF.Sign(i) * (steps + gridLineCountFarFromTrack * halfCircuitSize / gridLineCountNearTrack
                + MathF.Pow(gridLineCountFarFromTrack, 3) * 1.7f);
        }
    }

    private void BuildGround(LandGeometry landGeometry)
    {
        var groundMaterial = new Material("Ground") { Order = 50 };
        groundMaterial.Set("_GroundMap", landGeometry.GroundTexture);
        groundMaterial.Set("_GroundArea", landGeometry.GroundTextureCornerAndSize);
        // At night this is the same factor that PaintGround reaches 48 m from the track, so that
        // the land beyond the texture matches its dark rim.
        groundMaterial.Set("_Outside", IsFloodlit ? UnlitBrightness : 1);
        // With lawns, the third colour is green instead of the colour of gravel, because the
        // ground's texture then stores lawns in the channel for gravel.
        var (darkGroundColour, light, gravelColour) = _scenery.Ground switch
        {
            Scenery.GroundKind.DryGrass => (new Vector3(.085f, .105f, .030f), new Vector3(.215f, .215f, .075f),
                new Vector3(.50f, .42f, .30f)),
            Scenery.GroundKind.Sand => (new(.34f, .235f, .125f), new(.56f, .42f, .25f), new(.60f, .48f, .32f)),
            Scenery.GroundKind.Rock => (new(.105f, .088f, .070f), new(.27f, .22f, .17f), new(.42f, .37f, .31f)),
            Scenery.GroundKind.Concrete => (new(.105f, .11f, .11f), new(.185f, .185f, .18f),
                HasLawns ? new(.085f, .135f, .032f) : new(.42f, .38f, .31f)),
            _ => (new(.052f, .098f, .020f), new(.142f, .185f, .044f), new(.50f, .42f, .30f)),
        };
        groundMaterial.Set("_Dark", darkGroundColour);
        groundMaterial.Set("_Light", light);
        groundMaterial.Set("_Gravel", gravelColour);
        foreach (var meshPiece in landGeometry.MeshPieces) Add("Ground", meshPiece, groundMaterial);
        if (_scenery.Water != null) BuildSea();
    }

    private void BuildSea()
    {
        var (seaBuilder, centre) = (new MeshBuilder(), Centre);
        const float halfSize = 9000;
        // The sea is one flat square that also passes under the land. It shows only where the
        // ground is lower than -1.1 m, which the seabed reaches about 8 m from the shore.
        seaBuilder.AddFace(new(centre.X - halfSize, -1.1f, centre.Y + halfSize),
            new(centre.X + halfSize, -1.1f, centre.Y + halfSize), new(centre.X + halfSize, -1.1f, centre.Y - halfSize),
            new(centre.X - halfSize, -1.1f, centre.Y - halfSize));
        var water = new Material("Water") { Order = 55 };
        water.Set("_Color",
            _scenery.Kind == Scenery.Setting.Coast
                ? new Vector4(.02f, .11f, .13f, 1)
                : new Vector4(.016f, .05f, .075f, 1));
        Add("Water", seaBuilder, water);
        var shallows = new Node("Shallows", _currentParent);
        shallows.Transform.LocalPosition = new(centre.X, -1.1f, centre.Y);
        shallows.Transform.LocalScale = new(2400, 20, 2400);
        // The volume gets the same material object as the visible sea, so that a change to the
        // material reaches both.
        shallows.Add<WaterVolume>().WaterMaterial = [water];
    }

    /// <summary>How bright the land is at night where no floodlight reaches it.</summary>
    private const float UnlitBrightness = 0.2f;

    /// <summary>
    /// Paints the texture of the ground: gravel, asphalt, lighter and darker grass, and the shade of trees.
    /// </summary>
    private Texture PaintGround(Vector2 corner, float area)
    {
        const int size = 2048;
        // A pixel has four bytes: metres inside gravel, metres inside asphalt, lightness of the
        // grass, and brightness. BuildGround's material has to read them in this order.
        var pixels = new byte[size * size * 4];
        // Paint the texture in squares, because it is faster to find the
        // nearby pieces of track once for each square than for each pixel.
        const int squareSizeInPixels = 32;
        var scale = area / size;
        // Half the diagonal of a square in metres. The factor is a little more than half the
        // square root of 2, so that the corners are included.
        var halfDiagonal = squareSizeInPixels * scale * 0.7072f;
        // The 64 * 64 squares don't overlap and a pass writes only the pixels of its own square,
        // so the threads need no lock. Code called in here must not draw from _random or change
        // shared state.
        Parallel.For(0, size / squareSizeInPixels * (size / squareSizeInPixels), BackgroundWork.ParallelLoopOptions,
            number =>
            {
                var left = number % (size / squareSizeInPixels) * squareSizeInPixels;
                var top = number / (size / squareSizeInPixels) * squareSizeInPixels;
                var squareMiddle =
                    corner + new Vector2(left + squareSizeInPixels / 2, top + squareSizeInPixels / 2) * scale;
                // A pixel can be half a diagonal from the middle of its square. Adding that to the
                // 60 m ensures that pieces within 60 m of such a pixel are found as well.
                var nearbyPieceIndexes = Track.FindNearbyTrackPieces(squareMiddle, 60 + halfDiagonal, halfDiagonal * 2);
                // Takes four samples of noise per square and blends them, because a sample for
                // each of the 1024 pixels would cost far more.
                var topLeftNoise = GetNoise(squareMiddle - new Vector2(halfDiagonal), 90);
                var topRightNoise = GetNoise(squareMiddle + new Vector2(halfDiagonal, -halfDiagonal), 90);
                var bottomLeftNoise = GetNoise(squareMiddle + new Vector2(-halfDiagonal, halfDiagonal), 90);
                var bottomRightNoise = GetNoise(squareMiddle + new Vector2(halfDiagonal), 90);
                for (var pixelInSquare = 0; pixelInSquare < squareSizeInPixels * squareSizeInPixels; pixelInSquare++)
                {
                    var x = left + pixelInSquare % squareSizeInPixels;
                    var y = top + pixelInSquare / squareSizeInPixels;
                    var position = corner + new Vector2(x + 0.5f, y + 0.5f) * scale;
                    var (distance, nearestTrackPieceIndex) = Track.FindNearestTrackPiece(position, nearbyPieceIndexes);
                    // The samples lie half a diagonal from the middle along both axes, slightly
                    // outside the square. Pixels therefore blend with shares between about 0.15
                    // and 0.85.
                    var on = (position - squareMiddle) / (2 * halfDiagonal) + new Vector2(0.5f);
                    // Starts 8 m outside both gravel and asphalt, the lowest distance that
                    // EncodeMetres can store.
                    var ground = new GroundSample(-8, -8,
                        0.25f + 0.5f * float.Lerp(float.Lerp(topLeftNoise, topRightNoise, on.X),
                            float.Lerp(bottomLeftNoise, bottomRightNoise, on.X), on.Y));
                    if (nearestTrackPieceIndex >= 0 && distance < 60)
                        ground = GetGroundCoverBesideRoad(ground, position, nearestTrackPieceIndex);
                    // The first 14 m behind the wall belong to GetGroundCoverBesideRoad, and the
                    // town begins after them. Positions without track within 60 m count as 60 m
                    // into the town.
                    var metresIntoTown = nearestTrackPieceIndex < 0 || distance >= 60
                        ? 60
                        : distance
                        - Track.WallDistance[GetSideOfRoad(position, nearestTrackPieceIndex)][nearestTrackPieceIndex]
                        - 14;
                    if (HasStreets && metresIntoTown > 0)
                        ground = GetGroundCoverInTown(ground, position, metresIntoTown);
                    var brightness = 1f;
                    if (IsFloodlit)
                    {
                        var metresToTrack = nearestTrackPieceIndex < 0 ? 60 : distance;
                        var trackLight = nearestTrackPieceIndex < 0 ? 1 : Track.GetLightLevel(nearestTrackPieceIndex);
                        // The light is full up to 16 m from the track and fades to a fifth at 48
                        // m, times the light level of the nearest piece. Without a piece nearby,
                        // the 60 m above select the dark end.
                        brightness = (1 - (1 - UnlitBrightness) * Fade(16, 48, metresToTrack)) * trackLight;
                    }
                    var pixelOffset = (y * size + x) * 4;
                    pixels[pixelOffset] = EncodeMetres(ground.MetresInsideGravelEdge);
                    pixels[pixelOffset + 1] = EncodeMetres(ground.MetresInsideAsphaltEdge);
                    pixels[pixelOffset + 2] = (byte)(Math.Clamp(ground.Light, 0, 1) * 255);
                    pixels[pixelOffset + 3] = (byte)(brightness * 255);
                }
            });
        // Shade darkens brightness values that the loop has written, so the trees come after the
        // loop and before the texture is created. Clearing the field afterwards lets go of the 16
        // MB array.
        _groundTextureData = (pixels, corner, area, size);
        foreach (var (position, radius) in PlantTrees()) PaintTreeShade(position, radius);
        _groundTextureData = default;
        return Texture.FromBytes(size, size, pixels);

        // Maps -8 to 8 m onto 0 to 255, with the edge of the area in the middle: 4 m gives 191.25,
        // cut to 191. Unlike a plain yes or no, distances can be blended between pixels, so that
        // edges look smooth.
        static byte EncodeMetres(float metres) => (byte)Math.Clamp(127.5f + metres / 8 * 127.5f, 0, 255);
    }

    /// <summary>What covers the ground at one position.</summary>
    /// <param name="MetresInsideGravelEdge">
    /// How many metres inside an area of gravel the position is; negative outside.
    /// </param>
    /// <param name="MetresInsideAsphaltEdge">
    /// How many metres inside an area of asphalt the position is; negative outside.
    /// </param>
    /// <param name="Light">How light grass is here, from 0 to 1.</param>
    private readonly record struct GroundSample(
        float MetresInsideGravelEdge,
        float MetresInsideAsphaltEdge,
        float Light);

    private int GetSideOfRoad(Vector2 position, int nearestTrackPieceIndex) =>
        Vector2.Dot(position - Track.RoadMiddle[nearestTrackPieceIndex], Track.Right[nearestTrackPieceIndex]) < 0
            ? 0
            : 1;

    /// <summary>
    /// Works with signed distances, which are positive inside an area and negative outside.
    /// Math.Min of two keeps the part that both areas share, and Math.Max joins them. The road
    /// comes first, then the run-off, the pit lane and the strip behind the wall; between the
    /// walls, mown bands 6.5 m wide replace the lightness passed in.
    /// </summary>
    private GroundSample GetGroundCoverBesideRoad(GroundSample ground, Vector2 position, int nearestTrackPieceIndex)
    {
        var (metresInsideGravel, _, light) = ground;
        var right = Vector2.Dot(position - Track.RoadMiddle[nearestTrackPieceIndex],
            Track.Right[nearestTrackPieceIndex]);
        var side = right < 0 ? 0 : 1;
        // Interpolate between the two nearest pieces of track. Otherwise the edges of gravel areas would have
        // steps. Allow for the bend, because the pieces are further apart on its outside than on its inside.
        var on = Vector2.Dot(position - Track.RoadMiddle[nearestTrackPieceIndex], Track.Forward[nearestTrackPieceIndex])
            / (Track.Spacing * Math.Max(0.3f, 1 - Track.Curvature[nearestTrackPieceIndex] * right));
        // The sign tells which neighbour to blend with, and the size, capped at 1, tells how much.
        // With a curvature of 0.02, a point 20 m out on the outside of the bend has pieces 1.4
        // times the normal spacing apart, and one on the inside 0.6 times. The lower limit of 0.3
        // keeps the divisor above zero in tight bends.
        var next = Track.Wrap(on < 0 ? nearestTrackPieceIndex - 1 : nearestTrackPieceIndex + 1);
        on = Math.Min(MathF.Abs(on), 1);
        var distanceFromRoadMiddle = MathF.Abs(right);
        var wallDistance = float.Lerp(Track.WallDistance[side][nearestTrackPieceIndex], Track.WallDistance[side][next],
            on);
        var run = float.Lerp(Track.ShareOfMaxRunOffWidth[side][nearestTrackPieceIndex],
            Track.ShareOfMaxRunOffWidth[side][next], on);
        // The edge of the asphalt lies 7.8 m from the middle of the road and moves out to 10.9 m
        // as the share of run-off grows from 0.1 to 0.5.
        var metresInsideAsphalt = 7.8f + 3.1f * Fade(0.1f, 0.5f, run) - distanceFromRoadMiddle;
        if (IsStreetBetweenWalls)
            metresInsideAsphalt = wallDistance + 1 - distanceFromRoadMiddle;
        else if (run > 0.05f && wallDistance > 15)
        {
            // Let the asphalt beside the road begin under the edge of the road. A strip of grass
            // in between would be too narrow for this texture, and would look like dashes.
            if (_scenery.RunOff == Scenery.RunOffKind.Asphalt)
                metresInsideAsphalt = Math.Max(metresInsideAsphalt,
                    Math.Min(distanceFromRoadMiddle - 7,
                        7 + (wallDistance - 6) * Math.Clamp((run - 0.06f) / 0.4f, 0, 1) - distanceFromRoadMiddle));
            else
                metresInsideGravel =
                    Math.Min(distanceFromRoadMiddle - 11.2f, wallDistance - 1.4f - distanceFromRoadMiddle)
                    - (1 - Fade(0.1f, 0.45f, run)) * 9;
        }
        // Where the lane has reached its full offset, the ground is paved up to 36 m from the
        // middle of the road. Where it is still closer to the road, only a strip of 4 m to either
        // side of the lane is paved.
        if (GetSideSign(side) == (int)Venue.Pits.Sign && Track.GetPitLaneLateralOffset(nearestTrackPieceIndex) is
            { } laneOffset)
            metresInsideAsphalt = Math.Max(metresInsideAsphalt,
                laneOffset > PitLane.RoadMiddleToLaneMetres - 0.2f
                    ? 36 - distanceFromRoadMiddle
                    : 4 - MathF.Abs(distanceFromRoadMiddle - laneOffset));
        // The grass is mown in bands along the road.
        if (distanceFromRoadMiddle < wallDistance)
            light = (int)MathF.Floor(distanceFromRoadMiddle / 6.5f) % 2 == 0 ? 0.66f : 0.44f;
        else if (HasLawns)
            metresInsideGravel = Math.Min(distanceFromRoadMiddle - wallDistance - 2.5f,
                wallDistance + 13 - distanceFromRoadMiddle);
        else if (
            (HasStreets || _scenery.Kind == Scenery.Setting.Airfield) && distanceFromRoadMiddle < wallDistance + 14)
            metresInsideAsphalt = Math.Max(metresInsideAsphalt,
                Math.Min(distanceFromRoadMiddle - wallDistance, wallDistance + 14 - distanceFromRoadMiddle));
        return new(metresInsideGravel, metresInsideAsphalt, light);
    }

    /// <summary>Whether there are lawns instead of gravel: in a paved town with walls right beside the road.</summary>
    private bool HasLawns => HasStreets && IsStreetBetweenWalls && _scenery.Ground == Scenery.GroundKind.Concrete;

    /// <param name="metresIntoTown">The distance to the edge of the town, in metres.</param>
    private GroundSample GetGroundCoverInTown(GroundSample ground, Vector2 position, float metresIntoTown)
    {
        // Give the yards of each block their own shade of grey.
        var block = ToCityBlockCoordinates(position);
        // Takes the fraction of a large sine as a fixed random number for the block. It depends
        // only on the block, so that parallel threads agree on it. Block (0, 0) gives 0, and with
        // it the darkest yard, 0.3, and no lawn.
        var randomValueOfCityBlock = MathF.Sin(MathF.Floor(block.X) * 12.99f + MathF.Floor(block.Y) * 78.23f) * 437.6f;
        randomValueOfCityBlock -= MathF.Floor(randomValueOfCityBlock);
        var metresInsideStreet = GetMetresInsideStreet(position);
        var metresInsideGravelOrLawn = ground.MetresInsideGravelEdge;
        if (HasLawns)
        {
            // A lawn keeps 2.5 m from the streets and from the edge of the town. Blocks with a
            // number of 0.4 or less get -8, which means no lawn at all.
            metresInsideGravelOrLawn = randomValueOfCityBlock > 0.4f
                ? Math.Min(-metresInsideStreet, metresIntoTown) - 2.5f
                : -8;
            // Ends the streets 1.5 m inside the town, so that they don't run into the strip of
            // lawn along the wall.
            metresInsideStreet = Math.Min(metresInsideStreet, metresIntoTown - 1.5f);
        }
        return new(metresInsideGravelOrLawn, Math.Max(ground.MetresInsideAsphaltEdge, metresInsideStreet),
            0.3f + randomValueOfCityBlock * 0.65f);
    }

    /// <summary>
    /// Only set while PaintGround adds the shade of trees. Outside that time Pixels is null, and
    /// PaintTreeShade can't be called.
    /// </summary>
    private (byte[] Pixels, Vector2 Corner, float Area, int Size) _groundTextureData;

    /// <summary>
    /// Paints a tree's shadow into the texture of the ground. Real
    /// shadows of so many leaves would take too long to draw.
    /// </summary>
    private void PaintTreeShade(Vector2 treePosition, float radius)
    {
        var (pixels, corner, area, size) = _groundTextureData;
        var sunDirection = GetAtmosphere(Venue, 0, 0).SunDirection;
        // Moves the shade away from the sun as if the crown hung 4 m above the ground. With the
        // sun 30 degrees high, that is 0.866 / 0.5 * 4 = 6.9 m. The limit of 0.35 stops a low sun
        // from moving it more than about 10.7 m.
        var shadowOffset = -new Vector2(sunDirection.X, sunDirection.Z) / Math.Max(0.35f, sunDirection.Y) * 4;
        var shadowCentreInPixels = (treePosition + shadowOffset - corner) * (size / area);
        var shadowRadiusInPixels = radius * size / area;
        for (var y = (int)(shadowCentreInPixels.Y - shadowRadiusInPixels);
            y <= shadowCentreInPixels.Y + shadowRadiusInPixels;
            y++)
        for (var x = (int)(shadowCentreInPixels.X - shadowRadiusInPixels);
            x <= shadowCentreInPixels.X + shadowRadiusInPixels;
            x++)
        {
            // Shade can reach beyond the texture. Without this check, a negative x would darken a
            // pixel at the end of the row above.
            if (x < 0 || y < 0 || x >= size || y >= size) continue;
            var share = Vector2.Distance(new(x, y), shadowCentreInPixels) / shadowRadiusInPixels;
            if (share >= 1) continue;
            ref var value = ref pixels[(y * size + x) * 4 + 3];
            // The shade is darkest, 90 of 255, up to 0.55 of the radius, and ends at the rim.
            // Taking the smaller value means that overlapping shade doesn't add up, and that
            // ground already darker at night isn't brightened.
            value = (byte)Math.Min(value, 90 + 165 * Fade(0.55f, 1, share));
        }
    }

    // ---- Trees ----

    private readonly Dictionary<Scenery.TreeKind, List<Instance>> _treesByKind = [];

    /// <summary>
    /// Adds the trees to _treesByKind for BuildTrees, and returns their positions and shade radii
    /// for PaintGround. It stops after six attempts per wanted tree, so there can be fewer where
    /// little ground is suitable.
    /// </summary>
    private List<(Vector2, float)> PlantTrees()
    {
        var plantedTrees = new List<(Vector2, float)>();
        var halfAreaSize = (Track.High - Track.Low) / 2 + new Vector2(230);
        var treeCount = (int)(7000 * _scenery.TreeCover);
        for (var attempt = 0; attempt < treeCount * 6 && plantedTrees.Count < treeCount; attempt++)
        {
            // Most trees stand near the road.
            var trackPieceIndex = _random.Next(Track.Count);
            // The power draws trees towards the road: a random value of 0.5 gives 13 + 0.31 * 120,
            // or about 50 m, while the largest distance is 133 m.
            var distance = 13 + MathF.Pow(_random.NextSingle(), 1.7f) * 120;
            var roadsidePosition = Track.At(trackPieceIndex, _random.Next(2) == 0 ? distance : -distance);
            var position = _random.NextSingle() < 0.12f
                ? Centre + new Vector2((_random.NextSingle() * 2 - 1) * halfAreaSize.X,
                    (_random.NextSingle() * 2 - 1) * halfAreaSize.Y)
                : new(roadsidePosition.X, roadsidePosition.Z);
            var clear = GetDistanceOutsideWalls(position);
            // Streets are checked only from 12 m outside the walls, because none are painted
            // closer to the track. A tree must stand at least 1 m beside a street.
            if (clear < 5.5f || IsWater(position) || (HasStreets && clear > 12 && GetMetresInsideStreet(position) > -1))
                continue;
            // Trees stand in groups, with room in between.
            var treeDensity = GetNoise(position, 62) * 0.6f + GetNoise(position, 170) * 0.5f;
            // More cover lowers the threshold: with TreeCover at 0 it lies between 0.42 and 0.72,
            // with 0.5 between 0.245 and 0.545. The random part loosens the edges of the groups.
            if (treeDensity < 0.42f + 0.3f * _random.NextSingle() - _scenery.TreeCover * 0.35f
                || !IsAreaFree(position, 3))
                continue;
            // Noise gives neighbours the same kind, and the random part mixes the kinds where they
            // meet. Noise of 0.5 and a random value of 0.8 give 4.54, cut to 4, which is index 1
            // of three kinds. The list of kinds must not be empty, since the remainder would
            // divide by zero.
            var kind = _scenery.Trees[
                (int)(GetNoise(position, 47) * 7 + _random.NextSingle() * 1.3f) % _scenery.Trees.Length];
            var size = 0.75f + _random.NextSingle() * 0.6f;
            // At night, trees darken from 8 m outside the walls down to a fifth at 46 m, much like
            // the ground they stand on.
            var brightness = (0.72f + _random.NextSingle() * 0.5f)
                * (IsFloodlit ? 1 - (1 - UnlitBrightness) * Fade(8, 46, clear) : 1);
            if (!_treesByKind.TryGetValue(kind, out var list)) _treesByKind[kind] = list = [];
            list.Add(new Instance(Matrix4x4.CreateScale(size)
                * Matrix4x4.CreateRotationY(_random.NextSingle() * 6)
                * Matrix4x4.CreateTranslation(position.X, GetLandHeight(position), position.Y),
                new(brightness * (0.72f + _random.NextSingle() * 0.3f), brightness * 0.95f, brightness * 0.85f, 1)));
            // Columns and palms are slim, so their shade has a fixed radius. The size of other
            // trees runs from 0.75 to 1.35, which gives 3.15 to 5.67 m.
            plantedTrees.Add((position, kind is Scenery.TreeKind.Column or Scenery.TreeKind.Palm ? 2.2f : 4.2f * size));
        }
        return plantedTrees;
    }

    private void BuildTrees()
    {
        foreach (var (kind, places) in _treesByKind)
        {
            // Only the most detailed level sways, and only the first two use LEAVES. They need
            // separate materials, because a keyword applies to the whole material.
            var material = CreatePlainMaterial(20);
            var distantMaterial = CreatePlainMaterial(20);
            material.SetKeyword("SWAYS", true);
            material.SetKeyword("LEAVES", true);
            distantMaterial.SetKeyword("LEAVES", true);
            var treeRenderer = new Node($"{kind}Trees", Root).Add<InstancedRenderer>();
            treeRenderer.Instances = [.. places];
            treeRenderer.DetailLevels =
            [
                new(BuildTree(kind, 0), material, 165), new(BuildTree(kind, 1), distantMaterial, 42),
                new(BuildTree(kind, 2), CreatePlainMaterial(20), 20),
                new(BuildTree(kind, 3), CreatePlainMaterial(20), 9)
            ];
            treeRenderer.IsVisibleInReflections = false;
            treeRenderer.IsHiddenWhenBlockingView = true;
        }
        if (_scenery.Woods <= 0) return;

        // Distant woods consist only of treetops. No camera gets near enough to show that the trunks are missing.
        var distantForests = new List<Instance>();
        // Positions reach 0.65 of this size to either side of the centre. For a circuit 1000 m
        // wide, that is 2500 * 0.65 = 1625 m.
        var areaSize = Track.High - Track.Low + new Vector2(1500);
        var hasFirs = _scenery.Trees.Contains(Scenery.TreeKind.Fir);
        for (var attempt = 0; attempt < 9000 && distantForests.Count < 2400 * _scenery.Woods + 120; attempt++)
        {
            var position = Centre + new Vector2((_random.NextSingle() - 0.5f) * 1.3f * areaSize.X,
                (_random.NextSingle() - 0.5f) * 1.3f * areaSize.Y);
            if (Track.EstimateDistanceToRoad(position) < 175 || IsWater(position)
                || GetNoise(position, 230) < 0.66f - _scenery.Woods * 0.4f)
                continue;
            var height = GetLandHeight(position);
            // Leaves the heights free where the alpha of the rock colour on mountains has reached
            // 0.
            if (height > 210) continue;
            var brightness = (0.7f + _random.NextSingle() * 0.35f) * (IsFloodlit ? UnlitBrightness : 1);
            distantForests.Add(new Instance(Matrix4x4.CreateScale(0.8f + _random.NextSingle() * 0.7f,
                    0.85f + _random.NextSingle() * 0.4f, 0.8f + _random.NextSingle() * 0.7f)
                * Matrix4x4.CreateRotationY(_random.NextSingle() * 6)
                * Matrix4x4.CreateTranslation(position.X, height - 2, position.Y),
                new(brightness, brightness, brightness, 1)));
        }
        if (distantForests.Count > 0)
            AddInstancedRenderer("Woods", distantForests, false, false,
                new(BuildForestMesh(hasFirs, 12), CreatePlainMaterial(22), 340),
                new(BuildForestMesh(hasFirs, 6), CreatePlainMaterial(22), 130),
                new(BuildForestMesh(hasFirs, 4), CreatePlainMaterial(22), 45),
                new(BuildForestMesh(hasFirs, 2), CreatePlainMaterial(22), 6));
    }

    private static Mesh BuildForestMesh(bool isFir, int cellsPerSide)
    {
        // The fixed seed gives the same mesh for the same arguments and leaves the sequence of
        // _random alone.
        var random = new Random(5);
        var b = new MeshBuilder { Color = isFir ? new SKColor(72, 96, 58) : new SKColor(112, 138, 60) };
        for (var z = 0; z <= cellsPerSide; z++)
        for (var x = 0; x <= cellsPerSide; x++)
        {
            var position = new Vector2(x - cellsPerSide / 2f, z - cellsPerSide / 2f) * (67f / cellsPerSide)
                + new Vector2(random.NextSingle() - 0.5f, random.NextSingle() - 0.5f) * 3;
            // Is 1 up to 22 m from the centre and 0 from 34 m on. There the points lie at -4 m, so
            // that the rim of the patch is hidden in the ground.
            var nearnessToCentre = 1 - Fade(22, 34, position.Length());
            var crownHeight = (x + z) % 2 == 0 ? 1 : isFir ? 0.55f : 0.72f;
            b.AmbientLightFraction = nearnessToCentre < 0.1f ? 0.3f : (x + z) % 2 == 0 ? 1 : 0.5f;
            // Points alternate like a chessboard. In the middle of the patch, even ones are
            // treetops 9 to 11 m high, and odd ones are the darker dips between them, about 5 to 7
            // m high for firs.
            b.Point(new(position.X,
                nearnessToCentre * (9 * crownHeight + random.NextSingle() * 2) - (1 - nearnessToCentre) * 4,
                position.Y));
        }
        for (var z = 0; z < cellsPerSide; z++)
        for (var x = 0; x < cellsPerSide; x++)
        {
            var a = z * (cellsPerSide + 1) + x;
            b.AddQuad(a, a + cellsPerSide + 1, a + cellsPerSide + 2, a + 1);
        }
        // Smooth the treetops, because they have so few faces that they would look like boxes.
        b.SmoothShading(isFir && cellsPerSide > 6 ? 30 : 75);
        return b.Build("wood");
    }

    /// <summary>Adds the crown of a tree, made of several lumps; from far away one is enough.</summary>
    private static void AddTreeCrown(MeshBuilder b, int level)
    {
        ReadOnlySpan<(Vector3 At, float Radius)> lumps = level switch
        {
            0 =>
            [
                (new(0, 5.3f, 0), 2.45f), (new(1.75f, 4.5f, 0.7f), 1.75f), (new(-1.6f, 4.9f, 0.9f), 1.8f),
                (new(-0.5f, 4.4f, -1.8f), 1.7f), (new(0.5f, 6.9f, -0.3f), 1.6f)
            ],
            1 => [(new(0.4f, 5.7f, 0.2f), 2.6f), (new(-1f, 4.6f, -0.4f), 2.4f)],
            _ => [(new(0, 5.3f, 0), 2.9f)],
        };
        var (ringCount, sideCount) = level switch { 0 => (5, 8), 1 => (4, 6), 2 => (3, 6), _ => (2, 5) };
        var profile = new Vector2[ringCount + 1];
        foreach (var (centre, radius) in lumps)
        {
            for (var i = 0; i <= ringCount; i++)
            {
                var (s, c) = MathF.SinCos(MathF.PI * i / ringCount);
                // The profile is half a circle from the bottom to the top, flattened to 0.92. Both
                // ends get a radius of exactly 0, because the sine of MathF.PI isn't quite zero
                // and would leave a tiny hole.
                profile[i] = new(i == 0 || i == ringCount ? 0 : s * radius, -c * radius * 0.92f);
            }
            b.AddRoundShape(centre, profile, sideCount);
        }
    }

    /// <summary>
    /// Level 0 is the most detailed and 3 the coarsest. The shape is built first and then smoothed,
    /// and a last pass sets the light and raggedness of the vertices. That pass reads the normals,
    /// so it has to stay after the smoothing.
    /// </summary>
    internal static Mesh BuildTree(Scenery.TreeKind kind, int level)
    {
        var b = new MeshBuilder { Color = new SKColor(0xFF5A4630), AmbientLightFraction = 0.7f };
        var sideCount = level switch { 0 => 12, 1 => 8, 2 => 6, _ => 4 };
        switch (kind)
        {
            case Scenery.TreeKind.Fir:
                if (level < 2) b.AddRoundShape(default, [new(0.24f, 0), new(0.18f, 2)], 5);
                b.Color = new SKColor(74, 104, 62);
                for (var i = 0; i < (level >= 2 ? 1 : 3); i++)
                {
                    // The three cones overlap: they start at 1.4, 4 and 6.6 m, end at 5.8, 8.5 and
                    // 11.2 m, and narrow from 2.7 to 1.4 m. From level 2 on, a single cone of
                    // about the same outline replaces them.
                    var (coneBottomY, coneTopY, coneRadius) = level >= 2
                        ? (1.4f, 11f, 2.6f)
                        : (1.4f + i * 2.6f, 5.8f + i * 2.7f, 2.7f - i * 0.65f);
                    // Only the most detailed model has an underside, because
                    // it can only be seen from right below the tree.
                    b.AddRoundShape(default, level == 0
                        ? [new(0, coneBottomY + 0.5f), new(coneRadius, coneBottomY), new(0, coneTopY)]
                        : [new(coneRadius, coneBottomY), new(0, coneTopY)], sideCount);
                }
                break;
            case Scenery.TreeKind.Column:
                if (level < 2) b.AddRoundShape(default, [new(0.22f, 0), new(0.2f, 1.3f)], 5);
                b.Color = new SKColor(62, 92, 48);
                b.AddRoundShape(default, level switch
                {
                    0 =>
                    [
                        new(0, 0.8f), new(0.6f, 1), new(0.98f, 2), new(1.15f, 4), new(1.02f, 6.6f), new(0.7f, 9.2f),
                        new(0, 11.4f)
                    ],
                    1 => [new(0, 1f), new(0.85f, 1.5f), new(1.15f, 4), new(0.9f, 8), new(0, 11.4f)],
                    _ => [new(0, 0.4f), new(1.1f, 4), new(0, 11)],
                }, sideCount);
                break;
            case Scenery.TreeKind.Palm:
                b.Color = new SKColor(140, 112, 78);
                b.AddRoundShape(default, [new(0.3f, 0), new(0.2f, 4), new(0.17f, 8.2f)], level >= 2 ? 3 : 6);
                b.Color = new SKColor(104, 140, 58);
                b.AmbientLightFraction = 0.95f;
                for (var leaf = 0; leaf < level switch { 0 => 11, 1 => 7, 2 => 5, _ => 4 }; leaf++)
                {
                    // An angle of 2.4 radians is close to the golden angle, which spreads the
                    // leaves well whether there are 4 or 11.
                    var (s, c) = MathF.SinCos(leaf * 2.4f);
                    var outward = new Vector3(s, 0, c);
                    var leafCentreToEdge = new Vector3(c, 0, -s) * 0.55f;
                    var root = new Vector3(0, 8.2f, 0);
                    var leafBend = outward * 1.9f + new Vector3(0, 9.1f, 0);
                    var tip = outward * 3.6f + new Vector3(0, 7.4f, 0);
                    // Negating w swaps the second and the fourth point, which reverses the
                    // winding. A leaf gets one quad each way, so that it can be seen from above
                    // and from below.
                    foreach (var leafSide in new[] { 1f, -1 })
                    {
                        var w = leafCentreToEdge * leafSide;
                        b.AddQuad(b.Point(root), b.Point(leafBend - w), b.Point(tip), b.Point(leafBend + w));
                    }
                }
                break;
            default:
                if (level < 2) b.AddRoundShape(default, [new(0.3f, 0), new(0.2f, 3)], 5);
                b.Color = new SKColor(0xFF789A42);
                AddTreeCrown(b, level);
                break;
        }
        b.SmoothShading(kind == Scenery.TreeKind.Fir ? 50 : 80);
        for (var i = 0; i < b.Count; i++)
        {
            var vertex = b.Vertices[i];
            // Replaces the fractions set while building. Crowns get lighter with height: 0.25 up
            // to 2.25 m, 0.5 at 4 m and 1 from 7.5 m.
            var light = kind == Scenery.TreeKind.Palm ? 0.95f : Math.Clamp((vertex.Position.Y - 0.5f) / 7, 0.25f, 1);
            // Treetops get ragged edges, but trunks and palm leaves don't.
            // On firs, only the lower edges of the cones are ragged.
            var isNearTrunk = new Vector2(vertex.Position.X, vertex.Position.Z).Length() < 0.31f;
            // The radius of 0.31 m is just larger than that of the thickest trunk, 0.3 m. The
            // limit of 3 m keeps the tops of crowns, which also lie on the axis, from counting as
            // trunk.
            var raggedness = kind == Scenery.TreeKind.Palm || (isNearTrunk && vertex.Position.Y <= 3) ? 0
                : kind == Scenery.TreeKind.Fir ? 0.66f
                : 1;
            // On a cone this rises from 0.1 at the lower rim to 1 at the tip, which lies on the
            // axis. Faces that point down get 0.
            var end = kind != Scenery.TreeKind.Fir ? 1
                : vertex.Normal.Y < -0.3f ? 0
                : isNearTrunk ? 1
                : 0.1f;
            // Uv carries these two values here instead of a position in a texture.
            b.Vertices[i] = vertex with { AmbientLightFraction = light, Uv = new(raggedness, end) };
        }
        return b.Build("tree");
    }
}
