using VLTShared;

namespace SimTool;

/// <summary>Measures how exciting a finished race was: how close the cars were, and what pit stops decided.</summary>
public sealed class RaceExcitement
{
    /// <summary>
    /// The largest gap in seconds between two cars at which their pit stops can still decide which of them is ahead.
    /// </summary>
    private const float MaxSecondsBetweenRivals = 2.5f;

    public RaceExcitement(HeadlessRace race)
    {
        var standings = race.Session.standings;
        var winner = standings[0];
        var finishers = standings.Where(car => !car.behaviourManager.isOutOfRace).ToArray();

        float GetGapToWinner(int place) => finishers.ElementAtOrDefault(place - 1) is { } car
            ? car.timer.sessionTime - winner.timer.sessionTime
            : float.NaN;

        SecondsFromWinnerToTenth = GetGapToWinner(10);
        SecondsFromWinnerToLast = GetGapToWinner(finishers.Length);
        CarCountWithinASecondOfNext = Enumerable.Range(2, Math.Max(finishers.Length - 1, 0))
            .Count(place => GetGapToWinner(place) - GetGapToWinner(place - 1) < 1);
        WinningStrategy = DescribeStrategy(winner);
        Strategies = [.. finishers.Select(DescribeStrategy)];
        var stops = standings.SelectMany(car => car.timer.pitstopData).Select(pitStop => pitStop.lapNumber).ToArray();
        PitStopCountInBusiestLap = stops.CountBy(lap => lap).Select(lap => lap.Value).DefaultIfEmpty().Max();
        CarCountWithCommonestStrategy = Strategies.CountBy(strategy => strategy).Select(strategy => strategy.Value)
            .DefaultIfEmpty().Max();
        IsFirstLapFastest = race.Session.GetVehicleWithFastestLap()?.timer.lapOfFastestTime == 1;
        MeasureSuccessOfPitTiming(standings);
    }

    public float SecondsFromWinnerToTenth { get; }
    public float SecondsFromWinnerToLast { get; }
    public int CarCountWithinASecondOfNext { get; }
    public bool IsFirstLapFastest { get; }

    /// <summary>The highest number of pit stops in a single lap.</summary>
    public int PitStopCountInBusiestLap { get; }

    /// <summary>The number of cars with the most common tyre strategy.</summary>
    public int CarCountWithCommonestStrategy { get; }

    /// <summary>The tyres that the winner used, in order, such as "Soft, Medium".</summary>
    public string WinningStrategy { get; }

    public string[] Strategies { get; }

    /// <summary>
    /// Shows whether an earlier pit stop gains a place. <c>All</c> is how often a car made its pit stop one lap before
    /// the car just ahead of it. <c>Won</c> is how often it was in front after both cars had stopped.
    /// </summary>
    public (int Won, int All) PlacesWonByPittingBeforeRival { get; private set; }

    /// <summary>
    /// Shows whether a later pit stop gains a place. <c>All</c> is how often a car made its pit stop one lap after
    /// the car just ahead of it. <c>Won</c> is how often it was in front after both cars had stopped.
    /// </summary>
    public (int Won, int All) PlacesWonByPittingAfterRival { get; private set; }

    private static string DescribeStrategy(RacingVehicle car) => string.Join(", ",
        car.stints.GetStintsForSession(SessionDetails.SessionType.Race).Select(stint => stint.tyreCompound));

    private void MeasureSuccessOfPitTiming(List<RacingVehicle> standings)
    {
        var carTimings = standings.Select(car => (
            Stops: car.timer.pitstopData.Select(pitStop => pitStop.lapNumber).ToArray(),
            Crossings: GetLapEndTimes(car))).ToArray();
        var laps = carTimings.Max(car => car.Crossings.Length);
        for (var lap = 2; lap + 2 <= laps; lap++)
        {
            // Sorts the cars by their order at the end of the previous lap. The loop below compares
            // neighbours of which one made its pit stop on this lap, and the other on the next lap.
            var order = carTimings.Where(car => car.Crossings.Length >= lap + 2).OrderBy(car => car.Crossings[lap - 2])
                .ToArray();
            foreach (var (ahead, behind) in order.Zip(order.Skip(1)))
            {
                if (behind.Crossings[lap - 2] - ahead.Crossings[lap - 2] > MaxSecondsBetweenRivals) continue;
                var hasOvertaken = behind.Crossings[lap + 1] < ahead.Crossings[lap + 1];
                if (HasPittedOnlyOnLap(behind, lap) && HasPittedOnlyOnLap(ahead, lap + 1))
                    PlacesWonByPittingBeforeRival = (PlacesWonByPittingBeforeRival.Won + (hasOvertaken ? 1 : 0),
                        PlacesWonByPittingBeforeRival.All + 1);
                if (HasPittedOnlyOnLap(ahead, lap) && HasPittedOnlyOnLap(behind, lap + 1))
                    PlacesWonByPittingAfterRival = (PlacesWonByPittingAfterRival.Won + (hasOvertaken ? 1 : 0),
                        PlacesWonByPittingAfterRival.All + 1);
            }

            bool HasPittedOnlyOnLap((int[] Stops, float[] Crossings) car, int pitStopLap) =>
                car.Stops.Contains(pitStopLap)
                && car.Stops.Count(pitStop => pitStop >= lap - 1 && pitStop <= lap + 2) == 1;
        }
    }

    /// <summary>The race time at which the car finished each lap, in seconds.</summary>
    private static float[] GetLapEndTimes(RacingVehicle car)
    {
        var time = 0f;
        return [.. car.timer.lapData.Select(lap => time += lap.time)];
    }
}
