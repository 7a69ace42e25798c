/// <summary>
/// A car's next chance to stop: at the end of this lap or, once it has passed the pit entry, of the next one.
/// </summary>
public readonly struct NextPitStop(IReadOnlyRace race, ICarView car)
{
    private readonly int _extraLapsBeforeStop = car.DriverOrderReceiver?.HasPassedPitEntry == true ? 1 : 0;

    /// <summary>The lap at whose end the car can stop.</summary>
    public int StopLap => car.CompletedLaps + 1 + _extraLapsBeforeStop;

    /// <summary>The distance from the car to its next chance to stop, in laps.</summary>
    public float DistanceInLaps => 1 - car.LapProgress + _extraLapsBeforeStop;

    /// <summary>
    /// Laps left to drive after the stop. A lapped car drives fewer laps than the
    /// leader, because no car begins another lap once the winner has finished.
    /// </summary>
    public int LapsAfterStop => race.Flag == RaceFlag.Chequered ? -1 : race.LapCount - car.LapsBehindLeader - StopLap;

    /// <summary>
    /// Whether the car can still stop: it is on the track, and passes the pits once more before its last lap.
    /// </summary>
    public bool IsOpen => car is { IsOutOfRace: false, HasFinished: false, IsInPitLane: false }
        && race.Flag != RaceFlag.Chequered
        && SessionStrategy.HasTimeToPit(StopLap, race.LapCount, car.LapsBehindLeader);

    /// <summary>
    /// How many laps the leader is ahead of the car. Needed for weather forecasts, which count the leader's
    /// laps. Calculated from the gap in seconds, because the gap in metres changes in every corner.
    /// </summary>
    private float GapToLeaderInLaps => car.LastLapTime > 0 ? (car.GapToLeader ?? 0) / car.LastLapTime : 0;

    /// <param name="laps">How many laps after the stop.</param>
    public float GetTrackWaterAfter(float laps) =>
        race.GetTrackWaterAtRaceProgress(Math.Min(1,
            (StopLap + GapToLeaderInLaps + laps) / Math.Max(1, race.LapCount)));

    /// <summary>
    /// How many seconds each kind of tread loses to water on the track during the given number of laps after the stop.
    /// </summary>
    public WrongTreadTimeLosses SumWetTrackTimeLossAfterStop(int laps)
    {
        var nextStop = this;
        return TyrePlan.SumTimeLossOverLaps(lap => WrongTreadTimeLosses.On(nextStop.GetTrackWaterAfter(lap)), 0, laps);
    }
}
