/// <summary>A car of the player's, as the garage shows it.</summary>
public sealed record GarageCar(
    int Id, string Name, string Kind, int Series, GarageVehicleWidget.States State, string Note, (string Name, int Value, int Change, string Text)[] Figures,
    (int Id, string Name, LiveryLook Look)[] Liveries);

/// <summary>The player's cars: one stands on the stage, the others wait below it.</summary>
public class GarageScreen : UIScreen
{
    public enum Mode { SeriesSelect, Frontend }

    public List<GarageVehicleWidget> vehicleWidgets;
    public Node formulaEActive, panel;
    public Label playerRacePoints, carName, carKind, liveryName;
    public LiveryStoreWidget liveryStoreWidget;
    public ScrollView vehicleRect;
    public HorizontalGroup vehicleRectLayoutGroup;
    public CarStage stage;
    public GestureArea turnArea;
    public Button useButton;
    public UIFrontendStatBar[] figures;
    public LiverySwatch[] swatches;

    private Template<GarageVehicleWidget> _template = null!;
    private GarageVehicleWidget? mSelectedWidget;
    private Mode mMode = Mode.Frontend;
    private int? mPreselectVehicleID;

    /// <summary>The player's cars in their order, the livery he drives, and how another one is chosen.</summary>
    public static Func<IReadOnlyList<GarageCar>> Cars { get; set; } = () => [];
    public static int PlayerLivery { get; set; } = 41;
    public static Action<int> Equip { get; set; } = livery => PlayerLivery = livery;
    public static Func<int> RacePoints { get; set; } = () => 0;

    public override bool fadesInOnReturn => true;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Garage;
        backgroundType = UIBackground.Type.CarVideo;
        page.Ui.Add(out stage).Fill();
        page.Stage(out turnArea);
        page.Facts(facts =>
        {
            facts.Column(head =>
            {
                head.Title(out carName);
                head.Words(out carKind);
            }, 2);
            figures = facts.Many<UIFrontendStatBar>(4);
            facts.Line();
            facts.Row(row =>
            {
                row.Words(Texts.Livery).Grow();
                row.Name(out liveryName);
            }).Tall(26);
            facts.Row(row =>
            {
                swatches = row.Many<LiverySwatch>(5);
                row.Node.Add<ToggleGroup>();
            }).Tall(40);
            facts.Row(row =>
            {
                row.Icon("battery", 16, Ink.Soft);
                row.Small(Texts.ElectricCarInfo).Grow();
            }).Hidden().As(out formulaEActive);
            facts.Words(out playerRacePoints).Hidden();
        }).As(out panel);
        page.Strip(out vehicleRect, _ => { }).As(out _);
        vehicleRectLayoutGroup = vehicleRect.Content.Get<HorizontalGroup>()!;
        vehicleRect.Content.Add<ToggleGroup>();
        _template = ui.Template<GarageVehicleWidget>();
        vehicleWidgets = [_template.Make(vehicleRect.Content)];
        page.Add(out liveryStoreWidget).At(24, 88, 230, 48);
        page.Main(out useButton, Texts.UseThisCar);
    });

    public override void OnStart()
    {
        base.OnStart();
        turnArea.Dragged.Add(by => stage.Turn(by.X));
        useButton.Clicked.Add(OnUse);
        foreach (var swatch in swatches) swatch.Chosen = ShowLivery;
    }

    public static void OpenWithMode(Mode mode) => UIManager.instance.ChangeScreenFull<GarageScreen>(UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () => UIManager.instance.GetScreen<GarageScreen>()!.SetMode(mode));

    public static void OpenWithModeAndSelection(Mode mode, int vehicle) => UIManager.instance.ChangeScreenFull<GarageScreen>(UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () =>
        {
            var garage = UIManager.instance.GetScreen<GarageScreen>()!;
            garage.SetMode(mode);
            garage.Preselect(vehicle);
        });

    public void SetMode(Mode mode) => (mMode, mPreselectVehicleID) = (mode, null);
    public void Preselect(int vehicle) => mPreselectVehicleID = vehicle;

    public override void OnEnter()
    {
        var series = mMode == Mode.SeriesSelect;
        navBarSettings = new() { showContinueButton = series, showBackButton = !series, showHomeButton = !series, showStoreButton = !series };
        base.OnEnter();
        panel.SetActive(true);
        useButton.SetActive(!series);
        liveryStoreWidget.SetActive(!series && liveryStoreWidget.HasDeals);
        GameUtility.SetOptionalTextIntValue(playerRacePoints, RacePoints());

        var cars = Cars();
        for (var i = 0; i < cars.Count; i++)
        {
            if (i == vehicleWidgets.Count) vehicleWidgets.Add(_template.Make(vehicleRect.Content));
            var widget = vehicleWidgets[i];
            widget.SetActive(true);
            widget.toggle.Group ??= vehicleRect.Content.Get<ToggleGroup>();
            widget.toggle.SetQuietly(false);
            widget.onSelected = OnSelected;
            widget.Setup(cars[i], mMode);
        }
        for (var i = cars.Count; i < vehicleWidgets.Count; i++) vehicleWidgets[i].SetActive(false);
        Run(SelectDefault());
    }

    private IEnumerator<Wait> SelectDefault()
    {
        yield return Wait.Frame;
        var mine = vehicleWidgets.Find(widget => widget.Node.ActiveSelf && widget.Livery == PlayerLivery) ?? vehicleWidgets[0];
        mine.toggle.On = true;
        vehicleRect.Show((vehicleWidgets.FindLast(widget => widget.Node.ActiveSelf && widget.Car.Id == mPreselectVehicleID) ?? mine).Node);
    }

    private void OnSelected(GarageVehicleWidget widget)
    {
        mSelectedWidget = widget;
        var car = widget.Car;
        (carName.Text, carKind.Text) = (car.Name, car.Kind);
        for (var i = 0; i < figures.Length; i++)
        {
            figures[i].SetActive(i < car.Figures.Length);
            if (i >= car.Figures.Length) continue;
            var (name, value, change, text) = car.Figures[i];
            figures[i].statTitle.Say(name);
            figures[i].Setup(value, 0, 100);
            figures[i].ShowChange(change);
            figures[i].Text = Localisation.WordsOf(text);
        }
        for (var i = 0; i < swatches.Length; i++)
        {
            swatches[i].SetActive(i < car.Liveries.Length);
            if (i < car.Liveries.Length) swatches[i].Setup(car.Liveries[i], car.Liveries[i].Id == widget.Livery);
        }
        formulaEActive.SetActive(car.Id == 2);
        useButton.Interactable = car.State == GarageVehicleWidget.States.Open;
        ShowLivery(car.Liveries.First(livery => livery.Id == widget.Livery));
    }

    private void ShowLivery((int Id, string Name, LiveryLook Look) livery)
    {
        liveryName.Say(livery.Name);
        mSelectedWidget!.SetLivery(livery.Id);
        stage.Show(mSelectedWidget.Car.Series, livery.Look);
    }

    private void OnUse()
    {
        if (mSelectedWidget != null) Equip(mSelectedWidget.Livery);
        UIManager.instance.OnBackButton();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (mMode != Mode.SeriesSelect) return NavigationButtonEvent.HandledByScreen;
        if (mSelectedWidget != null) Equip(mSelectedWidget.Livery);
        UIManager.instance.ChangeScreen(UIScreenType.LeagueIntroScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    public override NavigationButtonEvent OnBackButton()
    {
        panel.SetActive(false);
        return base.OnBackButton();
    }

    public override void OnExit()
    {
        base.OnExit();
        foreach (var widget in vehicleWidgets) widget.onSelected = null;
        if (mSelectedWidget is { Car.State: GarageVehicleWidget.States.Open } chosen && chosen.Livery != PlayerLivery) Equip(chosen.Livery);
    }
}

/// <summary>One car below the stage: its picture, its name, and what keeps the player from driving it.</summary>
public class GarageVehicleWidget : UIElement
{
    public enum States { Open, LockedByChampionship, Buy, AvailableInStore, Collect }

    public Toggle toggle;
    public Label vehicleNameLbl, note;
    public CarPicture carRender;
    public Node lockedObject;
    public Action<GarageVehicleWidget>? onSelected;

    public GarageCar Car { get; private set; } = null!;
    public int Livery { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(182, 120);
        ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
        {
            card.Put("Car", out carRender).Fill(8, 14, 4, 50);
            card.Name(out vehicleNameLbl).AlongFoot(22, 11, 12, 8);
            card.Row(row =>
            {
                row.Icon("lock", 14, Ink.Bone);
                row.Small(out note, "", Ink.Bone).Grow();
            }, 8).Along(18, 10, 12, 8).As(out lockedObject);
        }).Fill();
        toggle.Changed.Wire(OnSelect);
    }

    public void Setup(GarageCar car, GarageScreen.Mode mode)
    {
        Car = car;
        Livery = car.Liveries.Any(livery => livery.Id == GarageScreen.PlayerLivery) ? GarageScreen.PlayerLivery : car.Liveries[0].Id;
        vehicleNameLbl.Say(car.Name);
        var open = car.State == States.Open;
        lockedObject.SetActive(!open);
        note.Say(car.Note);
        carRender.Node.Pale(open ? 1 : .45f);
        vehicleNameLbl.Color = open ? Theme.Bone : Theme.Bone2;
        carRender.Series = car.Series;
        SetLivery(Livery);
    }

    public void SetLivery(int livery)
    {
        Livery = livery;
        carRender.Livery = Car.Liveries.First(entry => entry.Id == livery).Look;
    }

    public void OnSelect(bool enable)
    {
        if (enable) onSelected?.Invoke(this);
    }
}

/// <summary>A livery as a small leaning sample of its colours.</summary>
public class LiverySwatch : UIElement
{
    public Toggle toggle;
    private SwatchLook _look = null!;
    private (int Id, string Name, LiveryLook Look) _livery;

    public Action<(int Id, string Name, LiveryLook Look)> Chosen { get; set; } = _ => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(52, 40);
        toggle = ui.Node.Add<Toggle>();
        _look = ui.Node.Add<SwatchLook>();
        toggle.Changed.Wire(on =>
        {
            if (on) Chosen(_livery);
        });
    }

    public void Setup((int Id, string Name, LiveryLook Look) livery, bool chosen)
    {
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        _livery = livery;
        _look.Livery = livery.Look;
        if (chosen)
        {
            foreach (var other in toggle.Group!.Toggles) other.SetQuietly(false);
            toggle.SetQuietly(true);
        }
    }
}

public sealed class SwatchLook : ControlFace
{
    public LiveryLook Livery { get; set { field = value; Repaint(); } }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        Sink(canvas, rect);
        canvas.Save();
        using (var shape = new SkiaSharp.SKRoundRect(rect, Theme.Corner)) canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(rect, Livery.Primary);
        using (var right = Shapes.Polygon((30, 0, 0), (60, 0, 0), (60, 41, 0), (20, 41, 0))) canvas.Fill(right, Livery.Secondary);
        using (var stripe = Shapes.Polygon((26, 0, 0), (32, 0, 0), (22, 41, 0), (16, 41, 0))) canvas.Fill(stripe, Livery.Tertiary);
        canvas.Restore();
        if (State.On > 0) canvas.Outline(new SkiaSharp.SKRect(-3, -3, rect.Width + 3, rect.Height + 3), Theme.Bone.Alpha(State.On), 2, 6);
        else if (State.Hover > 0) canvas.Outline(rect, Theme.Bone.Alpha(.5f * State.Hover), 1.5f, Theme.Corner);
    }
}

/// <summary>New liveries in the store today.</summary>
public class LiveryStoreWidget : UIElement
{
    public Button button;
    public static Func<int> Deals { get; set; } = () => 0;
    public bool HasDeals => Deals() > 0;

    protected override void Layout(Ui ui)
    {
        ui.Button(out button, Texts.NewLiveries, "paint").Fill();
        button.Clicked.Wire(() => UIManager.instance.ChangeScreen(UIScreenType.LiveryStoreScreen));
    }
}

/// <summary>The stage with the chosen car. The live car is drawn here once its display stands; a drawn one until then.</summary>
public class CarStage : UIElement
{
    public CarPicture car;
    private StudioLook _studio = null!;

    /// <summary>The live display: shows a car in its livery, turned by some degrees.</summary>
    public static Action<int, LiveryLook, float>? Live { get; set; }
    private float _turn;

    protected override void Layout(Ui ui)
    {
        ui.Put("Studio", out _studio).Fill();
        ui.Put("Car", out car).Fill(150, 230, 470, 160);
    }

    public void Show(int series, LiveryLook livery)
    {
        (car.Series, car.Livery) = (series, livery);
        _studio.Livery = livery;
        Live?.Invoke(series, livery, _turn);
        Node.SetActive(Live == null);
    }

    public void Turn(float pixels) => Live?.Invoke(car.Series, car.Livery, _turn += pixels * .3f);
}

/// <summary>A workshop wall in the car's colour with its number, and a floor that shines.</summary>
public sealed class StudioLook : StillPicture
{
    public LiveryLook Livery { get; set { if (field != value) { field = value; Changed(); } } } = LiveryLook.LowTide;

    protected override void Paint(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect box)
    {
        var floor = box.Height * .556f;
        canvas.Fill(box, Theme.Hex("0C0C14"));
        using (var wall = Shapes.Polygon((190, 0, 0), (box.Width - 295, 0, 0), (box.Width - 380, floor, 0), (92, floor, 0)))
        {
            canvas.Fill(wall, Theme.Mix(Livery.Primary, Theme.Ink0, .35f));
            canvas.Save();
            canvas.ClipPath(wall, antialias: true);
            Lettering.Centre(canvas, "27", (92 + box.Width - 380) / 2 + 40, floor * .3f, 900, floor * 1.05f, Theme.Mix(Livery.Secondary, Theme.Ink0, .28f), lean: true);
            using var seam = new SkiaSharp.SKPaint { Color = Theme.Ink0.Alpha(.35f), StrokeWidth = 1.5f };
            for (var x = 158f; x < box.Width; x += 186) canvas.DrawLine(x, 0, x, floor, seam);
            canvas.Fill(new SkiaSharp.SKRect(0, 0, box.Width, floor), Shapes.Down(new SkiaSharp.SKRect(0, 0, 1, floor), Theme.Ink0.Alpha(.55f), Theme.Ink0.Alpha(0)));
            canvas.Restore();
        }
        using (var stripe = Shapes.Polygon((box.Width - 295, 0, 0), (box.Width - 235, 0, 0), (box.Width - 332, floor, 0), (box.Width - 380, floor, 0)))
            canvas.Fill(stripe, Theme.Mix(Livery.Tertiary, Theme.Ink0, .55f));
        canvas.Fill(new SkiaSharp.SKRect(0, floor, box.Width, box.Height), Shapes.Down(new SkiaSharp.SKRect(0, floor, 1, box.Height), Theme.Hex("4A3F4E"), Theme.Hex("0E0E17")));
        using var tile = new SkiaSharp.SKPaint { Color = Theme.Ink0.Alpha(.25f), StrokeWidth = 1.2f, IsAntialias = true };
        for (var i = -8; i <= 8; i++) canvas.DrawLine(box.Width * .42f + i * 90, floor, box.Width * .42f + i * 330, box.Height, tile);
        foreach (var y in new[] { .12f, .3f, .56f }) canvas.DrawLine(0, floor + (box.Height - floor) * y, box.Width, floor + (box.Height - floor) * y, tile);
    }
}
