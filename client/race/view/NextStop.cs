/// <summary>The next chance of a car to come in: at the end of this lap or, once it has passed the way into the pits, of the next one.</summary>
public readonly struct NextStop(IRaceView race, ICarView car)
{
    private readonly int _lapsPassed = car.Orders?.HasPassedPits == true ? 1 : 0;

    /// <summary>At whose end it comes.</summary>
    public int Lap => car.Lap + 1 + _lapsPassed;

    /// <summary>Laps to that end.</summary>
    public float Way => 1 - car.LapProgress + _lapsPassed;

    /// <summary>What is still to drive on a new set. Whoever has been lapped drives as many laps less, and when the winner is home, nobody begins another one.</summary>
    public int LapsAfter => race.Flag == RaceFlag.Chequered ? -1 : race.LapCount - car.LapsBehindLeader - Lap;

    /// <summary>The car is on the track, and comes past the pits once more before its last lap.</summary>
    public bool IsOpen => car is { IsOut: false, HasFinished: false, IsInPitLane: false } && race.Flag != RaceFlag.Chequered
        && SessionStrategy.IsTimeToPit(Lap, race.LapCount, car.LapsBehindLeader);

    /// <summary>Laps by which the leader, whose way decides the weather, is further on. As a way it would change with every corner.</summary>
    private float Lead => car.LastLapTime > 0 ? (car.GapToLeader ?? 0) / car.LastLapTime : 0;

    /// <param name="laps">After the stop.</param>
    public float WaterAfter(float laps) => race.GetTrackWaterAt(Math.Min(1, (Lap + Lead + laps) / Math.Max(1, race.LapCount)));

    /// <summary>What the treads lose on so many laps after it.</summary>
    public TreadCosts TreadsAfter(int laps)
    {
        var stop = this;
        return TyrePlan.WaterOn(lap => TreadCosts.On(stop.WaterAfter(lap)), 0, laps);
    }
}
