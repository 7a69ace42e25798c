/*
 * Synthesises engine sound sample by sample instead of playing recordings. EngineSound.Read turns
 * each recipe line into two wave tables and a set of constants, and a CarEngineSoundGenerator
 * reads these tables at a pace that follows the engine speed, then adds hiss, exhaust resonances,
 * a low-pass filter and whine tones. The classes need each other: the EngineSound constructor runs
 * a generator on itself to measure its loudness, so every other field must be filled before that
 * step. Generators only read the EngineSound and keep all running state themselves.
 */
namespace Engine;

/// <summary>The sound of one class of engines.</summary>
public sealed class EngineSound
{
    private const int WaveLength = 2048, HarmonicCount = 96;

    internal readonly float[] Power, ClosedThrottleWave;
    internal readonly float Red, Idle, HissVolume, MinFilterFrequency, MaxFilterFrequency;
    internal readonly float[] ExhaustFrequenciesAndDecibels;
    internal readonly (float Order, float Gain)[] WhineTones;
    internal float Gain = 1;

    public string Name { get; }

    private EngineSound(string line)
    {
        var words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        Name = words[0];
        // Each word after the name has the form key=number,number. A repeated key throws here, and
        // a missing one throws at its lookup below.
        var keys = words[1..].Select(word => word.Split('=')).ToDictionary(pair => pair[0],
            pair => pair[1].Split(',').Select(Curve.Number).ToArray());
        var firingAngles = keys["fire"];
        var firingStrengths = keys["amp"];
        var colour = keys["k"][0];
        Red = keys["red"][0];
        Idle = keys["idle"][0];
        ExhaustFrequenciesAndDecibels = keys["pipe"];
        MinFilterFrequency = keys["open"][0];
        MaxFilterFrequency = keys["open"][1];
        HissVolume = MathF.Pow(10, keys["hiss"][0] / 20);
        // The values come in pairs of order and decibels, so their count must be even. The pair
        // 12,-20 becomes order 12 with amplitude 0.1.
        WhineTones = [.. keys["whine"].Chunk(2).Select(pair => (pair[0], MathF.Pow(10, pair[1] / 20)))];
        Power = CreateWave(firingAngles, firingStrengths, colour, 1.3f);
        // With the throttle closed, every second firing has only 70 % of its strength and the
        // harmonics fade earlier and more steeply, which makes the sound uneven and duller.
        ClosedThrottleWave = CreateWave(firingAngles,
            [.. firingStrengths.Select((strength, i) => i % 2 == 1 ? strength * 0.7f : strength)], colour * 0.45f,
            1.7f);

        // Adjust the volume, so that all classes are equally loud
        // at full throttle and 85 % of the highest engine speed.
        var audioToMeasure = new float[SoundClip.SampleRate * 2];
        // Gain must still be 1 here, because Next multiplies by it. If one second measures -15
        // LUFS, Gain becomes 10^(-6/20), about 0.5.
        var soundGenerator = new CarEngineSoundGenerator(this, 1) { EngineSpeedFraction = 0.85f, Load = 1 };
        for (var n = 0; n < audioToMeasure.Length / 2; n++)
            audioToMeasure[n * 2] = audioToMeasure[n * 2 + 1] = soundGenerator.Next();
        Gain = MathF.Pow(10, (-21 - LoudnessMeterAndLimiter.GetAverageLoudness(audioToMeasure)) / 20);
    }

    public static IReadOnlyDictionary<string, EngineSound> Read(string file)
    {
        var sounds = new Dictionary<string, EngineSound>();
        RecipeFile.ReadLines(file, line =>
        {
            var sound = new EngineSound(line);
            sounds.Add(sound.Name, sound);
        });
        return sounds;
    }

    /// <summary>The waveform of two turns of the crankshaft, in which every cylinder fires once.</summary>
    private static float[] CreateWave(float[] firingAngles, float[] firingStrengths, float colour,
        float falloffExponent)
    {
        // The extra element repeats the first one, so that Next can interpolate after the last
        // sample without wrapping its index.
        var wave = new float[WaveLength + 1];
        for (var n = 1; n <= HarmonicCount; n++)
        {
            double realPart = 0, imaginaryPart = 0;
            for (var i = 0; i < firingAngles.Length; i++)
            {
                // One cycle is 720 degrees. Four equal firings at 0, 180, 360 and 540 cancel each
                // other except in harmonics 4, 8, 12 and so on, which gives the engine its pitch.
                var angle = -2 * Math.PI * n * firingAngles[i] / 720;
                realPart += firingStrengths[i] * Math.Cos(angle);
                imaginaryPart += firingStrengths[i] * Math.Sin(angle);
            }
            var level = Math.Sqrt(realPart * realPart + imaginaryPart * imaginaryPart)
                / (1 + Math.Pow(n / colour, falloffExponent));
            // The added phase grows with n, so the harmonics don't all peak at the same moment.
            var phase = Math.Atan2(imaginaryPart, realPart) + 0.9 * n * n / (n + 30.0);
            for (var s = 0; s < WaveLength; s++)
                wave[s] += (float)(level * Math.Cos(2 * Math.PI * n * s / WaveLength + phase));
        }
        // Scales the wave to an RMS level of 0.3. A nearly silent wave stays as it is, which
        // avoids a division by zero.
        var averageLevel = MathF.Sqrt(wave.Take(WaveLength).Sum(x => x * x) / WaveLength);
        if (averageLevel > 1e-6f)
            for (var s = 0; s < WaveLength; s++)
                wave[s] *= 0.3f / averageLevel;
        wave[WaveLength] = wave[0];
        return wave;
    }
}

/// <summary>
/// Generates the sound of one engine while it is played, because a
/// recording would sound unnatural at other engine speeds.
/// </summary>
public sealed class CarEngineSoundGenerator
{
    private readonly EngineSound _sound;
    private readonly float[] _whinePhases;
    private uint _seed;
    private float _cyclePhase, _randomCycleSpeedFactor = 1, _turnsPerSample, _smoothedSpeed, _smoothedLoad;
    /// <summary>
    /// These filters are structs that change their own state. Making the fields readonly would let
    /// each call work on a copy and lose that state.
    /// </summary>
    private StateVariableFilter _hissFilter, _lowPassFilter;
    private BiquadFilter _lowResonanceFilter, _highResonanceFilter;
    private int _samplesUntilUpdate;

    public CarEngineSoundGenerator(EngineSound sound, uint seed)
    {
        _sound = sound;
        // The lowest bit is set because the shifts and XORs in GetNoise would stay at zero forever
        // if they started there.
        _seed = seed * 2654435761 | 1;
        _whinePhases = new float[sound.WhineTones.Length];
        _hissFilter.Set(1500, 0.6f);
        _lowResonanceFilter = BiquadFilter.CreatePeakingFilter(sound.ExhaustFrequenciesAndDecibels[0],
            sound.ExhaustFrequenciesAndDecibels[1], 1.6f);
        _highResonanceFilter = BiquadFilter.CreatePeakingFilter(sound.ExhaustFrequenciesAndDecibels[2],
            sound.ExhaustFrequenciesAndDecibels[3], 2);
        _smoothedSpeed = _smoothedLoad = -1;
    }

    /// <summary>The engine speed as a share of the highest engine speed. It may be slightly above 1.</summary>
    public float EngineSpeedFraction { get; set; }

    /// <summary>The throttle, from 0 (closed) to 1 (full).</summary>
    public float Load { get; set; }

    private float GetNoise()
    {
        _seed ^= _seed << 13;
        _seed ^= _seed >> 17;
        _seed ^= _seed << 5;
        return (int)_seed / 2147483648f;
    }

    public float Next()
    {
        // The constructor sets -1 as a mark for "not started". The first sample takes over the
        // current speed and load, so the sound doesn't glide up from zero.
        if (_smoothedSpeed < 0)
        {
            _smoothedSpeed = EngineSpeedFraction;
            _smoothedLoad = Load;
        }
        // Runs on the first call, which gives the low-pass filter its factors, and then on every
        // 32nd sample. The smoothing factors below depend on this interval.
        if (_samplesUntilUpdate-- == 0)
        {
            _samplesUntilUpdate = 31;
            _smoothedSpeed += (EngineSpeedFraction - _smoothedSpeed) * 0.019f; // time constant: 35 ms
            _smoothedLoad += (Load - _smoothedLoad) * 0.0165f; // time constant: 40 ms
            _lowPassFilter.Set(_sound.MinFilterFrequency
                * MathF.Pow(_sound.MaxFilterFrequency / _sound.MinFilterFrequency,
                    (0.25f + 0.75f * _smoothedLoad) * _smoothedSpeed), 0.707f);
        }

        var turnsPerSample = Math.Max(_smoothedSpeed * _sound.Red, _sound.Idle) / 60 / SoundClip.SampleRate;
        // The wave holds two turns, hence the half. The random factor changes only when a cycle
        // ends, so the pitch never jumps within one.
        _cyclePhase += turnsPerSample / 2 * _randomCycleSpeedFactor;
        if (_cyclePhase >= 1)
        {
            _cyclePhase -= 1;
            _randomCycleSpeedFactor = 1 + 0.004f * GetNoise();
        }
        var place = _cyclePhase * 2048;
        var index = (int)place;
        var share = place - index;
        var fullThrottleSample = _sound.Power[index] + (_sound.Power[index + 1] - _sound.Power[index]) * share;
        var closedThrottleSample = _sound.ClosedThrottleWave[index]
            + (_sound.ClosedThrottleWave[index + 1] - _sound.ClosedThrottleWave[index]) * share;

        var x = fullThrottleSample * _smoothedLoad + 0.55f * closedThrottleSample * (1 - _smoothedLoad);
        // The hiss grows with the momentary level of the engine wave and so pulses with the
        // firings; 0.12 keeps some of it between them.
        x += _hissFilter.BandPass(GetNoise()) * _sound.HissVolume * (1.6f * Math.Abs(x) + 0.12f)
            * (0.4f + 0.6f * _smoothedLoad);
        x = _highResonanceFilter.Next(_lowResonanceFilter.Next(x));
        x = 0.7f * MathF.Tanh(1.5f * x);
        x = _lowPassFilter.Low(x);

        _turnsPerSample = turnsPerSample;
        // The whine is added after the distortion and the low-pass filter, so neither alters it.
        // Keeping the phases below 1 preserves their precision during long play.
        for (var i = 0; i < _whinePhases.Length; i++)
        {
            var (order, gain) = _sound.WhineTones[i];
            _whinePhases[i] += _turnsPerSample * order;
            _whinePhases[i] -= MathF.Floor(_whinePhases[i]);
            x += MathF.Sin(_whinePhases[i] * MathF.Tau) * gain * (0.35f + 0.65f * _smoothedLoad);
        }
        return x * (0.45f + 0.55f * _smoothedSpeed) * _sound.Gain;
    }
}
