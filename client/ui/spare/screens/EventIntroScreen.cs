/// <summary>Shows for a moment what kind of race follows. Any key or click skips it.</summary>
public class EventIntroScreen : UIScreen
{
    private const string TimerAnimationName = "Showing";
    private const float DurationSeconds = 2.5f;

    private Animator _animator = null!;

    public Node careerLogo, WMCLogo, exhibitionLogo, eventLogo, playWithFriendsLogo;

    /// <summary>
    /// Read afresh on each use, so the logo and the page that follows depend on the mode at that
    /// moment.
    /// </summary>
    private static GameModes Mode => MultiplayerClient.instance.data.mGameMode;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        careerLogo = Logo(page, "trophy");
        WMCLogo = Logo(page, "podium");
        exhibitionLogo = Logo(page, "cash");
        eventLogo = Logo(page, "star");
        playWithFriendsLogo = Logo(page, "friends");
        page.Ui.Box(_ => { }).Fill().GetNode(out var show);
        // The animation's own callback does nothing, so the Animator on this empty box is only a
        // clock: at point 1 it calls the listener, which leaves the page.
        _animator = show.Add<Animator>().Add(TimerAnimationName, new(DurationSeconds, static (_, _) => { }))
            .At(TimerAnimationName, 1, show.Add<EventIntroScreenAnimListener>().ChangeScreen);
    });

    private static Node Logo(LoadingPage page, string iconName)
    {
        page.Ui.Icon(iconName, 112).Centre(112, 112).GetNode(out var logo);
        return logo;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        // Sets each logo on or off, so one left from an earlier visit is hidden. A mode that isn't
        // in the list shows no logo.
        foreach (var (mode, logo) in new[]
            {
                (GameModes.Championship, careerLogo), (GameModes.WMC, WMCLogo), (GameModes.Exhibition, exhibitionLogo),
                (GameModes.Event, eventLogo), (GameModes.PlayWithFriends, playWithFriendsLogo)
            })
            logo.SetActive(mode == Mode);
        CarRenderManager.instance.CleanupTextureCache(null);
        AudioManager.instance.rewardingJingle.Play();
        // Started on every entry, since this clock is what moves the page on when the player
        // presses nothing.
        _animator.Play(TimerAnimationName);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // A second press during the change of page is ignored, otherwise it would ask for the same
        // change again.
        if (Input.WasPointerPressed && !UIManager.instance.isChangingScreen) ChangeScreen();
    }

    public static void ChangeScreen()
    {
        if (Mode is GameModes.PlayWithFriends or GameModes.Exhibition or GameModes.Championship)
            UIManager.instance.GetScreen<RaceEventsScreen>()?.ChangeScreen(Mode);
    }
}

/// <summary>Called when the icon has been shown for long enough: goes on to the next page.</summary>
public class EventIntroScreenAnimListener : Component
{
    public void ChangeScreen()
    {
        // The clock isn't stopped when the player skips the page, so it can run out during the
        // change or when another page is current. Both checks keep a late call from changing the
        // page again.
        if (UIManager.instance is { isChangingScreen: false, currentScreen: EventIntroScreen })
            EventIntroScreen.ChangeScreen();
    }
}
