using Career;
using Compound = VLTShared.TyreSet.Compound;
using Option = VLTShared.SessionStrategy.TyreOption;
using RuleType = VLTShared.RaceRules.RuleType;
using Tread = VLTShared.TyreSet.Tread;

/// <summary>On which tyres the two cars start.</summary>
public class TyreSelectScreen : UIScreen, ITyreChoice
{
    public UITyreScreenTyreWidget[] driverTyreWidgets;
    public UITyreScreenSelectionWidget selectionWidget;
    public Button continueButton;

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.StartingTyres;
        navBarSettings = PreRace.Bars(timer: true);
        navBarSettings.showWeatherButton = true;
        UITyreScreenTyreWidget first = null!, second = null!;
        page.First(panel => panel.Add(out first).Fill());
        page.Second(panel => panel.Add(out second).Fill());
        driverTyreWidgets = [first, second];
        page.Ui.Add(out selectionWidget).AlongFoot(214, 24, 24, 268);
        page.Main(out continueButton, Texts.ToQualifying);
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(() => UIGame.Current.Continue());
        foreach (var widget in driverTyreWidgets) widget.tyreSelection = selectionWidget;
        selectionWidget.SetActive(false);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        var team = Game.instance.player.team;
        team.OnPreSession();
        for (var car = 0; car < 2; car++) driverTyreWidgets[car].Setup(car, team.GetCar(car).driver);
        if (driverTyreWidgets[0].CanChange) driverTyreWidgets[0].OnChangeTyreButton();
    }

    /// <summary>What stands on the wheels now is what the cars start on.</summary>
    public void SubmitChoices()
    {
        foreach (var widget in driverTyreWidgets) widget.DisableWidget();
        var results = Game.instance.sessionManager.eventResultsManager;
        results.playerCar1OptionIndex = (int)TyreSet.GetTyreOption(driverTyreWidgets[0].tyreCompound);
        results.playerCar2OptionIndex = (int)TyreSet.GetTyreOption(driverTyreWidgets[1].tyreCompound);
    }

    public void SubmitTyreSelection() => SubmitChoices();
}

/// <summary>One car's half: its driver, the tyre and what it is worth today.</summary>
public class UITyreScreenTyreWidget : UIElement
{
    public TyreSign wheel;
    public HeadPicture head;
    public Label driverName, strategy, carNumber, qualifyingPower;
    public Node qualifyingWidget;
    public Button changeTyresButton;
    public UITyreEntryFrontend tyre;
    private DriverInventoryItem? mDriver;
    private Compound mSelectedCompound, mRecommendedCompound;
    private int mCarId = -1;

    public UITyreScreenSelectionWidget tyreSelection { get; set; } = null!;
    public Compound tyreCompound => mSelectedCompound;
    public int carID => mCarId;
    public string DriversName => mDriver?.lastName ?? "";
    public static bool MayStop => Game.instance.sessionManager.raceRules.IsRuleActive(RuleType.Pitting);
    public bool CanChange => changeTyresButton.Node.ActiveSelf;

    protected override void Layout(Ui ui)
    {
        ui.Put("Wheel", out wheel).AlongLeft(264, 20, 20, 20);
        wheel.Wheel = true;
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Put("Head", out head).Size(52, 52);
                row.Column(names =>
                {
                    names.Heading(out driverName).Shrinks(16);
                    names.Small(out strategy);
                }, -2).Grow();
                row.Plate(out carNumber, "", Theme.Ink4);
            }, 16).Tall(52);
            driverName.Plain = true;
            column.Add(out tyre).Tall(170);
            column.Space();
            column.Button(out changeTyresButton, Texts.ChangeTyres, "swap").Tall(48);
        }, 14).Fill(312, 20, 20, 20);
        var facts = new Ui(tyre.facts);
        facts.Column(fact =>
        {
            fact.Small(Texts.QualifyingPower);
            fact.Heading(out qualifyingPower);
        }, 0).Grow().As(out qualifyingWidget);
        changeTyresButton.Clicked.Wire(OnChangeTyreButton);
    }

    public void Setup(int inCarId, DriverInventoryItem? inDriver)
    {
        (mCarId, mDriver) = (inCarId, inDriver);
        var team = Game.instance.player.team;
        head.Show(team, inDriver);
        driverName.Text = DriversName;
        strategy.Say(Texts.StrategyIs, 0, Localisation.Localise(team.GetCar(inCarId).strategy?.data?.trait?.name ?? ""));
        strategy.SetActive(UIStrategy.AreOpen);
        carNumber.Text = $"0{inCarId + 1}";
        mRecommendedCompound = GetRecommendedTyre();
        SetTyre(mRecommendedCompound);
        changeTyresButton.SetActive(MayStop);
    }

    /// <summary>Who never stops gets tyres for everything, others what loses the least time over the first laps.</summary>
    public static Compound GetRecommendedTyre() => !MayStop ? Compound.AllWeather : TyrePerformanceUtility.GetTreadWithLeastTimeCost() switch
    {
        Tread.LightTread => Compound.Intermediate,
        Tread.HeavyTread => Compound.Wet,
        _ => TyreSet.GetTyreCompound(Option.First),
    };

    public void SetTyre(Compound inCompound)
    {
        mSelectedCompound = inCompound;
        wheel.Compound = (int)inCompound;
        tyre.Setup(mCarId, inCompound);
        var team = Game.instance.player.team;
        qualifyingPower.Text = $"{(mCarId == 0 ? team.Q1 : team.Q2) + Game.instance.sessionManager.GetTyreQualifyingBoost(inCompound)}";
        if (TeamSigns.Rules is { } rules) qualifyingWidget.SetActive(rules.UsesQualifyingPower());
    }

    public void OnChangeTyreButton()
    {
        tyreSelection.Open(this);
        tyreSelection.SetRecommended(mRecommendedCompound);
    }

    public void DisableWidget()
    {
        tyreSelection.ForceClose();
        changeTyresButton.SetActive(false);
    }
}

/// <summary>What a compound can do today on one of the player's cars.</summary>
public class UITyreEntryFrontend : UIElement
{
    public Label tyreSetName, estimatedLapsText, recommendedWaterLevelText, speedText;
    public Segments speedSlider;
    public Node facts, waterLevelContainer, speedContainer, warningObject;
    public Icon statBoost;

    public Compound compound { get; private set; } = Compound.Soft;

    protected override void Layout(Ui ui) => ui.Column(column =>
    {
        column.Row(name =>
        {
            name.Title(out tyreSetName);
            name.Icon(out statBoost, "upgrade", 22, Ink.Good);
            name.Plate(out _, Texts.WrongWeatherTyre, Theme.Bad).Fit(true, false).As(out warningObject);
        }, 12).Tall(40);
        column.Row(row => row.Column(fact =>
        {
            fact.Small(Texts.Lasts);
            fact.Heading(out estimatedLapsText);
        }, 0).Grow()).Tall(46).As(out facts);
        column.Column(fast =>
        {
            fast.Row(words =>
            {
                words.Small(Texts.Speed).Grow();
                words.Small(out speedText);
            }).Tall(18);
            fast.Segments(out speedSlider, 7);
        }, 8).Tall(36).As(out speedContainer);
        column.Row(water =>
        {
            water.Small(Texts.WaterOnTrack).Grow();
            water.Name(out recommendedWaterLevelText);
        }).Tall(36).As(out waterLevelContainer);
    }, 14).Fill();

    public void Setup(int inVehicleIndex, Compound inCompound)
    {
        compound = inCompound;
        tyreSetName.Say(TyreSet.GetNameKey(inCompound));
        tyreSetName.Color = UIColors.instance.tyreCompoundColors[(int)inCompound];
        warningObject.SetActive(IsSlippery(inCompound));

        var slick = TyreSet.GetTread(inCompound) == Tread.Slick;
        speedContainer.SetActive(slick);
        waterLevelContainer.SetActive(!slick);
        var speed = SpeedOf(inCompound);
        (speedSlider.Filled, speedSlider.Color) = (speed, tyreSetName.Color);
        speedText.Say(Texts.OfSeven, speed);
        if (!slick) recommendedWaterLevelText.Text = WaterFor(inCompound);

        estimatedLapsText.Text = LapRange(inVehicleIndex, inCompound);
        var trait = Game.instance.player.team.GetCar(inVehicleIndex).strategy?.data?.trait;
        var helps = trait?.AffectsTyreCompound((int)inCompound) == true;
        statBoost.SetActive(helps && trait!.affectsUITyreSpeed);
        estimatedLapsText.Color = helps && trait!.affectsUITyreWear ? UIColors.instance.tyreStatBoostColor : Theme.Bone;
    }

    public static int SpeedOf(Compound compound) => (int)MathF.Round(TyreSet.GetSpeedForUI(compound) * 7);

    /// <summary>A slick where the track calls for treads.</summary>
    public static bool IsSlippery(Compound compound) => TyreSet.GetTread(compound) == Tread.Slick && TyrePerformanceUtility.GetTreadWithLeastTimeCost() != Tread.Slick;

    /// <summary>How wet the track may be, in per cent.</summary>
    public static string WaterFor(Compound compound)
    {
        var tyres = DesignDataManager.GetTyreData();
        var (from, to) = compound is Compound.Intermediate or Compound.AllWeather
            ? (tyres.lightTreadSurfaceWaterRangeCurvePoint2, tyres.lightTreadSurfaceWaterRangeCurvePoint3)
            : (tyres.heavyTreadSurfaceWaterRangeCurvePoint2, tyres.heavyTreadSurfaceWaterRangeCurvePoint3);
        return $"{MathF.Round(from * 100)}-{MathF.Round(to * 100)}%";
    }

    public static string LapRange(int car, Compound compound)
    {
        var lap = VLTShared.GameUtility.MilesToMeters(Game.instance.sessionManager.eventDetails.circuit.Length);
        var laps = (int)MathF.Floor(TyreSet.CalculateLapRangeOfTyre(car, TyreSet.CreateTyreSet(compound), lap));
        if (laps < 2) return $"{laps}";
        (StringVariableParser.intValue1, StringVariableParser.intValue2) = (Math.Max(1, laps - 2), laps);
        return Localisation.Localise(Texts.LapsFromTo);
    }
}

/// <summary>The compounds that the event allows, to choose one for the car that asked.</summary>
public class UITyreScreenSelectionWidget : UIElement
{
    private static readonly Option[] Options = [Option.First, Option.Second, Option.Third, Option.Intermediates, Option.Wets];

    public TyreCard[] tyres;
    public Label title;
    public ToggleGroup tyreEntryGroup;
    private readonly Compound[] _compounds = new Compound[Options.Length];
    private UITyreScreenTyreWidget? mTarget;
    private Compound mSelectedTyre;

    protected override void Layout(Ui ui)
    {
        ui.Name(out title).Along(22);
        ui.Row(row =>
        {
            tyreEntryGroup = row.Node.Add<ToggleGroup>();
            tyres = row.Many<TyreCard>(Options.Length);
        }, 16, stretch: true).AlongFoot(176);
        for (var i = 0; i < tyres.Length; i++)
        {
            var at = i;
            tyres[i].toggle.Group = tyreEntryGroup;
            tyres[i].toggle.Changed.Wire(on => { if (on) OnTyreSelectionToggled(at); });
        }
    }

    public void Open(UITyreScreenTyreWidget inTarget)
    {
        (mTarget, mSelectedTyre) = (inTarget, inTarget.tyreCompound);
        title.Say(Texts.StartsOn, 0, inTarget.DriversName);
        this.SetActive(true);
        SetupTyreOptions(mSelectedTyre);
    }

    public void SetupTyreOptions(Compound inDefault)
    {
        var two = Game.instance.sessionManager.raceRules.tyreCompoundsAvailable == 2;
        for (var i = 0; i < tyres.Length; i++)
        {
            // Of two dry compounds the second is the circuit's third.
            tyres[i].SetActive(!(two && Options[i] == Option.Second));
            var compound = _compounds[i] = TyreSet.GetTyreCompound(two && Options[i] == Option.Third ? Option.Second : Options[i]);
            var slick = TyreSet.GetTread(compound) == Tread.Slick;
            tyres[i].Setup((int)compound, TyreSet.GetNameKey(compound), slick ? UITyreEntryFrontend.LapRange(mTarget!.carID, compound) : UITyreEntryFrontend.WaterFor(compound),
                UITyreEntryFrontend.SpeedOf(compound), false);
            tyres[i].toggle.SetQuietly(compound == inDefault);
        }
    }

    public void SetRecommended(Compound inCompound)
    {
        for (var i = 0; i < tyres.Length; i++)
        {
            var best = _compounds[i] == inCompound;
            tyres[i].recommended.SetActive(best);
            tyres[i].speed.SetActive(!best && TyreSet.GetTread(_compounds[i]) == Tread.Slick);
        }
    }

    /// <summary>The wheel above changes at once; the cards stay, so that others can be tried.</summary>
    private void OnTyreSelectionToggled(int index)
    {
        mSelectedTyre = _compounds[index];
        mTarget?.SetTyre(mSelectedTyre);
    }

    public void ForceClose()
    {
        if (mTarget == null) return;
        mTarget.SetTyre(mSelectedTyre);
        mTarget = null;
        this.SetActive(false);
    }
}

/// <summary>The weather now and its next change, as far ahead as the team can see.</summary>
public sealed class ForecastPlate(Ui row)
{
    private readonly (Icon Icon, Label Label) _now = Part(row), _later = Part(row);

    private static (Icon, Label) Part(Ui row)
    {
        row.Icon(out var icon, "sun", 22);
        row.Words(out var label, "", Ink.Bone);
        return (icon, label);
    }

    public void Setup()
    {
        var session = Game.instance.sessionManager;
        var (weather, laps) = (session.eventDetails.weather, Math.Max(1, session.lapCount));
        var seen = Math.Min(laps, Game.instance.player.team.GetForecastingRangeLaps());
        var wet = Rains(0);
        Show(_now, wet, wet ? Texts.RainNow : Texts.DryNow);
        var change = Enumerable.Range(1, seen).FirstOrDefault(lap => Rains(lap) != wet);
        if (change > 0) Show(_later, !wet, wet ? Texts.DryFromLap : Texts.RainFromLap, change);
        else Show(_later, wet, Texts.WeatherHolds, seen);

        bool Rains(int lap) => weather.GetRainAtNormalizedTime((float)lap / laps) != VLTShared.SessionWeatherDetails.RainType.None;
    }

    private static void Show((Icon Icon, Label Label) part, bool wet, string text, int number = 0)
    {
        (part.Icon.Name, part.Icon.Color) = (wet ? "rain" : "sun", wet ? Theme.Hex("6CB6FF") : Theme.Amber);
        part.Label.Say(text, number);
    }
}

/// <summary>What the pages before the lights share.</summary>
public static class PreRace
{
    public static NavigationBarSettings Bars(bool timer = false, bool title = true) => new()
    {
        topBar = UINavigationBars.TopBar.PreRace, showRaceInfo = true, showTimer = timer, showTitle = title, showBackButton = false, showContinueButton = false,
        showHomeButton = false, showCalendarButton = false, showStoreButton = false, showMoney = false, showTokens = false, showRaceCountdown = false,
    };
}
