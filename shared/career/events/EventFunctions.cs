namespace Career;

/// <summary>The event of the week.</summary>
public interface IEventFunctions
{
    TeamSerialized Event_SelectTeam(RequestSelectEventTeam request);
    EventCosmeticRewards Event_CollectRewards();
}

public class RequestSelectEventTeam : RequestBase { public int teamIndex; }

/// <summary>What the end of an event brought, all for one share of its board.</summary>
public class EventCosmeticRewards : EndSeasonCosmeticRewards { public EventBracketPercentage Bracket; }
