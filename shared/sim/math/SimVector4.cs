/*
 * Does float arithmetic on four components as a value type, so assigning or passing a vector
 * copies it. Lengths rest on Dot: sqrMagnitude is the vector's dot product with itself, magnitude
 * is its root, and normalized, Distance and MoveTowards build on that. The static methods and
 * operators return new values, while the instance methods Set, Scale and Normalize and the
 * indexer's setter change the vector in place. Equality comes in two kinds: == accepts a tiny
 * distance, Equals compares the components exactly.
 */
using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>A vector of four numbers, with the operations of <see cref="SimVector3"/>.</summary>
public struct SimVector4(float x, float y, float z, float w) : IEquatable<SimVector4>
{
    /// <summary>
    /// The length at or below which normalized returns zero instead of dividing.
    /// </summary>
    public const float kEpsilon = 1e-5f;

    public float x = x, y = y, z = z, w = w;

    public static readonly SimVector4 zeroVector = new(0, 0, 0, 0);
    public static readonly SimVector4 oneVector = new(1, 1, 1, 1);
    public static readonly SimVector4 positiveInfinityVector =
        new(float.PositiveInfinity, float.PositiveInfinity, float.PositiveInfinity, float.PositiveInfinity);
    public static readonly SimVector4 negativeInfinityVector =
        new(float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity);

    public SimVector4(float x, float y, float z) : this(x, y, z, 0)
    {
    }

    public SimVector4(float x, float y) : this(x, y, 0, 0)
    {
    }

    public static SimVector4 zero => default;
    public static SimVector4 one => oneVector;
    public static SimVector4 positiveInfinity => positiveInfinityVector;
    public static SimVector4 negativeInfinity => negativeInfinityVector;

    [JsonIgnore] public readonly float magnitude => MathF.Sqrt(sqrMagnitude);

    [JsonIgnore] public readonly float sqrMagnitude => Dot(this, this);

    /// <summary>
    /// Ignored in JSON because it is derived, and because it returns the same type: a serializer
    /// would descend into the normalized of each normalized vector.
    /// </summary>
    [JsonIgnore]
    public readonly SimVector4 normalized
    {
        get
        {
            var length = magnitude;
            // Dividing by a length near 0 would blow up rounding errors or give NaN, so such
            // vectors become zero. Callers can't rely on a result of length 1.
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
            3 => w,
            _ => throw new IndexOutOfRangeException("Invalid Vector4 index!"),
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
                case 3:
                    w = value;
                    break;
                default:
                    throw new IndexOutOfRangeException("Invalid Vector4 index!");
            }
        }
    }

    public void Set(float newX, float newY, float newZ, float newW)
    {
        x = newX;
        y = newY;
        z = newZ;
        w = newW;
    }

    /// <summary>
    /// Assigns to this, so calling it on a readonly field changes a temporary copy and leaves the
    /// field as it was.
    /// </summary>
    public void Scale(SimVector4 scale) => this = Scale(this, scale);

    public void Normalize() => this = normalized;

    public readonly float SqrMagnitude() => sqrMagnitude;

    public static SimVector4 Lerp(SimVector4 a, SimVector4 b, float t) => a + (b - a) * SimMathf.Clamp01(t);

    /// <summary>
    /// A t outside 0 to 1 extrapolates: from 0 to 10 with t = 1.5 gives 15.
    /// </summary>
    public static SimVector4 LerpUnclamped(SimVector4 a, SimVector4 b, float t) => a + (b - a) * t;

    public static SimVector4 MoveTowards(SimVector4 current, SimVector4 target, float maxDistanceDelta)
    {
        var difference = target - current;
        var distance = difference.magnitude;
        // Returning target itself avoids overshoot and rounding error on arrival. The zero test
        // matters when maxDistanceDelta is negative, where 0 / 0 would give NaN. From the origin
        // to (3, 4, 0, 0) with a delta of 2, the distance is 5 and the result (1.2, 1.6, 0, 0).
        return maxDistanceDelta >= distance || distance == 0
            ? target
            : current + difference / distance * maxDistanceDelta;
    }

    public static SimVector4 Scale(SimVector4 a, SimVector4 b) => new(a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w);

    public static float Dot(SimVector4 a, SimVector4 b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

    /// <summary>
    /// b needn't have length 1, because Dot(b, b) divides its squared length out again, but it must
    /// not be zero. For a = (2, 3, 0, 0) and b = (4, 0, 0, 0): b * 8 / 16 = (2, 0, 0, 0).
    /// </summary>
    public static SimVector4 Project(SimVector4 a, SimVector4 b) => b * Dot(a, b) / Dot(b, b);

    public static SimVector4 Normalize(SimVector4 a) => a.normalized;

    public static float Magnitude(SimVector4 a) => a.magnitude;

    public static float SqrMagnitude(SimVector4 a) => a.sqrMagnitude;

    public static float Distance(SimVector4 a, SimVector4 b) => (a - b).magnitude;

    public static SimVector4 Min(SimVector4 lhs, SimVector4 rhs) => new(
        SimMathf.Min(lhs.x, rhs.x), SimMathf.Min(lhs.y, rhs.y), SimMathf.Min(lhs.z, rhs.z), SimMathf.Min(lhs.w, rhs.w));

    public static SimVector4 Max(SimVector4 lhs, SimVector4 rhs) => new(
        SimMathf.Max(lhs.x, rhs.x), SimMathf.Max(lhs.y, rhs.y), SimMathf.Max(lhs.z, rhs.z), SimMathf.Max(lhs.w, rhs.w));

    public static SimVector4 operator +(SimVector4 a, SimVector4 b) => new(a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w);
    public static SimVector4 operator -(SimVector4 a, SimVector4 b) => new(a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w);
    public static SimVector4 operator -(SimVector4 a) => new(-a.x, -a.y, -a.z, -a.w);
    public static SimVector4 operator *(SimVector4 a, float d) => new(a.x * d, a.y * d, a.z * d, a.w * d);
    public static SimVector4 operator *(float d, SimVector4 a) => a * d;
    public static SimVector4 operator /(SimVector4 a, float d) => new(a.x / d, a.y / d, a.z / d, a.w / d);
    /// <summary>
    /// Compares the squared distance, so vectors less than about 0.00001 apart count as equal. This
    /// isn't transitive: a == b and b == c don't imply a == c.
    /// </summary>
    public static bool operator ==(SimVector4 lhs, SimVector4 rhs) => (lhs - rhs).sqrMagnitude < 9.9999994e-11f;
    public static bool operator !=(SimVector4 lhs, SimVector4 rhs) => !(lhs == rhs);

    public static implicit operator SimVector4(SimVector3 v) => new(v.x, v.y, v.z);
    /// <summary>
    /// Drops w without dividing by it. Being implicit, the loss needs no cast, and a round trip
    /// through SimVector3 returns with w = 0.
    /// </summary>
    public static implicit operator SimVector3(SimVector4 v) => new(v.x, v.y, v.z);
    public static implicit operator SimVector4(SimVector2 v) => new(v.x, v.y);
    public static implicit operator SimVector2(SimVector4 v) => new(v.x, v.y);
    public static implicit operator System.Numerics.Vector4(SimVector4 v) => new(v.x, v.y, v.z, v.w);
    public static implicit operator SimVector4(System.Numerics.Vector4 v) => new(v.X, v.Y, v.Z, v.W);

    /// <summary>
    /// Exact, unlike ==: x values 0.000005 apart are equal there but not here. NaN equals NaN here,
    /// which keeps such vectors findable as dictionary keys.
    /// </summary>
    public readonly bool Equals(SimVector4 other) =>
        x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z) && w.Equals(other.w);

    public override readonly bool Equals(object? other) => other is SimVector4 vector && Equals(vector);

    /// <summary>
    /// Goes with Equals, not ==, so nearly equal vectors can hash differently. The shifts make the
    /// order of the components count.
    /// </summary>
    public override readonly int GetHashCode() =>
        x.GetHashCode() ^ (y.GetHashCode() << 2) ^ (z.GetHashCode() >> 2) ^ (w.GetHashCode() >> 1);

    public override readonly string ToString() => ToString("F1");

    /// <summary>
    /// Formats with the current culture, so the decimal separator can be a comma, like the one
    /// between components.
    /// </summary>
    public readonly string ToString(string format) =>
        $"({x.ToString(format)}, {y.ToString(format)}, {z.ToString(format)}, {w.ToString(format)})";
}
