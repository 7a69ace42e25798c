/*
 * Answers the interface's questions from the live game state and carries out its requests, such as
 * opening a currency dialog or switching cameras. ConnectUIToGame puts an instance into
 * Services.Current and hands the stat bar a function for trait effects. Most getters go through
 * Running, which is null while no game is active, and then return a neutral value such as 0, false
 * or "". Player data, sounds and cameras come from other singletons and don't depend on Running
 * alone.
 */
using Career;

/// <summary>Provides the data and functions of the running game to the navigation bars and shared widgets.</summary>
public sealed class LiveGameAccessForUI : GameAccessForUI
{
    /// <summary>Connects the interface to the running game.</summary>
    public static void ConnectUIToGame()
    {
        Services.Current.GameAccessForUI = new LiveGameAccessForUI();
        UIFrontendStatBar.GetTraitEffectOnCarStat = (car, stat) => SumAndDescribeTraitModifiers(car, (CarStat)stat);
    }

    /// <summary>
    /// Evaluated anew at each access, so nothing here holds on to a game that has ended. A null
    /// result runs through the ?. chains below to their fallback values.
    /// </summary>
    private static Game? Running => Game.IsActive() ? Game.instance : null;
    private static PlayerChampionship? Championship => Running?.player?.playerChampionshipData;
    /// <summary>
    /// Doesn't go through Running, so GameMode, PlayerName and PlayerId have no fallback and need
    /// an existing MultiplayerClient instance.
    /// </summary>
    private static MultiplayerData Player => MultiplayerClient.instance.data;

    public override bool IsActive => Running != null;
    public override bool IsComplete => Game.IsLoaded;
    public override bool IsPlaying => App.IsActive() && App.instance.stateManager?.currentState is PlayingAppState;
    public override EGameState State => Running?.stateManager?.mCurrentState?.type ?? EGameState.Null;

    /// <summary>
    /// Both a missing championship and a negative ID give 0, so -1 becomes 0 and callers can rely
    /// on a value that isn't negative.
    /// </summary>
    public override int PlayerSeriesId => Math.Max(0, Championship?.currentSeriesID ?? 0);
    public override int StaffUnlockTier => Running?.titleDataManager.balanceDataTable.staffUnlockTier ?? 0;
    public override int PlayerCarModelId => Running?.userDataManager.GetPlayerVehicleID() ?? 0;
    public override int GameMode => (int)Player.mGameMode;

    public override bool AreControlsLockedByTutorial => Running?.tutorialManager?.isRingFenceMode == true;
    /// <summary>
    /// -1 means that no tutorial is active: there is no running game, no tutorial manager, or
    /// tutorialsActive is false.
    /// </summary>
    public override int TutorialStage => Running?.tutorialManager is { tutorialsActive: true } tutorialManager
        ? tutorialManager.sessionTutorialId
        : -1;

    public override bool IsInRaceQueue => Running?.raceQueueManager?.isInQueue == true;
    public override bool IsRaceReminderOn => Running?.raceQueueManager?.isNotifyActive == true;
    /// <summary>
    /// Zero is also the result without a race queue manager, so it doesn't prove that a race is
    /// about to start. IsInRaceQueue tells whether the player is queuing.
    /// </summary>
    public override TimeSpan TimeToRace => Running?.raceQueueManager?.GetTimeToRace() ?? default;
    public override int OnlinePlayerCount => Running?.titleDataManager.numberOfOnlinePlayers ?? 0;
    public override bool HasVIP => Running?.vipManager?.HasVIPToken() == true;
    public override bool HasVIPReward => Running?.vipManager?.HasVIPToCollect() == true;

    public override int GetBalance(CurrencyType currency) => Running?.financeManager?.Get(currency) ?? 0;

    public override void OpenCurrencyPage(CurrencyType currency)
    {
        // In the condition below, "or" belongs to the pattern and binds before &&, so the check
        // for an open dialog applies to both Money and Tokens. Their branches further down are
        // therefore reached only while a dialog is open. The other listed currencies open their
        // dialog in either case, and an unlisted one does nothing.
        var dialogManager = UIManager.instance.dialogBoxManager;
        // If the player wants to buy money or tokens, open the shop. But if a dialog
        // is open, stay on the page, and offer them in a second dialog above the first.
        if (currency is CurrencyType.Money or CurrencyType.Tokens && !dialogManager.IsDialogOpen())
            StoreScreen.OpenSegment(currency == CurrencyType.Money
                ? StoreScreen.StoreSegment.Money
                : StoreScreen.StoreSegment.Tokens);
        else if (currency == CurrencyType.Money)
            dialogManager.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.Overview, 0);
        else if (currency == CurrencyType.Tokens)
            dialogManager.GetDialog<TokensDialogBox>()?.Show();
        else if (currency == CurrencyType.InstantResearchTokens)
            dialogManager.GetDialog<InstantResearchDialogBox>()?.Show();
        else if (currency == CurrencyType.Staff)
            dialogManager.GetDialog<StaffDialogBox>()?.Show(StaffDialogBox.State.Overview);
        else if (currency == CurrencyType.ResearchPoints)
            dialogManager.GetDialog<BuildPointsPopup>()?.Show(BuildPointsPopup.Mode.Overview, 0);
        else if (currency == CurrencyType.CardShards) dialogManager.GetDialog<PartMaterialsDialogBox>()?.Show();
    }

    /// <summary>
    /// Since BusyStaffCount is itself Staff minus the unassigned staff, this comes out as the
    /// unassigned number. With 10 staff of whom 4 are unassigned, 6 are busy and 10 - 6 = 4 are
    /// available. Without headquarters data both terms are 0.
    /// </summary>
    public override int AvailableStaffCount => Staff - BusyStaffCount;

    /// <summary>
    /// Staff levels count from 1 and the table from 0, so level 1 reads entry 0. The level must lie
    /// between 1 and the number of entries, or the index throws.
    /// </summary>
    private static int Staff => Running?.headquarters is { data: { } data }
        ? Running.titleDataManager.careerBalancingTables.Headquarters.staffData[data.StaffLevel - 1].StaffAmount
        : 0;

    /// <summary>
    /// The work of the staff is spread over headquarters, parts, both drivers and the custom
    /// engine, so all of them go into the count. A seat without a driver is passed as null.
    /// </summary>
    public override int BusyStaffCount => Running is not { headquarters.data: { } data } game
        ? 0
        : Staff - StaffRules.GetUnassignedStaffCount(
            game.titleDataManager.careerBalancingTables, data, game.partsManager.partsData,
            [game.player.team.driver1?.state, game.player.team.driver2?.state], game.userDataManager.customEngine);

    /// <summary>
    /// Null until the session has event details with a circuit. The trait name alone can be null
    /// too, if the circuit's trait is unknown.
    /// </summary>
    public override RaceHeaderData? Race => Running?.sessionManager?.mEventDetails is { circuit: { } circuit } details
        ? new(circuit.Name, CountryList.GetName(circuit.Country), details.lapCount,
            Running.traitManager.GetTrackTrait(circuit.Trait)?.name)
        : null;

    public override void Continue() => Running?.stateManager?.OnContinueButton();

    public override void ShowNews() => Running?.newsManager.ShowNews(true);
    public override void OpenPage(GameWebPage page) => GameWebPages.Open(page);
    public override bool CanOpenPage(GameWebPage page) => GameWebPages.Exists(page);

    public override void SetPurchasesDisabledWarningVisible(bool show)
    {
        if (show)
            UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
        else
            PurchasesDisabledDialogBox.HideUnlessPageSellsItems();
    }

    // ---- Sounds and cameras behind the pages ----

    public override void PlaySound(string name) => AudioManager.instance[name].Play();
    public override void StopSound(string name) => AudioManager.instance[name].Stop();
    public override bool IsPlayingSound(string name) => AudioManager.instance[name].isPlaying;

    private static CameraManager? SessionCameraManager => App.IsActive() ? App.instance.sessionCameraManager : null;

    /// <summary>
    /// Null switches the circuit and its camera off. Any other value must be the exact name of a
    /// Usage member, because Enum.Parse is case-sensitive and throws ArgumentException otherwise.
    /// Without a session camera manager the ?. skips the arguments as well, so the name isn't
    /// parsed at all.
    /// </summary>
    public override void ShowCircuitBackground(string? cameraViewName)
    {
        Running?.sessionManager?.SetCircuitActive(cameraViewName != null);
        SessionCameraManager?.SetCameraEnabled(cameraViewName != null,
            cameraViewName == null ? default : Enum.Parse<SessionCameraController.Usage>(cameraViewName));
    }

    /// <summary>
    /// The two switches are independent. Each one takes effect only if its camera or car display
    /// exists at this moment; otherwise the request is dropped and not repeated here later.
    /// </summary>
    public override void SetCamerasEnabled(bool areRaceCamerasOn, bool areCarStudioCamerasOn)
    {
        if (SessionCameraManager?.cameraController?.GetCamera() is { } camera) camera.Enabled = areRaceCamerasOn;
        if (CarRenderManager.instance is { isEnabled: true, carDisplay: { } carDisplay })
            carDisplay.ToggleAllCameras(areCarStudioCamerasOn);
    }

    public override string PlayerName => Player.mPlayerName;
    public override string TeamName => Running?.player?.teamName ?? "";
    public override string PlayerId => Player.mPlayfabPlayerID;

    public override void AddToCrashReports(string key, string value) => CrashReport.AddNote(key, value);

    /// <summary>
    /// State is Null when no game is running, so that case takes the second branch as well.
    /// </summary>
    public override void ReturnToHomeScreen()
    {
        // If the player is in the menus already, only open the home
        // screen, so that he keeps his place in the queue for a race.
        if (State == EGameState.Frontend)
            UIManager.instance.navigationBars.frontendTopBar.OnHomeButton();
        else
            MultiplayerManager.GoToFrontend();
    }

    /// <summary>
    /// What traits add to a stat of one of the player's cars: the sum, and the list of these traits as text.
    /// </summary>
    private static (float, string) SumAndDescribeTraitModifiers(int car, CarStat stat)
    {
        if (Running?.player?.team is not { } team) return (0, "");
        var list = new List<TraitModifiers>();
        team.GetCar(car).traits.GetTraitsModifyingCarFrontend(stat, list);
        var unit = stat == CarStat.Performance ? " " + Localisation.Localise(Texts.PerformanceShort) : "%";
        // The sum keeps its fractions while each line of text is rounded to a whole number with a
        // sign. Two modifiers of 1.4 give "+1%" twice, but a sum of 2.8. A modifier of 0 is shown
        // as "+0".
        return (list.Sum(entry => entry.modifier),
            string.Join('\n',
                list.Select(entry =>
                    Localisation.Pair(Localisation.Localise(entry.trait.name), $"{entry.modifier:+0;-0}{unit}"))));
    }
}
