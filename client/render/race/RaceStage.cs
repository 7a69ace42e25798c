/*
 * Builds a scene with a circuit, a camera, effects and a figure for each car of a race, and keeps
 * the figures in step with that race. Create it with Open, which fills the fields that the frames
 * rely on. Each frame first runs the optional RunRace step, then moves the cars in Place, then
 * sets the light from the weather. Place works out heading, rolling and speed from the movement
 * since the previous frame, so it keeps the last positions and headings, in arrays that share
 * their index with Race.Cars.
 */
using System.Numerics;
using SkiaSharp;
using VLTShared;
using Matrix4x4 = System.Numerics.Matrix4x4;

/// <summary>
/// A race to watch without the game around it: for pictures, measurements and whoever works on the look of things. It
/// shows the same circuits and cars as the game.
/// </summary>
public sealed class RaceStage : Component
{
    public IRaceView Race = null!;
    public CircuitModel Circuit = null!;
    public Action? RunRace;
    public readonly List<CarFigure> Cars = [];
    private readonly List<Node> _places = [];
    private readonly LiveryPictures _pictures = new();
    private RaceEffects _effects = null!;
    private Vector3[] _headings = [];
    private Vector3[] _last = [];

    public Camera Camera { get; private set; } = null!;

    /// <summary>The weather shown instead of the race's own.</summary>
    public float? Weather { get; set; }
    public Vector3 PlaceOf(int car) => _places[car].Transform.Position;

    public static RaceStage Open(IRaceView race, ECircuit venue, int layout, string body, Action? runRace = null)
    {
        // Stays inactive until everything is built and placed.
        var root = new Node("RaceStage", null, active: false);
        var stage = root.Add<RaceStage>();
        (stage.Race, stage.RunRace) = (race, runRace);
        var teams = race.Cars.Where(car => car.CarOfTeam == 0).Select(car => (car.TeamName, car.TeamColour)).ToArray();
        stage.Circuit = CircuitModel.Build(new Node("Circuit", root), CircuitBuilder.Venue((ECircuit)venue), layout, Localisation.Localise(race.Circuit), teams);
        stage.Camera = new Node("Camera", root).Add<Camera>();
        stage._effects = new Node("Effects", root).Add<RaceEffects>();
        stage._effects.Camera = stage.Camera;
        stage._headings = new Vector3[race.Cars.Count];
        stage._last = new Vector3[race.Cars.Count];
        for (var i = 0; i < race.Cars.Count; i++)
        {
            var place = new Node($"Car{i}", root);
            var figure = new CarFigure(place, body);
            figure.Wear(stage._pictures.Get(SampleLook(race.Cars[i]), body, 640), PaintFinish.Gloss);
            stage.Cars.Add(figure);
            stage._places.Add(place);
            stage._last[i] = Ground(race.Cars[i].Place);
            var (_, nearest) = (stage.Circuit.Track.Distance(new(stage._last[i].X, stage._last[i].Z), out var index), index);
            // A car that hasn't moved yet has no direction of its own, so it faces along the
            // track. The index can be negative if no point is near.
            stage._headings[i] = stage.Circuit.Track.Ahead(Math.Max(0, nearest));
        }
        // With no time passed, the effects get the race's own speed instead of a measured one.
        stage.Place(0);
        root.SetActive(true);
        return stage;
    }

    /// <summary>The computer teams' own designs.</summary>
    public static CarPaint SampleLook(ICarView car)
    {
        string[] designs = ["Sweep", "Split", "Spear", "Halo", "Lattice"];
        var rival = Career.Rivals.All[car.Team % Career.Rivals.All.Length];
        // Both cars of a team look alike except for the number: team 9 gets Lattice, and its car 1
        // gets 99 % 89 + 3 + 1 = 14.
        return new(designs[car.Team % designs.Length], SKColor.Parse(rival.Primary), SKColor.Parse(rival.Secondary), SKColor.Parse(rival.Tertiary),
            car.Team * 11 % 89 + 3 + car.CarOfTeam, TrackSigns.Sponsor(car.Team * 3 + 1));
    }

    private static Vector3 Ground(SimVector3 at) => new(at.x, 0, at.z);

    protected override void OnFrame()
    {
        // Must come before Place, which would otherwise show the previous positions.
        RunRace?.Invoke();
        Place(Clock.Delta);
        var weather = Weather ?? Race.Rain;
        Scenes.Active.Atmosphere = CircuitModel.LightOf(Circuit.Venue, weather, Weather ?? Race.TrackWater);
    }

    private void Place(float delta)
    {
        _effects.Cars.Clear();
        for (var i = 0; i < Cars.Count; i++)
        {
            var car = Race.Cars[i];
            var at = Ground(car.Place);
            var way = at - _last[i];
            var before = _headings[i];
            // Tiny movements give no reliable direction, and 30 m or more means that the car was
            // put elsewhere. Both keep the old heading.
            if (way.Length() is > 0.05f and < 30) _headings[i] = Vector3.Normalize(Vector3.Lerp(before, Vector3.Normalize(way), 0.45f));
            _last[i] = at;
            // Positive when turning from +Z towards +X. The clamp keeps rounding errors from
            // making Asin return NaN.
            var yaw = MathF.Asin(Math.Clamp(before.Z * _headings[i].X - before.X * _headings[i].Z, -1, 1)) * 180 / MathF.PI;
            _places[i].Transform.Position = at;
            _places[i].Transform.Rotation = Angles.Look(_headings[i]);
            Cars[i].Roll(way.Length() < 30 ? way.Length() : 0, yaw);
            Cars[i].SetTyres(Theme.Tyres[(int)car.Tyres]);
            GameUtility.SetActive(_places[i], !car.IsOut);
            var aside = Circuit.Track.Distance(new(at.X, at.Z), out _);
            // In the pit lane the distance is given as 0, so that RaceEffects raises no dust
            // there.
            _effects.Cars.Add((_places[i].Transform, delta > 0 ? way.Length() / delta : car.Speed, car.IsInPitLane ? 0 : aside, RaceEffects.HasHeadlamps(Cars[i].Body)));
        }
    }

    protected override void OnRemove() => _pictures.Clear();
}
