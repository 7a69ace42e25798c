/*
 * Draws the racing line as a closed outline and the cars as dots, on two graphics, so that new
 * positions request a repaint of the dots alone. OnFrame polls the race about ten times a second,
 * rebuilds the outline when the circuit changes and stores the positions for PaintCars. Both
 * painters get their scale and offset from ComputeTrackTransform, which keeps the dots on the
 * outline.
 */
using SkiaSharp;

/// <summary>The circuit from above, with every car on it.</summary>
public class CircuitMap : UIElement
{
    public Graphic track, carDots;
    private SKPath? _trackPath;
    private SKRect _trackBounds;
    private readonly List<(float X, float Y, SKColor Colour, bool Own)> _carPositions = [];
    private System.Numerics.Vector3? _safetyCarPosition;
    private SimVector3[] _trackPoints = [];
    private string _circuitName = "";
    private float _secondsUntilUpdate;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Track", out track).Fill();
        ui.Put("Cars", out carDots).Fill();
        track.CatchesTouches = carDots.CatchesTouches = false;
        track.Painter = PaintTrack;
        carDots.Painter = PaintCars;
    }

    /// <summary>
    /// Forgetting the name makes the next update rebuild the outline, even on the same circuit.
    /// </summary>
    protected override void OnActivate() => _circuitName = "";

    protected override void OnFrame()
    {
        _secondsUntilUpdate -= Clock.RealDelta;
        // Without a race the timer isn't reset, so once it has run out, the first frame with a
        // race updates at once.
        if (_secondsUntilUpdate > 0 || RaceHudUtility.Race is not { } race) return;
        _secondsUntilUpdate = .1f;
        if (race.Circuit != _circuitName || _trackPoints.Length == 0) CreateTrackPath(race);
        if (_trackPoints.Length == 0) return;
        _carPositions.Clear();
        foreach (var car in race.Standings)
            if (!car.IsOutOfRace)
                _carPositions.Add((car.WorldPosition.x, car.WorldPosition.z, car.TeamColour, car.IsPlayerCar));
        _safetyCarPosition = race.Flag == RaceFlag.SafetyCar ? race.SafetyCarPosition : null;
        carDots.Repaint();
    }

    private void CreateTrackPath(IReadOnlyRace race)
    {
        _trackPoints = race.RacingLinePoints;
        // The empty array makes the next update try again.
        if (_trackPoints.Length == 0) return;
        _circuitName = race.Circuit;
        _trackPath?.Dispose();
        using var builder = new SKPathBuilder();
        // Canvas y grows downwards, so z is negated; Dot must do the same.
        builder.AddPoly([.. _trackPoints.Select(point => new SKPoint(point.x, -point.z))], close: true);
        _trackPath = builder.Detach();
        _trackBounds = _trackPath.Bounds;
        track.Repaint();
    }

    private (float Scale, float X, float Y) ComputeTrackTransform(SKRect rect)
    {
        // The smaller ratio fits the whole track without distorting it: bounds of 1000 by 400 in a
        // rectangle of 228 by 124 give min(0.2, 0.25) = 0.2. The offsets then centre it.
        var scale = Math.Min((rect.Width - 28) / _trackBounds.Width, (rect.Height - 24) / _trackBounds.Height);
        return (scale, rect.MidX - _trackBounds.MidX * scale, rect.MidY - _trackBounds.MidY * scale);
    }

    private void PaintTrack(SKCanvas canvas, SKRect rect)
    {
        if (_trackPath == null || _trackBounds.IsEmpty) return;

        // Darken the background of the map. Otherwise the track's outline
        // would be hard to see in front of the crowd and the sky.
        canvas.Fill(rect, Theme.DarkerNavy.Alpha(.55f), Theme.PanelCornerRadius);
        var (scale, x, y) = ComputeTrackTransform(rect);
        // Scaling a copy keeps _trackPath in world units for the next paint, and the line widths
        // in canvas units.
        using var scaledTrack = new SKPath(_trackPath);
        scaledTrack.Transform(new SKMatrix(scale, 0, x, 0, scale, y, 0, 0, 1));
        canvas.Stroke(scaledTrack, Theme.DarkestNavy.Alpha(.7f), 7);
        canvas.Stroke(scaledTrack, Theme.Bone, 3);
        var start = scaledTrack.GetPoint(0);
        canvas.Fill(ShapeUtility.At(start.X - 2, start.Y - 7, 4, 14), Theme.Amber);
    }

    private void PaintCars(SKCanvas canvas, SKRect rect)
    {
        if (_trackPath == null || _trackBounds.IsEmpty) return;
        var (scale, x, y) = ComputeTrackTransform(rect);
        // Going backwards puts cars earlier in the standings on top; the player's own cars follow,
        // above them all.
        for (var i = _carPositions.Count - 1; i >= 0; i--)
            if (!_carPositions[i].Own)
                Dot(_carPositions[i]);
        foreach (var own in _carPositions)
            if (own.Own)
                Dot(own);
        if (_safetyCarPosition is { } leading) Dot((leading.X, leading.Z, Theme.Yellow, true));

        void Dot((float X, float Y, SKColor Colour, bool Own) car)
        {
            var (left, top) = (car.X * scale + x, -car.Y * scale + y);
            canvas.DrawDisc(left, top, car.Own ? 6 : 4, car.Own ? Theme.Bone : Theme.DarkestNavy);
            canvas.DrawDisc(left, top, car.Own ? 4.5f : 3, car.Colour);
        }
    }
}
