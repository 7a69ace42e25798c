/*
 * Prints text tables about a race that has already been run, joining the session's final state
 * with the counts a RaceRecorder gathered on the way. Each public method writes one block to the
 * console and keeps no state for the next, so the caller picks the blocks and their order. Laps
 * are numbered from 1 in the output but from 0 in the arrays, hence the repeated subtraction of 1.
 * Colours and time formats come from shared helpers.
 */
using VLTShared;

namespace SimTool;

/// <summary>Prints the grid, the laps, the events and the result of a finished race.</summary>
public sealed class RaceReport(HeadlessRace race, RaceRecorder recorder)
{
    private readonly SessionManager _session = race.Session;
    /// <summary>
    /// Finishing order. DescribeGapToWinner relies on the winner being at index 0.
    /// </summary>
    private readonly List<RacingVehicle> _standings = race.Session.standings;

    public void PrintGrid()
    {
        Console.WriteLine(TerminalColours.FormatHeading("Grid"));
        // Puts two cars in a row: five cars give the rows 1 and 2, 3 and 4, then 5 alone.
        for (var i = 0; i < recorder.CarNamesByGridPlace.Count; i += 2)
        {
            var second = i + 1 < recorder.CarNamesByGridPlace.Count
                ? $"{i + 2,4}  {recorder.CarNamesByGridPlace[i + 1]}"
                : "";
            Console.WriteLine($"{i + 1,4}  {recorder.CarNamesByGridPlace[i],-14}{second}");
        }
        Console.WriteLine();
    }

    public void PrintLaps()
    {
        Console.WriteLine(TerminalColours.FormatHeading("Laps")
            + TerminalColours.FormatFaint("  leader           ahead by   fastest                 passes   stops"));
        for (var lap = 1; lap <= _session.lapCount; lap++)
        {
            // Reads the order in which the cars crossed the finish line at the end of the lap.
            if (_session.GetStartFinishGate()?.lapData is not { } gate) break;
            var carsAtLapEnd = gate[lap - 1];
            // No car has completed this lap, so there is no leader to read from the entries.
            if (carsAtLapEnd.index == 0) continue;

            var leader = carsAtLapEnd.entries[0];
            var gap = carsAtLapEnd.index > 1 ? $"{carsAtLapEnd.entries[1].time - leader.time,6:0.0} s" : "";
            // A car that did not get this far has no time for the lap and must be left out before
            // its data is indexed. MinBy returns null if no car remains.
            var fastestCar = _standings.Where(car => car.timer.lap >= lap)
                .MinBy(car => car.timer.lapData[lap - 1].time);
            var fastestLapText = fastestCar == null
                ? ""
                : $"{Format.Time(fastestCar.timer.lapData[lap - 1].time)} {RaceRecorder.Name(fastestCar)}";
            var stops = _standings.Sum(car => car.timer.pitstopData.Count(pitStop => pitStop.lapNumber == lap));
            Console.WriteLine(
                $"{lap,4}  {RaceRecorder.Name(leader.vehicle),-14} {gap,10}   {fastestLapText,-22}{recorder.OvertakesByLap[lap - 1],7}{(stops > 0 ? stops.ToString() : ""),8}");
        }
        Console.WriteLine();
    }

    public void PrintRaceEvents()
    {
        if (recorder.RaceEvents.Count == 0) return;
        Console.WriteLine(TerminalColours.FormatHeading("Moments"));
        foreach (var (lap, _, description) in recorder.RaceEvents) Console.WriteLine($"{lap,4}  {description}");
        Console.WriteLine();
    }

    public void PrintLapTimes()
    {
        Console.WriteLine(TerminalColours.FormatHeading("Lap times"));
        foreach (var car in _standings)
        {
            var laps = car.timer.lapData.Select((lap, i) =>
            {
                // Pads before colouring, so that the column width does not depend on what the
                // colouring adds to the text.
                var text = $"{Format.Time(lap.time),7}";
                // Comes before the pit stop check, so a fastest lap that also had a stop is still
                // shown as the best.
                if (lap == car.timer.fastestLap) return TerminalColours.Best(text);
                return car.timer.pitstopData.Exists(pitStop => pitStop.lapNumber == i + 1)
                    ? TerminalColours.FormatFaint(text)
                    : text;
            });
            Console.WriteLine($"{car.standingsPosition,4}  {RaceRecorder.Name(car),-12}{string.Concat(laps)}");
        }
        Console.WriteLine();
    }

    public void PrintClassification()
    {
        Console.WriteLine(TerminalColours.FormatHeading("Classification")
            + TerminalColours.FormatFaint("      grid        gap      best  passes  tyres, laps on each"));
        foreach (var car in _standings)
        {
            // A car that started eighth and finished fifth gets 3, a gain; the reverse gives -3, a
            // loss.
            var placesGained = car.stats.qualifyingPosition - car.standingsPosition;
            // Each branch is four characters wide before colouring, for example a plus sign, 3 and
            // two spaces, which keeps the columns after it aligned.
            var change = placesGained switch
            {
                > 0 => TerminalColours.Good($"+{placesGained,-3}"),
                < 0 => TerminalColours.Bad($"{placesGained,-4}"),
                _ => "    ",
            };
            var best = $"{Format.Time(car.timer.GetFastestLapTime()),8}";
            if (car == _session.GetVehicleWithFastestLap()) best = TerminalColours.Best(best);
            Console.WriteLine(
                $"{car.standingsPosition,4}  {RaceRecorder.Name(car),-14}{car.stats.qualifyingPosition,4} {change}{DescribeGapToWinner(car),9}  {best}{recorder.OvertakesByCar[car.id],8}  {Tyres(car)}");
        }
        Console.WriteLine();
    }

    public void PrintSummary()
    {
        var stops = _standings.Sum(car => car.timer.stops);
        Console.WriteLine(
            $"{stops} stops, {recorder.OvertakeCount} overtakes after the first lap ({recorder.OvertakesByLap[0]} in it), {Count(recorder.SafetyCarCount, "virtual safety car")}, {Count(recorder.Retirements, "retirement")}.");
        if (recorder.CloseDuelCount > 0)
            Console.WriteLine(
                $"Cars came close to each other {recorder.CloseDuelCount} times, at least {recorder.SmallestDistanceBetweenCars:0.0} m apart.");
        if (recorder.SpeedBoostCountsByKind.Count > 0)
            Console.WriteLine(
                $"Boosts: {string.Join(", ", recorder.SpeedBoostCountsByKind.Select(boost => $"{boost.Value} times {boost.Key}"))}.");
    }

    /// <summary>
    /// The order of the checks matters. A car that is out gets a word instead of a gap, and laps
    /// behind come before seconds: with the winner on lap 20 and a car on lap 18 the result is "2
    /// laps", because session times over different distances cannot be compared.
    /// </summary>
    private string DescribeGapToWinner(RacingVehicle car)
    {
        if (car.behaviourManager.isEliminated) return "out";
        if (car.behaviourManager.isOutOfRace) return "retired";
        var winner = _standings[0].timer;
        var behind = winner.lap - car.timer.lap;
        if (behind > 0) return Count(behind, "lap");
        return car.timer == winner
            ? Format.Time(winner.sessionTime)
            : $"+{Format.Time(car.timer.sessionTime - winner.sessionTime)}";
    }

    private static string Tyres(RacingVehicle car) => string.Join(' ',
        car.stints.GetStintsForSession(SessionDetails.SessionType.Race)
            .Select(stint => TerminalColours.Tyre(stint.tyreCompound, $"{stint.tyreCompound} {stint.lapCount}")));

    /// <summary>
    /// Gives "no laps", "1 lap" or "2 laps"; the noun has to form its plural with a plain s.
    /// </summary>
    private static string Count(int count, string noun) =>
        $"{(count == 0 ? "no" : count)} {noun}{(count == 1 ? "" : "s")}";
}
