/// <summary>A car's laps and gaps.</summary>
public sealed class SessionTimer
{
    public enum SectorStatus { NoStatus, Slower, DriverFastest, SessionFastest }

    public sealed class LapData
    {
        public readonly float[] sector = new float[sectorCount];
        public float time, gapToLeader;
        public int position;
    }

    public sealed class PitstopData
    {
        public int lapNumber, entrancePosition, exitPosition;
        public float estimatedPitStopTime, pitlaneTime, stopTime;
        public bool isChangingTyres;
    }

    public const int sectorCount = 3;

    public float gapToLeader, gapToAhead, gapToBehind;
    public readonly List<LapData> lapData = [];
    private int mCurrentLap;
    private float mLapTime;

    public void OnUpdate(RacingVehicle inVehicle)
    {
        var data = inVehicle.vehicleData;
        // The clock by which news is shown may be set back a little: that begins no lap.
        if (data.currentLap < mCurrentLap) return;
        if (data.currentLap == mCurrentLap)
        {
            mLapTime = Math.Max(mLapTime, data.currentLapTime);
            return;
        }

        // The lap's own time, once it is known; what the running clock showed last can be half a second short.
        var time = data.lastLapTime > 0 ? data.lastLapTime : mLapTime;
        lapData.Add(new() { time = time, gapToLeader = gapToLeader, position = inVehicle.mStandingsPosition });
        (mCurrentLap, mLapTime) = (data.currentLap, 0);
    }
}
