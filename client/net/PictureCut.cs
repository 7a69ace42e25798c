/// <summary>
/// After a long silence cars can be anywhere. Then the picture is covered for a moment, and whoever was guessed wrong is put where he
/// belongs: nobody sees a car leap.
/// </summary>
public sealed class PictureCut
{
    /// <summary>So many seconds it is covered before and after, and so long that takes to come and to go.</summary>
    private const double Covered = 0.1, Fades = 0.25;

    /// <summary>From when on it is covered, and when the cars are put in place, by the match's clock.</summary>
    private double mFrom = double.MinValue, mAt = double.MinValue;
    private double mBefore = double.MaxValue;

    private static double Now => MultiplayerTime.instance.time;

    /// <summary>In this step all cars are put where they belong.</summary>
    public bool IsNow { get; private set; }

    /// <summary>How much of the picture is covered, from 0 to 1.</summary>
    public float Cover => (float)Math.Clamp(1 - Math.Max(mFrom - Now, Now - mAt - Covered) / Fades, 0, 1);

    /// <summary>The cars have been placed for a race. Whoever joins it while it runs sees it fade in: the first news are still to come.</summary>
    public void Begin() => (mFrom, mAt, mBefore, IsNow) = (Now, Now, double.MaxValue, false);

    /// <param name="time">When there is something to show again.</param>
    public void Ask(double time)
    {
        var (cover, soonest) = (Cover, Now + (1 - Cover) * Fades);
        mAt = Math.Max(Now > mAt ? soonest + Covered : mAt, time);
        // What is covered already stays so: cars would be seen for a moment where they don't belong.
        mFrom = cover > 0 ? soonest : mAt - Covered;
    }

    /// <summary>Before the cars move.</summary>
    public void Step() => (IsNow, mBefore) = (mBefore < mAt && mAt <= Now, Now);
}
