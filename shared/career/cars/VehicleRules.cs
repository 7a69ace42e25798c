namespace Career;

public static class VehicleRules
{
    /// <summary>The token price, which the career's points bring down to nothing.</summary>
    public static int Price(VehicleData vehicle, int points) =>
        vehicle.paddockTokens - (int)MathF.Floor(Math.Clamp(points / (float)vehicle.racePoints, 0, 1) * vehicle.paddockTokens);
}
