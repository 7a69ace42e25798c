using Career;
using GameModes = VLTShared.GameModes;

/// <summary>All kinds of races one can enter, and the gate through which each of them is reached.</summary>
public class RaceEventsScreen : UIScreen
{
    private const float FADE_IN_DURATION = .5f;

    public Node exhibitionObject, eventObject;
    public RaceKind championshipRace, exhibitionRace, eventRace;

    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    protected override void Layout(Ui ui) => ui.Shop(page =>
    {
        screenName = Texts.RaceEvents;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Row(row =>
        {
            row.Add(out championshipRace).Grow();
            row.Add(out exhibitionRace).Grow().As(out exhibitionObject);
            row.Add(out eventRace).Grow().As(out eventObject);
        }, 16, stretch: true).Fill(24, 88, 24, 24);
    });

    public override void OnStart()
    {
        base.OnStart();
        championshipRace.button.Clicked.Add(() => TryAndGoRacing(GameModes.Championship));
        exhibitionRace.button.Clicked.Add(OnExhibitionRaceButton);
        eventRace.button.Clicked.Add(OnEventRaceButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        var title = Game.instance.titleDataManager;
        exhibitionObject.SetActive(title.IsFeatureActive(FeatureToggle.Exhibition));
        eventObject.SetActive(title.IsFeatureActive(FeatureToggle.ShowEvent));
        championshipRace.Setup("trophy", Texts.ChampionshipRaces, Texts.ChampionshipRacesInfo, NextCircuit(), true);
        exhibitionRace.Setup("cash", Texts.ExhibitionRace, Texts.ExhibitionInfo, null, true);
        var running = Game.instance.eventManager.IsEventRunning();
        eventRace.Setup("star", Texts.Event, running ? Texts.Event : Texts.NoEvent, Game.instance.eventManager.GetCircuit(), running);
    }

    private static Circuit? NextCircuit() => Place.currentChampionship?.Races.ElementAtOrDefault(Game.instance.raceQueueManager.nextRaceIndex) is { } race
        ? Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout) : null;

    public void OnExhibitionRaceButton()
    {
        if (!IsRespecNeeded()) TryAndGoRacing(GameModes.Exhibition);
    }

    public void OnEventRaceButton()
    {
        if (Game.instance.eventManager.IsEventRunning()) UIManager.instance.ChangeScreen(UIScreenType.EventsScreen);
    }

    /// <summary>A driver with a skill beyond the limit has to be trained anew first.</summary>
    public static bool IsRespecNeeded()
    {
        var team = Game.instance.player.team;
        return new[] { team.driver1, team.driver2 }.Any(driver => driver != null
            && UpgradeCard.RespecDriverIfRequired(driver, false, () => UIManager.instance.dialogBoxManager.TryGetCachedDialog<TalkingToPlayfabDialogBox>()?.Hide()));
    }

    /// <summary>Only a whole team gets onto a grid.</summary>
    public void TryAndGoRacing(GameModes inGameMode)
    {
        if (Game.instance.player.team is not { } team || !team.IsComplete())
        {
            UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(null, null, null, Texts.Okay, Texts.InvalidDeckInfo, Texts.InvalidDeckTitle);
            return;
        }
        Game.instance.teamManager.ClearTeams();
        ChangeScreen(inGameMode);
    }

    public void ChangeScreen(GameModes inGameMode)
    {
        if (UIManager.instance.isChangingScreen) return;
        UIScreenType? target = inGameMode switch
        {
            GameModes.PlayWithFriends => UIScreenType.CreateLobbyScreen, GameModes.Exhibition => UIScreenType.ExhibitionRaceScreen,
            GameModes.Championship => UIScreenType.CalendarScreen, _ => null,
        };
        if (target is { } screen) UIManager.instance.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, FADE_IN_DURATION);
    }
}

/// <summary>One kind of race as a large entry: its sign, its words, and a road.</summary>
public class RaceKind : UIElement
{
    public Button button;
    public Icon icon;
    public Label name, text;
    public CircuitSign circuit;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Press(out button, card =>
        {
            card.Put<FieldLook>("Sky", out var sky).Fill(0, 0, 0, 120);
            (sky.Kind, sky.Head, sky.Sinks) = (Field.Dusk, true, 60);
            card.Put("Circuit", out circuit).Fill(40, 60, 40, 190);
            circuit.Next = true;
            card.Icon(out icon, "trophy", 112).Fill(0, 60, 0, 190);
            card.Title(out name).AlongFoot(40, 68, 24, 24).Shrinks(24);
            card.Words(out text).AlongFoot(23, 40, 24, 24).Shrinks(13);
        }).Fill();
    }

    public void Setup(string sign, string what, string about, Circuit? place, bool open)
    {
        icon.Name = place == null ? sign : "";
        circuit.SetActive(place != null);
        if (place != null) circuit.Outline = CircuitLooks.OutlineOf(place);
        name.Say(what);
        text.Say(about);
        button.Interactable = open;
        Node.Pale(open ? 1 : .62f);
    }
}
