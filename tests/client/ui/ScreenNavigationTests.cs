/*
 * Checks how UIManager changes screens: its history, fades and wipes, competing requests and
 * unknown screens. OpenScreen waits until a change is complete, while ChangeScreen and
 * ChangeScreenFull are used where a test must act during the change. RunSeconds runs thirty frames
 * per second, and the waiting times are chosen to fall before or after certain points of a fade.
 */
namespace Tests.Interface;

public class ScreenNavigationTests : InterfaceTest
{
    [Fact]
    public void Seven_screens_are_loaded_for_the_game_outside_races()
    {
        // Screens may be loaded already, so the test counts the added ones.
        var previousScreenCount = Manager.screens.Count;
        var done = false;
        Manager.LoadScreenSet(UIScreenSet.Type.Frontend, () => done = true);
        Assert.True(RunUntil(() => done));
        Assert.Equal(7, Manager.screens.Count - previousScreenCount);
        Assert.Equal(1, Manager.GetLoadingProgressNormalised01());
        Assert.False(Manager.isLoadingScreens);
    }

    [Fact]
    public void The_back_and_forward_buttons_follow_the_visited_screens()
    {
        OpenScreen(UIScreenType.HomeScreen);
        OpenScreen(UIScreenType.ScoutingScreen);
        OpenScreen(UIScreenType.GarageScreen);
        // Three screens were opened, but whatever was shown before the first of them is not in the
        // history.
        Assert.Equal((2, 0), (Manager.backStackLength, Manager.forwardStackLength));

        Manager.OnBackButton();
        Assert.True(RunUntil(() => Manager.currentScreen is ScoutingScreen));
        Assert.Equal((1, 1), (Manager.backStackLength, Manager.forwardStackLength));
        // The previous screen is the one that was just left, not the next one on the back stack,
        // which is HomeScreen.
        Assert.Equal("GarageScreen", Manager.previousScreenName);

        Manager.OnForwardButton();
        Assert.True(RunUntil(() => Manager.currentScreen is GarageScreen));
        Assert.Equal((2, 0), (Manager.backStackLength, Manager.forwardStackLength));
    }

    [Fact]
    public void No_other_screen_can_be_opened_during_the_first_half_of_a_fade()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        OpenScreen(UIScreenType.GarageScreen);
        OpenScreen(UIScreenType.HomeScreen);
        // The fade lasts one second. After 0.3 seconds it is in its first half, so the next
        // request is refused with a log message. After 0.7 seconds the new screen is current and
        // requests work again, although the fade hasn't ended.
        Manager.ChangeScreenFull(UIScreenType.ScoutingScreen, UIManager.ScreenTransition.Fade, 1);
        RunSeconds(.3f);
        Manager.ChangeScreen(UIScreenType.GarageScreen);
        Assert.Contains(LogLines, line => line.Text.Contains("during screen Fade"));
        RunSeconds(.4f);
        Assert.IsType<ScoutingScreen>(Manager.currentScreen);
        Manager.ChangeScreen(UIScreenType.GarageScreen);
        Assert.True(RunUntil(() => Manager.currentScreen is GarageScreen));
    }

    [Fact]
    public void The_screen_that_was_requested_last_opens_even_if_an_earlier_one_takes_longer_to_load()
    {
        // The garage has been opened before and the decay screen has not, so the later request can
        // be ready first.
        OpenScreen(UIScreenType.GarageScreen);
        OpenScreen(UIScreenType.HomeScreen);
        var openedScreenName = "";
        Manager.ChangeScreenFull(UIScreenType.PartsDecayScreen, UIManager.ScreenTransition.Fade, .5f);
        Manager.ChangeScreenFull(UIScreenType.GarageScreen, UIManager.ScreenTransition.Fade, .5f,
            inScreenChangingAction: () => openedScreenName = Manager.currentScreenName);
        RunSeconds(3);
        Assert.Equal(("GarageScreen", "GarageScreen"), (openedScreenName, Manager.currentScreenName));
        Assert.False(Manager.isChangingScreen);
    }

    [Fact]
    public void A_click_shortens_the_running_fade_but_not_the_next_one()
    {
        // Without the click, this fade would still be running after the 1.1 seconds that pass
        // here.
        Manager.ChangeScreenFull(UIScreenType.ScoutingScreen, UIManager.ScreenTransition.Fade, 3);
        RunSeconds(.1f);
        Run.World.Click(640, 5);
        RunSeconds(1);
        Assert.False(Manager.isScreenFadeActive);
        Manager.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.FadeFrom, 1);
        // Half of the one-second fade has passed. If the click still had an effect, the fade would
        // be over.
        RunSeconds(.5f);
        Assert.True(Manager.isScreenFadeActive);
    }

    [Fact]
    public void Requesting_an_unknown_screen_changes_nothing()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var wasCallbackCalled = false;
        Manager.ChangeScreen(UIScreenType.None, () => wasCallbackCalled = true);
        Manager.ChangeScreen((UIScreenType)9999, () => wasCallbackCalled = true);
        RunSeconds(2);
        Assert.False(wasCallbackCalled);
        Assert.False(Manager.isChangingScreen);
        Assert.Equal("HomeScreen", Manager.currentScreenName);
        // A refused request must not block the manager for the following ones.
        OpenScreen(UIScreenType.ScoutingScreen);
    }

    [Fact]
    public void A_wipe_transition_ends_on_the_new_screen()
    {
        OpenScreen(UIScreenType.HomeScreen);
        foreach (var screen in new[]
            { UIScreenType.ScoutingScreen, UIScreenType.GarageScreen, UIScreenType.HomeScreen })
        {
            // Each wipe starts from the screen on which the previous one ended.
            Manager.ChangeScreenFull(screen, UIManager.ScreenTransition.Wipe, 1);
            Assert.True(RunUntil(() => Manager.currentScreen?.screenType == screen && !Manager.isScreenFadeActive));
        }
    }
}
