using VLTShared;
using ECircuit = VLTShared.Circuit.ECircuit;

namespace Tests;

public class RaceSunlightTests
{
    /// <summary>
    /// In rain, the sun casts no shadows. Drawing the rain already takes
    /// long, and even faint shadows take as long to draw as dark ones.
    /// </summary>
    [Theory]
    [InlineData(ECircuit.Munich)]
    [InlineData(ECircuit.Rome)]
    [InlineData(ECircuit.Doha)]
    public void In_the_rain_the_sun_casts_no_shadows_at_any_time_of_day(ECircuit circuit)
    {
        var venue = CircuitBuilder.GetVenue(circuit);
        Assert.True(CircuitModel.GetAtmosphere(venue, 0, 0).ShadowStrength > 0);
        foreach (var weather in new[] { 0.6f, 0.8f, 1 })
            Assert.True(CircuitModel.GetAtmosphere(venue, weather, 0.5f).ShadowStrength <= 0);
    }
}
