/*
 * Works out times, distances, speeds and accelerations for straight-line motion, from the rule
 * that the squared speed changes by 2 * acceleration * distance. Distances, speeds and
 * accelerations carry signs, so braking from a positive speed needs a negative acceleration.
 * Inputs that don't fit together are logged, not thrown, and most methods then still return a
 * number. The peak speed calculation uses GetDistanceWhilstChangingSpeed both to test its inputs
 * and to check its answer.
 */
namespace VLTShared;

/// <summary>Calculates motion in a straight line with constant acceleration.</summary>
public class SimPhysicsUtility
{
    /// <summary>The time for a distance at constant speed, in seconds.</summary>
    public static float GetTimeToTravelDistance(float inDistance, float inSpeed)
    {
        // Distances of up to 1 either way count as already covered.
        if (SimMathf.Abs(inDistance) <= 1) return 0;
        if (inSpeed == 0 || SimMathf.Sign(inDistance) != SimMathf.Sign(inSpeed))
        {
            // Only warns: speed 0 then gives an infinite time and opposite signs a negative one.
            Debug.LogWarning(
                $"Error in input paramters. Please check the code! distanceToTravel: {inDistance}, currentSpeed : {inSpeed}");
        }
        return inDistance / inSpeed;
    }

    public static TimeSpan GetTimeToTravelDistance(float inDistance, float inSpeed, float inAcceleration)
    {
        if (SimMathf.Abs(inDistance) <= 1) return TimeSpan.Zero;
        if (inAcceleration == 0) return ToDuration(GetTimeToTravelDistance(inDistance, inSpeed));

        // Solves distance = speed * t + acceleration * t² / 2 for t. A negative value means that
        // the motion turns round before covering the distance.
        var discriminant = inSpeed * (double)inSpeed + 2.0 * inAcceleration * inDistance;
        if (discriminant >= 0)
        {
            var root = Math.Sqrt(discriminant);
            var first = (-inSpeed - root) / inAcceleration;
            var second = (-inSpeed + root) / inAcceleration;
            // Dividing by a negative acceleration reverses the order of the roots. The earliest
            // positive time is wanted: speed 20, acceleration -2 and distance 75 give 15 and 5, so
            // the answer is 5 seconds.
            if (first > second) (first, second) = (second, first);
            if (first > 0) return ToDuration(first);
            if (second > 0) return ToDuration(second);
        }
        Debug.LogErrorFormat(
            "Error in input paramters. Please check the code! distanceToTravel: {0}, acceleration : {1}",
            inDistance, inAcceleration);
        return TimeSpan.Zero;
    }

    /// <summary>
    /// From 10 to 20 over a distance of 50 takes 300 / 100 = 3. Nearly equal speeds give 0 before
    /// the distance is divided by.
    /// </summary>
    public static float GetAccelerationNeededToReachTargetSpeed(
        float inStartingSpeed, float inTargetSpeed, float inDistance) =>
        SimMathf.Approximately(inStartingSpeed, inTargetSpeed)
            ? 0
            : (inTargetSpeed * inTargetSpeed - inStartingSpeed * inStartingSpeed) / (2 * inDistance);

    public static float GetDistanceWhilstChangingSpeed(float inStartingSpeed, float inEndSpeed, float inAccelleration)
    {
        if (inAccelleration == 0 || SimMathf.Sign(inEndSpeed - inStartingSpeed) != SimMathf.Sign(inAccelleration))
        {
            // Sign(0) is 1, so equal speeds with a negative acceleration also get here and must
            // give 0 without a warning.
            if (SimMathf.Abs(inEndSpeed - inStartingSpeed) <= 0.1f) return 0;
            Debug.LogWarning(
                $"Error in SUVAT eqn, inSpeed: {inStartingSpeed}, inTargetSpeed: {inEndSpeed}, inAcceleration: {inAccelleration}");
        }
        return (inEndSpeed * inEndSpeed - inStartingSpeed * inStartingSpeed) / (2 * inAccelleration);
    }

    public static float GetCappedSpeedReachedOverDistance(
        float inDistance, float inAcceleration, float inStartSpeed, float maxSpeed, float minSpeed)
    {
        var squaredSpeed = 2 * inAcceleration * inDistance + inStartSpeed * inStartSpeed;
        // When the speed runs out before the distance is covered, the result is 0, even if
        // minSpeed is higher.
        return squaredSpeed < 0 ? 0 : SimMathf.Clamp(SimMathf.Sqrt(squaredSpeed), minSpeed, maxSpeed);
    }

    /// <summary>The highest speed on a stretch that is driven by accelerating first and then braking.</summary>
    public static float GetPeakSpeedOverDistanceGivenBoundryConditions(
        float inDistance, float inAcceleration, float inBraking, float inEntrySpeed, float inExitSpeed)
    {
        // The shortest stretch on which the exit speed can be reached from the entry speed. If it
        // matches the distance, there is no room for a higher peak.
        var minDistance = GetDistanceWhilstChangingSpeed(
            inEntrySpeed, inExitSpeed, inEntrySpeed < inExitSpeed ? inAcceleration : inBraking);
        if (SimMathf.Abs(minDistance - inDistance) <= 0.1f) return SimMathf.Max(inEntrySpeed, inExitSpeed);
        if (inDistance < minDistance)
        {
            Debug.LogError(
                "Was asked to calculate the maximum speed reached subject to inconsistant boundry conditions");
        }

        // Sets the accelerating and braking distances equal to the whole and solves for the peak.
        // inBraking must be negative: distance 100 with 2 and -2, from rest to rest, gives the
        // root of 100 / 0.5, about 14.1.
        var peak = SimMathf.Sqrt(
            (inEntrySpeed * inEntrySpeed / (2 * inAcceleration) + inDistance
                - inExitSpeed * inExitSpeed / (2 * inBraking))
            / (1 / (2 * inAcceleration) - 1 / (2 * inBraking)));

        // Puts the peak back into the distance formula; here that gives 50 + 50. A gap above 2 is
        // logged, but the peak is still returned.
        var accelerating = GetDistanceWhilstChangingSpeed(inEntrySpeed, peak, inAcceleration);
        var braking = GetDistanceWhilstChangingSpeed(peak, inExitSpeed, inBraking);
        var total = accelerating + braking;
        if (SimMathf.Abs(total - inDistance) > 2)
        {
            Debug.LogWarning(
                $"Error in peak speed calculation. Distance to accelerate={accelerating}, Distance to braking={braking}, Total{total}. inDistance={inDistance}");
        }
        if (peak < inEntrySpeed || inExitSpeed > peak) Debug.Log("Something fishy is going on!");
        return peak;
    }

    /// <summary>
    /// Rounds to whole milliseconds with halves away from zero, so 12.5 becomes 13, where the
    /// default rounding would give 12.
    /// </summary>
    private static TimeSpan ToDuration(double seconds) =>
        TimeSpan.FromMilliseconds((long)Math.Round(seconds * 1000, MidpointRounding.AwayFromZero));
}

/// <summary>A pair of values.</summary>
public class Pair<T1, T2>(T1 inFirst, T2 inSecond)
{
    /// <summary>
    /// Set once on construction, so a pair can't be pointed at other values later.
    /// </summary>
    private readonly T1 mFirst = inFirst;
    private readonly T2 mSecond = inSecond;

    public T1 first => mFirst;

    public T2 second => mSecond;
}
