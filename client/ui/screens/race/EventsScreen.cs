using Career;

/// <summary>The running event: what it is about, where it races next, and the way in.</summary>
public class EventsScreen : UIScreen
{
    public Label trackName, descriptionLabel, eventName;
    public Label[] raceTimers;
    public UIEventFeatureBoxEntry[] featureBoxes;
    public Flag flag;
    public CircuitSign circuitImage;
    public Node teamContainer, teamSelection, race, entered, disabled;
    public Button changeTeamButton, selectTeamButton, cancelButton, prizesButton;
    public UIMainPurchaseButton raceButton;
    public CalendarScreenEnteredRace enteredRace;
    private int mLastSecond, mDisableSeconds;

    private static EventManager Event => Game.instance.eventManager;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    public override bool hasRaceClock => Queue.waitsFor == GameModes.Event;

    protected override void Layout(Ui ui) => ui.ListAndDetail(page =>
    {
        screenName = Texts.Event;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(place =>
        {
            place.Put<FieldLook>("Sky", out var sky).Fill();
            (sky.Kind, sky.Radius, sky.Sinks) = (Field.Dusk, Theme.PanelCorner, 60);
            place.Put("Circuit", out circuitImage).Fill(80, 80, 80, 150);
            circuitImage.Next = true;
            place.Flag(out flag, 40).At(24, 24, 40, 28);
            place.Title(out trackName).AlongFoot(40, 64, 24, 24);
            place.Name(out eventName).AlongFoot(22, 34, 24, 24);
        }).Fill(24, 88, 472, 24).On(Surface.Panel);
        page.Detail(panel => panel.Column(column =>
        {
            column.Body(out descriptionLabel, "", Ink.Bone);
            featureBoxes = column.Many<UIEventFeatureBoxEntry>(4);
            for (var i = 0; i < featureBoxes.Length; i++) featureBoxes[i].featureBoxID = i;
            column.Button(out prizesButton, Texts.TournamentPrizes, "trophy").Tall(48);
            column.Space();
            column.Words(Texts.NoEvent).As(out disabled);
            column.Button(out selectTeamButton, Texts.ChooseTeam).Tall(48).As(out teamSelection);
            column.Column(team =>
            {
                team.Small(Texts.StartsIn);
                team.Clock(out var timer);
                raceTimers = [timer];
                team.Button(out changeTeamButton, Texts.ChooseTeam).Tall(48);
            }).As(out teamContainer);
        }, 16).Pad(24).Fill());
        page.Add(out raceButton).FootRight(24, 16, 380, 56).As(out race);
        page.Add(out enteredRace).Fill(24, 88, 24, 24).Hidden().As(out entered);
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancelRaceButton);
        changeTeamButton.Clicked.Add(OnChangeTeamButton);
        selectTeamButton.Clicked.Add(OnSelectTeamButton);
        prizesButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<EventPrizesDialogBox>()?.Show());
    }

    public static void OnChangeTeamButton() => OnSelectTeamButton();
    public static void OnSelectTeamButton() => UIManager.instance.ChangeScreen(UIScreenType.EventsSelectTeamScreen);

    public override void OnEnter()
    {
        base.OnEnter();
        OwnMatchServer.Open();
        if (!Event.IsEventRunning() || Event.GetCircuit() is not { } circuit)
        {
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
            return;
        }
        (mDisableSeconds, mLastSecond) = (Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds, int.MinValue);
        SetupDetails();
        SetupRaceDetails(circuit);
        SetupRace();
    }

    public void SetupDetails()
    {
        var about = Event.GetEventLocalData();
        descriptionLabel.Say(about?.description_LocID ?? "");
        eventName.Say(about?.eventName ?? "");
        foreach (var box in featureBoxes)
        {
            var shown = about?.featureBoxIDs.IndexOf(box.featureBoxID) ?? -1;
            box.SetActive(shown >= 0);
            if (shown >= 0) box.Setup(about!.features_LocID.ElementAtOrDefault(shown) ?? "");
        }
    }

    public void SetupRaceDetails(Circuit circuit)
    {
        trackName.Say(circuit.Name);
        flag.SetNationality(Countries.ByIndex(circuit.Country));
        circuitImage.Outline = CircuitLooks.OutlineOf(circuit);
    }

    public void SetupRace()
    {
        var data = Event.GetEventChampionshipData();
        var chosen = data is { hasTeamSelect: false } || Event.selectedTeamID >= 0;
        var queued = Queue.waitsFor == GameModes.Event;
        if (Event.GetEventData() is { state: EventData.State.Disabled }) data = null;
        disabled.SetActive(data == null);
        teamSelection.SetActive(data != null && !chosen);
        teamContainer.SetActive(data != null && chosen);
        changeTeamButton.SetActive(data is { hasTeamSelect: true } && !queued);
        race.SetActive(data != null && chosen && !queued);
        entered.SetActive(data != null && chosen && queued);
        backButtonInteractable = !entered.ActiveSelf;
        if (race.ActiveSelf)
        {
            raceButton.Setup(new() { title = Texts.EnterRace, money = data!.feeMoney, tokens = data.feeTokens, transactionType = Transaction.Type.Debit }, OnEnterRace, true);
            raceButton.OverrideShowFinanceDialogBox(false);
        }
        else if (entered.ActiveSelf) enteredRace.Setup(Event.GetCircuit(), (int)GameModes.Event);
    }

    public void OnEnterRace()
    {
        if (RaceEventsScreen.HasTeam()) Queue.PayForRace(GameModes.Event, OnPaidForRace);
    }

    private void OnPaidForRace()
    {
        MultiplayerClient.instance.data.SetGameMode(GameModes.Event);
        Game.instance.player.playerChampionshipData.GoRacing();
        Game.instance.teamManager.ClearTeams();
        Queue.AddToQueue();
        SetupRace();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Event.IsEventRunning())
        {
            // Its last day is over.
            if (Queue.waitsFor != GameModes.Event && UIManager.instance is { isChangingScreen: false } ui && ui.currentScreen == this) ui.OnBackButton();
            return;
        }
        var left = Queue.GetRaceEventCountdownSeconds();
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        GameUtility.SetOptionalText(raceTimers, RaceClock.Text(left));
        raceButton.SetOpenForEntries(left.TotalSeconds > mDisableSeconds);
    }

    private void OnCancelRaceButton()
    {
        if (Queue.waitsFor != GameModes.Event) return;
        Queue.RemoveFromQueue(false);
        SetupRace();
    }
}

/// <summary>One thing that is special about an event.</summary>
public class UIEventFeatureBoxEntry : UIElement
{
    public int featureBoxID = -1;
    public Label title;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Icon("star", 18, Ink.Soft).At(0, 7, 18, 18);
        ui.Name(out title).Fill(30);
    }

    public void Setup(string text) => title.Say(text);
}
