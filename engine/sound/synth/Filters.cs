namespace Engine;

/// <summary>
/// A sound filter that lets low, middle or high frequencies through. Its frequency may
/// change while the sound is played (state-variable filter with 12 dB per octave).
/// </summary>
internal struct StateVariableFilter
{
    private float _frequencyFactor, _damping, _inputFactor, _lowPassState, _bandPassState;

    public void Set(float frequency, float q)
    {
        _frequencyFactor = MathF.Tan(MathF.PI * Math.Clamp(frequency, 10, 23_000) / SoundClip.SampleRate);
        _damping = 1 / q;
        _inputFactor = 1 / (1 + _frequencyFactor * (_frequencyFactor + _damping));
    }

    private (float Low, float Band) Step(float x)
    {
        var bandPassOutput = _inputFactor * (_bandPassState + _frequencyFactor * (x - _lowPassState));
        var lowPassOutput = _lowPassState + _frequencyFactor * bandPassOutput;
        _bandPassState = 2 * bandPassOutput - _bandPassState;
        _lowPassState = 2 * lowPassOutput - _lowPassState;
        return (lowPassOutput, bandPassOutput);
    }

    public float Low(float x) => Step(x).Low;

    public float High(float x)
    {
        var (low, band) = Step(x);
        return x - _damping * band - low;
    }

    /// <summary>The band-pass output, scaled so that the middle of the band keeps its level.</summary>
    public float BandPass(float x) => Step(x).Band * _damping;
}

/// <summary>
/// A sound filter whose frequency doesn't change (second order). The parameters are the factors of its formula.
/// </summary>
internal struct BiquadFilter(double b0, double b1, double b2, double a1, double a2)
{
    private double _previousInput, _secondPreviousInput, _previousOutput, _secondPreviousOutput;

    /// <summary>A filter that raises or lowers the frequencies round a centre (peaking equaliser).</summary>
    public static BiquadFilter CreatePeakingFilter(float frequency, float decibels, float q)
    {
        double a = Math.Pow(10, decibels / 40), w = 2 * Math.PI * frequency / SoundClip.SampleRate;
        double alpha = Math.Sin(w) / (2 * q), cos = Math.Cos(w), a0 = 1 + alpha / a;
        return new((1 + alpha * a) / a0, -2 * cos / a0, (1 - alpha * a) / a0, -2 * cos / a0, (1 - alpha / a) / a0);
    }

    public float Next(float x)
    {
        var y = b0 * x + b1 * _previousInput + b2 * _secondPreviousInput - a1 * _previousOutput
            - a2 * _secondPreviousOutput;
        _secondPreviousInput = _previousInput;
        _previousInput = x;
        _secondPreviousOutput = _previousOutput;
        _previousOutput = y;
        return (float)y;
    }
}

/// <summary>Adds the reverberation of a room, made by eight delay lines that feed each other.</summary>
internal static class Reverb
{
    private static readonly int[] DelaysInSamples = [1433, 1601, 1867, 2053, 2251, 2399, 2617, 2797];

    public static void Add(float[] input, float[] output, float decaySeconds, float maxFrequency = 5200)
    {
        var size = Math.Min(0.45f + 0.3f * decaySeconds, 1.25f);
        var delayLines = new float[8][];
        var writePositions = new int[8];
        var feedback = new float[8];
        var low = new float[8];
        var delayVariations = new float[8];
        for (var i = 0; i < 8; i++)
        {
            var length = DelaysInSamples[i] * size;
            delayLines[i] = new float[(int)length + 24];
            feedback[i] = MathF.Pow(10, -3 * length / (SoundClip.SampleRate * decaySeconds));
            delayVariations[i] = MathF.Tau * (0.3f + i * 0.07f) / SoundClip.SampleRate;
        }
        var lowPassFactor = 1 - MathF.Exp(-MathF.Tau * maxFrequency / SoundClip.SampleRate);
        StateVariableFilter left = default, right = default;
        left.Set(150, 0.707f);
        right.Set(150, 0.707f);
        Span<float> delayedSamples = stackalloc float[8];

        for (var n = 0; n < input.Length / 2; n++)
        {
            float leftInput = left.High(input[n * 2]), rightInput = right.High(input[n * 2 + 1]), sum = 0;
            for (var i = 0; i < 8; i++)
            {
                var delayLine = delayLines[i];
                // Vary the lengths of the delays a little, otherwise the reverb would ring at fixed pitches.
                var back = delayLine.Length - 12 + 10 * MathF.Sin(n * delayVariations[i] + i);
                var place = writePositions[i] - back;
                if (place < 0) place += delayLine.Length;
                var first = (int)place;
                var share = place - first;
                if (first >= delayLine.Length) first -= delayLine.Length;
                var second = first + 1 < delayLine.Length ? first + 1 : 0;
                low[i] += lowPassFactor * (delayLine[first] + (delayLine[second] - delayLine[first]) * share - low[i]);
                delayedSamples[i] = low[i] * feedback[i];
                sum += delayedSamples[i];
            }
            for (var i = 0; i < 8; i++)
            {
                delayLines[i][writePositions[i]] = delayedSamples[i] - sum / 4 + (i % 2 == 0 ? leftInput : rightInput);
                if (++writePositions[i] == delayLines[i].Length) writePositions[i] = 0;
                output[n * 2 + i % 2] += delayedSamples[i] * 0.5f;
            }
        }
    }
}

/// <summary>Adds an echo that alternates between left and right.</summary>
internal static class Echo
{
    public static void Add(float[] input, float[] output, float seconds)
    {
        var length = (int)(seconds * SoundClip.SampleRate);
        float[] left = new float[length], right = new float[length];
        StateVariableFilter leftHighPass = default,
            leftLowPass = default,
            rightHighPass = default,
            rightLowPass = default;
        leftHighPass.Set(280, 0.707f);
        rightHighPass.Set(280, 0.707f);
        leftLowPass.Set(2600, 0.707f);
        rightLowPass.Set(2600, 0.707f);
        for (int n = 0, position = 0; n < input.Length / 2; n++)
        {
            float leftEcho = left[position], rightEcho = right[position];
            output[n * 2] += leftEcho;
            output[n * 2 + 1] += rightEcho;
            left[position] =
                leftLowPass.Low(leftHighPass.High((input[n * 2] + input[n * 2 + 1]) * 0.7f + rightEcho * 0.42f));
            right[position] = rightLowPass.Low(rightHighPass.High(leftEcho * 0.42f));
            if (++position == length) position = 0;
        }
    }
}

/// <summary>Measures how loud a sound seems to a listener, and limits its peaks.</summary>
public static class LoudnessMeterAndLimiter
{
    private static double[] GetWeightedPower(ReadOnlySpan<float> samples, int block)
    {
        var shelfFilters = new[] { CreateShelfFilter(), CreateShelfFilter() };
        var highPassFilters = new[] { High(), High() };
        var blockPowers = new double[Math.Max(1, samples.Length / 2 / block)];
        for (var n = 0; n < blockPowers.Length * block && n * 2 + 1 < samples.Length; n++)
        for (var side = 0; side < 2; side++)
        {
            var x = highPassFilters[side].Next(shelfFilters[side].Next(samples[n * 2 + side]));
            blockPowers[n / block] += (double)x * x / block;
        }
        return blockPowers;

        static BiquadFilter CreateShelfFilter() => new(1.53512485958697, -2.69169618940638, 1.19839281085285,
            -1.69065929318241, 0.73248077421585);

        static BiquadFilter High() => new(1, -2, 1, -1.99004745483398, 0.99007225036621);
    }

    private static float ToLufs(double power) => (float)(-0.691 + 10 * Math.Log10(power + 1e-12));

    /// <summary>The loudness of the loudest tenth of a second, in LUFS. Use it to compare single sounds.</summary>
    public static float GetPeakLoudness(ReadOnlySpan<float> samples)
    {
        var parts = GetWeightedPower(samples, SoundClip.SampleRate / 50);
        var max = 0.0;
        for (var i = 0; i < parts.Length; i++)
        {
            var sum = 0.0;
            for (var k = i; k < Math.Min(i + 5, parts.Length); k++) sum += parts[k];
            max = Math.Max(max, sum / 5);
        }
        return ToLufs(max);
    }

    /// <summary>The average loudness in LUFS, without silent parts. Use it to compare music and loops.</summary>
    public static float GetAverageLoudness(ReadOnlySpan<float> samples)
    {
        var parts = GetWeightedPower(samples, SoundClip.SampleRate / 10);
        var blockPowers = new List<double>();
        for (var i = 0; i + 4 <= parts.Length; i++)
            blockPowers.Add((parts[i] + parts[i + 1] + parts[i + 2] + parts[i + 3]) / 4);
        if (blockPowers.Count == 0) return GetPeakLoudness(samples);
        var audibleBlockPowers = blockPowers.Where(power => ToLufs(power) > -70).DefaultIfEmpty(1e-12).ToList();
        var gate = ToLufs(audibleBlockPowers.Average()) - 10;
        return ToLufs(audibleBlockPowers.Where(power => ToLufs(power) > gate).DefaultIfEmpty(1e-12).Average());
    }

    /// <summary>
    /// How the power of a sound is spread over five frequency bands, with borders
    /// at 100, 400, 1,600 and 5,000 Hz. In dB relative to the total power.
    /// </summary>
    public static float[] GetBandLevels(ReadOnlySpan<float> samples)
    {
        Span<StateVariableFilter> filters = stackalloc StateVariableFilter[8];
        float[] bandBorders = [100, 400, 1600, 5000];
        for (var i = 0; i < 8; i++) filters[i].Set(bandBorders[i / 2], .707f);
        var powerByBand = new double[5];
        for (var n = 0; n < samples.Length; n += 2)
        {
            var monoSample = (samples[n] + samples[n + 1]) / 2;
            for (var i = 0; i < 4; i++)
            {
                var low = filters[i * 2].Low(monoSample);
                powerByBand[i] += low * low;
                monoSample = filters[i * 2 + 1].High(monoSample);
            }
            powerByBand[4] += monoSample * monoSample;
        }
        var whole = powerByBand.Sum() + 1e-12;
        return [.. powerByBand.Select(part => (float)(10 * Math.Log10(part / whole + 1e-9)))];
    }

    public static void Scale(Span<float> samples, float decibels)
    {
        var gain = MathF.Pow(10, decibels / 20);
        for (var i = 0; i < samples.Length; i++) samples[i] *= gain;
    }

    /// <summary>Keeps peaks below −1.5 dB by lowering the volume shortly before and after them.</summary>
    public static void LimitPeaks(Span<float> samples)
    {
        const float maxAmplitude = 0.841f;
        const int ahead = SoundClip.SampleRate / 400;
        var frameCount = samples.Length / 2;
        var gains = new float[frameCount];
        var hasPeaks = false;
        for (var n = 0; n < frameCount; n++)
        {
            var peak = Math.Max(Math.Abs(samples[n * 2]), Math.Abs(samples[n * 2 + 1]));
            gains[n] = peak > maxAmplitude ? maxAmplitude / peak : 1;
            hasPeaks |= peak > maxAmplitude;
        }
        if (!hasPeaks) return;

        // The volume falls shortly before a peak and recovers slowly after it.
        for (var n = frameCount - 2; n >= 0; n--) gains[n] = Math.Min(gains[n], gains[n + 1] + 1f / ahead);
        for (var n = 1; n < frameCount; n++)
            gains[n] = Math.Min(gains[n], gains[n - 1] + 1f / (SoundClip.SampleRate / 12));
        for (var n = 0; n < frameCount; n++)
        {
            samples[n * 2] *= gains[n];
            samples[n * 2 + 1] *= gains[n];
        }
    }
}
