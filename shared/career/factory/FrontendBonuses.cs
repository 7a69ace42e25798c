/*
 * Turns the stored list of bonus values into quick lookups and into adjusted costs, slot counts
 * and contract lengths. Setup copies the list into a dictionary keyed by bonus number, and the
 * instance methods read it through GetBonus, where a missing bonus counts as 0 and so changes
 * nothing. Because it is a copy, Setup has to run again after the headquarters data changes.
 * Bonuses that come in several numbered variants are added up by SumBonuses before they are used.
 * Some values are percentages and others are plain amounts, so check the calculation before
 * reusing one.
 */
namespace Career;

/// <summary>
/// The bonuses that the player gets from completed headquarters projects and
/// his race engineer. Calculates the costs and other values that they change.
/// </summary>
public class FrontendBonuses
{
    /// <summary>
    /// The types of bonuses. The numbers are indices into the stored list of values, so they must not change.
    /// </summary>
    public enum Type
    {
        /// <summary>
        /// UNDEFINED lies below the first list index, so looking it up gives 0. The numbers 17, 20
        /// and 21 have no name; a value stored there is still cached, but no named type reads it.
        /// </summary>
        UNDEFINED = -1, Engineer_Hire_Level = 0, Refresh_Engineers = 1, Sponsor_Slot_5 = 2, Sponsor_Slot_6 = 3,
        Brakes_Durability = 4, Brakes_Performance = 5, Suspension_Durability = 6, Suspension_Performance = 7,
        Gearbox_Durability = 8, Gearbox_Performance = 9, Repair_Cost_Pct = 10, Marketplace_Slots = 11,
        Engine_Modes = 12, Engine_Traits = 13, Part_Staff_Cost = 14, Brakes_Cost_Pct = 15, Suspension_Cost_Pct = 16,
        Driver_XP_Part_Built = 18, All_Parts_Durability = 19, Engineer_Repair_Cost_Pct = 22,
        Auto_Repair_On_Driver_Level = 23, Staff_Cost_Pct = 24, Projects_Staff_Pct = 25, Gearbox_Cost_Pct = 26,
        Faster_Pitstop = 27, Fuel_Efficiency = 28, Engineer_Slot = 29, Driver_XP_Per_Race = 30,
        Driver_Trait_Chance = 31, Negotiate_Car_Quality = 32, Sponsor_Income = 33, Motivated_Trait = 34,
        Worn_Damage = 35, Driver_Upgrade_Cost = 36, Auto_Contract_Cost = 37, Extra_Patience = 38, Engineer_Length = 39,
        Marketing_Tour = 40, Intense_Training = 41, Engineer_Feedback = 42, Sponsor_Income_Paddock = 43,
        Sponsor_Income_2 = 44, Sponsor_Income_3 = 45, Repair_Cost_Pct_2 = 46, Fuel_Efficiency_2 = 47,
        Engineer_Slot_2 = 48, Engineer_Slot_3 = 49, Driver_XP_Per_Race_2 = 50, Driver_Trait_Chance_2 = 51,
        Driver_Upgrade_Cost_2 = 52, Sponsor_Income_Paddock_2 = 53, Driver_Upgrade_Cost_3 = 54,
        Driver_XP_Per_Race_3 = 55, Sponsor_Income_4 = 56, Engineer_Length_2 = 57, Engineer_No_Bonus = 58,
        Driver_Qualifying_Positive = 59, Driver_Smoothness_Positive = 60, Driver_Overtaking_Negative = 61,
        Parts_Cost_Increase = 62, Parts_Extra_Staff = 63, Driver_RaceStarts_Positive = 64, Custom_Engine_Staff = 65,
        Driver_Overtaking_Positive = 66, Driver_Race_Positive = 67
    }

    /// <summary>
    /// One more than the highest number, 67, and so it includes the unnamed numbers. It has to grow
    /// when a type is added at the end.
    /// </summary>
    public const int BonusTypeCount = 68;

    /// <summary>
    /// Holds only bonuses whose stored value isn't null; the key is the position in the stored
    /// list.
    /// </summary>
    private readonly Dictionary<int, int> mBonusCache = [];

    public FrontendBonuses() { }
    public FrontendBonuses(HeadquartersData? data) => Setup(data);

    public void Setup(HeadquartersData? inData)
    {
        // Clearing comes before the null check, so that null data leaves no bonuses from an
        // earlier call.
        mBonusCache.Clear();
        if (inData?.FrontendBonuses is not { } bonuses) return;
        // A null entry is skipped but still takes up its position, which keeps the later indices
        // in line with the enum. For example, [null, 5] stores only the value 5 under 1,
        // Refresh_Engineers.
        for (var k = 0; k < bonuses.Count; k++)
            if (bonuses[k] is { } value)
                mBonusCache[k] = value;
    }

    public int GetBonus(Type inBonus) => mBonusCache.GetValueOrDefault((int)inBonus);
    /// <summary>
    /// A stored 0 counts as having the bonus, although GetBonus returns 0 both for it and for a
    /// missing one.
    /// </summary>
    public bool HasBonus(Type inBonus) => mBonusCache.ContainsKey((int)inBonus);

    /// <summary>
    /// Changes a cost by a percentage: a discount if positive, a surcharge
    /// if negative. The result lies between 0 and twice the cost.
    /// </summary>
    public static int ModifyCostByPercentage(int cost, int percentage) => percentage == 0
        ? cost
        : (int)Math.Floor((1 - Math.Clamp(percentage, -100, 100) / 100.0) * cost + 1e-9);

    /// <summary>
    /// Here a part type is a bare number: 0 for brakes, 1 for gearbox, 2 for suspension. Another
    /// number gets no discount but still pays the general increase.
    /// </summary>
    public int GetPartCost(int partCost, int part_type)
    {
        var discountPercentage = part_type switch
        {
            0 => GetBonus(Type.Brakes_Cost_Pct),
            1 => GetBonus(Type.Gearbox_Cost_Pct),
            2 => GetBonus(Type.Suspension_Cost_Pct),
            _ => 0,
        };
        // Discount and increase are netted before they are applied once. With a discount of 10 and
        // an increase of 25, the percentage is -15, so a cost of 1000 becomes 1150.
        return ModifyCostByPercentage(partCost, discountPercentage - GetBonus(Type.Parts_Cost_Increase));
    }

    /// <summary>
    /// Both bonuses are numbers of staff, not percentages: a cost of 10 with bonuses of 3 and 2
    /// becomes 9.
    /// </summary>
    public int GetPartStaffCost(int staff_cost) =>
        staff_cost - GetBonus(Type.Part_Staff_Cost) + GetBonus(Type.Parts_Extra_Staff);

    /// <summary>
    /// The switch binds more tightly than the plus, so the general bonus is added for each part
    /// type, even one that falls through to 0. With 3 for all parts and 2 for brakes, brakes get 5.
    /// </summary>
    public int GetDurabilityBonus(PartType inPartType) => GetBonus(Type.All_Parts_Durability) + inPartType switch
    {
        PartType.Brakes => GetBonus(Type.Brakes_Durability),
        PartType.Gearbox => GetBonus(Type.Gearbox_Durability),
        PartType.Suspension => GetBonus(Type.Suspension_Durability),
        _ => 0,
    };

    public int GetPerformanceBonus(PartType inPartType) => inPartType switch
    {
        PartType.Brakes => GetBonus(Type.Brakes_Performance),
        PartType.Gearbox => GetBonus(Type.Gearbox_Performance),
        PartType.Suspension => GetBonus(Type.Suspension_Performance),
        _ => 0,
    };

    public int GetCustomEngineStaffCost(int staffCost) => Math.Max(staffCost - GetBonus(Type.Custom_Engine_Staff), 0);
    /// <summary>
    /// Despite the name of the bonus, it is subtracted as a number of staff: a cost of 10 with a
    /// bonus of 4 gives 6. A bonus larger than the cost gives 0.
    /// </summary>
    public int GetProjectStaffCost(int staffCost) => Math.Max(staffCost - GetBonus(Type.Projects_Staff_Pct), 0);
    public int ModifyHireStaffCost(int hire_cost) => ModifyCostByPercentage(hire_cost, GetBonus(Type.Staff_Cost_Pct));

    /// <summary>
    /// The percentages are added, not applied in turn: 10 and 20 take off 30 percent, not 28. A sum
    /// above 100 is capped, which makes the repair free.
    /// </summary>
    public int ModifyPartRepairCost(int repair_cost) =>
        ModifyCostByPercentage(repair_cost,
            SumBonuses(Type.Repair_Cost_Pct, Type.Repair_Cost_Pct_2, Type.Engineer_Repair_Cost_Pct));

    /// <summary>
    /// Fractions are rounded down: with bonuses of 10 and 5, a cost of 999 comes to 849.15 and is
    /// charged as 849.
    /// </summary>
    public int ModifyDriverUpgradeCost(int cost) =>
        ModifyCostByPercentage(cost,
            SumBonuses(Type.Driver_Upgrade_Cost, Type.Driver_Upgrade_Cost_2, Type.Driver_Upgrade_Cost_3));

    /// <summary>How many sponsor tiers the player can open. They open one after the other.</summary>
    public int GetSponsorSlotCount() => 4 + SumBonuses(Type.Sponsor_Slot_5, Type.Sponsor_Slot_6);

    /// <summary>
    /// Returns the bare sum; applying it to the income is left to the caller.
    /// </summary>
    public int GetSponsorMoneyBonus() =>
        SumBonuses(Type.Sponsor_Income, Type.Sponsor_Income_2, Type.Sponsor_Income_3, Type.Sponsor_Income_4);

    public int GetSponsorPaddockBonus() => SumBonuses(Type.Sponsor_Income_Paddock, Type.Sponsor_Income_Paddock_2);
    public int GetEngineerSlotsBonus() => SumBonuses(Type.Engineer_Slot, Type.Engineer_Slot_2, Type.Engineer_Slot_3);
    public int GetTraitUpgradeBonus() => SumBonuses(Type.Driver_Trait_Chance, Type.Driver_Trait_Chance_2);

    /// <summary>The length of an engineer's contract in races.</summary>
    public int GetEngineerContractRaceCount() => 8 + SumBonuses(Type.Engineer_Length, Type.Engineer_Length_2);

    public int GetDriverXPPerRaceBonus() =>
        SumBonuses(Type.Driver_XP_Per_Race, Type.Driver_XP_Per_Race_2, Type.Driver_XP_Per_Race_3);

    public int GetFuelEfficiencyBonus() => SumBonuses(Type.Fuel_Efficiency, Type.Fuel_Efficiency_2);

    /// <summary>
    /// Missing types add 0, so callers can list all variants without checking which ones the player
    /// has.
    /// </summary>
    private int SumBonuses(params ReadOnlySpan<Type> types)
    {
        var sum = 0;
        foreach (var type in types) sum += GetBonus(type);
        return sum;
    }
}
