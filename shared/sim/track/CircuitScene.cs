namespace VLTShared;

/// <summary>
/// The circuit of one race: its paths, grid and garages. The data of the paths and
/// garages doesn't change during a race, so all races on the same circuit and layout
/// share it. Each race has its own grid, and decides which team gets which garage.
/// </summary>
public class CircuitScene
{
    public enum PolePositionLocation { Left, Right }

    /// <summary>The distance of the grid boxes from the centre line, in metres.</summary>
    private const float GridBoxSideOffset = 5;

    public static readonly int gridBoxCount = 20;

    public PolePositionLocation polePositionLocation;
    public PathDataComponent[] trackLayoutPath = [];
    public PathDataComponent pitlanePath = new(), pitlaneEntryPath = new(), pitlaneExitPath = new();
    public PathDataComponent[] crashPaths = [];

    /// <summary>The garages, in team order; the last one is the safety car's.</summary>
    public TeamPitGarage[] teamPitGarages = [];
    public Matrix4x4 matrix = Matrix4x4.identityMatrix;

    /// <summary>
    /// IDs of track gates: where the pit-lane exit joins the track, where the pit-lane entry leaves it,
    /// and where racing resumes after a safety car phase, which is ten gates before the pit-lane entry.
    /// </summary>
    public int pitlaneExitTrackPathID, pitlaneEntryTrackPathID, safetyCarEndGateID;

    /// <summary>The share of the lap up to which a player can still call his car in.</summary>
    public float maxLapProgressForPitCall;

    private int[] mCrashPathsTrackPathIDs = [], mCrashPathFirstIDOutsideOfTrackBounds = [];
    private bool[] mIsCrashPathValidForCurrentLayout = [];
    private SimVector2 mLayoutMaxX, mLayoutMaxY;
    private readonly GridBox[] mGridBoxes = new GridBox[gridBoxCount];
    private string mCircuitName = "";
    private Circuit.TrackLayout mTrackLayout;
    private readonly Dictionary<Team, TeamPitGarage> mTeamPitGaragesByTeam = [];
    private int mTeamPitGarageCount;

    public CircuitScene()
    {
        for (var i = 0; i < gridBoxCount; i++) mGridBoxes[i] = new();
    }

    /// <summary>Why no race is possible on this circuit; null if one is.</summary>
    public string? loadFailure { get; internal set; } = "No circuit has been loaded.";

    public string name { get => mCircuitName; set => mCircuitName = value; }
    public Circuit.TrackLayout trackLayout => mTrackLayout;
    public int[] crashPathFirstIDOutsideOfTrackBounds => mCrashPathFirstIDOutsideOfTrackBounds;
    public SimVector2 maxLayoutDimensionsX => mLayoutMaxX;
    public SimVector2 maxLayoutDimensionsY => mLayoutMaxY;

    public void Initialize()
    {
        pitlanePath = new();
        pitlaneEntryPath = new();
        pitlaneExitPath = new();
    }

    public void PrepareCircuitData(int layout)
    {
        if (layout >= trackLayoutPath.Length)
        {
            // The circuit doesn't have this layout, so prepare the first one. The session falls back to it as well.
            Debug.LogError($"No Layout Path Exists for {layout}");
            layout = 0;
        }

        trackLayoutPath[layout].Prepare(false);
        pitlanePath.Prepare(false);
        pitlaneEntryPath.Prepare(true);
        pitlaneExitPath.Prepare(true);
        foreach (var path in crashPaths) path.Prepare(false);
        MeasureLayoutSize(trackLayoutPath[layout].data);

        foreach (var garage in teamPitGarages) garage.Prepare();
        mTeamPitGarageCount = teamPitGarages.Length;
        foreach (var garage in teamPitGarages) garage.ValidateDirection(this);
    }

    /// <summary>Uses the prepared paths of another race's scene, which has the same circuit.</summary>
    public void CopyPreparedPaths(CircuitScene preparedScene)
    {
        polePositionLocation = preparedScene.polePositionLocation;
        trackLayoutPath = preparedScene.trackLayoutPath;
        pitlanePath = preparedScene.pitlanePath;
        pitlaneEntryPath = preparedScene.pitlaneEntryPath;
        pitlaneExitPath = preparedScene.pitlaneExitPath;
        crashPaths = preparedScene.crashPaths;
        teamPitGarages = preparedScene.teamPitGarages;
        mTeamPitGarageCount = preparedScene.mTeamPitGarageCount;
        matrix = preparedScene.matrix;
        mLayoutMaxX = preparedScene.mLayoutMaxX;
        mLayoutMaxY = preparedScene.mLayoutMaxY;
        loadFailure = preparedScene.loadFailure;
    }

    public PathDataComponent GetTrackPath() => trackLayoutPath[(int)mTrackLayout];

    public void SetTrackLayout(Circuit.TrackLayout layout, bool shouldIgnoreInvalidLayout)
    {
        mTrackLayout = layout;
        if ((int)layout >= trackLayoutPath.Length)
        {
            mTrackLayout = Circuit.TrackLayout.TrackA;
            if (shouldIgnoreInvalidLayout)
            {
                Debug.LogError("Error Setting Track Layout");
                return;
            }
        }
        SetPathIDs();
    }

    private void SetPathIDs()
    {
        var track = GetTrackPath().data;
        pitlaneExitTrackPathID = FindNextTrackGate(track, pitlaneExitPath.data.GetLastGate().position);
        pitlaneEntryTrackPathID = FindNextTrackGate(track, pitlaneEntryPath.data.GetFirstGate().position);
        safetyCarEndGateID = PathUtility.WrapIndex(pitlaneEntryTrackPathID - 10, track.gateCount);

        var entry = pitlaneEntryPath.data.GetFirstGate().position;
        var gate = track.gates[PathController.FindGatesAround(track, entry).Previous];
        var place = new PathSpline.SplinePosition { id = -1 };
        track.racingLineSpline.FindSplinePositionForPoint(entry, gate.racingLineStart, gate.racingLineEnd, ref place,
            -1);
        maxLapProgressForPitCall = (place.pathDistance - TargetPointSteeringBehaviour.kPitLaneMergeLength)
            / track.racingLineSpline.length;

        mCrashPathsTrackPathIDs = new int[crashPaths.Length];
        mCrashPathFirstIDOutsideOfTrackBounds = new int[crashPaths.Length];
        mIsCrashPathValidForCurrentLayout = new bool[crashPaths.Length];
        for (var i = 0; i < crashPaths.Length; i++)
        {
            var crashingCarPath = crashPaths[i].data;
            var firstOffTrackGateID = PathUtility.GetFirstGateIDFurtherAwayThanWidth(crashingCarPath, track);
            mCrashPathsTrackPathIDs[i] = PathUtility.GetClosestTrackGateID(crashingCarPath, track, false);
            mCrashPathFirstIDOutsideOfTrackBounds[i] = firstOffTrackGateID;
            mIsCrashPathValidForCurrentLayout[i] =
                (crashingCarPath.crashLaneForAnyLayout || crashingCarPath.crashSplineForLayout == (int)mTrackLayout)
                && firstOffTrackGateID != 0;
        }
    }

    /// <summary>Places the grid boxes on alternating sides, each 1.4 car lengths behind the one before.</summary>
    public void CalculateGridPositions()
    {
        var track = GetTrackPath().data;
        var step = 1.4f * VehicleConstants.vehicleLength;
        var side = polePositionLocation == PolePositionLocation.Left ? 1 : -1;
        var centerLinePosition = new PathSpline.SplinePosition { id = -1 };

        var position = track.gates[track.startGateID].position;
        for (var i = 0; i < gridBoxCount; i++, side = -side)
        {
            var (previous, _) = PathController.FindGatesAround(track, position);
            var gate = track.gates[previous];
            position -= gate.normal * step;

            // Finds the last gate before the new position. It may be another gate than before, because the
            // position has just moved back by the distance between two grid boxes.
            (previous, _) = PathController.FindGatesAround(track, position);
            gate = track.gates[previous];
            track.centerLineSpline.FindSplinePositionForPoint(
                position, gate.centerLineStart, gate.centerLineEnd, ref centerLinePosition, -1);
            mGridBoxes[i].Setup(
                matrix.MultiplyPoint3x4(centerLinePosition.position
                    + centerLinePosition.right * (side * GridBoxSideOffset)),
                matrix.MultiplyPoint3x4(centerLinePosition.forward));
        }
    }

    /// <param name="gridPosition">The place on the grid, from 1.</param>
    public GridBox GetGridBox(int gridPosition) => mGridBoxes[gridPosition - 1];

    public void ClearPitGarageTeamAssignment() => mTeamPitGaragesByTeam.Clear();

    public void AssignTeamToPitGarage(int index, Team team) => mTeamPitGaragesByTeam[team] = teamPitGarages[index];

    public TeamPitGarage? GetTeamPitGarage(Team team)
    {
        if (mTeamPitGaragesByTeam.TryGetValue(team, out var garage)) return garage;
        Debug.LogError($"Failed to find TeamPitGarage for team {team.name}");
        return null;
    }

    public TeamPitGarage GetGarageForSafetyCar() => teamPitGarages[^1];

    public int ValidCrashLanesCount()
    {
        var count = 0;
        foreach (var isValid in mIsCrashPathValidForCurrentLayout)
            if (isValid)
                count++;
        return count;
    }

    public bool HasCrashLanes() => ValidCrashLanesCount() > 0;

    public PathDataComponent? GetRandomCrashLane(out int index, Vehicle vehicle, int forcedCrashLaneIndex)
    {
        index = 0;
        if (forcedCrashLaneIndex != -1)
        {
            index = forcedCrashLaneIndex;
            return crashPaths[forcedCrashLaneIndex];
        }
        if (crashPaths.Length == 0) return null;

        var from = SimRandomUtility.GetRandom(0, crashPaths.Length);
        PathDataComponent? chosenLane = null;
        for (var i = 0; i < crashPaths.Length; i++)
        {
            if (!mIsCrashPathValidForCurrentLayout[i]) continue;
            chosenLane = crashPaths[i];
            index = i;
            if (i >= from) break;
        }
        return chosenLane;
    }

    /// <summary>
    /// Returns the next crash lane ahead of a car: a path on which a car that has lost control leaves
    /// the track. After the last one, the first one of the lap follows. If <paramref name="vehicle"/>
    /// is null, returns a random one. Returns null if the circuit has no crash lanes.
    /// </summary>
    public PathDataComponent? GetClosedCrashLane(out int index, Vehicle? vehicle)
    {
        index = 0;
        if (crashPaths.Length == 0) return null;
        if (vehicle == null)
        {
            index = SimRandomUtility.GetRandom(0, crashPaths.Length);
            return crashPaths[index];
        }

        var next = vehicle.pathController.GetNextGate()?.id ?? -1;
        var ahead = -1;
        for (var i = 0; i < crashPaths.Length; i++)
        {
            if (!mIsCrashPathValidForCurrentLayout[i]) continue;
            var gate = mCrashPathsTrackPathIDs[i];
            if (gate > next && (ahead < 0 || gate < mCrashPathsTrackPathIDs[ahead])) ahead = i;
            if (gate < mCrashPathsTrackPathIDs[index]) index = i;
        }
        if (ahead >= 0) index = ahead;
        return crashPaths[index];
    }

    private void MeasureLayoutSize(PathData track)
    {
        foreach (ref var racingLinePoint in track.racingLineSpline.splinePositions.AsSpan())
        {
            mLayoutMaxX = new(Math.Min(mLayoutMaxX.x, racingLinePoint.position.x),
                Math.Max(mLayoutMaxX.y, racingLinePoint.position.x));
            mLayoutMaxY = new(Math.Min(mLayoutMaxY.x, racingLinePoint.position.z),
                Math.Max(mLayoutMaxY.y, racingLinePoint.position.z));
        }
    }

    private static int FindNextTrackGate(PathData track, SimVector3 position) =>
        PathController.FindGatesAround(track, position).Next;
}
