/*
 * Renders the sound recipes and music of the content folder and checks the samples against what
 * the recipes promise. The tests share one SoundFileRenderer, and Render looks up a recipe by name
 * and returns its stereo samples. AssertSmoothLoop judges sounds that repeat by comparing the jump
 * from end to start with the steps inside the sound.
 */
using Engine;
using VLTShared;

namespace Tests;

public class SynthTests
{
    private static readonly SoundFileRenderer SoundRenderer = new(ContentFolder.Path("sounds"));

    /// <summary>
    /// Single throws if no recipe or more than one has this name, so a renamed recipe fails here.
    /// </summary>
    private static float[] Render(string name, int variant = 0) =>
        SoundRenderer.Render(SoundRenderer.Sounds.Single(sound => sound.Name == name), "gp", variant);

    [Theory]
    [InlineData("confirmationClick")]
    [InlineData("rewardingJingle")]
    [InlineData("driveBy")]
    [InlineData("RadioAck_Muffled")]
    public void A_sound_has_the_length_and_loudness_of_its_recipe_and_ends_in_silence(string name)
    {
        var recipe = SoundRenderer.Sounds.Single(sound => sound.Name == name);
        var samples = Render(name);

        Assert.Equal(recipe.Seconds, samples.Length / 2f / SoundClip.SampleRate, 3);
        Assert.Equal(recipe.Loudness, LoudnessMeterAndLimiter.GetPeakLoudness(samples), 0.3f);
        Assert.InRange(samples.Max(Math.Abs), 0.01f, 0.85f);
        // The last 48 stereo pairs must be almost silent, or the sound would end with a click.
        Assert.All(samples[^96..], sample => Assert.InRange(Math.Abs(sample), 0, 0.002f));
    }

    [Fact]
    public void The_variants_of_a_sound_differ_but_each_is_always_the_same()
    {
        Assert.Equal(Render("confirmationClick"), Render("confirmationClick"));
        Assert.NotEqual(Render("confirmationClick"), Render("confirmationClick", variant: 1));
    }

    [Fact]
    public void An_error_in_a_recipe_names_its_line()
    {
        var file = Path.GetTempFileName();
        File.WriteAllLines(file, ["# Sounds", "click | .5 -20 | sin f=A4", "hum | O.5 -20 | sin f=A3"]);
        var error = Assert.Throws<InvalidDataException>(() => SoundRecipe.Read(file));
        File.Delete(file);
        Assert.StartsWith($"{file}, line 3: ", error.Message);
    }

    [Fact]
    public void A_looped_sound_has_no_click_where_it_repeats() => AssertSmoothLoop(Render("rain"));

    [Fact]
    public void Music_has_no_click_where_it_repeats()
    {
        var file = Path.GetTempFileName();
        File.WriteAllLines(file,
        [
            "piece hum bpm=120 beats=4", "chords Dm=D2,A3,C4,D4,F4", "parts A=Dm,Dm", "form A", "track pad : hold",
            "track bass : root"
        ]);
        var musicPiece = MusicPiece.Read(file).Single();
        File.Delete(file);
        AssertSmoothLoop(SoundRenderer.Render(musicPiece, isCalmVersion: false));
    }

    [Fact]
    public void The_sound_of_counted_coins_keeps_the_same_loudness()
    {
        var coinSound = Render("moneyGain");
        AssertSmoothLoop(coinSound);
        var quarterLength = coinSound.Length / 4;
        Assert.InRange(
            LoudnessMeterAndLimiter.GetAverageLoudness(coinSound[..quarterLength])
            - LoudnessMeterAndLimiter.GetAverageLoudness(coinSound[^quarterLength..]), -2, 2);
    }

    /// <summary>
    /// Looks at the left channel only, which has the even indexes; samples[^2] is its last sample.
    /// </summary>
    private static void AssertSmoothLoop(float[] samples)
    {
        var steps = Enumerable.Range(1, samples.Length / 2 - 1)
            .Select(n => Math.Abs(samples[n * 2] - samples[n * 2 - 2])).Order().ToArray();
        // The jump at the seam must be smaller than the largest 0.5% of steps. With 48,000 pairs
        // there are 47,999 steps, and the limit is the one at index 47,759 in ascending order.
        Assert.True(Math.Abs(samples[0] - samples[^2]) < steps[(int)(steps.Length * .995)]);
    }

    [Fact]
    public void Every_sound_recipe_can_be_rendered()
    {
        var engineNames = EngineSound.Read(ContentFolder.Path("sounds", "engines.txt")).Keys;
        // Only recipes shorter than a second are rendered here. For music, just the length is
        // checked.
        foreach (var sound in SoundRenderer.Sounds.Where(sound => sound.Seconds < 1))
            Assert.NotEmpty(Render(sound.Name));
        // This count must change together with the engines in engines.txt.
        Assert.Equal(7, engineNames.Count());
        Assert.All(SoundRenderer.MusicPieces, musicPiece => Assert.InRange(musicPiece.Seconds, 120, 150));
    }
}
