namespace VLTShared;

/// <summary>
/// The current bonuses of one car's race traits. They are calculated at every refresh and cached until the next one.
/// </summary>
public abstract class SessionRaceTraitsShared
{
    protected readonly bool[] mBonusToggledCache = new bool[(int)RaceTraitShared.TraitBonus.Count];
    protected readonly float[] mModifierValueCache = new float[(int)RaceTraitShared.TraitBonus.Count];
    protected bool[]? mShouldUpdateBonuses;
    protected readonly List<RaceTraitShared> mTraitCache = [];

    /// <summary>
    /// The kinds of bonuses that this car's race traits can change.
    /// Only these are recalculated, because most cars have few.
    /// </summary>
    private RaceTraitShared.TraitBonus[] mBonusesToUpdate = [];

    public virtual bool GetBonusEnabled(RaceTraitShared.TraitBonus inBonus) =>
        HasTraitContainingBonus(inBonus) && mBonusToggledCache[(int)inBonus];

    public virtual bool HasTraitContainingBonus(RaceTraitShared.TraitBonus inBonus) =>
        mShouldUpdateBonuses != null && mShouldUpdateBonuses[(int)inBonus];

    public virtual float GetNetModifierIgnoreConditions(RaceTraitShared.TraitBonus inBonus)
    {
        var sum = 0f;
        foreach (var trait in mTraitCache)
        foreach (var bonusAndValue in trait.modifierBonuses ?? [])
            if (bonusAndValue.first == inBonus)
                sum += bonusAndValue.second;
        return sum;
    }

    public virtual float GetBonusModifier(RaceTraitShared.TraitBonus inBonus) =>
        HasTraitContainingBonus(inBonus) ? mModifierValueCache[(int)inBonus] : 0;

    public virtual void UpdateActiveBonuses()
    {
        foreach (var bonus in mBonusesToUpdate)
        {
            if (IsToggleTrait(bonus))
            {
                mBonusToggledCache[(int)bonus] = CalculateIsBonusEnabled(bonus);
                OnToggleBonusEvaluated(bonus);
            }
            else
            {
                mModifierValueCache[(int)bonus] = CalculateBonusModifier(bonus);
                OnModifierCalculated(bonus);
            }
        }
    }

    protected abstract bool CalculateIsBonusEnabled(RaceTraitShared.TraitBonus inBonus);

    protected abstract float CalculateBonusModifier(RaceTraitShared.TraitBonus inBonus);

    protected virtual void OnModifierCalculated(RaceTraitShared.TraitBonus inBonus) { }

    protected virtual void OnToggleBonusEvaluated(RaceTraitShared.TraitBonus inBonus) { }

    protected void PostStart()
    {
        mShouldUpdateBonuses = new bool[(int)RaceTraitShared.TraitBonus.Count];
        foreach (var trait in mTraitCache)
        foreach (var bonus in trait.FetchAllAffectedBonusTypes())
            mShouldUpdateBonuses[(int)bonus] = true;
        mBonusesToUpdate =
        [
            .. Enumerable.Range(0, mShouldUpdateBonuses.Length)
                .Where(bonus => mShouldUpdateBonuses[bonus]).Select(bonus => (RaceTraitShared.TraitBonus)bonus)
        ];
        UpdateActiveBonuses();
    }

    public static bool IsToggleTrait(RaceTraitShared.TraitBonus inBonus)
    {
        switch (inBonus)
        {
            case <= RaceTraitShared.TraitBonus.REFUELLING:
            case RaceTraitShared.TraitBonus.NO_TYRE_WEAR or RaceTraitShared.TraitBonus.NO_FUEL_USE:
            case RaceTraitShared.TraitBonus.RED_ZONE or RaceTraitShared.TraitBonus.RED_ZONE_UNDER_ERS:
            case RaceTraitShared.TraitBonus.ATTACK_MODE:
                return true;
            case <= RaceTraitShared.TraitBonus.Count:
                return false;
            default:
                Debug.LogError($"Uncategorized Trait - {inBonus}");
                return true;
        }
    }

    public static bool IsModifierTrait(RaceTraitShared.TraitBonus inBonus) => !IsToggleTrait(inBonus);
}

/// <summary>
/// The race traits of a simulated car. Their bonuses on driver skills are added to the driver's stats.
/// </summary>
public class SessionRaceTraits : SessionRaceTraitsShared
{
    private const int FirstStrategyTraitID = 300000, LastStrategyTraitID = 399999;

    private RacingVehicle mVehicle = null!;
    private RacingVehicle? mTeamMate;

    /// <summary>
    /// The race traits that only work under conditions. Each has a bit in the
    /// bit mask of active traits. Traits without conditions are always active.
    /// </summary>
    private (RaceTrait Trait, int Bit)[] mConditionalTraits = [];
    private int mUnconditionalTraitBits;

    // The bonuses that the team-mate's traits add to this driver's stats, by stat. They are
    // stored here, because the driver's stats are reset whenever his bonuses are recalculated.
    private readonly float[] mBonusesFromTeamMate = new float[DriverStats.statCount];
    private bool mHasStatModifiers;
    private int mActiveTraitBits = -1;
    private bool mHasNewBonusesFromTeamMate;

    /// <summary>
    /// Counts how often the bonuses have been recalculated, so that
    /// other code knows when its cached values are out of date.
    /// </summary>
    internal int refreshCount { get; private set; }

    private int[] traitIDs
    {
        get
        {
            var team = mVehicle.driver.GetTeam();
            return mVehicle.driver.teamDriverID != 0 ? team.car2Traits : team.car1Traits;
        }
    }

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        var manager = RaceManager.instance.traitManager;
        foreach (var id in traitIDs)
            if (manager.GetTraitByID(id) is { } trait)
                mTraitCache.Add(trait);
        var traits = mTraitCache.Cast<RaceTrait>().Select((trait, i) => (Trait: trait, Bit: 1 << (i + 8)))
            .ToLookup(trait => trait.Trait.hasConditions);
        mConditionalTraits = [.. traits[true]];
        mUnconditionalTraitBits = traits[false].Sum(trait => trait.Bit);
        PostStart();
    }

    public void SimulationUpdate()
    {
        if (mTraitCache.Count == 0 && !mHasStatModifiers && !mHasNewBonusesFromTeamMate) return;

        // Recalculates the bonuses only if the energy mode, the traits whose conditions are
        // met or the team-mate's bonuses have changed, because nothing else affects them.
        var state = (int)mVehicle.ERSController.mode | mUnconditionalTraitBits;
        foreach (var (trait, bit) in mConditionalTraits)
            if (trait.IsAllConditionsMet(mVehicle))
                state |= bit;
        if (state == mActiveTraitBits && !mHasNewBonusesFromTeamMate && mTraitCache.Count < 24) return;

        UpdateActiveBonuses();
        mActiveTraitBits = state;
        mHasNewBonusesFromTeamMate = false;
    }

    public override void UpdateActiveBonuses()
    {
        refreshCount++;
        var stats = mVehicle.driver.stats;
        if (mHasStatModifiers) stats.ResetStatModifiers();
        mHasStatModifiers = false;
        for (var stat = 0; stat < mBonusesFromTeamMate.Length; stat++)
            if (mBonusesFromTeamMate[stat] != 0)
                AddToDriverStat((DriverStats.Type)stat, mBonusesFromTeamMate[stat]);
        base.UpdateActiveBonuses();
    }

    private void AddToDriverStat(DriverStats.Type inStat, float inValue)
    {
        if (inValue == 0) return;
        mVehicle.driver.stats.AddStatTraitModifier(inStat, inValue);
        mHasStatModifiers = true;
    }

    protected override bool CalculateIsBonusEnabled(RaceTraitShared.TraitBonus inBonus)
    {
        foreach (var trait in mTraitCache)
            if (((RaceTrait)trait).IsBonusToggled(mVehicle, inBonus, out var isActive) && isActive)
                return true;
        return false;
    }

    protected override float CalculateBonusModifier(RaceTraitShared.TraitBonus inBonus)
    {
        var sum = 0f;
        foreach (var trait in mTraitCache)
            if (((RaceTrait)trait).GetModifierBonus(mVehicle, inBonus, out var value))
                sum += value;
        return sum;
    }

    protected override void OnModifierCalculated(RaceTraitShared.TraitBonus inBonus)
    {
        var value = mModifierValueCache[(int)inBonus];
        if (ToDriverStatType(inBonus, RaceTraitShared.TraitBonus.OR) is { } ownStatType)
        {
            AddToDriverStat(ownStatType, value);
        }
        else if (ToDriverStatType(inBonus, RaceTraitShared.TraitBonus.TMOR) is { } teamMateStatType)
        {
            // Looks for the team-mate again if he hasn't been found yet, because
            // a team's second car doesn't exist when its first car starts.
            mTeamMate ??= RaceManager.instance.vehicleManager.GetVehicleTeamMate(mVehicle);
            mTeamMate?.raceTraits.SetBonusFromTeamMate(teamMateStatType, value);
        }
    }

    private void SetBonusFromTeamMate(DriverStats.Type inStat, float inValue)
    {
        if (mBonusesFromTeamMate[(int)inStat] == inValue) return;
        mBonusesFromTeamMate[(int)inStat] = inValue;
        mHasNewBonusesFromTeamMate = true;
    }

    private static DriverStats.Type? ToDriverStatType(RaceTraitShared.TraitBonus inBonus,
        RaceTraitShared.TraitBonus firstDriverStatBonus) =>
        (inBonus - firstDriverStatBonus) switch
        {
            0 => DriverStats.Type.Overall,
            1 => DriverStats.Type.Overtaking,
            2 => DriverStats.Type.Race,
            3 => DriverStats.Type.Defending,
            4 => DriverStats.Type.Smoothness,
            5 => DriverStats.Type.Starts,
            _ => null,
        };

    protected override void OnToggleBonusEvaluated(RaceTraitShared.TraitBonus inBonus)
    {
        var ers = mVehicle.ERSController;
        if (inBonus == RaceTraitShared.TraitBonus.PUSH_TO_PASS && ers.isInPushToPass)
            AddToDriverStat(DriverStats.Type.Overtaking, DesignData.instance.ERSDesignData.pushToPassOvertakingBonus);
        else if (inBonus == RaceTraitShared.TraitBonus.DEFENCE_MODE && ers.isInDefenceMode)
            AddToDriverStat(DriverStats.Type.Defending,
                DesignData.instance.ERSDesignData.defenceModeDriverDefendingBonus);
    }

    /// <summary>The ID of the race trait of the car's strategy card; empty if it has none.</summary>
    public string GetStrategyID()
    {
        foreach (var id in traitIDs)
            if (id is >= FirstStrategyTraitID and <= LastStrategyTraitID)
                return id.ToString();
        return "";
    }
}
