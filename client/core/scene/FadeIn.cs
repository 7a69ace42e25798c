/// <summary>Fades a canvas group in whenever it is activated.</summary>
public class FadeIn : Component
{
    public CanvasGroup? canvasGroup;
    public float startAlpha, endAlpha = 1, delay, time = 1;
    public EasingUtility.Easing easing;

    private readonly AnimatedFloat _alpha = new();

    protected override void OnActivate()
    {
        if (!canvasGroup.IsAlive()) return;
        // Set at once, because OnFrame writes the alpha only while the animation runs; otherwise
        // the group could show its previous alpha first.
        canvasGroup.Alpha = startAlpha;
        _alpha.SetValue(startAlpha, endAlpha, AnimatedFloat.Animation.Animate, delay, time, easing);
    }

    protected override void OnFrame()
    {
        // Once the animation has ended, the alpha is left alone and other code can change it.
        if (!canvasGroup.IsAlive() || _alpha.state != AnimatedFloat.State.Animating) return;
        _alpha.Update();
        canvasGroup.Alpha = _alpha.value;
    }
}
