/*
 * Runs a batch of independent races in parallel and condenses them into statistics on the console.
 * Run reads the options into one fixed setup, and its local function Pick varies that setup by
 * race number. RunRace then simulates each race and reduces it to a Result, so the printing
 * methods need no live race. A race that throws becomes a Result with a fault text instead of
 * ending the batch. Such races are left out of most tables, listed at the end, and turn the exit
 * code to 1.
 */
using System.Diagnostics;
using VLTShared;

namespace SimTool;

public sealed class SeasonCommand : ISimCommand
{
    /// <summary>
    /// These two words are resolved race by race in Pick; other weather or mode values are looked
    /// up once by name in Run.
    /// </summary>
    private const string EachInTurn = "all", AnyRain = "rain";
    /// <summary>
    /// Number of comparisons between one and two stops, each with its own seed, from which
    /// PrintRacing takes the median.
    /// </summary>
    private const int StopTrials = 64;

    /// <summary>
    /// Limits the number of races at a time to the number of cores. Otherwise
    /// the thread pool would start more and more threads on a busy machine.
    /// </summary>
    private static readonly ParallelOptions OnePerCore = new() { MaxDegreeOfParallelism = Environment.ProcessorCount };

    public string Name => "season";
    public string Summary => "Runs many races on all cores and prints statistics of their results.";
    public string Usage => """
        --races N                  number of races, each with its own seed and teams (500)
        --seed N                   the first race's seed (1)
        --circuit C --layout N     all races on this one; otherwise all circuits and layouts take turns
        --length Short|Medium|Long (Medium)
        --laps N                   number of laps, instead of --length
        --weather NAME|dry|rain|all  the same weather for all races, or all kinds of rain in turn; otherwise one race in four is wet
        --mode NAME|all            the rules (Standard)
        """;

    /// <summary>
    /// Returns 0 if all races went well and 1 if at least one had a fault, so that a script can
    /// notice it.
    /// </summary>
    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 500);
        var firstSeed = arguments.Number("seed", 1);
        var isAnywhere = !arguments.Has("circuit");
        var weather = arguments.Text("weather");
        var mode = arguments.Text("mode");
        var length = arguments.Choice("length", RaceSessionLength.Medium);
        var laps = arguments.Number("laps");
        // Serves as the template for all races. Pick overwrites the circuit, the layout, the
        // weather and the rules as needed, while length and laps stay the same.
        var fixedSetup = new RaceSetup(arguments.Circuit(), arguments.Number("layout", 0), length) { Laps = laps };
        // Has to come after the last option is read, because it checks for arguments that nothing
        // has asked for.
        arguments.RequireAllRead();
        if (races < 1) throw new CommandException("--races must be at least 1.");
        // "dry" is passed to FindWeather like a curve's name; only the two keywords and a missing
        // option are kept back for Pick.
        if (weather is not (null or EachInTurn or AnyRain)) fixedSetup = fixedSetup with { WeatherCurve = RaceOptions.FindWeather(weather) };
        if (mode != null && mode != EachInTurn) fixedSetup = fixedSetup with { RuleSet = RaceOptions.FindRules(mode) };

        // With a fixed circuit the list has a single entry, so that Pick needs no special case.
        var layouts = isAnywhere ? AllLayouts() : [(fixedSetup.Circuit, fixedSetup.Layout)];
        string[] modes = [.. SimContent.RuleSets.Keys];
        var curves = SimContent.WeatherCurveNames.Count;

        // Depends only on the race number and the options, not on which thread asks or when, so a
        // batch can be repeated with the same setups.
        RaceSetup Pick(int i)
        {
            var (circuit, layout) = layouts[i % layouts.Count];
            // With 4 layouts, layout 0 is used by races 0, 4, 8 and 12. Without the shift these
            // would all be 0 modulo 4 and never get rain; with it they get the rounds 0, 5, 10 and
            // 15, which are 0, 1, 2 and 3 modulo 4.
            var round = i / layouts.Count + i;    // so that each circuit is combined with every weather and mode
            // A value of -1 means dry, others are indexes of rain curves. By default, rounds 3, 7
            // and 11 get the curves 0, 1 and 2 and the rounds between them are dry. With "all" and
            // 3 curves, the rounds 0 to 3 give -1, 0, 1 and 2, so dry takes its turn too.
            var curve = weather == null ? round % 4 == 3 ? round / 4 % curves : -1
                : weather == AnyRain ? round % curves
                : weather == EachInTurn ? round % (curves + 1) - 1 : fixedSetup.WeatherCurve;
            return fixedSetup with
            {
                Circuit = circuit,
                Layout = layout,
                WeatherCurve = curve,
                RuleSet = mode == EachInTurn ? modes[round % modes.Length] : fixedSetup.RuleSet,
            };
        }

        var results = new Result[races];
        var clock = Stopwatch.StartNew();
        // Each race writes to its own element, so no lock is needed and the results stay in the
        // order of their seeds, whichever race ends first.
        Parallel.For(0, races, OnePerCore, i => results[i] = RunRace(Pick(i), firstSeed + i));
        Console.WriteLine($"{races} races in {clock.Elapsed.TotalSeconds:0.0} s\n");

        PrintTeams(results);
        PrintSpread(results);
        // The filter is a precondition of PrintRacing: a race that threw has no Figures.
        PrintRacing([.. results.Where(result => result.Fault == null)], firstSeed);
        PrintWeathers([.. results.Where(result => result.Fault == null && result.Setup.WeatherCurve >= 0)]);
        return PrintFaults(results) ? 1 : 0;
    }

    /// <summary>
    /// Turns exceptions into a Result with a fault. A CommandException passes through, so a mistake
    /// in the command itself is not counted as a broken race.
    /// </summary>
    private static Result RunRace(RaceSetup setup, int seed)
    {
        // Doubles as the argument text with which PrintFaults shows how to repeat the race. Layout
        // 0 becomes A, 1 becomes B.
        var name = $"{setup.Circuit}/{(char)('A' + setup.Layout)} --mode {setup.RuleSet} --weather {setup.WeatherCurve} --seed {seed}";
        try
        {
            var race = new HeadlessRace(setup, new FieldOfTeams(), seed);
            var recorder = new RaceRecorder(race);
            race.RunToEnd(recorder.Look);
            // The Result constructor reads live race objects, so it runs inside the race's
            // context, which is left once the Result is complete. The Result must therefore copy
            // what it needs.
            using var _ = race.Context.Enter();
            return new Result(race, recorder, setup, name);
        }
        catch (Exception error) when (error is not CommandException)
        {
            return new Result(setup, name, error.Message);
        }
    }

    /// <summary>
    /// The layout number is the position in the venue's own list, which is the form that Pick and
    /// RunRace expect.
    /// </summary>
    private static List<(Circuit.ECircuit, int)> AllLayouts() =>
        [.. CircuitArguments.AllVenues().SelectMany(venue => venue.Layouts.Select((_, layout) => (venue.Circuit, layout)))];

    private static void PrintTeams(Result[] results)
    {
        Console.WriteLine(TerminalColours.Accent("Team") + TerminalColours.Faint("          wins   podiums   average place   best first"));
        foreach (var team in TeamGenerator.TeamNames)
        {
            // Races that threw have no places and add nothing here. A race whose places failed the
            // check in Result does have them and is counted.
            var places = results.SelectMany(result => result.Places.Where(place => place.Team == team)).ToArray();
            if (places.Length == 0) continue;
            var wins = places.Count(place => place.Place == 1);
            // The bar is scaled so that 40 blocks mean winning every race, rounded down: 50 wins
            // in 500 races give 4 blocks.
            Console.WriteLine($"{team,-12}{wins,6}{places.Count(place => place.Place <= 3),10}{places.Average(place => place.Place),16:0.0}   {new string('█', wins * 40 / results.Length)}");
        }
        Console.WriteLine();
    }

    private static void PrintSpread(Result[] results)
    {
        var good = results.Where(result => result.Fault == null).ToArray();
        if (good.Length == 0) return;
        // Dry and wet races are separated only for the stops, which are printed as two rows. If
        // either group is empty, Spread leaves out its row.
        var dry = good.Where(result => result.Setup.WeatherCurve < 0).ToArray();
        var wet = good.Where(result => result.Setup.WeatherCurve >= 0).ToArray();

        Console.WriteLine(TerminalColours.Accent("In a race") + TerminalColours.Faint("                average      5 %   median     95 %"));
        Spread("laps", good, result => result.Laps);
        Spread("winner's time, s", good, result => result.WinnerSeconds);
        Spread("gap to second, s", good, result => result.WinningGap);
        Spread("last car's gap, s", good, result => result.LastGap);
        Spread("best laps apart, %", good, result => result.PaceSpread);
        Spread("passes", good, result => result.Passes);
        Spread("changes of lead", good, result => result.LeadChanges);
        Spread("stops of a car, dry", dry, result => result.StopsOfACar);
        Spread("stops of a car, wet", wet, result => result.StopsOfACar);
        Spread("retirements", good, result => result.Retirements);
        Console.WriteLine($"\nWon from pole {Share(good, result => result.WinnersGrid == 1)}, from the first three {Share(good, result => result.WinnersGrid <= 3)}, from below tenth {Share(good, result => result.WinnersGrid > 10)}");
        Console.WriteLine($"With a virtual safety car {Share(good, result => result.SafetyCars > 0)}, with two {Share(good, result => result.SafetyCars > 1)}");
        Console.WriteLine($"Without overtakes {Share(good, result => result.Passes == 0)}, without retirements {Share(good, result => result.Retirements == 0)}");
    }

    /// <summary>Prints how exciting the races are. The targets are explained in <c>content/simulation/README.md</c>.</summary>
    private static void PrintRacing(Result[] good, int seed)
    {
        if (good.Length == 0) return;
        // The overtakes under a safety car or a yellow flag are averaged over the races that had
        // one; the others would add zeros and hide a problem.
        var safetyCars = good.Where(result => result.SafetyCars > 0).ToArray();
        var yellows = good.Where(result => result.Yellows > 0).ToArray();
        var figures = Array.ConvertAll(good, result => result.Figures!);
        // Sorted by number of wins, so the first entry is the strategy that won most often. There
        // is at least one, because the list of races is not empty here.
        var wins = figures.CountBy(race => race.WinningPlan).OrderByDescending(plan => plan.Value).ToArray();
        // Groups equal strategies of all cars, to compare how often a strategy won with how often
        // it was driven.
        var driven = figures.SelectMany(race => race.Plans).ToLookup(plan => plan);
        var cars = figures.Sum(race => race.Plans.Length);
        // Adds up the cases over all races before dividing, so that a race with many such cases
        // weighs more than one with few.
        var before = (Won: figures.Sum(race => race.StoppedBefore.Won), All: figures.Sum(race => race.StoppedBefore.All));
        var after = (Won: figures.Sum(race => race.StoppedAfter.Won), All: figures.Sum(race => race.StoppedAfter.All));

        Console.WriteLine(TerminalColours.Accent("\nThe racing") + TerminalColours.Faint("                                    mean        target"));
        Line("overtakes under the virtual safety car", Mean(safetyCars, result => result.PassesUnderSafetyCar), "1 or less");
        Line("overtakes under yellow", Mean(yellows, result => result.PassesUnderYellow), "1 or less");
        Line("races with the first lap the fastest, %", Mean(good, result => result.Figures!.IsFirstLapFastest ? 100 : 0), "below 15");
        Line("first to tenth at the finish, s", Mean(good, result => result.Figures!.GapToTenth), "below 20");
        Line("first to last, s", Mean(good, result => result.Figures!.GapToLast), "below 36");
        Line("cars within a second of the next", Mean(good, result => result.Figures!.PairsWithinASecond), "7 or more");
        Line("changes of the lead", Mean(good, result => result.LeadChanges), "6 or more");
        // If a plan won 200 of 500 races, this is 40 %. The note gives the share of cars on the
        // same plan, since a plan that most cars drive will also win often.
        Line("wins with the best strategy, %", 100.0 * wins[0].Value / good.Length, "below 40", string.Join("; ", wins.Take(4).Select(plan =>
            $"{plan.Key} {100.0 * plan.Value / good.Length:0} % of the wins, {100.0 * driven[plan.Key].Count() / cars:0} % of the cars")));
        // Divides as floating point, so a batch without any such case gives NaN instead of an
        // exception.
        Line("ahead after stopping a lap earlier, %", 100.0 * before.Won / before.All, "more than", $"of {before.All}");
        Line("ahead after stopping a lap later, %", 100.0 * after.Won / after.All, "this", $"of {after.All}");
        Line("cars on the most common strategy", Mean(good, result => result.Figures!.CarsOnOnePlan), "below 12");
        Line("stops in the busiest lap", Mean(good, result => result.Figures!.StopsAtOnce), "below 14");
        if (Array.FindAll(good, result => result.Setup.WeatherCurve < 0) is { Length: > 0 } dry)
        {
            // Only dry races count: in the rain, each car drives its best lap at another moment, when the track may be wetter or drier.
            Line("slowest best lap against the fastest, %", Mean(dry, result => result.PaceSpread), "7 or less");
            // Uses the median, because bad luck occasionally costs one of the two strategies half a minute.
            var (costs, setups) = (new double[StopTrials], dry.Select(result => result.Setup).Distinct().ToArray());
            // Goes through the dry setups in turn: with 10 different ones, the first 4 are
            // measured 7 times and the others 6 times. The seed differs in every trial.
            Parallel.For(0, costs.Length, OnePerCore, i => costs[i] = SecondStopTest.SecondStopCost(setups[i % setups.Length], seed + i));
            // A trial in which a car did not finish gives NaN and is dropped, because it says
            // nothing about the cost.
            double[] known = [.. costs.Where(double.IsFinite).Order()];
            Line("cost of a second stop, s", known.Length > 0 ? known[known.Length / 2] : double.NaN, "below 4");
        }

        static void Line(string name, double value, string aim, string note = "") =>
            Console.WriteLine($"  {name,-42}{value,8:0.0}   {aim,-12}{TerminalColours.Faint(note)}");
    }

    /// <summary>Prints whether changing weather splits the field, or brings all cars into the pits at once.</summary>
    private static void PrintWeathers(Result[] wet)
    {
        if (wet.Length == 0) return;
        Console.WriteLine(TerminalColours.Accent("\nThe rain            races") + " same strategy  busiest lap   stops   last, s    won from below tenth");
        // Groups made by GroupBy are never empty, so the first race can supply the curve's name
        // and the shares have a divisor above zero.
        foreach (var races in wet.GroupBy(result => result.Setup.WeatherCurve).OrderBy(races => races.Key).Select(races => races.ToArray()))
        {
            Console.WriteLine($"  {SimContent.WeatherCurveNames[races[0].Setup.WeatherCurve],-18}{races.Length,5}{Mean(races, result => result.Figures!.CarsOnOnePlan),14:0.0}{Mean(races, result => result.Figures!.StopsAtOnce),13:0.0}{Mean(races, result => result.StopsOfACar),8:0.0}{Mean(races, result => result.Figures!.GapToLast),10:0.0}{Share(races, result => result.WinnersGrid > 10),24}");
        }
    }

    /// <summary>
    /// Skips values that are NaN or infinite. If none is left the mean is NaN, where Average alone
    /// would throw on an empty sequence.
    /// </summary>
    private static double Mean(Result[] results, Func<Result, double> value) =>
        results.Select(value).Where(double.IsFinite).DefaultIfEmpty(double.NaN).Average();

    private static void Spread(string name, Result[] results, Func<Result, double> value)
    {
        if (results.Length == 0) return;
        var values = results.Select(value).Order().ToArray();
        // Picks an existing value and rounds its index down, without interpolation. Of 500 sorted
        // values, the 5 % mark is index 24, the median 249 and the 95 % mark 474.
        double At(double share) => values[(int)((values.Length - 1) * share)];
        Console.WriteLine($"  {name,-22}{values.Average(),9:0.0}{At(0.05),9:0.0}{At(0.5),9:0.0}{At(0.95),9:0.0}");
    }

    /// <summary>
    /// Expects at least one result; the callers return early when they have none.
    /// </summary>
    private static string Share(Result[] results, Func<Result, bool> isCounted) =>
        $"{100.0 * results.Count(isCounted) / results.Length:0} %";

    /// <summary>
    /// Groups equal faults, so that one cause that broke many races is shown once, with the first
    /// race as an example to repeat. Returns whether there was any fault.
    /// </summary>
    private static bool PrintFaults(Result[] results)
    {
        var broken = results.Where(result => result.Fault != null).ToArray();
        foreach (var group in broken.GroupBy(result => result.Fault).OrderByDescending(group => group.Count()))
            Console.WriteLine(TerminalColours.Bad($"\n{group.Count()} races: {group.Key}") + $"\n  first: ./sim race --circuit {group.First().Name}");
        // Looks at all races, since complaints in the log do not count as faults and do not change
        // the exit code.
        foreach (var group in results.SelectMany(result => result.Complaints).GroupBy(line => line).OrderByDescending(group => group.Count()).Take(10))
            Console.WriteLine(TerminalColours.Accent($"\n{group.Count()} times in the log: ") + group.Key);
        return broken.Length > 0;
    }

    private sealed class Result
    {
        /// <summary>
        /// Used for a race that threw; the figures stay at their defaults, so statistics must
        /// filter by Fault first.
        /// </summary>
        public Result(RaceSetup setup, string name, string fault)
        {
            Setup = setup;
            Name = name;
            Fault = fault;
        }

        /// <summary>
        /// Passes an empty fault text to the other constructor only as a start; the check of the
        /// places below replaces it with null or a message.
        /// </summary>
        public Result(HeadlessRace race, RaceRecorder recorder, RaceSetup setup, string name) : this(setup, name, "")
        {
            var standings = race.Session.standings;
            var results = race.BuildResults();
            var places = results.Results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).Order();
            // The sorted places of both drivers of all teams must be exactly 1, 2, 3 and so on. A
            // place that is missing or taken twice breaks the sequence.
            Fault = places.SequenceEqual(Enumerable.Range(1, VehicleManager.maxVehicleCount)) ? null : "places 1 to 20 are not taken once each";

            var winner = standings[0];
            // Keeps the order of the standings, so index 1 is the second car still racing and the
            // last index is the final finisher.
            var finishers = standings.Where(car => !car.behaviourManager.isOutOfRace).ToArray();
            Places = [.. standings.Select(car => (car.driver.GetTeam()!.playfabID, car.standingsPosition))];
            Laps = race.Session.lapCount;
            WinnerSeconds = winner.timer.sessionTime;
            WinningGap = finishers.Length > 1 ? finishers[1].timer.sessionTime - winner.timer.sessionTime : 0;
            LastGap = finishers.Length > 0 ? finishers[^1].timer.sessionTime - winner.timer.sessionTime : 0;
            // A time of 0 or less is no real lap, and as the minimum it would spoil the division
            // below.
            var best = finishers.Select(car => car.timer.GetFastestLapTime()).Where(time => time > 0).ToArray();
            // Best laps from 90.0 s to 93.6 s give 100 * (93.6 / 90 - 1), which is 4 %.
            PaceSpread = best.Length > 0 ? 100 * (best.Max() / best.Min() - 1) : 0;
            Passes = recorder.Passes;
            PassesUnderSafetyCar = recorder.PassesUnderSafetyCar;
            PassesUnderYellow = recorder.PassesUnderYellow;
            Yellows = recorder.Yellows;
            Figures = new RaceFigures(race);
            LeadChanges = recorder.LeadChanges;
            StopsOfACar = standings.Average(car => car.timer.stops);
            Retirements = recorder.Retirements;
            SafetyCars = recorder.SafetyCars;
            WinnersGrid = winner.stats.qualifyingPosition;
            // The time before "[Sim]" is cut off, so that equal complaints can be counted together.
            Complaints = [.. race.Complaints.Select(line => line.Contains("[Sim]") ? line[(line.IndexOf("[Sim]", StringComparison.Ordinal) + 6)..] : line)];
        }

        public RaceSetup Setup { get; }
        public string Name { get; }
        /// <summary>
        /// Null means that the race ran to its end and the places were consistent.
        /// </summary>
        public string? Fault { get; }
        public (string Team, int Place)[] Places { get; } = [];
        /// <summary>
        /// Messages start 6 characters after the beginning of "[Sim]": its own five and the one
        /// that follows.
        /// </summary>
        public string[] Complaints { get; } = [];
        public int Laps { get; }
        public double WinnerSeconds { get; }
        public double WinningGap { get; }
        public double LastGap { get; }
        public double PaceSpread { get; }
        public int Passes { get; }
        public int PassesUnderSafetyCar { get; }
        public int PassesUnderYellow { get; }
        public int Yellows { get; }
        public RaceFigures? Figures { get; }
        public int LeadChanges { get; }
        public double StopsOfACar { get; }
        public int Retirements { get; }
        public int SafetyCars { get; }
        public int WinnersGrid { get; }
    }
}
