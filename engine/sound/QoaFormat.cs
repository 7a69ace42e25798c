using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// Compresses 16-bit stereo sound to a fifth of its size, in the format QOA (https://qoaformat.org). Each sample is
/// predicted from the last four of its channel, and only the rounded difference is stored, in three bits.
/// </summary>
public static class QoaFormat
{
    internal const int Magic = 0x716f6166; // "qoaf"
    internal const int StereoAndSampleRate = 2 << 24 | SoundClip.SampleRate;

    /// <summary>A file begins with one word of 64 bits. Then come blocks, each of which can be read alone.</summary>
    internal const int FramesPerBlock = 256 * FramesPerSlice, WordsPerBlock = BlockHeadWords + 256 * 2;

    private const int FramesPerSlice = 20, BlockHeadWords = 5;

    /// <summary>The differences that can be stored: a line for each of the 16 step sizes.</summary>
    private static ReadOnlySpan<short> Differences =>
    [
        1, -1, 3, -3, 5, -5, 7, -7,
        5, -5, 18, -18, 32, -32, 49, -49,
        16, -16, 53, -53, 95, -95, 147, -147,
        34, -34, 113, -113, 203, -203, 315, -315,
        63, -63, 210, -210, 378, -378, 588, -588,
        104, -104, 345, -345, 621, -621, 966, -966,
        158, -158, 528, -528, 950, -950, 1477, -1477,
        228, -228, 760, -760, 1368, -1368, 2128, -2128,
        316, -316, 1053, -1053, 1895, -1895, 2947, -2947,
        422, -422, 1405, -1405, 2529, -2529, 3934, -3934,
        548, -548, 1828, -1828, 3290, -3290, 5117, -5117,
        696, -696, 2320, -2320, 4176, -4176, 6496, -6496,
        868, -868, 2893, -2893, 5207, -5207, 8099, -8099,
        1064, -1064, 3548, -3548, 6386, -6386, 9933, -9933,
        1286, -1286, 4288, -4288, 7718, -7718, 12005, -12005,
        1536, -1536, 5120, -5120, 9216, -9216, 14336, -14336
    ];

    /// <summary>Predicts the samples of one channel, and learns from every difference.</summary>
    private struct Predictor
    {
        public Vector128<int> LastSamples, Weights;

        public readonly int Predict() => Vector128.Sum(LastSamples * Weights) >> 13;

        public short AddDifference(int difference)
        {
            var sample = Math.Clamp(Predict() + difference, short.MinValue, short.MaxValue);
            var change = Vector128.Create(difference >> 4);
            Weights += Vector128.ConditionalSelect(Vector128.LessThan(LastSamples, default), -change, change);
            LastSamples = Vector128.Shuffle(LastSamples, Vector128.Create(1, 2, 3, 3)).WithElement(3, sample);
            return (short)sample;
        }
    }

    internal static int GetWordCount(int frameCount) =>
        1 + (frameCount + FramesPerBlock - 1) / FramesPerBlock * BlockHeadWords
        + (frameCount + FramesPerSlice - 1) / FramesPerSlice * 2;

    /// <summary>Converts samples into a file for <see cref="SoundClip.Open"/>.</summary>
    public static byte[] Compress(float[] samples)
    {
        var shortSamples = Array.ConvertAll(samples, SoundClip.ToShort);
        var frameCount = samples.Length / 2;
        var words = new List<ulong> { (ulong)Magic << 32 | (uint)frameCount };
        // Begin with the first sample. After silence, the first difference would be so large that loops would click.
        var predictors = Array.ConvertAll(shortSamples[..2], sample => new Predictor
        {
            LastSamples = Vector128.Create((int)sample), Weights = Vector128.Create(0, 0, -1 << 13, 2 << 13)
        });
        for (var frame = 0; frame < frameCount; frame += FramesPerSlice)
        {
            if (frame % FramesPerBlock == 0)
            {
                var blockFrameCount = Math.Min(FramesPerBlock, frameCount - frame);
                words.Add((ulong)StereoAndSampleRate << 32 | (uint)blockFrameCount << 16
                    | (uint)(GetWordCount(blockFrameCount) - 1) * 8);
                foreach (var predictor in predictors)
                    words.AddRange(Pack(predictor.LastSamples), Pack(predictor.Weights));
            }
            var slice = shortSamples.AsSpan(frame * 2, Math.Min(FramesPerSlice, frameCount - frame) * 2);
            for (var channel = 0; channel < 2; channel++)
                words.Add(CompressSlice(slice[channel..], ref predictors[channel]));
        }
        var file = CollectionsMarshal.AsSpan(words);
        BinaryPrimitives.ReverseEndianness(file, file);
        return MemoryMarshal.AsBytes(file).ToArray();
    }

    /// <summary>Compresses every second sample, with the step size that causes the smallest error.</summary>
    private static ulong CompressSlice(ReadOnlySpan<short> samples, ref Predictor predictor)
    {
        var start = predictor;
        var bestSlice = 0ul;
        var smallestError = long.MaxValue;
        for (var stepSize = 0; stepSize < 16; stepSize++)
        {
            var differences = Differences.Slice(stepSize * 8, 8);
            var current = start;
            var slice = (ulong)stepSize;
            var error = 0L;
            for (var i = 0; i < FramesPerSlice * 2 && error < smallestError; i += 2)
            {
                slice <<= 3;
                if (i >= samples.Length) continue;
                var difference = samples[i] - current.Predict();
                var choice = 0;
                while (choice < 6 && Math.Abs(difference) * 2 > differences[choice] + differences[choice + 2])
                    choice += 2;
                if (difference < 0) choice++;
                slice |= (uint)choice;
                long deviation = samples[i] - current.AddDifference(differences[choice]);
                // Avoid large weights, because they don't fit into the file.
                long excess = Math.Max(0, (Vector128.Sum(current.Weights * current.Weights) >> 18) - 2303);
                error += deviation * deviation + excess * excess;
            }
            if (error < smallestError) (bestSlice, smallestError, predictor) = (slice, error, current);
        }
        return bestSlice;
    }

    internal static void DecompressBlock(Span<ulong> block, Span<short> samples)
    {
        BinaryPrimitives.ReverseEndianness(block, block);
        for (var channel = 0; channel < 2; channel++)
        {
            var predictor = new Predictor
            {
                LastSamples = Unpack(block[1 + channel * 2]), Weights = Unpack(block[2 + channel * 2])
            };
            var position = channel;
            for (var i = BlockHeadWords + channel; i < block.Length; i += 2)
            {
                var differences = Differences.Slice((int)(block[i] >> 60) * 8, 8);
                for (var shift = 57; shift >= 0; shift -= 3, position += 2)
                    samples[position] = predictor.AddDifference(differences[(int)(block[i] >> shift) & 7]);
            }
        }
    }

    private static ulong Pack(Vector128<int> values) =>
        (ulong)(ushort)values[0] << 48 | (ulong)(ushort)values[1] << 32 | (uint)(ushort)values[2] << 16
        | (ushort)values[3];

    private static Vector128<int> Unpack(ulong word) =>
        Vector128.Create((short)(word >> 48), (short)(word >> 32), (short)(word >> 16), (short)word);
}
