namespace Career;

/// <summary>How a team's own engine grows: which steps can be taken today, and which modes fit where.</summary>
public static class CustomEngineRules
{
    /// <summary>Columns that are open on the first day of a cycle; each further day opens one more.</summary>
    public const int FirstColumns = 3;

    /// <param name="day">Of the cycle, from 0.</param>
    public static int OpenColumns(CustomEngineTechTree tree, int day) => Math.Clamp(day + FirstColumns, 0, tree.Cols.Length);

    /// <summary>Each tournament has a tree of its own.</summary>
    public static CustomEngineTechTree? TreeOf(IReadOnlyList<CustomEngineTechTree> trees, IEnumerable<TournamentRosterData> rosters, int rosterID) =>
        trees.ElementAtOrDefault(rosters.FirstOrDefault(roster => roster.id == rosterID)?.customEngineID ?? 0) ?? trees.FirstOrDefault();

    public static bool IsDone(CustomEngineData engine, int column, int index) => engine.Completed.Exists(done => done.Col == column && done.Idx == index);

    /// <summary>One step of the column before has to be done.</summary>
    public static bool IsReached(CustomEngineData engine, int column) => column == 0 || engine.Completed.Exists(done => done.Col == column - 1);

    /// <summary>One step at a time is in work; the rest waits for it.</summary>
    public static Project.State StateOf(CustomEngineData engine, CustomEngineTechTree tree, int column, int index, int day)
    {
        if (IsDone(engine, column, index)) return Project.State.Complete;
        if (column >= OpenColumns(tree, day)) return Project.State.Locked;
        if (engine.Building is { } building)
            return building.Col == column && building.Idx == index ? Project.State.InProgress : Project.State.LockedOtherInProgress;
        return IsReached(engine, column) ? Project.State.Idle : Project.State.LockedPreqrequisites;
    }

    /// <summary>Whether a step that begins now is done before another engine comes.</summary>
    public static bool EndsInTime(CustomEngineBonus step, DateTime now) => now.AddMinutes(step.Time) < TournamentClock.Start(TournamentClock.At(now).ID + 1);

    /// <summary>Whether a step can still be finished: nobody should pay for one that can't. Instant research finishes it at once.</summary>
    public static bool CanBeHad(CustomEngineBonus step, DateTime now, int instantResearch) => instantResearch > 0 || EndsInTime(step, now);

    /// <summary>Whether nothing has been done with the engine yet, and the player hasn't been told of it.</summary>
    public static bool IsNewEngine(CustomEngineData engine) => engine is { Seen: false, Building: null, Completed.Count: 0 };

    /// <summary>Whether a mode saves fuel. The first slot takes only such modes, because a car that runs short needs one.</summary>
    public static bool IsSavingMode(int mode) => mode is 3 or 4 or 9 or 14;

    public static bool FitsSlot(int mode, int slot) => slot != 0 || IsSavingMode(mode);

    /// <summary>What a car runs: its own choice, or what the engine came with.</summary>
    public static List<int> ModesOf(CustomEngineData engine, int car) => (car == 0 ? engine.Modes1 : engine.Modes2) ?? [.. engine.Modes.Take(engine.MaxModes)];
}
