/*
 * Turns the trait ids on a car's cards into numbers for its driver, engine and pit stops, and into
 * lists that name the traits behind those numbers. CarTraits adds up two sources: the fixed
 * bonuses in CarStatsTraits and the race effects in CarRaceTraits. SetTeamMate must run first,
 * because it gives both of them their car; UpdateTraits then collects the traits that the queries
 * read. The stats part also reads the other car's cards, so a changed card in either car makes the
 * collected traits of both out of date. Conditions of stats traits are checked at each query, not
 * when the traits are collected.
 */
using Career;
using BonusType = StatsTraitBonus.BonusType;

/// <summary>
/// The traits of a car's three cards (driver, strategy and engine), and their effect on the car and its driver.
/// </summary>
public sealed class CarTraits(Car car)
{
    public CarStatsTraits carStatsTraits { get; } = new();

    /// <summary>The effects of the car's race traits; null until the team's other car exists.</summary>
    public CarRaceTraits? carRaceTraits { get; private set; }

    /// <summary>
    /// Stays true once SetTeamMate has run, since nothing sets carRaceTraits back to null. It
    /// doesn't tell whether UpdateTraits has collected anything yet.
    /// </summary>
    public bool isReady => carRaceTraits != null;
    public bool isPreSessionTraitsActive => carRaceTraits != null;

    /// <summary>
    /// Creates a new CarRaceTraits, so a tyre chosen earlier is forgotten and has to be set again.
    /// Nothing is collected here; call UpdateTraits afterwards.
    /// </summary>
    public void SetTeamMate(Car inTeamMate)
    {
        carStatsTraits.Setup(car, inTeamMate);
        carRaceTraits = new();
        carRaceTraits.Start(car, inTeamMate);
    }

    public void UpdateTraits()
    {
        carStatsTraits.UpdateTraits();
        carRaceTraits?.UpdateTraits();
    }

    public void SetupPreSessionTraits() => UpdateTraits();

    // ---- The car's traits ----

    /// <summary>
    /// Fills the list with the ids of all traits of driver, strategy and engine, whatever their kind.
    /// </summary>
    public void CalculateTraitIds(List<int> ids)
    {
        ids.Clear();
        car.driver?.GetAllTraitIDs(ids);
        if (car.strategy != null) ids.Add(car.strategy.traitID);
        car.engine?.CalculateActiveTraitIDs(ids);
    }

    /// <summary>
    /// The order is driver, engine, strategy, whereas CalculateTraitIds puts the strategy before
    /// the engine, so the two lists can't be matched by index. A strategy trait that GetTrait
    /// doesn't find is left out here, but its id is still in the other list.
    /// </summary>
    public void CalculateTraits(List<BaseTrait> traits)
    {
        traits.Clear();
        car.driver?.GetAllTraits(traits);
        car.engine?.CalculateActiveTraitIDs(traits);
        if (car.strategy != null && Game.instance.traitManager.GetTrait(car.strategy.traitID) is { } trait)
            traits.Add(trait);
    }

    public void GetEnabledEngineTraitIds(List<int> ids) => car.engine?.CalculateActiveTraitIDs(ids);
    public void GetEnabledEngineTraits(List<BaseTrait> traits) => car.engine?.CalculateActiveTraitIDs(traits);

    // ---- Their effects ----

    public int GetTraitModifier(DriverStat stat) =>
        carStatsTraits.GetStatsTraitModifier(stat) + (carRaceTraits?.GetStatBonus(stat) ?? 0);

    public int GetTraitModifier(CarStat stat) => carStatsTraits.GetStatsTraitModifier(stat);

    /// <summary>
    /// Subtracts the tenths first and then applies the percentage to what remains, so the order
    /// matters: 3.0 with 5 tenths and 10 percent gives (3.0 - 0.5) * 0.9 = 2.25. The tenths are
    /// read as a float because an integer division by 10 would lose them. The clamp keeps the
    /// percentage from lengthening the stop or reducing it by more than all of it.
    /// </summary>
    public float ModifyPitStatForTraits(float pitTime) =>
        (pitTime - carStatsTraits.GetTraitsModifierFloat(BonusType.PitTimeTenths) / 10)
        * (1 - Math.Clamp(carStatsTraits.GetTraitsModifierInt(BonusType.PitPercentage) / 100f, 0, 1));

    public void GetTraitsModifyingCarFrontend(CarStat stat, List<TraitModifiers> list) =>
        carStatsTraits.GetTraitsModifierList(stat, list);

    public void GetTraitsModifyingCarFrontend(DriverStat stat, List<TraitModifiers> list,
        bool inRemoveAllStatImpacts = false, bool filterOutRaceTraits = false)
    {
        // This call clears the list and the one for race traits only appends, so it has to come
        // first.
        carStatsTraits.GetTraitsModifierList(stat, list, inRemoveAllStatImpacts);
        if (!filterOutRaceTraits) carRaceTraits?.GetTraitsModifierList(stat, list);
    }

    /// <summary>
    /// Appends to the list without clearing it, unlike the overloads for a stat.
    /// </summary>
    public void GetTraitsModifyingCarFrontend(TraitBonus bonus, List<TraitModifiers> list) =>
        carRaceTraits?.GetTraitsModifierList(bonus, list);

    public void GetUIAllDriverStatModifier(List<TraitModifiers> list) => carStatsTraits.GetUIAllStatsModifiers(list);
    public float GetTraitBonusForCar(TraitBonus bonus) => carRaceTraits?.GetBonusModifier(bonus) ?? 0;
    public void SetCompoundForCar(Compound compound) => carRaceTraits!.SetTyreCompound(compound);

    public static void GetTraitBonusTypesFromStat(DriverStat stat, out BonusType own, out BonusType teamMateBonusType)
    {
        own = StatsTraitBonus.GetBonusTypeForDriverStat(stat);
        teamMateBonusType = StatsTraitBonus.GetBonusTypeImprovingTeamMateStat(stat);
    }

    public static BonusType GetTraitBonusTypesFromStat(CarStat stat) => StatsTraitBonus.GetBonusTypeForCarStat(stat);
}

/// <summary>
/// The fixed bonuses for a car and its driver, from its own traits and from those of the team's other car.
/// </summary>
public sealed class CarStatsTraits
{
    private Car mCar = null!, mTeammate = null!;
    /// <summary>
    /// Refilled for each car in turn. CollectTraits has read the ids out before the next use, so
    /// both cars can share the list.
    /// </summary>
    private readonly List<int> mTempTraitIds = [];

    public List<StatsTrait> statsTraits { get; private set; } = [];
    public List<StatsTrait> otherCarTraits { get; private set; } = [];

    public void Setup(Car car, Car teamMate)
    {
        mCar = car;
        mTeammate = teamMate;
    }

    /// <summary>
    /// Assigns new lists instead of refilling the old ones, so a list fetched earlier keeps its old
    /// content. Inactive traits are included.
    /// </summary>
    public void UpdateTraits()
    {
        // Put traits that only apply to the better or only to the worse of the two cars before all other traits.
        statsTraits = [.. CollectTraits(mCar).OrderBy(trait => trait.betterCar == null)];
        otherCarTraits = CollectTraits(mTeammate);
    }

    private List<StatsTrait> CollectTraits(Car car)
    {
        var collectedTraits = new List<StatsTrait>();
        car.traits.CalculateTraitIds(mTempTraitIds);
        StatsTrait.Collect(mTempTraitIds, collectedTraits);
        return collectedTraits;
    }

    private int SumBonusesOfThisCar(BonusType bonus) => SumBonuses(statsTraits, mCar, bonus);

    /// <summary>
    /// The car must be the one that carries the traits, because their conditions are checked
    /// against it.
    /// </summary>
    private static int SumBonuses(List<StatsTrait> traits, Car car, BonusType bonus)
    {
        // Content names that Parse doesn't know also become NONE, so without this check a stat
        // without a bonus type would collect their values.
        if (bonus == BonusType.NONE) return 0;
        var sum = 0;
        foreach (var trait in traits)
            if (trait.ContainsBonus(bonus) && trait.IsTraitActive(car.team, car.carIndex))
                sum += (int)trait.GetBonusValue(bonus);
        return sum;
    }

    /// <summary>
    /// For overtaking, an Overtaking bonus of 5 on this car and a TeamMateOvertaking bonus of 3 on
    /// the other car give 8.
    /// </summary>
    public int GetStatsTraitModifier(DriverStat stat) =>
        SumBonusesOfThisCar(StatsTraitBonus.GetBonusTypeForDriverStat(stat)) + SumBonuses(otherCarTraits, mTeammate,
            StatsTraitBonus.GetBonusTypeImprovingTeamMateStat(stat));

    public int GetStatsTraitModifier(CarStat stat) => SumBonusesOfThisCar(StatsTraitBonus.GetBonusTypeForCarStat(stat));
    public int GetTraitsModifierInt(BonusType bonus) => SumBonusesOfThisCar(bonus);
    public float GetTraitsModifierFloat(BonusType bonus) => SumBonusesOfThisCar(bonus);

    public void GetTraitsModifierList(CarStat stat, List<TraitModifiers> list)
    {
        list.Clear();
        List(statsTraits, mCar, list, trait => (int)trait.GetBonusValue(StatsTraitBonus.GetBonusTypeForCarStat(stat)));
    }

    /// <param name="inRemoveAllStatImpacts">
    /// Whether to leave out traits that raise all skills alike, because the caller shows them only once.
    /// </param>
    public void GetTraitsModifierList(DriverStat stat, List<TraitModifiers> list, bool inRemoveAllStatImpacts = false)
    {
        list.Clear();
        // A trait that gives 4 to all six skills yields 4 - 4 = 0 here, which TraitModifiers.Add
        // drops. If the skills differ, the shared bonus is 0 and the full amount stays.
        List(statsTraits, mCar, list, trait =>
            (int)trait.GetBonusValue(StatsTraitBonus.GetBonusTypeForDriverStat(stat))
            - (inRemoveAllStatImpacts ? trait.allDriverStatsBonusUI : 0));
        List(otherCarTraits, mTeammate, list, trait =>
            (int)trait.GetBonusValue(StatsTraitBonus.GetBonusTypeImprovingTeamMateStat(stat))
            - (inRemoveAllStatImpacts ? trait.allTMDriverStatsBonusUI : 0));
    }

    public void GetUIAllStatsModifiers(List<TraitModifiers> list)
    {
        list.Clear();
        List(statsTraits, mCar, list, trait => trait.allDriverStatsBonusUI);
        List(otherCarTraits, mTeammate, list, trait => trait.allTMDriverStatsBonusUI);
    }

    /// <summary>
    /// Doesn't clear the list, because callers use it twice to put both cars' traits into one list.
    /// </summary>
    private static void List(List<StatsTrait> traits, Car car, List<TraitModifiers> list, Func<StatsTrait, int> amount)
    {
        foreach (var trait in traits)
            if (trait.IsTraitActive(car.team, car.carIndex))
                TraitModifiers.Add(list, trait, amount(trait));
    }
}
