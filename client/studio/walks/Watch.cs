using System.Text.RegularExpressions;
using Career;

/// <summary>
/// Looks over a player's shoulder: remembers what he has seen, hears what the game asks the backend for, and finds out after each
/// of his steps whether everything still holds.
/// </summary>
public sealed class Watch
{
    /// <summary>In frames. Whatever isn't true by then was no matter of an animation, and who waits longer waits in vain.</summary>
    private const int Settling = 90, Moment = 60, Patience = 60 * 30;

    /// <summary>What gets lost on the line is said again.</summary>
    private const int Repeating = 15 * 30;

    private const int Remembered = 5;

    private readonly World _world;
    private readonly Company _company;
    private readonly Queue<HashSet<string>> _seen = new();
    private readonly Dictionary<object, (string Why, long Since)> _wrong = [];
    private readonly HashSet<object> _asked = [];
    private readonly Moments _moments;
    private RaceMotion? _motion;
    private Dictionary<string, int> _purse = [];

    public Watch(World world, Company company)
    {
        (_world, _company) = (world, company);
        _moments = new(world);
        // Behind a line that is listened to, it doesn't find the careers of this game.
        OwnMatchServer.Open();
        // At once: by the time of the answer somebody else may have that number.
        Line.Current.Asked += call =>
        {
            // What the line has lost is sent again, wherever the player is by then.
            if (_asked.Add(call)) Unseen.AddRange(Truths.Unseen(this, call));
        };
        Line.Current.Done += Book;
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) Errors.Add(line.Text);
        };
        world.Passed += SeeRace;
        Remember();
    }

    /// <summary>What the backend was asked about since the last step, though it was on none of the last pages.</summary>
    public List<string> Unseen { get; } = [];

    /// <summary>What the backend has taken for it, call by call.</summary>
    public List<(object Call, string Sign, int Amount)> Paid { get; } = [];

    /// <summary>What has come in and nobody has told him yet.</summary>
    public List<(object Call, string Sign, int Amount)> Won { get; } = [];

    /// <summary>Whether a time that stands there runs.</summary>
    public Dictionary<Label, bool> Clocks { get; } = [];

    public List<string> Errors { get; } = [];

    /// <summary>What has moved in a race as nothing does; each once in a race.</summary>
    public List<string> OddMoves { get; } = [];

    /// <summary>What nobody could read after the last press.</summary>
    public string? Momentary => _moments.Find();

    /// <summary>More than one while the line is bad: what was pressed then may be done later.</summary>
    public int Steps { get; private set; }

    /// <summary>As it was before the last step.</summary>
    public UIScreen? Page { get; private set; }

    public List<UIDialogBox> Dialogs { get; } = [];

    public PitNotes Race { get; } = new();

    public Legibility Texts { get; } = new();

    /// <summary>The driver or engine beside whom he has just pressed something.</summary>
    public (string Name, int Kind)? Meant { get; private set; }

    /// <summary>Somebody is about to.</summary>
    public void Press(Control? control)
    {
        Race.Press(control);
        Meant = control == null ? null : Truths.NameBeside(control.Node);
        _moments.Begin();
    }

    /// <summary>He has, and sees what comes of it.</summary>
    public void Follow() => _moments.Follow();

    /// <summary>A race goes on meanwhile: what may come right in a moment is looked at again after the next steps, and nobody waits for it.</summary>
    /// <param name="frames">Longer for what takes its time.</param>
    public string? IfItLasts(object truth, string? why, int frames = Moment)
    {
        // What has changed since comes right in a moment of its own.
        if (why == null) _wrong.Remove(truth);
        else if (!_wrong.TryGetValue(truth, out var before) || before.Why != Walker.WithoutNumbers(why)) _wrong[truth] = (Walker.WithoutNumbers(why), Clock.Frame);
        else if (Clock.Frame - before.Since > frames) return why;
        return null;
    }

    private void SeeRace()
    {
        if (!Game.IsActive() || UIManager.instance is not { currentScreen: SessionHUD, isScreenFadeActive: false } || Game.instance.sessionManager.hasSessionEnded) _motion = null;
        else
        {
            (_motion ??= new()).Look(Clock.RealDelta, _company.IsHardToHear);
            OddMoves.AddRange(_motion.News.Select(fault => fault.Say()));
        }
    }

    /// <summary>Whether it stood on one of the last pages.</summary>
    public bool HasSeen(string text) => _seen.Any(page => IsOn(page, text));

    /// <summary>The same of a text with its signs.</summary>
    public bool HasSeen(Regex text) => _seen.Any(page => page.Any(text.IsMatch));

    /// <summary>Whether it stood where he pressed last.</summary>
    public bool Saw(string text) => IsOn(_seen.Last(), text);

    private static bool IsOn(HashSet<string> page, string text) => page.Any(seen => seen.Contains(text, StringComparison.OrdinalIgnoreCase));

    /// <returns>The first truth that doesn't hold, and why.</returns>
    public string? Look()
    {
        string? broken = null;
        Steps++;
        if (Line.Current.IsBad || _company.IsCutOff)
        {
            // Whoever is silent in a race is driven for.
            if (_company.IsCutOff) Race.Forget();
            broken = FirstBroken(onAnyLine: true);
            SeePage();
            return broken;
        }
        if (!_world.Until(Stands, Patience)) return $"Nothing waits for ever: {UIManager.instance.currentScreenName} {Names(UIManager.instance.dialogBoxManager?.openDialogs ?? [])}";
        if (!_world.Until(() => Services.Current.BackendCalls is { Open: 0, mRequestQueue.Count: 0 } || UIManager.instance.currentScreen is SessionHUD, Patience))
            return $"Nobody asks the backend for ever: {UIManager.instance.currentScreenName}";
        _world.Until(() => (broken = Stands() ? FirstBroken() : null) == null, _company.IsHardToHear ? Repeating : Settling);
        // Each fault is told once.
        if (broken != null)
        {
            Race.Forget();
            Texts.Forget();
        }
        Remember();
        return broken;
    }

    /// <summary>What has happened since the last step was no player's deed.</summary>
    public void Forgive()
    {
        Remember();
        Won.Clear();
    }

    public static string Names(IEnumerable<UIDialogBox> dialogs) => string.Join(' ', dialogs.Select(dialog => dialog.GetType().Name));

    /// <summary>A start ends at home, or with a word that tells what to do.</summary>
    private bool Stands() => _world.Quitting || UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: not null, dialogBoxManager: { } dialogs }
        && (App.instance.stateManager.currentState is PlayingAppState || dialogs.openDialogs.Count > 0)
        && !dialogs.openDialogs.Any(dialog => dialog is TalkingToPlayfabDialogBox or NoInternetConnectionDialogBox)
        // It is closed while a wallet counts, and just before a race.
        && (dialogs.openDialogs.Count == 0 || dialogs.openDialogs[^1].Node.Below<Control>(alsoInactive: false).Any(control => control.Reacts));

    private string? FirstBroken(bool onAnyLine = false)
    {
        foreach (var truth in Truths.All)
            if ((truth.OnAnyLine || !onAnyLine) && truth.Broken(this) is { } why) return $"{truth.Says}: {why}";
        return null;
    }

    private void SeePage()
    {
        _seen.Enqueue(Read());
        Page = UIManager.instance.currentScreen;
        Dialogs.Clear();
        Dialogs.AddRange(UIManager.instance.dialogBoxManager?.openDialogs ?? []);
    }

    private HashSet<string> Read() => [.. Sight.Labels.Where(label => _world.IsInSight(label.Node)).SelectMany(label => new[] { label.VisibleText, label.Text })];

    private void Remember()
    {
        SeePage();
        // Whatever has led to a question is known until it is answered.
        while (Dialogs.Count == 0 && _seen.Count > Remembered) _seen.Dequeue();
        Unseen.Clear();
        Paid.Clear();
        Clocks.Clear();
        Steps = 0;
        Errors.Clear();
        OddMoves.Clear();
        _moments.Begin();
        _purse = Truths.Purse();
        Meant = null;
        Race.Follow();
    }

    private void Book(object call)
    {
        var purse = Truths.Purse();
        foreach (var (sign, left) in purse)
            if (!IsTold(call) && _purse.TryGetValue(sign, out var before) && before != left) (before > left ? Paid : Won).Add((call, sign, Math.Abs(before - left)));
        _purse = purse;
    }

    /// <summary>In words: he has as much then as at the beginning, or gets back what a race has cost.</summary>
    private static bool IsTold(object call) => call is ExecuteFunctionRequest { Function: var name }
        && (name.StartsWith(nameof(IAccountFunctions.ResetProgress)) || name.StartsWith(nameof(IRaceEntryFunctions.Championship_RefundRaceFees)));
}
