/*
 * Spends materials on improving a player's engines and lets the player pick among the modes an
 * engine has. Each paid upgrade looks up the owned engine and its balance data, checks the
 * conditions, charges the materials, changes the engine's state and then builds its reply in
 * FinishUpgrade. The three level upgrades share UpgradeLevel and differ only in cost table and
 * counter. Choosing modes costs nothing and goes through SetEngineModes, which accepts only modes
 * that IsOpen allows. Upgrades and mode choices both end by copying the card's state to the team,
 * so that call has to come after the state has changed.
 */
using Career;

namespace Backend;

/// <summary>The server functions for engines: their levels, traits and modes. Upgrades take no time.</summary>
public sealed class EngineUpgradeFunctions(ServerFunctionCall call) : IEngineUpgradeFunctions
{
    /// <summary>
    /// FinishUpgrade sends these as plain numbers, from 0 for Trait to 4 for EngineMode, so
    /// reordering them changes what the replies mean.
    /// </summary>
    private enum UpgradeType { Trait, FuelEfficiency, Performance, Reliability, EngineMode }

    /// <summary>
    /// Call this only after the engine's state has changed, because it copies the upgrades to the
    /// team. The token balance is sent only if tokens were spent and is null otherwise, while the
    /// materials are always included.
    /// </summary>
    private EngineUpgradeFinishedResponse FinishUpgrade(Owned<EngineCardState> engine, UpgradeType type,
        bool hasPaidTokens)
    {
        CarAssignments.CopyCardUpgradesToTeam(call);
        return new()
        {
            Success = true, PT = hasPaidTokens ? call.Player.Tokens : null, DC = call.Materials,
            UpgradeInfo = new() { ItemInstanceId = engine.Item.ItemInstanceId, UpgradeType = (int)type },
        };
    }

    /// <summary>
    /// The delegates pick one cost table and the matching counter, and have to refer to the same
    /// property of the engine. The unlock rank and the maximum level are both checked before
    /// anything is charged.
    /// </summary>
    private EngineUpgradeFinishedResponse UpgradeLevel(string id, UpgradeType type,
        Func<EngineBalanceData, List<EngineBalanceData.DevItemCost>> getCosts,
        Func<EngineCardState, int> level, Action<EngineCardState> raiseLevel)
    {
        if (call.CareerProgress.Series < call.Number("EngineDevUnlockRank"))
            throw new RefusedException("You haven't unlocked engine development yet.");
        var engine = call.Engine(id);
        var rows = getCosts(call.Content.Engine(engine.Item.ItemId)!);
        // A row's index is the level that the upgrade starts from, so the number of rows is the
        // highest level. With 5 rows, an engine at level 4 pays rows[4] and reaches level 5, where
        // the next request is refused.
        if (level(engine.State) >= rows.Count) throw new RefusedException("This engine can't be improved any further.");
        // This has to come before the level is raised, or the price would be taken from the next
        // row.
        var paid = call.ChargeMaterials(rows[level(engine.State)].DI);
        raiseLevel(engine.State);
        var reply = FinishUpgrade(engine, type, paid);
        reply.LevelUpgradeResponse = new()
        {
            ItemId = engine.Item.ItemId, InventoryItemID = engine.Item.ItemInstanceId,
            NewLevel = level(engine.State)
        };
        return reply;
    }

    public EngineUpgradeFinishedResponse Engines_UpgradeEngineTopSpeed(RequestStartEngineTopSpeedUpgrade request) =>
        UpgradeLevel(request.CardID, UpgradeType.Performance, engine => engine.TSCost, state => state.TopSpeedLevel,
            state => state.TopSpeedLevel++);

    public EngineUpgradeFinishedResponse
        Engines_UpgradeEngineReliability(RequestStartEngineReliabilityUpgrade request) =>
        UpgradeLevel(request.CardID, UpgradeType.Reliability, engine => engine.RelCost, state => state.ReliabilityLevel,
            state => state.ReliabilityLevel++);

    public EngineUpgradeFinishedResponse Engines_UpgradeEngineFuelEfficiency(
        RequestStartEngineFuelEfficiencyUpgrade request) =>
        UpgradeLevel(request.CardID, UpgradeType.FuelEfficiency, engine => engine.FECost,
            state => state.FuelEfficiencyLevel,
            state => state.FuelEfficiencyLevel++);

    public EngineUpgradeFinishedResponse Engines_UpgradeEngineTrait(RequestUpgradeEngineTrait request)
    {
        var engine = call.Engine(request.CardID);
        // The state stores a trait's position in the engine's list, not its ID. Reordering that
        // list in the content would move upgrades that players already own to other traits.
        var slot = call.Content.Engine(engine.Item.ItemId)!.Traits.IndexOf(request.TraitID);
        if (slot < 0) throw new RefusedException("This engine doesn't have that trait.");
        var paid = false;
        // A repeated request for a trait that is already upgraded skips both the factory check and
        // the charge, and still gets a successful reply.
        if (!engine.State.UpgradedTraitIndices.Contains(slot))
        {
            if (call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Engine_Traits) == 0)
                throw new RefusedException("The factory needs the project for engine traits first.");
            paid = call.ChargeMaterials(call.Content.GetTraitUpgradeMaterialAmounts(request.TraitID));
            engine.State.UpgradedTraitIndices.Add(slot);
        }
        var reply = FinishUpgrade(engine, UpgradeType.Trait, paid);
        reply.UpgradeInfo!.TraitSlotIndex = slot;
        reply.TraitUpgradeResponse = new() { ItemId = engine.Item.ItemId, TraitUpgraded = request.TraitID };
        return reply;
    }

    public EngineUpgradeFinishedResponse Engines_UnlockEngineMode(RequestUnlockEngineMode request)
    {
        var engine = call.Engine(request.ItemId);
        var data = call.Content.Engine(engine.Item.ItemId)!;
        // Both indices come from the request and are used as list positions below, so they are
        // checked first. The slot's test precedes the mode's because the mode's limit is read from
        // that slot.
        if (request.EngineModeSlot < 0 || request.EngineModeSlot >= data.EngineModes.Length
            || request.ModeIndexInSlot < 0
            || request.ModeIndexInSlot >= data.EngineModes[request.EngineModeSlot].Ids.Length)
            throw new RefusedException("This engine doesn't have that mode.");
        var paid = false;
        if (!IsOpen(engine.State, request.EngineModeSlot, request.ModeIndexInSlot))
        {
            if (call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Engine_Modes) == 0)
                throw new RefusedException("The factory needs the project for engine modes first.");
            // The price depends only on the slot, so each further mode in the same slot costs the
            // same.
            paid = call.ChargeMaterials(data.EMCost[request.EngineModeSlot].DI);
            // The list grows only as far as needed. Unlocking a mode in slot 2 of an empty list
            // adds empty lists for slots 0, 1 and 2, then puts the mode in the last one.
            while (engine.State.UnlockedModesBySlot.Count <= request.EngineModeSlot)
                engine.State.UnlockedModesBySlot.Add([]);
            (engine.State.UnlockedModesBySlot[request.EngineModeSlot] ??= []).Add(request.ModeIndexInSlot);
        }
        var reply = FinishUpgrade(engine, UpgradeType.EngineMode, paid);
        reply.UpgradeInfo!.EngineModeSlot = request.EngineModeSlot;
        reply.UpgradeInfo.EngineModeIndexInSlot = request.ModeIndexInSlot;
        return reply;
    }

    /// <summary>
    /// Mode 0 of a slot is open without being unlocked or stored. A slot beyond the end of the
    /// list, or one holding null, has no other open modes.
    /// </summary>
    private static bool IsOpen(EngineCardState engine, int slot, int mode) =>
        mode == 0 || engine.UnlockedModesBySlot.ElementAtOrDefault(slot)?.Contains(mode) == true;

    public EngineModeUpgradeResponse Engines_ChooseEngineMode(RequestChooseEngineMode request)
    {
        SetEngineModes(request.ItemId, request.CarId, [(request.EngineModeSlot, request.ModeIndexInSlot)]);
        return new()
        {
            ItemId = request.ItemId, SlotIndex = request.EngineModeSlot, ModeIndex = request.ModeIndexInSlot,
            CarId = request.CarId
        };
    }

    public AllEngineModeSelectedResponse Engines_ChooseAllEngineModes(RequestChooseAllEngineModes request) =>
        new()
        {
            ItemId = request.ItemId,
            ModeArray = [.. SetEngineModes(request.ItemId, request.CarId, request.AllSelectedModes.Index())],
            CarId = request.CarId
        };

    /// <summary>
    /// The first list is for car 0 and the second for car 1. A mode's position in its list is its
    /// slot.
    /// </summary>
    public AllEnginesModesSelectedResponse Engines_ChooseAllEnginesModes(RequestChooseAllEnginesModes request) => new()
    {
        ItemId = request.ItemId, Modes1 = SetEngineModes(request.ItemId, 0, request.Modes1.Index()),
        Modes2 = SetEngineModes(request.ItemId, 1, request.Modes2.Index()),
    };

    /// <summary>Sets the engine modes for one car. Slots for which null is given keep their mode.</summary>
    private List<int> SetEngineModes(string id, int car, IEnumerable<(int Slot, int? Mode)> modes)
    {
        var engine = call.Engine(id);
        var slots = call.Content.Engine(engine.Item.ItemId)!.EngineModes.Length;
        if (car is not (0 or 1)) throw new RefusedException("Choose car 1 or car 2.");
        // Slots without a choice yet get mode 0, which is open for every engine, so the result has
        // an entry for each slot.
        var chosenModes = engine.State.GetChosenModes(car);
        while (chosenModes.Count < slots) chosenModes.Add(0);
        foreach (var (slot, mode) in modes)
        {
            // The slot is checked even if its mode is null, so a list longer than the engine's
            // slots is refused.
            if (slot < 0 || slot >= slots) throw new RefusedException("This engine doesn't have that mode.");
            if (mode is not { } chosenMode) continue;
            if (!IsOpen(engine.State, slot, chosenMode))
                throw new RefusedException("You haven't unlocked this engine mode yet.");
            chosenModes[slot] = chosenMode;
        }
        CarAssignments.CopyCardUpgradesToTeam(call);
        return chosenModes;
    }

    /// <summary>
    /// Merges a player's copies of an engine into one, with the highest level and all upgrades that any of them had.
    /// </summary>
    public List<ItemInstance> Engines_MergeDuplicates(RemoveDuplicatesRequest request)
    {
        var merged = new List<ItemInstance>();
        // The request names item IDs, not single copies. Without Distinct, a repeated ID would
        // merge the engine again and list it twice in the result.
        foreach (var id in request.duplicates.Distinct())
        {
            var copies = call.Player.Items.Where(item => item.ItemId == id
                && ItemTypeAndRarityCodes.GetInventoryItemType(item.ItemClass) == InventoryItemType.Engine).ToArray();
            if (copies.Length == 0) continue;
            var states = copies.Select(copy => EngineCardState.Read(copy.CustomData)).ToArray();
            // The first copy's state is the base, so whatever isn't combined below is kept from
            // that copy.
            var best = states[0];
            // Each level is taken separately: copies with top speed 3 and reliability 1, and top
            // speed 1 and reliability 4, become one engine with 3 and 4.
            best.TopSpeedLevel = states.Max(s => s.TopSpeedLevel);
            best.ReliabilityLevel = states.Max(s => s.ReliabilityLevel);
            best.FuelEfficiencyLevel = states.Max(s => s.FuelEfficiencyLevel);
            best.UpgradedTraitIndices = [.. states.SelectMany(s => s.UpgradedTraitIndices).Distinct().Order()];
            // Modes are united slot by slot up to the longest list, and copies with shorter lists
            // or null slots add nothing. For example, [1] and [1, 2] in a slot become [1, 2].
            best.UnlockedModesBySlot =
            [
                .. Enumerable.Range(0, states.Max(s => s.UnlockedModesBySlot.Count)).Select(slot =>
                    states.SelectMany(s => s.UnlockedModesBySlot.ElementAtOrDefault(slot) ?? []).Distinct().Order()
                        .ToList())
            ];
            foreach (var copy in copies) call.Player.Revoke(copy);
            merged.Add(call.Player.Grant(id, copies[0].ItemClass, call.Now, best.ToItemCustomData()));
        }
        return merged;
    }
}
