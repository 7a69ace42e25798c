namespace Career;

/// <summary>Server functions for the event of the week.</summary>
public interface IEventFunctions
{
    TeamSerialized Event_SelectTeam(RequestSelectEventTeam request);
    EventCosmeticRewards Event_CollectRewards();
}

public class RequestSelectEventTeam : RequestBase { public int teamIndex; }

/// <summary>The prizes of an event, all for one bracket of its leaderboard.</summary>
public class EventCosmeticRewards : EndSeasonCosmeticRewards { public EventBracketPercentage Bracket; }
