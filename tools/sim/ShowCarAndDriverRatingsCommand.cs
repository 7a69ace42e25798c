/*
 * Prints a table with a row for each function in RatingToPerformanceFunctions and a column for
 * each of four tier limits. Run calls every function with every limit, so the table follows
 * GameConstants without numbers of its own.
 */
using VLTShared;

namespace SimTool;

/// <summary>
/// Prints the values that <see cref="GameConstants"/> gives for ratings. Races don't
/// use these values, but those in the cards and in the balancing files.
/// </summary>
public sealed class ShowCarAndDriverRatingsCommand : ISimCommand
{
    /// <summary>
    /// The rows of the table, in the order in which they are printed. A new row needs only an entry
    /// here, with a function from a whole rating to a float.
    /// </summary>
    private static readonly (string Name, Func<int, float> Value)[] RatingToPerformanceFunctions =
    [
        ("top speed", GameConstants.GetTopSpeed),
        ("fast corners", GameConstants.GetHighSpeedCornering),
        ("medium corners", GameConstants.GetMediumSpeedCornering),
        ("slow corners", GameConstants.GetLowSpeedCornering),
        ("acceleration", GameConstants.GetAccelerationTime),
        ("braking", GameConstants.GetBrakingDistance),
        ("start", GameConstants.GetStandingStartReactionTime),
        ("pit stop", GameConstants.GetPitstopTime),
        ("failures", GameConstants.GetReliability),
        ("driver's speed", GameConstants.GetDriverSpeed),
        ("overtaking", GameConstants.GetDriverOvertaking),
        ("consistency", GameConstants.GetDriverConsistency),
    ];

    public string Name => "data ratings";
    public string Summary => "Prints what each rating means in numbers. Races don't use these.";
    public string Usage => "";

    public int Run(Arguments arguments)
    {
        arguments.RejectUnreadArguments();
        // The columns: the lower limit of tier 3, then the upper limits of tiers 3, 2 and 1.
        int[] tierRatingLimits =
        [
            GameConstants.minTier3Rating, GameConstants.maxTier3Rating, GameConstants.maxTier2Rating,
            GameConstants.maxTier1Rating
        ];
        // The widths of 16 and 9 must be the same as in the rows below, or the headings no longer
        // stand above their values.
        Console.WriteLine($"{"",-16}{string.Concat(tierRatingLimits.Select(rating => $"{rating,9}"))}");
        // Shows at most four decimals and drops zeros at the end, so 1.50 appears as 1.5.
        foreach (var (name, value) in RatingToPerformanceFunctions)
            Console.WriteLine(
                $"{name,-16}{string.Concat(tierRatingLimits.Select(rating => $"{value(rating),9:0.####}"))}");
        return 0;
    }
}
