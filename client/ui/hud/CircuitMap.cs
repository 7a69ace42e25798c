using SkiaSharp;

/// <summary>The circuit from above, with every car on it.</summary>
public class CircuitMap : UIElement
{
    public Graphic track, cars;
    private SKPath? _line;
    private SKRect _bounds;
    private readonly List<(float X, float Y, SKColor Colour, bool Own)> _places = [];
    private System.Numerics.Vector3? _safetyCar;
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

    protected override void OnActivate() => _circuit = "";

    protected override void OnFrame()
    {
        _left -= Clock.RealDelta;
        if (_left > 0 || RaceDisplay.Race is not { } race) return;
        _left = .1f;
        if (race.Circuit != _circuit || _points.Length == 0) Trace(race);
        if (_points.Length == 0) return;
        _places.Clear();
        foreach (var car in race.Standings)
            if (!car.IsOut) _places.Add((car.WorldPosition.x, car.WorldPosition.z, car.TeamColour, car.IsPlayers));
        _safetyCar = race.Flag == RaceFlag.SafetyCar ? race.SafetyCarAt : null;
        cars.Repaint();
    }

    private void Trace(IRaceView race)
    {
        _points = race.TrackLine;
        if (_points.Length == 0) return;
        _circuit = race.Circuit;
        _line?.Dispose();
        using var builder = new SKPathBuilder();
        builder.AddPoly([.. _points.Select(point => new SKPoint(point.x, -point.z))], close: true);
        _line = builder.Detach();
        _bounds = _line.Bounds;
        track.Repaint();
    }

    private (float Scale, float X, float Y) Fit(SKRect rect)
    {
        var scale = Math.Min((rect.Width - 28) / _bounds.Width, (rect.Height - 24) / _bounds.Height);
        return (scale, rect.MidX - _bounds.MidX * scale, rect.MidY - _bounds.MidY * scale);
    }

    private void PaintTrack(SKCanvas canvas, SKRect rect)
    {
        if (_line == null || _bounds.IsEmpty) return;

        // Darken the background, because the line would be hard to see in front of crowds and sky.
        canvas.Fill(rect, Theme.Dark1.Alpha(.55f), Theme.PanelCorner);
        var (scale, x, y) = Fit(rect);
        using var shown = new SKPath(_line);
        shown.Transform(new SKMatrix(scale, 0, x, 0, scale, y, 0, 0, 1));
        canvas.Stroke(shown, Theme.Dark0.Alpha(.7f), 7);
        canvas.Stroke(shown, Theme.Bone, 3);
        var start = shown.GetPoint(0);
        canvas.Fill(Shapes.At(start.X - 2, start.Y - 7, 4, 14), Theme.Amber);
    }

    private void PaintCars(SKCanvas canvas, SKRect rect)
    {
        if (_line == null || _bounds.IsEmpty) return;
        var (scale, x, y) = Fit(rect);
        for (var i = _places.Count - 1; i >= 0; i--) if (!_places[i].Own) Dot(_places[i]);
        foreach (var own in _places) if (own.Own) Dot(own);
        if (_safetyCar is { } leading) Dot((leading.X, leading.Z, Theme.Caution, true));

        void Dot((float X, float Y, SKColor Colour, bool Own) car)
        {
            var (left, top) = (car.X * scale + x, -car.Y * scale + y);
            canvas.Disc(left, top, car.Own ? 6 : 4, car.Own ? Theme.Bone : Theme.Dark0);
            canvas.Disc(left, top, car.Own ? 4.5f : 3, car.Colour);
        }
    }
}
