/*
 * Sends engine upgrades and mode choices to the backend and changes the local engine card only
 * when the answer arrives. Upgrades go through Upgrade to Send, and an answer with upgrade details
 * continues to Apply, which changes the card and then either tells the subscribers of Upgraded or
 * stores the result for ShowUpgradeResultUI. Mode choices use Send directly and write the modes
 * from the answer to the card. The count of open calls, the subscribers and the untold upgrade
 * live in Services, not in this static class.
 */
using Career;

/// <summary>Engines get better in three figures, by traits and by modes; each car chooses its own modes.</summary>
public static class UpgradeEngine
{
    /// <summary>
    /// Apply casts the number in the backend's answer to this type, so the order of the members
    /// matters: 0 is Trait, 4 is EngineMode. Inserting or moving a member would make answers change
    /// the wrong figure.
    /// </summary>
    public enum UpgradeType { Trait, FuelEfficiency, Performance, Reliability, EngineMode, None }

    /// <summary>
    /// Send raises the count before it calls the backend, and an answer lowers it before its
    /// handler runs. With two calls open, one answer leaves the count at 1 and this still returns
    /// false.
    /// </summary>
    public static bool IsReady() => Services.Current.OpenEngineCalls == 0;

    /// <summary>An upgrade has come in: which card, and what got better.</summary>
    public static event Action<EngineInventoryItem, EngineUpgradeInProgress> Upgraded { add => Services.Current.EngineUpgraded += value; remove => Services.Current.EngineUpgraded -= value; }

    // ---- Upgrades ----

    public static void UpgradeTopSpeed(EngineInventoryItem engine) => Upgrade(server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = engine.itemInstanceId }));
    public static void UpgradeReliability(EngineInventoryItem engine) => Upgrade(server => server.Engines_UpgradeEngineReliability(new() { CardID = engine.itemInstanceId }));
    public static void UpgradeFuelEfficiency(EngineInventoryItem engine) => Upgrade(server => server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = engine.itemInstanceId }));
    public static void UpgradeEngineTrait(EngineInventoryItem engine, int trait_id) =>
        Upgrade(server => server.Engines_UpgradeEngineTrait(new() { CardID = engine.itemInstanceId, TraitID = trait_id }));
    /// <summary>
    /// Names the engine by itemId, where the other upgrades send itemInstanceId. The answer is
    /// still matched to a card by instance id in Apply.
    /// </summary>
    public static void UpgradeEngineMode(EngineInventoryItem engine, int slot, int index_in_slot) =>
        Upgrade(server => server.Engines_UnlockEngineMode(new() { ItemId = engine.itemId, EngineModeSlot = slot, ModeIndexInSlot = index_in_slot }));

    private static void Upgrade(Func<IServerFunctions, EngineUpgradeFinishedResponse> function) => Send(function, true, (result, name) =>
    {
        var game = Game.instance;
        // Cleared for every answer, even one without UpgradeInfo, which changes no card and
        // announces nothing.
        game.userDataManager.engineUpgradeInProgress = null;
        if (result.DC != null) game.userDataManager.SetDevCurrency(result.DC);
        BackendCalls.Settle(name, null, result.PT);
        if (result.UpgradeInfo is { } info) Apply(info, result);
    });

    private static void Apply(EngineUpgradeInProgress info, EngineUpgradeFinishedResponse result)
    {
        // If the card is no longer in the inventory, nothing is changed and nobody is told.
        if (Game.instance.inventoryManager.GetEngineCardByInstanceId(info.ItemInstanceId) is not { } engine) return;
        // The level is null when the answer has no LevelUpgradeResponse; the cases below then keep
        // the card's present level.
        var (kind, level) = ((UpgradeType)info.UpgradeType, result.LevelUpgradeResponse?.NewLevel);
        switch (kind)
        {
            // The casts to uint check both ends at once: -1 becomes 4294967295 and fails, as does
            // an index equal to Count. A slot that fails goes to default and is not announced,
            // while a valid slot whose trait isn't found still is.
            case UpgradeType.Trait when (uint)info.TraitSlotIndex < (uint)engine.data.Traits.Count:
                if (Game.instance.traitManager.GetTrait(engine.data.Traits[info.TraitSlotIndex]) is { } trait) engine.OnTraitUpgraded(trait);
                break;
            case UpgradeType.FuelEfficiency: engine.feLevel = level ?? engine.feLevel; break;
            case UpgradeType.Performance: engine.perfLevel = level ?? engine.perfLevel; break;
            case UpgradeType.Reliability: engine.relLevel = level ?? engine.relLevel; break;
            case UpgradeType.EngineMode: engine.OnEngineModeUnlocked(info.EngineModeSlot, info.EngineModeIndexInSlot); break;
            default: return;
        }
        Game.instance.player.team.RefreshTraits();
        // A subscriber gets the result at once. Without one, the result is stored before the
        // notification is queued, because ShowUpgradeResultUI needs it to have something to show.
        if (Services.Current.EngineUpgraded is { } shown) shown(engine, info);
        else
        {
            Services.Current.UntoldEngineUpgrade = (engine, info);
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ShowEningeUpgrade);
        }
    }

    /// <summary>Whoever has left the engine's page before the answer came is told at home.</summary>
    public static bool ShowUpgradeResultUI()
    {
        // Returns false when nothing is stored or the dialog can't be had. In the second case the
        // upgrade stays stored, so a later call can still show it.
        if (Services.Current.UntoldEngineUpgrade is not var (engine, info) || UIManager.instance.dialogBoxManager.GetDialog<EngineUpgradeDialogBox>() is not { } told) return false;
        // Emptied before the dialog opens, so that the same upgrade isn't shown twice.
        Services.Current.UntoldEngineUpgrade = null;
        told.Show(engine, info, "");
        return true;
    }

    // ---- Modes ----

    public static void SetEngineMode(EngineInventoryItem engine, int slot, int index_in_slot, int car) =>
        Send(server => server.Engines_ChooseEngineMode(new() { ItemId = engine.itemId, EngineModeSlot = slot, ModeIndexInSlot = index_in_slot, CarId = car }), false,
            (result, _) => Game.instance.inventoryManager.GetEngineCard(result.ItemId)?.OnEngineModeSet(result.SlotIndex, result.ModeIndex, result.CarId));

    public static void SetAllEngineModes(EngineInventoryItem engine, int?[] modes, int car) =>
        Send(server => server.Engines_ChooseAllEngineModes(new() { ItemId = engine.itemId, AllSelectedModes = modes, CarId = car }), true,
            (result, _) => Game.instance.inventoryManager.GetEngineCard(result.ItemId)?.SetAllModes(result.ModeArray, result.CarId));

    /// <summary>
    /// Sets both cars' modes with one request; in the answer, Modes1 belongs to car 0 and Modes2 to
    /// car 1.
    /// </summary>
    public static void SetAllEnginesModes(EngineInventoryItem engine, int?[] modes_1, int?[] modes_2) =>
        Send(server => server.Engines_ChooseAllEnginesModes(new() { ItemId = engine.itemId, Modes1 = modes_1, Modes2 = modes_2 }), true, (result, _) =>
        {
            var card = Game.instance.inventoryManager.GetEngineCard(result.ItemId);
            card?.SetAllModes(result.Modes1, 0);
            card?.SetAllModes(result.Modes2, 1);
        });

    private static void Send<T>(Func<IServerFunctions, T> function, bool waits, Action<T, string> done)
    {
        // Held in a local so that the count is lowered on the same object on which it was raised,
        // even if Services.Current has changed by the time of the answer.
        var services = Services.Current;
        services.OpenEngineCalls++;
        BackendCalls.Send(function, (result, name) =>
        {
            // Lowered before the handler runs, so that code called from there no longer counts
            // this call in IsReady.
            services.OpenEngineCalls--;
            done(result, name);
        }, () => services.OpenEngineCalls--, waits);
    }

    // ---- Upgrades that take races ----

    public static EngineUpgradeInProgress? GetEngineUpgradeInProgress() =>
        Game.IsActive() && Game.instance.userDataManager is { isReady: true } data ? data.engineUpgradeInProgress : null;

    /// <summary>In races.</summary>
    public static int GetUpgradeTime(UpgradeType type, EngineInventoryItem engine)
    {
        var table = Game.instance.titleDataManager.balanceDataTable;
        // The engine's present level, before the upgrade, picks the entry. Modes take the same
        // number of races at any level, and traits fall to the last case with 0.
        return type switch
        {
            UpgradeType.FuelEfficiency => At(table.engineFuelEfficiencyUpgradeTimeRaces, engine.feLevel),
            UpgradeType.Performance => At(table.enginePerformanceUpgradeTimeRaces, engine.perfLevel),
            UpgradeType.Reliability => At(table.engineRelUpgradeTimeRaces, engine.relLevel),
            UpgradeType.EngineMode => table.engineModeUpgradeTimeRaces,
            _ => 0,
        };

        // Levels outside the table use its nearest end: with races 1, 2, 4, level 5 gives 4 and
        // level -1 gives 1. An empty table gives 0, since Clamp would throw with an upper bound of
        // -1.
        static int At(int[] races, int level) => races.Length == 0 ? 0 : races[Math.Clamp(level, 0, races.Length - 1)];
    }
}

public sealed partial class Services
{
    internal int OpenEngineCalls { get; set; }
    /// <summary>
    /// Null while nobody is subscribed, which is how Apply knows that no page is there to show the
    /// result.
    /// </summary>
    internal Action<EngineInventoryItem, EngineUpgradeInProgress>? EngineUpgraded { get; set; }
    internal (EngineInventoryItem, EngineUpgradeInProgress)? UntoldEngineUpgrade { get; set; }
}
