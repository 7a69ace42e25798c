/// <summary>
/// The button for recording the screen with ReplayKit, which doesn't exist on desktops. It hides itself.
/// </summary>
public class UINavBarReplayKitButton : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}
