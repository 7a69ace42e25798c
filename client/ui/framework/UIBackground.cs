/// <summary>The background of the screens: the evening sky over the pit lane, or the circuit.</summary>
public sealed class UIBackground : UIElement
{
    public enum Type
    {
        None, Custom, BackgroundVideo, Scene, RaceEventImage, TrackTour, Race, TrackTopDownView, CarVideo
    }

    public Node frontEnd, raceEvent, standardAspectBackground;
    public Image raceEventImage;
    private Graphic _shadeBehindTitle;
    private SkyGraphic _backSkyLayer, _frontSkyLayer;
    private bool _isNewSkyInFront;
    private float _fadeProgress = 1;
    private bool _isPaused;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Box(skyLayers =>
        {
            skyLayers.Put("Sky", out _backSkyLayer).Fill();
            skyLayers.Put("SkyBefore", out _frontSkyLayer).Fill();
        }).GetNode(out frontEnd);
        ui.Box(image => image.Put("Image", out raceEventImage).Fill()).Hidden().GetNode(out raceEvent);
        ui.Box().Hidden().GetNode(out standardAspectBackground);

        UpdateSkyFade();

        // Darkens the top of the scene, so that titles in front of it stay readable.
        ui.Put("Veil", out _shadeBehindTitle).Fill().Hidden();
        // Touches pass through this shade, because the player can turn the scene behind it.
        _shadeBehindTitle.CatchesTouches = false;
        _shadeBehindTitle.Painter = static (canvas, rect) =>
        {
            var topArea = rect with { Bottom = rect.Top + 190 };
            canvas.Fill(topArea, ShapeUtility.Down(topArea, Theme.DarkestNavy.Alpha(.78f), Theme.DarkestNavy.Alpha(0)));
        };
    }

    /// <summary>
    /// Shows the evening sky as it is seen from a page. Fades
    /// from the previous page's view of the sky to the new one.
    /// </summary>
    public void SetBackground(Type inType, SkyArt.EveningSky eveningSky)
    {
        var wasFrontEndSkyShown = frontEnd.IsSelfActive;
        SetBackground(inType);
        if (!frontEnd.IsSelfActive || (_isNewSkyInFront ? _frontSkyLayer : _backSkyLayer).Sky == eveningSky) return;
        _isNewSkyInFront = !_isNewSkyInFront;
        (_isNewSkyInFront ? _frontSkyLayer : _backSkyLayer).Sky = eveningSky;
        _fadeProgress = wasFrontEndSkyShown ? 0 : 1;
        UpdateSkyFade();
    }

    private void UpdateSkyFade()
    {
        var share = Ease.InOutQuad(_fadeProgress);
        _frontSkyLayer.Node.Rect.Opacity = _isNewSkyInFront ? share : 1 - share;
        _backSkyLayer.Node.Rect.Opacity = _isNewSkyInFront && _fadeProgress >= 1 ? 0 : 1;
    }

    public void SetBackground(Type inType)
    {
        ClearBackground();
        _isPaused = inType is not (Type.BackgroundVideo or Type.CarVideo);
        switch (inType)
        {
            case Type.BackgroundVideo or Type.CarVideo:
                frontEnd.SetActive(true);
                break;
            case Type.TrackTour:
                SetupTrackCameras(SessionCameraController.Usage.TrackTour);
                break;
            case Type.Race:
                SetupTrackCameras(SessionCameraController.Usage.Race);
                break;
            case Type.TrackTopDownView:
                SetupTrackCameras(SessionCameraController.Usage.TrackOverview);
                break;
        }
        standardAspectBackground.SetActive(false);
        // Darkens the top of the scene behind the page's title, except during a race, which has no title.
        _shadeBehindTitle.Node.SetActive(!frontEnd.IsSelfActive && inType != Type.Race);
    }

    public void ClearBackground()
    {
        frontEnd.SetActive(false);
        raceEvent.SetActive(false);
        ShowCircuit(null);
    }

    public void SetupTrackCameras(SessionCameraController.Usage circuit_camera_usage)
    {
        if (Game.IsActive()) ShowCircuit(circuit_camera_usage);
    }

    /// <summary>Shows the circuit behind the screens, as the given camera sees it; null hides the circuit.</summary>
    public static void ShowCircuit(SessionCameraController.Usage? camera)
    {
        if (Game.IsActive()) Game.instance.sessionManager.SetCircuitActive(camera != null);
        if (App.IsActive()) App.instance.sessionCameraManager?.SetCameraEnabled(camera != null, camera ?? default);
    }

    public void PauseAll() => _isPaused = true;
    public void PlayBackgroundGeneral() => _isPaused = false;

    protected override void OnFrame()
    {
        if (_fadeProgress >= 1 || _isPaused) return;
        _fadeProgress = Math.Min(1, _fadeProgress + Clock.CappedDelta / .4f);
        UpdateSkyFade();
    }
}
