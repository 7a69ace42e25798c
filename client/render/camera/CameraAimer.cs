using System.Numerics;

/// <summary>
/// Finds the nearest rival of the car that the camera follows, and the direction from which the camera sees both cars.
/// </summary>
internal sealed class CameraAimer
{
    // How far ahead or behind another car can be, in metres along the road, to count as a rival.
    private const float ahead = 75, behind = 55;

    /// <summary>
    /// How many seconds the camera waits before it turns from a rival ahead to a rival behind, or back. After
    /// overtaking a rival, the car often reaches the next one soon, so that the camera needn't turn at all.
    /// </summary>
    private const float cameraTurnDelaySeconds = 3;

    private bool _isLookingBack;
    private float _secondsWaitedToTurnCamera;

    /// <summary>From which side of the car the camera looks along the road: -1 or 1.</summary>
    private int _cameraSideOfCar = 1;

    /// <summary>How far the point that the camera looks at is moved from the followed car towards its rival.</summary>
    public Vector3 LookAtOffsetFromCar { get; private set; }

    public void Reset()
    {
        _isLookingBack = false;
        _secondsWaitedToTurnCamera = 0;
    }

    /// <summary>
    /// Lets the camera look at the followed car alone again. Call this in each frame in which no rival should be shown.
    /// </summary>
    public void AimAtFollowedCar(float delta)
    {
        Reset();
        UpdateLookAtOffsetFromCar(default, delta);
    }

    /// <summary>
    /// How far the camera has to turn round the followed car to show its
    /// rival as well, in radians. Without a rival, it shows the road ahead.
    /// </summary>
    public float Off(float angle, Vehicle car, TrackGeometry road, float delta)
    {
        // The camera looks along the road from the left or the right of the car, at an angle of angleToRoad.
        // It ignores deviations that are smaller than patience, because it would otherwise turn all the time.
        // It only changes to the other side if it then has to turn less, by at least minGainOfChangingSides.
        // Otherwise, it would turn back in the middle of a bend. These three angles are in radians.
        const float angleToRoad = 0.46f, patience = 0.12f, minGainOfChangingSides = 0.2f, maxLookAtOffset = 1.8f;
        var carAhead = FindNearestCar(car, road, 1, ahead);
        var carBehind = FindNearestCar(car, road, -1, behind);
        _secondsWaitedToTurnCamera = (carAhead == null && carBehind != null) == _isLookingBack
            ? 0
            : _secondsWaitedToTurnCamera + delta;
        if (_secondsWaitedToTurnCamera > cameraTurnDelaySeconds)
        {
            _isLookingBack = !_isLookingBack;
            _secondsWaitedToTurnCamera = 0;
        }
        var offset = (_isLookingBack ? carBehind : carAhead)?.visualTransform.Position - car.visualTransform.Position
            ?? default;
        UpdateLookAtOffsetFromCar(
            offset == default ? default : Vector3.Normalize(offset) * Math.Min(offset.Length() * 0.2f, maxLookAtOffset),
            delta);

        var from = GetRoadHeadingRadians(car, road) + (_isLookingBack ? 0 : MathF.PI);
        if (MathF.Abs(GetAngleToSide(-_cameraSideOfCar)) + minGainOfChangingSides
            < MathF.Abs(GetAngleToSide(_cameraSideOfCar)))
            _cameraSideOfCar = -_cameraSideOfCar;
        var angleToTurn = GetAngleToSide(_cameraSideOfCar);
        return MathF.Sign(angleToTurn) * Math.Max(0, MathF.Abs(angleToTurn) - patience);

        float GetAngleToSide(int side) => MathF.IEEERemainder(from + side * angleToRoad - angle, MathF.Tau);
    }

    private void UpdateLookAtOffsetFromCar(Vector3 targetOffset, float delta) => LookAtOffsetFromCar +=
        (targetOffset - LookAtOffsetFromCar) * Math.Min(1, 1.5f * delta);

    /// <summary>
    /// The general direction of the road at the car, in radians. It changes
    /// before a bend begins, so that the camera needn't hurry in the bend.
    /// </summary>
    private static float GetRoadHeadingRadians(Vehicle car, TrackGeometry road) =>
        car.visualVehicle?.distanceAlongTrack is { } distance
            ? road.SmoothedHeadingRadians[road.Wrap((int)(distance / road.Spacing))]
            : MathF.Atan2(car.visualTransform.Forward.X, car.visualTransform.Forward.Z);

    /// <summary>
    /// The nearest car ahead or behind; null if none is near enough. The distance is measured
    /// along the road, because a car beyond the barrier, on another part of the lap, is no rival.
    /// </summary>
    private static Vehicle? FindNearestCar(Vehicle car, TrackGeometry road, int side, float maxDistance)
    {
        Vehicle? nearestCar = null;
        if (car.visualVehicle?.distanceAlongTrack is not { } ownDistanceAlongTrack) return null;
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other == car || other.visualVehicle is not
                    { Node.Active: true, distanceAlongTrack: { } otherDistanceAlongTrack }
                || other.pathController.currentPathType != PathController.PathType.Track)
                continue;
            var distance = MathF.IEEERemainder(otherDistanceAlongTrack - ownDistanceAlongTrack, road.Shape.Length)
                * side;
            if (distance < 0 || (Math.Max(distance,
                        Vector3.Distance(other.visualTransform.Position, car.visualTransform.Position))
                    is var separation && separation >= maxDistance))
                continue;
            nearestCar = other;
            maxDistance = separation;
        }
        return nearestCar;
    }
}
