using Career;

namespace SimTool;

/// <summary>Checks whether the player has too much money, and whether there is always something to save up for.</summary>
public sealed partial class CareerRun
{
    /// <summary>
    /// Targets from tier 4 on: the player never has more money than <c>TooRich</c> wins
    /// bring, and can always afford a useful purchase within <c>Reach</c> races. If he
    /// has more than <c>Plenty</c> wins bring, he looks after his team after every race.
    /// </summary>
    private const int WatchedFrom = 3, TooRich = 15, Plenty = 10, Reach = 10;

    private readonly Queue<int> _lastPrizes = [];
    private int _rich, _aimless;

    private void CountPurse(PlayerChampionshipData progress, int prizes)
    {
        var wins = _balances["MN"] / (double)_content.WinAt(progress);
        Pace.Wins.Add(wins);
        _lastPrizes.Enqueue(prizes);
        if (_lastPrizes.Count > 2 * Reach) _lastPrizes.Dequeue();
        if (progress.Series < WatchedFrom) return;
        _rich = wins > TooRich ? _rich + 1 : 0;
        _aimless = NextPurchase(progress) is { } next && next.Price <= _balances["MN"] + Reach * _lastPrizes.Average() ? 0 : _aimless + 1;
        (Pace.LongestRich, Pace.LongestAimless) = (Math.Max(Pace.LongestRich, _rich), Math.Max(Pace.LongestAimless, _aimless));
    }

    /// <summary>The cheapest purchase that improves the team permanently. Things that wear out or expire don't count.</summary>
    private (string What, int Price)? NextPurchase(PlayerChampionshipData progress)
    {
        var headquarters = Factory;
        var levels = _content.Headquarters.levelData;
        var goals = new List<(string What, int Price)>();
        if (headquarters.HQLevel < levels.Length && levels[headquarters.HQLevel].UnlocksAtTier <= progress.Series)
            goals.Add(("headquarters", levels[headquarters.HQLevel - 1].UpgradeCost));
        if (headquarters.StaffLevel < levels[headquarters.HQLevel - 1].MaxStaffLevel)
            goals.Add(("staff", _content.Headquarters.staffData[headquarters.StaffLevel - 1].UpgradeCost));
        if (NextProject(headquarters) is { } project) goals.Add(("project", project.cost));
        if (_content.Series(progress.Series)!.EndGame && _data.ContainsKey("CustomEngine"))
            goals.AddRange(OpenSteps(Read<CustomEngine>("CustomEngine").Data).Select(step => ("own engine", step.Node.MN ?? 0)));
        return goals.Count == 0 ? null : goals.MinBy(goal => goal.Price);
    }

    private Project? NextProject(HeadquartersData headquarters) => _content.Projects.Projects.Find(project => project.hqLvl <= headquarters.HQLevel
        && !headquarters.CompletedProjects.Contains(project.id) && headquarters.ProjectInProgress?.ProjectID != project.id);

    /// <summary>The upgrades of the player's own engine that can be researched today, those for speed first.</summary>
    private IEnumerable<(int Column, int Index, CustomEngineBonus Node)> OpenSteps(CustomEngineData engine)
    {
        var titles = _backend.Server.TitleData;
        var clock = TournamentClock.At(_clock.UtcNow);
        var tree = CustomEngineRules.TreeOf(titles.Authored<CustomEngineTechTree[]>("CustomEngineTechTree"), titles.Authored<TournamentRosterData[]>("TournamentRoster"), clock.RosterID)!;
        var nodes = titles.Authored<CustomEngineBonus[]>("CustomEngineBonuses").ToDictionary(node => node.ID);
        return from index in Enumerable.Range(0, 2)
               from column in Enumerable.Range(0, CustomEngineRules.OpenColumns(tree, clock.GlobalIndex))
               where CustomEngineRules.IsReached(engine, column) && !CustomEngineRules.IsDone(engine, column, index)
                   && (engine.Building is not { } building || building.Col != column || building.Idx != index)
               select (column, index, nodes[tree.Cols[column][index].ID]);
    }
}
