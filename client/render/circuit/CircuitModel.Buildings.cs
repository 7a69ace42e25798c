/*
 * Places the stands, the start gantry and the town round a circuit as instanced renderers. Their
 * builders follow the same path: find positions, record them in _occupiedAreas, build a mesh in
 * local coordinates and hand it with a list of instances to AddInstancedRenderer, which adds a
 * node under _currentParent. Stands and houses draw from the shared _random, so a change in the
 * number or order of draws moves whatever is placed later. The town follows a grid of streets
 * aligned with the main straight, and painting the ground and planting trees use the same grid.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    /// <summary>
    /// In metres. The crowd's half width of 16.2 stays just inside the side walls, whose inner
    /// faces are at 16.3.
    /// </summary>
    private const float GrandstandWidth = 33, GrandstandDepth = 13, CrowdHalfWidth = GrandstandWidth / 2 - 0.3f;

    /// <summary>
    /// Puts three renderers on the same list of places: the solid stand, the crowd and the signs.
    /// Their meshes share one local space, with the front near z = 0 and the rows rising towards
    /// +z, so a new dimension for the stand has to be carried over to the crowd and the signs.
    /// </summary>
    private void BuildGrandstands()
    {
        var grandstands = PlaceGrandstands();
        if (grandstands.Count == 0) return;
        var name = CircuitTexturePainter.Sponsor(_scenery.Seed);
        var colour = SKColor.Parse(_scenery.Kerbs);
        AddInstancedRenderer("Stands", grandstands, BuildGrandstand(), CreatePlainMaterial(3), true, true);
        AddInstancedRenderer("Crowd", grandstands, BuildCrowd(),
            CreateTexturedMaterial(CircuitTexturePainter.PaintCrowd(), 3, "STIRS"), false, true);
        // The name is painted twice, once in each half of the 2048 pixels. The long sign on the
        // front of the roof shows both halves, while the smaller faces stop at u = 0.5 and show
        // the name once.
        AddInstancedRenderer("StandSigns", grandstands, BuildGrandstandSigns(), CreateTexturedMaterial(
            Texture.CreateByDrawing(2048, 84, canvas =>
            {
                canvas.Clear(colour);
                CircuitTexturePainter.DrawFittedText(canvas, name, SKColors.White, new(160, 14, 900, 70));
                CircuitTexturePainter.DrawFittedText(canvas, name, SKColors.White, new(1148, 14, 1888, 70));
            }), 3), false, true);
    }

    /// <summary>
    /// Walks round the lap once for each side. A place needs enough room, and then a random draw
    /// has to fall within the probability for that stretch. The loop advances i itself, by 5 pieces
    /// after a refusal and by 9 or 10 after a stand.
    /// </summary>
    private List<Instance> PlaceGrandstands()
    {
        var grandstands = new List<Instance>();
        for (var side = 0; side < 2; side++)
        {
            var sideSign = side == 0 ? -1 : 1;
            for (var i = 0; i < Track.Count;)
            {
                var lapDistance = Track.GetPositionAlongLap(i);
                var isOppositePits = lapDistance is > -330 and < 190 && Venue.Pits.Sign != sideSign;
                var corner = Track.ShareOfMaxRunOffWidth[side][i] > 0.5f
                    || Track.ShareOfMaxRunOffWidth[side][Track.Wrap(i + 12)] > 0.5f;
                // With Stands at 0.4 the chances are 0.65 opposite the pits, 0.3 at corners and
                // 0.032 elsewhere. With Stands at 0, a quarter of the suitable places opposite the
                // pits still get a stand.
                var grandstandProbability = isOppositePits ? 0.25f + _scenery.Stands
                    : corner ? _scenery.Stands * 0.75f
                    : _scenery.Stands * 0.08f;
                var frontOffset = Track.WallDistance[side][i] + 4.5f;
                var middle = Track.At(i, sideSign * (frontOffset + 6));
                var back = Track.At(i, sideSign * (frontOffset + GrandstandDepth));
                // The back of the stand must be nearly as far from the closest piece of track as
                // from this one, with 3 m of tolerance. If another part of the lap runs behind the
                // stand, the distance comes out smaller and the place is refused. On the pit side,
                // pieces beside the pit lane are refused too.
                var hasRoomForGrandstand = (Venue.Pits.Sign != sideSign || Track.GetPitLaneLateralOffset(i) == null)
                    && Track.Distance(new(back.X, back.Z), out _) > frontOffset + GrandstandDepth - 3
                    && IsNearlyStraight(i, sideSign) && IsAreaFree(new(middle.X, middle.Z), 15);
                // The draw happens only where there is room, because || stops at the first true
                // operand. Swapping the two tests would shift the sequence of _random and change
                // the later layout.
                if (!hasRoomForGrandstand || _random.NextSingle() > grandstandProbability)
                {
                    i += 5;
                    continue;
                }
                var frontPosition = Track.At(i, sideSign * frontOffset);
                var awayFromTrack = new Vector3(Track.Right[i].X, 0, Track.Right[i].Y) * sideSign;
                grandstands.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(awayFromTrack))
                    * Matrix4x4.CreateTranslation(frontPosition)));
                _occupiedAreas.Add((new(middle.X, middle.Z), 17));
                i += isOppositePits ? 9 : 10;
            }
        }
        return grandstands;

        // A stand only fits where the track and the wall beside it are almost straight.
        bool IsNearlyStraight(int i, int sideSign) => MathF.Abs(Track.Curvature[i]) < 0.011f
            && MathF.Abs(Track.Curvature[Track.Wrap(i + 4)]) < 0.012f
            && MathF.Abs(Track.Curvature[Track.Wrap(i - 4)]) < 0.012f
            && MathF.Abs(Track.WallDistance[sideSign < 0 ? 0 : 1][Track.Wrap(i + 4)]
                - Track.WallDistance[sideSign < 0 ? 0 : 1][Track.Wrap(i - 4)]) < 7;
    }

    /// <summary>
    /// Builds the solid parts: the front wall at z = 0.2, the back wall at 12.6 and a roof from z =
    /// -1.5 to 13.5. BuildGrandstandSigns puts its faces just outside these surfaces, so both have
    /// to change together.
    /// </summary>
    private static Mesh BuildGrandstand()
    {
        var body = new MeshBuilder { Color = new SKColor(206, 210, 218) };
        body.AddBox(new(0, 1, 0.2f), new(GrandstandWidth, 2.3f, 0.4f));
        foreach (var x in new[] { -GrandstandWidth / 2, GrandstandWidth / 2 }) BuildGrandstandSide(body, x);
        body.Color = new SKColor(168, 178, 194);
        body.AddBox(new(0, 6, 12.6f), new(GrandstandWidth, 12, 0.5f));
        body.Color = White;
        foreach (var x in new[] { -15.6f, 0, 15.6f }) body.AddBox(new(x, 7.2f, 2), new(0.35f, 10.4f, 0.35f));
        body.Color = new SKColor(60, 66, 82);
        body.AddBox(new(0, 12.5f, 6), new(GrandstandWidth + 1, 0.3f, 15));
        body.BakeAmbientOcclusion(6, rayCount: 24);
        return body.Build("stand");
    }

    /// <summary>Builds the areas on a stand that show the sponsor's name.</summary>
    private static Mesh BuildGrandstandSigns()
    {
        const float x = CrowdHalfWidth;
        var signBuilder = new MeshBuilder();
        // Lies 0.1 m in front of the roof's edge, because two faces in the same plane would
        // flicker. The other signs keep gaps of 0.03 to 0.05 m from the back wall, the roof and
        // the side walls.
        signBuilder.AddFace(new(-x - 0.8f, 13.1f, -1.6f), new(x + 0.8f, 13.1f, -1.6f), new(x + 0.8f, 11.7f, -1.6f),
            new(-x - 0.8f, 11.7f, -1.6f));
        // Add the sponsor's name to the back and the roof as well, for cameras behind the stand or above it.
        signBuilder.AddFace(new(x, 10.6f, 12.9f), new(-x, 10.6f, 12.9f), new(-x, 7.8f, 12.9f), new(x, 7.8f, 12.9f),
            default, new(0.5f, 1));
        signBuilder.AddFace(new(-x, 12.7f, 8.6f), new(x, 12.7f, 8.6f), new(x, 12.7f, 4.6f), new(-x, 12.7f, 4.6f),
            default, new(0.5f, 1));
        // Also add the name to both ends of the stand, which drivers see as they approach.
        const float end = GrandstandWidth / 2 + 0.23f;
        signBuilder.AddFace(new(end, 2.1f, 1), new(end, 2.1f, 12.2f), new(end, 1, 12.2f), new(end, 1, 1), default,
            new(0.5f, 1));
        signBuilder.AddFace(new(-end, 2.1f, 12.2f), new(-end, 2.1f, 1), new(-end, 1, 1), new(-end, 1, 12.2f), default,
            new(0.5f, 1));
        return signBuilder.Build("stand sign");
    }

    /// <summary>Adds the side wall of a stand, which rises with the rows and has a light edge.</summary>
    private static void BuildGrandstandSide(MeshBuilder body, float x)
    {
        const float front = 0.4f, back = 12.4f, low = 2.3f, high = 10.1f, edgeHeight = 0.4f;
        var (left, right) = (x - 0.2f, x + 0.2f);
        body.Color = new SKColor(176, 184, 198);
        AddWall(0, low, high);
        body.Color = White;
        AddWall(1, low + edgeHeight, high + edgeHeight);
        body.AddFace(new(right, low + edgeHeight, front), new(left, low + edgeHeight, front),
            new(left, high + edgeHeight, back), new(right, high + edgeHeight, back));

        // Adds the two long faces and the front of one layer. With from = 0 the layer stands on
        // the ground; otherwise it starts at the sloping top of the layer below, which makes the
        // light edge an even 0.4 m high. The top stays open, so the caller closes it.
        void AddWall(int from, float frontHeight, float backHeight)
        {
            var (bottomHeightAtFront, bottomHeightAtBack) = from == 0 ? (0, 0) : (low, high);
            body.AddFace(new(right, frontHeight, front), new(right, backHeight, back),
                new(right, bottomHeightAtBack, back), new(right, bottomHeightAtFront, front));
            body.AddFace(new(left, backHeight, back), new(left, frontHeight, front),
                new(left, bottomHeightAtFront, front), new(left, bottomHeightAtBack, back));
            body.AddFace(new(left, frontHeight, front), new(right, frontHeight, front),
                new(right, bottomHeightAtFront, front), new(left, bottomHeightAtFront, front));
        }
    }

    /// <summary>
    /// Builds the crowd on a stand. Each row is an upright strip of the crowd's
    /// texture: if the texture lay on the slope, people would look like stripes.
    /// </summary>
    private static Mesh BuildCrowd()
    {
        var crowdBuilder = new MeshBuilder();
        const int rows = 8;
        // Eight rows of 1.4375 m lead from z = 12 to 0.5, and eight steps of 0.8625 m from y = 9
        // down to 2.1. Row 0 is the top one at the back. Another number of rows needs other step
        // sizes.
        const float topHeight = 9, back = 12, rowHeight = 0.8625f, depth = 1.4375f, personHeight = 1.02f;
        // Light all rows of people as if they lay on the slope of the stand, although the rows are upright.
        var normal = Vector3.Normalize(new(0, 0.86f, -0.5f));
        for (var row = 0; row < rows; row++)
        {
            var floor = topHeight - (row + 1) * rowHeight;
            var front = back - (row + 1) * depth;
            crowdBuilder.AmbientLightFraction = 0.4f;
            // Row n uses the n-th of eight bands of the texture. The floor and the step take a
            // thin slice near the band's end, from 0.965 to 0.985, and the people take 0.1 to
            // 0.84, so that neighbouring bands don't show.
            AddCrowdTextureStrip(new(0, floor, front + depth), new(0, floor, front), (row + 0.965f) / rows,
                (row + 0.985f) / rows);
            AddCrowdTextureStrip(new(0, floor, front), new(0, floor - rowHeight, front), (row + 0.965f) / rows,
                (row + 0.985f) / rows);
            crowdBuilder.AmbientLightFraction = 0.86f;
            AddCrowdTextureStrip(new(0, floor + personHeight, front), new(0, floor, front), (row + 0.1f) / rows,
                (row + 0.84f) / rows);
        }
        return crowdBuilder.Build("crowd");

        void AddCrowdTextureStrip(Vector3 farEdge, Vector3 nearEdge, float from, float to)
        {
            var side = new Vector3(CrowdHalfWidth, 0, 0);
            crowdBuilder.AddQuad(crowdBuilder.Point(farEdge - side, new(0, from), normal),
                crowdBuilder.Point(farEdge + side, new(1, from), normal),
                crowdBuilder.Point(nearEdge + side, new(1, to), normal),
                crowdBuilder.Point(nearEdge - side, new(0, to), normal));
        }
    }

    private InstancedRenderer AddInstancedRenderer(string name, List<Instance> places, Mesh mesh, Material material,
        bool castsShadows, bool isVisibleInReflections) =>
        AddInstancedRenderer(name, places, castsShadows, isVisibleInReflections,
            new MeshDetailLevel(mesh, material, 2));

    /// <summary>
    /// Copies the places, so later changes to the list don't reach the renderer, and one list can
    /// serve several renderers. The new node hangs under _currentParent, which has to be set before
    /// the call.
    /// </summary>
    private InstancedRenderer AddInstancedRenderer(string name, List<Instance> places, bool castsShadows,
        bool isVisibleInReflections, params MeshDetailLevel[] levels)
    {
        var renderer = new Node(name, _currentParent).Add<InstancedRenderer>();
        renderer.Instances = [.. places];
        renderer.DetailLevels = levels;
        renderer.CastsShadows = castsShadows;
        renderer.IsVisibleInReflections = isVisibleInReflections;
        renderer.IsHiddenWhenBlockingView = true;
        return renderer;
    }

    /// <summary>Builds the bridge over the start line, with the circuit's name on it.</summary>
    private void BuildStartGantry()
    {
        var (ahead, startLine) = (Track.Ahead(0), Track.At(0, 0));
        // System.Numerics multiplies row vectors, so the left matrix acts first: turn to the
        // driving direction, then move to a point 6 m past the start line. Local +z is therefore
        // the direction of travel.
        var place = Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(ahead))
            * Matrix4x4.CreateTranslation(startLine + ahead * 6);
        var footBuilder = new MeshBuilder { Color = new SKColor(44, 50, 66) };
        footBuilder.AddBox(new(0, 4, 0), new(0.6f, 8.4f, 0.9f));
        footBuilder.SmoothShading(30);
        var beamBuilder = new MeshBuilder { Color = new SKColor(44, 50, 66) };
        // The beam reaches from z = -0.25 to 0.75, and the signs at -0.3 and 0.8 sit just outside
        // it. The first one faces the cars that approach the line. The beam's centre is raised to
        // 7.6 m below, which leaves 7.6 - 0.95 = 6.65 m of room under it.
        beamBuilder.AddBox(new(0, 0, 0.25f), new(20.8f, 1.9f, 1));
        beamBuilder.SmoothShading(30);
        var (left, right) = (-10.2f, 10.2f);
        var signBuilder = new MeshBuilder { AmbientLightFraction = 1 };
        signBuilder.AddFace(new(left, 0.9f, -0.3f), new(right, 0.9f, -0.3f), new(right, -0.9f, -0.3f),
            new(left, -0.9f, -0.3f));
        signBuilder.AddFace(new(right, 0.9f, 0.8f), new(left, 0.9f, 0.8f), new(left, -0.9f, 0.8f),
            new(right, -0.9f, 0.8f));
        // Build the bridge in pieces, so that only those pieces disappear that hide the followed car from the camera.
        var beamInstance = new Instance(Matrix4x4.CreateTranslation(0, 7.6f, 0) * place);
        // The offset stands to the left of place, so it applies across the road in the gantry's
        // own space. On the right, it would move the feet along the world's x axis.
        AddInstancedRenderer("GantryFeet",
            [.. new[] { -10.1f, 10.1f }.Select(x => new Instance(Matrix4x4.CreateTranslation(x, 0, 0) * place))],
            footBuilder.Build("gantry foot"), CreatePlainMaterial(3), true, true);
        AddInstancedRenderer("Gantry", [beamInstance], beamBuilder.Build("gantry"), CreatePlainMaterial(3), true, true);
        AddInstancedRenderer("GantrySign", [beamInstance], signBuilder.Build("gantry sign"), CreateTexturedMaterial(
            CircuitTexturePainter.PaintSign(_circuitName.ToUpperInvariant(), SKColor.Parse(_scenery.Kerbs),
                SKColors.White, 1024, 90), 3), false, true);
        _occupiedAreas.Add((new(startLine.X, startLine.Z), 8));
    }

    // ---- Houses ----

    private bool HasStreets => _scenery.Kind is Scenery.Setting.City or Scenery.Setting.Harbour;

    /// <summary>
    /// The size of a block in metres. The streets between blocks run parallel to the main straight, and across it.
    /// </summary>
    private static readonly Vector2 CityBlockSize = new(66, 47);
    private const float HalfStreetWidth = 4.5f;

    /// <summary>Converts a position to coordinates along the town's streets, counted in blocks.</summary>
    private Vector2 ToCityBlockCoordinates(Vector2 position)
    {
        // The second axis is the first one turned by a quarter, (y, -x). With Forward of unit
        // length, the dot products are metres from Centre, and the division turns them into
        // blocks. A point 33 m along and 23.5 m across gives (0.5, 0.5), the middle of a block.
        var mainStraightDirection = Track.Forward[0];
        var from = position - Centre;
        return new Vector2(Vector2.Dot(from, mainStraightDirection),
            Vector2.Dot(from, new(mainStraightDirection.Y, -mainStraightDirection.X))) / CityBlockSize;
    }

    /// <summary>
    /// The inverse of ToCityBlockCoordinates. Both must keep the same axes and block size, or
    /// buildings would drift off the plots between the painted streets.
    /// </summary>
    private Vector2 FromCityBlockCoordinates(Vector2 cityBlockPosition)
    {
        var mainStraightDirection = Track.Forward[0];
        var from = cityBlockPosition * CityBlockSize;
        return Centre + mainStraightDirection * from.X
            + new Vector2(mainStraightDirection.Y, -mainStraightDirection.X) * from.Y;
    }

    /// <summary>How many metres inside a street a position is; negative beside the street.</summary>
    private float GetMetresInsideStreet(Vector2 position)
    {
        // Whole numbers are the centres of streets. At (0.03, 0.5) the nearest one is 0.03 * 66 =
        // 1.98 m away, which gives 4.5 - 1.98 = 2.52; the middle of a block gives 4.5 - 23.5 =
        // -19.
        var cityBlockPosition = ToCityBlockCoordinates(position);
        var streetCentreDistance =
            Vector2.Abs(cityBlockPosition
                - new Vector2(MathF.Round(cityBlockPosition.X), MathF.Round(cityBlockPosition.Y))) * CityBlockSize;
        return HalfStreetWidth - Math.Min(streetCentreDistance.X, streetCentreDistance.Y);
    }

    /// <summary>
    /// Tries random positions until enough buildings stand or seven attempts per building are used
    /// up, so there can be fewer than wanted. With streets, a position snaps to a plot, and its
    /// height factor decides between house, apartment block and tower. Without streets the factor
    /// stays 0 and only houses appear.
    /// </summary>
    private void BuildTown()
    {
        var isCity = HasStreets;
        var count = (int)(_scenery.Buildings * (isCity ? 420 : 130));
        if (count == 0) return;
        var houses = new List<Instance>();
        var apartmentBlocks = new List<Instance>();
        var towers = new List<Instance>();
        SKColor[] wallColours =
            [.. new[] { "EFE6D6", "E4D2B8", "D8C9C0", "F2EFE8", "C9B49A", "B9C2CC", "D9A88A" }.Select(SKColor.Parse)];
        var centre = (Track.Low + Track.High) / 2;
        var areaRadius = (Track.High - Track.Low).Length() / 2 + 260;
        // Holds three kinds of keys, in blocks: the centre of a taken plot, the corner of a block
        // in use, and corner + 0.5 for a block with a tower. Equal keys come from the same sums,
        // so comparing floats exactly works.
        var occupiedPlots = new HashSet<Vector2>();
        for (var attempt = 0;
            attempt < count * 7 && houses.Count + apartmentBlocks.Count + towers.Count < count;
            attempt++)
        {
            var position =
                centre + new Vector2(_random.NextSingle() * 2 - 1, _random.NextSingle() * 2 - 1) * areaRadius;
            float heightFactor = 0, rotation;
            if (isCity)
            {
                // A tower stands alone in its block. Other houses share a block.
                var cityBlockPosition = ToCityBlockCoordinates(position);
                var randomValue = _random.NextSingle();
                var corner = new Vector2(MathF.Floor(cityBlockPosition.X), MathF.Floor(cityBlockPosition.Y));
                heightFactor = GetNoise(position, 330) * 0.5f + randomValue * 0.62f;
                // These plots keep apartment blocks of 26 by 18 m off the streets. Along the
                // straight, 0.288 * 66 - 13 leaves 6 m to the street's centre, and across it 0.3 *
                // 47 - 9 leaves 5.1 m; half a street is 4.5 m.
                var sharedPlotOffset = new Vector2(cityBlockPosition.X - corner.X < 0.5f ? 0.288f : 0.712f,
                    cityBlockPosition.Y - corner.Y < 0.5f ? 0.3f : 0.7f);
                var plotCentre = corner + (heightFactor > 0.8f ? new Vector2(0.5f) : sharedPlotOffset);
                // Refuses a block that has a tower, a tower in a block already in use, and a taken
                // plot. Add comes last because it marks the plot. The mark stays even if the
                // position fails the checks below.
                if (occupiedPlots.Contains(corner + new Vector2(0.5f))
                    || (heightFactor > 0.8f && occupiedPlots.Contains(corner)) || !occupiedPlots.Add(plotCentre))
                    continue;
                occupiedPlots.Add(corner);
                position = FromCityBlockCoordinates(plotCentre);
                rotation = MathF.Atan2(Track.Forward[0].X, Track.Forward[0].Y) + MathF.PI / 2;
            }
            else
                rotation = Track.Distance(position, out var nearestTrackPieceIndex) >= 0 && nearestTrackPieceIndex >= 0
                    ? MathF.Atan2(Track.Forward[nearestTrackPieceIndex].X, Track.Forward[nearestTrackPieceIndex].Y)
                    : MathF.Floor(_random.NextSingle() * 4) * MathF.PI / 2;
            var size = heightFactor > 0.35f ? 17f : 9;
            // With streets, a house needs 9 + 4 = 13 m to the walls and a taller building 21 m.
            // Without streets the minimum is 60 m.
            if ((GetDistanceOutsideWalls(position) is var distanceOutsideWalls
                    && (distanceOutsideWalls < size + 4 || (!isCity && distanceOutsideWalls < 60)))
                || IsWater(position)
                || !IsAreaFree(position, isCity ? 2 : size))
                continue;
            _occupiedAreas.Add((position, isCity ? 11 : size));
            var colour = wallColours[_random.Next(wallColours.Length)];
            // Squaring comes close to converting sRGB to linear light: a channel of 154 becomes
            // about 0.365.
            var tint = new Vector4(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2),
                MathF.Pow(colour.Blue / 255f, 2), 1);
            var height = 0.7f + _random.NextSingle() * 0.8f;
            // Scaling comes first, so it stretches only the height: a tower of 58 m becomes 40.6
            // to 87 m high. Sinking the base by 0.4 m hides gaps where the ground slopes.
            var place = new Instance(Matrix4x4.CreateScale(1, height, 1)
                * Matrix4x4.CreateRotationY(rotation)
                * Matrix4x4.CreateTranslation(position.X, GetLandHeight(position) - 0.4f, position.Y), tint);
            var buildings = heightFactor > 0.8f ? towers
                : heightFactor > 0.35f ? apartmentBlocks
                : houses;
            buildings.Add(place);
        }
        var windowMaterial =
            CreateTexturedMaterial(CircuitTexturePainter.PaintWindows(_scenery.Seed), 6, "LIT_WINDOWS");
        if (IsFloodlit) windowMaterial.Set("_Color", new Vector4(.26f, .28f, .38f, 1));
        if (houses.Count > 0)
            AddInstancedRenderer("Houses", houses, BuildHouse(11, 6, 8, 1, true), windowMaterial, false, true);
        if (apartmentBlocks.Count > 0)
            AddInstancedRenderer("Blocks", apartmentBlocks, BuildHouse(26, 17, 18, 2, false), windowMaterial, true,
                true);
        if (towers.Count > 0)
            AddInstancedRenderer("Towers", towers, BuildHouse(21, 58, 21, 6, false), windowMaterial, true, true);
    }

    private static Mesh BuildHouse(float width, float height, float depth, int storeyCount, bool hasRoof)
    {
        var b = new MeshBuilder { Color = SKColors.White };
        var (w, d) = (width / 2, depth / 2);
        // Sets how much of the window texture a wall shows: a width of 11 m gives round(0.79) *
        // 0.5 + 0.25 = 0.75, and 26 m gives 1.25. Six storeys give 2.25, so the texture has to
        // repeat. The side walls use the same extent whatever the depth.
        var to = new Vector2(MathF.Round(width / 14) * 0.5f + 0.25f, storeyCount * 0.375f);
        Vector3[] corners = [new(-w, 0, -d), new(w, 0, -d), new(w, 0, d), new(-w, 0, d)];
        var up = new Vector3(0, height, 0);
        for (var i = 0; i < 4; i++)
        {
            var (a, c) = (corners[i], corners[(i + 1) % 4]);
            b.AddFace(a + up, c + up, c, a, default, to);
        }
        // A point of the texture between the windows, for surfaces without windows.
        var plainWallTexturePosition = new Vector2(0.01f, 0.01f);
        if (!hasRoof)
        {
            b.Color = new SKColor(150, 152, 160);
            // Goes through the corners backwards, so that the face points up.
            b.AddFace(corners[3] + up, corners[2] + up, corners[1] + up, corners[0] + up, plainWallTexturePosition,
                plainWallTexturePosition);
        }
        else
        {
            b.Color = new SKColor(176, 92, 66);
            // The ridge runs along the width, 3 m above the walls, so the two ends need triangular
            // gables.
            var ridgeStart = new Vector3(-w, height + 3, 0);
            var ridgeEnd = new Vector3(w, height + 3, 0);
            b.AddFace(ridgeStart, ridgeEnd, corners[1] + up, corners[0] + up, plainWallTexturePosition,
                plainWallTexturePosition);
            b.AddFace(ridgeEnd, ridgeStart, corners[3] + up, corners[2] + up, plainWallTexturePosition,
                plainWallTexturePosition);
            b.Color = SKColors.White;
            foreach (var (a, c, ridgePoint) in new[]
                { (corners[1], corners[2], ridgeEnd), (corners[3], corners[0], ridgeStart) })
            {
                var normal = Vector3.Normalize(Vector3.Cross(c - ridgePoint, a - ridgePoint));
                b.AddTriangle(b.Point(ridgePoint, plainWallTexturePosition, -normal),
                    b.Point(c + up, plainWallTexturePosition, -normal),
                    b.Point(a + up, plainWallTexturePosition, -normal));
            }
        }
        return b.Build("house");
    }
}
