using Career;
using SkiaSharp;

/// <summary>
/// Manages the custom engine, which a team in the top tier builds anew for every tournament. The backend
/// decides everything: each of its replies contains the whole engine, which replaces the old one.
/// </summary>
public sealed class CustomEngineManager
{
    private CustomEngineTechTree[]? mCustomEngineTechTrees;
    private Dictionary<int, CustomEngineBonus>? mCustomEngineBonuses;
    private TournamentRosterData[]? mTournaments;
    private bool mUpdateBlocked;
    /// <summary>The ID of the tournament for which a new engine has already been requested.</summary>
    private int mLastRequestedTournamentID = -1;
    private const double InstantResearchAnimationSeconds = .9;
    private double mInstantResearchAnimationEndTime;

    /// <summary>
    /// When the player pays to finish research at once, pages animate how its remaining time
    /// runs out. This value falls from 1 to 0 during the animation, and is 0 at any other time.
    /// </summary>
    public static float ResearchAnimationShareLeft =>
        (float)Math.Max(0,
            (Game.instance.customEngineManager.mInstantResearchAnimationEndTime - Clock.RealTime)
            / InstantResearchAnimationSeconds);

    /// <summary>Raised after each reply of the backend has been applied.</summary>
    public event Action? CustomEngineUpdated;

    public CustomEngine? customEngine => Game.instance.userDataManager.customEngine;

    /// <summary>
    /// Returns a copy of an engine card with the values of the player's custom engine. If
    /// he has none yet, the copy has the values with which a new custom engine begins.
    /// </summary>
    public EngineBalanceData CopyWithCustomEngineStats(EngineBalanceData card)
    {
        var now = customEngine?.Data;
        var techTree = GetCurrentTechTree() ?? new();
        var (speed, reliability, fuel) =
            now == null ? (techTree.Perf, techTree.Rel, techTree.FE) : (now.Perf, now.Rel, now.FE);
        return new()
        {
            ID = card.ID,
            Name = card.Name,
            NC = card.NC,
            IsCustom = true,
            UnlockSeries = card.UnlockSeries,
            TopSpeedBase = speed,
            TopSpeedPerLevel = GetMaxTopSpeed() - speed,
            MaxTSLevel = 1,
            ReliabilityBase = reliability,
            ReliabilityPerLevel = GetMaxReliability() - reliability,
            MaxRelLevel = 1,
            FuelEfficiencyBase = fuel,
            FuelEfficiencyPerLevel = GetMaxFuelEfficiency() - fuel,
            MaxFuelEfficiencyLevel = 1,
            Traits = [.. now?.TraitsActive.OfType<int>() ?? []],
            EngineModes =
            [
                .. (now?.Modes ?? [.. techTree.Modes]).Select(mode => new EngineBalanceData.EngineModeArray
                    { Ids = [mode] })
            ],
        };
    }

    public void SetCustomEngine(CustomEngine engine) => Game.instance.userDataManager.customEngine = engine;

    /// <summary>
    /// Clears the values read from the configuration, so that the new ones are read when they are needed.
    /// </summary>
    public void ProcessTitleData()
    {
        mCustomEngineTechTrees = null;
        mCustomEngineBonuses = null;
        mTournaments = null;
    }

    // ---- This week's research tree ----

    /// <summary>
    /// The current tournament (before it starts, the next one) and its day,
    /// counted from 0. Calculated from the backend's time.
    /// </summary>
    public static TournamentData CurrentOrNextTournament => TournamentSchedule.At(ServerTime.GetCurrentServerTime());

    public CustomEngineTechTree? GetCurrentTechTree()
    {
        mCustomEngineTechTrees ??=
            Game.instance.titleDataManager.GetDataOrDefault<CustomEngineTechTree[]>(
                TitleDataManager.CUSTOM_ENGINE_TECH_TREE, []);
        mTournaments ??=
            Game.instance.titleDataManager.GetDataOrDefault<TournamentRosterData[]>(TitleDataManager.TOURNAMENT_ROSTER,
                []);
        return CustomEngineRules.GetResearchTree(mCustomEngineTechTrees, mTournaments,
            CurrentOrNextTournament.RosterID);
    }

    public CustomEngineBonus? GetBonus(int id)
    {
        mCustomEngineBonuses ??= Game.instance.titleDataManager
            .GetDataOrDefault<CustomEngineBonus[]>(TitleDataManager.CUSTOM_ENGINE_BONUSES, [])
            .ToDictionary(bonus => bonus.ID);
        return mCustomEngineBonuses.GetValueOrDefault(id);
    }

    public CustomEngineBonus? GetBonus(int column, int index) =>
        GetCurrentTechTree()?.Cols.ElementAtOrDefault(column)?.ElementAtOrDefault(index) is { } slot
            ? GetBonus(slot.ID)
            : null;

    public IEnumerable<CustomEngineBonus> GetAllBonusInTechTree() =>
        GetCurrentTechTree()?.Cols.SelectMany(column => column).Select(slot => GetBonus(slot.ID))
            .OfType<CustomEngineBonus>() ?? [];

    public int GetMaxTopSpeed() =>
        (GetCurrentTechTree()?.Perf ?? 0) + GetAllBonusInTechTree().Sum(static bonus => bonus.Perf ?? 0);

    public int GetMaxReliability() =>
        (GetCurrentTechTree()?.Rel ?? 0) + GetAllBonusInTechTree().Sum(static bonus => bonus.Rel ?? 0);

    public int GetMaxFuelEfficiency() =>
        (GetCurrentTechTree()?.FE ?? 0) + GetAllBonusInTechTree().Sum(static bonus => bonus.FE ?? 0);

    public Project.State GetUpgradeState(int column, int index) =>
        customEngine is { } engine && GetCurrentTechTree() is { } techTree
            ? CustomEngineRules.GetResearchStepState(engine.Data, techTree, column, index,
                CurrentOrNextTournament.GlobalIndex)
            : Project.State.Locked;

    /// <summary>
    /// Whether the custom engine's research has open steps that the player hasn't
    /// completed yet. Also true if he has no custom engine.
    /// </summary>
    public bool HasAvailableUpgrades() => customEngine == null || GetCurrentTechTree() is not { } techTree
        || customEngine.Data.Completed.Count
        < techTree.Cols.Take(CustomEngineRules.GetOpenColumnCount(techTree, CurrentOrNextTournament.GlobalIndex))
            .Sum(static column => column.Length);

    /// <summary>Whether any research can be started now.</summary>
    public bool CanResearch() =>
        GetCurrentTechTree() is { } techTree && techTree.Cols.Index()
            .Any(column => column.Item.Index().Any(step => CanResearch(column.Index, step.Index)));

    public bool CanResearch(int column, int index) => GetUpgradeState(column, index) == Project.State.Idle
        && GetBonus(column, index) is { } bonus
        && CustomEngineRules.CanCompleteResearchStep(bonus, ServerTime.GetCurrentServerTime(),
            Game.instance.financeManager.instantResearchTokens);

    /// <summary>The time at which the player's current custom engine expires.</summary>
    public static DateTime GetEngineExpiryTime() => TitleDataManager.GetNextDailyTickTime()
        .AddDays(TournamentSchedule.TotalDays - 1 - CurrentOrNextTournament.GlobalIndex);

    public TimeSpan? GetBuildingTimeLeft() => customEngine?.Data.Building is { } researchInProgress
        ? ServerTime.GetCorrectedLocalTimeOffset(researchInProgress.EndTime) - Services.Current.Clock.UtcNow
        : null;

    public static SKColor GetColour(int index) => CustomEngineColoursAsset.instance.GetColour(index);

    // ---- Modes and traits ----

    public List<int>? GetEngineModes(int carID) =>
        customEngine is { } engine ? CustomEngineRules.GetCarEngineModes(engine.Data, carID) : null;

    public int GetMaxModes() => customEngine?.Data.MaxModes ?? 0;

    /// <summary>The engine modes that could replace the one in a slot.</summary>
    public IEnumerable<int> GetSelectableEngineModes(int car, int slot) => customEngine is not { } engine
        ? []
        : engine.Data.Modes.Except(CustomEngineRules.GetCarEngineModes(engine.Data, car))
            .Where(mode => CustomEngineRules.IsEngineModeAllowedInSlot(mode, slot));

    public IEnumerable<int> GetTraitsToInstall() => customEngine?.Data is not { } data
        ? []
        : data.Traits.Where(trait => !data.TraitsActive.Contains(trait));

    // ---- Every frame ----

    /// <summary>
    /// Tells the player once that a step of the engine's research is finished.
    /// When the time of a new tournament begins, asks the backend for a new engine.
    /// </summary>
    public void Update()
    {
        if (!Game.IsActiveAndComplete() || !UIManager.InstanceExists || customEngine is not { } engine) return;
        var screen = UIManager.instance.currentScreen;
        if (Game.instance.stateManager.IsInState(EGameState.Frontend)
            && engine.Data.TournamentID != CurrentOrNextTournament.ID
            && mLastRequestedTournamentID != CurrentOrNextTournament.ID)
        {
            mLastRequestedTournamentID = CurrentOrNextTournament.ID;
            ResetCustomEngine(CurrentOrNextTournament.ID, CurrentOrNextTournament.RosterID,
                UIManager.instance.RefreshCurrentPage);
            return;
        }
        // A message that is waiting for the home screen is shown earlier if the player opens one of the engine pages.
        var queue = Game.instance.popupNotificationQueue;
        var notificationType = PopupNotificationQueue.NotificationType.CustomEngineUpgradeFinished;
        var isSeen = screen is PowertrainDevelopmentScreen or EngineUpgradeScreen or EngineSelectionScreen;
        if ((mUpdateBlocked && !(isSeen && queue.IsNotificationInQueue(notificationType)))
            || ResearchAnimationShareLeft > 0 || GetBuildingTimeLeft() is not { } left || left > TimeSpan.Zero
            || (isSeen && UIManager.instance.dialogBoxManager.IsDialogOpen()))
            return;
        mUpdateBlocked = true;
        queue.RemoveNotification(notificationType);
        if (isSeen)
            UIManager.instance.dialogBoxManager.GetDialog<CustomEngineUpgradeFinishedDialogBox>()?.Show();
        else
            queue.AddNotificationToQueue(notificationType);
    }

    /// <summary>
    /// Call when the message about finished research closes. If the player hasn't confirmed the message, for example
    /// because a race has begun, it is shown again later. The research is only completed when he confirms the message.
    /// </summary>
    public void AllowResearchFinishedMessage() => mUpdateBlocked = false;

    // ---- Requests to the backend ----

    /// <param name="upgrade">The ID of the upgrade that the player was shown there.</param>
    public void BuildEngineUpgrade(int column, int index, int upgrade, Action? onDone = null) =>
        CallBackend(
            server => server.CustomEngine_ResearchUpgrade(new()
                { column = column, index = index, upgrade = upgrade }), onDone);

    public void RushEngineUpgrade() => CallBackend(server => server.CustomEngine_Rush(),
        () => mInstantResearchAnimationEndTime = Clock.RealTime + InstantResearchAnimationSeconds);

    public void TryAndFinishBuild(Action? onDone = null)
    {
        mUpdateBlocked = true;
        CallBackend(server => server.CustomEngine_TryFinishBuild(), onDone);
    }

    public void SetEngineTrait(int slot, int trait, Action? onDone = null) =>
        CallBackend(server => server.CustomEngine_SetTrait(new() { index = slot, traitID = trait }), onDone);

    public void RemoveEngineTrait(int slot, Action? onDone = null) =>
        CallBackend(server => server.CustomEngine_SetTrait(new() { index = slot }), onDone);

    public void SetEngineMode(int car, int slot, int mode, Action? onDone = null) =>
        CallBackend(server => server.CustomEngine_SetMode(new() { CarId = car, index = slot, mode = mode }), onDone);

    public void SetEngineName(string name, Action onDone, Action<BackendError> onRefused) =>
        CallBackend(server => server.CustomEngine_SetName(new() { Name = name }), onDone, onRefused);

    public void SetEngineColour(int colour1, int colour2, Action? onDone = null) =>
        CallBackend(server => server.CustomEngine_SetColour(new() { Colour1 = colour1, Colour2 = colour2 }), onDone);

    public void MarkEngineAsSeen(Action? onDone = null) =>
        CallBackend(server => server.CustomEngine_MarkAsSeen(), onDone);

    public void ResetCustomEngine() => CallBackend(server => server.CustomEngine_Reset());

    public void ResetCustomEngine(int tournamentID, int tournamentSettingsID, Action? onDone = null) =>
        CallBackend(
            server => server.CustomEngine_ResetWithData(new()
                { TournamentID = tournamentID, RosterID = tournamentSettingsID }), onDone);

    private void CallBackend(Func<IServerFunctions, CustomEngineResponse> function,
        Action? onDone = null, Action<BackendError>? onError = null) => BackendClient.Send(function, (result, name) =>
    {
        if (result.Engine != null) SetCustomEngine(result.Engine);
        BackendClient.UpdateBalancesAfterCall(name, result.MN, result.PT);
        if (result.IR is { } research) Game.instance.financeManager.SetInstantResearchTokens(research);
        if (result.DC != null) Game.instance.userDataManager.SetDevCurrency(result.DC);
        Game.instance.player.team.RefreshTraits();
        mUpdateBlocked = false;
        onDone?.Invoke();
        CustomEngineUpdated?.Invoke();
    }, () => mUpdateBlocked = false, blocksInput: true, onError: onError);
}
