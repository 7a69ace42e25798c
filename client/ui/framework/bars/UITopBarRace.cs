/*
 * Extends the top bar with one variant for the time before a race and one for the time after it.
 * Both build the shared bar through the base layout methods and add their own nodes, which start
 * hidden. In Setup the base class runs first; the race parts are then shown only if
 * settings.topBar asks for this variant. The pre-race bar also has a timer: SetTimerValue stores
 * the seconds, and OnFrame writes them through ShowTimer.
 */
using System.Numerics;

/// <summary>The top bar before a race: the circuit, the number of laps, and the time left until the start.</summary>
public sealed class UITopBarPreRace : UITopBar
{
    public Node[] raceInfoObjects, weatherObjects, timerObjects;
    public Label trackName, totalLaps, totalTraitName, timeText;
    public Flag trackFlag;
    public Node preparingGrid;
    private WeatherForecastRow mWeatherForecast;
    private bool mShowTimers;
    /// <summary>
    /// The second that timeText shows now, so that the text is rewritten only when it changes.
    /// int.MaxValue means that nothing has been written yet, so that a first value of 0 is written
    /// too.
    /// </summary>
    private int mTimerValue, mLastShowSecond = int.MaxValue;

    protected override void LayoutLeftSide(UIBuilder row)
    {
        base.LayoutLeftSide(row);
        row.Row(info =>
        {
            info.Flag(out trackFlag, 26);
            info.TextLine(out trackName, "", TextColour.Bone);
            info.TextLine(out totalLaps);
            info.TextLine(out totalTraitName);
        }, 12).Hidden().GetNode(out var info);
        raceInfoObjects = [info];
    }

    protected override void LayoutRightSide(UIBuilder row)
    {
        base.LayoutRightSide(row);
        row.Row(forecastRow => mWeatherForecast = new(forecastRow), 10).Pad(14, 0, 14, 0).Height(40).On(Surface.Tile)
            .Hidden().GetNode(out var weather);
        row.Space(24);
        weatherObjects = [weather];
        row.TextLine(out _, Texts.CarsToGrid).Hidden().GetNode(out preparingGrid);
        row.Countdown(out timeText).Hidden().GetNode(out var timer);
        timerObjects = [timer];
    }

    public override void Setup(NavigationBarSettings settings)
    {
        base.Setup(settings);
        preparingGrid.SetActive(false);
        var isPreRaceBar = settings.topBar == UINavigationBars.TopBar.PreRace;
        GameUtility.SetActive(raceInfoObjects, isPreRaceBar);
        if (!isPreRaceBar)
        {
            GameUtility.SetActive(timerObjects, false);
            return;
        }
        mShowTimers = settings.showTimer;
        // Forces ShowTimer to write the text again, even if the new screen starts with the same
        // second.
        mLastShowSecond = int.MaxValue;
        if (Race is { } race)
        {
            trackName.SetLocalisedText(race.circuit.Name);
            trackFlag.SetNationality(CountryList.GetName(race.circuit.Country));
            totalTraitName.SetLocalisedText(Game.instance.traitManager.GetTrackTrait(race.circuit.Trait)?.name ?? "");
            totalLaps.Text = Localisation.Format(Texts.LapCount, race.lapCount);
        }
        GameUtility.SetActive(raceInfoObjects, settings.showRaceInfo);
        GameUtility.SetActive(weatherObjects, settings.showWeatherButton);
        if (settings.showWeatherButton && Game.IsActive()) mWeatherForecast.Setup();
        GameUtility.SetActive(timerObjects, settings.showTimer);
        ShowTimer();
    }

    /// <summary>Hides texts that would overlap the weather forecast.</summary>
    protected override void OnLateFrame()
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        weatherObjects[0].Rect.GetCorners(corners);
        // Corner 0 gives the left edge of the forecast, corner 2 the right edge of a label. If the
        // forecast starts at 900, a label ending at 880 stays visible and one ending at 920 does
        // not. With the forecast hidden the limit is float.MaxValue, so both labels show. The
        // value is read before the loop, which reuses the buffer.
        var end = weatherObjects[0].Active ? corners[0].X : float.MaxValue;
        foreach (var label in new[] { totalLaps, totalTraitName })
        {
            label.Node.Rect.GetCorners(corners);
            // Opacity is used instead of the active flag, so the label keeps its place in the
            // layout and can be measured again in the next frame.
            label.Node.Rect.Opacity = corners[2].X < end ? 1 : 0;
        }
    }

    /// <summary>
    /// The cast drops the fraction, so 9.8 is shown as 9. The text follows when ShowTimer next
    /// runs.
    /// </summary>
    public void SetTimerValue(float seconds) => mTimerValue = (int)seconds;

    protected override void OnFrame()
    {
        base.OnFrame();
        ShowTimer();
    }

    /// <summary>
    /// Shows the seconds that are left until the race starts.
    /// While the cars drive to the grid, a text is shown instead.
    /// </summary>
    private void ShowTimer()
    {
        if (!mShowTimers) return;
        var screen = UIManager.instance.currentScreen?.screenType;
        var grid = screen == UIScreenType.GridScreen;
        preparingGrid.SetActive(grid);
        GameUtility.SetActive(timerObjects, !grid);
        if (grid) return;
        if (mTimerValue == mLastShowSecond) return;
        mLastShowSecond = mTimerValue;
        timeText.Text = $"00:{mTimerValue:00}";
    }
}

/// <summary>The top bar after a race, with the circuit.</summary>
public sealed class UITopBarPostRace : UITopBar
{
    public Node[] raceInfoObjects;
    public Flag trackFlag;
    public Label trackName;
    public ChatWidget chat;

    protected override void LayoutRightSide(UIBuilder row)
    {
        // Added before the base elements, so that the chat comes first in the row.
        row.Add(out chat).Hidden();
        base.LayoutRightSide(row);
    }

    protected override void LayoutLeftSide(UIBuilder row)
    {
        base.LayoutLeftSide(row);
        row.Row(info =>
        {
            info.Flag(out trackFlag, 26);
            info.TextLine(out trackName, "", TextColour.Bone);
        }, 12).Hidden().GetNode(out var info);
        raceInfoObjects = [info];
    }

    public override void Setup(NavigationBarSettings settings)
    {
        base.Setup(settings);
        // Null if another bar is wanted, if the settings hide the race info, or if there is no
        // race, so one test below covers all three cases.
        var race = settings.topBar == UINavigationBars.TopBar.PostRace && settings.showRaceInfo ? Race : null;
        chat.SetActive(settings.topBar == UINavigationBars.TopBar.PostRace && settings.showChatWidget
            && ChatWidget.IsOpen);
        GameUtility.SetActive(raceInfoObjects, race != null);
        if (race == null) return;
        trackName.SetLocalisedText(race.circuit.Name);
        trackFlag.SetNationality(CountryList.GetName(race.circuit.Country));
    }
}
