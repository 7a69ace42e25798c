/*
 * Provides the arithmetic, lengths, angles and interpolation of two-dimensional vectors.
 * MoveTowards, SmoothDamp and Angle convert their arguments to SimVector3 with z = 0, let that
 * type do the work and convert the result back. The shorter SmoothDamp overloads take the frame
 * time from SimTime, which must be set beforehand. As in SimVector3, == allows a small distance,
 * whereas Equals and the hash code are exact.
 */
using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>A vector in a plane, with the operations of <see cref="SimVector3"/>.</summary>
public struct SimVector2(float x, float y) : IEquatable<SimVector2>
{
    /// <summary>
    /// The length up to which normalized treats a vector as having no direction. Its square is
    /// about the limit used by ==.
    /// </summary>
    public const float kEpsilon = 1e-5f;

    public float x = x, y = y;

    public static readonly SimVector2 zeroVector = new(0, 0);
    public static readonly SimVector2 oneVector = new(1, 1);
    public static readonly SimVector2 upVector = new(0, 1);
    public static readonly SimVector2 downVector = new(0, -1);
    public static readonly SimVector2 leftVector = new(-1, 0);
    public static readonly SimVector2 rightVector = new(1, 0);
    /// <summary>
    /// Test for this value with Equals: == subtracts, and infinity minus infinity is NaN, so it
    /// returns false even for two identical infinite vectors.
    /// </summary>
    public static readonly SimVector2 positiveInfinityVector = new(float.PositiveInfinity, float.PositiveInfinity);
    public static readonly SimVector2 negativeInfinityVector = new(float.NegativeInfinity, float.NegativeInfinity);

    public static SimVector2 zero => default;
    public static SimVector2 one => new(1, 1);
    public static SimVector2 up => new(0, 1);
    public static SimVector2 down => new(0, -1);
    public static SimVector2 left => new(-1, 0);
    public static SimVector2 right => new(1, 0);
    public static SimVector2 positiveInfinity => positiveInfinityVector;
    public static SimVector2 negativeInfinity => negativeInfinityVector;

    [JsonIgnore] public readonly float magnitude => MathF.Sqrt(x * x + y * y);

    /// <summary>
    /// Saves the square root where only a comparison is needed, as in ClampMagnitude, which squares
    /// its limit instead.
    /// </summary>
    [JsonIgnore] public readonly float sqrMagnitude => x * x + y * y;

    /// <summary>
    /// The result is itself a SimVector2 with this property, so without the attribute a JSON
    /// serializer would nest deeper and deeper until it hit its depth limit.
    /// </summary>
    [JsonIgnore]
    public readonly SimVector2 normalized
    {
        get
        {
            var length = magnitude;
            // A vector of nearly no length becomes zero, which avoids 0 / 0 and a direction made
            // of rounding errors.
            return length > kEpsilon ? this / length : default;
        }
    }

    public float this[int index]
    {
        readonly get => index switch
        {
            0 => x,
            1 => y,
            _ => throw new IndexOutOfRangeException("Invalid Vector2 index!"),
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
                default:
                    throw new IndexOutOfRangeException("Invalid Vector2 index!");
            }
        }
    }

    public void Set(float newX, float newY)
    {
        x = newX;
        y = newY;
    }

    public void Scale(SimVector2 scale) => this = Scale(this, scale);

    public void Normalize() => this = normalized;

    public readonly float SqrMagnitude() => sqrMagnitude;

    /// <summary>
    /// With t limited to the range from 0 to 1 the result stays between a and b. For a = (0, 0), b
    /// = (10, 0) and t = 1.5 it is b, where LerpUnclamped gives (15, 0).
    /// </summary>
    public static SimVector2 Lerp(SimVector2 a, SimVector2 b, float t) => a + (b - a) * SimMathf.Clamp01(t);

    public static SimVector2 LerpUnclamped(SimVector2 a, SimVector2 b, float t) => a + (b - a) * t;

    public static SimVector2 MoveTowards(SimVector2 current, SimVector2 target, float maxDistanceDelta) =>
        SimVector3.MoveTowards(current, target, maxDistanceDelta);

    public static SimVector2 SmoothDamp(
        SimVector2 current, SimVector2 target, ref SimVector2 currentVelocity, float secondsToTarget) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, SimMathf.Infinity, SimTime.deltaTime);

    public static SimVector2 SmoothDamp(
        SimVector2 current, SimVector2 target, ref SimVector2 currentVelocity, float secondsToTarget, float maxSpeed) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, maxSpeed, SimTime.deltaTime);

    public static SimVector2 SmoothDamp(
        SimVector2 current, SimVector2 target, ref SimVector2 currentVelocity, float secondsToTarget, float maxSpeed,
        float deltaTime)
    {
        // A ref argument can't go through a conversion, so the velocity travels in a local copy.
        // It has to be written back below, or the next call would start from the old velocity.
        SimVector3 velocity = currentVelocity;
        var output = SimVector3.SmoothDamp(current, target, ref velocity, secondsToTarget, maxSpeed, deltaTime);
        currentVelocity = velocity;
        return output;
    }

    public static SimVector2 Scale(SimVector2 a, SimVector2 b) => new(a.x * b.x, a.y * b.y);

    public static float Dot(SimVector2 lhs, SimVector2 rhs) => lhs.x * rhs.x + lhs.y * rhs.y;

    /// <summary>
    /// A quarter turn counterclockwise with +y up: (1, 0) becomes (0, 1). The length is kept.
    /// </summary>
    public static SimVector2 Perpendicular(SimVector2 inDirection) => new(-inDirection.y, inDirection.x);

    /// <summary>
    /// Reverses the part of the direction that lies along the normal, which must have length 1. (1,
    /// -1) on the normal (0, 1) has the product -1 and becomes (1, 1).
    /// </summary>
    public static SimVector2 Reflect(SimVector2 inDirection, SimVector2 inNormal) =>
        inDirection - 2 * Dot(inDirection, inNormal) * inNormal;

    public static SimVector2 Normalize(SimVector2 value) => value.normalized;

    public static float SqrMagnitude(SimVector2 vector) => vector.sqrMagnitude;

    public static float Distance(SimVector2 a, SimVector2 b) => (a - b).magnitude;

    /// <summary>
    /// Compares squares to spare the root for vectors within the limit. (3, 4) with limit 2 has 25
    /// &gt; 4 and becomes (1.2, 1.6). The limit must not be negative, because squaring drops its
    /// sign and the result would point backwards.
    /// </summary>
    public static SimVector2 ClampMagnitude(SimVector2 vector, float maxLength) =>
        vector.sqrMagnitude > maxLength * maxLength ? vector.normalized * maxLength : vector;

    public static float Angle(SimVector2 from, SimVector2 to) => SimVector3.Angle(from, to);

    /// <summary>
    /// The sign comes from the z component of the cross product, so counterclockwise is positive:
    /// from (1, 0) to (0, 1) is 90, and the reverse is -90.
    /// </summary>
    public static float SignedAngle(SimVector2 from, SimVector2 to)
    {
        // AngleAlreadyNormalized takes the arccosine of the dot product, which is the cosine of
        // the angle only for vectors of length 1.
        from = from.normalized;
        to = to.normalized;
        return SimVector3.AngleAlreadyNormalized(from, to) * SimMathf.Sign(from.x * to.y - from.y * to.x);
    }

    /// <summary>
    /// Works on each component by itself, so the result can differ from both arguments: (1, 5) and
    /// (3, 2) give (1, 2), the lower corner of the box around them.
    /// </summary>
    public static SimVector2 Min(SimVector2 lhs, SimVector2 rhs) =>
        new(SimMathf.Min(lhs.x, rhs.x), SimMathf.Min(lhs.y, rhs.y));

    public static SimVector2 Max(SimVector2 lhs, SimVector2 rhs) =>
        new(SimMathf.Max(lhs.x, rhs.x), SimMathf.Max(lhs.y, rhs.y));

    public static SimVector2 operator +(SimVector2 a, SimVector2 b) => new(a.x + b.x, a.y + b.y);
    public static SimVector2 operator -(SimVector2 a, SimVector2 b) => new(a.x - b.x, a.y - b.y);
    /// <summary>
    /// Component by component, like Scale, and not a dot product. SimVector3 has no such operator
    /// for two vectors.
    /// </summary>
    public static SimVector2 operator *(SimVector2 a, SimVector2 b) => new(a.x * b.x, a.y * b.y);
    public static SimVector2 operator /(SimVector2 a, SimVector2 b) => new(a.x / b.x, a.y / b.y);
    public static SimVector2 operator -(SimVector2 a) => new(-a.x, -a.y);
    public static SimVector2 operator *(SimVector2 a, float d) => new(a.x * d, a.y * d);
    public static SimVector2 operator *(float d, SimVector2 a) => new(a.x * d, a.y * d);
    /// <summary>
    /// Dividing by 0 doesn't throw; it yields infinity, or NaN for a component that is 0.
    /// </summary>
    public static SimVector2 operator /(SimVector2 a, float d) => new(a.x / d, a.y / d);
    /// <summary>
    /// True for points less than about 0.00001 apart. This isn't transitive: a can equal b and b
    /// equal c while a and c differ.
    /// </summary>
    public static bool operator ==(SimVector2 lhs, SimVector2 rhs) => (lhs - rhs).sqrMagnitude < 9.9999994e-11f;
    public static bool operator !=(SimVector2 lhs, SimVector2 rhs) => !(lhs == rhs);

    /// <summary>
    /// Drops z without a cast, so a SimVector3 passed to a SimVector2 parameter loses its depth
    /// unnoticed.
    /// </summary>
    public static implicit operator SimVector2(SimVector3 v) => new(v.x, v.y);
    public static implicit operator SimVector3(SimVector2 v) => new(v.x, v.y, 0);
    public static implicit operator System.Numerics.Vector2(SimVector2 v) => new(v.x, v.y);
    public static implicit operator SimVector2(System.Numerics.Vector2 v) => new(v.X, v.Y);

    /// <summary>
    /// Compares exactly and treats NaN as equal to NaN, so it can disagree with == in both
    /// directions.
    /// </summary>
    public readonly bool Equals(SimVector2 other) => x.Equals(other.x) && y.Equals(other.y);

    public override readonly bool Equals(object? other) => other is SimVector2 vector && Equals(vector);

    /// <summary>
    /// Built from the exact components to match Equals. The shift makes (1, 2) and (2, 1) hash
    /// differently.
    /// </summary>
    public override readonly int GetHashCode() => x.GetHashCode() ^ (y.GetHashCode() << 2);

    public override readonly string ToString() => ToString("F1");

    public readonly string ToString(string format) => $"({x.ToString(format)}, {y.ToString(format)})";
}
