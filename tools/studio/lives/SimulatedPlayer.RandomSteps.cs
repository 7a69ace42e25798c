/// <summary>This part of the simulated player chooses his next step at random, depending on what he sees.</summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>
    /// PickOne draws evenly, so a repeated name is a weight: "friends" has 3 chances in 11, the
    /// others 2 each. EnterRace sends a name that it doesn't know to the exhibition page, so a
    /// misspelt one here wouldn't raise an error.
    /// </summary>
    private static readonly string[] WeightedRaceKinds =
    [
        "championship", "championship", "exhibition", "exhibition", "event", "event", "tournament", "tournament",
        "friends", "friends", "friends"
    ];
    private static readonly string[] VisitedPages =
    [
        nameof(UIScreenType.HQScreen), nameof(UIScreenType.CalendarScreen),
        nameof(UIScreenType.RaceEventsScreen), nameof(UIScreenType.CreateLobbyScreen),
        nameof(UIScreenType.GarageScreen), nameof(UIScreenType.MyTeamScreen), nameof(UIScreenType.StoreScreen),
        nameof(UIScreenType.SponsorsScreen), nameof(UIScreenType.ScoutingScreen), nameof(UIScreenType.HQProjectsScreen),
        nameof(UIScreenType.LiveryStoreScreen), nameof(UIScreenType.PowertrainDevelopmentScreen),
        nameof(UIScreenType.SeasonPassScreen), nameof(UIScreenType.HireStaffScreen),
        nameof(UIScreenType.MastersStoreScreen), nameof(UIScreenType.CarScreen),
        nameof(UIScreenType.PartDesignSelectionScreen)
    ];
    /// <summary>
    /// Of ten draws on average, two are "secure", three "open", three "hide", and one each
    /// "signout" and "rename".
    /// </summary>
    private static readonly string[] WeightedAccountActions =
        ["secure", "secure", "open", "open", "open", "signout", "rename", "hide", "hide", "hide"];

    /// <summary>
    /// True if either of two separate links is disturbed: the career server's, or the network that
    /// carries datagrams. Only loss and holding count for the network. ChooseDisturbance uses this
    /// to make repairs likelier.
    /// </summary>
    private bool IsConnectionBad => _serverConnection.CareerServerConnection != ConnectionState.Good
        || _serverConnection.Network is { LossShare: > 0 } or { IsHoldingDatagrams: true };

    /// <summary>
    /// Returns the next step as text, a verb followed by its arguments, and only chooses it without
    /// carrying it out. Each choice draws from the given random source, so one more draw, or
    /// another order of draws, changes all later steps of a life that is repeated with the same
    /// seed.
    /// </summary>
    public string Next(Random random)
    {
        // Follows another player in three of four cases, so that players meet. Links are numbered
        // from 1: the player with number 0 is reached by "link 1".
        if (JoinablePlayer is { } other && random.Next(4) > 0)
            return other.RoomLink != null ? $"link {other._playerNumber + 1}" : $"race {other.Queue}";
        return ChooseDisturbance(random) ?? ChooseAction(random);
    }

    /// <summary>Usually null, so that nothing gets in the player's way.</summary>
    private string? ChooseDisturbance(Random random)
    {
        // Interrupts the game more often while a call is under way, because a change could then get lost.
        if (Services.Current.BackendCallTracker.Open > 0 && random.Next(8) == 0)
            return PickOne(random, "away 6", "away 6", "kill 1", "close 1");
        // An order may have to be sent several times. The car must still follow it only once.
        if (IsRacing && _serverConnection.Network is { LossShare: 0, IsHoldingDatagrams: false }
            && random.Next(8) == 0)
            return $"net {PickOne(random, "held", "lossy", "slow", "slow")}";
        // What the player buys may have to be sent several times. He must still pay only once.
        if (PrefersSpending && State == EGameState.Frontend && random.Next(4) == 0)
            return _serverConnection.CareerServerConnection == ConnectionState.Good
                ? $"post {PickOne(random, "Uneven", "Deaf", "Late", "Patchy")} 0"
                : "post Good";
        // A case gets the numbers that no case above has taken, and a number whose "when" fails
        // falls through to the cases below, so their order matters. On a good connection, 17 to
        // 139 give null. On a bad one, the range ends at 59, which more than doubles the share of
        // each disturbance and leaves 17 to 29 for repairs.
        switch (random.Next(IsConnectionBad ? 60 : 140))
        {
            case < 4:
                return $"net {PickOne(random, "held", "dead", "lossy", "slow", "moved", "moved")}";
            case < 11:
                var state = PickOne(random,
                    "Silent", "Offline", "Uneven", "Uneven", "Deaf", "Late", "Patchy", "Patchy");
                return $"post {state} {random.Next(8)}";
            case < 13:
                return $"{PickOne(random, "close", "kill", "kill")} {random.Next(1, 60)}";
            case < 14:
                return $"away {PickOne(random, "1", "2", "6", "12", "600")}";
            // Half of the draws of 14 end here. The other half fall through to the next case,
            // together with 15.
            case < 15 when random.Next(2) == 0:
                return "elsewhere";
            case < 16:
                return $"down {PickOne(random, "service", "power", "matches", "crash")} {random.Next(1, 40)}";
            case < 17 when random.Next(3) == 0:
                return "day";
            case < 24 when _serverConnection.CareerServerConnection != ConnectionState.Good:
                return "post Good";
            // Also catches 17 to 23 if the career server's connection is good and only the network
            // is bad, because the case above doesn't apply then.
            case < 30 when IsConnectionBad:
                return "net good";
            default:
                return null;
        }
    }

    /// <summary>
    /// The first rule that fits decides, from the most pressing situation to the freest, and the
    /// later rules rely on the earlier ones. It never returns null: where ChooseClick finds
    /// nothing, a wait or a later rule takes over.
    /// </summary>
    private string ChooseAction(Random random)
    {
        // Stands before the check of State, so that the login screen is used even while State is
        // null.
        if (IsReady && UI.currentScreen is LoginScreen && Dialogs.Count == 0)
            return ChooseClick(random, control => control.Node.IsAtOrBelow(UI.currentScreen.Node)) ?? "wait 3";
        if (Dialogs is [.., EnterRecoveryKeyDialogBox]) return $"account open {random.Next(20)}";
        // Below this line, the player is ready and State has a value. Without it, a null State
        // would pass for a race that is about to begin.
        if (!IsReady || State == null) return $"wait {random.Next(1, 8)}";
        if (PrefersSpending && CanSpend && random.Next(10) > 0) return $"spend {random.Next(1000)}";
        if (_lastRoomLink.Length > 0 && random.Next(25) == 0) return $"link {_playerNumber + 1}";
        if (UI.currentScreen is CreateLobbyScreen && random.Next(3) > 0) return "wait 4";
        // The remaining quarter goes on to ChooseAnswer, which treats this dialog like any other.
        if (Dialogs is [.., RaceStartDialogBox] && random.Next(4) > 0) return ChooseWayIntoRace(random);
        // Takes the last dialog, which is the one in front. Below this line, no dialog is open.
        if (Dialogs is [.., var front]) return ChooseAnswer(random, front);
        if (IsRacing) return ChooseRaceAction(random);
        if (State != EGameState.Frontend)
            return random.Next(8) switch
            {
                0 => $"wait {random.Next(1, 15)}",
                1 => ChooseClick(random,
                    control => ScreenContentReader.GetText(control.Node).Length > 0 && control is Button) ?? "wait 3",
                < 5 => "on",
                _ => $"drive {random.Next(1, 30)}"
            };
        // Seven of twelve draws lead into the race, and none enters another one.
        if (Game.instance.raceQueueManager.isInQueue)
            return random.Next(12) switch
            {
                0 => ChooseClick(random, control =>
                    ScreenContentReader.GetText(control.Node) == Localisation.Localise(Texts.LeaveQueue)) ?? "wait 1",
                1 => $"wait {random.Next(1, 20)}",
                2 => $"page {PickOne(random, VisitedPages)}",
                < 5 => "slot",
                _ => ChooseWayIntoRace(random)
            };
        if (UI.currentScreen is LobbyScreen) return ChooseRoomAction(random);
        if (UI.currentScreen is PostRaceRewardsScreen or PostRaceMaterialsScreen or PartsDecayScreen
            or LeaderboardScreen)
            return random.Next(6) switch
            {
                0 => "key Escape",
                1 => $"wait {random.Next(1, 20)}",
                2 => "home",
                _ => "on"
            };
        // Presses several buttons on most pages that he opens, to change something in his
        // career. Leaves out the preferences, because a button there deletes the career.
        if (UI.currentScreen is not (HomeScreen or PreferencesScreen) && random.Next(6) > 0
            && ChooseClick(random, control => control.Node.IsAtOrBelow(UI.currentScreen!.Node)) is { } click)
            return click;
        // Reached from the home screen and the preferences, and from other pages in one of six
        // cases or if nothing there can be clicked. Half of the draws enter a race.
        return random.Next(20) switch
        {
            < 4 => $"page {PickOne(random, VisitedPages)}",
            4 => $"wait {random.Next(1, 10)}",
            5 => "key Escape",
            < 10 => $"account {PickOne(random, WeightedAccountActions)} {random.Next(20)}",
            _ => $"race {PickOne(random, WeightedRaceKinds)}"
        };
    }

    /// <summary>
    /// The names have to be those that EnterRaceWithTrouble knows, because it throws on any other.
    /// </summary>
    private static string ChooseWayIntoRace(Random random) =>
        random.Next(2) == 0 ? $"drive {random.Next(5, 30)}" : $"enter {PickOne(random, TroublesBeforeRace)}";

    /// <summary>
    /// Offers and finance dialogs are never clicked at random: their draws of 1 to 3 fall through
    /// to the default, so five of six lead to "home" in the frontend.
    /// </summary>
    private static string ChooseAnswer(Random random, UIDialogBox dialog)
    {
        switch (random.Next(6))
        {
            case 0:
                return $"wait {random.Next(1, 30)}";
            case < 4 when dialog is not (OfferDialogBox or FinanceDialogBox):
                return ChooseClick(random, control => control.Node.IsAtOrBelow(dialog.Node)) ?? "wait 2";
            default:
                return State == EGameState.Frontend ? "home" : "wait 3";
        }
    }

    /// <summary>
    /// The car is 0 or 1, and the words after it form the order. A draw of 3 could give "order 1
    /// pit 4 0".
    /// </summary>
    private static string ChooseRaceAction(Random random)
    {
        var car = random.Next(2);
        return random.Next(20) switch
        {
            < 2 => "retire",
            < 6 => $"order {car} pit {random.Next(5)} {random.Next(2)}",
            < 8 => $"order {car} cancel",
            < 12 => $"order {car} drive {random.Next(6)} {random.Next(3)} {random.Next(2)}",
            < 13 => $"order {car} energy {random.Next(6)}",
            _ => $"wait {random.Next(1, 40)}"
        };
    }

    /// <summary>
    /// The "room" steps use the settings of ChangeRoom, which ignores them unless the player is the
    /// host. For "room race 2", it tries 2, 0, 1 and 2 in turn, so the number drawn here is also
    /// the last choice.
    /// </summary>
    private static string ChooseRoomAction(Random random) => random.Next(16) switch
    {
        0 => "key Escape",
        1 => "home",
        2 => ChooseClick(random, control => control.Node.IsAtOrBelow(UI.currentScreen!.Node)) ?? "wait 1",
        3 => $"room remove {random.Next(3)}",
        4 => "room options",
        5 => $"room race {random.Next(3)}",
        < 9 => $"wait {random.Next(1, 10)}",
        _ => "on"
    };

    /// <summary>
    /// Every entry is equally likely, so callers repeat one to make it more frequent. There has to
    /// be at least one.
    /// </summary>
    private static string PickOne(Random random, params string[] choices) => choices[random.Next(choices.Length)];

    /// <summary>
    /// Returns null if no clickable control is suitable, so each caller needs something else to do.
    /// The step names the control by its path, since text can't hold the control itself.
    /// </summary>
    private static string? ChooseClick(Random random, Func<Control, bool> isSuitable) =>
        ScreenContentReader.GetClickableControls(World).FindAll(control => isSuitable(control)) is
            { Count: > 0 } clickableControls
            ? $"click {ScreenContentReader.GetPath(clickableControls[random.Next(clickableControls.Count)].Node)}"
            : null;
}
