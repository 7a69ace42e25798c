using Career;

/// <summary>The result of a race: how all cars finished, and on which tyres.</summary>
public class PostRaceSessionScreen : UIScreen
{
    public Label trackName, trackLayout, teamName, lapTime, driverName;
    public UITyreHistoryWidget tyreHistoryWidget;

    /// <summary>An icon for each compound, by its number.</summary>
    public Node[] tyresAvailable;
    public Node fastestLapObject;
    public UITeamLogo teamLogo;
    private CircuitOutlineGraphic mCircuitOutline = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Classification;
        navBarSettings = PostRace.GetNavigationBarSettings(title: true);
        navBarSettings.showRaceInfo = false;
        page.Ui.Add(out tyreHistoryWidget).Fill(24, 76, 312, 24);
        page.Ui.Column(side =>
        {
            side.Box(map => map.Put("Circuit", out mCircuitOutline).Fill(12, 8, 12, 8)).Grow().MinSize(height: 40);
            side.Heading(out trackName);
            side.Small(out trackLayout);
            side.Space(16);
            side.Small(Texts.TyresOfTheDay);
            side.Row(tyres => tyresAvailable =
            [
                .. Enumerable.Range(0, Theme.Tyres.Length).Select(compound =>
                {
                    var tyre = tyres.Put("Tyre", out TyreIcon tyreIcon).Size(40, 40).Hidden();
                    tyreIcon.Compound = compound;
                    return tyre.Node;
                })
            ], 12).Height(48);
            side.Column(fastestLapPanel =>
            {
                fastestLapPanel.Space(12);
                fastestLapPanel.Small(Texts.FastestLap);
                fastestLapPanel.Countdown(out lapTime);
                fastestLapPanel.Name(out driverName).ShrinkToFit(14);
                fastestLapPanel.Row(team =>
                {
                    team.Add(out teamLogo).Size(24, 24);
                    team.Small(out teamName);
                });
            }, 2).FitToContent().GetNode(out fastestLapObject);
        }, 4).Pad(20, 16, 20, 18).AlongRight(272, 24, 76, 96).On(Surface.Panel);
        driverName.IsPlainText = teamName.IsPlainText = true;
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        tyreHistoryWidget.SetupEntries();
        ShowAvailableDryTyres(tyresAvailable);
        UIManager.instance.Run(WaitForTyreHistorySetup());

        var session = Game.instance.sessionManager;
        if (session.eventDetails?.circuit is { } circuit)
        {
            trackName.SetLocalisedText(circuit.Name);
            trackLayout.Text =
                $"{Localisation.Localise(CircuitDetailsLookup.Layout(circuit))} · {Localisation.Format(Texts.LapCount, session.lapCount)}";
            mCircuitOutline.Outline = CircuitDetailsLookup.GetOutline(circuit);
        }
        var fastestVehicle = session.GetVehicleWithFastestLap();
        fastestLapObject.SetActive(fastestVehicle != null);
        if (fastestVehicle == null) return;
        var team = Game.instance.teamManager.GetTeamFromSimData(fastestVehicle.driver.GetSimTeamData())!;
        driverName.Text = fastestVehicle.driver.name;
        teamName.Text = team.teamName;
        teamLogo.Setup(team);
        lapTime.Text = GameUtility.GetLapTimeText(session.fastestLapTime);
    }

    public override void Refresh()
    {
        // The continue button says that it leads back to the private
        // room with friends, but only while that room exists.
        navBarSettings.defaultContinueButtonLabel =
            PlayWithFriends.IsPlayerInLobby() ? Texts.BackToRoom : Texts.Continue;
        base.Refresh();
    }

    /// <summary>
    /// Fades the page in after two frames, because the bars of the tyre stints only have their right lengths then.
    /// </summary>
    private static IEnumerator<Wait> WaitForTyreHistorySetup()
    {
        yield return Wait.NextFrame;
        yield return Wait.NextFrame;
        for (var fade = UIManager.instance.ScreenFadeOut(.75f); fade.MoveNext();) yield return fade.Current;
    }

    /// <summary>Shows the icons of the dry tyres that this race offers, the softest first.</summary>
    /// <param name="tyreIcons">The icons of all compounds, by number.</param>
    public static void ShowAvailableDryTyres(Node[] tyreIcons)
    {
        GameUtility.SetActive(tyreIcons, false);
        foreach (var tyre in TyreSet.DryCompounds)
        {
            tyreIcons[(int)tyre].SetActive(true);
            tyreIcons[(int)tyre].MoveToFront();
        }
    }

    /// <summary>
    /// Opens the leaderboard for which this race gives points. If there is none, the game's state decides which page is
    /// next.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (!PostRace.CanContinue) return NavigationButtonEvent.HandledByScreen;
        if (LeaderboardPage is not { } board) return NavigationButtonEvent.LetGameStateHandle;
        UIManager.instance.ChangeScreen(board);
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <summary>
    /// The page with the leaderboard for which this race gives points. Null for quick races, the tutorial, races with
    /// friends, and events without a leaderboard.
    /// </summary>
    private static UIScreenType? LeaderboardPage => MultiplayerClient.instance.data.mGameMode switch
    {
        _ when !PostRace.IsCareerRace
            || Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship()
            == true => null,
        GameModes.Tournament => UIScreenType.MastersLeaderboardScreen,
        GameModes.PlayWithFriends => null,
        GameModes.Event when Game.instance.eventManager.GetEventChampionshipData() is
            { rewardStructure: not Career.EventRewardStructureType.Leaderboard } => null,
        _ => UIScreenType.LeaderboardScreen,
    };
}

/// <summary>
/// The result of the race: a row for each car, in the order of the finish, with its pit stops and its tyres.
/// </summary>
public class UITyreHistoryWidget : UIElement
{
    /// <summary>
    /// How many rows the list has room for at their full height. With more rows, all rows become lower.
    /// With fewer rows, the rest of the list stays empty, because the rows would otherwise become too tall.
    /// </summary>
    private const int MaxRowsAtFullHeight = 14;

    public UIGridList driversGrid;
    private Label mPointsHeader = null!;
    private LayoutElement mEmptySpace = null!;
    private List<StrategyBalanceData>? mUnbannedStrats;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(headers =>
        {
            headers.Text(out _, Texts.Driver, TextStyles.NameSmall, TextColour.Soft)
                .At(UITyreHistoryEntry.Name, 0, 160, 18);
            headers.Text(out _, Texts.GapHead, TextStyles.NameSmall, TextColour.Soft, Align.End)
                .At(UITyreHistoryEntry.GapToWinnerX - 20, 0, 100, 18);
            headers.Text(out _, Texts.PitStops, TextStyles.NameSmall, TextColour.Soft, Align.End)
                .At(UITyreHistoryEntry.PitStopsX - 60, 0, 100, 18);
            headers.Text(out _, Texts.TyresAndLaps, TextStyles.NameSmall, TextColour.Soft)
                .At(UITyreHistoryEntry.StintsX, 0, 200, 18);
            headers.Text(out mPointsHeader, Texts.PointsHead, TextStyles.NameSmall, TextColour.Soft, Align.End)
                .Right(12, 0, 100, 18);
        }).AlongTop(20);
        ui.Add(out driversGrid).Fill(0, 22);
        var rows = driversGrid.Node.Add<VerticalGroup>();
        rows.Spacing = 1;
        rows.ShouldStretchChildren = true;
        mEmptySpace = new Node("Rest", driversGrid.Node).GetOrAdd<LayoutElement>();
        driversGrid.itemTemplate = new(static parent =>
        {
            var row = UIBuilder.Make<UITyreHistoryEntry>(parent);
            new PlacedElement(row.Node).Grow();
            return row;
        });
    }

    public void SetupEntries()
    {
        var game = Game.instance;
        var results = game.sessionManager.eventResultsManager.driverResults;
        driversGrid.HideListItems();
        var hasPrizeMoney = MultiplayerClient.instance.data.mGameMode == GameModes.Exhibition;
        mPointsHeader.SetLocalisedText(hasPrizeMoney ? Texts.PrizeMoney : Texts.PointsHead);
        mPointsHeader.SetActive(hasPrizeMoney || results.Exists(result => result.racePoints > 0));
        mUnbannedStrats = null;
        var hidden = game.IsUsingNoPlayWithFriendsBots();
        var humanResults = results.Where(result => result.teamFrontend is not OpponentTeam { isBot: true }).ToList();
        var row = 0;
        for (var k = 0; k < results.Count; k++)
        {
            var result = results[k];
            if (TeamBadgesAndColours.IsBotExcludedFromRace(result.teamFrontend)) continue;
            if (result.teamFrontend is OpponentTeam { isBot: true } bot
                && MultiplayerClient.instance.data.mGameMode != GameModes.PlayWithFriends)
            {
                if (game.playerRank.IsInEndGame())
                    bot.mHideData = true;
                else
                    ValidateUnbannedBotStrats(bot, bot.GetCarIndex(result.driverCard));
            }
            // A race with friends can hide the cars of computer teams. If
            // they started ahead of this car, they don't count as overtaken.
            var offset = hidden
                ? result.qualifyingPosition - 1 - humanResults.Count(humanResult =>
                    humanResult.qualifyingPosition < result.qualifyingPosition)
                : 0;
            var entry = driversGrid.GetOrCreateItem<UITyreHistoryEntry>(row++)!;
            entry.SetActive(true);
            entry.Setup(result, k + 1, offset);
        }
        mEmptySpace.FlexibleHeight = MaxRowsAtFullHeight - row;
        mEmptySpace.Node.SetActive(row < MaxRowsAtFullHeight);
        mEmptySpace.Node.MoveToFront();
        driversGrid.ResetScrollbar();
    }

    /// <summary>
    /// Gives a computer team's car another strategy if its own one is banned, because bans apply to these teams, too.
    /// </summary>
    public void ValidateUnbannedBotStrats(OpponentTeam team, int? carIndex)
    {
        if (carIndex is not { } index) return;
        if (team.GetCar(index).strategy is not { } own || !Game.instance.gmaManager.IsStratagyBanned(own.itemId))
            return;
        mUnbannedStrats ??= Game.instance.gmaManager.GetAvailableUnbannedStrats();
        if (mUnbannedStrats.Count < 2) return;
        var free = mUnbannedStrats.FindAll(strategy => strategy.ID != team.GetOtherCar(index).strategy?.itemId);
        if (free.Count > 0) team.GetCar(index).SetStrategy(new(free[GameUtility.GetRandom(0, free.Count)].ID));
    }
}

/// <summary>
/// One car: its place, how many places it has gained or lost since
/// the start, its stints and its points. A click shows more.
/// </summary>
public class UITyreHistoryEntry : UIElement
{
    internal const float Name = 64, GapToWinnerX = 290, PitStopsX = 392, StintsX = 458;

    public SkiaSharp.SKColor highlightedTextColor = Theme.TextOnLight, nonHighlightedTextColor = Theme.Bone;
    public float alternativeBackingAlpha = .6f;
    public Label[] highlightedText;
    public Button button;
    public SlantedStripe teamStripe;
    public Label driverPosition, driverName, gapLabel, stops, positionDeltaLabel, pointsLabel, exhibitionLabel;
    public Icon positionDeltaArrow;
    public Node points, exhibition, playerObject, fastestLap;
    public UITyreHistoryStrategy strategy;
    public UIElementBackground backing;
    private RaceResultDriverEntry? mDriverResults;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Back", out backing).Fill();
        backing.Kind = Surface.Row;
        ui.Put<Graphic>("Own", out var own).Fill().GetNode(out playerObject);
        own.Painter = static (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.SelectedControlTopColour, Theme.SelectedControlBottomColour),
            Theme.CornerRadius);
        ui.ClickableBox(out button, _ => { }).Fill();
        button.EnterKeyRole = EnterKeyRole.Ignored;
        ui.Row(row =>
        {
            row.Text(out driverPosition, "", TextStyles.SlantedNameMedium, alignment: Align.End).Width(30);
            row.Space(10);
            row.Put("Colour", out teamStripe).Size(6, 16);
            row.Space(10);
            row.Text(out driverName, "", TextStyles.NameMedium).Width(140).ShrinkToFit(14);
            row.Icon("stopwatch", 16, TextColour.Soft).GetNode(out fastestLap);
        }, 0).Fill(8, 0, 0);
        ui.Row(delta =>
        {
            delta.Icon(out positionDeltaArrow, "up", 14);
            delta.Text(out positionDeltaLabel, "", TextStyles.NameSmall);
        }, 2).AlongLeft(48, 246);
        ui.Row(row => row.Text(out gapLabel, "", TextStyles.NameSmall, alignment: Align.End).Grow().ShrinkToFit(11))
            .AlongLeft(80, GapToWinnerX);
        ui.Row(row => row.Text(out stops, "", TextStyles.NameSmall, alignment: Align.End).Grow())
            .AlongLeft(40, PitStopsX);
        ui.Add(out strategy).Fill(StintsX, 2, 90, 2);
        ui.Row(row => row.Text(out pointsLabel, "", TextStyles.NameMedium, alignment: Align.End).Grow())
            .AlongRight(80, 12).GetNode(out points);
        ui.Row(row => row.Text(out exhibitionLabel, "", TextStyles.NameSmall, alignment: Align.End).Grow())
            .AlongRight(120, 12).GetNode(out exhibition);
        driverName.IsPlainText = true;
        highlightedText =
            [driverPosition, driverName, gapLabel, stops, positionDeltaLabel, pointsLabel, exhibitionLabel];
        button.Clicked.AddPermanent(OnButton);
    }

    /// <param name="number">The number of the row in the list, counted from 1.</param>
    /// <param name="offset">How many hidden cars started ahead of this one.</param>
    public void Setup(RaceResultDriverEntry inResult, int number, int offset)
    {
        mDriverResults = inResult;
        var own = inResult.teamFrontend.isPlayersTeam;
        var colour = own ? highlightedTextColor : nonHighlightedTextColor;
        var stints = Game.instance.raceDataManager.GetTyreStints(inResult.vehicleServerID);
        // The number of pit stops also includes stops that were only for repairs, after which no new stint begins.
        stops.Text = $"{Math.Max(inResult.stops, stints.Count - 1)}";
        driverPosition.Text = $"{inResult.racePosition}";
        gapLabel.Text = inResult.gap;
        driverName.Text = inResult.driverCard?.lastName ?? inResult.driver.lastName;
        teamStripe.Color = TeamBadgesAndColours.GetTeamColours(inResult.teamFrontend).primaryColor;
        playerObject.SetActive(own);
        GameUtility.SetTextColour(highlightedText, colour);

        var placesGained = inResult.qualifyingPosition - inResult.racePosition - offset;
        positionDeltaArrow.SetActive(placesGained != 0);
        positionDeltaLabel.SetActive(placesGained != 0);
        positionDeltaArrow.Name = placesGained >= 1 ? "up" : "down";
        positionDeltaArrow.Color = own ? colour : placesGained >= 1 ? Theme.Good : Theme.Bad;
        positionDeltaLabel.Text = $"{Math.Abs(placesGained)}";
        ShowPrize(inResult);
        backing.Node.Rect.Opacity = number % 2 == 0 ? alternativeBackingAlpha : 1;
        fastestLap.SetActive(inResult.fastestLap);
        fastestLap.Get<Icon>()!.Color = own ? Theme.SoftTextOnLight : Theme.Tyres[0];
        strategy.UpdateStrategy(stints, colour);
    }

    private void ShowPrize(RaceResultDriverEntry result)
    {
        var game = Game.instance;
        var hasPrizeMoney = MultiplayerClient.instance.data.mGameMode == GameModes.Exhibition;
        var pay = game.player.playerChampionshipData.exhibitionRacePayment?.ElementAtOrDefault(result.racePosition - 1)
            ?? 0;
        exhibition.SetActive(hasPrizeMoney && pay > 0);
        if (hasPrizeMoney) exhibitionLabel.Text = GameUtility.Cash(pay);
        points.SetActive(!hasPrizeMoney && (result.racePoints >= 1 || game.playerRank.IsInEndGame()));
        pointsLabel.Text = $"{result.racePoints}";
    }

    public void OnButton()
    {
        if (mDriverResults != null)
            UIManager.instance.dialogBoxManager.GetDialog<StandingsDriverDialogBox>()?.Show(mDriverResults);
    }

    protected override void OnDeactivate() => mDriverResults = null;
}

/// <summary>The stints of a car side by side. A car that has driven fewer laps has a shorter bar.</summary>
public class UITyreHistoryStrategy : UIElement
{
    private const float MinStintWidth = 60, WidthPerLap = 10;

    /// <summary>The width at which a stint's tyre and number of laps can just be read.</summary>
    private const float MinReadableWidth = 38;

    public Rect rectTransform = null!;
    public UIGridList compoundGrid;
    private float mVehicleLaps, mTotalWidth, mCircuitLaps, mLapWidth, mSize, mLastPosition, mWidth;
    private int mLaps, mTotalLaps;
    private List<SessionStints.SessionStintData>? mStints;
    private SkiaSharp.SKColor mTextColour;

    protected override void Layout(UIBuilder ui)
    {
        rectTransform = ui.Node.Rect;
        ui.Add(out compoundGrid).Fill();
        compoundGrid.itemTemplate = new(static parent => UIBuilder.Make<UITyreHistoryStrategyEntry>(parent));
    }

    public void Setup(List<SessionStints.SessionStintData> stints, SkiaSharp.SKColor textColour) =>
        UpdateStrategy(stints, textColour);

    public void Reset() => compoundGrid.HideListItems();

    public void UpdateStrategy(List<SessionStints.SessionStintData> stints, SkiaSharp.SKColor textColour)
    {
        Reset();
        mStints = stints;
        mTextColour = textColour;
        mTotalWidth = 0;
    }

    /// <summary>Draws the tyre stints again when the width of this widget has changed.</summary>
    protected override void OnLateFrame()
    {
        if (mStints != null && mTotalWidth != rectTransform.Width) DrawStints(mStints);
    }

    private void DrawStints(List<SessionStints.SessionStintData> stints)
    {
        mTotalWidth = rectTransform.Width;
        mCircuitLaps = Math.Max(1, Game.instance.sessionManager.lapCount);
        mLapWidth = mTotalWidth / mCircuitLaps;
        mSize = 0;
        mLastPosition = 0;
        mTotalLaps = 0;
        mVehicleLaps = Math.Max(1, stints[^1].lapCount + stints[^1].startingLap - 1);
        var left = 1 + stints.Skip(1).Count(stint => stint.changedTyres);
        mWidth = Math.Clamp(mLapWidth * mVehicleLaps,
            Math.Min(Math.Max(MinStintWidth, left * MinReadableWidth), mTotalWidth), mTotalWidth);
        for (var i = 0; i < stints.Count; i++)
        {
            // A pit stop without new tyres doesn't begin a new stint,
            // so the laps after it belong to the previous stint.
            if (i > 0 && !stints[i].changedTyres) continue;
            mLaps = stints[i].lapCount;
            for (var next = i + 1; next < stints.Count && !stints[next].changedTyres; next++)
                mLaps += stints[next].lapCount;
            DrawStints(i, stints[i], --left);
        }
    }

    /// <param name="left">How many stints follow this one and need room, too.</param>
    private void DrawStints(int index, SessionStints.SessionStintData stint, int left)
    {
        var end = mTotalLaps + mLaps;
        if (mCircuitLaps > mTotalLaps && mCircuitLaps < end)
        {
            mLaps = (int)mCircuitLaps - mTotalLaps;
            end = (int)mCircuitLaps;
        }
        else if (mCircuitLaps <= end && (end != (int)mCircuitLaps || mLaps < 1)) return;
        mTotalLaps = end;
        mLastPosition += mSize;
        mSize = mLaps < 1 && end < mCircuitLaps
            ? MinReadableWidth
            : Math.Max(mLaps * WidthPerLap + MinStintWidth, mLaps / mVehicleLaps * mWidth);
        mSize = Math.Max(0, Math.Min(mSize, mWidth - mLastPosition - left * MinReadableWidth));
        var stintEntry = compoundGrid.GetOrCreateItem<UITyreHistoryStrategyEntry>(index)!;
        stintEntry.SetActive(true);
        stintEntry.Setup(stint, mLastPosition, mSize, mLaps, mTextColour);
    }
}

/// <summary>One set of tyres and the laps that it lasted.</summary>
public class UITyreHistoryStrategyEntry : UIElement
{
    public Rect rectTransform = null!;
    public ValueBar sliderFill;
    public Label laps;
    public UITyreIcon tyreIcon;

    protected override void Layout(UIBuilder ui)
    {
        rectTransform = ui.Node.Rect;
        ui.Bar(out sliderFill).AlongBottom(3, 0, 0, 4);
        sliderFill.Value = 1;
        ui.Add(out tyreIcon).AlongLeft(18, 0, 0, 4);
        ui.Text(out laps, "", TextStyles.NameSmall).Fill(24, 0, 0, 3);
    }

    public void Setup(SessionStints.SessionStintData? inStint, float inPosition, float inWidth, int inLaps,
        SkiaSharp.SKColor inTextColour)
    {
        if (inStint == null) return;
        tyreIcon.SetTyre(inStint.tyreCompound);
        laps.Color = inTextColour;
        sliderFill.Color = Theme.Tyres[(int)inStint.tyreCompound];
        rectTransform.PlaceAlongLeft(inWidth, inPosition);
        laps.SetActive(inLaps > 0);
        laps.Text = $"{inLaps}";
    }
}
