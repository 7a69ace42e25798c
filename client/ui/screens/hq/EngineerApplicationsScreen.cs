/// <summary>
/// Lists the applicants for the lead engineer's job, in the same columns as the current lead engineer.
/// </summary>
public class EngineerApplicationsScreen : UIScreen
{
    /// <summary>
    /// The number of slots for applicants: three that every team has, and two that projects of the factory unlock.
    /// </summary>
    private const int MaxApplicants = 5;

    public UIEngineer leadEngineer;
    public UIEngineerApplicant[] applicants;
    public Label engineerTotal;
    public UIEngineerRefreshTimer newApplicantsCountdown;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Engineers;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(UIEngineer.LayoutColumnHeaders).AlongTop(18, 88, 24, 24);
        page.Ui.Box(engineerPanel =>
        {
            // The page places the renew button, the role and the remaining races itself and stores
            // them in fields of this UIEngineer. An applicant's row places its own remaining
            // races, so a change here doesn't move those.
            leadEngineer = engineerPanel.Node.Add<UIEngineer>();
            leadEngineer.LayoutTableRow(engineerPanel);
            engineerPanel.Add(out leadEngineer.renewButton).Right(62, 34, 276, 48);
        }).AlongTop(UIEngineer.RowHeight, 116, 24, 24).On(Surface.Panel);
        page.Ui.Heading(out leadEngineer.role, Texts.LeadEngineer).At(24, 82, 390, 26).ShrinkToFit(16);
        page.Ui.TextLine(out leadEngineer.racesRemainingText).Right(24, 84, 300, 23);
        leadEngineer.racesRemainingText.Horizontal = Align.End;
        page.Ui.Row(head =>
        {
            head.Heading(Texts.Applicants);
            head.Heading(out engineerTotal);
            engineerTotal.Color = Theme.FaintTextColour;
            head.Space();
            head.TextLine(Texts.NewApplicantsIn);
            newApplicantsCountdown = head.Node.Add<UIEngineerRefreshTimer>();
            head.Name(out newApplicantsCountdown.refreshCountdown);
        }, 12).AlongTop(30, 246, 24, 24);
        page.Ui.Column(list =>
        {
            list.ScrollableColumn(out _, rows => applicants = rows.AddMany<UIEngineerApplicant>(MaxApplicants)).Grow();
            list.TextLine(Texts.EngineerUse).ShrinkToFit(14).HideIfWindowTooShort();
        }, 16).Fill(24, 284, 24, 20);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
    }

    public override void Refresh()
    {
        base.Refresh();
        leadEngineer.SetupLeadEngineer();
        // Rows beyond the unlocked slots are still shown, but locked. With three slots unlocked,
        // rows 0 to 2 are set up and rows 3 and 4 are locked.
        for (var slot = 0; slot < applicants.Length; slot++)
        {
            if (slot < PlayersHeadquarters.engineerManager.applicantSlotCount)
                applicants[slot].Setup(slot);
            else
                applicants[slot].SetLocked();
        }

        // Highlights the button to hire the best applicant or, if none is
        // better than the present engineer, the one to renew his contract.
        var ovr = PlayersHeadquarters.engineerManager.engineer?.ovr ?? 0;
        // True with one race or none left on the contract. The pattern doesn't match null, so a
        // vacant job gives false and the renew button stays hidden.
        var isContractEnding = PlayersHeadquarters.engineerManager.engineer is { contractRaces: < 2 };
        // The list holds slot numbers, not applicants, and must have at least one entry, because
        // its first is read without a check.
        var best = PlayersHeadquarters.engineerManager.GetApplicantSlotsBestFirst()[0];
        // An empty slot gives null, and a comparison with null is false, so nobody is highlighted
        // then. A tie favours the present engineer: at 70 against 70 this is false, at 71 against
        // 70 it is true. Without an engineer, ovr is 0.
        var isApplicantBetter = PlayersHeadquarters.engineerManager.GetApplicant(best)?.ovr > ovr;
        // Runs over all the rows, so that the highlight of an earlier refresh is removed when
        // another applicant becomes the best.
        for (var slot = 0; slot < applicants.Length; slot++)
            applicants[slot].hireEngineerButton.SetIsMainButton(isApplicantBetter && slot == best);
        leadEngineer.racesRemainingText.Color = isContractEnding ? Theme.Bad : Theme.SoftTextColour;
        leadEngineer.renewButton.SetActive(isContractEnding);
        // The style is set even while the button is hidden. It can be seen only when the contract
        // is ending.
        leadEngineer.renewButton.SetIsMainButton(!isApplicantBetter);
        engineerTotal.Text =
            $"{PlayersHeadquarters.engineerManager.applicantCount}/{PlayersHeadquarters.engineerManager.applicantSlotCount}";
    }
}

/// <summary>
/// A slot for an applicant, whom the player can hire or reject. The slot can also be empty or locked.
/// </summary>
public class UIEngineerApplicant : UIElement
{
    private const float LockedSlotHeight = 52;

    public UIEngineer engineer;
    /// <summary>
    /// Setup and SetLocked each leave exactly one of these three nodes active, so a new state of
    /// the slot has to switch all of them.
    /// </summary>
    public Node filledObject, emptyObject, lockedObject;
    public UIPurchaseButton hireEngineerButton, fillSlotButton;
    public Button rejectEngineerButton;
    /// <summary>
    /// The handlers for rejecting an applicant and for filling the slot read this field at the time
    /// of the click, so Setup has to store it before the row is used.
    /// </summary>
    private int mSlotIndex;
    private string mApplicantName = "";

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = UIEngineer.RowHeight;
        ui.Node.Add<UIElementBackground>();
        ui.Box(filled =>
        {
            engineer = filled.Node.Add<UIEngineer>();
            engineer.LayoutTableRow(filled);
            filled.Small(out engineer.racesRemainingText).Right(86, 88, 252, 18);
            filled.Add(out hireEngineerButton).Right(86, 34, 252, 48);
            filled.IconButton(out rejectEngineerButton, "close", 40, ButtonKind.Borderless).Right(14, 38, 40, 40);
        }).GetNode(out filledObject);
        ui.Box(empty =>
        {
            empty.TextLine(Texts.NobodyApplies).At(24, 46, 600, 23);
            empty.Add(out fillSlotButton).Right(86, 34, 252, 48);
        }).GetNode(out emptyObject);
        ui.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Faint);
            locked.TextLine(Texts.ApplicantSlotLocked).Grow();
        }, 12).At(24, 15, 600, 23).GetNode(out lockedObject);
        // Added once for the life of the row. It reads the slot and the name from the fields, so
        // it rejects whoever the last Setup showed there.
        rejectEngineerButton.Clicked.AddPermanent(() => HeadquartersUpgrade.RejectEngineer(mSlotIndex, mApplicantName));
    }

    public void SetLocked()
    {
        filledObject.SetActive(false);
        emptyObject.SetActive(false);
        lockedObject.SetActive(true);
        Node.Rect.Height = LockedSlotHeight;
    }

    public void Setup(int slot)
    {
        mSlotIndex = slot;
        // Undoes the smaller height from SetLocked, because the same row can turn from locked to
        // open when the number of slots grows.
        Node.Rect.Height = UIEngineer.RowHeight;
        var engineerManager = Game.instance.headquarters.engineerManager;
        var applicant = engineerManager.GetApplicant(slot);
        filledObject.SetActive(applicant != null);
        emptyObject.SetActive(applicant == null);
        lockedObject.SetActive(false);
        if (applicant == null)
        {
            fillSlotButton.Setup(new()
            {
                title = Texts.FindApplicant,
                money = Game.instance.titleDataManager.careerBalancingTables.Engineers.applicantFillCost,
            }, () => HeadquartersUpgrade.FillApplicantSlot(mSlotIndex), true);
            // The rest needs an applicant. The nodes were switched above, so the hire and reject
            // buttons are already hidden here.
            return;
        }
        // The local copy is captured by the hire action below. It keeps the name that was shown
        // with this price, even if a later Setup puts another applicant in the field while the
        // hiring is still under way.
        var name = mApplicantName = applicant.profileData.Name;
        engineer.SetupApplicant(slot);
        engineer.ShowSkillDifferencesToOther(applicant, engineerManager.engineer);
        // There is only one lead engineer, so the present one leaves for good.
        var replacedEngineerText = engineerManager.engineer == null
            ? ""
            : Localisation.Format(Texts.ReplacesPerson, engineerManager.engineer.profileData.FullName());
        // The slot and the name go along together, as a slot number alone doesn't say who is in
        // it. The last argument to HireEngineer runs afterwards and compares the engineer now in
        // the job with that name.
        hireEngineerButton.Setup(
            new() { title = Texts.HireEngineer, itemName = replacedEngineerText, money = applicant.signOnFee },
            () => HeadquartersUpgrade.HireEngineer(slot, name, () =>
            {
                // Only leaves the page if the applicant was hired. If he had already
                // gone, the page shows who has replaced him, and nothing was paid.
                if (engineerManager.engineer?.profileData.Name == name)
                    UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen);
            }), true);
    }
}
