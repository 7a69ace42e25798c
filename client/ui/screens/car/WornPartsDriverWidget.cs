using Career;
using SkiaSharp;

/// <summary>
/// One of the player's cars with the performance and reliability of its three
/// parts. The player can choose a worn value, which the engineer then repairs.
/// </summary>
public sealed class WornPartsDriverWidget : UIElement
{
    public UICarAndDriver carAndDriver;
    public UICarStatBar topSpeed, reliability;
    public UIPromisedBestCar promisedBestCar;
    public UIWornPart[] parts;

    public Action OnRepairChoiceChanged { get; set; } = () => { };

    /// <summary>Whether a chosen repair blocks all others until the player resets it.</summary>
    public bool IsOnlyOneRepairAllowed { get; set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out carAndDriver).Fill(0, 0, 0, 246);
        ui.Row(stats =>
        {
            stats.Add(out topSpeed).ShareRowWidthEqually();
            stats.Add(out reliability).ShareRowWidthEqually();
            topSpeed.SetTitleAndIcon(Texts.TopSpeed, "speed");
            reliability.SetTitleAndIcon(Texts.Reliability, "spanner");
            reliability.isPercentage = true;
        }, 16, hasFullHeightChildren: true).Right(88, 10, 352, 38);
        ui.Add(out promisedBestCar).At(22, 54, 320, 24);
        ui.Row(row => parts = row.AddMany<UIWornPart>((int)PartType.Count), 8, hasFullHeightChildren: true)
            .AlongBottom(234, 12, 12, 12);
        foreach (var part in parts) new PlacedElement(part.Node).Grow();
    }

    public void Setup(int car)
    {
        carAndDriver.Setup(car, SideCamera.Angles.RightSide);
        UICarStatsWidget.ShowSpeedAndReliability(topSpeed, reliability, car);
        promisedBestCar.Setup(Game.instance.player.team, car);
        var carParts = Game.instance.partsManager.carParts;
        for (var i = 0; i < parts.Length; i++)
            if (carParts.GetPart(car, i) is { } part)
                parts[i].Setup(part, car, IsOnlyOneRepairAllowed && carParts.HasPartChosenForRepair(),
                    OnRepairChoiceChanged);
    }
}

/// <summary>A part with its two stats. A worn stat shows its loss, and can be chosen for repair.</summary>
public sealed class UIWornPart : UIElement
{
    public CarPartView picture;
    public Label partName;
    public UIRepairablePartStat performance, reliability;
    public Button improvePartButton;
    private Part? mPart;
    private int mDriverIndex;
    private Action mOnRepairChoiceChanged = () => { };
    private CanvasGroup mCanvasGroup = null!;

    protected override void Layout(UIBuilder ui)
    {
        mCanvasGroup = ui.Node.Add<CanvasGroup>();
        ui.ClickableBox(out improvePartButton, press => press.Add(out picture).Fill(0, 2)).AlongTop(106, 0, 6, 6);
        picture.ShouldDrawOnlyOnce = true;
        picture.Yaw = 34;
        ui.Text(out partName, "", TextStyles.NameSmall, TextColour.Soft, Align.Centre).AlongTop(18, 106)
            .ShrinkToFit(11);
        ui.Add(out performance).AlongBottom(48, 54);
        ui.Add(out reliability).AlongBottom(48);
    }

    protected override void OnCreate() => improvePartButton.Clicked.AddPermanent(() =>
    {
        if (mPart != null)
            UIManager.instance.dialogBoxManager.GetDialog<PartDecayDialogBox>()
                ?.Show(mPart, mDriverIndex, mOnRepairChoiceChanged);
    });

    public void Setup(Part part, int car, bool locked, Action onRepairChoiceChanged)
    {
        mPart = part;
        mDriverIndex = car;
        mOnRepairChoiceChanged = onRepairChoiceChanged;
        Node.SetActive(!CarPartInfo.IsIdenticalForAllTeams(part));
        improvePartButton.Interactable = !locked && UIRepairablePartStat.CanRepair(part);
        var isWorn = part.performanceDamage != 0 || part.reliabilityDamage != 0;
        picture.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(part.partType), part.level);
        // Tell the player if a new part is ready to replace this one, so that he doesn't repair the old part.
        var isNewPartReady = CarPartInfo.IsFinished(part.partType) && CarPartInfo.FindWeakerCar(part.partType) == car;
        partName.Text = isNewPartReady
            ? Localisation.Pair(Localisation.Localise(CarPartInfo.NameOf(part.partType)),
                Localisation.Localise(Texts.NewPartReady))
            : Localisation.Localise(CarPartInfo.NameOf(part.partType));
        partName.Color = isNewPartReady ? Theme.Good : isWorn ? Theme.Bone : Theme.FaintTextColour;
        picture.image.Color = SKColors.White.Alpha(isWorn ? 1 : .5f);
        performance.Setup("speed", part, CarStat.Performance, part.performanceDamage, locked, onRepairChoiceChanged);
        reliability.Setup("spanner", part, CarStat.Reliability, part.reliabilityDamage, locked, onRepairChoiceChanged);
    }

    /// <summary>Fades the part in. It can't be pressed while it is invisible.</summary>
    public void FadeIn(float share)
    {
        Node.Rect.Opacity = share;
        mCanvasGroup.Interactable = share > 0;
    }
}

/// <summary>One stat of a part: its value, the wear from the last race, and how much the engineer would add.</summary>
public sealed class UIRepairablePartStat : UIElement
{
    public Toggle toggle;
    public Icon icon;
    public Label value, change;
    private Part? mPart;
    private CarStat mStat;
    private Action mOnRepairChoiceChanged = () => { };

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Option, option => option.Row(row =>
        {
            row.Icon(out icon, "speed", 18, TextColour.Soft);
            row.Heading(out value).Grow();
            row.Text(out change, "", TextStyles.NameLarge, TextColour.Bad, Align.End);
        }, 8).Fill(12, 0, 12)).Fill();

    protected override void OnCreate() => toggle.Changed.AddPermanent(on =>
    {
        if (mPart == null) return;
        // Pressing the chosen stat again doesn't undo the choice.
        if (on) Game.instance.partsManager.carParts.SetEngineerImprovedPart(mPart, mStat);
        mOnRepairChoiceChanged();
    });

    public void Setup(string iconName, Part part, CarStat stat, int wear, bool locked, Action onRepairChoiceChanged)
    {
        mPart = part;
        mStat = stat;
        mOnRepairChoiceChanged = onRepairChoiceChanged;
        var isChosen = part.engineerImprovedStat == stat;
        toggle.SetWithoutEvent(isChosen);
        icon.Name = iconName;
        value.Text = stat == CarStat.Performance ? $"{part.performance}" : $"{part.reliability}%";
        var repairGain = GetRepairGain(part, stat);

        // Any stat below its maximum can be chosen, whether or not the last race has worn it.
        toggle.Interactable = repairGain > 0 && (isChosen || !locked);
        var unit = stat == CarStat.Reliability ? "%" : "";
        change.Text = isChosen ? $"+{repairGain}{unit}" : wear != 0 ? $"-{Math.Abs(wear)}{unit}" : "";
        change.Color = isChosen ? Theme.GreenTextOnLight : Theme.Bad;
    }

    /// <summary>Whether a repair by the engineer would improve the part.</summary>
    public static bool CanRepair(Part part) =>
        GetRepairGain(part, CarStat.Performance) > 0 || GetRepairGain(part, CarStat.Reliability) > 0;

    /// <summary>
    /// How much a repair by the engineer would add to a stat. No part gets better
    /// than new, and the standard part that all cars share can't be repaired.
    /// </summary>
    public static int GetRepairGain(Part part, CarStat stat)
    {
        if (CarPartInfo.IsIdenticalForAllTeams(part)) return 0;
        var engineer = Game.instance.headquarters.engineerManager.engineer;
        return Math.Min(stat == CarStat.Performance ? engineer?.performance ?? 0 : engineer?.reliability ?? 0,
            (stat == CarStat.Performance ? part.maxPerformance : Part.MAX_RELIABILITY)
            - part.GetValueWithoutEngineer(stat));
    }
}
