using System.Collections.Concurrent;
using Career;
using SkiaSharp;

/// <summary>What pages show of a circuit besides its name: its outline, its number of laps, and texts on its layout and climate.</summary>
public static class CircuitLooks
{
    private static readonly ConcurrentDictionary<(int Circuit, int Layout), OutlineArt.Outline?> Outlines = [];

    private static readonly string[] Climates = [Texts.ClimateModerate, Texts.ClimateCool, Texts.ClimateWarm, Texts.ClimateDry, Texts.ClimateTropical, Texts.ClimateDesert];

    private static readonly string[] Layouts = [Texts.LayoutA, Texts.LayoutB, Texts.LayoutC, Texts.LayoutD, Texts.LayoutE, Texts.LayoutF];

    /// <summary>The outline of a circuit, along the middle of the road; null if no track has been built for the circuit.</summary>
    public static OutlineArt.Outline? OutlineOf(CircuitEntry? circuit) => circuit == null ? null
        : OutlineArt.Named(circuit.Outline) ?? Outlines.GetOrAdd((circuit.CircuitEnum, circuit.Layout), static place =>
        {
            if (!Enum.IsDefined((SimCircuit.ECircuit)place.Circuit) || !File.Exists(ContentFolder.Path("circuits", $"{(SimCircuit.ECircuit)place.Circuit}.json"))) return null;
            var venue = CircuitBuilder.Venue((SimCircuit.ECircuit)place.Circuit);
            if (venue.Layouts.ElementAtOrDefault(place.Layout) is not { } layout) return null;
            var shape = new TrackShape(venue, layout);

            // The y-axis points up on the track's map, but down in images.
            return OutlineArt.FromCentreLine([.. Enumerable.Range(0, 240).Select(i => shape.At(i * shape.Length / 240)).Select(point => new SKPoint(point.X, -point.Y))]);
        });

    public static int Laps(CircuitEntry circuit, int raceLength) =>
        SimContent.GetLapCount((SimCircuit.ECircuit)circuit.CircuitEnum, circuit.Layout, (RaceSessionLength)raceLength);

    public static string Layout(CircuitEntry circuit) => Layouts[Math.Clamp(circuit.Layout, 0, Layouts.Length - 1)];
    public static string Climate(int climate) => Climates[Math.Clamp(climate, 0, Climates.Length - 1)];
}
