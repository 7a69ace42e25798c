namespace VLTShared;

/// <summary>
/// How a computer team reads the weather forecast. A team makes the same errors in every race, so that
/// players can get to know it. Different teams make different errors, so they also stop at different times.
/// </summary>
/// <param name="ForecastTimingErrorLaps">
/// By how many laps the team expects a change of weather too early; negative if too late.
/// </param>
/// <param name="ForecastWaterMultiplier">The amount of water that the team expects, as a share of the forecast.</param>
public readonly record struct TeamWeatherHabits(float ForecastTimingErrorLaps, float ForecastWaterMultiplier)
{
    private const float kMaxWeatherTimingErrorLaps = 0.3f;
    private const float kMaxWaterMisjudgement = 0.35f;

    /// <summary>The habits of a team that trusts the forecast completely.</summary>
    public static readonly TeamWeatherHabits None = new(0f, 1f);

    /// <summary>
    /// How many laps later than an average team this team stops when
    /// it is free to choose the lap; negative if it stops earlier.
    /// </summary>
    public int Patience => SimMathf.RoundToInt(-1.3f * ForecastTimingErrorLaps / kMaxWeatherTimingErrorLaps);

    public static TeamWeatherHabits GetForCar(RacingVehicle car)
    {
        if (!car.player.LetAIDecisionMaking()) return None;

        var hash = Hash(car.player.playerID);
        var weatherTimingErrorLaps = ToSignedFraction(hash) * kMaxWeatherTimingErrorLaps;
        var forecastWaterError = ToSignedFraction(hash >> 8) * kMaxWaterMisjudgement;
        // In some teams, the second car has the opposite habits, so that not both cars make the same error.
        var hasOppositeHabits = car.carID == 1 && (hash >> 16 & 1) == 0;
        return hasOppositeHabits
            ? new(-weatherTimingErrorLaps, 1f - forecastWaterError)
            : new(weatherTimingErrorLaps, 1f + forecastWaterError);
    }

    /// <summary>Converts the lowest byte of the hash to a number from -1 to 1.</summary>
    private static float ToSignedFraction(uint hash) => (hash & 0xff) / 127.5f - 1f;

    // Calculates its own hash, because the hash codes of .NET change every time the program starts.
    private static uint Hash(string text)
    {
        var hash = 2166136261u;
        foreach (var letter in text) hash = (hash ^ letter) * 16777619u;
        hash ^= hash >> 15;
        hash *= 0x85ebca6bu;
        return hash ^ hash >> 13;
    }
}
