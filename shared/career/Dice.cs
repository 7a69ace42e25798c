namespace Career;

/// <summary>
/// A random generator whose numbers are the same on every machine and in every version.
/// Seeded with a string, it always gives a team, race or week the same numbers.
/// </summary>
public sealed class Dice(ulong seed)
{
    private ulong _state = seed;

    public Dice(params ReadOnlySpan<object> seed) : this(Hash(string.Join('/', seed.ToArray()))) { }

    public ulong NextUInt64()
    {
        var z = _state += 0x9E3779B97F4A7C15;
        z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
        z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
        return z ^ (z >> 31);
    }

    /// <summary>A random number from 0 to less than 1.</summary>
    public double Next() => (NextUInt64() >> 11) * (1.0 / (1UL << 53));

    /// <summary>A random whole number from 0 to less than <paramref name="count"/>.</summary>
    public int Next(int count) => (int)(Next() * count);

    /// <summary>A random whole number from <paramref name="low"/> to <paramref name="high"/>, both included.</summary>
    public int NextBetween(int low, int high) => low + Next(high - low + 1);

    /// <summary>
    /// A random number from -<paramref name="width"/> to +<paramref name="width"/>, evenly distributed.
    /// </summary>
    public double NextDeviation(double width) => (2 * Next() - 1) * width;

    public bool Chance(double percent) => Next() * 100 < percent;

    public T Pick<T>(IReadOnlyList<T> list) => list[Next(list.Count)];

    public void Shuffle<T>(IList<T> list)
    {
        for (var i = list.Count - 1; i > 0; i--)
        {
            var j = Next(i + 1);
            (list[i], list[j]) = (list[j], list[i]);
        }
    }

    /// <summary>A random index, with probabilities in proportion to the weights.</summary>
    public int PickWeightedIndex(ReadOnlySpan<int> weights)
    {
        var sum = 0;
        foreach (var weight in weights) sum += weight;
        var roll = Next(Math.Max(sum, 1));
        for (var i = 0; i < weights.Length; i++)
            if ((roll -= weights[i]) < 0)
                return i;
        return weights.Length - 1;
    }

    public static ulong Hash(string text)
    {
        var hash = 14695981039346656037;
        foreach (var letter in text) hash = (hash ^ letter) * 1099511628211;
        return hash;
    }
}
