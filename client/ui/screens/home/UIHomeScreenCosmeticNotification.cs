/// <summary>The number of achievements whose rewards the player can collect on his profile.</summary>
public class UIHomeScreenCosmeticNotification : UIElement
{
    public NotificationBadge notification;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(20, 20);
        ui.Badge(out notification).Fill();
    }

    public void Setup()
    {
        notification.Count = CareerStatistics.GetAchievementsToLevelUp();
        notification.SetActive(notification.Count > 0);
    }
}
