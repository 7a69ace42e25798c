using Career;

/// <summary>An entry in the history of visited pages, in which the player can go back and forward.</summary>
public sealed class UIScreenNavData(UIScreen inScreen)
{
    public readonly UIScreen screen = inScreen;

    /// <summary>Restores the state in which the player left the page; null if the page always shows the same.</summary>
    public readonly Action? restoreStateAction = inScreen.CreateRestoreStateAction();

    public bool IsEqual(UIScreenNavData? inNavigationData) => inNavigationData?.screen == screen;
    public bool IsEqual(UIScreen? inScreen) => inScreen == screen;
}

/// <summary>This part of the manager changes from one screen to another.</summary>
public sealed partial class UIManager
{
    public enum ScreenTransition { None, Fade, FadeFrom, FadeIn, Wipe, TutorialWipe }

    public enum NavigationType { Normal, Back, Forward }

    private readonly Stack<UIScreenNavData> mBackStack = new(), mForwardStack = new();
    private UIScreen? mCurrentScreen;
    private string mCurrentScreenName = "", mPreviousScreenName = "", mCurrentScreenLabel = "";
    private Action? mBackButtonAction;
    private UIScreenNavData? mDesiredNavigation;
    private NavigationType mNavigationType;
    private bool mHasDeferredCommand, mIsChangingScreen, mIsPageOutOfDate;

    /// <summary>
    /// Changes of page are numbered as they are requested. These are the numbers of the last requested
    /// and of the last started change. A change that is still loading is dropped if a later one has started.
    /// </summary>
    private int mRequestedPageChangeCount, mLastStartedPageChangeNumber;

    public UIScreen? currentScreen => mCurrentScreen;
    public string currentScreenName => mCurrentScreenName;
    public string previousScreenName => mPreviousScreenName;
    public NavigationType navigationType => mNavigationType;
    public bool isChangingScreen => mIsChangingScreen;
    public bool canChangeScreen => !mHasDeferredCommand;
    public bool isScreenFadeActive => screenFade.Node.Active || mTutorialWipe is { isActive: true }
        || Array.Exists(mScreenWipes, w => w.isActive);

    public bool IsScreenOpen(UIScreenType inScreenType) =>
        GetScreen(inScreenType) is { } screen && (screen == mCurrentScreen || screen == mDesiredNavigation?.screen);

    public bool IsScreenOpen<T>() where T : UIScreen => mCurrentScreen is T || mDesiredNavigation?.screen is T;

    // ---- Requesting a change of page ----

    /// <param name="inScreenChangingAction">Runs after the old page has closed and before the new one opens.</param>
    /// <param name="inPreScreenChangeAction">
    /// Runs when the new page has been loaded. Callers use it to tell the page what to show.
    /// </param>
    /// <param name="inDeferredCheck">Whether to log a warning if a running fade prevents the change.</param>
    public void ChangeScreenFull(UIScreenType inScreenType, ScreenTransition inTransition = ScreenTransition.None,
        float inDuration = 0, NavigationType inNavigationType = NavigationType.Normal,
        Action? inScreenChangingAction = null, Action? inPreScreenChangeAction = null,
        Action? inPostScreenChangeAction = null, bool inDeferredCheck = true)
    {
        if (inScreenType == UIScreenType.None)
        {
            Debug.LogWarning($"Prevented ChangeScreen from {mCurrentScreenLabel} to None");
            return;
        }
        if (Services.Current.BackendCallTracker.IsHandlingStaleReply) return;
        if (mHasDeferredCommand)
        {
            if (inDeferredCheck)
                Debug.LogWarning(
                    $"Prevented ChangeScreen from {mCurrentScreenLabel} to {inScreenType} during screen Fade");
            return;
        }
        var own = ++mRequestedPageChangeCount;
        if (GetScreen(inScreenType) != null)
        {
            OpenLoadedScreen();
            return;
        }

        mIsChangingScreen = true;
        StartScreenLoading(true, OpenLoadedScreen, inScreenType);
        TalkingToPlayfabDialogBox.ShowWhile(() => isLoadingScreens);

        void OpenLoadedScreen()
        {
            // Don't open this page if another one has been opened while it was loading, for
            // instance because a race has begun or the player has followed a friend's link.
            if (own < mLastStartedPageChangeNumber) return;
            if (GetScreen(inScreenType) is not { } screen)
            {
                // Doesn't run the caller's actions, because they would use a page that doesn't exist.
                mIsChangingScreen = false;
                Debug.LogWarning($"{inScreenType} can't be opened, because it didn't load.");
                return;
            }
            if (screen != mCurrentScreen) mLastStartedPageChangeNumber = own;
            // If the page is already open, it is closed and opened again, because it will show something else.
            var isOpen = inPreScreenChangeAction != null && screen == mCurrentScreen;
            if (isOpen)
            {
                screen.OnExit();
                screen.OnExit(screen);
            }
            inPreScreenChangeAction?.Invoke();
            if (isOpen) EnterPage(screen);
            ChangeScreen(CreateNavigationData(screen), inTransition, inDuration, inNavigationType,
                inScreenChangingAction);
            inPostScreenChangeAction?.Invoke();
        }
    }

    public void ChangeScreen(UIScreenType inScreenType, Action? inPreScreenChangeAction = null,
        Action? inPostScreenChangeAction = null) =>
        ChangeScreenFull(inScreenType, inPreScreenChangeAction: inPreScreenChangeAction,
            inPostScreenChangeAction: inPostScreenChangeAction);

    public void ChangeScreenFull<T>(ScreenTransition inTransition = ScreenTransition.None, float inDuration = 0,
        NavigationType inNavigationType = NavigationType.Normal, Action? inScreenChangingAction = null,
        Action? inPreScreenChangeAction = null, Action? inPostScreenChangeAction = null, bool inDeferredCheck = true)
        where T : UIScreen =>
        ChangeScreenFull(Enum.Parse<UIScreenType>(typeof(T).Name), inTransition, inDuration, inNavigationType,
            inScreenChangingAction, inPreScreenChangeAction, inPostScreenChangeAction, inDeferredCheck);

    public void ChangeScreen<T>(Action? inPreScreenChangeAction = null, Action? inPostScreenChangeAction = null)
        where T : UIScreen =>
        ChangeScreen(Enum.Parse<UIScreenType>(typeof(T).Name), inPreScreenChangeAction, inPostScreenChangeAction);

    public void GoToHomeScreen(ScreenTransition transition, float duration) =>
        ChangeScreenFull(UIScreenType.HomeScreen, transition, duration);

    /// <summary>Changes to a page that has already been loaded, even during a running fade.</summary>
    public void ChangeScreen(UIScreenNavData inNavigationData, ScreenTransition inTransition, float inDuration,
        NavigationType inNavigationType, Action? inScreenChangingAction = null)
    {
        if (inNavigationData.IsEqual(mCurrentScreen))
        {
            inScreenChangingAction?.Invoke();
            mOnScreenRefresh?.Invoke();
            return;
        }
        mIsChangingScreen = true;
        mDesiredNavigation = inNavigationData;
        mNavigationType = inNavigationType;
        Run(DoScreenTransition(inTransition, inDuration, inScreenChangingAction));
    }

    // ---- Transitions ----

    private IEnumerator<Wait> DoScreenTransition(ScreenTransition inTransition, float inDuration,
        Action? inScreenChangingAction)
    {
        mIsFadeAccelerated = false;
        switch (inTransition)
        {
            case ScreenTransition.Fade:
                mHasDeferredCommand = true;
                for (var steps = FadeOverlay(EasingUtility.InSin, 0, 1, inDuration / 2); steps.MoveNext();)
                    yield return Wait.NextFrame;
                PerformChangeScreen(inScreenChangingAction);
                yield return Wait.NextFrame;
                mHasDeferredCommand = false;
                for (var steps = FadeOverlay(EasingUtility.OutSin, 1, 0, inDuration / 2); steps.MoveNext();)
                    yield return Wait.NextFrame;
                break;

            case ScreenTransition.FadeFrom:
                // Doesn't darken the page if the change takes no time,
                // because a single dark frame would look like a flash.
                if (inDuration > 0) ShowFadeOverlay(1);
                PerformChangeScreen(inScreenChangingAction);
                yield return Wait.NextFrame;
                for (var steps = FadeOverlay(EasingUtility.OutSin, 1, 0, inDuration); steps.MoveNext();)
                    yield return Wait.NextFrame;
                break;

            case ScreenTransition.FadeIn:
                for (var steps = FadeOverlay(EasingUtility.InSin, 0, 1, inDuration); steps.MoveNext();)
                    yield return Wait.NextFrame;
                PerformChangeScreen(inScreenChangingAction);
                yield return Wait.NextFrame;
                break;

            case ScreenTransition.Wipe or ScreenTransition.TutorialWipe when Wipe(inTransition) is { } wipe:
                wipe.Play(mDesiredNavigation?.screen.screenType ?? UIScreenType.None, inScreenChangingAction);
                screenFade.SetActive(false);
                break;

            default:
                PerformChangeScreen(inScreenChangingAction);
                yield return Wait.NextFrame;
                break;
        }
        yield return Wait.NextFrame;
    }

    private UIScreenWipeBase? Wipe(ScreenTransition transition)
    {
        if (transition == ScreenTransition.TutorialWipe) return mTutorialWipe;
        return mScreenWipes.Length > 0 ? mScreenWipes[Services.Current.Random.Next(mScreenWipes.Length)] : null;
    }

    private void ShowFadeOverlay(float alpha, bool isOverlayFadingAway = false)
    {
        screenFade.SetActive(true);
        screenFade.Node.Rect.Opacity = alpha;
        // While the overlay fades away, the page below can be used as soon as the overlay is half transparent.
        screenFade.CatchesTouches = !isOverlayFadingAway || alpha > .5f;
    }

    private int mFades;
    private bool mIsFadeAccelerated;

    private IEnumerator<bool> FadeOverlay(Func<float, float, float, float> easingFunction, float from, float to,
        float duration)
    {
        const int acceleratedFadeSpeed = 6;
        var own = ++mFades;
        ShowFadeOverlay(from);
        for (var t = 0f; t < duration;)
        {
            // A press during the fade makes it faster, because the player wants to
            // go on. The press doesn't reach the page while the page can't be seen.
            mIsFadeAccelerated |= Input.WasPointerPressed;
            t += Clock.CappedDelta * (mIsFadeAccelerated ? acceleratedFadeSpeed : 1);
            ShowFadeOverlay(easingFunction(from, to, Math.Clamp(t / duration, 0, 1)), isOverlayFadingAway: to < from);
            yield return true;
            // Stops if another fade has begun, because the player has already gone on to the next page.
            if (own != mFades) yield break;
        }
        if (to == 0) screenFade.SetActive(false);
    }

    /// <summary>Covers the page until the next fade uncovers it.</summary>
    public void CoverPage() => ShowFadeOverlay(1);

    /// <summary>Returns a routine that uncovers the page slowly. The caller has to run the routine.</summary>
    public IEnumerator<Wait> ScreenFadeOut(float inDuration)
    {
        mIsFadeAccelerated = false;
        ShowFadeOverlay(1);
        for (var steps = FadeOverlay(EasingUtility.OutSin, 1, 0, inDuration); steps.MoveNext();)
            yield return Wait.NextFrame;
    }

    // ---- Switching to the new page ----

    private void PerformChangeScreen(Action? inScreenChangingAction)
    {
        mIsChangingScreen = false;
        if (mDesiredNavigation is not { screen: var next }) return;
        // If the player is leaving the game, open the loading screen, whichever page was
        // requested. Any other page needs a running game, and would stay open after its end.
        if (App.IsUnloadingGameBeforeLogin && GetScreen<TitleLoadingScreen>() is { } title)
        {
            next = title;
            inScreenChangingAction = null;
        }

        dialogBoxManager?.CloseDialogsOfPage();
        UpdateNavigationStacks(next);
        if (mCurrentScreen != null)
        {
            mCurrentScreen.OnExit();
            mCurrentScreen.OnExit(next);
        }
        mPreviousScreenName = mCurrentScreenName;
        mCurrentScreen = next;
        mCurrentScreenName = next.Node.Name;
        mCurrentScreenLabel = next.screenName;
        inScreenChangingAction?.Invoke();
        background.SetBackground(next.backgroundType, next.eveningSky);
        CrashReport.AddNote("Screen", mCurrentScreenName);
        mIsPageOutOfDate = false;
        EnterPage(next);
        mOnScreenChange?.Invoke();
        next.hasFocus = true;
        mDesiredNavigation = null;
        // Remove the help texts of pages that no longer exist. Most of them have
        // removed themselves, but those on pages that were never shown can't do that.
        textHelpInfos.RemoveAll(static helpPopup => !helpPopup.IsAlive());
        foreach (var helpPopup in textHelpInfos.ToArray()) helpPopup.Setup();
        // Update the page's clocks and countdowns now, because the page is drawn before its next regular update.
        if (mCurrentScreen == next) next.OnUpdate();
        World.Current.FreezeDisplay();
        UnfreezeDisplayWhenPageReady();
    }

    /// <summary>
    /// Shows the new frame after a page has opened or a dialog has closed. The previous
    /// frame stays on screen while the next page loads, while the player waits for a
    /// reply of the backend, and for up to 0.1 s while any other request is open.
    /// </summary>
    private void UnfreezeDisplayWhenPageReady()
    {
        const float maxReplyWaitSeconds = .1f;
        var isPageStillChanging = mIsChangingScreen || IsWaitingForReply
            || (!IsBackendIdle && World.Current.SecondsSinceDisplayFroze < maxReplyWaitSeconds);
        if (!isPageStillChanging || isScreenFadeActive) World.Current.UnfreezeDisplay();
    }

    private void EnterPage(UIScreen page)
    {
        page.OnEnter();
        // Refresh the page only if it is still open. It may have just opened another page instead of itself.
        if (mCurrentScreen == page) page.Refresh();
    }

    /// <summary>
    /// Shows a page that has no <see cref="UIScreenType"/>. The back button never leads back to such a page.
    /// </summary>
    public void Show(UIScreen page)
    {
        page.OnStart();
        mDesiredNavigation = CreateNavigationData(page);
        PerformChangeScreen(null);
        page.dontAddToBackStack = true;
    }

    private void UpdateNavigationStacks(UIScreen next)
    {
        if (mCurrentScreen != null && mCurrentScreen.CanAddToBackStack()
            && !(mForwardStack.TryPeek(out var ahead) && ahead.IsEqual(mCurrentScreen)))
            mBackStack.Push(CreateNavigationData(mCurrentScreen));
        if (mNavigationType != NavigationType.Back && mForwardStack.TryPeek(out var nextForwardPage)
            && nextForwardPage.IsEqual(next))
            mForwardStack.Pop();
        // If the player opens the page from which he came, remove that page from the
        // history. Otherwise, the back button would open the same page once more.
        if (mBackStack.TryPeek(out var last) && last.IsEqual(next)) mBackStack.Pop();
    }

    public void LeaveScreenEarlyReadyForNextScreen()
    {
        mCurrentScreen?.OnExit();
        mCurrentScreen = null;
        mCurrentScreenName = mCurrentScreenLabel = "";
    }

    public void RefreshCurrentPage()
    {
        if (!Game.IsPlaying) return;
        mCurrentScreen?.Refresh();
        mCurrentScreen?.OnUpdate();
    }

    internal static bool IsBackendIdle => Services.Current.BackendCallTracker is { Open: 0, mRequestQueue.Count: 0 };

    /// <summary>
    /// Call when the data that the page shows may have changed. The page is refreshed at the end
    /// of the frame. If the player waits for a reply of the backend, it is refreshed after the reply.
    /// </summary>
    public void OnScreenRegainingFocus() => mIsPageOutOfDate = true;

    private bool IsWaitingForReply => dialogBoxManager is { openDialogs: [.., TalkingToPlayfabDialogBox] };

    private void RefreshPageIfOutOfDate()
    {
        // Waits while the pointer is pressed, because a refresh would interrupt the player's drag or press.
        if (!mIsPageOutOfDate || IsWaitingForReply || Input.Down || !Game.IsLoaded) return;
        mIsPageOutOfDate = false;
        RefreshCurrentPage();
    }

    // ---- Continue, cancel and back buttons ----

    public bool OnContinueButton() =>
        mCurrentScreen is { hasFocus: true } screen
        && screen.OnContinueButton() == UIScreen.NavigationButtonEvent.HandledByScreen;

    public bool OnCancelButton() =>
        mCurrentScreen is { hasFocus: true } screen
        && screen.OnCancelButton() == UIScreen.NavigationButtonEvent.HandledByScreen;

    public void OnBackButton()
    {
        if (Services.Current.BackendCallTracker.IsHandlingStaleReply) return;
        if (mCurrentScreen is { hasFocus: true } screen
            && screen.OnBackButton() == UIScreen.NavigationButtonEvent.HandledByScreen)
            return;
        OnBackAction();
    }

    public void OnBackAction()
    {
        if (mBackButtonAction is { } action)
        {
            // Clears the action before running it, because it may set the next action.
            mBackButtonAction = null;
            action();
            return;
        }
        if (mBackStack.Count == 0) return;
        if (mCurrentScreen != null) mForwardStack.Push(CreateNavigationData(mCurrentScreen));
        var entry = mBackStack.Pop();
        entry.restoreStateAction?.Invoke();
        entry.screen.MarkEnterFromBackButton();
        if (entry.screen.shouldFadeInOnReturn)
            ChangeScreen(entry, ScreenTransition.Fade, .5f, NavigationType.Back);
        else
            ChangeScreen(entry, ScreenTransition.None, 0, NavigationType.Back);
    }

    public void OnForwardButton() => OnForwardAction();

    public void OnForwardAction()
    {
        if (mForwardStack.TryPop(out var entry)) ChangeScreen(entry, ScreenTransition.None, 0, NavigationType.Forward);
    }

    public bool hasBackStackAction => mBackButtonAction != null;
    public void SetBackStackAction(Action inAction) => mBackButtonAction = inAction;
    public void ClearBackStackAction() => mBackButtonAction = null;

    public int backStackLength => mBackStack.Count;
    public int forwardStackLength => mForwardStack.Count;
    public static UIScreenNavData CreateNavigationData(UIScreen inScreen) => new(inScreen);
    public void AddToBackStack(UIScreen inScreen) => mBackStack.Push(CreateNavigationData(inScreen));
    public void PopBackStack() => mBackStack.TryPop(out _);
    public void ClearBackStack() => mBackStack.Clear();
    public void ClearForwardStack() => mForwardStack.Clear();

    public void ClearNavigationStacks()
    {
        ClearBackStack();
        ClearForwardStack();
    }
}
