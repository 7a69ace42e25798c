/*
 * Checks the client's sound classes against a temporary folder of silent recordings, so no real
 * audio files are needed. The constructor writes the files before it creates the library over that
 * folder, and Dispose deletes them after the base class has been disposed. Tests advance playback
 * by running frames or by updating the engine sounds themselves, then read isPlaying, the log or
 * Sound.Engines.
 */
using Engine;

namespace Tests;

public class AudioTests : GameTestContext
{
    private readonly string _soundFolder = Directory.CreateTempSubdirectory("undercut-sounds").FullName;
    private readonly SoundLibrary _soundLibrary;

    public AudioTests()
    {
        // The looping test needs this clip to last longer than 0.5 s and to end within 1.5 s.
        var second = CompressedSound.Compress(new float[SoundClip.SampleRate * 2]);
        foreach (var name in new[]
            {
                "confirmationClick-1", "confirmationClick-2", "confirmationClick-3", "confirmationClick-4",
                "last-light", "rain"
            })
            File.WriteAllBytes(Path.Combine(_soundFolder, name + ".sound"), second);
        _soundLibrary = new SoundLibrary { Folder = _soundFolder };
    }

    public override void Dispose()
    {
        base.Dispose();
        Directory.Delete(_soundFolder, recursive: true);
    }

    private void Run(float seconds)
    {
        // Counts 30 frames per second, so Run(0.5f) runs 15 frames.
        for (var frame = 0; frame < seconds * 30; frame++) World.RunFrame();
    }

    [Fact]
    public void Each_recording_of_a_sound_plays_once_before_any_is_repeated()
    {
        var clickSound = new AudioBehaviour(_soundLibrary, "confirmationClick");
        // Sorting accepts any order within a round of four, but a repeat inside a round fails, as
        // in 0, 2, 2, 3.
        for (var repetition = 0; repetition < 3; repetition++)
            Assert.Equal([0, 1, 2, 3], Enumerable.Range(0, 4).Select(_ => clickSound.GetClipID()).Order());
    }

    [Fact]
    public void A_normal_sound_ends_but_a_looped_one_keeps_playing()
    {
        var clickSound = new AudioBehaviour(_soundLibrary, "confirmationClick");
        var rainSound = new AudioBehaviour(_soundLibrary, "rain");
        clickSound.Play();
        rainSound.Play();
        Run(0.5f);
        Assert.True(clickSound.isPlaying && rainSound.isPlaying);
        Run(1);
        Assert.False(clickSound.isPlaying);
        Assert.True(rainSound.isPlaying);
        // No frame runs between the fade and the check, so even a fade of 0 seconds leaves the
        // sound playing until Stop.
        rainSound.FadeOut(0);
        Assert.True(rainSound.isPlaying);
        rainSound.Stop();
        Assert.False(rainSound.isPlaying);
    }

    [Fact]
    public void A_sound_without_a_file_is_silent_and_logs_no_warning()
    {
        var fanfare = new AudioBehaviour(_soundLibrary, "fanfare");
        fanfare.Play();
        Assert.False(fanfare.isPlaying);
        Assert.DoesNotContain(LogLines, line => line.Level >= LogLevel.Warning);
    }

    [Fact]
    public void Animation_sounds_with_an_unknown_index_are_ignored()
    {
        // Valid indices are 0 to 38, so these two calls probe just outside both ends.
        AudioManager.instance.PlayAnimationQue(-1);
        AudioManager.instance.PlayAnimationQue(39);
        Assert.Equal(39, AudioManager.instance.AnimationSounds.Length);
        Assert.Same(AudioManager.instance.confirmationClick, AudioManager.instance.AnimationSounds[30]);
    }

    [Fact]
    public void The_followed_car_is_loudest_and_engine_sounds_fade_out_gradually()
    {
        var engines = new RaceEngineSounds(_soundLibrary);
        AudibleCar[] cars =
            [.. Enumerable.Range(0, 20).Select(i => new AudibleCar(i, new(0, 0, i * 40), new(0, 0, 70), false))];

        void UpdateEngines(int followedCar, int frameCount)
        {
            for (var i = 0; i < frameCount; i++)
                engines.Update(cars, followedCar, System.Numerics.Vector3.UnitX, 1 / 30f);
        }

        UpdateEngines(followedCar: 10, 30);
        Assert.Equal([8, 9, 10, 11, 12], Sound.Engines.Select(engine => engine.Seed).Order());
        Assert.Equal(10, Sound.Engines.MaxBy(engine => engine.Left)!.Seed);

        // The camera jumps from car 10 to car 0. The engine sounds
        // near car 10 fade out, while those near car 0 fade in.
        UpdateEngines(followedCar: 0, 1);
        // After one frame, five old engines still fade out beside five new ones, which makes 10.
        Assert.Equal(10, Sound.Engines.Length);
        UpdateEngines(followedCar: 0, 30);
        Assert.Equal([0, 1, 2, 3, 4], Sound.Engines.Select(engine => engine.Seed).Order());
        // Twenty steps of 1/30 s give the fade about 0.67 s to finish.
        for (var i = 0; i < 20; i++) engines.Stop(1 / 30f);
        Assert.Empty(Sound.Engines);
    }
}
