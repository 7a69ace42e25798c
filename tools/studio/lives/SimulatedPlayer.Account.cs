using Career;

/// <summary>
/// This part of the simulated player secures his team with recovery keys, opens other teams and
/// signs out. It also checks that no team is lost, and that no choice is replaced by an older one.
/// </summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>
    /// Offers the recovery key also at the first start of a game without a window, and to teams that skip the first
    /// series. As simulated players have such games, they could otherwise never log in after they have signed out.
    /// </summary>
    private sealed class SignInOfferedWithoutWindow : RecoveryKeySignIn
    {
        public override bool IsOfferedAtFirstStart => IsDeviceUnknownToBackend;
    }

    /// <summary>
    /// The recovery keys that the player has, and the career that each should open. The career's ID is empty for a
    /// friend's team, which is the first in the list.
    /// </summary>
    private readonly List<(string CareerId, string Key)> _shownKeys = [];

    /// <summary>
    /// The careers that were on the home screen, and those that the player has given up:
    /// he has changed to another team although a message told him that he can't return.
    /// </summary>
    private readonly HashSet<string> _shownCareers = [], _givenUpCareers = [];

    /// <summary>
    /// The last call of each server function that was carried out, by career and function: its number and arguments.
    /// </summary>
    private readonly Dictionary<(string CareerId, string Function), (int Number, string Arguments)> _lastCalls = [];

    /// <summary>The IDs of all calls that were carried out.</summary>
    private readonly HashSet<string> _executedCalls = [];

    private static string ShownCareerId => MultiplayerClient.instance.data.mPlayfabPlayerID;

    private void UseAccount(string action, int number)
    {
        switch (action)
        {
            case "secure":
                if (!PressInPreferences(page => [page.secureAccount, page.manageAccountButton])) break;
                PressInDialog<SecureAccountManagementDialogBox>(dialog => dialog.newRecoveryKeyButton.Node.Active
                    ? dialog.newRecoveryKeyButton
                    : dialog.securePlatforms[0].secureButton);
                break;
            case "open":
                AddFriendsTeam();
                if (_shownKeys.Count == 0) break;
                if (Dialogs is not [.., EnterRecoveryKeyDialogBox]
                    && PressInPreferences(page => [page.recoverAccount]))
                    PressInDialog<RecoverAccountDialogBox>(dialog => dialog.recoverFacebookButton);
                EnterRecoveryKey(_shownKeys[number % _shownKeys.Count].Key);
                break;
            case "signout":
                if (PressInPreferences(page => [page.manageAccountButton])
                    && PressInDialog<SecureAccountManagementDialogBox>(dialog =>
                        dialog.securePlatforms[0].logoutButton))
                    PressInDialog<GenericConfirmationDialogBox>(dialog => dialog.continueButton);
                break;
            case "rename":
                if (!OpenPage(UIScreenType.EditProfileScreen) || UI.currentScreen is not EditProfileScreen profile)
                    break;
                profile.cosmeticToggle[(int)EditProfileScreen.Mode.TeamName].On = true;
                World.RunFrames(10);
                profile.teamNameDialogBox.nameInputField.Text = $"Racing {number}";
                World.RunFrames(10);
                Click(profile.teamNameDialogBox.purchaseButton.Node.GetFirstBelow<Button>()?.Node);
                break;
            case "hide":
                // Changes his mind several times. On a bad connection, all these choices wait to be sent.
                for (var choice = number; choice < number + 7 && Game.IsLoaded; choice++)
                {
                    Game.instance.userDataManager.SetHideTeamInfo(choice % 2 == 0);
                    World.RunFrames(3);
                }
                break;
            default:
                throw new InvalidDataException(action);
        }
    }

    /// <summary>Founds a team on another machine, and gives this player its recovery key.</summary>
    private void AddFriendsTeam()
    {
        if (_shownKeys.Exists(shown => shown.CareerId == "") || _service.CareerServer is not { } server) return;
        string? ticket = null;
        server.HandleRequest(new LoginRequest($"friends-machine-{_playerNumber}", true, true), ref ticket);
        if (server.HandleRequest(new MakeRecoveryKeyRequest(), ref ticket).Reply is not RecoveryKeyReply reply) return;
        _shownKeys.Insert(0, ("", reply.Key));
    }

    private void EnterRecoveryKey(string key)
    {
        if (!World.RunUntil(() => Dialogs is [.., EnterRecoveryKeyDialogBox], 5 * 30)) return;
        ((EnterRecoveryKeyDialogBox)Dialogs[^1]).keyInputField.Text = key;
        PressInDialog<EnterRecoveryKeyDialogBox>(dialog => dialog.continueButton);
        if (!App.instance.isBootingUp) PressInDialog<GenericConfirmationDialogBox>(dialog => dialog.continueButton);
    }

    private bool OpenPage(UIScreenType page)
    {
        if (!CanEnterRace) return false;
        UI.ChangeScreen(page);
        return World.RunUntil(
            () => UI is { isChangingScreen: false, isScreenFadeActive: false } && UI.currentScreenName == $"{page}",
            300);
    }

    /// <summary>
    /// Opens the account's section of the preferences, and presses the first of these buttons that is there.
    /// </summary>
    private bool PressInPreferences(Func<PreferencesScreen, Button[]> findButtons)
    {
        if (!OpenPage(UIScreenType.PreferencesScreen) || UI.currentScreen is not PreferencesScreen page) return false;
        Click("/PreferencesScreen/Page/Sections/Choice#3");
        World.RunFrames(15);
        if (Array.Find(findButtons(page), button => World.CanClick(button.Node)) is not { } visibleButton) return false;
        Click(visibleButton.Node);
        return true;
    }

    /// <summary>Waits until such a dialog is in front, and presses a button in it.</summary>
    private bool PressInDialog<T>(Func<T, Button?> findButton) where T : UIDialogBox
    {
        if (!World.RunUntil(
            () => Dialogs is [.., T dialog] && findButton(dialog) is { } button && World.CanClick(button.Node),
            25 * 30))
            return false;
        // Waits half a second, because a press right after the last one would count as a double click.
        World.RunFrames(15);
        if (Dialogs is not [.., T dialogInFront]) return false;
        Click(findButton(dialogInFront)?.Node);
        return true;
    }

    // ---- Checks ----

    /// <summary>Call after each frame: notes which careers and recovery keys the player has seen.</summary>
    private void RecordShownCareerAndKey()
    {
        if (!IsReady) return;
        if (State == EGameState.Frontend && UI is { currentScreen: HomeScreen, isChangingScreen: false }
            && ShownCareerId.Length > 0)
            _shownCareers.Add(ShownCareerId);
        switch (Dialogs)
        {
            case [.., RecoveryKeyDialogBox { key.Text: var text }] when RecoveryKeys.Read(text) is { } key
                && !_shownKeys.Exists(shown => shown.Key == key):
                _shownKeys.Add((ShownCareerId, key));
                break;
            case [.., GenericConfirmationDialogBox question]
                when question.text.Text == Localisation.Localise(Texts.SignOutInfo)
                || (question.title.Text == Localisation.Localise(Texts.ReplaceCareerTitle)
                    && !App.instance.playfabAccountManager.IsAccountSecured()):
                _givenUpCareers.Add(ShownCareerId);
                break;
        }
    }

    /// <summary>
    /// Checks that calls of the same server function are carried out in the order in which the player's games have
    /// made them, and for the career that was open. Otherwise, an older choice could replace a newer one, or the
    /// choice for one team could change another.
    /// </summary>
    private void CheckCall(string? careerId, object? request, object? reply)
    {
        if (careerId == null || request is not ExecuteFunctionRequest { CallId: { } id } call
            || reply is not FunctionReply { FunctionResult: not null } functionReply
            || functionReply.GetRefusalReason() != null)
            return;
        // If a game repeats a call, the server sends the same reply again, but doesn't carry the call out.
        if (!_executedCalls.Add(id)) return;
        var (sentNumber, callingCareerId) = _serverConnection.GetSentCall(id);
        if (callingCareerId.Length > 0 && callingCareerId != careerId)
            _errors.Add($"The game of one team has changed another team with {call.Function}");
        if (sentNumber is not { } number) return;
        var key = (careerId, call.Function);
        if (_lastCalls.TryGetValue(key, out var last) && last.Number > number && last.Arguments != call.ArgumentJson)
            _errors.Add($"An older call of {call.Function} came last: {call.ArgumentJson} after {last.Arguments}");
        else
            _lastCalls[key] = (number, call.ArgumentJson);
    }

    /// <summary>
    /// Returns the player to the home screen. Then checks that the screen shows the career that his game changes.
    /// </summary>
    private string? ReturnHomeAndCheckCareer()
    {
        PlayerProfile? profile = null;
        // If the player's session has ended, because his career was opened on
        // another machine, the first request makes his game log in again.
        for (var tryCount = 0; tryCount < 3 && profile == null; tryCount++)
        {
            _pressCounts.Clear();
            if (ReturnToHomeScreen() is { } fault) return fault;
            profile = ReadProfile();
        }
        if (profile == null) return $"The game can't read the team's profile: {ScreenDescription}";
        if (_serverConnection.UndeliveredFunction is { } lostFunction) return $"A call got lost: {lostFunction}";
        if (profile.PlayerId != ShownCareerId) return "The game shows one team and changes another";
        if (profile.DisplayName != Game.instance.player.teamName)
            return $"The team has another name: {profile.DisplayName}, {Game.instance.player.teamName}";
        return GameInvariants.FindDifferenceFromBackend() is { } difference
            ? $"The game differs from the service: {difference}"
            : null;
    }

    /// <summary>Reads the team's profile, and waits until all other calls have been answered, too.</summary>
    private static PlayerProfile? ReadProfile()
    {
        PlayerProfile? profile = null;
        PlayFabUtils.SendRequest(new GetPlayerProfileRequest(), reply => profile = reply);
        World.RunUntil(() => profile != null && Services.Current.BackendCallTracker is
            { Open: 0, mRequestQueue.Count: 0, SequentialRequests.Count: 0 }, 60 * 30);
        return profile;
    }

    /// <summary>Finds something on the page that is out of date. Call on a good connection.</summary>
    public string? FindStalePage()
    {
        // If the player's session has ended, reading the profile restarts his game.
        if (State != EGameState.Frontend || Dialogs.Count > 0 || ReadProfile() == null || State != EGameState.Frontend)
            return null;
        // Doesn't redraw the home screen, because other teams change the place in the league that it shows.
        var difference = GameInvariants.FindDifferenceFromBackend()
            ?? (UI.currentScreen is HomeScreen ? null : GameInvariants.FindPageChangeAfterRefresh(World));
        return difference == null ? null : $"The page is out of date: {difference}";
    }

    /// <summary>
    /// Finds a team that the player can't open any more, although no message has told him that.
    /// </summary>
    private string? FindLostCareer()
    {
        var lostCareers = _shownCareers.Except(_givenUpCareers).Where(career => career != ShownCareerId
            && !_shownKeys.Exists(shown => FindCareerOfKey(shown.Key) == career));
        return lostCareers.FirstOrDefault() is { } lostCareer ? $"A team can't be opened any more: {lostCareer}" : null;
    }

    private string? FindCareerOfKey(string key)
    {
        string? ticket = null;
        _service.CareerServer!.HandleRequest(new LoginRequest("machine-for-keys", true, true), ref ticket);
        return (_service.CareerServer.HandleRequest(new FindCareerRequest(key), ref ticket).Reply as FoundCareerReply)
            ?.PlayerId;
    }
}
