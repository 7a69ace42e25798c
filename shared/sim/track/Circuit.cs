/*
 * Holds a race event's venue and layout, which SetDesignData sets together, and gives them names
 * for debugging. CircuitBuilder uses the member names of ECircuit as file names, so renaming one
 * means renaming its venue file too.
 */
namespace VLTShared;

/// <summary>The circuit of a race event: venue and layout.</summary>
public class Circuit
{
    public enum ECircuit
    {
        Ardennes, Beijing, Vancouver, Guildford, Tondela, Milan, CapeTown, Munich, Phoenix, Doha, RioDeJaneiro, Sochi,
        Singapore, Sydney, Yokohama, Dubai, Monaco, Noordwijk, Bahrain, Mexico, StewartIsland, Rome, Paris, Tempelhof,
        /// <summary>
        /// Must stay last, because DebugConvertCircuitName accepts only values below it.
        /// </summary>
        Count,
    }

    public enum ClimateType { Moderate, Cool, Warm, Dry, Tropical, Desert }

    public enum TrackLayout { TrackA, TrackB, TrackC, TrackD, TrackE, TrackF }

    public ECircuit circuit;
    public TrackLayout trackLayout;

    /// <summary>
    /// Converts from metres, so 5000 metres give about 3.107 miles. Needs the circuit scene to
    /// exist.
    /// </summary>
    public float trackLengthMiles =>
        RaceManager.instance.circuitScene.GetTrackPath().data.length * 0.0006213712f;

    public void SetDesignData(ECircuit location, TrackLayout layout)
    {
        circuit = location;
        trackLayout = layout;
    }

    public static string DebugConvertCircuitName(ECircuit circuit) =>
        circuit is >= 0 and < ECircuit.Count ? circuit.ToString() : $"UNDEFINED - {(int)circuit}";

    /// <summary>
    /// The value is an index into the letters: TrackC is 2 and gives C, while 6 gives UNDEFINED 6.
    /// </summary>
    public static string DebugConvertCircuitLayout(TrackLayout layout) =>
        layout is >= 0 and <= TrackLayout.TrackF ? "ABCDEF"[(int)layout].ToString() : $"UNDEFINED {(int)layout}";
}

/// <summary>A car's position on the starting grid.</summary>
public class GridBox
{
    public SimVector3 position, forward;

    public void Setup(SimVector3 position, SimVector3 forward)
    {
        this.position = position;
        this.forward = forward;
    }
}
