using Engine;

/// <summary>Parts of the race's display that no page holds at the moment, for one car of a running race. Shown by <c>--shot raceparts</c>.</summary>
public static class RaceParts
{
    public static void Open()
    {
        SampleRace.Show();
        var car = RaceDisplay.Race!.PlayersCars().Last();
        var page = new Node("RaceParts");
        page.Add<Canvas>().SortingOrder = 100;
        var ui = new Ui(page);
        ui.Put<Image>("Ground", out var ground).Fill();
        ground.Color = Theme.Ink1;

        ui.Add(out UIVehicleDataWidget data).At(24, 24, 560, 152);
        data.Setup(car);
        ui.Add(out UIDriverInfoDrivingStyleEngineMode tab).At(24, 200, 300, 170);
        tab.Setup(car, null);
        tab.ShowTab();
        ui.Add(out UISessionCarConditionInfoWidget condition).At(400, 200, 64, 22);
        condition.Setup(car);
        ui.Add(out UISessionPitLaneInfoWidget lane).At(400, 240, 64, 52);
        lane.Setup(car);
        ui.Add<UIVehicleOrdersWidget>().At(24, 400, 560, 72);
        ui.Add(out UISessionDriverTimerHUD timer).At(24, 500, 240, 90);
        timer.Setup(car);
        ui.Add<UIDataCenterButton>().At(300, 500, 48, 48);
    }
}
