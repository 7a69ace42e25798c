/*
 * Provides the arithmetic, products, projections, angles and smoothed movement of vectors in
 * space, on which SimVector2 and SimQuaternion build. Most direction methods rest on normalized,
 * which turns a vector of nearly no length into zero instead of failing, so their callers get a
 * defined result for it. SmoothDamp keeps its state in a velocity that the caller holds between
 * frames, and its shorter overloads read the frame time from SimTime. The == operator tolerates
 * rounding, whereas Equals and the hash code are exact.
 */
using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>A position or direction, with +x to the right, +y up and +z forward.</summary>
public struct SimVector3(float x, float y, float z) : IEquatable<SimVector3>
{
    /// <summary>
    /// The length at or below which normalized returns zero.
    /// </summary>
    public const float kEpsilon = 1e-5f;

    public float x = x, y = y, z = z;

    public static readonly SimVector3 zeroVector = new(0, 0, 0);
    public static readonly SimVector3 oneVector = new(1, 1, 1);
    public static readonly SimVector3 upVector = new(0, 1, 0);
    public static readonly SimVector3 downVector = new(0, -1, 0);
    public static readonly SimVector3 leftVector = new(-1, 0, 0);
    public static readonly SimVector3 rightVector = new(1, 0, 0);
    public static readonly SimVector3 forwardVector = new(0, 0, 1);
    public static readonly SimVector3 backVector = new(0, 0, -1);
    /// <summary>
    /// Recognize this value with Equals, since == computes infinity minus infinity, which is NaN,
    /// and returns false.
    /// </summary>
    public static readonly SimVector3 positiveInfinityVector =
        new(float.PositiveInfinity, float.PositiveInfinity, float.PositiveInfinity);
    public static readonly SimVector3 negativeInfinityVector =
        new(float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity);

    public SimVector3(float x, float y) : this(x, y, 0)
    {
    }

    public static SimVector3 zero => default;
    public static SimVector3 one => new(1, 1, 1);
    public static SimVector3 up => new(0, 1, 0);
    public static SimVector3 down => new(0, -1, 0);
    public static SimVector3 left => new(-1, 0, 0);
    public static SimVector3 right => new(1, 0, 0);
    public static SimVector3 forward => new(0, 0, 1);
    public static SimVector3 back => new(0, 0, -1);
    public static SimVector3 positiveInfinity => positiveInfinityVector;
    public static SimVector3 negativeInfinity => negativeInfinityVector;

    /// <summary>
    /// The squares overflow a float for components above about 1.8e19. The length is then infinity,
    /// and normalized returns zero for finite components.
    /// </summary>
    [JsonIgnore] public readonly float magnitude => MathF.Sqrt(x * x + y * y + z * z);

    [JsonIgnore] public readonly float sqrMagnitude => x * x + y * y + z * z;

    /// <summary>The vector scaled to length 1; zero if it is too short.</summary>
    [JsonIgnore]
    public readonly SimVector3 normalized
    {
        get
        {
            var length = magnitude;
            // (3, 0, 4) has length 5 and becomes (0.6, 0, 0.8), while (0.000005, 0, 0) becomes
            // zero. Code that divides by the length of the result must allow for zero.
            return length > kEpsilon ? this / length : default;
        }
    }

    public float this[int index]
    {
        readonly get => index switch
        {
            0 => x,
            1 => y,
            2 => z,
            _ => throw new IndexOutOfRangeException("Invalid Vector3 index!"),
        };
        set
        {
            switch (index)
            {
                case 0:
                    x = value;
                    break;
                case 1:
                    y = value;
                    break;
                case 2:
                    z = value;
                    break;
                default:
                    throw new IndexOutOfRangeException("Invalid Vector3 index!");
            }
        }
    }

    public void Set(float newX, float newY, float newZ)
    {
        x = newX;
        y = newY;
        z = newZ;
    }

    public void Scale(SimVector3 scale) => this = Scale(this, scale);

    public void Normalize() => this = normalized;

    /// <summary>
    /// Computed as an offset from a, so t = 0 returns a exactly, while t = 1 can miss b by a
    /// rounding error.
    /// </summary>
    public static SimVector3 Lerp(SimVector3 a, SimVector3 b, float t) => a + (b - a) * SimMathf.Clamp01(t);

    public static SimVector3 LerpUnclamped(SimVector3 a, SimVector3 b, float t) => a + (b - a) * t;

    public static SimVector3 MoveTowards(SimVector3 current, SimVector3 target, float maxDistanceDelta)
    {
        var difference = target - current;
        var distance = difference.magnitude;
        // Returning the target itself makes the arrival exact, so a later comparison with it
        // succeeds. From zero to (10, 0, 0), a step of 3 gives (3, 0, 0) and a step of 12 gives
        // the target. The check for distance 0 prevents 0 / 0 when the step is negative; such a
        // step otherwise moves away from the target.
        return maxDistanceDelta >= distance || distance == 0
            ? target
            : current + difference / distance * maxDistanceDelta;
    }

    /// <summary>
    /// Sets no speed limit: with an infinite maximum, ClampMagnitude leaves the offset as it is.
    /// </summary>
    public static SimVector3 SmoothDamp(
        SimVector3 current, SimVector3 target, ref SimVector3 currentVelocity, float secondsToTarget) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, SimMathf.Infinity, SimTime.deltaTime);

    public static SimVector3 SmoothDamp(
        SimVector3 current, SimVector3 target, ref SimVector3 currentVelocity, float secondsToTarget, float maxSpeed) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, maxSpeed, SimTime.deltaTime);

    /// <summary>
    /// Moves a position a little closer to the target. It slows down near the target and doesn't overshoot it.
    /// </summary>
    public static SimVector3 SmoothDamp(
        SimVector3 current, SimVector3 target, ref SimVector3 currentVelocity, float secondsToTarget, float maxSpeed,
        float deltaTime)
    {
        // Keeps the division below from dividing by zero, so a time of 0 or less means a very
        // quick approach.
        secondsToTarget = SimMathf.Max(0.0001f, secondsToTarget);
        var approachRate = 2 / secondsToTarget;
        var damping = SimMathf.GetDampingFactor(approachRate * deltaTime);
        // Points from the target to the current position. Shortening it limits the speed, because
        // a distant target is treated as one only maxSpeed * secondsToTarget away.
        var change = ClampMagnitude(current - target, maxSpeed * secondsToTarget);
        // Needs the velocity from before this frame, so it has to come before the assignment
        // below. With current 10 and target 0 on one axis, no velocity, 1 second and a frame of
        // 0.1, the rate is 2, the change 10 and the displacement 2.
        var displacement = (currentVelocity + approachRate * change) * deltaTime;

        // The caller must pass this value in again next frame and keep one for each moving thing.
        // In the example it becomes -4 times the damping.
        currentVelocity = (currentVelocity - approachRate * displacement) * damping;
        // Current minus change is the target, or the nearer substitute if the change was
        // shortened. The example gives 12 times the damping.
        var output = current - change + (change + displacement) * damping;
        // The product is positive when the output lies beyond the target as seen from the start:
        // from 0 to 10 with output 10.5 it is 10 * 0.5 = 5. The velocity is cleared too, or it
        // would carry the position past the target in the next frame.
        if (Dot(target - current, output - target) > 0)
        {
            output = target;
            currentVelocity = zero;
        }
        return output;
    }

    public static SimVector3 Scale(SimVector3 a, SimVector3 b) => new(a.x * b.x, a.y * b.y, a.z * b.z);

    /// <summary>
    /// Perpendicular to both arguments, and zero if they are parallel. Swapping them flips the
    /// sign: right with up gives forward, up with right gives back. LookRotation depends on this
    /// order.
    /// </summary>
    public static SimVector3 Cross(SimVector3 lhs, SimVector3 rhs) => new(
        lhs.y * rhs.z - lhs.z * rhs.y, lhs.z * rhs.x - lhs.x * rhs.z, lhs.x * rhs.y - lhs.y * rhs.x);

    public static float Dot(SimVector3 lhs, SimVector3 rhs) => lhs.x * rhs.x + lhs.y * rhs.y + lhs.z * rhs.z;

    /// <summary>
    /// The normal must have length 1, because its length enters the result squared.
    /// </summary>
    public static SimVector3 Reflect(SimVector3 inDirection, SimVector3 inNormal) =>
        inDirection - 2 * Dot(inDirection, inNormal) * inNormal;

    public static SimVector3 Normalize(SimVector3 value) => value.normalized;

    public static float Magnitude(SimVector3 vector) => vector.magnitude;

    public static float SqrMagnitude(SimVector3 vector) => vector.sqrMagnitude;

    public static float Distance(SimVector3 a, SimVector3 b) => (a - b).magnitude;

    public static SimVector3 ClampMagnitude(SimVector3 vector, float maxLength) =>
        vector.sqrMagnitude > maxLength * maxLength ? vector.normalized * maxLength : vector;

    public static SimVector3 Project(SimVector3 vector, SimVector3 onNormal)
    {
        var squaredLength = onNormal.sqrMagnitude;
        // Dividing by the squared length lets onNormal have any length: (3, 4, 0) onto (2, 0, 0)
        // is (2, 0, 0) * 6 / 4 = (3, 0, 0). A normal of almost no length gives zero instead of 0 /
        // 0.
        return squaredLength < SimMathf.Epsilon ? default : onNormal * Dot(vector, onNormal) / squaredLength;
    }

    /// <summary>
    /// Removes the part along the normal: (3, 4, 0) with the normal (0, 1, 0) leaves (3, 0, 0). A
    /// zero normal leaves the vector unchanged.
    /// </summary>
    public static SimVector3 ProjectOnPlane(SimVector3 vector, SimVector3 planeNormal) =>
        vector - Project(vector, planeNormal);

    /// <summary>The angle between two directions, in degrees.</summary>
    public static float Angle(SimVector3 from, SimVector3 to) =>
        AngleAlreadyNormalized(from.normalized, to.normalized);

    /// <summary>
    /// Both arguments must have length 1. Rounding can still put their product just above 1, where
    /// the arccosine is NaN, hence the clamp. A zero vector gives the product 0 and so 90 degrees.
    /// </summary>
    public static float AngleAlreadyNormalized(SimVector3 from, SimVector3 to) =>
        SimMathf.Acos(SimMathf.Clamp(Dot(from, to), -1, 1)) * SimMathf.Rad2Deg;

    /// <summary>
    /// The axis decides only the sign; the angle is the full one between the vectors, not one
    /// measured around the axis. From forward to right about up, the cross product is up, so the
    /// result is 90; about down it is -90.
    /// </summary>
    public static float SignedAngle(SimVector3 from, SimVector3 to, SimVector3 axis)
    {
        from = from.normalized;
        to = to.normalized;
        return AngleAlreadyNormalized(from, to) * SimMathf.Sign(Dot(axis, Cross(from, to)));
    }

    /// <summary>
    /// Taken per component, so with Max it gives the opposite corners of the box around two points.
    /// </summary>
    public static SimVector3 Min(SimVector3 lhs, SimVector3 rhs) =>
        new(SimMathf.Min(lhs.x, rhs.x), SimMathf.Min(lhs.y, rhs.y), SimMathf.Min(lhs.z, rhs.z));

    public static SimVector3 Max(SimVector3 lhs, SimVector3 rhs) =>
        new(SimMathf.Max(lhs.x, rhs.x), SimMathf.Max(lhs.y, rhs.y), SimMathf.Max(lhs.z, rhs.z));

    public static SimVector3 operator +(SimVector3 a, SimVector3 b) => new(a.x + b.x, a.y + b.y, a.z + b.z);
    public static SimVector3 operator -(SimVector3 a, SimVector3 b) => new(a.x - b.x, a.y - b.y, a.z - b.z);
    public static SimVector3 operator -(SimVector3 a) => new(-a.x, -a.y, -a.z);
    public static SimVector3 operator *(SimVector3 a, float d) => new(a.x * d, a.y * d, a.z * d);
    public static SimVector3 operator *(float d, SimVector3 a) => new(a.x * d, a.y * d, a.z * d);
    public static SimVector3 operator /(SimVector3 a, float d) => new(a.x / d, a.y / d, a.z / d);

    /// <summary>Equal within a hundredth of a millimetre; <see cref="Equals(SimVector3)"/> is exact.</summary>
    public static bool operator ==(SimVector3 lhs, SimVector3 rhs) => (lhs - rhs).sqrMagnitude < 9.9999994e-11f;

    /// <summary>
    /// As the negation of ==, it is true for a vector with a NaN component, even compared with
    /// itself.
    /// </summary>
    public static bool operator !=(SimVector3 lhs, SimVector3 rhs) => !(lhs == rhs);

    public static implicit operator System.Numerics.Vector3(SimVector3 v) => new(v.x, v.y, v.z);
    public static implicit operator SimVector3(System.Numerics.Vector3 v) => new(v.X, v.Y, v.Z);

    public readonly bool Equals(SimVector3 other) => x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z);

    public override readonly bool Equals(object? other) => other is SimVector3 vector && Equals(vector);

    /// <summary>
    /// Uses the exact components, as Equals does. Vectors that are merely == can hash differently,
    /// so a dictionary may not find a key that was computed in another way.
    /// </summary>
    public override readonly int GetHashCode() => x.GetHashCode() ^ (y.GetHashCode() << 2) ^ (z.GetHashCode() >> 2);

    public override readonly string ToString() => ToString("F1");

    /// <summary>
    /// The default format F1 shows one decimal, so different vectors can print alike.
    /// </summary>
    public readonly string ToString(string format) =>
        $"({x.ToString(format)}, {y.ToString(format)}, {z.ToString(format)})";
}
