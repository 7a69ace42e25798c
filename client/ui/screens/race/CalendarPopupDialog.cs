/// <summary>A notice that only contains the calendar's name. The game never opens it.</summary>
public class CalendarPopupDialog : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Sign("calendar");
        dialog.Title(Texts.Calendar);
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Okay).Button()]);
    });

    public override void OnBackButton() => Hide();
}
