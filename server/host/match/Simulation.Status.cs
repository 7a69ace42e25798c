/*
 * Logs a snapshot of the session and then of each car. Debug_PrintSimStatus writes the session's
 * values by name, while Print passes the parts of a car to LogSection and List, which find the
 * values by reflection. A new public member of a simple type in one of those parts therefore
 * appears in the log without a change here. Reading a property runs its getter, so getters in
 * those classes shouldn't change the race.
 */
using System.Globalization;
using System.Reflection;
using VLTShared;

namespace SimulationLibrary;

// Writes the state of a running race into its log, to help find faults.
public sealed partial class Simulation
{
    public void Debug_PrintSimStatus()
    {
        if (state is not (SimulationState.Race or SimulationState.EndRace)) return;
        // An error ends the whole report, including the cars still to come, but the lines written
        // so far remain and the race goes on.
        try
        {
            var session = raceManager.sessionManager;
            var weather = session.currentSessionWeather;
            var circuit = session.eventDetails.circuit;
            Debug.Log("##### Debug Sim Status #####");
            Debug.Log($"Lap - {session.lap}/{session.lapCount}");
            Debug.Log($"Time - {Text(session.time)}");
            Debug.Log($"Flag - {session.flag}");
            Debug.Log(
                $"Weather - Water - {Text(weather.GetNormalizedTrackWater())} - Weather - {Text(weather.GetNormalizedWeather())}");
            Debug.Log($"Circuit - {circuit.circuit} - Layout - {circuit.trackLayout}");
            Debug.Log($"Session Ended - {session.hasSessionEnded}");
            foreach (var car in raceManager.vehicleManager.vehicles) Print(car);
        }
        catch (Exception error)
        {
            Debug.LogError($"The race's status can't be written: {error}");
        }
    }

    private static void Print(RacingVehicle car)
    {
        Debug.Log(
            $"##### - [ Vehicle ] - ID - {car.id} - Car ID - {car.carID} - Player - {car.player.playerID} - #####");
        var performance = car.performance;
        var strategy = car.strategy;
        LogSection("-- [Timer]", car.timer);
        LogSection("-- [Driver Stats]", car.driver.stats);
        LogSection("-- [Fuel]", performance.fuel);
        LogSection("-- [Condition]", performance.carCondition);
        LogSection("-- [Car Stats]", performance.carStats);
        LogSection("-- [Current Performance]", performance.currentPerformance);
        LogSection("-- [Performance]", performance);
        LogSection("-- [Behaviours]", car.behaviourManager);
        LogSection("-- [Path]", car.pathController);
        LogSection("-- [ERS]", car.ERSController);
        LogSection("-- [Strategy]", strategy);
        // AsEnumerable selects the Reverse that returns a new sequence. On a List, its own Reverse
        // would turn the race's data round in place.
        List("---- [Tyre History] [Desc]", strategy.tyreHistory.AsEnumerable().Reverse());
        List("---- [Pit Orders] [Desc]", strategy.pitOrders.AsEnumerable().Reverse());
        List("---- [Mistakes] [Desc]", strategy.strategyMistakes.GetMistakes().AsEnumerable().Reverse());
        LogSection("---- [AI Pit Plan]", strategy.pitPlan);
        // Needs its own call, because the section above leaves out members that are collections.
        List("----- [Stints] [Asc]", strategy.pitPlan.stints);
    }

    private static void LogSection(string title, object of)
    {
        Debug.Log(title);
        foreach (var (name, value) in FormatPropertiesAndFields(of)) Debug.Log($"{name} - {value}");
    }

    /// <summary>
    /// The declared item type decides the format for the whole list: simple values stand alone,
    /// other items become one line of names and values.
    /// </summary>
    private static void List<T>(string title, IEnumerable<T> items)
    {
        Debug.Log(title);
        foreach (var item in items)
            Debug.Log(IsSimpleType(typeof(T))
                ? Text(item)
                : string.Join(" - ", FormatPropertiesAndFields(item!).Select(value => $"{value.Name} {value.Value}")));
    }

    /// <summary>All public properties and fields of an object that fit on one line.</summary>
    private static IEnumerable<(string Name, string Value)> FormatPropertiesAndFields(object of)
    {
        // The type is tested before the value is read, so getters of complex properties don't run.
        // Indexers are left out because they can't be read without an argument.
        foreach (var property in of.GetType().GetProperties(BindingFlags.Public | BindingFlags.Instance))
            if (property.CanRead && IsSimpleType(property.PropertyType) && property.GetIndexParameters().Length == 0)
                yield return (property.Name, Text(property.GetValue(of)));
        foreach (var field in of.GetType().GetFields(BindingFlags.Public | BindingFlags.Instance))
            if (IsSimpleType(field.FieldType))
                yield return (field.Name, Text(field.GetValue(of)));
            else if (field.GetValue(of) is TyreSet tyres) yield return (field.Name, $"{tyres.GetCompound()}");
    }

    /// <summary>
    /// IsPrimitive is false for string and TimeSpan, so they are named here. Nullable values such
    /// as int? don't count as simple.
    /// </summary>
    private static bool IsSimpleType(Type type) =>
        type.IsPrimitive || type.IsEnum || type == typeof(string) || type == typeof(TimeSpan);

    /// <summary>
    /// The invariant culture writes 0.5 with a point on any machine. Null becomes empty text.
    /// </summary>
    private static string Text(object? value) => string.Create(CultureInfo.InvariantCulture, $"{value}");
}
