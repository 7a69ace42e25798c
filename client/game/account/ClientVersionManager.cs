using Career;

/// <summary>Checks at every start whether this version of the game may still be used.</summary>
public sealed class ClientVersionManager
{
    /// <summary>
    /// The address of a page with newer versions; empty if the operator of the service has published none.
    /// </summary>
    public static string DownloadPageAddress => Game.instance.titleDataManager.GetDataOrDefault("DownloadPage", "");

    public VersionData? versionData { get; private set; }
    public UserVersionData? userVersionData { get; private set; }

    public void CheckVersion(Action inCompleteAction)
    {
        var settingsByGameVersion =
            Game.instance.titleDataManager.GetDataOrDefault<Dictionary<string, VersionData?>>("VersionData", null!);
        if (settingsByGameVersion == null)
            throw new InvalidOperationException("[CheckClientVersion] CheckVersion - Version data not found");

        var mode = UpdateClientDialogBox.Mode.NotRequired;
        // Whether the service only knows older versions than this one. Null if it knows another
        // build with the same version number: then it is unclear which of the two is older.
        bool? isBackendOutdated = null;
        if (settingsByGameVersion.ContainsKey(PlayFabUtils.GetClientFullVersion())
            || settingsByGameVersion.Keys.Any(PlayFabUtils.IsVersionYounger))
            isBackendOutdated = false;
        else if (settingsByGameVersion.Keys.All(PlayFabUtils.IsVersionOlder)) isBackendOutdated = true;
        if (settingsByGameVersion.TryGetValue(PlayFabUtils.GetClientFullVersion(), out var own))
        {
            versionData = own;
            if (own == null || own.ForceUpdate)
                mode = UpdateClientDialogBox.Mode.HardUpdate;
            else if (own.SoftUpdate) mode = UpdateClientDialogBox.Mode.SoftUpdate;
        }
        else
            mode = UpdateClientDialogBox.Mode.HardUpdate;

        // Only store this version in the career if it is allowed. Afterwards, older versions can't open the
        // career any more, so a version that is blocked must not lock out an older one that is still allowed.
        var canPlay = mode != UpdateClientDialogBox.Mode.HardUpdate;
        var hasUpdateReward = false;
        userVersionData = Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.USER_VERSION_DATA);
        if (userVersionData == null)
        {
            userVersionData = new() { userClientVersion = PlayFabUtils.GetClientVersion() };
            if (canPlay)
                BackendClient.Send(server =>
                    server.Version_UpdateUserVersionData(new() { userVersionData = userVersionData }));
        }
        else if (PlayFabUtils.IsVersionYounger(userVersionData.userClientVersion))
        {
            mode = UpdateClientDialogBox.Mode.HardUpdate;
            // If the game fits its server, the server is also older than the
            // career, so that updating the game may not be enough.
            if (canPlay && Services.Current.Backend is Backend.RemoteBackend) isBackendOutdated = null;
        }
        else if (canPlay && PlayFabUtils.IsVersionOlder(userVersionData.userClientVersion))
        {
            userVersionData.userClientVersion = PlayFabUtils.GetClientVersion();
            hasUpdateReward = UpdateUserVersionDataAndCheckForReward();
        }

        Debug.Log(
            $"[CheckClientVersion] CheckVersion - Update Mode - {mode} - Client Version - {PlayFabUtils.GetClientFullVersion()}");
        if (mode == UpdateClientDialogBox.Mode.NotRequired && hasUpdateReward)
            mode = UpdateClientDialogBox.Mode.SoftUpdateReward;
        if (mode == UpdateClientDialogBox.Mode.NotRequired)
        {
            inCompleteAction();
            return;
        }
        UIManager.instance.TryShowDialogWhenReady(
            () => UIManager.instance.dialogBoxManager.GetDialog<UpdateClientDialogBox>()
                ?.Show(mode, inCompleteAction, isBackendOutdated), () => App.instance.RestartGame(false, true));
    }

    /// <returns>Whether the player gets a reward for the update.</returns>
    public bool UpdateUserVersionDataAndCheckForReward()
    {
        var rewardEndTime = Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.SOFT_UPDATE_REWARD_DATE);
        // Load the inventory again, because the reply to the login was sent before the reward was paid.
        BackendClient.Send(
            server => server.Version_UpdateUserVersionDataAndCheckForReward(
                new() { userVersionData = userVersionData! }), _ =>
                PlayFabUtils.SendRequest(new GetInventoryRequest(),
                    reply => Game.instance.inventoryManager.LoadInventoryData(reply.Inventory, reply.VirtualCurrency)));
        return rewardEndTime > 0
            && Services.Current.Clock.UtcNow < DateTimeUtility.ConvertUTCMilliseconds(rewardEndTime);
    }

    public bool OpenAppStore() => Platform.OpenWebPage(DownloadPageAddress);
}
