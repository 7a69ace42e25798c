/// <summary>The effects of a car's race traits with a chosen tyre, as far as they are known before the race.</summary>
public sealed class CarRaceTraits : SessionRaceTraitsShared
{
    private Compound mCompound = Compound.Count;
    private Car mCar = null!;
    private readonly List<int> traitsForCar = [];

    public void Start(Car car, Car teamMate) => mCar = car;

    public void SetTyreCompound(Compound compound)
    {
        mCompound = compound;
        UpdateTraits();
    }

    public void UpdateTraits()
    {
        mTraitCache.Clear();
        mCar.traits.CalculateTraitIds(traitsForCar);
        foreach (var id in traitsForCar)
            if (Game.instance.traitManager.GetSimRaceTrait(id) is { } trait)
                mTraitCache.Add(trait);
        PostStart();
    }

    protected override bool CalculateIsBonusEnabled(TraitBonus inBonus)
    {
        foreach (var trait in mTraitCache)
            if (((RaceTraitSim)trait).WillBonusToggle(mCar.carIndex, mCompound, inBonus, out var active) && active)
                return true;
        return false;
    }

    protected override float CalculateBonusModifier(TraitBonus inBonus)
    {
        var sum = 0f;
        foreach (var trait in mTraitCache)
            if (((RaceTraitSim)trait).GetPotentialModifierBonus(mCar.carIndex, mCompound, inBonus, out var value))
                sum += value;
        return sum;
    }

    public int GetStatBonus(DriverStat stat) => GetBonusForDriverStat(stat) is var bonus && bonus == TraitBonus.Count
        ? 0
        : (int)GetBonusModifier(bonus);

    /// <summary>
    /// The type of bonus with which race traits improve a stat. <c>Count</c>
    /// for qualifying, because race traits only have an effect in the race.
    /// </summary>
    public static TraitBonus GetBonusForDriverStat(DriverStat stat) => stat switch
    {
        DriverStat.Overall => TraitBonus.OR,
        DriverStat.Overtaking => TraitBonus.OV,
        DriverStat.Defending => TraitBonus.DF,
        DriverStat.Race => TraitBonus.SP,
        DriverStat.Smoothness => TraitBonus.SM,
        DriverStat.Starts => TraitBonus.RS,
        _ => TraitBonus.Count,
    };

    public static TraitBonus GetBonusForDriverStat(Career.DriverBalanceData.DriverStats stat) =>
        GetBonusForDriverStat(stat.ToSimStat());

    public void GetTraitsModifierList(DriverStat stat, List<TraitModifiers> list) =>
        GetNonConditionTraitsForBonus(GetBonusForDriverStat(stat), list);

    public void GetTraitsModifierList(TraitBonus bonus, List<TraitModifiers> list) =>
        GetNonConditionTraitsForBonus(bonus, list);

    /// <summary>
    /// Adds the traits that have this bonus and no conditions, so that they are active throughout the race.
    /// </summary>
    public void GetNonConditionTraitsForBonus(TraitBonus bonus, List<TraitModifiers> list)
    {
        if (bonus == TraitBonus.Count) return;
        if (mTraitCache.Count == 0) UpdateTraits();
        foreach (var cachedTrait in mTraitCache)
        {
            var trait = (RaceTraitSim)cachedTrait;
            if (!trait.HasConditions() && trait.modifierBonuses?.Find(bonusAndValue => bonusAndValue.first == bonus) is
                { } matchingBonus)
                list.Add(new(trait.GetUITrait(), (int)matchingBonus.second));
        }
    }

    /// <summary>The sum of this bonus over all traits without conditions.</summary>
    public int GetUnconditionalBonus(TraitBonus bonus)
    {
        var sum = 0;
        if (bonus == TraitBonus.Count) return sum;
        foreach (var cachedTrait in mTraitCache)
        {
            var trait = (RaceTraitSim)cachedTrait;
            if (!trait.HasConditions() && trait.modifierBonuses?.Find(bonusAndValue => bonusAndValue.first == bonus) is
                { } matchingBonus)
                sum += (int)matchingBonus.second;
        }
        return sum;
    }
}
