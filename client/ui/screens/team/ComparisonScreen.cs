using Career;

/// <summary>How the player's team measures up to what his championship usually sees.</summary>
public abstract class UIChampionshipStatComparision : UIElement
{
    public enum ComparisonResult { Weak, Poor, Okay, Good }

    private static readonly string[] Words = [Texts.LevelWeak, Texts.LevelPoor, Texts.LevelOkay, Texts.LevelGood];

    public Bar fill;
    public Label fillText, value, average;

    protected abstract string Name { get; }
    protected abstract string Sign { get; }

    protected static ChampionshipData Championship => Game.instance.player.playerChampionshipData.currentChampionship ?? new();

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Icon(Sign, 22, Ink.Soft);
                row.Heading(Name).Grow();
                row.Title(out value);
            }, 12).Tall(40);
            column.Bar(out fill, 8);
            column.Row(row =>
            {
                row.Name(out fillText).Grow();
                row.Words(out average);
            }).Tall(24);
        }, 12, Align.Centre).Fill(24, 8, 24, 8);
    }

    /// <summary>What the player has, and the range that his rivals come from.</summary>
    protected abstract (int Value, int Min, int Max) Measure();

    protected override void OnActivate()
    {
        if (!Game.IsActiveAndComplete()) return;
        var (own, min, max) = Measure();
        var level = max <= min ? 1 : Math.Clamp((own - min) / (float)(max - min), 0, 1);
        fill.Value = level;
        fill.Color = fillText.Color = GetColour(level);
        fillText.Say(Words[(int)GetComparisonResult(level)]);
        GameUtility.SetOptionalTextIntValue(value, own);
        average.Say(Texts.FieldAverage, (min + max) / 2);
    }

    public static ComparisonResult GetComparisonResult(float level) => level switch
    {
        < .25f => ComparisonResult.Weak, < .5f => ComparisonResult.Poor, < .75f => ComparisonResult.Okay, _ => ComparisonResult.Good,
    };

    public static SkiaSharp.SKColor GetColour(float level) => LevelColours.Of(level);
}

public class UIChampionshipStatComparisonCar : UIChampionshipStatComparision
{
    protected override string Name => Texts.Car;
    protected override string Sign => "speed";

    protected override (int, int, int) Measure()
    {
        var team = Game.instance.player.team;
        return ((team.GetStat(CarStat.Performance, 0) + team.GetStat(CarStat.Performance, 1)) / 2, Championship.PerformanceMin, Championship.PerformanceMax);
    }
}

public class UIChampionshipStatComparisonDriver : UIChampionshipStatComparision
{
    protected override string Name => Texts.Drivers;
    protected override string Sign => "helmet";

    protected override (int, int, int) Measure()
    {
        var team = Game.instance.player.team;
        return (((team.driver1?.GetOverallStat() ?? 0) + (team.driver2?.GetOverallStat() ?? 0)) / 2, Championship.DriverOVRMin, Championship.DriverOVRMax);
    }
}

/// <summary>The lead engineer and the people behind him.</summary>
public class UIChampionshipStatComparisonHeadquarters : UIChampionshipStatComparision
{
    protected override string Name => Texts.Headquarters;
    protected override string Sign => "building";

    protected override (int, int, int) Measure() => ((Game.instance.headquarters.data?.Engineer?.ovr ?? 0) + StaffCount,
        Championship.EngineerMin + Championship.StaffMin, Championship.EngineerMax + Championship.StaffMax);

    public static int StaffCount => Game.instance.headquarters.data is { } data
        ? Game.instance.titleDataManager.career.Headquarters.staffData[data.StaffLevel - 1].StaffAmount : 0;

    /// <summary>What a rival's engineer and staff are worth on average.</summary>
    public static (int Engineer, int Staff) CalculateHQAverages() =>
        ((Championship.EngineerMin + Championship.EngineerMax) / 2, (Championship.StaffMin + Championship.StaffMax) / 2);
}

/// <summary>The whole team on one page: drivers, cars and headquarters against the field.</summary>
public class ComparisonScreen : UIScreen
{
    public UIDriver[] playerDrivers;
    public UICarStatsWidget[] playerCars;
    public UIChampionshipStatComparision[] comparisons;
    public Button ViewCarsButton;

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.TeamCompared;
        navBarSettings = new() { showContinueButton = false };
        page.Foot = 256;
        (playerDrivers, playerCars) = (new UIDriver[2], new UICarStatsWidget[2]);
        page.First(half => Half(half, 0));
        page.Second(half => Half(half, 1));
        page.Ui.Row(row =>
        {
            row.Add(out UIChampionshipStatComparisonDriver drivers).Grow();
            row.Add(out UIChampionshipStatComparisonCar cars).Grow();
            row.Add(out UIChampionshipStatComparisonHeadquarters headquarters).Grow();
            comparisons = [drivers, cars, headquarters];
        }, 16, stretch: true).AlongFoot(144, 96, 24, 24);
        page.Second(out ViewCarsButton, Texts.ViewCars);
    });

    private void Half(Ui half, int car)
    {
        var driver = playerDrivers[car] = half.Node.Add<UIDriver>();
        half.Put("Head", out driver.head).At(0, 0, 108, 84);
        driver.head.Corner = Theme.PanelCorner;
        half.Name(out driver.firstName, "", Ink.Soft).At(128, 12, 260, 22);
        half.Title(out driver.lastName).At(128, 34, 320, 42).Shrinks(24);
        half.Text(out driver.overall, "", Cut.Title, align: Align.End).Right(24, 34, 100, 42);
        driver.firstName.Plain = driver.lastName.Plain = true;
        half.Add(out playerCars[car]).Fill(24, 96, 24, 12);
    }

    public override void OnStart()
    {
        base.OnStart();
        ViewCarsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.GarageScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        for (var car = 0; car < 2; car++)
        {
            playerDrivers[car].Setup(Game.instance.player.team.GetCar(car).driver);
            playerCars[car].Setup(car);
        }
    }
}
