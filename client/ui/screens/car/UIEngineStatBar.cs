using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>One figure of an engine and what it can become. The bar measures it against all engines.</summary>
public sealed class UIEngineStatBar : UICarStatBar
{
    private const int TopSpeedMin = 190, TopSpeedMax = 240, TopSpeedMaxOfTopTier = 280;

    public static string UnitOf(EngineStats stat) => stat == EngineStats.TopSpeed ? "" : "%";

    /// <param name="owned">None for an engine that the team doesn't have.</param>
    public void Setup(EngineBalanceData engine, EngineInventoryItem? owned, EngineStats stat)
    {
        var figures = EngineLooks.FiguresOf(engine);
        var (name, sign, value, most) = stat switch
        {
            EngineStats.TopSpeed => (Texts.TopSpeed, "speed", owned?.performance ?? figures.TopSpeedBase, figures.TopSpeedMax),
            EngineStats.Reliability => (Texts.Reliability, "spanner", owned?.reliability ?? figures.ReliabilityBase, figures.ReliabilityMax),
            _ => (Texts.FuelEfficiency, "fuel", owned?.fuelEfficiency ?? figures.FuelEfficiencyBase, figures.FuelEfficiencyMax),
        };
        Means(name, sign);
        // The own engine is out of reach for the others, and for most teams.
        var field = Game.instance.balanceDataManager.GetAllEngineBalanceData().Where(one => !one.Removed && (!one.IsCustom || engine.IsCustom || Game.instance.playerRank.IsInEndGame())).Select(EngineLooks.FiguresOf).ToArray();
        if (stat == EngineStats.TopSpeed) Setup(value, field.Min(one => one.TopSpeedBase) - 10, field.Max(one => one.TopSpeedMax));
        else Setup(value, 0, 100);
        var fastest = Game.instance.playerRank.IsInEndGame() ? TopSpeedMaxOfTopTier : TopSpeedMax;
        Colour(LevelColours.Of(stat == EngineStats.TopSpeed ? (value - TopSpeedMin) / (float)(fastest - TopSpeedMin) : value / 100f));
        Text = $"{value}{UnitOf(stat)} {Localisation.With(Texts.OfMaximum, most)}{UnitOf(stat)}";
    }
}
