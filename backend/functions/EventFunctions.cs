using Career;
using VLTShared;

namespace Backend;

/// <summary>Events: races that are held only for some days, with their own entry conditions, points and prizes.</summary>
public sealed class EventFunctions(ServerCall call) : IEventFunctions
{
    public const string Board = "EventPoints", PlayedKey = "EventData";

    /// <summary>
    /// The keys under which a player's record stores the team that an event has lent
    /// him, and that team's livery. The game reads both at the start of a race.
    /// </summary>
    private const string TeamKey = "EventTeam";
    public const string LiveryKey = "EventLiveryID";

    private static EventData Now(GameServer server) => server.TitleData.Event(server.Clock.UtcNow);

    /// <returns>The running event; null if there is none.</returns>
    public static EventChampionshipData? Running(GameServer server) => Now(server) is { state: EventData.State.Running } now ? Find(server.Content, now.data.id) : null;

    /// <summary>
    /// On an event's last day, a player may start a race this many
    /// seconds late, because he needs some time to get to the match.
    /// </summary>
    private const int OnTheWay = 60;

    /// <summary>
    /// Whether a race of the event can still begin. On the last day, races have to begin
    /// some time before the end, so that nobody scores after the prizes have been paid.
    /// </summary>
    public static bool CanBegin(ServerCall call) => Running(call.Server) != null && (EventClock.GoesOn(Now(call.Server), call.Now)
        || call.Now.AddSeconds(call.Number("TournamentCrossoverBeforeTime") - OnTheWay) <= Calendar.GetNextDailyTickTime(call.Now));

    /// <summary>The ID of the current event, and a number that is different each time the event is held.</summary>
    public static (int Event, int Number) Held(GameServer server) => Now(server) is var now ? (now.data.id, EventClock.NumberOf(now)) : default;

    public static EventChampionshipData? Find(CareerContent content, int id) => Array.Find(content.Events.EventsChampionshipData, championship => championship.id == id);

    public static PerRacePayment? Prizes(CareerContent content, RaceOutcome race) =>
        content.Payment(Find(content, race.Event) is { perRacePayment.Length: > 0 } own ? own.perRacePayment : content.Series(race.Series)!.ExPerRacePayment);

    /// <summary>Which of the event's races is run today; 0 if they don't change every day.</summary>
    public static int Today(GameServer server) => Running(server)?.raceRotation == EventRaceRotationType.Daily ? Now(server).raceIndex : 0;

    /// <summary>Whether the player has raced in an event today. A race counts as soon as it is over, even if it hasn't been settled yet.</summary>
    public static bool HasRacedToday(ServerCall call) => call.Player.Get<PlayerEventData>(PlayedKey).lastPlayedDay == call.Day
        || RaceSettlement.Waiting(call) is { Event: > 0 } race && (race.Day ?? call.Day) == call.Day;

    /// <summary>
    /// Counts a race that was given up as the player's race of that day. The game doesn't offer to give up an event's
    /// race, but with a manipulated game, a player could otherwise race again for free until the race goes well.
    /// </summary>
    public static void GiveUp(ServerCall call, RaceTicket ticket) =>
        call.Player.Get<PlayerEventData>(PlayedKey).lastPlayedDay = Calendar.DayIndex(Calendar.FromMilliseconds(ticket.Started));

    // ---- Lent teams ----

    /// <summary>
    /// Chooses the team that an event lends the player. Its drivers
    /// have their initial levels, and it uses the player's own engines.
    /// </summary>
    public TeamSerialized Event_SelectTeam(RequestSelectEventTeam request)
    {
        var team = Running(call.Server) is { hasTeamSelect: true } eventData && request.teamIndex >= 0 && request.teamIndex < eventData.teamIds.Length
            ? Array.Find(call.Content.Events.EventsTeamsData, team => team.teamID == eventData.teamIds[request.teamIndex]) : null;
        if (team == null) throw new RefusedException("This team isn't part of the event.");
        call.Player.Set(LiveryKey, team.liveryID);
        return Lend(call, team);
    }

    private static TeamSerialized Lend(ServerCall call, EventSelectTeamData team)
    {
        var lent = new TeamSerialized
        {
            Drivers = [new() { ItemId = team.driversCar1[0] }, new() { ItemId = team.driversCar2[0] }],
            Strategies = [new() { ItemId = team.strategyCar1 }, new() { ItemId = team.strategyCar2 }], Engines = call.Deck.Engines,
        };
        call.Player.Set(TeamKey, lent);
        return lent;
    }

    /// <summary>
    /// Prepares the player's team for an event. A team lent by an earlier event is removed if this event lends none. Otherwise
    /// the player's last choice still counts, with his current engines; if he hasn't chosen a team, the call is refused.
    /// </summary>
    public static void CheckTeam(ServerCall call, EventChampionshipData eventData)
    {
        if (!eventData.hasTeamSelect) call.Player.Remove(TeamKey);
        else if (ChosenTeam(call, eventData) is { } team) Lend(call, team);
        else throw new RefusedException("Choose a team first.");
    }

    private static EventSelectTeamData? ChosenTeam(ServerCall call, EventChampionshipData eventData) =>
        Array.Find(call.Content.Events.EventsTeamsData, team => eventData.teamIds.Contains(team.teamID) && team.liveryID == call.Player.GetNumber(LiveryKey));

    /// <summary>Whether the player races with a team that an event lends, instead of his own drivers and their strategies.</summary>
    public static bool LendsTeam(ServerCall call, GameModes mode) => mode == GameModes.Event && Running(call.Server)?.hasTeamSelect == true;

    /// <returns>The team that an event has lent the player; null if he races with his own.</returns>
    public static TeamSerialized? LentTeam(PlayerRecord player) => player.Has(TeamKey) ? player.Get<TeamSerialized>(TeamKey) : null;

    // ---- Points and prizes ----

    /// <summary>
    /// Adds the race's points to the event's leaderboard as soon as the race is over. If they were
    /// added when the player looks at the result, the event might be over and the prizes paid.
    /// </summary>
    public static void Count(ServerCall call, RaceOutcome race)
    {
        if (Find(call.Content, race.Event) is not { } championship) return;
        var table = call.Content.Points(championship.pointDist)!;
        race.EventPoints = table.PointsFor(race.D1Pos) + table.PointsFor(race.D2Pos);
        call.Player.Statistics.Set(Board, call.Player.Statistics.Get(Board, race.EventNumber) + race.EventPoints.Value, race.EventNumber);
    }

    /// <summary>
    /// Pays the player for the race's points. Depending on the event, he gets event
    /// currency, or the rewards of the event's ladder that he has just reached.
    /// </summary>
    public static void Score(ServerCall call, RaceOutcome race, RewardsResult result)
    {
        if (race.EventPoints == null) Count(call, race);
        if (Find(call.Content, race.Event) is not { } championship) return;
        (result.EventID, result.EventNumber, result.EventPts) = (championship.id, race.EventNumber, race.EventPoints!.Value);
        var after = call.Player.Statistics.Get(Board, race.EventNumber);
        var before = after - result.EventPts;
        var played = call.Player.Get<PlayerEventData>(PlayedKey);
        // The last event's prize is paid first, in case the player hasn't collected it.
        if (played.lastPlayedLeaderboardVersion != race.EventNumber) new EventFunctions(call).Event_CollectRewards();
        (played.lastPlayedEventID, played.lastPlayedLeaderboardVersion, played.lastPlayedDay) = (championship.id, race.EventNumber, race.Day ?? call.Day);
        (result.TotalPoints, result.EventDay) = (after, played.lastPlayedDay);
        if (championship.rewardStructure == EventRewardStructureType.Store)
        {
            // The player earns one star, the event currency, for each point.
            call.Player.Earn(CurrencyType.EventCurrency, result.EventPts);
            result.RewardsDelta.EC = result.EventPts;
        }
        if (championship.rewardStructure != EventRewardStructureType.Ladder || Array.Find(call.Content.Events.LadderRewards, ladder => ladder.id == championship.rewardID) is not { } steps) return;
        foreach (var step in steps.levels.Where(step => before < step.pointsRequired && step.pointsRequired <= after))
        {
            switch (step.rewardType)
            {
                case EventRewardType.Cash:
                    call.Player.Earn(CurrencyType.Money, int.Parse(step.value));
                    result.RewardsDelta.MN += int.Parse(step.value);
                    break;
                case EventRewardType.PaddockTokens: call.Player.Earn(CurrencyType.Tokens, int.Parse(step.value)); break;
                case var look when EventRewardItem.LookOf(look) is { } type:
                    var tokens = call.WinLook(type, step.value);
                    (result.Rewards ??= new()).CosmeticItems.Add(new() { ItemID = step.value, ItemType = $"{type}", IsDuplicate = tokens > 0, Currency = tokens > 0 ? $"{tokens}" : null });
                    break;
                default: throw new InvalidDataException($"Events don't pay with a {step.rewardType}.");
            }
        }
    }

    /// <summary>
    /// Pays the prize for the player's place on the leaderboard of his last event, once that event is over. Each prize is paid once.
    /// </summary>
    public EventCosmeticRewards Event_CollectRewards()
    {
        var played = call.Player.Get<PlayerEventData>(PlayedKey);
        var won = new EventCosmeticRewards();
        if (played.collectedLeaderboardVersion == played.lastPlayedLeaderboardVersion
            || Running(call.Server) != null && Held(call.Server).Number == played.lastPlayedLeaderboardVersion) return won;
        played.collectedLeaderboardVersion = played.lastPlayedLeaderboardVersion;
        if (Find(call.Content, played.lastPlayedEventID) is not { rewardStructure: EventRewardStructureType.Leaderboard } championship) return won;
        // Check whether this event has already paid its prizes: it may have been replaced by another event, and then have come back.
        var paid = PaidBoards.Of(call, Board, 0);
        if (paid.Contains(played.lastPlayedLeaderboardVersion)) return won;
        paid.Add(played.lastPlayedLeaderboardVersion);

        var place = call.Server.Boards.Position(call.Session, Board, played.lastPlayedLeaderboardVersion, call.Player.Id, out var count);
        var bracket = BoardPlaces.BracketOf(Array.Find(call.Content.Events.LeaderboardRewards, rewards => rewards.id == championship.rewardID)?.brackets ?? [], place, count);
        if (bracket == null) return won;
        won.Bracket = bracket.bracketType;
        call.GiveOrCompensate(won, bracket.money, bracket.tokens, bracket.rewards.Select(item => (EventRewardItem.LookOf(item.type)!.Value, item.value)));
        return won;
    }
}
