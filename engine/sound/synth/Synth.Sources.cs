namespace Engine;

internal sealed partial class Synth
{
    private void Oscillate(Layer layer, Strike strike, Span<float> sound, float seconds)
    {
        if (layer.Source is "noise" or "pink" or "brown")
        {
            Rush(layer, sound);
            return;
        }
        if (layer.Source == "vox")
        {
            Voice(layer.Number("f", 190) * strike.Ratio, layer.Text("vow", "a>o"), sound);
            return;
        }

        var own = layer.Has("f");
        var pitch = own ? layer.Glide("f", 440, seconds) : strike.Note > 0 ? strike.Note : 440;
        var ratio = layer.Number("x", 1) * strike.Ratio;
        var voicesCount = Math.Max(1, (int)layer.Number("uni", 1));
        float detune = layer.Number("det", 0), width = layer.Number("w", 0), glide = layer.Number("gl", 0);
        var (vibrato, cents) = layer.Pair("vib");
        float modulation = layer.Number("fr", 1), index = layer.Number("i", 0) * (.5f + .5f * strike.Strength), indexFall = layer.Number("id", 1);
        var kind = layer.Source;

        Span<float> phases = stackalloc float[voicesCount], lefts = stackalloc float[voicesCount], rights = stackalloc float[voicesCount];
        Span<float> tunes = stackalloc float[voicesCount], steps = stackalloc float[voicesCount];
        for (var v = 0; v < voicesCount; v++)
        {
            var place = voicesCount == 1 ? 0 : 2f * v / (voicesCount - 1) - 1;
            phases[v] = voicesCount == 1 ? 0 : Chance();
            tunes[v] = MathF.Pow(2, detune * place / 1200);
            // Place voices with neighbouring pitches on opposite sides, left and right.
            var angle = ((v % 2 == 0 ? place : -place) * width + 1) * MathF.PI / 4;
            var power = 1.41421f / MathF.Sqrt(voicesCount);
            (lefts[v], rights[v]) = (MathF.Cos(angle) * power, MathF.Sin(angle) * power);
        }

        var frames = sound.Length / 2;
        var currentIndex = index;
        var modulator = 0f;
        var modulatorStep = 0f;
        for (var n = 0; n < frames; n++)
        {
            if (n % Control == 0)
            {
                var time = n / Rate;
                var frequency = pitch.At(time) * ratio;
                if (glide > 0 && strike.Before > 0 && !own) frequency *= MathF.Pow(strike.Before / strike.Note, MathF.Exp(-time / glide));
                if (cents > 0) frequency *= MathF.Pow(2, cents * Math.Min(1, time / .35f) * MathF.Sin(MathF.Tau * vibrato * time) / 1200);
                for (var v = 0; v < voicesCount; v++) steps[v] = frequency * tunes[v] / Rate;
                currentIndex = index * MathF.Pow(10, -3 * time / indexFall);
                modulatorStep = frequency * modulation / Rate;
            }
            float left = 0, right = 0;
            modulator += modulatorStep;
            if (modulator >= 1) modulator -= 1;
            for (var v = 0; v < voicesCount; v++)
            {
                var (phase, step) = (phases[v], steps[v]);
                var x = kind switch
                {
                    "sin" => MathF.Sin(phase * MathF.Tau),
                    "tri" => 4 * Math.Abs(phase - .5f) - 1,
                    "saw" => 2 * phase - 1 - Edge(phase, step),
                    "sqr" => (phase < .5f ? 1 : -1) + Edge(phase, step) - Edge(phase < .5f ? phase + .5f : phase - .5f, step),
                    "fm" => MathF.Sin(phase * MathF.Tau + currentIndex * MathF.Sin(modulator * MathF.Tau)),
                    _ => throw new InvalidDataException($"Unknown sound source \"{kind}\"."),
                };
                left += x * lefts[v];
                right += x * rights[v];
                phase += step;
                phases[v] = phase >= 1 ? phase - (int)phase : phase;
            }
            sound[n * 2] = left;
            sound[n * 2 + 1] = right;
        }
    }

    /// <summary>Smooths a jump in the waveform over two samples, so that high notes don't sound harsh.</summary>
    private static float Edge(float phase, float step)
    {
        if (phase < step)
        {
            var t = phase / step;
            return t + t - t * t - 1;
        }
        if (phase > 1 - step)
        {
            var t = (phase - 1) / step;
            return t * t + t + t + 1;
        }
        return 0;
    }

    private void Rush(Layer layer, Span<float> sound)
    {
        var width = layer.Number("w", 0);
        Span<float> state = stackalloc float[12];
        for (var n = 0; n < sound.Length / 2; n++)
        {
            var middle = Next(layer.Source, state[..4]);
            if (width == 0)
            {
                sound[n * 2] = sound[n * 2 + 1] = middle;
                continue;
            }
            float left = Next(layer.Source, state[4..8]), right = Next(layer.Source, state[8..]);
            float own = MathF.Sqrt(width), shared = MathF.Sqrt(1 - width);
            sound[n * 2] = middle * shared + left * own;
            sound[n * 2 + 1] = middle * shared + right * own;
        }
    }

    private float Next(string kind, Span<float> b)
    {
        var white = Noise();
        switch (kind)
        {
            case "pink":
                b[0] = .99765f * b[0] + .099f * white;
                b[1] = .963f * b[1] + .2965f * white;
                b[2] = .57f * b[2] + 1.0527f * white;
                return (b[0] + b[1] + b[2] + .185f * white) * .33f;
            case "brown":
                b[0] += .06f * (white - .02f * b[0]);
                b[0] *= .998f;
                return b[0] * 1.7f;
            default: return white;
        }
    }

    private void Hit(Layer layer, Strike strike, Span<float> sound)
    {
        var pitch = layer.Number("f", strike.Note > 0 ? strike.Note : 440) * strike.Ratio * layer.Number("x", 1);
        float decay = layer.Number("d", .2f), brighter = layer.Number("br", 0), attack = Math.Max(1, layer.Number("a", .0005f) * Rate);
        var partial = 0;
        foreach (var (ratio, gain, share) in Bodies[layer.Text("body", "wood")])
        {
            var step = pitch * ratio / Rate;
            if (step > .45f) break;
            var level = .6f * Gain(gain + brighter * partial++);
            var fall = MathF.Pow(10, -3 / (decay * share * Rate));
            // Rotating a vector is faster than computing a sine for each sample.
            float cos = MathF.Cos(MathF.Tau * step), sin = MathF.Sin(MathF.Tau * step), x = 0, y = level;
            for (var n = 0; n < sound.Length / 2; n++)
            {
                var value = n < attack ? x * n / attack : x;
                sound[n * 2] += value;
                sound[n * 2 + 1] += value;
                (x, y) = ((x * cos + y * sin) * fall, (y * cos - x * sin) * fall);
            }
        }
    }

    private void Voice(float pitch, string vowels, Span<float> sound)
    {
        var (from, to) = (Vowels[vowels[0]], Vowels[vowels[^1]]);
        Span<StateFilter> throat = stackalloc StateFilter[3];
        var phase = Chance();
        var frames = sound.Length / 2;
        for (var n = 0; n < frames; n++)
        {
            if (n % Control == 0)
            {
                var share = (float)n / frames;
                throat[0].Set(from.Item1 + (to.Item1 - from.Item1) * share, 9);
                throat[1].Set(from.Item2 + (to.Item2 - from.Item2) * share, 11);
                throat[2].Set(from.Item3 + (to.Item3 - from.Item3) * share, 12);
            }
            var step = pitch / Rate;
            phase += step;
            if (phase >= 1) phase -= 1;
            var x = 2 * phase - 1 - Edge(phase, step) + .12f * Noise();
            x = (throat[0].Band(x) + .6f * throat[1].Band(x) + .28f * throat[2].Band(x)) * 1.6f;
            sound[n * 2] = sound[n * 2 + 1] = x;
        }
    }

    /// <summary>Renders something that sounds like speech, but has no words.</summary>
    private void Speak(Layer layer, Strike strike, Buses buses)
    {
        var syllables = (int)layer.Number("say", 4);
        var pitch = layer.Number("f", 125) * strike.Ratio;
        var speech = new float[(int)((syllables * .26f + .5f) * Rate) * 2];
        var at = 0f;
        for (var i = 0; i < syllables; i++)
        {
            var length = .09f + .12f * Chance();
            var syllable = new float[(int)(length * Rate) * 2];
            var fall = 1 - .25f * i / syllables;
            Voice(pitch * fall * MathF.Pow(2, 2.5f * Noise() / 12), $"{"aeiou"[(int)(Chance() * 5)]}>{"aeiou"[(int)(Chance() * 5)]}", syllable);
            Envelope(syllable, .018f, length * .55f, length * .5f, 0, float.PositiveInfinity, .1f);
            Mix(speech, syllable, at, 1);
            if (Chance() < .5f)
            {
                var hiss = new float[(int)(.07f * Rate) * 2];
                StateFilter band = default;
                band.Set(Chance() < .5f ? 2200 : 3200, 1.2f);
                for (var n = 0; n < hiss.Length / 2; n++) hiss[n * 2] = hiss[n * 2 + 1] = band.Band(Noise()) * MathF.Sin(MathF.PI * n * 2 / hiss.Length);
                Mix(speech, hiss, Math.Max(0, at - .03f), Gain(-14));
            }
            at += length + (Chance() < 1 / 6f ? .14f : .01f);
        }
        Shape(layer, strike, speech, at);
        var frames = Math.Min(speech.Length / 2, buses.Frames - (int)(strike.At * Rate));
        if (frames > 0) Send(layer, strike, speech.AsSpan()[..(frames * 2)], at, buses);
    }

    private static void Mix(float[] into, float[] sound, float at, float gain)
    {
        var first = (int)(at * Rate) * 2;
        for (var i = 0; i < sound.Length && first + i < into.Length; i++) into[first + i] += sound[i] * gain;
    }

    private void Engine(Layer layer, Strike strike, Span<float> sound, float seconds)
    {
        Curve rev = layer.Glide("rev", .7f, seconds), load = layer.Glide("load", 1, seconds);
        var engine = new EngineVoice(engines[layer.Text("car")], _seed);
        for (var n = 0; n < sound.Length / 2; n++)
        {
            if (n % Control == 0) (engine.Rev, engine.Load) = (rev.At(n / Rate) * strike.Ratio, load.At(n / Rate));
            sound[n * 2] = sound[n * 2 + 1] = engine.Next();
        }
    }

    /// <summary>
    /// Renders a car that drives past. Sound takes time to reach the listener, so the engine is rendered first and
    /// then read at the moments when the sound left the car. This alone makes the pitch fall (Doppler effect).
    /// </summary>
    private void Pass(Layer layer, Strike strike, Span<float> sound)
    {
        const float c = 343;
        float v = layer.Number("v", 80), m = layer.Number("m", 10), rev = layer.Number("rev", .9f) * strike.Ratio;
        var side = layer.Has("rate") ? Chance() < .5f ? -1 : 1 : layer.Number("dir", 1);
        var frames = sound.Length / 2;
        var middle = .45f * frames / Rate;

        double Left(double t) => (c * c * t - Math.Sqrt(Math.Max(0, (double)c * c * c * c * t * t - (c * c - v * v) * (c * c * t * t - m * m)))) / (c * c - v * v);

        double first = Left(-middle), last = Left(frames / Rate - middle);
        var engine = new EngineVoice(engines[layer.Text("car")], _seed) { Rev = rev, Load = .92f };
        var ran = new float[(int)((last - first) * Rate) + 4];
        for (var n = 0; n < ran.Length; n++) ran[n] = engine.Next();

        StateFilter air = default, tyres = default;
        tyres.Set(900, .8f);
        var rubber = layer.Number("tyre", .25f);
        float left = 1, right = 1, near = 1;
        for (var n = 0; n < frames; n++)
        {
            var tau = Left(n / Rate - middle);
            if (n % Control == 0)
            {
                var distance = MathF.Sqrt(m * m + (float)(v * v * tau * tau));
                near = MathF.Pow(m / distance, .9f);
                air.Set(16_000 / (1 + distance / 18), .707f);
                var angle = (Math.Clamp(.85f * (float)(v * tau) / distance * side, -1, 1) + 1) * MathF.PI / 4;
                (left, right) = (MathF.Cos(angle) * 1.41421f, MathF.Sin(angle) * 1.41421f);
            }
            var place = (tau - first) * Rate;
            var at = Math.Clamp((int)place, 0, ran.Length - 2);
            var x = ran[at] + (ran[at + 1] - ran[at]) * (float)(place - at);
            x = air.Low(x + tyres.Band(Noise()) * rubber * .35f) * near;
            var edge = Math.Min(1, Math.Min(n, frames - n) / (frames * .25f));
            sound[n * 2] = x * left * edge;
            sound[n * 2 + 1] = x * right * edge;
        }
    }
}
