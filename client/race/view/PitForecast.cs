using VLTShared;

/// <summary>What a stop costs at this moment, and where it leads.</summary>
/// <param name="Behind">None for who stays in the lead.</param>
public readonly record struct PitForecast(float Seconds, int Position, ICarView? Behind)
{
    /// <summary>Until the crew knows what it has to do.</summary>
    private const float UsualWork = 4;

    public static PitForecast Of(IRaceView race, ICarView car)
    {
        var work = car is { IsGoingToPit: true, Orders.PitTime: > 0 and var ordered } ? ordered : UsualWork;
        var seconds = race.PitLaneCost + work;
        var (position, behind) = (1, (ICarView?)null);
        foreach (var other in race.Cars)
        {
            if (other == car || other.IsOut || other.GapToLeader > car.GapToLeader + seconds) continue;
            position++;
            if (behind == null || other.GapToLeader > behind.GapToLeader) behind = other;
        }
        return new(seconds, position, behind);
    }

    /// <summary>
    /// Seconds by which the way through the pits takes longer than the track beside it. Where the whole field is slow, as
    /// behind a safety car, they are fewer.
    /// </summary>
    public static float LaneCost(IRaceView race, SimCircuitScene circuit)
    {
        // Pit lanes lie along the fastest part of the lap.
        const float straight = 1.2f, usual = 60;
        var lane = circuit.pitlaneEntryPath.data.length + circuit.pitlanePath.data.length + circuit.pitlaneExitPath.data.length;
        var lap = circuit.GetTrackPath().data;
        var track = PathUtility.GetDistanceBetweenGates(lap, circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID);
        return Math.Max(0, lane / Math.Max(1, race.Rules.pitlaneSpeed) - track / (Speed() * straight));

        float Speed() => race.FastestLapTime > 0 && race.Flag is not (RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar)
            ? lap.length / race.FastestLapTime : MeanSpeed(race) is > 0 and var now ? now : usual;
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

    /// <summary>In the words of the pit wall.</summary>
    public string Say()
    {
        StringVariableParser.intValue1 = (int)MathF.Round(Seconds);
        if (Behind == null) return Localisation.Localise(Texts.RadioStopLead);
        (StringVariableParser.stringValue1, StringVariableParser.stringValue2) = (GameUtility.OrdinalString(Position), Behind.LastName);
        return Localisation.Localise(Texts.RadioStopCost);
    }
}
