namespace CareerTool;

/// <summary>
/// Prices and prizes in the career. All of them depend on the prize for a win, which rises with each step of the career
/// ladder: each championship class is one step. So a single constant makes the whole career longer or shorter.
/// </summary>
public static class PriceAndPrizeFormulas
{
    /// <summary>The factor by which the prize for a win rises with each step of the ladder.</summary>
    public const double PrizeGrowthPerChampionship = 1.18;

    public const int ChampionshipsBeforeEndGame = 21, EndGameSeriesId = 6;

    /// <summary>The number of ladder steps in each series before the end game, lowest series first.</summary>
    public static readonly int[] ChampionshipClassCountsBySeries = [2, 3, 4, 4, 4, 4];

    public static int RoundToTwoSignificantDigits(double x) => Career.Rounding.Two(x);

    /// <summary>The prize for a win at a step of the career ladder. Each championship class is one step.</summary>
    public static int GetRaceWinPrizeInChampionship(int step) =>
        RoundToTwoSignificantDigits(100 * Math.Pow(PrizeGrowthPerChampionship, step));

    /// <summary>
    /// The prize for a win in the last series, where teams race in rank groups such as Silver or Gold.
    /// </summary>
    public static int GetWinPrizeInRankGroup(int group) =>
        RoundToTwoSignificantDigits(GetRaceWinPrizeInChampionship(ChampionshipsBeforeEndGame) * Math.Pow(1.12, group));

    /// <summary>The prize for a win in the middle of a series. The series' bonuses are multiples of it.</summary>
    public static int GetTypicalWinPrize(int series) => new[] { 100, 160, 270, 520, 1000, 2000, 3200 }[series];

    /// <summary>The prize for a win at the ladder step where drivers of this rating usually race.</summary>
    public static double GetWinPrizeAtDriverRating(int rating) =>
        100 * Math.Pow(PrizeGrowthPerChampionship,
            Math.Max(0, SlowDownGrowthAbove((rating - 46) / 2.0, ChampionshipsBeforeEndGame, 2)));

    /// <summary>
    /// Lets a value grow more slowly above <paramref name="end"/>. Used for drivers and car parts
    /// in the top tier: prizes hardly rise there, so improvements have to be smaller and cheaper.
    /// </summary>
    public static double SlowDownGrowthAbove(double value, int end, double slowdownFactor) =>
        Math.Min(value, end) + Math.Max(0, value - end) / slowdownFactor;

    /// <summary>
    /// The factor by which the factory's upgrades and projects become more expensive from tier 5 on. From then on, a
    /// team earns more than it spends on parts, drivers and fees, so it needs something to save up for.
    /// </summary>
    /// <param name="step">The index of a championship in the career. Tier 5 begins with championship 13.</param>
    /// <param name="increasePerStep">The amount that each championship from tier 5 on adds to the factor.</param>
    public static double GetLateCareerCostFactor(int step, double increasePerStep) =>
        1 + increasePerStep * Math.Max(0, step - 12);

    public static int GetBaseSigningCost(int rating) =>
        RoundToTwoSignificantDigits(1.2 * GetWinPrizeAtDriverRating(rating));

    public static int GetTypicalDriverRatingInChampionship(int step) =>
        step >= ChampionshipsBeforeEndGame ? 90 : 46 + 2 * step;

    /// <summary>
    /// The series and class of a ladder step. Items with these values are unlocked when the step is completed.
    /// </summary>
    public static (int Series, int Class) GetSeriesAndClassOfChampionship(int step)
    {
        for (var series = 0; series < ChampionshipClassCountsBySeries.Length; series++)
        {
            if (step < ChampionshipClassCountsBySeries[series])
                return (series, ChampionshipClassCountsBySeries[series] - 1 - step);
            step -= ChampionshipClassCountsBySeries[series];
        }
        return (EndGameSeriesId, 0);
    }

    public static int GetFirstChampionshipOfSeries(int series) => ChampionshipClassCountsBySeries.Take(series).Sum();

    /// <summary>
    /// The series and class of items that are unlocked from the start. No championship
    /// has this class, because it would be lower than all others.
    /// </summary>
    public static readonly (int Series, int Class) StarterItemUnlockRequirement = (0, 9);

    public static int GetSeriesOfChampionship(int step) => GetSeriesAndClassOfChampionship(step).Series;
}
