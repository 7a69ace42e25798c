/*
 * Pins down the numeric behaviour of the simulation's own maths: rounding, ranges, angles,
 * rotations, vectors, animation curves, easing and motion. The tests are independent of one
 * another and compare results with values worked out by hand. Many cases lie on a boundary, such
 * as a range without width, a duplicate key or a distance that is out of reach. Callers may rely
 * on these results, so treat a changed number as a change of behaviour.
 */
using VLTShared;

namespace Tests;

public class SimMathTests
{
    [Fact]
    public void Halves_are_rounded_to_the_even_number()
    {
        Assert.Equal([2, 4, -2, 0], new[] { 2.5f, 3.5f, -2.5f, 0.5f }.Select(SimMathf.RoundToInt));
        Assert.Equal(2, SimMathf.ClampToInt(2.5f, 0, 10));
        Assert.Equal([2000, 1000, -1000], new[] { 1500, 1499, -1600 }.Select(SimMathf.RoundToNearestThousand));
        Assert.Equal(-100000, SimMathf.RoundToNearestHundredThousands(-150000));
    }

    [Fact]
    public void The_next_multiple_of_5_after_10_is_15()
    {
        // The result is strictly beyond the input even if that is a multiple already. With a step
        // of 0 the next whole number is returned, 11 for 10.
        Assert.Equal((15, 15, 11, 5), (SimMathf.NextMultipleOf(10, 5), SimMathf.NextMultipleOf(11, 5),
            SimMathf.NextMultipleOf(10, 0), SimMathf.PreviousMultipleOf(10, 5)));
    }

    /// <summary>
    /// Results lie above -180 and up to 180: a turn of 190 becomes -170, and from 350 to 10 it is
    /// 20 across zero.
    /// </summary>
    [Theory]
    [InlineData(0, 180, 180)]
    [InlineData(0, 190, -170)]
    [InlineData(350, 10, 20)]
    public void The_difference_between_two_angles_is_measured_the_shorter_way(float from, float to, float delta) =>
        Assert.Equal(delta, SimMathf.DeltaAngle(from, to), 1e-4f);

    [Fact]
    public void Ranges_are_interpolated_wrapped_and_merged()
    {
        // A range without width cannot be divided by; InverseLerp gives 0 here and NormaliseValue
        // 1.
        Assert.Equal((0f, 1f), (SimMathf.InverseLerp(5, 5, 3), SimMathf.NormaliseValue(3, 5, 5)));
        Assert.Equal((359f, 1f), (SimMathf.Repeat(-1, 360), SimMathf.PingPong(3, 2)));
        // Both bounds belong to the range, so one step past 10 leads to 0 and one step below 0
        // leads to 10.
        Assert.Equal((0, 10), (SimMathf.Wrap(11, 0, 10), SimMathf.Wrap(-1, 0, 10)));
        Assert.Equal(2.5f, SimMathf.Lerp(0, 5, 0.5f));

        // The list is changed in place and need not be sorted. (1, 3) and (0, 2) overlap and merge
        // into (0, 3), whereas (3, 4) merely touches it and stays separate.
        List<(float, float)> ranges = [(1, 3), (0, 2), (3, 4)];
        SimMathf.CoalesceRanges(ranges);
        Assert.Equal([(0, 3), (3, 4)], ranges);
    }

    [Fact]
    public void A_damped_value_stops_at_its_target()
    {
        // At this speed a step of half a second would shoot far past 10, so the value must land on
        // the target and lose its velocity.
        var velocity = 100f;
        Assert.Equal(10, SimMathf.SmoothDamp(9, 10, ref velocity, 1, float.PositiveInfinity, 0.5f));
        Assert.Equal(0, velocity);
    }

    [Fact]
    public void Looking_to_the_right_is_a_rotation_by_90_degrees()
    {
        var rotation = SimQuaternion.LookRotation(SimVector3.right);
        Assert.True(rotation * SimVector3.forward == SimVector3.right);
        Assert.Equal(90, rotation.eulerAngles.y, 1e-3f);
        // Euler angles are reported from 0 upwards, so -90 comes back as 270.
        Assert.Equal(270, SimQuaternion.AngleAxis(-90, SimVector3.up).eulerAngles.y, 1e-3f);
        Assert.True(Matrix4x4.Rotate(rotation).MultiplyPoint3x4(SimVector3.forward) == SimVector3.right);
    }

    [Fact]
    public void Very_short_vectors_have_no_direction()
    {
        // A length of 0.00001 is too short to normalise, so the result is zero. The angle to a
        // zero vector counts as 90 degrees.
        Assert.Equal(SimVector3.zero, new SimVector3(1e-5f, 0, 0).normalized);
        Assert.Equal(90, SimVector3.Angle(SimVector3.zero, SimVector3.up), 1e-3f);
        Assert.Equal(-90, SimVector3.SignedAngle(SimVector3.right, SimVector3.forward, SimVector3.up), 1e-3f);
    }

    [Fact]
    public void Animation_curves_are_constant_outside_their_keys()
    {
        var curve = SimAnimationCurve.Linear(0, 0, 10, 5);
        Assert.Equal([0, 2.5f, 5], new[] { -1f, 5, 20 }.Select(curve.Evaluate));
        // With flat ends the curve is 3t² - 2t³, and for t = 0.25 this gives 0.1875 - 0.03125 =
        // 0.15625.
        Assert.Equal(0.15625f, SimAnimationCurve.EaseInOut(0, 0, 1, 1).Evaluate(0.25f));

        // Two keys at time 1 make a jump from 3 to 7; just after it the second key counts.
        var curveWithJump = new SimAnimationCurve(new SimKeyframe(0, 0), new SimKeyframe(1, 3), new SimKeyframe(1, 7),
            new SimKeyframe(2, 9));
        Assert.Equal(7, curveWithJump.Evaluate(1.0001f), 1e-2f);
    }

    [Fact]
    public void The_keys_of_a_curve_stay_sorted_by_time()
    {
        var curve = SimAnimationCurve.Linear(0, 0, 10, 10);
        // AddKey returns the index of the new key, or -1 if its time is already taken. The keys
        // are now at 0, 4, 10 and 12.
        Assert.Equal((1, -1, 3), (curve.AddKey(4, 8), curve.AddKey(4, 5), curve.AddKey(12, 0)));
        // Moving the key from 4 to 11 puts it behind the one at 10, so its index changes from 1 to
        // 2.
        Assert.Equal(2, curve.MoveKey(1, new(11, 3)));
        curve.RemoveKey(0);
        Assert.Equal([10, 11, 12], curve.keys.Select(key => key.time));

        // The slopes on either side are (3 - 10) / 1 = -7 and (0 - 3) / 1 = -3, and their mean is
        // -5.
        curve.SmoothTangents(1, 0);
        Assert.Equal(-5, curve[1].outTangent);
    }

    /// <summary>
    /// InBack first swings below the start, hence the negative value. The number 41 is no defined
    /// curve and yields the start value.
    /// </summary>
    [Theory]
    [InlineData(SimEasingUtility.Easing.InOutQuad, 0.5f, 0.5f)]
    [InlineData(SimEasingUtility.Easing.OutBounce, 1, 1)]
    [InlineData(SimEasingUtility.Easing.InBack, 0.5f, -0.0876975f)]
    [InlineData(SimEasingUtility.Easing.OutInSin, 0.25f, 0.3535534f)]
    [InlineData(SimEasingUtility.Easing.OutElastic, 0, 0)]
    [InlineData((SimEasingUtility.Easing)41, 0.5f, 0)]
    public void Easing_curves_pass_through_their_points(SimEasingUtility.Easing curve, float time, float value) =>
        Assert.Equal(value, SimEasingUtility.EaseByType(curve, 0f, 1f, time), 1e-5f);

    [Fact]
    public void All_easing_curves_lead_from_start_to_end()
    {
        foreach (var curve in Enum.GetValues<SimEasingUtility.Easing>())
        {
            // A start of 2 and an end of 3 show that the curve is scaled and shifted; the
            // tolerance allows for curves that miss their ends slightly.
            Assert.Equal(2, SimEasingUtility.EaseByType(curve, 2f, 3f, 0), 2e-3f);
            Assert.Equal(3, SimEasingUtility.EaseByType(curve, 2f, 3f, 1), 2e-3f);
        }
    }

    [Fact]
    public void The_travel_time_of_an_accelerated_object_ends_when_it_first_reaches_the_distance()
    {
        using var _ = new SimContext(1).Enter();
        // 100 = 10t + t² gives t = 6.180 seconds.
        Assert.Equal(6180, SimPhysicsUtility.GetTimeToTravelDistance(100, 10, 2).TotalMilliseconds);
        // 9 = 10t - t² is met at 1 and again at 9 seconds, and the first counts. When braking from
        // 10 at 2, the object stops after 25, so a distance of 30 is out of reach and gives zero.
        Assert.Equal(1000, SimPhysicsUtility.GetTimeToTravelDistance(9, 10, -2).TotalMilliseconds);
        Assert.Equal(TimeSpan.Zero, SimPhysicsUtility.GetTimeToTravelDistance(30, 10, -2));
        // Speeding up at 5 and braking at 10 from rest to rest over 100 means v²/10 + v²/20 = 100,
        // so v is about 25.82.
        Assert.Equal(25.82f, SimPhysicsUtility.GetPeakSpeedOverDistanceGivenBoundryConditions(100, 5, -10, 0, 0),
            1e-2f);
    }
}
