using System.Collections.Concurrent;
using Career;
using SkiaSharp;

/// <summary>
/// What pages show of a circuit besides its name: its outline, its number of laps, and texts on its layout and climate.
/// </summary>
public static class CircuitDetailsLookup
{
    private static readonly ConcurrentDictionary<(int Circuit, int Layout), CircuitOutlineArt.Outline?> OutlineCache =
        [];

    private static readonly string[] ClimateTexts =
    [
        Texts.ClimateModerate, Texts.ClimateCool, Texts.ClimateWarm, Texts.ClimateDry, Texts.ClimateTropical,
        Texts.ClimateDesert
    ];

    private static readonly string[] CircuitLayoutTexts =
        [Texts.LayoutA, Texts.LayoutB, Texts.LayoutC, Texts.LayoutD, Texts.LayoutE, Texts.LayoutF];

    /// <summary>
    /// The outline of a circuit, along the middle of the road; null if no track has been built for the circuit.
    /// </summary>
    public static CircuitOutlineArt.Outline? GetOutline(CircuitEntry? circuit) => circuit == null
        ? null
        : OutlineCache.GetOrAdd((circuit.CircuitEnum, circuit.Layout),
            static place =>
            {
                if (!Enum.IsDefined((SimCircuit.ECircuit)place.Circuit)
                    || !File.Exists(ContentFolder.Path("circuits", $"{(SimCircuit.ECircuit)place.Circuit}.json")))
                    return null;
                var venue = CircuitBuilder.GetVenue((SimCircuit.ECircuit)place.Circuit);
                if (venue.Layouts.ElementAtOrDefault(place.Layout) is not { } layout) return null;
                var trackShape = new TrackShape(venue, layout);

                // Turns the outline upside down, because the y-axis points up on the track's map, but down in images.
                return CircuitOutlineArt.FromCentreLine([
                    .. Enumerable.Range(0, 240)
                        .Select(i => trackShape.At(i * trackShape.Length / 240))
                        .Select(point => new SKPoint(point.X, -point.Y))
                ]);
            });

    public static int GetLapCount(CircuitEntry circuit, int raceLength) =>
        RaceBalancingValues.GetLapCount((SimCircuit.ECircuit)circuit.CircuitEnum, circuit.Layout,
            (RaceSessionLength)raceLength);

    public static string Layout(CircuitEntry circuit) =>
        CircuitLayoutTexts[Math.Clamp(circuit.Layout, 0, CircuitLayoutTexts.Length - 1)];

    public static string Climate(int climate) => ClimateTexts[Math.Clamp(climate, 0, ClimateTexts.Length - 1)];
}
