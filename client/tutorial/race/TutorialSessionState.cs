/// <summary>
/// Every new player's first race. It is scripted: six cars always drive
/// in the same way, while the player learns what the display shows.
/// </summary>
public sealed class TutorialSessionState() : GameState(EGameState.TutorialSessionState)
{
    /// <summary>
    /// Counts the player's team too, so two cars per team give the six cars. A fourth team would
    /// need more opposing drivers: for i = 3, the name index 2 * i - 2 is 4, past the end of the
    /// four-entry arrays.
    /// </summary>
    public const int sessionTeamCount = 3;
    private const int ShortRaceRulesID = 5, ElectricTeamCount = 11, SecondOpponentLiveryID = 126;

    /// <summary>
    /// The drivers of the electric teams. One of these teams, picked at random, is the player's rival.
    /// </summary>
    private static readonly string[] formulaEFirstNames =
    [
        "Oda", "Tibor", "Kaia", "Ruy", "Jonne", "Mila", "Edo", "Sanna", "Paulo", "Ivo", "Noor",
        "Corin", "Yuto", "Lene", "Bram", "Zola", "Arvid", "Nilo", "Inez", "Otte", "Tess", "Dario",
    ];
    /// <summary>
    /// Runs parallel to the first names: team t has entries 2t and 2t + 1, so team 4 has drivers 8
    /// and 9. Keep both arrays in the same order, or names get mixed up.
    /// </summary>
    private static readonly string[] formulaELastNames =
    [
        "Fennimore", "Halvane", "Brenholt", "Almarez", "Terwick", "Corvath", "Varnello", "Lindqvale", "Ferrimo",
        "Kestrand", "Abbaski", "Thornaby", "Minasaka", "Osterwold", "Hoekveld", "Makethu", "Stenrupp", "Ballestro",
        "Rovalde", "Grimsell", "Arkwell", "Venzone",
    ];
    /// <summary>
    /// Must stay below formulaELastNames, because static fields are initialised in textual order
    /// and ConvertAll throws on a null array. A last name needs at least three letters: "Fennimore"
    /// gives "FEN".
    /// </summary>
    private static readonly string[] formulaEThreeLetterNames =
        Array.ConvertAll(formulaELastNames, name => name[..3].ToUpperInvariant());
    /// <summary>
    /// Indexed by team rather than by driver, so it needs at least ElectricTeamCount entries.
    /// </summary>
    private static readonly int[] formulaELiveries = [14, 17, 23, 42, 86, 159, 167, 49, 150, 154, 53, 89];

    /// <summary>
    /// The names of the four opposing drivers. When the race is set up, drivers from electric teams
    /// replace all of them except the third, so Perrin Maubert is the only one whom the player sees.
    /// </summary>
    private static readonly string[] tutorialFirstNames = ["Wim", "Aino", "Perrin", "Jolanda"],
        tutorialLastNames = ["Drexler", "Kivelo", "Maubert", "Sorrente"],
        tutorialThreeLetterNames = ["DRE", "KIV", "MAU", "SOR"];
    private static readonly string[] tutorialTeamNames =
        ["Undercut", "Vireo Works", "Pelham Racing", "Norrsken", "Alta Via", "Kettle & Sons", "Marisma", "Quarry Hill"];

    /// <summary>
    /// Set by StartScriptedRace and cleared by OnExit. While it is null, Update skips the script.
    /// </summary>
    private SessionTutorialInstance? mInstance;

    private static TutorialManager Tutorials => Game.instance.tutorialManager;

    // ---- Preparing the race ----

    /// <summary>Sets the race's circuit, laps and weather. Call before the circuit is loaded.</summary>
    public static void DoPreLoad()
    {
        var stage = Tutorials.sessionTutorialId;
        var details = Game.instance.championship.GetCurrentEventDetails();
        details.lapCount = stage != TutorialManager.TUTORIAL_INTRO ? 4 : 14;
        details.sessionType = SessionDetails.SessionType.Race;
        // For a stage without a circuit here, the event keeps the circuit it already had. A
        // warning is logged, and the weather and championship are still set.
        ECircuit? venue = stage switch
        {
            TutorialManager.TUTORIAL_INTRO or TutorialManager.RACE_2 => ECircuit.CapeTown,
            TutorialManager.RACE_1 => ECircuit.Ardennes,
            _ => null,
        };
        if (venue is { } circuit)
            details.SetCircuit(Game.instance.circuitManager.GetCircuitByLocationNameLayout((int)circuit, 0)!);
        else
            Debug.LogWarning($"Failed to find circuit for session id {stage}");
        details.weather.ResetWeather();
        details.weather.SelectWeatherCurve(stage == TutorialManager.RACE_1 ? 26 : -1);
        Game.instance.sessionManager.SetChampionship(Game.instance.championship);
    }

    // ---- Starting, running and ending the race ----

    public override ScreenChange GetFirstScreenForState()
    {
        if (App.IsActive() && App.instance.sessionCameraManager?.cameraController is { } camera)
            ((CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock))
                .SetupTutorialAngle();
        AudioManager.instance.PlayCarsAmbience();
        return new(UIScreenType.SessionHUD, 2.5f, UIManager.ScreenTransition.TutorialWipe);
    }

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        // Clears and rebuilds the teams, so it has to run before the steps that prepare the
        // player's team and create the vehicles.
        MakeFakeTeams();
        var session = Game.instance.sessionManager;
        var vehicles = Game.instance.vehicleManager;
        var details = Game.instance.championship.GetCurrentEventDetails();
        var circuit = details.circuit;
        DesignDataManager.instance.LoadDesignDataForCircuit(circuit.CircuitEnum, circuit.Layout,
            (int)RaceSessionLength.Short, -1);
        Game.instance.player.team.OnPreSession();
        session.PrepareForSession();
        session.PrepareTrackPaths();
        vehicles.CreateVehiclesForSession(session.championship);
        vehicles.safetyVehicle?.Hide();
        session.eventResultsManager.CreateQualifyingResults();
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        if (App.IsActive()) App.instance.sessionCameraManager?.SetDefaultTarget();
        UI?.ClearBackStack();
        session.StartSession();
        vehicles.OnSessionStart();
        // If these rules can't be found, the race rules stay unprepared, but OnRaceRulesLoaded is
        // called all the same.
        if (Game.instance.titleDataManager.GetRules(ShortRaceRulesID) is { } rules)
            session.raceRules.PrepareForSession([.. rules.ParseRuleFlags()]);
        session.OnRaceRulesLoaded();
        // Has to follow CreateVehiclesForSession, because it marks the existing vehicles as past
        // the start line and would miss cars created later.
        StartScriptedRace(session);
    }

    private void StartScriptedRace(SessionManager session)
    {
        // The script begins in the middle of the race, with all cars under way.
        session.UpdateSessionFlag(SessionManager.Flag.Green, 0);
        foreach (var vehicle in Game.instance.vehicleManager.vehicles) vehicle.vehicleData.hasCrossedStartLine = true;
        // The session, the tutorial controller and this state share this one instance. Its ID is
        // fixed to the intro and doesn't follow Tutorials.sessionTutorialId. The script is loaded
        // before the controller receives the instance and starts it.
        mInstance = new() { sessionTutorialID = TutorialManager.TUTORIAL_INTRO };
        session.localRace = mInstance;
        mInstance.Load(SessionTutorialInstance.ReadFirstRace());
        Tutorials.sessionTutorialController.SetSessionTutorials(mInstance);
        Tutorials.sessionTutorialController.StartSessionTutorial();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        Tutorials.sessionTutorialController.Reset();
        mInstance = null;
        Game.instance.championship.ClearTeams();
    }

    public override void Update()
    {
        base.Update();
        // Returns before both the script and the simulation, so that neither runs ahead of the
        // other while a dialog covers the race.
        if (LocalSimRaceState.IsRaceCoveredByDialog) return;
        mInstance?.Step();
        // The script has already stepped here, so it can advance in a frame in which the circuit
        // is inactive and the simulation waits.
        if (!Game.instance.sessionManager.isCircuitActive) return;
        Game.instance.sessionManager.SimulationUpdate();
        Game.instance.vehicleManager.SimulationUpdate();
        Game.instance.vehicleManager.Update();
        Game.instance.sessionManager.OnUpdate();
    }

    // ---- Teams and drivers ----

    private static void MakeFakeTeams()
    {
        Game.instance.teamManager.ClearTeams();
        Game.instance.championship.PrepareSimTeams();
        var electricTeamIndex = RandomUtility.GetRandom(0, ElectricTeamCount);
        // Copies, because the calls below overwrite entries. Writing to the static arrays would
        // carry this race's names into the next one.
        string[] first =
                [.. tutorialFirstNames],
            last = [.. tutorialLastNames],
            threeLetterNames = [.. tutorialThreeLetterNames];
        UseElectricSeriesDriverName(0, 2 * electricTeamIndex);
        UseElectricSeriesDriverName(1, 2 * electricTeamIndex + 1);
        // Takes a driver from another team, so that no rival driver appears twice. Team 4 fills
        // slots 0 and 1 with drivers 8 and 9, and slot 3 gets driver 6 from team 3. Team 0 has no
        // team before it, so driver 3 from team 1 is used.
        UseElectricSeriesDriverName(3, electricTeamIndex >= 1 ? 2 * electricTeamIndex - 2 : 3);

        for (short i = 0; i < sessionTeamCount; i++)
        {
            var id = i == 0 ? "Player" : $"Bot{i}";
            // Team index 1 and the "Bot1" passed below mean the same team: the one with the
            // electric drivers.
            var record = new RSPPlayerData
                { playerPlayfabID = id, isBot = i > 0, rivalTeamIndex = 1, playerTeamIndex = i };
            var simulationTeam = Game.instance.championship.teams[i];
            if (i == 0)
                Game.instance.teamManager.AddPlayerTeam(record, "Bot1", simulationTeam);
            else
            {
                var opponent = (OpponentTeam)Game.instance.teamManager.AddOpponentTeam(record, "Bot1", simulationTeam);
                // Bot1 takes names 0 and 1, both from the electric team. Bot2 takes 2 and 3, which
                // pairs Perrin Maubert with the extra electric driver.
                for (var driver = 0; driver < SimulationTeamData.mainDriverCount; driver++)
                    simulationTeam.GetSimulationDriver(driver)!.SetName(first[2 * i - 2 + driver],
                        last[2 * i - 2 + driver], threeLetterNames[2 * i - 2 + driver]);
                // The name index must stay below 8. With a sessionTutorialId of 2, the two
                // opponents get names 3 and 6; an ID of 3 would give Bot2 index 8, past the end.
                opponent.SetupForScriptedRace(tutorialTeamNames[i * (Tutorials.sessionTutorialId + 1)],
                    i == 1 ? formulaELiveries[electricTeamIndex] : SecondOpponentLiveryID);
            }
            // Fills the grid in team order: the player's cars get places 1 and 2, Bot1's 3 and 4,
            // and Bot2's 5 and 6.
            Game.instance.teamManager.GetTeamByIndex(i)!.SetupQualifyingData(new()
            {
                playerPlayfabID = id,
                playerTeamIndex = i,
                car1QualifyingPosition = (short)(2 * i + 1),
                car2QualifyingPosition = (short)(2 * i + 2),
            });
        }
        // Needs the player's team, which the loop adds in its first pass. The opponents' driver
        // names were set directly in the loop.
        Game.instance.player.team.PopulateSimulationDataFromTeam();
        Game.instance.teamManager.SetPlayerRival();

        void UseElectricSeriesDriverName(int driverIndex, int electricDriverIndex)
        {
            first[driverIndex] = formulaEFirstNames[electricDriverIndex];
            last[driverIndex] = formulaELastNames[electricDriverIndex];
            threeLetterNames[driverIndex] = formulaEThreeLetterNames[electricDriverIndex];
        }
    }
}
