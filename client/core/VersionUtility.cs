/// <summary>The version of the game, and whether this is a run for players or for developers.</summary>
public static class VersionUtility
{
    public enum Version { Development, Staging, Production }

    public const string versionFilePathRead = "VLTVersion";

    public static string GetVersion() => Content.HasResource(versionFilePathRead)
        ? Content.Resource<string>(versionFilePathRead)!.Trim()
        : "file not found";

    /// <summary>Which of the configured deployments a title belongs to.</summary>
    /// <exception cref="InvalidOperationException">It belongs to none.</exception>
    public static Version GetVersionEnum(string titleId, IReadOnlyList<string> deployments)
    {
        for (var i = 0; i < deployments.Count; i++)
            if (deployments[i] == titleId) return (Version)i;
        throw new InvalidOperationException($"Title ID is not valid - {titleId}");
    }
}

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
        Clipboard.Text = LobbyLink(DeeplinkListener.LinkPrefix, code, PlayFabUtils.GetClientVersion(), MultiplayerClient.instance.data.mPlayfabPlayerID);
        UIManager.instance.dialogBoxManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()?.Tell(Texts.LinkCopied);
    }
}
