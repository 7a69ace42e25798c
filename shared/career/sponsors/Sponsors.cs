/*
 * Holds a player's sponsor contract and the balancing data for it. OpenTier returns the contract
 * to the choosing state. The pay comes from an objective's entry for a series, to which the
 * headquarters bonuses are added.
 */
namespace Career;

public enum SponsorState { None, Choosing, InProgress, Complete, Locked }

public class SponsorPlayerData
{
    public const int SPONSOR_UNASSIGNED = -1;

    public SponsorState state = SponsorState.Choosing;
    public int sponsorID, tier;
    public long startTime, endTime;
    public int optionA = -1, optionB = -1;
    public bool raceComplete;

    /// <summary>Lets the player choose a new sponsor of this tier.</summary>
    public void OpenTier(int newTier)
    {
        // Every field is set again, so that no times, offers or race result of the previous
        // contract carry over into the new choice.
        state = SponsorState.Choosing;
        tier = newTier;
        sponsorID = SPONSOR_UNASSIGNED;
        startTime = 0;
        endTime = 0;
        optionA = -1;
        optionB = -1;
        raceComplete = false;
    }
}

/// <summary>The balancing values of sponsors: the asset "SponsorsData".</summary>
public class SponsorsDataAsset
{
    public List<SponsorObjective> Objectives = [];
    public List<SponsorTimings> Timings = [];
}

public class SponsorObjective
{
    public int ID, logoID, tier;
    public SponsorSeriesData[] seriesData = [];

    /// <summary>
    /// The series is a zero-based index into the array: with three entries, 0 to 2 work and 3
    /// throws.
    /// </summary>
    public SponsorSeriesData GetSeriesReward(int series) => seriesData[series];
}

public class SponsorSeriesData
{
    public int money, tokens;
    public string cosmeticID = "";

    /// <summary>The money that the sponsor pays, including the headquarters bonus.</summary>
    public int GetMoneyAtContractEnd(FrontendBonuses bonuses) => money + bonuses.GetSponsorMoneyBonus();

    public int GetTokensAtContractEnd(FrontendBonuses bonuses) => tokens + bonuses.GetSponsorPaddockBonus();
}

public class SponsorTimings
{
    public int tier;
    public int[] seriesTimes = [];
}
