using SimCar = VLTShared.RacingVehicle;

/// <summary>
/// Gives orders to the player's cars in online races, and checks that the cars on the match server
/// follow them. Also checks that the screen shows no pit stop that a car hasn't made.
/// </summary>
public sealed class RaceOrderChecker(SimulatedServers servers, FaultyNetwork network)
{
    /// <summary>In seconds: how long a car may take to follow an order on a good connection.</summary>
    private const double MaxReactionSeconds = 10;

    private const double MaxUpdateIntervalSeconds = 4;

    private sealed class OrderedCar
    {
        /// <summary>The last orders; null while the computer decides, or if the player has given none.</summary>
        public CarOrders? Orders;

        /// <summary>
        /// How many stops the car may have made at most. Each call to the pits allows one more than it had made then.
        /// Null until the first check.
        /// </summary>
        public int? MaxStopCount;

        /// <summary>
        /// Whether the player has last called the car to the pits, or has cancelled that. Null once
        /// the car has stopped, or the radio has said that it can't follow the order.
        /// </summary>
        public bool? ShouldPit;

        /// <summary>
        /// Until then, the car may still make a stop that was cancelled. In seconds, like all times here.
        /// </summary>
        public double CancellationTime;

        /// <summary>
        /// Whether the computer drove the car at the last check. It may have called the car in since then.
        /// </summary>
        public bool WasDrivenByComputer;

        /// <summary>
        /// When the car began to differ from its orders or from the screen; null if it doesn't differ.
        /// </summary>
        public double? DifferenceStartTime;
    }

    private OrderedCar[] _cars = [new(), new()];
    private string _careerId = "", _matchId = "";
    private RadioMessagesManager? _radio;
    private double _now;

    /// <summary>The first order that a car didn't follow; null if there is none.</summary>
    public string? Fault { get; private set; }

    private MatchServer.Match? Match =>
        servers.MatchServerHub?.Matches.FirstOrDefault(match => match.Players.Contains(_careerId));

    /// <param name="teamCarIndex">0 or 1.</param>
    /// <param name="words">
    /// <c>pit TYRES REPAIR</c>, <c>cancel</c>, <c>drive ENGINE STYLE PRIORITY</c> or <c>energy MODE</c>. The numbers
    /// choose among what the car has. Does nothing if the player can't give this order now.
    /// </param>
    public void GiveOrder(int teamCarIndex, string[] words)
    {
        if (RaceHudUtility.Race is not { Flag: not RaceFlag.None } race || Match == null
            || race.GetPlayersCars().FirstOrDefault(car => car.TeamCarIndex == teamCarIndex) is not
                { IsOutOfRace: false, HasFinished: false, DriverOrderReceiver: { } orders } car)
            return;
        var ordered = _cars[teamCarIndex];
        switch (words[0])
        {
            case "pit" when !car.IsGoingToPit && !car.IsInPitLane && !car.IsPenalised
                && new NextPitStop(race, car).IsOpen:
                orders.Pit(Choose(orders.AvailableCompounds, 1), Number(2) > 0, null);
                ordered.ShouldPit = true;
                ordered.MaxStopCount = Match.Race.vehicleManager.GetVehicle(car.Number)!.timer.stops + 1;
                break;
            case "cancel" when car.IsGoingToPit && orders.CanCancelPitStop && !car.IsPenalised:
                orders.CancelPit();
                ordered.ShouldPit = false;
                ordered.CancellationTime = _now + MaxReactionSeconds;
                break;
            case "drive" when !car.IsEngineModeLocked:
                orders.SetDrivingOrders(Choose(orders.EngineModes, 1), Choose(orders.DrivingStyles, 2), Number(3) > 0);
                ordered.Orders = CarOrders.FromCar(car);
                break;
            case "energy" when orders.EnergyModes.Count > 0 && race.LeaderLap > 1 && !race.IsUnderSafetyCar:
                orders.SetEnergyMode(Choose(orders.EnergyModes, 1));
                ordered.Orders = CarOrders.FromCar(car);
                break;
        }

        int Number(int index) => int.Parse(words[index]);
        T Choose<T>(IReadOnlyList<T> choices, int index) => choices[Number(index) % choices.Count];
    }

    /// <summary>Checks both cars. Call several times a second.</summary>
    /// <param name="now">The servers' time in seconds.</param>
    public void Update(string careerId, double now)
    {
        // After a longer break, the game was asleep, and the computer has decided.
        if (now - _now > MaxUpdateIntervalSeconds) _cars = [new(), new()];
        _careerId = careerId;
        _now = now;
        if (!Game.IsLoaded || RaceHudUtility.Race is not { } race || Match is not { } match
            || Game.instance.stateManager.currentState?.type != EGameState.MultiplayerRaceState
            || match.RaceSettingsAndTeams.Id != Game.instance.sessionManager.GetMatchUniqueIDString())
            return;
        if (match.RaceSettingsAndTeams.Id != _matchId) _cars = [new(), new()];
        _matchId = match.RaceSettingsAndTeams.Id;
        if (_radio != Game.instance.sessionManager.radioMessageManager)
        {
            // The game has been restarted, and has forgotten some orders.
            _cars = [new(), new()];
            _radio = Game.instance.sessionManager.radioMessageManager;
            _radio.OnNewRadioMessage += OnRadioMessage;
        }
        foreach (var car in race.GetPlayersCars())
            if (match.Race.vehicleManager.GetVehicle(car.Number) is { } simulatedCar)
                Check(_cars[car.TeamCarIndex], car, simulatedCar);
        Fault ??= FindWrongStopCount(race, match);
    }

    /// <summary>
    /// Finds a car that has stopped less often than the screen says. The screen can
    /// show too few stops, because the game misses some of them if it was closed meanwhile.
    /// </summary>
    private static string? FindWrongStopCount(IReadOnlyRace race, MatchServer.Match match)
    {
        foreach (var car in race.Cars)
            if (match.Race.vehicleManager.GetVehicle(car.Number)?.timer.stops is { } stopCount
                && car.PitStopCount > stopCount)
                return $"The screen shows too many pit stops: {car.PitStopCount} of {stopCount} by {car.LastName}";
        return null;
    }

    private void OnRadioMessage(int teamCarIndex, RadioMessagesManager.Category category,
        RadioMessagesManager.Source source, string text)
    {
        if (source is RadioMessagesManager.Source.PitCallRefused or RadioMessagesManager.Source.PitCancellationTooLate)
            _cars[teamCarIndex].ShouldPit = null;
    }

    private void Check(OrderedCar ordered, ICarView car, SimCar simulatedCar)
    {
        var isDrivenByComputer = simulatedCar.player.LetAIDecisionMaking();
        var stopCount = simulatedCar.timer.stops;
        var isStopping = simulatedCar.strategy.IsGoingToPit() || simulatedCar.pathState.IsInPitlaneArea();
        if (stopCount > ordered.MaxStopCount)
            Fault ??= $"{car.LastName} has stopped {stopCount} times, {ordered.MaxStopCount} of them after a call";
        // Allows the stop for which the computer has called the car, or which the player has cancelled too
        // late. While the computer drives, the player's own call may also still be on its way.
        var isCallUnderway =
            MultiplayerClient.instance.network.orders.GetMostRecentEntry(MultiplayerOrder.Group.Pit, car.Number)
            != null;
        if (isDrivenByComputer || ordered.WasDrivenByComputer || ordered.MaxStopCount == null
            || _now < ordered.CancellationTime)
            ordered.MaxStopCount = isStopping || isCallUnderway ? stopCount + 1 : stopCount;
        ordered.WasDrivenByComputer = isDrivenByComputer;
        if (isDrivenByComputer) ordered.Orders = null;
        if (isDrivenByComputer || (ordered.ShouldPit == true && simulatedCar.pathState.IsInPitlaneArea()))
            ordered.ShouldPit = null;

        var difference = isDrivenByComputer || network.IsUnstable || car.IsOutOfRace || car.HasFinished
            ? null
            : FindDifference(ordered, car, simulatedCar);
        if (difference == null)
            ordered.DifferenceStartTime = null;
        else if (_now - (ordered.DifferenceStartTime ??= _now) > MaxReactionSeconds) Fault ??= difference;
    }

    private static string? FindDifference(OrderedCar ordered, ICarView car, SimCar simulatedCar)
    {
        var shown = CarOrders.FromCar(car);
        var actual = new CarOrders(simulatedCar.performance.fuel.engineMode,
            simulatedCar.performance.drivingStyle.mode, simulatedCar.ERSController.mode,
            simulatedCar.strategy.teamOrders == VLTShared.SessionStrategy.TeamOrders.AllowTeamMateThrough);
        if (shown != actual) return $"{car.LastName} does {actual}, and the screen shows {shown}";
        if (car.IsGoingToPit != simulatedCar.strategy.IsGoingToPit())
            return
                $"{car.LastName} {(car.IsGoingToPit ? "seems to come in, and doesn't" : "comes in, and nobody says so")}";
        if (ordered.ShouldPit is { } shouldPit && shouldPit != simulatedCar.strategy.IsGoingToPit())
            return
                $"{car.LastName} {(shouldPit ? "was called in, and drives on" : "was told to stay out, and comes in")}";
        if (ordered.Orders is not { } orders) return null;
        // A car that is short of fuel or energy chooses these modes itself. It keeps the engine's until the next order.
        if (car.IsEngineModeLocked) ordered.Orders = orders = orders with { Engine = actual.Engine };
        if (actual.Energy is EnergyMode.Harvest or EnergyMode.Off) orders = orders with { Energy = actual.Energy };
        return orders == actual ? null : $"{car.LastName} was told {orders}, and does {actual}";
    }
}
