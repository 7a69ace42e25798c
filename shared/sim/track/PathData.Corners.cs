namespace VLTShared;

// Splits a path into corners and straights, and marks the gates that cars brake and accelerate at.
public partial class PathData
{
    public sealed class Corner
    {
        public enum Type { LowSpeed, MediumSpeed, HighSpeed }

        public enum Direction { Left, Right }

        public int id;
        public Type type = Type.MediumSpeed;
        public Direction direction;

        /// <summary>
        /// How fast the corner is compared with others of the same type, from 0 for the slowest to 1 for the fastest.
        /// </summary>
        public float speed;

        /// <summary>The gates at which cars brake for the corner and accelerate out of it.</summary>
        public int startGateID, endGateID;
        public int gateCount;
        /// <summary>
        /// How far the corner turns, in degrees, and its length in metres from the braking gate to the accelerating
        /// gate. Despite its name, <c>radius</c> is about the diameter of the bend, in metres.
        /// </summary>
        public float radius, angle, length;
        public Straight? nextStraight;
    }

    public sealed class Straight
    {
        public int id;
        public int startGateID, endGateID, gateCount;
        public float length;

        /// <summary>The straight's length as a share of the longest one.</summary>
        public float overtakePossibility = 1;
        public Corner nextCorner = null!;
    }

    private const int MaxTrackGatesPerCorner = 49, MinCornerCount = 4;

    // A separate random generator, because otherwise the random numbers of
    // a race would depend on whether its circuit had been loaded before.
    private Random? _sparkRandomGenerator;

    public float GetGateAngleDegrees(int id)
    {
        var previousGate = mGates[PathUtility.CalculatePathIndex(id - 1, gateCount, mTrackType)];
        return SimVector3.AngleAlreadyNormalized(
            previousGate.unblendedNormal,
            mGates[PathUtility.CalculatePathIndex(id, gateCount, mTrackType)].unblendedNormal);
    }

    public bool IsGatePartOfCorner(float minCornerAngle, int id) => minCornerAngle <= GetGateAngleDegrees(id);

    public void CalculateCorners(float minCornerAngle)
    {
        for (;; minCornerAngle -= 0.5f)
        {
            FindCorners(minCornerAngle);
            foreach (var corner in mCorners) ClassifyCorner(corner);
            if (mTrackType == Type.Line) return;

            var hasCreatedStraights = CalculateStraights();
            if (minCornerAngle <= 0 || (hasCreatedStraights && mCorners.Count >= MinCornerCount)) return;

            // Only the marks of corners are removed. Speed traps and spark gates of this attempt stay,
            // and each gate keeps its straight until another attempt gives it a new one.
            foreach (var gate in mGates)
            {
                gate.corner = null;
                if (gate.gateType is GateType.BrakingZone or GateType.AccelerationZone) gate.gateType = GateType.Normal;
            }
        }
    }

    /// <summary>
    /// Returns for each gate whether it would lie in a corner if corners began at
    /// this angle. Doesn't change the path itself, whose corners the cars use.
    /// </summary>
    public bool[] FindGatesInCorners(float minCornerAngle)
    {
        var copy = new PathData { type = mTrackType, gateCount = gateCount };
        foreach (var gate in mGates)
        {
            copy.mGates.Add(new()
            {
                id = gate.id,
                normal = gate.normal,
                unblendedNormal = gate.unblendedNormal,
                distance = gate.distance,
                racingLineAngle = gate.racingLineAngle,
                gateType = gate.gateType is GateType.BrakingZone or GateType.AccelerationZone
                    ? GateType.Normal
                    : gate.gateType,
            });
        }
        copy.CalculateCorners(minCornerAngle);
        return [.. copy.mGates.Select(static gate => gate.corner != null)];
    }

    private void FindCorners(float minCornerAngle)
    {
        mCorners.Clear();
        var angles = new float[gateCount];
        for (var i = 0; i < gateCount; i++) angles[i] = GetGateAngleDegrees(i);

        var first = Math.Max(Array.FindIndex(angles, angle => angle < minCornerAngle), 0);
        // On a loop, the search begins outside a corner and covers one
        // whole lap, so that a corner on the start line is found as one.
        var end = mTrackType == Type.Loop ? first + gateCount : gateCount;
        for (var gateIndex = first; gateIndex < end; gateIndex++)
        {
            var start = GetGateAt(gateIndex);
            if (start.gateType != GateType.Normal) continue;

            // Cars brake at a gate that is two gates before the bend.
            var cornerGateCount = CountGatesInCorner(angles, gateIndex + 2, minCornerAngle);
            if (cornerGateCount < 4) continue;

            // Cars accelerate from about three quarters of the corner
            // on: at the first gate there that has no other mark.
            var gatesInQuarterOfCorner = Math.Max(cornerGateCount / 4, 1);
            var last = gateIndex + 3 * gatesInQuarterOfCorner;
            while (last <= gateIndex + 4 * gatesInQuarterOfCorner + 2 && GetGateAt(last).gateType != GateType.Normal)
                last++;
            if (last > gateIndex + 4 * gatesInQuarterOfCorner + 2 || GetGateAt(last) == start) continue;

            AddCorner(gateIndex, last, cornerGateCount);
            gateIndex = last + 1;
        }
    }

    private int CountGatesInCorner(float[] angles, int from, float minCornerAngle)
    {
        var count = 0;
        var sum = 0f;
        while (count < MaxTrackGatesPerCorner)
        {
            var angle = angles[PathUtility.CalculatePathIndex(from + count, gateCount, mTrackType)];
            if (angle <= minCornerAngle) break;
            sum += angle;
            count++;
        }
        // A hairpin can have fewer than four gates, but must still count as a corner.
        return count is > 0 and < 4 && sum > 20 ? 4 : count;
    }

    private void AddCorner(int firstIndex, int last, int cornerGateCount)
    {
        Gate start = GetGateAt(firstIndex), end = GetGateAt(last);
        var corner = new Corner { id = mCorners.Count, startGateID = start.id, endGateID = end.id };
        start.gateType = GateType.BrakingZone;
        end.gateType = GateType.AccelerationZone;
        for (var i = firstIndex; i <= Math.Min(last, firstIndex + MaxTrackGatesPerCorner + 1); i++)
        {
            var gate = GetGateAt(i);
            gate.corner = corner;
            corner.length += gate.distance;
            corner.gateCount++;
            if (gate == end) break;
        }
        for (var i = firstIndex; i <= firstIndex + cornerGateCount; i++) corner.angle += GetGateAt(i).racingLineAngle;
        corner.direction = SimVector3.Cross(start.normal, end.normal).y >= 0
            ? Corner.Direction.Right
            : Corner.Direction.Left;
        mCorners.Add(corner);
    }

    private static void ClassifyCorner(Corner corner)
    {
        // A corner without any turn gets the largest radius, and so the highest speed.
        var r = corner.radius = corner.angle > 0 ? 360 / corner.angle * corner.length / SimMathf.PI : float.MaxValue;
        (corner.type, corner.speed) = r switch
        {
            < 140 => (Corner.Type.LowSpeed, SimMathf.Clamp01((r - 80) / 60)),
            < 250 => (Corner.Type.MediumSpeed, SimMathf.Clamp01((r - 140) / 110)),
            _ => (Corner.Type.HighSpeed, SimMathf.Clamp01((r - 250) / 70)),
        };
    }

    /// <summary>Creates the straights between the corners. Returns false if the corners are out of order.</summary>
    public bool CalculateStraights()
    {
        const float minStraightLengthForSparks = 450, sparkChancePerGate = 0.3f;

        mStraights.Clear();
        if (mTrackType == Type.Line) return true;

        _sparkRandomGenerator ??= new Random(gateCount);
        Straight? longestStraight = null;
        for (var k = 0; k < mCorners.Count; k++)
        {
            Corner corner = mCorners[k], next = mCorners[(k + 1) % mCorners.Count];
            int start = corner.endGateID, end = next.startGateID;
            // A straight that crosses the start line ends at a much lower gate number than it starts
            // at. If the number is only a little lower, two corners overlap.
            if (start > end && start - end <= gateCount / 2) return false;
            if (start == end) continue;

            var straight = new Straight
                { id = mStraights.Count, startGateID = start, endGateID = end, nextCorner = next };
            corner.nextStraight = straight;
            var hasSparks = false;
            for (var i = start; i != end; i = PathUtility.WrapIndex(i + 1, gateCount))
            {
                var gate = mGates[i];
                gate.straight = straight;
                straight.length += gate.distance;
                straight.gateCount++;
                if (!hasSparks && straight.length > minStraightLengthForSparks
                    && _sparkRandomGenerator.NextSingle() < sparkChancePerGate)
                    gate.isSparkGate = hasSparks = true;
            }
            for (var j = 0; j <= straight.gateCount; j++)
                GetGateAt(start + j).distanceToCorner = (1 - (float)j / straight.gateCount) * straight.length;

            if (longestStraight == null || straight.length > longestStraight.length) longestStraight = straight;
            mStraights.Add(straight);
        }

        foreach (var straight in mStraights)
            straight.overtakePossibility = SimMathf.Clamp01(straight.length / longestStraight!.length);
        GetGateAt(longestStraight == null
                ? 0
                : longestStraight.startGateID + longestStraight.gateCount - longestStraight.gateCount / 3).isSpeedTrap =
            true;
        return true;
    }

    public void CalculateLockUpZones()
    {
        foreach (var straight in mStraights)
        {
            var corner = straight.nextCorner;
            if (straight.length <= 400 || corner.type == Corner.Type.HighSpeed) continue;
            for (var i = 0; i < corner.gateCount; i++)
            {
                if (GetGateAt(corner.startGateID + i).gateType != GateType.BrakingZone) continue;
                GetGateAt(corner.startGateID + i + 1).isLockUpGate = true;
                break;
            }
        }
    }

    /// <summary>
    /// Calculates each gate's distance to the next braking zone. Leaves out the
    /// stretch up to the following gate, so that cars begin to brake a gate early.
    /// </summary>
    public void CalculateGateDistanceToBrakingGates()
    {
        foreach (var gate in mGates)
        {
            var sum = 0f;
            var gateIndex = gate.id + 1;
            for (var steps = 0; steps < gateCount && GetGateAt(gateIndex).gateType != GateType.BrakingZone; steps++)
            {
                gateIndex++;
                if (mTrackType == Type.Line && gateIndex >= gateCount) break;
                sum += GetGateAt(gateIndex).distance;
            }
            gate.distanceToBrakingGate = sum;
        }
    }

    private Gate GetGateAt(int index) => mGates[PathUtility.CalculatePathIndex(index, gateCount, mTrackType)];
}
