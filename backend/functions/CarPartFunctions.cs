/*
 * Runs the part departments and the parts on the player's two cars. Each part type has one
 * department with a level and one building slot. Parts_BuildPart fills the slot, Parts_RushPart
 * can shorten the wait, and TakeFinishedPart empties the slot again so that the part is either
 * fitted or recycled. The methods work on call.Parts, and CreateReply sends that state back with
 * the balances the method asks for. Checks that can refuse a request come before the step that
 * charges or removes something, so keep new checks there too.
 */
using Career;

namespace Backend;

/// <summary>The server functions for car parts: building, fitting and repairing them.</summary>
public sealed class CarPartFunctions(ServerFunctionCall call) : ICarPartFunctions
{
    /// <summary>
    /// Balances that aren't asked for stay null. Each caller therefore has to switch on those that
    /// it may have changed.
    /// </summary>
    private PlayfabPartsResult CreateReply(bool money = false, bool tokens = false,
        bool materials = false, RecycledDevItem? recycled = null) => new()
    {
        carParts = call.Parts, MN = money ? call.Player.Money : null, PT = tokens ? call.Player.Tokens : null,
        DC = materials ? call.Materials : null, recycled = recycled,
    };

    /// <summary>
    /// The number comes from the request and is later used as an array index, so it must lie
    /// between 0 and Count - 1.
    /// </summary>
    private static PartType GetPartType(int part) =>
        part is >= 0 and < (int)PartType.Count ? (PartType)part : throw new RefusedException("There is no such part.");

    /// <summary>
    /// Converts a part's number into its type. If the team hasn't
    /// unlocked the part's department yet, the call is refused.
    /// </summary>
    private PartType GetUnlockedPartType(int part) =>
        PartsRules.IsOpen(call.Content, GetPartType(part), call.CareerProgress.Series)
            ? (PartType)part
            : throw new RefusedException("This department unlocks in a later tier.");

    public PlayfabPartsResult Parts_AddBasicParts()
    {
        // Parts that already exist are never replaced here, so the call can be repeated.
        if (!call.Player.Has(PlayerDataKeys.PARTS))
            call.Player.Set(PlayerDataKeys.PARTS, PartsRules.CreateBasicParts(call.Content));
        return CreateReply();
    }

    /// <summary>
    /// Updates the player's parts after a new version of the game has improved them. Their wear stays the same.
    /// </summary>
    public PlayfabPartsResult Parts_MigrateParts()
    {
        var parts = call.Parts;
        // The stored version makes each upgrade run once. Without this check, every call would
        // recalculate the parts.
        if (parts.Version >= call.Number("PartsVersion")) return CreateReply();
        parts.Version = call.Number("PartsVersion");
        // Parts still being built are upgraded as well. Empty slots are null, and OfType skips
        // them.
        foreach (var part in parts.CarParts.GetAllParts()
            .Concat(parts.Building.OfType<BuildingPart>().Select(buildJob => buildJob.Part)))
        {
            // A fresh part of the same type and level shows today's maximum. The old share of the
            // maximum is then applied to it: a part at 30 of 40 with a new maximum of 60 gets 60 *
            // 0.75 = 45. Math.Max prevents a division by zero.
            var today = PartsRules.CreatePart(call.Content, part.partType, part.level, call.HeadquartersBonuses);
            part.performance =
                (int)Math.Round(today.maxPerformance * (part.performance / (double)Math.Max(1, part.maxPerformance)));
            // This has to come after the calculation above, which still needs the old maximum.
            part.maxPerformance = today.maxPerformance;
        }
        return CreateReply();
    }

    public PlayfabPartsResult Parts_BuildPart(RequestBuildPart request)
    {
        var type = GetUnlockedPartType(request.PartId);
        // If the department is already building a part, this request was
        // probably sent twice. Then start nothing and charge nothing.
        if (call.Parts.Building[(int)type] != null) return CreateReply(money: true);
        // The pattern fails both when there is no engineer and when his contract has no races
        // left.
        if (call.Headquarters.Engineer is not { contractRaces: > 0 })
            throw new RefusedException("Nothing can be built without a race engineer.");

        var level = call.Parts.PartBuilder[(int)type].Level;
        var row = call.Content.Parts.GetPartBalanceData(type, level)!;
        // Bonuses can lower the staff and the cost, but neither drops below 0.
        var staff = Math.Max(0, call.HeadquartersBonuses.GetPartStaffCost(row.Staff));
        if (staff > FactoryRules.GetUnassignedStaffCount(call))
            throw new RefusedException("You don't have enough free staff.");
        call.Player.Pay(CurrencyType.Money,
            Math.Max(0, call.HeadquartersBonuses.GetPartCost(row.BuildCost, (int)type)));
        // A filled slot is what marks the department as busy. The job keeps its own level, so
        // levelling up the department later doesn't change the part or its rush price.
        call.Parts.Building[(int)type] = new()
        {
            Part = PartsRules.CreatePart(call.Content, type, level, call.HeadquartersBonuses),
            Level = level,
            StaffAllocated = staff,
            EndTime = call.MinutesFromNow(row.BuildTime),
        };
        call.Parts.Building[(int)type]!.Part.isNew = true;
        return CreateReply(money: true);
    }

    public PlayfabPartsResult Parts_RushPart(RequestRushPart request)
    {
        AdvertRules.RefuseAdvertAsPayment(request.WatchAd);
        var type = GetPartType(request.PartId);
        var buildJob = call.Parts.Building[(int)type] ?? throw new RefusedException("Nothing is being built there.");
        // A part that is already finished costs nothing to rush, so a late or repeated request is
        // harmless.
        if (buildJob.EndTime > call.NowMs)
        {
            call.Player.Pay(CurrencyType.Tokens, call.Content.Parts.GetPartBalanceData(type, buildJob.Level)!.RushCost);
            buildJob.EndTime = BuildTimeReductionRules.GetShortenedEndTime(buildJob.EndTime, call.NowMs);
        }
        return CreateReply(tokens: true);
    }

    public PlayfabPartsResult Parts_LevelUpPart(RequestLevelUpPart request)
    {
        var type = GetUnlockedPartType(request.PartId);
        if (request.NumberOfLevels is < 1 or > 25) throw new RefusedException("Choose between 1 and 25 levels.");
        var department = call.Parts.PartBuilder[(int)type];
        // Adds up the cost of all requested levels for each of the nine materials, so that they
        // are paid in one charge.
        var price = new int[9];
        // The current level is already paid for, so counting starts one above it: from level 4,
        // three levels read rows 5, 6 and 7. If any of them is missing or locked, the whole
        // request is refused before anything is charged.
        for (var level = department.Level + 1; level <= department.Level + request.NumberOfLevels; level++)
        {
            var row = call.Content.Parts.GetPartBalanceData(type, level)
                ?? throw new RefusedException("This department has reached its highest level.");
            if (!call.CareerProgress.IsItemUnlocked(call.Content, row.UnlockSeries, (int)row.UnlockClass))
                throw new RefusedException("You haven't unlocked this level yet.");
            for (var material = 0; material < price.Length; material++) price[material] += row.DevItemCost[material];
        }
        // The result says whether the reply must include the token balance.
        var paid = call.ChargeMaterials(price);
        department.Level += request.NumberOfLevels;
        return CreateReply(tokens: paid, materials: true);
    }

    /// <summary>
    /// Removes a finished part from its department and returns it. Only the type of the part comes from the request.
    /// </summary>
    private Part TakeFinishedPart(Part requestedPart)
    {
        var type = GetPartType((int)requestedPart.PT);
        var buildJob = call.Parts.Building[(int)type];
        if (buildJob == null || !call.IsDue(buildJob.EndTime))
            throw new RefusedException("This part isn't finished yet.");
        // Emptying the slot frees the department and ensures that the same part can't be taken
        // twice.
        call.Parts.Building[(int)type] = null;
        call.Player.Statistics.Add("PartsBuilt", 1);
        return buildJob.Part;
    }

    public PlayfabPartsResult Parts_FitPart(RequestFitPart request)
    {
        if (request.CarIndex is not (0 or 1)) throw new RefusedException("Choose car 1 or car 2.");
        // This removes the part from its department, so the car index has to be checked first.
        var part = TakeFinishedPart(request.Part);
        var type = (int)part.partType;
        // The swap must come before the old part is read. Say car 1 has part A, car 2 has part B,
        // and the new part is for car 1: A moves to car 2, B comes to car 1, and B is the one
        // replaced and recycled.
        if (request.SwapParts) SwapPartsBetweenCars(type);

        var car = call.Parts.CarParts.GetParts(request.CarIndex);
        var replacedPart = car[type];
        car[type] = part;
        var experience = call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_XP_Part_Built);
        // The experience goes to the driver with the same index as the car.
        if (experience > 0) call.Driver(call.CurrentTeam.Drivers[request.CarIndex].ItemId).State.XP += experience;
        return CreateReply(materials: true, recycled: RecyclePart(replacedPart));
    }

    public PlayfabPartsResult Parts_RecycleNewPart(RequestFitPart request)
    {
        var part = TakeFinishedPart(request.Part);
        if (request.SwapParts) SwapPartsBetweenCars((int)part.partType);
        return CreateReply(materials: true, recycled: RecyclePart(part));
    }

    private RecycledDevItem RecyclePart(Part part)
    {
        // The yield depends on the level of the part itself, not on the current level of the
        // department.
        var row = call.Content.Parts.GetPartBalanceData(part.partType, part.level)!;
        // The material has the same number as the part type, or 3 more if the row offers that
        // material and the draw succeeds. Type 2 thus gives material 2 or 5. The row is checked
        // first, so there is no draw when the higher material has no yield.
        var material = (int)part.partType
            + (row.RecycledMax[(int)part.partType + 3] > 0 && call.Random.Chance(30) ? 3 : 0);
        var amount = call.Random.NextBetween(row.RecycledMin[material], row.RecycledMax[material]);
        call.Materials.DevItems[material] += amount;
        return new() { DevItem = material, Amount = amount };
    }

    public PlayfabPartsResult Parts_SwapParts(RequestSwapParts request)
    {
        SwapPartsBetweenCars((int)GetPartType(request.PartId));
        return CreateReply();
    }

    private void SwapPartsBetweenCars(int type)
    {
        var carParts = call.Parts.CarParts;
        (carParts.Car1[type], carParts.Car2[type]) = (carParts.Car2[type], carParts.Car1[type]);
    }

    /// <summary>
    /// Lets the engineer repair one part, once after each race. Afterwards,
    /// the game no longer shows the wear of the last race on any part.
    /// </summary>
    public PlayfabPartsResult Parts_EngineerImprovePart(RequestImprovePart request)
    {
        if (call.Player.Get(PrivateDataKeys.HasImprovedParts)) return CreateReply();
        if (request.CarIndex is not (0 or 1)) throw new RefusedException("Choose car 1 or car 2.");
        var part = call.Parts.CarParts.GetParts(request.CarIndex)[(int)GetPartType(request.PartId)];
        var engineer = call.Headquarters.Engineer ?? throw new RefusedException("You have no race engineer.");
        // The gain stops at the part's maximum, but a part already above it isn't lowered. With a
        // gain of 10 and a maximum of 45, 40 becomes 45, while 50 stays 50.
        if (request.IsPerformance)
            part.performance = Math.Max(part.performance,
                Math.Min(part.performance + engineer.performance, part.maxPerformance));
        else
            part.reliability = Math.Min(part.reliability + engineer.reliability, Part.MAX_RELIABILITY);
        // Only the damage fields are cleared, on both cars; the performance and reliability of the
        // other parts stay as they are.
        foreach (var wornPart in call.Parts.CarParts.GetAllParts())
        {
            wornPart.performanceDamage = 0;
            wornPart.reliabilityDamage = 0;
        }
        // Set last, so that a refused request doesn't use up the repair.
        call.Player.Set(PrivateDataKeys.HasImprovedParts, true);
        return CreateReply();
    }
}
