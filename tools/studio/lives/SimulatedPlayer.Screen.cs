/// <summary>
/// This part of the simulated player checks that his screen agrees with the servers, and that he is told
/// why if he can't play.
/// </summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>
    /// In seconds: how long the screen may differ from the servers on a good connection. Most differences
    /// end within a few seconds. A game that has lost its race or room notices that only after half a minute.
    /// </summary>
    private const int MaxDifferenceSeconds = 45;

    /// <summary>
    /// In seconds: how long after an outage the game may still say for the first time that a server can't be reached.
    /// </summary>
    private const int MaxErrorDelaySeconds = 60;

    /// <summary>
    /// How the screen differs from the servers, and the frame in which that was first noticed; empty if it doesn't.
    /// </summary>
    private (string Text, int FirstFrame) _difference = ("", 0);

    /// <summary>When the player's game last had no connection to a server.</summary>
    private DateTimeOffset _lastOutageTime;
    private bool _isErrorMessageOpen;

    /// <summary>Whether each message reaches its server, at the latest after a few attempts.</summary>
    private bool CanReachServers => _service.IsRunning && _serverConnection is
    {
        CareerServerConnection: ConnectionState.Good or ConnectionState.Flickering, Network.IsUnstable: false
    };

    private void CheckScreen()
    {
        if (!CanReachServers) _lastOutageTime = _service.Now;
        // Once the player was asked whether he wants to return to his race, he may stay away from it on purpose.
        if (Dialogs.OfType<GenericConfirmationDialogBox>()
            .Any(question => question.title.Text == Localisation.Localise(Texts.RaceStillOnTitle)))
            CurrentRaceChecker?.MarkRaceAsLeft();
        CompareScreenWithServers();
        CheckErrorMessage();
        CheckSilentWait();
    }

    /// <summary>Reports a difference between screen and servers if it lasts on a good connection.</summary>
    private void CompareScreenWithServers()
    {
        // Once the player has closed an error message, the game restarts. So ignores what is behind the message.
        var difference = CanReachServers && State != null && !Dialogs.Any(dialog => dialog is PlayfabErrorDialogBox)
            ? FindWrongRace() ?? FindMissedRace() ?? FindRoomFault() ?? FindLostHostChoice() ?? ""
            : "";
        if (difference != _difference.Text)
            _difference = (difference, _frameCount);
        else if (difference.Length > 0 && _frameCount - _difference.FirstFrame > MaxDifferenceSeconds * 30)
            _errors.Add($"{difference}: {ScreenDescription}");
    }

    private string? FindWrongRace()
    {
        if (State is not (>= EGameState.MultiplayerSetupState and < EGameState.MultiplayerRaceEndState)) return null;
        var shownMatchId = Game.instance.sessionManager.GetMatchUniqueIDString();
        if (CurrentRaceChecker!.Races.Find(race => race.Match == shownMatchId) is { HasPlayerReturnedHome: true })
            return "He is back in a race that he has given up";
        var race = CurrentRaceChecker.UnfinishedRace;
        return race?.Match == shownMatchId
            ? null
            : $"He seems to be in a race, and is in {(race == null ? "none" : "another one")}";
    }

    /// <summary>
    /// Finds a race that is on while the player is in the menus, although he hasn't left
    /// the race. An offer of the shop doesn't tell him about it, and may cover the page.
    /// </summary>
    private string? FindMissedRace() => State == EGameState.Frontend
        && Dialogs.All(dialog => dialog is OpenAppBundleDialogBox)
        && !Game.instance.popupNotificationQueue.IsNotificationInQueue(
            PopupNotificationQueue.NotificationType.UnfinishedRace)
        && CurrentRaceChecker?.UnfinishedRace is
            { Match.Length: > 0, HasPlayerGivenUp: false, HasPlayerLeft: false }
        && _service.MatchServerHub?.GetPlayerLocation(_careerId).Race is { IsRaceFinished: false }
            ? "His race is on, and he isn't in it"
            : null;

    /// <summary>
    /// Like <see cref="GameInvariants.FindRoomFault"/>, but not for a player who stays away
    /// from his friends' race on purpose: then he isn't where his room expects him.
    /// </summary>
    private string? FindRoomFault() => CurrentRaceChecker?.UnfinishedRace is { HasPlayerLeft: true }
        ? null
        : GameInvariants.FindRoomFault();

    /// <summary>Reports a message that a match server didn't answer if there was no outage.</summary>
    private void CheckErrorMessage()
    {
        var message = Dialogs.OfType<ServerMaintenanceDialogBox>().FirstOrDefault(dialog =>
            dialog.errorCodeLabel is { Node.Active: true, Text: var errorCode }
            && errorCode.EndsWith("timeout", StringComparison.OrdinalIgnoreCase));
        if (message != null && !_isErrorMessageOpen
            && (_service.Now - _lastOutageTime).TotalSeconds > MaxErrorDelaySeconds)
            _errors.Add($"There was no outage, and he reads: {message.descriptionLabel.Text}");
        _isErrorMessageOpen = message != null;
    }

    /// <summary>
    /// Reports a request that is repeated again and again while the player can press nothing, and isn't told why.
    /// </summary>
    private void CheckSilentWait()
    {
        // In a friends' room, the player is only told if he has lost the room itself, and that takes half a minute.
        if (Dialogs.Any(dialog => dialog is not TalkingToPlayfabDialogBox) || PlayWithFriends.IsPlayerInLobby())
            _serverConnection.ForgetAttempts();
        else if (_serverConnection.OftenRepeatedRequest is { } request)
        {
            if (ScreenContentReader.GetClickableControls(World).Count == 0)
                _errors.Add($"He can press nothing, and isn't told why: {ScreenDescription} repeats {request}");
            _serverConnection.ForgetAttempts();
        }
    }
}
