using System.Numerics;

/// <summary>
/// The road of a circuit, divided into pieces of about 4 m, with the kerbs, run-off areas and walls beside each
/// piece. Offsets are in metres from the middle of the road, positive to the right. Side 0 is left, side 1 is right.
/// </summary>
public sealed class TrackGeometry
{
    public const float Step = 4, HalfRoadWidth = 7.6f;
    private const float SearchCellSize = 40;

    public readonly Venue Venue;
    public readonly TrackShape Shape;
    public readonly int Count;
    public readonly float Spacing;
    public readonly Vector2[] RoadMiddle, Forward, Right;

    /// <summary>How much the road bends at each piece: radians per metre, positive to the right.</summary>
    public readonly float[] Curvature;

    /// <summary>
    /// The general direction of the road at each piece, in radians from +z to the right. It is
    /// an average over 100 m before and after the piece, so it starts to change before a bend.
    /// </summary>
    public readonly float[] SmoothedHeadingRadians;

    /// <summary>
    /// For each piece: how far the racing line is from the middle of the
    /// road, in metres, and how much rubber lies on the road, from 0 to 1.
    /// </summary>
    public readonly float[] Racing, RubberAmount;
    public readonly float[][] WallDistance = new float[2][], ShareOfMaxRunOffWidth = new float[2][];
    public readonly bool[][] HasKerbOnSideAtPiece = [[], []];
    public readonly Vector2 Low, High;
    private readonly Dictionary<(int, int), List<int>> _trackPieceIndexesByCell = [];

    /// <summary>
    /// The offset of the racing line at each piece, smoothed because
    /// the line has kinks where it touches the edge of the road.
    /// </summary>
    private readonly float[] _smoothedRacingLineOffsets;

    public TrackGeometry(Venue venue, int layout)
    {
        Venue = venue;
        Shape = new TrackShape(venue, venue.Layouts[Math.Clamp(layout, 0, venue.Layouts.Length - 1)]);
        Count = (int)(Shape.Length / Step);
        Spacing = Shape.Length / Count;
        RoadMiddle = new Vector2[Count];
        Forward = new Vector2[Count];
        Right = new Vector2[Count];
        Curvature = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            RoadMiddle[i] = Shape.At(i * Spacing);
            Forward[i] = Shape.Forward(i * Spacing);
            Right[i] = new(Forward[i].Y, -Forward[i].X);
            Curvature[i] = Shape.GetCurvature(i * Spacing);
            var searchCell = GetCell(RoadMiddle[i]);
            if (!_trackPieceIndexesByCell.TryGetValue(searchCell, out var list))
                _trackPieceIndexesByCell[searchCell] = list = [];
            list.Add(i);
        }
        SmoothedHeadingRadians = [.. Enumerable.Range(0, Count).Select(ComputeSmoothedHeading)];
        Low = RoadMiddle.Aggregate(Vector2.Min);
        High = RoadMiddle.Aggregate(Vector2.Max);

        var racing = Shape.CalculateRacingLineOffsets();
        Racing =
        [
            .. Enumerable.Range(0, Count).Select(i =>
            {
                var racingLineIndex = i / (float)Count * racing.Length;
                return float.Lerp(racing[(int)racingLineIndex % racing.Length],
                    racing[((int)racingLineIndex + 1) % racing.Length], racingLineIndex % 1);
            })
        ];
        _smoothedRacingLineOffsets = Smooth(Racing, 6);
        var corner = Array.ConvertAll(Curvature, curve => Math.Clamp(MathF.Abs(curve) / 0.012f, 0, 1));
        // Rubber lies up to 130 m before a bend, because cars brake there.
        RubberAmount =
            Smooth(
                WidenPeaks(Array.ConvertAll(corner, c => c > 0.25f ? 1f : 0.35f), metresBefore: 130, metresAfter: 20),
                6);
        for (var side = 0; side < 2; side++) ComputeWallsAndKerbs(side);
    }

    private float ComputeSmoothedHeading(int index)
    {
        const float averagingDistance = 100;
        var averagedPieceCount = (int)(averagingDistance / Spacing);
        var angleSum = 0f;
        for (var side = -1; side <= 1; side += 2)
        for (var (i, angle) = (1, 0f); i <= averagedPieceCount; i++)
            angleSum += angle += side * Curvature[Wrap(index + side * i)] * Spacing;
        return MathF.Atan2(Forward[index].X, Forward[index].Y) + angleSum / (2 * averagedPieceCount + 1);
    }

    private void ComputeWallsAndKerbs(int side)
    {
        var sideSign = side == 0 ? -1 : 1;
        ShareOfMaxRunOffWidth[side] = ComputeShareOfMaxRunOffWidth(sideSign);
        WallDistance[side] = ComputeWallDistances(sideSign, ShareOfMaxRunOffWidth[side]);
        HasKerbOnSideAtPiece[side] = ComputeKerbs(sideSign);
    }

    /// <summary>
    /// Computes how much run-off each piece needs, from 0 to 1. Cars
    /// slide to the outside of a bend, and further the sharper it is.
    /// </summary>
    private float[] ComputeShareOfMaxRunOffWidth(int sideSign)
    {
        var neededRunOff = new float[Count];
        for (var i = 0; i < Count; i++)
            neededRunOff[i] = Curvature[i] * sideSign < -0.0035f
                ? Math.Clamp(MathF.Abs(Curvature[i]) / 0.013f, 0.25f, 1)
                : 0;
        return Smooth(WidenPeaks(neededRunOff, metresBefore: 24, metresAfter: 56), 6);
    }

    private float[] ComputeWallDistances(int sideSign, float[] runOff)
    {
        var isStreetCircuit = Venue.Scenery.RunOff == Scenery.RunOffKind.Walls;
        var distances = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            distances[i] = isStreetCircuit ? 9.6f + runOff[i] * 7 : 13 + runOff[i] * 25;
            if (Curvature[i] * sideSign > 0.002f)
                distances[i] = Math.Min(distances[i], Math.Max(9.4f, 0.55f / MathF.Abs(Curvature[i])));
        }
        distances = Smooth(distances, 8);
        for (var i = 0; i < Count; i++)
            distances[i] = Math.Min(distances[i], LimitWallDistanceFromRoad(i, sideSign, distances[i]));
        // The wall's distance changes only gradually, because a wall that jumps in and out would look broken.
        for (var forwardOrBackwardPass = 0; forwardOrBackwardPass < 2; forwardOrBackwardPass++)
        for (var k = 0; k < 2 * Count; k++)
        {
            var i = forwardOrBackwardPass == 0 ? k % Count : Count - 1 - k % Count;
            var neighbourIndex = forwardOrBackwardPass == 0 ? (i + Count - 1) % Count : (i + 1) % Count;
            distances[i] = Math.Min(distances[i], distances[neighbourIndex] + 1.1f);
        }
        if (Venue.Pits.Sign == sideSign)
            for (var i = 0; i < Count; i++)
                if (GetPitLaneLateralOffset(i) is { } pitLaneOffset)
                    distances[i] = pitLaneOffset > PitLane.RoadMiddleToLaneMetres - 0.1f
                        ? 27
                        : Math.Max(distances[i], pitLaneOffset + 5);
        return distances;
    }

    private bool[] ComputeKerbs(int sideSign)
    {
        var hasKerb = new bool[Count];
        for (var i = 0; i < Count; i++)
        {
            var ahead = Curvature[(i + 2) % Count];
            var previousCurvature = Curvature[(i + Count - 9) % Count];
            hasKerb[i] = (ahead * sideSign > 0.0035f
                    || (previousCurvature * sideSign < -0.008f && MathF.Abs(Curvature[i]) < 0.008f))
                && !(Venue.Pits.Sign == sideSign && GetPitLaneLateralOffset(i) != null);
        }
        const int minKerbPieceCount = 8;
        for (var i = 0; i < Count; i++)
        {
            if (!hasKerb[i] || hasKerb[(i + Count - 1) % Count]) continue;
            var length = 1;
            while (length < Count && hasKerb[(i + length) % Count]) length++;
            if (length < minKerbPieceCount)
                for (var k = 0; k < length; k++)
                    hasKerb[(i + k) % Count] = false;
        }
        return hasKerb;
    }

    /// <summary>
    /// The distance that a wall can have from the middle of the road, in metres. It is less than
    /// the wanted distance if the wall would otherwise come too near to another part of the road.
    /// </summary>
    public float LimitWallDistanceFromRoad(int index, int sideSign, float wantedDistance)
    {
        const float step = 1.5f;
        for (var distance = 9f; distance < wantedDistance + step; distance += step)
            if (Distance(RoadMiddle[index] + Right[index] * (sideSign * distance), out _) < distance - 0.9f)
                return Math.Max(distance - 2.5f, 8.6f);
        return wantedDistance;
    }

    /// <summary>The distance of a piece from the start line in metres; negative for pieces before the line.</summary>
    public float GetPositionAlongLap(int index) =>
        index * Spacing is var distanceFromStartLine && distanceFromStartLine > Shape.Length / 2
            ? distanceFromStartLine - Shape.Length
            : distanceFromStartLine;

    /// <summary>
    /// How many metres the pit lane is from the middle of the track
    /// at this piece; null if there is no pit lane beside it.
    /// </summary>
    public float? GetPitLaneLateralOffset(int index)
    {
        var distanceFromStartLine = GetPositionAlongLap(index);
        var pits = Venue.Pits;
        if (distanceFromStartLine < pits.EntryStart || distanceFromStartLine > pits.ExitEnd) return null;
        var pitLaneTransitionShare = 1f;
        if (distanceFromStartLine < pits.LaneStart)
            pitLaneTransitionShare = (distanceFromStartLine - pits.EntryStart) / PitLane.EntryOrExitLength;
        else if (distanceFromStartLine > pits.LaneEnd)
            pitLaneTransitionShare = (pits.ExitEnd - distanceFromStartLine) / PitLane.EntryOrExitLength;
        return PitLane.RoadMiddleToLaneMetres * (1 - MathF.Cos(Math.Clamp(pitLaneTransitionShare, 0, 1) * MathF.PI))
            / 2;
    }

    /// <summary>
    /// The first piece with a floodlight mast, and the number of pieces
    /// from one mast to the next. Masts alternate between the two sides.
    /// </summary>
    public const int TrackPiecesBeforeFirstFloodlight = 10, TrackPiecesBetweenFloodlights = 42;

    /// <summary>
    /// How much light reaches a piece of the road, from 0 to 1. At night there
    /// is a pool of light below each mast, by day there is light everywhere.
    /// </summary>
    public float GetLightLevel(int index)
    {
        const float lightBetweenMasts = 0.4f;
        if (Venue.Light.Time != VLTShared.LightingConditions.TimeOfDay.Night) return 1;
        // Find the nearest mast. The gap between the last mast and the first one may differ from all other gaps.
        var pieceCountFromFirstMast = Wrap(index - TrackPiecesBeforeFirstFloodlight);
        var piecesFromFirstToLastMast = (Count - 1 - TrackPiecesBeforeFirstFloodlight) / TrackPiecesBetweenFloodlights
            * TrackPiecesBetweenFloodlights;
        var piecesFromFirstToPreviousMast =
            Math.Min(pieceCountFromFirstMast / TrackPiecesBetweenFloodlights * TrackPiecesBetweenFloodlights,
                piecesFromFirstToLastMast);
        var pieceCountToNearestMast = Math.Min(pieceCountFromFirstMast - piecesFromFirstToPreviousMast,
            (piecesFromFirstToPreviousMast == piecesFromFirstToLastMast
                ? Count
                : piecesFromFirstToPreviousMast + TrackPiecesBetweenFloodlights)
            - pieceCountFromFirstMast);
        var mastNearness = Math.Clamp(1 - pieceCountToNearestMast * 2f / TrackPiecesBetweenFloodlights, 0, 1);
        return lightBetweenMasts + (1 - lightBetweenMasts) * mastNearness * mastNearness * (3 - 2 * mastNearness);
    }

    public int Wrap(int index) => (index % Count + Count) % Count;

    public Vector3 At(int index, float right, float height = 0)
    {
        var i = Wrap(index);
        var position = RoadMiddle[i] + Right[i] * right;
        return new(position.X, height, position.Y);
    }

    /// <summary>
    /// The position at a distance along the lap, and some metres to the right of the middle of the road.
    /// </summary>
    public Vector3 GetPositionAlongLap(float distance, float right, float height = 0)
    {
        var position = Shape.At(distance, right);
        return new(position.X, height, position.Y);
    }

    public Vector3 Ahead(int index)
    {
        var forward = Forward[Wrap(index)];
        return new(forward.X, 0, forward.Y);
    }

    /// <summary>
    /// The distance to the middle of the road in metres: exact up to 40 m, often too large
    /// beyond that. If no piece is near, the distance is 1000, and the nearest piece is -1.
    /// </summary>
    public float Distance(Vector2 position, out int nearestTrackPieceIndex)
    {
        var (x, y) = GetCell(position);
        var best = float.MaxValue;
        nearestTrackPieceIndex = -1;
        for (var dx = -1; dx <= 1; dx++)
        for (var dy = -1; dy <= 1; dy++)
            if (_trackPieceIndexesByCell.TryGetValue((x + dx, y + dy), out var list))
                foreach (var i in list)
                {
                    var distance = Vector2.DistanceSquared(position, RoadMiddle[i]);
                    if (distance < best)
                    {
                        best = distance;
                        nearestTrackPieceIndex = i;
                    }
                }
        return nearestTrackPieceIndex < 0 ? 1000 : MathF.Sqrt(best);
    }

    /// <summary>
    /// Finds where a position lies across the road. The result is interpolated
    /// between two pieces, so that it changes smoothly along the road.
    /// </summary>
    /// <param name="nearestTrackPieceIndex">The piece that is nearest to the position.</param>
    /// <returns>
    /// The direction to the right, and three offsets from the middle of the road:
    /// of the position, of the racing line, and of the way through the pits.
    /// </returns>
    public (Vector2 Right, float Off, float Line, float Lane) GetOffsetsAcrossRoad(Vector2 position,
        int nearestTrackPieceIndex)
    {
        var ahead = Vector2.Dot(position - RoadMiddle[nearestTrackPieceIndex], Forward[nearestTrackPieceIndex])
            / Spacing;
        var next = Wrap(nearestTrackPieceIndex + MathF.Sign(ahead));
        var share = Math.Min(1, MathF.Abs(ahead));
        var right = Vector2.Normalize(Vector2.Lerp(Right[nearestTrackPieceIndex], Right[next], share));
        var racingLineOffset = float.Lerp(_smoothedRacingLineOffsets[nearestTrackPieceIndex],
            _smoothedRacingLineOffsets[next], share);
        var shareOfFullPitLaneOffset =
            float.Lerp(GetPitLaneLateralOffset(nearestTrackPieceIndex) ?? 0, GetPitLaneLateralOffset(next) ?? 0, share)
            / PitLane.RoadMiddleToLaneMetres;
        return (right,
            Vector2.Dot(position - Vector2.Lerp(RoadMiddle[nearestTrackPieceIndex], RoadMiddle[next], share), right),
            racingLineOffset,
            float.Lerp(racingLineOffset, PitLane.RoadMiddleToLaneMetres * Venue.Pits.Sign, shareOfFullPitLaneOffset));
    }

    /// <summary>
    /// Finds the pieces of track near a small round area. For each point of the area, the nearest piece is among them.
    /// Returns none if the middle of the area is more than <paramref name="maxDistanceToTrack"/> metres from the track.
    /// </summary>
    /// <param name="areaCentre">The middle of the area.</param>
    /// <param name="areaDiameter">The diameter of the area in metres.</param>
    public int[] FindNearbyTrackPieces(Vector2 areaCentre, float maxDistanceToTrack, float areaDiameter)
    {
        var min = float.MaxValue;
        for (var i = 0; i < Count; i++) min = Math.Min(min, Vector2.DistanceSquared(areaCentre, RoadMiddle[i]));
        min = MathF.Sqrt(min);
        if (min > maxDistanceToTrack) return [];
        var maxDistanceSquared = (min + areaDiameter) * (min + areaDiameter);
        var nearbyPieceIndexes = new List<int>();
        for (var i = 0; i < Count; i++)
            if (Vector2.DistanceSquared(areaCentre, RoadMiddle[i]) <= maxDistanceSquared)
                nearbyPieceIndexes.Add(i);
        return [.. nearbyPieceIndexes];
    }

    /// <summary>
    /// Finds the nearest of the given pieces, and the distance to it in
    /// metres. Without any pieces, the index is -1 and the distance 1000.
    /// </summary>
    public (float Distance, int Index) FindNearestTrackPiece(Vector2 position, int[] candidatePieceIndexes)
    {
        var (best, index) = (float.MaxValue, -1);
        foreach (var i in candidatePieceIndexes)
        {
            var distance = Vector2.DistanceSquared(position, RoadMiddle[i]);
            if (distance < best)
            {
                best = distance;
                index = i;
            }
        }
        return (index < 0 ? 1000 : MathF.Sqrt(best), index);
    }

    /// <summary>
    /// The approximate distance from a position to the middle of the road in metres, however far away it is.
    /// </summary>
    public float EstimateDistanceToRoad(Vector2 position)
    {
        var best = float.MaxValue;
        for (var i = 0; i < Count; i += 6) best = Math.Min(best, Vector2.DistanceSquared(position, RoadMiddle[i]));
        return MathF.Sqrt(best);
    }

    private static (int, int) GetCell(Vector2 position) => ((int)MathF.Floor(position.X / SearchCellSize),
        (int)MathF.Floor(position.Y / SearchCellSize));

    /// <summary>
    /// Extends each value some metres back and forward along the
    /// track. Where several values overlap, the largest one counts.
    /// </summary>
    private float[] WidenPeaks(float[] values, float metresBefore, float metresAfter)
    {
        var back = (int)(metresBefore / Spacing);
        var on = (int)(metresAfter / Spacing);
        var valuesWithWiderPeaks = new float[Count];
        for (var i = 0; i < Count; i++)
        for (var k = -on; k <= back; k++)
            valuesWithWiderPeaks[i] = Math.Max(valuesWithWiderPeaks[i], values[Wrap(i + k)]);
        return valuesWithWiderPeaks;
    }

    private float[] Smooth(float[] values, int neighboursPerSide)
    {
        var smoothedValues = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            for (var k = -neighboursPerSide; k <= neighboursPerSide; k++) smoothedValues[i] += values[Wrap(i + k)];
            smoothedValues[i] /= 2 * neighboursPerSide + 1;
        }
        return smoothedValues;
    }
}
