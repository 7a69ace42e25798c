/*
 * Creates a new engine for a top-series player in each tournament cycle and handles its research,
 * slots, name and colours. The server functions reach the engine through Current, which refuses
 * players outside the end game and replaces Data when the cycle has changed, so a plain read can
 * also start a new engine. CustomEngine_ResearchUpgrade pays and sets Building, CustomEngine_Rush
 * can shorten the wait, and CustomEngine_TryFinishBuild adds the bonuses. Name and colours sit on
 * the engine itself and outlive a cycle; research, modes and traits sit in Data and belong to one.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the engine that a player in the end game develops anew in each tournament cycle.</summary>
public sealed class CustomEngineFunctions(ServerCall call) : ICustomEngineFunctions
{
    /// <summary>
    /// Goes through Current again, so the reply shows the changes made to the stored engine.
    /// Balances stay null unless paid is true.
    /// </summary>
    private CustomEngineResponse Reply(bool paid = false) => new()
    {
        Engine = Current(call), MN = paid ? call.Player.Money : null, PT = paid ? call.Player.Tokens : null,
        IR = paid ? call.Player[CurrencyType.InstantResearchTokens] : null, DC = paid ? call.Materials : null,
    };

    /// <summary>
    /// Finds the tree for the current tournament roster and indexes the bonuses by ID. The IDs must
    /// be unique, because ToDictionary throws on a duplicate. Callers use the tree without a null
    /// check, so the authored data needs one for the current roster.
    /// </summary>
    private static (CustomEngineTechTree Tree, Dictionary<int, CustomEngineBonus> Nodes) Tree(ServerCall call)
    {
        var tree = CustomEngineRules.TreeOf(call.Server.TitleData.Authored<CustomEngineTechTree[]>("CustomEngineTechTree"),
            call.Server.TitleData.Authored<TournamentRosterData[]>("TournamentRoster"), TournamentClock.At(call.Now).RosterID)!;
        return (tree, call.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses")
            .ToDictionary(node => node.ID));
    }

    /// <summary>How many minutes an upgrade of this engine takes. The engine may be from an earlier cycle, which had other upgrades.</summary>
    public static double MinutesOf(ServerCall call, CustomEngineData engine, CustomEngineUpgradeBuilding step)
    {
        // Searches by the engine's own EngineID and not by the current roster, so that an engine
        // from an earlier cycle is measured by its own tree.
        var tree = Array.Find(call.Server.TitleData.Authored<CustomEngineTechTree[]>("CustomEngineTechTree"), tree => tree.ID == engine.EngineID);
        // An unknown tree or a column or index outside it gives null here, which matches no bonus
        // and so ends as 0 minutes.
        var id = tree?.Cols.ElementAtOrDefault(step.Col)?.ElementAtOrDefault(step.Idx)?.ID;
        return Array.Find(call.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses"), node => node.ID == id)?.Time ?? 0;
    }

    /// <summary>The player's engine of the current cycle. A new cycle starts with a new engine that keeps the name and colours.</summary>
    public static CustomEngine Current(ServerCall call)
    {
        // Since Reply also calls Current, this refusal covers the calls that merely read the
        // engine.
        if (!call.Series.EndGame) throw new RefusedException("Only the top series builds engines of its own.");
        // The first engine starts with TournamentID -1, which skips the PeriodStore step below, as
        // there is no earlier cycle to hand over. Its colours 0 to 3 are owned from the start.
        var engine = call.Player.Get("CustomEngine",
            () => new CustomEngine
            {
                Name = "Own Make", Colour2 = 1, Colours = [0, 1, 2, 3],
                Data = new() { TournamentID = -1 }
            });
        var cycle = TournamentClock.At(call.Now).ID;
        if (engine.Data.TournamentID == cycle) return engine;
        // PeriodStore gets the old cycle's data together with the new cycle's ID. If it returns
        // data, that becomes the current Data, and no new engine is built.
        if (engine.Data.TournamentID >= 0 && PeriodStore.Change(call.Player, "CustomEngine", engine.Data.TournamentID, engine.Data, cycle) is { } before)
        {
            engine.Data = before;
            return engine;
        }

        var tree = Tree(call).Tree;
        // Mark rises when Data is built from the tree, not when PeriodStore supplied it.
        engine.Mark++;
        // Modes is a new list, because CustomEngine_TryFinishBuild adds to it and would otherwise
        // change the authored tree. The two nulls in TraitsActive are two empty slots; their count
        // is the limit that CustomEngine_SetTrait checks.
        engine.Data = new()
        {
            TournamentID = cycle, EngineID = tree.ID, Perf = tree.Perf, Rel = tree.Rel, FE = tree.FE,
            MaxModes = tree.MaxModes, Modes = [.. tree.Modes],
            TraitsActive = [null, null],
        };
        return engine;
    }

    /// <summary>
    /// Reply calls Current, which builds the new engine if the cycle has changed. Within the same
    /// cycle nothing is reset.
    /// </summary>
    public CustomEngineResponse CustomEngine_Reset() => Reply();

    /// <summary>
    /// The request's contents are ignored, and the work is done by Current as in
    /// CustomEngine_Reset.
    /// </summary>
    public CustomEngineResponse CustomEngine_ResetWithData(CustomEngineResetRequest request) => Reply();

    public CustomEngineResponse CustomEngine_ResearchUpgrade(CustomEngineUpgradeRequest request)
    {
        var engine = Current(call).Data;
        var (tree, nodes) = Tree(call);
        // Asking again for the running upgrade succeeds without a second payment; asking for
        // another one is refused.
        if (engine.Building is { } building)
            return building.Col == request.column && building.Idx == request.index
                ? Reply(paid: true) : throw new RefusedException("One upgrade at a time.");
        // The number of open columns comes from the tournament clock. The range check must come
        // before tree.Cols is read with the requested indices.
        var open = CustomEngineRules.OpenColumns(tree, TournamentClock.At(call.Now).GlobalIndex);
        if (request.column < 0 || request.column >= open || request.index < 0
            || request.index >= tree.Cols[request.column].Length) throw new RefusedException("This upgrade isn't available yet.");
        // This stands before the checks for the engineer, time and staff, so a repeated request
        // for a finished upgrade gets a plain reply and costs nothing.
        if (CustomEngineRules.IsDone(engine, request.column, request.index)) return Reply();
        if (!CustomEngineRules.IsReached(engine, request.column))
            throw new RefusedException("Finish an upgrade from the previous column first.");
        if (call.Headquarters.Engineer is not { contractRaces: > 0 })
            throw new RefusedException("Nothing can be built without a race engineer.");

        var node = nodes[tree.Cols[request.column][request.index].ID];
        // Instant research tokens are passed in too, so the answer depends on them as well as on
        // the node and the time.
        if (!CustomEngineRules.CanBeHad(node, call.Now, call.Player[CurrencyType.InstantResearchTokens]))
            throw new RefusedException("This upgrade wouldn't be finished before the engine's week ends.");
        var staff = call.Bonuses.GetCustomEngineStaffCost(node.Staff);
        if (staff > FactoryFunctions.FreeStaff(call)) throw new RefusedException("You don't have enough free staff.");
        // Payment waits until the checks above have passed. Prices that the node leaves out count
        // as 0.
        call.Player.Pay(CurrencyType.Money, node.MN ?? 0);
        call.Player.Pay(CurrencyType.Tokens, node.PT ?? 0);
        call.PayMaterials(node.DevItems);
        // The staff figure stored here already includes the headquarters bonuses. EndTime is what
        // CustomEngine_Rush and CustomEngine_TryFinishBuild look at.
        engine.Building = new() { Col = request.column, Idx = request.index, Staff = staff, EndTime = call.InMinutes(node.Time) };
        return Reply(paid: true);
    }

    public CustomEngineResponse CustomEngine_Rush()
    {
        // Once the end time has been reached, no token is taken. As the first rush sets the end to
        // the current time, a repeated one is free.
        if (Current(call).Data.Building is { } building && building.EndTime > call.NowMs)
        {
            call.Player.Pay(CurrencyType.InstantResearchTokens, 1);
            building.EndTime = call.NowMs;
        }
        return Reply(paid: true);
    }

    public CustomEngineResponse CustomEngine_TryFinishBuild()
    {
        var engine = Current(call).Data;
        // Returns the unchanged engine if nothing is running or the upgrade isn't due yet.
        if (engine.Building is not { } building || !call.IsDue(building.EndTime)) return Reply();
        var (tree, nodes) = Tree(call);
        var node = nodes[tree.Cols[building.Col][building.Idx].ID];
        // Bonuses add up over the upgrades. With Perf 40 and a node that gives 3, the engine has
        // 43; a missing bonus adds 0.
        engine.Perf += node.Perf ?? 0;
        engine.Rel += node.Rel ?? 0;
        engine.FE += node.FE ?? 0;
        if (node.Mode is { } mode && !engine.Modes.Contains(mode)) engine.Modes.Add(mode);
        if (node.Trait is { } trait && !engine.Traits.Contains(trait)) engine.Traits.Add(trait);
        engine.LastUpgrade = new() { Col = building.Col, Idx = building.Idx };
        // Completed records the position in the tree, not the upgrade's ID, so its entries make
        // sense just with this cycle's tree.
        engine.Completed.Add(engine.LastUpgrade);
        // With Building empty, a further call returns early and can't add the same bonuses again.
        engine.Building = null;
        return Reply();
    }

    public CustomEngineResponse CustomEngine_SetTrait(CustomEngineTraitRequest request)
    {
        var engine = Current(call).Data;
        if (request.index < 0 || request.index >= engine.TraitsActive.Count)
            throw new RefusedException("This engine has no such trait slot.");
        // Null clears the slot without further checks. The requested slot is left out of the
        // duplicate search, so setting the same trait there again is allowed.
        if (request.traitID is { } trait && (!engine.Traits.Contains(trait)
            || engine.TraitsActive.Where((_, slot) => slot != request.index).Contains(trait)))
            throw new RefusedException("This trait can't be used in that slot.");
        engine.TraitsActive[request.index] = request.traitID;
        return Reply();
    }

    public CustomEngineResponse CustomEngine_SetMode(CustomEngineModeRequest request)
    {
        var engine = Current(call).Data;
        if (request.CarId is not (0 or 1) || request.index < 0 || request.index >= engine.MaxModes
            || !engine.Modes.Contains(request.mode) || !CustomEngineRules.FitsSlot(request.mode, request.index))
            throw new RefusedException("This engine mode can't be used in that slot.");
        var chosen = CustomEngineRules.ModesOf(engine, request.CarId);
        // If the chosen mode is already in another slot, the two slots swap their modes.
        if (chosen.IndexOf(request.mode) is >= 0 and var other)
        {
            // In a swap both modes must fit their new slots. The requested one was checked above,
            // the displaced one is checked here, before the list changes.
            if (!CustomEngineRules.FitsSlot(chosen[request.index], other)) throw new RefusedException("The first slot is for an engine mode that saves fuel.");
            chosen[other] = chosen[request.index];
        }
        chosen[request.index] = request.mode;
        // Each car has its own list, so a change for car 0 goes into Modes1 and leaves Modes2
        // alone.
        if (request.CarId == 0) engine.Modes1 = chosen;
        else engine.Modes2 = chosen;
        return Reply();
    }

    public CustomEngineResponse CustomEngine_SetName(CustomEngineNameRequest request)
    {
        // The name is stored on the engine and not in Data, so the next cycle's engine keeps it.
        Current(call).Name = Names.Check(request.Name);
        return Reply();
    }

    public CustomEngineResponse CustomEngine_SetColour(CustomEngineColourRequest request)
    {
        var engine = Current(call);
        // Both colours must be owned before either is changed.
        if (!engine.Colours.Contains(request.Colour1) || !engine.Colours.Contains(request.Colour2))
            throw new RefusedException("That colour isn't yours yet.");
        (engine.Colour1, engine.Colour2) = (request.Colour1, request.Colour2);
        return Reply();
    }

    public PlayfabPurchaseCustomEngineColourResult CustomEngine_PurchaseColour(CustomEnginePurchaseColourRequest request)
    {
        var offer = TournamentFunctions.Offer(call, entry => entry.type == "Colour" && entry.id == request.CosmeticID);
        var engine = Current(call);
        // Colours are kept from cycle to cycle, and an owned one isn't charged again when the
        // request is repeated.
        if (!engine.Colours.Contains(offer.cosmeticID))
        {
            call.Player.Pay(CurrencyType.TournamentTokens, offer.cosmeticCost);
            engine.Colours.Add(offer.cosmeticID);
            engine.Colours.Sort();
        }
        return new() { TT = call.Player[CurrencyType.TournamentTokens], ID = offer.id, CID = offer.cosmeticID };
    }

    public CustomEngineResponse CustomEngine_MarkAsSeen()
    {
        // Seen is part of Data, so it starts afresh when Current builds the next cycle's engine.
        Current(call).Data.Seen = true;
        return Reply();
    }
}
