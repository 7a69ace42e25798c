namespace Engine;

public enum SoundGroup
{
    Music,

    /// <summary>Ambiences and engines: what lies under everything.</summary>
    Bed,

    /// <summary>Single sounds.</summary>
    Front,
}

/// <summary>A source of sound. Playing it again starts it anew and fades the old voice out; calls within a tenth of a second count as one.</summary>
public sealed class SoundSource
{
    private readonly Mixer.Voice?[] _voices;
    private int _next;
    private double _played = double.NegativeInfinity, _stopped = double.NegativeInfinity;
    private float _volume = 1, _pitch = 1, _pan;
    private bool _mute;

    /// <param name="voices">How many of its sounds may overlap.</param>
    public SoundSource(SoundGroup group, int voices = 1)
    {
        Group = group;
        _voices = new Mixer.Voice?[voices];
    }

    public SoundGroup Group { get; }
    public bool Loop { get; init; }

    /// <summary>Music and bed become quieter while it plays.</summary>
    public bool Ducks { get; init; }

    /// <summary>The same take, played again within this many seconds of its stop, goes on where it was.</summary>
    public float ContinuesWithin { get; init; }

    public float Volume { get => _volume; set { _volume = value; Update(); } }
    public float Pitch { get => _pitch; set { _pitch = value; Update(); } }

    /// <summary>−1 left, 1 right.</summary>
    public float Pan { get => _pan; set { _pan = value; Update(); } }

    /// <summary>Whether it plays on in silence. The volume falls within a fifth of a second: cut off at once, it would sound like a fault.</summary>
    public bool Mute
    {
        get => _mute;
        set
        {
            if (_mute == value) return;
            _mute = value;
            foreach (var voice in _voices)
                if (voice != null) voice.Fastest = 5f / SoundClip.Rate;
            Update();
        }
    }

    public bool IsPlaying
    {
        get
        {
            foreach (var voice in _voices)
                if (voice is { Ended: false, Stopping: false }) return true;
            return false;
        }
    }

    /// <param name="take">One of the variants of its sound.</param>
    public void Play(SoundClip take)
    {
        var now = Clock.RealTime;
        if (now - _played < 0.1 && IsPlaying) return;
        _played = now;

        var before = _voices[_next];
        var from = 0.0;
        if (before?.Clip == take && now - _stopped < ContinuesWithin) from = before.Position;
        before?.FadeOut(0.03f);

        var voice = new Mixer.Voice(take, Group, Loop, Ducks) { Position = from };
        Set(voice);
        _voices[_next] = voice;
        _next = (_next + 1) % _voices.Length;
        World.Current.Sound.Mixer.Start(voice);
    }

    /// <summary>Fades it out.</summary>
    public void Stop()
    {
        _stopped = Clock.RealTime;
        foreach (var voice in _voices) voice?.FadeOut(0.3f);
    }

    private void Update()
    {
        // One that fades out stays as it was: it belongs to the take before.
        foreach (var voice in _voices)
            if (voice is { Ended: false, Stopping: false }) Set(voice);
    }

    private void Set(Mixer.Voice voice)
    {
        var volume = _mute ? 0 : _volume;

        // Constant power, with the middle at full level.
        var angle = (Math.Clamp(_pan, -1, 1) + 1) * MathF.PI / 4;
        voice.Left = volume * Math.Min(1, MathF.Cos(angle) * MathF.Sqrt(2));
        voice.Right = volume * Math.Min(1, MathF.Sin(angle) * MathF.Sqrt(2));
        voice.Step = Math.Clamp(_pitch, 0.05f, 8);
    }
}

/// <summary>The two channels that a player can switch off, music and effects, and what applies to all sounds.</summary>
public static class Sound
{
    private static Mixer Mixer => World.Current.Sound.Mixer;

    public static bool MusicMuted { get => Mixer.MusicMuted; set => Mixer.MusicMuted = value; }

    /// <summary>Everything but music.</summary>
    public static bool EffectsMuted { get => Mixer.EffectsMuted; set => Mixer.EffectsMuted = value; }

    public static float MusicVolume { get => Mixer.MusicVolume; set => Mixer.MusicVolume = value; }
    public static float EffectsVolume { get => Mixer.EffectsVolume; set => Mixer.EffectsVolume = value; }

    /// <summary>0 is near, 1 far: the bed grows duller.</summary>
    public static float Distance { get => Mixer.Distance; set => Mixer.Distance = Math.Clamp(value, 0, 1); }

    /// <summary>Engines that run now, in the bed.</summary>
    public static RunningEngine[] Engines { get => Mixer.Engines; set => Mixer.Engines = value; }

    /// <summary>Keeps what would be heard from now on, for films and tests without a device.</summary>
    public static void Record() => World.Current.Sound.Recording = [];

    /// <summary>Writes what was kept since <see cref="Record"/> as a WAV file.</summary>
    /// <returns>Which share of a core it took to mix that in real time.</returns>
    public static double SaveRecording(string path)
    {
        var sound = World.Current.Sound;
        var load = sound.MixingTime * SoundClip.Rate * 2 / Math.Max(1, sound.Recording?.Count ?? 0);
        File.WriteAllBytes(path, SoundClip.ToWav(System.Runtime.InteropServices.CollectionsMarshal.AsSpan(sound.Recording ?? [])));
        (sound.Recording, sound.MixingTime) = (null, 0);
        return load;
    }
}
