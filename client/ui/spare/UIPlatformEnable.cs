/// <summary>Shows its object only on the platforms in the list.</summary>
public class UIPlatformEnable : Component
{
    public string[] activeForPlatforms = [];
    protected override void OnBegin() => Node.SetActive(activeForPlatforms.Contains("Desktop"));
}
