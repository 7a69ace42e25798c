/*
 * Checks that a FrontendCamera's yaw follows elapsed time and pointer travel, not the number of
 * frames. Each test configures the camera on an inactive node before activating it, then simulates
 * the same span of time at 20 or 60 frames per second.
 */
using Engine;

namespace Tests;

public class StudioCameraTests
{
    [Theory]
    [InlineData(20)]
    [InlineData(60)]
    public void The_car_turns_as_slowly_on_every_machine(int pictures)
    {
        using var world = new World(new() { Width = 960, Height = 540 });
        var eye = new Node("Eye", null, active: false);
        eye.Add<Camera>();
        var orbit = eye.Add<FrontendCamera>();
        orbit.playerControlled = true;
        eye.SetActive(true);
        var before = orbit.yaw;
        // Two seconds pass either way, in 40 or 120 frames, so a gain of 12 means 6 per second.
        world.Frames(2 * pictures, 1f / pictures);
        Assert.Equal(12, orbit.yaw - before, .2f);
    }

    [Theory]
    [InlineData(20)]
    [InlineData(60)]
    public void A_drag_turns_the_car_as_far_on_every_machine(int pictures)
    {
        using var world = new World(new() { Width = 960, Height = 540 });
        var eye = new Node("Eye", null, active: false);
        eye.Add<Camera>();
        var orbit = eye.Add<FrontendCamera>();
        (orbit.playerControlled, orbit.startingYaw) = (true, 0);
        eye.SetActive(true);
        world.MovePointer(300, 300);
        world.PressPointer();
        world.Frame(1f / pictures);
        for (var i = 1; i <= pictures / 4; i++)
        {
            // The pointer ends at 500 after 5 steps or 15.
            world.MovePointer(300 + 200f * i / (pictures / 4), 300);
            world.Frame(1f / pictures);
        }
        Assert.InRange(orbit.yaw, 36, 42);
    }
}
