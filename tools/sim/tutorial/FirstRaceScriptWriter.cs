using System.Text.Json;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>Converts the recorded first race of the tutorial into paths along which the game moves its cars.</summary>
public static class FirstRaceScriptWriter
{
    /// <summary>
    /// How often the values of a car are stored, in steps of the simulation: its
    /// position every <c>SimulationStepsPerPathPoint</c> steps, its fuel and tyres
    /// at least every <c>MaxSimulationStepsBetweenTelemetry</c> steps, and the
    /// standings at most every <c>MinSimulationStepsBetweenStandings</c> steps.
    /// </summary>
    private const int SimulationStepsPerPathPoint = 6,
        MaxSimulationStepsBetweenTelemetry = 150,
        MinSimulationStepsBetweenStandings = 24;

    /// <summary>
    /// The lowest speed of a car on its path, in metres per second on screen.
    /// If the recorded car was slower, the car stops and waits instead.
    /// </summary>
    private const float MinCarMetresPerSecond = 20;

    private static readonly JsonSerializerOptions JsonOptions = new(Json.Options)
        { DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull };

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

    public static ScriptedRace Convert(FirstRaceRecorder recording) => new()
    {
        Circuit = (int)FirstRaceRecorder.Venue,
        Laps = FirstRaceRecorder.LapsBeforeRecording + FirstRaceRecorder.RecordedLapCount,
        Pace = FirstRaceRecorder.RaceSecondsPerPlaybackSecond,
        Stages =
        [
            .. recording.RecordedRaceStages.Select(stage => new ScriptedRacePhase
            {
                Name = stage.PlannedStage.Name!, Follow = stage.PlannedStage.FollowedCarId,
                Cars = [.. Enumerable.Range(0, stage.Frames[0].Length).Select(car => Convert(stage, car))],
            })
        ],
    };

    private static ScriptedCarPath Convert(FirstRaceRecorder.RecordedRaceStage stage, int car)
    {
        // Leaves out points at which the car has hardly moved.
        List<int> keptFrameIndices = [0];
        for (var i = SimulationStepsPerPathPoint; i < stage.Frames.Count; i += SimulationStepsPerPathPoint)
            if ((stage.Frames[i][car].Coordinates - stage.Frames[keptFrameIndices[^1]][car].Coordinates).magnitude
                > 1.5f)
                keptFrameIndices.Add(i);
        var last = stage.Frames.Count - 1;
        if ((stage.Frames[last][car].Coordinates - stage.Frames[keptFrameIndices[^1]][car].Coordinates).magnitude
            > 1.5f)
            keptFrameIndices.Add(last);

        var places = keptFrameIndices.ConvertAll(i => stage.Frames[i][car].Coordinates);
        var carPath = new ScriptedCarPath
        {
            X = [.. places.Select(position => MathF.Round(position.x, 2))],
            Z = [.. places.Select(position => MathF.Round(position.z, 2))]
        };
        Mark(stage, car, keptFrameIndices, carPath);
        SetSpeeds(stage, car, keptFrameIndices, places, carPath);
        return carPath;
    }

    // ---- Speed ----

    /// <summary>
    /// Sets the car's speed at each point of its path. Between two points, the game changes the speed evenly, which
    /// differs a little from the recording. To make up for this, a car that reaches a point late drives slightly faster
    /// from there, and a car that reaches it early drives slightly slower.
    /// </summary>
    private static void SetSpeeds(FirstRaceRecorder.RecordedRaceStage stage, int car, List<int> keptFrameIndices,
        List<SimVector3> places, ScriptedCarPath carPath)
    {
        const float catchUpSeconds = 0.4f;
        carPath.Speed = new float[keptFrameIndices.Count];
        var elapsedSeconds = 0f;
        for (var i = 0; i < keptFrameIndices.Count; i++)
        {
            var previousPointIndex = Math.Max(i - 1, 0);
            var nextPointIndex = Math.Min(i + 1, keptFrameIndices.Count - 1);
            var (length, time) = (0f, 0f);
            for (var k = previousPointIndex; k < nextPointIndex; k++)
            {
                if (keptFrameIndices[k + 1] - keptFrameIndices[k] > 2 * SimulationStepsPerPathPoint) continue;
                length += (places[k + 1] - places[k]).magnitude;
                time += GetPlaybackSeconds(keptFrameIndices[k + 1]) - GetPlaybackSeconds(keptFrameIndices[k]);
            }
            var speed = time > 0 ? length / time : MinCarMetresPerSecond;
            if (i > 0)
                elapsedSeconds += GetTravelTimeWhileChangingSpeed((places[i] - places[i - 1]).magnitude,
                    carPath.Speed[i - 1], Math.Max(speed, MinCarMetresPerSecond));
            var delay = elapsedSeconds - GetPlaybackSeconds(keptFrameIndices[i]);
            carPath.Speed[i] =
                MathF.Round(
                    Math.Max(speed * (1 + Math.Clamp(delay / catchUpSeconds, -0.15f, 0.15f)), MinCarMetresPerSecond),
                    1);
            if (i + 1 == keptFrameIndices.Count
                || keptFrameIndices[i + 1] - keptFrameIndices[i] <= 2 * SimulationStepsPerPathPoint)
                continue;

            var waitingSeconds = GetPlaybackSeconds(keptFrameIndices[i + 1]) - elapsedSeconds
                - (places[i + 1] - places[i]).magnitude / MinCarMetresPerSecond;
            if (waitingSeconds < 0.05f) continue;
            carPath.Speed[i] = MinCarMetresPerSecond;
            At(carPath, i).Pause = MathF.Round(waitingSeconds, 2);
            elapsedSeconds += waitingSeconds;
            // Pit stops are only shown in detail for the player's two cars.
            var nextState = stage.Frames[keptFrameIndices[i + 1]][car];
            if (car < 2 && nextState.Tyres > stage.Frames[keptFrameIndices[i]][car].Tyres + 0.1f)
                At(carPath, i).Stop = new()
                {
                    Duration = MathF.Round(waitingSeconds * FirstRaceRecorder.RaceSecondsPerPlaybackSecond, 1),
                    Compound = nextState.Compound
                };
        }
    }

    private static float GetPlaybackSeconds(int frame) =>
        frame * FirstRaceRecorder.Step / FirstRaceRecorder.RaceSecondsPerPlaybackSecond;

    private static float GetTravelTimeWhileChangingSpeed(float distance, float from, float to) =>
        MathF.Abs(to - from) < 0.1f ? distance / from : distance * MathF.Log(to / from) / (to - from);

    // ---- Marks: tyres, fuel, orders and standings along the path ----

    private static ScriptedCarStateChange At(ScriptedCarPath carPath, int point)
    {
        var index = carPath.Marks.FindIndex(carStateChange => carStateChange.Point >= point);
        if (index >= 0 && carPath.Marks[index].Point == point) return carPath.Marks[index];
        var added = new ScriptedCarStateChange { Point = point };
        carPath.Marks.Insert(index < 0 ? carPath.Marks.Count : index, added);
        return added;
    }

    private static void Mark(FirstRaceRecorder.RecordedRaceStage stage, int car, List<int> keptFrameIndices,
        ScriptedCarPath carPath)
    {
        var previousState = default(FirstRaceRecorder.RecordedCarState);
        var lastStoredTelemetryFrameIndex = 0;
        int[] places = [];
        for (var (i, lastStoredStandingsFrameIndex) = (0, 0); i < keptFrameIndices.Count; i++)
        {
            var now = stage.Frames[keptFrameIndices[i]][car];
            // The game interpolates the tyre condition between two stored values. So it is stored directly before
            // and after a tyre change. Otherwise, the old tyres would seem to get better slowly.
            var hasNewTyres = i + 1 < keptFrameIndices.Count
                && stage.Frames[keptFrameIndices[i + 1]][car].Tyres > now.Tyres + 0.1f;
            if (i == 0 || i == keptFrameIndices.Count - 1 || hasNewTyres
                || now.Tyres > previousState.Tyres + 0.1f || keptFrameIndices[i] - lastStoredTelemetryFrameIndex
                >= MaxSimulationStepsBetweenTelemetry)
            {
                var carStateChange = At(carPath, i);
                carStateChange.Fuel = MathF.Round(now.Fuel, 2);
                carStateChange.FuelDelta = MathF.Round(now.FuelDelta, 2);
                // At a pit stop, stores the condition of the new tyres, because the car leaves its pit box with them.
                carStateChange.Tyres =
                    MathF.Round((hasNewTyres ? stage.Frames[keptFrameIndices[i + 1]][car] : now).Tyres * 100, 1);
                carStateChange.Condition = MathF.Round(now.Condition * 100, 1);
                if (hasNewTyres && i > 0) At(carPath, i - 1).Tyres = MathF.Round(previousState.Tyres * 100, 1);
                lastStoredTelemetryFrameIndex = keptFrameIndices[i];
            }
            if (i == 0 || now.Path != previousState.Path) At(carPath, i).Path = now.Path;
            if (i == 0 || now.Lap != previousState.Lap)
                At(carPath, i).Lap = now.Lap + FirstRaceRecorder.LapsBeforeRecording;
            if (i == 0 || now.Compound != previousState.Compound) At(carPath, i).Compound = now.Compound;
            if (i == 0 || now.Engine != previousState.Engine) At(carPath, i).EngineMode = now.Engine;
            if (i == 0 || now.Style != previousState.Style) At(carPath, i).DrivingStyle = now.Style;
            previousState = now;

            // Stores the standings only with the first car's path, because they contain the places of all cars.
            if (car != 0 || (i > 0 && i < keptFrameIndices.Count - 1
                && keptFrameIndices[i] - lastStoredStandingsFrameIndex < MinSimulationStepsBetweenStandings))
                continue;
            var carStates = stage.Frames[keptFrameIndices[i]];
            lastStoredStandingsFrameIndex = keptFrameIndices[i];
            places = [.. carStates.Select(other => other.Position)];
            var leader = carStates.MaxBy(other => other.Lap);
            At(carPath, i).Standings = new()
            {
                Places = places, Lap = leader.Lap + FirstRaceRecorder.LapsBeforeRecording + 1,
                Time = MathF.Round(stage.RaceProgressByFrame[keptFrameIndices[i]], 4)
            };
        }
    }
}
