namespace VLTShared;

/// <summary>Receives the events of one car, for analysis. It has no effect on the race.</summary>
public interface IVehicleAnalytics
{
    void Start(RacingVehicle vehicle);
    void OnSessionStart();
    void OnSessionEnd();
    void OnLapComplete(SessionTimer.LapData lap);
    void OnSectorComplete(int sector, float time);
    void OnEnterPitBox();
    void OnExitPitBox();
    void OnEnterPitLane();
    void OnExitPitLane();
    void OnEngineMode(EngineMode mode);
    void OnDrivingStyle(DrivingStyle style);
    void OnTeamOrder(SessionStrategy.TeamOrders orders);
    void OnTyreCondition(float condition, float tyreGrip);
    void OnERSMode(ERSController.Mode mode);
    void OnFanBoost(FanBoostController.Mode mode);
    float GetCurrentLap();
}

/// <summary>Receives the events of the session, for analysis.</summary>
public interface ISessionAnalytics
{
    void OnStart(SessionManager session);
    void OnSessionEnd();
    void GenerateResults();
}
