/// <summary>
/// Opens and closes the panels above the controls of the player's two cars. At most one panel is open for both cars
/// together, not counting the panels that show the progress of a pit stop.
/// </summary>
public class UIDriverPanelManager : Component
{
    public enum PanelType { DrivingStyle, EngineMode, RadioMessage, PitSelection, PitProgress, Dilemma }

    public SessionHUD sessionHUD = null!;

    /// <summary>The panels of each kind, indexed by the car's number in its team, 0 or 1.</summary>
    public UIDriverPanel[] drivingStylePanel =
            [],
        engineModePanel = [],
        radioMessagePanel = [],
        pitSelectionPanel = [],
        pitProgressPanel = [],
        dilemmaPanel = [];

    /// <summary>The panels for the energy modes and for the driver's traits, of both cars.</summary>
    public UIDriverPanel[] energyAndTraitsPanels = [];

    private readonly List<UIDriverPanel> mAutoHidePanels = [], mAllPanels = [];

    public void OnStart()
    {
        mAutoHidePanels.AddRange([
            .. drivingStylePanel, .. engineModePanel, .. radioMessagePanel, .. pitSelectionPanel, .. dilemmaPanel,
            .. energyAndTraitsPanels
        ]);
        mAllPanels.AddRange([.. mAutoHidePanels, .. pitProgressPanel]);
        mAllPanels.ForEach(panel => panel.Close());
    }

    public bool isAnyPanelOpen => mAllPanels.Exists(panel => panel.isOn);

    /// <summary>Whether any panel is open, except those with the progress of a pit stop.</summary>
    public bool isAnyClosablePanelOpen => mAutoHidePanels.Exists(panel => panel.isOn);

    /// <summary>
    /// Whether a panel is open in which the player decides something.
    /// Radio messages don't count, because other panels may replace them.
    /// </summary>
    public bool isPlayerDeciding => mAutoHidePanels.Exists(panel => panel.isOn && !radioMessagePanel.Contains(panel));

    private static bool HasCarFinished(int carIndex) =>
        RaceHudUtility.Race?.GetPlayersCars().ElementAtOrDefault(carIndex)?.HasFinished != false;

    /// <summary>
    /// Opens a panel in place of the one that is open. A driver's question only appears if no panel is open.
    /// The progress of a pit stop can be on screen together with a panel for the other car.
    /// </summary>
    public void ShowPanel(PanelType type, int carIndex)
    {
        if (type != PanelType.RadioMessage && HasCarFinished(carIndex)) return;
        switch (type)
        {
            case PanelType.DrivingStyle:
                ReplaceOpenPanel(drivingStylePanel[carIndex], carIndex);
                break;
            case PanelType.EngineMode:
                ReplaceOpenPanel(engineModePanel[carIndex], carIndex);
                break;
            case PanelType.RadioMessage:
                ReplaceOpenPanel(radioMessagePanel[carIndex], carIndex);
                break;
            case PanelType.PitSelection:
                ReplaceOpenPanel(pitSelectionPanel[carIndex], carIndex);
                break;
            case PanelType.PitProgress:
                foreach (var panel in dilemmaPanel.Concat(radioMessagePanel))
                    if (panel.isOn)
                        panel.Hide();
                pitProgressPanel[carIndex].Show(carIndex);
                break;
            case PanelType.Dilemma when !isAnyPanelOpen:
                dilemmaPanel[carIndex].Show(carIndex);
                break;
        }
    }

    /// <summary>Opens a panel, and closes all others except those with the progress of a pit stop.</summary>
    public void ReplaceOpenPanel(UIDriverPanel panel, int carIndex)
    {
        CloseAll();
        panel.Show(carIndex);
    }

    /// <summary>Closes all panels except those with the progress of a pit stop.</summary>
    public void CloseAll()
    {
        foreach (var panel in mAutoHidePanels)
            if (panel.isOn)
                panel.Hide();
    }

    /// <summary>Closes the panel that is open for this car, but not one for the other car.</summary>
    public void ClosePanelsOfCar(int carIndex)
    {
        if (mAutoHidePanels.Exists(panel => panel.isOn && panel.carID == carIndex)) CloseAll();
    }

    public void ClosePitProgress(int carIndex)
    {
        if (pitProgressPanel[carIndex].isOn) pitProgressPanel[carIndex].Hide();
    }
}

/// <summary>
/// A component of each panel above a car's controls. Shows and hides the panel, and makes the camera follow the car.
/// </summary>
public class UIDriverPanel : Component
{
    public bool focusCamera = true;

    /// <summary>Whether the standings are hidden while the panel is open, because it covers them.</summary>
    public bool hideStandings;
    private int mCarID;

    public bool isOn => Node.IsSelfActive;
    public int carID => mCarID;

    private static SessionHUD? HUD => UIManager.instance.currentScreen as SessionHUD;

    public void Show(int carIndex)
    {
        mCarID = carIndex;
        SetActive(true);
        AudioManager.instance.screenTransition.Play();
        if (hideStandings) HUD?.SetStandingsAndWeatherVisible(false);
        if (!focusCamera) return;
        if (RaceHudUtility.Race?.GetPlayersCars().ElementAtOrDefault(carIndex) is { IsFollowedByCamera: false } car)
            car.FollowWithCamera();
        // Shift the camera, so that the panel doesn't cover the car.
        SessionHUD.CarLock?.SetLookBias(carIndex == 0
            ? CarLockCameraBehaviour.LookBias.Down
            : CarLockCameraBehaviour.LookBias.Up);
    }

    public void Hide()
    {
        SetActive(false);
        AudioManager.instance.screenTransition.Play();
        HUD?.SetStandingsAndWeatherVisible(true);
        // Reset the camera that follows the car, even if the player has switched to another camera:
        // otherwise the car would be off-centre later, and zooming wouldn't work.
        if (focusCamera && App.IsActive() && App.instance.sessionCameraManager?.cameraController is { } camera)
            ((CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock)).SetLookBias(
                CarLockCameraBehaviour.LookBias.None);
    }

    public void Close() => SetActive(false);
}

internal static class PanelExtensions
{
    /// <summary>
    /// Lays out a pop-up with its title at the left and a button to close
    /// it at the right. Its content has to begin 44 below the top edge.
    /// </summary>
    internal static UIDriverPanel Panel(this UIBuilder ui, out Label title, out Button closeButton, string text = "")
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        ui.Name(out title, text).AlongTop(28, 10, 16, 60);
        ui.IconButton(out closeButton, "close", 32, ButtonKind.Borderless).Right(8, 8, 32, 32);
        return ui.Panel();
    }

    internal static UIDriverPanel Panel(this UIBuilder ui)
    {
        if (ui.Node.Get<UIElementBackground>() == null) ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        return ui.Node.Add<UIDriverPanel>();
    }
}
