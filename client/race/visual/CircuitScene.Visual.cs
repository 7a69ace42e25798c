using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitScene
{
    public const float distanceBetwenChevrons = 12;
    public const int gridBoxCount = 20;

    private readonly List<(Node Arrow, Vector3 From, Vector3 To, float Fade0, float Fade1, MaterialValues Look)> mChevrons = [];
    private readonly List<Node> mGridBoxes = [];
    private Node? mChevronGroup;
    private float mChevronsAnimation;
    private int mBuiltLayout = -1;
    private string mTeamsShown = "";

    /// <summary>None where nobody looks: without a window races run without pictures.</summary>
    public CircuitModel? visual { get; private set; }
    public EnvironmentManager? environmentManager { get; private set; }
    public StartLights? startLights { get; private set; }
    private FinishShow? finishShow;
    private PitCrews? pitCrews;
    private bool mFinished;
    public Vector3 attackModePosition { get; private set; }
    public bool attackModeVisible { get; private set; }

    /// <summary>A scenery that can't be built must not stop a race.</summary>
    internal void BuildVisual()
    {
        if (trackLayout == mBuiltLayout) return;
        mBuiltLayout = trackLayout;
        var venue = Sim.CircuitBuilder.Venue((Sim.Circuit.ECircuit)circuitNumber);
        try
        {
            visual?.Root.Destroy();
            visual = null;
            if (Node.Get<CircuitCameraSettings>() == null) Node.Add<CircuitCameraSettings>().Arrange(new TrackProfile(venue, trackLayout));
            if (!World.Current.HasWindow) return;
            environmentManager ??= AddEnvironment(venue);
            visual = CircuitModel.Build(new Node("Scenery", Node), venue, trackLayout, Localisation.Localise($"KRD_Circuits_100001{circuitNumber:00}"), []);
            var (line, ahead) = (visual.Track.At(0, 0), visual.Track.Ahead(0));
            startLights = StartLights.Create(visual.Root, line + ahead * 6, ahead);
            finishShow = FinishShow.Create(visual.Root, line, ahead, venue.Pits.Sign);
        }
        catch (Exception problem) when (problem is InvalidDataException or InvalidOperationException or IndexOutOfRangeException or ArgumentException)
        {
            Log.Warning($"{venue.Circuit} is raced without its scenery: {problem.Message}");
        }
    }

    private EnvironmentManager AddEnvironment(Sim.Venue venue)
    {
        // Its light counts from the moment at which it is switched on.
        var node = new Node("Environment", Node, active: false);
        var manager = node.Add<EnvironmentManager>();
        manager.Venue = venue;
        node.SetActive(true);
        return manager;
    }

    partial void OnLayoutChanged()
    {
        if (mBuiltLayout >= 0) BuildVisual();
    }

    protected override void OnActivate() => ShowTeams();

    /// <summary>Names and colours over the garages, once it is known who races.</summary>
    private void ShowTeams()
    {
        if (visual == null || !Game.IsActive() || Game.instance.sessionManager.championship?.teams is not { Count: > 0 } teams) return;
        var names = string.Join('|', teams.Select(team => team.name));
        if (names == mTeamsShown) return;
        mTeamsShown = names;
        var colours = teams.Select(team => team.GetSimulationDriver(0)?.GetTeamColor().carColor ?? new SKColor(96, 104, 122)).ToArray();
        visual.SetTeams([.. teams.Select((team, i) => (team.name, colours[i]))]);
        pitCrews?.Node.Destroy();
        pitCrews = PitCrews.Create(visual.Root, visual, colours);
    }

    partial void ShowFinish()
    {
        if (mFinished || !Game.instance.sessionManager.IsSessionEnding()) return;
        mFinished = true;
        finishShow?.Play();
    }

    partial void PlaceGridBoxes()
    {
        mGridBoxes.ForEach(box => box.Destroy());
        mGridBoxes.Clear();
        if (visual == null) return;
        ShowTeams();
        startLights?.Play();
        mFinished = false;
        var frame = new MeshBuilder { Color = new SKColor(240, 238, 232) };
        frame.Mark(new(0, 0, 3.1f), new(1.45f, 0, 0), new(0, 0, 0.09f));
        foreach (var x in new[] { -1.36f, 1.36f }) frame.Mark(new(x, 0, 2.5f), new(0.09f, 0, 0), new(0, 0, 0.65f));
        var mesh = frame.Build("grid box");
        var paint = new Material("Mark") { Blending = Blending.Alpha, LiesOnTop = true, Order = 1 };
        foreach (var vehicle in Game.instance.sessionManager.standings.Take(gridBoxCount))
        {
            if (vehicle.visualVehicle == null) continue;
            var box = new Node("GridBox", Node).Add<MeshRenderer>();
            (box.Mesh, box.Material, box.CastsShadows, box.Mirrored) = (mesh, paint, false, false);
            box.Node.Transform.Position = vehicle.visualTransform.Position with { Y = 0.013f };
            box.Node.Transform.Rotation = vehicle.visualTransform.Rotation;
            mGridBoxes.Add(box.Node);
        }
    }

    // ---- Arrows where attack mode is armed ----

    partial void PlaceChevrons()
    {
        attackModeVisible = Game.instance.vehicleManager.GetPlayerVehicles().Any(vehicle => vehicle.sessionTraits?.HasTraitContainingBonus(Sim.RaceTraitShared.TraitBonus.ATTACK_MODE) == true);
        if (!attackModeVisible || mChevronGroup != null || visual == null) return;
        mChevronGroup = new Node("Chevrons", Node);
        var arrow = new MeshBuilder { Color = new SKColor(70, 236, 255) };
        foreach (var side in new[] { -1f, 1 })
        {
            var (along, across) = (Vector3.Normalize(new Vector3(-side, 0, 1.1f)), Vector3.Normalize(new Vector3(side * 1.1f, 0, 1)));
            arrow.Mark(new(side * 1.05f, 0.02f, 0), along * 1.5f, across * 0.28f, 0.2f);
        }
        var mesh = arrow.Build("chevron");
        var paint = new Material("Mark") { Blending = Blending.Alpha, LiesOnTop = true, Order = 3, TwoSided = true };
        var path = GetTrackPath().data;
        foreach (var zone in path.attackModeData)
        {
            if (zone.endGateID < zone.startGateID) continue;
            Vector3 At(int gate, float on)
            {
                var (a, b) = (path.gates[gate % path.gates.Count], path.gates[(gate + 1) % path.gates.Count]);
                Vector3 from = a.position, to = b.position, ahead = Vector3.Normalize(to - from);
                return Vector3.Lerp(from, to, on) + new Vector3(ahead.Z, 0, -ahead.X) * -zone.side;
            }
            var places = new List<Vector3>();
            var way = 0f;
            for (var gate = zone.startGateID; gate <= zone.endGateID; gate++)
            {
                var length = Vector3.Distance(At(gate, 0), At(gate, 1));
                for (; way < length; way += distanceBetwenChevrons) places.Add(At(gate, way / length));
                way -= length;
            }
            for (var i = 0; i + 1 < places.Count; i++)
            {
                if (i == 0) attackModePosition = places[0];
                var node = new Node("Chevron", mChevronGroup);
                var part = node.Add<MeshRenderer>();
                (part.Mesh, part.Material, part.CastsShadows, part.Mirrored, part.Overrides) = (mesh, paint, false, false, new MaterialValues());
                node.Transform.Rotation = Angles.Look(places[i + 1] - places[i]);
                // They appear out of nothing at the start of the zone and vanish at its end.
                mChevrons.Add((node, places[i], places[i + 1], i == 0 ? 0 : 1, i == places.Count - 2 ? 0 : 1, part.Overrides));
            }
        }
    }

    protected override void OnFrame()
    {
        const float speed = 2;
        if (mChevrons.Count == 0) return;
        mChevronsAnimation = (mChevronsAnimation + Clock.Delta * speed) % 1;
        foreach (var (arrow, from, to, fade0, fade1, look) in mChevrons)
        {
            arrow.Transform.Position = Vector3.Lerp(from, to, mChevronsAnimation);
            look.Set("_Color", new Vector4(1, 1, 1, float.Lerp(fade0, fade1, mChevronsAnimation)));
        }
    }
}

public static partial class CircuitScenes
{
    static partial void Build(Scene scene, CircuitScene circuit) => circuit.BuildVisual();
}
