/// <summary>
/// A game state that shows qualifying: a disc for each car laps the map of the circuit until the time is up.
/// </summary>
public interface IQualifyingGameState
{
    QualifyingMapCars CarsOnMap { get; }

    /// <summary>The share of qualifying that is left, from 1 to 0.</summary>
    float GetPercentTime();
}

/// <summary>
/// The twenty discs that lap the map during qualifying. They move in the same way for all players of a match.
/// </summary>
public sealed class QualifyingMapCars
{
    public QualifyingVehicleData[] Data { get; private set; } = [];
    public QualifyingVehicle[] Vehicles { get; private set; } = [];

    private sealed class SeededRandom(int seed) : Random(seed);

    public void CreateQualifyingVisuals()
    {
        var game = Game.instance;
        game.vehicleManager.GetVisualVehicleManager.Prepare(game.championship);
        if (game.sessionManager.circuit is not { } circuit) return;
        circuit.SetTrackLayout(circuit.trackLayout);
        var racingLine = circuit.GetTrackPath().data.racingLineSpline;
        var random = new SeededRandom(game.sessionManager.GetMatchUniqueID());
        Data = game.sessionManager.eventResultsManager.CreateQualifyingVehicleData();
        Vehicles =
        [
            .. Data.Select((data, i) =>
            {
                var vehicle = game.vehicleManager.GetVisualVehicleManager.CreateQualifyingVehicle();
                vehicle.Setup(data, racingLine, random, i);
                vehicle.Hide();
                return vehicle;
            })
        ];
    }

    public void Update()
    {
        for (var i = 0; i < Vehicles.Length; i++) Vehicles[i].OnUpdate(i + 1);
    }

    public void ShowQualifyingCars() => Array.ForEach(Vehicles, vehicle => vehicle.Show());

    public void DestroyQualifyingVisuals()
    {
        foreach (var vehicle in Vehicles) vehicle.Node.Destroy();
        Vehicles = [];
    }
}
