using System.Diagnostics;
using VLTShared;

namespace SimTool;

public sealed class RaceCommand : ISimCommand
{
    public string Name => "race";
    public string Summary => "Runs a whole race";
    public string Usage => "--circuit C --laps N --seed N";

    public int Run(Arguments a)
    {
        var circuit = a.Circuit();
        var laps = a.Number("laps", 10);
        var seed = a.Number("seed", 1);
        a.RequireAllRead();
        var clock = Stopwatch.StartNew();
        var race = new HeadlessRace(new RaceSetup(circuit) { Laps = laps }, new FieldOfTeams(), seed);
        Console.WriteLine($"set up {clock.Elapsed.TotalMilliseconds:0} ms, laps {race.Session.lapCount}");
        clock.Restart();
        var next = 0f;
        try
        {
            race.RunToEnd(() =>
            {
                if (race.Seconds < next) return;
                next += 10;
                if (race.Seconds > 400) return;
                using var _ = race.Context.Enter();
                var c = race.Race.vehicleManager.vehicles[0];
                Console.WriteLine($"{race.Seconds,5:0} {race.Session.flag} lap {c.timer.lap} {c.pathState.stateType} {c.pathController.currentPathType} g{c.pathController.GetPreviousGate()?.id} v {c.speed:0.0} want {c.speedManager.desiredSpeed:0.0} ps {c.pathController.GetCurrentPath().pathSpace:0.00} {c.behaviourManager.currentBehaviourType} pos {c.standingsPosition}");
            });
        }
        catch (TimeoutException e) { Console.WriteLine(e.Message); }
        Console.WriteLine($"ran {clock.Elapsed.TotalMilliseconds:0} ms, {race.Seconds:0} s");
        foreach (var line in race.Complaints.Take(20)) Console.WriteLine(line);
        foreach (var c in race.Session.standings)
            Console.WriteLine($"{c.standingsPosition,2} {c.driver.GetTeam()!.playfabID,-10} grid {c.stats.qualifyingPosition,2} laps {c.timer.lap} time {c.timer.sessionTime:0.0} best {c.timer.GetFastestLapTime():0.00} stops {c.timer.stops} ov {c.stats.overtakes}/{c.stats.overtakesComplete} {c.behaviourManager.currentBehaviourType} {string.Join(' ', c.timer.lapData.Select(l => l.time.ToString("0.0")))}");
        return 0;
    }
}
