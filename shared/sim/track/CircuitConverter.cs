/*
 * Carries a circuit's paths, garages and matrix between the simulation's objects and plain records
 * that can be stored. Constructors and the Convert methods go from simulation to record, the Parse
 * methods back. Both ParseCircuit overloads read a CircuitData and let it fill the scene inside
 * Fill, which turns an exception into the scene's loadFailure; code that calls CircuitData.Parse
 * itself gets the exception. The records hold no gates, so the scene still needs
 * PrepareCircuitData afterwards.
 */
namespace VLTShared;

/// <summary>
/// Converts circuits to and from their serialised form, binary or JSON. The
/// short names of its records' fields and their order are part of the format.
/// </summary>
public static class CircuitConverter
{
    public class CircuitData
    {
        public CircuitScene.PolePositionLocation a;
        /// <summary>
        /// An index in b is a layout number: the scene's GetTrackPath takes the path at the value
        /// of its TrackLayout, so the order must be kept.
        /// </summary>
        public SimplePathData[]? b;
        public SimplePathData? c, d, e;
        public SimplePathData[]? f;
        public SimpleGarageData[]? j;
        public SimpleMatrix4x4? m;

        /// <summary>
        /// Copies the data into a scene. Throws if data is missing, and the scene is then incomplete.
        /// </summary>
        public void Parse(CircuitScene scene)
        {
            scene.polePositionLocation = a;
            scene.trackLayoutPath = ParsePaths(b);
            // These three fill path objects that the scene already has, while the arrays get new
            // ones. A scene that took its paths from another through CopyPreparedPaths would
            // change that one too, unless Initialize has replaced them.
            ThrowIfMissing(c).Parse(scene.pitlanePath);
            ThrowIfMissing(d).Parse(scene.pitlaneEntryPath);
            ThrowIfMissing(e).Parse(scene.pitlaneExitPath);
            scene.crashPaths = ParsePaths(f);
            scene.teamPitGarages = Array.ConvertAll(ThrowIfMissing(j), garage => garage.Parse());
            ThrowIfMissing(m).Parse(ref scene.matrix);
        }
    }

    public class SimplePathData
    {
        /// <summary>
        /// b starts as true, so unless it is set to false, a crash lane counts for any layout and c
        /// makes no difference.
        /// </summary>
        public bool a, b = true;
        public Circuit.TrackLayout c;
        public bool d;
        public float e;
        public bool f;
        public float g;
        public bool h;
        public PathData.GateParticleType[]? i = [];
        public SimpleSplineData[]? j;
        public PathData.Type k;
        public SimpleMatrix4x4? z;
        public int l;
        public SimpleAttackMode[]? m;

        /// <summary>
        /// Needed because the constructor below takes away the implicit one; it makes an empty
        /// record whose fields are set later.
        /// </summary>
        public SimplePathData() { }

        public SimplePathData(PathDataComponent component)
        {
            var path = component.data;
            a = path.isCrashLane;
            b = path.crashLaneForAnyLayout;
            c = (Circuit.TrackLayout)path.crashSplineForLayout;
            d = path.crashHasMaxRotation;
            e = path.crashMaxRotationValue;
            f = path.crashHasMinRotation;
            g = path.crashMinRotationValue;
            h = path.setParticleTypePerGate;
            i = path.gateParticleType;
            j = ConvertSplineData(path.splines);
            k = path.type;
            z = new(component.matrix);
            l = path.startGateID;
            m = Array.ConvertAll(path.attackModeData, zone => new SimpleAttackMode(zone));
        }

        public PathDataComponent Parse() => Parse(new());

        /// <summary>
        /// Fills the given component and returns the same one. j and z are required; i and m may be
        /// null and become empty arrays. If j is missing, the flags above it have already been
        /// written.
        /// </summary>
        public PathDataComponent Parse(PathDataComponent component)
        {
            var path = component.data;
            path.isCrashLane = a;
            path.crashLaneForAnyLayout = b;
            path.crashSplineForLayout = (int)c;
            path.crashHasMaxRotation = d;
            path.crashMaxRotationValue = e;
            path.crashHasMinRotation = f;
            path.crashMinRotationValue = g;
            path.setParticleTypePerGate = h;
            path.gateParticleType = i ?? [];
            path.splines = Array.ConvertAll(ThrowIfMissing(j), spline => spline.Parse());
            path.type = k;
            ThrowIfMissing(z).Parse(ref component.mMatrix);
            path.startGateID = l;
            path.attackModeData = SimpleAttackMode.Parse(m);
            return component;
        }
    }

    public class SimpleGarageData
    {
        public TeamPitGarage.Direction a = TeamPitGarage.Direction.AntiClockwise;
        public SimplePathData? b, c;
        public SimplePathData[]? d, e;

        public SimpleGarageData() { }

        public SimpleGarageData(TeamPitGarage garage)
        {
            a = garage.direction;
            b = new(garage.pitboxEntryPath);
            c = new(garage.pitboxExitPath);
            d = ConvertPathData(garage.garageEntryPath);
            e = ConvertPathData(garage.garageExitPath);
        }

        /// <summary>
        /// Throws before a garage is returned if b, c, d or e is null; empty arrays in d and e are
        /// accepted.
        /// </summary>
        public TeamPitGarage Parse() => new()
        {
            direction = a,
            pitboxEntryPath = ThrowIfMissing(b).Parse(),
            pitboxExitPath = ThrowIfMissing(c).Parse(),
            garageEntryPath = ParsePaths(d),
            garageExitPath = ParsePaths(e),
        };
    }

    public class SimpleSplineData
    {
        public SimpleVector3[]? p;
        public float l;

        public SimpleSplineData() { }

        public SimpleSplineData(PathData.SplineData spline)
        {
            // Points are cut to millimetres, but l keeps the spline's own length, so it may differ
            // slightly from a length measured along p.
            p = [.. spline.points.Select(TruncateVector3)];
            l = spline.length;
        }

        public PathData.SplineData Parse() =>
            new() { points = [.. ThrowIfMissing(p).Select(point => point.Parse())], length = l };
    }

    public class SimpleVector3
    {
        public float x, y, z;

        public SimpleVector3() { }
        public SimpleVector3(float x, float y, float z) => (this.x, this.y, this.z) = (x, y, z);

        public SimVector3 Parse() => new(x, y, z);
    }

    public class SimpleAttackMode
    {
        public int s, e;
        public float i;

        public SimpleAttackMode() { }

        public SimpleAttackMode(PathData.AttackMode zone) =>
            (s, e, i) = (zone.startGateID, zone.endGateID, zone.side);

        /// <summary>
        /// Static, unlike the other Parse methods, because it takes the whole array and has to cope
        /// with null, which becomes an empty array.
        /// </summary>
        public static PathData.AttackMode[] Parse(SimpleAttackMode[]? records) => Array.ConvertAll(
            records ?? [], zone => new PathData.AttackMode { startGateID = zone.s, endGateID = zone.e, side = zone.i });
    }

    /// <summary>The matrix values, row by row.</summary>
    public class SimpleMatrix4x4
    {
        /// <summary>
        /// The letters count row * 4 + column: g is number 6 from 0, so row 1, column 2, which is
        /// m12.
        /// </summary>
        public float a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p;

        public SimpleMatrix4x4() { }

        public SimpleMatrix4x4(Matrix4x4 from)
        {
            a = from.m00;
            b = from.m01;
            c = from.m02;
            d = from.m03;
            e = from.m10;
            f = from.m11;
            g = from.m12;
            h = from.m13;
            i = from.m20;
            j = from.m21;
            k = from.m22;
            l = from.m23;
            m = from.m30;
            n = from.m31;
            o = from.m32;
            p = from.m33;
        }

        public Matrix4x4 Parse(ref Matrix4x4 matrix)
        {
            matrix.m00 = a;
            matrix.m01 = b;
            matrix.m02 = c;
            matrix.m03 = d;
            matrix.m10 = e;
            matrix.m11 = f;
            matrix.m12 = g;
            matrix.m13 = h;
            matrix.m20 = i;
            matrix.m21 = j;
            matrix.m22 = k;
            matrix.m23 = l;
            matrix.m30 = m;
            matrix.m31 = n;
            matrix.m32 = o;
            matrix.m33 = p;
            return matrix;
        }
    }

    /// <summary>
    /// The config is read inside the lambda, so if simulationDesignData is null, the exception
    /// reaches Fill and becomes a loadFailure instead of going to the caller.
    /// </summary>
    public static void ParseCircuit(MSG_Wrapper_SetupDesignDataConfig config, CircuitScene scene) =>
        Fill(scene,
            () => Serializer.Deserialize<CircuitData>(new CircuitData(), config.simulationDesignData!.trackData!));

    public static void ParseCircuit(string json, CircuitScene scene) => Fill(scene, () => Json.Read<CircuitData>(json));

    public static SimplePathData ConvertPathData(PathDataComponent component) => new(component);

    public static SimplePathData[] ConvertPathData(PathDataComponent[] pathComponents) =>
        Array.ConvertAll(pathComponents, ConvertPathData);

    public static SimpleSplineData[] ConvertSplineData(PathData.SplineData[] splines) =>
        Array.ConvertAll(splines, spline => new SimpleSplineData(spline));

    public static SimpleVector3 TruncateVector3(SimVector3 vector) =>
        new(Truncate(vector.x), Truncate(vector.y), Truncate(vector.z));

    public static SimpleVector3 TruncateVector3(SimVector3 vector, SimVector3 minus) => TruncateVector3(vector - minus);

    /// <summary>Cuts a length to whole millimetres, which is precise enough for a track.</summary>
    public static float Truncate(float value) => HasMoreThen3Decimals(value) ? (int)(value * 1000) / 1000f : value;

    /// <summary>
    /// Decides whether Truncate cuts: 12.3456 gives 12345.6, which leaves a remainder, so it
    /// becomes 12.345, and -12.3456 becomes -12.345, towards zero. Floats from 8,388,608 up have no
    /// fraction, so lengths beyond about 8,389 m stay as they are and never reach the cast to int.
    /// </summary>
    public static bool HasMoreThen3Decimals(float value) => value * 1000 % 1 != 0;

    private static void Fill(CircuitScene scene, Func<CircuitData?> readData)
    {
        try
        {
            // loadFailure is cleared only after the whole Parse. After an exception the scene may
            // be half filled, and callers learn of it from loadFailure alone.
            ThrowIfMissing(readData()).Parse(scene);
            scene.loadFailure = null;
        }
        catch (Exception error)
        {
            scene.loadFailure = $"The circuit data is damaged: {error.Message}";
            Debug.LogError(error);
        }
    }

    private static PathDataComponent[] ParsePaths(SimplePathData[]? paths) =>
        Array.ConvertAll(ThrowIfMissing(paths), path => path.Parse());

    /// <summary>
    /// The message names the type, not the field: a missing c, d or e of CircuitData gives the same
    /// text, "A SimplePathData is missing."
    /// </summary>
    private static T ThrowIfMissing<T>(T? part) where T : class =>
        part ?? throw new InvalidDataException($"A {typeof(T).Name} is missing.");
}
