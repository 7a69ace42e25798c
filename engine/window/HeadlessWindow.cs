namespace Engine;

/// <summary>
/// Steps a world as a window does, but draws nothing and needs no display. All that
/// moves has the place where it would be seen, so that its motion can be measured.
/// </summary>
public sealed class HeadlessWindow : IDisposable
{
    private const float Beat = 1 / 60f;

    private readonly World _world;
    private PicturePace _pace;

    public HeadlessWindow(World world) => (_world, world.Renderer) = (world, new Nothing());

    /// <summary>One picture, and a logic frame when it is due.</summary>
    /// <param name="seconds">Since the last one.</param>
    public void Step(float seconds)
    {
        if (_pace.Pass(seconds) is { } frame) _world.Frame(frame);
        _world.Clock.Blend = _pace.Blend(_world.Clock.RealDelta);
        _world.QualityGovernor.Count(seconds, Beat);
    }

    public void Dispose() => _world.Renderer = null;

    private sealed class Nothing : ISceneRenderer
    {
        public void Draw(World world) { }
        public void Draw(World world, Camera camera) { }
        public void Forget() { }
        public void Dispose() { }
    }
}
