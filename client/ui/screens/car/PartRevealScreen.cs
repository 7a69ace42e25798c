/*
 * Presents a newly finished part and shows how far it would change the top speed and reliability
 * of the car that FindWeakerCar picks for its type. Open passes the part type to the screen.
 * Refresh looks up the part by that type, measures the car without and with it, and hands the two
 * differences to the stat comparison elements, which format and colour them. The continue button
 * opens the part-fitting screen with the same type, so the type must be set before either step
 * runs.
 */
using Career;

/// <summary>
/// Shows a part that a department has just finished, and what it would change on the car that needs it more.
/// </summary>
public class PartRevealScreen : UIScreen
{
    public CarPartView part;
    public Label partName;
    public UIPartLevelColour partLevelBadge;
    public UIPartRevealScreenStatComparison performanceComparison, reliabilityComparison;
    public Button continueButton;
    private DecorativeSun _decorativeSun = null!;
    private PartType _type;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.PartFinished;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Put("Light", out _decorativeSun).Fill();
        _decorativeSun.SunCentre = new(0, 290);
        _decorativeSun.Radius = 190;
        page.Ui.Add(out part).AlongTop(400, 74, 300, 300);
        part.Yaw = 46;
        part.IsRotating = true;
        page.Ui.Row(level => level.PartLevel(out partLevelBadge), 0, Align.Centre).AlongBottom(26, 214);
        page.Ui.Text(out partName, "", TextStyles.Title with { Size = 56, LineHeight = 56 }, alignment: Align.Centre)
            .AlongBottom(56, 154);
        page.Ui.Row(gainRow =>
        {
            gainRow.Add(out performanceComparison).Size(240, 48);
            gainRow.Add(out reliabilityComparison).Size(240, 48);
            reliabilityComparison.usePercentage = true;
        }, 16, Align.Centre).AlongBottom(48, 92);
        page.MainButton(out continueButton, Texts.ChooseCar);
    });

    /// <summary>
    /// The type is stored in the callback given to ChangeScreen, because both Refresh and the
    /// continue button depend on it. If no screen instance is found, nothing is stored.
    /// </summary>
    public static void Open(PartType type) => UIManager.instance.ChangeScreen(UIScreenType.PartRevealScreen, () =>
    {
        if (UIManager.instance.GetScreen<PartRevealScreen>() is { } screen) screen._type = type;
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(() => FitPartsScreen.OpenWithBuiltPart(_type));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        AudioManager.instance.rewardingJingle.Play();
    }

    public override void Refresh()
    {
        base.Refresh();
        var parts = Game.instance.partsManager;
        // Without a part under construction for this type, the page keeps whatever it showed
        // before.
        if (parts.GetBuildingPart(_type)?.Part is not { } newPart) return;
        _decorativeSun.Colours = Theme.GetRarityColours(UIPartLevelColour.GetRarityColourIndex(newPart.level));
        part.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(_type), newPart.level);
        partName.SetLocalisedText(CarPartInfo.NameOf(_type));
        partLevelBadge.Setup(newPart.level);
        var weakerCar = CarPartInfo.FindWeakerCar(_type);
        // These stats must be read before the preview is applied, since the same car is measured
        // again with the new part and only the difference is shown.
        var previousStats = PartDependentStats.FromCar(weakerCar);
        parts.carParts.PreviewNewPart(newPart, weakerCar);
        var now = PartDependentStats.FromCar(weakerCar);
        // The preview lives in the shared parts manager, so it is cleared as soon as the second
        // measurement is done and before anything else can read it.
        parts.carParts.ClearPreviewParts();
        performanceComparison.Setup("speed", Texts.TopSpeed, now.Speed - previousStats.Speed);
        reliabilityComparison.Setup("spanner", Texts.Reliability, now.Reliability - previousStats.Reliability);
    }
}

/// <summary>By how much one stat gets better or worse.</summary>
public sealed class UIPartRevealScreenStatComparison : UIElement
{
    public Label comparisonString;
    /// <summary>
    /// Setup reads this while building its text, so set it first. The page does so in its layout.
    /// </summary>
    public bool usePercentage;
    private Icon _statIcon = null!;
    private Label _statName = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Row(row =>
        {
            row.Icon(out _statIcon, "speed", 20, TextColour.Soft);
            row.TextLine(out _statName).Grow().ShrinkToFit(13);
            row.Heading(out comparisonString);
        }, 10).Fill(16, 0, 16);
    }

    public void Setup(string iconName, string name, int delta)
    {
        _statIcon.Name = iconName;
        _statName.SetLocalisedText(name);
        // The three-part format keeps the sign visible: 3 becomes "+3", -2 becomes "-2" and 0
        // stays "0". With usePercentage, 3 becomes "+3%".
        comparisonString.Text = $"{delta:+0;-0;0}{(usePercentage ? "%" : "")}";
        comparisonString.Color = delta > 0 ? Theme.Good : delta < 0 ? Theme.Bad : Theme.SoftTextColour;
    }
}
