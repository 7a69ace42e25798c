/// <summary>
/// Shows for three seconds which player has joined or left the room. The player doesn't have to confirm it.
/// </summary>
public class FriendsLobbyPlayerStatusDialogBox : UIDialogBox
{
    public enum EventType { JoinLobby, LeftLobby }

    private const float DisplaySeconds = 3;

    public Label title;
    public Node playerJoinedIcon, playerLeftIcon;
    private float _secondsSinceOpened;
    /// <summary>
    /// True only while the text on show came from Show. ShowMessage clears it, so a general message
    /// never blocks a player's status.
    /// </summary>
    private bool _isShowingPlayerStatus;

    protected override void Layout(UIBuilder ui)
    {
        hideScreenCanvases = false;
        disableSessionCamera = false;
        ui.Node.Rect.Fill();
        ui.Row(row =>
            {
                row.Icon("check", 20, TextColour.Good).GetNode(out playerJoinedIcon);
                row.Icon("close", 20, TextColour.Soft).GetNode(out playerLeftIcon);
                row.Name(out title);
                title.IsPlainText = title.ShouldAvoidAbbreviations = true;
            }, 12, Align.Centre).Pad(24, 0, 24, 0).FitToContent(true, false).Anchor(.5f, 1, .5f, 1, 48, -48)
            .On(Surface.Dialog);
    }

    public override bool ProcessesButtonInput() => false;

    public void Show(PWFGroupSlot slot, EventType type)
    {
        // Drops a new status while another one is still visible, rather than queueing it or
        // restarting the three seconds. A message from ShowMessage is replaced at once.
        if (IsActive() && _isShowingPlayerStatus) return;
        ShowMessage(
            Localisation.Format(type == EventType.JoinLobby ? Texts.LobbyJoined : Texts.LobbyLeft,
                slot.playerData?.DisplayName ?? ""), type == EventType.JoinLobby);
        // Must come after ShowMessage, which resets this flag.
        _isShowingPlayerStatus = true;
    }

    /// <summary>Shows a message for three seconds. The player doesn't have to confirm it.</summary>
    public void ShowMessage(string text, bool isGoodNews = true)
    {
        // Restarts the count, so a message that replaces another one gets its full three seconds.
        _secondsSinceOpened = 0;
        _isShowingPlayerStatus = false;
        playerJoinedIcon.SetActive(isGoodNews);
        playerLeftIcon.SetActive(!isGoodNews);
        // Accepts a localisation key as well as finished text, such as the formatted sentence from
        // Show.
        title.Text = Localisation.GetTextOrKey(text);
        Open();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        // Adds the frame's time first and then compares, so the dialog closes in the frame in
        // which the sum reaches three seconds.
        if ((_secondsSinceOpened += Clock.RealDelta) >= DisplaySeconds) Hide();
    }
}
