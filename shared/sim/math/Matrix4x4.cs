/*
 * Builds, combines and applies transformations of points and directions. Nearly everything goes
 * through columns: the constructor takes four of them, GetColumn returns them, and the operators,
 * rows, indexers and comparisons are built on it. A vector stands on the right of the matrix, so a
 * translation sits in the last column. The enum at the end is independent of the matrix.
 */
namespace VLTShared;

/// <summary>
/// A 4x4 transformation matrix. Indices give the row first, then the column; the values are stored column by column.
/// </summary>
public struct Matrix4x4 : IEquatable<Matrix4x4>
{
    public float m00, m10, m20, m30, m01, m11, m21, m31, m02, m12, m22, m32, m03, m13, m23, m33;

    public static readonly Matrix4x4 zeroMatrix = default;
    public static readonly Matrix4x4 identityMatrix =
        new(new(1, 0, 0, 0), new(0, 1, 0, 0), new(0, 0, 1, 0), new(0, 0, 0, 1));

    public Matrix4x4(SimVector4 column0, SimVector4 column1, SimVector4 column2, SimVector4 column3)
    {
        m00 = column0.x;
        m10 = column0.y;
        m20 = column0.z;
        m30 = column0.w;
        m01 = column1.x;
        m11 = column1.y;
        m21 = column1.z;
        m31 = column1.w;
        m02 = column2.x;
        m12 = column2.y;
        m22 = column2.z;
        m32 = column2.w;
        m03 = column3.x;
        m13 = column3.y;
        m23 = column3.z;
        m33 = column3.w;
    }

    public static Matrix4x4 zero => zeroMatrix;
    public static Matrix4x4 identity => identityMatrix;

    /// <summary>
    /// The offset is multiplied by the vector's w, so it moves points, whose w is 1: an offset of
    /// (5, 0, 0) takes (1, 2, 3) to (6, 2, 3).
    /// </summary>
    public static Matrix4x4 Translate(SimVector3 by) =>
        new(new(1, 0, 0, 0), new(0, 1, 0, 0), new(0, 0, 1, 0), new(by.x, by.y, by.z, 1));

    public static Matrix4x4 Scale(SimVector3 by) =>
        new(new(by.x, 0, 0, 0), new(0, by.y, 0, 0), new(0, 0, by.z, 0), new(0, 0, 0, 1));

    /// <summary>
    /// Each of the first three columns is the place to which the rotation takes that axis, since
    /// multiplying a matrix by (1, 0, 0, 0) gives its first column.
    /// </summary>
    public static Matrix4x4 Rotate(SimQuaternion by) =>
        new(by * SimVector3.right, by * SimVector3.up, by * SimVector3.forward, new(0, 0, 0, 1));

    /// <summary>
    /// Leaves out the bottom row and the division by w, so it matches MultiplyPoint only if that
    /// row is (0, 0, 0, 1).
    /// </summary>
    public readonly SimVector3 MultiplyPoint3x4(SimVector3 point) => new(
        m00 * point.x + m01 * point.y + m02 * point.z + m03,
        m10 * point.x + m11 * point.y + m12 * point.z + m13,
        m20 * point.x + m21 * point.y + m22 * point.z + m23);

    public readonly SimVector3 MultiplyPoint(SimVector3 point)
    {
        var transformedPoint = this * new SimVector4(point.x, point.y, point.z, 1);
        return (SimVector3)transformedPoint / transformedPoint.w;
    }

    public readonly SimVector3 MultiplyVector(SimVector3 vector) => this * (SimVector4)vector;

    public readonly SimVector4 GetColumn(int index) => index switch
    {
        0 => new(m00, m10, m20, m30),
        1 => new(m01, m11, m21, m31),
        2 => new(m02, m12, m22, m32),
        3 => new(m03, m13, m23, m33),
        _ => throw new IndexOutOfRangeException("Invalid column index!"),
    };

    public readonly SimVector4 GetRow(int index) =>
        new(GetColumn(0)[index], GetColumn(1)[index], GetColumn(2)[index], GetColumn(3)[index]);

    /// <summary>
    /// Builds a whole new matrix and replaces this one. An index outside 0 to 3 matches no column
    /// and leaves the values as they were, whereas GetColumn throws.
    /// </summary>
    public void SetColumn(int index, SimVector4 column) => this = new(
        index == 0 ? column : GetColumn(0), index == 1 ? column : GetColumn(1), index == 2 ? column : GetColumn(2),
        index == 3 ? column : GetColumn(3));

    public void SetRow(int index, SimVector4 row)
    {
        for (var i = 0; i < 4; i++)
        {
            // GetColumn builds a new vector, so the changed column has to be written back.
            var column = GetColumn(i);
            column[index] = row[i];
            SetColumn(i, column);
        }
    }

    public readonly float this[int row, int column] => GetColumn(column)[row];

    /// <summary>
    /// Counts down the columns: index 6 is column 1, row 2, which is m21. From 16 on, GetColumn
    /// throws.
    /// </summary>
    public readonly float this[int index] => GetColumn(index / 4)[index % 4];

    public static SimVector4 operator *(Matrix4x4 lhs, SimVector4 vector) =>
        lhs.GetColumn(0) * vector.x + lhs.GetColumn(1) * vector.y + lhs.GetColumn(2) * vector.z
        + lhs.GetColumn(3) * vector.w;

    /// <summary>
    /// The right matrix acts first. Translating by 5 times scaling by 2 takes an x of 1 to 7; in
    /// the other order, it becomes 12.
    /// </summary>
    public static Matrix4x4 operator *(Matrix4x4 lhs, Matrix4x4 rhs) =>
        new(lhs * rhs.GetColumn(0), lhs * rhs.GetColumn(1), lhs * rhs.GetColumn(2), lhs * rhs.GetColumn(3));

    /// <summary>
    /// Uses the == of SimVector4, while Equals uses its Equals, so the two agree only as far as
    /// those do.
    /// </summary>
    public static bool operator ==(Matrix4x4 lhs, Matrix4x4 rhs) =>
        lhs.GetColumn(0) == rhs.GetColumn(0) && lhs.GetColumn(1) == rhs.GetColumn(1)
        && lhs.GetColumn(2) == rhs.GetColumn(2) && lhs.GetColumn(3) == rhs.GetColumn(3);

    public static bool operator !=(Matrix4x4 lhs, Matrix4x4 rhs) => !(lhs == rhs);

    public readonly bool Equals(Matrix4x4 other) =>
        GetColumn(0).Equals(other.GetColumn(0)) && GetColumn(1).Equals(other.GetColumn(1))
        && GetColumn(2).Equals(other.GetColumn(2)) && GetColumn(3).Equals(other.GetColumn(3));

    public override readonly bool Equals(object? other) => other is Matrix4x4 matrix && Equals(matrix);

    public override readonly int GetHashCode() =>
        HashCode.Combine(GetColumn(0), GetColumn(1), GetColumn(2), GetColumn(3));

    public override readonly string ToString() => $"{GetRow(0)}\n{GetRow(1)}\n{GetRow(2)}\n{GetRow(3)}";
}

/// <summary>The types of intersection between two shapes.</summary>
public enum IntersectionTypes
{
    Empty,
    Point,
    Segment,
    Ray,
    Line,
    Polygon,
    Plane,
    Polyhedron,
    Other,
}
