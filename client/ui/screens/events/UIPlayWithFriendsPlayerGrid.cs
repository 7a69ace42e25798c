/// <summary>
/// Shows who takes part in a race with friends while the circuit loads: the room's ten slots in two columns.
/// </summary>
public class UIPlayWithFriendsPlayerGrid : UIElement
{
    private const float EntryHeight = 36, Gap = 4;

    public UIPlayWithFriendsPlayerEntry[] entries;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = LobbyScreen.MaxPlayers / 2 * (EntryHeight + Gap) - Gap;
        ui.Grid(grid => entries = grid.AddMany<UIPlayWithFriendsPlayerEntry>(LobbyScreen.MaxPlayers), 140, EntryHeight,
            2, Gap, shouldStretchCells: true).Fill();
    }

    public void Setup()
    {
        if (LobbyView.FromCurrentRoom() is not { } lobby) return;
        for (var i = 0; i < entries.Length; i++) entries[i].Setup(lobby.Slots[i], lobby.FriendsOnly);
    }
}

/// <summary>
/// One slot of the room: a friend with his badge and name, or a
/// computer team. Without computer teams, free slots stay empty.
/// </summary>
public class UIPlayWithFriendsPlayerEntry : UIElement
{
    public Node backing, playerContainer, botContainer;
    public UITeamLogo teamLogo;
    public Label displayName;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(name: "Back").Fill().On(Surface.Panel).GetNode(out backing);
        ui.Row(row =>
        {
            row.Add(out teamLogo).Size(26, 26);
            row.Text(out displayName, "", TextStyles.NameSmall).Grow();
        }, 8).Fill(8, 0, 8).GetNode(out playerContainer);
        ui.Row(row =>
        {
            row.Icon("helmet", 18, TextColour.Faint);
            row.Small(Texts.PlaceComputer, TextColour.Faint).Grow();
        }, 8).Fill(11, 0, 8).GetNode(out botContainer);
        displayName.IsPlainText = true;
    }

    public void Setup(LobbySlot lobbySlot, bool friendsOnly)
    {
        var isPlayer =
            lobbySlot.State is LobbySlotState.Player or LobbySlotState.Disconnected or LobbySlotState.Reserved;
        backing.SetActive(isPlayer || !friendsOnly);
        playerContainer.SetActive(isPlayer);
        botContainer.SetActive(!isPlayer && !friendsOnly);
        displayName.Text = lobbySlot.Name;
        teamLogo.badge.Look = lobbySlot.Logo;
        teamLogo.Setup(lobbySlot.Id, lobbySlot.ProfilePictureUrl, lobbySlot.Membership);
    }
}
