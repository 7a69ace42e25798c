/*
 * Turns sound recipes into stereo audio. Play expands a layer into its repeated notes, and a note
 * of an instrument goes back through Play for each layer of that instrument's recipe, until a
 * source is reached that can be rendered. Render then fills one shared scratch buffer with the
 * note, filters it, shapes its volume and lets Send add it to the buses. Because that buffer and
 * the random state belong to the Synth, notes must be rendered one after another, and changing the
 * order of the random draws changes the sound.
 */
namespace Engine;

/// <summary>One note or hit of a layer: when it starts, and how it sounds.</summary>
internal readonly record struct PlayedNote(float At)
{
    /// <summary>The frequency in Hz; 0 to use the frequency in the layer's settings.</summary>
    public float Frequency { get; init; }

    public float PreviousFrequency { get; init; }
    /// <summary>
    /// Ratios multiply when instruments are nested, whereas gains in dB add up.
    /// </summary>
    public float PitchRatio { get; init; } = 1;
    public float Gain { get; init; } // dB
    public float Pan { get; init; }
    /// <summary>
    /// In seconds. 0 means that no length is set, so the layer's own settings decide how long the
    /// note lasts.
    /// </summary>
    public float Length { get; init; }
    /// <summary>
    /// Scales the volume in Send, and also lowers the cutoff of the low-pass filter, so weak notes
    /// sound duller as well as quieter.
    /// </summary>
    public float Strength { get; init; } = 1;

    /// <summary>The level of reverb in dB; null to use the level in the layer's settings.</summary>
    public float? ReverbDecibels { get; init; }
}

/// <summary>The mixed sound in three buffers: the direct sound, and the signals sent to reverb and echo.</summary>
internal sealed class SoundBuses(int frameCount)
{
    /// <summary>
    /// Left and right samples alternate: frame n is at n * 2 and n * 2 + 1.
    /// </summary>
    public readonly float[] Dry = new float[frameCount * 2],
        ReverbInput = new float[frameCount * 2],
        EchoInput = new float[frameCount * 2];
    /// <summary>
    /// Set by Send once a note has a send level above silence. Only Clear switches them off again.
    /// </summary>
    public bool HasReverb, HasEcho;
    public int AudioFrameCount => frameCount;

    public void Clear()
    {
        Array.Clear(Dry);
        Array.Clear(ReverbInput);
        Array.Clear(EchoInput);
        HasReverb = HasEcho = false;
    }

    /// <summary>
    /// Mixes the other buses into these, frame by frame. The other buses need at least as many
    /// frames as these, because the loop runs over this length.
    /// </summary>
    public void Add(SoundBuses other)
    {
        for (var i = 0; i < Dry.Length; i++)
        {
            Dry[i] += other.Dry[i];
            ReverbInput[i] += other.ReverbInput[i];
            EchoInput[i] += other.EchoInput[i];
        }
        HasReverb |= other.HasReverb;
        HasEcho |= other.HasEcho;
    }
}

/// <summary>Renders the layers of sound recipes: oscillators, noise, struck objects, voices and engines.</summary>
internal sealed partial class Synth(
    IReadOnlyDictionary<string, string> instrumentRecipes,
    IReadOnlyDictionary<string, EngineSound> engines,
    int seed)
{
    /// <summary>
    /// Filter settings, pan and tremolo are recalculated once per this many stereo frames, which
    /// saves costly math at the price of small steps.
    /// </summary>
    private const int SamplesPerUpdate = 32;
    private const float SampleRate = SoundClip.SampleRate;

    /// <summary>
    /// The first tone of each material is the reference (1, 0, 1); the later ones have rising
    /// ratios, and falling gains and decays.
    /// </summary>
    private static readonly Dictionary<string, (float Ratio, float Gain, float Decay)[]> PartialTonesByMaterial = new()
    {
        ["wood"] = [(1, 0, 1), (2.57f, -6, .5f), (4.95f, -12, .3f)],
        ["metal"] = [(1, 0, 1), (2.76f, -3, .55f), (5.4f, -7, .32f), (8.93f, -12, .2f)],
        ["glass"] = [(1, 0, 1), (2.32f, -5, .7f), (4.25f, -9, .45f), (6.63f, -14, .3f)],
        ["skin"] = [(1, 0, 1), (1.59f, -4, .7f), (2.14f, -7, .55f), (2.65f, -10, .4f)],
    };

    private static readonly Dictionary<char, (float, float, float)> FormantsByVowel = new()
    {
        ['a'] = (730, 1090, 2440), ['e'] = (530, 1840, 2480), ['i'] = (300, 2250, 2950), ['o'] = (570, 840, 2410),
        ['u'] = (320, 870, 2240),
    };

    /// <summary>
    /// The multiplication spreads neighbouring seeds far apart. Setting the lowest bit keeps the
    /// state from being 0, from which the shifts in Chance could never get away.
    /// </summary>
    private uint _seed = (uint)seed * 2654435761 | 1;

    /// <summary>
    /// The samples of the note that is being rendered. They are reused, because
    /// a piece has thousands of notes, which would leave gigabytes behind.
    /// </summary>
    private float[] _noteSamples = [];

    /// <summary>A random number from 0 to 1.</summary>
    private float Chance()
    {
        _seed ^= _seed << 13;
        _seed ^= _seed >> 17;
        _seed ^= _seed << 5;
        // The largest states round up to 4294967296 as a float, so the result can be exactly 1.
        return _seed / 4294967296f;
    }

    private float GetNoise() => Chance() * 2 - 1;

    /// <summary>
    /// An amplitude ratio: -20 dB gives 0.1, 0 dB gives 1 and minus infinity gives 0.
    /// </summary>
    private static float ToGain(float decibels) => MathF.Pow(10, decibels / 20);

    /// <summary>
    /// Adds to what the buses already hold, so a caller that reuses them has to clear them first.
    /// </summary>
    public void Play(SoundLayer[] layers, SoundBuses buses, bool loop)
    {
        foreach (var layer in layers) Play(layer, new PlayedNote(0), buses, loop);
    }

    /// <summary>Renders a layer with all its repetitions, starting at the given note.</summary>
    public void Play(SoundLayer layer, PlayedNote from, SoundBuses buses, bool loop)
    {
        foreach (var playedNote in CreateRepeatedNotes(layer, from, buses.AudioFrameCount / SampleRate))
        {
            if (playedNote.At * SampleRate >= buses.AudioFrameCount) continue;
            // Recipes are looked up first, so an instrument named like a built-in source replaces
            // it. A reverb level on the instrument's layer is handed down in the note, where it
            // takes precedence over the levels of the recipe's final layers.
            if (instrumentRecipes.TryGetValue(layer.Source, out var recipe))
                foreach (var part in SoundLayer.Parse(recipe))
                    Play(part,
                        playedNote with
                        {
                            ReverbDecibels = layer.Has("rv") ? layer.Number("rv", 0) : playedNote.ReverbDecibels
                        }, buses, loop);
            else if (layer.Source == "speak")
                RenderSpeech(layer, playedNote, buses);
            else
                Render(layer, playedNote, buses, loop);
        }
    }

    /// <summary>
    /// Yields notes lazily, so the random draws here alternate with the rendering of each note. The
    /// repetitions come from "on" (listed steps), else "n" (a count), else "rate" (random times);
    /// without these there is one note.
    /// </summary>
    private IEnumerable<PlayedNote> CreateRepeatedNotes(SoundLayer layer, PlayedNote firstNote, float whole)
    {
        var isInstrument = instrumentRecipes.ContainsKey(layer.Source);
        var start = firstNote with
        {
            At = firstNote.At + layer.Number("at", 0),
            Length = layer.Has("len") ? layer.Number("len", 0) : firstNote.Length
        };
        // An instrument's layer is never rendered itself, so its settings must travel in the note.
        // For other sources they stay in the layer, where Send adds gain and pan; adding them here
        // too would count them twice.
        if (isInstrument)
            start = start with
            {
                PitchRatio = start.PitchRatio * layer.Number("x", 1),
                Gain = start.Gain + layer.Number("g", 0),
                Pan = layer.Has("pan") ? layer.Number("pan", 0) : start.Pan,
                Frequency = layer.Has("f") ? layer.Number("f", 0) : start.Frequency,
            };

        float up = layer.Number("up", 0),
            fade = layer.Number("fade", 0),
            panSpread = layer.Number("fan", 0),
            pitchVariation = layer.Number("rnd", 0);

        // Pitch changes are in semitones: with "up" 2, repetition 3 is raised by 6, a ratio of
        // 2^(6/12) = 1.41. A "fan" of 0.5 over three notes pans them to -0.5, 0 and 0.5; a single
        // note is left out, as count - 1 would be 0. GetNoise is called even if "rnd" is 0, so the
        // random sequence moves on regardless.
        PlayedNote CreateRepetition(int i, int count, float time, float frequency = 0) => start with
        {
            At = start.At + time,
            Frequency = frequency > 0 ? frequency : start.Frequency,
            Gain = start.Gain + fade * i,
            PitchRatio = start.PitchRatio * MathF.Pow(2, (up * i + pitchVariation * GetNoise()) / 12),
            Pan = count > 1 && panSpread != 0 ? start.Pan + panSpread * (2f * i / (count - 1) - 1) : start.Pan,
        };

        if (layer.Has("on"))
        {
            // Commas separate steps and "&" joins the notes of a chord. In "a,-,b&c" with an
            // interval of 0.1, a starts at 0 s, and b and c start together at 0.2 s. The rest
            // still counts as a step for time, "up", "fade" and "fan".
            var steps = layer.Text("on").Split(',');
            var interval = layer.Number("every", 0.1f);
            for (var i = 0; i < steps.Length; i++)
                if (steps[i] != "-")
                    foreach (var frequency in steps[i].Split('&'))
                        yield return CreateRepetition(i, steps.Length, i * interval, Curve.Number(frequency));
        }
        else if (layer.Has("n"))
        {
            var count = (int)layer.Number("n", 1);
            // This curve runs over the gaps between notes, not over seconds: At(i) is the pause
            // after note i, and there are count - 1 pauses.
            var interval = layer.GetCurveOverDuration("every", 0.1f, count - 1);
            for (float i = 0, time = 0; i < count; time += interval.At(i), i++)
                yield return CreateRepetition((int)i, count, time);
        }
        else if (layer.Has("rate"))
        {
            var seconds = layer.Number("for", whole);
            var repetitionRate = layer.GetCurveOverDuration("rate", 1, seconds);
            float gainVariationInDecibels = layer.Number("grnd", 6), panVariation = layer.Number("spread", 0.8f);
            for (var time = 0f;;)
            {
                // Draws exponentially distributed gaps, as for random events that are independent
                // of each other: at a rate of 4, a draw of 0.5 gives 0.69 / 4 = 0.17 s. The factor
                // 0.9999 keeps the logarithm finite when Chance returns 1.
                time -= MathF.Log(1 - Chance() * 0.9999f) / repetitionRate.At(time);
                if (time >= seconds) break;
                // Index 0 and count 1 switch off "up", "fade" and "fan", which have no meaning for
                // scattered notes.
                yield return CreateRepetition(0, 1, time)
                    with
                    {
                        Gain = start.Gain - gainVariationInDecibels * Chance(),
                        Pan = Math.Clamp(start.Pan + panVariation * GetNoise(), -1, 1)
                    };
            }
        }
        else
            yield return CreateRepetition(0, 1, 0);
    }

    private void Render(SoundLayer layer, PlayedNote playedNote, SoundBuses buses, bool loop)
    {
        // The seconds left in the buses after the note's start.
        var whole = buses.AudioFrameCount / SampleRate - playedNote.At;
        float attack = layer.Number("a", .002f),
            hold = layer.Number("h", 0),
            decay = layer.Number("d", .2f),
            sustain = layer.Number("s", 0);
        // The gate is the time at which the release begins. A note without sustain dies away by
        // itself and needs none, unless it has a length.
        var gate = sustain > 0 ? whole : float.PositiveInfinity;
        if (playedNote.Length > 0) gate = playedNote.Length;
        var release = layer.Number("r", sustain > 0 ? .1f : decay);
        var kind = layer.Source;
        if (kind == "pass") gate = playedNote.Length > 0 ? playedNote.Length : layer.Number("len", 2.6f);
        var seconds = gate;
        if (kind != "pass")
        {
            // A release or decay falls by 60 dB in its nominal time, so 1.3 times that reaches -78
            // dB, where the cut is hardly audible. With the default settings a note takes 0.002 +
            // 0.2 * 1.3 = 0.262 s.
            seconds += release * 1.3f;
            if (sustain <= 0) seconds = Math.Min(seconds, attack + hold + decay * 1.3f);
        }
        seconds = Math.Min(seconds, whole);
        if (loop && sustain > 0 && playedNote.Length == 0) seconds = whole;
        // The start is truncated just as in Send, so the last frame still fits in the buses.
        var frameCount = Math.Min((int)(seconds * SampleRate),
            buses.AudioFrameCount - (int)(playedNote.At * SampleRate));
        if (frameCount <= 0) return;

        // The buffer only grows, so it may be longer than this note and still hold an earlier one.
        // Hence the slice and the clearing.
        if (_noteSamples.Length < frameCount * 2) _noteSamples = new float[frameCount * 2];
        var sound = _noteSamples.AsSpan(0, frameCount * 2);
        sound.Clear();
        switch (kind)
        {
            case "hit":
                RenderStruckObject(layer, playedNote, sound);
                break;
            case "pass":
                RenderPassingCar(layer, playedNote, sound);
                break;
            case "engine":
                RenderEngine(layer, playedNote, sound, seconds);
                break;
            default:
                RenderOscillator(layer, playedNote, sound, seconds);
                break;
        }
        // Filters come before the envelope, so distortion gets the sound at full level and its
        // character doesn't change as the note fades.
        ApplyFilters(layer, playedNote, sound, seconds);
        if (kind is not ("hit" or "pass")) ApplyEnvelope(sound, attack, hold, decay, sustain, gate, release);
        Send(layer, playedNote, sound, seconds, buses);
    }

    /// <summary>
    /// Multiplies the sound by attack, hold and a decay towards the sustain level, then by a
    /// release on top.
    /// </summary>
    private static void ApplyEnvelope(Span<float> sound, float attack, float hold, float decay, float sustain,
        float gate, float release)
    {
        // The factor per frame that leaves a thousandth after the decay time. The minimum of 0.001
        // s prevents a division by zero.
        var decayFactor = MathF.Pow(10, -3 / (Math.Max(decay, .001f) * SampleRate));
        var end = MathF.Pow(10, -3 / (Math.Max(release, .001f) * SampleRate));
        // Only the part above the sustain level decays: with a sustain of 0.4, the level starts at
        // 0.4 + 0.6 = 1 and approaches 0.4.
        float decayingVolume = 1 - sustain, releasingVolume = 1;
        var attackEnd = (int)(attack * SampleRate);
        var holdEnd = (int)((attack + hold) * SampleRate);
        var releaseStart = gate * SampleRate;
        for (var n = 0; n < sound.Length / 2; n++)
        {
            float level;
            if (n < attackEnd)
                level = (float)n / attackEnd;
            else if (n < holdEnd)
                level = 1;
            else
            {
                level = sustain + decayingVolume;
                decayingVolume *= decayFactor;
            }
            // The release scales whatever level the note has at that moment, even during the
            // attack, so there is no jump. An infinite gate never gets here.
            if (n > releaseStart) level *= releasingVolume *= end;
            sound[n * 2] *= level;
            sound[n * 2 + 1] *= level;
        }
    }

    /// <summary>
    /// Applies the layer's filters and distortion. The frequencies of the filters may change over time.
    /// </summary>
    private static void ApplyFilters(SoundLayer layer, PlayedNote playedNote, Span<float> sound, float seconds)
    {
        bool hasHighPass = layer.Has("hp"), hasBandPass = layer.Has("bp"), hasLowPass = layer.Has("lp");
        if (!hasHighPass && !hasBandPass && !hasLowPass && !layer.Has("dr")) return;

        Curve highPassFrequency = layer.GetCurveOverDuration("hp", 0, seconds),
            bandPassFrequency = layer.GetCurveOverDuration("bp", 0, seconds),
            lowPassFrequency = layer.GetCurveOverDuration("lp", 0, seconds);
        var q = layer.Number("q", .707f);
        var (modulationRate, modulationDepth) = layer.Pair("lfo");
        var distortion = layer.Number("dr", 0);
        // Lets the low-pass cutoff follow the pitch: at 523.2 Hz, a "key" of 1 doubles it, 0.5
        // raises it by 1.41 and 0 leaves it alone.
        var filterFrequencyFactor = playedNote.Frequency > 0
            ? MathF.Pow(playedNote.Frequency / 261.6f, layer.Number("key", 0))
            : 1;
        var open = .55f + .45f * playedNote.Strength;
        // Filters remember past samples, so each side needs its own.
        Span<StateVariableFilter> highPassFilters = stackalloc StateVariableFilter[2],
            bandPassFilters = stackalloc StateVariableFilter[2],
            lowPassFilters = stackalloc StateVariableFilter[2];
        for (var n = 0; n < sound.Length / 2; n++)
        {
            // Frame 0 passes this test too, so the filters are set before their first sample.
            if (n % SamplesPerUpdate == 0)
            {
                var time = n / SampleRate;
                // The depth is in octaves: 1 swings the factor between 0.5 and 2. Adding the
                // note's start keeps overlapping notes of a layer in step. The low-pass filter is
                // modulated if there is one, otherwise the band-pass filter.
                var modulationFactor = modulationDepth > 0
                    ? MathF.Pow(2, modulationDepth * MathF.Sin(MathF.Tau * modulationRate * (time + playedNote.At)))
                    : 1;
                for (var side = 0; side < 2; side++)
                {
                    if (hasHighPass) highPassFilters[side].Set(highPassFrequency.At(time), .707f);
                    if (hasBandPass)
                        bandPassFilters[side]
                            .Set(
                                bandPassFrequency.At(time) * playedNote.PitchRatio
                                * (hasLowPass ? 1 : modulationFactor), q);
                    // With both filters present, "q" belongs to the band-pass filter and the
                    // low-pass filter gets the neutral 0.707.
                    if (hasLowPass)
                        lowPassFilters[side]
                            .Set(lowPassFrequency.At(time) * filterFrequencyFactor * modulationFactor * open,
                                layer.Has("bp") ? .707f : q);
                }
            }
            for (var side = 0; side < 2; side++)
            {
                ref var x = ref sound[n * 2 + side];
                if (hasHighPass) x = highPassFilters[side].High(x);
                if (hasBandPass) x = bandPassFilters[side].BandPass(x);
                if (hasLowPass) x = lowPassFilters[side].Low(x);
                // The division keeps an input of 1 at about 1, so more distortion mainly lifts
                // quiet parts: at 3, an input of 0.1 becomes 0.29.
                if (distortion > 0) x = MathF.Tanh(x * distortion) / MathF.Tanh(Math.Min(distortion, 3));
            }
        }
    }

    private static void Send(SoundLayer layer, PlayedNote playedNote, Span<float> sound, float seconds,
        SoundBuses buses)
    {
        // Levels in dB are added before the conversion: -6 and -6 give -12 dB, a factor of 0.25.
        var gain = ToGain(layer.Number("g", 0) + playedNote.Gain) * playedNote.Strength;
        var pan = layer.GetCurveOverDuration("pan", 0, seconds);
        var (tremoloRate, depth) = layer.Pair("trem");
        // Without these settings, the level is minus infinity, which is silence.
        float reverbGain = ToGain(playedNote.ReverbDecibels ?? layer.Number("rv", float.NegativeInfinity)),
            echoGain = ToGain(layer.Number("dl", float.NegativeInfinity));
        buses.HasReverb |= reverbGain > 0;
        buses.HasEcho |= echoGain > 0;
        var startIndex = (int)(playedNote.At * SampleRate) * 2;
        float left = 1, right = 1;
        for (var n = 0; n < sound.Length / 2; n++)
        {
            if (n % SamplesPerUpdate == 0)
            {
                // Maps pan from -1 to 1 onto a quarter circle, which keeps the total power
                // constant. With the factor 1.41421, the centre leaves both sides at 1, and full
                // left gives 1.41 and 0.
                var angle = (Math.Clamp(pan.At(n / SampleRate) + playedNote.Pan, -1, 1) + 1) * MathF.PI / 4;
                // Tremolo only lowers the level: a depth of 1 swings between silence and full
                // volume. Its phase starts anew with each note.
                var level = gain * (depth > 0
                    ? 1 - depth * (.5f + .5f * MathF.Sin(MathF.Tau * tremoloRate * n / SampleRate))
                    : 1);
                left = MathF.Cos(angle) * 1.41421f * level;
                right = MathF.Sin(angle) * 1.41421f * level;
            }
            float l = sound[n * 2] * left, r = sound[n * 2 + 1] * right;
            var place = startIndex + n * 2;
            buses.Dry[place] += l;
            buses.Dry[place + 1] += r;
            if (reverbGain > 0)
            {
                // The sends are taken after gain and pan, so a quieter note also gets less reverb
                // and echo.
                buses.ReverbInput[place] += l * reverbGain;
                buses.ReverbInput[place + 1] += r * reverbGain;
            }
            if (echoGain > 0)
            {
                buses.EchoInput[place] += l * echoGain;
                buses.EchoInput[place + 1] += r * echoGain;
            }
        }
    }
}
