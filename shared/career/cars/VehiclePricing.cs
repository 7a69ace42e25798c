namespace Career;

public static class VehiclePricing
{
    /// <summary>
    /// The price of a car in tokens. It decreases with the points that the player has won in his career, down to 0.
    /// </summary>
    public static int Price(VehicleData vehicle, int points) =>
        vehicle.paddockTokens
        - (int)MathF.Floor(Math.Clamp(points / (float)vehicle.racePoints, 0, 1) * vehicle.paddockTokens);
}
