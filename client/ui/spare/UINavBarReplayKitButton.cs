/// <summary>A button for something that isn't offered here, so it hides itself.</summary>
public class UINavBarReplayKitButton : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}
