/*
 * Tracks the progress of a race event through its list of sessions. CalculateEventDate adds the
 * race, and the weather methods then need that session to exist. For each session the order of
 * calls is OnSessionStart, which works out the next position, OnSessionEnd, which stores the
 * results, and GoToNextSession, which moves to that position. The pointers are indexes into the
 * whole session list, while the session IDs count within the sessions of one type.
 */
namespace VLTShared;

/// <summary>One session of a race event: qualifying or the race itself.</summary>
public class SessionDetails
{
    public enum SessionType
    {
        Qualifying,
        Race,
    }

    internal DateTime mSessionDateTime;
    internal SessionType mSessionType;
    internal bool mHasEnded;
    internal readonly SessionWeatherDetails mSessionWeather = new();

    public DateTime sessionDateTime => mSessionDateTime;
    public SessionType sessionType => mSessionType;
    public bool hasEnded => mHasEnded;

    /// <summary>Whether the session is only calculated and not driven. It then has no safety car.</summary>
    public bool isSessionSimulated { get; set; }

    public int tvAudience => 0;
    public int attendence => 0;
    public SessionWeatherDetails sessionWeather => mSessionWeather;

    /// <summary>
    /// Generates the clouds before the first weather update, so the update runs on a weather that
    /// is already set up.
    /// </summary>
    public void Setup()
    {
        mSessionWeather.GenerateCloudsForDrySession();
        mSessionWeather.SimulationUpdate(0);
    }

    public void SetSessionDateTime(DateTime date) => mSessionDateTime = date;

    public void SetSessionType(SessionType type) => mSessionType = type;

    /// <summary>
    /// Marks the session as finished, which makes the GetNext...ActiveSession methods of the event
    /// skip it.
    /// </summary>
    public void OnSessionEnd() => mHasEnded = true;
}

/// <summary>A race event: its sessions, the current one, and their results.</summary>
public class RaceEventDetails
{
    public List<SessionDetails> sessions = [];
    public RaceEventResults results = new();
    public Circuit circuit = new();

    /// <summary>
    /// The ID starts again at 0 when qualifying gives way to the race, but the pointer runs on.
    /// With one qualifying session and one race, the race has ID 0 and pointer 1.
    /// </summary>
    internal int mSessionID, mNextSessionID;
    internal bool mIsEventEnding, mHasEventEnded;
    internal int mSessionPointer, mNextSessionPointer;
    private int[] mPlayerDriverIDs = new int[2];

    public int sessionID => mSessionID;

    public int sessionIDForUI => mSessionID + 1;

    public bool isEventEnding => mIsEventEnding;

    public bool hasEventEnded => mHasEventEnded;

    public SessionDetails currentSession => sessions[mSessionPointer];

    /// <summary>
    /// Limited to the last session, because the next pointer runs past the end of the list once the
    /// last session has started. The list must not be empty.
    /// </summary>
    public SessionDetails nextSession => sessions[Math.Min(mNextSessionPointer, sessions.Count - 1)];

    public SessionDetails? previousSession => mSessionPointer > 0 ? sessions[mSessionPointer - 1] : null;

    public List<SessionDetails> qualifyingSessions => GetSessions(SessionDetails.SessionType.Qualifying);

    public List<SessionDetails> raceSessions => GetSessions(SessionDetails.SessionType.Race);

    /// <summary>
    /// Adds the event's only race. It always takes place today, so the week and the year are ignored.
    /// </summary>
    public void CalculateEventDate(int inWeekNumber, int inYear)
    {
        var session = new SessionDetails();
        session.Setup();
        session.SetSessionType(SessionDetails.SessionType.Race);
        // Takes the time from the clock of the simulation context and not from the system
        // directly, so the supplier of that clock decides the date.
        session.SetSessionDateTime(SimContext.Current.Clock.GetLocalNow().DateTime);
        sessions.Add(session);
    }

    public void SetWetWeather(MSG_Wrapper_SetupDesignDataConfig inSimulationSetupConfig)
    {
        foreach (var session in sessions)
        {
            // A curve of -1 stands for dry weather in all sessions. Otherwise each session reads
            // its curve from the same configuration.
            if (inSimulationSetupConfig.weatherCurve == -1)
                session.sessionWeather.ResetWeather();
            else
                session.sessionWeather.SetWeatherCurve(inSimulationSetupConfig);
        }
    }

    /// <summary>
    /// Session 0 is the race that CalculateEventDate adds, so the race index alone decides: a
    /// negative one resets the weather, and 0 or more selects that curve.
    /// </summary>
    public void SetWetWeather(int inQualifyingWeatherCurveIndex, int inRaceWeatherCurveIndex) =>
        SetWeatherForSession(0, inRaceWeatherCurveIndex >= 0, inRaceWeatherCurveIndex);

    /// <summary>
    /// A coin flip decides between reset weather and a wet session; the -1 then leaves the choice
    /// of curve to chance.
    /// </summary>
    public void SetWetWeather() => SetWeatherForSession(0, SimRandomUtility.GetCoinFlip(), -1);

    public void SetWeatherForSession(int inSessionIndex, bool isWet, int inWeatherCurveIndex)
    {
        var weather = sessions[inSessionIndex].sessionWeather;
        if (!isWet)
            weather.ResetWeather();
        else if (inWeatherCurveIndex < 0)
            weather.SelectRandomWeatherCurve();
        else
            weather.SelectWeatherCurve(inWeatherCurveIndex);
    }

    public void ResetWeather()
    {
        foreach (var session in sessions) session.sessionWeather.ResetWeather();
    }

    public void OnSessionStart() => PrepareForNextSession();

    /// <summary>
    /// Call once per session, since each call moves the next pointer on by one. With a single race,
    /// the next ID becomes 1, which reaches the race count of 1, so the event is marked as ending
    /// while its last session still runs.
    /// </summary>
    public void PrepareForNextSession()
    {
        mNextSessionID = mSessionID + 1;
        mNextSessionPointer++;

        if (currentSession.sessionType == SessionDetails.SessionType.Race)
        {
            if (mNextSessionID >= raceSessions.Count) mIsEventEnding = true;
        }
        else if (mNextSessionID >= qualifyingSessions.Count)
        {
            // After the last qualifying session the following one becomes the race, and the ID
            // restarts for the new type.
            nextSession.SetSessionType(SessionDetails.SessionType.Race);
            mNextSessionID = 0;
        }
    }

    public void OnSessionEnd()
    {
        // The results are filed under the type of the current session, so this must happen before
        // GoToNextSession moves the pointer.
        results.PostSessionResults();
        currentSession.OnSessionEnd();
    }

    public void GoToNextSession()
    {
        // The pointer stays on the last session, so currentSession remains valid after the event.
        // Only the ID goes on, and reaching the race count with it marks the event as ended.
        if (mSessionPointer < sessions.Count - 1) mSessionPointer++;
        mSessionID = mNextSessionID;
        if (currentSession.sessionType == SessionDetails.SessionType.Race && mSessionID >= raceSessions.Count)
        {
            mHasEventEnded = true;
        }
    }

    /// <summary>
    /// Unfinished qualifying sessions come before unfinished races, whatever their order in the
    /// list. The result is null when all have ended.
    /// </summary>
    public SessionDetails? GetNextActiveSession() => GetNextQualifyingActiveSession() ?? GetNextRaceActiveSession();

    public SessionDetails? GetNextQualifyingActiveSession() => qualifyingSessions.Find(session => !session.hasEnded);

    public SessionDetails? GetNextRaceActiveSession() => raceSessions.Find(session => !session.hasEnded);

    public int GetPlayerDriverAtEvent(int index) => mPlayerDriverIDs[index];

    public void ResetSessionPointer() => mSessionPointer = 0;

    public void Reset()
    {
        mSessionID = mNextSessionID = mSessionPointer = mNextSessionPointer = 0;
        mIsEventEnding = mHasEventEnded = false;
        sessions.Clear();
        results.Reset();
    }

    /// <summary>
    /// The clone has its own session list, but the sessions in it, the results and the circuit are
    /// shared with this event. Ending a session or resetting the results through one is therefore
    /// visible through the other.
    /// </summary>
    public RaceEventDetails Clone()
    {
        var clone = (RaceEventDetails)MemberwiseClone();
        clone.sessions = [.. sessions];
        clone.mPlayerDriverIDs = [.. mPlayerDriverIDs];
        return clone;
    }

    /// <summary>
    /// Builds a new list at each call, so adding to it or removing from it leaves the event
    /// unchanged.
    /// </summary>
    private List<SessionDetails> GetSessions(SessionDetails.SessionType type) =>
        sessions.FindAll(session => session.sessionType == type);
}
