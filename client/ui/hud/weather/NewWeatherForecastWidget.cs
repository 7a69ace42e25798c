using SkiaSharp;

/// <summary>Finds the tyres that suit a water level on the track, and the colours for both.</summary>
internal static class WeatherGraph
{
    public const int ColumnsPerLap = 12;

    /// <summary>For how many laps ahead the player is shown which tyres he will need.</summary>
    public const int LapsAheadForTyreAdvice = 3;

    public static SKColor GetBestTreadColour(float water) => GetBestTread(water) switch
    {
        Tread.LightTread => UIColors.instance.forecastInterTreadColor,
        Tread.HeavyTread => UIColors.instance.forecastWetTreadColor,
        _ => UIColors.instance.forecastSlickTreadColor,
    };

    /// <summary>Formats a water level as a percentage.</summary>
    public static string FormatWater(float water) => $"{Math.Clamp((int)MathF.Round(water * 100), 0, 100)}%";

    /// <summary>The tread that loses the least time at a water level.</summary>
    public static Tread GetBestTread(float water) => WrongTreadTimeLosses.On(water).Best;

    /// <summary>The compounds that the crew has ready; null if none of the player's cars is in the race.</summary>
    public static IReadOnlyList<Compound>? GetAvailableCompounds(IReadOnlyRace race) =>
        race.GetPlayersCars().FirstOrDefault()?.DriverOrderReceiver?.AvailableCompounds;

    /// <summary>
    /// The compound to fit for a tread. In races without pit stops, there is only one compound for all conditions.
    /// </summary>
    public static Compound GetCompoundFor(Tread tread, IReadOnlyList<Compound>? offer) => tread switch
    {
        _ when offer is [var onlyCompound] => onlyCompound,
        Tread.LightTread => Compound.Intermediate,
        Tread.HeavyTread => Compound.Wet,
        _ => offer?[0] ?? Compound.Soft,
    };

    /// <summary>
    /// The compounds to show for a tread. For slicks, these are all dry compounds that are available in the race.
    /// </summary>
    public static Compound[] GetCompoundsFor(Tread tread, IReadOnlyList<Compound>? offer)
    {
        var dryCompounds = tread == Tread.Slick
            ? offer?.Where(static set => TyreSet.GetTread(set) == Tread.Slick).ToArray()
            : null;
        return dryCompounds is { Length: > 0 } ? dryCompounds : [GetCompoundFor(tread, offer)];
    }

    /// <summary>Mixes the colours of the treads, by how well each one suits the water.</summary>
    public static SKColor MixTyreColoursForWater(float water)
    {
        var colour = Theme.Mix(Theme.DarkestNavy, UIColors.instance.forecastSlickTreadColor,
            TyrePerformanceUtility.GetPerformanceForSurfaceWater(Tread.Slick, water));
        colour = Theme.Mix(colour, UIColors.instance.forecastInterTreadColor,
            TyrePerformanceUtility.GetPerformanceForSurfaceWater(Tread.LightTread, water));
        return Theme.Mix(colour, UIColors.instance.forecastWetTreadColor,
            TyrePerformanceUtility.GetPerformanceForSurfaceWater(Tread.HeavyTread, water));
    }
}

/// <summary>
/// One lap of the graph: twelve columns for the water level, in the colours of the tyres that suit it.
/// </summary>
public class WeatherLapForecast : UIElement
{
    /// <summary>The minimum width of one lap in the weather graph, in canvas units.</summary>
    public const float MinWidth = 42;

    public Label lapTitle;
    public Graphic sectors;
    private readonly float[] mWaterLevels = new float[WeatherGraph.ColumnsPerLap];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Width = MinWidth;
        ui.Put("Sectors", out sectors).Fill(0, 4, 0, 16);
        sectors.CatchesTouches = false;
        sectors.Painter = PaintSectors;
        ui.Text(out lapTitle, "", TextStyles.Small, TextColour.Faint).AlongBottom(16, 0, 3);
    }

    public void Setup(IReadOnlyRace race, int lapIndex)
    {
        lapTitle.Text = (lapIndex + 1).ToString(Localisation.numberFormatter);
        for (var i = 0; i < mWaterLevels.Length; i++)
            mWaterLevels[i] = race.GetTrackWaterAtRaceProgress((lapIndex * mWaterLevels.Length + i)
                / (float)(race.LapCount * mWaterLevels.Length));
        sectors.Repaint();
    }

    private void PaintSectors(SKCanvas canvas, SKRect rect)
    {
        var width = rect.Width / mWaterLevels.Length;
        for (var i = 0; i < mWaterLevels.Length; i++)
        {
            var height = 3 + (rect.Height - 3) * Math.Clamp(mWaterLevels[i], 0, 1);
            canvas.Fill(ShapeUtility.At(i * width, rect.Height - height, width - .5f, height),
                WeatherGraph.MixTyreColoursForWater(mWaterLevels[i]));
        }
        canvas.Fill(ShapeUtility.At(0, 0, 1, rect.Height), Theme.LineColour);
    }
}

/// <summary>
/// The weather graph: the water level of the whole race, lap by lap, with a needle at the current moment. It
/// appears when the track gets wet, or when a car is on the wrong tyres, and shows how much time those cost.
/// </summary>
public class NewWeatherForecastWidget : UIElement
{
    private const float UPDATE_TIME_INTERVAL = 1, End = 18;

    public List<WeatherLapForecast> lapForecasts = [];
    public ScrollView lapScroll;
    public UIWeatherIcon weatherIcon;
    public Label waterOnTrack;
    public UITyreIcon[] tyres = [];
    public Node graph, waterWarning, lapEndWidget;
    public Node[] driverWarnings = new Node[2];
    public Label[] driverNames = new Label[2], driverWarningTimeLosses = new Label[2];

    /// <summary>How far from the graph's left edge the needle is, while the graph scrolls below it.</summary>
    public float needleOffset = 60;

    private ICarView[] mPlayerVehicles = [];
    private readonly Compound[] mPreviousCompounds = new Compound[2];
    private Graphic mRaceProgressNeedle = null!;
    private Node mTyreChangeArrow = null!;
    private float constantUpdateTimer, mWidth, mScrollStartPosition, mScrollEndPosition, mScrollProgress = 1;
    private int mPreviousSector = -1, mPreviousLap = -1;
    private bool mHasOpened;

    /// <summary>Whether the graph is always open, as in a dialog.</summary>
    public bool IsAlwaysOpen { get; set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<VerticalGroup>().ShouldStretchChildren = true;
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        ui.Box(box =>
        {
            box.ScrollableRow(out lapScroll,
                laps => laps.Box(end => end.Icon("chequered", 14, TextColour.Soft).Centre(14, 14, 0, -6)).Width(End)
                    .GetNode(out lapEndWidget), 0).Fill(8, 4, 76, 2);
            lapScroll.Node.Get<ClippingArea>()!.OuterMargins = default;
            box.Put("Needle", out mRaceProgressNeedle).AlongLeft(2, 8 + needleOffset, 2, 14);
            mRaceProgressNeedle.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bone);
            mRaceProgressNeedle.CatchesTouches = false;
            box.Row(now =>
            {
                now.Add(out weatherIcon).Size(18, 18);
                now.Small(out waterOnTrack, "", TextColour.Bone);
            }, 4, Align.Centre).Right(6, 6, 64, 18);
            box.Row(tyreRow =>
            {
                var now = tyreRow.AddMany<UITyreIcon>(1);
                tyreRow.Icon("forward", 14, TextColour.Soft).GetNode(out mTyreChangeArrow);
                tyres = [.. now, .. tyreRow.AddMany<UITyreIcon>(2)];
            }, 2, Align.Centre).Right(6, 30, 64, 20);
            foreach (var tyre in tyres) new PlacedElement(tyre.Node).Size(20, 20);
        }).Height(66).GetNode(out graph);
        ui.Column(rows =>
        {
            for (var i = 0; i < 2; i++)
            {
                rows.Row(row =>
                {
                    row.Icon("warning", 14, TextColour.Bad);
                    row.Text(out driverNames[i], "", TextStyles.NameSmall);
                    row.Small(Texts.WrongTyres).Grow().ShrinkToFit(11);
                    row.Text(out driverWarningTimeLosses[i], "", TextStyles.SlantedNameSmall, TextColour.Bad);
                    driverNames[i].IsPlainText = true;
                }, 6).Pad(10, 0, 10, 0).Height(24).GetNode(out driverWarnings[i]);
            }
        }, 0).GetNode(out waterWarning);
    }

    public void Setup()
    {
        if (RaceHudUtility.Race is not { } race) return;
        mHasOpened = IsAlwaysOpen;
        mPreviousSector = -1;
        mPreviousLap = -1;
        constantUpdateTimer = 0;
        mScrollProgress = 1;
        Array.Fill(mPreviousCompounds, Compound.Count);
        mPlayerVehicles = [.. race.GetPlayersCars().Take(2)];
        for (var i = 0; i < mPlayerVehicles.Length; i++) driverNames[i].Text = mPlayerVehicles[i].LastName;
        for (var i = 0; i < Math.Max(race.LapCount, lapForecasts.Count); i++)
        {
            if (i == lapForecasts.Count) lapForecasts.Add(UIBuilder.Make<WeatherLapForecast>(lapScroll.Content));
            lapForecasts[i].SetActive(i < race.LapCount);
            if (i < race.LapCount) lapForecasts[i].Setup(race, i);
        }
        lapEndWidget.MoveToFront();
        Show(mHasOpened);
        UpdateWrongTyres();
        SetRecommendedTyre(race);
    }

    /// <summary>
    /// How many seconds per lap a car loses with this compound, because its tread doesn't suit the water on the track.
    /// </summary>
    /// <param name="water">The water on the track, from 0 for dry to 1.</param>
    public static float GetCompoundTimeCost(Compound compound, float water) =>
        WrongTreadTimeLosses.On(water)[TyreSet.GetTread(compound)];

    private void SetRecommendedTyre(IReadOnlyRace race)
    {
        weatherIcon.SetIcon(race.GetRainAtRaceProgress(race.RaceProgress),
            race.GetCloudAtRaceProgress(race.RaceProgress));
        waterOnTrack.Text = WeatherGraph.FormatWater(race.TrackWater);
        var tread = WeatherGraph.GetBestTread(race.TrackWater);
        var offer = WeatherGraph.GetAvailableCompounds(race);

        // Also show the tyres that will be needed soon, because a radio message may
        // already tell the player to change to them. If the current tread stays suitable,
        // show no second tyre icon, because it would look like a call to the pits.
        var next = Enumerable.Range(race.LeaderLap, WeatherGraph.LapsAheadForTyreAdvice)
            .Where(lap => lap < race.LapCount)
            .Select(lap => WrongTreadTimeLosses.On(race.GetTrackWaterAtRaceProgress((lap + .5f) / race.LapCount)))
            .Where(then => !then.IsSuitable(tread))
            .Select(then => then.Best).FirstOrDefault(tread);
        var isTyreChangeDue = next != tread && offer is not [_];
        mTyreChangeArrow.SetActive(isTyreChangeDue);

        UIBuilder.Fill(tyres,
            isTyreChangeDue
                ? [WeatherGraph.GetCompoundFor(tread, offer), WeatherGraph.GetCompoundFor(next, offer)]
                : WeatherGraph.GetCompoundsFor(tread, offer), static (tyre, set) => tyre.SetTyre(set));
    }

    private void Show(bool show)
    {
        graph.SetActive(show);
        SetActive(show);
    }

    private void UpdateShowWeatherWidget(IReadOnlyRace race)
    {
        if (mHasOpened || RaceHudUtility.IsTutorialRace) return;
        for (var lap = race.LeaderLap;
            lap < Math.Min(race.LeaderLap + WeatherGraph.LapsAheadForTyreAdvice, race.LapCount);
            lap++)
            mHasOpened |= race.GetTrackWaterAtRaceProgress(lap / (float)Math.Max(1, race.LapCount - 1)) > .001f;
        if (mHasOpened) Open(race);
    }

    /// <summary>
    /// Opens the weather graph, and updates the recommended tyres
    /// at once. Otherwise they are only updated twelve times a lap.
    /// </summary>
    private void Open(IReadOnlyRace race)
    {
        mHasOpened = true;
        SetRecommendedTyre(race);
        Show(true);
    }

    /// <summary>Call in each frame, even while the graph is hidden.</summary>
    public void UpdateWeather()
    {
        if (RaceHudUtility.Race is not { } race || lapForecasts.Count < race.LapCount) return;
        UpdateShowWeatherWidget(race);
        for (var i = 0; i < mPlayerVehicles.Length; i++)
        {
            if (mPlayerVehicles[i].Tyres == mPreviousCompounds[i]) continue;
            mPreviousCompounds[i] = mPlayerVehicles[i].Tyres;
            UpdateWrongTyres();
        }
        if (mScrollProgress < 1)
        {
            mScrollProgress = Math.Min(1, mScrollProgress + Clock.Delta * 2);
            lapScroll.NormalizedX = float.Lerp(mScrollStartPosition, mScrollEndPosition, mScrollProgress);
        }
        if (lapScroll.Node.Rect.Width != mWidth)
        {
            constantUpdateTimer = 0;
            mPreviousSector = -1;
        }
        if ((constantUpdateTimer -= Clock.Delta) > 0) return;
        constantUpdateTimer = UPDATE_TIME_INTERVAL;
        var lapIndex = Math.Max(race.LeaderLap - 1, 0);
        var sector = GetSectorFromNormalized(race.RaceProgress * race.LapCount - lapIndex, WeatherGraph.ColumnsPerLap);
        if (sector != mPreviousSector || lapIndex != mPreviousLap)
            UpdateWeatherGraph(race, lapIndex, sector);
        else if (waterWarning.IsSelfActive) UpdateWrongTyres();
    }

    public static int GetSectorFromNormalized(float lapProgress, int sectorCount)
    {
        for (var i = 0; i < sectorCount; i++)
            if (lapProgress <= (i + 1f) / sectorCount)
                return i;
        return sectorCount - 1;
    }

    /// <summary>Scrolls the weather graph, so that its needle points to the current part of the race.</summary>
    private void UpdateWeatherGraph(IReadOnlyRace race, int lapIndex, int sector)
    {
        mPreviousLap = lapIndex;
        mPreviousSector = sector;
        // In a short race the laps are wider, so that they fill the graph.
        mWidth = lapScroll.Node.Rect.Width;
        var width = Math.Max(WeatherLapForecast.MinWidth, (mWidth - End) / race.LapCount);
        foreach (var lap in lapForecasts) lap.Node.Rect.Width = width;
        var currentMomentX = (lapIndex + (sector + .5f) / WeatherGraph.ColumnsPerLap) * width;
        var scrollRange = Math.Max(1, race.LapCount * width + End - mWidth);
        mScrollStartPosition = lapScroll.NormalizedX;
        mScrollEndPosition = Math.Clamp((currentMomentX - needleOffset) / scrollRange, 0, 1);
        mScrollProgress = 0;
        mRaceProgressNeedle.Node.Rect.PlaceAlongLeft(2, 8 + currentMomentX - mScrollEndPosition * scrollRange, 2, 14);
        SetRecommendedTyre(race);
        UpdateWrongTyres();
    }

    private void UpdateWrongTyres()
    {
        var isAnyCarOnWrongTyres = false;
        for (var i = 0; i < driverWarnings.Length; i++)
        {
            var isCarOnWrongTyres = i < mPlayerVehicles.Length && IsOnWrongTyres(mPlayerVehicles[i]);
            driverWarnings[i].SetActive(isCarOnWrongTyres);
            if (isCarOnWrongTyres)
                driverWarningTimeLosses[i].Text =
                    GameUtility.GetGapTimeText(
                        GetCompoundTimeCost(mPlayerVehicles[i].Tyres, RaceHudUtility.Race!.TrackWater), true);
            isAnyCarOnWrongTyres |= isCarOnWrongTyres;
        }
        waterWarning.SetActive(isAnyCarOnWrongTyres);
        if (isAnyCarOnWrongTyres && !mHasOpened) Open(RaceHudUtility.Race!);
    }

    /// <summary>
    /// Whether the car already loses time because its tyres have the wrong tread, and should change them.
    /// </summary>
    private static bool IsOnWrongTyres(ICarView car) =>
        car is { IsOutOfRace: false, HasFinished: false, IsInPitLane: false }
        && RaceHudUtility.Race is { } race && race.Flag != RaceFlag.Chequered
        && race.Rules.IsRuleActive(RaceRules.RuleType.Pitting)
        && WrongTreadTimeLosses.On(race.TrackWater).GetLossToBestTread(TyreSet.GetTread(car.Tyres)) > .1f
        && race.PitAdvisor.GetAdvice(car).NeedsOtherTread(car);
}
