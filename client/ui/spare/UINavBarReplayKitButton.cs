/// <summary>Things that are not offered here: they hide themselves.</summary>
public class UINavBarReplayKitButton : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}
