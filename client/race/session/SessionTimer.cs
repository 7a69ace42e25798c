/// <summary>A car's lap times, and its gaps to other cars.</summary>
public sealed class SessionTimer
{
    public enum SectorStatus { NoStatus, Slower, DriverFastest, SessionFastest }

    public sealed class LapData
    {
        public readonly float[] sector = new float[sectorCount];

        /// <summary>The lap time in seconds; 0 until it is reported.</summary>
        public float time;
        public float gapToLeader;
        public int number, position;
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

    public void OnUpdate(RacingVehicle inVehicle)
    {
        var data = inVehicle.vehicleData;
        // Add each lap only once, even if the lap number falls and rises again because it was corrected.
        if (data.currentLap > mCurrentLap)
            lapData.Add(new()
            {
                number = mCurrentLap = data.currentLap, gapToLeader = gapToLeader,
                position = inVehicle.mStandingsPosition
            });
        // Fill in the lap time as soon as it is reported. In an online race, this is seconds after the lap was counted.
        if (lapData is [.., var last] && last.number == data.lastLap) last.time = data.lastLapTime;
    }
}
