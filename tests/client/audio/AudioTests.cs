using Engine;

namespace Tests;

public class AudioTests : TestRun
{
    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-sounds").FullName;
    private readonly SoundLibrary _library;

    public AudioTests()
    {
        var second = SoundClip.ToWav(new float[SoundClip.Rate * 2]);
        foreach (var name in new[] { "confirmationClick-1", "confirmationClick-2", "confirmationClick-3", "confirmationClick-4", "last-light", "rain" })
            File.WriteAllBytes(Path.Combine(_folder, name + ".wav"), second);
        _library = new SoundLibrary { Folder = _folder };
    }

    public override void Dispose()
    {
        base.Dispose();
        Directory.Delete(_folder, recursive: true);
    }

    private void Run(float seconds)
    {
        for (var frame = 0; frame < seconds * 30; frame++) World.Frame();
    }

    [Fact]
    public void Every_take_comes_once_before_any_comes_again()
    {
        var click = new AudioBehaviour(_library, "confirmationClick");
        for (var cycle = 0; cycle < 3; cycle++)
            Assert.Equal([0, 1, 2, 3], Enumerable.Range(0, 4).Select(_ => click.GetClipID()).Order());
    }

    [Fact]
    public void A_sound_ends_in_time_and_a_loop_does_not()
    {
        var click = new AudioBehaviour(_library, "confirmationClick");
        var rain = new AudioBehaviour(_library, "rain");
        click.Play();
        rain.Play();
        Run(0.5f);
        Assert.True(click.isPlaying && rain.isPlaying);
        Run(1);
        Assert.False(click.isPlaying);
        Assert.True(rain.isPlaying);
        rain.FadeOut(0);
        Assert.True(rain.isPlaying);
        rain.Stop();
        Assert.False(rain.isPlaying);
    }

    [Fact]
    public void A_sound_that_is_not_rendered_yet_is_silent()
    {
        var fanfare = new AudioBehaviour(_library, "fanfare");
        fanfare.Play();
        Assert.False(fanfare.isPlaying);
        Assert.DoesNotContain(Lines, line => line.Level >= LogLevel.Warning);
    }

    [Fact]
    public void Cues_outside_the_list_do_nothing()
    {
        AudioManager.instance.PlayAnimationQue(-1);
        AudioManager.instance.PlayAnimationQue(39);
        Assert.Equal(39, AudioManager.instance.AnimationSounds.Length);
        Assert.Same(AudioManager.instance.confirmationClick, AudioManager.instance.AnimationSounds[30]);
    }

    [Fact]
    public void The_followed_car_is_loudest_and_none_falls_silent_at_once()
    {
        var engines = new RaceEngines(_library);
        HeardCar[] cars = [.. Enumerable.Range(0, 20).Select(i => new HeardCar(i, new(0, 0, i * 40), new(0, 0, 70), false))];
        void Drive(int followed, int frames)
        {
            for (var i = 0; i < frames; i++) engines.Update(cars, followed, System.Numerics.Vector3.UnitX, 1 / 30f);
        }
        Drive(followed: 10, 30);
        Assert.Equal([8, 9, 10, 11, 12], Sound.Engines.Select(engine => engine.Seed).Order());
        Assert.Equal(10, Sound.Engines.MaxBy(engine => engine.Left)!.Seed);

        // The camera jumps to another car. The engine sounds near the old one fade out, while those near the new one fade in.
        Drive(followed: 0, 1);
        Assert.Equal(10, Sound.Engines.Length);
        Drive(followed: 0, 30);
        Assert.Equal([0, 1, 2, 3, 4], Sound.Engines.Select(engine => engine.Seed).Order());
        for (var i = 0; i < 20; i++) engines.Stop(1 / 30f);
        Assert.Empty(Sound.Engines);
    }
}
