/// <summary>
/// Lets the player choose the tyres for a pit stop: the current set, or one of those
/// that the crew has ready. Until he chooses, the pit wall's recommendation is selected.
/// </summary>
public class UITyreSelectionWidget : UIPitOption
{
    public ToggleGroup tyreEntryGroup;
    public UITyreEntry currentTyre;
    public UITyreEntry[] tyreWidgets = [];
    private bool mCheckForTyeChanges, mHasChosen;
    private ICarView? mCar;

    /// <summary>The compound that was chosen; null if the current set stays on the car.</summary>
    public Compound? chosen { get; private set; }

    /// <summary>Whether the player is about to confirm the stop. Meanwhile, the pit wall doesn't change the choice.</summary>
    public bool IsBeingConfirmed { get; set; }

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

    public void UpdateTyreOptions(ICarView car)
    {
        if (car.Orders is not { } orders || RaceDisplay.Race is not { } race) return;
        mCar = car;
        for (var i = 0; i < tyreWidgets.Length; i++)
        {
            tyreWidgets[i].SetActive(i < orders.TyreOffer.Count);
            if (i < orders.TyreOffer.Count) tyreWidgets[i].Setup(orders.TyreOffer[i], car);
        }
        currentTyre.SetupFitted(car);
        Choose(PitWallChoice(race, car));
    }

    /// <summary>
    /// Marks the set that the pit wall recommends, if any, and the sets with a wrong tread. The tread of the
    /// recommended set is never wrong, and neither is one that suits the water on the first lap after the stop.
    /// </summary>
    /// <returns>The recommended set if a stop is due, or in the tutorial, so that one press is enough to order it; otherwise null.</returns>
    private Compound? PitWallChoice(IRaceView race, ICarView car)
    {
        var advice = race.PitWall.Advise(car);
        Compound? recommended = advice.CanWait && !RaceDisplay.IsTutorial ? null : advice.Tyres;
        var wanted = TyreSet.GetTread(recommended ?? car.Tyres);
        foreach (var entry in tyreWidgets) if (entry.Node.ActiveSelf) entry.Judge(entry.compound == recommended, Suits(entry.compound));
        currentTyre.Judge(recommended == null, Suits(car.Tyres));
        return advice.IsDue || RaceDisplay.IsTutorial ? advice.Tyres : null;

        bool Suits(Compound set) => TyreSet.GetTread(set) is var tread && (tread == wanted || advice.AfterStop.FirstWater.Suits(tread));
    }

    private void Choose(Compound? set)
    {
        chosen = set;
        (Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.compound == set) ?? currentTyre).toggle.SetQuietly(true);
    }

    /// <summary>
    /// Updates the recommendation, which a safety car can change while the
    /// player is still thinking. A set that he has chosen stays chosen.
    /// </summary>
    protected override void OnFrame()
    {
        if (mCheckForTyeChanges || IsBeingConfirmed || mCar is not { Orders: not null, IsInPitLane: false } car || RaceDisplay.Race is not { } race) return;
        var called = PitWallChoice(race, car);
        if (mHasChosen || called == chosen) return;
        Choose(called);
        Changed();
    }

    private void OnTyreToggle(bool on) => mCheckForTyeChanges = true;

    /// <summary>Stores the player's choice at the end of the frame, when all toggles have changed.</summary>
    protected override void OnLateFrame()
    {
        if (!mCheckForTyeChanges) return;
        mCheckForTyeChanges = false;
        // If the player presses the set that the pit wall has already selected for him, its toggle goes off. But he wants that
        // set, so switch the toggle on again.
        if (!mHasChosen && chosen != null && tyreEntryGroup.Current == null) Choose(chosen);
        mHasChosen = true;
        chosen = Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.toggle.On)?.compound;
        Changed();
    }
}

/// <summary>One set of tyres: its speed, how many laps it lasts, and the water level that it is made for.</summary>
public class UITyreEntry : UIElement
{
    public Toggle toggle;
    public UITyreWearIcon tyreIcon;
    public Label tyreSetName, estimatedLapsText, recommendedWaterLevelText;
    public Segments speedSlider;
    public Node raceEndContainer, speedContainer, waterLevelContainer, isRecommendedObject, notRecommendedObject, weatherWarning, statBoost;
    private Compound mCompound = Compound.Soft;

    /// <summary>The car on which the set is fitted; null for a new set.</summary>
    private ICarView? mWornBy;
    private float mCondition = 1;
    private ControlFace mFace = null!;

    public Compound compound => mCompound;
    public bool suitsTheTrack { get; private set; }

    /// <summary>How many more laps the set lasts.</summary>
    public float lasts { get; private set; }

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Option, card =>
    {
        card.Add(out tyreIcon).Centre(44, 44, 0, -44);
        card.Icon("upgrade", 14, TextColour.Good).Right(4, 4, 14, 14).As(out statBoost);
        card.Text(out tyreSetName, "", TextStyles.NameS, align: Align.Centre).AlongTop(18, 54, 4, 4).ShrinkToFit(11);
        card.Icon("chequered", 14, TextColour.Good).At(4, 4, 14, 14).As(out raceEndContainer);
        card.Row(laps =>
        {
            laps.Icon("lap", 12, TextColour.Faint);
            laps.Small(out estimatedLapsText, "", TextColour.Soft);
        }, 4, Align.Centre).AlongTop(18, 73, 2, 2);
        card.Row(speed =>
        {
            speed.Icon("speed", 12, TextColour.Faint);
            speed.Segments(out speedSlider, 7).Size(50, 6);
        }, 3, Align.Centre).AlongTop(14, 94, 2, 2).As(out speedContainer);
        speedSlider.Groove = Theme.Bone3.Alpha(.3f);
        card.Row(water =>
        {
            water.Icon("rain", 12, TextColour.Faint);
            water.Small(out recommendedWaterLevelText);
        }, 4, Align.Centre).AlongTop(14, 94, 2, 2).As(out waterLevelContainer);
        Verdict(card, Texts.Recommended, TextColour.Good).As(out isRecommendedObject);
        Verdict(card, Texts.WrongWeatherTyre, TextColour.Bad).As(out weatherWarning);
        Verdict(card, Texts.WrongTyres, TextColour.Bad).As(out notRecommendedObject);
    }).Fill().Part(out mFace).With<ChoiceFace>(face => face.AddTinted(speedSlider, Theme.Bone2, Theme.OnBone));

    private static Placed Verdict(Ui card, string text, TextColour colour)
    {
        var placed = card.Text(out var label, text, TextStyles.Small with { LineHeight = 15, Width = 75, Weight = 600 }, colour, Align.Centre).AlongTop(30, 112, 2, 2).ShrinkToFit(10);
        (label.Wrap, label.Vertical) = (true, Align.Start);
        return placed;
    }

    public void Setup(Compound what, ICarView car)
    {
        (mCompound, mWornBy, mCondition) = (what, null, 1);
        tyreIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, (int)what, 1);
        tyreSetName.SetLocalisedText(TyreSet.GetNameKey(what));
        var wet = what is Compound.Intermediate or Compound.Wet;
        var strategy = car.Orders!.Traits.FirstOrDefault(trait => trait.Source == TraitSource.Strategy)?.Trait;
        var helps = strategy?.AffectsTyreCompound((int)what) == true;
        statBoost.SetActive(helps && strategy!.affectsUITyreSpeed);
        if (helps && strategy!.affectsUITyreWear) mFace.AddTinted(estimatedLapsText, UIColors.instance.tyreStatBoostColor, Theme.GoodOnBone);
        else mFace.AddTinted(estimatedLapsText, Theme.Bone2, Theme.OnBone);
        speedContainer.SetActive(!wet);
        waterLevelContainer.SetActive(wet);
        if (wet) recommendedWaterLevelText.Text = TyrePerformanceUtility.SayBestWater(TyreSet.GetTread(what));
        else speedSlider.Filled = (int)MathF.Round(TyreSet.GetSpeedForUI(what) * speedSlider.Count);
        ShowLapRange(car);
    }

    /// <summary>Marks the set as recommended, as wrong for the track, or not at all.</summary>
    /// <param name="suits">Whether the set's tread suits the track after the stop.</param>
    public void Judge(bool isRecommended, bool suits)
    {
        var wet = mCompound is Compound.Intermediate or Compound.Wet;
        suitsTheTrack = suits;
        isRecommendedObject.SetActive(isRecommended);
        weatherWarning.SetActive(!suitsTheTrack && !wet);

        // New players are warned that wet tyres are the wrong ones on a dry track.
        notRecommendedObject.SetActive(!suitsTheTrack && wet && RaceDisplay.SpeaksPlainly);
    }

    /// <summary>Shows the set that is on the car now, and keeps its wear up to date.</summary>
    public void SetupFitted(ICarView car)
    {
        Setup(car.Tyres, car);
        tyreSetName.SetLocalisedText(Texts.FittedTyres);
        // The water level that tyres are made for only matters for a new set.
        waterLevelContainer.SetActive(false);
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
        raceEndContainer.SetActive(RaceDisplay.WholeLaps(lasts) >= (mWornBy == null ? new NextStop(race, car).LapsAfter : race.LapCount - car.Lap));
        estimatedLapsText.Text = RaceDisplay.LapRange(lasts);
    }
}
