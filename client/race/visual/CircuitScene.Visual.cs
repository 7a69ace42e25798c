using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitScene
{
    public const float distanceBetwenChevrons = 12;
    public const int gridBoxCount = 20;

    private const float mChevronsAnimationSpeed = 2;

    private readonly List<AttackModeChevron> mChevrons = [];
    private readonly List<Node> mGridBoxes = [];
    private Node? mChevronGroup;
    private float mChevronsAnimation;
    private int mBuiltLayoutIndex = -1;
    private string mTeamNamesOnGarages = "";

    /// <summary>
    /// The shape of the road and the racing line, for cameras and cars. Also exists without a window.
    /// </summary>
    public TrackGeometry? road { get; private set; }

    /// <summary>
    /// The 3D model of the circuit; null if the game runs without a window, because nothing is drawn then.
    /// </summary>
    public CircuitModel? visual { get; private set; }
    public EnvironmentManager? environmentManager { get; private set; }
    public StartLights? startLights { get; private set; }
    private FinishCelebration? finishCelebration;
    private PitCrews? pitCrews;
    private bool mHasFinishCelebrationStarted, mAreShadersPrepared;
    public Vector3 attackModePosition { get; private set; }
    public bool attackModeVisible { get; private set; }

    /// <summary>Builds the scenery of a layout step by step, over many frames, while it isn't shown yet.</summary>
    /// <param name="isSingleThreaded">
    /// Whether to work on this thread only. Without a window, frames pass too fast to wait for other threads.
    /// </param>
    internal IEnumerator<Wait> BuildScenery(int layout, bool isSingleThreaded)
    {
        SetTrackLayout(layout, false);
        for (var buildSteps = BuildSceneryInSteps(isSingleThreaded); TryRunNextBuildStep(buildSteps);)
            yield return buildSteps.Current;
        Node.SetActive(true);
    }

    /// <summary>
    /// Builds the next piece of the scenery; false if there are no more. A piece that
    /// fails only logs a warning and ends the construction, so that the race can go on.
    /// </summary>
    private bool TryRunNextBuildStep(IEnumerator<Wait> buildSteps)
    {
        try
        {
            return buildSteps.MoveNext();
        }
        catch (Exception error) when (error is InvalidDataException or InvalidOperationException
            or IndexOutOfRangeException or ArgumentException or AggregateException)
        {
            Log.Warning($"The scenery of {(ECircuit)circuitNumber} can't be loaded: {error.Message}");
            return false;
        }
    }

    private IEnumerator<Wait> BuildSceneryInSteps(bool isSingleThreaded)
    {
        if (trackLayout == mBuiltLayoutIndex) yield break;
        mBuiltLayoutIndex = trackLayout;
        var venue = CircuitBuilder.GetVenue((ECircuit)circuitNumber);
        visual?.Root.Destroy();
        visual = null;
        pitCrews = null;
        mTeamNamesOnGarages = "";
        road = new TrackGeometry(venue, trackLayout);
        var cameraSettings = Node.GetOrAdd<CircuitCameraSettings>();
        if (cameraSettings.trackOriginsPerLayout.ElementAtOrDefault(trackLayout) == null)
            cameraSettings.CreateViews(road, trackLayout);
        if (!World.Current.HasWindow) yield break;
        environmentManager ??= AddEnvironment(venue);
        var model = new CircuitModel(new Node("Scenery", Node), venue, trackLayout,
            Localisation.Localise($"KRD_Circuits_100001{circuitNumber:00}"), []);
        for (var buildSteps = model.Build(isSingleThreaded); buildSteps.MoveNext();) yield return buildSteps.Current;
        visual = model;
        var startLine = visual.Track.At(0, 0);
        var ahead = visual.Track.Ahead(0);
        startLights = StartLights.Create(visual.Root, startLine + ahead * 6, ahead);
        finishCelebration = FinishCelebration.Create(visual.Root, startLine, ahead, venue.Pits.Sign);
    }

    private EnvironmentManager AddEnvironment(Venue venue)
    {
        // Create the node switched off. Switching it on sets the light, for which everything else must be ready.
        var node = new Node("Environment", Node, active: false);
        var manager = node.Add<EnvironmentManager>();
        manager.Venue = venue;
        EnvironmentAsset.CreateForVenue(venue).SetEnvironmentManager(manager);
        node.SetActive(true);
        return manager;
    }

    partial void OnLayoutChanged()
    {
        if (mBuiltLayoutIndex < 0) return;
        for (var buildSteps = BuildSceneryInSteps(isSingleThreaded: true); TryRunNextBuildStep(buildSteps);) { }
    }

    protected override void OnActivate() => ShowTeamsOnGarages();

    /// <summary>Shows the teams' names and colours over their garages, once the teams are known.</summary>
    private void ShowTeamsOnGarages()
    {
        if (visual == null || !Game.IsActive() || Game.instance.sessionManager.championship?.teams is not
            { Count: > 0 } teams)
            return;
        var teamNames = string.Join('|', teams.Select(team => team.name));
        if (teamNames == mTeamNamesOnGarages) return;
        mTeamNamesOnGarages = teamNames;
        var colours = teams.Select(team =>
            team.GetSimulationDriver(0)?.GetTeamColor().primaryColor ?? new SKColor(96, 104, 122)).ToArray();
        visual.BuildTeamGarages([.. teams.Select((team, i) => (team.name, colours[i]))]);
        if (pitCrews != null)
        {
            MeshAndTextureDisposer.Free(pitCrews.Node);
            pitCrews.Node.Destroy();
        }
        pitCrews = PitCrews.Create(visual.Root, visual, colours);
    }

    partial void UpdateFinishCelebration()
    {
        if (mHasFinishCelebrationStarted || !Game.instance.sessionManager.IsSessionEnding()) return;
        mHasFinishCelebrationStarted = true;
        finishCelebration?.Play();
    }

    private static readonly Lazy<Mesh> GridBox = new(() =>
    {
        var frame = new MeshBuilder { Color = new SKColor(240, 238, 232) };
        frame.Mark(new(0, 0, 3.1f), new(1.45f, 0, 0), new(0, 0, 0.09f));
        foreach (var x in new[] { -1.36f, 1.36f }) frame.Mark(new(x, 0, 2.5f), new(0.09f, 0, 0), new(0, 0, 0.65f));
        return frame.Build("grid box");
    });

    partial void PlaceGridBoxes()
    {
        mGridBoxes.ForEach(gridBox => gridBox.Destroy());
        mGridBoxes.Clear();
        if (visual == null) return;
        ShowTeamsOnGarages();
        startLights?.Play();
        mHasFinishCelebrationStarted = false;
        PrecompileWeatherShaders();
        var markMaterial = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 1 };
        foreach (var vehicle in Game.instance.sessionManager.standings.Take(gridBoxCount))
        {
            if (vehicle.visualVehicle == null) continue;
            var gridBox = new Node("GridBox", Node).Add<MeshRenderer>();
            gridBox.Mesh = GridBox.Value;
            gridBox.Material = markMaterial;
            gridBox.CastsShadows = false;
            gridBox.IsVisibleInReflections = false;
            gridBox.Node.Transform.Position = vehicle.visualTransform.Position with { Y = 0.013f };
            gridBox.Node.Transform.Rotation = vehicle.visualTransform.Rotation;
            mGridBoxes.Add(gridBox.Node);
        }
    }

    /// <summary>
    /// Draws the grid with a car into a hidden image, once in each kind of weather that this race can
    /// have, so that all shaders are compiled before the weather changes.
    /// </summary>
    partial void PrecompileWeatherShaders()
    {
        if (mAreShadersPrepared || !World.Current.HasWindow || environmentManager is not { } environment
            || visual is not { } circuitModel)
            return;
        mAreShadersPrepared = true;
        var steps = CompileShadersForEachWeather(environment.Venue, circuitModel.Track);
        if (App.IsActive())
            App.instance.Run(steps);
        else
            while (steps.MoveNext()) { }
    }

    /// <summary>
    /// Draws the starting grid several times in each kind of weather that this race can have. This compiles all shaders
    /// before the race needs them. Draws only one image per frame, so that the game doesn't freeze.
    /// </summary>
    private IEnumerator<Wait> CompileShadersForEachWeather(Venue venue, TrackGeometry track)
    {
        var carRenderer = CarRenderManager.instance;
        var car = new CarModel(Node, carRenderer.GetCarBodyType(carRenderer.GetPlayerLiveryData()));
        var camera = new Node("Rehearsal", Node).Add<Camera>();
        using var picture = new RenderTexture(96, 54);
        (camera.Enabled, camera.IsPreparingShaders, camera.FieldOfView, camera.Target) = (false, true, 95, picture);
        car.Node.Transform.Position = track.GetPositionAlongLap(4, 0);
        camera.Node.Transform.Position = track.GetPositionAlongLap(14, 0, 5);
        camera.Node.Transform.LookAt(track.GetPositionAlongLap(-20, 0));
        var canTrackGetWet =
            !Game.IsActive() || Game.instance.sessionManager.mEventDetails?.weather.HasAnyWater() != false;
        foreach (var (weather, water) in canTrackGetWet
                ? [(0, 0), (0.4f, 0.4f), (1, 1), (1, 0)]
                : new[] { (0f, 0f), (1, 0) })
            // Three views use different shaders: near the camera with
            // shadows, further away without them, and on the map.
        foreach (var (hasShadows, map) in new[] { (true, 0f), (false, 0), (false, 1) })
        {
            camera.HasShadows = hasShadows;
            camera.Atmosphere = CircuitModel.GetAtmosphere(venue, weather, water);
            // Switch the circuit on for this image. While a race loads,
            // the circuit is switched off and wouldn't be drawn.
            var wasActive = Node.IsSelfActive;
            Node.SetActive(true);
            car.Node.SetActive(true);
            Material.GlobalValues.Set("_Map", map);
            camera.DrawNow();
            Material.GlobalValues.Set("_Map", 0f);
            car.Node.SetActive(false);
            Node.SetActive(wasActive);
            yield return Wait.NextFrame;
            if (!Node.Exists) yield break;
        }
        camera.Node.Destroy();
        car.Node.Destroy();
        // Return unused memory to the system, because loading the circuit and its shaders took far more than the race
        // needs. Do this now, while nothing moves on screen, because the game stands still for a moment meanwhile.
        SystemMemory.ReturnUnusedMemory();
    }

    // ---- Arrows where attack mode is armed ----

    partial void PlaceChevrons()
    {
        attackModeVisible =
            Game.instance.sessionManager.eventDetails.IsSpecialRace(
                Career.ChampionshipRulesetData.SpecialTypes.FormulaE)
            || Game.instance.vehicleManager.GetPlayerVehicles().Any(vehicle =>
                vehicle.sessionTraits?.HasTraitContainingBonus(TraitBonus.ATTACK_MODE) == true);
        if (attackModeVisible && mChevronGroup == null && visual != null) CreateAttackModeChevrons();
        for (var i = 0; i < mChevrons.Count; i++)
        {
            var zone = mChevrons[i].zoneID;
            var next = i + 1 < mChevrons.Count ? mChevrons[i + 1] : null;
            if (i == 0 || mChevrons[i - 1].zoneID != zone)
                mChevrons[i].Setup(next, AttackModeChevron.Mode.FadeIn);
            else if (next?.zoneID == zone)
                mChevrons[i].Setup(next, AttackModeChevron.Mode.Normal);
            else
                mChevrons[i].Setup(null, AttackModeChevron.Mode.FadeOut);
        }
    }

    private void CreateAttackModeChevrons()
    {
        mChevronGroup = new Node("Chevrons", Node);
        var arrow = new MeshBuilder { Color = new SKColor(70, 236, 255) };
        foreach (var side in new[] { -1f, 1 })
        {
            var lengthDirection = Vector3.Normalize(new Vector3(-side, 0, 1.1f));
            var widthDirection = Vector3.Normalize(new Vector3(side * 1.1f, 0, 1));
            arrow.Mark(new(side * 1.05f, 0.02f, 0), lengthDirection * 1.5f, widthDirection * 0.28f, 0.2f);
        }
        var mesh = arrow.Build("chevron");
        var markMaterial = new Material("Mark")
            { Blending = Blending.Alpha, IsDecal = true, Order = 3, IsTwoSided = true };
        var (path, track) = (GetTrackPath(), GetTrackPath().data);
        for (var zone = 0; zone < track.attackModeData.Length; zone++)
        {
            var data = track.attackModeData[zone];
            var gates = PathDataComponent.CalculateGates(track, path.matrix, data.side, distanceBetwenChevrons);
            var first = PathDataComponent.GetClosestGate(gates, track.gates[data.startGateID].position);
            var last = PathDataComponent.GetClosestGate(gates, track.gates[data.endGateID].position);
            if (first == null || last == null) continue;
            for (var i = first.id; i <= last.id; i++)
            {
                var chevron = new Node("Chevron", mChevronGroup).Add<AttackModeChevron>();
                var part = chevron.spriteRenderer = chevron.Node.Add<MeshRenderer>();
                part.Mesh = mesh;
                part.Material = markMaterial;
                part.CastsShadows = false;
                part.IsVisibleInReflections = false;
                chevron.zoneID = zone;
                chevron.Node.Transform.Position = gates[i].position;
                chevron.Node.Transform.Rotation = Angles.GetLookRotation(gates[i].normal);
                if (i == first.id) attackModePosition = gates[i].position;
                mChevrons.Add(chevron);
            }
        }
    }

    /// <summary>One of the arrows in an attack-mode zone; null if the zone has fewer arrows.</summary>
    public AttackModeChevron? GetChevron(int index, int zone) =>
        mChevrons.Where(chevron => chevron.zoneID == zone).ElementAtOrDefault(index);

    protected override void OnFrame()
    {
        if (mChevrons.Count == 0) return;
        mChevronsAnimation += Clock.Delta * mChevronsAnimationSpeed;
        foreach (var chevron in mChevrons) chevron.OnUpdate(mChevronsAnimation);
        if (mChevronsAnimation >= 1) mChevronsAnimation = 0;
    }
}
