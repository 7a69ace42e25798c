using Career;

/// <summary>One of a team's two cars, with its driver, strategy and engine.</summary>
public sealed class Car
{
    private static readonly DriverBalanceData NoDriver = new();
    private static readonly EngineBalanceData NoEngine = new() { ID = "EC0" };

    private readonly Team mTeam;

    public Car(int inCarIndex, Team inTeam)
    {
        carIndex = inCarIndex;
        mTeam = inTeam;
        traits = new(this);
    }

    public int carIndex { get; }
    public Team team => mTeam;
    public CarTraits traits { get; }
    public DriverInventoryItem? driver { get; private set; }
    public StrategyInventoryItem? strategy { get; private set; }

    /// <summary>The engine in the car; null if there is none. Refresh the team's traits after setting it.</summary>
    public EngineInventoryItem? engine { get; set; }

    public bool IsComplete => driver != null && strategy != null && engine != null;

    public void SetDriver(DriverInventoryItem? inDriver)
    {
        // Keep the previous driver in the team if he has just moved to the other car.
        if (driver != null && mTeam.GetOtherCar(carIndex).driver != driver) driver.RemoveFromTeam();
        driver = inDriver;
        driver?.PutInTeam(mTeam);
        if (mTeam.IsComplete()) mTeam.RefreshTraits();
    }

    public void SetStrategy(StrategyInventoryItem? inStrategy)
    {
        strategy = inStrategy;
        if (mTeam.IsComplete()) mTeam.RefreshTraits();
    }

    /// <summary>
    /// Converts the car to a <see cref="RaceCar"/>, from which the game and the backend calculate
    /// the same race values. A missing driver or engine adds nothing to them.
    /// </summary>
    public RaceCar ToRaceCar(float pitTime)
    {
        var ids = new List<int>();
        driver?.GetAllTraitIDs(ids);
        var car = new RaceCar
        {
            Driver = driver?.data ?? NoDriver,
            DriverStatIncreases = driver?.state.Stats ?? new int[6],
            DriverTraitIds = [.. ids],
            StrategyCardTraitId = strategy?.traitID ?? 0,
            StrategyCardID = strategy?.itemId ?? "",
            Engine = engine?.data ?? NoEngine,
            PartsPerformance = mTeam.GetPartsStat(CarStat.Performance, carIndex),
            PartsReliability = mTeam.GetPartsStat(CarStat.Reliability, carIndex),
            PitTime = pitTime,
        };
        if (engine == null) return car;
        car.TopSpeedLevel = Math.Max(engine.perfLevel, 0);
        car.ReliabilityLevel = Math.Max(engine.relLevel, 0);
        car.FuelEfficiencyLevel = Math.Max(engine.feLevel, 0);
        car.EngineTraitIds = RaceCarBuilder.GetActiveTraitIds(Game.instance.titleDataManager.careerBalancingTables,
            car.Engine, engine.state);
        car.EngineModes = RaceCarBuilder.Modes(car.Engine, engine.state, carIndex);
        if (engine.isCustomEngine && Game.instance.userDataManager.customEngine is { } custom)
            RaceCarBuilder.UseCustomEngine(car, carIndex, custom.Data);
        return car;
    }
}
