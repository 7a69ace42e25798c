using System.Text.RegularExpressions;
using Career;

/// <summary>
/// Checks after each step of a player whether all <see cref="Invariants"/> still hold. To do so,
/// it remembers the pages that he has seen and the calls that the game has made to the backend.
/// </summary>
public sealed class InvariantChecker
{
    /// <summary>
    /// In frames: how long an invariant may be broken after a step, because of
    /// animations; how long it may be in a race; and how long the game may be busy.
    /// </summary>
    private const int Settling = 90, Moment = 60, Timeout = 60 * 30;

    /// <summary>In frames: how long an invariant may be broken on a bad connection, until lost messages have been sent again.</summary>
    private const int Repeating = 15 * 30;

    private const int Remembered = 5;

    private readonly World _world;
    private readonly GameGroup _games;
    private readonly Queue<HashSet<string>> _seen = new();
    private readonly Dictionary<object, (string Why, long Since)> _violations = [];
    private readonly HashSet<object> _asked = [];
    private readonly FlickerDetector _flicker;
    private RaceMotion? _motion;
    private Dictionary<string, int> _balances = [];

    public InvariantChecker(World world, GameGroup games)
    {
        (_world, _games) = (world, games);
        _flicker = new(world);
        // The match server has to be opened first, because it doesn't find this game's careers any more once the connection is watched.
        EmbeddedMatchServer.Open();
        // Checks a call when it is made, because by the time of the reply its IDs may belong to something else.
        FaultyBackend.Current.Asked += call =>
        {
            // A call that got lost is sent again, when the player may already be on another page, so it only counts the first time.
            if (_asked.Add(call)) Unseen.AddRange(Invariants.Unseen(this, call));
        };
        FaultyBackend.Current.Done += Book;
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) Errors.Add(line.Text);
        };
        world.FrameEnded += SeeRace;
        Remember();
    }

    /// <summary>What the backend calls since the last step were about, if the player hadn't seen it on any of the last pages.</summary>
    public List<string> Unseen { get; } = [];

    /// <summary>What the player has paid since the last step: for which call, in which currency or material, and how much.</summary>
    public List<(object Call, string Sign, int Amount)> Paid { get; } = [];

    /// <summary>What the player has received, but hasn't seen on any page yet: for which call, in which currency or material, and how much.</summary>
    public List<(object Call, string Sign, int Amount)> Won { get; } = [];

    /// <summary>The times on the page, each with whether it is running.</summary>
    public Dictionary<Label, bool> Clocks { get; } = [];

    public List<string> Errors { get; } = [];

    /// <summary>Movements of cars and camera that shouldn't happen, each kind once per race.</summary>
    public List<string> OddMoves { get; } = [];

    /// <summary>What was on screen too briefly after the last press; null if nothing was.</summary>
    public string? Momentary => _flicker.Find();

    /// <summary>
    /// How many steps were made since the last full check: more than one on a bad connection, where what was pressed may be done later.
    /// </summary>
    public int Steps { get; private set; }

    /// <summary>The page that was open before the last step.</summary>
    public UIScreen? Page { get; private set; }

    public List<UIDialogBox> Dialogs { get; } = [];

    public PitNotes Race { get; } = new();

    public Legibility Texts { get; } = new();

    /// <summary>The driver or engine whose name was beside the control that the player has just pressed; null if there was none.</summary>
    public (string Name, int Kind)? Meant { get; private set; }

    /// <summary>Call before a control is pressed; with null before a key.</summary>
    public void Press(Control? control)
    {
        Race.Press(control);
        Meant = control == null ? null : Invariants.NameBeside(control.Node);
        _flicker.Begin();
    }

    /// <summary>Call after the press. Runs the frames in which its effect shows.</summary>
    public void Follow() => _flicker.Follow();

    /// <summary>
    /// Returns a fault only once it has lasted for some time. It doesn't wait for that,
    /// because a race goes on meanwhile: the fault is looked at again after the next steps.
    /// </summary>
    /// <param name="frames">How many frames the fault has to last.</param>
    public string? IfItLasts(object invariant, string? reason, int frames = Moment)
    {
        // If the fault has changed, its time starts again.
        if (reason == null) _violations.Remove(invariant);
        else if (!_violations.TryGetValue(invariant, out var before) || before.Why != Walker.WithoutNumbers(reason)) _violations[invariant] = (Walker.WithoutNumbers(reason), Clock.Frame);
        else if (Clock.Frame - before.Since > frames) return reason;
        return null;
    }

    private void SeeRace()
    {
        if (!Game.IsActive() || UIManager.instance is not { currentScreen: SessionHUD, isScreenFadeActive: false } || Game.instance.sessionManager.hasSessionEnded) _motion = null;
        else
        {
            (_motion ??= new()).Look(Clock.RealDelta, _games.IsHardToHear);
            OddMoves.AddRange(_motion.News.Select(fault => fault.Say()));
        }
    }

    /// <summary>Whether this text was on one of the last pages.</summary>
    public bool HasSeen(string text) => _seen.Any(page => IsOn(page, text));

    /// <summary>Whether a text on one of the last pages matches, icons included.</summary>
    public bool HasSeen(Regex text) => _seen.Any(page => page.Any(text.IsMatch));

    /// <summary>Whether this text was on the page on which the player last pressed something.</summary>
    public bool Saw(string text) => IsOn(_seen.Last(), text);

    private static bool IsOn(HashSet<string> page, string text) => page.Any(seen => seen.Contains(text, StringComparison.OrdinalIgnoreCase));

    /// <returns>The first invariant that doesn't hold, and why.</returns>
    public string? Look()
    {
        string? broken = null;
        Steps++;
        if (FaultyBackend.Current.IsBad || _games.IsCutOff)
        {
            // In a race, the computer takes over from a player who doesn't answer, so his orders don't count any more.
            if (_games.IsCutOff) Race.Forget();
            broken = FirstBroken(onAnyLine: true);
            SeePage();
            return broken;
        }
        if (!_world.RunUntil(IsReady, Timeout)) return $"Nothing waits for ever: {UIManager.instance.currentScreenName} {Names(UIManager.instance.dialogBoxManager?.openDialogs ?? [])}";
        if (!_world.RunUntil(() => Services.Current.BackendCalls is { Open: 0, mRequestQueue.Count: 0 } || UIManager.instance.currentScreen is SessionHUD, Timeout))
            return $"Nobody asks the backend for ever: {UIManager.instance.currentScreenName}";
        _world.RunUntil(() => (broken = IsReady() ? FirstBroken() : null) == null, _games.IsHardToHear ? Repeating : Settling);
        // Each fault is reported only once.
        if (broken != null)
        {
            Race.Forget();
            Texts.Forget();
        }
        Remember();
        return broken;
    }

    /// <summary>Call if the player hasn't caused what has happened since the last step, so that it isn't checked.</summary>
    public void Forgive()
    {
        Remember();
        Won.Clear();
    }

    public static string Names(IEnumerable<UIDialogBox> dialogs) => string.Join(' ', dialogs.Select(dialog => dialog.GetType().Name));

    /// <summary>Whether the game is ready for the next step. A start has to end on a page, or with a dialog that says what to do.</summary>
    private bool IsReady() => _world.Quitting || UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: not null, dialogBoxManager: { } dialogs }
        && (App.instance.stateManager.currentState is PlayingAppState || dialogs.openDialogs.Count > 0)
        && !dialogs.openDialogs.Any(dialog => dialog is TalkingToPlayfabDialogBox or NoInternetConnectionDialogBox)
        // A dialog can't be answered while the wallet counts, nor just before a race.
        && (dialogs.openDialogs.Count == 0 || dialogs.openDialogs[^1].Node.Below<Control>(alsoInactive: false).Any(control => control.AcceptsInput));

    private string? FirstBroken(bool onAnyLine = false)
    {
        foreach (var invariant in Invariants.All)
            if ((invariant.OnAnyLine || !onAnyLine) && invariant.Broken(this) is { } reason) return $"{invariant.Says}: {reason}";
        return null;
    }

    private void SeePage()
    {
        _seen.Enqueue(Read());
        Page = UIManager.instance.currentScreen;
        Dialogs.Clear();
        Dialogs.AddRange(UIManager.instance.dialogBoxManager?.openDialogs ?? []);
    }

    private HashSet<string> Read() => [.. ScreenInspector.Labels.Where(label => _world.IsInSight(label.Node)).SelectMany(label => new[] { label.VisibleText, label.Text })];

    private void Remember()
    {
        SeePage();
        // While a dialog is open, the player still knows the pages that have led to it.
        while (Dialogs.Count == 0 && _seen.Count > Remembered) _seen.Dequeue();
        Unseen.Clear();
        Paid.Clear();
        Clocks.Clear();
        Steps = 0;
        Errors.Clear();
        OddMoves.Clear();
        _flicker.Begin();
        _balances = Invariants.Purse();
        Meant = null;
        Race.Follow();
    }

    private void Book(object call)
    {
        var balances = Invariants.Purse();
        foreach (var (sign, left) in balances)
            if (!IsTold(call) && _balances.TryGetValue(sign, out var before) && before != left) (before > left ? Paid : Won).Add((call, sign, Math.Abs(before - left)));
        _balances = balances;
    }

    /// <summary>
    /// Whether a text without amounts tells the player what the call does to
    /// his wallet: he starts a new career, or gets back the fee for a race.
    /// </summary>
    private static bool IsTold(object call) => call is ExecuteFunctionRequest { Function: var name }
        && (name.StartsWith(nameof(IAccountFunctions.ResetProgress)) || name.StartsWith(nameof(IRaceEntryFunctions.Championship_RefundRaceFees)));
}
