/// <summary>One kind of work that the crew can do.</summary>
public abstract class UIPitOption : UIElement
{
    /// <summary>Something about the coming stop has been chosen otherwise.</summary>
    public Action Changed { get; set; } = () => { };
}

/// <summary>What the crew does at the next stop, and how far that takes the car.</summary>
public class UIPitOptionsWidget : UIElement
{
    /// <summary>Share of a lap: some two seconds.</summary>
    private const float LastMoment = .03f;

    public UITyreSelectionWidget tyreWidget;
    public UICarConditionWidget carCondition;
    public UIFuelWidget fuelWidget;
    public Button confirmPitButton;
    public Button[] cancelPitButtons = new Button[1];
    public Label confirmButtonLabel, lapsRemainingLabel, lapsUntilLabel, forecastLabel;
    public Node lapsRemainingContainer, lastsUntilContainer, raceEndContainer;
    private UIDriverPanelManager mPanels = null!;
    private ICarView? mVehicle;
    private float mNextForecast;
    private bool mIsLastMoment;
    private (bool Tyres, bool Repair, bool Fuel)? mShown;

    public bool IsOpen => Node.ActiveSelf;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 340;
        ui.Panel(out _, out cancelPitButtons[0], Texts.ChoosePitWork);
        ui.Add(out tyreWidget).Along(144, 44, 10, 10);
        ui.Row(row =>
        {
            row.Add(out carCondition).Size(186, 44);
            row.Add(out fuelWidget).Size(150, 44);
            row.Box(laps =>
            {
                laps.Text(out lapsRemainingLabel, "", Cut.Small, Ink.Soft, Align.Centre).Fill().Shrinks(11).As(out lapsRemainingContainer);
                laps.Box(lasts =>
                {
                    lasts.Text(out lapsUntilLabel, "", Cut.Small, Ink.Soft, Align.Centre).Fill().Shrinks(11);
                    lasts.Row(end =>
                    {
                        end.Icon("chequered", 16, Ink.Good);
                        end.Small(Texts.ToRaceEnd).Shrinks(10);
                    }, 5, Align.Centre).Fill().As(out raceEndContainer);
                }).As(out lastsUntilContainer);
            }).Tall(44).Grow();
        }, 8).AlongFoot(44, 66, 10, 10);
        ui.Small(out forecastLabel, "", Ink.Bone).AlongFoot(36, 113, 14, 14);
        ui.Main(out confirmPitButton, Texts.CallIn, "pit").Label(out confirmButtonLabel).AlongFoot(48, 10, 10, 6);
        foreach (var label in new[] { lapsRemainingLabel, lapsUntilLabel, forecastLabel }) (label.Wrap, label.Vertical) = (true, Align.Centre);
    }

    public void OnStart(UIDriverPanelManager panels)
    {
        mPanels = panels;
        cancelPitButtons[0].Clicked.Add(OnCancelPitButton);
        confirmPitButton.Clicked.Add(OnConfirmPitButton);
        tyreWidget.Changed = carCondition.Changed = fuelWidget.Changed = UpdateWords;
    }

    public void Show(ICarView car)
    {
        if (car.Orders == null) return;
        (mVehicle, mShown, mNextForecast) = (car, null, 0);
        tyreWidget.Setup(car);
        carCondition.Setup(car);
        fuelWidget.Setup(car);
        UpdateWords();
        mPanels.ShowPanel(UIDriverPanelManager.PanelType.PitSelection, car.CarOfTeam);
    }

    public void Hide() => mPanels.CloseAll();
    public void OnCancelPitButton() => Hide();

    private void UpdateWords()
    {
        if (mVehicle == null) return;
        mNextForecast = 0;
        var (tyres, repair, fuel) = (tyreWidget.chosen != null, carCondition.repairToggle.On, fuelWidget.HasChange);
        confirmPitButton.Interactable = tyres || repair || fuel;
        if (mShown != (tyres, repair, fuel))
        {
            mShown = (tyres, repair, fuel);
            confirmButtonLabel.Say((tyres, repair) switch
            {
                (true, true) => Texts.PitTyresAndRepair,
                (true, false) => Texts.PitTyres,
                (false, true) => Texts.PitRepair,
                _ => fuel ? Texts.CallIn : Texts.DriveThrough,
            });
        }
        UpdateLapsRemainingLabel();
    }

    /// <summary>With new tyres, when the next stop is due; without, how long the race still is for this car.</summary>
    public void UpdateLapsRemainingLabel()
    {
        if (mVehicle is not { } car || RaceDisplay.Race is not { } race) return;
        var left = race.LapCount - car.LapsBehindLeader - car.Lap;
        lapsRemainingContainer.SetActive(tyreWidget.chosen == null && !RaceDisplay.IsTutorial);
        lastsUntilContainer.SetActive(tyreWidget.chosen != null && !RaceDisplay.IsTutorial);
        if (tyreWidget.chosen is not { } compound)
        {
            if (left <= 1) lapsRemainingLabel.Say(Texts.LastLap);
            else lapsRemainingLabel.Say(Texts.LapsLeft, left);
            return;
        }
        var (laps, after, advice) = (RaceDisplay.WholeLaps(car.Orders!.GetTyreLaps(compound)), PitAdvice.LapsAfterStop(race, car), race.PitWall.Advise(car));
        var isForOneLap = compound == advice.Tyres && advice.AfterStop.FirstLaps == 1 && after > 1;
        raceEndContainer.SetActive(laps >= after && !isForOneLap);
        lapsUntilLabel.SetActive(!raceEndContainer.ActiveSelf);
        if (isForOneLap)
        {
            StringVariableParser.stringValue1 = Localisation.Localise(TyreSet.GetNameKey(advice.AfterStop.FirstFrom(1)));
            lapsUntilLabel.Say(Texts.OneLapThen);
            return;
        }
        if (laps >= after) return;
        var fitted = car.Lap + left - after;
        if (laps < 2) lapsUntilLabel.Say(Texts.TyresGoneByLap, fitted + laps);
        else lapsUntilLabel.Say(Texts.LastsUntilLaps, fitted + RaceDisplay.LeastOf(laps), fitted + laps);
    }

    protected override void OnFrame()
    {
        if (mVehicle is { HasFinished: true } or { IsOut: true } or { IsInPitLane: true } || mVehicle is { } car && RaceDisplay.Race is { } race && PitAdvice.HasNoStopLeft(race, car)) Hide();
        else
        {
            UpdateLapsRemainingLabel();
            UpdateForecast();
        }
    }

    /// <summary>What the chosen work costs and where the car would come out, while the call can still be judged.</summary>
    private void UpdateForecast()
    {
        if (mVehicle is not { Orders: { } own } car || RaceDisplay.Race is not { } race) return;
        // Who still reads what the stop costs when it is too late loses a whole lap on finished tyres.
        var isLastMoment = !own.HasPassedPits && car.LapProgress > own.LastPitCall - LastMoment;
        if ((mNextForecast -= Clock.RealDelta) > 0 && isLastMoment == mIsLastMoment) return;
        (mNextForecast, mIsLastMoment) = (.5f, isLastMoment);
        var advice = race.PitWall.Advise(car);
        if (!confirmPitButton.Interactable && advice.CanWait)
        {
            forecastLabel.Text = advice.SayWait();
            return;
        }
        var forecast = PitForecast.Of(race, car, confirmPitButton.Interactable ? own.ExpectPitTime(tyreWidget.chosen != null, carCondition.repairToggle.On) : null);
        forecastLabel.Text = own.HasPassedPits ? Localisation.Localise(Texts.RadioNextLap)
            : isLastMoment ? Localisation.Localise(Texts.RadioNowOrNextLap) : forecast.Say();

        // Who looks at the track only sees no reason for what is recommended.
        if (!advice.CanWait && forecast.Queue < 1 && PitAdvice.SayChange(race, advice.Tyres) is { } change) forecastLabel.Text += $" {change}";
    }

    /// <summary>Sends one order, when there is anything to do.</summary>
    public void SetPit()
    {
        if (mVehicle is not { Orders: { } own } || !confirmPitButton.Interactable) return;
        own.Pit(tyreWidget.chosen, carCondition.repairToggle.On, fuelWidget.HasChange ? fuelWidget.TargetLaps : null);
    }

    private void OnConfirmPitButton()
    {
        // What the pit wall answers takes the panel's place.
        Hide();
        SetPit();
    }
}

/// <summary>The set on the car, and those that the crew has ready.</summary>
public class UITyreSelectionWidget : UIPitOption
{
    public ToggleGroup tyreEntryGroup;
    public UITyreEntry currentTyre;
    public UITyreEntry[] tyreWidgets = [];
    private bool mCheckForTyeChanges, mHasChosen;
    private ICarView? mCar;
    private Compound? mRecommended;

    /// <summary>None while the fitted set stays on.</summary>
    public Compound? chosen { get; private set; }

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Add(out currentTyre).Grow();
        tyreWidgets = row.Many<UITyreEntry>(5);
        foreach (var entry in tyreWidgets) new Placed(entry.Node).Grow();
        tyreEntryGroup = row.Node.Add<ToggleGroup>();
        tyreEntryGroup.AllowOff = true;
        Ui.JoinGroup(row.Node);
    }, 8, stretch: true).Fill();

    protected override void OnCreate()
    {
        currentTyre.toggle.Changed.Add(OnTyreToggle);
        foreach (var entry in tyreWidgets) entry.toggle.Changed.Add(OnTyreToggle);
    }

    public void Setup(ICarView car)
    {
        mHasChosen = false;
        UpdateTyreOptions(car);
    }

    /// <summary>
    /// Where the pit wall calls for a stop its set is chosen, so that one press more orders it. Otherwise the fitted one is on: whoever wants
    /// another says so.
    /// </summary>
    public void UpdateTyreOptions(ICarView car)
    {
        if (car.Orders is not { } own || RaceDisplay.Race is not { } race) return;
        (mCar, mRecommended) = (car, Recommend(race, car));
        UITyreEntry? best = null;
        for (var i = 0; i < tyreWidgets.Length; i++)
        {
            var entry = tyreWidgets[i];
            entry.SetActive(i < own.TyreOffer.Count);
            if (i >= own.TyreOffer.Count) continue;
            entry.Setup(own.TyreOffer[i], car);
            entry.toggle.SetQuietly(false);
            if (entry.compound == mRecommended) best = entry;
        }
        currentTyre.SetupFitted(car);
        Judge(race, car);
        if (!RaceDisplay.IsTutorial && !race.PitWall.Advise(car).IsDue) best = null;
        (best ?? currentTyre).toggle.SetQuietly(true);
        chosen = best?.compound;
    }

    /// <summary>The lesson about stops is about stopping.</summary>
    private static Compound? Recommend(IRaceView race, ICarView car) => race.PitWall.Advise(car) is var advice && advice.CanWait && !RaceDisplay.IsTutorial ? null : advice.Tyres;

    /// <summary>
    /// The pit wall looks at the whole race: no tread that it wants is called wrong. Of the others the lap behind the stop decides; what is no
    /// worse there is left to whoever thinks otherwise.
    /// </summary>
    private void Judge(IRaceView race, ICarView car)
    {
        var (water, wanted) = (PitAdvice.TreadsAfterStop(race, car, laps: 1), TyreSet.GetTread(mRecommended ?? car.Tyres));
        foreach (var entry in tyreWidgets) if (entry.Node.ActiveSelf) entry.Judge(entry.compound == mRecommended, Suits(entry.compound));
        currentTyre.Judge(mRecommended == null, Suits(car.Tyres));

        bool Suits(Compound set) => TyreSet.GetTread(set) is var tread && (tread == wanted || water.Suits(tread));
    }

    /// <summary>A safety car can change the pit wall's mind while somebody still thinks. What he has chosen stays chosen.</summary>
    protected override void OnFrame()
    {
        if (mCheckForTyeChanges || mCar is not { Orders: not null, IsInPitLane: false } car || RaceDisplay.Race is not { } race) return;
        var now = Recommend(race, car);
        if (!mHasChosen && (now != mRecommended || chosen == null && race.PitWall.Advise(car).IsDue))
        {
            UpdateTyreOptions(car);
            Changed();
        }
        else if (now != mRecommended)
        {
            mRecommended = now;
            Judge(race, car);
        }
    }

    private void OnTyreToggle(bool on) => mCheckForTyeChanges = true;

    /// <summary>Once all toggles have settled.</summary>
    protected override void OnLateFrame()
    {
        if (!mCheckForTyeChanges) return;
        mCheckForTyeChanges = false;
        // Whoever begins with a press on the set that the pit wall has chosen for him wants it.
        if (!mHasChosen && chosen is { } wanted && tyreEntryGroup.Current == null) Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.compound == wanted)?.toggle.SetQuietly(true);
        mHasChosen = true;
        chosen = Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.toggle.On)?.compound;
        Changed();
    }
}

/// <summary>One set to drive on: how fast it is, how long it lasts, for how much water it is made.</summary>
public class UITyreEntry : UIElement
{
    public Toggle toggle;
    public UITyreWearIcon tyreIcon;
    public Label tyreSetName, estimatedLapsText, recommendedWaterLevelText;
    public Segments speedSlider;
    public Node raceEndContainer, speedContainer, waterLevelContainer, isRecommendedObject, notRecommendedObject, weatherWarning, statBoost;
    private Compound mCompound = Compound.Soft;

    /// <summary>None where a new set is shown.</summary>
    private ICarView? mWornBy;
    private float mCondition = 1;
    private ControlFace mFace = null!;

    public Compound compound => mCompound;
    public bool suitsTheTrack { get; private set; }

    /// <summary>Laps that a new set does.</summary>
    public float lasts { get; private set; }

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Option, card =>
    {
        card.Add(out tyreIcon).Middle(44, 44, 0, -44);
        card.Icon("upgrade", 14, Ink.Good).Right(4, 4, 14, 14).As(out statBoost);
        card.Text(out tyreSetName, "", Cut.NameS, align: Align.Centre).Along(18, 54, 4, 4).Shrinks(11);
        card.Icon("chequered", 14, Ink.Good).At(4, 4, 14, 14).As(out raceEndContainer);
        card.Row(laps =>
        {
            laps.Icon("lap", 12, Ink.Faint);
            laps.Small(out estimatedLapsText, "", Ink.Soft);
        }, 4, Align.Centre).Along(18, 73, 2, 2);
        card.Row(speed =>
        {
            speed.Icon("speed", 12, Ink.Faint);
            speed.Segments(out speedSlider, 7).Size(50, 6);
        }, 3, Align.Centre).Along(14, 94, 2, 2).As(out speedContainer);
        speedSlider.Groove = Theme.Bone3.Alpha(.3f);
        card.Row(water =>
        {
            water.Icon("rain", 12, Ink.Faint);
            water.Small(out recommendedWaterLevelText);
        }, 4, Align.Centre).Along(14, 94, 2, 2).As(out waterLevelContainer);
        card.Text(out _, Texts.Recommended, Cut.Small, Ink.Good, Align.Centre).Along(16, 113, 4, 4).Shrinks(10).As(out isRecommendedObject);
        card.Text(out _, Texts.WrongWeatherTyre, Cut.Small, Ink.Bad, Align.Centre).Along(16, 113, 4, 4).Shrinks(10).As(out weatherWarning);
        card.Text(out _, Texts.WrongTyres, Cut.Small, Ink.Bad, Align.Centre).Along(16, 113, 4, 4).Shrinks(10).As(out notRecommendedObject);
    }).Fill().Part(out mFace).With<ChoiceFace>(face => face.Writes(speedSlider, Theme.Bone2, Theme.OnBone));

    public void Setup(Compound what, ICarView car)
    {
        (mCompound, mWornBy, mCondition) = (what, null, 1);
        tyreIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, (int)what, 1);
        tyreSetName.Say(TyreSet.GetNameKey(what));
        var wet = what is Compound.Intermediate or Compound.Wet;
        var strategy = car.Orders!.Traits.FirstOrDefault(trait => trait.Source == TraitSource.Strategy)?.Trait;
        var helps = strategy?.AffectsTyreCompound((int)what) == true;
        statBoost.SetActive(helps && strategy!.affectsUITyreSpeed);
        if (helps && strategy!.affectsUITyreWear) mFace.Writes(estimatedLapsText, UIColors.instance.tyreStatBoostColor, Theme.GoodOnBone);
        else mFace.Writes(estimatedLapsText, Theme.Bone2, Theme.OnBone);
        speedContainer.SetActive(!wet);
        waterLevelContainer.SetActive(wet);
        if (wet) recommendedWaterLevelText.Text = TyrePerformanceUtility.SayFastestWater(TyreSet.GetTread(what));
        else speedSlider.Filled = (int)MathF.Round(TyreSet.GetSpeedForUI(what) * speedSlider.Count);
        ShowLapRange(car);
    }

    /// <summary>One word at most.</summary>
    /// <param name="suits">Its tread serves on the track that is coming.</param>
    public void Judge(bool isRecommended, bool suits)
    {
        var wet = mCompound is Compound.Intermediate or Compound.Wet;
        suitsTheTrack = suits;
        isRecommendedObject.SetActive(isRecommended);
        weatherWarning.SetActive(!suitsTheTrack && !wet);

        // Newcomers are told that rain tyres are no use in the dry.
        notRecommendedObject.SetActive(!suitsTheTrack && wet && RaceDisplay.SpeaksPlainly);
    }

    /// <summary>The set on the car, as it wears while the driver waits for a decision.</summary>
    public void SetupFitted(ICarView car)
    {
        Setup(car.Tyres, car);
        tyreSetName.Say(Texts.FittedTyres);
        mWornBy = car;
        Follow(car);
    }

    protected override void OnFrame()
    {
        if (mWornBy is { } car && MathF.Abs(car.TyreCondition - mCondition) >= .005f) Follow(car);
    }

    private void Follow(ICarView car)
    {
        mCondition = car.TyreCondition;
        tyreIcon.UpdateCondition(mCondition);
        ShowLapRange(car);
    }

    private void ShowLapRange(ICarView car)
    {
        lasts = mWornBy == null ? car.Orders!.GetTyreLaps(mCompound) : RaceDisplay.LapsOfFittedSet(car);
        var race = RaceDisplay.Race!;
        raceEndContainer.SetActive(RaceDisplay.WholeLaps(lasts) >= (mWornBy == null ? PitAdvice.LapsAfterStop(race, car) : race.LapCount - car.Lap));
        estimatedLapsText.Text = RaceDisplay.LapRange(lasts);
    }
}

/// <summary>Mends the car at the stop, as far as it goes.</summary>
public class UICarConditionWidget : UIPitOption
{
    private const float Worrying = .2f;

    public Toggle repairToggle;
    public Label repairToggleLabel, conditionLabel;
    public Node repairContainer, maxConditionContainer, warningContainer;
    private ICarView? mVehicle;
    private int mCondition = -1;

    protected override void Layout(Ui ui) => ui.Choice(out repairToggle, ChoiceFace.Form.Option, repair =>
    {
        repair.Icon("spanner", 20).At(12, 12, 20, 20);
        repair.Text(out repairToggleLabel, "", Cut.NameS).Fill(40, 0, 52).Shrinks(11).As(out repairContainer);
        repair.Text(out _, Texts.AllMended, Cut.NameS, Ink.Faint).Fill(40, 0, 52).Shrinks(11).As(out maxConditionContainer);
        repair.Value(out conditionLabel).Right(10, 11, 44, 22);
        repair.Icon("warning", 14, Ink.Bad).At(4, 4, 14, 14).As(out warningContainer);
    }).Fill();

    protected override void OnCreate() => repairToggle.Changed.Add(OnRepairToggle);

    public void Setup(ICarView car)
    {
        mVehicle = car;
        mCondition = (int)(car.CarCondition * 100);
        warningContainer.SetActive(car.CarCondition < Worrying);
        repairToggle.SetQuietly(false);
        UpdateCarConditionLabel();
    }

    public void UpdateCarConditionLabel()
    {
        if (mVehicle?.Orders is not { } own) return;
        var repaired = (int)MathF.Round(own.RepairedCondition * 100);
        var mends = repaired > mCondition;
        maxConditionContainer.SetActive(!mends);
        repairContainer.SetActive(mends);
        repairToggle.Interactable = mends;
        repairToggleLabel.Text = $"{Localisation.Localise(Texts.Repair)} +{repaired - mCondition}%";
        conditionLabel.Text = $"{(repairToggle.On ? repaired : mCondition)}%";
    }

    protected override void OnFrame() => UpdateVehicleCondition();

    private void UpdateVehicleCondition()
    {
        if (mVehicle == null || (int)(mVehicle.CarCondition * 100) == mCondition) return;
        mCondition = (int)(mVehicle.CarCondition * 100);
        UpdateCarConditionLabel();
    }

    private void OnRepairToggle(bool on)
    {
        UpdateCarConditionLabel();
        Changed();
    }
}

/// <summary>Laps of fuel to leave the pits with, or the word that nobody may fill up. Held buttons run on.</summary>
public class UIFuelWidget : UIPitOption
{
    private const float pressTriggerTimer = .5f;

    public Button addFuel, removeFuel;
    public Label totalLapsLabel;
    public Node refuellingEnabledObject, refuellingBanObject;
    private ICarView? mCar;
    private float currentTriggerTimer;
    private int mFuelChange;

    protected override void Layout(Ui ui)
    {
        ui.Row(row =>
        {
            row.IconButton(out removeFuel, "minus", 40);
            row.Icon("fuel", 16, Ink.Soft);
            row.Text(out totalLapsLabel, "", Cut.NameM, align: Align.Centre).Grow();
            row.IconButton(out addFuel, "plus", 40);
        }, 6).Fill().As(out refuellingEnabledObject);
        ui.Row(row =>
        {
            row.Icon("fuel", 16, Ink.Faint);
            row.Small(Texts.NoRefuelling, Ink.Faint).Shrinks(10);
        }, 6, Align.Centre).Fill().As(out refuellingBanObject);
    }

    protected override void OnCreate()
    {
        addFuel.Clicked.Add(AddFuel);
        removeFuel.Clicked.Add(RemoveFuel);
    }

    private int LapsNow => (int)MathF.Ceiling(mCar?.FuelLaps ?? 0);

    public int TargetLaps => LapsNow + mFuelChange;
    public bool HasChange => mFuelChange != 0;

    /// <summary>Enough to reach the flag is what a stop is for.</summary>
    public void Setup(ICarView car)
    {
        mCar = car;
        var race = RaceDisplay.Race!;
        var allowed = race.Rules.IsRuleActive(RaceRules.RuleType.Refuelling);
        refuellingEnabledObject.SetActive(allowed);
        refuellingBanObject.SetActive(!allowed);
        var wanted = allowed ? Math.Min(car.Orders!.TankLaps, race.LapCount - car.Lap) : LapsNow;
        mFuelChange = Math.Max(0, wanted - LapsNow);
        UpdateButtonsInteractability();
    }

    public void AddFuel() => Change(1);
    public void RemoveFuel() => Change(-1);

    private void Change(int laps)
    {
        mFuelChange = Math.Clamp(mFuelChange + laps, -LapsNow, (mCar?.Orders?.TankLaps ?? 0) - LapsNow);
        UpdateButtonsInteractability();
        Changed();
    }

    private void UpdateButtonsInteractability()
    {
        totalLapsLabel.Text = TargetLaps.ToString(Localisation.numberFormatter);
        removeFuel.Interactable = TargetLaps > 0;
        addFuel.Interactable = TargetLaps < (mCar?.Orders?.TankLaps ?? 0);
    }

    protected override void OnFrame()
    {
        if (!addFuel.Look.Pressed && !removeFuel.Look.Pressed)
        {
            currentTriggerTimer = 0;
            return;
        }
        currentTriggerTimer += Clock.RealDelta;
        if (currentTriggerTimer < pressTriggerTimer) return;
        Change(addFuel.Look.Pressed ? 1 : -1);
    }
}
