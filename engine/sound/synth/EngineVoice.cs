/*
 * Produces the running sound of an engine from a short recipe. EngineSound.Read builds one
 * EngineSound per recipe line, with a wave table for full throttle (Power) and one for the closed
 * throttle (Overrun). An EngineVoice blends the two by load and passes the result through noise,
 * resonances, distortion and a low-pass filter. Callers set Rev and Load and then call Next once
 * per sample; both values are smoothed, so they may change in jumps.
 */
namespace Engine;

/// <summary>The sound of one class of engines.</summary>
public sealed class EngineSound
{
    private const int Size = 2048, Harmonics = 96;

    internal readonly float[] Power, Overrun;
    internal readonly float Red, Idle, Hiss, OpenFrom, OpenTo;
    internal readonly float[] Pipe;
    internal readonly (float Order, float Gain)[] Whine;
    /// <summary>
    /// Stays 1 until the constructor has measured the loudness, because the voice used for that
    /// already multiplies by it.
    /// </summary>
    internal float Gain = 1;

    public string Name { get; }

    private EngineSound(string line)
    {
        var words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        Name = words[0];
        var keys = words[1..].Select(word => word.Split('=')).ToDictionary(pair => pair[0], pair => pair[1].Split(',').Select(Curve.Number).ToArray());
        var (fire, strengths, colour) = (keys["fire"], keys["amp"], keys["k"][0]);
        (Red, Idle, Pipe) = (keys["red"][0], keys["idle"][0], keys["pipe"]);
        (OpenFrom, OpenTo) = (keys["open"][0], keys["open"][1]);
        Hiss = MathF.Pow(10, keys["hiss"][0] / 20);
        // Takes the values in twos, an order in turns of the shaft and a level in decibels, so an
        // odd count throws.
        Whine = [.. keys["whine"].Chunk(2).Select(pair => (pair[0], MathF.Pow(10, pair[1] / 20)))];
        Power = Cycle(fire, strengths, colour, 1.3f);
        Overrun = Cycle(fire, [.. strengths.Select((strength, i) => i % 2 == 1 ? strength * 0.7f : strength)], colour * 0.45f, 1.7f);

        // Adjust the volume, so that all classes are equally loud at full throttle and 85 % of the highest engine speed.
        var probe = new float[SoundClip.Rate * 2];
        var voice = new EngineVoice(this, 1) { Rev = 0.85f, Load = 1 };
        for (var n = 0; n < probe.Length / 2; n++) probe[n * 2] = probe[n * 2 + 1] = voice.Next();
        Gain = MathF.Pow(10, (-21 - Loudness.OfWhole(probe)) / 20);
    }

    /// <summary>
    /// Skips empty lines and those that start with #. Two lines with the same name throw.
    /// </summary>
    public static IReadOnlyDictionary<string, EngineSound> Read(string file) =>
        File.ReadLines(file).Where(line => line.Length > 0 && line[0] != '#').Select(line => new EngineSound(line)).ToDictionary(sound => sound.Name);

    /// <summary>The waveform of two turns of the crankshaft, in which every cylinder fires once.</summary>
    private static float[] Cycle(float[] fire, float[] strengths, float colour, float slope)
    {
        // One element longer than the cycle: the last repeats the first, so at + 1 is valid in
        // Next even for the last sample.
        var wave = new float[Size + 1];
        for (var n = 1; n <= Harmonics; n++)
        {
            double re = 0, im = 0;
            for (var i = 0; i < fire.Length; i++)
            {
                var angle = -2 * Math.PI * n * fire[i] / 720;
                re += strengths[i] * Math.Cos(angle);
                im += strengths[i] * Math.Sin(angle);
            }
            // Dampens high harmonics: at n = colour the level is halved, and a larger slope makes
            // it fall faster beyond that.
            var level = Math.Sqrt(re * re + im * im) / (1 + Math.Pow(n / colour, slope));
            var phase = Math.Atan2(im, re) + 0.9 * n * n / (n + 30.0);
            for (var s = 0; s < Size; s++) wave[s] += (float)(level * Math.Cos(2 * Math.PI * n * s / Size + phase));
        }
        // Brings both tables to the same RMS level of 0.3, whatever the number and strength of the
        // firings.
        var rms = MathF.Sqrt(wave.Take(Size).Sum(x => x * x) / Size);
        if (rms > 1e-6f)
            for (var s = 0; s < Size; s++) wave[s] *= 0.3f / rms;
        wave[Size] = wave[0];
        return wave;
    }
}

/// <summary>Generates the sound of one engine while it runs, because a recording played at other pitches sounds like a toy.</summary>
public sealed class EngineVoice
{
    private readonly EngineSound _sound;
    private readonly float[] _whine;
    private uint _seed;
    private float _phase, _length = 1, _shaft, _rev, _load;
    private StateFilter _hiss, _open;
    /// <summary>
    /// Mutable structs that hold the past samples of this voice. They must not be readonly, or Next
    /// would change only copies.
    /// </summary>
    private Biquad _low, _high;
    private int _control;

    public EngineVoice(EngineSound sound, uint seed)
    {
        _sound = sound;
        _seed = seed * 2654435761 | 1;
        _whine = new float[sound.Whine.Length];
        _hiss.Set(1500, 0.6f);
        _low = Biquad.Bell(sound.Pipe[0], sound.Pipe[1], 1.6f);
        _high = Biquad.Bell(sound.Pipe[2], sound.Pipe[3], 2);
        // A negative speed tells Next to copy Rev and Load at the first sample instead of gliding
        // towards them.
        _rev = _load = -1;
    }

    /// <summary>The engine speed as a share of its highest one. It may be slightly above 1.</summary>
    public float Rev { get; set; }

    /// <summary>The throttle, from 0 (closed) to 1 (full).</summary>
    public float Load { get; set; }

    private float Noise()
    {
        _seed ^= _seed << 13;
        _seed ^= _seed >> 17;
        _seed ^= _seed << 5;
        // Reading the bits as a signed number gives noise from -1 to just below 1.
        return (int)_seed / 2147483648f;
    }

    public float Next()
    {
        if (_rev < 0) (_rev, _load) = (Rev, Load);
        if (_control-- == 0)
        {
            _control = 31;
            _rev += (Rev - _rev) * 0.019f;      // time constant: 35 ms
            _load += (Load - _load) * 0.0165f;   // time constant: 40 ms
            // Moves evenly in pitch between the two limits. From 500 to 8000 Hz, an exponent of
            // 0.5 gives 2000 Hz. At full load and full speed it reaches OpenTo.
            _open.Set(_sound.OpenFrom * MathF.Pow(_sound.OpenTo / _sound.OpenFrom, (0.25f + 0.75f * _load) * _rev), 0.707f);
        }

        // Red and Idle are in turns per minute. The speed never falls below Idle, even when Rev is
        // 0.
        var turns = Math.Max(_rev * _sound.Red, _sound.Idle) / 60 / SoundClip.Rate;    // per sample
        _phase += turns / 2 * _length;
        if (_phase >= 1)
        {
            _phase -= 1;
            // Each cycle runs up to 0.4 % faster or slower than the last setting of the speed, so
            // the tone isn't perfectly regular.
            _length = 1 + 0.004f * Noise();
        }
        var place = _phase * 2048;
        var at = (int)place;
        var share = place - at;
        var power = _sound.Power[at] + (_sound.Power[at + 1] - _sound.Power[at]) * share;
        var overrun = _sound.Overrun[at] + (_sound.Overrun[at + 1] - _sound.Overrun[at]) * share;

        var x = power * _load + 0.55f * overrun * (1 - _load);
        x += _hiss.Band(Noise()) * _sound.Hiss * (1.6f * Math.Abs(x) + 0.12f) * (0.4f + 0.6f * _load);
        x = _high.Next(_low.Next(x));
        // Limits the signal softly to 0.7 in either direction. The low-pass filter comes next, so
        // it also softens the overtones that this adds.
        x = 0.7f * MathF.Tanh(1.5f * x);
        x = _open.Low(x);

        _shaft = turns;
        for (var i = 0; i < _whine.Length; i++)
        {
            var (order, gain) = _sound.Whine[i];
            _whine[i] += _shaft * order;
            // Keeps only the fraction of a turn, because a growing float would lose precision and
            // the tone its purity.
            _whine[i] -= MathF.Floor(_whine[i]);
            x += MathF.Sin(_whine[i] * MathF.Tau) * gain * (0.35f + 0.65f * _load);
        }
        // The volume rises with speed, from 45 % at 0 to 100 % at the highest speed.
        return x * (0.45f + 0.55f * _rev) * _sound.Gain;
    }
}
