using Career;

namespace Backend;

/// <summary>
/// Stores a player's progress in a season pass or tournament when another one begins. If that happened only because
/// the clock was wrong, he gets his progress back as soon as the clock is right again, and no reward is paid twice.
/// </summary>
public static class SeasonPassAndTournamentArchive
{
    private const int MaxSavedSeasonsOrTournaments = 8;

    /// <summary>
    /// Call when another season pass or tournament begins. Stores the player's record
    /// of the previous one, and returns his stored record of the new one. This is null,
    /// unless the new one already began once before, because the clock was wrong.
    /// </summary>
    public static T? SwapRecordsOnSeasonChange<T>(PlayerRecord player, PlayerDataKey key, int from, T record, int to)
        where T : class
    {
        var storedRecords = player.Get(PrivateDataKeys.Archive<T>(key));
        storedRecords.Remove(to, out var targetRecord);
        storedRecords[from] = record;
        if (storedRecords.Count > MaxSavedSeasonsOrTournaments) storedRecords.Remove(storedRecords.Keys.Min());
        return targetRecord;
    }
}
