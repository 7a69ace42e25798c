/// <summary>Lets one choice be open at a time, for both cars together.</summary>
public class UIDriverPanelManager : Component
{
    public enum PanelType { DrivingStyle, EngineMode, RadioMessage, PitSelection, PitProgress, Dilemma }

    public SessionHUD sessionHUD = null!;

    /// <summary>Each by the car's place in its team.</summary>
    public UIDriverPanel[] drivingStylePanel = [], engineModePanel = [], radioMessagePanel = [], pitSelectionPanel = [], pitProgressPanel = [], dilemmaPanel = [];

    /// <summary>What else opens over a console.</summary>
    public UIDriverPanel[] otherPanels = [];

    private readonly List<UIDriverPanel> mAutoHidePanels = [], mAllPanels = [];

    public void OnStart()
    {
        mAutoHidePanels.AddRange([.. drivingStylePanel, .. engineModePanel, .. radioMessagePanel, .. pitSelectionPanel, .. dilemmaPanel, .. otherPanels]);
        mAllPanels.AddRange([.. mAutoHidePanels, .. pitProgressPanel]);
        mAllPanels.ForEach(panel => panel.Close());
    }

    public bool isAnyOpen => mAllPanels.Exists(panel => panel.isOn);

    /// <summary>Something is open that closes again.</summary>
    public bool isChoosing => mAutoHidePanels.Exists(panel => panel.isOn);

    /// <summary>It is more than words of the radio, which may give way to others.</summary>
    public bool isDeciding => mAutoHidePanels.Exists(panel => panel.isOn && !radioMessagePanel.Contains(panel));

    private static bool HasFinished(int carIndex) => RaceDisplay.Race?.PlayersCars().ElementAtOrDefault(carIndex)?.HasFinished != false;

    /// <summary>A question never covers anything; the work on one car runs beside a choice for the other.</summary>
    public void ShowPanel(PanelType type, int carIndex)
    {
        if (type != PanelType.RadioMessage && HasFinished(carIndex)) return;
        switch (type)
        {
            case PanelType.DrivingStyle: Replace(drivingStylePanel[carIndex], carIndex); break;
            case PanelType.EngineMode: Replace(engineModePanel[carIndex], carIndex); break;
            case PanelType.RadioMessage: Replace(radioMessagePanel[carIndex], carIndex); break;
            case PanelType.PitSelection: Replace(pitSelectionPanel[carIndex], carIndex); break;
            case PanelType.PitProgress:
                foreach (var panel in dilemmaPanel.Concat(radioMessagePanel)) if (panel.isOn) panel.Hide();
                pitProgressPanel[carIndex].Show(carIndex);
                break;
            case PanelType.Dilemma when !isAnyOpen: dilemmaPanel[carIndex].Show(carIndex); break;
        }
    }

    /// <summary>Opens a panel in place of whatever choice is open.</summary>
    public void Replace(UIDriverPanel panel, int carIndex)
    {
        CloseAll();
        panel.Show(carIndex);
    }

    /// <summary>The work in the pits goes on.</summary>
    public void CloseAll()
    {
        foreach (var panel in mAutoHidePanels) if (panel.isOn) panel.Hide();
    }

    /// <summary>A choice for the other car goes on.</summary>
    public void CloseOf(int carIndex)
    {
        if (mAutoHidePanels.Exists(panel => panel.isOn && panel.carID == carIndex)) CloseAll();
    }

    public void ClosePitProgress(int carIndex)
    {
        if (pitProgressPanel[carIndex].isOn) pitProgressPanel[carIndex].Hide();
    }
}

/// <summary>On every pop-up over a car's console: shows and hides it, and turns the camera to the car that it speaks of.</summary>
public class UIDriverPanel : Component
{
    public bool focusCamera = true;

    /// <summary>For panels that lie over the board.</summary>
    public bool hideStandings;
    private int mCarID;

    public bool isOn => Node.ActiveSelf;
    public int carID => mCarID;

    private static SessionHUD? HUD => UIManager.instance.currentScreen as SessionHUD;

    public void Show(int carIndex)
    {
        mCarID = carIndex;
        SetActive(true);
        UIGame.Current.PlaySound("screenTransition");
        if (hideStandings) HUD?.SetStandingsAndWeatherVisible(false);
        if (!focusCamera) return;
        if (RaceDisplay.Race?.PlayersCars().ElementAtOrDefault(carIndex) is { IsFollowed: false } car) car.Follow();
        // Keeps the car in the free part of the picture.
        SessionHUD.CarLock?.SetLookBias(carIndex == 0 ? CarLockCameraBehaviour.LookBias.Down : CarLockCameraBehaviour.LookBias.Up);
    }

    public void Hide()
    {
        SetActive(false);
        UIGame.Current.PlaySound("screenTransition");
        HUD?.SetStandingsAndWeatherVisible(true);
        // Also where the whole track is seen by now: back at the car the view would stay aside, and couldn't be zoomed.
        if (focusCamera && App.IsActive() && App.instance.sessionCameraManager?.cameraController is { } camera)
            ((CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock)).SetLookBias(CarLockCameraBehaviour.LookBias.None);
    }

    public void Close() => SetActive(false);
}

internal static class PanelExtensions
{
    /// <summary>A pop-up with its title at the left and a cross at the right; what is in it begins 44 below its edge.</summary>
    internal static UIDriverPanel Panel(this Ui ui, out Label title, out Button close, string text = "")
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Name(out title, text).Along(28, 10, 16, 60);
        ui.IconButton(out close, "close", 32, ButtonKind.Bare).Right(8, 8, 32, 32);
        return ui.Panel();
    }

    internal static UIDriverPanel Panel(this Ui ui)
    {
        if (ui.Node.Get<SurfaceLook>() == null) ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        return ui.Node.Add<UIDriverPanel>();
    }
}
