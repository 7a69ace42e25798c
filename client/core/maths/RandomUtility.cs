/// <summary>
/// The client's random numbers. Unless the caller passes a generator, all numbers come
/// from the same one, so two runs of the game with the same seed get the same numbers.
/// If <c>min</c> is greater than <c>max</c>, <c>GetRandom</c> returns <c>max</c>.
/// </summary>
public static class RandomUtility
{
    public static Random globalRandomInstance => Services.Current.Random;

    public static float GetRandom01(Random? random = null) => (float)(random ?? globalRandomInstance).NextDouble();

    public static bool GetCoinFlip(Random? random = null) => GetRandom01(random) > 0.5f;

    public static int GetRandom(int min, int max, Random? random = null) =>
        (random ?? globalRandomInstance).Next(Math.Min(min, max), max);

    public static int GetRandomInc(int min, int max, Random? random = null) =>
        (int)(random ?? globalRandomInstance).NextInt64(Math.Min(min, max), max + 1L);

    public static float GetRandom(float min, float max, Random? random = null)
    {
        var low = Math.Min(min, max);
        return low + (max - low) * GetRandom01(random);
    }

    /// <summary>
    /// The mean of several random numbers. The more there are, the closer it is to the middle of the range.
    /// </summary>
    public static float GetRandomDistribution(float min, float max, int numberOfRolls, Random? random = null)
    {
        var sum = 0f;
        for (var roll = 0; roll < numberOfRolls; roll++) sum += GetRandom(min, max, random);
        return sum / numberOfRolls;
    }

    public static float GetRandomNormallyDistributedStd()
    {
        var first = 1 - GetRandom01(); // never 0, whose logarithm is infinite, except when the draw rounds up to 1
        var second = GetRandom01();
        return MathF.Sqrt(-2 * MathF.Log(Math.Max(first, float.Epsilon))) * MathF.Sin(MathF.Tau * second);
    }

    public static float GetRandomNormallyDistributed(float mean, float standardDeviation) =>
        GetRandomNormallyDistributedStd() * standardDeviation + mean;

    /// <summary>A random number from a normal distribution, drawn again until it lies in the range.</summary>
    public static float GetClampedNormallyDistributed(float mean, float standardDeviation, float min, float max)
    {
        if (max - min < 2 * standardDeviation)
            Debug.LogWarning(
                $"Generating normally distributed values between a range of {max - min}. This is not as big as the range {4 * standardDeviation} which contains 95% of data. This will be slow!!");

        while (true)
        {
            var sample = GetRandomNormallyDistributed(mean, standardDeviation);
            if (sample >= min && sample <= max) return sample;
        }
    }

    /// <summary>A random choice from evenly spaced values between the bounds, both included.</summary>
    public static float GetRandomRoundedToStep(float min, float max, int numberOfSteps)
    {
        var (low, high) = (Math.Min(min, max), Math.Max(min, max));
        return low + (high - low) * MathF.Round(GetRandom01() * numberOfSteps) / numberOfSteps;
    }

    /// <summary>
    /// Shuffles a list. The last entry always gets another place, because the random places never include the last one.
    /// </summary>
    public static void Shuffle<T>(IList<T> list, Random? random = null)
    {
        for (var i = 0; i < list.Count; i++)
        {
            var other = GetRandom(0, list.Count - 1, random);
            (list[other], list[i]) = (list[i], list[other]);
        }
    }

    public static List<int> GenerateShuffledIndexList(int min, int max)
    {
        var indices = Enumerable.Range(min, max - min + 1).ToList();
        Shuffle(indices);
        return indices;
    }
}
