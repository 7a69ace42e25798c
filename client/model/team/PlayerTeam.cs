using Career;

/// <summary>The player's own team. The same object is used for all races, until the game restarts.</summary>
public sealed class PlayerTeam : Team
{
    /// <summary>The ID of the driver in the player's second car in the very first race.</summary>
    private const string SecondDriverIDInFirstRace = "DC25";

    private string? mRivalID = "";
    private bool mIsSubmittingTeamToPlayFab, mIsSubmittingRaceTeamToPlayFab;

    /// <summary>
    /// Whether the cars have the drivers, strategies and engines for an event, not those
    /// of the player's usual team. A team for an event is never submitted to the backend.
    /// </summary>
    public bool isEventTeam { get; private set; }
    private LiveryPropertiesEntry? mEventLivery;

    public override bool isPlayersTeam => true;
    public override string teamName => Game.instance.player.teamName;
    public override CarParts carParts => Game.instance.partsManager.carParts;
    protected override FrontendBonuses? HeadquartersBonuses => Game.instance.headquarters?.bonuses;
    protected override float TyreChangeSeconds => Game.instance.titleDataManager.careerBalancingTables.Engineers
        .GetPitStopTime(Game.instance.headquarters?.data?.Engineer, HeadquartersBonuses ?? new());

    // ---- Cards ----

    /// <summary>
    /// Gives both cars the driver, strategy and engine that are stored for the team.
    /// Cards that the player doesn't own are created from the balancing data.
    /// </summary>
    public void Setup(TeamSerialized? deck, bool isEvent)
    {
        isEventTeam = isEvent;
        if (deck == null || !deck.IsComplete())
        {
            SetupTutorialTeam(true);
            return;
        }
        var inventory = Game.instance.inventoryManager;
        for (var i = 0; i < CAR_COUNT; i++)
        {
            GetCar(i).SetDriver(inventory.GetDriverOrDefaultCard(deck.Drivers[i].ItemId));
            GetCar(i).SetStrategy(inventory.GetStrategyOrDefaultCard(deck.Strategies[i].ItemId));
            GetCar(i).engine = inventory.GetEngineOrDefaultCard(deck.Engines[i].ItemId);
        }
        RefreshTraits();
    }

    /// <param name="useFirstRaceDrivers">
    /// Whether to use the drivers of the very first race, whom the player doesn't own yet.
    /// </param>
    public void SetupTutorialTeam(bool useFirstRaceDrivers)
    {
        var inventory = Game.instance.inventoryManager;
        for (var i = 0; i < CAR_COUNT; i++)
        {
            GetCar(i).SetStrategy(inventory.GetStrategyCard(DEFAULT_TEAM[2 + i]));
            GetCar(i).engine = inventory.GetEngineOrDefaultCard(DEFAULT_TEAM[4 + i]);
        }
        if (useFirstRaceDrivers)
        {
            var drivers = Game.instance.balanceDataManager.GetAllDriversFromSeries((int)GameEnums.Series.FE);
            drivers.RemoveAll(driver => driver.ID == SecondDriverIDInFirstRace);
            GetCar(1).SetDriver(new(SecondDriverIDInFirstRace));
            GetCar(0).SetDriver(new(drivers.Count > 0
                ? drivers[RandomUtility.GetRandom(0, drivers.Count)].ID
                : DEFAULT_TEAM[0]));
            return;
        }
        GetCar(0).SetDriver(inventory.GetDriverOrDefaultCard(DEFAULT_TEAM[0]));
        GetCar(1).SetDriver(inventory.GetDriverOrDefaultCard(DEFAULT_TEAM[1]));
        RefreshTraits();
        SubmitTeamToPlayfab(false);
        DriverContracts.InitDriverContract(driver1!, () => DriverContracts.InitDriverContract(driver2!, null));
    }

    // ---- Submitting the team ----

    public bool isSubmittingTeam => mIsSubmittingTeamToPlayFab || mIsSubmittingRaceTeamToPlayFab;
    public bool isBeingSentToBackend => isSubmittingTeam;

    public void SubmitTeam() => SubmitTeamToPlayfab(true);

    public void SubmitTeamToPlayfab(bool isRaceStart)
    {
        if (isEventTeam) return;
        mIsSubmittingTeamToPlayFab = true;
        var deck = new TeamSerialized();
        deck.Populate(this);
        deck.RefreshCachedIds();
        BackendClient.Send(server => server.Team_SubmitTeam(new()
        {
            isRaceStart = isRaceStart,
            Drivers = deck.driverIdCache,
            Strategies = deck.strategyIdCache,
            Engines = deck.engineIdCache,
        }), OnTeamSubmitted, onError: error =>
        {
            mIsSubmittingTeamToPlayFab = false;
            PlayFabUtils.OnErrorCallback(error);
        }, priority: PlayFabUtils.Priority.High);
    }

    private void OnTeamSubmitted(FunctionReply reply)
    {
        // Mark the submission as ended even if the backend has refused the team.
        // Otherwise, code that waits for the end of the submission would wait for ever.
        mIsSubmittingTeamToPlayFab = false;
        if (PlayFabUtils.CheckForError(reply)) return;
        Debug.Log("Team submitted successfully.  Submitting Race Stats");
        SetRaceStatsPlayFab();
    }

    /// <summary>Lets the backend calculate how strong both cars are in qualifying.</summary>
    public void SetRaceStatsPlayFab()
    {
        mIsSubmittingRaceTeamToPlayFab = true;
        BackendClient.Send(server => server.Team_SetRaceTeam(), result =>
        {
            mIsSubmittingRaceTeamToPlayFab = false;
            Q1 = result.RaceStats.Q1;
            Q2 = result.RaceStats.Q2;
            Debug.Log($"Q1: {Q1} Q2: {Q2}");
        }, () => mIsSubmittingRaceTeamToPlayFab = false, priority: PlayFabUtils.Priority.High);
    }

    // ---- The race ----

    public void PrepareForSession(RSPPlayerData inPlayerData, string idOfTeamsRival,
        SimulationTeamData? teamSimulationData)
    {
        mPlayerData = inPlayerData;
        mRivalID = idOfTeamsRival;
        // Restore the player's choice of tyres, in case he had already made it when he restarted the game.
        var results = Game.instance.sessionManager.eventResultsManager;
        results.playerCar1OptionIndex = inPlayerData.car1TyreOption;
        results.playerCar2OptionIndex = inPlayerData.car2TyreOption;
        AddSimulationData(teamSimulationData);
    }

    public override void AddSimulationData(SimulationTeamData? teamSimulationData)
    {
        base.AddSimulationData(teamSimulationData);
        PopulateSimulationDataFromTeam();
    }

    public void ClearRaceData()
    {
        mPlayerData = null;
        mSimulationTeam = null;
        mRivalID = null;
    }

    public override void SetupQualifyingData(RSPPlayerQualifyingData data)
    {
        base.SetupQualifyingData(data);
        var results = Game.instance.sessionManager.eventResultsManager;
        results.playerCar1OptionIndex = data.car1SelectionTyre;
        results.playerCar2OptionIndex = data.car2SelectionTyre;
    }

    public string? GetRivalID() => mRivalID;
    public override string GetPlayfabID() => MultiplayerClient.instance.data.mPlayfabPlayerID;

    /// <summary>
    /// The livery of the team's cars in the next race. It can differ from the one that the player has chosen
    /// (<see cref="CarRenderManager.GetPlayerLiveryData"/>), because an event may lend the team other cars.
    /// </summary>
    public override LiveryPropertiesEntry? GetLiveryData() => CurrentEventRules.CanSelectTeam
        ? CarRenderManager.instance.GetEventLivery()
        : CurrentEventRules.GetOrCreateEventLivery(CarRenderManager.instance.GetPlayerLiveryData(), ref mEventLivery);

    public int GetNumberOfStaffAssignedToDrivers() =>
        (driver1?.contractDetails?.Staff ?? 0) + (driver2?.contractDetails?.Staff ?? 0);

    /// <summary>How many seconds a tyre change takes, and whether traits make it faster or slower.</summary>
    public float GetPitTime(int carIndex, ref bool traitHelped, ref bool traitHurt, bool includeTraits = true)
    {
        var balance = Game.instance.titleDataManager.careerBalancingTables.Engineers;
        var baseTyreChangeSeconds = TyreChangeSeconds;
        var time = baseTyreChangeSeconds;
        if (includeTraits)
        {
            time = GetCar(carIndex).traits.ModifyPitStatForTraits(baseTyreChangeSeconds);
            var list = new List<TraitModifiers>();
            GetCar(carIndex).traits.GetTraitsModifyingCarFrontend(TraitBonus.PIT_TIME, list);
            foreach (var entry in list) time -= entry.modifier / 10f;
            list.Clear();
            GetCar(carIndex).traits.GetTraitsModifyingCarFrontend(TraitBonus.PIT_PCT, list);
            foreach (var entry in list) time *= 1 - Math.Clamp(entry.modifier / 100f, 0, 1);
            traitHelped = time < baseTyreChangeSeconds;
            traitHurt = time > baseTyreChangeSeconds;
        }
        return Math.Clamp(time, balance.minimumPitTime, balance.maxPitTime);
    }
}

public static class TeamSerializedExtensions
{
    /// <summary>
    /// Writes the IDs of the team's drivers, strategies and engines into the record
    /// that is sent to the backend. The backend knows their levels itself.
    /// </summary>
    public static void Populate(this TeamSerialized deck, Team inTeam)
    {
        for (var i = 0; i < Team.CAR_COUNT; i++)
        {
            var car = inTeam.GetCar(i);
            deck.Drivers[i].ItemId = car.driver?.itemId ?? "";
            deck.Strategies[i].ItemId = car.strategy?.itemId ?? "";
            deck.Engines[i].ItemId = car.engine?.itemId ?? "";
        }
        deck.RefreshCachedIds();
    }
}

/// <summary>The special teams, cars and rules of the event in which the player races; none in other races.</summary>
public static class CurrentEventRules
{
    private static EventChampionshipData? Event =>
        MultiplayerClient.instance.data.mGameMode == GameModes.Event
            ? Game.instance.eventManager?.GetEventChampionshipData()
            : null;

    public static bool CanSelectTeam => Event?.hasTeamSelect == true;
    public static VehicleFilter? Cars =>
        Event is { } data ? CarRenderManager.instance.GetVehicleFilterByName(data.carType) : null;
    public static ChampionshipRulesetData? EventRules =>
        Event is { } data ? Game.instance.titleDataManager.GetRules(data.ruleset) : null;

    /// <summary>
    /// Returns the livery that a team uses in the event. If the event doesn't allow the team's own
    /// car, the team gets the newest car that is allowed, painted in the colours of its own livery.
    /// </summary>
    /// <param name="eventLivery">
    /// The livery that was last created for the team. It is used again if it still fits.
    /// </param>
    public static LiveryPropertiesEntry? GetOrCreateEventLivery(LiveryPropertiesEntry? own,
        ref LiveryPropertiesEntry? eventLivery)
    {
        if (own == null || Cars is not { vehiclesIDs: [.., var newestVehicleID] } allowedCars
            || allowedCars.HasVehicleID(own.VehicleID))
            return own;
        if (eventLivery?.ID == own.ID && eventLivery.VehicleID == newestVehicleID) return eventLivery;
        var liveryColours = CarRenderManager.instance.GetPaint(own);
        return eventLivery = own.CopyForVehicle(newestVehicleID,
            TeamColor.Create(liveryColours.Primary, liveryColours.Secondary, liveryColours.Tertiary));
    }
}
