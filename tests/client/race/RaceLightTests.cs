using VLTShared;
using ECircuit = VLTShared.Circuit.ECircuit;

namespace Tests;

public class RaceLightTests
{
    /// <summary>
    /// In rain, the sun casts no shadows. Even faint ones would take as
    /// long to draw as those at noon, and rain is slow enough by itself.
    /// </summary>
    [Theory]
    [InlineData(ECircuit.Munich)]
    [InlineData(ECircuit.Rome)]
    [InlineData(ECircuit.Doha)]
    public void Rain_takes_the_suns_shadows_away_by_day_at_dusk_and_at_night(ECircuit circuit)
    {
        var venue = CircuitBuilder.Venue(circuit);
        Assert.True(CircuitModel.LightOf(venue, 0, 0).Shadows > 0);
        foreach (var weather in new[] { 0.6f, 0.8f, 1 }) Assert.True(CircuitModel.LightOf(venue, weather, 0.5f).Shadows <= 0);
    }
}
