/*
 * Settles overtaking attempts in CalculateOvertakeAttempt. Cases with a certain outcome come
 * first: a team mate who is told to give way, or a defender who can't defend. Otherwise both cars
 * collect points for driving style, driver skill, engine mode, top speed and tyre compound, and
 * the totals limit the random numbers that they draw. The class keeps no state of its own, but
 * each contested attempt takes two numbers from SimRandomUtility.
 */
namespace VLTShared;

/// <summary>
/// Decides whether an attempt to overtake succeeds: compares two
/// random numbers, weighted by the points of attacker and defender.
/// </summary>
public static class OvertakeDirector
{
    public enum VehicleType { Attacker = 0, Defender = 1 }

    public const float tyreConditionGuaranteedOvertake = 0.25f;
    public const float tyreConditionGuaranteedOvertakeNGP = 0.6f;
    public const float overtakeChanceNGPModifier = 0.4f;

    public static bool CalculateOvertakeAttempt(
        RacingVehicle inAttackVehicle, RacingVehicle inDefendVehicle, PathData.Corner? inCorner,
        PathData.Straight? inStraight)
    {
        if (IsAttackerLetThrough(inAttackVehicle, inDefendVehicle)
            || IsUnableToDefend(inAttackVehicle, inDefendVehicle))
            return true;

        var attackStrength = CalculateOvertakeStrength(inAttackVehicle, inAttackVehicle.driver.stats.overtaking,
            VehicleType.Attacker);
        // An attempt in a corner is judged by the straight that follows it. If there is no
        // straight or no next corner, the null falls through and the attacker gets no bonus.
        if ((inStraight ?? inCorner?.nextStraight)?.nextCorner is { type: PathData.Corner.Type.LowSpeed })
            attackStrength += 200;
        var defenceStrength = CalculateOvertakeStrength(inDefendVehicle, inDefendVehicle.driver.stats.defending,
            VehicleType.Defender);

        // The attacker draws first; swapping the two draws would hand the same random numbers to
        // the other car. On equal numbers the defender keeps its place.
        var attackRoll = SimRandomUtility.GetRandom(1, attackStrength);
        return SimRandomUtility.GetRandom(1, defenceStrength) < attackRoll;
    }

    private static bool IsAttackerLetThrough(RacingVehicle inAttackVehicle, RacingVehicle inDefendVehicle) =>
        inAttackVehicle.driver.GetTeam() == inDefendVehicle.driver.GetTeam() &&
        inDefendVehicle.strategy.teamOrders == SessionStrategy.TeamOrders.AllowTeamMateThrough;

    /// <summary>
    /// Whether the defender can't defend, because its tyres are much more worn than the
    /// attacker's, it has a critical issue, or only the attacker has the right tread.
    /// </summary>
    private static bool IsUnableToDefend(RacingVehicle inAttackVehicle, RacingVehicle inDefendVehicle)
    {
        var attackTyres = inAttackVehicle.setup.tyreSet;
        var defendTyres = inDefendVehicle.setup.tyreSet;
        if (attackTyres.GetCondition() - defendTyres.GetCondition() > tyreConditionGuaranteedOvertake ||
            inDefendVehicle.performance.IsExperiencingCriticalIssue())
            return true;

        // The tread is the one recommended for the attacker, and both cars are measured by it. If
        // both or neither have it, the attempt is still open.
        var tread = SessionStrategy.GetRecommendedTreadRightNow(inAttackVehicle);
        return attackTyres.GetTread() == tread && defendTyres.GetTread() != tread;
    }

    /// <summary>
    /// Skill counts in steps of 50 points: 0.73 becomes 14.6, is rounded to 15 and gives 750. A
    /// neutral style adds 50, a top speed of 150.4 adds 300 and the second tyre option adds 100,
    /// which makes 1200 before the points for the engine mode.
    /// </summary>
    private static int CalculateOvertakeStrength(RacingVehicle inVehicle, float inNormalizedDriverSkill,
        VehicleType inType) =>
        GetPointsForDrivingStyle(inVehicle.performance.drivingStyleMode, inType) +
        50 * SimMathf.RoundToInt(inNormalizedDriverSkill * 20) +
        GetPointsForEngineMode(inVehicle.performance.fuel.engineMode) +
        GetPointsForCurrentCarPerformance(inVehicle.performance.currentPerformance) +
        GetPointsForTyreCompound(inVehicle);

    public static int GetPointsForDrivingStyle(DrivingStyle inStyle, VehicleType inType) => inStyle switch
    {
        DrivingStyle.SuperAttack => 400,
        DrivingStyle.Attack => 200,
        DrivingStyle.Neutral => 50,
        _ => 0,
    };

    public static int GetPointsForEngineMode(EngineMode inMode) => EngineModeRules.Find(inMode)?.OvertakePoints ?? 0;

    public static int GetPointsForCurrentCarPerformance(CarStats inStats) => 2 * SimMathf.RoundToInt(inStats.topSpeed);

    public static int GetPointsForTyreCompound(RacingVehicle inVehicle)
    {
        // The options come from the car's own strategy. If both are the same compound, the first
        // check wins and it scores 200.
        var compound = inVehicle.setup.tyreSet.GetCompound();
        if (compound == inVehicle.strategy.GetTyreCompound(SessionStrategy.TyreOption.First)) return 200;
        return compound == inVehicle.strategy.GetTyreCompound(SessionStrategy.TyreOption.Second) ? 100 : 0;
    }
}
