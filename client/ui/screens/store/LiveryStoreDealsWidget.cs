/// <summary>
/// A button that opens the shop for the liveries of the day, with the time until they change.
/// Until the player has opened that shop, the button says how many of them he doesn't have.
/// </summary>
public class LiveryStoreDealsWidget : UIElement
{
    public Button storeButton;
    public Label notificationText;
    public UITextCountdown countdown;
    private int mLastViewedDayIndex = -1;

    private static int ServerDayIndex => Game.instance.titleDataManager.GetDailyIndex();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(264, 60);
        ui.ClickableBox(out storeButton, buttonBox => buttonBox.Row(row =>
        {
            row.Icon("paint", 22).GetIcon(out var brushIcon);
            brushIcon.Color = Theme.FromHex("7FE0D2");
            row.Column(textColumn =>
            {
                textColumn.Name(out notificationText).ShrinkToFit(14);
                textColumn.Small("").With(out countdown);
            }, -2).Grow();
            row.Icon("forward", 14, TextColour.Soft);
        }, 12).Pad(16, 0, 16, 0).Fill(), ButtonKind.Normal).Fill();
        storeButton.Clicked.AddPermanent(() =>
            UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f));
    }

    /// <summary>Call whenever the page with this button opens.</summary>
    public void Setup()
    {
        mLastViewedDayIndex = Preferences.GetInt(PreferenceKeys.LastSeenLiveryStoreDay, -1);
        countdown.Set(TitleDataManager.GetNextDailyTickTime(), UITextCountdown.TextUpdateRate.Minutes);
        ShowNotification();
    }

    private void ShowNotification()
    {
        var newLiveryCount =
            StoreItemAvailability.GetTodaysLiveries().Count(livery => !InventoryManager.IsLiveryOwned(livery.ID));
        notificationText.SetLocalisedText(
            mLastViewedDayIndex != ServerDayIndex && newLiveryCount > 0
                ? Texts.NewLiveriesInStore
                : Texts.LiveriesOfTheDay, newLiveryCount);
    }

    /// <summary>Updates the button when a new day begins, because the shop then sells other liveries.</summary>
    protected override void OnFrame()
    {
        if (!Game.IsActive() || Services.Current.Clock.UtcNow < countdown.targetTime) return;
        countdown.Set(TitleDataManager.GetNextDailyTickTime(), UITextCountdown.TextUpdateRate.Minutes);
        ShowNotification();
    }
}
