using VLTShared;

namespace SimTool;

/// <summary>Records what happens in a simulated race, such as passes and boosts.</summary>
public sealed class RaceRecorder
{
    public readonly record struct RaceEvent(int Lap, float Seconds, string Description);

    private readonly HeadlessRace _race;
    private const float SecondsToStayAheadForOvertake = 6;
    private const float MaxStandingsLagSeconds = 2;
    private readonly Pair[] _carPairs = new Pair[VehicleManager.maxVehicleCount * VehicleManager.maxVehicleCount];
    private float _lastUpdateTime, _lastFlagChangeTime;
    private readonly HashSet<(int Car, string Boost)> _activeBoosts = [];
    private readonly HashSet<(int Car, int Other)> _closeCarPairs = [];
    private readonly bool[] _isOutOfRaceByCar = new bool[VehicleManager.maxVehicleCount];
    private SessionManager.Flag _currentFlag = SessionManager.Flag.Green;
    private RacingVehicle? _leader;

    public RaceRecorder(HeadlessRace race)
    {
        _race = race;
        OvertakesByLap = new int[race.Session.lapCount + 1];
        foreach (var car in Cars)
        foreach (var other in Cars)
            _carPairs[car.id * VehicleManager.maxVehicleCount + other.id].IsFirstCarAhead =
                car.standingsPosition < other.standingsPosition;
        _leader = race.Session.GetLeader();
        CarNamesByGridPlace = [.. race.Session.standings.Select(Name)];
    }

    public IReadOnlyList<string> CarNamesByGridPlace { get; }

    public List<RaceEvent> RaceEvents { get; } = [];

    /// <summary>
    /// The number of passes on the track, by the lap of the car that passed; 0 is the
    /// first lap. Passes of cars that have retired or are in the pits don't count.
    /// </summary>
    public int[] OvertakesByLap { get; }

    public int[] OvertakesByCar { get; } = new int[VehicleManager.maxVehicleCount];

    public int SafetyCarCount { get; private set; }

    /// <summary>How often cars were boosted, by the kind of boost.</summary>
    public SortedDictionary<string, int> SpeedBoostCountsByKind { get; } = [];

    /// <summary>How often two cars came so close that their collision circles overlapped.</summary>
    public int CloseDuelCount { get; private set; }

    /// <summary>The smallest distance between the centres of two cars, in metres.</summary>
    public float SmallestDistanceBetweenCars { get; private set; } = float.MaxValue;

    /// <summary>
    /// Passes under a yellow flag, which forbids them. Passing a
    /// car with a serious problem is allowed and doesn't count.
    /// </summary>
    public int OvertakeCountUnderYellowFlag { get; private set; }

    public int OvertakeCountUnderSafetyCar { get; private set; }

    public int YellowFlagCount { get; private set; }

    public int LeadChangeCount { get; private set; }

    public int Retirements => _race.Session.standings.Count(car => car.behaviourManager.isRetired);

    /// <summary>The number of passes after the first lap. In the first lap, cars change places all the time.</summary>
    public int OvertakeCount => OvertakesByLap.Skip(1).Sum();

    private ReadOnlySpan<RacingVehicle> Cars => _race.Race.vehicleManager.vehicles;

    public static string Name(RacingVehicle car) => $"{car.driver.GetTeam()!.playfabID} {car.carID + 1}";

    /// <summary>Records new events in the race. Call after every frame.</summary>
    public void Update()
    {
        var session = _race.Session;
        if (session.flag != _currentFlag)
        {
            _currentFlag = session.flag;
            _lastFlagChangeTime = _race.Seconds;
            if (_currentFlag == SessionManager.Flag.VirtualSafetyCar) SafetyCarCount++;
            if (_currentFlag == SessionManager.Flag.Yellow) YellowFlagCount++;
            if (DescribeFlag(_currentFlag) is { } description) AddRaceEvent(description);
        }

        foreach (var car in Cars)
        {
            if (!_isOutOfRaceByCar[car.id] && car.behaviourManager.isOutOfRace)
            {
                _isOutOfRaceByCar[car.id] = true;
                AddRaceEvent(
                    $"{Name(car)} {(car.behaviourManager.isEliminated ? "is eliminated" : "retires")}, P{car.standingsPosition}");
            }
        }

        CountBoostsByKind();
        CountOvertakes();
        CountDuels();
        if (session.GetLeader() is { } leader && leader != _leader)
        {
            _leader = leader;
            if (leader.timer.lap > 0 && _currentFlag != SessionManager.Flag.Chequered)
            {
                LeadChangeCount++;
                AddRaceEvent($"{Name(leader)} takes the lead");
            }
        }
    }

    private void CountBoostsByKind()
    {
        foreach (var car in Cars)
        {
            var energyController = car.ERSController;
            Count("attack mode", car.attackModeController.mode == AttackModeController.Mode.Active);
            Count("fan boost", car.fanBoostController.isActive);
            Count("voted boost", car.teamModeBoostController.isActive);
            Count("stored energy", energyController.isActive && !energyController.IsInDefaultMode());

            void Count(string boost, bool isBoosted)
            {
                if (!isBoosted)
                    _activeBoosts.Remove((car.id, boost));
                else if (_activeBoosts.Add((car.id, boost)))
                    SpeedBoostCountsByKind[boost] = SpeedBoostCountsByKind.GetValueOrDefault(boost) + 1;
            }
        }
    }

    private void CountDuels()
    {
        foreach (var car in Cars)
        foreach (var other in Cars[..car.id])
        {
            var ownBounds = car.collisionBounds;
            var otherBounds = other.collisionBounds;
            if (!IsRacing(car) || !IsRacing(other)
                || !CollisionDetection.Intersects(ownBounds, otherBounds).intersecting)
                _closeCarPairs.Remove((car.id, other.id));
            else
            {
                SmallestDistanceBetweenCars = Math.Min(SmallestDistanceBetweenCars,
                    CollisionDetection.GetCollisionResponseMagnitude(ownBounds, otherBounds) + ownBounds.GetRadius()
                    + otherBounds.GetRadius());
                if (_closeCarPairs.Add((car.id, other.id))) CloseDuelCount++;
            }
        }
    }

    /// <summary>
    /// Counts a pass once the car has stayed ahead for some seconds, because two cars side
    /// by side change places many times. A place that a car loses in the pits isn't a pass.
    /// </summary>
    private void CountOvertakes()
    {
        var step = _race.Seconds - _lastUpdateTime;
        _lastUpdateTime = _race.Seconds;
        foreach (var car in Cars)
        {
            foreach (var other in Cars)
            {
                if (car.id == other.id) continue;
                ref var overtakeProgress = ref _carPairs[car.id * VehicleManager.maxVehicleCount + other.id];
                var isAhead = car.standingsPosition < other.standingsPosition;
                if (!IsRacing(car) || !IsRacing(other))
                {
                    overtakeProgress = new(isAhead);
                }
                else if (isAhead == overtakeProgress.IsFirstCarAhead)
                {
                    overtakeProgress.Seconds = 0;
                }
                else
                {
                    if (overtakeProgress.Seconds == 0) overtakeProgress.Flag = GetFlagDuringOvertake(other);
                    if ((overtakeProgress.Seconds += step) < SecondsToStayAheadForOvertake) continue;
                    if (isAhead && _currentFlag != SessionManager.Flag.Chequered)
                        CountOvertake(car, overtakeProgress.Flag);
                    overtakeProgress = new(isAhead);
                }
            }
        }
    }

    /// <summary>
    /// Returns the flag that was shown when a car was passed. Returns the green flag if passing was allowed in any
    /// case, because the passed car has a serious problem. Also returns the green flag if the flag has changed within
    /// the last two seconds: the cars' places are updated late, so the pass probably happened before the change.
    /// </summary>
    private SessionManager.Flag GetFlagDuringOvertake(RacingVehicle overtakenCar) =>
        _race.Seconds - _lastFlagChangeTime < MaxStandingsLagSeconds
        || overtakenCar.performance.IsExperiencingCriticalIssue()
            ? SessionManager.Flag.Green
            : _currentFlag;

    private void CountOvertake(RacingVehicle car, SessionManager.Flag flag)
    {
        OvertakesByLap[Math.Min(car.timer.lap, OvertakesByLap.Length - 1)]++;
        if (car.timer.lap > 0) OvertakesByCar[car.id]++;
        if (flag == SessionManager.Flag.Yellow) OvertakeCountUnderYellowFlag++;
        if (flag is SessionManager.Flag.VirtualSafetyCar or SessionManager.Flag.SafetyCarEnding)
            OvertakeCountUnderSafetyCar++;
    }

    private void AddRaceEvent(string text) =>
        RaceEvents.Add(new(Math.Max(_race.Session.lap, 1), _race.Seconds, text));

    /// <summary>
    /// Stores which of two cars is ahead. If the other car gets in front, <c>Seconds</c>
    /// measures for how long. Only after some seconds does this count as a pass.
    /// </summary>
    private record struct Pair(bool IsFirstCarAhead)
    {
        public float Seconds;
        public SessionManager.Flag Flag;
    }

    private static bool IsRacing(RacingVehicle car) =>
        !car.behaviourManager.isOutOfRace && car.pathController.currentPathType == PathController.PathType.Track;

    private static string? DescribeFlag(SessionManager.Flag flag) => flag switch
    {
        SessionManager.Flag.Yellow => "yellow flag: debris on the track",
        SessionManager.Flag.VirtualSafetyCar => "virtual safety car",
        SessionManager.Flag.Green => "green flag",
        _ => null,
    };
}
