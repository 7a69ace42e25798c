/*
 * Collects the range of the cars' and drivers' stats and turns a wanted time loss per lap into a
 * factor for slowing a car down. Reset has to come first, then RegisterCarPerformanceStats for the
 * cars, because CalculatePerformanceScalarsPerTimeImpact works with the average stats that these
 * calls leave behind. For each step of time loss it searches for the factor with repeated lap-time
 * estimates and stores the pair in mTimeImpactVsCarStatsFactor.
 * FetchPerformanceImpactForTimeImpact then only interpolates in this table, without new estimates.
 */
namespace VLTShared;

/// <summary>
/// The performance range of all cars in the race, and a table of how much a car's stats must be reduced
/// to lose a given time on this circuit. The table is calculated once per race with the lap-time model.
/// </summary>
public class PerformanceDirector
{
    /// <summary>
    /// The steps must rise and stay above 0, because the lookup expects sorted rows and divides by
    /// the distance between neighbours.
    /// </summary>
    private static readonly float[] SlowdownStepsInSecondsPerLap = [2.5f, 5, 7.5f, 10, 12.5f, 15, 17.5f, 20, 22.5f];

    private DriverStats? mHighestDriverStats;
    private DriverStats? mLowestDriverStats;
    private CarStats mHighestCarStats = new();
    private CarStats mLowestCarStats = new();
    private CarStats mAverageCarStats = new();
    private readonly List<Pair<float, float>> mTimeImpactVsCarStatsFactor = [];
    private float mHighestPerformanceStat;
    private float mLowestPerformanceStat;

    public DriverStats? highestDriverStats => mHighestDriverStats;
    public DriverStats? lowestDriverStats => mLowestDriverStats;
    public CarStats highestCarStats => mHighestCarStats;
    public CarStats lowestCarStats => mLowestCarStats;
    public CarStats averageCarStats => mAverageCarStats;
    public float highestPerformanceStat => mHighestPerformanceStat;
    public float lowestPerformanceStat => mLowestPerformanceStat;

    /// <summary>
    /// The lowest stats start at the largest float, so that the first registered car replaces them.
    /// Otherwise the initial values of a new CarStats would take part in the comparison.
    /// </summary>
    public void Reset()
    {
        ClearReferences();
        for (var stat = CarStats.StatType.TopSpeed; stat < CarStats.StatType.Count; stat++)
            mLowestCarStats.SetStat(stat, float.MaxValue);
    }

    /// <summary>
    /// Leaves the lowest stats as a plain new object, so call Reset instead before cars are
    /// registered. The table of time losses stays as it is.
    /// </summary>
    public void ClearReferences()
    {
        mHighestDriverStats = mLowestDriverStats = null;
        mHighestCarStats = new CarStats();
        mLowestCarStats = new CarStats();
        mAverageCarStats = new CarStats();
    }

    public void CalculateDriverStats(Championship inChampionship)
    {
        var highestStats = new DriverStats();
        var lowestStats = new DriverStats();
        foreach (var team in RaceManager.instance.gameData.teams)
        {
            for (var driver = 0; driver < Team.mainDriverCount; driver++)
            {
                var stats = team.GetDriver(driver).stats;
                for (var stat = DriverStats.Type.Overall; stat < DriverStats.Type.Count; stat++)
                {
                    var value = stats.GetStat01(stat);
                    if (value > highestStats.GetStat01(stat)) highestStats.SetStat01((int)stat, value);
                    // A lowest value of about 0 counts as not set yet, so the next driver's value
                    // replaces it. Otherwise a starting value of 0 would remain the lowest, as no
                    // positive value is below it.
                    if (value < lowestStats.GetStat01(stat) || SimMathf.ApproximatelyZero(lowestStats.GetStat01(stat)))
                        lowestStats.SetStat01((int)stat, value);
                }
            }
        }
        mHighestDriverStats = highestStats;
        mLowestDriverStats = lowestStats;
    }

    public void RegisterCarPerformanceStats(CarStats inStats)
    {
        for (var stat = CarStats.StatType.TopSpeed; stat < CarStats.StatType.Count; stat++)
        {
            var value = inStats.GetStat(stat);
            if (value > mHighestCarStats.GetStat(stat)) mHighestCarStats.SetStat(stat, value);
            if (value < mLowestCarStats.GetStat(stat)) mLowestCarStats.SetStat(stat, value);
            // This is the middle between the two extremes, not the mean of all cars: 100, 110 and
            // 180 give 140, not 130. It is final only after the last car has been registered.
            mAverageCarStats.SetStat(stat,
                SimMathf.Lerp(mLowestCarStats.GetStat(stat), mHighestCarStats.GetStat(stat), 0.5f));
        }
    }

    // Stores the highest performance rating in the race. In races with friends, each car is compared with it. The
    // lowest rating is always 0, because this is its initial value, and no car has a negative rating.
    public void RegisterPerformanceStat(float inStat)
    {
        if (inStat > mHighestPerformanceStat)
            mHighestPerformanceStat = inStat;
        else if (inStat < mLowestPerformanceStat) mLowestPerformanceStat = inStat;
    }

    /// <summary>
    /// Finds the first row above the given loss and interpolates between it and the row before. A
    /// loss of 3 seconds lies a fifth of the way from the row for 2.5 to the row for 5, so a fifth
    /// of the difference is added to the first factor. A negative loss gets the factor of the first
    /// row, and a loss beyond the table that of the last.
    /// </summary>
    public float FetchPerformanceImpactForTimeImpact(float inSecondsLostPerLap)
    {
        var table = mTimeImpactVsCarStatsFactor;
        if (table.Count == 0) return 1;

        for (var row = 0; row < table.Count; row++)
        {
            if (table[row].first <= inSecondsLostPerLap) continue;
            if (row == 0) return table[0].second;
            var (previousRow, nextRow) = (table[row - 1], table[row]);
            return SimMathf.Lerp(previousRow.second, nextRow.second,
                (inSecondsLostPerLap - previousRow.first) / (nextRow.first - previousRow.first));
        }
        return table[^1].second;
    }

    public void CalculatePerformanceScalarsPerTimeImpact()
    {
        var stopwatch = global::System.Diagnostics.Stopwatch.StartNew();
        var circuit = RaceManager.instance.sessionManager.circuit;

        // The first row of the table says that no lost time means a factor of 0. For losses
        // between 0 seconds and the next row, the factor is interpolated between these two
        // rows. It then becomes so small that the car usually isn't slowed down at all.
        mTimeImpactVsCarStatsFactor.Clear();
        mTimeImpactVsCarStatsFactor.Add(new(0, 0));
        var statsBuffer = new CarStats();
        foreach (var timeCost in SlowdownStepsInSecondsPerLap)
        {
            CalculatePerformancScalarForTimeImpact(
                mAverageCarStats, circuit, timeCost, statsBuffer, out var success, out var factor);
            // Stopping here keeps the rows free of gaps. Larger losses then get the last factor
            // that was found; if even 2.5 seconds failed, only the zero row is left and the result
            // is 0.
            if (!success) break;
            mTimeImpactVsCarStatsFactor.Add(new(timeCost, factor));
        }
        Debug.LogFormat("Took {0} seconds to characterise performance scale factors for {1} time impacts for the track",
            stopwatch.Elapsed.TotalSeconds, mTimeImpactVsCarStatsFactor.Count);
    }

    /// <summary>
    /// Finds the factor for a car's stats that makes its lap time
    /// longer by <paramref name="inSecondsLostPerLap"/> seconds.
    /// </summary>
    public static void CalculatePerformancScalarForTimeImpact(CarStats inStats, CircuitScene inCircuit,
        float inSecondsLostPerLap, CarStats outScaledStats, out bool outIsFactorFound, out float outSlowdownFactor)
    {
        outIsFactorFound = false;
        outSlowdownFactor = 1;

        var baseLapTime = EstimateLapTime(inStats, inCircuit);
        // The share of average speed that the car has to lose: a lap of 90 seconds that becomes
        // 100 gives 1 - 0.9 = 0.1. More than 0.8 would mean a lap over five times as long, for
        // which no search is started.
        var speedReductionShare = 1 - SimMathf.Clamp01(baseLapTime / (baseLapTime + inSecondsLostPerLap));
        if (speedReductionShare > 0.8f) return;

        var factor = 1f;
        var lapTime = baseLapTime;
        // Starting with the whole loss as the error makes the loop run. For a loss of 0.1 seconds
        // or less it is skipped, and the factor stays 1.
        var error = -inSecondsLostPerLap;
        var iterations = 0;
        while (Math.Abs(error) > 0.1f)
        {
            // The search aims for 0.1 seconds and accepts 0.5 after 50 rounds. It gives up after
            // 300, or once the factor stops changing, as further rounds would only repeat the same
            // estimate.
            if (iterations >= 50 && Math.Abs(error) <= 0.5f) break;

            var hasEstimateChanged = IteratePerformanceScalarEstimate(
                inStats, outScaledStats, inCircuit, inSecondsLostPerLap, speedReductionShare, baseLapTime, ref factor,
                ref lapTime, out error);
            iterations++;
            if (iterations > 300 || !hasEstimateChanged)
            {
                Debug.LogFormat(
                    "Failed to converge for lap time cost {0}s after {1} iterations. Current estimate = {2}",
                    inSecondsLostPerLap, iterations, factor);
                return;
            }
        }
        if (factor < 0)
        {
            Debug.LogWarning(
                "Could not calibrate the suggested time impact scalars (Time Cost Stat Scalars in SessionPerformanceDesignData.xml) with session time cost impacts. Please choose more sensible values");
            return;
        }

        outIsFactorFound = true;
        outSlowdownFactor = factor;
        // The estimate below serves only the message, so its cost is avoided if the message isn't
        // logged.
        if (!Debug.IsLogged(DebugLogLevel.Log)) return;
        var lapTimeError = EstimateLapTimeOfSlowedCar(inStats, outScaledStats, inCircuit, speedReductionShare, factor)
            - baseLapTime - inSecondsLostPerLap;
        Debug.Log(
            $"Found scale factor of {factor:0.#######} for time cost of {inSecondsLostPerLap:0.##}s which has an associated error of approx:{Math.Abs(lapTimeError):0.##}s");
    }

    /// <summary>
    /// Improves the estimate of the factor that slows a car down by
    /// a given time. Returns false if the estimate hasn't changed.
    /// </summary>
    public static bool IteratePerformanceScalarEstimate(CarStats inStats, CarStats outScaledStats,
        CircuitScene inCircuit, float inSecondsLostPerLap, float inSpeedReductionShare, float inBaseLapTime,
        ref float slowdownFactor, ref float estimatedLapTime, out float outLapTimeError)
    {
        var previousSlowdownFactor = slowdownFactor;
        // Scales the factor's distance from 1 by the wanted loss divided by the achieved loss. If
        // 5 seconds are wanted and a factor of 2 costs 8, the next factor is 5 / 8 * 1 + 1 =
        // 1.625. With equal lap times, as in the first round, this would divide by 0, so a fixed 2
        // or -2 is used instead.
        if (estimatedLapTime != inBaseLapTime)
            slowdownFactor =
                inSecondsLostPerLap / (estimatedLapTime - inBaseLapTime) * (previousSlowdownFactor - 1) + 1;
        else
            slowdownFactor = inSecondsLostPerLap > 0 ? 2 : -2;
        estimatedLapTime =
            EstimateLapTimeOfSlowedCar(inStats, outScaledStats, inCircuit, inSpeedReductionShare, slowdownFactor);
        // Positive while the slowed car is still too fast, negative once it loses too much time.
        outLapTimeError = inBaseLapTime + inSecondsLostPerLap - estimatedLapTime;
        return slowdownFactor != previousSlowdownFactor;
    }

    private static float EstimateLapTimeOfSlowedCar(
        CarStats inStats, CarStats outScaledStats, CircuitScene inCircuit, float inSpeedReductionShare,
        float inSlowdownFactor)
    {
        // A larger factor means a slower car: with a speed reduction of 0.1, a factor of 1.2
        // scales the stats by 0.9 / 1.2 = 0.75. The clamp keeps small positive factors from making
        // the car faster than it was. A factor of 0 would divide by 0, and a negative one ends at
        // the tiny minimum, so the scale never reaches 0.
        var scale = inSlowdownFactor == 0
            ? 1
            : Math.Max(1e-10f, SimMathf.Clamp01((1 - inSpeedReductionShare) / inSlowdownFactor));
        // Each estimate starts from the unscaled stats, otherwise the scales of successive rounds
        // would multiply. The buffer must therefore be a different object from inStats.
        outScaledStats.Copy(inStats);
        outScaledStats.ScaleSessionPerformance(scale, DesignData.instance.carStatsData.statScalingForTimeCosts);
        return EstimateLapTime(outScaledStats, inCircuit);
    }

    private static float EstimateLapTime(CarStats inStats, CircuitScene inCircuit) =>
        (float)SimulationLapTimeModel.EstimateLapTime(inStats, inCircuit).TotalSeconds;
}
