using VLTShared;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace SimTool;

/// <summary>
/// Simulates and records the first race of the tutorial, in which six cars have to follow a planned story. Tyres
/// and orders are chosen to fit the story, but most races still go differently, so thousands of them are tried.
/// </summary>
public sealed class FirstRaceRecorder
{
    public const Circuit.ECircuit Venue = Circuit.ECircuit.CapeTown;
    private const int PlayerCarId = 0, TeamMate = 1, Cars = 6;

    /// <summary>
    /// How many seconds of the race pass in one second on screen. The other
    /// races of the tutorial run at the same speed, and all later races are faster.
    /// </summary>
    public const float RaceSecondsPerPlaybackSecond = 3.5f;

    public const float Step = GameTimer.baseSimulationDeltaTime;

    /// <summary>
    /// The game shows the recorded laps as the end of a longer race,
    /// in which the cars have already driven some laps.
    /// </summary>
    public const int LapsBeforeRecording = 8, RecordedLapCount = 6;

    /// <summary>The state of a car in one step of the race.</summary>
    public readonly record struct RecordedCarState(
        SimVector3 Coordinates,
        int Path,
        int Position,
        int Lap,
        float Tyres,
        float Fuel,
        float FuelDelta,
        float Condition,
        int Compound,
        int Engine,
        int Style);

    /// <summary>A stage of the planned story. It ends when the race has reached the planned state.</summary>
    /// <param name="Name">Null if this stage continues the previous one, without a new task for the player.</param>
    public sealed record PlannedRaceStage(
        string? Name,
        int FollowedCarId,
        float MinSeconds,
        float MaxSeconds,
        Action<FirstRaceRecorder> GiveOrders,
        Func<FirstRaceRecorder, bool> IsDone);

    /// <summary>A stage of the story as it was recorded. Each frame has the state of all cars.</summary>
    public sealed record RecordedRaceStage(
        PlannedRaceStage PlannedStage,
        List<RecordedCarState[]> Frames,
        List<float> RaceProgressByFrame)
    {
        public float Seconds => Frames.Count * Step / RaceSecondsPerPlaybackSecond;
    }

    private readonly HeadlessRace _race;
    private readonly List<RecordedCarState[]> _frames = [];

    /// <summary>The progress of the race in each frame, from 0 to 1.</summary>
    private readonly List<float> _raceProgressByFrame = [];
    private float _secondsHoldingPlace;

    public List<RecordedRaceStage> RecordedRaceStages { get; } = [];
    public float Seconds => RecordedRaceStages.Sum(recordedStage => recordedStage.Seconds);

    /// <summary>
    /// For how many seconds the player's first car is at a place that doesn't fit
    /// the story: it must never lead, and has to be third in the last two stages.
    /// </summary>
    public float SecondsWithUnplannedRaceOrder =>
        RecordedRaceStages.Sum(recordedStage => recordedStage.Frames.Count(carStates =>
            carStates[PlayerCarId].Position == 1
            || (recordedStage.PlannedStage.Name is "Second car" or "Flag" && carStates[PlayerCarId].Position != 3)))
        * Step / RaceSecondsPerPlaybackSecond;

    /// <summary>
    /// The stage of the planned story in which the race went differently; null if the race followed the whole story.
    /// </summary>
    public string? FailedStageName { get; private set; }

    public FirstRaceRecorder(int seed)
    {
        _race = new(RaceBalancingValues.CreateSimulationConfig(new RaceDefinition(Venue) { Laps = RecordedLapCount }),
            CreateTeams(), seed);
        _race.UseOneStepPerFrame();
    }

    private static MSG_Wrapper_SetupTeamsConfig CreateTeams()
    {
        // The team that starts in front has the fastest cars, and the player's team has the fastest pit crew.
        var teams = new[] { Team(.7f, 2.2f), Team(.74f, 3.4f), Team(.7f, 3.4f) };
        var grid = new (short First, short Second)[] { (5, 6), (1, 2), (3, 4) };
        return new()
        {
            playersJsonData = Json.Write(teams.Select((team, i) => new PlayFabTeamStats.JsonEntry
                { id = $"{i}", RaceDeck = Json.Write(team) })),
            playersSkillLevel = new short[teams.Length],
            playerData =
            [
                .. teams.Select((_, i) => new RSPPlayerData
                    { playerPlayfabID = $"{i}", playerTeamIndex = (short)i, rivalTeamIndex = 1 })
            ],
            qualifyingResults =
            [
                .. grid.Select((place, i) => new RSPPlayerQualifyingData
                {
                    playerPlayfabID = $"{i}", playerTeamIndex = (short)i, car1SelectionTyre = 1, car2SelectionTyre = 1,
                    car1QualifyingPosition = place.First, car2QualifyingPosition = place.Second,
                })
            ],
            gameModeID = (short)GameModes.Championship,
        };

        static TeamRaceStats Team(float pace, float pitStopSeconds) => new()
        {
            Car1Stats = Car(pace, pitStopSeconds),
            Car2Stats = Car(pace, pitStopSeconds),
            Driver1Stats = Driver(),
            Driver2Stats = Driver(),
            FieldSpreadInSeconds = 1,
        };

        static TeamRaceStats.CarRaceStats Car(float pace, float pitStopSeconds) => new()
            { PERF01 = pace, PERF = 200, REL = 92, FE = 60, PIT = pitStopSeconds, EM = [5, 2, 3] };

        static TeamRaceStats.DriverRaceStats Driver() =>
            new() { OR = 80, OV = 80, DF = 80, SM = 80, SP = 80, QL = 80, RS = 80 };
    }

    // ---- Conditions and orders for the story ----

    private RacingVehicle Car(int id) => _race.Race.vehicleManager.vehicles[id];
    private int GetPlace(int id) => Car(id).standingsPosition;
    private bool IsOnTrack(int id) => Car(id).pathController.currentPathType == PathController.PathType.Track;
    private bool HasStopped(int id) => Car(id).timer.stops > 0 && IsOnTrack(id);

    private void Order(int id, EngineMode engine, DrivingStyle style) =>
        Car(id).strategy.SetDriverOrders(engine, style, SessionStrategy.TeamOrders.Race);

    private void Tyres(int id, float condition) => Car(id).setup.tyreSet.SetCondition(condition);
    private void Pit(int id, TyreOption tyres) => Car(id).strategy.OrderPitStop(true, tyres, false, false, 0);

    /// <summary>Whether the car has been at this place long enough for the player to notice.</summary>
    private bool HasHeldPlaceLongEnough(int id, int place)
    {
        _secondsHoldingPlace = GetPlace(id) == place ? _secondsHoldingPlace + Step / RaceSecondsPerPlaybackSecond : 0;
        return _secondsHoldingPlace >= 1.2f;
    }

    private static readonly PlannedRaceStage[] TutorialRacePlan =
    [
        new("Duel", PlayerCarId, 8, 14, recording =>
        {
            recording._playerTyreCondition = .72f;
            // Adds enough fuel for fast engine modes in the rest of the race.
            foreach (var id in new[] { PlayerCarId, TeamMate })
                recording.Car(id).performance.fuel
                    .ModifyFuelLevel(1.2f * recording._race.Race.circuitScene.GetTrackPath().data.length);
            recording.Tyres(TeamMate, .6f);
            recording.Order(TeamMate, EngineMode.Low, DrivingStyle.Conserve);
        }, recording =>
        {
            recording.UpdateTyreCondition(.012f);
            recording.KeepCarsTogether(PlayerCarId, .4f);
            return recording.GetPlace(PlayerCarId) == 5 && recording.GetGapToCarAhead(PlayerCarId) < .5f;
        }),
        new("Standings", PlayerCarId, 8, 16, recording => recording.StartChase(PlayerCarId),
            recording => recording.HasChasingCarOvertaken()),
        new("Driving style", PlayerCarId, 8, 16, recording =>
        {
            recording.Order(PlayerCarId, EngineMode.Medium, DrivingStyle.Attack);
            recording.StartChase(PlayerCarId);
        }, recording => recording.HasChasingCarOvertaken()),
        new("Engine mode", PlayerCarId, 8, 16, recording =>
        {
            recording.Order(PlayerCarId, EngineMode.High, DrivingStyle.Attack);
            recording.StartChase(PlayerCarId);
        }, recording => recording.HasChasingCarOvertaken()),
        new(null, PlayerCarId, 5, 22, recording => { }, recording =>
        {
            recording.UpdateTyreCondition(recording.Tyres(PlayerCarId) > .1f ? .04f : 0);
            // Lets two cars overtake the player's first car.
            recording.SetOtherCarsTyreConditions(id =>
            {
                var place = recording.GetPlace(id);
                var playerPlace = recording.GetPlace(PlayerCarId);
                if (place < playerPlace) return recording.GetSecondsAhead(id, PlayerCarId) > 1.5f ? .1f : 1;
                return playerPlace < 4 && place == playerPlace + 1 ? 1 : .04f;
            });
            return recording.GetPlace(PlayerCarId) == 4
                && recording.GetGateCountToPitEntry(PlayerCarId) is > 14 and < 60;
        }),
        new("Stop", PlayerCarId, 12, 45, recording =>
        {
            // The two leaders and the player's first car pit in this lap, and
            // the leaders stay ahead. The other cars have to pit a lap later.
            for (var id = 0; id < Cars; id++)
                if (recording.GetPlace(id) <= 2 || id == PlayerCarId)
                    recording.Pit(id, TyreOption.First);
        }, recording =>
        {
            recording.SetOtherCarsTyreConditions(id =>
            {
                var place = recording.GetPlace(id);
                if (recording.HasStopped(id)) return place < recording.GetPlace(PlayerCarId) ? 1 : .5f;
                return place <= 2 ? .5f : .2f;
            });
            if (recording.HasStopped(PlayerCarId))
                for (var id = 1; id < Cars; id++)
                    if (!recording.HasStopped(id) && recording.IsOnTrack(id)
                        && !recording.Car(id).strategy.IsGoingToPit())
                        recording.Pit(id, TyreOption.Second);
            return Enumerable.Range(0, Cars).All(recording.HasStopped)
                && recording.HasHeldPlaceLongEnough(PlayerCarId, 3);
        }),
        new("Second car", TeamMate, 6, 18, recording =>
        {
            recording.Order(TeamMate, EngineMode.High, DrivingStyle.Attack);
            recording.StartChase(TeamMate);
        }, recording =>
        {
            recording.KeepFirstThreeCarsInOrder();
            recording.Tyres(TeamMate, .6f);
            if (recording.GetPlace(recording._chasedCarId) < recording.GetPlace(TeamMate)
                && recording._chasedCarId != PlayerCarId)
                recording.Tyres(recording._chasedCarId,
                    recording.GetSecondsAhead(recording._chasedCarId, TeamMate) > .5f ? 0 : .04f);
            return recording.HasHeldPlaceLongEnough(TeamMate, recording._placeToGain)
                && recording.GetPlace(PlayerCarId) == 3;
        }),
        new("Flag", PlayerCarId, 4, 30, recording => { }, recording =>
        {
            recording.KeepFirstThreeCarsInOrder();
            return recording.Car(PlayerCarId).timer.hasSeenChequeredFlag;
        }),
    ];

    private int _chasingCarId, _chasedCarId, _placeToGain;

    private float Tyres(int id) => Car(id).setup.tyreSet.GetCondition();

    /// <summary>
    /// Wears down the tyres of the player's first car. They wear much faster than
    /// usual, because a whole stint has to fit into one minute.
    /// </summary>
    /// <param name="wearPerPlaybackSecond">
    /// How much the tyre condition, from 0 to 1, falls in each second on screen.
    /// </param>
    private void UpdateTyreCondition(float wearPerPlaybackSecond) => Tyres(PlayerCarId,
        _playerTyreCondition -= wearPerPlaybackSecond * Step / RaceSecondsPerPlaybackSecond);

    private float _playerTyreCondition;

    private void SetOtherCarsTyreConditions(Func<int, float> tyres)
    {
        for (var id = 1; id < Cars; id++) Tyres(id, tyres(id));
    }

    /// <summary>How many seconds a car is ahead of another one; negative if it is behind.</summary>
    private float GetSecondsAhead(int id, int other) => Car(other).timer.gapToLeader - Car(id).timer.gapToLeader;

    /// <summary>Keeps the first three cars in their places.</summary>
    private void KeepFirstThreeCarsInOrder() => SetOtherCarsTyreConditions(id =>
        GetPlace(id) > GetPlace(PlayerCarId) || GetSecondsAhead(id, PlayerCarId) > 1.5f ? .3f : 1);

    /// <summary>Keeps the other cars close to one car, by giving them better or worse tyres.</summary>
    private void KeepCarsTogether(int middleCarId, float gap)
    {
        for (var id = 0; id < Cars; id++)
        {
            if (id == middleCarId) continue;
            var secondsTooFarAhead = GetSecondsAhead(id, middleCarId) - gap * (GetPlace(middleCarId) - GetPlace(id));
            var tyreCondition = secondsTooFarAhead switch
            {
                > 1 => 0,
                > .2f => .05f,
                < -.2f => 1,
                _ => .4f,
            };
            Tyres(id, id == PlayerCarId ? .8f : tyreCondition);
        }
    }

    /// <summary>Lets a car chase the next car ahead, which gets worn tyres so that it can be overtaken.</summary>
    private void StartChase(int chasingCarId)
    {
        _chasingCarId = chasingCarId;
        _placeToGain = GetPlace(chasingCarId) - 1;
        _chasedCarId = _placeToGain < 1
            ? chasingCarId
            : Enumerable.Range(0, Cars).First(id => GetPlace(id) == _placeToGain);
    }

    private bool HasChasingCarOvertaken()
    {
        if (_chasingCarId == PlayerCarId) UpdateTyreCondition(.012f);
        var own = Tyres(_chasingCarId);
        KeepCarsTogether(_chasingCarId, .45f);
        if (GetPlace(_chasedCarId) < GetPlace(_chasingCarId))
            Tyres(_chasedCarId, GetSecondsAhead(_chasedCarId, _chasingCarId) > .5f ? 0 : .04f);
        Tyres(_chasingCarId, own);
        return HasHeldPlaceLongEnough(_chasingCarId, _placeToGain);
    }

    private float GetGapToCarAhead(int id) => Car(id).timer.gapToAhead is var gap ? Math.Abs(gap) : 0;

    private int GetGateCountToPitEntry(int id) => IsOnTrack(id)
        ? _race.Race.circuitScene.pitlaneEntryTrackPathID - (Car(id).pathController.GetPreviousGate()?.id ?? 0)
        : 0;

    // ---- Recording ----

    public bool TryRecord()
    {
        using (_race.Context.Enter())
            for (var id = 0; id < Cars; id++)
                Order(id, EngineMode.Medium, DrivingStyle.Neutral);
        // Skips the first lap, in which the cars still sort out their places.
        while (_race.Session.GetLeader()!.timer.lap < 1) _race.RunFrame();
        foreach (var stage in TutorialRacePlan)
        {
            _frames.Clear();
            _raceProgressByFrame.Clear();
            _secondsHoldingPlace = 0;
            using (_race.Context.Enter()) stage.GiveOrders(this);
            while (true)
            {
                _race.RunFrame();
                _frames.Add([.. Enumerable.Range(0, Cars).Select(GetCarState)]);
                _raceProgressByFrame.Add(
                    (LapsBeforeRecording + RecordedLapCount * _race.Session.GetNormalizedSessionTime())
                    / (LapsBeforeRecording + RecordedLapCount));
                var seconds = _frames.Count * Step / RaceSecondsPerPlaybackSecond;
                using var _ = _race.Context.Enter();
                var isDone = stage.IsDone(this);
                if (isDone && seconds >= stage.MinSeconds) break;
                if (seconds > stage.MaxSeconds || _race.HasEnded)
                {
                    FailedStageName = stage.Name ?? "Worn tyres";
                    return false;
                }
            }
            if (stage.Name == null)
            {
                RecordedRaceStages[^1].Frames.AddRange(_frames);
                RecordedRaceStages[^1].RaceProgressByFrame.AddRange(_raceProgressByFrame);
            }
            else
                RecordedRaceStages.Add(new(stage, [.. _frames], [.. _raceProgressByFrame]));
        }
        if (GetPlace(PlayerCarId) != 3) FailedStageName = "Flag";
        return FailedStageName == null;
    }

    private RecordedCarState GetCarState(int id)
    {
        var car = Car(id);
        var tyres = car.setup.tyreSet;
        var performance = car.performance;
        return new(car.transform.position, (int)car.pathController.currentPathType, car.standingsPosition,
            car.timer.lap, UpdateTyreCondition(car), performance.fuel.GetFuelLapsRemainingDecimal(),
            performance.fuel.GetTargetFuelLapDelta(1), performance.carCondition.carConditionNormalized,
            (int)tyres.GetCompound(), (int)performance.fuel.engineMode, (int)performance.drivingStyleMode);
    }

    /// <summary>
    /// Updates and returns the tyre condition that the recording shows for a car. The
    /// real condition isn't shown, because it is changed to make the planned story happen.
    /// </summary>
    private float UpdateTyreCondition(RacingVehicle car)
    {
        const float wearPerPlaybackSecond = .0105f;
        if (car.id == PlayerCarId && (_previousTyreSetsByCar[PlayerCarId] ??= car.setup.tyreSet) == car.setup.tyreSet
            && car.timer.stops == 0)
            return _recordedTyreConditionsByCar[PlayerCarId] = car.setup.tyreSet.GetCondition();
        if (car.setup.tyreSet != _previousTyreSetsByCar[car.id])
        {
            if (_previousTyreSetsByCar[car.id] != null) _recordedTyreConditionsByCar[car.id] = 1;
            _previousTyreSetsByCar[car.id] = car.setup.tyreSet;
        }
        return _recordedTyreConditionsByCar[car.id] =
            Math.Max(_recordedTyreConditionsByCar[car.id] - wearPerPlaybackSecond * Step / RaceSecondsPerPlaybackSecond,
                .04f);
    }

    private readonly float[] _recordedTyreConditionsByCar = [.7f, .74f, .7f, .66f, .62f, .68f];
    private readonly TyreSet?[] _previousTyreSetsByCar = new TyreSet?[Cars];
}
