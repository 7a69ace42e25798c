public static partial class GameUtility
{
    public static void SetActive(UICanvasAlphaAsActive? target, bool active)
    {
        if (target.IsAlive()) target.SetActive(active);
    }

    /// <summary>
    /// A null array counts as empty, and the overload above skips entries that are null or no
    /// longer alive.
    /// </summary>
    public static void SetActive(UICanvasAlphaAsActive?[]? targets, bool active)
    {
        foreach (var target in targets ?? []) SetActive(target, active);
    }
}
