/*
 * Keeps the car's stints in the order they began, so that the last entry is the one being driven.
 * StartNewStint appends an entry with the session type and the fitted compound at that moment, and
 * PostStintLapInfo then counts laps on it. Start has to run first, because it supplies the car
 * whose tyres are read and empties the list.
 */
namespace VLTShared;

/// <summary>The car's stints: one from the grid, one from every pit-lane exit.</summary>
public class SessionStints
{
    public enum ReasonForStint { RaceStart = 0, PitTyreThreadChange = 1, PitTyreChange = 2, PitRefuel = 3, None = 4 }

    public class SessionStintData
    {
        public ReasonForStint reasonForStint = ReasonForStint.None;
        public SessionDetails.SessionType sessionType = SessionDetails.SessionType.Race;
        public TyreSet.Compound tyreCompound = TyreSet.Compound.Soft;
        public int lapCount;
        public bool changedTyres;
    }

    private readonly List<SessionStintData> mStints = [];
    private RacingVehicle mVehicle = null!;

    public List<SessionStintData> stintsData => mStints;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mStints.Clear();
    }

    public void StartNewStint(ReasonForStint inReason, bool hasChangedTyres) => mStints.Add(new SessionStintData
    {
        reasonForStint = inReason,
        sessionType = RaceManager.instance.sessionManager.sessionType,
        tyreCompound = mVehicle.setup.tyreSet.GetCompound(),
        changedTyres = hasChangedTyres,
    });

    /// <summary>
    /// Needs a stint that has been started: on an empty list, the index from the end throws.
    /// </summary>
    public void PostStintLapInfo() => mStints[^1].lapCount++;

    public SessionStintData? GetCurrentStint() => mStints.Count > 0 ? mStints[^1] : null;

    public List<SessionStintData> GetStintsForSession(SessionDetails.SessionType inType) =>
        mStints.FindAll(stint => stint.sessionType == inType);

    /// <summary>
    /// Repeated compounds are merged, so stints on Soft, Medium and Soft give two entries.
    /// </summary>
    public List<TyreSet.Compound> CalculateAllTyresUsedInSession(SessionDetails.SessionType inType) =>
        [.. GetStintsForSession(inType).Select(stint => stint.tyreCompound).Distinct()];
}
