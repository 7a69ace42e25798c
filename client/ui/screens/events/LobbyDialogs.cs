/*
 * Provides the dialogs of a lobby of friends: removing a member, sending a ready-made chat line,
 * sharing the lobby's code, waiting for a lost connection, and a brief notice of who came or went.
 * Each builds its controls in Layout, and its Show fills in what is needed and opens it; the
 * answers go on to the lobby's managers or to another dialog or screen. Names reach the localised
 * texts through the shared StringVariableParser.stringValue1, which has to be set just before the
 * text is localised. The reconnect dialog can also be opened by DisplayError, and the notice by
 * Tell.
 */
using SkiaSharp;

/// <summary>The host sends somebody out, for now or for good.</summary>
public class KickPlayerDialogBox : UIDialogBox
{
    public Label text;
    public Toggle banToggle;
    /// <summary>
    /// The member whom Show was called for; null until then.
    /// </summary>
    private PWFGroupSlot? mTargetPlayerSlot;

    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Title(out text);
        text.Plain = true;
        dialog.Content.Row(row =>
        {
            row.Switch(out banToggle);
            row.Body(Texts.AlsoBan).Grow();
        }, 16).Tall(52);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Danger(Texts.RemoveMember).Button();
        });
    });

    public void Show(PWFGroupSlot slot)
    {
        mTargetPlayerSlot = slot;
        // Must come before Localise, which fills the name into the title.
        StringVariableParser.stringValue1 = NameOf(slot);
        text.Text = Localisation.Localise(Texts.KickTitle);
        // Clears the choice made for the last member, so that a ban is never carried over to the
        // next one.
        banToggle.SetQuietly(false);
        Open();
    }

    /// <summary>
    /// A slot without player data gives an empty name instead of failing.
    /// </summary>
    private static string NameOf(PWFGroupSlot slot) => slot.playerData?.DisplayName ?? "";

    public override void OnContinueButton()
    {
        Hide();
        // The slot is checked only now, when the answer is given. Without a player in it, the
        // dialog just closes.
        if (mTargetPlayerSlot is not { isPlayer: true } target) return;
        var room = PlayWithFriends.instance.lobbyManager;
        // A plain removal happens at once, but a ban is sent only after a second confirmation.
        // That callback holds on to target rather than the field, so a later Show for somebody
        // else doesn't redirect it.
        if (!banToggle.On) room.KickGroupMember(target.playfabID);
        else
        {
            // Set again because the value is shared, and other texts may have replaced it since
            // Show.
            StringVariableParser.stringValue1 = NameOf(target);
            UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(null, Texts.Cancel, () => room.BanGroupMember(target.playfabID),
                Texts.Ban, Localisation.Localise(Texts.BanInfo), Texts.BanTitle);
        }
    }

    public override void OnBackButton() => Hide();
}

/// <summary>Six lines that everybody reads in his own language.</summary>
public class ChatDialogBox : UIDialogBox
{
    public Button[] buttons;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        hideScreenCanvases = false;
        dialog.Title(Texts.SaySomething);
        dialog.Close(out var close);
        backButtons = [close];
        // There is one button for each chat option, and a button's index is the number that is
        // sent.
        buttons = new Button[PlayWithFriends_ChatManager.chatOptions.Length];
        for (var i = 0; i < buttons.Length; i++)
        {
            // Each handler needs its own copy, since a for loop has a single variable for all its
            // rounds. Without the copy, with 6 options, every button would send 6, one past the
            // last index.
            var option = i;
            dialog.Content.Button(out buttons[i], PlayWithFriends_ChatManager.chatOptions[i]).Tall(48);
            buttons[i].Clicked.Wire(() => OnChatButton(option));
        }
    });

    public void Show() => Open();

    public void OnChatButton(int option)
    {
        PlayWithFriends.instance.lobbyManager.chatManager.Chat(option);
        Hide();
    }

    public override void OnBackButton() => Hide();
}

/// <summary>Nobody races alone, unless he is a member of the better kind.</summary>
public class FriendsPlayersRequiredDialogBox : UIDialogBox
{
    public CodeLook lobbyCode;
    public Button findOutMoreButton, shareCodeButton;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.MorePlayersTitle);
        dialog.Body(Texts.MorePlayersInfo);
        dialog.Content.Put("Code", out lobbyCode).Tall(60);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Buttons(buttons =>
        {
            findOutMoreButton = buttons.Second(Texts.FindOutMore).Button();
            shareCodeButton = buttons.Main(Texts.CopyLink).Button();
        });
        findOutMoreButton.Clicked.Wire(OnFindOutMoreButton);
        shareCodeButton.Clicked.Wire(() => ShareWrapper.ShareCurrentLobbyCode());
    });

    public void Show()
    {
        // Read at each opening, so the dialog shows the code of the current lobby.
        lobbyCode.Text = PlayWithFriends.instance.dataManager.GetUniqueCode();
        Open();
    }

    private void OnFindOutMoreButton()
    {
        // Closes first, so that the dialog doesn't stay open over the store.
        Hide();
        UIManager.instance.ChangeScreen(UIScreenType.StoreScreen);
    }

    public override void OnBackButton() => Hide();
}

/// <summary>The line to the room is lost; the game looks for it until it is back or the player has had enough.</summary>
public class FriendsLobbyReconnectDialogBox : UIDialogBox
{
    public Label title, description;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 82;
        dialog.Sign("warning", Ink.Amber);
        dialog.Title(out title);
        dialog.Body(out description);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.LeaveLobby).Button()]);
    });

    /// <summary>
    /// Can be called repeatedly during the search: an open dialog keeps its description, and only a
    /// closed one starts again with the general text.
    /// </summary>
    public void Show()
    {
        title.Say(Texts.ReconnectTitle);
        // The reason of the last try stays until there is another one.
        if (IsActive()) return;
        description.Say(Texts.ReconnectInfo);
        Open();
    }

    /// <summary>
    /// Replaces the description even while the dialog is open, unlike Show, and opens it if needed.
    /// A later Show then leaves this reason in place.
    /// </summary>
    public void DisplayError(PlayWithFriendsError error)
    {
        title.Say(Texts.ReconnectTitle);
        description.Say(ServerMaintenanceDialogBox.WhatHappened(error, true));
        if (!IsActive()) Open();
    }

    /// <summary>
    /// The button for leaving the lobby is the back button, so giving up ends here: the dialog
    /// closes and the search for the connection is stopped.
    /// </summary>
    public override void OnBackButton()
    {
        Hide();
        PlayWithFriends.instance.lobbyManager.reconnectManager.Stop(true);
    }
}

/// <summary>Says for a moment who has come or gone. Nobody has to answer it.</summary>
public class FriendsLobbyPlayerStatusDialogBox : UIDialogBox
{
    public enum EventType { JoinLobby, LeftLobby }

    /// <summary>
    /// The time until the notice closes itself, in the unit of Clock.RealDelta.
    /// </summary>
    private const float Shown = 3;

    public Label title;
    public Node joinedIcon, leftIcon;
    private float _time;

    protected override void Layout(Ui ui)
    {
        (hideScreenCanvases, disableSessionCamera) = (false, false);
        ui.Node.Rect.Fill();
        ui.Row(row =>
        {
            row.Icon("check", 20, Ink.Good).As(out joinedIcon);
            row.Icon("close", 20, Ink.Soft).As(out leftIcon);
            row.Name(out title);
            title.Plain = true;
        }, 12, Align.Centre).Pad(24, 0, 24, 0).Fit(true, false).Share(.5f, 1, .5f, 1, 48, -48).On(Surface.Dialog);
    }

    /// <summary>
    /// The notice has no buttons and closes by itself, so it takes no button input.
    /// </summary>
    public override bool ProcessesButtonInput() => false;

    public void Show(PWFGroupSlot slot, EventType type)
    {
        StringVariableParser.stringValue1 = slot.playerData?.DisplayName ?? "";
        // While a notice is up, further arrivals and departures are passed over, not queued.
        if (!IsActive()) Tell(type == EventType.JoinLobby ? Texts.LobbyJoined : Texts.LobbyLeft, type == EventType.JoinLobby);
    }

    /// <summary>Anything else that is done and needs no answer.</summary>
    public void Tell(string text, bool isGood = true)
    {
        // Starts the time anew. Unlike Show, this method doesn't check for an open notice: it
        // replaces the text, which then stays for the full time.
        _time = 0;
        joinedIcon.SetActive(isGood);
        leftIcon.SetActive(!isGood);
        title.Text = Localisation.Localise(text);
        Open();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        // Adds up the frames' times and hides the notice in the first frame in which the sum
        // reaches 3.
        if ((_time += Clock.RealDelta) >= Shown) Hide();
    }
}
