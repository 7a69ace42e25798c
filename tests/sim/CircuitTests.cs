using VLTShared;

namespace Tests;

public class CircuitTests
{
    public static TheoryData<string> Venues =>
        [.. Directory.GetFiles(ContentFolder.Path("circuits")).Select(Path.GetFileNameWithoutExtension).OfType<string>()];

    [Theory]
    [MemberData(nameof(Venues))]
    public void Every_venue_can_be_raced_on(string name)
    {
        Assert.True(Enum.TryParse<Circuit.ECircuit>(name, out var circuit), $"{name} is missing in ECircuit.");
        var venue = CircuitBuilder.Venue(circuit);
        Assert.Empty(CircuitCheck.FindFaults(venue));
        Assert.All(venue.Layouts, layout => Assert.InRange(layout.LapTimeSeconds, 50, 90));
    }

    [Theory]
    [InlineData("16")]
    [InlineData("monaco")]
    [InlineData("port sauvage")]
    [InlineData("Пор-Соваж")]
    public void A_circuit_is_found_by_whatever_somebody_calls_it(string called) => Assert.Equal(Circuit.ECircuit.Monaco, CircuitNames.Find(called));

    [Fact]
    public void Names_go_without_accents_and_unknown_ones_bring_the_list()
    {
        Assert.Equal(Circuit.ECircuit.Paris, CircuitNames.Find("quai lumiere"));
        Assert.Contains("Corran Head (13)", Assert.Throws<InvalidDataException>(() => CircuitNames.Find("99")).Message);
    }

    [Fact]
    public void A_lap_of_a_kilometre_has_65_gates_in_three_sectors()
    {
        var track = Loop(1000 / (2 * MathF.PI));

        Assert.Equal(65, track.gateCount);
        Assert.Equal([0, 22, 44], Sectors(track));
        Assert.Equal(track.length, PathUtility.GetDistanceBetweenGates(track, 0, 64) + track.gates[64].distance, 2f);

        static IEnumerable<int> Sectors(PathData track) =>
            track.gates.Where(gate => gate.gateType == PathData.GateType.Sector).Select(gate => gate.id);
    }

    [Fact]
    public void A_start_line_in_a_corner_does_not_double_the_corners()
    {
        var venue = CircuitBuilder.Venue(Circuit.ECircuit.Tondela);
        var points = new TrackShape(venue, venue.Layouts[0]).CenterLine();
        var asDrawn = Prepare([.. points.Select(p => new SimVector3(p.X, 0, p.Y))]).corners.Count;

        for (var first = 0; first < points.Length; first += 10)
        {
            var track = Prepare([.. points[first..].Concat(points[..first]).Select(p => new SimVector3(p.X, 0, p.Y))]);

            Assert.InRange(track.corners.Count, asDrawn - 2, asDrawn + 2);
            Assert.Equal(track.corners.Count, track.corners.Select(corner => corner.startGateID).Distinct().Count());
            Assert.All(track.gates, gate => Assert.True(gate.corner != null || gate.straight != null));
        }
    }

    [Fact]
    public void Circuit_data_survives_the_way_through_the_scene()
    {
        var blob = CircuitBuilder.Blob(Circuit.ECircuit.Ardennes);
        var read = Serializer.Deserialize(new CircuitConverter.CircuitData(), blob);
        Assert.NotNull(read);
        Assert.Equal(blob, Serializer.Serialize(read));

        var scene = new CircuitScene();
        scene.Initialize();
        read.Parse(scene);
        Assert.Equal(read.b!.Length, scene.trackLayoutPath.Length);
        var written = new CircuitConverter.SimplePathData(scene.trackLayoutPath[1]);
        Assert.Equal(read.b[1].j![0].p!.Length, written.j![0].p!.Length);
        Assert.Equal(read.b[1].j![0].p![7].x, written.j[0].p![7].x, 0.0011f);
        Assert.Equal(read.b[1].m![0].e, written.m![0].e);
    }

    [Theory]
    [InlineData(1.0005f, 1f)]
    [InlineData(-2.1239f, -2.123f)]
    [InlineData(3.25f, 3.25f)]
    public void Coordinates_travel_in_whole_millimetres(float drawn, float written) =>
        Assert.Equal(written, CircuitConverter.Truncate(drawn));

    [Fact]
    public void Damaged_circuit_data_is_refused_with_a_reason()
    {
        var scene = new CircuitScene();
        SimulationLoader.LoadCircuit(scene, new()
        {
            simulationDesignData = new() { trackData = CircuitBuilder.Blob(Circuit.ECircuit.Milan)[..500] },
        });
        Assert.Contains("damaged", scene.loadFailure);
    }

    [Fact]
    public void The_grid_alternates_sides_and_leads_back_from_the_line()
    {
        var scene = CircuitCheck.Prepare(CircuitBuilder.Build(CircuitBuilder.Venue(Circuit.ECircuit.Guildford)), 0);
        var gate = scene.GetTrackPath().data.gates[0];
        for (var place = 1; place <= CircuitScene.gridBoxCount; place++)
        {
            var box = scene.GetGridBox(place).position - gate.position;
            Assert.Equal(-19.6f * place, SimVector3.Dot(box, gate.unblendedNormal), 0.5f);
            // Guildford's pole is on the right, so the odd places stand there.
            Assert.Equal(place % 2 == 1 ? 5 : -5, SimVector3.Dot(box, gate.unblendedTangent), 0.3f);
        }
    }

    [Theory]
    [InlineData(-1, 9)]
    [InlineData(-10, 0)]
    [InlineData(9, 9)]
    [InlineData(10, 0)]
    [InlineData(23, 3)]
    public void Gate_numbers_go_round(int index, int wrapped) => Assert.Equal(wrapped, PathUtility.WrapIndex(index, 10));

    [Theory]
    [InlineData(60, 5, 2, true)]
    [InlineData(60, 5, 62, true)]
    [InlineData(60, 5, 30, false)]
    [InlineData(10, 20, 20, true)]
    public void A_range_of_gates_may_cross_the_line(int start, int end, int gate, bool inside) =>
        Assert.Equal(inside, PathUtility.IsGateInBetweenOthersInclusive(start, end, gate));

    [Fact]
    public void An_open_curve_keeps_its_ends_and_measures_its_way()
    {
        var spline = CatmullRomSpline.Create([new(0, 0, 0), new(0, 0, 50), new(40, 0, 80), new(90, 0, 80)], SplineTypes.Open);
        var length = spline.ParametrizeByArcLength(64);

        Assert.Equal(new(0, 0, 0), spline.EvalPositionParametrized(0));
        Assert.Equal(0, SimVector3.Distance(new(90, 0, 80), spline.EvalPositionParametrized(length)), 1e-3f);
        var walked = 0f;
        for (var i = 1; i <= 100; i++)
            walked += SimVector3.Distance(spline.EvalPositionParametrized(length * (i - 1) / 100), spline.EvalPositionParametrized(length * i / 100));
        Assert.Equal(length, walked, 0.1f);
    }

    [Fact]
    public void The_lap_model_is_steady_and_knows_the_faster_car()
    {
        var race = new HeadlessRace(new RaceSetup(Circuit.ECircuit.Tondela, 0), new(), seed: 1);
        using var scope = race.Context.Enter();
        var slow = Lap(90);

        Assert.Equal(slow, Lap(90));
        Assert.InRange(slow.TotalSeconds, 40, 80);
        Assert.True(Lap(100) < slow);

        TimeSpan Lap(float topSpeed) => SimulationLapTimeModel.EstimateLapTime(
            new() { topSpeed = topSpeed, acceleration = 13, braking = 36, lowSpeedCorners = 1, mediumSpeedCorners = 1, highSpeedCorners = 1 },
            race.Race.circuitScene);
    }

    private static PathData Loop(float radius)
    {
        var points = new SimVector3[40];
        for (var i = 0; i < points.Length; i++)
        {
            var (sin, cos) = MathF.SinCos(i * 2 * MathF.PI / points.Length);
            points[i] = new(radius * sin, 0, radius * cos);
        }
        return Prepare([.. points]);
    }

    private static PathData Prepare(List<SimVector3> points)
    {
        var track = new PathData();
        track.layout.points = points;
        track.racingLineData.points = points;
        track.Prepare(Matrix4x4.identity, true);
        return track;
    }
}
