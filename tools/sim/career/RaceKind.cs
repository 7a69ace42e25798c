using Career;
using VLTShared;

namespace SimTool;

/// <summary>A kind of race that players can enter: a championship class, a weekly event, a tournament and so on.</summary>
/// <param name="Championship">The ID of the championship; -1 outside championships.</param>
/// <param name="Event">The ID of the weekly event; 0 outside events.</param>
/// <param name="Race">The race's number in the championship's calendar; -1 for any.</param>
public sealed record RaceKind(
    string Name,
    GameModes Mode,
    int Series,
    int Championship = -1,
    int Event = 0,
    int Race = -1)
{
    /// <param name="series">The series in which the player enters races outside championships.</param>
    public static List<RaceKind> GetAll(GameContent content, int series) =>
    [
        .. GetChampionships(content),
        .. content.WeeklyEvents.EventsData.Select(entry =>
            new RaceKind(entry.name, GameModes.Event, series, Event: entry.id)),
        new("Tournament", GameModes.Tournament, series),
        new("Exhibition", GameModes.Exhibition, series),
        new("Friends", GameModes.PlayWithFriends, series),
    ];

    public static IEnumerable<RaceKind> GetChampionships(GameContent content) =>
        content.Ladder.Series.SelectMany(ladderStep => ladderStep.Championships.Select(id =>
            new RaceKind(GetChampionshipName(content.Championship(id)!, ladderStep.ID), GameModes.Championship,
                ladderStep.ID, id)));

    /// <summary>The races of all championships. Those on the same circuit have the same name.</summary>
    public static List<RaceKind> GetAllOnCircuits(GameContent content) =>
    [
        .. GetChampionships(content)
            .SelectMany(kind => content.Championship(kind.Championship)!.Races
                .Select((race, i) => kind with { Name = GetCircuitName(race), Race = i }))
            .OrderBy(kind => kind.Name, StringComparer.Ordinal)
    ];

    private static string GetCircuitName(ChampionshipData.CircuitAndLayout race) =>
        $"{(Circuit.ECircuit)race.circuit}/{(char)('A' + race.layout)}";

    /// <summary>The class as players know it, with the championship's ID, such as "3B (7)".</summary>
    private static string GetChampionshipName(ChampionshipData championship, int series) =>
        $"{series + 1}{ChampionshipData.ChampionshipClassLetter[(int)championship.Class]} ({championship.ID})";
}
