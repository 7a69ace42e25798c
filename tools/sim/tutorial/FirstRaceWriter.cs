using System.Text.Json;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>Converts the recorded first race of the tutorial into paths along which the game moves its cars.</summary>
public static class FirstRaceWriter
{
    /// <summary>
    /// How often the values of a car are stored, in steps of the simulation: its position every <c>StepsPerPathPoint</c> steps,
    /// its fuel and tyres at least every <c>MaxStepsBetweenCarValues</c> steps, and the standings at most every
    /// <c>MinStepsBetweenStandings</c> steps.
    /// </summary>
    private const int StepsPerPathPoint = 6, MaxStepsBetweenCarValues = 150, MinStepsBetweenStandings = 24;

    /// <summary>
    /// The lowest speed of a car on its path, in metres per second on screen.
    /// If the recorded car was slower, the car stops and waits instead.
    /// </summary>
    private const float MinSpeed = 20;

    private static readonly JsonSerializerOptions JsonOptions = new(Json.Options) { DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull };

    /// <summary>
    /// Writes each stage of the race on a line of its own, so that
    /// people who read the file can tell the stages apart.
    /// </summary>
    public static void Save(ScriptedRace race, string path)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, $$"""
            {"Circuit":{{race.Circuit}},"Layout":{{race.Layout}},"Laps":{{race.Laps}},"Pace":{{race.Pace}},"Stages":[
            {{string.Join(",\n", race.Stages.Select(stage => JsonSerializer.Serialize(stage, JsonOptions)))}}
            ]}

            """);
    }

    public static ScriptedRace Convert(FirstRaceRecording recording) => new()
    {
        Circuit = (int)FirstRaceRecording.Venue, Laps = FirstRaceRecording.LapsBeforeRecording + FirstRaceRecording.RecordedLaps, Pace = FirstRaceRecording.RaceSecondsPerScreenSecond,
        Stages = [.. recording.RecordedActs.Select(act => new ScriptedStage
        {
            Name = act.Act.Name!, Follow = act.Act.FollowedCar,
            Cars = [.. Enumerable.Range(0, act.Frames[0].Length).Select(car => Convert(act, car))],
        })],
    };

    private static ScriptedCarPath Convert(FirstRaceRecording.RecordedAct act, int car)
    {
        // Leaves out points at which the car has hardly moved.
        List<int> keptFrameIndices = [0];
        for (var i = StepsPerPathPoint; i < act.Frames.Count; i += StepsPerPathPoint)
            if ((act.Frames[i][car].Coordinates - act.Frames[keptFrameIndices[^1]][car].Coordinates).magnitude > 1.5f) keptFrameIndices.Add(i);
        var last = act.Frames.Count - 1;
        if ((act.Frames[last][car].Coordinates - act.Frames[keptFrameIndices[^1]][car].Coordinates).magnitude > 1.5f) keptFrameIndices.Add(last);

        var places = keptFrameIndices.ConvertAll(i => act.Frames[i][car].Coordinates);
        var carPath = new ScriptedCarPath { X = [.. places.Select(position => MathF.Round(position.x, 2))], Z = [.. places.Select(position => MathF.Round(position.z, 2))] };
        Mark(act, car, keptFrameIndices, carPath);
        SetSpeeds(act, car, keptFrameIndices, places, carPath);
        return carPath;
    }

    // ---- Speed ----

    /// <summary>
    /// Sets the car's speed at each point of its path. Between two points, the game changes the speed evenly, which
    /// differs a little from the recording. To make up for this, a car that reaches a point late drives slightly faster
    /// from there, and a car that reaches it early drives slightly slower.
    /// </summary>
    private static void SetSpeeds(FirstRaceRecording.RecordedAct act, int car, List<int> keptFrameIndices, List<SimVector3> places, ScriptedCarPath carPath)
    {
        const float catchUpSeconds = 0.4f;
        carPath.Speed = new float[keptFrameIndices.Count];
        var arrivalTime = 0f;
        for (var i = 0; i < keptFrameIndices.Count; i++)
        {
            var (previousPoint, nextPoint) = (Math.Max(i - 1, 0), Math.Min(i + 1, keptFrameIndices.Count - 1));
            var (length, time) = (0f, 0f);
            for (var k = previousPoint; k < nextPoint; k++)
            {
                if (keptFrameIndices[k + 1] - keptFrameIndices[k] > 2 * StepsPerPathPoint) continue;
                length += (places[k + 1] - places[k]).magnitude;
                time += GetScreenTime(keptFrameIndices[k + 1]) - GetScreenTime(keptFrameIndices[k]);
            }
            var speed = time > 0 ? length / time : MinSpeed;
            if (i > 0) arrivalTime += GetTravelTime((places[i] - places[i - 1]).magnitude, carPath.Speed[i - 1], Math.Max(speed, MinSpeed));
            var delay = arrivalTime - GetScreenTime(keptFrameIndices[i]);
            carPath.Speed[i] = MathF.Round(Math.Max(speed * (1 + Math.Clamp(delay / catchUpSeconds, -0.15f, 0.15f)), MinSpeed), 1);
            if (i + 1 == keptFrameIndices.Count || keptFrameIndices[i + 1] - keptFrameIndices[i] <= 2 * StepsPerPathPoint) continue;

            var waitingTime = GetScreenTime(keptFrameIndices[i + 1]) - arrivalTime - (places[i + 1] - places[i]).magnitude / MinSpeed;
            if (waitingTime < 0.05f) continue;
            carPath.Speed[i] = MinSpeed;
            At(carPath, i).Pause = MathF.Round(waitingTime, 2);
            arrivalTime += waitingTime;
            // Pit stops are only shown in detail for the player's two cars.
            var stateAfterStop = act.Frames[keptFrameIndices[i + 1]][car];
            if (car < 2 && stateAfterStop.Tyres > act.Frames[keptFrameIndices[i]][car].Tyres + 0.1f)
                At(carPath, i).Stop = new() { Duration = MathF.Round(waitingTime * FirstRaceRecording.RaceSecondsPerScreenSecond, 1), Compound = stateAfterStop.Compound };
        }
    }

    private static float GetScreenTime(int frame) => frame * FirstRaceRecording.Step / FirstRaceRecording.RaceSecondsPerScreenSecond;

    private static float GetTravelTime(float distance, float from, float to) =>
        MathF.Abs(to - from) < 0.1f ? distance / from : distance * MathF.Log(to / from) / (to - from);

    // ---- Marks: tyres, fuel, orders and standings along the path ----

    private static ScriptedCarChange At(ScriptedCarPath carPath, int point)
    {
        var index = carPath.Marks.FindIndex(mark => mark.Point >= point);
        if (index >= 0 && carPath.Marks[index].Point == point) return carPath.Marks[index];
        var added = new ScriptedCarChange { Point = point };
        carPath.Marks.Insert(index < 0 ? carPath.Marks.Count : index, added);
        return added;
    }

    private static void Mark(FirstRaceRecording.RecordedAct act, int car, List<int> keptFrameIndices, ScriptedCarPath carPath)
    {
        var (previousState, lastMarkedFrame) = (default(FirstRaceRecording.RecordedCarState), 0);
        int[] places = [];
        for (var (i, lastStandingsFrame) = (0, 0); i < keptFrameIndices.Count; i++)
        {
            var now = act.Frames[keptFrameIndices[i]][car];
            // The game interpolates the tyre condition between two stored values. So it is stored directly before
            // and after a tyre change. Otherwise, the old tyres would seem to get better slowly.
            var hasNewTyres = i + 1 < keptFrameIndices.Count && act.Frames[keptFrameIndices[i + 1]][car].Tyres > now.Tyres + 0.1f;
            if (i == 0 || i == keptFrameIndices.Count - 1 || hasNewTyres || now.Tyres > previousState.Tyres + 0.1f || keptFrameIndices[i] - lastMarkedFrame >= MaxStepsBetweenCarValues)
            {
                var mark = At(carPath, i);
                (mark.Fuel, mark.FuelDelta) = (MathF.Round(now.Fuel, 2), MathF.Round(now.FuelDelta, 2));
                // At a pit stop, stores the condition of the new tyres, because the car leaves its pit box with them.
                (mark.Tyres, mark.Condition) = (MathF.Round((hasNewTyres ? act.Frames[keptFrameIndices[i + 1]][car] : now).Tyres * 100, 1), MathF.Round(now.Condition * 100, 1));
                if (hasNewTyres && i > 0) At(carPath, i - 1).Tyres = MathF.Round(previousState.Tyres * 100, 1);
                lastMarkedFrame = keptFrameIndices[i];
            }
            if (i == 0 || now.Path != previousState.Path) At(carPath, i).Path = now.Path;
            if (i == 0 || now.Lap != previousState.Lap) At(carPath, i).Lap = now.Lap + FirstRaceRecording.LapsBeforeRecording;
            if (i == 0 || now.Compound != previousState.Compound) At(carPath, i).Compound = now.Compound;
            if (i == 0 || now.Engine != previousState.Engine) At(carPath, i).EngineMode = now.Engine;
            if (i == 0 || now.Style != previousState.Style) At(carPath, i).DrivingStyle = now.Style;
            previousState = now;

            // Stores the standings of all cars only once, along the path of the first car.
            if (car != 0 || i > 0 && i < keptFrameIndices.Count - 1 && keptFrameIndices[i] - lastStandingsFrame < MinStepsBetweenStandings) continue;
            var carStates = act.Frames[keptFrameIndices[i]];
            lastStandingsFrame = keptFrameIndices[i];
            places = [.. carStates.Select(other => other.Position)];
            var leader = carStates.MaxBy(other => other.Lap);
            At(carPath, i).Standings = new() { Places = places, Lap = leader.Lap + FirstRaceRecording.LapsBeforeRecording + 1, Time = MathF.Round(act.RaceProgressByFrame[keptFrameIndices[i]], 4) };
        }
    }
}
