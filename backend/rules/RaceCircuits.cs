using Career;
using VLTShared;

namespace Backend;

/// <summary>The circuits on which players race each other, and the weather there.</summary>
public sealed class RaceCircuits(string? contentFolder)
{
    private readonly Lazy<CircuitDataAsset> _circuits = new(() => Json.ReadFile<CircuitDataAsset>(
        Path.Combine(contentFolder ?? ContentFolder.Root, "bundles", "circuitdata", "CircuitData.json")));
    private readonly Lazy<ClimateDesignData> _climates = new(() =>
        ClimateDesignData.Read(RaceBalancingValues.GetBalancingFile("Climates_DesignData.xml")));

    /// <summary>The circuits from which friends can choose.</summary>
    public IReadOnlyList<CircuitEntry> ForFriends => field ??=
        [.. _circuits.Value.Circuits.Where(circuit => circuit.PWFSelectable)];

    /// <param name="requestedWeather">0 for a wet race, 1 for a dry one; anything else leaves it to chance.</param>
    public int ChooseWeather(ChampionshipData.CircuitAndLayout race, Dice random, int? requestedWeather = null)
    {
        var circuit = _circuits.Value.Find(race.circuit, race.layout)
            ?? throw new InvalidOperationException($"There is no circuit {race.circuit}.");
        if (requestedWeather == 0) return random.Pick(GetRainyWeatherCurveIndices(circuit));
        if (requestedWeather == 1) return -1;
        var climate = _climates.Value.ClimateData[circuit.Climate];
        return climate.canRain && climate.allowableCurves.Count > 0 && random.Chance(circuit.RainChance)
            ? random.Pick(climate.allowableCurves)
            : -1;
    }

    /// <summary>
    /// The weather curves for a wet race on this circuit. If it never rains there, those of another climate.
    /// </summary>
    private List<int> GetRainyWeatherCurveIndices(CircuitEntry circuit) =>
        _climates.Value.ClimateData[circuit.Climate] is { canRain: true, allowableCurves.Count: > 0 } climate
            ? climate.allowableCurves
            : _climates.Value.ClimateData.First(other => other is { canRain: true, allowableCurves.Count: > 0 })
                .allowableCurves;
}
