public static partial class ComponentGallery
{
    /// <summary>Shows parts of the race display that players seldom see, for one car of a running race.</summary>
    private static void LayoutRaceWidgets(UIBuilder ui)
    {
        // Must run first, because the next line takes the running race as given and would throw
        // without one. It also needs at least one car of the player, as Last throws on an empty
        // list.
        SampleRace.Show();
        var car = RaceHudUtility.Race!.GetPlayersCars().Last();

        ui.Add(out UIVehicleDataWidget data).At(24, 24, 560, 152);
        data.Setup(car);
        ui.Add(out UIDriverInfoDrivingStyleEngineMode tab).At(24, 200, 300, 170);
        // The tabs here and further down are set up first and then shown by an explicit call,
        // since no race event does it on this page.
        tab.Setup(car, null);
        tab.ShowTab();
        ui.Add(out UISessionCarConditionInfoWidget condition).At(400, 200, 64, 22);
        condition.Setup(car);
        ui.Add(out UISessionPitLaneInfoWidget pitLaneInfo).At(400, 240, 64, 52);
        pitLaneInfo.Setup(car);
        // This widget, like the data button, the weather displays and the vote, is given no car
        // here, so what it shows does not depend on the one chosen above.
        ui.Add<UIVehicleOrdersWidget>().At(24, 400, 560, 72);
        ui.Add(out UISessionDriverTimerHUD timer).At(24, 500, 240, 90);
        timer.Setup(car);
        ui.Add<UIDataCenterButton>().At(300, 500, 48, 48);

        ui.Add(out UIPenaltyMessage penaltyMessage).At(640, 24, 496, 60);
        penaltyMessage.Setup(car, null);
        penaltyMessage.ShowTab();
        // The four feeds start at 110, 150, 190 and 230. The last ends at 262, above the pit panel
        // at 290, so there is no room for a fifth.
        var nextY = 110f;
        foreach (var source in new[]
            {
                CommentaryManager.Source.New1stPlaceDriver, CommentaryManager.Source.Crashes,
                CommentaryManager.Source.DriverSetsPB, CommentaryManager.Source.Overtakes
            })
        {
            // One feed for each source lets the kinds of message be seen together instead of one
            // after the other.
            ui.Add(out UICommentaryFeedWidget feed).At(640, nextY, 300, 32);
            // Started by hand, so that the feed is ready before it gets its first entry.
            feed.OnStart();
            feed.OnNewCommentaryEntry($"{car.LastName}: {source}", source);
            nextY += 40;
        }
        ui.Add(out UIPitPanelInfoWidget pitPanelInfo).At(640, 290, 496, 88);
        pitPanelInfo.QueueTutorialPitstop(20, (int)car.Tyres, true, 20, .4f, .9f);
        ui.Add<WeatherForecastWidget>().At(640, 400, 600, 124);
        ui.Add<UINavBarSessionWeather>().At(640, 544, 150, 40);
        ui.Add<UINavBarTrackWater>().At(800, 544, 120, 40);
        ui.Add(out UIDriverCurrentSessionDetails details).At(24, 630, 760, 72);
        details.Setup(car, false);
        ui.Add<UISessionTeamModeDriverVoteWidget>().At(940, 544, 300, 120);
    }
}
