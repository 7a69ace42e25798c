/// <summary>This part of the simulated player buys, sells, signs and collects things.</summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>Whether the player mostly spends his money. Otherwise, he mostly races.</summary>
    private bool PrefersSpending => _seed / SimulatedPlayerGroup.MaxPlayerCount % 2 == 0;

    /// <summary>
    /// Whether the player can open any page and spend money there. He can't leave the pages
    /// that show a race's rewards before the last one, because the game adds the rewards there.
    /// </summary>
    private static bool CanSpend => IsReady && State == EGameState.Frontend && !UI.isChangingScreen
        && UI.navigationBars.GetActiveTopBar() != UINavigationBars.TopBar.PostRace
        && !PlayWithFriends.IsPlayerInLobby() && !Game.instance.raceQueueManager.isInQueue;

    /// <summary>Opens pages, and presses buttons there, most of which cost something or collect a reward.</summary>
    /// <param name="number">Decides which pages and buttons.</param>
    private void Spend(int number)
    {
        var random = new Random(number);
        // What the player buys has to be sent twice, unless the connection is worse anyway. He must still pay only once.
        if (_serverConnection.CareerServerConnection == ConnectionState.Good)
            _serverConnection.CareerServerConnection = ConnectionState.Breaking;
        for (var pressesLeft = 30; pressesLeft > 0 && CanSpend; pressesLeft--)
        {
            // Leaves the preferences, because a button there deletes the career.
            if (Dialogs.Count == 0 && (UI.currentScreen is HomeScreen or PreferencesScreen || random.Next(5) == 0))
                OpenPage(Enum.Parse<UIScreenType>(PickOne(random, VisitedPages)));
            var place = Dialogs is [.., var dialog] ? dialog.Node : UI.currentScreen!.Node;
            var controls = ScreenContentReader.GetClickableControls(World)
                .FindAll(control => control.Node.IsAtOrBelow(place));
            var purchases = controls.FindAll(control => control.Node.Get<ButtonGraphic>()?.Kind == ButtonKind.Main
                || control.Node.FindInSelfOrAncestors<UIPurchaseButton>() != null);
            if (purchases.Count > 0 && random.Next(4) > 0) controls = purchases;
            if (controls.Count > 0) Click(controls[random.Next(controls.Count)].Node);
            // Sometimes puts the machine to sleep before an answer has arrived,
            // so that the game repeats the call only when the machine wakes.
            if (Services.Current.BackendCallTracker.Open > 0 && random.Next(4) == 0)
                MinimiseGame(TimeSpan.FromMinutes(2));
            World.RunFrames(15);
        }
        if (_serverConnection.CareerServerConnection == ConnectionState.Breaking)
            _serverConnection.CareerServerConnection = ConnectionState.Good;
    }
}
