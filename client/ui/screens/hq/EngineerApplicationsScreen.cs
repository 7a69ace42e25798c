/// <summary>Who would like to be the lead engineer, best first, in the same columns as the one who is.</summary>
public class EngineerApplicationsScreen : UIScreen
{
    private const int MostSlots = 6;

    /// <summary>The factory's projects open two more than everybody has.</summary>
    private const int Openable = 5;

    public UIEngineer leadEngineer;
    public UIEngineerApplicant[] applicants;
    public Label engineerTotal;
    public Node[] lockedSlots;
    public UIEngineerRefreshTimer refreshTimer;

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.Table(page =>
    {
        screenName = Texts.Engineers;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(UIEngineer.LayHeads).Along(18, 88, 24, 24);
        page.Ui.Heading(Texts.LeadEngineer).At(24, 82, 390, 26).Shrinks(16);
        page.Ui.Box(lead =>
        {
            leadEngineer = lead.Node.Add<UIEngineer>();
            leadEngineer.LayRow(lead);
            lead.Add(out leadEngineer.renewButton).Right(62, 34, 276, 48);
        }).Along(UIEngineer.RowHeight, 116, 24, 24).On(Surface.Panel);
        page.Ui.Words(out leadEngineer.racesRemainingText).Right(24, 84, 300, 23);
        leadEngineer.racesRemainingText.Horizontal = Align.End;
        page.Ui.Row(head =>
        {
            head.Heading(Texts.Applicants);
            head.Heading(out engineerTotal);
            engineerTotal.Color = Theme.Bone3;
            lockedSlots = new Node[Openable - 3];
            for (var i = 0; i < lockedSlots.Length; i++) head.Icon("lock", 16, Ink.Faint).As(out lockedSlots[i]);
            head.Space();
            head.Words(Texts.NewApplicantsIn);
            refreshTimer = head.Node.Add<UIEngineerRefreshTimer>();
            head.Name(out refreshTimer.refreshCountdown);
        }, 12).Along(30, 246, 24, 24);
        page.Ui.Column(list =>
        {
            list.Scroll(out _, rows => applicants = rows.Many<UIEngineerApplicant>(MostSlots)).Grow();
            list.Words(Texts.EngineerUse).Shrinks(14).Drops();
        }, 16).Fill(24, 284, 24, 20);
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
        var slots = Factory.engineerManager.GetSlotsBestFirst();
        for (var row = 0; row < applicants.Length; row++)
        {
            applicants[row].SetActive(row < slots.Length);
            if (row < slots.Length) applicants[row].Setup(slots[row], Setup);
        }

        // The best one is the advice; where he is the present one, his contract is.
        var (ovr, ends) = (Factory.engineerManager.engineer?.ovr ?? 0, Factory.engineerManager.engineer is { contractRaces: < 2 });
        var better = Factory.engineerManager.GetApplicant(slots[0])?.ovr > ovr;
        for (var row = 0; row < applicants.Length; row++) applicants[row].hireFace.Stress(better && row == 0);
        leadEngineer.racesRemainingText.Color = ends ? Theme.Bad : Theme.Bone2;
        leadEngineer.renewButton.SetActive(ends);
        leadEngineer.renewButton.Stress(!better);
        engineerTotal.Text = $"{Factory.engineerManager.applicantCount}/{Factory.engineerManager.applicantSlots}";
        for (var i = 0; i < lockedSlots.Length; i++) lockedSlots[i].SetActive(i < Openable - slots.Length);
    }
}

/// <summary>One place among the applicants: somebody to hire or to send away, or nobody yet.</summary>
public class UIEngineerApplicant : UIElement
{
    public UIEngineer engineer;
    public Node filledObject, emptyObject;
    public UIPurchaseButton fillSlotButton;
    public Button hireEngineerButton, rejectEngineerButton;
    public ButtonFace hireFace;
    private Label mFee = null!;
    private int mSlotIndex;
    private Action? mChanged;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = UIEngineer.RowHeight;
        ui.Node.Add<SurfaceLook>();
        ui.Box(filled =>
        {
            engineer = filled.Node.Add<UIEngineer>();
            engineer.LayRow(filled);
            filled.Pay(out hireEngineerButton, Texts.HireEngineer).Right(62, 34, 276, 48).Label(out var hire).Part(out mFee, "Price").Part(out hireFace);
            new Placed(hire.Node).Shrinks(14);
            filled.IconButton(out rejectEngineerButton, "close", 40, ButtonKind.Bare).Right(14, 38, 40, 40);
        }).As(out filledObject);
        ui.Box(empty =>
        {
            empty.Words(Texts.NobodyApplies).At(24, 46, 600, 23);
            empty.Add(out fillSlotButton).Right(62, 34, 276, 48);
        }).As(out emptyObject);
        hireEngineerButton.Clicked.Wire(() => ReplaceStaffScreen.OpenWithApplicant(mSlotIndex));
        rejectEngineerButton.Clicked.Wire(AskBeforeReject);
    }

    /// <summary>Whoever is sent away never comes back, and the cross is close to the button that hires.</summary>
    private void AskBeforeReject() => UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()
        ?.Show(null, Texts.Cancel, () => HeadquartersUpgrade.RejectEngineer(mSlotIndex, mChanged), Texts.RejectApplicant, Texts.RejectApplicantInfo, Texts.RejectApplicantTitle);

    public void Setup(int slot, Action changed)
    {
        (mSlotIndex, mChanged) = (slot, changed);
        var factory = Game.instance.headquarters.engineerManager;
        var applicant = factory.GetApplicant(slot);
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
        engineer.CompareWith(applicant, factory.engineer);
        mFee.Text = ContractLooks.Money(applicant.signOnFee);
    }
}
