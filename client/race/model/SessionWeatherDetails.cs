/// <summary>
/// The weather of the race as the game shows and forecasts it. Simulation and
/// game read the same curve, so a match server only has to send its number.
/// </summary>
public sealed class SessionWeatherDetails : SimSessionWeatherDetails
{
    public float mTrackWater => GetNormalizedTrackWater();

    protected override WeatherCurve? FindWeatherCurve(int inIndex) =>
        Game.instance.weatherManager.GetWeatherCurve(inIndex);

    protected override WeatherCurve? FindRandomWeatherCurve(out int outIndex) =>
        Game.instance.weatherManager.GetRandomWeatherCurve(out outIndex);

    public new void SelectWeatherCurve(int inIndex)
    {
        // Dry races get random clouds. Only a new player's first race always has the same sky.
        if (inIndex == -1 && Game.instance.tutorialManager is { tutorialsActive: true, sessionTutorialId: 0 })
            SetCloudsForDrySession(CloudType.Overcast);
        else if (inIndex == -1) GenerateCloudsForDrySession();
        base.SelectWeatherCurve(inIndex);
    }

    public new void PrepareForSession()
    {
        if (curveIndex != -1)
            base.SelectWeatherCurve(curveIndex);
        else
            SimulationUpdate(0);
    }

    public new float GetNextRainChangeTime() => 0;

    public float GetInitialWetness() => GetNormalizedTrackWaterAtNormalizedTime(0);

    public bool HasAnyWater()
    {
        for (var i = 0; i <= 100; i++)
            if (GetNormalizedTrackWaterAtNormalizedTime(i / 100f) >= 0.01f)
                return true;
        return false;
    }
}
