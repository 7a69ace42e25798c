using VLTShared;

namespace SimTool;

/// <summary>Measures how exciting a finished race was: how close the cars were, and what pit stops decided.</summary>
public sealed class RaceFigures
{
    /// <summary>The largest gap in seconds between two cars at which their pit stops can still decide which of them is ahead.</summary>
    private const float Rivals = 2.5f;

    public RaceFigures(HeadlessRace race)
    {
        var standings = race.Session.standings;
        var winner = standings[0];
        var finishers = standings.Where(car => !car.behaviourManager.isOutOfRace).ToArray();
        float Gap(int place) => finishers.Length < place ? float.NaN : finishers[place - 1].timer.sessionTime - winner.timer.sessionTime;

        GapToTenth = Gap(10);
        GapToLast = Gap(finishers.Length);
        PairsWithinASecond = Enumerable.Range(2, Math.Max(finishers.Length - 1, 0)).Count(place => Gap(place) - Gap(place - 1) < 1);
        WinningPlan = Plan(winner);
        Plans = [.. finishers.Select(Plan)];
        var stops = standings.SelectMany(car => car.timer.pitstopData).Select(stop => stop.lapNumber).ToArray();
        StopsAtOnce = stops.CountBy(lap => lap).Select(lap => lap.Value).DefaultIfEmpty().Max();
        CarsOnOnePlan = Plans.CountBy(plan => plan).Select(plan => plan.Value).DefaultIfEmpty().Max();
        IsFirstLapFastest = race.Session.GetVehicleWithFastestLap()?.timer.lapOfFastestTime == 1;
        CompareStops(standings);
    }

    public float GapToTenth { get; }
    public float GapToLast { get; }
    public int PairsWithinASecond { get; }
    public bool IsFirstLapFastest { get; }

    /// <summary>The highest number of pit stops in a single lap.</summary>
    public int StopsAtOnce { get; }

    /// <summary>The number of cars with the most common tyre strategy.</summary>
    public int CarsOnOnePlan { get; }

    /// <summary>The tyres that the winner used, in order, such as "Soft, Medium".</summary>
    public string WinningPlan { get; }

    public string[] Plans { get; }

    /// <summary>
    /// How often the car behind in a close pair pitted a lap before
    /// the car ahead, and how often it was in front afterwards.
    /// </summary>
    public (int Won, int All) StoppedBefore { get; private set; }

    public (int Won, int All) StoppedAfter { get; private set; }

    private static string Plan(RacingVehicle car) => string.Join(", ",
        car.stints.GetStintsForSession(SessionDetails.SessionType.Race).Select(stint => stint.tyreCompound));

    private void CompareStops(List<RacingVehicle> standings)
    {
        var cars = standings.Select(car => (Stops: car.timer.pitstopData.Select(stop => stop.lapNumber).ToArray(), Crossings: Crossings(car))).ToArray();
        var laps = cars.Max(car => car.Crossings.Length);
        for (var lap = 2; lap + 2 <= laps; lap++)
        {
            // The order at the end of the lap before the first of the two stops.
            var order = cars.Where(car => car.Crossings.Length >= lap + 2).OrderBy(car => car.Crossings[lap - 2]).ToArray();
            foreach (var (ahead, behind) in order.Zip(order.Skip(1)))
            {
                if (behind.Crossings[lap - 2] - ahead.Crossings[lap - 2] > Rivals) continue;
                var hasWon = behind.Crossings[lap + 1] < ahead.Crossings[lap + 1];
                if (StopsOnly(behind, lap) && StopsOnly(ahead, lap + 1))
                    StoppedBefore = (StoppedBefore.Won + (hasWon ? 1 : 0), StoppedBefore.All + 1);
                if (StopsOnly(ahead, lap) && StopsOnly(behind, lap + 1))
                    StoppedAfter = (StoppedAfter.Won + (hasWon ? 1 : 0), StoppedAfter.All + 1);
            }

            bool StopsOnly((int[] Stops, float[] Crossings) car, int onLap) =>
                car.Stops.Contains(onLap) && car.Stops.Count(stop => stop >= lap - 1 && stop <= lap + 2) == 1;
        }
    }

    /// <summary>The race time at which the car finished each lap, in seconds.</summary>
    private static float[] Crossings(RacingVehicle car)
    {
        var time = 0f;
        return [.. car.timer.lapData.Select(lap => time += lap.time)];
    }
}
