/// <summary>Keeps a label at the time that is left until a moment.</summary>
public class UITextCountdown : Component
{
    public enum TextUpdateRate { Seconds, Minutes }

    public Label? text;
    public DateTime targetTime;
    public TextUpdateRate updateRate;
    public bool isFinished;
    private double mTimer;

    public void Set(DateTime target, TextUpdateRate rate)
    {
        (isFinished, targetTime, updateRate) = (false, target, rate);
        Write();
    }

    protected override void OnFrame()
    {
        if (Clock.Time <= mTimer) return;
        Write();
        mTimer = Clock.Time + (updateRate == TextUpdateRate.Minutes ? 60 : 1);
        if (Services.Current.Clock.UtcNow >= targetTime) isFinished = true;
    }

    private void Write()
    {
        text ??= Get<Label>();
        var left = targetTime - Services.Current.Clock.UtcNow;
        GameUtility.FormatTimeSpan(left < TimeSpan.Zero ? TimeSpan.Zero : left, text);
    }
}
