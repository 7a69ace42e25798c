/// <summary>
/// Loads and unloads what a race needs besides the menus: pages, circuit and cars. Call <see cref="Begin"/>
/// to get ready for a race, and <see cref="Drop"/> when the player is back in the menus. Both can be called at
/// any time, even while the other one is still running. No other code loads or unloads these things.
/// </summary>
public sealed class RaceAssets
{
    private static readonly UIScreenSet.Type[] RacePages = [UIScreenSet.Type.Simulation, UIScreenSet.Type.Tutorial];

    private UIScreenSet.Type? _pages;
    private Circuit? _circuit;
    private bool _isBuilding, _hasOldPages;

    public static RaceAssets instance => Services.Current.RaceAssets;

    private static SessionManager Session => Game.instance.sessionManager;
    private static UIManager UI => UIManager.instance;

    /// <summary>Whether everything is loaded and the race can be shown.</summary>
    public bool IsReady => ArePagesReady && Session.isCircuitLoaded;

    private bool ArePagesReady => _pages is { } pages && !_hasOldPages && UI.IsScreenSetLoaded(pages, false);

    /// <summary>Whether a loading page hides frames that take long.</summary>
    private static bool IsCovered => UI.currentScreen is SessionLoadingScreen or TitleLoadingScreen;

    private static bool IsQuiet => UI is { isLoadingScreens: false, isUnloadingScreens: false } && (IsCovered || UI is { isChangingScreen: false, isScreenFadeActive: false });

    /// <summary>Loads what is missing, spread over many frames.</summary>
    /// <param name="circuit">Null while the match server hasn't chosen the circuit yet. Call again when it has.</param>
    public void Begin(Circuit? circuit, UIScreenSet.Type pages = UIScreenSet.Type.Simulation)
    {
        // A circuit that has been raced on still shows the marks of that race.
        if (Game.instance.vehicleManager.vehicleCount > 0) Drop();
        if (circuit != null && circuit != _circuit)
        {
            Session.UnloadCircuitScene();
            _circuit = circuit;
        }
        _pages = pages;
        if (_isBuilding) return;
        _isBuilding = true;
        App.instance.Run(Build());
    }

    /// <summary>Unloads cars and circuit at once, and the pages as soon as none of them is shown.</summary>
    public void Drop()
    {
        Game.instance.vehicleManager.RemoveVehicles();
        Session.UnloadCircuitScene();
        var hasPages = _pages != null && !_hasOldPages;
        (_pages, _circuit) = (null, null);
        if (!hasPages) return;
        _hasOldPages = true;
        App.instance.Run(UnloadPages());
    }

    private IEnumerator<Wait> UnloadPages()
    {
        yield return Wait.Frame;
        // Returns the race's memory to the system. That takes a moment, which the screen change still hides.
        if (World.Current.HasWindow) SystemMemory.GiveBack();
        yield return Wait.Until(() => IsQuiet);
        foreach (var set in RacePages) UI.UnloadScreenSet(set);
        yield return Wait.Until(() => !UI.isUnloadingScreens);
        _hasOldPages = false;
    }

    private IEnumerator<Wait> Build()
    {
        while (_pages is { } pages && !(ArePagesReady && (_circuit == null || Session.isCircuitLoaded)))
        {
            if (IsQuiet && !_hasOldPages && !ArePagesReady) LoadPages(pages);
            else if (_circuit is { } circuit && !Session.isCircuitLoaded && (IsCovered || IsQuiet && ArePagesReady))
                for (var steps = BuildCircuit(circuit); steps.MoveNext();) yield return steps.Current;
            yield return Wait.Frame;
        }
        _isBuilding = false;
    }

    private static void LoadPages(UIScreenSet.Type pages)
    {
        UI.LoadScreenSet(pages);
        // The pages after the race usually come with the menus. If the menus aren't loaded, load these pages now and not only when they are opened.
        if (pages == UIScreenSet.Type.Simulation && UI.GetScreen<PostRaceMaterialsScreen>() == null)
            UI.StartScreenLoading(true, null, UIScreenType.PostRaceRewardsScreen, UIScreenType.PostRaceMaterialsScreen);
    }

    private IEnumerator<Wait> BuildCircuit(Circuit circuit)
    {
        for (var load = Scenes.Load(circuit.Scene); !load.Done;) yield return Wait.Frame;
        if (Scenes.Find(circuit.Scene) is not { } scene || scene.First<CircuitScene>() is not { } place)
        {
            Debug.LogError($"The circuit {circuit.Scene} cannot be loaded.");
            _circuit = null;
            yield break;
        }
        // Another circuit may be requested before this one is finished.
        for (var steps = place.BuildVisual(circuit.Layout, !Services.Current.HasWindow); circuit == _circuit && steps.MoveNext();) yield return steps.Current;
        if (circuit == _circuit) Session.SetCircuit(place, scene);
        else for (var unload = Scenes.Unload(circuit.Scene); unload is { Done: false };) yield return Wait.Frame;
    }
}

public sealed partial class Services
{
    public RaceAssets RaceAssets { get; } = new();
}
