using VLTShared;
using DriverStats = Career.DriverBalanceData.DriverStats;

namespace Career;

/// <summary>A race car: its driver, engine and strategy cards, and the total values of its parts.</summary>
public sealed class RaceCar
{
    public required DriverBalanceData Driver;
    /// <summary>The points that upgrades have added to the driver's six base stats.</summary>
    public int[] DriverStatIncreases = new int[6];
    /// <summary>The IDs of the driver's permanent trait and of his active temporary traits.</summary>
    public int[] DriverTraitIds = [];
    public int StrategyCardTraitId;
    public string StrategyCardID = "";
    public required EngineBalanceData Engine;
    public int TopSpeedLevel, ReliabilityLevel, FuelEfficiencyLevel;
    public int[] EngineTraitIds = [], EngineModes = [];
    public int PartsPerformance, PartsReliability;
    /// <summary>The duration of a tyre change in seconds, before traits.</summary>
    public float PitTime;

    public int GetStatWithUpgrades(DriverStats stat) => Driver.Stats[(int)stat] + DriverStatIncreases[(int)stat];
}

/// <summary>
/// A team's race values, calculated from traits, engines, parts and
/// headquarters. Screens, qualifying and the race all use these values.
/// </summary>
public sealed class RaceTeam(GameContent content, RaceCar car1, RaceCar car2, FrontendBonuses? bonuses = null)
{
    private readonly FrontendBonuses _headquartersBonuses = bonuses ?? new();

    public readonly RaceCar[] Cars = [car1, car2];

    /// <summary>
    /// The names of the trait bonuses for each of the six driver stats: for the driver himself, and for his team-mate.
    /// </summary>
    private static readonly (string Own, string TeamMate)[] StatBonusNames =
        [("OV", "TMOV"), ("DF", "TMDF"), ("SM", "TMSM"), ("SP", "TMSP"), ("QLY", "TMQLY"), ("RS", "TMRS")];

    public int GetDriverStat(int car, DriverStats stat)
    {
        var (ownBonusName, teamMateBonusName) = StatBonusNames[(int)stat];
        return Cars[car].GetStatWithUpgrades(stat) + TraitBonus(car, ownBonusName)
            + TraitBonus(1 - car, teamMateBonusName) + stat switch
            {
                DriverStats.Overtaking => _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_Overtaking_Positive)
                    - _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_Overtaking_Negative),
                DriverStats.Smoothness =>
                    _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_Smoothness_Positive),
                DriverStats.Race => _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_Race_Positive),
                DriverStats.Qualifying =>
                    _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_Qualifying_Positive),
                DriverStats.Starts => _headquartersBonuses.GetBonus(FrontendBonuses.Type.Driver_RaceStarts_Positive),
                _ => 0,
            };
    }

    public int GetDriverOverallRating(int car)
    {
        var sum = 0;
        for (var stat = DriverStats.Overtaking; stat < DriverStats.Count; stat++) sum += GetDriverStat(car, stat);
        return (int)MathF.Floor(sum / 6f) + TraitBonus(car, "RATING") + TraitBonus(1 - car, "TMRATING");
    }

    public int GetPerformance(int car) =>
        Cars[car].PartsPerformance + GetEnginePerformance(Cars[car]) + TraitBonus(car, "PERF");

    public int GetReliability(int car)
    {
        var team = Cars[car];
        var engine = team.Engine.ReliabilityBase + team.Engine.ReliabilityPerLevel * team.ReliabilityLevel;
        var own = (int)MathF.Round((team.PartsReliability + engine) * 0.25f, MidpointRounding.ToEven);
        return Math.Clamp(own + TraitBonus(car, "REL"), 0, 100);
    }

    public int GetFuelEfficiency(int car)
    {
        var team = Cars[car];
        var engine = team.Engine.FuelEfficiencyBase + team.Engine.FuelEfficiencyPerLevel * team.FuelEfficiencyLevel;
        return Math.Clamp(engine + TraitBonus(car, "FE") + _headquartersBonuses.GetFuelEfficiencyBonus(), 0, 100);
    }

    /// <summary>
    /// The duration of a tyre change in seconds, without race traits, which only work in the race itself.
    /// </summary>
    public float GetPitTime(int car)
    {
        var savedTimeShare = Math.Clamp(TraitBonus(car, "PIT_PCT") / 100f, 0, 1);
        var time = (Cars[car].PitTime - TraitBonus(car, "PIT_TIME_TENTHS") / 10f) * (1 - savedTimeShare);
        return Math.Clamp(time, content.Engineers.minimumPitTime, content.Engineers.maxPitTime);
    }

    /// <summary>A car's performance within the range of a series, 0 to 1.</summary>
    public float GetPerformance01(int car, int series) =>
        NormalisePerformance(GetPerformance(car), content.Performance[series].PerformanceRange);

    public static float NormalisePerformance(int performance, int[] range) =>
        range[1] == range[0] ? 1 : Math.Clamp((performance - range[0]) / (float)(range[1] - range[0]), 0, 1);

    public int GetQualifyingPower(int car, int series) =>
        (int)MathF.Round(GetPerformance01(car, series) * 100 + GetDriverStat(car, DriverStats.Qualifying),
            MidpointRounding.ToEven);

    public TeamRaceStats GetCarAndDriverRatings(int series) => new()
    {
        Car1Stats = CarStats(0, series),
        Car2Stats = CarStats(1, series),
        Car1Traits = GetRaceTraitIds(0),
        Car2Traits = GetRaceTraitIds(1),
        Driver1Stats = GetDriverRaceStats(0),
        Driver2Stats = GetDriverRaceStats(1),
        Q1 = GetQualifyingPower(0, series),
        Q2 = GetQualifyingPower(1, series),
        FieldSpreadInSeconds = content.Performance[series].FieldSpreadInSeconds,
    };

    private TeamRaceStats.CarRaceStats CarStats(int car, int series) => new()
    {
        REL = GetReliability(car), PERF01 = GetPerformance01(car, series), PIT = GetPitTime(car),
        FE = GetFuelEfficiency(car), EM = Cars[car].EngineModes, EngineId = Cars[car].Engine.ID,
        DriverId = Cars[car].Driver.ID, PERF = GetPerformance(car),
    };

    private TeamRaceStats.DriverRaceStats GetDriverRaceStats(int car) => new()
    {
        OR = GetDriverOverallRating(car), OV = GetDriverStat(car, DriverStats.Overtaking),
        DF = GetDriverStat(car, DriverStats.Defending),
        SM = GetDriverStat(car, DriverStats.Smoothness), SP = GetDriverStat(car, DriverStats.Race),
        QL = GetDriverStat(car, DriverStats.Qualifying), RS = GetDriverStat(car, DriverStats.Starts),
    };

    private int[] GetRaceTraitIds(int car) => [.. TraitIds(Cars[car]).Where(content.RaceTraitsById.ContainsKey)];

    private static IEnumerable<int> TraitIds(RaceCar car) =>
        car.DriverTraitIds.Append(car.StrategyCardTraitId).Concat(car.EngineTraitIds);

    /// <summary>The total of one bonus over all stats traits of a car that are currently active.</summary>
    public int TraitBonus(int car, string bonus)
    {
        var sum = 0;
        foreach (var id in TraitIds(Cars[car]))
            if (content.StatsTraitsById.TryGetValue(id, out var trait) && trait.B.TryGetValue(bonus, out var value)
                && IsActive(trait, car))
                sum += value;
        return sum;
    }

    /// <summary>Whether the team and the car meet the trait's conditions.</summary>
    public bool IsActive(StatsTraitBalanceData trait, int car)
    {
        if (trait.SN && Cars[0].Driver.Nationality != Cars[1].Driver.Nationality) return false;
        if (trait.BC is { } isForBetterCar && GetPerformance(car) > GetPerformance(1 - car) != isForBetterCar)
            return false;
        return trait.EN == null || trait.EN.Contains(Cars[car].Engine.EngineID);
    }

    private static int GetEnginePerformance(RaceCar car) =>
        car.Engine.TopSpeedBase + car.Engine.TopSpeedPerLevel * car.TopSpeedLevel;
}
