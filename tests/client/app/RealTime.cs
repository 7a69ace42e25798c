using Engine;

namespace Tests;

/// <summary>
/// Waits for another thread, process or service. The limit isn't a number of frames, because hundreds of them can pass
/// in a tenth of a second, and it is generous, because other tests and programs may keep the machine busy.
/// </summary>
public static class RealTime
{
    private static readonly TimeSpan Limit = TimeSpan.FromMinutes(5);

    public static void WaitUntil(Func<bool> condition) => Assert.True(SpinWait.SpinUntil(condition, Limit),
        $"The game stands at {UIManager.instance.currentScreenName}, {Services.Current.App?.stateManager.currentState?.stateType}.");

    /// <summary>Runs frames of the game until the condition is true.</summary>
    public static void RunFramesUntil(Func<bool> condition) =>
        WaitUntil(() => World.Current.RunUntil(condition, maxFrames: 30));
}
