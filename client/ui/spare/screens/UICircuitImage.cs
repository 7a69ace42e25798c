/// <summary>The outline of a circuit, for pages about the circuit itself.</summary>
public class UICircuitImage : UITrackLayout;
