using Engine;

namespace Tests;

public class SoundTests : IDisposable
{
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    private static SoundClip Tone(float seconds, float level = 0.5f)
    {
        var samples = new float[(int)(seconds * SoundClip.Rate) * 2];
        for (var i = 0; i < samples.Length; i++) samples[i] = level * MathF.Sin(i / 2 * 0.05f);
        return new SoundClip("tone", samples);
    }

    private float Loudest(int frames)
    {
        Sound.Record();
        _world.RunFrames(frames);
        var heard = _world.Sound.Recording!;
        return heard.Max(MathF.Abs);
    }

    [Fact]
    public void A_sound_ends_in_time_without_a_device_and_a_loop_goes_on()
    {
        var once = new SoundSource(SoundGroup.Front);
        var loop = new SoundSource(SoundGroup.Bed) { Loop = true };
        once.Play(Tone(0.5f));
        loop.Play(Tone(0.1f));
        _world.RunFrames(14);
        Assert.True(once.IsPlaying);
        _world.RunFrames(3);
        Assert.False(once.IsPlaying);
        Assert.True(loop.IsPlaying);
        loop.Stop();
        Assert.False(loop.IsPlaying);
    }

    [Fact]
    public void What_is_switched_off_dies_away_and_runs_on_in_silence()
    {
        var music = new SoundSource(SoundGroup.Music) { Loop = true };
        music.Play(Tone(1));
        _world.RunFrames(2);
        music.Mute = true;
        Assert.InRange(Loudest(1), .4f, .5f);
        Assert.InRange(Loudest(1), .2f, .45f);
        _world.RunFrames(5);
        Assert.InRange(Loudest(1), 0, .001f);
        Assert.True(music.IsPlaying);
        music.Mute = false;
        Assert.InRange(Loudest(10), .45f, .55f);
    }

    [Fact]
    public void A_game_that_is_closed_dies_away_before_its_sound_goes()
    {
        new SoundSource(SoundGroup.Music) { Loop = true }.Play(Tone(1));
        _world.RunFrames(2);
        _world.Sound.Mixer.IsEnding = true;
        Assert.InRange(Loudest(1), .4f, .5f);
        Assert.False(_world.Sound.Mixer.Silence.IsSet);
        Assert.InRange(Loudest(1), .2f, .42f);
        _world.RunFrames(4);
        Assert.True(_world.Sound.Mixer.Silence.IsSet);
    }

    [Fact]
    public void Wished_twice_at_once_a_sound_comes_once_whatever_the_take()
    {
        var click = new SoundSource(SoundGroup.Front);
        click.Play(Tone(1, 0.2f));
        _world.Frame();
        click.Play(Tone(1, 0.4f));
        Assert.InRange(Loudest(10), 0.19f, 0.21f);
    }

    [Fact]
    public void What_starts_right_after_a_stop_goes_on_only_when_it_is_the_same_take()
    {
        // This sound is silent after its first tenth of a second.
        var samples = new float[SoundClip.Rate * 2];
        Tone(0.1f).Copy().CopyTo(samples, 0);
        var piece = new SoundClip("piece", samples);
        var music = new SoundSource(SoundGroup.Music) { Loop = true, ContinuesWithin = 0.1f };
        music.Play(piece);
        _world.RunFrames(10);
        music.Stop();
        music.Play(piece);
        Assert.InRange(Loudest(10), 0, 0.001f);
        music.Stop();
        music.Play(new SoundClip("next", samples));
        Assert.InRange(Loudest(10), 0.4f, 0.55f);
    }

    [Fact]
    public void Many_loud_voices_stay_under_the_limit()
    {
        for (var i = 0; i < 60; i++) new SoundSource(SoundGroup.Front).Play(Tone(1, 0.9f));
        Assert.InRange(Loudest(10), 0.5f, 0.86f);
    }

    [Fact]
    public void A_wave_file_comes_back_as_it_was_written()
    {
        var clip = SoundClip.FromWav("tone", SoundClip.ToWav(Tone(0.2f).Copy()));
        Assert.Equal(0.2f, clip.Seconds, 0.001f);
        Assert.Equal(Tone(0.2f).Copy()[401], clip.Copy()[401], 0.001f);
        Assert.Throws<InvalidDataException>(() => SoundClip.FromWav("broken", "RIFF????WAVE"u8));
    }
}
