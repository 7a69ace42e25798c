/*
 * Renders sound recipes into compressed files, and measures, converts or draws sounds that are
 * already rendered. Run picks the command from the arguments, and its result is the exit code: 0
 * for success, 2 for a command it doesn't know, while a mistake in a recipe ends in 1. A full
 * render leaves a fingerprint of its inputs next to the sounds, with which the next full render
 * decides whether there is anything to do.
 */
using System.Diagnostics;
using System.Globalization;
using System.Security.Cryptography;
using Engine;
using VLTShared;

// Numbers are read and printed with a decimal point whatever the system's language, for example
// FROM and TO of "picture". The default for new threads covers the parallel work too.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
var soundRecipeFolder = ContentFolder.Path("sounds");

// Parallel.ForEach wraps the exceptions of its workers in an AggregateException, so the filter
// below also looks for a recipe mistake inside one.
try
{
    return Run();
}
catch (Exception error) when (error is InvalidDataException or IOException
    or AggregateException { InnerException: InvalidDataException })
{
    // Somebody has made a mistake in a recipe. The message says where.
    Console.Error.WriteLine((error is AggregateException ? error.InnerException! : error).Message);
    return 1;
}

int Run()
{
    switch (args)
    {
        case ["render", var soundFolder]:
            return Render(soundFolder, "");
        case ["render", var soundFolder, var part]:
            return Render(soundFolder, part);
        case ["measure", var soundFolder]:
            return PrintMeasurements(soundFolder);
        case ["convert", var sound, var wavFile]:
            File.WriteAllBytes(wavFile, SoundClip.ToWav(SoundClip.Open(sound).Copy()));
            return 0;
        case ["picture", var sound, var picture]:
            return SaveSpectrogram(sound, picture, 0, float.MaxValue);
        case ["picture", var sound, var picture, var from, var to]:
            return SaveSpectrogram(sound, picture, float.Parse(from), float.Parse(to));
        default:
            Console.Error.WriteLine("""
            soundtool render FOLDER [NAME]   renders what is new in the recipes of content/sounds, or what begins with NAME
            soundtool measure FOLDER         length, loudness, peak and balance of what was rendered
            soundtool convert FILE FILE.wav  makes a rendered sound playable in other programs
            soundtool picture FILE FILE.png [FROM TO]     a spectrogram with loudness, and what an ear would complain about
            """);
            return 2;
    }
}

int SaveSpectrogram(string sound, string picture, float from, float to)
{
    Spectrogram.Save(sound, picture, from, to);
    return 0;
}

int Render(string soundFolder, string part)
{
    const int MaxParallelRenderings = 4;
    Directory.CreateDirectory(soundFolder);
    // Skips rendering if the sounds were already made from the same recipes, with the same version of the synthesizer.
    var stamp = Path.Combine(soundFolder, "made-from.txt");
    // The files are sorted because GetFiles promises no order, and another order would change the
    // fingerprint. The assembly is included so that a change to the synthesizer renders everything
    // again.
    var fingerprintedFiles = Directory.GetFiles(soundRecipeFolder).Order()
        .Append(typeof(SoundFileRenderer).Assembly.Location);
    var currentFingerprint = string.Join('\n',
        fingerprintedFiles.Select(file => Convert.ToHexString(SHA256.HashData(File.ReadAllBytes(file)))));
    // Only a full render can be skipped; one with a name always runs. Deleting the stamp forces a
    // full render.
    if (part.Length == 0 && File.Exists(stamp) && File.ReadAllText(stamp) == currentFingerprint) return 0;

    var stopwatch = Stopwatch.StartNew();
    var soundFileRenderer = new SoundFileRenderer(soundRecipeFolder);
    // The game already starts while the sounds are being rendered, so those that it needs first are rendered first.
    var soundsToRender = soundFileRenderer.ListSoundFiles()
        .Where(sound => sound.Name.StartsWith(part, StringComparison.Ordinal))
        .OrderBy(sound =>
            sound.Name switch { "last-light" => 0, _ when sound.Name.StartsWith("confirmationClick") => 1, _ => 2 })
        .ToList();

    // Several short sounds are rendered at the same time, but only one piece of music, because two pieces
    // would need too much memory. Each piece already renders its tracks in parallel.
    var music = soundFileRenderer.MusicPieces
        .SelectMany(musicPiece => new[] { musicPiece.Name, musicPiece.Name + "-quiet" }).ToHashSet();
    // Without buffering, each worker takes one sound at a time in list order. Otherwise a worker
    // could reserve several at once and hold back the urgent ones behind a slow one.
    Parallel.ForEach(
        System.Collections.Concurrent.Partitioner.Create(soundsToRender.Where(sound => !music.Contains(sound.Name)),
            System.Collections.Concurrent.EnumerablePartitionerOptions.NoBuffering),
        new ParallelOptions { MaxDegreeOfParallelism = MaxParallelRenderings }, WriteSound);
    soundsToRender.Where(sound => music.Contains(sound.Name)).ToList().ForEach(WriteSound);

    void WriteSound((string Name, Func<float[]> Render) sound)
    {
        var file = Path.Combine(soundFolder, sound.Name + ".sound");
        // Written under a temporary name and then renamed, so that a game already running doesn't
        // open a half-written sound.
        File.WriteAllBytes(file + ".new", CompressedSound.Compress(sound.Render()));
        File.Move(file + ".new", file, overwrite: true);
        // Frees the memory of this piece of music, otherwise the next piece would need as much in addition.
        if (music.Contains(sound.Name)) GC.Collect();
    }

    // Written last, so a render that fails leaves the old stamp and the next run tries again. A
    // partial render doesn't write it, because the other sounds may still be out of date.
    if (part.Length == 0) File.WriteAllText(stamp, currentFingerprint);
    Console.WriteLine($"{soundsToRender.Count} sounds in {stopwatch.Elapsed.TotalSeconds:0.0} s");
    return 0;
}

int PrintMeasurements(string soundFolder)
{
    // The column widths must match those of the rows below, including one column of 6 for each of
    // the five bands.
    Console.WriteLine($"{"sound",-34}{"s",7}{"LUFS",8}{"peak",7}{"<100",6}{"<400",6}{"<1.6k",6}{"<5k",6}{"above",6}");
    foreach (var file in Directory.GetFiles(soundFolder, "*.sound").Order())
    {
        var samples = SoundClip.Open(file).Copy();
        var peak = samples.Max(Math.Abs);
        // Samples of both channels alternate, hence the division by 2. More than 12 × SampleRate
        // samples means longer than 6 seconds: such sounds get their average loudness, shorter
        // ones their peak loudness. A peak of 0.5 prints as −6.0 dB, and the tiny addend turns
        // silence into −180 instead of minus infinity.
        Console.WriteLine(
            $"{Path.GetFileNameWithoutExtension(file),-34}{samples.Length / 2f / SoundClip.SampleRate,7:0.00}"
            + $"{(samples.Length > SoundClip.SampleRate * 12 ? LoudnessMeterAndLimiter.GetAverageLoudness(samples) : LoudnessMeterAndLimiter.GetPeakLoudness(samples)),8:0.0}{20 * MathF.Log10(peak + 1e-9f),7:0.0}"
            + string.Concat(LoudnessMeterAndLimiter.GetBandLevels(samples).Select(bandLevel => $"{bandLevel,6:0}")));
    }
    return 0;
}
