using SpecialTypes = Career.ChampionshipRulesetData.SpecialTypes;

/// <summary>A race's circuit, length, weather and special rules.</summary>
public sealed class RaceEventDetails
{
    public SessionDetails.SessionType sessionType = SessionDetails.SessionType.Race;

    /// <summary>Null until a race has been prepared.</summary>
    public Circuit circuit = null!;

    public SessionWeatherDetails weather = new();
    public SpecialTypes specialType;
    public int lapCount = -1;

    public float simulationDeltaTime => Clock.Delta * DesignData.instance.sessionData.timeScale;

    public void SetCircuit(Circuit inCircuit) => circuit = inCircuit;
    public bool IsSpecialRace(SpecialTypes inType) => specialType == inType;

    /// <summary>Takes the lap count from the circuit's balancing values. Call after these have been loaded.</summary>
    public void SetLapCount()
    {
        var design = DesignData.instance;
        if (design.trackLayoutDesignData.TrackData.lapTimeSeconds <= 0)
            Debug.LogWarning($"Estimated Lap Time Not Set For {circuit.Name}, Layout {circuit.GetTrackVariation()}");
        lapCount = design.GetLapCount();
        if (Game.instance.sessionManager is { eventDetails: not null } session) session.OnEventDetailsUpdated();
    }
}
