/// <summary>
/// Covers the scene for a moment when updates come again after a long gap. Meanwhile, wrongly
/// predicted cars are put in the right place, so that the player doesn't see them jump.
/// </summary>
public sealed class ResyncSceneFade
{
    /// <summary>
    /// <c>SceneCoveredSeconds</c>: how long the scene stays covered before and after the cars are moved
    /// to their right positions. <c>FadeSeconds</c>: how long it takes to cover or uncover the scene.
    /// </summary>
    private const double SceneCoveredSeconds = 0.1, FadeSeconds = 0.25;

    /// <summary>
    /// Both in seconds by the match server's clock. <c>mTimeWhenSceneIsCovered</c>: when the scene is completely
    /// covered. <c>mTimeWhenCarsAreMoved</c>: when the cars are moved to their right positions behind the cover.
    /// </summary>
    private double mTimeWhenSceneIsCovered = double.MinValue, mTimeWhenCarsAreMoved = double.MinValue;
    private double mPreviousServerTime = double.MaxValue;

    private static double Now => MultiplayerTime.instance.time;

    /// <summary>
    /// Whether all cars have to be moved to their right positions in this step, while the scene is covered.
    /// </summary>
    public bool ShouldRepositionCars { get; private set; }

    /// <summary>How opaque the cover over the scene is, from 0 to 1.</summary>
    public float CoverOpacity =>
        (float)Math.Clamp(
            1 - Math.Max(mTimeWhenSceneIsCovered - Now, Now - mTimeWhenCarsAreMoved - SceneCoveredSeconds)
            / FadeSeconds, 0, 1);

    /// <summary>
    /// Call when the cars have been placed for a race. The scene is covered at first and then
    /// fades in, because a player who joins a running race still waits for the first updates.
    /// </summary>
    public void StartWithCoveredScene() =>
        (mTimeWhenSceneIsCovered, mTimeWhenCarsAreMoved, mPreviousServerTime, ShouldRepositionCars) =
        (Now, Now, double.MaxValue, false);

    /// <param name="time">
    /// The earliest time at which the cars can be moved to their
    /// right positions, in seconds by the match server's clock.
    /// </param>
    public void Request(double time)
    {
        var coverOpacity = CoverOpacity;
        var earliestFadeOutEnd = Now + (1 - CoverOpacity) * FadeSeconds;
        mTimeWhenCarsAreMoved =
            Math.Max(Now > mTimeWhenCarsAreMoved ? earliestFadeOutEnd + SceneCoveredSeconds : mTimeWhenCarsAreMoved,
                time);
        // If the scene is already covered, keep it covered. Otherwise
        // cars would be seen in the wrong places for a moment.
        mTimeWhenSceneIsCovered = coverOpacity > 0 ? earliestFadeOutEnd : mTimeWhenCarsAreMoved - SceneCoveredSeconds;
    }

    /// <summary>Call in each step before the cars move.</summary>
    public void Step() => (ShouldRepositionCars, mPreviousServerTime) =
        (mPreviousServerTime < mTimeWhenCarsAreMoved && mTimeWhenCarsAreMoved <= Now, Now);
}
