namespace VLTShared;

/// <summary>
/// How a computer team reads the weather forecast. A team always errs in the same way, in every race,
/// so that players can get to know it, and the field splits where the forecast leaves a choice.
/// </summary>
/// <param name="Haste">Laps by which it expects a change early, or late when negative.</param>
/// <param name="Caution">The water it reckons with, as a share of what the forecast says.</param>
public readonly record struct TeamHabits(float Haste, float Caution)
{
    private const float kMaxHaste = 0.3f;
    private const float kMaxCaution = 0.35f;

    /// <summary>Reads the forecast as it stands.</summary>
    public static readonly TeamHabits None = new(0f, 1f);

    /// <summary>Laps by which it waits longer than others, or less, where one lap is as good as the next.</summary>
    public int Patience => SimMathf.RoundToInt(-1.3f * Haste / kMaxHaste);

    public static TeamHabits Of(RacingVehicle car)
    {
        if (!car.player.LetAIDecisionMaking()) return None;

        var hash = Hash(car.player.playerID);
        var haste = Part(hash) * kMaxHaste;
        var caution = Part(hash >> 8) * kMaxCaution;
        // Some teams hedge: what one car does, the other doesn't.
        var isHedging = car.carID == 1 && (hash >> 16 & 1) == 0;
        return isHedging ? new(-haste, 1f - caution) : new(haste, 1f + caution);
    }

    /// <summary>From -1 to 1.</summary>
    private static float Part(uint hash) => (hash & 0xff) / 127.5f - 1f;

    // The runtime's own hash of a text differs from one start of the game to the next.
    private static uint Hash(string text)
    {
        var hash = 2166136261u;
        foreach (var letter in text) hash = (hash ^ letter) * 16777619u;
        hash ^= hash >> 15;
        hash *= 0x85ebca6bu;
        return hash ^ hash >> 13;
    }
}
