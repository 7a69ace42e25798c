/// <summary>Says how the races of the day work.</summary>
public class DailyRaceInfoDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("calendar");
        dialog.Title(Texts.RaceEvents);
        dialog.Body(Texts.ExhibitionInfo);
        // The Okay button is also the only entry in backButtons, so the dialog needs no separate
        // control for going back.
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Okay).GetFirstButton()]);
    });

    public void Show() => Open();
}
