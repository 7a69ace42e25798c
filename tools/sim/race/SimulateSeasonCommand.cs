/*
 * Simulates a series of races on all cores and prints what they have in common: team results,
 * spreads of times and stops, measures of excitement set against targets, and the effect of rain.
 * Run builds a base definition from the options, ChooseSetup derives the definition of each race
 * from its number, and RunRace turns it into a Result that holds plain figures. The printing
 * methods work on the finished array, so they start only after the last race. Races with a fault
 * are kept in the array, excluded where their figures would mislead, and reported last.
 */
using System.Diagnostics;
using VLTShared;

namespace SimTool;

public sealed class SimulateSeasonCommand : ISimCommand
{
    /// <summary>
    /// Keywords that stand for a changing value. They must not reach the lookups by name in Run,
    /// because ChooseSetup gives them a meaning for each race.
    /// </summary>
    private const string AllValuesKeyword = "all", AllRainyWeatherKeyword = "rain";
    /// <summary>
    /// How often the loss by a second stop is measured. Single measurements vary by luck, so
    /// PrintExcitement takes the median of this many.
    /// </summary>
    private const int TwoStopStrategyMeasurementCount = 64;

    /// <summary>
    /// Limits the number of races at a time to the number of cores. Otherwise
    /// the thread pool would start more and more threads on a busy machine.
    /// </summary>
    private static readonly ParallelOptions OneRacePerCore = new()
        { MaxDegreeOfParallelism = Environment.ProcessorCount };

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
    /// The exit code is 1 as soon as one race had a fault, even though all statistics are still
    /// printed.
    /// </summary>
    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 500);
        var firstSeed = arguments.Number("seed", 1);
        // Decides between one layout and all of them. In the second case the circuit and layout of
        // the base definition are overwritten for every race.
        var shouldUseAllCircuits = !arguments.HasOption("circuit");
        var weather = arguments.Text("weather");
        var mode = arguments.Text("mode");
        var length = arguments.ReadEnumValue("length", RaceSessionLength.Medium);
        var laps = arguments.Number("laps");
        var baseRaceDefinition = new RaceDefinition(arguments.Circuit(), arguments.Number("layout", 0), length)
            { Laps = laps };
        // Must follow the reading of the options above; an option read after this call would be
        // rejected as unknown.
        arguments.RejectUnreadArguments();
        if (races < 1) throw new CommandException("--races must be at least 1.");
        // The pattern also excludes null, so a missing option leaves the choice of weather to
        // ChooseSetup.
        if (weather is not (null or AllValuesKeyword or AllRainyWeatherKeyword))
            baseRaceDefinition = baseRaceDefinition with
            {
                WeatherCurve = RaceCommandLineOptions.FindWeatherIndex(weather)
            };
        if (mode != null && mode != AllValuesKeyword)
            baseRaceDefinition = baseRaceDefinition with { RuleSet = RaceCommandLineOptions.FindRuleSetName(mode) };

        // A list with one entry lets ChooseSetup treat a fixed circuit like any other: each number
        // modulo 1 is 0.
        var layouts = shouldUseAllCircuits
            ? GetAllLayouts()
            : [(baseRaceDefinition.Circuit, baseRaceDefinition.Layout)];
        string[] ruleSetNames = [.. RaceBalancingValues.RuleSetDescriptions.Keys];
        var weatherCurveCount = RaceBalancingValues.WeatherCurveNames.Count;

        // Uses nothing but the race number and the options, so it gives the same answer on any
        // thread and in any order of races.
        RaceDefinition ChooseSetup(int i)
        {
            var (circuit, layout) = layouts[i % layouts.Count];
            // Combines each circuit with every weather and mode.
            var combinationIndex = i / layouts.Count + i;
            // The result is -1 for a dry race, otherwise an index into the weather curves. Without
            // an option, the combinations 3, 7 and 11 get the curves 0, 1 and 2, all others up to
            // 11 are dry. For "all" with 3 curves, the combinations 0 to 3 become -1, 0, 1 and 2.
            var curve = weather switch
            {
                null => combinationIndex % 4 == 3 ? combinationIndex / 4 % weatherCurveCount : -1,
                AllRainyWeatherKeyword => combinationIndex % weatherCurveCount,
                AllValuesKeyword => combinationIndex % (weatherCurveCount + 1) - 1,
                _ => baseRaceDefinition.WeatherCurve,
            };
            // Copies the base definition, so races that run at the same time do not change each
            // other's settings.
            return baseRaceDefinition with
            {
                Circuit = circuit,
                Layout = layout,
                WeatherCurve = curve,
                RuleSet = mode == AllValuesKeyword
                    ? ruleSetNames[combinationIndex % ruleSetNames.Length]
                    : baseRaceDefinition.RuleSet,
            };
        }

        // Filled by several threads, but each race owns the element with its number, so no lock is
        // needed. Parallel.For returns after all are set.
        var results = new Result[races];
        var stopwatch = Stopwatch.StartNew();
        // The seed is the first seed plus the race number: with --seed 100, race 7 runs with seed
        // 107. A batch can thus be repeated or continued from another seed.
        Parallel.For(0, races, OneRacePerCore, i => results[i] = RunRace(ChooseSetup(i), firstSeed + i));
        Console.WriteLine($"{races} races in {stopwatch.Elapsed.TotalSeconds:0.0} s\n");

        PrintTeamStatistics(results);
        PrintRaceStatistics(results);
        // Only races without a fault may be passed on, because Excitement is null after an
        // exception.
        PrintExcitement([.. results.Where(result => result.SimulationFault == null)], firstSeed);
        // A curve index of 0 or more marks rain. The index is used below to look up the curve's
        // name, so dry races with -1 must not get through.
        PrintRainStatistics([
            .. results.Where(result => result.SimulationFault == null && result.Setup.WeatherCurve >= 0)
        ]);
        return PrintSimulationFaults(results) ? 1 : 0;
    }

    /// <summary>
    /// Runs on a worker thread and does not print. An exception becomes a Result, so that one
    /// broken race does not cost the others; a CommandException is let through, as it concerns the
    /// command and not the simulation.
    /// </summary>
    private static Result RunRace(RaceDefinition setup, int seed)
    {
        // Written in the form of command-line arguments, because PrintSimulationFaults puts it
        // after "--circuit" to show how the race can be repeated. Layout 2, for example, becomes
        // C.
        var name =
            $"{setup.Circuit}/{(char)('A' + setup.Layout)} --mode {setup.RuleSet} --weather {setup.WeatherCurve} --seed {seed}";
        try
        {
            var race = new HeadlessRace(setup, new TeamGeneratorOptions(), seed);
            var recorder = new RaceRecorder(race);
            // The recorder sees the race while it runs. What it counts, such as overtakes, could
            // not be read from the final standings.
            race.RunToEnd(recorder.Update);
            // Stays entered while the Result is built, as the constructor still reads cars,
            // drivers and timers of this race.
            using var _ = race.Context.Enter();
            return new Result(race, recorder, setup, name);
        }
        catch (Exception error) when (error is not CommandException)
        {
            // The message alone is the fault, without the seed or circuit, so that equal failures
            // in different races fall into one group.
            return new Result(setup, name, error.Message);
        }
    }

    /// <summary>
    /// Lists each layout as a pair of its circuit and its position among the venue's layouts.
    /// Neighbouring races therefore go through one venue's layouts before the next venue.
    /// </summary>
    private static List<(Circuit.ECircuit, int)> GetAllLayouts() =>
    [
        .. CircuitArguments.ReadAllVenues()
            .SelectMany(venue => venue.Layouts.Select((_, layout) => (venue.Circuit, layout)))
    ];

    private static void PrintTeamStatistics(Result[] results)
    {
        Console.WriteLine(TerminalColours.FormatHeading("Team")
            + TerminalColours.FormatFaint("          wins   podiums   average place   best first"));
        foreach (var team in TeamGenerator.TeamNames)
        {
            // Contains one entry per car, not per race: a team with two cars has two places in a
            // race, and both count for podiums and the average.
            var places = results.SelectMany(result => result.Places.Where(place => place.Team == team)).ToArray();
            // Average would throw on an empty sequence, for example for a team name that did not
            // take part.
            if (places.Length == 0) continue;
            var wins = places.Count(place => place.Place == 1);
            // Full length is 40 blocks for a team that wins every race. The integer division
            // rounds down, so 12 wins in 500 races, or 0.96 blocks, show none.
            Console.WriteLine(
                $"{team,-12}{wins,6}{places.Count(place => place.Place <= 3),10}{places.Average(place => place.Place),16:0.0}   {new string('█', wins * 40 / results.Length)}");
        }
        Console.WriteLine();
    }

    private static void PrintRaceStatistics(Result[] results)
    {
        var finishedRaces = results.Where(result => result.SimulationFault == null).ToArray();
        if (finishedRaces.Length == 0) return;
        // Splits by the sign of the curve index. The split matters only for the rows about stops,
        // as rain changes how often cars need other tyres.
        var dryRaces = finishedRaces.Where(result => result.Setup.WeatherCurve < 0).ToArray();
        var wetRaces = finishedRaces.Where(result => result.Setup.WeatherCurve >= 0).ToArray();

        Console.WriteLine(TerminalColours.FormatHeading("In a race")
            + TerminalColours.FormatFaint("                average      5 %   median     95 %"));
        PrintDistribution("laps", finishedRaces, result => result.LapCount);
        PrintDistribution("winner's time, s", finishedRaces, result => result.SecondsUntilWinnerFinished);
        PrintDistribution("gap to second, s", finishedRaces, result => result.SecondsFromWinnerToRunnerUp);
        PrintDistribution("last car's gap, s", finishedRaces, result => result.SecondsFromWinnerToLastCar);
        PrintDistribution("best laps apart, %", finishedRaces, result => result.BestLapSpreadPercent);
        PrintDistribution("passes", finishedRaces, result => result.OvertakeCount);
        PrintDistribution("changes of lead", finishedRaces, result => result.LeadChangeCount);
        PrintDistribution("stops of a car, dry", dryRaces, result => result.PitStopsPerCar);
        PrintDistribution("stops of a car, wet", wetRaces, result => result.PitStopsPerCar);
        PrintDistribution("retirements", finishedRaces, result => result.Retirements);
        // The groups overlap: a win from pole also counts as one from the first three, so the
        // shares do not add up to 100 %.
        Console.WriteLine(
            $"\nWon from pole {FormatShare(finishedRaces, result => result.WinnersGridPlace == 1)}, from the first three {FormatShare(finishedRaces, result => result.WinnersGridPlace <= 3)}, from below tenth {FormatShare(finishedRaces, result => result.WinnersGridPlace > 10)}");
        Console.WriteLine(
            $"With a virtual safety car {FormatShare(finishedRaces, result => result.SafetyCarCount > 0)}, with two {FormatShare(finishedRaces, result => result.SafetyCarCount > 1)}");
        Console.WriteLine(
            $"Without overtakes {FormatShare(finishedRaces, result => result.OvertakeCount == 0)}, without retirements {FormatShare(finishedRaces, result => result.Retirements == 0)}");
    }

    /// <summary>
    /// Prints how exciting the races are. The targets are explained in <c>content/simulation/README.md</c>.
    /// </summary>
    private static void PrintExcitement(Result[] finishedRaces, int seed)
    {
        if (finishedRaces.Length == 0) return;
        // Races without a safety car cannot have overtakes under one. Including them would pull
        // the mean towards zero, and the target would look met.
        var racesWithSafetyCar = finishedRaces.Where(result => result.SafetyCarCount > 0).ToArray();
        var racesWithYellowFlag = finishedRaces.Where(result => result.YellowFlagCount > 0).ToArray();
        // The null check is left to the caller, which passes only races without a fault.
        var excitementByRace = Array.ConvertAll(finishedRaces, result => result.Excitement!);
        // Counts how many races each strategy won, most wins first. Every race here has a winning
        // strategy, so the first entry exists.
        var wins = excitementByRace.CountBy(race => race.WinningStrategy).OrderByDescending(strategy => strategy.Value)
            .ToArray();
        // Holds the strategies of all cars, not only of the winners, and returns an empty group
        // for an unknown key.
        var usesByStrategy = excitementByRace.SelectMany(race => race.Strategies).ToLookup(strategy => strategy);
        var carCount = excitementByRace.Sum(race => race.Strategies.Length);
        // Sums both parts over all races and divides later. Averaging the percentages of single
        // races would give a race with one case as much weight as a race with ten.
        var successOfPittingEarlier = (Won: excitementByRace.Sum(race => race.PlacesWonByPittingBeforeRival.Won),
            All: excitementByRace.Sum(race => race.PlacesWonByPittingBeforeRival.All));
        var successOfPittingLater = (Won: excitementByRace.Sum(race => race.PlacesWonByPittingAfterRival.Won),
            All: excitementByRace.Sum(race => race.PlacesWonByPittingAfterRival.All));

        Console.WriteLine(TerminalColours.FormatHeading("\nThe racing")
            + TerminalColours.FormatFaint("                                    mean        target"));
        // If no race had a safety car, Mean returns NaN and the line is still printed.
        Line("overtakes under the virtual safety car",
            Mean(racesWithSafetyCar, result => result.OvertakeCountUnderSafetyCar), "1 or less");
        Line("overtakes under yellow", Mean(racesWithYellowFlag, result => result.OvertakeCountUnderYellowFlag),
            "1 or less");
        Line("races with the first lap the fastest, %",
            Mean(finishedRaces, result => result.Excitement!.IsFirstLapFastest ? 100 : 0), "below 15");
        Line("first to tenth at the finish, s",
            Mean(finishedRaces, result => result.Excitement!.SecondsFromWinnerToTenth), "below 20");
        Line("first to last, s", Mean(finishedRaces, result => result.Excitement!.SecondsFromWinnerToLast), "below 36");
        Line("cars within a second of the next",
            Mean(finishedRaces, result => result.Excitement!.CarCountWithinASecondOfNext), "7 or more");
        Line("changes of the lead", Mean(finishedRaces, result => result.LeadChangeCount), "6 or more");
        // Shows how far one strategy dominates. The note puts its share of wins beside its share
        // of cars: 40 % of the wins from 40 % of the cars means it is popular, while 40 % from 10
        // % means it is better than the rest.
        Line("wins with the best strategy, %", 100.0 * wins[0].Value / finishedRaces.Length, "below 40", string.Join(
            "; ", wins.Take(4).Select(strategy =>
                $"{strategy.Key} {100.0 * strategy.Value / finishedRaces.Length:0} % of the wins, {100.0 * usesByStrategy[strategy.Key].Count() / carCount:0} % of the cars")));
        // This line and the next are read together: the target text runs on from "more than" to
        // "this", so their order must stay. Without any case the division of doubles gives NaN.
        Line("ahead after stopping a lap earlier, %", 100.0 * successOfPittingEarlier.Won / successOfPittingEarlier.All,
            "more than", $"of {successOfPittingEarlier.All}");
        Line("ahead after stopping a lap later, %", 100.0 * successOfPittingLater.Won / successOfPittingLater.All,
            "this", $"of {successOfPittingLater.All}");
        Line("cars on the most common strategy",
            Mean(finishedRaces, result => result.Excitement!.CarCountWithCommonestStrategy), "below 12");
        Line("stops in the busiest lap", Mean(finishedRaces, result => result.Excitement!.PitStopCountInBusiestLap),
            "below 14");
        // Binds the array only if it has an element. That also protects the remainder below, which
        // would otherwise divide by zero.
        if (Array.FindAll(finishedRaces, result => result.Setup.WeatherCurve < 0) is { Length: > 0 } dryRaces)
        {
            // Compares only dry races, because in the rain each car drives its best lap at
            // another moment, when the track may be wetter or drier.
            Line("slowest best lap against the fastest, %", Mean(dryRaces, result => result.BestLapSpreadPercent),
                "7 or less");
            // Uses the median, because bad luck occasionally costs one of the two strategies half a minute.
            var secondsLostByExtraPitStop = new double[TwoStopStrategyMeasurementCount];
            // Races that differ only in their seed share a definition, so each definition is
            // listed once and gets about the same number of measurements.
            var raceSetups = dryRaces.Select(result => result.Setup).Distinct().ToArray();
            // Takes the definitions in turn and gives each measurement its own seed. If there are
            // more than 64 definitions, only the first 64 are measured.
            Parallel.For(0, secondsLostByExtraPitStop.Length, OneRacePerCore,
                i => secondsLostByExtraPitStop[i] =
                    PitStopStrategyComparison.MeasureSecondPitStopLoss(raceSetups[i % raceSetups.Length], seed + i));
            // Measurements without a finite result are removed before sorting, because NaN would
            // sort to the front and shift the median.
            double[] sortedSecondsLostByExtraPitStop = [.. secondsLostByExtraPitStop.Where(double.IsFinite).Order()];
            // Takes the middle element, or the upper of the two middle ones: index 32 of 64. NaN
            // stands for no usable measurement.
            Line("cost of a second stop, s",
                sortedSecondsLostByExtraPitStop.Length > 0
                    ? sortedSecondsLostByExtraPitStop[sortedSecondsLostByExtraPitStop.Length / 2]
                    : double.NaN, "below 4");
        }

        static void Line(string name, double value, string target, string note = "") =>
            Console.WriteLine($"  {name,-42}{value,8:0.0}   {target,-12}{TerminalColours.FormatFaint(note)}");
    }

    /// <summary>Prints whether changing weather splits the field, or brings all cars into the pits at once.</summary>
    private static void PrintRainStatistics(Result[] wetRaces)
    {
        if (wetRaces.Length == 0) return;
        Console.WriteLine(TerminalColours.FormatHeading("\nThe rain            races")
            + " same strategy  busiest lap   stops   last, s    won from below tenth");
        // Prints one row for each curve that occurred, in the order of the curve indexes, so rows
        // of different batches can be compared.
        foreach (var races in wetRaces.GroupBy(result => result.Setup.WeatherCurve).OrderBy(races => races.Key)
            .Select(races => races.ToArray()))
        {
            Console.WriteLine(
                $"  {RaceBalancingValues.WeatherCurveNames[races[0].Setup.WeatherCurve],-18}{races.Length,5}{Mean(races, result => result.Excitement!.CarCountWithCommonestStrategy),14:0.0}{Mean(races, result => result.Excitement!.PitStopCountInBusiestLap),13:0.0}{Mean(races, result => result.PitStopsPerCar),8:0.0}{Mean(races, result => result.Excitement!.SecondsFromWinnerToLast),10:0.0}{FormatShare(races, result => result.WinnersGridPlace > 10),24}");
        }
    }

    /// <summary>
    /// Values that are not finite are left out instead of making the whole mean NaN. Without any
    /// value the result is NaN, which the table prints as it is.
    /// </summary>
    private static double Mean(Result[] results, Func<Result, double> value) =>
        results.Select(value).Where(double.IsFinite).DefaultIfEmpty(double.NaN).Average();

    /// <summary>
    /// Prints one row with the average and three marks of the sorted values. An empty group prints
    /// no row, as it has neither.
    /// </summary>
    private static void PrintDistribution(string name, Result[] results, Func<Result, double> value)
    {
        if (results.Length == 0) return;
        var values = results.Select(value).Order().ToArray();
        // The index is cut to a whole number, so the mark is always a value that occurred. With 10
        // values, the 5 % mark is index 0, the median index 4 and the 95 % mark index 8.
        double At(double share) => values[(int)((values.Length - 1) * share)];
        Console.WriteLine($"  {name,-22}{values.Average(),9:0.0}{At(0.05),9:0.0}{At(0.5),9:0.0}{At(0.95),9:0.0}");
    }

    /// <summary>
    /// Rounds to whole percent: 1 of 500 races shows as 0 %. The array must not be empty, which the
    /// callers check.
    /// </summary>
    private static string FormatShare(Result[] results, Func<Result, bool> isCounted) =>
        $"{100.0 * results.Count(isCounted) / results.Length:0} %";

    /// <summary>
    /// Prints faults and logged problems, the most frequent first, and returns true only for
    /// faults; logged problems alone leave the exit code at 0.
    /// </summary>
    private static bool PrintSimulationFaults(Result[] results)
    {
        var failedRaces = results.Where(result => result.SimulationFault != null).ToArray();
        foreach (var group in failedRaces.GroupBy(result => result.SimulationFault)
            .OrderByDescending(group => group.Count()))
            Console.WriteLine(TerminalColours.Bad($"\n{group.Count()} races: {group.Key}")
                + $"\n  first: ./sim race --circuit {group.First().Name}");
        // Counts lines and not races, so a race that logs the same message often can lead the
        // list. Only the ten most frequent messages are shown.
        foreach (var group in results.SelectMany(result => result.LoggedProblems).GroupBy(line => line)
            .OrderByDescending(group => group.Count()).Take(10))
            Console.WriteLine(TerminalColours.FormatHeading($"\n{group.Count()} times in the log: ") + group.Key);
        return failedRaces.Length > 0;
    }

    /// <summary>
    /// Keeps the figures of one race after the race itself is no longer needed. All values are set
    /// in the constructors, so the printing methods can share the results freely.
    /// </summary>
    private sealed class Result
    {
        /// <summary>
        /// For a race that ended in an exception. Its numbers stay 0, its lists empty and
        /// Excitement null.
        /// </summary>
        public Result(RaceDefinition setup, string name, string fault)
        {
            Setup = setup;
            Name = name;
            SimulationFault = fault;
        }

        /// <summary>
        /// Reads the race at its end and must be called inside the race's context. The empty text
        /// passed on is a placeholder until the places have been checked.
        /// </summary>
        public Result(HeadlessRace race, RaceRecorder recorder, RaceDefinition setup, string name) : this(setup, name,
            "")
        {
            var standings = race.Session.standings;
            var results = race.BuildResults();
            var places = results.Results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).Order();
            // Places of 1, 2, 2, 4 fail against 1, 2, 3, 4, as do too few or too many entries. The
            // other figures are filled in even so.
            SimulationFault = places.SequenceEqual(Enumerable.Range(1, VehicleManager.maxVehicleCount))
                ? null
                : "places 1 to 20 are not taken once each";

            var winner = standings[0];
            // Cars that dropped out have no comparable finishing time, so the gaps and best laps
            // are taken from the remaining ones, still in finishing order.
            var finishers = standings.Where(car => !car.behaviourManager.isOutOfRace).ToArray();
            Places = [.. standings.Select(car => (car.driver.GetTeam()!.playfabID, car.standingsPosition))];
            LapCount = race.Session.lapCount;
            SecondsUntilWinnerFinished = winner.timer.sessionTime;
            // With fewer than two finishers there is no gap, and 0 is stored.
            SecondsFromWinnerToRunnerUp =
                finishers.Length > 1 ? finishers[1].timer.sessionTime - winner.timer.sessionTime : 0;
            SecondsFromWinnerToLastCar =
                finishers.Length > 0 ? finishers[^1].timer.sessionTime - winner.timer.sessionTime : 0;
            // Leaves out cars without a valid lap time; a 0 would become the minimum and the
            // divisor.
            var best = finishers.Select(car => car.timer.GetFastestLapTime()).Where(time => time > 0).ToArray();
            // Compares the slowest car's best lap with the fastest: 80 s and 84 s give 5 %. It
            // measures pace, not the gaps at the finish.
            BestLapSpreadPercent = best.Length > 0 ? 100 * (best.Max() / best.Min() - 1) : 0;
            OvertakeCount = recorder.OvertakeCount;
            OvertakeCountUnderSafetyCar = recorder.OvertakeCountUnderSafetyCar;
            OvertakeCountUnderYellowFlag = recorder.OvertakeCountUnderYellowFlag;
            YellowFlagCount = recorder.YellowFlagCount;
            Excitement = new RaceExcitement(race);
            LeadChangeCount = recorder.LeadChangeCount;
            // Averages over all cars, including those that dropped out, and so can be a fraction
            // such as 1.4.
            PitStopsPerCar = standings.Average(car => car.timer.stops);
            Retirements = recorder.Retirements;
            SafetyCarCount = recorder.SafetyCarCount;
            WinnersGridPlace = winner.stats.qualifyingPosition;
            // Cuts off the time before "[Sim]", so that equal messages can be counted together.
            LoggedProblems =
            [
                .. race.LoggedProblems.Select(line =>
                    line.Contains("[Sim]") ? line[(line.IndexOf("[Sim]", StringComparison.Ordinal) + 6)..] : line)
            ];
        }

        public RaceDefinition Setup { get; }
        public string Name { get; }
        /// <summary>
        /// Null marks a usable race. The filters test for null, so an empty text would count as a
        /// fault.
        /// </summary>
        public string? SimulationFault { get; }
        /// <summary>
        /// Starts empty, so PrintTeamStatistics can go through failed races without a check.
        /// </summary>
        public (string Team, int Place)[] Places { get; } = [];
        public string[] LoggedProblems { get; } = [];
        public int LapCount { get; }
        public double SecondsUntilWinnerFinished { get; }
        public double SecondsFromWinnerToRunnerUp { get; }
        public double SecondsFromWinnerToLastCar { get; }
        public double BestLapSpreadPercent { get; }
        public int OvertakeCount { get; }
        public int OvertakeCountUnderSafetyCar { get; }
        public int OvertakeCountUnderYellowFlag { get; }
        public int YellowFlagCount { get; }
        /// <summary>
        /// Null after an exception; the methods that use it rely on their callers to filter such
        /// races out.
        /// </summary>
        public RaceExcitement? Excitement { get; }
        public int LeadChangeCount { get; }
        public double PitStopsPerCar { get; }
        public int Retirements { get; }
        public int SafetyCarCount { get; }
        public int WinnersGridPlace { get; }
    }
}
