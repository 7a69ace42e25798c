using System.Numerics;
using SkiaSharp;

/// <summary>
/// Small markers that show the race positions of cars that are too far away to be seen. If cars are
/// close together, their markers move to the side of the road, with a line from each marker to its car.
/// </summary>
public sealed class CarMarkers : Graphic
{
    private const float Width = 25,
        Height = 20,
        PlayerMarkerScale = 1.4f,
        MarkerSidewaysStep = 13,
        MaxMarkerSidewaysSteps = 14,
        NameGap = 3,
        Timeout = .7f,
        FadeSeconds = .2f;

    /// <summary>
    /// The size of the panels at the left, top and bottom of the
    /// screen during a race, in pixels of a 1280 x 720 window.
    /// </summary>
    private const float LeftPanelWidth = 256, TopPanelHeight = 72, BottomPanelHeight = 136;

    private sealed class Marker
    {
        public Vector2 At, RoadsideDirection, Position;
        public float OffsetFromCar, TargetOffsetFromCar, Scale;
        public double NextScreenPositionUpdateTime;
        public string Name = "";

        /// <summary>Whether the name is on the left of the marker, because there is no room on the right.</summary>
        public bool IsNameOnLeft;

        /// <summary>The opacity of the name, and for how many seconds there has been room to show it.</summary>
        public float NameAlpha, SecondsSinceNameFits;
    }

    private IReadOnlyList<VisualVehicle> _cars = [];
    private readonly List<VisualVehicle> _visibleCars = [];
    private readonly Dictionary<VisualVehicle, Marker> _markers = [];
    private readonly List<SKRect> _markerAreas = [], _panelAreas = [];

    public bool IsShowing { get; private set; }

    public static CarMarkers Create(Node parent, IReadOnlyList<VisualVehicle> cars)
    {
        var canvas = new Node("CarIcons", parent);
        // Draw the markers below everything else in the interface.
        canvas.Add<Canvas>().SortingOrder = -100;
        var icons = canvas.Add<CarMarkers>();
        icons._cars = cars;
        icons.CatchesTouches = false;
        return icons;
    }

    private static Camera? ActiveCamera => App.IsActive()
        && App.instance.sessionCameraManager?.cameraController is { } controller
        && controller.GetCamera().Running
            ? controller.GetCamera()
            : null;

    protected override void OnLateFrame()
    {
        _visibleCars.Clear();
        if (ActiveCamera is { } camera)
            foreach (var car in _cars)
                if (car.Node.Active && car.iconAlpha > 0
                    && (car.vehicle is RacingVehicle
                        || Game.instance.sessionManager.flag == SessionManager.Flag.SafetyCar)
                    && TryUpdateMarker(camera, car))
                    _visibleCars.Add(car);
        if (_visibleCars.Count == 0 && !IsShowing) return;
        IsShowing = _visibleCars.Count > 0;

        // Sort the cars by importance: the player's cars, the rival's, then all others by their
        // place in the race. The markers of the first cars get the positions nearest to the road.
        _visibleCars.Sort(static (a, b) => Rank(a).CompareTo(Rank(b)));
        _markerAreas.Clear();
        FindAreasCoveredByPanels();
        foreach (var car in _visibleCars) MoveMarker(_markers[car]);
        // Shows a name only where it doesn't cover the number of another car.
        _markerAreas.Clear();
        foreach (var car in _visibleCars) _markerAreas.Add(GetMarkerArea(_markers[car], _markers[car].Position));
        foreach (var car in _visibleCars) UpdateDriverName(_markers[car]);
        Repaint();
    }

    /// <summary>Removes all markers. Call this before the next race, because it has other cars.</summary>
    public void ClearMarkers() => _markers.Clear();

    private static int Rank(VisualVehicle car) => 100 * (3 - car.iconLayer)
        + (car.vehicle is RacingVehicle racing ? racing.mStandingsPosition : 0);

    /// <summary>
    /// Finds a car's position on the screen, and the direction from the
    /// car to the side of the road. False if the car is out of sight.
    /// </summary>
    private bool TryUpdateMarker(Camera camera, VisualVehicle car)
    {
        var position = car.Node.Transform.Position;
        var size = Node.Rect.Size;
        var carPoint = camera.ToViewport(position);
        var pointBesideCar = camera.ToViewport(position + car.Node.Transform.Right * 20);
        if (carPoint.Z <= 0 || carPoint.X is < -0.05f or > 1.05f || carPoint.Y is < -0.05f or > 1.05f) return false;
        if (!_markers.TryGetValue(car, out var marker)) _markers[car] = marker = new();
        marker.At = new Vector2(carPoint.X, 1 - carPoint.Y) * size;
        var sidewaysVector = new Vector2(pointBesideCar.X - carPoint.X, carPoint.Y - pointBesideCar.Y) * size;
        marker.RoadsideDirection =
            sidewaysVector.LengthSquared() > 0.01f ? Vector2.Normalize(sidewaysVector) : Vector2.UnitY;
        var isPlayerCar = car.vehicle is RacingVehicle racing && racing.driver.IsPlayersDriver();
        marker.Scale = isPlayerCar ? PlayerMarkerScale : 1;
        marker.Name = car.vehicle is RacingVehicle namedCar && (isPlayerCar || namedCar.mStandingsPosition == 1)
            ? namedCar.driver.lastName
            : "";
        return true;
    }

    private static float GetNameWidth(Marker marker) =>
        marker.Name.Length == 0 ? 0 : Lettering.GetFont(700, 18).MeasureText(marker.Name) + 18;

    /// <summary>
    /// Moves a marker to a position where it covers no other marker. From
    /// time to time, looks for a free position nearer to the road.
    /// </summary>
    private void MoveMarker(Marker marker)
    {
        if (!IsOffsetFree(marker, marker.TargetOffsetFromCar) || Clock.Time > marker.NextScreenPositionUpdateTime)
        {
            marker.NextScreenPositionUpdateTime = Clock.Time + Timeout;
            for (var step = 0; step <= MaxMarkerSidewaysSteps * 2; step++)
                if (IsOffsetFree(marker,
                    marker.TargetOffsetFromCar = (step + 1) / 2 * MarkerSidewaysStep * (step % 2 == 0 ? -1 : 1)))
                    break;
        }
        marker.OffsetFromCar +=
            (marker.TargetOffsetFromCar - marker.OffsetFromCar) * Math.Min(1, 14 * Clock.CappedDelta);
        // While the marker moves to the other side of the road,
        // keep it away from the panels at the edges of the screen.
        var low = new Vector2(LeftPanelWidth + Width, TopPanelHeight + Height);
        var high = Node.Rect.Size - new Vector2(Width, BottomPanelHeight + Height);
        marker.Position = Vector2.Clamp(marker.At + marker.RoadsideDirection * marker.OffsetFromCar, low,
            Vector2.Max(low, high));
        var targetPosition = marker.At + marker.RoadsideDirection * marker.TargetOffsetFromCar;
        _markerAreas.Add(GetMarkerArea(marker, targetPosition));
        // Also reserve the area of the name if this is a player's car, so that other markers don't cover it.
        if (marker.Scale > 1) _markerAreas.Add(GetNameArea(marker, targetPosition, marker.IsNameOnLeft));
    }

    private bool IsOffsetFree(Marker marker, float offset)
    {
        var markerArea = GetMarkerArea(marker, marker.At + marker.RoadsideDirection * offset);
        return (offset == 0 || IsInSight(markerArea))
            && !_markerAreas.Exists(occupiedArea => occupiedArea.IntersectsWith(markerArea));
    }

    private bool IsInSight(SKRect area)
    {
        var size = Node.Rect.Size;
        return area.Left > LeftPanelWidth && area.Top > TopPanelHeight && area.Right < size.X
            && area.Bottom < size.Y - BottomPanelHeight
            && !_panelAreas.Exists(coveredArea => coveredArea.IntersectsWith(area));
    }

    /// <summary>
    /// Shows a driver's name on the left or right of his car's marker, if there is room. A hidden name only returns
    /// once there has been room for a moment. Otherwise it would flicker where cars are close together.
    /// </summary>
    private void UpdateDriverName(Marker marker)
    {
        if (marker.Name.Length == 0) return;
        var hasRoomForName = HasRoomForName(marker.IsNameOnLeft);
        if (!hasRoomForName && marker.NameAlpha <= 0 && HasRoomForName(!marker.IsNameOnLeft))
        {
            marker.IsNameOnLeft = !marker.IsNameOnLeft;
            hasRoomForName = true;
        }
        marker.SecondsSinceNameFits = hasRoomForName ? marker.SecondsSinceNameFits + Clock.CappedDelta : 0;
        var isNameVisible = hasRoomForName && (marker.NameAlpha > 0 || marker.SecondsSinceNameFits > Timeout);
        marker.NameAlpha = Math.Clamp(marker.NameAlpha + (isNameVisible ? 1 : -1) * Clock.CappedDelta / FadeSeconds, 0,
            1);
        if (hasRoomForName) _markerAreas.Add(GetNameArea(marker, marker.Position, marker.IsNameOnLeft));

        bool HasRoomForName(bool isNameOnLeft)
        {
            var nameArea = GetNameArea(marker, marker.Position, isNameOnLeft);
            return IsInSight(nameArea) && !_markerAreas.Exists(occupiedArea => occupiedArea.IntersectsWith(nameArea));
        }
    }

    /// <summary>The area of the driver's name, close to the marker but without touching it.</summary>
    private static SKRect GetNameArea(Marker marker, Vector2 markerPosition, bool isNameOnLeft)
    {
        var halfWidth = Width * marker.Scale / 2 + NameGap;
        var name = GetNameWidth(marker);
        return ShapeUtility.At(isNameOnLeft ? markerPosition.X - halfWidth - name : markerPosition.X + halfWidth,
            markerPosition.Y - Height * marker.Scale / 2, name, Height * marker.Scale);
    }

    private static SKRect GetMarkerArea(Marker marker, Vector2 markerPosition)
    {
        var width = Width * marker.Scale + NameGap;
        var height = Height * marker.Scale + NameGap;
        return ShapeUtility.At(markerPosition.X - width / 2, markerPosition.Y - height / 2, width, height);
    }

    private void FindAreasCoveredByPanels()
    {
        _panelAreas.Clear();
        if (!UIManager.InstanceExists || UIManager.instance.currentScreen is not SessionHUD raceHud) return;
        foreach (var coveringNode in raceHud.infoHUD.NodesInFrontOfLabels)
            if (coveringNode.Active)
                _panelAreas.Add(Node.Rect.ConvertToLocalArea(coveringNode.Rect));
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        // Draw the lines first, so that markers cover them. Draw the
        // player's markers last, so that no other marker covers them.
        for (var i = _visibleCars.Count - 1; i >= 0; i--)
        {
            var marker = _markers[_visibleCars[i]];
            if (Vector2.Distance(marker.At, marker.Position) < 8) continue;
            using var linePaint = new SKPaint
                { IsAntialias = true, StrokeWidth = 1.5f, Color = Theme.Bone.Alpha(.7f * _visibleCars[i].iconAlpha) };
            canvas.DrawLine(marker.At.X, marker.At.Y, marker.Position.X, marker.Position.Y, linePaint);
            canvas.DrawDisc(marker.At.X, marker.At.Y, 4.5f, Theme.DarkestNavy.Alpha(_visibleCars[i].iconAlpha));
            canvas.DrawDisc(marker.At.X, marker.At.Y, 3,
                GetCarColour(_visibleCars[i]).Alpha(_visibleCars[i].iconAlpha));
        }
        for (var i = _visibleCars.Count - 1; i >= 0; i--) Draw(canvas, _visibleCars[i], _markers[_visibleCars[i]]);
    }

    private static SKColor GetCarColour(VisualVehicle car) => car.vehicle is RacingVehicle racing
        ? racing.driver.GetTeamColor().carColor
        : Theme.Yellow;

    private static void Draw(SKCanvas canvas, VisualVehicle car, Marker marker)
    {
        var (colour, alpha) = (GetCarColour(car), car.iconAlpha);
        var width = Width * marker.Scale;
        var height = Height * marker.Scale;
        var markerArea = ShapeUtility.At(marker.Position.X - width / 2, marker.Position.Y - height / 2, width, height);
        if (marker.NameAlpha > 0)
        {
            alpha *= marker.NameAlpha;
            var (leftOverhang, rightOverhang) =
                marker.IsNameOnLeft ? (GetNameWidth(marker), 2f) : (2f, GetNameWidth(marker));
            var name = new SKRect(markerArea.Left - leftOverhang, markerArea.Top - 2, markerArea.Right + rightOverhang,
                markerArea.Bottom + 2);
            using var back = ShapeUtility.SlantedBox(name, 3);
            var isPlayerCar = marker.Scale > 1;
            canvas.Fill(back, (isPlayerCar ? Theme.Bone : Theme.DarkestNavy).Alpha(alpha));
            Lettering.Left(canvas, marker.Name, marker.IsNameOnLeft ? name.Left + 9 : markerArea.Right + 8,
                markerArea.MidY, 700, 18, (isPlayerCar ? Theme.TextOnLight : Theme.Bone).Alpha(alpha));
            alpha = car.iconAlpha;
        }
        else
        {
            using var outline = ShapeUtility.SlantedBox(markerArea.Inset(-1.5f, -1.5f), 3);
            canvas.Fill(outline, (marker.Scale > 1 ? Theme.Bone : Theme.DarkestNavy).Alpha(.9f * alpha));
        }
        using (var markerShape = ShapeUtility.SlantedBox(markerArea)) canvas.Fill(markerShape, colour.Alpha(alpha));
        if (car.vehicle is RacingVehicle { mStandingsPosition: > 0 } racing)
            Lettering.DrawCentred(canvas, $"{racing.mStandingsPosition}", markerArea.MidX, markerArea.MidY,
                800, 15.5f * marker.Scale, Theme.GetTextColourOn(colour).Alpha(alpha), isSlanted: true);
    }
}
