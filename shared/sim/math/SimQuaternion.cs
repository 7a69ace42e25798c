/*
 * Represents rotations as quaternions and converts them to and from Euler angles, an angle with an
 * axis, and a view direction with an up vector. AngleAxis and LookRotation build rotations, the
 * product operators chain them or apply them to a SimVector3, and RotateTowards goes from one to
 * another through Angle and Lerp. The formulas for angles and for turning points presume length 1,
 * so a quaternion whose components were set by hand needs Normalize first. The == operator has a
 * tolerance, whereas Equals and the hash code work on the exact components.
 */
using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>A rotation; w is the scalar part, angles are in degrees.</summary>
public struct SimQuaternion(float x, float y, float z, float w) : IEquatable<SimQuaternion>
{
    public const float kEpsilon = 1e-6f;
    private const float radToDeg = 57.29578f;
    private const float degToRad = 0.017453292f;

    /// <summary>
    /// These initializers run only through a constructor with arguments. A default value has w = 0
    /// and so length 0, which is not a rotation; start from identity instead.
    /// </summary>
    public float x = x, y = y, z = z, w = w;

    public static readonly SimQuaternion identityQuaternion = new(0, 0, 0, 1);

    public SimQuaternion(SimVector3 v, float w) : this(v.x, v.y, v.z, w)
    {
    }

    public static SimQuaternion identity => new(0, 0, 0, 1);

    /// <summary>
    /// Derived from the components, so it is kept out of the JSON.
    /// </summary>
    [JsonIgnore] public readonly float Length => MathF.Sqrt(x * x + y * y + z * z + w * w);

    public float this[int index]
    {
        readonly get => index switch
        {
            0 => x,
            1 => y,
            2 => z,
            3 => w,
            _ => throw new IndexOutOfRangeException("Invalid Quaternion index!"),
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
                    throw new IndexOutOfRangeException("Invalid Quaternion index!");
            }
        }
    }

    /// <summary>The rotation as angles in degrees, each from 0 to 360, applied in the order z, x, y.</summary>
    [JsonIgnore]
    public readonly SimVector3 eulerAngles
    {
        get
        {
            // For a unit quaternion this is half the sine of the x angle, so 0.5 means 90 degrees
            // straight up or down. Comparing with the squared length keeps the two pole checks
            // independent of scale.
            var test = x * w - y * z;
            var squaredLength = x * x + y * y + z * z + w * w;
            SimVector3 angles;
            if (test > 0.4995f * squaredLength)
            {
                // Near the pole, from about 87.4 degrees on, turns about y and z have the same
                // effect and can't be told apart. The whole turn goes to y, and z becomes 0.
                angles = new(90, 2 * SimMathf.Atan2(y, x) * radToDeg, 0);
            }
            else if (test < -0.4995f * squaredLength)
            {
                angles = new(-90, -2 * SimMathf.Atan2(y, x) * radToDeg, 0);
            }
            else
            {
                // Doubles keep rounding errors small where the terms nearly cancel. These formulas
                // hold for length 1.
                double preciseX = x, preciseY = y, preciseZ = z, preciseW = w;
                angles = new(
                    (float)(Math.Asin(2 * (preciseX * preciseW - preciseY * preciseZ)) * radToDeg),
                    (float)(Math.Atan2(2 * preciseW * preciseY + 2 * preciseZ * preciseX,
                        1 - 2 * (preciseX * preciseX + preciseY * preciseY)) * radToDeg),
                    (float)(Math.Atan2(2 * preciseW * preciseZ + 2 * preciseX * preciseY,
                        1 - 2 * (preciseZ * preciseZ + preciseX * preciseX)) * radToDeg));
            }
            // The branches yield negative angles too: -90 at the lower pole becomes 270.
            return new(WrapDegrees(angles.x), WrapDegrees(angles.y), WrapDegrees(angles.z));

            static float WrapDegrees(float angle)
            {
                while (angle > 360) angle -= 360;
                while (angle < 0) angle += 360;
                return angle;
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

    public void Normalize() => this = Normalize(this);

    public void SetLookRotation(SimVector3 view) => this = LookRotation(view);

    public void SetLookRotation(SimVector3 view, SimVector3 up) => this = LookRotation(view, up);

    public readonly void ToAngleAxis(out float angle, out SimVector3 axis)
    {
        // Rounding can push w slightly past 1, where the arccosine is NaN. Only that case is
        // normalized; a shorter quaternion is used as it is.
        var normalizedRotation = SimMathf.Abs(w) > 1 ? Normalize(this) : this;
        angle = 2 * SimMathf.Acos(normalizedRotation.w) * radToDeg;
        // The vector part is the axis times the sine of half the angle, so dividing by that sine
        // restores the axis. (0, 0.7071, 0, 0.7071) gives 90 degrees about (0, 1, 0). Near 0
        // degrees the sine vanishes and no axis can be derived, so an arbitrary one is returned.
        var sine = MathF.Sqrt(1 - normalizedRotation.w * normalizedRotation.w);
        axis = sine > 0.0001f
            ? new SimVector3(normalizedRotation.x, normalizedRotation.y, normalizedRotation.z) / sine
            : SimVector3.right;
    }

    /// <summary>
    /// For unit quaternions this is the cosine of half the angle between them, up to the sign;
    /// Angle and == build on that.
    /// </summary>
    public static float Dot(SimQuaternion a, SimQuaternion b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

    public static float Angle(SimQuaternion a, SimQuaternion b)
    {
        var dot = Dot(a, b);
        // The absolute value makes q and -q, which are the same rotation, 0 degrees apart. Min
        // guards the arccosine against a product just above 1. Differences below about 0.16
        // degrees count as 0, which makes RotateTowards jump to its target.
        return dot > 0.999999f ? 0 : 2 * SimMathf.Acos(SimMathf.Min(SimMathf.Abs(dot), 1)) * radToDeg;
    }

    public static SimQuaternion AngleAxis(float angle, SimVector3 axis)
    {
        // Without an axis there is nothing to turn about, so the angle is ignored.
        if (axis.sqrMagnitude == 0) return identity;
        var halfAngle = angle * degToRad * 0.5f;
        return Normalize(new(axis.normalized * SimMathf.Sin(halfAngle), SimMathf.Cos(halfAngle)));
    }

    public static SimQuaternion Normalize(SimQuaternion q)
    {
        // The length must not be 0: the scale would be infinite, and 0 times infinity is NaN.
        var scale = 1 / q.Length;
        return new(q.x * scale, q.y * scale, q.z * scale, q.w * scale);
    }

    public static void Normalize(SimQuaternion q, out SimQuaternion result) => result = Normalize(q);

    public static SimQuaternion LookRotation(SimVector3 forward) => LookRotation(forward, SimVector3.up);

    /// <summary>
    /// Builds the three axes of the turned frame and reads the quaternion from the matrix whose
    /// columns they are. Forward must not be zero or parallel to upwards, because the cross product
    /// then yields no right axis.
    /// </summary>
    public static SimQuaternion LookRotation(SimVector3 forward, SimVector3 upwards)
    {
        forward = forward.normalized;
        var right = SimVector3.Cross(upwards, forward).normalized;
        // Upwards need not be perpendicular to forward. This second product gives an up that is,
        // and it has length 1 because its two factors are perpendicular unit vectors.
        var up = SimVector3.Cross(forward, right);

        var trace = right.x + up.y + forward.z;
        // The trace is 4w² - 1, so s is 2w and above 1 here, which makes it a good divisor.
        // Forward (1, 0, 0) gives right (0, 0, -1), trace 1 and the result (0, 0.7071, 0, 0.7071),
        // a quarter turn about y.
        if (trace > 0)
        {
            var s = MathF.Sqrt(trace + 1);
            var k = 0.5f / s;
            return new((up.z - forward.y) * k, (forward.x - right.z) * k, (right.y - up.x) * k, s * 0.5f);
        }
        // With w small or 0, dividing by it would magnify errors, so the largest diagonal element
        // picks the component to divide by. Forward (0, 0, -1) has trace -1 and takes the y case:
        // s is 2, and the result is (0, 1, 0, 0).
        if (right.x >= up.y && right.x >= forward.z)
        {
            var s = MathF.Sqrt(1 + right.x - up.y - forward.z);
            var k = 0.5f / s;
            return new(s * 0.5f, (right.y + up.x) * k, (right.z + forward.x) * k, (up.z - forward.y) * k);
        }
        if (up.y > forward.z)
        {
            var s = MathF.Sqrt(1 + up.y - right.x - forward.z);
            var k = 0.5f / s;
            return new((up.x + right.y) * k, s * 0.5f, (forward.y + up.z) * k, (forward.x - right.z) * k);
        }
        else
        {
            var s = MathF.Sqrt(1 + forward.z - right.x - up.y);
            var k = 0.5f / s;
            return new((forward.x + right.z) * k, (forward.y + up.z) * k, s * 0.5f, (right.y - up.x) * k);
        }
    }

    /// <summary>
    /// Interpolates linearly. t may lie outside the range from 0 to 1. If the
    /// quaternions have opposite signs, the rotation takes the longer way.
    /// </summary>
    public static SimQuaternion Lerp(SimQuaternion a, SimQuaternion b, float t)
    {
        var weightOfA = 1 - t;
        // The weighted sum is shorter than 1 between two different rotations, hence Normalize.
        // Opposite quaternions cancel to zero at t = 0.5 and have no valid result.
        return Normalize(new(a.x * weightOfA + b.x * t, a.y * weightOfA + b.y * t, a.z * weightOfA + b.z * t,
            a.w * weightOfA + b.w * t));
    }

    public static SimQuaternion RotateTowards(SimQuaternion from, SimQuaternion to, float maxDegreesDelta)
    {
        var angle = Angle(from, to);
        // The check for 0 avoids dividing by zero, and Min keeps the step from passing the target.
        // Because Lerp isn't uniform in angle, the step is approximate: 30 of 90 degrees turns by
        // about 29.3.
        return angle == 0 ? to : Lerp(from, to, SimMathf.Min(1, maxDegreesDelta / angle));
    }

    /// <summary>
    /// The cross product carries the sine of the angle and w carries 1 plus its cosine, both times
    /// the two lengths. Their ratio is the tangent of half the angle, so no trigonometry is needed.
    /// From +x to +y gives (0, 0, 1, 1).
    /// </summary>
    public static SimQuaternion FromToRotation(SimVector3 from, SimVector3 to) => new(
        SimVector3.Cross(from, to),
        SimVector3.Dot(from, to) + MathF.Sqrt(from.magnitude * from.magnitude * to.magnitude * to.magnitude));

    /// <summary>
    /// The order matters: the product turns a point by rhs first and then by lhs.
    /// </summary>
    public static SimQuaternion operator *(SimQuaternion lhs, SimQuaternion rhs) => new(
        lhs.w * rhs.x + lhs.x * rhs.w + lhs.y * rhs.z - lhs.z * rhs.y,
        lhs.w * rhs.y + lhs.y * rhs.w + lhs.z * rhs.x - lhs.x * rhs.z,
        lhs.w * rhs.z + lhs.z * rhs.w + lhs.x * rhs.y - lhs.y * rhs.x,
        lhs.w * rhs.w - lhs.x * rhs.x - lhs.y * rhs.y - lhs.z * rhs.z);

    /// <summary>
    /// Multiplies the point by the rotation matrix written out from the components. A quarter turn
    /// about y, (0, 0.7071, 0, 0.7071), takes (0, 0, 1) to (1, 0, 0).
    /// </summary>
    public static SimVector3 operator *(SimQuaternion rotation, SimVector3 point)
    {
        var x = rotation.x;
        var y = rotation.y;
        var z = rotation.z;
        var w = rotation.w;
        var twiceX = x * 2;
        var twiceY = y * 2;
        var twiceZ = z * 2;
        return new(
            (1 - (y * twiceY + z * twiceZ)) * point.x + (x * twiceY - w * twiceZ) * point.y
            + (x * twiceZ + w * twiceY) * point.z,
            (x * twiceY + w * twiceZ) * point.x + (1 - (x * twiceX + z * twiceZ)) * point.y
            + (y * twiceZ - w * twiceX) * point.z,
            (x * twiceZ - w * twiceY) * point.x + (y * twiceZ + w * twiceX) * point.y
            + (1 - (x * twiceX + y * twiceY)) * point.z);
    }

    /// <summary>
    /// Whether the quaternions are nearly equal. A quaternion and its
    /// negative are different, although they are the same rotation.
    /// </summary>
    public static bool operator ==(SimQuaternion lhs, SimQuaternion rhs) => Dot(lhs, rhs) > 0.999999f;

    public static bool operator !=(SimQuaternion lhs, SimQuaternion rhs) => !(lhs == rhs);

    public static implicit operator System.Numerics.Quaternion(SimQuaternion q) => new(q.x, q.y, q.z, q.w);
    public static implicit operator SimQuaternion(System.Numerics.Quaternion q) => new(q.X, q.Y, q.Z, q.W);

    /// <summary>
    /// Exact, unlike ==, and NaN equals NaN here. Hash-based collections need this, because nearly
    /// equal values can have different hash codes.
    /// </summary>
    public readonly bool Equals(SimQuaternion other) =>
        x.Equals(other.x) && y.Equals(other.y) && z.Equals(other.z) && w.Equals(other.w);

    public override readonly bool Equals(object? other) => other is SimQuaternion quaternion && Equals(quaternion);

    public override readonly int GetHashCode() =>
        x.GetHashCode() ^ (y.GetHashCode() << 2) ^ (z.GetHashCode() >> 2) ^ (w.GetHashCode() >> 1);

    public override readonly string ToString() => ToString("F1");

    /// <summary>
    /// Uses the number format of the current culture, so the decimal separator can vary.
    /// </summary>
    public readonly string ToString(string format) =>
        $"({x.ToString(format)}, {y.ToString(format)}, {z.ToString(format)}, {w.ToString(format)})";
}
