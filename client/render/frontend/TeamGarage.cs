/*
 * Builds the garage as a tree of nodes: the constructor makes the lights once, and SetTeam makes
 * the room, which it throws away and builds again when the name or colour differs. Build runs the
 * methods that add shapes to a MeshBuilder, and FactoryScene.Show puts each finished mesh under
 * the room node. The builder's colour, surface and light fraction are running state for the points
 * added next, so a helper sets what it needs before it adds anything. Coordinates are metres with
 * the car at the origin, in a left-handed space: for someone inside who faces the gate, +x is to
 * the right.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The team's own garage in the evening. It is the same wherever the team races: only the view through its open
/// gate changes. Its walls can only be seen from inside, so that none of them hides the car from a camera outside.
/// </summary>
internal sealed class TeamGarage
{
    /// <summary>Metres from the car to the gate.</summary>
    public const float Gate = 7.6f;
    /// <summary>
    /// The gate wall is at +z and the back wall at -z. The opening is 12.2 wide in a front wall of
    /// 16.8, which leaves 2.3 on each side for a panel and a sign.
    /// </summary>
    private const float HalfWidth = 8.4f, Back = -10.8f, Height = 4.5f, GateHalfWidth = 6.1f, GateHeight = 3.7f;

    /// <summary>The positions of the signs: beside the gate, and on the wall opposite.</summary>
    public static readonly (Vector3 At, Vector3 Right)[] SignPositions =
    [
        (new(-7.4f, 2.25f, Gate - .06f), Vector3.UnitX), (new(7.4f, 2.25f, Gate - .06f), Vector3.UnitX),
        (new(0, 2.2f, Back + .06f), -Vector3.UnitX)
    ];

    private static readonly SKColor WallColour = new(66, 72, 98),
        Steel = new(120, 128, 152),
        White = new(226, 232, 246),
        CabinetColour = new(44, 48, 66);

    /// <summary>
    /// Towards is a point to look at, not a direction. It has the same height as At, so that people
    /// turn but don't tilt.
    /// </summary>
    private static readonly (Vector3 At, Vector3 Towards)[] CrewPositions =
    [
        (new(-6.9f, 0, 4.9f), new(0, 0, 1)), (new(-7, 0, 3.9f), new(-6.9f, 0, 5.6f)), (new(7.2f, 0, 3.4f), new(0, 0, 0))
    ];

    /// <summary>The garage. Its z axis points out of the gate.</summary>
    public readonly Node Node;
    /// <summary>
    /// Null until the first SetTeam. The methods that Build calls rely on it without a check, so
    /// they may only run once it is assigned.
    /// </summary>
    private Node? _roomNode;
    /// <summary>
    /// What the present room was built from; SetTeam compares it with the request to skip needless
    /// rebuilds.
    /// </summary>
    private (string, SKColor) _teamNameAndColour;
    private SKColor _teamColour;

    /// <summary>
    /// Creates the garage hidden and without a room: Node has to be activated to show it, and
    /// SetTeam has to be called to get anything besides the lights.
    /// </summary>
    public TeamGarage(Node parent)
    {
        Node = new Node("Garage", parent, active: false);
        Node.Transform.LocalEulerAngles = new(0, GarageScenery.Ahead, 0);
        // The lamps hang on Node rather than on the room, so they outlive the rebuilds in SetTeam.
        Lights();
    }

    /// <summary>
    /// Repeating the same name and colour costs only a comparison. The stored name is null at
    /// first, so the first call builds the room.
    /// </summary>
    public void SetTeam(string name, SKColor team)
    {
        if (_teamNameAndColour == (name, team)) return;
        if (_roomNode != null)
        {
            // Free finds what to release through the room's node, so it has to come before
            // Destroy.
            MeshAndTextureDisposer.Free(_roomNode);
            _roomNode.Destroy();
        }
        // The colour and the new node must be in place before Build, because its steps read both
        // fields.
        _teamNameAndColour = (name, team);
        _teamColour = team;
        _roomNode = new Node("Room", Node);
        Build(name);
    }

    private void Build(string name)
    {
        Floor();
        var b = new MeshBuilder();
        // Each wall runs from left to right as seen from inside, which makes its normal point
        // inwards. Swapping the two ends would turn the wall's face outwards.
        AddWall(b, new(-HalfWidth, 0, Back), new(-HalfWidth, 0, Gate));
        AddWall(b, new(HalfWidth, 0, Gate), new(HalfWidth, 0, Back));
        AddWall(b, new(HalfWidth, 0, Back), new(-HalfWidth, 0, Back));
        Front(b);
        AddFurniture(b);
        FactoryScene.Show(_roomNode!, "Walls", b, CircuitModel.CreatePlainMaterial(2), false);

        // The floor doesn't mirror the lamps, because its shader
        // draws their reflections itself, softer than a mirror image.
        var lampMesh = new MeshBuilder();
        AddCeiling(lampMesh);
        Glow(lampMesh, new(-HalfWidth, 0, Back), new(-HalfWidth, 0, Gate));
        Glow(lampMesh, new(HalfWidth, 0, Gate), new(HalfWidth, 0, Back));
        // The wall above the gate, from 3.7 up to 4.5, as Front adds only the parts beside the
        // opening. Being in this mesh, it is left out of reflections together with the lamps.
        AddWallStrip(lampMesh, WallColour, new(-GateHalfWidth, 0, Gate - .05f), new(GateHalfWidth, 0, Gate - .05f),
            GateHeight, Height, .4f, .12f);
        FactoryScene.Show(_roomNode!, "Lamps", lampMesh, CircuitModel.CreatePlainMaterial(2), false)
            .IsVisibleInReflections = false;
        AddLightStripAroundGate();
        AddMonitors();
        AddTeamName(name);
        AddCrew();
    }

    private void Floor()
    {
        var floor = new MeshBuilder();
        var corners = new[]
            { new Vector2(-HalfWidth, Gate), new(HalfWidth, Gate), new(HalfWidth, Back), new(-HalfWidth, Back) };
        // The second argument gives each corner its own x and z in metres, so the floor's pattern
        // coordinates don't stretch when the garage changes size.
        var points = Array.ConvertAll(corners,
            corner => floor.Point(new(corner.X, .012f, corner.Y), corner, Vector3.UnitY));
        floor.AddQuad(points[0], points[1], points[2], points[3]);
        var floorMaterial = new Material("StudioFloor") { Order = 19 };
        floorMaterial.SetKeyword("INDOORS", true);
        // The direction of the gate as a unit vector of x and z, the same turn that the
        // constructor gives to Node. An angle of 90 degrees would give (1, 0).
        var (sin, cos) = MathF.SinCos(GarageScenery.Ahead * MathF.PI / 180);
        floorMaterial.Set("_Ahead", new Vector2(sin, cos));
        FactoryScene.Show(_roomNode!, "Floor", floor, floorMaterial, false).IsVisibleInReflections = false;
    }

    /// <summary>Adds the lights: cold ones at the ceiling, warm ones at the gate.</summary>
    private void Lights()
    {
        // Positions are relative to the garage, so the lights turn with it. Two hang .4 below the
        // ceiling on either side of the car, and the third is .4 inside the gate.
        foreach (var (position, colour, strength, range) in new[]
            {
                (new Vector3(-3.4f, 4.1f, -1.5f), new Vector3(.72f, .84f, 1), 1.7f, 14f),
                (new(4.2f, 4.1f, 1.5f), new(.72f, .84f, 1), 1.7f, 14f),
                (new(-2, 2, Gate - .4f), new(1, .5f, .22f), 1.7f, 9.5f),
            })
        {
            var lamp = new Node("Lamp", Node).Add<Light>();
            lamp.Kind = LightKind.Point;
            lamp.Color = colour;
            lamp.Intensity = strength;
            lamp.Range = range;
            lamp.Node.Transform.LocalPosition = position;
        }
    }

    /// <summary>Adds a wall: panels in the team's colour between a dark base and a line of light.</summary>
    private void AddWall(MeshBuilder b, Vector3 from, Vector3 to)
    {
        // The three bands meet at 1.05 and 3.1. Front repeats these heights and light values, so
        // change both together, or the walls won't match at the corners.
        AddWallStrip(b, WallColour, from, to, 0, 1.05f, .25f, .5f);
        AddWallStrip(b, _teamColour, from, to, 1.05f, 3.1f, .5f, 1);
        AddWallStrip(b, WallColour, from, to, 3.1f, Height, .6f, .12f);
        var direction = Vector3.Normalize(to - from);
        // Points into the room if from is left of to. The details below are moved along it,
        // because at the same depth as the wall they would flicker.
        var inwardDirection = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, to - from));
        // Narrow dark joints every 2.4 m, none in the last metre. A side wall of 18.4 m gets
        // seven, from 2.4 to 16.8.
        for (var distance = 2.4f; distance < Vector3.Distance(from, to) - 1; distance += 2.4f)
            AddWallStrip(b, Theme.Mix(_teamColour, Theme.DarkestNavy, .6f),
                from + direction * distance + inwardDirection * .01f,
                from + direction * (distance + .05f) + inwardDirection * .01f, 1.05f, 3.1f, .5f, .8f);
        // A pair of stripes is about 1.5 m long, so stopping 3 m before the end keeps it on the
        // wall. Side walls get pairs at 1.5 and 8.7. They lie .01 in front of the joints and cover
        // them.
        for (var distance = 1.5f; distance < Vector3.Distance(from, to) - 3; distance += 7.2f)
            AddStripes(b, from + direction * distance + inwardDirection * .02f, direction);
    }

    /// <summary>Adds two slanting stripes to a panel.</summary>
    private void AddStripes(MeshBuilder b, Vector3 start, Vector3 direction)
    {
        // The stripes span exactly the coloured band of the wall, and their tops are shifted by a
        // quarter of its height, about .51 m.
        const float low = 1.05f, high = 3.1f, slant = (high - low) / 4;
        var normal = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, direction));
        foreach (var (startDistance, width, colour) in new[]
            { (0f, .7f, Theme.Mix(_teamColour, Theme.DarkestNavy, .34f)), (.82f, .16f, Theme.Bone) })
        {
            b.Color = colour;
            b.AmbientLightFraction = 1;
            // Points take the light fraction that is set when they are added, so the top corners
            // are made before it drops to .5 for the bottom ones.
            var left = Point(startDistance + slant, high);
            var right = Point(startDistance + width + slant, high);
            b.AmbientLightFraction = .5f;
            b.AddQuad(left, right, Point(startDistance + width, low), Point(startDistance, low));
        }
        b.AmbientLightFraction = 1;

        // Expects direction to have length 1, so that distance is in metres. The height replaces
        // the y of the start point.
        int Point(float distance, float height) =>
            b.Point((start + direction * distance) with { Y = height }, default, normal);
    }

    /// <summary>Adds the wall round the gate.</summary>
    private void Front(MeshBuilder b)
    {
        foreach (var side in (ReadOnlySpan<int>)[-1, 1])
        {
            var outerEdge = new Vector3(HalfWidth * side, 0, Gate);
            var innerEdge = new Vector3(GateHalfWidth * side, 0, Gate);
            // The outer edge is on the left at one side of the gate and on the right at the other.
            // Ordering them keeps both normals pointing inwards.
            var (left, right) = side < 0 ? (outerEdge, innerEdge) : (innerEdge, outerEdge);
            AddWallStrip(b, WallColour, left, right, 0, 1.05f, .25f, .5f);
            AddWallStrip(b, _teamColour, left, right, 1.05f, 3.1f, .5f, 1);
            AddWallStrip(b, WallColour, left, right, 3.1f, Height, .6f, .12f);
            AddStripes(b, left + new Vector3(.4f, 0, -.02f), Vector3.UnitX);
        }
    }

    /// <summary>
    /// Adds the line of light round the gate. It has the material of painted lines, which gives
    /// it smooth edges. Jagged edges would be very noticeable on a line as bright as this.
    /// </summary>
    private void AddLightStripAroundGate()
    {
        // Slightly nearer to the room than the wall above the gate, which is at Gate - .05, so
        // that the wall doesn't cover the line.
        const float halfWidth = .055f, depth = Gate - .09f;
        var lightStripMesh = new MeshBuilder { Color = White };
        foreach (var side in (ReadOnlySpan<int>)[-1, 1])
            lightStripMesh.Mark(new(side * GateHalfWidth, GateHeight / 2, depth), new(halfWidth, 0, 0),
                new(0, GateHeight / 2 + halfWidth, 0), .06f);
        // The top bar stops at the inner edges of the uprights, 6.1 - .055 = 6.045, while the
        // uprights reach up to its top edge at 3.755. The corners are thus covered once, without a
        // gap or a doubly blended patch.
        lightStripMesh.Mark(new(0, GateHeight, depth), new(GateHalfWidth - halfWidth, 0, 0), new(0, halfWidth, 0),
            .06f);
        var light = new Material("Mark") { Blending = Blending.Alpha, Order = 3, IsTwoSided = true };
        light.SetKeyword("DRAWN", true);
        FactoryScene.Show(_roomNode!, "Frame", lightStripMesh, light, false).IsVisibleInReflections = false;
    }

    private static void AddCeiling(MeshBuilder b)
    {
        b.Color = WallColour;
        b.AmbientLightFraction = .14f;
        b.AddFace(new(-HalfWidth, Height, Back), new(HalfWidth, Height, Back), new(HalfWidth, Height, Gate),
            new(-HalfWidth, Height, Gate));
        b.Color = White;
        b.Surface = SurfaceKind.Lamp;
        b.AmbientLightFraction = 1;
        // Four long tubes, .05 below the ceiling so that it doesn't hide them. Lamp surface stays
        // set only for these; what follows in the same mesh must be plain again.
        foreach (var x in (ReadOnlySpan<float>)[-5.4f, -1.8f, 1.8f, 5.4f])
            b.AddFace(new(x - .09f, Height - .05f, Back + 2), new(x + .09f, Height - .05f, Back + 2),
                new(x + .09f, Height - .05f, Gate - .8f), new(x - .09f, Height - .05f, Gate - .8f));
        b.Surface = SurfaceKind.Plain;
    }

    /// <summary>Adds cabinets and stacks of tyres.</summary>
    private void AddFurniture(MeshBuilder b)
    {
        b.AmbientLightFraction = .6f;
        foreach (var side in (ReadOnlySpan<int>)[-1, 1])
        {
            FactoryScene.AddBox(b, CabinetColour, new(side * (HalfWidth - .4f), 0, -1), new(.8f, .92f, 9.4f));
            FactoryScene.AddBox(b, Steel, new(side * (HalfWidth - .4f), .92f, -1), new(.84f, .05f, 9.5f));
            // The stacks shrink away from the gate: four tyres at z 6.9, three at 6.12 and two at
            // 5.34.
            for (var i = 0; i < 3; i++) Tyres(b, new(side * 7.5f, 0, 6.9f - i * .78f), 4 - i);
        }
        b.AmbientLightFraction = 1;
    }

    /// <summary>
    /// Each tyre is .34 high but they are .36 apart, which leaves a thin gap. The yellow band has a
    /// radius .005 larger than the tyre, or it would vanish inside it.
    /// </summary>
    private static void Tyres(MeshBuilder b, Vector3 position, int count)
    {
        for (var i = 0; i < count; i++)
        {
            b.Color = new SKColor(30, 31, 38);
            b.AddRoundShape(position + new Vector3(0, i * .36f, 0), [new(.35f, 0), new(.35f, .34f), new(0, .34f)], 16);
            b.Color = new SKColor(255, 196, 70);
            b.AddRoundShape(position + new Vector3(0, i * .36f + .15f, 0), [new(.355f, 0), new(.355f, .035f)], 16);
        }
    }

    private void AddMonitors()
    {
        var b = new MeshBuilder();
        foreach (var side in (ReadOnlySpan<int>)[-1, 1])
            for (var i = 0; i < 4; i++)
            {
                var centre = new Vector3(side * (HalfWidth - .06f), 1.72f, -4.4f + i * 2.1f);
                // To the right as seen from inside, which is the opposite z direction on the
                // opposite wall. Without the sign, the screens of one side would be mirrored and
                // face the wall.
                var right = new Vector3(0, 0, -side * .72f);
                var up = new Vector3(0, .42f, 0);
                // Monitor i shows the i-th quarter of the texture, so both walls show the same
                // four screens.
                b.AddFace(centre - right + up, centre + right + up, centre + right - up, centre - right - up,
                    new(0, i / 4f), new(1, (i + 1) / 4f));
            }
        FactoryScene.Show(_roomNode!, "Screens", b,
            CircuitModel.CreateTexturedMaterial(PaintMonitors(), 3, "LIT_FROM_INSIDE"), false);
    }

    /// <summary>Paints four screens above each other, with curves like those of a car's speed over a lap.</summary>
    private static Texture PaintMonitors() => Texture.CreateByDrawing(256, 4 * 148, static canvas =>
    {
        canvas.Clear(Theme.FromHex("10182E"));
        SKColor[] curveColours = [Theme.FromHex("6CB6FF"), Theme.Amber, Theme.FromHex("7FE0D2")];
        using var curvePaint = new SKPaint { IsAntialias = true, IsStroke = true, StrokeWidth = 4 };
        for (var i = 0; i < 12; i++)
        {
            // Three curves for each screen: curve 7 is on screen 2 in row 1, around y = 2 * 148 +
            // 36 + 40 = 372.
            var (screen, row) = (i / 3, i % 3);
            curvePaint.Color = curveColours[row];
            using var curve = new SKPathBuilder();
            for (var x = 0; x <= 220; x += 4)
            {
                // The swing is at most 14 and rows are 40 apart, so curves neither cross nor leave
                // their own screen. The terms with i make each curve different.
                var y = screen * 148 + 36 + row * 40 + 14 * MathF.Sin(x * .05f + i * 1.7f) * MathF.Cos(x * .021f + i);
                if (x == 0)
                    curve.MoveTo(18, y);
                else
                    curve.LineTo(18 + x, y);
            }
            using var path = curve.Detach();
            canvas.DrawPath(path, curvePaint);
        }
    });

    /// <summary>
    /// Adds the team's name to the wall opposite the gate. It comes into view when the player turns the car round.
    /// </summary>
    private void AddTeamName(string name)
    {
        var board = new MeshBuilder { AmbientLightFraction = 1 };
        // Starts at +x, which is on the left for someone who looks at the back wall. The board's
        // 12 by .85 m nearly matches the 1024 to 72 of the painted sign, so letters aren't
        // distorted.
        board.AddFace(new(6, 4.2f, Back + .05f), new(-6, 4.2f, Back + .05f), new(-6, 3.35f, Back + .05f),
            new(6, 3.35f, Back + .05f));
        // Dark letters on a light team colour, white ones otherwise, to keep the name readable.
        var colour = _teamColour.IsLight() ? new SKColor(24, 26, 34) : SKColors.White;
        FactoryScene.Show(_roomNode!, "Name", board, CircuitModel.CreateTexturedMaterial(
            CircuitTexturePainter.PaintSign(name.ToUpperInvariant(), _teamColour, colour, 1024, 72), 3,
            "LIT_FROM_INSIDE"), false);
    }

    /// <summary>
    /// BuildCrew creates one instance for each position, in the same order; the loop then replaces
    /// their placement so that each person faces their target.
    /// </summary>
    private void AddCrew()
    {
        var (crewRenderer, crewEquipmentRenderer) =
            CircuitModel.BuildCrew(_roomNode!, [.. CrewPositions.Select(one => (one.At, _teamColour))]);
        // People who stand between the camera and the car are hidden.
        crewRenderer.IsHiddenWhenBlockingView = crewEquipmentRenderer.IsHiddenWhenBlockingView = true;
        for (var i = 0; i < CrewPositions.Length; i++)
        {
            var (position, lookTarget) = CrewPositions[i];
            // Turn first, then move, then go from the room to the world. The result is fixed at
            // this moment, so the garage must already have its final place and rotation.
            var place = Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(lookTarget - position))
                * Matrix4x4.CreateTranslation(position) * _roomNode!.Transform.WorldMatrix;
            crewRenderer.Instances[i] = new(place, crewRenderer.Instances[i].Tint);
            crewEquipmentRenderer.Instances[i] = new(place);
        }
    }

    // ---- Shapes ----

    /// <summary>
    /// Adds a horizontal strip of a wall, from the height <paramref name="low"/> to <paramref name="high"/>. Left and
    /// right are as seen from inside the garage. The light at the strip's edges is from 0 (dark) to 1 (fully lit).
    /// </summary>
    private static void AddWallStrip(MeshBuilder b, SKColor colour, Vector3 left, Vector3 right, float low, float high,
        float lightAtBottom, float lightAtTop)
    {
        const float minSegmentLength = 1.3f;
        b.Color = colour;
        var normal = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, right - left));
        // Rounds down, so segments are at least 1.3 m long unless the whole strip is shorter: 18.4
        // m gives 14 segments. The minimum of 1 keeps the .05 m joints from dividing by zero.
        var wallSegmentCount = Math.Max(1, (int)(Vector3.Distance(left, right) / minSegmentLength));
        for (var i = 0; i <= wallSegmentCount; i++)
        {
            var position = Vector3.Lerp(left, right, i / (float)wallSegmentCount);
            b.AmbientLightFraction = lightAtTop;
            var topVertex = b.Point(position with { Y = high }, default, normal);
            b.AmbientLightFraction = lightAtBottom;
            b.Point(position with { Y = low }, default, normal);
            // Each step adds a top point and then a bottom one, so the previous pair is at
            // topVertex - 2 and topVertex - 1. Adding other points in between would break these
            // indices.
            if (i > 0) b.AddQuad(topVertex - 2, topVertex, topVertex + 1, topVertex - 1);
        }
        b.AmbientLightFraction = 1;
    }

    /// <summary>
    /// Adds a thin line of light where the coloured band ends, .02 in front of the wall, and sets
    /// the surface back to plain for the shapes that follow.
    /// </summary>
    private static void Glow(MeshBuilder b, Vector3 left, Vector3 right)
    {
        var inwardOffset = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, right - left)) * .02f;
        b.Surface = SurfaceKind.Lamp;
        AddWallStrip(b, White, left + inwardOffset, right + inwardOffset, 3.1f, 3.16f, 1, 1);
        b.Surface = SurfaceKind.Plain;
    }
}
