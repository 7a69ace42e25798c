using Career;

/// <summary>Decides at every start whether this version of the game may play.</summary>
public sealed class ClientVersionManager
{
    /// <summary>Where newer versions can be had: whoever keeps the service publishes the page, or there is none.</summary>
    public static string StorePage => Game.instance.titleDataManager.GetDataOrDefault("DownloadPage", "");

    public VersionData? versionData { get; private set; }
    public UserVersionData? userVersionData { get; private set; }

    public void CheckVersion(Action inCompleteAction)
    {
        var versions = Game.instance.titleDataManager.GetDataOrDefault<Dictionary<string, VersionData?>>("VersionData", null!);
        if (versions == null) throw new InvalidOperationException("[CheckClientVersion] CheckVersion - Version data not found");

        var mode = UpdateClientDialogBox.Mode.NotRequired;
        // Of two builds with the same number neither is known to be older.
        bool? isServiceOlder = versions.ContainsKey(PlayFabUtils.GetClientFullVersion()) || versions.Keys.Any(PlayFabUtils.IsVersionYounger) ? false
            : versions.Keys.All(PlayFabUtils.IsVersionOlder) ? true : null;
        if (versions.TryGetValue(PlayFabUtils.GetClientFullVersion(), out var own))
        {
            versionData = own;
            if (own == null || own.ForceUpdate) mode = UpdateClientDialogBox.Mode.HardUpdate;
            else if (own.SoftUpdate) mode = UpdateClientDialogBox.Mode.SoftUpdate;
        }
        else mode = UpdateClientDialogBox.Mode.HardUpdate;

        // Where this version may not play, the career stays with the one that does: noted as newer it would keep that out.
        var (mayPlay, hasReward) = (mode != UpdateClientDialogBox.Mode.HardUpdate, false);
        userVersionData = Game.instance.userDataManager.GetDataOrDefault<UserVersionData>("UserVersionData", null!);
        if (userVersionData == null)
        {
            userVersionData = new() { userClientVersion = PlayFabUtils.GetClientVersion() };
            if (mayPlay) BackendCalls.Send(server => server.Version_UpdateUserVersionData(new() { userVersionData = userVersionData }));
        }
        else if (PlayFabUtils.IsVersionYounger(userVersionData.userClientVersion)) mode = UpdateClientDialogBox.Mode.HardUpdate;
        else if (mayPlay && PlayFabUtils.IsVersionOlder(userVersionData.userClientVersion))
        {
            userVersionData.userClientVersion = PlayFabUtils.GetClientVersion();
            hasReward = UpdateUserVersionDataAndCheckForReward();
        }

        Debug.Log($"[CheckClientVersion] CheckVersion - Update Mode - {mode} - Client Version - {PlayFabUtils.GetClientFullVersion()}");
        if (mode == UpdateClientDialogBox.Mode.NotRequired && hasReward) mode = UpdateClientDialogBox.Mode.SoftUpdateReward;
        if (mode == UpdateClientDialogBox.Mode.NotRequired)
        {
            inCompleteAction();
            return;
        }
        UIManager.instance.TryShowDialogWhenReady(
            () => UIManager.instance.dialogBoxManager.GetDialog<UpdateClientDialogBox>()?.Show(mode, inCompleteAction, isServiceOlder),
            () => App.instance.RestartGame(false, true));
    }

    /// <returns>Whether the player is owed something for the update.</returns>
    public bool UpdateUserVersionDataAndCheckForReward()
    {
        var until = Game.instance.userDataManager.GetDataOrDefault<long>("SoftUpdateRewardDate", 0);
        // The login told of the wallet before the gift was in it.
        BackendCalls.Send(server => server.Version_UpdateUserVersionDataAndCheckForReward(new() { userVersionData = userVersionData! }), _ =>
            PlayFabUtils.Ask(new GetInventoryRequest(), reply => Game.instance.inventoryManager.LoadInventoryData(reply.Inventory, reply.VirtualCurrency)));
        return until > 0 && Services.Current.Clock.UtcNow < DateTimeUtility.ConvertUTCMilliseconds(until);
    }

    public bool OpenAppStore() => Platform.OpenPage(StorePage);
}
