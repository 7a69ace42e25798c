using Career;
using RaceLength = PlayWithFriends_RaceDetails.RaceLength;
using WeatherSetup = PlayWithFriends_RaceDetails.WeatherSetup;

/// <summary>
/// Lets the host of a room choose the circuit, the weather, the length
/// and the field of a race with friends. The circuit can be a mystery.
/// </summary>
public class PlayWithFriendsTrackSetupScreen : UIScreen
{
    private const float Fade = .5f;
    private const int MaxLayouts = 3;

    public TrackSetupCircuitListAdapter circuits;
    public UIHomeScreenCircuitDetails circuitDetails;
    public Label trackName, trackInfo;
    public Flag flag;
    public CircuitSign outline;
    public Toggle[] layoutToggles, weatherToggles, raceToggles;
    public Toggle tierPerformanceToggle, sliderPerformanceToggle, virtualSafetyCarToggle;
    public Slider performanceSlider;
    public Label performanceLabel;
    public Button nextCircuitButton, randomiseButton, continueToLobbyButton;
    private Node mHidden = null!, mLayouts = null!, mDay = null!;
    private bool mMysteryTrack, mSliderPerformanceEnabled = true, mVirtualSafteyCarEnabled = true;
    private int mCircuitIndex, mLayoutIndex;
    private WeatherSetup mWeatherType = WeatherSetup.Random;
    private RaceLength mRaceLength = RaceLength.Long;

    private static CircuitManager Circuits => Game.instance.circuitManager;
    private static PlayWithFriends_LobbyManager Room => PlayWithFriends.instance.lobbyManager;

    protected override void Layout(Ui ui) => ui.ListAndDetail(page =>
    {
        screenName = Texts.SetUpRace;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showHomeButton = false, showMoney = false, showTokens = false, showStoreButton = false };
        page.Ui.Add(out circuits).Fill(24, 88, 480, 24);
        page.Detail(panel =>
        {
            panel.Put<FieldGraphic>("Sky", out var sky).AlongTop(176);
            (sky.Kind, sky.Head, sky.Sinks, sky.SunY) = (Field.Dusk, true, 80, .7f);
            panel.Put("Circuit", out outline).Right(56, 20, 154, 130);
            outline.Next = true;
            panel.Icon("help", 104, TextColour.Faint).Right(56, 20, 154, 130).As(out mHidden);
            panel.IconButton(out nextCircuitButton, "forward", kind: ButtonKind.Bare).Right(8, 61, 48, 48);
            panel.Title(out trackName).AlongTop(44, 92, 24, 212).ShrinkToFit(20);
            panel.Row(about =>
            {
                about.Flag(out flag, 24);
                about.Small(out trackInfo);
            }, 10).AlongTop(18, 140, 24, 24);
            circuitDetails = panel.Node.Add<UIHomeScreenCircuitDetails>();
            panel.Row(facts => circuitDetails.LayOutDay(facts, named: false), 24).AlongTop(64, 184, 24, 24).As(out mDay);
            panel.Column(rows =>
            {
                layoutToggles = Choices(rows, [Texts.LayoutA, Texts.LayoutB, Texts.LayoutC], out var layouts);
                mLayouts = layouts;
                weatherToggles = Choices(rows, [Texts.Wet, Texts.Dry, Texts.Random], out _);
                raceToggles = Choices(rows, [Texts.RaceShort, Texts.RaceMedium, Texts.RaceLong], out _);
                var field = Choices(rows, [Texts.ByTier, Texts.BySpread], out _);
                (tierPerformanceToggle, sliderPerformanceToggle) = (field[0], field[1]);
                rows.Row(spread =>
                {
                    spread.Slider(out performanceSlider).Grow();
                    spread.Name(out performanceLabel).Wide(172);
                    performanceLabel.Horizontal = Align.End;
                }, 12).Tall(40);
                rows.Row(safety =>
                {
                    safety.TextLine(Texts.VirtualSafetyCar, TextColour.Bone).Grow();
                    safety.Switch(out virtualSafetyCarToggle);
                }).Tall(40);
            }, 6).Fill(24, 256, 24, 8);
        });
        page.Second(out randomiseButton, Texts.SurpriseRace);
        page.Main(out continueToLobbyButton, Texts.TakeThisRace);
    });

    /// <summary>Lays out a row of options, of which one is chosen.</summary>
    private static Toggle[] Choices(Ui rows, string[] names, out Node row)
    {
        var toggles = new Toggle[names.Length];
        rows.Tabs(tabs =>
        {
            for (var i = 0; i < names.Length; i++) tabs.Tab(out toggles[i], names[i]).Grow();
        }).Tall(40).As(out row);
        return toggles;
    }

    public override void OnStart()
    {
        base.OnStart();
        circuits.Chosen = SelectTrack;
        nextCircuitButton.Clicked.Add(OnRightChooseCircuitButton);
        randomiseButton.Clicked.Add(OnRandomiseButton);
        continueToLobbyButton.Clicked.Add(() => OnContinueButton());
        Each(layoutToggles, layout => mLayoutIndex = layout);
        Each(weatherToggles, weather => mWeatherType = (WeatherSetup)weather);
        Each(raceToggles, length => mRaceLength = (RaceLength)length);
        Each([tierPerformanceToggle, sliderPerformanceToggle], choice => mSliderPerformanceEnabled = choice == 1);
        virtualSafetyCarToggle.Changed.Add(on => mVirtualSafteyCarEnabled = on);
        performanceSlider.Changed.Add(_ => ShowSpread());

        void Each(Toggle[] toggles, Action<int> choose)
        {
            for (var i = 0; i < toggles.Length; i++)
            {
                var choice = i;
                toggles[i].Changed.Add(on =>
                {
                    if (!on) return;
                    choose(choice);
                    Refresh();
                });
            }
        }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        var (race, options) = (Room.GetRaceDetails(), Room.GetLobbyOptions());
        (mMysteryTrack, mWeatherType, mRaceLength) = (race.mysteryTrack, (WeatherSetup)race.weatherSetup, (RaceLength)race.raceLength);
        (mSliderPerformanceEnabled, mVirtualSafteyCarEnabled) = (options.performanceEnabled, options.virtualSafetyCarEnabled);
        performanceSlider.SetQuietly(Math.Clamp(options.performanceNormalized, 0, 1));
        virtualSafetyCarToggle.SetQuietly(mVirtualSafteyCarEnabled);
        circuits.SetItems([.. Circuits.pwfCircuits.OrderBy(row => row.order.ElementAtOrDefault(0))]);
        (mCircuitIndex, mLayoutIndex) = (race.circuitName, race.circuitLayout);
    }

    public void SelectCircuit(int circuit, int layout)
    {
        (mCircuitIndex, mLayoutIndex) = (circuit, layout);
        Refresh();
    }

    private int LayoutCount => CountLayouts(mCircuitIndex);
    private static int CountLayouts(int circuit) => Circuits.pwfLayoutsDictionary.Find(entry => entry.id == circuit)?.layouts.Count ?? 1;

    public override void Refresh()
    {
        base.Refresh();
        var place = mMysteryTrack ? null : Circuits.GetCircuitByLocationNameLayout(mCircuitIndex, mLayoutIndex);
        outline.SetActive(place != null);
        mHidden.SetActive(place == null);
        flag.SetActive(place != null);
        nextCircuitButton.SetActive(place != null);
        trackName.SetLocalisedText(place?.Name ?? Texts.MysteryCircuit);
        if (place == null) trackInfo.SetLocalisedText(Texts.MysteryInfo);
        else
        {
            outline.Outline = CircuitLooks.OutlineOf(place);
            flag.SetNationality(place.Country);
            trackInfo.SetLocalisedText(Texts.LapCount, CircuitLooks.Laps(place, (int)mRaceLength));
            circuitDetails.Setup(place, rain: LobbyTexts.Rain(mWeatherType));
        }
        mDay.SetActive(place != null);
        for (var i = 0; i < MaxLayouts; i++)
        {
            layoutToggles[i].SetActive(i < LayoutCount);
            layoutToggles[i].SetQuietly(i == mLayoutIndex);
        }
        mLayouts.SetActive(!mMysteryTrack && LayoutCount > 1);
        for (var i = 0; i < 3; i++)
        {
            weatherToggles[i].SetQuietly(i == (int)mWeatherType);
            raceToggles[i].SetQuietly(i == (int)mRaceLength);
        }
        tierPerformanceToggle.SetQuietly(!mSliderPerformanceEnabled);
        sliderPerformanceToggle.SetQuietly(mSliderPerformanceEnabled);
        performanceSlider.Interactable = mSliderPerformanceEnabled;
        circuits.Mark(mCircuitIndex, mMysteryTrack);
        ShowSpread();
    }

    private void ShowSpread() => performanceLabel.Text = mSliderPerformanceEnabled ? LobbyTexts.Spread(performanceSlider.Value) : "";

    public void SelectTrack(int circuit, bool mysteryTrack)
    {
        mMysteryTrack = mysteryTrack;
        if (mysteryTrack) Draw();
        else SelectCircuit(circuit, 0);
    }

    public void OnRightChooseCircuitButton() => SelectCircuit((mCircuitIndex + 1) % Circuits.pwfLayoutsDictionary.Count, 0);

    private void Draw()
    {
        var (circuit, layout) = DrawCircuit();
        SelectCircuit(circuit, layout);
    }

    /// <summary>Picks a circuit and one of its layouts at random.</summary>
    public static (int Circuit, int Layout) DrawCircuit()
    {
        var places = Circuits.pwfCircuits.FindAll(row => !row.mysteryTrack);
        var circuit = places[GameUtility.GetRandom(0, places.Count)].circuit;
        return (circuit, GameUtility.GetRandom(0, CountLayouts(circuit)));
    }

    private void OnRandomiseButton()
    {
        (mMysteryTrack, mWeatherType, mRaceLength) = (false, (WeatherSetup)GameUtility.GetRandom(0, (int)WeatherSetup.Count), (RaceLength)GameUtility.GetRandom(0, (int)RaceLength.Count));
        Draw();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (Room.groupManager.IsPlayerHost())
        {
            var options = Room.GetLobbyOptions();
            (options.performanceEnabled, options.virtualSafetyCarEnabled) = (mSliderPerformanceEnabled, mVirtualSafteyCarEnabled);
            options.performanceNormalized = mSliderPerformanceEnabled ? performanceSlider.Value : LobbyTexts.FieldSpreadOfTier;
            Room.SetRaceDetails(new PWFRaceDetails().Setup(mMysteryTrack, mCircuitIndex, mLayoutIndex, (int)mWeatherType, (int)mRaceLength));
            Room.SetLobbyOptions(options);
        }
        dontAddToBackStack = true;
        UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade, Fade);
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>All circuits of the calendar, five side by side.</summary>
public class TrackSetupCircuitListAdapter : UIElement
{
    private const int Columns = 5;

    private GridGroup _grid = null!;
    private readonly List<UICircuitData> _tiles = [];

    /// <summary>Called with the chosen circuit, and with true if it is the mystery circuit.</summary>
    public Action<int, bool>? Chosen { get; set; }

    protected override void Layout(Ui ui) => ui.Scroll(out _, list => list.Grid(_ => { }, 140, 112, Columns, 12, stretch: true).With(out _grid).Node.Add<ToggleGroup>()).Fill();

    public void SetItems(IReadOnlyList<CircuitDataListAdapter> rows)
    {
        while (_tiles.Count < rows.Count)
        {
            var tile = Ui.Make<UICircuitData>(_grid.Node);
            tile.toggle.Group = _grid.Node.Get<ToggleGroup>();
            tile.toggle.Changed.Add(on =>
            {
                if (on) Chosen?.Invoke(tile.Circuit, tile.Mystery);
            });
            _tiles.Add(tile);
        }
        for (var i = 0; i < rows.Count; i++) _tiles[i].Setup(rows[i]);
    }

    public void Mark(int circuit, bool mystery)
    {
        foreach (var tile in _tiles) tile.toggle.SetQuietly(mystery ? tile.Mystery : !tile.Mystery && tile.Circuit == circuit);
    }
}

/// <summary>A circuit in the list: its outline, name and country.</summary>
public class UICircuitData : UIElement
{
    public Toggle toggle;
    public Label circuitName;
    public Flag flag;
    public CircuitSign outline;
    private Icon _hidden = null!;

    public int Circuit { get; private set; }
    public bool Mystery { get; private set; }

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Card, card =>
    {
        card.Put("Circuit", out outline).Fill(22, 10, 22, 34);
        card.Icon(out _hidden, "help", 44, TextColour.Soft).Fill(22, 10, 22, 34);
        card.Text(out circuitName, "", TextStyles.NameS, align: Align.Centre).AlongBottom(18, 10, 6, 6).ShrinkToFit(11);
        card.Flag(out flag, 20).Right(8, 8, 20, 14);
    }).Fill();

    public void Setup(CircuitDataListAdapter row)
    {
        (Circuit, Mystery) = (row.circuit, row.mysteryTrack);
        outline.SetActive(!Mystery);
        _hidden.SetActive(Mystery);
        var place = Mystery ? null : Game.instance.circuitManager.GetCircuitByLocationNameLayout(row.circuit, row.layout);
        flag.SetActive(place != null);
        if (place != null)
        {
            outline.Outline = CircuitLooks.OutlineOf(place);
            flag.SetNationality(place.Country);
        }
        circuitName.SetLocalisedText(place?.Name ?? Texts.MysteryCircuit);
    }
}
