using Backend;
using Career;

/// <summary>Texts about problems with the storage or the service, in the player's language.</summary>
public static class StorageProblemTexts
{
    /// <summary>The text for a code of <see cref="BackendErrorCode"/>; null if it has none.</summary>
    public static string? GetProblemText(int code) => code switch
    {
        // Only say that the service can't save, because players can
        // neither free disk space on a shared service nor restart it.
        BackendErrorCode.StorageFull or BackendErrorCode.StorageDamaged when Services.Current.Backend is RemoteBackend
            => Localisation.Localise(Texts.ServiceCantSave),
        BackendErrorCode.StorageFull => Localisation.Localise(Texts.StorageFull),
        BackendErrorCode.StorageDamaged => Localisation.Localise(Texts.StorageDamaged),
        BackendErrorCode.WrongServer => Localisation.Localise(Texts.WrongServer),
        BackendErrorCode.CertificateNotValid => Localisation.Localise(Texts.CertificateNotValid),
        // In the game's own backend, a session only expires if the clock jumps ahead by a month,
        // for example because the machine started with a wrong date and has just corrected it.
        BackendErrorCode.SessionExpired when Services.Current.Backend is not RemoteBackend
            => Localisation.Localise(Texts.DateJumpedAhead),
        // The session has ended because the career was opened on another machine,
        // the service was updated, or the game was left open for weeks.
        BackendErrorCode.NotLoggedIn or BackendErrorCode.SessionExpired => Localisation.Localise(Texts.LoggedOut),
        _ => null,
    };

    /// <summary>
    /// Why the backend has refused a login, perhaps only in English; null if it couldn't be
    /// reached, or if the player's network sends it so many requests that it refuses some.
    /// </summary>
    public static string? GetLoginProblemText(BackendError error) => error.Code switch
    {
        BackendErrorCode.ServiceUnavailable or BackendErrorCode.APIClientRequestRateLimitExceeded => null,
        // The service limits how many new careers can begin at one IP address in a minute and in a day.
        BackendErrorCode.OverLimit => Localisation.Localise(Texts.TooManyNewPlayers),
        _ => GetProblemText(error.Code) ?? error.Message
    };

    /// <summary>
    /// Tells the player that no login was possible. If a friend's server didn't answer,
    /// names it: its address may be misspelt, or the server may be off.
    /// </summary>
    public static string GetLoginFailedText(BackendError error) =>
        error.Code == BackendErrorCode.ServiceUnavailable && Services.Current.Backend is RemoteBackend server
            ? Localisation.Format(Texts.ServerSilent, server.Host)
            : Localisation.Localise(Texts.LoginFailed);

    public static string GetStartErrorText(Exception error)
    {
        if (error is not StorageException storageError) return error.Message;
        if (storageError.Code == BackendErrorCode.ServiceUnavailable) return Localisation.Localise(Texts.StorageInUse);
        return GetProblemText(storageError.Code) ?? storageError.Message;
    }

    public static string GetProblemText(StorageNotice notice)
    {
        var text = notice.BackupAgeHours == null ? Texts.StorageAnew
            : notice.KeptDamagedFile == null ? Texts.CareerFileMissing
            : Texts.StorageRestored;
        return Localisation.Format(text, notice.BackupAgeHours ?? 0);
    }

    /// <summary>Tells the player after the login that part of his career couldn't be read.</summary>
    /// <param name="hoursLost">
    /// The age in hours of the copy that replaces it; negative if there
    /// was no copy, so that a new career begins.
    /// </param>
    public static string GetLostDataText(int hoursLost) =>
        Localisation.Format(hoursLost < 0 ? Texts.RecordsAnew : Texts.RecordsRestored, hoursLost);
}

/// <summary>A window that only tells the player why the game can't start.</summary>
public sealed class StartErrorWindow : IDisposable
{
    public readonly World World = new(new WorldOptions { ContentFolder = ContentFolder.Root });

    public StartErrorWindow(Exception startError)
    {
        Services.Current = new Services();
        Localisation.Start();
        new AtlasManager().OnStart();
        var manager = UIManager.Create();
        manager.Load();
        manager.LoadScreenSet(UIScreenSet.Type.Boot);
        manager.Run(ShowProblem(StorageProblemTexts.GetStartErrorText(startError)));
    }

    private static IEnumerator<Wait> ShowProblem(string text)
    {
        var manager = UIManager.instance;
        yield return Wait.Until(() => manager.isReady && manager.IsScreenSetLoaded(UIScreenSet.Type.Boot, false));
        manager.ChangeScreen(UIScreenType.LegalScreen);
        GenericConfirmationDialogBox.ShowMessage(Texts.CannotStart, text, Texts.Quit, World.Current.Quit);
    }

    public static void Show(Exception startError)
    {
        try
        {
            using var run = new StartErrorWindow(startError);
            using var window = GameWindow.Open(run.World, "Undercut");
            window.SetIcon(GameIconArt.DrawAllSizes());
            window.RestorePlacement(null);
            window.Run();
        }
        catch (NoDisplayException)
        {
            // No window can be opened, because there is no display. The player can read the problem in the terminal.
        }
        catch (IOException)
        {
            // So many of the game's files are missing that this window can't open, either.
            Platform.ShowError(startError.Message);
        }
    }

    public void Dispose() => World.Dispose();
}
