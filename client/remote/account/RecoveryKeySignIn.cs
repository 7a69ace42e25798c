using Career;

/// <summary>
/// At a backend that several machines share, a key opens the career on another one. From then on that machine opens it by
/// itself, so nobody logs in with a key twice.
/// </summary>
public sealed class RecoveryKeySignIn : SignInService
{
    public override bool IsAvailable => true;
    public override bool OpensOnce => true;
    public override string Title => Texts.RecoveryKeyTitle;
    public override string Name => Texts.WithRecoveryKey;
    public override string Failure => Texts.RecoverNothingFound;

    /// <summary>Whoever has a career there is not asked who he is, nor is he who only lets the game run.</summary>
    public override bool OffersChoice => IsNewHere && Services.Current is { HasWindow: true, IsSeasoned: false };

    private static UIDialogBoxManager Dialogs => UIManager.instance.dialogBoxManager;

    public override void LogIn(Action<string?> onDone, Action<string> onFail)
    {
        var dialog = Dialogs.GetDialog<EnterRecoveryKeyDialogBox>()!;
        dialog.Show(() => onDone(null), Texts.Cancel, () => Check(dialog.Key, onDone, onFail), Texts.Continue, Texts.EnterKeyInfo, Texts.RecoverAccount);
    }

    /// <summary>The career on this machine makes way only after the player has read for which one.</summary>
    private static void Check(string key, Action<string?> onDone, Action<string> onFail)
    {
        // Whoever is asked at the start has no career to lose there, and nothing else that could be pressed.
        if (!Game.IsActive() || App.instance.isBootingUp)
        {
            onDone(RecoveryKeys.Identity(key));
            return;
        }
        PlayFabUtils.Ask(new FindCareerRequest(key), found =>
        {
            if (found.PlayerId == UIGame.Current.PlayerId)
            {
                GenericConfirmationDialogBox.Tell(Texts.RecoverAccount, Texts.KeyOpensThisTeam, Texts.Ok, () => onDone(null));
                return;
            }
            var series = Game.instance.player.playerChampionshipData.currentSeriesID;
            var info = Localisation.With(App.instance.playfabAccountManager.IsAccountSecured() ? Texts.ReplaceCareerInfo : Texts.LoseCareerInfo,
                Describe(found.Team, found.Series, found.LastPlayed), Describe(UIGame.Current.TeamName, series, null));
            Dialogs.GetDialog<GenericConfirmationDialogBox>()?.Show(() => onDone(null), Texts.Cancel, () => onDone(RecoveryKeys.Identity(key)), Texts.LoadOtherTeam, info, Texts.ReplaceCareerTitle);
        }, error =>
        {
            if (error.Code == BackendErrorCode.AccountNotFound)
            {
                onFail(error.Message);
                return;
            }
            // Nobody has looked yet what the key opens.
            PlayFabUtils.OnErrorCallback(error);
            onDone(null);
        }, waits: true);
    }

    private static string Describe(string team, int series, DateTime? played)
    {
        var words = $"{GameUtility.TeamName(team)}, {Localisation.With(Texts.Tier, series + 1)}";
        return played is { } day ? $"{words}, {GameUtility.LongDate(day)}" : words;
    }

    /// <summary>The older key may be dead though no answer has come, so it is asked again until one does: the player reads the key that counts.</summary>
    public override bool Secure(Action onDone)
    {
        PlayFabUtils.Ask(new MakeRecoveryKeyRequest(), reply =>
        {
            // It opens the career from now on, however often it has to be shown.
            App.instance.playfabAccountManager.TryGetPlayfabLoginData()!.Payload.Profile.Secured = true;
            Dialogs.GetDialog<RecoveryKeyDialogBox>()?.Show(reply.Key, onDone);
        }, waits: true);
        return true;
    }
}
