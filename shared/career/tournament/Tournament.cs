/*
 * Holds the records for the tournament calendar, its store, the prizes per bracket and a player's
 * race results. They are mostly plain data that other code fills, as TournamentClock.At does with
 * TournamentData. The main calculation is GetReceivedRewards, which turns a bracket's prizes into
 * what a player gets, given his stock of research tokens.
 */
using System.Text.Json.Serialization;

namespace Career;

public class TournamentRosterData
{
    public int id;
    public List<ChampionshipData.CircuitAndLayout> races = [];
    public int ruleset, customEngineID, pointsDistribution;
}

public class TournamentData
{
    public int ID;
    public bool Active;
    /// <summary>
    /// On day 15 of the calendar, CountdownDays is 1 and DayIndex 0; on day 16, the first race day,
    /// CountdownDays is 0 and DayIndex still 0. Check Active to tell them apart.
    /// </summary>
    public int RosterID, TotalDays, TournamentDays, CountdownDays, DayIndex, GlobalIndex;
}

public class TournamentStoreData
{
    public int longStoreID, longStoreDayIndex, longStoreLength, shortStoreID, shortStoreDayIndex, shortStoreLength;
}

public class TournamentStoreEntry
{
    public int storeID;
    public int[] cosmeticIDs = [];
    public int liveryID;
}

public class TournamentStoreEntryCosts
{
    public string type = "";
    public int cosmeticID, cosmeticCost, id;
}

public enum TournamentRewardType
{
    Cash, PaddockTokens, TournamentTokens, InstantResearchTokens,
    C1, C2, C3, R1, R2, R3, L1, L2, L3, Count
}

public enum TournamentBracketPercentage
{
    First, Second, Third, Top5, Top10, Top20, Top30, Top40, Top50, Top75, Bottom25, Count
}

/// <summary>The prizes for each bracket of a tournament: the asset "TournamentData".</summary>
public class TournamentDataAsset
{
    public TournamentLeaderboardRewardData[] LeaderboardRewards = [];
}

public class TournamentLeaderboardRewardData
{
    public TournamentBracketPercentage bracket;
    public TournamentLeaderboardRewardEntry rewards = new();
    public int positionPercStart, positionPercEnd, positionAbs;
}

public class TournamentLeaderboardRewardEntry
{
    /// <summary>
    /// Paired by index with values. Zip stops at the shorter array, so an entry without a partner
    /// yields nothing.
    /// </summary>
    public TournamentRewardType[] types = [];
    public int[] values = [];
    public string[] mottos = [], logos = [], logoBackgrounds = [], banners = [];
    public int[] liveries = [];

    /// <summary>
    /// What a player really receives. For each instant research token that he has no room for, he gets other tokens.
    /// </summary>
    public IEnumerable<(TournamentRewardType Type, int Value)> GetReceivedRewards(int ownedResearchTokens,
        int maxResearchTokens)
    {
        var wonResearchTokens = types.Zip(values)
            .Sum(static reward => reward.First == TournamentRewardType.InstantResearchTokens ? reward.Second : 0);
        // With 8 tokens owned, 5 won and room for 10, the surplus is 3. The upper bound keeps
        // tokens owned beyond the maximum from being converted; it must not be negative, or Clamp
        // throws.
        var surplus = Math.Clamp(ownedResearchTokens + wonResearchTokens - maxResearchTokens, 0, wonResearchTokens);
        (TournamentRewardType Type, int Value)[] rewards =
        [
            .. types.Zip(values), (TournamentRewardType.InstantResearchTokens, -surplus),
            (TournamentRewardType.PaddockTokens, surplus * GlobalPlayerReward.TokensInsteadOfCosmetic)
        ];
        // Grouping nets the correction against the prize: 5 and -3 become 2. Both token types
        // appear in the result even when their sum is 0.
        return rewards.GroupBy(static reward => reward.Type, static reward => reward.Value)
            .Select(static values => (values.Key, values.Sum()));
    }
}

public class TournamentPlayerData
{
    public int LastPlayedTournamentID = -1, LastCollectedTournamentID = -1;
    public Dictionary<string, List<TournamentRaceResult>> RacesResults = [];
}

public class TournamentRaceResult
{
    public int? position, points;

    /// <summary>
    /// A position or points value of 0 still counts as a result; only null means missing.
    /// </summary>
    [JsonIgnore] public bool HasResults => position != null && points != null;
}
