/// <summary>Plays one animation when a toggle is switched on, and another when it is switched off.</summary>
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
