/// <summary>Counts the rewards that can be had at this moment.</summary>
public class NotificationsWidget : UIElement
{
    public enum NotificationType { FreeMoney, Ads }

    public Badge label;

    protected override void Layout(Ui ui) => ui.Badge(out label).Fill();

    /// <summary>Whoever shows it asks once a second.</summary>
    public void Refresh() => label.Count = Game.IsActive() ? Enum.GetValues<NotificationType>().Count(IsAvailable) : 0;

    private static bool IsAvailable(NotificationType type) =>
        type == NotificationType.FreeMoney ? UIHomeScreenCashButton.IsFree : Game.instance.retentionRewards.adRewards.CanWatchAdvert();
}
