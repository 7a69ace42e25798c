/// <summary>Asks whether desktop notifications may tell the player what is ready while the game is closed.</summary>
public class NotificationsDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Sign("clock", TextColour.Good);
        dialog.Title(Texts.RemindersQuestion);
        dialog.Body(Texts.RemindersInfo);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.NotNow).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.RemindMe).GetFirstButton();
        });
    });

    public void Show() => Open();

    public override void OnContinueButton()
    {
        // The setting is switched on first, so that it already applies when the two notification
        // services initialize.
        AppNotifications.SetNotificationsEnabled(true);
        App.instance.notifications.Initialize();
        App.instance.pushNotifications.Initialize();
        Hide();
    }

    public override void OnBackButton()
    {
        // Records the postponement before the preferences page is refreshed, so that the page
        // reads the new state. The dialog can also be open over other pages, which need no refresh
        // here.
        AppNotifications.RemindMeLater();
        if (UIManager.instance.currentScreen is PreferencesScreen preferencesScreen)
            preferencesScreen.RefreshNotificationState();
        Hide();
    }
}
