/*
 * Turns a list of rules into flags and derived values that the race can query. PrepareForSession
 * clears the flags, logs the list and passes each rule to ActivateRule, which sets its flag and,
 * for compound and pit-lane rules, also stores a value. The fuel tank size isn't stored but worked
 * out from the flags at each call, so the rules must be activated before it is read.
 */
using System.Text;

namespace VLTShared;

/// <summary>The active rules of a race, and the values that follow from them.</summary>
public class RaceRules
{
    /// <summary>
    /// The names are parsed from RuleSets.json by RaceBalancingValues.GetRules, so renaming one
    /// breaks the rule sets that use it. Count must stay one above the highest number, because it
    /// sizes the flag array.
    /// </summary>
    public enum RuleType
    {
        Tyres_TwoCompounds = 0,
        Tyres_ThreeCompounds = 1,
        Refuelling = 2,
        FuelTankSize_Small = 3,
        FuelTankSize_Medium = 4,
        FuelTankSize_Large = 5,
        Pitting = 6,
        SafetyCar_Virtual = 7,
        SafetyCar_Real = 8,
        SafetyCar_RealAndVirtual = 9,
        Qualifying_Standard = 10,
        Qualifying_Reverse = 11,
        Qualifying_Random = 12,
        Elimination = 13,
        PitlaneSpeed_Slow = 14,
        PitlaneSpeed_Medium = 15,
        PitlaneSpeed_Fast = 16,
        TeamMode_2Teams = 17,
        Count = 18,
    }

    public enum CompoundSetType
    {
        Two = 0,
        Three = 1,
    }

    /// <summary>
    /// The numbers equal those of the matching RuleType members, so a cast between the two keeps
    /// the meaning.
    /// </summary>
    public enum FuelTankSizeType
    {
        Small = 3,
        Medium = 4,
        Large = 5,
    }

    public enum SafetyCarType
    {
        /// <summary>
        /// Lies outside the RuleType numbers, so it can't be used as an index into the flags.
        /// </summary>
        None = -1,
        Virtual = 7,
        Real = 8,
        Both = 9,
    }

    public enum QualifyingType
    {
        Standard = 10,
        Reverse = 11,
        Random = 12,
    }

    public enum PitSpeedType
    {
        Slow = 14,
        Medium = 15,
        Fast = 16,
    }

    public const float kMilesPerHourToMetersPerSecond = 0.44704f;

    /// <summary>
    /// Indexed by the number of the RuleType.
    /// </summary>
    private readonly bool[] mIsRuleActive = new bool[(int)RuleType.Count];
    private float mPitlaneSpeed;
    private int mTyreCompoundsAvailable = 3;

    /// <summary>The speed limit in the pit lane, in metres per second.</summary>
    public float pitlaneSpeed => mPitlaneSpeed;

    public int tyreCompoundsAvailable => mTyreCompoundsAvailable;

    public void PrepareForSession(RuleType[] inRules)
    {
        // Must come before the activation, or flags from an earlier call would stay set.
        ClearActiveRules();
        Debug.Log(GetRulesForLog(inRules));
        ActivateRules(inRules);

        if (mPitlaneSpeed <= 0)
        {
            // Use the medium speed limit, because with a limit of 0 the cars would never leave the pit lane.
            Debug.LogWarning("The rule set names no pit-lane speed, so the medium one holds.");
            mPitlaneSpeed = 60 * kMilesPerHourToMetersPerSecond;
        }
    }

    public void ClearActiveRules() => Array.Clear(mIsRuleActive);

    public string GetRulesForLog(RuleType[] inRules)
    {
        var text = new StringBuilder("Rules: ");
        foreach (var rule in inRules) text.Append(rule).Append(" | ");
        return text.ToString();
    }

    public void ActivateRules(RuleType[] inRules)
    {
        foreach (var rule in inRules) ActivateRule(rule);
    }

    /// <summary>
    /// If a list names two rules of one group, both flags are set but the later one decides the
    /// stored value: PitlaneSpeed_Slow followed by PitlaneSpeed_Fast leaves 100 mph, about 44.7
    /// m/s.
    /// </summary>
    public void ActivateRule(RuleType inRule)
    {
        mIsRuleActive[(int)inRule] = true;
        switch (inRule)
        {
            case RuleType.Tyres_TwoCompounds:
                mTyreCompoundsAvailable = 2;
                break;
            case RuleType.Tyres_ThreeCompounds:
                mTyreCompoundsAvailable = 3;
                break;
            case RuleType.PitlaneSpeed_Slow:
                mPitlaneSpeed = 40 * kMilesPerHourToMetersPerSecond;
                break;
            case RuleType.PitlaneSpeed_Medium:
                mPitlaneSpeed = 60 * kMilesPerHourToMetersPerSecond;
                break;
            case RuleType.PitlaneSpeed_Fast:
                mPitlaneSpeed = 100 * kMilesPerHourToMetersPerSecond;
                break;
        }
    }

    public bool IsRuleActive(RuleType inRule) => mIsRuleActive[(int)inRule];

    /// <summary>
    /// The size of the fuel tank, as a share of the fuel for the whole
    /// race. Always 1 without refuelling, whatever the rules say.
    /// </summary>
    public float GetFuelTankSize01()
    {
        if (!IsRuleActive(RuleType.Refuelling)) return 1;
        // The sizes are tested from small to large, so the smallest active one wins: Small and
        // Large together give 0.6. Refuelling without a size gives a full tank of 1.
        if (IsRuleActive(RuleType.FuelTankSize_Small)) return 0.6f;
        if (IsRuleActive(RuleType.FuelTankSize_Medium)) return 0.8f;
        return IsRuleActive(RuleType.FuelTankSize_Large) ? 0.9f : 1;
    }
}
