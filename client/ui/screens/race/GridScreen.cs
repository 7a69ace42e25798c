/// <summary>
/// The starting grid in two columns, with pole position at the
/// top left. Each car is half a slot behind the previous one.
/// </summary>
public class GridScreen : UIScreen
{
    /// <summary>
    /// This many places are made once in Layout and reused. SetupTeams walks exactly these, hides
    /// the ones without a result, and shows no result beyond the twentieth.
    /// </summary>
    private const int Cars = 20;
    /// <summary>
    /// Step is the distance down from one place to the next, across both columns. Two places in the
    /// same column are 2 * 26.5 = 53 apart, and since a place is 48 high, 5 stays free between
    /// them.
    /// </summary>
    private const float Step = 26.5f, EntryWidth = 300, DriverResultHeight = 200;

    /// <summary>The qualifying results of both cars of a team.</summary>
    public record struct TeamQualifyingResult(
        Team Team,
        DriverInventoryItem? Driver1,
        float Driver1Delta,
        DriverInventoryItem? Driver2,
        float Driver2Delta,
        int TeamPos,
        int Driver1Pos,
        int Driver2Pos,
        bool Ready);

    public Node gridEntryRoot;
    public UIGridScreenGridEntry[] gridEntry;
    /// <summary>
    /// Ordered by starting place, not by car number: the player's better placed car comes first.
    /// </summary>
    public UIGridScreenDriverResult[] driverResult;
    public UIGridScreenBonusObjective bonusObjective;
    public Label gridOrderRuleLabel;

    /// <summary>Starts the race at once. Only shown in races without other players.</summary>
    public Button continueButton;
    /// <summary>
    /// Indices into the sorted results of SetupTeams, zero-based, with -1 for a car that was not
    /// found. Only the first pdiIndex elements may be used as an index.
    /// </summary>
    private readonly int[] mPlayerDriverIndex = [-1, -1];
    private int pdiIndex;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.StartingGrid;
        navBarSettings = PreRace.GetNavigationBarSettings(timer: true);
        eveningSky = SkyArt.EveningSky.Grid;
        // The last place begins at 19 * 26.5 = 503.5 and ends at 551.5, so all places fit into the
        // height of 600. A larger Step or more cars must be checked against it.
        page.Ui.Box(grid => gridEntry = grid.AddMany<UIGridScreenGridEntry>(Cars), "Grid")
            .At(24, 92, EntryWidth * 2 + 16, 600).GetNode(out gridEntryRoot);
        // Even indices go left and odd ones right, each a Step lower: index 0 lies at (0, 0),
        // index 1 at (316, 26.5) and index 2 at (0, 53).
        for (var i = 0; i < Cars; i++)
            gridEntry[i].Node.Rect.PlaceTopLeft(i % 2 * (EntryWidth + 16), i * Step, EntryWidth, 48);
        driverResult = page.Ui.AddMany<UIGridScreenDriverResult>(2);
        // The panels begin at 92 and 304. The sponsor's box then follows at 516 and the line with
        // the grid rule at 584, both derived from DriverResultHeight, so a change of that height
        // moves them along.
        for (var i = 0; i < 2; i++)
            driverResult[i].Node.Rect.PlaceAlongTop(DriverResultHeight, 92 + i * (DriverResultHeight + 12),
                EntryWidth * 2 + 64, 24);
        page.Ui.Add(out bonusObjective).AlongTop(56, 92 + 2 * (DriverResultHeight + 12), EntryWidth * 2 + 64, 24);
        page.Ui.TextLine(out gridOrderRuleLabel)
            .AlongTop(23, 104 + 2 * (DriverResultHeight + 12) + 56, EntryWidth * 2 + 84, 24);
        page.MainButton(out continueButton, Texts.StartTheRace);
    });

    public override void OnStart()
    {
        base.OnStart();
        // Added here because OnEnter runs on each visit and would add a further handler every
        // time. The state manager is looked up at the click, so it is the one in use at that
        // moment.
        continueButton.Clicked.Add(() => Game.instance.stateManager.OnContinueButton());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        // A position of 0 means that there is no target. UIGridScreenBonusObjective.OnActivate
        // tests the same condition before it fills its labels, so the two must stay in step.
        bonusObjective.SetActive(Game.instance.sessionManager.target.position > 0);
        // In races without other players, shows a button with which the player can start the race without waiting. This
        // page belongs to LocalSimPostQualifyingState, but when it opens, the game may still be in LocalSimSetupState.
        continueButton.SetActive(
            Game.instance.stateManager.currentState is LocalSimSetupState or LocalSimPostQualifyingState);
        // Paired with Disable in OnExit. It comes before SetupTeams, which sets up the images of
        // the player's cars.
        CarRenderManager.instance.Enable();
        gridOrderRuleLabel.SetLocalisedText(TeamBadgesAndColours.GridRuleText);
        SetupTeams();
        Run(PlayCarSounds());
    }

    public override void OnExit()
    {
        base.OnExit();
        CarRenderManager.instance.Disable();
    }

    /// <summary>
    /// Runs as a sequence of waits started by OnEnter: the sound plays .3 seconds after the start
    /// and again at .8 seconds.
    /// </summary>
    private static IEnumerator<Wait> PlayCarSounds()
    {
        yield return Wait.Seconds(.3f);
        AudioManager.instance.PlayCarsDriveBy();
        yield return Wait.Seconds(.5f);
        AudioManager.instance.PlayCarsDriveBy();
    }

    /// <summary>
    /// Reads the qualifying results anew and fills the grid and the player's two panels from one
    /// sorted array, so both show the same positions. The sort is stable and puts false before
    /// true: visible teams keep their qualifying order, and hidden ones follow. With 20 results and
    /// 4 of them hidden, places 1 to 16 are shown without a gap.
    /// </summary>
    public void SetupTeams()
    {
        // Puts hidden teams behind all others, so that the visible places have no gaps.
        var entries = Game.instance.sessionManager.eventResultsManager.GetQualifyingResults()
            .OfType<QualifyingResultsEntry>()
            .OrderBy(entry => TeamBadgesAndColours.IsBotExcludedFromRace(entry.team)).ToArray();
        // Without race rules, qualifying power counts as used and is shown.
        var isQualifyingPowerUsed = TeamBadgesAndColours.CurrentRaceRules?.UsesQualifyingPower() ?? true;
        for (var i = 0; i < Cars; i++)
        {
            // Must come before Setup, which hides the place again if its team is excluded from the
            // race. In the other order, such a place would reappear.
            gridEntry[i].SetActive(i < entries.Length);
            if (i < entries.Length) gridEntry[i].Setup(entries[i], i + 1, isQualifyingPowerUsed);
        }

        // Both are reset because this method can run again. With pdiIndex still at 2, the search
        // below would end before its first step and keep the old indices.
        Array.Fill(mPlayerDriverIndex, -1);
        pdiIndex = 0;
        // Ends at the second car found, which also keeps the write within the two elements of the
        // array.
        for (var i = 0; i < entries.Length && pdiIndex < 2; i++)
            if (entries[i].team.isPlayersTeam)
                mPlayerDriverIndex[pdiIndex++] = i;
        // With only one car of the player in the results, the second panel is hidden and its -1 is
        // never used as an index. The index plus 1 is the position shown on the grid: index 4 is
        // 5th.
        for (var i = 0; i < 2; i++)
        {
            driverResult[i].SetActive(i < pdiIndex);
            if (i < pdiIndex)
                driverResult[i].Setup(entries[mPlayerDriverIndex[i]], mPlayerDriverIndex[i] + 1, isQualifyingPowerUsed);
        }
    }

    /// <summary>Returns the tyre compound on which the car starts; the soft one if the car can't be found.</summary>
    internal static int GetStartingCompound(QualifyingResultsEntry entry) =>
        entry.team.simTeamData?.GetSimulationDriver(entry.carID) is { } driver
        && Game.instance.vehicleManager.GetVehicle(driver) is { } car
            ? (int)car.vehicleData.tyreSet.GetCompound()
            : (int)Compound.Soft;

    /// <summary>
    /// Car IDs count from zero: 0 takes the team's Q1, any other ID takes Q2.
    /// </summary>
    internal static int GetQualifyingPower(QualifyingResultsEntry entry) =>
        entry.carID == 0 ? entry.team.Q1 : entry.team.Q2;
}

/// <summary>A place on the grid: the car's driver, team and tyres. The rival's place is marked.</summary>
public class UIGridScreenGridEntry : UIElement
{
    public HeadPortrait portrait;
    public UITeamLogo teamLogo;
    public SlantedStripe teamColorSlash;
    public TyreIcon tyreImage;
    public Label positionLabel, driverLastNameLabel, teamNameLabel, qualifyingPowerLabel;
    /// <summary>
    /// qualifyingParent is the power label's own node, so hiding it removes just that number.
    /// </summary>
    public Node qualifyingParent, rivalHighlight;
    public Button viewRivalButton;
    /// <summary>
    /// Setup shows one of the two sets and hides the other: the highlighted one for the player's
    /// own team, the standard one for the rest.
    /// </summary>
    public Node[] standardBackings, highlightedBackings;
    /// <summary>
    /// Named after the backing, not the text: lightTextColor is for the light backing of the
    /// player's own team, darkTextColor is the light text used on standard rows.
    /// </summary>
    public SkiaSharp.SKColor lightTextColor = Theme.TextOnLight, darkTextColor = Theme.Bone;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(name: "Back").Fill().On(Surface.Row).GetNode(out var standardBackground);
        ui.Put("Rival", out Graphic rivalBackground).Fill().GetNode(out rivalHighlight);
        rivalBackground.Painter = StandingsRowBackground.PaintRivalBackground;
        ui.Put("Own", out SlantedBackground own).Fill().GetNode(out var highlight);
        standardBackings = [standardBackground];
        highlightedBackings = [highlight];
        own.Color = Theme.Bone;
        // An empty click area over the whole place. Setup activates it only for the rival, so that
        // clicks on other places do nothing.
        ui.ClickableBox(out viewRivalButton, static _ => { }).Fill();
        viewRivalButton.Clicked.Add(RivalScreen.Open);
        ui.Text(out positionLabel, "", TextStyles.SlantedNameMedium, alignment: Align.Centre).At(2, 11, 40, 26)
            .ShrinkToFit(14);
        ui.Put("Colour", out teamColorSlash).At(48, 12, 8, 24);
        ui.Put("Head", out portrait).At(62, 4, 40, 40);
        ui.Text(out driverLastNameLabel, "", TextStyles.NameMedium).AlongTop(22, 4, 112, 102).ShrinkToFit(15);
        ui.Text(out teamNameLabel, "", TextStyles.Small, TextColour.Soft).AlongTop(18, 26, 112, 102).ShrinkToFit(11);
        ui.Add(out teamLogo).Right(70, 12, 24, 24);
        ui.Text(out qualifyingPowerLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(38, 15, 28, 18)
            .GetNode(out qualifyingParent);
        ui.Put("Tyre", out tyreImage).Right(8, 11, 26, 26);
        driverLastNameLabel.IsPlainText = teamNameLabel.IsPlainText = true;
    }

    /// <summary>
    /// Position counts from 1. For a team excluded from the race, this hides the place and returns,
    /// leaving the old contents in the hidden controls. The entry's driver may be null, and its
    /// name is then empty.
    /// </summary>
    public void Setup(QualifyingResultsEntry entry, int position, bool isQualifyingPowerUsed)
    {
        this.SetActive(!TeamBadgesAndColours.IsBotExcludedFromRace(entry.team));
        if (TeamBadgesAndColours.IsBotExcludedFromRace(entry.team)) return;
        var own = entry.team.isPlayersTeam;
        GameUtility.SetActive(standardBackings, !own);
        GameUtility.SetActive(highlightedBackings, own);
        rivalHighlight.SetActive(entry.team.isRival);
        viewRivalButton.SetActive(entry.team.isRival);
        positionLabel.Text = GameUtility.OrdinalString(position);
        driverLastNameLabel.Text = entry.driver?.lastName ?? "";
        teamNameLabel.Text = entry.team.teamName;
        qualifyingPowerLabel.Text = $"{GridScreen.GetQualifyingPower(entry)}";
        qualifyingParent.SetActive(isQualifyingPowerUsed);
        positionLabel.Color = driverLastNameLabel.Color = own ? lightTextColor : darkTextColor;
        teamNameLabel.Color = qualifyingPowerLabel.Color = own ? Theme.SoftTextOnLight : Theme.SoftTextColour;
        teamColorSlash.Color = TeamBadgesAndColours.GetTeamColours(entry.team).carColor;
        teamLogo.Setup(entry.team);
        portrait.Show(entry.team, entry.driver);
        tyreImage.Compound = GridScreen.GetStartingCompound(entry);
    }
}

/// <summary>One of the player's cars and where it starts.</summary>
public class UIGridScreenDriverResult : UIElement
{
    public Label positionLabel, driverFirstNameLabel, driverLastNameLabel, qualifyingPowerLabel;
    public SlantedStripe teamColorImage;
    public Node qualifyingParent;
    public HeadPortrait portrait;
    /// <summary>
    /// Both icons lie on the same spot and get the same compound; Setup shows exactly one of them.
    /// </summary>
    public TyreIcon tyreIcon, tyreIconAllWeather;
    public StartingGridCarImage carRender;
    public Flag flag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Add(out carRender).Fill(190, 92, 16, 16);
        ui.Text(out positionLabel, "", TextStyles.HugeName with { Slant = Theme.SlantPerHeight })
            .BottomLeft(24, 12, 200, 84);
        ui.Put("Head", out portrait).At(20, 20, 72, 72);
        ui.Row(name =>
        {
            name.Flag(out flag, 22);
            name.TextLine(out driverFirstNameLabel);
        }, 8).At(120, 30, 240, 23);
        ui.Heading(out driverLastNameLabel).At(120, 56, 240, 30);
        ui.Put("Colour", out teamColorImage).At(104, 32, 5, 50);
        ui.Put("Tyre", out tyreIcon).Right(20, 26, 40, 40);
        ui.Put("AllWeather", out tyreIconAllWeather).Right(20, 26, 40, 40);
        // The caption and the number share this column, so Setup can hide both through
        // qualifyingParent.
        ui.Column(powerColumn =>
        {
            powerColumn.Text(out _, Texts.QualifyingPower, TextStyles.Small, TextColour.Soft, Align.End);
            powerColumn.Text(out qualifyingPowerLabel, "", TextStyles.NameLarge, alignment: Align.End);
        }, 0).Right(76, 24, 150, 46).GetNode(out qualifyingParent);
        driverFirstNameLabel.IsPlainText = driverLastNameLabel.IsPlainText = true;
    }

    /// <summary>
    /// Called by SetupTeams only for cars of the player's team, which is why the stripe can take
    /// the player's colour instead of looking up the team's.
    /// </summary>
    public void Setup(QualifyingResultsEntry entry, int position, bool isQualifyingPowerUsed)
    {
        portrait.Show(entry.team, entry.driver);
        // A card is created only to get the driver's country. Without a driver that step is
        // skipped, and the flag gets an empty nationality.
        flag.SetNationality(entry.driver == null ? "" : DriverCardFactory.CreateCardData(entry.driver).Country);
        driverFirstNameLabel.Text = entry.driver?.firstName ?? "";
        driverLastNameLabel.Text = entry.driver?.lastName ?? "";
        positionLabel.Text = GameUtility.OrdinalString(position);
        qualifyingPowerLabel.Text = $"{GridScreen.GetQualifyingPower(entry)}";
        qualifyingParent.SetActive(isQualifyingPowerUsed);
        teamColorImage.Color = TeamColours.instance.playerColour.carColor;
        // The chained assignment gives both icons the compound and keeps it for the choice between
        // them below.
        var tyre = tyreIcon.Compound = tyreIconAllWeather.Compound = GridScreen.GetStartingCompound(entry);
        tyreIcon.SetActive(tyre != (int)Compound.AllWeather);
        tyreIconAllWeather.SetActive(tyre == (int)Compound.AllWeather);
        // The car ID counts from 0, while the image expects numbers from 1: car 0 is passed as 1.
        carRender.Setup(entry.team, entry.carID + 1);
    }
}
