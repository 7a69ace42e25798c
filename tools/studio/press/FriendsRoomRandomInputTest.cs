/// <summary>
/// Presses random controls in two or three games, whose players meet in a friends' room and race against each other.
/// They press in turn, sometimes before a game has heard what another player has just done.
/// </summary>
public sealed class FriendsRoomRandomInputTest : RandomInputTest
{
    /// <summary>
    /// Both are included in the random choice, which is why 1 is added where they are passed to
    /// random.Next.
    /// </summary>
    private const int ChampionshipTierCount = 7, MaxGameInstanceCount = 3;

    /// <summary>The buttons that lead into a room of friends, through its race and back.</summary>
    private static readonly string[] RoomButtonTexts =
    [
        Texts.RaceWithFriends, Texts.OpenRoom, Texts.PasteCode, Texts.JoinRoom, Texts.IAmReady, Texts.StartTheRace,
        Texts.TakeThisRace, Texts.ToQualifying, Texts.BackToRoom, Texts.Continue, Texts.Confirm, Texts.Ok,
        Texts.RemoveMember, Texts.ExhibitionRace, Texts.EnterRace,
    ];

    /// <summary>For how many more steps the games are cut off from the match server.</summary>
    private int _stepsUntilReconnection;

    /// <summary>
    /// Sets up the first game, then lets each further one join. With three games, the steps after
    /// the laps are "join", "2: alone", "join", "3: alone", "watch", "2: watch", "3: watch". A
    /// number before the colon names the game that the step is for.
    /// </summary>
    public override IEnumerable<string> GetFirstSteps(Random random)
    {
        // A count left from an earlier run would otherwise cause a reconnection in this one.
        _stepsUntilReconnection = 0;
        var gameInstanceCount = random.Next(2, MaxGameInstanceCount + 1);
        return
        [
            "home", $"tier {random.Next(2, ChampionshipTierCount + 1)}", "alone", $"laps {random.Next(1, 3)}",
            .. Enumerable.Range(2, gameInstanceCount - 1).SelectMany(game => new[] { "join", $"{game}: alone" }),
            "watch", .. Enumerable.Range(2, gameInstanceCount - 1).Select(game => $"{game}: watch"),
        ];
    }

    /// <summary>
    /// Checks the most urgent things first: the end of a disconnection, loading, a running race,
    /// the room's code, and only then a random choice. Null can only be returned during a race,
    /// when no control can be pressed.
    /// </summary>
    public override string? Next(World world, RandomPresser randomControlChooser)
    {
        var random = randomControlChooser.RandomNumbers;
        // Comes before the check for loading, so that a game that waits for the network is still
        // reconnected. A count of 3 gives two more steps offline, and the third reconnects.
        if (_stepsUntilReconnection > 0 && --_stepsUntilReconnection == 0)
            return random.Next(3) == 0 ? "network .15 .05" : "network good";
        if (!Game.IsLoaded || App.instance.stateManager.currentState is not PlayingAppState) return "wait 1";
        var page = UIManager.instance.currentScreen;
        // Waits in 10 of 12 cases, so that the race gets on.
        if (page is SessionHUD)
            return random.Next(12) switch
            {
                0 => "key Escape",
                1 => ChoosePressAmong(Texts.Leave, Texts.Retire) ?? randomControlChooser.ChooseNextPress(world),
                _ => $"wait {random.Next(5, 20)}"
            };
        // Another player needs the code to join, so it is often copied while the clipboard doesn't
        // contain it.
        if (page is LobbyScreen lobbyScreen && !Clipboard.Text.Contains(lobbyScreen.lobbyCode.Text)
            && random.Next(3) == 0)
            return ChoosePressAmong(Texts.CopyLink) ?? "key Escape";
        // Takes two steps: the first clicks the field, and a later one types once it has the
        // focus.
        if (page is CreateLobbyScreen createLobbyScreen && Clipboard.Text.Length > 0
            && world.CanClick(createLobbyScreen.lobbyCodeInput.Node) && random.Next(3) == 0)
            return Engine.Input.FocusedControl == createLobbyScreen.lobbyCodeInput
                ? "type code"
                : $"click {nameof(createLobbyScreen.lobbyCodeInput)}";
        // A roll whose condition isn't met falls through to the next matching case: 10 while
        // already offline goes to the room's buttons, or to the events on the home page.
        switch (random.Next(100))
        {
            case < 1:
                return "restart";
            case < 3:
                return "link";
            case < 5:
                return "key Escape";
            case < 8:
                return $"wait {random.Next(2, 20)}";
            // Not while already offline, because that would start the count again.
            case < 13 when _stepsUntilReconnection == 0:
                _stepsUntilReconnection = random.Next(3, 7);
                return random.Next(3) == 0 ? "network 0 1" : "network held";
            case < 18 when page is HomeScreen:
                return ChoosePressAmong(Texts.AllEvents) ?? "wait 1";
            case < 70:
                return ChoosePressAmong(RoomButtonTexts)
                    ?? (page is LobbyScreen ? randomControlChooser.ChooseNextPress(world) : null)
                    ?? (random.Next(2) == 0 ? "key Escape" : "wait 3");
            default:
                return randomControlChooser.ChooseNextPress(world) ?? "wait 1";
        }

        // Controls are found by their visible text, so the keys are translated first. Null if none
        // of them can be pressed.
        string? ChoosePressAmong(params string[] textKeys) =>
            randomControlChooser.ChooseNextPress(world,
                textsOfAllowedControls: [.. textKeys.Select(textKey => Localisation.Localise(textKey))]);
    }
}
