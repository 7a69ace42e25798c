using Career;

/// <summary>Lets the player choose one of two sponsors. One pays more money, the other more tokens.</summary>
public class SponsorSelectDialogBox : UIDialogBox
{
    public SponsorSelectOption[] options;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.ChooseSponsor);
        dialog.Content.Row(row => options = row.AddMany<SponsorSelectOption>(2), 16, hasFullHeightChildren: true)
            .Height(320);
        foreach (var option in options) new PlacedElement(option.Node).Grow();
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    public void Show(SponsorOptionResponse response)
    {
        Open();
        options[0].Setup(this, response.A, 0);
        options[1].Setup(this, response.B, 1);
    }
}
