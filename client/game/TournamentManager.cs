/*
 * Keeps race results in memory by tournament and day, in the order they were added. The other
 * members do nothing or return fixed values, so no tournament is ever active.
 */
using Career;

/// <summary>A week of races against all players. Results that come in are kept for its pages.</summary>
[NotYet("Tournaments")]
public sealed class TournamentManager
{
    private readonly Dictionary<(int Tournament, int Day), List<TournamentRaceResult>> _results = [];

    public bool isTournamentActive => false;
    public int racesCompletedToday => 0;

    public void OnResourcesLoaded() { }
    public void Update() { }

    public void AddRaceResults(int tournamentId, int dayIndex, TournamentRaceResult result)
    {
        if (!_results.TryGetValue((tournamentId, dayIndex), out var day)) _results[(tournamentId, dayIndex)] = day = [];
        day.Add(result);
    }

    /// <summary>
    /// A day without results gives an empty list. Otherwise this is the stored list itself, so
    /// results added later appear in it.
    /// </summary>
    public IReadOnlyList<TournamentRaceResult> GetResults(int tournamentId, int dayIndex) => _results.GetValueOrDefault((tournamentId, dayIndex), []);

    public int GetPointsForPosition(int position) => 0;
    public int GetLowestPointsPosition() => 20;
}

[NotYet("News")]
public sealed class NewsManager
{
    public void ShowNews(bool force) { }
}
