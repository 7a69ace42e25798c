/// <summary>The background of the screens: the evening sky over the pit lane, or the circuit.</summary>
public sealed class UIBackground : UIElement
{
    public enum Type { None, Custom, BackgroundVideo, Scene, RaceEventImage, TrackTour, Race, TrackTopDownView, CarVideo }

    public Node frontEnd, raceEvent, standardAspectBackground;
    public Image raceEventImage;
    private Graphic _veil;
    private SkyGraphic _sky, _skyBefore;
    private bool _isBefore;
    private float _change = 1;
    private bool _paused;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Fill();
        ui.Box(sky =>
        {
            sky.Put("Sky", out _sky).Fill();
            sky.Put("SkyBefore", out _skyBefore).Fill();
        }).As(out frontEnd);
        ui.Box(image => image.Put("Image", out raceEventImage).Fill()).Hidden().As(out raceEvent);
        ui.Box().Hidden().As(out standardAspectBackground);

        Glide();

        // Darkens the top of the scene, so that titles in front of it stay readable.
        ui.Put("Veil", out _veil).Fill().Hidden();
        // Touches pass through this shade, because the player can turn the scene behind it.
        _veil.CatchesTouches = false;
        _veil.Painter = static (canvas, rect) =>
        {
            var top = rect with { Bottom = rect.Top + 190 };
            canvas.Fill(top, Shapes.Down(top, Theme.Dark0.Alpha(.78f), Theme.Dark0.Alpha(0)));
        };
    }

    /// <summary>
    /// Shows the evening sky as it is seen from a page, and fades from the previous
    /// view to this one. The previous one is kept for when the player goes back.
    /// </summary>
    public void SetBackground(Type inType, SkyArt.Evening evening)
    {
        var was = frontEnd.ActiveSelf;
        SetBackground(inType);
        if (!frontEnd.ActiveSelf || (_isBefore ? _skyBefore : _sky).Evening == evening) return;
        _isBefore = !_isBefore;
        (_isBefore ? _skyBefore : _sky).Evening = evening;
        _change = was ? 0 : 1;
        Glide();
    }

    private void Glide()
    {
        var share = Ease.InOutQuad(_change);
        _skyBefore.Node.Rect.Fade = _isBefore ? share : 1 - share;
        _sky.Node.Rect.Fade = _isBefore && _change >= 1 ? 0 : 1;
    }

    public void SetBackground(Type inType)
    {
        ClearBackground();
        _paused = inType is not (Type.BackgroundVideo or Type.CarVideo);
        switch (inType)
        {
            case Type.BackgroundVideo or Type.CarVideo: frontEnd.SetActive(true); break;
            case Type.TrackTour: SetupTrackCameras("TrackTour"); break;
            case Type.Race: SetupTrackCameras("Race"); break;
            case Type.TrackTopDownView: SetupTrackCameras("TrackOverview"); break;
        }
        standardAspectBackground.SetActive(false);
        // During a race, there is no title in front of the scene.
        _veil.Node.SetActive(!frontEnd.ActiveSelf && inType != Type.Race);
    }

    public void ClearBackground()
    {
        frontEnd.SetActive(false);
        raceEvent.SetActive(false);
        UIGame.Current.ShowCircuit(null);
    }

    public void SetupTrackCameras(string circuit_camera_usage)
    {
        if (UIGame.Current.IsActive) UIGame.Current.ShowCircuit(circuit_camera_usage);
    }

    public void PauseAll() => _paused = true;
    public void PlayBackgroundGeneral() => _paused = false;

    protected override void OnFrame()
    {
        if (_change >= 1 || _paused) return;
        _change = Math.Min(1, _change + Clock.SmoothDelta / .4f);
        Glide();
    }
}
