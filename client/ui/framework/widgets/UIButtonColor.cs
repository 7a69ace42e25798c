/// <summary>Gives a button the look for its purpose, such as to confirm or to cancel.</summary>
public class UIButtonColor : Component
{
    public enum ColorMode { Regular, Confirm, Cancel, Close, Continue, Tutorial }

    public ColorMode mode;
    public float alpha = 1;
    /// <summary>
    /// Equal to none of the modes, so the first SetMode call takes effect even for Regular.
    /// </summary>
    private ColorMode mCurrentMode = (ColorMode)(-1);
    private float mCurrentAlpha = 1;

    protected override void OnActivate() => Apply();

    protected override void OnFrame()
    {
        // The public fields can be written directly, without SetMode, so each frame compares them
        // with what was last applied. Tiny differences in alpha are ignored.
        if (mode != mCurrentMode || MathF.Abs(alpha - mCurrentAlpha) > .0001f) Apply();
    }

    public void SetMode(ColorMode to)
    {
        if (to == mCurrentMode) return;
        mode = to;
        Apply();
    }

    private void Apply()
    {
        // Noted before the exit below, so a node without a ButtonGraphic does not repeat the
        // attempt in each frame.
        mCurrentMode = mode;
        mCurrentAlpha = alpha;
        if (Get<ButtonGraphic>() is not { } buttonFace) return;
        buttonFace.Kind = mode switch
        {
            ColorMode.Confirm or ColorMode.Continue or ColorMode.Tutorial => ButtonKind.Main,
            ColorMode.Cancel => ButtonKind.Danger,
            ColorMode.Close => ButtonKind.Outlined,
            _ => ButtonKind.Normal,
        };
        Node.Rect.Opacity = alpha;
    }
}
