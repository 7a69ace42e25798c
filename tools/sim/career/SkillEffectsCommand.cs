using Career;
using VLTShared;

namespace SimTool;

public sealed class SkillEffectsCommand : ISimCommand
{
    private const int SkillDifferenceBetweenRuns = 30;

    /// <summary>
    /// The reliability of all cars before this test raises or lowers it by 15 points. Cars have about this reliability
    /// halfway through the career. It must not be higher than 85, because 100 is the maximum.
    /// </summary>
    private const int BaselineReliability = 80;

    private const int Qualifying = 5;
    private static readonly string[] SkillNames = ["attack", "defend", "smooth", "pace", "starts", "qualify", "reliab"];

    public string Name => "skills";
    public string Summary =>
        "Measures what better drivers and cars gain on each championship circuit, and how its races develop.";
    public string Usage => """
        --races N                  races on each circuit (300)
        --circuit C --layout N     only this one
        --championship N           only races of this championship
        --cores N                  races at the same time (2)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 300);
        var requestedCircuit = arguments.HasOption("circuit") ? (int)arguments.Circuit() : (int?)null;
        var layout = arguments.Number("layout");
        var championship = arguments.Number("championship");
        var maxParallelRaces = arguments.Number("cores", 2);
        arguments.RejectUnreadArguments();

        var content = new GameContent();
        var racesByCircuit = content.Ladder.Series.SelectMany(series =>
                series.Championships.Select(id => (Series: series.ID, Championship: content.Championship(id)!)))
            .Where(entry => championship == null || entry.Championship.ID == championship)
            .SelectMany(entry => entry.Championship.Races.Select((race, number) =>
                new CalendarRace(entry.Series, entry.Championship, number, race.circuit, race.layout)))
            .Where(entry => (requestedCircuit == null || entry.Circuit == requestedCircuit)
                && (layout == null || entry.Layout == layout))
            .GroupBy(entry => (entry.Circuit, entry.Layout)).OrderBy(circuit => circuit.Key).ToArray();
        if (racesByCircuit.Length == 0) throw new CommandException("No championship has a race on this circuit.");

        Console.WriteLine(
            $"Points a race that a driver gains from {SkillDifferenceBetweenRuns} more points of a skill, with the margin of error (±); then statistics of the races");
        Console.WriteLine(
            $"{"",-16}{string.Concat(SkillNames.Select(skill => $"{skill,8}"))}   ±      pole wins %  favourite %  passes  places moved  first to last, s  out");
        foreach (var circuit in racesByCircuit)
        {
            var statistics = new RaceStatistics();
            Parallel.For(0, races, new() { MaxDegreeOfParallelism = maxParallelRaces },
                seed => Race(content, [.. circuit], seed, statistics));
            Console.WriteLine(
                $"{(Circuit.ECircuit)circuit.Key.Circuit + "/" + (char)('A' + circuit.Key.Layout),-16}{statistics}");
        }
        return 0;
    }

    private static void Race(GameContent content, CalendarRace[] entries, int seed, RaceStatistics statistics)
    {
        var entry = entries[seed % entries.Length];
        var race = Field().Prepare(entry.Race);
        var recorder = new RaceRecorder(race);
        race.RunToEnd(recorder.Update);
        statistics.AddRace(race, recorder, entry.Championship.ID);
        // Measures the effect of skills only after every fourth race, because this takes two more races.
        if (seed / entries.Length % 4 != 0) return;

        // Measures the effect of skills by running the race twice more. For the first run, each
        // skill of each driver is raised or lowered at random. For the second run, it is changed the
        // other way. All other differences between the cars are the same in both runs, so the
        // difference between the results comes from the skills. The qualifying skill only changes in
        // one team, because its effect can't be seen if other teams qualify better or worse, too.
        var random = new Dice("skills", seed);
        var skillChanges = new int[2 * (ComputerTeams.Count + 1), SkillNames.Length];
        var indexOfTeamWithChangedQualifyingSkill = random.Next(ComputerTeams.Count + 1);
        for (var car = 0; car < skillChanges.GetLength(0); car++)
        for (var skill = 0; skill < SkillNames.Length; skill++)
        {
            if (skill == Qualifying && car / 2 != indexOfTeamWithChangedQualifyingSkill) continue;
            skillChanges[car, skill] = random.Chance(50) ? 1 : -1;
        }
        statistics.AddSkillEffects(skillChanges, Points(1), Points(-1));

        ChampionshipRaceBuilder Field() => new(content, entry.Championship, entry.Series, seed);

        int[] Points(int direction)
        {
            var field = Field();
            for (var car = 0; car < skillChanges.GetLength(0); car++)
            {
                var team = field.Teams[car / 2].Stats;
                var (driver, carStats) = car % 2 == 0
                    ? (team.Driver1Stats!, team.Car1Stats!)
                    : (team.Driver2Stats!, team.Car2Stats!);
                int GetChange(int skill) => direction * skillChanges[car, skill] * SkillDifferenceBetweenRuns / 2;
                driver.OV += GetChange(0);
                driver.DF += GetChange(1);
                driver.SM += GetChange(2);
                driver.SP += GetChange(3);
                driver.RS += GetChange(4);
                driver.QL += GetChange(Qualifying);
                driver.OR += (int)Math.Round(Enumerable.Range(0, 6).Sum(GetChange) / 6.0);
                carStats.REL = BaselineReliability + GetChange(6);
                if (car % 2 == 0)
                    team.Q1 += GetChange(Qualifying);
                else
                    team.Q2 += GetChange(Qualifying);
            }
            var raceWithSkillChanges = field.Prepare(entry.Race);
            raceWithSkillChanges.RunToEnd();
            var results = raceWithSkillChanges.BuildResults().Results;
            var table = content.Points(Career.GameEnums.PointsDistribution.All)!;
            return
            [
                .. field.Teams.Select(team => Array.Find(results, result => result.ID == team.Id)!)
                    .SelectMany(result => new[] { table.GetPoints(result.D1Pos), table.GetPoints(result.D2Pos) })
            ];
        }
    }

    private sealed record CalendarRace(int Series, ChampionshipData Championship, int Race, int Circuit, int Layout);

    private sealed class RaceStatistics
    {
        private readonly double[] _racePointsGainedBySkill = new double[SkillNames.Length];
        private readonly int[] _sampleCountsBySkill = new int[SkillNames.Length];
        private double _sumOfSquaredSkillEffects,
            _winFromPoleCount,
            _favouriteWinCount,
            _overtakeCount,
            _placeChangeSum,
            _firstToLastGapSecondsSum,
            _retirementCount;
        private int _raceCount;

        public void AddRace(HeadlessRace race, RaceRecorder recorder, int championship)
        {
            using var _ = race.Context.Enter();
            var standings = race.Session.standings;
            var strongestTeamNumber = Enumerable.Range(1, ComputerTeams.Count).MaxBy(computerTeamNumber =>
                ComputerTeams.GetWeakerTeamCount(championship, computerTeamNumber));
            var gap = new RaceExcitement(race).SecondsFromWinnerToLast;
            lock (_racePointsGainedBySkill)
            {
                _raceCount++;
                if (standings[0].stats.qualifyingPosition == 1) _winFromPoleCount++;
                if (standings[0].driver.GetTeam()!.playfabID == ComputerTeams.Id(championship, strongestTeamNumber))
                    _favouriteWinCount++;
                _overtakeCount += recorder.OvertakeCount;
                _placeChangeSum +=
                    standings.Average(car => Math.Abs(car.standingsPosition - car.stats.qualifyingPosition));
                _firstToLastGapSecondsSum += gap;
                _retirementCount += recorder.Retirements;
            }
        }

        public void AddSkillEffects(int[,] skillChanges, int[] pointsByCarWithChanges,
            int[] pointsByCarWithNegatedChanges)
        {
            lock (_racePointsGainedBySkill)
                for (var car = 0; car < pointsByCarWithChanges.Length; car++)
                {
                    var pointsDifference = pointsByCarWithChanges[car] - pointsByCarWithNegatedChanges[car];
                    _sumOfSquaredSkillEffects += pointsDifference * pointsDifference;
                    for (var skill = 0; skill < SkillNames.Length; skill++)
                    {
                        _racePointsGainedBySkill[skill] += skillChanges[car, skill] * pointsDifference;
                        _sampleCountsBySkill[skill] += Math.Abs(skillChanges[car, skill]);
                    }
                }
        }

        public override string ToString()
        {
            var gainsText = string.Concat(SkillNames.Select((_, skill) =>
                $"{_racePointsGainedBySkill[skill] / _sampleCountsBySkill[skill],8:0.0}"));
            return
                $"{gainsText}   {Math.Sqrt(_sumOfSquaredSkillEffects) / _sampleCountsBySkill[0],3:0.0}{100 * _winFromPoleCount / _raceCount,13:0}{100 * _favouriteWinCount / _raceCount,13:0}{_overtakeCount / _raceCount,8:0}{_placeChangeSum / _raceCount,14:0.0}{_firstToLastGapSecondsSum / _raceCount,18:0}{_retirementCount / _raceCount,5:0.0}";
        }
    }
}
