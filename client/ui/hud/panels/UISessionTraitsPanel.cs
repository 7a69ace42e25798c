/// <summary>A car's traits, which of them are active at this moment, and its last laps.</summary>
public class UISessionTraitsPanel : UIElement
{
    private const int TraitCount = 6, ShownLapCount = 5;

    /// <summary>
    /// A row in the list of the car's last laps: the lap's number and time, the gap to the leader and the car's place.
    /// </summary>
    public sealed class LapEntry : UIElement
    {
        public Label lapNumber, lapTime, gapToLeader, position;

        protected override void Layout(UIBuilder ui)
        {
            ui.Node.Rect.Height = 22;
            ui.Text(out lapNumber, "", TextStyles.SlantedNameSmall, TextColour.Faint).AlongLeft(26);
            ui.Text(out lapTime, "", TextStyles.SlantedNameSmall).AlongLeft(70, 28);
            ui.Text(out gapToLeader, "", TextStyles.SlantedNameSmall, TextColour.Soft, Align.End).AlongRight(52, 44);
            ui.Text(out position, "", TextStyles.SlantedNameSmall, TextColour.Soft, Align.End).AlongRight(40);
        }
    }

    public UISessionTrait[] traits = [];
    public LapEntry[] lapEntries = [];
    public Label driverName, driverPositionLabel, driverCurrentLapLabel, noTraitsLabel;
    public UIReliabilityWidget widget;
    public HeadPortrait driverPortrait;
    public Button closeButton;
    public UIDriverPanel panel = null!;
    private UIDriverPanelManager mPanelManager = null!;
    private ICarView? mVehicle;
    private int mLap = -1, mPosition = -1;
    private (int Count, float LastTime) mLaps;

    protected override void Layout(UIBuilder ui)
    {
        panel = ui.Panel(out driverName, out closeButton);
        driverName.IsPlainText = true;
        driverName.Node.Rect.PlaceAlongTop(28, 10, 56, 240);
        ui.Put("Head", out driverPortrait).At(10, 4, 38, 38);
        ui.Row(statusRow =>
        {
            statusRow.Text(out driverPositionLabel, "", TextStyles.SlantedNameMedium);
            statusRow.Text(out driverCurrentLapLabel, "", TextStyles.SlantedNameSmall, TextColour.Soft);
            statusRow.Add(out widget).Size(58, 22);
        }, 12, Align.End).Right(52, 10, 260, 28);
        ui.Column(rows => traits = rows.AddMany<UISessionTrait>(TraitCount), 2).Fill(16, 46, 224, 8);
        ui.Small(out noTraitsLabel, Texts.NoTraits).At(16, 50, 220, 20);
        ui.Column(rows =>
        {
            rows.Small(Texts.LapTimes, TextColour.Faint).Height(20);
            lapEntries = rows.AddMany<LapEntry>(ShownLapCount);
        }, 2).AlongRight(192, 16, 46, 8);
    }

    public void OnStart(UIDriverPanelManager panels)
    {
        mPanelManager = panels;
        closeButton.Clicked.Add(Close);
    }

    public void Open(ICarView car)
    {
        mVehicle = car;
        mLap = -1;
        mPosition = -1;
        mLaps = (-1, 0);
        driverName.Text = $"{car.FirstName} {car.LastName}";
        (driverPortrait.Look, driverPortrait.Team) = (car.Portrait, car.TeamColour);
        SetupEntries(car);
        UpdateData();
        mPanelManager.ReplaceOpenPanel(panel, car.TeamCarIndex);
    }

    public void Close() => mPanelManager.CloseAll();

    private void SetupEntries(ICarView car)
    {
        var carTraits = car.DriverOrderReceiver?.Traits ?? [];
        noTraitsLabel.SetActive(carTraits.Count == 0);
        Node.Rect.Height = 54 + Math.Max(ShownLapCount * 24 + 20, carTraits.Count * (UISessionTrait.RowHeight + 2));
        UIBuilder.Fill(traits, carTraits,
            (row, trait) => row.Setup(trait, car.DriverOrderReceiver!.IsTraitActive(trait.Trait)));
    }

    private void UpdateData()
    {
        if (mVehicle is not { } car || RaceHudUtility.Race is not { } race) return;
        if (car.Position != mPosition)
        {
            mPosition = car.Position;
            GameUtility.OrdinalStringSetRichText(mPosition, driverPositionLabel);
        }
        if (car.CompletedLaps + 1 != mLap)
        {
            mLap = car.CompletedLaps + 1;
            driverCurrentLapLabel.SetLocalisedText(Texts.LapNumber, Math.Clamp(mLap, 1, race.LapCount));
        }
        widget.SetData(car.CarCondition, car.EngineMode, car);
        UpdateLapData(car);
    }

    private void UpdateLapData(ICarView car)
    {
        var laps = car.Laps;
        var lapData = (laps.Count, laps.LastOrDefault().Time);
        if (lapData == mLaps) return;
        mLaps = lapData;
        for (var i = 0; i < lapEntries.Length; i++)
        {
            lapEntries[i].SetActive(i < laps.Count);
            if (i >= laps.Count) continue;
            var lap = laps[^(i + 1)];
            lapEntries[i].lapNumber.Text = lap.Number.ToString(Localisation.numberFormatter);
            lapEntries[i].lapTime.Text = lap.Time > 0 ? GameUtility.GetLapTimeText(lap.Time) : "-";
            lapEntries[i].gapToLeader.Text =
                lap.GapToLeader <= 0 ? "-" : GameUtility.GetGapTimeText(lap.GapToLeader, true);
            GameUtility.OrdinalStringSetRichText(lap.Position, lapEntries[i].position);
        }
    }

    protected override void OnFrame()
    {
        if (mVehicle?.DriverOrderReceiver is not { } orders) return;
        for (var i = 0; i < Math.Min(traits.Length, orders.Traits.Count); i++)
            traits[i].SetIsActive(orders.IsTraitActive(orders.Traits[i].Trait));
        UpdateData();
    }

    protected override void OnDeactivate() => mVehicle = null;
}

/// <summary>
/// A trait during the race: bright while it is active, and green or red depending on its
/// effect. An icon shows whether it comes from the driver, the strategy or the engine.
/// </summary>
public class UISessionTrait : UIElement
{
    public const float RowHeight = 38;

    public Icon icon;
    public Label nameText, descriptionText;
    public Node activeObject;
    public Node[] positiveTraitObjects = [], negativeTraitObjects = [];
    private Icon mTraitSourceIcon = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = RowHeight;
        ui.Put<Graphic>("Active", out var active).Fill(-6, 0, 0, 0).GetNode(out activeObject);
        active.CatchesTouches = false;
        active.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bone.Alpha(.09f), Theme.CornerRadius);
        positiveTraitObjects = [AddColouredEdge(ui, Theme.Good)];
        negativeTraitObjects = [AddColouredEdge(ui, Theme.Bad)];
        ui.Icon(out icon, "star", 18).At(2, 10, 18, 18);
        ui.Text(out nameText, "", TextStyles.NameSmall).AlongTop(18, 1, 28, 24).ShrinkToFit(12);
        ui.Icon(out mTraitSourceIcon, "helmet", 14, TextColour.Faint).Right(4, 3, 14, 14);
        ui.Small(out descriptionText, "", TextColour.Faint).AlongTop(18, 19, 28, 4).ShrinkToFit(11);
    }

    private static Node AddColouredEdge(UIBuilder ui, SkiaSharp.SKColor colour)
    {
        ui.Put<Image>("Edge", out var edge).AlongLeft(2, -6, 4, 4);
        edge.Color = colour;
        edge.CatchesTouches = false;
        return edge.Node;
    }

    public void Setup(TraitWithSource trait, bool active)
    {
        nameText.SetLocalisedText(trait.Trait.name);
        descriptionText.Text = Localisation.Localise(trait.Trait.description, trait.Trait.SetupLocalisation());
        var isPositive = trait.Trait.isPositiveTrait;
        GameUtility.SetActive(positiveTraitObjects, isPositive);
        GameUtility.SetActive(negativeTraitObjects, !isPositive);
        icon.Name = trait.Trait.iconName;
        icon.Color = isPositive ? Theme.Good : Theme.Bad;
        mTraitSourceIcon.Name = trait.Source switch
        {
            TraitSource.Driver => "helmet", TraitSource.Strategy => "target", _ => "engine"
        };
        SetIsActive(active);
    }

    public void SetIsActive(bool active)
    {
        activeObject.SetActive(active);
        nameText.Color = active ? Theme.Bone : Theme.FaintTextColour;
    }
}

/// <summary>A star that lights up while the conditions for one of the car's traits are met.</summary>
public class UIActiveTraitsIcon : UIElement
{
    public Icon starIcon;
    public Animator animator;
    private ICarView? mVehicle;
    private int mActiveTraitsCount = -1;
    private float mSecondsUntilUpdate;

    protected override void Layout(UIBuilder ui)
    {
        ui.Icon(out starIcon, "star", 16, TextColour.Soft).Fill();
        animator = starIcon.Node.Add<Animator>();
    }

    public void Setup(ICarView car)
    {
        mVehicle = car;
        mActiveTraitsCount = -1;
        UpdateActiveTraits();
    }

    private void UpdateActiveTraits()
    {
        if (mVehicle is not { DriverOrderReceiver: { } orders } car) return;
        var count = 0;
        if (!car.IsOutOfRace)
            foreach (var (_, trait) in orders.Traits)
                if (trait is RaceTrait race && race.simTrait?.HasConditions() != false && orders.IsTraitActive(trait))
                    count++;
        if (count == mActiveTraitsCount) return;
        mActiveTraitsCount = count;
        starIcon.Color = count > 0 ? Theme.Good : Theme.SoftTextColour;
        animator.Play(count > 0 ? "OnActivated" : "Off");
    }

    protected override void OnFrame()
    {
        if ((mSecondsUntilUpdate -= Clock.RealDelta) > 0) return;
        mSecondsUntilUpdate = .25f;
        UpdateActiveTraits();
    }
}
