/*
 * Builds the demo scene in a World, checks that one click reaches its button once, types into its
 * field and saves a picture.
 */
using Engine;
namespace Tests;
public class SmokeTests
{
    [Fact]
    public void Picture()
    {
        using var world = new World();
        var demo = Demo.Build();
        var clicks = 0;
        demo.Button.Clicked.Add(() => clicks++);
        Assert.True(world.Click(demo.Button));
        Assert.Equal(1, clicks);
        Assert.True(world.Click(demo.Field));
        world.Type("Hello there");
        world.Frames(5);
        world.SavePng("/tmp/demo.png");
    }
}
