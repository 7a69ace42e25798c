using Career;

/// <summary>Who would like to be the lead engineer, best first, in the same columns as the one who is.</summary>
public class EngineerApplicationsScreen : UIScreen
{
    private const int MostSlots = 6;

    public UIEngineer leadEngineer;
    public UIEngineerApplicant[] applicants;
    public Label engineerTotal;
    public UIEngineerRefreshTimer refreshTimer;

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.Table(page =>
    {
        screenName = Texts.Engineers;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(UIEngineer.LayHeads).Along(18, 88, 24, 24);
        page.Ui.Box(lead =>
        {
            leadEngineer = lead.Node.Add<UIEngineer>();
            leadEngineer.LayRow(lead);
            lead.Words(out var role, Texts.LeadEngineer, Ink.Bone).Right(24, 35, 300, 23);
            lead.Words(out leadEngineer.racesRemainingText).Right(24, 58, 300, 23);
            role.Horizontal = leadEngineer.racesRemainingText.Horizontal = Align.End;
        }).Along(UIEngineer.RowHeight, 112, 24, 24).On(Surface.Panel);
        page.Ui.Row(head =>
        {
            head.Heading(Texts.Applicants);
            head.Heading(out engineerTotal).Grow();
            engineerTotal.Color = Theme.Bone3;
            head.Words(Texts.NewApplicantsIn);
            refreshTimer = head.Node.Add<UIEngineerRefreshTimer>();
            head.Name(out refreshTimer.refreshCountdown);
        }, 12).Along(30, 244, 24, 24);
        page.Ui.Scroll(out _, rows => applicants = rows.Many<UIEngineerApplicant>(MostSlots)).Fill(24, 282, 24, 60);
        page.Ui.Words(Texts.EngineerUse).AlongFoot(23, 20, 24, 24).Shrinks(14);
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
        leadEngineer.SetupLeadEngineer();
        var slots = Enumerable.Range(0, Factory.engineerManager.applicantSlots).OrderByDescending(static slot => Factory.engineerManager.GetApplicant(slot)?.ovr ?? 0).ToArray();
        for (var row = 0; row < applicants.Length; row++)
        {
            applicants[row].SetActive(row < slots.Length);
            if (row < slots.Length) applicants[row].Setup(slots[row], row == 0, Setup);
        }
        engineerTotal.Text = $"{Factory.engineerManager.applicantCount}/{Factory.engineerManager.applicantSlots}";
    }
}

/// <summary>One place among the applicants: somebody to hire or to send away, or nobody yet.</summary>
public class UIEngineerApplicant : UIElement
{
    public UIEngineer engineer;
    public Node filledObject, emptyObject;
    public UIPurchaseButton fillSlotButton;
    public Button hireEngineerButton, rejectEngineerButton;
    private Label mHire = null!, mFee = null!;
    private ButtonFace mHireFace = null!;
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
            filled.Pay(out hireEngineerButton, Texts.HireEngineer).Right(62, 34, 276, 48).Label(out mHire).Part(out mFee, "Price").Part(out mHireFace);
            new Placed(mHire.Node).Shrinks(14);
            filled.IconButton(out rejectEngineerButton, "close", 40, ButtonKind.Bare).Right(14, 38, 40, 40);
        }).As(out filledObject);
        ui.Row(empty =>
        {
            empty.Words(Texts.NobodyApplies).Grow();
            empty.Add(out fillSlotButton).Size(320, 48);
        }, 24).Fill(24, 0, 24).As(out emptyObject);
        hireEngineerButton.Clicked.Wire(() => ReplaceStaffScreen.OpenWithApplicant(mSlotIndex));
        rejectEngineerButton.Clicked.Wire(() => HeadquartersUpgrade.RejectEngineer(mSlotIndex, mChanged));
    }

    /// <param name="isBest">Of all who apply.</param>
    public void Setup(int slot, bool isBest, Action changed)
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
        ShowAsAdvice(isBest && applicant.ovr > (factory.engineer?.ovr ?? 0));
    }

    private void ShowAsAdvice(bool on)
    {
        mHireFace.Kind = on ? ButtonKind.Main : ButtonKind.Normal;
        foreach (var label in new[] { mHire, mFee })
        {
            label.TintSprites = on;
            mHireFace.Writes(label, on ? Theme.OnAmber : Theme.Bone);
        }
    }
}
