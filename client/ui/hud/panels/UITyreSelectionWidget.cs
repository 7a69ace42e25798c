/// <summary>
/// Lets the player choose the tyres for a pit stop: the current set, or one of those
/// that the crew has ready. Until he chooses, the recommended set is selected.
/// </summary>
public class UITyreSelectionWidget : UIPitOption
{
    public ToggleGroup tyreEntryGroup;
    public UITyreEntry currentTyre;
    public UITyreEntry[] tyreWidgets = [];
    private bool mCheckForTyeChanges, mHasPlayerChosen;
    private ICarView? mCar;

    /// <summary>The compound that was chosen; null if the current set stays on the car.</summary>
    public Compound? chosenCompound { get; private set; }

    /// <summary>
    /// Whether the player is about to confirm the pit stop. While this is true, no other tyres are selected for him.
    /// </summary>
    public bool IsAutoSelectionPaused { get; set; }

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Add(out currentTyre).Grow();
        tyreWidgets = row.AddMany<UITyreEntry>(5);
        foreach (var entry in tyreWidgets) new PlacedElement(entry.Node).Grow();
        tyreEntryGroup = row.Node.Add<ToggleGroup>();
        tyreEntryGroup.CanAllBeOff = true;
        UIBuilder.JoinGroup(row.Node);
    }, 8, hasFullHeightChildren: true).Fill();

    protected override void OnCreate()
    {
        currentTyre.toggle.Changed.Add(OnTyreToggle);
        foreach (var entry in tyreWidgets) entry.toggle.Changed.Add(OnTyreToggle);
    }

    public void Setup(ICarView car)
    {
        mHasPlayerChosen = false;
        UpdateTyreOptions(car);
    }

    public void UpdateTyreOptions(ICarView car)
    {
        if (car.DriverOrderReceiver is not { } orders || RaceHudUtility.Race is not { } race) return;
        mCar = car;
        for (var i = 0; i < tyreWidgets.Length; i++)
        {
            tyreWidgets[i].SetActive(i < orders.AvailableCompounds.Count);
            if (i < orders.AvailableCompounds.Count) tyreWidgets[i].Setup(orders.AvailableCompounds[i], car);
        }
        currentTyre.SetupCurrentTyres(car);
        ChooseTyres(UpdateRecommendation(race, car));
    }

    /// <summary>
    /// Marks the recommended set of tyres, and the sets whose tread is wrong for the track. A tread is right if
    /// the recommended set has it, or if it suits the amount of water in the first lap after the stop.
    /// </summary>
    /// <returns>
    /// The set to select for the player: the recommended one if a stop is due or in the tutorial; otherwise null.
    /// </returns>
    private Compound? UpdateRecommendation(IReadOnlyRace race, ICarView car)
    {
        var advice = race.PitAdvisor.GetAdvice(car);
        Compound? recommendedCompound =
            advice.ShouldPostponeStop && !RaceHudUtility.IsTutorialRace ? null : advice.Tyres;
        var wantedTread = TyreSet.GetTread(recommendedCompound ?? car.Tyres);
        foreach (var entry in tyreWidgets)
            if (entry.Node.IsSelfActive)
                entry.ShowSuitability(entry.compound == recommendedCompound, SuitsTrack(entry.compound));
        currentTyre.ShowSuitability(recommendedCompound == null, SuitsTrack(car.Tyres));
        return advice.IsStopDue || RaceHudUtility.IsTutorialRace ? advice.Tyres : null;

        bool SuitsTrack(Compound set) => TyreSet.GetTread(set) is var tread
            && (tread == wantedTread || advice.PlanAfterStop.WetTrackTimeLossOnFirstLap.IsSuitable(tread));
    }

    private void ChooseTyres(Compound? set)
    {
        chosenCompound = set;
        (Array.Find(tyreWidgets, entry => entry.Node.IsSelfActive && entry.compound == set) ?? currentTyre).toggle
            .SetWithoutEvent(true);
    }

    /// <summary>
    /// Updates the recommended tyres, because they can change while the player is still thinking, for example
    /// when the safety car comes out. If he has already chosen a set, it stays selected.
    /// </summary>
    protected override void OnFrame()
    {
        if (mCheckForTyeChanges || IsAutoSelectionPaused
            || mCar is not { DriverOrderReceiver: not null, IsInPitLane: false } car
            || RaceHudUtility.Race is not { } race)
            return;
        var recommendedSet = UpdateRecommendation(race, car);
        if (mHasPlayerChosen || recommendedSet == chosenCompound) return;
        ChooseTyres(recommendedSet);
        OnChanged();
    }

    private void OnTyreToggle(bool on) => mCheckForTyeChanges = true;

    /// <summary>Stores the player's choice at the end of the frame, when all toggles have changed.</summary>
    protected override void OnLateFrame()
    {
        if (!mCheckForTyeChanges) return;
        mCheckForTyeChanges = false;
        // If the player presses the recommended set, which was already selected, its
        // toggle goes off. But he wants that set, so switch the toggle on again.
        if (!mHasPlayerChosen && chosenCompound != null && tyreEntryGroup.SelectedToggle == null)
            ChooseTyres(chosenCompound);
        mHasPlayerChosen = true;
        chosenCompound = Array.Find(tyreWidgets, entry => entry.Node.IsSelfActive && entry.toggle.On)?.compound;
        OnChanged();
    }
}

/// <summary>One set of tyres: its speed, how many laps it lasts, and the water level that it is made for.</summary>
public class UITyreEntry : UIElement
{
    public Toggle toggle;
    public UITyreWearIcon tyreIcon;
    public Label tyreSetName, estimatedLapsText, recommendedWaterLevelText;
    public SegmentedBar speedSlider;
    public Node raceEndContainer,
        speedContainer,
        waterLevelContainer,
        isRecommendedObject,
        notRecommendedObject,
        weatherWarning,
        statBoost;
    private Compound mCompound = Compound.Soft;

    /// <summary>The car on which the set is fitted; null for a new set.</summary>
    private ICarView? mCarUsingTyreSet;
    private float mCondition = 1;
    private UIControlGraphic mToggleGraphic = null!;

    public Compound compound => mCompound;
    public bool isSuitableForTrack { get; private set; }

    /// <summary>How many more laps the set lasts.</summary>
    public float lapsLeft { get; private set; }

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Option, card =>
        {
            card.Add(out tyreIcon).Centre(44, 44, 0, -44);
            card.Icon("upgrade", 14, TextColour.Good).Right(4, 4, 14, 14).GetNode(out statBoost);
            card.Text(out tyreSetName, "", TextStyles.NameSmall, alignment: Align.Centre).AlongTop(18, 54, 4, 4)
                .ShrinkToFit(11);
            card.Icon("chequered", 14, TextColour.Good).At(4, 4, 14, 14).GetNode(out raceEndContainer);
            card.Row(laps =>
            {
                laps.Icon("lap", 12, TextColour.Faint);
                laps.Small(out estimatedLapsText, "", TextColour.Soft);
            }, 4, Align.Centre).AlongTop(18, 73, 2, 2);
            card.Row(speed =>
            {
                speed.Icon("speed", 12, TextColour.Faint);
                speed.Segments(out speedSlider, 7).Size(50, 6);
            }, 3, Align.Centre).AlongTop(14, 94, 2, 2).GetNode(out speedContainer);
            speedSlider.GrooveColour = Theme.FaintTextColour.Alpha(.3f);
            card.Row(water =>
            {
                water.Icon("rain", 12, TextColour.Faint);
                water.Small(out recommendedWaterLevelText);
            }, 4, Align.Centre).AlongTop(14, 94, 2, 2).GetNode(out waterLevelContainer);
            AddSuitabilityLabel(card, Texts.Recommended, TextColour.Good).GetNode(out isRecommendedObject);
            AddSuitabilityLabel(card, Texts.WrongWeatherTyre, TextColour.Bad).GetNode(out weatherWarning);
            AddSuitabilityLabel(card, Texts.WrongTyres, TextColour.Bad).GetNode(out notRecommendedObject);
        }).Fill().GetComponent(out mToggleGraphic).With<SelectableItemGraphic>(choiceFace =>
        choiceFace.AddTintedGraphic(speedSlider, Theme.SoftTextColour, Theme.TextOnLight));

    private static PlacedElement AddSuitabilityLabel(UIBuilder card, string text, TextColour colour)
    {
        var element = card.Text(out var label, text,
                TextStyles.Small with { LineHeight = 15, Width = 75, Weight = 600 }, colour, Align.Centre)
            .AlongTop(30, 112, 2, 2).ShrinkToFit(10);
        label.Wrap = true;
        label.Vertical = Align.Start;
        return element;
    }

    public void Setup(Compound newCompound, ICarView car)
    {
        mCompound = newCompound;
        mCarUsingTyreSet = null;
        mCondition = 1;
        tyreIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, (int)newCompound, 1);
        tyreSetName.SetLocalisedText(TyreSet.GetNameKey(newCompound));
        var isWetTyre = newCompound is Compound.Intermediate or Compound.Wet;
        var strategy = car.DriverOrderReceiver!.Traits.FirstOrDefault(trait => trait.Source == TraitSource.Strategy)
            ?.Trait;
        var isBoostedByStrategy = strategy?.AffectsTyreCompound((int)newCompound) == true;
        statBoost.SetActive(isBoostedByStrategy && strategy!.affectsUITyreSpeed);
        if (isBoostedByStrategy && strategy!.affectsUITyreWear)
            mToggleGraphic.AddTintedGraphic(estimatedLapsText, UIColors.instance.tyreStatBoostColor,
                Theme.GreenTextOnLight);
        else
            mToggleGraphic.AddTintedGraphic(estimatedLapsText, Theme.SoftTextColour, Theme.TextOnLight);
        speedContainer.SetActive(!isWetTyre);
        waterLevelContainer.SetActive(isWetTyre);
        if (isWetTyre)
            recommendedWaterLevelText.Text =
                TyrePerformanceUtility.FormatRecommendedTrackWater(TyreSet.GetTread(newCompound));
        else
            speedSlider.FilledCount = (int)MathF.Round(TyreSet.GetSpeedForUI(newCompound) * speedSlider.Count);
        ShowEstimatedTyreLife(car);
    }

    /// <summary>Marks the set as recommended, as wrong for the track, or not at all.</summary>
    /// <param name="suitsTrack">Whether the set's tread suits the track after the stop.</param>
    public void ShowSuitability(bool isRecommended, bool suitsTrack)
    {
        var isWetTyre = mCompound is Compound.Intermediate or Compound.Wet;
        isSuitableForTrack = suitsTrack;
        isRecommendedObject.SetActive(isRecommended);
        weatherWarning.SetActive(!isSuitableForTrack && !isWetTyre);

        // New players are warned that wet tyres are the wrong ones on a dry track.
        notRecommendedObject.SetActive(!isSuitableForTrack && isWetTyre && RaceHudUtility.ShowsValuesAsWords);
    }

    /// <summary>Shows the set that is on the car now, and keeps its wear up to date.</summary>
    public void SetupCurrentTyres(ICarView car)
    {
        Setup(car.Tyres, car);
        tyreSetName.SetLocalisedText(Texts.FittedTyres);
        // Hide the water level that the tyres are made for, because the player only needs it to choose a new set.
        waterLevelContainer.SetActive(false);
        mCarUsingTyreSet = car;
        UpdateCondition(car);
    }

    protected override void OnFrame()
    {
        if (mCarUsingTyreSet is { } car && MathF.Abs(car.TyreCondition - mCondition) >= .005f) UpdateCondition(car);
    }

    private void UpdateCondition(ICarView car)
    {
        mCondition = car.TyreCondition;
        tyreIcon.UpdateCondition(mCondition);
        ShowEstimatedTyreLife(car);
    }

    private void ShowEstimatedTyreLife(ICarView car)
    {
        lapsLeft = mCarUsingTyreSet == null
            ? car.DriverOrderReceiver!.GetTyreLifeInLaps(mCompound)
            : RaceHudUtility.GetTyreLapsLeft(car);
        var race = RaceHudUtility.Race!;
        raceEndContainer.SetActive(RaceHudUtility.EstimateMaxTyreLife(lapsLeft)
            >= (mCarUsingTyreSet == null
                ? new NextPitStop(race, car).LapsAfterStop
                : race.LapCount - car.CompletedLaps));
        estimatedLapsText.Text = RaceHudUtility.FormatTyreLifeRange(lapsLeft);
    }
}
