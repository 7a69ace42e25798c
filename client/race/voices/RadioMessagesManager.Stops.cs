/// <summary>
/// Calls the cars to the pits. <see cref="PitWall"/> decides whether a stop is due; this
/// part sends the call, to one car at a time and while the player still has time to think.
/// </summary>
public sealed partial class RadioMessagesManager
{
    private const float WearMessageInterval = 5;

    /// <summary>
    /// Seconds that the player has to react to a call before the other car is called. One crew
    /// serves both cars, so whether the first car stops decides whether the second should.
    /// </summary>
    private const float AnswerSeconds = 4;

    /// <summary>The part of a lap in which a car can be called in for the end of that lap.</summary>
    private const float CallFrom = .3f, CallUntil = .8f;

    /// <summary>
    /// The car with the better tyres isn't called before this point of the lap,
    /// so that its team-mate can be called first even if it is a little behind.
    /// </summary>
    private const float CallSecondFrom = .45f;

    private static readonly Source[] AboutWear = [Source.TyreWearProblemsLow, Source.TyreWearProblemsVeryLow, Source.TyreWearProblemsZero];

    /// <summary>The calls to the pits that one car has received.</summary>
    private sealed class PitCalls
    {
        /// <summary>How many stops the car had made when the other values were set.</summary>
        public int Stops;

        /// <summary>Whether the car was called in to change its current tyres, and whether the reason for that no longer exists.</summary>
        public bool IsCalledIn, IsWithdrawn;

        /// <summary>The laps on which the car was last called in, and on which another tread was last recommended.</summary>
        public int CalledOn, AdvisedOn;
        public double CalledAt;
    }

    private (int Car, double Until) mPendingQuestion;

    private void WatchTyres(SessionManager session, ICarView own)
    {
        var (car, calls, advice) = (own.TeamCarIndex, mCars[own.TeamCarIndex].Calls, session.view.PitWall.Advise(own));
        if (calls.Stops != own.Stops)
        {
            (calls.Stops, calls.IsCalledIn, calls.AdvisedOn) = (own.Stops, false, 0);
            foreach (var source in AboutWear) mCars[car].Sent[(int)source] = false;
        }

        // A driver who can still reach the flag by driving more calmly is told so, but not on the last lap, when drivers are left alone.
        if (!mCars[car].Sent[(int)Source.CalmDown] && session.lap < session.lapCount && EndsShort(own.DrivingStyle) && own.Orders!.DrivingStyles.Any(style => !EndsShort(style)))
            ExecuteMessage(Source.CalmDown, car);

        // After the pit entry there is a whole lap left to think. A call just before it may have been missed, so it can be repeated.
        if (own.Orders?.HasPassedPits != false)
        {
            if (mTime < calls.CalledAt + 2 * AnswerSeconds) calls.IsCalledIn = false;
            return;
        }
        // If the reason for a call has gone and then comes back, the car is called again, but not on the same lap.
        calls.IsWithdrawn |= !advice.IsDue;
        if (calls.IsWithdrawn && calls.CalledOn != own.Lap) (calls.IsCalledIn, calls.IsWithdrawn) = (false, false);
        if (!advice.IsDue) return;
        if (mPendingQuestion.Car != car && mTime < mPendingQuestion.Until && OwnCar(session, mPendingQuestion.Car) is { IsGoingToPit: false }) return;

        // Having the wrong tyres matters more than how worn they are. One message about it per lap is enough.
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

    /// <summary>Holds back calls to the other car until the player has sent this one to the pits, or has had time to decide.</summary>
    private void Expect(int car) => mPendingQuestion = (car, mTime + AnswerSeconds);

    /// <summary>
    /// Calls a car in once per set of tyres, early enough for the player to think. Waiting until a tenth of the tyres is left would
    /// be too late: in short races, which wear out a set in two or three laps, that is only the case right before the pit entry.
    /// </summary>
    /// <param name="wrongTyres">The message that says why the tyres don't suit the track; null if they are only worn.</param>
    private void CallIn(SessionManager session, ICarView own, Source? wrongTyres, Compound needed)
    {
        var (car, calls) = (own.TeamCarIndex, mCars[own.TeamCarIndex].Calls);
        if (session.lap == session.lapCount || own.LapProgress is < CallFrom or > CallUntil || mBlockMessages || mTime < calls.CalledAt + WearMessageInterval) return;
        if (own.LapProgress < CallSecondFrom && IsMateWorseOff(session, own)) return;

        string text;
        // Tyres that last another lap needn't be changed yet, but a stop is cheap during
        // a safety-car phase, so point that out. The usual call comes later.
        if (own.LapProgress + own.TyreLaps > 2 && session.view.PitLane is var lane && lane.CostFor(own) < lane.UsualCost)
        {
            if (calls.CalledOn == own.Lap) return;
            text = Localisation.Localise(ChooseText(session.flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma));
        }
        else
        {
            if (calls.IsCalledIn) return;
            calls.IsCalledIn = true;
            text = wrongTyres is { } wrong ? CallForChange(session.view, needed, car) ?? Localisation.Localise(ChooseText(wrong)) : CallText(car);
        }
        (calls.CalledOn, calls.CalledAt) = (own.Lap, mTime);
        Expect(car);
        ShowMessage(Source.TyreWearProblemsLow, car, text);
    }

    private static string CallText(int car) => Localisation.Localise(car == 0 ? Texts.RadioCallIn : Texts.RadioCallInOther);

    /// <summary>
    /// The call for tyres that the track is only going to need later; null if it needs them already.
    /// It names that lap, but the car has to stop earlier, because its tyres don't last that long.
    /// </summary>
    private static string? CallForChange(IRaceView race, Compound needed, int car) => PitAdvice.SayChange(race, needed) is { } change ? $"{CallText(car)} {change}" : null;

    private bool IsMateWorseOff(SessionManager session, ICarView own) => OwnCar(session, 1 - own.TeamCarIndex) is { IsOut: false, IsGoingToPit: false, IsInPitLane: false } teamMate
        && teamMate.TyreLaps < own.TyreLaps && !mCars[teamMate.TeamCarIndex].Calls.IsCalledIn && session.view.PitWall.Advise(teamMate).IsDue;

    private static bool CanBeCalled(RacingVehicle vehicle) => vehicle.vehicleData is { isRetired: false, isEliminated: false } data
        && !data.IsGoingToPit() && !vehicle.pathController.IsOnPitlanePath();

    private static ICarView? OwnCar(SessionManager session, int car) => session.view.PlayersCars().FirstOrDefault(own => own.TeamCarIndex == car);

    /// <summary>Warns of worn tyres. A car that has been called in isn't warned again until nothing is left of them.</summary>
    private void WatchTyreWear(ICarView own)
    {
        var (left, calls) = (own.TyreCondition, mCars[own.TeamCarIndex].Calls);
        if (left > 0.1f || mTime < calls.CalledAt + WearMessageInterval || left > 0 && calls.IsCalledIn) return;
        (calls.IsCalledIn, calls.CalledAt) = (true, mTime);
        ExecuteMessage(left <= 0 ? Source.TyreWearProblemsZero : left <= 0.05f ? Source.TyreWearProblemsVeryLow : Source.TyreWearProblemsLow, own.TeamCarIndex);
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
    /// Points out a cheap stop behind a safety car to one of the two cars: of those that reach the pits in time and would
    /// gain by stopping, the one with the more worn tyres. A car that was called in at this very moment is left out.
    /// </summary>
    private void WatchFlag(SessionManager session)
    {
        var flag = session.flag;
        if (flag == mFlagCache) return;
        mFlagCache = flag;
        if (flag is not (SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar)) return;
        var (race, lane) = (session.view, session.view.PitLane);
        if (Game.instance.vehicleManager.GetPlayerVehicles().Where(CanBeCalled).Select(vehicle => OwnCar(session, vehicle.carID)).OfType<ICarView>()
            .Where(own => lane.CostFor(own) < lane.UsualCost && race.PitWall.Advise(own).IsDue
                && mTime > mCars[own.TeamCarIndex].Calls.CalledAt)
            .MinBy(own => own.TyreCondition) is not { TeamCarIndex: var car, Lap: var lap }) return;
        mCars[car].Calls.CalledOn = lap;
        Expect(car);
        ExecuteMessage(flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma, car);
    }
}
