/*
 * Checks venues, the geometry computed from track points, and the lookups, grid places and lap
 * times that depend on them. Tests that need only a road hand plain points to Prepare, directly or
 * through Loop, and read gates, corners and sectors from the PathData it returns. Tests of real
 * circuits get a venue from CircuitBuilder, or its serialized bytes, and load the result into a
 * CircuitScene. The remaining tests call single helpers with fixed values. No track, scene or race
 * is shared between tests.
 */
using VLTShared;

namespace Tests;

public class CircuitTests
{
    /// <summary>
    /// Each file in the circuits folder becomes one test case, named after the file without its
    /// extension, so a new circuit file is tested without a change here. OfType also narrows the
    /// nullable file names to plain strings.
    /// </summary>
    public static TheoryData<string> VenueNames =>
    [
        .. Directory.GetFiles(ContentFolder.Path("circuits")).Select(Path.GetFileNameWithoutExtension).OfType<string>()
    ];

    [Theory]
    [MemberData(nameof(VenueNames))]
    public void Every_venue_can_be_raced_on(string name)
    {
        // This overload of TryParse respects case, so a file name has to be spelled exactly like
        // its enum member.
        Assert.True(Enum.TryParse<Circuit.ECircuit>(name, out var circuit), $"{name} is missing in ECircuit.");
        var venue = CircuitBuilder.GetVenue(circuit);
        Assert.Empty(CircuitChecker.FindFaults(venue));
        Assert.All(venue.Layouts, layout => Assert.InRange(layout.LapTimeSeconds, 50, 90));
    }

    [Theory]
    [InlineData("16")]
    [InlineData("monaco")]
    [InlineData("port sauvage")]
    [InlineData("Пор-Соваж")]
    public void A_circuit_is_found_by_its_number_and_by_each_of_its_names(string searchText) =>
        Assert.Equal(Circuit.ECircuit.Monaco, CircuitNames.FindCircuit(searchText));

    [Fact]
    public void Circuits_are_found_without_accents_and_an_unknown_name_brings_a_list_of_all_circuits()
    {
        Assert.Equal(Circuit.ECircuit.Paris, CircuitNames.FindCircuit("quai lumiere"));
        // No circuit has the number 99, so the lookup throws, and its message has to offer the
        // valid names with their numbers in brackets.
        Assert.Contains("Corran Head (13)",
            Assert.Throws<InvalidDataException>(() => CircuitNames.FindCircuit("99")).Message);
    }

    [Fact]
    public void A_track_of_one_kilometre_has_65_gates_along_it_and_three_sectors()
    {
        // Loop takes a radius, so the wanted circumference of 1000 is divided by 2π, which gives
        // about 159.
        var track = Loop(1000 / (2 * MathF.PI));

        Assert.Equal(65, track.gateCount);
        // 65 gates can't be split evenly by three: the sectors get 22, 22 and 21 gates.
        Assert.Equal([0, 22, 44], GetSectorStartGateIds(track));
        // The distance from gate 0 to gate 64 leaves out the last stretch back to the start. Gate
        // 64's own distance adds it, and only then is the lap complete.
        Assert.Equal(track.length, PathUtility.GetDistanceBetweenGates(track, 0, 64) + track.gates[64].distance, 2f);

        static IEnumerable<int> GetSectorStartGateIds(PathData track) =>
            track.gates.Where(gate => gate.gateType == PathData.GateType.Sector).Select(gate => gate.id);
    }

    [Fact]
    public void The_number_of_corners_does_not_depend_on_the_position_of_the_start_line()
    {
        var venue = CircuitBuilder.GetVenue(Circuit.ECircuit.Tondela);
        var points = new TrackShape(venue, venue.Layouts[0]).GetCenterLine();
        var originalCornerCount = Prepare([.. points.Select(p => new SimVector3(p.X, 0, p.Y))]).corners.Count;

        // Joining the points from first onwards to the ones before it gives the same closed road
        // with another starting point. The start line thus moves round the lap in steps of ten
        // points.
        for (var first = 0; first < points.Length; first += 10)
        {
            var track = Prepare([.. points[first..].Concat(points[..first]).Select(p => new SimVector3(p.X, 0, p.Y))]);

            // A start line inside a corner can change how that corner is counted, so a difference
            // of two either way is accepted.
            Assert.InRange(track.corners.Count, originalCornerCount - 2, originalCornerCount + 2);
            // Two corners with the same start gate would mean that one bend was counted twice.
            Assert.Equal(track.corners.Count, track.corners.Select(corner => corner.startGateID).Distinct().Count());
            Assert.All(track.gates, gate => Assert.True(gate.corner != null || gate.straight != null));
        }
    }

    [Fact]
    public void Circuit_data_stays_the_same_when_it_is_sent_and_loaded()
    {
        var circuitBytes = CircuitBuilder.GetSerializedCircuit(Circuit.ECircuit.Ardennes);
        var loadedData = Serializer.Deserialize(new CircuitConverter.CircuitData(), circuitBytes);
        Assert.NotNull(loadedData);
        // Comparing the bytes of a second serialization covers everything the format writes,
        // without a list of fields that would have to be kept up to date.
        Assert.Equal(circuitBytes, Serializer.Serialize(loadedData));

        var scene = new CircuitScene();
        scene.Initialize();
        loadedData.Parse(scene);
        Assert.Equal(loadedData.b!.Length, scene.trackLayoutPath.Length);
        var convertedPath = new CircuitConverter.SimplePathData(scene.trackLayoutPath[1]);
        Assert.Equal(loadedData.b[1].j![0].p!.Length, convertedPath.j![0].p!.Length);
        // Coordinates are sent in whole millimetres, so a converted value may be one millimetre
        // off, plus a little for float rounding.
        Assert.Equal(loadedData.b[1].j![0].p![7].x, convertedPath.j[0].p![7].x, 0.0011f);
        Assert.Equal(loadedData.b[1].m![0].e, convertedPath.m![0].e);
    }

    /// <summary>
    /// Digits beyond the millimetre are cut off towards zero, not rounded: -2.1239 becomes -2.123,
    /// whereas both rounding and flooring would give -2.124.
    /// </summary>
    [Theory]
    [InlineData(1.0005f, 1f)]
    [InlineData(-2.1239f, -2.123f)]
    [InlineData(3.25f, 3.25f)]
    public void Coordinates_are_sent_in_whole_millimetres(float coordinate, float sentCoordinate) =>
        Assert.Equal(sentCoordinate, CircuitConverter.Truncate(coordinate));

    [Fact]
    public void Damaged_circuit_data_is_refused_with_a_reason()
    {
        var scene = new CircuitScene();
        // Only the first 500 bytes are kept, so the data ends too early. LoadCircuit must not
        // throw because of that; it leaves the reason in the scene's loadFailure.
        SimulationLoader.LoadCircuit(scene, new()
        {
            simulationDesignData = new()
                { trackData = CircuitBuilder.GetSerializedCircuit(Circuit.ECircuit.Milan)[..500] },
        });
        Assert.Contains("damaged", scene.loadFailure);
    }

    [Fact]
    public void The_grid_places_alternate_between_left_and_right_behind_the_start_line()
    {
        var scene = CircuitChecker.Prepare(CircuitBuilder.Build(CircuitBuilder.GetVenue(Circuit.ECircuit.Guildford)),
            0);
        var gate = scene.GetTrackPath().data.gates[0];
        // Grid places count from 1, so the loop includes gridBoxCount itself.
        for (var place = 1; place <= CircuitScene.gridBoxCount; place++)
        {
            var gridBoxOffset = scene.GetGridBox(place).position - gate.position;
            // The dot product with the gate's normal measures the distance along the road, and a
            // negative result lies behind the line: place 1 is at -19.6 and place 3 at -58.8. The
            // tangent measures the distance to the side in the same way.
            Assert.Equal(-19.6f * place, SimVector3.Dot(gridBoxOffset, gate.unblendedNormal), 0.5f);
            // In Guildford, the first grid place is on the right, and so are all other odd ones.
            Assert.Equal(place % 2 == 1 ? 5 : -5, SimVector3.Dot(gridBoxOffset, gate.unblendedTangent), 0.3f);
        }
    }

    /// <summary>
    /// The remainder operator of C# keeps the sign, so -1 % 10 is -1. WrapIndex has to return 9
    /// there, as its callers need a valid gate number from 0 to 9.
    /// </summary>
    [Theory]
    [InlineData(-1, 9)]
    [InlineData(-10, 0)]
    [InlineData(9, 9)]
    [InlineData(10, 0)]
    [InlineData(23, 3)]
    public void Track_gate_numbers_start_again_at_0_after_the_last_gate(int index, int expectedIndex) =>
        Assert.Equal(expectedIndex, PathUtility.WrapIndex(index, 10));

    /// <summary>
    /// A start greater than the end means that the range runs over the start line: 60 to 5 contains
    /// 62 and 2, but not 30. The last case shows that the end gate itself belongs to the range.
    /// </summary>
    [Theory]
    [InlineData(60, 5, 2, true)]
    [InlineData(60, 5, 62, true)]
    [InlineData(60, 5, 30, false)]
    [InlineData(10, 20, 20, true)]
    public void A_range_of_track_gates_may_cross_the_start_line(int start, int end, int gate, bool isInside) =>
        Assert.Equal(isInside, PathUtility.IsGateInBetweenOthersInclusive(start, end, gate));

    [Fact]
    public void An_open_curve_keeps_its_ends_and_measures_its_length()
    {
        var spline = CatmullRomSpline.Create([new(0, 0, 0), new(0, 0, 50), new(40, 0, 80), new(90, 0, 80)],
            SplineTypes.Open);
        // This has to come before the EvalPositionParametrized calls, which take a distance along
        // the curve from 0 to the length returned here.
        var length = spline.ParametrizeByArcLength(64);

        Assert.Equal(new(0, 0, 0), spline.EvalPositionParametrized(0));
        Assert.Equal(0, SimVector3.Distance(new(90, 0, 80), spline.EvalPositionParametrized(length)), 1e-3f);
        var measuredLength = 0f;
        // Adds up 100 straight pieces between points at equal distances. Straight pieces cut the
        // bends slightly, hence the tolerance.
        for (var i = 1; i <= 100; i++)
            measuredLength += SimVector3.Distance(spline.EvalPositionParametrized(length * (i - 1) / 100),
                spline.EvalPositionParametrized(length * i / 100));
        Assert.Equal(length, measuredLength, 0.1f);
    }

    [Fact]
    public void The_estimated_lap_time_is_always_the_same_and_shorter_for_a_faster_car()
    {
        var race = new HeadlessRace(new RaceDefinition(Circuit.ECircuit.Tondela, 0), new(), seed: 1);
        using var scope = race.Context.Enter();
        var slowLapTime = EstimateLap(90);

        // Compared without a tolerance, because the same car on the same circuit must give exactly
        // the same time.
        Assert.Equal(slowLapTime, EstimateLap(90));
        Assert.InRange(slowLapTime.TotalSeconds, 40, 80);
        Assert.True(EstimateLap(100) < slowLapTime);

        TimeSpan EstimateLap(float topSpeed) => SimulationLapTimeModel.EstimateLapTime(
            new()
            {
                topSpeed = topSpeed, acceleration = 13, braking = 36, lowSpeedCorners = 1, mediumSpeedCorners = 1,
                highSpeedCorners = 1
            }, race.Race.circuitScene);
    }

    private static PathData Loop(float radius)
    {
        var points = new SimVector3[40];
        // The points start at (0, 0, radius) and pass (radius, 0, 0) at i = 10. The first point
        // isn't repeated at the end, since the path closes itself.
        for (var i = 0; i < points.Length; i++)
        {
            var (sin, cos) = MathF.SinCos(i * 2 * MathF.PI / points.Length);
            points[i] = new(radius * sin, 0, radius * cos);
        }
        return Prepare([.. points]);
    }

    /// <summary>
    /// Gives the road and the racing line the same points, so the racing line runs along the
    /// centre. The identity matrix leaves the points where they are.
    /// </summary>
    private static PathData Prepare(List<SimVector3> points)
    {
        var track = new PathData();
        track.layout.points = points;
        track.racingLineData.points = points;
        track.Prepare(Matrix4x4.identity, true);
        return track;
    }
}
