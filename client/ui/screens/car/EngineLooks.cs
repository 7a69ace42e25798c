using Career;
using SkiaSharp;

/// <summary>The colours of an engine's covers and lines, which of its shapes it has, and how good it is.</summary>
public readonly record struct EngineLook(SKColor First, SKColor Second, int Look, int Quality);

/// <summary>How each engine looks; the team's own one wears what the player has chosen.</summary>
public static class EngineLooks
{
    private const int OwnShape = 7, OwnQuality = 5;

    private static readonly (string First, string Second)[] Paint =
        [("8C93A8", "E8B04C"), ("D0303A", "F4EFE6"), ("8E2C3C", "F2B32A"), ("2F62EA", "FFD33D"), ("2C8C9E", "F4EFE6"), ("2B2F3D", "FF7A33"), ("6A45B4", "38E0C8")];

    /// <summary>What the team's own engine can wear.</summary>
    public static readonly SKColor[] Colours =
        [.. "138A84 F2EDE2 FF7A33 D0303A 2F62EA F2B32A 8A5AC4 8FC63F EF6FA6 4CC3E6 B9743A 2B2F3D".Split(' ').Select(Theme.Hex)];

    public static EngineLook Of(EngineBalanceData engine)
    {
        if (engine.IsCustom) return Of(Game.IsActive() ? Game.instance.userDataManager.customEngine ?? new() : new());
        var (first, second) = Paint[Math.Clamp(engine.EngineID, 0, Paint.Length - 1)];
        return new(Theme.Hex(first), Theme.Hex(second), engine.EngineID, Math.Clamp((engine.EngineID + 1) / 2 + 1, 1, 5));
    }

    public static EngineLook Of(EngineInventoryItem engine) => Of(engine.data);
    public static EngineLook Of(CustomEngine engine) => new(CustomEngineManager.GetColour(engine.Colour1), CustomEngineManager.GetColour(engine.Colour2), OwnShape, OwnQuality);

    public static string NameOf(EngineInventoryItem engine) =>
        engine.isCustomEngine && Game.instance.userDataManager.customEngine is { } own ? own.Name : Localisation.Localise(engine.name);
}
