/*
 * Runs simulated careers and field tests from the command line. Two of the commands build a
 * CareerRun from a seed and the habits of a kind of player, and call Play: one of them sends the
 * story of a single career to the console, the other runs many careers silently and turns each
 * one's Statistics into a table row. The third hands its numbers to OpponentStrengthTest. Each
 * command reads its options first, then calls RejectUnreadArguments, and only then starts to race,
 * so a new option has to be read before that call.
 */
namespace SimTool;

public sealed class SimulateCareerCommand : ISimCommand
{
    public string Name => "career";
    public string Summary => "Plays a career with the real server functions and races, and prints how it develops.";
    public string Usage => """
        --races N                  races to drive (200)
        --player good|average|weak|buyer|purist  how well the player decides at the pit wall, and how often he looks after the team. A buyer
                                   is average and buys what the shop offers, a purist is average and only takes what races pay (average)
        --evening N                races a day (20)
        --seed N                   random seed (1)
        --keep DIR                 saves the career in DIR; continue it with ./play --profile DIR
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 200);
        var player = arguments.ReadEnumValue("player", PlayerType.Average);
        var seed = arguments.Number("seed", 1);
        var racesPerDay = arguments.Number("evening", CareerRun.UsualRacesPerDay);
        var profile = arguments.Text("keep");
        arguments.RejectUnreadArguments();

        // The career stays open until the method returns, because it is disposed only after Play
        // has finished.
        using var career = new CareerRun((ulong)seed, PlayerHabits.ForPlayerType(player), Console.Out, racesPerDay,
            profile);
        career.Play(races);
        return 0;
    }
}

public sealed class MeasureCareerProgressCommand : ISimCommand
{
    public string Name => "career pace";
    public string Summary => "Plays several careers with each kind of player, and prints how fast they are promoted.";
    public string Usage => """
        --races N                  races in each career (200)
        --careers N                careers of each kind (3)
        --player TYPE              only this kind of player
        --evening N                races a day (20)
        --cores N                  careers at the same time (2)
        """;

    /// <summary>The columns of the printed table. Each is as wide as its header.</summary>
    private static readonly (string Header, Func<SimulatedCareerStatistics, int, string> GetText)[] Columns =
    [
        ("promoted after", (pace, _) => $"{pace.RacesUntilFirstPromotion}"),
        ("series reached after these races", (pace, _) => string.Join(' ',
            pace.RacesBeforeReachingSeries.Skip(1).Select(race => $"{(race == 0 ? "-" : race),4}"))),
        ("first 20 races: best, middle, worst place", (pace, _) => FormatPlaces([.. pace.PlacesInFirstRaces.Order()])),
        ("wins", (pace, _) => $"{pace.PlacesInFirstRaces.Count(place => place == 1)}"),
        ("least money", (pace, _) => $"{pace.LowestMoney}"),
        ("free staff", (pace, _) => $"{pace.FewestIdleStaff}"),
        ("broke", (pace, _) => $"{pace.OutOfMoneyCount}"),
        ("sponsor content", (pace, races) => $"{100 * pace.MetSponsorTargetCount / races} %"),
        ("too rich", (pace, _) => $"{pace.LongestRaceStreakWithTooMuchMoney}"),
        ("aimless", (pace, _) => $"{pace.LongestRaceStreakWithoutAffordablePurchase}"),
        ("wins held, middle of each 50 races", (pace, _) => string.Join(' ',
            pace.UnspentWinPrizesAfterEachRace.Chunk(50)
                .Select(wins => $"{wins.Order().ElementAt(wins.Length / 2),4:0.0}"))),
        ("tournaments: best % of the board", (pace, _) => string.Join(' ', pace.TournamentPlacePercentiles)),
    ];

    /// <summary>
    /// Expects places in ascending order and at least one of them, since it takes the first, the
    /// middle and the last by index. With 20 places the middle is index 10, the eleventh best, so
    /// an even count gives the upper of the two middle values.
    /// </summary>
    private static string FormatPlaces(int[] places) => $"{places[0]} {places[places.Length / 2],5} {places[^1],4}";

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 200);
        var careersPerPlayerType = arguments.Number("careers", 3);
        var types = arguments.HasOption("player")
            ? [arguments.ReadEnumValue("player", PlayerType.Average)]
            : Enum.GetValues<PlayerType>();
        var racesPerDay = arguments.Number("evening", CareerRun.UsualRacesPerDay);
        var maxParallelCareers = arguments.Number("cores", 2);
        arguments.RejectUnreadArguments();

        Console.WriteLine($"player    {string.Join("  ", Columns.Select(column => column.Header))}");
        // Pairs each kind of player with the seeds 1 to N. The kinds share their seeds, so with
        // three careers "good" and "weak" both play seeds 1, 2 and 3.
        var careersToRun = types
            .SelectMany(type => Enumerable.Range(1, careersPerPlayerType), (type, seed) => (type, seed)).ToArray();
        // Rows appear in the order in which careers finish, not in the order of the list. A row
        // therefore has to name its kind of player, and is written with a single call, so that
        // rows of parallel careers do not mix.
        Parallel.ForEach(careersToRun, new() { MaxDegreeOfParallelism = maxParallelCareers }, run =>
        {
            // Every parallel run owns its career. The story goes to TextWriter.Null, because it
            // would otherwise end up between the rows of the table.
            using var career = new CareerRun((ulong)run.seed, PlayerHabits.ForPlayerType(run.type), TextWriter.Null,
                racesPerDay);
            career.Play(races);
            // This query is lazy: the columns read the statistics when the row is joined below,
            // which has to happen before the career is disposed. Percentages are whole-number
            // divisions, so 2 of 3 races gives 66 %. The medians of wins held cover 50 races each,
            // and the last group is shorter if the races do not divide evenly.
            var values = Columns.Select(column =>
                column.GetText(career.Statistics, races).PadLeft(column.Header.Length));
            Console.WriteLine($"{run.type,-8}  {string.Join("  ", values)}");
        });
        return 0;
    }
}

public sealed class MeasureOpponentStrengthCommand : ISimCommand
{
    public string Name => "career field";
    public string Summary => "Races a team of average strength in every championship, and prints its places.";
    public string Usage => """
        --races N                  races in each championship (24)
        --ahead N                  points of performance that your cars have more than the average of the field (0)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 24);
        var ahead = arguments.Number("ahead", 0);
        arguments.RejectUnreadArguments();
        OpponentStrengthTest.Run(races, ahead);
        return 0;
    }
}
