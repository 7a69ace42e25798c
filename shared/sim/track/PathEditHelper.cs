/*
 * Edits the point list of a PathData in place, keeping a cursor and a selection as indices into
 * it. The list is looked up on each access and belongs to the path's current spline mode, so
 * switching that mode points the same indices at other points. Callers step through with MoveNext
 * or MoveNextGate, read or mark the item under the cursor, then change the path around the
 * selection. Adding or removing points leaves the built segments as they were until Build runs,
 * whereas MakeFinishLine and Scale rebuild at once.
 */
namespace VLTShared;

/// <summary>Edits the points of a path, one selected at a time. For a circuit editor.</summary>
public sealed class PathEditHelper(PathData data)
{
    public enum EditMode { Layout, RacingLine, Gates }

    private const float DistanceToAppendedPoint = 200, PathGrowFactor = 1.025f, PathShrinkFactor = 0.975f;

    private readonly PathData mData = data;
    private EditMode mEditMode;
    /// <summary>
    /// -1 means before the first item for the two cursors and nothing selected for the two
    /// selections.
    /// </summary>
    private int mIndex = -1, mSelectedIndex = -1, mGateIndex = -1, mSelectedGateIndex = -1;

    private List<SimVector3> Points => mData.points;

    // ---- Iteration ----

    public bool MoveNext() => ++mIndex < Points.Count;
    public bool MoveNextGate() => ++mGateIndex < mData.gates.Count;
    public void Reset() => mIndex = mGateIndex = -1;

    public int index => mIndex;
    public int gateIndex => mGateIndex;
    public SimVector3 point { get => Points[mIndex]; set => Points[mIndex] = value; }
    public SimVector3 gatePoint => mData.gates[mGateIndex].position;

    // ---- Selection ----

    public int selectedIndex { get => mSelectedIndex; set => mSelectedIndex = value; }
    public int selectedGateIndex { get => mSelectedGateIndex; set => mSelectedGateIndex = value; }
    public bool isSomethingSelected => mSelectedIndex != -1;
    public bool isAGateSelected => mSelectedGateIndex != -1;
    public bool selected { get => mSelectedIndex == mIndex; set => mSelectedIndex = value ? mIndex : -1; }
    public bool gateSelected
    {
        get => mSelectedGateIndex == mGateIndex;
        set => mSelectedGateIndex = value ? mGateIndex : -1;
    }
    public SimVector3 selectedPoint { get => Points[mSelectedIndex]; set => Points[mSelectedIndex] = value; }
    public PathData.GateType selectedGateType
    {
        get => mData.gates[mSelectedGateIndex].gateType;
        set => mData.gates[mSelectedGateIndex].gateType = value;
    }
    public EditMode editMode { get => mEditMode; set => mEditMode = value; }

    public void SelectFirst() => mSelectedIndex = Points.Count > 0 ? 0 : -1;
    public void SelectNext() => mSelectedIndex = mSelectedIndex + 1 < Points.Count ? mSelectedIndex + 1 : 0;
    /// <summary>
    /// Both 0 and -1 lead to the last point; on an empty list Count - 1 is -1, so nothing is
    /// selected.
    /// </summary>
    public void SelectPrev() => mSelectedIndex = mSelectedIndex > 0 ? mSelectedIndex - 1 : Points.Count - 1;

    // ---- Changes ----

    public void AppendPoint()
    {
        mData.AppendPoint(Points.Count == 0
            ? SimVector3.zero
            : Points[^1] + SimVector3.right * DistanceToAppendedPoint);
        mSelectedIndex = Points.Count - 1;
    }

    /// <summary>
    /// The new point takes over the selected index and so becomes the selection. Before point 0 it
    /// lands halfway between the last and first points.
    /// </summary>
    public void InsertBefore()
    {
        if (TryExtendSinglePointPath()) return;
        var previousPoint = mSelectedIndex > 0 ? Points[mSelectedIndex - 1] : Points[^1];
        mData.InsertPoint(mSelectedIndex, (selectedPoint + previousPoint) * 0.5f);
    }

    /// <summary>
    /// The increment runs before the midpoint is computed: with point 2 selected, the midpoint of
    /// points 2 and 3 goes in at index 3 and is selected.
    /// </summary>
    public void InsertAfter()
    {
        if (TryExtendSinglePointPath()) return;
        if (mSelectedIndex == Points.Count - 1)
            mData.InsertPoint(mSelectedIndex, selectedPoint);
        else
            mData.InsertPoint(++mSelectedIndex, (Points[mSelectedIndex - 1] + Points[mSelectedIndex]) * 0.5f);
    }

    /// <summary>
    /// A lone point has no neighbour to form a midpoint with, so a point one unit away goes in
    /// before it; true tells the caller to stop.
    /// </summary>
    private bool TryExtendSinglePointPath()
    {
        if (Points.Count != 1) return false;
        mData.InsertPoint(0, Points[0] + SimVector3.right);
        return true;
    }

    public void Remove()
    {
        Points.RemoveAt(mSelectedIndex);
        ClampSelectedIndex();
    }

    public void RemoveLast()
    {
        if (Points.Count > 0) mData.RemoveLastPoint();
        ClampSelectedIndex();
    }

    /// <summary>
    /// After a removal the index stays and selects the following point; removing the last of 4
    /// moves it from 3 to 2, and an emptied list gives -1.
    /// </summary>
    private void ClampSelectedIndex() => mSelectedIndex = Math.Min(mSelectedIndex, Points.Count - 1);

    public void ReverseDirection() => new TeamPitGarage().ReversePathDirection(mData);

    /// <summary>Makes the selected point the first of the path.</summary>
    public void MakeFinishLine()
    {
        if (Points.Count == 0) return;
        var first = mSelectedIndex == Points.Count ? Points.Count - 1 : Math.Max(mSelectedIndex, 0);
        // Rotates the order without moving a point: with 5 points and first = 2 it becomes 2, 3,
        // 4, 0, 1.
        mData.points = [.. Points[first..], .. Points[..first]];
        mData.Build();
    }

    public void ScaleUp() => Scale(PathGrowFactor);
    public void ScaleDown() => Scale(PathShrinkFactor);

    /// <summary>
    /// Build and Points act on the current mode, so each mode is activated in turn and the caller's
    /// mode restored at the end.
    /// </summary>
    public void Scale(float factor)
    {
        var previousMode = mData.splineMode;
        foreach (var mode in (ReadOnlySpan<PathData.SplineMode>)
            [PathData.SplineMode.Layout, PathData.SplineMode.RacingLine])
        {
            mData.SetSplineMode(mode);
            for (var i = 0; i < Points.Count; i++) Points[i] *= factor;
            mData.Build();
        }
        // Build doesn't recreate gates, so their positions are scaled here to stay on the path.
        foreach (var gate in mData.gates) gate.position *= factor;
        mData.SetSplineMode(previousMode);
    }
}
