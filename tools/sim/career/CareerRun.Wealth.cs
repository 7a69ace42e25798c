using Career;

namespace SimTool;

// These methods check whether the simulated player has too much
// money, and whether there is always something to save up for.
public sealed partial class CareerRun
{
    /// <summary>
    /// Limits for the player's money. They apply from <c>FirstSeriesWithMoneyChecks</c> on, which
    /// players see as tier 4. The two amounts are multiples of the prize for a win. The player
    /// should never have more than <c>MaxUnspentWinPrizes</c>. With more than
    /// <c>UnspentWinPrizesBeforeShopping</c>, he looks for something to buy after every race. He
    /// should always be able to afford a useful purchase within <c>MaxRacesToNextPurchase</c> races.
    /// </summary>
    private const int FirstSeriesWithMoneyChecks = 3,
        MaxUnspentWinPrizes = 15,
        UnspentWinPrizesBeforeShopping = 10,
        MaxRacesToNextPurchase = 10;

    private readonly Queue<int> _recentPrizes = [];
    private int _raceStreakWithTooMuchMoney, _racesSinceAffordablePurchase;

    private void UpdateWealthStatistics(PlayerChampionshipData progress, int prizeMoney)
    {
        var wins = _currencyBalances["MN"] / (double)_content.GetWinPrize(progress);
        Statistics.UnspentWinPrizesAfterEachRace.Add(wins);
        _recentPrizes.Enqueue(prizeMoney);
        if (_recentPrizes.Count > 2 * MaxRacesToNextPurchase) _recentPrizes.Dequeue();
        if (progress.Series < FirstSeriesWithMoneyChecks) return;
        _raceStreakWithTooMuchMoney = wins > MaxUnspentWinPrizes ? _raceStreakWithTooMuchMoney + 1 : 0;
        _racesSinceAffordablePurchase = FindNextPurchase(progress) is { } next
            && next.Price <= _currencyBalances["MN"] + MaxRacesToNextPurchase * _recentPrizes.Average()
                ? 0
                : _racesSinceAffordablePurchase + 1;
        Statistics.LongestRaceStreakWithTooMuchMoney =
            Math.Max(Statistics.LongestRaceStreakWithTooMuchMoney, _raceStreakWithTooMuchMoney);
        Statistics.LongestRaceStreakWithoutAffordablePurchase =
            Math.Max(Statistics.LongestRaceStreakWithoutAffordablePurchase, _racesSinceAffordablePurchase);
    }

    /// <summary>
    /// The cheapest purchase that improves the team permanently. Things that wear out or expire don't count.
    /// </summary>
    private (string What, int Price)? FindNextPurchase(PlayerChampionshipData progress)
    {
        var headquarters = CurrentHeadquarters;
        var levels = _content.Headquarters.levelData;
        var possiblePurchases = new List<(string What, int Price)>();
        if (headquarters.HQLevel < levels.Length && levels[headquarters.HQLevel].UnlocksAtTier <= progress.Series)
            possiblePurchases.Add(("headquarters", levels[headquarters.HQLevel - 1].UpgradeCost));
        if (headquarters.StaffLevel < levels[headquarters.HQLevel - 1].MaxStaffLevel)
            possiblePurchases.Add(("staff", _content.Headquarters.staffData[headquarters.StaffLevel - 1].UpgradeCost));
        if (FindNextProject(headquarters) is { } project) possiblePurchases.Add(("project", project.cost));
        if (_content.Series(progress.Series)!.EndGame && _data.ContainsKey("CustomEngine"))
            possiblePurchases.AddRange(GetAvailableEngineUpgrades(Read<CustomEngine>("CustomEngine").Data)
                .Select(step => ("own engine", step.Node.MN ?? 0)));
        return possiblePurchases.Count == 0 ? null : possiblePurchases.MinBy(purchase => purchase.Price);
    }

    private Project? FindNextProject(HeadquartersData headquarters) => _content.Projects.Projects.Find(project =>
        project.hqLvl <= headquarters.HQLevel
        && !headquarters.CompletedProjects.Contains(project.id)
        && headquarters.ProjectInProgress?.ProjectID != project.id);

    /// <summary>The upgrades of the player's own engine that can be researched today, those for speed first.</summary>
    private IEnumerable<(int Column, int Index, CustomEngineBonus Node)> GetAvailableEngineUpgrades(
        CustomEngineData engine)
    {
        var titles = _backend.Server.TitleData;
        var currentTournament = TournamentSchedule.At(_clock.UtcNow);
        var upgradeTree = CustomEngineRules.GetResearchTree(
            titles.GetData<CustomEngineTechTree[]>("CustomEngineTechTree"),
            titles.GetData<TournamentRosterData[]>("TournamentRoster"), currentTournament.RosterID)!;
        var nodes = titles.GetData<CustomEngineBonus[]>("CustomEngineBonuses").ToDictionary(node => node.ID);
        return from index in Enumerable.Range(0, 2)
            from column in Enumerable.Range(0,
                CustomEngineRules.GetOpenColumnCount(upgradeTree, currentTournament.GlobalIndex))
            where CustomEngineRules.CanResearchColumn(engine, column)
                && !CustomEngineRules.IsResearchStepComplete(engine, column, index)
                && (engine.Building is not { } upgradeInProgress || upgradeInProgress.Col != column
                    || upgradeInProgress.Idx != index)
            select (column, index, nodes[upgradeTree.Cols[column][index].ID]);
    }
}
