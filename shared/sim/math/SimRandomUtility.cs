namespace VLTShared;

/// <summary>
/// The random numbers of a race. Don't change how many numbers an
/// operation draws, because every seed would then lead to another race.
/// </summary>
public static class SimRandomUtility
{
    public static Random globalRandomInstance => SimContext.Current.Random;

    public static float GetRandom01() => GetRandom01(globalRandomInstance);

    public static float GetRandom01(Random inRandom) => (float)inRandom.NextDouble();

    public static bool GetCoinFlip() => GetRandom01() > 0.5f;

    public static float GetRandom(float inMin, float inMax) => GetRandom(inMin, inMax, globalRandomInstance);

    public static float GetRandom(float inMin, float inMax, Random inRandom)
    {
        var low = Math.Min(inMin, inMax);
        return low + (inMax - low) * GetRandom01(inRandom);
    }

    /// <summary>A random whole number from <paramref name="inMin"/> to less than <paramref name="inMax"/>.</summary>
    public static int GetRandom(int inMin, int inMax) => GetRandom(inMin, inMax, globalRandomInstance);

    /// <summary>A random whole number from <paramref name="inMin"/> to less than <paramref name="inMax"/>.</summary>
    public static int GetRandom(int inMin, int inMax, Random inRandom) =>
        inRandom.Next(Math.Min(inMin, inMax), inMax);

    /// <summary>
    /// A random whole number from <paramref name="inMin"/> to <paramref name="inMax"/>, both included.
    /// </summary>
    public static int GetRandomInc(int inMin, int inMax) => GetRandomInc(inMin, inMax, globalRandomInstance);

    /// <summary>
    /// A random whole number from <paramref name="inMin"/> to <paramref name="inMax"/>, both included.
    /// </summary>
    public static int GetRandomInc(int inMin, int inMax, Random inRandom) =>
        (int)inRandom.NextInt64(Math.Min(inMin, inMax), inMax + 1L);

    /// <summary>
    /// Returns the mean of several random values. The more values,
    /// the closer their mean usually is to the middle of the range.
    /// </summary>
    public static float GetRandomDistribution(float inMinValue, float inMaxValue, int inNumberOfRolls) =>
        GetRandomDistribution(inMinValue, inMaxValue, inNumberOfRolls, globalRandomInstance);

    /// <summary>
    /// Returns the mean of several random values. The more values,
    /// the closer their mean usually is to the middle of the range.
    /// </summary>
    public static float GetRandomDistribution(float inMinValue, float inMaxValue, int inNumberOfRolls, Random inRandom)
    {
        var sum = 0f;
        for (var roll = 0; roll < inNumberOfRolls; roll++) sum += GetRandom(inMinValue, inMaxValue, inRandom);
        return sum / inNumberOfRolls;
    }

    public static float GetRandomNormallyDistributed(float inMean, float inStdDev) =>
        inMean + inStdDev * GetRandomNormallyDistributedStd();

    /// <summary>A normally distributed value within a range. Values outside it are drawn again.</summary>
    public static float GetClampedNormallyDistributed(float inMean, float inStdDev, float min, float max)
    {
        if (max - min < 2 * inStdDev)
        {
            Debug.LogWarningFormat(
                "Generating normally distributed values between a range of {0}. This is not as big as the range {1} which contains 95% of data. This will be slow!!",
                max - min, 4 * inStdDev);
        }
        while (true)
        {
            var value = GetRandomNormallyDistributedStd() * inStdDev + inMean;
            if (value >= min && value <= max) return value;
        }
    }

    /// <summary>
    /// Picks one of several evenly spaced values. The lowest and the highest are picked half as often as the others.
    /// </summary>
    public static float GetRandomRoundedToStep(float inMin, float inMax, int stepCount)
    {
        var step = SimMathf.Round(GetRandom01() * stepCount);
        var low = Math.Min(inMin, inMax);
        return low + (Math.Max(inMin, inMax) - low) * step / stepCount;
    }

    public static void Shuffle<T>(IList<T> inList)
    {
        for (var index = 0; index < inList.Count; index++)
        {
            var other = GetRandomInc(0, inList.Count - 1);
            (inList[index], inList[other]) = (inList[other], inList[index]);
        }
    }

    private static float GetRandomNormallyDistributedStd()
    {
        var firstRandomNumber = Math.Max(GetRandom01(), float.Epsilon); // 0 has no logarithm.
        var secondRandomNumber = GetRandom01();
        return SimMathf.Sqrt(-2 * SimMathf.Log(firstRandomNumber)) * SimMathf.Sin(6.2831855f * secondRandomNumber);
    }
}
