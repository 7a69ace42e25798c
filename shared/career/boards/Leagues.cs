namespace Career;

public enum EndSeasonRewardsStatus { NotAvailable, Calculating, Available }

public enum LeaderboardTier { None, Bronze, Silver, Gold, Platinum }

public enum LeaderboardRewardAction { None, Promote, Demote }

public enum LeaderboardLocalisationType { Top, Bottom, Ordinal }

public class LeaderboardRewardEntry
{
    public LeaderboardTier tier;
    public LeaderboardRewardAction action;
    public LeaderboardLocalisationType localisation;
    public int positionPercStart, positionPercEnd, positionAbs, money, paddockTokens;
    public List<string> mottos = [], logos = [], logoBackgrounds = [], banners = [];
    public List<int> liveries = [];

    /// <summary>
    /// Whether a position belongs to this bracket. Pass the place, from 0,
    /// if the bracket is for an exact place; otherwise pass the percentage.
    /// </summary>
    public bool CheckPositionInRange(int position) =>
        localisation == LeaderboardLocalisationType.Ordinal
            ? position == positionAbs
            : positionPercStart < position && position <= positionPercEnd;
}
