/// <summary>
/// An empty notice with the calendar's name. Nothing opens it, because the calendar has a page of its own.
/// </summary>
public class CalendarPopupDialog : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("calendar");
        dialog.Title(Texts.Calendar);
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Okay).GetFirstButton()]);
    });
}
