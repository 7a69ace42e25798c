/// <summary>
/// Tells whether a race trait is active for a car, either now or, before the race,
/// with a given tyre. Only for display; the simulation calculates the trait's effect.
/// </summary>
public sealed class RaceTraitSim(RaceTrait traitShownToPlayer, RaceTraitSharedJSON record) : RaceTraitShared(record)
{
    public RaceTrait GetUITrait() => traitShownToPlayer;

    /// <summary>
    /// A missing list and an empty one both mean that the trait has no such conditions.
    /// </summary>
    public bool HasConditions() => mBinaryConditions is { Count: > 0 } || mComparisonConditions is { Count: > 0 };

    // ---- Now, in the race ----

    public bool IsBonusToggled(RacingVehicle? inVehicle, TraitBonus inBonus, out bool outIsToggledOn) =>
        FindBonusValue(mToggleBonuses, inBonus, out outIsToggledOn, this, inVehicle,
            static (trait, vehicle) => trait.IsAllConditionsMet(vehicle));

    /// <summary>
    /// Returns false and 0 if the trait lacks this bonus or if one of its conditions fails at the
    /// moment.
    /// </summary>
    public bool GetModifierBonus(RacingVehicle? inVehicle, TraitBonus inBonus, out float outValue) =>
        FindBonusValue(mModifierBonuses, inBonus, out outValue, this, inVehicle,
            static (trait, vehicle) => trait.IsAllConditionsMet(vehicle));

    /// <summary>
    /// All conditions must hold together; a trait without any is active even without a vehicle.
    /// Each binary condition carries the state it wants, so WETS with false is met on any tyre but
    /// the wet one.
    /// </summary>
    public bool IsAllConditionsMet(RacingVehicle? inVehicle)
    {
        // A null state fails the condition whichever state it wants, because it means that the
        // question couldn't be answered.
        foreach (var condition in mBinaryConditions ?? [])
            if (GetState(inVehicle, condition.first) is not { } state || state != condition.second)
                return false;
        foreach (var condition in mComparisonConditions ?? [])
            if (!EvaluateCondition(inVehicle, condition.first, condition.second))
                return false;
        return true;
    }

    public static bool EvaluateCondition(RacingVehicle? inVehicle, TraitCondition inCondition, float inThreshold)
    {
        if (inVehicle == null) return false;
        var race = inVehicle.vehicleData;
        // Both comparisons are strict. Laps count from 0, so a threshold of 3 covers laps 0, 1 and
        // 2. The car's condition is scaled to percent before it is compared: 0.4 becomes 40 and is
        // below a threshold of 50, while 0.5 is not.
        return inCondition switch
        {
            TraitCondition.FIRST_N_LAPS => race.currentLap < inThreshold,
            TraitCondition.REL_LESS_THAN => race.carConditionNormalized * 100 < inThreshold,
            _ => false,
        };
    }

    /// <summary>
    /// Whether a condition holds; null for a condition with a threshold, which <see cref="EvaluateCondition"/> checks.
    /// </summary>
    private static bool? GetState(RacingVehicle? vehicle, TraitCondition condition)
    {
        var session = Game.instance.sessionManager;
        switch (condition)
        {
            case TraitCondition.STREET_TRACK:
                return session.mEventDetails?.circuit?.Trait == "TT1";
            case TraitCondition.OVAL_TRACK:
                return session.mEventDetails?.circuit?.Trait == "TT2";
            // The exact midpoint still belongs to the first half.
            case TraitCondition.RACE_FIRST_HALF:
                return session.mNormalizedSessionTime <= 0.5f;
            // These can't be answered with yes or no alone. Returning null instead of false
            // matters, since false would satisfy a condition that wants false.
            case TraitCondition.REL_LESS_THAN or TraitCondition.FIRST_N_LAPS or >= TraitCondition.Count:
                Debug.Log($"Could not evaluate trait condition: {condition}");
                return null;
        }
        // The cases above depend only on the session and are answered without a vehicle;
        // everything below reads it.
        if (vehicle == null) return false;

        var race = vehicle.vehicleData;
        var compound = (Compound)race.tyreSet.mCompound;
        // Laps start at 0 and positions at 1: in a race of 50 laps the last lap is 49, and the
        // podium is positions 1 to 3. A lastPitStopLap of 0 means no stop yet, which is why
        // OUT_LAP excludes it; otherwise lap 0 would count as an out lap. Conditions that no arm
        // names and that aren't dry tyres are compared as engine modes, so a new condition of
        // another kind needs its own arm.
        return condition switch
        {
            TraitCondition.FIRST_LAP => race.currentLap < 1,
            TraitCondition.LAST_LAP => race.currentLap >= session.mLapCount - 1,
            TraitCondition.OUT_LAP => race.lastPitStopLap > 0 && race.lastPitStopLap == race.currentLap,
            TraitCondition.LEADER => vehicle.mStandingsPosition == 1,
            TraitCondition.BEHIND_TEAMMATE => session.GetHighestRankedDriverPositionForTeam(
                vehicle.driver.GetSimTeamData()) != vehicle.mStandingsPosition,
            TraitCondition.WET_TRACK => session.mEventDetails?.weather.mTrackWater > 0,
            TraitCondition.FIRST_PIT => race.lastPitStopLap == 0,
            TraitCondition.PODIUM => vehicle.mStandingsPosition < 4,
            TraitCondition.IN_RED_ZONE => race.carConditionNormalized
                < (DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData((EngineMode)race.engineMode)
                    ?.redZone ?? 0),
            TraitCondition.USING_ERS => race.IsInActiveERSMode(),
            TraitCondition.INTERS => compound == Compound.Intermediate,
            TraitCondition.WETS => compound == Compound.Wet,
            TraitCondition.TREADED_TYRES => compound is Compound.Intermediate or Compound.Wet,
            _ => GetDryCompound(condition) is { } dryCompound
                ? compound == dryCompound
                : SimRaceTrait.GetEngineMode(condition) == (EngineMode)race.engineMode,
        };
    }

    /// <summary>
    /// Null means that the condition isn't about a dry tyre. GetState then goes on to the engine
    /// mode, and the check before the race counts the condition as not holding.
    /// </summary>
    private static Compound? GetDryCompound(TraitCondition condition) => condition switch
    {
        TraitCondition.HYPERSOFT => Compound.HyperSoft,
        TraitCondition.ULTRASOFT => Compound.UltraSoft,
        TraitCondition.SUPERSOFT => Compound.SuperSoft,
        TraitCondition.SOFT => Compound.Soft,
        TraitCondition.MEDIUM => Compound.Medium,
        TraitCondition.HARD => Compound.Hard,
        TraitCondition.SUPERHARD => Compound.SuperHard,
        _ => null,
    };

    // ---- Ahead of the race: only the tyre is known ----

    public bool WillBonusToggle(int carIndex, Compound compound, TraitBonus inBonus, out bool outWillBeActive) =>
        FindBonusValue(mToggleBonuses, inBonus, out outWillBeActive, this, compound,
            static (trait, compound) => trait.IsAllPotentialConditionsMet(0, compound));

    /// <summary>
    /// CarRaceTraits adds up these values over its traits; a trait whose conditions the tyre
    /// doesn't meet returns false and is left out of the sum.
    /// </summary>
    public bool GetPotentialModifierBonus(int carIndex, Compound compound, TraitBonus inBonus, out float outValue) =>
        FindBonusValue(mModifierBonuses, inBonus, out outValue, this, compound,
            static (trait, compound) => trait.IsAllPotentialConditionsMet(0, compound));

    /// <summary>
    /// A threshold rules the trait out at once, since laps and wear aren't known yet. Of the binary
    /// conditions, only a dry tyre can count as true: HARD with true needs the hard tyre, HARD with
    /// false accepts any other. LEADER counts as false, so it is met only if false is wanted.
    /// </summary>
    public bool IsAllPotentialConditionsMet(int carIndex, Compound compound) =>
        mComparisonConditions is not { Count: > 0 }
        && (mBinaryConditions ?? []).TrueForAll(condition =>
            (GetDryCompound(condition.first) == compound) == condition.second);

    /// <summary>
    /// Shared by the checks during and before the race, which differ only in the situation they
    /// pass. Situation and trait are handed to the callback as arguments, so the callers' lambdas
    /// can be static and capture nothing. Only the first entry of the type counts: asked for DF in
    /// OV 5, DF 3, it skips OV and returns 3.
    /// </summary>
    private static bool FindBonusValue<TValue, TWhen>(List<VLTShared.Pair<TraitBonus, TValue>>? bonuses,
        TraitBonus bonusType, out TValue value, RaceTraitSim trait, TWhen raceSituation,
        Func<RaceTraitSim, TWhen, bool> areConditionsMet) where TValue : struct
    {
        value = default;
        foreach (var bonus in bonuses ?? [])
        {
            if (bonus.first != bonusType) continue;
            // The conditions belong to the whole trait, not to one entry, so a later entry
            // couldn't succeed either. They are checked only after the type matches, which spares
            // the work for traits without this bonus.
            if (!areConditionsMet(trait, raceSituation)) return false;
            value = bonus.second;
            return true;
        }
        return false;
    }
}
