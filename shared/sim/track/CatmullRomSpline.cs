/*
 * Calculates each cubic segment from four neighbouring vertices, so that the curve has the same
 * derivative on both sides of a vertex where two segments meet. Adding, moving or removing a
 * vertex changes _data first and then calls UpdateAdjacentSegments, which recalculates the nearby
 * segments and marks the lengths as out of date. Create fills the list directly instead and
 * calculates each segment once.
 */
namespace VLTShared;

/// <summary>
/// A Catmull-Rom spline, which passes through all its vertices.
/// At the ends of an open curve, the last vertex is repeated.
/// </summary>
public class CatmullRomSpline : BaseSpline
{
    public static CatmullRomSpline Create(IReadOnlyList<SimVector3> points, SplineTypes type)
    {
        var spline = new CatmullRomSpline { _type = type };
        foreach (var point in points) spline._data.Add(new() { Position = point });
        if (spline.Valid)
            for (var i = 0; i < spline.SegmentCount; i++)
                spline.UpdateSegment(i);
        return spline;
    }

    public override SplineTypes SplineType
    {
        get => _type;
        set
        {
            if (_type == value) return;
            _type = value;
            // Opening or closing the curve changes neighbours only at its ends, so updating around
            // the first and last vertex is enough.
            UpdateAdjacentSegments(0);
            UpdateAdjacentSegments(_data.Count - 1);
        }
    }

    public override void AddVertexFirst(SimVector3 p) => InsertBefore(0, p);

    public override void AddVertexLast(SimVector3 p)
    {
        _data.Add(new() { Position = p });
        UpdateAdjacentSegments(_data.Count - 1);
    }

    public override void RemoveVertex(int index)
    {
        _data.RemoveAt(index);
        // Segments index - 2 to index now have a different neighbour. Passing index - 1 covers
        // them, as it updates index - 3 to index.
        UpdateAdjacentSegments(index - 1);
    }

    public override void Clear()
    {
        _data.Clear();
        _recalcSegmentsLength = true;
    }

    public override void InsertBefore(int index, SimVector3 p)
    {
        _data.Insert(index, new() { Position = p });
        UpdateAdjacentSegments(index);
    }

    public override void InsertAfter(int index, SimVector3 p) => InsertBefore(index + 1, p);

    public override SimVector3 GetVertex(int index) => _data[index].Position;

    public override void SetVertex(int index, SimVector3 p)
    {
        _data[index].Position = p;
        UpdateAdjacentSegments(index);
    }

    protected override void UpdateSegment(int index)
    {
        var count = _data.Count;
        SimVector3 p0, p1 = _data[index].Position, p2, p3;
        if (_type == SplineTypes.Closed)
        {
            p0 = _data[index == 0 ? count - 1 : index - 1].Position;
            p2 = _data[(index + 1) % count].Position;
            p3 = _data[(index + 2) % count].Position;
        }
        else
        {
            p0 = index == 0 ? p1 : _data[index - 1].Position;
            // On an open curve, index must not be that of the last vertex, because no segment
            // starts there.
            p2 = _data[index + 1].Position;
            p3 = index + 2 < count ? _data[index + 2].Position : p2;
        }

        var item = _data[index];
        item.A = p1;
        item.B = 0.5f * (p2 - p0);
        item.C = p0 - 2.5f * p1 + 2 * p2 - 0.5f * p3;
        item.D = 0.5f * (3 * p1 - p0 - 3 * p2 + p3);
    }

    /// <summary>Recalculates the segments that a vertex affects: the two before it and the two after it.</summary>
    private void UpdateAdjacentSegments(int vertexIndex)
    {
        _recalcSegmentsLength = true;
        if (!Valid) return;

        var count = _data.Count;
        for (var i = vertexIndex - 2; i <= vertexIndex + 1; i++)
        {
            // The second remainder wraps negative indices: with 5 vertices, -2 becomes segment 3.
            if (_type == SplineTypes.Closed)
                UpdateSegment((i % count + count) % count);
            else if (i >= 0 && i < SegmentCount) UpdateSegment(i);
        }
    }
}
