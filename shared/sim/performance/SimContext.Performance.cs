namespace VLTShared;

public sealed partial class SimContext
{
    // The stats of the best and the worst possible car, and their difference. Overwritten whenever a car calculates its stats.
    internal readonly CarStats BestCarStats = new();
    internal readonly CarStats WorstCarStats = new();
    internal readonly CarStats CarStatsRange = new();
}
