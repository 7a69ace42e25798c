/// <summary>
/// What a race needs beside the menus: its pages, its circuit and its cars. Whoever wants a race begins, whoever is back in the menus
/// drops, and nobody else has any of it come or go. Both may be asked at any time, also while the other is still at work.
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

    /// <summary>All that was begun is there, and the race can be shown.</summary>
    public bool IsReady => ArePagesReady && Session.isCircuitLoaded;

    private bool ArePagesReady => _pages is { } pages && !_hasOldPages && UI.IsScreenSetLoaded(pages, false);

    /// <summary>Behind a loading page nobody sees frames that take long.</summary>
    private static bool IsCovered => UI.currentScreen is SessionLoadingScreen or TitleLoadingScreen;

    private static bool IsQuiet => UI is { isLoadingScreens: false, isUnloadingScreens: false } && (IsCovered || UI is { isChangingScreen: false, isScreenFadeActive: false });

    /// <summary>Builds what isn't there yet while frames pass.</summary>
    /// <param name="circuit">None when only the match will tell; it can be added later.</param>
    public void Begin(Circuit? circuit, UIScreenSet.Type pages = UIScreenSet.Type.Simulation)
    {
        // Whatever has been raced on bears the marks of it.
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

    /// <summary>Cars and circuit go at once, the pages as soon as none of them is in sight.</summary>
    public void Drop()
    {
        Game.instance.vehicleManager.RemoveVehicles();
        Session.UnloadCircuitScene();
        var hasPages = _pages != null && !_hasOldPages;
        (_pages, _circuit) = (null, null);
        if (!hasPages) return;
        _hasOldPages = true;
        App.instance.Run(LetPagesGo());
    }

    private IEnumerator<Wait> LetPagesGo()
    {
        yield return Wait.Frame;
        // Still under the cover of the change: the race has just been taken down.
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
        // Those after the flag come with the menus, and otherwise only when somebody goes there.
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
        // Another one may be wanted before it stands.
        for (var steps = place.BuildVisual(circuit.Layout, !Services.Current.HasWindow); circuit == _circuit && steps.MoveNext();) yield return steps.Current;
        if (circuit == _circuit) Session.SetCircuit(place, scene);
        else for (var unload = Scenes.Unload(circuit.Scene); unload is { Done: false };) yield return Wait.Frame;
    }
}

public sealed partial class Services
{
    public RaceAssets RaceAssets { get; } = new();
}
