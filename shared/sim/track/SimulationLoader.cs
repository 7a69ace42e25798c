using System.Reflection;
using System.Runtime.CompilerServices;

namespace VLTShared;

/// <summary>Loads a race's circuit into its scene.</summary>
public static class SimulationLoader
{
    private static readonly string[] CircuitResourceNames =
    [
        "Ardennes", "Beijing", "Vancouver", "Guildford", "Tondela", "Milan", "Cape Town", "Munich", "Phoenix", "Qatar",
        "Rio", "Sochi", "Singapore", "Sydney", "Yokohama", "Dubai", "Monaco", "Noordwijk", "Bahrain",
    ];

    // The prepared circuits, by their data and layout. Cached, because preparing
    // one takes as long as a tenth of a race, and they never change afterwards.
    private static readonly ConditionalWeakTable<byte[], Dictionary<int, CircuitScene>> ScenesByCircuitDataAndLayout =
        [];

    public static void LoadCircuit(CircuitScene scene, MSG_Wrapper_SetupDesignDataConfig config)
    {
        try
        {
            scene.Initialize();
            scene.loadFailure = null;
            if (config.simulationDesignData?.trackData is { } circuitData)
                scene.CopyPreparedPaths(Prepare(circuitData, config));
            else
                scene.loadFailure = "The race has no circuit data.";
            if (scene.loadFailure != null) throw new InvalidDataException(scene.loadFailure);

            scene.name = Circuit.DebugConvertCircuitName((Circuit.ECircuit)config.circuit);
            Debug.Log($"{scene.name} was loaded successfully");
        }
        catch (Exception error)
        {
            scene.loadFailure ??= error.Message;
            Debug.LogError($"Error Preparing Circuit - {config.circuit}");
            Debug.LogError(error);
        }
    }

    private static CircuitScene Prepare(byte[] circuitData, MSG_Wrapper_SetupDesignDataConfig config)
    {
        var layouts = ScenesByCircuitDataAndLayout.GetOrCreateValue(circuitData);
        lock (layouts)
        {
            if (layouts.TryGetValue(config.layout, out var preparedCircuit)) return preparedCircuit;

            var scene = new CircuitScene();
            scene.Initialize();
            CircuitConverter.ParseCircuit(config, scene);
            // If the circuit data couldn't be read, doesn't prepare the scene,
            // because it is incomplete. The error is already in the log.
            if (scene.loadFailure == null) scene.PrepareCircuitData(config.layout);
            return layouts[config.layout] = scene;
        }
    }

    /// <summary>The resource name of a circuit. Only the first nineteen circuits have one.</summary>
    public static string GetCircuitNameAsResource(Circuit.ECircuit circuit) =>
        (uint)circuit < (uint)CircuitResourceNames.Length
            ? $"SimulationLibrary.Resources.CircuitJson.{CircuitResourceNames[(int)circuit]}.json"
            : "";

    public static string[] GetResourcesNames() => Assembly.GetExecutingAssembly().GetManifestResourceNames();
}
