/// <summary>
/// A player who has read nothing and presses what the game offers most plainly: what a lesson points at, the amber button, the next
/// race. In a race he calls in cars with worn tyres. He reports every page that he sees for the first time, with the time in the game.
/// </summary>
public sealed class Novice(World world, Action<string> sees)
{
    /// <summary>
    /// In frames: how long he reads a page before he presses anything, how long
    /// he waits before he tries any control, and how long before he gives up.
    /// </summary>
    private const int ReadingFrames = 45, HelplessFrames = 5 * 30, PatienceFrames = 60 * 30;

    private const float WornOut = .3f;

    /// <summary>
    /// Real time since the page last changed. He doesn't give up within a minute,
    /// because frames can pass faster than other threads prepare what the game needs.
    /// </summary>
    private readonly System.Diagnostics.Stopwatch _still = new();

    private readonly HashSet<string> _seen = [], _tried = [];
    private string _place = "";
    private int _frame, _since;

    /// <returns>Where he got stuck or a text was cut off; null once <paramref name="condition"/> is true.</returns>
    public string? PlayUntil(Func<bool> condition, int frames)
    {
        for (var end = _frame + frames; _frame < end; _frame++)
        {
            world.Frame();
            if (UIManager.instance is not { isChangingScreen: false, currentScreen: { } screen } ui) continue;
            if (condition()) return null;
            if (_frame % 15 != 0) continue;

            var dialog = ui.dialogBoxManager?.openDialogs.LastOrDefault();
            var lesson = Lesson;
            Look($"{screen.GetType().Name}{(dialog == null ? "" : $" {dialog.GetType().Name}")}{(lesson == null ? "" : $" {lesson.Node.Name}")}");
            if (_frame - _since < ReadingFrames) continue;
            if (ScreenInspector.CutOff is { } text) return $"no room for {text}";
            if (_seen.Add(_place)) sees($"{_frame / 1800}m{_frame / 30 % 60:00} {_place}");
            if (lesson != null && Follow(lesson.Node) || Press(dialog, screen, ui)) _since = _frame;
            else if (_frame - _since > PatienceFrames && _still.Elapsed.TotalSeconds > 60 && screen is not SessionHUD) return $"nothing to press on {_place}";
        }
        return $"still on {_place}";
    }

    /// <summary>The open lesson, or the open question of a lesson, which says what to press; null if there is none.</summary>
    public static Component? Lesson => Game.IsActive() && Game.instance.tutorialManager is { } lessons
        ? lessons.currentTutorial ?? (Component?)lessons.tutorialHolder?.GetCurrentScreen()?.openDilemma
        : null;

    /// <returns>Whether a lesson covers the page, which can't be pressed meanwhile.</returns>
    public bool FollowLesson() => Lesson is { } lesson && (Follow(lesson.Node) || lesson.Node.Below<Button>(alsoInactive: false).Any());

    /// <summary>Whether the guided first steps are over, and the player is on the home screen without an open dialog.</summary>
    public static bool IsFree => UIManager.instance is { currentScreen: HomeScreen } ui && ui.dialogBoxManager?.IsDialogOpen() == false
        && Game.instance.tutorialManager is { isPartsLessonDue: true, tutorialFirstCoreLoop: false, currentTutorial: null };

    private void Look(string place)
    {
        if (place == _place) return;
        (_place, _since) = (place, _frame);
        _still.Restart();
    }

    private bool Follow(Node lesson)
    {
        if (lesson.Below<TutorialButtonMask>(alsoInactive: false).Any(mask => Hit(mask.fakeButton.Node))) return true;
        if (Choose(lesson)) return true;
        if (lesson.Below<TextInput>(alsoInactive: false).FirstOrDefault() is { Text.Length: 0 }) world.Type("Corvane");
        return HitMain(lesson);
    }

    private bool Press(UIDialogBox? dialog, UIScreen screen, UIManager ui)
    {
        if (dialog is TalkingToPlayfabDialogBox) return false;
        if (dialog is DriverLevelUpDialogBox level && (Hit(level.upgradeButton.button) || Array.Exists(level.driverStats, skill => Hit(skill.upgradeButton)))) return true;
        if (dialog != null)
        {
            if (!Choose(dialog.Node) && !HitMain(dialog.Node)) dialog.OnBackButton();
            // He can't afford the offer, so it has to be closed, too. Otherwise it would stay open for ever.
            if (dialog is CurrencyDialog && ui.dialogBoxManager?.openDialogs is [.., OfferDialogBox offer]) offer.OnBackButton();
            return true;
        }
        if (screen is SessionHUD race) return Array.Exists(race.sessionDriverWidgets, CallIn);
        if (screen is HomeScreen home) return Hit(home.CareerRaceButton.Node);
        if (HitMain(screen.Node) || ui.navigationBars is { } bars && HitMain(bars.Node)) return true;
        // A page that can't be left will go on by itself, so he waits.
        if (_frame - _since < HelplessFrames || ui.navigationBars?.GetTopBar(ui.navigationBars.GetActiveTopBar()) is not { } top
            || !world.CanClick(top.homeButton.Node) && !world.CanClick(top.backButton.Node)) return false;

        // He presses the largest control. If that didn't help, he goes home.
        if (_tried.Add(_place) && screen.Node.Below<Control>(alsoInactive: false).Where(control => control is { Interactable: true } and not Scrollbar).MaxBy(Area) is { } largest && Hit(largest.Node)) return true;
        _tried.Remove(_place);
        return Hit(top.homeButton.Node);
    }

    private static float Area(Control control) => control.Node.Rect.Width * control.Node.Rect.Height;

    private bool Choose(Node place)
    {
        var choices = place.Below<Toggle>(alsoInactive: false).ToList();
        return choices.Count > 0 && !choices.Exists(choice => choice.On) && Hit(choices[0].Node);
    }

    private bool CallIn(UISessionDriverWidget car)
    {
        if (car.pitWidget is { IsOpen: true } stop)
            return Hit(stop.confirmPitButton) || Hit((Array.Find(stop.tyreWidget.tyreWidgets, tyre => tyre.isRecommendedObject.Active) ?? stop.tyreWidget.tyreWidgets[0]).toggle);
        return car.vehicle is { Orders: not null, IsOut: false, HasFinished: false, IsGoingToPit: false, IsInPitLane: false, TyreCondition: < WornOut } own
            && RaceDisplay.Race is { } race && race.LapCount - own.Lap > 1 && Hit(car.driverActions.pitStrategyButton.Node);
    }

    private bool HitMain(Node place) => place.Below<ButtonFace>(alsoInactive: false)
        .Any(face => face.Kind == ButtonKind.Main && face.Node.Get<Control>() is { Interactable: true } && Hit(face.Node));

    private bool Hit(Control control) => control.Interactable && Hit(control.Node);

    private bool Hit(Node? node) => node != null && node.Active && world.Click(node);
}
