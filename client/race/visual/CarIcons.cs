using System.Numerics;
using SkiaSharp;

/// <summary>Discs with places over cars that would be too small to see, the player's above all others.</summary>
public sealed class CarIcons : Graphic
{
    private const float players = 35, others = 25;

    private IReadOnlyList<VisualVehicle> _cars = [];
    private readonly List<VisualVehicle> _order = [];
    private bool _drawn;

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
        if (View != null)
            foreach (var car in _cars)
                if (car.Node.Active && car.iconAlpha > 0 && (car.vehicle is RacingVehicle || Game.instance.sessionManager.flag == SessionManager.Flag.SafetyCar)) _order.Add(car);
        if (_order.Count == 0 && !_drawn) return;
        _drawn = _order.Count > 0;
        _order.Sort(static (a, b) => Rank(a).CompareTo(Rank(b)));
        Repaint();
    }

    private static int Rank(VisualVehicle car) => car.vehicle is RacingVehicle racing ? car.layer * 100 - racing.mStandingsPosition : -1;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (View is not { } camera) return;
        using var fill = new SKPaint { IsAntialias = true };
        foreach (var car in _order)
        {
            var at = camera.ToViewport(car.Node.Transform.Position);
            if (at.Z <= 0 || at.X is < -0.05f or > 1.05f || at.Y is < -0.05f or > 1.05f) continue;
            var racing = car.vehicle as RacingVehicle;
            var mine = racing?.driver.IsPlayersDriver() == true;
            var (x, y, size) = (rect.Left + at.X * rect.Width, rect.Top + (1 - at.Y) * rect.Height, (mine ? players : others) / 2);
            var alpha = (byte)(255 * car.iconAlpha);
            var colour = racing?.driver.GetTeamColor().carColor ?? new SKColor(242, 150, 30);
            fill.Color = (mine ? SKColors.White : new SKColor(12, 14, 20)).WithAlpha(alpha);
            canvas.DrawCircle(x, y, size + (mine ? 3 : 1.5f), fill);
            fill.Color = colour.WithAlpha(alpha);
            canvas.DrawCircle(x, y, size, fill);
            if (racing is not { mStandingsPosition: > 0 }) continue;
            TrackSigns.Write(canvas, $"{racing.mStandingsPosition}", (colour.IsLight() ? new SKColor(16, 18, 24) : SKColors.White).WithAlpha(alpha),
                new(x - size * 0.62f, y - size * 0.48f, x + size * 0.62f, y + size * 0.48f));
        }
    }
}
