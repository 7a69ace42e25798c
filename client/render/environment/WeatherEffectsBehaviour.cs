/// <summary>Rain falls only where the race is watched: other screens keep it out of their pictures.</summary>
public sealed class WeatherEffectsBehaviour : Component
{
    private const float least = 0.05f;

    public float waterLevel { get; private set; }

    protected override void OnFrame()
    {
        var raining = Game.IsActive() && Game.instance.stateManager.currentState?.group == EGameStateGroup.Simulation;
        LerpSettings(raining ? Game.instance.sessionManager.mEventDetails?.weather?.mTrackWater ?? 0 : 0);
    }

    protected override void OnDeactivate() => LerpSettings(0);

    public void LerpSettings(float inWater) => waterLevel = inWater > least ? inWater : 0;
}
