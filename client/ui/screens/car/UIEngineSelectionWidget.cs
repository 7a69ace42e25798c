/*
 * Presents one engine as a card with a main button whose action depends on the caller. One Setup
 * overload takes an engine the team owns and a press action; the other takes balance data for an
 * engine the player lacks, and either offers the series screen or shows a lock. Both go through
 * Show, which fills the card and the edit buttons, and both replace the action that the click
 * handler from OnCreate calls. As both set the visibility of the same buttons, lock and portraits,
 * a widget can be set up again for another engine.
 */
using Career;

/// <summary>
/// An engine in a list: its card, the drivers who have it, and a button for what the player can do with it.
/// </summary>
public sealed class UIEngineSelectionWidget : UIElement
{
    public const float Width = 320;
    private const float Min = 396, Max = 520;

    public UIEngineInfoWidget engineInfoWidget;
    public Button upgradeButton, infoButton;
    public Node lockedObjects;
    public Label lockedSeriesNumber;
    public UICustomEngineButtons engineEditButtons;
    private readonly HeadPortrait[] _driverPortraits = new HeadPortrait[Team.CAR_COUNT];
    /// <summary>
    /// The click handler calls whatever this field holds at that moment, so each Setup swaps the
    /// action instead of adding another handler.
    /// </summary>
    private Action _onPress = () => { };
    /// <summary>
    /// Null while the card shows an engine the player doesn't have. The info button, whose handler
    /// passes this on as non-null, is hidden in that case.
    /// </summary>
    private EngineInventoryItem? _engine;

    public EngineBalanceData? Data { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(Width, Min);
        ui.Add(out engineInfoWidget).Fill(0, 0, 0, 72);
        ui.Row(portraitRow =>
        {
            for (var car = 0; car < _driverPortraits.Length; car++)
                portraitRow.Put("Driver", out _driverPortraits[car]).Size(40, 40).Clipped(20);
        }, 6, Align.End).Right(10, 10, 96, 40);
        ui.IconButton(out infoButton, "info", 40, ButtonKind.Borderless).BottomRight(4, 282, 40, 40);
        ui.Add(out engineEditButtons).Fill().Hidden();
        engineEditButtons.LayoutOverEngineCard();
        ui.Button(out upgradeButton, " ").AlongBottom(56);
        ui.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Soft);
            locked.TextLine(out lockedSeriesNumber, "", TextColour.Bone);
        }, 10, Align.Centre).AlongBottom(56).GetNode(out lockedObjects);
    }

    /// <summary>Makes the card as tall as its row, within limits.</summary>
    public void FitHeight(ScrollView scrollView) =>
        Node.Rect.Height = Math.Clamp(scrollView.Node.Rect.Height, Min, Max);

    /// <summary>Shows only the card, without buttons. Call after <c>Setup</c>.</summary>
    public void ShowCardWithoutButtons()
    {
        // Takes over the strip of 72 that Layout keeps free under the card for the main button.
        engineInfoWidget.Node.Rect.Fill();
        // Setup switches both buttons on for an owned engine, so hiding them any earlier would be
        // undone.
        GameUtility.SetActive([upgradeButton, infoButton], false);
        engineEditButtons.SetActive(false);
        lockedObjects.SetActive(false);
    }

    protected override void OnCreate()
    {
        upgradeButton.Clicked.AddPermanent(() => _onPress());
        infoButton.Clicked.AddPermanent(() =>
            UIManager.instance.dialogBoxManager.GetDialog<EngineInfoDialogBox>()?.Show(_engine!));
    }

    /// <param name="buttonText">
    /// The text of the button. If the engine is already chosen, the button is disabled and its text says so.
    /// </param>
    public void Setup(EngineInventoryItem engine, string buttonText, bool isChosen, Action press)
    {
        Data = engine.data;
        _onPress = press;
        _engine = engine;
        infoButton.SetActive(true);
        // Has to run before the portrait loop, which reads engineEditButtons after Show has set it
        // up.
        Show(engine.data, engine);
        upgradeButton.SetActive(true);
        upgradeButton.Interactable = !isChosen;
        upgradeButton.Label.SetLocalisedText(buttonText);
        lockedObjects.SetActive(false);
        var team = Game.instance.player.team;
        for (var car = 0; car < _driverPortraits.Length; car++)
        {
            // Each car is tested on its own, so an engine fitted to both cars shows both drivers.
            // The driver check also allows the non-null access below.
            var shouldShowDriver = !engineEditButtons.CanDevelopNewEngine
                && team.GetCar(car).engine?.itemId == engine.itemId && team.GetCar(car).driver != null;
            _driverPortraits[car].SetActive(shouldShowDriver);
            if (!shouldShowDriver) continue;
            var data = DriverCardFactory.CreateCardData(team.GetCar(car).driver!);
            _driverPortraits[car].Look = data.Portrait;
            _driverPortraits[car].Quality = data.Quality;
        }
    }

    /// <summary>
    /// Shows an engine that the player doesn't have. He gets it by joining the series that unlocks it.
    /// </summary>
    public void Setup(EngineBalanceData engine)
    {
        Data = engine;
        _engine = null;
        _onPress = () => UIManager.instance.ChangeScreen(UIScreenType.SeriesSelectScreen);
        infoButton.SetActive(false);
        Show(engine, null);
        var isOpen = InventoryManager.IsUnlocked(engine);
        // The button and the lock row share the same bottom strip of 56, so isOpen shows exactly
        // one of them.
        upgradeButton.SetActive(isOpen);
        // An earlier Setup for a chosen engine may have left the button disabled.
        upgradeButton.Interactable = true;
        // UnlockSeries counts from zero, so a value of 2 is shown as tier 3.
        upgradeButton.Label.Text = Localisation.Pair(Localisation.Localise(Texts.Join),
            Localisation.Format(Texts.Tier, engine.UnlockSeries + 1));
        lockedObjects.SetActive(!isOpen);
        lockedSeriesNumber.SetLocalisedText(Texts.HomeOpensInTier, engine.UnlockSeries + 1);
        foreach (var portrait in _driverPortraits) portrait.SetActive(false);
    }

    private void Show(EngineBalanceData engine, EngineInventoryItem? owned)
    {
        // Stays null unless the engine is custom and also owned. Balance data for a custom engine
        // the player lacks therefore doesn't bring in the player's own custom engine.
        var own = engine.IsCustom && owned != null ? Game.instance.customEngineManager.customEngine : null;
        engineEditButtons.Setup(own);
        // Read after engineEditButtons.Setup, so that the main button leaves room for the edit
        // buttons this engine has.
        upgradeButton.Node.Rect.PlaceAlongBottom(56, 0, 0, engineEditButtons.ButtonsWidth);
        engineInfoWidget.Show(engine, owned, own);
    }
}
