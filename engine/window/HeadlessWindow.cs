namespace Engine;

/// <summary>
/// Runs a world like a window, but draws nothing and needs no display. All moving
/// objects still get their smoothed positions, so that tests can measure their motion.
/// </summary>
public sealed class HeadlessWindow : IDisposable
{
    private const float Beat = 1 / 60f;

    private readonly World _world;
    private PicturePace _pace;

    public HeadlessWindow(World world) => (_world, world.Renderer) = (world, new Nothing());

    /// <summary>Advances the time as if a frame was drawn, and runs a logic frame if one is due.</summary>
    /// <param name="seconds">The seconds since the last call.</param>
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
