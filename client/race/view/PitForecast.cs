/// <summary>The way through the pits beside the track.</summary>
/// <param name="Cost">Seconds that driving through takes longer than staying on the track, now and without any work.</param>
/// <param name="Entry">Where the two part, as a share of the lap.</param>
/// <param name="UsualCost">The same at race speed.</param>
/// <param name="SlowFor">Laps that the field is still going to be held back for.</param>
public readonly record struct PitLaneView(float Cost, float Entry, float Exit, float UsualCost, float SlowFor)
{
    /// <summary>Seconds, of crews that nobody here can ask, with what the car loses by standing still.</summary>
    private const float UsualWork = 4.5f;

    public static PitLaneView Of(IRaceView race, SimCircuitScene circuit)
    {
        var (track, limit) = (circuit.GetTrackPath().data, race.Rules.pitlaneSpeed);
        var usual = StopCost.OfLane(circuit, limit);
        var lane = new PitLaneView(usual, At(circuit.pitlaneEntryTrackPathID), At(circuit.pitlaneExitTrackPathID), usual, 0);
        if (!race.IsHeldBack || MeanSpeed(race) is not (> 0 and var now)) return lane;

        // Where the whole field is slow, a stop costs less. It is asked for at once, while the cars are still braking.
        var seconds = float.MaxValue;
        if (race.Flag != RaceFlag.SafetyCar)
        {
            now = Math.Min(now, VLTShared.GameStatsConstants.virtualSafetyCarSpeedLimit * RaceRules.kMilesPerHourToMetersPerSecond);
            var (phase, left) = (DesignData.instance.vscDesignData, 1 - race.FlagProgress);
            seconds = race.Flag == RaceFlag.SafetyCarEnding ? left * phase.vscEndingDuration
                : left * (phase.minVSCActiveDuration + phase.maxVSCActiveDuration) / 2 + phase.vscEndingDuration;
        }
        return lane with { Cost = StopCost.OfLane(circuit, limit, now), SlowFor = seconds * now / track.length };

        float At(int gate) => track.gates[gate].startDistance / track.length;
    }

    private static float MeanSpeed(IRaceView race)
    {
        var (sum, racing) = (0f, 0);
        foreach (var car in race.Cars)
        {
            if (car.IsOut || car.IsInPitLane || car.Speed < 1) continue;
            sum += car.Speed;
            racing++;
        }
        return racing > 0 ? sum / racing : 0;
    }

    /// <summary>What the lane costs a car that comes in at its next chance: by then the others may be racing again.</summary>
    public float CostFor(ICarView car) => car.IsInPitLane || WayIn(car) < SlowFor ? Cost : UsualCost;

    /// <summary>Laps to the next chance to come in. Who has turned in is past the entry too.</summary>
    public float WayIn(ICarView car) =>
        Entry - car.LapProgress + (car.Orders?.HasPassedPits ?? car.LapProgress > Entry && !car.IsGoingToPit ? 1 : 0);

    /// <summary>Seconds that its crew needs: for what is ordered, or else for new tyres.</summary>
    public static float WorkOn(ICarView car) => car.Orders is not { } own ? UsualWork
        : car.IsGoingToPit && own.PitTime > 0 ? own.PitTime : own.ExpectPitTime(tyres: true, repair: false);

    /// <summary>Seconds that a car in the lane is still going to lose there.</summary>
    public float RestOf(ICarView car)
    {
        var (left, work) = (Math.Clamp(Wrap(Exit - car.LapProgress) / Wrap(Exit - Entry), 0, 1), WorkOn(car));
        return Cost * left + (car.IsServed ? work / 2 : left > .5f ? work : 0);

        static float Wrap(float share) => share < 0 ? share + 1 : share;
    }
}

/// <summary>What a stop costs at this moment, and where it leads.</summary>
/// <param name="Behind">None for who stays in the lead.</param>
/// <param name="LastSafe">The last place that may go on after the lap behind the stop, where cars have to leave the race.</param>
/// <param name="Queue">So many of the seconds it stands behind its team-mate.</param>
public readonly record struct PitForecast(float Seconds, int Position, ICarView? Behind, int? LastSafe, float Queue)
{
    /// <summary>Laps. So far the others can plan.</summary>
    private const int Foreseen = 3;

    /// <summary>Seconds that a car behind slower ones loses on top. Stops that win back less than that lost places when they were tried.</summary>
    private const float Traffic = 3;

    /// <summary>Seconds until a car that has been served is out of the way, and the next one stands in its place.</summary>
    private const float MakesRoom = 1.7f;

    /// <param name="work">Seconds for the crew; none for what is ordered, or else for new tyres.</param>
    public static PitForecast Of(IRaceView race, ICarView car, float? work = null)
    {
        var lane = race.PitLane;
        var queue = WaitForCrew(race, car);
        var seconds = lane.CostFor(car) + (work ?? PitLaneView.WorkOn(car)) + queue;
        // Until the first gaps are measured all are level.
        var comesOut = (car.GapToLeader ?? 0) + seconds + LostOnTheWay(car, lane);
        var (position, behind, last) = (1, (ICarView?)null, float.MinValue);
        foreach (var other in race.Cars)
        {
            if (other == car || other.IsOut) continue;
            var gap = (other.GapToLeader ?? 0) + StillLoses(race, lane, other);
            if (gap > comesOut) continue;
            position++;
            if (gap > last) (behind, last) = (other, gap);
        }
        return new(seconds, position, behind, race.GetLastSafePlace((int)(car.Lap + car.LapProgress + lane.WayIn(car)) + 1), queue);
    }

    /// <summary>Whoever comes in right behind his team-mate stands until the crew is free.</summary>
    public static float WaitForCrew(IRaceView race, ICarView car)
    {
        // Who follows into the lane finds the crew at work; by the next lap it is free again.
        var comesLater = car.Orders?.HasPassedPits == true;
        foreach (var mate in race.Cars)
            if (mate.Team == car.Team && mate != car && mate is { IsOut: false, IsGoingToPit: true } && !(comesLater && mate.IsInPitLane) && car.GapToLeader - mate.GapToLeader is > 0 and var behind)
                return Math.Max(0, PitLaneView.WorkOn(mate) + MakesRoom - behind);
        return 0;
    }

    /// <summary>Whoever has to stop at the end of this lap comes in as well; who has passed the way in has stayed out.</summary>
    private static float StillLoses(IRaceView race, PitLaneView lane, ICarView other) => other.IsInPitLane ? lane.RestOf(other)
        : other.IsGoingToPit || other.LapProgress < lane.Entry && (WearsOut(race, lane, other) || HasWrongTyres(race, lane, other))
            ? CostOf(lane, other) : 0;

    /// <summary>What worn-out tyres cost before they are changed.</summary>
    private static float LostOnTheWay(ICarView car, PitLaneView lane) =>
        car.IsInPitLane ? 0 : Math.Max(0, lane.WayIn(car) - car.TyreLaps) * WornOutLap(car);

    /// <summary>Seconds that a whole lap without any tread loses.</summary>
    private static float WornOutLap(ICarView car) => SimDesignDataManager.GetCompoundData(car.Tyres).cliffConditionTimeCost;

    private static float CostOf(PitLaneView lane, ICarView car) => lane.CostFor(car) + PitLaneView.WorkOn(car);

    /// <summary>
    /// The tyres don't last the next lap. Of the last one they may miss as much as costs less than the stop; and for the last one
    /// alone nobody comes in, so with two left they have to last both.
    /// </summary>
    private static bool WearsOut(IRaceView race, PitLaneView lane, ICarView car)
    {
        var missing = 2 - car.LapProgress - car.TyreLaps;
        return (race.LapCount - car.Lap) switch
        {
            <= 1 => false,
            2 => missing * WornOutLap(car) > CostOf(lane, car),
            3 => missing > -1,
            _ => missing > 0,
        };
    }

    /// <summary>The next lap already needs others, and they win back the time of the stop in the laps that can be foreseen.</summary>
    private static bool HasWrongTyres(IRaceView race, PitLaneView lane, ICarView car)
    {
        var (tread, stop) = (TyreSet.GetTread(car.Tyres), new NextStop(race, car));
        var laps = Math.Min(Foreseen, stop.LapsAfter);
        return laps > 0 && stop.TreadsAfter(1).Best != tread && stop.TreadsAfter(laps).LossOf(tread) > CostOf(lane, car) + Traffic;
    }

    /// <summary>In the words of the pit wall.</summary>
    public string Say()
    {
        var words = Localisation.Localise(Behind == null ? Texts.RadioStopLead : Position > LastSafe ? Texts.RadioStopKnockout : Texts.RadioStopCost, new StringVariableParser
        {
            intValue1 = (int)MathF.Round(Seconds), intValue2 = LastSafe ?? 0, stringValue1 = GameUtility.OrdinalString(Position), stringValue2 = Behind?.NameInRace ?? "",
        });
        return Queue < 1 ? words : $"{words} {Localisation.With(Texts.RadioCrewBusy, (int)MathF.Round(Queue))}";
    }
}
