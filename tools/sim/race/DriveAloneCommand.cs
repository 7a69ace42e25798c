/*
 * Simulates one car alone on a layout, prints where it goes and how fast its laps are, and can
 * draw its line. The race is set up first: the pit stops are planned, the other cars are kept from
 * driving and each frame is limited to one step. The loop then records a point after every frame,
 * and the summary and the picture are made from these points.
 */
using VLTShared;

namespace SimTool;

public sealed class DriveAloneCommand : ISimCommand
{
    public string Name => "drive";
    public string Summary => "Drives one car alone around a circuit, and can draw its line.";
    public string Usage => """
        --circuit C --layout N     the circuit (name or number) and its layout (0)
        --laps N                   laps to drive (3)
        --pit N                    changes tyres at the end of lap N
        --seed N                   random seed, also for the car's team (1)
        --steps                    prints every step
        --draw FILE.png            draws the line, coloured by speed
        """;

    public int Run(Arguments arguments)
    {
        var circuit = arguments.Circuit();
        // Counts from 0, so 1 is layout B.
        var layout = arguments.Number("layout", 0);
        var laps = arguments.Number("laps", 3);
        // A value of 0 means no planned stop.
        var pitLap = arguments.Number("pit", 0);
        var seed = arguments.Number("seed", 1);
        var shouldPrintSteps = arguments.Flag("steps");
        var picture = arguments.Text("draw");
        arguments.RejectUnreadArguments();
        // Without any laps the loop would record nothing, and Max would throw on the empty line
        // below.
        if (laps < 1) throw new CommandException("--laps must be at least 1.");

        // Makes the race much longer than the distance that the car drives. Tyres are made to
        // last for a certain share of the race, so they hardly wear in these few laps.
        var race = new HeadlessRace(new RaceDefinition(circuit, layout) { Laps = Math.Max(10, 3 * laps) }, new(), seed);
        var car = race.Race.vehicleManager.vehicles[0];
        var stints = car.strategy.pitPlan.stints;
        // Overwrites the whole pit plan: only the first stint may end with a stop, on the lap
        // asked for. The others get a lap that is never reached, so the car makes no stops of its
        // own.
        for (var i = 0; i < stints.Count; i++)
            stints[i].lapToPitOn = i == 0 && pitLap > 0 ? pitLap : AIPitPlan.kLapNeverReached;
        race.LetOnlyThisCarDrive(car);
        // Needed for --steps, which prints once a frame, and for a finely drawn line.
        race.UseOneStepPerFrame();

        var drivenLine = new List<DrivenPosition>();
        var maxDistanceFromRacingLine = 0f;
        var previousRoadSection = "";
        // Also ends with the race, in case the car doesn't finish its laps.
        while (car.timer.lap < laps && !race.HasEnded)
        {
            race.RunFrame();
            var path = car.pathController.GetCurrentPath();
            // Leaves out the first 500 metres and all driving outside the racing state, such as in
            // the pits, so that the summary tells how far the car strays from the racing line in
            // normal driving.
            if (car.pathState.stateType == PathStateManager.StateType.Racing && car.distanceCovered > 500)
                maxDistanceFromRacingLine = Math.Max(maxDistanceFromRacingLine, Math.Abs(path.pathSpace));
            drivenLine.Add(new(car.transform.position, car.speed, car.pathState.IsInPitlaneArea()));

            var roadSection = $"{car.pathState.stateType}, {car.pathController.currentPathType}";
            // Prints only when the state or the path changes, which keeps the output short without
            // --steps.
            if (roadSection != previousRoadSection) Console.WriteLine($"{race.Seconds,7:0.0} s  {roadSection}");
            previousRoadSection = roadSection;
            if (shouldPrintSteps)
                Console.WriteLine(
                    $"{race.Seconds,7:0.00} s  gate {path.previousGateId,3}  {car.speed * 3.6f,5:0} km/h  {path.pathSpace,6:0.00}  {car.pedalState}");
            // Allows 300 simulated seconds a lap and 300 more, so 3 laps may take 1200. Without
            // this limit, a car that stands still could keep the loop running.
            if (race.Seconds > 300 * (laps + 1))
                throw new CommandException($"The car is stuck: {roadSection}, gate {path.previousGateId}.");
        }

        foreach (var (lap, number) in car.timer.lapData.Select((lap, i) => (lap, i + 1)))
            Console.WriteLine(
                $"lap {number}  {Format.Time(lap.time)}   sectors {string.Join("  ", lap.sector.Select(s => s.ToString("0.0")))}");
        Console.WriteLine(
            $"top speed {drivenLine.Max(point => point.Speed) * 3.6f:0} km/h, widest {maxDistanceFromRacingLine:0.00} of the road from the line");

        if (picture != null)
        {
            const int width = 1800, height = 1200;
            // Draws on the same layout index that the race used, so the line and the road match.
            CircuitDrawing.SavePng(picture, width, height, canvas =>
                new CircuitDrawing(CircuitBuilder.GetVenue(circuit), layout)
                    .DrawDrivenLine(canvas, width, height, drivenLine,
                        $"{laps} laps, best {Format.Time(car.timer.GetFastestLapTime())}"));
            Console.WriteLine(picture);
        }
        // Problems go to the error stream, apart from the results, and don't change the return
        // value.
        foreach (var problem in race.LoggedProblems) Console.Error.WriteLine(problem);
        return 0;
    }
}
