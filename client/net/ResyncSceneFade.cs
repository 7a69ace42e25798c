/// <summary>
/// Covers the scene for a moment when updates come again after a long gap, or when the game's clock was wrong.
/// Meanwhile, cars in wrong places are put in the right ones, so that the player doesn't see them jump.
/// </summary>
public sealed class ResyncSceneFade
{
    /// <summary>
    /// <c>SceneCoveredSeconds</c>: how long the scene stays covered before and after the cars are moved
    /// to their right positions. <c>FadeSeconds</c>: how long it takes to cover or uncover the scene.
    /// <c>MinClockSetbackSeconds</c>: if the game's clock is set back by more than this, all cars are moved at once.
    /// </summary>
    private const double SceneCoveredSeconds = 0.1, FadeSeconds = 0.25, MinClockSetbackSeconds = 1;

    /// <summary>
    /// Both in seconds by the match server's clock. <c>_timeWhenSceneIsCovered</c>: when the scene is completely
    /// covered. <c>_timeWhenCarsAreMoved</c>: when the cars are moved to their right positions behind the cover.
    /// </summary>
    private double _timeWhenSceneIsCovered = double.MinValue, _timeWhenCarsAreMoved = double.MinValue;
    private double _previousServerTime = double.MaxValue;

    private static double Now => MultiplayerTime.instance.time;

    /// <summary>
    /// Whether all cars have to be moved to their right positions in this step, while the scene is covered.
    /// </summary>
    public bool ShouldRepositionCars { get; private set; }

    /// <summary>How opaque the cover over the scene is, from 0 to 1.</summary>
    public float CoverOpacity =>
        (float)Math.Clamp(
            1 - Math.Max(_timeWhenSceneIsCovered - Now, Now - _timeWhenCarsAreMoved - SceneCoveredSeconds)
            / FadeSeconds, 0, 1);

    /// <summary>
    /// Call when the cars have been placed for a race. The scene is covered at first and then
    /// fades in, because a player who joins a running race still waits for the first updates.
    /// </summary>
    public void StartWithCoveredScene()
    {
        _timeWhenSceneIsCovered = Now;
        _timeWhenCarsAreMoved = Now;
        _previousServerTime = double.MaxValue;
        ShouldRepositionCars = false;
    }

    /// <param name="time">
    /// The earliest time at which the cars can be moved to their
    /// right positions, in seconds by the match server's clock.
    /// </param>
    public void Request(double time)
    {
        var coverOpacity = CoverOpacity;
        var earliestFadeOutEnd = Now + (1 - CoverOpacity) * FadeSeconds;
        _timeWhenCarsAreMoved =
            Math.Max(Now > _timeWhenCarsAreMoved ? earliestFadeOutEnd + SceneCoveredSeconds : _timeWhenCarsAreMoved,
                time);
        // If the scene is already covered, keep it covered. Otherwise
        // cars would be seen in the wrong places for a moment.
        _timeWhenSceneIsCovered = coverOpacity > 0 ? earliestFadeOutEnd : _timeWhenCarsAreMoved - SceneCoveredSeconds;
    }

    /// <summary>Call in each step before the cars move.</summary>
    public void Step()
    {
        // While the match server's machine sleeps, its clock may stand still. Afterwards, the game's clock is ahead
        // until the server's next reply sets it back. Moments that were planned by the wrong clock would come much too
        // late, and until then cars would be in the wrong places. So all cars are moved now, and the scene fades in.
        if (_previousServerTime < double.MaxValue && _previousServerTime - Now > MinClockSetbackSeconds)
        {
            _timeWhenSceneIsCovered = _timeWhenCarsAreMoved = Now;
            _previousServerTime = double.MinValue;
        }
        ShouldRepositionCars = _previousServerTime < _timeWhenCarsAreMoved && _timeWhenCarsAreMoved <= Now;
        _previousServerTime = Now;
    }
}
