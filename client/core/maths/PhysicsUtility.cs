/// <summary>Motion under constant acceleration, as the simulation computes it. Braking is a negative acceleration.</summary>
public static class PhysicsUtility
{
    /// <summary>
    /// This overload returns a plain float but the next one a TimeSpan, so adding an acceleration
    /// also changes the type that the caller gets.
    /// </summary>
    public static float GetTimeToTravelDistance(float distance, float speed) =>
        SimPhysicsUtility.GetTimeToTravelDistance(distance, speed);

    public static TimeSpan GetTimeToTravelDistance(float distance, float speed, float acceleration) =>
        SimPhysicsUtility.GetTimeToTravelDistance(distance, speed, acceleration);

    /// <summary>
    /// Under constant acceleration, going from 10 to 20 over a distance of 50 takes (400 - 100) /
    /// (2 * 50) = 3.
    /// </summary>
    public static float GetAccelerationNeededToReachTargetSpeed(float startSpeed, float targetSpeed, float distance) =>
        SimPhysicsUtility.GetAccelerationNeededToReachTargetSpeed(startSpeed, targetSpeed, distance);

    /// <summary>
    /// The sign of the acceleration has to suit the change: slowing from 20 to 10 at -3 covers (100
    /// - 400) / -6 = 50.
    /// </summary>
    public static float GetDistanceWhilstChangingSpeed(float startSpeed, float endSpeed, float acceleration) =>
        SimPhysicsUtility.GetDistanceWhilstChangingSpeed(startSpeed, endSpeed, acceleration);

    /// <summary>
    /// The maximum comes before the minimum, and the compiler can't notice if two floats are
    /// swapped.
    /// </summary>
    public static float GetCappedSpeedReachedOverDistance(
        float distance, float acceleration, float startSpeed, float maximumSpeed, float minimumSpeed) =>
        SimPhysicsUtility.GetCappedSpeedReachedOverDistance(distance, acceleration, startSpeed, maximumSpeed, minimumSpeed);

    /// <summary>The highest speed between two given ones, accelerating first and braking then.</summary>
    public static float GetPeakSpeedOverDistanceGivenBoundryConditions(
        float distance, float acceleration, float braking, float entrySpeed, float exitSpeed) =>
        SimPhysicsUtility.GetPeakSpeedOverDistanceGivenBoundryConditions(distance, acceleration, braking, entrySpeed, exitSpeed);
}
