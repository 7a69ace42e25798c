using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// Compresses stereo sound to a third of its size with 16-bit samples. In each tenth of a second, the
/// loudest sample becomes <see cref="MaxLevel"/>. Rounding then causes so little noise that nobody hears it.
/// Each sample is predicted from the last four of its channel, and only the difference is stored.
/// </summary>
/// <remarks>
/// A file consists of words of 64 bits. The first one holds <see cref="Magic"/> and the number of frames. The
/// next ones say where each block of a tenth of a second begins, and where the last one ends. A block begins
/// with its scale. The first four bits of each further word say how many bits its differences have.
/// </remarks>
public static class CompressedSound
{
    internal const uint Magic = 0x31646e53; // "Snd1"
    internal const int FramesPerBlock = SoundClip.SampleRate / 10;

    /// <summary>
    /// The length of a block if all differences are as large as possible. They then have 12 bits, so that five fit.
    /// </summary>
    internal const int MaxWordsPerBlock = 1 + FramesPerBlock * 2 / 5;

    private const int MaxLevel = 1023;

    /// <summary>Predicts the samples of one channel, and learns from every difference.</summary>
    private struct Predictor()
    {
        private Vector128<int> _lastSamples;
        private Vector128<int> _weights = Vector128.Create(0, 0, -1 << 13, 2 << 13);

        public readonly int Predict() =>
            Math.Clamp(Vector128.Sum(_lastSamples * _weights) >> 13, -MaxLevel, MaxLevel);

        public int AddDifference(int difference)
        {
            var sample = Predict() + difference;
            var change = Vector128.Create(difference);
            _weights += Vector128.ConditionalSelect(Vector128.LessThan(_lastSamples, default), -change, change);
            _lastSamples = Vector128.Shuffle(_lastSamples, Vector128.Create(1, 2, 3, 3)).WithElement(3, sample);
            return sample;
        }
    }

    internal static int GetBlockCount(int frameCount) => (frameCount - 1) / FramesPerBlock + 1;

    /// <summary>Converts samples into a file for <see cref="SoundClip.Open"/>.</summary>
    public static byte[] Compress(ReadOnlySpan<float> samples)
    {
        var frameCount = samples.Length / 2;
        var blockCount = GetBlockCount(frameCount);
        List<ulong> file = [(ulong)Magic << 32 | (uint)frameCount, .. new ulong[blockCount + 1]];
        for (var block = 0; block < blockCount; block++)
        {
            file[1 + block] = (ulong)file.Count;
            var start = block * FramesPerBlock * 2;
            CompressBlock(samples[start..Math.Min(start + FramesPerBlock * 2, samples.Length)], file);
        }
        file[1 + blockCount] = (ulong)file.Count;
        return MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(file)).ToArray();
    }

    private static void CompressBlock(ReadOnlySpan<float> samples, List<ulong> file)
    {
        var scale = 1e-6f;
        foreach (var sample in samples) scale = Math.Max(scale, Math.Abs(sample) / MaxLevel);
        file.Add(BitConverter.SingleToUInt32Bits(scale));

        Span<Predictor> predictors = [new(), new()];
        var differences = new int[samples.Length];
        for (var i = 0; i < samples.Length; i++)
        {
            ref var predictor = ref predictors[i % 2];
            differences[i] = (int)MathF.Round(samples[i] / scale) - predictor.Predict();
            predictor.AddDifference(differences[i]);
        }
        for (ReadOnlySpan<int> rest = differences; !rest.IsEmpty;) file.Add(PackNext(ref rest));
    }

    /// <summary>Packs as many differences as fit into a word, and removes them from the list.</summary>
    private static ulong PackNext(ref ReadOnlySpan<int> differences)
    {
        for (var bits = 1;; bits++)
        {
            var count = Math.Min(60 / bits, differences.Length);
            var limit = 1 << (bits - 1);
            if (differences[..count].ContainsAnyExceptInRange(-limit, limit - 1)) continue;
            var word = (ulong)bits;
            foreach (var difference in differences[..count]) word = word << bits | (uint)(difference & (limit * 2 - 1));
            differences = differences[count..];
            return word << (60 - count * bits);
        }
    }

    internal static void DecompressBlock(ReadOnlySpan<ulong> block, Span<float> samples)
    {
        var scale = BitConverter.UInt32BitsToSingle((uint)block[0]);
        Span<Predictor> predictors = [new(), new()];
        var position = 0;
        foreach (var word in block[1..])
        {
            var bits = (int)(word >> 60);
            for (var usedBits = 4; usedBits + bits <= 64 && position < samples.Length; usedBits += bits)
            {
                var difference = (int)((long)(word << usedBits) >> (64 - bits));
                samples[position] = predictors[position % 2].AddDifference(difference) * scale;
                position++;
            }
        }
    }
}
