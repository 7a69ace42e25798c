/*
 * Turns a venue's layouts into a list of readable faults, in two passes. The first looks only at
 * the number of layouts and the form of their corners; if it finds anything, FindFaults returns
 * without calling CircuitBuilder.Build. The second loads each layout into a scene through Prepare
 * and hands it to FindLayoutFaults, together with its TrackShape and that of the first layout,
 * which is the reference for the shared pit lane. Those checks don't stop at the first fault, so
 * one layout can yield several.
 */
using System.Numerics;

namespace VLTShared;

/// <summary>Checks a venue for faults that would spoil a race, and describes them.</summary>
public static class CircuitChecker
{
    private const float StraightMetresBeforeStartLine = 400, MinDistanceBetweenRoads = 34, MinDistanceToGarages = 30;
    private const int MinLapLength = 1500, MaxLapLength = 7600;

    /// <summary>Lists the faults of a venue and all its layouts; empty if there are none.</summary>
    public static List<string> FindFaults(Venue venue)
    {
        var faults = new List<string>();
        if (venue.Layouts.Length is 0 or > 6) faults.Add("A venue has one to six layouts.");
        for (var i = 0; i < venue.Layouts.Length; i++)
        {
            var name = Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)i);
            // A corner passes with two or three numbers; one with a single number, or four, is a
            // fault, and so is a layout with three corners.
            if (venue.Layouts[i].Corners.Length < 4
                || venue.Layouts[i].Corners.Any(corner => corner.Length is < 2 or > 3))
                faults.Add($"Layout {name}: a layout has at least four corners, each with x, y and a radius.");
        }
        if (faults.Count > 0) return faults;

        var data = CircuitBuilder.Build(venue);
        var first = new TrackShape(venue, venue.Layouts[0]);
        for (var i = 0; i < venue.Layouts.Length; i++)
        {
            var name = Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)i);
            var scene = Prepare(data, i);
            var shape = new TrackShape(venue, venue.Layouts[i]);
            faults.AddRange(FindLayoutFaults(venue, scene, shape, first).Select(fault => $"Layout {name}: {fault}"));
        }
        return faults;
    }

    /// <summary>Loads a circuit in the same way as a race does.</summary>
    public static CircuitScene Prepare(CircuitConverter.CircuitData data, int layout)
    {
        var scene = new CircuitScene();
        scene.Initialize();
        data.Parse(scene);
        // Must come before the next two calls: they read gates from the track path, and of the
        // layouts' paths only this one is prepared.
        scene.PrepareCircuitData(layout);
        scene.SetTrackLayout((Circuit.TrackLayout)layout, true);
        scene.CalculateGridPositions();
        return scene;
    }

    private static IEnumerable<string> FindLayoutFaults(Venue venue, CircuitScene scene, TrackShape shape,
        TrackShape first)
    {
        var track = scene.GetTrackPath().data;
        if (track.length is < MinLapLength or > MaxLapLength)
            yield return
                $"the lap is {track.length:0} m long; gate numbers and race distances need {MinLapLength} to {MaxLapLength} m.";

        // Compares the radius value with 570, twice the number in the message; exactly 570 doesn't
        // count.
        var tightCornerCount = track.corners.Count(corner => corner.radius < 2 * 285);
        if (tightCornerCount < 4)
            yield return $"only {tightCornerCount} corners are tighter than 285 m; the race model needs four.";

        for (var gate = 1; gate <= 4; gate++)
            if (track.GetGateAngleDegrees(gate) >= 3)
            {
                yield return $"the road bends {gate * 15} m behind the start line; cars must cross it on a straight.";
                break;
            }
        // With 200 gates, an endGateID of 197 or more is a fault. Find returns the first such
        // corner, or null.
        if (track.corners.Find(corner => corner.endGateID >= track.gateCount - 3) is { } last)
            yield return $"corner {last.id + 1} ends less than three gates before the start line.";

        var turnDegrees = 0f;
        for (var distance = -StraightMetresBeforeStartLine; distance < 0; distance += 10)
            turnDegrees += MathF.Abs(shape.GetCurvature(distance)) * 10 * 180 / MathF.PI;
        if (turnDegrees > 15)
            yield return
                $"the road turns by {turnDegrees:0} degrees beside the grid; its last {StraightMetresBeforeStartLine:0} m must be nearly straight.";

        // An entry at gate 26 puts the decision at gate 11, still after the start line. The entry
        // must also have a higher gate ID than the exit, so that the pit lane runs past the start
        // line.
        if (scene.pitlaneEntryTrackPathID < 26 || scene.pitlaneEntryTrackPathID <= scene.pitlaneExitTrackPathID)
            yield return
                $"the pit lane begins at gate {scene.pitlaneEntryTrackPathID}; cars decide 15 gates before it, in the same lap, so it must lie late in the lap.";

        // The venue has one pit lane for all layouts, so each must follow the first one there, to
        // within 1.5 m at samples 20 m apart.
        for (var distance = venue.Pits.EntryStart; distance <= venue.Pits.ExitEnd; distance += 20)
            if (Vector2.Distance(shape.At(distance), first.At(distance)) > 1.5f)
            {
                yield return
                    $"it leaves the first layout {distance:0} m from the start line, where both share the pit lane.";
                break;
            }

        if (venue.Layouts[0].Corners.Length > 0 && FindClosestStretches(shape) is var (a, b, closestDistance)
            && closestDistance < MinDistanceBetweenRoads)
            yield return
                $"the road comes within {closestDistance:0} m of itself, {a:0} m and {b:0} m into the lap; walls and run-off need {MinDistanceBetweenRoads:0} m.";

        if (FindDistanceWhereRoadHitsGarages(venue, shape) is { } place)
            yield return $"the road runs into the pit buildings {place:0} m into the lap.";

        if (track.attackModeData is [var zone, ..] && (zone.startGateID <= 8 || zone.endGateID >= track.gateCount))
            yield return "the attack zone lies on the start line.";

        foreach (var garage in scene.teamPitGarages)
            if (garage.pitboxEntryPath.data.gateCount < 0 || garage.pitboxExitPath.data.gateCount < 0)
                yield return "a garage has a path without gates; it needs at least five points.";
    }

    private static (float A, float B, float Apart) FindClosestStretches(TrackShape shape)
    {
        const float step = 12, minLapDistanceBetweenPoints = 130;
        var points = new Vector2[(int)(shape.Length / step)];
        for (var i = 0; i < points.Length; i++) points[i] = shape.At(i * step);

        // Apart starts at the largest float, so if no pair qualifies, the caller reports nothing.
        var closestPair = (A: 0f, B: 0f, Apart: float.MaxValue);
        // j starts 130 / 12, rounded down to 10 points or 120 m, after i, so that neighbours on
        // the same stretch aren't compared. The number of pairs grows with the square of the lap
        // length.
        for (var i = 0; i < points.Length; i++)
        for (var j = i + (int)(minLapDistanceBetweenPoints / step); j < points.Length; j++)
        {
            if ((points.Length - j + i) * step < minLapDistanceBetweenPoints) continue;
            var distanceBetween = Vector2.Distance(points[i], points[j]);
            if (distanceBetween < closestPair.Apart) closestPair = (i * step, j * step, distanceBetween);
        }
        return closestPair;
    }

    private static float? FindDistanceWhereRoadHitsGarages(Venue venue, TrackShape shape)
    {
        var pitLane = venue.Pits;
        const float backWallOffset = PitLane.RoadMiddleToGarageDoorMetres + 9;
        for (var garage = pitLane.FirstGarage; garage <= pitLane.LastGarageDistance; garage += PitLane.GarageSpacing)
        {
            var wallPosition = shape.At(garage, pitLane.Sign * backWallOffset);
            // Walks the lap from the end of the pit exit to the start of the pit entry. The
            // stretch between them, past the start line, runs along the pit lane and isn't tested
            // against the garages.
            for (var distance = pitLane.ExitEnd; distance < shape.Length + pitLane.EntryStart; distance += 10)
                if (Vector2.Distance(shape.At(distance), wallPosition) < MinDistanceToGarages)
                    return distance;
        }
        return null;
    }
}
