/*
 * Builds the pit lane, the garages with their signs and markings, and the crews. BuildPits lays
 * the lane first, then makes one pass over the garages that fills shared builders and instance
 * lists, and hands these over once all garages are in. A garage is modelled in local coordinates
 * and placed by one matrix, which mirrors it when the pits are on the left, so Sign needs to know
 * the side. The meshes of people keep overalls apart from helmets and gloves, because only the
 * overalls take a team's tint. BuildCrew uses the same meshes for people whom a caller wants to
 * move.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    /// <summary>
    /// Times a distance from the middle of the road, this gives an offset on the pit side: positive
    /// to the right, negative to the left. It also scales the garage's x axis, so it has to be 1 or
    /// -1.
    /// </summary>
    private int PitSideSign => (int)Venue.Pits.Sign;

    private void BuildPits()
    {
        var markingBuilder = new MeshBuilder { Color = White };
        BuildPitLane(markingBuilder);
        var wallBuilder = new MeshBuilder();
        var glassBuilder = new MeshBuilder();
        var loungeBuilder = new MeshBuilder();
        var crewMembers = new List<Instance>();
        var pitWallStands = new List<Instance>();
        for (var i = 0; i < PitLane.GarageCount; i++)
        {
            var distanceFromStartLine = Venue.Pits.FirstGarage + i * PitLane.GarageSpacing;
            var (name, colour) = i < _teams.Length ? _teams[i] : ("RACE CONTROL", new SKColor(60, 66, 82));
            var forward = Track.Shape.Forward(distanceFromStartLine);
            var f = new Vector3(forward.X, 0, forward.Y);
            // This points from the road towards the garages. With forward (0, 1) it is (1, 0, 0)
            // for pits on the right and (-1, 0, 0) on the left. In the second case the matrix
            // below mirrors the garage instead of turning it, so that x leads away from the road
            // and z runs with the lap on either side.
            var o = new Vector3(forward.Y, 0, -forward.X) * PitSideSign;
            var doorPosition = Track.GetPositionAlongLap(distanceFromStartLine,
                PitSideSign * PitLane.RoadMiddleToGarageDoorMetres);
            // In a garage's own coordinates, x leads into the garage and z along the pit lane.
            var place = new Matrix4x4(o.X, o.Y, o.Z, 0, 0, 1, 0, 0, f.X, f.Y, f.Z, 0, doorPosition.X, doorPosition.Y,
                doorPosition.Z, 1);
            _occupiedAreas.Add((new(doorPosition.X, doorPosition.Z), 18));
            var part = new MeshBuilder();
            Garage(part, colour);
            part.SmoothShading(30);
            wallBuilder.Add(part, place);
            part = new MeshBuilder { Color = new SKColor(30, 44, 78), Surface = SurfaceKind.Glass, Gloss = 0.9f };
            part.AddBox(new(1.4f, 6.6f, 0), new(0.2f, 3, 26));
            glassBuilder.Add(part, place);
            part = new MeshBuilder();
            // The lounge picture has the height and width of the glass and hangs at x 1.28, 2 cm
            // nearer the lane than the glass front.
            Sign(part, 1.28f, 8.1f, 5.12f, 13, PitSideSign);
            loungeBuilder.Add(part, place);
            AddGarageSign(name, colour, place);
            MarkPitBox(markingBuilder,
                Track.GetPositionAlongLap(distanceFromStartLine, PitSideSign * PitLane.RoadMiddleToPitBoxMetres,
                    0.013f), f, o, colour);
            PlaceCrew(crewMembers, pitWallStands, place, o, GetTint(colour));
        }
        // Garage adds the same boxes whatever the colour, so the total divides evenly and a
        // triangle's index tells its garage. Three garages share a mesh: 0 to 2, then 3 to 5. If
        // garages differed in triangles, the cuts would fall inside a building.
        var trianglesPerGarage = wallBuilder.TriangleCount / PitLane.GarageCount;
        foreach (var garageGroup in wallBuilder.Split(triangleIndex => triangleIndex / (trianglesPerGarage * 3)))
            Add("Garages", garageGroup, CreatePlainMaterial(4), true, true);
        Add("PitGlass", glassBuilder, CreatePlainMaterial(4), false, true);
        Add("Lounge", loungeBuilder,
            CreateTexturedMaterial(CircuitTexturePainter.PaintGarageLounge(), 4, "LIT_FROM_INSIDE"),
            isVisibleInReflections: true);
        Add("PitMarks", markingBuilder, new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 1 });
        BuildPitWallStands(pitWallStands);
        // This renderer must come first, because the helmets name its nearest mesh, detail level
        // 0, as their parent. The helmets below use a copy of the same list with a neutral tint,
        // so each one lands on its person.
        var crewRenderer = AddInstancedRenderer("Crew", crewMembers, false, false,
            new(Person(false), CreatePlainMaterial(5), 12), new(Person(true), CreatePlainMaterial(5), 3));
        // Helmets, gloves and boots have the same colours in all teams.
        AddInstancedRenderer("CrewHelmets", [.. crewMembers.Select(one => one with { Tint = Vector4.One })], false,
                false, new(BuildCrewEquipment(), CreatePlainMaterial(5), 20),
                new(BuildHelmet(), CreatePlainMaterial(5), 5))
            .ParentObjectMesh = crewRenderer.DetailLevels[0].Mesh;
    }

    private void BuildPitLane(MeshBuilder markingBuilder)
    {
        foreach (var (from, to) in FindStretches(i =>
            Track.GetPositionAlongLap(i) >= Venue.Pits.LaneStart && Track.GetPositionAlongLap(i) <= Venue.Pits.LaneEnd))
        {
            var wallBuilder = new MeshBuilder { Color = new SKColor(226, 228, 232) };
            // The profile runs from left to right on either side, so on the left the points are
            // negated and their order reversed. The last argument shades the faces between
            // neighbouring points: face 1, the top, gets full light and the upright ones 0.8.
            ExtrudeAlongTrack(wallBuilder, from, to, _ => PitSideSign > 0
                ? [new(10, -0.2f), new(10, 1.05f), new(10.4f, 1.05f), new(10.4f, -0.2f)]
                : [new(-10.4f, -0.2f), new(-10.4f, 1.05f), new(-10, 1.05f), new(-10, -0.2f)], k => k == 1 ? 1 : 0.8f);
            Add("PitWall", wallBuilder, CreatePlainMaterial(2), true, true);
            // Build the pit lane as a second road, as flat and as dark as the track.
            var laneBuilder = new MeshBuilder { Color = new SKColor(86, 87, 92, 40) };
            for (var i = from; i < to; i++)
            {
                // The lane begins outside the white line at 7.12 m and lies 4 mm low, so it
                // doesn't share a plane with the road. In BuildRoad alpha holds the amount of
                // rubber; the 40 in this colour is about 0.16 of the maximum.
                AddRoadSurface(laneBuilder, i * Track.Spacing, (i + 1) * Track.Spacing, PitSideSign * 7.6f, -0.004f,
                    PitSideSign * 25.7f, -0.004f);
                Line(markingBuilder, i, PitSideSign * 11.3f, 0.09f);
                Line(markingBuilder, i, PitSideSign * 18.2f, 0.09f);
            }
            Add("PitLane", laneBuilder, new Material("Road") { Order = 11 });
        }
    }

    private void AddGarageSign(string name, SKColor colour, in Matrix4x4 place)
    {
        var signBuilder = new MeshBuilder { AmbientLightFraction = 0.95f };
        // The fascia's front is at x -0.12, so this sign floats 4 cm before it. Its 18.4 by 1.13 m
        // is about 16 to 1, like the 1024 by 64 texture, which keeps the letters in proportion.
        Sign(signBuilder, -0.16f, 4.75f, 3.62f, 9.2f, PitSideSign);
        signBuilder.AmbientLightFraction = 0.7f;
        Sign(signBuilder, 8.8f, 2.9f, 1.9f, 4.4f, PitSideSign);
        var placedSign = new MeshBuilder();
        placedSign.Add(signBuilder, place);
        // The weighted sum can reach 2550, so the limit is about half brightness. Race control's
        // (60, 66, 82) gives 180 + 396 + 82 = 658 and white letters; a yellow of (255, 220, 0)
        // gives 2085 and dark ones.
        var textColour = colour.Red * 3 + colour.Green * 6 + colour.Blue > 1300
            ? new SKColor(24, 26, 34)
            : SKColors.White;
        Add("GarageSign", placedSign, CreateTexturedMaterial(
                CircuitTexturePainter.PaintSign(name.ToUpperInvariant(), colour, textColour, 1024, 64), 4),
            isVisibleInReflections: true);
    }

    /// <summary>
    /// Paints the marks of a pit box, with a line in the team's colour where the front wheels have to stop.
    /// </summary>
    private static void MarkPitBox(MeshBuilder markingBuilder, Vector3 boxPosition, Vector3 forward,
        Vector3 awayFromTrack, SKColor colour)
    {
        // The shared builder still holds the colour of the previous box or of the lane's lines, so
        // white has to be set again.
        markingBuilder.Color = White;
        foreach (var edgeOffset in new[] { -1.7f, 1.7f })
            markingBuilder.Mark(boxPosition + awayFromTrack * edgeOffset, forward * 4, awayFromTrack * 0.07f, 0.2f);
        // These lines close the ends of the long ones. Their half-length of 1.77 is the offset 1.7
        // plus the half-width 0.07, so the corners have no notch.
        foreach (var edgeOffset in new[] { -4f, 4 })
            markingBuilder.Mark(boxPosition + forward * edgeOffset, awayFromTrack * 1.77f, forward * 0.07f, 0.2f);
        markingBuilder.Color = colour;
        markingBuilder.Mark(boxPosition + forward * 2.6f, awayFromTrack * 1.1f, forward * 0.22f, 0.2f);
    }

    /// <summary>Places a team's crew: five people in the garage, and three at a stand by the pit wall.</summary>
    private void PlaceCrew(List<Instance> crewMembers, List<Instance> pitWallStands, in Matrix4x4 garage,
        Vector3 awayFromTrack, Vector4 tint)
    {
        for (var k = 0; k < 5; k++)
        {
            // This keeps x between 1.2 and 6.2, short of the cabinets that start at 7.3, and z
            // between -7.5 and 7.9, inside the 18.4 m wide room. Steps of 3.6 m with less than 1 m
            // of jitter keep people at least 2.6 m apart.
            var personPosition =
                new Vector3(1.2f + _random.NextSingle() * 5, 0, -7.5f + k * 3.6f + _random.NextSingle());
            var rotation = Matrix4x4.CreateRotationY(_random.NextSingle() * MathF.Tau);
            // Only the position goes through the garage's matrix. Applied to the whole person, it
            // would mirror the mesh when the pits are on the left.
            crewMembers.Add(
                new Instance(rotation * Matrix4x4.CreateTranslation(Vector3.Transform(personPosition, garage)), tint));
        }
        pitWallStands.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(awayFromTrack))
            * Matrix4x4.CreateTranslation(Vector3.Transform(new(-14.1f, 0, 0), garage)), tint));
        // These three stand 0.9 m nearer the garage than the stand does, 1.4 m apart, and are
        // turned towards the track.
        for (var k = 0; k < 3; k++)
            crewMembers.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(-awayFromTrack))
                * Matrix4x4.CreateTranslation(Vector3.Transform(new(-13.2f, 0.1f, -1.4f + k * 1.4f), garage)), tint));
    }

    /// <summary>
    /// Adds the teams' command stands by the pit wall. Each is a separate instance, so
    /// that a stand that hides a pit stop from the camera can be left out.
    /// </summary>
    private void BuildPitWallStands(List<Instance> pitWallStands)
    {
        // The desk keeps its own dark colour through a neutral tint while the white roof takes the
        // team's, hence two renderers with the same placement.
        var deskBuilder = new MeshBuilder { Color = new SKColor(48, 54, 70) };
        deskBuilder.AddBox(new(0, 1.3f, -0.1f), new(5, 0.2f, 1.1f));
        foreach (var x in new[] { -2.4f, 2.4f }) deskBuilder.AddBox(new(x, 1.5f, 0.2f), new(0.12f, 3, 0.12f));
        deskBuilder.SmoothShading(30);
        var roofBuilder = new MeshBuilder { Color = SKColors.White };
        roofBuilder.AddBox(new(0, 3.1f, 0), new(5.4f, 0.25f, 2));
        roofBuilder.SmoothShading(30);
        AddInstancedRenderer("CommandStands", [.. pitWallStands.Select(one => one with { Tint = Vector4.One })],
            deskBuilder.Build("command stand"), CreatePlainMaterial(4), true, true);
        AddInstancedRenderer("CommandRoofs", pitWallStands, roofBuilder.Build("command roof"), CreatePlainMaterial(4),
            true, true);
    }

    /// <summary>Adds a sign to a wall of a garage, facing the pit lane.</summary>
    internal static void Sign(MeshBuilder builder, float x, float topY, float bottomY, float halfWidth, int pitSide)
    {
        // Find the ends of the sign, as seen from the pit lane. They
        // depend on the side of the track on which the pits are.
        var (left, right) = pitSide > 0 ? (halfWidth, -halfWidth) : (-halfWidth, halfWidth);
        // The corners go round the sign from the viewer's top left. In the mirrored case below,
        // the swapped corners come with a u that runs from 1 to 0, so the left end still gets u =
        // 0 and the name stays readable.
        var a = new Vector3(x, topY, left);
        var b = new Vector3(x, topY, right);
        var c = new Vector3(x, bottomY, right);
        var d = new Vector3(x, bottomY, left);
        if (pitSide > 0)
            builder.AddFace(a, b, c, d);
        // If the pits are on the left, the garage is mirrored, which reverses
        // the order of each face's corners. Reverse them here as well.
        else
            builder.AddFace(b, a, d, c, new(1, 0), new(0, 1));
    }

    /// <summary>
    /// Models a garage with its door at x 0, its room reaching to x 9 and its opening between z
    /// -9.2 and 9.2. Boxes are given by centre and full size. Colour, light fraction and surface
    /// stay in force until changed, so the order of the statements decides how a box looks.
    /// </summary>
    internal static void Garage(MeshBuilder part, SKColor colour)
    {
        var light = new SKColor(222, 225, 230);
        part.Color = light;
        // Add the walls between the doors, the back wall and the ceiling.
        part.AddBox(new(4.5f, 2.3f, 11.1f), new(9, 4.8f, 3.8f));
        part.AddBox(new(4.5f, 2.3f, -11.1f), new(9, 4.8f, 3.8f));
        // The panel stands 3 cm out from the wall and the stripe 5 cm, so the stripe covers the
        // panel's lower edge at y 1.3.
        foreach (var z in new[] { -11.1f, 11.1f })
        {
            part.Color = new SKColor(78, 84, 104);
            part.AddBox(new(0, 3, z), new(0.06f, 3.4f, 3.8f));
            part.Color = colour;
            part.AddBox(new(0, 1.24f, z), new(0.1f, 0.14f, 3.8f));
        }
        part.AmbientLightFraction = 0.62f;
        part.Color = colour;
        part.AddBox(new(9.1f, 2.3f, 0), new(0.4f, 4.8f, 18.4f));
        part.AmbientLightFraction = 0.35f;
        part.Color = new SKColor(60, 64, 74);
        part.AddBox(new(4.5f, 4.2f, 0), new(9, 0.9f, 18.4f));
        part.AmbientLightFraction = 0.6f;
        part.Color = new SKColor(120, 124, 134);
        part.AddBox(new(4.4f, -0.02f, 0), new(9.2f, 0.06f, 18.4f));
        part.Color = new SKColor(40, 42, 50);
        part.AddBox(new(8, 0.6f, -6), new(1.2f, 1.2f, 3));
        part.AddBox(new(8, 0.9f, 5.5f), new(1.4f, 1.8f, 2));
        part.AmbientLightFraction = 1;
        // The lamps show 7 cm below the ceiling, whose underside is at y 3.75. The surface has to
        // return to plain afterwards, or the fascia and upper floor would become lamps too.
        part.Surface = SurfaceKind.Lamp;
        part.Color = new SKColor(255, 250, 236);
        foreach (var z in new[] { -6f, 0, 6 }) part.AddBox(new(4.5f, 3.72f, z), new(5, 0.08f, 0.4f));
        part.Surface = SurfaceKind.Plain;
        part.Color = colour;
        part.AddBox(new(-0.02f, 4.2f, 0), new(0.2f, 1.2f, 18.6f));
        // Add the terrace, the glazed upper floor and the roof.
        part.Color = new SKColor(232, 234, 238);
        part.AddBox(new(3.2f, 4.95f, 0), new(12.4f, 0.35f, 26));
        part.Color = new SKColor(96, 104, 122);
        part.AddBox(new(5.6f, 6.6f, 0), new(7.4f, 3, 26));
        part.AddBox(new(-2.9f, 5.9f, 0), new(0.06f, 0.06f, 26));
        // There is no post at 12.9, because an adjoining garage brings its own at -12.9. The
        // columns at -13 and 0 follow the same pattern.
        foreach (var z in new[] { -12.9f, -4.3f, 4.3f }) part.AddBox(new(-2.9f, 5.5f, z), new(0.07f, 0.9f, 0.07f));
        part.Color = White;
        foreach (var z in new[] { -13f, 0 }) part.AddBox(new(0.9f, 6.6f, z), new(0.4f, 3, 0.4f));
        part.Color = new SKColor(214, 217, 222);
        part.AddBox(new(3.4f, 8.3f, 0), new(13.6f, 0.5f, 26));
        // Make the roof dark except for its edge. Under floodlights, a light roof would be brighter than the road.
        part.Color = new SKColor(70, 77, 96);
        // The dark slab stops 0.3 m short of the front and back edges but runs the full 26 m along
        // the lane, so no light strip shows between adjoining garages.
        part.AddBox(new(3.4f, 8.6f, 0), new(13, 0.14f, 26));
        // Add the boom that carries hoses to the pit box. It is so
        // low that it doesn't hide the team's name during a pit stop.
        part.Color = colour;
        part.AddBox(new(-1.4f, 2.9f, 0), new(3, 0.16f, 0.3f));
        part.AddBox(new(-2.8f, 2.9f, 0), new(0.3f, 0.16f, 6.4f));
        part.Color = new SKColor(26, 28, 34);
        foreach (var z in new[] { -3f, 3 }) part.AddBox(new(-2.8f, 2.15f, z), new(0.07f, 1.5f, 0.07f));
    }

    /// <summary>Creates crew members who can be moved, in their team's colours.</summary>
    public static (InstancedRenderer People, InstancedRenderer Kits) BuildCrew(Node parent,
        (Vector3 At, SKColor Colour)[] crew, bool areKneeling = false)
    {
        // Both renderers hold one instance per person in the same order, so whoever moves a person
        // must change the same index in both. An empty crew still gives two renderers, without
        // instances.
        var peopleRenderer = new Node("People", parent).Add<InstancedRenderer>();
        peopleRenderer.Instances =
            [.. crew.Select(one => new Instance(Matrix4x4.CreateTranslation(one.At), GetTint(one.Colour)))];
        peopleRenderer.DetailLevels = areKneeling
            ? [new(BuildKneelingPerson(), CreatePlainMaterial(5), 3)]
            : [new(Person(false), CreatePlainMaterial(5), 12), new(Person(true), CreatePlainMaterial(5), 3)];
        peopleRenderer.CastsShadows = true;
        var equipmentRenderer = new Node("Kits", parent).Add<InstancedRenderer>();
        equipmentRenderer.Instances = [.. crew.Select(one => new Instance(Matrix4x4.CreateTranslation(one.At)))];
        equipmentRenderer.DetailLevels = areKneeling
            ? [new(BuildEquipmentOfKneelingPerson(), CreatePlainMaterial(5), 5)]
            : [new(BuildCrewEquipment(), CreatePlainMaterial(5), 20), new(BuildHelmet(), CreatePlainMaterial(5), 5)];
        equipmentRenderer.ParentObjectMesh = peopleRenderer.DetailLevels[0].Mesh;
        return (peopleRenderer, equipmentRenderer);
    }

    /// <summary>
    /// Squaring comes close to turning an sRGB channel into linear light: 128 becomes about 0.25,
    /// and 255 stays 1.
    /// </summary>
    private static Vector4 GetTint(SKColor colour) => new(MathF.Pow(colour.Red / 255f, 2),
        MathF.Pow(colour.Green / 255f, 2), MathF.Pow(colour.Blue / 255f, 2), 1);

    /// <summary>
    /// Builds the mesh of a person in white overalls. The overalls get the team's colour when the person is drawn.
    /// </summary>
    private static Mesh Person(bool isFar)
    {
        var b = new MeshBuilder { Color = SKColors.White, AmbientLightFraction = 0.85f };
        if (isFar)
        {
            b.AddBox(new(0, 0.75f, 0), new(0.42f, 1.5f, 0.28f));
        }
        else
        {
            foreach (var x in new[] { -0.12f, 0.12f })
                b.AddRoundShape(new(x, 0, 0), [new(0.07f, 0.05f), new(0.085f, 0.45f), new(0.1f, 0.88f)], 6);
            var body = new MeshBuilder { AmbientLightFraction = 0.85f };
            var armBuilder = new MeshBuilder { AmbientLightFraction = 0.85f };
            // The pairs are radius and height from the bottom up. Raised by 0.85, the neck ends at
            // y 1.48, where the helmet in BuildCrewEquipment begins.
            body.AddRoundShape(default,
                [new(0.17f, 0), new(0.16f, 0.18f), new(0.2f, 0.48f), new(0.15f, 0.57f), new(0.07f, 0.63f)], 8);
            b.Add(body, Matrix4x4.CreateScale(1.12f, 1, 0.84f) * Matrix4x4.CreateTranslation(0, 0.85f, 0));

            // Arms grow out of the shoulders and hang a little off the body.
            armBuilder.AddRoundShape(default,
                [new(0.045f, 0), new(0.06f, 0.28f), new(0.078f, 0.5f), new(0.05f, 0.58f), new(0, 0.6f)], 6);
            // The arm is modelled from the hand upwards and turned about the hand. The hand stays
            // 0.3 m to the side, where the glove is, and the upper end leans in to about 0.2 m,
            // inside the shoulder.
            foreach (var side in new[] { -1, 1 })
                b.Add(armBuilder,
                    Matrix4x4.CreateRotationZ(0.17f * side) * Matrix4x4.CreateTranslation(0.3f * side, 0.82f, 0.05f));
        }
        b.SmoothShading(70);
        return b.Build("person");
    }

    /// <summary>The mesh of a crew member on one knee, leaning forward, with both arms at the wheel.</summary>
    private static Mesh BuildKneelingPerson()
    {
        var b = new MeshBuilder { Color = SKColors.White, AmbientLightFraction = 0.85f };
        b.AddBox(new(0.13f, 0.09f, -0.2f), new(0.17f, 0.17f, 0.5f));
        b.AddBox(new(0.13f, 0.28f, 0.02f), new(0.18f, 0.4f, 0.2f));
        b.AddBox(new(-0.13f, 0.24f, 0.34f), new(0.16f, 0.48f, 0.17f));
        b.AddBox(new(-0.13f, 0.46f, 0.14f), new(0.18f, 0.18f, 0.5f));
        b.AddRoundShape(new(0, 0.42f, 0.02f), [new(0.19f, 0), new(0.18f, 0.2f), new(0.23f, 0.5f), new(0.09f, 0.62f)],
            8);
        // The arms end at z 0.6, and the gloves of the kneeling kit start at 0.575 to cover the
        // ends. Change both together.
        foreach (var x in new[] { -0.24f, 0.24f }) b.AddBox(new(x, 0.78f, 0.32f), new(0.12f, 0.13f, 0.56f));
        b.SmoothShading(60);
        return b.Build("kneeling person");
    }

    private static Mesh BuildEquipmentOfKneelingPerson()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        // The kit repeats the pose of BuildKneelingPerson: the torso ends at y 1.04, so a helmet
        // from 1.02 leaves no gap.
        b.AddRoundShape(new(0, 1.02f, 0.08f),
            [new(0, 0), new(0.1f, 0.03f), new(0.14f, 0.13f), new(0.1f, 0.25f), new(0, 0.29f)], 8);
        b.Color = new SKColor(24, 26, 32);
        b.AddBox(new(0, 1.15f, 0.18f), new(0.19f, 0.07f, 0.1f));
        b.AddBox(new(0.13f, 0.08f, -0.5f), new(0.12f, 0.14f, 0.14f));
        b.AddBox(new(-0.13f, 0.05f, 0.4f), new(0.12f, 0.1f, 0.28f));
        foreach (var x in new[] { -0.24f, 0.24f }) b.AddBox(new(x, 0.78f, 0.64f), new(0.12f, 0.13f, 0.13f));
        b.SmoothShading(45);
        return b.Build("kneeling kit");
    }

    /// <summary>The mesh of a helmet, the only part of the equipment that is drawn from far away.</summary>
    private static Mesh BuildHelmet()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        // The box spans y 1.48 to 1.76, almost the height of the round helmet, so changing the
        // detail level moves nothing noticeably.
        b.AddBox(new(0, 1.62f, 0), new(0.24f, 0.28f, 0.24f));
        return b.Build("helmet");
    }

    private static Mesh BuildCrewEquipment()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        b.AddRoundShape(new(0, 1.48f, 0),
            [new(0, 0), new(0.1f, 0.03f), new(0.14f, 0.13f), new(0.1f, 0.25f), new(0, 0.29f)], 8);
        b.Color = new SKColor(24, 26, 32);
        b.AddBox(new(0, 1.62f, 0.1f), new(0.19f, 0.07f, 0.1f));
        b.AddBox(new(0, 1.1f, 0), new(0.36f, 0.07f, 0.25f));
        // The boots reach further towards +z than back, and the visor is on that side too: a
        // person faces +z.
        foreach (var x in new[] { -0.12f, 0.12f }) b.AddBox(new(x, 0.05f, 0.04f), new(0.12f, 0.1f, 0.28f));
        foreach (var x in new[] { -0.3f, 0.3f }) b.AddBox(new(x, 0.79f, 0.06f), new(0.09f, 0.13f, 0.1f));
        b.SmoothShading(45);
        return b.Build("kit");
    }
}
