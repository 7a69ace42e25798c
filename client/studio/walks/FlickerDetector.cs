using System.Globalization;
using System.Numerics;
using System.Text.RegularExpressions;

/// <summary>
/// Watches each frame, and finds texts and controls that are on screen too briefly to be meant. On pages that change by themselves,
/// such as a race, only a flicker counts: something disappears or changes for a moment, and is then as before, without a reason.
/// </summary>
public sealed class FlickerDetector
{
    /// <summary>
    /// All in frames. <c>Short</c>: what is on screen for less counts as a flicker. <c>Followed</c>: how long
    /// the screen is watched after a press; <c>FollowedLive</c>: the same on pages that change by themselves.
    /// </summary>
    private const int Short = 6, Followed = 45, FollowedLive = 14;

    /// <summary>How far something has to move to count as moved, in the interface's units. Less may come from rounding.</summary>
    private const float Step = 4;

    private sealed record Snapshot(string Text, bool IsOpen, Vector2 Place);

    private readonly World _world;
    private readonly List<Dictionary<Node, Snapshot>> _frames = [];
    private (bool IsLive, int Width, int Height, int Part) _place;
    private string _news = "";

    public FlickerDetector(World world)
    {
        _world = world;
        world.FrameEnded += () =>
        {
            if (IsLive) Watch();
        };
    }

    private static bool IsLive => UIManager.instance?.currentScreen is SessionHUD or QualifyingScreen or BenchmarkScreen or LoginScreen;

    /// <summary>Which part of the scripted first race is shown. Each part cuts to another car, with other choices.</summary>
    private static int PartOfFilm => Game.IsActive() ? Game.instance.tutorialManager.sessionTutorialController.currentAnimationStage : 0;

    /// <summary>
    /// Whether changes on screen don't count now: a page is rearranged while
    /// something covers it, and on a bad connection replies come at any time.
    /// </summary>
    private static bool IsCovered => FaultyBackend.Current.IsBad || UIManager.instance is not { isScreenFadeActive: false } manager
        || manager.currentScreen is SessionHUD hud && (hud.cover.Node.ActiveSelf || !SessionCameraController.instance.GetCamera().Enabled);

    /// <summary>Call before a press. What is on screen now counts as having been there all the time.</summary>
    public void Begin()
    {
        _frames.Clear();
        Watch();
    }

    /// <summary>Runs and records the frames in which a press takes effect.</summary>
    public void Follow()
    {
        for (var left = IsLive ? FollowedLive : Followed; left > 0; left--)
        {
            _world.RunFrames(1);
            if (!IsLive) Watch();
        }
    }

    /// <returns>A text or control that was on screen too briefly; null if there was none.</returns>
    public string? Find() => _frames.SelectMany(frame => frame.Keys).Distinct().Select(Fault).FirstOrDefault(fault => fault != null);

    private void Watch()
    {
        var place = (IsLive, _world.Width, _world.Height, PartOfFilm);
        if (IsCovered || _place != place) _frames.Clear();
        _place = place;
        if (IsCovered || _world.IsPictureHeld) return;
        var (seen, news) = (See(), News());
        // When something new has happened, everything may change once, so earlier frames don't count.
        if (_frames.Count > 0 && (_news != news || HasClockShrunk(_frames[^1], seen))) _frames.RemoveRange(0, _frames.Count - 1);
        _news = news;
        _frames.Add(seen);
    }

    /// <summary>
    /// Describes what can change the whole screen at once. In a race, that is the flag and the order of the
    /// cars; elsewhere, which races can no longer be entered, and whether an amount of money is still counting.
    /// </summary>
    private static string News() => RaceDisplay.Race is { } race ? $"{race.Flag} {string.Join(' ', race.Standings.Select(car => car.Number))}" : !Game.IsActiveAndComplete() ? ""
        : $"{Array.Exists(Services.Current.Wallet, static figure => figure.IsCounting)} {string.Join(' ', Enum.GetValues<GameModes>().Where(static mode => Game.instance.raceQueueManager.GetTimeToEntry(mode) == 0))}";

    /// <summary>Everything on screen that can be read or pressed, and the lists that scroll.</summary>
    private Dictionary<Node, Snapshot> See()
    {
        var seen = new Dictionary<Node, Snapshot>();
        foreach (var root in ScreenInspector.Roots)
            if (root.FirstBelow<Canvas>() != null) Add(root, false);
        return seen;

        void Add(Node node, bool isInList)
        {
            // Skips what can change at any moment: members of a room, chat, commentary, and the names that move with the cars.
            if (node.Get<UILobbyMember>() != null || node.Get<PlayerChatEntry>() != null || node.Get<UISessionDriverTargetHUD>() != null || node.Get<UICommentaryFeedWidget>() != null) return;
            if (!node.Active || node.Rect.Fade == 0 || node.Get<Canvas>() is { Enabled: false } || node.Get<CanvasGroup>() is { Alpha: 0 }) return;
            var (label, control, bounds) = (node.Get<Label>(), node.Get<Control>(), node.Rect.PlaceInParent);
            var text = label?.VisibleText ?? node.Get<Icon>()?.Name ?? (node.Get<TyreSign>() is { } tyre ? $"tyre {(char)('A' + tyre.Compound)}" : "");
            // The position of a text is the end to which it is aligned, because its length may change.
            var x = label?.Horizontal switch { Align.Centre => bounds.MidX, Align.End => bounds.Right, _ => bounds.Left };
            var isList = node.Parent?.Get<ScrollView>() != null;
            // The content of a list counts even if it is scrolled out of view, because it has been there all the time.
            if ((text.Length > 0 || control != null || isList) && (isInList || _world.IsInSight(node))) seen[node] = new(text, control is not { AcceptsInput: false }, new(x, bounds.Top));
            foreach (var child in node.Children) Add(child, isInList || isList);
        }
    }

    /// <summary>Whether a time has become shorter, as from "10s" to "9s". Everything in a row with it then moves.</summary>
    private static bool HasClockShrunk(Dictionary<Node, Snapshot> before, Dictionary<Node, Snapshot> now) =>
        now.Any(seen => before.GetValueOrDefault(seen.Key) is { } last && last.Text.Length != seen.Value.Text.Length && Invariants.Time().IsMatch(last.Text) && Invariants.Time().IsMatch(seen.Value.Text));

    /// <summary>
    /// Finds a flicker of one text or control. On pages that change by themselves, only something that was there before
    /// and comes back unchanged counts; on other pages, also what is only shown for a moment, or a number that jumps back.
    /// </summary>
    private string? Fault(Node node) => IsLive ? Fault(node, IsAlike, static (before, _, after) => before != null && IsAlike(before, after))
        : Fault(node, IsSame, static (before, now, after) => !IsOnItsWay(before, now, after)) ?? Fault(node, IsAlike, IsAwayAndBack);

    private string? Fault(Node node, Func<Snapshot?, Snapshot?, bool> isSame, Func<Snapshot?, Snapshot?, Snapshot?, bool> isFault)
    {
        var looks = new List<(Snapshot? Look, int Frames)>();
        foreach (var frame in _frames)
        {
            var now = frame.GetValueOrDefault(node);
            if (looks.Count > 0 && isSame(looks[^1].Look, now)) looks[^1] = (looks[^1].Look, looks[^1].Frames + 1);
            else looks.Add((now, 1));
        }
        // A short state only counts between two longer ones, because something that moves changes all the time.
        // The first state may be short, because it began before the recording. What is gone afterwards
        // doesn't count, because it may have shown a press on a page that is being left.
        for (var i = 1; i < looks.Count - 1; i++)
            if (looks[i].Frames < Short && (i == 1 || looks[i - 1].Frames >= Short) && looks[i + 1].Frames >= Short && (looks[i - 1].Look == null || looks[i + 1].Look != null)
                && isFault(looks[i - 1].Look, looks[i].Look, looks[i + 1].Look))
                return $"{UIManager.instance.currentScreenName} {ScreenInspector.PathOf(node)}{Walks.Example}{Describe(looks[i - 1].Look)}, for {looks[i].Frames} frames {Describe(looks[i].Look)}, then {Describe(looks[i + 1].Look)}";
        return null;
    }

    private static bool IsSame(Snapshot? one, Snapshot? other) => one == null || other == null ? one == other
        : one.IsOpen == other.IsOpen && Vector2.Distance(one.Place, other.Place) < Step && (one.Text == other.Text || Counts(one.Text) && Counts(other.Text));

    /// <summary>Whether text and state are the same, wherever they are on screen.</summary>
    private static bool IsAlike(Snapshot? one, Snapshot? other) => (one?.Text, one?.IsOpen) == (other?.Text, other?.IsOpen);

    /// <summary>
    /// Whether the second state is only a transition from the first to the third: the control
    /// slides, or its position and the rest of its state change one shortly after the other.
    /// </summary>
    private static bool IsOnItsWay(Snapshot? before, Snapshot? now, Snapshot? after) => before != null && now != null && after != null
        && (now.Text == before.Text || now.Text == after.Text) && (now.IsOpen == before.IsOpen || now.IsOpen == after.IsOpen)
        && Vector2.Distance(now.Place, before.Place) + Vector2.Distance(now.Place, after.Place) < Vector2.Distance(before.Place, after.Place) + Step;

    public static bool Counts(string text) => text.Any(char.IsDigit);

    /// <summary>
    /// Whether a number has jumped away and back. When it counts, it goes one way; when a
    /// clock is set anew, or an amount has run out, it doesn't come back to where it was.
    /// </summary>
    private static bool IsAwayAndBack(Snapshot? before, Snapshot? now, Snapshot? after) =>
        before != null && now != null && after != null && Counts(before.Text) && Counts(now.Text) && Counts(after.Text)
        && Way(now.Text, after.Text) / Way(before.Text, now.Text) is > -2 and < -.5;

    private static double Way(string from, string to) => Numbers(to).Zip(Numbers(from), static (a, b) => a - b).FirstOrDefault(static way => way != 0);

    /// <summary>The numbers in a text, in the format of the player's language.</summary>
    private static IEnumerable<double> Numbers(string text) => Regex.Matches(text.Replace($"{Localisation.NumberGroupSeparator}", "").Replace(Localisation.numberFormatter.NumberDecimalSeparator, "."), @"(\d+(?:\.\d+)?)([KMB]?)")
        .Select(static number => double.Parse(number.Groups[1].Value, CultureInfo.InvariantCulture) * Math.Pow(1000, " KMB".IndexOf(number.Groups[2].Value.PadLeft(1)[0])));

    private static string Describe(Snapshot? look) => look == null ? "nothing" : $"\"{look.Text}\"{(look.IsOpen ? "" : " closed")} at {look.Place.X:0} {look.Place.Y:0}";
}
