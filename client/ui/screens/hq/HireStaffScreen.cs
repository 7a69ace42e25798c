using Career;

/// <summary>The factory's staff: how many there are and can be, who leads them, and how fast they make the pit stops.</summary>
public class HireStaffScreen : UIScreen
{
    /// <summary>The number of levels for pit stops, from the slowest to the quickest.</summary>
    private const int Bands = 5;

    public CarStage carImage;
    public UIHeadquartersLevelWidget hqLevel;
    public UIHeadquartersStaffWidget staffWidget;
    public UIEngineer leadEngineer;
    public Label pitstopTimeLabel, fastLabel, quickLabel, averageLabel, slowLabel, poorLabel;
    public Segments pitstopSpeedImageColor;
    public Button engineerButton, applicantsButton;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Staff;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        page.Ui.Add(out carImage).Fill();
        page.Ui.Column(stop =>
        {
            stop.TextLine(Texts.PitStop, TextColour.Bone);
            stop.Row(time =>
            {
                time.Text(out pitstopTimeLabel, "", TextStyles.Board).Grow();
                time.Box(words =>
                {
                    foreach (var (text, i) in new[] { Texts.PitStopPoor, Texts.PitStopSlow, Texts.PitStopAverage, Texts.PitStopQuick, Texts.PitStopFast }.Select((text, i) => (text, i)))
                    {
                        words.Text(out var label, text, TextStyles.Title, align: Align.End).Fill();
                        Band(i) = label;
                    }
                }).Size(180, 84);
            }, 8).Tall(84);
            stop.Segments(out pitstopSpeedImageColor, Bands);
        }, 10).Pad(24, 8, 24, 14).BottomLeft(24, 24, 440, 158).On(Surface.Panel);
        page.Ui.Column(side =>
        {
            side.Add(out hqLevel).Tall(UIHeadquartersLevelWidget.Tall);
            side.Add(out staffWidget).Tall(150);
            side.ClickableBox(out engineerButton, press =>
            {
                press.Node.Add<SurfaceGraphic>();
                press.Column(lead =>
                {
                    leadEngineer = lead.Node.Add<UIEngineer>();
                    leadEngineer.Lay(lead);
                }, 4).Pad(24, 12, 24, 12).Fill();
            }).Tall(128);
        }, 16, name: "Side").AlongRight(352, 24, 88, 96);
        page.Main(out applicantsButton, Texts.Applicants);
    });

    private ref Label Band(int band)
    {
        switch (band)
        {
            case 0: return ref poorLabel;
            case 1: return ref slowLabel;
            case 2: return ref averageLabel;
            case 3: return ref quickLabel;
            default: return ref fastLabel;
        }
    }

    public override void OnStart()
    {
        base.OnStart();
        carImage.Prepare(this);
        engineerButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen));
        applicantsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineerApplicationsScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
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

        bool helped = false, hurt = false;
        var time = Game.instance.player.team.GetPitTime(0, ref helped, ref hurt, includeTraits: false);
        // A time on the border between two levels counts as the quicker one.
        var level = Game.instance.titleDataManager.career.Engineers.GetPitStopLevel(time);
        var shown = Math.Min((int)(level * Bands + .0001f), Bands - 1);
        pitstopTimeLabel.Text = GameUtility.SecondsText(time);
        for (var band = 0; band < Bands; band++) Band(band).SetActive(band == shown);
        pitstopSpeedImageColor.Filled = shown + 1;
        pitstopSpeedImageColor.Color = pitstopTimeLabel.Color = Band(shown).Color = GameUtility.GetFrontEndStatColor(level, 1);
    }
}
