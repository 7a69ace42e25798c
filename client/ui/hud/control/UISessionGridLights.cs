/// <summary>
/// The start lights: five lamps go on, then all go out. A player who
/// joins late sees them at the same moment as all other players.
/// </summary>
public class UISessionGridLights : UIElement
{
    private const float duration = 6;
    private const int lampCount = 5;

    public Graphic startLights;
    private float mElapsedSeconds;
    private int mLitLampCount = -1;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Lamps", out startLights).Fill();
        startLights.CatchesTouches = false;
        startLights.Painter = (canvas, rect) =>
        {
            UIElementBackground.Paint(canvas, rect, Surface.Panel);
            for (var i = 0; i < lampCount; i++)
            {
                var x = rect.Left + rect.Width * (i + .5f) / lampCount;
                var on = i < mLitLampCount;
                if (on) canvas.DrawDisc(x, rect.MidY, 28, Theme.Bad.Alpha(.22f));
                canvas.DrawDisc(x, rect.MidY, 22, on ? Theme.Bad : Theme.DarkestNavy);
                if (on) canvas.DrawDisc(x - 6, rect.MidY - 7, 6, Theme.Bone.Alpha(.5f));
            }
        };
    }

    public void OnStart() => SetActive(false);

    /// <param name="from">Where to begin: 0 before the first lamp goes on, 1 at the start of the race.</param>
    public void PlayAnimation(float from = 0)
    {
        mElapsedSeconds = from * duration;
        mLitLampCount = -1;
        SetActive(true);
    }

    protected override void OnFrame()
    {
        mElapsedSeconds += Clock.RealDelta;
        var litLampCount = mElapsedSeconds >= duration - .5f ? 0 : Math.Min(lampCount, (int)(mElapsedSeconds + .5f));
        if (litLampCount != mLitLampCount)
        {
            if (litLampCount > 0)
                LightsOutEvents.Vibrate();
            else if (mLitLampCount > 0) LightsOutEvents.LightsOut();
            mLitLampCount = litLampCount;
            startLights.Repaint();
        }
        if (mElapsedSeconds > duration + .6f) Close();
    }

    public void Close()
    {
        SetActive(false);
        SessionHUD.CarLock?.SetLookBias(CarLockCameraBehaviour.LookBias.None);
    }
}

/// <summary>Sounds and vibrations of the start lights.</summary>
public static class LightsOutEvents
{
    public static void Vibrate()
    {
        HapticManager.Vibrate(HapticManager.VibrationRequest.Low);
        AudioManager.instance["light"].Play();
    }

    public static void LightsOut()
    {
        HapticManager.Vibrate(HapticManager.VibrationRequest.Medium);
        AudioManager.instance["lightsOut"].Play();
    }
}
