/// <summary>This part of the simulated player returns to the home screen, wherever he is.</summary>
public sealed partial class SimulatedPlayer
{
    /// <summary>
    /// In frames: how long one screen may stay unchanged while the player returns
    /// to the home screen, and how long the whole return may take.
    /// </summary>
    private const int MaxStuckFrames = 90 * 30, MaxFramesToReachHome = 15 * 60 * 30;

    /// <summary>
    /// The button that leads on from the page; null if there is none. In a friend's
    /// room, it is the toggle that tells the others that the player is ready.
    /// </summary>
    private static Node? FindMainButton() => ScreenContentReader.GetClickableControls(World).Find(control =>
        control.Node.Get<ButtonGraphic>()?.Kind == ButtonKind.Main
        || (IsReady && UI.currentScreen is LobbyScreen { readyToggle: { On: false } ready } && control == ready))?.Node;

    /// <summary>
    /// Presses buttons until the player is on the home screen and
    /// nothing more pops up there. Returns what went wrong, or null.
    /// </summary>
    private string? ReturnToHomeScreen(int maxFrames = MaxFramesToReachHome)
    {
        var framesOnHomeScreen = 0;
        var place = "";
        var lastChangeFrame = _frameCount;
        for (var from = _frameCount; _frameCount - from < maxFrames;)
        {
            World.RunFrame(IsRacing ? 3 * FrameSeconds : FrameSeconds);
            if (Fault != null) return Fault;
            if (CanEnterRace && UI is { isChangingScreen: false, currentScreen: HomeScreen }
                && Game.instance.popupNotificationQueue is { HasUnshownNotifications: false })
            {
                if (++framesOnHomeScreen > 90) return null;
                continue;
            }
            framesOnHomeScreen = 0;
            var now =
                $"{ScreenDescription} {(State >= EGameState.Frontend && Game.instance.sessionManager is { isSessionActive: true } session ? session.view.RaceProgress : 0)}";
            if (now != place)
            {
                place = now;
                lastChangeFrame = _frameCount;
            }
            else if (_frameCount - lastChangeFrame > MaxStuckFrames)
            {
                World.SavePng(Path.Combine(Path.GetTempPath(), $"undercut-stuck-{_seed}.png"));
                return
                    $"He is stuck: {ScreenDescription} {string.Join(" | ", ScreenContentReader.GetClickableControls(World).Select(control => ScreenContentReader.GetPath(control.Node)))}";
            }
            if (_frameCount % 20 == 0 && IsReady && !UI.isChangingScreen) PressButtonTowardsHomeScreen();
        }
        return $"There is no way home: {ScreenDescription}";
    }

    private void PressButtonTowardsHomeScreen()
    {
        var clickableControls = ScreenContentReader.GetClickableControls(World);
        if (Dialogs.Count > 0)
        {
            var dialogControls = clickableControls.FindAll(control =>
                control.Node.IsAtOrBelow(Dialogs[^1].Node) && World.CanClick(control.Node));
            // Buys nothing if there is another way: without money and tokens,
            // he would be led from the one shop to the other, and back, for ever.
            var controlsWithoutPurchase = dialogControls.FindAll(control =>
                control.Node.FindInSelfOrAncestors<UIPurchaseButton>() == null);
            PressLeastUsedControl(controlsWithoutPurchase.Count > 0 ? controlsWithoutPurchase : dialogControls);
            return;
        }
        switch (UI.currentScreen)
        {
            case SessionHUD { optionsMenu: { Node.Active: true } menu }:
                PressLeastUsedControl([menu.resumeButton, menu.cancelForfeitButton]);
                return;
            case SessionHUD:
                if (ShouldGiveUpRaces) RetireFromRace();
                return;
            case HomeScreen:
                PressLeastUsedControl(clickableControls.Where(control =>
                    ScreenContentReader.GetText(control.Node) is var text
                    && (text == Localisation.Localise(Texts.LeaveQueue)
                        || text == Localisation.Localise(Texts.LeaveLobby))));
                return;
            case PartsDecayScreen decayScreen when !decayScreen.continueButton.Interactable:
                PressLeastUsedControl(clickableControls.Where(control =>
                    control is Toggle { On: false } && control.Node.IsAtOrBelow(decayScreen.Node)));
                return;
        }
        var topBar = UI.navigationBars.GetTopBar(UI.navigationBars.GetActiveTopBar());
        if (State == EGameState.Frontend
            && clickableControls.Find(control =>
                    control == topBar?.homeButton || control == topBar?.lobbyCancelButton
                    || control == topBar?.backButton)
                is { } homeButton)
            PressLeastUsedControl([homeButton]);
        else if (FindMainButton() is { } on) PressLeastUsedControl([on.Get<Control>()!]);
    }

    private void PressLeastUsedControl(IEnumerable<Control> choices)
    {
        if (choices.Where(control => World.CanClick(control.Node))
                .MinBy(control => _pressCounts.GetValueOrDefault(ScreenContentReader.GetPath(control.Node))) is not
            { } control)
            return;
        var path = ScreenContentReader.GetPath(control.Node);
        _pressCounts[path] = _pressCounts.GetValueOrDefault(path) + 1;
        Click(control.Node);
    }
}
