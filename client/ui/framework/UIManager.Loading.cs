/// <summary>
/// This part of the manager loads screens, in sets or one at a time. In each frame,
/// it loads or starts only one of them, so that a loading bar keeps moving.
/// </summary>
public sealed partial class UIManager
{
    /// <summary>
    /// Counts rather than flags, because several runs can overlap: with two sets loading, the count
    /// goes 2, 1, 0, and isLoadingScreens stays true until the second one ends.
    /// </summary>
    private int mLoadingCount, mUnloadingCount;
    /// <summary>
    /// A running sum that loads and unloads both add to. Starting a run doesn't reset it, so call
    /// ClearLoadingProgress before a bar should start from zero.
    /// </summary>
    private float mLoadingProgress;

    public bool isLoadingScreens => mLoadingCount != 0;
    public bool isUnloadingScreens => mUnloadingCount != 0;

    public static bool IsTutorialScreen(UIScreenType inScreen) =>
        inScreen is UIScreenType.Tutorials or UIScreenType.TutorialTooltips;

    public void ClearLoadingProgress() => mLoadingProgress = 0;
    /// <summary>
    /// Stays at 0 until the dialogs and the navigation bars are both ready, even if screens have
    /// already added to the sum.
    /// </summary>
    public float GetLoadingProgressNormalised01() => isReady ? mLoadingProgress : 0;

    /// <summary>
    /// Relies on the screen's node having the same name as the enum member.
    /// </summary>
    public UIScreen? GetScreen(UIScreenType inScreenType) => GetScreen(inScreenType.ToString());

    public UIScreen? GetScreen(string inName)
    {
        foreach (var screen in mScreens)
            if (screen.IsAlive() && screen.Node.Name == inName)
                return screen;
        return null;
    }

    public T? GetScreen<T>() where T : UIScreen
    {
        foreach (var screen in mScreens)
            if (screen is T foundScreen && foundScreen.IsAlive())
                return foundScreen;
        return null;
    }

    /// <summary>
    /// Searches the roots of a scene instead of mScreens, so it also finds a screen that has not
    /// been registered yet. Returns null if the scene isn't found or no root has a T.
    /// </summary>
    public T? FindScreen<T>(string inSceneName) where T : class
    {
        foreach (var root in SceneLoader.Find(inSceneName)?.Roots ?? [])
            if (root.Get<T>() is { } foundScreen)
                return foundScreen;
        return null;
    }

    /// <summary>Loads the dialogs and the navigation bars, which stay loaded until the game closes.</summary>
    public void Load()
    {
        Run(LoadDialogsAndBars());

        IEnumerator<Wait> LoadDialogsAndBars()
        {
            yield return Wait.NextFrame;
            // A scene that is already loaded skips only the wait. Its manager is still looked up
            // and started.
            if (!SceneLoader.IsLoaded(UIScenes.DialogBoxes))
                for (var load = SceneLoader.Load(UIScenes.DialogBoxes); !load.Done;)
                    yield return Wait.NextFrame;
            dialogBoxManager = FindScreen<UIDialogBoxManager>(UIScenes.DialogBoxes)!;
            dialogBoxManager?.OnStart();

            yield return Wait.NextFrame;
            if (!SceneLoader.IsLoaded(UIScenes.NavigationMenu))
                for (var load = SceneLoader.Load(UIScenes.NavigationMenu); !load.Done;)
                    yield return Wait.NextFrame;
            navigationBars = FindScreen<UINavigationBars>(UIScenes.NavigationMenu)!;
            navigationBars?.OnStart();
        }
    }

    public void Unload()
    {
        // Raised here and not in the coroutine, so that isUnloadingScreens is true as soon as this
        // method returns.
        mUnloadingCount++;
        mDesiredNavigation = null;
        ClearNavigationStacks();
        ClearBackStackAction();
        dialogBoxManager?.OnUnload();
        navigationBars?.OnUnload();
        // Clearing both references makes isReady false at once, so the frame callbacks stop
        // updating these objects while their scenes are still being unloaded.
        dialogBoxManager = null!;
        navigationBars = null!;
        Run(UnloadDialogsAndBars());

        IEnumerator<Wait> UnloadDialogsAndBars()
        {
            yield return Wait.NextFrame;
            // A null operation means there is nothing to wait for, so it goes straight on to the
            // navigation bars.
            if (SceneLoader.Unload(UIScenes.DialogBoxes) is { } dialogsUnloadOperation)
            {
                while (!dialogsUnloadOperation.Done) yield return Wait.NextFrame;
                yield return Wait.NextFrame;
            }
            if (SceneLoader.Unload(UIScenes.NavigationMenu) is { } barsUnloadOperation)
                while (!barsUnloadOperation.Done)
                    yield return Wait.NextFrame;
            mUnloadingCount--;
        }
    }

    /// <summary>
    /// Loads all screens of a set. If they have already been loaded, it does
    /// nothing, and doesn't run <paramref name="inOnComplete"/> either.
    /// </summary>
    public void LoadScreenSet(UIScreenSet.Type inScreenSet, Action? inOnComplete = null)
    {
        // Passing true counts unloaded Temporary screens as missing. A set that lacks only those
        // still starts a run, which skips them and then calls inOnComplete.
        if (!IsScreenSetLoaded(inScreenSet, true))
            StartScreenLoading(false, inOnComplete, UIScreenSet.GetScreens(inScreenSet));
    }

    public void UnloadScreenSet(UIScreenSet.Type inScreenSet, Action? inOnComplete = null) =>
        StartScreenUnloading(inOnComplete, UIScreenSet.GetScreens(inScreenSet));

    /// <param name="inForceCheck">
    /// Whether to include the screens that are only loaded when they are first opened.
    /// </param>
    public bool IsScreenSetLoaded(UIScreenSet.Type inScreenSetType, bool inForceCheck)
    {
        foreach (var type in UIScreenSet.GetScreens(inScreenSetType))
        {
            if (!inForceCheck && UIScreenAttribute.GetLoadType(type) == UIScreenAttribute.LoadType.Temporary) continue;
            // Tutorial screens are never added to mScreens by the loading code, so their scene is
            // checked instead. An empty set counts as loaded.
            if (IsTutorialScreen(type) ? !SceneLoader.IsLoaded(type.ToString()) : GetScreen(type) == null) return false;
        }
        return true;
    }

    public void StartScreenLoading(bool inForceLoad, Action? inOnComplete, params UIScreenType[] inScreens)
    {
        mLoadingCount++;
        Run(DoScreenLoading(inForceLoad, inOnComplete, inScreens));
    }

    /// <summary>
    /// Works in three passes: start the scene loads, wait until all are done while finding their
    /// screens, then start and register the screens one per frame. If every type is skipped, the
    /// passes do nothing and inOnComplete still runs.
    /// </summary>
    private IEnumerator<Wait> DoScreenLoading(bool inForceLoad, Action? inOnComplete, UIScreenType[] inScreens)
    {
        yield return Wait.NextFrame;
        var loadOperations = new List<(UIScreenType Type, SceneLoadUnloadOperation Load)>();
        foreach (var type in inScreens)
        {
            if (SceneLoader.IsLoaded(type.ToString())) continue;
            if (!inForceLoad && UIScreenAttribute.GetLoadType(type) == UIScreenAttribute.LoadType.Temporary) continue;
            loadOperations.Add((type, SceneLoader.Load(type.ToString())));
            yield return Wait.NextFrame;
            foreach (var required in UIScreenRequiredAttribute.GetScreensToLoadWith(type))
            {
                // Several screens can require the same one, so a type that is already queued isn't
                // loaded twice.
                if (loadOperations.Exists(r => r.Type == required)) continue;
                loadOperations.Add((required, SceneLoader.Load(required.ToString())));
                yield return Wait.NextFrame;
            }
        }

        // Both arrays share their indexes with loadOperations, which must not change from here on.
        var loadedScreens = new UIScreen?[loadOperations.Count];
        var done = new bool[loadOperations.Count];
        while (Array.Exists(done, d => !d))
        {
            for (var i = 0; i < loadOperations.Count; i++)
            {
                // Loads may finish in any order, so each pass checks all that are still open and
                // handles each finished one once.
                if (done[i] || !loadOperations[i].Load.Done) continue;
                done[i] = true;
                var type = loadOperations[i].Type;
                if (!IsTutorialScreen(type) && (loadedScreens[i] = FindScreen<UIScreen>(type.ToString())) == null)
                    Debug.LogError($"Attempting to load a non-existent screen {type}");
                else
                    mLoadingProgress += .9f / loadOperations.Count;
            }
            // Checked again so that no frame is lost once the last load is done.
            if (Array.Exists(done, d => !d)) yield return Wait.NextFrame;
        }

        for (var i = 0; i < loadOperations.Count; i++)
        {
            var type = loadOperations[i].Type;
            if (IsTutorialScreen(type))
            {
                mLoadingProgress += .1f / loadOperations.Count;
                continue;
            }
            if (loadedScreens[i] is not { } screen) continue;
            // Frames have passed since the screen was found, so it may have been destroyed in the
            // meantime.
            if (!screen.IsAlive())
            {
                Debug.LogError($"Screen load failed {type}");
                continue;
            }
            // The screen is hidden and knows its type before OnStart runs, and GetScreen can find
            // it only after that.
            screen.SetActive(false);
            screen.SetScreenType(type);
            screen.OnStart();
            mScreens.Add(screen);
            mLoadingProgress += .1f / loadOperations.Count;
            yield return Wait.NextFrame;
        }

        if (inOnComplete != null)
        {
            yield return Wait.NextFrame;
            // Waits for preparation only if someone is waiting for the result, and only in real
            // time. Screens that failed to load are null here, don't match the pattern and so
            // can't hold up the callback.
            while (Services.Current.IsRunningInRealTime
                && Array.Exists(loadedScreens, screen => screen is { isPrepared: false }))
                yield return Wait.NextFrame;
        }
        // Lowered before the callback, which therefore sees isLoadingScreens as false unless
        // another load is running.
        mLoadingCount--;
        inOnComplete?.Invoke();
    }

    public void StartScreenUnloading(Action? inOnComplete, params UIScreenType[] inScreens)
    {
        mUnloadingCount++;
        Run(UnloadOneByOne());

        IEnumerator<Wait> UnloadOneByOne()
        {
            yield return Wait.NextFrame;
            var unloadOperations = new List<SceneLoadUnloadOperation>();
            foreach (var type in inScreens)
            {
                var screen = GetScreen(type);
                // The current screen is kept, with its scene. The null check matters when there is
                // no current screen: without it, a type that has no registered screen would equal
                // null and be skipped too.
                if (screen != null && screen == mCurrentScreen)
                {
                    Debug.LogWarning($"Trying to unload screen that is active - screen - {mCurrentScreenName}");
                    continue;
                }
                if (screen != null)
                {
                    screen.OnUnload();
                    mScreens.Remove(screen);
                }
                // Also reached without a registered screen, which is how tutorial scenes get
                // unloaded.
                if (SceneLoader.Unload(type.ToString()) is not { } unloadOperation) continue;
                Debug.Log($"Unloading - {type}");
                unloadOperations.Add(unloadOperation);
            }
            // All unloads were started in the same frame and are awaited in list order. Each adds
            // an equal share, such as .25 for 4 scenes, when its turn comes.
            foreach (var request in unloadOperations)
            {
                while (!request.Done) yield return Wait.NextFrame;
                mLoadingProgress += 1f / unloadOperations.Count;
            }
            // Runs before the count is lowered, so isUnloadingScreens is still true inside the
            // callback.
            inOnComplete?.Invoke();
            mUnloadingCount--;
        }
    }
}
