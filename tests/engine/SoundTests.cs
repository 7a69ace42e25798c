using Engine;

namespace Tests;

public class SoundTests : IDisposable
{
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    private static SoundClip CreateTone(float seconds, float level = 0.5f)
    {
        var samples = new float[(int)(seconds * SoundClip.SampleRate) * 2];
        for (var i = 0; i < samples.Length; i++) samples[i] = level * MathF.Sin(i / 2 * 0.05f);
        return new SoundClip("tone", samples);
    }

    private float MeasurePeak(int frameCount)
    {
        Sound.StartRecording();
        _world.RunFrames(frameCount);
        var recording = _world.Sound.CapturedOutputSamples!;
        return recording.Max(MathF.Abs);
    }

    [Fact]
    public void Without_an_audio_device_a_sound_still_ends_in_time_and_a_loop_continues()
    {
        var nonLoopingSound = new SoundSource(SoundGroup.Front);
        var loop = new SoundSource(SoundGroup.AmbienceAndEngines) { Loop = true };
        nonLoopingSound.Play(CreateTone(0.5f));
        loop.Play(CreateTone(0.1f));
        _world.RunFrames(14);
        Assert.True(nonLoopingSound.IsPlaying);
        _world.RunFrames(3);
        Assert.False(nonLoopingSound.IsPlaying);
        Assert.True(loop.IsPlaying);
        loop.Stop();
        Assert.False(loop.IsPlaying);
    }

    [Fact]
    public void Music_that_is_switched_off_fades_out_and_continues_silently()
    {
        var music = new SoundSource(SoundGroup.Music) { Loop = true };
        music.Play(CreateTone(1));
        _world.RunFrames(2);
        music.Mute = true;
        Assert.InRange(MeasurePeak(1), .4f, .5f);
        Assert.InRange(MeasurePeak(1), .2f, .45f);
        _world.RunFrames(5);
        Assert.InRange(MeasurePeak(1), 0, .001f);
        Assert.True(music.IsPlaying);
        music.Mute = false;
        Assert.InRange(MeasurePeak(10), .45f, .55f);
    }

    [Fact]
    public void When_the_game_is_closed_its_sound_fades_out_first()
    {
        new SoundSource(SoundGroup.Music) { Loop = true }.Play(CreateTone(1));
        _world.RunFrames(2);
        _world.Sound.Mixer.IsEnding = true;
        Assert.InRange(MeasurePeak(1), .4f, .5f);
        Assert.False(_world.Sound.Mixer.HasFadedOut.IsSet);
        Assert.InRange(MeasurePeak(1), .2f, .42f);
        _world.RunFrames(4);
        Assert.True(_world.Sound.Mixer.HasFadedOut.IsSet);
    }

    [Fact]
    public void A_sound_that_is_started_twice_at_once_is_heard_only_once()
    {
        var clickSound = new SoundSource(SoundGroup.Front);
        clickSound.Play(CreateTone(1, 0.2f));
        _world.RunFrame();
        clickSound.Play(CreateTone(1, 0.4f));
        Assert.InRange(MeasurePeak(10), 0.19f, 0.21f);
    }

    [Fact]
    public void Music_that_is_stopped_and_started_again_continues_where_it_was_but_other_music_starts_at_its_beginning()
    {
        // This sound is silent after its first tenth of a second.
        var samples = new float[SoundClip.SampleRate * 2];
        CreateTone(0.1f).Copy().CopyTo(samples, 0);
        var musicPiece = new SoundClip("piece", samples);
        var music = new SoundSource(SoundGroup.Music) { Loop = true, MaxResumablePauseSeconds = 0.1f };
        music.Play(musicPiece);
        _world.RunFrames(10);
        music.Stop();
        music.Play(musicPiece);
        Assert.InRange(MeasurePeak(10), 0, 0.001f);
        music.Stop();
        music.Play(new SoundClip("next", samples));
        Assert.InRange(MeasurePeak(10), 0.4f, 0.55f);
    }

    [Fact]
    public void Many_loud_sounds_together_stay_below_the_volume_limit()
    {
        for (var i = 0; i < 60; i++) new SoundSource(SoundGroup.Front).Play(CreateTone(1, 0.9f));
        Assert.InRange(MeasurePeak(10), 0.5f, 0.86f);
    }

    [Fact]
    public void A_wave_file_is_read_as_it_was_written()
    {
        var clip = SoundClip.FromWav("tone", SoundClip.ToWav(CreateTone(0.2f).Copy()));
        Assert.Equal(0.2f, clip.Seconds, 0.001f);
        Assert.Equal(CreateTone(0.2f).Copy()[401], clip.Copy()[401], 0.001f);
        Assert.Throws<InvalidDataException>(() => SoundClip.FromWav("broken", "RIFF????WAVE"u8));
    }
}
