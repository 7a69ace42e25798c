global using Engine;
global using VLTShared;
global using static ShortNames;

/// <summary>What nearly everything asks, by one name everywhere.</summary>
public static class ShortNames
{
    public static Game Live => Game.instance;
}
