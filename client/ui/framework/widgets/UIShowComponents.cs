/// <summary>Hides an object by its opacity: it keeps its place, stays active and lets touches through.</summary>
public class UICanvasAlphaAsActive : Component
{
    /// <summary>
    /// Read once, when Remember first runs: if set, onAlpha becomes the opacity for shown,
    /// otherwise the group's opacity at that moment does.
    /// </summary>
    public bool forceAlphaValues;
    public float onAlpha = 1;
    private float mOnAlpha = 1, mOffAlpha;
    private bool mHasSetActive, mOnInteractable, mOnBlocksRaycasts, mIgnoreLayout, mHasRunAwake;
    private LayoutElement? mLayout;
    private CanvasGroup mCanvasGroup = null!;

    /// <summary>
    /// Compares exactly, so an opacity part-way through a fade counts as not active.
    /// </summary>
    public bool IsActive => mHasRunAwake && mCanvasGroup.Alpha == mOnAlpha;

    protected override void OnCreate() => Remember();

    private void Remember()
    {
        // Both OnCreate and SetActive come here, in either order. A second reading could take the
        // hidden state, with touches off, for the normal one, and SetActive(true) would then
        // restore that.
        if (mHasRunAwake) return;
        mHasRunAwake = true;
        mCanvasGroup = Node.GetOrAdd<CanvasGroup>();
        mLayout = Get<LayoutElement>();
        (mOnInteractable, mOnBlocksRaycasts) = (mCanvasGroup.Interactable, mCanvasGroup.CatchesTouches);
        mIgnoreLayout = mLayout is { IgnoreLayout: true };
        mOnAlpha = forceAlphaValues ? onAlpha : mCanvasGroup.Alpha;
    }

    /// <summary>May come before this component was ever active.</summary>
    public new void SetActive(bool active)
    {
        Remember();
        // The first call skips the check for no change and turns the node itself on, because
        // opacity alone cannot show an inactive node.
        if (!mHasSetActive)
        {
            mHasSetActive = true;
            Node.SetActive(true);
        }
        else if (IsActive == active && (mLayout == null || mLayout.IgnoreLayout != active)) return;
        GameUtility.SetCanvasGroupAlpha(mCanvasGroup, active ? mOnAlpha : mOffAlpha);
        mCanvasGroup.CatchesTouches = active && mOnBlocksRaycasts;
        mCanvasGroup.Interactable = active && mOnInteractable;
        // With a LayoutElement, a hidden object drops out of its parent's layout. One that ignored
        // the layout from the start still does so when shown.
        if (mLayout != null) mLayout.IgnoreLayout = !active || mIgnoreLayout;
    }

    /// <summary>
    /// Changes only the stored values; the group keeps its opacity until SetActive next writes it.
    /// Call this after Remember has run, because Remember overwrites mOnAlpha.
    /// </summary>
    public void SetDefaultAlpha() => (mOnAlpha, mOffAlpha) = (1, 0);
}

public static partial class GameUtility
{
    public static void SetActive(UICanvasAlphaAsActive? target, bool active)
    {
        if (target.IsAlive()) target.SetActive(active);
    }

    public static void SetActive(UICanvasAlphaAsActive?[]? targets, bool active)
    {
        foreach (var target in targets ?? []) SetActive(target, active);
    }
}

/// <summary>Plays one animation for a toggle that is on and another for one that is off.</summary>
public class UIToggleOnAnimation : Component
{
    public string standardAnimation = "OnToggleOff", selectedAnimation = "OnToggleOn";

    protected override void OnActivate()
    {
        // Without an Animator nothing is subscribed, which is why OnToggle can use the Animator
        // unchecked.
        if (Get<Animator>() != null) Get<Toggle>()?.Changed.Add(OnToggle);
    }

    protected override void OnDeactivate() => Get<Toggle>()?.Changed.Remove(OnToggle);
    public void OnToggle(bool on) => Get<Animator>()!.Play(on ? selectedAnimation : standardAnimation);
}

public class UIAnimatedToggle : Component
{
    public Toggle toggle = null!;
    public Animator simpleAnimation = null!;
    private bool mSelected;

    protected override void OnCreate() => toggle.Changed.Wire(OnToggle);

    public void OnToggle(bool selected)
    {
        // For the reports false, true, false this plays Default, TurnOn, TurnOff. mSelected must
        // change after this line, because here it still holds the previous state.
        simpleAnimation.Play(selected ? "TurnOn" : mSelected ? "TurnOff" : "Default");
        mSelected = selected;
    }

    protected override void OnActivate()
    {
        if (mSelected) simpleAnimation.Play("TurnOn");
    }
}

/// <summary>Shows a toggle's pose at once when it appears, and moves to it when it changes.</summary>
public class UIAnimationToggleStates : Component
{
    public Toggle toggle = null!;
    public Animator animator = null!;
    public string animationNameON = "", animationNameOFF = "";
    private bool mUpdateFlag, mState;

    protected override void OnCreate() => animator.KeepStateWhileOff = true;
    protected override void OnActivate() => mUpdateFlag = true;

    protected override void OnLateFrame()
    {
        // Compares the toggle on each late frame instead of subscribing to it. After activation,
        // mUpdateFlag forces one pass even if the state is unchanged.
        if (!mUpdateFlag && mState == toggle.On) return;
        mState = toggle.On;
        var name = mState ? animationNameON : animationNameOFF;
        // Starting at 1 shows the end pose at once after activation; 0 plays from the beginning.
        // An empty name plays nothing, but the state still counts as handled.
        if (name.Length > 0) animator.Play(name, mUpdateFlag ? 1 : 0);
        mUpdateFlag = false;
    }
}

/// <summary>Shows some things for a toggle that is on and others for one that is off.</summary>
public class UIToggleActivateObjects : Component
{
    public Node[] selectedObjects = [], unselectedObjects = [];

    protected override void OnCreate() => Get<Toggle>()?.Changed.Wire(OnToggle);

    public void OnToggle(bool on)
    {
        GameUtility.SetActive(selectedObjects, on);
        GameUtility.SetActive(unselectedObjects, !on);
    }
}

/// <summary>A button that shows, hides or flips things.</summary>
public class UIObjectStateButton : Component
{
    public enum State { On, Off, Toggle }

    public Node[] objects = [];
    public State stateToSet = State.Toggle;

    /// <summary>
    /// Paired with the removal on deactivation, so that showing the button again does not add a
    /// second handler. With Toggle, two calls for one click would cancel out.
    /// </summary>
    protected override void OnActivate() => GameUtility.AddOnClickListener(Get<Button>(), OnButtonClicked);
    protected override void OnDeactivate() => GameUtility.RemoveAllOnClickListeners(Get<Button>());

    public void OnButtonClicked()
    {
        // Toggle flips each object by its own state, so a pair that is on and off becomes off and
        // on.
        foreach (var item in objects) item.SetActive(stateToSet == State.Toggle ? !item.ActiveSelf : stateToSet == State.On);
    }
}

/// <summary>Groups of flying icons that an animation starts.</summary>
public class UICanvasParticlesAminEventHandler : Component
{
    public CanvasParticles[] GroupOne = [], GroupTwo = [], GroupThree = [], GroupFour = [], GroupFive = [];

    protected override void OnCreate()
    {
        // The groups start switched off, so that each appears only when its Play method is called.
        foreach (var group in new[] { GroupOne, GroupTwo, GroupThree, GroupFour, GroupFive }) GameUtility.SetActive(group, false);
    }

    public void PlayGroupOne() => GameUtility.SetActive(GroupOne, true);
    public void PlayGroupTwo() => GameUtility.SetActive(GroupTwo, true);
    public void PlayGroupThree() => GameUtility.SetActive(GroupThree, true);
    public void PlayGroupFour() => GameUtility.SetActive(GroupFour, true);
    public void PlayGroupFive() => GameUtility.SetActive(GroupFive, true);
}

public class AnimationHelper : Component
{
    public CanvasParticles? particleSystem;
    public void PlayParticleSystem() => particleSystem?.SetActive(true);
}

/// <summary>Scrolls slowly by itself until somebody touches it.</summary>
public class ScrollRectInteractableAnimation : Component
{
    public enum State { StartDelay, Animating, WaitAfterUserInput }

    public ScrollView scrollRect = null!;
    public float animationDuration = 25, startDelay = 5;
    public bool inverseScroll;
    private State mState;
    private float mStateTimer;

    protected override void OnActivate() => SetState(State.StartDelay);

    /// <summary>
    /// Restarts the timer with the state, so mStateTimer is the time spent in the current state.
    /// </summary>
    public void SetState(State state) => (mState, mStateTimer) = (state, 0);

    /// <summary>
    /// The second test also counts a hit on something that contains the content, such as the view
    /// around it.
    /// </summary>
    private bool IsTouched => Input.Down && Input.HitTest(Input.Pointer) is { } hit && (hit.IsBelow(scrollRect.Content) || scrollRect.Content.IsBelow(hit));

    protected override void OnFrame()
    {
        mStateTimer += Clock.SmoothDelta;
        switch (mState)
        {
            case State.StartDelay when mStateTimer >= startDelay: SetState(State.Animating); break;
            // Must come before the plain Animating case, which would otherwise scroll on under the
            // finger. A touch during StartDelay is not looked at until this state begins.
            case State.Animating when IsTouched: SetState(State.WaitAfterUserInput); break;
            case State.Animating:
                // animationDuration is the time for the whole way from 0 to 1: with 25 seconds, a
                // frame of 0.05 seconds moves by 0.002.
                var step = Clock.SmoothDelta / animationDuration * (inverseScroll ? -1 : 1);
                // Vertically 1 is the top, so moving forward subtracts; horizontally it adds. At
                // the end the clamp holds the view still.
                if (scrollRect.Vertical) scrollRect.NormalizedY = Math.Clamp(scrollRect.NormalizedY - step, 0, 1);
                else scrollRect.NormalizedX = Math.Clamp(scrollRect.NormalizedX + step, 0, 1);
                break;
            // The full startDelay begins again on release, not when the touch began.
            case State.WaitAfterUserInput when !IsTouched: SetState(State.StartDelay); break;
        }
    }
}
