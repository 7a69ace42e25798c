using VLTShared;

/// <summary>The way through the pits beside the track.</summary>
/// <param name="Cost">Seconds that driving through takes longer than staying on the track, now and without any work.</param>
/// <param name="Entry">Where the two part, as a share of the lap.</param>
public readonly record struct PitLaneView(float Cost, float Entry, float Exit)
{
    /// <summary>Of crews that nobody here can ask.</summary>
    private const float UsualWork = 3.5f;

    private const float WornDown = .2f;

    public static PitLaneView Of(IRaceView race, SimCircuitScene circuit)
    {
        var track = circuit.GetTrackPath().data;
        return new(FindCost(race, circuit), At(circuit.pitlaneEntryTrackPathID), At(circuit.pitlaneExitTrackPathID));

        float At(int gate) => track.gates[gate].startDistance / track.length;
    }

    private static float FindCost(IRaceView race, SimCircuitScene circuit)
    {
        if (race.Flag is not (RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar) || MeanSpeed(race) is not (> 0 and var now))
            return StopCost.OfLane(circuit, race.Rules.pitlaneSpeed);

        // Where the whole field is slow, a stop costs less. It is asked for at once, while the cars are still braking.
        if (race.Flag == RaceFlag.VirtualSafetyCar)
            now = Math.Min(now, VLTShared.GameStatsConstants.virtualSafetyCarSpeedLimit * RaceRules.kMilesPerHourToMetersPerSecond);
        return StopCost.OfLane(circuit, race.Rules.pitlaneSpeed, now);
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

    /// <summary>Seconds that its crew needs: for what is ordered, or else for new tyres.</summary>
    public static float WorkOn(ICarView car) => car.Orders is not { } own ? UsualWork
        : car.IsGoingToPit && own.PitTime > 0 ? own.PitTime : own.ExpectPitTime(tyres: true, repair: false);

    /// <summary>Seconds that a car is about to lose in the pits. Whoever has worn his tyres down comes in as well.</summary>
    public float StillCosts(ICarView car, int lapCount)
    {
        var work = WorkOn(car);
        if (!car.IsInPitLane)
            return car.IsGoingToPit || car.TyreCondition < WornDown && car.Lap < lapCount - 2 ? Cost + work : 0;
        var left = Math.Clamp(Wrap(Exit - car.LapProgress) / Wrap(Exit - Entry), 0, 1);
        return Cost * left + (car.IsServed ? work / 2 : left > .5f ? work : 0);

        static float Wrap(float share) => share < 0 ? share + 1 : share;
    }
}

/// <summary>What a stop costs at this moment, and where it leads.</summary>
/// <param name="Behind">None for who stays in the lead.</param>
public readonly record struct PitForecast(float Seconds, int Position, ICarView? Behind)
{
    private const float UsualWear = .3f;

    /// <summary>The share of a lap that is better driven on worn-out tyres than saved by one lap less on them.</summary>
    public const float Stretch = .15f;

    /// <param name="work">Seconds for the crew; none for what is ordered, or else for new tyres.</param>
    public static PitForecast Of(IRaceView race, ICarView car, float? work = null)
    {
        var lane = race.PitLane;
        var seconds = lane.Cost + (work ?? PitLaneView.WorkOn(car));
        var comesOut = car.GapToLeader + seconds + LostOnTheWay(car, lane.Entry);
        var (position, behind, last) = (1, (ICarView?)null, float.MinValue);
        foreach (var other in race.Cars)
        {
            if (other == car || other.IsOut) continue;
            var gap = other.GapToLeader + lane.StillCosts(other, race.LapCount);
            if (gap > comesOut) continue;
            position++;
            if (gap > last) (behind, last) = (other, gap);
        }
        return new(seconds, position, behind);
    }

    /// <summary>What worn-out tyres cost before they are changed.</summary>
    private static float LostOnTheWay(ICarView car, float entry)
    {
        if (car.IsInPitLane) return 0;
        var way = entry - car.LapProgress + (car.Orders?.HasPassedPits == true ? 1 : 0);
        return Math.Max(0, way - LapsLeft(car)) * WornOutLap(car);
    }

    /// <summary>Seconds that a whole lap without any tread loses.</summary>
    private static float WornOutLap(ICarView car) => SimDesignDataManager.GetCompoundData(car.Tyres).cliffConditionTimeCost;

    private static float LapsLeft(ICarView car) => car.TyreCondition / Math.Max(car.Orders?.GetWearPerLap(car.DrivingStyle) ?? UsualWear, .001f);

    /// <summary>A car loses more by driving on than by stopping at the end of this lap.</summary>
    public static bool IsDue(IRaceView race, ICarView car) => WearsOut(race, car) || HasWrongTyres(race, car);

    /// <summary>The tyres don't last the next lap. Of the last one they may miss as much as costs less than the stop.</summary>
    public static bool WearsOut(IRaceView race, ICarView car, float stretch = Stretch)
    {
        var missing = 2 - car.LapProgress - LapsLeft(car);
        return missing > 0 && (race.LapCount - car.Lap) switch
        {
            <= 1 => false,
            2 => missing * WornOutLap(car) > race.PitLane.Cost + PitLaneView.WorkOn(car),
            _ => missing > stretch,
        };
    }

    /// <summary>Others would win back the time of the stop in the laps that can be foreseen.</summary>
    public static bool HasWrongTyres(IRaceView race, ICarView car)
    {
        var (tread, laps) = (TyreSet.GetTread(car.Tyres), Math.Min(WeatherGraph.LapsAhead, race.LapCount - car.Lap - 1));

        // What counts is the middle of the next lap: the stop comes at the end of this one.
        var wait = 1.5f - car.LapProgress;
        return laps > 0 && WeatherGraph.BestTread(race.GetTrackWaterAt(Math.Min(1, race.Progress + wait / race.LapCount))) != tread
            && WeatherGraph.LossOf(tread, race, laps, wait) > race.PitLane.Cost + PitLaneView.WorkOn(car);
    }

    /// <summary>In the words of the pit wall.</summary>
    public string Say()
    {
        StringVariableParser.intValue1 = (int)MathF.Round(Seconds);
        if (Behind == null) return Localisation.Localise(Texts.RadioStopLead);
        (StringVariableParser.stringValue1, StringVariableParser.stringValue2) = (GameUtility.OrdinalString(Position), Behind.NameInRace);
        return Localisation.Localise(Texts.RadioStopCost);
    }
}
