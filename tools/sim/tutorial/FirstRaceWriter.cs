using System.Text.Json;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>Converts the recorded first race of the tutorial into paths along which the game moves its cars.</summary>
public static class FirstRaceWriter
{
    private const int Steps = 6, StepsPerMark = 150, StepsPerStandings = 24;

    /// <summary>
    /// The lowest speed of a car on its path, in metres per second on screen.
    /// If the recorded car was slower, the car stops and waits instead.
    /// </summary>
    private const float Slowest = 20;

    private static readonly JsonSerializerOptions Options = new(Json.Options) { DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull };

    /// <summary>Writes each stage on one line, so that a reader of the file sees where a stage ends. Nobody edits them by hand.</summary>
    public static void Save(ScriptedRace race, string path)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, $$"""
            {"Circuit":{{race.Circuit}},"Layout":{{race.Layout}},"Laps":{{race.Laps}},"Pace":{{race.Pace}},"Stages":[
            {{string.Join(",\n", race.Stages.Select(stage => JsonSerializer.Serialize(stage, Options)))}}
            ]}

            """);
    }

    public static ScriptedRace Write(FirstRaceFilm film) => new()
    {
        Circuit = (int)FirstRaceFilm.Venue, Laps = FirstRaceFilm.LapsBefore + FirstRaceFilm.LapsDriven, Pace = FirstRaceFilm.Pace,
        Stages = [.. film.Takes.Select(take => new ScriptedStage
        {
            Name = take.Act.Name!, Follow = take.Act.Follow,
            Cars = [.. Enumerable.Range(0, take.Frames[0].Length).Select(car => Write(take, car))],
        })],
    };

    private static ScriptedWay Write(FirstRaceFilm.Take take, int car)
    {
        // Leaves out points at which the car has hardly moved.
        List<int> kept = [0];
        for (var i = Steps; i < take.Frames.Count; i += Steps)
            if ((take.Frames[i][car].Place - take.Frames[kept[^1]][car].Place).magnitude > 1.5f) kept.Add(i);
        var last = take.Frames.Count - 1;
        if ((take.Frames[last][car].Place - take.Frames[kept[^1]][car].Place).magnitude > 1.5f) kept.Add(last);

        var places = kept.ConvertAll(i => take.Frames[i][car].Place);
        var way = new ScriptedWay { X = [.. places.Select(position => MathF.Round(position.x, 2))], Z = [.. places.Select(position => MathF.Round(position.z, 2))] };
        Mark(take, car, kept, way);
        Pace(take, car, kept, places, way);
        return way;
    }

    // ---- Speed ----

    /// <summary>
    /// Sets the speed at each point. Between two points it changes evenly with the distance, which isn't
    /// quite how cars brake, so a car that comes late to a point drives a little faster from there.
    /// </summary>
    private static void Pace(FirstRaceFilm.Take take, int car, List<int> kept, List<SimVector3> places, ScriptedWay way)
    {
        const float catchesUpIn = 0.4f;
        way.Speed = new float[kept.Count];
        var arrives = 0f;
        for (var i = 0; i < kept.Count; i++)
        {
            var (before, after) = (Math.Max(i - 1, 0), Math.Min(i + 1, kept.Count - 1));
            var (length, time) = (0f, 0f);
            for (var k = before; k < after; k++)
            {
                if (kept[k + 1] - kept[k] > 2 * Steps) continue;
                length += (places[k + 1] - places[k]).magnitude;
                time += TimeOf(kept[k + 1]) - TimeOf(kept[k]);
            }
            var speed = time > 0 ? length / time : Slowest;
            if (i > 0) arrives += Travel((places[i] - places[i - 1]).magnitude, way.Speed[i - 1], Math.Max(speed, Slowest));
            var late = arrives - TimeOf(kept[i]);
            way.Speed[i] = MathF.Round(Math.Max(speed * (1 + Math.Clamp(late / catchesUpIn, -0.15f, 0.15f)), Slowest), 1);
            if (i + 1 == kept.Count || kept[i + 1] - kept[i] <= 2 * Steps) continue;

            var wait = TimeOf(kept[i + 1]) - arrives - (places[i + 1] - places[i]).magnitude / Slowest;
            if (wait < 0.05f) continue;
            way.Speed[i] = Slowest;
            At(way, i).Pause = MathF.Round(wait, 2);
            arrives += wait;
            // Pit stops are only shown in detail for the player's two cars.
            var served = take.Frames[kept[i + 1]][car];
            if (car < 2 && served.Tyres > take.Frames[kept[i]][car].Tyres + 0.1f)
                At(way, i).Stop = new() { Duration = MathF.Round(wait * FirstRaceFilm.Pace, 1), Compound = served.Compound };
        }
    }

    private static float TimeOf(int frame) => frame * FirstRaceFilm.Step / FirstRaceFilm.Pace;

    private static float Travel(float way, float from, float to) =>
        MathF.Abs(to - from) < 0.1f ? way / from : way * MathF.Log(to / from) / (to - from);

    // ---- Marks: tyres, fuel, orders and standings along the path ----

    private static ScriptedMark At(ScriptedWay way, int point)
    {
        var index = way.Marks.FindIndex(mark => mark.Point >= point);
        if (index >= 0 && way.Marks[index].Point == point) return way.Marks[index];
        var added = new ScriptedMark { Point = point };
        way.Marks.Insert(index < 0 ? way.Marks.Count : index, added);
        return added;
    }

    private static void Mark(FirstRaceFilm.Take take, int car, List<int> kept, ScriptedWay way)
    {
        var (before, marked) = (default(FirstRaceFilm.Frame), 0);
        int[] places = [];
        for (var (i, told) = (0, 0); i < kept.Count; i++)
        {
            var now = take.Frames[kept[i]][car];
            // The game interpolates values between marks. So there is a mark before
            // and after a tyre change, otherwise the tyres would slowly get better.
            var hasNewTyres = i + 1 < kept.Count && take.Frames[kept[i + 1]][car].Tyres > now.Tyres + 0.1f;
            if (i == 0 || i == kept.Count - 1 || hasNewTyres || now.Tyres > before.Tyres + 0.1f || kept[i] - marked >= StepsPerMark)
            {
                var mark = At(way, i);
                (mark.Fuel, mark.FuelDelta) = (MathF.Round(now.Fuel, 2), MathF.Round(now.FuelDelta, 2));
                // The tyres are new before the car leaves its box.
                (mark.Tyres, mark.Condition) = (MathF.Round((hasNewTyres ? take.Frames[kept[i + 1]][car] : now).Tyres * 100, 1), MathF.Round(now.Condition * 100, 1));
                if (hasNewTyres && i > 0) At(way, i - 1).Tyres = MathF.Round(before.Tyres * 100, 1);
                marked = kept[i];
            }
            if (i == 0 || now.Path != before.Path) At(way, i).Path = now.Path;
            if (i == 0 || now.Lap != before.Lap) At(way, i).Lap = now.Lap + FirstRaceFilm.LapsBefore;
            if (i == 0 || now.Compound != before.Compound) At(way, i).Compound = now.Compound;
            if (i == 0 || now.Engine != before.Engine) At(way, i).EngineMode = now.Engine;
            if (i == 0 || now.Style != before.Style) At(way, i).DrivingStyle = now.Style;
            before = now;

            // The standings of all cars are stored in the first car's marks.
            if (car != 0 || i > 0 && i < kept.Count - 1 && kept[i] - told < StepsPerStandings) continue;
            var all = take.Frames[kept[i]];
            told = kept[i];
            places = [.. all.Select(other => other.Position)];
            var leader = all.MaxBy(other => other.Lap);
            At(way, i).Standings = new() { Places = places, Lap = leader.Lap + FirstRaceFilm.LapsBefore + 1, Time = MathF.Round(take.Progress[kept[i]], 4) };
        }
    }
}
