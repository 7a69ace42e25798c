/// <summary>Invites friends to a race by a link.</summary>
public static class ShareWrapper
{
    /// <summary>The address that opens a lobby in the game of whoever follows it.</summary>
    /// <param name="from">Who invites; a new player names him to the backend.</param>
    public static string LobbyLink(string page, string code, string version, string from = "") =>
        $"{page}joinGroup={Uri.EscapeDataString(code)}&gameVersion={Uri.EscapeDataString(version)}{(from.Length > 0 ? $"&from={Uri.EscapeDataString(from)}" : "")}";

    /// <summary>A desktop has no sheet of people to share with: the link lies on the clipboard, and the player hears so.</summary>
    public static void ShareCurrentLobbyCode()
    {
        if (PlayWithFriends.instance.dataManager.GetUniqueCode() is not { Length: > 0 } code) return;
        Clipboard.Text = LobbyLink(DeeplinkListener.LinkPrefix, code, PlayFabUtils.GetClientFullVersion(), MultiplayerClient.instance.data.mPlayfabPlayerID);
        UIManager.instance.dialogBoxManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()?.Tell(Texts.LinkCopied);
    }
}
