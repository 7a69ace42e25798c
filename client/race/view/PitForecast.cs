/// <summary>The time that a car loses by driving through the pit lane instead of staying on the track.</summary>
/// <param name="CurrentLossSeconds">Seconds lost in the pit lane if a car drove through now, without any work.</param>
/// <param name="LapProgressAtEntry">Where the pit lane leaves the track, as a share of the lap.</param>
/// <param name="UsualLossSeconds">Seconds lost in the pit lane while all cars race at full speed.</param>
/// <param name="SafetyCarLapsLeft">For how many more laps a safety car slows all cars down.</param>
public readonly record struct PitLaneTimeLoss(
    float CurrentLossSeconds,
    float LapProgressAtEntry,
    float LapProgressAtExit,
    float UsualLossSeconds,
    float SafetyCarLapsLeft)
{
    /// <summary>Seconds that the crew of another team is assumed to need for a pit stop.</summary>
    private const float OpponentPitStopSeconds = 4.5f;

    public static PitLaneTimeLoss Create(IReadOnlyRace race, SimCircuitScene circuit)
    {
        var track = circuit.GetTrackPath().data;
        var speedLimit = race.Rules.pitlaneSpeed;
        var usualLossSeconds = PitStopTimeCost.GetSecondsLostInPitLane(circuit, speedLimit);
        var pitLaneTimeLoss = new PitLaneTimeLoss(usualLossSeconds, GetLapProgressAt(circuit.pitlaneEntryTrackPathID),
            GetLapProgressAt(circuit.pitlaneExitTrackPathID), usualLossSeconds, 0);
        if (!race.IsUnderSafetyCar || GetMeanCarSpeed(race) is not (> 0 and var carSpeed)) return pitLaneTimeLoss;

        // Calculate with the cars' current speed, because a stop costs less time
        // while all cars are slow. When a virtual safety car has just come out,
        // the cars are still braking, so use at most the speed limit that it sets.
        var seconds = float.MaxValue;
        if (race.Flag != RaceFlag.SafetyCar)
        {
            carSpeed = Math.Min(carSpeed,
                VLTShared.GameStatsConstants.virtualSafetyCarSpeedLimit * RaceRules.kMilesPerHourToMetersPerSecond);
            var virtualSafetyCarData = DesignData.instance.vscDesignData;
            var remainingPhaseShare = 1 - race.SafetyCarPhaseProgress;
            seconds = race.Flag == RaceFlag.SafetyCarEnding
                ? remainingPhaseShare * virtualSafetyCarData.vscEndingDuration
                : remainingPhaseShare
                * (virtualSafetyCarData.minVSCActiveDuration + virtualSafetyCarData.maxVSCActiveDuration) / 2
                + virtualSafetyCarData.vscEndingDuration;
        }
        return pitLaneTimeLoss with
        {
            CurrentLossSeconds = PitStopTimeCost.GetSecondsLostInPitLane(circuit, speedLimit, carSpeed),
            SafetyCarLapsLeft = seconds * carSpeed / track.length
        };

        float GetLapProgressAt(int gate) => track.gates[gate].startDistance / track.length;
    }

    private static float GetMeanCarSpeed(IReadOnlyRace race)
    {
        var (sum, racing) = (0f, 0);
        foreach (var car in race.Cars)
        {
            if (car.IsOutOfRace || car.IsInPitLane || car.Speed < 1) continue;
            sum += car.Speed;
            racing++;
        }
        return racing > 0 ? sum / racing : 0;
    }

    /// <summary>
    /// How many seconds a car loses in the pit lane if it comes in at its next chance. If a safety car
    /// phase ends during the stop, the car loses the usual time, because the others soon drive at full speed again.
    /// </summary>
    public float GetPitLaneLossSeconds(ICarView car) =>
        car.IsInPitLane || GetLapsToPitEntry(car) + LapShareBesidePitLane < SafetyCarLapsLeft
            ? CurrentLossSeconds
            : UsualLossSeconds;

    /// <summary>How much of a lap lies between the pit entry and the pit exit.</summary>
    private float LapShareBesidePitLane => Wrap(LapProgressAtExit - LapProgressAtEntry);

    /// <summary>
    /// The distance in laps to the next chance for a pit stop; negative for a car that is already in the pit lane.
    /// </summary>
    public float GetLapsToPitEntry(ICarView car) =>
        LapProgressAtEntry - car.LapProgress + (car.DriverOrderReceiver?.HasPassedPitEntry
            ?? car.LapProgress > LapProgressAtEntry && !car.IsGoingToPit
                ? 1
                : 0);

    /// <summary>
    /// Seconds that the car's crew needs for the ordered work, or for new tyres if nothing is ordered.
    /// </summary>
    public static float GetCrewWorkSeconds(ICarView car)
    {
        if (car.DriverOrderReceiver is not { } orders) return OpponentPitStopSeconds;
        return car.IsGoingToPit && orders.PitTime > 0
            ? orders.PitTime
            : orders.EstimatePitTime(shouldChangeTyres: true, shouldRepair: false);
    }

    /// <summary>Seconds that a car in the pit lane is still going to lose there.</summary>
    public float GetRemainingPitLoss(ICarView car)
    {
        var remainingPitLaneShare =
            Math.Clamp(Wrap(LapProgressAtExit - car.LapProgress) / LapShareBesidePitLane, 0, 1);
        var crewWorkSeconds = GetCrewWorkSeconds(car);
        var remainingWorkSeconds = car.IsBeingServiced ? crewWorkSeconds / 2
            : remainingPitLaneShare > .5f ? crewWorkSeconds
            : 0;
        return CurrentLossSeconds * remainingPitLaneShare + remainingWorkSeconds;
    }

    private static float Wrap(float share) => share < 0 ? share + 1 : share;
}

/// <summary>Forecasts how many seconds a stop would cost now, and in which place the car would come out.</summary>
/// <param name="CarAhead">
/// The car right behind which this car would leave the pits; null if this car would be in the lead.
/// </param>
/// <param name="LastPlaceSafeFromElimination">
/// In elimination races, the last safe place on the lap after the stop,
/// or on the lap of the stop if the next one eliminates nobody.
/// </param>
/// <param name="SecondsWaitingForCrew">
/// Seconds that the car would wait until the crew has finished
/// with its team-mate; included in <see cref="LossSeconds"/>.
/// </param>
/// <param name="DelayedTeamMate">
/// The team-mate who is already called in and would have to wait until the crew has finished with this car.
/// </param>
/// <param name="TeamMateDelaySeconds">Seconds that this team-mate would wait.</param>
public readonly record struct PitForecast(
    float LossSeconds,
    int Position,
    ICarView? CarAhead,
    int? LastPlaceSafeFromElimination,
    float SecondsWaitingForCrew,
    ICarView? DelayedTeamMate,
    float TeamMateDelaySeconds)
{
    /// <summary>
    /// How much of a lap the other teams let their cars drive on worn-out tyres, because they plan in whole laps.
    /// </summary>
    private const float MaxLapShareOnWornOutTyres = .25f;

    /// <summary>Seconds until a car whose stop is over has left its pit box, and the next car stands there.</summary>
    private const float SecondsBetweenCarsInPitBox = 1.7f;

    /// <param name="crewWorkSeconds">
    /// Seconds that the crew needs; null to use the time for the ordered work, or for new tyres if nothing is ordered.
    /// </param>
    public static PitForecast Create(IReadOnlyRace race, ICarView car, float? crewWorkSeconds = null)
    {
        var pitLaneTimeLoss = race.PitLane;
        var secondsWaitingForCrew = GetSecondsWaitingForCrew(race, car);
        var workSeconds = crewWorkSeconds ?? PitLaneTimeLoss.GetCrewWorkSeconds(car);
        var seconds = pitLaneTimeLoss.GetPitLaneLossSeconds(car) + workSeconds + secondsWaitingForCrew;
        var (delayedTeamMate, teamMateDelaySeconds) = GetTeamMateDelay(race, car, workSeconds);
        // Use 0 as the gap to the leader until it has been measured.
        var gapToLeaderAtPitExit =
            (car.GapToLeader ?? 0) + seconds + GetSecondsLostToWearBeforePits(car, pitLaneTimeLoss);
        var position = 1;
        var carAhead = (ICarView?)null;
        var carAheadGapToLeader = float.MinValue;
        foreach (var other in race.Cars)
        {
            if (other == car || other.IsOutOfRace) continue;
            var gap = (other.GapToLeader ?? 0) + GetExpectedPitLoss(race, pitLaneTimeLoss, other);
            if (gap > gapToLeaderAtPitExit) continue;
            position++;
            if (gap > carAheadGapToLeader)
            {
                carAhead = other;
                carAheadGapToLeader = gap;
            }
        }
        var stopLap = (int)(car.CompletedLaps + car.LapProgress + pitLaneTimeLoss.GetLapsToPitEntry(car));
        return new(seconds, position, carAhead,
            race.GetLastPlaceSafeFromElimination(stopLap + 1) ?? race.GetLastPlaceSafeFromElimination(stopLap),
            secondsWaitingForCrew, delayedTeamMate, teamMateDelaySeconds);
    }

    /// <summary>Seconds that a car waits for the crew if it comes in right behind its team-mate.</summary>
    public static float GetSecondsWaitingForCrew(IReadOnlyRace race, ICarView car) =>
        FindTeamMateStoppingOnSameLap(race, car) is { } teamMate
        && car.GapToLeader - teamMate.GapToLeader is > 0 and var secondsBehindTeamMate
            ? Math.Max(0, PitLaneTimeLoss.GetCrewWorkSeconds(teamMate) + SecondsBetweenCarsInPitBox
                - secondsBehindTeamMate)
            : 0;

    /// <summary>
    /// The team-mate who is already called in on the same lap and would
    /// wait for the crew, because this car reaches the pits before him.
    /// </summary>
    private static (ICarView? TeamMate, float Seconds) GetTeamMateDelay(IReadOnlyRace race, ICarView car,
        float workSeconds) =>
        FindTeamMateStoppingOnSameLap(race, car) is { IsInPitLane: false } teamMate
        && teamMate.GapToLeader - car.GapToLeader is > 0 and var secondsAheadOfTeamMate
        && workSeconds + SecondsBetweenCarsInPitBox - secondsAheadOfTeamMate is >= 1 and var seconds
            ? (teamMate, seconds)
            : default;

    /// <summary>
    /// The team-mate who is in the pits when this car comes in at its next chance; null if he isn't called in. If this
    /// car comes in only on the next lap, the crew will have finished with a team-mate who is in the pits now.
    /// </summary>
    private static ICarView? FindTeamMateStoppingOnSameLap(IReadOnlyRace race, ICarView car)
    {
        var stop = new NextPitStop(race, car);
        foreach (var otherCar in race.Cars)
            if (otherCar.Team == car.Team && otherCar != car && otherCar is { IsOutOfRace: false, IsGoingToPit: true }
                && (otherCar.IsInPitLane
                    ? car.DriverOrderReceiver?.HasPassedPitEntry != true
                    : new NextPitStop(race, otherCar).StopLap == stop.StopLap))
                return otherCar;
        return null;
    }

    /// <summary>
    /// Seconds that another car is still going to lose in the pits. Cars that need a
    /// stop are assumed to make it on this lap, unless they have passed the pit entry.
    /// </summary>
    private static float GetExpectedPitLoss(IReadOnlyRace race, PitLaneTimeLoss pitLaneTimeLoss, ICarView other)
    {
        if (other.IsInPitLane) return pitLaneTimeLoss.GetRemainingPitLoss(other);
        var isStopExpected = other.IsGoingToPit || (other.LapProgress < pitLaneTimeLoss.LapProgressAtEntry
            && (AreTyresWearingOut(race, pitLaneTimeLoss, other) || HasWrongTyres(race, other)));
        return isStopExpected ? GetPitStopLossSeconds(pitLaneTimeLoss, other) : 0;
    }

    /// <summary>Seconds that worn-out tyres cost the car before it reaches the pits.</summary>
    private static float GetSecondsLostToWearBeforePits(ICarView car, PitLaneTimeLoss pitLaneTimeLoss) =>
        car.IsInPitLane
            ? 0
            : Math.Max(0, pitLaneTimeLoss.GetLapsToPitEntry(car) - car.TyreLapsLeft) * GetWornTyreLapTimeLoss(car);

    /// <summary>Seconds that a car loses per lap on tyres that are completely worn out.</summary>
    private static float GetWornTyreLapTimeLoss(ICarView car) =>
        SimDesignDataManager.GetCompoundData(car.Tyres).cliffConditionTimeCost;

    private static float GetPitStopLossSeconds(PitLaneTimeLoss pitLaneTimeLoss, ICarView car) =>
        pitLaneTimeLoss.GetPitLaneLossSeconds(car) + PitLaneTimeLoss.GetCrewWorkSeconds(car);

    /// <summary>
    /// Whether the car needs new tyres, because its current ones will be worn out well before the end
    /// of the next lap. Under the virtual safety car, teams make this stop a lap earlier. Other rules
    /// hold for the last three laps. On the third to last lap, the tyres have to last until the finish.
    /// On the second to last lap, the car only stops if worn-out tyres would cost more time than the
    /// stop. On the last lap, it never stops.
    /// </summary>
    private static bool AreTyresWearingOut(IReadOnlyRace race, PitLaneTimeLoss pitLaneTimeLoss, ICarView car)
    {
        var tyreShortfallInLaps = 2 - car.LapProgress - car.TyreLapsLeft;
        return (race.LapCount - car.CompletedLaps) switch
        {
            <= 1 => false,
            2 => tyreShortfallInLaps * GetWornTyreLapTimeLoss(car) > GetPitStopLossSeconds(pitLaneTimeLoss, car),
            3 => tyreShortfallInLaps > -1,
            _ when race.Flag == RaceFlag.VirtualSafetyCar => tyreShortfallInLaps > MaxLapShareOnWornOutTyres - 1,
            _ => tyreShortfallInLaps > MaxLapShareOnWornOutTyres,
        };
    }

    /// <summary>
    /// Whether the next lap already needs another tread, and the car would lose more
    /// time on its current one until the finish than the computer teams expect of a stop.
    /// </summary>
    private static bool HasWrongTyres(IReadOnlyRace race, ICarView car)
    {
        var tread = TyreSet.GetTread(car.Tyres);
        var nextStop = new NextPitStop(race, car);
        return nextStop.LapsAfterStop > 0 && nextStop.SumWetTrackTimeLossAfterStop(1).Best != tread
            && nextStop.SumWetTrackTimeLossAfterStop(nextStop.LapsAfterStop)[tread]
            > VLTShared.GameStatsConstants.pitStopAverageTimeLossBase;
    }

    /// <summary>The forecast as a sentence for the player, as the team says it on the radio.</summary>
    /// <param name="shouldRiskElimination">See <see cref="PitAdvice.ShouldRiskElimination"/>.</param>
    public string ToRadioText(bool shouldRiskElimination)
    {
        var knockoutMessage = shouldRiskElimination ? Texts.RadioStopDespiteKnockout : Texts.RadioStopKnockout;
        var message = CarAhead == null ? Texts.RadioStopLead
            : Position > LastPlaceSafeFromElimination ? knockoutMessage
            : Texts.RadioStopCost;
        var text = Localisation.Localise(message, new StringVariableParser
        {
            intValue1 = (int)MathF.Round(LossSeconds), intValue2 = LastPlaceSafeFromElimination ?? 0,
            stringValue1 = GameUtility.OrdinalString(Position), stringValue2 = CarAhead?.NameInRace ?? "",
        });
        if (SecondsWaitingForCrew >= 1)
            return $"{text} {Localisation.Format(Texts.RadioCrewBusy, (int)MathF.Round(SecondsWaitingForCrew))}";
        if (DelayedTeamMate != null)
            return $"{text} {Localisation.Format(Texts.RadioTeamMateWaits, (int)MathF.Round(TeamMateDelaySeconds),
                DelayedTeamMate.NameInRace)}";
        return text;
    }
}
