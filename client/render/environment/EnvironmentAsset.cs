/// <summary>Settings of a circuit's sky that can be kept and given to another.</summary>
public sealed class EnvironmentAsset
{
    public float saturation, contrast, cloudAmount, cloudSpeed, SunIntensity;

    public void SetFromEnvironmentManager(EnvironmentManager? manager)
    {
        if (manager != null) (cloudAmount, cloudSpeed, SunIntensity) = (manager.cloudAmount, manager.cloudSpeed, manager.SunIntensity);
    }

    public void SetEnvironmentManager(EnvironmentManager manager)
    {
        (manager.cloudAmount, manager.cloudSpeed, manager.SunIntensity) = (cloudAmount, cloudSpeed, SunIntensity);
        manager.ApplyParameters();
    }
}
