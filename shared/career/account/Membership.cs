/*
 * Data for kinds of membership, and the status that MembershipTags.Read derives from tags.
 */
namespace Career;

public enum VIPStatus { Unknown, NotVIP, GoldVIP, SilverVIP }

public enum VIPType { None, Gold, Silver, Gold_Infinite }

public class VIPData
{
    public string ID = "";
    public VIPType Type;
    /// <summary>
    /// Must contain no underscore, as MembershipTags.Read parses all after the first one as the end
    /// time; without "SILVER" it reads as gold.
    /// </summary>
    public string PlayerTag = "";
    public bool HasDailyRewards;
    public int Money, Tokens, TotalMoney, TotalTokens;
    public bool HasXP;
    public float XP;
    public int Days;
}
