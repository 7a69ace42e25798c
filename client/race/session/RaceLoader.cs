/// <summary>
/// Loads and unloads what a race needs besides the menus: pages, circuit and cars. Call <see cref="LoadRace"/>
/// to get ready for a race, and <see cref="UnloadRace"/> when the player is back in the menus. Both can be called at
/// any time, even while the other one is still running. No other code may load or unload these parts.
/// </summary>
public sealed class RaceLoader
{
    private static readonly UIScreenSet.Type[] RaceScreenSets =
        [UIScreenSet.Type.Simulation, UIScreenSet.Type.Tutorial];

    private UIScreenSet.Type? _screenSet;
    private Circuit? _circuit;
    private bool _isLoading, _isUnloadingUIScreens;

    public static RaceLoader instance => Services.Current.RaceLoader;

    private static SessionManager Session => Game.instance.sessionManager;
    private static UIManager UI => UIManager.instance;

    /// <summary>Whether everything is loaded and the race can be shown.</summary>
    public bool IsReady => AreUIScreensReady && Session.isCircuitLoaded;

    private bool AreUIScreensReady =>
        _screenSet is { } screenSet && !_isUnloadingUIScreens && UI.IsScreenSetLoaded(screenSet, false);

    /// <summary>Whether a loading page is open. While it is, the player doesn't notice frames that take long.</summary>
    private static bool IsLoadingScreenOpen => UI.currentScreen is SessionLoadingScreen or TitleLoadingScreen;

    private static bool IsInterfaceIdle => UI is { isLoadingScreens: false, isUnloadingScreens: false }
        && (IsLoadingScreenOpen || UI is { isChangingScreen: false, isScreenFadeActive: false });

    /// <summary>
    /// Loads the pages and the circuit of a race if they aren't loaded yet. The work is spread over many frames.
    /// </summary>
    /// <param name="circuit">Null while the match server hasn't chosen the circuit yet. Call again when it has.</param>
    public void LoadRace(Circuit? circuit, UIScreenSet.Type screenSet = UIScreenSet.Type.Simulation)
    {
        // Unload the previous race first, because the grid boxes of that race are still painted on its circuit.
        if (Game.instance.vehicleManager.vehicleCount > 0) UnloadRace();
        if (circuit != null && circuit != _circuit)
        {
            Session.UnloadCircuitScene();
            _circuit = circuit;
        }
        _screenSet = screenSet;
        if (_isLoading) return;
        _isLoading = true;
        App.instance.Run(Build());
    }

    /// <summary>Unloads cars and circuit at once, and the pages as soon as none of them is shown.</summary>
    public void UnloadRace()
    {
        Game.instance.vehicleManager.RemoveVehicles();
        Session.UnloadCircuitScene();
        var shouldUnloadUIScreens = _screenSet != null && !_isUnloadingUIScreens;
        _screenSet = null;
        _circuit = null;
        if (!shouldUnloadUIScreens) return;
        _isUnloadingUIScreens = true;
        App.instance.Run(UnloadUIScreens());
    }

    private IEnumerator<Wait> UnloadUIScreens()
    {
        yield return Wait.NextFrame;
        // Return the memory of the race to the system. This takes a moment,
        // but the player doesn't notice it during the screen change.
        if (World.Current.HasWindow) SystemMemory.ReturnUnusedMemory();
        yield return Wait.Until(() => IsInterfaceIdle);
        foreach (var set in RaceScreenSets) UI.UnloadScreenSet(set);
        yield return Wait.Until(() => !UI.isUnloadingScreens);
        _isUnloadingUIScreens = false;
    }

    private IEnumerator<Wait> Build()
    {
        while (_screenSet is { } screenSet && !(AreUIScreensReady && (_circuit == null || Session.isCircuitLoaded)))
        {
            if (IsInterfaceIdle && !_isUnloadingUIScreens && !AreUIScreensReady)
                LoadUIScreens(screenSet);
            else if (_circuit is { } circuit && !Session.isCircuitLoaded
                && (IsLoadingScreenOpen || (IsInterfaceIdle && AreUIScreensReady)))
                for (var steps = BuildCircuit(circuit); steps.MoveNext();)
                    yield return steps.Current;
            yield return Wait.NextFrame;
        }
        _isLoading = false;
    }

    private static void LoadUIScreens(UIScreenSet.Type screenSet)
    {
        UI.LoadScreenSet(screenSet);
        // These two pages open after the race. LoadScreenSet leaves them out, because they are temporary.
        // Load them now, so that the player doesn't have to wait for them then.
        if (screenSet == UIScreenSet.Type.Simulation && UI.GetScreen<PostRaceMaterialsScreen>() == null)
            UI.StartScreenLoading(true, null, UIScreenType.PostRaceRewardsScreen, UIScreenType.PostRaceMaterialsScreen);
    }

    private IEnumerator<Wait> BuildCircuit(Circuit circuit)
    {
        for (var load = SceneLoader.Load(circuit.Scene); !load.Done;) yield return Wait.NextFrame;
        if (SceneLoader.Find(circuit.Scene) is not { } scene || scene.First<CircuitScene>() is not { } place)
        {
            Debug.LogError($"The circuit {circuit.Scene} cannot be loaded.");
            _circuit = null;
            yield break;
        }
        // Stop building if another circuit is requested in the meantime.
        for (var steps = place.BuildScenery(circuit.Layout, !Services.Current.HasGameWindow);
            circuit == _circuit && steps.MoveNext();)
            yield return steps.Current;
        if (circuit == _circuit)
            Session.SetCircuit(place, scene);
        else
            for (var unloadOperation = SceneLoader.Unload(circuit.Scene); unloadOperation is { Done: false };)
                yield return Wait.NextFrame;
    }
}

public sealed partial class Services
{
    public RaceLoader RaceLoader { get; } = new();
}
