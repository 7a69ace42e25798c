namespace Engine;

/// <summary>
/// Renders the game's sounds and music from their recipes in a folder: <c>voices.txt</c>, <c>engines.txt</c>,
/// <c>sounds.txt</c> and <c>music.txt</c>.
/// </summary>
public sealed class SoundFileRenderer
{
    private const float SampleRate = SoundClip.SampleRate;
    private const int LoopBlendFrameCount = 2 * SoundClip.SampleRate;

    private static readonly string[] CombustionCarClasses = ["gp", "endurance", "gt", "concept", "stock", "retro"];

    private readonly Dictionary<string, string> _instrumentRecipes = [];
    private readonly IReadOnlyDictionary<string, EngineSound> _engineSounds;

    public SoundFileRenderer(string recipeFolder)
    {
        RecipeFile.ReadLines(Path.Combine(recipeFolder, "voices.txt"), line =>
        {
            var pair = line.Split(" = ", 2);
            _instrumentRecipes.Add(pair[0], pair[1]);
        });
        _engineSounds = EngineSound.Read(Path.Combine(recipeFolder, "engines.txt"));
        Sounds = SoundRecipe.Read(Path.Combine(recipeFolder, "sounds.txt"));
        MusicPieces = MusicPiece.Read(Path.Combine(recipeFolder, "music.txt"));
    }

    public IReadOnlyList<SoundRecipe> Sounds { get; }
    public IReadOnlyList<MusicPiece> MusicPieces { get; }

    /// <summary>
    /// The classes of cars for which a sound is rendered. Electric cars have sounds
    /// of their own while they drive, but share the recipe for the start of a race.
    /// </summary>
    public static string[] GetCarClasses(string soundName) =>
        soundName == "raceStart" ? [.. CombustionCarClasses, "electric"] : CombustionCarClasses;

    /// <summary>The names of all sound files, each with the function that renders it.</summary>
    public IEnumerable<(string Name, Func<float[]> Render)> ListSoundFiles()
    {
        foreach (var sound in Sounds)
        foreach (var car in sound.IsPerCarClass ? GetCarClasses(sound.Name) : [""])
            for (var variant = 0; variant < sound.VariantCount; variant++)
            {
                var (kind, number) = (car, variant);
                yield return (GetFileName(sound, car, variant),
                    () => RecipeFile.Read($"sounds.txt, {sound.Name}", () => Render(sound, kind, number)));
            }
        foreach (var piece in MusicPieces)
        {
            yield return (piece.Name,
                () => RecipeFile.Read($"music.txt, {piece.Name}", () => Render(piece, isCalmVersion: false)));
            yield return (piece.Name + "-quiet",
                () => RecipeFile.Read($"music.txt, {piece.Name}", () => Render(piece, isCalmVersion: true)));
        }
    }

    public static string GetFileName(SoundRecipe sound, string car, int variant) =>
        sound.Name + (sound.IsPerCarClass ? $"-{car}" : "") + (sound.VariantCount > 1 ? $"-{variant + 1}" : "");

    public float[] Render(SoundRecipe sound, string car = "", int variant = 0)
    {
        var text = sound.IsPerCarClass && car.Length > 0 ? sound.Text.Replace("car=gp", $"car={car}") : sound.Text;
        var layers = SoundLayer.Parse(text, variant);
        var reverbSeconds = layers.Select(layer => layer.Number("room", 0)).Max();
        var frameCount = (int)(sound.Seconds * SampleRate);
        var soundBuses = new SoundBuses(sound.Loop ? frameCount + LoopBlendFrameCount : frameCount);
        new Synth(_instrumentRecipes, _engineSounds, GetSeed(sound.Name) + variant).Play(layers, soundBuses,
            sound.Loop);
        if (soundBuses.HasReverb && reverbSeconds > 0)
            Reverb.Add(soundBuses.ReverbInput, soundBuses.Dry, reverbSeconds);

        var samples = soundBuses.Dry;
        RemoveRumble(samples);
        if (sound.Loop)
            samples = Close(samples, frameCount);
        else
            FadeOut(samples);
        // Set the loudness twice, because limiting the peaks makes the sound a little quieter after the first time.
        for (var iteration = 0; iteration < 2; iteration++)
        {
            LoudnessMeterAndLimiter.Scale(samples,
                sound.Loudness - (sound.Loop
                    ? LoudnessMeterAndLimiter.GetAverageLoudness(samples)
                    : LoudnessMeterAndLimiter.GetPeakLoudness(samples)));
            LoudnessMeterAndLimiter.LimitPeaks(samples);
        }
        return samples;
    }

    private static int GetSeed(string name) => name.Aggregate(17, (sum, letter) => sum * 31 + letter) & 0xFFFFFF;

    private static void RemoveRumble(float[] samples)
    {
        StateVariableFilter left = default, right = default;
        left.Set(28, .707f);
        right.Set(28, .707f);
        for (var n = 0; n < samples.Length; n += 2)
        {
            samples[n] = left.High(samples[n]);
            samples[n + 1] = right.High(samples[n + 1]);
        }
    }

    private static void FadeOut(float[] samples)
    {
        var frameCount = samples.Length / 2;
        var length = (int)Math.Min(frameCount * .3f, .5f * SampleRate);
        for (var i = 0; i < length; i++)
        {
            var level = .5f + .5f * MathF.Cos(MathF.PI * (i + 1) / length);
            samples[(frameCount - length + i) * 2] *= level;
            samples[(frameCount - length + i) * 2 + 1] *= level;
        }
    }

    /// <summary>
    /// Makes a seamless loop: blends the sound after the loop's end into its
    /// beginning. The loudness stays even, however similar the two parts are.
    /// </summary>
    private static float[] Close(float[] samples, int frameCount)
    {
        // Don't blend short loops: they only have a few notes, which would be mixed with the silence after them.
        if (frameCount < LoopBlendFrameCount) return AddTailToStart(samples, frameCount);
        double headTailCorrelation = 0, headEnergy = 1e-9, tailEnergy = 1e-9;
        for (var i = 0; i < LoopBlendFrameCount * 2; i++)
        {
            float head = samples[i], tail = samples[frameCount * 2 + i];
            headTailCorrelation += head * tail;
            headEnergy += head * head;
            tailEnergy += tail * tail;
        }
        var headTailSimilarity = (float)Math.Clamp(headTailCorrelation / Math.Sqrt(headEnergy * tailEnergy), 0, 1);
        for (var n = 0; n < LoopBlendFrameCount; n++)
        {
            var u = (float)n / LoopBlendFrameCount;
            var crossfadeVolumeFactor = MathF.Sqrt(u * u + (1 - u) * (1 - u) + 2 * u * (1 - u) * headTailSimilarity);
            for (var side = 0; side < 2; side++)
            {
                ref var sample = ref samples[n * 2 + side];
                sample = (sample * u + samples[(frameCount + n) * 2 + side] * (1 - u)) / crossfadeVolumeFactor;
            }
        }
        return samples[..(frameCount * 2)];
    }

    /// <summary>
    /// Mixes what still sounds after the loop's end into its beginning, where it is heard when the loop repeats.
    /// </summary>
    private static float[] AddTailToStart(float[] samples, int frameCount)
    {
        for (var i = frameCount * 2; i < samples.Length; i++) samples[i % (frameCount * 2)] += samples[i];
        return samples[..(frameCount * 2)];
    }

    public float[] Render(MusicPiece piece, bool isCalmVersion)
    {
        var soundBuses = new Composer(piece, _instrumentRecipes, _engineSounds).Play(isCalmVersion);
        Reverb.Add(soundBuses.ReverbInput, soundBuses.Dry, piece.ReverbSeconds, 4200);
        if (soundBuses.HasEcho)
            Echo.Add(soundBuses.EchoInput, soundBuses.Dry, piece.EchoDelayInBeats * 60 / piece.BeatsPerMinute);

        var samples = soundBuses.Dry;
        RemoveRumble(samples);
        for (var side = 0; side < 2; side++)
        {
            var bassFilter = BiquadFilter.CreatePeakingFilter(210, -2.6f, .6f);
            StateVariableFilter trebleFilter = default;
            trebleFilter.Set(2200, .707f);
            for (var i = side; i < samples.Length; i += 2)
            {
                var x = bassFilter.Next(samples[i]);
                samples[i] = x + .75f * trebleFilter.High(x);
            }
        }

        // Mix the end of the loop into its start only after filtering. The filters need a moment to settle at the
        // start of the samples. In a finished loop, this would be heard as a click each time the loop repeats.
        samples = AddTailToStart(samples, (int)(piece.Seconds * SampleRate));

        for (var iteration = 0; iteration < 2; iteration++)
        {
            LoudnessMeterAndLimiter.Scale(samples, -16 - LoudnessMeterAndLimiter.GetAverageLoudness(samples));
            LoudnessMeterAndLimiter.LimitPeaks(samples);
        }
        return samples;
    }
}
