/// <summary>
/// A tyre compound for one of the player's cars: how fast it is, how long it lasts, and whether it suits the weather.
/// </summary>
public class UITyreEntryFrontend : UIElement
{
    /// <summary>
    /// How many seconds a car may lose over the whole race by starting on this compound instead of the
    /// best one. If it loses more, the compound may be marked as unsuitable for the weather.
    /// </summary>
    private const float MaxSecondsLostOnSuitableTyre = 5;

    public Label tyreSetName, estimatedLapsText, recommendedWaterLevelText, speedText, qualifyingPower;
    public TyreIcon tyreRenderColor;
    public SegmentedBar speedSlider;
    public Node waterLevelContainer, speedContainer, isRecommendedObject;
    public Node[] warningObject, statBoost;
    private Compound mCompound = Compound.Soft;
    /// <summary>
    /// Stays -1 until Setup. SetLapRange and SetBonusStat pass this index on to look up the car, so
    /// they need Setup to have run first.
    /// </summary>
    private int mVehicleIndex = -1;
    /// <summary>
    /// Made once per Setup and kept, so that the warning and the colour of the water text are
    /// judged by the same plan. Null counts as suitable, so without a plan nothing is marked.
    /// </summary>
    private TyrePlan? mTyrePlan;
    private bool mIsRecommended;
    private Label mRecommendedLabel = null!;
    private Node mQualifyingColumn = null!;
    private SkiaSharp.SKColor mDefaultStatColor;

    public Compound compound => mCompound;

    protected override void Layout(UIBuilder ui)
    {
        // The wheel takes up 248 at the left, and the column of facts starts at 272, which leaves
        // a gap of 24. Change both numbers together.
        ui.Put("Wheel", out tyreRenderColor).AlongLeft(248, 0, 0, 0);
        tyreRenderColor.ShowsWholeWheel = true;
        ui.Column(column =>
        {
            column.Row(name =>
            {
                name.Title(out tyreSetName);
                name.Icon("upgrade", 22, TextColour.Good).GetNode(out var speedBoostIcon);
                name.Tag(out _, Texts.WrongWeatherTyre, Theme.DangerTopColour).FitToContent(true, false)
                    .GetNode(out var warning);
                warningObject = [warning];
                statBoost = [speedBoostIcon];
            }, 12).Height(40);
            column.Name(out mRecommendedLabel, "", TextColour.Good).GetNode(out isRecommendedObject);
            column.Row(row =>
            {
                row.Column(factColumn =>
                {
                    factColumn.Small(Texts.Lasts);
                    factColumn.Heading(out estimatedLapsText);
                }, 0).Grow();
                row.Column(factColumn =>
                {
                    factColumn.Small(Texts.InQualifying);
                    factColumn.Heading(out qualifyingPower);
                }, 0).Grow().GetNode(out mQualifyingColumn);
            }).Height(46);
            // This part and the water row below share a place: SetCompoundDetails shows one and
            // hides the other. Both are 36 high, so the card keeps its layout when the kind of
            // tyre changes.
            column.Column(speed =>
            {
                speed.Row(texts =>
                {
                    texts.Small(Texts.Speed).Grow();
                    texts.Small(out speedText);
                }).Height(18);
                // The 7 must match the factor in GetSpeedSegmentCount and the wording of
                // Texts.OfSeven.
                speed.Segments(out speedSlider, 7);
            }, 8).Height(36).GetNode(out speedContainer);
            column.Row(water =>
            {
                water.Small(Texts.ForWater).Grow();
                water.Name(out recommendedWaterLevelText);
            }).Height(36).GetNode(out waterLevelContainer);
        }, 12, Align.Centre).Fill(272);
    }

    /// <summary>
    /// Needs the label that Layout creates, and must run before SetBonusStat first recolours it.
    /// Otherwise the boost colour could be remembered as the normal one.
    /// </summary>
    protected override void OnCreate() => mDefaultStatColor = estimatedLapsText.Color;

    /// <summary>
    /// Can be called again and again on the same card, as UITyreScreenTyreWidget.SetTyre does for
    /// each new choice. The fields are stored first because the Set methods at the end read them
    /// and take no arguments.
    /// </summary>
    public void Setup(int inVehicleIndex, Compound inCompound, bool inIsRecommended)
    {
        mVehicleIndex = inVehicleIndex;
        mCompound = inCompound;
        mIsRecommended = inIsRecommended;
        mTyrePlan = RaceTyrePlanner.CreatePlan(inVehicleIndex);
        tyreRenderColor.Compound = (int)inCompound;
        qualifyingPower.Text = GetQualifyingBoostText(inCompound);
        mQualifyingColumn.SetActive(DoTyresHelpInQualifying);
        tyreSetName.SetLocalisedText(TyreSet.GetNameKey(inCompound));
        // Must come before SetCompoundDetails, which copies this colour to the speed bar.
        tyreSetName.Color = UIColors.instance.tyreCompoundColors[(int)inCompound];
        // While the tyre page is updating, UITyreScreenTyreWidget.SetCompactLayout sets this node
        // again, and hides it while the list of tyres is open.
        isRecommendedObject.SetActive(IsRecommendedCompound());
        // If a rain tyre is recommended on a dry track, adds that rain is coming. The forecast on
        // this page may not show this rain yet, because the recommendation takes the whole race into account.
        var weather = Game.instance.sessionManager.eventDetails.weather;
        // For example, a rain tyre with initial wetness 0 and no rain at time 0 reads
        // RecommendedForRain; with wetness 0.2 it reads Recommended. A slick reads Recommended in
        // either case.
        mRecommendedLabel.SetLocalisedText(TyreSet.GetTread(mCompound) == Tread.Slick
            || weather.GetInitialWetness() > 0 || weather.GetRainAtNormalizedTime(0) != RainType.None
                ? Texts.Recommended
                : Texts.RecommendedForRain);
        GameUtility.SetActive(warningObject, IsTooSlippery(mTyrePlan, mCompound));
        SetCompoundDetails();
        SetLapRange();
        SetBonusStat();
    }

    public bool IsRecommendedCompound() => mIsRecommended;

    /// <summary>
    /// Without rules for the current race, the tyres count as helping, so the qualifying figures
    /// are shown.
    /// </summary>
    public static bool DoTyresHelpInQualifying =>
        TeamBadgesAndColours.CurrentRaceRules?.RewardsQualifyingPower() ?? true;

    /// <summary>
    /// A negative number brings its own sign, and others get a plus: -2 gives "-2", 3 gives "+3"
    /// and 0 gives "+0".
    /// </summary>
    public static string GetQualifyingBoostText(Compound compound) =>
        Game.instance.sessionManager.GetTyreQualifyingBoost(compound) is var powerChange && powerChange < 0
            ? $"{powerChange}"
            : $"+{powerChange}";

    /// <summary>
    /// Whether a car can start on this compound in the current weather. It can if the compound is of the same
    /// kind as the best one (such as a rain tyre), or loses less time than <see cref="MaxSecondsLostOnSuitableTyre"/>.
    /// </summary>
    private static bool IsWeatherAppropriate(TyrePlan? plan, Compound compound) =>
        plan == null || TyreSet.GetTread(plan.First) == TyreSet.GetTread(compound)
        || plan.GetSecondsLostIfStartingOn(compound) < MaxSecondsLostOnSuitableTyre;

    /// <summary>
    /// Slicks alone can get the warning. If the plan starts on a rain tyre, a slick that loses 4.9
    /// seconds passes, while one that loses exactly 5 is marked. If the plan starts on a slick,
    /// every slick passes, however much time it loses. An unsuitable rain tyre is shown by the red
    /// water text in SetCompoundDetails instead.
    /// </summary>
    public static bool IsTooSlippery(TyrePlan? plan, Compound compound) =>
        TyreSet.GetTread(compound) == Tread.Slick && !IsWeatherAppropriate(plan, compound);

    public void SetCompoundDetails()
    {
        var isSlick = TyreSet.GetTread(mCompound) == Tread.Slick;
        speedContainer.SetActive(isSlick);
        waterLevelContainer.SetActive(!isSlick);
        var speed = GetSpeedSegmentCount(mCompound);
        // Filled for rain tyres too, but their speed part is hidden above, so the value is not
        // seen.
        speedSlider.FilledCount = speed;
        speedSlider.Color = tyreSetName.Color;
        speedText.SetLocalisedText(Texts.OfSeven, speed);
        if (!isSlick)
            recommendedWaterLevelText.SetLocalisedText(Texts.WaterNow, TrackWaterPercentage,
                TyrePerformanceUtility.FormatRecommendedTrackWater(TyreSet.GetTread(mCompound)));
        recommendedWaterLevelText.Color = IsWeatherAppropriate(mTyrePlan, mCompound) ? Theme.Bone : Theme.Bad;
    }

    public void SetLapRange() => estimatedLapsText.Text = GetLapRangeText(mVehicleIndex, mCompound);

    public void SetBonusStat()
    {
        var (isQuicker, lastsLonger) = GetStrategyCardTyreBoosts(mVehicleIndex, mCompound);
        GameUtility.SetActive(statBoost, isQuicker);
        // The normal colour has to be put back explicitly, because the card may have shown a
        // compound with a boost before.
        estimatedLapsText.Color = lastsLonger ? UIColors.instance.tyreStatBoostColor : mDefaultStatColor;
    }

    /// <summary>Whether the car's strategy makes this compound quicker, and whether it makes it last longer.</summary>
    public static (bool IsQuicker, bool Lasts) GetStrategyCardTyreBoosts(int car, Compound compound) =>
        Game.instance.player.team.GetCar(car).strategy?.data?.trait is { } trait
        && trait.AffectsTyreCompound((int)compound)
            ? (trait.affectsUITyreSpeed, trait.affectsUITyreWear)
            : default;

    /// <summary>
    /// Scales a speed from 0 to 1 to between 0 and 7 segments. MathF.Round takes halves to the even
    /// number: 0.5 gives 3.5 and so 4 segments, while 0.36 gives 2.52 and so 3.
    /// </summary>
    public static int GetSpeedSegmentCount(Compound compound) => (int)MathF.Round(TyreSet.GetSpeedForUI(compound) * 7);

    /// <summary>
    /// The wetness at the start of the event's weather, not a live value, as a whole percentage:
    /// 0.35 gives 35.
    /// </summary>
    private static int TrackWaterPercentage =>
        (int)MathF.Round(100 * Game.instance.sessionManager.eventDetails.weather.GetInitialWetness());

    public static string GetLapRangeText(int car, Compound compound) =>
        RaceHudUtility.FormatTyreLaps(RaceTyrePlanner.GetTyreLifeInLaps(car, compound));
}

/// <summary>A toggle to choose a tyre compound.</summary>
public class UIDeckSelectTyreToggle : UIElement
{
    public Toggle toggle;
    public TyreCard icon;
    /// <summary>
    /// Holds a single listener: AddListener replaces the one before, and null means that a choice
    /// is reported to nobody.
    /// </summary>
    private Action? mOnSelected;

    public Compound compound { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(148, 176);
        ui.Add(out icon).Fill();
        toggle = icon.toggle;
        // The handler is attached once and looks up mOnSelected at each change, so listeners can
        // be swapped without touching the toggle. It passes on switching on but not switching off,
        // so a change from one tyre to another is reported once.
        toggle.Changed.AddPermanent(on =>
        {
            if (on) mOnSelected?.Invoke();
        });
    }

    public void Setup(int inCarIndex, Compound inCompound, bool inIsRecommended)
    {
        compound = inCompound;
        var isSlick = TyreSet.GetTread(inCompound) == Tread.Slick;
        var lapRange = UITyreEntryFrontend.GetLapRangeText(inCarIndex, inCompound);
        var water = isSlick
            ? ""
            : Localisation.Format(Texts.WaterOf,
                TyrePerformanceUtility.FormatRecommendedTrackWater(TyreSet.GetTread(inCompound)));
        var qualifying = UITyreEntryFrontend.DoTyresHelpInQualifying
            ? $"{Localisation.Localise(Texts.InQualifying)} {UITyreEntryFrontend.GetQualifyingBoostText(inCompound)}"
            : "";
        // A rain tyre gets 0 speed segments and a text about water; a slick gets its speed and an
        // empty water text.
        icon.Setup((int)inCompound, TyreSet.GetNameKey(inCompound), lapRange, qualifying,
            isSlick ? UITyreEntryFrontend.GetSpeedSegmentCount(inCompound) : 0, water);
        var (isQuicker, lastsLonger) = UITyreEntryFrontend.GetStrategyCardTyreBoosts(inCarIndex, inCompound);
        icon.ShowAdvantages(isQuicker, lastsLonger);
        icon.warning.SetActive(UITyreEntryFrontend.IsTooSlippery(RaceTyrePlanner.CreatePlan(inCarIndex), inCompound));
        SetRecommended(inIsRecommended);
    }

    public void AddListener(Action onSelected) => mOnSelected = onSelected;
    public void RemoveListener() => mOnSelected = null;

    public void SetRecommended(bool isRecommended) => icon.recommendedLabel.SetActive(isRecommended);
}

/// <summary>Lets the player choose one of the race's compounds for one of his cars.</summary>
public class UITyreScreenSelectionWidget : UIElement
{
    /// <summary>
    /// The position in this list ties an option to its toggle: Layout creates one toggle per entry,
    /// and SetupTyreOptions pairs them by index.
    /// </summary>
    private static readonly TyreOption[] TyreOptionsInDisplayOrder =
        [TyreOption.First, TyreOption.Second, TyreOption.Third, TyreOption.Intermediates, TyreOption.Wets];

    public UIDeckSelectTyreToggle[] tyres;
    public Label title;
    public ToggleGroup tyreEntryGroup;
    public Button[] closeButton;
    public Animator animator;
    /// <summary>
    /// The car being chosen for. Open sets it and StartClose clears it, so it is already null while
    /// the closing animation runs.
    /// </summary>
    private UITyreScreenTyreWidget? mTarget;
    /// <summary>
    /// Starts as the compound that the car already has, so closing without a choice puts the same
    /// one back.
    /// </summary>
    private Compound mSelectedTyre;
    /// <summary>
    /// Set by StartClose and reset by the next Open, not by ActuallyClose. It therefore stays true
    /// while the selection is hidden after closing.
    /// </summary>
    private bool mIsClosing;

    /// <summary>
    /// Turns false as soon as closing starts, not when the animation ends, so TyreSelectScreen
    /// gives the cars their room back at once.
    /// </summary>
    public bool isOpen => Node.IsSelfActive && !mIsClosing;

    protected override void Layout(UIBuilder ui)
    {
        Button closeIconButton = null!;
        ui.Row(head =>
        {
            head.Heading(out title);
            head.IconButton(out closeIconButton, "close", 40, ButtonKind.Borderless);
        }, 12).AlongTop(40);
        closeButton = [closeIconButton];
        ui.Row(row =>
        {
            tyreEntryGroup = row.Node.Add<ToggleGroup>();
            tyres = row.AddMany<UIDeckSelectTyreToggle>(TyreOptionsInDisplayOrder.Length);
        }, 16, hasFullHeightChildren: true).AlongBottom(176, 8);
        foreach (var tyre in tyres) tyre.toggle.Group = tyreEntryGroup;

        animator = ui.Node.Add<Animator>();
        animator.Add("Open", Motion.FromFrames(7, Ease.OutCubic, static (node, t) =>
        {
            node.Rect.Opacity = t;
            node.Rect.Shift = new(0, -24 * (1 - t));
        }));
        animator.Add("Close", Motion.FromFrames(4, Ease.InQuad, static (node, t) =>
        {
            node.Rect.Opacity = 1 - t;
            node.Rect.Shift = new(0, -24 * t);
        }));
        animator.DefaultState = "Open";
        // Hides the selection when the animation ends, and also when it is cut short; otherwise
        // the node would stay active after a broken-off closing.
        animator.At("Close", 1, ActuallyClose, isCalledWhenInterrupted: true);
        closeIconButton.Clicked.AddPermanent(InitClose);
    }

    public void Open(UITyreScreenTyreWidget inTyreWidget)
    {
        // Closes the selection for the other car completely before it opens for this car.
        if (mIsClosing) ActuallyClose();
        // Must be set before SetupTyreOptions, which reads the car's index from it.
        mTarget = inTyreWidget;
        this.SetActive(true);
        title.Text = Localisation.Format(Texts.StartsOn, inTyreWidget.DriverName);
        SetupTyreOptions(inTyreWidget.tyreCompound);
        // Without this reset, OnTyreSelectionToggled and StartClose would return early after the
        // first closing, and no further tyre could be chosen.
        mIsClosing = false;
        mSelectedTyre = inTyreWidget.tyreCompound;
        SetTogglesInteractable(true);
    }

    public void SetTogglesInteractable(bool on)
    {
        foreach (var tyre in tyres) tyre.toggle.Interactable = on;
    }

    /// <summary>
    /// With two dry compounds, the five slots hold First, Second (hidden), Second, Intermediates
    /// and Wets. The hidden slot is still set up, so two toggles then carry the same compound.
    /// Needs mTarget, so call it through Open.
    /// </summary>
    public void SetupTyreOptions(Compound inDefaultCompound)
    {
        var two = Game.instance.sessionManager.raceRules.tyreCompoundsAvailable == 2;
        for (var i = 0; i < tyres.Length; i++)
        {
            // If there are only two dry compounds, the second slot is
            // hidden, and the third one shows the second compound.
            tyres[i].SetActive(!(two && TyreOptionsInDisplayOrder[i] == TyreOption.Second));
            tyres[i].RemoveListener();
            // Passes false for the recommendation, which clears any old mark.
            // UITyreScreenTyreWidget.OnChangeTyreButton therefore calls SetRecommended after Open,
            // not before.
            tyres[i].Setup(mTarget!.carID,
                TyreSet.GetTyreCompound(two && TyreOptionsInDisplayOrder[i] == TyreOption.Third
                    ? TyreOption.Second
                    : TyreOptionsInDisplayOrder[i]), false);
            // Marks the car's present tyre without raising Changed, since a reported choice closes
            // the selection.
            tyres[i].toggle.SetWithoutEvent(tyres[i].compound == inDefaultCompound);
            tyres[i].AddListener(OnTyreSelectionToggled);
        }
    }

    public void SetRecommended(Compound inCompound)
    {
        foreach (var tyre in tyres) tyre.SetRecommended(tyre.compound == inCompound);
    }

    public void OnTyreSelectionToggled()
    {
        if (mIsClosing) return;
        // Skips the hidden slot, which may match the same compound as the visible one. If no
        // visible toggle is on, the earlier choice stands.
        if (Array.Find(tyres, tyre => tyre.toggle.On && tyre.Node.IsSelfActive) is { } selectedTyre)
            mSelectedTyre = selectedTyre.compound;
        StartClose();
    }

    public void InitClose() => StartClose();

    /// <summary>Closes the selection, and puts the selected compound on the car.</summary>
    public void StartClose()
    {
        if (mIsClosing) return;
        mIsClosing = true;
        // Puts the tyre on the car at once instead of after the animation.
        // TyreSelectScreen.SubmitChoices relies on this: it closes the selection and then
        // immediately reads the compound of each car.
        mTarget?.SetTyre(mSelectedTyre);
        mTarget = null;
        // Prevents another choice during the closing animation, when there is no target left to
        // receive it. Open switches the toggles on again.
        SetTogglesInteractable(false);
        animator.SetTrigger("Close");
    }

    /// <summary>
    /// Both cars' widgets call this on the one selection they share when the tyres are submitted.
    /// The first call closes it, and the second has no effect because closing has already begun.
    /// </summary>
    public void ForceClose()
    {
        if (Node.IsSelfActive) StartClose();
    }

    public void ActuallyClose() => this.SetActive(false);
}

/// <summary>A compound's icon and name.</summary>
public class UIFrontendTyre : UIElement
{
    public Label tyreName;
    public TyreIcon tyreIcon;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Put("Tyre", out tyreIcon).AlongLeft(32);
        // The name starts at 40: the icon's width of 32 and a gap of 8.
        ui.Text(out tyreName, "", TextStyles.NameSmall, TextColour.Soft).Fill(40);
    }

    public void Setup(Compound compound)
    {
        tyreName.SetLocalisedText(TyreSet.GetNameKey(compound));
        tyreIcon.Compound = (int)compound;
    }
}

/// <summary>The dry compounds that a race lets its drivers choose from.</summary>
public class UIFrontendCircuitTyreOptions : UIElement
{
    public UIFrontendTyre firstOption, secondOption, thirdOption;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Row(row =>
        {
            row.Add(out firstOption).Width(130);
            row.Add(out secondOption).Width(130);
            row.Add(out thirdOption).Width(130);
        }).Fill();
    }

    /// <summary>
    /// Pairs the options with the compounds in order. The list is read at the time of the call, so
    /// call this again when the race's compounds change.
    /// </summary>
    public void Setup() => UIBuilder.Fill([firstOption, secondOption, thirdOption], [.. TyreSet.DryCompounds],
        (option, compound) => option.Setup(compound));
}
