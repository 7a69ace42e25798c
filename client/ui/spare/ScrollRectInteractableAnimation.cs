/// <summary>
/// Scrolls a list slowly by itself. Stops when the player touches it, and goes on some seconds after that.
/// </summary>
public class ScrollRectInteractableAnimation : Component
{
    public enum State { StartDelay, Animating, WaitAfterUserInput }

    public ScrollView scrollRect = null!;
    /// <summary>
    /// Both are in seconds. The duration is the time for the whole way from one end to the other.
    /// </summary>
    public float animationDuration = 25, startDelay = 5;
    public bool inverseScroll;
    private State mState;
    private float mStateTimer;

    protected override void OnActivate() => SetState(State.StartDelay);

    /// <summary>
    /// Restarts the timer, so mStateTimer measures the time since the current state began.
    /// </summary>
    public void SetState(State state)
    {
        mState = state;
        mStateTimer = 0;
    }

    /// <summary>
    /// A hit on a node that contains the content counts as well, so touching the empty space around
    /// the items also stops the scrolling.
    /// </summary>
    private bool IsTouched => Input.Down && Input.FindNodeAt(Input.PointerPosition) is { } hit
        && (hit.IsAtOrBelow(scrollRect.Content) || scrollRect.Content.IsAtOrBelow(hit));

    protected override void OnFrame()
    {
        mStateTimer += Clock.CappedDelta;
        switch (mState)
        {
            case State.StartDelay when mStateTimer >= startDelay:
                SetState(State.Animating);
                break;
            case State.Animating when IsTouched:
                SetState(State.WaitAfterUserInput);
                break;
            case State.Animating:
                // Positions run from 0 to 1, so with a duration of 25 a frame of 0.05 seconds
                // moves the list by 0.002. Clamping holds it at the end once it gets there.
                var step = Clock.CappedDelta / animationDuration * (inverseScroll ? -1 : 1);
                if (scrollRect.Vertical)
                    scrollRect.NormalizedY = Math.Clamp(scrollRect.NormalizedY - step, 0, 1);
                else
                    scrollRect.NormalizedX = Math.Clamp(scrollRect.NormalizedX + step, 0, 1);
                break;
            // Goes back to StartDelay and not to Animating, so the full delay passes again after
            // the touch ends.
            case State.WaitAfterUserInput when !IsTouched:
                SetState(State.StartDelay);
                break;
        }
    }
}
