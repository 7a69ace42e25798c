/*
 * Lays out the lead engineer's page once and refills it whenever Refresh runs. Layout creates two
 * UIEngineer components, one for the current engineer and one for the best applicant, and hands
 * them the labels and icons that the panels create. Refresh lets the first component fill itself,
 * then adds what depends on this page: the number of applicants, the best applicant, the bonus
 * text, the large figure and the skill bars. Both buttons lead to the page with the applications.
 */
using Career;

/// <summary>The lead engineer: his skills, his bonus, and how long his contract lasts.</summary>
public class LeadEngineerDetailsScreen : UIScreen
{
    public UIEngineer leadEngineer;
    public PersonInFrontOfSun person;
    /// <summary>
    /// The index is the number of the skill: 0 for performance, 1 for reliability, 2 for pit stops.
    /// Layout and Refresh both rely on this order.
    /// </summary>
    public UIEngineerStatBar[] skills;
    public Label applicantsAvalible, noApplicantsLabel;
    public UIEngineerRefreshTimer newApplicantsCountdown;
    public Button applicantsButton, compareButton;
    public UIEngineer bestApplicant;

    public override IPerson? personInScreenTitle => TeamEngineer.CurrentLeadEngineer;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui) => ui.LayoutSingleItemPage(page =>
    {
        screenName = Texts.LeadEngineer;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        // Has to exist before the panels below are laid out, because they store their elements
        // directly in its fields.
        leadEngineer = page.Ui.Node.Add<UIEngineer>();
        page.LayoutLargeItem(subject =>
        {
            subject.Put("Person", out person).BottomLeft(-54, -8, 590, 590);
            // Stays hidden and only supplies the look: Refresh copies it from here to the large
            // figure of the person.
            subject.Add(out leadEngineer.portrait).Hidden();
            subject.LargeText(out leadEngineer.ovr).At(0, -6, 200, 84);
            subject.Name(out leadEngineer.rarityText).At(0, 80, 200, 22);
            subject.Flag(out leadEngineer.flag, 26).BottomLeft(0, 116, 26, 18.2f);
            subject.TextLine(out leadEngineer.firstName, "", TextColour.Bone).BottomLeft(34, 113, 300, 23);
            subject.LargeText(out leadEngineer.lastName).BottomLeft(0, 24, 464, 84).ShrinkToFit(48);
            leadEngineer.firstName.IsPlainText = leadEngineer.lastName.IsPlainText = true;
        });
        page.LayoutStatsPanel(stats =>
        {
            stats.Heading(Texts.Skills).Height(30);
            // The length has to match the list of uses below, since each entry fills the bar at
            // its own index and Refresh goes through the whole array.
            skills = new UIEngineerStatBar[3];
            foreach (var (use, i) in new[]
                { (Texts.EngineerPerformanceUse, 0), (Texts.EngineerReliabilityUse, 1), (Texts.EngineerPitUse, 2) })
            {
                if (i > 0) stats.Line();
                stats.Add(out skills[i]).Grow(1.2f);
                skills[i].ShowSkillNameAndIcon(i);
                stats.Body(use).Grow();
            }
        });
        page.LayoutUpperPanel(contract =>
        {
            contract.Row(head =>
            {
                head.Heading(Texts.Contract).Grow();
                head.TextLine(out leadEngineer.racesRemainingText);
            }).Height(30);
            contract.Space(8);
            contract.Segments(out leadEngineer.racesRemaningSlider, 8);
            contract.Space(2);
            contract.Name(Texts.OutOfContract, TextColour.Bad).GetNode(out leadEngineer.contractExpired);
            contract.Space(8);
            contract.Row(trait =>
            {
                trait.Icon(out leadEngineer.bonusIcon, "upgrade", 20, TextColour.Good);
                trait.Name(out leadEngineer.bonusName).Grow();
            }, 8).Height(26);
            contract.Body(out leadEngineer.bonusDescription).HideIfWindowTooShort();
            contract.Space();
            contract.Add(out leadEngineer.renewButton).Height(48);
        });
        page.LayoutLowerPanel(applicants =>
        {
            applicants.Row(head =>
            {
                head.Heading(Texts.BestApplicant).Grow().ShrinkToFit(15);
                head.TextLine(Texts.NewApplicantsIn);
                newApplicantsCountdown = head.Node.Add<UIEngineerRefreshTimer>();
                head.Name(out newApplicantsCountdown.refreshCountdown);
            }, 8).Height(30);
            applicants.Space();
            // Sits on the panel's node, while its visible elements are laid out inside the
            // clickable box, so hiding the box hides the whole summary.
            bestApplicant = applicants.Node.Add<UIEngineer>();
            applicants.ClickableBox(out compareButton,
                row => row.Column(who => bestApplicant.LayoutSummary(who), 4).Fill()).Height(98);
            applicants.Body(out noApplicantsLabel, Texts.NobodyApplies);
            applicants.Space();
        });
        page.MainButton(out applicantsButton, Texts.Applicants).GetLabel(out applicantsAvalible);
    });

    public override void OnStart()
    {
        base.OnStart();
        foreach (var button in new[] { applicantsButton, compareButton })
            button.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineerApplicationsScreen));
    }

    public override void Refresh()
    {
        base.Refresh();
        // Comes first, because the steps below read what it has put into the portrait and the
        // bonus labels.
        leadEngineer.SetupLeadEngineer();
        applicantsAvalible.Text =
            $"{Localisation.Localise(Texts.Applicants)}  {PlayersHeadquarters.engineerManager.applicantCount}";
        // Runs before the check for an engineer, so that applicants are also shown while the team
        // has none.
        ShowBestApplicant();
        if (PlayersHeadquarters.engineerManager.engineer is not { } engineer) return;
        // Matches both an unknown bonus and one whose value is 0. In either case the description
        // says that there is no bonus.
        if (Game.instance.titleDataManager.careerBalancingTables.Engineers.GetBonus(engineer.bonusID) is not
            { value: not 0 })
            leadEngineer.bonusDescription.SetLocalisedText(Texts.NoEngineerBonus);
        else if (leadEngineer.bonusDescription.Text == leadEngineer.bonusName.Text)
            leadEngineer.bonusDescription.SetLocalisedText("");
        person.Look = leadEngineer.portrait.body.picture.Look;
        person.Quality = (int)engineer.GetRarity();
        for (var i = 0; i < skills.Length; i++) skills[i].Setup(engineer, i);
    }

    private void ShowBestApplicant()
    {
        var engineerManager = PlayersHeadquarters.engineerManager;
        // Takes the first slot without checking the length, so the list needs at least one slot
        // even when nobody applies. An empty slot is recognised by its applicant being null.
        var best = engineerManager.GetApplicant(engineerManager.GetApplicantSlotsBestFirst()[0]);
        compareButton.SetActive(best != null);
        noApplicantsLabel.SetActive(best == null);
        if (best == null) return;
        bestApplicant.Show(best);
        // The current engineer can be null here, because Refresh calls this method before it
        // checks for one.
        bestApplicant.ShowSkillDifferencesToOther(best, engineerManager.engineer);
    }
}
