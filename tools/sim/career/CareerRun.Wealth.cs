using Career;

namespace SimTool;

/// <summary>Checks whether the player has too much money, and whether there is always something to save up for.</summary>
public sealed partial class CareerRun
{
    /// <summary>
    /// Targets for the player's money from tier 4 on. He should never have more than <c>MaxMoneyInWins</c> wins pay,
    /// and should always be able to afford a useful purchase within <c>MaxRacesToNextPurchase</c> races. If he has
    /// more than <c>ShoppingMoneyInWins</c> wins pay, he looks for something to buy after every race.
    /// </summary>
    private const int FirstCheckedSeries = 3, MaxMoneyInWins = 15, ShoppingMoneyInWins = 10, MaxRacesToNextPurchase = 10;

    private readonly Queue<int> _lastPrizes = [];
    private int _racesWithTooMuchMoney, _racesWithoutGoal;

    private void CheckMoney(PlayerChampionshipData progress, int prizes)
    {
        var wins = _balances["MN"] / (double)_content.GetWinPrize(progress);
        Pace.Wins.Add(wins);
        _lastPrizes.Enqueue(prizes);
        if (_lastPrizes.Count > 2 * MaxRacesToNextPurchase) _lastPrizes.Dequeue();
        if (progress.Series < FirstCheckedSeries) return;
        _racesWithTooMuchMoney = wins > MaxMoneyInWins ? _racesWithTooMuchMoney + 1 : 0;
        _racesWithoutGoal = FindNextPurchase(progress) is { } next && next.Price <= _balances["MN"] + MaxRacesToNextPurchase * _lastPrizes.Average() ? 0 : _racesWithoutGoal + 1;
        (Pace.LongestStreakWithTooMuchMoney, Pace.LongestStreakWithoutGoal) = (Math.Max(Pace.LongestStreakWithTooMuchMoney, _racesWithTooMuchMoney), Math.Max(Pace.LongestStreakWithoutGoal, _racesWithoutGoal));
    }

    /// <summary>The cheapest purchase that improves the team permanently. Things that wear out or expire don't count.</summary>
    private (string What, int Price)? FindNextPurchase(PlayerChampionshipData progress)
    {
        var headquarters = Factory;
        var levels = _content.Headquarters.levelData;
        var possiblePurchases = new List<(string What, int Price)>();
        if (headquarters.HQLevel < levels.Length && levels[headquarters.HQLevel].UnlocksAtTier <= progress.Series)
            possiblePurchases.Add(("headquarters", levels[headquarters.HQLevel - 1].UpgradeCost));
        if (headquarters.StaffLevel < levels[headquarters.HQLevel - 1].MaxStaffLevel)
            possiblePurchases.Add(("staff", _content.Headquarters.staffData[headquarters.StaffLevel - 1].UpgradeCost));
        if (FindNextProject(headquarters) is { } project) possiblePurchases.Add(("project", project.cost));
        if (_content.Series(progress.Series)!.EndGame && _data.ContainsKey("CustomEngine"))
            possiblePurchases.AddRange(GetAvailableEngineUpgrades(Read<CustomEngine>("CustomEngine").Data).Select(step => ("own engine", step.Node.MN ?? 0)));
        return possiblePurchases.Count == 0 ? null : possiblePurchases.MinBy(goal => goal.Price);
    }

    private Project? FindNextProject(HeadquartersData headquarters) => _content.Projects.Projects.Find(project => project.hqLvl <= headquarters.HQLevel
        && !headquarters.CompletedProjects.Contains(project.id) && headquarters.ProjectInProgress?.ProjectID != project.id);

    /// <summary>The upgrades of the player's own engine that can be researched today, those for speed first.</summary>
    private IEnumerable<(int Column, int Index, CustomEngineBonus Node)> GetAvailableEngineUpgrades(CustomEngineData engine)
    {
        var titles = _backend.Server.TitleData;
        var clock = TournamentSchedule.At(_clock.UtcNow);
        var tree = CustomEngineRules.GetResearchTree(titles.GetData<CustomEngineTechTree[]>("CustomEngineTechTree"), titles.GetData<TournamentRosterData[]>("TournamentRoster"), clock.RosterID)!;
        var nodes = titles.GetData<CustomEngineBonus[]>("CustomEngineBonuses").ToDictionary(node => node.ID);
        return from index in Enumerable.Range(0, 2)
               from column in Enumerable.Range(0, CustomEngineRules.GetOpenColumnCount(tree, clock.GlobalIndex))
               where CustomEngineRules.CanResearchColumn(engine, column) && !CustomEngineRules.IsStepComplete(engine, column, index)
                   && (engine.Building is not { } building || building.Col != column || building.Idx != index)
               select (column, index, nodes[tree.Cols[column][index].ID]);
    }
}
