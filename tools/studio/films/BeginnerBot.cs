/// <summary>
/// Plays the game like a new player who has read no instructions. He clicks what the game suggests most clearly:
/// what a lesson points at, the amber main button, or the next race. In a race, he calls cars with worn tyres
/// into the pits. He reports every page that he sees for the first time, with the time that he has played.
/// </summary>
public sealed class BeginnerBot(World world, Action<string> onNewPage)
{
    /// <summary>
    /// All in frames since the page last changed: when the player makes his first
    /// click, when he begins to try any control, and when he gives up.
    /// </summary>
    private const int FramesUntilFirstClick = 45, FramesUntilGuessing = 5 * 30, FramesUntilGivingUp = 60 * 30;

    private const float WornTyreCondition = .3f;

    /// <summary>
    /// The real time since the page last changed. The player never gives up within the first minute, however
    /// many frames have passed, because frames can pass faster than other threads load what the game needs.
    /// </summary>
    private readonly System.Diagnostics.Stopwatch _timeSincePageChange = new();

    private readonly HashSet<string> _seenPages = [], _triedPages = [];
    private string _currentScreenDescription = "";
    private int _frameNumber, _lastProgressFrame;

    /// <returns>
    /// On which page the player got stuck, or which text was cut off; null once <paramref name="condition"/> is true.
    /// </returns>
    public string? PlayUntil(Func<bool> condition, int maxFrames)
    {
        for (var end = _frameNumber + maxFrames; _frameNumber < end; _frameNumber++)
        {
            world.RunFrame();
            if (UIManager.instance is not { isChangingScreen: false, currentScreen: { } screen } ui) continue;
            if (condition()) return null;
            if (_frameNumber % 15 != 0) continue;

            var dialog = ui.dialogBoxManager?.openDialogs.LastOrDefault();
            var lesson = CurrentLesson;
            DetectScreenChange(
                $"{screen.GetType().Name}{(dialog == null ? "" : $" {dialog.GetType().Name}")}{(lesson == null ? "" : $" {lesson.Node.Name}")}");
            if (_frameNumber - _lastProgressFrame < FramesUntilFirstClick) continue;
            if (ScreenContentReader.CutOffText is { } text) return $"no room for {text}";
            if (_seenPages.Add(_currentScreenDescription))
                onNewPage($"{_frameNumber / 1800}m{_frameNumber / 30 % 60:00} {_currentScreenDescription}");
            if ((lesson != null && FollowLessonStep(lesson.Node)) || PressNextControl(dialog, screen, ui))
                _lastProgressFrame = _frameNumber;
            else if (_frameNumber - _lastProgressFrame > FramesUntilGivingUp
                && _timeSincePageChange.Elapsed.TotalSeconds > 60 && screen is not SessionHUD)
                return $"nothing to press on {_currentScreenDescription}";
        }
        return $"still on {_currentScreenDescription}";
    }

    /// <summary>
    /// The tutorial lesson or tutorial dialog that is on screen
    /// and tells the player what to click; null if there is none.
    /// </summary>
    public static Component? CurrentLesson => Game.IsActive() && Game.instance.tutorialManager is { } tutorial
        ? tutorial.currentTutorial ?? (Component?)tutorial.tutorialHolder?.GetCurrentScreen()?.openQuestion
        : null;

    /// <returns>Whether a lesson covers the page, so that nothing else can be clicked.</returns>
    public bool FollowLesson() => CurrentLesson is { } lesson && (FollowLessonStep(lesson.Node)
        || lesson.Node.GetAllBelow<Button>(shouldIncludeInactive: false).Any());

    /// <summary>
    /// Whether the player has finished the tutorial, and is on the home screen without an open dialog.
    /// </summary>
    public static bool IsTutorialOver => UIManager.instance is { currentScreen: HomeScreen } ui
        && ui.dialogBoxManager?.IsDialogOpen() == false
        && Game.instance.tutorialManager is
            { isPartsLessonDue: true, tutorialFirstCoreLoop: false, currentTutorial: null };

    private void DetectScreenChange(string place)
    {
        if (place == _currentScreenDescription) return;
        _currentScreenDescription = place;
        _lastProgressFrame = _frameNumber;
        _timeSincePageChange.Restart();
    }

    private bool FollowLessonStep(Node lesson)
    {
        if (lesson.GetAllBelow<TutorialButtonMask>(shouldIncludeInactive: false)
            .Any(mask => Click(mask.fakeButton.Node)))
            return true;
        if (ChooseFirstOption(lesson)) return true;
        if (lesson.GetAllBelow<TextInput>(shouldIncludeInactive: false).FirstOrDefault() is { Text.Length: 0 })
            world.Type("Corvane");
        return ClickMainButton(lesson);
    }

    private bool PressNextControl(UIDialogBox? dialog, UIScreen screen, UIManager ui)
    {
        if (dialog is TalkingToPlayfabDialogBox) return false;
        if (dialog is DriverLevelUpDialogBox level && (Click(level.upgradeButton.button)
            || Array.Exists(level.driverStats, skill => Click(skill.upgradeButton))))
            return true;
        if (dialog != null)
        {
            if (!ChooseFirstOption(dialog.Node) && !ClickMainButton(dialog.Node)) dialog.OnBackButton();
            // Also closes the offer that the player can't afford; otherwise it would stay open for ever.
            if (dialog is CurrencyDialog && ui.dialogBoxManager?.openDialogs is [.., OfferDialogBox offer])
                offer.OnBackButton();
            return true;
        }
        if (Game.IsActive() && Game.instance.tutorialManager.tutorialHolder?.GetCurrentScreen()?.fullScreenTooltip is
            { Node.IsSelfActive: true, continueButton: { } continueButton })
            return Click(continueButton);
        if (screen is SessionHUD race) return Array.Exists(race.sessionDriverWidgets, CallIntoPits);
        if (screen is HomeScreen homeScreen) return Click(homeScreen.CareerRaceButton.Node);
        if (ClickMainButton(screen.Node) || (ui.navigationBars is { } navBars && ClickMainButton(navBars.Node)))
            return true;
        // If the player can't leave the page, he waits, because it will continue by itself.
        if (_frameNumber - _lastProgressFrame < FramesUntilGuessing
            || ui.navigationBars?.GetTopBar(ui.navigationBars.GetActiveTopBar()) is not { } topBar
            || (!world.CanClick(topBar.homeButton.Node) && !world.CanClick(topBar.backButton.Node)))
            return false;

        // Clicks the largest control. If that has already been tried on this page, goes to the home screen.
        if (_triedPages.Add(_currentScreenDescription)
            && screen.Node.GetAllBelow<Control>(shouldIncludeInactive: false)
                .Where(control => control is { Interactable: true } and not Scrollbar)
                .MaxBy(GetArea) is { } largestControl
            && Click(largestControl.Node))
            return true;
        _triedPages.Remove(_currentScreenDescription);
        return Click(topBar.homeButton.Node);
    }

    private static float GetArea(Control control) => control.Node.Rect.Width * control.Node.Rect.Height;

    private bool ChooseFirstOption(Node place)
    {
        var choices = place.GetAllBelow<Toggle>(shouldIncludeInactive: false).ToList();
        return choices.Count > 0 && !choices.Exists(choice => choice.On) && Click(choices[0].Node);
    }

    private bool CallIntoPits(UISessionDriverWidget car)
    {
        if (car.pitWidget is { IsOpen: true } openPitWidget)
            return Click(openPitWidget.confirmPitButton)
                || Click((Array.Find(openPitWidget.tyreWidget.tyreWidgets, tyre => tyre.isRecommendedObject.Active)
                    ?? openPitWidget.tyreWidget.tyreWidgets[0]).toggle);
        return car.vehicle is
            {
                DriverOrderReceiver: not null, IsOutOfRace: false, HasFinished: false,
                IsGoingToPit: false, IsInPitLane: false, TyreCondition: < WornTyreCondition
            } own
            && RaceHudUtility.Race is { } race && race.LapCount - own.CompletedLaps > 1
            && Click(car.driverActions.pitStrategyButton.Node);
    }

    private bool ClickMainButton(Node place) => place.GetAllBelow<ButtonGraphic>(shouldIncludeInactive: false)
        .Any(buttonFace => buttonFace.Kind == ButtonKind.Main
            && buttonFace.Node.Get<Control>() is { Interactable: true } && Click(buttonFace.Node));

    private bool Click(Control control) => control.Interactable && Click(control.Node);

    private bool Click(Node? node) => node != null && node.Active && world.Click(node);
}
