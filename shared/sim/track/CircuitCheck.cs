/*
 * Tests whether a venue can be raced on and returns its faults as sentences. FindFaults first
 * checks the raw corner lists and stops there if they are malformed, because the later steps build
 * a circuit from them. Then it builds the circuit data once, and for each layout loads a fresh
 * scene with Prepare and examines it in Faults. Faults reads gates, corners and garages from the
 * scene, and the geometry of the road from TrackShape. TooClose and PitsTooClose do the searches
 * that compare many points.
 */
using System.Numerics;

namespace VLTShared;

/// <summary>Checks a venue for faults that would spoil a race, and describes them.</summary>
public static class CircuitCheck
{
    private const float GridLength = 400, RoadApart = 34, GaragesApart = 30;
    private const int ShortestLap = 1500, LongestLap = 7600;

    /// <summary>Lists the faults of a venue and all its layouts; empty if there are none.</summary>
    public static List<string> FindFaults(Venue venue)
    {
        var faults = new List<string>();
        if (venue.Layouts.Length is 0 or > 6) faults.Add("A venue has one to six layouts.");
        for (var i = 0; i < venue.Layouts.Length; i++)
        {
            var name = Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)i);
            if (venue.Layouts[i].Corners.Length < 4 || venue.Layouts[i].Corners.Any(corner => corner.Length is < 2 or > 3))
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
            faults.AddRange(Faults(venue, scene, shape, first).Select(fault => $"Layout {name}: {fault}"));
        }
        return faults;
    }

    /// <summary>Loads a circuit in the same way as a race does.</summary>
    public static CircuitScene Prepare(CircuitConverter.CircuitData data, int layout)
    {
        // The order matters: Parse fills the paths, PrepareCircuitData prepares the one of this
        // layout, SetTrackLayout looks up the pit-lane gates on it, and CalculateGridPositions
        // needs the current layout. Parse is called directly, so missing data throws here.
        var scene = new CircuitScene();
        scene.Initialize();
        data.Parse(scene);
        scene.PrepareCircuitData(layout);
        scene.SetTrackLayout((Circuit.TrackLayout)layout, true);
        scene.CalculateGridPositions();
        return scene;
    }

    private static IEnumerable<string> Faults(Venue venue, CircuitScene scene, TrackShape shape, TrackShape first)
    {
        var track = scene.GetTrackPath().data;
        if (track.length is < ShortestLap or > LongestLap)
            yield return $"the lap is {track.length:0} m long; gate numbers and race distances need {ShortestLap} to {LongestLap} m.";

        var tight = track.corners.Count(corner => corner.radius < 2 * 285);
        if (tight < 4) yield return $"only {tight} corners are tighter than 285 m; the race model needs four.";

        // Looks at the first four gates, counted as 15 m apart, and stops at the first bend of 3
        // degrees or more: a bend at gate 2 is reported as 30 m.
        for (var gate = 1; gate <= 4; gate++)
            if (track.GetGateAngleDegrees(gate) >= 3)
            {
                yield return $"the road bends {gate * 15} m behind the start line; cars must cross it on a straight.";
                break;
            }
        if (track.corners.Find(corner => corner.endGateID >= track.gateCount - 3) is { } last)
            yield return $"corner {last.id + 1} ends less than three gates before the start line.";

        var turning = 0f;
        // Adds up curvature times 10 m, which is an angle in radians, over 40 samples from -400 to
        // -10. Left and right bends don't cancel out. A steady curvature of 0.001 gives 0.4
        // radians or 23 degrees, a fault.
        for (var at = -GridLength; at < 0; at += 10) turning += MathF.Abs(shape.Curvature(at)) * 10 * 180 / MathF.PI;
        if (turning > 15) yield return $"the road turns by {turning:0} degrees beside the grid; its last {GridLength:0} m must be nearly straight.";

        if (scene.pitlaneEntryTrackPathID < 26 || scene.pitlaneEntryTrackPathID <= scene.pitlaneExitTrackPathID)
            yield return $"the pit lane begins at gate {scene.pitlaneEntryTrackPathID}; cars decide 15 gates before it, in the same lap, so it must lie late in the lap.";

        for (var at = venue.Pits.EntryStart; at <= venue.Pits.ExitEnd; at += 20)
            if (Vector2.Distance(shape.At(at), first.At(at)) > 1.5f)
            {
                yield return $"it leaves the first layout {at:0} m from the start line, where both share the pit lane.";
                break;
            }

        if (venue.Layouts[0].Corners.Length > 0 && TooClose(shape) is var (a, b, apart) && apart < RoadApart)
            yield return $"the road comes within {apart:0} m of itself, {a:0} m and {b:0} m into the lap; walls and run-off need {RoadApart:0} m.";

        if (PitsTooClose(venue, shape) is { } place)
            yield return $"the road runs into the pit buildings {place:0} m into the lap.";

        // Looks at the first zone alone; a track without zones passes.
        if (track.attackModeData is [var zone, ..] && (zone.startGateID <= 8 || zone.endGateID >= track.gateCount))
            yield return "the attack zone lies on the start line.";

        foreach (var garage in scene.teamPitGarages)
            if (garage.pitboxEntryPath.data.gateCount < 0 || garage.pitboxExitPath.data.gateCount < 0)
                yield return "a garage has a path without gates; it needs at least five points.";
    }

    private static (float A, float B, float Apart) TooClose(TrackShape shape)
    {
        const float step = 12, sameStretch = 130;
        var points = new Vector2[(int)(shape.Length / step)];
        for (var i = 0; i < points.Length; i++) points[i] = shape.At(i * step);

        var worst = (A: 0f, B: 0f, Apart: float.MaxValue);
        for (var i = 0; i < points.Length; i++)
            for (var j = i + (int)(sameStretch / step); j < points.Length; j++)
            {
                // The way across the start line counts too: with 250 points, points 0 and 245 are
                // only 5 * 12 = 60 m apart along the lap, so they are neighbours, not two roads.
                if ((points.Length - j + i) * step < sameStretch) continue;
                var apart = Vector2.Distance(points[i], points[j]);
                if (apart < worst.Apart) worst = (i * step, j * step, apart);
            }
        return worst;
    }

    /// <summary>
    /// Returns the lap distance of the first road point found within 30 m of a garage's back wall,
    /// or null. Garages are searched in order, so it needn't be the earliest such place in the lap.
    /// </summary>
    private static float? PitsTooClose(Venue venue, TrackShape shape)
    {
        var pits = venue.Pits;
        const float backWall = PitLane.DoorOffset + 9;
        for (var garage = pits.FirstGarage; garage <= pits.LastGarage; garage += PitLane.GarageSpacing)
        {
            var wall = shape.At(garage, pits.Sign * backWall);
            // Leaves out the road along the pit lane: with a lap of 4000 m and EntryStart at -300,
            // the search ends before 3700.
            for (var at = pits.ExitEnd; at < shape.Length + pits.EntryStart; at += 10)
                if (Vector2.Distance(shape.At(at), wall) < GaragesApart) return at;
        }
        return null;
    }
}
