namespace Engine;

/// <summary>
/// Runs a world like a window, but draws nothing and needs no display. All moving
/// objects still get their smoothed positions, so that tests can measure their motion.
/// </summary>
public sealed class HeadlessWindow : IDisposable
{
    private const float FrameSeconds = 1 / 60f;

    private readonly World _world;
    private LogicFrameScheduler _logicFrameScheduler;

    public HeadlessWindow(World world) => (_world, world.Renderer) = (world, new NullRenderer());

    /// <summary>Advances the time as if a frame was drawn, and runs a logic frame if one is due.</summary>
    /// <param name="seconds">The seconds since the last call.</param>
    public void Step(float seconds)
    {
        if (_logicFrameScheduler.Pass(seconds) is { } frame) _world.RunFrame(frame);
        _world.Clock.InterpolationFactor = _logicFrameScheduler.GetProgressBetweenLogicFrames(_world.Clock.RealDelta);
        _world.QualityGovernor.Count(seconds, FrameSeconds);
    }

    public void Dispose() => _world.Renderer = null;

    private sealed class NullRenderer : ISceneRenderer
    {
        public void Draw(World world) { }
        public void Draw(World world, Camera camera) { }
        public void FreeUnusedTextures() { }
        public void Dispose() { }
    }
}
