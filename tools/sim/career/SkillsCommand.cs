/*
 * Prints one row for each circuit and layout on which championships race, with the value of each
 * skill and statistics of the races. Run groups the calendar and starts Race in parallel for every
 * seed. Race first drives an unchanged race for the statistics, and for some seeds adds a pair of
 * races in which all changes are mirrored. Both results go into the circuit's Figures, which sums
 * them under a lock and formats the row once all races are done.
 */
using Career;
using VLTShared;

namespace SimTool;

public sealed class SkillsCommand : ISimCommand
{
    /// <summary>
    /// The distance between the two runs of a pair, not the change in one of them: a skill is 15
    /// points up in one run and 15 down in the other.
    /// </summary>
    private const int Difference = 30;

    /// <summary>The reliability that cars have halfway through the career. Above 85, part of a change would be cut off at 100.</summary>
    private const int UsualReliability = 80;

    /// <summary>
    /// The index of "qualify" in Skills. It has to move along if the order changes.
    /// </summary>
    private const int Qualifying = 5;
    /// <summary>
    /// The order is a contract: the columns of the sign table, the sums in Figures and the numbers
    /// passed to Change all use these indexes.
    /// </summary>
    private static readonly string[] Skills = ["attack", "defend", "smooth", "pace", "starts", "qualify", "reliab"];

    public string Name => "skills";
    public string Summary => "Measures what better drivers and cars gain on each championship circuit, and how its races develop.";
    public string Usage => """
        --races N                  races on each circuit (300)
        --circuit C --layout N     only this one
        --championship N           only races of this championship
        --cores N                  races at the same time (2)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 300);
        var only = arguments.Has("circuit") ? (int)arguments.Circuit() : (int?)null;
        var layout = arguments.Number("layout");
        var championship = arguments.Number("championship");
        var cores = arguments.Number("cores", 2);
        arguments.RequireAllRead();

        var content = new CareerContent();
        // Lists every race of every championship, then groups by circuit and layout. A circuit
        // that several championships visit thus gets one row, and its entries keep their own
        // championship and series.
        var calendar = content.Ladder.Series.SelectMany(series => series.Championships.Select(id => (Series: series.ID, Championship: content.Championship(id)!)))
            .Where(entry => championship == null || entry.Championship.ID == championship)
            .SelectMany(entry => entry.Championship.Races.Select((race, number) => new Entry(entry.Series, entry.Championship, number, race.circuit, race.layout)))
            .Where(entry => (only == null || entry.Circuit == only) && (layout == null || entry.Layout == layout))
            .GroupBy(entry => (entry.Circuit, entry.Layout)).OrderBy(circuit => circuit.Key).ToArray();
        if (calendar.Length == 0) throw new CommandException("No championship has a race on this circuit.");

        Console.WriteLine($"Points a race that a driver gains from {Difference} more points of a skill, with the margin of error (±); then statistics of the races");
        Console.WriteLine($"{"",-16}{string.Concat(Skills.Select(skill => $"{skill,8}"))}   ±      pole wins %  favourite %  passes  places moved  first to last, s  out");
        foreach (var circuit in calendar)
        {
            var figures = new Figures();
            // The seeds 0 to races - 1 identify the races. Sums are added in the order in which
            // threads finish, but each race depends only on its seed.
            Parallel.For(0, races, new() { MaxDegreeOfParallelism = cores }, seed => Race(content, [.. circuit], seed, figures));
            Console.WriteLine($"{(Circuit.ECircuit)circuit.Key.Circuit + "/" + (char)('A' + circuit.Key.Layout),-16}{figures}");
        }
        return 0;
    }

    private static void Race(CareerContent content, Entry[] entries, int seed, Figures figures)
    {
        // The seed picks the entry in turn, and its quotient decides about the comparison. With
        // three entries, seeds 0 to 2 are compared, 3 to 11 are not, and 12 to 14 are again. Seed
        // 0 is always compared, so one race is enough for a row.
        var entry = entries[seed % entries.Length];
        var race = Field().Prepare(entry.Race);
        var recorder = new RaceRecorder(race);
        race.RunToEnd(recorder.Look);
        figures.AddPlain(race, recorder, entry.Championship.ID);
        // Only every fourth race is also used for the comparison below, from each championship in turn.
        if (seed / entries.Length % 4 != 0) return;

        // Runs the race twice, the second time with every skill changed the other way, so that differences between cars and teams
        // cancel out. Only one team gets better or worse at qualifying, because that shows only against others who stay as they are.
        var random = new Dice("skills", seed);
        // One row for each car: team t has the rows 2t and 2t + 1. The extra team is the reference
        // team.
        var signs = new int[2 * (ComputerTeams.Count + 1), Skills.Length];
        var qualifier = random.Next(ComputerTeams.Count + 1);
        for (var car = 0; car < signs.GetLength(0); car++)
            for (var skill = 0; skill < Skills.Length; skill++)
                signs[car, skill] = skill == Qualifying && car / 2 != qualifier ? 0 : random.Chance(50) ? 1 : -1;
        // The point lists are in the same order of cars as the rows of the signs, which AddPair
        // relies on.
        figures.AddPair(signs, Points(1), Points(-1));

        // Builds a new field on every call, since Points changes the stats of its teams. The same
        // seed is used each time, so that the runs of a pair start from the same field.
        FieldWithReferenceTeam Field() => new(content, entry.Championship, entry.Series, seed);

        int[] Points(int direction)
        {
            var field = Field();
            for (var car = 0; car < signs.GetLength(0); car++)
            {
                var team = field.Teams[car / 2].Stats;
                var (driver, machine) = car % 2 == 0 ? (team.Driver1Stats!, team.Car1Stats!) : (team.Driver2Stats!, team.Car2Stats!);
                // Gives 15, -15 or, for a car whose qualifying stays as it is, 0.
                int Change(int skill) => direction * signs[car, skill] * Difference / 2;
                driver.OV += Change(0);
                driver.DF += Change(1);
                driver.SM += Change(2);
                driver.SP += Change(3);
                driver.RS += Change(4);
                driver.QL += Change(Qualifying);
                // The overall rating follows the mean of the six driver skills. Four skills up and
                // two down give 30 / 6 = 5 points. Reliability, index 6, belongs to the car and is
                // left out.
                driver.OR += (int)Math.Round(Enumerable.Range(0, 6).Sum(Change) / 6.0);
                // Replaces the car's reliability instead of adding to it, so every car has either
                // 95 or 65.
                machine.REL = UsualReliability + Change(6);
                // The team's qualifying values Q1 and Q2 move by as much as the skill of the
                // driver concerned. All of this has to be done before Prepare.
                if (car % 2 == 0) team.Q1 += Change(Qualifying);
                else team.Q2 += Change(Qualifying);
            }
            var changed = field.Prepare(entry.Race);
            changed.RunToEnd();
            var results = changed.BuildResults().Results;
            var table = content.Points(Career.GameEnums.PointsDistribution.All)!;
            // Goes through the teams of the field, not through the results, because results may
            // come in another order. Each team yields its first car, then its second, which
            // matches the rows of the signs.
            return [.. field.Teams.Select(team => Array.Find(results, result => result.ID == team.Id)!)
                .SelectMany(result => new[] { table.PointsFor(result.D1Pos), table.PointsFor(result.D2Pos) })];
        }
    }

    /// <summary>
    /// Race is the index of the race within its championship, as Prepare expects it.
    /// </summary>
    private sealed record Entry(int Series, ChampionshipData Championship, int Race, int Circuit, int Layout);

    private sealed class Figures
    {
        private readonly double[] _gain = new double[Skills.Length];
        private readonly int[] _cars = new int[Skills.Length];
        private double _squares, _poles, _favourites, _passes, _moved, _gap, _out;
        private int _races;

        public void AddPlain(HeadlessRace race, RaceRecorder recorder, int championship)
        {
            // The context of the race stays entered until the method ends, so it covers the
            // standings as well as the gap.
            using var _ = race.Context.Enter();
            var standings = race.Session.standings;
            // The favourite is the computer team with the highest strength rank; the reference
            // team is not considered.
            var favourite = Enumerable.Range(1, ComputerTeams.Count).MaxBy(rival => ComputerTeams.StrengthRank(championship, rival));
            var gap = new RaceFigures(race).GapToLast;
            lock (_gain)
            {
                _races++;
                if (standings[0].stats.qualifyingPosition == 1) _poles++;
                if (standings[0].driver.GetTeam()!.playfabID == ComputerTeams.Id(championship, favourite)) _favourites++;
                _passes += recorder.Passes;
                _moved += standings.Average(car => Math.Abs(car.standingsPosition - car.stats.qualifyingPosition));
                _gap += gap;
                _out += recorder.Retirements;
            }
        }

        public void AddPair(int[,] signs, int[] better, int[] worse)
        {
            lock (_gain)
                for (var car = 0; car < better.Length; car++)
                {
                    // Multiplied by a sign, this becomes the gain from having more of that skill.
                    // A car with less attack in the first run that scores 4 points there and 10 in
                    // the second has a difference of -6, which counts as +6 for attack. The
                    // effects of its other skills cancel out over many cars, as their signs are
                    // random.
                    var difference = better[car] - worse[car];
                    _squares += difference * difference;
                    for (var skill = 0; skill < Skills.Length; skill++)
                    {
                        _gain[skill] += signs[car, skill] * difference;
                        // A sign of 0 is not counted, so "qualify" is averaged over only two cars
                        // in each pair.
                        _cars[skill] += Math.Abs(signs[car, skill]);
                    }
                }
        }

        public override string ToString()
        {
            var gains = string.Concat(Skills.Select((_, skill) => $"{_gain[skill] / _cars[skill],8:0.0}"));
            // The margin is the root of the summed squares divided by the number of cars. Attack
            // never has the sign 0, so its count includes every car: 1500 cars with a mean square
            // of 100 give 387 / 1500, about 0.3 points.
            return $"{gains}   {Math.Sqrt(_squares) / _cars[0],3:0.0}{100 * _poles / _races,13:0}{100 * _favourites / _races,13:0}{_passes / _races,8:0}{_moved / _races,14:0.0}{_gap / _races,18:0}{_out / _races,5:0.0}";
        }
    }
}
