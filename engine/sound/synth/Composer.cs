using System.Globalization;

namespace Engine;

/// <summary>A piece of music: its chords, tunes and beats, and which track plays what in each section.</summary>
public sealed class Piece
{
    internal readonly Dictionary<string, float[]> Chords = [];
    internal readonly Dictionary<string, string[]> Parts = [];
    internal readonly Dictionary<string, string> Tunes = [], Beats = [];
    internal readonly List<(string Voice, Layer Options, string[] Plays)> Tracks = [];
    internal string[] Form = [], Quiet = [];

    public string Name { get; private init; } = "";
    public float Tempo { get; private init; }
    internal int BeatsInBar { get; private init; }
    internal float Swing { get; private init; }
    internal float Echo { get; private init; }
    internal float Room { get; private init; }
    internal float Duck { get; private init; }

    internal float Beat => 60 / Tempo;
    internal float Bar => Beat * BeatsInBar;
    public float Seconds => Form.Sum(section => Parts[section].Length) * Bar;

    public static IReadOnlyList<Piece> Read(string file)
    {
        var pieces = new List<Piece>();
        foreach (var line in File.ReadLines(file))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (words[0] == "piece")
            {
                var facts = Layer.Parse(string.Join(' ', words[1..]))[0];
                pieces.Add(new Piece
                {
                    Name = facts.Source, Tempo = facts.Number("bpm", 90), BeatsInBar = (int)facts.Number("beats", 4), Swing = facts.Number("swing", .5f),
                    Echo = facts.Number("echo", .75f), Room = facts.Number("room", 2), Duck = facts.Number("duck", 2),
                });
                continue;
            }
            pieces[^1].Read(words);
        }
        return pieces;
    }

    private void Read(string[] words)
    {
        switch (words[0])
        {
            case "chords":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var notes]) Chords[name] = [.. notes.Split(',').Select(Curve.Number)];
                break;
            case "parts":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var bars]) Parts[name] = bars.Split(',');
                break;
            case "tune": Tunes[words[1]] = string.Join(' ', words[3..]); break;
            case "beats":
                foreach (var word in words[1..])
                    if (word.Split('=') is [var name, var steps]) Beats[name] = steps;
                break;
            case "form": Form = words[1..]; break;
            case "mix": Quiet = words[3..]; break;
            case "track":
                var colon = Array.IndexOf(words, ":");
                Tracks.Add((words[1], Layer.Parse(string.Join(' ', words[1..colon]))[0], words[(colon + 1)..]));
                break;
            default: throw new InvalidDataException($"Unknown music instruction \"{words[0]}\".");
        }
    }
}

/// <summary>Plays a piece with the same voices that the game's sounds use.</summary>
internal sealed class Composer(Piece piece, IReadOnlyDictionary<string, string> voices, IReadOnlyDictionary<string, EngineSound> engines)
{
    private const float Rate = SoundClip.Rate;
    private const float RingsOn = 8;
    private const int TracksAtOnce = 2;

    private static readonly string[] Kit = ["kick", "rim", "shaker", "hat"];

    private readonly Random _random = new Seeded(7);

    /// <summary>Random numbers with a fixed seed, so that a piece always sounds the same.</summary>
    private sealed class Seeded(int seed) : Random(seed);

    private readonly record struct Note(float At, float Length, float Pitch, float Strength, string Voice);

    public Buses Play(bool quiet)
    {
        var frames = (int)((piece.Seconds + RingsOn) * Rate);
        var tracks = new List<(List<Note> Notes, float Gain, float Pan, bool Ducks)>();
        var kicks = new List<float>();
        foreach (var (voice, options, plays) in piece.Tracks)
        {
            var softer = 0f;
            if (quiet)
            {
                var chosen = Array.Find(piece.Quiet, name => name == voice || name.StartsWith(voice + "-"));
                if (chosen == null) continue;
                if (chosen.Length > voice.Length) softer = float.Parse(chosen[voice.Length..], CultureInfo.InvariantCulture);
            }
            var notes = new List<Note>();
            var start = 0f;
            for (var section = 0; section < piece.Form.Length; section++)
            {
                var bars = piece.Parts[piece.Form[section]];
                Write(voice, plays[section], bars, start, notes);
                start += bars.Length * piece.Bar;
            }
            kicks.AddRange(notes.Where(note => note.Voice == "kick").Select(note => note.At));
            tracks.Add((notes, options.Number("g", 0) + softer, options.Number("pan", 0), options.Has("duck")));
        }

        // Render a few tracks at a time and reuse their buffers, because each track of a long piece needs some 150 megabytes.
        var all = new Buses(frames);
        var places = new Buses[TracksAtOnce];
        foreach (var few in tracks.Index().Chunk(places.Length))
        {
            Parallel.For(0, few.Length, i => Play(places[i] ??= new(frames), few[i].Index, few[i].Item));
            for (var i = 0; i < few.Length; i++) all.Add(places[i]);
        }
        return all;

        void Play(Buses buses, int index, (List<Note> Notes, float Gain, float Pan, bool Ducks) track)
        {
            buses.Clear();
            var synth = new Synth(voices, engines, index + 1);
            var before = 0f;
            foreach (var note in track.Notes)
            {
                foreach (var layer in Layer.Parse(voices[note.Voice]))
                    synth.Play(layer, new Strike(note.At)
                    {
                        Note = note.Pitch, Before = before, Length = note.Length, Strength = note.Strength, Gain = track.Gain, Pan = track.Pan,
                    }, buses, loop: false);
                before = note.Pitch;
            }
            if (track.Ducks) Sink(buses, kicks);
        }
    }

    /// <summary>Lowers the volume of long notes at each beat of the bass drum and raises it again (side-chain compression).</summary>
    private void Sink(Buses buses, List<float> kicks)
    {
        var level = new float[buses.Frames];
        Array.Fill(level, 1);
        var min = MathF.Pow(10, -piece.Duck / 20);
        foreach (var kick in kicks)
            for (int n = Math.Max(0, (int)(kick * Rate)), k = 0; n < level.Length && k < Rate * .5f; n++, k++)
                level[n] = Math.Min(level[n], 1 - (1 - min) * MathF.Exp(-k / (Rate * .09f)) * Math.Min(1, k / 240f));
        foreach (var bus in new[] { buses.Dry, buses.Room, buses.Echo })
            for (var i = 0; i < bus.Length; i++) bus[i] *= level[i / 2];
    }

    private void Write(string voice, string what, string[] bars, float start, List<Note> notes)
    {
        if (what == "-") return;
        var softer = 0f;
        if (what.IndexOf('-', 1) is > 0 and var dash) (what, softer) = (what[..dash], float.Parse(what[dash..], CultureInfo.InvariantCulture));
        var strength = MathF.Pow(10, softer / 20);

        var chords = new float[bars.Length][];
        for (var i = 0; i < bars.Length; i++) chords[i] = bars[i] == "." ? chords[i - 1] : piece.Chords[bars[i]];

        if (what == "once") notes.Add(new(start, 0, 0, strength, voice));
        else if (what is "hold" or "root") Hold(voice, what == "root" ? 0..1 : 1..5, chords, start, strength, notes);
        else if (piece.Tunes.TryGetValue(what, out var tune)) Sing(voice, tune, start, strength, notes);
        else if (voice == "kit") Drum(piece.Beats[what], bars.Length, start, strength, notes);
        else Strum(voice, piece.Beats[what], chords, start, strength, notes);
    }

    /// <summary>Adds chords that last for whole bars. A note that was also in the previous chord isn't played again.</summary>
    private void Hold(string voice, Range part, float[][] chords, float start, float strength, List<Note> notes)
    {
        for (var bar = 0; bar < chords.Length; bar++)
            foreach (var pitch in chords[bar][part])
            {
                if (bar > 0 && chords[bar - 1][part].Contains(pitch)) continue;
                var end = bar + 1;
                while (end < chords.Length && chords[end][part].Contains(pitch)) end++;
                notes.Add(new(start + bar * piece.Bar, (end - bar) * piece.Bar, pitch, strength, voice));
            }
    }

    private void Sing(string voice, string tune, float start, float strength, List<Note> notes)
    {
        var beat = 0f;
        foreach (var word in tune.Split(' '))
        {
            if (word == "|") continue;
            var parts = word.Split(':');
            var length = parts.Length > 1 ? Curve.Number(parts[1]) : 1;
            if (parts[0] != "-")
            {
                var inBar = beat % piece.BeatsInBar;
                var accent = inBar == 0 ? 1 : inBar == MathF.Floor(inBar) ? .9f : .78f;
                notes.Add(new(HumaniseTime(start + beat * piece.Beat), length * piece.Beat * .96f, Curve.Number(parts[0]), HumaniseStrength(accent) * strength, voice));
            }
            beat += length;
        }
    }

    private void Strum(string voice, string steps, float[][] chords, float start, float strength, List<Note> notes)
    {
        var first = notes.Count;
        Step(steps, chords.Length, start, (step, bar, at, accent) =>
        {
            var chord = chords[bar];
            var pitches = step switch
            {
                'c' => chord[1..5],
                'b' => [chord[0]],
                'B' => [chord[0] * 2],
                'f' => [chord[0] * 1.4983f],
                >= '1' and <= '4' => [chord[step - '0']],
                _ => [chord[step - '4'] * 2],
            };
            var now = voice == "bass" ? at : HumaniseTime(at);
            // End the track's previous notes where the new ones begin.
            for (var i = notes.Count - 1; i >= first && notes[i].Length == 0; i--) notes[i] = notes[i] with { Length = Math.Max(.05f, now - notes[i].At) };
            foreach (var pitch in pitches) notes.Add(new(now, 0, pitch, accent * strength, voice));
        });
        var end = start + chords.Length * piece.Bar;
        for (var i = notes.Count - 1; i >= first && notes[i].Length == 0; i--) notes[i] = notes[i] with { Length = Math.Max(.05f, end - notes[i].At) };
    }

    private void Drum(string lanes, int bars, float start, float strength, List<Note> notes)
    {
        foreach (var (lane, steps) in lanes.Split('/').Index())
            Step(steps, bars, start, (step, _, at, accent) =>
                notes.Add(new(lane == 0 ? at : HumaniseTime(at), 0, 0, accent * strength * (step == 'o' ? .5f : 1), Kit[lane])));
    }

    private void Step(string steps, int bars, float start, Action<char, int, float, float> play)
    {
        var perBar = piece.BeatsInBar * 4;
        for (var i = 0; i < bars * perBar; i++)
        {
            var step = steps[i % steps.Length];
            if (step == '.') continue;
            var accent = i % perBar == 0 ? 1 : i % 4 == 0 ? .92f : i % 2 == 0 ? .82f : .7f;
            var late = i % 2 == 1 ? (piece.Swing - .5f) / 2 : 0;
            play(step, i / perBar, start + (i / 4f + late) * piece.Beat, HumaniseStrength(accent));
        }
    }

    private float HumaniseTime(float at) => Math.Max(0, at + .004f * (2 * _random.NextSingle() - 1));
    private float HumaniseStrength(float strength) => strength * (1 + .07f * (2 * _random.NextSingle() - 1));
}
