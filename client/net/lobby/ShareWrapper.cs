/// <summary>Invites friends to a race with a link.</summary>
public static class ShareWrapper
{
    /// <summary>The web address that opens a lobby in the game of the player who follows it.</summary>
    /// <param name="from">The id of the player who invites. A new player's game reports it to the backend.</param>
    public static string CreateLobbyLink(string linkPrefix, string code, string version, string from = "") =>
        $"{linkPrefix}joinGroup={Uri.EscapeDataString(code)}&gameVersion={Uri.EscapeDataString(version)}{(from.Length > 0 ? $"&from={Uri.EscapeDataString(from)}" : "")}";

    /// <summary>
    /// Copies the link to the clipboard and tells the player so, because a desktop has no menu for sharing.
    /// </summary>
    public static void ShareCurrentLobbyCode()
    {
        if (PlayWithFriends.instance.dataManager.GetUniqueCode() is not { Length: > 0 } code) return;
        Clipboard.Text = CreateLobbyLink(DeeplinkListener.LinkPrefix, code, PlayFabUtils.GetClientFullVersion(),
            MultiplayerClient.instance.data.mPlayfabPlayerID);
        UIManager.instance.dialogBoxManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()
            ?.ShowMessage(Texts.LinkCopied);
    }
}
