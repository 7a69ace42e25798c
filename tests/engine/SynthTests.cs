using Engine;
using VLTShared;

namespace Tests;

public class SynthTests
{
    private static readonly SoundStudio Studio = new(ContentFolder.Path("sounds"));

    private static float[] Render(string name, int take = 0) => Studio.Render(Studio.Sounds.Single(sound => sound.Name == name), "gp", take);

    [Theory]
    [InlineData("confirmationClick")]
    [InlineData("rewardingJingle")]
    [InlineData("driveBy")]
    [InlineData("RadioAck_Muffled")]
    public void A_single_sound_has_its_level_and_ends_in_silence(string name)
    {
        var recipe = Studio.Sounds.Single(sound => sound.Name == name);
        var samples = Render(name);

        Assert.Equal(recipe.Seconds, samples.Length / 2f / SoundClip.Rate, 3);
        Assert.Equal(recipe.Loudness, Loudness.OfMoment(samples), 0.3f);
        Assert.InRange(samples.Max(Math.Abs), 0.01f, 0.85f);
        Assert.All(samples[^96..], sample => Assert.InRange(Math.Abs(sample), 0, 0.002f));
    }

    [Fact]
    public void Takes_differ_and_each_is_the_same_every_time()
    {
        Assert.Equal(Render("confirmationClick"), Render("confirmationClick"));
        Assert.NotEqual(Render("confirmationClick"), Render("confirmationClick", take: 1));
    }

    [Fact]
    public void A_loop_has_no_step_where_it_closes() => HasNoStepWhereItCloses(Render("rain"));

    [Fact]
    public void Music_has_no_step_where_it_closes()
    {
        var file = Path.GetTempFileName();
        File.WriteAllLines(file, ["piece hum bpm=120 beats=4", "chords Dm=D2,A3,C4,D4,F4", "parts A=Dm,Dm", "form A", "track pad : hold", "track bass : root"]);
        var piece = Piece.Read(file).Single();
        File.Delete(file);
        HasNoStepWhereItCloses(Studio.Render(piece, quiet: false));
    }

    [Fact]
    public void Coins_that_are_counted_ring_as_loud_from_the_first_on()
    {
        var coins = Render("moneyGain");
        HasNoStepWhereItCloses(coins);
        var quarter = coins.Length / 4;
        Assert.InRange(Loudness.OfWhole(coins[..quarter]) - Loudness.OfWhole(coins[^quarter..]), -2, 2);
    }

    private static void HasNoStepWhereItCloses(float[] samples)
    {
        var steps = Enumerable.Range(1, samples.Length / 2 - 1).Select(n => Math.Abs(samples[n * 2] - samples[n * 2 - 2])).Order().ToArray();
        Assert.True(Math.Abs(samples[0] - samples[^2]) < steps[(int)(steps.Length * .995)]);
    }

    [Fact]
    public void Every_recipe_names_what_there_is()
    {
        var gp = EngineSound.Read(ContentFolder.Path("sounds", "engines.txt")).Keys;
        foreach (var sound in Studio.Sounds.Where(sound => sound.Seconds < 1)) Assert.NotEmpty(Render(sound.Name));
        Assert.Equal(7, gp.Count());
        Assert.All(Studio.Pieces, piece => Assert.InRange(piece.Seconds, 120, 150));
    }
}
