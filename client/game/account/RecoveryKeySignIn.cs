using Career;

/// <summary>
/// Signs in with a recovery key, which opens a career on another machine that uses the same
/// backend. From then on that machine's own key opens it, so the recovery key is needed only once.
/// </summary>
public class RecoveryKeySignIn : SignInMethod
{
    public override bool IsAvailable => true;
    public override bool IsTokenOnlyForFirstLogin => true;
    public override string Title => Texts.RecoveryKeyTitle;
    public override string Name => Texts.WithRecoveryKey;
    public override string FailureText => Texts.RecoverNothingFound;

    /// <summary>
    /// Whether to offer signing in with a recovery key. Not if this machine already has a career
    /// at the backend, if the game has no window, or if new teams begin in the second series.
    /// </summary>
    public override bool IsOfferedAtFirstStart => IsDeviceUnknownToBackend && Services.Current is
        { HasGameWindow: true, ShouldNewTeamStartInSecondTier: false };

    private static UIDialogBoxManager DialogManager => UIManager.instance.dialogBoxManager;

    public override void LogIn(Action<string?> onToken, Action<string> onFail)
    {
        var dialog = DialogManager.GetDialog<EnterRecoveryKeyDialogBox>()!;
        dialog.Show(() => onToken(null), Texts.Cancel, () => AskToReplaceCareer(dialog.Key, onToken, onFail),
            Texts.Continue, Texts.EnterKeyInfo, Texts.RecoverAccount);
    }

    /// <summary>
    /// Tells the player which career the key opens, and lets him confirm before it replaces the one on this machine.
    /// </summary>
    private static void AskToReplaceCareer(string key, Action<string?> onToken, Action<string> onFail)
    {
        // While the game starts, don't ask the player whether to replace his career, because none is open yet.
        if (!Game.IsActive() || App.instance.isBootingUp)
        {
            onToken(RecoveryKeys.GetLoginIdentity(key));
            return;
        }
        PlayFabUtils.SendRequest(new FindCareerRequest(key), foundCareer =>
        {
            if (foundCareer.PlayerId == MultiplayerClient.instance.data.mPlayfabPlayerID)
            {
                GenericConfirmationDialogBox.ShowMessage(Texts.RecoverAccount, Texts.KeyOpensThisTeam, Texts.Ok,
                    () => onToken(null));
                return;
            }
            var series = Game.instance.player.playerChampionshipData.currentSeriesID;
            var info = Localisation.Format(
                App.instance.playfabAccountManager.IsAccountSecured() ? Texts.ReplaceCareerInfo : Texts.LoseCareerInfo,
                DescribeTeam(foundCareer.Team, foundCareer.Series, foundCareer.LastPlayed),
                DescribeTeam(Game.instance.player.teamName, series, null));
            DialogManager.GetDialog<GenericConfirmationDialogBox>()?.Show(() => onToken(null), Texts.Cancel,
                () => onToken(RecoveryKeys.GetLoginIdentity(key)), Texts.LoadOtherTeam, info, Texts.ReplaceCareerTitle);
        }, error =>
        {
            if (error.Code == BackendErrorCode.AccountNotFound)
            {
                onFail(error.Message);
                return;
            }
            // Show the error instead of "no career found", because the backend hasn't looked the key up.
            PlayFabUtils.OnErrorCallback(error);
            onToken(null);
        }, blocksInput: true);
    }

    private static string DescribeTeam(string team, int series, DateTime? lastPlayedTime)
    {
        var description = $"{GameUtility.TeamName(team)}, {Localisation.Format(Texts.Tier, series + 1)}";
        return lastPlayedTime is { } day ? $"{description}, {GameUtility.FormatLongDate(day)}" : description;
    }

    /// <summary>
    /// Makes a new recovery key and shows it to the player. The previous key works until
    /// then, because the new one is lost if the game closes before the reply arrives.
    /// </summary>
    public override bool CreateRecoveryKey(Action onDone)
    {
        PlayFabUtils.SendRequest(new MakeRecoveryKeyRequest(), reply =>
        {
            // Mark the career as secured at once, because the key is
            // valid whether or not the player has written it down.
            App.instance.playfabAccountManager.TryGetPlayfabLoginData()!.Payload.Profile.Secured = true;
            DialogManager.GetDialog<RecoveryKeyDialogBox>()?.Show(reply.Key, onDone);
            PlayFabUtils.SendRequest(new ConfirmRecoveryKeyRequest(reply.Key), _ => { });
        }, blocksInput: true);
        return true;
    }
}
