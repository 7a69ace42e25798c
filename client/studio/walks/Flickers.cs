using System.Globalization;
using System.Numerics;

/// <summary>
/// Watches each frame of the pages on which something goes on whatever anybody presses. What changes there may well be true; what was there
/// too shortly to be read is not.
/// </summary>
public sealed class Flickers
{
    /// <summary>In frames.</summary>
    private const int Short = 6, Blink = 2;

    /// <summary>In units. Less is only the rounding to whole ones.</summary>
    private const float Step = 4;

    /// <summary>Of a bar, or of a tyre.</summary>
    private const float Share = .05f;

    /// <summary>Nobody sees less of what fades.</summary>
    private const float Faint = .1f;

    private readonly record struct Look(string Text, int Sign = 0, float Amount = 0, bool IsOpen = true, Vector2 Place = default);

    /// <summary>What can be read in one place, or of one car in whichever row that is.</summary>
    private sealed class Part
    {
        public required Node Node;

        /// <summary>What stood there before, then shortly, and now.</summary>
        public Look? Before, Passing, Now;
        public int Frames = Short, Passed, Changes;
        public long Seen, Since;

        /// <summary>Of the car that it tells of.</summary>
        public Part? Row;

        /// <summary>What fades is leaving already.</summary>
        public bool Fades;
    }

    private readonly World _world;
    private readonly Dictionary<(object Of, int Path), Part> _parts = [];
    private readonly HashSet<string> _told = [];
    private int _order;
    private long _ordered;
    private Part? _row;
    private Vector2 _size;
    private bool _isNew, _isNewOrder;

    public Flickers(World world)
    {
        _world = world;
        world.Passed += Follow;
    }

    /// <summary>What nobody could read, once.</summary>
    public string? Found { get; private set; }

    /// <summary>Whatever stands there has been there all the time.</summary>
    public void Begin()
    {
        _parts.Clear();
        (_isNew, Found) = (true, null);
    }

    private void Follow()
    {
        // Below a cover all is put in its place, and so it is when a race comes out from behind a dialog.
        if (UIManager.instance is not { currentScreen: SessionHUD { cover.Node.ActiveSelf: false } or QualifyingScreen, isScreenFadeActive: false, isChangingScreen: false } manager || Line.Current.IsBad
            || manager.currentScreen is SessionHUD && !SessionCameraController.instance.GetCamera().Enabled)
        {
            _parts.Clear();
            _isNew = true;
            return;
        }
        if (_world.IsPictureHeld) return;
        // A page finds its places anew in another window.
        if (_size != (_size = manager.currentScreen.Node.Rect.Size))
        {
            _parts.Clear();
            _isNew = true;
        }
        var order = new HashCode();
        order.Add(RaceDisplay.Race?.Flag);
        foreach (var car in RaceDisplay.Race?.Standings ?? [])
            order.Add((car.Number, car.IsFollowed && RaceDisplay.IsScripted,
                car.IsPlayers ? (car.Orders!.HasPassedPits, car.Orders.CanCancelPit, car.IsOut || car.HasFinished, car.EngineMode) : default));
        // One call may come right after another.
        foreach (var call in (manager.currentScreen as SessionHUD)?.sessionDriverWidgets.SelectMany(console => console.radioMessages) ?? []) order.Add(call.messageText.Text);
        if (_order != (_order = order.ToHashCode())) _ordered = Clock.Frame;
        // What pops up can be seen a frame later.
        _isNewOrder = Clock.Frame - _ordered <= 1;
        See(manager.currentScreen.Node, null, 0, 1);
        foreach (var part in _parts.Values)
            if (part.Seen != Clock.Frame) Note(part, null);
        _isNew = false;
    }

    private void See(Node node, string? car, int path, float alpha)
    {
        if (!node.ActiveSelf || (alpha *= node.Rect.Fade) < Faint) return;
        var (look, align, isRow) = ((Look?)null, Align.Start, false);
        foreach (var component in node.Components)
            switch (component)
            {
                case Canvas { Enabled: false }: return;
                case CanvasGroup group: if ((alpha *= group.Alpha) < Faint) return; break;
                case Label { Text.Length: > 0 } label: (look, align) = (new(label.Text), label.Horizontal); break;
                case Icon { Name.Length: > 0 } icon: look = new(icon.Name); break;
                case TyreSign tyre: look = new("", tyre.Compound, tyre.Left); break;
                case LogoSign logo: look = new("", logo.Look.GetHashCode()); break;
                case Bar bar: look = new("", Amount: bar.Value); break;
                case Control control: look = new("", IsOpen: control.Reacts); break;
                case SessionHUDStandingsEntry row: (car, isRow) = ($"{row.driverNameLabel.Text} {row.vehicle?.Number}", true); break;
                case SessionHUDTeamEntry row: (car, isRow) = (row.teamNameLabel.Text, true); break;
                case UISessionDriverTargetInfo row: (car, isRow) = ($"{row.driverNameLabel.Text} {row.vehicle?.Number}", true); break;
                case UIFollowedCarWidget row: (car, isRow) = (row.helper.driverNameLabel.Text, true); break;
            }
        if (isRow) (path, look) = (node.Name.GetHashCode(), look ?? new(""));
        if (look is { } seen)
        {
            var place = node.Rect.PlaceInParent;
            // A text stands at one end of its room, however long that is; a row stands where its car does.
            if (!isRow) seen = seen with { Place = new(align switch { Align.Centre => place.MidX, Align.End => place.Right, _ => place.Left }, place.Top) };
            if (!_parts.TryGetValue(((object?)car ?? node, path), out var part)) _parts[((object?)car ?? node, path)] = part = new() { Node = node };
            else if (part.Seen == Clock.Frame) Tell(part, "stands there twice", $"{car}");
            (part.Node, part.Fades) = (node, alpha < .5f);
            if (part.Seen != Clock.Frame - 1) part.Since = _isNew ? Clock.Frame - 2 * Short : Clock.Frame;
            if (isRow) _row = part;
            else part.Row = _row;
            if (_isNew) part.Now = seen;
            else Note(part, seen);
            part.Seen = Clock.Frame;
        }
        for (var i = 0; i < node.Children.Count; i++) See(node.Children[i], car, car == null ? 0 : path * 31 + i + 1, alpha);
        if (isRow) _row = null;
    }

    private void Note(Part part, Look? now)
    {
        if (IsSame(part.Now, now))
        {
            part.Now = now;
            if (++part.Frames != Short) return;
            if (part.Changes == 2 && IsFault(part)) Tell(part, "flickers", $"{Say(part.Before)}, then {Say(part.Passing)}, then {Say(part.Now)}");
            part.Changes = 0;
            return;
        }
        if (part.Changes++ == 0) part.Before = part.Now;
        else (part.Passing, part.Passed) = (part.Now, part.Frames);
        // Cars that fight for a place may change it with every news, a flag, the last way into the pits, the way in itself, another engine mode or the
        // finish ends much at once, and lessons turn the camera to what they are about. A name that has left the picture with its car may come back with it.
        if (part.Changes > 1 && _isNewOrder || now == null && (part.Fades || IsPutAway(part) || !_world.IsInSight(part.Node))) part.Changes = 3;
        (part.Now, part.Frames) = (now, 1);
    }

    /// <summary>The whole board has gone, and what it told of the car last with it.</summary>
    private static bool IsPutAway(Part part) => part.Row is { } row && row.Seen != Clock.Frame && row.Seen - row.Since > Short;

    private static bool IsFault(Part part)
    {
        var (before, passing, now) = (part.Before, part.Passing, part.Now);
        // Cars come into the picture of the race and go, also while the camera flies to another one.
        var isInPicture = part.Node.GetAbove<UISessionDriverTargetHUD>() != null;
        if (before == null && now == null) return !isInPicture;
        if (isInPicture && SessionCameraController.instance.isTransitioning) return false;
        // What counts may do so at any time, and two pieces of news may come one right after the other, but not within a blink.
        return IsSame(before, now) || part.Passed <= Blink && !IsAlike(before, passing) && !IsAlike(passing, now);
    }

    private static bool IsSame(Look? one, Look? other) => one is not { } a || other is not { } b ? one == other
        : a.Text == b.Text && MathF.Abs(a.Amount - b.Amount) < Share && IsAlike(a, b);

    /// <summary>But for its numbers.</summary>
    private static bool IsAlike(Look? one, Look? other) => one is { } a && other is { } b && a.Sign == b.Sign && a.IsOpen == b.IsOpen
        && Vector2.Distance(a.Place, b.Place) < Step && (a.Text == b.Text || Moments.Counts(a.Text) && Moments.Counts(b.Text));

    private void Tell(Part part, string what, string example)
    {
        // A panel flickers as a whole.
        if (_told.Add(Walker.WithoutNumbers($"{Sight.PathOf(part.Node)} {what}"))) Found ??= $"{Sight.PathOf(part.Node)} {what}{Walks.Example}{example}";
    }

    private static string Say(Look? look) => look is not { } seen ? "nothing" : seen.Text.Length > 0 ? $"\"{seen.Text}\""
        : string.Create(CultureInfo.InvariantCulture, $"{(seen.IsOpen ? "" : "closed ")}{seen.Sign} {seen.Amount:0.00} at {seen.Place.X:0} {seen.Place.Y:0}");
}
