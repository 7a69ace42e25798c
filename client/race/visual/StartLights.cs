/*
 * Builds a lamp board and runs its countdown. Create places the node and has Build make the
 * housing, the dark discs and one inactive node of lit discs per column. Play sets the clock to 0;
 * from then on OnFrame advances it and turns the time into a number of lit lamps. Show applies
 * that number, and does nothing if it hasn't changed. While the clock is null, OnFrame leaves the
 * lamps alone.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The five red lamps on the bridge over the start line. They go on one by one; when all go out, the race starts.
/// </summary>
public sealed class StartLights : Component
{
    public const int lampCount = 5;
    /// <summary>
    /// The lamps come on at 0.95, 1.9, 2.85, 3.8 and 4.75 seconds, so all five burn together for
    /// 0.85 seconds before they go out.
    /// </summary>
    private const float lampIntervalSeconds = 0.95f, secondsUntilLightsOut = 5.6f, secondsUntilSequenceEnd = 12;

    private readonly Node[] _lamps = new Node[lampCount];
    private SoftParticleRenderer _glow = null!;
    /// <summary>
    /// Must match the state of the lamp nodes, or Show skips a needed change. It starts at 0
    /// because Build creates them inactive.
    /// </summary>
    private int _litLampCount;

    /// <summary>
    /// Seconds since the first frame on the grid. Null before that, and again some six seconds after the start.
    /// </summary>
    public float? secondsSinceSequenceStart { get; private set; }

    /// <param name="drivingDirection">The direction in which the cars start.</param>
    public static StartLights Create(Node parent, Vector3 startBridgePosition, Vector3 drivingDirection)
    {
        var node = new Node("StartLights", parent);
        node.Transform.Position = startBridgePosition;
        node.Transform.Rotation = Angles.GetLookRotation(drivingDirection);
        var lights = node.Add<StartLights>();
        lights.Build();
        return lights;
    }

    private void Build()
    {
        const float height = 5.85f, lampSpacing = 1.9f;
        var housingBuilder = new MeshBuilder { Color = new SKColor(20, 22, 28) };
        housingBuilder.AddBox(new(0, height, -0.42f), new(lampSpacing * lampCount + 0.6f, 2.1f, 0.3f));
        housingBuilder.Color = new SKColor(74, 18, 20);
        // The lit discs at -0.6 lie just in front of these dark ones at -0.58, so they cover them
        // when switched on.
        for (var i = 0; i < lampCount; i++) AddDiscs(housingBuilder, i, -0.58f);
        var board = Node.Add<MeshRenderer>();
        board.Mesh = housingBuilder.Build("start lights");
        board.Material = new Material("Surface") { Order = 3 };

        var lampMaterial = new Material("Surface") { Order = 3 };
        lampMaterial.Set("_Color", new Vector4(9, 0.3f, 0.16f, 1));
        for (var i = 0; i < lampCount; i++)
        {
            var lampBuilder = new MeshBuilder { Color = SKColors.White, Surface = SurfaceKind.Lamp };
            AddDiscs(lampBuilder, i, -0.6f);
            _lamps[i] = new Node($"Lamp{i}", Node, active: false);
            var lamp = _lamps[i].Add<MeshRenderer>();
            lamp.Mesh = lampBuilder.Build("start lamp");
            lamp.Material = lampMaterial;
            lamp.CastsShadows = false;
        }
        _glow = new Node("Glow", Node).Add<SoftParticleRenderer>();
        _glow.IsGlowing = true;
        _glow.NearCameraFadeDistance = 0;

        static void AddDiscs(MeshBuilder builder, int column, float z)
        {
            const int sideCount = 14;
            foreach (var row in new[] { 0.48f, -0.48f })
            {
                // Columns are centred on the node: column 0 lies at (0 - 2) * 1.9 = -3.8 and
                // column 4 at 3.8.
                var middle = new Vector3((column - (lampCount - 1) / 2f) * lampSpacing, height + row, z);
                var first = builder.Point(middle, default, -Vector3.UnitZ);
                // The last rim point repeats the first to close the circle, so 15 points make 14
                // triangles. The indices rely on Point numbering its vertices one after another.
                for (var i = 0; i <= sideCount; i++)
                {
                    var (y, x) = MathF.SinCos(i * MathF.Tau / sideCount);
                    builder.Point(middle + new Vector3(x, y, 0) * 0.42f, default, -Vector3.UnitZ);
                    if (i > 0) builder.AddTriangle(first, first + i + 1, first + i);
                }
            }
        }
    }

    public void Play()
    {
        secondsSinceSequenceStart = 0;
        Show(0);
    }

    protected override void OnFrame()
    {
        if (secondsSinceSequenceStart is not { } previousSeconds) return;
        secondsSinceSequenceStart = previousSeconds + Clock.Delta;
        Show(secondsSinceSequenceStart >= secondsUntilLightsOut
            ? 0
            : Math.Min(lampCount, (int)(secondsSinceSequenceStart.Value / lampIntervalSeconds)));
        if (secondsSinceSequenceStart > secondsUntilSequenceEnd) secondsSinceSequenceStart = null;
    }

    private void Show(int litLampCount)
    {
        if (litLampCount == _litLampCount) return;
        _litLampCount = litLampCount;
        _glow.Clear();
        for (var i = 0; i < lampCount; i++)
        {
            GameUtility.SetActive(_lamps[i], i < litLampCount);
            // One glow serves both discs of a column. It is placed in world space when the count
            // changes, and its 1.9 and 5.85 must match lampSpacing and height in Build.
            if (i < litLampCount)
                _glow.Add(
                    Vector3.Transform(new((i - (lampCount - 1) / 2f) * 1.9f, 5.85f, -0.9f), Node.Transform.WorldMatrix),
                    4.2f, new(1, 0.07f, 0.04f, 0.75f));
        }
    }
}
