/*
 * Decides whether a trait's bonuses apply to a particular car at this moment. A caller asks for
 * one bonus through IsBonusToggled or GetModifierBonus, which look it up in the lists parsed by
 * the base class and then test the conditions of the trait. Conditions with a true or false value
 * are answered by GetState from the car, its timer and the session, and the two numeric ones are
 * compared directly. Nothing is cached, so each call reflects the current state of the race.
 */
using System.Runtime.InteropServices;

namespace VLTShared;

/// <summary>A race trait that can check its conditions on a simulated car.</summary>
public class RaceTrait(RaceTraitSharedJSON inJson) : RaceTraitShared(inJson)
{
    /// <summary>
    /// When this is false, IsAllConditionsMet returns true for any car, so the bonuses apply
    /// permanently.
    /// </summary>
    public bool hasConditions => mBinaryConditions is { Count: > 0 } || mComparisonConditions is { Count: > 0 };

    /// <summary>
    /// The conditions are joined by a logical and, and the first one that fails ends the check. A
    /// missing or empty list counts as met.
    /// </summary>
    public bool IsAllConditionsMet(RacingVehicle inVehicle)
    {
        if (mBinaryConditions != null)
            foreach (ref readonly var condition in CollectionsMarshal.AsSpan(mBinaryConditions))
                if (!EvaluateCondition(inVehicle, condition.first, condition.second))
                    return false;
        if (mComparisonConditions != null)
            foreach (ref readonly var condition in CollectionsMarshal.AsSpan(mComparisonConditions))
                if (!EvaluateCondition(inVehicle, condition.first, condition.second))
                    return false;
        return true;
    }

    /// <summary>
    /// The return value says whether the trait has a say on this bonus now, and outIsActive says
    /// what it decides. A bonus stored as false with its conditions met returns true with
    /// outIsActive false, so callers need both.
    /// </summary>
    public bool IsBonusToggled(RacingVehicle inVehicle, TraitBonus inBonus, out bool outIsActive)
    {
        outIsActive = false;
        if (mToggleBonuses == null) return false;
        foreach (var bonusAndValue in mToggleBonuses)
        {
            if (bonusAndValue.first != inBonus) continue;
            // The conditions belong to the whole trait, so they are tested only once the bonus has
            // been found, which spares the work for traits without it.
            if (!IsAllConditionsMet(inVehicle)) return false;
            outIsActive = bonusAndValue.second;
            return true;
        }
        return false;
    }

    /// <summary>
    /// Returns false with outValue 0 if the bonus is missing or a condition fails. A stored value
    /// may itself be 0, so the return value is what tells the cases apart.
    /// </summary>
    public bool GetModifierBonus(RacingVehicle inVehicle, TraitBonus inBonus, out float outValue)
    {
        outValue = 0;
        if (mModifierBonuses == null) return false;
        foreach (var bonusAndValue in mModifierBonuses)
        {
            if (bonusAndValue.first != inBonus) continue;
            if (!IsAllConditionsMet(inVehicle)) return false;
            outValue = bonusAndValue.second;
            return true;
        }
        return false;
    }

    /// <summary>
    /// The required value can be false, which reverses the test: WET_TRACK with false is met on a
    /// track without water. An unknown condition is not met, whichever value is required.
    /// </summary>
    public static bool EvaluateCondition(RacingVehicle inVehicle, TraitCondition inCondition, bool requiredValue) =>
        GetState(inVehicle, inCondition) is { } state ? state == requiredValue : ReportUnknownCondition(inCondition);

    /// <summary>
    /// Laps count from 0, so FIRST_N_LAPS with 3 is met on laps 0, 1 and 2. REL_LESS_THAN takes a
    /// percentage: a normalized condition of 0.45 becomes 45 and meets a required value of 50.
    /// </summary>
    public static bool EvaluateCondition(RacingVehicle inVehicle, TraitCondition inCondition, float requiredValue) =>
        inCondition switch
        {
            TraitCondition.FIRST_N_LAPS => inVehicle.timer.lap < requiredValue,
            TraitCondition.REL_LESS_THAN => inVehicle.performance.carCondition.carConditionNormalized * 100
                < requiredValue,
            _ => ReportUnknownCondition(inCondition),
        };

    private static bool ReportUnknownCondition(TraitCondition inCondition)
    {
        Debug.LogError($"Could not evaluate trait condition: {inCondition}");
        // Counting the condition as not met withholds the bonuses of the trait, and the race goes
        // on.
        return false;
    }

    /// <summary>Whether a car meets a condition; null for a condition that is compared with a number.</summary>
    private static bool? GetState(RacingVehicle inVehicle, TraitCondition inCondition)
    {
        // Relies on the tyre conditions being consecutive in the enumeration, from 11 to 20. A
        // tyre condition added outside that range would skip this branch.
        if (inCondition is >= TraitCondition.HYPERSOFT and <= TraitCondition.TREADED_TYRES)
            return IsTyreCompoundConditionMet(inVehicle.setup.tyreSet.GetCompound(), inCondition);

        var session = inVehicle.race.sessionManager;
        var timer = inVehicle.timer;
        // With 10 laps, LAST_LAP holds from lap 9 because laps count from 0. In OUT_LAP, a
        // lastPitStopLap of 0 stands for no stop. BEHIND_TEAMMATE is false for a car without a
        // team-mate. Conditions not listed are tried as engine modes, and the null left for the
        // rest makes EvaluateCondition log an error.
        return inCondition switch
        {
            TraitCondition.FIRST_LAP => timer.lap == 0,
            TraitCondition.LAST_LAP => timer.lap >= session.lapCount - 1,
            TraitCondition.OUT_LAP => timer.lastPitStopLap != 0 && timer.lastPitStopLap == timer.lap,
            TraitCondition.LEADER => inVehicle.standingsPosition == 1,
            TraitCondition.BEHIND_TEAMMATE => inVehicle.race.vehicleManager.GetVehicleTeamMate(inVehicle) is
                    { } teamMate &&
                teamMate.standingsPosition < inVehicle.standingsPosition,
            TraitCondition.WET_TRACK => session.currentSessionWeather.GetNormalizedTrackWater() > 0,
            TraitCondition.STREET_TRACK => DesignData.instance.trackLayoutDesignData.TrackData.traitID == "TT1",
            TraitCondition.OVAL_TRACK => DesignData.instance.trackLayoutDesignData.TrackData.traitID == "TT2",
            TraitCondition.FIRST_PIT => timer.stops == 0,
            TraitCondition.PODIUM => inVehicle.standingsPosition < 4,
            TraitCondition.RACE_FIRST_HALF => session.GetNormalizedSessionTime() <= 0.5f,
            TraitCondition.IN_RED_ZONE => inVehicle.performance.carCondition.IsCarInRedZone(),
            TraitCondition.USING_ERS => inVehicle.ERSController.isActive && !inVehicle.ERSController.IsInDefaultMode(),
            _ => GetEngineMode(inCondition) is { } mode ? inVehicle.performance.fuel.engineMode == mode : null,
        };
    }

    /// <summary>
    /// The last case serves TREADED_TYRES, the one remaining condition that GetState passes here,
    /// and accepts either intermediate or wet tyres.
    /// </summary>
    private static bool IsTyreCompoundConditionMet(TyreSet.Compound inCompound, TraitCondition inCondition) =>
        inCondition switch
        {
            TraitCondition.HYPERSOFT => inCompound == TyreSet.Compound.HyperSoft,
            TraitCondition.ULTRASOFT => inCompound == TyreSet.Compound.UltraSoft,
            TraitCondition.SUPERSOFT => inCompound == TyreSet.Compound.SuperSoft,
            TraitCondition.SOFT => inCompound == TyreSet.Compound.Soft,
            TraitCondition.MEDIUM => inCompound == TyreSet.Compound.Medium,
            TraitCondition.HARD => inCompound == TyreSet.Compound.Hard,
            TraitCondition.SUPERHARD => inCompound == TyreSet.Compound.SuperHard,
            TraitCondition.INTERS => inCompound == TyreSet.Compound.Intermediate,
            TraitCondition.WETS => inCompound == TyreSet.Compound.Wet,
            _ => inCompound is TyreSet.Compound.Intermediate or TyreSet.Compound.Wet,
        };

    /// <summary>The engine mode that a condition requires; null if it doesn't require one.</summary>
    public static EngineMode? GetEngineMode(TraitCondition inCondition) => inCondition switch
    {
        TraitCondition.ENGINEMODE_LOW => EngineMode.Low,
        TraitCondition.ENGINEMODE_MEDIUM => EngineMode.Medium,
        TraitCondition.ENGINEMODE_DURABLE => EngineMode.Durable,
        TraitCondition.ENGINEMODE_SUPERLOW => EngineMode.SuperLow,
        TraitCondition.ENGINEMODE_SUPERDURABLE => EngineMode.SuperDurable,
        TraitCondition.ENGINEMODE_ECOMODE => EngineMode.EcoMode,
        TraitCondition.ENGINEMODE_CHARGE => EngineMode.Charge,
        TraitCondition.ENGINEMODE_SUPERCHARGE => EngineMode.SuperCharge,
        TraitCondition.ENGINEMODE_OVERTAKE => EngineMode.Overtake,
        TraitCondition.ENGINEMODE_SUPEROVERTAKE => EngineMode.SuperOvertake,
        TraitCondition.ENGINEMODE_OVERCHARGE => EngineMode.Overcharge,
        TraitCondition.ENGINEMODE_ERS_DIVERTER => EngineMode.ERSDiverter,
        TraitCondition.ENGINEMODE_ERS_DIVERTER_LOW => EngineMode.ERSDiverterLow,
        TraitCondition.ENGINEMODE_DURABLEOVERTAKE => EngineMode.DurableOvertake,
        _ => null,
    };
}
