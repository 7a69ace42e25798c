namespace Engine;

/// <summary>
/// Renders the game's sounds and music from their recipes in a folder: <c>voices.txt</c>, <c>engines.txt</c>,
/// <c>sounds.txt</c> and <c>music.txt</c>.
/// </summary>
public sealed class SoundStudio
{
    private const float Rate = SoundClip.Rate;
    private const int Join = 2 * SoundClip.Rate;

    private static readonly string[] Combustion = ["gp", "endurance", "gt", "concept", "stock", "retro"];

    private readonly Dictionary<string, string> _voices;
    private readonly IReadOnlyDictionary<string, EngineSound> _engines;

    public SoundStudio(string folder)
    {
        _voices = File.ReadLines(Path.Combine(folder, "voices.txt")).Where(line => line.Length > 0 && line[0] != '#')
            .Select(line => line.Split(" = ", 2)).ToDictionary(pair => pair[0], pair => pair[1]);
        _engines = EngineSound.Read(Path.Combine(folder, "engines.txt"));
        Sounds = SoundRecipe.Read(Path.Combine(folder, "sounds.txt"));
        Pieces = Piece.Read(Path.Combine(folder, "music.txt"));
    }

    public IReadOnlyList<SoundRecipe> Sounds { get; }
    public IReadOnlyList<Piece> Pieces { get; }

    /// <summary>
    /// The classes of cars for which a sound is rendered. Electric cars have sounds
    /// of their own while they drive, but share the recipe for the start of a race.
    /// </summary>
    public static string[] ClassesOf(string sound) => sound == "raceStart" ? [.. Combustion, "electric"] : Combustion;

    /// <summary>The names of all sound files, each with the function that renders it.</summary>
    public IEnumerable<(string Name, Func<float[]> Render)> Everything()
    {
        foreach (var sound in Sounds)
            foreach (var car in sound.PerClass ? ClassesOf(sound.Name) : [""])
                for (var take = 0; take < sound.Takes; take++)
                {
                    var (kind, number) = (car, take);
                    yield return (FileName(sound, car, take), () => Render(sound, kind, number));
                }
        foreach (var piece in Pieces)
        {
            yield return (piece.Name, () => Render(piece, quiet: false));
            yield return (piece.Name + "-quiet", () => Render(piece, quiet: true));
        }
    }

    public static string FileName(SoundRecipe sound, string car, int take) =>
        sound.Name + (sound.PerClass ? $"-{car}" : "") + (sound.Takes > 1 ? $"-{take + 1}" : "");

    public float[] Render(SoundRecipe sound, string car = "", int take = 0)
    {
        var text = sound.PerClass && car.Length > 0 ? sound.Text.Replace("car=gp", $"car={car}") : sound.Text;
        var layers = Layer.Parse(text, take);
        var room = layers.Select(layer => layer.Number("room", 0)).Max();
        var frames = (int)(sound.Seconds * Rate);
        var buses = new Buses(sound.Loop ? frames + Join : frames);
        new Synth(_voices, _engines, Seed(sound.Name) + take).Play(layers, buses, sound.Loop);
        if (buses.HasRoom && room > 0) Reverb.Add(buses.Room, buses.Dry, room);

        var samples = buses.Dry;
        LoseRumble(samples);
        if (sound.Loop) samples = Close(samples, frames);
        else FadeOut(samples);
        // Limiting the peaks makes the sound a little quieter, so the second pass raises it again.
        for (var pass = 0; pass < 2; pass++)
        {
            Loudness.Scale(samples, sound.Loudness - (sound.Loop ? Loudness.OfWhole(samples) : Loudness.OfMoment(samples)));
            Loudness.Limit(samples);
        }
        return samples;
    }

    private static int Seed(string name) => name.Aggregate(17, (sum, letter) => sum * 31 + letter) & 0xFFFFFF;

    private static void LoseRumble(float[] samples)
    {
        StateFilter left = default, right = default;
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
        var frames = samples.Length / 2;
        var length = (int)Math.Min(frames * .3f, .5f * Rate);
        for (var i = 0; i < length; i++)
        {
            var level = .5f + .5f * MathF.Cos(MathF.PI * (i + 1) / length);
            samples[(frames - length + i) * 2] *= level;
            samples[(frames - length + i) * 2 + 1] *= level;
        }
    }

    /// <summary>
    /// Makes a seamless loop: blends the sound after the loop's end into its
    /// beginning. The loudness stays even, however similar the two parts are.
    /// </summary>
    private static float[] Close(float[] samples, int frames)
    {
        // Don't blend short loops: they only have a few notes, which would be mixed with the silence after them.
        if (frames < Join) return RingOn(samples, frames);
        double both = 0, one = 1e-9, two = 1e-9;
        for (var i = 0; i < Join * 2; i++)
        {
            float head = samples[i], tail = samples[frames * 2 + i];
            both += head * tail;
            one += head * head;
            two += tail * tail;
        }
        var alike = (float)Math.Clamp(both / Math.Sqrt(one * two), 0, 1);
        for (var n = 0; n < Join; n++)
        {
            var u = (float)n / Join;
            var power = MathF.Sqrt(u * u + (1 - u) * (1 - u) + 2 * u * (1 - u) * alike);
            for (var side = 0; side < 2; side++)
            {
                ref var sample = ref samples[n * 2 + side];
                sample = (sample * u + samples[(frames + n) * 2 + side] * (1 - u)) / power;
            }
        }
        return samples[..(frames * 2)];
    }

    /// <summary>Adds the sound that continues after the loop's end to its beginning, because the loop is repeated.</summary>
    private static float[] RingOn(float[] samples, int frames)
    {
        for (var i = frames * 2; i < samples.Length; i++) samples[i % (frames * 2)] += samples[i];
        return samples[..(frames * 2)];
    }

    public float[] Render(Piece piece, bool quiet)
    {
        var buses = new Composer(piece, _voices, _engines).Play(quiet);
        Reverb.Add(buses.Room, buses.Dry, piece.Room, 4200);
        if (buses.HasEcho) Echo.Add(buses.Echo, buses.Dry, piece.Echo * 60 / piece.Tempo);

        var samples = buses.Dry;
        LoseRumble(samples);
        for (var side = 0; side < 2; side++)
        {
            var bell = Biquad.Bell(210, -2.6f, .6f);
            StateFilter air = default;
            air.Set(2200, .707f);
            for (var i = side; i < samples.Length; i += 2)
            {
                var x = bell.Next(samples[i]);
                samples[i] = x + .75f * air.High(x);
            }
        }

        // Apply the filters before joining the loop: they start from silence, which would click at the join.
        samples = RingOn(samples, (int)(piece.Seconds * Rate));

        for (var pass = 0; pass < 2; pass++)
        {
            Loudness.Scale(samples, -16 - Loudness.OfWhole(samples));
            Loudness.Limit(samples);
        }
        return samples;
    }
}
