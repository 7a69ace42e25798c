namespace VLTShared;

public sealed partial class SimContext
{
    // The stats of the best and the worst possible car, and their
    // difference. Overwritten whenever a car calculates its stats.
    internal readonly CarStats BestPossibleCarStats = new();
    internal readonly CarStats WorstPossibleCarStats = new();
    internal readonly CarStats BestMinusWorstCarStats = new();
}
