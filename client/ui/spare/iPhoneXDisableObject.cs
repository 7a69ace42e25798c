/// <summary>Hides its node on phones with a notch. On desktops, the node stays visible.</summary>
public class iPhoneXDisableObject : Component
{
    protected override void OnActivate()
    {
        if (IphoneDetector.IsIphoneX()) Node.SetActive(false);
    }
}
