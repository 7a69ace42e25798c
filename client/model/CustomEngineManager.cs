using Career;

/// <summary>The engine that an end-game player builds himself: raced as it is, its workshop is still closed.</summary>
[NotYet("The engine workshop")]
public sealed class CustomEngineManager
{
    public void LoadColourData() { }
    public void Update() { }

    public CustomEngine? customEngine => Game.instance.userDataManager.customEngine;
    public void SetCustomEngine(CustomEngine engine) => Game.instance.userDataManager.customEngine = engine;
    public List<int>? GetEngineModes(int carID) => (carID == 0 ? customEngine?.Data.Modes1 : customEngine?.Data.Modes2) ?? customEngine?.Data.Modes;
    public int GetMaxModes() => customEngine?.Data.MaxModes ?? 0;
}
