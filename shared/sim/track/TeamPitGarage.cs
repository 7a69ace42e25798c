/*
 * Holds the paths by which a team's cars reach and leave the pit box and garages, and turns them
 * around if the pit lane runs the other way. The direction check compares gates, so the paths need
 * theirs before it is called. A reversal exchanges the entry and exit components themselves, so
 * references fetched earlier may then have the opposite role.
 */
namespace VLTShared;

/// <summary>A team's paths into and out of its pit box and garages.</summary>
public class TeamPitGarage
{
    public enum Direction { Clockwise, AntiClockwise }

    public Direction direction = Direction.AntiClockwise;
    public PathDataComponent pitboxEntryPath = new(), pitboxExitPath = new();

    /// <summary>The paths into and out of the garages, one per car.</summary>
    public PathDataComponent[] garageEntryPath = [], garageExitPath = [];

    private Direction mDirection = Direction.AntiClockwise;

    public void Initialise() => mDirection = direction;

    public void Prepare()
    {
        pitboxEntryPath.Prepare(false);
        pitboxExitPath.Prepare(false);
        foreach (var path in garageEntryPath) path.Prepare(false);
        foreach (var path in garageExitPath) path.Prepare(false);
    }

    public PathDataComponent GetGarageEntryForVehicle(Vehicle? vehicle) => garageEntryPath[GetCarIndex(vehicle)];
    public PathDataComponent GetGarageExitForVehicle(Vehicle? vehicle) => garageExitPath[GetCarIndex(vehicle)];

    /// <summary>Reverses the garage's paths if they were drawn for a pit lane in the other direction.</summary>
    public void ValidateDirection(CircuitScene scene)
    {
        var laneDirection = scene.pitlanePath.data.GetFirstGate().normal;
        // More than 90 degrees between the two directions means that the entry path ends against
        // the flow of the pit lane.
        if (SimVector3.Angle(laneDirection, pitboxEntryPath.data.GetLastGate().normal) > 90) ChangeDirection();
    }

    public void ChangeDirection()
    {
        // Driven backwards, the old exit leads in and the old entry leads out, so each pair is
        // swapped as well as reversed.
        SwapAndReversePaths(ref pitboxEntryPath, ref pitboxExitPath);
        for (var car = 0; car < Math.Min(garageEntryPath.Length, garageExitPath.Length); car++)
            SwapAndReversePaths(ref garageEntryPath[car], ref garageExitPath[car]);
        Prepare();
        mDirection = direction;
    }

    /// <summary>Reverses the points of a path's layout and racing line. A loop keeps its first point.</summary>
    public void ReversePathDirection(PathData path)
    {
        var selected = path.splineMode;
        foreach (var mode in (ReadOnlySpan<PathData.SplineMode>)
            [PathData.SplineMode.Layout, PathData.SplineMode.RacingLine])
        {
            path.SetSplineMode(mode);
            var keptPointCount = path.type == PathData.Type.Loop ? 1 : 0;
            // A loop with points 0, 1, 2, 3 becomes 0, 3, 2, 1. Without the check, an empty loop
            // would pass a negative count.
            if (path.GetPointCount() > 0) path.points.Reverse(keptPointCount, path.GetPointCount() - keptPointCount);
            path.Build();
        }
        path.SetSplineMode(selected);
    }

    /// <summary>
    /// Copies only the gate types, index by index, up to the end of the shorter list. The given
    /// list stays as it is.
    /// </summary>
    public void SwapPathGates(PathData path, List<PathData.Gate> gates)
    {
        for (var i = 0; i < Math.Min(path.gates.Count, gates.Count); i++) path.gates[i].gateType = gates[i].gateType;
    }

    private void SwapAndReversePaths(ref PathDataComponent entry, ref PathDataComponent exit)
    {
        // The lists are taken before the swap, so the types stay with the role: the new entry path
        // gets those of the old entry, although its points come from the old exit.
        List<PathData.Gate> entryGates = [.. entry.data.gates], exitGates = [.. exit.data.gates];
        (entry, exit) = (exit, entry);
        ReversePathDirection(entry.data);
        ReversePathDirection(exit.data);
        SwapPathGates(entry.data, entryGates);
        SwapPathGates(exit.data, exitGates);
    }

    /// <summary>
    /// Null and vehicles other than racing cars use the first garage. A car's ID must be a valid
    /// index into the garage paths.
    /// </summary>
    private static int GetCarIndex(Vehicle? vehicle) => vehicle is RacingVehicle car ? car.carID : 0;
}
