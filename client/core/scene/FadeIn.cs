/// <summary>Fades a canvas group in whenever it is activated.</summary>
public class FadeIn : Component
{
    public CanvasGroup? canvasGroup;
    public float startAlpha, endAlpha = 1, delay, time = 1;
    public EasingUtility.Easing easing;

    private readonly AnimatedFloat mAlpha = new();

    protected override void OnActivate()
    {
        if (!canvasGroup.IsAlive()) return;
        canvasGroup.Alpha = startAlpha;
        mAlpha.SetValue(startAlpha, endAlpha, AnimatedFloat.Animation.Animate, delay, time, easing);
    }

    protected override void OnFrame()
    {
        if (!canvasGroup.IsAlive() || mAlpha.state != AnimatedFloat.State.Animating) return;
        mAlpha.Update();
        canvasGroup.Alpha = mAlpha.value;
    }
}
