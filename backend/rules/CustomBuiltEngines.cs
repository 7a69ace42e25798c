using Career;

namespace Backend;

/// <summary>The engines that players in the end game build themselves: a new one for each tournament.</summary>
public static class CustomBuiltEngines
{
    /// <summary>The engine's name until the player gives it another one.</summary>
    public const string DefaultName = "Own Make";

    public static (CustomEngineTechTree Tree, Dictionary<int, CustomEngineBonus> Nodes) GetTechTree(
        ServerFunctionCall call)
    {
        var tree = CustomEngineRules.GetResearchTree(
            call.Server.TitleData.GetData<CustomEngineTechTree[]>("CustomEngineTechTree"),
            call.Server.TitleData.GetData<TournamentRosterData[]>("TournamentRoster"),
            TournamentSchedule.At(call.Now).RosterID)!;
        return (tree, call.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses")
            .ToDictionary(node => node.ID));
    }

    /// <summary>
    /// How many minutes an upgrade of this engine takes. The engine
    /// may be from an earlier tournament, which had other upgrades.
    /// </summary>
    public static double GetUpgradeMinutes(ServerFunctionCall call, CustomEngineData engine,
        CustomEngineUpgradeBuilding step)
    {
        var tree = Array.Find(call.Server.TitleData.GetData<CustomEngineTechTree[]>("CustomEngineTechTree"),
            tree => tree.ID == engine.EngineID);
        var id = tree?.Cols.ElementAtOrDefault(step.Col)?.ElementAtOrDefault(step.Idx)?.ID;
        return Array.Find(call.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses"),
            node => node.ID == id)?.Time ?? 0;
    }

    /// <summary>
    /// The player's engine for the current tournament. Each tournament
    /// starts with a new engine that keeps the name and colours.
    /// </summary>
    public static CustomEngine GetCurrentEngine(ServerFunctionCall call)
    {
        if (!call.Series.EndGame) throw new RefusedException("Only the top series builds engines of its own.");
        var engine = call.Player.Get(PlayerDataKeys.CUSTOM_ENGINE,
            () => new CustomEngine
            {
                Name = DefaultName, Colour2 = 1, Colours = [0, 1, 2, 3],
                Data = new() { TournamentID = -1 }
            });
        var tournamentId = TournamentSchedule.At(call.Now).ID;
        if (engine.Data.TournamentID == tournamentId) return engine;
        if (engine.Data.TournamentID >= 0
            && SeasonPassAndTournamentArchive.SwapRecordsOnSeasonChange(call.Player, PlayerDataKeys.CUSTOM_ENGINE,
                engine.Data.TournamentID, engine.Data, tournamentId) is { } storedEngineData)
        {
            engine.Data = storedEngineData;
            return engine;
        }

        var tree = GetTechTree(call).Tree;
        engine.Mark++;
        engine.Data = new()
        {
            TournamentID = tournamentId, EngineID = tree.ID, Perf = tree.Perf, Rel = tree.Rel, FE = tree.FE,
            MaxModes = tree.MaxModes, Modes = [.. tree.Modes],
            TraitsActive = [null, null],
        };
        return engine;
    }
}
