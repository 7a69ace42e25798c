/*
 * Checks the way from one screen to the next: loading the front end, going back and forward, and
 * what happens when requests, clicks or unknown screens interfere. Where a test needs a finished
 * change it calls OpenScreen, and where it needs to step in halfway it calls ChangeScreenFull and
 * runs a part of the transition. The fractions of a second passed to RunSeconds therefore depend
 * on the transition lengths and must be changed together with them.
 */
namespace Tests.Interface;

public class ScreenTests : InterfaceTest
{
    [Fact]
    public void Seven_screens_load_with_the_front_end()
    {
        // The difference is compared, since the manager may hold screens before the set is loaded.
        var before = Manager.screens.Count;
        var done = false;
        Manager.LoadScreenSet(UIScreenSet.Type.Frontend, () => done = true);
        Assert.True(RunUntil(() => done));
        Assert.Equal(7, Manager.screens.Count - before);
        Assert.Equal(1, Manager.GetLoadingProgressNormalised01());
        Assert.False(Manager.isLoadingScreens);
    }

    [Fact]
    public void Back_and_forward_retrace_the_way()
    {
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(UIScreenType.ScoutingScreen);
        OpenScreen(UIScreenType.GarageScreen);
        // The third screen is the current one and is in neither stack.
        Assert.Equal((2, 0), (Manager.backStackLength, Manager.forwardStackLength));

        Manager.OnBackButton();
        Assert.True(RunUntil(() => Manager.currentScreen is ScoutingScreen));
        Assert.Equal((1, 1), (Manager.backStackLength, Manager.forwardStackLength));
        // Going back moves GarageScreen to the forward stack and also makes it the previous
        // screen.
        Assert.Equal("GarageScreen", Manager.previousScreenName);

        Manager.OnForwardButton();
        Assert.True(RunUntil(() => Manager.currentScreen is GarageScreen));
        Assert.Equal((2, 0), (Manager.backStackLength, Manager.forwardStackLength));
    }

    [Fact]
    public void A_change_waits_for_the_first_half_of_a_fade()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        OpenScreen(UIScreenType.GarageScreen);
        OpenScreen(UIScreenType.HomeScreen);
        Manager.ChangeScreenFull(UIScreenType.ScoutingScreen, UIManager.ScreenTransition.Fade, 1);
        RunSeconds(.3f);
        // Nine of the fade's thirty frames have run, so this request is dropped and logged, not
        // queued. Twelve frames later ScoutingScreen is current, and the same request succeeds.
        Manager.ChangeScreen(UIScreenType.GarageScreen);
        Assert.Contains(Lines, line => line.Text.Contains("during screen Fade"));
        RunSeconds(.4f);
        Assert.IsType<ScoutingScreen>(Manager.currentScreen);
        Manager.ChangeScreen(UIScreenType.GarageScreen);
        Assert.True(RunUntil(() => Manager.currentScreen is GarageScreen));
    }

    [Fact]
    public void What_was_asked_for_last_stands_whatever_loads_longer()
    {
        OpenScreen(UIScreenType.GarageScreen);
        OpenScreen(UIScreenType.HomeScreen);
        var reached = "";
        Manager.ChangeScreenFull(UIScreenType.PartsDecayScreen, UIManager.ScreenTransition.Fade, .5f);
        // The callback notes which screen is current when the change happens. Together with the
        // name at the end, this shows that the first request didn't take over in between or later.
        Manager.ChangeScreenFull(UIScreenType.GarageScreen, UIManager.ScreenTransition.Fade, .5f, inScreenChangingAction: () => reached = Manager.currentScreenName);
        RunSeconds(3);
        Assert.Equal(("GarageScreen", "GarageScreen"), (reached, Manager.currentScreenName));
        Assert.False(Manager.isChangingScreen);
    }

    [Fact]
    public void A_press_hurries_the_change_that_runs_and_not_the_next_one()
    {
        Manager.ChangeScreenFull(UIScreenType.ScoutingScreen, UIManager.ScreenTransition.Fade, 3);
        RunSeconds(.1f);
        Run.World.Click(640, 5);
        // At this point 1.1 of the 3 seconds have passed, so the fade can be over only because of
        // the click.
        RunSeconds(1);
        Assert.False(Manager.isScreenFadeActive);
        Manager.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.FadeFrom, 1);
        // The second fade must still run at half its length, which it wouldn't if the click were
        // remembered.
        RunSeconds(.5f);
        Assert.True(Manager.isScreenFadeActive);
    }

    [Fact]
    public void A_screen_that_does_not_exist_leaves_everything_as_it_was()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var touched = false;
        Manager.ChangeScreen(UIScreenType.None, () => touched = true);
        // C# allows the cast of a number that the enum doesn't define, so the manager has to
        // handle such a value itself.
        Manager.ChangeScreen((UIScreenType)9999, () => touched = true);
        RunSeconds(2);
        Assert.False(touched);
        Assert.False(Manager.isChangingScreen);
        Assert.Equal("HomeScreen", Manager.currentScreenName);
        // Shows that the manager still accepts a valid request afterwards.
        OpenScreen(UIScreenType.ScoutingScreen);
    }

    [Fact]
    public void A_wipe_ends_on_the_new_screen()
    {
        OpenScreen(UIScreenType.HomeScreen);
        foreach (var screen in new[] { UIScreenType.ScoutingScreen, UIScreenType.GarageScreen, UIScreenType.HomeScreen })
        {
            Manager.ChangeScreenFull(screen, UIManager.ScreenTransition.Wipe, 1);
            // The screen alone is not enough, as it can be current before the transition has
            // ended.
            Assert.True(RunUntil(() => Manager.currentScreen?.screenType == screen && !Manager.isScreenFadeActive));
        }
    }
}
