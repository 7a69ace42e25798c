/// <summary>
/// What the team thinks of its cars' tyres. Buttons, displays and voices all ask here, most of them in every frame; it thinks anew when the
/// car has come some way, or drives otherwise, and changes its mind only for what makes a difference.
/// </summary>
public sealed class PitWall(IRaceView race)
{
    private const int ThoughtsPerLap = 60;

    private readonly record struct Moment(ICarView Car, int Way, Compound Tyres, DrivingStyle Style, RaceFlag Flag, bool HasPassedPits, bool IsBehindMate);

    private readonly (Moment Moment, PitAdvice Advice)[] _thoughts = new (Moment, PitAdvice)[2];

    /// <param name="car">One of the player's.</param>
    public PitAdvice Advise(ICarView car)
    {
        var now = new Moment(car, (int)((car.Lap + car.LapProgress) * ThoughtsPerLap), car.Tyres, car.DrivingStyle, race.Flag, car.Orders!.HasPassedPits, PitForecast.WaitForCrew(race, car) > 0);
        ref var thought = ref _thoughts[car.CarOfTeam];
        if (thought.Moment == now) return thought.Advice;
        var advice = PitAdvice.For(race, car);
        thought = (now, thought.Moment.Car == car && thought.Advice.IsAsGoodAs(advice) ? thought.Advice : advice);
        return thought.Advice;
    }
}

/// <summary>What to do with the tyres of one of the player's cars.</summary>
/// <param name="Wins">Seconds by which a stop at the next chance beats every later one, and none at all; below zero where it can wait.</param>
/// <param name="Chance">The lap at whose end it can come in.</param>
/// <param name="AfterStop">From there on, if it does.</param>
/// <param name="Later">The lap of the race at whose end it stops otherwise, and for what; none if it doesn't any more.</param>
public sealed record PitAdvice(float Wins, int Chance, TyrePlan AfterStop, (int Lap, Compound Tyres)? Later)
{
    /// <summary>Seconds. Whoever loses more by stopping now is told to wait.</summary>
    private const float Noticed = 2;

    /// <summary>The car loses more by driving on than by stopping at the next chance.</summary>
    public bool IsDue => Wins > TyrePlan.WorthAStop;

    public bool CanWait => Wins < -Noticed;

    /// <summary>Seconds. Way, wear and gaps are told at different moments: where two ways are equally good, now one seems better and now the other.</summary>
    private const float Sway = .5f;

    /// <summary>No reason to say anything else than before.</summary>
    public bool IsAsGoodAs(PitAdvice news) => Chance == news.Chance && MathF.Abs(Wins - news.Wins) < Sway && news.AfterStop.LossOf(Tyres) < Sway;

    /// <summary>For whoever stops at the next chance.</summary>
    public Compound Tyres => AfterStop.First;

    public bool NeedsOtherTread(ICarView car) => IsDue && TyreSet.GetTread(Tyres) != TyreSet.GetTread(car.Tyres);

    /// <summary>Laps. Before the last ones much can still change, and less than that nobody feels.</summary>
    private const float LastOnes = 2, Felt = .05f;

    /// <summary>It doesn't stop any more, and driven like this the fitted set is finished before the flag.</summary>
    public bool EndsShort(IRaceView race, ICarView car, DrivingStyle style)
    {
        var left = race.LapCount - car.LapsBehindLeader - car.Lap - car.LapProgress;
        return Later == null && !IsDue && !car.IsGoingToPit && left < LastOnes && car.TyreCondition / car.Orders!.GetWearPerLap(style) < left - Felt;
    }

    /// <summary>In the words of the pit wall.</summary>
    public string SayWait()
    {
        if (Later is not { } stop) return Localisation.Localise(Texts.RadioStayToFlag);
        return Localisation.With(Texts.RadioStayOut, stop.Lap, TyreSet.GetNameKey(stop.Tyres));
    }

    /// <summary>From which lap on the track wants these tyres. None where it does already.</summary>
    public static string? SayChange(IRaceView race, Compound tyres)
    {
        var (tread, now) = (TyreSet.GetTread(tyres), TreadCosts.On(race.TrackWater).Best);
        if (tread == now || race.Lap >= race.LapCount) return null;
        var from = Enumerable.Range(race.Lap + 1, race.LapCount - race.Lap).MinBy(lap => TyrePlan.WaterOn(at => TreadCosts.On(race.GetTrackWaterAt(at / race.LapCount)), lap - 1, lap).LossOf(tread));
        return Localisation.With(tread > now ? Texts.RadioGetsWetter : Texts.RadioGetsDrier, from, TyreSet.GetNameKey(tyres));
    }

    public static PitAdvice For(IRaceView race, ICarView car)
    {
        var (own, lane, stop) = (car.Orders!, race.PitLane, new NextStop(race, car));
        // Whoever attacks can drive more calmly: that costs tenths a lap, a stop ten seconds.
        var wear = Math.Min(own.GetWearPerLap(car.DrivingStyle), own.GetWearPerLap(DrivingStyle.Neutral));
        var work = own.ExpectPitTime(tyres: true, repair: false);
        var plan = new TyrePlan(own.TyreOffer, own.GetTyreLaps, own.GetTyreTimeCost, Math.Max(1, stop.LapsAfter), stop.WaterAfter, lane, work);
        // The stop comes at the end of a lap: behind the last one there is nothing left to win.
        if (stop.LapsAfter <= 0) return new(float.MinValue, stop.Lap, plan, null);
        var (lasts, left) = (1 / wear, car.TyreCondition / wear - stop.Way);
        var stay = plan.StayOut(car.Tyres, lasts, left);
        // Measured among the others: of stops for the last lap alone that promised less than that, three in four lost time, and a place.
        var haste = stop.LapsAfter == 1 || car.Stops > 0 && lasts - left < 1.5f ? TyrePlan.WorthComingBack : 0;
        var wins = stay.Seconds - haste - lane.CostFor(car) - work - PitForecast.WaitForCrew(race, car) - plan.SecondsFrom(0);
        return new(wins, stop.Lap, plan, stay.Laps < stop.LapsAfter ? (stop.Lap + stay.Laps, plan.FirstFrom(stay.Laps)) : null);
    }
}
