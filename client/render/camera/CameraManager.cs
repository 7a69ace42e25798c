/// <summary>Owns the one camera that looks at circuits, and the rain that falls in front of it.</summary>
public sealed class CameraManager
{
    /// <summary>Raised by each call of <c>SetTarget</c>, even if the camera already follows that car.</summary>
    public event Action? OnTargetChange;

    private Node? mCameraContainer;
    private SessionCameraController? mGameCamera;
    private WeatherEffectsBehaviour? mRainCamera;

    public Node? target => mGameCamera?.target;
    public SessionCameraController cameraController => mGameCamera!;

    public void OnStart()
    {
        if (mCameraContainer != null) return;
        mCameraContainer = new("Camera");
        mGameCamera = SessionCameraController.Create(mCameraContainer);
        mRainCamera = new Node("RainCamera", mCameraContainer).Add<WeatherEffectsBehaviour>();
        mGameCamera.Init();
        SetCameraEnabled(false, SessionCameraController.Usage.TrackTour);
    }

    public void SetCameraEnabled(bool inEnable, SessionCameraController.Usage inUsage)
    {
        mGameCamera?.SetEnabled(inEnable, inUsage);
        var isRainVisible = inEnable || (Game.IsActive()
            && Game.instance.stateManager.currentState?.group == EGameStateGroup.Simulation);
        GameUtility.SetActive(mRainCamera?.Node, isRainVisible);
    }

    public void ClearReferences() => mGameCamera?.ClearReferences();
    public void OnCircuitSceneLoaded() => mGameCamera?.OnCircuitSceneLoaded();

    /// <summary>
    /// How much of the rain is visible: all of it on the grid and in the race, none behind other pages.
    /// </summary>
    public float GetRain(float inRainIntensity)
    {
        if (mRainCamera is not { Running: true } rain) return 0;
        return rain.LerpSettings(UIManager.instance.currentScreen is SessionHUD or GridScreen ? inRainIntensity : 0);
    }

    public void DisableRainCamera() => GameUtility.SetActive(mRainCamera?.Node, false);

    public void SetTarget(Node? inObject, bool inTransition)
    {
        mGameCamera?.SetTarget(inObject, inTransition);
        OnTargetChange?.Invoke();
    }

    public void SetTarget(Vehicle? inVehicle, bool inTransition)
    {
        GameUtility.Assert(inVehicle != null, "CameraManager.SetTarget passed null Vehicle");
        GameUtility.Assert(inVehicle?.visualVehicle != null,
            "CameraManager.SetTarget passed Vehicle with null visualTransform");
        GameUtility.Assert(mGameCamera != null, "CameraManager.SetTarget called whilst mGameCamera is null");
        if (inVehicle?.visualVehicle == null || mGameCamera == null) return;
        mGameCamera.SetTarget(inVehicle, inTransition);
        OnTargetChange?.Invoke();
    }

    /// <summary>Follows the player's car that is further ahead.</summary>
    public void SetDefaultTarget()
    {
        foreach (var vehicle in Game.instance.sessionManager.standings)
        {
            if (!vehicle.driver.IsPlayersDriver()) continue;
            SetTarget(vehicle, false);
            return;
        }
    }

    /// <summary>
    /// In online races, changes to another view when the player zooms beyond
    /// the limits of the current view. Does nothing in other races.
    /// </summary>
    public void TrySetBehaviour(SessionCameraController.Behaviour inBehaviour)
    {
        const float duration = 6;
        if (mGameCamera == null || mGameCamera.type == inBehaviour) return;
        if (Game.IsActive() && Game.instance.stateManager.currentState is MultiplayerRaceState)
            mGameCamera.SetBehaviour(inBehaviour, true, duration);
    }
}
