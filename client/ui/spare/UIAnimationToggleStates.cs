/// <summary>Animates a toggle when it changes. When the toggle appears, its current state is shown at once.</summary>
public class UIAnimationToggleStates : Component
{
    public Toggle toggle = null!;
    public Animator animator = null!;
    public string animationNameON = "", animationNameOFF = "";
    private bool mUpdateFlag, mState;

    protected override void OnCreate() => animator.ShouldKeepStateWhileOff = true;
    protected override void OnActivate() => mUpdateFlag = true;

    protected override void OnLateFrame()
    {
        if (!mUpdateFlag && mState == toggle.On) return;
        mState = toggle.On;
        var name = mState ? animationNameON : animationNameOFF;
        if (name.Length > 0) animator.Play(name, mUpdateFlag ? 1 : 0);
        mUpdateFlag = false;
    }
}
