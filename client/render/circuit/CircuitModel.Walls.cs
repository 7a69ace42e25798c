/*
 * Builds what stands beside the road: the walls with tyre stacks, boards and fence, then the lamp
 * masts, huts and marshals. BuildWalls makes the shared materials and runs the steps for side 0,
 * the left, and side 1, the right; GetSideSign turns that index into the sign of an offset. Apart
 * from the boards on the pit wall, objects are placed relative to GetWallOffset and so follow the
 * wall as its distance changes. BuildMastsAndMarshals also fills _lampPositions.
 */
using System.Numerics;
using SkiaSharp;

// The objects along the road: walls with advertising boards, the fence, lamps and marshals.
public sealed partial class CircuitModel
{
    private const float WallHeight = 1.05f, WallThickness = 0.35f, FenceHeight = 2.6f;

    /// <summary>Whether the road is a street between walls, without grass or gravel.</summary>
    private bool IsStreetBetweenWalls => _scenery.RunOff == Scenery.RunOffKind.Walls;

    private static int GetSideSign(int side) => side == 0 ? -1 : 1;

    /// <summary>
    /// Returns a distance without a side, so callers multiply by the side's sign. It wraps the
    /// index, which lets them ask for i + 1 or i + 6 at the end of the lap.
    /// </summary>
    private float GetWallOffset(int side, int i) => Track.WallDistance[side][Track.Wrap(i)];

    private void BuildWalls()
    {
        var concreteMaterial = CreatePlainMaterial(2);
        var boardMaterial = CreateTexturedMaterial(CircuitTexturePainter.PaintAdvertisingBoards(), 2);
        var fenceMaterial = CreateTexturedMaterial(CircuitTexturePainter.PaintFence(), 8);
        var postMaterial = CreatePlainMaterial(8);
        fenceMaterial.IsTwoSided = true;
        // Fence and posts fade together when near, so both need the same keywords and alpha
        // blending. The fence is also two-sided, being a single sheet.
        foreach (var material in new[] { fenceMaterial, postMaterial })
        {
            foreach (var shaderKeyword in new[] { "BLENDED", "FADES_NEAR" }) material.SetKeyword(shaderKeyword, true);
            material.Blending = Blending.Alpha;
        }
        for (var side = 0; side < 2; side++)
        {
            BuildWall(side, concreteMaterial);
            BuildFenceAndBoards(side, boardMaterial, fenceMaterial, postMaterial);
        }
        BuildMastsAndMarshals(concreteMaterial);
        BuildTrackLineForAerialView();
    }

    private void BuildWall(int side, Material concreteMaterial)
    {
        var sideSign = GetSideSign(side);
        // The wall is left out only where three things hold: the piece is beside the pit lane, the
        // side is that of the pits, and the wall would be 26 to 27.1 m out. At 30 m it is built
        // even there.
        foreach (var (from, to) in FindStretches(i =>
            GetWallOffset(side, i) is < 26 or > 27.1f || Track.GetPitLaneLateralOffset(i) == null
            || Venue.Pits.Sign != sideSign))
        {
            // The first piece decides the colour of the whole stretch: from = 30 gives 30 / 12 % 5
            // = 2, the dark blue.
            var run = from / 12 % 5;
            var builder = new MeshBuilder
            {
                Color = run switch
                {
                    < 2 => new(214, 216, 220),
                    2 => new(38, 48, 74),
                    _ => new(190, 194, 202),
                }
            };
            ExtrudeAlongTrack(builder, from, to, i =>
            {
                var innerOffset = sideSign * GetWallOffset(side, i);
                var outerOffset = innerOffset + sideSign * WallThickness;
                // The outline has to run from left to right on both sides, and on the left the
                // outer face is the leftmost.
                var (left, right) = sideSign > 0 ? (innerOffset, outerOffset) : (outerOffset, innerOffset);
                return [new(left, -0.2f), new(left, WallHeight), new(right, WallHeight), new(right, -0.2f)];
            }, k => k == 1 ? 1 : 0.8f);

            // Add stacks of tyres where cars could hit the wall at high speed.
            foreach (var (start, end) in FindStretches(i =>
                i >= from && i < to && Track.ShareOfMaxRunOffWidth[side][i] > 0.62f && !IsStreetBetweenWalls))
                ExtrudeAlongTrack(builder, start, end, i =>
                {
                    // The colour set here applies to the piece being extruded. Groups of three
                    // pieces go dark, red, dark, white: pieces 3 to 5 are red and 9 to 11 white.
                    // The wall has to be extruded first, because this changes its builder's
                    // colour.
                    builder.Color = i / 3 % 2 == 0 ? new SKColor(34, 34, 38)
                        : i / 3 % 4 == 1 ? new SKColor(200, 32, 46)
                        : White;
                    // The stack is 1 m deep and ends 0.1 m before the wall. It has only a front
                    // and a top, as the wall hides its back.
                    var innerOffset = sideSign * (GetWallOffset(side, i) - 1.1f);
                    var outerOffset = sideSign * (GetWallOffset(side, i) - 0.1f);
                    return sideSign > 0
                        ? [new(innerOffset, -0.2f), new(innerOffset, 0.95f), new(outerOffset, 0.95f)]
                        : [new(outerOffset, 0.95f), new(innerOffset, 0.95f), new(innerOffset, -0.2f)];
                }, k => k == (sideSign > 0 ? 0 : 1) ? 0.6f : 0.9f);
            Add("Wall", builder, concreteMaterial, castsShadows: true, isVisibleInReflections: true);
        }
    }

    private void BuildFenceAndBoards(int side, Material boardMaterial, Material fenceMaterial, Material steelMaterial)
    {
        var sideSign = GetSideSign(side);
        var boardBuilder = new MeshBuilder();
        var fenceBuilder = new MeshBuilder();
        var posts = new List<Instance>();
        // Boards and fence advance by three pieces at a time. One or two pieces left over at the
        // end of the lap get neither.
        for (var i = 0; i + 3 <= Track.Count; i += 3)
        {
            if (Venue.Pits.Sign == sideSign && Track.GetPitLaneLateralOffset(i) != null)
            {
                // Beside the pit lane, put the boards on the pit wall, because that is the wall next to the road.
                if (i / 9 % 3 == 1 && Track.GetPositionAlongLap(i) > Venue.Pits.LaneStart
                    && Track.GetPositionAlongLap(i + 3) < Venue.Pits.LaneEnd)
                    AddAdvertisingBoard(boardBuilder, i, i + 3, side,
                        (i / 27 * 5 + _scenery.Seed) % CircuitTexturePainter.AdvertisingBoardCount, 10);
                // This also skips the fence and its posts, so there are none on the pit side along
                // the pit lane.
                continue;
            }
            // Leave stretches of bare concrete between the boards.
            if (i / 12 % 5 is 0 or 1 or 3)
                AddAdvertisingBoard(boardBuilder, i, i + 3, side,
                    (i / 12 * 7 + side * 3 + _scenery.Seed) % CircuitTexturePainter.AdvertisingBoardCount);
            // Elsewhere than on streets and beside wide run-off, the fence comes in parts: i is a
            // multiple of 3, so i % 96 < 40 holds for 0 to 39 and covers pieces 0 to 41 of every
            // 96.
            if (!(IsStreetBetweenWalls || Track.ShareOfMaxRunOffWidth[side][i] > 0.3f || i % 96 < 40)) continue;
            for (var k = i; k < i + 3; k++)
            {
                // The fence stands 0.5 m beyond the wall's inner face, which is 0.15 m behind the
                // 0.35 m thick wall, and reaches from the wall's top at 1.05 to 3.65.
                var a = Track.At(k, sideSign * (GetWallOffset(side, k) + 0.5f), WallHeight + FenceHeight);
                var b = Track.At(k + 1, sideSign * (GetWallOffset(side, k + 1) + 0.5f), WallHeight + FenceHeight);
                var down = new Vector3(0, FenceHeight, 0);
                fenceBuilder.AddFace(a, b, b - down, a - down, new(k * 2, 0), new(k * 2 + 2, 1.3f));
            }
            posts.Add(new(Matrix4x4.CreateTranslation(Track.At(i, sideSign * (GetWallOffset(side, i) + 0.55f),
                WallHeight + 1.3f))));
        }
        if (boardBuilder.Count > 0) SplitAndAddMesh("Boards", boardBuilder, boardMaterial, true);
        if (fenceBuilder.Count > 0) SplitAndAddMesh("Fence", fenceBuilder, fenceMaterial, false);
        if (posts.Count == 0) return;
        var post = new MeshBuilder { Color = new SKColor(176, 180, 188) };
        post.AddBox(default, new(0.1f, 2.7f, 0.1f));
        AddInstancedRenderer("Posts", posts, false, false, new MeshDetailLevel(post.Build("post"), steelMaterial, 5));

        void SplitAndAddMesh(string name, MeshBuilder whole, Material material, bool isVisibleInReflections)
        {
            // A group holds 256 triangles, or 128 quads, so a long run becomes several meshes
            // instead of one around the whole lap.
            foreach (var meshPiece in whole.Split(triangleIndex => triangleIndex / 256))
                Add(name, meshPiece, material, isVisibleInReflections: isVisibleInReflections);
        }
    }

    /// <param name="distanceFromRoadMiddle">
    /// The board's distance from the middle of the road in metres; null if it is on the circuit's own wall.
    /// </param>
    private void AddAdvertisingBoard(MeshBuilder builder, int from, int to, int side, int row,
        float? distanceFromRoadMiddle = null)
    {
        const float topHeight = 1.02f, bottomHeight = 0.06f;
        var sideSign = GetSideSign(side);
        // The texture is a stack of boards, and the row picks one band of it. It has to be between
        // 0 and the number of boards minus 1.
        var textureTop = row / (float)CircuitTexturePainter.AdvertisingBoardCount;
        var textureBottom = (row + 1) / (float)CircuitTexturePainter.AdvertisingBoardCount;
        // The text on a board reads from left to right when seen from the road.
        for (var k = from; k < to; k++)
        {
            var textureStart = (k - from) / (float)(to - from);
            var textureEnd = (k + 1 - from) / (float)(to - from);
            // Both ends ask for the wall's distance, so the board bends with the wall. It sits 3
            // cm nearer the road to stay clear of the concrete. On the right, driving forward
            // means going left for someone facing the board, hence the swapped ends and the 1 - u
            // below.
            var a = Track.At(k, sideSign * ((distanceFromRoadMiddle ?? GetWallOffset(side, k)) - 0.03f), topHeight);
            var b = Track.At(k + 1, sideSign * ((distanceFromRoadMiddle ?? GetWallOffset(side, k + 1)) - 0.03f),
                topHeight);
            var down = new Vector3(0, topHeight - bottomHeight, 0);
            if (sideSign < 0)
                builder.AddFace(a, b, b - down, a - down, new(textureStart, textureTop),
                    new(textureEnd, textureBottom));
            else
                builder.AddFace(b, a, a - down, b - down, new(1 - textureEnd, textureTop),
                    new(1 - textureStart, textureBottom));
        }
    }

    /// <summary>Places the lamp masts, and marshals in front of their huts.</summary>
    private void BuildMastsAndMarshals(Material material)
    {
        var masts = new List<Instance>();
        var huts = new List<Instance>();
        var marshals = new List<(Vector3, SKColor)>();
        for (var i = TrackGeometry.TrackPiecesBeforeFirstFloodlight;
            i < Track.Count;
            i += TrackGeometry.TrackPiecesBetweenFloodlights)
        {
            var number = i / TrackGeometry.TrackPiecesBetweenFloodlights;
            var side = number % 2;
            // Masts alternate between the sides, but one that would stand among the pits moves to
            // the other side.
            if (Track.GetPitLaneLateralOffset(i) != null && (Venue.Pits.Sign > 0 ? 1 : 0) == side) side = 1 - side;
            var sideSign = GetSideSign(side);
            var mastOffset = GetWallOffset(side, i) + 5;
            var mastPosition = Track.At(i, sideSign * mastOffset);
            // Where the track comes back close to itself, the mast may be nearer another part of
            // it. With an offset of 17 m, it is skipped if any road is less than 15.5 m away, and
            // its lamp and hut with it.
            if (Track.Distance(new(mastPosition.X, mastPosition.Z), out _) < mastOffset - 1.5f) continue;
            masts.Add(new(Matrix4x4.CreateTranslation(mastPosition)));
            // The height has to match the lamp box in BuildLampMast, which is centred at 24.2.
            _lampPositions.Add(mastPosition + new Vector3(0, 24.2f, 0));
            if (number % 2 != 0) continue;
            var hutOffset = GetWallOffset(side, i + 6) + 2.2f;
            // Track.Right is indexed directly, so i + 6 must be wrapped here.
            var awayFromTrack = new Vector3(Track.Right[Track.Wrap(i + 6)].X, 0, Track.Right[Track.Wrap(i + 6)].Y)
                * sideSign;
            huts.Add(new(Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(awayFromTrack))
                * Matrix4x4.CreateTranslation(Track.At(i + 6, sideSign * hutOffset))));
            // The marshals stand one piece apart from i + 7 on; k % 2 sets the middle one 0.6 m
            // further back.
            for (var k = 0; k < 3; k++)
                marshals.Add((Track.At(i + 7 + k, sideSign * (hutOffset - 0.9f + k % 2 * 0.6f)),
                    new SKColor(244, 120, 30)));
        }
        if (masts.Count > 0) AddInstancedRenderer("Masts", masts, BuildLampMast(), material, false, true);
        if (huts.Count > 0) AddInstancedRenderer("Huts", huts, BuildMarshalHut(), material, true, true);
        BuildCrew(Root, [.. marshals]);
    }

    private static Mesh BuildLampMast()
    {
        var mastBuilder = new MeshBuilder { Color = new SKColor(150, 156, 166) };
        mastBuilder.AddBox(new(0, 12, 0), new(0.35f, 24, 0.35f));
        mastBuilder.Color = new SKColor(235, 236, 240);
        mastBuilder.Surface = SurfaceKind.Lamp;
        mastBuilder.AddBox(new(0, 24.2f, 0), new(2.4f, 0.9f, 2.4f));
        return mastBuilder.Build("mast");
    }

    private static Mesh BuildMarshalHut()
    {
        var hutBuilder = new MeshBuilder { Color = new SKColor(236, 122, 34) };
        hutBuilder.AddBox(new(0, 1.3f, 0), new(2.2f, 2.8f, 2.2f));
        hutBuilder.Color = new SKColor(52, 58, 72);
        hutBuilder.AddBox(new(0, 2.9f, 0), new(2.8f, 0.2f, 2.8f));
        // This dark band is 2.26 m wide against the hut's 2.2 m, so it stands out 3 cm on two
        // sides and stays inside on the others.
        hutBuilder.AddBox(new(0, 1.7f, 0), new(2.26f, 0.8f, 1.6f));
        return hutBuilder.Build("hut");
    }
}
