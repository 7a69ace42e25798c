/// <summary>Plays its animation to the end, and then runs an action.</summary>
public class PleaseWaitDialogBox : UIDialogBox
{
    public Animator animator;
    private Action? action;
    private bool mAutoHide = true;

    protected override void Layout(UIBuilder ui)
    {
        ui.Waiting();
        animator = ui.Node.GetOrAdd<Animator>();
        animator.Add("Enter", CommonNodeAnimations.SlideInGrowing);
        animator.DefaultState = "Enter";
    }

    public bool IsAnimating => animator.Time < 1;

    public void Show(Action? inAction, bool inAutoHide = true)
    {
        action = inAction;
        mAutoHide = inAutoHide;
        Open();
        Run(WaitAndRunAction());

        IEnumerator<Wait> WaitAndRunAction()
        {
            yield return Wait.EndOfFrame;
            while (IsAnimating) yield return Wait.NextFrame;
            var next = action;
            action = null;

            // Runs the action before the dialog closes, because this routine ends as soon as the dialog is closed.
            next?.Invoke();
            if (mAutoHide) Hide();
        }
    }
}
