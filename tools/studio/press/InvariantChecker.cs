using System.Text.RegularExpressions;
using Career;

/// <summary>
/// Checks after each step of a player whether all <see cref="GameInvariants"/> still hold. To do so,
/// it remembers the pages that he has seen and the calls that the game has made to the backend.
/// </summary>
public sealed class InvariantChecker
{
    /// <summary>
    /// Both in frames. <c>FramesToSettle</c>: how long an invariant may be broken after a step, because of animations.
    /// <c>Timeout</c>: how long the game may stay busy after a step.
    /// </summary>
    private const int FramesToSettle = 90, Timeout = 60 * 30;

    /// <summary>In frames: how long an invariant may be broken in a race, because of animations.</summary>
    public const int FramesToSettleInRace = 60;

    /// <summary>
    /// In frames: how long an invariant may be broken on a bad connection, until lost messages have been sent again.
    /// </summary>
    private const int FramesToSettleOnBadConnection = 15 * 30;

    private const int MaxRememberedPages = 5;

    private readonly World _world;
    private readonly GameInstanceGroup _games;
    private readonly Queue<HashSet<string>> _recentPageTexts = new();
    private readonly Dictionary<object, (string Why, long Since)> _violations = [];
    private readonly HashSet<object> _checkedBackendCalls = [];
    private readonly FlickerDetector _flickerDetector;
    private RaceMotionChecker? _raceMotionChecker;
    private Dictionary<string, int> _balancesByCurrency = [];

    public InvariantChecker(World world, GameInstanceGroup games)
    {
        _world = world;
        _games = games;
        _flickerDetector = new(world);
        // Opens the match server before FaultyBackend.Current replaces the game's
        // backend, because the server can't find the careers afterwards.
        EmbeddedMatchServer.Open();
        // Checks a call when it is made, because by the time of the reply its IDs may belong to something else.
        FaultyBackend.Current.RequestSent += call =>
        {
            // Checks a call only when it is first sent. If it gets lost, it
            // is sent again, and the player may then be on another page.
            if (_checkedBackendCalls.Add(call))
                RequestsForItemsNotOnScreen.AddRange(GameInvariants.FindFaultsInRequest(this, call));
        };
        FaultyBackend.Current.RequestCompleted += OnBackendCallCompleted;
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) LoggedErrors.Add(line.Text);
        };
        world.FrameEnded += CheckCarAndCameraMotion;
        ResetForNextCheck();
    }

    /// <summary>
    /// Describes each backend call since the last step that was about a driver, car or other item whose name
    /// wasn't on any recent page. Such a call is a fault, because the player can't have chosen this item.
    /// </summary>
    public List<string> RequestsForItemsNotOnScreen { get; } = [];

    /// <summary>
    /// What the player has paid since the last step: for which call, in which currency or material, and how much.
    /// </summary>
    public List<(object Call, string Sign, int Amount)> Payments { get; } = [];

    /// <summary>
    /// What the player has received, but hasn't seen on any page yet:
    /// for which call, in which currency or material, and how much.
    /// </summary>
    public List<(object Call, string Sign, int Amount)> MoneyGainsNotShownOnScreen { get; } = [];

    /// <summary>The countdowns that were checked since the last step, and whether each of them is running.</summary>
    public Dictionary<Label, bool> CountdownRunningStates { get; } = [];

    public List<string> LoggedErrors { get; } = [];

    /// <summary>Movements of cars and camera that shouldn't happen, each kind once per race.</summary>
    public List<string> ImplausibleMovements { get; } = [];

    /// <summary>What was on screen too briefly after the last press; null if nothing was.</summary>
    public string? FirstFlicker => _flickerDetector.FindFirstFlicker();

    /// <summary>
    /// The number of steps since the last full check. There can be
    /// several, because full checks wait while the connection is bad.
    /// </summary>
    public int StepsSinceCheck { get; private set; }

    /// <summary>The page that was open before the last step.</summary>
    public UIScreen? Page { get; private set; }

    public List<UIDialogBox> PreviousDialogs { get; } = [];

    public RaceInputTracker Race { get; } = new();

    public LegibilityChecker TextLegibilityChecker { get; } = new();

    /// <summary>
    /// The driver or engine whose name was beside the control that the player has just pressed; null if there was none.
    /// </summary>
    public (string Name, int Kind)? ClickedDriverOrEngine { get; private set; }

    /// <summary>Call before the player presses a control, or with null before he presses a key.</summary>
    public void RecordStateBeforePress(Control? control)
    {
        Race.RecordPress(control);
        ClickedDriverOrEngine = control == null ? null : GameInvariants.FindDriverOrEngineName(control.Node);
        _flickerDetector.Restart();
    }

    /// <summary>
    /// Runs the frames in which the screen reacts to a press, and records
    /// them to find texts that flicker. Call after the press.
    /// </summary>
    public void RunFramesAfterPress() => _flickerDetector.RunAndRecordFrames();

    /// <summary>
    /// Returns a fault only once it has lasted for some frames, and null until then.
    /// Doesn't wait, because a race goes on meanwhile: call this method again after each step.
    /// </summary>
    /// <param name="minFrameCount">How many frames the fault has to last.</param>
    public string? ReportLastingFault(object invariant, string? reason, int minFrameCount = FramesToSettleInRace)
    {
        // If the invariant is now broken for another reason, this is a new fault, and its frames are counted from zero.
        if (reason == null)
            _violations.Remove(invariant);
        else if (!_violations.TryGetValue(invariant, out var violation)
            || violation.Why != RandomPresser.RemoveDigits(reason))
            _violations[invariant] = (RandomPresser.RemoveDigits(reason), Clock.FrameNumber);
        else if (Clock.FrameNumber - violation.Since > minFrameCount) return reason;
        return null;
    }

    /// <summary>
    /// Sets the clocks of all games ahead. If only one were, its clock would differ from that of the
    /// first game, which is the server of the others.
    /// </summary>
    public void ShiftTimeInAllGames(TimeSpan time) =>
        _games.RunInAllGames(() => Services.Current.Clock.ShiftTime(time));

    private void CheckCarAndCameraMotion()
    {
        if (!Game.IsActive() || UIManager.instance is not { currentScreen: SessionHUD, isScreenFadeActive: false }
            || Game.instance.sessionManager.hasSessionEnded)
            _raceMotionChecker = null;
        else
        {
            (_raceMotionChecker ??= new()).Update(Clock.RealDelta, _games.IsConnectionUnstable);
            ImplausibleMovements.AddRange(_raceMotionChecker.News.Select(fault => fault.Describe()));
        }
    }

    /// <summary>Whether this text was on one of the last pages.</summary>
    public bool WasOnRecentPage(string text) => _recentPageTexts.Any(pageTexts => ContainsText(pageTexts, text));

    /// <summary>Whether a text on one of the last pages matches, icons included.</summary>
    public bool WasOnRecentPage(Regex text) => _recentPageTexts.Any(pageTexts => pageTexts.Any(text.IsMatch));

    /// <summary>Whether this text was on the page on which the player last pressed something.</summary>
    public bool WasVisibleBeforeLastPress(string text) => ContainsText(_recentPageTexts.Last(), text);

    private static bool ContainsText(HashSet<string> pageTexts, string text) => pageTexts.Any(visibleText =>
        visibleText.Contains(text, StringComparison.OrdinalIgnoreCase));

    /// <returns>The first invariant that doesn't hold, and why.</returns>
    public string? FindViolation()
    {
        string? violation = null;
        StepsSinceCheck++;
        if (FaultyBackend.Current.IsFaulty || _games.IsCutOffFromMatchServer)
        {
            // Forgets the player's orders while he is cut off from the
            // match server, because the computer then drives his cars.
            if (_games.IsCutOffFromMatchServer) Race.Clear();
            violation = FindFirstViolation(isConnectionBad: true);
            AddCurrentPageToHistory();
            return violation;
        }
        if (!_world.RunUntil(IsReady, Timeout))
            return
                $"Nothing waits for ever: {UIManager.instance.currentScreenName} {GetDialogNames(UIManager.instance.dialogBoxManager?.openDialogs ?? [])}";
        if (!_world.RunUntil(
            () => Services.Current.BackendCallTracker is { Open: 0, mRequestQueue.Count: 0 }
                || UIManager.instance.currentScreen is SessionHUD, Timeout))
            return $"Nobody asks the backend for ever: {UIManager.instance.currentScreenName}";
        _world.RunUntil(() => (violation = IsReady() ? FindFirstViolation() : null) == null,
            _games.IsConnectionUnstable ? FramesToSettleOnBadConnection : FramesToSettle);
        // Each fault is reported only once.
        if (violation != null)
        {
            Race.Clear();
            TextLegibilityChecker.IgnoreReportedTexts();
        }
        ResetForNextCheck();
        return violation;
    }

    /// <summary>
    /// Call if the player hasn't caused what has happened since the last step, so that it isn't checked.
    /// </summary>
    public void IgnoreChangesSinceLastStep()
    {
        ResetForNextCheck();
        MoneyGainsNotShownOnScreen.Clear();
    }

    public static string GetDialogNames(IEnumerable<UIDialogBox> dialogs) =>
        string.Join(' ', dialogs.Select(dialog => dialog.GetType().Name));

    /// <summary>
    /// Whether the game is ready for the next step. After it has started, it must
    /// show a page, or a dialog that the player can answer.
    /// </summary>
    private bool IsReady() => _world.Quitting
        || (UIManager.instance is
            {
                isChangingScreen: false, isScreenFadeActive: false, currentScreen: not null,
                dialogBoxManager: { } dialogManager
            }
            && (App.instance.stateManager.currentState is PlayingAppState || dialogManager.openDialogs.Count > 0)
            && !dialogManager.openDialogs.Any(dialog =>
                dialog is TalkingToPlayfabDialogBox or NoInternetConnectionDialogBox)
            // Waits until the dialog in front has a control that works. It has
            // none while money is still being counted, or just before a race.
            && (dialogManager.openDialogs.Count == 0 || dialogManager.openDialogs[^1].Node
                .GetAllBelow<Control>(shouldIncludeInactive: false).Any(control => control.AcceptsInput)));

    private string? FindFirstViolation(bool isConnectionBad = false)
    {
        foreach (var invariant in GameInvariants.All)
            if ((invariant.AppliesOnBadConnection || !isConnectionBad) && invariant.FindViolation(this) is { } reason)
                return $"{invariant.Description}: {reason}";
        return null;
    }

    private void AddCurrentPageToHistory()
    {
        _recentPageTexts.Enqueue(Read());
        Page = UIManager.instance.currentScreen;
        PreviousDialogs.Clear();
        PreviousDialogs.AddRange(UIManager.instance.dialogBoxManager?.openDialogs ?? []);
    }

    private HashSet<string> Read() =>
    [
        .. ScreenContentReader.VisibleLabels.Where(label => _world.IsMiddleVisible(label.Node))
            .SelectMany(label => new[] { label.VisibleText, label.Text })
    ];

    private void ResetForNextCheck()
    {
        AddCurrentPageToHistory();
        // Forgets the texts of the oldest pages, but not while a dialog is open:
        // the player still remembers what he saw before the dialog opened.
        while (PreviousDialogs.Count == 0 && _recentPageTexts.Count > MaxRememberedPages) _recentPageTexts.Dequeue();
        RequestsForItemsNotOnScreen.Clear();
        Payments.Clear();
        CountdownRunningStates.Clear();
        StepsSinceCheck = 0;
        LoggedErrors.Clear();
        ImplausibleMovements.Clear();
        _flickerDetector.Restart();
        _balancesByCurrency = GameInvariants.GetBalances();
        ClickedDriverOrEngine = null;
        Race.Update();
    }

    private void OnBackendCallCompleted(object call)
    {
        var balances = GameInvariants.GetBalances();
        foreach (var (currencyIcon, currentBalance) in balances)
            if (!IsCareerResetOrFeeRefund(call)
                && _balancesByCurrency.TryGetValue(currencyIcon, out var previousBalance)
                && previousBalance != currentBalance)
                (previousBalance > currentBalance ? Payments : MoneyGainsNotShownOnScreen).Add((call, currencyIcon,
                    Math.Abs(previousBalance - currentBalance)));
        _balancesByCurrency = balances;
    }

    /// <summary>
    /// Whether a call changes the player's money without the game showing the amount. The game then explains
    /// the change in words: the player starts a new career, or gets back the entry fee for a race.
    /// </summary>
    private static bool IsCareerResetOrFeeRefund(object call) => call is ExecuteFunctionRequest { Function: var name }
        && (name.StartsWith(nameof(IAccountFunctions.ResetProgress))
            || name.StartsWith(nameof(IRaceEntryFunctions.Championship_RefundRaceFees)));
}
