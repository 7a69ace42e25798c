/*
 * Keeps six performance figures of a car and the arithmetic that combines them. The operations
 * change the object in place and return it, so calls can be chained, as in Clear followed by Add.
 * Operations on one stat go through GetStat and SetStat, while those on the whole set work on the
 * fields directly. To keep the old values, Copy them into a second object before changing this
 * one.
 */
namespace VLTShared;

/// <summary>
/// A car's stats: speed in metres per second, acceleration and
/// braking in metres per second squared, cornering as factors.
/// </summary>
public class CarStats
{
    public enum StatType
    {
        TopSpeed,
        Acceleration,
        Braking,
        LowSpeedCorners,
        MediumSpeedCorners,
        HighSpeedCorners,
        /// <summary>
        /// Equals the number of stats before it, 6, so a new stat belongs above it. GetStat returns
        /// 0 for it, and SetStat ignores it.
        /// </summary>
        Count,
    }

    /// <summary>
    /// Listed in the same order as the first six StatType entries, so equal numbers mean the same
    /// stat (HSC and HighSpeedCorners are both 5). Keep both lists in step.
    /// </summary>
    public enum CarStatShortName
    {
        TS,
        ACC,
        DEC,
        LSC,
        MSC,
        HSC,
    }

    public enum RelevantToCircuit
    {
        No,
        Useful,
        VeryUseful,
        VeryImportant,
    }

    public float topSpeed, acceleration, braking, lowSpeedCorners, mediumSpeedCorners, highSpeedCorners;

    public CarStats Clear() => SetAll(0);

    public CarStats Unitize() => SetAll(1);

    public CarStats Increase(StatType stat, float value) => SetStat(stat, GetStat(stat) + value);

    public CarStats Decrease(StatType stat, float value) => SetStat(stat, GetStat(stat) - value);

    public CarStats ScaleStat(StatType stat, float value) => SetStat(stat, GetStat(stat) * value);

    /// <summary>
    /// The single-stat operations all end here. An unknown stat changes nothing, but the object is
    /// still returned, so a chain of calls goes on.
    /// </summary>
    public CarStats SetStat(StatType stat, float value)
    {
        switch (stat)
        {
            case StatType.TopSpeed:
                topSpeed = value;
                break;
            case StatType.Acceleration:
                acceleration = value;
                break;
            case StatType.Braking:
                braking = value;
                break;
            case StatType.LowSpeedCorners:
                lowSpeedCorners = value;
                break;
            case StatType.MediumSpeedCorners:
                mediumSpeedCorners = value;
                break;
            case StatType.HighSpeedCorners:
                highSpeedCorners = value;
                break;
        }
        return this;
    }

    public float GetStat(StatType stat) => stat switch
    {
        StatType.TopSpeed => topSpeed,
        StatType.Acceleration => acceleration,
        StatType.Braking => braking,
        StatType.LowSpeedCorners => lowSpeedCorners,
        StatType.MediumSpeedCorners => mediumSpeedCorners,
        StatType.HighSpeedCorners => highSpeedCorners,
        _ => 0,
    };

    /// <summary>
    /// Overwrites this object with the values of inStats, which stays unchanged. As the fields are
    /// plain floats, later changes to one object don't reach the other.
    /// </summary>
    public CarStats Copy(CarStats inStats)
    {
        topSpeed = inStats.topSpeed;
        acceleration = inStats.acceleration;
        braking = inStats.braking;
        lowSpeedCorners = inStats.lowSpeedCorners;
        mediumSpeedCorners = inStats.mediumSpeedCorners;
        highSpeedCorners = inStats.highSpeedCorners;
        return this;
    }

    /// <summary>
    /// Moves each stat towards inStats by the share inT: a top speed of 80 with a target of 90 and
    /// a share of 0.25 becomes 82.5.
    /// </summary>
    public CarStats Lerp(CarStats inStats, float inT)
    {
        topSpeed = SimMathf.Lerp(topSpeed, inStats.topSpeed, inT);
        acceleration = SimMathf.Lerp(acceleration, inStats.acceleration, inT);
        braking = SimMathf.Lerp(braking, inStats.braking, inT);
        lowSpeedCorners = SimMathf.Lerp(lowSpeedCorners, inStats.lowSpeedCorners, inT);
        mediumSpeedCorners = SimMathf.Lerp(mediumSpeedCorners, inStats.mediumSpeedCorners, inT);
        highSpeedCorners = SimMathf.Lerp(highSpeedCorners, inStats.highSpeedCorners, inT);
        return this;
    }

    public CarStats Add(CarStats inStats) => AddScaled(inStats, 1);

    public CarStats Subtract(CarStats inStats) => AddScaled(inStats, -1);

    public CarStats Scale(float value)
    {
        topSpeed *= value;
        acceleration *= value;
        braking *= value;
        lowSpeedCorners *= value;
        mediumSpeedCorners *= value;
        highSpeedCorners *= value;
        return this;
    }

    /// <summary>
    /// Multiplies all stats by a factor. The weights decide how strongly the factor affects each stat.
    /// </summary>
    public CarStats ScaleSessionPerformance(float inValue, TimeCostStatScaling? inStatWeights)
    {
        // Used for each stat when the caller passes no weights. As it is above 1, it strengthens
        // the factor slightly: 0.9 becomes 1 - 0.1 * 1.1 = 0.89.
        const float defaultStatWeighting = 1.1f;
        var statWeights = inStatWeights;
        topSpeed *= ApplyStatWeighting(inValue, statWeights?.topSpeedTimeCostScalar ?? defaultStatWeighting);
        acceleration *= ApplyStatWeighting(inValue, statWeights?.accelerationTimeCostScalar ?? defaultStatWeighting);
        braking *= ApplyStatWeighting(inValue, statWeights?.decelerationTimeCostScalar ?? defaultStatWeighting);
        highSpeedCorners *=
            ApplyStatWeighting(inValue, statWeights?.highSpeedCorneringTimeCostScalar ?? defaultStatWeighting);
        mediumSpeedCorners *= ApplyStatWeighting(inValue,
            statWeights?.mediumSpeedCorneringTimeCostScalar ?? defaultStatWeighting);
        lowSpeedCorners *=
            ApplyStatWeighting(inValue, statWeights?.lowSpeedCorneringTimeCostScalar ?? defaultStatWeighting);
        return this;
    }

    public CarStats ScalePerformanceStatForSession(StatType stat, float value, float weight) =>
        ScaleStat(stat, ApplyStatWeighting(value, weight));

    /// <summary>
    /// Caps the first stat at the present value of the second, which stays as it is. With a cap of
    /// 70, 80 becomes 70, but 60 remains 60.
    /// </summary>
    public CarStats LimitStat(StatType inStatToLimit, StatType inStatAsMax) =>
        SetStat(inStatToLimit, SimMathf.Min(GetStat(inStatToLimit), GetStat(inStatAsMax)));

    /// <summary>
    /// Averages 50 per stat to reach five stars: six stats of 25 add up to 150, and 150 / 300 * 5
    /// gives 2.5. The result isn't clamped, so larger sums give more than 5.
    /// </summary>
    public float GetStarsRating() =>
        (topSpeed + acceleration + braking + lowSpeedCorners + mediumSpeedCorners + highSpeedCorners) / 300 * 5;

    /// <summary>
    /// Drops values below 3 to 0 and passes the others through: 2 gives 0, 3 gives 3.
    /// </summary>
    public static int GetRelevancy(int inValue) => inValue < 3 ? 0 : inValue;

    /// <summary>
    /// The weight scales the factor's distance from 1, not the factor itself: 0.8 with a weight of
    /// 0.5 gives 1 - 0.2 * 0.5 = 0.9. A factor of 1 therefore changes nothing at any weight.
    /// Weights below 0.1 count as 0.1, so a factor keeps at least a tenth of its effect.
    /// </summary>
    private static float ApplyStatWeighting(float value, float weight) => 1 - (1 - value) * SimMathf.Max(weight, 0.1f);

    private CarStats SetAll(float value)
    {
        topSpeed = acceleration = braking = lowSpeedCorners = mediumSpeedCorners = highSpeedCorners = value;
        return this;
    }

    private CarStats AddScaled(CarStats stats, float factor)
    {
        topSpeed += stats.topSpeed * factor;
        acceleration += stats.acceleration * factor;
        braking += stats.braking * factor;
        lowSpeedCorners += stats.lowSpeedCorners * factor;
        mediumSpeedCorners += stats.mediumSpeedCorners * factor;
        highSpeedCorners += stats.highSpeedCorners * factor;
        return this;
    }
}
