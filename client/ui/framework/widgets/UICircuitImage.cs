/// <summary>The same where the circuit is the subject.</summary>
public class UICircuitImage : UITrackLayout;
