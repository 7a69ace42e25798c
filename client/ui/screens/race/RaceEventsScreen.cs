/// <summary>Shows the races outside the championship, and opens the right page for each kind of race.</summary>
public class RaceEventsScreen : UIScreen
{
    private const float FADE_IN_DURATION = .5f;

    public Node exhibitionObject, eventObject;
    public UIExhibitionRace exhibitionRace;
    public UIMastersTournamentRace tournamentRace;
    public UIEventRace eventRace;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    protected override void Layout(UIBuilder ui) => ui.LayoutShopPage(page =>
    {
        screenName = Texts.RaceEvents;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Row(row =>
        {
            row.Add(out exhibitionRace).Grow().GetNode(out exhibitionObject);
            row.Add(out tournamentRace).Grow();
            row.Add(out eventRace).Grow().GetNode(out eventObject);
        }, 16, hasFullHeightChildren: true).Fill(24, 88, 24, 24);
    });

    public override void Refresh()
    {
        base.Refresh();
        var title = Game.instance.titleDataManager;
        exhibitionObject.SetActive(title.IsFeatureActive(FeatureToggle.Exhibition));
        eventObject.SetActive(title.IsFeatureActive(FeatureToggle.ShowEvent));
        if (eventObject.IsSelfActive) eventRace.Setup();
        exhibitionRace.Refresh();
        tournamentRace.RefreshPanel();
    }

    public void OnExhibitionRaceButton()
    {
        if (!IsRespecNeeded()) TryAndGoRacing(GameModes.Exhibition);
    }

    public void OnWMCRaceButton()
    {
        if (!IsRespecNeeded()) TryAndGoRacing(GameModes.WMC);
    }

    public static bool IsRespecNeeded() => UIHomeScreenRaceButton.IsRespecNeeded();

    /// <summary>Whether the player's team is complete. If it isn't, a dialog says that it can't race.</summary>
    public static bool AreBothCarsReadyToRace()
    {
        if (Game.instance.player.team is { } team && team.IsComplete()) return true;
        GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.InvalidDeckTitle, Texts.InvalidDeckInfo,
            Texts.Okay);
        return false;
    }

    public void TryAndGoRacing(GameModes inGameMode)
    {
        if (!AreBothCarsReadyToRace()) return;
        Game.instance.teamManager.ClearTeams();
        ChangeScreen(inGameMode);
    }

    public void ChangeScreen(GameModes inGameMode)
    {
        if (UIManager.instance is not { isChangingScreen: false, canChangeScreen: true }) return;
        if (inGameMode == GameModes.Championship && TryStartTutorialRace()) return;
        UIScreenType? target = inGameMode switch
        {
            GameModes.PlayWithFriends => UIScreenType.CreateLobbyScreen,
            GameModes.Exhibition => UIScreenType.ExhibitionRaceScreen,
            // After a promotion to the next tier, the player first has to join a championship there.
            GameModes.Championship => ChampionshipProgress.wasTierPromoted
                ? UIScreenType.SeriesSelectScreen
                : UIScreenType.CalendarScreen,
            _ => null,
        };
        if (target is { } screen)
            UIManager.instance.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, FADE_IN_DURATION);
    }

    /// <summary>
    /// In the tutorial, starts the next tutorial race and returns true. The last one is an exception: the player enters
    /// it in the calendar.
    /// </summary>
    private static bool TryStartTutorialRace()
    {
        if (ChampionshipProgress.currentChampionship?.IsTutorialChampionship() != true) return false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        ChampionshipProgress.raceIndex = Game.instance.tutorialManager.sessionTutorialId;
        if (ChampionshipProgress.raceIndex == TutorialManager.RACE_2) return false;
        TutorialStartState.Load();
        return true;
    }
}

/// <summary>A large card for one kind of race: its icon, when the next one starts, and what its winner gets.</summary>
public abstract class RaceKindCard : UIElement
{
    /// <summary>The height of the texts at the bottom. The cars are drawn above them.</summary>
    private const float TextHeight = 144;

    public Button button;
    public Icon icon;
    public Label name, text, countdownTitle, countdownText, prizeTitle, prize;
    public CircuitOutlineGraphic circuit;
    private RacePicture _raceScene = null!;
    private Node _countdownAndPrizeBox = null!;

    protected static RaceQueueManager Queue => Game.instance.raceQueueManager;

    /// <summary>What the card counts down to, usually the next start, and the time left.</summary>
    protected abstract (string For, TimeSpan Left) Countdown { get; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out button, card =>
        {
            card.Put("Race", out _raceScene).Fill();
            _raceScene.DarkAreaHeight = TextHeight;
            card.Put("Circuit", out circuit).Fill(56, 56, 56, TextHeight + 228);
            circuit.Next = true;
            card.Icon(out icon, "trophy", 150).Fill(0, 56, 0, TextHeight + 228);
            card.Title(out name).AlongBottom(44, 102, 24, 24).ShrinkToFit(24);
            card.TextLine(out text).AlongBottom(23, 80, 24, 24).ShrinkToFit(13);
            card.Box(factsBox =>
            {
                factsBox.Small(out countdownTitle).At(0, 0, 180, 18);
                factsBox.Heading(out countdownText).At(0, 20, 180, 26);
                factsBox.Text(out prizeTitle, Texts.FirstPlace, TextStyles.Small, TextColour.Soft, Align.End)
                    .Right(0, 0, 170, 18).ShrinkToFit(10);
                factsBox.Value(out prize).Right(0, 22, 200, 22);
            }).AlongBottom(46, 20, 24, 24).GetNode(out _countdownAndPrizeBox);
        }).Fill();
    }

    public void Setup(string iconName, string title, string description, Circuit? place, bool open, string wins = "")
    {
        _raceScene.Show(CarRenderManager.instance.GetPlayerLiveryData());
        icon.Name = place == null ? iconName : "";
        circuit.SetActive(place != null);
        if (place != null) circuit.Outline = CircuitDetailsLookup.GetOutline(place);
        name.SetLocalisedText(title);
        text.SetLocalisedText(description);
        prize.Text = wins;
        button.Interactable = open;
        _countdownAndPrizeBox.SetActive(open);
        Node.SetGraphicsAlpha(open ? 1 : .62f);
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive() || !_countdownAndPrizeBox.IsSelfActive) return;
        var (countdownTitleText, left) = Countdown;
        countdownTitle.SetLocalisedText(countdownTitleText);
        GameUtility.FormatTimeSpan(left, countdownText);
    }
}
