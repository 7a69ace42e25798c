namespace Engine;

public enum SoundGroup
{
    Music,

    /// <summary>Background sounds: ambience and engines.</summary>
    AmbienceAndEngines,

    /// <summary>Single sounds in the foreground, such as clicks and signals.</summary>
    Front,
}

/// <summary>
/// Plays sounds, up to a fixed number at the same time: beyond that, the oldest one
/// is faded out. Calls of <see cref="Play"/> within a tenth of a second count as one.
/// </summary>
public sealed class SoundSource
{
    private readonly Mixer.PlayingSound?[] _playingSounds;
    private int _nextSoundIndex;
    private double _lastPlayTime = double.NegativeInfinity, _lastStopTime = double.NegativeInfinity;
    private float _volume = 1;
    private bool _isMuted;

    /// <param name="maxOverlappingSounds">How many sounds of this source may overlap.</param>
    public SoundSource(SoundGroup group, int maxOverlappingSounds = 1)
    {
        Group = group;
        _playingSounds = new Mixer.PlayingSound?[maxOverlappingSounds];
    }

    public SoundGroup Group { get; }
    public bool Loop { get; init; }

    /// <summary>Whether music and background sounds become quieter while this source plays.</summary>
    public bool ShouldDuckOthers { get; init; }

    /// <summary>
    /// The longest pause after <see cref="Stop"/>, in seconds, after which the same recording
    /// continues where it was stopped. After a longer pause, it starts from the beginning.
    /// </summary>
    public float MaxResumablePauseSeconds { get; init; }

    public float Volume
    {
        get => _volume;
        set
        {
            _volume = value;
            Update();
        }
    }

    /// <summary>
    /// Whether the source is muted. Its sounds go on silently. Muting fades them out
    /// within a fifth of a second, because a sudden cut would sound like a fault.
    /// </summary>
    public bool Mute
    {
        get => _isMuted;
        set
        {
            if (_isMuted == value) return;
            _isMuted = value;
            foreach (var sound in _playingSounds)
                if (sound != null)
                    sound.MaxVolumeChangePerSample = 5f / SoundClip.SampleRate;
            Update();
        }
    }

    public bool IsPlaying
    {
        get
        {
            foreach (var sound in _playingSounds)
                if (sound is { HasEnded: false, IsStopping: false })
                    return true;
            return false;
        }
    }

    /// <param name="clip">The recording to play: one of several variants of a sound.</param>
    public void Play(SoundClip clip)
    {
        var now = Clock.RealTime;
        if (now - _lastPlayTime < 0.1 && IsPlaying) return;
        _lastPlayTime = now;

        var previousSound = _playingSounds[_nextSoundIndex];
        var from = 0;
        if (previousSound?.Clip == clip && now - _lastStopTime < MaxResumablePauseSeconds)
            from = previousSound.Position;
        previousSound?.FadeOut(0.03f);

        var sound = new Mixer.PlayingSound(clip, Group, Loop, ShouldDuckOthers) { Position = from };
        Set(sound);
        _playingSounds[_nextSoundIndex] = sound;
        _nextSoundIndex = (_nextSoundIndex + 1) % _playingSounds.Length;
        World.Current.Sound.Mixer.Start(sound);
    }

    /// <summary>Fades out what this source is playing.</summary>
    public void Stop()
    {
        _lastStopTime = Clock.RealTime;
        foreach (var sound in _playingSounds) sound?.FadeOut(0.3f);
    }

    private void Update()
    {
        // Don't change voices that are fading out, because they belong to the previous sound.
        foreach (var sound in _playingSounds)
            if (sound is { HasEnded: false, IsStopping: false })
                Set(sound);
    }

    private void Set(Mixer.PlayingSound sound) => sound.Volume = _isMuted ? 0 : _volume;
}

/// <summary>Global sound settings.</summary>
public static class Sound
{
    private static Mixer Mixer => World.Current.Sound.Mixer;

    public static float MusicVolume { get => Mixer.MusicVolume; set => Mixer.MusicVolume = value; }

    /// <summary>
    /// How far away the camera is from the track, from 0 (near)
    /// to 1 (far). Background sounds are muffled with distance.
    /// </summary>
    public static float Distance { get => Mixer.Distance; set => Mixer.Distance = Math.Clamp(value, 0, 1); }

    /// <summary>The car engines that can be heard now. They belong to the background sounds.</summary>
    public static RunningEngine[] Engines { get => Mixer.Engines; set => Mixer.Engines = value; }

    /// <summary>Starts recording all sound in memory, for tests on machines without a sound device.</summary>
    public static void StartRecording() => World.Current.Sound.CapturedOutputSamples = [];

    /// <summary>Saves everything recorded since <see cref="StartRecording"/> as a WAV file.</summary>
    /// <returns>
    /// The share of one processor core that mixing took: 1 if it took as long as the recording itself.
    /// </returns>
    public static double SaveRecordingAndGetCpuLoad(string path)
    {
        var soundOutput = World.Current.Sound;
        var load = soundOutput.SecondsSpentMixing * SoundClip.SampleRate * 2
            / Math.Max(1, soundOutput.CapturedOutputSamples?.Count ?? 0);
        File.WriteAllBytes(path,
            SoundClip.ToWav(
                System.Runtime.InteropServices.CollectionsMarshal.AsSpan(soundOutput.CapturedOutputSamples ?? [])));
        soundOutput.CapturedOutputSamples = null;
        soundOutput.SecondsSpentMixing = 0;
        return load;
    }
}
