/*
 * Shows the live state of a race on screen: race control's messages, the lap and weather, the
 * start lamps, the latest commentary and a map of the cars. The message box, the header and the
 * map poll RaceDisplay.Race, and their updates return while it is null. They compare what they
 * read with remembered values and act on differences or when a countdown runs out. The commentary
 * line is fed by an event instead, and the lamps run on their own count of seconds from
 * PlayAnimation. The widgets share no state with one another.
 */
using SkiaSharp;
using VLTShared;
using RaceFlag = VLTShared.SessionManager.Flag;

/// <summary>
/// The voice of race control, in one place over the track. A flag stays as long as it is out; between flags come laps
/// remaining, the fastest lap, the sponsor's target and the winner, one after the other.
/// </summary>
public class UISessionControlWidget : UIElement
{
    /// <summary>
    /// One message for the box. A default Word has a null Sign, which ShowFlag takes to mean that
    /// there is nothing to show. Flags that last carry 0 seconds, because the flag itself and not
    /// the countdown keeps them up.
    /// </summary>
    private readonly record struct Word(SKColor Colour, string Sign, string What, string Meaning, float Seconds);

    public RaceControlBox box;
    private readonly Queue<Word> _waiting = new();
    private RaceFlag _flag;
    private float _left;
    /// <summary>
    /// The lap last seen by Watch, and the number of running cars last written by CountCars. A
    /// _cars of -1 matches no real count, so the next CountCars is sure to write its text.
    /// </summary>
    private int _lap, _cars;
    private ICarView? _fastest;
    /// <summary>
    /// Null until the first check, so that the first result differs from it and is announced
    /// whichever way it goes.
    /// </summary>
    private bool? _onTarget;
    private bool _winnerNamed;

    protected override void Layout(Ui ui) => ui.Add(out box).Fill().Hidden();

    public void OnEnter()
    {
        // Takes the present state as already known, so that entering in mid-race doesn't announce
        // an old fastest lap or the current lap. A flag that is already out is still shown, but a
        // green one isn't, since nothing preceded it.
        _waiting.Clear();
        (_left, _flag, _lap, _cars) = (0, RaceDisplay.Race?.Flag ?? RaceFlag.None, RaceDisplay.Race?.Lap ?? 0, 0);
        (_fastest, _onTarget, _winnerNamed) = (RaceDisplay.Race?.FastestLapCar, null, false);
        if (_flag is RaceFlag.Green or RaceFlag.None) box.SetActive(false);
        else ShowFlag(_flag, RaceFlag.None);
    }

    public void OnExit() => box.SetActive(false);

    public void OnUpdate()
    {
        if (RaceDisplay.Race is not { } race) return;
        if (race.Flag != _flag)
        {
            // ShowFlag needs the flag before this one: green is only worth a message when it ends
            // a lasting flag.
            var before = _flag;
            _flag = race.Flag;
            ShowFlag(_flag, before);
        }
        // A lasting flag holds the box, so the method returns before Watch and the queue. Waiting
        // words are kept until the flag is withdrawn, and Watch then compares with the race as it
        // is by that time. A lap count that passed under the flag is therefore not announced
        // afterwards.
        if (IsLasting(_flag))
        {
            // Show has just hidden this bar, so it is switched on again here. It runs from full to
            // empty as FlagProgress goes from 0 to 1.
            box.timeLeft.SetActive(_flag != RaceFlag.Chequered);
            box.timeLeft.Value = 1 - race.FlagProgress;
            box.timeLeft.Color = Theme.Caution;
            if (_flag == RaceFlag.Chequered) CountCars(race);
            return;
        }
        Watch(race);
        // The countdown may run below zero while nothing waits; a new word is then shown in the
        // same frame in which Watch queues it.
        _left -= Clock.RealDelta;
        if (_left > 0) return;
        if (_waiting.TryDequeue(out var word)) Show(word);
        else box.SetActive(false);
    }

    private static bool IsLasting(RaceFlag flag) => flag is not (RaceFlag.None or RaceFlag.Green);

    private void ShowFlag(RaceFlag flag, RaceFlag before)
    {
        var word = flag switch
        {
            RaceFlag.Yellow => new Word(Theme.Caution, "flag", Texts.YellowFlag, Texts.YellowFlagInfo, 0),
            RaceFlag.SafetyCar => new(Theme.Caution, "safetycar", Texts.SafetyCar, Texts.SafetyCarInfo, 0),
            RaceFlag.VirtualSafetyCar => new(Theme.Caution, "safetycar", Texts.VirtualSafetyCar, Texts.VirtualSafetyCarInfo, 0),
            RaceFlag.SafetyCarEnding => new(Theme.Caution, "safetycar", Texts.SafetyCarEnding, Texts.SafetyCarEndingInfo, 0),
            RaceFlag.Chequered => new(Theme.Bone, "chequered", Texts.Finish, "", 0),
            RaceFlag.Green when IsLasting(before) => new(Theme.Good, "flag", Texts.GreenFlag, Texts.TrackClear, 3),
            _ => default,
        };
        // Show replaces the text of the box, so the old count must be forgotten for CountCars to
        // write it again.
        _cars = -1;
        if (word.Sign == null) box.SetActive(false);
        else Show(word, striped: flag is RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar);
    }

    private void Show(Word word, bool striped = false)
    {
        // Starts the countdown that OnUpdate runs down. With 0 seconds the word gives way at the
        // first update without a lasting flag.
        _left = word.Seconds;
        box.SetActive(true);
        box.timeLeft.SetActive(false);
        box.Setup(word.Colour, word.Sign, word.What, word.Meaning, striped);
    }

    /// <summary>After the winner, how many are still to come.</summary>
    private void CountCars(IRaceView race)
    {
        var cars = race.Cars.Count(car => !car.HasFinished && !car.IsOut);
        // Everything below runs only when the count changes, the search for a winner included.
        // Once a winner is named, the title keeps the team, while the next change of the count
        // replaces the text beneath it.
        if (cars == _cars) return;
        _cars = cars;
        if (cars == 1) box.text.Say(Texts.OneCarStillRacing);
        else if (cars > 0) box.text.Say(Texts.CarsStillRacing, cars);
        else box.SetActive(false);
        if (!_winnerNamed && WinnerIsKnown(race) is { } team)
        {
            _winnerNamed = true;
            box.title.Plain = true;
            box.title.Text = team;
            box.text.Say(Texts.CannotBeCaught);
        }
    }

    /// <summary>The team that leads on points, once nobody still running could take as many.</summary>
    private static string? WinnerIsKnown(IRaceView race)
    {
        // Adds up points by the places the cars hold now, whether they have finished or not, and
        // puts the team with the highest sum first.
        var teams = race.Standings.GroupBy(car => car.Team).OrderByDescending(team => team.Sum(car => race.GetPoints(car.Position))).ToArray();
        // No winner is named while the leading team still has a car running, because its own sum
        // could still change.
        if (teams.Length == 0 || teams[0].Any(car => !car.HasFinished && !car.IsOut)) return null;
        // Takes the first running car in the standings and adds the points for its place and the
        // place behind. With that car in third, the threat is the points for third plus those for
        // fourth. The limit of 20 keeps the second lookup at place 20 or better. The leading sum
        // must be greater than the threat, so a tie names nobody.
        var next = race.Standings.FirstOrDefault(car => !car.HasFinished && !car.IsOut);
        var threat = next is { Position: < 20 } ? race.GetPoints(next.Position) + race.GetPoints(next.Position + 1) : 0;
        return teams[0].Sum(car => race.GetPoints(car.Position)) > threat ? teams[0].First().TeamName : null;
    }

    private void Watch(IRaceView race)
    {
        if (race.Lap != _lap)
        {
            _lap = race.Lap;
            // With 50 laps, this speaks as laps 45, 47 and 49 begin, when 5, 3 and 1 are left.
            var left = race.LapCount - race.Lap;
            if (!RaceDisplay.IsTutorial && left is 1 or 3 or 5)
                Say(left == 1 ? Localisation.Localise(Texts.OneLapLeft) : Localised(Texts.LapsLeft, left), "lap", Theme.Bone, "", 5);
        }
        // A change of holder in the first two laps isn't stored, so it is still new, and can be
        // announced, in lap 3. A better time by the same car is not a change.
        if (race.FastestLapCar is { } fastest && fastest != _fastest && race.Lap > 2)
        {
            // Stored even if the car is too far back to be mentioned, so it isn't announced later
            // just because it climbs into the top three.
            _fastest = fastest;
            if (fastest.IsPlayers || fastest.Position <= 3) Say(Texts.FastestLap, "stopwatch", Theme.Qualities[3].Light, $"{fastest.LastName}  {GameUtility.GetLapTimeText(race.FastestLapTime)}", 4.5f);
        }
        if (race.Lap <= 1 || RaceDisplay.Shown != null || RaceDisplay.Mode == GameModes.PlayWithFriends || !Game.IsActive()) return;
        var target = Game.instance.sessionManager.target.position;
        if (target <= 0) return;
        // The best placed of the player's cars decides: with cars in 4th and 9th and a target of
        // 5, the target is met.
        var onTarget = race.PlayersCars().Min(car => car.Position) <= target;
        if (onTarget == _onTarget) return;
        _onTarget = onTarget;
        Say(onTarget ? Texts.OnTarget : Texts.OffTarget, "target", onTarget ? Theme.Good : Theme.Bad, $"{Localisation.Localise(Texts.SponsorTarget)}: {GameUtility.OrdinalString(target)}", 5);
    }

    private static string Localised(string key, int number)
    {
        // The number has to be set before the text is looked up. Doing both when the message is
        // queued fixes its wording, even if intValue1 changes before the message is shown.
        StringVariableParser.intValue1 = number;
        return Localisation.Localise(key);
    }

    private void Say(string what, string sign, SKColor colour, string meaning, float seconds)
    {
        // At most three words wait; a further one is dropped. Callers have already stored the new
        // state by then, so a dropped message isn't tried again.
        if (_waiting.Count < 3) _waiting.Enqueue(new(colour, sign, what, meaning, seconds));
    }
}

/// <summary>The lap, and what the weather will do.</summary>
public class UISessionHeaderWidget : UIElement
{
    public Label lapLabel, lapWord, nowLabel, nextLabel;
    public Icon nowIcon, nextIcon;
    /// <summary>
    /// Starts at -1 so that the first frame with a race differs from it and fills in the label.
    /// </summary>
    private int mLapNumber = -1;
    private float _left;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Words(out lapWord, Texts.Lap, Ink.Bone);
        row.Clock(out lapLabel);
        row.Row(weather =>
        {
            weather.Icon(out nowIcon, "cloud", 20);
            weather.Text(out nowLabel, "", Cut.NameS);
            weather.Line();
            weather.Icon(out nextIcon, "rain", 20);
            weather.Text(out nextLabel, "", Cut.NameS);
        }, 10).Pad(14, 0, 14, 0).Tall(44).On(Surface.Panel);
    }, 12).Fill();

    protected override void OnFrame()
    {
        if (RaceDisplay.Race is not { } race) return;
        if (race.Lap != mLapNumber)
        {
            mLapNumber = race.Lap;
            lapLabel.Text = $"{Math.Max(1, mLapNumber)} <size=60%>/ {race.LapCount}</size>";
            // Ends the one-second wait, so the forecast is renewed together with the lap.
            _left = 0;
        }
        _left -= Clock.RealDelta;
        if (_left > 0) return;
        _left = 1;
        ShowWeather(race);
    }

    /// <summary>What falls now, and in how many laps that changes.</summary>
    private void ShowWeather(IRaceView race)
    {
        var raining = race.Rain > .05f;
        nowIcon.Name = race.Rain > .6f ? "storm" : raining ? "rain" : race.GetCloudAt(race.Progress) == VLTShared.SessionWeatherDetails.CloudType.Clear ? "sun" : "cloud";
        nowIcon.Color = raining ? Theme.Tyres[6] : nowIcon.Name == "sun" ? Theme.SunCore : Theme.Bone2;
        nowLabel.Text = $"{race.TrackWater * 100:0}%";

        // Looks from the current lap onwards for the first one whose forecast differs from the
        // present weather; 0 means none was found. The lap is turned into a share of the race, so
        // lap 12 of 50 is looked up at 0.24. The comparison first asks whether rain is forecast,
        // and then whether that differs from raining.
        var change = 0;
        for (var lap = race.Lap; lap <= race.LapCount && change == 0; lap++)
            if (race.GetRainAt(Math.Min(1, (float)lap / Math.Max(1, race.LapCount))) != VLTShared.SessionWeatherDetails.RainType.None != raining) change = lap;
        // Rain comes next if it rains and stays so, or if it is dry and changes. Dry now with a
        // change at 12 gives false == false, so the icon is rain and the label names lap 13.
        nextIcon.Name = raining == (change == 0) ? "rain" : "sun";
        nextIcon.Color = nextIcon.Name == "rain" ? Theme.Tyres[6] : Theme.SunCore;
        if (change == 0) nextLabel.Say(raining ? Texts.RainToFinish : Texts.DryRace);
        else nextLabel.Say(raining ? Texts.DryFromLap : Texts.RainFromLap, change + 1);
    }
}

/// <summary>Five lamps, and then none. Who comes late sees them as far as everybody else does.</summary>
public class UISessionGridLights : UIElement
{
    private const float duration = 6;
    private const int lampCount = 5;

    public Graphic lamps;
    private float _passed;
    /// <summary>
    /// The number of lamps last painted. At -1 the first frame repaints them dark, and without the
    /// sound for lights out, which needs a lamp to have been lit.
    /// </summary>
    private int _lit = -1;

    protected override void Layout(Ui ui)
    {
        ui.Put("Lamps", out lamps).Fill();
        lamps.CatchesTouches = false;
        lamps.Painter = (canvas, rect) =>
        {
            SurfaceLook.Paint(canvas, rect, Surface.Panel);
            for (var i = 0; i < lampCount; i++)
            {
                var (x, on) = (rect.Left + rect.Width * (i + .5f) / lampCount, i < _lit);
                if (on) canvas.Disc(x, rect.MidY, 36, Theme.Bad.Alpha(.22f));
                canvas.Disc(x, rect.MidY, 28, on ? Theme.Bad : Theme.Ink0);
                if (on) canvas.Disc(x - 7, rect.MidY - 8, 8, Theme.Bone.Alpha(.5f));
            }
        };
    }

    public void PlayAnimation()
    {
        (_passed, _lit) = (0, -1);
        SetActive(true);
    }

    protected override void OnFrame()
    {
        _passed += Clock.RealDelta;
        // A lamp is added every 0.95 seconds: the first at 0.95, the fifth at 4.75. They go out
        // together at 5.6, and the widget closes after 6.6.
        var lit = _passed >= duration - .4f ? 0 : Math.Min(lampCount, (int)(_passed / .95f));
        if (lit != _lit)
        {
            if (lit > 0) UIGame.Current.PlaySound("light");
            else if (_lit > 0) UIGame.Current.PlaySound("lightsOut");
            _lit = lit;
            lamps.Repaint();
        }
        if (_passed > duration + .6f) Close();
    }

    public void Close() => SetActive(false);
}

/// <summary>The commentator's latest line.</summary>
public class UICommentaryFeedWidget : UIElement
{
    private const float displayDuration = 3;

    public Label genericTextLabel;
    public Node genericContainer;
    private float mDisplayTimer;

    protected override void Layout(Ui ui) => ui.Row(line =>
    {
        line.Icon("info", 16, Ink.Soft);
        line.Small(out genericTextLabel, "", Ink.Bone);
    }, 8).Pad(12, 0, 12, 0).Fit(true, false).On(Surface.Row).At(0, 0, 300, 32).As(out genericContainer);

    public void OnStart() => SetActive(false);

    public void OnEnter()
    {
        SetActive(false);
        // Each call adds the handler once more, so OnExit has to come between two calls; otherwise
        // one entry would be handled and heard twice.
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry += OnNewCommentaryEntry;
    }

    public void OnExit()
    {
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry -= OnNewCommentaryEntry;
    }

    public void OnNewCommentaryEntry(string text, CommentaryManager.Source source)
    {
        genericTextLabel.Text = text;
        // A new line replaces the one on screen and starts the time again.
        mDisplayTimer = displayDuration;
        UIGame.Current.PlaySound("commentaryFeed");
        SetActive(true);
    }

    public void OnUpdate()
    {
        if (!Node.ActiveSelf) return;
        mDisplayTimer -= Clock.Delta;
        if (mDisplayTimer < 0) SetActive(false);
    }
}

/// <summary>The circuit from above, with every car on it.</summary>
public class CircuitMap : UIElement
{
    public Graphic track, cars;
    private SKPath? _line;
    private SKRect _bounds;
    /// <summary>
    /// The cars as they were at the last refresh. Y holds the car's z on the ground, not yet turned
    /// round for the screen.
    /// </summary>
    private readonly List<(float X, float Y, SKColor Colour, bool Own)> _places = [];
    private SimVector3[] _points = [];
    private string _circuit = "";
    private float _left;

    protected override void Layout(Ui ui)
    {
        ui.Put("Track", out track).Fill();
        ui.Put("Cars", out cars).Fill();
        track.CatchesTouches = cars.CatchesTouches = false;
        track.Painter = PaintTrack;
        cars.Painter = PaintCars;
    }

    /// <summary>
    /// Forgets the circuit's name, so the line is traced anew at the next refresh after the map is
    /// opened.
    /// </summary>
    protected override void OnActivate() => _circuit = "";

    protected override void OnFrame()
    {
        _left -= Clock.RealDelta;
        // Moves the cars ten times a second. Without a race the countdown stays run out, so the
        // map fills as soon as there is one.
        if (_left > 0 || RaceDisplay.Race is not { } race) return;
        _left = .1f;
        if (race.Circuit != _circuit || _points.Length == 0) Trace(race);
        if (_points.Length == 0) return;
        _places.Clear();
        foreach (var car in race.Standings)
            if (!car.IsOut) _places.Add((car.Place.x, car.Place.z, car.TeamColour, car.IsPlayers));
        cars.Repaint();
    }

    private void Trace(IRaceView race)
    {
        _points = race.TrackLine;
        // Leaves _circuit unset while there is no line yet, so that tracing is tried again at the
        // next refresh.
        if (_points.Length == 0) return;
        _circuit = race.Circuit;
        _line?.Dispose();
        using var builder = new SKPathBuilder();
        // Screen y grows downwards, so z is negated here; PaintCars has to negate it for the cars
        // as well, or they would leave the track.
        builder.AddPoly([.. _points.Select(point => new SKPoint(point.x, -point.z))], close: true);
        _line = builder.Detach();
        _bounds = _line.Bounds;
        track.Repaint();
    }

    private (float Scale, float X, float Y) Fit(SKRect rect)
    {
        // One scale for both directions keeps the circuit's shape, with 8 units free at the
        // tighter edges. A line of 1000 by 500 in a space of 216 by 216 gives the smaller of 0.2
        // and 0.4. The offsets then put the middle of the line on the middle of the space.
        var scale = Math.Min((rect.Width - 16) / _bounds.Width, (rect.Height - 16) / _bounds.Height);
        return (scale, rect.MidX - _bounds.MidX * scale, rect.MidY - _bounds.MidY * scale);
    }

    private void PaintTrack(SKCanvas canvas, SKRect rect)
    {
        if (_line == null || _bounds.IsEmpty) return;
        var (scale, x, y) = Fit(rect);
        // Scales a copy, because _line must keep its own units for the next painting. Scaling the
        // path instead of the canvas keeps the strokes 7 and 3 wide at any size.
        using var shown = new SKPath(_line);
        shown.Transform(new SKMatrix(scale, 0, x, 0, scale, y, 0, 0, 1));
        canvas.Stroke(shown, Theme.Ink0.Alpha(.7f), 7);
        canvas.Stroke(shown, Theme.Bone, 3);
        var start = shown.GetPoint(0);
        canvas.Fill(Shapes.At(start.X - 2, start.Y - 7, 4, 14), Theme.Amber);
    }

    private void PaintCars(SKCanvas canvas, SKRect rect)
    {
        if (_line == null || _bounds.IsEmpty) return;
        var (scale, x, y) = Fit(rect);
        // Goes through the standings from the back, so that cars further ahead lie on top where
        // dots overlap. The player's cars come last, above the others.
        for (var i = _places.Count - 1; i >= 0; i--) if (!_places[i].Own) Dot(_places[i]);
        foreach (var own in _places) if (own.Own) Dot(own);

        void Dot((float X, float Y, SKColor Colour, bool Own) car)
        {
            var (left, top) = (car.X * scale + x, -car.Y * scale + y);
            canvas.Disc(left, top, car.Own ? 6 : 4, car.Own ? Theme.Bone : Theme.Ink0);
            canvas.Disc(left, top, car.Own ? 4.5f : 3, car.Colour);
        }
    }
}
