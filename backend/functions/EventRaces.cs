/*
 * Runs the races of timed events from the first point to the last payment. Running reads the
 * current event from the title data, and Find turns its ID into a championship, whose ID also
 * serves as the version of the points board. Score adds a race's points under that version and
 * pays ladder steps at once, while Collect pays leaderboard events after they end. The two methods
 * share the player's PlayerEventData: Score notes the last event played, and Collect notes the
 * last one settled.
 */
using Career;

namespace Backend;

/// <summary>Races that are held for some days only: what they cost, score and pay.</summary>
public static class EventRaces
{
    public const string Board = "EventPoints", PlayedKey = "EventData";

    /// <returns>None while no event runs.</returns>
    public static EventChampionshipData? Running(GameServer server) =>
        server.TitleData.Authored<EventData>("EventData") is { state: EventData.State.Running } now ? Find(server.Content, now.data.id) : null;

    /// <summary>
    /// Gives null for an ID that no championship has. Score then skips the race, and Prizes falls
    /// back to the series' payment.
    /// </summary>
    private static EventChampionshipData? Find(CareerContent content, int id) => Array.Find(content.Events.EventsChampionshipData, championship => championship.id == id);

    /// <summary>
    /// An event's own payment counts only if its list has entries; otherwise the race pays the
    /// ExPerRacePayment of its series.
    /// </summary>
    public static PerRacePayment? Prizes(CareerContent content, RaceOutcome race) =>
        content.Payment(Find(content, race.Event) is { perRacePayment.Length: > 0 } own ? own.perRacePayment : content.Series(race.Series)!.ExPerRacePayment);

    /// <summary>Which of its races is run today.</summary>
    public static int Today(GameServer server) => Running(server)?.raceRotation == EventRaceRotationType.Daily ? server.TitleData.Authored<EventData>("EventData").raceIndex : 0;

    /// <summary>Adds the race's points, and pays each step of the ladder that they reach.</summary>
    public static void Score(ServerCall call, RaceOutcome race, RewardsResult result)
    {
        if (Find(call.Content, race.Event) is not { } championship) return;
        var table = call.Content.Points(championship.pointDist)!;
        (result.EventID, result.EventPts) = (championship.id, table.PointsFor(race.D1Pos) + table.PointsFor(race.D2Pos));
        // Read before the new total is stored, because the ladder below needs the totals from both
        // sides of this race.
        var before = call.Player.Statistics.Get(Board, championship.id);
        var after = before + result.EventPts;
        call.Player.Statistics.Set(Board, after, championship.id);
        var played = call.Player.Get<PlayerEventData>(PlayedKey);
        // Collect later looks up the championship by the first number and the board by the second.
        played.lastPlayedEventID = played.lastPlayedLeaderboardVersion = championship.id;
        if (championship.rewardStructure != EventRewardStructureType.Ladder || Array.Find(call.Content.Events.LadderRewards, ladder => ladder.id == championship.rewardID) is not { } steps) return;
        // Pays the steps above the old total, up to and including the new one. Going from 90 to
        // 120 points pays the steps at 100 and 120, but not one at 90, which the old total had
        // already reached.
        foreach (var step in steps.levels.Where(step => before < step.pointsRequired && step.pointsRequired <= after))
        {
            // A value that isn't a whole number counts as 0.
            var amount = int.TryParse(step.value, out var number) ? number : 0;
            switch (step.rewardType)
            {
                case EventRewardType.Cash:
                    call.Player.Earn(CurrencyType.Money, amount);
                    result.RewardsDelta.MN += amount;
                    break;
                case EventRewardType.PaddockTokens: call.Player.Earn(CurrencyType.Tokens, amount); break;
                default: throw new InvalidDataException($"Events don't pay with a {step.rewardType}.");
            }
        }
    }

    /// <summary>Pays once for the place on the board of the last event, when that is over.</summary>
    [ServerFunction("Event_CollectRewards")]
    public static EventCosmeticRewards Collect(ServerCall call)
    {
        var played = call.Player.Get<PlayerEventData>(PlayedKey);
        var won = new EventCosmeticRewards();
        // Nothing is paid if this version is settled already or the event still runs. As IDs are
        // compared by size, an event with a lower ID than the last one collected counts as
        // settled.
        if (played.collectedLeaderboardVersion >= played.lastPlayedLeaderboardVersion || Running(call.Server)?.id == played.lastPlayedEventID) return won;
        // Marked before the place is looked up, so an event that pays nothing here is settled too.
        played.collectedLeaderboardVersion = played.lastPlayedLeaderboardVersion;
        if (Find(call.Content, played.lastPlayedEventID) is not { rewardStructure: EventRewardStructureType.Leaderboard } championship) return won;

        var place = call.Server.Boards.Position(call.Session, Board, played.lastPlayedLeaderboardVersion, call.Player.Id, out var count);
        // Several brackets can contain the same place; the one with the highest bracketType wins.
        // The result is null if the championship has no reward table or no bracket fits.
        var bracket = Array.Find(call.Content.Events.LeaderboardRewards, rewards => rewards.id == championship.rewardID)?.brackets
            .Where(entry => BoardPlaces.IsInBracket(place, count, -1, BoardPlaces.ShareOf(entry.bracketType))).MaxBy(entry => entry.bracketType);
        if (bracket == null) return won;
        call.Player.Earn(CurrencyType.Money, bracket.money);
        call.Player.Earn(CurrencyType.Tokens, bracket.tokens);
        // Currencies shows the balances after both payments above, so those must come first. The
        // cosmetic lists name only what GiveCosmetic has really handed out, and livery IDs must be
        // whole numbers, or int.Parse throws.
        return new()
        {
            Bracket = bracket.bracketType, Currencies = new() { MN = call.Player.Money, PT = call.Player.Tokens }, CurrenciesDelta = new() { MN = bracket.money, PT = bracket.tokens },
            Mottos = Give(EventRewardType.Motto, CosmeticType.motto), Logos = Give(EventRewardType.Logo, CosmeticType.logo),
            LogoBackgrounds = Give(EventRewardType.LogoBackground, CosmeticType.logobackground), Banners = Give(EventRewardType.Banner, CosmeticType.banner),
            Liveries = Array.ConvertAll(Give(EventRewardType.Livery, CosmeticType.livery), int.Parse),
        };

        // Whoever has one already gets no second one.
        string[] Give(EventRewardType type, CosmeticType look) =>
            [.. bracket.rewards.Where(item => item.type == type).Select(item => item.value).Where(id => call.GiveCosmetic(look, id))];
    }
}
