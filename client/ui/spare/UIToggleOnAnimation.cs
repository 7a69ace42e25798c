/// <summary>Plays one animation for a toggle that is on and another for one that is off.</summary>
public class UIToggleOnAnimation : Component
{
    public string standardAnimation = "OnToggleOff", selectedAnimation = "OnToggleOn";

    protected override void OnActivate()
    {
        if (Get<Animator>() != null) Get<Toggle>()?.Changed.Add(OnToggle);
    }

    protected override void OnDeactivate() => Get<Toggle>()?.Changed.Remove(OnToggle);
    public void OnToggle(bool on) => Get<Animator>()!.Play(on ? selectedAnimation : standardAnimation);
}
