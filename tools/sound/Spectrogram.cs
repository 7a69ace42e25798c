/*
 * Cuts the wanted stretch out of a sound, prints a report on it, and draws it into a PNG with two
 * panels. Save runs these steps in order and hands the same samples to each. Left and right
 * samples alternate, so index / 2 is the frame, and the neighbour in the same channel is two
 * elements away. Both panels spread the stretch over the full width, so their time axes line up.
 */
using System.Numerics;
using Engine;
using SkiaSharp;

/// <summary>
/// Draws the spectrogram of a sound from 40 Hz to 16 kHz, and below it the loudness
/// as a line and the peaks as dots. The time axis has a short tick every ten seconds
/// and a long one every minute. The horizontal lines mark −10, −20, −30 and −40 LUFS.
/// </summary>
internal static class Spectrogram
{
    /// <summary>
    /// FourierWindowLength must be a power of two, or ApplyFourierTransform doesn't work. Scale is
    /// the height of the loudness panel in pixels.
    /// </summary>
    private const int Width = 1800, Height = 640, Scale = 200, FourierWindowLength = 4096;
    private const float Low = 40, High = 16_000;

    public static void Save(string soundFile, string picture, float from, float to)
    {
        var samples = soundFile.EndsWith(".wav")
            ? SoundClip.FromWav(soundFile, File.ReadAllBytes(soundFile))
            : SoundClip.Open(soundFile).Copy();
        var frameCount = samples.Length / 2;
        var start = (int)Math.Clamp(from * SoundClip.SampleRate, 0, frameCount);
        // Limits are worked out in frames and doubled only here, so the cut always begins with a
        // left sample: frame 100 starts at element 200.
        samples = samples[(start * 2)..(Math.Clamp((int)(to * SoundClip.SampleRate), start, frameCount) * 2)];
        // Needs the start time as well, so that the printed times refer to the whole file and not
        // to the cut.
        Report(samples, from);

        using var bitmap = new SKBitmap(Width, Height + Scale);
        DrawSpectrum(samples, bitmap);
        using (var canvas = new SKCanvas(bitmap)) DrawLoudness(samples, canvas);
        using var data = bitmap.Encode(SKEncodedImageFormat.Png, 100);
        File.WriteAllBytes(picture, data.ToArray());
    }

    /// <summary>
    /// Prints the sound's length and loudness, and faults that can be heard: clipping, clicks and silence.
    /// </summary>
    private static void Report(float[] samples, float from)
    {
        var peak = 0f;
        var clippedSampleCount = 0;
        var clickCount = 0;
        var silentSampleCount = 0;
        var longestSilenceSampleCount = 0;
        var longestSilenceEndSample = 0;
        var places = new List<int>();
        // Starts at 2 because each sample is compared with the one before it in the same channel.
        for (var i = 2; i < samples.Length; i++)
        {
            var level = Math.Abs(samples[i]);
            peak = Math.Max(peak, level);
            if (level >= 0.99f) clippedSampleCount++;

            // A sudden step between two smooth stretches is heard as a click. The beginning of a noise isn't.
            if (Math.Abs(samples[i] - samples[i - 2]) is > 0.04f and var step && i >= 64 && i + 64 < samples.Length
                && step > 3 * Math.Max(Math.Abs(samples[i - 2] - samples[i - 4]), Math.Abs(samples[i + 2] - samples[i]))
                && step > 8 * GetAverageNeighbourSampleDifference(samples, i - 62)
                && step > 8 * GetAverageNeighbourSampleDifference(samples, i + 2))
            {
                // The step stands out from the single steps beside it and from the average of 30
                // steps on either side. For example, a step of 0.1 among steps of 0.01 counts, as
                // it exceeds both 0.03 and 0.08. Channels are checked separately, so a click in
                // both counts twice.
                clickCount++;
                places.Add(i / 2);
            }
            // The run goes through both channels, so one louder sample in either ends it. It
            // counts samples, not frames, and is halved when printed.
            silentSampleCount = level < 0.0001f ? silentSampleCount + 1 : 0;
            if (silentSampleCount > longestSilenceSampleCount)
            {
                longestSilenceSampleCount = silentSampleCount;
                longestSilenceEndSample = i / 2;
            }
        }
        // Names at most the first 12 clicks, though the count covers all of them.
        Console.WriteLine(
            $"{samples.Length / 2f / SoundClip.SampleRate:0.0} s, {LoudnessMeterAndLimiter.GetAverageLoudness(samples):0.0} LUFS, peak {20 * MathF.Log10(peak + 1e-9f):0.0} dB, {clippedSampleCount} samples clipped, "
            + $"{clickCount} clicks{(places.Count == 0 ? "" : " at")}{string.Concat(places.Take(12).Select(place => $" {from + place / (float)SoundClip.SampleRate:0.00}"))}, longest silence {longestSilenceSampleCount / 2f / SoundClip.SampleRate:0.00} s (to {from + longestSilenceEndSample / (float)SoundClip.SampleRate:0.0} s)");
        Console.WriteLine("power below 100, 400, 1600, 5000 Hz and above: "
            + string.Join(' ', LoudnessMeterAndLimiter.GetBandLevels(samples).Select(bandLevel => $"{bandLevel:0}")));
    }

    /// <summary>The average difference between neighbouring samples, over the next 30 samples of one channel.</summary>
    private static float GetAverageNeighbourSampleDifference(float[] samples, int from)
    {
        var sum = 0f;
        // Reads from two elements before "from" up to 58 after it. The caller's margin of 64
        // elements at both ends keeps this inside the array, and its two ranges leave out the step
        // being tested.
        for (var i = from; i < from + 60; i += 2) sum += Math.Abs(samples[i] - samples[i - 2]);
        return sum / 30;
    }

    private static void DrawSpectrum(float[] samples, SKBitmap bitmap)
    {
        var frameCount = samples.Length / 2;
        // Each column has its own buffers and sets only pixels at its own x, so the columns don't
        // depend on each other.
        Parallel.For(0, Width, new() { MaxDegreeOfParallelism = 2 }, x =>
        {
            var powerSpectrum = new double[FourierWindowLength / 2];
            // Calculated as long, because the product soon exceeds an int: 10 million frames times
            // 1799 is about 18 billion.
            var first = (long)frameCount * x / Width;
            var last = (long)frameCount * (x + 1) / Width;
            // A column of 10,000 frames averages 2 windows. The cap of 6 limits the work for long
            // sounds, whose columns are then only sampled at evenly spaced places.
            var count = Math.Clamp((int)((last - first) / FourierWindowLength), 1, 6);
            var windowSamples = new Complex[FourierWindowLength];
            for (var n = 0; n < count; n++)
            {
                // Moves back by half a window, so that the window is centred on its place. At the
                // ends of the sound it reaches outside, where the samples count as 0.
                var sampleIndex = first + (last - first) * n / count - FourierWindowLength / 2;
                for (var i = 0; i < FourierWindowLength; i++)
                {
                    var place = sampleIndex + i;
                    var value = place >= 0 && place < frameCount
                        ? (samples[place * 2] + samples[place * 2 + 1]) / 2
                        : 0;
                    // A Hann window: 0 at the start, 1 in the middle. Without the fade, the cut
                    // edges would smear each tone over many frequencies.
                    windowSamples[i] = value * (0.5 - 0.5 * Math.Cos(2 * Math.PI * i / FourierWindowLength));
                }
                ApplyFourierTransform(windowSamples);
                // Only the first half is needed, because the spectrum of real input is mirrored in
                // the second.
                for (var i = 0; i < powerSpectrum.Length; i++)
                    powerSpectrum[i] += (windowSamples[i].Real * windowSamples[i].Real
                        + windowSamples[i].Imaginary * windowSamples[i].Imaginary) / count;
            }
            for (var y = 0; y < Height; y++)
            {
                // Rows are spaced logarithmically, so each octave is equally high: row 0 is 16
                // kHz, row 320 is 800 Hz, and the bottom edge is 40 Hz.
                static double GetFrequencyBin(int row) => Low * Math.Pow(High / Low, 1 - row / (double)Height)
                    * FourierWindowLength / SoundClip.SampleRate;

                var low = (int)GetFrequencyBin(y + 1);
                // Low rows are narrower than one frequency bin, so at least one bin is always
                // read.
                var high = Math.Max((int)GetFrequencyBin(y + 1) + 1, (int)GetFrequencyBin(y));
                var sum = 0.0;
                // Despite its name, "sum" holds the strongest bin, so a single tone stays visible
                // in high rows that span many bins.
                for (var i = low; i < high; i++)
                    sum = Math.Max(sum, powerSpectrum[Math.Min(i, powerSpectrum.Length - 1)]);
                // A full-scale sine that falls on a bin reaches a quarter of the window length
                // after the Hann window, which makes it 0 dB here. The addend limits silence to
                // −120 dB.
                var decibels = 10 * Math.Log10(sum / (FourierWindowLength / 4.0 * FourierWindowLength / 4) + 1e-12);
                // Maps −95 dB to 0 and −20 dB to 1, so −57.5 dB is 0.5.
                bitmap.SetPixel(x, y, GetHeatColour((float)Math.Clamp((decibels + 95) / 75, 0, 1)));
            }
        });
    }

    /// <summary>
    /// Runs from black at 0 through violet and red to a pale yellow at 1. The square root lifts
    /// quiet parts: level 0.25 already has half the brightness.
    /// </summary>
    private static SKColor GetHeatColour(float level) =>
        SKColor.FromHsv(260 - 215 * level, 90 - 60 * level * level, 100 * MathF.Sqrt(level));

    private static void DrawLoudness(float[] samples, SKCanvas canvas)
    {
        using var backgroundPaint = new SKPaint { Color = new SKColor(20, 20, 26) };
        canvas.DrawRect(0, Height, Width, Scale, backgroundPaint);
        using var gridLinePaint = new SKPaint { Color = new SKColor(70, 70, 80) };
        // The panel covers 0 to −50 dB from top to bottom, so −10 lies 40 pixels below its upper
        // edge. Values outside stick to the edge.
        static float Y(float level) => Height + Math.Clamp(-level / 50, 0, 1) * Scale;
        foreach (var level in new[] { -10f, -20, -30, -40 })
            canvas.DrawLine(0, Y(level), Width, Y(level), gridLinePaint);
        var seconds = samples.Length / 2f / SoundClip.SampleRate;
        for (var t = 10; t < seconds; t += 10)
            canvas.DrawLine(Width * t / seconds, Height, Width * t / seconds, Height + (t % 60 == 0 ? Scale : 14),
                gridLinePaint);

        using var loudnessPaint = new SKPaint
            { Color = new SKColor(255, 190, 80), StrokeWidth = 2, IsAntialias = true };
        using var peakPaint = new SKPaint { Color = new SKColor(120, 200, 255) };
        var previousPoint = default(SKPoint?);
        for (var x = 0; x < Width; x += 3)
        {
            var windowMiddleFrameIndex = (long)(samples.Length / 2) * x / Width;
            // The window is at least 0.4 seconds long. For sounds over about four minutes it grows
            // to roughly the 3 pixels between two points, so that no part is left out.
            var halfWindowLength = Math.Max(SoundClip.SampleRate / 5, samples.Length / 4 / Width * 3);
            // Limited to the sound at both ends, so the first and last windows are shorter.
            // Doubling after the limits keeps left and right samples paired.
            var part = samples.AsSpan((int)Math.Max(0, windowMiddleFrameIndex - halfWindowLength) * 2,
                (int)(Math.Min(samples.Length / 2, windowMiddleFrameIndex + halfWindowLength)
                    - Math.Max(0, windowMiddleFrameIndex - halfWindowLength)) * 2).ToArray();
            var point = new SKPoint(x, Y(LoudnessMeterAndLimiter.GetAverageLoudness(part)));
            if (previousPoint is { } last) canvas.DrawLine(last, point, loudnessPaint);
            previousPoint = point;
            canvas.DrawRect(x, Y(20 * MathF.Log10(part.Max(Math.Abs) + 1e-9f)), 2, 2, peakPaint);
        }
    }

    /// <summary>Replaces the values by their Fourier transform.</summary>
    private static void ApplyFourierTransform(Complex[] values)
    {
        var size = values.Length;
        // Puts the values into bit-reversed order, which the in-place passes below rely on. j
        // counts along with i, but with its bits mirrored: for 8 values, 1 swaps with 4 and 3 with
        // 6. The test i < j keeps a pair from being swapped back.
        for (int i = 1, j = 0; i < size; i++)
        {
            var bit = size >> 1;
            for (; (j & bit) != 0; bit >>= 1) j ^= bit;
            j ^= bit;
            if (i < j) (values[i], values[j]) = (values[j], values[i]);
        }
        // Each pass joins pairs of finished transforms into ones twice as long, until a single one
        // covers the whole array.
        for (var length = 2; length <= size; length <<= 1)
        {
            var rotation = Complex.FromPolarCoordinates(1, -2 * Math.PI / length);
            for (var start = 0; start < size; start += length)
            {
                // Starts again at 1 for each block and turns by one rotation per step, which saves
                // calculating a sine and cosine each time.
                var factor = Complex.One;
                for (var k = 0; k < length / 2; k++)
                {
                    // Both terms are read before either place is overwritten, since the result
                    // goes into the same array.
                    var evenTerm = values[start + k];
                    var oddTerm = values[start + k + length / 2] * factor;
                    (values[start + k], values[start + k + length / 2]) = (evenTerm + oddTerm, evenTerm - oddTerm);
                    factor *= rotation;
                }
            }
        }
    }
}
