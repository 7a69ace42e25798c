/*
 * Describes a season pass with its state, dates, level values and two reward tracks, and records a
 * player's progress and claims on it.
 */
namespace Career;

public class SeasonPassData
{
    public enum State { None, Disabled, Announcement, Running, Finished }

    public State state;
    public int daysUntilStart, daysUntilEnd;
    public SeasonPassDataEntry data = new();
}

public class SeasonPassDataEntry
{
    public int id = -1;
    public string name = "", nameID = "", description = "", descriptionID = "";
    public long announcementDateUTCMS, startDateUTCMS, endDateUTCMS;
    public int levels, levelupType;
    public int[] levelupValues = [], levelupTotalValues = [];
    /// <summary>
    /// An array per position, so one position can hold several rewards.
    /// </summary>
    public List<SeasonPassReward[]> freeRewards = [], premiumRewards = [];
}

public class SeasonPassReward
{
    public int id = -1;
    public GlobalPlayerReward reward = new();
    public bool hasRequirements;
    public int minSeries, minClass;
    public string overrideLocID = "";
}

public class PlayerSeasonPassData
{
    public int seasonPassID, totalValue;
    public List<PlayerSeasonPassClaim> freeClaims = [], premiumClaims = [];

    /// <summary>
    /// Changes just this object: a total of 40 becomes 41 by default, and a negative value lowers
    /// it.
    /// </summary>
    public void IncrementLocalValue(int value = 1) => totalValue += value;
}

public class PlayerSeasonPassClaim
{
    public int level;
    public long timeUTCMS;
}
