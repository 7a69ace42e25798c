/// <summary>
/// Hides an object by its opacity: it stays active and lets touches through. If it
/// has a <see cref="LayoutElement"/>, it also gives up its place in the layout.
/// </summary>
public class UICanvasAlphaAsActive : Component
{
    public bool forceAlphaValues;
    public float onAlpha = 1;
    private float mOnAlpha = 1, mOffAlpha;
    private bool mHasSetActive, mOnInteractable, mOnBlocksRaycasts, mIgnoreLayout, mHasRunAwake;
    private LayoutElement? mLayout;
    private CanvasGroup mCanvasGroup = null!;

    public bool IsActive => mHasRunAwake && mCanvasGroup.Alpha == mOnAlpha;

    protected override void OnCreate() => SaveOriginalCanvasSettings();

    private void SaveOriginalCanvasSettings()
    {
        if (mHasRunAwake) return;
        mHasRunAwake = true;
        mCanvasGroup = Node.GetOrAdd<CanvasGroup>();
        mLayout = Get<LayoutElement>();
        mOnInteractable = mCanvasGroup.Interactable;
        mOnBlocksRaycasts = mCanvasGroup.CatchesTouches;
        mIgnoreLayout = mLayout is { ShouldIgnoreLayout: true };
        mOnAlpha = forceAlphaValues ? onAlpha : mCanvasGroup.Alpha;
    }

    /// <summary>Shows or hides the object. This also works if the object has never been active before.</summary>
    public new void SetActive(bool active)
    {
        SaveOriginalCanvasSettings();
        if (!mHasSetActive)
        {
            mHasSetActive = true;
            Node.SetActive(true);
        }
        else if (IsActive == active && (mLayout == null || mLayout.ShouldIgnoreLayout != active)) return;
        GameUtility.SetCanvasGroupAlpha(mCanvasGroup, active ? mOnAlpha : mOffAlpha);
        mCanvasGroup.CatchesTouches = active && mOnBlocksRaycasts;
        mCanvasGroup.Interactable = active && mOnInteractable;
        if (mLayout != null) mLayout.ShouldIgnoreLayout = !active || mIgnoreLayout;
    }

    public void SetDefaultAlpha()
    {
        mOnAlpha = 1;
        mOffAlpha = 0;
    }
}
