/// <summary>
/// This part of the class calls the player's cars to the pits when <see cref="PitAdvisor"/> says that a stop
/// is due. It calls only one car at a time, and early enough for the player to decide what to do.
/// </summary>
public sealed partial class RadioMessagesManager
{
    private const float SecondsBetweenWearMessages = 5;

    /// <summary>
    /// After one car has been called to the pits, the player has this many seconds to decide before the other car is
    /// called. One crew serves both cars, so whether the second car should stop depends on whether the first one does.
    /// </summary>
    private const float PlayerReactionSeconds = 4;

    /// <summary>Between these points of a lap, from 0 to 1, a car can be called in at the end of that lap.</summary>
    private const float MinLapProgressForPitCall = .3f, MaxLapProgressForPitCall = .8f;

    /// <summary>
    /// If both cars should stop for new tyres, the one with the less worn tyres isn't
    /// called to the pits before this point of the lap, from 0 to 1. This leaves time
    /// to call the other car first, even if it is a little behind on the track.
    /// </summary>
    private const float MinLapProgressForLessUrgentPitCall = .45f;

    private static readonly Source[] TyreWearMessages =
        [Source.TyreWearProblemsLow, Source.TyreWearProblemsVeryLow, Source.TyreWearProblemsZero];

    /// <summary>The calls to the pits that one car has received.</summary>
    private sealed class PitStopCallHistory
    {
        /// <summary>
        /// The number of pit stops that the car had made at the last check of its tyres. If the car has
        /// made another stop since then, it has new tyres and can be called to the pits again.
        /// </summary>
        public int PitStopCount;

        /// <summary>
        /// Whether the car was called in to change its current tyres,
        /// and whether the reason for this call no longer exists.
        /// </summary>
        public bool IsCalledIn, IsCallReasonGone;

        /// <summary>
        /// The laps on which the car was last called in, and on which another tread was last recommended.
        /// </summary>
        public int LapOfLatestPitCall, LatestWrongTyresMessageLap;
        public double TimeOfLatestPitCall;
    }

    private (int Car, double Until) _pendingPitStopDecision;

    private void SendTyreMessages(SessionManager session, ICarView own)
    {
        var car = own.TeamCarIndex;
        var pitCallHistory = mCars[own.TeamCarIndex].ReceivedPitCalls;
        var advice = session.view.PitAdvisor.GetAdvice(own);
        if (pitCallHistory.PitStopCount != own.PitStopCount)
        {
            pitCallHistory.PitStopCount = own.PitStopCount;
            pitCallHistory.IsCalledIn = false;
            pitCallHistory.LatestWrongTyresMessageLap = 0;
            foreach (var source in TyreWearMessages) mCars[car].Sent[(int)source] = false;
        }

        // Unless it is the last lap, tell a driver if his tyres will only last to the finish if he drives more calmly.
        if (!mCars[car].Sent[(int)Source.ChooseCalmerStyle] && session.lap < session.lapCount
            && IsStyleTooHardOnTyres(own.DrivingStyle)
            && own.DriverOrderReceiver!.DrivingStyles.Any(style => !IsStyleTooHardOnTyres(style)))
            ExecuteMessage(Source.ChooseCalmerStyle, car);

        // Don't call a car that has just passed the pit entry. If it was
        // called shortly before, allow another call on the next lap.
        if (own.DriverOrderReceiver?.HasPassedPitEntry != false)
        {
            if (mTime < pitCallHistory.TimeOfLatestPitCall + 2 * PlayerReactionSeconds)
                pitCallHistory.IsCalledIn = false;
            return;
        }
        // If the reason for a call disappears and comes back later, call the car again, but not on the same lap.
        pitCallHistory.IsCallReasonGone |= !advice.IsStopDue;
        if (pitCallHistory.IsCallReasonGone && pitCallHistory.LapOfLatestPitCall != own.CompletedLaps)
        {
            pitCallHistory.IsCalledIn = false;
            pitCallHistory.IsCallReasonGone = false;
        }
        if (!advice.IsStopDue) return;
        if (_pendingPitStopDecision.Car != car && mTime < _pendingPitStopDecision.Until
            && FindPlayerCar(session, _pendingPitStopDecision.Car) is { IsGoingToPit: false })
            return;

        // First check whether the car has the wrong kind of tyres,
        // because that matters more than wear. Say so only once per lap.
        if (pitCallHistory.LatestWrongTyresMessageLap == own.CompletedLaps) return;
        var tyreMessage = FindTyreAdvice(TyreSet.GetTread(own.Tyres), TyreSet.GetTread(advice.Tyres));
        if (tyreMessage is { } newMessage && !mCars[car].Sent[(int)newMessage])
        {
            pitCallHistory.LatestWrongTyresMessageLap = own.CompletedLaps;
            DelayTeamMatesPitCall(car);
            ExecuteMessage(newMessage, car, GetTyreChangeCallText(session.view, advice, car));
            return;
        }
        CallToPits(session, own, tyreMessage, advice);
        WarnAboutTyreWear(own);

        bool IsStyleTooHardOnTyres(DrivingStyle style) => advice.AreTyresTooWornToFinish(session.view, own, style);
    }

    /// <summary>
    /// Holds back calls to the other car until the player has sent this one to the pits, or has had time to decide.
    /// </summary>
    private void DelayTeamMatesPitCall(int car) => _pendingPitStopDecision = (car, mTime + PlayerReactionSeconds);

    /// <summary>
    /// Calls a car to the pits, once for each set of tyres and early enough for the
    /// player to think. In short races, tyres only last two or three laps. A call that
    /// waited until they are almost worn out would often come right before the pit entry.
    /// </summary>
    /// <param name="wrongTyresMessage">
    /// The message that says why the tyres don't suit the track; null if they are only worn.
    /// </param>
    private void CallToPits(SessionManager session, ICarView own, Source? wrongTyresMessage, PitAdvice advice)
    {
        var car = own.TeamCarIndex;
        var pitCallHistory = mCars[own.TeamCarIndex].ReceivedPitCalls;
        if (session.lap == session.lapCount
            || own.LapProgress is < MinLapProgressForPitCall or > MaxLapProgressForPitCall
            || mBlockMessages || mTime < pitCallHistory.TimeOfLatestPitCall + SecondsBetweenWearMessages)
            return;
        if (own.LapProgress < MinLapProgressForLessUrgentPitCall && AreTeamMateTyresWorse(session, own)) return;

        string text;
        // If the tyres last another lap, only mention that a pit stop costs less time during the safety-car
        // phase. Don't mark the car as called in, so that it can be called again when its tyres are worn.
        if (own.LapProgress + own.TyreLapsLeft > 2 && session.view.PitLane is var pitLaneTimeLoss
            && pitLaneTimeLoss.GetPitLaneLossSeconds(own) < pitLaneTimeLoss.UsualLossSeconds)
        {
            if (pitCallHistory.LapOfLatestPitCall == own.CompletedLaps) return;
            text = Localisation.Localise(ChooseText(session.flag == SessionManager.Flag.SafetyCar
                ? Source.SafetyCarDilemma
                : Source.VSCDilemma));
        }
        else
        {
            if (pitCallHistory.IsCalledIn) return;
            pitCallHistory.IsCalledIn = true;
            text = wrongTyresMessage is { } tyreChangeMessage
                ? GetTyreChangeCallText(session.view, advice, car)
                ?? Localisation.Localise(ChooseText(tyreChangeMessage))
                : GetPitCallText(car);
        }
        pitCallHistory.LapOfLatestPitCall = own.CompletedLaps;
        pitCallHistory.TimeOfLatestPitCall = mTime;
        DelayTeamMatesPitCall(car);
        ShowMessage(Source.TyreWearProblemsLow, car, text);
    }

    private static string GetPitCallText(int car) =>
        Localisation.Localise(car == 0 ? Texts.RadioCallIn : Texts.RadioCallInOther);

    /// <summary>
    /// Returns the text that calls a car to the pits for tyres that don't suit the track yet, and that explains the
    /// choice. Null if the tyres already suit the track: the usual text is enough then.
    /// </summary>
    private static string? GetTyreChangeCallText(IReadOnlyRace race, PitAdvice advice, int car) =>
        advice.DescribeWhenTyresSuitTrack(race) is { } change
            ? $"{GetPitCallText(car)} {change}"
            : null;

    private bool AreTeamMateTyresWorse(SessionManager session, ICarView own) =>
        FindPlayerCar(session, 1 - own.TeamCarIndex) is
            { IsOutOfRace: false, IsGoingToPit: false, IsInPitLane: false } teamMate
        && teamMate.TyreLapsLeft < own.TyreLapsLeft && !mCars[teamMate.TeamCarIndex].ReceivedPitCalls.IsCalledIn
        && session.view.PitAdvisor.GetAdvice(teamMate).IsStopDue;

    private static bool CanBeCalledToPits(RacingVehicle vehicle) => vehicle.vehicleData is
            { isRetired: false, isEliminated: false } data
        && !data.IsGoingToPit() && !vehicle.pathController.IsOnPitlanePath();

    private static ICarView? FindPlayerCar(SessionManager session, int car) =>
        session.view.GetPlayersCars().FirstOrDefault(own => own.TeamCarIndex == car);

    /// <summary>
    /// Warns the player that a car's tyres are worn. If the car has already been called
    /// to the pits, warns him only once the tyres are completely worn out.
    /// </summary>
    private void WarnAboutTyreWear(ICarView own)
    {
        var left = own.TyreCondition;
        var pitCallHistory = mCars[own.TeamCarIndex].ReceivedPitCalls;
        if (left > 0.1f || mTime < pitCallHistory.TimeOfLatestPitCall + SecondsBetweenWearMessages
            || (left > 0 && pitCallHistory.IsCalledIn))
            return;
        pitCallHistory.IsCalledIn = true;
        pitCallHistory.TimeOfLatestPitCall = mTime;
        var message = left <= 0 ? Source.TyreWearProblemsZero
            : left <= 0.05f ? Source.TyreWearProblemsVeryLow
            : Source.TyreWearProblemsLow;
        ExecuteMessage(message, own.TeamCarIndex);
    }

    private static Source? FindTyreAdvice(Tread fittedTread, Tread neededTread) => (neededTread, fittedTread) switch
    {
        _ when neededTread == fittedTread => null,
        (Tread.HeavyTread, _) => Source.WrongTyresNeedWets,
        (Tread.LightTread, Tread.HeavyTread) => Source.WrongTyresNeedIntersFromWets,
        (Tread.LightTread, _) => Source.WrongTyresNeedInters,
        (_, Tread.LightTread) => Source.WrongTyresInters,
        (_, Tread.HeavyTread) => Source.WrongTyresWets,
        _ => null,
    };

    /// <summary>
    /// When a safety-car phase begins, tells the player that a pit stop now costs less time. Only one of his
    /// cars gets this message. If both cars would gain from a stop, it is the one with the more worn tyres.
    /// </summary>
    private void PointOutCheapPitStop(SessionManager session)
    {
        var flag = session.flag;
        if (flag == mFlagCache) return;
        mFlagCache = flag;
        if (flag is not (SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar)) return;
        var race = session.view;
        var pitLaneTimeLoss = session.view.PitLane;
        if (Game.instance.vehicleManager.GetPlayerVehicles().Where(CanBeCalledToPits)
                .Select(vehicle => FindPlayerCar(session, vehicle.carID)).OfType<ICarView>()
                .Where(own => pitLaneTimeLoss.GetPitLaneLossSeconds(own) < pitLaneTimeLoss.UsualLossSeconds
                    && race.PitAdvisor.GetAdvice(own).IsStopDue
                    && mTime > mCars[own.TeamCarIndex].ReceivedPitCalls.TimeOfLatestPitCall)
                .MinBy(own => own.TyreCondition) is not { TeamCarIndex: var car, CompletedLaps: var lap })
            return;
        mCars[car].ReceivedPitCalls.LapOfLatestPitCall = lap;
        DelayTeamMatesPitCall(car);
        ExecuteMessage(flag == SessionManager.Flag.SafetyCar ? Source.SafetyCarDilemma : Source.VSCDilemma, car);
    }
}
