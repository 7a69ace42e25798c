using Career;
using SkiaSharp;

/// <summary>A day of the tournament: its circuit, and what each of its two races brought (0: not driven yet).</summary>
public sealed record TournamentDay(CircuitEntry Circuit, int[] Places, int Points);

/// <summary>How the tournament stands for the player.</summary>
public sealed record TournamentView(int Day, IReadOnlyList<TournamentDay> Days, int Points, string Bracket, int Tokens, LiveryPropertiesEntry? Prize, bool IsPrizeNew, TimeSpan NextRace);

/// <summary>
/// The week's tournament: today's circuit fills the page, the other days stand below it in their order. At the right is what
/// it has brought so far, and the car that its tokens can buy.
/// </summary>
[NotYet("Tournaments")]
public class MastersEventScreen : UIScreen
{
    public const int RacesADay = 2;

    public Label dayText, trackName, points, position, tournamentTokens, nextRace, prizeName;
    public Flag flag;
    public CircuitSign circuit;
    public UITodaysRace[] todaysResults;
    public UIDayEntry[] dayEntries;
    public Button calendarButton, storeButton;
    public CarViewImage carRender;
    public Node saleBanner, nextRaceTimer;

    public static Func<TournamentView?> Current { get; set; } = () => null;

    protected override void Layout(Ui ui) => ui.Hub(page =>
    {
        screenName = Texts.Tournament;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Put("Circuit", out circuit).Fill(330, 204, 420, 180);
        circuit.Next = true;
        page.Ui.Row(head =>
        {
            head.Flag(out flag, 30);
            head.Words(out dayText, "", Ink.Bone);
        }, 12).At(24, 92, 400, 24);
        page.Ui.Numeral(out trackName).At(24, 116, 820, 84).Shrinks(56);
        page.Ui.Column(results => todaysResults = results.Many<UITodaysRace>(RacesADay), 8).At(24, 236, 264, 200);
        page.Ui.Row(days =>
        {
            dayEntries = days.Many<UIDayEntry>(5);
            foreach (var day in dayEntries) new Placed(day.Node).Grow();
        }, 12, stretch: true).AlongFoot(132, 24, 24, 400);

        page.Ui.Box(standing =>
        {
            standing.Words("Your points").At(24, 18, 200, 23);
            standing.Numeral(out points).At(24, 40, 190, 84);
            standing.Put<TrophyPicture>("Trophy", out var trophy).Right(24, 14, 100, 82);
            trophy.Cup = "GoldCup";
            standing.Text(out position, "", Cut.NameM, align: Align.Centre).Right(14, 100, 120, 22);
        }, "Standing").Right(24, 88, 352, 140).On(Surface.Panel);
        page.Ui.Box(prize =>
        {
            prize.Put<FieldLook>("Sky", out var sky).Fill(0, 0, 0, 76);
            (sky.Kind, sky.Head, sky.Sinks, sky.SunY) = (Field.Dusk, true, 50, .8f);
            prize.Add(out carRender).Fill(0, 18, 0, 66);
            carRender.presetAngle = SideCamera.Angles.RivalB;
            prize.Plate(out _, "New").Fit(true, false).At(12, 14, 60, 26).As(out saleBanner);
            prize.Heading(out prizeName).AlongFoot(26, 46, 24, 24);
            prize.Name(out tournamentTokens, "", Ink.Soft).AlongFoot(22, 20, 24, 24);
            prize.Button(out storeButton, Texts.Store).FootRight(16, 18, 108, 48);
        }, "Prize").AlongRight(352, 24, 244, 120).On(Surface.Panel);
        page.Ui.Row(next =>
        {
            next.Icon("clock", 16, Ink.Soft);
            next.Words("Next start in");
            next.Text(out nextRace, "", Cut.LiveM);
        }, 8, Align.End).FootRight(24, 84, 352, 24).As(out nextRaceTimer);
        page.Ui.Main(out calendarButton).FootRight(24, 16, 352, 56);
    });

    public override void OnStart()
    {
        base.OnStart();
        calendarButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.MastersCalendarScreen));
        storeButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.MastersStoreScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        RefreshScreen();
    }

    public void RefreshScreen()
    {
        if (Current() is not { } now) return;
        var today = now.Days[now.Day];
        (StringVariableParser.intValue1, StringVariableParser.intValue2) = (now.Day + 1, now.Days.Count);
        dayText.Text = Localisation.Localise(Texts.DayOfDays);
        trackName.Say(today.Circuit.Name);
        flag.SetNationality(Countries.ByIndex(today.Circuit.Country));
        circuit.Outline = CircuitLooks.OutlineOf(today.Circuit);
        for (var race = 0; race < RacesADay; race++) todaysResults[race].Setup(race, today.Places[race]);
        for (var day = 0; day < dayEntries.Length; day++) dayEntries[day].Setup(day, now.Day, now.Days[day]);

        var driven = today.Places.Count(place => place > 0);
        calendarButton.Node.FirstBelow<Label>()!.Say(driven == RacesADay ? "Raced today" : $"Race {driven + 1} of {RacesADay}");
        GameUtility.SetInteractable(calendarButton, driven < RacesADay);
        nextRace.Text = $"{(int)now.NextRace.TotalMinutes:00}:{now.NextRace.Seconds:00}";
        points.Text = $"{now.Points}";
        position.Say(now.Bracket);
        tournamentTokens.Text = $"You have {UIConstants.TOURNAMENT_TOKEN_ICON} {now.Tokens:N0}";
        saleBanner.SetActive(now.IsPrizeNew);
        carRender.Setup(now.Prize);
        prizeName.Say(now.Prize?.NameCVNID ?? "");
    }

    public override void OnExit()
    {
        base.OnExit();
        carRender.Release();
    }
}

/// <summary>One of today's races: its place on a plate, or an empty grid slot.</summary>
public class UITodaysRace : UIElement
{
    public Label race, place;
    private GridSlot _slot = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 76;
        ui.Put("Slot", out _slot).Fill();
        ui.Words(out race).At(24, 26, 120, 23);
        ui.Text(out place, "", Cut.Clock, align: Align.End).Right(20, 18, 130, 40);
    }

    public void Setup(int index, int finished)
    {
        race.Text = $"Race {index + 1}";
        place.Text = finished > 0 ? GameUtility.OrdinalString(finished) : "";
        _slot.Taken = finished > 0;
    }
}

/// <summary>A place on the grid: painted at its front, and filled once a car stands on it.</summary>
public sealed class GridSlot : Graphic
{
    public GridSlot() => CatchesTouches = false;

    public bool Taken { get; set { if (field != value) { field = value; Repaint(); } } }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Taken) canvas.Fill(rect, Theme.Ink2.Alpha(.82f), Theme.Corner);
        var paint = Theme.Bone.Alpha(Taken ? 1 : .55f);
        canvas.Fill(new SKRect(0, 0, 6, rect.Height), paint);
        canvas.Fill(new SKRect(0, 0, 46, 4), paint);
        canvas.Fill(new SKRect(0, rect.Height - 4, 46, rect.Height), paint);
    }
}

/// <summary>A day in the tournament's row. Today's is light, what is past says what it brought.</summary>
public class UIDayEntry : UIElement
{
    public Toggle toggle;
    public Label day, result;
    public CircuitSign circuit;

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Card, card =>
    {
        card.Put("Circuit", out circuit).Fill(24, 16, 24, 52);
        card.Name(out day).AlongFoot(22, 24, 14, 8);
        card.Small(out result).AlongFoot(18, 8, 14, 8);
    }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);

    public void Setup(int index, int today, TournamentDay what)
    {
        day.Say(Texts.DayNumber, index + 1);
        result.Text = index > today ? Localisation.Localise(what.Circuit.Name) : what.Points == 0 && index < today ? "Not raced" : $"{string.Join(", ", what.Places.Where(place => place > 0).Select(GameUtility.OrdinalString))}: {what.Points} points";
        circuit.Outline = CircuitLooks.OutlineOf(what.Circuit);
        circuit.Locked = index >= today;
        toggle.SetQuietly(index == today);
        toggle.Look.Finish();
    }
}
