using Career;
using CardStat = Career.DriverBalanceData.DriverStats;

/// <summary>
/// A team, with two cars and their cards. All stats are calculated by the same
/// rules as in the backend, so that screens show the values that count in the race.
/// </summary>
public abstract class Team : ITeamValuesForTexts
{
    public const int CAR_COUNT = 2;

    /// <summary>
    /// The IDs of the cards that every player starts with: drivers, strategies and engines of cars 1 and 2.
    /// </summary>
    public static readonly string[] DEFAULT_TEAM = ["DC18", "DC40", "MC20", "MC4", "EC0", "EC0"];

    protected RSPPlayerData? mPlayerData;
    protected RSPPlayerQualifyingData? mQualifyingData;
    protected SimulationTeamData? mSimulationTeam;
    private readonly Car[] mCars;
    private readonly RacingVehicle?[] mRacingVehicles = new RacingVehicle?[CAR_COUNT];

    protected Team()
    {
        mCars = [new(0, this), new(1, this)];
        mCars[0].traits.SetTeamMate(mCars[1]);
        mCars[1].traits.SetTeamMate(mCars[0]);
    }

    public string displayName { get; protected set; } = "";
    public string avatarURL { get; protected set; } = "";

    /// <summary>
    /// The qualifying strength of the team's first car, as the backend
    /// has calculated it. <see cref="Q2"/> is that of the second car.
    /// </summary>
    public int Q1 { get; protected set; }
    public int Q2 { get; protected set; }

    public void SetQualifyingStrengths(int car1, int car2)
    {
        Q1 = car1;
        Q2 = car2;
    }

    public virtual string teamName => displayName;
    public virtual bool isRival => false;
    public virtual bool isPlayersTeam => false;
    public virtual bool isLoaded => true;
    public virtual VIPStatus vipStatus => VIPStatus.NotVIP;
    public abstract CarParts carParts { get; }

    /// <summary>The bonuses from the headquarters; null for opponents, whose bonuses aren't known.</summary>
    protected virtual FrontendBonuses? HeadquartersBonuses => null;

    /// <summary>How many seconds the crew needs for a tyre change, without the effect of traits.</summary>
    protected virtual float TyreChangeSeconds => 0;

    // ---- Cars and cards ----

    public Car GetCar(int index) => mCars[index];

    public Car? GetCar(DriverInventoryItem? inDriver) =>
        inDriver == null ? null : Array.Find(mCars, car => car.driver == inDriver);

    public int? GetCarIndex(DriverInventoryItem? inDriver) => GetCar(inDriver)?.carIndex;
    public Car GetOtherCar(int index) => mCars[index == 0 ? 1 : 0];
    public DriverInventoryItem? driver1 => mCars[0].driver;
    public DriverInventoryItem? driver2 => mCars[1].driver;
    IPerson? ITeamValuesForTexts.driver1 => driver1;

    public bool IsComplete() => mCars[0].IsComplete && mCars[1].IsComplete;
    public static bool IsReadyToRace() => true;

    public void RefreshTraits()
    {
        foreach (var car in mCars) car.traits.UpdateTraits();
    }

    public void OnPreSession()
    {
        foreach (var car in mCars) car.traits.SetupPreSessionTraits();
    }

    // ---- The current race ----

    public virtual void AddSimulationData(SimulationTeamData? teamSimulationData)
    {
        mSimulationTeam = teamSimulationData;
        if (teamSimulationData != null) teamSimulationData.name = teamName;
    }

    /// <summary>Gives the drivers of the simulation the names on the team's cards.</summary>
    public virtual void PopulateSimulationDataFromTeam()
    {
        for (var i = 0; mSimulationTeam != null && i < SimulationTeamData.mainDriverCount; i++)
            if (mCars[i].driver is { } driver)
                mSimulationTeam.GetSimulationDriver(i)?.SetName(driver);
    }

    public virtual string GetPlayfabID() => mPlayerData?.playerPlayfabID ?? "";
    public abstract LiveryPropertiesEntry? GetLiveryData();
    public virtual void OnDestroy() => mSimulationTeam = null;

    public RSPPlayerData? GetPlayerData() => mPlayerData;
    public RSPPlayerQualifyingData? GetQualifyingData() => mQualifyingData;
    public int GetCar1QualificationPosition() => mQualifyingData!.car1QualifyingPosition;
    public int GetCar2QualificationPosition() => mQualifyingData!.car2QualifyingPosition;
    public SimulationTeamData? simTeamData => mSimulationTeam;
    public void RemoveSimTeam() => mSimulationTeam = null;
    public void ClearStoredRacingVehicles() => Array.Clear(mRacingVehicles);

    public virtual void SetupQualifyingData(RSPPlayerQualifyingData data)
    {
        mQualifyingData = data;
        if (data.car1SelectionTyre == 0) data.car1SelectionTyre = (short)TyreSet.GetRecommendedTyreOptionRightNow();
        if (data.car2SelectionTyre == 0) data.car2SelectionTyre = (short)TyreSet.GetRecommendedTyreOptionRightNow();
        Q1 = data.car1QualifyingPower;
        Q2 = data.car2QualifyingPower;
    }

    // ---- Stats ----

    /// <summary>
    /// The team's current cars and bonuses, in the form in which the rules shared with the backend expect them.
    /// </summary>
    public RaceTeam carsAndBonuses => new(Game.instance.titleDataManager.careerBalancingTables,
        mCars[0].ToRaceCar(TyreChangeSeconds), mCars[1].ToRaceCar(TyreChangeSeconds), HeadquartersBonuses);

    public int GetPartsStat(CarStat stat, int carIndex) => carParts?.GetCarStat(stat, carIndex) ?? 0;

    /// <summary>
    /// A driver's skill before the race, with all bonuses. Race traits
    /// that are always active are included, unless they are filtered out.
    /// </summary>
    public int GetDriverStat(int carIndex, CardStat stat, bool filterOutRaceTraits) =>
        carsAndBonuses.GetDriverStat(carIndex, stat)
        + (filterOutRaceTraits ? 0 : GetRaceTraitBonus(carIndex, CarRaceTraits.GetBonusForDriverStat(stat)));

    /// <summary>How much traits add directly to a driver's rating, apart from their effect on his skills.</summary>
    public int GetRatingBonusFromTraits(int carIndex, bool filterOutRaceTraits)
    {
        var team = carsAndBonuses;
        return team.TraitBonus(carIndex, "RATING") + team.TraitBonus(1 - carIndex, "TMRATING")
            + (filterOutRaceTraits ? 0 : GetRaceTraitBonus(carIndex, TraitBonus.OR));
    }

    private int GetRaceTraitBonus(int carIndex, TraitBonus bonus) =>
        mCars[carIndex].traits.carRaceTraits?.GetUnconditionalBonus(bonus) ?? 0;

    public int GetStat(DriverStat driverStat, int carIndex, bool includeTraits = true, bool filterOutRaceTraits = false)
    {
        if (mCars[carIndex].driver is not { } driver) return 0;
        if (driverStat == DriverStat.Overall) return driver.GetOverallStat(includeTraits, filterOutRaceTraits);
        var stat = driverStat.ToBalanceDataStat();
        return includeTraits ? driver.GetStat(stat, filterOutRaceTraits) : driver.GetUnmodifiedStat(stat);
    }

    public float GetStat01(DriverStat driverStat, int carIndex) => NormaliseStat(GetStat(driverStat, carIndex));

    /// <summary>A driver's skill from 0 to 1, with the race traits that are active at this moment.</summary>
    public float GetStat01IncludeConditionalRaceTraits(DriverStat driverStat, int carIndex)
    {
        if (mRacingVehicles[carIndex] == null && mSimulationTeam?.GetSimulationDriver(carIndex) is { } simDriver)
            mRacingVehicles[carIndex] = Game.instance.vehicleManager.GetVehicle(simDriver);
        var bonus = CarRaceTraits.GetBonusForDriverStat(driverStat);
        var activeBonus = bonus == TraitBonus.Count
            ? 0
            : mRacingVehicles[carIndex]?.sessionTraits?.GetBonusModifier(bonus) ?? 0;
        return NormaliseStat(GetStat(driverStat, carIndex, filterOutRaceTraits: true) + activeBonus);
    }

    private static float NormaliseStat(float stat)
    {
        var range = DesignData.instance.driverStatsData;
        return range.maxStat == range.minStat
            ? 1
            : Math.Clamp((stat - range.minStat) / (range.maxStat - range.minStat), 0, 1);
    }

    public virtual int GetStat(CarStat carStat, int carIndex, bool includeTraits = true, bool includeStrategy = true)
    {
        var team = carsAndBonuses;
        if (!includeTraits)
        {
            var car = team.Cars[carIndex];
            car.DriverTraitIds = [];
            car.EngineTraitIds = [];
            car.StrategyCardTraitId = 0;
        }
        return carStat switch
        {
            CarStat.Performance => team.GetPerformance(carIndex),
            CarStat.Reliability => team.GetReliability(carIndex),
            CarStat.FuelEfficiency => team.GetFuelEfficiency(carIndex),
            _ => 0,
        };
    }

    /// <summary>
    /// The strength from which the backend calculates the starting grid, before the effect of tyres and luck.
    /// </summary>
    public int GetQualifyingPower(int carIndex) => carsAndBonuses.GetQualifyingPower(carIndex,
        Math.Max(0, Game.instance.player.playerChampionshipData.currentSeriesID));

    /// <summary>How many laps ahead the weather can be forecast.</summary>
    public int GetForecastingRangeLaps() =>
        (int)MathF.Floor(2 + mCars[0].traits.GetTraitBonusForCar(TraitBonus.FORECASTING)
            + mCars[1].traits.GetTraitBonusForCar(TraitBonus.FORECASTING));
}
