/// <summary>Counts the rewards that can be had at this moment. With none it isn't there.</summary>
public class NotificationsWidget : UIElement
{
    public enum NotificationType { FreeMoney, Ads }

    public Badge label;

    protected override void Layout(Ui ui) => ui.Badge(out label).Fill();

    /// <summary>Whoever shows it asks once a second: what isn't there can't ask itself.</summary>
    public void Refresh()
    {
        label.Count = Game.IsActive() ? Enum.GetValues<NotificationType>().Count(IsAvailable) : 0;
        Node.SetActive(label.Count > 0);
    }

    private static bool IsAvailable(NotificationType type)
    {
        var rewards = Game.instance.retentionRewards;
        return type == NotificationType.FreeMoney ? rewards.freeRewards.GetFreeRewardState() == FreeRewardState.Ready : rewards.adRewards.CanWatchAdvert();
    }
}
