namespace VLTShared;

public sealed partial class SimContext
{
    // The field's best and worst car, and what lies between them: every car that computes its stats rewrites them.
    internal readonly CarStats BestCarStats = new();
    internal readonly CarStats WorstCarStats = new();
    internal readonly CarStats DeltaCarStats = new();
}
