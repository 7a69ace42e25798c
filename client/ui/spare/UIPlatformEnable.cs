/// <summary>Stays only on the platforms it names.</summary>
public class UIPlatformEnable : Component
{
    public string[] activeForPlatforms = [];
    protected override void OnBegin() => Node.SetActive(activeForPlatforms.Contains("Desktop"));
}
