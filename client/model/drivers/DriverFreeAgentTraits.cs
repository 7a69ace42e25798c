using BonusType = StatsTraitBonus.BonusType;

/// <summary>
/// The bonuses that a driver gets from his own traits without a team. Only traits
/// without conditions count, because conditions depend on the team or the car.
/// </summary>
public sealed class DriverFreeAgentTraits
{
    private DriverInventoryItem mDriver = null!;
    private readonly List<int> mTempTraitIds = [];

    public List<StatsTrait> statsTraits { get; private set; } = [];

    public void Setup(DriverInventoryItem inDriver)
    {
        mDriver = inDriver;
        UpdateTraits();
    }

    public void UpdateTraits()
    {
        statsTraits = [];
        mTempTraitIds.Clear();
        mDriver.GetAllTraitIDs(mTempTraitIds);
        StatsTrait.Collect(mTempTraitIds, statsTraits);
    }

    public int GetStatsTraitModifier(DriverStat inBonus) =>
        GetTraitsModifierInt(StatsTraitBonus.GetBonusTypeForDriverStat(inBonus));

    public int GetTraitsModifierInt(BonusType inStat) => inStat == BonusType.NONE
        ? 0
        : statsTraits.Sum(trait => (int)trait.GetBonusFreeAgent(inStat));

    public float GetTraitsModifierFloat(BonusType inStat) =>
        inStat == BonusType.NONE ? 0 : statsTraits.Sum(trait => trait.GetBonusFreeAgent(inStat));

    public void GetTraitsModifierList(DriverStat inStat, List<TraitModifiers> modifiers,
        bool inRemoveAllStatImpacts = false)
    {
        modifiers.Clear();
        if (StatsTraitBonus.GetBonusTypeForDriverStat(inStat) is var bonus && bonus == BonusType.NONE) return;
        foreach (var trait in statsTraits)
            if (!trait.HasConditions())
                TraitModifiers.Add(modifiers, trait,
                    (int)trait.GetBonusValue(bonus) - (inRemoveAllStatImpacts ? trait.allDriverStatsBonusUI : 0));
    }

    /// <summary>
    /// Lists the traits that raise all six skills alike, which are shown once instead of at each skill.
    /// </summary>
    public void GetUIAllStatsModifiers(List<TraitModifiers> modifiers)
    {
        modifiers.Clear();
        foreach (var trait in statsTraits)
            if (!trait.HasConditions())
                TraitModifiers.Add(modifiers, trait, trait.allDriverStatsBonusUI);
    }
}
