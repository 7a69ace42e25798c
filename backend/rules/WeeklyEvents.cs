using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Events: races that are held only for some days, with their own entry conditions, points and prizes.
/// </summary>
public static class WeeklyEvents
{
    public const string LeaderboardName = "EventPoints";

    private static EventData GetCurrentEvent(GameServer server) => server.TitleData.GetEvent(server.Clock.UtcNow);

    /// <returns>The running event; null if there is none.</returns>
    public static EventChampionshipData? GetRunningEvent(GameServer server) =>
        GetCurrentEvent(server) is { state: EventData.State.Running } now
            ? FindChampionship(server.Content, now.data.id)
            : null;

    /// <summary>
    /// How many seconds after the deadline the last races of an event may still begin. A player
    /// who has paid just before the deadline needs some time until his match begins.
    /// </summary>
    private const int GraceSecondsAfterStartDeadline = 60;

    /// <summary>
    /// Whether a race of the event can still begin. On the last day, races have to begin
    /// some time before the end, so that nobody scores after the prizes have been paid.
    /// </summary>
    public static bool CanRaceBegin(ServerFunctionCall call) => GetRunningEvent(call.Server) != null
        && (EventSchedule.IsRunningTomorrow(GetCurrentEvent(call.Server), call.Now)
            || call.Now.AddSeconds(call.Number("TournamentCrossoverBeforeTime") - GraceSecondsAfterStartDeadline)
            <= DayAndWeekCalculator.GetNextDailyTickTime(call.Now));

    /// <summary>The ID of the current event, and a number that is different each time the event is held.</summary>
    public static (int Event, int Number) GetCurrentEventOccurrence(GameServer server)
    {
        var currentEvent = GetCurrentEvent(server);
        return (currentEvent.data.id, EventSchedule.GetOccurrenceNumber(currentEvent));
    }

    public static EventChampionshipData? FindChampionship(GameContent content, int id) =>
        Array.Find(content.WeeklyEvents.EventsChampionshipData, championship => championship.id == id);

    public static PerRacePayment? GetPrizes(GameContent content, RaceOutcome race) =>
        content.FindRacePrizeTable(FindChampionship(content, race.Event) is { perRacePayment.Length: > 0 } own
            ? own.perRacePayment
            : content.Series(race.Series)!.ExPerRacePayment);

    /// <summary>Which of the event's races is run today; 0 if they don't change every day.</summary>
    public static int GetTodaysRaceIndex(GameServer server) =>
        GetRunningEvent(server)?.raceRotation == EventRaceRotationType.Daily ? GetCurrentEvent(server).raceIndex : 0;

    /// <summary>
    /// Whether the player has raced in an event today. A race counts
    /// as soon as it is over, even if it hasn't been settled yet.
    /// </summary>
    public static bool HasRacedToday(ServerFunctionCall call) =>
        call.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA).lastPlayedDay == call.Day
        || (RaceOutcomes.FindUnsettled(call) is { Event: > 0 } race
            && (race.Day ?? call.Day) == call.Day);

    /// <summary>
    /// Stores that the player has raced in the event today, although he has given up the
    /// race. Only the first race of a day can be free. The game offers no way to give up an
    /// event's race, but a manipulated game could give up free races until one goes well.
    /// </summary>
    public static void RecordForfeitedRace(ServerFunctionCall call, RaceEntryTicket ticket) =>
        call.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA).lastPlayedDay =
            DayAndWeekCalculator.DayIndex(ticket.StartTime);

    // ---- Lent teams ----

    public static TeamSerialized LendTeam(ServerFunctionCall call, EventSelectTeamData team)
    {
        var lentTeam = new TeamSerialized
        {
            Drivers = [new() { ItemId = team.driversCar1[0] }, new() { ItemId = team.driversCar2[0] }],
            Strategies = [new() { ItemId = team.strategyCar1 }, new() { ItemId = team.strategyCar2 }],
            Engines = call.CurrentTeam.Engines,
        };
        call.Player.Set(PlayerDataKeys.EVENT_DECK_NAME, lentTeam);
        return lentTeam;
    }

    /// <summary>
    /// Prepares the player's team for an event. If the event lends teams, the player
    /// gets the one that he chose last, with his current engines; if he hasn't chosen
    /// any, the call is refused. If it lends none, a team lent earlier is removed.
    /// </summary>
    public static void PrepareTeamForEvent(ServerFunctionCall call, EventChampionshipData eventData)
    {
        if (!eventData.hasTeamSelect)
            call.Player.Remove(PlayerDataKeys.EVENT_DECK_NAME);
        else if (FindChosenTeam(call, eventData) is { } team)
            LendTeam(call, team);
        else
            throw new RefusedException("Choose a team first.");
    }

    private static EventSelectTeamData? FindChosenTeam(ServerFunctionCall call, EventChampionshipData eventData) =>
        Array.Find(call.Content.WeeklyEvents.EventsTeamsData,
            team => eventData.teamIds.Contains(team.teamID)
                && team.liveryID == call.Player.Get(PlayerDataKeys.PLAYER_EVENT_LIVERY_ID));

    /// <summary>
    /// Whether the player races with a team that an event lends, instead of his own drivers and their strategies.
    /// </summary>
    public static bool IsRacingWithLentTeam(ServerFunctionCall call, GameModes mode) =>
        mode == GameModes.Event && GetRunningEvent(call.Server)?.hasTeamSelect == true;

    /// <returns>The team that an event has lent the player; null if he races with his own.</returns>
    public static TeamSerialized? FindLentTeam(PlayerRecord player) =>
        player.Has(PlayerDataKeys.EVENT_DECK_NAME) ? player.Get(PlayerDataKeys.EVENT_DECK_NAME) : null;

    // ---- Points and prizes ----

    /// <summary>
    /// Adds the race's points to the event's leaderboard as soon as the race is over. If they were
    /// added when the player looks at the result, the event might be over and the prizes paid.
    /// </summary>
    public static void AddPoints(ServerFunctionCall call, RaceOutcome race)
    {
        if (FindChampionship(call.Content, race.Event) is not { } championship) return;
        var table = call.Content.Points(championship.pointDist)!;
        race.EventPoints = table.GetPoints(race.D1Pos) + table.GetPoints(race.D2Pos);
        call.Player.Statistics.Set(LeaderboardName,
            call.Player.Statistics.Get(LeaderboardName, race.EventNumber) + race.EventPoints.Value, race.EventNumber);
    }

    /// <summary>
    /// Pays the player for the race's points. Depending on the event, he gets event currency for
    /// each point, or a reward whenever his total reaches a certain number of points.
    /// </summary>
    public static void PayRewards(ServerFunctionCall call, RaceOutcome race, RewardsResult result)
    {
        if (race.EventPoints == null) AddPoints(call, race);
        if (FindChampionship(call.Content, race.Event) is not { } championship) return;
        result.EventID = championship.id;
        result.EventNumber = race.EventNumber;
        result.EventPts = race.EventPoints!.Value;
        var totalPoints = call.Player.Statistics.Get(LeaderboardName, race.EventNumber);
        var previousPoints = totalPoints - result.EventPts;
        var lastPlayedEvent = call.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA);
        // If the player hasn't collected the prize of his previous event,
        // pay it now, because the record of that event is replaced below.
        if (lastPlayedEvent.lastPlayedLeaderboardVersion != race.EventNumber) CollectLeaderboardPrize(call);
        lastPlayedEvent.lastPlayedEventID = championship.id;
        lastPlayedEvent.lastPlayedLeaderboardVersion = race.EventNumber;
        lastPlayedEvent.lastPlayedDay = race.Day ?? call.Day;
        result.TotalPoints = totalPoints;
        result.EventDay = lastPlayedEvent.lastPlayedDay;
        if (championship.rewardStructure == EventRewardStructureType.Store)
        {
            // The player earns one star, the event currency, for each point.
            call.Player.Earn(CurrencyType.EventCurrency, result.EventPts);
            result.RewardsDelta.EC = result.EventPts;
        }
        if (championship.rewardStructure != EventRewardStructureType.Ladder
            || Array.Find(call.Content.WeeklyEvents.LadderRewards, ladder => ladder.id == championship.rewardID) is not
                { } steps)
            return;
        var wonTokens = 0;
        foreach (var step in steps.levels.Where(step =>
            previousPoints < step.pointsRequired && step.pointsRequired <= totalPoints))
        {
            switch (step.rewardType)
            {
                case EventRewardType.Cash:
                    call.Player.Earn(CurrencyType.Money, int.Parse(step.value));
                    result.RewardsDelta.MN += int.Parse(step.value);
                    break;
                case EventRewardType.PaddockTokens:
                    call.Player.Earn(CurrencyType.Tokens, int.Parse(step.value));
                    wonTokens += int.Parse(step.value);
                    break;
                case var cosmeticReward when EventRewardItem.GetCosmeticType(cosmeticReward) is { } type:
                    var tokens = call.GiveCosmeticOrTokens(type, step.value);
                    wonTokens += tokens;
                    (result.Rewards ??= new()).CosmeticItems.Add(new()
                    {
                        ItemID = step.value, ItemType = $"{type}",
                        IsDuplicate = tokens > 0, Currency = tokens > 0 ? $"{tokens}" : null
                    });
                    break;
                default:
                    throw new InvalidDataException($"Events don't pay with a {step.rewardType}.");
            }
        }
        if (wonTokens > 0) result.RewardsDelta.PT = wonTokens;
    }

    /// <summary>
    /// Pays the prize for the player's place on the leaderboard of his
    /// last event, once that event is over. Each prize is paid once.
    /// </summary>
    public static EventCosmeticRewards CollectLeaderboardPrize(ServerFunctionCall call)
    {
        var lastPlayedEvent = call.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA);
        var prize = new EventCosmeticRewards();
        if (lastPlayedEvent.collectedLeaderboardVersion == lastPlayedEvent.lastPlayedLeaderboardVersion
            || (GetRunningEvent(call.Server) != null && GetCurrentEventOccurrence(call.Server).Number
                == lastPlayedEvent.lastPlayedLeaderboardVersion))
            return prize;
        lastPlayedEvent.collectedLeaderboardVersion = lastPlayedEvent.lastPlayedLeaderboardVersion;
        if (FindChampionship(call.Content, lastPlayedEvent.lastPlayedEventID) is not
            { rewardStructure: EventRewardStructureType.Leaderboard } championship)
            return prize;
        // Check whether this event has already paid its prizes: it may
        // have been replaced by another event, and then have come back.
        var paid = LeaderboardPrizePayments.GetAlreadyPaidPeriods(call, LeaderboardName, 0);
        if (paid.Contains(lastPlayedEvent.lastPlayedLeaderboardVersion)) return prize;
        paid.Add(lastPlayedEvent.lastPlayedLeaderboardVersion);

        var place = call.OpenLeaderboard(LeaderboardName, lastPlayedEvent.lastPlayedLeaderboardVersion)
            .GetPosition(out var count);
        var bracket = LeaderboardPrizeBrackets.GetBracket(Array.Find(call.Content.WeeklyEvents.LeaderboardRewards,
            rewards => rewards.id == championship.rewardID)?.brackets ?? [], place, count);
        if (bracket == null) return prize;
        prize.Bracket = bracket.bracketType;
        call.GivePrize(prize, bracket.money, bracket.tokens,
            bracket.rewards.Select(item => (EventRewardItem.GetCosmeticType(item.type)!.Value, item.value)));
        return prize;
    }
}
