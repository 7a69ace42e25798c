/// <summary>The tyre plan for the whole race of one of the player's cars, made before the start.</summary>
public static class RaceTyrePlanner
{
    /// <summary>The car's tyre plan for the whole race; null in races without pit stops.</summary>
    public static TyrePlan? CreatePlan(int car)
    {
        var session = Game.instance.sessionManager;
        if (!session.raceRules.IsRuleActive(RuleType.Pitting)) return null;
        var weather = session.eventDetails.weather;
        var laps = session.lapCount;
        // Until the circuit is loaded, its pit lane isn't known. The time of an average stop includes the crew's work.
        var averageStopSeconds = VLTShared.GameStatsConstants.pitStopAverageTimeLossBase;
        var pitLaneTimeLoss = new PitLaneTimeLoss(averageStopSeconds, LapProgressAtEntry: 1, LapProgressAtExit: 0,
            averageStopSeconds, SafetyCarLapsLeft: 0);
        var crewWorkSeconds = 0f;
        if (session.circuit != null)
        {
            pitLaneTimeLoss = session.view.PitLane;
            crewWorkSeconds = PitStopTimeCost.EstimateCrewWorkSeconds(
                Game.instance.player.team.carsAndBonuses.GetPitTime(car), isChangingTyres: true, isRepairing: false,
                traits: null);
        }
        return new(TyreSet.AvailableCompounds, compound => GetTyreLifeInLaps(car, compound),
            (compound, condition) => TyreSet.GetTimeCost(car, compound, condition),
            laps, lap => weather.GetNormalizedTrackWaterAtNormalizedTime(lap / laps),
            pitLaneTimeLoss, crewWorkSeconds, GetHelpfulQualifyingPower);
    }

    /// <summary>
    /// The qualifying power that a compound adds. Softer ones add more. Negative in races with a reversed grid: there,
    /// players start behind slower cars, where soft tyres wear out without gaining time. In simulated races, teams
    /// that started on the harder tyres recommended this way won three points more.
    /// </summary>
    private static int GetHelpfulQualifyingPower(Compound compound)
    {
        var session = Game.instance.sessionManager;
        var qualifyingPower = session.GetTyreQualifyingBoost(compound);
        return session.raceRules.IsRuleActive(RuleType.Qualifying_Reverse) ? -qualifyingPower : qualifyingPower;
    }

    /// <summary>
    /// The compound on which the crew starts the car if the player
    /// doesn't choose: all-weather tyres in races without pit stops.
    /// </summary>
    public static Compound RecommendStartCompound(int car) => CreatePlan(car)?.First ?? Compound.AllWeather;

    /// <summary>The compound that the player has chosen for the start; null until he has chosen.</summary>
    public static Compound? GetChosenStartCompound(int car) =>
        (TyreOption)Game.instance.sessionManager.eventResultsManager.GetTyreOptionChoice(car)
        is not TyreOption.AutoPick and var chosenOption
            ? TyreSet.GetTyreCompound(chosenOption)
            : null;

    /// <summary>How many laps a new set of this compound lasts on the car.</summary>
    public static float GetTyreLifeInLaps(int car, Compound compound) =>
        TyreSet.CalculateLapRangeOfTyre(car, TyreSet.CreateTyreSet(compound),
            SimGameUtility.MilesToMeters(Game.instance.sessionManager.eventDetails.circuit.Length));
}
