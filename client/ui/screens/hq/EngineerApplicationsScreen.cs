using Career;

/// <summary>Who would like to be the lead engineer, beside the one who is.</summary>
public class EngineerApplicationsScreen : UIScreen
{
    private const int MostSlots = 6;

    public UIEngineer leadEngineer;
    public UIEngineerApplicant[] applicants;
    public UIEngineerStatBar[] skills;
    public Label engineerTotal;
    public UIEngineerRefreshTimer refreshTimer;

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.Engineers;
        navBarSettings = new() { showContinueButton = false };
        page.Foot = 24;
        page.First(half =>
        {
            leadEngineer = half.Node.Add<UIEngineer>();
            half.Box(head => leadEngineer.LayHead(head, Texts.LeadEngineer)).Along(184);
            half.Column(own =>
            {
                leadEngineer.LayContract(own);
                own.Segments(out leadEngineer.racesRemaningSlider, 8);
                own.Space(4);
                own.Add(out leadEngineer.renewButton).Tall(48);
                skills = own.Many<UIEngineerStatBar>(3);
                foreach (var skill in skills) skill.Node.GetOrAdd<LayoutElement>().FlexibleHeight = 1;
                skills[0].Means(Texts.TopSpeed, "speed");
                skills[1].Means(Texts.Reliability, "spanner");
                skills[2].Means(Texts.PitStop, "pit");
                own.Body(Texts.EngineerUse).Drops();
            }, 8).Fill(24, 192, 24, 20);
        });
        page.Second(half => half.Column(list =>
        {
            list.Row(head =>
            {
                head.Heading(Texts.Applicants).Grow();
                head.Words(Texts.NewApplicantsIn);
                refreshTimer = head.Node.Add<UIEngineerRefreshTimer>();
                head.Name(out refreshTimer.refreshCountdown);
                head.Heading(out engineerTotal);
            }, 12).Tall(30);
            list.Scroll(out _, rows => applicants = rows.Many<UIEngineerApplicant>(MostSlots), 0).Grow();
        }, 8).Fill(24, 20, 24, 16));
    });

    public override void OnStart()
    {
        base.OnStart();
        refreshTimer.Renewed = Setup;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        Setup();
    }

    private void Setup()
    {
        if (!Node.Active) return;
        leadEngineer.SetupLeadEngineer(Setup);
        if (Factory.engineerManager.engineer is { } engineer)
            foreach (var (bar, value) in skills.Zip([engineer.performance, engineer.reliability, engineer.pitstop])) bar.Setup(value, 0, Engineer.MAX_STAT);
        for (var slot = 0; slot < applicants.Length; slot++)
        {
            applicants[slot].SetActive(slot < Factory.engineerManager.applicantSlots);
            if (slot < Factory.engineerManager.applicantSlots) applicants[slot].Setup(slot, Setup, OnEngineerHired);
        }
        engineerTotal.Text = $"{Factory.engineerManager.applicantCount}/{Factory.engineerManager.applicantSlots}";
    }

    private static void OnEngineerHired() => UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen);
}

/// <summary>One place among the applicants: somebody to hire or to send away, or nobody yet.</summary>
public class UIEngineerApplicant : UIElement
{
    public UIEngineer engineer;
    public Node filledObject, emptyObject;
    public UIPurchaseButton hireEngineerButton, fillSlotButton;
    public Button rejectEngineerButton, compareButton;
    private int mSlotIndex;
    private Action? mChanged;

    protected override void Layout(Ui ui)
    {
        var rows = ui.Node.Add<VerticalGroup>();
        (rows.FitHeight, rows.PaddingTop, rows.PaddingBottom) = (true, 10, 10);
        ui.Column(filled =>
        {
            engineer = filled.Node.Add<UIEngineer>();
            filled.Press(out compareButton, row => row.Column(who => engineer.Lay(who, ""), 4).Fill()).Tall(98);
            filled.Row(choice =>
            {
                choice.Add(out hireEngineerButton).Grow(2).Tall(44);
                choice.Button(out rejectEngineerButton, Texts.RejectApplicant).Grow().Tall(44);
            }, 12).Tall(44);
        }, 4).Fit().As(out filledObject);
        ui.Column(empty =>
        {
            empty.Body(Texts.NobodyApplies);
            empty.Add(out fillSlotButton).Tall(44);
        }, 8).Fit().As(out emptyObject);
        compareButton.Clicked.Wire(() => ReplaceStaffScreen.OpenWithApplicant(mSlotIndex));
        rejectEngineerButton.Clicked.Wire(() => HeadquartersUpgrade.RejectEngineer(mSlotIndex, mChanged));
    }

    public void Setup(int slot, Action changed, Action hired)
    {
        (mSlotIndex, mChanged) = (slot, changed);
        var applicant = Game.instance.headquarters.engineerManager.GetApplicant(slot);
        filledObject.SetActive(applicant != null);
        emptyObject.SetActive(applicant == null);
        if (applicant == null)
        {
            fillSlotButton.Setup(new()
            {
                title = Texts.FindApplicant, money = Game.instance.titleDataManager.career.Engineers.applicantFillCost, transactionType = Transaction.Type.Debit,
            }, () => HeadquartersUpgrade.FillApplicantSlot(mSlotIndex, mChanged), true);
            return;
        }
        engineer.SetupApplicant(slot);
        hireEngineerButton.Setup(new() { title = Texts.HireEngineer, money = applicant.signOnFee, transactionType = Transaction.Type.Debit },
            () => HeadquartersUpgrade.HireEngineer(mSlotIndex, hired), true);
    }
}
