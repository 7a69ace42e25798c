/*
 * Rates the car, the drivers and the factory of the player's team against the range of values in
 * his championship. Refresh drives each widget: Init brings the range up to date, then Display
 * computes the team's own value and passes it to Show, which sets the bar, the colours and the
 * texts. The subclasses supply the range, the value and the page to open. The ranges are kept in
 * Services, so they outlive a single widget and are shared by all widgets of the same kind.
 */
using Career;

/// <summary>
/// The lowest, highest and average value of a stat in a championship. Calculated once per championship.
/// </summary>
public sealed class StatRangeWithinChampionship
{
    /// <summary>
    /// The starting value of ChampionshipChecked stands for no championship yet, which makes the
    /// first check count as a change.
    /// </summary>
    public int ChampionshipChecked = int.MinValue, ChampionshipMin, ChampionshipMax, ChampionshipAverage;
    /// <summary>
    /// Filled by CalculateHQAverages for the factory. Set leaves both alone.
    /// </summary>
    public int EngineerOvrAverage, StaffAverage;

    public void Set(int min, int max)
    {
        ChampionshipMin = min;
        ChampionshipMax = max;
        // This is the middle of the range, not the mean over all teams, and it is rounded down: 41
        // and 50 give 45.
        ChampionshipAverage = (min + max) / 2;
    }
}

public sealed partial class Services
{
    internal StatRangeWithinChampionship ChampionshipCarPerformanceRange { get; } = new();
    internal StatRangeWithinChampionship ChampionshipDriverRatingRange { get; } = new();
    internal StatRangeWithinChampionship ChampionshipStaffStrengthRange { get; } = new();
}

/// <summary>Compares a stat of the player's team with the usual range in his championship.</summary>
public abstract class UIChampionshipStatComparision : UIElement
{
    /// <summary>
    /// The order matters: the values serve as indexes into LevelTexts and, counted backwards, into
    /// the comparison colours.
    /// </summary>
    public enum ComparisonResult { Weak, Poor, Okay, Good }

    private static readonly string[] LevelTexts = [Texts.LevelWeak, Texts.LevelPoor, Texts.LevelOkay, Texts.LevelGood];

    public ValueBar fill;
    public Label fillText, value, average;
    public Graphic[] imagesToColour;

    /// <summary>Opens the page where the player can improve the stat.</summary>
    public Button button;

    protected abstract string Name { get; }
    protected abstract string Sign { get; }
    protected abstract StatRangeWithinChampionship Range { get; }
    protected abstract UIScreenType ScreenToImproveStat { get; }
    /// <summary>
    /// The button stays disabled while the player's series ID is below this.
    /// </summary>
    protected virtual int MinTierToImproveStat => 0;

    /// <summary>
    /// Without a current championship this returns a new, empty one, so callers need no null check.
    /// </summary>
    protected static ChampionshipData Championship =>
        Game.instance.player.playerChampionshipData.currentChampionship ?? new();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out button, press => press.Column(column =>
        {
            column.Row(row =>
            {
                row.Icon(Sign, 22, TextColour.Soft);
                row.Heading(Name).Grow();
                row.Title(out value);
                row.Icon("forward", 18, TextColour.Soft);
            }, 12).Height(40);
            column.Bar(out fill, 8);
            column.Row(row =>
            {
                row.Name(out fillText).Grow().ShrinkToFit(12);
                row.TextLine(out average);
            }).Height(24);
        }, 12, Align.Centre).Fill(24, 8, 16, 8)).Fill();
        imagesToColour = [fillText];
        // Added once with the layout, so refreshing the widget doesn't add more handlers.
        button.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(ScreenToImproveStat));
    }

    /// <summary>
    /// Init has to come before Display, because Show reads the range that Init prepares.
    /// </summary>
    public void Refresh()
    {
        Init();
        Display();
        button.Interactable = Game.instance.player.playerChampionshipData.currentSeriesID >= MinTierToImproveStat;
    }

    /// <summary>
    /// Calculates the lowest, highest and average value again if the player has moved to another championship.
    /// </summary>
    protected abstract void Init();

    protected abstract void Display();

    /// <summary>
    /// Also remembers the new ID, so it returns true once per change. A caller that gets true must
    /// update the range right away, or the old values will remain.
    /// </summary>
    protected bool HasChampionshipChanged()
    {
        if (Range.ChampionshipChecked == Championship.ID) return false;
        Range.ChampionshipChecked = Championship.ID;
        return true;
    }

    protected void Show(int own)
    {
        // If all teams have the same value, rates the player's team as good.
        var width = Range.ChampionshipMax - Range.ChampionshipMin;
        // With a range from 40 to 80, a value of 65 gives 25 / 40 = 0.625, which is rated as okay.
        // Values outside the range are clamped to its ends.
        var level = width <= 0 ? 1 : Math.Clamp((own - Range.ChampionshipMin) / (float)width, 0, 1);
        fill.Value = level;
        fill.Color = GetColour(level);
        fillText.SetLocalisedText(LevelTexts[(int)GetComparisonResult(level)]);
        ColourImages(GetColour(level));
        GameUtility.SetOptionalTextIntValue(value, own);
        average.Text = Localisation.Format(Texts.FieldAverage, GetColouredText(Range.ChampionshipAverage));
    }

    /// <summary>Returns a number as text, in the colour that shows how good this value is.</summary>
    protected string GetColouredText(int number) =>
        $"<color=#{(uint)GetValueColour(number) & 0xFFFFFF:X6}>{number}</color>";

    /// <summary>
    /// Judges the number by itself by default. The car overrides this, because its performance
    /// means something only in relation to the championship.
    /// </summary>
    protected virtual SkiaSharp.SKColor GetValueColour(int number) => RatingColours.GetSkillColour(number);

    /// <summary>
    /// A limit belongs to the better level, so exactly 0.25 is poor and no longer weak.
    /// </summary>
    public static ComparisonResult GetComparisonResult(float level) => level switch
    {
        < .25f => ComparisonResult.Weak,
        < .5f => ComparisonResult.Poor,
        < .75f => ComparisonResult.Okay,
        _ => ComparisonResult.Good,
    };

    /// <summary>
    /// The colours are stored from best to worst, the reverse of the enum, so good (3) takes index
    /// 0 and weak (0) takes index 3.
    /// </summary>
    public static SkiaSharp.SKColor GetColour(float level) =>
        UIColors.instance.comparisonLevelColours[3 - (int)GetComparisonResult(level)].colour;

    public void ColourImages(SkiaSharp.SKColor colour)
    {
        foreach (var image in imagesToColour) image.Color = colour;
    }
}

public class UIChampionshipStatComparisonCar : UIChampionshipStatComparision
{
    protected override string Name => Texts.Car;
    protected override string Sign => "speed";
    protected override StatRangeWithinChampionship Range => Services.Current.ChampionshipCarPerformanceRange;
    protected override UIScreenType ScreenToImproveStat => UIScreenType.CarScreen;

    protected override void Init()
    {
        if (HasChampionshipChanged()) Range.Set(Championship.PerformanceMin, Championship.PerformanceMax);
    }

    /// <summary>
    /// Colours a number by its place in the range: between 200 and 300, a value of 250 gives 0.5.
    /// </summary>
    protected override SkiaSharp.SKColor GetValueColour(int number) =>
        RatingColours.GetLevelColour((number - Range.ChampionshipMin)
            / (float)(Range.ChampionshipMax - Range.ChampionshipMin));

    protected override void Display()
    {
        var team = Game.instance.player.team;
        // The mean of both cars, rounded down for positive values.
        Show((team.GetStat(CarStat.Performance, 0) + team.GetStat(CarStat.Performance, 1)) / 2);
    }
}

public class UIChampionshipStatComparisonDriver : UIChampionshipStatComparision
{
    protected override string Name => Texts.Drivers;
    protected override string Sign => "helmet";
    protected override StatRangeWithinChampionship Range => Services.Current.ChampionshipDriverRatingRange;
    protected override UIScreenType ScreenToImproveStat => UIScreenType.DriverScreen;

    /// <summary>
    /// Sets the range at every refresh without asking HasChampionshipChanged, as it merely copies
    /// two numbers.
    /// </summary>
    protected override void Init() => Range.Set(Championship.DriverOVRMin, Championship.DriverOVRMax);

    protected override void Display()
    {
        var team = Game.instance.player.team;
        // An empty seat counts as 0 and still takes part in the mean, so one driver rated 70 gives
        // 35.
        Show(((team.driver1?.GetOverallStat() ?? 0) + (team.driver2?.GetOverallStat() ?? 0)) / 2);
    }
}

/// <summary>Compares the lead engineer and the number of staff with those of the other teams.</summary>
public class UIChampionshipStatComparisonHeadquarters : UIChampionshipStatComparision
{
    protected override string Name => Texts.Factory;
    protected override string Sign => "building";
    protected override StatRangeWithinChampionship Range => Services.Current.ChampionshipStaffStrengthRange;
    protected override UIScreenType ScreenToImproveStat => UIScreenType.HireStaffScreen;
    protected override int MinTierToImproveStat => Headquarters.StaffUnlockTier;

    protected override void Init()
    {
        if (HasChampionshipChanged()) CalculateHQAverages();
    }

    protected override void Display()
    {
        // Adds the same two parts as CalculateHQAverages, so that the value and the range can be
        // compared. Without an engineer, his part is 0.
        Show((Game.instance.headquarters.engineerManager.engineer?.ovr ?? 0)
            + Game.instance.headquarters.GetCurrentStaff());
        // Replaces the text that Show has just written with separate averages for staff and
        // engineer, so it must stay after that call.
        average.SetLocalisedText(Texts.FieldHeadquarters, Range.StaffAverage,
            GetColouredText(Range.EngineerOvrAverage));
    }

    /// <summary>
    /// Calculates how strong the factories in the player's championship are. A factory's
    /// strength is the rating of its engineer plus the number of its staff. The result
    /// contains the lowest and the highest strength, and the averages of both parts.
    /// </summary>
    public static StatRangeWithinChampionship CalculateHQAverages()
    {
        // This is the shared object itself, so the caller receives the same instance that the
        // widget reads. ChampionshipChecked is left unchanged here.
        var range = Services.Current.ChampionshipStaffStrengthRange;
        var championship = Championship;
        // With engineers from 40 to 60 and staff from 10 to 30, the strength ranges from 50 to 90,
        // and the averages below are 50 and 20.
        range.Set(championship.EngineerMin + championship.StaffMin, championship.EngineerMax + championship.StaffMax);
        range.EngineerOvrAverage = (championship.EngineerMin + championship.EngineerMax) / 2;
        range.StaffAverage = (championship.StaffMin + championship.StaffMax) / 2;
        return range;
    }
}
