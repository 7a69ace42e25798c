using System.Collections.Concurrent;

namespace Tests;

/// <summary>Two friends in a lobby. Each of them plays in a complete game.</summary>
public class FriendsRaceTests
{
    private static T Page<T>() where T : UIScreen => (T)UIManager.instance.currentScreen!;
    private static PlayWithFriends_LobbyManager Room => PlayWithFriends.instance.lobbyManager;
    private static bool IsIn(EGameState state) => global::Game.IsActive() && global::Game.instance.stateManager.IsInState(state);

    /// <summary>Clicks a control. First closes dialogs that cover it, such as the daily reward, or the message that a friend has joined.</summary>
    private static void Press(TwoGames.Player game, Engine.Component control) => game.RunUntil(() =>
    {
        if (game.World.Click(control)) return true;
        if (UIManager.instance.dialogBoxManager.openDialogs.Count > 0) UIManager.instance.dialogBoxManager.HideAll(true);
        return false;
    });

    private static void Meet(TwoGames.Player game, bool isHost, ref string code)
    {
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        game.Screen(nameof(CreateLobbyScreen));
        var door = Page<CreateLobbyScreen>();
        if (!isHost)
        {
            while (Volatile.Read(ref code).Length == 0) game.Frame();
            door.lobbyCode.Text = code;
        }
        // Frames pass fast, but the network needs real time. So the game may give up before the server replies, and the button is pressed again.
        while (UIManager.instance is { isChangingScreen: false, currentScreen: CreateLobbyScreen })
        {
            Press(game, isHost ? door.createLobbyButton : door.joinLobbyButton);
            game.RunUntil(() => door.createLobbyButton.Interactable || UIManager.instance.isChangingScreen || UIManager.instance.currentScreen != door);
        }
        game.Screen(nameof(LobbyScreen));
        code = Page<LobbyScreen>().lobbyCode.Text;
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_leaves_a_room_while_his_line_is_dead_is_out_of_it_or_finds_his_race(bool hasBegun)
    {
        var (code, server, at) = ("", System.Net.IPAddress.None, 0);
        using var games = new TwoGames();
        games.Play(() => Services.Current.ConfigureMatchServer = options =>
        {
            server = options.Address;
            return options with { Laps = 8 };
        }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            Meet(game, isHost, ref code);
            game.RunUntil(() => Room.groupManager.GetPlayersCount() == 2);
            if (isHost)
            {
                game.RunUntil(() => Page<LobbyScreen>().raceButton.Interactable);
                Press(game, Page<LobbyScreen>().raceButton);
                if (hasBegun) game.RunUntil(() => IsIn(EGameState.MultiplayerRaceState));
                at = 1;
                game.RunUntil(() => hasBegun ? at == 2 : Room.groupManager.GetPlayersCount() == 1 && Room.dataManager.mState == VLTShared.GroupState.Lobby);
                return;
            }
            Press(game, Page<LobbyScreen>().readyToggle);
            game.RunUntil(() => Room.dataManager.mState == VLTShared.GroupState.Queue);
            MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
            Room.LeaveGroup();
            game.Screen(nameof(HomeScreen));
            game.RunUntil(() => at == 1);
            MultiplayerClient.instance.network.SetTarget(server);
            if (!hasBegun) return;

            UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
            game.Screen(nameof(CreateLobbyScreen));
            Press(game, Page<CreateLobbyScreen>().createLobbyButton);
            game.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>().Any());
            UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>().Single().OnContinueButton();
            game.RunUntil(() => IsIn(EGameState.MultiplayerRaceState));
            at = 2;
        });
    }

    [Fact]
    public void Two_games_meet_in_a_room_race_and_go_again()
    {
        var code = "";
        var chosen = Array.Empty<string>();
        var seen = new ConcurrentBag<string>();
        using var games = new TwoGames();
        games.Play(() => Services.Current.ConfigureMatchServer = options => options with { Laps = 3 }, game =>
        {
            var isHost = Services.Current.EmbeddedMatchServer != null;
            Meet(game, isHost, ref code);

            for (var race = 0; race < 3; race++)
            {
                game.RunUntil(() => Room.groupManager.GetPlayersCount() == 2 && !Room.groupManager.AreAnyPlayersReserved());
                if (race == 0) Agree(game, isHost, ref chosen);
                if (isHost)
                {
                    // From the second race on, there are no computer teams.
                    if (race == 1) Press(game, Page<LobbyScreen>().fillWithBots);
                    game.RunUntil(() => Page<LobbyScreen>().raceButton.Interactable);
                    Press(game, Page<LobbyScreen>().raceButton);
                }
                else Press(game, Page<LobbyScreen>().readyToggle);
                if (race == 1)
                {
                    // Both players leave the race, and can enter another one at once, although the match server wasn't told.
                    game.RunUntil(() => IsIn(EGameState.MultiplayerRaceState) && RaceRun.Session.CanPlayerForfeitRace());
                    if (isHost)
                    {
                        // The host's connection has failed: nothing arrives any more, and no order is confirmed.
                        MultiplayerClient.instance.network.mProcessPackets = false;
                        for (var frame = 0; frame < 10 * 30; frame++) game.Frame();
                        ((MultiplayerRaceState)global::Game.instance.stateManager.currentState!).Leave();
                    }
                    else
                    {
                        var notice = UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
                        notice.Show();
                        notice.leaveButton.Click();
                    }
                    game.Screen(nameof(LobbyScreen));
                    // The back button doesn't lead into the race that was left.
                    Assert.Equal(0, UIManager.instance.backStackLength);
                    continue;
                }
                game.RunUntil(() => IsIn(EGameState.MultiplayerPostRaceState));
                Assert.Equal(Enumerable.Range(1, race == 0 ? 20 : 4), RaceRun.View.Standings.Select(car => car.Position));
                TellsFriendFromOwn();
                seen.Add($"{MultiplayerGame.instance.circuitDetails!.matchUuid}: {string.Join(' ', RaceRun.Session.standings.Select(car => car.id))}"
                    + $" under {string.Concat(Enumerable.Range(0, 20).Select(part => (int)RaceRun.View.GetCloudAt(part / 20f)))}");
                game.RunUntil(() =>
                {
                    GoOn();
                    return UIManager.instance is { isChangingScreen: false, currentScreen: LobbyScreen };
                });
            }
            Assert.DoesNotContain(game.Warnings, warning => !warning.StartsWith("The game stood still"));
        });
        // Both players have seen the same two races.
        Assert.Equal((4, 2), (seen.Count, seen.Distinct().Count()));
    }

    private static void OpenRoom(RaceRun run)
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
    public void Whoever_leaves_a_room_as_his_address_changes_is_out_of_it(bool isDead)
    {
        using var run = new RaceRun(isSeasoned: true);
        OpenRoom(run);
        var (network, server) = (MultiplayerClient.instance.network, Services.Current.EmbeddedMatchServer!);
        if (isDead) network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        else network.ForceStopClient(false);
        Room.LeaveGroup();
        run.CurrentScreen<HomeScreen>();
        if (isDead)
        {
            // The backend no longer has a lobby for the player, so the next start of his game wouldn't lead him back there.
            run.RunUntil(() => ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => Backend.MatchBackend.RoomOf(call.Player)) == "", 60);
            network.ForceStopClient(false);
            network.SetTarget(server.Address);
        }
        run.RunUntil(() => server.Hub.WhereIs(MultiplayerClient.instance.data.mPlayfabPlayerID).Room == null, 20 * 30);
    }

    [Fact]
    public void Whoever_is_ready_as_the_service_restarts_can_leave_a_room_that_is_gone()
    {
        // With this seed, the lobby codes of the new server end with different letters from those of the old one.
        using var run = new RaceRun(seed: 6, isSeasoned: true);
        OpenRoom(run);
        var before = Services.Current.EmbeddedMatchServer!;
        before.Dispose();
        Services.Current.EmbeddedMatchServer = null;
        using var next = new MatchServer.MatchServer(new(before.Address, ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Matches, Services.Current.Clock) { IsStepped = true });
        Room.actionManager.readyAction.Start(true);
        TalkingToPlayfabDialogBox.ShowWhile(() => Room.actionManager.readyAction.IsRunning);
        run.RunUntil(() =>
        {
            next.Step(Engine.Clock.RealDelta);
            return UIManager.instance.dialogBoxManager.openDialogs is [FriendsLobbyReconnectDialogBox];
        }, 20 * 30);
    }

    /// <summary>
    /// The host changes the race while the server can't be reached. When he is back in
    /// the lobby, the page asks for its state, and the server may still send the old race.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_race_that_the_host_has_settled_stays_although_the_server_did_not_hear_it_at_once(bool hasToLogIn)
    {
        using var run = new RaceRun(isSeasoned: true);
        OpenRoom(run);
        var network = MultiplayerClient.instance.network;
        var settled = new VLTShared.PWFRaceDetails().Setup(false, Room.GetRaceDetails().circuitName == 7 ? 8 : 7, 0, 1, 1);

        network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        Room.SetRaceDetails(settled);
        run.Frame();
        if (hasToLogIn) PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket().Setup(0, VLTShared.NetworkPacketMessage.MessageType.HUB_response_RequestAuth, [0]));
        network.SetTarget(Services.Current.EmbeddedMatchServer!.Address);
        Room.Start();
        run.RunUntil(() => !Room.actionManager.raceDetailsAction.IsRunning);
        var heard = Services.Current.EmbeddedMatchServer!.Hub.WhereIs(MultiplayerClient.instance.data.mPlayfabPlayerID).Room!.Value.State.raceDetails;
        Assert.Equal((settled.circuitName, settled.raceLength), (heard.circuitName, heard.raceLength));
    }

    /// <summary>The server answers the host's first choice when he has already made another one.</summary>
    [Fact]
    public void Of_two_quick_choices_of_the_host_the_last_one_counts()
    {
        using var run = new RaceRun(isSeasoned: true);
        OpenRoom(run);
        run.RunUntil(() => !Room.actionManager.lobbyOptionsAction.IsRunning);
        var network = MultiplayerClient.instance.network;
        network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        Choose(options => options.friendsOnly = true);
        run.Frame();
        Choose(options => options.virtualSafetyCarEnabled = false);
        PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket().Setup(0, VLTShared.NetworkPacketMessage.MessageType.GROUP_response_LobbyOptions, [0]));
        network.SetTarget(Services.Current.EmbeddedMatchServer!.Address);
        run.RunUntil(() => !Room.actionManager.lobbyOptionsAction.IsRunning);
        var heard = Services.Current.EmbeddedMatchServer!.Hub.WhereIs(MultiplayerClient.instance.data.mPlayfabPlayerID).Room!.Value.State.lobbyOptions;
        Assert.Equal((true, false), (heard.friendsOnly, heard.virtualSafetyCarEnabled));

        static void Choose(Action<VLTShared.PWFLobbyOptions> change)
        {
            var options = Room.GetLobbyOptions();
            change(options);
            Room.SetLobbyOptions(options);
        }
    }

    /// <summary>The host chooses the race and writes a chat line. Both players then see it on their page.</summary>
    private static void Agree(TwoGames.Player game, bool isHost, ref string[] chosen)
    {
        if (isHost)
        {
            Press(game, Page<LobbyScreen>().raceDetails.changeButton);
            game.Screen(nameof(PlayWithFriendsTrackSetupScreen));
            var setup = Page<PlayWithFriendsTrackSetupScreen>();
            Engine.Toggle[] choices = [setup.weatherToggles[0], setup.raceToggles[1]];
            foreach (var choice in choices) Press(game, choice);
            string[] words = [.. choices.Select(choice => choice.Node.Below<Engine.Label>(alsoInactive: false).First().VisibleText)];
            Press(game, setup.continueToLobbyButton);
            game.Screen(nameof(LobbyScreen));
            Press(game, Page<LobbyScreen>().chatButton);
            var line = UIManager.instance.dialogBoxManager.GetDialog<ChatDialogBox>()!.buttons[3];
            game.RunUntil(() => game.World.Click(line));
            chosen = [.. words, line.Label.Text];
        }
        while (Volatile.Read(ref chosen).Length == 0) game.Frame();
        var awaited = chosen;
        game.RunUntil(() => awaited.Except(Page<LobbyScreen>().Node.Below<Engine.Label>(alsoInactive: false).Select(label => label.VisibleText)).Count() == 0);
    }

    /// <summary>Checks that colours and names tell the two teams apart, because both are new and have the same drivers and cars.</summary>
    private static void TellsFriendFromOwn()
    {
        var teams = global::Game.instance.teamManager;
        var (own, friend) = (teams.GetTeam()!, teams.teams.OfType<OpponentTeam>().Single(team => !team.isBot));
        Assert.Same(friend, teams.GetRivalTeam());
        Assert.NotEqual(TeamAppearance.LogoOf(own).Primary, TeamAppearance.LogoOf(friend).Primary);
        Assert.NotEqual(TeamAppearance.LiveryOf(own).Primary, TeamAppearance.LiveryOf(friend).Primary);
        Assert.All(RaceRun.View.Cars.Where(car => car.Team == friend.simTeamData!.teamID), car => Assert.Contains(friend.teamName, car.NameInRace));
    }

    /// <summary>Goes on to the next page after the race, at most every 30 frames.</summary>
    private static void GoOn()
    {
        if (Engine.Clock.Frame % 30 != 0 || UIManager.instance is not { isChangingScreen: false, currentScreen: not LobbyScreen, navigationBars: { } bars }) return;
        UIManager.instance.dialogBoxManager?.openDialogs.OfType<TweetDialogBox>().FirstOrDefault()?.OnBackButton();
        bars.GetTopBar(bars.GetActiveTopBar())?.OnContinueButton();
    }
}
