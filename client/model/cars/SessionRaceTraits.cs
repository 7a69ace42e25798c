/// <summary>The race traits of one of the player's cars that are active at this moment, and their bonuses.</summary>
public sealed class SessionRaceTraits : SessionRaceTraitsShared
{
    private RacingVehicle mVehicle = null!;
    /// <summary>
    /// Runs parallel to mTraitCache: entry i holds whether trait i met all its conditions at the
    /// last check. Until Start fills it, it is empty, so IsTraitActive returns false.
    /// </summary>
    private bool[] mIsTraitActive = [];

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        var ids = new List<int>();
        // In tutorial races, traits have no effect.
        if (!Game.instance.localSimManager.isTutorialRace)
            Game.instance.player.team.GetCar(inVehicle.driver.teamDriverID).traits.CalculateTraitIds(ids);
        // IDs without a race trait are skipped, so the cache can be shorter than the list of IDs.
        foreach (var id in ids)
            if (Game.instance.traitManager.GetSimRaceTrait(id) is { } trait)
                mTraitCache.Add(trait);
        // Sized only once the cache is filled, because both are read with the same index.
        mIsTraitActive = new bool[mTraitCache.Count];
        PostStart();
        UpdateActiveTraits();
    }

    public void SimulationUpdate()
    {
        UpdateActiveBonuses();
        UpdateActiveTraits();
    }

    public void UpdateActiveTraits()
    {
        for (var i = 0; i < mIsTraitActive.Length; i++)
            mIsTraitActive[i] = ((RaceTraitSim)mTraitCache[i]).IsAllConditionsMet(mVehicle);
    }

    /// <summary>
    /// Returns the stored result of the last UpdateActiveTraits without checking conditions again;
    /// false for a trait that isn't cached.
    /// </summary>
    public bool IsTraitActive(int traitID)
    {
        for (var i = 0; i < mIsTraitActive.Length; i++)
            if (mTraitCache[i].traitID == traitID)
                return mIsTraitActive[i];
        return false;
    }

    /// <summary>
    /// One trait that switches the bonus on is enough. Asks the traits directly, not
    /// mIsTraitActive.
    /// </summary>
    protected override bool CalculateIsBonusEnabled(TraitBonus inBonus)
    {
        foreach (var trait in mTraitCache)
            if (((RaceTraitSim)trait).IsBonusToggled(mVehicle, inBonus, out var active) && active)
                return true;
        return false;
    }

    /// <summary>
    /// Adds up the traits' values: 0.5 and 0.25 give 0.75, and no match gives 0.
    /// </summary>
    protected override float CalculateBonusModifier(TraitBonus inBonus)
    {
        var sum = 0f;
        foreach (var trait in mTraitCache)
            if (((RaceTraitSim)trait).GetModifierBonus(mVehicle, inBonus, out var value))
                sum += value;
        return sum;
    }
}
