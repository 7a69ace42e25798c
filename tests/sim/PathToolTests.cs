/*
 * Checks the editing tool and the parallel gate lines of a path, both on the small closed path
 * that Square builds from five points.
 */
using VLTShared;

namespace Tests;

public class PathToolTests
{
    private static PathData Square(PathData.Type type = PathData.Type.Loop)
    {
        var path = new PathData { type = type };
        foreach (var (x, z) in new[] { (0f, 0f), (0, 400), (400, 400), (400, 0), (200, -60) }) path.AppendPoint(new(x, 0, z));
        path.Build();
        return path;
    }

    [Fact]
    public void The_selected_point_becomes_the_first_and_selection_wraps()
    {
        var path = Square();
        var before = path.points.ToArray();
        var tool = path.GetEditHelper();
        tool.SelectFirst();
        tool.SelectPrev();
        // Stepping back from the first point leads to the last of the five, index 4.
        Assert.Equal(4, tool.selectedIndex);
        tool.SelectNext();
        Assert.Equal(0, tool.selectedIndex);

        tool.selectedIndex = 3;
        tool.MakeFinishLine();
        // The points are rotated, not reordered, so the road keeps its shape and direction.
        Assert.Equal([before[3], before[4], before[0], before[1], before[2]], path.points);

        tool.ScaleUp();
        tool.ScaleDown();
        // Scaling up and down again is not an exact undo: an x of 400 ends at 399.75.
        Assert.Equal(before[3].x * 0.999375f, path.points[0].x, 2);
    }

    [Theory]
    [InlineData(5, true)]
    [InlineData(-5, false)]
    public void A_line_beside_the_path_keeps_its_side_and_its_steps(float side, bool left)
    {
        var path = Square();
        var gates = PathDataComponent.CalculateGates(path, Matrix4x4.identityMatrix, side, 12);
        Assert.Equal((int)(path.length / 12) - 1, gates.Count);

        // The first side of the square runs towards larger z, so left is towards smaller x.
        var beside = PathDataComponent.GetClosestGate(gates, new(0, 0, 200))!;
        // A line with offset 0 serves as the reference for the side.
        Assert.Equal(left, beside.position.x < PathDataComponent.GetClosestGate(PathDataComponent.CalculateGates(path, Matrix4x4.identityMatrix, 0, 12), new(0, 0, 200))!.position.x);
        // The normal must still point along the direction of travel.
        Assert.InRange(SimVector3.Dot(beside.normal, new(0, 0, 1)), 0.8f, 1);
    }
}
