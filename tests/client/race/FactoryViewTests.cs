using System.Numerics;
using Engine;

namespace Tests;

public class FactoryViewTests
{
    [Fact]
    public void A_few_turns_of_the_wheel_lead_from_one_end_of_the_view_to_the_other()
    {
        using var run = new RaceRun();
        UIManager.instance.ChangeScreen(UIScreenType.HQScreen);
        var factory = new Node("Factory").Add<HeadquartersBackground>().Node.Add<FactoryScene>();
        factory.Node.SetActive(true);
        for (var i = 0; i < 60; i++) run.Frame();
        UIManager.instance.UIBackground.SetBackground(UIBackground.Type.Scene);
        var orbit = factory.camera.Node.Get<FrontendCamera>()!;
        World.Current.MovePointer(300, 300);
        var (near, far) = (Turn(1), Turn(-1));
        Assert.True(far > near * 1.5f, $"{near} to {far}");

        float Turn(int way)
        {
            for (var i = 0; i < 6; i++)
            {
                World.Current.ScrollWheel(way);
                for (var frame = 0; frame < 15; frame++) run.Frame();
            }
            return Vector3.Distance(orbit.Node.Transform.Position, orbit.targetOffset);
        }
    }
}
