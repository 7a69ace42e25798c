/*
 * Collects statistics by metric and turns them into rows of text, although the result for a whole
 * match is always empty. Analytics hands out one AnalyticsMetric per name, which hands out
 * counters and reports by ID and creates them on first use. AnalyticsMetric.GatherResults passes a
 * result through its entries, and each appends its own rows. SessionAnalytics and VehicleAnalytics
 * don't use these metrics: they keep the session or car given to them at the start and read its
 * current state when asked.
 */
using System.Globalization;
using VLTShared;

namespace SimulationLibrary;

/// <summary>
/// AnalyticsEntry.Add writes the names of these members into the results, so renaming one changes
/// the output.
/// </summary>
public enum MetricName
{
    car_laps_at0perc, car_enginemode_set, car_drivingstyle_set, car_condition, car_details, car_stints, car_positions,
    car_wrong_thread_tyre, car_avg_pit_time, car_avg_pitlane_time, car_pit_start_tyre_condition,
    car_pit_start_car_condition, car_pit_start_fuel_laps, car_fastest_laptime, car_avg_laptime, car_avg_sectortime,
    car_pit_start_raintyre_waterontrack, car_pit_positions, car_ers_mode, car_ers_count, car_fanboost, car_overtakes,
    car_team_order, race_events, race_player_events, race_ai_events, player_sponsor_events, player_pit_events,
}

public enum AnalyticsPlayerType { Player, Bot, None }

public sealed class AnalyticsResultEntry
{
    public string name = "", playerType = "", data1 = "", data2 = "", data3 = "", dataValue = "";
    public short vehicleID;
}

public sealed class AnalyticsResult
{
    public List<AnalyticsResultEntry> result = [];
}

/// <summary>
/// Statistics about a match, meant for balancing races. Nothing is recorded here, because
/// the tools for balancing run their races without a match server.
/// </summary>
public sealed class Analytics
{
    private readonly Dictionary<MetricName, AnalyticsMetric> mMetrics = [];

    public AnalyticsMetric GetOrAddMetric(MetricName inName) =>
        mMetrics.TryGetValue(inName, out var metric) ? metric : mMetrics[inName] = new();

    public AnalyticsResult GenerateResults() => new();
}

/// <summary>All counters and reports of one metric.</summary>
public sealed class AnalyticsMetric
{
    private readonly Dictionary<short, AnalyticsCounter> mCounters = [];
    private readonly Dictionary<short, AnalyticsReport> mReports = [];
    /// <summary>
    /// A list and not a dictionary, because one ID may have many events, whereas it has a single
    /// counter and a single report per metric.
    /// </summary>
    private readonly List<AnalyticsReport> mEvents = [];

    public static AnalyticsPlayerType GetPlayerType(Player inPlayer) =>
        inPlayer.isPlayerControlled ? AnalyticsPlayerType.Player : AnalyticsPlayerType.Bot;

    public AnalyticsCounter GetCounter(RacingVehicle inCar) => GetCounter((short)inCar.id, GetPlayerType(inCar.player));

    /// <summary>
    /// The type matters only when the counter is created. Later calls with the same ID return the
    /// existing counter, whatever type they pass.
    /// </summary>
    public AnalyticsCounter GetCounter(short inID, AnalyticsPlayerType inType) =>
        mCounters.TryGetValue(inID, out var existingCounter) ? existingCounter : mCounters[inID] = new(inID, inType);

    public AnalyticsReport GetReport(short inID, AnalyticsPlayerType inType) =>
        mReports.TryGetValue(inID, out var existingReport) ? existingReport : mReports[inID] = new(inID, inType);

    public AnalyticsReport AddEvent(short inID, AnalyticsPlayerType inType)
    {
        mEvents.Add(new(inID, inType));
        return mEvents[^1];
    }

    /// <summary>
    /// Appends to the given result without clearing it, so several metrics can share one.
    /// </summary>
    public void GatherResults(MetricName inName, AnalyticsResult inResult)
    {
        foreach (var entry in mCounters.Values.Concat<AnalyticsEntry>(mReports.Values).Concat(mEvents))
            entry.GatherResults(inName, inResult);
    }
}

public abstract class AnalyticsEntry(short inID, AnalyticsPlayerType inType)
{
    public abstract void GatherResults(MetricName inName, AnalyticsResult inResult);

    protected static bool IsAverage(MetricName inName) =>
        inName is MetricName.car_avg_pit_time or MetricName.car_avg_pitlane_time or MetricName.car_avg_laptime
            or MetricName.car_avg_sectortime;

    /// <summary>
    /// Uses at most three items of data. ElementAtOrDefault returns null past the end, which
    /// becomes an empty string: an array with one item fills data1 and leaves data2 and data3
    /// empty.
    /// </summary>
    protected void Add(AnalyticsResult result, MetricName name, object?[] data, string value) => result.result.Add(new()
    {
        name = $"{name}", vehicleID = inID, playerType = $"{inType}", dataValue = value,
        data1 = ConvertObjectToString(data.ElementAtOrDefault(0)),
        data2 = ConvertObjectToString(data.ElementAtOrDefault(1)),
        data3 = ConvertObjectToString(data.ElementAtOrDefault(2)),
    });

    /// <exception cref="ArgumentException">The value can't be written as plain text.</exception>
    public static string ConvertObjectToString(object? inValue) => inValue switch
    {
        null => "",
        string text => text,
        Enum or IConvertible => Convert.ToString(inValue, CultureInfo.InvariantCulture)!,
        _ => throw new ArgumentException("Object not Supported", nameof(inValue)),
    };
}

/// <summary>Adds up values. Keeps a separate total for each key, and one for values without a key.</summary>
public sealed class AnalyticsCounter(short inID, AnalyticsPlayerType inType) : AnalyticsEntry(inID, inType)
{
    private sealed class AnalyticsTracker
    {
        public object?[] Data = [];
        public double Value;
        /// <summary>
        /// The number of calls to Add, by which averages are divided. Set doesn't change it.
        /// </summary>
        public int Counter;
    }

    private readonly AnalyticsTracker mTracker = new();
    private readonly Dictionary<int, AnalyticsTracker> mTrackers = [];

    /// <summary>
    /// Without a key, this is the shared mTracker. For an unknown key, TryGetValue sets the
    /// variable to null, so a new tracker must be stored. Empty data leaves the data of an earlier
    /// call in place.
    /// </summary>
    private AnalyticsTracker GetOrAddTracker(int? key, object?[] data)
    {
        var tracker = mTracker;
        if (key != null && !mTrackers.TryGetValue(key.Value, out tracker))
        {
            tracker = new();
            mTrackers.Add(key.Value, tracker);
        }
        if (data.Length > 0) tracker.Data = data;
        return tracker;
    }

    public void Set(double inValue, int? inKey = null, params object?[] inData) =>
        GetOrAddTracker(inKey, inData).Value = inValue;

    public void Add(double inValue, int? inKey = null, params object?[] inData)
    {
        var tracker = GetOrAddTracker(inKey, inData);
        tracker.Value += inValue;
        tracker.Counter++;
    }

    public override void GatherResults(MetricName inName, AnalyticsResult inResult)
    {
        // The total without a key comes first, and totals of zero are left out. Adding 90 and 92
        // to car_avg_laptime gives 182 / 2 = 91; a metric that isn't an average would give 182.
        // Math.Max prevents a division by zero if only Set was called. Keys aren't written, so
        // only the data tells the totals of one car apart.
        foreach (var tracker in mTrackers.Values.Prepend(mTracker))
            if (tracker.Value != 0)
                Add(inResult, inName, tracker.Data,
                    ConvertObjectToString(IsAverage(inName)
                        ? tracker.Value / Math.Max(1, tracker.Counter)
                        : tracker.Value));
    }
}

/// <summary>Holds a single value. Setting it again replaces the earlier value.</summary>
public sealed class AnalyticsReport(short inID, AnalyticsPlayerType inType) : AnalyticsEntry(inID, inType)
{
    private object? mValue;
    private object?[] mData = [];

    /// <summary>
    /// Replaces the data even if none is passed, unlike a counter, which then keeps its earlier
    /// data.
    /// </summary>
    public void Set(object? inValue, params object?[] inData)
    {
        mValue = inValue;
        mData = inData;
    }

    /// <summary>
    /// Writes a row even if no value was ever set; its text is then empty. An unsupported value
    /// throws here, not in Set.
    /// </summary>
    public override void GatherResults(MetricName inName, AnalyticsResult inResult) =>
        Add(inResult, inName, mData, ConvertObjectToString(mValue));
}

/// <summary>Statistics about a match as a whole.</summary>
public sealed class SessionAnalytics : ISessionAnalytics
{
    /// <summary>
    /// OnStart must set this before GetRetirements or GetMistakes is called, because both read the
    /// standings through it.
    /// </summary>
    private SessionManager? mSessionManager;

    public void OnStart(SessionManager session) => mSessionManager = session;
    public void OnSessionEnd() { }
    public void GenerateResults() { }

    public int GetRetirements() => mSessionManager!.standings.Count(car => car.behaviourManager.isRetired);

    public int GetMistakes() =>
        mSessionManager!.standings.Sum(car => car.strategy.strategyMistakes.GetMistakes().Count);

    /// <summary>
    /// The appended maximum keeps Min from throwing if there are no cars. Positions 5 and 3 give 3;
    /// an empty sequence gives maxVehicleCount.
    /// </summary>
    public static int GetBestCarPosition(IEnumerable<RacingVehicle> inCars) =>
        inCars.Select(car => car.standingsPosition).Append(VehicleManager.maxVehicleCount).Min();

    public static int GetStackedPits(IEnumerable<RacingVehicle> inCars) => inCars.Sum(car => car.stats.stackedPit);
}

/// <summary>Receives all events of one car, but records none.</summary>
public sealed class VehicleAnalytics : IVehicleAnalytics
{
    private RacingVehicle? mVehicle;

    public void Start(RacingVehicle vehicle) => mVehicle = vehicle;
    public void OnSessionStart() { }
    public void OnSessionEnd() { }
    public void OnLapComplete(SessionTimer.LapData lap) { }
    public void OnSectorComplete(int sector, float time) { }
    public void OnEnterPitBox() { }
    public void OnExitPitBox() { }
    public void OnEnterPitLane() { }
    public void OnExitPitLane() { }
    public void OnEngineMode(EngineMode mode) { }
    public void OnDrivingStyle(DrivingStyle style) { }
    public void OnTeamOrder(SessionStrategy.TeamOrders orders) { }
    public void OnTyreCondition(float condition, float grip) { }
    public void OnERSMode(ERSController.Mode mode) { }
    public void OnFanBoost(FanBoostController.Mode mode) { }

    /// <summary>
    /// Scales the covered share of the race to laps, so the result can have a fraction: 0.25 of a
    /// race over 50 laps gives 12.5. It is 0 until Start has been called.
    /// </summary>
    public float GetCurrentLap() => mVehicle is { } car
        ? car.pathController.GetRaceDistanceTraveled01() * RaceManager.instance.sessionManager.lapCount
        : 0;
}
