using Career;

namespace Backend;

/// <summary>The server functions for events: choosing a lent team, and collecting the prize.</summary>
public sealed class WeeklyEventFunctions(ServerFunctionCall call) : IWeeklyEventFunctions
{
    /// <summary>
    /// Chooses the team that an event lends the player. Its drivers
    /// have their initial levels, and it uses the player's own engines.
    /// </summary>
    public TeamSerialized Event_SelectTeam(RequestSelectEventTeam request)
    {
        var team = WeeklyEvents.GetRunningEvent(call.Server) is { hasTeamSelect: true } eventData
            && request.teamIndex >= 0
            && request.teamIndex < eventData.teamIds.Length
                ? Array.Find(call.Content.WeeklyEvents.EventsTeamsData,
                    team => team.teamID == eventData.teamIds[request.teamIndex])
                : null;
        if (team == null) throw new RefusedException("This team isn't part of the event.");
        call.Player.Set(PlayerDataKeys.PLAYER_EVENT_LIVERY_ID, team.liveryID);
        return WeeklyEvents.LendTeam(call, team);
    }

    public EventCosmeticRewards Event_CollectRewards() => WeeklyEvents.CollectLeaderboardPrize(call);
}
