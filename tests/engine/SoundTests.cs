/*
 * Checks playback, mixing and the sound formats with synthetic tones. The helpers build on one
 * another: CreateToneSamples computes samples, CreateClip sends them through the compressed file
 * format, and CreateTone joins the two. The playback tests give such clips to SoundSource objects,
 * advance the World by frames and often judge the mixed output by its peak. The expected peaks
 * follow from the tone's level, which is 0.5 unless a test passes another.
 */
using Engine;

namespace Tests;

public class SoundTests : IDisposable
{
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// Left and right samples alternate. The integer division i / 2 gives both samples of a pair
    /// the same value, and the cosine starts at 1, so the tone has its full level from the first
    /// sample.
    /// </summary>
    private static float[] CreateToneSamples(float seconds, float level = 0.5f)
    {
        var samples = new float[(int)(seconds * SoundClip.SampleRate) * 2];
        for (var i = 0; i < samples.Length; i++) samples[i] = level * MathF.Cos(i / 2 * 0.05f);
        return samples;
    }

    /// <summary>
    /// The samples pass through compression and a temporary file, so a clip carries the small loss
    /// of that format. The file is gone before the clip is played.
    /// </summary>
    private static SoundClip CreateClip(float[] samples)
    {
        var file = Path.GetTempFileName();
        File.WriteAllBytes(file, CompressedSound.Compress(samples));
        var clip = SoundClip.Open(file);
        File.Delete(file);
        return clip;
    }

    private static SoundClip CreateTone(float seconds, float level = 0.5f) =>
        CreateClip(CreateToneSamples(seconds, level));

    /// <summary>
    /// The recording starts anew on each call, so the peak covers only these frames and successive
    /// calls can follow a fade.
    /// </summary>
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
        // The tone must end between the 14th and the 17th frame. That fits 30 frames a second,
        // where 0.5 seconds are 15 frames.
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
        // The fade starts from full level within this frame, so the peak is still near 0.5.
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
        // The flag must not be set while the fade is still audible, but must be set after six
        // frames in all (1 + 1 + 4).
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
        // The second start is ignored. A replacement would give a peak of 0.4, and both together
        // up to 0.6.
        Assert.InRange(MeasurePeak(10), 0.19f, 0.21f);
    }

    [Fact]
    public void Music_that_is_stopped_and_started_again_continues_where_it_was_but_other_music_starts_at_its_beginning()
    {
        // This sound is silent after its first tenth of a second.
        var samples = new float[SoundClip.SampleRate * 2];
        CreateToneSamples(0.1f).CopyTo(samples, 0);
        var musicPiece = CreateClip(samples);
        var music = new SoundSource(SoundGroup.Music) { Loop = true, MaxResumablePauseSeconds = 0.1f };
        music.Play(musicPiece);
        _world.RunFrames(10);
        music.Stop();
        music.Play(musicPiece);
        // About 20 of the 30 frames of this one-second loop have passed by the end, so resumed
        // music is still in its silent part and has not yet wrapped around to the tone.
        Assert.InRange(MeasurePeak(10), 0, 0.001f);
        music.Stop();
        // The samples are equal but the clip is a new one, so it counts as other music and starts
        // with its audible part.
        music.Play(CreateClip(samples));
        Assert.InRange(MeasurePeak(10), 0.4f, 0.55f);
    }

    [Fact]
    public void Many_loud_sounds_together_stay_below_the_volume_limit()
    {
        var tone = CreateTone(1, 0.9f);
        // Unlimited, the 60 tones would add up to 60 × 0.9 = 54. The lower bound makes sure that
        // the limiter doesn't simply silence them.
        for (var i = 0; i < 60; i++) new SoundSource(SoundGroup.Front).Play(tone);
        Assert.InRange(MeasurePeak(10), 0.5f, 0.86f);
    }

    [Fact]
    public void The_noise_of_compression_is_far_below_the_sound_whether_loud_or_quiet_hissing_or_silent()
    {
        var random = new Random(1);
        float[] loudHiss = [.. Enumerable.Range(0, 9_600).Select(_ => random.NextSingle() * 2 - 1)];
        var quietHiss = Array.ConvertAll(loudHiss, sample => sample / 100);
        // The last part is shorter than the tenth of a second that is compressed at once.
        float[] samples = [.. loudHiss, .. quietHiss, .. new float[9_600], .. CreateToneSamples(0.01f)];
        var copy = CreateClip(samples).Copy();
        Assert.Equal(samples.Length, copy.Length);
        foreach (var tenth in samples.Zip(copy).Chunk(9_600))
        {
            var loudest = tenth.Max(pair => Math.Abs(pair.First));
            // The tolerance follows the loudest sample of each tenth: about 0.0005 for the loud
            // hiss, a hundredth of that for the quiet one, and 0 for silence, which must come back
            // exactly.
            Assert.All(tenth, pair => Assert.Equal(pair.First, pair.Second, loudest / 2000));
        }
    }

    [Fact]
    public void Mixing_allocates_no_memory()
    {
        var loop = new SoundSource(SoundGroup.Music) { Loop = true };
        loop.Play(CreateTone(0.25f));
        var output = new float[SoundClip.SampleRate * 2];
        // This first call takes the one-time allocations out of the measurement. One call mixes a
        // whole second, so the loop of 0.25 seconds also wraps around within it.
        _world.Sound.Mixer.Mix(output, SoundClip.SampleRate);
        // The .NET runtime may count some memory of its own now and
        // then, so it is enough if one of five runs allocates none.
        Assert.Contains(0, Enumerable.Range(0, 5).Select(_ => MeasureAllocatedBytes()));

        long MeasureAllocatedBytes()
        {
            var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
            _world.Sound.Mixer.Mix(output, SoundClip.SampleRate);
            return GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore;
        }
    }

    [Fact]
    public void A_sound_file_that_is_incomplete_or_in_another_format_is_refused()
    {
        var file = Path.GetTempFileName();
        var incompleteSound = CompressedSound.Compress(new float[20_000])[..^8];
        foreach (var content in new[] { [], incompleteSound, SoundClip.ToWav(new float[100]) })
        {
            File.WriteAllBytes(file, content);
            Assert.Throws<InvalidDataException>(() => SoundClip.Open(file));
        }
        File.Delete(file);
    }

    [Fact]
    public void A_wave_file_is_read_as_it_was_written()
    {
        var samples = CreateToneSamples(0.2f);
        var copy = SoundClip.FromWav("tone", SoundClip.ToWav(samples));
        Assert.Equal(samples.Length, copy.Length);
        // Sample 401 is the right channel of pair 200, where the tone is 0.5 × cos(10), about
        // -0.42. A value so far from zero would reveal lost samples.
        Assert.Equal(samples[401], copy[401], 0.001f);
        Assert.Throws<InvalidDataException>(() => SoundClip.FromWav("broken", "RIFF????WAVE"u8));
    }
}
