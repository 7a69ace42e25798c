/// <summary>
/// Plays an animation whenever its toggle changes, and remembers the last state to choose the right
/// one.
/// </summary>
public class UIAnimatedToggle : Component
{
    public Toggle toggle = null!;
    public Animator simpleAnimation = null!;
    private bool mSelected;

    protected override void OnCreate() => toggle.Changed.AddPermanent(OnToggle);

    public void OnToggle(bool selected)
    {
        // TurnOff needs an earlier selection; otherwise Default is played.
        simpleAnimation.Play(selected ? "TurnOn" : mSelected ? "TurnOff" : "Default");
        mSelected = selected;
    }

    protected override void OnActivate()
    {
        if (mSelected) simpleAnimation.Play("TurnOn");
    }
}
