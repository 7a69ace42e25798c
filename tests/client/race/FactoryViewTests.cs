/*
 * Shows the factory scene in the running game, turns the mouse wheel over it and compares how far
 * the orbit camera is from its target at both ends of the zoom.
 */
using System.Numerics;
using Engine;

namespace Tests;

public class FactoryViewTests
{
    [Fact]
    public void A_few_turns_of_the_mouse_wheel_zoom_from_one_end_of_the_range_to_the_other()
    {
        using var run = new RaceTestFixture();
        UIManager.instance.ChangeScreen(UIScreenType.HQScreen);
        var factoryScene = new Node("Factory").Add<HeadquartersBackground>().Node.Add<FactoryScene>();
        factoryScene.Node.SetActive(true);
        for (var i = 0; i < 60; i++) run.RunFrame();
        UIManager.instance.UIBackground.SetBackground(UIBackground.Type.Scene);
        var orbitCamera = factoryScene.camera.Node.Get<FrontendCamera>()!;
        World.Current.MovePointer(300, 300);
        // The order matters: this call first brings the camera to the near end, wherever it
        // started, so that the next one has to cross the whole range in six turns.
        var nearDistance = ZoomAndMeasureDistance(1);
        var farDistance = ZoomAndMeasureDistance(-1);
        Assert.True(farDistance > nearDistance * 1.5f, $"{nearDistance} to {farDistance}");

        float ZoomAndMeasureDistance(int direction)
        {
            for (var i = 0; i < 6; i++)
            {
                World.Current.ScrollWheel(direction);
                for (var frame = 0; frame < 15; frame++) run.RunFrame();
            }
            return Vector3.Distance(orbitCamera.Node.Transform.Position, orbitCamera.targetOffset);
        }
    }
}
