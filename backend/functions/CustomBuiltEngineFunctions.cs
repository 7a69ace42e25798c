/*
 * Lets a player research upgrades for his tournament engine, fit its traits and modes, and name
 * and paint it. The functions take the engine from CustomBuiltEngines.GetCurrentEngine and change
 * that object in place. An upgrade passes through three calls: CustomEngine_ResearchUpgrade
 * charges for it and sets Building, CustomEngine_Rush can bring its end time forward, and
 * CustomEngine_TryFinishBuild adds its bonuses once it is due and clears Building. While Building
 * is set, no other upgrade can start.
 */
using Career;

namespace Backend;

/// <summary>
/// The server functions for the engine that a player in the end game builds himself: a new one for each tournament.
/// </summary>
public sealed class CustomBuiltEngineFunctions(ServerFunctionCall call) : ICustomBuiltEngineFunctions
{
    /// <summary>
    /// Balances are filled in when paid is true and stay null otherwise. The engine is fetched
    /// again here, so a change reaches the reply through the object that GetCurrentEngine returns,
    /// not through an argument.
    /// </summary>
    private CustomEngineResponse CreateReply(bool paid = false) => new()
    {
        Engine = CustomBuiltEngines.GetCurrentEngine(call), MN = paid ? call.Player.Money : null,
        PT = paid ? call.Player.Tokens : null,
        IR = paid ? call.Player[CurrencyType.InstantResearchTokens] : null, DC = paid ? call.Materials : null,
    };

    /// <summary>
    /// Resets nothing by itself: the reply holds whatever GetCurrentEngine gives as the current
    /// engine.
    /// </summary>
    public CustomEngineResponse CustomEngine_Reset() => CreateReply();

    /// <summary>
    /// The request's contents are not read; the reply is the same as for CustomEngine_Reset.
    /// </summary>
    public CustomEngineResponse CustomEngine_ResetWithData(CustomEngineResetRequest request) => CreateReply();

    public CustomEngineResponse CustomEngine_ResearchUpgrade(CustomEngineUpgradeRequest request)
    {
        var engine = CustomBuiltEngines.GetCurrentEngine(call).Data;
        var (tree, nodes) = CustomBuiltEngines.GetTechTree(call);
        // A repeated request for the upgrade that is already running is answered as a success with
        // the balances, but without a second payment.
        if (engine.Building is { } runningUpgrade)
            return runningUpgrade.Col == request.column && runningUpgrade.Idx == request.index
                ? CreateReply(paid: true)
                : throw new RefusedException("One upgrade at a time.");
        // Columns open with the tournament schedule. With 3 open columns, columns 0 to 2 pass. The
        // indices must be checked before tree.Cols is read with them.
        var open = CustomEngineRules.GetOpenColumnCount(tree, TournamentSchedule.At(call.Now).GlobalIndex);
        if (request.column < 0 || request.column >= open || request.index < 0
            || request.index >= tree.Cols[request.column].Length)
            throw new RefusedException("This upgrade isn't available yet.");
        // The ID is optional. If it is sent, it must match the upgrade at this position in the
        // current tree, because the same column and index can mean another upgrade in another
        // tree.
        if (request.upgrade is { } shown && shown != tree.Cols[request.column][request.index].ID)
            throw new RefusedException("This upgrade was for last week's engine.");
        // A finished upgrade is answered without payment, so it can't be bought or counted twice.
        if (CustomEngineRules.IsResearchStepComplete(engine, request.column, request.index)) return CreateReply();
        if (!CustomEngineRules.CanResearchColumn(engine, request.column))
            throw new RefusedException("Finish an upgrade from the previous column first.");
        if (call.Headquarters.Engineer is not { contractRaces: > 0 })
            throw new RefusedException("Nothing can be built without a race engineer.");

        var node = nodes[tree.Cols[request.column][request.index].ID];
        // The player's instant research tokens are part of this check, so the result depends on
        // them as well as on the time left.
        if (!CustomEngineRules.CanCompleteResearchStep(node, call.Now, call.Player[CurrencyType.InstantResearchTokens]))
            throw new RefusedException("This upgrade wouldn't be finished before the engine's week ends.");
        // The staff cost after headquarters bonuses is compared with the free staff and then
        // stored with the upgrade.
        var staff = call.HeadquartersBonuses.GetCustomEngineStaffCost(node.Staff);
        if (staff > FactoryRules.GetUnassignedStaffCount(call))
            throw new RefusedException("You don't have enough free staff.");
        // The checks above come before the first payment, so a request they refuse costs nothing.
        // A missing price counts as 0.
        call.Player.Pay(CurrencyType.Money, node.MN ?? 0);
        call.Player.Pay(CurrencyType.Tokens, node.PT ?? 0);
        call.ChargeMaterials(node.DevItems);
        engine.Building = new()
            { Col = request.column, Idx = request.index, Staff = staff, EndTime = call.MinutesFromNow(node.Time) };
        return CreateReply(paid: true);
    }

    public CustomEngineResponse CustomEngine_Rush()
    {
        // Charges a token just for an upgrade that is still running. With an end time of 9000 and
        // a current time of 5000, the first call pays 1 token and sets the end to 5000; a second
        // finds the end no longer in the future and pays nothing.
        if (CustomBuiltEngines.GetCurrentEngine(call).Data.Building is { } runningUpgrade
            && runningUpgrade.EndTime > call.NowMs)
        {
            call.Player.Pay(CurrencyType.InstantResearchTokens, 1);
            // Building stays set, because the bonuses are added by CustomEngine_TryFinishBuild.
            runningUpgrade.EndTime = call.NowMs;
        }
        return CreateReply(paid: true);
    }

    public CustomEngineResponse CustomEngine_TryFinishBuild()
    {
        var engine = CustomBuiltEngines.GetCurrentEngine(call).Data;
        // If nothing is running or the end time hasn't come, the engine is returned unchanged, so
        // the game may ask too early or too often.
        if (engine.Building is not { } runningUpgrade || !call.IsDue(runningUpgrade.EndTime)) return CreateReply();
        var (tree, nodes) = CustomBuiltEngines.GetTechTree(call);
        var node = nodes[tree.Cols[runningUpgrade.Col][runningUpgrade.Idx].ID];
        engine.Perf += node.Perf ?? 0;
        engine.Rel += node.Rel ?? 0;
        engine.FE += node.FE ?? 0;
        // Modes and traits are added once, even if several upgrades bring the same one.
        if (node.Mode is { } mode && !engine.Modes.Contains(mode)) engine.Modes.Add(mode);
        if (node.Trait is { } trait && !engine.Traits.Contains(trait)) engine.Traits.Add(trait);
        engine.LastUpgrade = new() { Col = runningUpgrade.Col, Idx = runningUpgrade.Idx };
        engine.Completed.Add(engine.LastUpgrade);
        // Clearing this makes a second call return early, so the bonuses aren't added twice. It
        // also lets the next upgrade start.
        engine.Building = null;
        return CreateReply();
    }

    public CustomEngineResponse CustomEngine_SetTrait(CustomEngineTraitRequest request)
    {
        var engine = CustomBuiltEngines.GetCurrentEngine(call).Data;
        if (request.index < 0 || request.index >= engine.TraitsActive.Count)
            throw new RefusedException("This engine has no such trait slot.");
        // A null trait skips this check and empties the slot. A trait may be set again in its own
        // slot but not in a second one: with slots [5, null], trait 5 is accepted for index 0 and
        // refused for index 1.
        if (request.traitID is { } trait && (!engine.Traits.Contains(trait)
            || engine.TraitsActive.Where((_, slot) => slot != request.index).Contains(trait)))
            throw new RefusedException("This trait can't be used in that slot.");
        engine.TraitsActive[request.index] = request.traitID;
        return CreateReply();
    }

    public CustomEngineResponse CustomEngine_SetMode(CustomEngineModeRequest request)
    {
        var engine = CustomBuiltEngines.GetCurrentEngine(call).Data;
        if (request.CarId is not (0 or 1) || request.index < 0 || request.index >= engine.MaxModes
            || !engine.Modes.Contains(request.mode)
            || !CustomEngineRules.IsEngineModeAllowedInSlot(request.mode, request.index))
            throw new RefusedException("This engine mode can't be used in that slot.");
        var chosenModes = CustomEngineRules.GetCarEngineModes(engine, request.CarId);
        // If the chosen mode is already in another slot, the two slots swap their modes.
        if (chosenModes.IndexOf(request.mode) is >= 0 and var other)
        {
            // The mode that is pushed out must fit the slot it moves to. This is checked before
            // the list changes. Example of a swap: with modes [A, B, C], choosing C for slot 0
            // gives [C, B, A].
            if (!CustomEngineRules.IsEngineModeAllowedInSlot(chosenModes[request.index], other))
                throw new RefusedException("The first slot is for an engine mode that saves fuel.");
            chosenModes[other] = chosenModes[request.index];
        }
        chosenModes[request.index] = request.mode;
        // The list is assigned back to the car's own field, so the choice is kept whether or not
        // GetCarEngineModes built a new list.
        if (request.CarId == 0)
            engine.Modes1 = chosenModes;
        else
            engine.Modes2 = chosenModes;
        return CreateReply();
    }

    public CustomEngineResponse CustomEngine_SetName(CustomEngineNameRequest request)
    {
        CustomBuiltEngines.GetCurrentEngine(call).Name = PlayerChosenNameRules.ValidateAndNormalizeName(request.Name);
        return CreateReply();
    }

    public CustomEngineResponse CustomEngine_SetColour(CustomEngineColourRequest request)
    {
        var engine = CustomBuiltEngines.GetCurrentEngine(call);
        // Both colours are checked before either is stored, so a refusal leaves the old pair in
        // place.
        if (!engine.Colours.Contains(request.Colour1) || !engine.Colours.Contains(request.Colour2))
            throw new RefusedException("That colour isn't yours yet.");
        engine.Colour1 = request.Colour1;
        engine.Colour2 = request.Colour2;
        return CreateReply();
    }

    public PlayfabPurchaseCustomEngineColourResult CustomEngine_PurchaseColour(
        CustomEnginePurchaseColourRequest request)
    {
        // The request names the offer by its id, whereas the engine's colour list holds the
        // offer's cosmeticID. The reply returns both.
        var offer = Tournaments.FindOfferInOpenShops(call,
            entry => entry.type == "Colour" && entry.id == request.CosmeticID);
        var engine = CustomBuiltEngines.GetCurrentEngine(call);
        // A colour that the engine already has is not charged again.
        if (!engine.Colours.Contains(offer.cosmeticID))
        {
            call.Player.Pay(CurrencyType.TournamentTokens, offer.cosmeticCost);
            engine.Colours.Add(offer.cosmeticID);
            // Keeps the list in ascending order: buying 5 with [0, 1, 2, 3, 7] gives [0, 1, 2, 3,
            // 5, 7].
            engine.Colours.Sort();
        }
        return new() { TT = call.Player[CurrencyType.TournamentTokens], ID = offer.id, CID = offer.cosmeticID };
    }

    public CustomEngineResponse CustomEngine_MarkAsSeen()
    {
        CustomBuiltEngines.GetCurrentEngine(call).Data.Seen = true;
        return CreateReply();
    }
}
