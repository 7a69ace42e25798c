/// <summary>How the sky over a circuit differs from the usual one.</summary>
public sealed class EnvironmentAsset
{
    public float cloudAmount = EnvironmentManager.DefaultCloudAmount, cloudSpeed = 1, SunIntensity = 1;

    /// <summary>The sky of a venue: fast clouds by the sea, many over mountains, few over sand.</summary>
    public static EnvironmentAsset CreateForVenue(Venue venue)
    {
        var (cloudAmountFactor, cloudSpeedFactor, sunIntensityFactor) = venue.Scenery.Kind switch
        {
            SceneSetting.Coast or SceneSetting.Harbour => (.9f, 1.8f, 1),
            SceneSetting.Mountains => (1.35f, 1.3f, .96f),
            SceneSetting.Desert => (.5f, .6f, 1.06f),
            SceneSetting.Forest => (1.2f, .8f, .97f),
            _ => (1f, 1f, 1f),
        };
        return new()
        {
            cloudAmount = EnvironmentManager.DefaultCloudAmount * cloudAmountFactor, cloudSpeed = cloudSpeedFactor,
            SunIntensity = sunIntensityFactor
        };
    }

    public void SetEnvironmentManager(EnvironmentManager manager)
    {
        manager.cloudAmount = cloudAmount;
        manager.cloudSpeed = cloudSpeed;
        manager.SunIntensity = SunIntensity;
        manager.ApplyParameters();
    }
}
