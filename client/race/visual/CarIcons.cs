using System.Numerics;
using SkiaSharp;

/// <summary>
/// Small plates that show the race positions of cars that are too far away to be seen. If cars are
/// close together, their plates move to the side of the road, with a line from each plate to its car.
/// </summary>
public sealed class CarIcons : Graphic
{
    private const float Width = 25, Height = 20, Own = 1.4f, Step = 13, Farthest = 14, Gap = 3, Timeout = .7f, FadeSeconds = .2f;

    /// <summary>How much of the screen the race display covers at the left, at the top and at the bottom.</summary>
    private const float CoveredLeft = 256, CoveredTop = 72, CoveredBottom = 136;

    private sealed class Plate
    {
        public Vector2 At, Aside, Place;
        public float Offset, Wanted, Zoom;
        public double ComesBack;
        public string Name = "";

        /// <summary>Whether the name is on the left of the plate, because there is no room on the right.</summary>
        public bool LooksBack;

        /// <summary>The opacity of the name, and for how many seconds there has been room for it.</summary>
        public float NameShown, RoomFor;
    }

    private IReadOnlyList<VisualVehicle> _cars = [];
    private readonly List<VisualVehicle> _order = [];
    private readonly Dictionary<VisualVehicle, Plate> _plates = [];
    private readonly List<SKRect> _occupied = [], _covered = [];

    public bool IsShowing { get; private set; }

    public static CarIcons Create(Node parent, IReadOnlyList<VisualVehicle> cars)
    {
        var canvas = new Node("CarIcons", parent);
        // Below everything that belongs to the interface.
        canvas.Add<Canvas>().SortingOrder = -100;
        var icons = canvas.Add<CarIcons>();
        icons._cars = cars;
        icons.CatchesTouches = false;
        return icons;
    }

    private static Camera? View => App.IsActive() && App.instance.sessionCameraManager?.cameraController is { } controller && controller.GetCamera().Running ? controller.GetCamera() : null;

    protected override void OnLateFrame()
    {
        _order.Clear();
        if (View is { } camera)
            foreach (var car in _cars)
                if (car.Node.Active && car.iconAlpha > 0 && (car.vehicle is RacingVehicle || Game.instance.sessionManager.flag == SessionManager.Flag.SafetyCar) && Aim(camera, car)) _order.Add(car);
        if (_order.Count == 0 && !IsShowing) return;
        IsShowing = _order.Count > 0;

        // Cars that come first in this order get the positions nearest to the road: the player's cars, the rival's, then the leaders.
        _order.Sort(static (a, b) => Rank(a).CompareTo(Rank(b)));
        _occupied.Clear();
        FindCovers();
        foreach (var car in _order) MakeRoom(_plates[car]);
        // Shows a name only where it doesn't cover the number of another car.
        _occupied.Clear();
        foreach (var car in _order) _occupied.Add(Box(_plates[car], _plates[car].Place));
        foreach (var car in _order) MakeRoomForName(_plates[car]);
        Repaint();
    }

    /// <summary>Call before the next race, which has other cars.</summary>
    public void Forget() => _plates.Clear();

    private static int Rank(VisualVehicle car) => 100 * (3 - car.layer) + (car.vehicle is RacingVehicle racing ? racing.mStandingsPosition : 0);

    /// <summary>Finds where a car is on the screen, and which direction leads off the road there. False if it is out of sight.</summary>
    private bool Aim(Camera camera, VisualVehicle car)
    {
        var (position, size) = (car.Node.Transform.Position, Node.Rect.Size);
        var (at, beside) = (camera.ToViewport(position), camera.ToViewport(position + car.Node.Transform.Right * 20));
        if (at.Z <= 0 || at.X is < -0.05f or > 1.05f || at.Y is < -0.05f or > 1.05f) return false;
        if (!_plates.TryGetValue(car, out var plate)) _plates[car] = plate = new();
        plate.At = new Vector2(at.X, 1 - at.Y) * size;
        var aside = new Vector2(beside.X - at.X, at.Y - beside.Y) * size;
        plate.Aside = aside.LengthSquared() > 0.01f ? Vector2.Normalize(aside) : Vector2.UnitY;
        var mine = car.vehicle is RacingVehicle racing && racing.driver.IsPlayersDriver();
        (plate.Zoom, plate.Name) = (mine ? Own : 1, car.vehicle is RacingVehicle named && (mine || named.mStandingsPosition == 1) ? named.driver.lastName : "");
        return true;
    }

    private static float NameWidth(Plate plate) => plate.Name.Length == 0 ? 0 : Lettering.Font(700, 18).MeasureText(plate.Name) + 18;

    /// <summary>Positions a plate. It stays where it is while nothing else is there, but sometimes moves nearer to the road.</summary>
    private void MakeRoom(Plate plate)
    {
        if (!IsFree(plate, plate.Wanted) || Clock.Time > plate.ComesBack)
        {
            plate.ComesBack = Clock.Time + Timeout;
            for (var step = 0; step <= Farthest * 2; step++)
                if (IsFree(plate, plate.Wanted = (step + 1) / 2 * Step * (step % 2 == 0 ? -1 : 1))) break;
        }
        plate.Offset += (plate.Wanted - plate.Offset) * Math.Min(1, 14 * Clock.SmoothDelta);
        // A plate that changes sides must not slide under the panels.
        var (low, high) = (new Vector2(CoveredLeft + Width, CoveredTop + Height), Node.Rect.Size - new Vector2(Width, CoveredBottom + Height));
        plate.Place = Vector2.Clamp(plate.At + plate.Aside * plate.Offset, low, Vector2.Max(low, high));
        var wanted = plate.At + plate.Aside * plate.Wanted;
        _occupied.Add(Box(plate, wanted));
        // The others leave room for the names of the player's drivers.
        if (plate.Zoom > 1) _occupied.Add(NameBox(plate, wanted, plate.LooksBack));
    }

    private bool IsFree(Plate plate, float offset)
    {
        var box = Box(plate, plate.At + plate.Aside * offset);
        return (offset == 0 || IsInSight(box)) && !_occupied.Exists(taken => taken.IntersectsWith(box));
    }

    private bool IsInSight(SKRect box)
    {
        var size = Node.Rect.Size;
        return box.Left > CoveredLeft && box.Top > CoveredTop && box.Right < size.X && box.Bottom < size.Y - CoveredBottom && !_covered.Exists(cover => cover.IntersectsWith(box));
    }

    /// <summary>
    /// Shows a car's name on the left or right of its plate, if there is room. A hidden name
    /// only returns after a moment: otherwise it would flicker where cars are close together.
    /// </summary>
    private void MakeRoomForName(Plate plate)
    {
        if (plate.Name.Length == 0) return;
        var isFree = HasRoom(plate.LooksBack);
        if (!isFree && plate.NameShown <= 0 && HasRoom(!plate.LooksBack)) (plate.LooksBack, isFree) = (!plate.LooksBack, true);
        plate.RoomFor = isFree ? plate.RoomFor + Clock.SmoothDelta : 0;
        var shows = isFree && (plate.NameShown > 0 || plate.RoomFor > Timeout);
        plate.NameShown = Math.Clamp(plate.NameShown + (shows ? 1 : -1) * Clock.SmoothDelta / FadeSeconds, 0, 1);
        if (isFree) _occupied.Add(NameBox(plate, plate.Place, plate.LooksBack));

        bool HasRoom(bool back)
        {
            var box = NameBox(plate, plate.Place, back);
            return IsInSight(box) && !_occupied.Exists(taken => taken.IntersectsWith(box));
        }
    }

    /// <summary>The area of a car's name, which is beside its plate without touching it.</summary>
    private static SKRect NameBox(Plate plate, Vector2 at, bool back)
    {
        var (half, name) = (Width * plate.Zoom / 2 + Gap, NameWidth(plate));
        return Shapes.At(back ? at.X - half - name : at.X + half, at.Y - Height * plate.Zoom / 2, name, Height * plate.Zoom);
    }

    private static SKRect Box(Plate plate, Vector2 at)
    {
        var (width, height) = (Width * plate.Zoom + Gap, Height * plate.Zoom + Gap);
        return Shapes.At(at.X - width / 2, at.Y - height / 2, width, height);
    }

    private void FindCovers()
    {
        _covered.Clear();
        if (!UIManager.InstanceExists || UIManager.instance.currentScreen is not SessionHUD display) return;
        foreach (var cover in display.infoHUD.Covers) if (cover.Active) _covered.Add(Node.Rect.PlaceOf(cover.Rect));
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        // Lines lie under all plates, the player's plates above all others.
        for (var i = _order.Count - 1; i >= 0; i--)
        {
            var plate = _plates[_order[i]];
            if (Vector2.Distance(plate.At, plate.Place) < 8) continue;
            using var stalk = new SKPaint { IsAntialias = true, StrokeWidth = 1.5f, Color = Theme.Bone.Alpha(.7f * _order[i].iconAlpha) };
            canvas.DrawLine(plate.At.X, plate.At.Y, plate.Place.X, plate.Place.Y, stalk);
            canvas.Disc(plate.At.X, plate.At.Y, 4.5f, Theme.Dark0.Alpha(_order[i].iconAlpha));
            canvas.Disc(plate.At.X, plate.At.Y, 3, ColourOf(_order[i]).Alpha(_order[i].iconAlpha));
        }
        for (var i = _order.Count - 1; i >= 0; i--) Draw(canvas, _order[i], _plates[_order[i]]);
    }

    private static SKColor ColourOf(VisualVehicle car) => car.vehicle is RacingVehicle racing ? racing.driver.GetTeamColor().carColor : Theme.Caution;

    private static void Draw(SKCanvas canvas, VisualVehicle car, Plate plate)
    {
        var (colour, alpha) = (ColourOf(car), car.iconAlpha);
        var (width, height) = (Width * plate.Zoom, Height * plate.Zoom);
        var box = Shapes.At(plate.Place.X - width / 2, plate.Place.Y - height / 2, width, height);
        if (plate.NameShown > 0)
        {
            alpha *= plate.NameShown;
            var (before, after) = plate.LooksBack ? (NameWidth(plate), 2f) : (2f, NameWidth(plate));
            var name = new SKRect(box.Left - before, box.Top - 2, box.Right + after, box.Bottom + 2);
            using var back = Shapes.LeanBox(name, 3);
            var mine = plate.Zoom > 1;
            canvas.Fill(back, (mine ? Theme.Bone : Theme.Dark0).Alpha(alpha));
            Lettering.Left(canvas, plate.Name, plate.LooksBack ? name.Left + 9 : box.Right + 8, box.MidY, 700, 18, (mine ? Theme.OnBone : Theme.Bone).Alpha(alpha));
            alpha = car.iconAlpha;
        }
        else
        {
            using var edge = Shapes.LeanBox(box.Inset(-1.5f, -1.5f), 3);
            canvas.Fill(edge, (plate.Zoom > 1 ? Theme.Bone : Theme.Dark0).Alpha(.9f * alpha));
        }
        using (var shape = Shapes.LeanBox(box)) canvas.Fill(shape, colour.Alpha(alpha));
        if (car.vehicle is RacingVehicle { mStandingsPosition: > 0 } racing)
            Lettering.Centre(canvas, $"{racing.mStandingsPosition}", box.MidX, box.MidY, 800, 15.5f * plate.Zoom, Theme.TextOn(colour).Alpha(alpha), lean: true);
    }
}
