using Career;
using SkiaSharp;

/// <summary>A new part between the two cars: it moves to the one that is pointed at, whose figures grow before anything is settled.</summary>
public class FitPartsScreen : UIScreen
{
    public enum State { AssignPart, SwapPart }
    public enum NewPartState { NotFitted, FittedToA, FittedToB }

    private const float Aside = 48;

    public UIFitPartCar[] cars;
    public MachineStage newPart;
    public Label partName, partLevel, performance, reliability;
    public Button recycleButton, continueButton;
    public Node assignPartsObjects;
    private SubjectSun _light = null!;
    private Node _stage = null!;
    private State mState = State.SwapPart;
    private PartType mPartType = PartType.Count;
    private Part? mPart;
    private int mDriverToReturnTo;
    private bool mSwapped;
    private NewPartState mNewPartState;

    private static PartsManager Parts => Game.instance.partsManager;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = "New part";
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Put("Light", out _light).Fill();
        cars = new UIFitPartCar[Team.CAR_COUNT];
        page.Ui.Add(out cars[0]).AlongLeft(388, 24, 88, 96);
        page.Ui.Add(out cars[1]).AlongRight(388, 24, 88, 96);
        page.Ui.Box(middle =>
        {
            middle.Box(stage => stage.Add(out newPart).Fill()).Along(332, 36, -36, -36).As(out _stage);
            middle.Row(name => name.Plate(out partLevel).Fit(true, false), 0, Align.Centre).AlongFoot(26, 164);
            middle.Text(out partName, "", Cut.Title with { Size = 52, LineHeight = 52 }, align: Align.Centre).AlongFoot(52, 104);
            middle.Row(figures =>
            {
                figures.Icon("speed", 22, Ink.Soft);
                figures.Heading(out performance);
                figures.Space(14);
                figures.Icon("spanner", 22, Ink.Soft);
                figures.Heading(out reliability);
            }, 8, Align.Centre).AlongFoot(30, 62);
        }, "New part").Fill(424, 88, 424, 16).As(out assignPartsObjects);
        (newPart.Yaw, newPart.Swing) = (46, 8);
        page.Second(out recycleButton, Texts.Recycle, "refresh");
        page.Main(out continueButton, "Choose a car", "");
    });

    /// <summary>For a part that its department has finished.</summary>
    public static void OpenWithBuiltPart(PartType type) => UIManager.instance.ChangeScreen(UIScreenType.FitPartsScreen, () => UIManager.instance.GetScreen<FitPartsScreen>()?.AssignBuiltPart(type));

    public void AssignBuiltPart(PartType type)
    {
        if (Parts.GetBuildingPart(type)?.Part is not { } part) return;
        part.isNew = true;
        (mPart, mPartType, mState, mDriverToReturnTo) = (part, part.partType, State.AssignPart, 0);
    }

    public void SwapParts(PartType type, int car) => (mPartType, mDriverToReturnTo, mState) = (type, car, State.SwapPart);

    public override void OnStart()
    {
        base.OnStart();
        foreach (var (car, i) in cars.Select((car, i) => (car, i)))
            car.toggle.Changed.Add(on => Preview(i, on));
        cars[0].toggle.Group = cars[1].toggle.Group = Node.Add<ToggleGroup>();
        cars[0].toggle.Group!.AllowOff = true;
        continueButton.Clicked.Add(Fit);
        recycleButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()
            ?.Show(null, Texts.Cancel, () => Parts.RecycleNewPart(mPart, mSwapped), Texts.Recycle, Texts.RecyclePartInfo, Texts.RecyclePartTitle));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        if (mPartType == PartType.Count) AssignBuiltPart(PartType.Brakes);
        mSwapped = false;
        foreach (var car in cars) car.toggle.SetQuietly(false);
        if (mPart is { } part)
        {
            var quality = QualityOf(part.level);
            newPart.Show(Workshop.PictureOf(part.partType), UICharacterPortraitBody.PlayersColours()?.Primary ?? Theme.Amber, Theme.Bone);
            _light.Colours = Theme.Quality(quality);
            partName.Say(Workshop.NameOf(part.partType));
            partLevel.Say(Texts.Level, part.level + 1);
            partLevel.Node.Parent!.Get<PlateLook>()!.Color = Theme.Quality(quality).Mid;
            partLevel.Color = Theme.Bone;
            (performance.Text, reliability.Text) = ($"{part.performance}", $"{part.reliability}%");
        }
        Show();
    }

    public override void OnExit()
    {
        Parts.carParts.ClearPreviewParts();
        (mPart, mPartType) = (null, PartType.Count);
        base.OnExit();
    }

    /// <summary>A new look every five levels.</summary>
    public static int QualityOf(int level) => Math.Clamp(level / 5 + 1, 0, 5);

    private void Preview(int car, bool on)
    {
        Parts.carParts.ClearPreviewParts();
        if (on && mPart != null) Parts.carParts.PreviewNewPart(mPart, car);
        Show();
    }

    private void Show()
    {
        mNewPartState = cars[0].toggle.On ? NewPartState.FittedToA : cars[1].toggle.On ? NewPartState.FittedToB : NewPartState.NotFitted;
        for (var i = 0; i < cars.Length; i++) cars[i].Setup(i, mPartType, cars[i].toggle.On ? mPart : null);
        GameUtility.SetInteractable(continueButton, mNewPartState != NewPartState.NotFitted);
        GameUtility.SetInteractable(recycleButton, mNewPartState == NewPartState.NotFitted);
        continueButton.Node.FirstBelow<Label>()!.Say(mNewPartState switch { NewPartState.FittedToA => "Fit to car 1", NewPartState.FittedToB => "Fit to car 2", _ => "Choose a car" });
    }

    private void Fit()
    {
        mDriverToReturnTo = mNewPartState == NewPartState.FittedToB ? 1 : 0;
        Parts.FitNewPart(mPart, mDriverToReturnTo, mSwapped);
    }

    public override void OnLateUpdate()
    {
        base.OnLateUpdate();

        // The part goes to whoever is to have it.
        var goal = mNewPartState switch { NewPartState.FittedToA => -Aside, NewPartState.FittedToB => Aside, _ => 0 };
        var now = _stage.Rect.Shift.X;
        if (now != goal) _stage.Rect.Shift = new(MathF.Abs(goal - now) < .5f ? goal : now + (goal - now) * Math.Min(1, Clock.Delta * 9), 0);
        _light.Middle = new(_stage.Rect.Shift.X * .4f, 282);
    }
}

/// <summary>One car's side of the choice: the car, what it can do, and the part that would have to go.</summary>
public sealed class UIFitPartCar : UIElement
{
    public Toggle toggle;
    public UICarBay bay;
    public UICarStatBar topSpeed, reliability;
    public Label oldPart, oldFigures;
    private Icon _sign = null!;

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
    {
        card.Add(out bay).Along(312);
        card.Column(stats =>
        {
            stats.Add(out topSpeed).Grow();
            stats.Add(out reliability).Grow();
            stats.Line();
            stats.Row(old =>
            {
                old.Icon(out _sign, "gearbox", 24, Ink.Soft);
                old.Words(out oldPart).Grow();
                old.Name(out oldFigures, "", Ink.Soft);
            }, 12).Tall(58);
            topSpeed.Means(Texts.TopSpeed, "speed");
            reliability.Means(Texts.Reliability, "spanner");
        }).Fill(24, 314, 24, 6);
    }).Fill();

    public void Setup(int car, PartType type, Part? next)
    {
        var game = Game.instance;
        bay.Setup(car, car == 0 ? SideCamera.Angles.RivalB : SideCamera.Angles.RivalA);
        if (game.partsManager.carParts.GetPart(car, type) is not { } fitted || game.player.playerChampionshipData.currentChampionship is not { } championship) return;
        _sign.Name = Workshop.SignOf(type);
        oldPart.Text = next == null ? $"Level {fitted.level + 1} fitted" : $"Level {fitted.level + 1} comes off";
        oldFigures.Text = $"{fitted.performance}   {fitted.reliability}%";
        topSpeed.Setup(game.player.team.GetStat(CarStat.Performance, car), championship.PerformanceMin, championship.PerformanceMax);
        reliability.Setup(game.player.team.GetStat(CarStat.Reliability, car), 0, 100);
        topSpeed.ShowChange(next == null ? 0 : next.performance - fitted.performance);
        reliability.ShowChange(next == null ? 0 : (next.reliability - fitted.reliability) / 3);
    }
}
