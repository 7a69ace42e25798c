using System.Text.Json.Serialization;

namespace Career;

/// <summary>A race engineer's figures and contract. Stats run from 0 to 20.</summary>
public class Engineer
{
    public enum Stat { PartPerformance, PartReliability, PitstopTime }

    public const float MAX_STAT = 20;

    public EngineerCreationData profileData = new();
    public int ovr, performance, reliability, pitstop, signOnFee, bonusID, contractRaces;

    /// <summary>Whether the engineer has no name and face yet. A new team's first one has his figures before those.</summary>
    [JsonIgnore] public bool IsNobodyYet => profileData.FirstName.Length == 0;
}

/// <summary>Who a person is, as the device invented them.</summary>
public class EngineerCreationData
{
    public string FirstName = "", LastName = "", TweetHandle = "";
    public int Age, Gender;
    public byte[] PortraitData = [];
    public int Nationality;

    /// <summary>Tells applicants apart. It isn't for the screen, because some people write their family name first.</summary>
    [JsonIgnore] public string Name => $"{FirstName} {LastName}";
}

/// <summary>The asset "EngineerBalanceData".</summary>
public class EngineerBalanceData
{
    public int applicantCount = 3, applicantFillCost = 150;
    public float minimumPitTime = 0.5f, maxPitTime = 7, minEngineerPitTime = 1.5f;
    public List<EngineerBonus> bonuses = [];

    public EngineerBonus? GetBonus(int id) => bonuses.Find(b => b.id == id);

    /// <summary>How many may apply for the lead engineer's post at a time.</summary>
    public int GetApplicantSlots(FrontendBonuses factory) => applicantCount + factory.GetEngineerSlotsBonus();
}

public class EngineerBonus
{
    public int id;
    public string nameID = "", description = "", icon = "";
    public int bonus, value, extraCost, minQuality;
    public bool isNegTrait;
    public int? weight;
}
