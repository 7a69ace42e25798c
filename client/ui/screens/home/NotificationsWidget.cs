/// <summary>Shows how many free rewards the player can collect now.</summary>
public class NotificationsWidget : UIElement
{
    public enum NotificationType { FreeMoney, Ads }

    public NotificationBadge label;

    protected override void Layout(UIBuilder ui) => ui.Badge(out label).Fill();

    /// <summary>Call once a second while the widget is shown.</summary>
    public void Refresh() => label.Count = Game.IsActive() ? Enum.GetValues<NotificationType>().Count(IsAvailable) : 0;

    private static bool IsAvailable(NotificationType type) =>
        type == NotificationType.FreeMoney
            ? UIHomeScreenCashButton.HasFreeReward
            : Game.instance.retentionRewards.adRewards.CanWatchAdvert();
}
