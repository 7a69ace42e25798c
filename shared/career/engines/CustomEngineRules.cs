using VLTShared;

namespace Career;

/// <summary>
/// The rules for a team's custom engine: which research steps are open today, and which modes fit into which slot.
/// </summary>
public static class CustomEngineRules
{
    /// <summary>
    /// How many columns of the research tree are open when the countdown
    /// to a tournament begins. Each further day opens one more.
    /// </summary>
    public const int InitialOpenResearchColumns = 3;

    /// <param name="day">The number of days since the countdown to the tournament began.</param>
    public static int GetOpenColumnCount(CustomEngineTechTree tree, int day) =>
        Math.Clamp(day + InitialOpenResearchColumns, 0, tree.Cols.Length);

    /// <summary>The research tree of a tournament; the first one if the tournament has none.</summary>
    public static CustomEngineTechTree? GetResearchTree(IReadOnlyList<CustomEngineTechTree> trees,
        IEnumerable<TournamentRosterData> tournamentRosters, int tournamentRosterID) =>
        trees.ElementAtOrDefault(tournamentRosters.FirstOrDefault(roster => roster.id == tournamentRosterID)
            ?.customEngineID ?? 0) ?? trees.FirstOrDefault();

    public static bool IsResearchStepComplete(CustomEngineData engine, int column, int index) =>
        engine.Completed.Exists(done => done.Col == column && done.Idx == index);

    /// <summary>Whether a column can be researched: a step of the previous column has to be complete.</summary>
    public static bool CanResearchColumn(CustomEngineData engine, int column) =>
        column == 0 || engine.Completed.Exists(done => done.Col == column - 1);

    /// <summary>The state of a research step. Only one step can be in progress at a time.</summary>
    public static Project.State GetResearchStepState(CustomEngineData engine, CustomEngineTechTree tree, int column,
        int index, int day)
    {
        if (IsResearchStepComplete(engine, column, index)) return Project.State.Complete;
        if (column >= GetOpenColumnCount(tree, day)) return Project.State.Locked;
        if (engine.Building is { } stepInProgress)
            return stepInProgress.Col == column && stepInProgress.Idx == index
                ? Project.State.InProgress
                : Project.State.LockedOtherInProgress;
        return CanResearchColumn(engine, column) ? Project.State.Idle : Project.State.LockedPreqrequisites;
    }

    /// <summary>
    /// Whether a research step that begins now is complete before the next tournament's engine replaces this one.
    /// </summary>
    public static bool CanFinishBeforeNextTournament(CustomEngineBonus step, DateTime now) =>
        now.AddMinutes(step.Time) < TournamentSchedule.Start(TournamentSchedule.At(now).ID + 1);

    /// <summary>
    /// Whether the player can still complete a research step: before the next tournament, or at once with a token.
    /// </summary>
    public static bool CanCompleteResearchStep(CustomEngineBonus step, DateTime now, int instantResearch) =>
        instantResearch > 0 || CanFinishBeforeNextTournament(step, now);

    /// <summary>Whether the engine is new: nothing has been researched yet, and the player hasn't seen it.</summary>
    public static bool IsNewEngine(CustomEngineData engine) =>
        engine is { Seen: false, Building: null, Completed.Count: 0 };

    /// <summary>
    /// Whether a mode saves fuel. The first slot only takes modes that
    /// save fuel, so that every car has one when its fuel runs short.
    /// </summary>
    public static bool IsFuelSavingMode(int mode) => EngineModeRules.Find((EngineMode)mode) is { SavesFuel: true };

    public static bool IsEngineModeAllowedInSlot(int mode, int slot) => slot != 0 || IsFuelSavingMode(mode);

    /// <summary>The engine modes of a car: the player's choice, or else the engine's defaults.</summary>
    public static List<int> GetCarEngineModes(CustomEngineData engine, int car) =>
        (car == 0 ? engine.Modes1 : engine.Modes2) ?? [.. engine.Modes.Take(engine.MaxModes)];
}
