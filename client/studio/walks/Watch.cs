using Career;

/// <summary>
/// Looks over a player's shoulder: remembers what he has seen, hears what the game asks the backend for, and finds out after each
/// of his steps whether everything still holds.
/// </summary>
public sealed class Watch
{
    /// <summary>In frames. Whatever isn't true by then was no matter of an animation, and who waits longer waits in vain.</summary>
    private const int Settling = 90, Moment = 30, Patience = 60 * 30;

    private const int Remembered = 4;

    private readonly World _world;
    private readonly Queue<HashSet<string>> _seen = new();
    private readonly Dictionary<object, long> _wrongSince = [];

    public Watch(World world)
    {
        _world = world;
        // Behind a line that is listened to, it doesn't find the careers of this game.
        OwnMatchServer.Open();
        Line.Current.Asked += Asked.Add;
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) Errors.Add(line.Text);
        };
        Remember();
    }

    /// <summary>Since the last step.</summary>
    public List<ExecuteFunctionRequest> Asked { get; } = [];

    public List<string> Errors { get; } = [];

    /// <summary>As it was before the last step.</summary>
    public UIScreen? Page { get; private set; }

    public List<UIDialogBox> Dialogs { get; } = [];

    /// <summary>What the backend had in the player's purse then.</summary>
    public Dictionary<CurrencyType, int> Purse { get; private set; } = [];

    public PitNotes Race { get; } = new();

    /// <summary>A race goes on meanwhile: what may come right in a moment is looked at again after the next steps, and nobody waits for it.</summary>
    public string? IfItLasts(object truth, string? why)
    {
        if (why == null) _wrongSince.Remove(truth);
        else if (!_wrongSince.TryAdd(truth, Clock.Frame) && Clock.Frame - _wrongSince[truth] > Moment) return why;
        return null;
    }

    /// <summary>Whether it stood on one of the last pages.</summary>
    public bool HasSeen(string text) => _seen.Any(page => page.Any(seen => seen.Contains(text, StringComparison.OrdinalIgnoreCase)));

    /// <returns>The first truth that doesn't hold, and why.</returns>
    public string? Look()
    {
        if (Line.Current.IsBad)
        {
            Remember(keep: true);
            return null;
        }
        if (!_world.Until(IsAnswered, Patience)) return $"Nothing waits for ever: {UIManager.instance.currentScreenName} {Names(UIManager.instance.dialogBoxManager.openDialogs)}";
        string? broken = null;
        _world.Until(() => !IsAnswered() || (broken = FirstBroken()) == null, Settling);
        // Each fault is told once.
        if (broken != null) Race.Forget();
        Remember();
        return broken;
    }

    /// <summary>What has happened since the last step was no player's deed.</summary>
    public void Forgive() => Remember();

    public static string Names(IEnumerable<UIDialogBox> dialogs) => string.Join(' ', dialogs.Select(dialog => dialog.GetType().Name));

    private bool IsAnswered() => _world.Quitting || UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: not null, dialogBoxManager: { } dialogs }
        && !dialogs.openDialogs.Any(dialog => dialog is TalkingToPlayfabDialogBox or NoInternetConnectionDialogBox);

    private string? FirstBroken()
    {
        foreach (var truth in Truths.All)
            if (truth.Broken(this) is { } why) return $"{truth.Says}: {why}";
        return null;
    }

    private void Remember(bool keep = false)
    {
        if (_seen.Count == Remembered) _seen.Dequeue();
        _seen.Enqueue([.. Sight.Labels.Where(label => _world.IsInSight(label.Node)).Select(label => label.VisibleText)]);
        if (keep) return;
        Asked.Clear();
        Errors.Clear();
        Page = UIManager.instance.currentScreen;
        Dialogs.Clear();
        Dialogs.AddRange(UIManager.instance.dialogBoxManager?.openDialogs ?? []);
        Purse = Truths.Purse();
        Race.Follow();
    }
}
