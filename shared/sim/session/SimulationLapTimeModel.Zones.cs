/*
 * Splits a stretch of track into zones of constant acceleration and computes times and speeds from
 * them. A setup method of StraightZoneData stores the speeds, distance and rates; for all but the
 * constant-speed setup, AllocateZones then corrects the speeds and fills three ZoneData objects.
 * The time and speed queries read those zones, so a setup has to come first. An object can be set
 * up again for another straight, which replaces its earlier values.
 */
namespace VLTShared;

public static partial class SimulationLapTimeModel
{
    /// <summary>A stretch of track on which the acceleration is constant.</summary>
    public sealed class ZoneData
    {
        public float mZoneDistance, mZoneInSpeed, mZoneOutSpeed;

        public float distance => mZoneDistance;

        public void Clear() => mZoneDistance = mZoneInSpeed = mZoneOutSpeed = 0;

        public void SetZoneData(float distance, float entrySpeed, float exitSpeed)
        {
            // A negative distance is logged but still stored.
            if (distance < 0)
                Debug.LogWarning("Tried to create a zone with negative distance! Something is very wrong!");
            mZoneDistance = distance;
            mZoneInSpeed = entrySpeed;
            mZoneOutSpeed = exitSpeed;
        }

        /// <summary>
        /// Under constant acceleration the mean of the two speeds is the average speed: 40 to 60
        /// over a distance of 100 takes 100 / 50 = 2 seconds.
        /// </summary>
        public TimeSpan GetZoneTime() =>
            Seconds(SimPhysicsUtility.GetTimeToTravelDistance(mZoneDistance, (mZoneInSpeed + mZoneOutSpeed) / 2));

        public float CalculateSpeedAtDistance(float d) =>
            SimPhysicsUtility.GetCappedSpeedReachedOverDistance(d, GetAcceleration(d), mZoneInSpeed, NoSpeedLimit, 0);

        public TimeSpan CalculateTimeAtDistance(float d) =>
            SimPhysicsUtility.GetTimeToTravelDistance(d, mZoneInSpeed, GetAcceleration(d));

        /// <summary>
        /// The result is the same throughout the zone. The distance d is used just for the range
        /// check, which warns and lets the calculation go on.
        /// </summary>
        private float GetAcceleration(float d)
        {
            if (d < 0 || d > mZoneDistance)
                Debug.LogWarning(
                    $"Cannot find speed at a distance outsize the ZoneData. Distance into Zone requested={d}. Zone length={mZoneDistance}");
            return SimPhysicsUtility.GetAccelerationNeededToReachTargetSpeed(mZoneInSpeed, mZoneOutSpeed,
                mZoneDistance);
        }
    }

    /// <summary>Divides a straight into three zones, in which a car accelerates, holds its speed and brakes.</summary>
    public sealed class StraightZoneData
    {
        public enum ChangeSpeedType { accelerating, decelerating }

        /// <summary>
        /// mBraking is a negative acceleration, while CarStats holds braking as a positive number.
        /// mStartSpeed and mEndSpeed may be corrected by AllocateZones and then differ from what
        /// was asked for.
        /// </summary>
        public float mStartSpeed, mTopSpeed, mEndSpeed, mTotalDistance, mAcceleration, mBraking;
        public readonly ZoneData mAccelerationZone = new(), mConstSpeedZone = new(), mBrakingZone = new();

        /// <summary>
        /// Adds up the zones as allocated, which can differ from mTotalDistance when a remainder
        /// was dropped or raised to 0.
        /// </summary>
        public float distance => mAccelerationZone.distance + mConstSpeedZone.distance + mBrakingZone.distance;
        public float cornerEntrySpeed => mEndSpeed;

        public void Clear()
        {
            mStartSpeed = mTopSpeed = mEndSpeed = mTotalDistance = mAcceleration = mBraking = 0;
            ClearAccelerationAndBrakingZones();
        }

        /// <summary>Sets up a straight between two given speeds.</summary>
        public void SetupStraightZoneData(float startSpeed, float endSpeed, float distance, CarStats stats)
        {
            // The end and top speeds must be set before the call below, because AllocateZones
            // reads them.
            mEndSpeed = endSpeed;
            mTopSpeed = stats.topSpeed;
            SetupAccelerationAndBrakingZones(startSpeed, distance, stats);
        }

        /// <summary>
        /// Sets up a straight on which the car accelerates until it reaches its top speed or the end of the straight.
        /// </summary>
        public void SetupStraightZoneData(float startSpeed, float distance, CarStats stats)
        {
            mEndSpeed = SimMathf.Min(stats.topSpeed, SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                distance, stats.acceleration, startSpeed, stats.topSpeed, 0));
            mTopSpeed = stats.topSpeed;
            SetupAccelerationAndBrakingZones(startSpeed, distance, stats);
        }

        /// <summary>
        /// Sets up a straight on which the car accelerates, but not beyond a speed limit. The
        /// limit only applies to a car that is slower at the start of the straight. A car
        /// that is already faster isn't slowed down, and accelerates up to its top speed.
        /// </summary>
        public void SetupStraightZoneData(float startSpeed, float distance, CarStats stats, float limit)
        {
            // A start speed equal to the limit takes the second branch, so the limit doesn't cap
            // the top speed there.
            if (startSpeed < limit)
            {
                // Using the limit as top speed makes AllocateZones hold it once reached: a limit
                // of 80 and a top speed of 90 give 80.
                mTopSpeed = SimMathf.Min(limit, stats.topSpeed);
                mEndSpeed = SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                    distance, stats.acceleration, startSpeed, mTopSpeed, 0);
            }
            else
            {
                mTopSpeed = stats.topSpeed;
                mEndSpeed = SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                    distance, stats.braking, startSpeed, stats.topSpeed, limit);
            }
            SetupAccelerationAndBrakingZones(startSpeed, distance, stats);
        }

        /// <summary>Sets up a straight with a constant speed.</summary>
        public void SetupStraightZoneData(float speed, float distance)
        {
            // Fills the zones directly: the middle one gets the whole distance, the others have no
            // length but keep the speed.
            mStartSpeed = mEndSpeed = mTopSpeed = speed;
            mTotalDistance = distance;
            mAcceleration = mBraking = 0;
            mAccelerationZone.SetZoneData(0, speed, speed);
            mConstSpeedZone.SetZoneData(distance, speed, speed);
            mBrakingZone.SetZoneData(0, speed, speed);
        }

        public void AllocateZones()
        {
            // Needed on reuse: zones without length are skipped further down and would otherwise
            // keep values from the previous straight.
            ClearAccelerationAndBrakingZones();
            // The end speed is limited first, because LimitToTopSpeed looks at it when it checks
            // the start speed.
            mEndSpeed = LimitToTopSpeed(mEndSpeed);
            mStartSpeed = LimitToTopSpeed(mStartSpeed);
            float start = mStartSpeed, topSpeed = mTopSpeed;

            // At the end, the car can't be faster than full throttle allows, or slower than full braking allows.
            if (mEndSpeed > start) mEndSpeed = SimMathf.Min(mEndSpeed, GetSpeedReachedAtEnd(mAcceleration));
            // For example, slowing from 50 at a rate of 8 over a distance of 100 leaves sqrt(2500
            // - 1600) = 30, so a requested end speed of 20 becomes 30.
            mEndSpeed = SimMathf.Max(mEndSpeed, GetSpeedReachedAtEnd(mBraking));

            // A car that starts too fast uses the acceleration zone to slow down to top speed. The
            // steady part is kept at 0 or more when the two slowing parts fill the straight.
            if (start > topSpeed)
            {
                var slowingDistance = SimPhysicsUtility.GetDistanceWhilstChangingSpeed(start, topSpeed, mBraking);
                var braking = SimPhysicsUtility.GetDistanceWhilstChangingSpeed(topSpeed, mEndSpeed, mBraking);
                mAccelerationZone.SetZoneData(slowingDistance, start, topSpeed);
                mConstSpeedZone.SetZoneData(SimMathf.Max(mTotalDistance - (slowingDistance + braking), 0), topSpeed,
                    topSpeed);
                mBrakingZone.SetZoneData(braking, topSpeed, mEndSpeed);
                return;
            }

            // The peak is where speeding up must give way to braking. With 30 at both ends, rates
            // of 8 and a distance of 200, it is sqrt(900 + 1600) = 50, with no steady part. A top
            // speed of 40 caps it: 43.75 for each speed change and 112.5 held steady.
            var peak = SimMathf.Min(topSpeed, SimPhysicsUtility.GetPeakSpeedOverDistanceGivenBoundryConditions(
                mTotalDistance, mAcceleration, mBraking, start, mEndSpeed));
            mEndSpeed = SimMathf.Min(topSpeed, mEndSpeed);
            var accelerating = SimPhysicsUtility.GetDistanceWhilstChangingSpeed(start, peak, mAcceleration);
            var brakingDistance = SimPhysicsUtility.GetDistanceWhilstChangingSpeed(peak, mEndSpeed, mBraking);
            var constantSpeedDistance = mTotalDistance - (accelerating + brakingDistance);
            // Shortfalls of up to 1 pass without an error, which leaves room for rounding. Zones
            // of zero or negative length then stay cleared.
            if (accelerating < -1 || brakingDistance < -1 || constantSpeedDistance < -1)
                Debug.LogError(
                    $"Managed to generate a negative distance. Braking distance: {brakingDistance}, top speed distance {constantSpeedDistance}, accel distance {accelerating}");
            if (accelerating > 0) mAccelerationZone.SetZoneData(accelerating, start, peak);
            if (constantSpeedDistance > 0) mConstSpeedZone.SetZoneData(constantSpeedDistance, peak, peak);
            if (brakingDistance > 0) mBrakingZone.SetZoneData(brakingDistance, peak, mEndSpeed);
        }

        public TimeSpan GetTotalStraightTime() =>
            mAccelerationZone.GetZoneTime() + mConstSpeedZone.GetZoneTime() + mBrakingZone.GetZoneTime();

        public float CalculateSpeedAtDistance(float d)
        {
            WarnIfOutsideStraight(d);
            float accelerating = mAccelerationZone.distance, constantSpeedDistance = mConstSpeedZone.distance;
            // Each zone measures from its own start, so the lengths before it are subtracted. With
            // zones of 43.75, 112.5 and 43.75, a distance of 100 lies 56.25 into the middle one. A
            // point on a boundary belongs to the later zone.
            if (d < accelerating) return mAccelerationZone.CalculateSpeedAtDistance(d);
            if (d < accelerating + constantSpeedDistance)
                return mConstSpeedZone.CalculateSpeedAtDistance(d - accelerating);
            return mBrakingZone.CalculateSpeedAtDistance(d - (accelerating + constantSpeedDistance));
        }

        public TimeSpan CalculateTimeAtDistance(float d)
        {
            WarnIfOutsideStraight(d);
            float accelerating = mAccelerationZone.distance, constantSpeedDistance = mConstSpeedZone.distance;
            if (d < accelerating) return mAccelerationZone.CalculateTimeAtDistance(d);
            // The zones already passed add their full time, and the current one adds the time up
            // to d.
            if (d < accelerating + constantSpeedDistance)
                return mAccelerationZone.GetZoneTime() + mConstSpeedZone.CalculateTimeAtDistance(d - accelerating);
            return mAccelerationZone.GetZoneTime() + mConstSpeedZone.GetZoneTime()
                + mBrakingZone.CalculateTimeAtDistance(d - (accelerating + constantSpeedDistance));
        }

        private void SetupAccelerationAndBrakingZones(float startSpeed, float distance, CarStats stats)
        {
            mStartSpeed = startSpeed;
            mTotalDistance = distance;
            mAcceleration = stats.acceleration;
            // The sign is turned here so that the distance and speed formulas can treat braking as
            // acceleration below zero.
            mBraking = -stats.braking;
            AllocateZones();
        }

        /// <summary>Limits a speed that exceeds the top speed because of rounding.</summary>
        private float LimitToTopSpeed(float speed)
        {
            if (speed <= mTopSpeed) return speed;
            if (SimMathf.Approximately(speed, mTopSpeed, 0.01f)) return mTopSpeed;
            // Reached when the excess is more than the tolerance of 0.01. The speed is returned
            // unchanged, and AllocateZones handles a start above top speed in its own branch.
            if (speed == mEndSpeed || !SimMathf.Approximately(mEndSpeed, mTopSpeed, 0.01f))
                Debug.LogWarning(
                    $"Cannot allocate a zone with start speed={mStartSpeed}, end speed ={mEndSpeed} and a top speed of {mTopSpeed}");
            return speed;
        }

        /// <summary>
        /// Works from mStartSpeed, so the start speed must have been limited before this is called.
        /// </summary>
        private float GetSpeedReachedAtEnd(float acceleration) =>
            SimPhysicsUtility.GetCappedSpeedReachedOverDistance(mTotalDistance, acceleration, mStartSpeed, NoSpeedLimit,
                0);

        /// <summary>
        /// Only logs; the calling method still computes a result from the given distance.
        /// </summary>
        private void WarnIfOutsideStraight(float d)
        {
            if (d < 0 || d > distance)
                Debug.LogWarning(
                    $"Cannot find speed at a distance outsize the StraightZoneData. Distance into Zone requested={d}. Overall length={distance}");
        }

        private void ClearAccelerationAndBrakingZones()
        {
            mAccelerationZone.Clear();
            mConstSpeedZone.Clear();
            mBrakingZone.Clear();
        }
    }
}
