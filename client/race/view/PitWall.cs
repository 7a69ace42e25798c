/// <summary>
/// What the team thinks of its cars' tyres. Buttons, displays and voices all ask here, most of them in every frame; it thinks anew when the
/// car has come some way, or drives otherwise.
/// </summary>
public sealed class PitWall(IRaceView race)
{
    private const int ThoughtsPerLap = 60;

    private readonly record struct Moment(ICarView Car, int Way, Compound Tyres, DrivingStyle Style, RaceFlag Flag, bool HasPassedPits);

    private readonly (Moment Moment, PitAdvice Advice)[] _thoughts = new (Moment, PitAdvice)[2];

    /// <param name="car">One of the player's.</param>
    public PitAdvice Advise(ICarView car)
    {
        var now = new Moment(car, (int)((car.Lap + car.LapProgress) * ThoughtsPerLap), car.Tyres, car.DrivingStyle, race.Flag, car.Orders!.HasPassedPits);
        ref var thought = ref _thoughts[car.CarOfTeam];
        if (thought.Moment != now) thought = (now, PitAdvice.For(race, car));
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
        (StringVariableParser.intValue1, StringVariableParser.stringValue1) = (stop.Lap, Localisation.Localise(TyreSet.GetNameKey(stop.Tyres)));
        return Localisation.Localise(Texts.RadioStayOut);
    }

    /// <summary>From which lap on the track wants these tyres. None where it does already.</summary>
    public static string? SayChange(IRaceView race, Compound tyres)
    {
        var (tread, now) = (TyreSet.GetTread(tyres), TreadCosts.On(race.TrackWater).Best);
        if (tread == now || race.Lap >= race.LapCount) return null;
        StringVariableParser.intValue1 = Enumerable.Range(race.Lap + 1, race.LapCount - race.Lap).MinBy(lap => TyrePlan.WaterOn(at => TreadCosts.On(race.GetTrackWaterAt(at / race.LapCount)), lap - 1, lap).LossOf(tread));
        StringVariableParser.stringValue1 = Localisation.Localise(TyreSet.GetNameKey(tyres));
        return Localisation.Localise(tread > now ? Texts.RadioGetsWetter : Texts.RadioGetsDrier);
    }

    public static PitAdvice For(IRaceView race, ICarView car)
    {
        var (own, lane, laps) = (car.Orders!, race.PitLane, LapsAfterStop(race, car));
        // Whoever attacks can drive more calmly: that costs tenths a lap, a stop ten seconds.
        var wear = Math.Min(own.GetWearPerLap(car.DrivingStyle), own.GetWearPerLap(DrivingStyle.Neutral));
        var (chance, work) = (ChanceOf(car), own.ExpectPitTime(tyres: true, repair: false));
        var plan = new TyrePlan(own.TyreOffer, own.GetTyreLaps, own.GetTyreTimeCost, Math.Max(1, laps), lap => WaterAfterStop(race, car, lap), lane, work);
        // The stop comes at the end of a lap: behind the last one there is nothing left to win.
        if (laps <= 0) return new(float.MinValue, chance, plan, null);
        var (lasts, left) = (1 / wear, car.TyreCondition / wear - WayToLine(car));
        var stay = plan.StayOut(car.Tyres, lasts, left);
        // Measured among the others: of stops for the last lap alone that promised less than that, three in four lost time, and a place.
        var haste = laps == 1 || car.Stops > 0 && lasts - left < 1.5f ? TyrePlan.WorthComingBack : 0;
        return new(stay.Seconds - haste - lane.CostFor(car) - work - PitForecast.WaitForCrew(race, car) - plan.SecondsFrom(0), chance, plan, stay.Laps < laps ? (chance + stay.Laps, plan.FirstFrom(stay.Laps)) : null);
    }

    /// <summary>What is still to drive on a new set. Whoever has been lapped drives as many laps less.</summary>
    public static int LapsAfterStop(IRaceView race, ICarView car) => race.LapCount - car.LapsBehindLeader - ChanceOf(car);

    private static int ChanceOf(ICarView car) => car.Lap + (car.Orders?.HasPassedPits == true ? 2 : 1);

    /// <summary>It is on the track, and will come past the pits once more.</summary>
    public static bool CanStop(IRaceView race, ICarView car) => car is { IsOut: false, HasFinished: false, IsInPitLane: false } && LapsAfterStop(race, car) >= 0;

    /// <summary>What the treads lose on so many laps behind the next chance to stop.</summary>
    public static TreadCosts TreadsAfterStop(IRaceView race, ICarView car, int laps) => TyrePlan.WaterOn(lap => TreadCosts.On(WaterAfterStop(race, car, lap)), 0, laps);

    private static float WaterAfterStop(IRaceView race, ICarView car, float laps) =>
        race.GetTrackWaterAt(Math.Min(1, race.Progress + (WayToLine(car) + laps) / Math.Max(1, race.LapCount)));

    /// <summary>Laps to the end of the one with the next chance to stop.</summary>
    private static float WayToLine(ICarView car) => 1 - car.LapProgress + (car.Orders?.HasPassedPits == true ? 1 : 0);
}
