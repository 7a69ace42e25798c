using Career;

/// <summary>
/// Fits a new part to one of the two cars, or lets the cars exchange their parts. A new
/// part moves towards the chosen car, which shows its new stats before the player confirms.
/// </summary>
public class FitPartsScreen : UIScreen
{
    public enum State { AssignPart, SwapPart }

    public enum NewPartState { NotFitted, FittedToA, FittedToB }

    private const float PartAnimationDistance = 48;

    public UIFitPartsDriverAndCar[] cars;
    public CarPartView newPart;
    public Label partName, performance, reliability;
    public UIPartLevelColour partLevelBadge;
    public Button recycleButton, fitButton, swapPartsButton;
    public Node assignPartsObjects;
    private DecorativeSun mDecorativeSun = null!;
    private Node mNewPartBox = null!;
    private State mState = State.SwapPart;
    private PartType mPartType = PartType.Count;
    private Part? mPart;
    private int mDriverToReturnTo;
    private bool mSwapped, mHasSentPartRequest;
    private NewPartState mNewPartState;
    private (Part New, int Car, PartDependentStats Before, int Best)? mLastFitting;

    private static PartsManager Parts => Game.instance.partsManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.NewPartTitle;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Put("Light", out mDecorativeSun).Fill();
        cars = new UIFitPartsDriverAndCar[Team.CAR_COUNT];
        page.Ui.Add(out cars[0]).AlongLeft(388, 24, 88, 96);
        page.Ui.Add(out cars[1]).AlongRight(388, 24, 88, 96);
        page.Ui.Box(middleBox =>
        {
            middleBox.Box(stage => stage.Add(out newPart).Fill()).AlongTop(332, 36, -36, -36).GetNode(out mNewPartBox);
            middleBox.Row(name => name.PartLevel(out partLevelBadge), 0, Align.Centre).AlongBottom(26, 184);
            middleBox.Text(out partName, "", TextStyles.Title with { Size = 52, LineHeight = 52 },
                alignment: Align.Centre).AlongBottom(52, 124);
            middleBox.Row(statsRow =>
            {
                statsRow.Icon("speed", 22, TextColour.Soft);
                statsRow.Heading(out performance);
                statsRow.Space(14);
                statsRow.Icon("spanner", 22, TextColour.Soft);
                statsRow.Heading(out reliability);
            }, 8, Align.Centre).AlongBottom(30, 84).GetNode(out assignPartsObjects);
        }, "New part").Fill(424, 88, 424, 16);
        newPart.Yaw = 46;
        newPart.ModelSwingDegrees = 8;
        page.Second(out swapPartsButton, Texts.SwapBetweenCars, "swap");
        page.Second(out recycleButton, Texts.Recycle, "refresh");
        page.MainButton(out fitButton, Texts.ChooseCar, "");
    });

    /// <summary>Opens the page to fit a part that its department has finished.</summary>
    public static bool OpenWithBuiltPart(PartType type)
    {
        UIManager.instance.ChangeScreen(UIScreenType.FitPartsScreen,
            () => UIManager.instance.GetScreen<FitPartsScreen>()?.AssignBuiltPart(type));
        return true;
    }

    public void AssignBuiltPart(PartType type)
    {
        if (Parts.GetBuildingPart(type)?.Part is not { } part) return;
        part.isNew = true;
        mPart = part;
        mPartType = part.partType;
        mState = State.AssignPart;
        mDriverToReturnTo = 0;
    }

    /// <summary>Opens the page where the two cars exchange their parts of one type.</summary>
    public static void OpenToSwapParts(PartType type, int car) =>
        UIManager.instance.ChangeScreen(UIScreenType.FitPartsScreen,
            () => UIManager.instance.GetScreen<FitPartsScreen>()?.SwapParts(type, car));

    public void SwapParts(PartType type, int car)
    {
        mPart = null;
        mPartType = type;
        mDriverToReturnTo = car;
        mState = State.SwapPart;
    }

    public override void OnStart()
    {
        base.OnStart();
        foreach (var car in cars)
        {
            car.toggle.Changed.Add(_ => Refresh());
            // A stat that explains itself is a button in the middle of the card, so it has to choose the car as well.
            foreach (var stat in car.carStats.Node.GetAllBelow<Button>())
                stat.Clicked.Add(() => car.toggle.On |= car.toggle.Interactable);
        }
        cars[0].toggle.Group = cars[1].toggle.Group = Node.Add<ToggleGroup>();
        cars[0].toggle.Group!.CanAllBeOff = true;
        fitButton.Clicked.Add(ConfirmFittingOrSwap);
        swapPartsButton.Clicked.Add(SwapPartsBetweenCars);
        swapPartsButton.IsSwitch = true;
        recycleButton.Clicked.Add(() =>
            GenericConfirmationDialogBox.Confirm(Texts.RecyclePartTitle, Texts.RecyclePartInfo, Texts.Recycle,
                RecycleNewPart));
    }

    public override void OnEnter()
    {
        for (var type = PartType.Brakes; mPartType == PartType.Count && type < PartType.Count; type++)
            if (CarPartInfo.IsFinished(type))
                AssignBuiltPart(type);
        screenName = mState == State.AssignPart ? Texts.NewPartTitle : Texts.SwapPartsTitle;
        navBarSettings = new() { showContinueButton = false, showBackButton = mState == State.SwapPart };
        base.OnEnter();
        dontAddToBackStack = true;
        mLastFitting = null;
        mHasSentPartRequest = false;
        Parts.OnPartDataUpdated += OnPartsUpdated;
        foreach (var car in cars) car.toggle.SetWithoutEvent(false);
    }

    public override void Refresh()
    {
        base.Refresh();
        var isFittingNewPart = mState == State.AssignPart;
        if ((mPart ?? Parts.carParts.GetPart(mDriverToReturnTo, mPartType)) is { } part)
        {
            newPart.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(part.partType), part.level);
            mDecorativeSun.Colours = Theme.GetRarityColours(UIPartLevelColour.GetRarityColourIndex(part.level));
            partName.SetLocalisedText(CarPartInfo.NameOf(part.partType));
            partLevelBadge.Setup(part.level);
            performance.Text = $"{part.performance}";
            reliability.Text = $"{part.reliability}%";
        }
        // While the cars exchange parts, hide the stats in the middle, because each car shows the stats of its part.
        partLevelBadge.SetActive(isFittingNewPart);
        assignPartsObjects.SetActive(isFittingNewPart);
        recycleButton.SetActive(isFittingNewPart);
        foreach (var car in cars) car.toggle.Interactable = isFittingNewPart;
        ShowCars();
    }

    /// <summary>The player can't go back before he has fitted or recycled a new part.</summary>
    public override NavigationButtonEvent OnBackButton() =>
        mState == State.AssignPart ? NavigationButtonEvent.HandledByScreen : base.OnBackButton();

    public override void OnExit()
    {
        Parts.OnPartDataUpdated -= OnPartsUpdated;
        Parts.carParts.ClearPreviewParts();
        base.OnExit();
    }

    public override void OnExit(UIScreen? inNextScreen)
    {
        // Give exchanged parts back to their cars, because the player hasn't confirmed the exchange.
        if (mSwapped) Parts.carParts.SwapParts((int)mPartType);
        mPart = null;
        mPartType = PartType.Count;
        mSwapped = false;
    }

    private void ShowCars()
    {
        mNewPartState = cars[0].toggle.On ? NewPartState.FittedToA
            : cars[1].toggle.On ? NewPartState.FittedToB
            : NewPartState.NotFitted;
        Parts.carParts.ClearPreviewParts();
        for (var i = 0; i < cars.Length; i++)
        {
            var previousStats = PartDependentStats.FromCar(i);
            var previewPart = cars[i].toggle.On ? mPart : null;
            if (previewPart != null) Parts.carParts.PreviewNewPart(previewPart, i);
            cars[i].Setup(i, mPartType, previewPart, previousStats);
        }
        GameUtility.SetInteractable(fitButton, mState == State.SwapPart || mNewPartState != NewPartState.NotFitted);
        GameUtility.SetInteractable(recycleButton, mNewPartState == NewPartState.NotFitted);
        fitButton.Label.SetLocalisedText(mState == State.SwapPart
            ? Texts.Continue
            : mNewPartState switch
            {
                NewPartState.FittedToA => Texts.FitToCar1, NewPartState.FittedToB => Texts.FitToCar2,
                _ => Texts.ChooseCar
            });
    }

    private void SwapPartsBetweenCars()
    {
        mSwapped = !mSwapped;
        Parts.carParts.SwapParts((int)mPartType);
        Refresh();
        foreach (var car in cars) car.animator.Play("Swap");
    }

    private void ConfirmFittingOrSwap()
    {
        if (mState == State.SwapPart)
        {
            var (type, arePartsSwapped) = (mPartType, mSwapped);
            mSwapped = false;
            if (arePartsSwapped) Parts.SwapCarParts(type);
            OpenCarDetailsScreen(arePartsSwapped);
            return;
        }
        mDriverToReturnTo = mNewPartState == NewPartState.FittedToB ? 1 : 0;
        if (mPart is not { } part) return;
        Parts.carParts.ClearPreviewParts();
        mLastFitting = (part, mDriverToReturnTo, PartDependentStats.FromCar(mDriverToReturnTo),
            CarPartInfo.GetBestCarPerformance());
        mHasSentPartRequest = true;
        Parts.FitNewPart(part, mDriverToReturnTo, mSwapped);
    }

    private void RecycleNewPart()
    {
        mHasSentPartRequest = true;
        Parts.RecycleNewPart(mPart, mSwapped);
    }

    /// <summary>The new part that the player has to fit or recycle; null if the cars exchange parts.</summary>
    public Part? NewPart => mPart;

    /// <summary>
    /// How much the part that has just been fitted improves its car, and which
    /// teams the player has overtaken with it; null if no part was fitted.
    /// </summary>
    public PartGain? StatGainFromFittedPart
    {
        get
        {
            if (mLastFitting is not { } lastFitting) return null;
            var now = PartDependentStats.FromCar(lastFitting.Car);
            return new(lastFitting.New, lastFitting.Car, now.Speed - lastFitting.Before.Speed,
                now.Reliability - lastFitting.Before.Reliability,
                CarPartInfo.GetOutpacedTeamsText(lastFitting.Best, CarPartInfo.GetBestCarPerformance()));
        }
    }

    private void OnPartsUpdated()
    {
        if (!mHasSentPartRequest)
        {
            // If the player has exchanged the parts on this page, exchange them
            // again, because the reply to an earlier request has put them back.
            if (mSwapped) Parts.carParts.SwapParts((int)mPartType);
            Refresh();
            return;
        }
        // The backend has stored the exchange, so don't undo it when the page closes.
        mSwapped = false;
        if (UIManager.instance.dialogBoxManager.GetDialog<RecyclePartsDialogBox>()?.IsActive() != true)
            OnContinuePostRecycle();
    }

    public void OnContinuePostRecycle()
    {
        if (Game.instance.tutorialManager.tutorialFirstCoreLoop)
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        else
            OpenCarDetailsScreen(mLastFitting != null);
    }

    public void OpenCarDetailsScreen() => OpenCarDetailsScreen(false);

    private void OpenCarDetailsScreen(bool hasChangedParts) =>
        CarDetailsScreen.OpenWithSwappedPart(mDriverToReturnTo, hasChangedParts ? mPartType : PartType.Count);

    public override void OnLateUpdate()
    {
        base.OnLateUpdate();

        // Move the part towards the chosen car.
        var targetX = mNewPartState switch
        {
            NewPartState.FittedToA => -PartAnimationDistance, NewPartState.FittedToB => PartAnimationDistance,
            _ => 0
        };
        var now = mNewPartBox.Rect.Shift.X;
        if (now != targetX)
            mNewPartBox.Rect.Shift =
                new(MathF.Abs(targetX - now) < .5f ? targetX : now + (targetX - now) * Math.Min(1, Clock.Delta * 9), 0);
        mDecorativeSun.SunCentre = new(mNewPartBox.Rect.Shift.X * .4f, 282);
    }
}

/// <summary>
/// The two stats of a car that depend on its parts. Each of the three parts
/// contributes a quarter of the car's reliability, and the engine the last quarter.
/// </summary>
public readonly record struct PartDependentStats(int Speed, int Reliability)
{
    /// <summary>
    /// Reads a car's current stats. If the player is about to fit a
    /// new part to this car, the stats already include that part.
    /// </summary>
    public static PartDependentStats FromCar(int car) =>
        new(Game.instance.player.team.GetStat(CarStat.Performance, car),
            Game.instance.player.team.GetStat(CarStat.Reliability, car));
}

/// <summary>
/// By how much a new part improves its car, and a text about the teams that the player has overtaken with it.
/// </summary>
public sealed record PartGain(Part Part, int Car, int Performance, int Reliability, string OutpacedTeamsText);

/// <summary>One of the two cars to choose from: its stats, and the part that a new one would replace.</summary>
public sealed class UIFitPartsDriverAndCar : UIElement
{
    public Toggle toggle;
    public UICarAndDriver carAndDriver;
    public UICarStatsWidget carStats;
    public Label oldPartName, oldStats;

    /// <summary>Plays the animation "Swap", in which the car's part moves over from the other car.</summary>
    public Animator animator;
    private Icon mPartIcon = null!;
    private float mSwapAnimationStartX;

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Picture, card =>
        {
            card.Add(out carAndDriver).AlongTop(216);
            card.Column(stats =>
            {
                stats.Add(out carStats).Grow();
                stats.Line();
                stats.Row(oldPartRow =>
                {
                    oldPartRow.Icon(out mPartIcon, "gearbox", 24, TextColour.Soft);
                    oldPartRow.TextLine(out oldPartName).Grow();
                    oldPartRow.Name(out oldStats, "", TextColour.Soft);
                }, 12).Height(52).GetNode(out var fittedPartRow);
                animator = fittedPartRow.Add<Animator>().Add("Swap", Motion.FromFrames(10, Ease.OutCubic,
                    (node, t) =>
                    {
                        node.Rect.Opacity = t;
                        node.Rect.Shift = new(mSwapAnimationStartX * (1 - t), 0);
                    }));
            }).Fill(24, 218, 24, 6);
        }).Fill();

    /// <param name="next">The new part that the player is trying on this car; null if there is none.</param>
    /// <param name="previousStats">The car's stats without that part.</param>
    public void Setup(int car, PartType type, Part? next, PartDependentStats previousStats)
    {
        mSwapAnimationStartX = car == 0 ? 200 : -200;
        carAndDriver.Setup(car, car == 0 ? SideCamera.Angles.RivalB : SideCamera.Angles.RivalA);
        if (Game.instance.partsManager.carParts.GetPart(car, type) is not { } fittedPart) return;
        mPartIcon.Name = CarPartInfo.IconOf(type);
        oldPartName.SetLocalisedText(next == null ? Texts.FittedLevel : Texts.LevelComesOff, fittedPart.level + 1);
        oldStats.Text = $"{fittedPart.performance}   {fittedPart.reliability}%";
        var now = PartDependentStats.FromCar(car);
        carStats.Setup(car);
        carStats.topSpeed.ShowValueChange(now.Speed - previousStats.Speed);
        carStats.reliability.ShowValueChange(now.Reliability - previousStats.Reliability);
    }
}
