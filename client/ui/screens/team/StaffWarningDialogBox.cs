/// <summary>
/// Warns the player that he offers a new driver more staff than are free. Says which of
/// his two drivers the new one could replace, because a driver who leaves frees his staff.
/// </summary>
public class StaffWarningDialogBox : UIDialogBox
{
    public Label freeStaff, staffOffered, explanationText;
    public UIDriver newDriver;
    public UIDriverWithAssignedStaff driver1, driver2;
    /// <summary>
    /// Belongs to one showing of the dialog: Show sets it and OnDeactivate drops it, so a later
    /// showing can't run an old action.
    /// </summary>
    private Action? mContinueAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        newDriver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out newDriver.head).Size(92, 84);
            head.Column(texts =>
            {
                texts.Title(Texts.NotEnoughStaff);
                texts.TextLine(out newDriver.fullName, "", TextColour.Soft);
                newDriver.fullName.IsPlainText = true;
            }, 2).Grow();
        }, 20).Height(84);
        dialog.Body(out explanationText);
        dialog.RowsWithoutGaps(rows =>
        {
            rows.ValueRow(out staffOffered, Texts.StaffAsked).Height(40);
            rows.Line();
            rows.ValueRow(out freeStaff, Texts.FreeStaff).Height(40);
            rows.Line();
            rows.Add(out driver1);
            rows.Line();
            rows.Add(out driver2);
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.MakeOffer).GetFirstButton();
        });
    });

    public void Show(DriverInventoryItem new_driver, int offeredStaffCount, int free, int driver1StaffCount,
        int driver2StaffCount, Action onContinue)
    {
        Open();
        mContinueAction = onContinue;
        var team = Game.instance.player.team;
        GameUtility.SetOptionalTextIntValue(freeStaff, free, UIConstants.STAFF_ICON);
        GameUtility.SetOptionalTextIntValue(staffOffered, offeredStaffCount, UIConstants.STAFF_ICON);
        // Replacing a driver returns his staff to the free ones. With 5 free and 12 offered, a
        // driver with 10 can be replaced (15 >= 12), but one with 3 can't (8 < 12).
        var canReplaceFirstDriver = free + driver1StaffCount >= offeredStaffCount;
        var canReplaceSecondDriver = free + driver2StaffCount >= offeredStaffCount;
        newDriver.Setup(new_driver);
        driver1.Setup(team.GetCar(0).driver, driver1StaffCount, canReplaceFirstDriver);
        driver2.Setup(team.GetCar(1).driver, driver2StaffCount, canReplaceSecondDriver);
        // If neither driver frees enough staff, the offer can't be made and only the cancel button
        // works.
        continueButtonInteractable = canReplaceFirstDriver || canReplaceSecondDriver;
        // The text names only one driver: the first if he can be replaced, even when the second
        // could be too, and otherwise the second. An empty seat gives an empty name.
        explanationText.Text =
            Localisation.Format(
                canReplaceFirstDriver || canReplaceSecondDriver ? Texts.StaffShortForOne : Texts.StaffShortForBoth,
                new_driver.lastName, team.GetCar(canReplaceFirstDriver ? 0 : 1).driver?.lastName ?? "");
    }

    protected override void OnDeactivate() => mContinueAction = null;

    public override void OnContinueButton()
    {
        // Copied before Hide, because OnDeactivate clears the field and hiding the dialog may
        // trigger it. The action runs last, after the dialog has been told to hide.
        var action = mContinueAction;
        Hide();
        action?.Invoke();
    }
}
