/*
 * Sends engine upgrades and mode choices to the backend and changes the local engine cards when
 * the reply arrives. Every request passes through Send, which counts the running ones so that
 * IsReady can tell when none is left. Upgrade replies go on to Apply, which updates the card,
 * refreshes the team's traits and leaves the result in Services for ShowUpgradeResultUI. Mode
 * replies are written to the card directly. The reply, not the caller's arguments, decides which
 * card changes and how.
 */
using Career;

/// <summary>
/// Upgrades the three stats, the traits and the modes of engines. Each car has its own choice of modes.
/// </summary>
public static class UpgradeEngine
{
    /// <summary>
    /// The backend's reply carries one of these as a number and Apply casts it back, so the order
    /// of the values must not change.
    /// </summary>
    public enum UpgradeType { Trait, FuelEfficiency, Performance, Reliability, EngineMode, None }

    /// <summary>
    /// False while any request from this class is still waiting for its reply.
    /// </summary>
    public static bool IsReady() => Services.Current.PendingCarEngineRequestCount == 0;

    // ---- Upgrades ----

    public static void UpgradeTopSpeed(EngineInventoryItem engine) => Upgrade(server =>
        server.Engines_UpgradeEngineTopSpeed(new() { CardID = engine.itemInstanceId }));

    public static void UpgradeReliability(EngineInventoryItem engine) => Upgrade(server =>
        server.Engines_UpgradeEngineReliability(new() { CardID = engine.itemInstanceId }));

    public static void UpgradeFuelEfficiency(EngineInventoryItem engine) => Upgrade(server =>
        server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = engine.itemInstanceId }));

    /// <summary>
    /// The request names the trait by id, whereas the reply names it by its position in the
    /// engine's trait list.
    /// </summary>
    public static void UpgradeEngineTrait(EngineInventoryItem engine, int trait_id) =>
        Upgrade(server =>
            server.Engines_UpgradeEngineTrait(new() { CardID = engine.itemInstanceId, TraitID = trait_id }));

    /// <summary>
    /// Identifies the engine by item id, unlike the other upgrades, which send the id of the card
    /// instance.
    /// </summary>
    public static void UpgradeEngineMode(EngineInventoryItem engine, int slot, int modeIndexInSlot) =>
        Upgrade(server => server.Engines_UnlockEngineMode(new()
            { ItemId = engine.itemId, EngineModeSlot = slot, ModeIndexInSlot = modeIndexInSlot }));

    /// <summary>
    /// Shared reply handling for all five upgrades. Currency and balances are updated even if the
    /// reply has no upgrade info; the card changes only if it has.
    /// </summary>
    private static void Upgrade(Func<IServerFunctions, EngineUpgradeFinishedResponse> function) => Send(function, true,
        (result, name) =>
        {
            var game = Game.instance;
            game.userDataManager.engineUpgradeInProgress = null;
            // A missing amount leaves the player's currency as it is.
            if (result.DC != null) game.userDataManager.SetDevCurrency(result.DC);
            BackendClient.UpdateBalancesAfterCall(name, null, result.PT);
            if (result.UpgradeInfo is { } info) Apply(info, result);
        });

    /// <summary>
    /// Changes the card and then announces the result. It stops without any announcement if the
    /// card isn't in the inventory or the kind of upgrade can't be applied.
    /// </summary>
    private static void Apply(EngineUpgradeInProgress info, EngineUpgradeFinishedResponse result)
    {
        if (Game.instance.inventoryManager.GetEngineCardByInstanceId(info.ItemInstanceId) is not { } engine) return;
        var kind = (UpgradeType)info.UpgradeType;
        // Null if the reply has no level part; the stat cases then keep the current level.
        var level = result.LevelUpgradeResponse?.NewLevel;
        // Has to be read before the switch changes the engine, because the text about outpaced
        // teams compares it with the value afterwards.
        var previousBestPerformance = CarPartInfo.GetBestCarPerformance();
        switch (kind)
        {
            // A position outside the trait list fails this condition and lands in the default
            // case, so nothing is refreshed or shown.
            case UpgradeType.Trait when (uint)info.TraitSlotIndex < (uint)engine.data.Traits.Count:
                if (Game.instance.traitManager.GetTrait(engine.data.Traits[info.TraitSlotIndex]) is { } trait)
                    engine.OnTraitUpgraded(trait);
                break;
            case UpgradeType.FuelEfficiency:
                engine.feLevel = level ?? engine.feLevel;
                break;
            case UpgradeType.Performance:
                engine.perfLevel = level ?? engine.perfLevel;
                break;
            case UpgradeType.Reliability:
                engine.relLevel = level ?? engine.relLevel;
                break;
            case UpgradeType.EngineMode:
                engine.OnEngineModeUnlocked(info.EngineModeSlot, info.EngineModeIndexInSlot);
                break;
            default:
                // Reached by None, by numbers outside the enum and by a trait position that
                // doesn't exist.
                return;
        }
        Game.instance.player.team.RefreshTraits();
        // Stored before the screen check, since ShowUpgradeResultUI takes its data from here,
        // whether it is called just below or later.
        Services.Current.UnshownEngineUpgrade = (engine, info,
            CarPartInfo.GetOutpacedTeamsText(previousBestPerformance, CarPartInfo.GetBestCarPerformance()));
        if (UIManager.instance.currentScreen is EngineUpgradeScreen or EngineSelectionScreen)
        {
            UIManager.instance.RefreshCurrentPage();
            ShowUpgradeResultUI();
        }
        else
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                .ShowEningeUpgrade);
    }

    /// <summary>
    /// Shows the result of an upgrade. If the player left the engine pages
    /// before the reply arrived, he sees the result on the home screen.
    /// </summary>
    public static void ShowUpgradeResultUI()
    {
        // The pattern doesn't match null, so the call does nothing when no result is waiting.
        if (Services.Current.UnshownEngineUpgrade is not var (engine, info, outpacedRivalsMessage)) return;
        // Cleared before the dialog opens, so a result is shown once at most. It is gone even if
        // the dialog box can't be found.
        Services.Current.UnshownEngineUpgrade = null;
        UIManager.instance.dialogBoxManager.GetDialog<EngineUpgradeDialogBox>()
            ?.Show(engine, info, outpacedRivalsMessage);
    }

    // ---- Modes ----

    public static void SetEngineMode(EngineInventoryItem engine, int slot, int modeIndexInSlot, int car) =>
        Send(
            server => server.Engines_ChooseEngineMode(new()
                { ItemId = engine.itemId, EngineModeSlot = slot, ModeIndexInSlot = modeIndexInSlot, CarId = car }),
            false,
            (result, _) => Game.instance.inventoryManager.GetEngineCard(result.ItemId)
                ?.OnEngineModeSet(result.SlotIndex, result.ModeIndex, result.CarId));

    /// <summary>
    /// Passes true for blocksInput, as do the upgrades, whereas the choice of a single mode passes
    /// false.
    /// </summary>
    public static void SetAllEngineModes(EngineInventoryItem engine, int?[] modes, int car) =>
        Send(
            server => server.Engines_ChooseAllEngineModes(new()
                { ItemId = engine.itemId, AllSelectedModes = modes, CarId = car }), true,
            (result, _) => Game.instance.inventoryManager.GetEngineCard(result.ItemId)
                ?.SetAllModes(result.ModeArray, result.CarId));

    /// <summary>
    /// Sets both cars with one request. The reply has a list for each, and car numbers 0 and 1
    /// select the matching arrays on the card.
    /// </summary>
    public static void SetAllEnginesModes(EngineInventoryItem engine, int?[] first_car_modes,
        int?[] second_car_modes) =>
        Send(
            server => server.Engines_ChooseAllEnginesModes(new()
                { ItemId = engine.itemId, Modes1 = first_car_modes, Modes2 = second_car_modes }), true, (result, _) =>
            {
                var card = Game.instance.inventoryManager.GetEngineCard(result.ItemId);
                card?.SetAllModes(result.Modes1, 0);
                card?.SetAllModes(result.Modes2, 1);
            });

    /// <summary>
    /// Each request must raise the counter once and lower it once, whichever callback runs; a
    /// missed decrement would keep IsReady false. With two requests running, it turns true after
    /// the second has ended.
    /// </summary>
    private static void Send<T>(Func<IServerFunctions, T> function, bool blocksInput, Action<T, string> onDone)
    {
        // Kept in a local variable so that the callbacks lower the same counter that was raised,
        // even if Services.Current has changed meanwhile.
        var services = Services.Current;
        services.PendingCarEngineRequestCount++;
        BackendClient.Send(function, (result, name) =>
        {
            // Lowered before onDone, so that the handler no longer sees its own request as pending
            // and an exception in it can't leave the count too high.
            services.PendingCarEngineRequestCount--;
            onDone(result, name);
        }, () => services.PendingCarEngineRequestCount--, blocksInput);
    }

    // ---- Upgrades that take several races ----

    public static EngineUpgradeInProgress? GetEngineUpgradeInProgress() =>
        Game.IsActive() && Game.instance.userDataManager is { isReady: true } data
            ? data.engineUpgradeInProgress
            : null;

    /// <summary>How many races an engine upgrade takes.</summary>
    public static int GetUpgradeTime(UpgradeType type, EngineInventoryItem engine)
    {
        var table = Game.instance.titleDataManager.balanceDataTable;
        return type switch
        {
            UpgradeType.FuelEfficiency => At(table.engineFuelEfficiencyUpgradeTimeRaces, engine.feLevel),
            UpgradeType.Performance => At(table.enginePerformanceUpgradeTimeRaces, engine.perfLevel),
            UpgradeType.Reliability => At(table.engineRelUpgradeTimeRaces, engine.relLevel),
            UpgradeType.EngineMode => table.engineModeUpgradeTimeRaces,
            _ => 0,
        };

        // Levels outside the table use its nearest end: with [1, 2, 4], level -1 takes 1 race and
        // level 7 takes 4. The empty table is handled first, because Math.Clamp throws when its
        // maximum is below its minimum.
        static int At(int[] races, int level) => races.Length == 0 ? 0 : races[Math.Clamp(level, 0, races.Length - 1)];
    }
}

public sealed partial class Services
{
    /// <summary>
    /// Raised and lowered by Send, and read by IsReady.
    /// </summary>
    internal int PendingCarEngineRequestCount { get; set; }
    /// <summary>
    /// Null when no result is waiting. There is room for one, so a newer result replaces one that
    /// hasn't been shown.
    /// </summary>
    internal (EngineInventoryItem, EngineUpgradeInProgress, string)? UnshownEngineUpgrade { get; set; }
}
