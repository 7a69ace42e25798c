using SkiaSharp;

/// <summary>The ten slots of a room for races with friends, laid out like a starting grid.</summary>
public class UILobbyMembersDetails : UIElement
{
    public UILobbyMember[] members;

    protected override void Layout(Ui ui) => ui.Box(slots =>
    {
        members = slots.AddMany<UILobbyMember>(LobbyScreen.MaxPlayers);
        var places = slots.Node.Add<StartingGridLayout>();
        (places.Width, places.LowerLaneOffset, places.Gap) = (120, 36, 14);
    }, "Slots").AlongLeft(820);

    public void Setup(LobbyView lobby, bool isHost)
    {
        if (lobby.Places.Count != members.Length) return;
        var places = lobby.Places.ToList();
        var free = places.FindIndex(place => place.State is LobbyPlaceState.Bot or LobbyPlaceState.Empty);
        // Even if all free slots are held for invited friends, the player can invite another friend.
        if (free < 0 && places.Exists(place => place.State == LobbyPlaceState.Invited)) free = places.Count - 1;
        // When a player leaves, those behind him move up by one slot. Their chat messages have to move with them.
        var shownMessages = Array.ConvertAll(members, static member => (member.playfabID, Message: member.chat.currentMessage));
        for (var i = 0; i < members.Length; i++)
        {
            members[i].chat.KeepShowingMessage(Array.Find(shownMessages, message => message.playfabID.Length > 0 && message.playfabID == lobby.Places[i].Id).Message);
            members[i].Setup(lobby.Places[i], i, i == free, isHost);
        }
    }

    public void OnNewChatMessage(PWFChatEntry chatEntry)
    {
        if ((uint)chatEntry.chatOption >= (uint)PlayWithFriends_ChatManager.chatOptions.Length) return;
        foreach (var member in members)
            if (member.playfabID.Length > 0 && member.playfabID == chatEntry.authorPlayfabID) member.chat.OnChat(PlayWithFriends_ChatManager.chatOptions[chatEntry.chatOption]);
    }
}

/// <summary>How many players in the room are ready, and how many there are.</summary>
public class UILobbyMembersReady : UIElement
{
    public Label count;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Text(out count, "", TextStyles.Clock);
        row.TextLine(Texts.TeamsReady, TextColour.Bone);
    }, 12, Align.End).Fill();

    public void Setup(int ready, int playerCount) => count.Text = $"{ready}/{playerCount}";
}

/// <summary>
/// One of the room's ten slots, drawn like those on a starting grid. Its line turns green when the player in it is
/// ready. The local player's own name has a light strip behind it.
/// </summary>
public class UILobbyMember : UIElement
{
    public UITeamLogo teamLogo;
    public Label displayName, state;
    public Icon stateIcon, connectionLostIcon, hostIcon;
    public Button infoButton, kickButton, inviteButton;
    public UILobbyMemberChat chat;
    private Graphic _slot = null!;
    private Label _placeNumberLabel = null!;
    private Node _botIcon = null!;
    private LobbyPlace _lobbyPlace = new(LobbyPlaceState.Empty);

    protected override void Layout(Ui ui)
    {
        ui.Put("Slot", out _slot).Fill();
        _slot.Painter = PaintSlot;
        ui.ClickableBox(out infoButton, slot =>
        {
            slot.Add(out teamLogo).Fill(19, 42, 13, 70);
            slot.Text(out displayName, "", TextStyles.NameMedium, alignment: Align.Centre).AlongBottom(22, 42, 10, 4).ShrinkToFit(14);
            slot.Row(row =>
            {
                row.Icon(out stateIcon, "", 16);
                row.Icon(out connectionLostIcon, "warning", 16, TextColour.Soft);
                row.Small(out state);
            }, 6, Align.Centre).AlongBottom(18, 18, 10, 4);
        }).Fill(6, 0);
        displayName.IsPlainText = true;
        // The number and the icons are drawn in front of the team's badge, which can have a frame or be a profile picture.
        ui.Text(out _placeNumberLabel, "", TextStyles.SlantedNameLarge, TextColour.Soft).At(16, 12, 40, 26);
        ui.Icon(out hostIcon, "crown", 18, TextColour.Soft).At(40, 15, 18, 18);
        ui.IconButton(out kickButton, "close", 32, ButtonKind.Borderless).Right(0, 8, 32, 32);
        ui.Icon("helmet", 44, TextColour.Faint).Fill(6, 30, 0, 66).GetNode(out _botIcon);
        ui.Button(out inviteButton, Texts.InviteToPlace).AlongBottom(44, 16, 16, 10);
        // Adds the chat message last, so that it is drawn over the slot's number and the button that removes the player.
        ui.Add(out chat).AlongTop(26, -14, -12, -12);
        infoButton.Clicked.AddPermanent(() => LeaderboardPlayerDialogBox.Open(playfabID, _lobbyPlace.Name, false, _lobbyPlace.ProfilePictureUrl));
        kickButton.Clicked.AddPermanent(OnKickButton);
        inviteButton.Clicked.AddPermanent(OnInviteButton);
    }

    protected override void OnCreate() => chat.SetActive(false);

    public string playfabID => _lobbyPlace.Id;

    private void OnKickButton()
    {
        if (PlayWithFriends.instance.lobbyManager.groupManager.GetSlot(playfabID) is { } slot) UIManager.instance.dialogBoxManager.GetDialog<KickPlayerDialogBox>()?.Show(slot.Clone());
    }

    /// <summary>Opens the list of friends to invite. If the player has none, he shares the room's code instead.</summary>
    private static void OnInviteButton()
    {
        if (Game.instance.facebookFriendsManager.HasFriends()) UIManager.instance.dialogBoxManager.GetDialog<FriendsInvitePlayersDialogBox>()?.Show();
        else ShareWrapper.ShareCurrentLobbyCode();
    }

    private void PaintSlot(SKCanvas canvas, SKRect rect)
    {
        var isTaken = _lobbyPlace.State is not (LobbyPlaceState.Empty or LobbyPlaceState.Bot);
        var lineColour = _lobbyPlace.Ready ? Theme.Good : Theme.Bone.Alpha(isTaken ? .8f : .34f);
        var slotRect = new SKRect(6, 6, rect.Width, rect.Height - 6);
        canvas.Fill(slotRect, Theme.Dark0.Alpha(.3f));
        if (isTaken)
        {
            var opacity = _lobbyPlace.State == LobbyPlaceState.Invited ? .3f : 1;
            var colour = _lobbyPlace.Logo.Primary;
            canvas.Fill(slotRect, Shapes.Down(slotRect, Theme.Mix(colour, Theme.Dark1, .5f).Alpha(opacity), Theme.Mix(colour, Theme.Dark1, .86f).Alpha(opacity)));
        }
        if (_lobbyPlace.IsOwn) canvas.Fill(new SKRect(6, rect.Height - 67, rect.Width, rect.Height - 39), Theme.Bone);
        canvas.DrawGridSlotMarking(rect, lineColour);
    }

    /// <param name="canInvite">Whether this slot shows the button to invite a friend. Only one of the room's ten slots shows it.</param>
    public void Setup(LobbyPlace place, int index, bool canInvite, bool isHost)
    {
        _lobbyPlace = place;
        _slot.Repaint();
        var player = place.State is LobbyPlaceState.Player or LobbyPlaceState.Disconnected or LobbyPlaceState.Reserved;
        _placeNumberLabel.Text = $"{index + 1}";
        displayName.Text = place.Name;
        teamLogo.SetActive(place.Name.Length > 0 && !canInvite);
        teamLogo.badge.Look = place.Logo;
        teamLogo.badge.Color = SKColors.White.Alpha(player ? 1 : .4f);
        teamLogo.Setup(place.Id, place.ProfilePictureUrl, place.Membership);
        displayName.Color = place.IsOwn ? Theme.TextOnLight : player ? Theme.Bone : Theme.Bone3;
        hostIcon.SetActive(place.IsHost && place.State != LobbyPlaceState.Reserved);
        infoButton.Interactable = place.Id.Length > 0;
        kickButton.SetActive(isHost && player && !place.IsOwn);
        inviteButton.SetActive(canInvite);
        // If the slot is reserved for an invited friend, the button to invite players is where his badge would be.
        new PlacedElement(inviteButton.Node).AlongBottom(44, place.Name.Length > 0 ? 100 : 16, 16, 10);
        _botIcon.SetActive(place.State == LobbyPlaceState.Bot);
        (stateIcon.Name, var stateText) = place switch
        {
            { State: LobbyPlaceState.Disconnected } => (place.Ready ? "check" : "clock", Texts.PlaceLineLost),
            { Ready: true } => ("check", Texts.PlaceReady),
            { State: LobbyPlaceState.Player } => ("clock", Texts.PlaceNotReady),
            { State: LobbyPlaceState.Reserved } => ("wheel", Texts.PlaceOnTheWay),
            { State: LobbyPlaceState.Invited } => ("forward", Texts.PlaceInvited),
            { State: LobbyPlaceState.Bot } => ("", canInvite ? "" : Texts.PlaceComputer),
            _ => ("", ""),
        };
        state.SetLocalisedText(stateText);
        stateIcon.SetActive(stateIcon.Name.Length > 0);
        connectionLostIcon.SetActive(place.State == LobbyPlaceState.Disconnected);
        stateIcon.Color = place.Ready ? Theme.Good : player ? Theme.Bone2 : Theme.Bone3;
        state.Color = connectionLostIcon.Node.IsSwitchedOn ? Theme.Bone2 : stateIcon.Color;
        if (place.ChatMessage.Length > 0) chat.OnChat(place.ChatMessage);
    }
}

/// <summary>A chat message, which is shown above its author for five seconds.</summary>
public class UILobbyMemberChat : UIElement
{
    public Label text;
    private string? mMessage;
    private float mTimer;

    /// <summary>The message on screen and for how many seconds it has been shown; null if there is none.</summary>
    public (string? Line, float Since) currentMessage => Node.IsSwitchedOn ? (mMessage, mTimer) : default;

    protected override void Layout(Ui ui)
    {
        ui.Put<Graphic>("Bubble", out var bubble).Fill();
        bubble.CatchesTouches = false;
        bubble.Painter = static (canvas, rect) =>
        {
            Shadow.RaisedControl.Draw(canvas, rect);
            using var tail = Shapes.Polygon((rect.MidX - 4, rect.Bottom - 2, 0), (rect.MidX + 16, rect.Bottom - 2, 0), (rect.MidX, rect.Bottom + 12, 1));
            canvas.Fill(tail, Theme.SelectedControlBottom);
            canvas.Fill(rect, Shapes.Down(rect, Theme.SelectedControlTop, Theme.SelectedControlBottom), Theme.PanelCorner);
        };
        ui.Text(out text, "", TextStyles.NameSmall, TextColour.OnLightBackground, Align.Centre).Fill(6, 0, 6).ShrinkToFit(12);
    }

    public void OnChat(string message) => KeepShowingMessage((message, 0));

    public void KeepShowingMessage((string? Line, float Since) message)
    {
        (mMessage, mTimer) = message;
        SetActive(mMessage != null);
        if (mMessage != null) text.SetLocalisedText(mMessage);
    }

    protected override void OnFrame()
    {
        if ((mTimer += Clock.Delta) >= PlayWithFriends_ChatManager.lobbyChatDisplayTimeSec) SetActive(false);
    }
}
