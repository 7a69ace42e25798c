/*
 * Builds the staff page and fills it with the team's current figures. Layout creates the controls
 * and stores them in the fields, so it has to run before OnStart, OnEnter, OnExit and Refresh,
 * which use them. OnStart connects the buttons to their screens, and OnEnter and OnExit open and
 * close the car picture as a pair. Refresh updates the widgets and turns the pit stop time into a
 * rating, which then selects the word, the number of filled segments and the colour.
 */
using Career;

/// <summary>
/// The factory's staff: how many people work there, how many it has
/// room for, who leads them, and how long their pit stops take.
/// </summary>
public class HireStaffScreen : UIScreen
{
    /// <summary>The number of words with which the page rates the team's pit stops, from "poor" to "fast".</summary>
    private const int PitStopSpeedLevelCount = 5;

    public CarShowcase carImage;
    public UIHeadquartersLevelWidget hqLevel;
    public UIHeadquartersStaffWidget staffWidget;
    public UIEngineer leadEngineer;
    public Label pitstopTimeLabel, fastLabel, quickLabel, averageLabel, slowLabel, poorLabel;
    public SegmentedBar pitstopSpeedImageColor;
    public Button engineerDetailsButton, applicantsButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Staff;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        page.Ui.Add(out carImage).Fill();
        page.Ui.Column(pitStopColumn =>
        {
            pitStopColumn.TextLine(Texts.PitStop, TextColour.Bone);
            pitStopColumn.Row(time =>
            {
                time.Text(out pitstopTimeLabel, "", TextStyles.HugeName).Grow();
                // The five labels fill the same box and lie on top of each other, so the text is
                // readable only once Refresh has left a single one active.
                time.Box(levelTexts =>
                {
                    LayoutSpeedLabel(levelTexts, out poorLabel, Texts.PitStopPoor);
                    LayoutSpeedLabel(levelTexts, out slowLabel, Texts.PitStopSlow);
                    LayoutSpeedLabel(levelTexts, out averageLabel, Texts.PitStopAverage);
                    LayoutSpeedLabel(levelTexts, out quickLabel, Texts.PitStopQuick);
                    LayoutSpeedLabel(levelTexts, out fastLabel, Texts.PitStopFast);
                }).Size(180, 84);
            }, 8).Height(84);
            pitStopColumn.Segments(out pitstopSpeedImageColor, PitStopSpeedLevelCount);
        }, 10).Pad(24, 8, 24, 14).BottomLeft(24, 24, 440, 158).On(Surface.Panel);
        page.Ui.Column(side =>
        {
            side.Add(out hqLevel).Height(UIHeadquartersLevelWidget.DefaultHeight);
            side.Add(out staffWidget).Height(150);
            side.ClickableBox(out engineerDetailsButton, press =>
            {
                press.Node.Add<UIElementBackground>();
                press.Column(engineerPanel =>
                {
                    // The engineer component sits on the panel's own node and lays out its summary
                    // in that panel, so the whole summary lies inside the clickable box.
                    leadEngineer = engineerPanel.Node.Add<UIEngineer>();
                    leadEngineer.LayoutSummary(engineerPanel);
                }, 4).Pad(24, 12, 24, 12).Fill();
            }).Height(128);
        }, 16, name: "Side").AlongRight(352, 24, 88, 96);
        page.MainButton(out applicantsButton, Texts.Applicants);
    });

    private static void LayoutSpeedLabel(UIBuilder levelTexts, out Label label, string text) =>
        levelTexts.Text(out label, text, TextStyles.Title, alignment: Align.End).Fill();

    /// <summary>
    /// The click handlers belong here and not in OnEnter, where each visit would add them again.
    /// </summary>
    public override void OnStart()
    {
        base.OnStart();
        carImage.Prepare(this);
        engineerDetailsButton.Clicked.Add(() =>
            UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen));
        applicantsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineerApplicationsScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // The livery is fetched on each entry, so a change made since the last visit shows up.
        carImage.Open(CarRenderManager.instance.GetPlayerLiveryData());
    }

    public override void OnExit()
    {
        carImage.Close();
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        hqLevel.Setup();
        staffWidget.Setup();
        leadEngineer.SetupLeadEngineer();

        // GetPitTime needs these two variables for its ref parameters, but the page doesn't use
        // what it writes to them.
        bool isPitTimeImproved = false, isPitTimeWorsened = false;
        var time = Game.instance.player.team.GetPitTime(0, ref isPitTimeImproved, ref isPitTimeWorsened,
            includeTraits: false);
        // A pit stop time on the border between two ratings gets the better rating.
        var level = Game.instance.titleDataManager.careerBalancingTables.Engineers.GetPitStopTimeRating(time);
        // Splits the rating into five equal steps, 0 to 4. The .0001 keeps a product such as
        // 2.99999 from being cut down to 2, and the minimum catches the top rating: 1 gives 5,
        // which becomes 4. A rating of .5 gives 2, the average label.
        var shownPitStopSpeedLevel =
            Math.Min((int)(level * PitStopSpeedLevelCount + .0001f), PitStopSpeedLevelCount - 1);
        pitstopTimeLabel.Text = GameUtility.FormatSeconds(time);
        // The order must run from slowest to fastest, because the step is the index, and the array
        // needs as many labels as PitStopSpeedLevelCount.
        Label[] speedLabels = [poorLabel, slowLabel, averageLabel, quickLabel, fastLabel];
        var shownLabel = speedLabels[shownPitStopSpeedLevel];
        foreach (var label in speedLabels) label.SetActive(label == shownLabel);
        // The step starts at 0, so even the poorest rating fills one segment and the best fills
        // all five.
        pitstopSpeedImageColor.FilledCount = shownPitStopSpeedLevel + 1;
        // The colour comes from the exact rating and not from the step, and the bar, the time and
        // the word share it.
        pitstopSpeedImageColor.Color = pitstopTimeLabel.Color = shownLabel.Color =
            GameUtility.GetFrontEndStatColor(level, 1);
    }
}
