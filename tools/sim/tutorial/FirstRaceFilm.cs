using VLTShared;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace SimTool;

/// <summary>
/// Simulates and records the first race of the tutorial, with six cars. This class gives them tyres and orders
/// with which the planned story is likely to happen. Most simulated races don't follow it, so many are tried.
/// </summary>
public sealed class FirstRaceFilm
{
    public const Circuit.ECircuit Venue = Circuit.ECircuit.CapeTown;
    private const int PlayerCar = 0, TeamMate = 1, Cars = 6;

    /// <summary>
    /// How many seconds of the race pass in one second on screen. The guided
    /// races that follow have the same pace, all later ones are faster.
    /// </summary>
    public const float Pace = 3.5f;

    public const float Step = GameTimer.baseSimulationDeltaTime;

    /// <summary>The recording begins in the middle of a longer race.</summary>
    public const int LapsBefore = 8, LapsDriven = 6;

    /// <summary>The state of a car in one step of the race.</summary>
    public readonly record struct Frame(SimVector3 Place, int Path, int Position, int Lap, float Tyres, float Fuel, float FuelDelta, float Condition,
        int Compound, int Engine, int Style);

    /// <param name="Name">Null for an act that follows the last one without asking the player for anything.</param>
    public sealed record Act(string? Name, int Follow, float Shortest, float Longest, Action<FirstRaceFilm> Direct, Func<FirstRaceFilm, bool> IsDone);

    /// <summary>A recorded act. Each of its frames has the state of all cars.</summary>
    public sealed record Take(Act Act, List<Frame[]> Frames, List<float> Progress)
    {
        public float Seconds => Frames.Count * Step / Pace;
    }

    private readonly HeadlessRace _race;
    private readonly List<Frame[]> _frames = [];

    /// <summary>The progress of the race in each frame, from 0 to 1.</summary>
    private readonly List<float> _progress = [];
    private float _held;

    public List<Take> Takes { get; } = [];
    public float Seconds => Takes.Sum(take => take.Seconds);

    /// <summary>
    /// For how many seconds the player's first car is at a place that doesn't fit
    /// the story: it must never lead, and has to be third in the last two acts.
    /// </summary>
    public float Astray => Takes.Sum(take => take.Frames.Count(cars => cars[PlayerCar].Position == 1 || take.Act.Name is "Second car" or "Flag" && cars[PlayerCar].Position != 3)) * Step / Pace;

    /// <summary>The act in which the race stopped following the story; null if it followed it to the end.</summary>
    public string? Fault { get; private set; }

    public FirstRaceFilm(int seed)
    {
        _race = new(SimContent.CreateConfig(new RaceSetup(Venue) { Laps = LapsDriven }), Teams(), seed);
        _race.StepSingly();
    }

    private static MSG_Wrapper_SetupTeamsConfig Teams()
    {
        // The team that starts in front has the fastest cars, and the player's team has the fastest pit crew.
        var teams = new[] { Team(.7f, 2.2f), Team(.74f, 3.4f), Team(.7f, 3.4f) };
        var grid = new (short First, short Second)[] { (5, 6), (1, 2), (3, 4) };
        return new()
        {
            playersJsonData = Json.Write(teams.Select((team, i) => new PlayFabTeamStats.JsonEntry { id = $"{i}", RaceDeck = Json.Write(team) })),
            playersSkillLevel = new short[teams.Length],
            playerData = [.. teams.Select((_, i) => new RSPPlayerData { playerPlayfabID = $"{i}", playerTeamIndex = (short)i, rivalTeamIndex = 1 })],
            qualifyingResults = [.. grid.Select((place, i) => new RSPPlayerQualifyingData
            {
                playerPlayfabID = $"{i}", playerTeamIndex = (short)i, car1SelectionTyre = 1, car2SelectionTyre = 1,
                car1QualifyingPosition = place.First, car2QualifyingPosition = place.Second,
            })],
            gameModeID = (short)GameModes.Championship,
        };

        static TeamRaceStats Team(float pace, float stop) => new()
        {
            Car1Stats = Car(pace, stop), Car2Stats = Car(pace, stop), Driver1Stats = Driver(), Driver2Stats = Driver(), FieldSpreadInSeconds = 1,
        };
        static TeamRaceStats.CarRaceStats Car(float pace, float stop) => new() { PERF01 = pace, PERF = 200, REL = 92, FE = 60, PIT = stop, EM = [5, 2, 3] };
        static TeamRaceStats.DriverRaceStats Driver() => new() { OR = 80, OV = 80, DF = 80, SM = 80, SP = 80, QL = 80, RS = 80 };
    }

    // ---- Conditions and orders for the story ----

    private RacingVehicle Car(int id) => _race.Race.vehicleManager.vehicles[id];
    private int Place(int id) => Car(id).standingsPosition;
    private bool IsOnTrack(int id) => Car(id).pathController.currentPathType == PathController.PathType.Track;
    private bool HasStopped(int id) => Car(id).timer.stops > 0 && IsOnTrack(id);

    private void Order(int id, EngineMode engine, DrivingStyle style) => Car(id).strategy.OrderStrategy(engine, style, SessionStrategy.TeamOrders.Race);
    private void Tyres(int id, float condition) => Car(id).setup.tyreSet.SetCondition(condition);
    private void Pit(int id, TyreOption tyres) => Car(id).strategy.OrderPit(true, tyres, false, false, 0);

    /// <summary>Whether the car has been at this place long enough for the player to notice.</summary>
    private bool Holds(int id, int place)
    {
        _held = Place(id) == place ? _held + Step / Pace : 0;
        return _held >= 1.2f;
    }

    private static readonly Act[] Story =
    [
        new("Duel", PlayerCar, 8, 14, film =>
        {
            film._tyres = .72f;
            // Adds enough fuel for fast engine modes in the rest of the race.
            foreach (var id in new[] { PlayerCar, TeamMate }) film.Car(id).performance.fuel.ModifyFuelLevel(1.2f * film._race.Race.circuitScene.GetTrackPath().data.length);
            film.Tyres(TeamMate, .6f);
            film.Order(TeamMate, EngineMode.Low, DrivingStyle.Conserve);
        }, film =>
        {
            film.Wear(.012f);
            film.Bunch(PlayerCar, .4f);
            return film.Place(PlayerCar) == 5 && film.Gap(PlayerCar) < .5f;
        }),
        new("Standings", PlayerCar, 8, 16, film => film.Hunt(PlayerCar), film => film.IsCaught()),
        new("Driving style", PlayerCar, 8, 16, film =>
        {
            film.Order(PlayerCar, EngineMode.Medium, DrivingStyle.Attack);
            film.Hunt(PlayerCar);
        }, film => film.IsCaught()),
        new("Engine mode", PlayerCar, 8, 16, film =>
        {
            film.Order(PlayerCar, EngineMode.High, DrivingStyle.Attack);
            film.Hunt(PlayerCar);
        }, film => film.IsCaught()),
        new(null, PlayerCar, 5, 22, film => { }, film =>
        {
            film.Wear(film.Tyres(PlayerCar) > .1f ? .04f : 0);
            // Lets two cars overtake the player's first car.
            film.Keep(id => film.Place(id) < film.Place(PlayerCar) ? film.Lead(id, PlayerCar) > 1.5f ? .1f : 1
                : film.Place(PlayerCar) < 4 && film.Place(id) == film.Place(PlayerCar) + 1 ? 1 : .04f);
            return film.Place(PlayerCar) == 4 && film.GatesToPits(PlayerCar) is > 14 and < 60;
        }),
        new("Stop", PlayerCar, 12, 45, film =>
        {
            // The two leaders and the player's first car pit in this lap, and the leaders stay ahead. The other cars have to pit a lap later.
            for (var id = 0; id < Cars; id++)
                if (film.Place(id) <= 2 || id == PlayerCar) film.Pit(id, TyreOption.First);
        }, film =>
        {
            film.Keep(id => film.HasStopped(id) ? film.Place(id) < film.Place(PlayerCar) ? 1 : .5f : film.Place(id) <= 2 ? .5f : .2f);
            if (film.HasStopped(PlayerCar))
                for (var id = 1; id < Cars; id++)
                    if (!film.HasStopped(id) && film.IsOnTrack(id) && !film.Car(id).strategy.IsGoingToPit()) film.Pit(id, TyreOption.Second);
            return Enumerable.Range(0, Cars).All(film.HasStopped) && film.Holds(PlayerCar, 3);
        }),
        new("Second car", TeamMate, 6, 18, film =>
        {
            film.Order(TeamMate, EngineMode.High, DrivingStyle.Attack);
            film.Hunt(TeamMate);
        }, film =>
        {
            film.HoldPodium();
            film.Tyres(TeamMate, .6f);
            if (film.Place(film._hunted) < film.Place(TeamMate) && film._hunted != PlayerCar) film.Tyres(film._hunted, film.Lead(film._hunted, TeamMate) > .5f ? 0 : .04f);
            return film.Holds(TeamMate, film._prize) && film.Place(PlayerCar) == 3;
        }),
        new("Flag", PlayerCar, 4, 30, film => { }, film =>
        {
            film.HoldPodium();
            return film.Car(PlayerCar).timer.hasSeenChequeredFlag;
        }),
    ];

    private int _hunter, _hunted, _prize;

    private float Tyres(int id) => Car(id).setup.tyreSet.GetCondition();

    /// <summary>
    /// Wears down the tyres of the player's first car, by a share for each second
    /// on screen. They wear fast, because a whole stint has to fit into a minute.
    /// </summary>
    private void Wear(float aSecond) => Tyres(PlayerCar, _tyres -= aSecond * Step / Pace);
    private float _tyres;

    private void Keep(Func<int, float> tyres)
    {
        for (var id = 1; id < Cars; id++) Tyres(id, tyres(id));
    }

    /// <summary>How many seconds a car is ahead of another one; negative if it is behind.</summary>
    private float Lead(int id, int other) => Car(other).timer.gapToLeader - Car(id).timer.gapToLeader;

    /// <summary>Keeps the first three cars in their places.</summary>
    private void HoldPodium() => Keep(id => Place(id) > Place(PlayerCar) ? .3f : Lead(id, PlayerCar) > 1.5f ? .3f : 1);

    /// <summary>Keeps the field close together around one car, by giving the others better or worse tyres.</summary>
    private void Bunch(int middle, float gap)
    {
        for (var id = 0; id < Cars; id++)
        {
            if (id == middle) continue;
            var lead = Lead(id, middle) - gap * (Place(middle) - Place(id));
            Tyres(id, id == PlayerCar ? .8f : lead > 1 ? 0 : lead > .2f ? .05f : lead < -.2f ? 1 : .4f);
        }
    }

    /// <summary>Makes a car chase the next one ahead, which will get worn tyres.</summary>
    private void Hunt(int hunter)
    {
        (_hunter, _prize) = (hunter, Place(hunter) - 1);
        _hunted = _prize < 1 ? hunter : Enumerable.Range(0, Cars).First(id => Place(id) == _prize);
    }

    private bool IsCaught()
    {
        if (_hunter == PlayerCar) Wear(.012f);
        var own = Tyres(_hunter);
        Bunch(_hunter, .45f);
        if (Place(_hunted) < Place(_hunter)) Tyres(_hunted, Lead(_hunted, _hunter) > .5f ? 0 : .04f);
        Tyres(_hunter, own);
        return Holds(_hunter, _prize);
    }

    private float Gap(int id) => Car(id).timer.gapToAhead is var gap ? Math.Abs(gap) : 0;

    private int GatesToPits(int id) => IsOnTrack(id) ? _race.Race.circuitScene.pitlaneEntryTrackPathID - (Car(id).pathController.GetPreviousGate()?.id ?? 0) : 0;

    // ---- Recording ----

    public bool Shoot()
    {
        using (_race.Context.Enter())
            for (var id = 0; id < Cars; id++) Order(id, EngineMode.Medium, DrivingStyle.Neutral);
        // Skips the first lap, in which the cars still sort out their places.
        while (_race.Session.GetLeader()!.timer.lap < 1) _race.RunFrame();
        foreach (var act in Story)
        {
            _frames.Clear();
            _progress.Clear();
            _held = 0;
            using (_race.Context.Enter()) act.Direct(this);
            while (true)
            {
                _race.RunFrame();
                _frames.Add([.. Enumerable.Range(0, Cars).Select(CaptureFrame)]);
                _progress.Add((LapsBefore + LapsDriven * _race.Session.GetNormalizedSessionTime()) / (LapsBefore + LapsDriven));
                var seconds = _frames.Count * Step / Pace;
                using var _ = _race.Context.Enter();
                var isDone = act.IsDone(this);
                if (isDone && seconds >= act.Shortest) break;
                if (seconds > act.Longest || _race.HasEnded)
                {
                    Fault = act.Name ?? "Worn tyres";
                    return false;
                }
            }
            if (act.Name == null)
            {
                Takes[^1].Frames.AddRange(_frames);
                Takes[^1].Progress.AddRange(_progress);
            }
            else Takes.Add(new(act, [.. _frames], [.. _progress]));
        }
        if (Place(PlayerCar) != 3) Fault = "Flag";
        return Fault == null;
    }

    private Frame CaptureFrame(int id)
    {
        var car = Car(id);
        var (tyres, performance) = (car.setup.tyreSet, car.performance);
        return new(car.transform.position, (int)car.pathController.currentPathType, car.standingsPosition, car.timer.lap, Wear(car),
            performance.fuel.GetFuelLapsRemainingDecimal(), performance.fuel.GetTargetFuelLapDelta(1), performance.carCondition.carConditionNormalized,
            (int)tyres.GetCompound(), (int)performance.fuel.engineMode, (int)performance.drivingStyleMode);
    }

    /// <summary>
    /// The tyre condition that the recording shows. The real condition
    /// isn't shown, because it is changed to make the planned story happen.
    /// </summary>
    private float Wear(RacingVehicle car)
    {
        const float aSecond = .0105f;
        if (car.id == PlayerCar && (_sets[PlayerCar] ??= car.setup.tyreSet) == car.setup.tyreSet && car.timer.stops == 0) return _shown[PlayerCar] = car.setup.tyreSet.GetCondition();
        if (car.setup.tyreSet != _sets[car.id]) (_sets[car.id], _shown[car.id]) = (car.setup.tyreSet, _sets[car.id] == null ? _shown[car.id] : 1);
        return _shown[car.id] = Math.Max(_shown[car.id] - aSecond * Step / Pace, .04f);
    }

    private readonly float[] _shown = [.7f, .74f, .7f, .66f, .62f, .68f];
    private readonly TyreSet?[] _sets = new TyreSet?[Cars];
}
