using Engine;

namespace Tests;

/// <summary>A career that moves from one machine to another.</summary>
public sealed class AccountTests : IDisposable
{
    private readonly string _testFolder = Directory.CreateTempSubdirectory("undercut-account-").FullName;

    public void Dispose() => Directory.Delete(_testFolder, recursive: true);

    private static TDialog Dialog<TDialog>() where TDialog : UIDialogBox =>
        UIManager.instance.dialogBoxManager.GetDialog<TDialog>()!;

    [Fact]
    public void A_recovery_key_is_shown_until_the_player_has_closed_it_and_is_stored_nowhere()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        string key;
        using (var game = StartWithService("first", service))
        {
            Services.Current.PreferencesScreenModel.ShowAccountManagement();
            var accountDialog = Dialog<SecureAccountManagementDialogBox>();
            PressButton(game, accountDialog.securePlatforms[0].secureButton);
            RealTime.RunFramesUntil(Dialog<RecoveryKeyDialogBox>().IsActive);
            // When a race begins, all dialogs close. The recovery key is shown again after the race.
            UIManager.instance.dialogBoxManager.CloseAll();
            RealTime.RunFramesUntil(Dialog<RecoveryKeyDialogBox>().IsActive);
            key = Dialog<RecoveryKeyDialogBox>().key.Text;
            PressButton(game, Dialog<RecoveryKeyDialogBox>().continueButton!);
            Services.Current.PreferencesScreenModel.ShowAccountManagement();
            Assert.True(accountDialog.securePlatforms[0].logoutPanel.Active);
            accountDialog.Hide();
            RecoverCareer(game, key);
            RealTime.RunFramesUntil(() => IsMessageOpen(Texts.KeyOpensThisTeam));
        }
        Assert.DoesNotContain(Directory.GetFiles(_testFolder, "*", SearchOption.AllDirectories),
            file => !file.EndsWith(".lock") && ContainsText(file, key));
    }

    /// <summary>The second machine also has a local career, which the service doesn't know.</summary>
    [Fact]
    public void A_recovery_key_opens_its_career_on_a_second_machine_and_changes_no_other_career()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        var (player, key) = CreateSecuredCareer("first", service);
        var localPlayerId = PlayOfflineAndGetPlayerId("second");
        using (var game = StartWithService("second", service))
        {
            var ownId = MultiplayerClient.instance.data.mPlayfabPlayerID;
            Assert.NotEqual(player, ownId);
            RecoverCareer(game, UnknownKey);
            RealTime.RunFramesUntil(() => IsMessageOpen(Texts.RecoverNothingFound));
            PressButton(game, Dialog<GenericConfirmationDialogBox>().backButtons[0]);

            // The player may type the recovery key with spaces, in lower case and with similar letters.
            RecoverCareer(game, key.Replace("-", " ").Replace('V', 'U').Replace('0', 'O').ToLowerInvariant());
            var tier = Localisation.Format(Texts.Tier, 1);
            RealTime.RunFramesUntil(() =>
                Dialog<GenericConfirmationDialogBox>() is { text.Text: var text } messageDialog
                && messageDialog.IsActive() && text.Contains(tier));
            var previousGame = Game.instance;
            // When the player opens the recovered career, these changes to his own one are
            // still waiting to be sent. They must not affect the recovered career.
            for (var i = 0; i < 100; i++) previousGame.userDataManager.SetHideTeamInfo(true);
            PressButton(game, Dialog<GenericConfirmationDialogBox>().continueButton!);
            RealTime.RunFramesUntil(() =>
            {
                // The old game goes on making changes until it closes.
                if (Game.IsActive() && Game.instance == previousGame)
                    previousGame.userDataManager.SetHideTeamInfo(true);
                return StartedGame.ScreenName == "HomeScreen" && Game.IsActive() && Game.instance != previousGame
                    && MultiplayerClient.instance.data.mPlayfabPlayerID == player;
            });
            Assert.Equal((true, false), (IsTeamInfoHidden(ownId), IsTeamInfoHidden(player)));
        }
        Assert.Equal(localPlayerId, PlayOfflineAndGetPlayerId("second"));

        bool IsTeamInfoHidden(string id) =>
            server.RunAs(id, account => account.Player.Get(Career.PlayerDataKeys.HIDE_TEAM_INFO));

        string PlayOfflineAndGetPlayerId(string machine)
        {
            using var game = new StartedGame(Path.Combine(_testFolder, machine)).WaitForHomeScreen();
            return MultiplayerClient.instance.data.mPlayfabPlayerID;
        }
    }

    /// <summary>
    /// When a game uses a service for the first time, it asks whether the player already has a team there,
    /// even if he has played without a service before. If he has one, he can open it with its recovery key.
    /// </summary>
    [Fact]
    public void A_player_can_open_his_career_on_the_first_page_despite_a_restart_and_lost_connections()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        var (player, key) = CreateSecuredCareer("first", service);
        using (new StartedGame(Path.Combine(_testFolder, "third")).WaitForHomeScreen()) { }
        using var game = new StartedGame(Path.Combine(_testFolder, "third"),
            new() { BackendAddress = service.Address, HasWindow = true, StartsWithTutorial = true });
        RealTime.RunFramesUntil(() => UIManager.InstanceExists && UIManager.instance.currentScreen is LoginScreen
        {
            continuePlayerButton: { Interactable: true, Node.Active: true }
        });
        var loginScreen = (LoginScreen)UIManager.instance.currentScreen!;
        // If the game restarts while the player looks for his recovery
        // key, because the machine has slept, he can go on afterwards.
        PressButton(game, loginScreen.continuePlayerButton);
        var bootState = App.instance.stateManager.GetState<BootAppState>()!;
        var startCount = bootState.StartCount;
        App.instance.RestartGame(false, true);
        RealTime.RunFramesUntil(() =>
            bootState.StartCount > startCount && game.World.CanClick(loginScreen.continuePlayerButton.Node));
        // A press before the dialogs are loaded again does no harm.
        game.World.Click(loginScreen.continuePlayerButton);
        RealTime.RunFramesUntil(() => loginScreen.continuePlayerButton.Interactable);

        EnterKey(UnknownKey);
        CloseMessage(Texts.RecoverNothingFound);
        // If the connection is lost while the service looks up a
        // recovery key, the player can enter the same key again.
        EnterKey(key, () => FaultyBackend.Break());
        CloseMessage(Texts.LoginFailed);
        // If the link between this machine and the career doesn't arrive, the game sends it again.
        EnterKey(key, LoseFirstLink);
        RealTime.RunFramesUntil(() => StartedGame.ScreenName == "HomeScreen"
            && MultiplayerClient.instance.data.mPlayfabPlayerID == player);
        Assert.False(Dialog<TalkingToPlayfabDialogBox>().IsActive());

        void EnterKey(string typedKey, Action? beforeConfirming = null)
        {
            PressButton(game, loginScreen.continuePlayerButton);
            Dialog<EnterRecoveryKeyDialogBox>().keyInputField.Text = typedKey;
            beforeConfirming?.Invoke();
            PressButton(game, Dialog<EnterRecoveryKeyDialogBox>().continueButton!);
        }

        void CloseMessage(string expectedText)
        {
            RealTime.RunFramesUntil(Dialog<GenericConfirmationDialogBox>().IsActive);
            Assert.Equal(Localisation.Localise(expectedText), Dialog<GenericConfirmationDialogBox>().text.Text);
            FaultyBackend.Repair();
            PressButton(game, Dialog<GenericConfirmationDialogBox>().continueButton!);
        }

        static void LoseFirstLink()
        {
            var linkCount = 0;
            FaultyBackend.Current.RequestSent += request =>
            {
                if (request is not Career.LinkIdentityRequest) return;
                if (linkCount++ == 0)
                    FaultyBackend.Break();
                else
                    FaultyBackend.Repair();
            };
        }
    }

    [Fact]
    public void All_machines_still_open_the_same_career_after_the_service_has_moved()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        string player;
        using (var service = new Backend.BackendService(server, 0))
        {
            (player, var key) = CreateSecuredCareer("first", service);
            using var game = StartWithService("second", service);
            RecoverCareer(game, key);
            RealTime.RunFramesUntil(Dialog<GenericConfirmationDialogBox>().IsActive);
            PressButton(game, Dialog<GenericConfirmationDialogBox>().continueButton!);
            RealTime.RunFramesUntil(() => StartedGame.ScreenName == "HomeScreen"
                && MultiplayerClient.instance.data.mPlayfabPlayerID == player);
        }
        using var serviceAtNewAddress = new Backend.BackendService(server, 0);
        foreach (var machine in (string[])["second", "first"])
            using (StartWithService(machine, serviceAtNewAddress))
                Assert.Equal($"{machine}: {player}", $"{machine}: {MultiplayerClient.instance.data.mPlayfabPlayerID}");
    }

    [Fact]
    public void Problems_of_a_service_are_not_blamed_on_the_player()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        using var game = StartWithService("first", service);
        // If the service's disk is full, the message differs from the one
        // about the player's own disk, because he can't do anything about it.
        Assert.Equal(Localisation.Localise(Texts.ServiceCantSave),
            StorageProblemTexts.GetProblemText(Career.BackendErrorCode.StorageFull));
        // If the service refuses a login, the player isn't told to check his connection.
        Assert.Equal("Error 12", StorageProblemTexts.GetLoginProblemText(new()
            { Code = Career.BackendErrorCode.InvalidRequest, Message = "Error 12" }));
        // A login that is refused during a flood of requests has nothing to do with new players.
        Assert.Null(StorageProblemTexts.GetLoginProblemText(new()
            { Code = Career.BackendErrorCode.APIClientRequestRateLimitExceeded, Message = "Too many." }));
    }

    private const string UnknownKey = "00000-00000-00000-00000";

    private static bool IsMessageOpen(string textKey) =>
        Dialog<GenericConfirmationDialogBox>() is { text.Text: var text } && text == Localisation.Localise(textKey);

    private StartedGame StartWithService(string machine, Backend.BackendService service)
    {
        var game = new StartedGame(Path.Combine(_testFolder, machine), new() { BackendAddress = service.Address });
        RealTime.RunFramesUntil(() => StartedGame.ScreenName == "HomeScreen" && !UIManager.instance.isScreenFadeActive);
        return game;
    }

    /// <returns>The player's ID, and the recovery key of his career.</returns>
    private (string Player, string Key) CreateSecuredCareer(string machine, Backend.BackendService service)
    {
        using var game = StartWithService(machine, service);
        string? key = null;
        var isConfirmed = false;
        PlayFabUtils.SendRequest(new Career.MakeRecoveryKeyRequest(), reply =>
        {
            key = reply.Key;
            PlayFabUtils.SendRequest(new Career.ConfirmRecoveryKeyRequest(key), _ => isConfirmed = true);
        });
        RealTime.RunFramesUntil(() => isConfirmed);
        return (MultiplayerClient.instance.data.mPlayfabPlayerID, key!);
    }

    [Fact]
    public void A_failed_export_of_the_players_data_is_reported()
    {
        using var game = new StartedGame(_testFolder).WaitForHomeScreen();
        var file = Directory.CreateDirectory(Path.Combine(_testFolder, "export.json")).FullName;
        var isExported = false;
        App.instance.playfabAccountManager.RequestExportData("somebody@example.com", file, () => isExported = true);
        RealTime.RunFramesUntil(() => Dialog<GenericConfirmationDialogBox>() is { text.Text: var text } messageDialog
            && messageDialog.IsActive() && text == Localisation.Localise(Texts.StorageFull));
        Assert.False(isExported);
        App.instance.playfabAccountManager.RequestExportData("somebody@example.com", Path.Combine(file, "mine.json"),
            () => isExported = true);
        RealTime.RunFramesUntil(() => isExported);
    }

    /// <summary>
    /// If the game gave up, it would offer to make the player visible, as if he were hidden already.
    /// </summary>
    [Fact]
    public void A_player_who_hides_from_others_is_hidden_even_if_the_first_request_is_lost()
    {
        using var game = new StartedGame(_testFolder).WaitForHomeScreen();
        Game.instance.userDataManager.isProfileShownToOthers = true;
        FaultyBackend.Break();
        Services.Current.PreferencesScreenModel.ToggleFacebookLogin();
        game.World.RunFrames(10);
        FaultyBackend.Repair();
        game.World.RunFrames(90);
        Assert.False(Game.instance.userDataManager.isProfileShownToOthers);
        Assert.False(Dialog<FacebookDialogBox>().IsActive());
    }

    /// <param name="isConnectionLost">
    /// Whether the game only reaches the service again after the machine has slept and the game has restarted.
    /// </param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_setting_that_was_changed_just_before_signing_out_is_saved(bool isConnectionLost)
    {
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        using var game =
            new StartedGame(Path.Combine(_testFolder, "first"), new() { BackendAddress = service.Address });
        RealTime.RunFramesUntil(() => StartedGame.ScreenName == "HomeScreen");
        var player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var hasRecoveryKey = false;
        PlayFabUtils.SendRequest(new Career.MakeRecoveryKeyRequest(), _ => hasRecoveryKey = true);
        RealTime.RunFramesUntil(() => hasRecoveryKey);
        if (isConnectionLost) FaultyBackend.Break();
        for (var i = 1; i <= 10; i++) Game.instance.userDataManager.SetHideTeamInfo(i % 2 == 0);
        App.instance.playfabAccountManager.LogOutFacebookAccount();
        if (isConnectionLost)
        {
            game.LetMachineSleepForMinutes(6);
            FaultyBackend.Repair();
        }
        RealTime.RunFramesUntil(() => MultiplayerClient.instance.data.mPlayfabPlayerID != player);
        Assert.True(server.RunAs(player, account => account.Player.Get(Career.PlayerDataKeys.HIDE_TEAM_INFO)));
    }

    private static void RecoverCareer(StartedGame game, string key)
    {
        Services.Current.PreferencesScreenModel.OpenAccountRecovery();
        PressButton(game, Dialog<RecoverAccountDialogBox>().recoverFacebookButton);
        Dialog<EnterRecoveryKeyDialogBox>().keyInputField.Text = key;
        PressButton(game, Dialog<EnterRecoveryKeyDialogBox>().continueButton!);
    }

    private static bool ContainsText(string file, string text)
    {
        using var stream = new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        using var reader = new StreamReader(stream, System.Text.Encoding.Latin1);
        return reader.ReadToEnd().Contains(text);
    }

    private static void PressButton(StartedGame game, Button button)
    {
        game.World.RunFrames(10);
        game.World.Click(button);
        game.World.RunFrames(10);
    }
}
