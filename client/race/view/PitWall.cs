/// <summary>
/// The team's advice on when its cars should change tyres, for buttons, displays and radio. Most of them ask in every frame, so the
/// advice is only worked out again when the car has moved on or its situation has changed, and only replaced if it really differs.
/// </summary>
public sealed class PitWall(IRaceView race)
{
    private const int ThoughtsPerLap = 60;

    private readonly record struct CarSnapshot(ICarView Car, int Way, Compound Tyres, DrivingStyle Style, RaceFlag Flag, bool HasPassedPits, bool IsBehindMate);

    private readonly (CarSnapshot Moment, PitAdvice Advice)[] _thoughts = new (CarSnapshot, PitAdvice)[2];

    /// <param name="car">One of the player's.</param>
    public PitAdvice Advise(ICarView car)
    {
        var now = new CarSnapshot(car, (int)((car.Lap + car.LapProgress) * ThoughtsPerLap), car.Tyres, car.DrivingStyle, race.Flag, car.Orders!.HasPassedPits, PitForecast.WaitForCrew(race, car) > 0);
        ref var thought = ref _thoughts[car.TeamCarIndex];
        if (thought.Moment == now) return thought.Advice;
        var advice = PitAdvice.For(race, car);
        thought = (now, thought.Moment.Car == car && thought.Advice.IsAsGoodAs(advice) ? thought.Advice : advice);
        return thought.Advice;
    }
}

/// <summary>Advice about the tyres of one of the player's cars: whether and when to change them, and for which ones.</summary>
/// <param name="Wins">Seconds gained by stopping at the next chance instead of later or never; negative if the stop can wait.</param>
/// <param name="Chance">The lap at whose end the car can stop next.</param>
/// <param name="AfterStop">The tyre plan for the time after that stop.</param>
/// <param name="Later">If the car doesn't stop then: the lap at whose end it stops instead, and for which tyres; null if it doesn't stop again.</param>
public sealed record PitAdvice(float Wins, int Chance, TyrePlan AfterStop, (int Lap, Compound Tyres)? Later)
{
    /// <summary>A driver who would lose more than this many seconds by stopping now is told to wait.</summary>
    private const float Noticed = 2;

    /// <summary>Whether the car loses more by driving on than by stopping at the next chance.</summary>
    public bool IsDue => Wins > TyrePlan.WorthAStop;

    public bool CanWait => Wins < -Noticed;

    /// <summary>
    /// The number of seconds by which new advice must differ to replace the old one. Distance, wear and gaps are
    /// reported at different moments, so without this limit the advice would change back and forth.
    /// </summary>
    private const float Hysteresis = .5f;

    /// <summary>Whether this advice can stay because the new one makes no difference.</summary>
    public bool IsAsGoodAs(PitAdvice news) => Chance == news.Chance && MathF.Abs(Wins - news.Wins) < Hysteresis && news.AfterStop.LossOf(Tyres) < Hysteresis;

    /// <summary>The tyres to fit if the car stops at the next chance.</summary>
    public Compound Tyres => AfterStop.First;

    public bool NeedsOtherTread(ICarView car) => IsDue && TyreSet.GetTread(Tyres) != TyreSet.GetTread(car.Tyres);

    /// <summary>
    /// A driver whose tyres won't last to the finish is only warned in the last laps (this many), because much
    /// can change before, and only if the tyres miss more than this part of a lap.
    /// </summary>
    private const float LastOnes = 2, Felt = .05f;

    /// <summary>Whether the car won't stop again, although its tyres don't last to the finish in this driving style.</summary>
    public bool EndsShort(IRaceView race, ICarView car, DrivingStyle style)
    {
        var left = race.LapCount - car.LapsBehindLeader - car.Lap - car.LapProgress;
        return Later == null && !IsDue && !car.IsGoingToPit && left < LastOnes && car.TyreCondition / car.Orders!.GetWearPerLap(style) < left - Felt;
    }

    /// <summary>The advice not to stop yet, as a sentence for the player.</summary>
    public string SayWait()
    {
        if (Later is not { } stop) return Localisation.Localise(Texts.RadioStayToFlag);
        return Localisation.Format(Texts.RadioStayOut, stop.Lap, TyreSet.GetNameKey(stop.Tyres));
    }

    /// <summary>A sentence that says from which lap on the track needs these tyres; null if it already does.</summary>
    public static string? SayChange(IRaceView race, Compound tyres)
    {
        var (tread, now) = (TyreSet.GetTread(tyres), TreadCosts.On(race.TrackWater).Best);
        if (tread == now || race.Lap >= race.LapCount) return null;
        var from = Enumerable.Range(race.Lap + 1, race.LapCount - race.Lap).MinBy(lap => TyrePlan.WaterOn(at => TreadCosts.On(race.GetTrackWaterAt(at / race.LapCount)), lap - 1, lap).LossOf(tread));
        return Localisation.Format(tread > now ? Texts.RadioGetsWetter : Texts.RadioGetsDrier, from, TyreSet.GetNameKey(tyres));
    }

    public static PitAdvice For(IRaceView race, ICarView car)
    {
        var (orders, lane, stop) = (car.Orders!, race.PitLane, new NextStop(race, car));
        // Assumes no more wear than in the neutral style: a driver who attacks can change to that
        // style, which costs some tenths of a second per lap, while a stop costs about ten seconds.
        var wear = Math.Min(orders.GetWearPerLap(car.DrivingStyle), orders.GetWearPerLap(DrivingStyle.Neutral));
        var work = orders.ExpectPitTime(tyres: true, repair: false);
        var plan = new TyrePlan(orders.TyreOffer, orders.GetTyreLaps, orders.GetTyreTimeCost, Math.Max(1, stop.LapsAfter), stop.WaterAfter, lane, work);
        // Stops come at the end of a lap, and after the last lap there is nothing left to gain.
        if (stop.LapsAfter <= 0) return new(float.MinValue, stop.Lap, plan, null);
        var (lasts, left) = (1 / wear, car.TyreCondition / wear - stop.Way);
        var stay = plan.StayOut(car.Tyres, lasts, left);
        // Tested in full races: of the stops for a single last lap that promised a smaller gain, three in four lost time and a place.
        var haste = stop.LapsAfter == 1 || car.Stops > 0 && lasts - left < 1.5f ? TyrePlan.WorthComingBack : 0;
        var wins = stay.Seconds - haste - lane.CostFor(car) - work - PitForecast.WaitForCrew(race, car) - plan.SecondsFrom(0);
        return new(wins, stop.Lap, plan, stay.Laps < stop.LapsAfter ? (stop.Lap + stay.Laps, plan.FirstFrom(stay.Laps)) : null);
    }
}
