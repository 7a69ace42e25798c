/// <summary>Hides its node on telephones with a notch, of which a desktop has none.</summary>
public class iPhoneXDisableObject : Component
{
    protected override void OnActivate()
    {
        if (IphoneDetector.IsIphoneX()) Node.SetActive(false);
    }
}
