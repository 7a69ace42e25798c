/*
 * Keeps a node's placement relative to the nearest transform above it, and derives the world
 * values from that. Setters for world values convert to local ones first, so only the local fields
 * are ever stored. The world matrix is computed when it is read and then cached; a change clears
 * the cached state of the node and those below it. Angles converts to and from the quaternions in
 * which rotations are held.
 */
using System.Numerics;

namespace Engine;

/// <summary>
/// The position, rotation and scale of a node in 3D space: right
/// is +x, up +y, forward +z (left-handed). Angles are in degrees.
/// </summary>
public sealed class Transform
{
    private readonly Node _node;
    private Vector3 _position, _scale = Vector3.One;
    private Quaternion _rotation = Quaternion.Identity;
    private Matrix4x4 _worldMatrix;
    private bool _isWorldMatrixCurrent;

    internal Transform(Node node) => _node = node;

    public Vector3 LocalPosition
    {
        get => _position;
        set
        {
            _position = value;
            MarkChanged();
        }
    }
    public Quaternion LocalRotation
    {
        get => _rotation;
        set
        {
            _rotation = value;
            MarkChanged();
        }
    }
    public Vector3 LocalScale
    {
        get => _scale;
        set
        {
            _scale = value;
            MarkChanged();
        }
    }

    /// <summary>
    /// Only the quaternion is stored, so other angles for the same rotation may come back: (100, 0,
    /// 0) is read as about (80, 180, 180).
    /// </summary>
    public Vector3 LocalEulerAngles
    {
        get => Angles.ToEuler(_rotation);
        set => LocalRotation = Angles.FromEuler(value);
    }

    public Vector3 Position
    {
        get => WorldMatrix.Translation;
        // Below a parent at (10, 0, 0) with scale 2, the world position (14, 0, 0) becomes the
        // local (2, 0, 0). A parent matrix without an inverse, as with a scale of zero, leaves the
        // value unconverted.
        set => LocalPosition = ParentWorldMatrix is { IsIdentity: false } parent
            && Matrix4x4.Invert(parent, out var inverse)
                ? Vector3.Transform(value, inverse)
                : value;
    }

    public Quaternion Rotation
    {
        get => _node.Parent?.FindOwnOrAncestorTransform() is { } parent
            ? Quaternion.Normalize(parent.Rotation * _rotation)
            : _rotation;
        // Takes the parent's turn off again: with the parent at 90 degrees round y, a world angle
        // of 120 is stored as 30.
        set => LocalRotation = _node.Parent?.FindOwnOrAncestorTransform() is { } parent
            ? Quaternion.Normalize(Quaternion.Inverse(parent.Rotation) * value)
            : value;
    }

    public Vector3 EulerAngles { get => Angles.ToEuler(Rotation); set => Rotation = Angles.FromEuler(value); }

    public Vector3 Forward => Vector3.Transform(Vector3.UnitZ, Rotation);
    public Vector3 Right => Vector3.Transform(Vector3.UnitX, Rotation);
    public Vector3 Up => Vector3.Transform(Vector3.UnitY, Rotation);

    /// <summary>The matrix that converts positions from this node's space to the world, for row vectors.</summary>
    public Matrix4x4 WorldMatrix
    {
        get
        {
            if (_isWorldMatrixCurrent) return _worldMatrix;
            // With row vectors the leftmost matrix acts first. Scale 2 and position (5, 0, 0) take
            // the point (1, 0, 0) to (7, 0, 0), before the parent's matrix applies.
            _worldMatrix = Matrix4x4.CreateScale(_scale) * Matrix4x4.CreateFromQuaternion(_rotation)
                * Matrix4x4.CreateTranslation(_position) * ParentWorldMatrix;
            _isWorldMatrixCurrent = true;
            return _worldMatrix;
        }
    }

    private Matrix4x4 ParentWorldMatrix =>
        _node.Parent?.FindOwnOrAncestorTransform()?.WorldMatrix ?? Matrix4x4.Identity;

    public void LookAt(Vector3 target)
    {
        var to = target - Position;
        // A target closer than about a millionth of a unit gives no usable direction, so the
        // rotation stays.
        if (to.LengthSquared() > 1e-12f) Rotation = Angles.GetLookRotation(to);
    }

    internal void MarkChanged()
    {
        // Computing a matrix below this one makes this one current, too. If it isn't, nothing
        // below has used it since it was cleared, and the walk can be skipped.
        if (_isWorldMatrixCurrent) MarkChanged(_node);
    }

    internal static void MarkChanged(Node node)
    {
        if (node.ExistingTransform is { } own) own._isWorldMatrixCurrent = false;
        foreach (var child in node.ChildList) MarkChanged(child);
    }
}

internal static class TransformExtensions
{
    /// <summary>This node's transform, or that of the nearest node above that has one; null if none has.</summary>
    public static Transform? FindOwnOrAncestorTransform(this Node node)
    {
        for (var ancestor = node; ancestor != null; ancestor = ancestor.Parent)
            if (ancestor.ExistingTransform is { } transform)
                return transform;
        return null;
    }
}

/// <summary>
/// Converts between rotations and angles in degrees, which are applied round z first, then x, then y.
/// </summary>
public static class Angles
{
    private const float ToRadians = MathF.PI / 180;

    public static Quaternion FromEuler(Vector3 degrees) =>
        Quaternion.CreateFromYawPitchRoll(degrees.Y * ToRadians, degrees.X * ToRadians, degrees.Z * ToRadians);

    public static Vector3 ToEuler(Quaternion q)
    {
        var sinPitch = 2 * (q.W * q.X - q.Y * q.Z);
        float x, y, z;
        // Within about 0.26 degrees of straight up or down, y and z turn round the same axis and
        // can't be told apart. All of the turn goes to y: (90, 50, 20) is read as (90, 30, 0).
        if (MathF.Abs(sinPitch) > 0.99999f)
        {
            x = MathF.CopySign(90, sinPitch);
            y = 2 * MathF.Atan2(q.Y, q.W) / ToRadians;
            z = 0;
        }
        else
        {
            x = MathF.Asin(sinPitch) / ToRadians;
            y = MathF.Atan2(2 * (q.X * q.Z + q.W * q.Y), 1 - 2 * (q.X * q.X + q.Y * q.Y)) / ToRadians;
            z = MathF.Atan2(2 * (q.X * q.Y + q.W * q.Z), 1 - 2 * (q.X * q.X + q.Z * q.Z)) / ToRadians;
        }
        return new Vector3(Wrap(x), Wrap(y), Wrap(z));
    }

    /// <summary>The rotation that looks in a direction, without tilting to the side.</summary>
    public static Quaternion GetLookRotation(Vector3 direction)
    {
        var to = Vector3.Normalize(direction);
        // A positive angle round x tilts forward down, hence the minus: straight up gives -90. The
        // clamp keeps Asin from returning NaN when rounding makes to.Y slightly larger than 1. A
        // direction of zero length has no valid result.
        return Quaternion.CreateFromYawPitchRoll(MathF.Atan2(to.X, to.Z), -MathF.Asin(Math.Clamp(to.Y, -1, 1)), 0);
    }

    /// <summary>
    /// One turn is enough, as the angles from ToEuler don't go below -360: -30 becomes 330.
    /// </summary>
    private static float Wrap(float degrees) => degrees < 0 ? degrees + 360 : degrees;
}
