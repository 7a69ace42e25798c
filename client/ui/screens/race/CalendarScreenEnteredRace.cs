/// <summary>The race that the player has entered, until it starts.</summary>
public class CalendarScreenEnteredRace : UIElement
{
    /// <summary>
    /// Compared with the ID of the current championship. Below it, Setup shows the tips instead of
    /// the two drivers.
    /// </summary>
    private const int FirstChampionshipWithDriverStrategies = 2;
    private const string ANIM_BOOL = "Reveal";

    public Label trackName, prizeMoneyLabel, raceCountdown;
    public CircuitOutlineGraphic trackImage;
    public Flag flag;
    public Animator animator;
    public CalendarScreenDriverStrategy drivers1, drivers2;
    public Node tipContainer;
    public Button cancelButton;
    public UIHomeScreenCircuitDetails circuitDetails;
    private RacePicture mScene = null!;
    private Node mCircuitInfo = null!;
    private GameModes mMode;
    /// <summary>
    /// True from Setup until the element is deactivated. It keeps OnFrame from calling Left before
    /// a race has been set or after the element was hidden.
    /// </summary>
    private bool mUpdate;

    /// <summary>Called when the player no longer waits for the race.</summary>
    public Action Left { get; set; } = () => { };

    /// <summary>The width of the image of the circuit; 0 on pages that already show another image.</summary>
    protected virtual float ImageWidth => 480;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        animator = ui.Node.Add<Animator>();
        circuitDetails = ui.Node.Add<UIHomeScreenCircuitDetails>();
        ui.Box(place =>
        {
            place.Put<PanelGradientBackground>("Sky", out var sky).Fill();
            sky.Kind = PanelGradientKind.Dusk;
            sky.CornerRadius = Theme.PanelCornerRadius;
            sky.FadeHeight = 60;
            place.Put("Race", out mScene).Fill();
            mScene.DarkAreaHeight = 130;
            place.Put("Circuit", out trackImage).Fill(80, 80, 80, 160);
            trackImage.Next = true;
            place.Flag(out flag, 40).At(24, 24, 40, 28);
            place.Title(out trackName).AlongBottom(40, 88, 24, 24);
            place.TextLine(Texts.RaceStartsByItself).AlongBottom(23, 58, 24, 24);
        }).AlongLeft(480).GetNode(out var picture);
        // Without an image, the notice that the race starts by itself would vanish along with the
        // picture, so the column below repeats it.
        picture.SetActive(ImageWidth > 0);
        // The column's left margin is ImageWidth, so it takes the full width if there is no image.
        ui.Column(column =>
        {
            if (ImageWidth == 0) column.TextLine(Texts.RaceStartsByItself).ShrinkToFit(13);
            column.Row(row =>
            {
                row.Column(time =>
                {
                    time.Small(Texts.StartsIn);
                    time.Countdown(out raceCountdown);
                }, 0).Grow();
                row.Column(prize =>
                {
                    prize.Small(Texts.FirstPlace);
                    prize.Name(out prizeMoneyLabel);
                }, 0);
            }).Height(60);
            // The node is kept because Setup hides weather and tyres when the circuit isn't known
            // yet.
            column.Row(circuitDetails.LayoutWeatherAndTyres, 24).Pad(16, 12, 16, 12).On(Surface.SunkenArea).Height(78)
                .GetNode(out mCircuitInfo);
            column.Add(out drivers1).Height(76);
            column.Add(out drivers2).Height(76);
            // Shares its place with the two drivers above: Setup shows either them or the tips.
            column.Column(tips =>
            {
                tips.Body(out var description, "", TextColour.Bone);
                // The description and the tip below are only created here. They are handed to
                // circuitDetails, which has to have them before Setup calls it.
                circuitDetails.trackBio = [description];
                tips.Space(8);
                tips.Row(tip =>
                {
                    tip.Icon("info", 20, TextColour.Faint);
                    tip.Body(out circuitDetails.trackTip, "", TextColour.Bone).Grow();
                }, 12).Height(40);
                tips.Add(out CalendarTutorialTip tutorialTip).Height(52);
                tutorialTip.tips =
                [
                    new("tyres", Texts.TyresTip, "tyre"), new("style", Texts.StyleTip, "speed"),
                    new("engine", Texts.EngineTip, "engine")
                ];
            }).FitToContent().GetNode(out tipContainer);
            column.Space();
            column.Row(row => row.Button(out cancelButton, Texts.LeaveQueue), alignment: Align.End).Height(48);
        }, 12).Pad(24).Fill(ImageWidth);
    }

    /// <summary>
    /// A null circuit stands for an exhibition race. Each call sets the visibility of both
    /// variants, so the element can be reused for another race without being reset.
    /// </summary>
    public void Setup(Circuit? circuit, int inMode)
    {
        // The mode and the flag have to be set before OnFrame is called below, because the
        // countdown reads both.
        mMode = (GameModes)inMode;
        mUpdate = true;
        mCircuitInfo.SetActive(circuit != null);
        circuitDetails.Setup(circuit,
            mMode == GameModes.Event ? Game.instance.eventManager.GetEventChampionshipData() : null);
        animator.SetBool(ANIM_BOOL, true);
        flag.SetActive(circuit != null);
        // The outline and the car's picture fill the same box, so exactly one of them is active.
        trackImage.SetActive(circuit != null);
        mScene.SetActive(circuit == null);
        // The circuit of an exhibition race is chosen at random when
        // the race starts, so the player's car is shown instead.
        if (circuit == null)
        {
            trackName.SetLocalisedText(Texts.ExhibitionRace);
            mScene.Show(Game.instance.player.team.GetLiveryData());
        }
        else
        {
            trackName.SetLocalisedText(circuit.Name);
            flag.SetNationality(circuit.Country);
            trackImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
        }
        prizeMoneyLabel.Text = ChampionshipTexts.GetRaceWinnerPrize(mMode);
        // Hides the whole column, so that the caption doesn't stand there without a prize.
        prizeMoneyLabel.Node.Parent!.SetActive(prizeMoneyLabel.Text.Length > 0);

        // Championship 1 hides both drivers and shows the tips; championship 2 does the reverse.
        var areStrategiesLocked = ChampionshipProgress.currentChampionshipID < FirstChampionshipWithDriverStrategies;
        GameUtility.SetActive([drivers1.Node, drivers2.Node], !areStrategiesLocked);
        tipContainer.SetActive(areStrategiesLocked);
        // Fills in the countdown now instead of on the next frame. It comes before the early
        // returns, so that it happens in each case.
        OnFrame();
        if (areStrategiesLocked) return;
        // If an event lends the player a team, its drivers and strategies race, not the player's own.
        if (CurrentEventRules.CanSelectTeam
            && Game.instance.eventManager.GetEventTeamData(Game.instance.eventManager.selectedTeamID) is { } eventTeam)
        {
            // Only the first driver of each car is shown, so both lists need at least one entry.
            drivers1.Setup(eventTeam.driversCar1[0], eventTeam.strategyCar1);
            drivers2.Setup(eventTeam.driversCar2[0], eventTeam.strategyCar2);
            return;
        }
        // These numbers are the indexes of the cars in the player's team. The element keeps them
        // for its button.
        drivers1.Setup(0);
        drivers2.Setup(1);
    }

    /// <summary>
    /// Stops the countdown until the next Setup.
    /// </summary>
    protected override void OnDeactivate() => mUpdate = false;

    /// <summary>
    /// Runs on each frame. After the queue was left, Left is called again and again until this
    /// element is deactivated, so its handler has to hide the element, as CalendarScreen.Refresh
    /// does.
    /// </summary>
    protected override void OnFrame()
    {
        if (!mUpdate) return;
        var queue = Game.instance.raceQueueManager;
        if (queue.isInQueue)
            raceCountdown.Text = RaceCountdownTexts.Text(queue.GetTimeToNextStart(mMode));
        else
            Left();
    }
}

/// <summary>The driver and strategy of one of the player's cars in the entered race.</summary>
public class CalendarScreenDriverStrategy : UIElement
{
    public UIDriver driver;
    public Icon strategyIcon;
    public Label strategy, effect;
    public Button changeStrategyButton;
    /// <summary>
    /// The car whose strategy the button changes. Only the overload for the player's own cars sets
    /// it.
    /// </summary>
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        // Sits on the same node and gets its head and its name label from this layout, so both
        // must be assigned before driver.Setup runs.
        driver = ui.Node.Add<UIDriver>();
        ui.Put("Head", out driver.head).AlongLeft(108);
        ui.Row(row =>
        {
            row.Column(texts =>
            {
                texts.Heading(out driver.lastName);
                texts.Row(card =>
                {
                    card.Icon(out strategyIcon, "", 16);
                    card.Text(out strategy, "", TextStyles.NameSmall).Grow().ShrinkToFit(11);
                }, 6).Height(18);
                texts.Small(out effect).ShrinkToFit(11);
            }, 0).Grow();
            row.Button(out changeStrategyButton, Texts.Change, "swap");
        }).Fill(124, 0, 16);
        driver.lastName.IsPlainText = true;
        changeStrategyButton.Clicked.AddPermanent(OnStrategyButton);
    }

    /// <summary>
    /// Shows a car of the player's own team, with its strategy open to change.
    /// </summary>
    public void Setup(int car_index)
    {
        mCarIndex = car_index;
        var car = Game.instance.player.team.GetCar(car_index);
        driver.Setup(car.driver);
        driver.head.Team = UICharacterPortraitBody.PlayersStaffColours.Primary;
        Show(car.strategy);
        // Needed because the other overload hides the button, and the same element may have shown
        // an event's driver before.
        changeStrategyButton.SetActive(true);
    }

    /// <summary>
    /// Shows a driver whom the player only has for this event. The player can't change this driver's strategy.
    /// </summary>
    public void Setup(string driverID, string strategyID)
    {
        driver.Setup(Game.instance.inventoryManager.GetDriverOrDefaultCard(driverID));
        Show(Game.instance.inventoryManager.GetStrategyOrDefaultCard(strategyID));
        // mCarIndex keeps its former value here, which has no effect while the button that reads
        // it is hidden.
        changeStrategyButton.SetActive(false);
    }

    private void Show(StrategyInventoryItem? card)
    {
        // Without a card, its data or a trait, the icon and texts stay as they are.
        if (card?.data is not { trait: { } trait } data) return;
        strategyIcon.Name = trait.iconName;
        // Series above 5 share the colours of series 5, so a card from series 7 looks like one
        // from series 5.
        strategyIcon.Color = Theme.GetRarityColours(Math.Min(data.UnlockSeries, 5)).Light;
        strategy.SetLocalisedText(trait.name);
        effect.SetLocalisedText(trait.cardDescription, trait.SetupLocalisation());
    }

    /// <summary>
    /// Uses the index from the last Setup with a car, so that call has to come first.
    /// </summary>
    public void OnStrategyButton() => DriverStrategyOptionsScreen.OpenWithCarIndex(mCarIndex);
}
