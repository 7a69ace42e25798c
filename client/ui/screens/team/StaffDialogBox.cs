using Career;

/// <summary>Who of the player's people is free, and what the others are doing.</summary>
public class StaffDialogBox : UIDialogBox
{
    public enum State { InsufficientStaff, Overview }

    private const int MostRows = 5;

    public Label titleLabel, availableStaff, busyStaff;
    public UIAssignedStaffEntry[] assignedStaff;
    public Node insufficientStaff;
    private int _rows;

    private static Game Live => Game.instance;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Sign("staff");
        dialog.Title(out titleLabel);
        dialog.Body(Texts.StaffShortHint).As(out insufficientStaff);
        dialog.Rows(rows =>
        {
            rows.Fact(out availableStaff, Texts.FreeStaff).Tall(40);
            rows.Line();
            rows.Fact(out busyStaff, Texts.StaffAtWork).Tall(40);
            assignedStaff = rows.Many<UIAssignedStaffEntry>(MostRows);
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).Button()];
            continueButton = buttons.Main(Texts.HireStaff).Button();
        });
    });

    public void Show(State state)
    {
        Open();
        titleLabel.Say(state == State.Overview ? Texts.Staff : Texts.NotEnoughStaff);
        insufficientStaff.SetActive(state == State.InsufficientStaff);
        GameUtility.SetOptionalTextIntValue(availableStaff, Live.headquarters.GetAvalibleStaff(), UIConstants.STAFF_ICON);
        GameUtility.SetOptionalTextIntValue(busyStaff, Live.headquarters.GetAssignedStaff(), UIConstants.STAFF_BUSY_ICON);
        ShowBreakdown();
        continueButton!.SetActive(Live.player.playerChampionshipData.currentSeriesID >= Live.titleDataManager.balanceDataTable.staffUnlockTier);
    }

    private void ShowBreakdown()
    {
        _rows = 0;
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (Live.player.team.GetCar(car).driver is { } driver) Add(driver.lastName, driver.contractDetails?.Staff);
        if (Live.headquarters.data?.ProjectInProgress is { } project)
            Add(Live.titleDataManager.career.Projects.Projects.Find(entry => entry.id == project.ProjectID)?.name ?? "", project.StaffAllocated);
        for (var part = PartType.Brakes; part < PartType.Count; part++) Add(Workshop.NameOf(part), Live.partsManager.GetBuildingPart(part)?.StaffAllocated);
        Add(Texts.OrdersEngine, Live.userDataManager.customEngine?.Data.Building?.Staff);
        for (var row = _rows; row < assignedStaff.Length; row++) assignedStaff[row].SetActive(false);
    }

    private void Add(string what, int? people)
    {
        if (people is not > 0 || _rows == assignedStaff.Length) return;
        assignedStaff[_rows].SetActive(true);
        assignedStaff[_rows++].Setup(what, people.Value);
    }

    public override void OnContinueButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HQScreen);
        Hide();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}

public class UIAssignedStaffEntry : UIElement
{
    public Label assignedTo, amount;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 30;
        ui.Row(row =>
        {
            row.Small(out assignedTo).Grow();
            row.Small(out amount);
        }).Fill(16, 0, 0, 0);
    }

    public void Setup(string what, int people)
    {
        assignedTo.Say(what);
        GameUtility.SetOptionalTextIntValue(amount, people);
    }
}
