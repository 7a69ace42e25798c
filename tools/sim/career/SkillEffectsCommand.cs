/*
 * Estimates what an improvement is worth by running the same race twice and comparing the points
 * of each team with and without it. Run picks the kinds of race, lets SampleMatches set up the
 * races one by one, and then measures them in parallel. Each table row has its own
 * ImprovementEffects, which the parallel races share and which guards its sums with a lock. The
 * improvements come from TeamImprovement, and their names link the columns, the --only option and
 * the collected gains.
 */
using Career;
using VLTShared;

namespace SimTool;

public sealed class SkillEffectsCommand : ISimCommand
{
    public string Name => "skills";
    public string Summary =>
        "Measures how many points a race better cars, drivers and strategies bring, in each kind of race.";
    public string Usage => """
        --races N          races of each kind (300)
        --kinds NAMES      only kinds whose names begin like these, such as "3A, 5, Back to Front"
        --series N         the series, from 1 to 7, in which the player enters events, tournaments and so on (5)
        --circuits         each circuit of the championships, instead of each kind of race
        --strategies       the best strategy cards that players can have, instead of cars and drivers
        --reliability N    the reliability of all cars, to see what helps worn ones
        --only NAMES       only these columns, such as "parts, crew", which takes fewer races
        --cores N          races at the same time (2)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 300);
        // Without the option this is a single empty text. Every name begins with an empty text, so
        // all kinds stay in.
        var nameStarts = arguments.Text("kinds", "").Split(',', StringSplitOptions.TrimEntries);
        // Players count series from 1, the content from 0: the default 5 becomes index 4.
        var series = arguments.Number("series", 5) - 1;
        var shouldListCircuits = arguments.Flag("circuits");
        var shouldMeasureStrategies = arguments.Flag("strategies");
        var reliability = arguments.Number("reliability");
        var columnNames = arguments.Text("only")?.Split(',', StringSplitOptions.TrimEntries);
        var maxParallelRaces = arguments.Number("cores", 2);
        arguments.RejectUnreadArguments();
        if (races < 1) throw new CommandException("--races must be at least 1.");

        using var matches = new SampleMatches();
        var content = matches.Content;
        if (content.Series(series) == null) throw new CommandException($"There is no series {series + 1}.");
        // Kinds with the same name share one row. Kinds for which --only leaves no improvement are
        // dropped here, because Measure could not pick one for them.
        var kindsByName = (shouldListCircuits ? RaceKind.GetAllOnCircuits(content) : RaceKind.GetAll(content, series))
            .Where(kind => nameStarts.Any(start => kind.Name.StartsWith(start, StringComparison.OrdinalIgnoreCase)))
            .Where(kind => GetImprovements(kind).Count > 0)
            .GroupBy(kind => kind.Name).ToArray();
        if (kindsByName.Length == 0) throw new CommandException("There is no such kind of race or column.");

        // Kinds can offer different improvements, so the header is the union of them all. A row
        // shows "-" in the columns that its kinds lack.
        var columns = kindsByName.SelectMany(kinds => kinds).SelectMany(GetImprovements)
            .DistinctBy(improvement => improvement.Name).ToArray();
        Console.WriteLine("Points a race that a team gains if both of its cars have:");
        foreach (var column in columns) Console.WriteLine($"{column.Name,8}  {column.Description}");
        Console.WriteLine($"\n{"",-18}{string.Concat(columns.Select(column => $"{column.Name,8}"))}   margin of error");
        foreach (var kinds in kindsByName)
        {
            var effects = new ImprovementEffects();
            var kindsInTurn = kinds.ToArray();
            var preparedMatches = Enumerable.Range(0, races).Select(race =>
            {
                // Kinds in a group take turns: with three of them, races 0, 1, 2 and 3 use the
                // first, second, third and first again. With fewer races than kinds, the last
                // kinds are left out.
                var kind = kindsInTurn[race % kindsInTurn.Length];
                var match = matches.Create(kind);
                // This changes the stats from which both runs of the match start. The "reliab"
                // improvement still sets its own values over it.
                if (reliability != null)
                    foreach (var team in match.Teams)
                        team.Car1Stats.REL = team.Car2Stats.REL = reliability.Value;
                return (Match: match, Improvements: GetImprovements(kind), Seed: race);
            });
            // The matches are prepared one after the other, so that they are the same in every run.
            Parallel.ForEach(preparedMatches.ToArray(), new() { MaxDegreeOfParallelism = maxParallelRaces },
                prepared => effects.Measure(prepared.Match, prepared.Improvements, prepared.Seed));
            Console.WriteLine(
                $"{kinds.Key,-18}{string.Concat(columns.Select(column => effects.FormatGain(column.Name)))}{effects.MarginOfError,10:0.0}");
        }
        return 0;

        List<TeamImprovement> GetImprovements(RaceKind kind)
        {
            var improvements = shouldMeasureStrategies
                ? TeamImprovement.GetStrategies(content, kind)
                : TeamImprovement.GetCarAndDriverImprovements(content, kind.Series);
            // Without --only the list is null, the comparison gives null rather than false, and
            // every improvement is kept. Names must match exactly, including case.
            return improvements.FindAll(improvement => columnNames?.Contains(improvement.Name) != false);
        }
    }

    /// <summary>The points that teams have gained from each improvement.</summary>
    private sealed class ImprovementEffects
    {
        /// <summary>
        /// Also serves as the lock for both fields, which parallel races update.
        /// </summary>
        private readonly Dictionary<string, (int Count, int Gain)> _gainsByImprovement = [];
        private double _sumOfSquares;

        /// <summary>
        /// Runs a race twice, with another improvement for each team. Half of the teams have theirs in the first run,
        /// the others in the second. Everything else is the same in both, so the difference comes from the improvements.
        /// </summary>
        public void Measure(SampleMatch match, List<TeamImprovement> improvements, int seed)
        {
            // The race's number seeds the choice, so the trials do not depend on which thread runs
            // the race or when.
            var random = new Dice("skills", seed);
            var trials = Array.ConvertAll(match.Teams,
                _ => (Improvement: random.Pick(improvements), IsInFirstRun: random.Chance(50)));
            // The runs follow one another, because each of them overwrites the setup of the match.
            // The stats do not carry over, as match.Run hands out a fresh copy of the teams.
            var firstPoints = Run(isFirstRun: true);
            var secondPoints = Run(isFirstRun: false);
            lock (_gainsByImprovement)
                for (var team = 0; team < trials.Length; team++)
                {
                    var (improvement, isInFirstRun) = trials[team];
                    var gain = firstPoints[team] - secondPoints[team];
                    // Turns the difference into "with minus without". A team that scores 10 points
                    // in the first run and 14 in the second, improved one, has a difference of -4
                    // and a gain of 4.
                    if (!isInFirstRun) gain = -gain;
                    var (count, sum) = _gainsByImprovement.GetValueOrDefault(improvement.Name);
                    _gainsByImprovement[improvement.Name] = (count + 1, sum + gain);
                    _sumOfSquares += gain * gain;
                }

            // The flags are equal in exactly one of the two runs, so each team is improved once.
            // Apply is called in the other run too, because some improvements also set a value for
            // the state without them.
            int[] Run(bool isFirstRun) => Array.ConvertAll(
                match.Run((team, i) => trials[i].Improvement.Apply(team, trials[i].IsInFirstRun == isFirstRun)),
                match.GetPoints);
        }

        public string FormatGain(string improvement) =>
            _gainsByImprovement.TryGetValue(improvement, out var gains)
                ? $"{(double)gains.Gain / gains.Count,8:0.0}"
                : $"{"-",8}";

        /// <summary>The standard error of an improvement's average gain, in points.</summary>
        public double MarginOfError
        {
            get
            {
                var count = _gainsByImprovement.Values.Sum(gains => gains.Count);
                // The mean square of all gains, divided by the average number of trials per
                // improvement. For 3000 trials of 12 improvements and a mean square of 100, this
                // is the root of 100 / 250, about 0.6 points. The figure is shared by the whole
                // row. The squares are taken around zero, so real gains widen it a little.
                return Math.Sqrt(_sumOfSquares / count / (count / _gainsByImprovement.Count));
            }
        }
    }
}
