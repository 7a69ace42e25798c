using SkiaSharp;

/// <summary>The ten slots of a room for races with friends, laid out like a starting grid.</summary>
public class UILobbyMembersDetails : UIElement
{
    public UILobbyMember[] members;

    protected override void Layout(UIBuilder ui) => ui.Box(slots =>
    {
        members = slots.AddMany<UILobbyMember>(LobbyScreen.MaxPlayers);
        var places = slots.Node.Add<StartingGridLayout>();
        places.MinChildWidth = 120;
        places.LowerLaneIndent = 36;
        places.Gap = 14;
    }, "Slots").AlongLeft(820);

    public void Setup(LobbyView lobby, bool isHost)
    {
        if (lobby.Slots.Count != members.Length) return;
        var lobbySlots = lobby.Slots.ToList();
        var free = lobbySlots.FindIndex(lobbySlot => lobbySlot.State is LobbySlotState.Bot or LobbySlotState.Empty);
        // Even if all free slots are held for invited friends, the player can invite another friend.
        if (free < 0 && lobbySlots.Exists(lobbySlot => lobbySlot.State == LobbySlotState.Invited))
            free = lobbySlots.Count - 1;
        // When a player leaves, those behind him move up by one slot. Their chat messages have to move with them.
        var shownMessages = Array.ConvertAll(members,
            static member => (member.playfabID, Message: member.chat.currentMessage));
        for (var i = 0; i < members.Length; i++)
        {
            members[i].chat.KeepShowingMessage(Array.Find(shownMessages,
                message => message.playfabID.Length > 0 && message.playfabID == lobby.Slots[i].Id).Message);
            members[i].Setup(lobby.Slots[i], i, i == free, isHost);
        }
    }

    public void OnNewChatMessage(PWFChatEntry chatEntry)
    {
        if ((uint)chatEntry.chatOption >= (uint)PlayWithFriends_ChatManager.chatOptions.Length) return;
        foreach (var member in members)
            if (member.playfabID.Length > 0 && member.playfabID == chatEntry.authorPlayfabID)
                member.chat.OnChat(PlayWithFriends_ChatManager.chatOptions[chatEntry.chatOption]);
    }
}

/// <summary>How many players in the room are ready, and how many there are.</summary>
public class UILobbyMembersReady : UIElement
{
    public Label count;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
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
    public Icon slotStateIcon, connectionLostIcon, hostIcon;
    public Button infoButton, kickButton, inviteButton;
    public UILobbyMemberChat chat;
    private Graphic mSlotBackground = null!;
    private Label mSlotNumberLabel = null!;
    private Node mBotIcon = null!;
    private LobbySlot mLobbySlot = new(LobbySlotState.Empty);

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Slot", out mSlotBackground).Fill();
        mSlotBackground.Painter = PaintSlot;
        ui.ClickableBox(out infoButton, slot =>
        {
            slot.Add(out teamLogo).Fill(19, 42, 13, 70);
            slot.Text(out displayName, "", TextStyles.NameMedium, alignment: Align.Centre).AlongBottom(22, 42, 10, 4)
                .ShrinkToFit(14);
            slot.Row(row =>
            {
                row.Icon(out slotStateIcon, "", 16);
                row.Icon(out connectionLostIcon, "warning", 16, TextColour.Soft);
                row.Small(out state);
            }, 6, Align.Centre).AlongBottom(18, 18, 10, 4);
        }).Fill(6, 0);
        displayName.IsPlainText = true;
        // Adds the number and the icons after the team's badge, so that they are drawn in front of it. Otherwise
        // a badge with a frame, or a profile picture in its place, could cover them.
        ui.Text(out mSlotNumberLabel, "", TextStyles.SlantedNameLarge).At(16, 12, 40, 26);
        ui.Icon(out hostIcon, "crown", 18).At(40, 15, 18, 18);
        ui.IconButton(out kickButton, "close", 32, ButtonKind.Borderless).Right(0, 8, 32, 32);
        ui.Icon("helmet", 44, TextColour.Faint).Fill(6, 30, 0, 66).GetNode(out mBotIcon);
        ui.Button(out inviteButton, Texts.InviteToPlace).AlongBottom(44, 16, 16, 10);
        // Adds the chat message last, so that it is drawn over the
        // slot's number and the button that removes the player.
        ui.Add(out chat).AlongTop(26, -14, -12, -12);
        infoButton.Clicked.AddPermanent(() =>
            LeaderboardPlayerDialogBox.Open(playfabID, mLobbySlot.Name, false, mLobbySlot.ProfilePictureUrl));
        kickButton.Clicked.AddPermanent(OnKickButton);
        inviteButton.Clicked.AddPermanent(OnInviteButton);
    }

    protected override void OnCreate() => chat.SetActive(false);

    public string playfabID => mLobbySlot.Id;

    private void OnKickButton()
    {
        if (PlayWithFriends.instance.lobbyManager.groupManager.GetSlot(playfabID) is { } slot)
            UIManager.instance.dialogBoxManager.GetDialog<KickPlayerDialogBox>()?.Show(slot.Clone());
    }

    /// <summary>
    /// Opens the list of friends to invite. If the player has none, he shares the room's code instead.
    /// </summary>
    private static void OnInviteButton()
    {
        if (Game.instance.facebookFriendsManager.HasFriends())
            UIManager.instance.dialogBoxManager.GetDialog<FriendsInvitePlayersDialogBox>()?.Show();
        else
            ShareWrapper.ShareCurrentLobbyCode();
    }

    private void PaintSlot(SKCanvas canvas, SKRect rect)
    {
        var isTaken = mLobbySlot.State is not (LobbySlotState.Empty or LobbySlotState.Bot);
        var lineColour = mLobbySlot.Ready ? Theme.Good : Theme.Bone.Alpha(isTaken ? .8f : .34f);
        var slotRect = new SKRect(6, 6, rect.Width, rect.Height - 6);
        canvas.Fill(slotRect, Theme.DarkestNavy.Alpha(.3f));
        if (isTaken)
        {
            var opacity = mLobbySlot.State == LobbySlotState.Invited ? .3f : 1;
            var colour = mLobbySlot.Logo.Primary;
            canvas.Fill(slotRect,
                ShapeUtility.Down(slotRect, Theme.Mix(colour, Theme.DarkerNavy, .5f).Alpha(opacity),
                    Theme.Mix(colour, Theme.DarkerNavy, .86f).Alpha(opacity)));
        }
        if (mLobbySlot.IsLocalPlayersSlot)
            canvas.Fill(new SKRect(6, rect.Height - 67, rect.Width, rect.Height - 39), Theme.Bone);
        canvas.DrawGridSlotMarking(rect, lineColour);
    }

    /// <param name="canInvite">
    /// Whether this slot shows the button to invite a friend. Only one of the room's ten slots shows it.
    /// </param>
    public void Setup(LobbySlot lobbySlot, int index, bool canInvite, bool isHost)
    {
        mLobbySlot = lobbySlot;
        mSlotBackground.Repaint();
        var player = lobbySlot.State is LobbySlotState.Player or LobbySlotState.Disconnected or LobbySlotState.Reserved;
        mSlotNumberLabel.Text = $"{index + 1}";
        displayName.Text = lobbySlot.Name;
        teamLogo.SetActive(lobbySlot.Name.Length > 0 && !canInvite);
        teamLogo.badge.Look = lobbySlot.Logo;
        teamLogo.badge.Color = SKColors.White.Alpha(player ? 1 : .4f);
        teamLogo.Setup(lobbySlot.Id, lobbySlot.ProfilePictureUrl, lobbySlot.Membership);
        displayName.Color = lobbySlot.IsLocalPlayersSlot ? Theme.TextOnLight
            : player ? Theme.Bone
            : Theme.FaintTextColour;
        hostIcon.SetActive(lobbySlot.IsHost && lobbySlot.State != LobbySlotState.Reserved);
        infoButton.Interactable = lobbySlot.Id.Length > 0;
        kickButton.SetActive(isHost && player && !lobbySlot.IsLocalPlayersSlot);
        inviteButton.SetActive(canInvite);
        // If the slot is empty, the button to invite players is at the bottom. If the slot is
        // reserved for a friend who hasn't come yet, his name is there, so the button is higher.
        new PlacedElement(inviteButton.Node).AlongBottom(44, lobbySlot.Name.Length > 0 ? 100 : 16, 16, 10);
        mBotIcon.SetActive(lobbySlot.State == LobbySlotState.Bot);
        (slotStateIcon.Name, var slotStateText) = lobbySlot switch
        {
            { State: LobbySlotState.Disconnected } => (lobbySlot.Ready ? "check" : "clock", Texts.PlaceLineLost),
            { Ready: true } => ("check", Texts.PlaceReady),
            { State: LobbySlotState.Player } => ("clock", Texts.PlaceNotReady),
            { State: LobbySlotState.Reserved } => ("wheel", Texts.PlaceAtTheTrack),
            { State: LobbySlotState.Invited } => ("forward", Texts.PlaceInvited),
            { State: LobbySlotState.Bot } => ("", canInvite ? "" : Texts.PlaceComputer),
            _ => ("", ""),
        };
        state.SetLocalisedText(slotStateText);
        slotStateIcon.SetActive(slotStateIcon.Name.Length > 0);
        connectionLostIcon.SetActive(lobbySlot.State == LobbySlotState.Disconnected);
        slotStateIcon.Color = lobbySlot.Ready ? Theme.Good : player ? Theme.SoftTextColour : Theme.FaintTextColour;
        state.Color = connectionLostIcon.Node.IsSelfActive ? Theme.SoftTextColour : slotStateIcon.Color;
    }
}

/// <summary>A chat message, which is shown above its author for five seconds.</summary>
public class UILobbyMemberChat : UIElement
{
    public Label text;
    private string? mMessage;
    private float mTimer;

    /// <summary>The message on screen and for how many seconds it has been shown; null if there is none.</summary>
    public (string? Line, float Since) currentMessage => Node.IsSelfActive ? (mMessage, mTimer) : default;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<Graphic>("Bubble", out var bubble).Fill();
        bubble.CatchesTouches = false;
        bubble.Painter = static (canvas, rect) =>
        {
            Shadow.RaisedControl.Draw(canvas, rect);
            using var tail = ShapeUtility.Polygon((rect.MidX - 4, rect.Bottom - 2, 0),
                (rect.MidX + 16, rect.Bottom - 2, 0), (rect.MidX, rect.Bottom + 12, 1));
            canvas.Fill(tail, Theme.SelectedControlBottomColour);
            canvas.Fill(rect,
                ShapeUtility.Down(rect, Theme.SelectedControlTopColour, Theme.SelectedControlBottomColour),
                Theme.PanelCornerRadius);
        };
        ui.Text(out text, "", TextStyles.NameSmall, TextColour.OnLightBackground, Align.Centre).Fill(6, 0, 6)
            .ShrinkToFit(12);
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
