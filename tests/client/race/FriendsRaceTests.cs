/*
 * Plays lobbies with friends through the game's screens against an embedded match server, then
 * compares what the game shows with what the server holds. Tests with two players pass one lambda
 * to TwoGameInstances, which runs it in both games; the game that has an EmbeddedMatchServer acts
 * as host, and captured locals carry the lobby code and the progress from one game to the other.
 * The remaining tests run one game in a RaceTestFixture and ask the server's MessageRouter where
 * the player is. A lost connection is imitated by sending to an unused address, by stopping the
 * client, or by a FaultyNetwork that reads its loss from a local. EnterLobby or OpenLobby has to
 * come first, because the later steps need an open lobby.
 */
using System.Collections.Concurrent;

namespace Tests;

/// <summary>Two friends in a lobby. Each of them plays in a complete game.</summary>
public class FriendsRaceTests
{
    /// <summary>
    /// The cast throws if a screen of another type is open, so callers wait for the screen before
    /// they ask for it.
    /// </summary>
    private static T Page<T>() where T : UIScreen => (T)UIManager.instance.currentScreen!;
    private static PlayWithFriends_LobbyManager Lobby => PlayWithFriends.instance.lobbyManager;

    /// <summary>
    /// IsActive is asked first, so the state manager isn't touched while no game is active.
    /// </summary>
    private static bool IsInState(EGameState state) =>
        global::Game.IsActive() && global::Game.instance.stateManager.IsInState(state);

    /// <summary>
    /// Clicks a control. First closes dialogs that cover it, such as
    /// the daily reward, or the message that a friend has joined.
    /// </summary>
    private static void Press(TwoGameInstances.Player game, Engine.Component control) => game.RunUntil(() =>
    {
        // A click that succeeds ends the wait. Otherwise the dialogs are closed and the click is
        // tried again on a later pass. A button inside a dialog shouldn't be pressed this way: if
        // it can't be clicked yet, its own dialog is closed.
        if (game.World.Click(control)) return true;
        if (UIManager.instance.dialogBoxManager.openDialogs.Count > 0)
            UIManager.instance.dialogBoxManager.HideAll(true);
        return false;
    });

    /// <summary>
    /// Both games pass the same variable as the code. It is empty until the host has opened the
    /// lobby and written the code at the end of this method, which releases the waiting friend. A
    /// friend who comes back later finds it filled and joins at once.
    /// </summary>
    private static void EnterLobby(TwoGameInstances.Player game, bool isHost, ref string code)
    {
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        game.WaitForScreen(nameof(CreateLobbyScreen));
        var lobbyScreen = Page<CreateLobbyScreen>();
        // The friend runs frames in a plain loop instead of RunUntil, because a lambda can't
        // capture a ref parameter.
        if (!isHost)
        {
            while (Volatile.Read(ref code).Length == 0) game.RunFrame();
            lobbyScreen.lobbyCodeInput.Text = code;
        }
        // Frames pass fast, but the network needs real time. So the game may
        // give up before the server replies, and the button is pressed again.
        while (UIManager.instance is { isChangingScreen: false, currentScreen: CreateLobbyScreen })
        {
            Press(game, isHost ? lobbyScreen.createLobbyButton : lobbyScreen.joinLobbyButton);
            // Waits for either outcome of the attempt. If the create button can be used again, the
            // attempt is over and the outer loop presses once more; if the screen changes, the
            // outer loop ends. The create button is watched for the friend too, although he
            // presses the other one.
            game.RunUntil(() =>
                lobbyScreen.createLobbyButton.Interactable || UIManager.instance.isChangingScreen
                || UIManager.instance.currentScreen != lobbyScreen);
        }
        game.WaitForScreen(nameof(LobbyScreen));
        code = Page<LobbyScreen>().lobbyCode.Text;
    }

    /// <summary>
    /// The friend leaves while his packets miss the server. If the race hasn't begun, the host must
    /// end up alone in a lobby that is no longer queueing. If it has begun, the friend keeps his
    /// place and is led into the race when he tries to open another lobby. The waits are the check;
    /// there is no assertion.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_leaves_a_lobby_while_offline_is_removed_from_it_unless_its_race_has_begun(
        bool hasRaceBegun)
    {
        var code = "";
        var server = System.Net.IPAddress.None;
        // Keeps the two games in step: 1 means that the host has started the race and the friend
        // may reconnect, 2 means that the friend has arrived in the race and the host may stop.
        var stage = 0;
        using var games = new TwoGameInstances();
        games.Play(() => Services.Current.ConfigureMatchServer = options =>
        {
            // The friend's game has no embedded server to ask for the address, so it is kept here
            // for his reconnection.
            server = options.Address;
            return options with { LapCount = 8 };
        }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            EnterLobby(game, isHost, ref code);
            game.RunUntil(() => Lobby.groupManager.GetPlayersCount() == 2);
            if (isHost)
            {
                game.RunUntil(() => Page<LobbyScreen>().raceButton.Interactable);
                Press(game, Page<LobbyScreen>().raceButton);
                // With a begun race, the friend is held offline until the host is really racing.
                // Otherwise he is released right after the button press, so that his departure can
                // still reach the server before the race.
                if (hasRaceBegun) game.RunUntil(() => IsInState(EGameState.MultiplayerRaceState));
                stage = 1;
                // The host's game has to keep running until the friend is done. Without a race,
                // this is also the check: the count falls from 2 to 1 and the state returns from
                // Queue to Lobby.
                game.RunUntil(() =>
                    hasRaceBegun
                        ? stage == 2
                        : Lobby.groupManager.GetPlayersCount() == 1
                        && Lobby.dataManager.mState == VLTShared.GroupState.Lobby);
                return;
            }
            Press(game, Page<LobbyScreen>().readyToggle);
            // The friend waits until the host's start has reached him, so that he leaves a
            // queueing lobby and not an idle one.
            game.RunUntil(() => Lobby.dataManager.mState == VLTShared.GroupState.Queue);
            // This loopback address isn't the server's, so packets sent from now on miss it. The
            // friend's game goes home, but the server doesn't hear that he has left until the
            // target is set back.
            MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
            Lobby.LeaveGroup();
            game.WaitForScreen(nameof(HomeScreen));
            game.RunUntil(() => stage == 1);
            MultiplayerClient.instance.network.SetTarget(server);
            if (!hasRaceBegun) return;

            // The friend asks for a new lobby, but after he confirms the dialog he must find
            // himself in the race that he had left.
            UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
            game.WaitForScreen(nameof(CreateLobbyScreen));
            Press(game, Page<CreateLobbyScreen>().createLobbyButton);
            Confirm<GenericConfirmationDialogBox>(game);
            game.RunUntil(() => IsInState(EGameState.MultiplayerRaceState));
            stage = 2;
        });
    }

    /// <summary>
    /// Plays three races in the same lobby: the first with computer teams, the second left early by
    /// both players, the third between the two teams alone. The second one shows that an abandoned
    /// race doesn't block the next.
    /// </summary>
    [Fact]
    public void Two_games_meet_in_a_lobby_and_race_each_other_several_times()
    {
        var code = "";
        var expectedLobbyTexts = Array.Empty<string>();
        // Both games add to this collection, so it has to allow simultaneous access.
        var raceSummaries = new ConcurrentBag<string>();
        using var games = new TwoGameInstances();
        games.Play(() => Services.Current.ConfigureMatchServer = options => options with { LapCount = 3 }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            EnterLobby(game, isHost, ref code);

            for (var race = 0; race < 3; race++)
            {
                // The players return from a race at different times. A place that is merely
                // reserved still counts as a player, so the count of 2 alone wouldn't show that
                // the friend is back.
                game.RunUntil(() =>
                    Lobby.groupManager.GetPlayersCount() == 2 && !Lobby.groupManager.AreAnyPlayersReserved());
                if (race == 0) ChooseRaceAndChat(game, isHost, ref expectedLobbyTexts);
                if (isHost)
                {
                    // Computer teams only take part in the first race. The host then switches them off.
                    if (race == 1) Press(game, Page<LobbyScreen>().fillWithBotsToggle);
                    game.RunUntil(() => Page<LobbyScreen>().raceButton.Interactable);
                    Press(game, Page<LobbyScreen>().raceButton);
                }
                else
                    Press(game, Page<LobbyScreen>().readyToggle);
                if (race == 1)
                {
                    // Both players leave the race without telling the match
                    // server. Even so, they can enter another race at once.
                    game.RunUntil(() =>
                        IsInState(EGameState.MultiplayerRaceState) && RaceTestFixture.Session.CanPlayerForfeitRace());
                    if (isHost)
                    {
                        // The host's connection has failed: nothing arrives any more, and no order is confirmed.
                        MultiplayerClient.instance.network.mProcessPackets = false;
                        // The host's game runs another 300 frames without processing packets
                        // before he leaves, so leaving has to work without any answer from the
                        // server.
                        for (var frame = 0; frame < 10 * 30; frame++) game.RunFrame();
                        ((MultiplayerRaceState)global::Game.instance.stateManager.currentState!).LeaveRace();
                    }
                    else
                    {
                        // The friend leaves by another way than the host: the connection dialog is
                        // opened directly, and its button ends the race for him.
                        var connectionDialog =
                            UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
                        connectionDialog.Show();
                        connectionDialog.leaveRaceButton.Click();
                    }
                    game.WaitForScreen(nameof(LobbyScreen));
                    // The back button doesn't lead into the race that was left.
                    Assert.Equal(0, UIManager.instance.backStackLength);
                    // A race that was left has no result page, so the checks below are skipped and
                    // the next race starts from the lobby.
                    continue;
                }
                game.RunUntil(() => IsInState(EGameState.MultiplayerPostRaceState));
                // The positions must run from 1 without gaps or duplicates: up to 20 with computer
                // teams, and up to 4 in the third race, where two teams have two cars each.
                Assert.Equal(Enumerable.Range(1, race == 0 ? 20 : 4),
                    RaceTestFixture.View.Standings.Select(car => car.Position));
                AssertTeamsLookDifferent();
                // Puts the match, the finishing order and the clouds at 20 points of the race (0,
                // 0.05, up to 0.95) into one text. Games that agree produce equal texts, so
                // duplicates can be counted at the end.
                raceSummaries.Add(
                    $"{MultiplayerGame.instance.circuitDetails!.matchUuid}: {string.Join(' ', RaceTestFixture.Session.standings.Select(car => car.id))}"
                    + $" under {string.Concat(Enumerable.Range(0, 20).Select(part => (int)RaceTestFixture.View.GetCloudAtRaceProgress(part / 20f)))}");
                // ContinueAfterRace presses at most once per pass, so it is repeated until the
                // lobby is open and no screen change is under way.
                game.RunUntil(() =>
                {
                    ContinueAfterRace();
                    return UIManager.instance is { isChangingScreen: false, currentScreen: LobbyScreen };
                });
            }
            Assert.DoesNotContain(game.LoggedWarnings, warning => !warning.StartsWith("The game froze"));
        });
        // Each of the two games has recorded the result and the weather of two races. Both games must agree on them.
        Assert.Equal((4, 2), (raceSummaries.Count, raceSummaries.Distinct().Count()));
    }

    /// <summary>
    /// The host stays on the result page while his friend returns to the lobby. As long as the
    /// host's game is connected, his place must stay reserved; once it falls silent, the friend
    /// must become host.
    /// </summary>
    [Fact]
    public void A_host_who_reads_the_result_keeps_his_lobby_until_his_game_falls_silent()
    {
        var code = "";
        // The friend sets 1 when the host should fall silent, and 2 when he has finished watching
        // and the host may stop.
        var stage = 0;
        using var games = new TwoGameInstances();
        games.Play(() => Services.Current.ConfigureMatchServer = options => options with { LapCount = 3 }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            EnterLobby(game, isHost, ref code);
            game.RunUntil(() => Lobby.groupManager.GetPlayersCount() == 2);
            if (isHost) game.RunUntil(() => Page<LobbyScreen>().raceButton.Interactable);
            Press(game, isHost ? Page<LobbyScreen>().raceButton : Page<LobbyScreen>().readyToggle);
            game.RunUntil(() => IsInState(EGameState.MultiplayerPostRaceState));
            if (isHost)
            {
                game.RunUntil(() => Volatile.Read(ref stage) == 1);
                // The host's game goes on running, but its packets no longer reach the server. It
                // isn't closed, so the server gets no farewell from it.
                MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
                game.RunUntil(() => Volatile.Read(ref stage) == 2);
                return;
            }
            game.RunUntil(() =>
            {
                ContinueAfterRace();
                return UIManager.instance is { isChangingScreen: false, currentScreen: LobbyScreen };
            });
            // Gives the server 200 seconds to take the lead away from the connected host, which it
            // must not do.
            WaitForLead(200);
            // This is read before the stage is set to 1, because afterwards the host goes silent
            // and his place may be lost.
            var wasPlaceKept = !Lobby.groupManager.IsPlayerHost() && Lobby.groupManager.AreAnyPlayersReserved();
            Volatile.Write(ref stage, 1);
            WaitForLead(30);
            Volatile.Write(ref stage, 2);
            // The assertion comes after the last stage is set. If it failed earlier, the host
            // would go on waiting for a signal that never comes.
            Assert.Equal((true, true), (wasPlaceKept, Lobby.groupManager.IsPlayerHost()));

            // Returns as soon as this player is host, or else when the time is up. The first call
            // is expected to use its full time, the second to end early.
            void WaitForLead(double maxSeconds)
            {
                var end = Engine.Clock.RealTime + maxSeconds;
                game.RunUntil(() => Lobby.groupManager.IsPlayerHost() || Engine.Clock.RealTime >= end);
            }
        });
    }

    [Fact]
    public void A_player_whom_the_host_removes_from_a_lobby_is_told_so_and_can_come_back()
    {
        var code = "";
        using var games = new TwoGameInstances();
        games.Play(() => Services.Current.ConfigureMatchServer = options => options, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            EnterLobby(game, isHost, ref code);
            if (isHost)
            {
                game.RunUntil(() => Lobby.groupManager.GetPlayersCount() == 2);
                // The friend who joined is the second member, at index 1.
                Press(game, Page<LobbyScreen>().membersPanel.members[1].kickButton);
                Confirm<KickPlayerDialogBox>(game);
                // No frame runs between the confirmation and this check, so the host's own list
                // must shrink at once, without waiting for the server.
                Assert.Equal(1, Lobby.groupManager.GetPlayersCount());
            }
            else
            {
                // The friend presses nothing here. The message has to appear by itself and, once
                // confirmed, lead him home.
                Confirm<GenericConfirmationDialogBox>(game);
                game.WaitForScreen(nameof(HomeScreen));
                // The variable still holds the code of the same lobby, so he joins again without
                // waiting for the host.
                EnterLobby(game, false, ref code);
            }
            game.RunUntil(() => Lobby.groupManager.GetPlayersCount() == 2);
        });
    }

    /// <summary>
    /// Waits for a dialog of this type and calls its continue handler directly, so a dialog on top
    /// doesn't matter. Single throws if two of the same type are open, which also catches a message
    /// that is shown twice.
    /// </summary>
    private static void Confirm<T>(TwoGameInstances.Player game) where T : UIDialogBox
    {
        game.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs.OfType<T>().Any());
        UIManager.instance.dialogBoxManager.openDialogs.OfType<T>().Single().OnContinueButton();
    }

    /// <summary>
    /// Opens a lobby in a game of its own. The game may still be changing screens after its start,
    /// so it waits until a change is allowed. The result of the last call isn't used; the call
    /// makes sure that the lobby is open before the test goes on.
    /// </summary>
    private static void OpenLobby(RaceTestFixture run)
    {
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
    }

    /// <summary>
    /// A player can leave a lobby while his address changes, as it does with many routers after each reconnection.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_leaves_a_lobby_while_his_address_changes_is_removed_from_it(bool isDisconnected)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        var network = MultiplayerClient.instance.network;
        var server = Services.Current.EmbeddedMatchServer!;
        // In the first case the game leaves while its packets miss the server. In the second the
        // target stays right, but the client is stopped just before the game leaves.
        if (isDisconnected)
            network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        else
            network.ForceStopClient(false);
        Lobby.LeaveGroup();
        run.CurrentScreen<HomeScreen>();
        if (isDisconnected)
        {
            // The backend no longer has a lobby for the player, so the
            // next start of his game wouldn't lead him back there.
            run.RunUntil(
                () => ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
                    MultiplayerClient.instance.data.mPlayfabPlayerID,
                    account => Backend.MatchBackend.GetRoomCode(account.Player)) == "", 60);
            // The client is stopped before the right target is set, so the late departure doesn't
            // go out over the old connection.
            network.ForceStopClient(false);
            network.SetTarget(server.Address);
        }
        // The server is asked, not the game: the home screen appears even if the server never
        // hears of the departure.
        run.RunUntil(
            () => server.MessageRouter.GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID).Room == null,
            20 * 30);
    }

    /// <summary>
    /// A player whose connection is lost follows a link to his own lobby. His game can't reach the lobby and takes him
    /// home. When the connection is back, often with a new address, the server must hear that he has left.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_gives_up_returning_to_his_lobby_is_removed_from_it(bool hasNewAddress)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        FaultyNetwork? network = null;
        // The callback reads isDisconnected whenever it runs, so changing the local later switches
        // the connection: a loss share of 1 drops all packets, 0 drops none.
        run.UseFaultyNetwork(2, faultyNetwork =>
        {
            network = faultyNetwork;
            network.DelaySeconds = 0;
            network.LossShare = isDisconnected ? 1 : 0;
        });
        OpenLobby(run);
        isDisconnected = true;
        // The link carries the code of the lobby that the player is already in.
        DeeplinkListener.JoinGroup(PlayWithFriends.instance.dataManager.GetUniqueCode(),
            PlayFabUtils.GetClientFullVersion());
        // Both screens are awaited in this order, which shows that the game tried to reach the
        // lobby before it gave up.
        run.CurrentScreen<RaceWithFriendsLoadingScreen>();
        run.CurrentScreen<HomeScreen>();
        isDisconnected = false;
        if (hasNewAddress) network!.ChangePlayerPorts();
        run.RunUntil(
            () => Services.Current.EmbeddedMatchServer!.MessageRouter
                .GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID).Room == null,
            5 * 30);
    }

    /// <summary>
    /// The attempt to open another lobby fails while offline. It must not make the game forget that
    /// the server still has to be told about the first one.
    /// </summary>
    [Fact]
    public void A_player_who_leaves_a_lobby_offline_is_removed_from_it_even_if_he_tries_to_open_another_one()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        run.UseFaultyNetwork(2, network =>
        {
            network.DelaySeconds = 0;
            network.LossShare = isDisconnected ? 1 : 0;
        });
        OpenLobby(run);
        isDisconnected = true;
        Lobby.LeaveGroup();
        run.CurrentScreen<HomeScreen>();
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        // The first wait is needed because the second condition already holds before the attempt
        // begins. Together they make sure that the attempt has started and failed before the
        // connection returns.
        run.RunUntil(() => PlayWithFriends.instance.loginManager.IsCreatingGroup());
        run.RunUntil(() => !PlayWithFriends.instance.loginManager.IsCreatingGroup());
        isDisconnected = false;
        run.RunUntil(
            () => Services.Current.EmbeddedMatchServer!.MessageRouter
                .GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID).Room == null,
            5 * 30);
    }

    /// <summary>
    /// The computer drives on for a player who has lost his
    /// connection. He is back in the lobby before he knows the result.
    /// </summary>
    [Theory]
    [InlineData(VLTShared.GameModes.PlayWithFriends)]
    [InlineData(VLTShared.GameModes.Exhibition)]
    public void A_player_in_a_lobby_is_told_the_result_of_a_race_that_ended_without_him(VLTShared.GameModes mode)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Backend.RaceOutcomes.Store(account,
                new() { Mode = mode, Series = account.CareerProgress.Series }, new() { D1Pos = 3, D2Pos = 12 }));
        // No race is driven. The result was stored in the backend directly, and setting the
        // lobby's state to Race makes the game look for it.
        Lobby.dataManager.SetNewState(VLTShared.GroupState.Race);
        var messageDialog = run.WaitForMessage();
        // The text comes from the second driver's stored position, D2Pos = 12.
        Assert.Contains("12th", messageDialog.text.Text);
        messageDialog.OnContinueButton();
        // Confirming the message must use up the stored rewards, while the player stays in the
        // lobby.
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() == null);
        run.CurrentScreen<LobbyScreen>();
    }

    [Fact]
    public void A_result_that_is_covered_by_the_message_that_the_lobby_is_closed_is_shown_on_the_home_screen()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Backend.RaceOutcomes.Store(account,
                new() { Mode = VLTShared.GameModes.Exhibition, Series = account.CareerProgress.Series },
                new() { D1Pos = 3, D2Pos = 12 }));
        Lobby.dataManager.SetNewState(VLTShared.GroupState.Race);
        Assert.Contains("12th", run.WaitForMessage().text.Text);
        // The packet is handed to the game as if the server had sent it, while the message with
        // the result is still open.
        PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket().Setup(0,
            VLTShared.NetworkPacketMessage.MessageType.GROUP_response_Kicked, [0]));
        // The message on top is now the one about the closed lobby. Confirming it leads home,
        // where the result has to be shown again.
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<HomeScreen>();
        Assert.Equal(Localisation.Localise(Texts.RaceResultsInfo), run.WaitForMessage().text.Text);
    }

    [Fact]
    public void A_team_that_loads_slowly_does_not_cover_the_message_that_the_player_was_removed_from_the_lobby()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        // The click starts to load the team. The removal follows without a frame in between, so
        // the team arrives after the message.
        run.CurrentScreen<LobbyScreen>().membersPanel.members[0].infoButton.Click();
        PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket().Setup(0,
            VLTShared.NetworkPacketMessage.MessageType.GROUP_response_Kicked, [0]));
        // Waits until no backend call is open or queued. Before that, the team might not have had
        // its chance to cover the message.
        run.RunUntil(() => Services.Current.BackendCallTracker is { Open: 0, mRequestQueue.Count: 0 });
        // The last dialog in the list is the one on top.
        Assert.IsType<GenericConfirmationDialogBox>(UIManager.instance.dialogBoxManager.openDialogs[^1]);
    }

    [Fact]
    public void A_player_who_was_ready_when_the_service_restarted_can_leave_the_closed_lobby()
    {
        // The last letters of a lobby's code identify its match server. This seed gives the old and
        // the new match server different letters, so that the old lobby's code doesn't fit the new server.
        using var run = new RaceTestFixture(seed: 6, hasExperiencedTeam: true);
        OpenLobby(run);
        var oldServer = Services.Current.EmbeddedMatchServer!;
        // The old server must release its address before the new one can use it. The new one
        // shares the backend's matches and the clock, but knows nothing of the old lobby.
        oldServer.Dispose();
        Services.Current.EmbeddedMatchServer = null;
        using var next = new MatchServer.MatchServer(new(oldServer.Address,
                ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Matches, Services.Current.Clock)
            { HasManualClock = true });
        Lobby.actionManager.readyAction.Start(true);
        TalkingToPlayfabDialogBox.ShowWhile(() => Lobby.actionManager.readyAction.IsRunning);
        run.RunUntil(() =>
        {
            // The new server has a manual clock and isn't known to the game's services, so the
            // test has to advance it on each pass.
            next.Step(Engine.Clock.RealDelta);
            // The pattern matches a list with exactly one dialog. The waiting dialog must
            // therefore be gone, and the one for reconnecting must stand alone.
            return UIManager.instance.dialogBoxManager.openDialogs is [FriendsLobbyReconnectDialogBox];
        }, 20 * 30);
    }

    /// <summary>
    /// The host chooses another race while the server can't be reached. When the connection is
    /// back, the server may still send the old race, which must not replace the host's choice.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_race_that_the_host_has_chosen_is_kept_even_if_the_server_hears_of_it_late(bool isHostLoggedOut)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        var network = MultiplayerClient.instance.network;
        // The circuit must differ from the present one, or the test would pass even if the old
        // race were kept: 7 becomes 8, and any other becomes 7.
        var chosenRace =
            new VLTShared.PWFRaceDetails().Setup(false, Lobby.GetRaceDetails().circuitName == 7 ? 8 : 7, 0, 1, 1);

        network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        Lobby.SetRaceDetails(chosenRace);
        // Runs one frame so that the choice can be sent while the server is out of reach.
        run.RunFrame();
        if (isHostLoggedOut)
            PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket()
                .Setup(0, VLTShared.NetworkPacketMessage.MessageType.HUB_response_RequestAuth, [0]));
        network.SetTarget(Services.Current.EmbeddedMatchServer!.Address);
        Lobby.Start();
        // The server's state is read when the action has ended, because until then the choice may
        // still be on its way.
        run.RunUntil(() => !Lobby.actionManager.raceDetailsAction.IsRunning);
        var serverRace =
            Services.Current.EmbeddedMatchServer!.MessageRouter
                .GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID).Room!.Value.State.raceDetails;
        Assert.Equal((chosenRace.circuitName, chosenRace.raceLength), (serverRace.circuitName, serverRace.raceLength));
    }

    /// <summary>
    /// The host chooses another race and starts it at once, but the first message with his choice is lost.
    /// </summary>
    [Fact]
    public void The_host_starts_the_race_that_he_has_chosen_even_if_the_server_hears_of_it_late()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var playerId = MultiplayerClient.instance.data.mPlayfabPlayerID;
        // Members may race without friends.
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(playerId,
            account => Backend.VipMemberships.GiveVipMembership(account, "viptoken_infinite", "ZC", null));
        OpenLobby(run);
        // The action may still be running from the opening of the lobby. Waiting for its end makes
        // sure that the later one belongs to the new choice.
        run.RunUntil(() => !Lobby.actionManager.raceDetailsAction.IsRunning);
        var chosenCircuit = Lobby.GetRaceDetails().circuitName == 7 ? 8 : 7;
        var server = Services.Current.EmbeddedMatchServer!;
        var network = MultiplayerClient.instance.network;

        network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        Lobby.SetRaceDetails(new VLTShared.PWFRaceDetails().Setup(false, chosenCircuit, 0, 1, 1));
        run.RunFrame();
        // The connection returns after the lost message and before the start, so the server can
        // receive the start while it still knows the old race.
        network.SetTarget(server.Address);
        Lobby.StartRace();
        run.RunUntil(() => server.MessageRouter.GetPlayerLocation(playerId).Race != null, 30 * 30);
        // Looks at the settings of the race itself, because the lobby could be corrected after the
        // race has been set up with the old circuit.
        Assert.Equal(chosenCircuit,
            server.MessageRouter.GetPlayerLocation(playerId).Race!.RaceSettingsAndTeams.Criteria.Lobby!.Details
                .circuitName);
    }

    /// <summary>
    /// After a few seconds, the game stops waiting for the start of the race. It must then say that
    /// it is looking for the lobby, instead of showing a page on which the host presses in vain.
    /// </summary>
    [Fact]
    public void A_host_who_starts_a_race_offline_is_told_that_the_lobby_is_out_of_reach()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // Members may race without friends.
        global::Game.instance.inventoryManager.AddInventoryItems([
            new() { ItemId = VIPManager.VIP_Gold_Infinite_ID, ItemClass = "ZC" }
        ]);
        var isDisconnected = false;
        run.UseFaultyNetwork(2, network =>
        {
            network.DelaySeconds = 0;
            network.LossShare = isDisconnected ? 1 : 0;
        });
        OpenLobby(run);
        // Changes from the opening of the lobby must be confirmed first, so that the start of the
        // race is what fails.
        run.RunUntil(() => !Lobby.actionManager.hasUnconfirmedHostChange);
        var dialogs = UIManager.instance.dialogBoxManager;
        // The race button is clicked directly below, without Press, so dialogs that could cover it
        // are closed here.
        dialogs.HideAll(true);
        isDisconnected = true;
        Page<LobbyScreen>().raceButton.Click();
        // The first wait shows that the game has begun to wait for the server, the second that it
        // has given up. The second alone could hold too early.
        run.RunUntil(() => Lobby.actionManager.startRaceAction.IsAwaitingReply);
        run.RunUntil(() => !Lobby.actionManager.startRaceAction.IsAwaitingReply);
        Assert.IsType<FriendsLobbyReconnectDialogBox>(dialogs.openDialogs.Single());

        // Back online, the game must replace the search for the lobby with the message that the
        // race was cancelled.
        isDisconnected = false;
        var message = dialogs.GetDialog<FriendsLobbyPlayerStatusDialogBox>()!;
        run.RunUntil(message.IsActive);
        Assert.Equal(Localisation.Localise(Texts.RaceCancelledTitle), message.title.Text);
        Assert.Empty(dialogs.openDialogs.OfType<FriendsLobbyReconnectDialogBox>());
    }

    [Fact]
    public void A_friend_who_gets_ready_offline_is_told_that_the_lobby_is_out_of_reach()
    {
        var code = "";
        var isFriendDone = false;
        using var games = new TwoGameInstances();
        games.Play(() => { }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            EnterLobby(game, isHost, ref code);
            game.RunUntil(() => Lobby.groupManager.GetPlayersCount() == 2);
            if (isHost)
            {
                // The match server runs in the host's game, so that game must stay alive until the
                // friend has finished.
                game.RunUntil(() => Volatile.Read(ref isFriendDone));
                return;
            }
            MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
            Press(game, Page<LobbyScreen>().readyToggle);
            game.RunUntil(() => Lobby.actionManager.readyAction.IsAwaitingReply);
            game.RunUntil(() => !Lobby.actionManager.readyAction.IsAwaitingReply);
            // The result is stored before the host is released and asserted afterwards, so a
            // failure can't leave the host waiting.
            var isReconnecting = UIManager.instance.dialogBoxManager.openDialogs
                .OfType<FriendsLobbyReconnectDialogBox>()
                .Any();
            Volatile.Write(ref isFriendDone, true);
            Assert.True(isReconnecting);
        });
    }

    /// <summary>
    /// The host changes the lobby's options twice on a slow connection, and the second change is lost. The server's
    /// replies to the first one, which the game has sent several times, must not keep it from repeating the second.
    /// </summary>
    [Fact]
    public void Of_two_quick_choices_of_the_host_the_last_one_counts()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // The network callback reads these two locals, so assigning them later changes the
        // connection.
        var (delay, loss) = (0d, 0d);
        run.UseFaultyNetwork(2, network =>
        {
            network.DelaySeconds = delay;
            network.LossShare = loss;
        });
        OpenLobby(run);
        run.RunUntil(() => !Lobby.actionManager.lobbyOptionsAction.IsRunning);
        delay = 3;
        ChangeLobbyOptions(options => options.friendsOnly = true);
        // 5.7 seconds is just short of two delays of 3 seconds, so the second change is made
        // shortly before a reply to the first can be back.
        Wait(5.7);
        loss = 1;
        ChangeLobbyOptions(options => options.virtualSafetyCarEnabled = false);
        // During these 8 seconds the replies to the first change arrive, while the second has been
        // lost. The game must not take them for a confirmation of the second.
        Wait(8);
        delay = 0;
        loss = 0;
        run.RunUntil(() => !Lobby.actionManager.lobbyOptionsAction.IsRunning);
        var serverLobbyOptions = Services.Current.EmbeddedMatchServer!.MessageRouter
            .GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID).Room!.Value.State.lobbyOptions;
        // The first value shows that the first change has survived, the second that the lost one
        // was repeated.
        Assert.Equal((true, false), (serverLobbyOptions.friendsOnly, serverLobbyOptions.virtualSafetyCarEnabled));

        void Wait(double seconds)
        {
            var end = Engine.Clock.RealTime + seconds;
            run.RunUntil(() => Engine.Clock.RealTime >= end);
        }

        // Changes one option and passes on the others as the game has them, so the second call
        // keeps friendsOnly.
        static void ChangeLobbyOptions(Action<VLTShared.PWFLobbyOptions> change)
        {
            var options = Lobby.GetLobbyOptions();
            change(options);
            Lobby.SetLobbyOptions(options);
        }
    }

    /// <summary>The host chooses the race and writes a chat line. Both players then see it on their page.</summary>
    private static void ChooseRaceAndChat(TwoGameInstances.Player game, bool isHost, ref string[] expectedLobbyTexts)
    {
        if (isHost)
        {
            Press(game, Page<LobbyScreen>().raceDetails.changeRaceButton);
            game.WaitForScreen(nameof(PlayWithFriendsTrackSetupScreen));
            var setup = Page<PlayWithFriendsTrackSetupScreen>();
            Engine.Toggle[] chosenToggles = [setup.weatherToggles[0], setup.raceLengthToggles[1]];
            foreach (var toggle in chosenToggles) Press(game, toggle);
            // The texts are read while the setup page is still open, because its labels can't be
            // searched as visible ones after the return to the lobby.
            string[] toggleTexts =
            [
                .. chosenToggles.Select(toggle =>
                    toggle.Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false).First().VisibleText)
            ];
            Press(game, setup.continueToLobbyButton);
            game.WaitForScreen(nameof(LobbyScreen));
            Press(game, Page<LobbyScreen>().chatButton);
            var presetMessageButton = UIManager.instance.dialogBoxManager.GetDialog<ChatDialogBox>()!.buttons[3];
            // Clicks without Press, which would close the chat dialog if the button weren't ready
            // yet.
            game.RunUntil(() => game.World.Click(presetMessageButton));
            // This assignment also releases the friend, who waits below for a filled array. It
            // comes last, when the race is chosen and the line is written.
            expectedLobbyTexts = [.. toggleTexts, presetMessageButton.Label.Text];
        }
        while (Volatile.Read(ref expectedLobbyTexts).Length == 0) game.RunFrame();
        // A lambda can't capture a ref parameter, so the array is put into a local first.
        var awaitedTexts = expectedLobbyTexts;
        // Except leaves the awaited texts that no visible label shows. The wait ends when none of
        // the three is left: two toggle texts and one chat line.
        game.RunUntil(() =>
            awaitedTexts.Except(Page<LobbyScreen>().Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false)
                .Select(label => label.VisibleText)).Count() == 0);
    }

    /// <summary>
    /// Checks that colours and names tell the two teams apart, because both are new and have the same drivers and cars.
    /// </summary>
    private static void AssertTeamsLookDifferent()
    {
        var teams = global::Game.instance.teamManager;
        var own = teams.GetTeam()!;
        // Single also checks that exactly one opponent team belongs to a person.
        var friend = teams.teams.OfType<OpponentTeam>().Single(team => !team.isBot);
        Assert.Same(friend, teams.GetRivalTeam());
        Assert.NotEqual(TeamBadgesAndColours.LogoOf(own).Primary, TeamBadgesAndColours.LogoOf(friend).Primary);
        Assert.NotEqual(TeamBadgesAndColours.LiveryOf(own).Primary, TeamBadgesAndColours.LiveryOf(friend).Primary);
        // Both teams have the same drivers, so a car's name in the race has to contain the
        // friend's team name.
        Assert.All(RaceTestFixture.View.Cars.Where(car => car.Team == friend.simTeamData!.teamID),
            car => Assert.Contains(friend.teamName, car.NameInRace));
    }

    /// <summary>Presses Continue on the pages after the race, once every 30 frames.</summary>
    private static void ContinueAfterRace()
    {
        // Acts when the frame number is a multiple of 30, such as 60 or 90, and no screen change
        // is running. The lobby is excluded, so that Continue isn't pressed there after the
        // return.
        if (Engine.Clock.FrameNumber % 30 != 0 || UIManager.instance is not
            { isChangingScreen: false, currentScreen: not LobbyScreen, navigationBars: { } navigationBars })
            return;
        // A tweet dialog is dismissed first, before Continue is pressed on the page below it.
        UIManager.instance.dialogBoxManager?.openDialogs.OfType<TweetDialogBox>().FirstOrDefault()?.OnBackButton();
        // A page without an active top bar is left alone; the next try follows 30 frames later.
        navigationBars.GetTopBar(navigationBars.GetActiveTopBar())?.OnContinueButton();
    }
}
