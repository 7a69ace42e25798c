/*
 * Turns one layer of a recipe into samples, with a method for each family of sources: oscillators,
 * noise, struck objects, sung vowels, speech, engines and passing cars. Samples are interleaved,
 * left then right, so frame n sits at n * 2 and n * 2 + 1. Most methods fill a span whose length
 * decides how long they play; RenderSpeech instead sizes its own buffer, filters it and sends it
 * to the buses. Speech is built from RenderVoice, and both car sounds run a
 * CarEngineSoundGenerator. Slow settings such as pitch curves or filter frequencies are recomputed
 * once per SamplesPerUpdate frames, starting at frame 0, so that they are set before the first
 * sample uses them.
 */
namespace Engine;

internal sealed partial class Synth
{
    /// <summary>
    /// Renders a tone or noise. Keys in the recipe: <c>f</c> pitch, <c>x</c> factor on the pitch, <c>uni</c>
    /// number of voices, <c>det</c> how far their pitches spread (± cents), <c>w</c> stereo width (0 to 1),
    /// <c>vib</c> vibrato (Hz/cents), <c>gl</c> time constant of the glide from the previous note (seconds).
    /// Only for <c>fm</c>: <c>fr</c> frequency of the modulator as a multiple of the pitch, <c>i</c>
    /// strength of the modulation, <c>id</c> seconds in which this strength falls by 60 dB.
    /// </summary>
    private void RenderOscillator(SoundLayer layer, PlayedNote playedNote, Span<float> sound, float seconds)
    {
        if (layer.Source is "noise" or "pink" or "brown")
        {
            RenderNoise(layer, sound);
            return;
        }
        if (layer.Source == "vox")
        {
            // The note's own frequency isn't used here: the pitch comes from f, or 190 Hz without
            // it, and only PitchRatio shifts it.
            RenderVoice(layer.Number("f", 190) * playedNote.PitchRatio, layer.Text("vow", "a>o"), sound);
            return;
        }

        // A pitch in the recipe wins over that of the note and also turns off the glide below.
        // Without either pitch, the tone is at 440 Hz.
        var hasOwnPitch = layer.Has("f");
        var pitch = hasOwnPitch ? layer.GetCurveOverDuration("f", 440, seconds)
            : playedNote.Frequency > 0 ? playedNote.Frequency
            : 440;
        var pitchRatio = layer.Number("x", 1) * playedNote.PitchRatio;
        // At least one voice is needed, because the count sizes the buffers and divides the gain.
        // Fractions are cut off, so 2.9 gives two voices.
        var voiceCount = Math.Max(1, (int)layer.Number("uni", 1));
        float detuneCents = layer.Number("det", 0), width = layer.Number("w", 0), glideSeconds = layer.Number("gl", 0);
        var (vibratoRate, vibratoCents) = layer.Pair("vib");
        // A note of strength 0 keeps half of the modulation and one of strength 1 has all of it,
        // so soft notes have fewer overtones.
        float modulatorFrequencyRatio = layer.Number("fr", 1),
            modulationStrength = layer.Number("i", 0) * (.5f + .5f * playedNote.Strength),
            modulationDecaySeconds = layer.Number("id", 1);
        var kind = layer.Source;

        Span<float> phases = stackalloc float[voiceCount],
            leftVolumes = stackalloc float[voiceCount],
            rightVolumes = stackalloc float[voiceCount];
        Span<float> pitchFactors = stackalloc float[voiceCount], steps = stackalloc float[voiceCount];
        for (var v = 0; v < voiceCount; v++)
        {
            // Spreads the voices evenly from -1 to 1; three voices get -1, 0 and 1. A single voice
            // is handled apart, because the formula would divide by zero.
            var place = voiceCount == 1 ? 0 : 2f * v / (voiceCount - 1) - 1;
            phases[v] = voiceCount == 1 ? 0 : Chance();
            // An octave has 1200 cents, so det=12 tunes the outermost voices by factors of about
            // 0.993 and 1.007.
            pitchFactors[v] = MathF.Pow(2, detuneCents * place / 1200);
            // Place voices with neighbouring pitches on opposite sides, left and right.
            var angle = ((v % 2 == 0 ? place : -place) * width + 1) * MathF.PI / 4;
            // The squares of a voice's two volumes add up to 2 / voiceCount, so more voices don't
            // raise the total power. A single voice in the centre gets a volume of 1 on both
            // sides.
            var gainPerVoice = 1.41421f / MathF.Sqrt(voiceCount);
            leftVolumes[v] = MathF.Cos(angle) * gainPerVoice;
            rightVolumes[v] = MathF.Sin(angle) * gainPerVoice;
        }

        var frameCount = sound.Length / 2;
        var currentModulationStrength = modulationStrength;
        var modulatorPhase = 0f;
        var modulatorPhaseStep = 0f;
        for (var n = 0; n < frameCount; n++)
        {
            if (n % SamplesPerUpdate == 0)
            {
                var time = n / SampleRate;
                var frequency = pitch.At(time) * pitchRatio;
                // The exponent falls from 1 to 0, so the note starts at the previous pitch and
                // approaches its own in equal musical steps. From 220 to 440 Hz, the factor is 0.5
                // at first and about 0.77 after glideSeconds, which is 341 Hz.
                if (glideSeconds > 0 && playedNote.PreviousFrequency > 0 && !hasOwnPitch)
                    frequency *= MathF.Pow(playedNote.PreviousFrequency / playedNote.Frequency,
                        MathF.Exp(-time / glideSeconds));
                // The vibrato grows to its full depth over the first 0.35 seconds of the note.
                if (vibratoCents > 0)
                    frequency *= MathF.Pow(2,
                        vibratoCents * Math.Min(1, time / .35f) * MathF.Sin(MathF.Tau * vibratoRate * time) / 1200);
                for (var v = 0; v < voiceCount; v++) steps[v] = frequency * pitchFactors[v] / SampleRate;
                // A factor of 10^-3 is -60 dB, reached when time equals modulationDecaySeconds.
                currentModulationStrength = modulationStrength * MathF.Pow(10, -3 * time / modulationDecaySeconds);
                modulatorPhaseStep = frequency * modulatorFrequencyRatio / SampleRate;
            }
            float left = 0, right = 0;
            modulatorPhase += modulatorPhaseStep;
            if (modulatorPhase >= 1) modulatorPhase -= 1;
            for (var v = 0; v < voiceCount; v++)
            {
                var (phase, step) = (phases[v], steps[v]);
                // A saw jumps down where the phase wraps. A square jumps up there and down at half
                // the cycle, so it needs a second correction, with the phase shifted by half a
                // cycle. An unknown source is noticed only here, at the first sample;
                // RecipeFile.Read then adds the name of the sound to the error.
                var x = kind switch
                {
                    "sin" => MathF.Sin(phase * MathF.Tau),
                    "tri" => 4 * Math.Abs(phase - .5f) - 1,
                    "saw" => 2 * phase - 1 - GetWaveformJumpCorrection(phase, step),
                    "sqr" => (phase < .5f ? 1 : -1) + GetWaveformJumpCorrection(phase, step)
                        - GetWaveformJumpCorrection(phase < .5f ? phase + .5f : phase - .5f, step),
                    "fm" => MathF.Sin(phase * MathF.Tau
                        + currentModulationStrength * MathF.Sin(modulatorPhase * MathF.Tau)),
                    _ => throw new InvalidDataException($"Unknown sound source \"{kind}\"."),
                };
                left += x * leftVolumes[v];
                right += x * rightVolumes[v];
                phase += step;
                // Keeps the phase from 0 to below 1, which the triangle, the square and the jump
                // correction rely on. Cutting off the whole part also works for steps above 1.
                phases[v] = phase >= 1 ? phase - (int)phase : phase;
            }
            sound[n * 2] = left;
            sound[n * 2 + 1] = right;
        }
    }

    /// <summary>Smooths a jump in the waveform over two samples, so that high notes don't sound harsh.</summary>
    private static float GetWaveformJumpCorrection(float phase, float step)
    {
        // Just after the jump, the correction rises from -1 to 0 within one step. At phase 0, a
        // saw of -1 becomes -1 - (-1) = 0, the middle of the jump.
        if (phase < step)
        {
            var t = phase / step;
            return t + t - t * t - 1;
        }
        // Just before the jump, t runs from -1 to 0 and the correction from 0 to 1, which brings a
        // saw near 1 down to the same middle.
        if (phase > 1 - step)
        {
            var t = (phase - 1) / step;
            return t * t + t + t + 1;
        }
        return 0;
    }

    private void RenderNoise(SoundLayer layer, Span<float> sound)
    {
        var width = layer.Number("w", 0);
        // Three independent noises need four values of filter state each: one for the shared
        // noise, one for the left and one for the right. Sharing a slice would mix their
        // histories.
        Span<float> state = stackalloc float[12];
        for (var n = 0; n < sound.Length / 2; n++)
        {
            var sharedNoise = GetNextNoiseSample(layer.Source, state[..4]);
            if (width == 0)
            {
                sound[n * 2] = sound[n * 2 + 1] = sharedNoise;
                continue;
            }
            float left = GetNextNoiseSample(layer.Source, state[4..8]),
                right = GetNextNoiseSample(layer.Source, state[8..]);
            // The squares of the two gains add up to 1, so the loudness stays the same at any
            // width: w=.25 gives gains of 0.5 and 0.87. The width must not exceed 1, or the second
            // root is NaN.
            float own = MathF.Sqrt(width), shared = MathF.Sqrt(1 - width);
            sound[n * 2] = sharedNoise * shared + left * own;
            sound[n * 2 + 1] = sharedNoise * shared + right * own;
        }
    }

    private float GetNextNoiseSample(string kind, Span<float> filterState)
    {
        var whiteNoise = GetNoise();
        switch (kind)
        {
            // Adds three low-pass filters with different corner frequencies, which together
            // approximate the even fall of pink noise towards high frequencies. The factors apply
            // per sample, so the colour of the noise depends on the sample rate.
            case "pink":
                filterState[0] = .99765f * filterState[0] + .099f * whiteNoise;
                filterState[1] = .963f * filterState[1] + .2965f * whiteNoise;
                filterState[2] = .57f * filterState[2] + 1.0527f * whiteNoise;
                return (filterState[0] + filterState[1] + filterState[2] + .185f * whiteNoise) * .33f;
            // Sums up the white noise, which favours low frequencies. The two small losses pull
            // the sum back towards zero, so it can't drift away.
            case "brown":
                filterState[0] += .06f * (whiteNoise - .02f * filterState[0]);
                filterState[0] *= .998f;
                return filterState[0] * 1.7f;
            default:
                return whiteNoise;
        }
    }

    /// <summary>
    /// Adds up sine tones that fade at their own speeds, as listed for the material. It adds to the
    /// span instead of overwriting it, so whatever the span already holds stays in the result.
    /// </summary>
    private void RenderStruckObject(SoundLayer layer, PlayedNote playedNote, Span<float> sound)
    {
        var pitch = layer.Number("f", playedNote.Frequency > 0 ? playedNote.Frequency : 440) * playedNote.PitchRatio
            * layer.Number("x", 1);
        float decaySeconds = layer.Number("d", .2f),
            decibelsPerOvertone = layer.Number("br", 0),
            fadeInFrameCount = Math.Max(1, layer.Number("a", .0005f) * SampleRate);
        var partialToneIndex = 0;
        foreach (var (frequencyRatio, gain, share) in PartialTonesByMaterial[layer.Text("body", "wood")])
        {
            var step = pitch * frequencyRatio / SampleRate;
            // Stops a little below half the sample rate, above which a tone would come out at a
            // wrong pitch. This ends the loop, so all later entries of the material are dropped
            // too, even lower ones.
            if (step > .45f) break;
            var level = .6f * ToGain(gain + decibelsPerOvertone * partialToneIndex++);
            // Each partial tone falls by 60 dB in decaySeconds * share seconds.
            var decayFactor = MathF.Pow(10, -3 / (decaySeconds * share * SampleRate));
            // Compute the sine wave by rotating a vector, which is faster than computing a sine for each sample.
            float cos = MathF.Cos(MathF.Tau * step), sin = MathF.Sin(MathF.Tau * step), x = 0, y = level;
            for (var n = 0; n < sound.Length / 2; n++)
            {
                // The sine starts at zero, and this short ramp softens its onset further. The ramp
                // is at least one frame long, which avoids a division by zero.
                var value = n < fadeInFrameCount ? x * n / fadeInFrameCount : x;
                sound[n * 2] += value;
                sound[n * 2 + 1] += value;
                (x, y) = ((x * cos + y * sin) * decayFactor, (y * cos - x * sin) * decayFactor);
            }
        }
    }

    /// <summary>
    /// Sends a saw wave with a little noise through three band-pass filters, whose frequencies move
    /// from one vowel to another. The pitch stays constant; only the vowel changes.
    /// </summary>
    private void RenderVoice(float pitch, string vowels, Span<float> sound)
    {
        // Only the first and last characters count: "a>o" moves from a to o, and "a" alone holds
        // the vowel. An empty text fails here.
        var from = FormantsByVowel[vowels[0]];
        var to = FormantsByVowel[vowels[^1]];
        Span<StateVariableFilter> formantFilters = stackalloc StateVariableFilter[3];
        var phase = Chance();
        var frameCount = sound.Length / 2;
        for (var n = 0; n < frameCount; n++)
        {
            if (n % SamplesPerUpdate == 0)
            {
                var share = (float)n / frameCount;
                formantFilters[0].Set(from.Item1 + (to.Item1 - from.Item1) * share, 9);
                formantFilters[1].Set(from.Item2 + (to.Item2 - from.Item2) * share, 11);
                formantFilters[2].Set(from.Item3 + (to.Item3 - from.Item3) * share, 12);
            }
            var step = pitch / SampleRate;
            phase += step;
            if (phase >= 1) phase -= 1;
            var x = 2 * phase - 1 - GetWaveformJumpCorrection(phase, step) + .12f * GetNoise();
            x = (formantFilters[0].BandPass(x) + .6f * formantFilters[1].BandPass(x)
                + .28f * formantFilters[2].BandPass(x)) * 1.6f;
            sound[n * 2] = sound[n * 2 + 1] = x;
        }
    }

    /// <summary>Renders something that sounds like speech, but has no words.</summary>
    private void RenderSpeech(SoundLayer layer, PlayedNote playedNote, SoundBuses buses)
    {
        var syllableCount = (int)layer.Number("say", 4);
        var pitch = layer.Number("f", 125) * playedNote.PitchRatio;
        // A syllable with its pause can take up to .21 + .14 = .35 seconds, more than the .26
        // reserved for it. Long speech can therefore outgrow the buffer, and AddSound cuts off the
        // rest.
        var speech = new float[(int)((syllableCount * .26f + .5f) * SampleRate) * 2];
        var time = 0f;
        for (var i = 0; i < syllableCount; i++)
        {
            var length = .09f + .12f * Chance();
            var syllable = new float[(int)(length * SampleRate) * 2];
            // The pitch falls over the sentence: four syllables get factors of 1, 0.94, 0.88 and
            // 0.81. The random part below is measured in semitones, twelve to the octave.
            var pitchFactor = 1 - .25f * i / syllableCount;
            RenderVoice(pitch * pitchFactor * MathF.Pow(2, 2.5f * GetNoise() / 12),
                $"{"aeiou"[(int)(Chance() * 5)]}>{"aeiou"[(int)(Chance() * 5)]}", syllable);
            ApplyEnvelope(syllable, .018f, length * .55f, length * .5f, 0, float.PositiveInfinity, .1f);
            AddSound(speech, syllable, time, 1);
            if (Chance() < .5f)
            {
                var hiss = new float[(int)(.07f * SampleRate) * 2];
                StateVariableFilter hissFilter = default;
                hissFilter.Set(Chance() < .5f ? 2200 : 3200, 1.2f);
                // Half a sine wave over the whole length fades the hiss in and out, so that it
                // doesn't click.
                for (var n = 0; n < hiss.Length / 2; n++)
                    hiss[n * 2] = hiss[n * 2 + 1] =
                        hissFilter.BandPass(GetNoise()) * MathF.Sin(MathF.PI * n * 2 / hiss.Length);
                // The hiss begins slightly before its vowel, like a consonant. The first syllable
                // starts at 0, where the earlier time would give a negative index.
                AddSound(speech, hiss, Math.Max(0, time - .03f), ToGain(-14));
            }
            time += length + (Chance() < 1 / 6f ? .14f : .01f);
        }
        ApplyFilters(layer, playedNote, speech, time);
        // The buffer's length doesn't depend on the buses, so cut it where they end. A note that
        // starts at or after their end sends nothing.
        var frameCount = Math.Min(speech.Length / 2, buses.AudioFrameCount - (int)(playedNote.At * SampleRate));
        if (frameCount > 0) Send(layer, playedNote, speech.AsSpan()[..(frameCount * 2)], time, buses);
    }

    private static void AddSound(float[] target, float[] sound, float time, float gain)
    {
        // Round to a whole frame before doubling; an odd index would swap left and right.
        var first = (int)(time * SampleRate) * 2;
        for (var i = 0; i < sound.Length && first + i < target.Length; i++) target[first + i] += sound[i] * gain;
    }

    private void RenderEngine(SoundLayer layer, PlayedNote playedNote, Span<float> sound, float seconds)
    {
        Curve engineSpeed = layer.GetCurveOverDuration("rev", .7f, seconds),
            load = layer.GetCurveOverDuration("load", 1, seconds);
        // The generator keeps its state between samples, so one instance has to render the whole
        // note. For sounds with a version per class of car, SoundFileRenderer replaces car=gp in
        // the recipe before this lookup.
        var engine = new CarEngineSoundGenerator(engines[layer.Text("car")], _seed);
        for (var n = 0; n < sound.Length / 2; n++)
        {
            if (n % SamplesPerUpdate == 0)
            {
                engine.EngineSpeedFraction = engineSpeed.At(n / SampleRate) * playedNote.PitchRatio;
                engine.Load = load.At(n / SampleRate);
            }
            sound[n * 2] = sound[n * 2 + 1] = engine.Next();
        }
    }

    /// <summary>
    /// Renders the sound of a car that drives past the listener. First, it renders the
    /// engine. Then it delays each moment of that sound by its way to the listener. The
    /// delay changes with the distance, which makes the pitch fall (Doppler effect).
    /// </summary>
    private void RenderPassingCar(SoundLayer layer, PlayedNote playedNote, Span<float> sound)
    {
        // c is the speed of sound and v that of the car, both in m/s. m is
        // the smallest distance between car and listener, in metres.
        const float c = 343;
        // The speed must stay below that of sound: at 343 m/s, the formula below divides by zero.
        float v = layer.Number("v", 80),
            m = layer.Number("m", 10),
            engineSpeed = layer.Number("rev", .9f) * playedNote.PitchRatio;
        // Cars that pass again and again (key "rate") come from a random side.
        var side = layer.Number("dir", 1);
        if (layer.Has("rate")) side = Chance() < .5f ? -1 : 1;
        var frameCount = sound.Length / 2;
        // Time 0 is the moment when the car is closest, 45% into the sound.
        var secondsUntilCarPasses = .45f * frameCount / SampleRate;

        // Solves c * (t - s) = sqrt(m² + v² * s²) for s, the time when the sound heard at t left
        // the car. The smaller root is the one before t. With v = 80 and m = 10, the sound heard
        // at 0 left about 0.03 seconds earlier. Doubles are needed because c to the fourth power
        // is above 10^10, which would leave a float too few digits.
        double GetTimeSoundLeftCar(double t) =>
            (c * c * t - Math.Sqrt(Math.Max(0,
                (double)c * c * c * c * t * t - (c * c - v * v) * (c * c * t * t - m * m)))) / (c * c - v * v);

        double first = GetTimeSoundLeftCar(-secondsUntilCarPasses),
            last = GetTimeSoundLeftCar(frameCount / SampleRate - secondsUntilCarPasses);
        var engine = new CarEngineSoundGenerator(engines[layer.Text("car")], _seed)
            { EngineSpeedFraction = engineSpeed, Load = .92f };
        // The engine runs for the time between the first and last departure, not for the length of
        // the sound. The few extra samples leave room for interpolation.
        var engineSamples = new float[(int)((last - first) * SampleRate) + 4];
        for (var n = 0; n < engineSamples.Length; n++) engineSamples[n] = engine.Next();

        StateVariableFilter airAbsorptionFilter = default, tyreNoiseFilter = default;
        tyreNoiseFilter.Set(900, .8f);
        var tyreVolume = layer.Number("tyre", .25f);
        float left = 1, right = 1, volumeAtDistance = 1;
        for (var n = 0; n < frameCount; n++)
        {
            // Computed for each sample, unlike the settings below, because it sets the reading
            // position: updating it in steps would make the pitch jump.
            var timeSoundLeftCar = GetTimeSoundLeftCar(n / SampleRate - secondsUntilCarPasses);
            if (n % SamplesPerUpdate == 0)
            {
                var distance = MathF.Sqrt(m * m + (float)(v * v * timeSoundLeftCar * timeSoundLeftCar));
                // The volume is 1 at the smallest distance and about 0.54 at twice that distance.
                volumeAtDistance = MathF.Pow(m / distance, .9f);
                // Distance dulls the sound: the cutoff is 8000 Hz at 18 m and falls further
                // beyond.
                airAbsorptionFilter.Set(16_000 / (1 + distance / 18), .707f);
                // Far away, the position approaches .85 of the full width, so both ears still hear
                // the car. With dir=1 it moves from left to right.
                var angle = (Math.Clamp(.85f * (float)(v * timeSoundLeftCar) / distance * side, -1, 1) + 1) * MathF.PI
                    / 4;
                left = MathF.Cos(angle) * 1.41421f;
                right = MathF.Sin(angle) * 1.41421f;
            }
            var place = (timeSoundLeftCar - first) * SampleRate;
            // The position lies between two samples, so blend them. The limit keeps the index
            // after it inside the array.
            var sampleIndex = Math.Clamp((int)place, 0, engineSamples.Length - 2);
            var x = engineSamples[sampleIndex] + (engineSamples[sampleIndex + 1] - engineSamples[sampleIndex])
                * (float)(place - sampleIndex);
            // The noise of the tyres is added after the delay, so its pitch doesn't shift, but it
            // does get duller and quieter with distance.
            x = airAbsorptionFilter.Low(x + tyreNoiseFilter.BandPass(GetNoise()) * tyreVolume * .35f)
                * volumeAtDistance;
            // Fades in over the first quarter and out over the last: with 4000 frames, each ramp
            // takes 1000.
            var fadeVolume = Math.Min(1, Math.Min(n, frameCount - n) / (frameCount * .25f));
            sound[n * 2] = x * left * fadeVolume;
            sound[n * 2 + 1] = x * right * fadeVolume;
        }
    }
}
