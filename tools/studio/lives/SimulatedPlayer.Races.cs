using VLTShared;

/// <summary>This part of the simulated player enters races and friends' rooms, and leaves them.</summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>The series from which on a team can enter tournaments, counted from 0.</summary>
    private const int FirstTournamentSeries = 4;

    /// <summary>
    /// What can go wrong on the way into a race. Two of them are there twice, because they often have no effect.
    /// </summary>
    public static readonly string[] TroublesBeforeRace =
        ["uploading", "uploading", "flickering", "flickering", "disconnected", "reopening", "returning"];

    /// <summary>The room in which the player was the host, and what he last chose there for the next race.</summary>
    private (string? RoomLink, string Choice) _hostChoice;

    /// <summary>Opens the page for this kind of race, and presses the button that enters it.</summary>
    private void EnterRace(string kind)
    {
        if (!CanEnterRace) return;
        // A team that was founded during this life isn't in the tier yet in which tournaments begin.
        if (kind == "tournament" && Game.instance.player.playerChampionshipData.currentSeriesID < FirstTournamentSeries)
            kind = "championship";
        _enteredRaceKind = kind;
        if (UI.currentScreen is not HomeScreen) UI.ChangeScreen(UIScreenType.HomeScreen);
        World.RunUntil(() => UI is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: HomeScreen },
            600);
        if (UI.currentScreen is not HomeScreen homeScreen) return;
        if (kind == "event" && Game.instance.eventManager is { selectedTeamID: < 0 } eventManager
            && eventManager.GetEventChampionshipData() is { hasTeamSelect: true } data)
            eventManager.SelectTeam(eventManager.GetEventTeamData(data.teamIds[0])!, () => { });
        if (kind == "championship")
            World.Click(homeScreen.CareerRaceButton.Node);
        else
            UI.ChangeScreen(kind switch
            {
                "event" => UIScreenType.EventsScreen,
                "tournament" => UIScreenType.MastersEventScreen,
                "friends" => UIScreenType.CreateLobbyScreen,
                _ => UIScreenType.ExhibitionRaceScreen
            });
        var entryButtonText = Localisation.Localise(kind == "friends" ? Texts.OpenRoom : Texts.EnterRace);
        Node? entryButton = null;
        World.RunUntil(HasDialogOrEntryButton, 600);
        // Waits half a second, because a press right after the last one would count as a double click.
        World.RunFrames(15);
        // On the first visit, an explanation covers the page. It has
        // to be closed first, with one press for each of its parts.
        for (var pressesLeft = 8;
            pressesLeft > 0 && entryButton != null && Dialogs.Count == 0 && !World.CanClick(entryButton);
            pressesLeft--)
        {
            Click(FindMainButton());
            World.RunFrames(15);
        }
        if (entryButton != null && Dialogs.Count == 0) Click(entryButton);
        World.RunFrames(6);

        bool HasDialogOrEntryButton() => Dialogs.Any(dialog => dialog is not TalkingToPlayfabDialogBox)
            || (UI is { isChangingScreen: false, isScreenFadeActive: false }
                && (entryButton = ScreenContentReader.GetClickableControls(World)
                    .Find(control => ScreenContentReader.GetText(control.Node) == entryButtonText)?.Node) != null);
    }

    /// <summary>If the player is waiting for a race, skips the time until it begins.</summary>
    private void SkipToRaceStart()
    {
        if (State != EGameState.Frontend || !Game.instance.raceQueueManager.isInQueue) return;
        MoveClock(Game.instance.raceQueueManager.GetTimeToRace() - TimeSpan.FromSeconds(7));
        World.RunFrames(10 * 30);
    }

    /// <summary>Presses buttons until the race runs, then lets it run for some seconds.</summary>
    private void DriveRace(int seconds)
    {
        SkipToRaceStart();
        for (var left = 120; left > 0 && State > EGameState.Frontend && !IsRacing; left--)
        {
            Click(FindMainButton());
            World.RunFrames(24);
        }
        Wait(seconds);
    }

    /// <summary>Lets seconds pass. In a race, each frame is three times as long, because nobody watches it.</summary>
    private static void Wait(float seconds)
    {
        while (seconds > 0)
        {
            var frame = IsRacing ? 3 * FrameSeconds : FrameSeconds;
            World.RunFrame(frame);
            seconds -= frame;
        }
    }

    /// <summary>
    /// Enters the race for which the player waits. His connections fail on the
    /// way, but none so badly that he could miss the whole race.
    /// </summary>
    private void EnterRaceWithTrouble(string trouble)
    {
        switch (trouble)
        {
            case "uploading":
                // While the player's messages take longer than the answers, his game believes that the server's clock
                // is ahead. When that ends, the game sets its clock back, and shows the last seconds of the race again.
                SetConnectionFault("upload");
                DriveRace(5);
                for (var car = 0; car < 2; car++) _orderChecker.GiveOrder(car, ["pit", "1", "0"]);
                WaitForPitStop();
                SetConnectionFault("good");
                Wait(10);
                break;
            case "flickering":
                _serverConnection.CareerServerConnection = ConnectionState.Flickering;
                DriveRace(5);
                _serverConnection.CareerServerConnection = ConnectionState.Good;
                break;
            case "disconnected":
                // The race begins while the player has no connection.
                SkipToRaceStart();
                World.RunUntil(() => State is EGameState.MultiplayerResources or EGameState.MultiplayerSetupState,
                    60 * 30);
                SetConnectionFault("dead");
                Wait(100);
                SetConnectionFault("good");
                Wait(60);
                break;
            case "reopening" or "returning":
                // The player opens his game again during the race. On the way back, one of the servers doesn't answer.
                DriveRace(5);
                CloseGame(isGameKilled: true);
                Start();
                World.RunUntil(() => App.instance.stateManager.currentState is ReconnectingGameAppState, 300);
                if (trouble == "reopening")
                    _serverConnection.CareerServerConnection = ConnectionState.Offline;
                else
                    SetConnectionFault("dead");
                Wait(20);
                RestoreConnections();
                Wait(60);
                break;
            default:
                throw new InvalidDataException(trouble);
        }
    }

    /// <summary>Lets up to two minutes of a race pass, until the screen shows that a car has stopped.</summary>
    private static void WaitForPitStop()
    {
        var stopCount = CountStops();
        for (var framesLeft = 1200; framesLeft > 0 && IsRacing && CountStops() <= stopCount; framesLeft--)
            World.RunFrame(3 * FrameSeconds);

        int CountStops() => RaceHudUtility.Race?.Cars.Sum(car => car.PitStopCount) ?? 0;
    }

    private static bool IsRacing => State is EGameState.MultiplayerRaceState or EGameState.LocalSimRaceState;

    private void RetireFromRace()
    {
        if (!IsReady || UI.currentScreen is not SessionHUD race) return;
        foreach (var button in new[]
            { race.MenuOptionsButton, race.optionsMenu.forfeitRaceButton, race.optionsMenu.confirmForfeitButton })
        {
            if (!World.RunUntil(() => World.CanClick(button.Node), 20)) return;
            Click(button.Node);
            World.RunFrames(4);
        }
    }

    /// <summary>Changes what a host can choose in his friends' room. Does nothing if the player isn't a host.</summary>
    /// <param name="number">Decides what he chooses.</param>
    private void ChangeRoom(string setting, int number)
    {
        if (State != EGameState.Frontend || !PlayWithFriends.IsPlayerInLobby()) return;
        var lobby = PlayWithFriends.instance.lobbyManager;
        if (!lobby.groupManager.IsPlayerHost()) return;
        switch (setting)
        {
            case "options":
                var options = lobby.GetLobbyOptions();
                options.friendsOnly = !options.friendsOnly;
                lobby.SetLobbyOptions(options);
                break;
            case "race":
                // Changes his mind several times. On a bad connection, these choices can overtake each other.
                for (var choice = number; choice < number + 4; choice++)
                {
                    var (circuit, layout) = PlayWithFriendsTrackSetupScreen.PickRandomCircuit();
                    lobby.SetRaceDetails(new PWFRaceDetails().Setup(false, circuit, layout, choice % 3, 1));
                    World.RunFrames(2);
                }
                break;
            case "remove":
                var members = lobby.groupManager.GetSlots_Real()
                    .Where(slot => slot.isPlayer && slot.playfabID != ShownCareerId).ToArray();
                if (members.Length > 0) lobby.KickGroupMember(members[number % members.Length].playfabID);
                break;
            default:
                throw new InvalidDataException(setting);
        }
        // Another player may become the host later, and then has to find this choice.
        foreach (var player in _players) player._hostChoice = (RoomLink, DescribeHostChoice());
        World.RunFrames(3);
    }

    private static string DescribeHostChoice()
    {
        var lobby = PlayWithFriends.instance.lobbyManager;
        return $"{Json.Write(lobby.GetLobbyOptions())} {Json.Write(lobby.GetRaceDetails()!)}";
    }

    /// <summary>
    /// Finds a choice for the next race in a friends' room that has been lost, or replaced by an older one.
    /// </summary>
    private string? FindLostHostChoice() => RoomLink != null && _hostChoice.RoomLink == RoomLink
        && PlayWithFriends.instance.lobbyManager.groupManager.IsPlayerHost()
        && DescribeHostChoice() is var choice && choice != _hostChoice.Choice
            ? $"The host has chosen {_hostChoice.Choice}, and his room has {choice}"
            : null;
}
