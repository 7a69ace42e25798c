/*
 * Turns a written score into mixed audio. MusicPiece.Read collects pieces with their named chords,
 * parts, tunes and rhythms. Composer.Play goes through the sections of each track, lets AddPattern
 * expand the track's pattern for that section into timed notes, and then has a Synth render them
 * into SoundBuses. The notes of all tracks are written first, one track after another, because
 * they share one random generator and because ducking needs the bass drum times of the whole
 * piece. Only the rendering runs in parallel.
 */
using System.Globalization;

namespace Engine;

/// <summary>A piece of music: its chords, tunes and beats, and which track plays what in each section.</summary>
public sealed class MusicPiece
{
    /// <summary>
    /// Element 0 of a chord is its root and elements 1 to 4 are the notes above it. Patterns slice
    /// 1..5, so a chord needs at least five values.
    /// </summary>
    internal readonly Dictionary<string, float[]> ChordsByName = [];
    internal readonly Dictionary<string, string[]> Parts = [];
    internal readonly Dictionary<string, string> TunesByName = [], RhythmsByName = [];
    /// <summary>
    /// Plays holds one pattern for each entry of SectionOrder, matched by position.
    /// </summary>
    internal readonly List<(string Voice, SoundLayer Options, string[] Plays)> Tracks = [];
    internal string[] SectionOrder = [], CalmVersionTracks = [];

    public string Name { get; private init; } = "";
    public float BeatsPerMinute { get; private init; }
    internal int BeatsInBar { get; private init; }
    internal float SwingRatio { get; private init; }
    internal float EchoDelayInBeats { get; private init; }
    internal float ReverbSeconds { get; private init; }
    internal float DuckingDecibelsAtBassDrum { get; private init; }

    internal float SecondsPerBeat => 60 / BeatsPerMinute;
    internal float SecondsPerBar => SecondsPerBeat * BeatsInBar;
    /// <summary>
    /// A section counts each time it occurs in the order. At 120 beats per minute and 4 beats in a
    /// bar, sections of 8, 4 and 8 bars last 20 bars of 2 seconds, or 40 seconds.
    /// </summary>
    public float Seconds => SectionOrder.Sum(section => Parts[section].Length) * SecondsPerBar;

    public static IReadOnlyList<MusicPiece> Read(string file)
    {
        var pieces = new List<MusicPiece>();
        // Lines depend on their order: "piece" starts a new piece and every other instruction goes
        // to the latest one, so a file must begin with "piece".
        RecipeFile.ReadLines(file, line =>
        {
            var words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (words[0] == "piece")
            {
                var settings = SoundLayer.Parse(string.Join(' ', words[1..]))[0];
                pieces.Add(new MusicPiece
                {
                    Name = settings.Source,
                    BeatsPerMinute = settings.Number("bpm", 90),
                    BeatsInBar = (int)settings.Number("beats", 4),
                    SwingRatio = settings.Number("swing", .5f),
                    EchoDelayInBeats = settings.Number("echo", .75f),
                    ReverbSeconds = settings.Number("room", 2),
                    DuckingDecibelsAtBassDrum = settings.Number("duck", 2),
                });
                return;
            }
            pieces[^1].Read(words);
        });
        return pieces;
    }

    private void Read(string[] words)
    {
        switch (words[0])
        {
            case "chords":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var notes])
                        ChordsByName[name] = [.. notes.Split(',').Select(Curve.Number)];
                break;
            case "parts":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var bars])
                        Parts[name] = bars.Split(',');
                break;
            case "tune":
                // The name is the second word and the notes begin at the fourth.
                TunesByName[words[1]] = string.Join(' ', words[3..]);
                break;
            case "beats":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var steps])
                        RhythmsByName[name] = steps;
                break;
            case "form":
                SectionOrder = words[1..];
                break;
            case "mix":
                CalmVersionTracks = words[3..];
                break;
            case "track":
                // The colon must stand alone between spaces. The voice and its options come before
                // it, the patterns after it; without it, the range throws.
                var colonIndex = Array.IndexOf(words, ":");
                Tracks.Add((words[1], SoundLayer.Parse(string.Join(' ', words[1..colonIndex]))[0],
                    words[(colonIndex + 1)..]));
                break;
            default:
                throw new InvalidDataException($"Unknown music instruction \"{words[0]}\".");
        }
    }
}

/// <summary>Plays a piece with the same voices that the game's sounds use.</summary>
internal sealed class Composer(
    MusicPiece piece,
    IReadOnlyDictionary<string, string> instrumentRecipes,
    IReadOnlyDictionary<string, EngineSound> engines)
{
    private const float SampleRate = SoundClip.SampleRate;
    private const float ReverbTailSeconds = 8;
    private const int MaxMusicTracksRenderedAtOnce = 2;

    private static readonly string[] DrumKit = ["kick", "rim", "shaker", "hat"];

    /// <summary>
    /// All tracks draw from this one sequence while their notes are written. Adding or removing a
    /// note therefore changes the small variations of all notes that are written later.
    /// </summary>
    private readonly Random _random = new FixedRandom(7);

    /// <summary>Random numbers with a fixed seed, so that a piece always sounds the same.</summary>
    private sealed class FixedRandom(int seed) : Random(seed);

    /// <summary>
    /// At and Length are in seconds. Length 0 means that no end is set: AddChordPattern fills it in
    /// later, while drum notes and "once" keep it. Frequency 0 stands for a note without a pitch.
    /// </summary>
    private readonly record struct Note(float At, float Length, float Frequency, float Strength, string Voice);

    public SoundBuses Play(bool isCalmVersion)
    {
        var frameCount = (int)((piece.Seconds + ReverbTailSeconds) * SampleRate);
        var tracks = new List<(List<Note> Notes, float Gain, float Pan, bool Ducks)>();
        var bassDrumTimes = new List<float>();
        foreach (var (instrument, options, patterns) in piece.Tracks)
        {
            var gainChange = 0f;
            if (isCalmVersion)
            {
                // The calm version keeps only the tracks listed in the mix. An entry may carry a
                // change in decibels: for the instrument "pad", "pad-6" leaves "-6", which lowers
                // the track by 6 dB.
                var instrumentAndGainChange = Array.Find(piece.CalmVersionTracks,
                    name => name == instrument || name.StartsWith(instrument + "-"));
                if (instrumentAndGainChange == null) continue;
                if (instrumentAndGainChange.Length > instrument.Length)
                    gainChange = float.Parse(instrumentAndGainChange[instrument.Length..],
                        CultureInfo.InvariantCulture);
            }
            var notes = new List<Note>();
            var start = 0f;
            for (var section = 0; section < piece.SectionOrder.Length; section++)
            {
                var bars = piece.Parts[piece.SectionOrder[section]];
                AddPattern(instrument, patterns[section], bars, start, notes);
                start += bars.Length * piece.SecondsPerBar;
            }
            // Collected here for all tracks, because a track that ducks may come before the one
            // with the drums.
            bassDrumTimes.AddRange(notes.Where(note => note.Voice == "kick").Select(note => note.At));
            tracks.Add((notes, options.Number("g", 0) + gainChange, options.Number("pan", 0), options.Has("duck")));
        }

        // Render a few tracks at a time and reuse their buffers,
        // because each track of a long piece needs some 150 megabytes.
        var mixedBuses = new SoundBuses(frameCount);
        var places = new SoundBuses[MaxMusicTracksRenderedAtOnce];
        // Five tracks make groups of 2, 2 and 1. Index is taken before the grouping, so each track
        // keeps its own number.
        foreach (var musicTrackGroup in tracks.Index().Chunk(places.Length))
        {
            // Parallel.For returns only when the whole group is done. Each task writes to its own
            // buffer, and the mixing afterwards runs on one thread in track order, so the sums
            // don't depend on timing.
            Parallel.For(0, musicTrackGroup.Length,
                i => Play(places[i] ??= new(frameCount), musicTrackGroup[i].Index, musicTrackGroup[i].Item));
            for (var i = 0; i < musicTrackGroup.Length; i++) mixedBuses.Add(places[i]);
        }
        return mixedBuses;

        void Play(SoundBuses buses, int index, (List<Note> Notes, float Gain, float Pan, bool Ducks) track)
        {
            // The buffer may still hold a track of the previous group.
            buses.Clear();
            var synth = new Synth(instrumentRecipes, engines, index + 1);
            var previousPitch = 0f;
            foreach (var note in track.Notes)
            {
                // A recipe can have several layers; all of them play the same note at the same
                // time.
                foreach (var layer in SoundLayer.Parse(instrumentRecipes[note.Voice]))
                    synth.Play(layer, new PlayedNote(note.At)
                    {
                        Frequency = note.Frequency, PreviousFrequency = previousPitch, Length = note.Length,
                        Strength = note.Strength, Gain = track.Gain, Pan = track.Pan,
                    }, buses, loop: false);
                // This is the note before in the list, which within a chord is another note of the
                // same chord. The first note of a track gets 0.
                previousPitch = note.Frequency;
            }
            if (track.Ducks) DuckAtBassDrum(buses, bassDrumTimes);
        }
    }

    /// <summary>
    /// Lowers the volume of long notes at each beat of the bass drum and raises it again (side-chain compression).
    /// </summary>
    private void DuckAtBassDrum(SoundBuses buses, List<float> bassDrumTimes)
    {
        var level = new float[buses.AudioFrameCount];
        Array.Fill(level, 1);
        // A setting of 2 dB gives a lowest level of about 0.79.
        var min = MathF.Pow(10, -piece.DuckingDecibelsAtBassDrum / 20);
        // The dip fades in over 240 frames to avoid a click, then recovers with a time constant of
        // 90 ms. It is cut off after half a second, when less than 1 % of it is left. Taking the
        // minimum keeps overlapping dips from adding up.
        foreach (var bassDrumTime in bassDrumTimes)
            for (int n = Math.Max(0, (int)(bassDrumTime * SampleRate)), k = 0;
                n < level.Length && k < SampleRate * .5f;
                n++, k++)
                level[n] = Math.Min(level[n],
                    1 - (1 - min) * MathF.Exp(-k / (SampleRate * .09f)) * Math.Min(1, k / 240f));
        // The inputs of the reverb and the echo are lowered too, so those effects follow the dip.
        // Left and right samples alternate, so i / 2 is the frame.
        foreach (var bus in new[] { buses.Dry, buses.ReverbInput, buses.EchoInput })
            for (var i = 0; i < bus.Length; i++)
                bus[i] *= level[i / 2];
    }

    private void AddPattern(string instrument, string pattern, string[] chordNames, float start, List<Note> notes)
    {
        if (pattern == "-") return;
        var gainChange = 0f;
        // The search starts at the second character. "riff-3" plays "riff" at -3 dB, a factor of
        // about 0.71, so pattern names can't contain a dash.
        if (pattern.IndexOf('-', 1) is > 0 and var dashIndex)
        {
            gainChange = float.Parse(pattern[dashIndex..], CultureInfo.InvariantCulture);
            pattern = pattern[..dashIndex];
        }
        var loudnessFactor = MathF.Pow(10, gainChange / 20);

        // A dot repeats the chord of the bar before. The first bar of a part must name its chord,
        // because nothing comes before it.
        var chords = new float[chordNames.Length][];
        for (var i = 0; i < chordNames.Length; i++)
            chords[i] = chordNames[i] == "." ? chords[i - 1] : piece.ChordsByName[chordNames[i]];

        // The order of these checks decides what a name means: "once", "hold" and "root" come
        // first, then tunes, and only then rhythms. An unknown name throws at the rhythm lookup.
        if (pattern == "once")
            notes.Add(new(start, 0, 0, loudnessFactor, instrument));
        else if (pattern is "hold" or "root")
            Hold(instrument, pattern == "root" ? 0..1 : 1..5, chords, start, loudnessFactor, notes);
        else if (piece.TunesByName.TryGetValue(pattern, out var tune))
            AddTune(instrument, tune, start, loudnessFactor, notes);
        else if (instrument == "kit")
            AddDrumPattern(piece.RhythmsByName[pattern], chordNames.Length, start, loudnessFactor, notes);
        else
            AddChordPattern(instrument, piece.RhythmsByName[pattern], chords, start, loudnessFactor, notes);
    }

    /// <summary>
    /// Adds chords that last for whole bars. A note that was also in the previous chord isn't played again.
    /// </summary>
    private void Hold(string instrument, Range part, float[][] chords, float start, float loudnessFactor,
        List<Note> notes)
    {
        for (var bar = 0; bar < chords.Length; bar++)
            foreach (var pitch in chords[bar][part])
            {
                // The note that began in an earlier bar already covers this one. If bars 0 and 1
                // both contain A4, bar 0 adds a single note of two bars and bar 1 adds nothing.
                if (bar > 0 && chords[bar - 1][part].Contains(pitch)) continue;
                var end = bar + 1;
                while (end < chords.Length && chords[end][part].Contains(pitch)) end++;
                notes.Add(new(start + bar * piece.SecondsPerBar, (end - bar) * piece.SecondsPerBar, pitch,
                    loudnessFactor, instrument));
            }
    }

    private void AddTune(string instrument, string tune, float start, float loudnessFactor, List<Note> notes)
    {
        var beat = 0f;
        foreach (var word in tune.Split(' '))
        {
            // Bar lines are only for the reader and take no time.
            if (word == "|") continue;
            var parts = word.Split(':');
            var length = parts.Length > 1 ? Curve.Number(parts[1]) : 1;
            // A rest adds no note but still moves the beat forward. A word without ":length" lasts
            // one beat.
            if (parts[0] != "-")
            {
                // In 4/4, beat 4 is the start of a bar and gets accent 1, beat 5 gets .9 and beat
                // 5.5 gets .78.
                var beatInBar = beat % piece.BeatsInBar;
                var accent = beatInBar == 0 ? 1 : beatInBar == MathF.Floor(beatInBar) ? .9f : .78f;
                // The random shift applies to this note alone and isn't added to beat, so the tune
                // can't drift. The factor .96 leaves a short gap before the next note.
                notes.Add(new(VaryTime(start + beat * piece.SecondsPerBeat), length * piece.SecondsPerBeat * .96f,
                    Curve.Number(parts[0]), VaryStrength(accent) * loudnessFactor, instrument));
            }
            beat += length;
        }
    }

    private void AddChordPattern(string instrument, string steps, float[][] chords, float start, float loudnessFactor,
        List<Note> notes)
    {
        // Keeps the loops below away from notes of earlier sections, which may have length 0 on
        // purpose.
        var first = notes.Count;
        Step(steps, chords.Length, start, (step, bar, time, accent) =>
        {
            var chord = chords[bar];
            // Letters choose the whole chord, the root, its octave or its fifth (1.4983 is seven
            // semitones). Digits 1 to 4 choose a chord note and 5 to 8 the same notes an octave
            // higher: '6' gives chord[2] * 2.
            var pitches = step switch
            {
                'c' => chord[1..5],
                'b' => [chord[0]],
                'B' => [chord[0] * 2],
                'f' => [chord[0] * 1.4983f],
                >= '1' and <= '4' => [chord[step - '0']],
                _ => [chord[step - '4'] * 2],
            };
            var now = instrument == "bass" ? time : VaryTime(time);
            // End the track's previous notes where the new ones begin.
            for (var i = notes.Count - 1; i >= first && notes[i].Length == 0; i--)
                notes[i] = notes[i] with { Length = Math.Max(.05f, now - notes[i].At) };
            // Length 0 marks these notes as still sounding. The next step ends them before it adds
            // its own, so notes of one chord never cut each other short.
            foreach (var pitch in pitches) notes.Add(new(now, 0, pitch, accent * loudnessFactor, instrument));
        });
        // No further step ends the last notes, so they last until the section does.
        var end = start + chords.Length * piece.SecondsPerBar;
        for (var i = notes.Count - 1; i >= first && notes[i].Length == 0; i--)
            notes[i] = notes[i] with { Length = Math.Max(.05f, end - notes[i].At) };
    }

    private void AddDrumPattern(string drumSteps, int barCount, float start, float loudnessFactor, List<Note> notes)
    {
        // Rows between slashes belong to the drums in the order of DrumKit, so four are the limit.
        // The first row, the kick, stays exactly in time while the others vary slightly. An 'o' is
        // played at half strength.
        foreach (var (drumIndex, steps) in drumSteps.Split('/').Index())
            Step(steps, barCount, start, (step, _, time, accent) =>
                notes.Add(new(drumIndex == 0 ? time : VaryTime(time), 0, 0,
                    accent * loudnessFactor * (step == 'o' ? .5f : 1), DrumKit[drumIndex])));
    }

    private void Step(string steps, int barCount, float start, Action<char, int, float, float> playStep)
    {
        // A step is a quarter of a beat, so a bar of 4 beats has 16.
        var stepsPerBar = piece.BeatsInBar * 4;
        for (var i = 0; i < barCount * stepsPerBar; i++)
        {
            // The steps repeat through the whole section, not bar by bar. In 4/4, 32 steps form a
            // pattern of two bars.
            var step = steps[i % steps.Length];
            if (step == '.') continue;
            var accent = i % stepsPerBar == 0 ? 1
                : i % 4 == 0 ? .92f
                : i % 2 == 0 ? .82f
                : .7f;
            // Swing delays every second step. A ratio of .5 is even; with .6, the second step of a
            // beat comes at .3 beats instead of .25.
            var swingDelay = i % 2 == 1 ? (piece.SwingRatio - .5f) / 2 : 0;
            playStep(step, i / stepsPerBar, start + (i / 4f + swingDelay) * piece.SecondsPerBeat, VaryStrength(accent));
        }
    }

    /// <summary>
    /// Shifts by up to 4 ms either way, but never before the start of the piece.
    /// </summary>
    private float VaryTime(float time) => Math.Max(0, time + .004f * (2 * _random.NextSingle() - 1));
    private float VaryStrength(float strength) => strength * (1 + .07f * (2 * _random.NextSingle() - 1));
}
