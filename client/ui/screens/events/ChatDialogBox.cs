/// <summary>
/// Lets the player send one of six chat messages. Each player in the room sees them in his own language.
/// </summary>
public class ChatDialogBox : UIDialogBox
{
    public Button[] buttons;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        hideScreenCanvases = false;
        dialog.Title(Texts.SaySomething);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        buttons = new Button[PlayWithFriends_ChatManager.chatOptions.Length];
        for (var i = 0; i < buttons.Length; i++)
        {
            var option = i;
            dialog.Content.Button(out buttons[i], PlayWithFriends_ChatManager.chatOptions[i]).Height(48);
            buttons[i].Clicked.AddPermanent(() => OnChatButton(option));
        }
    });

    public void Show() => Open();

    public void OnChatButton(int option)
    {
        PlayWithFriends.instance.lobbyManager.chatManager.Chat(option);
        Hide();
    }
}
