/// <summary>The tyre plan for the whole race of one of the player's cars, made before the start.</summary>
public static class FirstTyres
{
    /// <summary>The car's tyre plan for the whole race; null in races without pit stops.</summary>
    public static TyrePlan? Plan(int car)
    {
        var session = Game.instance.sessionManager;
        if (!session.raceRules.IsRuleActive(RuleType.Pitting)) return null;
        var (weather, laps, usual) = (session.eventDetails.weather, session.lapCount, VLTShared.GameStatsConstants.pitStopAverageTimeLossBase);
        // The pit lane isn't known until the circuit is loaded, so an average stop counts until then.
        var (lane, work) = session.circuit == null ? (new PitLaneView(usual, Entry: 1, Exit: 0, usual, SlowFor: 0), 0)
            : (session.view.PitLane, StopCost.Expect(Game.instance.player.team.raceTeam.GetPitTime(car), changesTyres: true, repairs: false, traits: null));
        return new(TyreSet.Offer, compound => LapsOf(car, compound), (compound, condition) => TyreSet.GetTimeCost(car, compound, condition), laps, lap => weather.GetNormalizedTrackWaterAtNormalizedTime(lap / laps),
            lane, work, session.GetTyreQualifyingBoost);
    }

    /// <summary>The compound on which the crew starts the car if the player doesn't choose: all-weather tyres in races without pit stops.</summary>
    public static Compound Recommend(int car) => Plan(car)?.First ?? Compound.AllWeather;

    /// <summary>The compound that the player has chosen for the start; null until he has chosen.</summary>
    public static Compound? Chosen(int car) => (TyreOption)Game.instance.sessionManager.eventResultsManager.GetTyreOptionChoice(car) is not TyreOption.AutoPick and var chosen
        ? TyreSet.GetTyreCompound(chosen) : null;

    /// <summary>How many laps a new set of this compound lasts on the car.</summary>
    public static float LapsOf(int car, Compound compound) =>
        TyreSet.CalculateLapRangeOfTyre(car, TyreSet.CreateTyreSet(compound), SimGameUtility.MilesToMeters(Game.instance.sessionManager.eventDetails.circuit.Length));
}
