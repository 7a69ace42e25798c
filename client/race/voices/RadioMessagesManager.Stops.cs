/// <summary>
/// Calls to the pits. Whether a stop is due the pit wall knows; here it is said, to one car after the other and while there is time to think
/// about it.
/// </summary>
public sealed partial class RadioMessagesManager
{
    private const float WearMessageInterval = 5;

    /// <summary>
    /// Seconds in which a call is answered before the other car gets its own: one crew serves both, and whether the second stop still pays is
    /// only known then.
    /// </summary>
    private const float AnswerTakes = 4;

    /// <summary>The part of a lap in which a car is called in at its end.</summary>
    private const float CallFrom = .3f, CallUntil = .8f;

    /// <summary>Who needs new tyres less lets his team-mate, who may be a little behind, be called first.</summary>
    private const float CallSecondFrom = .45f;

    private static readonly Source[] AboutWear = [Source.TyreWearProblemsLow, Source.TyreWearProblemsVeryLow, Source.TyreWearProblemsZero];

    /// <summary>What one car has heard about stopping.</summary>
    private sealed class PitCalls
    {
        /// <summary>With how many stops behind it the rest was said.</summary>
        public int Stops;

        /// <summary>The fitted set has to go.</summary>
        public bool IsCalledIn, IsWithdrawn;

        /// <summary>On these of its laps it was last called, and heard of a better tread.</summary>
        public int CalledOn, AdvisedOn;
        public double CalledAt;
    }

    private (int Car, double Until) mAsked;

    private void WatchTyres(SessionManager session, ICarView own)
    {
        var (car, calls, advice) = (own.CarOfTeam, mCars[own.CarOfTeam].Calls, session.view.PitWall.Advise(own));
        if (calls.Stops != own.Stops)
        {
            (calls.Stops, calls.IsCalledIn, calls.AdvisedOn) = (own.Stops, false, 0);
            foreach (var source in AboutWear) mCars[car].Sent[(int)source] = false;
        }

        // Whoever can still reach the flag by driving more calmly hears it, but on the last lap the drivers are left alone.
        if (!mCars[car].Sent[(int)Source.CalmDown] && session.lap < session.lapCount && EndsShort(own.DrivingStyle) && own.Orders!.DrivingStyles.Any(style => !EndsShort(style)))
            ExecuteMessage(Source.CalmDown, car);

        // Behind the way in there is a whole lap left to think. Who was busy with the other car until then hasn't heard a late call.
        if (own.Orders?.HasPassedPits != false)
        {
            if (mTime < calls.CalledAt + 2 * AnswerTakes) calls.IsCalledIn = false;
            return;
        }
        // Whoever was called in and has no reason to come any more needs another call when he has, but not on the same lap.
        calls.IsWithdrawn |= !advice.IsDue;
        if (calls.IsWithdrawn && calls.CalledOn != own.Lap) (calls.IsCalledIn, calls.IsWithdrawn) = (false, false);
        if (!advice.IsDue) return;
        if (mAsked.Car != car && mTime < mAsked.Until && OwnView(session, mAsked.Car) is { IsGoingToPit: false }) return;

        // How worn they are matters less than that they are the wrong ones. Once a lap is often enough to find the right ones.
        if (calls.AdvisedOn == own.Lap) return;
        var wrong = TyreAdvice(TyreSet.GetTread(own.Tyres), TyreSet.GetTread(advice.Tyres));
        if (wrong is { } news && !mCars[car].Sent[(int)news])
        {
            calls.AdvisedOn = own.Lap;
            Expect(car);
            ExecuteMessage(news, car, CallForChange(session.view, advice.Tyres, car));
            return;
        }
        CallIn(session, own, wrong, advice.Tyres);
        WatchTyreWear(own);

        bool EndsShort(DrivingStyle style) => advice.EndsShort(session.view, own, style);
    }

    /// <summary>The other car waits for this one's answer.</summary>
    private void Expect(int car) => mAsked = (car, mTime + AnswerTakes);

    /// <summary>
    /// In short races a set lasts two or three laps: its last tenth begins when the way into the pits is almost passed. Each set is therefore
    /// called in once, while there is time to think about it.
    /// </summary>
    /// <param name="wrongTyres">Why they have to go although there is much left of them.</param>
    private void CallIn(SessionManager session, ICarView own, Source? wrongTyres, Compound needed)
    {
        var (car, calls) = (own.CarOfTeam, mCars[own.CarOfTeam].Calls);
        if (session.lap == session.lapCount || own.LapProgress is < CallFrom or > CallUntil || mBlockMessages || mTime < calls.CalledAt + WearMessageInterval) return;
        if (own.LapProgress < CallSecondFrom && IsMateWorseOff(session, own)) return;

        string words;
        // Tyres that hold for another lap don't have to go, it is the slow field that makes their stop cheap. The call that they need comes later.
        if (own.LapProgress + own.TyreLaps > 2 && session.view.PitLane is var lane && lane.CostFor(own) < lane.UsualCost)
        {
            if (calls.CalledOn == own.Lap) return;
            words = Localisation.Localise(ChooseWords(session.flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma));
        }
        else
        {
            if (calls.IsCalledIn) return;
            calls.IsCalledIn = true;
            words = wrongTyres is { } wrong ? CallForChange(session.view, needed, car) ?? Localisation.Localise(ChooseWords(wrong)) : CallWords(car);
        }
        (calls.CalledOn, calls.CalledAt) = (own.Lap, mTime);
        Expect(car);
        Say(Source.TyreWearProblemsLow, car, words);
    }

    private static string CallWords(int car) => Localisation.Localise(car == 0 ? Texts.RadioCallIn : Texts.RadioCallInOther);

    /// <summary>
    /// Where the change is still to come nobody slips yet, or drives in the dry. The lap from which it counts is no reason to wait for it:
    /// the fitted tyres don't last until then.
    /// </summary>
    private static string? CallForChange(IRaceView race, Compound needed, int car) => PitAdvice.SayChange(race, needed) is { } change ? $"{CallWords(car)} {change}" : null;

    private bool IsMateWorseOff(SessionManager session, ICarView own) => OwnView(session, 1 - own.CarOfTeam) is { IsOut: false, IsGoingToPit: false, IsInPitLane: false } mate
        && mate.TyreLaps < own.TyreLaps && !mCars[mate.CarOfTeam].Calls.IsCalledIn && session.view.PitWall.Advise(mate).IsDue;

    private static bool CanBeCalled(RacingVehicle vehicle) => vehicle.vehicleData is { isRetired: false, isEliminated: false } data
        && !data.IsGoingToPit() && !vehicle.pathController.IsOnPitlanePath();

    private static ICarView? OwnView(SessionManager session, int car) => session.view.PlayersCars().FirstOrDefault(own => own.CarOfTeam == car);

    /// <summary>Whoever has been called in knows it, until there is nothing left of them. Where a stop doesn't pay any more, nobody asks for it.</summary>
    private void WatchTyreWear(ICarView own)
    {
        var (left, calls) = (own.TyreCondition, mCars[own.CarOfTeam].Calls);
        if (left > 0.1f || mTime < calls.CalledAt + WearMessageInterval || left > 0 && calls.IsCalledIn) return;
        (calls.IsCalledIn, calls.CalledAt) = (true, mTime);
        ExecuteMessage(left <= 0 ? Source.TyreWearProblemsZero : left <= 0.05f ? Source.TyreWearProblemsVeryLow : Source.TyreWearProblemsLow, own.CarOfTeam);
    }

    private static Source? TyreAdvice(Tread fitted, Tread needed) => (needed, fitted) switch
    {
        _ when needed == fitted => null,
        (Tread.HeavyTread, _) => Source.WrongTyresNeedWets,
        (Tread.LightTread, Tread.HeavyTread) => Source.WrongTyresNeedIntersFromWets,
        (Tread.LightTread, _) => Source.WrongTyresNeedInters,
        (_, Tread.LightTread) => Source.WrongTyresInters,
        (_, Tread.HeavyTread) => Source.WrongTyresWets,
        _ => null,
    };

    /// <summary>
    /// One of the two hears it: of those that reach the pits while it lasts, and win by a stop now, the one whose tyres are older.
    /// Who has been called in this very moment needn't hear it twice.
    /// </summary>
    private void WatchFlag(SessionManager session)
    {
        var flag = session.flag;
        if (flag == mFlagCache) return;
        mFlagCache = flag;
        if (flag is not (SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar)) return;
        var (race, lane) = (session.view, session.view.PitLane);
        if (Game.instance.vehicleManager.GetPlayerVehicles().Where(CanBeCalled).Select(vehicle => OwnView(session, vehicle.carID)).OfType<ICarView>()
            .Where(own => lane.CostFor(own) < lane.UsualCost && race.PitWall.Advise(own).IsDue
                && mTime > mCars[own.CarOfTeam].Calls.CalledAt)
            .MinBy(own => own.TyreCondition) is not { CarOfTeam: var car, Lap: var lap }) return;
        mCars[car].Calls.CalledOn = lap;
        Expect(car);
        ExecuteMessage(flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma, car);
    }
}
