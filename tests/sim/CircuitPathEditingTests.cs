/*
 * Checks the editing of a circuit's path and the gates that are laid beside it. Both tests start
 * from the same small loop, which is built from its points before use. One moves the selection and
 * reorders or scales the points through the edit helper; the other compares gates at a sideways
 * offset with those on the path itself.
 */
using VLTShared;

namespace Tests;

public class CircuitPathEditingTests
{
    private static PathData CreateSquarePath(PathData.Type type = PathData.Type.Loop)
    {
        var path = new PathData { type = type };
        // Four corners of a square and a fifth point that bends the last side outwards, so the
        // points have the indices 0 to 4.
        foreach (var (x, z) in new[] { (0f, 0f), (0, 400), (400, 400), (400, 0), (200, -60) })
            path.AppendPoint(new(x, 0, z));
        path.Build();
        return path;
    }

    [Fact]
    public void The_selected_point_can_become_the_first_one_and_the_selection_wraps_around()
    {
        var path = CreateSquarePath();
        // A copy is needed, because the edits below change the path's own points.
        var originalPoints = path.points.ToArray();
        var editHelper = path.GetEditHelper();
        editHelper.SelectFirst();
        editHelper.SelectPrev();
        Assert.Equal(4, editHelper.selectedIndex);
        editHelper.SelectNext();
        Assert.Equal(0, editHelper.selectedIndex);

        editHelper.selectedIndex = 3;
        editHelper.MakeFinishLine();
        Assert.Equal([originalPoints[3], originalPoints[4], originalPoints[0], originalPoints[1], originalPoints[2]],
            path.points);

        editHelper.ScaleUp();
        editHelper.ScaleDown();
        // Scaling up by 2.5% and down by 2.5% does not cancel out: 1.025 * 0.975 = 0.999375, so
        // 400 becomes 399.75.
        Assert.Equal(originalPoints[3].x * 0.999375f, path.points[0].x, 2);
    }

    [Theory]
    [InlineData(5, true)]
    [InlineData(-5, false)]
    public void A_line_beside_the_path_keeps_its_side_and_its_spacing(float side, bool left)
    {
        var path = CreateSquarePath();
        var gates = PathDataComponent.CalculateGates(path, Matrix4x4.identityMatrix, side, 12);
        // The number follows from the length of the path itself, not of the offset line. A length
        // of 1640 would give 136 - 1 = 135 gates.
        Assert.Equal((int)(path.length / 12) - 1, gates.Count);

        // The first side of the square runs towards larger z, so left is towards smaller x.
        var nearestGate = PathDataComponent.GetClosestGate(gates, new(0, 0, 200))!;
        Assert.Equal(left, nearestGate.position.x
            < PathDataComponent.GetClosestGate(PathDataComponent.CalculateGates(path, Matrix4x4.identityMatrix, 0, 12),
                new(0, 0, 200))!.position.x);
        // A gate's normal points along the direction of travel, here towards larger z, and not to
        // the side.
        Assert.InRange(SimVector3.Dot(nearestGate.normal, new(0, 0, 1)), 0.8f, 1);
    }
}
