/// <summary>Shows in a label how much time is left until a given moment.</summary>
public class UITextCountdown : Component
{
    public enum TextUpdateRate { Seconds, Minutes }

    public Label? text;
    public DateTime targetTime;
    public TextUpdateRate updateRate;
    public bool isFinished;
    private int mLastSecond = -1;

    public void Set(DateTime target, TextUpdateRate textUpdateRate)
    {
        isFinished = false;
        targetTime = target;
        updateRate = textUpdateRate;
        ShowTimeLeft();
    }

    protected override void OnFrame()
    {
        var left = targetTime - Services.Current.Clock.UtcNow;
        // In the last hour, the text has seconds, so it changes every second.
        if (!(updateRate == TextUpdateRate.Minutes && left.TotalHours >= 1
                ? TimeSpan.FromMinutes((int)left.TotalMinutes)
                : left).HasSecondChanged(ref mLastSecond))
            return;
        ShowTimeLeft();
        if (left <= TimeSpan.Zero) isFinished = true;
    }

    private void ShowTimeLeft()
    {
        text ??= Get<Label>();
        var left = targetTime - Services.Current.Clock.UtcNow;
        GameUtility.FormatTimeSpan(left < TimeSpan.Zero ? TimeSpan.Zero : left, text);
    }
}
