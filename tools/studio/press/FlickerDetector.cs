using System.Globalization;
using System.Numerics;
using System.Text.RegularExpressions;

/// <summary>
/// Watches each frame, and finds texts and controls that flicker: they appear or change only
/// for a moment. Some pages, such as that of a race, change all the time. There, something only
/// counts as flicker if it disappears or changes for a moment, and is then the same as before.
/// </summary>
public sealed class FlickerDetector
{
    /// <summary>
    /// All in frames. <c>MinStableFrames</c>: a state that lasts for less counts as a flicker.
    /// <c>FramesToWatch</c>: how long the screen is watched after a press.
    /// <c>FramesToWatchOnSelfUpdatingPage</c>: the same on pages that change by themselves, such as a race.
    /// </summary>
    private const int MinStableFrames = 6, FramesToWatch = 45, FramesToWatchOnSelfUpdatingPage = 14;

    /// <summary>
    /// How far something has to move to count as moved, in the interface's units. Less may come from rounding.
    /// </summary>
    private const float Step = 4;

    private sealed record Snapshot(string Text, bool IsOpen, Vector2 Position);

    private readonly World _world;
    private readonly List<Dictionary<Node, Snapshot>> _recordedFrames = [];
    private (bool IsLive, int Width, int Height, int Part) _previousWindowAndPage;
    private string _previousGameState = "";

    public FlickerDetector(World world)
    {
        _world = world;
        world.FrameEnded += () =>
        {
            if (IsPageSelfUpdating) RecordFrame();
        };
    }

    private static bool IsPageSelfUpdating =>
        UIManager.instance?.currentScreen is SessionHUD or QualifyingScreen or BenchmarkScreen or LoginScreen;

    /// <summary>
    /// The part of the scripted first race that is on screen. Frames of different
    /// parts can't be compared, because each part shows another car.
    /// </summary>
    private static int CurrentStageOfFirstRace => Game.IsActive()
        ? Game.instance.tutorialManager.sessionTutorialController.currentAnimationStage
        : 0;

    /// <summary>
    /// Whether changes on screen are ignored now: while the page is covered, because it may be
    /// rearranged, and on a bad connection, because a reply can change the page at any time.
    /// </summary>
    private static bool ShouldIgnoreChanges => FaultyBackend.Current.IsFaulty
        || UIManager.instance is not { isScreenFadeActive: false } manager
        || (manager.currentScreen is SessionHUD hud
            && (hud.sceneCover.Node.IsSelfActive || !SessionCameraController.instance.GetCamera().Enabled));

    /// <summary>
    /// Forgets all recorded frames, and records what is on screen now. Call before
    /// a press, so that only its effects are checked for flicker.
    /// </summary>
    public void Restart()
    {
        _recordedFrames.Clear();
        RecordFrame();
    }

    /// <summary>Runs and records the frames in which a press takes effect.</summary>
    public void RunAndRecordFrames()
    {
        for (var left = IsPageSelfUpdating ? FramesToWatchOnSelfUpdatingPage : FramesToWatch; left > 0; left--)
        {
            _world.RunFrames(1);
            if (!IsPageSelfUpdating) RecordFrame();
        }
    }

    /// <returns>A text or control that was on screen too briefly; null if there was none.</returns>
    public string? FindFirstFlicker() => _recordedFrames.SelectMany(frame => frame.Keys).Distinct().Select(FindFlicker)
        .FirstOrDefault(fault => fault != null);

    private void RecordFrame()
    {
        var place = (IsPageSelfUpdating, _world.Width, _world.Height, CurrentStageOfFirstRace);
        if (ShouldIgnoreChanges || _previousWindowAndPage != place) _recordedFrames.Clear();
        _previousWindowAndPage = place;
        if (ShouldIgnoreChanges || _world.IsDisplayFrozen) return;
        var snapshot = TakeSnapshot();
        var gameState = DescribeGameState();
        // Forgets the earlier frames when the game's state has
        // changed, because everything on screen may then change once.
        if (_recordedFrames.Count > 0
            && (_previousGameState != gameState || HasTimeTextChangedLength(_recordedFrames[^1], snapshot)))
            _recordedFrames.RemoveRange(0, _recordedFrames.Count - 1);
        _previousGameState = gameState;
        _recordedFrames.Add(snapshot);
    }

    /// <summary>
    /// Describes the state of the game on which the whole screen depends. In a race, this is the flag and the order of
    /// the cars; elsewhere, which races can be entered, and whether an amount of money is still counting up or down.
    /// </summary>
    private static string DescribeGameState()
    {
        if (RaceHudUtility.Race is { } race)
            return $"{race.Flag} {string.Join(' ', race.Standings.Select(car => car.Number))}";
        if (!Game.IsLoaded) return "";
        var isAnyBalanceAnimating =
            Array.Exists(Services.Current.DisplayedBalances, static animatedBalance => animatedBalance.IsAnimating);
        var openRaces = Enum.GetValues<GameModes>()
            .Where(static mode => Game.instance.raceQueueManager.GetSecondsUntilEntryOpens(mode) == 0);
        return $"{isAnyBalanceAnimating} {string.Join(' ', openRaces)}";
    }

    /// <summary>Everything on screen that can be read or pressed, and the lists that scroll.</summary>
    private Dictionary<Node, Snapshot> TakeSnapshot()
    {
        var snapshots = new Dictionary<Node, Snapshot>();
        foreach (var root in ScreenContentReader.RootNodes)
            if (root.GetFirstBelow<Canvas>() != null)
                Add(root, false);
        return snapshots;

        void Add(Node node, bool isInList)
        {
            // Skips what can change at any moment: members of a room,
            // chat, commentary, and the names that move with the cars.
            if (node.Get<UILobbyMember>() != null || node.Get<PlayerChatEntry>() != null
                || node.Get<UISessionDriverTargetHUD>() != null || node.Get<UICommentaryFeedWidget>() != null)
                return;
            if (!node.Active || node.Rect.Opacity == 0 || node.Get<Canvas>() is { Enabled: false }
                || node.Get<CanvasGroup>() is { Alpha: 0 })
                return;
            var label = node.Get<Label>();
            var control = node.Get<Control>();
            var bounds = node.Rect.AreaInParent;
            var text = label?.VisibleText ?? node.Get<Icon>()?.Name
                ?? (node.Get<TyreIcon>() is { } tyre ? $"tyre {(char)('A' + tyre.Compound)}" : "");
            // Measures a text's position at the side to which it is aligned, because its length may change.
            var x = label?.Horizontal switch
            {
                Align.Centre => bounds.MidX, Align.End => bounds.Right, _ => bounds.Left
            };
            var isList = node.Parent?.Get<ScrollView>() != null;
            // Includes rows of a list that are scrolled out of view.
            // Otherwise, a row would seem to be new when it scrolls into view.
            if ((text.Length > 0 || control != null || isList) && (isInList || _world.IsMiddleVisible(node)))
                snapshots[node] = new(text, control is not { AcceptsInput: false }, new(x, bounds.Top));
            foreach (var child in node.Children) Add(child, isInList || isList);
        }
    }

    /// <summary>
    /// Whether the text of a time has become shorter, as from "10s" to "9s". Everything beside it then moves.
    /// </summary>
    private static bool HasTimeTextChangedLength(Dictionary<Node, Snapshot> previousFrame,
        Dictionary<Node, Snapshot> now) =>
        now.Any(nodeSnapshot => previousFrame.GetValueOrDefault(nodeSnapshot.Key) is { } last
            && last.Text.Length != nodeSnapshot.Value.Text.Length
            && GameInvariants.Time().IsMatch(last.Text) && GameInvariants.Time().IsMatch(nodeSnapshot.Value.Text));

    /// <summary>
    /// Finds a flicker of one text or control: a change that is undone a moment later. On pages that don't change by
    /// themselves, also reports what appears only for a moment, and numbers that jump to another value and back.
    /// </summary>
    private string? FindFlicker(Node node) => IsPageSelfUpdating
        ? FindFlicker(node, HasSameContent,
            static (previous, _, next) => previous != null && HasSameContent(previous, next))
        : FindFlicker(node, IsSame, static (previous, now, next) => !IsInTransition(previous, now, next))
        ?? FindFlicker(node, HasSameContent, HasJumpedBack);

    private string? FindFlicker(Node node, Func<Snapshot?, Snapshot?, bool> isSame,
        Func<Snapshot?, Snapshot?, Snapshot?, bool> isFault)
    {
        var states = new List<(Snapshot? Look, int Frames)>();
        foreach (var frame in _recordedFrames)
        {
            var now = frame.GetValueOrDefault(node);
            if (states.Count > 0 && isSame(states[^1].Look, now))
                states[^1] = (states[^1].Look, states[^1].Frames + 1);
            else
                states.Add((now, 1));
        }
        // Reports a state that lasts for only a few frames between two longer states. If the state before
        // it is the first one recorded, it may be short, too, because it may have begun earlier. Doesn't
        // report things that move, because they have many short states in a row. Doesn't report a control
        // that changes just before it disappears either, because this may show that it was pressed.
        for (var i = 1; i < states.Count - 1; i++)
            if (states[i].Frames < MinStableFrames && (i == 1 || states[i - 1].Frames >= MinStableFrames)
                && states[i + 1].Frames >= MinStableFrames && (states[i - 1].Look == null || states[i + 1].Look != null)
                && isFault(states[i - 1].Look, states[i].Look, states[i + 1].Look))
                return
                    $"{UIManager.instance.currentScreenName} {ScreenContentReader.GetPath(node)}{RandomInputTestRunner.ExampleSeparator}{Describe(states[i - 1].Look)}, for {states[i].Frames} frames {Describe(states[i].Look)}, then {Describe(states[i + 1].Look)}";
        return null;
    }

    private static bool IsSame(Snapshot? one, Snapshot? other) => one == null || other == null
        ? one == other
        : one.IsOpen == other.IsOpen && Vector2.Distance(one.Position, other.Position) < Step
        && (one.Text == other.Text || (HasDigit(one.Text) && HasDigit(other.Text)));

    /// <summary>Whether both snapshots have the same text and accept input alike. Their positions may differ.</summary>
    private static bool HasSameContent(Snapshot? one, Snapshot? other) =>
        (one?.Text, one?.IsOpen) == (other?.Text, other?.IsOpen);

    /// <summary>
    /// Whether <paramref name="now"/> is only a step on the way from the previous
    /// state to the next one. Its position then lies between theirs, and everything
    /// else about it is already as in the next state, or still as in the previous one.
    /// </summary>
    private static bool IsInTransition(Snapshot? previous, Snapshot? now, Snapshot? next) => previous != null
        && now != null && next != null
        && (now.Text == previous.Text || now.Text == next.Text)
        && (now.IsOpen == previous.IsOpen || now.IsOpen == next.IsOpen)
        && Vector2.Distance(now.Position, previous.Position) + Vector2.Distance(now.Position, next.Position)
        < Vector2.Distance(previous.Position, next.Position) + Step;

    public static bool HasDigit(string text) => text.Any(char.IsDigit);

    /// <summary>
    /// Whether a number has jumped to another value and back. A number that only counts up
    /// or down, or that is reset, doesn't return to its earlier value.
    /// </summary>
    private static bool HasJumpedBack(Snapshot? previous, Snapshot? now, Snapshot? next) =>
        previous != null && now != null && next != null && HasDigit(previous.Text) && HasDigit(now.Text)
        && HasDigit(next.Text)
        && GetNumberChange(now.Text, next.Text) / GetNumberChange(previous.Text, now.Text) is > -2 and < -.5;

    private static double GetNumberChange(string from, string to) => ParseNumbers(to)
        .Zip(ParseNumbers(from), static (a, b) => a - b).FirstOrDefault(static change => change != 0);

    /// <summary>The numbers in a text, in the format of the player's language.</summary>
    private static IEnumerable<double> ParseNumbers(string text) =>
        Regex.Matches(text.Replace($"{Localisation.NumberGroupSeparator}", "")
                .Replace(Localisation.numberFormatter.NumberDecimalSeparator, "."), @"(\d+(?:\.\d+)?)([KMB]?)")
            .Select(static number => double.Parse(number.Groups[1].Value, CultureInfo.InvariantCulture)
                * Math.Pow(1000, " KMB".IndexOf(number.Groups[2].Value.PadLeft(1)[0])));

    private static string Describe(Snapshot? snapshot)
    {
        if (snapshot == null) return "nothing";
        var state = snapshot.IsOpen ? "" : " closed";
        return $"\"{snapshot.Text}\"{state} at {snapshot.Position.X:0} {snapshot.Position.Y:0}";
    }
}
