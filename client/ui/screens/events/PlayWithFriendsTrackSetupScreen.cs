/*
 * Edits a local copy of the race settings and hands it to the lobby when the host continues.
 * OnEnter loads the settings into the fields, the controls change the fields, and Refresh writes
 * the fields back to the controls without raising their events. The circuit list reports a chosen
 * tile through its callback to SelectTrack, and Refresh marks the current choice in it through
 * Mark. OnContinueButton stores the result and returns to the lobby. PickRandomCircuit is static
 * and needs no open screen.
 */
using Career;
using RaceLength = PlayWithFriends_RaceDetails.RaceLength;
using WeatherSetup = PlayWithFriends_RaceDetails.WeatherSetup;

/// <summary>
/// Lets the host of a room choose the circuit, the weather and the length of a race with friends,
/// and how much the speeds of the cars differ. He can also keep the circuit secret until the race.
/// </summary>
public class PlayWithFriendsTrackSetupScreen : UIScreen
{
    private const float Fade = .5f;
    /// <summary>
    /// Has to match the number of layout names given in Layout, because Refresh uses it to index
    /// trackLayoutToggles.
    /// </summary>
    private const int MaxTrackLayouts = 3;

    public TrackSetupCircuitListAdapter circuits;
    public UIHomeScreenCircuitDetails circuitDetails;
    public Label trackName, trackInfo;
    public Flag flag;
    public CircuitOutlineGraphic outline;
    public Toggle[] trackLayoutToggles, weatherToggles, raceLengthToggles;
    public Toggle carsMatchHostTierToggle, customCarPerformanceGapToggle, virtualSafetyCarToggle;
    public Slider carPerformanceGapSlider;
    public Label carPerformanceGapLabel;
    public Button nextCircuitButton, randomiseButton, continueToLobbyButton;
    private Node mMysteryCircuitIcon = null!, mTrackLayoutRow = null!, mWeatherAndTyresRow = null!;
    /// <summary>
    /// These fields hold the choices while the screen is open. Nothing reaches the lobby before
    /// OnContinueButton.
    /// </summary>
    private bool mMysteryTrack, mSliderPerformanceEnabled = true, mVirtualSafteyCarEnabled = true;
    /// <summary>
    /// The first is the circuit's id, as in the rows of pwfCircuits, not its position in the sorted
    /// list. The second counts that circuit's layouts from zero.
    /// </summary>
    private int mCircuitIndex, mLayoutIndex;
    private WeatherSetup mWeatherType = WeatherSetup.Random;
    private RaceLength mRaceLength = RaceLength.Long;

    private static CircuitManager Circuits => Game.instance.circuitManager;
    private static PlayWithFriends_LobbyManager LobbyManager => PlayWithFriends.instance.lobbyManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutListPage(page =>
    {
        screenName = Texts.SetUpRace;
        navBarSettings = new()
        {
            showContinueButton = false, showCalendarButton = false, showHomeButton = false, showMoney = false,
            showTokens = false, showStoreButton = false
        };
        page.Ui.Add(out circuits).Fill(24, 88, 480, 24);
        page.LayoutDetailPanel(panel =>
        {
            panel.Put<PanelGradientBackground>("Sky", out var sky).AlongTop(176);
            sky.Kind = PanelGradientKind.Dusk;
            sky.Head = true;
            sky.FadeHeight = 80;
            sky.SunY = .7f;
            panel.Put("Circuit", out outline).Right(56, 20, 154, 130);
            outline.Next = true;
            panel.Icon("help", 104, TextColour.Faint).Right(56, 20, 154, 130).GetNode(out mMysteryCircuitIcon);
            panel.IconButton(out nextCircuitButton, "forward", kind: ButtonKind.Borderless).Right(8, 61, 48, 48);
            panel.Title(out trackName).AlongTop(44, 92, 24, 212).ShrinkToFit(20);
            panel.Row(trackDetails =>
            {
                trackDetails.Flag(out flag, 24);
                trackDetails.Small(out trackInfo);
            }, 10).AlongTop(18, 140, 24, 24);
            circuitDetails = panel.Node.Add<UIHomeScreenCircuitDetails>();
            panel.Row(factsRow => circuitDetails.LayoutWeatherAndTyres(factsRow, shouldShowTyreNames: false), 24)
                .AlongTop(64, 184, 24, 24).GetNode(out mWeatherAndTyresRow);
            panel.Column(rows =>
            {
                trackLayoutToggles =
                    LayoutRadioButtons(rows, [Texts.LayoutA, Texts.LayoutB, Texts.LayoutC], out var layouts);
                mTrackLayoutRow = layouts;
                // The position of each option is cast straight to WeatherSetup in OnStart, so the
                // names have to stay in the order of the enum's values. The same holds for the
                // race lengths below and RaceLength.
                weatherToggles = LayoutRadioButtons(rows, [Texts.Wet, Texts.Dry, Texts.Random], out _);
                raceLengthToggles =
                    LayoutRadioButtons(rows, [Texts.RaceShort, Texts.RaceMedium, Texts.RaceLong], out _);
                var field = LayoutRadioButtons(rows, [Texts.ByTier, Texts.BySpread], out _);
                carsMatchHostTierToggle = field[0];
                customCarPerformanceGapToggle = field[1];
                rows.Row(speedDifferenceRow =>
                {
                    speedDifferenceRow.Slider(out carPerformanceGapSlider).Grow();
                    speedDifferenceRow.Name(out carPerformanceGapLabel).Width(172);
                    carPerformanceGapLabel.Horizontal = Align.End;
                }, 12).Height(40);
                rows.Row(safety =>
                {
                    safety.TextLine(Texts.VirtualSafetyCar, TextColour.Bone).Grow();
                    safety.Switch(out virtualSafetyCarToggle);
                }).Height(40);
            }, 6).Fill(24, 256, 24, 8);
        });
        page.Second(out randomiseButton, Texts.SurpriseRace);
        page.MainButton(out continueToLobbyButton, Texts.TakeThisRace);
    });

    /// <summary>Lays out a row of options, of which one is chosen.</summary>
    private static Toggle[] LayoutRadioButtons(UIBuilder rows, string[] optionNames, out Node row)
    {
        var toggles = new Toggle[optionNames.Length];
        rows.Tabs(tabs =>
        {
            for (var i = 0; i < optionNames.Length; i++) tabs.Tab(out toggles[i], optionNames[i]).Grow();
        }).Height(40).GetNode(out row);
        return toggles;
    }

    public override void OnStart()
    {
        base.OnStart();
        circuits.OnCircuitIdOrRandomChosen = SelectTrack;
        nextCircuitButton.Clicked.Add(OnRightChooseCircuitButton);
        randomiseButton.Clicked.Add(OnRandomiseButton);
        continueToLobbyButton.Clicked.Add(() => OnContinueButton());
        RegisterChoices(trackLayoutToggles, layout => mLayoutIndex = layout);
        RegisterChoices(weatherToggles, weather => mWeatherType = (WeatherSetup)weather);
        RegisterChoices(raceLengthToggles, length => mRaceLength = (RaceLength)length);
        RegisterChoices([carsMatchHostTierToggle, customCarPerformanceGapToggle],
            optionIndex => mSliderPerformanceEnabled = optionIndex == 1);
        virtualSafetyCarToggle.Changed.Add(on => mVirtualSafteyCarEnabled = on);
        // The slider has no field of its own. OnContinueButton reads its value directly, so a
        // change only has to update the label.
        carPerformanceGapSlider.Changed.Add(_ => UpdateSliderLabel());

        void RegisterChoices(Toggle[] toggles, Action<int> onChosen)
        {
            for (var i = 0; i < toggles.Length; i++)
            {
                // A for loop has a single variable that all its lambdas share. Without this copy,
                // each of three toggles would report 3, the value after the loop, instead of 0, 1
                // or 2.
                var optionIndex = i;
                toggles[i].Changed.Add(on =>
                {
                    // A toggle also reports being switched off, as when another option replaces
                    // it. Only the one switched on counts as a choice.
                    if (!on) return;
                    onChosen(optionIndex);
                    Refresh();
                });
            }
        }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        var race = LobbyManager.GetRaceDetails();
        var options = LobbyManager.GetLobbyOptions();
        mMysteryTrack = race.mysteryTrack;
        mWeatherType = (WeatherSetup)race.weatherSetup;
        mRaceLength = (RaceLength)race.raceLength;
        mSliderPerformanceEnabled = options.performanceEnabled;
        mVirtualSafteyCarEnabled = options.virtualSafetyCarEnabled;
        // While the cars match the host's tier, this option is in seconds, not in parts of the slider's range.
        var gap = options.performanceEnabled
            ? options.performanceNormalized
            : options.performanceNormalized / PWFLobbyOptions.performanceMaxRange;
        // Refresh sets neither the slider's value nor the safety car switch, so both get their
        // stored state here. The clamp keeps a stored gap beyond the maximum range at the slider's
        // end.
        carPerformanceGapSlider.SetWithoutEvent(Math.Clamp(gap, 0, 1));
        virtualSafetyCarToggle.SetWithoutEvent(mVirtualSafteyCarEnabled);
        // Sorts by the first order value. A row with an empty order list gets the default value
        // instead of causing an exception.
        circuits.SetItems([.. Circuits.pwfCircuits.OrderBy(row => row.order.ElementAtOrDefault(0))]);
        mCircuitIndex = race.circuitName;
        mLayoutIndex = race.circuitLayout;
    }

    /// <summary>
    /// Leaves mMysteryTrack as it is. A caller that changes it has to do so first, because Refresh
    /// reads it to decide whether the circuit may be shown.
    /// </summary>
    public void SelectCircuit(int circuit, int layout)
    {
        mCircuitIndex = circuit;
        mLayoutIndex = layout;
        Refresh();
    }

    private int TrackLayoutCount => CountTrackLayouts(mCircuitIndex);

    /// <summary>
    /// A circuit without an entry counts as having one layout, so its row of layout options stays
    /// hidden and a random choice gives layout 0.
    /// </summary>
    private static int CountTrackLayouts(int circuit) =>
        Circuits.pwfLayoutsDictionary.Find(entry => entry.id == circuit)?.layouts.Count ?? 1;

    public override void Refresh()
    {
        base.Refresh();
        // A secret circuit is treated as no place at all: its outline, flag, weather and the
        // button for the next circuit are hidden, although mCircuitIndex already holds a real
        // circuit.
        var place = mMysteryTrack ? null : Circuits.GetCircuitByLocationNameLayout(mCircuitIndex, mLayoutIndex);
        outline.SetActive(place != null);
        mMysteryCircuitIcon.SetActive(place == null);
        flag.SetActive(place != null);
        nextCircuitButton.SetActive(place != null);
        trackName.SetLocalisedText(place?.Name ?? Texts.MysteryCircuit);
        if (place == null)
            trackInfo.SetLocalisedText(Texts.MysteryInfo);
        else
        {
            outline.Outline = CircuitDetailsLookup.GetOutline(place);
            flag.SetNationality(place.Country);
            trackInfo.SetLocalisedText(Texts.LapCount, CircuitDetailsLookup.GetLapCount(place, (int)mRaceLength));
            circuitDetails.Setup(place, rain: LobbyTexts.GetRainChance(mWeatherType));
        }
        mWeatherAndTyresRow.SetActive(place != null);
        // With two layouts, A and B are shown and C is hidden. The events stay silent here,
        // because the handlers from OnStart call Refresh themselves.
        for (var i = 0; i < MaxTrackLayouts; i++)
        {
            trackLayoutToggles[i].SetActive(i < TrackLayoutCount);
            trackLayoutToggles[i].SetWithoutEvent(i == mLayoutIndex);
        }
        mTrackLayoutRow.SetActive(!mMysteryTrack && TrackLayoutCount > 1);
        for (var i = 0; i < 3; i++)
        {
            weatherToggles[i].SetWithoutEvent(i == (int)mWeatherType);
            raceLengthToggles[i].SetWithoutEvent(i == (int)mRaceLength);
        }
        carsMatchHostTierToggle.SetWithoutEvent(!mSliderPerformanceEnabled);
        customCarPerformanceGapToggle.SetWithoutEvent(mSliderPerformanceEnabled);
        // The slider is only locked while the cars match the host's tier. It keeps its value,
        // which counts again when the player switches back.
        carPerformanceGapSlider.Interactable = mSliderPerformanceEnabled;
        circuits.Mark(mCircuitIndex, mMysteryTrack);
        UpdateSliderLabel();
    }

    private void UpdateSliderLabel() => carPerformanceGapLabel.Text = mSliderPerformanceEnabled
        ? LobbyTexts.FormatCarPerformanceGap(carPerformanceGapSlider.Value)
        : "";

    /// <summary>
    /// For the mystery circuit, a real one is drawn right away and only hidden from view. Any other
    /// choice starts at layout 0, because the new circuit may have fewer layouts than the last one.
    /// </summary>
    public void SelectTrack(int circuit, bool mysteryTrack)
    {
        mMysteryTrack = mysteryTrack;
        if (mysteryTrack)
            SelectRandomCircuit();
        else
            SelectCircuit(circuit, 0);
    }

    /// <summary>
    /// Steps through the ids as consecutive numbers from zero and wraps at the end: with 20
    /// entries, 19 is followed by (19 + 1) % 20 = 0.
    /// </summary>
    public void OnRightChooseCircuitButton() =>
        SelectCircuit((mCircuitIndex + 1) % Circuits.pwfLayoutsDictionary.Count, 0);

    private void SelectRandomCircuit()
    {
        var (circuit, layout) = PickRandomCircuit();
        SelectCircuit(circuit, layout);
    }

    /// <summary>Picks a circuit and one of its layouts at random.</summary>
    public static (int Circuit, int Layout) PickRandomCircuit()
    {
        // The mystery row is left out, because it stands for a random choice and is no circuit
        // itself. At least one other row has to remain, and GetRandom must exclude its upper
        // bound, or the index below would be out of range.
        var places = Circuits.pwfCircuits.FindAll(row => !row.mysteryTrack);
        var circuit = places[GameUtility.GetRandom(0, places.Count)].circuit;
        return (circuit, GameUtility.GetRandom(0, CountTrackLayouts(circuit)));
    }

    private void OnRandomiseButton()
    {
        // Cleared before the draw, so that the Refresh at its end shows the new circuit openly.
        // The speed gap and the safety car keep their settings.
        mMysteryTrack = false;
        mWeatherType = (WeatherSetup)GameUtility.GetRandom(0, (int)WeatherSetup.Count);
        mRaceLength = (RaceLength)GameUtility.GetRandom(0, (int)RaceLength.Count);
        SelectRandomCircuit();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        // Only the host's choices are stored. Any other player just goes back to the lobby.
        if (LobbyManager.groupManager.IsPlayerHost())
        {
            var options = LobbyManager.GetLobbyOptions();
            options.performanceEnabled = mSliderPerformanceEnabled;
            options.virtualSafetyCarEnabled = mVirtualSafteyCarEnabled;
            // The unit depends on the mode: the slider's position from 0 to 1, or seconds per lap
            // when the cars match the host's tier. OnEnter has to make the same distinction when
            // it reads the value back.
            options.performanceNormalized = mSliderPerformanceEnabled
                ? carPerformanceGapSlider.Value
                : LobbyTexts.SecondsLostPerLapBySlowestCar;
            // For a secret race this passes on the circuit that was drawn when the mystery tile
            // was chosen, together with the flag that hides it.
            LobbyManager.SetRaceDetails(new PWFRaceDetails().Setup(mMysteryTrack, mCircuitIndex, mLayoutIndex,
                (int)mWeatherType, (int)mRaceLength));
            LobbyManager.SetLobbyOptions(options);
        }
        dontAddToBackStack = true;
        UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade, Fade);
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>A list of all circuits to choose from, with five in each row.</summary>
public class TrackSetupCircuitListAdapter : UIElement
{
    private const int ColumnCount = 5;

    private GridGroup mGrid = null!;
    private readonly List<UICircuitData> mCircuitWidgets = [];

    /// <summary>Called with the chosen circuit, and with true if it is the mystery circuit.</summary>
    public Action<int, bool>? OnCircuitIdOrRandomChosen { get; set; }

    protected override void Layout(UIBuilder ui) => ui.ScrollableColumn(out _,
        list => list.Grid(_ => { }, 140, 112, ColumnCount, 12, shouldStretchCells: true).With(out mGrid).Node
            .Add<ToggleGroup>()).Fill();

    public void SetItems(IReadOnlyList<CircuitDataListAdapter> rows)
    {
        // Creates only the tiles that are missing: with 12 tiles and 15 rows, three are added.
        // Existing tiles are reused, so each one gets its handler only once.
        while (mCircuitWidgets.Count < rows.Count)
        {
            var tile = UIBuilder.Make<UICircuitData>(mGrid.Node);
            tile.toggle.Group = mGrid.Node.Get<ToggleGroup>();
            tile.toggle.Changed.Add(on =>
            {
                // Reads the tile's circuit at the moment of the click, so a reused tile reports
                // the row it shows now and not the one it was made for.
                if (on) OnCircuitIdOrRandomChosen?.Invoke(tile.Circuit, tile.IsMysteryCircuit);
            });
            mCircuitWidgets.Add(tile);
        }
        for (var i = 0; i < rows.Count; i++) mCircuitWidgets[i].Setup(rows[i]);
    }

    /// <summary>
    /// With events, marking a tile would count as a choice: SelectTrack would run again and reset
    /// the layout to 0, or draw another mystery circuit. For a secret race only the mystery tile is
    /// marked, which doesn't give the drawn circuit away.
    /// </summary>
    public void Mark(int circuit, bool mystery)
    {
        foreach (var tile in mCircuitWidgets)
            tile.toggle.SetWithoutEvent(mystery
                ? tile.IsMysteryCircuit
                : !tile.IsMysteryCircuit && tile.Circuit == circuit);
    }
}

/// <summary>A circuit in the list: its outline, name and country.</summary>
public class UICircuitData : UIElement
{
    public Toggle toggle;
    public Label circuitName;
    public Flag flag;
    public CircuitOutlineGraphic outline;
    private Icon mMysteryCircuitIcon = null!;

    public int Circuit { get; private set; }
    public bool IsMysteryCircuit { get; private set; }

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Card, card =>
        {
            // The outline and the question mark take up the same space. Setup shows exactly one of
            // them.
            card.Put("Circuit", out outline).Fill(22, 10, 22, 34);
            card.Icon(out mMysteryCircuitIcon, "help", 44, TextColour.Soft).Fill(22, 10, 22, 34);
            card.Text(out circuitName, "", TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(18, 10, 6, 6)
                .ShrinkToFit(11);
            card.Flag(out flag, 20).Right(8, 8, 20, 14);
        }).Fill();

    /// <summary>
    /// Sets both the visible and the hidden state of each part, because SetItems may give a used
    /// tile a different row. A mystery row skips the lookup, so it has no flag and gets the general
    /// name.
    /// </summary>
    public void Setup(CircuitDataListAdapter row)
    {
        Circuit = row.circuit;
        IsMysteryCircuit = row.mysteryTrack;
        outline.SetActive(!IsMysteryCircuit);
        mMysteryCircuitIcon.SetActive(IsMysteryCircuit);
        var place = IsMysteryCircuit
            ? null
            : Game.instance.circuitManager.GetCircuitByLocationNameLayout(row.circuit, row.layout);
        flag.SetActive(place != null);
        if (place != null)
        {
            outline.Outline = CircuitDetailsLookup.GetOutline(place);
            flag.SetNationality(place.Country);
        }
        circuitName.SetLocalisedText(place?.Name ?? Texts.MysteryCircuit);
    }
}
