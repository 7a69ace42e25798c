/*
 * Reads compressed recordings block by block, and converts between WAV bytes and interleaved
 * stereo floats. Open maps a file and checks its head and its table of block starts before it
 * constructs a clip, and ReadBlock relies on that table to find and size each block. Copy calls
 * ReadBlock in order to get the whole clip. The WAV methods use no clip: FromWav walks the chunks
 * and hands the sound data to Decode, which brings it to two channels at SampleRate, while ToWav
 * writes such samples behind a fixed head.
 */
using System.Buffers.Binary;
using System.IO.MemoryMappedFiles;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A recorded sound: stereo, 48,000 frames a second, in a compressed file.</summary>
public sealed class SoundClip
{
    public const int SampleRate = 48_000;

    private readonly MemoryMappedViewAccessor _file;

    /// <summary>Where each block begins in the file, and where the last one ends, in words of 64 bits.</summary>
    private readonly long[] _blockStarts;

    private SoundClip(MemoryMappedViewAccessor file, int audioFrameCount, long[] blockStarts)
    {
        _file = file;
        _blockStarts = blockStarts;
        AudioFrameCount = audioFrameCount;
    }

    /// <summary>
    /// A frame is one left and one right sample, so the clip holds twice as many floats.
    /// </summary>
    public int AudioFrameCount { get; }

    /// <summary>
    /// Opens a file written by <see cref="CompressedSound.Compress"/>. It is only read while
    /// it is played, so that minutes of music need no loading time and no memory.
    /// </summary>
    /// <exception cref="InvalidDataException">The file is incomplete, or in another format.</exception>
    public static SoundClip Open(string path)
    {
        // Rounds down to whole words. At least two are required, so that the head and the start of
        // the table at byte 8 lie inside the view.
        var wordCount = new FileInfo(path).Length / 8;
        if (wordCount < 2) throw new InvalidDataException($"{path} contains no sound.");
        using var file = MemoryMappedFile.CreateFromFile(path, FileMode.Open, null, 0, MemoryMappedFileAccess.Read);
        // The view stays usable after the mapping object is disposed at the end of this method, so
        // the clip can keep reading from it.
        var view = file.CreateViewAccessor(0, wordCount * 8, MemoryMappedFileAccess.Read);
        var audioFrameCount = view.ReadInt32(0);
        if (view.ReadUInt32(4) != CompressedSound.Magic || audioFrameCount <= 0)
            throw new InvalidDataException($"{path} contains no sound in the game's own format.");
        // One entry more than there are blocks: the extra one marks the end of the last block, so
        // each length is the difference of two neighbours.
        var blockStarts = new long[CompressedSound.GetBlockCount(audioFrameCount) + 1];
        view.ReadArray(8, blockStarts, 0, blockStarts.Length);
        var blockLengths = blockStarts.Zip(blockStarts.Skip(1), (start, end) => end - start);
        // The last block must end exactly where the file does, which exposes a file that was cut
        // off. The limits on the length keep the starts ascending and bound the stack memory that
        // ReadBlock takes.
        if (blockStarts[^1] != wordCount
            || blockLengths.Any(length => length is < 1 or > CompressedSound.MaxWordsPerBlock))
            throw new InvalidDataException($"{path} is incomplete or damaged.");
        return new SoundClip(view, audioFrameCount, blockStarts);
    }

    /// <summary>Reads the next <see cref="CompressedSound.FramesPerBlock"/> frames, or fewer at the end.</summary>
    internal void ReadBlock(int blockIndex, Span<float> samples)
    {
        var start = _blockStarts[blockIndex];
        Span<ulong> block = stackalloc ulong[(int)(_blockStarts[blockIndex + 1] - start)];
        // The table counts words, but the view is addressed in bytes, hence the factor 8.
        _file.SafeMemoryMappedViewHandle.ReadSpan((ulong)start * 8, block);
        CompressedSound.DecompressBlock(block, samples);
    }

    public float[] Copy()
    {
        var samples = new float[AudioFrameCount * 2];
        var block = new float[CompressedSound.FramesPerBlock * 2];
        for (var i = 0; i < samples.Length; i++)
        {
            // Decodes a new block whenever the index reaches a multiple of the buffer length. The
            // buffer is reused, and what lies beyond the clip's last sample is not copied.
            if (i % block.Length == 0) ReadBlock(i / block.Length, block);
            samples[i] = block[i % block.Length];
        }
        return samples;
    }

    /// <summary>
    /// Clamps before the cast, so that too loud samples stay at the limit instead of wrapping
    /// around: 1.5 becomes 32767. The cast cuts off the fraction, so 0.5 gives 16383.
    /// </summary>
    private static short ToShort(float sample) => (short)Math.Clamp(sample * 32767, -32768, 32767);

    /// <summary>Reads a WAV file of 16-bit or float samples, one or two channels.</summary>
    /// <exception cref="InvalidDataException">The file has no sound, or is in another format.</exception>
    public static float[] FromWav(string name, ReadOnlySpan<byte> file)
    {
        if (file.Length < 44 || !file[..4].SequenceEqual("RIFF"u8) || !file[8..12].SequenceEqual("WAVE"u8))
            throw new InvalidDataException($"{name} isn't a WAV file.");
        int channelCount = 0, sampleRate = 0, bits = 0;
        for (var chunkStart = 12; chunkStart + 8 <= file.Length;)
        {
            var kind = file.Slice(chunkStart, 4);
            var size = BinaryPrimitives.ReadInt32LittleEndian(file[(chunkStart + 4)..]);
            // Limits the body to the bytes that are there. If a chunk at byte 36 of a 100-byte
            // file claims 200 bytes, its body is the remaining 56. A negative size gives an empty
            // body.
            var body = file.Slice(chunkStart + 8, Math.Clamp(size, 0, file.Length - chunkStart - 8));
            // The sample width is at bytes 14 and 15, so a shorter format chunk can't be used.
            if (kind.SequenceEqual("fmt "u8) && body.Length >= 16)
            {
                channelCount = BinaryPrimitives.ReadInt16LittleEndian(body[2..]);
                sampleRate = BinaryPrimitives.ReadInt32LittleEndian(body[4..]);
                bits = BinaryPrimitives.ReadInt16LittleEndian(body[14..]);
            }
            else if (kind.SequenceEqual("data"u8))
            {
                // The format chunk has to come before the data. Otherwise these values are still 0
                // and the file is rejected here.
                if (channelCount is not (1 or 2) || sampleRate <= 0 || bits is not (16 or 32))
                    throw new InvalidDataException($"{name} has {channelCount} channels of {bits} bits.");
                return Decode(body, channelCount, sampleRate, bits);
            }
            // Chunks are padded to an even length, and the padding isn't counted in the size: a
            // chunk of 5 bytes takes 8 + 5 + 1 = 14.
            chunkStart += 8 + Math.Max(0, size) + (size & 1);
        }
        throw new InvalidDataException($"{name} contains no sound.");
    }

    private static float[] Decode(ReadOnlySpan<byte> body, int channelCount, int sourceRate, int bits)
    {
        // Drops an incomplete sample at the end. Samples of 32 bits are taken as floats unchanged,
        // those of 16 bits are scaled to the range from -1 to just below 1.
        var count = body.Length / (bits / 8);
        var sourceSamples = new float[count];
        if (bits == 32)
            MemoryMarshal.Cast<byte, float>(body)[..count].CopyTo(sourceSamples);
        else
            for (var i = 0; i < count; i++)
                sourceSamples[i] = BinaryPrimitives.ReadInt16LittleEndian(body[(i * 2)..]) / 32768f;

        var sourceFrameCount = count / channelCount;
        // Nothing to convert, but a left sample without its right one is dropped.
        if (channelCount == 2 && sourceRate == SampleRate) return sourceSamples[..(sourceFrameCount * 2)];
        // Multiplies as long, because ten seconds at 48,000 Hz would already overflow an int.
        // Rounding down keeps every source position below the source's frame count.
        var samples = new float[(int)((long)sourceFrameCount * SampleRate / sourceRate) * 2];
        for (var i = 0; i < samples.Length / 2; i++)
        {
            // Interpolates linearly between two source frames. From 24,000 Hz, output frame 3 lies
            // at 1.5 and becomes the average of frames 1 and 2.
            var sourcePosition = (double)i * sourceRate / SampleRate;
            var first = (int)sourcePosition;
            // The last frame has no successor, so it is blended with itself.
            var second = Math.Min(first + 1, sourceFrameCount - 1);
            var share = (float)(sourcePosition - first);
            for (var side = 0; side < 2; side++)
            {
                // A mono source supplies the same sample to both sides.
                var channel = channelCount == 2 ? side : 0;
                samples[i * 2 + side] = sourceSamples[first * channelCount + channel] * (1 - share)
                    + sourceSamples[second * channelCount + channel] * share;
            }
        }
        return samples;
    }

    /// <summary>Converts samples into a WAV file with 16-bit stereo.</summary>
    public static byte[] ToWav(ReadOnlySpan<float> samples)
    {
        // Expects interleaved stereo. The head takes 44 bytes, and each sample two more.
        var file = new byte[44 + samples.Length * 2];
        var head = file.AsSpan();
        "RIFF"u8.CopyTo(head);
        // The size leaves out the first 8 bytes, which are the tag and this field itself. One
        // stereo frame makes a file of 48 bytes, so 40 is written here and 4 as the data size.
        BinaryPrimitives.WriteInt32LittleEndian(head[4..], file.Length - 8);
        "WAVEfmt "u8.CopyTo(head[8..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[16..], 16);
        // 1 stands for uncompressed integer samples, which must match the 16 bits declared below.
        BinaryPrimitives.WriteInt16LittleEndian(head[20..], 1);
        BinaryPrimitives.WriteInt16LittleEndian(head[22..], 2);
        BinaryPrimitives.WriteInt32LittleEndian(head[24..], SampleRate);
        // Bytes per second: a frame has two channels of two bytes, so 4 bytes.
        BinaryPrimitives.WriteInt32LittleEndian(head[28..], SampleRate * 4);
        BinaryPrimitives.WriteInt16LittleEndian(head[32..], 4);
        BinaryPrimitives.WriteInt16LittleEndian(head[34..], 16);
        "data"u8.CopyTo(head[36..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[40..], samples.Length * 2);
        for (var i = 0; i < samples.Length; i++)
            BinaryPrimitives.WriteInt16LittleEndian(head[(44 + i * 2)..], ToShort(samples[i]));
        return file;
    }
}
