/// <summary>Warns that an offer promises more staff than are free, and says which of the team's drivers the new one could replace.</summary>
public class StaffWarningDialogBox : UIDialogBox
{
    public Label freeStaff, staffOffered, explanationText;
    public UIDriver newDriver;
    public UIStaffWarningDriver driver1, driver2;
    private Action? mContinueAction;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        newDriver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out newDriver.head).Size(92, 84);
            head.Column(words =>
            {
                words.Title(Texts.NotEnoughStaff);
                words.TextLine(out newDriver.fullName, "", TextColour.Soft);
                newDriver.fullName.Plain = true;
            }, 2).Grow();
        }, 20).Tall(84);
        dialog.Body(out explanationText);
        dialog.Rows(rows =>
        {
            rows.Fact(out staffOffered, Texts.StaffAsked).Tall(40);
            rows.Line();
            rows.Fact(out freeStaff, Texts.FreeStaff).Tall(40);
            rows.Line();
            rows.Add(out driver1);
            rows.Line();
            rows.Add(out driver2);
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.MakeOffer).Button();
        });
    });

    public void Show(DriverInventoryItem new_driver, int offered, int free, int driver1_staff, int driver2_staff, Action continue_action)
    {
        Open();
        mContinueAction = continue_action;
        var team = Game.instance.player.team;
        GameUtility.SetOptionalTextIntValue(freeStaff, free, UIConstants.STAFF_ICON);
        GameUtility.SetOptionalTextIntValue(staffOffered, offered, UIConstants.STAFF_ICON);
        var (first, second) = (free + driver1_staff >= offered, free + driver2_staff >= offered);
        newDriver.Setup(new_driver);
        driver1.Setup(team.GetCar(0).driver, driver1_staff, first);
        driver2.Setup(team.GetCar(1).driver, driver2_staff, second);
        continueButtonInteractable = first || second;
        explanationText.Text = Localisation.Format(first || second ? Texts.StaffShortForOne : Texts.StaffShortForBoth, new_driver.lastName, team.GetCar(first ? 0 : 1).driver?.lastName ?? "");
    }

    protected override void OnDeactivate() => mContinueAction = null;

    public override void OnContinueButton()
    {
        var action = mContinueAction;
        Hide();
        action?.Invoke();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}
