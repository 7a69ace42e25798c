namespace Engine;

/// <summary>One note or hit of a layer: when it starts, and how it sounds.</summary>
internal readonly record struct Strike(float At)
{
    /// <summary>The frequency in Hz; 0 for the layer's own.</summary>
    public float Note { get; init; }

    public float Before { get; init; }
    public float Ratio { get; init; } = 1;
    public float Gain { get; init; }    // dB
    public float Pan { get; init; }
    public float Length { get; init; }
    public float Strength { get; init; } = 1;

    /// <summary>The level of reverb that the calling layer asks for, in dB; null for this layer's own.</summary>
    public string? Room { get; init; }
}

/// <summary>The mixed sound in three buffers: the direct sound, and the signals sent to reverb and echo.</summary>
internal sealed class Buses(int frames)
{
    public readonly float[] Dry = new float[frames * 2], Room = new float[frames * 2], Echo = new float[frames * 2];
    public bool HasRoom, HasEcho;
    public int Frames => frames;

    public void Clear()
    {
        Array.Clear(Dry);
        Array.Clear(Room);
        Array.Clear(Echo);
        HasRoom = HasEcho = false;
    }

    public void Add(Buses other)
    {
        for (var i = 0; i < Dry.Length; i++)
        {
            Dry[i] += other.Dry[i];
            Room[i] += other.Room[i];
            Echo[i] += other.Echo[i];
        }
        HasRoom |= other.HasRoom;
        HasEcho |= other.HasEcho;
    }
}

/// <summary>Renders the layers of sound recipes: oscillators, noise, struck objects, voices and engines.</summary>
internal sealed partial class Synth(IReadOnlyDictionary<string, string> voices, IReadOnlyDictionary<string, EngineSound> engines, int seed)
{
    private const int Control = 32;
    private const float Rate = SoundClip.Rate;

    private static readonly Dictionary<string, (float Ratio, float Gain, float Decay)[]> Bodies = new()
    {
        ["wood"] = [(1, 0, 1), (2.57f, -6, .5f), (4.95f, -12, .3f)],
        ["metal"] = [(1, 0, 1), (2.76f, -3, .55f), (5.4f, -7, .32f), (8.93f, -12, .2f)],
        ["glass"] = [(1, 0, 1), (2.32f, -5, .7f), (4.25f, -9, .45f), (6.63f, -14, .3f)],
        ["skin"] = [(1, 0, 1), (1.59f, -4, .7f), (2.14f, -7, .55f), (2.65f, -10, .4f)],
    };

    private static readonly Dictionary<char, (float, float, float)> Vowels = new()
    {
        ['a'] = (730, 1090, 2440), ['e'] = (530, 1840, 2480), ['i'] = (300, 2250, 2950), ['o'] = (570, 840, 2410), ['u'] = (320, 870, 2240),
    };

    private uint _seed = (uint)seed * 2654435761 | 1;

    /// <summary>
    /// The samples of the note that is being rendered. They are reused, because
    /// a piece has thousands of notes, which would leave gigabytes behind.
    /// </summary>
    private float[] _strike = [];

    /// <summary>A random number from 0 to 1.</summary>
    private float Chance()
    {
        _seed ^= _seed << 13;
        _seed ^= _seed >> 17;
        _seed ^= _seed << 5;
        return _seed / 4294967296f;
    }

    private float Noise() => Chance() * 2 - 1;

    private static float Gain(float decibels) => MathF.Pow(10, decibels / 20);

    public void Play(Layer[] layers, Buses buses, bool loop)
    {
        foreach (var layer in layers) Play(layer, new Strike(0), buses, loop);
    }

    /// <summary>Renders a layer with all its repetitions, starting at the given note.</summary>
    public void Play(Layer layer, Strike from, Buses buses, bool loop)
    {
        foreach (var strike in Strikes(layer, from, buses.Frames / Rate))
        {
            if (strike.At * Rate >= buses.Frames) continue;
            if (voices.TryGetValue(layer.Source, out var recipe))
                foreach (var part in Layer.Parse(recipe))
                    Play(part, strike with { Room = layer.Has("rv") ? layer.Text("rv") : strike.Room }, buses, loop);
            else if (layer.Source == "speak") Speak(layer, strike, buses);
            else Render(layer, strike, buses, loop);
        }
    }

    private IEnumerable<Strike> Strikes(Layer layer, Strike given, float whole)
    {
        var isVoice = voices.ContainsKey(layer.Source);
        var start = given with { At = given.At + layer.Number("at", 0), Length = layer.Has("len") ? layer.Number("len", 0) : given.Length };
        if (isVoice)
            start = start with
            {
                Ratio = start.Ratio * layer.Number("x", 1),
                Gain = start.Gain + layer.Number("g", 0),
                Pan = layer.Has("pan") ? layer.Number("pan", 0) : start.Pan,
                Note = layer.Has("f") ? layer.Number("f", 0) : start.Note,
            };

        float up = layer.Number("up", 0), fade = layer.Number("fade", 0), fan = layer.Number("fan", 0), stray = layer.Number("rnd", 0);
        Strike Nth(int i, int count, float at, float note = 0) => start with
        {
            At = start.At + at,
            Note = note > 0 ? note : start.Note,
            Gain = start.Gain + fade * i,
            Ratio = start.Ratio * MathF.Pow(2, (up * i + stray * Noise()) / 12),
            Pan = count > 1 && fan != 0 ? start.Pan + fan * (2f * i / (count - 1) - 1) : start.Pan,
        };

        if (layer.Has("on"))
        {
            var steps = layer.Text("on").Split(',');
            var every = layer.Number("every", 0.1f);
            for (var i = 0; i < steps.Length; i++)
                if (steps[i] != "-")
                    foreach (var note in steps[i].Split('&')) yield return Nth(i, steps.Length, i * every, Curve.Number(note));
        }
        else if (layer.Has("n"))
        {
            var count = (int)layer.Number("n", 1);
            var every = layer.Glide("every", 0.1f, count - 1);
            for (float i = 0, at = 0; i < count; at += every.At(i), i++) yield return Nth((int)i, count, at);
        }
        else if (layer.Has("rate"))
        {
            var seconds = layer.Number("for", whole);
            var rate = layer.Glide("rate", 1, seconds);
            float quieter = layer.Number("grnd", 6), spread = layer.Number("spread", 0.8f);
            for (var at = 0f; ;)
            {
                at -= MathF.Log(1 - Chance() * 0.9999f) / rate.At(at);
                if (at >= seconds) break;
                yield return Nth(0, 1, at) with { Gain = start.Gain - quieter * Chance(), Pan = Math.Clamp(start.Pan + spread * Noise(), -1, 1) };
            }
        }
        else yield return Nth(0, 1, 0);
    }

    private void Render(Layer layer, Strike strike, Buses buses, bool loop)
    {
        var whole = buses.Frames / Rate - strike.At;
        float attack = layer.Number("a", .002f), hold = layer.Number("h", 0), decay = layer.Number("d", .2f), sustain = layer.Number("s", 0);
        var gate = strike.Length > 0 ? strike.Length : sustain > 0 ? whole : float.PositiveInfinity;
        var release = layer.Number("r", sustain > 0 ? .1f : decay);
        var kind = layer.Source;
        if (kind == "pass") gate = strike.Length > 0 ? strike.Length : layer.Number("len", 2.6f);
        var seconds = Math.Min(whole, kind == "pass" ? gate
            : Math.Min(gate + release * 1.3f, sustain > 0 ? float.PositiveInfinity : attack + hold + decay * 1.3f));
        if (loop && sustain > 0 && strike.Length == 0) seconds = whole;
        var frames = Math.Min((int)(seconds * Rate), buses.Frames - (int)(strike.At * Rate));
        if (frames <= 0) return;

        if (_strike.Length < frames * 2) _strike = new float[frames * 2];
        var sound = _strike.AsSpan(0, frames * 2);
        sound.Clear();
        switch (kind)
        {
            case "hit": Hit(layer, strike, sound); break;
            case "pass": Pass(layer, strike, sound); break;
            case "engine": Engine(layer, strike, sound, seconds); break;
            default: Oscillate(layer, strike, sound, seconds); break;
        }
        Shape(layer, strike, sound, seconds);
        if (kind is not ("hit" or "pass")) Envelope(sound, attack, hold, decay, sustain, gate, release);
        Send(layer, strike, sound, seconds, buses);
    }

    private static void Envelope(Span<float> sound, float attack, float hold, float decay, float sustain, float gate, float release)
    {
        var fall = MathF.Pow(10, -3 / (Math.Max(decay, .001f) * Rate));
        var end = MathF.Pow(10, -3 / (Math.Max(release, .001f) * Rate));
        float above = 1 - sustain, after = 1;
        var (rise, flat, shut) = ((int)(attack * Rate), (int)((attack + hold) * Rate), gate * Rate);
        for (var n = 0; n < sound.Length / 2; n++)
        {
            float level;
            if (n < rise) level = (float)n / rise;
            else if (n < flat) level = 1;
            else
            {
                level = sustain + above;
                above *= fall;
            }
            if (n > shut) level *= after *= end;
            sound[n * 2] *= level;
            sound[n * 2 + 1] *= level;
        }
    }

    /// <summary>Applies the layer's filters and distortion. The frequencies of the filters may change over time.</summary>
    private static void Shape(Layer layer, Strike strike, Span<float> sound, float seconds)
    {
        bool hasHigh = layer.Has("hp"), hasBand = layer.Has("bp"), hasLow = layer.Has("lp");
        if (!hasHigh && !hasBand && !hasLow && !layer.Has("dr")) return;

        Curve high = layer.Glide("hp", 0, seconds), band = layer.Glide("bp", 0, seconds), low = layer.Glide("lp", 0, seconds);
        var q = layer.Number("q", .707f);
        var (swayRate, swayDepth) = layer.Pair("lfo");
        var drive = layer.Number("dr", 0);
        var toNote = strike.Note > 0 ? MathF.Pow(strike.Note / 261.6f, layer.Number("key", 0)) : 1;
        var open = .55f + .45f * strike.Strength;
        Span<StateFilter> highs = stackalloc StateFilter[2], bands = stackalloc StateFilter[2], lows = stackalloc StateFilter[2];
        for (var n = 0; n < sound.Length / 2; n++)
        {
            if (n % Control == 0)
            {
                var time = n / Rate;
                var sway = swayDepth > 0 ? MathF.Pow(2, swayDepth * MathF.Sin(MathF.Tau * swayRate * (time + strike.At))) : 1;
                for (var side = 0; side < 2; side++)
                {
                    if (hasHigh) highs[side].Set(high.At(time), .707f);
                    if (hasBand) bands[side].Set(band.At(time) * strike.Ratio * (hasLow ? 1 : sway), q);
                    if (hasLow) lows[side].Set(low.At(time) * toNote * sway * open, layer.Has("bp") ? .707f : q);
                }
            }
            for (var side = 0; side < 2; side++)
            {
                ref var x = ref sound[n * 2 + side];
                if (hasHigh) x = highs[side].High(x);
                if (hasBand) x = bands[side].Band(x);
                if (hasLow) x = lows[side].Low(x);
                if (drive > 0) x = MathF.Tanh(x * drive) / MathF.Tanh(Math.Min(drive, 3));
            }
        }
    }

    private static void Send(Layer layer, Strike strike, Span<float> sound, float seconds, Buses buses)
    {
        var gain = Gain(layer.Number("g", 0) + strike.Gain) * strike.Strength;
        var pan = layer.Glide("pan", 0, seconds);
        var (tremble, depth) = layer.Pair("trem");
        var roomText = strike.Room ?? layer.Text("rv");
        float room = roomText.Length > 0 ? Gain(Curve.Number(roomText)) : 0, echo = layer.Has("dl") ? Gain(layer.Number("dl", 0)) : 0;
        buses.HasRoom |= room > 0;
        buses.HasEcho |= echo > 0;
        var at = (int)(strike.At * Rate) * 2;
        float left = 1, right = 1;
        for (var n = 0; n < sound.Length / 2; n++)
        {
            if (n % Control == 0)
            {
                var angle = (Math.Clamp(pan.At(n / Rate) + strike.Pan, -1, 1) + 1) * MathF.PI / 4;
                var level = gain * (depth > 0 ? 1 - depth * (.5f + .5f * MathF.Sin(MathF.Tau * tremble * n / Rate)) : 1);
                (left, right) = (MathF.Cos(angle) * 1.41421f * level, MathF.Sin(angle) * 1.41421f * level);
            }
            float l = sound[n * 2] * left, r = sound[n * 2 + 1] * right;
            var place = at + n * 2;
            buses.Dry[place] += l;
            buses.Dry[place + 1] += r;
            if (room > 0)
            {
                buses.Room[place] += l * room;
                buses.Room[place + 1] += r * room;
            }
            if (echo > 0)
            {
                buses.Echo[place] += l * echo;
                buses.Echo[place + 1] += r * echo;
            }
        }
    }
}
