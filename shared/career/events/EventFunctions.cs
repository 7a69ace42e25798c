namespace Career;

/// <summary>Server functions for the event of the week.</summary>
public interface IWeeklyEventFunctions
{
    TeamSerialized Event_SelectTeam(RequestSelectEventTeam request);
    EventCosmeticRewards Event_CollectRewards();
}

public class RequestSelectEventTeam : RequestBase
{
    public int teamIndex;
}

/// <summary>The prizes that a player has won in an event, and his bracket on the event's leaderboard.</summary>
public class EventCosmeticRewards : EndSeasonCosmeticRewards
{
    public EventBracketPercentage Bracket;
}
