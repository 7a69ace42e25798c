namespace VLTShared;

/// <summary>The size, garage speed and other constants of all cars.</summary>
public static class VehicleConstants
{
    public const float kMilesPerHourToMetersPerSecond = 0.44704f;

    public const float pitGarageSpeed = 20f * kMilesPerHourToMetersPerSecond;
    public const float vehicleWidth = 3f;
    public const float vehicleLength = 14f;
}
